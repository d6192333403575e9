#pragma once
#include "Frame/FrApi.h"

// Pages of which one is seen, with a row of tabs above them. A page's code is its child code, 0 or more; its tab is
// the child with the complement of that. The user data of both belong to the control. A skin answers
// CTL_PAGE_MSG_GET_METRICS.
//
//   CtlPageAddPage(pagesId, {u"=Fonts", 0, PAGE_FONTS, FontPageProc});

u32 CtlPageProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 CTL_PAGE_STYLE_AUTO_HIDE_TABS = 0x2000;  // while there is one page only
constexpr u32 CTL_PAGE_STYLE_FIT_HEIGHT = 0x8000;      // wants the height of the page that is seen, not of the highest
constexpr u32 CTL_PAGE_STYLE_FIT_WIDTH = 0x10000;
constexpr u32 CTL_PAGE_STYLE_WRAP_TABS = 0x20000;  // onto further rows; otherwise they shrink

enum ECtlPageNotify : u32 {
    CTL_PAGE_NOTIFY_SELECT = FRAME_NOTIFY_EX,  // param: code of the page that the player chose
    CTL_PAGE_NOTIFY_PAGE,                      // param CtlPageNotification*
};

struct CtlPageNotification {  // raised by a page
    i32 code;
    u32 notifyId;
    FrameParam param;
};

enum ECtlPageMsg : u32 {
    CTL_PAGE_MSG_ADD_PAGE = FRAME_MSG_EX,  // CtlPageCreate, out FrameId or null
    CTL_PAGE_MSG_DISABLE_PAGE,
    CTL_PAGE_MSG_ENABLE_PAGE,
    CTL_PAGE_MSG_GET_SELECTED_PAGE,
    CTL_PAGE_MSG_GET_PAGE_FRAME,
    CTL_PAGE_MSG_GET_PAGE_CODE,
    CTL_PAGE_MSG_IS_PAGE_ENABLED,
    CTL_PAGE_MSG_SELECT_PAGE,
    CTL_PAGE_MSG_GET_METRICS,  // to itself: value, the tabs are hidden; out CtlPageMetrics
};

struct CtlPageCreate {
    const char16_t* codedCaption;
    u32 styles;
    i32 code;
    FrameMsgProc proc;
    FrameParam createParam;
};

struct CtlPageMetrics {
    FrameMsgProc pageProc = nullptr;  // classes that are added to the pages and to the tabs
    FrameMsgProc btnProc = nullptr;
    f32 tabStart = 0;
    f32 tabSpacing = 1;
    f32 gap = 0;  // between tabs and pages
    f32 tabHeight = 20;
    f32 tabMinWidth = 0;
};

FrameId CtlPageAddPage(FrameId frameId, const CtlPageCreate& page);
void CtlPageDisablePage(FrameId frameId, i32 pageCode);  // its tab only
void CtlPageEnablePage(FrameId frameId, i32 pageCode);
i32 CtlPageGetSelectedPage(FrameId frameId);  // -1 = none
FrameId CtlPageGetPageFrame(FrameId frameId, i32 pageCode);
i32 CtlPageGetPageCode(FrameId frameId, i32 btnCode);
bool CtlPageIsPageEnabled(FrameId frameId, i32 pageCode);
void CtlPageSelectPage(FrameId frameId, i32 pageCode);
