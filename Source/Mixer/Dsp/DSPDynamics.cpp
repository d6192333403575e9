/*
 * Three effects that work on loudness sample by sample. The compressor and the normalizer follow a
 * peak taken over the heard channels and scale those channels by one common gain, which keeps the
 * balance between them, while the distortion bends each sample on its own. Setting a parameter
 * works out the factor a frame needs and keeps it in atomics, which run loads once at the start of
 * a block. Channels outside the heard mask are neither measured nor written. The descriptions at
 * the end tie each class to its parameter table, whose order gives the parameter indexes.
 */
#include <algorithm>
#include <cmath>

#include "Mixer/Dsp/EffectInternal.h"

// Effects that change how loud and how clean a sound is.

namespace Smix {

namespace {

constexpr DSPParameterDesc COMPRESSOR_PARAMETERS[] = {
    {-60, 0, 0, "Threshold", "dB", "Compressor threshold [-60dB, 0dB]  Default = 0dB."},
    {10, 200, 50, "Attack", "ms", "Compressor attack time. [10ms,200ms]  Default = 50ms."},
    {20, 1000, 50, "Release", "ms", "Compressor release time. [10ms,1000ms]  Default = 50ms."},
    {0, 30, 0, "Make up gain", "dB", "Compressor make up gain [0dB, 30dB]  Default = 0dB."},
};

// The loudest channel rules them all.
class DSPCompressor : public DSPEffect {
public:
    i32 onSetParameter(i32 index, f32 value) override {
        const f32 rate = static_cast<f32>(m_graph->getFormat().rate);
        m_settings[index] = value;
        // A held peak sinks by this much a frame, so it takes a tenth of a second to fall from
        // full scale to zero, whatever the sample rate.
        m_peakFall = 10 / rate;
        // The two levels turn from dB into plain factors, so -20 dB becomes 0.1. The two times
        // become the share of the old deviation that is kept each frame: 50 ms at 48000 Hz gives
        // exp(-1/2400), about 0.9996, which leaves some 37% after those 50 ms.
        if (index == THRESHOLD || index == MAKE_UP)
            m_factors[index] = std::pow(10.0f, value / 20);
        else
            m_factors[index] = std::exp(-1000 / (value * rate));
        return ResultOk;
    }
    i32 onGetParameter(i32 index, f32* value, char* text) override { return show(m_settings[index], value, text); }

protected:
    void run(const f32* in, f32* out, u32 frames, i32 channels, u32 heard) override {
        const f32 threshold = m_factors[THRESHOLD], attack = m_factors[ATTACK], release = m_factors[RELEASE];
        const f32 makeUp = m_factors[MAKE_UP];
        for (; frames; --frames, in += channels, out += channels) {
            f32 loudest = 0;
            for (i32 channel = 0; channel < channels; ++channel) {
                if (!isHeard(heard, channel)) continue;
                // The peak jumps up at once but sinks slowly, so the gain does not follow the
                // single swings of a wave.
                m_peaks[channel] = std::max(std::abs(in[channel]), m_peaks[channel] - m_peakFall);
                loudest = std::max(loudest, m_peaks[channel]);
            }
            const f32 excess = loudest / threshold;
            // The attack factor applies while the sound is over the threshold and the release
            // factor otherwise. The result stays in the member, so the smoothing runs on across
            // blocks.
            m_excess = excess + (excess > 1 ? attack : release) * (m_excess - excess);
            // Everything over the threshold is taken away again. With a threshold of 0.1 and a
            // peak of 0.4 the excess settles at 4, the gain at 1/4 and the output at 0.1, before
            // the make up gain.
            const f32 gain = m_excess <= 1 ? makeUp : makeUp / m_excess;
            for (i32 channel = 0; channel < channels; ++channel)
                if (isHeard(heard, channel)) out[channel] = in[channel] * gain;
        }
    }

private:
    enum ESetting : i32 { THRESHOLD, ATTACK, RELEASE, MAKE_UP };
    std::atomic<f32> m_settings[4] = {}, m_factors[4] = {};
    std::atomic<f32> m_peakFall{0};  // a frame
    f32 m_peaks[MAX_MATRIX] = {};
    f32 m_excess = 1;  // over the threshold, smoothed
};

constexpr DSPParameterDesc NORMALIZE_PARAMETERS[] = {
    {0, 20000, 5000, "Fade in time", "seconds",
     "Time to ramp the silence to full in ms.  0.0 to 20000.0. Default = 5000.0."},
    {0, 1, 0.1f, "Lowest volume", "",
     "Lower volume range threshold to ignore.  0.0 to 1.0.  Default = 0.1.  Raise higher to stop amplification of very "
     "quiet signals."},
    {0, 100000, 20, "Maximum amp", "x",
     "Maximum amplification allowed.  1.0 to 100000.0.  Default = 20.0.  1.0 = no amplifaction, higher values allow "
     "more boost."},
};

class DSPNormalize : public DSPEffect {
public:
    i32 onReset() override {
        // A peak of full scale means a gain of about 1, so after a reset the sound starts without
        // a boost and rises from there.
        m_peak = 1;
        return ResultOk;
    }
    i32 onSetParameter(i32 index, f32 value) override {
        m_settings[index] = value;
        const f32 fade = m_settings[FADE];  // the label says seconds, but it counts in ms
        // The peak falls by this much a frame: 5000 ms at 48000 Hz gives 1 / 240000, hence five
        // seconds from 1 to 0. A fade of zero would divide by zero, so the peak then drops by full
        // scale in a single frame.
        m_peakFall = fade > 0 ? 1000 / (fade * static_cast<f32>(m_graph->getFormat().rate)) : 1;
        return ResultOk;
    }
    i32 onGetParameter(i32 index, f32* value, char* text) override { return show(m_settings[index], value, text); }

protected:
    void run(const f32* in, f32* out, u32 frames, i32 channels, u32 heard) override {
        const f32 lowest = m_settings[LOWEST], most = m_settings[MOST], fall = m_peakFall;
        f32 peak = m_peak;
        for (; frames; --frames, in += channels, out += channels) {
            // The floor limits the boost of quiet passages. With a lowest volume of 0.1 the gain
            // cannot pass 10, even where the maximum allows 20.
            peak = std::max(peak - fall, lowest);
            for (i32 channel = 0; channel < channels; ++channel)
                if (isHeard(heard, channel)) peak = std::max(peak, std::abs(in[channel]));
            // The test is made by multiplication, so a peak of zero takes the maximum gain and is
            // not divided by.
            const f32 gain = peak * most > 1 ? 1 / peak : most;
            for (i32 channel = 0; channel < channels; ++channel)
                if (isHeard(heard, channel)) out[channel] = in[channel] * gain;
        }
        m_peak = peak;
    }

private:
    enum ESetting : i32 { FADE, LOWEST, MOST };
    std::atomic<f32> m_settings[3] = {};
    std::atomic<f32> m_peakFall{1}, m_peak{1};  // a frame
};

constexpr DSPParameterDesc DISTORTION_PARAMETERS[] = {
    {0, 1, 0.5f, "Level", "", "Distortion value.  0.0 to 1.0.  Default = 0.5."},
};

class DSPDistortion : public DSPEffect {
public:
    i32 onReset() override { return ResultOk; }  // there is nothing to forget
    i32 onSetParameter(i32, f32 value) override {
        m_level = value;
        return ResultOk;
    }
    i32 onGetParameter(i32, f32* value, char* text) override { return show(m_level, value, text); }

protected:
    void run(const f32* in, f32* out, u32 frames, i32 channels, u32 heard) override {
        // Level 0 gives k = 0 and leaves the sound as it is. Level 0.5 gives k = 2, which lifts
        // 0.5 to 0.75 while 1 stays at 1. At level 1 the quotient has no value, so a fixed large k
        // takes its place.
        const f32 level = m_level, k = level >= 1 ? 19994.682f : 2 * level / (1 - level);
        const auto bend = [k](f32 x) { return (1 + k) * x / (1 + k * std::abs(x)); };
        const u32 samples = frames * channels;
        // With all channels heard, 0b11 for stereo, the loop needs no test for each sample.
        if (heard == (1u << channels) - 1) {
            for (u32 i = 0; i < samples; ++i)
                out[i] = bend(in[i]);
            return;
        }
        for (u32 i = 0; i < samples; ++i)
            if (isHeard(heard, static_cast<i32>(i % channels))) out[i] = bend(in[i]);
    }

private:
    std::atomic<f32> m_level{0};
};

}  // namespace

constinit const DSPDescription g_compressor{.name = "SMIX Compressor",
                                            .type = DSPTypeCompressor,
                                            .parameters = COMPRESSOR_PARAMETERS,
                                            .make = makeUnit<DSPCompressor>};
constinit const DSPDescription g_normalize{.name = "SMIX Normalize",
                                           .type = DSPTypeNormalize,
                                           .parameters = NORMALIZE_PARAMETERS,
                                           .make = makeUnit<DSPNormalize>};
constinit const DSPDescription g_distortion{.name = "SMIX Distortion",
                                            .type = DSPTypeDistortion,
                                            .parameters = DISTORTION_PARAMETERS,
                                            .make = makeUnit<DSPDistortion>};

}  // namespace Smix
