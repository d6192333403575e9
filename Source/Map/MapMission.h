#pragma once
#include <span>
#include <vector>

#include "Map/MapTypes.h"

// Where one starts on a map, and the camera that shows it before there is a character.

constexpr u32 MAP_MISSION_START_TYPES = 3;

struct MapStartPoint {
    f32 x = 0, y = 0;
    f32 angle = 0;  // radians
    u32 value = 0;
};

struct MapMission {
    std::vector<MapStartPoint> starts[MAP_MISSION_START_TYPES];
    Coord3f cameraPosition, cameraDirection;
};

void MapMissionDefault(MapMission& mission);
bool MapMissionLoad(MapMission& mission, std::span<const u8> data);
const MapStartPoint* MapMissionGetStartPoint(const MapMission& mission, u32 type, u32 index);  // null: no such index
u32 MapMissionGetStartPointCount(const MapMission& mission, u32 type);
