#pragma once
#include "Frame/FrMsg.h"

// Small signs for the corner of a screen.

// How good the connection is, and whether files are being fetched. A hint tells more.
u32 DnStatProc(const FrameHdr* hdr, const void* msg, void* out);
void DnStatSetEnabled(bool enabled);  // off: downloads aren't shown

// The time of day here or at the servers, as the player wants it, or nothing.
u32 StClockProc(const FrameHdr* hdr, const void* msg, void* out);
