#include "Realm/Game/Walking.h"

#include <algorithm>
#include <cmath>

#include "Base/Math.h"
#include "Game/Agent/AgentWire.h"
#include "Game/Char/CharAskWire.h"
#include "Realm/Game/Effects.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Skills.h"

// A player's client walks ahead of the realm, and on finer ground. So it isn't told of its own moves, and where it
// stops is believed as long as it could have got there.

namespace {

constexpr f32 AGREED = 48;        // so far the others may see an agent from where it is
constexpr f32 REPLAN_UNITS = 60;  // whom one goes to has moved so far
constexpr f32 MAX_MOVE = 6000;    // of one message
constexpr f32 SLACK_SECONDS = 1;  // that messages may be late
constexpr f32 ROUNDING = 0.1f;    // so little may be left of a way, in any direction

const CGround& GetGround(const Agent& agent) {
    return agent.zone->ground;
}

f32 GetAngle(Coord2f way) {
    return std::atan2(way.y, way.x);
}

AgentMsgGoal MakeGoal(const Agent& agent, Coord2f goal) {
    return {.agentId = agent.id,
            .point = {goal.x, goal.y},
            .plane = GetGround(agent).GetPlane(goal),
            .startPlane = GetGround(agent).GetPlane(agent.point)};
}
void SayGoal(const Agent& agent, Coord2f goal, const Player* except) {
    agent.zone->Say(MakeGoal(agent, goal), except);
}

// Whoever is put back doesn't go on looking where he would have gone either.
void SayPlace(const Agent& agent, const Player* except) {
    const Coord2f point = agent.point;
    agent.zone->Say(AgentMsgTurn{.agentId = agent.id, .angle = agent.angle}, except);
    agent.zone->Say(
        AgentMsgPlace{.agentId = agent.id, .point = {point.x, point.y}, .plane = GetGround(agent).GetPlane(point)},
        except);
}

// Others may have seen it run too far and come back, but not to turn round for that.
void SayStop(Agent& agent, const Player* except) {
    agent.angle = std::exchange(agent.walk, {}).facing.value_or(agent.angle);
    agent.zone->Say(AgentMsgTurn{.agentId = agent.id, .angle = agent.angle}, except);
    agent.zone->Say(AgentMsgStop{.agentId = agent.id}, except);
}

void Stand(Agent& agent, const Player* except) {
    if (!agent.walk.kind) return;
    SayGoal(agent, agent.point, except);
    SayStop(agent, except);
}

// What was on its way to the player's client when he moved is past.
void SayTaken(const Player& player) {
    const Agent& agent = *player.agent;
    player.session->Say(AgentMsgTurn{.agentId = agent.id, .angle = agent.angle, .kind = AGENT_MOVE_FORWARD});
}

void Start(Agent& agent, std::vector<Coord2f> corners, EAgentMove kind, const Player* except) {
    agent.errand = {};
    if (corners.empty()) return Stand(agent, except);
    const Coord2f way = corners.front() - agent.point;
    if (kind == AGENT_MOVE_FORWARD && way != Coord2f{}) agent.angle = GetAngle(way);  // even if he stops at once
    agent.walk = {std::move(corners), kind};
    if (kind != AGENT_MOVE_FORWARD)
        agent.zone->Say(AgentMsgTurn{.agentId = agent.id, .angle = agent.angle, .kind = kind}, except);
    SayGoal(agent, agent.walk.corners.back(), except);
    if (except) SayTaken(*except);
}

// Two players who want the same don't stand in each other.
bool IsTaken(const Agent& agent, Coord2f place) {
    constexpr f32 ELBOW_ROOM = 40;
    return !agent.leader && std::ranges::any_of(agent.zone->agents, [&](const auto& entry) {
        const Agent& other = entry.second;
        return other.player && &other != &agent && other.id != agent.errand.target &&
               GetDistance(WalkGetEnd(other), place) < ELBOW_ROOM;
    });
}

// Well within reach, so that a small step of the target doesn't matter. Companions come from the sides: the straight
// way is their leader's.
Coord2f FindPlaceBeside(const Agent& agent, const Agent& target) {
    constexpr f32 SIDES[] = {-1.2f, 0.7f, 1.2f, -0.7f}, TURNS[] = {0, 0.6f, -0.6f, 1.2f, -1.2f};
    const f32 angle = GetAngle(agent.point - target.point) + (agent.leader ? SIDES[agent.id % arrsize(SIDES)] : 0);
    for (const f32 turn : TURNS) {
        const Coord2f way{std::cos(angle + turn), std::sin(angle + turn)};
        const Coord2f place = target.point + way * (agent.errand.reach * 0.7f);
        if (GetGround(agent).IsOpen(place) && !IsTaken(agent, place)) return place;
    }
    return target.point;
}

bool Approach(Agent& agent, const Agent& target) {
    const CGround& ground = GetGround(agent);
    Coord2f goal = FindPlaceBeside(agent, target);
    std::vector<Coord2f> corners = ground.FindWay(agent.point, goal);
    if (corners.empty()) return false;
    goal = corners.back();
    agent.walk = {std::move(corners), AGENT_MOVE_FORWARD, target.id, target.point};
    agent.zone->Say(AgentMsgFollow{.agentId = agent.id,
                                   .point = {goal.x, goal.y},
                                   .plane = ground.GetPlane(goal),
                                   .startPlane = ground.GetPlane(agent.point),
                                   .goalAgent = target.id});
    return true;
}

void RunErrand(Agent& agent) {
    Agent* const target = agent.zone->Find(agent.errand.target);
    if (!target) return FightCancel(agent);
    // Close by, where another one stands already, it goes on to a place of its own.
    const bool isOnTheLastSteps =
        !agent.walk.corners.empty() && agent.errand.reach <= TALK_REACH && IsTaken(agent, agent.point);
    if (GetDistance(agent.point, target->point) <= agent.errand.reach && !isOnTheLastSteps) {
        if (!agent.errand.act) return Stand(agent, nullptr);  // it only follows
        const auto act = std::move(agent.errand.act);
        WalkHalt(agent);
        WalkFace(agent, target->point);
        return act(agent, *target);
    }
    const Walk& walk = agent.walk;
    const bool isOnItsWay = walk.goalAgent == target->id && !walk.corners.empty() &&
                            GetDistance(walk.goalAgentPoint, target->point) < REPLAN_UNITS;
    if (isOnItsWay || Approach(agent, *target)) return;
    FightCancel(agent);
    if (agent.player) Refuse(*agent.player, TEXT_NO_WAY);
}

// ---- What players ask for ----

// Whatever it was doing ends. False: it can't move, and its client learns where it is.
bool TakeOver(Agent& agent) {
    if (!FightCanAct(agent)) {
        SayPlace(agent, nullptr);
        return false;
    }
    if (!FightBegin(agent)) return false;
    if (!agent.course) agent.course = {agent.point};
    return true;
}

constexpr f32 DETOUR = 1.2f;  // of a way from cell to cell
f32 GetLength(Coord2f from, const std::vector<Coord2f>& way) {
    f32 units = 0;
    for (const Coord2f corner : way)
        units += GetDistance(std::exchange(from, corner), corner);
    return units;
}

// On its exact ground a client finds its way out of corners in which the realm sees none, as behind a stall.
bool CouldWalk(const Agent& agent, Coord2f point) {
    if (!agent.course) return false;
    const Coord2f from = agent.course->from;
    const std::vector<Coord2f> way = GetGround(agent).FindWay(from, point);
    return GetDistance(way.empty() ? from : way.back(), point) < 2 * CGround::CELL_SIZE &&
           GetLength(from, way) <= DETOUR * agent.course->units + SLACK_SECONDS * agent.speed;
}

// Along walls, or round the corners in which only this ground holds somebody: a client says how far he gets.
std::vector<Coord2f> FindWayAlong(const Agent& agent, Coord2f direction, f32 distance) {
    const CGround& ground = GetGround(agent);
    const Coord2f end = agent.point + direction * distance;
    std::vector<Coord2f> way = ground.Slide(agent.point, direction, distance);
    if (!way.empty() && GetDistance(way.back(), end) <= AGREED) return way;
    std::vector<Coord2f> other = ground.FindWay(agent.point, end);
    const bool isBetter = !other.empty() && GetDistance(other.back(), end) <= AGREED &&
                          GetLength(agent.point, other) <= DETOUR * distance + AGREED;
    return isBetter ? other : way;
}

void OnMove(Player& player, const CharAskMove& wish) {
    Agent& agent = *player.agent;
    const Coord2f direction{wish.direction[0], wish.direction[1]};
    const bool isUnit = std::abs(MathDot(direction, direction) - 1) < 0.1f;
    if (!isUnit || !wish.kind || wish.kind >= AGENT_MOVES) return WalkPlace(agent, agent.point);
    if (!TakeOver(agent)) return;
    // In eighths of a turn from where it looks, by EAgentMove.
    constexpr f32 SIDEWAYS[AGENT_MOVES] = {0, 0, 1, -1, 4, 3, -3, 2, -2};
    agent.angle = std::remainder(GetAngle(direction) - SIDEWAYS[wish.kind] * MATH_PI / 4, 2 * MATH_PI);
    Start(agent, FindWayAlong(agent, direction, std::min(wish.distance, MAX_MOVE)), static_cast<EAgentMove>(wish.kind),
          &player);
}

void OnMoveTo(Player& player, const CharAskMoveTo& wish) {
    Agent& agent = *player.agent;
    const Coord2f goal{wish.point[0], wish.point[1]};
    if (!CGround::Contains(goal)) return WalkPlace(agent, agent.point);
    if (!TakeOver(agent)) return;
    Start(agent, GetGround(agent).FindWay(agent.point, goal), AGENT_MOVE_FORWARD, &player);
    if (GetDistance(WalkGetEnd(agent), goal) <= AGREED) return;
    SayTaken(player);  // his client is on its way to where the realm doesn't get him
    player.session->Say(MakeGoal(agent, WalkGetEnd(agent)));
}

void OnStop(Player& player, const CharAskStop& wish) {
    Agent& agent = *player.agent;
    if (agent.errand.target && agent.walk.kind) return;  // the realm leads it by now
    Coord2f point{wish.point[0], wish.point[1]};
    // Only a client finds room in the tip of a corner: for the others he stands before it.
    const Coord2f end = WalkGetEnd(agent);
    if (!GetGround(agent).IsNearlyOpen(point) && GetDistance(point, end) <= 2 * AGREED) point = end;
    const f32 apart = GetDistance(point, agent.point);
    if (!GetGround(agent).IsNearlyOpen(point) || (apart > agent.credit && !CouldWalk(agent, point)))
        return WalkPlace(agent, agent.point);
    agent.credit = std::max(agent.credit - apart, 0.0f);
    agent.course = {};
    agent.point = point;
    if (apart > AGREED)
        SayPlace(agent, &player);
    else if (!agent.walk.kind && apart > 0)
        agent.walk.kind = AGENT_MOVE_FORWARD;  // it has stood a step away: the others hear of that, too
    Stand(agent, &player);
    SayTaken(player);
}

void OnFace(Player& player, const CharAskFace& wish) {
    Agent& agent = *player.agent;
    if (!agent.IsAlive()) return;
    const f32 angle = GetAngle({wish.direction[0], wish.direction[1]});
    if (agent.walk.kind) {  // his client is ahead: there he has arrived
        agent.walk.facing = angle;
        return;
    }
    agent.angle = angle;
    agent.zone->Say(AgentMsgTurn{.agentId = agent.id, .angle = angle}, &player);
}

void OnFollow(Player& player, const CharAskFollow& wish) {
    Agent& agent = *player.agent;
    if (!player.zone->Find(wish.agentId) || wish.agentId == agent.id) return Refuse(player, TEXT_BAD_TARGET);
    if (FightBegin(agent)) WalkToAgent(agent, {wish.agentId, TALK_REACH, {}});
}

const CGameModule s_module({GameReceive<OnMove>(), GameReceive<OnMoveTo>(), GameReceive<OnStop>(),
                            GameReceive<OnFace>(), GameReceive<OnFollow>()});

}  // namespace

