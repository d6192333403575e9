#pragma once
#include "Frame/FrMsg.h"

// The loading screen: a picture of the land that the player travels to, or a view of the map that stays, and below it
// what still has to be fetched. The create parameter is the UiMsgMapChange (Game/Mission/MsCliConnect.h). There is at
// most one.

u32 LdFrameProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 LD_MSG_FINISH = FRAME_MSG_EX;  // the world is ready: it fades and is gone

u32 LdGetRegionPicture(u32 region);  // the file id of its picture
