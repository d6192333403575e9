#pragma once
#include <source_location>

#include "Base/Types.h"

// The program's allocator. A caller never sees a failure: running out of memory ends the program and
// names the caller's place. `new` and `delete` use it too, so blocks may cross over. Any thread.

constexpr u32 MEM_FLAG_INPLACE = 1;  // MemRealloc only: resize where the block lies, or answer null
constexpr u32 MEM_FLAG_ZERO = 2;     // a newly taken block is filled with zero bytes

constexpr std::size_t MAX_ALLOC = 0x7FFFFFFF;  // every request stays below

void* MemAlloc(std::size_t bytes, u32 flags = 0, std::source_location where = std::source_location::current());
void* MemDup(const void* source, std::size_t bytes, u32 flags = 0,
             std::source_location where = std::source_location::current());
void* MemRealloc(void* block, std::size_t bytes, u32 flags = 0,
                 std::source_location where = std::source_location::current());
void MemFree(void* block);
std::size_t MemSize(const void* block);  // may exceed what was asked for
