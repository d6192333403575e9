#pragma once
#include "Frame/FrMsg.h"

// The window of the player's guild: roster, message of the day and history, invitations, alliance. A player without a
// guild sees his invitations only.

u32 GuildWindowProc(const FrameHdr* hdr, const void* msg, void* out);

void GuildContextReset();  // what the window remembers while it is closed
