/*
 * Gives the map its handlers for the terrain, which keep their result in the map's `terrain`; it
 * is null after a failed load and after destroying.
 */
#include "Map/MapInternal.h"
#include "Map/Terrain/TrnApi.h"

const MapChunkKind g_mapTerrainChunk = {
    .name = "Terrain",
    .create = [](CMap& map, Size2f) { map.terrain = TrnCreate(map.params.rect, map.params.flags); },
    .destroy =
        [](CMap& map) {
            TrnFree(map.terrain);
            map.terrain = nullptr;
        },
    .load =
        [](CMap& map, const MapChunkSource& source) {
            map.terrain =
                TrnCreateFromData(map.params.rect, map.params.flags, source.data, source.names, source.progress);
            return map.terrain != nullptr;
        },
    .convert =
        [](CMap& scratch, const MapChunkSource& source, TArray<u8>* out) {
            const MapParams& params = scratch.params;
            // Each of the two steps gets half of the progress. It is popped before the result is
            // checked, so that a failure leaves no share behind.
            source.progress.Push(0.5f);
            const bool isOk = TrnBloat(params.rect, source.data, source.progress, out);
            source.progress.Pop();
            if (!isOk) return false;
            // The layers that come later stand on it. Nobody will see it.
            const u32 flags = params.flags & ~MAP_PARAMS_FLAG_SHINY;
            source.progress.Push(0.5f);
            // Reads the bytes just written to `out`, not the source.
            scratch.terrain = TrnCreateFromData(params.rect, flags, out->Span(), {}, source.progress);
            source.progress.Pop();
            return scratch.terrain != nullptr;
        },
};
