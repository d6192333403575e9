#pragma once
#include "Frame/Controls/CtlDropList.h"

// The game's drop-down list.

u32 UiCtlDropListProc(const FrameHdr* hdr, const void* msg, void* out);
u32 UiCtlDropButtonProc(const FrameHdr* hdr, const void* msg, void* out);  // its open part: a CtlListProc
