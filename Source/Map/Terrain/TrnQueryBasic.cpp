/*
 * Answers questions about the height grid, and one about a chunk's light texture. World y grows
 * upwards while grid rows count down from terrain.rect.top, so y is flipped on the way in. Stored
 * heights grow downwards, so a normal that points away from the ground has a negative z. The area
 * normal falls back on the point normal when no grid point counts. The functions keep no state
 * between calls.
 */
#include <bit>

#include "Graphics/GrTexture.h"
#include "Map/Terrain/TrnQuery.h"

// Which way the ground faces, whether the sun reaches it, and which grid points lie where.

void TrnQueryNormalAtPoint(CTerrain& terrain, Coord2f point, Coord3f* normal) {
    // Points outside are clamped to the edge, and the far edge belongs to the last tile: with 4
    // tiles, a distance of 4 tiles gives tile 3 and fraction 1. So x + 1 and y + 1 stay within the
    // grid points.
    const auto split = [](f32 distance, u32 size, f32* inside) {  // the tile, and how far the point lies in it
        const f32 tiles = std::clamp(distance / XY_DIST, 0.0f, static_cast<f32>(size));
        const u32 tile = std::min(static_cast<u32>(tiles), size - 1);
        *inside = tiles - static_cast<f32>(tile);
        return tile;
    };
    f32 u, v;
    const u32 x = split(point.x - terrain.rect.left, terrain.dims.x, &u);
    const u32 y = split(terrain.rect.top - point.y, terrain.dims.y, &v);
    const TMapGrid<f32>& heights = terrain.map.heights;
    const f32 topRight = heights.At(x + 1, y), bottomLeft = heights.At(x, y + 1);
    // Slopes are height differences over XY_DIST. All three parts are multiplied by XY_DIST
    // squared, which the normalizing removes again.
    Coord3f facing = {0, 0, -XY_DIST * XY_DIST};
    // The tile is cut from its top right to its bottom left corner; a point on the cut counts to
    // the upper left triangle.
    if (u + v <= 1) {
        const f32 topLeft = heights.At(x, y);
        facing.x = XY_DIST * (topRight - topLeft);
        facing.y = XY_DIST * (topLeft - bottomLeft);
    } else {
        const f32 bottomRight = heights.At(x + 1, y + 1);
        facing.x = XY_DIST * (bottomRight - bottomLeft);
        facing.y = XY_DIST * (topRight - bottomRight);
    }
    *normal = MathNormalize(facing);
}

void TrnQueryNormal(CTerrain& terrain, const Circle2f& circle, Coord3f* normal) {
    const Rect4f& rect = terrain.rect;
    const f32 radius = circle.radius, x = circle.x - rect.left, y = rect.top - circle.y;
    const bool isInside = x + radius > 0 && x - radius < rect.Width() && y + radius > 0 && y - radius < rect.Height();
    Coord3f sum;
    if (radius >= XY_DIST && isInside) {
        // The loops keep off the outermost grid points because each step reads four neighbours:
        // first is at least 1, and last, which is exclusive, at most size - 1.
        const auto first = [](f32 distance) {
            return std::max(MathFloorToUnsigned(std::max(distance, 0.0f) / XY_DIST), 1u);
        };
        const auto last = [](f32 distance, u32 size) {
            return std::min(MathCeilToUnsigned(std::min(distance / XY_DIST, static_cast<f32>(size))), size - 1);
        };
        const TMapGrid<f32>& heights = terrain.map.heights;
        for (u32 j = first(y - radius); j < last(y + radius, terrain.dims.y); ++j)
            for (u32 i = first(x - radius); i < last(x + radius, terrain.dims.x); ++i) {
                const Coord2f offset = {XY_DIST * static_cast<f32>(i) - x, XY_DIST * static_cast<f32>(j) - y};
                // The weight falls from 1 at the centre to 0 at the rim; at half the radius it is
                // 1 - 0.25 = 0.75. The corners of the square range lie outside the circle and come
                // out negative.
                const f32 weight = 1 - MathDot(offset, offset) / (radius * radius);
                if (weight < 0) continue;
                sum += MathNormalize(Coord3f{2 * XY_DIST * (heights.At(i + 1, j) - heights.At(i - 1, j)),
                                             2 * XY_DIST * (heights.At(i, j - 1) - heights.At(i, j + 1)),
                                             -4 * XY_DIST * XY_DIST}) *
                       weight;
            }
    }
    if (sum == Coord3f{})
        TrnQueryNormalAtPoint(terrain, {circle.x, circle.y}, normal);
    else
        *normal = MathNormalize(sum);
}

