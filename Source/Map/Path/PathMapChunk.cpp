#include "Map/MapInternal.h"
#include "Map/Path/PathApi.h"
#include "Map/Path/PeApi.h"

const MapChunkKind g_mapPathChunk = {
    .name = "Path",
    .create = [](CMap& map, Size2f) { map.path = PathCreate(map.params.guid, {}); },
    .destroy =
        [](CMap& map) {
            PathDestroy(map.path);
            map.path = nullptr;
        },
    .load =
        [](CMap& map, const MapChunkSource& source) {
            map.path = PathLoad(map.params.guid, source.data, source.progress);
            return map.path != nullptr;
        },
    .convert =
        [](CMap& scratch, const MapChunkSource& source, TArray<u8>* out) {
            return scratch.terrain && PathBloat(scratch.params, source.data, *scratch.terrain, scratch.props,
                                                scratch.zones, scratch.collision, source.progress, out);
        },
};

const MapChunkKind g_mapPathEngineChunk = {
    .name = "PathEngine",
    .create = [](CMap& map, Size2f) { map.pathEngine = PeCreate(); },
    .destroy =
        [](CMap& map) {
            PeDestroy(map.pathEngine);
            map.pathEngine = nullptr;
        },
    .load =
        [](CMap& map, const MapChunkSource& source) {
            map.pathEngine = PeCreateWithMesh(source.data);
            return map.pathEngine != nullptr;
        },
};
