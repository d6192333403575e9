/*
 * Provides the tests with terrain that has taken the same way as real data: stored, expanded, then
 * imported into a Land that frees itself. MakeHills supplies smooth ground, and GetLandRect the
 * rectangle that both loading steps have to agree on.
 */
#pragma once
#include <memory>

#include "Map/Terrain/TrnInternal.h"
#include "Pack/Map/StoredTerrain.h"

// Land to test with, by way of its stored form.

struct TerrainFree {
    void operator()(CTerrain* terrain) const { TrnFree(terrain); }
};
using Land = std::unique_ptr<CTerrain, TerrainFree>;

// A tile is 96 units wide, so half the land is 48 units per tile: 128 tiles reach from -6144 to
// 6144.
inline Rect4f GetLandRect(Coord2u dims) {  // around the origin
    const Coord2f half = {48.0f * static_cast<f32>(dims.x), 48.0f * static_cast<f32>(dims.y)};
    return {-half.x, -half.y, half.x, half.y};
}

inline TArray<u8> ExpandLand(const StoredChunk& stored, const Rect4f& rect) {
    CMsProgress progress;
    TArray<u8> data;
    // Drops whatever was written before a failure, so that empty data is the sign of it.
    if (!TrnBloat(rect, stored.data, progress, &data)) data.Truncate(0);
    return data;
}

// If the expansion fails, the import gets empty data, refuses it and the Land is null; callers
// check for that.
inline Land LoadLand(const StoredTerrain& stored, u32 flags = 0) {
    const StoredChunk chunk = stored.Write();
    const Rect4f rect = GetLandRect(stored.dims);
    CMsProgress progress;
    return Land(TrnCreateFromData(rect, flags, ExpandLand(chunk, rect).Span(), chunk.names, progress));
}

// Hills of up to 300 units on either side of z = -400.
inline f32 GetHillZ(f32 x, f32 y) {
    return -400 + 200 * std::sin(x / 700) * std::cos(y / 900) + 100 * std::sin((x + 2 * y) / 1700);
}
inline StoredTerrain MakeHills(Coord2u dims = {128, 128}) {
    StoredTerrain stored(dims);
    const Rect4f rect = GetLandRect(dims);
    // Column 0 is at rect.left and row 0 at rect.top, and y falls by 96 with each further row.
    stored.SetHeights([&](u32 x, u32 y) {
        return GetHillZ(rect.left + 96 * static_cast<f32>(x), rect.top - 96 * static_cast<f32>(y));
    });
    return stored;
}
