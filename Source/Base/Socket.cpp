/*
 * Runs TCP connections whose connects, reads and writes end on worker threads in the NtSockOn
 * functions, which report to the owner's notify procedure. IoSocketConnect makes the socket and a
 * connect operation, which waits in a list ordered by deadline while a thread of its own cuts off
 * the late ones. Once connected, a socket reads in a loop, and sends go out directly or join its
 * list of writes. Pending operations count as users of the socket; closing the handle only makes
 * them end, and the last one to leave reports the closing or deletes the socket. The state's lock
 * guards the connect list, each socket's lock its handle, users and writes.
 */
#include "Base/Socket.h"

#include "Base/ExeTime.h"
#include "Base/Io.h"
#include "Base/IoInternal.h"
#include "Base/Log.h"
#include "Base/Thread.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatNet.h"

constexpr u32 READ_BUFFER_BYTES = 1460;
constexpr u32 MIN_WRITE_BYTES = 4096;
constexpr u32 CONNECT_TIMEOUT_MS = 10'000;
constexpr u32 CONNECT_CHECK_MS = 250;
// A connection of at least this age whose peer has taken nothing for this long is dropped.
constexpr u32 BACKLOG_SOCKET_MS = 180'000;
constexpr u32 BACKLOG_WRITE_MS = 120'000;

// A socket has one read under way and writes in its list, of which the first is under way.
struct CNtSocket : CNtConn {
    CNtSocket(IoSocketProc notifyProc, void* user) : CNtConn(NT_SOCKET, user), notifyProc(notifyProc) {}

    PlatSocket* handle = nullptr;  // null when closed
    IoSocketProc notifyProc;       // null when nothing will follow
    // Taken from the connect data and handed back in the connect record; when not 0, a dropped
    // backlog is logged with it.
    u32 protocol = 0;
    const u32 createTime = ExeTimeGetMs();
    NtOp opRead{OP_SOCK_READ};
    u32 held = 0;  // bytes in the buffer that the owner has left there
    u8 buffer[READ_BUFFER_BYTES];
};

namespace {
// Lives from IoSocketConnect to the end of NtSockOnConnect, which deletes it. It owns a copy of
// the connect data, because the platform is given a view of it.
struct ConnectOp : NtOp {
    ConnectOp() : NtOp(OP_SOCK_CONNECT) {}
    u32 connectId = 0;
    ExeAddress remote;
    u32 deadline = 0;
    CNtSocket* sock = nullptr;
    TArray<u8> data;
};

struct WriteOp : NtOp {
    WriteOp() : NtOp(OP_SOCK_WRITE_QUEUED) {}
    // Stays the time of the first bytes when later sends are added, so it tells how long the
    // oldest of them has waited.
    const u32 timeQueued = ExeTimeGetMs();
    TArray<u8> data;  // its capacity is filled up by later sends
};

struct SocketState {
    CCritSect lock;                        // may be held while a socket's lock is taken, never the reverse
    TList<NtOp> connectList{&NtOp::link};  // by deadline
    u32 nextConnectCancelId = 1;           // odd, so that 0 is free
    PlatThread* thread = nullptr;
    bool isStopping = false;
    CPlatEvent listenEvent;
};
}  // namespace

static SocketState& State() {
    static SocketState& state = *new SocketState;  // never destroyed: the exit handlers still need it
    return state;
}

// A void pointer forgets its type, so what goes to the platform must be the address of the
// PlatTransfer part, which needn't be that of the NtOp.
static void* ItemOf(NtOp* op) {
    return static_cast<PlatTransfer*>(op);
}

// Turns host and port into the opposite byte order: port 6112, 0x17E0, becomes 0xE017.
static PlatAddress ToPlat(const ExeAddress& address) {
    return {__builtin_bswap32(address.host), __builtin_bswap16(address.port)};
}

// ---- Closing ----

