/*
 * Answers the time from one of two sources: the system, or a clock stored in a property slot of
 * the current context. The getters ask ActiveClock which one holds, and the conversions count from
 * the start of 2001. A context's clock has to be set once before it is read or advanced.
 */
#include "Base/Time.h"

#include <atomic>

#include "Base/Assert.h"
#include "Base/ExeTime.h"
#include "Base/Mem.h"
#include "Base/Prop.h"

constexpr u64 EPOCH = 0x01C07385C89DC000;  // 2001-01-01 UTC
constexpr u64 UNITS_PER_MS = 10'000;
constexpr u64 UNITS_PER_SECOND = 10'000'000;
constexpr u64 UNITS_PER_MINUTE = 600'000'000;

namespace {
struct ContextClock {
    u64 realTime;  // 0 until it is set
    u32 ms;
};
}  // namespace

static std::atomic<ETimeClockMode> s_clockMode{TIME_CLOCK_SYSTEM};

// The zero fill matters: a real time of 0 is what marks a new clock as not yet set.
static void* ClockCreate() {
    return MemAlloc(sizeof(ContextClock), MEM_FLAG_ZERO);
}
static const CPropModule s_module(PROP_TIME, ClockCreate, MemFree);

// Null where the system's clock holds.
static const ContextClock* ActiveClock() {
    if (s_clockMode.load(std::memory_order_relaxed) != TIME_CLOCK_CONTEXT) return nullptr;
    // An empty slot gives null as well, so code without a context reads the system's clock even in
    // context mode.
    const ContextClock* context = static_cast<const ContextClock*>(PropGetSlot(PROP_TIME));
    if (context) ASSERT(context->realTime);
    return context;
}

u32 TimeGetMs() {
    const ContextClock* context = ActiveClock();
    return context ? context->ms : ExeTimeGetMs();
}

u32 TimeGetSystemMs() {
    return ExeTimeGetMs();
}

u64 TimeGetFileTime() {
    const ContextClock* context = ActiveClock();
    return context ? context->realTime : ExeTimeGetFileTime();
}

u32 TimeGetSeconds() {
    return TimeFileTimeToSeconds(TimeGetFileTime());
}

u32 TimeGetMinutes() {
    return static_cast<u32>(TimeGetFileTime() / UNITS_PER_MINUTE - EPOCH / UNITS_PER_MINUTE);
}

// The subtraction is unsigned, so a time before 2001 wraps to a huge number instead of a negative
// one.
u32 TimeFileTimeToSeconds(u64 fileTime) {
    return static_cast<u32>((fileTime - EPOCH) / UNITS_PER_SECOND);
}

u64 TimeSecondsToFileTime(u32 seconds) {
    return seconds * UNITS_PER_SECOND + EPOCH;
}

// Goes down from years to the first unit that fits and rounds the count down: 5400 is below a day
// but reaches 3600, so it gives 1 hour. For 0 the loop stops at seconds with a count of 0.
void TimeSplitDuration(u32 seconds, TimeDuration* out) {
    constexpr u32 LENGTHS[] = {1, 60, 3600, 86'400, 604'800, 2'629'744, 31'556'926};
    u32 unit = TIME_UNIT_YEARS;
    while (unit && seconds < LENGTHS[unit])
        --unit;
    *out = {static_cast<ETimeUnit>(unit), seconds / LENGTHS[unit]};
}

void TimeSetClockMode(ETimeClockMode mode) {
    s_clockMode = mode;
}

void TimeSetContextClock(u64 realTime, u32 ms) {
    ContextClock* context = static_cast<ContextClock*>(PropGetSlot(PROP_TIME));
    ASSERT(context);
    ASSERT(realTime);
    ASSERT(!context->realTime);
    *context = {realTime, ms};
}

void TimeSkipContextClock(u32 ms) {
    ContextClock* context = static_cast<ContextClock*>(PropGetSlot(PROP_TIME));
    ASSERT(context);
    ASSERT(context->realTime);
    // The product is 64 bits wide, so no `ms` overflows it; 50 ms add 500,000 units.
    context->realTime += ms * UNITS_PER_MS;
}

u32 TimeAdvanceContextClock(u32 ms) {
    TimeSkipContextClock(ms);
    return static_cast<ContextClock*>(PropGetSlot(PROP_TIME))->ms += ms;
}
