#pragma once
#include <span>
#include <string>

#include "Base/Types.h"

// Facts about the machine, the system and its user.

struct PlatCpu {
    char vendor[12];  // not terminated
    u32 signature;    // leaf 1, EAX
    u32 features;     // leaf 1, EDX
    u32 features2;    // leaf 1, ECX
    u32 extended;     // leaf 0x80000001, EDX
};
PlatCpu PlatCpuGet();
u64 PlatCpuCycles();  // the time-stamp counter
u32 PlatCpuCount();

struct PlatVersion {
    u32 major, minor, build;
};
PlatVersion PlatKernelVersion();  // for reports; nothing chooses a behaviour by it

struct PlatMemory {  // in bytes
    u64 total, available;
    u64 totalSwap, availableSwap;
    u64 totalAddress, availableAddress;
};
PlatMemory PlatMemoryGet();
void PlatMemoryKeep();  // from now on what the program frees stays with it: the next frame takes it again
u64 PlatDiskFree(const char16_t* path);  // bytes that this user may still write there; 0 when unknown

std::u16string PlatUserName();
void PlatHostName(char* name, u32 bytes);         // works in a failed process, as does
u32 PlatHostAddresses(std::span<u32> addresses);  // IPv4 in host order, without the loopback; answers their number

// The user's locale. Two letters each, as in "de" and "CH", or empty.
struct PlatLocale {
    char language[4];
    char country[4];
};
PlatLocale PlatLocaleGet();
std::u16string PlatClockPattern();  // "HH:mm:ss" or "hh:mm:ss tt"

std::u16string PlatEnvironment(const char* name);      // empty when it isn't set
std::u16string PlatEnvironmentPath(const char* name);  // the same, as the program writes paths

bool PlatRandomBytes(std::span<u8> out);  // unpredictable; false when the system has none
