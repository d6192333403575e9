#pragma once
#include "Map/MapTypes.h"
#include "Map/MsProgress.h"
#include "Model/MdlApi.h"

// Where one can walk: a map of trapezoids for the ground, and one for each prop surface. Routes are found on it.

CPath* PathCreate(const MapGuid& guid, std::span<const Coord2f> startPoints);                // nowhere to walk
CPath* PathLoad(const MapGuid& guid, std::span<const u8> bloatData, CMsProgress& progress);  // null: damaged
bool PathBloat(const MapParams& params, std::span<const u8> stripData, CTerrain& terrain, CProps* props, CZones* zones,
               CCollision* collision, CMsProgress& progress, TArray<u8>* out);
void PathDestroy(CPath* path);

bool PathIsDataCurrent(const CPath& path);
u32 PathGetMapCount(const CPath& path);  // the ground, and the surfaces of props
void PathGetProp(const CPath& path, u32 map, u32* propIndex, u32* propLayer);
u32 PathFindPropMap(const CPath& path, u32 propIndex, u32 propLayer);  // 0: no map belongs to that surface
void PathEnableMap(CPath& path, u32 map);
void PathDisableMap(CPath& path, u32 map);

bool PathIsPointLocatable(const CPath& path, const MapPoint& point);
bool PathIsPointFree(const CPath& path, const Rect4f& mapRect, const MapPoint& point);
const PathTrapezoid* PathLocate(const CPath& path, const MapPoint& point, PathPoint* out);

// Both fill `points` with at most its size and answer the count. The start isn't among them.
u32 PathFindGoal(CPath& path, const MapPoint& start, const MapPoint& goal, f32 maxLength, std::span<PathPoint> points);
enum EPathWalk : u32 {
    PATH_WALK_SLIDE = 0,  // along walls
    PATH_WALK_STRAIGHT = 1,
};
u32 PathFindDirection(CPath& path, const MapPoint& start, Coord2f direction, f32 length, u32 mode,
                      std::span<PathPoint> points);  // a unit direction
// The ray parameter at which a circle that moves along the ray touches an obstacle, or infinity.
f32 PathQueryObstacle(const CPath& path, const Rect4f& mapRect, Coord2f origin, Coord2f direction, f32 radius,
                      const Rect4f& clipRect, Coord2f* obstacleCenter, f32* obstacleRadius);

void PathGetTileMap(const CPath& path, Coord2u* tileDims, TArray<u8>* tileMap);  // not 0: one can't walk there
void PathDebugToggle(CPath& path, GrColor color);
void PathDebugCollect(const CPath& path, ModelList* models);
