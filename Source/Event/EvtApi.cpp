/*
 * Creates and destroys contexts and decides when each one ticks. A new context is built off the
 * schedule, filled by its creator and then pushed into a queue ordered by due time. EventProcess,
 * the idle procedure of the I/O workers, takes the first due context out, runs RunTick without the
 * lock and pushes it back with the time from GetNextDue, unless the tick destroyed it. s_lock
 * guards the schedule, the count of contexts and the owner of the interactive one. Quitting only
 * sets a flag and makes contexts due; each then ends in a tick of its own, and the last one stops
 * the I/O layer.
 */
#include "Base/ErrReport.h"
#include "Base/Io.h"
#include "Base/Log.h"
#include "Base/Time.h"
#include "Event/EvtInternal.h"
#include "Event/OsInput.h"
#include "Platform/PlatFault.h"
#include "Platform/PlatTime.h"

// Contexts, and the scheduler that gives their ticks to the workers of the I/O layer.

namespace {

// Caps the time that one tick may report, and is also the wait of a context that has to be woken
// by EvtSchedule.
constexpr u32 MAX_ELAPSED_MS = 600000;
constexpr u32 SPIN_US = 250;            // the end of a frame's time is awaited awake, because sleep isn't exact
constexpr u32 WINDOWLESS_TICK_MS = 16;  // nobody looks, so there is no hurry
constexpr u32 MAX_SLEEP_MS = 16;

CCritSect s_lock;  // guards the rest; never held during a tick
u32 s_contextCount = 0;
std::atomic<bool> s_isQuitting{false};
TPriQ<CEventContext, TPriority<EvtDue, EvtDueBefore>> s_schedule(&CEventContext::m_due);
u32 s_frameIntervalUs = 0;  // 0: no limit
void (*s_interactiveDestroyHook)() = nullptr;
// Numbers both the settings of due times and the calls of EventProcess, so that it can be told
// which came first.
std::atomic<u32> s_sequence{0};

CEventContext* GetContext() {
    return static_cast<CEventContext*>(PropGetSlot(PROP_EVENT));
}

// Of a context's frames; 0: as many as there can be. A run that is played back keeps no real time.
u32 GetFrameIntervalUs(const CEventContext* context) {
    return context->m_flags & EVT_UNPACED ? 0 : s_frameIntervalUs;
}

// The division gives whole counter steps per microsecond, so the counter must run at 1 MHz or
// more. The result wraps after some 71 minutes, which is ample for frames.
u32 MicrosecondsSince(u64 counter) {
    return static_cast<u32>((PlatTimeCounter() - counter) / (PLAT_COUNTER_FREQUENCY / 1'000'000));
}

void SetDue(CEventContext* context, u32 timeMs) {
    context->m_due.SetPriority({static_cast<i32>(timeMs), ++s_sequence});
}

// Needs s_lock. The contexts are collected first, because a new priority may move them in the
// queue while it is walked. A context in the middle of its tick isn't in the queue; GetNextDue
// looks at s_isQuitting for it.
void ScheduleAll(u32 timeMs) {
    TArray<CEventContext*> contexts;
    for (u32 i = 0; i < s_schedule.Count(); ++i)
        contexts.Add(s_schedule.ElementAt(i));
    for (CEventContext* context : contexts)
        SetDue(context, timeMs);
}

// ---- Life of a context ----

void* ContextCreate() {
    {
        CAutoLock lock(s_lock);
        if (!s_contextCount++) TimeSetClockMode(TIME_CLOCK_CONTEXT);
    }
    return new CEventContext(PropIsInteractive());
}

// Runs when the property context is destroyed. The end of the interactive context makes all
// scheduled ones due at once, and their next ticks deliver EVENT_QUIT. The hook comes first, while
// the context still exists.
void ContextDestroy(void* object) {
    CEventContext* context = static_cast<CEventContext*>(object);
    if (context->m_flags & EVT_INTERACTIVE) {  // the others end with it
        if (void (*hook)() = std::exchange(s_interactiveDestroyHook, nullptr)) hook();
        CAutoLock lock(s_lock);
        if (!s_isQuitting) {
            s_isQuitting = true;
            ScheduleAll(context->m_time);
        }
    }
    // Must stay outside the lock's scope above, since the destructor enters s_lock itself.
    delete context;
    CAutoLock lock(s_lock);
    ASSERT(s_contextCount);
    if (!--s_contextCount) {
        IoIdleProcRemove(EventProcess);
        TimeSetClockMode(TIME_CLOCK_ENDED);
        IoQuit();
    }
}

const CPropModule s_module(PROP_EVENT, ContextCreate, ContextDestroy);

// Registration and EventContextGetActive work on the thread's current context, so the new one is
// made current for a while and the previous one is restored. It isn't scheduled yet: the caller
// can still add a player or queue events without a tick getting in between.
CEventContext* BuildContext(u32 flags, EventHandler createHandler) {
    PropContext* property = PropContextCreate(PROP_CONTEXT_INTERACTIVE);
    PropContext* const previous = PropContextGet();
    PropContextSet(property);
    CEventContext* context = EventContextGetActive();
    context->m_property = property;
    context->m_flags = flags;
    context->m_queue.SetStampsSource(!(flags & EVT_PLAYBACK));
    context->m_time = context->m_startTime = ExeTimeGetMs();
    context->m_lastFrameStart = PlatTimeCounter();
    context->m_sleptMs = PlatTimeGetSleptMs();
    SetDue(context, context->m_time);
    EventRegisterHandler(EVENT_START, createHandler, 0);
    PropContextSet(previous);
    return context;
}

void StartContext(CEventContext* context) {
    {
        CAutoLock lock(s_lock);
        if (!s_isQuitting) s_schedule.Push(context);
    }
    IoIdleProcAdd(EventProcess);
}

// The recording is a member of the context, so it is written before the context goes.
void DestroyContext(CEventContext* context) {
    if (context->m_recordFileName[0]) context->m_recording.WriteFile(context->m_recordFileName);
    PropContextSet(nullptr);
    PropContextDestroy(context->m_property);
}

// ---- A tick ----

// While the computer sleeps the game stands still, but the hour doesn't.
void SkipSleep(CEventContext* context) {
    constexpr i32 LEAST_MS = 1000;
    const u32 slept = PlatTimeGetSleptMs();
    // Shorter sleeps aren't lost, because m_sleptMs stays as it is: after 600 ms nothing happens,
    // and after 500 ms more the whole 1100 ms are skipped.
    if (static_cast<i32>(slept - context->m_sleptMs) < LEAST_MS) return;
    TimeSkipContextClock(slept - std::exchange(context->m_sleptMs, slept));
}

void TickLive(CEventContext* context, u32 elapsed) {
    if (context->m_flags & EVT_STARTED) {
        SkipSleep(context);
        EvtDeliverValue(context, EVENT_UPDATE, elapsed);
    }
    // Read before the queue is processed, because EVENT_START may be in it. The tick that delivers
    // the start thus draws no frame; the next one begins with EVENT_UPDATE.
    const bool wasStarted = context->m_flags & EVT_STARTED;
    EvtProcessQueue(context);
    if (!wasStarted || context->m_flags & EVT_QUITTING) return;
    EvtDeliverValue(context, EVENT_FRAME, elapsed);
    // Follows the frame, whose delivery fills in the checksums. In a live run they are compared
    // with themselves; their use is in the recording, where a later playback finds them.
    EvtDeliverValue(context, EVENT_FRAME_CHECKSUM, context->m_frameInfo.checksums);
}

struct Tick {
    CEventContext* context;
    u32 now;
    bool isContextGone = false;
};

void RunTick(void* argument) {
    Tick* tick = static_cast<Tick*>(argument);
    CEventContext* context = tick->context;
    // The signed difference survives a wrap of the millisecond clock, and a time that lies before
    // the last tick counts as 0.
    const i32 elapsed = std::clamp(static_cast<i32>(tick->now - context->m_time), 0, i32{MAX_ELAPSED_MS});
    context->m_time = tick->now;
    PropContextSet(context->m_property);
    if (context->m_flags & EVT_INTERACTIVE) EvtOsPump(context);

    // The player may be gone while events that it read are still queued, so the replay lasts until
    // both are used up.
    const bool isReplaying = context->m_player || !context->m_replayQueue.IsEmpty();
    const bool isPlaybackOver = context->m_flags & EVT_END_WITH_PLAYBACK && !isReplaying;
    if (s_isQuitting || isPlaybackOver) {
        EvtDeliver(context, {EVENT_QUIT, !(context->m_flags & EVT_PLAYBACK), {}}, false);
    } else if (isReplaying) {
        EvtReplay(context);
    } else {
        TickLive(context, static_cast<u32>(elapsed));
    }
    // Only here, after all deliveries have returned, may the context be destroyed. The flag tells
    // EventProcess not to touch the pointer again.
    if (context->m_flags & EVT_QUITTING) {
        DestroyContext(context);
        tick->isContextGone = true;
    }
}

EPlatFilter TickFilter(const PlatFault& fault) {
    if (OsBreakpointFilter(fault) == PLAT_FILTER_CONTINUE) return PLAT_FILTER_CONTINUE;
    const CEventContext* context = PropIsDefault() ? nullptr : GetContext();
    if (context && context->m_flags & EVT_INTERACTIVE) {
        // 3725 seconds give 01:02:05: 3725 / 3600 is 1, 3725 / 60 % 60 is 2 and 3725 % 60 is 5.
        const u32 seconds = (context->m_time - context->m_startTime) / 1000;
        char text[96];
        StrPrintf(text, "MapId: %u\r\nFlags: 0x%x\r\nElapsedTime: %02u:%02u:%02u\r\n", context->m_mapId,
                  context->m_flags, seconds / 3600, seconds / 60 % 60, seconds % 60);
        ErrAddReportSection("Game Context", text);
    }
    return ErrExceptionFilter(fault);
}

// A fault was reported. The recording that led to it is saved; nothing else of the state can be trusted.
[[noreturn]] void EndAfterFault(CEventContext* context) {
    const char16_t* name = context->m_recordFileName;
    if (name[0] && context->m_recording.WriteFile(name)) LogMsg(LOG_PERF, "Saved game record '%s'", name);
    PlatProcessEnd(1);
}

// Called with s_lock held after a tick. What other threads scheduled during the tick is
// overwritten by the result, so the queue and s_isQuitting have to be looked at again here.
u32 GetNextDue(CEventContext* context) {
    const u32 time = context->m_time;
    if (context->m_flags & EVT_INTERACTIVE) {
        if (context->m_awaitedStream) return time + 1;  // a played back run waits for a file
        if (const u32 interval = GetFrameIntervalUs(context)) {
            // After a long sleep the processor wakes late, so the last millisecond is a sleep of its own.
            const u32 passed = MicrosecondsSince(context->m_lastFrameStart) + 1000;
            // With an interval of 16666 us and 5000 us gone, passed is 6000 and the context is due
            // in 10 ms. EventProcess waits for the remainder.
            return time + (passed < interval ? (interval - passed) / 1000 : 0);
        }
        return OsInputHasWindow() || context->m_flags & EVT_PLAYBACK ? time : time + WINDOWLESS_TICK_MS;
    }
    const u32 wait = context->m_frameInfo.requestedWait;
    if (s_isQuitting) return time;
    if (context->m_flags & EVT_WAITS_FOR_TIME) return time + wait;
    if (context->m_awaitedStream) return time + MAX_ELAPSED_MS;
    if (!context->m_replayQueue.IsEmpty()) return time;
    if (context->m_player) return time + MAX_ELAPSED_MS;
    if (!context->m_queue.IsEmpty()) return time;
    const EvtTimer* timer = context->m_timers.Root();
    // Timers run on the context's clock, the schedule on m_time, so only the distance is carried
    // over: a timer due at 1500 with the clock at 1200 gives 300 ms.
    const u32 untilTimer = timer ? static_cast<u32>(timer->m_due.GetPriority()) - context->m_clock : wait;
    return time + std::min(untilTimer, wait);
}

}  // namespace

