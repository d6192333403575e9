#pragma once
#include <span>

#include "Platform/PlatNet.h"

// A conversation with a server that nobody else can follow. Its certificate is checked. One thread at a time.

struct PlatTls;
// Null when the server can't be reached, doesn't know TLS, or isn't the one of that name; `isImpostor` then tells of
// the last.
[[nodiscard]] PlatTls* PlatTlsConnect(const char* host, u16 port, u32 timeoutMs, bool* isImpostor);
// The same on a connection where the server has agreed to it. It belongs to the conversation, also when that fails.
[[nodiscard]] PlatTls* PlatTlsUpgrade(int tcp, const char* host, u32 timeoutMs);
void PlatTlsClose(PlatTls* tls);
[[nodiscard]] EPlatTcp PlatTlsSendAll(PlatTls* tls, std::span<const u8> data);
[[nodiscard]] EPlatTcp PlatTlsReceiveSome(PlatTls* tls, std::span<u8> buffer,
                                          u32* received);  // waits a moment for something
