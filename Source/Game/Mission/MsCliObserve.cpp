#include "Game/Mission/MsCliObserve.h"

#include "Game/Mission/MsCliInternal.h"

u32 MissionCliObserveGetCount() {
    return static_cast<u32>(g_mission->observe.size());
}
const MissionObserve* MissionCliObserveGetByIndex(u32 index) {
    return index < g_mission->observe.size() ? &g_mission->observe[index] : nullptr;
}
const MissionObserve* MissionCliObserveFind(u32 gameKey) {
    for (const MissionObserve& game : g_mission->observe) {
        if (game.gameKey == gameKey) return &game;
    }
    return nullptr;
}
