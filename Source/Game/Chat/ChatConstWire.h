#pragma once
#include "Base/Types.h"

// Numbers about chat lines on which the client and the game server agree.

enum ECommType : u32 {
    COMM_ALLIANCE = 0,
    COMM_AGENT = 1,     // speech of agents
    COMM_REMINDER = 2,  // of the program
    COMM_ALL = 3,       // everyone on the map
    COMM_GAME_MASTER = 5,
    COMM_EMOTE = 6,
    COMM_ERROR = 7,  // shown on the screen and never kept
    COMM_GUILD = 9,
    COMM_SYSTEM = 10,
    COMM_PARTY = 11,  // or the other observers
    COMM_TRADE = 12,
    COMM_WHISPER = 14,
    COMM_TYPES = 15,  // also: none
};
