/*
 * Moves agents along ways made of straight legs. AgentWalkTo asks for the corners, AgentWalkOn
 * turns the next one into a velocity and a time left, and AgentAdvance spends the time of a tick
 * on these and asks for a new leg whenever one runs out. A follower's legs are cut short, so that
 * FollowOn can look again where the other agent is.
 */
#include <algorithm>

#include "Base/Math.h"
#include "Game/Agent/AgInternal.h"

// Taking a tick from it leaves it infinite, so AgentAdvance never ends the leg of whoever stands.
constexpr f32 STANDS = std::numeric_limits<f32>::infinity();
constexpr f32 ARRIVED = 0.01f;         // units
constexpr f32 FOLLOW_SECONDS = 0.25f;  // how often a follower looks where the other one has gone
constexpr f32 FOLLOW_UNITS = 24;       // how far that must be for another way

AgentWays g_agentWays;

// ---- Ways ----

u32 AgentFindWay(const AgentPoint& start, const AgentPoint& goal, AgentPoint (&corners)[AGENT_MAX_CORNERS]) {
    const u32 count = g_agentWays.toGoal ? g_agentWays.toGoal(start, goal, AGENT_MAX_CORNERS, corners) : 0;
    if (count) return count;
    corners[0] = goal;
    return 1;
}

// The length of `way` counts, not just its direction: with no corners found it leads from start to
// start + way.
u32 AgentFindWayAlong(const AgentPoint& start, Coord2f way, AgentPoint (&corners)[AGENT_MAX_CORNERS]) {
    const u32 count =
        g_agentWays.alongDirection ? g_agentWays.alongDirection(start, way, AGENT_MAX_CORNERS, corners) : 0;
    if (count) return count;
    corners[0] = {start.x + way.x, start.y + way.y, start.plane};
    return 1;
}

void AgentStand(AgentContext& context, u32 index) {
    AgentBody& body = context.bodies[index];
    body.velocity = {};
    body.secondsLeft = STANDS;
    CAgent& agent = context.agents[index];
    agent.kind = AGENT_MOVE_NONE;
    agent.corner = agent.cornerCount = 0;
    agent.goalAgent = 0;
}

void AgentWalkOn(AgentContext& context, u32 index) {
    AgentBody& body = context.bodies[index];
    CAgent& agent = context.agents[index];
    const f32 speed = agent.speed * agent.speedFactor;
    // Corners within 0.01 units count as reached: it is put on them, takes over their plane and
    // turns to the next.
    for (; agent.corner < agent.cornerCount; ++agent.corner) {
        const AgentPoint& corner = agent.corners[agent.corner];
        const Coord2f way = Coord2f{corner.x, corner.y} - body.point;
        const f32 length = MathLength(way);
        if (length > ARRIVED) {
            const Coord2f direction = way * (1 / length);
            if (agent.kind == AGENT_MOVE_FORWARD) body.direction = direction;
            body.velocity = direction * speed;
            // At 200 units a second, 100 units take 0.5 s. With a speed of 0 the leg doesn't end;
            // OnSpeed makes it anew when the speed changes.
            body.secondsLeft = speed > 0 ? length / speed : STANDS;
            agent.legEnd = {corner.x, corner.y};
            if (!agent.goalAgent || body.secondsLeft <= FOLLOW_SECONDS) return;
            // A follower's leg ends after 0.25 s at most, in that example 50 units on, and then
            // FollowOn looks again.
            body.secondsLeft = FOLLOW_SECONDS;
            agent.legEnd = body.point + body.velocity * FOLLOW_SECONDS;
            return;
        }
        body.point = {corner.x, corner.y};
        body.plane = corner.plane;
    }
    if (!agent.goalAgent) return AgentStand(context, index);
    body.velocity = {};  // beside the one whom it follows
    // AgentStand would end the following. Instead it waits in steps of 0.25 s, with its own point
    // as legEnd, because AgentAdvance puts it there.
    body.secondsLeft = FOLLOW_SECONDS;
    agent.legEnd = body.point;
}

