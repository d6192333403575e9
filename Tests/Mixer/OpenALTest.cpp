#include <gtest/gtest.h>

#include <cmath>
#include <fstream>
#include <map>

#include "Base/OwnFolder.h"
#include "Mixer/System/SystemInternal.h"
#include "Platform/PlatAudio.h"
#include "Platform/PlatTime.h"

using namespace Smix;

// The whole library on OpenAL, which plays into the test.

namespace {

struct Loudness {
    f32 left = 0, right = 0;
};

class MixerOpenAL : public testing::Test {
protected:
    void SetUp() override {
        PlatAudioSetLoopback(RATE);
        Start();
    }
    void TearDown() override {
        for (SoundI* sound : m_sounds)
            FreeSound(sound);
        ReleaseSystem(m_system);
        PlatAudioSetLoopback(0);
        PlatAudioSetEax({});
    }
    void Start(i32 speakerMode = SpeakerStereo, u32 flags = 0) {
        if (m_system) ReleaseSystem(m_system);
        ASSERT_EQ(CreateSystem(&m_system), ResultOk);
        ASSERT_EQ(SelectOutput(m_system, OutputTypeOpenAL), ResultOk);
        SetMixBufferSize(m_system, BLOCK, 4);
        SetSpeakerLayout(m_system, speakerMode);
        ASSERT_EQ(InitSystem(m_system, 16, flags, nullptr), ResultOk);
    }

