/*
 * Two echoes that keep past sound in ring buffers and feed part of what they read back into them.
 * The first holds all channels interleaved in one 16-bit line with a common position; the second
 * has a float line and a position for each of two sides. Setting a parameter allocates a new line
 * before taking the mixer lock and swaps it in under the lock, together with the settings that run
 * reads. Both remember which channels were heard last, so that a channel that comes or goes does
 * not replay old sound.
 */
#include <algorithm>
#include <cstring>

#include "Mixer/Dsp/EffectInternal.h"

namespace Smix {

namespace {

constexpr f32 FROM_16 = 1.0f / 32767;

// The product is cut to a whole number before the division: 500 ms at 48000 Hz gives 24000000 /
// 1000 = 24000 frames. At least one frame is returned, so a line has a length to wrap at even
// while the delay is still 0.
u32 getFrames(f32 ms, i32 rate) {
    return std::max(static_cast<u32>(ms * static_cast<f32>(rate)) / 1000, 1u);
}

constexpr DSPParameterDesc ECHO_PARAMETERS[] = {
    {1, 5000, 500, "Delay", "ms", "Echo delay in ms.  10  to 5000.  Default = 500."},
    {0, 1, 0.5f, "Decay", "%", "Echo decay per delay.  0 to 1.  1.0 = No decay, 0.0 = total decay.  Default = 0.5."},
    {0, 16, 0, "Max channels", "channels",
     "Maximum channels supported.  0 to 16.  0 = same as smix's default output polyphony, 1 = mono, 2 = stereo etc.  "
     "Default = 0.  It is suggested to leave at 0!"},
    {0, 1, 1, "Drymix", "%", "Volume of original signal to pass to output.  0.0 to 1.0. Default = 1.0."},
    {0, 1, 1, "Wetmix", "%", "Volume of echo delay signal to pass to output.  0.0 to 1.0. Default = 1.0."},
};

// The line holds all channels, in 16 bits.
class DSPEcho : public DSPEffect {
public:
    i32 onReset() override {
        const MixerLock lock(m_graph);
        clearLine();
        return ResultOk;
    }
    i32 onSetParameter(i32 index, f32 value) override;
    i32 onGetParameter(i32 index, f32* value, char* text) override {
        if (index == 0) return show(m_delay, value, text);
        if (index == 2) return show(static_cast<f32>(m_maxChannels), value, text, "%.0f");
        return show(index == 1 ? m_decay : index == 3 ? m_dryMix : m_wetMix, value, text, "%.1f", 100);
    }

protected:
    void run(const f32* in, f32* out, u32 frames, i32 channels, u32 heard) override;
    // With the mask at zero, each channel heard in the next run counts as changed and has its part
    // of the line wiped.
    void onUnheard() override { m_heard = 0; }

private:
    void clearLine() {
        if (m_line) std::memset(m_line.data(), 0, m_line.count() * sizeof(i16));
        m_position = 0;
    }
    f32 m_delay = 0, m_decay = 0, m_dryMix = 0, m_wetMix = 0;  // ms, 0 to 1
    i32 m_maxChannels = 0;
    TBuffer<i16> m_line;
    u32 m_frames = 0, m_position = 0;
    i32 m_lineChannels = 0;  // that it has room for
    i32 m_channels = 0;      // that it holds
    u32 m_heard = 0xFFFF;
};

i32 DSPEcho::onSetParameter(i32 index, f32 value) {
    const MixFormat& format = m_graph->getFormat();
    const f32 delay = index == 0 ? value : m_delay;
    const i32 maxChannels = index == 2 ? static_cast<i32>(value) : m_maxChannels;
    // Zero channels means as many as the output has.
    const i32 lineChannels = maxChannels ? maxChannels : format.outputChannels;
    const u32 frames = getFrames(delay, format.rate);
    // A change of decay or mix keeps the line and its echoes. A missing line is asked for again on
    // each call, whichever parameter is set.
    const bool isResized = delay != m_delay || lineChannels != m_lineChannels || !m_line;
    TBuffer<i16> line;
    const bool isMade = !isResized || line.alloc(std::size_t{frames} * lineChannels);

    // The lock is declared after the new line and so is released first. The old line, swapped into
    // the local buffer, is therefore freed outside the lock.
    const MixerLock lock(m_graph);
    m_delay = delay;
    m_maxChannels = maxChannels;
    if (index == 1) m_decay = value;
    if (index == 3) m_dryMix = value;
    if (index == 4) m_wetMix = value;
    if (isResized) {
        m_line.swap(line);
        m_frames = frames;
        m_lineChannels = lineChannels;
        m_position = 0;
    }
    // A failed allocation is reported only after the new settings have been stored.
    return isMade ? ResultOk : ResultNoMemory;
}

void DSPEcho::run(const f32* in, f32* out, u32 frames, i32 channels, u32 heard) {
    // The samples lie as close as the current channel count allows, so a line made for 6 channels
    // also serves 2, but not 8. Without enough room the sound goes through unchanged.
    if (!m_line || m_lineChannels < channels) {
        pass(in, out, frames, channels);
        return;
    }
    // The channel count is the stride of the line. With another stride old samples would turn up
    // on the wrong channels, so the line is emptied.
    if (channels != m_channels) {
        m_channels = channels;
        clearLine();
    }
    if (const u32 changed = (heard ^ m_heard) & ((1u << channels) - 1)) {  // they begin with silence
        for (u32 i = 0; i < m_frames; ++i)
            for (i32 channel = 0; channel < channels; ++channel)
                if (isHeard(changed, channel)) m_line.data()[i * channels + channel] = 0;
    }
    m_heard = heard;
    while (frames) {
        // A run stops at the end of the line. With 24000 frames, position 23900 and a block of
        // 1024, the first round does 100 frames and the second does 924 from position 0.
        const u32 count = std::min(frames, m_frames - m_position);
        for (i32 channel = 0; channel < channels; ++channel) {
            if (!isHeard(heard, channel)) continue;
            i16* line = m_line.data() + m_position * channels + channel;
            for (u32 i = channel; i < count * channels; i += channels, line += channels) {
                // The input is read before the output is written, since both may be the same
                // buffer.
                const f32 x = in[i], delayed = *line * FROM_16;
                out[i] = x * m_dryMix + delayed * m_wetMix;
                // The line takes the input at full level plus the decayed old sample: with a decay
                // of 0.5 a click of 1 comes back as 1, 0.5, 0.25 and so on, before the wet mix.
                // The sum can leave the range of 16 bits, so it is clamped before the cast.
                const f32 next = x + delayed * m_decay;
                *line = static_cast<i16>(next > 1 ? 32767 : next < -1 ? -32768 : static_cast<i32>(next * 32767));
            }
        }
        // The position moves on only after all channels are done, as they share it.
        m_position = (m_position + count) % m_frames;
        in += count * channels;
        out += count * channels;
        frames -= count;
    }
}

constexpr DSPParameterDesc IT_ECHO_PARAMETERS[] = {
    {0, 100, 50, "WetDryMix", "",
     "Ratio of wet (processed) signal to dry (unprocessed) signal. Must be in the range from 0.0 through 100.0 (all "
     "wet). The default value is 50."},
    {0, 100, 50, "Feedback", "%",
     "Percentage of output fed back into input, in the range from 0.0 through 100.0. The default value is 50."},
    {1, 2000, 500, "LeftDelay", "ms",
     "Delay for left channel, in milliseconds, in the range from 1.0 through 2000.0. The default value is 500 ms."},
    {1, 2000, 500, "RightDelay", "ms",
     "Delay for right channel, in milliseconds, in the range from 1.0 through 2000.0. The default value is 500 ms."},
    {0, 1, 0, "PanDelay", "",
     "Value that specifies whether to swap left and right delays with each successive echo. The default value is zero, "
     "meaning no swap. Possible values are defined as 0.0 (equivalent to FALSE) and 1.0 (equivalent to TRUE)."},
};

// Echoes the first two channels, each with a delay of its own. The swapping of the delays is only kept.
class DSPITEcho : public DSPEffect {
public:
    i32 onReset() override {
        const MixerLock lock(m_graph);
        for (Side& side : m_sides)
            side.clear();
        return ResultOk;
    }
    i32 onSetParameter(i32 index, f32 value) override;
    i32 onGetParameter(i32 index, f32* value, char* text) override {
        switch (index) {
            case 0:
                return show(m_wet * 100, value, text, "%.1f");
            case 1:
                return show(m_feedback * 100, value, text, "%.1f");
            case 2:
            case 3:
                return show(m_sides[index - 2].delay, value, text);
            default:
                return show(m_isSwapping ? 1 : 0, value, text, m_isSwapping ? "on" : "off");
        }
    }

protected:
    void run(const f32* in, f32* out, u32 frames, i32 channels, u32 heard) override;
    void onUnheard() override { m_heard = 0; }

private:
    struct Side {
        void clear() {
            if (line) std::memset(line.data(), 0, line.count() * sizeof(f32));
            position = 0;
        }
        f32 delay = 0;  // ms
        TBuffer<f32> line;
        u32 position = 0;
    };
    f32 m_wet = 0, m_feedback = 0;  // 0 to 1
    bool m_isSwapping = false;
    Side m_sides[2];
    u32 m_heard = 0xFFFF;
};

i32 DSPITEcho::onSetParameter(i32 index, f32 value) {
    // Both delays are gathered here, the new one and the kept one, so that a single loop can
    // decide which lines need replacing.
    const f32 delays[] = {index == 2 ? value : m_sides[0].delay, index == 3 ? value : m_sides[1].delay};
    TBuffer<f32> lines[2];
    bool isResized[2] = {}, isMade = true;
    for (const i32 i : {0, 1}) {
        if (delays[i] == 0) continue;  // not set yet
        isResized[i] = delays[i] != m_sides[i].delay || !m_sides[i].line;
        if (isResized[i]) isMade = lines[i].alloc(getFrames(delays[i], m_graph->getFormat().rate)) && isMade;
    }
    const MixerLock lock(m_graph);
    if (index == 0) m_wet = value / 100;
    if (index == 1) m_feedback = value / 100;
    if (index == 4) m_isSwapping = value >= 0.5f;
    for (const i32 i : {0, 1}) {
        m_sides[i].delay = delays[i];
        if (isResized[i]) m_sides[i].line.swap(lines[i]);
    }
    // One new line empties both, so the two sides start again together. It also puts the position
    // back to 0, which may lie beyond the end of a shorter line.
    if (isResized[0] || isResized[1])
        for (Side& side : m_sides)
            side.clear();
    return isMade ? ResultOk : ResultNoMemory;
}

void DSPITEcho::run(const f32* in, f32* out, u32 frames, i32 channels, u32 heard) {
    // Channels past the second go through dry. The first two are copied as well and written over
    // below if they are heard.
    if (channels > 2) pass(in, out, frames, channels);
    for (i32 channel = 0; channel < std::min(channels, 2); ++channel) {
        Side& side = m_sides[channel];
        // Only the contents are wiped. The position can stay, as a silent line sounds the same
        // from any point.
        if (isHeard(heard ^ m_heard, channel) && side.line)
            std::memset(side.line.data(), 0, side.line.count() * sizeof(f32));
        const f32* x = in + channel;
        f32* y = out + channel;
        if (!isHeard(heard, channel)) continue;
        for (u32 i = 0; i < frames; ++i, x += channels, y += channels) {
            const f32 now = *x;
            if (!side.line) {
                *y = now;
                continue;
            }
            f32& delayed = side.line.data()[side.position];
            *y = now * (1 - m_wet) + m_wet * delayed;
            // The sample just played makes room for the new one, so the line length is the delay.
            // With a wet share and a feedback of 0.5 a click of 1 gives 0.5 at once, 0.5 after one
            // delay and 0.25 after two.
            delayed = now + delayed * m_feedback;
            if (++side.position == side.line.count()) side.position = 0;
        }
    }
    m_heard = heard;
}

}  // namespace

constinit const DSPDescription g_echo{
    .name = "SMIX Echo", .type = DSPTypeEcho, .parameters = ECHO_PARAMETERS, .make = makeUnit<DSPEcho>};
constinit const DSPDescription g_itEcho{
    .name = "SMIX IT Echo", .type = DSPTypeItEcho, .parameters = IT_ECHO_PARAMETERS, .make = makeUnit<DSPITEcho>};

}  // namespace Smix
