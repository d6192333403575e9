#include "Realm/Game/Skills.h"

#include <cmath>

#include "Game/Char/CharAskWire.h"
#include "Realm/Game/Effects.h"
#include "Realm/Game/Facts.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Looks.h"
#include "Realm/Game/Members.h"
#include "Realm/Game/Walking.h"
#include "Realm/Realm.h"
#include "Text/ConstEffectWire.h"

namespace {

constexpr f32 SPELL_RANGE = 1000;
constexpr f32 FALL_SECONDS = 2;
constexpr u32 TEXT_NOT_FIRST = 62113;

// ---- What a skill does to those whom it reaches, as Skills.txt says it ----

struct Cast {
    Agent& user;
    u32 skill, level;

    const SkillKind& GetKind() const { return user.zone->realm.world.GetSkill(skill); }
    bool Does(EDeed deed) const { return SkillDoes(user, skill, deed); }
    f32 Get(EDeed deed) const { return SkillGetAmount(user, skill, level, deed); }
};

bool Is(const Agent& agent, u32 condition) {
    const Vital& health = agent.vitals[VITAL_HEALTH];
    switch (condition) {
        case CONDITION_MOVING:
            return agent.walk.kind;
        case CONDITION_SLOW:
            return EffectGetSum(agent, DEED_SPEED) < 0;
        case CONDITION_BURNING:
            return EffectGetSum(agent, DEED_RATE) < 0;
        case CONDITION_WEAK:
            return health.value < health.most / 2;
    }
    return true;
}

void Break(Agent& target) {
    constexpr f32 SECONDS = 2;  // until it has found its place again
    const u32 foe = target.foe;
    if (target.action) target.zone->SayEvent(target, {.event = CHAR_EVENT_SKILL_INTERRUPT});
    FightBreakOff(target);
    target.foe = foe;
    target.nextAttackAt = target.zone->now + SECONDS;
}

void HurtFoe(const Cast& cast, Agent& foe, f32 times) {
    Agent& user = cast.user;
    if (cast.Does(DEED_HURT)) FightHurt(foe, user, times * cast.Get(DEED_HURT), cast.skill);
    if (cast.Does(DEED_DRAIN)) {
        FightHurt(foe, user, times * cast.Get(DEED_DRAIN), cast.skill);
        FightChange(user, user, VITAL_HEALTH, times * cast.Get(DEED_DRAIN), cast.skill);
    }
    if (!foe.IsAlive()) return;
    if (cast.Does(DEED_BREAK)) Break(foe);
    if (cast.Does(DEED_FELL)) FightKnockDown(foe, cast.Get(DEED_FELL));
    if (cast.Does(DEED_TAUNTS)) foe.foe = user.id;
}

void HelpFriend(const Cast& cast, Agent& other, f32 times) {
    if (cast.Does(DEED_RAISE)) FightRaise(other, cast.Get(DEED_RAISE) / 100);
    if (cast.Does(DEED_HEAL)) FightChange(other, cast.user, VITAL_HEALTH, times * cast.Get(DEED_HEAL), cast.skill);
    if (cast.Does(DEED_ENERGY)) FightChange(other, cast.user, VITAL_ENERGY, cast.Get(DEED_ENERGY), cast.skill);
}

void ApplyTo(const Cast& cast, Agent& target) {
    const SkillKind& kind = cast.GetKind();
    if (!Is(target, kind.only) || (cast.Does(DEED_TAUNTS) && target.player)) return;  // players keep their heads
    const f32 times = kind.twice && Is(target, kind.twice) ? 2 : 1;
    const bool isFoe = FightAreFoes(cast.user, target);
    u32 usual = 0;
    if (isFoe && cast.Does(DEED_HURT)) usual = EFFECT_SHOCK;
    if (!isFoe && cast.Does(DEED_HEAL)) usual = EFFECT_HEALING;
    if (const u32 effect = kind.effect && !cast.Does(DEED_RING) ? kind.effect : usual) {
        const Agent& owner = effect == EFFECT_LIGHTNING ? cast.user : target;
        owner.zone->SayEvent(owner, {.event = CHAR_EVENT_EFFECT_GHOST, .target = target.id, .value = effect});
    }
    isFoe ? HurtFoe(cast, target, times) : HelpFriend(cast, target, times);
    if (cast.Does(DEED_LASTS) && target.IsAlive()) EffectAdd(target, cast.user, cast.skill, cast.Get(DEED_LASTS));
}

std::vector<Agent*> FindReached(const Cast& cast, Coord2f point) {
    std::vector<Agent*> reached;
    for (const auto& [side, isOfFoes] : {std::pair{DEED_FRIENDS, false}, {DEED_FOES, true}})
        for (Agent* const other : FightFindNear(cast.user, INFINITY, isOfFoes))
            if (cast.Does(side) && GetDistance(point, other->point) <= cast.Get(side)) reached.push_back(other);
    return reached;
}

// ---- Rings on the ground ----

struct Ring {
    Coord2f point;
    u32 user, skill, level;
    f64 nextAt, end;
};
const TState<std::vector<Ring>> s_rings;  // of zones

void Draw(const Cast& cast, Coord2f point) {
    CZone& zone = *cast.user.zone;
    const f32 seconds = cast.Get(DEED_RING);
    s_rings[zone].push_back({point, cast.user.id, cast.skill, cast.level, zone.now, zone.now + seconds});
}

void ListRings(CFacts& facts) {
    for (const Ring& ring : s_rings[facts.zone]) {
        CharMsgEvent event{.agentId = ring.user,
                           .event = CHAR_EVENT_GROUND_EFFECT,
                           .value = facts.zone.realm.world.GetSkill(ring.skill).effect,
                           .number = static_cast<f32>(ring.end),
                           .point = {ring.point.x, ring.point.y}};
        CharMsgEvent news = event;
        news.number = static_cast<f32>(ring.end - facts.zone.now);
        if (news.number > 0 && facts.zone.agents.contains(ring.user)) facts.SayPassing(event, news);
    }
}

void StepRings(CZone& zone) {
    std::vector<Ring>& rings = s_rings[zone];
    std::erase_if(rings, [&](const Ring& ring) { return zone.now >= ring.end || !zone.Find(ring.user); });
    for (Ring& ring : rings) {
        if (zone.now < ring.nextAt) continue;
        ++ring.nextAt;
        const Cast cast{*zone.Find(ring.user), ring.skill, ring.level};
        for (Agent* const reached : FindReached(cast, ring.point))
            ApplyTo(cast, *reached);
    }
}

// ---- Attacks that follow each other: each leaves a mark on its target, which the next one needs ----

struct Mark {
    u32 state = 0;
    f64 end = 0;
};
const TState<Mark> s_marks;  // of targets

void SetMark(const Agent& target, u32 state) {
    constexpr f32 SECONDS = 15;
    s_marks[target] = {state, target.zone->now + SECONDS};
}

// As it will be when the next skill has its turn: the one under way may leave another.
u32 FindMark(const Agent& user, const Agent& target) {
    const bool isStruck = SkillIsUnderWay(user) && user.action->target == target.id;
    const u32 left = isStruck ? ConstSkillGetData(user.build->bar[user.action->slot]).comboState : 0;
    return left ? left : s_marks[target].state;
}

bool CanFollow(const Agent& user, const SkillRow& row, const Agent& target) {
    constexpr u32 NEEDS[CHAR_COMBO_STATES] = {0, 2, 4, 1};  // as comboRequirement has them
    return !row.comboRequirement || row.comboRequirement & NEEDS[FindMark(user, target)];
}

void StepMarks(const CZone& zone) {
    for (const auto& [id, agent] : zone.agents)
        if (agent.IsAlive() && s_marks[agent].state && zone.now >= s_marks[agent].end) SetMark(agent, 0);
}

void ListMarks(CFacts& facts) {
    for (const auto& [id, agent] : facts.zone.agents)
        if (const u32 state = s_marks[agent].state; state && agent.IsAlive())
            facts.SayOf(CharMsgEvent{.agentId = id, .event = CHAR_EVENT_COMBO_STATE, .value = state},
                        {.agentId = id, .event = CHAR_EVENT_COMBO_STATE, .value = 0});
}

void Apply(const Cast& cast, Agent& target) {
    Agent& user = cast.user;
    if (cast.skill == SKILL_PLAY_DEAD) {
        FightCancel(user);
        FightKnockDown(user, FALL_SECONDS);
    }
    if (cast.skill == SKILL_WHISTLE)
        for (auto& [id, other] : user.zone->agents)
            if (other.person && other.IsAlive() && GetDistance(user.point, other.point) < SPELL_RANGE)
                WalkFace(other, user.point);
    if (cast.Does(DEED_RING)) return Draw(cast, target.point);
    const bool isForSeveral = cast.Does(DEED_FRIENDS) || cast.Does(DEED_FOES);
    const std::vector<Agent*> reached = isForSeveral ? FindReached(cast, target.point) : std::vector{&target};
    if (cast.Does(DEED_STRIKE)) {
        const f32 bonus = cast.Get(DEED_STRIKE);
        if (!FightStrike(user, target, static_cast<u32>(bonus), cast.skill)) return;
        if (const u32 state = ConstSkillGetData(cast.skill).comboState; state && target.IsAlive())
            SetMark(target, state);
        for (Agent* const other : reached)
            if (other != &target) FightHurt(*other, user, bonus, cast.skill);
    }
    for (Agent* const other : reached)
        ApplyTo(cast, *other);
}

// ---- From the wish to the end ----

const SkillRow& GetRow(const Agent& user, u32 slot) {
    return ConstSkillGetData(user.build->bar[slot]);
}

bool IsInstant(const SkillRow& row) {  // it disturbs nothing
    return row.type != SKILL_TYPE_ATTACK && !row.activationTime;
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

bool HasWeaponFor(const Agent& user, const SkillRow& row) {
    constexpr std::pair<u32, u32> BITS[] = {
        {2, 0x01},  {5, 0x02},  {22, 0x04}, {26, 0x04}, {32, 0x08},
        {15, 0x10}, {35, 0x20}, {36, 0x40}, {27, 0x80}};  // as attackCompat has them
    const Item* const held = ItemGetHeld(user);
    return held && std::ranges::any_of(BITS, [&](const auto& bit) {
               return bit.first == held->kind.type && bit.second & row.attackCompat;
           });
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

// When the skills of a player and his heroes are ready again, also for whoever comes back after a broken connection.
const TState<std::map<u32, f64>> s_recharges;

u32 GetOwnNumber(const Agent& user, u32 skill) {
    return (user.person ? user.person->hero * SKILLS : 0) + skill;
}

void TakeUp(Player& player, Agent& user) {
    const std::map<u32, f64>& recharges = s_recharges[player];
    for (u32 slot = 0; slot < CHAR_SKILL_HOTKEYS; ++slot) {
        const auto recharge = recharges.find(GetOwnNumber(user, user.build->bar[slot]));
        if (recharge == recharges.end() || recharge->second <= user.zone->now) continue;
        user.slots[slot].readyAt = recharge->second;
        SaySlot(user, slot, CHAR_SLOT_RECHARGE, 0, static_cast<f32>(recharge->second - user.zone->now));
    }
}

void Arrive(Player& player) {
    for (auto& [id, agent] : player.zone->agents)
        if (agent.GetMaster() == &player) TakeUp(player, agent);
}

void Conclude(Agent& user, u32 slot, Agent& target) {
    const u32 skill = user.build->bar[slot], recharge = GetRow(user, slot).recharge;
    const f32 seconds = recharge == SKILL_RECHARGE_NEVER ? INFINITY : static_cast<f32>(recharge);
    user.slots[slot].readyAt = user.zone->now + seconds;
    if (Player* const master = user.GetMaster())
        s_recharges[*master][GetOwnNumber(user, skill)] = user.slots[slot].readyAt;
    SaySlot(user, slot, CHAR_SLOT_RECHARGE, 0, seconds);
    Apply({user, skill, SkillGetLevel(user, skill)}, target);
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
        const f32 share = EffectUseHaste(user), seconds = share * row.activationTime;
        user.action = {target.id, slot, user.zone->now + seconds};
        if (share != 1) user.zone->SayEvent(user, {.event = CHAR_EVENT_NEXT_ACTIVATION, .number = seconds});
        user.zone->SayEvent(user,
                            {.event = CHAR_EVENT_START_SKILL, .target = target.id, .value = user.build->bar[slot]});
    }
    SaySlot(user, slot, CHAR_SLOT_ACTIVE, 1);
}

bool CanUse(Player& player, const Agent& user, u32 slot, const Agent* target) {  // else he reads why not
    const u32 fault = SkillFindFault(user, slot, target);
    if (!fault) return true;
    SaySlot(user, slot, CHAR_SLOT_REFUSED);
    Refuse(player, fault);
    return false;
}

void Ask(Player& player, u32 agentId, u32 slot, u32 targetId) {
    Agent* const user = MemberFindOwn(player, agentId);
    if (!user) return Refuse(player, TEXT_NOT_NOW);
    if (user->usedSlot == slot) return SaySlot(*user, slot, CHAR_SLOT_REFUSED);  // it is about it already
    Agent* target = player.zone->Find(targetId);
    const u32 targetType = GetRow(*user, slot).targetType;
    if ((targetType == SKILL_TARGET_FRIEND || targetType == SKILL_TARGET_ANY) && !CanTarget(*user, targetType, target))
        target = user;
    if (!CanUse(player, *user, slot, target)) return;
    if (!SkillIsUnderWay(*user) || IsInstant(GetRow(*user, slot))) return SkillUse(*user, slot, target);
    const Action next{target ? target->id : 0, slot};
    if (const auto last = std::exchange(user->nextSkill, next); last && last->slot != slot)
        SaySlot(*user, last->slot, CHAR_SLOT_REFUSED);
}

void Call(Player& player, u32 slot, const Agent* target) {
    constexpr u32 TEXT_CALL_USE = 62125, TEXT_CALL_USE_ON = 62126;
    if (target && FightAreFoes(*player.agent, *target)) return MemberCallTarget(player, *target);
    const SkillRow& skill = GetRow(*player.agent, slot);
    if (!skill.isPlayable) return;
    const CText name(skill.name);
    if (!target || !target->IsCharacter() || target == player.agent)
        return MemberTell(player, {TEXT_CALL_USE, {{TEXT_CODED1, name.Get()}}});
    MemberTell(player, {TEXT_CALL_USE_ON, {{TEXT_CODED1, name.Get()}, {TEXT_CODED2, LooksGetName(*target).Get()}}});
}

void OnUse(Player& player, const CharAskSkillUse& wish) {
    const Agent* const target = player.zone->Find(wish.target);
    if (wish.callout) Call(player, wish.hotKey, target);
    Ask(player, wish.agentId, wish.hotKey, wish.target);
}

void OnHeroUse(Player& player, const CharAskHeroSkill& wish) {
    Ask(player, wish.agentId, wish.hotKey, wish.targetAgent);
}

void OnHeroCancel(Player& player, const CharAskHeroSkillCancel& wish) {
    Agent* const user = MemberFindOwn(player, wish.agentId);
    if (user && user->usedSlot == wish.hotKey) FightCancel(*user);
}

const CNote s_spared(u"SparedSkills");  // of a character

void OnHeroToggle(Player& player, const CharAskHeroToggleSkill& wish) {
    const Agent* const hero = MemberFindOwn(player, wish.agentId);
    if (!hero || hero->player) return Refuse(player, TEXT_NOT_NOW);
    const u32 skill = hero->build->bar[wish.hotKey];
    std::vector<u32> spared = s_spared.GetAll(player.sheet.notes);
    if (!std::erase(spared, GetOwnNumber(*hero, skill))) spared.push_back(GetOwnNumber(*hero, skill));
    s_spared.Set(player.sheet.notes, spared);
    SaySlot(*hero, wish.hotKey, CHAR_SLOT_DISABLED, SkillIsSpared(*hero, skill));
}

const CGameModule s_module({GameReceive<OnUse>(), GameReceive<OnHeroUse>(), GameReceive<OnHeroCancel>(),
                            GameReceive<OnHeroToggle>()},
                           {.pass =
                                [](CZone& zone, f32) {
                                    StepRings(zone);
                                    StepMarks(zone);
                                },
                            .arrive = Arrive,
                            .hold =
                                [](CFacts& facts) {
                                    ListRings(facts);
                                    ListMarks(facts);
                                }});

}  // namespace

u32 SkillFindFault(const Agent& user, u32 slot, const Agent* target) {
    const SkillRow& row = GetRow(user, slot);
    if (user.zone->map.isOutpost) return TEXT_NOT_IN_OUTPOSTS;
    if (!user.build->bar[slot] || !FightCanAct(user)) return TEXT_NOT_NOW;
    if (user.zone->now < user.slots[slot].readyAt) return TEXT_RECHARGING;
    if (user.vitals[VITAL_ENERGY].value < static_cast<f32>(ConstSkillGetEnergyCost(row.energyIndex)))
        return TEXT_NO_ENERGY;
    if (user.slots[slot].adrenaline < row.adrenalineCost) return TEXT_NO_ADRENALINE;
    if (row.attackCompat && !HasWeaponFor(user, row)) return TEXT_WRONG_WEAPON;
    if (!CanTarget(user, row.targetType, target)) return target ? TEXT_BAD_TARGET : TEXT_NO_TARGET;
    return target && !CanFollow(user, row, *target) ? TEXT_NOT_FIRST : 0;
}

void SkillUse(Agent& user, u32 slot, Agent* target) {
    const SkillRow& row = GetRow(user, slot);
    if (row.targetType == SKILL_TARGET_NONE) target = &user;
    if (IsInstant(row)) {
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

bool SkillIsUnderWay(const Agent& user) {
    return user.action && user.action->slot < CHAR_SKILL_HOTKEYS;
}

void SkillFinish(Agent& user, const Action& action) {
    const std::optional<Action> next = std::exchange(user.nextSkill, {});
    const SkillRow& row = GetRow(user, action.slot);
    const bool isAttack = row.type == SKILL_TYPE_ATTACK;
    Agent* const target = user.zone->Find(action.target);
    if (target && CanTarget(user, row.targetType, target)) {
        user.usedSlot = CHAR_SKILL_HOTKEYS;
        SaySlot(user, action.slot, CHAR_SLOT_ACTIVE, 0);
        if (!isAttack) user.zone->SayEvent(user, {.event = CHAR_EVENT_SKILL_EFFECT_HIT});
        Conclude(user, action.slot, *target);
    } else {
        user.action = action;
        SkillBreakOff(user);
    }
    Player* const master = user.GetMaster();
    if (!next || !master) return;
    Agent* const other = user.zone->Find(next->target);  // it is for nobody else
    if (CanUse(*master, user, next->slot, other)) SkillUse(user, next->slot, other);
}

void SkillBreakOff(Agent& user) {
    if (const auto next = std::exchange(user.nextSkill, {})) SaySlot(user, next->slot, CHAR_SLOT_REFUSED);
    const u32 slot = std::exchange(user.usedSlot, CHAR_SKILL_HOTKEYS);
    if (slot == CHAR_SKILL_HOTKEYS) return;
    SaySlot(user, slot, CHAR_SLOT_CANCELED);
    if (std::exchange(user.action, {})) user.zone->SayEvent(user, {.event = CHAR_EVENT_SKILL_DONE});
}

bool SkillIsSpared(const Agent& hero, u32 skill) {
    return hero.leader && std::ranges::count(s_spared.GetAll(hero.leader->sheet.notes), GetOwnNumber(hero, skill));
}

void SkillGainAdrenaline(Agent& agent, u32 points) {
    for (u32 slot = 0; slot < CHAR_SKILL_HOTKEYS; ++slot) {
        u32& adrenaline = agent.slots[slot].adrenaline;
        const u32 gained = points ? std::min<u32>(adrenaline + points, GetRow(agent, slot).adrenalineCost) : 0;
        if (std::exchange(adrenaline, gained) != gained) SaySlot(agent, slot, CHAR_SLOT_ADRENALINE, gained);
    }
}
