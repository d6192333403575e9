#pragma once
#include "Frame/FrApi.h"

// All about one skill: its icon and name, its costs and times, and its description. The skill can be dragged off it;
// it asks its parent as a skill list does (GM_CTL_SKILL_LIST_NOTIFY_MAY_DRAG and _DRAG_SIZE).

u32 GmCtlSkCardProc(const FrameHdr* hdr, const void* msg, void* out);

enum EGmCtlSkCardMsg : u32 {
    GM_CTL_SKILL_CARD_MSG_SET_AGENT = FRAME_MSG_EX,  // value: whose numbers it shows, or 0 for their ranges
    GM_CTL_SKILL_CARD_MSG_SET_FLAGS,                 // value: EGmSkListEntryFlags
    GM_CTL_SKILL_CARD_MSG_SET_SKILL,                 // value, or 0
};
