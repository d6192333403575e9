#pragma once
#include "Base/Array.h"
#include "Frame/FrMsg.h"

// What the player can do with an agent, what a click on it does, and a button whose menu offers all of it.

enum EWorldAction : u32 {
    WORLD_ACTION_ATTACK = 0,
    WORLD_ACTION_GO_TO = 1,  // follows one that lives
    WORLD_ACTION_INTERACT = 2,
    WORLD_ACTION_PICK_UP = 3,
    WORLD_ACTION_PLAYER = 4,  // asks for a trade
    WORLD_ACTION_USE = 5,
    WORLD_ACTIONS = 6,  // also: none
};
// The agent must have a view. The party hears of the action while the key for call-outs is held.
u32 CoreActionGetDefault(u32 targetAgentId);
void CoreActionPerformWorld(u32 action, u32 targetAgentId, bool suppressCallout);
constexpr bool CoreActionIsProximity(u32 action) {  // is offered to those who come near
    return action == WORLD_ACTION_INTERACT || action == WORLD_ACTION_PICK_UP || action == WORLD_ACTION_USE;
}

// ---- The menu ----
enum ECoreAction : u32 {
    CORE_ACTION_CALL_TARGET = 3,
    CORE_ACTION_WORLD_FIRST = 24,  // + EWorldAction
    CORE_ACTION_WORLD_TERM = 30,
    CORE_ACTIONS = 31,
};
TArray<u32> CoreActionGetList(u32 agentId);  // in the order of the menu; takes any id

u32 GmCoreActionProc(const FrameHdr* hdr, const void* msg, void* out);

enum ECoreActionMsg : u32 {
    CORE_ACTION_MSG_SET_AGENT = FRAME_MSG_EX,  // value, or 0
    // Targets that are no agents have no actions.
    CORE_ACTION_MSG_SET_NAME,
    CORE_ACTION_MSG_SET_VALUE_A,
    CORE_ACTION_MSG_SET_VALUE_B,
};
