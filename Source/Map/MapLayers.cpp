/*
 * Forwards requests to one layer of the loaded map, so that callers need not know CMap. Each
 * function gets the map from MapGet and uses it without a check for null, so a map must be loaded.
 * Props are addressed in two ways: by a plane key, which WithProp turns into an index, or by the
 * index itself, as MapPropFindAt answers it.
 */
#include "Map/Environment/MapWater.h"
#include "Map/MapApi.h"
#include "Map/MapInternal.h"
#include "Map/Sight/StApi.h"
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

// The iterator points into the grid it walks, so it must not outlive the terrain. The rectangle's
// x1 and y1 are exclusive and may be at most the tile count plus one, as there is one more vertex
// than tiles each way.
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
    // 0 asks for the current light, 1 for the default one.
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

// ---- Props ----
namespace {

// Does nothing when no prop is found for the key, and the caller isn't told.
template <class Call>
void WithProp(u32 planeKey, Call call) {
    CProps& props = *MapGet()->props;
    const u32 index = PrFindByPlane(props, planeKey);
    if (index != PROP_NONE) call(props, index);
}

}  // namespace

void MapPropSetTexture(u32 planeKey, u32 blitTexId) {
    WithProp(planeKey, [=](CProps& props, u32 index) { PrRestoreTexture(props, index, blitTexId); });
}

void MapPropPlaySequence(u32 planeKey, u32 sequenceId, u32 flags) {
    WithProp(planeKey, [=](CProps& props, u32 index) { PrPlaySequence(props, index, sequenceId, flags); });
}

void MapPropSetColor(u32 planeKey, const PrColorAdjust& adjust) {
    // Capturing by reference is enough, because WithProp runs the call before it returns.
    WithProp(planeKey, [&](CProps& props, u32 index) { PrSetColorAdjust(props, index, adjust); });
}

void MapPropSetTextureCallback(u32 planeKey, void* user, PrTextureCallback callback) {
    WithProp(planeKey, [=](CProps& props, u32 index) { PrSetTextureCallback(props, index, user, callback); });
}

void MapPropCycleVisMode() {
    PrCycleVisMode(*MapGet()->props);
}

const char16_t* MapPropGetModelName(u32 index) {
    return PrGetModelName(*MapGet()->props, index);
}

// `distance` goes in as the reach of the ray and is handed on from prop to prop, so what one hit
// stores there is the limit for the next. `index` is that of the last prop accepted, and stays
// untouched when the answer is false.
bool MapPropFindAt(const Coord3f& start, const Coord3f& direction, f32* distance, u32* index) {
    CProps& props = *MapGet()->props;
    bool isHit = false;
    for (u32 i = 0; i < PrGetCount(props); ++i) {
        // The bounds test works on a copy, so that a box whose models are missed can't shorten the
        // reach: with 400 left and a box at 300, the models are still tested against 400.
        f32 boundsDistance = *distance;
        if (!PrIntersectBounds(props, i, start, direction, &boundsDistance)) continue;
        if (!PrIntersectModels(props, i, start, direction, distance)) continue;
        *index = i;
        isHit = true;
    }
    return isHit;
}

void MapSightSetPlacementState(u32 key, u32 state) {
    StSetPlacementState(*MapGet()->sight, key, state);
}
