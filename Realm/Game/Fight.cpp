#include "Realm/Game/Fight.h"

#include <cmath>

#include "Game/Char/CharAskWire.h"
#include "Realm/Game/Effects.h"
#include "Realm/Game/Facts.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Looks.h"
#include "Realm/Game/Members.h"
#include "Realm/Game/Skills.h"
#include "Realm/Game/Walking.h"
#include "Realm/Realm.h"
#include "Text/ConstEffectWire.h"

namespace {

constexpr f32 CALM_SECONDS = 5;  // after the last blow wounds begin to close
constexpr f32 CALM_HEALING = 0.1f, ENERGY_RATE = 1;
constexpr f32 MELEE_REACH = 200;
constexpr u32 ADRENALINE_OF_HIT = 25, ADRENALINE_OF_WOUND = 10;
constexpr u32 COMBAT_TEXT_BLOCKED = 0, COMBAT_TEXT_MISSED = 3;
constexpr u32 ITEM_TYPE_BOW = 5, ITEM_TYPE_PAIR = 32;

bool IsPair(const Agent& agent) {  // a blade in each hand
    const Item* const held = ItemGetHeld(agent);
    return held && held->kind.type == ITEM_TYPE_PAIR;
}

// So much of a blow gets through: half of it with 60 points of armour.
f32 GetExposure(const Agent& agent) {
    constexpr f32 HALVING = 60;
    u32 armor = agent.leader ? 4 * agent.level : 0;
    for (u32 slot = 0; slot < ITEM_EQUIP_SLOTS; ++slot)
        if (const Item* const worn = ItemGetWorn(agent, slot)) armor += worn->GetArmor();
    return HALVING / (HALVING + static_cast<f32>(armor));
}

void Die(Agent& agent, Agent& slayer) {
    FightCancel(agent);
    EffectEndAll(agent);
    SkillGainAdrenaline(agent, 0);
    FightLayDown(agent, agent.zone->now);
    agent.zone->SayEvent(agent, {.event = CHAR_EVENT_STATUS, .value = agent.status});
    for (u32 vital = 0; vital < VITALS; ++vital)
        agent.zone->SayEvent(agent, {.event = CHAR_EVENT_STAT_RATE, .value = vital});
    GameCall(&GameHooks::fall, agent, slayer);
}

void ShowBlow(const Agent& agent, const Agent& target, u32 skill) {
    constexpr f32 FLIGHT_SPEED = 1400;
    CZone& zone = *agent.zone;
    if (FightGetWeapon(agent).reach <= MELEE_REACH)
        return zone.SayEvent(agent, {.event = skill ? CHAR_EVENT_SKILL_HIT : CHAR_EVENT_STRIKE});
    const Item* const held = ItemGetHeld(agent);
    zone.SayEvent(agent, {.event = CHAR_EVENT_FIRE,
                          .target = target.id,
                          .value = held && held->kind.type == ITEM_TYPE_BOW ? EFFECT_ARROW : EFFECT_BOLT,
                          .number = GetDistance(agent.point, target.point) / FLIGHT_SPEED,
                          .point = {target.point.x, target.point.y}});
    zone.SayEvent(agent, {.event = CHAR_EVENT_WAIT_PROJECTILE, .target = target.id});
}

void Recover(Agent& agent, f32 seconds) {
    if (EffectGetSum(agent, DEED_RATE) < 0) agent.calmAt = agent.zone->now + CALM_SECONDS;
    const bool isCalm = agent.zone->now >= agent.calmAt;
    const f32 rates[VITALS] = {
        ENERGY_RATE + EffectGetRate(agent, VITAL_ENERGY),
        (isCalm ? CALM_HEALING * agent.vitals[VITAL_HEALTH].most : 0) + EffectGetRate(agent, VITAL_HEALTH)};
    for (u32 index = 0; index < VITALS; ++index) {
        Vital& vital = agent.vitals[index];
        vital.value = std::clamp(vital.value + vital.rate * seconds, 0.0f, vital.most);
        const f32 rate = rates[index] > 0 && vital.value == vital.most ? 0 : rates[index];
        if (std::exchange(vital.rate, rate) == rate) continue;
        FightTellVital(agent, index);
        agent.zone->SayEvent(agent, {.event = CHAR_EVENT_STAT_RATE, .value = index, .number = rate / vital.most});
    }
    if (isCalm) SkillGainAdrenaline(agent, 0);
    if (agent.vitals[VITAL_HEALTH].value > 0) return;
    const auto fire = std::ranges::find_if(agent.effects, [&](const Effect& effect) {
        return SkillGetAmount(agent, effect.skill, effect.level, DEED_RATE) < 0;
    });
    Agent* const source = fire == agent.effects.end() ? nullptr : agent.zone->Find(fire->source);
    Die(agent, source ? *source : agent);
}

void Finish(Agent& agent) {
    const Action action = *std::exchange(agent.action, {});
    if (action.slot < CHAR_SKILL_HOTKEYS) return SkillFinish(agent, action);
    if (Agent* const target = agent.zone->Find(action.target); target && target->IsAlive())
        FightStrike(agent, *target, 0, 0);
}

void KeepAttacking(Agent& agent) {
    const Agent* const foe = agent.zone->Find(agent.foe);
    if (agent.usedSlot != CHAR_SKILL_HOTKEYS) return;  // on its way to use a skill
    if (!foe || !foe->IsAlive()) return FightCancel(agent);
    if (agent.errand.target || agent.zone->now < agent.nextAttackAt) return;
    WalkToAgent(agent, {foe->id, FightGetWeapon(agent).reach,
                        [](Agent& self, Agent& target) { FightSwing(self, target, CHAR_SKILL_HOTKEYS); }});
}

void OnAttack(Player& player, const CharAskAttack& wish) {
    Agent& agent = *player.agent;
    const Agent* const target = FightFindFoe(agent, wish.agentId);
    if (!target) return Refuse(player, TEXT_BAD_TARGET);
    if (wish.callout) MemberCallTarget(player, *target);
    if (agent.foe != target->id && (SkillIsUnderWay(agent) || FightBegin(agent))) agent.foe = target->id;
}

void OnCancel(Player& player, const CharAskCancel&) {
    FightCancel(*player.agent);
}

// Orders and calls to attack somebody end when he falls, though he may rise again. Who has called may be away then.
void Pass(CZone& zone, f32) {
    for (auto& [id, agent] : zone.agents)
        if (!FightFindFoe(agent, agent.lockedTarget)) agent.lockedTarget = 0;
    for (const auto& player : zone.realm.players.GetAll()) {
        if (player->zone.get() != &zone) continue;
        u32& called = MemberGetCalled(*player);
        const bool goesOn = player->agent ? FightFindFoe(*player->agent, called) != nullptr : zone.IsAlive(called);
        if (!goesOn) called = 0;
    }
}

void Hold(CFacts& facts) {
    const Agent* const own = facts.player.agent;
    if (own && !own->IsAlive()) facts.SayLine(TEXT_FALLEN);
}

const CGameModule s_module({GameReceive<OnAttack>(), GameReceive<OnCancel>()}, {.pass = Pass, .hold = Hold});

}  // namespace

