/*
 * Applies what the server says about agents. The module at the end lists the handlers; those about
 * an existing agent are reached through OnAgent, which finds its index. Points are checked against
 * the bounds and speeds are clamped before use. Stops and goals for the character that the player
 * steers are first put to the AgOwn functions, which tell whether they act at once or are only
 * kept in the report. Owners hear of a change last.
 */
#include <algorithm>
#include <cmath>

#include "Base/Log.h"
#include "Game/Agent/AgInternal.h"
#include "Game/Agent/AgentWire.h"
#include "Net/Msg/MsgChannel.h"

constexpr f32 MAX_SPEED = 10000;

// ---- What a server may not say ----

static bool CheckPoint(const AgentContext& context, const f32 (&point)[2]) {
    // The edges count as inside; NaN fails each comparison and so is refused.
    return point[0] >= context.bounds.left && point[0] <= context.bounds.right && point[1] >= context.bounds.bottom &&
           point[1] <= context.bounds.top;
}

static f32 CheckSpeed(f32 speed) {
    return std::clamp(speed, 0.0f, MAX_SPEED);
}

static Coord2f GetDirection(f32 angle) {
    return {std::cos(angle), std::sin(angle)};
}

// Messages about agents that don't exist are nothing unusual: they may just have gone.
template <auto handler, class Record>
static void OnAgent(const Record& msg) {
    AgentContext& context = AgentGetContext();
    const u32 index = AgentFind(context, msg.agentId);
    if (index != AGENT_NO_PLACE) handler(context, index, msg);
}

static void NotifyOwner(const CAgent& agent, EAgentChange change) {
    // Comes last in a handler, as an owner that removes agents would make the index wrong. The
    // owner exists, since OnCreate takes no agent without one.
    AgentFindOwner(agent.definition)->changed(agent.agentId, change);
}

// ---- Life ----

static void OnTime(const AgentMsgTime& msg) {
    u32& timeMs = AgentGetContext().timeMs;
    // The signed difference also holds when the clock wraps: from 0xFFFFFFF0 to 0x10 it is +32,
    // and is taken. An earlier time is ignored, so the clock isn't set back.
    if (static_cast<i32>(msg.ms - timeMs) > 0) timeMs = msg.ms;
}

static void OnCreate(const AgentMsgCreate& msg) {
    AgentContext& context = AgentGetContext();
    const AgentOwner* const owner = AgentFindOwner(msg.definition);
    if (context.bounds == Rect4f{} || !owner || AgentFind(context, msg.agentId) != AGENT_NO_PLACE ||
        !CheckPoint(context, msg.point)) {
        LogMsg(LOG_ERROR, "A new agent %u of kind %u can't be: dropped", msg.agentId, msg.definition);
        return;
    }
    // Ids between the old end and this one get 0, which means no agent.
    if (msg.agentId >= context.places.Count()) context.places.SetCountZeroed(msg.agentId + 1);
    CAgent agent;
    agent.agentId = msg.agentId;
    agent.definition = msg.definition;
    agent.teamToken = msg.teamToken;
    agent.speed = CheckSpeed(msg.speed);
    agent.speedFactor = CheckSpeed(msg.speedFactor);
    const u32 index = context.agents.Add(agent);
    context.bodies.Add({.point = {msg.point[0], msg.point[1]},
                        .velocity = {},
                        .secondsLeft = 0,
                        .plane = msg.plane,
                        .direction = GetDirection(msg.angle)});
    context.places[msg.agentId] = static_cast<u16>(index + 1);
    // Replaces the 0 in secondsLeft, with which the next tick would put it at legEnd, still (0,
    // 0).
    AgentStand(context, index);
    const auto kind = static_cast<EAgentMove>(msg.kind);
    if (kind && CheckPoint(context, msg.goal)) {
        const AgentPoint goal{msg.goal[0], msg.goal[1], msg.goalPlane};
        AgentWalkTo(context, index, goal, msg.goalAgent, kind);
    }

    void* const record = owner->created(msg.agentId, msg.data);
    // Sought again, as `created` may have added or removed others; this agent itself must still
    // exist.
    context.agents[AgentFind(context, msg.agentId)].record = record;
}

static void OnDestroy(AgentContext&, u32, const AgentMsgDestroy& msg) {
    AgentDestroy(msg.agentId);
}

// ---- Moves ----

static void LogReport(const AgentContext& context, u32 index, const char* what, Coord2f point) {
    if (!context.isDebug) return;
    const Coord2f apart = point - context.bodies[index].point;
    LogMsg(LOG_DEBUG, "Agent %u %s, %.1f units from where it was expected", context.agents[index].agentId, what,
           MathLength(apart));
}

static void OnTurn(AgentContext& context, u32 index, const AgentMsgTurn& msg) {
    context.agents[index].nextKind = static_cast<EAgentMove>(msg.kind);
    context.agents[index].report.direction = GetDirection(msg.angle);
    if (!AgOwnIsAhead(context, msg.agentId)) context.bodies[index].direction = GetDirection(msg.angle);
    // A kind here means that the server has taken the last move: if the lead has ended, the agent
    // is sent to its own goal again; if an answer was noted, that is void.
    if (msg.kind) AgOwnNoteTaken(context, msg.agentId);
    NotifyOwner(context.agents[index], AGENT_CHANGE_LOOK);
}

