#pragma once
#include "Frame/FrMsg.h"

// Tells of a place on the world map and lets the player choose a district there, or at a port where to sail. Its parent
// does the travelling.

u32 MapInfoProc(const FrameHdr* hdr, const void* msg, void* out);

struct MapInfoCreate {
    u32 mission;
    Coord2f anchor;  // in the parent; the dialog points at it
};

constexpr u32 MAP_INFO_MSG_GET_DESTINATION = FRAME_MSG_EX;  // out UiMsgDistrict
constexpr u32 MAP_INFO_NOTIFY_TRAVEL = FRAME_NOTIFY_EX;
