#pragma once
#include "Game/Agent/AgentConstWire.h"
#include "Net/Msg/MsgField.h"

// What a game server says about the agents of a map. Each message holds for the time of the last AgentMsgTime. An agent
// that walks goes on by itself until the server says something else about it, so a server need not repeat itself.
// Whoever stops on the way first gets a new goal, the place where he stops, and then AgentMsgStop.

static_assert(MsgFieldEnd(MSG_AGENT) == AGENT_ID_MAX + 1);

struct AgentMsgTime {
    static constexpr MsgField FIELDS[] = {30, MSG_U32};
    u32 id = FIELDS[0];
    u32 ms = 0;  // runs on; the clock of a client never goes back
};

struct AgentMsgCreate {
    static constexpr MsgField FIELDS[] = {32,
                                          MSG_AGENT,
                                          MSG_U32,
                                          MsgBelow(QZ_AGENTDEFS, MSG_U8),
                                          MSG_U8,
                                          MSG_PLACE,
                                          MSG_U16,
                                          MSG_ANGLE,
                                          MsgBelow(AGENT_MOVES, MSG_U8),
                                          MSG_VECTOR,
                                          MSG_F32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_U32,
                                          MSG_F32,
                                          MSG_POINT,
                                          MSG_U16,
                                          MSG_AGENT_OR_0,
                                          MSG_POINT,
                                          MSG_U16};
    u32 id = FIELDS[0];
    u32 agentId = 0;     // 1 to 65534
    u32 data = 0;        // class of a character, kind of a gadget, item
    u32 definition = 0;  // EAgentDef
    u32 reserved0 = 0;
    f32 point[2] = {};
    u32 plane = 0;
    f32 angle = 0;  // where its body looks, in radians from the x axis towards y
    u32 kind = 0;   // EAgentMove
    f32 reserved1[3] = {};
    f32 speed = 0;  // units a second
    u32 teamToken = 0;
    u32 reserved2[6] = {};
    f32 speedFactor = 0;
    f32 goal[2] = {};  // these are read when it walks
    u32 goalPlane = 0;
    u32 goalAgent = 0;   // whom it follows, or 0
    f32 corner[2] = {};  // the next one of its way
    u32 cornerPlane = 0;
};

struct AgentMsgDestroy {
    static constexpr MsgField FIELDS[] = {33, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
};

// Before a goal to which it doesn't walk straight forward, and alone with kind 0 when it turns where it stands. Whoever
// steers it gets one with a kind for each move of his that is taken: what he has heard of it before is past.
struct AgentMsgTurn {
    static constexpr MsgField FIELDS[] = {37, MSG_AGENT, MSG_ANGLE, MsgBelow(AGENT_MOVES, MSG_U8)};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    f32 angle = 0;
    u32 kind = 0;  // EAgentMove
};

struct AgentMsgStop {
    static constexpr MsgField FIELDS[] = {40, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
};

struct AgentMsgGoal {
    static constexpr MsgField FIELDS[] = {41, MSG_AGENT, MSG_PLACE, MSG_U16, MSG_U16};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    f32 point[2] = {};
    u32 plane = 0;
    u32 startPlane = 0;  // on which the walk begins
};

struct AgentMsgFollow {
    static constexpr MsgField FIELDS[] = {42, MSG_AGENT, MSG_PLACE, MSG_U16, MSG_U16, MSG_AGENT_OR_0};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    f32 point[2] = {};  // where it would arrive if the other one stood; it keeps that distance
    u32 plane = 0;
    u32 startPlane = 0;
    u32 goalAgent = 0;
};

struct AgentMsgSpeed {
    static constexpr MsgField FIELDS[] = {43, MSG_U32, MSG_F32, MSG_U8};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    f32 speed = 0;
    u32 reserved = 0;
};

struct AgentMsgPlace {  // it is there from one moment to the next
    static constexpr MsgField FIELDS[] = {44, MSG_AGENT, MSG_PLACE, MSG_U16};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    f32 point[2] = {};
    u32 plane = 0;
};

struct AgentMsgTeam {
    static constexpr MsgField FIELDS[] = {47, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId = 0;
    u32 teamToken = 0;
};

// Numbers that are taken and mean nothing to this client.
constexpr MsgField AGENT_MSG_12[] = {12};  // to the server
constexpr MsgField AGENT_MSG_13[] = {13};
constexpr MsgField AGENT_MSG_31[] = {31, MSG_U32};  // to the client
constexpr MsgField AGENT_MSG_34[] = {34, MSG_U32, MSG_U32};
constexpr MsgField AGENT_MSG_35[] = {35, MSG_U32, MSG_U32};
constexpr MsgField AGENT_MSG_36[] = {36, MSG_U32, MSG_U32};
constexpr MsgField AGENT_MSG_38[] = {38, MSG_U32, MSG_U8};
constexpr MsgField AGENT_MSG_39[] = {39, MSG_U32, MSG_VECTOR};
constexpr MsgField AGENT_MSG_45[] = {45, MSG_U32};
constexpr MsgField AGENT_MSG_46[] = {46, MSG_U32, MSG_U32, MSG_U32};
