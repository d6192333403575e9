/*
 * Brings events to handlers. EvtDeliver is the way for live and replayed events alike: it first
 * updates the context's own state, such as clock and flags, then adds the event to the recording,
 * and then lets Dispatch call the handlers by priority. Timers have no event of their own; they
 * fire while EVENT_FRAME is delivered, before its handlers. All this runs inside a tick of the
 * context, while EventPost only queues a message and may come from any thread.
 */
#include "Base/Log.h"
#include "Base/Time.h"
#include "Event/EvtInternal.h"

// Delivers events to the handlers of a context, and fires its timers.

namespace {

bool s_isAstray = false;

void Dispatch(CEventContext* context, const EvtRecord& record, u32 flags, EventFrameInfo* frame) {
    ASSERT(record.id < arrsize(context->m_handlers));
    EvtHandlerList& list = context->m_handlers[record.id];
    if (list.IsEmpty()) return;
    u32 handled = 0;
    const EventInfo info{flags, record.id, static_cast<u32>(record.payload.size()), &handled, frame};

    // Handlers may come and go while the walk runs, so a mark keeps the place. Another mark belongs to a
    // delivery of the same event further up the stack, which has called the rest.
    EvtHandler mark;
    list.Link(&mark, LIST_LINK_AFTER);
    while (EvtHandler* node = list.Next(&mark)) {
        // The mark moves past the node before the call, so a handler may unregister itself. With A
        // and B in the list, the order is A, mark, B while A runs, and B is still next when A is
        // gone.
        list.Link(&mark, LIST_LINK_AFTER, node);
        if (!node->m_handler) break;
        node->m_handler(info, record.payload.data());
        if (handled) break;
    }
}

CEventContext* CheckHandler(u32 id, EventHandler handler) {
    ASSERT(id < EVENTS);
    ASSERT(id != EVENT_TIMER);
    ASSERT(handler);
    return EventContextGetActive();
}

}  // namespace

void EventRegisterHandler(u32 id, EventHandler handler, i32 priority) {
    EvtHandlerList& list = CheckHandler(id, handler)->m_handlers[id];
    EvtHandler* node = new EvtHandler;
    node->m_handler = handler;
    node->m_priority = priority;
    EvtHandler* next = list.Head();
    // Passing equal priorities keeps them in order of registration, and passing marks puts the
    // node behind a running walk's place. If a handler of priority 5 registers one of 3 for the
    // same event, that one is still called in this delivery; one of 7 waits for the next.
    while (next && (!next->m_handler || next->m_priority >= priority))
        next = list.Next(next);
    list.Link(node, LIST_LINK_BEFORE, next);
}

void EventUnregisterHandler(u32 id, EventHandler handler) {
    EvtHandlerList& list = CheckHandler(id, handler)->m_handlers[id];
    for (EvtHandler* node = list.Head(); node; node = list.Next(node)) {
        // Removes one registration only; a handler registered twice needs two calls. Marks have no
        // handler and can't match.
        if (node->m_handler == handler) {
            delete node;
            return;
        }
    }
}

void EvtDeliver(CEventContext* context, const EvtRecord& record, bool replayed) {
    EvtOsOnDeliver(record);
    EventFrameInfo* frame = nullptr;
    switch (record.id) {
        case EVENT_UPDATE: {
            u32 elapsed;
            // Copied out, because the bytes of a payload promise no alignment.
            std::memcpy(&elapsed, record.payload.data(), sizeof elapsed);
            context->m_clock = TimeAdvanceContextClock(elapsed);
            break;
        }
        case EVENT_FRAME:
            // Timers see the clock that the last EVENT_UPDATE set. Then the frame info returns to
            // its defaults, so a wait or checksum requested for an earlier frame doesn't linger.
            EvtFireTimers(context);
            context->m_frameInfo = {};
            frame = &context->m_frameInfo;
            break;
        case EVENT_START: {
            EventStart start;
            std::memcpy(&start, record.payload.data(), sizeof start);
            TimeSetContextClock(start.fileTime, start.timeMs);
            context->m_clock = context->m_clockStart = start.timeMs;
            context->m_flags |= EVT_STARTED;
            break;
        }
        case EVENT_QUIT:
            context->m_flags |= EVT_QUITTING;
            break;
        case EVENT_READY:
            context->m_flags |= EVT_READY;
            break;
        case EVENT_FRAME_CHECKSUM: {
            u32 checksums[4];  // recorded, then current
            std::memcpy(checksums, record.payload.data(), 8);
            std::memcpy(checksums + 2, context->m_frameInfo.checksums, 8);
            // Equal in a live run, where the payload was taken from the same m_frameInfo. On a
            // mismatch the log gets one line per program run, but EVENT_DESYNC goes out each time.
            // It is dispatched directly and so never recorded.
            if (std::memcmp(checksums, checksums + 2, 8)) {
                if (!std::exchange(s_isAstray, true))
                    LogMsg(LOG_ERROR, "The played back run goes another way after %u ms",
                           context->m_clock - context->m_clockStart);
                const std::span<const u8> payload(reinterpret_cast<const u8*>(checksums), sizeof checksums);
                Dispatch(context, {EVENT_DESYNC, record.sourced, payload}, 0, nullptr);
            }
            break;
        }
    }
    // Added before the handlers run, so that a recording saved after a fault holds the event that
    // led to it.
    if (context->m_recordFileName[0] && !context->m_recording.Add(record)) {
        LogMsg(LOG_ERROR, "The run has become too long to be recorded");
        // The empty name ends the recording for good: nothing more is added, and DestroyContext
        // writes no file.
        context->m_recordFileName[0] = 0;
        context->m_recording = {};
    }
    // Ids from EVENTS upward can be recorded, but have no handlers.
    if (record.id < EVENTS) {
        const u32 flags = (replayed ? EVENT_INFO_REPLAYED : 0) | (record.sourced ? EVENT_INFO_SOURCED : 0);
        Dispatch(context, record, flags, frame);
    }
    // Handlers left both checksums at 0, so the 8 bytes of the random state fill them.
    if (frame && !frame->checksums[0] && !frame->checksums[1]) {
        const u64 state = RandGetState();
        std::memcpy(frame->checksums, &state, sizeof state);
    }
}

