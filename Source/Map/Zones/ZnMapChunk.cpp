/*
 * Ties the zones to the map: it creates, frees and loads map.zones, and converts stored data to
 * the form that loading takes.
 */
#include "Map/MapInternal.h"
#include "Map/Zones/ZnApi.h"

const MapChunkKind g_mapZonesChunk = {
    .name = "Zones",
    .create = [](CMap& map, Size2f) { map.zones = ZnCreate(map.params.rect, map.params.flags); },
    .destroy =
        [](CMap& map) {
            ZnDestroy(map.zones);
            map.zones = nullptr;
        },
    .load =
        [](CMap& map, const MapChunkSource& source) {
            map.zones = ZnImport(map.params.rect, map.params.flags, source.data, source.names);
            return map.zones != nullptr;
        },
    .convert =
        [](CMap& scratch, const MapChunkSource& source, TArray<u8>* out) {
            const MapParams& params = scratch.params;
            if (!ZnBloat(params.rect, params.flags, source.data, out)) return false;
            // Importing the fresh output makes the conversion fail if that output can't be loaded.
            scratch.zones = ZnImport(params.rect, params.flags, out->Span(), source.names);
            return scratch.zones != nullptr;
        },
};
