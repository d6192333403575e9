#pragma once
#include <atomic>

#include "Base/List.h"
#include "Base/Lock.h"
#include "Platform/PlatAsyncFile.h"
#include "Platform/PlatPort.h"

// What files, sockets and the worker threads share. Every operation is an NtOp that waits in the list of
// its file or socket and comes back through the port when it has ended. The worker that takes the first of
// a list reports and retires it, together with those behind it that have ended before; so what the outside
// hears keeps the order of issue.

enum EOpType : u32 {
    OP_SOCK_CONNECT,
    OP_SOCK_WRITE,
    OP_SOCK_READ,
    OP_FILE_READ,
    OP_FILE_WRITE,
    OP_POST_CALL,
    // What a worker has to start when it gets to the head of the list:
    OP_FILE_NOTIFY,
    OP_FILE_FLUSH,
    OP_SOCK_WRITE_QUEUED,
    // Transfers that the file layer will start by itself:
    OP_QUEUED_FILE_WRITE,
    OP_QUEUED_FILE_READ,
};

struct IoWaiter {
    std::atomic<u32> m_users{1};  // the operation, and each thread that waits
    CPlatEvent m_event{true};
    void Release() {
        if (m_users.fetch_sub(1) == 1) delete this;
    }
};

struct NtOp : PlatTransfer {
    explicit NtOp(EOpType opType) : opType(opType) {}
    virtual ~NtOp() = default;

    EOpType opType;
    u32 ioId = 0;
    bool notify = false;
    bool isDone = false;  // and waits for those before it
    IoWaiter* signalComplete = nullptr;
    TLink link;
};

enum ENtType : u32 { NT_FILE, NT_SOCKET };

// The lock guards all members. Every operation counts as a user, and so does the owner; the one that
// leaves last destroys the object.
struct CNtConn {
    CNtConn(ENtType ioType, void* user) : ioType(ioType), user(user) {}

    CCritSect lock;
    const ENtType ioType;
    void* user;  // the owner's value; the notify procedure gets its address
    TList<NtOp> opList{&NtOp::link};
    u32 completedId = 0;
    u32 lastId = 0;
    u32 users = 1;

    void Add(NtOp* op);  // gives it the next id
};

void IoPerfAdd(u32 id, i32 change);
CPlatPort& IoPort();
void IoPost(CNtConn* conn, NtOp* op);  // as if it had ended with 0 bytes

// ---- Called by the workers ----
bool NtFileOnTransfer(CNtConn* conn, NtOp* op, u32 bytes);  // false while more of it is under way
void NtFileOnFlush(CNtConn* conn, NtOp* op);
void NtFileReport(CNtConn* conn, NtOp* op);
void NtFileDestroy(CNtConn* conn);
void NtFileStartup();
void NtFileShutdown();
void NtFileShutdownTimer();

void NtSockOnConnect(NtOp* op);
void NtSockOnRead(CNtConn* conn, u32 bytes);
void NtSockOnWrite(CNtConn* conn, NtOp* op, u32 bytes);
void NtSockIssueWrite(CNtConn* conn, NtOp* op);
void NtSockOnUnused(CNtConn* conn);  // the last user has left
void NtSockShutdown(u32 waitMs);
