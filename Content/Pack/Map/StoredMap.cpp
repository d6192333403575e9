#include "Pack/Map/StoredMap.h"

#include <algorithm>
#include <cmath>

#include "Base/Math.h"
#include "Base/Riff.h"
#include "Map/MapParams.h"
#include "Map/MapPath.h"
#include "Map/MapVis.h"
#include "Map/Occluders.h"

std::vector<u8> CStoredMap::Write(EMapStage stage) const {
    constexpr u32 DEPENDENCIES = 1u << 24;
    const HRiff riff = RiffCreate(RIFF_TYPE_MAP_PART);
    const auto add = [riff](u32 id, auto write) {
        write(RiffChunkLockWrite(riff, id));
        RiffChunkUnlockWrite(riff, id);
    };
    const StoredChunk header = CChunkWriter().Write(MAP_FILE_MAGIC).Write(MAP_FILE_VERSION).Take();
    for (u32 kind = 0; kind < MAP_CHUNKS; ++kind) {
        const StoredChunk& chunk = kind == MAP_CHUNK_HEADER && m_chunks[kind].data.empty() ? header : m_chunks[kind];
        const u32 id = kind | stage << 28;
        if (!chunk.data.empty()) add(id, [&](TArray<u8>& out) { out.Append(std::span(chunk.data)); });
        if (!chunk.names.empty()) add(id | DEPENDENCIES, [&](TArray<u8>& out) { MapPathWrite(chunk.names, &out); });
    }
    TArray<u8> file;
    RiffSerialize(riff, &file);
    HandleClose(riff);
    return {file.begin(), file.end()};
}

StoredChunk StoreMapParams(const MapParams& params, const char16_t* fileName) {
    MapParams stored = params;
    for (u32& word : stored.guid.words)
        word ^= MapParamsGetNameKey(fileName);
    return CChunkWriter().Write(MAP_PARAMS_MAGIC).Write(MAP_PARAMS_VERSION).Write(stored).Take();
}

StoredChunk StoreMapMission(const MapMission& mission) {
    CChunkWriter writer;
    writer.Write(MAP_MISSION_MAGIC).Write(MAP_MISSION_VERSION);
    writer.Write(mission.cameraPosition).Write(mission.cameraDirection);
    for (u32 type = 0; type < MAP_MISSION_START_TYPES; ++type) {
        writer.Write(static_cast<u16>(mission.starts[type].size()));
        for (const MapStartPoint& start : mission.starts[type]) {
            if (type == 2) {
                writer.Write(start.x).Write(start.y);
                continue;
            }
            writer.Write(MapFileStart{.x = static_cast<i32>(start.x),
                                      .y = static_cast<i32>(start.y),
                                      .angle = static_cast<i8>(MathRoundToInt(start.angle * 127 / MATH_PI)),
                                      .value = start.value});
        }
    }
    return writer.Take();
}

StoredChunk StoreMapLights(std::span<const MapLight> lights) {
    CChunkWriter writer;
    writer.Write(MAP_LIGHT_MAGIC).Write(MAP_LIGHT_VERSION).Write(static_cast<u16>(lights.size()));
    for (const MapLight& light : lights)
        writer.Write(MapFileLight{
            .x = MathRoundToInt(light.position.x),
            .y = MathRoundToInt(light.position.y),
            .z = MathRoundToInt(light.position.z),
            .nearRange = MathRoundToUnsigned(light.nearRange),
            .farRange = MathRoundToUnsigned(light.farRange),
            .color = {light.color.blue, light.color.green, light.color.red},
            .intensity = static_cast<u8>(MathRoundToUnsigned((light.intensity - MAP_LIGHT_MIN) / MAP_LIGHT_STEP))});
    return writer.Take();
}

StoredChunk StoreLocations(const CLocations& locations) {
    CChunkWriter writer;
    writer.Write(LOCATIONS_MAGIC).Write(LOCATIONS_VERSION);
    for (u8 list = 0; list < 2; ++list) {
        writer.Write(list).Write(static_cast<u16>(locations.lists[list].size()));
        for (const LocationRecord& record : locations.lists[list]) {
            const f32 turns = record.angle / (2 * MATH_PI);
            writer.Write(
                MapFileLocation{.x = record.x,
                                .y = record.y,
                                .angle = static_cast<u8>(MathRoundToUnsigned((turns - std::floor(turns)) * 256)),
                                .value = static_cast<u16>(MathRoundToUnsigned(record.value))});
        }
    }
    return writer.Write<u8>(MS_CHUNK_END).Take();
}

