#include "Map/MapLight.h"

#include "Base/ByteReader.h"
#include "Map/MapInternal.h"

namespace {

constexpr u32 MAGIC = 0x4554494C;  // "LITE"
constexpr u8 VERSION = 2;
constexpr u32 LIGHT_BYTES = 24;

}  // namespace

CMapLight* MapLightCreate() {
    return new CMapLight;
}

bool MapLightLoad(CMapLight& set, std::span<const u8> data) {
    CByteReader reader(data);
    if (reader.Read<u32>() != MAGIC || reader.Read<u8>() != VERSION) return false;
    const u32 count = reader.Read<u16>();
    if (!reader.IsOk() || reader.Left() < count * LIGHT_BYTES) return false;
    for (u32 i = 0; i < count; ++i) {
        MapLight light;
        light.position.x = static_cast<f32>(reader.Read<i32>());
        light.position.y = static_cast<f32>(reader.Read<i32>());
        light.position.z = static_cast<f32>(reader.Read<i32>());
        light.nearRange = static_cast<f32>(reader.Read<u32>());
        light.farRange = static_cast<f32>(reader.Read<u32>());
        light.color.blue = reader.Read<u8>();
        light.color.green = reader.Read<u8>();
        light.color.red = reader.Read<u8>();
        light.intensity = static_cast<f32>(reader.Read<u8>()) * 0.234375f - 30;
        MapLightAdd(set, light);
    }
    return true;
}

u32 MapLightAdd(CMapLight& set, const MapLight& light) {
    const HGrLight handle = GrLightCreate(GR_LIGHT_OMNI, light.color, light.intensity);
    GrLightSetPosition(handle, light.position, false);
    GrLightSetRange(handle, light.nearRange, light.farRange);
    set.lights.push_back(light);
    set.handles.push_back(handle);
    return static_cast<u32>(set.lights.size() - 1);
}

void MapLightDestroy(CMapLight* set) {
    for (const HGrLight handle : set->handles)
        HandleClose(handle);
    delete set;
}

const MapChunkKind g_mapLightChunk = {
    .name = "Light",
    .create = [](CMap& map, Size2f) { map.light = MapLightCreate(); },
    .destroy =
        [](CMap& map) {
            MapLightDestroy(map.light);
            map.light = nullptr;
        },
    .load =
        [](CMap& map, const MapChunkSource& source) {
            map.light = MapLightCreate();
            if (MapLightLoad(*map.light, source.data)) return true;
            MapLightDestroy(map.light);
            map.light = nullptr;
            return false;
        },
};
