#pragma once
#include "Frame/FrMsg.h"

// The first step of a new character: whether it is one for role-playing or for PvP only.

u32 PvpChoiceProc(const FrameHdr* hdr, const void* msg, void* out);

enum EPvpChoiceNotify : u32 {
    PVP_CHOICE_NOTIFY_BACK = FRAME_NOTIFY_EX,
    PVP_CHOICE_NOTIFY_DONE,  // value: 1 for a PvP character
};
