#include "View/AvMap.h"

#include "Game/Mission/MsCli.h"
#include "Map/MapApi.h"

namespace {
u32 s_mode = MISSION_MAP_NONE;
const MissionRow* s_mission;
}  // namespace

void AvMapLoaded() {
    s_mode = MissionCliGetMap();
    const u32 mapId = MissionCliGetMapId();
    static const MissionRow s_none;
    s_mission = mapId < MISSIONS ? &ConstMissionGetData(mapId) : &s_none;
}

void AvMapUnload() {
    s_mode = MISSION_MAP_NONE;
    s_mission = nullptr;
}

u32 AvMapGetMode() {
    return s_mode;
}

u32 AvMapGetMapFlags() {
    ASSERT(s_mission);
    return s_mission->flags;
}

u32 AvMapGetMapType() {
    ASSERT(s_mission);
    return s_mission->category;
}

Coord3f AvMapGroundPoint(Coord2f point, u32 plane) {
    return {point.x, point.y, MapGetAltitude({point.x, point.y, plane}, 1)};
}
