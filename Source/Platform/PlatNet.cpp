/*
 * Does TCP over IPv4 in two ways, and looks up host names. A PlatSocket works in the background:
 * one net thread, started with the first socket, waits in epoll and carries on what couldn't
 * finish at once, and each result is posted to the socket's port. The PlatTcp functions work on
 * bare handles and report straight to the caller. A lookup gets a thread of its own. A socket's
 * mutex and s_mutex are never held together here.
 */
#include "Platform/PlatNet.h"

#include <arpa/inet.h>
#include <errno.h>
#include <fcntl.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

#include <string>
#include <vector>

#include "Platform/PlatBase.h"
#include "Platform/PlatPort.h"
#include "Platform/PlatTime.h"
#include "Platform/PlatWaitInternal.h"

static sockaddr_in ToSystem(const PlatAddress& address) {
    sockaddr_in result{};
    result.sin_family = AF_INET;
    result.sin_port = htons(address.port);
    result.sin_addr.s_addr = htonl(address.host);
    return result;
}

static void SetOption(int socket, int level, int option, int value) {
    setsockopt(socket, level, option, &value, sizeof value);
}

// ---- Sockets that work in the background ----

// The kernel reports a socket once each time it becomes readable or writable. So every operation is first
// tried on the calling thread; what can't go on waits in the socket until the net thread hears of it.
struct SocketOperation {
    // Goes back to the port unchanged when the operation ends.
    void* item;
    // The caller's own memory, not a copy: it must stay valid until the operation has been posted.
    u8* data;
    u32 bytes;
    // How much has been sent so far. A receive ends with the first data it gets and leaves this at
    // 0.
    u32 moved;
    bool isActive;
};

// There is room for one operation of each kind, so the next of a kind may start only after the
// last has been posted; it would overwrite it otherwise.
struct PlatSocket {
    int socket;
    CPlatPort* port;
    void* key;
    pthread_mutex_t mutex = PTHREAD_MUTEX_INITIALIZER;  // guards what follows
    SocketOperation connect{};
    SocketOperation receive{};
    SocketOperation send{};
    bool isConnected = false;
    // Makes Advance ignore reports that arrive between PlatSocketClose and the moment the net
    // thread frees the socket.
    bool isClosed = false;
    PlatSocket* nextClosed = nullptr;
};

static pthread_mutex_t s_mutex = PTHREAD_MUTEX_INITIALIZER;  // guards what follows
static PlatThread* s_thread = nullptr;
static PlatSocket* s_closed = nullptr;  // the net thread frees them when no report can name them any more
static bool s_isStopping = false;
static int s_poll = -1;
static int s_wake = -1;

// Call with the socket's mutex held. Clearing isActive under it is what keeps an operation from
// being posted twice.
static void Finish(PlatSocket* socket, SocketOperation& operation, u32 bytes) {
    operation.isActive = false;
    socket->port->Post({bytes, socket->key, operation.item});
}

// True when everything is out; false when the rest must wait, or when the connection broke (`isBroken`).
static bool SendRest(int socket, SocketOperation& operation, bool* isBroken) {
    // Of 1000 bytes the kernel may take 600; moved is then 600 and the next turn offers the other
    // 400. If that would block, moved stays and a later call goes on from there. With 0 bytes it's
    // done at once.
    while (operation.moved < operation.bytes) {
        // Without MSG_NOSIGNAL, sending on a broken connection would raise SIGPIPE, which ends a
        // program by default.
        const ssize_t result =
            send(socket, operation.data + operation.moved, operation.bytes - operation.moved, MSG_NOSIGNAL);
        if (result < 0) {
            if (errno == EINTR) continue;
            *isBroken = errno != EAGAIN && errno != EWOULDBLOCK;
            return false;
        }
        operation.moved += static_cast<u32>(result);
    }
    return true;
}

