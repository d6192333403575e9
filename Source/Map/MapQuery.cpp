/*
 * Answers questions about the loaded map by asking its layers and joining what they say: heights,
 * hits of rays, lines of sight, surfaces and paths. A plane of 0 leads to the terrain, while
 * GetSurface turns another plane into a prop and one of its layers. Where the path engine has a
 * mesh, altitudes and path searches go to it instead. Distances build on MapFindPath, which tries
 * a straight walk before a real search. The last part paints the blocked tiles of the path layer
 * into a texture that lies over the terrain.
 */
#include <algorithm>
#include <bit>

#include "Base/Log.h"
#include "Base/Math.h"
#include "Graphics/GrTexture.h"
#include "Image/GrImage.h"
#include "Map/MapApi.h"
#include "Map/MapInternal.h"
#include "Map/Path/PathApi.h"
#include "Map/Path/PeApi.h"
#include "Map/Props/PrApi.h"
#include "Map/Sight/StApi.h"
#include "Map/Terrain/TrnApi.h"

namespace {

constexpr f32 PICK_DISTANCE = 25000;
constexpr u32 DISTANCE_POINTS = 20;
constexpr f32 DISTANCE_SLACK = 500;
constexpr Coord3f UP = {0, 0, -1};

Coord2f At(const MapPoint& point) {
    return {point.x, point.y};
}
Coord2f At(const PathPoint& point) {
    return {point.x, point.y};
}

// Inside the map, and not on its very border.
Coord2f ClampToRect(const Rect4f& rect, Coord2f point) {
    // The margin is one unit, so on a map from 0 to 3072 an x of 5000 becomes 3071. On a map
    // narrower than that it shrinks to the width, and the point ends on the left or bottom edge.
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
    // An index beyond the props at hand becomes PROP_NONE, so callers have just this one value to
    // test before they use it.
    if (surface.prop >= PrGetCount(*map.props)) surface.prop = PROP_NONE;
    return surface;
}

// The answer is the same from either end.
bool IsFirst(const MapPoint& a, const MapPoint& b) {
    // The higher plane comes first, then the greater y, then the greater x. For y = 5 and y = 9 on
    // one plane the walk starts at 9, whichever end the caller names first. Equal points are both
    // first, which does no harm.
    if (a.plane != b.plane) return a.plane > b.plane;
    return a.y != b.y ? a.y > b.y : a.x >= b.x;
}

}  // namespace

// ---- Questions about places ----

bool MapQueryAltitude(const MapPoint& point, f32 zHint, f32* altitude, Coord3f* normal) {
    CMap& map = *MapGet();
    // With a mesh the normal is straight up whatever the slope, and a failed query leaves an
    // altitude of 0.
    if (PeHasMesh(*map.pathEngine)) {
        if (normal) *normal = UP;
        if (PeQueryAltitude(*map.pathEngine, At(point), altitude)) return true;
        *altitude = 0;
        return false;
    }
    const Rect4f& rect = map.params.rect;
    Coord2f at = At(point);
    if (at.x < rect.left || at.y < rect.bottom || at.x > rect.right || at.y > rect.top) {
        LogMsg(LOG_ERROR, "MapQueryAltitude() invalid params point=(%f,%f,%u) mapRect=(%f,%f,%f,%f)", at.x, at.y,
               point.plane, rect.left, rect.bottom, rect.right, rect.top);
        // A point outside is reported but still gets an answer, that of the nearest place just
        // inside the border.
        at = ClampToRect(rect, at);
    }
    // The ground is asked for props too, since its height goes into the prop's query and stands in
    // when that finds nothing.
    const bool isFound = TrnQueryAltitude(*map.terrain, {at.x, at.y, zHint}, altitude, normal);
    if (!isFound) *altitude = 0;
    if (!point.plane) return isFound;
    if (normal) *normal = UP;
    const PropSurface surface = GetSurface(map, point.plane);
    f32 onProp;
    // Without a surface here the answer is false, yet *altitude keeps the ground's height.
    // Otherwise the higher of the two counts, which is the smaller z: ground at -100 and a prop at
    // -250 give -250.
    if (surface.prop == PROP_NONE ||
        !PrQueryAltitude(*map.props, surface.prop, surface.layer, {at.x, at.y, *altitude}, zHint, &onProp))
        return false;
    *altitude = std::min(*altitude, onProp);
    return true;
}

