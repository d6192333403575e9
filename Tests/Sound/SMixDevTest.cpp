#include "Sound/SndDeviceInternal.h"
#include "SoundStage.h"

// The engine on the mixing library, whose own thread fills the output.

namespace {

// Listens at the pace of the mixer until something is heard as `isDone` wants it.
CSoundStage::Loudness ListenFor(const std::function<bool(const CSoundStage::Loudness&)>& isDone) {
    constexpr u32 MS = 50, PATIENCE_MS = 20'000;
    CSoundStage::Loudness heard{};
    for (u32 ms = 0; ms < PATIENCE_MS && !isDone(heard = CSoundStage::Play(MS)); ms += MS)
        PlatSleep(MS);
    return heard;
}

struct SMixDev : testing::Test {
    SMixDev() { SndSetWindow(reinterpret_cast<PlatWindow*>(this)); }  // only asked whether there is one
    ~SMixDev() override { SndSetWindow(nullptr); }
};

}  // namespace

TEST_F(SMixDev, PlaysForTheEngine) {
    CSoundStage stage(SND_DEVICE_SMIX);
    ASSERT_FALSE(SndIsOff());
    const HSound tone = SndPlay(stage.Write("Tone", MakeLoop()), SND_FLAG_LOOPING);
    EXPECT_GT(ListenFor([](const auto& heard) { return heard.left > 0.15f; }).left, 0.15f);
    EXPECT_TRUE(SndIsPlaying(tone));
    SndStop(tone, 0);
    EXPECT_LT(ListenFor([](const auto& heard) { return heard.left < 0.01f; }).left, 0.01f);
    // The same file once.
    const HSound once = SndPlay(stage.Write("Tone", MakeLoop()), 0);
    EXPECT_TRUE(stage.WaitFor([&] {
        CSoundStage::Play(50);
        return !SndIsPlaying(once);
    }));
}

TEST_F(SMixDev, PlacesSoundsAroundTheListener) {
    CSoundStage stage(SND_DEVICE_SMIX);
    SndSetListener({0, 0, 0}, {0, 1, 0});
    const HSound tone = SndPlayAt(stage.Write("Tone", MakeLoop()), SND_FLAG_LOOPING | SND_FLAG_MOVING, {200, 0, 0}, 0);
    const auto isRight = [](const auto& heard) { return heard.right > 0.05f && heard.right > 3 * heard.left; };
    EXPECT_TRUE(isRight(ListenFor(isRight)));
    SndSetPosition(tone, {-200, 0, 0});
    const auto isLeft = [](const auto& heard) { return heard.left > 0.05f && heard.left > 3 * heard.right; };
    EXPECT_TRUE(isLeft(ListenFor(isLeft)));
}

TEST_F(SMixDev, StandsInForOutputsThatAreNotThere) {
    for (const u32 output : {0u, SND_VALUE_WINMM, SND_VALUE_ASIO}) {
        SndSetValue(output, 1);
        const CSoundStage stage(output ? SND_DEVICE_SMIX : SND_DEVICE_DSOUND);
        EXPECT_EQ(SndGetDevice(), SndGetSmixDevice()) << output;
    }
}

TEST(SMixDevAlone, NeedsAWindow) {
    EXPECT_FALSE(SndGetSmixDevice()->Init());
}
