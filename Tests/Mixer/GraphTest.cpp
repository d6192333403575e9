#include <atomic>
#include <cmath>
#include <thread>

#include "GraphStage.h"

using namespace Smix;

namespace {

// Counts what passes through it.
class Probe : public DSPFilter {
public:
    bool hasProcess() const override { return true; }
    void process(const f32* in, f32* out, u32 frames, i32 inChannels, i32 outChannels) override {
        ++m_blocks;
        m_channels = inChannels;
        for (u32 i = 0; i < frames * outChannels; ++i)
            out[i] = in[i] * 0.5f;
    }
    i32 m_blocks = 0, m_channels = 0;
};

i32 CountInputs(DSPI& unit, bool lock = true) {
    i32 count = -1;
    EXPECT_EQ(unit.getNumInputs(&count, lock), ResultOk);
    return count;
}

}  // namespace

TEST_F(GraphStage, MixesWhatIsActive) {
    EXPECT_EQ(m_graph.readFromMixer(nullptr, 10), ResultBadParam);
    f32 frame[2];
    EXPECT_EQ(m_graph.readFromMixer(frame, 0), ResultBadParam);
    EXPECT_EQ(Mix(1000), std::vector<f32>(2000, 0.0f));
    EXPECT_EQ(m_graph.getClock(), 1000u);

    Source first(0.25f), second(0.5f);
    Place(first, 2);
    Place(second, 2);
    DSPI* group = Make();
    Join(*m_graph.getTargetUnit(), *group);
    Join(*group, first);
    Join(*group, second)->setVolume(0.5f);
    Mix(256);  // a volume other than 1 fades in
    EXPECT_EQ(Mix(300), std::vector<f32>(600, 0.5f));

    first.setActive(false);
    EXPECT_EQ(Mix(256), std::vector<f32>(512, 0.25f));
    first.setActive(true);
    second.setIdle(true, false);
    EXPECT_EQ(Mix(256), std::vector<f32>(512, 0.5f));  // ends the block before it falls silent
    EXPECT_EQ(Mix(256), std::vector<f32>(512, 0.25f));
    second.setIdle(false, false);
    EXPECT_EQ(Mix(256), std::vector<f32>(512, 0.5f));
    second.queueDisconnect(nullptr);
    EXPECT_EQ(Mix(256), std::vector<f32>(512, 0.25f));
    EXPECT_EQ(CountInputs(*group), 1);

    first.release();
    second.release();
    EXPECT_EQ(Mix(256), std::vector<f32>(512, 0.0f));
}

TEST_F(GraphStage, GivesEveryReaderTheSameBlock) {
    Source source([](u64 frame, i32) { return static_cast<f32>(frame % 100) / 1000; });
    Probe effect;
    Place(source, 2);
    Place(effect);
    DSPI* left = Make();
    DSPI* right = Make();
    for (DSPI* reader : {left, right}) {
        Join(*m_graph.getTargetUnit(), *reader);
        Join(*reader, effect);
    }
    Join(*left, source);  // at another depth, too
    Join(effect, source);
    const std::vector<f32> mixed = Mix(512);
    for (u32 i = 0; i < 512; ++i)
        ASSERT_FLOAT_EQ(mixed[2 * i + 1], static_cast<f32>(i % 100) / 1000 * 2);
    EXPECT_EQ(source.m_blocks, 2u);
    EXPECT_EQ(effect.m_blocks, 2);
    effect.release();
    source.release();
}

TEST_F(GraphStage, PassesOneInputOnAsItIs) {
    Source mono(0.5f);
    Probe effect;
    Place(mono, 1);
    Place(effect);
    Join(*m_graph.getTargetUnit(), effect);
    DSPConnectionI* connection = Join(effect, mono);
    Mix(256);
    EXPECT_EQ(effect.m_channels, 1);  // the sound card alone spreads it
    EXPECT_FLOAT_EQ(Mix(256)[1], 0.5f * 0.5f * 0.70710678f);

    connection->setVolume(0.5f);
    std::vector<f32> fading = Mix(256);
    for (u32 i = 1; i < 256; ++i)
        ASSERT_LE(fading[2 * i], fading[2 * i - 2] + 1e-6f);  // straight down, no gap
    EXPECT_GT(fading[0], 0.17f);
    EXPECT_EQ(effect.m_channels, 2);
    EXPECT_NEAR(Mix(256)[1], 0.25f * 0.5f * 0.70710678f, 1e-6);

    connection->setVolume(1);
    effect.setFlag(DSPBypass, true);
    EXPECT_NEAR(Mix(512)[1022], 0.5f * 0.70710678f, 1e-6);
    mono.setActive(false);
    EXPECT_EQ(Mix(256), std::vector<f32>(512, 0.0f));
    mono.release();
    effect.release();
}

TEST_F(GraphStage, OneFailingVoiceLeavesTheOthersHeard) {
    Source source(0.25f);
    DSPI broken;  // answers ResultInternal
    Place(source, 2);
    Place(broken);
    Join(*m_graph.getTargetUnit(), broken);
    Join(*m_graph.getTargetUnit(), source);
    EXPECT_EQ(Mix(256), std::vector<f32>(512, 0.25f));
    source.release();
    broken.release();
}

