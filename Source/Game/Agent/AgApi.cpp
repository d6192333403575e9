/*
 * Keeps the one context of all agents and answers questions by agent id. An id leads through
 * `places` to one index that is good for both `bodies` and `agents`, and removal has to keep the
 * three in step. Owners stand in a table of their own, by definition, and are called back when an
 * agent goes or the map is given up. An index holds only until the next removal.
 */
#include <algorithm>
#include <cmath>

#include "Base/PropState.h"
#include "Game/Agent/AgInternal.h"

static const TPropState<PROP_AGENT, AgentContext> s_context;

AgentContext& AgentGetContext() {
    return *s_context;
}

// `places` holds index + 1, so an empty entry, 0 - 1u, wraps to 0xFFFFFFFF, which is
// AGENT_NO_PLACE; an entry of 5 gives index 4.
u32 AgentFind(const AgentContext& context, u32 agentId) {
    return agentId < context.places.Count() ? context.places[agentId] - 1u : AGENT_NO_PLACE;
}

AgentPoint AgentPointOf(const AgentBody& body) {
    return {body.point.x, body.point.y, body.plane};
}

// ---- Owners ----

static AgentOwner* GetOwners() {
    // Made at the first call, so that static initialisers of other files can register in whatever
    // order they run.
    static AgentOwner s_owners[QZ_AGENTDEFS];
    return s_owners;
}

CAgentOwner::CAgentOwner(EAgentDef definition, const AgentOwner& owner) {
    ASSERT(definition < QZ_AGENTDEFS && !GetOwners()[definition].created);
    GetOwners()[definition] = owner;
}

const AgentOwner* AgentFindOwner(u32 definition) {
    return definition < QZ_AGENTDEFS && GetOwners()[definition].created ? &GetOwners()[definition] : nullptr;
}

// ---- Life ----

void AgWorldSetBounds(const Rect4f& mapRect) {
    constexpr f32 MARGIN = 1024, GRID = 2048;
    AgentGetContext().mapRect = mapRect;
    // Widened by the margin, then outwards to the grid: a map from 0 to 10000 gets -2048 (-1024 /
    // 2048 is -0.5, floor -1) to 12288 (11024 / 2048 is about 5.4, ceil 6).
    AgentGetContext().bounds = {
        std::floor((mapRect.left - MARGIN) / GRID) * GRID, std::floor((mapRect.bottom - MARGIN) / GRID) * GRID,
        std::ceil((mapRect.right + MARGIN) / GRID) * GRID, std::ceil((mapRect.top + MARGIN) / GRID) * GRID};
}

void AgentDestroy(u32 agentId) {
    AgentContext& context = AgentGetContext();
    CAgent& agent = context.agents[AgentFind(context, agentId)];
    // If the owner's callback asks for the same removal again, that call ends here.
    if (agent.isDestroying) return;
    agent.isDestroying = true;
    AgentFindOwner(agent.definition)->destroyed(agentId, agent.record);

    // Sought again, as the callback may have removed others and so moved this one.
    const u32 index = AgentFind(context, agentId);
    context.places[agentId] = 0;
    context.agents.DeleteUnordered(index);
    context.bodies.DeleteUnordered(index);
    // The last agent has filled the gap: of 5 with index 1 removed, the one from index 4 now lies
    // at 1, and its place becomes 2. If the last one itself went, nothing has moved.
    if (index < context.agents.Count()) context.places[context.agents[index].agentId] = static_cast<u16>(index + 1);
}

void AgentResetAll(bool discard) {
    AgentContext& context = AgentGetContext();
    while (context.agents.Count())
        AgentDestroy(context.agents.Top()->agentId);
    context.places.Clear();
    context.own = {};
    if (!discard) return;
    // With empty bounds OnCreate refuses new agents until AgWorldSetBounds is called again.
    context.mapRect = context.bounds = {};
    for (u32 definition = 0; definition < QZ_AGENTDEFS; ++definition) {
        if (const AgentOwner* owner = AgentFindOwner(definition)) owner->reset();
    }
}

void AgentShutdown(bool discard) {
    AgentResetAll(discard);
}

u32 AgentGetTime() {
    return AgentGetContext().timeMs;
}

void AgentToggleDebug() {
    AgentContext& context = AgentGetContext();
    context.isDebug = !context.isDebug;
}

// ---- Queries ----

bool AgentIsInMap(Coord2f point) {
    const Rect4f& map = AgentGetContext().mapRect;
    return point.x >= map.left && point.x <= map.right && point.y >= map.bottom && point.y <= map.top;
}

bool AgentIsValid(u32 agentId) {
    const AgentContext& context = AgentGetContext();
    const u32 index = AgentFind(context, agentId);
    return index != AGENT_NO_PLACE && !context.agents[index].isDestroying;
}

static const AgentBody& GetBody(u32 agentId) {
    const AgentContext& context = AgentGetContext();
    // AGENT_NO_PLACE + 1 wraps to 0, which the assertion catches.
    const u32 ptr = AgentFind(context, agentId) + 1;
    ASSERT(ptr);
    return context.bodies[ptr - 1];
}

AgentPoint AgentGetPoint(u32 agentId) {
    return AgentPointOf(GetBody(agentId));
}

Coord2f AgentGetPointXY(u32 agentId) {
    const Rect4f& bounds = AgentGetContext().bounds;
    const Coord2f point = GetBody(agentId).point;
    return {std::clamp(point.x, bounds.left, bounds.right), std::clamp(point.y, bounds.bottom, bounds.top)};
}

Coord2f AgentGetDirection(u32 agentId) {
    return GetBody(agentId).direction;
}

Coord2f AgentGetVelocity(u32 agentId) {
    return GetBody(agentId).velocity;
}

u32 AgentGetTeamToken(u32 agentId) {
    const AgentContext& context = AgentGetContext();
    const u32 index = AgentFind(context, agentId);
    return index == AGENT_NO_PLACE ? 0 : context.agents[index].teamToken;
}

// Still true while the owner's `destroyed` runs; while `created` runs, the record is still null.
bool AgentGetDefData(u32 agentId, u32* definition, void** data) {
    const AgentContext& context = AgentGetContext();
    const u32 index = AgentFind(context, agentId);
    if (index == AGENT_NO_PLACE) return false;
    if (definition) *definition = context.agents[index].definition;
    if (data) *data = context.agents[index].record;
    return true;
}
