#pragma once
#include <span>

#include "Base/Array.h"
#include "Map/MapTypes.h"

// What blocks the line of sight: simplified shapes of props and trees.

CSight* StCreate(const MapGuid& guid, const Rect4f& mapRect);
CSight* StLoad(const MapGuid& guid, const Rect4f& mapRect, std::span<const u8> bloatData);  // null: damaged
// Props and zones may be null.
bool StBloat(const MapParams& params, std::span<const u8> stripData, CProps* props, CZones* zones, TArray<u8>* out);
void StDestroy(CSight* sight);

// True when something stands between the two; the nearest one at `fraction` of the way. 1 when nothing does.
bool StQueryLine(CSight& sight, const Coord3f& from, const Coord3f& to, u32 flags, f32* fraction, f32 radius = 0);
void StSetPlacementState(CSight& sight, u32 key, u32 value);
