/*
 * Checks the heap functions at their edges: null and empty blocks, growth with and without moving,
 * and requests that can't be met.
 */
#include "Base/Mem.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <algorithm>
#include <cstring>

TEST(Mem, BlocksGrowInPlaceOrNotAtAll) {
    MemFree(nullptr);
    u8* block = static_cast<u8*>(MemRealloc(nullptr, 1000, MEM_FLAG_ZERO));
    EXPECT_TRUE(std::all_of(block, block + 1000, [](u8 byte) { return !byte; }));
    std::memset(block, 7, 1000);

    EXPECT_EQ(MemRealloc(block, MemSize(block), MEM_FLAG_INPLACE), block);
    // Refusing to grow in place returns null but leaves the old block valid, so it can still be
    // used below.
    EXPECT_FALSE(MemRealloc(block, 100'000'000, MEM_FLAG_INPLACE));
    block = static_cast<u8*>(MemRealloc(block, 100'000));
    EXPECT_TRUE(std::all_of(block, block + 1000, [](u8 byte) { return byte == 7; }));
    operator delete(block);  // the same heap

    // Even an empty block has an address and has to be freed.
    void* const empty = MemAlloc(0);
    EXPECT_TRUE(empty);
    MemFree(empty);
}

TEST(Mem, RunningOutNamesTheCaller) {
    EXPECT_DEATH(MemAlloc(MAX_ALLOC), "bytes < MAX_ALLOC");
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)  // they end the program by themselves
    const auto fill = [] {
        // Limiting the address space to 4 GiB ends the loop soon. It happens in the child process
        // of the death test, so the other tests keep their memory.
        const rlimit limit = {u64{4} << 30, u64{4} << 30};
        setrlimit(RLIMIT_AS, &limit);
        for (;;)
            MemAlloc(MAX_ALLOC - 1);
    };
    EXPECT_DEATH(fill(), "Assertion: Out of memory\n.*MemTest.cpp");
#endif
}
