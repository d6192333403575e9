/*
 * Keeps the map's placed lights, each as a plain record and as a graphics light made from it.
 * MapLightAdd appends to both vectors together, so one index serves both, and MapLightLoad passes
 * it each light read from the chunk. The chunk kind at the end ties the set's life to map.light.
 */
#include "Map/MapLight.h"

#include "Base/ByteReader.h"
#include "Map/MapFile.h"
#include "Map/MapInternal.h"

CMapLight* MapLightCreate() {
    return new CMapLight;
}

bool MapLightLoad(CMapLight& set, std::span<const u8> data) {
    CByteReader reader(data);
    if (reader.Read<u32>() != MAP_LIGHT_MAGIC || reader.Read<u8>() != MAP_LIGHT_VERSION) return false;
    const u32 count = reader.Read<u16>();
    // The room for all lights is checked before the first is made, so a chunk that was cut off
    // adds none.
    if (!reader.IsOk() || reader.Left() < count * sizeof(MapFileLight)) return false;
    for (u32 i = 0; i < count; ++i) {
        const auto stored = reader.Read<MapFileLight>();
        MapLight light;
        light.position = {static_cast<f32>(stored.x), static_cast<f32>(stored.y), static_cast<f32>(stored.z)};
        light.nearRange = static_cast<f32>(stored.nearRange);
        light.farRange = static_cast<f32>(stored.farRange);
        light.color.blue = stored.color.blue;
        light.color.green = stored.color.green;
        light.color.red = stored.color.red;
        // A stored 0 gives MAP_LIGHT_MIN, and each unit above it adds one MAP_LIGHT_STEP.
        light.intensity = static_cast<f32>(stored.intensity) * MAP_LIGHT_STEP + MAP_LIGHT_MIN;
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
    // `set` must not be null, as it is read here before the delete.
    for (const HGrLight handle : set->handles)
        HandleClose(handle);
    delete set;
}

// A damaged chunk destroys the set just made and leaves map.light null.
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
