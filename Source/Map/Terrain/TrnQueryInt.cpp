/*
 * Finds where a segment passes from above the ground to on or below it. CGroundLine narrows the
 * search from chunks to parts of chunks, tiles and finally the two triangles of a tile, skipping
 * pieces that clear the height range of what they cross. Heights grow downwards, so a smaller z is
 * higher up. Pieces must be visited in order along the segment, because m_isAbove carries the side
 * from one to the next. TrnQuerySegment also tests the floor at z = 0 and keeps the nearer hit.
 */
#include "Map/Terrain/TrnQuery.h"

// Where a line first meets the ground from above.

namespace {

// Follows a segment over the ground. Its pieces touch one another, so that no line slips through between two triangles.
class CGroundLine {
public:
    CGroundLine(const CTerrain& terrain, const Coord3f& from, const Coord3f& to)
        : m_terrain(terrain), m_from(from), m_along(to - from) {}

    // Every t, from here down to CrossPlane, is a fraction of the whole segment, so a hit in a
    // triangle needs no conversion on the way back up. *fraction is written only on a hit.
    bool Follow(f32* fraction) {
        const Rect4f& rect = m_terrain.rect;
        const Coord2f start = {m_from.x - rect.left, rect.top - m_from.y}, along = {m_along.x, -m_along.y};
        f32 from = 0, to = 1;
        if (!TrnClipLine(start.x, along.x, rect.Width(), &from, &to) ||
            !TrnClipLine(start.y, along.y, rect.Height(), &from, &to))
            return false;
        constexpr f32 SCALE = 1 / MAP_CHUNK_DIST;
        if (!TrnWalkCells(start * SCALE, along * SCALE, from, to, m_terrain.gridDims,
                          [&](Coord2u chunk, f32 t0, f32 t1) { return CrossChunk(chunk, t0, t1); }))
            return false;
        *fraction = m_hit;
        return true;
    }

private:
    f32 GetZ(f32 t) const { return m_from.z + t * m_along.z; }

    // Whether the whole piece lies above or below all of the ground.
    bool IsClear(f32 t0, f32 t1, const TrnHeightRange& range) {
        // z is linear along the piece, so its two ends bound it. A skipped piece still records its
        // side, or the next tile would take a line that came up between them for one still below.
        const f32 z0 = GetZ(t0), z1 = GetZ(t1);
        if (std::max(z0, z1) < range.min)
            m_isAbove = true;
        else if (std::min(z0, z1) > range.max)
            m_isAbove = false;
        else
            return false;
        return true;
    }

    bool CrossChunk(Coord2u chunk, f32 t0, f32 t1) {
        const TrnChunkRanges& ranges = m_terrain.map.chunkRanges[m_terrain.ChunkIndex(chunk)];
        // False means no hit yet, and the walk goes on to the next chunk.
        if (IsClear(t0, t1, ranges.all)) return false;
        m_chunk = {chunk.x * MAP_CHUNK_TILES, chunk.y * MAP_CHUNK_TILES};
        m_heights = m_terrain.map.heights.Block(chunk.x, chunk.y);
        constexpr f32 SCALE = 1 / XY_DIST;
        const Coord2f corner = {m_terrain.rect.left + MAP_CHUNK_DIST * static_cast<f32>(chunk.x),
                                m_terrain.rect.top - MAP_CHUNK_DIST * static_cast<f32>(chunk.y)};
        // Moves the origin to the chunk's top left corner and the unit to one tile, with y growing
        // downwards like the rows. Only the geometry is rescaled; t keeps its meaning.
        m_start = Coord2f{m_from.x - corner.x, corner.y - m_from.y} * SCALE;
        m_step = Coord2f{m_along.x, -m_along.y} * SCALE;
        constexpr u32 PARTS = TrnChunkRanges::PARTS;
        constexpr f32 PART_SCALE = f32{PARTS} / MAP_CHUNK_TILES;
        return TrnWalkCells(m_start * PART_SCALE, m_step * PART_SCALE, t0, t1, {PARTS, PARTS},
                            [&](Coord2u part, f32 from, f32 to) {
                                return !IsClear(from, to, ranges.parts[part.y][part.x]) && CrossTiles(from, to);
                            });
    }

    bool CrossTiles(f32 t0, f32 t1) {
        return TrnWalkCells(m_start, m_step, t0, t1, {MAP_CHUNK_TILES, MAP_CHUNK_TILES},
                            [&](Coord2u tile, f32 from, f32 to) { return CrossTile(tile, from, to); });
    }

