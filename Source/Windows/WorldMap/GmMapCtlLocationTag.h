#pragma once
#include "Frame/FrMsg.h"

// A place on the world map: its picture, whose middle is that of the frame, and its name below. The create parameter
// is the mission.

u32 MapLocationLabelProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 MAP_LOCATION_MSG_SET_COMPACT = FRAME_MSG_EX + 1;  // value: seen from far away, small and without a name

enum EMapLocationNotify : u32 {
    MAP_LOCATION_NOTIFY_CLICK = FRAME_NOTIFY_EX,
    MAP_LOCATION_NOTIFY_DOUBLE_CLICK,
};