// A connect is finished only when its first data is out, too; until then each report continues the
// sending. The post carries the bytes sent, which is 0 for a connect without data whether it
// worked or not, so PlatSocketIsConnected has to tell the two apart.
static void AdvanceConnect(PlatSocket* socket) {
    int error = 0;
    socklen_t size = sizeof error;
    bool isBroken = getsockopt(socket->socket, SOL_SOCKET, SO_ERROR, &error, &size) || error;
    if (!isBroken) {
        sockaddr_in peer;
        size = sizeof peer;
        // A socket that is still connecting has no error yet, but no peer either.
        if (getpeername(socket->socket, reinterpret_cast<sockaddr*>(&peer), &size)) return;  // not decided yet
        socket->isConnected = SendRest(socket->socket, socket->connect, &isBroken);
    }
    if (socket->isConnected || isBroken) Finish(socket, socket->connect, socket->connect.moved);
}

static ssize_t Receive(int socket, u8* data, u32 bytes) {
    ssize_t result;
    do {
        result = recv(socket, data, bytes, 0);
    } while (result < 0 && errno == EINTR);
    return result;
}

// Ends with whatever the first successful read brings, even if the buffer isn't full. The end of
// the stream and a broken connection both post 0.
static void AdvanceReceive(PlatSocket* socket) {
    SocketOperation& operation = socket->receive;
    const ssize_t result = Receive(socket->socket, operation.data, operation.bytes);
    if (result < 0 && (errno == EAGAIN || errno == EWOULDBLOCK)) return;
    Finish(socket, operation, result > 0 ? static_cast<u32>(result) : 0);
}

static void AdvanceSend(PlatSocket* socket) {
    bool isBroken = false;
    // After a break, the posted count is smaller than what was asked for.
    if (SendRest(socket->socket, socket->send, &isBroken) || isBroken) Finish(socket, socket->send, socket->send.moved);
}

// Doesn't look at what was reported, but tries each active operation. One that isn't ready changes
// nothing and stays active for the next report.
static void Advance(PlatSocket* socket) {
    CPlatMutexHold hold(socket->mutex);
    if (socket->isClosed) return;
    if (socket->connect.isActive) AdvanceConnect(socket);
    if (socket->receive.isActive) AdvanceReceive(socket);
    if (socket->send.isActive) AdvanceSend(socket);
}

// Each round handles the reports first, then frees closed sockets, then looks whether to stop.
static u32 NetThread(void*) {
    for (;;) {
        epoll_event events[64];
        // When a signal interrupts the wait, count is -1 and the loop below does nothing.
        const int count = epoll_wait(s_poll, events, 64, -1);
        for (int i = 0; i < count; ++i) {
            // Sockets are registered with their own address; null marks the wake-up event, as set
            // up in StartThread.
            if (events[i].data.ptr) {
                Advance(static_cast<PlatSocket*>(events[i].data.ptr));
            } else {
                u64 wakes;
                // Reading sets the counter back to 0. Otherwise epoll would go on reporting it and
                // the loop would spin. Several wake-ups may arrive as one.
                while (read(s_wake, &wakes, sizeof wakes) < 0 && errno == EINTR) {
                }
            }
        }
        PlatSocket* closed;
        bool isStopping;
        {
            CPlatMutexHold hold(s_mutex);
            // Taken after the reports, because events may have named these sockets up to here.
            // They can be freed now: once removed from epoll, no later wait can name them.
            closed = s_closed;
            s_closed = nullptr;
            isStopping = s_isStopping;
        }
        while (closed) {
            PlatSocket* next = closed->nextClosed;
            // A program that is just being started may still hold the socket, which would then go on being reported.
            epoll_ctl(s_poll, EPOLL_CTL_DEL, closed->socket, nullptr);
            close(closed->socket);
            pthread_mutex_destroy(&closed->mutex);
            delete closed;
            closed = next;
        }
        if (isStopping) return 0;
    }
}

