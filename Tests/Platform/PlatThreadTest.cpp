/*
 * Tests the platform's events, semaphores, threads, named mutexes, timers, time conversion and
 * packet port with real threads and, for the mutex, real child processes. Most tests count in
 * atomics what other threads did and wait for the count instead of for a fixed time. The last one
 * sends many packets through one port and checks that each arrives just once.
 */
#include "Platform/PlatThread.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <string>
#include <thread>
#include <vector>

#include "Platform/PlatPort.h"
#include "Platform/PlatTime.h"

TEST(PlatEvent, AutomaticLetsOneGoAndManualAll) {
    for (const bool manualReset : {false, true}) {
        CPlatEvent event(manualReset);
        EXPECT_FALSE(event.Wait(0));
        event.Set();
        EXPECT_TRUE(event.Wait(0));
        // The first wait used up an automatic event, so the second fails. A manual one stays set,
        // so here the result equals manualReset.
        EXPECT_EQ(event.Wait(0), manualReset);

        // The manual event is still set and would let the new threads through before the first Set
        // below.
        event.Reset();
        std::atomic<u32> released{0};
        // Declared after the event and the counter, the threads are joined before those are
        // destroyed.
        std::vector<std::jthread> waiters;
        for (u32 i = 0; i < 4; ++i)
            waiters.emplace_back([&] {
                event.Wait();
                ++released;
            });
        // An automatic event needs four rounds, each releasing one thread, and released must be
        // exactly i + 1. A manual one may release all four in the first round, which then ends the
        // loop early.
        for (u32 i = 0; i < 4 && released < 4; ++i) {
            event.Set();
            while (released <= i)
                PlatSleep(1);
            EXPECT_TRUE(manualReset || released == i + 1);
        }
    }
}

TEST(PlatSemaphore, RefusesMoreThanItsMaximum) {
    CPlatSemaphore semaphore(1, 3);
    // One is there already, and 1 + 3 exceeds the maximum of 3. The call must refuse the whole
    // amount, or the next one, 1 + 2, wouldn't fit either.
    EXPECT_FALSE(semaphore.Release(3));
    EXPECT_TRUE(semaphore.Release(2));
    for (u32 i = 0; i < 3; ++i)
        EXPECT_TRUE(semaphore.Wait(0));
    EXPECT_FALSE(semaphore.Wait(1));
}

TEST(PlatThread, WaitsForItsStartAndAnswersItsExitCode) {
    // Static, because a function without captures is needed for the thread and can still reach it.
    static std::atomic<bool> s_isListed;
    s_isListed = false;
    PlatThread* thread =
        PlatThreadCreate([](void*) { return s_isListed ? 7u : 0u; }, nullptr, "a name that is too long");
    // The thread must not run before PlatThreadResume. Had it started at once, it would have ended
    // with 0 and not 7.
    EXPECT_FALSE(PlatThreadWait(thread, 5));
    s_isListed = true;
    PlatThreadResume(thread);
    EXPECT_TRUE(PlatThreadWait(thread));
    EXPECT_EQ(PlatThreadGetExitCode(thread), 7u);
    PlatThreadClose(thread);
}

TEST(PlatMutex, TellsAReleaseFromADeath) {
    const std::string name = "qz-test-" + std::to_string(getpid());
    const auto holdInOtherProgram = [&](bool release) {
        // The child leaves by _exit, so it doesn't run the rest of the tests. Its exit code is 0
        // if the mutex was new to it and 1 if somebody held it.
        const pid_t child = fork();
        if (!child) {
            bool exists;
            PlatNamedMutex* mutex = PlatMutexCreate(name.c_str(), &exists);
            if (release) PlatMutexRelease(mutex);
            _exit(exists);
        }
        int status;
        waitpid(child, &status, 0);
        return status;
    };
    bool exists;
    PlatNamedMutex* mutex = PlatMutexCreate(name.c_str(), &exists);
    ASSERT_TRUE(mutex);
    EXPECT_FALSE(exists);
    EXPECT_NE(holdInOtherProgram(true), 0);  // it sees ours
    // The child's release of a mutex that it didn't own has left ours held, so this one still
    // succeeds. A second release has nothing to give up.
    EXPECT_TRUE(PlatMutexRelease(mutex));
    EXPECT_FALSE(PlatMutexRelease(mutex));
    // Our handle is still open, but after the release the name is free for the child.
    EXPECT_EQ(holdInOtherProgram(true), 0);
    EXPECT_EQ(PlatMutexWait(mutex, 0), PLAT_MUTEX_ACQUIRED);
    PlatMutexRelease(mutex);
    // This child ends while it holds the mutex. The next wait gets it all the same but is told
    // that the owner died, unlike after the orderly release above.
    EXPECT_EQ(holdInOtherProgram(false), 0);
    EXPECT_EQ(PlatMutexWait(mutex, 0), PLAT_MUTEX_ABANDONED);
    PlatMutexClose(mutex);
}

