#include "Base/Array.h"

u32 ArrayGrowCapacity(u32 needed, u32 alloc, u32& chunk) {
    if (!alloc) return needed;
    if (needed >= std::max(2 * alloc, chunk)) return needed;
    if (needed < chunk) return std::max(needed, 2 * alloc);
    if (needed >= alloc + chunk) return (needed + chunk - 1) / chunk * chunk;
    if (needed >= 16 * chunk) chunk *= 2;
    return alloc + chunk;
}

void* ArrayRealloc(void* oldData, std::size_t bytes, std::source_location where) {
    if (!bytes) return nullptr;
    if (oldData) {
        if (void* data = MemRealloc(oldData, bytes, MEM_FLAG_INPLACE, where)) return data;
    }
    return MemAlloc(bytes, 0, where);
}