bool FightAreFoes(const Agent& a, const Agent& b) {
    return !a.zone->isAtPeace && a.team != b.team && a.team != TEAM_TOKEN_TALKER && b.team != TEAM_TOKEN_TALKER;
}

Agent* FightFindFoe(const Agent& agent, u32 foeId) {
    Agent* const foe = agent.zone->Find(foeId);
    return foe && foe->IsAlive() && FightAreFoes(agent, *foe) ? foe : nullptr;
}

std::vector<Player*> FightGetVictors(const Agent& fallen) {
    std::vector<Player*> players = fallen.zone->GetPlayers();
    std::erase_if(players, [&](const Player* player) { return !FightAreFoes(*player->agent, fallen); });
    return players;
}

std::vector<Agent*> FightFindNear(const Agent& agent, f32 range, bool foes) {
    std::vector<Agent*> found;
    for (auto& [id, other] : agent.zone->agents) {
        const bool isMeant = foes ? FightAreFoes(agent, other) : other.team == agent.team;
        if (isMeant && other.IsAlive() && GetDistance(agent.point, other.point) <= range) found.push_back(&other);
    }
    return found;
}

Weapon FightGetWeapon(const Agent& agent) {
    static constexpr Weapon FISTS;
    if (agent.person && !agent.GetMaster()) return agent.person->weapon;
    return ItemGetHeld(agent) ? ItemGetHeld(agent)->GetWeapon() : FISTS;
}

