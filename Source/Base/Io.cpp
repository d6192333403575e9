/*
 * Turns finished operations into their follow-up work on a pool of worker threads that all wait at
 * one port. A worker takes a packet, Dispatch runs the step for its type, and NtConnCompleteOp
 * retires what is done in list order and hands back the next step to start. A worker that finds
 * the port empty may run the idle procedures, with at most half of the pool doing so at a time.
 * Posted work is done only once IoInitialize has started the workers, and IoShutdown drains files
 * and sockets while they still run.
 */
#include "Base/Io.h"

#include <atomic>
#include <cstdlib>
#include <thread>

#include "Base/Address.h"
#include "Base/ExeTime.h"
#include "Base/ExeTimer.h"
#include "Base/IoInternal.h"
#include "Base/Prop.h"
#include "Base/Thread.h"
#include "Platform/PlatNet.h"
#include "Platform/PlatTime.h"

constexpr u32 MAX_WORKERS = 32;
constexpr u32 MAX_IDLE_PROCS = 16;

namespace {
struct IoState {
    CCritSect lock;
    std::atomic<bool> isRunning{false};
    CPlatPort port;
    CPlatEvent exitEvent{true};
    u32 workerCount = 0;
    PlatThread* workers[MAX_WORKERS];
    std::atomic<i32> idleCount{0};  // below 0 while another worker may run the idle procedures

    CCritSect idleLock;
    u32 idleProcCount = 0;
    IoIdleProc idleProcs[MAX_IDLE_PROCS];
};

struct PostCallOp : NtOp {
    PostCallOp(void (*proc)(void* param), void* param) : NtOp(OP_POST_CALL), proc(proc), param(param) {}
    void (*proc)(void* param);
    void* param;
};
}  // namespace

static IoState& State() {
    static IoState& state = *new IoState;  // never destroyed: the exit handlers still need it
    return state;
}

// constinit has the counters ready before any constructor of a static object runs.
static constinit std::atomic<i32> s_counters[NUM_IOPERF_COUNTERS] = {};

// ---- Retiring operations in order ----

void CNtConn::Add(NtOp* op) {
    // Ids skip 0 when they wrap, since Retire takes 0 for an operation that was never added. The
    // id, the list and the user count belong together, so the connection's lock must be held.
    if (!++lastId) lastId = 1;
    op->ioId = lastId;
    opList.Link(op);
    ++users;
}

static void Retire(CNtConn* conn, NtOp* op) {
    // Counts like lastId and skips 0 too; as operations retire in list order, this is the id of
    // the latest one retired.
    if (op->ioId && !++conn->completedId) conn->completedId = 1;
    if (IoWaiter* waiter = op->signalComplete) {
        waiter->m_event.Set();
        waiter->Release();
    }
    delete op;
    --conn->users;
}

// Answers the step that has come to the head of the list and must now be started.
static NtOp* NtConnCompleteOp(CNtConn* conn, NtOp* op) {
    NtOp* next = nullptr;
    bool isUnused;
    {
        // Say 1, 2 and 3 are listed. If 2 ends first, it is only marked; when 1 ends, that worker
        // retires 1 and 2 and stops at 3.
        CAutoLock lock(conn->lock);
        op->isDone = true;
        if (op != conn->opList.Head()) return nullptr;
        while ((next = conn->opList.Head()) && next->isDone) {
            if (conn->ioType == NT_FILE) {  // the head stays in the list meanwhile, which keeps other workers out
                conn->lock.Leave();
                NtFileReport(conn, next);
                conn->lock.Enter();
            }
            Retire(conn, next);
        }
        // Only a step that waits for its turn is handed back, which relies on the order of the
        // operation types. A transfer at the head comes here through its own completion.
        if (next && (next->opType < OP_FILE_NOTIFY || next->opType > OP_SOCK_WRITE_QUEUED)) next = nullptr;
        isUnused = !conn->users;
    }
    // Done after the lock is left, because a file's lock is destroyed together with the file.
    if (isUnused) {
        if (conn->ioType == NT_FILE)
            NtFileDestroy(conn);
        else
            NtSockOnUnused(conn);
    }
    return next;
}

