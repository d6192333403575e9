#pragma once
#include <span>

#include "Base/Types.h"

// Network addresses (IPv4) and the look-up of host names, which never makes the caller wait.

struct ExeAddress {
    u16 family = 0;  // 2
    u16 port = 0;    // both in network byte order
    u32 host = 0;
    u8 zero[16] = {};
};
static_assert(sizeof(ExeAddress) == 24);

// "10.0.0.1" or "10.0.0.1:80". Without a port the default one. False, and a zeroed record, for any other text.
bool ExeAddrFromString(ExeAddress* address, const char16_t* text, u32 defaultPort);
enum EExeAddrFormat : u32 { EXE_ADDR_HOST, EXE_ADDR_HOST_AND_PORT };
void ExeAddrToString(const ExeAddress& address, char16_t* text, u32 chars, u32 format);
i32 ExeAddrCompare(const ExeAddress& a, const ExeAddress& b);  // an order, with no meaning beyond that
bool ExeAddrEqualHost(const ExeAddress& a, const ExeAddress& b);
u32 ExeAddrGetPort(const ExeAddress& address);
void ExeAddrSetPort(u32 port, ExeAddress* address);

// The procedure is called once, on the thread "ExeLookup", with the name as it was given and the addresses
// found, or none. A port at the end of the name ("host:80") replaces the default one.
using ExeAddrLookupProc = void (*)(void* user, const char16_t* name, std::span<const ExeAddress> addresses);
void ExeAddrLookup(u32* lookupId, ExeAddrLookupProc proc, const char16_t* name, u32 defaultPort, void* user);
void ExeAddrLookupCancel(ExeAddrLookupProc proc, u32 lookupId);  // they answer with none; id 0: all of the procedure

void ExeAddrLookupShutdown(u32 waitMs);  // part of IoShutdown
