#include "Realm/Game/Skills.h"

#include <cmath>

#include "Game/Char/CharAskWire.h"
#include "Realm/Game/Effects.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Party.h"
#include "Realm/Game/Walking.h"
#include "Text/ConstEffectWire.h"

namespace {

constexpr f32 SPELL_RANGE = 1000, EARSHOT = 500;
constexpr f32 FALL_SECONDS = 2;

// ---- What each skill does, as its description says ----

struct Cast {
    Agent& user;
    Agent& target;  // the user, for a skill without one
    u32 skill;
    u32 value;

    f32 Value() const { return static_cast<f32>(value); }
    void ShowOnTarget(EConstEffect effect) const {
        user.zone->SayEvent(target, {.event = CHAR_EVENT_EFFECT_GHOST, .target = target.id, .value = effect});
    }
    void Heal(f32 points) const {
        ShowOnTarget(EFFECT_HEALING);
        FightChange(target, user, VITAL_HEALTH, points, skill);
    }
    void Hurt(f32 points) const {
        ShowOnTarget(EFFECT_SHOCK);
        FightHurt(target, user, points, skill);
    }
    void Last(f32 seconds) const { EffectAdd(target, user, skill, seconds); }
    bool Strike() const { return FightStrike(user, target, value, skill); }
};

void Apply(const Cast& cast) {
    Agent &user = cast.user, &target = cast.target;
    switch (cast.skill) {
        case SKILL_STEADY_BLOW:
            cast.Strike();
            return;
        case SKILL_WIDE_CUT:
            cast.Strike();
            for (Agent* const other : FightFindNear(target, BESIDE, false))
                if (other != &target) FightHurt(*other, user, cast.Value(), cast.skill);
            return;
        case SKILL_FELLING_STROKE:
        case SKILL_GROUND_SHAKER:
            if (cast.Strike() && (cast.skill == SKILL_FELLING_STROKE || target.walk.kind))
                FightKnockDown(target, FALL_SECONDS);
            return;
        case SKILL_RAISED_SHIELD:
        case SKILL_BRAMBLE:
        case SKILL_FIRM_FOOTING:
            return cast.Last(cast.Value());
        case SKILL_STAND_TOGETHER:
            for (Agent* const other : FightFindNear(user, EARSHOT, false))
                EffectAdd(*other, user, cast.skill, cast.Value());
            return;
        case SKILL_DEEP_BREATH: {
            const Vital& health = user.vitals[VITAL_HEALTH];
            return cast.Heal(cast.Value() * (health.value < health.most / 2 ? 2 : 1));
        }
        case SKILL_TAUNT:
            for (Agent* const other : FightFindNear(user, EARSHOT, true)) {
                EffectAdd(*other, user, cast.skill, cast.Value());
                other->foe = user.id;
            }
            return;
        case SKILL_MEND:
        case SKILL_LEND_A_HAND:
            return cast.Heal(cast.Value());
        case SKILL_SLOW_SALVE:
            return cast.Last(10);
        case SKILL_PLAY_DEAD:
            FightCancel(user);
            FightKnockDown(user, FALL_SECONDS);
            return cast.Last(10);
        case SKILL_GATHER_THE_FALLEN:
            return FightRaise(target, cast.Value() / 100);
        case SKILL_HEARTH:
            return cast.Last(0);
        case SKILL_NETTLE_TOUCH:
            return cast.Hurt(cast.Value());
        case SKILL_WAIT_AND_SEE:
            return FightChange(user, user, VITAL_ENERGY, cast.Value(), cast.skill);
        case SKILL_CATCH_YOUR_BREATH:
            return cast.Heal(40);
        case SKILL_RUN:
            return cast.Last(8);
        case SKILL_THROW_A_STONE:
            return cast.Hurt(10);
        case SKILL_WAKE_A_FRIEND:
            return FightRaise(target, 0.5f);
        case SKILL_LOOK_CLOSELY:
            return cast.Last(30);
        case SKILL_WHISTLE:
            for (auto& [id, other] : user.zone->agents)
                if (other.person && other.IsAlive() && GetDistance(user.point, other.point) < SPELL_RANGE)
                    WalkFace(other, user.point);
            return;
        case SKILL_SHARE_BREAD:
            return cast.Heal(20);
    }
}

// ---- From the wish to the end ----

const SkillRow& GetRow(const Agent& user, u32 slot) {
    return ConstSkillGetData(user.build->bar[slot]);
}

void SaySlot(const Agent& user, u32 slot, ECharSlotEvent event, u32 value = 0, f32 seconds = 0) {
    user.SayToMaster(CharMsgSkillSlot{.agentId = user.id,
                                      .event = event,
                                      .skill = user.build->bar[slot],
                                      .value = value,
                                      .secondsLeft = seconds,
                                      .secondsTotal = seconds});
}

bool CanTarget(const Agent& user, u32 targetType, const Agent* target) {
    if (targetType == SKILL_TARGET_NONE) return true;
    if (!target || !target->IsCharacter() || target->IsAlive() == (targetType == SKILL_TARGET_DEAD_FRIEND))
        return false;
    if (targetType == SKILL_TARGET_FOE) return FightAreFoes(user, *target);
    if (targetType == SKILL_TARGET_OTHER_FRIEND && target == &user) return false;
    return targetType == SKILL_TARGET_ANY || target->team == user.team;
}

f32 GetRange(const Agent& user, const SkillRow& row) {
    if (row.type == SKILL_TYPE_ATTACK) return FightGetWeapon(user).reach;
    if (row.flags & SKILLFLAG_TOUCH) return TALK_REACH;
    return row.flags & SKILLFLAG_HALF_RANGE ? SPELL_RANGE / 2 : SPELL_RANGE;
}

void Pay(Agent& user, u32 slot) {
    const SkillRow& row = GetRow(user, slot);
    if (const u32 energy = ConstSkillGetEnergyCost(row.energyIndex))
        FightChange(user, user, VITAL_ENERGY, -static_cast<f32>(energy), 0);
    const Vital& health = user.vitals[VITAL_HEALTH];
    if (row.stat4Value)
        FightChange(user, user, VITAL_HEALTH, -std::min(health.most * row.stat4Value / 100, health.value - 1), 0);
    if (row.adrenalineCost) SaySlot(user, slot, CHAR_SLOT_ADRENALINE, user.slots[slot].adrenaline = 0);
}

void Conclude(Agent& user, u32 slot, Agent& target) {
    const u32 skill = user.build->bar[slot], recharge = GetRow(user, slot).recharge;
    const f32 seconds = recharge == SKILL_RECHARGE_NEVER ? INFINITY : static_cast<f32>(recharge);
    user.slots[slot].readyAt = user.zone->now + seconds;
    SaySlot(user, slot, CHAR_SLOT_RECHARGE, 0, seconds);
    Apply({user, target, skill, SkillGetValue(user, skill)});
}

void Activate(Agent& user, u32 slot, Agent& target) {
    const SkillRow& row = GetRow(user, slot);
    if (const u32 fault = SkillFindFault(user, slot, &target)) {  // on the way there
        if (user.player) Refuse(*user.player, fault);
        return SkillBreakOff(user);
    }
    Pay(user, slot);
    if (row.type == SKILL_TYPE_ATTACK) {
        user.foe = target.id;
        FightSwing(user, target, slot);
    } else {
        user.action = {target.id, slot, user.zone->now + row.activationTime};
        user.zone->SayEvent(user,
                            {.event = CHAR_EVENT_START_SKILL, .target = target.id, .value = user.build->bar[slot]});
    }
    SaySlot(user, slot, CHAR_SLOT_ACTIVE, 1);
}

void Ask(Player& player, u32 agentId, u32 slot, u32 targetId) {
    Agent* const user = PartyFindOwn(player, agentId);
    if (!user || slot >= CHAR_SKILL_HOTKEYS) return Refuse(player, TEXT_NOT_NOW);
    if (user->usedSlot == slot) return SaySlot(*user, slot, CHAR_SLOT_REFUSED);  // it is about it already
    Agent* target = player.zone->Find(targetId);
    const u32 targetType = GetRow(*user, slot).targetType;
    if ((targetType == SKILL_TARGET_FRIEND || targetType == SKILL_TARGET_ANY) && !CanTarget(*user, targetType, target))
        target = user;
    const u32 fault = SkillFindFault(*user, slot, target);
    if (!fault) return SkillUse(*user, slot, target);
    SaySlot(*user, slot, CHAR_SLOT_REFUSED);
    Refuse(player, fault);
}

void OnUse(Player& player, const CharAskSkillUse& wish) {
    const Agent* const target = player.zone->Find(wish.target);
    if (wish.callout && target && FightAreFoes(*player.agent, *target)) PartyCallTarget(player, *target);
    Ask(player, wish.agentId, wish.hotKey, wish.target);
}

void OnHeroUse(Player& player, const CharAskHeroSkill& wish) {
    Ask(player, wish.agentId, wish.hotKey, wish.targetAgent);
}

void OnHeroCancel(Player& player, const CharAskHeroSkillCancel& wish) {
    Agent* const user = PartyFindOwn(player, wish.agentId);
    if (user && user->usedSlot == wish.hotKey) FightCancel(*user);
}

void OnHeroToggle(Player& player, const CharAskHeroToggleSkill& wish) {
    Agent* const hero = PartyFindOwn(player, wish.agentId);
    if (!hero || hero->player || wish.hotKey >= CHAR_SKILL_HOTKEYS) return Refuse(player, TEXT_NOT_NOW);
    bool& isDisabled = hero->slots[wish.hotKey].isDisabled;
    isDisabled = !isDisabled;
    SaySlot(*hero, wish.hotKey, CHAR_SLOT_DISABLED, isDisabled);
}

const CGameModule s_module({GameReceive<OnUse>(), GameReceive<OnHeroUse>(), GameReceive<OnHeroCancel>(),
                            GameReceive<OnHeroToggle>()});

}  // namespace

