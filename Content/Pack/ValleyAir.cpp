#include "Pack/PackMap.h"

StoredChunk PackValleyWater() {
    return {};
}

StoredChunk PackValleyShore() {
    return {};
}

StoredChunk PackValleyEnvironment() {
    return {};
}
