#pragma once
#include "Base/Types.h"

// Which groups of the skill lists are open, for the player's character and for each hero, until the game is left.
// In the editor of builds the group of an attribute opens with its first point and closes with its last.

// Agents that are neither have the defaults, and can't change them.
bool SkillListPrefGet(u32 agentId, u32 prefType, u32 sortMethod, u32 groupCode);
void SkillListPrefToggle(u32 agentId, u32 prefType, u32 sortMethod, u32 groupCode);

void GmSkListPrefsAttribChanged(u32 agentId, u32 attrib);
void GmSkListPrefsPlayerChanged(u32 agentId, u32 player);  // a hero has joined that player
void GmSkListPrefsRefreshAll();
void GmSkListPrefsReset();

struct UiMsgSkillGroup {  // of UI_MSG_SKILL_GROUP_CHANGED
    u32 agentId;
    u32 prefType;
    u32 sortMethod;
    u32 groupCode;
    u32 isExpanded;
};
