#pragma once
#include "Game/Guild/GuildTabard.h"

// Games that can be watched. The table is as old as the last request; UI_MSG_OBSERVE_TABLE_CHANGED tells of a new one.

struct MissionObserve {
    struct Team {
        u32 colorId;
        u32 hasTabard;
        GuildTabard tabard;
        char16_t name[64];  // coded text
    };
    u32 gameKey;
    u32 mapId;
    u32 minutes;  // since it began
    u32 kind;     // 0 to 9
    u32 event;
    u32 teamCount;  // 1 or 2
    Team teams[2];
};
u32 MissionCliObserveGetCount();
const MissionObserve* MissionCliObserveGetByIndex(u32 index);
const MissionObserve* MissionCliObserveFind(u32 gameKey);
void MissionCliObserveRequestList();
void MissionCliObserveJoin(u32 gameKey);  // one of the table
