/*
 * Sets up the map's rectangle, flags and guid, from a chunk or for a new map of a given size.
 * MapParamsDefault also switches the lighting mode, but MapParamsLoad doesn't, so
 * MapParamsApplyLighting has to follow a load.
 */
#include "Map/MapParams.h"

#include "Base/ByteReader.h"
#include "Base/Math.h"
#include "Base/Str.h"
#include "Map/MapFile.h"
#include "Map/MapInternal.h"
#include "Model/MdlApi.h"

namespace {

constexpr std::size_t OLD_SIZE = 16;  // of a form that is no longer read

// The version sits in the top byte of the flags: 3 is stored as 0x03000000.
constexpr u32 PARAMS_VERSION_SHIFT = 24;
constexpr u32 PARAMS_VERSION = 3;  // from here on models are lit the new way

}  // namespace

void MapParamsDefault(MapParams& params, Size2f dims) {
    const u32 chunksX = MathRoundToUnsigned(dims.width / MAP_CHUNK_DIST);
    const u32 chunksY = MathRoundToUnsigned(dims.height / MAP_CHUNK_DIST);
    ASSERT(static_cast<f32>(chunksX) * MAP_CHUNK_DIST == dims.width);
    ASSERT(static_cast<f32>(chunksY) * MAP_CHUNK_DIST == dims.height);
    // The halving is in whole chunks, so an odd count puts the extra one on the far side: 5 chunks
    // run from -2 to 3.
    const f32 left = -static_cast<f32>(chunksX / 2) * MAP_CHUNK_DIST;
    const f32 bottom = -static_cast<f32>(chunksY / 2) * MAP_CHUNK_DIST;
    params.rect = {left, bottom, left + dims.width, bottom + dims.height};
    params.flags = PARAMS_VERSION << PARAMS_VERSION_SHIFT | MAP_PARAMS_FLAG_NEW_LIGHTING;
    params.guid = {};
    ModelSetLightingMode(1);
}

u32 MapParamsGetNameKey(const char16_t* fileName) {
    // An empty name would make `fileName + 1` point past its terminator.
    ASSERT(fileName[0]);
    return StrHashI(fileName + 1) * 2 ^ StrHashI(fileName);
}

bool MapParamsLoad(MapParams& params, const char16_t* fileName, std::span<const u8> data) {
    if (data.size() == OLD_SIZE) return false;
    CByteReader reader(data);
    if (reader.Read<u32>() != MAP_PARAMS_MAGIC || reader.Read<u8>() != MAP_PARAMS_VERSION) return false;
    // Read into a local, so that `params` is unchanged when the answer is false.
    MapParams read = reader.Read<MapParams>();
    if (!reader.IsOk()) return false;
    // Every layer takes its size from here.
    const Rect4f& rect = read.rect;
    constexpr f32 FARTHEST = 128 * MAP_CHUNK_DIST, MAX_SIDE = 63 * MAP_CHUNK_DIST;
    // Written as a negated whole so that a NaN, which fails every comparison, is refused too. A
    // side of 63 chunks passes, one of 64 doesn't.
    if (!(std::abs(rect.left) <= FARTHEST && std::abs(rect.bottom) <= FARTHEST && rect.Width() >= 0 &&
          rect.Height() >= 0 && rect.Width() <= MAX_SIDE && rect.Height() <= MAX_SIDE))
        return false;

    // Version 0 is taken as 1; the top byte is empty then, so the bit can simply be added.
    if (!read.Version()) read.flags |= 1u << PARAMS_VERSION_SHIFT;
    if (read.Version() >= PARAMS_VERSION) read.flags |= MAP_PARAMS_FLAG_NEW_LIGHTING;
    // The guid depends on the file's name: the same data under a name with another key gives
    // another guid.
    for (u32& word : read.guid.words)
        word ^= MapParamsGetNameKey(fileName);
    params = read;
    return true;
}

void MapParamsApplyLighting(const MapParams& params) {
    ModelSetLightingMode(params.Version() >= PARAMS_VERSION);
}

// Converting appends nothing, so the chunk is copied as it is; it only loads the parameters into
// the scratch map for the kinds that come later. The fixed name there affects nothing but the
// scratch guid.
const MapChunkKind g_mapParamsChunk = {
    .name = "Map Parameters",
    .create = [](CMap& map, Size2f dims) { MapParamsDefault(map.params, dims); },
    .load = [](CMap& map,
               const MapChunkSource& source) { return MapParamsLoad(map.params, source.fileName, source.data); },
    .convert = [](CMap& scratch, const MapChunkSource& source,
                  TArray<u8>*) { return MapParamsLoad(scratch.params, u"FILT", source.data); },
};
