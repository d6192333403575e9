#pragma once
#include "Frame/FrApi.h"

// Skills while they are being used.

u32 GmSkMonitorProc(const FrameHdr* hdr, const void* msg, void* out);  // those of the player's target
u32 GmSkWarmupProc(const FrameHdr* hdr, const void* msg, void* out);   // his own, if they take a while