CEventContext::~CEventContext() {
    delete m_player;
    // Ends because a deleted timer leaves the queue; the handlers below leave their lists in the
    // same way.
    while (EvtTimer* timer = m_timers.Root())
        delete timer;
    for (EvtHandlerList& list : m_handlers) {
        while (EvtHandler* handler = list.Head())
            delete handler;
    }
    // The schedule is shared with the other workers, so leaving it needs the lock.
    CAutoLock lock(s_lock);
    m_due.Unlink();
}

CEventContext* EventContextCreate(EventHandler createHandler, std::span<const u8> data,
                                  const char16_t* recordFileName) {
    ASSERT(!PropContextGet());
    ASSERT(createHandler);
    CEventContext* context = BuildContext(EVT_INTERACTIVE, createHandler);
    if (recordFileName) StrCopy(context->m_recordFileName, recordFileName, PATH_CHARS);
    const EventStart start{ExeTimeGetFileTime(), context->m_time, static_cast<u32>(data.size())};
    // Queued before the context is scheduled, so the start is the first event. The payload is the
    // header with the creation data right behind it.
    context->m_queue.Append(EVENT_START, {reinterpret_cast<const u8*>(&start), sizeof start}, data);
    StartContext(context);
    return context;
}

CEventContext* EventContextCreatePlayback(EventHandler createHandler, const char16_t* recordFileName) {
    ASSERT(PropIsDefault());
    ASSERT(createHandler);
    ASSERT(recordFileName);
    CEvtFile* player = new CEvtFile(recordFileName);
    CEventContext* context =
        BuildContext(EVT_INTERACTIVE | EVT_PLAYBACK | EVT_END_WITH_PLAYBACK | EVT_UNPACED, createHandler);
    // The name isn't kept in m_recordFileName, so a playback doesn't write over the recording it
    // reads. No EVENT_START is queued either; it has to come with the replayed events.
    context->m_player = player;
    StartContext(context);
    return context;
}

