#include "Map/Environment/MapWater.h"
#include "Map/MapApi.h"
#include "Map/MapInternal.h"
#include "Map/Terrain/TrnApi.h"

// What other rooms ask of a single layer.

// ---- Terrain ----
void MapSetTerrainActive(bool active) {
    TrnSetActive(*MapGet()->terrain, active);
}

void MapSetTerrainBudget(u32 budget) {
    TrnSetBudget(*MapGet()->terrain, budget);
}

void MapToggleTerrainDebugView() {
    TrnToggleDebugView(*MapGet()->terrain);
}

HGrTexture MapGetTerrainLightMap(Coord2u tile) {
    return TrnTexGetChunkLightMap(*MapGet()->terrain, tile);
}

std::span<const u16> MapGetTerrainTileColors() {
    return TrnTexGetTileColors(*MapGet()->terrain);
}

std::span<const u32> MapGetTerrainTileTable() {
    return TrnMapGetTileTable(*MapGet()->terrain);
}

TMapIter<f32> MapGetTerrainHeights(const MapCellRect& vertexRect) {
    return TrnMapHeightIter(*MapGet()->terrain, vertexRect);
}

TMapIter<u8> MapGetTerrainTiles(const MapCellRect& vertexRect) {
    return TrnMapTileIter(*MapGet()->terrain, vertexRect);
}

MapCellRect MapGetTerrainVertexRect() {
    return TrnGetVertexRect(*MapGet()->terrain);
}

bool MapQueryTerrainVertexRect(const Rect4f& rect, u32 alignment, MapCellRect* vertexRect, Coord2u* center,
                               Coord2u* size) {
    ASSERT(vertexRect);
    return TrnQueryVertexRect(*MapGet()->terrain, rect, alignment, vertexRect, center, size);
}

// ---- Air and water ----
void MapEnvFade(u32 fromTag, u32 toTag, f32 seconds) {
    EnvFade(*MapGet()->environment, fromTag, toTag, seconds);
}

EnvLightGroup MapEnvGetLight(u32 type) {
    ASSERT(type < 2);
    const CEnvironment& environment = *MapGet()->environment;
    return type ? EnvGetDefaultLight(environment) : EnvGetLight(environment);
}

HGrLightZone MapEnvSelectLightZone(u32 zone) {
    return EnvGetLightZone(*MapGet()->environment, zone);
}

u32 MapEnvGetWaterKind() {
    return EnvGetWaterKind(*MapGet()->environment);
}

f32 MapGetWaterHeight() {
    return MapWaterGetLevel(*MapGet()->water);
}

void MapFireworksBegin(const char16_t* const (&textures)[4], const char16_t* skyTexture, const char16_t* sound,
                       u32 palette) {
    EnvFireworksBegin(*MapGet()->environment, textures, skyTexture, sound, palette);
}

void MapFireworksEnd() {
    EnvFireworksEnd(*MapGet()->environment);
}