// Drops the answer whether something was found; a failed query gives 0 or the height of the ground
// below.
f32 MapGetAltitude(const MapPoint& point, f32 zHint) {
    f32 altitude;
    MapQueryAltitude(point, zHint, &altitude, nullptr);
    return altitude;
}

// Goes by the terrain alone, without props or the path engine. The caller must ask for a place
// where there is ground.
f32 MapQueryTerrainAltitude(Coord2f point, f32 zHint) {
    f32 altitude = 0;
    const bool found = TrnQueryAltitude(*MapGet()->terrain, {point.x, point.y, zHint}, &altitude, nullptr);
    ASSERT(found);
    return altitude;
}

bool MapQueryIntersect(const Coord3f& start, const Coord3f& direction, Coord3f* point, u32* plane) {
    CMap& map = *MapGet();
    // Goes in and out of both queries: the terrain starts from the distance that the props left,
    // and its hit replaces theirs. It counts in lengths of `direction`, so the limit is in world
    // units only for a unit vector.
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

// True means that something is in the way. For two equal points the answer is false and *fraction
// stays as it was.
bool MapQueryLineOfSight(const Coord3f& from, const Coord3f& to, u32 flags, f32* fraction, f32 radius) {
    if (from == to) return false;
    CMap& map = *MapGet();
    const bool isBlocked = StQueryLine(*map.sight, from, to, flags, fraction, radius);
    f32 terrainFraction;
    if (!(flags & MAP_SIGHT_TERRAIN) || !TrnQuerySegment(*map.terrain, from, to, &terrainFraction)) return isBlocked;
    // The smaller fraction wins: 0.6 from the sight layer and 0.4 from the terrain give 0.4.
    // Without a hit in the sight layer its *fraction says nothing, so that is tested first.
    if (!isBlocked || terrainFraction < *fraction) *fraction = terrainFraction;
    return true;
}

u32 MapGetSurface(const MapPoint& point) {
    enum EClass : u32 { CLASS_10 = 0x10, CLASS_80 = 0x80, CLASS_100 = 0x100 };  // what the model is made of
    CMap& map = *MapGet();
    if (point.plane) {
        const PropSurface prop = GetSurface(map, point.plane);
        // The handle of the model is ours to close, which happens below once its flags are read.
        // If several of the three flags are set, 0x100 goes before 0x10, and that before 0x80.
        const HModel model = prop.prop == PROP_NONE ? HModel() : PrGetModel(*map.props, prop.prop);
        if (!model) return 0;
        const u32 flags = ModelGetClassFlags(model);
        HandleClose(model);
        // What it sounds like, as the ids of the ground say it.
        return flags & 0x100 ? 28 : flags & 0x10 ? 40 : flags & 0x80 ? 12 : 0;
    }
    Coord2u vertex;
    if (!TrnQueryVertex(*map.terrain, At(point), &vertex)) return 0;
    // Ground ids are multiples of 4 from 4 to 60. A tile id of 0x43 has none of these bits and
    // becomes 4, so for the ground 0 means that no vertex was found.
    const u32 surface = TrnMapGetTileId(*map.terrain, vertex.x, vertex.y) & 0x3C;
    return surface ? surface : 4;
}

void MapQueryTerrainNormal(const MapPoint& point, f32 radius, Coord3f* normal) {
    *normal = UP;
    // The radius travels in the place of z. On a prop the normal stays straight up.
    if (!point.plane) TrnQueryNormal(*MapGet()->terrain, {point.x, point.y, radius}, normal);
}

bool MapQueryTerrainLine(Coord2f from, Coord2f to, TArray<Coord3f>* points) {
    return TrnQueryLineVertices(*MapGet()->terrain, from, to, points);
}

// ---- Paths ----

f32 MapPathDistance(const MapPoint& a, const MapPoint& b, f32 cap, bool straight) {
    // Both orders of the ends search the same way, since a search from the other end could find a
    // path of another length.
    const MapPoint &from = IsFirst(a, b) ? a : b, &to = IsFirst(a, b) ? b : a;
    const f32 distance = MathLength(At(to) - At(from));
    // cap + 1 stands for anything too far: with a cap of 100, a way of 250 and a missing path both
    // give 101.
    if (straight || (from.plane == to.plane && distance <= 1)) return std::min(distance, cap + 1);

    PathPoint points[DISTANCE_POINTS];
    // The search may go somewhat beyond the cap; the sum below is cut to it anyway.
    const u32 count = MapFindPath(from, to, cap + DISTANCE_SLACK, points);
    if (!count) return cap + 1;
    f32 sum = 0;
    // Counting from the start is right even if the path repeats it as its first point, which then
    // adds 0.
    Coord2f last = At(from);
    for (const PathPoint& point : std::span(points, count)) {
        sum += MathLength(At(point) - last);
        last = At(point);
    }
    return std::min(sum, cap + 1);
}

u32 MapFindPath(const MapPoint& start, const MapPoint& goal, f32 range, std::span<PathPoint> points) {
    constexpr f32 SAME_PLACE_SQ = 1.1920929e-07f;
    constexpr f32 REACH_SLACK = 0.5f;
    ASSERT(!points.empty());
    CMap& map = *MapGet();
    const Coord2f way = At(goal) - At(start);
    // Compares squares, so this is a distance of about 0.00035 units. It also keeps the division
    // by the length below away from zero.
    if (MathDot(way, way) <= SAME_PLACE_SQ) {
        points[0] = {goal.x, goal.y, goal.plane, nullptr};
        return 1;
    }
    // The engine isn't told the range, so on a mesh the caller's limit has no effect.
    if (PeHasMesh(*map.pathEngine)) return PeFindPath(*map.pathEngine, start, goal, false, points);

    // Most ways are free, and a straight walk costs less than a search.
    const f32 length = MathLength(way);
    // Walks slightly beyond the goal, lest rounding end the walk just short of it.
    u32 count =
        PathFindDirection(*map.path, start, way * (1 / length), length + REACH_SLACK, PATH_WALK_STRAIGHT, points);
    if (count) {
        // The walk counts only if it came as far as the goal, ended on the goal's plane, and the
        // goal itself is free. Otherwise its points are given up and the search fills the array
        // anew.
        const PathPoint& last = points[count - 1];
        if (MathLength(At(last) - At(start)) >= length && last.map == goal.plane &&
            PathIsPointFree(*map.path, map.params.rect, goal)) {
            // The walk may have overshot by the slack, so its end is set to the goal exactly.
            points[count - 1] = {goal.x, goal.y, goal.plane, last.trapezoid};
            // Points before it that already lie on the goal would double the end. Each is
            // overwritten by the last point, which keeps its plane and trapezoid: A, G, G becomes
            // A, G.
            while (count > 1 && At(points[count - 2]) == At(goal)) {
                points[count - 2] = points[count - 1];
                --count;
            }
            return count;
        }
    }
    return PathFindGoal(*map.path, start, goal, range, points);
}

u32 MapFindPathAlongDirection(const MapPoint& start, Coord2f movement, u32 flags, std::span<PathPoint> points) {
    constexpr f32 REACH_SLACK = 0.5f;
    ASSERT(!points.empty());
    CMap& map = *MapGet();
    if (PeHasMesh(*map.pathEngine)) return PeFindDirection(*map.pathEngine, At(start), movement, flags, points);
    const f32 length = MathLength(movement);
    // Written this way round, the test also catches a length that is not a number. The path is
    // then the start alone.
    if (!(length > 0)) {
        points[0] = {start.x, start.y, start.plane, nullptr};
        return 1;
    }
    return PathFindDirection(*map.path, start, movement * (1 / length), length + REACH_SLACK, flags, points);
}

bool MapPathIsCurrent() {
    return PathIsDataCurrent(*MapGet()->path);
}

bool MapPathIsPointFree(const MapPoint& point) {
    return PathIsPointFree(*MapGet()->path, MapGetRect(), point);
}

bool MapPathIsPointLocatable(const MapPoint& point) {
    return PathIsPointLocatable(*MapGet()->path, point);
}

// The last argument switches the surface off when true. The layer counts from 0, unlike the one
// that PrIntersectRay answers. An unknown prop, or a layer without a path map, is passed over, as
// map 0 is the ground.
void MapPathSetPropEnabled(u32 propKey, u32 layer, bool disable) {
    CMap& map = *MapGet();
    const u32 prop = PrFindByPlane(*map.props, propKey);
    if (prop == PROP_NONE) return;
    const u32 path = PathFindPropMap(*map.path, prop, layer);
    if (!path) return;
    if (disable)
        PathDisableMap(*map.path, path);
    else
        PathEnableMap(*map.path, path);
}

f32 MapPathQueryObstacle(Coord2f origin, Coord2f direction, f32 radius, const Rect4f& clipRect, Coord2f* center,
                         f32* obstacleRadius) {
    return PathQueryObstacle(*MapGet()->path, MapGetRect(), origin, direction, radius, clipRect, center,
                             obstacleRadius);
}

void MapPathToggleDebug() {
    PathDebugToggle(*MapGet()->path, 0xFFFF0000);
}

// ---- The overlay that shows where one can't walk ----

// The part of a pixel that covers a tile and the next one; a picture is at least as fine as the tiles.
struct Cover {
    u32 tile;
    f32 first, second;
};
// With at least as many pixels as tiles, a pixel touches two tiles at most. For 4 pixels over 3
// tiles, pixel 1 reaches from 0.75 to 1.5: a third of it lies on tile 0 and two thirds on tile 1.
// At the last tile there is no next one, so its share is 0.
static Cover GetCover(u32 pixel, u32 pixels, u32 tiles) {
    const f32 scale = static_cast<f32>(tiles) / static_cast<f32>(pixels);
    const f32 from = static_cast<f32>(pixel) * scale, to = from + scale;
    const u32 tile = std::min(static_cast<u32>(from), tiles - 1);
    const f32 second = std::clamp(to - static_cast<f32>(tile + 1), 0.0f, scale) / scale;
    return {tile, 1 - second, tile + 1 < tiles ? second : 0};
}

static HGrTexture MakePathTexture(Coord2u tileDims, std::span<const u8> tiles) {
    constexpr f32 MAX_RED = 15;
    // The longer side rounded up to a power of two: 96 x 64 tiles give 128 x 128 pixels. Both
    // directions are stretched to fill the square.
    const u32 side = std::bit_ceil(std::max(tileDims.x, tileDims.y));
    GrTextureDesc desc{GrImageAlloc(GR_FORMAT_RGB565, {side, side}, 1), GR_FORMAT_RGB565, {side, side}, 1, 0};
    u16* pixel = reinterpret_cast<u16*>(desc.bits[0]);
    const auto isBlocked = [&](u32 x, u32 y) {
        return x < tileDims.x && y < tileDims.y && tiles[y * tileDims.x + x] ? 1.0f : 0.0f;
    };
    for (u32 y = 0; y < side; ++y)
        for (u32 x = 0; x < side; ++x) {
            const Cover across = GetCover(x, side, tileDims.x), down = GetCover(y, side, tileDims.y);
            const auto row = [&](u32 tileY) {
                return across.first * isBlocked(across.tile, tileY) + across.second * isBlocked(across.tile + 1, tileY);
            };
            // The shares across and down multiply, so edges of blocked ground come out softened.
            // Red fills the top five bits of a pixel, and full cover gives 15 of its 31 steps.
            const f32 share = down.first * row(down.tile) + down.second * row(down.tile + 1);
            *pixel++ = static_cast<u16>(MathRoundToUnsigned(MAX_RED * share) << 11);
        }
    const HGrTexture texture = GrTextureCreate(desc);
    GrImageFree(desc.bits);
    return texture;
}

void MapTogglePathOverlay() {
    CMap& map = *MapGet();
    map.isPathOverlayShown = !map.isPathOverlayShown;
    if (map.isPathOverlayShown) {
        Coord2u tileDims;
        TArray<u8> tiles;
        // The tiles are fetched at each switching on, so a later change of the paths shows only
        // after the overlay is toggled twice.
        PathGetTileMap(*map.path, &tileDims, &tiles);
        if (!tiles.Count()) {
            map.isPathOverlayShown = false;
            return;
        }
        const HGrTexture texture = MakePathTexture(tileDims, tiles.Span());
        TrnTexSetOverlayTexture(*map.terrain, texture);
        HandleClose(texture);
    }
    TrnTexSetDisplayMode(*map.terrain, map.isPathOverlayShown);
}
