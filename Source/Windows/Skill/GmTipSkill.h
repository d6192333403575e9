#pragma once
#include "Frame/FrApi.h"

// The tooltip of a skill: its name, costs and times, and its description with the numbers kept up to date.

enum ETipSkillFlag : u32 {  // what a click on a hero's slot would do; never both
    FLAG_SHOW_DISABLE_AI_HINT = 0x1,
    FLAG_SHOW_ENABLE_AI_HINT = 0x2,
};
enum ETipSkillPower : u32 {
    TIP_SKILL_POWER_AGENT = 0,  // numbers at the agent's level
    TIP_SKILL_POWER_RANGE = 1,  // over all levels
    TIP_SKILL_POWER_LEVEL = 2,
};
struct TipSkillMsgCreate {
    u32 skillId = 0;
    u32 flags = 0;
    u32 powerType = TIP_SKILL_POWER_RANGE;
    u32 agentId = 0;
    u32 level = 0;
};
u32 GmTipSkillProc(const FrameHdr* hdr, const void* msg, void* out);

void GmTipSkillSet(FrameId frameId, const TipSkillMsgCreate& tip);
