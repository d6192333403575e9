#include <algorithm>
#include <cstring>

#include "Mixer/Dsp/EffectInternal.h"

// Chorus and flange: delays whose length swings.

namespace Smix {

namespace {

constexpr f32 FROM_16 = 1.0f / 32767;

i16 to16(f32 value) {
    return static_cast<i16>(std::clamp(value, -32768.0f, 32767.0f));
}

// The last frames of all channels in 16 bits, as a ring.
class SweptLine {
public:
    bool alloc(const MixFormat& format, f32 ms) {
        m_channels = format.maxInputChannels;
        const u32 frames = std::max(static_cast<u32>(ms * static_cast<f32>(format.rate) / 1000), MIN_FRAMES);
        return m_samples.alloc(std::size_t{frames + 1} * m_channels);
    }
    void setLength(u32 frames) {  // and begins with silence
        const u32 room = static_cast<u32>(m_samples.count()) / m_channels - 1;
        m_frames = std::clamp(frames, MIN_FRAMES, std::max(room, MIN_FRAMES));
        clear();
    }
    void clear() {
        std::memset(m_samples.data(), 0, m_samples.count() * sizeof(i16));
        m_position = 0;
    }
    // False for more channels than it has room for.
    bool begin(i32 channels) {
        if (channels > m_channels) return false;
        if (channels != m_step) clear();
        m_step = channels;
        return true;
    }
    void clearChannels(u32 which) {
        for (u32 i = 0; i <= m_frames; ++i)
            for (i32 channel = 0; channel < m_step; ++channel)
                if (which >> channel & 1) m_samples.data()[i * m_step + channel] = 0;
    }

