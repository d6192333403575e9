/*
 * Recursive filters that shape the spectrum: highpass, parametric equalizer and three kinds of
 * lowpass. A setter only stores the requested value; run compares it with the current one at the
 * start of a block and works out the coefficients again if anything differs. Then each heard
 * channel is filtered through in sample order, with its own state carried from block to block.
 * Resets that clear the states take the mixer lock, because a running block writes its copy of a
 * state back at the end and would undo them.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "Mixer/Dsp/EffectInternal.h"

// The filters take up new settings at the beginning of a block, so setting them needs no lock.

namespace Smix {

namespace {

constexpr f32 PI = std::numbers::pi_v<f32>;

class FilterEffect : public DSPEffect {
public:
    i32 onSetParameter(i32 index, f32 value) override {
        m_requested[index] = value;
        return ResultOk;
    }
    i32 onGetParameter(i32 index, f32* value, char* text) override { return show(m_requested[index], value, text); }

protected:
    // Answers whether anything has changed. The old settings stay in `old`.
    bool takeSettings(f32 (&old)[3]) {
        bool isChanged = false;
        // Each value is loaded once and compared as loaded, so one that arrives later in the block
        // is found at the next.
        for (i32 i = 0; i < 3; ++i) {
            old[i] = m_current[i];
            m_current[i] = m_requested[i];
            isChanged |= m_current[i] != old[i];
        }
        return isChanged;
    }
    f32 getRate() const { return static_cast<f32>(m_graph->getFormat().rate); }

    // Works on one channel after the other, so that its state stays in registers.
    template <class State, class Step>
    static void eachChannel(const f32* in, f32* out, u32 frames, i32 channels, u32 heard, State* states, Step step) {
        for (i32 channel = 0; channel < channels; ++channel) {
            if (!isHeard(heard, channel)) continue;
            // The state is worked on as a copy and stored after the last sample. Each step gets
            // its input by value before the output is written, so both may be the same buffer.
            State state = states[channel];
            for (u32 i = channel; i < frames * channels; i += channels)
                out[i] = step(state, in[i]);
            states[channel] = state;
        }
    }
    static void silence(f32* out, u32 frames, i32 channels, u32 heard) {
        for (u32 i = 0; i < frames * channels; ++i)
            if (isHeard(heard, static_cast<i32>(i % channels))) out[i] = 0;
    }

    std::atomic<f32> m_requested[3] = {};
    f32 m_current[3] = {};
};

// y = b0 x + b1 x1 + b2 x2 - a1 y1 - a2 y2
class BiquadEffect : public FilterEffect {
public:
    i32 onReset() override {
        const MixerLock lock(m_graph);
        clearStates();
        return ResultOk;
    }

protected:
    void clearStates() { std::fill_n(m_states, MAX_MATRIX, State{}); }
    // Dividing by a0 here saves a division for each sample and gives the form noted above the
    // class.
    void setCoefficients(f32 b0, f32 b1, f32 b2, f32 a0, f32 a1, f32 a2) {
        m_b0 = b0 / a0;
        m_b1 = b1 / a0;
        m_b2 = b2 / a0;
        m_a1 = a1 / a0;
        m_a2 = a2 / a0;
    }
    void filter(const f32* in, f32* out, u32 frames, i32 channels, u32 heard) {
        eachChannel(in, out, frames, channels, heard, m_states,
                    [b0 = m_b0, b1 = m_b1, b2 = m_b2, a1 = m_a1, a2 = m_a2](State& s, f32 x) {
                        const f32 y = b0 * x + (b1 * s.x1 + b2 * s.x2 - a2 * s.y2) - a1 * s.y1;
                        // The whole list is evaluated before it is assigned, so the old x1 and y1
                        // move to second place before they are replaced.
                        s = {x, s.x1, y, s.y1};
                        return y;
                    });
    }

private:
    struct State {
        f32 x1, x2, y1, y2;
    };
    State m_states[MAX_MATRIX] = {};
    f32 m_b0 = 1, m_b1 = 0, m_b2 = 0, m_a1 = 0, m_a2 = 0;
};

constexpr DSPParameterDesc HIGHPASS_PARAMETERS[] = {
    {1, 22000, 5000, "Cutoff freq", "hz", "Highpass cutoff frequency in hz.   10.0 to 22000.0.  Default = 5000.0."},
    {1, 10, 1, "Resonance", "", "Highpass resonance Q value. 1.0 to 10.0.  Default = 1.0."},
};

class DSPHighPass : public BiquadEffect {
public:
    i32 onSetParameter(i32 index, f32 value) override {
        // The cutoff stays below half the sample rate: at 22050 Hz a request for 22000 becomes
        // 11015. The limited value is also the one that is reported back.
        if (index == 0) value = std::min(value, getRate() / 2 - 10);
        return BiquadEffect::onSetParameter(index, value);
    }

protected:
    void run(const f32* in, f32* out, u32 frames, i32 channels, u32 heard) override {
        f32 old[3];
        if (takeSettings(old)) {
            // After a jump of 1000 Hz or more the old states no longer suit the new coefficients,
            // so the filter starts from silence. Smaller moves keep them and go on smoothly.
            if (std::abs(m_current[0] - old[0]) >= 1000) clearStates();
            const f32 w = 2 * PI * m_current[0] / getRate(), alpha = std::sin(w) / (2 * m_current[1]), c = std::cos(w);
            // The three input weights add up to zero, as (1 + c) / 2 stands twice against -(1 +
            // c), so a constant input is removed entirely.
            setCoefficients((1 + c) / 2, -(1 + c), (1 + c) / 2, 1 + alpha, -2 * c, 1 - alpha);
        }
        if (m_current[0] < 2) return pass(in, out, frames, channels);
        // The top of the range means that nothing passes. The exact comparison works because the
        // value is stored as given, provided that the limit in the setter lies at 22000 or above,
        // as it does at 44100 Hz with 22040.
        if (m_current[0] == 22000) {
            clearStates();
            return silence(out, frames, channels, heard);
        }
        filter(in, out, frames, channels, heard);
    }
};

constexpr DSPParameterDesc PARAM_EQ_PARAMETERS[] = {
    {20, 22000, 8000, "Center freq", "hz", "Frequency center.  20.0 to 22000.0.  Default = 8000.0."},
    {0.2f, 5, 1, "Octave range", "octaves",
     "Octave range around the center frequency to filter.  0.2 to 5.0.  Default = 1.0."},
    {0.05f, 3, 1, "Frequency gain", "", "Frequency Gain.  0.05 to 3.0.  Default = 1.0."},
};

class DSPParamEQ : public BiquadEffect {
public:
    i32 onSetParameter(i32 index, f32 value) override {
        if (index == 0) value = std::min(value, getRate() / 2 - 100);
        return BiquadEffect::onSetParameter(index, value);
    }

protected:
    void run(const f32* in, f32* out, u32 frames, i32 channels, u32 heard) override {
        f32 old[3];
        if (takeSettings(old)) {
            const f32 w = 2 * PI * m_current[0] / getRate(), c = std::cos(w);
            const f32 e = std::sin(w) * m_current[1] / 2, gain = m_current[2];
            // With a gain of 1 both halves of the fraction are equal and the sound is unchanged.
            // At the centre frequency the level changes by the square of the gain, since it
            // multiplies above and divides below: 2 gives 4 times the amplitude.
            setCoefficients(1 + e * gain, -2 * c, 1 - e * gain, 1 + e / gain, -2 * c, 1 - e / gain);
        }
        filter(in, out, frames, channels, heard);
    }
};

constexpr DSPParameterDesc LOWPASS_SIMPLE_PARAMETERS[] = {
    {10, 22000, 5000, "Cutoff freq", "hz", "Lowpass cutoff frequency in hz.  1.0 to 22000.0.  Default = 5000.0"},
};

// Two poles, one behind the other.
class DSPLowPassSimple : public FilterEffect {
public:
    i32 onReset() override {
        const MixerLock lock(m_graph);
        std::fill_n(m_states, MAX_MATRIX, State{});
        return ResultOk;
    }

protected:
    void run(const f32* in, f32* out, u32 frames, i32 channels, u32 heard) override {
        f32 old[3];
        if (takeSettings(old)) m_weight = getWeight(m_current[0], getRate());
        // A weight of 1 would copy each input sample through both poles, so the work is skipped.
        if (m_weight == 1) return pass(in, out, frames, channels);
        // The weights a and b add up to 1, so a constant input keeps its level. The second pole
        // takes the fresh value of the first.
        eachChannel(in, out, frames, channels, heard, m_states, [a = m_weight, b = 1 - m_weight](State& s, f32 x) {
            s.first = a * x + b * s.first;
            s.second = a * s.first + b * s.second;
            return s.second;
        });
    }

private:
    struct State {
        f32 first, second;
    };
    static f32 getWeight(f32 cutoff, f32 rate) {
        if (cutoff >= 22000) return 1;
        const f32 top = rate / PI;
        // Above rate / PI the formula below is left for a straight line. Both give 2/3 where they
        // meet, and the line reaches 1 at 22000, so the cutoff can sweep without a step. At 48000
        // Hz they meet at about 15279 Hz; at rates where they would meet above 22000 this branch
        // is not reached.
        if (cutoff > top) return (cutoff - top) / ((22000 - top) * 3) + 2.0f / 3;
        // The share of the new sample in a simple RC lowpass: 5000 Hz at 48000 Hz gives about 0.4.
        return 1 / rate / (1 / rate + 1 / (2 * PI * cutoff));
    }
    State m_states[MAX_MATRIX] = {};
    f32 m_weight = 1;
};

constexpr DSPParameterDesc IT_LOWPASS_PARAMETERS[] = {
    {1, 22000, 5000, "Cutoff freq", "hz", "Lowpass cutoff frequency in hz.  1.0 to 22000.0.  Default = 5000.0"},
    {1, 127, 1, "Resonance", "", "Lowpass resonance Q value. 0.0 to 127.0.  Default = 1.0"},
};

// The whole range of its resonance spans 24 dB.
class DSPITLowPass : public FilterEffect {
public:
    i32 onReset() override {
        const MixerLock lock(m_graph);
        std::fill_n(m_states, MAX_MATRIX, State{});
        return ResultOk;
    }

protected:
    void run(const f32* in, f32* out, u32 frames, i32 channels, u32 heard) override {
        f32 old[3];
        if (takeSettings(old)) updateCoefficients();
        // With these values each output would carry on the straight line through the last two and
        // not die away, so silence is written and the states are emptied.
        if (m_in == 0 && m_back1 == 2 && m_back2 == -1) {
            std::fill_n(m_states, MAX_MATRIX, State{});
            return silence(out, frames, channels, heard);
        }
        eachChannel(in, out, frames, channels, heard, m_states, [a = m_in, b = m_back1, c = m_back2](State& s, f32 x) {
            const f32 y = a * x + c * s.y2 + b * s.y1;
            s = {y, s.y1};
            return y;
        });
    }

private:
    struct State {
        f32 y1, y2;
    };
    void updateCoefficients() {
        const f32 turn = 2 * PI * m_current[0] / getRate();
        // Resonance lowers the damping on a dB scale: 0 would give 2, while 127 takes off 23.8 dB
        // and leaves about 0.13.
        const f32 damping = 2 * std::pow(10.0f, -m_current[1] * (24.0f / 128) / 20);
        const f32 e = std::min((1 - damping) * turn, 2.0f), h = 1 / (turn * turn), l = (damping - e) / turn;
        const f32 m = 1 + l + h;
        // The input weight and the two feedback weights add up to 1, which keeps a constant input
        // at its level.
        m_back2 = -h / m;
        m_back1 = (l + 2 * h) / m;
        m_in = 1 / m < 0.00001f ? 0 : 1 / m;
        // Close to this limit the values are set to whole numbers, so that run can test for them
        // exactly. A cutoff of 1 Hz at 48000 Hz with a resonance of 1 ends here.
        if (m_back1 > 1.999f && m_back2 < -0.999f) {
            m_back1 = 2;
            m_back2 = -1;
        }
    }
    State m_states[MAX_MATRIX] = {};
    f32 m_in = 1, m_back1 = 0, m_back2 = 0;
};

constexpr DSPParameterDesc LOWPASS_PARAMETERS[] = {
    {10, 22000, 5000, "Cutoff freq", "hz",
     "Lowpass cutoff frequency in hz.   1.0 to output 22000.0.  Default = 5000.0."},
    {1, 10, 1, "Resonance", "", "Lowpass resonance Q value. 1.0 to 10.0.  Default = 1.0."},
};

// Of the fourth order, in two sections that stand any jump of the cutoff.
class DSPLowPass : public FilterEffect {
protected:
    void run(const f32* in, f32* out, u32 frames, i32 channels, u32 heard) override {
        f32 old[3];
        if (takeSettings(old)) updateCoefficients();
        eachChannel(in, out, frames, channels, heard, m_states, [sections = m_sections, g = m_step](State& s, f32 x) {
            // The output of the first section is the input of the second; each uses two of the
            // four stored values.
            for (const i32 i : {0, 1}) {
                f32* h = s.h + 2 * i;
                // The division already done in the section factor solves the feedback within the
                // same sample, so no delay of one sample creeps into the loop.
                const f32 band = sections[i] * (h[0] + g * (x - h[1]));
                x = h[1] + g * band;
                h[0] = 2 * band - h[0];
                h[1] = 2 * x - h[1];
            }
            return x;
        });
    }

private:
    struct State {
        f32 h[4];
    };
    void updateCoefficients() {
        // The damping of the two sections of a fourth order Butterworth filter, which is flat up
        // to its cutoff. A resonance above 1 divides both and raises a peak there.
        constexpr f32 BUTTERWORTH[] = {0.765367f, 1.847759f};
        // The tangent below grows without limit towards half the sample rate, so the cutoff stops
        // 10 Hz short of it. The limit is applied only here, so the requested value is still the
        // one reported back.
        const f32 cutoff = std::min(m_current[0], getRate() / 2 - 10);
        // A quarter of the sample rate gives a step of 1, and with a resonance of 1 the sections
        // then become about 0.36 and 0.26.
        m_step = std::tan(PI * cutoff / getRate());
        for (const i32 i : {0, 1})
            m_sections[i] = 1 / (1 + m_step * (m_step + BUTTERWORTH[i] / m_current[1]));
    }
    State m_states[MAX_MATRIX] = {};
    std::array<f32, 2> m_sections = {};
    f32 m_step = 0;
};

}  // namespace

constinit const DSPDescription g_highpass{
    .name = "SMIX Highpass", .type = DSPTypeHighpass, .parameters = HIGHPASS_PARAMETERS, .make = makeUnit<DSPHighPass>};
constinit const DSPDescription g_lowpass{
    .name = "SMIX Lowpass", .type = DSPTypeLowpass, .parameters = LOWPASS_PARAMETERS, .make = makeUnit<DSPLowPass>};
constinit const DSPDescription g_itLowpass{.name = "SMIX IT Lowpass",
                                           .type = DSPTypeItLowpass,
                                           .parameters = IT_LOWPASS_PARAMETERS,
                                           .make = makeUnit<DSPITLowPass>};
constinit const DSPDescription g_lowpassSimple{.name = "SMIX Lowpass Simple",
                                               .type = DSPTypeLowpassSimple,
                                               .parameters = LOWPASS_SIMPLE_PARAMETERS,
                                               .make = makeUnit<DSPLowPassSimple>};
constinit const DSPDescription g_paramEq{
    .name = "SMIX ParamEQ", .type = DSPTypeParamEq, .parameters = PARAM_EQ_PARAMETERS, .make = makeUnit<DSPParamEQ>};

}  // namespace Smix
