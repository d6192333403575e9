#pragma once
#include "Frame/FrMsg.h"

// Chooses one mission of a list and the foes to be met there, or leaves either to chance. The create parameter points
// to a PartyMissionList, whose lists aren't empty. It tells its parent with SELECT_MISSION_NOTIFY_CHOSEN, and is gone.

u32 GmSelectMissionProc(const FrameHdr* hdr, const void* msg, void* out);

enum EGmSelectMissionChild : i32 {
    SELECT_MISSION_CHILD_ACCEPT,
    SELECT_MISSION_CHILD_CANCEL,
    SELECT_MISSION_CHILD_LIST,  // items: map ids, of which 0 stands for any
    SELECT_MISSION_CHILD_FOES,  // its first child is a drop-down list: any, then the foes
};