static void OnStop(AgentContext& context, u32 index, const AgentMsgStop&) {
    CAgent& agent = context.agents[index];
    LogReport(context, index, "stops", {agent.goal.x, agent.goal.y});
    // If it is ahead, this tells TakeLead later that the server has it standing.
    agent.report.kind = AGENT_MOVE_NONE;
    // Its goal is where it stops: who is late walks the rest.
    if (!AgOwnNoteAnswer(context, agent.agentId) && agent.goalAgent) AgentStand(context, index);
}

static void SetGoal(AgentContext& context, u32 index, const f32 (&point)[2], u32 plane, u32 startPlane, u32 goalAgent) {
    CAgent& agent = context.agents[index];
    // Used up by this goal, even if that is dropped; without a kind from OnTurn it walks forward.
    const EAgentMove kind = agent.nextKind ? agent.nextKind : AGENT_MOVE_FORWARD;
    agent.nextKind = AGENT_MOVE_NONE;
    if (!CheckPoint(context, point)) {
        LogMsg(LOG_ERROR, "Agent %u is sent out of the world: dropped", agent.agentId);
        return;
    }
    if (goalAgent && AgOwnIsAhead(context, agent.agentId)) return;  // the player has turned to something else since
    const AgentPoint goal{point[0], point[1], plane};
    // Kept even while it is ahead, as TakeLead compares this goal with its own when the time is
    // up. The direction falls back to (0, 0).
    agent.report = {goal, kind};
    if (!AgOwnNoteAnswer(context, agent.agentId)) {
        // Running east at x = 130 when sent to x = 100: 30 units are within 48 and lie behind it,
        // so it stops instead of turning round.
        if (!goalAgent && AgOwnHasPassed(context, index, goal)) return AgentStand(context, index);
        // Set before the way is sought, which starts from the body's plane.
        context.bodies[index].plane = startPlane;
        AgentWalkTo(context, index, goal, goalAgent, kind);
    }
    NotifyOwner(context.agents[index], AGENT_CHANGE_GOAL);
}

static void OnGoal(AgentContext& context, u32 index, const AgentMsgGoal& msg) {
    SetGoal(context, index, msg.point, msg.plane, msg.startPlane, 0);
}

static void OnFollow(AgentContext& context, u32 index, const AgentMsgFollow& msg) {
    SetGoal(context, index, msg.point, msg.plane, msg.startPlane, msg.goalAgent);
}

static void OnSpeed(AgentContext& context, u32 index, const AgentMsgSpeed& msg) {
    context.agents[index].speed = CheckSpeed(msg.speed);
    const Coord2f direction = context.bodies[index].direction;
    // Makes the leg anew from where it is now, so that the time left fits the new speed.
    AgentWalkOn(context, index);
    context.bodies[index].direction = direction;  // whoever is late may look elsewhere already
}

static void OnPlace(AgentContext& context, u32 index, const AgentMsgPlace& msg) {
    if (!CheckPoint(context, msg.point)) {
        LogMsg(LOG_ERROR, "Agent %u is put out of the world: dropped", msg.agentId);
        return;
    }
    const Coord2f point{msg.point[0], msg.point[1]};
    LogReport(context, index, "is put elsewhere", point);
    // Comes first, since ending the lead may start a walk, which AgentStand then cancels, and may
    // shift the point, which is set after that.
    AgentYieldOwnMove(msg.agentId);
    AgentStand(context, index);
    // Before the report is renewed below, which clears its direction.
    AgentTurn(msg.agentId, context.agents[index].report.direction);
    context.bodies[index].point = point;
    context.bodies[index].plane = msg.plane;
    context.agents[index].report = {AgentPointOf(context.bodies[index]), AGENT_MOVE_NONE};
    NotifyOwner(context.agents[index], AGENT_CHANGE_PLACE);
}

static void OnTeam(AgentContext& context, u32 index, const AgentMsgTeam& msg) {
    context.agents[index].teamToken = msg.teamToken;
    NotifyOwner(context.agents[index], AGENT_CHANGE_TOKEN);
}

// ---- Definitions ----

static MsgDefinition Ignore(std::span<const MsgField> fields) {
    return {fields, [](void*, const void*) {}};
}
// The parameter is there only to deduce Record from; hence each handler is named twice.
template <auto handler, class Record>
static MsgDefinition About(void (*)(AgentContext&, u32, const Record&)) {
    return MsgReceive<OnAgent<handler, Record>>();
}

// The position counts, as MsgReceive is given no number: with the first entry as 30, AGENT_MSG_34
// is the fifth. Leaving one out would shift those after it.
static const CMsgModule s_messages(MSG_CHANNEL_GAME, {{AGENT_MSG_12}, {AGENT_MSG_13}},
                                   {MsgReceive<OnTime>(), Ignore(AGENT_MSG_31), MsgReceive<OnCreate>(),
                                    About<OnDestroy>(OnDestroy), Ignore(AGENT_MSG_34), Ignore(AGENT_MSG_35),
                                    Ignore(AGENT_MSG_36), About<OnTurn>(OnTurn), Ignore(AGENT_MSG_38),
                                    Ignore(AGENT_MSG_39), About<OnStop>(OnStop), About<OnGoal>(OnGoal),
                                    About<OnFollow>(OnFollow), About<OnSpeed>(OnSpeed), About<OnPlace>(OnPlace),
                                    Ignore(AGENT_MSG_45), Ignore(AGENT_MSG_46), About<OnTeam>(OnTeam)});
