#pragma once
#include "Frame/FrMsg.h"

// For developers: a window that lists what the monitored agents play (UI_MSG_ANIM_MONITOR). It is shown while it has
// rows, and a click on its close button only hides it.

u32 GmAnimMonitorProc(const FrameHdr* hdr, const void* msg, void* out);

struct UiMsgAnimMonitor {
    u32 agentId;
    const char16_t* name;  // coded texts
    const char16_t* sequence;
    const char16_t* animation;
};
