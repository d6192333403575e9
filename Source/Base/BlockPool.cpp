/*
 * Hands out blocks from a list threaded through the free blocks themselves, refills it with a
 * whole chunk when it runs empty, and gives chunks back only in Release.
 */
#include "Base/BlockPool.h"

#include <algorithm>

void* CBlockPool::Alloc(u32 blockSize, std::source_location where) {
    if (!m_free) {
        const u32 least = std::max(256 / blockSize, 1u);
        const u32 most = std::max(32768 / blockSize, 512u);
        // For 16-byte blocks the first chunk has 16, since 2 * 0 is clamped up; later ones double
        // up to 2048.
        m_blocksPerChunk = std::clamp(2 * m_blocksPerChunk, least, most);
        // A free block must have room for a Link. A size of 12 gives a stride of 16.
        const std::size_t stride = (std::max<std::size_t>(blockSize, sizeof(Link)) + 7) & ~std::size_t{7};
        Link* chunk = static_cast<Link*>(MemAlloc(sizeof(Link) + stride * m_blocksPerChunk, 0, where));
        chunk->next = m_chunks;
        m_chunks = chunk;
        u8* block = reinterpret_cast<u8*>(chunk + 1);
        for (u32 i = 0; i < m_blocksPerChunk; ++i, block += stride)
            Free(block, blockSize);
    }
    Link* block = m_free;
    m_free = block->next;
    return block;
}

void CBlockPool::Free(void* block, u32) {
    Link* link = static_cast<Link*>(block);
    link->next = m_free;
    m_free = link;
}

void CBlockPool::Release() {
    while (Link* chunk = m_chunks) {
        m_chunks = chunk->next;
        MemFree(chunk);
    }
    m_free = nullptr;
    m_blocksPerChunk = 0;
}
