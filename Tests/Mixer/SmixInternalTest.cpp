#include <gtest/gtest.h>

#include <atomic>
#include <cmath>
#include <cstring>
#include <thread>

#include "Mixer/Dsp/DSPInternal.h"
#include "Mixer/MixThreadInternal.h"
#include "Platform/PlatTime.h"

using namespace Smix;

TEST(MemPool, TellsWhatAThreadHasTaken) {
    const u64 total = MemPool::currentBytes();
    const i64 mine = MemPool::threadBytes();
    void* block = MemPool::alloc(100);
    EXPECT_EQ(static_cast<u8*>(block)[99], 0);
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(block) % 16, 0u);
    EXPECT_EQ(MemPool::threadBytes(), mine + 100);
    EXPECT_GE(MemPool::peakBytes(), total + 100);
    std::thread([&] {
        EXPECT_EQ(MemPool::threadBytes(), 0);
        block = MemPool::realloc(block, 150);
        EXPECT_EQ(MemPool::threadBytes(), 150);
    }).join();
    EXPECT_EQ(MemPool::threadBytes(), mine);
    EXPECT_EQ(MemPool::currentBytes(), total + 150);
    std::thread([&] {  // gets the place of the one that took it
        MemPool::free(block);
        EXPECT_EQ(MemPool::threadBytes(), 0);
    })
        .join();
    EXPECT_EQ(MemPool::currentBytes(), total);
    EXPECT_EQ(MemPool::alloc(SIZE_MAX - 4), nullptr);
    EXPECT_EQ(MemPool::alloc(SIZE_MAX / 2), nullptr);
    MemPool::free(nullptr);
}

TEST(SoundFormat, SamplesAndBytes) {
    struct Case {
        i32 format, channels;
        u32 samples, bytes, back;
    };
    const Case cases[] = {
        {FormatPcm8, 1, 10, 10, 10},
        {FormatPcm16, 2, 10, 40, 10},
        {FormatPcm24, 2, 10, 60, 10},
        {FormatFloat, 6, 10, 240, 10},
        {FormatBlock14, 1, 15, 16, 28},
        {FormatBlock64, 2, 64, 72, 64},
        {FormatBlock28, 1, 1, 16, 28},
        {FormatStream9, 2, 10, 10, 10},
        {FormatPcm16, 2, LENGTH_UNKNOWN, LENGTH_UNKNOWN, LENGTH_UNKNOWN},
    };
    for (const Case& c : cases) {
        u32 bytes = 0, samples = 0;
        EXPECT_EQ(samplesToBytes(c.samples, &bytes, c.channels, c.format), ResultOk);
        EXPECT_EQ(bytes, c.bytes) << c.format;
        EXPECT_EQ(bytesToSamples(bytes, &samples, c.channels, c.format), ResultOk);
        EXPECT_EQ(samples, c.back) << c.format;
    }
    u32 result = 0;
    EXPECT_EQ(samplesToBytes(0x80000000, &result, 2, FormatPcm16), ResultBadParam);  // more than a sound can have
    EXPECT_EQ(samplesToBytes(1, &result, 1, 11), ResultBadFormat);
    EXPECT_EQ(bytesToSamples(1, &result, 0, FormatPcm8), ResultBadParam);
    EXPECT_EQ(bytesToSamples(1, &result, 1, FormatNone), ResultBadFormat);
}

TEST(SoundFormat, ConvertsToAndFromFloat) {
    const f32 in[] = {1.5f, -1.5f, 1, 0.99999f, -0.5f, 0, 1e10f, -1e10f, 0.25f, 0.5f, -0.25f};
    constexpr u32 COUNT = std::size(in);  // more than fills a vector
    struct Case {
        i32 format, bytes;
        i64 most, least, nearly, half;
    };
    const Case cases[] = {
        {FormatPcm8, 1, 127, -128, 127, -64},
        {FormatPcm16, 2, 32767, -32768, 32767, -16384},
        {FormatPcm24, 3, 8388607, -8388608, 8388524, -4194304},
        {FormatPcm32, 4, 2147483647, -2147483647, 2147462144, -1073741824},
    };
    for (const Case& c : cases) {
        u8 packed[COUNT * 4] = {};
        convertFormat(packed, in, c.format, FormatFloat, COUNT);
        const auto get = [&](u32 index) {
            i64 value = 0;
            std::memcpy(&value, packed + index * c.bytes, c.bytes);
            return value << (64 - 8 * c.bytes) >> (64 - 8 * c.bytes);
        };
        const i64 expected[] = {c.most, c.least, c.most, c.nearly, c.half, 0, c.most, c.least};
        for (u32 i = 0; i < std::size(expected); ++i)
            EXPECT_NEAR(get(i), expected[i], c.bytes > 2 ? 200 : 0) << c.format << " " << i;

        f32 back[COUNT] = {}, spread[COUNT * 2] = {};
        convertFormat(back, packed, FormatFloat, c.format, COUNT);
        convertFormat(spread, packed, FormatFloat, c.format, COUNT, 2, 1, 0.5f);
        EXPECT_NEAR(back[0], 1, 0.01);
        EXPECT_EQ(back[4], -0.5f);
        EXPECT_EQ(back[10], -0.25f);
        EXPECT_EQ(spread[8], -0.25f);
        EXPECT_EQ(spread[9], 0);
    }
    f32 out[COUNT];
    convertFormat(out, in, FormatFloat, FormatFloat, COUNT);
    EXPECT_EQ(out[0], 1);
    EXPECT_EQ(out[7], -1);
}

namespace {

u64 s_time;

struct Count {
    std::atomic<i32> steps{0};
    static void Step(void* context) { ++static_cast<Count*>(context)->steps; }
};

}  // namespace

