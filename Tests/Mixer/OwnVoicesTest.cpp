#include <utility>

#include "Mixer/SystemStage.h"

using namespace Smix;

// An output that has voices and samples of its own, each with one channel.

namespace {

class OwnSample : public Sample {
public:
    i32 lockOwn(u32 offset, u32 length, void** p1, void**, u32* len1, u32*) override {
        if (offset + length > m_data.size()) return ResultBadParam;
        *p1 = m_data.data() + offset;
        *len1 = length;
        return ResultOk;
    }
    std::vector<u8> m_data;
};

class OwnVoice : public ChannelReal {
public:
    i32 alloc() override {
        m_volume = -1;
        m_isPlaced = m_wasReady = false;
        return ResultOk;
    }
    i32 start() override { return setPaused(has(VoicePaused)); }
    i32 update() override {
        m_isPlaced = true;
        return ResultOk;
    }
    i32 setPaused(bool isPaused) override {
        if (!isPaused && !std::exchange(m_isHeard, true)) m_wasReady = m_isPlaced && m_volume >= 0;
        return ChannelReal::setPaused(isPaused);
    }
    i32 stop() override {
        m_isHeard = false;
        return ChannelReal::stop();
    }
    i32 setVolume(f32 volume) override {
        m_volume = volume;
        return ResultOk;
    }
    i32 setPan(f32 pan) override {
        m_pan = pan;
        return ResultOk;
    }
    f32 m_volume = -1, m_pan = -9;
    bool m_isPlaced = false, m_isHeard = false;
    bool m_wasReady = false;  // when it was first heard
};

class OwnOutput : public Output {
public:
    i32 getType() const override { return -1; }
    bool hasSamples() const override { return true; }
    i32 createSample(u32, const WaveFormat* format, SoundI** sound) override {
        if (format->channels != 1) return ResultTooManyChannels;
        auto* sample = new OwnSample;
        sample->m_data.resize(format->lengthPcm * 2);
        *sound = sample;
        return ResultOk;
    }
    i32 start() override {
        m_channelPool2D = m_channelPool3D = &m_pool;
        for (i32 i = 0; i < 3; ++i)
            SMIX_TRY(m_pool.add(m_system, nullptr, std::make_unique<OwnVoice>()));
        return ResultOk;
    }
    ChannelPool m_pool;
};

class OwnVoices : public testing::Test {
protected:
    void SetUp() override {
        auto output = std::make_unique<OwnOutput>();
        m_output = output.get();
        ASSERT_EQ(CreateSystem(&m_system), ResultOk);
        ASSERT_EQ(m_system->setOutput(std::move(output)), ResultOk);
        ASSERT_EQ(InitSystem(m_system, 8, 0, nullptr), ResultOk);
    }
    void TearDown() override {
        for (SoundI* sound : m_sounds)
            FreeSound(sound);
        ReleaseSystem(m_system);
    }
    SoundI* Open(std::span<const i16> data, i32 channels, u32 mode = 0) {
        CreateSoundExInfo info;
        info.length = static_cast<u32>(data.size_bytes());
        info.channels = channels;
        info.frequency = 44100;
        info.format = FormatPcm16;
        SoundI* sound = nullptr;
        EXPECT_EQ(OpenSound(m_system, data.data(), ModeOpenMemory | ModeOpenRaw | ModeHardware | mode, &info, &sound),
                  ResultOk);
        m_sounds.push_back(sound);
        return sound;
    }
    u32 Play(SoundI* sound, f32 volume = 1) {
        u32 channel = 0;
        EXPECT_EQ(StartSound(m_system, CHANNEL_FREE, sound, true, &channel), ResultOk);
        SetChannelVolume(channel, volume);
        PauseChannel(channel, false);
        return channel;
    }
    const OwnVoice& GetVoice(i32 index) { return static_cast<const OwnVoice&>(*m_output->m_pool.get(index)); }

    SystemI* m_system = nullptr;
    OwnOutput* m_output = nullptr;
    std::vector<SoundI*> m_sounds;
};

TEST_F(OwnVoices, ASoundOfTwoChannelsTakesTwo) {
    i32 count = 0;
    EXPECT_EQ(CountHardwareChannels(m_system, &count, nullptr, nullptr), ResultOk);
    EXPECT_EQ(count, 3);
    const i16 data[] = {1, -1, 2, -2, 3, -3, 4, -4};
    SoundI* sound = Open(data, 2);
    const auto& parts = static_cast<Sample*>(sound)->m_parts;
    ASSERT_EQ(parts.size(), 2u);
    EXPECT_EQ(reinterpret_cast<const i16*>(static_cast<OwnSample*>(parts[1])->m_data.data())[2], -3);

    void* p1 = nullptr;
    void* p2 = nullptr;
    u32 len1 = 0, len2 = 0;
    ASSERT_EQ(LockSoundData(sound, 4, 8, &p1, &p2, &len1, &len2), ResultOk);
    EXPECT_TRUE(std::equal(data + 2, data + 6, static_cast<i16*>(p1)));
    static_cast<i16*>(p1)[1] = 99;
    EXPECT_EQ(UnlockSoundData(sound, p1, p2, len1, len2), ResultOk);
    EXPECT_EQ(reinterpret_cast<const i16*>(static_cast<OwnSample*>(parts[1])->m_data.data())[1], 99);

    const u32 channel = Play(sound, 0.5f);
    EXPECT_EQ(GetVoice(0).m_pan, -1);
    EXPECT_EQ(GetVoice(1).m_pan, 1);
    EXPECT_EQ(GetVoice(0).m_volume, 0.5f);
    EXPECT_EQ(GetVoice(1).m_volume, 0.5f);
    EXPECT_EQ(StopChannel(channel), ResultOk);
}

TEST_F(OwnVoices, GoToTheMostImportantSounds) {
    const std::vector<i16> data(100000);
    SoundI* single = Open(data, 1);
    SoundI* pair = Open(data, 2);
    const u32 first = Play(single, 0.2f), second = Play(single, 0.3f), third = Play(single, 0.4f);
    const u32 loud = Play(pair, 0.9f);
    const auto isHeard = [&](u32 handle) {
        ChannelI* channel = nullptr;
        return !m_system->findChannel(handle, &channel) && !channel->isVirtual();
    };
    EXPECT_FALSE(isHeard(loud));
    UpdateSystem(m_system);
    EXPECT_TRUE(isHeard(loud));
    EXPECT_TRUE(isHeard(third));
    EXPECT_FALSE(isHeard(first) || isHeard(second));
    StopChannel(loud);
    UpdateSystem(m_system);
    EXPECT_TRUE(isHeard(first) && isHeard(second) && isHeard(third));
}

TEST_F(OwnVoices, AreHeardOnceTheyHaveTheirSettings) {
    const std::vector<i16> data(100000);
    SoundI* sound = Open(data, 1, Mode3D);
    const u32 first = Play(sound, 0.4f);
    EXPECT_TRUE(GetVoice(0).m_wasReady);
    for (i32 i = 0; i < 3; ++i)
        Play(sound, 0.5f);  // the last one takes the first one's voice
    UpdateSystem(m_system);
    EXPECT_TRUE(GetVoice(0).m_wasReady);
    StopChannel(first);
}

}  // namespace
