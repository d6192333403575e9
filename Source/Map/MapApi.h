#pragma once
#include <optional>

#include "Map/Environment/EnvApi.h"
#include "Map/Environment/MapOverlay.h"
#include "Map/MapIter.h"
#include "Map/MapMission.h"
#include "Map/MapTypes.h"
#include "Map/MsProgress.h"
#include "Map/Props/PrApi.h"

// The map that the player stands on. There is at most one for each property context, and every call finds it there; but
// for the first group, all of them need one. A frame goes like this:
//
//   GrTransformLookAt(GR_TRANSFORM_VIEW, eye, target, up);  // stays until all is collected
//   MapUpdate(seconds, eye, target, up, &direction);
//   ModelSetView(eye, direction);
//   MapRenderReflection(seconds, agentModels);
//   MapRender(seconds, &models, nullptr, nullptr, nullptr);  // collects what is to be drawn

// ---- Life ----
// A map that can't be loaded becomes flat ground of 6144 x 6144 units around `place`, as does the name "(null)". The
// old map stays until the new one is complete.
bool MapOpenOrCreate(const char16_t* fileName, Coord2f place = {}, MsProgressCallback callback = nullptr,
                     void* user = nullptr);
bool MapIsDefault();  // it is that flat ground
void MapDestroy();
bool MapIsCreated();
void MapSetId(u32 id);  // the game's number of the map
u32 MapGetId();
void MapBeginCinematic();
void MapEndCinematic();

// Expands a stored map and keeps the result in the archive, as the second stream of its file.
bool MapBloatClientFile(u32 fileId, std::span<const u8> data);

enum EMapPref : u32 {  // they outlive the map
    MAP_PREF_VIS_DEBUG = 0,
    MAP_PREF_REFLECTIONS = 1,
    MAP_PREF_TEX_QUALITY = 2,
    MAP_PREF_FULL_DETAIL = 3,  // can't be asked for
};
constexpr u32 MAP_PREF_REFLECTIONS_TERM = 4;
constexpr u32 MAP_PREF_TEX_QUALITY_TERM = 5;
void MapSetPref(u32 pref, u32 value);
u32 MapGetPref(u32 pref);
void MapApplyTexturePrefs();

// ---- Each frame ----
constexpr f32 MAP_FAR_DISTANCE = 48000, MAP_NEAR_DISTANCE = MAP_FAR_DISTANCE / 1024;  // nothing nearer is drawn
void MapUpdate(f32 seconds, const Coord3f& eye, const Coord3f& target, const Coord3f& up, Coord3f* direction);
void MapRenderReflection(f32 seconds, std::span<const HGrModel> extraModels);
// Appends to `models`. The last three may be null: the list for the props' second group; whether the screen has to be
// cleared, and the colour for that.
void MapRender(f32 seconds, ModelList* models, ModelList* modelsB, bool* clear, GrColor* clearColor);
// One picture from another camera; without a target it goes to the screen through the post-processing.
void MapRenderSnapshot(const Coord3f& eye, const Coord3f& target, const Coord3f& up, HGrTexture renderTarget);

// ---- Questions about places ----
// `zHint` is the radius that is asked for: the highest ground within it.
bool MapQueryAltitude(const MapPoint& point, f32 zHint, f32* altitude, Coord3f* normal);  // the normal may be null
f32 MapGetAltitude(const MapPoint& point, f32 zHint);                                     // 0 where there is none
f32 MapQueryTerrainAltitude(Coord2f point, f32 zHint);                                    // of a point on the terrain
bool MapQueryIntersect(const Coord3f& start, const Coord3f& direction, Coord3f* point, u32* plane);
bool MapQueryTerrainIntersect(const Coord3f& start, const Coord3f& direction, f32* distance);  // shortens the distance
constexpr u32 MAP_SIGHT_TERRAIN = 0x10;                                                        // the ground blocks, too
// True when something stands between; `fraction`, which the caller starts at 1, tells how far one sees.
bool MapQueryLineOfSight(const Coord3f& from, const Coord3f& to, u32 flags, f32* fraction, f32 radius = 0);
u32 MapGetSurface(const MapPoint& point);  // what one walks on: a multiple of 4; 0 off the map
void MapQueryTerrainNormal(const MapPoint& point, f32 radius, Coord3f* normal);
bool MapQueryTerrainLine(Coord2f from, Coord2f to, TArray<Coord3f>* points);  // the ground's profile

