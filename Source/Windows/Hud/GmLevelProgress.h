#pragma once
#include "Frame/FrApi.h"

// The experience of the player's character on its way to the next level, and a hint while a new level has left
// attribute points to spend.

u32 GmLevelProgressProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 GM_LEVEL_PROGRESS_NOTIFY_HINT = FRAME_NOTIFY_EX;  // it was clicked