// Adds 1 to the event counter, which makes epoll_wait return. Both callers hold s_mutex, under
// which s_wake is opened and closed.
static void Wake() {
    const u64 one = 1;
    while (write(s_wake, &one, sizeof one) < 0 && errno == EINTR) {
    }
}

// Does nothing when the thread is already there. After a failure s_thread is still null, so the
// next PlatSocketCreate tries again.
static bool StartThread() {
    CPlatMutexHold hold(s_mutex);
    if (s_thread) return true;
    s_poll = epoll_create1(EPOLL_CLOEXEC);
    s_wake = eventfd(0, EFD_CLOEXEC);
    // Zeroed, so data.ptr is null, by which NetThread knows this event.
    epoll_event event{};
    event.events = EPOLLIN;
    if (s_poll >= 0 && s_wake >= 0 && !epoll_ctl(s_poll, EPOLL_CTL_ADD, s_wake, &event))
        s_thread = PlatThreadCreate(NetThread, nullptr, "PlatNet");
    if (!s_thread) {
        if (s_poll >= 0) close(s_poll);
        if (s_wake >= 0) close(s_wake);
        return false;
    }
    PlatThreadResume(s_thread);
    return true;
}

// Null when the net thread or the socket can't be had. The socket joins epoll only in
// PlatSocketConnect. It keeps the port's address, so the port must outlive it.
PlatSocket* PlatSocketCreate(CPlatPort* port, void* key) {
    if (!StartThread()) return nullptr;
    const int handle = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (handle < 0) return nullptr;
    // With a linger time of 0, closing resets the connection at once and drops what hasn't been
    // sent.
    const linger abortive{1, 0};
    setsockopt(handle, SOL_SOCKET, SO_LINGER, &abortive, sizeof abortive);
    constexpr int PATIENCE_MS = 25'000;  // with a peer that acknowledges nothing; the system's own is 15 minutes
    SetOption(handle, IPPROTO_TCP, TCP_USER_TIMEOUT, PATIENCE_MS);
    return new PlatSocket{handle, port, key};
}

bool PlatSocketBind(PlatSocket* socket, const PlatAddress& local) {
    const sockaddr_in address = ToSystem(local);
    if (!bind(socket->socket, reinterpret_cast<const sockaddr*>(&address), sizeof address)) return true;
    PlatSetLastError(PlatErrorFromErrno(errno));
    return false;
}

// A size of 0 leaves the system's own.
void PlatSocketSetBuffers(PlatSocket* socket, u32 sendBytes, u32 receiveBytes) {
    if (sendBytes) SetOption(socket->socket, SOL_SOCKET, SO_SNDBUF, static_cast<int>(sendBytes));
    if (receiveBytes) SetOption(socket->socket, SOL_SOCKET, SO_RCVBUF, static_cast<int>(receiveBytes));
}

void PlatSocketSetNoDelay(PlatSocket* socket, bool noDelay) {
    SetOption(socket->socket, IPPROTO_TCP, TCP_NODELAY, noDelay);
}

void PlatSocketConnect(PlatSocket* socket, const PlatAddress& remote, std::span<const u8> data, void* item) {
    CPlatMutexHold hold(socket->mutex);
    // Filled in before the socket joins epoll, since the first report may follow immediately. The
    // mutex makes the net thread wait until this function is through.
    socket->connect = {item, const_cast<u8*>(data.data()), static_cast<u32>(data.size()), 0, true};
    const sockaddr_in address = ToSystem(remote);
    const int result = connect(socket->socket, reinterpret_cast<const sockaddr*>(&address), sizeof address);
    // Only now, because the kernel reports a socket that isn't connecting as broken.
    epoll_event event{};
    // Edge-triggered, but adding a socket also reports what it is ready for already, so a
    // connection made in the meantime isn't missed. A connect that succeeds at once is therefore
    // finished by the net thread, like the others.
    event.events = EPOLLIN | EPOLLOUT | EPOLLET;
    event.data.ptr = socket;
    if ((result && errno != EINPROGRESS) || epoll_ctl(s_poll, EPOLL_CTL_ADD, socket->socket, &event))
        Finish(socket, socket->connect, 0);
}

