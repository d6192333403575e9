#pragma once
#include <span>

#include "Platform/PlatNet.h"

// A conversation with a server that nobody else can follow. Its certificate is checked. One thread at a time.

struct PlatTls;
// On a connection that stands, and belongs to the conversation from now on, also when that fails. Null when the server
// doesn't know TLS, or isn't the one of that name; `isImpostor` then tells of the last.
[[nodiscard]] PlatTls* PlatTlsStart(int tcp, const char* host, u32 timeoutMs, bool* isImpostor);
void PlatTlsClose(PlatTls* tls);
[[nodiscard]] EPlatTcp PlatTlsSendAll(PlatTls* tls, std::span<const u8> data);
[[nodiscard]] EPlatTcp PlatTlsReceiveSome(PlatTls* tls, std::span<u8> buffer,
                                          u32* received);  // waits a moment for something
