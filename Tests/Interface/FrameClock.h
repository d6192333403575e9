#pragma once
#include <chrono>
#include <mutex>

#include "Platform/PlatTime.h"

// The clock of a game that is watched frame by frame: no frame lasts longer than a slow one does on an idle machine. So
// what is there for a while is seen in several frames, however busy the machine is.
class CFrameClock {
public:
    static void OnFrame() {
        const std::scoped_lock hold(s_lock);
        if (s_frame == Clock::time_point()) Start();
        s_passed = GetPassed();
        s_frame = Clock::now();
    }

private:
    using Clock = std::chrono::steady_clock;

    static void Start() {
        s_ms = PlatTimeMs();
        s_counter = PlatTimeCounter();
        s_file = PlatTimeFile();
        s_sleptMs = PlatTimeGetSleptMs();
        s_frame = Clock::now();
        static constexpr PlatClock CLOCK{[] { return s_ms + static_cast<u32>(Read() / 10'000); },
                                         [] { return s_counter + Read(); }, [] { return s_file + Read(); },
                                         [] { return s_sleptMs; }};
        PlatTimeSetClock(&CLOCK);
    }
    static u64 Read() {
        const std::scoped_lock hold(s_lock);
        return GetPassed();
    }
    static u64 GetPassed() {  // in 100 ns. Beyond its longest a frame hardly counts, but whoever waits in it gets on
        constexpr u64 LONGEST = 1'000'000, SLOWER = 16;
        const u64 since = static_cast<u64>((Clock::now() - s_frame) / std::chrono::nanoseconds(100));
        return s_passed + (since < LONGEST ? since : LONGEST + (since - LONGEST) / SLOWER);
    }

    static inline std::mutex s_lock;
    static inline u32 s_ms, s_sleptMs;
    static inline u64 s_counter, s_file, s_passed;
    static inline Clock::time_point s_frame;
};
