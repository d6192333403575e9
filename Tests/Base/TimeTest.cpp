/*
 * Checks the splitting of durations, the clocks and the random generators. Clock mode, clock
 * source and current context outlast a test, so each test that sets one puts it back before it
 * ends, or the next would run on it. Where exact times are expected, the test moves the clock by
 * hand.
 */
#include "Base/Time.h"

#include <gtest/gtest.h>

#include "Base/ExeTime.h"
#include "Base/Prop.h"
#include "Platform/PlatTime.h"

TEST(Time, SplitsDurationsIntoTheLargestUnit) {
    // The largest unit that fits at least once is used and rounded down: 7199 seconds are 1 hour,
    // one second short of 2. 31'556'925 is just short of a year and so gives 11 months.
    const struct {
        u32 seconds;
        TimeDuration duration;
    } rows[] = {
        {59, {TIME_UNIT_SECONDS, 59}},   {60, {TIME_UNIT_MINUTES, 1}},         {7199, {TIME_UNIT_HOURS, 1}},
        {86'399, {TIME_UNIT_HOURS, 23}}, {86'400, {TIME_UNIT_DAYS, 1}},        {31'556'925, {TIME_UNIT_MONTHS, 11}},
        {604'800, {TIME_UNIT_WEEKS, 1}}, {0xFFFFFFFF, {TIME_UNIT_YEARS, 136}},
    };
    for (const auto& row : rows) {
        TimeDuration duration;
        TimeSplitDuration(row.seconds, &duration);
        EXPECT_EQ(duration, row.duration) << row.seconds;
    }
}

TEST(Time, CountsSecondsFrom2001) {
    // A file time counts steps of 100 ns from the start of 1601, and this one is 146'097 days
    // later, at the start of 2001.
    EXPECT_EQ(TimeSecondsToFileTime(0), 0x01C07385C89DC000u);
    EXPECT_EQ(TimeFileTimeToSeconds(0x01C07385C89DC000u), 0u);
    EXPECT_EQ(TimeFileTimeToSeconds(TimeSecondsToFileTime(0xFFFFFFFF)), 0xFFFFFFFFu);
    // The two readings may fall on either side of a full minute, hence the margin of 1.
    EXPECT_NEAR(TimeGetMinutes(), TimeGetSeconds() / 60, 1);
}

TEST(Time, AContextHasItsOwnClock) {
    PropContext* context = PropContextCreate(PROP_CONTEXT_INTERACTIVE);
    TimeSetClockMode(TIME_CLOCK_CONTEXT);
    PropContextSet(context);
    TimeSetContextClock(TimeSecondsToFileTime(1000), 500);
    // The clock started at 500 ms, so 2500 more make 3000. The 2.5 seconds are added to 1000, and
    // the fraction is dropped: 1002.
    EXPECT_EQ(TimeAdvanceContextClock(2500), 3000u);
    EXPECT_EQ(TimeGetMs(), 3000u);
    EXPECT_EQ(TimeGetSeconds(), 1002u);
    EXPECT_NE(TimeGetSystemMs(), 3000u);
    PropContextSet(nullptr);
    // Without a context the real time is back. This many seconds after 2001 falls in 2023.
    EXPECT_GT(TimeGetSeconds(), 700'000'000u);
    TimeSetClockMode(TIME_CLOCK_ENDED);
    PropContextDestroy(context);
}

// The clock's source: the test moves it by hand.
static u32 s_ms;
static u64 s_counter;

TEST(ExeClock, NeverGoesBack) {
    const PlatClock clock{[] { return s_ms; }, [] { return s_counter; }, [] { return u64{0}; }};
    PlatTimeSetClock(&clock);
    s_ms = 1000;
    // The two sources start from different values, 1 second and 50, so only their differences can
    // be used.
    s_counter = 50 * PLAT_COUNTER_FREQUENCY;
    CExeClock exeClock;
    const u32 start = exeClock.GetMs();
    u32 last = start;
    // Moves each source by its own amount and answers the total since the start. The difference is
    // compared as a signed number, so it would hold even if the milliseconds wrapped round.
    const auto move = [&](i32 ms, i32 counterMs) {
        s_ms += static_cast<u32>(ms);
        s_counter += static_cast<u64>(counterMs * i64{PLAT_COUNTER_FREQUENCY / 1000});
        const u32 now = exeClock.GetMs();
        EXPECT_GE(static_cast<i32>(now - last), 0);
        last = now;
        return now - start;
    };
    EXPECT_EQ(move(16, 5), 5u);  // the counter is the finer one
    EXPECT_EQ(move(2000, 2011), 2016u);
    // The sources now disagree by 5010 ms, so the 10 ms of the other one count: 2016 + 10.
    EXPECT_EQ(move(10, -5000), 2026u);  // until it drifts
    EXPECT_EQ(move(10, 10), 2036u);
    EXPECT_EQ(move(500, 500), 2536u);
    // A small step back is not taken for drift: the clock stands still until the counter has
    // caught up. Of the next 29 ms, 20 go into that, and 9 show.
    EXPECT_EQ(move(1, -20), 2536u);
    EXPECT_EQ(move(29, 29), 2545u);
    PlatTimeSetClock(nullptr);
}

TEST(Random, ContextGeneratorFollowsItsSeeds) {
    PropContext* context = PropContextCreate(0);
    PropContextSet(context);
    // 36969 * 0x55E5 + 0x159A and 18000 * 0x3BB5 + 0x1F12
    constexpr u32 Z = 0x30742087, W = 0x106645A2;
    for (u32 round = 0; round < 2; ++round) {
        EXPECT_EQ(RandU32(), (Z << 16) + W);
        // Moves the generator on, so that the second round can only succeed if the seeds are
        // really set again.
        RandU32();
        // Two zeros have to bring back the seeds of a new context.
        RandSeed(0, 0);
    }
    RandSeed(5, 6);
    const u32 first = RandU32();
    RandSeed(5, 6);
    EXPECT_EQ(RandU32(), first);
    for (u32 i = 0; i < 10'000; ++i) {
        // The upper bound is left out here and in RandFloat, but RandFloatRange may reach it.
        const i32 whole = RandInt(-3, 4);
        EXPECT_TRUE(whole >= -3 && whole < 4);
        const f32 part = RandFloatRange(2, 3);
        EXPECT_TRUE(part >= 2 && part <= 3);
        EXPECT_LT(RandFloat(), 1.0f);
    }
    PropContextSet(nullptr);
    PropContextDestroy(context);
}

TEST(Random, OwnSequence) {
    CRandom random(1);
    EXPECT_EQ(random.NextInt(), 48271u);
    EXPECT_EQ(random.NextInt(), 182'605'794u);  // a textbook generator gives one less
    random.Init(0);
    const u32 first = random.NextInt();
    // Seed 0 has to lead to the same first number as this one.
    random.Init(123'459'876);
    EXPECT_EQ(random.NextInt(), first);
    for (u32 i = 0; i < 1000; ++i) {
        EXPECT_EQ(random.Range(5, 5), 5);
        EXPECT_LE(std::abs(random.Range(-2, 2)), 2);
    }
}
