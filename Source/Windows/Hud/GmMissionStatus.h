#pragma once
#include "Frame/FrApi.h"

// What the party is waiting for and how long the mission has lasted: framed notices with a clock and buttons.

u32 GmMissionStatusProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 GM_MISSION_STATUS_MSG_PARTY_WAIT = FRAME_MSG_EX;  // value: the party waits for its leader, or no longer

// A gauge for each thing whose progress the mission reports, along the edge of the screen that is nearest.
u32 GmMissionProgressProc(const FrameHdr* hdr, const void* msg, void* out);
