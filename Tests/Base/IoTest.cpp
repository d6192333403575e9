/*
 * Drives the worker threads of the I/O layer through posted calls and idle procedures, and then
 * the threads made by ThreadCreate. The layer starts on first use, and IoShutdown ends its workers
 * so that it can start again. Posted calls must not wait, while idle procedures may. The
 * procedures are plain function pointers, so what they record lies in static variables.
 */
#include "Base/Io.h"

#include <gtest/gtest.h>

#include <atomic>
#include <set>
#include <thread>
#include <vector>

#include "Base/Prop.h"
#include "Base/Thread.h"
#include "Platform/PlatTime.h"

static std::atomic<u32> s_calls;

static void Call(void* param) {
    ++s_calls;
    // A call with a parameter posts one more without, so each post from outside counts twice: 4
    // threads with 3000 posts make 24000 calls.
    if (param) IoPostCall(Call, nullptr);
}

TEST(Io, CallsEveryPostedProcedureAndEndsCleanly) {
    constexpr u32 THREADS = 4, CALLS = 3000;
    for (u32 round = 1; round <= 3; ++round) {  // the layer starts again after each end
        s_calls = 0;
        {
            std::vector<std::jthread> threads;
            for (u32 t = 0; t < THREADS; ++t)
                threads.emplace_back([] {
                    for (u32 i = 0; i < CALLS; ++i)
                        IoPostCall(Call, &s_calls);
                });
        }
        while (s_calls < 2 * THREADS * CALLS)
            PlatSleep(1);
        EXPECT_GT(IoPerfGet(IOPERF_THREADS_RUNNING), 1);
        IoShutdown();
        // Counted again after the end, to catch a procedure that ran once too often.
        EXPECT_EQ(s_calls, 2 * THREADS * CALLS);
        EXPECT_EQ(IoPerfGet(IOPERF_THREADS_RUNNING), 0);
    }
}

// Half of the workers at most run the idle procedures, each under its own number and free to wait.
TEST(Io, IdlesOnHalfOfTheWorkers) {
    static std::atomic<u32> s_inside, s_most, s_runs;
    static std::mutex s_mutex;
    static std::set<u32> s_workers;
    s_most = s_runs = 0;
    const auto idle = [](u32, u32 worker) {
        const u32 inside = ++s_inside;
        {
            std::lock_guard lock(s_mutex);
            s_most = std::max(s_most.load(), inside);
            s_workers.insert(worker);
        }
        EXPECT_TRUE(PropIsDefault());
        PropContext context;
        PropContextSet(&context);  // the layer clears it again
        ExeSleep(1);
        --s_inside;
        // The count is atomic and passes 500 once, so only a single run asks for the exit, though
        // others may still be inside.
        if (++s_runs == 500) IoQuit();
        return s_runs % 3 ? 0u : 1u;
    };
    IoIdleProcAdd(idle);
    IoWaitForExit();
    IoIdleProcRemove(idle);
    IoIdleProcRemove(idle);  // not there any more
    IoShutdown();
    // Two workers for each hardware thread, from 2 up to 32: with 4 hardware threads that makes 8
    // workers, of which 4 may idle at once.
    const u32 workers = std::clamp(2 * std::thread::hardware_concurrency(), 2u, 32u);
    EXPECT_LE(s_most, workers / 2);
    EXPECT_GE(*s_workers.begin(), 1u);
    EXPECT_LE(*s_workers.rbegin(), workers);
}

TEST(Io, QuitsEvenBeforeTheWait) {
    // The request is remembered, so the wait that follows returns instead of hanging.
    IoQuit();
    IoWaitForExit();
    IoShutdown();
}

TEST(Io, WorkersMustNotWait) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    // ExeSleep checks whether its thread may wait, which a worker inside a posted call may not.
    // The outer sleep only keeps the process alive until then.
    EXPECT_DEATH(
        {
            IoPostCall([](void*) { ExeSleep(1); }, nullptr);
            PlatSleep(PLAT_FOREVER);
        },
        "AssertCanWait");
}

TEST(Thread, IsListedUnderItsShortenedNameWhileItRuns) {
    const i32 started = IoPerfGet(IOPERF_THREADS_STARTED);
    const i32 running = IoPerfGet(IOPERF_THREADS_RUNNING);
    bool hasRun = false;
    PlatThread* thread = ThreadCreate(
        [](ThreadRec* rec) {
            // The name is cut to 15 characters, which here leaves the space at the end.
            EXPECT_EQ(std::u16string(rec->m_name), u"A name of more ");
            EXPECT_TRUE(rec->m_link.IsLinked());
            EXPECT_TRUE(rec->m_thread);
            EXPECT_FALSE(PropContextGet());
            AssertCanWait();
            *static_cast<bool*>(rec->m_param) = true;
            return 0u;
        },
        &hasRun, u"A name of more than 15 characters");
    // The thread writes hasRun through its parameter, so it must have ended before the variable is
    // read or goes out of scope.
    ThreadWaitAndClose(thread);
    EXPECT_TRUE(hasRun);
    EXPECT_EQ(IoPerfGet(IOPERF_THREADS_STARTED), started + 1);
    EXPECT_EQ(IoPerfGet(IOPERF_THREADS_RUNNING), running);
}
