#pragma once
#include "Realm/Game/Zone.h"

// Using the skills of a bar. What they cost and how long they take is in the table that clients have, too.

u32 SkillFindFault(const Agent& user, u32 slot, const Agent* target);  // the text that says why not; 0: it can
void SkillUse(Agent& user, u32 slot, Agent* target);                   // without a fault; goes there first
bool SkillIsUnderWay(const Agent& user);                               // it has been paid for
void SkillFinish(Agent& user, const Action& action);
void SkillBreakOff(Agent& user);
bool SkillIsSpared(const Agent& hero, u32 skill);    // his master has told him to leave that alone
void SkillGainAdrenaline(Agent& agent, u32 points);  // 0: all is lost
