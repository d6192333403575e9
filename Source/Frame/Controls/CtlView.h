#pragma once
#include "Frame/FrApi.h"

// Shows a page of any size through a window that scrolls, with a header above it if wanted. Scroll bars come when the
// page doesn't fit. To everybody else the view is the page: it hands the messages of the page's class on to it, and
// its notifications come out of the view. (Answers travel through `out` only.)
//
//   const FrameId viewId = FrameCreate(id, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, CHILD_FRIENDS, CtlViewProc);
//   CtlViewSetPage(viewId, 0, CtlFrameListProc);
//   CtlFrameListAddItem(viewId, ...);

u32 CtlViewProc(const FrameHdr* hdr, const void* msg, void* out);
u32 CtlViewPortProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 CTL_VIEW_STYLE_ALIGN_BOTTOM = 0x2000;  // of a page that is smaller than the view
constexpr u32 CTL_VIEW_STYLE_ALIGN_RIGHT = 0x4000;
// Where the scroll bars stand. Without one for a direction, the page is squeezed into the view.
constexpr u32 CTL_VIEW_STYLE_SCROLL_ON_BOTTOM = 0x8000;
constexpr u32 CTL_VIEW_STYLE_SCROLL_ON_LEFT = 0x10000;
constexpr u32 CTL_VIEW_STYLE_SCROLL_ON_RIGHT = 0x20000;
constexpr u32 CTL_VIEW_STYLE_SCROLL_ON_TOP = 0x40000;
constexpr u32 CTL_VIEW_STYLE_SCROLL_ALWAYS = 0x80000;  // also when the page fits

struct CtlViewScrollData {  // in units from the top or left edge; all 0 without a scroll bar
    u32 pageSize = 0;
    u32 min = 0, max = 0;
    u32 position = 0;
};

constexpr u32 CTL_VIEW_NOTIFY_CONTENT = 0x7FFFFFFF;  // param: CtlViewContentChange; the page changed its size
struct CtlViewContent {
    Size2f size;
    CtlViewScrollData horizontal, vertical;
};
struct CtlViewContentChange {
    CtlViewContent before, after;
};

// The create parameter of a view is its page's, or nothing.
struct CtlViewChildCreate {
    u32 styles;
    FrameMsgProc proc;
    FrameParam createParam;
};

enum ECtlViewMsg : u32 {
    CTL_VIEW_MSG_SHOW_HEADER = 0x7FFFFFF3,
    CTL_VIEW_MSG_SET_V_SCROLL_POS,
    CTL_VIEW_MSG_SET_PAGE,
    CTL_VIEW_MSG_SET_LINE_STEP,
    CTL_VIEW_MSG_SET_H_SCROLL_POS,
    CTL_VIEW_MSG_SET_HEADER,
    CTL_VIEW_MSG_SCROLL_TO_RECT,
    CTL_VIEW_MSG_SHOW_SCROLL_BARS,
    CTL_VIEW_MSG_GET_V_SCROLL_DATA,
    CTL_VIEW_MSG_GET_PAGE,
    CTL_VIEW_MSG_GET_SCROLL_PROC,  // to itself: out FrameMsgProc, added to each new scroll bar; a skin answers
    CTL_VIEW_MSG_GET_H_SCROLL_DATA,
    CTL_VIEW_MSG_GET_HEADER,
};

FrameId CtlViewGetHeader(FrameId frameId);  // 0 = none
FrameId CtlViewGetPage(FrameId frameId);    // 0 = none
CtlViewScrollData CtlViewGetHScrollData(FrameId frameId);
CtlViewScrollData CtlViewGetVScrollData(FrameId frameId);
void CtlViewShowScrollBars(FrameId frameId, bool show);
void CtlViewShowHeader(FrameId frameId, bool show);
void CtlViewScrollToRect(FrameId frameId, const Rect4f& rect);  // of the page, counted from its bottom left corner
void CtlViewSetHeader(FrameId frameId, u32 styles, FrameMsgProc proc, FrameParam createParam = {});
void CtlViewSetPage(FrameId frameId, u32 styles, FrameMsgProc proc, FrameParam createParam = {});
void CtlViewSetHScrollPos(FrameId frameId, u32 position);
void CtlViewSetVScrollPos(FrameId frameId, u32 position);
void CtlViewSetLineStep(FrameId frameId, i32 units);  // of the wheel and the arrows; 32 at first
