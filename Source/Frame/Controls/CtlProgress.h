#pragma once
#include <span>

#include "Frame/FrApi.h"

// A bar that is full in part, lying or standing, with a caption. It starts at 0 of 100. The mouse passes through it
// until it is given mouse flags. A skin answers CTL_PROGRESS_MSG_DRAW and perhaps CTL_PROGRESS_MSG_DRAW_TEXT.

u32 CtlProgressProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 CTL_PROGRESS_STYLE_PERCENT = 0x2000;   // caption "30%"
constexpr u32 CTL_PROGRESS_STYLE_FRACTION = 0x4000;  // caption "30 / 100"
constexpr u32 CTL_PROGRESS_AUTO_TEXT_STYLE_MASK = 0x6000;

constexpr u32 CTL_PROGRESS_NOTIFY_END = 7;  // the animation is at its end

constexpr u32 CTL_PROGRESS_PART_FILL = 1;

enum ECtlProgressMsg : u32 {
    CTL_PROGRESS_MSG_GET_VALUE = FRAME_MSG_EX,
    CTL_PROGRESS_MSG_GET_MAX,
    CTL_PROGRESS_MSG_SET_VALUE,
    CTL_PROGRESS_MSG_SET_INCREMENTS_PER_SECOND,
    CTL_PROGRESS_MSG_SET_MAX,
    CTL_PROGRESS_MSG_SET_PERCENT,
    CTL_PROGRESS_MSG_SET_CODED_TEXT,
    CTL_PROGRESS_MSG_DRAW_TEXT,   // to itself: FrameMsgText
    CTL_PROGRESS_MSG_DRAW,        // to itself: CtlProgressDrawRequest
    CTL_PROGRESS_MSG_INVALIDATE,  // to itself: the CTL_PROGRESS_CHANGED_ bits
};

constexpr u32 CTL_PROGRESS_CHANGED_BAR = 0x3;  // its value or its maximum
constexpr u32 CTL_PROGRESS_CHANGED_TEXT = 0x4;

struct CtlProgressDrawRequest {
    u32 layers;  // to build; bit n = layer n
    Rect4f clientRect;
    Rect4f frameRect;
    u32 value;
    u32 maximum;
    const char16_t* caption;  // or null
};

u32 CtlProgressGetValue(FrameId frameId);
u32 CtlProgressGetMax(FrameId frameId);
void CtlProgressSetValue(FrameId frameId, u32 value);
// Lets the value run to the maximum, or to 0 when the rate is negative.
void CtlProgressSetIncrementsPerSecond(FrameId frameId, f32 incrementsPerSecond);
void CtlProgressSetMax(FrameId frameId, u32 maximum);
void CtlProgressSetPercent(FrameId frameId, u32 percent);
void CtlProgressSetCodedText(FrameId frameId, const char16_t* codedText);  // or null; not with a caption of its own

// For skins. A standing bar is drawn lying down: turn its rectangle, build the models, and turn these back.
bool CtlProgressRectIsVertical(const Rect4f& rect);
void CtlProgressRotateRect(Rect4f* rect);
void CtlProgressRotateModels(std::span<const HGrModel> models);
