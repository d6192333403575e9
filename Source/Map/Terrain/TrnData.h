#pragma once
#include "Map/Terrain/TrnInternal.h"

// The terrain in map files. It travels with packed heights and without what can be computed; the client expands it
// once.

constexpr u32 TRN_DATA_MAGIC = 0x87821134, TRN_DATA_VERSION = 17;
enum ETrnData : u32 {  // tags of the chunks, in this order but for the third
    TRN_DATA_HEADER = 0,
    TRN_DATA_HEIGHTS = 1,
    TRN_DATA_TILES = 2,
    TRN_DATA_TILE_TYPES = 4,
    TRN_DATA_TILE_IDS = 5,
    TRN_DATA_VARIATIONS = 3,
    TRN_DATA_INTENSITY = 9,
    TRN_DATA_SHADOWS = 7,
    TRN_DATA_SHINY = 3,  // optional, at the end
};
constexpr u32 TRN_SHINY_BYTES = 17;

CTerrain* TrnImport(const Rect4f& mapRect, u32 flags, std::span<const u8> data, const MapNames& names,
                    CMsProgress& progress);  // null: damaged
