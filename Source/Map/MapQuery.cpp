#include <algorithm>

#include "Base/Log.h"
#include "Base/Math.h"
#include "Map/MapApi.h"
#include "Map/MapInternal.h"
#include "Map/Path/PathApi.h"
#include "Map/Props/PrApi.h"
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

struct PropSurface {
    u32 prop = PROP_NONE, layer = 0;
};
PropSurface GetSurface(const CMap& map, u32 plane) {
    PropSurface surface;
    PathGetProp(*map.path, plane, &surface.prop, &surface.layer);
    if (surface.prop >= PrGetCount(*map.props)) surface.prop = PROP_NONE;
    return surface;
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
    if (!point.plane) return isFound;
    if (normal) *normal = UP;
    const PropSurface surface = GetSurface(map, point.plane);
    f32 onProp;
    if (surface.prop == PROP_NONE ||
        !PrQueryAltitude(*map.props, surface.prop, surface.layer, {at.x, at.y, *altitude}, zHint, &onProp))
        return false;
    *altitude = std::min(*altitude, onProp);
    return true;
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
    u32 prop, layer;  // which counts from 1 here
    bool isHit = PrIntersectRay(*map.props, start, direction, &distance, &prop, &layer);
    *plane = isHit ? PathFindPropMap(*map.path, prop, layer - 1) : 0;
    if (TrnQueryIntersect(*map.terrain, start, direction, &distance)) {
        *plane = 0;
        isHit = true;
    }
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
    if (point.plane) {
        const PropSurface prop = GetSurface(map, point.plane);
        const HModel model = prop.prop == PROP_NONE ? HModel() : PrGetModel(*map.props, prop.prop);
        if (!model) return 0;
        const u32 flags = ModelGetClassFlags(model);
        HandleClose(model);
        // What it sounds like, as the ids of the ground say it.
        return flags & 0x100 ? 28 : flags & 0x10 ? 40 : flags & 0x80 ? 12 : 0;
    }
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
