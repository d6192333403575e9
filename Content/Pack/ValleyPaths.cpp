#include "Pack/PackMap.h"

StoredChunk PackValleyPath() {
    return {};
}

// The client computes it from the props and plants.
StoredChunk PackValleySight() {
    return CChunkWriter().Write<u32>(0x53474854).Write<u32>(2).Write<u8>(MS_CHUNK_END).Take();
}
