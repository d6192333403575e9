#include "Map/MapInternal.h"

const MapChunkKind g_mapPathChunk = {"Path"};
const MapChunkKind g_mapPathEngineChunk = {"PathEngine"};
