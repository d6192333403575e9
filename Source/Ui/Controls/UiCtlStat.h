#pragma once
#include "Frame/FrApi.h"

// A line with a name and its value, and small classes that other windows borrow.

u32 UiCtlStatProc(const FrameHdr* hdr, const void* msg, void* out);

enum EUiCtlStatMsg : u32 {
    UI_CTL_STAT_MSG_SET_NAME = FRAME_MSG_EX,  // coded text
    UI_CTL_STAT_MSG_SET_VALUE,                // coded text
    UI_CTL_STAT_MSG_SET_NUMBER,               // value: i32
};

u32 UiCtlStatValueProc(const FrameHdr* hdr, const void* msg, void* out);    // a CtlTextProc in a box
u32 UiCtlSmallTextProc(const FrameHdr* hdr, const void* msg, void* out);    // a CtlTextProc
u32 UiCtlPlusBtnProc(const FrameHdr* hdr, const void* msg, void* out);      // a UiCtlBtnProc
u32 UiCtlTitledFrameProc(const FrameHdr* hdr, const void* msg, void* out);  // to be added: the title on the upper edge
