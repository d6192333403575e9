#include "Text/ConstWorldMap.h"

#include <array>

namespace {

constexpr u32 FILES_PER_LAYER = 32, FILES_PER_WORLD = 200;  // between which those of places lie

const char16_t* GetFile(u32 world, EWorldMapLayer layer, Coord2u cell) {
    static const auto s_names = [] {
        std::array<char16_t[FILE_ID_MAX_PATH], 2 * FILES_PER_WORLD> names;
        for (u32 i = 0; i < names.size(); ++i)
            FileIdToPath(FILE_PICTURES + i, names[i]);
        return names;
    }();
    const u32 fileId = ConstWorldMapGetFileId(world, layer, cell);
    return fileId ? s_names[fileId - FILE_PICTURES] : nullptr;
}

}  // namespace

Coord2u ConstWorldMapGetGrid(u32 world, EWorldMapLayer layer) {
    ASSERT(world < WORLDS);
    const WorldRow& row = ConstWorldGetData(world);
    return layer == WORLD_MAP_CHUNKS ? row.chunks : layer == WORLD_MAP_PARCHMENT ? row.parchment : row.satellite;
}

u32 ConstWorldMapGetFileId(u32 world, EWorldMapLayer layer, Coord2u cell) {
    const Coord2u grid = ConstWorldMapGetGrid(world, layer);
    ASSERT(cell.x < grid.x);
    ASSERT(cell.y < grid.y);
    if (world != WORLD_OF_THE_VALLEY && world != WORLD_OF_THE_SHORE) return 0;

    // Nothing is painted beyond what there is to see.
    const WorldRow& row = ConstWorldGetData(world);
    const u32 side = row.chunks.x * CONST_WORLD_CHUNK_SIZE / grid.x;
    if (static_cast<i32>(cell.x * side) >= row.rect.right || static_cast<i32>(cell.y * side) >= row.rect.bottom)
        return 0;
    const u32 offset = cell.y * grid.x + cell.x;
    ASSERT(offset < FILES_PER_LAYER);
    return FILE_PICTURES + (world - WORLD_OF_THE_VALLEY) * FILES_PER_WORLD + layer * FILES_PER_LAYER + offset;
}

const char16_t* ConstWorldMapGetChunkFile(u32 world, Coord2u chunk) {
    return GetFile(world, WORLD_MAP_CHUNKS, chunk);
}

const char16_t* ConstWorldMapGetParchmentFile(u32 world, Coord2u tile) {
    return GetFile(world, WORLD_MAP_PARCHMENT, tile);
}

const char16_t* ConstWorldMapGetSatelliteFile(u32 world, Coord2u tile) {
    return GetFile(world, WORLD_MAP_SATELLITE, tile);
}
