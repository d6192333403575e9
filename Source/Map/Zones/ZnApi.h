#pragma once
#include "Map/MapTypes.h"
#include "Model/MdlApi.h"

// Ground cover: grass, flowers, bushes, stones and trees that grow by rules in zones of the map. Where each one stands
// is computed from the place alone, and never stored.

constexpr u32 ZONE_LEVEL_COUNT = 5;  // 0: the smallest plants, seen from nearby only

struct ZnPlacement {
    Coord3f position;
    Coord3f forward, up;
    f32 scale = 1;
    f32 collisionRadius = 0;  // 0: one walks through it
    const char16_t* modelName = nullptr;
};

// `flags` are those of the map parameters.
CZones* ZnCreate(const Rect4f& mapRect, u32 flags);
CZones* ZnImport(const Rect4f& mapRect, u32 flags, std::span<const u8> bloatData, const MapNames& names);  // or null
bool ZnBloat(const Rect4f& mapRect, u32 flags, std::span<const u8> stripData, TArray<u8>* out);
void ZnDestroy(CZones* zones);

void ZnSetTerrain(CZones& zones, CTerrain* terrain);
void ZnSetSuspended(CZones& zones, bool active);  // false: nothing hides the view, so what had faded comes back
void ZnSetViewLevel(u32 level);                   // of all zones: 1, or 2 to see farther

void ZnUpdate(CZones& zones, const Coord3f& viewer, const Coord3f& target);
// Appends. Pass 0 is the main one, 1 the water reflection.
void ZnGetRenderModels(CZones& zones, u32 pass, f32 seconds, f32 swaySpeed, u32 frame, ModelList* models);

// What stands on the whole map, from the coarsest level down to `minLevel`.
void ZnGetPlacements(CZones& zones, u32 minLevel, u32 flags, std::vector<ZnPlacement>* placements);
