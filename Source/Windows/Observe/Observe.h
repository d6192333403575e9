#pragma once
#include "Frame/FrMsg.h"

// Games of others to watch, for the tables of the game view.

u32 ObGameSelectProc(const FrameHdr* hdr, const void* msg, void* out);   // the window that offers them
u32 ObCameraPanelProc(const FrameHdr* hdr, const void* msg, void* out);  // for one who watches
