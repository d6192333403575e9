#include "Realm/Game/Effects.h"

#include <cmath>

#include "Game/Char/CharAskWire.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Looks.h"
#include "Realm/Game/Walking.h"
#include "Realm/Realm.h"

namespace {

constexpr u32 MAX_EFFECT_ID = 0xFFFF;
constexpr f32 WARMTH_RANGE = 500, UPKEEP_RATE = 1.5f;

const SkillKind& GetKind(const Agent& agent, u32 skill) {
    return agent.zone->realm.world.GetSkill(skill);
}
f32 GetAmount(const Agent& agent, const Effect& effect, EDeed deed) {
    return SkillGetAmount(agent, effect.skill, effect.level, deed);
}

bool IsLit(const Agent& agent, u32 aura) {
    return std::ranges::any_of(agent.effects,
                               [&](const Effect& effect) { return GetKind(agent, effect.skill).aura == aura; });
}

// What is seen of the effects when one has come or gone.
void Show(Agent& agent, u32 skill, bool wasLit) {
    const SkillKind& kind = GetKind(agent, skill);
    WalkSetSpeed(agent, agent.pace);
    if (kind.conditions) agent.zone->Say(LooksOfStatus(agent));
    if (kind.becomes) {
        const CharMsgClass shape = LooksOfClass(*kind.becomes, agent.level);
        agent.zone->Say(shape);
        agent.zone->SayEvent(agent, {.event = EffectFind(agent, skill) ? CHAR_EVENT_TRANSFORM : CHAR_EVENT_REVERT,
                                     .value = shape.classId});
    }
    if (const bool isLit = IsLit(agent, kind.aura); kind.aura && isLit != wasLit)
        agent.zone->SayEvent(agent, {.event = CHAR_EVENT_AURA, .value = kind.aura, .word = isLit});
}

void OnDrop(Player& player, const CharAskUpkeepDrop& wish) {
    for (auto& [id, agent] : player.zone->agents) {
        const Effect* const held = agent.GetMaster() == &player ? EffectFindHeld(agent, wish.buffId) : nullptr;
        if (held) return EffectEnd(agent, held->skill);
    }
    Refuse(player, TEXT_NOT_NOW);
}

const CGameModule s_module({GameReceive<OnDrop>()});

}  // namespace

u32 SkillGetLevel(const Agent& user, u32 skill) {
    const u32 attrib = ConstSkillGetData(skill).attribute;
    return attrib < CHAR_ATTRIBS ? user.build->attribs[attrib] : 0;
}

bool SkillDoes(const Agent& user, u32 skill, EDeed deed) {
    return GetKind(user, skill).deeds[deed].has_value();
}

f32 SkillGetAmount(const Agent& user, u32 skill, u32 level, EDeed deed) {
    const std::optional<SkillKind::Amount>& amount = GetKind(user, skill).deeds[deed];
    if (!amount) return 0;
    if (!amount->value) return amount->number;
    const SkillValues& values = ConstSkillGetData(skill).values[amount->value - 1];
    return amount->number * static_cast<f32>(ConstSkillScaleValue(level, values.valueAt0, values.valueAt15));
}

void EffectAdd(Agent& target, const Agent& source, u32 skill, f32 seconds) {
    CZone& zone = *target.zone;
    const bool wasLit = IsLit(target, GetKind(target, skill).aura);
    auto effect = std::ranges::find(target.effects, skill, &Effect::skill);
    if (effect == target.effects.end()) {
        zone.lastEffectId = zone.lastEffectId % MAX_EFFECT_ID + 1;
        effect = target.effects.insert(effect, {zone.lastEffectId, skill, 0, 0, 0});
    }
    const u32 id = effect->id, level = SkillGetLevel(source, skill);
    *effect = {id, skill, source.id, level, seconds ? zone.now + seconds : INFINITY};
    target.SayToMaster(CharMsgEffect{.agentId = target.id,
                                     .skill = skill,
                                     .levelKey = level,
                                     .effectId = id,
                                     .source = source.id,
                                     .seconds = seconds});
    if (!seconds)
        target.SayToMaster(CharMsgUpkeep{.agentId = target.id, .skill = skill, .buffId = id, .target = target.id});
    Show(target, skill, wasLit);
}

const Effect* EffectFind(const Agent& agent, u32 skill) {
    const auto found = std::ranges::find(agent.effects, skill, &Effect::skill);
    return found == agent.effects.end() ? nullptr : &*found;
}

const Effect* EffectFind(const Agent& agent, EDeed deed) {
    const auto found =
        std::ranges::find_if(agent.effects, [&](const Effect& effect) { return SkillDoes(agent, effect.skill, deed); });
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
    const bool wasTaunted = SkillDoes(agent, skill, DEED_TAUNTS) && agent.foe == effect->source;
    agent.effects.erase(effect);
    Show(agent, skill, true);
    if (wasTaunted) FightCancel(agent);  // it looks round anew
}

void EffectEndAll(Agent& agent) {
    while (!agent.effects.empty())
        EffectEnd(agent, agent.effects.back().skill);
}

void EffectEndCalm(Agent& agent) {
    while (const Effect* const effect = EffectFind(agent, DEED_CALM))
        EffectEnd(agent, effect->skill);
}

f32 EffectGetSum(const Agent& agent, EDeed deed) {
    f32 sum = 0;
    for (const Effect& effect : agent.effects)
        sum += GetAmount(agent, effect, deed);
    return sum;
}

f32 EffectGetFactor(const Agent& agent, EDeed deed) {
    f32 factor = 1;
    for (const Effect& effect : agent.effects)
        if (SkillDoes(agent, effect.skill, deed)) factor *= 1 + GetAmount(agent, effect, deed) / 100;
    return factor;
}

f32 EffectGetRate(const Agent& agent, EVital vital) {
    if (vital == VITAL_ENERGY)
        return -UPKEEP_RATE * static_cast<f32>(std::ranges::count_if(
                                  agent.effects, [](const Effect& effect) { return std::isinf(effect.end); }));
    f32 warmth = 0;  // of the nearest fire, not of all
    for (const Agent* const other : FightFindNear(agent, WARMTH_RANGE, false))
        warmth = std::max(warmth, EffectGetSum(*other, DEED_WARMS));
    return warmth + EffectGetSum(agent, DEED_RATE);
}

f32 EffectUseHaste(Agent& agent) {
    const Effect* const haste = EffectFind(agent, DEED_HASTENS);
    if (!haste) return 1;
    const f32 share = GetAmount(agent, *haste, DEED_HASTENS) / 100;
    EffectEnd(agent, haste->skill);
    return share;
}

void EffectStep(Agent& agent) {
    for (const Effect& effect : std::vector(agent.effects))
        if (agent.zone->now >= effect.end || (std::isinf(effect.end) && agent.vitals[VITAL_ENERGY].value <= 0))
            EffectEnd(agent, effect.skill);
}
