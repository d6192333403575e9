/*
 * Reads the height and tile grids of a terrain and fills what is kept beside them: the height
 * ranges of chunks and their parts, and the packed shadows. Heights lie on grid points, one more
 * each way than there are tiles. The shadows of all chunks lie in one pool of bytes, where each
 * chunk has an offset and a length.
 */
#include <algorithm>

#include "Map/Terrain/TrnCodec.h"
#include "Map/Terrain/TrnInternal.h"

// The grids of the land.

// ---- Reading ----

Coord2u TrnGetDims(const CTerrain& terrain) {
    return terrain.dims;
}

MapCellRect TrnGetVertexRect(const CTerrain& terrain) {
    return {0, 0, terrain.dims.x + 1, terrain.dims.y + 1};
}

// The grid holds a small index, which the table turns into the id.
u32 TrnMapGetTileId(const CTerrain& terrain, u32 x, u32 y) {
    return terrain.map.tileIds[terrain.map.tiles.At(x, y)];
}

std::span<const u32> TrnMapGetTileTable(const CTerrain& terrain) {
    return terrain.map.tileIds.Span();
}

TMapIter<f32> TrnMapHeightIter(const CTerrain& terrain, const MapCellRect& rect) {
    return {terrain.map.heights, rect};
}

TMapIter<u8> TrnMapTileIter(const CTerrain& terrain, const MapCellRect& rect) {
    return {terrain.map.tiles, rect};
}

TrnHeightPatch TrnMapGetPatch(const CTerrain& terrain, Coord2u chunk) {
    const TMapGrid<f32>& grid = terrain.map.heights;
    const u32 x0 = chunk.x * MAP_CHUNK_TILES, y0 = chunk.y * MAP_CHUNK_TILES, x1 = x0 + MAP_CHUNK_TILES;
    TrnHeightPatch patch;
    for (u32 i = 0; i < TrnHeightPatch::SIDE; ++i) {
        // The patch starts one point before the chunk and ends one after it. The maximum is taken
        // before the subtraction, so that unsigned 0 can't wrap: in the first chunk, i = 0 and i =
        // 1 both give row 0. At the far edge the last row is repeated likewise.
        const u32 y = std::min(std::max(y0 + i, 1u) - 1, terrain.dims.y);
        f32* const row = patch.rows[i];
        row[0] = grid.At(std::max(x0, 1u) - 1, y);
        // Relies on MAP_CHUNK_TILES points from x0 on lying side by side in memory; the others are
        // fetched one by one.
        std::copy_n(&grid.At(x0, y), MAP_CHUNK_TILES, row + 1);
        row[MAP_CHUNK_TILES + 1] = grid.At(x1, y);
        row[MAP_CHUNK_TILES + 2] = grid.At(std::min(x1 + 1, terrain.dims.x), y);
    }
    return patch;
}

void TrnMapComputeAllRanges(CTerrain& terrain) {
    constexpr u32 PARTS = TrnChunkRanges::PARTS, PART_TILES = MAP_CHUNK_TILES / PARTS;
    terrain.map.chunkRanges.assign(terrain.chunks.size(), {});
    for (u32 row = 0; row < terrain.gridDims.y * PARTS; ++row)
        for (u32 column = 0; column < terrain.gridDims.x * PARTS; ++column) {
            TrnChunkRanges& chunk = terrain.map.chunkRanges[terrain.ChunkIndex({column / PARTS, row / PARTS})];
            TrnHeightRange& part = chunk.parts[row % PARTS][column % PARTS];
            const u32 x0 = column * PART_TILES, y0 = row * PART_TILES;
            // The extra 1 takes in the points on the far sides, which the next part has as well.
            // Without them a peak on the border would be missing from one of the two.
            TMapIter iter(terrain.map.heights, {x0, y0, x0 + PART_TILES + 1, y0 + PART_TILES + 1});
            for (; !iter.IsAtEnd(); iter.NextRun())
                for (const f32 z : iter.Run())
                    part.Add(z);
            // Only now is the part complete, so its two limits stand for all of its points.
            chunk.all.Add(part.min);
            chunk.all.Add(part.max);
        }
}

// ---- Shadows ----

void TrnMapResetShadows(CTerrain& terrain) {
    TrnShadowStore& shadows = terrain.map.shadows;
    const u8 image[TRN_SHADOW_BYTES] = {};
    const std::vector<u8> runs = TrnCodecShadowEncode(image, TRN_SHADOW_SIDE, TRN_SHADOW_STRIDE, TRN_SHADOW_SIDE);
    shadows.runs.Assign(runs);
    // Bytes changed in place would change for every chunk. TrnMapWriteShadows writes them out
    // again for each.
    shadows.chunks.assign(terrain.chunks.size(), {0, shadows.runs.Count(), {}});  // all share them
}

bool TrnMapReadShadows(Coord2u gridDims, CByteReader& reader, TrnShadowStore* shadows) {
    shadows->chunks.resize(std::size_t{gridDims.x} * gridDims.y);
    for (TrnShadowStore::Chunk& chunk : shadows->chunks) {
        chunk.bytes = reader.Read<u32>();
        // The start isn't in the data. It is an offset, so it still holds when the pool grows.
        chunk.start = shadows->runs.Append(reader.Bytes(chunk.bytes));
        // On failure the store stays partly filled.
        if (!reader.ReadTo(chunk.fullMask, sizeof chunk.fullMask)) return false;
    }
    return true;
}

// Writes length, packed bytes and mask in the order in which TrnMapReadShadows takes them, so the
// two have to change together.
void TrnMapWriteShadows(const TrnShadowStore& shadows, TArray<u8>* out) {
    CByteWriter writer(*out);
    for (const TrnShadowStore::Chunk& chunk : shadows.chunks) {
        writer.Write(chunk.bytes);
        writer.WriteBytes(shadows.runs.Span().subspan(chunk.start, chunk.bytes));
        writer.WriteBytes(chunk.fullMask);
    }
}
