#include <algorithm>

#include "Base/Log.h"
#include "Base/Math.h"
#include "Map/MapApi.h"
#include "Map/MapInternal.h"
#include "Map/Sight/StApi.h"
#include "Map/Terrain/TrnApi.h"

namespace {

constexpr f32 PICK_DISTANCE = 25000;
constexpr Coord3f UP = {0, 0, -1};

Coord2f At(const MapPoint& point) {
    return {point.x, point.y};
}
// Inside the map, and not on its very border.
Coord2f ClampToRect(const Rect4f& rect, Coord2f point) {
    const f32 marginX = std::min(rect.Width(), 1.0f), marginY = std::min(rect.Height(), 1.0f);
    return {std::min(std::max(point.x, rect.left + marginX), rect.right - marginX),
            std::min(std::max(point.y, rect.bottom + marginY), rect.top - marginY)};
}

}  // namespace

// ---- Questions about places ----

bool MapQueryAltitude(const MapPoint& point, f32 zHint, f32* altitude, Coord3f* normal) {
    CMap& map = *MapGet();
    const Rect4f& rect = map.params.rect;
    Coord2f at = At(point);
    if (at.x < rect.left || at.y < rect.bottom || at.x > rect.right || at.y > rect.top) {
        LogMsg(LOG_ERROR, "MapQueryAltitude() invalid params point=(%f,%f,%u) mapRect=(%f,%f,%f,%f)", at.x, at.y,
               point.plane, rect.left, rect.bottom, rect.right, rect.top);
        at = ClampToRect(rect, at);
    }
    const bool isFound = TrnQueryAltitude(*map.terrain, {at.x, at.y, zHint}, altitude, normal);
    if (!isFound) *altitude = 0;
    return isFound;
}

f32 MapGetAltitude(const MapPoint& point, f32 zHint) {
    f32 altitude;
    MapQueryAltitude(point, zHint, &altitude, nullptr);
    return altitude;
}

f32 MapQueryTerrainAltitude(Coord2f point, f32 zHint) {
    f32 altitude = 0;
    const bool found = TrnQueryAltitude(*MapGet()->terrain, {point.x, point.y, zHint}, &altitude, nullptr);
    ASSERT(found);
    return altitude;
}

bool MapQueryIntersect(const Coord3f& start, const Coord3f& direction, Coord3f* point, u32* plane) {
    CMap& map = *MapGet();
    f32 distance = PICK_DISTANCE;
    *plane = 0;
    const bool isHit = TrnQueryIntersect(*map.terrain, start, direction, &distance);
    *point = isHit ? start + direction * distance : Coord3f{};
    return isHit;
}

bool MapQueryTerrainIntersect(const Coord3f& start, const Coord3f& direction, f32* distance) {
    return TrnQueryIntersect(*MapGet()->terrain, start, direction, distance);
}

bool MapQueryLineOfSight(const Coord3f& from, const Coord3f& to, u32 flags, f32* fraction, f32 radius) {
    if (from == to) return false;
    CMap& map = *MapGet();
    const bool isBlocked = StQueryLine(*map.sight, from, to, flags, fraction, radius);
    f32 terrainFraction;
    if (!(flags & MAP_SIGHT_TERRAIN) || !TrnQuerySegment(*map.terrain, from, to, &terrainFraction)) return isBlocked;
    if (!isBlocked || terrainFraction < *fraction) *fraction = terrainFraction;
    return true;
}

u32 MapGetSurface(const MapPoint& point) {
    CMap& map = *MapGet();
    Coord2u vertex;
    if (!TrnQueryVertex(*map.terrain, At(point), &vertex)) return 0;
    const u32 surface = TrnMapGetTileId(*map.terrain, vertex.x, vertex.y) & 0x3C;
    return surface ? surface : 4;
}

void MapQueryTerrainNormal(const MapPoint& point, f32 radius, Coord3f* normal) {
    *normal = UP;
    if (!point.plane) TrnQueryNormal(*MapGet()->terrain, {point.x, point.y, radius}, normal);
}

bool MapQueryTerrainLine(Coord2f from, Coord2f to, TArray<Coord3f>* points) {
    return TrnQueryLineVertices(*MapGet()->terrain, from, to, points);
}
