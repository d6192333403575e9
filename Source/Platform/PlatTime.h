#pragma once
#include "Base/Types.h"

// Clocks and sleep. Game code reads the time through Base/Time.h.

constexpr u64 PLAT_COUNTER_FREQUENCY = 10'000'000;

u32 PlatTimeMs();       // runs evenly and wraps
u64 PlatTimeCounter();  // 10,000,000 a second, from about 0 at the start of the program
u64 PlatTimeFile();     // UTC in 100 ns since 1601-01-01
// How long the computer has slept until now, which the first two don't count. A millisecond more or less each time.
u32 PlatTimeGetSleptMs();

// Between UTC and the user's time zone, at the offset that holds at that moment.
u64 PlatTimeFileToLocal(u64 utc);
u64 PlatTimeFileFromLocal(u64 local);

void PlatSleep(u32 ms);  // 0 lets another thread run
void PlatSleepMicroseconds(u32 us);

// For tests: a clock of their own in place of the system's. Null brings the system's back.
struct PlatClock {
    u32 (*ms)();
    u64 (*counter)();
    u64 (*file)();
    u32 (*sleptMs)() = nullptr;
};
void PlatTimeSetClock(const PlatClock* clock);

// Calls a procedure again and again on a thread of its own. Ticks never overlap, and a late one is not
// made up for. Stopping returns after the last tick.
struct PlatTimer;
using PlatTimerProc = void (*)(void* argument);
PlatTimer* PlatTimerStart(u32 periodMs, PlatTimerProc proc, void* argument);  // null when the system refuses
void PlatTimerStop(PlatTimer* timer);
