#pragma once
#include "Frame/FrMsg.h"

// The windows that change how the player's character looks, for the table of the game view.

// Mixes up to four dyes for a piece of armour. The create parameter points to a UiMsgDyeOpen, either of whose items may
// be 0, or is nothing.
u32 DyeProc(const FrameHdr* hdr, const void* msg, void* out);
bool GmDyeCanDyeItem(u32 itemId);  // takes any id

u32 GmHairStyleProc(const FrameHdr* hdr, const void* msg, void* out);        // the stylist
u32 GmMercenaryRosterProc(const FrameHdr* hdr, const void* msg, void* out);  // characters that serve as heroes
