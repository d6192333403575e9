#pragma once
#include <limits>

#include "Base/Coord.h"
#include "Game/Agent/AgentConstWire.h"

// The agents of the current map: everything that stands or moves in it and that a server knows by a number, that is
// characters, gadgets and items on the ground. The server reports where each of them is and where it goes; from this
// the client works out where it is now. What an agent looks like and means is the business of its owner.
//
// Agent ids run from 1 to 65534. Angles and directions are those of the map: x to the east, y to the north. Only the
// thread of the client's event context calls.

struct AgentPoint {
    f32 x = 0, y = 0;
    u32 plane = 0;  // 0 the ground, else a walkable surface of a prop
    bool operator==(const AgentPoint&) const = default;
};

// Where a flag or a marker stands; at first nowhere.
struct MarkerPoint {
    f32 x = std::numeric_limits<f32>::infinity();
    f32 y = std::numeric_limits<f32>::infinity();
    u32 plane = 0;
    u32 word = 0;
    bool IsPlaced() const { return x <= std::numeric_limits<f32>::max(); }
    bool operator==(const MarkerPoint&) const = default;
};

// ---- Life ----
void AgentAdvance(u32 elapsedMs);              // once a tick, before the tick's messages
void AgWorldSetBounds(const Rect4f& mapRect);  // a map is loaded; without one there are no agents
void AgentResetAll(bool discard);              // all are gone; discard: so is what their owners know of the map
void AgentShutdown(bool discard);              // at the end of the program
u32 AgentGetTime();                            // the clock of the map, in ms
void AgentToggleDebug();                       // logs how far the reports lie from what was expected

// ---- Queries ----
bool AgentIsInMap(Coord2f point);
bool AgentIsValid(u32 agentId);          // it exists and isn't just being removed; never 0
AgentPoint AgentGetPoint(u32 agentId);   // these four assert that it exists
Coord2f AgentGetPointXY(u32 agentId);    // inside the bounds of the map
Coord2f AgentGetDirection(u32 agentId);  // where its body looks, a unit vector
Coord2f AgentGetVelocity(u32 agentId);   // units a second; (0, 0) as soon as it stands
u32 AgentGetTeamToken(u32 agentId);      // four characters, the first in the lowest byte; 0 for an unknown agent
// False for an unknown agent. `data` is the record of its owner; either may be null.
bool AgentGetDefData(u32 agentId, u32* definition, void** data);

// ---- Prediction ----
// The character that the player steers moves before the server answers. No goal: it stops, and looks into the
// direction. The server's answers to such moves are then only compared with where it went. Whoever steers it himself
// isn't led elsewhere by them, only stopped.
void AgentTurn(u32 agentId, Coord2f direction);  // its body looks there
void AgentSetOwnMove(u32 agentId, const AgentPoint* goal, EAgentMove kind, Coord2f direction, bool isSteered = false);
void AgentYieldOwnMove(u32 agentId);  // from now on the server leads it: its words hold at once
void AgentBreakOwnMove(u32 agentId);  // it can't go on, and stands where the server has stopped it
bool AgentIsFollowing(u32 agentId);   // the server leads it to another agent

// ---- Owners ----
enum EAgentChange : u32 {
    AGENT_CHANGE_GOAL,   // the server sends it to a place or to another agent
    AGENT_CHANGE_PLACE,  // the server has put it elsewhere, and there it stands
    AGENT_CHANGE_LOOK,   // the server has turned it, unless it moves ahead
    AGENT_CHANGE_TOKEN,  // it belongs to another team
};
struct AgentOwner {
    // The agent answers all queries. The data word is a class, a gadget kind or an item; the answer is what
    // AgentGetDefData hands out.
    void* (*created)(u32 agentId, u32 data);
    void (*destroyed)(u32 agentId, void* record);  // it isn't valid any more, but still answers
    void (*changed)(u32 agentId, EAgentChange change);
    void (*reset)();                            // all agents are gone, and the next map may be another character's
    void (*advanced)(u32 elapsedMs) = nullptr;  // once a tick, when all have moved
};
// Only from static initialisers.
struct CAgentOwner {
    CAgentOwner(EAgentDef definition, const AgentOwner& owner);
};

// ---- Ways ----
// Whoever loads a map tells how to walk in it: the corners of the way, the last one the goal or as near to it as one
// gets. Without these agents walk straight.
struct AgentWays {
    u32 (*toGoal)(const AgentPoint& start, const AgentPoint& goal, u32 maxCorners, AgentPoint* corners) = nullptr;
    u32 (*alongDirection)(const AgentPoint& start, Coord2f way, u32 maxCorners, AgentPoint* corners) = nullptr;
};
extern AgentWays g_agentWays;
void AgentUseMapWays();  // those of whichever map is loaded
constexpr u32 AGENT_MAX_CORNERS = 20;
u32 AgentFindWay(const AgentPoint& start, const AgentPoint& goal, AgentPoint (&corners)[AGENT_MAX_CORNERS]);
u32 AgentFindWayAlong(const AgentPoint& start, Coord2f way, AgentPoint (&corners)[AGENT_MAX_CORNERS]);
