#include <unistd.h>

#include <filesystem>

#include "Mixer/SystemStage.h"
#include "Platform/PlatTime.h"

using namespace Smix;

namespace {

constexpr i32 FRAMES = 40 * 1024;

f32 GetLevel(i32 frame) {
    return std::sin(static_cast<f32>(frame) * 0.01f) * 0.5f;
}

// Streams a file that the library itself has written.
class Streaming : public SystemStage {
protected:
    void SetUp() override {
        m_name = testing::TempDir() + "StreamingXXXXXX.wav";
        close(mkstemps(m_name.data(), 4));
        SystemI* writer = nullptr;
        ASSERT_EQ(CreateSystem(&writer), ResultOk);
        ASSERT_EQ(SelectOutput(writer, OutputTypeWavWriterNrt), ResultOk);
        ASSERT_EQ(InitSystem(writer, 4, 0, m_name.data()), ResultOk);
        std::vector<i16> data;
        for (i32 i = 0; i < FRAMES; ++i)
            data.insert(data.end(), 2, static_cast<i16>(GetLevel(i) * 32767));
        CreateSoundExInfo info;
        info.length = static_cast<u32>(data.size() * sizeof(i16));
        info.channels = 2;
        info.frequency = 48000;
        info.format = FormatPcm16;
        SoundI* sound = nullptr;
        ASSERT_EQ(OpenSound(writer, data.data(), ModeOpenMemory | ModeOpenRaw | ModeSoftware, &info, &sound), ResultOk);
        u32 channel = 0;
        ASSERT_EQ(StartSound(writer, CHANNEL_FREE, sound, false, &channel), ResultOk);
        for (i32 i = 0; i < FRAMES / 1024; ++i)
            ASSERT_EQ(UpdateSystem(writer), ResultOk);
        FreeSound(sound);
        ReleaseSystem(writer);
        Start(8, 4, InitStreamFromUpdate);
    }
    void TearDown() override {
        SystemStage::TearDown();
        std::filesystem::remove(m_name);
    }

