#pragma once
#include <vector>

#include "Base/Time.h"
#include "Base/Types.h"

// What sounds are made of: samples from -1 to 1, notes, noise and filters.

constexpr u32 WAVE_RATE = 44100;
using Wave = std::vector<f32>;

inline Wave WaveCreate(f32 seconds) {
    return Wave(static_cast<std::size_t>(seconds * WAVE_RATE));
}
void WaveAdd(Wave* wave, const Wave& part, f32 atSecond, f32 gain);  // what doesn't fit is left out
void WaveFade(Wave* wave, f32 inSeconds, f32 outSeconds);
void WaveScale(Wave* wave, f32 peak);   // to this loudest sample
void WaveLevel(Wave* wave, f32 level);  // to this root mean square; peaks are held down
void WaveSoften(Wave* wave, f32 gain);  // louder, with the peaks held down

struct WaveMode {
    f32 frequency;
    f32 gain;
    f32 decay;  // seconds until a third is left
};
Wave WaveStrike(std::initializer_list<WaveMode> modes, f32 seconds);
Wave WavePluck(f32 frequency, f32 seconds, f32 softness, u32 seed);  // a string; softness 0 to 1
Wave WaveBlow(f32 frequency, f32 seconds, f32 brightness);           // 0.2: a flute, 0.7: a horn

// Lets through what lies around a frequency, that may change from sample to sample.
class CWaveFilter {
public:
    explicit CWaveFilter(f32 width) : m_width(width) {}  // 0 to 2: narrow to wide
    f32 Band(f32 in, f32 frequency);
    f32 Low(f32 in, f32 frequency) { return Band(in, frequency), m_low; }

private:
    f32 m_width;
    f32 m_low = 0;
    f32 m_band = 0;
};

class CWaveNoise {
public:
    explicit CWaveNoise(u32 seed) : m_random(seed) {}
    f32 operator()() { return m_random.Float() * 2 - 1; }

private:
    CRandom m_random;
};