static void Disconnect(CNtSocket* sock) {
    CAutoLock lock(sock->lock);
    // A second call finds null and does nothing, so time-outs, cancels, failed sends and the owner
    // may all disconnect without asking who was first.
    if (!sock->handle) return;
    PlatSocketClose(sock->handle);
    sock->handle = nullptr;
}

// Comes when the last user has left. The lock must not be held here, since the owner may delete
// the socket, and the lock with it, inside the notify call. A failed connect has cleared
// notifyProc, and then the socket is deleted without a report.
void NtSockOnUnused(CNtConn* conn) {
    CNtSocket* sock = static_cast<CNtSocket*>(conn);
    Disconnect(sock);
    if (sock->notifyProc)
        sock->notifyProc(sock, NOTIFY_SOCK_CLOSED, nullptr, &sock->user);  // the owner deletes it
    else
        IoSocketDelete(sock);
}

static void Release(CNtSocket* sock) {
    bool isUnused;
    {
        // The count is judged under the lock, but the lock is let go before NtSockOnUnused, which
        // may delete the socket.
        CAutoLock lock(sock->lock);
        isUnused = !--sock->users;
    }
    if (isUnused) NtSockOnUnused(sock);
}

void IoSocketDisconnect(CNtSocket* sock) {
    ASSERT(sock);
    Disconnect(sock);
}

void IoSocketDelete(CNtSocket* sock) {
    ASSERT(sock);
    ASSERT(!sock->users);
    delete sock;
    IoPerfAdd(IOPERF_SOCKETS, -1);
}

// ---- Reading ----

// Answers the bytes that were there already; otherwise they come later.
static u32 Read(CNtSocket* sock) {
    CAutoLock lock(sock->lock);
    if (!sock->handle) return 0;
    // New bytes go behind those the owner has left. There is room for at least one, because
    // SocketDispatchRead stops on a full buffer.
    const std::span<u8> room = std::span(sock->buffer).subspan(sock->held);
    if (const u32 bytes = PlatSocketReceiveNow(sock->handle, room)) return bytes;
    // Counted before the read is issued, so that its completion on another thread can't release a
    // use that isn't there yet.
    ++sock->users;
    PlatSocketReceive(sock->handle, room, ItemOf(&sock->opRead));
    return 0;
}

// Answers whether to read on.
static bool SocketDispatchRead(CNtSocket* sock) {
    IoSocketReadRecord read{sock->buffer, sock->held, 0};
    if (!sock->notifyProc(sock, NOTIFY_SOCK_READ, &read, &sock->user)) return false;
    const u32 rest = sock->held - read.consumed;
    // Stops when the owner claims more than there was, or leaves a full buffer, as the next read
    // would have no room. With 100 held and 40 consumed, 60 move to the front and 1400 bytes are
    // free.
    if (read.consumed > sock->held || rest == READ_BUFFER_BYTES) {
        LogMsg(LOG_ERROR, "SocketDispatchRead error for %p: %d %d %d\r\n",
               reinterpret_cast<const void*>(sock->notifyProc), rest, sock->held, read.consumed);
        return false;
    }
    std::memmove(sock->buffer, sock->buffer + read.consumed, rest);
    sock->held = rest;
    return true;
}

// Goes on for as long as there is something to read.
static void ReadOn(CNtSocket* sock, u32 bytes) {
    // A loop rather than a call from each read to the next, so a fast peer doesn't deepen the
    // stack. The caller's use keeps the socket alive meanwhile; a pending read has its own.
    for (; bytes; bytes = Read(sock)) {
        sock->held += bytes;
        if (!SocketDispatchRead(sock)) return;
    }
}

void NtSockOnRead(CNtConn* conn, u32 bytes) {
    CNtSocket* sock = static_cast<CNtSocket*>(conn);
    // With 0 bytes nothing is dispatched and no new read starts, so the release below can be the
    // last one.
    ReadOn(sock, bytes);
    Release(sock);
}

// ---- Connecting ----

