/*
 * Fills a map's start points and first camera, from a chunk or with defaults, and answers
 * questions about the starts. They are kept in one list per type, and a type out of range is
 * asserted against, while an index out of range gives null.
 */
#include "Map/MapMission.h"

#include "Base/ByteReader.h"
#include "Base/Math.h"
#include "Map/MapFile.h"
#include "Map/MapInternal.h"

// Each type gets one start at the origin, so index 0 exists even without a chunk.
void MapMissionDefault(MapMission& mission) {
    for (std::vector<MapStartPoint>& starts : mission.starts)
        starts.emplace_back();
    mission.cameraPosition = {0, 0, -7000};
    mission.cameraDirection = {0, 1, 0};
}

// Appends to the lists, so they should be empty on entry. Lists may be missing from the data and
// it still answers true, so callers must expect a type without starts.
bool MapMissionLoad(MapMission& mission, std::span<const u8> data) {
    CByteReader reader(data);
    if (reader.Read<u32>() != MAP_MISSION_MAGIC || reader.Read<u8>() != MAP_MISSION_VERSION) return false;
    mission.cameraPosition = reader.Read<Coord3f>();
    mission.cameraDirection = reader.Read<Coord3f>();
    if (!reader.IsOk()) return false;

    // A list that was cut off is left out; the map stays usable.
    for (u32 type = 0; type < MAP_MISSION_START_TYPES; ++type) {
        if (reader.Left() < 2) break;
        const u32 count = reader.Read<u16>();
        std::vector<MapStartPoint>& starts = mission.starts[type];
        // Types 0 and 1 are stored with an angle and a value; type 2 has only a position, and
        // keeps 0 for both.
        if (type < 2) {
            if (reader.Left() < count * sizeof(MapFileStart)) continue;
            for (u32 i = 0; i < count; ++i) {
                // A stored angle of 127 becomes pi, half a turn; 64 becomes about 1.58.
                const auto start = reader.Read<MapFileStart>();
                starts.push_back({static_cast<f32>(start.x), static_cast<f32>(start.y),
                                  static_cast<f32>(start.angle) * MATH_PI / 127, start.value});
            }
        } else {
            if (reader.Left() < count * sizeof(Coord2f)) continue;
            for (u32 i = 0; i < count; ++i) {
                const Coord2f at = reader.Read<Coord2f>();
                starts.push_back({at.x, at.y});
            }
        }
    }
    return true;
}

// The pointer leads into the vector, so it holds only until that list changes.
const MapStartPoint* MapMissionGetStartPoint(const MapMission& mission, u32 type, u32 index) {
    ASSERT(type < MAP_MISSION_START_TYPES);
    return index < mission.starts[type].size() ? &mission.starts[type][index] : nullptr;
}

u32 MapMissionGetStartPointCount(const MapMission& mission, u32 type) {
    ASSERT(type < MAP_MISSION_START_TYPES);
    return static_cast<u32>(mission.starts[type].size());
}

const MapChunkKind g_mapMissionChunk = {
    .name = "Mission",
    .create = [](CMap& map, Size2f) { MapMissionDefault(map.mission); },
    .load = [](CMap& map, const MapChunkSource& source) { return MapMissionLoad(map.mission, source.data); },
};
