#pragma once
#include "Pack/Map/StoredMap.h"
#include "Pack/Valley.h"

// The map files of the lands. Each function makes the chunk of one layer, as a job of its own; they may store textures
// and models, too (PackStore). Those that hold more than a few numbers have a file of their own. PackMap.cpp lists
// which land has which.

constexpr Rect4f VALLEY_RECT = {0, 0, 12288, 12288};
// What gives light: a lamp's flame is 95 units above the ground, a fire's 30.
constexpr Coord2f VALLEY_LAMPS[] = {{7440, 4610}, {6750, 5340}, {5990, 5660}, {5555, 6540}};
constexpr Coord2f VALLEY_FIRE{6420, 5590};

constexpr f32 VALLEY_SUN_RISE = 0.7f;  // of its rays, towards the west
bool ValleyIsShadedByProps(Coord2f at, f32 height);

StoredChunk PackValleyTerrain();
StoredChunk PackValleyZones();
StoredChunk PackValleyProps();
StoredChunk PackValleyWater();
StoredChunk PackValleyShore();
StoredChunk PackValleyEnvironment();
StoredChunk PackValleyPath();
StoredChunk PackValleySounds();
void PackPlaceSounds();  // what the sounds of both lands play

StoredChunk PackShoreTerrain();
StoredChunk PackShoreProps();
StoredChunk PackShoreZones();
StoredChunk PackShoreSounds();
StoredChunk PackShoreEnvironment();
StoredChunk PackShoreOccluders();
StoredChunk PackShoreVisData();
StoredChunk PackShoreMirror();  // what wet sand and steel show of the sky

// Where one can walk and what one can see, both of which the client computes from the land, the props and the plants.
// `starts`: one in each part that can be reached.
StoredChunk PackPath(std::initializer_list<Coord2f> starts);
StoredChunk PackSight();