// ---- Paths ----
f32 MapPathDistance(const MapPoint& a, const MapPoint& b, f32 cap, bool straight);  // at most cap + 1
// Both fill `points` with at most its size and answer the count. The start isn't among them.
u32 MapFindPath(const MapPoint& start, const MapPoint& goal, f32 range, std::span<PathPoint> points);
u32 MapFindPathAlongDirection(const MapPoint& start, Coord2f movement, u32 flags, std::span<PathPoint> points);
bool MapPathIsCurrent();
bool MapPathIsPointFree(const MapPoint& point);       // of obstacles
bool MapPathIsPointLocatable(const MapPoint& point);  // on the path map
void MapPathSetPropEnabled(u32 propKey, u32 layer, bool disable);
f32 MapPathQueryObstacle(Coord2f origin, Coord2f direction, f32 radius, const Rect4f& clipRect, Coord2f* center,
                         f32* obstacleRadius);
void MapPathToggleDebug();
void MapTogglePathOverlay();

// ---- The land ----
enum EMapElement : u32 { MAP_ELEMENT_CHUNK = 0, MAP_ELEMENT_TILE = 1, MAP_ELEMENTS = 2 };
Size2f MapGetElementSize(u32 element);
Rect4f MapGetRect();
void MapGetMissionCamera(Coord3f* position, Coord3f* direction);
const MapStartPoint* MapGetStartPoint(u32 type, u32 index);  // null: no such index
u32 MapGetStartPointCount(u32 type);
void MapSetTerrainActive(bool active);
void MapSetTerrainBudget(u32 budget);  // 0, 1 or 2: the work of a frame
void MapToggleTerrainDebugView();
HGrTexture MapGetTerrainLightMap(Coord2u tile);  // a new handle, or null
std::span<const u16> MapGetTerrainTileColors();  // RGB 5-6-5
std::span<const u32> MapGetTerrainTileTable();
TMapIter<f32> MapGetTerrainHeights(const MapCellRect& vertexRect);
TMapIter<u8> MapGetTerrainTiles(const MapCellRect& vertexRect);
MapCellRect MapGetTerrainVertexRect();
bool MapQueryTerrainVertexRect(const Rect4f& rect, u32 alignment, MapCellRect* vertexRect, Coord2u* center,
                               Coord2u* size);  // the last two may be null

// ---- The air and the water ----
void MapEnvFade(u32 fromTag, u32 toTag, f32 seconds);
EnvLightGroup MapEnvGetLight(u32 type);        // 0: of the last frame, 1: of the map
HGrLightZone MapEnvSelectLightZone(u32 zone);  // 0, 1 or 2
u32 MapEnvGetWaterKind();                      // 0 to 3
f32 MapGetWaterHeight();                       // z
void MapFireworksBegin(const char16_t* const (&textures)[4], const char16_t* skyTexture, const char16_t* sound,
                       u32 palette);
void MapFireworksEnd();
HGrTextureCube MapCubeMapGetTexture(const Coord3f& position);  // the caller doesn't close it
HGrTextureCube MapCubeMapGetGlobal(u32 kind);                  // a new handle, or null

// ---- Props, by the keys of their surfaces; unknown ones are ignored ----
void MapPropSetTexture(u32 planeKey, u32 blitTexId);
void MapPropPlaySequence(u32 planeKey, u32 sequenceId, u32 flags);
void MapPropSetColor(u32 planeKey, const PrColorAdjust& adjust);
void MapPropSetTextureCallback(u32 planeKey, void* user, PrTextureCallback callback);
void MapPropCycleVisMode();
const char16_t* MapPropGetModelName(u32 index);
bool MapPropFindAt(const Coord3f& start, const Coord3f& direction, f32* distance, u32* index);
void MapSightSetPlacementState(u32 key, u32 state);

// ---- What can be seen ----
// The blocks of the ground, 192 units wide, that are visible (type 0) or show water (type 1). Each level halves the
// grid; PartitionQueryVisible takes level 0 to 4.
std::span<const u32> MapVisGetLevel(u32 visType, u32 level);
void MapVisToggleHeightData();
void MapOccludersToggleRender();