static void CutOff(NtOp* op) {  // with the state's lock held
    // Out of the list, it can't be cut off twice. The operation itself lives on until its
    // completion reaches NtSockOnConnect, which reports the failure.
    op->link.Unlink();
    Disconnect(static_cast<ConnectOp*>(op)->sock);
}

// Watches the deadlines of pending connects.
static u32 ListenThread(ThreadRec*) {
    SocketState& state = State();
    for (;;) {
        {
            CAutoLock lock(state.lock);
            const u32 now = ExeTimeGetMs();
            while (NtOp* op = state.connectList.Head()) {
                // The list is ordered, so the first one that isn't due ends the search. The signed
                // difference survives the wrap of the clock: now = 5 and deadline = 0xFFFFFFF0
                // give 21, which is due. When stopping, all are cut off.
                if (!state.isStopping && static_cast<i32>(now - static_cast<ConnectOp*>(op)->deadline) < 0) break;
                CutOff(op);
            }
            if (state.isStopping) return 0;
        }
        state.listenEvent.Wait(CONNECT_CHECK_MS);
    }
}

static void AddToConnectList(ConnectOp* op) {
    SocketState& state = State();
    CAutoLock lock(state.lock);
    if (!state.thread) state.thread = ThreadCreate(ListenThread, nullptr, u"NtListen");
    // Searched from the end, since with equal time-outs a new connect belongs last. Among equal
    // deadlines the older stays in front.
    NtOp* before = state.connectList.Tail();
    while (before && static_cast<i32>(op->deadline - static_cast<ConnectOp*>(before)->deadline) < 0)
        before = state.connectList.Prev(before);
    state.connectList.Link(op, LIST_LINK_AFTER, before);
}

static PlatSocket* CreateHandle(CNtSocket* sock, u32 localHost, u32 localPort, u32 sendBuffer, u32 receiveBuffer) {
    PlatSocket* handle = PlatSocketCreate(&IoPort(), static_cast<CNtConn*>(sock));
    if (!handle) return nullptr;
    PlatSocketSetBuffers(handle, sendBuffer, receiveBuffer);
    const PlatAddress local{localHost, static_cast<u16>(localPort)};
    // Without a local address and port nothing is bound and the system chooses.
    if (local == PlatAddress{} || PlatSocketBind(handle, local)) return handle;
    LogMsg(LOG_ERROR, "Connect bind(port=%u) failed (err=%u)", localPort, PlatLastError());
    PlatSocketClose(handle);
    return nullptr;
}

void IoSocketConnect(u32* connectId, const ExeAddress& remote, IoSocketProc notifyProc, void* user,
                     std::span<const u8> data, u32 timeoutMs, u32 localHost, u32 localPort, u32 sendBuffer,
                     u32 receiveBuffer) {
    ASSERT(notifyProc);
    IoInitialize();
    CNtSocket* sock = new CNtSocket(notifyProc, user);
    IoPerfAdd(IOPERF_SOCKETS, 1);
    IoPerfAdd(IOPERF_CONNECTS_RUNNING, 1);
    IoPerfAdd(IOPERF_CONNECTS_STARTED, 1);
    // The first byte, unless it is 0 and there are at least 12 bytes; then the second. {0, 5}
    // alone gives 0, the same start with ten more bytes gives 5.
    if (!data.empty()) sock->protocol = !data[0] && data.size() > 11 ? data[1] : data[0];

    ConnectOp* op = new ConnectOp;
    op->remote = remote;
    op->deadline = sock->createTime + (timeoutMs ? timeoutMs : CONNECT_TIMEOUT_MS);
    op->sock = sock;
    op->data.SetCount(static_cast<u32>(data.size()));
    std::copy(data.begin(), data.end(), op->data.begin());
    {
        CAutoLock lock(State().lock);
        *connectId = op->connectId = State().nextConnectCancelId;
        // Steps of two keep the id odd even after it wraps, so it never becomes the 0 that means
        // all connects to IoSocketConnectCancel.
        State().nextConnectCancelId += 2;
    }
    sock->handle = CreateHandle(sock, localHost, localPort, sendBuffer, receiveBuffer);
    // Listed before the connect is issued, because NtSockOnConnect unlinks the operation and may
    // run at once on another thread.
    AddToConnectList(op);

    CAutoLock lock(sock->lock);
    // The handle is null when it couldn't be made or a cancel or deadline came in between. The
    // operation is then posted, so the failure is reported through NtSockOnConnect like any other
    // and not inside this call.
    if (sock->handle)
        PlatSocketConnect(sock->handle, ToPlat(remote), op->data.Span(), ItemOf(op));
    else
        IoPost(sock, op);
}

