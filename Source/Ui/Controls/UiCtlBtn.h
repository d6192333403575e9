#pragma once
#include "Frame/Controls/CtlBtn.h"

// The game's push buttons and check boxes. A push button has CTL_BTN_STYLE_NO_BOX: without it no body is drawn.

u32 UiCtlBtnProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 UI_BTN_STYLE_ACCENT = 0x8000;  // in a colour of its own

enum EUiBtn : u32 {  // class flags
    UI_BTN_SMALL = 0x1,
    UI_BTN_WIDTH_100 = 0x2,  // at least that wide
    UI_BTN_WIDTH_120 = 0x4,
    UI_BTN_SLIDES = 0x8,  // it and its neighbours come and go, and a press may be meant for what lay there before
};

u32 UiCtlBannerTextProc(const FrameHdr* hdr, const void* msg, void* out);  // a CtlTextProc on a strip
