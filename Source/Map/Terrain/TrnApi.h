#pragma once
#include "Base/Math.h"
#include "Graphics/GrTypes.h"
#include "Map/MapIter.h"
#include "Map/MsProgress.h"
#include "Model/MdlApi.h"

// The land: a grid of heights and tile textures. Its chunks are built in small tasks within a budget for each frame.
// Queries answer from the full-resolution surface, unless they say that they take the displayed one.

// ---- Life ----
CTerrain* TrnCreate(const Rect4f& mapRect, u32 flags);  // flat, without textures
CTerrain* TrnCreateFromData(const Rect4f& mapRect, u32 flags, std::span<const u8> bloatData, const MapNames& names,
                            CMsProgress& progress);  // null: damaged
bool TrnBloat(const Rect4f& mapRect, std::span<const u8> stripData, CMsProgress& progress, TArray<u8>* out);
void TrnFree(CTerrain* terrain);

// ---- Each frame ----
void TrnUpdateView(CTerrain& terrain, const Coord3f& viewer, const Coord3f& target, bool runNow);
void TrnGetModels(CTerrain& terrain, u32 visType, ModelList* models);  // appends; 0 main pass, 1 water reflection
constexpr u32 MAP_TERRAIN_BUDGETS = 3;
void TrnSetBudget(CTerrain& terrain, u32 budget);
void TrnSetActive(CTerrain& terrain, bool active);
void TrnFlush(CTerrain& terrain);

// ---- Preferences, of all terrains ----
void TrnPrefsSetTexQuality(u32 quality);  // below MAP_PREF_TEX_QUALITY_TERM
void TrnPrefsSetReflections(u32 level);   // below MAP_PREF_REFLECTIONS_TERM
u32 TrnPrefsGetTexQuality();
u32 TrnPrefsGetReflections();
void TrnPrefsApply(CTerrain& terrain);
void TrnSetRangeMultiplier(u32 multiplier);
void TrnSetLodScale(CTerrain* terrain, f32 scale);  // the terrain may be null

// ---- Looks ----
// The direction points to where the light goes.
void TrnTexSetLightColors(GrColor diffuse, f32 diffuseScale, GrColor ambient, f32 ambientScale,
                          const Coord3f& lightDirection);
void TrnTexSetDisplayMode(CTerrain& terrain, u32 mode);
void TrnTexSetOverlayTexture(CTerrain& terrain, HGrTexture texture);
std::span<const u16> TrnTexGetTileColors(CTerrain& terrain);  // RGB 5-6-5 for each tile index
HGrTexture TrnTexGetChunkLightMap(CTerrain& terrain, Coord2u tile, u32* level = nullptr);  // a new handle, or null
void TrnToggleDebugView(CTerrain& terrain);
bool TrnTexFileBloat(std::span<const u8> image, TArray<u8>* out);  // a texture file, before the archive keeps it

// ---- The grid ----
Coord2u TrnGetDims(const CTerrain& terrain);  // in tiles
MapCellRect TrnGetVertexRect(const CTerrain& terrain);
u32 TrnMapGetTileId(const CTerrain& terrain, u32 x, u32 y);
std::span<const u32> TrnMapGetTileTable(const CTerrain& terrain);
TMapIter<f32> TrnMapHeightIter(const CTerrain& terrain, const MapCellRect& rect);
TMapIter<u8> TrnMapTileIter(const CTerrain& terrain, const MapCellRect& rect);

// ---- Queries ----
bool TrnQueryAltitude(CTerrain& terrain, const Circle2f& circle, f32* altitude, Coord3f* normal);  // either may be null
bool TrnQueryAltitudeLod(CTerrain& terrain, const Circle2f& circle, f32* altitude);                // displayed surface
bool TrnQueryIntersect(CTerrain& terrain, const Coord3f& start, const Coord3f& direction, f32* distance);
bool TrnQuerySegment(CTerrain& terrain, const Coord3f& from, const Coord3f& to, f32* fraction);
bool TrnQueryLineVertices(CTerrain& terrain, Coord2f from, Coord2f to, TArray<Coord3f>* out);  // displayed surface
void TrnQueryNormal(CTerrain& terrain, const Circle2f& circle, Coord3f* normal);
void TrnQueryNormalAtPoint(CTerrain& terrain, Coord2f point, Coord3f* normal);
// The triangles under a shape. `geoset` and `signature` are those of the last call; true when the geoset is another.
bool TrnQueryGeosetCircle(CTerrain& terrain, const Circle2f& circle, HGrGeoset* geoset, u32* signature);
bool TrnQueryGeosetQuad(CTerrain& terrain, const Coord2f (&corners)[4], HGrGeoset* geoset, u32* signature);
bool TrnQueryFullShadow(CTerrain& terrain, Coord2f point);
bool TrnQueryVertex(CTerrain& terrain, Coord2f point, Coord2u* vertex);
bool TrnQueryVertexRect(CTerrain& terrain, const Rect4f& rect, u32 alignment, MapCellRect* vertexRect, Coord2u* centre,
                        Coord2u* size);  // the last two may be null