Coord2f WalkGetEnd(const Agent& agent) {
    return agent.walk.corners.empty() ? agent.point : agent.walk.corners.back();
}

Coord2f WalkFindRoom(const CZone& zone, const Spot& spot) {
    constexpr f32 ELBOW_ROOM = 70, RINGS[] = {100, 180, 260};
    constexpr f32 TURNS[] = {2, -2, 1.2f, -1.2f, 2.75f, -2.75f, 0.4f, -0.4f};  // beside him first: that hides nothing
    const CGround& ground = zone.ground;
    const auto isFree = [&](Coord2f point) {
        return std::ranges::none_of(zone.agents, [&](const auto& entry) {
            return entry.second.IsAlive() && GetDistance(WalkGetEnd(entry.second), point) < ELBOW_ROOM;
        });
    };
    const auto isSafe = [&](Coord2f point) {
        return ground.IsOpen(point) && ground.IsOpen((point + spot.point) * 0.5f) &&
               !zone.map.IsExit(point, ELBOW_ROOM);
    };
    if (isFree(spot.point)) return spot.point;
    for (const f32 ring : RINGS) {
        for (const f32 turn : TURNS) {
            const f32 angle = spot.facing + turn;
            const Coord2f point = spot.point + Coord2f{std::cos(angle), std::sin(angle)} * ring;
            if (isSafe(point) && isFree(point)) return point;
        }
    }
    return spot.point;
}

