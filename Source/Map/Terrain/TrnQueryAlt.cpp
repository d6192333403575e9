#include <algorithm>
#include <cmath>
#include <limits>

#include "Map/Terrain/TrnQuery.h"

// How high the ground is under a disc, and which way it faces.

namespace {

constexpr f32 NOTHING = std::numeric_limits<f32>::infinity();

// Collects from triangles, whose points are seen from the middle of the disc.
class CDisc {
public:
    explicit CDisc(f32 radius) : m_radius(radius) {}

    f32 altitude = NOTHING;  // the highest point that lies in the disc
    Coord3f normal;          // sum of unit ones
    bool isNormalWanted = false;

    bool Touch(const Coord3f& a, const Coord3f& b, const Coord3f& c, bool isCounted = true) {
        f32 highest = NOTHING;
        const f32 radiusSq = m_radius * m_radius;
        for (const Coord3f& point : {a, b, c})
            if (point.x * point.x + point.y * point.y < radiusSq) highest = std::min(highest, point.z);
        if (m_radius > 0)
            for (const auto& [from, to] : {std::pair(&a, &b), std::pair(&b, &c), std::pair(&c, &a)})
                highest = std::min(highest, TouchEdge(*from, *to));
        const auto isInside = [&](const Coord2f& point) {
            for (const auto& [from, to] : {std::pair(&a, &b), std::pair(&b, &c), std::pair(&c, &a)})
                if (MathCross(Coord2f{to->x - from->x, to->y - from->y}, point - Coord2f{from->x, from->y}) > 0)
                    return false;
            return true;
        };
        if (highest == NOTHING && !isInside({})) return false;
        if (!isCounted) return true;

        const Coord3f up = MathNormalize(MathCross(c - b, a - b));
        const Coord2f slope = {-up.x / up.z, -up.y / up.z};  // how z changes along x and y
        const f32 steepness = std::sqrt(MathDot(slope, slope));
        const Coord2f rim = steepness > 0 ? slope * (-m_radius / steepness) : Coord2f{};
        if (isInside(rim)) highest = std::min(highest, a.z + MathDot(slope, rim - Coord2f{a.x, a.y}));
        altitude = std::min(altitude, highest);
        if (isNormalWanted) normal += up;
        return true;
    }

private:
    f32 TouchEdge(const Coord3f& from, const Coord3f& to) const {  // where it crosses the rim
        const Coord2f along = {to.x - from.x, to.y - from.y}, start = {from.x, from.y};
        const f32 lengthSq = MathDot(along, along), half = MathDot(start, along);
        const f32 root = half * half - lengthSq * (MathDot(start, start) - m_radius * m_radius);
        if (root < 0) return NOTHING;
        f32 highest = NOTHING;
        for (const f32 sign : {-1.0f, 1.0f})
            if (const f32 t = (sign * std::sqrt(root) - half) / lengthSq; t >= 0 && t <= 1)
                highest = std::min(highest, from.z + t * (to.z - from.z));
        return highest;
    }

    const f32 m_radius;
};

// The tiles under a square around the point.
MapCellRect GetTiles(const CTerrain& terrain, const Circle2f& circle) {
    const Rect4f& rect = terrain.rect;
    const f32 radius = circle.radius;
    if (!(circle.x + radius > rect.left && circle.x - radius < rect.right && circle.y + radius > rect.bottom &&
          circle.y - radius < rect.top))
        return {};
    const auto first = [](f32 distance) { return MathFloorToUnsigned(std::max(distance, 0.0f) / XY_DIST); };
    const auto last = [](f32 distance, u32 size) {
        return std::min(MathCeilToUnsigned(std::min(distance / XY_DIST, static_cast<f32>(size))), size);
    };
    return {first(circle.x - radius - rect.left), first(rect.top - circle.y - radius),
            last(circle.x + radius - rect.left, terrain.dims.x), last(rect.top - circle.y + radius, terrain.dims.y)};
}

bool TouchTiles(const CTerrain& terrain, const Circle2f& circle, const MapCellRect& tiles, CDisc* disc) {
    bool isTouched = false;
    const TMapGrid<f32>& heights = terrain.map.heights;
    for (u32 y = tiles.y0; y < tiles.y1; ++y)
        for (u32 x = tiles.x0; x < tiles.x1; ++x) {
            const f32 left = terrain.rect.left + XY_DIST * static_cast<f32>(x) - circle.x, right = left + XY_DIST;
            const f32 top = terrain.rect.top - XY_DIST * static_cast<f32>(y) - circle.y, bottom = top - XY_DIST;
            const Coord3f topRight = {right, top, heights.At(x + 1, y)};
            const Coord3f bottomLeft = {left, bottom, heights.At(x, y + 1)};
            isTouched |= disc->Touch({left, top, heights.At(x, y)}, topRight, bottomLeft);
            isTouched |= disc->Touch(topRight, {right, bottom, heights.At(x + 1, y + 1)}, bottomLeft);
        }
    return isTouched;
}

// The displayed surface of a chunk.
class CDisplayed {
public:
    CDisplayed(const CTerrain& terrain, const CTrnChunk& chunk, const Circle2f& circle, CDisc* disc)
        : m_points(terrain, chunk, {circle.x, circle.y}), m_chunk(chunk), m_radius(circle.radius), m_disc(disc) {}

