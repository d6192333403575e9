#include "SoundStage.h"

static bool IsHeard() {
    return CSoundStage::Play(20).left > 0.001f;
}
static f32 GetLoudness() {
    CSoundStage::Play(100);  // volumes change gradually
    return CSoundStage::Play(300).left;
}

TEST(Sound, PlaysAtTheVolumesOfSoundTypeAndAll) {
    CSoundStage stage;
    const HSound tone = SndPlay(stage.Write("Tone", MakeLoop()), SND_FLAG_LOOPING | 1);
    ASSERT_TRUE(stage.WaitFor(IsHeard));
    SndSetTypeVolume(1, 1);
    const f32 full = GetLoudness();
    EXPECT_GT(full, 0.15f);  // half of the file's, for two speakers
    const auto expect = [&](f32 volume) { EXPECT_NEAR(GetLoudness() / full, volume, 0.01f * volume + 0.0001f); };
    SndSetVolume(tone, 0.5f);
    expect(0.5f);
    SndSetTypeVolume(2, 0);
    expect(0.5f);
    SndSetTypeVolume(1, 0.8f);
    expect(0.4f);
    SndSetMasterScale(0.25f);
    expect(0.1f);
    SndFadeTypeScale(1, 0.5f, 1000);  // together with the master scale
    stage.Play(250);
    EXPECT_NEAR(GetLoudness() / full, 0.075f, 0.003f);
    stage.Play(1000);
    expect(0.05f);
    SndSetAppActive(false);
    expect(0);
    SndSetGlobalFocus(true);
    SndSetAppActive(false);
    expect(0.05f);
    SndSetAppActive(true);
    HandleClose(tone);
    expect(0);
    SndSetMasterScale(1);
}

TEST(Sound, FallsOffWithDistanceAndComesFromItsSide) {
    CSoundStage stage;
    SndLoadCategories(stage.Write("Dry", ToProfile(u"[default]\nMaxSounds = 9\nEffects = -10000\n")));  // no echo
    constexpr f32 RANGE = 1000;
    const char16_t* path = stage.Write("Tone", MakeLoop());
    const HSound tone = SndPlayAt(path, SND_FLAG_LOOPING | SND_FLAG_MOVING | 1, {0, RANGE * 0.3f, 0}, RANGE);
    SndSetListener({0, 0, 0}, {0, 1, 0});
    ASSERT_TRUE(stage.WaitFor([&] { return SndSetListener({0, 0, 0}, {0, 1, 0}), IsHeard(); }));
    const f32 near = GetLoudness();
    SndSetPosition(tone, {0, RANGE * 0.9f, 0});
    EXPECT_NEAR(GetLoudness() / near, 0.25f, 0.01f);  // 0.3 / (0.3 + 1.5 * 0.6)

    SndSetPosition(tone, {300, 0, 0});
    stage.Play(100);
    const CSoundStage::Loudness right = stage.Play(100);
    EXPECT_GT(right.right, 2 * right.left);
    SndSetListener({0, 0, 0}, {0, -1, 0});  // turned round
    stage.Play(200);
    const CSoundStage::Loudness left = stage.Play(100);
    EXPECT_GT(left.left, 2 * left.right);

    // Beyond forty times its range it has no voice, but it goes on.
    SndSetPosition(tone, {0, RANGE * 41, 0});
    SndSetListener({0, 0, 0}, {0, -1, 0});
    EXPECT_LT(GetLoudness() / near, 0.001f);  // an echo
    EXPECT_EQ(SndGetStat(SND_STAT_VOICES), 0u);
    EXPECT_TRUE(SndIsPlaying(tone));
    SndSetPosition(tone, {0, RANGE * 0.3f, 0});
    SndSetListener({0, 0, 0}, {0, 1, 0});
    EXPECT_NEAR(GetLoudness() / near, 1, 0.01f);
    HandleClose(tone);
}

TEST(Sound, FadesOutWhenItIsStopped) {
    CSoundStage stage;
    const HSound tone = SndPlay(stage.Write("Tone", MakeLoop()), SND_FLAG_LOOPING | 1);
    ASSERT_TRUE(stage.WaitFor(IsHeard));
    const f32 full = GetLoudness();
    SndStop(tone, 100'000);
    EXPECT_FALSE(SndIsPlaying(tone));
    stage.Advance(50'000);
    EXPECT_TRUE(stage.WaitFor([&] { return std::abs(stage.Play(20).left / full - 0.5f) < 0.01f; }));
    stage.Advance(50'000);
    EXPECT_TRUE(stage.WaitFor([&] { return !stage.Play(20).left; }));
    HandleClose(tone);
}
