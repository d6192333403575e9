/*
 * Drives timers with a clock that the test itself moves on, so that delays can be checked without
 * racing against real time. The fixture installs the clock, Pass advances it, and the timers'
 * procedures record their runs in atomics or under a mutex for the waiting test. What a procedure
 * returns is the delay until its next run, or EXE_TIMER_NEVER for none.
 */
#include "Base/ExeTimer.h"

#include <gtest/gtest.h>

#include <atomic>
#include <mutex>
#include <vector>

#include "Base/Log.h"
#include "Base/Prop.h"
#include "Platform/PlatThread.h"
#include "Platform/PlatTime.h"

namespace {

// Time passes only while a test waits, so that none passes between two of its lines.
std::atomic<u32> s_ms{0};
void Pass(u32 ms) {
    for (; ms; --ms) {
        ++s_ms;
        // The real pause gives the timers' threads a chance to act on each new value.
        PlatSleep(1);
    }
}

// What the timers' procedures see and answer.
struct Probe {
    CExeTimer* timer = nullptr;
    std::atomic<u32> runs{0};
    std::atomic<i32> answer{EXE_TIMER_NEVER};

    void WaitForRuns(u32 count) const {
        while (runs < count)
            Pass(1);
    }
};
i32 Count(void* param) {
    Probe* probe = static_cast<Probe*>(param);
    // This is read before runs goes up, because a waiting test may change the answer as soon as it
    // sees the new count.
    const i32 answer = probe->answer;
    ++probe->runs;
    return answer;
}

class ExeTimer : public testing::Test {
protected:
    ExeTimer() {
        static constexpr PlatClock CLOCK{[] { return s_ms.load(); }, [] { return u64{0}; }, [] { return u64{0}; }};
        PlatTimeSetClock(&CLOCK);
    }
    ~ExeTimer() override {
        // The timers end first, as they may still read the clock that is taken away next.
        ExeTimerShutdown(PLAT_FOREVER);
        PlatTimeSetClock(nullptr);
    }
};

}  // namespace

TEST_F(ExeTimer, RunsInOrderOfTimeWithItsContext) {
    // The procedure below has no capture, so what it uses must be static; clear lets a repeated
    // test start empty.
    static std::mutex s_mutex;
    static std::vector<PropContext*> s_order;
    s_order.clear();
    PropContext* contexts[3];
    CExeTimer* timers[3];
    const i32 delays[] = {30, 0, 15};
    for (u32 i = 0; i < 3; ++i) {
        contexts[i] = PropContextCreate(PROP_CONTEXT_NO_CREATE);
        ExeTimerCreate(
            &timers[i],
            [](void*) {
                std::lock_guard lock(s_mutex);
                s_order.push_back(PropContextGet());
                return EXE_TIMER_NEVER;
            },
            delays[i], nullptr, contexts[i]);
    }
    const auto ran = [] {
        std::lock_guard lock(s_mutex);
        return s_order.size();
    };
    while (ran() < 3)
        Pass(1);
    EXPECT_EQ(s_order, (std::vector{contexts[1], contexts[2], contexts[0]}));
    for (u32 i = 0; i < 3; ++i) {
        // The wait matters, since the context the procedure runs in is destroyed next.
        ExeTimerDelete(timers[i], EXE_TIMER_WAIT);
        PropContextDestroy(contexts[i]);
    }
}

TEST_F(ExeTimer, ReschedulesByTheRules) {
    Probe probe;
    ExeTimerCreate(&probe.timer, Count, EXE_TIMER_NEVER, &probe, nullptr);
    Pass(5);
    EXPECT_EQ(probe.runs, 0u);
    ExeTimerSet(probe.timer, 0, 0);
    probe.WaitForRuns(1);

    ExeTimerSet(probe.timer, 20, 0);
    ExeTimerSet(probe.timer, 60'000, EXE_TIMER_ONLY_EARLIER);           // later: no
    ExeTimerSet(probe.timer, EXE_TIMER_NEVER, EXE_TIMER_ONLY_EARLIER);  // never: neither
    probe.WaitForRuns(2);

    ExeTimerSet(probe.timer, 20, 0);
    // Without the flag, EXE_TIMER_NEVER does replace the pending time, so the run due after 20
    // doesn't come in the 40 that pass.
    ExeTimerSet(probe.timer, EXE_TIMER_NEVER, 0);
    Pass(40);
    EXPECT_EQ(probe.runs, 2u);

    // From here each run asks for the next one 1 ms later, so a single call leads to runs 3 to 6.
    probe.answer = 1;
    ExeTimerSet(probe.timer, 0, 0);
    probe.WaitForRuns(6);
    ExeTimerDelete(probe.timer, EXE_TIMER_WAIT);
    const u32 runs = probe.runs;
    Pass(5);
    EXPECT_EQ(probe.runs, runs);
}

TEST_F(ExeTimer, WarnsOnceOfANegativeDelay) {
    LogQueue* log = LogQueueCreate(0);
    Probe probe;
    probe.answer = -5;
    ExeTimerCreate(&probe.timer, Count, -1000, &probe, nullptr);  // in the past: at once
    probe.WaitForRuns(1);
    ExeTimerSet(probe.timer, 0, 0);
    probe.WaitForRuns(2);
    Pass(5);
    EXPECT_EQ(probe.runs, 2u);  // not again for two minutes
    ExeTimerDelete(probe.timer, EXE_TIMER_WAIT);
    ELogSeverity severity;
    // Both runs returned -5, but the log holds a single error.
    EXPECT_TRUE(LogQueueRead(log, &severity));
    EXPECT_EQ(severity, LOG_ERROR);
    EXPECT_FALSE(LogQueueRead(log, &severity));
    LogQueueDestroy(log);
}

TEST_F(ExeTimer, MayDeleteItself) {
    static Probe s_probe;
    s_probe.runs = 0;
    ExeTimerCreate(
        &s_probe.timer,
        [](void*) {
            // The wait must not include this very run, or it would never end. Counting afterwards
            // shows that the call returned, and the 0 must not bring another run, as the timer is
            // gone.
            ExeTimerDelete(s_probe.timer, EXE_TIMER_WAIT);
            ++s_probe.runs;
            return 0;
        },
        0, nullptr, nullptr);
    s_probe.WaitForRuns(1);
    Pass(5);
    EXPECT_EQ(s_probe.runs, 1u);
}
