#pragma once
#include "Base/Types.h"

// Small questions that many windows of the game have. The camera is asked directly (GmCam.h).

u32 GmMissionGetMarkerType(u32 missionId);  // EMissionCategory, as the maps mark the place for this character
f32 GmTextWidthEstimate(const char16_t* text);
u32 GmItemTypeGetTextId(u32 itemType, u32 itemFlags);             // of an upgrade for that type; TEXT_NONE
const char16_t* GmApiSkillNameText(u32 skillId, bool isConcise);  // coded; its description over the usual levels

// Whether the camera may follow them: observers watch anybody, and the dead their party.
bool GmApiCanWatchAgent(u32 agentId);
bool GmApiCanWatchPlayer(u32 player);
