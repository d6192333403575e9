#pragma once
#include "Graphics/PostProc/PostProcInternal.h"
#include "Interface/InGame.h"
#include "Realm/Game/Fight.h"

// Anna falls, and lies there until FightRaise.
inline void Fall() {
    Agent& own = *GetRealmPlayer().agent;
    FightHurt(own, own, 10'000, 0);
    own.diedAt = own.zone->now + 10'000;
}

inline bool SeesGrey() {
    PostProcUpdate(20);
    return PostProcGetState().tint.y < 0.5f;
}
