#pragma once
#include "Frame/FrMsg.h"

// The screen on which the player makes a new character, step by step. The create parameter is a CharCreateParam
// (Ui/Core/UiScreens.h), which also tells its notifications.

u32 UiCharCreateProc(const FrameHdr* hdr, const void* msg, void* out);