TEST(TimeStamp, TellsTheShareOfTheTime) {
    const PlatClock clock{[] { return 0u; }, [] { return s_time; }, [] { return u64{0}; }};
    PlatTimeSetClock(&clock);
    s_time = 1'000'000;
    TimeStamp stamp;
    for (i32 i = 0; i < 500; ++i) {
        s_time += 60'000;
        stamp.stampIn();
        s_time += 20'000;
        stamp.pause(true);
        stamp.pause(true);
        s_time += 10'000;  // of somebody else
        stamp.pause(false);
        stamp.pause(false);
        s_time += 10'000;
        stamp.stampOut();
        if (i == 0) {
            EXPECT_EQ(stamp.getUsage(), 0);
        }
    }
    EXPECT_NEAR(stamp.getUsage(), 30, 0.1);
    PlatTimeSetClock(nullptr);
}

TEST(MixThread, StepsWhenItIsWokenOrByItself) {
    Count woken, steady;
    MixThread thread;
    thread.stop();
    ASSERT_EQ(thread.start(u"Woken", Count::Step, &woken, PLAT_PRIORITY_HIGH, true, 0), ResultOk);
    for (i32 i = 0; i < 3; ++i)
        thread.wake();
    while (woken.steps < 3)
        PlatSleep(1);
    PlatSleep(5);
    EXPECT_EQ(woken.steps, 3);
    thread.stop();
    EXPECT_FALSE(thread.isRunning());
    ASSERT_EQ(thread.start(u"Steady", Count::Step, &steady, PLAT_PRIORITY_NORMAL, false, 1), ResultOk);
    while (steady.steps < 3)
        PlatSleep(1);
    thread.stop();
    ASSERT_EQ(thread.start(u"Slow", Count::Step, &steady, PLAT_PRIORITY_NORMAL, false, 100'000), ResultOk);
    thread.stop();  // doesn't wait for the sleep to end
}

// ---- Reading at another rate ----
namespace {

constexpr u64 ONE = u64{1} << 32;

// A wave, in every format and with some frames around it.
struct Wave {
    Wave(i32 format, i32 channels) {
        for (i32 i = -8; i < 72; ++i)
            for (i32 channel = 0; channel < channels; ++channel)
                plain.push_back(At(i, channel));
        u32 bytes = 0;
        samplesToBytes(80, &bytes, channels, format);
        packed.resize(bytes);
        convertFormat(packed.data(), plain.data(), format, FormatFloat, 80 * channels);
        source = packed.data() + bytes / 10;
    }
    static f32 At(f64 frame, i32 channel) { return static_cast<f32>(0.9 * std::sin(frame / (3 + channel))); }
    std::vector<f32> plain;
    std::vector<u8> packed;
    const u8* source;
};

}  // namespace

TEST(Resample, FollowsTheWave) {
    const f64 precision[] = {0.35, 0.02, 0.004, 0.0005};
    for (const i32 method : {0, 1, 2, 3})
        for (const i32 format : {FormatPcm8, FormatPcm16, FormatPcm24, FormatPcm32, FormatFloat})
            for (const i32 channels : {1, 2, 3})
                for (const u64 speed : {ONE, ONE / 2 + 12345, ONE * 2, 0 - ONE / 3}) {
                    const Wave wave(format, channels);
                    const u64 start = speed >> 63 ? 30 * ONE : speed == ONE ? 5 * ONE : 5 * ONE + ONE / 7;
                    u64 position = start;
                    f32 out[3 * 23];
                    getResampleKernel(method)(out, 23, wave.source, format, &position, speed, channels);
                    ASSERT_EQ(position, start + 23 * speed);
                    for (i32 i = 0; i < 23; ++i)
                        for (i32 channel = 0; channel < channels; ++channel) {
                            const f64 at = static_cast<f64>(start + i * speed) / static_cast<f64>(ONE);
                            ASSERT_NEAR(out[i * channels + channel], Wave::At(at, channel),
                                        precision[method] + (format == FormatPcm8 ? 0.02 : 1e-4))
                                << method << " " << format << " " << channels << " " << i;
                        }
                }
}

TEST(Resample, GivesBackTheSourceAtItsOwnRate) {
    const i16 source[] = {0, 0, 0, 16384, -32768, 32767, 5, 6, 7, 8, 9, 10};
    for (const i32 method : {0, 1, 2, 3}) {
        f32 out[4];
        u64 position = 2 * ONE;
        getResampleKernel(method)(out, 4, source, FormatPcm16, &position, ONE, 1);
        EXPECT_EQ(out[1], 0.5f);
        EXPECT_EQ(out[2], -1);
        position = 2 * ONE;
        getResampleKernel(method)(out, 2, source, FormatPcm16, &position, 2 * ONE, 1);
        EXPECT_EQ(out[1], -1);
        getResampleKernel(method)(out, 2, source, FormatNone, &position, ONE, 1);
        EXPECT_EQ(position, 6 * ONE);
    }
    const f32 broken[] = {NAN, INFINITY, 0.5f, 0.5f};  // as a file may have them
    f32 out[3];
    for (const u64 speed : {ONE, ONE / 2}) {
        u64 position = 0;
        resampleLinear(out, 3, broken, FormatFloat, &position, speed, 1);
        EXPECT_EQ(out[0] + out[1], 0);
    }
    u64 position = 2 * ONE;
    resampleLinear(out, 3, source, FormatPcm16, &position, ONE / 2, 1);
    EXPECT_EQ(out[1], 0.25f);
    EXPECT_EQ(getResampleKernel(9), getResampleKernel(1));
}
