#include "Platform/PlatTime.h"

#include <sched.h>
#include <time.h>

#include <atomic>

#include "Platform/PlatThread.h"

static std::atomic<const PlatClock*> s_clock{nullptr};

static u64 Read(clockid_t clock, u64 unitsPerSecond) {
    timespec now;
    clock_gettime(clock, &now);
    return static_cast<u64>(now.tv_sec) * unitsPerSecond +
           static_cast<u64>(now.tv_nsec) / (1'000'000'000 / unitsPerSecond);
}

u32 PlatTimeMs() {
    if (const PlatClock* clock = s_clock.load(std::memory_order_relaxed)) return clock->ms();
    return static_cast<u32>(Read(CLOCK_MONOTONIC, 1000));
}

u64 PlatTimeCounter() {
    if (const PlatClock* clock = s_clock.load(std::memory_order_relaxed)) return clock->counter();
    static const u64 start = Read(CLOCK_MONOTONIC, PLAT_COUNTER_FREQUENCY);
    return Read(CLOCK_MONOTONIC, PLAT_COUNTER_FREQUENCY) - start;
}

u32 PlatTimeGetSleptMs() {
    if (const PlatClock* clock = s_clock.load(std::memory_order_relaxed)) return clock->sleptMs ? clock->sleptMs() : 0;
    return static_cast<u32>(Read(CLOCK_BOOTTIME, 1000) - Read(CLOCK_MONOTONIC, 1000));
}

constexpr u64 FILE_TIME_OF_1970 = 116'444'736'000'000'000;

u64 PlatTimeFile() {
    if (const PlatClock* clock = s_clock.load(std::memory_order_relaxed)) return clock->file();
    return Read(CLOCK_REALTIME, 10'000'000) + FILE_TIME_OF_1970;
}

void PlatTimeSetClock(const PlatClock* clock) {
    s_clock = clock;
}

static time_t SecondsOf(u64 fileTime) {
    return static_cast<time_t>(fileTime / 10'000'000) - static_cast<time_t>(FILE_TIME_OF_1970 / 10'000'000);
}

u64 PlatTimeFileToLocal(u64 utc) {
    const time_t seconds = SecondsOf(utc);
    tm parts;
    if (!localtime_r(&seconds, &parts)) return utc;
    return utc + static_cast<u64>(parts.tm_gmtoff) * 10'000'000;
}

u64 PlatTimeFileFromLocal(u64 local) {
    const time_t seconds = SecondsOf(local);
    tm parts;
    if (!gmtime_r(&seconds, &parts)) return local;
    parts.tm_isdst = -1;
    const time_t utc = mktime(&parts);
    return local + static_cast<u64>(utc - seconds) * 10'000'000;
}

static void Sleep(timespec left) {
    while (nanosleep(&left, &left)) {
    }
}

void PlatSleep(u32 ms) {
    if (!ms) {
        sched_yield();
        return;
    }
    Sleep({ms / 1000, ms % 1000 * 1'000'000});
}

void PlatSleepMicroseconds(u32 us) {
    Sleep({us / 1'000'000, us % 1'000'000 * 1000});
}

// ---- Periodic timers ----

struct PlatTimer {
    PlatTimer(u32 periodMs, PlatTimerProc proc, void* argument) : periodMs(periodMs), proc(proc), argument(argument) {}

    u32 periodMs;
    PlatTimerProc proc;
    void* argument;
    PlatThread* thread = nullptr;
    CPlatEvent stop;
};

static u32 TimerThread(void* argument) {
    PlatTimer* timer = static_cast<PlatTimer*>(argument);
    PlatThreadSetPriority(PLAT_PRIORITY_HIGH);
    const u64 period = timer->periodMs;
    u64 due = Read(CLOCK_MONOTONIC, 1000) + period;
    for (;;) {
        const u64 now = Read(CLOCK_MONOTONIC, 1000);
        if (timer->stop.Wait(due > now ? static_cast<u32>(due - now) : 0)) return 0;
        timer->proc(timer->argument);
        due += ((Read(CLOCK_MONOTONIC, 1000) - due) / period + 1) * period;
    }
}

PlatTimer* PlatTimerStart(u32 periodMs, PlatTimerProc proc, void* argument) {
    PlatTimer* timer = new PlatTimer(periodMs ? periodMs : 1, proc, argument);
    timer->thread = PlatThreadCreate(TimerThread, timer, "PlatTimer");
    if (!timer->thread) {
        delete timer;
        return nullptr;
    }
    PlatThreadResume(timer->thread);
    return timer;
}

void PlatTimerStop(PlatTimer* timer) {
    timer->stop.Set();
    PlatThreadWait(timer->thread);
    PlatThreadClose(timer->thread);
    delete timer;
}