bool EventPlaybackIsAstray() {
    return s_isAstray;
}

void EvtProcessQueue(CEventContext* context) {
    context->m_queue.BeginDrain();
    // EVENT_QUIT doesn't stop the loop; events behind it are still delivered before RunTick
    // destroys the context.
    for (EvtRecord record; context->m_queue.Read(&record);)
        EvtDeliver(context, record, false);
}

bool EventPost(CEventContext* context, u32 source, u32 messageId, const void* data, u32 bytes) {
    ASSERT(context);
    // What still comes in from outside must not disturb a run that is played back.
    if ((context->m_flags & EVT_PLAYBACK) && !source) return true;
    const EventMessage message{messageId, source, bytes};
    if (!context->m_queue.Append(EVENT_MESSAGE, {reinterpret_cast<const u8*>(&message), sizeof message},
                                 {static_cast<const u8*>(data), bytes}))
        return false;
    // Others may sleep for minutes and have to be made due; the interactive one ticks steadily
    // anyway.
    if (!(context->m_flags & EVT_INTERACTIVE)) EvtSchedule(context, ExeTimeGetMs());
    return true;
}

// ---- Timers ----

void EventTimerCreate(f32 delaySeconds, EventTimerHandler handler, void* argument) {
    CEventContext* context = EventContextGetActive();
    ASSERT(handler);
    // At clock 2000, a delay of 1.5 gives 3500. The step through i64 keeps negative delays
    // defined: they give a time already past, and the timer fires with the next frame.
    const u32 due = context->m_clock + static_cast<u32>(static_cast<i64>(f64{delaySeconds} * 1000.0));
    context->m_timers.Push(new EvtTimer{handler, argument, context->m_clock, TPriority<>(static_cast<i32>(due))});
    if (!(context->m_flags & (EVT_INTERACTIVE | EVT_PLAYBACK))) {
        const u32 first = static_cast<u32>(context->m_timers.Root()->m_due.GetPriority());
        // The earliest timer counts, not necessarily the new one. With m_time 10000, clock 2000
        // and first 3500, the context is due at 11500.
        EvtSchedule(context, context->m_time + (first - context->m_clock));
    }
}

void EventTimerCancel(EventTimerHandler handler, void* argument) {
    TPriQ<EvtTimer>& timers = EventContextGetActive()->m_timers;
    // Goes by place in the queue, not by due time, and cancels a single match. Without one nothing
    // happens.
    for (u32 i = 0; i < timers.Count(); ++i) {
        EvtTimer* timer = timers.ElementAt(i);
        if (timer->m_handler == handler && timer->m_argument == argument) {
            delete timer;
            return;
        }
    }
}

void EvtFireTimers(CEventContext* context) {
    while (EvtTimer* timer = context->m_timers.Root()) {
        if (static_cast<i32>(static_cast<u32>(timer->m_due.GetPriority()) - context->m_clock) > 0) break;
        const EventTimerHandler handler = timer->m_handler;
        const f32 elapsed = static_cast<f32>(context->m_clock - timer->m_createdMs);
        const EventTimer record{timer->m_argument, elapsed / 1000, elapsed};
        // Deleted before the call, with all that is needed copied, so the handler may create and
        // cancel timers freely. One that it creates without delay fires in this same loop.
        delete timer;
        handler(record);
    }
}