    struct Tap {  // the two frames around it
        const i16* frame;
        f32 first, second;
        f32 get(i32 channel, i32 step) const { return frame[channel] * first + frame[channel + step] * second; }
    };
    Tap getTap(f32 offset) const {
        const u32 whole = static_cast<u32>(offset);
        const f32 part = offset - static_cast<f32>(whole);
        return {m_samples.data() + (whole + m_position) % m_frames * m_step, 1 - part, part};
    }
    i16* getFrame() { return m_samples.data() + m_position * m_step; }
    void advance() {
        // One frame behind the last repeats the first, so that no tap has to wrap.
        if (m_position == 0) std::copy_n(m_samples.data(), m_step, m_samples.data() + m_frames * m_step);
        if (++m_position == m_frames) m_position = 0;
    }
    u32 getLength() const { return m_frames; }

private:
    static constexpr u32 MIN_FRAMES = 4;
    TBuffer<i16> m_samples;
    i32 m_channels = 0;  // that there is room for
    i32 m_step = 0;      // that it holds
    u32 m_frames = MIN_FRAMES, m_position = 0;
};

class Sweep {
public:
    void setRate(f32 hz, i32 rate) { m_step = hz / static_cast<f32>(rate); }
    f32 get(f32 shift) const { return m_cosine(m_phase + shift) + 1; }  // 0 to 2
    void advance() {
        m_phase += m_step;
        if (m_phase >= 1) m_phase -= 1;  // a large phase would no longer take up small steps
    }

private:
    const CosineTable& m_cosine = CosineTable::get();
    f32 m_phase = 0, m_step = 0;  // turns
};

constexpr DSPParameterDesc CHORUS_PARAMETERS[] = {
    {0, 1, 0.5f, "Dry mix", "", "Volume of original signal to pass to output.  0.0 to 1.0. Default = 0.5."},
    {0, 1, 0.5f, "Wet mix tap 1", "", "Volume of 1st chorus tap.  0.0 to 1.0.  Default = 0.5."},
    {0, 1, 0.5f, "Wet mix tap 2", "",
     "Volume of 2nd chorus tap. This tap is 90 degrees out of phase of the first tap.  0.0 to 1.0.  Default = 0.5."},
    {0, 1, 0.5f, "Wet mix tap 3", "",
     "Volume of 3rd chorus tap. This tap is 90 degrees out of phase of the second tap.  0.0 to 1.0.  Default = 0.5."},
    {0, 100, 40, "Delay", "ms", "Chorus delay in ms.  0.1 to 100.0.  Default = 40.0 ms."},
    {0, 20, 0.8f, "Rate", "hz", "Chorus modulation rate in hz.  0.0 to 20.0.  Default = 0.8 hz."},
    {0, 1, 0.03f, "Depth", "", "Chorus modulation depth.  0.0 to 1.0.  Default = 0.03."},
    {0, 1, 0, "Feedback", "",
     "Chorus feedback.  Controls how much of the wet signal gets fed back into the chorus buffer.  0.0 to 1.0.  "
     "Default = 0.0."},
};

class DSPChorus : public DSPEffect {
public:
    i32 onCreate() override {
        return m_line.alloc(m_graph->getFormat(), 200) ? setDefaultParameters(*this) : ResultNoMemory;
    }
    i32 onReset() override {
        const MixerLock lock(m_graph);
        m_line.clear();
        return ResultOk;
    }
    i32 onSetParameter(i32 index, f32 value) override {
        const i32 rate = m_graph->getFormat().rate;
        const MixerLock lock(m_graph);
        const bool isResized = index == DELAY && value != m_settings[DELAY];
        m_settings[index] = value;
        if (isResized) m_line.setLength(2 * static_cast<u32>(value * static_cast<f32>(rate) * 0.001f));
        m_sweep.setRate(m_settings[RATE], rate);
        return ResultOk;
    }
    i32 onGetParameter(i32 index, f32* value, char* text) override { return show(m_settings[index], value, text); }

protected:
    void run(const f32* in, f32* out, u32 frames, i32 channels, u32 heard) override {
        if (!m_line.begin(channels)) {
            pass(in, out, frames, channels);
            return;
        }
        if (heard != m_heard) m_line.clearChannels(heard ^ m_heard);
        m_heard = heard;
        const f32 *wet = m_settings + WET, dry = m_settings[DRY] * 32768, feedback = m_settings[FEEDBACK];
        const f32 middle = static_cast<f32>(m_line.getLength() / 2);
        const f32 swing = static_cast<f32>(m_line.getLength()) * m_settings[DEPTH] / 2;
        for (; frames; --frames, in += channels, out += channels) {
            const SweptLine::Tap taps[] = {m_line.getTap(m_taps[0]), m_line.getTap(m_taps[1]),
                                           m_line.getTap(m_taps[2])};
            i16* stored = m_line.getFrame();
            for (i32 channel = 0; channel < channels; ++channel) {
                if (!isHeard(heard, channel)) continue;
                const f32 x = in[channel];
                f32 sum = dry * x;
                for (const i32 i : {0, 1, 2})
                    sum += wet[i] * taps[i].get(channel, channels);
                stored[channel] = to16(feedback * sum + x * 32767);
                out[channel] = sum * FROM_16;
            }
            m_line.advance();
            for (const i32 i : {0, 1, 2})
                m_taps[i] = middle + swing * m_sweep.get(0.25f * static_cast<f32>(i - 1));
            m_sweep.advance();
        }
    }
    void onUnheard() override { m_heard = 0; }

private:
    enum ESetting : i32 { DRY, WET, DELAY = 4, RATE, DEPTH, FEEDBACK };
    f32 m_settings[8] = {0, 0, 0, 0, -1};
    SweptLine m_line;
    Sweep m_sweep;
    f32 m_taps[3] = {};  // frames behind the oldest one
    u32 m_heard = 0xFFFF;
};

constexpr DSPParameterDesc FLANGE_PARAMETERS[] = {
    {0, 1, 0.45f, "Drymix", "%", "Volume of original signal to pass to output.  0.0 to 1.0. Default = 0.45."},
    {0, 1, 0.55f, "Wetmix", "%", "Volume of flange signal to pass to output.  0.0 to 1.0. Default = 0.55."},
    {0.01f, 1, 1, "Depth", "", "Flange depth.  0.01 to 1.0.  Default = 1.0."},
    {0, 20, 0.1f, "Rate", "hz", "Flange speed in hz.  0.0 to 20.0.  Default = 0.1."},
};

class DSPFlange : public DSPEffect {
public:
    i32 onCreate() override {
        return m_line.alloc(m_graph->getFormat(), 40) ? setDefaultParameters(*this) : ResultNoMemory;
    }
    i32 onReset() override {
        const MixerLock lock(m_graph);
        m_line.clear();
        return ResultOk;
    }
    i32 onSetParameter(i32 index, f32 value) override {
        const i32 rate = m_graph->getFormat().rate;
        const MixerLock lock(m_graph);
        const bool isResized = index == DEPTH && value != m_settings[DEPTH];
        m_settings[index] = value;
        if (isResized) m_line.setLength(static_cast<u32>(static_cast<f32>(rate) * value * 0.01f));
        m_sweep.setRate(m_settings[RATE], rate);
        return ResultOk;
    }
    i32 onGetParameter(i32 index, f32* value, char* text) override {
        return index <= WET ? show(m_settings[index], value, text, "%.1f", 100) : show(m_settings[index], value, text);
    }

protected:
    void run(const f32* in, f32* out, u32 frames, i32 channels, u32 heard) override {
        if (!m_line.begin(channels)) {
            pass(in, out, frames, channels);
            return;
        }
        const f32 dry = m_settings[DRY], wet = m_settings[WET] / 32768;
        const f32 swing = static_cast<f32>(m_line.getLength() - 1) * m_settings[DEPTH] / 2;
        for (; frames; --frames, in += channels, out += channels) {
            const SweptLine::Tap tap = m_line.getTap(m_tap);
            i16* stored = m_line.getFrame();
            for (i32 channel = 0; channel < channels; ++channel) {
                if (!isHeard(heard, channel)) continue;
                const f32 x = in[channel], delayed = tap.get(channel, channels);  // before it is written over
                stored[channel] = to16(x * 32768);
                out[channel] = wet * delayed + dry * x;
            }
            m_line.advance();
            m_tap = swing * m_sweep.get(-0.25f);
            m_sweep.advance();
        }
    }

private:
    enum ESetting : i32 { DRY, WET, DEPTH, RATE };
    f32 m_settings[4] = {};
    SweptLine m_line;
    Sweep m_sweep;
    f32 m_tap = 0;  // frames behind the oldest one
};

}  // namespace

constinit const DSPDescription g_chorus{
    .name = "SMIX Chorus", .type = DSPTypeChorus, .parameters = CHORUS_PARAMETERS, .make = makeUnit<DSPChorus>};
constinit const DSPDescription g_flange{
    .name = "SMIX Flange", .type = DSPTypeFlange, .parameters = FLANGE_PARAMETERS, .make = makeUnit<DSPFlange>};

}  // namespace Smix
