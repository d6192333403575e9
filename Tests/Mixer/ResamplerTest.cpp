#include <cmath>

#include "GraphStage.h"
#include "Mixer/Dsp/DSPResampler.h"

using namespace Smix;

namespace {

// Its frame n has the value n + 1.
class Counter : public DSPResampler {
public:
    u32 m_total = 1'000'000;
    u32 m_fetches = 0;

private:
    bool fetch(void* block, u32 frames) override {
        ++m_fetches;
        for (u32 i = 0; i < frames; ++i, ++m_next)
            static_cast<f32*>(block)[i] = m_next < m_total ? static_cast<f32>(m_next + 1) : 0;
        return m_next < m_total;
    }
    i32 onSetPosition(u32 frame) override {
        m_next = frame;
        return ResultOk;
    }
    u32 m_next = 0;
};

class Resampler : public GraphStage {
protected:
    Resampler() {
        EXPECT_EQ(m_graph.createInPlace({.name = "Counter", .channels = 1}, &m_counter), ResultOk);
        m_counter.setActive(true);
        m_counter.setFrequency(44100);
        Join(*m_graph.getTargetUnit(), m_counter);
    }
    ~Resampler() override { m_counter.release(); }
    std::vector<f32> Play(u32 frames) {  // one channel, as it was before it came out of two speakers
        const std::vector<f32> mixed = Mix(frames);
        std::vector<f32> played(frames);
        for (u32 i = 0; i < frames; ++i)
            played[i] = mixed[2 * i] / std::sqrt(0.5f);
        return played;
    }
    Counter m_counter;
};

}  // namespace

TEST_F(Resampler, PlaysBlockAfterBlock) {
    for (const f32 speed : {1.0f, 0.4f, 3.7f, 100.0f}) {
        m_counter.setFrequency(44100 * speed);
        ASSERT_EQ(m_counter.setPosition(100, true), ResultOk);
        Play(64);  // past the fade of the first frames
        const std::vector<f32> played = Play(3000);
        for (u32 i = 0; i < 3000; ++i) {
            const f32 expected = 101 + static_cast<f32>(i + 64) * speed;
            ASSERT_NEAR(played[i], expected, 0.01 + expected * 1e-4) << speed << " " << i;
        }
        EXPECT_EQ(m_counter.getPosition(), static_cast<u32>(100 + 3064 * speed)) << speed;
    }
    m_counter.setFrequency(0);
    const u32 fetches = m_counter.m_fetches;
    Play(2000);
    EXPECT_EQ(m_counter.m_fetches, fetches);
}

TEST_F(Resampler, EndsWithItsSource) {
    for (const u32 total : {200u, 256u, 700u}) {
        m_counter.m_total = total;
        m_counter.setPosition(0, true);
        m_counter.setIdle(false, true);
        const std::vector<f32> played = Play(1000);
        EXPECT_NEAR(played[total - 1], total, 0.1) << total;
        EXPECT_EQ(played[total], 0) << total;
        EXPECT_TRUE(m_counter.has(DSPIdle));
    }
}

TEST_F(Resampler, KeepsToItsClocks) {
    Play(64);
    m_counter.setPosition(0, true);
    m_counter.m_startClock = 64 + 600;
    m_counter.m_stopClock = 64 + 900;
    const std::vector<f32> played = Play(1000);
    EXPECT_EQ(played[599], 0);
    EXPECT_NEAR(played[600], 1, 1e-4);
    EXPECT_NEAR(played[899], 300, 0.1);
    EXPECT_EQ(played[900], 0);
    EXPECT_TRUE(m_counter.has(DSPIdle));
}

TEST_F(Resampler, TellsItsPlaceInALoop) {
    m_counter.m_length = 1000;
    m_counter.m_loopStart = 500;
    m_counter.m_loopLength = 900;  // more than there is
    m_counter.m_loopCount = -1;
    m_counter.m_mode = ModeLoopNormal;
    Play(999);
    EXPECT_EQ(m_counter.getPosition(), 999u);
    Play(10);
    EXPECT_EQ(m_counter.getPosition(), 509u);
    EXPECT_EQ(m_counter.m_loopLength, 500u);
    m_counter.m_loopCount = 0;
    Play(900);
    EXPECT_EQ(m_counter.getPosition(), 1000u);
}

TEST_F(Resampler, PlaysAnotherUnitFaster) {
    EXPECT_EQ(m_counter.connectSource(m_graph.getTargetUnit()), ResultDspConnection);
    m_counter.setActive(false);
    DSPI *unit = nullptr, *oscillator = nullptr;
    ASSERT_EQ(m_graph.create({.name = "SMIX Resampler Unit", .category = DSPCategoryResampler}, &unit), ResultOk);
    ASSERT_EQ(m_graph.createByType(DSPTypeOscillator, &oscillator), ResultOk);
    auto* resampler = static_cast<DSPResampler*>(unit);
    ASSERT_EQ(resampler->connectSource(oscillator), ResultOk);
    Join(*m_graph.getTargetUnit(), *resampler);
    resampler->setActive(true);
    oscillator->setActive(true);
    oscillator->setParameter(1, 441);
    resampler->setFrequency(44100 * 2.5f);
    Play(64);
    const std::vector<f32> played = Play(44100);
    u32 crossings = 0;
    for (u32 i = 1; i < played.size(); ++i)
        crossings += played[i - 1] < 0 && played[i] >= 0;
    EXPECT_NEAR(crossings, 1102, 1);
}