bool PlatSocketIsConnected(PlatSocket* socket) {
    CPlatMutexHold hold(socket->mutex);
    return socket->isConnected;
}

void PlatSocketReceive(PlatSocket* socket, std::span<u8> buffer, void* item) {
    CPlatMutexHold hold(socket->mutex);
    socket->receive = {item, buffer.data(), static_cast<u32>(buffer.size()), 0, true};
    // The mutex is held from setting the operation up to this try. Data that comes just after a
    // try that would block causes a report, and Advance then finds the operation active.
    AdvanceReceive(socket);
}

// Leaves the pending operations alone and posts nothing. 0 may mean no data yet, the end of the
// stream or an error.
u32 PlatSocketReceiveNow(PlatSocket* socket, std::span<u8> buffer) {
    const ssize_t result = Receive(socket->socket, buffer.data(), static_cast<u32>(buffer.size()));
    return result > 0 ? static_cast<u32>(result) : 0;
}

void PlatSocketSend(PlatSocket* socket, std::span<const u8> data, void* item) {
    CPlatMutexHold hold(socket->mutex);
    socket->send = {item, const_cast<u8*>(data.data()), static_cast<u32>(data.size()), 0, true};
    AdvanceSend(socket);
}

// Returns how much the kernel took: if it has room for 300 of 500 bytes, the answer is 300 and the
// rest is up to the caller. A break gives PLAT_SEND_FAILED even if some bytes went out before.
i32 PlatSocketSendNow(PlatSocket* socket, std::span<const u8> data) {
    SocketOperation operation{nullptr, const_cast<u8*>(data.data()), static_cast<u32>(data.size()), 0, false};
    bool isBroken = false;
    SendRest(socket->socket, operation, &isBroken);
    return isBroken ? PLAT_SEND_FAILED : static_cast<i32>(operation.moved);
}

// Operations still pending are posted with 0 bytes, so whoever waits for them hears of their end.
// The caller mustn't use the socket afterwards.
void PlatSocketClose(PlatSocket* socket) {
    {
        CPlatMutexHold hold(socket->mutex);
        socket->isClosed = true;
        for (SocketOperation* operation : {&socket->connect, &socket->receive, &socket->send})
            if (operation->isActive) Finish(socket, *operation, 0);
    }
    // The socket's own mutex has been released by now, as it must be: once the socket is in the
    // list, the net thread may destroy it.
    CPlatMutexHold hold(s_mutex);
    socket->nextClosed = s_closed;
    s_closed = socket;
    Wake();
}

void PlatNetStop() {
    PlatThread* thread;
    {
        CPlatMutexHold hold(s_mutex);
        thread = s_thread;
        if (!thread) return;
        s_isStopping = true;
        Wake();
    }
    // Waits without s_mutex, because the net thread has to take it once more before it can end.
    PlatThreadWait(thread);
    PlatThreadClose(thread);
    CPlatMutexHold hold(s_mutex);
    close(s_poll);
    close(s_wake);
    // Back to the state before the first socket, so that a later PlatSocketCreate can start a new
    // thread.
    s_thread = nullptr;
    s_isStopping = false;
}

// ---- Small blocking calls ----

static EPlatTcp ResultOfErrno() {
    // Call it right after the failed call, before something else changes errno.
    return errno == EAGAIN || errno == EWOULDBLOCK ? PLAT_TCP_WOULD_BLOCK : PLAT_TCP_FAILED;
}

