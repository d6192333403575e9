#pragma once
#include "Net/Msg/MsgField.h"

// What the client and a game server say of their connection. The messages of the game stand in the headers of its
// modules.

struct GamePing {  // of the client, once a second; the server sends it back
    static constexpr MsgField FIELDS[] = {252, MSG_U32};
    u32 id = FIELDS[0];
    u32 timeMs;
};
struct GamePong {
    static constexpr MsgField FIELDS[] = {1, MSG_U32};
    u32 id = FIELDS[0];
    u32 timeMs;
};
struct GameServerLoad {  // of the context that runs the player's map
    static constexpr MsgField FIELDS[] = {2, MSG_F32, MSG_F32};
    u32 id = FIELDS[0];
    f32 processorShare;
    f32 ticksPerSecond;
};
struct GameEnd {  // the server is about to close the connection
    static constexpr MsgField FIELDS[] = {3, MSG_U32};
    u32 id = FIELDS[0];
    u32 reason;  // 0: the game is over
};
