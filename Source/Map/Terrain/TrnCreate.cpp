/*
 * Creates and destroys terrains and holds the preferences that they share. An empty terrain is
 * built here, one with content by TrnImport; in both cases the constructor sizes the grids and
 * sets up texturing before anything is filled in. The setters for texture quality and reflections
 * only store a value, and a terrain takes up a new quality when TrnPrefsApply runs on it. Whoever
 * receives a terrain gives it back through TrnFree.
 */
#include <algorithm>

#include "Base/Log.h"
#include "Map/MapApi.h"
#include "Map/Terrain/TrnData.h"
#include "Map/Terrain/TrnInternal.h"

TrnPrefs g_trnPrefs;

// ---- Life ----

CTrnChunk::~CTrnChunk() {
    for (u32 i = 0; i < TRN_PARTS; ++i) {
        for (const HGrGeoset handle : {geoset.part[i], newGeoset.part[i]})
            HandleCloseSafe(handle);
        for (const HGrMaterial handle : {material.part[i], newMaterial.part[i]})
            HandleCloseSafe(handle);
    }
    for (const HGrModel handle : {model, outline})
        HandleCloseSafe(handle);
    HandleCloseSafe(lightMap);
}

CTerrain::CTerrain(Coord2u dims, u32 flags, const Rect4f& rect)
    : dims(dims), gridDims{dims.x / MAP_CHUNK_TILES, dims.y / MAP_CHUNK_TILES}, flags(flags), rect(rect) {
    map.heights.Create(dims);
    map.tiles.Create(dims);
    map.intensity.Create(dims);
    map.variations.SetCountZeroed(dims.x / 4 * dims.y);
    chunks.resize(std::size_t{gridDims.x} * gridDims.y);
    // TrnPrefsApply flushes the terrain and changes tex, so it follows the grids and TrnTexInit.
    TrnTexInit(*this);
    TrnPrefsApply(*this);
    if (flags & MAP_PARAMS_FLAG_NEW_LIGHTING) TrnTexSetAltMaterial(*this, true);
}

CTerrain::~CTerrain() {
    // Members are destroyed after this body, so the chunks still exist while texturing is torn
    // down.
    TrnTexFree(*this);
}

CTerrain* TrnCreate(const Rect4f& mapRect, u32 flags) {
    ASSERT(mapRect.right - mapRect.left >= 0);
    ASSERT(mapRect.top - mapRect.bottom >= 0);
    constexpr u32 MAX_TILES = 4096;
    const auto tilesOf = [](f32 side) {
        const u32 tiles = MathRoundToUnsigned(std::min(side / XY_DIST, f32{MAX_TILES}));
        // Rounds up to whole chunks: at 32 tiles to a chunk, 33 tiles become 64. A side that
        // rounds to no tiles gets two chunks.
        return tiles ? (tiles + MAP_CHUNK_TILES - 1) / MAP_CHUNK_TILES * MAP_CHUNK_TILES : 2 * MAP_CHUNK_TILES;
    };
    const Coord2u dims = {tilesOf(mapRect.Width()), tilesOf(mapRect.Height())};
    // The upper left corner stays in place and the rectangle grows right and down, so that it
    // agrees with the rounded dimensions.
    const Rect4f rect = {mapRect.left, mapRect.top - XY_DIST * static_cast<f32>(dims.y),
                         mapRect.left + XY_DIST * static_cast<f32>(dims.x), mapRect.top};
    CTerrain* const terrain = new CTerrain(dims, flags, rect);
    TrnMap& map = terrain->map;
    std::ranges::fill(map.heights.FullBlocks(), -100.0f);
    map.tileIds.Add(0);
    map.tileTypes.Add(0);
    const TrnTex& tex = terrain->tex;
    // On flat ground the normal is (0, 0, 1), so only the light's z counts. An ambient of 0.55, a
    // diffuse of 0.7 and a z of 0.642788 give 0.99995, which is stored as 255.
    const f32 light = std::min(tex.ambient + tex.diffuse * tex.lightDirection.z, 1.0f);
    std::ranges::fill(map.intensity.FullBlocks(), static_cast<u8>(MathRoundToUnsigned(light * 255)));
    TrnMapComputeAllRanges(*terrain);
    TrnMapResetShadows(*terrain);
    TrnTexSetTiles(*terrain, {});
    return terrain;
}

CTerrain* TrnCreateFromData(const Rect4f& mapRect, u32 flags, std::span<const u8> bloatData, const MapNames& names,
                            CMsProgress& progress) {
    CTerrain* const terrain = TrnImport(mapRect, flags, bloatData, names, progress);
    if (!terrain) LogMsg(LOG_ERROR, "Terrain: Failed to import data.");
    return terrain;
}

void TrnFree(CTerrain* terrain) {
    ASSERT(terrain);
    delete terrain;
}

// ---- Preferences ----

void TrnPrefsSetTexQuality(u32 quality) {
    ASSERT(quality < MAP_PREF_TEX_QUALITY_TERM);
    g_trnPrefs.texQuality = quality;
}

void TrnPrefsSetReflections(u32 level) {
    ASSERT(level < MAP_PREF_REFLECTIONS_TERM);
    g_trnPrefs.reflections = level;
}

u32 TrnPrefsGetTexQuality() {
    return g_trnPrefs.texQuality;
}

u32 TrnPrefsGetReflections() {
    return g_trnPrefs.reflections;
}

void TrnPrefsApply(CTerrain& terrain) {
    if (terrain.tex.quality == g_trnPrefs.texQuality) return;
    // One flush comes before the quality changes, the other after the live chunks have been
    // requested anew.
    TrnFlush(terrain);
    TrnTexSetQuality(terrain.tex, g_trnPrefs.texQuality);
    TrnRequestRect(terrain, terrain.update.active);
    terrain.update.isRescanWanted = true;
    TrnFlush(terrain);
}

void TrnSetRangeMultiplier(u32 multiplier) {
    g_trnPrefs.rangeMultiplier = std::max(multiplier, 1u);
}

void TrnSetLodScale(CTerrain* terrain, f32 scale) {
    // Stored as the reciprocal: a scale of 2 becomes 0.5, and the floor of 0.1 keeps the result to
    // about 10. Without a terrain the value is just kept.
    g_trnPrefs.lodScale = MathRecip(std::max(scale, 0.1f));
    if (terrain) terrain->update.isRescanWanted = true;
}
