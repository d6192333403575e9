#pragma once
#include "Frame/FrApi.h"

// For developers: tries out how sounds fall off with distance.

u32 DlgDevSoundProc(const FrameHdr* hdr, const void* msg, void* out);