    SoundI* OpenStream(u32 mode = 0) {
        SoundI* sound = nullptr;
        EXPECT_EQ(OpenSound(m_system, m_name.c_str(), ModeStream | mode, nullptr, &sound), ResultOk);
        m_sounds.push_back(sound);
        return sound;
    }
    // Plays on, frame by frame as in the file, and compares.
    void Expect(i32 from, i32 to) {
        for (i32 frame = from; frame < to; frame += 256) {
            UpdateSystem(m_system);
            const std::vector<f32> mixed = Mix(256);
            for (i32 i = 0; i < 256; ++i) {
                ASSERT_NEAR(mixed[static_cast<u32>(2 * i)], GetLevel(frame + i), 2e-3f) << frame + i;
            }
        }
    }
    u32 PlayAsIs(SoundI* sound) {
        const u32 channel = Play(sound);
        SetChannelFrequency(channel, RATE);
        return channel;
    }
    std::string m_name;
};

TEST_F(Streaming, PlaysAFileThroughAndEnds) {
    SoundI* sound = OpenStream();
    u32 length = 0;
    EXPECT_EQ(sound->getLength(&length, UnitPcm), ResultOk);
    EXPECT_EQ(length, static_cast<u32>(FRAMES));
    const u32 channel = PlayAsIs(sound);
    Mix(256);
    Expect(256, FRAMES);
    EXPECT_TRUE(IsPlaying(channel));
    for (i32 i = 0; i < 4; ++i)
        Levels();
    EXPECT_FALSE(IsPlaying(channel));
    const u32 again = PlayAsIs(sound);
    Mix(256);
    Expect(256, 5 * 1024);
    EXPECT_EQ(StopChannel(again), ResultOk);
}

TEST_F(Streaming, LoopsAndTellsWhereItIs) {
    const u32 channel = PlayAsIs(OpenStream(ModeLoopNormal));
    SetChannelLoopCount(channel, 1);
    Mix(256);
    Expect(256, FRAMES);
    Expect(0, 10 * 1024);
    UpdateSystem(m_system);
    u32 position = 0;
    EXPECT_EQ(GetChannelPosition(channel, &position, UnitPcm), ResultOk);
    EXPECT_EQ(position, 10u * 1024);
    Expect(10 * 1024, FRAMES);
    for (i32 i = 0; i < 4; ++i)
        Levels();
    EXPECT_FALSE(IsPlaying(channel));
}

TEST_F(Streaming, GoesOnWhereItIsSetAndWithoutAVoice) {
    const u32 handle = PlayAsIs(OpenStream());
    ChannelI* channel = nullptr;
    ASSERT_EQ(m_system->findChannel(handle, &channel), ResultOk);
    Mix(256);
    EXPECT_EQ(channel->setPosition(20000, UnitPcm), ResultOk);
    Expect(20000, 20000 + 5 * 256);
    EXPECT_EQ(channel->setPosition(FRAMES, UnitPcm), ResultBadParam);

    // Four louder sounds take all voices.
    std::vector<u32> others;
    SetChannelVolume(handle, 0.1f);
    for (i32 i = 0; i < 4; ++i)
        others.push_back(Play(Open(0, 100, ModeLoopNormal)));
    UpdateSystem(m_system);
    EXPECT_TRUE(channel->isVirtual());
    EXPECT_TRUE(IsPlaying(handle));
    StopChannel(others[0]);
    UpdateSystem(m_system);
    EXPECT_FALSE(channel->isVirtual());
    EXPECT_TRUE(IsPlaying(handle));
}

// The library's own thread reads ahead here.
TEST_F(Streaming, AThreadReadsAhead) {
    Start(8, 4);
    const u32 channel = PlayAsIs(OpenStream());
    for (const u32 start = PlatTimeMs(); IsPlaying(channel) && PlatTimeMs() - start < 20'000;) {
        Mix(512);
        PlatSleep(2);
    }
    EXPECT_FALSE(IsPlaying(channel));
}

TEST_F(Streaming, ACallerMayMakeTheSoundItself) {
    static i32 s_frame;
    s_frame = 0;
    CreateSoundExInfo info;
    info.length = 30000 * sizeof(f32);
    info.channels = 1;
    info.frequency = RATE;
    info.format = FormatFloat;
    info.pcmRead = [](SoundI*, void* data, u32 bytes) -> i32 {
        for (f32& value : std::span(static_cast<f32*>(data), bytes / sizeof(f32)))
            value = GetLevel(s_frame++);
        return ResultOk;
    };
    SoundI* sound = nullptr;
    ASSERT_EQ(OpenSound(m_system, nullptr, ModeOpenUser | ModeStream, &info, &sound), ResultOk);
    m_sounds.push_back(sound);
    const u32 channel = Play(sound);
    SetChannelPan(channel, -1);
    Mix(256);
    Expect(256, 29 * 1024);
}

TEST_F(Streaming, ADamagedRateTakesNoMoreMemoryThanAnother) {
    CreateSoundExInfo info;
    info.length = 30000;
    info.channels = 1;
    info.frequency = 2'000'000'000;
    info.format = FormatPcm16;
    const u64 before = MemPool::currentBytes();
    SoundI* sound = nullptr;
    ASSERT_EQ(OpenSound(m_system, nullptr, ModeOpenUser | ModeStream, &info, &sound), ResultOk);
    EXPECT_LT(MemPool::currentBytes() - before, 4'000'000u);
    FreeSound(sound);
}

TEST_F(Streaming, ASoundMayOpenLater) {
    static std::atomic<i32> s_result;
    s_result = -1;
    CreateSoundExInfo info;
    info.nonBlocking = [](SoundI*, i32 result) { s_result = result; };
    std::string name = m_name;
    SoundI* sounds[3] = {};
    ASSERT_EQ(OpenSound(m_system, name.c_str(), ModeNonBlocking, &info, &sounds[0]), ResultOk);
    ASSERT_EQ(OpenSound(m_system, name.c_str(), ModeNonBlocking | ModeStream, nullptr, &sounds[1]), ResultOk);
    ASSERT_EQ(OpenSound(m_system, "nothing.wav", ModeNonBlocking, nullptr, &sounds[2]), ResultOk);
    name.assign(name.size(), ' ');  // the library has a copy
    for (SoundI* sound : sounds) {
        while (sound->m_openState != OpenReady && sound->m_openState != OpenFailed)
            PlatSleep(1);
        m_sounds.push_back(sound);
    }
    EXPECT_EQ(s_result, ResultOk);
    i32 state = 0;
    EXPECT_EQ(sounds[2]->getOpenState(&state, nullptr), ResultFileNotFound);
    EXPECT_EQ(state, OpenFailed);
    u32 channel = 0;
    EXPECT_EQ(StartSound(m_system, CHANNEL_FREE, sounds[2], false, &channel), ResultNotReady);
    for (SoundI* sound : {sounds[0], sounds[1]}) {
        channel = PlayAsIs(sound);
        Mix(256);
        Expect(256, 4096);
        StopChannel(channel);
    }
    SoundI* unwanted = nullptr;  // it is given up before it has opened
    ASSERT_EQ(OpenSound(m_system, m_name.c_str(), ModeNonBlocking | ModeStream, nullptr, &unwanted), ResultOk);
    EXPECT_EQ(FreeSound(unwanted), ResultOk);
    UpdateSystem(m_system);
}

}  // namespace
