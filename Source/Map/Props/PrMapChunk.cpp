#include "Map/MapInternal.h"

const MapChunkKind g_mapPropsChunk = {"Props"};
