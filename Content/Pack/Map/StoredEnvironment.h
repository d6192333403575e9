#pragma once
#include "Map/Environment/EnvInternal.h"
#include "Map/Environment/ShrInternal.h"
#include "Pack/Map/StoredMap.h"

// The air, the water and the shores of a map as they are made, and their stored forms. Most numbers are stored as
// bytes: those from 0 to 1 in steps of 1/256, angles in 256ths of a turn.

struct StoredRegion {
    u32 groups = 0;  // EEnvGroup: those of the settings that it brings
    EnvSettings settings;
    Coord2f center;
    f32 inner = 0, outer = 0;      // radii; of a polygon, `inner` is the width of its edge
    std::vector<Coord2f> polygon;  // in place of the circle
};

struct StoredTag {
    u16 id;
    i32 region;  // -1: the default
    bool isOff = false;
};

struct StoredEnvironment {
    EnvSettings base;
    std::vector<StoredRegion> regions;
    std::vector<StoredTag> tags;

    StoredChunk Write(bool hasHazeOffset = true) const;
};

StoredChunk StoreShore(std::span<const ShrChain> chains);
// `noise`: 32 pictures for cards without programs, or none.
StoredChunk StoreWater(bool isReflectionHigh, const MapNames& noise = {});
