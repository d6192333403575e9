#include "Frame/FrTimer.h"

#include <cmath>

#include "Frame/FrInternal.h"

namespace {

// Frame by frame, the one whose timers were set last at the end.
TList<FrameTimer> s_timers(&FrameTimer::m_allLink);
u32 s_run;
f32 s_tick;  // while a handler runs: the seconds that this tick counts,
f32 s_late;  // and those since its timer was due

void KillTimers(Frame* frame, const u32* code) {
    for (FrameTimer* timer = frame->m_timers.Head(); timer;) {
        FrameTimer* next = frame->m_timers.Next(timer);
        if (!code || timer->code == *code) delete timer;
        timer = next;
    }
}

}  // namespace

void FrameSetTimer(FrameId frameId, u32 code, f32 seconds) {
    Frame* frame = FrameFromId(frameId);
    ASSERT(seconds >= 0);
    ASSERT(seconds < HUGE_VALF);
    for (FrameTimer* timer = frame->m_timers.Head(); timer; timer = frame->m_timers.Next(timer))
        s_timers.Link(timer);
    auto* timer = new FrameTimer{frame, code, seconds - s_late, -s_tick, 0, {}, {}};
    frame->m_timers.Link(timer);
    s_timers.Link(timer);
}

void FrameRestartTimer(FrameId frameId, u32 code, f32 seconds) {
    FrameKillTimer(frameId, code);
    FrameSetTimer(frameId, code, seconds);
}

void FrameKillTimer(FrameId frameId, u32 code) {
    KillTimers(FrameFromId(frameId), &code);
}

void FrameTimerDestroy(Frame* frame) {
    KillTimers(frame, nullptr);
}

void FrameTimerTick(f32 seconds) {
    if (s_timers.IsEmpty()) return;
    if (!++s_run) ++s_run;
    // Handlers set and kill timers and destroy frames. The marker keeps the place: what leaves the list is not
    // met any more, and what is set meanwhile lies behind the marker and counts this tick already.
    FrameTimer marker{};
    s_timers.Link(&marker, LIST_LINK_AFTER);
    while (FrameTimer* timer = s_timers.Next(&marker)) {
        s_timers.Link(&marker, LIST_LINK_AFTER, timer);
        if (timer->run == s_run) continue;  // counted, and moved since by a new timer of its frame
        timer->run = s_run;
        timer->elapsed += seconds;
        if (timer->elapsed < timer->seconds) continue;
        Frame* frame = timer->frame;
        const FrameMsgTimer msg{timer->code, timer->elapsed};
        // It was due some time ago. What its handler sets is due as much earlier, so that a timer that sets itself
        // again keeps its pace, and comes to an end after a tick of any length.
        s_tick = seconds;
        s_late = timer->elapsed - timer->seconds;
        delete timer;
        FrameSend(frame, FRAME_MSG_TIMER, &msg);
        s_tick = s_late = 0;
    }
}
