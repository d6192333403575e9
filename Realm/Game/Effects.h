#pragma once
#include "Realm/Game/Zone.h"

// What skills leave on a character for a while: one effect of each skill at most. Content/World/Skills.txt says what it
// does to him.

// Of the skills that code has to know; all others are only data.
enum ESkill : u32 { SKILL_PLAY_DEAD = 20, SKILL_WHISTLE = 23 };

u32 SkillGetLevel(const Agent& user, u32 skill);  // of its attribute
bool SkillDoes(const Agent& user, u32 skill, EDeed deed);
f32 SkillGetAmount(const Agent& user, u32 skill, u32 level, EDeed deed);  // 0: it doesn't do that

void EffectAdd(Agent& target, const Agent& source, u32 skill, f32 seconds);  // 0 seconds: as long as it is held up
const Effect* EffectFind(const Agent& agent, u32 skill);
const Effect* EffectFind(const Agent& agent, EDeed deed);
const Effect* EffectFindHeld(const Agent& agent, u32 effectId);  // one that lasts as long as it is held up
void EffectEnd(Agent& agent, u32 skill);
void EffectEndAll(Agent& agent);
void EffectEndCalm(Agent& agent);  // those that last until he attacks

// All effects on it together.
f32 EffectGetSum(const Agent& agent, EDeed deed);
f32 EffectGetFactor(const Agent& agent, EDeed deed);  // of percents
f32 EffectGetRate(const Agent& agent, EVital vital);  // points a second
f32 EffectUseHaste(Agent& agent);                     // what the activation that begins takes of its time

void EffectStep(Agent& agent);
