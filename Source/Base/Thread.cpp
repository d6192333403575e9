/*
 * Starts named threads and keeps a record of each on a locked list until its procedure returns,
 * while a counter tells how many still run. A watchdog thread wakes at intervals and has the list
 * reported when the hook says that the keys are down. Shutdown stops the watchdog first, then
 * polls the counter, and reports whatever is still listed.
 */
#include "Base/Thread.h"

#include <atomic>

#include "Base/Io.h"
#include "Base/IoInternal.h"
#include "Base/Lock.h"
#include "Base/Log.h"
#include "Platform/PlatBase.h"

namespace {
struct ThreadState {
    CCritSect lock;
    TList<ThreadRec> threads{&ThreadRec::m_link};
    std::atomic<u32> watchdogFlags{0};
    std::atomic<bool> isWatching{false};
    PlatThread* watchdog = nullptr;
    CPlatEvent stop;
};
}  // namespace

static ThreadState& State() {
    static ThreadState& state = *new ThreadState;  // never destroyed: threads may outlive the static objects
    return state;
}

ThreadHooks g_threadHooks;
static thread_local constinit bool t_isNoWait = false;

static u32 ThreadEntry(void* argument) {
    ThreadRec* thread = static_cast<ThreadRec*>(argument);
    const u32 exitCode = thread->m_proc(thread);
    {
        // Reports walk the list under this same lock, so a record can't vanish while it is read.
        CAutoLock lock(State().lock);
        delete thread;
    }
    // Counted down after the record is gone: a shutdown that sees zero then finds the list empty.
    IoPerfAdd(IOPERF_THREADS_RUNNING, -1);
    return exitCode;
}

PlatThread* ThreadCreate(ThreadProc proc, void* param, const char16_t* name) {
    ThreadRec* rec = new ThreadRec{{}, proc, nullptr, param, {}};
    StrCopy(rec->m_name, name, arrsize(rec->m_name));
    PlatThread* thread = PlatThreadCreate(ThreadEntry, rec, PlatToUtf8(rec->m_name).c_str());
    if (!thread) {
        LogMsg(LOG_ERROR, "%s (%u)", __FILE__, PlatLastError());
        ASSERT_FAIL("ThreadCreate");
    }
    // The record is completed and linked before the resume. Afterwards ThreadEntry may delete it
    // at any moment, so `rec` must not be touched below that call.
    rec->m_thread = thread;
    {
        CAutoLock lock(State().lock);
        State().threads.Link(rec);
    }
    IoPerfAdd(IOPERF_THREADS_STARTED, 1);
    IoPerfAdd(IOPERF_THREADS_RUNNING, 1);  // here, so that a shutdown waits for a thread that is just starting
    PlatThreadResume(thread);
    return thread;
}

void ThreadWaitAndClose(PlatThread* thread) {
    PlatThreadWait(thread);
    PlatThreadClose(thread);
}

void AssertCanWait() {
    if (t_isNoWait) ASSERT_FAIL("AssertCanWait");
}

bool ThreadSetNoWait(bool noWait) {
    const bool old = t_isNoWait;
    t_isNoWait = noWait;
    return old;
}

// The caller holds the state's lock, which keeps the list still for the hook.
static void ReportThreads() {
    if (g_threadHooks.deadlockReport) g_threadHooks.deadlockReport(State().threads);
}

static u32 WatchdogThread(void*) {
    constexpr u32 PERIOD_MS = 5000;
    ThreadState& state = State();
    PlatThreadSetPriority(PLAT_PRIORITY_REALTIME);
    // The wait is both timer and exit: a timeout runs the body, and a set `stop` ends the loop at
    // once instead of after the rest of the five seconds.
    while (!state.stop.Wait(PERIOD_MS)) {
        CAutoLock lock(state.lock);
        const bool isEnabled = state.watchdogFlags & EXE_WATCHDOG_HOT_KEY;
        if (isEnabled && g_threadHooks.isReportKeyDown && g_threadHooks.isReportKeyDown()) ReportThreads();
    }
    return 0;
}

void ExeWatchdogSetFlags(u32 set, u32 clear) {
    ThreadState& state = State();
    {
        CAutoLock lock(state.lock);
        state.watchdogFlags = (state.watchdogFlags | set) & ~clear;
    }
    // A call that only clears flags starts nothing. The exchange lets a single caller through, so
    // repeated calls don't start a second watchdog.
    if (!set || state.isWatching.exchange(true)) return;
    state.watchdog = PlatThreadCreate(WatchdogThread, nullptr, "Watchdog");
    if (!state.watchdog) ExeFatalMessage("PlatThreadCreate %#x", PlatLastError());
    PlatThreadResume(state.watchdog);
}

void ExeThreadShutdown(u32 waitMs) {
    ThreadState& state = State();
    if (state.isWatching) {
        state.stop.Set();
        PlatThreadWait(state.watchdog, waitMs);
        PlatThreadClose(state.watchdog);
        state.isWatching = false;
    }
    constexpr u32 STEP_MS = 10;
    // `waited` runs from 0 to 9990, which makes at most 1000 sleeps of 10 ms.
    for (u32 waited = 0; IoPerfGet(IOPERF_THREADS_RUNNING) && waited <= 9999; waited += STEP_MS)
        ExeSleep(STEP_MS);

    CAutoLock lock(state.lock);
    if (state.threads.IsEmpty()) return;
    LogMsg(LOG_ERROR, "Deadlock on shutdown");
    ReportThreads();
}