TEST(PlatTimer, TicksNeverOverlapAndEndWithTheStop) {
    static std::atomic<u32> s_ticks, s_inside;
    s_ticks = s_inside = 0;
    PlatTimer* timer = PlatTimerStart(
        1,
        [](void*) {
            // fetch_add gives the count before the addition, so anything but 0 means that another
            // tick is still running. The tick sleeps for longer than the timer's period, so ticks
            // would overlap if nothing kept them apart.
            EXPECT_EQ(s_inside.fetch_add(1), 0u);
            PlatSleep(2);
            --s_inside;
            ++s_ticks;
        },
        nullptr);
    while (s_ticks < 5)
        PlatSleep(1);
    PlatTimerStop(timer);
    // Once the stop has returned, no tick may be running or follow, so the count is final.
    const u32 ticks = s_ticks;
    PlatSleep(5);
    EXPECT_EQ(s_ticks, ticks);
}

TEST(PlatTime, LocalTimeLeadsBack) {
    setenv("TZ", "EST5EDT,M3.2.0,M11.1.0", 1);
    // The C library takes up a changed TZ only with this call, so it is repeated after the
    // variable is removed.
    tzset();
    constexpr u64 SUMMER = 133'645'248'000'000'000, WINTER = 133'500'000'000'000'000;
    // File time counts steps of 100 ns: 3600 seconds times 10,000,000.
    constexpr i64 HOUR = 36'000'000'000;
    // The difference of unsigned numbers wraps when local time is behind, and the cast turns it
    // into the negative number meant.
    EXPECT_EQ(static_cast<i64>(PlatTimeFileToLocal(SUMMER) - SUMMER), -4 * HOUR);
    EXPECT_EQ(static_cast<i64>(PlatTimeFileToLocal(WINTER) - WINTER), -5 * HOUR);
    for (const u64 time : {SUMMER, WINTER, PlatTimeFile()})
        EXPECT_EQ(PlatTimeFileFromLocal(PlatTimeFileToLocal(time)), time);
    unsetenv("TZ");
    tzset();
}

// Every packet arrives once, and those of one sender in the order of posting.
TEST(PlatPort, LosesNothingBetweenManyThreads) {
    constexpr u32 SENDERS = 4, TAKERS = 6, PACKETS = 20'000;
    CPlatPort port;
    // One counter for each packet: packet 5 of sender 2 is number 2 * 20,000 + 5 = 40,005.
    std::vector<std::atomic<u8>> seen(SENDERS * PACKETS);
    std::atomic<u32> received{0}, outOfOrder{0};
    {
        std::vector<std::jthread> threads;
        for (u32 t = 0; t < TAKERS; ++t)
            threads.emplace_back([&] {
                // Each taker remembers the last number of each sender for itself. Between takers
                // nothing can be said, as one may be held up after taking a packet.
                u32 last[SENDERS] = {};
                PlatPacket packet;
                // A packet without an item is the sign to stop. The key can't serve for that,
                // since it is null for sender 0.
                while (port.Take(PLAT_FOREVER, &packet) && packet.item) {
                    const u32 sender = static_cast<u32>(reinterpret_cast<std::uintptr_t>(packet.key));
                    outOfOrder += packet.bytes < last[sender];
                    last[sender] = packet.bytes;
                    ++seen[sender * PACKETS + packet.bytes];
                    ++received;
                }
            });
        std::vector<std::jthread> senders;
        for (u32 s = 0; s < SENDERS; ++s)
            senders.emplace_back([&, s] {
                for (u32 i = 0; i < PACKETS; ++i)
                    port.Post({i, reinterpret_cast<void*>(std::uintptr_t{s}), &port});
            });
        // Clearing joins the senders, so the packets that stop the takers are posted after all
        // others. Each taker ends with the first it gets, so one for each is enough. The takers
        // are joined at the end of the block, before the counts are read.
        senders.clear();
        for (u32 t = 0; t < TAKERS; ++t)
            port.Post({});
    }
    EXPECT_EQ(received, SENDERS * PACKETS);
    EXPECT_EQ(outOfOrder, 0u);
    EXPECT_TRUE(std::all_of(seen.begin(), seen.end(), [](const auto& count) { return count == 1; }));
    PlatPacket packet;
    // The port must be empty by now, so the wait runs out.
    EXPECT_FALSE(port.Take(1, &packet));
}