void WalkTo(Agent& agent, Coord2f goal) {
    std::vector<Coord2f> corners = GetGround(agent).FindWay(agent.point, goal);
    if (!corners.empty() && !GetGround(agent).IsOpen(corners.back())) corners.pop_back();  // no client knows better
    Start(agent, std::move(corners), AGENT_MOVE_FORWARD, nullptr);
}

void WalkToAgent(Agent& agent, Errand errand) {
    agent.course = {};
    agent.errand = std::move(errand);
    RunErrand(agent);
}

void WalkHalt(Agent& agent) {
    agent.errand = {};
    Stand(agent, nullptr);
}

void WalkPlace(Agent& agent, Coord2f point) {
    if (agent.errand.target) SkillBreakOff(agent);  // it was on its way to use one
    agent.errand = {};
    agent.walk = {};
    agent.course = {};
    agent.point = point;
    SayPlace(agent, nullptr);
}

void WalkFace(Agent& agent, Coord2f point) {
    if (point == agent.point) return;
    agent.angle = GetAngle(point - agent.point);
    agent.zone->Say(AgentMsgTurn{.agentId = agent.id, .angle = agent.angle});
}

void WalkSetSpeed(Agent& agent, f32 pace) {
    agent.pace = pace;
    const f32 speed = pace * EffectGetFactor(agent, DEED_SPEED);
    if (std::exchange(agent.speed, speed) != speed) agent.zone->Say(AgentMsgSpeed{.agentId = agent.id, .speed = speed});
}

void WalkStep(Agent& agent, f32 seconds) {
    // A client may be ahead by a share of the time that passes, up to a limit.
    constexpr f32 CREDIT_SHARE = 0.5f;
    agent.credit = std::min(agent.credit + agent.speed * seconds * CREDIT_SHARE, 2 * SLACK_SECONDS * agent.speed);

    if (agent.course) agent.course->units += agent.speed * seconds;

    std::vector<Coord2f>& corners = agent.walk.corners;
    for (f32 left = agent.speed * seconds; !corners.empty(); corners.erase(corners.begin())) {
        const Coord2f way = corners.front() - agent.point;
        const f32 length = GetDistance(way, {});
        if (length > ROUNDING && agent.walk.kind == AGENT_MOVE_FORWARD) agent.angle = GetAngle(way);
        if (length > left) {
            agent.point = agent.point + way * (left / length);
            break;
        }
        agent.point = corners.front();
        left -= length;
    }
    if (agent.errand.target) return RunErrand(agent);
    if (!corners.empty() || !agent.walk.kind) return;
    if (agent.walk.goalAgent) return Stand(agent, nullptr);  // they all would follow that one on
    SayStop(agent, agent.player);
}
