#pragma once
#include "Game/Agent/AgApi.h"
#include "Game/ViewHook.h"

// Gadgets: doors, chests, levers and whatever else stands on the map and can be used. Each is of a kind that the server
// describes.

struct GadgetKind {
    u32 modelFileId;
    u32 flags;
    u8 scale;  // percent
};
const GadgetKind* GadgetCliGetKind(u32 kind);   // asserts that the server has described it
const char16_t* GadgetCliGetName(u32 agentId);  // coded: its own or that of its kind; null for none

// ---- What is seen of them ----
// The agent view sets these functions at its start (View/AvHooks.cpp).
struct GadgetHooks {
    TViewHook<void(u32 agent, u32 kind)> createGadget;
    TViewHook<void(u32 agent)> destroyGadget, nameChanged;
    TViewHook<void(u32 agent, u32 flags)> gadgetPlayOpen, gadgetPlayIdle;
    TViewHook<void(u32 agent, const AgentPoint& target, f32 seconds, u32 wordA, u32 wordB)> gadgetQueueProjectile;
    TViewHook<void(u32 agent, void (*callback)(u32 value), u32 value)> gadgetQueueCallback;
    TViewHook<void(u32 agent)> gadgetLaunch;
    TViewHook<void(u32 agent, u32 color)> gadgetSetDye;
    TViewHook<void(u32 agent, u32 teamToken)> gadgetSetTeam;
    TViewHook<void(u32 agent, u32 on)> gadgetSetDisabled;
};
extern GadgetHooks g_gadgetHooks;
