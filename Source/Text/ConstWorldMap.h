#pragma once
#include "Text/ConstFile.h"
#include "Text/ConstMission.h"

// The files of the world map's pictures. Each of its three layers is a grid over the whole world, with the columns and
// rows of the world's row; a cell outside of the grid is a broken contract.

enum EWorldMapLayer : u32 {
    WORLD_MAP_CHUNKS,     // one texel for each map unit
    WORLD_MAP_PARCHMENT,  // what is known of a land before it is explored
    WORLD_MAP_SATELLITE,  // the chunks from far away
    WORLD_MAP_LAYERS,
};
constexpr u32 WORLD_OF_THE_VALLEY = 1, WORLD_OF_THE_SHORE = 2;  // the only ones with pictures

constexpr u32 FILE_TARGET_RING = FILE_PICTURES + 99;  // behind those of the layers

Coord2u ConstWorldMapGetGrid(u32 world, EWorldMapLayer layer);
u32 ConstWorldMapGetFileId(u32 world, EWorldMapLayer layer, Coord2u cell);  // 0 none

// File names, or null.
const char16_t* ConstWorldMapGetChunkFile(u32 world, Coord2u chunk);
const char16_t* ConstWorldMapGetParchmentFile(u32 world, Coord2u tile);
const char16_t* ConstWorldMapGetSatelliteFile(u32 world, Coord2u tile);
