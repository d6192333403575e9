/*
 * Turns the slopes of the land into one intensity byte for each grid point, and these with a
 * chunk's shadows into a compressed light map. Intensities are worked out for the whole grid or
 * again for a rectangle of it. The light map is made by a task in steps: the shadows are decoded
 * into tex.shadow, the tiles shaded into tex.light, and that buffer is packed into tex.lightMap.
 * The buffers hold one chunk at a time, so the steps of two chunks must not be mixed.
 */
#include <algorithm>
#include <bit>

#include "Base/Log.h"
#include "Map/Terrain/TrnCodec.h"
#include "Map/Terrain/TrnInternal.h"

// The land is lit once. Each grid point has an intensity; from these and the shadows of a chunk comes its light
// texture.

// ---- Intensity ----

namespace {

struct Heights {  // of a point and those beside it
    f32 centre, up, left, right, down;
};

u8 GetIntensity(const Heights& h, const Coord3f& light) {
    // Each is the negative slope times XY_DIST squared, to go with the z below. Two slopes in x
    // and two in y make four normals, one for each quarter around the point.
    const f32 xs[] = {XY_DIST * (h.left - h.centre), XY_DIST * (h.centre - h.right)};
    const f32 ys[] = {XY_DIST * (h.up - h.centre), XY_DIST * (h.centre - h.down)};
    Coord3f sum;  // of the normals of the triangles around the point
    for (const f32 y : ys)
        for (const f32 x : xs)
            sum += MathNormalizeFast(Coord3f{x, y, XY_DIST * XY_DIST});
    const Coord3f normal = MathNormalizeFast(sum);
    const f32 lit = std::clamp(normal.x * light.x + normal.z * light.z, 0.0f, 1.0f);
    // In all this is 1 - (1 - lit)^4, which lifts the middle: lit 0.5 gives 255 * (1 - 0.0625),
    // about 239, while 0 and 1 give 0 and 255.
    const f32 dark = (1 - lit) * (1 - lit);
    return static_cast<u8>(MathRoundToUnsigned(255 * (1 - dark * dark)));
}

}  // namespace

void TrnTexComputeIntensity(Coord2u dims, const Coord3f& light, std::span<const f32> heights, u8* out) {
    ASSERT(light.y == 0);
    constexpr u32 SIDE = MAP_CHUNK_TILES;
    // Heights lie chunk by chunk and in rows within each, so dims must be multiples of SIDE. With
    // two columns of chunks, point (SIDE, 0) is at SIDE * SIDE. The loops below write out in the
    // same order.
    const auto at = [&, columns = dims.x / SIDE](u32 x, u32 y) {
        return heights[((y / SIDE * columns + x / SIDE) * SIDE + y % SIDE) * SIDE + x % SIDE];
    };
    for (u32 y0 = 0; y0 < dims.y; y0 += SIDE)
        for (u32 x0 = 0; x0 < dims.x; x0 += SIDE)
            for (u32 y = y0; y < y0 + SIDE; ++y)
                for (u32 x = x0; x < x0 + SIDE; ++x)
                    *out++ = GetIntensity({at(x, y), at(x, std::max(y, 1u) - 1), at(std::max(x, 1u) - 1, y),
                                           at(std::min(x + 1, dims.x - 1), y), at(x, std::min(y + 1, dims.y - 1))},
                                          light);
}

// Sets just the points in the rectangle, x1 and y1 not included. A height also counts for the four
// points beside it, so after a change they must be in it too. At the edge of the map a point
// stands in for its missing neighbour, as if the ground were flat there.
void TrnTexRelight(CTerrain& terrain, const MapCellRect& vertices) {
    const TMapGrid<f32>& heights = terrain.map.heights;
    const auto [width, height] = terrain.dims;
    for (u32 y = vertices.y0; y < std::min(vertices.y1, height + 1); ++y)
        for (u32 x = vertices.x0; x < std::min(vertices.x1, width + 1); ++x)
            terrain.map.intensity.At(x, y) =
                GetIntensity({heights.At(x, y), heights.At(x, std::max(y, 1u) - 1), heights.At(std::max(x, 1u) - 1, y),
                              heights.At(std::min(x + 1, width), y), heights.At(x, std::min(y + 1, height))},
                             terrain.tex.lightDirection);
}

// ---- Shadow ----

