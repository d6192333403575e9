/*
 * Finds out which blocks of 2 x 2 tiles around the eye can be seen, and which show water.
 * MapVisUpdate places a window of chunks about the eye, fills it with heights by FillBlocks, casts
 * lines of sight by CastRays, and cuts the result to the camera's view in FillLevels. Each stage
 * runs only if its input changed, save the last, which runs at every update. All of it works on
 * the one grid behind Grid(), and an infinite height there marks a stage as out of date.
 */
#include "Map/MapVis.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <limits>

#include "Base/ByteReader.h"
#include "Base/Math.h"
#include "Graphics/GrCull.h"
#include "Map/MapApi.h"
#include "Map/MapInternal.h"

namespace {

constexpr f32 INFINITE = std::numeric_limits<f32>::infinity();
constexpr f32 BLOCK_DIST = 2 * XY_DIST;
constexpr u32 CHUNK_BLOCKS = MAP_CHUNK_TILES / 2;

constexpr u32 SIDE = MAP_VIS_SIDE;
constexpr u32 WINDOW_CHUNKS = SIDE / CHUNK_BLOCKS;
constexpr i32 CAMERA_CHUNK = 12;
constexpr u32 ROW_WORDS = (SIDE + 31) / 32;
// One more than the window, so no two chunks of a window share a slot. The row or column just left
// behind also survives, and stepping back over a chunk's edge fills nothing anew.
constexpr u32 CACHE_SIDE = WINDOW_CHUNKS + 1;

constexpr f32 DEFAULT_MARGIN = 240;  // what may stand on the ground anywhere
constexpr f32 EYE_RISE = 50;         // the eye may rise so much before the view is computed anew
constexpr u32 NEAR_STEPS = 10;

struct Block {
    f32 top = 0;     // of what stands there
    f32 bottom = 0;  // the lowest ground
};
// Both end a line of sight, being higher than any ground. They differ so that CastRay can show
// water beside the map but not at the edge of the grid.
constexpr Block WALL = {-FLT_MAX, -FLT_MAX};      // beside the map
constexpr Block BORDER = {-INFINITE, -INFINITE};  // of the grid

struct ChunkSlot {
    Coord2i chunk = {-1, -1};
    f32 top = 0;
    Block blocks[CHUNK_BLOCKS][CHUNK_BLOCKS];
};

constexpr u32 LevelSide(u32 level) {
    return SIDE >> level;
}
constexpr u32 LevelRowWords(u32 level) {
    return (LevelSide(level) + 31) / 32;
}
// Levels lie one after another, each with whole words per row. Asked for the number of levels,
// this gives the size of them all.
constexpr u32 LevelStart(u32 level) {
    u32 words = 0;
    for (u32 i = 0; i < level; ++i)
        words += LevelSide(i) * LevelRowWords(i);
    return words;
}

struct VisGrid {
    Block blocks[SIDE][SIDE];
    ChunkSlot cache[CACHE_SIDE][CACHE_SIDE];
    u32 raw[MAP_VIS_TYPES][SIDE][ROW_WORDS];                    // in all directions
    u32 levels[MAP_VIS_TYPES][LevelStart(MAP_VIS_MIP_LEVELS)];  // within the camera's view

