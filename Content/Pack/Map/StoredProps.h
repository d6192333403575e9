#pragma once
#include <span>

#include "Pack/Map/StoredMap.h"

// The props of a map as they travel.
//
//   const StoredProp house = {.model = name, .position = {x, y, z}, .angles = {0, 0, 64}};
//   map.Set(MAP_CHUNK_PROPS, StoreMapProps({&house, 1}));

struct StoredProp {
    std::u16string model;
    Coord3f position;
    u8 angles[3] = {};                  // in 256ths of a turn; the last one turns to the right, seen from above
    f32 scale = 1;                      // 0.01 to 1.99
    u8 flags = 0;                       // EPropFlag
    std::vector<Coord2i> outline = {};  // around the position
    u16 planeKey = 0;                   // 0: nobody walks on it
    std::u16string texture = {};        // of its own; none: the file's
};
StoredChunk StoreMapProps(std::span<const StoredProp> props);
