#pragma once
#include <span>

#include "Map/MapTypes.h"

// The bounds of the map, and the key of what was computed for it.

void MapParamsDefault(MapParams& params, Size2f dims);  // whole chunks
// The key is stored scrambled with the name by which the map is opened.
bool MapParamsLoad(MapParams& params, const char16_t* fileName, std::span<const u8> data);
u32 MapParamsGetNameKey(const char16_t* fileName);
void MapParamsApplyLighting(const MapParams& params);
