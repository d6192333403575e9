#pragma once
#include "Frame/FrApi.h"

// The frame around tooltips, menus and other small popups.

u32 UiCtlTipProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 UI_CTL_TIP_CLOSE = 0x1;  // class flag: a close button

constexpr u32 UI_CTL_TIP_MSG_SET_TINT = 0x7FFFFFFF;  // const GrColor*
