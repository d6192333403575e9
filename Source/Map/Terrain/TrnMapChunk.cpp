#include "Map/MapInternal.h"

const MapChunkKind g_mapTerrainChunk = {"Terrain"};