u32 SkillFindFault(const Agent& user, u32 slot, const Agent* target) {
    const SkillRow& row = GetRow(user, slot);
    if (user.zone->map.isOutpost) return TEXT_NOT_IN_OUTPOSTS;
    if (!user.build->bar[slot] || !FightCanAct(user)) return TEXT_NOT_NOW;
    if (user.zone->now < user.slots[slot].readyAt) return TEXT_RECHARGING;
    if (user.vitals[VITAL_ENERGY].value < static_cast<f32>(ConstSkillGetEnergyCost(row.energyIndex)))
        return TEXT_NO_ENERGY;
    if (user.slots[slot].adrenaline < row.adrenalineCost) return TEXT_NO_ADRENALINE;
    if (row.type == SKILL_TYPE_ATTACK && FightGetWeapon(user).reach > BESIDE) return TEXT_WRONG_WEAPON;
    return CanTarget(user, row.targetType, target) ? 0 : u32{TEXT_BAD_TARGET};
}

void SkillUse(Agent& user, u32 slot, Agent* target) {
    const SkillRow& row = GetRow(user, slot);
    if (row.targetType == SKILL_TARGET_NONE) target = &user;
    if (row.type != SKILL_TYPE_ATTACK && !row.activationTime) {  // it disturbs nothing
        Pay(user, slot);
        SaySlot(user, slot, CHAR_SLOT_INSTANT);
        return Conclude(user, slot, *target);
    }
    const u32 foe = user.foe;
    FightBegin(user);
    user.foe = foe;
    user.usedSlot = slot;
    WalkToAgent(user,
                {target->id, GetRange(user, row), [slot](Agent& self, Agent& other) { Activate(self, slot, other); }});
}

