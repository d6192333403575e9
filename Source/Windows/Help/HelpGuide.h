#pragma once
#include "Frame/FrMsg.h"

// A window of links into the web encyclopedia: general topics, and what the player is busy with or has met lately.

u32 HelpGuideProc(const FrameHdr* hdr, const void* msg, void* out);

void HelpGuideAddRecentMission(u32 missionId, u32 missionMap);
void HelpGuideAddRecentSkill(u32 skillId);  // takes any id
void HelpGuideClearRecent();
