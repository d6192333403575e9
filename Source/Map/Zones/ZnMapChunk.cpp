#include "Map/MapInternal.h"

const MapChunkKind g_mapZonesChunk = {"Zones"};
