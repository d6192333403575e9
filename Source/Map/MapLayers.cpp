#include "Map/MapApi.h"
#include "Map/MapInternal.h"
#include "Map/Terrain/TrnApi.h"

// What other rooms ask of the terrain alone.

void MapSetTerrainActive(bool active) {
    TrnSetActive(*MapGet()->terrain, active);
}

void MapSetTerrainBudget(u32 budget) {
    TrnSetBudget(*MapGet()->terrain, budget);
}

void MapToggleTerrainDebugView() {
    TrnToggleDebugView(*MapGet()->terrain);
}

HGrTexture MapGetTerrainLightMap(Coord2u tile) {
    return TrnTexGetChunkLightMap(*MapGet()->terrain, tile);
}

std::span<const u16> MapGetTerrainTileColors() {
    return TrnTexGetTileColors(*MapGet()->terrain);
}

std::span<const u32> MapGetTerrainTileTable() {
    return TrnMapGetTileTable(*MapGet()->terrain);
}

TMapIter<f32> MapGetTerrainHeights(const MapCellRect& vertexRect) {
    return TrnMapHeightIter(*MapGet()->terrain, vertexRect);
}

TMapIter<u8> MapGetTerrainTiles(const MapCellRect& vertexRect) {
    return TrnMapTileIter(*MapGet()->terrain, vertexRect);
}

MapCellRect MapGetTerrainVertexRect() {
    return TrnGetVertexRect(*MapGet()->terrain);
}

bool MapQueryTerrainVertexRect(const Rect4f& rect, u32 alignment, MapCellRect* vertexRect, Coord2u* center,
                               Coord2u* size) {
    ASSERT(vertexRect);
    return TrnQueryVertexRect(*MapGet()->terrain, rect, alignment, vertexRect, center, size);
}
