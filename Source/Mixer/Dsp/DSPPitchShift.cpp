/*
 * Shifts pitch in the frequency domain, with separate state for each channel. runChannel queues
 * samples one at a time and calls runWindow whenever a quarter of a window is new; runWindow
 * analyses, moves the bands and adds the result to a running sum, from which the next quarter is
 * played. So the sound comes out one window late, 1024 samples at that size. The work arrays are
 * shared by the channels, which run one after another, and settings change under the mixer lock.
 */
#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

#include "Mixer/Dsp/EffectInternal.h"
#include "Mixer/Dsp/Fft.h"

// Changes the pitch and not the speed. Four overlapping windows are transformed; how the phase of each band has moved
// on since the last one tells its exact frequency, and the bands are put together again at other frequencies.

namespace Smix {

namespace {

constexpr f32 PI = std::numbers::pi_v<f32>;
constexpr i32 MIN_LOG2 = 8, MAX_LOG2 = 12, MAX_SIZE = 1 << MAX_LOG2;
constexpr i32 OVERLAP = 4;  // whatever is asked for

constexpr DSPParameterDesc PARAMETERS[] = {
    {0.5f, 2, 1, "Pitch", "x",
     "Pitch value.  0.5 to 2.0.  Default = 1.0. 0.5 = one octave down, 2.0 = one octave up.  1.0 does not change the "
     "pitch."},
    {256, 4096, 1024, "FFT size", "",
     "FFT window size.  256, 512, 1024, 2048, 4096.  Default = 1024.  Increase this to reduce 'smearing'.  This effect "
     "is a warbling sound similar to when an mp3 is encoded at very low bitrates."},
    {1, 32, 4, "Overlap", "",
     "Window overlap.  1 to 32.  Default = 4.  Increase this to reduce 'tremolo' effect.  Increasing it by a factor of "
     "2 doubles the CPU usage."},
    {0, 16, 0, "Max channels", "channels",
     "Maximum channels supported.  0 to 16.  0 = same as smix's default output polyphony, 1 = mono, 2 = stereo etc.  "
     "See remarks for more.  Default = 0.  It is suggested to leave at 0!"},
};

// clearChannels wipes this with memset, so it must stay plain data for which all zero bytes are a
// valid empty state.
struct PitchShiftChannel {  // of one channel
    f32 in[MAX_SIZE], out[MAX_SIZE];
    f32 lastPhase[MAX_SIZE / 2 + 1], phase[MAX_SIZE / 2 + 1];
    f32 sum[MAX_SIZE];
    i32 rover;  // in both queues
    bool isPitchNew;
};

class DSPPitchShift : public DSPEffect {
public:
    i32 onReset() override {
        const MixerLock lock(m_graph);
        clearChannels();
        return ResultOk;
    }
    i32 onSetParameter(i32 index, f32 value) override;
    i32 onGetParameter(i32 index, f32* value, char* text) override {
        switch (index) {
            case PITCH:
                return show(m_pitch, value, text);
            case SIZE:
                return show(static_cast<f32>(1 << m_log2Size), value, text, "%.0f");
            case OVERLAPS:
                return show(OVERLAP, value, text, "%.0f");
            default:
                return show(static_cast<f32>(m_maxChannels), value, text, "%.0f");
        }
    }

protected:
    void run(const f32* in, f32* out, u32 frames, i32 channels, u32 heard) override;

private:
    // The values are the indices of PARAMETERS, so both must keep the same order.
    enum ESetting : i32 { PITCH, SIZE, OVERLAPS, MAX_CHANNELS };
    void clearChannels() {
        if (m_channels)
            std::memset(static_cast<void*>(m_channels.data()), 0, m_channels.count() * sizeof(PitchShiftChannel));
    }
    void updateWindow();
    void runChannel(PitchShiftChannel& state, const f32* in, f32* out, u32 frames, i32 step);
    void runWindow(PitchShiftChannel& state);