bool TrnTexShadowStep(CTerrain& terrain, TrnTask& task, i64* budget) {
    constexpr i64 COST = 300;
    if (*budget < COST) return false;
    *budget -= COST;
    const TrnShadowStore& store = terrain.map.shadows;
    const TrnShadowStore::Chunk& chunk = store.chunks[terrain.ChunkIndex(task.chunk)];
    TrnTex& tex = terrain.tex;
    if (!TrnCodecShadowDecode(store.runs.Span().subspan(chunk.start, chunk.bytes), tex.shadow, TRN_SHADOW_SIDE,
                              TRN_SHADOW_STRIDE, TRN_SHADOW_SIDE)) {
        LogMsg(LOG_ERROR, "Shadow decompression failure");
        // Zero is no shadow. Otherwise the chunk would be lit by whatever the buffer held.
        std::fill(std::begin(tex.shadow), std::end(tex.shadow), 0);
    }
    task.phase = 2;
    task.step = 0;
    return true;
}

// ---- Light ----

namespace {

// The shadow's samples around a tile; each byte is one row of a tile, its leftmost sample the highest bit.
class CTileShadow {
public:
    explicit CTileShadow(const u8* row0) : m_row0(row0) {}

    // How much of the texel (x, y) lies in shadow, of GetWhole(level).
    u32 Get(u32 level, i32 x, i32 y) const {
        switch (level) {
            case 0:
                return Blur([&](i32 i, i32 j) { return Count(x + i, y + j, 1); });
            case 1:
                return Blur([&](i32 i, i32 j) { return Count(2 * (x + i), 2 * (y + j), 2); });
            case 2:
                return Count(4 * x, 4 * y, 4);
            default:
                return Count(0, 0, 8);
        }
    }
    // The blur's weights add up to 16, for 1 sample each at level 0 and 4 at level 1, which makes
    // 16 and 64. Without blur it is 4 * 4 = 16 and 8 * 8 = 64.
    static constexpr u32 GetWhole(u32 level) { return level % 2 ? 64 : 16; }
    bool IsAnyAround() const {  // in the tile or next to it
        // The blur at level 1 reaches two samples beyond the tile, from -2 to 9, hence these rows
        // and the byte on either side.
        for (i32 row = -2; row < 10; ++row) {
            const u8* const at = m_row0 + row * i32{TRN_SHADOW_STRIDE};
            if (at[-1] | at[0] | at[1]) return true;
        }
        return false;
    }

private:
    template <class F>
    static u32 Blur(F get) {
        // The shifts give the weights 1 2 1, 2 4 2, 1 2 1.
        u32 sum = 0;
        for (i32 j = -1; j <= 1; ++j)
            for (i32 i = -1; i <= 1; ++i)
                sum += get(i, j) << (!i + !j);
        return sum;
    }
    u32 Count(i32 x, i32 y, i32 side) const {  // shadowed samples of a square, which doesn't cross the tile's edge
        u32 count = 0;
        // Division would round -1 / 8 to 0, so the byte on the left is a case of its own. x = -2
        // with side 2 gives byte -1 and shift 8 - 2 - 6 = 0, the last two samples of that byte.
        const i32 byte = x < 0 ? -1 : x / 8;
        const u32 shift = static_cast<u32>(8 - side - (x - byte * 8));
        for (i32 row = y; row < y + side; ++row)
            count += static_cast<u32>(
                std::popcount(m_row0[row * i32{TRN_SHADOW_STRIDE} + byte] >> shift & ((1u << side) - 1)));
        return count;
    }
    const u8* m_row0;
};

// Light between the corners (top left, top right, bottom left, bottom right), of `side` x `side` texels.
void ShadeTile(const u8 (&corners)[4], u32 level, const CTileShadow& shadow, u8* out, u32 stride) {
    const i32 side = 8 >> level, whole = static_cast<i32>(CTileShadow::GetWhole(level));
    const auto [a, b, c, d] = std::to_array<i32>({corners[0], corners[1], corners[2], corners[3]});
    const bool isShadowed = shadow.IsAnyAround();
    for (i32 y = 0; y < side; ++y)
        for (i32 x = 0; x < side; ++x) {
            // Two flat triangles meet on the line from top right to bottom left, where both sums
            // agree. With corners 0, 80, 80, 0 and side 8, texel (4, 4) gets (640 + 4) / 8 = 80.
            const i32 sum = x + y <= side ? side * a + x * (b - a) + y * (c - a)
                                          : side * d - (side - x) * (d - c) - (side - y) * (d - b);
            i32 light = (sum + side / 2) / side;
            // At level 0 a light of 200 with 12 of 16 in shadow becomes 200 * 4 / 16 = 50.
            if (isShadowed) light = light * (whole - static_cast<i32>(shadow.Get(level, x, y))) / whole;
            out[static_cast<u32>(y) * stride + static_cast<u32>(x)] = static_cast<u8>(light);
        }
}

// Lies far above the number of passes and says that tex.light is complete.
constexpr u32 STEP_IMAGE = 0x10000;

void ShadeRows(CTerrain& terrain, Coord2u chunk, u32 level, u32 firstRow, u32 rowCount) {
    const TrnMap& map = terrain.map;
    TrnTex& tex = terrain.tex;
    const u32 side = 8 >> level, stride = MAP_CHUNK_TILES * side;
    const u8* const mask = map.shadows.chunks[terrain.ChunkIndex(chunk)].fullMask;
    for (u32 y = firstRow; y < firstRow + rowCount; ++y)
        for (u32 x = 0; x < MAP_CHUNK_TILES; ++x) {
            u8* const out = tex.light + y * side * stride + x * side;
            if (mask[y * (MAP_CHUNK_TILES / 8) + x / 8] >> (7 - x % 8) & 1) {
                for (u32 row = 0; row < side; ++row)
                    std::fill_n(out + row * stride, side, 0);
                continue;
            }
            u8 corners[4];
            for (u32 i = 0; i < 4; ++i)
                corners[i] =
                    map.intensity.At(chunk.x * MAP_CHUNK_TILES + x + i % 2, chunk.y * MAP_CHUNK_TILES + y + i / 2);
            // tex.shadow has a border of one tile, so tile (0, 0) begins at row 8, byte 1, and
            // CTileShadow can look to the left and above.
            ShadeTile(corners, level, CTileShadow(tex.shadow + (y + 1) * 8 * TRN_SHADOW_STRIDE + x + 1), out, stride);
        }
}

void MakeImage(TrnTex& tex, u32 level) {
    ASSERT(!tex.lightMap);
    // This is also the stride of tex.light and must equal the one in ShadeRows.
    const u32 side = TRN_LIGHT_SIDE >> level;
    tex.lightMap = GrImageAlloc(GR_FORMAT_DXT5, {side, side});
    // Each block also leaves its smaller copy in the buffer, for the next level.
    for (u32 i = 0; i < GrImageCalcLevelCount({side, side}); ++i) {
        TrnLightBlock* block = reinterpret_cast<TrnLightBlock*>(tex.lightMap[i]);
        const u32 blocks = std::max(side >> i, 4u) / 4;
        // The copy of a block lands at half its position, on texels that are already read, so this
        // order needs no second buffer. It uses up the light, which has to be shaded again for
        // another image.
        for (u32 y = 0; y < blocks; ++y)
            for (u32 x = 0; x < blocks; ++x)
                TrnBlockEncodeLight(tex.light + y * 4 * side + x * 4, side, tex.shadowColor, block++,
                                    tex.light + y * 2 * side + x * 2);
    }
}

}  // namespace

