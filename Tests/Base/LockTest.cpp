/*
 * Puts a reader-writer lock under load from several threads, then checks that two readers can hold
 * it together. The writers change two plain counters one after the other, so a reader that sees
 * them differ has got in beside a writer.
 */
#include "Base/Lock.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>
#include <vector>

TEST(Lock, KeepsWritersAloneAndLetsReadersIn) {
    static constinit CLock s_lock;  // may be used before any constructor has run
    i64 first = 0, second = 0;
    std::atomic<u32> readersInside{0}, mostReaders{0}, torn{0};
    {
        std::vector<std::jthread> threads;
        for (u32 t = 0; t < 8; ++t)
            threads.emplace_back([&, isWriter = t % 4 == 0] {
                for (u32 i = 0; i < 3000; ++i) {
                    if (isWriter) {
                        s_lock.EnterWrite();
                        ++first;
                        // Giving up the processor between the two increments makes a broken lock
                        // far more likely to show.
                        if (i % 16 == 0) std::this_thread::yield();
                        ++second;
                        s_lock.LeaveWrite();
                    } else {
                        s_lock.EnterRead();
                        const u32 readers = ++readersInside;
                        if (readers > mostReaders) mostReaders = readers;
                        torn += first != second;
                        if (i % 16 == 0) std::this_thread::yield();
                        --readersInside;
                        s_lock.LeaveRead();
                    }
                }
            });
    }
    EXPECT_EQ(torn, 0u);
    EXPECT_EQ(first, 6000);
    // All readers have left by now, so one more leave has no owner and ends the program.
    EXPECT_DEATH(s_lock.LeaveRead(), "CLock: reader not owned");
}

TEST(Lock, ReadersShareIt) {
    CLock lock;
    lock.EnterRead();
    // The main thread still holds its read lock; if readers shut each other out, the join would
    // never return.
    std::thread([&] {
        lock.EnterRead();
        lock.LeaveRead();
    }).join();
    lock.LeaveRead();
}