    void Look(u32 box) {
        const TrnBox& b = g_trnBoxes[box];
        const Coord3f low = m_points.Get({b.x, b.y + b.size}), high = m_points.Get({b.x + b.size, b.y});
        if (low.x > m_radius || high.x < -m_radius || low.y > m_radius || high.y < -m_radius) return;
        const f32 x = std::max(-low.x, high.x), y = std::max(-low.y, high.y);
        if (x * x + y * y < m_radius * m_radius) {  // all of it lies in the disc
            m_disc->altitude = std::min(m_disc->altitude, GetPeak(box));
        } else if (m_chunk.mesh.Boxes().IsSplit(box)) {
            for (u32 child = 4 * box + 1; child <= 4 * box + 4; ++child)
                Look(child);
        } else {
            const auto touch = [&](const TrnTriangle& triangle, bool isCounted) {
                return m_disc->Touch(m_points.Get(triangle.apex), m_points.Get(triangle.h0), m_points.Get(triangle.h1),
                                     isCounted);
            };
            m_chunk.mesh.ForTriangles(
                box, [&](const TrnTriangle& triangle) { return touch(triangle, false); },
                [&](const TrnTriangle& triangle) { touch(triangle, true); });
        }
    }

private:
    f32 GetPeak(u32 box) const {
        if (box < TRN_SPLIT_BOXES) {
            const i32 peak = m_chunk.boxPeaks[box], side = TRN_SIDE_VERTICES;
            return m_points.Get({peak % side, peak / side}).z;
        }
        const TrnBox& b = g_trnBoxes[box];
        return std::min({m_points.Get({b.x, b.y}).z, m_points.Get({b.x + 1, b.y}).z, m_points.Get({b.x, b.y + 1}).z,
                         m_points.Get({b.x + 1, b.y + 1}).z});
    }

    const TrnChunkPoints m_points;
    const CTrnChunk& m_chunk;
    const f32 m_radius;
    CDisc* const m_disc;
};

void StopAtFloor(const CTerrain& terrain, f32* altitude, Coord3f* normal) {
    if (!terrain.HasFloor() || *altitude <= 0) return;
    *altitude = 0;
    if (normal) *normal = {0, 0, -1};
}

}  // namespace

bool TrnQueryAltitude(CTerrain& terrain, const Circle2f& circle, f32* altitude, Coord3f* normal) {
    ASSERT(circle.radius >= 0);
    const Circle2f wide = {circle.x, circle.y, std::max(circle.radius, 1.0f)};
    CDisc disc(wide.radius);
    disc.isNormalWanted = normal;
    const bool isFound = TouchTiles(terrain, wide, GetTiles(terrain, wide), &disc);
    f32 found = isFound ? disc.altitude : 0;
    if (normal) *normal = isFound ? MathNormalizeFast(disc.normal) : Coord3f{};
    if (altitude) {
        StopAtFloor(terrain, &found, normal);
        *altitude = found;
    }
    return isFound;
}

bool TrnQueryAltitudeLod(CTerrain& terrain, const Circle2f& circle, f32* altitude) {
    CDisc disc(circle.radius);
    const MapCellRect tiles = GetTiles(terrain, {circle.x, circle.y, std::max(circle.radius, 0.01f)});
    const auto chunkEnd = [](u32 tile) { return (tile + MAP_CHUNK_TILES - 1) / MAP_CHUNK_TILES; };
    for (u32 y = tiles.y0 / MAP_CHUNK_TILES; y < chunkEnd(tiles.y1); ++y)
        for (u32 x = tiles.x0 / MAP_CHUNK_TILES; x < chunkEnd(tiles.x1); ++x) {
            if (CTrnChunk* const chunk = terrain.Chunk({x, y})) {
                TrnWaitChunk(terrain, *chunk, 3);
                CDisplayed(terrain, *chunk, circle, &disc).Look(0);
                continue;
            }
            const u32 x0 = x * MAP_CHUNK_TILES, y0 = y * MAP_CHUNK_TILES;
            TouchTiles(terrain, circle,
                       {std::max(tiles.x0, x0), std::max(tiles.y0, y0), std::min(tiles.x1, x0 + MAP_CHUNK_TILES),
                        std::min(tiles.y1, y0 + MAP_CHUNK_TILES)},
                       &disc);
        }
    const bool isFound = disc.altitude != NOTHING;
    *altitude = isFound ? disc.altitude : 0;
    StopAtFloor(terrain, altitude, nullptr);
    return isFound;
}
