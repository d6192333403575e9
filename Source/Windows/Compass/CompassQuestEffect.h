#pragma once
#include "Frame/FrMsg.h"

// A whirl of light that draws the eye to the marker of a quest. It ignores the mouse, and after a second it destroys
// its frame. The create parameter points to an f32: its size.

u32 CompassQuestEffectProc(const FrameHdr* hdr, const void* msg, void* out);
