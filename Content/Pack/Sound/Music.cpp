#include <algorithm>
#include <array>
#include <cmath>

#include "Pack/Sound/Sounds.h"

// A slow piece for a harp and a low string, in D minor with a bright sixth. Notes are numbers of half tones
// from the D below the middle C.

namespace {

constexpr f32 BEAT = 60 / 69.0f;  // seconds
constexpr u32 BEATS_PER_BAR = 4;
constexpr i32 REST = -100;

struct Bar {
    std::array<i32, 4> chord;   // played up and down in quavers; the first is also the bass
    std::array<i32, 4> melody;  // a crotchet each
};
constexpr Bar s_bars[] = {
    {{0, 7, 12, 15}, {REST, REST, REST, REST}}, {{0, 7, 12, 17}, {REST, REST, REST, REST}},
    {{0, 7, 12, 15}, {24, REST, 22, 19}},       {{-2, 5, 10, 14}, {22, REST, REST, 17}},
    {{3, 10, 15, 19}, {19, 22, 24, REST}},      {{5, 9, 12, 17}, {21, REST, 17, REST}},
    {{0, 7, 12, 15}, {24, REST, 26, 27}},       {{-2, 5, 10, 14}, {26, 22, REST, REST}},
    {{-4, 3, 8, 12}, {24, REST, 20, 24}},       {{-2, 5, 10, 14}, {22, REST, 26, REST}},
    {{3, 10, 15, 19}, {27, 26, 22, 19}},        {{5, 9, 12, 17}, {21, REST, REST, REST}},
    {{0, 7, 12, 15}, {24, REST, 22, 19}},       {{-2, 5, 10, 14}, {17, REST, 14, REST}},
    {{3, 7, 10, 15}, {15, 19, 22, REST}},       {{0, 7, 12, 17}, {19, REST, REST, REST}},
    {{0, 7, 12, 15}, {REST, REST, REST, REST}}, {{0, 7, 12, 12}, {REST, REST, REST, REST}},
};
constexpr u32 BARS = std::size(s_bars);

f32 GetFrequency(i32 note) {
    return 146.832f * std::exp2(static_cast<f32>(note) / 12);
}

// A hall: echoes that come back again and again, each at its own time, and are smeared after that.
Wave Echo(const Wave& dry, u32 spread) {
    Wave wet(dry.size());
    for (const u32 delay : {1557u, 1617u, 1491u, 1422u}) {
        Wave line(delay + spread);
        f32 soft = 0;
        for (std::size_t i = 0; i < dry.size(); ++i) {
            f32& echo = line[i % line.size()];
            wet[i] += echo / 4;
            soft += (echo - soft) * 0.6f;
            echo = dry[i] + soft * 0.86f;
        }
    }
    for (const u32 delay : {556u, 441u, 341u}) {
        Wave line(delay + spread);
        for (std::size_t i = 0; i < wet.size(); ++i) {
            f32& held = line[i % line.size()];
            const f32 out = held - 0.5f * wet[i];
            held = wet[i] + 0.5f * out;
            wet[i] = out;
        }
    }
    return wet;
}

}  // namespace

Sound MakeMusic() {
    const f32 seconds = BEAT * BEATS_PER_BAR * BARS + 3;
    Sound music{WaveCreate(seconds), WaveCreate(seconds)};
    u32 seed = 1;
    const auto play = [&](i32 note, f32 at, f32 length, f32 softness, f32 gain, f32 side) {  // side: 0 left to 1 right
        if (note == REST) return;
        const Wave tone = WavePluck(GetFrequency(note), length, softness, seed++);
        WaveAdd(&music.left, tone, at, gain * std::sqrt(1 - side));
        WaveAdd(&music.right, tone, at, gain * std::sqrt(side));
    };
    for (u32 bar = 0; bar < BARS; ++bar) {
        const f32 start = BEAT * BEATS_PER_BAR * static_cast<f32>(bar);
        const Bar& notes = s_bars[bar];
        play(notes.chord[0] - 12, start, 3.5f, 0.85f, 0.9f, 0.5f);
        constexpr u32 FIGURE[] = {0, 1, 2, 3, 2, 1, 2, 1};
        for (u32 i = 0; i < std::size(FIGURE); ++i) {
            const f32 late = 0.012f * static_cast<f32>(seed % 3);  // by hand
            play(notes.chord[FIGURE[i]], start + BEAT / 2 * static_cast<f32>(i) + late, 2, 0.6f, i ? 0.35f : 0.45f,
                 0.35f);
        }
        for (u32 beat = 0; beat < BEATS_PER_BAR; ++beat)
            play(notes.melody[beat], start + BEAT * static_cast<f32>(beat), 2.6f, 0.45f, 0.6f, 0.62f);
    }
    Wave both = music.left;
    WaveAdd(&both, music.right, 0, 1);
    WaveAdd(&music.left, Echo(both, 0), 0, 0.16f);
    WaveAdd(&music.right, Echo(both, 23), 0, 0.16f);
    for (Wave* side : {&music.left, &music.right}) {
        WaveFade(side, 0.01f, 2.5f);
        WaveScale(side, 1);
        WaveSoften(side, 2.5f);
        WaveScale(side, 0.7f);
    }
    return music;
}
