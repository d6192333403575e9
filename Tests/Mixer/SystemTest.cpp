#include "Mixer/SystemStage.h"

using namespace Smix;

namespace {

TEST(System, FifteenMayLiveAndTheirNumbersAreUsedAgain) {
    SystemI* systems[15] = {};
    for (SystemI*& system : systems)
        ASSERT_EQ(CreateSystem(&system), ResultOk);
    SystemI* other = nullptr;
    EXPECT_EQ(CreateSystem(&other), ResultNoMemory);
    EXPECT_EQ(other, nullptr);
    EXPECT_EQ(systems[2]->m_index, 3u);
    EXPECT_EQ(ReleaseSystem(systems[2]), ResultOk);
    EXPECT_EQ(ReleaseSystem(systems[2]), ResultBadHandle);
    EXPECT_EQ(CreateSystem(&systems[2]), ResultOk);
    EXPECT_EQ(systems[2]->m_index, 3u);
    for (SystemI* system : systems)
        EXPECT_EQ(ReleaseSystem(system), ResultOk);
    EXPECT_EQ(UpdateSystem(nullptr), ResultBadHandle);
}

TEST(System, ChecksItsSettingsAndKeepsThemWhileItRuns) {
    SystemI* system = nullptr;
    ASSERT_EQ(CreateSystem(&system), ResultOk);
    EXPECT_EQ(SetMixBufferSize(system, 1024, 1), ResultBadParam);
    EXPECT_EQ(SetMixBufferSize(system, 0, 4), ResultBadParam);
    EXPECT_EQ(SetSoftwareChannelLimit(system, -1), ResultBadParam);
    EXPECT_EQ(SelectOutput(system, 77), ResultPluginMissing);
    EXPECT_EQ(UpdateSystem(system), ResultUninitialised);
    EXPECT_EQ(SelectOutput(system, OutputTypeNoSoundNrt), ResultOk);
    EXPECT_EQ(InitSystem(system, 4096, 0, nullptr), ResultBadParam);
    for (i32 round = 0; round < 2; ++round) {  // it may start again
        ASSERT_EQ(InitSystem(system, 0, 0, nullptr), ResultOk);
        EXPECT_EQ(SetSpeakerLayout(system, SpeakerQuad), ResultAlreadyInitialised);
        EXPECT_EQ(UpdateSystem(system), ResultOk);
        EXPECT_EQ(system->m_graph.getClock(), 1024u);
    }
    EXPECT_EQ(ReleaseSystem(system), ResultOk);
}

TEST(System, SoundsOutliveIt) {
    SystemI* system = nullptr;
    ASSERT_EQ(CreateSystem(&system), ResultOk);
    ASSERT_EQ(SelectOutput(system, OutputTypeNoSoundNrt), ResultOk);
    ASSERT_EQ(InitSystem(system, 4, 0, nullptr), ResultOk);
    const i16 data[500] = {};
    CreateSoundExInfo info;
    info.length = sizeof(data);
    info.channels = 1;
    info.frequency = 44100;
    info.format = FormatPcm16;
    SoundI* sounds[2] = {};
    u32 channels[2] = {};
    for (const u32 i : {0, 1}) {
        const u32 mode = ModeOpenRaw | ModeOpenMemory | ModeLoopNormal | (i ? ModeStream : ModeSample);
        ASSERT_EQ(OpenSound(system, data, mode, &info, &sounds[i]), ResultOk);
        ASSERT_EQ(StartSound(system, CHANNEL_FREE, sounds[i], false, &channels[i]), ResultOk);
    }
    EXPECT_EQ(UpdateSystem(system), ResultOk);
    EXPECT_EQ(ReleaseSystem(system), ResultOk);
    EXPECT_EQ(StopChannel(channels[0]), ResultBadHandle);
    for (SoundI* sound : sounds)
        EXPECT_EQ(FreeSound(sound), ResultOk);
}

TEST(System, AnglesGoClockwiseFromStraightAhead) {
    EXPECT_EQ(getSpeakerAngle(0, 0), 0);
    EXPECT_EQ(getSpeakerAngle(0, 1), 0);
    EXPECT_EQ(getSpeakerAngle(1, 1), 45);
    EXPECT_EQ(getSpeakerAngle(1, 0), 90);
    EXPECT_EQ(getSpeakerAngle(0, -1), 180);
    EXPECT_EQ(getSpeakerAngle(-1, 0), 270);
    for (i32 degrees = 0; degrees < 360; ++degrees) {
        const f32 angle = static_cast<f32>(degrees) * 0.017453293f;
        const i32 off = std::abs(getSpeakerAngle(std::sin(angle), std::cos(angle)) - degrees);
        EXPECT_LE(std::min(off, 360 - off), 5) << degrees;
    }
}

}  // namespace
