#pragma once
#include "Base/Array.h"
#include "Game/Agent/AgApi.h"

// The agents as they lie in memory. Two arrays run side by side, in any order: what the advance of each tick touches,
// and everything else.

struct AgentBody {
    Coord2f point;
    Coord2f velocity;
    f32 secondsLeft;  // to CAgent::legEnd; infinite while it stands
    u32 plane;
    Coord2f direction;
};
static_assert(sizeof(AgentBody) == 32);

// What the server last reported.
struct AgentReport {
    AgentPoint goal;                    // or place
    EAgentMove kind = AGENT_MOVE_NONE;  // AGENT_MOVE_NONE: it stands
    Coord2f direction = {};             // where it looks; (0, 0): wherever it walks
};

struct CAgent {
    u32 agentId = 0;
    u32 definition = 0;
    void* record = nullptr;  // of the owner
    u32 teamToken = 0;
    bool isDestroying = false;
    f32 speed = 0;
    f32 speedFactor = 1;
    EAgentMove kind = AGENT_MOVE_NONE;
    EAgentMove nextKind = AGENT_MOVE_NONE;  // of the next goal
    AgentReport report = {};

    AgentPoint goal = {};
    u32 goalAgent = 0;
    Coord2f goalAgentPoint = {};  // where that one was when the way was made
    Coord2f legEnd = {};          // where it is exactly then, whatever many small steps add up to
    u32 corner = 0, cornerCount = 0;
    AgentPoint corners[AGENT_MAX_CORNERS] = {};
};

// The character that the player steers (AgOwn.cpp).
enum EAgentOwnState : u8 { AGENT_OWN_LED, AGENT_OWN_AHEAD, AGENT_OWN_ANSWERED };
struct AgentOwn {
    u32 agentId = 0;
    EAgentOwnState state = AGENT_OWN_LED;
    u32 untilMs = 0;       // until then the answer is on its way
    AgentPoint goal = {};  // of the last move, or where it stopped
    EAgentMove kind = AGENT_MOVE_NONE;
    bool isSteered = false;
};

struct AgentContext {
    TArray<AgentBody> bodies;
    TArray<CAgent> agents;
    TArray<u16> places;  // by agent id, 1 + index into both; 0 none
    Rect4f mapRect;
    Rect4f bounds;  // empty: no map is loaded
    u32 timeMs = 0;
    bool isDebug = false;

    AgentOwn own;
};
AgentContext& AgentGetContext();

constexpr u32 AGENT_NO_PLACE = 0xFFFFFFFF;
u32 AgentFind(const AgentContext& context, u32 agentId);  // index, or AGENT_NO_PLACE
void AgentWalkTo(AgentContext& context, u32 index, const AgentPoint& goal, u32 goalAgent, EAgentMove kind);
void AgentWalkOn(AgentContext& context, u32 index);  // towards the next corner that isn't reached yet
void AgentStand(AgentContext& context, u32 index);
AgentPoint AgentPointOf(const AgentBody& body);

const AgentOwner* AgentFindOwner(u32 definition);  // null: nobody knows such agents
void AgentDestroy(u32 agentId);                    // one that exists

void AgOwnUpdate(AgentContext& context);  // in each tick
bool AgOwnIsAhead(const AgentContext& context, u32 agentId);
bool AgOwnNoteAnswer(AgentContext& context, u32 agentId);  // true: it is ahead, and goes on
void AgOwnNoteTaken(AgentContext& context, u32 agentId);   // the last move: the server's earlier words are past
// It has run on while the server's word was on its way, and needn't turn round for that.
bool AgOwnHasPassed(const AgentContext& context, u32 index, const AgentPoint& goal);
