#include "Mixer/SystemStage.h"

using namespace Smix;

namespace {

constexpr f32 HALF_POWER = 0.70710678f;

class Playing : public SystemStage {};

TEST_F(Playing, ASoundIsHeardOnceAndThenItsChannelIsFree) {
    SoundI* sound = Open([](i32 frame, i32) { return static_cast<f32>(frame) / 1000; }, 1000);
    const u32 channel = Play(sound);
    Mix(64);  // the level rises from nothing
    const std::vector<f32> mixed = Mix(200);
    for (u32 i = 0; i < 200; ++i) {
        ASSERT_NEAR(mixed[2 * i], static_cast<f32>(64 + i) / 1000 * HALF_POWER, 1e-5f) << i;
        ASSERT_EQ(mixed[2 * i], mixed[2 * i + 1]);
    }
    EXPECT_TRUE(IsPlaying(channel));
    u32 position = 0;
    EXPECT_EQ(GetChannelPosition(channel, &position, UnitPcm), ResultOk);
    EXPECT_EQ(position, 264u);
    Mix(1024);
    UpdateSystem(m_system);
    EXPECT_FALSE(IsPlaying(channel));
    EXPECT_EQ(Levels(), (std::vector<f32>{0, 0}));
}

TEST_F(Playing, VolumePanAndPauseTakeEffectWhileItPlays) {
    const u32 channel = Play(Open(0.5f, 1000, ModeLoopNormal));
    const auto expect = [&](f32 left, f32 right) {
        const std::vector<f32> levels = Levels();
        EXPECT_NEAR(levels[0], left, 1e-4f);
        EXPECT_NEAR(levels[1], right, 1e-4f);
    };
    expect(0.5f * HALF_POWER, 0.5f * HALF_POWER);
    SetChannelVolume(channel, 0.5f);
    expect(0.25f * HALF_POWER, 0.25f * HALF_POWER);
    SetChannelPan(channel, -1);
    expect(0.25f, 0);
    SetChannelPan(channel, 1);
    expect(0, 0.25f);
    PauseChannel(channel, true);
    expect(0, 0);
    u32 before = 0, after = 0;
    GetChannelPosition(channel, &before, UnitPcm);
    Mix(500);
    GetChannelPosition(channel, &after, UnitPcm);
    EXPECT_EQ(before, after);
    PauseChannel(channel, false);
    expect(0, 0.25f);
    StopChannel(channel);
    expect(0, 0);
}

TEST_F(Playing, TheFrequencyIsTheSpeedAndBackwardsIsNegative) {
    const auto ramp = [](i32 frame, i32) { return static_cast<f32>(frame) / 4096; };
    const u32 channel = Play(Open(ramp, 4096));
    SetChannelPan(channel, -1);
    Mix(64);
    const auto expectSteps = [&](f32 frequency, f32 step) {
        SetChannelFrequency(channel, frequency);
        const std::vector<f32> mixed = Mix(100);
        for (u32 i = 1; i < 100; ++i)
            ASSERT_NEAR(mixed[2 * i] - mixed[2 * i - 2], step / 4096, 1e-5f) << frequency;
    };
    expectSteps(RATE / 2.0f, 0.5f);
    expectSteps(RATE * 3.0f, 3);
    expectSteps(RATE * 1.25f, 1.25f);
    expectSteps(-RATE, -1);
    expectSteps(-RATE * 1.5f, -1.5f);
    Mix(1000);  // it reaches the beginning
    UpdateSystem(m_system);
    EXPECT_FALSE(IsPlaying(channel));
}

// The seam of a loop must not be heard: what lies behind it is what comes next, also between two frames.
TEST_F(Playing, LoopsWithoutASeam) {
    const auto wave = [](i32 frame, i32) { return std::sin(static_cast<f32>(frame) * 6.2831853f / 100); };
    for (const f32 speed : {1.0f, 0.7f, 2.3f}) {
        const u32 channel = Play(Open(wave, 300, ModeLoopNormal));
        SetChannelPan(channel, -1);
        SetChannelFrequency(channel, RATE * speed);
        Mix(64);
        const std::vector<f32> mixed = Mix(2000);
        for (u32 i = 0; i < 2000; ++i) {
            const f32 frame = static_cast<f32>(64 + i) * speed;
            ASSERT_NEAR(mixed[2 * i], std::sin(frame * 6.2831853f / 100), 5e-3f) << speed << " " << i;
        }
        StopChannel(channel);
    }
}

TEST_F(Playing, ALoopCountEndsTheLoop) {
    const u32 channel = Play(Open(1, 100, ModeLoopNormal));
    SetChannelLoopCount(channel, 2);
    Mix(299);
    UpdateSystem(m_system);
    EXPECT_TRUE(IsPlaying(channel));
    Mix(10);
    EXPECT_FALSE(IsPlaying(channel));
    const u32 endless = Play(Open(1, 100, ModeLoopNormal));
    Mix(5000);
    EXPECT_TRUE(IsPlaying(endless));
    SetChannelLoopCount(endless, 0);
    Mix(200);
    EXPECT_FALSE(IsPlaying(endless));
}

TEST_F(Playing, ASoundBackAndForthTurnsAtItsEnds) {
    const auto ramp = [](i32 frame, i32) { return static_cast<f32>(frame) / 100; };
    const u32 channel = Play(Open(ramp, 100, ModeLoopBidi));
    SetChannelPan(channel, -1);
    Mix(64);
    const std::vector<f32> mixed = Mix(400);
    for (u32 i = 0; i < 400; ++i) {
        const i32 frame = static_cast<i32>(64 + i) % 200;
        ASSERT_NEAR(mixed[2 * i], static_cast<f32>(frame < 100 ? frame : 200 - frame) / 100, 0.0101f) << i;
    }
}

TEST_F(Playing, ASoundBackAndForthMayStandStillWhereItTurns) {
    const u32 channel = Play(Open(0.5f, 100, ModeLoopBidi));
    Mix(100);
    SetChannelFrequency(channel, 0);
    EXPECT_GT(Mix(300).back(), 0.3f);
    SetChannelFrequency(channel, RATE);
    EXPECT_GT(Mix(300).back(), 0.3f);
}

TEST_F(Playing, A3DSoundComesFromWhereItIsAndFadesWithDistance) {
    const u32 channel = Play(Open(1, 1000, ModeLoopNormal | Mode3D | ModeLinearRolloff));
    SetChannel3DMinMaxDistance(channel, 1, 11);
    struct {
        Coord3f position;
        f32 left, right;
    } const cases[] = {
        {{0, 0, 1}, HALF_POWER, HALF_POWER},
        {{1, 0, 0}, 0, 1},
        {{-1, 0, 0}, 1, 0},
        {{-6, 0, 0}, 0.5f, 0},
        {{0, 0, 6}, HALF_POWER / 2, HALF_POWER / 2},
        {{20, 0, 0}, 0, 0},
        {{0, 0, 0}, HALF_POWER, HALF_POWER},
    };
    const auto expect = [&](const Coord3f& position, f32 left, f32 right) {
        SetChannel3DAttributes(channel, &position, nullptr);
        const std::vector<f32> levels = Levels();
        EXPECT_NEAR(levels[0], left, 1e-3f) << position.x << " " << position.z;
        EXPECT_NEAR(levels[1], right, 1e-3f) << position.x << " " << position.z;
    };
    for (const auto& each : cases)
        expect(each.position, each.left, each.right);

    // The listener turns to the right, and so what lay there lies ahead.
    const Coord3f forward{1, 0, 0}, position{0, 0, 5};
    PlaceListener(m_system, 0, nullptr, nullptr, &forward, nullptr);
    expect({1, 0, 0}, HALF_POWER, HALF_POWER);
    PlaceListener(m_system, 0, &position, nullptr, nullptr, nullptr);
    expect({0, 0, 6}, 1, 0);
    EXPECT_EQ(SetChannel3DAttributes(Play(Open(1, 10)), &position, nullptr), ResultNeeds3D);
}

// One of them in the mix would silence whatever remembers what it has heard.
TEST_F(Playing, WhatIsNoNumberChangesNothing) {
    const u32 channel = Play(Open(1, 1000, ModeLoopNormal | Mode3D));
    const Coord3f right{1, 0, 0};
    for (const f32 broken : {NAN, INFINITY}) {
        const Coord3f nowhere{0, broken, 0};
        SetChannel3DAttributes(channel, &right, nullptr);
        EXPECT_EQ(SetChannel3DAttributes(channel, &nowhere, nullptr), ResultBadParam);
        EXPECT_EQ(SetChannel3DAttributes(channel, nullptr, &nowhere), ResultBadParam);
        EXPECT_EQ(PlaceListener(m_system, 0, &nowhere, nullptr, nullptr, nullptr), ResultBadParam);
        EXPECT_EQ(PlaceListener(m_system, 0, nullptr, nullptr, &nowhere, nullptr), ResultBadParam);
    }
    for (const auto set : {SetChannelVolume, SetChannelFrequency, SetChannelPan})
        EXPECT_EQ(set(channel, NAN), ResultBadParam);
    const std::vector<f32> levels = Levels();
    EXPECT_NEAR(levels[0], 0, 1e-3f);
    EXPECT_NEAR(levels[1], 1, 1e-3f);
}

TEST_F(Playing, AHandleDiesWithItsSoundAndTellsHow) {
    Start(1, 1);
    SoundI* sound = Open(1, 1000);
    const u32 first = Play(sound);
    EXPECT_EQ(StopChannel(first), ResultOk);
    EXPECT_EQ(SetChannelVolume(first, 1), ResultBadHandle);
    const u32 second = Play(sound);  // on the same channel
    EXPECT_NE(second, first);
    bool isPlaying = true;
    EXPECT_EQ(IsChannelPlaying(first, &isPlaying), ResultChannelStolen);
    EXPECT_FALSE(isPlaying);
    EXPECT_TRUE(IsPlaying(second));

    u32 any = 0;
    EXPECT_EQ(GetChannel(m_system, 0, &any), ResultOk);
    EXPECT_EQ(SetChannelVolume(any, 0.5f), ResultOk);  // whatever plays there
    u32 third = second;
    EXPECT_EQ(StartSound(m_system, CHANNEL_REUSE, sound, false, &third), ResultOk);
    EXPECT_EQ(third, second);
    EXPECT_EQ(SetChannelVolume(second, 0.5f), ResultOk);
    sound->m_mode |= ModeSingleInstance;  // it stops itself first, and so the old handle dies
    EXPECT_EQ(StartSound(m_system, CHANNEL_REUSE, sound, false, &third), ResultOk);
    EXPECT_NE(third, second);
    EXPECT_TRUE(IsPlaying(third));
    EXPECT_EQ(SetChannelVolume(0xFFFFFFFF, 1), ResultBadHandle);
    EXPECT_EQ(SetChannelVolume(0, 1), ResultBadHandle);
}

TEST_F(Playing, ASoundThatIsFreedFallsSilent) {
    SoundI* sound = Open(1, 1000, ModeLoopNormal);
    const u32 channel = Play(sound);
    EXPECT_GT(Levels()[0], 0);
    EXPECT_EQ(FreeSound(sound), ResultOk);
    std::erase(m_sounds, sound);
    EXPECT_EQ(SetChannelVolume(channel, 1), ResultBadHandle);
    EXPECT_EQ(Levels(), (std::vector<f32>{0, 0}));
}

TEST_F(Playing, TheMostImportantSoundsAreHeardAndTheOthersKeepTime) {
    Start(8, 2);
    const auto play = [&](f32 volume, f32 level) {
        const u32 channel = Play(Open(level, 100000), true);
        SetChannelPan(channel, -1);
        SetChannelVolume(channel, volume);
        PauseChannel(channel, false);
        return channel;
    };
    const u32 loud = play(0.9f, 0.1f), low = play(0.5f, 0.01f), quiet = play(0.2f, 0.001f);
    EXPECT_NEAR(Levels()[0], 0.095f, 1e-5f);
    StopChannel(loud);
    EXPECT_NEAR(Levels()[0], 0.0052f, 1e-5f);  // the quiet one gets the voice
    const u32 louder = play(0.8f, 0.1f);
    EXPECT_NEAR(Levels()[0], 0.085f, 1e-5f);  // and loses it again
    for (const u32 channel : {low, quiet, louder})
        EXPECT_TRUE(IsPlaying(channel));
    EXPECT_EQ(SetChannelVolume(quiet, 1), ResultOk);  // its handle has lived through all of it
    EXPECT_NEAR(Levels()[0], 0.081f, 1e-5f);
}

TEST_F(Playing, MemoryMayBePlayedWhereItLies) {
    std::vector<f32> data(100, 0.5f);
    const u32 channel = Play(OpenData(data, ModeMemoryPoint | ModeLoopNormal));
    SetChannelPan(channel, -1);
    EXPECT_FLOAT_EQ(Levels()[0], 0.5f);
    std::ranges::fill(data, 0.25f);
    EXPECT_FLOAT_EQ(Levels()[0], 0.25f);
}

TEST_F(Playing, ALockedPartOfASoundGoesRoundItsEnd) {
    SoundI* sound = Open(0, 100, ModeLoopNormal);
    void* p1 = nullptr;
    void* p2 = nullptr;
    u32 len1 = 0, len2 = 0;
    ASSERT_EQ(LockSoundData(sound, 360, 80, &p1, &p2, &len1, &len2), ResultOk);
    EXPECT_EQ(len1, 40u);
    EXPECT_EQ(len2, 40u);
    std::fill_n(static_cast<f32*>(p1), 10, 1.0f);
    std::fill_n(static_cast<f32*>(p2), 10, 1.0f);
    EXPECT_EQ(UnlockSoundData(sound, p1, p2, len1, len2), ResultOk);
    EXPECT_EQ(LockSoundData(sound, 400, 4, &p1, &p2, &len1, &len2), ResultBadParam);
    EXPECT_EQ(LockSoundData(sound, 0, 404, &p1, &p2, &len1, &len2), ResultBadParam);
    const u32 channel = Play(sound);
    SetChannelPan(channel, -1);
    Mix(100);
    const std::vector<f32> mixed = Mix(100);
    for (u32 i = 0; i < 100; ++i)
        EXPECT_EQ(mixed[2 * i], i < 10 || i >= 90 ? 1 : 0) << i;
}

}  // namespace
