#pragma once
#include "Frame/FrApi.h"

// Who made the game, by campaign. With FRAME_STYLE_TABSTOP it offers a choice of campaigns and stays; else the names
// move up through the whole frame, which ends with the last of them. CREDITS_MSG_SET_CHAPTER begins it.

u32 CreditsProc(const FrameHdr* hdr, const void* msg, void* out);
