#pragma once
#include "Model/MdlApi.h"

// Ghosts: models that belong to nobody, such as the effect of a spell, a splash of water, or a beam between two
// characters. A ghost plays one sequence at its place or follows an agent. When its time is over, its particles die out
// before it goes.
//
//   CAvGhost* splash = AvGhostCreateFromFile(name, sequence, 0, position, 0);
//   if (!splash) return;  // the file is still on its way: ask again
//   AvGhostFollowAgent(splash, agentId);
//
// A ghost is gone when its end callback has been called, or after AvGhostKill.

class CAvGhost;

enum EGhostFlag : u32 {
    GHOST_FLAG_CENTER_ON_BODY = 0x1,  // of an agent, not at its feet
    GHOST_FLAG_AT_ONCE = 0x2,         // without waiting for the model's file
    GHOST_FLAG_PRIORITY_SOUNDS = 0x4,
    GHOST_FLAG_WATER_EFFECT = 0x8,  // at the surface of the water
};

// What ghosts see of an agent. The agent views answer it; false for an agent without a view.
struct GhostAnchor {
    Coord3f position;
    Coord2f facing;
    f32 height;
    HModel model;  // stays the view's; null when it has no action points to hold on to
};
using GhostFindAnchor = bool (*)(u32 agentId, GhostAnchor* anchor);

void AvGhostStartup(GhostFindAnchor findAnchor);
void AvGhostShutdown();
bool AvGhostUpdateAll(f32 seconds, ModelList* models);  // true when models were added to the list

// Durations in seconds. 0: that of the sequence; infinity: until it is ended. The model gets another handle.
CAvGhost* AvGhostCreate(HModel model, u32 sequenceId, f32 duration, const Coord3f& position, u32 flags);
CAvGhost* AvGhostCreateAtAgent(HModel model, u32 sequenceId, f32 duration, u32 agentId, u32 flags);
CAvGhost* AvGhostCreateFromFile(const char16_t* fileName, u32 sequenceId, f32 duration, const Coord3f& position,
                                u32 flags);

void AvGhostFollowAgent(CAvGhost* ghost, u32 agentId);
void AvGhostSetTarget(CAvGhost* ghost, u32 agentId);  // the far end of one that reaches from agent to agent
void AvGhostFaceAgent(CAvGhost* ghost, u32 agentId);
void AvGhostSetFacing(CAvGhost* ghost, Coord2f facing);
void AvGhostSetScale(CAvGhost* ghost, f32 scale);
void AvGhostSetTeamColor(CAvGhost* ghost, u32 teamColorId);
void AvGhostPlaySequence(CAvGhost* ghost, u32 sequenceId);
void AvGhostSetEndCallback(CAvGhost* ghost, void (*callback)(CAvGhost* ghost));  // or null
void AvGhostEnd(CAvGhost* ghost, f32 delay);
void AvGhostKill(CAvGhost* ghost);
CAvGhost* AvGhostFindWaterEffect(u32 agentId);
Coord3f AvGhostGetPosition(const CAvGhost* ghost);

// ---- Triggers of a ghost: their owner is the ghost, their callback AvGhostOnTrigger ----
struct CTrigger;
void AvGhostAddTrigger(CAvGhost* ghost, CTrigger* trigger);
void AvGhostOnTrigger(CTrigger* trigger);
constexpr u32 ACTION_GHOST_CHANGE_SEQUENCE = 28;  // of actions that wait for such a trigger; the first word says which
