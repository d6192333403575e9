#pragma once
#include <functional>

#include "Pack/Map/StoredMap.h"

// The land as it is made, and its stored form.
//
//   StoredTerrain land({128, 128});
//   land.SetHeights([](u32 x, u32 y) { return ...; });
//   land.types = {1, 2};
//   land.ids = {4, 8};
//   land.textures = {grass, rock};
//   map.Set(MAP_CHUNK_TERRAIN, land.Write());

struct StoredTerrain {
    explicit StoredTerrain(Coord2u dims);  // in tiles, multiples of 32

    void SetHeights(const std::function<f32(u32 x, u32 y)>& getZ);  // of each grid point; stored to about a unit

    const Coord2u dims;
    u32 viewRange = 8;                       // chunks, up to 63
    u8 sunElevation = 99;                    // 254 is a right angle
    u16 shadowColor = 0;                     // RGB 5-6-5
    u8 ambient = 70, diffuse = 89;           // halves of a 255th
    std::vector<f32> heights;                // by grid point, row after row
    std::vector<u8> tiles;                   // by grid point: indices of the lists below
    std::vector<u8> types = {0}, ids = {0};  // which lies over which; what one hears when walking
    std::vector<u8> variations;              // by tile: 0 any, or 1 to 3
    // Eight by eight for each tile; true is shadow. Asked for a tile beyond each edge, too.
    std::function<bool(i32 x, i32 y)> isShadowed;
    MapNames textures;  // by index
    // Wet ground mirrors the surroundings: this much of them, up to this height above the water.
    f32 shine = 0, shineHeight = 0;

    StoredChunk Write() const;
};
