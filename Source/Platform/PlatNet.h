#pragma once
#include <span>

#include "Base/Types.h"

class CPlatPort;

// TCP over IPv4. Addresses and ports are in host order. A signal never comes of a broken connection.

struct PlatAddress {
    u32 host = 0;  // 0: any
    u16 port = 0;  // 0: any
    bool operator==(const PlatAddress&) const = default;
};

// ---- Sockets that work in the background ----
// Each operation ends in one packet at the socket's port, whose item is the pointer given with it.
struct PlatSocket;

[[nodiscard]] PlatSocket* PlatSocketCreate(CPlatPort* port, void* key);  // null when the system refuses
[[nodiscard]] bool PlatSocketBind(PlatSocket* socket, const PlatAddress& local);
void PlatSocketSetBuffers(PlatSocket* socket, u32 sendBytes, u32 receiveBytes);  // 0: the system's choice
void PlatSocketSetNoDelay(PlatSocket* socket, bool noDelay);

// Once. The data goes out right after the connection stands, and must stay valid until the packet.
void PlatSocketConnect(PlatSocket* socket, const PlatAddress& remote, std::span<const u8> data, void* item);
bool PlatSocketIsConnected(PlatSocket* socket);
// One at a time. The packet has the bytes received; 0 when the peer has ended or the connection broke.
void PlatSocketReceive(PlatSocket* socket, std::span<u8> buffer, void* item);
// One at a time. The packet comes when everything is on its way, or with fewer bytes when the connection broke.
void PlatSocketSend(PlatSocket* socket, std::span<const u8> data, void* item);

// The bytes that are there already, perhaps 0. Not while a receive is under way, which is also what tells of the end.
[[nodiscard]] u32 PlatSocketReceiveNow(PlatSocket* socket, std::span<u8> buffer);

constexpr i32 PLAT_SEND_FAILED = -1;
[[nodiscard]] i32 PlatSocketSendNow(PlatSocket* socket,
                                    std::span<const u8> data);  // the bytes taken at once, perhaps 0

// Cuts the connection. What is still under way ends with packets of 0 bytes. The socket is gone.
void PlatSocketClose(PlatSocket* socket);

// Ends the thread behind all this; all sockets must be closed. The next socket starts it again.
void PlatNetStop();

// ---- Small blocking calls ----
constexpr int PLAT_TCP_NONE = -1;
enum EPlatTcp : u32 { PLAT_TCP_DONE, PLAT_TCP_WOULD_BLOCK, PLAT_TCP_CLOSED, PLAT_TCP_FAILED };

[[nodiscard]] int PlatTcpConnect(const PlatAddress& remote, u32 timeoutMs);  // PLAT_TCP_NONE when it fails
[[nodiscard]] int PlatTcpListen(const PlatAddress& local, u32 backlog,
                                u16* boundPort);                    // doesn't block; port 0 takes a free one
// The new one doesn't block either, and what it sends leaves at once.
[[nodiscard]] EPlatTcp PlatTcpAccept(int listener, int* accepted);
[[nodiscard]] EPlatTcp PlatTcpSendAll(int tcp, std::span<const u8> data);
[[nodiscard]] EPlatTcp PlatTcpSendSome(int tcp, std::span<const u8> data, u32* sent);    // what there is room for
[[nodiscard]] EPlatTcp PlatTcpReceiveAll(int tcp, std::span<u8> buffer, u32* received);  // until the buffer is full
[[nodiscard]] EPlatTcp PlatTcpReceiveSome(int tcp, std::span<u8> buffer,
                                          u32* received);  // what there is, at least a byte
bool PlatTcpWait(int tcp, u32 ms);                         // until there is something to read or accept
struct PlatTcpReady {
    int tcp;
    bool wantsToSend;  // it always wants to receive or accept
    bool canReceive = false;
    bool canSend = false;
};
bool PlatTcpWaitForAny(std::span<PlatTcpReady> tcps, u32 ms);
void PlatTcpClose(int tcp);

// ---- Host names ----
// Starts a look-up and returns. The procedure is called once, on a thread of the look-up's own, with the
// IPv4 addresses of the name, or none. False when no thread could be started: nothing follows.
using PlatLookupProc = void (*)(void* argument, std::span<const u32> hosts);
[[nodiscard]] bool PlatLookup(const char* name, PlatLookupProc proc, void* argument);