bool FightCanAct(const Agent& agent) {
    return agent.IsAlive() && agent.zone->now >= agent.downUntil;
}

bool FightBegin(Agent& agent) {
    if (!FightCanAct(agent)) {
        if (agent.player) Refuse(*agent.player, TEXT_NOT_NOW);
        return false;
    }
    FightBreakOff(agent);
    FightSetStatus(agent, 0);
    agent.errand = {};
    return true;
}

void FightBreakOff(Agent& agent) {
    SkillBreakOff(agent);
    const bool wasAttacking = std::exchange(agent.foe, 0) || agent.action;
    agent.action = {};
    if (wasAttacking) agent.zone->SayEvent(agent, {.event = CHAR_EVENT_STOP_ATTACK});
}

void FightCancel(Agent& agent) {
    FightBreakOff(agent);
    WalkHalt(agent);
}

void FightSetStatus(Agent& agent, u32 status) {
    if (!status) EffectEnd(agent, SKILL_PLAY_DEAD);
    if (std::exchange(agent.status, status) != status) agent.zone->Say(LooksOfStatus(agent));
}

void FightSwing(Agent& agent, const Agent& target, u32 slot) {
    CZone& zone = *agent.zone;
    const f32 seconds = FightGetWeapon(agent).seconds;
    const bool isSkill = slot < CHAR_SKILL_HOTKEYS;
    agent.action = {target.id, slot, zone.now + seconds / 2};
    agent.nextAttackAt = zone.now + seconds;
    EffectEndCalm(agent);
    zone.SayEvent(agent, {.event = CHAR_EVENT_ATTACK_SPEED, .number = seconds, .factor = 1});
    zone.SayEvent(agent, {.event = isSkill ? CHAR_EVENT_USE_SKILL : CHAR_EVENT_ATTACK,
                          .target = target.id,
                          .value = isSkill ? agent.build->bar[slot] : 0});
}

bool FightStrike(Agent& agent, Agent& target, u32 bonus, u32 skill) {
    constexpr f32 MISS_CHANCE = 0.08f, CRITICAL_CHANCE = 0.1f, CRITICAL = 1.4f, GAIN_PER_LEVEL = 0.04f;
    CZone& zone = *agent.zone;
    const Effect* const studied = EffectFind(target, DEED_SURE);
    const bool isSure = studied && studied->source == agent.id;
    const bool isBlocked = !isSure && zone.Roll() < EffectGetSum(target, DEED_EVADES) / 100;
    const f32 missChance = (skill ? 0 : MISS_CHANCE) + EffectGetSum(agent, DEED_MISSES) / 100;
    const bool isHit = !isBlocked && (isSure || zone.Roll() >= missChance);
    const bool isCritical = isHit && zone.Roll() < CRITICAL_CHANCE;
    if (isCritical) zone.SayEvent(agent, {.event = CHAR_EVENT_CRITICAL});
    ShowBlow(agent, target, skill);
    agent.calmAt = zone.now + CALM_SECONDS;
    if (isHit) {
        const Weapon weapon = FightGetWeapon(agent);
        f32 points = std::lerp(static_cast<f32>(weapon.least), static_cast<f32>(weapon.most), zone.Roll());
        points *= (1 + GAIN_PER_LEVEL * static_cast<f32>(agent.level)) * (isCritical ? CRITICAL : 1);
        points *= GetExposure(target) * EffectGetFactor(agent, DEED_DEALS);
        SkillGainAdrenaline(agent, ADRENALINE_OF_HIT);
        FightHurt(target, agent, points + static_cast<f32>(bonus), skill);
        if (IsPair(agent) && target.IsAlive()) {  // the other hand follows
            zone.SayEvent(agent, {.event = skill ? CHAR_EVENT_SKILL_PHASE_2 : CHAR_EVENT_STRIKE_2});
            FightHurt(target, agent, points, skill);
        }
        if (const f32 thorns = EffectGetSum(target, DEED_THORNS)) FightHurt(agent, target, thorns, 0);
    } else {
        zone.SayEvent(target, {.event = CHAR_EVENT_COMBAT_TEXT,
                               .target = agent.id,
                               .value = isBlocked ? COMBAT_TEXT_BLOCKED : COMBAT_TEXT_MISSED});
    }
    if (const Effect* const bramble = EffectFind(agent, DEED_STINGS))
        if (Agent* const source = zone.Find(bramble->source))
            FightHurt(agent, *source, EffectGetSum(agent, DEED_STINGS), bramble->skill);
    return isHit;
}

