#include <utility>

#include "Base/Math.h"
#include "Game/Agent/AgInternal.h"

// The character that the player steers sets out at once, and is ahead of the server until that must have answered:
//
//   AGENT_OWN_LED       it does what the server says, as all others do
//   AGENT_OWN_AHEAD     it does what the player wants; what comes from the server is about earlier moves
//   AGENT_OWN_ANSWERED  ... and what has come is compared with where it went, once the time is up
//
// For each move that the server takes it says so, and what it had said before is past.

constexpr u32 PATIENCE_MS = 1000;
constexpr f32 AGREED = 48;  // so far its place may differ from the server's

// ---- The player ----

void AgentSetOwnMove(u32 agentId, const AgentPoint* goal, EAgentMove kind, Coord2f direction, bool isSteered) {
    AgentContext& context = AgentGetContext();
    const u32 index = AgentFind(context, agentId);
    if (index == AGENT_NO_PLACE) return;
    AgentTurn(agentId, direction);
    context.own = {.agentId = agentId,
                   .state = AGENT_OWN_AHEAD,
                   .untilMs = context.timeMs + PATIENCE_MS,
                   .goal = goal ? *goal : AgentPointOf(context.bodies[index]),
                   .kind = goal ? kind : AGENT_MOVE_NONE,
                   .isSteered = isSteered};
    if (goal)
        AgentWalkTo(context, index, *goal, 0, kind);
    else
        AgentStand(context, index);
}

// ---- The end of its lead ----

// Answers what the server has made of the move, if that is something else than it does.
static const AgentReport* TakeLead(AgentContext& context, u32 index) {
    const bool isAnswered = std::exchange(context.own.state, AGENT_OWN_LED) == AGENT_OWN_ANSWERED;
    if (!isAnswered || index == AGENT_NO_PLACE) return nullptr;
    const CAgent& agent = context.agents[index];
    if (context.own.isSteered && agent.report.kind) return nullptr;
    const Coord2f goal = agent.kind ? Coord2f{agent.goal.x, agent.goal.y} : context.bodies[index].point;
    const Coord2f apart = Coord2f{agent.report.goal.x, agent.report.goal.y} - goal;
    return MathDot(apart, apart) > AGREED * AGREED ? &agent.report : nullptr;
}

// It walks to where the server has it.
static void Settle(AgentContext& context) {
    const u32 index = AgentFind(context, context.own.agentId);
    const AgentReport* const report = TakeLead(context, index);
    if (!report) return;
    AgentWalkTo(context, index, report->goal, 0, report->kind ? report->kind : AGENT_MOVE_FORWARD);
    if (!report->kind) AgentTurn(context.own.agentId, report->direction);  // not back to where it has run too far
}

void AgOwnUpdate(AgentContext& context) {
    const bool isTimeUp = static_cast<i32>(context.timeMs - context.own.untilMs) >= 0;
    if (context.own.state != AGENT_OWN_LED && isTimeUp) Settle(context);
}

void AgentYieldOwnMove(u32 agentId) {
    AgentContext& context = AgentGetContext();
    if (AgOwnIsAhead(context, agentId)) Settle(context);
}

void AgentBreakOwnMove(u32 agentId) {
    AgentContext& context = AgentGetContext();
    const u32 index = AgentFind(context, agentId);
    if (index == AGENT_NO_PLACE || !AgOwnIsAhead(context, agentId)) return;
    AgentStand(context, index);
    const AgentReport* const report = TakeLead(context, index);
    if (!report) return;
    context.bodies[index].point = {report->goal.x, report->goal.y};
    context.bodies[index].plane = report->goal.plane;
}

// ---- The server ----

bool AgOwnIsAhead(const AgentContext& context, u32 agentId) {
    return context.own.state != AGENT_OWN_LED && agentId == context.own.agentId;
}

bool AgOwnNoteAnswer(AgentContext& context, u32 agentId) {
    if (!AgOwnIsAhead(context, agentId)) return false;
    context.own.state = AGENT_OWN_ANSWERED;
    return true;
}

void AgOwnNoteTaken(AgentContext& context, u32 agentId) {
    AgentOwn& own = context.own;
    if (agentId != own.agentId) return;
    if (own.state == AGENT_OWN_LED)  // by words about earlier moves
        AgentWalkTo(context, AgentFind(context, agentId), own.goal, 0, own.kind);
    else
        own.state = AGENT_OWN_AHEAD;
}

bool AgOwnHasPassed(const AgentContext& context, u32 index, const AgentPoint& goal) {
    if (context.agents[index].agentId != context.own.agentId) return false;
    const AgentBody& body = context.bodies[index];
    const Coord2f way = Coord2f{goal.x, goal.y} - body.point;
    return MathDot(way, way) <= AGREED * AGREED && MathDot(way, body.velocity) <= 0;
}
