#pragma once
#include <span>

#include "Map/MapIter.h"
#include "Model/MdlApi.h"

// Which blocks of the ground, 192 units wide, and of what stands on them, can be seen from the camera over the hills,
// and on which of them water shows. The grid covers 25 x 25 chunks with the camera in the middle one, and outlives
// maps.

constexpr u32 MAP_VIS_TYPES = 2;
constexpr u32 MAP_VIS_BLOCKS = 0;  // visible
constexpr u32 MAP_VIS_WATER = 1;   // visible along a line that has passed below the water's height
constexpr u32 MAP_VIS_MIP_LEVELS = 5;

// How high things stand above the ground, as stored in the map: one sees a tower behind a hill.
constexpr u32 MAP_VIS_DATA_MAGIC = 0x44534956;  // "VISD"
constexpr u32 MAP_VIS_DATA_VERSION = 0;
struct CMapVisData {
    Coord2u chunks;
    TArray<u8> heights;
};
CMapVisData* MapVisDataLoad(const Rect4f& mapRect, std::span<const u8> data);  // null: damaged
void MapVisDataDestroy(CMapVisData* data);                                     // may be null

struct MapVisLand {
    Rect4f rect;
    const TMapGrid<f32>* heights;
    const CMapVisData* visData;  // may be null
};

// The chunk in the grid's top left corner, from which the rest is counted.
Coord2i MapVisFindOrigin(const Rect4f& mapRect, const Coord3f& eye);

void MapVisReset();  // before a new map
// Answers whether the ground in view is another than before.
bool MapVisUpdate(const MapVisLand& land, const Coord3f& eye, f32 waterHeight, bool* isWaterVisible);
void MapVisFillAll();  // everything is visible until the next update

// ---- To look at ----
constexpr u32 MAP_VIS_SIDE = 400;  // of the grid, in blocks
struct MapVisBlock {
    Coord2f corner;   // left and top
    f32 top, bottom;  // infinite at the border
    bool isVisible;
};
MapVisBlock MapVisGetBlock(u32 x, u32 y);
Coord2u MapVisGetCameraBlock();

void MapVisDebugDraw();                      // after an update; boxes for the blocks nearby, and a picture of all
void MapVisDebugCollect(ModelList* models);  // the boxes
void MapVisDebugCollectPicture(ModelList* models);  // stays in a corner of the screen
void MapVisDebugFree();
