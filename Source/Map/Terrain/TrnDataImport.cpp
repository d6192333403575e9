/*
 * Builds a terrain from expanded data by running a table of steps over one reader. The header step
 * creates the terrain, and each later step fills in a part of it or checks it against what was
 * read before. Until the end the context owns the terrain, so any failure on the way destroys it.
 * After the steps the caller's names are matched to the ground textures, and then ownership passes
 * to the caller.
 */
#include <algorithm>
#include <memory>

#include "Map/MapFile.h"
#include "Map/MsChunk.h"
#include "Map/Terrain/TrnData.h"

// From the expanded data to a terrain.

namespace {

struct Context {
    const Rect4f& mapRect;
    const u32 flags;
    CByteReader reader;
    // Null until ImportHeader has succeeded; the later steps use it without asking.
    std::unique_ptr<CTerrain> terrain = nullptr;

    // A chunk of at least that many bytes.
    bool Begin(u32 tag, u32 bytes) {
        u32 length;
        return MsChunkRead(MAP_STAGE_BLOAT, reader, tag, &length) && length >= bytes;
    }
};

bool ImportSignature(Context& context) {
    const u32 magic = context.reader.Read<u32>();
    return magic == TRN_DATA_MAGIC && context.reader.Read<u32>() == TRN_DATA_VERSION;
}

bool ImportHeader(Context& context) {
    if (!context.Begin(TRN_DATA_HEADER, sizeof(TrnFileHeaderExpanded))) return false;
    const auto stored = context.reader.Read<TrnFileHeaderExpanded>();
    const Coord2u dims = stored.dims;
    const f32 elevation = stored.sunElevation, ambient = stored.ambient, diffuse = stored.diffuse;
    constexpr f32 RIGHT_ANGLE = 1.5707964f, MAX_VIEW = 1e6f;
    // Multiplied in 64 bits, because 65536 x 65536 would wrap to 0 in 32 and pass.
    if (!dims.x || !dims.y || u64{dims.x} * dims.y > TRN_MAX_SAMPLES) return false;
    if (dims.x % MAP_CHUNK_TILES || dims.y % MAP_CHUNK_TILES) return false;
    // Written as negated comparisons so that NaN fails as well. An infinite view distance passes
    // and is capped at MAX_VIEW below.
    if (!(stored.viewDistance >= 0) || !(elevation >= 0 && elevation <= RIGHT_ANGLE)) return false;
    // Queries go by the rectangle, and the grids behind them by the dimensions.
    if (static_cast<f32>(dims.x) * XY_DIST != context.mapRect.Width()) return false;
    if (static_cast<f32>(dims.y) * XY_DIST != context.mapRect.Height()) return false;

    // Comes after the checks, since the constructor takes memory for all grids by these
    // dimensions.
    context.terrain = std::make_unique<CTerrain>(dims, context.flags, context.mapRect);
    CTerrain& terrain = *context.terrain;
    TrnSetRange(terrain, std::min(f32{stored.viewDistance}, MAX_VIEW));
    // The order of the arguments matters: std::max answers the first when the comparison is false,
    // so a NaN becomes 0.01.
    TrnTexSetAmbient(terrain, std::max(0.01f, ambient));
    TrnTexSetSunElevation(terrain, elevation);
    TrnTexSetShadowColor(terrain, stored.shadowColor);
    TrnTexSetDiffuse(terrain, std::max(0.01f, diffuse));
    return true;
}

// The values lie chunk after chunk, as the grid keeps them. The last column and row repeat those before them.
template <class T>
bool ImportGrid(Context& context, u32 tag, TMapGrid<T>* grid) {
    const std::span<T> values = grid->FullBlocks();
    if (!context.Begin(tag, static_cast<u32>(values.size_bytes()))) return false;
    if (!context.reader.ReadTo(values.data(), values.size_bytes())) return false;
    const auto [width, height] = grid->Dims();
    for (u32 y = 0; y < height; ++y)
        grid->At(width, y) = grid->At(width - 1, y);
    // Runs to x == width, so the corner is copied from the column filled just above. The column
    // must therefore come first.
    for (u32 x = 0; x <= width; ++x)
        grid->At(x, height) = grid->At(x, height - 1);
    return true;
}

bool ImportHeights(Context& context) {
    TMapGrid<f32>& heights = context.terrain->map.heights;
    if (!ImportGrid(context, TRN_DATA_HEIGHTS, &heights)) return false;
    constexpr f32 LIMIT = 0x1p31f;  // of what the stored form can hold
    // NaN fails both comparisons and is turned away too. The ranges are computed from these
    // values, so they are checked first.
    if (!std::ranges::all_of(heights.FullBlocks(), [](f32 z) { return z >= -LIMIT && z <= LIMIT; })) return false;
    TrnMapComputeAllRanges(*context.terrain);
    return true;
}

bool ImportTiles(Context& context) {
    return ImportGrid(context, TRN_DATA_TILES, &context.terrain->map.tiles);
}

bool ImportTileTypes(Context& context) {
    CByteReader& reader = context.reader;
    // The count is an argument and so is read before ReadArray takes the values that follow it.
    return context.Begin(TRN_DATA_TILE_TYPES, 1) &&
           reader.ReadArray(&context.terrain->map.tileTypes, reader.Read<u8>());
}

bool ImportTileIds(Context& context) {
    if (!context.Begin(TRN_DATA_TILE_IDS, 1)) return false;
    TrnMap& map = context.terrain->map;
    // The top bit of each id is dropped: 0x85 becomes 5.
    for (const u8 id : context.reader.Bytes(context.reader.Read<u8>()))
        map.tileIds.Add(id & 0x7F);
    const u32 count = std::min(map.tileIds.Count(), map.tileTypes.Count());
    // A tile is an index into both tables, so the shorter one sets the limit: 5 ids and 4 types
    // allow 0 to 3. This needs the tiles and their types to be imported already.
    return context.reader.IsOk() && std::ranges::all_of(map.tiles.FullBlocks(), [=](u8 tile) { return tile < count; });
}

bool ImportVariations(Context& context) {
    constexpr u32 ROW_BYTES = MAP_CHUNK_TILES / 4;
    CTerrain& terrain = *context.terrain;
    const u32 stride = terrain.dims.x / 4;
    if (!context.Begin(TRN_DATA_VARIATIONS, stride * terrain.dims.y)) return false;
    // The data lies chunk after chunk but the map keeps whole rows, so each chunk row is placed by
    // itself. With 32 tiles to a chunk and two chunks across, stride is 16, and row 1 of the
    // second chunk goes to 16 + 8 = 24.
    for (u32 chunkY = 0; chunkY < terrain.gridDims.y; ++chunkY)
        for (u32 chunkX = 0; chunkX < terrain.gridDims.x; ++chunkX)
            for (u32 y = 0; y < MAP_CHUNK_TILES; ++y)
                context.reader.ReadTo(
                    &terrain.map.variations[(chunkY * MAP_CHUNK_TILES + y) * stride + chunkX * ROW_BYTES], ROW_BYTES);
    return context.reader.IsOk();
}

bool ImportIntensity(Context& context) {
    return ImportGrid(context, TRN_DATA_INTENSITY, &context.terrain->map.intensity);
}

bool ImportShadows(Context& context) {
    u32 length;
    if (!MsChunkRead(MAP_STAGE_BLOAT, context.reader, TRN_DATA_SHADOWS, &length)) return false;
    // Limits the parsing to the chunk's own length, so shadow runs can't reach into the chunk that
    // follows.
    CByteReader part = context.reader.Part(length);
    return TrnMapReadShadows(context.terrain->gridDims, part, &context.terrain->map.shadows);
}

bool ImportShiny(Context& context) {
    // The chunk is optional, so a copy of the reader looks for the tag and the real one stays put
    // when it is missing.
    CByteReader ahead = context.reader;
    if (!MsChunkRead(MAP_STAGE_BLOAT, ahead, TRN_DATA_SHINY)) return true;
    if (!context.Begin(TRN_DATA_SHINY, TRN_SHINY_BYTES)) return false;
    CByteReader& reader = context.reader;
    reader.Skip(1);
    // One byte is passed over and four floats follow, which makes the 17 of TRN_SHINY_BYTES. They
    // are read in separate declarators because their order in the data differs from that of the
    // arguments below.
    const f32 normalScale = reader.Read<f32>(), height = reader.Read<f32>();
    const f32 scale = reader.Read<f32>(), strength = reader.Read<f32>();
    TrnTexSetShiny(*context.terrain, nullptr, strength, scale, normalScale, height);
    return true;
}

bool ImportEnd(Context& context) {
    return MsChunkRead(MAP_STAGE_BLOAT, context.reader, MS_CHUNK_END);
}

// Follows the order of the chunks in the data, which TrnBloat writes in the same sequence.
constexpr struct {
    bool (*run)(Context& context);
    f32 cost;
} STEPS[] = {
    {ImportSignature, 0.04f}, {ImportHeader, 0.1f},  {ImportHeights, 0.1f},    {ImportTiles, 0.1f},
    {ImportTileTypes, 0.1f},  {ImportTileIds, 0.1f}, {ImportVariations, 0.1f}, {ImportIntensity, 0.12f},
    {ImportShadows, 0.12f},   {ImportShiny, 0.04f},  {ImportEnd, 0.12f},
};

}  // namespace