StoredChunk StoreMapSounds(const char16_t* defaultA, const char16_t* defaultB,
                           std::span<const StoredEmitter> emitters) {
    CChunkWriter writer;
    const auto add = [&writer](const char16_t* name) { return name ? writer.AddName(name) : MAP_FILE_NO_NAME; };
    writer.Write(MAP_SOUND_MAGIC).Write(MAP_SOUND_VERSION).Write<u8>(0);
    writer.Write(add(defaultA));
    writer.Write(add(defaultB));
    writer.Write<u8>(1).Write(static_cast<u16>(emitters.size()));
    for (const StoredEmitter& emitter : emitters)
        writer.Write(MapFileEmitter{.soundA = add(emitter.soundA),
                                    .soundB = add(emitter.soundB),
                                    .at = emitter.at,
                                    .inner = emitter.inner,
                                    .outer = emitter.outer,
                                    .middle = emitter.middle});
    return writer.Write<u8>(MS_CHUNK_END).Take();
}

StoredChunk StoreCubeMap(const Coord3f& place, std::span<const u8> picture) {
    CChunkWriter writer;
    writer.Write(CUBE_MAP_MAGIC).Write(CUBE_MAP_VERSION).Write<u8>(0).Write<u16>(1);
    writer.Write(static_cast<u32>(picture.size())).Write(place).Write(CUBE_MAP_GLOBAL);
    return writer.WriteBytes(picture).Write<u8>(MS_CHUNK_END).Take();
}

StoredChunk StoreOccluders(std::span<const StoredOccluder> occluders) {
    CChunkWriter writer;
    writer.Write(OCCLUDERS_MAGIC).Write(OCCLUDERS_VERSION).Write<u8>(0).Write(static_cast<u16>(occluders.size()));
    for (u32 i = 0; i < occluders.size(); ++i)
        writer.Write(static_cast<u8>(occluders[i].size())).Write(i).Write(occluders[i]);
    return writer.Write<u8>(MS_CHUNK_END).Take();
}

StoredChunk StoreVisData(f32 margin, Coord2u chunks, std::span<const f32> heights) {
    constexpr u32 SIDE = MAP_CHUNK_TILES / 2, BLOCKS = SIDE * SIDE;
    const f32 step = std::max(std::ranges::max(heights), 1.0f) / 255;
    std::vector<u32> offsets;
    CChunkWriter codes;
    for (u32 chunk = 0; chunk < chunks.x * chunks.y; ++chunk) {
        const auto getCode = [&](u32 block) {
            const u32 x = chunk % chunks.x * SIDE + block % SIDE, y = chunk / chunks.x * SIDE + block / SIDE;
            return static_cast<u8>(std::min(std::ceil(heights[y * chunks.x * SIDE + x] / step), 255.0f));
        };
        offsets.push_back(static_cast<u32>(chunks.x * chunks.y * sizeof(u32)) + codes.Size());
        codes.Write(0.0f).Write(-step);  // up is negative
        for (u32 i = 0, end; i < BLOCKS; i = end) {
            for (end = i + 1; end < BLOCKS && getCode(end) == getCode(i);)
                ++end;
            codes.Write(getCode(i));  // one that comes twice is followed by how often it still does
            if (end - i > 1) codes.Write(getCode(i)).Write(static_cast<u8>(end - i - 2));
        }
    }
    const std::vector<u8> bytes = codes.Take().data;
    CChunkWriter writer;
    writer.Write(MAP_VIS_DATA_MAGIC).Write(MAP_VIS_DATA_VERSION).Write(margin);
    writer.Write(static_cast<u32>(offsets.size() * sizeof(u32) + bytes.size()));
    for (const u32 offset : offsets)
        writer.Write(offset);
    return writer.WriteBytes(bytes).Take();
}

u16 CChunkWriter::AddName(std::u16string name) {
    MapNames& names = m_chunk.names;
    const auto found = std::find(names.begin(), names.end(), name);
    if (found != names.end()) return static_cast<u16>(found - names.begin());
    names.push_back(std::move(name));
    return static_cast<u16>(names.size() - 1);
}
