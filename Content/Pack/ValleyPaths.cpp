#include "Pack/PackMap.h"

// The client computes both from the land, the props and the plants.
StoredChunk PackValleyPath() {
    CChunkWriter chunk;
    chunk.Write<u32>(0xEEFE704C).Write<u8>(12).Write<u32>(1);
    chunk.Write<u8>(7).Write<u16>(2);
    for (const Coord2f start : {VALLEY_LANDING, VALLEY_BRIDGE + VALLEY_BRIDGE_WAY * 2})  // on both sides of the brook
        chunk.Write(start.x).Write(start.y);
    chunk.Write<u8>(14).Write<u32>(0).Write<u8>(0);
    return chunk.Write<u8>(MS_CHUNK_END).Take();
}

StoredChunk PackValleySight() {
    return CChunkWriter().Write<u32>(0x53474854).Write<u32>(2).Write<u8>(MS_CHUNK_END).Take();
}
