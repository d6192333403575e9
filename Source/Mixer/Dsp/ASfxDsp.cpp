#include "Mixer/Dsp/ASfxDsp.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

namespace Smix {

namespace {

constexpr f32 ALL_PASS = 0.63f;
constexpr f32 ALL_PASS_SECONDS[] = {0.0059f, 0.0077f};
constexpr f32 LATE_SECONDS = 0.0187f, LATE_RATIO = 1.29f;  // of the second late tap, and of each to the one before
constexpr f32 EARLY_SECONDS = 0.005f, EARLY_RATIO = 1.59f;
constexpr f32 LINE_SECONDS = 0.061f, LINE_RATIO = 1.32f;
constexpr f32 OUTPUT_SECONDS = 0.0015f, OUTPUT_RATIO = 1.47f;
constexpr f32 LONGEST_DELAYS = 0.4f;  // of reflections and reverb together

f32 power(f32 base, i32 exponent) {
    return std::pow(base, static_cast<f32>(exponent));
}

}  // namespace

bool SfxRing::alloc(u32 frames) {
    const u32 size = std::bit_floor(frames + 1) * 2;
    m_mask = size - 1;
    m_write = 0;
    return m_data.alloc(size);
}

void SfxRing::clear() {
    std::memset(m_data.data(), 0, m_data.count() * sizeof(f32));
}

i32 ASfxDsp::init(f32 rate, u32 blockLength) {
    m_rate = rate;
    const auto frames = [rate](f32 seconds) { return static_cast<u32>(seconds * rate); };
    bool isMade = m_feed.alloc(blockLength) &&
                  m_main.alloc(frames(LATE_SECONDS * power(LATE_RATIO, SFX_LINES - 2) + LONGEST_DELAYS));
    for (i32 i = 0; i < SFX_LINES - 1; ++i)
        m_earlyTaps[i] = frames(EARLY_SECONDS * power(EARLY_RATIO, i));
    isMade = isMade && m_early.alloc(m_earlyTaps[SFX_LINES - 2]);
    for (const i32 i : {0, 1}) {
        m_allPassDelays[i] = frames(ALL_PASS_SECONDS[i]);
        isMade = isMade && m_allPasses[i].alloc(m_allPassDelays[i]);
    }
    setLineDelays(LINE_SECONDS);
    for (i32 i = 0; i < SFX_LINES; ++i) {
        Line& line = m_lines[i];
        line.outputTap = static_cast<u32>(OUTPUT_SECONDS * power(OUTPUT_RATIO, i) * rate + 0.5f);
        isMade = isMade && line.ring.alloc(std::max(line.delay.m_frames, line.outputTap));
        line.damping.m_target = 0.4f;
        line.decay.m_target = 0.32f;
        line.delay.m_last = line.delay.m_frames;
    }
    setReflectionsDelay(0.04f);
    setLateDelay(0.06f);
    for (SfxTap& tap : m_taps)
        tap.m_last = tap.m_frames;
    m_input.m_target = 0.98f;
    m_mixing.m_target = 1;
    m_lineInput.m_target = 0.25f;
    return isMade ? ResultOk : ResultNoMemory;
}

void ASfxDsp::clear() {
    for (SfxRing* ring : {&m_main, &m_early, &m_allPasses[0], &m_allPasses[1]})
        ring->clear();
    for (Line& line : m_lines) {
        line.ring.clear();
        line.state = 0;
    }
    m_low1 = m_low2 = m_shelf1 = m_shelf2 = 0;
}

void ASfxDsp::setReflectionsDelay(f32 seconds) {
    m_taps[0].m_frames = std::max(static_cast<u32>(seconds * m_rate), 1u);
}

void ASfxDsp::setLateDelay(f32 seconds) {
    m_taps[1].m_frames = std::max(static_cast<u32>(seconds * m_rate), 1u);
    for (i32 i = 0; i < SFX_LINES - 1; ++i)
        m_taps[2 + i].m_frames = static_cast<u32>((seconds + LATE_SECONDS * power(LATE_RATIO, i)) * m_rate);
}

void ASfxDsp::setLineDelays(f32 firstSeconds) {
    for (i32 i = 0; i < SFX_LINES; ++i) {
        m_lines[i].seconds = firstSeconds * power(LINE_RATIO, i);
        m_lines[i].delay.m_frames = static_cast<u32>(m_lines[i].seconds * m_rate + 0.5f);
    }
}

f32 ASfxDsp::filterInput(f32 x, f32 weight) {
    m_low1 += weight * (x - m_low1);
    m_low2 += weight * (m_low1 - m_low2);
    if (!m_hasShelf) return m_low2;
    const f32 y = m_shelf.b0 * m_low2 + m_shelf1;
    m_shelf1 = m_shelf.b1 * m_low2 + m_shelf.back1 * y + m_shelf2;
    m_shelf2 = m_shelf.b2 * m_low2 + m_shelf.back2 * y;
    return y;
}

f32 ASfxDsp::reflect(f32 x) {
    for (const i32 i : {0, 1}) {
        SfxRing& ring = m_allPasses[i];
        ring.advance();
        const f32 y = ring.at(m_allPassDelays[i]) - x * ALL_PASS;
        ring.m_data.data()[ring.m_write] = x + y * ALL_PASS;
        x = y;
    }
    return x;
}

void ASfxDsp::process(const f32* in, f32* out, i32 channels, u32 frames, f32 dryGain, u32 heard) {
    for (u32 i = 0; i < frames; ++i) {
        f32 sum = 0;
        for (i32 channel = 0; channel < channels; ++channel)
            sum += in[i * channels + channel];
        m_feed.data()[i] = sum;
    }
    for (SfxTap& tap : m_taps)
        tap.begin();
    for (SfxRamp* ramp : {&m_input, &m_mixing, &m_lineInput, &m_reflectionsGain, &m_reverbGain})
        ramp->begin();
    for (Line& line : m_lines) {
        line.delay.begin();
        line.decay.begin();
        line.damping.begin();
    }

    const i32 share = SFX_LINES / channels;  // of the lines, for each channel
    for (u32 frame = 0; frame < frames; ++frame, in += channels, out += channels) {
        const f32 part = static_cast<f32>(frame) / static_cast<f32>(frames);
        m_main.push(filterInput(m_feed.data()[frame], m_input.at(part)));

        f32 early[SFX_LINES];
        early[0] = reflect(m_taps[0].read(m_main, part) * m_reflectionsGain.at(part));
        m_early.push(early[0]);
        for (i32 i = 1; i < SFX_LINES; ++i)
            early[i] = m_early.at(m_earlyTaps[i - 1]);

        f32 x[SFX_LINES];
        const f32 reverbGain = m_reverbGain.at(part), lineInput = m_lineInput.at(part);
        for (i32 i = 0; i < SFX_LINES; ++i) {
            Line& line = m_lines[i];
            line.ring.advance();
            const f32 fresh = m_taps[i + 1].read(m_main, part) * reverbGain;
            const f32 old = line.ring.at(line.delay.m_old) * line.decay.m_old;
            const f32 now = line.ring.at(line.delay.m_frames) * line.decay.m_current;
            const f32 input = lineInput * (fresh + old + (now - old) * part);
            line.state += line.damping.at(part) * (input - line.state);
            x[i] = line.state;
        }
        const f32 a = m_mixing.at(part);
        for (i32 step = 1; step < SFX_LINES; step *= 2)  // three rounds of pairs
            for (i32 i = 0; i < SFX_LINES; ++i) {
                if (i & step) continue;
                const f32 first = x[i], second = x[i + step];
                x[i] = first + a * second;
                x[i + step] = second - a * first;
            }
        for (i32 i = 0; i < SFX_LINES; ++i) {
            SfxRing& ring = m_lines[i].ring;
            ring.m_data.data()[ring.m_write] = x[(i + 1) % SFX_LINES];  // each line's sound goes on in the one before
        }

        for (i32 channel = 0; channel < channels; ++channel) {
            if (!(heard >> channel & 1)) continue;
            f32 sum = dryGain * in[channel];
            for (i32 i = 0; i < share; ++i) {
                const i32 line = channel + i * channels;
                sum += early[line] + m_lines[line].ring.at(m_lines[line].outputTap);
            }
            out[channel] = sum;
        }
    }
}

}  // namespace Smix
