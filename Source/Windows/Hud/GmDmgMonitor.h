#pragma once
#include "Frame/FrApi.h"

// The skills that have hurt the player lately, and how often each did. They stay while he is dead.

u32 GmDmgMonitorProc(const FrameHdr* hdr, const void* msg, void* out);
