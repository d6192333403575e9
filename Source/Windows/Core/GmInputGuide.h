#pragma once
#include "Frame/FrMsg.h"

// While a gamepad is in use: a list of some of its buttons and what they do with the modifier that is held. The create
// parameter is the layout; 0 stands for that of outposts.

u32 GmInputGuideProc(const FrameHdr* hdr, const void* msg, void* out);

enum EGmInputGuideLayout : u32 {
    INPUT_GUIDE_LAYOUT_GAME = 0,
    INPUT_GUIDE_LAYOUT_OUTPOST = 1,
    INPUT_GUIDE_LAYOUT_WORLD_MAP = 2,
};
constexpr u32 INPUT_GUIDE_MSG_SET_LAYOUT = FRAME_MSG_EX;  // value
