#pragma once
#include "Frame/FrApi.h"

// A scroll bar over whole numbers. It never moves by itself: it tells what the player wants, and its owner answers
// with CtlScrollSetPos. Forward is down or right. A skin answers CTL_SCROLL_MSG_GET_METRICS and the parts of
// FRAME_MSG_DRAW_PART.

u32 CtlScrollProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 CTL_SCROLL_STYLE_HORIZONTAL = 0x2000;
constexpr u32 CTL_SCROLL_STYLE_REVERSED = 0x4000;  // the lowest position is at the bottom or at the right
constexpr u32 CTL_SCROLL_STYLE_ARROWS_ONLY = 0x8000;

enum ECtlScrollNotify : u32 {
    CTL_SCROLL_NOTIFY_LINE_FORWARD = FRAME_NOTIFY_EX,
    CTL_SCROLL_NOTIFY_LINE_BACK,
    CTL_SCROLL_NOTIFY_PAGE_FORWARD,
    CTL_SCROLL_NOTIFY_PAGE_BACK,
    CTL_SCROLL_NOTIFY_POSITION,  // param: the wanted position
};

enum ECtlScrollPart : u32 {
    CTL_SCROLL_PART_FORWARD = 1,
    CTL_SCROLL_PART_BACK = 2,
    CTL_SCROLL_PART_TRACK = 3,
    CTL_SCROLL_PART_THUMB = 4,
};

enum ECtlScrollElement : u32 {  // that is pressed
    CTL_SCROLL_ELEMENT_NONE,
    CTL_SCROLL_ELEMENT_FORWARD,
    CTL_SCROLL_ELEMENT_BACK,
    CTL_SCROLL_ELEMENT_TRACK_FORWARD,
    CTL_SCROLL_ELEMENT_TRACK_BACK,
    CTL_SCROLL_ELEMENT_THUMB,
};

enum ECtlScrollMsg : u32 {
    CTL_SCROLL_MSG_GET_METRICS = FRAME_MSG_EX,  // to itself: out CtlScrollMetrics
    CTL_SCROLL_MSG_GET_ELEMENT,
    CTL_SCROLL_MSG_GET_PAGE_SIZE,
    CTL_SCROLL_MSG_GET_POS,
    CTL_SCROLL_MSG_GET_RANGE,
    CTL_SCROLL_MSG_SMOOTH_SCROLL,
    CTL_SCROLL_MSG_ENSURE_VISIBLE,  // CtlScrollSpan
    CTL_SCROLL_MSG_SET_PAGE_SIZE,
    CTL_SCROLL_MSG_SET_POS,
    CTL_SCROLL_MSG_SET_RANGE,
};

struct CtlScrollMetrics {
    f32 thickness = 0;    // 0: 12
    f32 arrowLength = 0;  // 0: square arrows
};

struct CtlScrollRange {
    u32 min = 0;
    u32 max = 0;  // inclusive
};

struct CtlScrollSpan {
    u32 first;
    u32 end;
};

u32 CtlScrollGetElement(FrameId frameId);
u32 CtlScrollGetPageSize(FrameId frameId);
u32 CtlScrollGetPos(FrameId frameId);
CtlScrollRange CtlScrollGetRange(FrameId frameId);
void CtlScrollSmoothScroll(FrameId frameId, i32 delta);            // tells positions on the way
void CtlScrollEnsureVisible(FrameId frameId, u32 first, u32 end);  // tells the position that shows [first, end)
void CtlScrollSetPageSize(FrameId frameId, u32 pageSize);          // how much is seen at a time, at least 1
void CtlScrollSetPos(FrameId frameId, u32 pos);                    // as far as there is something to show
void CtlScrollSetRange(FrameId frameId, u32 min, u32 max);
bool CtlScrollIsNeeded(FrameId frameId);  // not everything fits on a page
