#pragma once
#include <new>
#include <utility>

#include "Base/Mem.h"
#include "Base/Types.h"

// Many small blocks of one size, taken from chunks that grow. A block carries no header, so every call
// names its size. Blocks suit types of an alignment of up to 8. No locks: the owner guards a pool.
//
//   CMove* move = s_movePool.New<CMove>(agent);
//   s_movePool.Delete(move);

class CBlockPool {
public:
    constexpr CBlockPool() = default;
    ~CBlockPool() { Release(); }
    CBlockPool(const CBlockPool&) = delete;
    CBlockPool& operator=(const CBlockPool&) = delete;

    void* Alloc(u32 blockSize, std::source_location where = std::source_location::current());
    void Free(void* block, u32 blockSize);
    void Release();  // frees all memory at once; no block may be used any more

    template <class T, class... Args>
    T* New(Args&&... args) {
        static_assert(alignof(T) <= 8);
        return new (Alloc(sizeof(T))) T{std::forward<Args>(args)...};
    }
    template <class T>
    void Delete(T* object) {
        object->~T();
        Free(object, sizeof(T));
    }

private:
    struct Link {
        Link* next;
    };
    Link* m_free = nullptr;
    Link* m_chunks = nullptr;  // the newest first
    u32 m_blocksPerChunk = 0;  // of the newest
};
