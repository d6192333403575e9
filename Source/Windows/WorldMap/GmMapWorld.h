#pragma once
#include "Frame/FrMsg.h"

// The map of a whole world over all of the screen, from which the player travels to the places he knows. It shows a
// region, one map unit to a frame unit; a large world can also be seen whole. The create parameter is the world.

u32 MapWorldProc(const FrameHdr* hdr, const void* msg, void* out);

enum EWorldMapMsg : u32 {
    WORLD_MAP_MSG_SHOW = FRAME_MSG_EX,  // value: it fades in and takes input, or fades out and takes none
    WORLD_MAP_MSG_GET_VISIBLE,          // out MapArea
};
constexpr u32 WORLD_MAP_NOTIFY_CLOSE = FRAME_NOTIFY_EX;

enum EWorldMapChild : i32 {
    WORLD_MAP_CHILD_CLOSE = 0,
    WORLD_MAP_CHILD_LEAVE_HALL = 1,
    WORLD_MAP_CHILD_LOCAL_MAP_BUTTON = 2,
    WORLD_MAP_CHILD_ARROW = 4,
    WORLD_MAP_CHILD_INFO = 5,
    WORLD_MAP_CHILD_INPUT_GUIDE = 6,
    WORLD_MAP_CHILD_LOCAL_MAP = 7,
    WORLD_MAP_CHILD_TITLE = 8,
    WORLD_MAP_CHILD_FIRST_PLACE = 9,  // + mission
};