    Coord2i origin;  // the chunk of the top left corner
    Coord2f corner;  // and its place
    f32 margin = DEFAULT_MARGIN;
    f32 top = INFINITE;        // the highest block; infinite until the blocks are there
    f32 eyeHeight = INFINITE;  // by which the raw bits were computed
    f32 waterHeight = INFINITE;
    Coord2i camera;
    bool isDataUsed = true;
};

// Made at first use and shared by whatever map is loaded, so heights of an earlier land stay in it
// until MapVisReset.
VisGrid& Grid() {
    static const std::unique_ptr<VisGrid> s_grid = std::make_unique<VisGrid>();
    return *s_grid;
}

// ---- Blocks ----

// Lowers the tops by what the map's author said stands there. Damaged data changes nothing more.
void ApplyVisData(const CMapVisData& data, Coord2i chunk, ChunkSlot& slot) {
    // As unsigned numbers, negative places are too large as well and fail the same test.
    if (static_cast<u32>(chunk.x) >= data.chunks.x || static_cast<u32>(chunk.y) >= data.chunks.y) return;
    CByteReader reader(data.heights.Span());
    // The data begins with a table of offsets, row by row: on a map 10 chunks wide, chunk (2, 1)
    // has its offset at byte 48.
    reader.Seek((static_cast<u32>(chunk.y) * data.chunks.x + static_cast<u32>(chunk.x)) * sizeof(u32));
    const u32 offset = reader.Read<u32>();
    if (offset == 0xFFFFFFFF || !reader.Seek(offset)) return;
    const f32 base = reader.Read<f32>(), scale = reader.Read<f32>();

    // A code that comes twice is followed by the number of further ones.
    Block* block = slot.blocks[0];
    Block* const end = block + CHUNK_BLOCKS * CHUNK_BLOCKS;
    i32 lastCode = -1;
    while (block < end) {
        const u8 code = reader.Read<u8>();
        const bool isRun = code == lastCode;
        // The bytes 5 5 3 stand for five blocks of code 5: one for the first byte, then one and
        // three more.
        const u32 count = 1 + (isRun ? reader.Read<u8>() : 0);
        if (!reader.IsOk()) return;
        // After a run the same code starts afresh, as -1 equals no byte.
        lastCode = isRun ? -1 : code;
        // Code 0 leaves a block alone, and others can only raise its top. A run that is too long
        // stops at the last block.
        for (u32 i = 0; i < count && block < end; ++i, ++block)
            if (code) block->top = std::min(block->top, base + static_cast<f32>(code) * scale);
    }
}

void FillChunk(const VisGrid& grid, const MapVisLand& land, Coord2i chunk, ChunkSlot& slot) {
    slot.chunk = chunk;
    const u32 x0 = static_cast<u32>(chunk.x) * MAP_CHUNK_TILES, y0 = static_cast<u32>(chunk.y) * MAP_CHUNK_TILES;
    // The lowest and highest of each three neighbours in a row, then of three rows.
    Block rows[MAP_CHUNK_TILES + 1][CHUNK_BLOCKS];
    // One row and column more than the chunk has tiles, since blocks reach to the vertices on
    // their far edges.
    for (u32 y = 0; y <= MAP_CHUNK_TILES; ++y) {
        f32 heights[MAP_CHUNK_TILES + 1];
        const f32* row = &land.heights->At(x0, y0 + y);
        // Ground below z = 0 counts as lying at 0.
        for (u32 x = 0; x < MAP_CHUNK_TILES; ++x)
            heights[x] = std::min(row[x], 0.0f);
        // The last column belongs to the next chunk, so it is fetched by its own place and not
        // through `row`.
        heights[MAP_CHUNK_TILES] = std::min(land.heights->At(x0 + MAP_CHUNK_TILES, y0 + y), 0.0f);
        for (u32 x = 0; x < CHUNK_BLOCKS; ++x) {
            const f32* three = heights + 2 * x;
            rows[y][x] = {std::min({three[0], three[1], three[2]}), std::max({three[0], three[1], three[2]})};
        }
    }
    for (u32 y = 0; y < CHUNK_BLOCKS; ++y)
        for (u32 x = 0; x < CHUNK_BLOCKS; ++x) {
            const Block &a = rows[2 * y][x], &b = rows[2 * y + 1][x], &c = rows[2 * y + 2][x];
            // The margin lifts the top, as smaller is higher: ground between -10 and -50 with a
            // margin of 240 gives a top of -290 and a bottom of -10.
            slot.blocks[y][x] = {std::min({a.top, b.top, c.top}) - grid.margin,
                                 std::max({a.bottom, b.bottom, c.bottom})};
        }
    if (land.visData && grid.isDataUsed) ApplyVisData(*land.visData, chunk, slot);
    slot.top = INFINITE;
    for (const auto& row : slot.blocks)
        for (const Block& block : row)
            slot.top = std::min(slot.top, block.top);
}

void FillBlocks(VisGrid& grid, const MapVisLand& land) {
    const Coord2u dims = land.heights->Dims();
    const i32 chunksX = static_cast<i32>(dims.x / MAP_CHUNK_TILES),
              chunksY = static_cast<i32>(dims.y / MAP_CHUNK_TILES);
    grid.top = INFINITE;
    for (u32 y = 0; y < WINDOW_CHUNKS; ++y)
        for (u32 x = 0; x < WINDOW_CHUNKS; ++x) {
            const Coord2i chunk = {grid.origin.x + static_cast<i32>(x), grid.origin.y + static_cast<i32>(y)};
            const bool isOnMap = chunk.x >= 0 && chunk.y >= 0 && chunk.x < chunksX && chunk.y < chunksY;
            const ChunkSlot* slot = nullptr;
            if (isOnMap) {
                ChunkSlot& cached =
                    grid.cache[static_cast<u32>(chunk.y) % CACHE_SIDE][static_cast<u32>(chunk.x) % CACHE_SIDE];
                // A slot is filled only when it holds another chunk. Changed heights therefore go
                // unnoticed until MapVisReset empties the slots.
                if (cached.chunk != chunk) FillChunk(grid, land, chunk, cached);
                grid.top = std::min(grid.top, cached.top);
                slot = &cached;
            }
            for (u32 row = 0; row < CHUNK_BLOCKS; ++row) {
                Block* dest = &grid.blocks[y * CHUNK_BLOCKS + row][x * CHUNK_BLOCKS];
                if (slot)
                    std::copy_n(slot->blocks[row], CHUNK_BLOCKS, dest);
                else
                    std::fill_n(dest, CHUNK_BLOCKS, WALL);
            }
        }
    // Comes after the chunks and overwrites the outermost blocks, so that lines of sight end
    // there.
    for (u32 i = 0; i < SIDE; ++i)
        grid.blocks[0][i] = grid.blocks[SIDE - 1][i] = grid.blocks[i][0] = grid.blocks[i][SIDE - 1] = BORDER;
}

// ---- Lines of sight ----

// Marks what is seen along a line between two corners of blocks, and answers the first step at which a block was
// hidden. `side` picks the blocks beside a line that runs along an axis. The line carries the height of the horizon,
// which the ground of each block may raise; what ends below it is hidden.
u32 CastRay(VisGrid& grid, Coord2i from, Coord2i to, Coord2i side) {
    // A line at or above this height is above the eye and every top. It can only go on rising, so
    // nothing behind would be seen.
    const f32 limit = std::min(grid.top - 1, grid.eyeHeight);
    const i32 stepX = to.x != from.x ? (to.x > from.x ? 1 : -1) : side.x;
    const i32 stepY = to.y != from.y ? (to.y > from.y ? 1 : -1) : side.y;
    const i32 lengthX = std::abs(to.x - from.x), lengthY = std::abs(to.y - from.y);
    const bool isWide = lengthX >= lengthY;
    const i32 steps = std::max(lengthX, lengthY), rise = std::min(lengthX, lengthY);

    // The block beyond a corner lies on the side to which the line goes.
    i32 x = from.x - (stepX < 0), y = from.y - (stepY < 0);
    // The longer axis moves at each step, the shorter one whenever the error falls below zero: 10
    // by 4 blocks take 10 steps, 4 of which also move sideways.
    i32 error = steps / 2;
    f32 height = grid.eyeHeight, slope = INFINITE;
    bool isUnderWater = false;
    u32 firstHidden = UINT32_MAX;
    for (i32 step = 1; step <= steps; ++step) {
        // Corners may lie one beyond the grid, so the place is held inside it.
        const u32 column = static_cast<u32>(std::clamp<i32>(x, 0, SIDE - 1));
        const u32 row = static_cast<u32>(std::clamp<i32>(y, 0, SIDE - 1));
        const Block& block = grid.blocks[row][column];
        const u32 bit = 1u << column % 32;
        // The first step makes this infinitely low, so the block beside the camera isn't hidden by
        // the line's start.
        height += slope;
        if (height <= block.top) {
            firstHidden = std::min(firstHidden, static_cast<u32>(step));
        } else {
            // A block is seen by its top but hides others only by its lowest ground, so errors
            // show too much rather than too little. With the eye at -1000, a bottom of -700 at
            // step 3 gives a slope of 100. The line passes step 4 at -600 and hides a block there
            // whose top is -240.
            if (block.bottom < height) {
                height = block.bottom;
                if (height <= limit) {
                    // A line that still falls as it leaves the map meets the water beside it.
                    if (slope > 0 && height == WALL.bottom) grid.raw[MAP_VIS_WATER][row][column / 32] |= bit;
                    break;
                }
                slope = (height - grid.eyeHeight) / static_cast<f32>(step);
            }
            // Once the line has dipped to the water, it stays so for all further steps, even where
            // ground rises again.
            isUnderWater |= height >= grid.waterHeight;
            grid.raw[MAP_VIS_BLOCKS][row][column / 32] |= bit;
            if (isUnderWater) grid.raw[MAP_VIS_WATER][row][column / 32] |= bit;
        }
        (isWide ? x : y) += isWide ? stepX : stepY;
        error -= rise;
        if (error < 0) {
            error += steps;
            (isWide ? y : x) += isWide ? stepY : stepX;
        }
    }
    return firstHidden;
}

void CastRays(VisGrid& grid) {
    // Lines only set bits, so those of the last view must go first.
    std::memset(grid.raw, 0, sizeof grid.raw);
    const Coord2i camera = grid.camera;
    const u32 column = static_cast<u32>(camera.x), row = static_cast<u32>(camera.y);
    grid.raw[MAP_VIS_BLOCKS][row][column / 32] |= 1u << column % 32;
    // The camera's own block has no line through it and is marked by hand, with water if its
    // lowest ground lies at the surface or below.
    if (grid.blocks[row][column].bottom >= grid.waterHeight)
        grid.raw[MAP_VIS_WATER][row][column / 32] |= 1u << column % 32;

    constexpr i32 LAST = SIDE - 1;
    bool wasHiddenNear = false;
    Coord2i target = {LAST, camera.y};
    do {
        // Lines to the far corners of the target, from those of the camera's block that let them cross its side.
        const i32 a = target.x > camera.x || (target.x == camera.x && target.y < camera.y);
        const i32 b = target.y < camera.y || (target.y == camera.y && target.x < camera.x);
        const Coord2i side = {target.x < camera.x ? -1 : 1, target.y < camera.y ? -1 : 1};
        const bool isHiddenNear =
            CastRay(grid, {camera.x - b + 1, camera.y - a + 1}, {target.x + b, target.y + a}, side) <= NEAR_STEPS;
        if (isHiddenNear || wasHiddenNear)  // beside something near, one line would leave gaps
            CastRay(grid, {camera.x + b, camera.y + a}, {target.x - b + 1, target.y - a + 1}, side);
        // Kept for the next target, so the second line is also cast just past the end of something
        // near.
        wasHiddenNear = isHiddenNear;

        // Round the border of the grid: up on the right side, to the left on top, and so on.
        if (target.x == LAST && target.y > 0)
            --target.y;
        else if (target.y == 0 && target.x > 0)
            --target.x;
        else if (target.x == 0 && target.y < LAST)
            ++target.y;
        else
            ++target.x;
    } while (target != Coord2i{LAST, camera.y});
}

// ---- What the camera sees ----

// Bit k of the answer stands for the bits 2k and 2k + 1.
u32 HalveBits(u32 bits) {
    // Joins each pair into its lower bit, then the other lines push the kept bits together: 0110
    // becomes 0101 and then 11.
    bits = (bits | bits >> 1) & 0x55555555;
    bits = (bits | bits >> 1) & 0x33333333;
    bits = (bits | bits >> 2) & 0x0F0F0F0F;
    bits = (bits | bits >> 4) & 0x00FF00FF;
    return (bits | bits >> 8) & 0xFFFF;
}

void FillLevels(VisGrid& grid) {
    // The cull grid counts cells from the origin of the world, so the window's corner is turned
    // into such numbers. Rows there go upwards, hence the reversed index below.
    const i32 firstColumn = MathFloorToInt(grid.corner.x / BLOCK_DIST);
    const i32 endRow = MathFloorToInt(grid.corner.y / BLOCK_DIST);
    GrCellSpan spans[SIDE];  // from the bottom up
    GrCullGrid({BLOCK_DIST, BLOCK_DIST}, endRow - static_cast<i32>(SIDE), spans, nullptr);

    for (u32 type = 0; type < MAP_VIS_TYPES; ++type) {
        u32* level = grid.levels[type];
        for (u32 y = 0; y < SIDE; ++y) {
            const GrCellSpan& span = spans[SIDE - 1 - y];
            const i32 first = std::clamp<i32>(span.first - firstColumn, 0, SIDE);
            const i32 end = std::clamp<i32>(span.end - firstColumn, 0, SIDE);
            for (u32 word = 0; word < ROW_WORDS; ++word) {
                const i32 from = std::clamp<i32>(first - static_cast<i32>(word * 32), 0, 32);
                const i32 to = std::clamp<i32>(end - static_cast<i32>(word * 32), 0, 32);
                // Sets the bits from `from` up to but not including `to`, in 64 bits because `to`
                // may be 32. A span from 40 to 70 gives nothing in word 0, 0xFFFFFF00 in word 1
                // and 0x3F in word 2.
                const u64 mask = to > from ? (u64(1) << to) - (u64(1) << from) : 0;
                level[y * ROW_WORDS + word] = grid.raw[type][y][word] & static_cast<u32>(mask);
            }
        }
        // A bit of a coarser level is set if any of the four below it is, so no visible block gets
        // lost on the way up.
        for (u32 i = 1; i < MAP_VIS_MIP_LEVELS; ++i) {
            const u32* source = grid.levels[type] + LevelStart(i - 1);
            u32* dest = grid.levels[type] + LevelStart(i);
            const u32 sourceWords = LevelRowWords(i - 1), destWords = LevelRowWords(i);
            for (u32 y = 0; y < LevelSide(i); ++y, source += 2 * sourceWords, dest += destWords) {
                std::fill_n(dest, destWords, 0);
                // Two words from neighbouring rows give 16 bits; even words fill the lower half of
                // the result, odd ones the upper.
                for (u32 word = 0; word < sourceWords; ++word)
                    dest[word / 2] |= HalveBits(source[word] | source[sourceWords + word]) << word % 2 * 16;
            }
        }
    }
}

}  // namespace

