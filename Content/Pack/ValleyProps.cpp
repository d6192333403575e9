#include "Pack/PackMap.h"

StoredChunk PackValleyProps() {
    return {};
}