    // A tone of about 440 Hz for the channels that `mask` names.
    SoundI* Open(u32 mode, u32 frames = RATE, i32 channels = 1, u32 mask = 0xFF) {
        std::vector<i16> data;
        for (u32 i = 0; i < frames; ++i)
            for (i32 channel = 0; channel < channels; ++channel)
                data.push_back(mask >> channel & 1 ? static_cast<i16>(16384 * (i / 50 % 2 ? 1 : -1)) : i16{0});
        CreateSoundExInfo info;
        info.length = static_cast<u32>(data.size() * sizeof(i16));
        info.channels = channels;
        info.frequency = RATE;
        info.format = FormatPcm16;
        SoundI* sound = nullptr;
        EXPECT_EQ(OpenSound(m_system, data.data(), mode | ModeOpenMemory | ModeOpenRaw, &info, &sound), ResultOk);
        m_sounds.push_back(sound);
        return sound;
    }
    u32 Play(SoundI* sound) {
        u32 channel = 0;
        EXPECT_EQ(StartSound(m_system, CHANNEL_FREE, sound, false, &channel), ResultOk);
        return channel;
    }
    Loudness Listen(u32 frames = 1024) {  // the average of both sides
        UpdateSystem(m_system);
        PlatSleep(10);
        std::vector<f32> heard(2 * frames);
        PlatAudioRender(heard);
        Loudness sum;
        for (u32 i = 0; i < frames; ++i) {
            sum.left += std::abs(heard[2 * i]) / static_cast<f32>(frames);
            sum.right += std::abs(heard[2 * i + 1]) / static_cast<f32>(frames);
        }
        return sum;
    }
    // Until it sounds as `isWanted` says, with some patience for the threads.
    template <class F>
    Loudness ListenFor(F isWanted) {
        Loudness heard;
        for (const u32 start = PlatTimeMs(); PlatTimeMs() - start < 10'000 && !isWanted(heard);)
            heard = Listen();
        return heard;
    }

    static constexpr u32 RATE = 44100, BLOCK = 512;
    SystemI* m_system = nullptr;
    std::vector<SoundI*> m_sounds;
};

constexpr auto IS_LOUD = [](const Loudness& heard) { return heard.left > 0.2f && heard.right > 0.2f; };
constexpr auto IS_LEFT = [](const Loudness& heard) { return heard.left > 0.2f && heard.left > 3 * heard.right; };
constexpr auto IS_RIGHT = [](const Loudness& heard) { return heard.right > 0.2f && heard.right > 3 * heard.left; };

}  // namespace

TEST_F(MixerOpenAL, PlaysTheMixAndVoicesOfItsOwn) {
    i32 count = 0;
    EXPECT_EQ(CountHardwareChannels(m_system, &count, nullptr, nullptr), ResultOk);
    EXPECT_EQ(count, 6);
    for (const u32 mode : {ModeSoftware, ModeHardware}) {
        const u32 channel = Play(Open(mode | ModeLoopNormal));
        EXPECT_TRUE(IS_LOUD(ListenFor(IS_LOUD)));
        SetChannelPan(channel, -1);
        EXPECT_TRUE(IS_LEFT(ListenFor(IS_LEFT)));
        PauseChannel(channel, true);
        const auto isSilent = [](const Loudness& heard) { return heard.left + heard.right < 0.001f; };
        ListenFor([&](const Loudness&) { return isSilent(Listen()); });
        EXPECT_TRUE(isSilent(Listen()));
        PauseChannel(channel, false);
        EXPECT_TRUE(IS_LEFT(ListenFor(IS_LEFT)));
        StopChannel(channel);
    }
}

TEST_F(MixerOpenAL, AMixForOneSpeakerGoesWithTheListener) {
    Start(SpeakerMono);
    const Coord3f far{5000, 0, 0};
    PlaceListener(m_system, 0, &far, nullptr, nullptr, nullptr);
    Play(Open(ModeSoftware | ModeLoopNormal));
    EXPECT_TRUE(IS_LOUD(ListenFor(IS_LOUD)));
}

// The last block in the queue ends while the next one is mixed.
TEST_F(MixerOpenAL, PlaysNoBlockAgainWhenTheMixComesLate) {
    Start(SpeakerStereo, InitMixFromUpdate);  // whose mixer waits: the test does its work
    Output& output = *m_system->getOutput();
    const auto play = [](u32 blocks) {
        std::vector<f32> heard(2 * BLOCK * blocks);
        PlatAudioRender(heard);
        return heard[heard.size() - BLOCK];
    };
    play(5);  // the silence of the start
    for (const i16 level : {i16{8192}, i16{16384}}) {
        u32 position = 0;
        RingArea area;
        EXPECT_EQ(output.getPosition(&position), ResultOk);
        EXPECT_EQ(output.lock(0, 2 * BLOCK * sizeof(i16), &area), ResultOk);
        play(2);
        std::fill_n(reinterpret_cast<i16*>(area.first.data()), 2 * BLOCK, level);
        EXPECT_EQ(output.unlock(area), ResultOk);
    }
    EXPECT_NEAR(play(1), 0.5f, 0.01f);
}

TEST_F(MixerOpenAL, GivesTheChannelsOfASoundTheirPlaces) {
    Play(Open(ModeHardware | ModeLoopNormal, RATE, 2, 2));
    EXPECT_TRUE(IS_RIGHT(ListenFor(IS_RIGHT)));
}

TEST_F(MixerOpenAL, PlaysAShortSoundToItsEnd) {
    SoundI* sound = Open(ModeHardware, 700);
    const u32 channel = Play(sound);
    f32 sum = 0;
    bool isPlaying = true;
    for (const u32 start = PlatTimeMs(); isPlaying && PlatTimeMs() - start < 10'000;
         IsChannelPlaying(channel, &isPlaying))
        sum += Listen(256).left * 256;
    EXPECT_FALSE(isPlaying);
    EXPECT_NEAR(sum, 700 * 0.298f, 10);  // what OpenAL gives each side of a sound in the middle
}

TEST_F(MixerOpenAL, PlacesSoundsAroundTheListener) {
    const u32 channel = Play(Open(ModeHardware | Mode3D | ModeLoopNormal));
    const Coord3f ahead{1, 0, 0}, up{0, 1, 0}, at{10, 0, 10}, far{10, 0, 20};
    PlaceListener(m_system, 0, &at, nullptr, &ahead, &up);
    SetChannel3DMinMaxDistance(channel, 5, 1000);
    const Coord3f left{10, 0, 12};
    SetChannel3DAttributes(channel, &left, nullptr);
    const f32 near = ListenFor(IS_LEFT).left;
    EXPECT_GT(near, 0.2f);
    SetChannel3DAttributes(channel, &far, nullptr);
    const auto isHalf = [&](const Loudness& heard) { return std::abs(heard.left - near / 2) < 0.02f; };
    EXPECT_TRUE(isHalf(ListenFor(isHalf)));
}

// ---- EAX ----

namespace {

std::map<std::pair<ALuint, u32>, std::vector<u8>> s_values;  // by source and property
ALenum SetEax(const PlatGuid*, ALuint property, ALuint source, void* value, ALuint bytes) {
    s_values[{source, property}].assign(static_cast<u8*>(value), static_cast<u8*>(value) + bytes);
    return AL_NO_ERROR;
}
ALenum GetEax(const PlatGuid*, ALuint property, ALuint source, void* value, ALuint bytes) {
    std::vector<u8>& stored = s_values[{source, property}];
    stored.resize(bytes);
    std::copy(stored.begin(), stored.end(), static_cast<u8*>(value));
    return AL_NO_ERROR;
}
template <class T>
T Read(ALuint source, u32 property, u32 offset) {
    T value{};
    const std::vector<u8>& stored = s_values[{source, property}];
    if (stored.size() >= offset + sizeof value) std::memcpy(&value, stored.data() + offset, sizeof value);
    return value;
}

}  // namespace

TEST_F(MixerOpenAL, SendsReverbToACardThatHasIt) {
    s_values.clear();
    PlatAudioSetEax({5, SetEax, GetEax});
    Start();
    i32 count = 0;
    CountHardwareChannels(m_system, &count, nullptr, nullptr);
    EXPECT_EQ(count, 126);
    ReverbProperties room;
    room.room = -1234;
    ASSERT_EQ(m_system->setReverbProperties(room), ResultOk);
    EXPECT_EQ(Read<i32>(0, PLAT_EAX_ALL, 0), 0);  // no environment
    EXPECT_EQ(Read<i32>(0, PLAT_EAX_ALL, 12), -1234);
    EXPECT_EQ(Read<PlatGuid>(0, PLAT_EAX_SLOT_ALL, 0), PLAT_EAX_REVERB);
    s_values[{0, PLAT_EAX_SLOT_LOCK}] = {1, 0, 0, 0};  // by another program, for another effect
    room.instance = 1;
    EXPECT_EQ(m_system->setReverbProperties(room), ResultReverbInstance);

    const u32 handle = Play(Open(ModeHardware | Mode3D | ModeLoopNormal));
    ChannelI* channel = nullptr;
    ASSERT_EQ(m_system->findChannel(handle, &channel), ResultOk);
    const auto source = std::ranges::find_if(s_values, [](const auto& value) {
                            return value.first.first && value.first.second == PLAT_EAX_SOURCE_SLOTS;
                        })->first.first;
    ChannelReverb reverb;
    reverb.room = -500;
    reverb.flags = 0x8 | ReverbInstance2;
    EXPECT_EQ(channel->setReverbProperties(reverb), ResultOk);
    EXPECT_EQ(Read<PlatGuid>(source, PLAT_EAX_SOURCE_SLOTS, 0), PLAT_EAX_5_SLOTS[0]);
    EXPECT_EQ(Read<PlatGuid>(source, PLAT_EAX_SOURCE_SLOTS, 16), PLAT_EAX_5_SLOTS[2]);
    EXPECT_EQ(Read<i32>(source, PLAT_EAX_ALL, 8), -500);
    channel->set3DOcclusion(0.9f, 0);
    EXPECT_EQ(Read<i32>(source, PLAT_EAX_ALL, 0), -500);  // a quarter of 20 dB
    EXPECT_NEAR(Read<i32>(source, PLAT_EAX_ALL, 4), -2000, 1);
    reverb.flags |= ReverbInstance1;
    EXPECT_EQ(channel->setReverbProperties(reverb), ResultUnimplemented);
}

TEST(MixerOpenALAlone, KeepsTimeWhenItsDeviceIsGone) {
    if (RunsInOwnFolder()) return;  // the library reads its settings once
    const std::string settings = std::getenv("HOME") + std::string("/alsoft.conf");
    std::ofstream(settings) << "[wave]\nfile=/dev/full\n";  // which is lost with the first block
    setenv("ALSOFT_CONF", settings.c_str(), true);
    setenv("ALSOFT_DRIVERS", "wave", true);
    SystemI* system = nullptr;
    ASSERT_EQ(CreateSystem(&system), ResultOk);
    ASSERT_EQ(SelectOutput(system, OutputTypeOpenAL), ResultOk);
    ASSERT_EQ(InitSystem(system, 16, 0, nullptr), ResultOk);
    while (!PlatAudioIsGone())
        PlatSleep(1);
    const u64 before = system->m_graph.getClock();
    const u32 start = PlatTimeMs();
    PlatSleep(1000);
    const u64 frames = system->m_graph.getClock() - before, passed = PlatTimeMs() - start;
    EXPECT_GT(frames, 4410u);
    EXPECT_LT(frames, (passed + 500) * 441 / 10);
    ReleaseSystem(system);
}