// ---- Workers ----

static void Dispatch(CNtConn* conn, NtOp* op, u32 bytes) {
    // A case that breaks lets its operation retire and goes on with the step that this brings to
    // the head, so a flush behind a finished write runs on the same worker.
    while (op) {
        switch (op->opType) {
            case OP_SOCK_CONNECT:
                NtSockOnConnect(op);
                return;
            case OP_SOCK_WRITE:
                NtSockOnWrite(conn, op, bytes);
                break;
            case OP_SOCK_READ:
                NtSockOnRead(conn, bytes);
                return;
            case OP_FILE_READ:
            case OP_FILE_WRITE:
                if (!NtFileOnTransfer(conn, op, bytes)) return;
                break;
            // Posted without a connection, so it must return before NtConnCompleteOp.
            case OP_POST_CALL: {
                PostCallOp* call = static_cast<PostCallOp*>(op);
                call->proc(call->param);
                delete call;
                return;
            }
            case OP_FILE_NOTIFY:
                break;
            case OP_FILE_FLUSH:
                NtFileOnFlush(conn, op);
                break;
            case OP_SOCK_WRITE_QUEUED:
                NtSockIssueWrite(conn, op);
                return;
            default:
                ASSERT_SWITCH(opType);
        }
        op = NtConnCompleteOp(conn, op);
        bytes = 0;
    }
}

static u32 RunIdleProcs(u32 nowMs, u32 worker) {
    IoState& state = State();
    IoIdleProc procs[MAX_IDLE_PROCS];
    u32 count;
    {
        // The procedures run from a copy, so idleLock isn't held however long they block.
        CAutoLock lock(state.idleLock);
        count = state.idleProcCount;
        std::copy(state.idleProcs, state.idleProcs + count, procs);
    }
    PropContextSet(nullptr);
    ThreadSetNoWait(false);
    // The soonest wish wins: 20 and 5 give 5, and IO_IDLE_NO_WISH, the largest u32, loses to any
    // other.
    u32 waitMs = IO_IDLE_NO_WISH;
    for (u32 i = 0; i < count; ++i)
        waitMs = std::min(waitMs, procs[i](nowMs, worker));
    ThreadSetNoWait(true);
    PropContextSet(nullptr);
    return waitMs;
}

static u32 WorkerThread(ThreadRec* thread) {
    IoState& state = State();
    const u32 number = static_cast<u32>(reinterpret_cast<std::uintptr_t>(thread->m_param)) + 1;
    ThreadSetNoWait(true);
    CExeClock clock;
    u32 waitMs = PLAT_FOREVER;
    bool isIdleWorker = false;
    while (state.isRunning) {
        PlatPacket packet;
        state.port.Take(waitMs, &packet);
        if (packet.item) {
            Dispatch(static_cast<CNtConn*>(packet.key), static_cast<NtOp*>(static_cast<PlatTransfer*>(packet.item)),
                     packet.bytes);
            waitMs = 0;  // look for more before idling
            continue;
        }
        // fetch_add answers the old count. With 8 workers it starts at -4, so four callers see -4
        // to -1 and get in; a fifth sees 0, takes its step back and sleeps until a packet comes.
        if (!isIdleWorker && state.idleCount.fetch_add(1) >= 0) {  // enough others are idle
            state.idleCount.fetch_sub(1);
            waitMs = PLAT_FOREVER;
            continue;
        }
        waitMs = RunIdleProcs(clock.GetMs(), number);
        // On a wish of 0 the worker keeps its place in the count for the next round; otherwise it
        // gives the place up while it waits.
        isIdleWorker = !waitMs;
        if (!isIdleWorker) state.idleCount.fetch_sub(1);
    }
    if (isIdleWorker) state.idleCount.fetch_sub(1);
    return 0;
}