// True also when the connection broke, as poll reports that unasked; the caller has to find out
// which it was.
static bool WaitFor(int tcp, short events, u32 ms) {
    const u32 start = PlatTimeMs();
    for (;;) {
        const u32 passed = PlatTimeMs() - start;
        pollfd entry{tcp, events, 0};
        // After a signal it waits only for what is left: of 1000 ms with 300 passed, 700. When the
        // time is already over, 0 is used, as the unsigned difference would wrap to a huge wait.
        const int result = poll(&entry, 1, ms == PLAT_FOREVER ? -1 : static_cast<int>(ms > passed ? ms - passed : 0));
        if (result >= 0 || errno != EINTR) return result > 0;
    }
}

int PlatTcpConnect(const PlatAddress& remote, u32 timeoutMs) {
    const int tcp = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (tcp < 0) return PLAT_TCP_NONE;
    const sockaddr_in address = ToSystem(remote);
    int error = 0;
    if (connect(tcp, reinterpret_cast<const sockaddr*>(&address), sizeof address)) {
        socklen_t size = sizeof error;
        // A socket becomes writable when connecting has failed, too; SO_ERROR tells the outcome.
        if (errno != EINPROGRESS || !WaitFor(tcp, POLLOUT, timeoutMs) ||
            getsockopt(tcp, SOL_SOCKET, SO_ERROR, &error, &size))
            error = 1;
    }
    // Non-blocking mode served only the time limit. The handle is returned in blocking mode.
    if (error || fcntl(tcp, F_SETFL, 0)) {
        close(tcp);
        return PLAT_TCP_NONE;
    }
    return tcp;
}

// The listener doesn't block, so PlatTcpAccept answers PLAT_TCP_WOULD_BLOCK when nobody is
// waiting.
int PlatTcpListen(const PlatAddress& local, u32 backlog, u16* boundPort) {
    const int tcp = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (tcp < 0) return PLAT_TCP_NONE;
    // Lets the port be bound again while old connections on it are still timing out.
    SetOption(tcp, SOL_SOCKET, SO_REUSEADDR, 1);
    sockaddr_in address = ToSystem(local);
    socklen_t size = sizeof address;
    if (bind(tcp, reinterpret_cast<const sockaddr*>(&address), size) || listen(tcp, static_cast<int>(backlog)) ||
        getsockname(tcp, reinterpret_cast<sockaddr*>(&address), &size)) {
        close(tcp);
        return PLAT_TCP_NONE;
    }
    // With port 0 the system picks a free one; getsockname has put it into address.
    if (boundPort) *boundPort = ntohs(address.sin_port);
    return tcp;
}

