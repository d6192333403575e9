#pragma once
#include "Frame/FrMsg.h"

// One colour over the whole frame, for flashes. The create parameter points to a GrColor.

u32 GmOverlayProc(const FrameHdr* hdr, const void* msg, void* out);
