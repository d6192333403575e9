/*
 * Describes water, environment and shore to the map as three sets of callbacks, each set looking
 * after one pointer in the map. An object comes either from create, without stored data, or from
 * load, which reports failure when the result is null. Destroy frees it and clears the pointer.
 */
#include "Map/Environment/EnvApi.h"
#include "Map/Environment/MapWater.h"
#include "Map/Environment/ShrApi.h"
#include "Map/MapInternal.h"

const MapChunkKind g_mapWaterChunk = {
    .name = "Water",
    .create = [](CMap& map, Size2f) { map.water = MapWaterCreate(); },
    .destroy =
        [](CMap& map) {
            MapWaterDestroy(map.water);
            map.water = nullptr;
        },
    .load =
        [](CMap& map, const MapChunkSource& source) {
            map.water = MapWaterLoad(source.data, source.names);
            return map.water != nullptr;
        },
};

const MapChunkKind g_mapEnvironmentChunk = {
    .name = "Environment",
    .create = [](CMap& map, Size2f) { map.environment = EnvCreate(map.params.rect); },
    .destroy =
        [](CMap& map) {
            EnvDestroy(map.environment);
            map.environment = nullptr;
        },
    .load =
        [](CMap& map, const MapChunkSource& source) {
            // Terrain and water are handed over as the map holds them at this moment, so both
            // pointers must already be what the environment is to work with.
            map.environment = EnvLoad(source.data, source.names, map.params.rect, map.terrain, map.water);
            return map.environment != nullptr;
        },
};

const MapChunkKind g_mapShoreChunk = {
    .name = "Shore",
    .create = [](CMap& map, Size2f) { map.shore = ShrCreate(map.params.rect); },
    .destroy =
        [](CMap& map) {
            ShrDestroy(map.shore);
            map.shore = nullptr;
        },
    .load =
        [](CMap& map, const MapChunkSource& source) {
            map.shore = ShrDataImport(map.params.rect, source.data, source.names);
            return map.shore != nullptr;
        },
};
