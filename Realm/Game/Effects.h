#pragma once
#include "Realm/Game/Zone.h"

// What skills leave on a character for a while: one effect of each skill at most.

// The rows of Text/ConstSkill.cpp.
enum ESkill : u32 {
    SKILL_STEADY_BLOW = 1,
    SKILL_WIDE_CUT,
    SKILL_FELLING_STROKE,
    SKILL_GROUND_SHAKER,
    SKILL_RAISED_SHIELD,
    SKILL_STAND_TOGETHER,
    SKILL_DEEP_BREATH,
    SKILL_TAUNT,
    SKILL_MEND,
    SKILL_SLOW_SALVE,
    SKILL_GATHER_THE_FALLEN,
    SKILL_LEND_A_HAND,
    SKILL_HEARTH,
    SKILL_BRAMBLE,
    SKILL_NETTLE_TOUCH,
    SKILL_WAIT_AND_SEE,
    SKILL_CATCH_YOUR_BREATH,
    SKILL_RUN,
    SKILL_THROW_A_STONE,
    SKILL_PLAY_DEAD,
    SKILL_WAKE_A_FRIEND,
    SKILL_LOOK_CLOSELY,
    SKILL_WHISTLE,
    SKILL_SHARE_BREAD,
    SKILL_FIRM_FOOTING = 345,
};

u32 SkillGetLevel(const Agent& user, u32 skill);  // of its attribute
u32 SkillGetValue(const Agent& user, u32 skill);  // the number in its description

void EffectAdd(Agent& target, const Agent& source, u32 skill, f32 seconds);  // 0 seconds: as long as it is held up
const Effect* EffectFind(const Agent& agent, u32 skill);
const Effect* EffectFindHeld(const Agent& agent, u32 effectId);  // one that lasts as long as it is held up
void EffectEnd(Agent& agent, u32 skill);
void EffectEndAll(Agent& agent);
f32 EffectGetRate(const Agent& agent, EVital vital);  // points a second
void EffectStep(Agent& agent);
