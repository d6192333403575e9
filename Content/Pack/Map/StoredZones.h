#pragma once
#include "Pack/Map/StoredMap.h"

// What grows on a map, as it travels.
//
//   const StoredGrowth grass = {.size = 8, .density = 1, .plants = {{.file = tuft}}};
//   map.Set(MAP_CHUNK_ZONES, StoreMapZones({{grass}}, {{.def = 1, .corners = {...}}}));

struct StoredPlant {
    std::u16string file;
    f32 share = 1;               // of those beside it
    u32 flags = 0;               // EZnPlace
    Coord2u picture = {64, 64};  // of the smallest plants
};
struct StoredGrowth {
    f32 size;         // radius; below 9.6 the plants are sprites
    f32 spacing = 0;  // smaller plants keep away so far
    f32 density = 1;
    f32 variation = 0;  // of the scale, up to 0.5
    u8 pattern = 0;     // 0 even, 1 patches, 2 and 3 clumps, 4 in rows
    u32 distanceClass = 1;
    std::vector<StoredPlant> plants;
};
struct StoredZone {
    u32 def = 0;  // counted from 1
    u8 seed = 0;
    f32 altitude = 0;              // z that the plants stand above
    std::vector<Coord2f> corners;  // clockwise, seen from above
};
StoredChunk StoreMapZones(const std::vector<std::vector<StoredGrowth>>& defs, const std::vector<StoredZone>& zones);
