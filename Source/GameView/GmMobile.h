#pragma once
#include "Frame/FrMsg.h"

// The HUD of touch screens.

// A window over the whole screen that holds one of the game's. The create parameter is the page.
u32 MobileMenuProc(const FrameHdr* hdr, const void* msg, void* out);

enum EMobilePage : u32 {
    MOBILE_PAGE_OPTIONS = 10,
    MOBILE_PAGES = 17,  // 0 and these are empty
};
u32 MobileMenuGetPage(u32 dialog);  // that stands for a floating dialog; 0 none

// The eight skills, the weapon sets and the buttons that choose a target, within the reach of the right thumb. It has
// the styles of its skill slots, and takes their SKILL_SLOT_MSG_SET_AGENT.
u32 MobileActionClusterProc(const FrameHdr* hdr, const void* msg, void* out);

enum EMobileActionNotify : u32 {
    MOBILE_ACTION_NOTIFY_INTERACT = FRAME_NOTIFY_EX,  // the large button
    MOBILE_ACTION_NOTIFY_COMMAND,                     // value: a key command
};
