#include <atomic>
#include <thread>

#include "Mixer/SystemStage.h"

using namespace Smix;

// What a channel can do beyond the door.

namespace {

class Channel : public SystemStage {
protected:
    ChannelI& PlayOn(SoundI* sound) {
        ChannelI* channel = nullptr;
        EXPECT_EQ(m_system->findChannel(Play(sound), &channel), ResultOk);
        return *channel;
    }
    SoundI* OpenRamp(i32 from, i32 frames) {
        return Open([=](i32 frame, i32) { return static_cast<f32>(from + frame) / 1024; }, frames);
    }
};

TEST_F(Channel, PlaysSoundsInAnOrder) {
    CreateSoundExInfo info;
    info.channels = 1;
    info.frequency = RATE;
    info.format = FormatFloat;
    info.subSoundCount = 3;
    SoundI* whole = nullptr;
    ASSERT_EQ(OpenSound(m_system, nullptr, ModeOpenUser | ModeSoftware, &info, &whole), ResultOk);
    u32 handle = 0;
    EXPECT_EQ(StartSound(m_system, CHANNEL_FREE, whole, false, &handle), ResultUnsupported);
    SoundI* parts[] = {OpenRamp(0, 300), OpenRamp(300, 200), OpenRamp(500, 100)};
    m_sounds = {whole};  // which owns the others now
    for (i32 i = 0; i < 3; ++i)
        ASSERT_EQ(whole->setSubSound(i, parts[i]), ResultOk);
    EXPECT_EQ(whole->setSubSound(0, parts[1]), ResultSubsoundAllocated);
    EXPECT_EQ(whole->setSubSound(3, nullptr), ResultBadParam);
    const i32 order[] = {0, 1, 2, 0};
    ASSERT_EQ(whole->setSentence(order), ResultOk);
    EXPECT_EQ(whole->m_length, 900u);

    ChannelI& channel = PlayOn(whole);
    channel.setPan(-1);
    Mix(64);
    const std::vector<f32> mixed = Mix(886);
    for (i32 i = 64; i < 900; ++i) {
        const f32 expected = static_cast<f32>(i < 600 ? i : i - 600) / 1024;
        ASSERT_NEAR(mixed[static_cast<u32>(i - 64) * 2], expected, 1e-5f) << i;
    }
    EXPECT_FALSE(channel.isAlive());

    ChannelI& again = PlayOn(whole);
    u32 value = 0;
    EXPECT_EQ(again.setPosition(1, UnitSentence), ResultOk);
    EXPECT_EQ(again.getPosition(&value, UnitPcm), ResultOk);
    EXPECT_EQ(value, 300u);
    Mix(10);
    EXPECT_EQ(again.getPosition(&value, UnitSentencePcm), ResultOk);
    EXPECT_EQ(value, 10u);
    EXPECT_EQ(again.getPosition(&value, UnitSentenceSubSound), ResultOk);
    EXPECT_EQ(value, 1u);

    // Without its first part the same place lies earlier.
    EXPECT_EQ(whole->setSubSound(0, nullptr), ResultOk);
    m_sounds.push_back(parts[0]);
    EXPECT_EQ(again.getPosition(&value, UnitPcm), ResultOk);
    EXPECT_EQ(value, 10u);
    EXPECT_EQ(FreeSound(parts[1]), ResultOk);  // it was playing
    EXPECT_FALSE(again.isAlive());
    EXPECT_EQ(whole->m_length, 100u);
}

TEST_F(Channel, FindsNoPlaceBehindTheEnd) {
    ChannelI& channel = PlayOn(Open(1, RATE, ModeLoopNormal));
    constexpr u32 AROUND_32_BITS = 97'391'549;  // ms
    for (const u32 ms : {1000u, 100'000u, AROUND_32_BITS})
        EXPECT_EQ(channel.setPosition(ms, UnitMs), ResultBadParam) << ms;
    EXPECT_EQ(channel.setPosition(999, UnitMs), ResultOk);
}

TEST_F(Channel, SpeakersGetTheirLevels) {
    Start(4, 4, 0, Speaker5Point1);
    ChannelI& channel = PlayOn(Open(1, 100, ModeLoopNormal));
    EXPECT_EQ(channel.setSpeakerMix({0.1f, 0.2f, 0.3f, 0.4f, 0.5f, 0.6f, 1, 1}), ResultOk);
    std::vector<f32> levels = Levels();
    for (u32 i = 0; i < 6; ++i)
        EXPECT_NEAR(levels[i], static_cast<f32>(i + 1) / 10, 1e-5f) << i;

    const f32 level = 0.5f;
    EXPECT_EQ(channel.setSpeakerLevels(SideLeft, &level, 1), ResultBadSpeaker);
    EXPECT_EQ(channel.setSpeakerLevels(BackLeft, nullptr, 1), ResultBadParam);
    EXPECT_EQ(channel.setSpeakerLevels(BackLeft, &level, 99), ResultTooManyChannels);
    EXPECT_EQ(channel.setSpeakerLevels(BackLeft, &level, 1), ResultOk);
    levels = Levels();
    for (u32 i = 0; i < 6; ++i)
        EXPECT_NEAR(levels[i], i == BackLeft ? 0.5f : 0, 1e-5f) << i;

    // A file may be made for certain speakers.
    struct {
        u32 mask;
        i32 channels;
        std::vector<f32> levels;
    } const files[] = {
        {0x4, 1, {0, 0, 1, 0, 0, 0}},    // the one in the middle
        {0x33, 4, {1, 1, 0, 0, 1, 1}},   // four corners
        {0x60F, 6, {1, 1, 1, 1, 1, 1}},  // with the sides in place of the back
        {CHANNEL_MASK_ALL_MONO, 2, {0, 0, 2, 0, 0, 0}},
    };
    for (const auto& file : files) {
        SoundI* sound = Open(1, 100, ModeLoopNormal, file.channels);
        sound->m_channelMask = file.mask;
        const u32 handle = Play(sound);
        levels = Levels();
        for (u32 i = 0; i < 6; ++i)
            EXPECT_NEAR(levels[i], file.levels[i] + (i == BackLeft ? 0.5f : 0), 1e-4f) << file.mask << " " << i;
        StopChannel(handle);
    }

    // A source of two channels that comes from behind.
    Start(4, 4, 0, SpeakerQuad);
    ChannelI& behind = PlayOn(Open(1, 100, ModeLoopNormal | Mode3D, 2));
    const Coord3f position{0, 0, -1};
    behind.set3DAttributes(&position, nullptr);
    levels = Levels();
    EXPECT_NEAR(levels[0] + levels[1], 0, 1e-4f);
    EXPECT_NEAR(levels[2], levels[3], 1e-3f);
    EXPECT_GT(levels[2], 0.7f);
}

TEST_F(Channel, A3DSoundFadesByItsShape) {
    const RolloffPoint points[] = {{1, 1}, {2, 0.5f}, {4, 0}}, wrong[] = {{1, 1}, {1, 0.5f}};
    SoundI* sound = Open(1, 1000, ModeLoopNormal | Mode3D);
    EXPECT_EQ(sound->set3DMinMaxDistance(5, 2), ResultBadParam);
    EXPECT_EQ(sound->set3DMinMaxDistance(2, 8), ResultOk);
    EXPECT_EQ(sound->set3DConeSettings(90, 270, 0.5f), ResultOk);
    EXPECT_EQ(sound->set3DCustomRolloff(wrong), ResultBadParam);
    EXPECT_EQ(sound->set3DCustomRolloff(points), ResultOk);
    struct {
        u32 mode;
        f32 distance;  // to the right
        Coord3f cone;  // where the source looks
        f32 level;
    } const cases[] = {
        {ModeInverseRolloff, 1, {-1, 0, 0}, 1},      {ModeInverseRolloff, 4, {-1, 0, 0}, 0.5f},
        {ModeInverseRolloff, 80, {-1, 0, 0}, 0.25f}, {ModeLinearRolloff, 5, {-1, 0, 0}, 0.5f},
        {ModeLinearRolloff, 8, {-1, 0, 0}, 0},       {ModeCustomRolloff, 0.5f, {-1, 0, 0}, 1},
        {ModeCustomRolloff, 3, {-1, 0, 0}, 0.25f},   {ModeCustomRolloff, 9, {-1, 0, 0}, 0},
        {ModeInverseRolloff, 1, {0, 0, 1}, 0.75f},   {ModeInverseRolloff, 1, {1, 0, 0}, 0.5f},
    };
    ChannelI& channel = PlayOn(sound);
    for (const auto& each : cases) {
        const Coord3f position{each.distance, 0, 0};
        EXPECT_EQ(channel.setMode(each.mode), ResultOk);
        channel.set3DAttributes(&position, nullptr);
        channel.set3DConeOrientation(each.cone);
        EXPECT_NEAR(Levels()[1], each.level, 1e-3f) << each.mode << " " << each.distance << " " << each.cone.x;
    }
    channel.setMode(Mode2D);
    EXPECT_NEAR(Levels()[1], 0.7071f, 1e-3f);
    channel.setMute(true);
    EXPECT_EQ(Levels()[1], 0);
}

TEST_F(Channel, ASoundMayStartALittleDifferentEachTime) {
    SoundI* sound = Open(1, 100);
    EXPECT_EQ(sound->setDefaults(RATE, 0.8f, 0, 300), ResultOk);
    EXPECT_EQ(sound->m_defaults.priority, 256);
    sound->setVariations(1000, 0.5f, -1);
    f32 lowest = 1, highest = 0;
    for (i32 i = 0; i < 200; ++i) {
        ChannelI& channel = PlayOn(sound);
        lowest = std::min(lowest, channel.m_volume);
        highest = std::max(highest, channel.m_volume);
        EXPECT_NEAR(channel.m_frequency, RATE, 1000);
        EXPECT_EQ(channel.m_pan, 0);
        channel.stop();
    }
    EXPECT_NEAR(lowest, 0.3f, 0.05f);
    EXPECT_EQ(highest, 1);
}

TEST_F(Channel, MayOutlastItsSound) {
    ChannelI& channel = PlayOn(Open(1, 100));
    channel.setEndDelay(50);
    Mix(1000);
    EXPECT_TRUE(channel.isAlive());
    channel.update(49);
    EXPECT_TRUE(channel.isAlive());
    channel.update(1);
    EXPECT_FALSE(channel.isAlive());
}

TEST_F(Channel, StartsAndStopsOnTheFrame) {
    ChannelI& channel = PlayOn(Open(1, 100, ModeLoopNormal));
    channel.setPan(-1);
    Levels();
    const u64 now = m_system->m_graph.getClock();
    channel.setClocks(now + 100, now + 300);
    const std::vector<f32> mixed = Mix(512);
    for (u32 i = 0; i < 512; ++i)
        ASSERT_EQ(mixed[2 * i], i >= 100 && i < 300 ? 1 : 0) << i;
    EXPECT_FALSE(channel.isAlive());
}

TEST_F(Channel, TellsWhatItPasses) {
    SoundI* sound = Open(1, 1000, ModeLoopNormal);
    for (const u32 offset : {600u, 100u, 300u})
        EXPECT_EQ(sound->addSyncPoint(offset, UnitPcm, "Name", nullptr), ResultOk);
    std::vector<i32> calls;
    const ChannelCallback note = [](u32, i32 type, void* calls, i32 value) {
        static_cast<std::vector<i32>*>(calls)->push_back(type * 10 + value);
    };
    ChannelI& channel = PlayOn(sound);
    for (const i32 type : {CallbackEnd, CallbackSyncPoint})
        channel.setCallback(type, note, &calls);
    const auto play = [&](u32 frames) {
        Mix(frames);
        UpdateSystem(m_system);
        return std::exchange(calls, {});
    };
    EXPECT_EQ(play(50), (std::vector<i32>{}));
    EXPECT_EQ(play(300), (std::vector<i32>{20, 21}));
    EXPECT_EQ(play(800), (std::vector<i32>{22, 20}));  // round the loop
    channel.setPosition(500, UnitPcm);
    EXPECT_EQ(play(200), (std::vector<i32>{22}));
    channel.stop();
    EXPECT_EQ(calls, (std::vector<i32>{0}));
}

TEST_F(Channel, WhoHearsThatItPassesAPointMaySendItBack) {
    SoundI* sound = Open(1, 1000);
    EXPECT_EQ(sound->addSyncPoint(300, UnitPcm, "Name", nullptr), ResultOk);
    ChannelI& channel = PlayOn(sound);
    const ChannelCallback goBack = [](u32, i32, void* channel, i32) {
        static_cast<ChannelI*>(channel)->setPosition(100, UnitPcm);
    };
    channel.setCallback(CallbackSyncPoint, goBack, &channel);
    Mix(500);
    UpdateSystem(m_system);
    u32 position = 0;
    EXPECT_EQ(channel.getPosition(&position, UnitPcm), ResultOk);
    EXPECT_EQ(position, 100u);
}

TEST_F(Channel, TheNextSoundMayStartWhenOneEnds) {
    Start(1, 1);
    struct Next {
        SystemI* system;
        SoundI* sound;
        u32 channel;
    } next{m_system, Open(1, 100, ModeLoopNormal), 0};
    const ChannelCallback play = [](u32, i32, void* argument, i32) {
        Next& next = *static_cast<Next*>(argument);
        StartSound(next.system, CHANNEL_FREE, next.sound, false, &next.channel);
    };
    ChannelI& channel = PlayOn(Open(1, 100));
    channel.setCallback(CallbackEnd, play, &next);
    Mix(200);
    UpdateSystem(m_system);
    EXPECT_TRUE(IsPlaying(next.channel));
    EXPECT_GT(Levels()[0], 0.7f);
}

TEST_F(Channel, AnEffectWorksOnItsChannelAlone) {
    ChannelI& channel = PlayOn(Open([](i32 frame, i32) { return frame & 1 ? 1.0f : -1.0f; }, 100, ModeLoopNormal));
    channel.setPan(-1);
    ChannelI& other = PlayOn(Open([](i32 frame, i32) { return frame & 1 ? 1.0f : -1.0f; }, 100, ModeLoopNormal));
    other.setPan(1);
    DSPI* lowPass = nullptr;
    ASSERT_EQ(m_system->m_graph.createByType(DSPTypeLowpassSimple, &lowPass), ResultOk);
    lowPass->setParameter(0, 100);
    EXPECT_EQ(channel.addDSP(lowPass), ResultOk);
    for (i32 round = 0; round < 2; ++round) {
        Mix(4096);
        EXPECT_LT(std::abs(Levels()[0]), 0.1f);
        EXPECT_GT(std::abs(Levels()[1]), 0.9f);
        ChannelReal* voice = nullptr;  // it stays when the channel gets another voice
        ASSERT_EQ(m_system->getEmulatedPool()->allocate(&voice, 1, nullptr, false), ResultOk);
        ASSERT_EQ(channel.moveTo(&voice, 1), ResultOk);
    }
    lowPass->release();
    EXPECT_GT(std::abs(Levels()[0]), 0.9f);
}

TEST_F(Channel, SilentOnesGiveTheirVoiceAway) {
    Start(4, 4, InitVolumeVirtual);
    ChannelI& channel = PlayOn(Open(1, 100, ModeLoopNormal));
    channel.setVolume(0);
    EXPECT_TRUE(channel.isVirtual());
    EXPECT_EQ(Levels()[0], 0);
    EXPECT_TRUE(channel.isVirtual());
    channel.setVolume(0.5f);
    UpdateSystem(m_system);
    EXPECT_FALSE(channel.isVirtual());
    EXPECT_GT(Levels()[0], 0.3f);
}

// As long as nobody hears a channel, it goes on by the clock, and ends where the sound would have ended.
TEST_F(Channel, KeepsTimeWithoutAVoice) {
    struct {
        u32 mode;
        i32 loopCount;
        f32 frequency;
        u32 ms;  // ten steps of it
        u32 position;
        bool isPlaying;
    } const cases[] = {
        {ModeLoopOff, 0, 22050, 10, 2200, true},       {ModeLoopOff, 0, RATE, 100, 44100, false},
        {ModeLoopOff, 0, RATE, 99, 43650, true},       {ModeLoopNormal, -1, RATE, 200, 0, true},
        {ModeLoopNormal, 1, RATE, 150, 22050, true},   {ModeLoopNormal, 1, RATE, 200, 44100, false},
        {ModeLoopOff, 0, -RATE, 10, 0, false},         {ModeLoopBidi, -1, RATE, 110, 43659, true},
        {ModeVirtualFromStart, 0, RATE, 100, 0, true},
    };
    for (const auto& each : cases) {
        ChannelI& channel = PlayOn(Open(0, RATE, each.mode));
        ChannelReal* voice = nullptr;
        ASSERT_EQ(m_system->getEmulatedPool()->allocate(&voice, 1, nullptr, false), ResultOk);
        ASSERT_EQ(channel.moveTo(&voice, 1), ResultOk);
        channel.setLoopCount(each.loopCount);
        channel.setFrequency(each.frequency);
        for (i32 i = 0; i < 10; ++i)
            channel.update(each.ms);
        u32 position = 0;
        EXPECT_EQ(channel.getPosition(&position, UnitPcm), ResultOk);
        const std::string text = std::to_string(each.mode) + " " + std::to_string(each.ms);
        EXPECT_EQ(position, each.position) << text;
        EXPECT_EQ(channel.isAlive(), each.isPlaying) << text;
        channel.stop();
    }
}

TEST_F(Channel, SoundsFromBehindAreDuller) {
    Start(4, 4, InitSoftwareHrtf);
    ChannelI& channel =
        PlayOn(Open([](i32 frame, i32) { return frame & 4 ? 1.0f : -1.0f; }, 800, ModeLoopNormal | Mode3D));
    const auto getPower = [&](const Coord3f& position) {
        channel.set3DAttributes(&position, nullptr);
        Levels();
        f32 sum = 0;
        for (const f32 value : Mix(800))
            sum += value * value;
        return sum;
    };
    EXPECT_LT(getPower({0, 0, -1}), getPower({0, 0, 1}) * 0.8f);
}

// A caller changes everything while the mixer runs and voices go from one channel to the next.
TEST_F(Channel, CallsWhileTheMixerRuns) {
    Start(12, 5, InitSoftwareOcclusion);
    std::atomic<bool> isOver{false};
    std::thread mixer([&] {
        while (!isOver)
            Mix(256);
    });
    SoundI* loop = Open(0.1f, 500, ModeLoopNormal);
    u32 channels[12] = {};
    for (u32 i = 0; i < 4000; ++i) {
        u32& channel = channels[i * 7 % 12];
        switch (i % 5) {
            case 0: {
                StopChannel(channel);
                SoundI* sound = i % 3 ? loop : Open(0.1f, 300, i % 2 ? static_cast<u32>(Mode3D) : 0);
                channel = Play(sound);
                break;
            }
            case 1:
                SetChannelVolume(channel, static_cast<f32>(i % 10) / 10);
                break;
            case 2:
                SetChannelFrequency(channel, static_cast<f32>(i % 100) * 1000 - 20000);
                break;
            case 3:
                UpdateSystem(m_system);
                break;
            default:
                if (m_sounds.size() > 5) {
                    FreeSound(m_sounds.back());
                    m_sounds.pop_back();
                }
        }
    }
    isOver = true;
    mixer.join();
    for (const u32 channel : channels)
        StopChannel(channel);
    EXPECT_EQ(Levels(), (std::vector<f32>{0, 0}));
}

// When it stops, the mixer may still be at its last block. With the next sound's loop and the old sound's data, that
// block would have no end, and everybody would wait for it.
TEST_F(Channel, AVoiceThatStopsMayPlayALongerLoopAtOnce) {
    Start(1, 1);
    SoundI* const sounds[] = {Open(0.1f, 100, ModeLoopNormal), Open(0.1f, 30000, ModeLoopNormal)};
    std::atomic<bool> isOver{false};
    std::thread mixer([&] {
        while (!isOver)
            Mix(256);
    });
    for (u32 i = 0; i < 2000; ++i) {
        const u32 channel = Play(sounds[i & 1]);
        std::this_thread::yield();
        StopChannel(channel);
    }
    isOver = true;
    mixer.join();
}

}  // namespace
