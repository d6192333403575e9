#pragma once
#include "Frame/FrMsg.h"

// A button that is there while the character carries a bundle, and drops it.

u32 GmBundleProc(const FrameHdr* hdr, const void* msg, void* out);
