/*
 * Puts the C library's heap behind calls that end the program when memory runs out, so apart from
 * an in-place resize no caller has a null to check. MemAlloc does the taking for MemDup, for
 * MemRealloc without a block and for operator new, while operator delete goes through MemFree.
 */
#include "Base/Mem.h"

#include <malloc.h>

#include <cstdlib>
#include <cstring>
#include <new>

#include "Base/Assert.h"

namespace {

[[noreturn]] void OutOfMemory(const std::source_location& where) {
    AssertFail("Out of memory", where.file_name(), where.line());
}

}  // namespace

void* MemAlloc(std::size_t bytes, u32 flags, std::source_location where) {
    ASSERT(bytes < MAX_ALLOC);
    // An empty request still takes one byte: malloc(0) may answer null, which would be mistaken
    // here for running out of memory.
    void* block = flags & MEM_FLAG_ZERO ? std::calloc(1, bytes ? bytes : 1) : std::malloc(bytes ? bytes : 1);
    if (!block) OutOfMemory(where);
    return block;
}

void* MemDup(const void* source, std::size_t bytes, u32 flags, std::source_location where) {
    void* block = MemAlloc(bytes, flags, where);
    if (bytes) std::memcpy(block, source, bytes);
    return block;
}

void* MemRealloc(void* block, std::size_t bytes, u32 flags, std::source_location where) {
    ASSERT(bytes < MAX_ALLOC);
    if (!block) return MemAlloc(bytes, flags, where);
    // A null answer leaves the block as it was and still the caller's. The usable size counts, so
    // growing into the slack of a block succeeds.
    if (flags & MEM_FLAG_INPLACE) return malloc_usable_size(block) >= bytes ? block : nullptr;
    block = std::realloc(block, bytes);
    if (!block) OutOfMemory(where);
    return block;
}

void MemFree(void* block) {
    std::free(block);
}

std::size_t MemSize(const void* block) {
    return malloc_usable_size(const_cast<void*>(block));
}

void* operator new(std::size_t bytes) {
    return MemAlloc(bytes);
}
// The sanitizers bring one of their own that doesn't pass on to the one above, as the library's does.
void* operator new(std::size_t bytes, const std::nothrow_t&) noexcept {
    return MemAlloc(bytes);
}
void operator delete(void* block) noexcept {
    MemFree(block);
}
void operator delete(void* block, std::size_t) noexcept {
    MemFree(block);
}