    bool CrossTile(Coord2u tile, f32 t0, f32 t1) {
        constexpr u32 LAST = MAP_CHUNK_TILES - 1;
        const f32* const here = m_heights + tile.y * MAP_CHUNK_TILES + tile.x;
        const f32 a = here[0];
        f32 b, c, d;
        // The block holds just this chunk's own grid points, row by row. In the last column or row
        // the right or lower neighbours belong to another block and are fetched through the whole
        // map.
        if (tile.x < LAST && tile.y < LAST) {
            b = here[1];
            c = here[MAP_CHUNK_TILES];
            d = here[MAP_CHUNK_TILES + 1];
        } else {
            const TMapGrid<f32>& heights = m_terrain.map.heights;
            const u32 x = m_chunk.x + tile.x, y = m_chunk.y + tile.y;
            b = heights.At(x + 1, y);
            c = heights.At(x, y + 1);
            d = heights.At(x + 1, y + 1);
        }
        if (IsClear(t0, t1, {std::min({a, b, c, d}), std::max({a, b, c, d})})) return false;
        const Coord2f start = m_start - Coord2f{static_cast<f32>(tile.x), static_cast<f32>(tile.y)};
        // Height over the ground, growing downwards, as if the tile were all upper left triangle, or all lower right.
        const auto upperLeft = [&](f32 t) {
            return GetZ(t) - (a + (start.x + t * m_step.x) * (b - a) + (start.y + t * m_step.y) * (c - a));
        };
        const auto lowerRight = [&](f32 t) {
            return GetZ(t) - (d + (1 - start.x - t * m_step.x) * (c - d) + (1 - start.y - t * m_step.y) * (b - d));
        };
        // Negative in the upper left triangle, positive in the lower right one, and 0 on the cut
        // between them.
        const auto side = [&](f32 t) { return start.x + start.y + t * (m_step.x + m_step.y) - 1; };
        const f32 side0 = side(t0), side1 = side(t1);
        if (side0 <= 0 && side1 <= 0) return CrossPlane(t0, t1, upperLeft(t0), upperLeft(t1));
        if (side0 > 0 && side1 > 0) return CrossPlane(t0, t1, lowerRight(t0), lowerRight(t1));
        // Here the sides differ, so the divisor is not 0: from -0.5 to 0.25 the line changes
        // triangle after 2/3 of the piece. Both planes contain the cut, so one depth serves for
        // the end of the first part and the start of the second.
        const f32 middle = t0 + (t1 - t0) * side0 / (side0 - side1), there = upperLeft(middle);
        if (side0 <= 0)
            return CrossPlane(t0, middle, upperLeft(t0), there) || CrossPlane(middle, t1, there, lowerRight(t1));
        return CrossPlane(t0, middle, lowerRight(t0), there) || CrossPlane(middle, t1, there, upperLeft(t1));
    }

    // Depths are negative above the ground. Only a line known to be above can hit; one that starts
    // below must come out first.
    bool CrossPlane(f32 t0, f32 t1, f32 depth0, f32 depth1) {
        // A start exactly on the ground counts as above, so a line going down from there hits at
        // once.
        if (m_isFirst) m_isAbove = depth0 <= 0;
        m_isFirst = false;
        if (!m_isAbove || depth1 < 0) {
            m_isAbove = depth1 < 0;
            return false;
        }
        // With depths -1 and 3 the hit lies a quarter of the way along. If rounding has put the
        // start of the piece on or under the ground already, the hit is at t0.
        m_hit = depth0 < 0 ? t0 + (t1 - t0) * depth0 / (depth0 - depth1) : t0;
        return true;
    }

    const CTerrain& m_terrain;
    const Coord3f m_from, m_along;
    Coord2u m_chunk;  // its first tile
    const f32* m_heights = nullptr;
    Coord2f m_start, m_step;  // in tiles from there
    bool m_isFirst = true, m_isAbove = true;
    f32 m_hit = 0;
};

}  // namespace

bool TrnQuerySegment(CTerrain& terrain, const Coord3f& from, const Coord3f& to, f32* fraction) {
    const Coord3f along = to - from;
    *fraction = 0;
    // Squares that overflow fail this too, so very distant points give no hit.
    const bool isFinite = std::isfinite(MathDot(from, from)) && std::isfinite(MathDot(along, along));
    bool isHit = isFinite && CGroundLine(terrain, from, to).Follow(fraction);
    if (isFinite && terrain.HasFloor() && from.z <= 0 && to.z >= 0) {
        // From z = -10 to 30 the floor is met at 10 / 40 = 0.25. A level line passes the test
        // above only at z = 0 and so meets it at its start.
        const f32 t = along.z > 0 ? -from.z / along.z : 0;
        const Coord3f point = from + along * t;
        const Rect4f& rect = terrain.rect;
        const bool isInside =
            point.x >= rect.left && point.x < rect.right && point.y >= rect.bottom && point.y < rect.top;
        if (isInside && (!isHit || t < *fraction)) {
            *fraction = t;
            isHit = true;
        }
    }
    return isHit;
}

// *distance is the reach on entry and the hit on return, unchanged on a miss. Both count in
// lengths of direction: a reach of 1000 with a fraction of 0.25 gives 250.
bool TrnQueryIntersect(CTerrain& terrain, const Coord3f& start, const Coord3f& direction, f32* distance) {
    constexpr f32 MAX_DISTANCE = 40000;
    const f32 length = std::min(*distance, MAX_DISTANCE);
    f32 fraction;
    if (!TrnQuerySegment(terrain, start, start + direction * length, &fraction)) return false;
    *distance = length * fraction;
    return true;
}
