/*
 * Loads cube textures that belong to places on the map and picks one for a position.
 * CubeMapDataImport reads the samples between a start and an end stage, and gives back the whole
 * object or null. The object owns its samples' textures and the grey one, so a handle from
 * CubeMapGetTexture is borrowed and ends with the object, while one from CubeMapGetGlobal is the
 * caller's to close.
 */
#include "Map/CubeMap.h"

#include <limits>

#include "Base/Log.h"
#include "Graphics/GrTexture.h"
#include "Image/GrImage.h"
#include "Map/MapFile.h"
#include "Map/MapInternal.h"

namespace {

// A picture that can't be read gives a white cube instead of a failure, so that one bad sample
// doesn't keep the map from loading.
HGrTextureCube ReadTexture(std::span<const u8> data) {
    GrTextureCubeDesc desc;
    if (!GrImageReadCube(data, &desc.bits, &desc.format, &desc.dims, &desc.levels)) {
        LogMsg(LOG_ERROR, "Failed to load cubeMap sample cube texture data.");
        return GrBuildColorTextureCube(0xFFFFFFFF, 0);
    }
    const HGrTextureCube texture = GrTextureCubeCreate(desc);
    GrImageFree(desc.bits);
    return texture;
}

bool ReadSamples(CByteReader& reader, std::vector<CubeMapSample>& samples) {
    const u32 count = reader.Read<u16>();
    for (u32 i = 0; i < count && reader.IsOk(); ++i) {
        const u32 bytes = reader.Read<u32>();
        CubeMapSample sample;
        sample.position = reader.Read<Coord3f>();
        sample.flags = reader.Read<u32>();
        const std::span<const u8> data = reader.Bytes(bytes);
        // Checked before the texture is made, so that a sample cut short leaves no handle behind.
        // CubeMapDestroy closes those already in the list.
        if (!reader.IsOk()) return false;
        sample.texture = ReadTexture(data);
        samples.push_back(sample);
    }
    return reader.IsOk();
}

}  // namespace

CCubeMaps* CubeMapCreate() {
    return new CCubeMaps;
}

CCubeMaps* CubeMapDataImport(std::span<const u8> data) {
    CByteReader reader(data);
    if (reader.Read<u32>() != CUBE_MAP_MAGIC || reader.Read<u32>() != CUBE_MAP_VERSION) return nullptr;
    CCubeMaps* cubeMaps = CubeMapCreate();
    if (MsChunkRead(MAP_STAGE_STRIP, reader, 0) && ReadSamples(reader, cubeMaps->samples) &&
        MsChunkRead(MAP_STAGE_STRIP, reader, MS_CHUNK_END))
        return cubeMaps;
    CubeMapDestroy(cubeMaps);
    return nullptr;
}

void CubeMapDestroy(CCubeMaps* cubeMaps) {
    for (const CubeMapSample& sample : cubeMaps->samples)
        HandleClose(sample.texture);
    if (cubeMaps->grey) HandleClose(cubeMaps->grey);
    delete cubeMaps;
}

HGrTextureCube CubeMapGetTexture(CCubeMaps& cubeMaps, const Coord3f& position) {
    const CubeMapSample* nearest = nullptr;
    f32 nearestSq = std::numeric_limits<f32>::infinity();
    for (const CubeMapSample& sample : cubeMaps.samples) {
        const Coord3f away = sample.position - position;
        const f32 distSq = MathDot(away, away);
        // The first sample is taken whatever its distance, so a list that isn't empty yields a
        // texture. Of two equally far, the earlier stays.
        if (distSq >= nearestSq && nearest) continue;
        nearest = &sample;
        nearestSq = distSq;
    }
    if (nearest) return nearest->texture;
    if (!cubeMaps.grey) cubeMaps.grey = GrBuildColorTextureCube(0xFF808080, 0);
    return cubeMaps.grey;
}

HGrTextureCube CubeMapGetGlobal(const CCubeMaps* cubeMaps, u32 kind) {
    // The first sample alone is asked for the flag.
    if (kind != 1 || !cubeMaps || cubeMaps->samples.empty() || !(cubeMaps->samples[0].flags & CUBE_MAP_GLOBAL))
        return {};
    return {HandleDuplicate(cubeMaps->samples[0].texture)};
}

const MapChunkKind g_mapCubeMapChunk = {
    .name = "CubeMap",
    .create = [](CMap& map, Size2f) { map.cubeMaps = CubeMapCreate(); },
    .destroy = [](CMap& map) { CubeMapDestroy(std::exchange(map.cubeMaps, nullptr)); },
    .load =
        [](CMap& map, const MapChunkSource& source) {
            map.cubeMaps = CubeMapDataImport(source.data);
            return map.cubeMaps != nullptr;
        },
};