void IoSocketConnectCancel(IoSocketProc notifyProc, u32 connectId) {
    SocketState& state = State();
    CAutoLock lock(state.lock);
    for (NtOp* next = state.connectList.Head(); next;) {
        ConnectOp* op = static_cast<ConnectOp*>(next);
        // Fetched first, because CutOff takes the operation out of the list.
        next = state.connectList.Next(next);
        if (op->sock->notifyProc == notifyProc && (!connectId || op->connectId == connectId)) CutOff(op);
    }
}

void NtSockOnConnect(NtOp* ntOp) {
    ConnectOp* op = static_cast<ConnectOp*>(ntOp);
    CNtSocket* sock = op->sock;
    {
        CAutoLock lock(State().lock);
        // From here on neither the deadline nor a cancel can reach the operation, which is deleted
        // below.
        op->link.Unlink();
    }
    bool isConnected;
    {
        CAutoLock lock(sock->lock);
        isConnected = sock->handle && PlatSocketIsConnected(sock->handle);
    }
    IoSocketConnectRecord record{sock->user, {}, op->remote, sock->protocol};
    if (isConnected) {
        // When the procedure answers 0, no read starts, and the release below ends the connect's
        // use of the socket.
        if (sock->notifyProc(sock, NOTIFY_SOCK_CONNECTED, &record, &sock->user)) ReadOn(sock, Read(sock));
    } else {
        sock->notifyProc(nullptr, NOTIFY_SOCK_CONNECT_FAILED, &record, &sock->user);
        // Makes the release below delete the socket instead of reporting NOTIFY_SOCK_CLOSED for
        // one the owner never got.
        sock->notifyProc = nullptr;
    }
    Release(sock);
    delete op;
    IoPerfAdd(IOPERF_CONNECTS_RUNNING, -1);
}

// ---- Writing ----

void NtSockIssueWrite(CNtConn* conn, NtOp* ntOp) {
    CNtSocket* sock = static_cast<CNtSocket*>(conn);
    WriteOp* op = static_cast<WriteOp*>(ntOp);
    CAutoLock lock(sock->lock);
    const i32 bytes = static_cast<i32>(op->data.Count());
    IoPerfAdd(IOPERF_SOCKET_BYTES_QUEUED, -bytes);
    IoPerfAdd(IOPERF_SOCKET_BYTES_WRITING, bytes);
    // From now on QueueWrite adds nothing to this operation. Its buffer must stay as it is while
    // the platform sends from it, and NtSockOnWrite must subtract the same count that was added
    // here.
    op->opType = OP_SOCK_WRITE;
    if (sock->handle)
        PlatSocketSend(sock->handle, op->data.Span(), ItemOf(op));
    else
        IoPost(sock, op);
}

void NtSockOnWrite(CNtConn* conn, NtOp* ntOp, u32 bytes) {
    const WriteOp* op = static_cast<WriteOp*>(ntOp);
    IoPerfAdd(IOPERF_SOCKET_BYTES_WRITING, -static_cast<i32>(op->data.Count()));
    // A write that ends short would leave a gap in the stream, so the connection is given up.
    if (bytes < op->data.Count()) Disconnect(static_cast<CNtSocket*>(conn));
}

