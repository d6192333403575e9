#pragma once
#include <span>

#include "Base/Address.h"

// TCP connections that never make the caller wait. Everything that happens to one is reported to its
// notify procedure on a worker thread, which must not block:
//
//   connected -> read, read, ... -> closed -> the owner calls IoSocketDelete
//   connect failed: the socket is gone by itself

struct CNtSocket;

enum EIoSocketNotify : u32 {
    NOTIFY_SOCK_CONNECT_FAILED = 0,  // no socket; record: IoSocketConnectRecord
    NOTIFY_SOCK_CONNECTED = 1,       // the same record; answer non-zero to start reading
    NOTIFY_SOCK_CLOSED = 2,          // no record; nothing follows
    NOTIFY_SOCK_READ = 4,            // record: IoSocketReadRecord; answer non-zero to go on reading
};
struct IoSocketConnectRecord {
    void* user;  // as given to IoSocketConnect
    ExeAddress local;
    ExeAddress remote;
    u32 protocol;  // taken from the connect data
};
struct IoSocketReadRecord {
    u8* buffer;
    u32 bytes;     // available, at most 1460
    u32 consumed;  // set by the procedure; the rest comes again in front of the next data
};
// `user` is the place of the value given to IoSocketConnect; what the procedure puts there comes with every
// later call. Reads never overlap each other.
using IoSocketProc = u32 (*)(CNtSocket* sock, u32 code, void* record, void** user);

// The data is sent as soon as the connection stands. Time-out 0: 10 seconds. Local address and port 0: any.
// Buffer sizes 0: the system's choice.
void IoSocketConnect(u32* connectId, const ExeAddress& remote, IoSocketProc notifyProc, void* user,
                     std::span<const u8> data, u32 timeoutMs, u32 localHost, u32 localPort, u32 sendBuffer,
                     u32 receiveBuffer);
void IoSocketConnectCancel(IoSocketProc notifyProc, u32 connectId);  // they fail; id 0: all of the procedure

[[nodiscard]] bool IoSocketSend(CNtSocket* sock, const void* data, u32 bytes);  // false when the connection is gone
void IoSocketDisconnect(CNtSocket* sock);                                       // NOTIFY_SOCK_CLOSED follows
void IoSocketDelete(CNtSocket* sock);                                           // only after NOTIFY_SOCK_CLOSED
void IoSocketSetNagle(CNtSocket* sock, bool on);                                // off: small sends leave at once