void SkillFinish(Agent& user, const Action& action) {
    const SkillRow& row = GetRow(user, action.slot);
    const bool isAttack = row.type == SKILL_TYPE_ATTACK;
    Agent* const target = user.zone->Find(action.target);
    if (!target || !CanTarget(user, row.targetType, target)) {
        user.action = action;
        return SkillBreakOff(user);
    }
    user.usedSlot = CHAR_SKILL_HOTKEYS;
    SaySlot(user, action.slot, CHAR_SLOT_ACTIVE, 0);
    if (!isAttack) user.zone->SayEvent(user, {.event = CHAR_EVENT_SKILL_EFFECT_HIT});
    Conclude(user, action.slot, *target);
}

void SkillBreakOff(Agent& user) {
    const u32 slot = std::exchange(user.usedSlot, CHAR_SKILL_HOTKEYS);
    if (slot == CHAR_SKILL_HOTKEYS) return;
    SaySlot(user, slot, CHAR_SLOT_CANCELED);
    if (std::exchange(user.action, {})) user.zone->SayEvent(user, {.event = CHAR_EVENT_SKILL_DONE});
}

void SkillGainAdrenaline(Agent& agent, u32 points) {
    for (u32 slot = 0; slot < CHAR_SKILL_HOTKEYS; ++slot) {
        u32& adrenaline = agent.slots[slot].adrenaline;
        const u32 gained = points ? std::min<u32>(adrenaline + points, GetRow(agent, slot).adrenalineCost) : 0;
        if (std::exchange(adrenaline, gained) != gained) SaySlot(agent, slot, CHAR_SLOT_ADRENALINE, gained);
    }
}
