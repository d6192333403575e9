/*
 * Generates sine, square, saw, triangle or noise samples for the mixer. The parameter calls store
 * their values in atomics, and process reads wave and frequency once at its start, so a change is
 * heard from the next block on. getNext then makes one sample per call from the phase, direction
 * and random state, which carry on from block to block.
 */
#include <cmath>
#include <numbers>

#include "Mixer/Dsp/EffectInternal.h"

namespace Smix {

namespace {

constexpr DSPParameterDesc PARAMETERS[] = {
    {0, 5, 0, "Oscillator type", "", "Select a waveform type"},
    {1, 22000, 220, "Frequency", "hz", "Playback frequency of tone, for example music note A above middle C is 440.0."},
};

// Makes a tone of one channel out of nothing. Square and triangle sound an octave below their frequency.
class DSPOscillator : public DSPFilter {
public:
    i32 onCreate() override { return setDefaultParameters(*this); }
    i32 onSetParameter(i32 index, f32 value) override {
        if (index == 0)
            m_wave = static_cast<i32>(value);
        else
            m_frequency = value;
        m_isChanged = true;
        return ResultOk;
    }
    i32 onGetParameter(i32 index, f32* value, char* text) override {
        // The order must match EWave, and m_wave must stay within 0 to 5, since it picks the name
        // unchecked.
        constexpr const char* NAMES[] = {"sine", "square", "saw up", "saw down", "triangle", "noise"};
        return index == 0 ? show(static_cast<f32>(m_wave), value, text, NAMES[m_wave]) : show(m_frequency, value, text);
    }
    bool hasProcess() const override { return true; }
    void process(const f32*, f32* out, u32 frames, i32, i32) override;

private:
    enum EWave : i32 { SINE, SQUARE, SAW_UP, SAW_DOWN, TRIANGLE, NOISE };
    f32 getNext(i32 wave, f32 step);
    // Answers the phase before the step. One subtraction brings it back below 1 as long as step is
    // at most 1, that is, the frequency is not above the sample rate.
    f32 takeTurn(f32 step) {
        const f32 now = m_phase;
        m_phase += step;
        if (m_phase >= 1) m_phase -= 1;
        return now;
    }
    std::atomic<i32> m_wave{SINE};
    std::atomic<f32> m_frequency{0};
    std::atomic<bool> m_isChanged{false};
    i32 m_lastWave = SINE;
    f32 m_direction = 1;
    f32 m_phase = 0;  // in turns; of the triangle, its level
    u32 m_random = 1;
};

f32 DSPOscillator::getNext(i32 wave, f32 step) {
    switch (wave) {
        case SINE:
            return std::sin(takeTurn(step) * 2 * std::numbers::pi_v<f32>);
        case SQUARE: {
            const f32 level = m_direction;
            // The old phase plus step reaches 1 in the very call that wraps: with step 0.25, four
            // samples of 1 are followed by four of -1.
            if (takeTurn(step) + step >= 1) m_direction = -m_direction;
            return level;
        }
        case SAW_UP:
            return takeTurn(step) * 2 - 1;
        case SAW_DOWN:
            return 1 - takeTurn(step) * 2;
        case TRIANGLE: {
            // With step 0.125 the level climbs 0, 0.25, 0.5, 0.75, 1, stays at 1 for one more
            // sample and then falls.
            const f32 level = m_phase, next = level + m_direction * step * 2;
            if (std::abs(next) > 1)
                m_direction = -m_direction;  // this level comes twice
            else
                m_phase = next;
            return level;
        }
        default:
            // The product wraps at 32 bits. Bits 16 to 30 give 0 to 32767, thus -1 to just below
            // 1: the first state is 2745024, which gives 41 and so about -0.9975.
            m_random = m_random * 214013 + 2531011;
            return static_cast<f32>(m_random >> 16 & 0x7FFF) / 16384 - 1;
    }
}

void DSPOscillator::process(const f32*, f32* out, u32 frames, i32, i32) {
    const i32 wave = m_wave;
    const f32 step = m_frequency / static_cast<f32>(m_graph->getFormat().rate);
    // A new frequency resets this too, so square goes on high and triangle upward after any
    // change.
    if (m_isChanged.exchange(false)) m_direction = 1;
    if (wave != m_lastWave) m_phase = 0;  // it means something else to each wave
    m_lastWave = wave;
    for (u32 i = 0; i < frames; ++i)
        out[i] = getNext(wave, step);
}

}  // namespace

constinit const DSPDescription g_oscillator{.name = "SMIX Oscillator",
                                            .type = DSPTypeOscillator,
                                            .channels = 1,
                                            .parameters = PARAMETERS,
                                            .make = makeUnit<DSPOscillator>};

}  // namespace Smix