bool TrnQueryFullShadow(CTerrain& terrain, Coord2f point) {
    const Rect4f& rect = terrain.rect;
    // The test is negated so that NaN is turned away too, before the conversions to unsigned.
    if (!(point.x >= rect.left && point.x < rect.right && point.y > rect.bottom && point.y <= rect.top)) return false;
    const Coord2f at = {(point.x - rect.left) / MAP_CHUNK_DIST, (rect.top - point.y) / MAP_CHUNK_DIST};
    const Coord2u chunk = {std::min(static_cast<u32>(at.x), terrain.gridDims.x - 1),
                           std::min(static_cast<u32>(at.y), terrain.gridDims.y - 1)};
    u32 level;
    const HGrTexture light =
        TrnTexGetChunkLightMap(terrain, {chunk.x * MAP_CHUNK_TILES, chunk.y * MAP_CHUNK_TILES}, &level);
    if (!light) return false;
    const Coord2f uv = {at.x - static_cast<f32>(chunk.x), at.y - static_cast<f32>(chunk.y)};
    // A light texture has TRN_LIGHT_SIDE >> level texels a side. The last argument evens that out:
    // levels 0, 1 and 2 give 2, 1 and 0.
    const u32 darkness = GrTextureSample(light, uv, level < 2 ? 2 - level : 0);  // the light texture's alpha
    HandleClose(light);
    return darkness == 255;
}

// ---- Grid points ----

bool TrnQueryVertex(CTerrain& terrain, Coord2f point, Coord2u* vertex) {
    constexpr f32 HALF = XY_DIST / 2;
    const f32 x = point.x - terrain.rect.left, y = terrain.rect.top - point.y;
    // Half a tile of margin lets a point 0.4 tiles left of the terrain still give column 0.
    // Farther out, *vertex is left as it was.
    if (!(x >= -HALF && y >= -HALF && x < terrain.rect.Width() + HALF && y < terrain.rect.Height() + HALF))
        return false;
    *vertex = {MathRoundToUnsigned(x / XY_DIST), MathRoundToUnsigned(y / XY_DIST)};
    return true;
}

// The range is half-open, with rows counted from the top. *centre and *size are optional and are
// set even when the result is false.
bool TrnQueryVertexRect(CTerrain& terrain, const Rect4f& worldRect, u32 alignment, MapCellRect* vertexRect,
                        Coord2u* centre, Coord2u* size) {
    ASSERT(worldRect.right >= worldRect.left);
    ASSERT(worldRect.top >= worldRect.bottom);
    ASSERT(std::has_single_bit(alignment));
    // The middle moves to the nearest whole tile of the world, not of the terrain.
    const Coord2f half = {worldRect.Width() / 2, worldRect.Height() / 2};
    const Coord2f middle = {XY_DIST * MathRound((worldRect.left + half.x) / XY_DIST),
                            XY_DIST * MathRound((worldRect.bottom + half.y) / XY_DIST)};
    const Rect4f moved = {middle.x - half.x, middle.y - half.y, middle.x + half.x, middle.y + half.y};
    const auto tiles = [](f32 distance) { return MathRound(distance / XY_DIST); };
    // Counts grid points, hence the + 1: a rectangle 4 tiles wide has 5. Unlike *vertexRect, the
    // size is not cut at the terrain's edge.
    if (size)
        *size = {static_cast<u32>(tiles(moved.right) - tiles(moved.left)) + 1,
                 static_cast<u32>(tiles(moved.top) - tiles(moved.bottom)) + 1};
    const Rect4f& rect = terrain.rect;
    const auto vertexOf = [&](f32 distance, u32 last) {
        return static_cast<u32>(std::clamp(tiles(distance), 0.0f, static_cast<f32>(last)));
    };
    if (centre)
        *centre = {vertexOf(middle.x - rect.left, terrain.dims.x), vertexOf(rect.top - middle.y, terrain.dims.y)};
    *vertexRect = {};
    if (moved.right < rect.left || moved.left > rect.right || moved.top < rect.bottom || moved.bottom > rect.top)
        return false;
    *vertexRect = {vertexOf(moved.left - rect.left, terrain.dims.x), vertexOf(rect.top - moved.top, terrain.dims.y),
                   vertexOf(moved.right - rect.left, terrain.dims.x) + 1,
                   vertexOf(rect.top - moved.bottom, terrain.dims.y) + 1};
    // The start rounds down and the end up: with an alignment of 8, the range 5 to 14 becomes 0 to
    // 16. The end is then cut to dims, which leaves out the last grid line.
    if (alignment > 1) {
        const u32 mask = alignment - 1;
        *vertexRect = {vertexRect->x0 & ~mask, vertexRect->y0 & ~mask,
                       std::min((vertexRect->x1 + mask) & ~mask, terrain.dims.x),
                       std::min((vertexRect->y1 + mask) & ~mask, terrain.dims.y)};
    }
    // That cut can empty a range that only touches the right edge: x0 and x1 both become dims.x if
    // that is a multiple of the alignment.
    return !vertexRect->IsEmpty();
}