    f32 m_pitch = 1;
    i32 m_log2Size = 0, m_maxChannels = 0;
    TBuffer<PitchShiftChannel> m_channels;
    f32 m_window[MAX_SIZE];
    f32 m_real[MAX_SIZE], m_imaginary[MAX_SIZE];
    f32 m_loudness[MAX_SIZE / 2 + 1], m_band[MAX_SIZE / 2 + 1];  // of the new sound; the band with its fraction
    const CosineTable& m_cosine = CosineTable::get();
};

i32 DSPPitchShift::onSetParameter(i32 index, f32 value) {
    const i32 maxChannels = index == MAX_CHANNELS ? static_cast<i32>(value) : m_maxChannels;
    // 0 asks for as many channels as the graph puts out. The count is checked on each call,
    // whichever parameter is set.
    const u32 count = static_cast<u32>(maxChannels ? maxChannels : m_graph->getFormat().outputChannels);
    const bool isResized = count != m_channels.count();
    TBuffer<PitchShiftChannel> made;
    const bool isMade = !isResized || made.alloc(count);

    // Memory is allocated before the lock is taken, and made outlives the lock, so the old states
    // are also freed after the mixer is let go.
    const MixerLock lock(m_graph);
    m_maxChannels = maxChannels;
    if (isResized) m_channels.swap(made);
    if (index == PITCH && value != m_pitch) {
        m_pitch = value;
        for (u32 i = 0; i < m_channels.count(); ++i)
            m_channels.data()[i].isPitchNew = true;
    }
    if (index == SIZE) {
        // Rounds up to a power of two: 1000 gives 1024, 1025 gives 2048, and anything above 4096
        // stays at 4096.
        i32 log2Size = MIN_LOG2;
        while (log2Size < MAX_LOG2 && static_cast<f32>(1 << log2Size) < value)
            ++log2Size;
        // Queued samples and phases fit one size only, so a new size starts from silence, while
        // setting the same size again leaves the sound alone.
        if (log2Size != m_log2Size) {
            m_log2Size = log2Size;
            updateWindow();
            clearChannels();
        }
    }
    return isMade ? ResultOk : ResultNoMemory;
}

void DSPPitchShift::updateWindow() {
    // Each sample is weighted by the window twice, before the transform and after the one back,
    // hence the root: at 1024 the scale is 1/32, which makes 1/1024 over both.
    const f32 size = static_cast<f32>(1 << m_log2Size), scale = 1 / std::sqrt(size * OVERLAP * 0.25f);
    for (i32 i = 0; i < 1 << m_log2Size; ++i)
        m_window[i] = (0.5f - 0.5f * std::cos(2 * PI * static_cast<f32>(i) / size)) * scale;
}

void DSPPitchShift::run(const f32* in, f32* out, u32 frames, i32 channels, u32 heard) {
    // The sound passes unchanged until a size is set, and whenever there are more channels than
    // states.
    if (static_cast<u32>(channels) > m_channels.count() || m_log2Size == 0) {
        pass(in, out, frames, channels);
        return;
    }
    for (i32 channel = 0; channel < channels; ++channel)
        if (isHeard(heard, channel))
            runChannel(m_channels.data()[channel], in + channel, out + channel, frames, channels);
}

void DSPPitchShift::runChannel(PitchShiftChannel& state, const f32* in, f32* out, u32 frames, i32 step) {
    // At 1024, late is 768: the queue keeps 768 older samples, and rover runs through the last
    // 256.
    const i32 size = 1 << m_log2Size, late = size - size / OVERLAP;
    f32 loudness = 0;
    for (u32 i = 0; i < frames; ++i)
        loudness += std::abs(in[i * step]);
    if (loudness < 0.001f) {  // silence costs nothing; what is left waits for more
        for (u32 i = 0; i < frames; ++i)
            out[i * step] = 0;
        return;
    }
    // Only a wiped state has rover 0, since a running one stays between late and size - 1.
    if (state.rover == 0) state.rover = late;
    for (; frames; --frames, in += step, out += step) {
        // The input is taken before the output is written, so in and out may be the same memory.
        state.in[state.rover] = *in;
        *out = state.out[state.rover - late];
        if (++state.rover < size) continue;
        state.rover = late;
        runWindow(state);
    }
}

void DSPPitchShift::runWindow(PitchShiftChannel& state) {
    const i32 size = 1 << m_log2Size, half = size / 2, hop = size / OVERLAP;
    if (state.isPitchNew) {
        std::fill_n(state.lastPhase, half + 1, 0.0f);
        std::fill_n(state.phase, half + 1, 0.0f);
        state.isPitchNew = false;
    }
    for (i32 i = 0; i < size; ++i)
        m_real[i] = m_window[i] * state.in[i];
    std::fill_n(m_imaginary, size, 0.0f);
    transformFourier(m_real, m_imaginary, m_log2Size);

    std::fill_n(m_loudness, half + 1, 0.0f);
    std::fill_n(m_band, half + 1, 0.0f);
    for (i32 i = 0; i <= half; ++i) {
        const f32 loudness = 2 * std::sqrt(m_real[i] * m_real[i] + m_imaginary[i] * m_imaginary[i]);
        const f32 phase = std::atan2(m_imaginary[i], m_real[i]);
        // A band moves on by i / OVERLAP turns; whole turns don't show.
        f32 moved = phase - state.lastPhase[i] - static_cast<f32>(i % OVERLAP) * (2 * PI / OVERLAP);
        state.lastPhase[i] = phase;
        // Brings the deviation to within half a turn either way, which stands for up to two bands.
        moved -= 2 * PI * std::round(moved / (2 * PI));
        const i32 to = static_cast<i32>(static_cast<f32>(i) * m_pitch + 0.5f);
        // This must not end the loop, because lastPhase of the higher bands has to be kept up to
        // date too. At pitch 2 and size 1024, bands above 256 drop out here.
        if (to > half) continue;
        m_loudness[to] += loudness;
        // Band 5 with moved at PI / 4 is really 5.5; at pitch 2 it lands in band 10 with 11 as its
        // frequency. When several bands land in one, their loudness adds up and the last frequency
        // wins.
        m_band[to] = (static_cast<f32>(i) + moved * OVERLAP / (2 * PI)) * m_pitch;
    }
    for (i32 i = 0; i <= half; ++i) {
        f32& phase = state.phase[i];  // in turns
        phase += m_band[i] / OVERLAP;
        phase -= std::trunc(phase);
        m_real[i] = m_loudness[i] * m_cosine(phase);
        // A cosine a quarter turn behind is the sine.
        m_imaginary[i] = m_loudness[i] * m_cosine(phase - 0.25f);
    }
    // Clears what the forward transform left in the mirrored upper bands. Only the real part is
    // used afterwards, and the factor 2 in the loudness makes up for the missing half.
    std::fill_n(m_real + half + 1, half - 1, 0.0f);
    std::fill_n(m_imaginary + half + 1, half - 1, 0.0f);
    // Swapping the real and imaginary arrays reverses the transform, and the real part of the
    // result still ends up in m_real.
    transformFourier(m_imaginary, m_real, m_log2Size);  // backward

    for (i32 i = 0; i < size; ++i)
        state.sum[i] += m_window[i] * m_real[i];
    // The first quarter now has its share from all four windows and is finished; the rest moves
    // down to receive more, with an empty quarter behind it.
    std::copy_n(state.sum, hop, state.out);
    std::copy(state.sum + hop, state.sum + size, state.sum);
    std::fill_n(state.sum + size - hop, hop, 0.0f);
    std::copy(state.in + hop, state.in + size, state.in);
}

}  // namespace

constinit const DSPDescription g_pitchShifter{.name = "SMIX Pitch Shifter",
                                              .type = DSPTypePitchShifter,
                                              .parameters = PARAMETERS,
                                              .make = makeUnit<DSPPitchShift>};

}  // namespace Smix