// The eye's chunk sits 12 chunks from the left and top of the window. Near the map's edge the
// origin turns negative: tile 100 lies in chunk 3 and gives -9. FillBlocks puts walls there.
Coord2i MapVisFindOrigin(const Rect4f& mapRect, const Coord3f& eye) {
    const Coord2u tile = PartitionFindTile(mapRect, {eye.x, eye.y});
    return {static_cast<i32>(tile.x / MAP_CHUNK_TILES) - CAMERA_CHUNK,
            static_cast<i32>(tile.y / MAP_CHUNK_TILES) - CAMERA_CHUNK};
}

void MapVisReset() {
    VisGrid& grid = Grid();
    // No chunk of the map is numbered -1, so each slot is filled anew when it is next needed.
    for (auto& row : grid.cache)
        for (ChunkSlot& slot : row)
            slot.chunk = {-1, -1};
    grid.eyeHeight = grid.top = INFINITE;
    // This also drops a margin set by MapVisDataLoad, so a reset has to come before that load.
    grid.margin = DEFAULT_MARGIN;
}

bool MapVisUpdate(const MapVisLand& land, const Coord3f& eye, f32 waterHeight, bool* isWaterVisible) {
    VisGrid& grid = Grid();
    const Rect4f& rect = land.rect;
    bool isChanged = false;
    const Coord2i origin = MapVisFindOrigin(rect, eye);
    if (origin != grid.origin || grid.top == INFINITE) {
        grid.origin = origin;
        grid.corner = {rect.left + static_cast<f32>(origin.x) * MAP_CHUNK_DIST,
                       rect.top - static_cast<f32>(origin.y) * MAP_CHUNK_DIST};
        FillBlocks(grid, land);
        // Forces the lines to be cast below, as any eye is higher than this.
        grid.eyeHeight = INFINITE;
        isChanged = true;
    }
    const Coord2u tile = PartitionFindTile(rect, {eye.x, eye.y});
    constexpr i32 TILES = MAP_CHUNK_TILES;
    // Places within the window, in blocks: tile 100 with an origin of -9 gives (100 + 288) / 2 =
    // 194.
    const Coord2i camera = {(static_cast<i32>(tile.x) - origin.x * TILES) / 2,
                            (static_cast<i32>(tile.y) - origin.y * TILES) / 2};
    if (camera != grid.camera || eye.z < grid.eyeHeight || waterHeight != grid.waterHeight) {
        grid.camera = camera;
        // Computed for an eye 50 higher than it is. From z = -1000 the bits hold until the eye
        // rises above -1050; sinking alone doesn't renew them.
        grid.eyeHeight = eye.z - EYE_RISE;
        grid.waterHeight = waterHeight;
        CastRays(grid);
        isChanged = true;
    }

    // Done each time, as the camera may turn without moving. Such a turn doesn't count as a change
    // in the answer.
    FillLevels(grid);
    // The coarsest level gathers all bits of the finer ones, so a few words tell whether any water
    // is in view.
    const std::span<const u32> water = MapVisGetLevel(MAP_VIS_WATER, MAP_VIS_MIP_LEVELS - 1);
    *isWaterVisible = std::any_of(water.begin(), water.end(), [](u32 word) { return word != 0; });
    return isChanged;
}

