#pragma once
#include "Frame/FrMsg.h"

// A line with the triangles of a frame, the frame rate and the traffic, new each second. While there is one, the
// renderer has a graph of the sounds.

u32 GmPerfProc(const FrameHdr* hdr, const void* msg, void* out);
