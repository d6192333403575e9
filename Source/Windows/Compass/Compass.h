#pragma once
#include "Frame/FrMsg.h"

// The round map of the game view: the land and the agents around the one that the view follows, the marker of the
// active quest, the party's pings and drawings, and the flags that send heroes and henchmen to a place. It has no
// create parameter.
//
// Flag 0 is that of the party, flag n that of hero n, AI_COMMAND_FLAGS none. While a flag is armed the pointer carries
// it, as a drag of GM_DRAG_COMPASS.

u32 CompassFrameProc(const FrameHdr* hdr, const void* msg, void* out);

enum ECompassMsg : u32 {
    COMPASS_MSG_WORLD_CLICK = FRAME_MSG_EX,  // FrameMsgDrag that ended on the world; out u32: a flag was armed
    COMPASS_MSG_PLACE_AT,                    // Coord2f of the world, for the armed flag
    COMPASS_MSG_IS_ARMED,                    // out u32
    COMPASS_MSG_SHOW_PATH,                   // std::span<const MarkerPoint>, by pointer
    COMPASS_MSG_SELECT_FLAG,                 // value: the flag whose key was pressed
    COMPASS_MSG_CLEAR_FLAGS,                 //
    COMPASS_MSG_GET_ARMED,                   // out u32
    COMPASS_MSG_IS_FLAG_PLACED,              // value: flag; out u32
};
