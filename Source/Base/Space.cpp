/*
 * Hands out scratch memory from one pool under one lock. SpaceAlloc takes the largest free block
 * and enlarges it when needed; SpaceFree finds a block by its address and queues it again, or
 * frees it when it is above 64 KiB. Contents don't carry over from one use to the next.
 */
#include "Base/Space.h"

#include <cstring>

#include "Base/Hash.h"
#include "Base/Lock.h"
#include "Base/PriQ.h"

namespace {

constexpr u32 MAX_KEPT_BYTES = 65536;

struct SpaceBlock : THashKeyVal<void*> {  // by the address of its memory
    THashLink m_hashLink;
    TPriority<u32, std::greater<u32>> m_size;  // in the free queue the largest comes first
};

struct SpacePool {
    ~SpacePool() {
        while (SpaceBlock* space = blocks.Head()) {
            // Every block must have been given back before the pool ends.
            const bool spaceReleased = space->m_size.IsLinked();
            ASSERT(spaceReleased);
            MemFree(space->m_value);
            delete space;
        }
    }
    CCritSect lock;
    THash<SpaceBlock, THashKeyVal<void*>> blocks{&SpaceBlock::m_hashLink};
    TPriQ<SpaceBlock, decltype(SpaceBlock::m_size)> free{&SpaceBlock::m_size};
};
SpacePool& Pool() {
    static SpacePool pool;
    return pool;
}

void SetBytes(SpaceBlock* space, u32 bytes) {
    SpacePool& pool = Pool();
    // Growing in place keeps the address, which is the key in the hash; otherwise new memory needs
    // a new entry.
    void* resized = space->m_value ? MemRealloc(space->m_value, bytes, MEM_FLAG_INPLACE) : nullptr;
    if (!resized) {
        MemFree(space->m_value);
        space->m_value = MemAlloc(bytes);
        pool.blocks.Add(space);
    }
    space->m_size.SetPriority(bytes);
}

}  // namespace

void* SpaceAlloc(u32 bytes, bool zeroFill) {
    ASSERT(bytes > 0);
    SpacePool& pool = Pool();
    void* data;
    {
        CAutoLock lock(pool.lock);
        // If the largest free block is too small, none fits, so one look is enough.
        SpaceBlock* space = bytes <= MAX_KEPT_BYTES ? pool.free.Root() : nullptr;
        if (space)
            space->m_size.Unlink();
        else
            space = new SpaceBlock;
        // The priority keeps the block's size while it is out of the queue.
        if (space->m_size.GetPriority() < bytes) SetBytes(space, bytes);
        data = space->m_value;
    }
    if (zeroFill) std::memset(data, 0, bytes);
    return data;
}

void SpaceFree(void* block) {
    SpacePool& pool = Pool();
    CAutoLock lock(pool.lock);
    SpaceBlock* space = pool.blocks.Find(block);
    ASSERT(space);
    ASSERT(!space->m_size.IsLinked());
    if (space->m_size.GetPriority() <= MAX_KEPT_BYTES) {
        pool.free.Push(space);
        return;
    }
    MemFree(space->m_value);
    delete space;
}
