#pragma once
#include "Frame/FrMsg.h"

// The window in which PvP characters make themselves weapons and armour out of nothing.

u32 PvpItemCreateProc(const FrameHdr* hdr, const void* msg, void* out);
