#pragma once
#include "Pack/Map/StoredMap.h"

// The map of the valley. Each function makes the chunk of one layer, as a job of its own; they may store textures and
// models, too (PackStore). Those that hold more than a few numbers have a file of their own.

constexpr Rect4f VALLEY_RECT = {0, 0, 12288, 12288};
constexpr u32 VALLEY_FLAGS = 0x03000000;

StoredChunk PackValleyTerrain();
StoredChunk PackValleyZones();
StoredChunk PackValleyProps();
StoredChunk PackValleyWater();
StoredChunk PackValleyShore();
StoredChunk PackValleyEnvironment();
StoredChunk PackValleyPath();
StoredChunk PackValleySight();
