#pragma once
#include "Frame/FrMsg.h"

// Whom one can talk to, and what one can pick up or use, where the character stands: for a gamepad, which can't point.
// The list tells of its changes by UI_MSG_PROXIMITY_ADDED and _REMOVED; the prompt shows them as rows, one of them
// selected, and tells of that by UI_MSG_PROXIMITY_SELECTED.

struct UiMsgProximity {
    u32 agentId = 0;  // 0: nothing is selected
    u32 action = 0;   // EWorldAction
    bool operator==(const UiMsgProximity&) const = default;
};

void ProximityUpdate(f32 seconds);
void ProximityClear();
bool ProximityHasAction(u32 action);  // EWorldAction

u32 GmProximityProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 PROXIMITY_NOTIFY_ACT = FRAME_NOTIFY_EX;  // param UiMsgProximity, whose agent has a view
