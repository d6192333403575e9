/*
 * Rewrites travelling terrain data in the expanded form that TrnImport reads. TrnBloat runs the
 * steps of a table in order over one Context, where each takes its input from the shared reader
 * and appends to the same output. The header step supplies the dimensions and the sun's elevation,
 * and the heights step the samples, so the steps that use them must come later. The first step
 * that fails ends the work, and what was appended until then stays in the output.
 */
#include <cmath>

#include "Map/MapFile.h"
#include "Map/MsChunk.h"
#include "Map/Terrain/TrnCodec.h"
#include "Map/Terrain/TrnData.h"

// From the terrain as it travels to the one that is loaded.

namespace {

struct Context {
    Rect4f mapRect;
    CByteReader reader;
    TArray<u8>& out;
    Coord2u dims;
    f32 sunElevation = 0;
    TArray<f32> heights;

    u32 Samples() const { return dims.x * dims.y; }
    // No length is asked for here, so a step must consume exactly its own bytes or the next tag
    // won't be found.
    bool Begin(u32 tag) { return MsChunkRead(MAP_STAGE_STRIP, reader, tag); }
    bool Copy(u32 tag, u32 bytes) {
        // Checked before anything is written, so input that is too short adds no chunk.
        if (!Begin(tag) || reader.Left() < bytes) return false;
        MsChunkWrite(MAP_STAGE_BLOAT, tag, bytes, nullptr, &out);
        out.Append(reader.Bytes(bytes));
        return true;
    }
};

bool BloatSignature(Context& context) {
    const u32 magic = context.reader.Read<u32>(), version = context.reader.Read<u32>();
    if (magic != TRN_DATA_MAGIC || version != TRN_DATA_VERSION) return false;
    CByteWriter writer(context.out);
    writer.Write(magic);
    writer.Write(version);
    return true;
}

bool BloatHeader(Context& context) {
    if (!context.Begin(TRN_DATA_HEADER)) return false;
    const auto stored = context.reader.Read<TrnFileHeader>();
    // The top two bits of viewRange must be 10, and the other six count chunks: 0x88 means a view
    // of 8 chunks.
    if (!context.reader.IsOk() || (stored.viewRange & 0xC0) != 0x80 || stored.tileSide != XY_DIST) return false;
    // The last indices are stored, so 7 means 8 chunks. A lastChunkY of 255 wraps to 0 rows, which
    // is turned away below.
    const Coord2u dims = {(stored.lastChunkX + 1u) * MAP_CHUNK_TILES, (stored.lastChunkY + 1u) % 256 * MAP_CHUNK_TILES};
    // An exact comparison: the map's sides must be whole numbers of tiles and equal to these
    // dimensions. ImportHeader asks the same of the expanded data.
    if (static_cast<f32>(dims.x) * XY_DIST != context.mapRect.Width()) return false;
    if (static_cast<f32>(dims.y) * XY_DIST != context.mapRect.Height()) return false;
    if (!dims.y || dims.x * dims.y > TRN_MAX_SAMPLES) return false;
    context.dims = dims;
    // A stored 254 comes to about 1.5708, a right angle in radians.
    context.sunElevation = static_cast<f32>(stored.sunElevation) * 282.74334716796875f / 45720;

    MsChunkWrite(MAP_STAGE_BLOAT, TRN_DATA_HEADER, sizeof(TrnFileHeaderExpanded), nullptr, &context.out);
    // The light factors are bytes that span 0 to 2, so 255 becomes 2.0.
    CByteWriter(context.out)
        .Write(TrnFileHeaderExpanded{.dims = dims,
                                     .viewDistance = static_cast<f32>(stored.viewRange & 0x3F) * MAP_CHUNK_DIST,
                                     .sunElevation = context.sunElevation,
                                     .shadowColor = stored.shadowColor,
                                     .ambient = static_cast<f32>(stored.ambient) * 2 / 255,
                                     .diffuse = static_cast<f32>(stored.diffuse) * 2 / 255});
    return true;
}

bool BloatHeights(Context& context) {
    if (!context.Begin(TRN_DATA_HEIGHTS)) return false;
    // The decoder finds the end of the packed heights by itself and moves the reader there. The
    // samples stay in the context for BloatIntensity.
    if (!TrnCodecHeightDecode(context.dims, context.reader, &context.heights)) return false;
    MsChunkWrite(MAP_STAGE_BLOAT, TRN_DATA_HEIGHTS, context.Samples() * u32{sizeof(f32)}, nullptr, &context.out);
    CByteWriter(context.out).WriteArray<f32>(context.heights.Span());
    return true;
}

bool BloatTiles(Context& context) {
    return context.Copy(TRN_DATA_TILES, context.Samples());
}

// A count of 8 bits, a width of 3, and as many values of that width.
bool BloatTable(Context& context, u32 tag) {
    if (!context.Begin(tag)) return false;
    CTrnBitReader bits(context.reader.Rest());
    const u32 count = bits.Read(8);
    if (!count) return context.reader.Skip(1);
    // The 11 bits of the head count too: 10 values of 6 bits make 71 bits, so 9 bytes. Expanded
    // they take 11, one for the count and one for each value.
    const u32 width = bits.Read(3), bytes = (11 + count * width + 7) / 8;
    if (!width || bytes > context.reader.Left()) return false;
    MsChunkWrite(MAP_STAGE_BLOAT, tag, count + 1, nullptr, &context.out);
    context.out.Add(static_cast<u8>(count));
    for (u32 i = 0; i < count; ++i)
        context.out.Add(static_cast<u8>(bits.Read(width)));
    return context.reader.Skip(bytes);
}

bool BloatTileTypes(Context& context) {
    return BloatTable(context, TRN_DATA_TILE_TYPES);
}

bool BloatTileIds(Context& context) {
    return BloatTable(context, TRN_DATA_TILE_IDS);
}

bool BloatVariations(Context& context) {
    // Two bits for each tile, so four tiles share a byte.
    return context.Copy(TRN_DATA_VARIATIONS, context.Samples() / 4);
}

bool BloatIntensity(Context& context) {
    MsChunkWrite(MAP_STAGE_BLOAT, TRN_DATA_INTENSITY, context.Samples(), nullptr, &context.out);
    // Nothing is read for this chunk, as it follows from the heights and the sun. An elevation of
    // 0 gives light along x, a right angle light straight along z.
    const Coord3f light = {std::cos(context.sunElevation), 0, std::sin(context.sunElevation)};
    TrnTexComputeIntensity(context.dims, light, context.heights.Span(), context.out.Append(context.Samples()));
    return true;
}

bool BloatShadows(Context& context) {
    TrnShadowStore shadows;
    const Coord2u gridDims = {context.dims.x / MAP_CHUNK_TILES, context.dims.y / MAP_CHUNK_TILES};
    if (!context.Begin(TRN_DATA_SHADOWS) || !TrnMapReadShadows(gridDims, context.reader, &shadows)) return false;
    u32 length;
    // The size isn't known until the shadows are written, so the chunk starts with length 0 and
    // MsChunkEnd completes it through the saved position.
    MsChunkWrite(MAP_STAGE_BLOAT, TRN_DATA_SHADOWS, 0, &length, &context.out);
    TrnMapWriteShadows(shadows, &context.out);
    MsChunkEnd(MAP_STAGE_BLOAT, length, &context.out);
    return true;
}

bool BloatShiny(Context& context) {
    // This chunk may be absent. Looking with a copy leaves the real reader before the tag, where
    // either Copy or BloatEnd needs it.
    CByteReader ahead = context.reader;
    return !MsChunkRead(MAP_STAGE_STRIP, ahead, TRN_DATA_SHINY) || context.Copy(TRN_DATA_SHINY, TRN_SHINY_BYTES);
}

bool BloatEnd(Context& context) {
    if (!context.Begin(MS_CHUNK_END)) return false;
    MsChunkWrite(MAP_STAGE_BLOAT, MS_CHUNK_END, 0, nullptr, &context.out);
    return true;
}

// The order is that of the chunks in both forms of the data, so a step can't be moved alone.
constexpr struct {
    bool (*run)(Context& context);
    f32 cost;
} STEPS[] = {
    {BloatSignature, 0.04f}, {BloatHeader, 0.1f},  {BloatHeights, 0.1f},    {BloatTiles, 0.1f},
    {BloatTileTypes, 0.1f},  {BloatTileIds, 0.1f}, {BloatVariations, 0.1f}, {BloatIntensity, 0.1f},
    {BloatShadows, 0.1f},    {BloatShiny, 0.04f},  {BloatEnd, 0.04f},
};

}  // namespace

bool TrnBloat(const Rect4f& mapRect, std::span<const u8> stripData, CMsProgress& progress, TArray<u8>* out) {
    Context context = {mapRect, CByteReader(stripData), *out, {}, 0, {}};
    for (const auto& step : STEPS) {
        progress.Push(step.cost);
        const bool isOk = step.run(context);
        // Popped before the result is looked at, so that a failure leaves the progress balanced.
        progress.Pop();
        if (!isOk) return false;
    }
    return true;
}
