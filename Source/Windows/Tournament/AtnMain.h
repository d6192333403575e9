#pragma once
#include "Frame/FrApi.h"

// The window of automated tournaments: a list of them, and the parties of one. The create parameter is the agent who
// shows it, or nothing; AUTO_TOURN_MSG_SHOW leads it to one tournament, which is then all that it shows.

u32 AtnMainProc(const FrameHdr* hdr, const void* msg, void* out);
