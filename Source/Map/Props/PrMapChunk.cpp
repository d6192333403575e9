/*
 * Ties the props to the life of a map: created empty, loaded from expanded data, or converted from
 * stored data.
 */
#include "Map/MapInternal.h"
#include "Map/Props/PrApi.h"

const MapChunkKind g_mapPropsChunk = {
    .name = "Props",
    .create = [](CMap& map, Size2f) { map.props = PrCreate(map.params.rect); },
    .destroy =
        [](CMap& map) {
            PrDestroy(map.props);
            map.props = nullptr;
        },
    .load =
        [](CMap& map, const MapChunkSource& source) {
            map.props = PrDataImport(map.params.rect, source.data, source.names, false);
            return map.props != nullptr;
        },
    .convert =
        [](CMap& scratch, const MapChunkSource& source, TArray<u8>* out) {
            if (!PrDataBloat(source.data, source.names, source.progress, out)) return false;
            // Imports what was just written, which also checks it, and keeps the collision arrays
            // for builders.
            scratch.props = PrDataImport(scratch.params.rect, out->Span(), source.names, true);
            return scratch.props != nullptr;
        },
};
