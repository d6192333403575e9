#pragma once
#include "Map/MapTypes.h"
#include "Map/MsProgress.h"

// What blocks the line of sight: simplified shapes of props and trees.

CSight* StCreate(const MapGuid& guid, const Rect4f& mapRect);
CSight* StLoad(const MapGuid& guid, const Rect4f& mapRect, std::span<const u8> bloatData);  // null: damaged
bool StBloat(const MapParams& params, std::span<const u8> stripData, CProps& props, CZones* zones,
             CMsProgress& progress, TArray<u8>* out);
void StDestroy(CSight* sight);

// True when something stands between the two; the nearest one at `fraction` of the way. The caller starts it at 1.
bool StQueryLine(CSight& sight, const Coord3f& from, const Coord3f& to, u32 flags, f32* fraction, f32 radius = 0);
void StSetPlacementState(CSight& sight, u32 key, u32 value);