EPlatTcp PlatTcpAccept(int listener, int* accepted) {
    do {
        *accepted = accept4(listener, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
    } while (*accepted < 0 && (errno == EINTR || errno == ECONNABORTED));
    // An interrupted call, or a peer that gave up while queued, has been retried above; neither
    // counts as a failure of the listener.
    if (*accepted < 0) return ResultOfErrno();
    SetOption(*accepted, IPPROTO_TCP, TCP_NODELAY, 1);
    return PLAT_TCP_DONE;
}

EPlatTcp PlatTcpSendSome(int tcp, std::span<const u8> data, u32* sent) {
    *sent = 0;
    for (;;) {
        const ssize_t result = send(tcp, data.data(), data.size(), MSG_NOSIGNAL);
        if (result < 0 && errno == EINTR) continue;
        if (result < 0) return ResultOfErrno();
        *sent = static_cast<u32>(result);
        return PLAT_TCP_DONE;
    }
}

// Doesn't tell how much went out before a failure. On a non-blocking handle it may stop halfway
// with PLAT_TCP_WOULD_BLOCK, so it suits blocking ones, such as those of PlatTcpConnect.
EPlatTcp PlatTcpSendAll(int tcp, std::span<const u8> data) {
    while (!data.empty()) {
        u32 sent;
        const EPlatTcp result = PlatTcpSendSome(tcp, data, &sent);
        if (result != PLAT_TCP_DONE) return result;
        data = data.subspan(sent);
    }
    return PLAT_TCP_DONE;
}

EPlatTcp PlatTcpReceiveSome(int tcp, std::span<u8> buffer, u32* received) {
    *received = 0;
    for (;;) {
        const ssize_t result = recv(tcp, buffer.data(), buffer.size(), 0);
        if (result < 0 && errno == EINTR) continue;
        if (result < 0) return ResultOfErrno();
        *received = static_cast<u32>(result);
        // recv gives 0 at the end of the stream, but also for an empty buffer, so the buffer
        // mustn't be empty.
        return result ? PLAT_TCP_DONE : PLAT_TCP_CLOSED;
    }
}

// On failure, received still counts what arrived: if the peer closes after 4 of 10 bytes, it's
// PLAT_TCP_CLOSED and 4. An empty buffer is done without a read.
EPlatTcp PlatTcpReceiveAll(int tcp, std::span<u8> buffer, u32* received) {
    *received = 0;
    while (*received < buffer.size()) {
        u32 some;
        const EPlatTcp result = PlatTcpReceiveSome(tcp, buffer.subspan(*received), &some);
        if (result != PLAT_TCP_DONE) return result;
        *received += some;
    }
    return PLAT_TCP_DONE;
}

bool PlatTcpWait(int tcp, u32 ms) {
    return WaitFor(tcp, POLLIN, ms);
}

bool PlatTcpWaitForAny(std::span<PlatTcpReady> tcps, u32 ms) {
    std::vector<pollfd> entries;
    entries.reserve(tcps.size());
    for (const PlatTcpReady& ready : tcps)
        entries.push_back({ready.tcp, static_cast<short>(ready.wantsToSend ? POLLIN | POLLOUT : POLLIN), 0});
    const int timeout = ms == PLAT_FOREVER ? -1 : static_cast<int>(ms);
    // On false, the canReceive and canSend fields keep their old values.
    if (poll(entries.data(), entries.size(), timeout) <= 0) return false;  // a signal ends the wait, too
    for (std::size_t i = 0; i < tcps.size(); ++i) {
        tcps[i].canReceive = entries[i].revents & ~POLLOUT;  // also to learn that the connection broke
        tcps[i].canSend = entries[i].revents & POLLOUT;
    }
    return true;
}

void PlatTcpClose(int tcp) {
    if (tcp != PLAT_TCP_NONE) close(tcp);
}

// ---- Host names ----

namespace {
struct Lookup {
    std::string name;
    PlatLookupProc proc;
    void* argument;
};
}  // namespace

// Owns lookup and deletes it at the end. The procedure is called once, on this thread, and gets no
// hosts when the name can't be resolved.
static u32 LookupThread(void* argument) {
    Lookup* lookup = static_cast<Lookup*>(argument);
    addrinfo hints{};
    hints.ai_family = AF_INET;
    // Without a socket type, each address would be listed once per type.
    hints.ai_socktype = SOCK_STREAM;
    addrinfo* found = nullptr;
    std::vector<u32> hosts;
    if (!getaddrinfo(lookup->name.c_str(), nullptr, &hints, &found)) {
        for (const addrinfo* entry = found; entry; entry = entry->ai_next)
            hosts.push_back(ntohl(reinterpret_cast<const sockaddr_in*>(entry->ai_addr)->sin_addr.s_addr));
        freeaddrinfo(found);
    }
    lookup->proc(lookup->argument, hosts);
    delete lookup;
    return 0;
}

// When it returns false, the procedure isn't called.
bool PlatLookup(const char* name, PlatLookupProc proc, void* argument) {
    Lookup* lookup = new Lookup{name, proc, argument};
    PlatThread* thread = PlatThreadCreate(LookupThread, lookup, "PlatLookup");
    if (!thread) {
        delete lookup;
        return false;
    }
    // From here on the thread may already have deleted lookup, so it mustn't be touched any more.
    PlatThreadResume(thread);
    PlatThreadClose(thread);
    return true;
}