// The write that will be under way next; the one that is comes before it.
static WriteOp* FirstQueued(CNtSocket* sock) {
    NtOp* op = sock->opList.Head();
    if (op && op->opType != OP_SOCK_WRITE_QUEUED) op = sock->opList.Next(op);
    return static_cast<WriteOp*>(op);
}

// The caller holds the socket's lock. Disconnect and NtSockIssueWrite take it again, so this needs
// a lock that one thread may enter twice.
static bool QueueWrite(CNtSocket* sock, std::span<const u8> data) {
    const u32 now = ExeTimeGetMs();
    if (const WriteOp* first = FirstQueued(sock)) {
        const u32 queued = now - first->timeQueued;
        const u32 age = now - sock->createTime;
        if (queued >= BACKLOG_WRITE_MS && age >= BACKLOG_SOCKET_MS) {
            IoPerfAdd(IOPERF_SOCKETS_DROPPED, 1);
            if (sock->protocol) LogMsg(LOG_PERF, "Backlog, c:%u q:%u, i:%u", sock->protocol, queued, age);
            Disconnect(sock);
            return false;
        }
    }
    IoPerfAdd(IOPERF_SOCKET_BYTES_QUEUED, static_cast<i32>(data.size()));
    // Fills the free capacity of a queued write and drops those bytes from `data`. With 4000 of
    // 4096 used, 300 new bytes leave 204, which go into a new write.
    const auto append = [&data](WriteOp* op) {
        const u32 count = op->data.Count();
        const u32 bytes = std::min(op->data.Capacity() - count, static_cast<u32>(data.size()));
        op->data.SetCapacity(op->data.Capacity(), count + bytes);
        std::copy(data.begin(), data.begin() + bytes, op->data.begin() + count);
        data = data.subspan(bytes);
    };
    NtOp* last = sock->opList.Tail();
    if (last && last->opType == OP_SOCK_WRITE_QUEUED) append(static_cast<WriteOp*>(last));
    if (data.empty()) return true;

    WriteOp* op = new WriteOp;
    op->data.SetCapacity(std::max(static_cast<u32>(data.size()), MIN_WRITE_BYTES), 0);
    append(op);
    sock->Add(op);
    // Alone in the list, it starts at once; otherwise it waits behind the writes before it.
    if (sock->opList.Head() == op) NtSockIssueWrite(sock, op);
    return true;
}

bool IoSocketSend(CNtSocket* sock, const void* data, u32 bytes) {
    ASSERT(sock);
    ASSERT(data);
    ASSERT(bytes);
    std::span<const u8> rest(static_cast<const u8*>(data), bytes);
    CAutoLock lock(sock->lock);
    if (!sock->handle || !sock->users) return false;  // without users it is about to be closed
    // Sending directly is right only while no write is listed, or the new bytes would overtake
    // older ones. What the system doesn't take now is queued.
    if (sock->opList.IsEmpty()) {
        const i32 sent = PlatSocketSendNow(sock->handle, rest);
        if (sent == PLAT_SEND_FAILED) {
            Disconnect(sock);
            return false;
        }
        rest = rest.subspan(static_cast<u32>(sent));
        if (rest.empty()) return true;
    }
    return QueueWrite(sock, rest);
}

void IoSocketSetNagle(CNtSocket* sock, bool on) {
    ASSERT(sock);
    CAutoLock lock(sock->lock);
    if (sock->handle) PlatSocketSetNoDelay(sock->handle, !on);
}

// ---- End ----

void NtSockShutdown(u32 waitMs) {
    SocketState& state = State();
    {
        CAutoLock lock(state.lock);
        // The first connect starts the thread, so without it there is nothing to stop.
        if (!state.thread) return;
        state.isStopping = true;
    }
    state.listenEvent.Set();
    // Waited for without the lock, which the thread needs to cut off the remaining connects.
    PlatThreadWait(state.thread, waitMs);
    PlatThreadClose(state.thread);
    CAutoLock lock(state.lock);
    state.thread = nullptr;
    state.isStopping = false;
    ASSERT(!state.connectList.Head());
}