bool TrnTexLightStep(CTerrain& terrain, TrnTask& task, i64* budget) {
    constexpr i64 ROW_COSTS[TRN_TILE_LEVELS] = {1500, 1300, 210, 125}, IMAGE_COSTS[] = {1000, 601, 151, 38};
    const CTrnChunk& chunk = *terrain.Chunk(task.chunk);
    // tex.light is laid out by this level, so it must not change between the steps of a task.
    const u32 level = chunk.texLevel;
    // With the cap no step here costs more than 1000.
    const i64 cost = task.step == STEP_IMAGE ? IMAGE_COSTS[level] : std::min<i64>(ROW_COSTS[level], 1000);
    if (*budget < cost) return false;
    *budget -= cost;
    if (task.step != STEP_IMAGE) {
        // At level 0, step 0 shades the upper half and step 1 the lower; the other levels take one
        // pass.
        const u32 passes = level ? 1 : 2, rows = MAP_CHUNK_TILES / passes;
        ShadeRows(terrain, task.chunk, level, task.step * rows, rows);
        if (++task.step == passes) task.step = STEP_IMAGE;
        return true;
    }
    MakeImage(terrain.tex, level);
    // A detailed chunk passes over the phases of the colour map and goes on where TrnTexMipStep
    // ends.
    task.phase = chunk.Has(CHUNK_FLAG_DETAILED) ? 5 : 3;
    task.step = 0;
    return true;
}