CEventContext* EventContextGetActive() {
    ASSERT(PropContextGet());
    CEventContext* context = GetContext();
    ASSERT(context);
    return context;
}

bool EventContextIsPlayback() {
    return EventContextGetActive()->m_flags & EVT_PLAYBACK;
}

void EventContextSetMapId(u32 mapId) {
    EventContextGetActive()->m_mapId = mapId;
}

void EventContextEnd() {
    CEventContext* context = EventContextGetActive();
    // The context lives on until the event is delivered, so the caller can still use it.
    context->m_queue.Append(EVENT_QUIT, {});
    EvtSchedule(context, context->m_time);
}

void EventQuit() {
    if (PropContextGet() && EventContextIsPlayback()) return;
    CAutoLock lock(s_lock);
    s_isQuitting = true;
    // Without a context no ContextDestroy will follow to stop the I/O layer, so it is stopped
    // directly.
    if (s_contextCount)
        ScheduleAll(ExeTimeGetMs());
    else
        IoQuit();
}

void EventSetFrameRateLimit(u32 fps) {
    s_frameIntervalUs = fps ? 1'000'000 / fps : 0;
}

bool EventIsFrameLate() {
    // Without a limit the interval is 0, and the interactive context counts as late at all times.
    const CEventContext* context = PropIsDefault() ? nullptr : GetContext();
    return context && context->m_flags & EVT_INTERACTIVE &&
           MicrosecondsSince(context->m_lastFrameStart) >= GetFrameIntervalUs(context);
}

