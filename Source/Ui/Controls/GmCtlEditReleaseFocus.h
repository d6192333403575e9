#pragma once
#include "Frame/FrApi.h"

// A UiCtlEditProc that gives up the keyboard on Enter, Escape and Tab.

u32 GmCtlEditReleaseFocusProc(const FrameHdr* hdr, const void* msg, void* out);

enum EGmCtlEditKeep : u32 {  // class flags: not on these
    GM_CTL_EDIT_KEEP_ON_ENTER = 0x1,
    GM_CTL_EDIT_KEEP_ON_ESCAPE = 0x2,
    GM_CTL_EDIT_KEEP_ON_TAB = 0x4,
};
