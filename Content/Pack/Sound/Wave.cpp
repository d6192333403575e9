/*
 * Builds and shapes sound samples held in plain vectors of floats. WaveStrike, WavePluck and
 * WaveBlow each make a new wave and end by fading its edges, so that it starts and stops without a
 * click. The other free functions change a wave in place and keep its length. CWaveFilter differs
 * in that it carries state from sample to sample, so its input has to come in order.
 */
#include "Pack/Sound/Wave.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "Base/Math.h"

// The start is cut down to a whole sample. The second test in the loop drops what would run past
// the end, so the target never grows.
void WaveAdd(Wave* wave, const Wave& part, f32 atSecond, f32 gain) {
    const std::size_t first = static_cast<std::size_t>(atSecond * WAVE_RATE);
    for (std::size_t i = 0; i < part.size() && first + i < wave->size(); ++i)
        (*wave)[first + i] += part[i] * gain;
}

// Straight ramps that multiply where they overlap in a short wave. A length of 0 skips its ramp,
// as no position is below 0, so nothing is divided by it.
void WaveFade(Wave* wave, f32 inSeconds, f32 outSeconds) {
    const f32 in = inSeconds * WAVE_RATE, out = outSeconds * WAVE_RATE;
    for (std::size_t i = 0; i < wave->size(); ++i) {
        const f32 begin = static_cast<f32>(i), end = static_cast<f32>(wave->size() - i);
        if (begin < in) (*wave)[i] *= begin / in;
        if (end < out) (*wave)[i] *= end / out;
    }
}

void WaveScale(Wave* wave, f32 peak) {
    f32 loudest = 0;
    for (const f32 sample : *wave)
        loudest = std::max(loudest, std::abs(sample));
    for (f32& sample : *wave)
        sample *= peak / loudest;
}

void WaveLevel(Wave* wave, f32 level) {
    constexpr f32 HIGHEST = 0.95f;
    f64 power = 0;
    for (const f32 sample : *wave)
        power += f64{sample} * sample;
    const f32 gain = level / static_cast<f32>(std::sqrt(power / static_cast<f64>(wave->size())));
    // Quiet samples pass almost unchanged through tanh, while loud ones bend towards 0.95. The
    // level reached is therefore a little below the one asked for when there are high peaks.
    for (f32& sample : *wave)
        sample = HIGHEST * std::tanh(sample * gain / HIGHEST);
}

void WaveSoften(Wave* wave, f32 gain) {
    for (f32& sample : *wave)
        sample = std::tanh(sample * gain);
}

Wave WaveStrike(std::initializer_list<WaveMode> modes, f32 seconds) {
    Wave wave = WaveCreate(seconds);
    for (const WaveMode& mode : modes) {
        const f32 step = 2 * MATH_PI * mode.frequency / WAVE_RATE;
        for (std::size_t i = 0; i < wave.size(); ++i) {
            const f32 t = static_cast<f32>(i);
            wave[i] += mode.gain * std::sin(step * t) * std::exp(-t / (mode.decay * WAVE_RATE));
        }
    }
    WaveFade(&wave, 0.001f, 0.01f);
    return wave;
}

// A wave runs along the string and back, and loses its high tones at the ends.
Wave WavePluck(f32 frequency, f32 seconds, f32 softness, u32 seed) {
    const f32 period = WAVE_RATE / frequency - 0.5f;  // the mean below takes half a sample
    Wave string(static_cast<std::size_t>(period) + 2);
    CWaveNoise noise(seed);
    f32 last = 0;
    for (f32& sample : string) {
        last += (noise() - last) * (1 - softness);
        sample = last;
    }
    // A constant offset would pass the averaging below untouched and die away only by the loss, so
    // it is taken out first.
    const f32 mean = std::accumulate(string.begin(), string.end(), 0.0f) / static_cast<f32>(string.size());
    for (f32& sample : string)
        sample -= mean;
    Wave wave = WaveCreate(seconds);
    // The loss applies once per period, and there are frequency * seconds periods: by the end
    // about 0.001^(1/1.3), or 0.005, is left.
    const f32 loss = std::pow(0.001f, 1 / (frequency * seconds * 1.3f));
    for (std::size_t i = 0; i < wave.size(); ++i) {
        const f32 place = static_cast<f32>(i) - period;
        const auto at = [&](f32 position) {
            const std::size_t index = static_cast<std::size_t>(position);
            const f32 part = position - static_cast<f32>(index);
            return wave[index] * (1 - part) + wave[index + 1] * part;
        };
        // The first period comes from the noise, later ones from the wave itself one period back.
        // At 441 Hz the period is 99.5 samples, so samples 0 to 100 are noise.
        wave[i] = place < 1 ? string[std::min(i, string.size() - 1)] : loss * (at(place) + at(place - 1)) / 2;
    }
    WaveFade(&wave, 0.002f, seconds / 4);
    return wave;
}

// Many overtones, of which the higher ones come later.
Wave WaveBlow(f32 frequency, f32 seconds, f32 brightness) {
    constexpr u32 TONES = 8;
    Wave wave = WaveCreate(seconds);
    for (std::size_t i = 0; i < wave.size(); ++i) {
        const f32 t = static_cast<f32>(i) / WAVE_RATE;
        const f32 phase = 2 * MATH_PI * (frequency * t - 0.06f * std::cos(2 * MATH_PI * 5 * t));
        const f32 force = brightness * std::min(t / 0.12f, 1.0f);
        f32 gain = 1;
        // Overtone n gets force to the power n. Halfway through the rise with brightness 0.7,
        // force is 0.35: the first tone has 0.35, the second only 0.12.
        for (u32 tone = 1; tone <= TONES; ++tone)
            wave[i] += std::sin(phase * static_cast<f32>(tone)) * (gain *= force);
    }
    WaveFade(&wave, 0.04f, 0.15f);
    return wave;
}

// The cap at 7000 Hz keeps step below 1 (about 0.96), since the feedback grows unstable with large
// steps. Low calls this too, so a sample goes through one of the two, not both.
f32 CWaveFilter::Band(f32 in, f32 frequency) {
    const f32 step = 2 * std::sin(MATH_PI * std::min(frequency, 7000.0f) / WAVE_RATE);
    m_low += step * m_band;
    m_band += step * (in - m_low - m_width * m_band);
    return m_band;
}
