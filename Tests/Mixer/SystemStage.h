#pragma once
#include <gtest/gtest.h>

#include <functional>
#include <vector>

#include "Mixer/System/SystemInternal.h"

// A system whose output is the test itself: Mix() hands out what a device would have got, in floats.

class SystemStage : public testing::Test {
protected:
    static constexpr i32 RATE = 44100;

    void SetUp() override { Start(8, 4); }
    void TearDown() override {
        for (Smix::SoundI* sound : m_sounds)
            Smix::FreeSound(sound);
        Smix::ReleaseSystem(m_system);
        EXPECT_EQ(Smix::MemPool::currentBytes(), m_bytes);
    }

    void Start(i32 channels, i32 voices, u32 flags = 0, i32 speakerMode = Smix::SpeakerStereo) {
        if (m_system) Smix::ReleaseSystem(m_system);
        ASSERT_EQ(Smix::CreateSystem(&m_system), Smix::ResultOk);
        ASSERT_EQ(m_system->setOutput(std::make_unique<TestOutput>()), Smix::ResultOk);
        Smix::SetSoftwareChannelLimit(m_system, voices);
        Smix::SetMixBufferSize(m_system, 256, 4);
        Smix::SetSpeakerLayout(m_system, speakerMode);
        ASSERT_EQ(Smix::InitSystem(m_system, channels, flags, nullptr), Smix::ResultOk);
        m_speakers = Smix::speakerModeChannels(speakerMode);
    }

    using Wave = std::function<f32(i32 frame, i32 channel)>;
    Smix::SoundI* Open(const Wave& wave, i32 frames, u32 mode = 0, i32 channels = 1) {
        std::vector<f32> data;
        for (i32 i = 0; i < frames; ++i)
            for (i32 channel = 0; channel < channels; ++channel)
                data.push_back(wave(i, channel));
        return OpenData(data, mode, channels);
    }
    Smix::SoundI* Open(f32 level, i32 frames, u32 mode = 0, i32 channels = 1) {
        return Open([=](i32, i32) { return level; }, frames, mode, channels);
    }
    Smix::SoundI* OpenData(const std::vector<f32>& data, u32 mode, i32 channels = 1) {
        Smix::CreateSoundExInfo info;
        info.length = static_cast<u32>(data.size() * sizeof(f32));
        info.channels = channels;
        info.frequency = RATE;
        info.format = Smix::FormatFloat;
        Smix::SoundI* sound = nullptr;
        if (!(mode & Smix::ModeMemoryPoint)) mode |= Smix::ModeOpenMemory;
        EXPECT_EQ(Smix::OpenSound(m_system, data.data(), mode | Smix::ModeOpenRaw | Smix::ModeSoftware, &info, &sound),
                  Smix::ResultOk);
        if (sound) m_sounds.push_back(sound);
        return sound;
    }
    u32 Play(Smix::SoundI* sound, bool paused = false) {
        u32 channel = 0;
        EXPECT_EQ(Smix::StartSound(m_system, Smix::CHANNEL_FREE, sound, paused, &channel), Smix::ResultOk);
        return channel;
    }
    bool IsPlaying(u32 channel) {
        bool isPlaying = true;
        Smix::IsChannelPlaying(channel, &isPlaying);
        return isPlaying;
    }

    std::vector<f32> Mix(u32 frames) {  // all speakers side by side
        std::vector<f32> out(frames * static_cast<u32>(m_speakers));
        EXPECT_EQ(m_system->m_graph.readFromMixer(out.data(), frames), Smix::ResultOk);
        return out;
    }
    // Of each speaker, once changes of level have been made.
    std::vector<f32> Levels() {
        Smix::UpdateSystem(m_system);
        Mix(128);
        const std::vector<f32> mixed = Mix(128);
        return {mixed.end() - m_speakers, mixed.end()};
    }

    Smix::SystemI* m_system = nullptr;
    std::vector<Smix::SoundI*> m_sounds;
    i32 m_speakers = 2;
    const u64 m_bytes = Smix::MemPool::currentBytes();

private:
    class TestOutput : public Smix::Output {
        i32 getType() const override { return -1; }
        i32 init(Smix::OutputSetup* setup) override {
            setup->format.rate = RATE;
            setup->format.format = Smix::FormatFloat;
            return Smix::ResultOk;
        }
    };
};
