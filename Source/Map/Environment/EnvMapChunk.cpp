#include "Map/MapInternal.h"

const MapChunkKind g_mapWaterChunk = {"Water"};
const MapChunkKind g_mapEnvironmentChunk = {"Environment"};
const MapChunkKind g_mapShoreChunk = {"Shore"};