// Holds until the next MapVisUpdate, which fills the levels again; the bits of the lines stay
// untouched.
void MapVisFillAll() {
    std::memset(Grid().levels, 0xFF, sizeof Grid().levels);
}

void MapVisToggleHeightData() {
    // The reset would put the default margin in place of the map's own, so it is carried over.
    const f32 margin = Grid().margin;
    Grid().isDataUsed = !Grid().isDataUsed;
    MapVisReset();
    Grid().margin = margin;
}

std::span<const u32> MapVisGetLevel(u32 visType, u32 level) {
    ASSERT(visType < MAP_VIS_TYPES && level < MAP_VIS_MIP_LEVELS);
    return {Grid().levels[visType] + LevelStart(level), LevelSide(level) * LevelRowWords(level)};
}

// Takes places within the window, with rows counted from the top. The last value tells whether the
// block is in the camera's view, not just on a free line.
MapVisBlock MapVisGetBlock(u32 x, u32 y) {
    const VisGrid& grid = Grid();
    const Block& block = grid.blocks[y][x];
    return {{grid.corner.x + static_cast<f32>(x) * BLOCK_DIST, grid.corner.y - static_cast<f32>(y) * BLOCK_DIST},
            block.top,
            block.bottom,
            (grid.levels[MAP_VIS_BLOCKS][y * ROW_WORDS + x / 32] >> x % 32 & 1) != 0};
}

