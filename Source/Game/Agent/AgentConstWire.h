#pragma once
#include "Base/Types.h"

// Numbers about agents on which the client and the game server agree.

constexpr u32 AGENT_ID_MAX = 65534;

enum EAgentDef : u32 {
    QZ_AGENTDEF_CHAR = 1,
    QZ_AGENTDEF_GADGET = 2,
    QZ_AGENTDEF_ITEM = 3,  // on the ground
    QZ_AGENTDEFS = 4,
};

enum EAgentMove : u32 {  // how an agent moves, seen from where its body looks
    AGENT_MOVE_NONE = 0,
    AGENT_MOVE_FORWARD = 1,  // looks where it goes; all others keep looking where they did
    AGENT_MOVE_FORWARD_LEFT = 2,
    AGENT_MOVE_FORWARD_RIGHT = 3,
    AGENT_MOVE_BACKWARD = 4,
    AGENT_MOVE_BACKWARD_LEFT = 5,
    AGENT_MOVE_BACKWARD_RIGHT = 6,
    AGENT_MOVE_LEFT = 7,
    AGENT_MOVE_RIGHT = 8,
    AGENT_MOVES = 9,
};