void EventSetInteractiveDestroyHook(void (*hook)()) {
    s_interactiveDestroyHook = hook;
}

void EvtSchedule(CEventContext* context, u32 timeMs) {
    CAutoLock lock(s_lock);
    const EvtDue& due = context->m_due.GetPriority();
    // Moves a due time forward, never back: with 1000 set, 900 replaces it and 1100 is ignored.
    // The signed difference keeps this right across a wrap of the clock.
    if (static_cast<i32>(timeMs - static_cast<u32>(due.due)) <= 0) SetDue(context, timeMs);
}

// Ticks what is due and returns how many milliseconds the worker may wait, or IO_IDLE_NO_WISH.
// Worker 0 is refused, because 0 in m_owner means that no worker owns the window yet.
u32 EventProcess(u32 now, u32 worker) {
    ASSERT(worker);
    const u32 entry = ++s_sequence;
    bool isInteractive = false;
    u32 sleepUs = 0;                // of the interactive worker
    u32 sleepMs = IO_IDLE_NO_WISH;  // of any other

    s_lock.Enter();
    while (CEventContext* context = s_schedule.Root()) {
        const bool isInteractiveContext = context->m_flags & EVT_INTERACTIVE;
        if (isInteractiveContext) {
            if (!context->m_owner) context->m_owner = worker;
            if (context->m_owner != worker) {
                // With other contexts behind it, look again soon.
                if (s_schedule.Count() > 1) sleepMs = 1;
                break;
            }
            isInteractive = true;
        } else {
            // Earlier ticks in this loop may have taken a while, so the time is read anew.
            now = ExeTimeGetMs();
        }
        const EvtDue due = context->m_due.GetPriority();
        const i32 early = static_cast<i32>(static_cast<u32>(due.due) - now);
        // A due time set after this call began has a higher sequence than entry. The loop stops
        // there, so contexts that are due again at once can't keep the worker here forever.
        if (early > 0 || static_cast<i32>(entry - due.sequence) <= 0) {
            sleepMs = static_cast<u32>(std::max(early, 0));
            sleepUs = sleepMs * 1000;
            break;
        }
        if (const u32 interval = isInteractiveContext ? GetFrameIntervalUs(context) : 0) {
            const u32 passed = MicrosecondsSince(context->m_lastFrameStart);
            if (passed + SPIN_US < interval) {
                sleepUs = interval - passed - SPIN_US;
                break;
            }
            // Spins for at most about SPIN_US, with the lock held.
            while (MicrosecondsSince(context->m_lastFrameStart) < interval) {
            }
            context->m_lastFrameStart = PlatTimeCounter();
        }

        // Out of the schedule before the lock is released, or another worker could tick the same
        // context meanwhile.
        s_schedule.Remove(context);
        s_lock.Leave();
        Tick tick{context, now};
        if (!PlatGuardRun(RunTick, &tick, TickFilter)) EndAfterFault(context);
        PropContextSet(nullptr);
        s_lock.Enter();
        if (!tick.isContextGone) {
            SetDue(context, GetNextDue(context));
            s_schedule.Push(context);
        }
    }
    s_lock.Leave();

    if (isInteractive) {
        // It waits here, because a wait for completions isn't exact enough.
        if (sleepUs) PlatSleepMicroseconds(std::min(sleepUs, MAX_SLEEP_MS * 1000));
        return 0;
    }
    return sleepMs == IO_IDLE_NO_WISH ? sleepMs : std::min(sleepMs, MAX_SLEEP_MS);
}
