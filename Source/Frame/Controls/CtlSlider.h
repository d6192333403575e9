#pragma once
#include "Frame/FrApi.h"

// A thumb on a track that chooses a whole number. The create parameter is a CtlSliderRange* or nothing; without a
// range the thumb can't move. A skin answers CTL_SLIDER_MSG_GET_METRICS and the parts of FRAME_MSG_DRAW_PART.

u32 CtlSliderProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 CTL_SLIDER_STYLE_VERTICAL = 0x2000;  // grows upwards

enum ECtlSliderNotify : u32 {
    CTL_SLIDER_NOTIFY_PRESS = FRAME_NOTIFY_EX,
    CTL_SLIDER_NOTIFY_CHANGE,   // param: the value; by the player only
    CTL_SLIDER_NOTIFY_RELEASE,  // param: the value
};

enum ECtlSliderPart : u32 {
    CTL_SLIDER_PART_TRACK = 1,
    CTL_SLIDER_PART_THUMB = 2,  // at the lowest value; the slider moves the model
};

enum ECtlSliderMsg : u32 {
    CTL_SLIDER_MSG_SET_RANGE = FRAME_MSG_EX,
    CTL_SLIDER_MSG_SET_VALUE,
    CTL_SLIDER_MSG_GET_VALUE,
    CTL_SLIDER_MSG_GET_METRICS,  // to itself: out CtlSliderMetrics
    CTL_SLIDER_MSG_GET_RANGE,
};

struct CtlSliderRange {
    i32 min = 0;
    i32 max = 0;
};

struct CtlSliderMetrics {
    f32 trackThickness = 0;
    f32 thumbHeight = 0;
    f32 thumbWidth = 0;
};

void CtlSliderSetRange(FrameId frameId, i32 min, i32 max);
void CtlSliderSetValue(FrameId frameId, i32 value);  // inside of the range
i32 CtlSliderGetValue(FrameId frameId);
CtlSliderRange CtlSliderGetRange(FrameId frameId);