TEST_F(GraphStage, RefusesWhatCantBeConnected) {
    DSPI* a = Make();
    DSPI* b = Make();
    EXPECT_EQ(a->addInputQueued(nullptr), ResultBadParam);
    EXPECT_EQ(a->addInputQueued(m_graph.getSoundCardUnit()), ResultDspConnection);
    EXPECT_EQ(a->addInputImmediate(b, true, nullptr, nullptr, true), ResultOk);
    EXPECT_EQ(b->addInputImmediate(a, true, nullptr, nullptr, true), ResultDspConnection);
    EXPECT_EQ(a->addInputImmediate(a, true, nullptr, nullptr, true), ResultDspConnection);
    EXPECT_EQ(a->addInputImmediate(b, true, nullptr, nullptr, true), ResultOk);  // twice is twice as loud
    EXPECT_EQ(CountInputs(*a), 2);
    EXPECT_EQ(b->disconnectFrom(a, nullptr, true), ResultDspNotFound);

    DSPI* unit = nullptr;
    EXPECT_EQ(a->getInput(2, &unit, nullptr, true), ResultBadParam);
    EXPECT_EQ(b->getInput(0, &unit, nullptr, true), ResultInternal);
    DSPFilter wide;
    EXPECT_EQ(m_graph.createInPlace({.name = "Wide", .channels = 8}, &wide), ResultTooManyChannels);
    EXPECT_EQ(m_graph.createInPlace({.name = "Odd", .channels = -1}, &wide), ResultBadParam);
    EXPECT_EQ(m_graph.createByType(77, &unit), ResultPluginMissing);
}

TEST_F(GraphStage, LeavesAChainWhole) {
    DSPI* a = Make();
    DSPI* b = Make();
    DSPI* c = Make();
    DSPI* d = Make();
    Join(*a, *b);
    EXPECT_EQ(CountInputs(*a, false), 0);
    EXPECT_EQ(CountInputs(*a), 1);
    Join(*b, *c);
    m_graph.flushRequests(true);
    ASSERT_EQ(b->remove(), ResultOk);
    DSPI* input = nullptr;
    ASSERT_EQ(a->getInput(0, &input, nullptr, true), ResultOk);
    EXPECT_EQ(input, c);
    Join(*c, *b);
    Join(*c, *d);
    m_graph.flushRequests(true);
    c->release();  // with two inputs it takes every connection with it
    EXPECT_EQ(CountInputs(*a), 0);
    i32 outputs = -1;
    EXPECT_EQ(b->getNumOutputs(&outputs, true), ResultOk);
    EXPECT_EQ(outputs, 0);
}

TEST_F(GraphStage, AFullQueueIsAppliedFirst) {
    DSPI* a = Make();
    DSPI* b = Make();
    for (i32 i = 0; i < 1024; ++i)
        Join(*a, *b);
    EXPECT_EQ(CountInputs(*a, false), 0);
    Join(*a, *b);
    EXPECT_EQ(CountInputs(*a, false), 1024);
}

TEST_F(GraphStage, TellsWhatAUnitPlayed) {
    // Exactly on the eighth of 256 values of the spectrum.
    Source source([](u64 frame, i32 channel) {
        return channel ? std::sin(2 * static_cast<f32>(M_PI) * 8 * static_cast<f32>(frame % 512) / 512) : 0.25f;
    });
    Place(source, 2);
    Join(*m_graph.getTargetUnit(), source);
    auto* target = static_cast<DSPFilter*>(m_graph.getTargetUnit());
    Mix(256);
    f32 wave[300], spectrum[256];
    EXPECT_EQ(target->getWaveData(wave, 2), ResultBadParam);
    ASSERT_EQ(target->getWaveData(wave, 0), ResultOk);  // it keeps its frames from now on
    EXPECT_EQ(wave[299], 0.0f);
    Mix(20000);
    ASSERT_EQ(target->getWaveData(wave, 0), ResultOk);
    EXPECT_EQ(wave[0], 0.25f);
    EXPECT_EQ(target->getSpectrum({spectrum, 100}, 1, 0), ResultBadParam);
    std::fill_n(spectrum, 256, -1.0f);
    ASSERT_EQ(target->getSpectrum(spectrum, 1, 0), ResultOk);
    EXPECT_NEAR(spectrum[8], 1, 1e-4);
    EXPECT_NEAR(spectrum[7], 0, 1e-4);
    EXPECT_EQ(spectrum[255], -1);
    ASSERT_EQ(target->getSpectrum(spectrum, 1, 3), ResultOk);
    EXPECT_NEAR(spectrum[8], 0.625, 1e-3);  // half of it, and a quarter on each side
    EXPECT_NEAR(spectrum[7], 0.3125, 1e-3);
    source.release();
}

TEST_F(GraphStage, MixesWhileOthersEdit) {
    Source source(0.25f);
    Place(source, 2);
    Join(*m_graph.getTargetUnit(), source);
    std::atomic<bool> isEnding{false};
    std::thread mixer([&] {
        while (!isEnding)
            Mix(64);
    });
    for (i32 i = 0; i < 200; ++i) {
        DSPI* group = Make();
        DSPConnectionI* connection = Join(*m_graph.getTargetUnit(), *group);
        Join(*group, source);
        connection->setVolume(static_cast<f32>(i % 10) / 10);
        group->release();
    }
    isEnding = true;
    mixer.join();
    source.release();
}

TEST_F(GraphStage, AllocatesNothingWhileItMixes) {
    Source source(0.25f);
    Place(source, 2);
    DSPI* group = Make();
    DSPI* send = Make();
    Join(*m_graph.getTargetUnit(), *group);
    Join(*m_graph.getTargetUnit(), *send);
    const auto play = [&] {
        source.queueDisconnect(nullptr);
        Join(*group, source);
        Join(*send, source);
        Mix(256);
    };
    play();
    const u64 before = MemPool::currentBytes();
    for (i32 i = 0; i < 500; ++i)
        play();
    EXPECT_EQ(MemPool::currentBytes(), before);
    EXPECT_EQ(Mix(256), std::vector<f32>(512, 0.5f));
    source.release();
}
