/*
 * Finds the highest ground under a disc in two ways. TrnQueryAltitude tests both triangles of each
 * tile in the full height grid. TrnQueryAltitudeLod goes down the boxes of the mesh that a chunk
 * displays, and turns to the grid where there is no chunk. Both collect in a CDisc, with points
 * seen from its middle. Up is negative z, so the highest point has the smallest value and
 * `std::min` picks it.
 */
#include <algorithm>
#include <limits>

#include "Map/Terrain/TrnQuery.h"

// How high the ground is under a disc, and which way it faces.

namespace {

// Loses to every real height in `std::min`; if it is still there at the end, no triangle was
// counted.
constexpr f32 NOTHING = std::numeric_limits<f32>::infinity();

// Collects from triangles, whose points are seen from the middle of the disc.
class CDisc {
public:
    explicit CDisc(f32 radius) : m_radius(radius) {}

    f32 altitude = NOTHING;  // the highest point that lies in the disc
    Coord3f normal;          // sum of unit ones
    bool isNormalWanted = false;

    bool Touch(const Coord3f& a, const Coord3f& b, const Coord3f& c, bool isCounted = true) {
        f32 highest;
        if (!MathTriangleInDisc(m_radius, a, b, c, &highest)) return false;
        // Uncounted, the call only tells whether the disc reaches the triangle.
        if (!isCounted) return true;
        altitude = std::min(altitude, highest);
        // Each is brought to length 1 first, so a large, steep triangle weighs no more than a flat
        // one. With the corners in this order, flat ground gives (0, 0, -1).
        if (isNormalWanted) normal += MathNormalize(MathCross(c - b, a - b));
        return true;
    }

private:
    const f32 m_radius;
};

// The tiles under a square around the point.
MapCellRect GetTiles(const CTerrain& terrain, const Circle2f& circle) {
    const Rect4f& rect = terrain.rect;
    const f32 radius = circle.radius;
    // Because of the negation, NaN coordinates also end here, with no tiles.
    if (!(circle.x + radius > rect.left && circle.x - radius < rect.right && circle.y + radius > rect.bottom &&
          circle.y - radius < rect.top))
        return {};
    // Both limits are applied before the conversion to unsigned. A square from 1.2 to 2.5 tiles
    // gives first 1 and last 3, which are tiles 1 and 2, as the end is exclusive.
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
            // `|=` calls Touch for every triangle; `||` would stop at the first hit and miss
            // higher ones.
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
        // The distances to the farther sides, which make the farthest corner. With low (-3, -4)
        // and high (5, 2) they are 5 and 4, and 25 + 16 < 100 puts the box inside a radius of 10.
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
            // The first function drops triangles the disc doesn't reach before they are halved. It
            // counts nothing, since a triangle that is halved further isn't the surface shown; the
            // second counts those that are.
            m_chunk.mesh.ForTriangles(
                box, [&](const TrnTriangle& triangle) { return touch(triangle, false); },
                [&](const TrnTriangle& triangle) { touch(triangle, true); });
        }
    }

private:
    f32 GetPeak(u32 box) const {
        if (box < TRN_SPLIT_BOXES) {
            // A peak is stored as a point number, row times side plus column: with 33 points a
            // side, 70 is column 4 of row 2.
            const i32 peak = m_chunk.boxPeaks[box], side = TRN_SIDE_VERTICES;
            return m_points.Get({peak % side, peak / side}).z;
        }
        // Single tiles have no stored peak, so their four corners are compared.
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
    // The floor lies at 0 and positive z is below it, so only lower ground is lifted.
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
    // Without a hit the sum is zero and has no direction, so it isn't normalized.
    if (normal) *normal = isFound ? MathNormalizeFast(disc.normal) : Coord3f{};
    if (altitude) {
        StopAtFloor(terrain, &found, normal);
        *altitude = found;
    }
    return isFound;
}

bool TrnQueryAltitudeLod(CTerrain& terrain, const Circle2f& circle, f32* altitude) {
    CDisc disc(circle.radius);
    // Only the search for tiles is widened, not the disc. With radius 0 on a tile border, rounding
    // down and up would agree and leave no tile.
    const MapCellRect tiles = GetTiles(terrain, {circle.x, circle.y, std::max(circle.radius, 0.01f)});
    // Rounds up: with 32 tiles to a chunk, 33 gives 2 and 32 gives 1. 0 gives 0, so an empty
    // rectangle skips the loops.
    const auto chunkEnd = [](u32 tile) { return (tile + MAP_CHUNK_TILES - 1) / MAP_CHUNK_TILES; };
    for (u32 y = tiles.y0 / MAP_CHUNK_TILES; y < chunkEnd(tiles.y1); ++y)
        for (u32 x = tiles.x0 / MAP_CHUNK_TILES; x < chunkEnd(tiles.x1); ++x) {
            if (CTrnChunk* const chunk = terrain.Chunk({x, y})) {
                // Has to come before Look, which reads the chunk's mesh and box peaks.
                TrnWaitChunk(terrain, *chunk, 3);
                CDisplayed(terrain, *chunk, circle, &disc).Look(0);
                continue;
            }
            // The tiles are cut to this chunk; otherwise the full grid would also count under
            // neighbours that display a coarser mesh.
            const u32 x0 = x * MAP_CHUNK_TILES, y0 = y * MAP_CHUNK_TILES;
            TouchTiles(terrain, circle,
                       {std::max(tiles.x0, x0), std::max(tiles.y0, y0), std::min(tiles.x1, x0 + MAP_CHUNK_TILES),
                        std::min(tiles.y1, y0 + MAP_CHUNK_TILES)},
                       &disc);
        }
    // Both ways lower the altitude when they find ground, so this covers either.
    const bool isFound = disc.altitude != NOTHING;
    *altitude = isFound ? disc.altitude : 0;
    StopAtFloor(terrain, altitude, nullptr);
    return isFound;
}
