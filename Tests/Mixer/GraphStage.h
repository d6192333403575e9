#pragma once
#include <gtest/gtest.h>

#include <functional>
#include <vector>

#include "Mixer/Dsp/DSPInternal.h"

// A graph that mixes floats, and a unit that plays what a test wants.

class Source : public Smix::DSPFilter {
public:
    using Play = std::function<f32(u64 frame, i32 channel)>;
    explicit Source(Play play) : m_play(std::move(play)) {}
    explicit Source(f32 level) : m_play([level](u64, i32) { return level; }) {}
    bool hasProcess() const override { return true; }
    void process(const f32*, f32* out, u32 frames, i32, i32 channels) override {
        ++m_blocks;
        for (u32 i = 0; i < frames; ++i, ++m_frame)
            for (i32 channel = 0; channel < channels; ++channel)
                *out++ = m_play(m_frame, channel);
    }
    Play m_play;
    u64 m_frame = 0;
    u32 m_blocks = 0;
};

class GraphStage : public testing::Test {
protected:
    GraphStage() { Start(Smix::SpeakerStereo); }
    ~GraphStage() override {
        m_graph.close();
        EXPECT_EQ(Smix::MemPool::currentBytes(), m_bytes);
    }
    void Start(i32 speakerMode, i32 rate = 44100) {
        m_channels = Smix::speakerModeChannels(speakerMode);
        Smix::MixFormat format;
        format.rate = rate;
        format.format = Smix::FormatFloat;
        format.outputChannels = m_channels;
        format.speakerMode = speakerMode;
        format.blockLength = 256;
        ASSERT_EQ(m_graph.init(format, 10), Smix::ResultOk);
    }
    void Place(Smix::DSPI& unit, i32 channels = 0) {  // a unit of the test's own
        ASSERT_EQ(m_graph.createInPlace({.name = "Test", .channels = channels}, &unit), Smix::ResultOk);
        unit.setActive(true);
    }
    Smix::DSPI* Make() {  // one that only mixes
        Smix::DSPI* unit = nullptr;
        EXPECT_EQ(m_graph.createByType(Smix::DSPTypeMixer, &unit), Smix::ResultOk);
        unit->setActive(true);
        return unit;
    }
    Smix::DSPConnectionI* Join(Smix::DSPI& output, Smix::DSPI& input) {
        Smix::DSPConnectionI* connection = nullptr;
        EXPECT_EQ(output.addInputQueued(&input, true, nullptr, &connection), Smix::ResultOk);
        return connection;
    }
    std::vector<f32> Mix(u32 frames) {
        std::vector<f32> mixed(frames * m_channels, 99.0f);
        EXPECT_EQ(m_graph.readFromMixer(mixed.data(), frames), Smix::ResultOk);
        return mixed;
    }

    const u64 m_bytes = Smix::MemPool::currentBytes();
    Smix::DSPGraph m_graph;
    i32 m_channels = 2;
};
