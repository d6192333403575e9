/*
 * Reads two lists of locations from map data and expands their stored form into the one that is
 * loaded. LocBloat turns compact records into LocationRecord ones and LocLoad reads such records
 * back, so the two have to agree on header, tags and record layout. g_mapLocationsChunk hands
 * these functions to the map code.
 */
#include "Map/Locations.h"

#include "Base/Math.h"
#include "Map/MapFile.h"
#include "Map/MapInternal.h"

namespace {

constexpr u32 LISTS = 2;

bool ReadHeader(CByteReader& reader) {
    return reader.Read<u32>() == LOCATIONS_MAGIC && reader.Read<u32>() == LOCATIONS_VERSION && reader.IsOk();
}

}  // namespace

CLocations* LocCreate() {
    return new CLocations;
}

CLocations* LocLoad(std::span<const u8> bloatData) {
    CByteReader reader(bloatData);
    if (!ReadHeader(reader)) return nullptr;
    auto locations = std::make_unique<CLocations>();
    for (u32 tag; MsChunkReadAny(MAP_STAGE_BLOAT, reader, &tag);) {
        // Only the end tag makes a load succeed. Data that stop before it give null, and the
        // unique_ptr frees the lists read so far.
        if (tag == MS_CHUNK_END) return locations.release();
        if (tag >= LISTS) return nullptr;
        const u32 count = reader.Read<u16>();
        if (!reader.IsOk() || reader.Left() < count * sizeof(LocationRecord)) return nullptr;
        for (u32 i = 0; i < count; ++i)
            locations->lists[tag].push_back(reader.Read<LocationRecord>());
    }
    return nullptr;
}

bool LocBloat(std::span<const u8> stripData, TArray<u8>* out) {
    CByteReader reader(stripData);
    if (!ReadHeader(reader)) return false;
    CByteWriter writer(*out);
    writer.Write(LOCATIONS_MAGIC);
    writer.Write(LOCATIONS_VERSION);
    for (u32 tag; MsChunkReadAny(MAP_STAGE_STRIP, reader, &tag);) {
        if (tag >= LISTS && tag != MS_CHUNK_END) return false;
        // It lives to the end of the loop body, so a list's count and records are written during
        // its lifetime; the end tag gets one with nothing written in it.
        const CMsChunk chunk(tag, out);
        if (tag == MS_CHUNK_END) return true;
        const u16 count = reader.Read<u16>();
        if (!reader.IsOk() || reader.Left() < count * sizeof(MapFileLocation)) return false;
        writer.Write(count);
        for (u32 i = 0; i < count; ++i) {
            const auto stored = reader.Read<MapFileLocation>();
            LocationRecord record;
            record.x = stored.x;
            record.y = stored.y;
            // A full turn is 256 steps, so a stored 64 becomes a quarter turn, about 1.571.
            record.angle = static_cast<f32>(stored.angle) * (2 * MATH_PI / 256);
            record.value = static_cast<f32>(stored.value) * (65535.0f / 65536);
            writer.Write(record);
        }
    }
    return false;
}

void LocDestroy(CLocations* locations) {
    ASSERT(locations);
    delete locations;
}

// LocDestroy asserts that it isn't given null, so destroy has to follow a create or a load that
// succeeded.
const MapChunkKind g_mapLocationsChunk = {
    .name = "Locations",
    .create = [](CMap& map, Size2f) { map.locations = LocCreate(); },
    .destroy = [](CMap& map) { LocDestroy(std::exchange(map.locations, nullptr)); },
    .load =
        [](CMap& map, const MapChunkSource& source) {
            map.locations = LocLoad(source.data);
            return map.locations != nullptr;
        },
    .convert = [](CMap&, const MapChunkSource& source, TArray<u8>* out) { return LocBloat(source.data, out); },
};
