#pragma once
#include "Frame/FrMsg.h"

// The highlight behind a row of a list. The mouse passes through it.

u32 GmCtlSelectionProc(const FrameHdr* hdr, const void* msg, void* out);

enum EGmCtlSelectionMsg : u32 {
    GM_CTL_SELECTION_MSG_HIGHLIGHT = FRAME_MSG_EX,  // value
    GM_CTL_SELECTION_MSG_SELECT,                    // value
};
