/*
 * Ties sight to a map's life: creating, freeing, loading and converting, which takes its solids
 * from the scratch map's props and zones.
 */
#include "Map/MapInternal.h"
#include "Map/Sight/StApi.h"

const MapChunkKind g_mapSightChunk = {
    .name = "Sight",
    .create = [](CMap& map, Size2f) { map.sight = StCreate(map.params.guid, map.params.rect); },
    .destroy =
        [](CMap& map) {
            StDestroy(map.sight);
            map.sight = nullptr;
        },
    .load =
        [](CMap& map, const MapChunkSource& source) {
            map.sight = StLoad(map.params.guid, map.params.rect, source.data);
            // A null result makes the whole load count as failed.
            return map.sight != nullptr;
        },
    .convert = [](CMap& scratch, const MapChunkSource& source,
                  TArray<u8>* out) { return StBloat(scratch.params, source.data, scratch.props, scratch.zones, out); },
};