void FightHurt(Agent& target, Agent& source, f32 points, u32 skill) {
    if (!target.IsAlive()) return;
    points *= EffectGetFactor(target, DEED_TAKES);
    FightChange(target, source, VITAL_HEALTH, -std::max(std::round(points), 1.0f), skill);
    target.calmAt = target.zone->now + CALM_SECONDS;
    if (target.vitals[VITAL_HEALTH].value <= 0) return Die(target, source);
    SkillGainAdrenaline(target, ADRENALINE_OF_WOUND);
    if (target.team == TEAM_FOES && !target.player && !target.foe) target.foe = source.id;
}

void FightChange(Agent& target, const Agent& source, EVital which, f32 points, u32 skill) {
    Vital& vital = target.vitals[which];
    vital.value = std::clamp(vital.value + points, 0.0f, vital.most);
    target.zone->Say(CharMsgChange{
        .agentId = target.id, .source = source.id, .stat = which, .amount = points / vital.most, .skill = skill});
    if (points > 0) target.zone->Say(LooksOfVital(target, which));  // bars never rise above what was told last
}

void FightKnockDown(Agent& target, f32 seconds) {
    if (!target.IsAlive() || EffectFind(target, DEED_FIRM)) return;
    const u32 foe = target.foe;
    FightCancel(target);
    target.foe = foe;
    target.downUntil = target.zone->now + seconds;
    target.zone->SayEvent(target, {.event = CHAR_EVENT_KNOCK_DOWN, .number = seconds});
}

void FightLayDown(Agent& agent, f64 diedAt) {
    agent.diedAt = diedAt;
    agent.status = CHAR_STATUS_DEAD;
    for (Vital& vital : agent.vitals)
        vital.value = vital.rate = 0;
}

void FightRaise(Agent& target, f32 healthShare) {
    target.diedAt = {};
    FightSetStatus(target, 0);
    for (u32 vital = 0; vital < VITALS; ++vital) {
        const f32 share = std::min(healthShare, 1.0f);
        target.vitals[vital].value = share * target.vitals[vital].most;
        FightTellVital(target, vital);
    }
}

void FightFillVitals(Agent& agent) {
    constexpr u32 HEALTH = 80, HEALTH_PER_LEVEL = 20, ENERGY = 25, ENERGY_PER_POINT = 2;
    const u32 own = agent.person ? agent.person->health : 0;
    u32 energy = ENERGY;
    for (u32 attrib = 0; attrib < CHAR_ATTRIBS; ++attrib)
        if (ConstAttribGetData(attrib).isPrimary) energy += ENERGY_PER_POINT * agent.build->attribs[attrib];
    Vital(&vitals)[VITALS] = agent.vitals;
    const f32 heart = static_cast<f32>(agent.heart) / 100;
    vitals[VITAL_HEALTH].most = heart * static_cast<f32>(own ? own : HEALTH + HEALTH_PER_LEVEL * agent.level);
    vitals[VITAL_ENERGY].most = heart * static_cast<f32>(energy);
    for (Vital& vital : vitals)
        vital.value = agent.IsAlive() ? vital.most : 0;
}

void FightTellVital(const Agent& agent, u32 vital) {
    const CharMsgVital state = LooksOfVital(agent, vital);
    agent.zone->Say(state);
    // The bars fill and empty only with what is seen.
    agent.zone->SayEvent(agent, {.event = CHAR_EVENT_STAT_FRACTION, .value = vital, .number = state.fraction});
}

void FightStep(Agent& agent, f32 seconds) {
    if (!agent.IsAlive()) return;
    EffectStep(agent);
    Recover(agent, seconds);
    if (!agent.IsAlive()) return;
    if (agent.action && agent.zone->now >= agent.action->end) Finish(agent);
    if (agent.foe && !agent.action && FightCanAct(agent)) KeepAttacking(agent);
}
