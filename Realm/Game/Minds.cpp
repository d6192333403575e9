/*
 * Lets time pass in the zones that hold players, and decides what agents without a player do. On
 * each tick StepZones gathers those zones, and MindsStep moves a zone's clock forward before it
 * steps the agents one by one. The dead wait to rise or be replaced; the living walk and fight,
 * and those nobody plays then think at intervals as companion, foe or townsman. A thought mostly
 * just sets a foe, a walk or a skill in motion, and the walking and fighting steps carry it on.
 * All timers here are moments on the zone's clock.
 */
#include "Realm/Game/Minds.h"

#include <cmath>

#include "Realm/Game/Effects.h"
#include "Realm/Game/Facts.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Loot.h"
#include "Realm/Game/Skills.h"
#include "Realm/Game/Walking.h"
#include "Realm/Realm.h"

namespace {

constexpr f32 THINK_SECONDS = 0.3f, PAUSE_SECONDS = 5;
constexpr f32 STROLL_SPEED = 90;
// LEASH is measured from the start of a foe's route, HELP_RANGE from the leader of a party, and
// SIGHT from the one who looks or, for a guarding companion, from its leader.
constexpr f32 SIGHT = 550, LEASH = 1500, HELP_RANGE = 1100;
constexpr f32 GREETING_RANGE = 300;
constexpr f32 RISE_SECONDS = 10, WAKING_SECONDS = 25;
enum EAiMode : u32 { AI_MODE_GUARD = 1, AI_MODE_AVOID = 2 };

// Scales what the agent already has, so its vitals must be filled before, and a second call would
// double them again. A foe of level 20 with 480 health gets level 28 and 960 of 960.
void Strengthen(Agent& foe) {  // in hard mode
    constexpr u32 LEVELS = 8;
    constexpr f32 HEALTH = 2;
    foe.level += LEVELS;
    foe.vitals[VITAL_HEALTH].value = foe.vitals[VITAL_HEALTH].most *= HEALTH;
}

// Level 0 means the person's own. Another level is set before the vitals are filled anew, and also
// keeps hard mode from strengthening the agent. The agent keeps a pointer to its spawn, which must
// outlive it, and the route needs at least one point.
Agent& Appear(CZone& zone, const Spawn& spawn, u32 level = 0) {
    Agent agent = MindsMakeAgent(*spawn.person, spawn.route.front());
    if (level) agent.level = level;
    FightFillVitals(agent);
    agent.spawn = &spawn;
    agent.angle = spawn.facing;
    const std::u16string& role = spawn.person->role;
    agent.team = role == u"Foe" || role == u"Wild" ? TEAM_FOES : TEAM_TOKEN_TALKER;
    if (agent.team == TEAM_FOES) agent.pace = agent.speed = spawn.person->speed;  // a straw man never takes a step
    if (zone.mode && agent.team == TEAM_FOES && !level) Strengthen(agent);
    return zone.Add(std::move(agent));
}

// Goes from one point of its route to the next, and rests at each.
void Stroll(Agent& agent) {
    CZone& zone = *agent.zone;
    const std::vector<Coord2f>& route = agent.spawn->route;
    const auto isWithHim = [&](const Player* player) { return player->talk.partner == agent.id; };
    const bool isAddressed = std::ranges::any_of(zone.GetPlayers(), isWithHim);
    // While he walks or is spoken to, each thought pushes the end of the rest ahead, so the pause
    // counts from the moment he stands undisturbed. A roll of 0.5 gives 5 seconds.
    if (agent.walk.kind || isAddressed) agent.restUntil = zone.now + PAUSE_SECONDS * (0.5f + zone.Roll());
    if (zone.now < agent.restUntil) return;
    agent.routeIndex = (agent.routeIndex + 1) % static_cast<u32>(route.size());
    // With one point in the route the index stays 0: the agent stands still there, and walks home
    // if a fight has drawn it away.
    if (GetDistance(agent.point, route[agent.routeIndex]) < CGround::CELL_SIZE) return;
    WalkSetSpeed(agent, STROLL_SPEED);
    WalkTo(agent, route[agent.routeIndex]);
}

// What the last thought saw. The greeting belongs to the change from nobody to somebody, so a
// second player who joins the first isn't greeted.
const TState<bool> s_hasCompany;

// Whoever comes near is greeted, and waited for: nobody wants to talk to a moving back.
void ThinkAsTownsman(Agent& agent) {
    const auto isNear = [&](const Player* player) {
        return player->agent && GetDistance(player->agent->point, agent.point) < GREETING_RANGE;
    };
    const bool hasCompany = std::ranges::any_of(agent.zone->GetPlayers(), isNear);
    const bool isCompanyNew = hasCompany && !s_hasCompany[agent];
    // Stored before the return below, so that an empty moment is remembered too and the next
    // visitor is greeted again.
    s_hasCompany[agent] = hasCompany;
    if (!hasCompany) return Stroll(agent);
    if (agent.walk.kind) WalkHalt(agent);
    if (isCompanyNew) agent.zone->SayEvent(agent, {.event = CHAR_EVENT_GREET});
}

Agent* FindNearest(const Agent& agent, std::vector<Agent*> others) {
    const auto nearest = std::ranges::min_element(
        others, {}, [&](const Agent* other) { return GetDistance(agent.point, other->point); });
    return nearest == others.end() ? nullptr : *nearest;
}

void ThinkAsFoe(Agent& agent) {
    // The leash holds the one who is chased, not the chaser: a player 1600 from the start of the
    // route is given up even when he stands beside the agent. The same test on those in sight
    // keeps him from being chosen again at once.
    const auto isOutOfReach = [&](const Agent* other) {
        return EffectFind(*other, SKILL_PLAY_DEAD) || GetDistance(other->point, agent.spawn->route.front()) > LEASH;
    };
    if (const Agent* const foe = agent.zone->Find(agent.foe); foe && isOutOfReach(foe)) FightCancel(agent);
    // A fierce one looks for a foe whenever it has none, any other only until calmAt.
    if (!agent.foe && (agent.person->isFierce || agent.zone->now < agent.calmAt)) {
        std::vector<Agent*> seen = FightFindNear(agent, SIGHT, true);
        std::erase_if(seen, isOutOfReach);
        if (const Agent* const nearest = FindNearest(agent, seen)) agent.foe = nearest->id;
    }
    // Stroll slows the agent down, so its own speed has to be set again for the fight.
    if (agent.foe)
        WalkSetSpeed(agent, agent.person->speed);
    else
        Stroll(agent);
}

// ---- Heroes and henchmen ----

Agent* ChooseFoe(const Agent& agent) {
    const Agent& leader = *agent.leader->agent;
    // Comes before all else, so one that avoids fights heeds neither a taunt nor a locked target.
    if (agent.aiMode == AI_MODE_AVOID) return nullptr;
    const Effect* const taunt = EffectFind(agent, DEED_TAUNTS);
    // The order is the precedence: the taunter, then the locked target, then the leader's foe.
    // Where there is no taunt, 0 stands in its place.
    for (const u32 wanted : {taunt ? taunt->source : 0, agent.lockedTarget, leader.foe})
        if (Agent* const foe = FightFindFoe(agent, wanted)) return foe;
    std::vector<Agent*> hostile = FightFindNear(leader, agent.aiMode == AI_MODE_GUARD ? SIGHT : HELP_RANGE, true);
    // Those who have no foe yet are left out, so companions don't start a fight with beasts the
    // party merely passes.
    std::erase_if(hostile, [](const Agent* other) { return !other->foe; });
    return FindNearest(agent, hostile);
}

// Null: the skill would be wasted now.
Agent* ChooseTarget(Agent& agent, u32 skill) {
    // With 400 health at most the limit is 260: at 250 one is hurt, at 270 not.
    constexpr f32 HURT = 0.65f;
    const auto isHurt = [](const Agent& other) {
        return other.IsAlive() && other.vitals[VITAL_HEALTH].value < HURT * other.vitals[VITAL_HEALTH].most;
    };
    const u32 targetType = ConstSkillGetData(skill).targetType;
    // Relies on agent.foe, which ThinkAsCompanion must have set before it tries the skills.
    if (targetType == SKILL_TARGET_FOE) return agent.zone->Find(agent.foe);
    if (targetType == SKILL_TARGET_NONE) return isHurt(agent) && !EffectFind(agent, skill) ? &agent : nullptr;
    // Takes the first in the zone's order who fits, not the nearest or the most hurt. One who
    // already has the skill's effect is passed over, so it isn't cast on him twice.
    for (auto& [id, other] : agent.zone->agents) {
        const bool isInNeed = targetType == SKILL_TARGET_DEAD_FRIEND ? other.diedAt.has_value() : isHurt(other);
        if (other.team == agent.team && isInNeed && !EffectFind(other, skill)) return &other;
    }
    return nullptr;
}

bool TrySkill(Agent& agent) {
    // The order of the bar is the order of preference, and one thought uses one skill at most.
    for (u32 slot = 0; slot < CHAR_SKILL_HOTKEYS; ++slot) {
        const u32 skill = agent.build->bar[slot];
        Agent* const target = SkillIsSpared(agent, skill) ? nullptr : ChooseTarget(agent, skill);
        if (!target || SkillFindFault(agent, slot, target)) continue;
        SkillUse(agent, slot, target);
        return true;
    }
    return false;
}

// Each has a place of its own: at its flag, beside the party's, or behind the leader, three in a row. Behind the leader
// it stays until he leaves, or until a fight has left it standing in somebody else.
void KeepUp(Agent& agent) {
    constexpr f32 BEHIND = 130, NEXT_ROW = 100, NEAR = 110, HALF_TURN = 3.14f, ELBOW_ROOM = 50, STEP = 10;
    constexpr f32 ASIDE[] = {-0.9f, 0.9f, 0};
    if (agent.errand.target) return;
    const Player& leader = *agent.leader;
    const auto rank = static_cast<u32>(std::ranges::find(leader.companions, agent.id, &Companion::agentId) -
                                       leader.companions.begin());
    // The fifth companion has rank 4: second row, 230 behind, and 0.9 radians to one side. The
    // third, with rank 2, stands 130 straight behind.
    const f32 behind = BEHIND + NEXT_ROW * static_cast<f32>(rank / 3);
    // Around a flag the leader's angle is left out, or the places would swing about whenever he
    // turned.
    const f32 angle = (leader.flag ? 0 : leader.agent->angle) + HALF_TURN + ASIDE[rank % 3];
    const Coord2f middle = leader.flag.value_or(leader.agent->point);
    const CGround& ground = agent.zone->ground;
    const std::vector<Coord2f> beside = ground.Slide(middle, {std::cos(angle), std::sin(angle)}, behind);
    const Coord2f place = agent.flag.value_or(beside.empty() ? middle : beside.back());  // on the same side of a bank
    // Judged by where its walk ends, not by where it is now, so one already on its way isn't sent
    // again at each thought.
    const Coord2f bound = WalkGetEnd(agent);
    const f32 apart = GetDistance(bound, place);
    // The second condition lets the leader turn on the spot without his party running round him:
    // in the first row one follows only when more than 185 from him.
    const auto isBehind = [&] { return apart > NEAR && GetDistance(bound, middle) > behind + NEAR / 2; };
    const auto isCrowded = [&] {
        return agent.walk.corners.empty() && apart > ELBOW_ROOM &&
               FightFindNear(agent, ELBOW_ROOM, false).size() > 1;  // with itself
    };
    const bool hasFlag = agent.flag || leader.flag;
    // At a flag the place is taken to within 10, but where the ground there isn't open 110 is near
    // enough, since the spot itself can't be stood on.
    if (hasFlag ? apart > (ground.IsOpen(place) ? STEP : NEAR) : isBehind() || isCrowded())
        WalkTo(agent, place);
}

// Where a flag stands they fight only with what comes there, and else leave a fight for it.
bool IsBeyondFlag(const Agent& agent, const Agent& foe) {
    // With a reach of 100, a foe may be up to 350 from the flag, while the companion itself must
    // be within 250. Without a flag nothing is beyond it.
    constexpr f32 GUARDED = 250;
    const std::optional<Coord2f>& flag = agent.flag ? agent.flag : agent.leader->flag;
    return flag && (GetDistance(agent.point, *flag) > GUARDED ||
                    GetDistance(foe.point, *flag) > GUARDED + FightGetWeapon(agent).reach);
}

void ThinkAsCompanion(Agent& agent) {
    // Slots run from 0 to CHAR_SKILL_HOTKEYS - 1, so that number itself means no skill is in use.
    if (agent.action || agent.usedSlot != CHAR_SKILL_HOTKEYS) return;
    const Agent* foe = ChooseFoe(agent);
    if (foe && IsBeyondFlag(agent, *foe)) foe = nullptr;
    // Compared by id, so a fight with the same foe goes on undisturbed from thought to thought.
    if (agent.foe != (foe ? foe->id : 0)) FightCancel(agent);
    agent.foe = foe ? foe->id : 0;
    if (!TrySkill(agent) && !foe) KeepUp(agent);
}

// ---- Time ----

// Whoever attacks at sight leaves those who have won time to look round, and never comes out of the air before them.
bool CanReturn(const Agent& dead) {
    constexpr f32 RETURN_SECONDS = 60, FIERCE_RETURN_SECONDS = 300, OUT_OF_SIGHT = 1500;
    const f64 seconds = dead.zone->now - *dead.diedAt;
    if (!dead.person->isFierce) return seconds >= RETURN_SECONDS;
    // The distance counts from where the next one will appear, not from where this one lies.
    return seconds >= FIERCE_RETURN_SECONDS && std::ranges::none_of(dead.zone->GetPlayers(), [&](const Player* player) {
               return GetDistance(player->agent->point, dead.spawn->route.front()) < OUT_OF_SIGHT;
           });
}

// Unless somebody is quicker, the dead rise where the map begins, or beside their leader. For a beast another comes,
// but not in hard mode, where a land can be cleared.
void StepDead(Agent& agent) {
    CZone& zone = *agent.zone;
    const f64 seconds = zone.now - *agent.diedAt;
    if (const Spawn* const spawn = agent.spawn) {
        if (!CanReturn(agent) || zone.now < agent.restUntil) return;
        // The agent is gone after this, so only the spawn, which was fetched before, may be used
        // below.
        zone.Remove(agent);
        if (!spawn->isAwaited && !zone.mode) Appear(zone, *spawn);
        return;
    }
    // A player waits 25 seconds while any player in the zone lives, and 10 when all are dead.
    // Companions wait 25 in either case.
    const bool canBeWoken =  // by somebody who has the skill for it
        !agent.player || std::ranges::any_of(zone.GetPlayers(), [](const Player* p) { return p->agent->IsAlive(); });
    if (seconds < (canBeWoken ? WAKING_SECONDS : RISE_SECONDS)) return;
    const Spot spot =
        agent.player ? zone.GetStart(agent.team) : Spot{agent.leader->agent->point, agent.leader->agent->angle};
    WalkPlace(agent, WalkFindRoom(zone, spot));
    FightRaise(agent, 1);
}

void Step(Agent& agent, f32 seconds) {
    if (!agent.IsCharacter()) return LootStep(agent);
    if (agent.diedAt) return StepDead(agent);
    WalkStep(agent, seconds);
    FightStep(agent, seconds);
    if (agent.player) return GameCall(&GameHooks::live, *agent.player);
    // The next thought isn't put off while the agent can't act, so it thinks in the first step in
    // which it can.
    if (agent.zone->now < agent.thinkAt || !FightCanAct(agent)) return;
    agent.thinkAt = agent.zone->now + THINK_SECONDS;
    if (agent.leader) return ThinkAsCompanion(agent);
    if (agent.team == TEAM_FOES) return ThinkAsFoe(agent);
    ThinkAsTownsman(agent);
}

void StepZones(CRealm& realm, u32 nowMs) {
    // A set, so a zone with several players is stepped once. Its shared pointers keep a zone alive
    // even if the last player leaves it during the step.
    std::set<std::shared_ptr<CZone>> zones;
    for (const auto& player : realm.players.GetAll())
        if (player->zone) zones.insert(player->zone);
    // The unsigned difference stays right when the millisecond counter wraps round. 50 ms become
    // 0.05 seconds.
    for (const auto& zone : zones)
        MindsStep(*zone, static_cast<f32>(nowMs - std::exchange(zone->lastMs, nowMs)) / 1000);
}

const CGameModule s_module({}, {.step = StepZones});

}  // namespace

