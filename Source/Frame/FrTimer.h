#pragma once
#include "Base/List.h"
#include "Frame/FrApi.h"

// One-shot timers of frames.

struct Frame;

struct FrameTimer {
    Frame* frame;
    u32 code;
    f32 seconds;  // it is due when so many have elapsed
    f32 elapsed;
    u32 run;  // the last one that counted it
    TLink m_allLink;
    TLink m_frameLink;
};

struct FrameTimerPart {
    TList<FrameTimer> m_timers{&FrameTimer::m_frameLink};
};

void FrameTimerDestroy(Frame* frame);
void FrameTimerTick(f32 seconds);
