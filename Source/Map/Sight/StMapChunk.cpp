#include "Map/MapInternal.h"

const MapChunkKind g_mapSightChunk = {"Sight"};
