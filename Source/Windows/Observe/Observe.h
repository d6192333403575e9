#pragma once
#include "Frame/FrMsg.h"

// Games of others to watch, for the tables of the game view.

// To the window that offers them: it has opened by itself, so it takes nobody to the next game.
constexpr u32 OB_SELECT_MSG_REOPENED = FRAME_MSG_EX;
u32 ObGameSelectProc(const FrameHdr* hdr, const void* msg, void* out);   // the window that offers them
u32 ObCameraPanelProc(const FrameHdr* hdr, const void* msg, void* out);  // for one who watches
