#pragma once
#include "Frame/Controls/CtlBtn.h"

// A small button in the frame of a tooltip. Together they act as one UiCtlBtnProc. The create parameter points to that
// of the button, a FrameParam.
u32 UiCtlTipBtnProc(const FrameHdr* hdr, const void* msg, void* out);

// A CtlBtnProc that takes the pointer on one side of a diagonal only. A class above it says which.
u32 UiCtlSlantBtnProc(const FrameHdr* hdr, const void* msg, void* out);

struct UiCtlSlant {
    u32 corner = 0;     // that belongs to the button: upper left, upper right, lower left, lower right
    f32 offset = 0.5f;  // more makes its part larger
};
constexpr u32 UI_SLANT_BTN_MSG_GET_SLANT = CTL_BTN_MSG_GET_METRICS + 1;  // to itself: out UiCtlSlant
