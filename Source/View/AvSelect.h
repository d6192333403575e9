#pragma once
#include "Map/Environment/MapOverlay.h"

// The player's targets and how they are marked. The manual one is chosen; the automatic one is proposed for the moment
// when there is no manual one, from what stands near the player or where he looks.

enum ESelectArt : u32 {
    SELECT_ART_HOVER = 0,
    SELECT_ART_TARGET = 1,
    SELECT_ART_STILL = 2,
    SELECT_ARTS = 3,
};

void AvSelectStartup();
void AvSelectShutdown();
void AvSelectUpdate(f32 seconds);

HMapOverlay AvSelectCreateArt(f32 radius, u32 art);
void AvSelectSetTargets(u32 manualAgentId, u32 autoAgentId);
void AvSelectSetHover(u32 agentId);

// ---- What happens to the views ----
void AvSelectOnViewGone(u32 agentId, bool remember);  // it may come back
void AvSelectRestoreTarget(u32 agentId);              // it has
void AvSelectRefresh(u32 agentId);                    // it looks different now
void AvSelectSetLabelsHidden(bool hide);
