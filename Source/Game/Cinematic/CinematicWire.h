#pragma once
#include "Net/Msg/MsgField.h"

// Scripted sequences. The server says which one begins; skipping is decided by the votes of the players.

struct CinematicMsgStart {
    static constexpr MsgField FIELDS[] = {384, MSG_U32, MSG_U8};
    u32 id = FIELDS[0];
    u32 scriptId;
    u32 flag;  // 0: begins with a black screen
};

struct CinematicMsgVotes {
    static constexpr MsgField FIELDS[] = {385, MSG_U8, MSG_U8};
    u32 id = FIELDS[0];
    u32 votes;
    u32 total;
};

struct CinematicMsgEnd {  // also when enough players want that
    static constexpr MsgField FIELDS[] = {386};
    u32 id = FIELDS[0];
};

struct CinematicCmdSkip {
    static constexpr MsgField FIELDS[] = {99};
    u32 id = FIELDS[0];
};
