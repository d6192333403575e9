#include "Pack/PackMap.h"

StoredChunk PackValleyPath() {
    return {};
}

StoredChunk PackValleySight() {
    return {};
}