void AgentWalkTo(AgentContext& context, u32 index, const AgentPoint& goal, u32 goalAgent, EAgentMove kind) {
    CAgent& agent = context.agents[index];
    agent.kind = kind;
    agent.goal = goal;
    // Nobody follows himself; that becomes a plain move.
    agent.goalAgent = goalAgent == agent.agentId ? 0 : goalAgent;
    const u32 other = AgentFind(context, goalAgent);
    if (other != AGENT_NO_PLACE) agent.goalAgentPoint = context.bodies[other].point;
    agent.corner = 0;
    agent.cornerCount = AgentFindWay(AgentPointOf(context.bodies[index]), goal, agent.corners);
    AgentWalkOn(context, index);
}

// The goal keeps its distance to the agent that is followed.
static void FollowOn(AgentContext& context, u32 index) {
    const CAgent& agent = context.agents[index];
    const u32 other = AgentFind(context, agent.goalAgent);
    if (other != AGENT_NO_PLACE) {
        // Measured from where the other one was when the way was made: after 20 units the old way
        // holds (400 is below 576), after 30 the goal shifts by the same 30 and a new way is
        // sought.
        const Coord2f moved = context.bodies[other].point - agent.goalAgentPoint;
        if (MathDot(moved, moved) > FOLLOW_UNITS * FOLLOW_UNITS) {
            const Rect4f& bounds = context.bounds;
            const AgentPoint goal{std::clamp(agent.goal.x + moved.x, bounds.left, bounds.right),
                                  std::clamp(agent.goal.y + moved.y, bounds.bottom, bounds.top),
                                  context.bodies[other].plane};
            return AgentWalkTo(context, index, goal, agent.goalAgent, agent.kind);
        }
    }
    AgentWalkOn(context, index);
}

// ---- Every tick ----

void AgentAdvance(u32 elapsedMs) {
    ASSERT((int)elapsedMs >= 0);
    AgentContext& context = AgentGetContext();
    context.timeMs += elapsedMs;
    const f32 seconds = static_cast<f32>(elapsedMs) * 0.001f;
    AgentBody* const bodies = context.bodies.Data();
    for (u32 i = 0; i < context.bodies.Count(); ++i) {
        AgentBody& body = bodies[i];
        f32 left = seconds;
        // A tick may span several legs: with 0.1 s to spend and 0.03 s left on this one, 0.07 s go
        // into the next.
        while (body.secondsLeft <= left) {
            left -= body.secondsLeft;
            body.point = context.agents[i].legEnd;
            if (context.agents[i].goalAgent)
                FollowOn(context, i);
            else
                AgentWalkOn(context, i);
        }
        body.point = body.point + body.velocity * left;
        body.secondsLeft -= left;
    }
    // After all have moved, so that a lead that ends now is compared with where the agent is in
    // this tick.
    AgOwnUpdate(context);
    for (u32 definition = 0; definition < QZ_AGENTDEFS; ++definition) {
        const AgentOwner* const owner = AgentFindOwner(definition);
        if (owner && owner->advanced) owner->advanced(elapsedMs);
    }
}

// ---- What the client knows itself ----

void AgentTurn(u32 agentId, Coord2f direction) {
    AgentContext& context = AgentGetContext();
    const u32 index = AgentFind(context, agentId);
    // (0, 0) can't be normalised; it leaves the body looking where it did.
    if (index != AGENT_NO_PLACE && direction != Coord2f{}) context.bodies[index].direction = MathNormalize(direction);
}

bool AgentIsFollowing(u32 agentId) {
    const AgentContext& context = AgentGetContext();
    const u32 index = AgentFind(context, agentId);
    return index != AGENT_NO_PLACE && context.agents[index].goalAgent;
}