static void WakeWorkers() {
    for (u32 i = 0; i < State().workerCount; ++i)
        State().port.Post({});
}

// ---- Start and end ----

void IoInitialize() {
    static const int registered = std::atexit(IoShutdown);
    (void)registered;
    IoState& state = State();
    CAutoLock lock(state.lock);
    if (state.isRunning) return;
    // Set before the threads start, because WorkerThread ends as soon as it finds this false.
    state.isRunning = true;
    // hardware_concurrency may answer 0, which gives 2 workers; 4 gives 8.
    state.workerCount = std::clamp(2 * std::thread::hardware_concurrency(), 2u, MAX_WORKERS);
    state.idleCount = -static_cast<i32>(state.workerCount / 2);
    for (u32 i = 0; i < state.workerCount; ++i)
        state.workers[i] = ThreadCreate(WorkerThread, reinterpret_cast<void*>(std::uintptr_t{i}), u"NtWorker");
    NtFileStartup();
}

void IoQuit() {
    State().exitEvent.Set();
}

void IoWaitForExit() {
    IoState& state = State();
    // The workers start out waiting without limit. An empty packet sends them to the idle branch,
    // which sets the idle procedures going.
    if (state.isRunning) WakeWorkers();
    state.exitEvent.Wait();
}

void IoShutdown() {
    IoState& state = State();
    if (state.isRunning) {
        // Needs live workers, which finish the transfers it waits for. The retry timer also stays
        // until they are gone, since a transfer that was held up depends on it.
        NtFileShutdown();
        NtSockShutdown(PLAT_FOREVER);
        // Cleared before the wake-up, or a woken worker would go back to waiting.
        state.isRunning = false;
        WakeWorkers();
        for (u32 i = 0; i < state.workerCount; ++i)
            ThreadWaitAndClose(state.workers[i]);
        NtFileShutdownTimer();
    }
    ExeTimerShutdown(PLAT_FOREVER);
    ASSERT(!state.idleProcCount);
    ExeAddrLookupShutdown(PLAT_FOREVER);
    ExeThreadShutdown(PLAT_FOREVER);
    PlatAsyncFileStop();
    PlatNetStop();
    state.exitEvent.Reset();
}

// ---- Services ----

void ExeSleep(u32 ms) {
    AssertCanWait();
    PlatSleep(ms);
}

void IoIdleProcAdd(IoIdleProc proc) {
    IoInitialize();
    IoState& state = State();
    CAutoLock lock(state.idleLock);
    ASSERT(state.idleProcCount < MAX_IDLE_PROCS);
    state.idleProcs[state.idleProcCount++] = proc;
}

void IoIdleProcRemove(IoIdleProc proc) {
    IoState& state = State();
    CAutoLock lock(state.idleLock);
    for (u32 i = 0; i < state.idleProcCount; ++i) {
        if (state.idleProcs[i] != proc) continue;
        // The last one fills the gap, so the order changes: A, B, C without A becomes C, B.
        state.idleProcs[i] = state.idleProcs[--state.idleProcCount];
        return;
    }
}

CPlatPort& IoPort() {
    return State().port;
}

void IoPost(CNtConn* conn, NtOp* op) {
    // WorkerThread casts the item back through PlatTransfer, so the pointer must be turned into
    // that base before it becomes a void pointer.
    State().port.Post({0, conn, static_cast<PlatTransfer*>(op)});
}

void IoPostCall(void (*proc)(void* param), void* param) {
    IoInitialize();
    IoPost(nullptr, new PostCallOp(proc, param));
}

i32 IoPerfGet(u32 id) {
    ASSERT(id < NUM_IOPERF_COUNTERS);
    return s_counters[id];
}

void IoPerfAdd(u32 id, i32 change) {
    s_counters[id] += change;
}

void ExeFatalMessageV(const char* format, StrArgs args) {
    char text[256];
    StrPrintfV(text, arrsize(text), format, args);
    AssertFail(text, nullptr, 0);
}
