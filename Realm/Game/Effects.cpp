#include "Realm/Game/Effects.h"

#include <cmath>

#include "Game/Char/CharAskWire.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Walking.h"
#include "Text/ConstEffectWire.h"

namespace {

constexpr u32 MAX_EFFECT_ID = 0xFFFF;
constexpr f32 HEARTH_RANGE = 500, UPKEEP_RATE = 1.5f;
constexpr f32 RUN_GAIN = 1.25f;

void Show(Agent& agent, u32 skill, bool isOn) {
    if (skill == SKILL_RUN) WalkSetSpeed(agent, isOn ? agent.speed * RUN_GAIN : agent.speed / RUN_GAIN);
    const bool isWard = skill == SKILL_RAISED_SHIELD || skill == SKILL_STAND_TOGETHER || skill == SKILL_HEARTH;
    if (isWard || skill == SKILL_BRAMBLE)
        agent.zone->SayEvent(agent, {.event = CHAR_EVENT_AURA, .value = isWard ? AURA_WARD : AURA_CURSE, .word = isOn});
}

void OnDrop(Player& player, const CharAskUpkeepDrop& wish) {
    const Effect* const held = EffectFindHeld(*player.agent, wish.buffId);
    if (!held) return Refuse(player, TEXT_NOT_NOW);
    EffectEnd(*player.agent, held->skill);
}

const CGameModule s_module({GameReceive<OnDrop>()});

}  // namespace

u32 SkillGetLevel(const Agent& user, u32 skill) {
    const u32 attrib = ConstSkillGetData(skill).attribute;
    return attrib < CHAR_ATTRIBS ? user.build->attribs[attrib] : 0;
}

u32 SkillGetValue(const Agent& user, u32 skill) {
    const SkillValues& values = ConstSkillGetData(skill).values[0];
    return ConstSkillScaleValue(SkillGetLevel(user, skill), values.valueAt0, values.valueAt15);
}

void EffectAdd(Agent& target, const Agent& source, u32 skill, f32 seconds) {
    CZone& zone = *target.zone;
    auto effect = std::ranges::find(target.effects, skill, &Effect::skill);
    if (effect == target.effects.end()) {
        zone.lastEffectId = zone.lastEffectId % MAX_EFFECT_ID + 1;
        effect = target.effects.insert(effect, {zone.lastEffectId, skill, 0, 0, 0});
        Show(target, skill, true);
    }
    *effect = {effect->id, skill, source.id, SkillGetValue(source, skill), seconds ? zone.now + seconds : INFINITY};
    target.SayToMaster(CharMsgEffect{.agentId = target.id,
                                     .skill = skill,
                                     .levelKey = SkillGetLevel(source, skill),
                                     .effectId = effect->id,
                                     .source = source.id,
                                     .seconds = seconds});
    if (!seconds)
        target.SayToMaster(
            CharMsgUpkeep{.agentId = target.id, .skill = skill, .buffId = effect->id, .target = target.id});
}

const Effect* EffectFind(const Agent& agent, u32 skill) {
    const auto found = std::ranges::find(agent.effects, skill, &Effect::skill);
    return found == agent.effects.end() ? nullptr : &*found;
}

const Effect* EffectFindHeld(const Agent& agent, u32 effectId) {
    const auto found = std::ranges::find(agent.effects, effectId, &Effect::id);
    return found == agent.effects.end() || !std::isinf(found->end) ? nullptr : &*found;
}

void EffectEnd(Agent& agent, u32 skill) {
    const auto effect = std::ranges::find(agent.effects, skill, &Effect::skill);
    if (effect == agent.effects.end()) return;
    agent.SayToMaster(CharMsgEffectGone{.agentId = agent.id, .effectId = effect->id});
    if (std::isinf(effect->end)) agent.SayToMaster(CharMsgUpkeepGone{.agentId = agent.id, .buffId = effect->id});
    agent.effects.erase(effect);
    Show(agent, skill, false);
}

void EffectEndAll(Agent& agent) {
    while (!agent.effects.empty())
        EffectEnd(agent, agent.effects.back().skill);
}

f32 EffectGetRate(const Agent& agent, EVital vital) {
    if (vital == VITAL_ENERGY) return EffectFind(agent, SKILL_HEARTH) ? -UPKEEP_RATE : 0;
    u32 warmth = 0;
    for (const Agent* const other : FightFindNear(agent, HEARTH_RANGE, false))
        if (const Effect* const hearth = EffectFind(*other, SKILL_HEARTH)) warmth = std::max(warmth, hearth->strength);
    const Effect* const salve = EffectFind(agent, SKILL_SLOW_SALVE);
    return static_cast<f32>(warmth + (salve ? salve->strength : 0));
}

void EffectStep(Agent& agent) {
    if (agent.vitals[VITAL_ENERGY].value <= 0) EffectEnd(agent, SKILL_HEARTH);
    for (const Effect& effect : std::vector(agent.effects))
        if (agent.zone->now >= effect.end) EffectEnd(agent, effect.skill);
}