Coord2u MapVisGetCameraBlock() {
    return {static_cast<u32>(Grid().camera.x), static_cast<u32>(Grid().camera.y)};
}

// ---- The map's own heights ----

CMapVisData* MapVisDataLoad(const Rect4f& mapRect, std::span<const u8> data) {
    CByteReader reader(data);
    if (reader.Read<u32>() != MAP_VIS_DATA_MAGIC || reader.Read<u32>() != MAP_VIS_DATA_VERSION) return nullptr;
    const f32 margin = reader.Read<f32>();
    const u32 bytes = reader.Read<u32>();
    const std::span<const u8> heights = reader.Bytes(bytes);
    // One test after all reads covers a chunk that is too short, before the shared margin is
    // changed.
    if (!reader.IsOk()) return nullptr;
    Grid().margin = margin;
    auto* visData = new CMapVisData;
    visData->chunks = {MathRoundToUnsigned(mapRect.Width() / MAP_CHUNK_DIST),
                       MathRoundToUnsigned(mapRect.Height() / MAP_CHUNK_DIST)};
    visData->heights.Append(heights);
    return visData;
}

void MapVisDataDestroy(CMapVisData* data) {
    delete data;
}

const MapChunkKind g_mapVisDataChunk = {
    .name = "VisData",
    .create = [](CMap&, Size2f) {},
    .destroy = [](CMap& map) { MapVisDataDestroy(std::exchange(map.visData, nullptr)); },
    .load =
        [](CMap& map, const MapChunkSource& source) {  // without it more is drawn, and nothing is missing
            // On damaged data this stays null, and FillChunk then goes by the ground and the
            // margin alone.
            map.visData = MapVisDataLoad(map.params.rect, source.data);
            return true;
        },
};
