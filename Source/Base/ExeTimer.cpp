#include "Base/ExeTimer.h"

#include <atomic>

#include "Base/ExeTime.h"
#include "Base/Io.h"
#include "Base/Lock.h"
#include "Base/Log.h"
#include "Base/PriQ.h"
#include "Base/Prop.h"
#include "Base/Thread.h"

constexpr i32 NEGATIVE_DELAY_MS = 120'000;  // what a faulty delay becomes

struct CExeTimer {
    CExeTimer(ExeTimerProc proc, void* param, PropContext* context)
        : m_proc(proc), m_param(param), m_context(context) {}

    TPriority<> m_due;
    ExeTimerProc m_proc;
    void* m_param;
    PropContext* m_context;
    TLink m_deleteLink;
    bool m_isWarned = false;
};

namespace {
struct TimerState {
    CCritSect lock;
    TPriQ<CExeTimer> timers{&CExeTimer::m_due};
    TList<CExeTimer> deleted{&CExeTimer::m_deleteLink};
    PlatThread* thread = nullptr;
    CPlatEvent wake;
    std::atomic<bool> isRunning{false};
    std::atomic<ExeTimerProc> runningProc{nullptr};  // set with the lock held, cleared without it
};
}  // namespace

static TimerState& State() {
    static TimerState& state = *new TimerState;  // never destroyed: the thread may outlive the static objects
    return state;
}

static i32 CheckedDelay(CExeTimer* timer, i32 delayMs) {
    if (delayMs >= 0) return delayMs;
    if (!timer->m_isWarned) {
        timer->m_isWarned = true;
        LogMsg(LOG_ERROR, "ExeTimer: negative sleep from %p", reinterpret_cast<const void*>(timer->m_proc));
    }
    return NEGATIVE_DELAY_MS;
}

static void Schedule(CExeTimer* timer, i32 delayMs, bool onlyEarlier) {
    const i32 due = static_cast<i32>(ExeTimeGetMs() + static_cast<u32>(delayMs));
    if (!timer->m_due.IsLinked()) {
        timer->m_due.SetPriority(due);
        State().timers.Push(timer);
    } else if (!onlyEarlier || !CPriEarlier()(timer->m_due.GetPriority(), due)) {
        timer->m_due.SetPriority(due);
    }
}

static void FreeDeleted() {
    while (CExeTimer* timer = State().deleted.Head())
        delete timer;
}

// Runs the timers that are due; answers the milliseconds until the next one. The lock is held.
static u32 RunDueTimers() {
    TimerState& state = State();
    for (;;) {
        FreeDeleted();
        CExeTimer* timer = state.timers.Root();
        if (!timer) return PLAT_FOREVER;
        const i32 wait = static_cast<i32>(static_cast<u32>(timer->m_due.GetPriority()) - ExeTimeGetMs());
        if (wait > 0) return static_cast<u32>(wait);

        state.timers.RemoveAt(0);
        state.runningProc = timer->m_proc;
        state.lock.Leave();
        PropContextSet(timer->m_context);
        const i32 delayMs = timer->m_proc(timer->m_param);
        state.runningProc = nullptr;
        PropContextSet(nullptr);
        state.lock.Enter();
        if (delayMs != EXE_TIMER_NEVER) Schedule(timer, CheckedDelay(timer, delayMs), true);
    }
}

static u32 TimerThread(ThreadRec*) {
    TimerState& state = State();
    while (state.isRunning) {
        u32 wait;
        {
            CAutoLock lock(state.lock);
            wait = RunDueTimers();
        }
        state.wake.Wait(wait);
    }
    return 0;
}

void ExeTimerCreate(CExeTimer** timer, ExeTimerProc proc, i32 delayMs, void* param, PropContext* context) {
    TimerState& state = State();
    CAutoLock lock(state.lock);
    CExeTimer* created = *timer = new CExeTimer(proc, param, context);
    if (!state.thread) {
        state.isRunning = true;
        state.thread = ThreadCreate(TimerThread, nullptr, u"ExeTimer");
    }
    if (delayMs == EXE_TIMER_NEVER) return;
    Schedule(created, delayMs, false);
    if (state.timers.Root() == created) state.wake.Set();
}

void ExeTimerSet(CExeTimer* timer, i32 delayMs, u32 flags) {
    TimerState& state = State();
    const bool onlyEarlier = flags & EXE_TIMER_ONLY_EARLIER;
    CAutoLock lock(state.lock);
    if (delayMs == EXE_TIMER_NEVER) {
        if (!onlyEarlier) timer->m_due.Unlink();
        return;
    }
    Schedule(timer, CheckedDelay(timer, delayMs), onlyEarlier);
    if (state.timers.Root() == timer) state.wake.Set();
}

void ExeTimerDelete(CExeTimer* timer, u32 flags) {
    TimerState& state = State();
    const ExeTimerProc proc = timer->m_proc;
    bool isOwnThread;
    {
        CAutoLock lock(state.lock);
        ASSERT(!timer->m_deleteLink.IsLinked());
        state.deleted.Link(timer);
        isOwnThread = state.thread && PlatThreadIsCurrent(state.thread);
    }
    state.wake.Set();                                      // frees it
    if (!(flags & EXE_TIMER_WAIT) || isOwnThread) return;  // a procedure can't wait for its own end
    AssertCanWait();
    while (state.runningProc == proc)
        ExeSleep(1);
}

void ExeTimerShutdown(u32 waitMs) {
    TimerState& state = State();
    if (state.thread) {
        state.isRunning = false;
        state.wake.Set();
        PlatThreadWait(state.thread, waitMs);
        PlatThreadClose(state.thread);
        state.thread = nullptr;
    }
    CAutoLock lock(state.lock);
    FreeDeleted();
    ASSERT(!state.timers.Root());
}
