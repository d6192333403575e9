#pragma once
#include "Base/Types.h"

// The clock and the random numbers of game code. Inside an event context they are the context's own, so
// that a recorded run plays back alike. Milliseconds wrap: compare them by their signed difference.

u32 TimeGetMs();
u32 TimeGetSystemMs();  // never the context's clock
u64 TimeGetFileTime();  // UTC in 100 ns since 1601-01-01
u32 TimeGetSeconds();   // since 2001-01-01 UTC
u32 TimeGetMinutes();   // since 2001-01-01 UTC
u32 TimeFileTimeToSeconds(u64 fileTime);
u64 TimeSecondsToFileTime(u32 seconds);

enum ETimeUnit : u32 {
    TIME_UNIT_SECONDS,
    TIME_UNIT_MINUTES,
    TIME_UNIT_HOURS,
    TIME_UNIT_DAYS,
    TIME_UNIT_WEEKS,
    TIME_UNIT_MONTHS,
    TIME_UNIT_YEARS,
};
struct TimeDuration {
    ETimeUnit unit;
    u32 count;
    bool operator==(const TimeDuration&) const = default;
};
void TimeSplitDuration(u32 seconds, TimeDuration* out);  // in the largest unit that it reaches

// For the event system, which moves the clock of the current context.
enum ETimeClockMode : u32 { TIME_CLOCK_SYSTEM, TIME_CLOCK_CONTEXT, TIME_CLOCK_ENDED };
void TimeSetClockMode(ETimeClockMode mode);
void TimeSetContextClock(u64 realTime, u32 ms);  // once for each context
u32 TimeAdvanceContextClock(u32 ms);             // answers the new millisecond tick
void TimeSkipContextClock(u32 ms);               // for time that the game leaves out: the hour alone moves on

// ---- Random numbers of the current context ----
void RandSeed(u32 seed1, u32 seed2);  // 0: the default seed
u32 RandU32();
i32 RandInt(i32 lo, i32 hi);  // from lo up to hi - 1
f32 RandFloat();              // from 0 up to just below 1
f32 RandFloatRange(f32 min, f32 max);
u64 RandGetState();  // equal when the same numbers follow

// A small generator for a sequence of one's own.
class CRandom {
public:
    explicit CRandom(u32 seed = 0) { Init(seed); }
    void Init(u32 seed);
    u32 NextInt();  // 1 to 2^31 - 1
    f32 Float();
    i32 Range(i32 lo, i32 hi);  // both included

private:
    u32 m_state;
};