void MindsStep(CZone& zone, f32 seconds) {
    zone.now += seconds;
    std::vector<u32> ids;  // agents come and go meanwhile
    for (const auto& [id, agent] : zone.agents)
        ids.push_back(id);
    // Looked up by id, since an earlier agent's step may have removed this one. Those who appear
    // meanwhile have their first step next time.
    for (const u32 id : ids)
        if (Agent* const agent = zone.Find(id)) Step(*agent, seconds);
    // The modules follow the agents, and the facts come last, so they tell how things stand at the
    // end of the step.
    GameCall(&GameHooks::pass, zone, seconds);
    FactsTell(zone);
}

// The agent points into the person for its build and more, so the person must outlive it. It has
// no zone, spawn or team of its own yet; Appear sees to those.
Agent MindsMakeAgent(const Person& person, Coord2f point) {
    Agent agent;
    agent.person = &person;
    agent.point = point;
    agent.build = &person.build;
    agent.level = person.level;
    if (person.held) agent.item = MakeItem({person.held}, 0);
    FightFillVitals(agent);
    return agent;
}

void MindsPopulate(CZone& zone) {
    for (const Spawn& spawn : zone.map.spawns)
        if (!spawn.isAwaited) Appear(zone, spawn);
}

// The pointers lead to agents that the zone owns and StepDead removes after their death, so they
// are for use at once, not for keeping. The list is empty if nobody fits.
std::vector<Agent*> MindsCall(CZone& zone, std::u16string_view person, u32 level) {
    std::vector<Agent*> called;
    for (const Spawn& spawn : zone.map.spawns)
        if (spawn.isAwaited && spawn.person->key == person) called.push_back(&Appear(zone, spawn, level));
    return called;
}
