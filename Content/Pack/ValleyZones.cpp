#include "Pack/PackMap.h"

StoredChunk PackValleyZones() {
    return {};
}