CTerrain* TrnImport(const Rect4f& mapRect, u32 flags, std::span<const u8> data, const MapNames& names,
                    CMsProgress& progress) {
    Context context = {mapRect, flags, CByteReader(data)};
    for (const auto& step : STEPS) {
        progress.Push(step.cost);
        const bool isOk = step.run(context);
        progress.Pop();
        if (!isOk) return nullptr;
    }
    CTerrain& terrain = *context.terrain;
    std::span<const std::u16string> tiles = names;
    // With this flag the first name is the shiny texture. The values set by ImportShiny are passed
    // back unchanged, and the name is cut off so that the others line up with the tile indices.
    if (flags & MAP_PARAMS_FLAG_SHINY && !tiles.empty()) {
        const TrnTex& tex = terrain.tex;
        TrnTexSetShiny(terrain, tiles[0].c_str(), tex.shinyStrength, tex.shinyScale, tex.shinyNormalScale,
                       tex.shinyHeight);
        tiles = tiles.subspan(1);
    }
    const bool areSomeMissing = tiles.size() < terrain.map.tileIds.Count();
    // When there are fewer names than ids, one more place is counted: 63 names for 63 ids pass,
    // but 63 names for 64 ids make 64 and fail.
    if (tiles.size() + areSomeMissing > TRN_MAX_TILES) return nullptr;
    TrnTexSetTiles(terrain, tiles);
    // From here the caller owns the terrain and ends it with TrnFree.
    return context.terrain.release();
}
