#include "Pack/PackMap.h"

StoredChunk PackValleyTerrain() {
    return {};
}
