/*
 * Synthesizes the named effects and finds them by name. Most makers shape struck tones, filtered
 * noise or both, lay them over each other and pass the result to Finish, which sets the peak and
 * leaves the right side empty, so that SoundEncode treats it as mono. SoundFind hands out the
 * maker without running it; the sound is computed when the caller calls it. Fixed seeds keep the
 * noise the same from run to run.
 */
#include "Pack/Sound/Sounds.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "Base/Math.h"

// Both curves get the part of the sound that has passed, from 0 to just below 1, and are asked
// anew for each sample, so the pitch can sweep. They are plain function pointers, so a lambda with
// captures does not fit.
Wave MakeNoise(f32 seconds, f32 width, u32 seed, f32 (*loudness)(f32 part), f32 (*pitch)(f32 part)) {
    Wave wave = WaveCreate(seconds);
    CWaveNoise noise(seed);
    CWaveFilter filter(width);
    for (std::size_t i = 0; i < wave.size(); ++i) {
        const f32 part = static_cast<f32>(i) / static_cast<f32>(wave.size());
        wave[i] = filter.Band(noise(), pitch(part)) * loudness(part);
    }
    return wave;
}

namespace {

f32 Swell(f32 part) {  // up and down again
    return std::sin(part * MATH_PI);
}

Sound Finish(Wave wave, f32 peak) {
    WaveScale(&wave, peak);
    return {std::move(wave), {}};
}

Sound MakeTick() {
    return Finish(WaveStrike({{1900, 1, 0.006f}, {3350, 0.5f, 0.004f}, {720, 0.6f, 0.008f}}, 0.06f), 0.35f);
}

Sound MakePage() {
    // The sine flutters faster and faster and moves the loudness between 0.2 and 1 of the swell,
    // without a full gap.
    const auto loudness = [](f32 part) { return Swell(part) * (0.6f + 0.4f * std::sin(part * 37 + 5 * part * part)); };
    return Finish(MakeNoise(0.28f, 0.9f, 3, loudness, [](f32 part) { return 1800 + 3500 * part; }), 0.3f);
}

// The upper tones are no whole multiples of the lowest, which makes it ring like metal. The length
// follows the decay: 0.4 gives 1.4 seconds.
Wave Bell(f32 frequency, f32 decay) {
    return WaveStrike({{frequency, 1, decay},
                       {frequency * 2.76f, 0.35f, decay * 0.5f},
                       {frequency * 5.4f, 0.15f, decay * 0.25f},
                       {frequency * 0.502f, 0.2f, decay}},
                      decay * 3.5f);
}

Sound MakeChime() {
    // Long enough for the second bell, which starts at 0.11 and lasts 0.45 * 3.5, so it ends at
    // 1.685.
    Wave wave = WaveCreate(1.7f);
    WaveAdd(&wave, Bell(587.33f, 0.4f), 0, 1);
    WaveAdd(&wave, Bell(880, 0.45f), 0.11f, 0.9f);
    return Finish(std::move(wave), 0.4f);
}

Sound MakeRefuse() {
    Wave wave = WaveCreate(0.4f);
    // The same low note is struck twice, the second time a little weaker.
    const Wave note = WaveStrike({{196, 1, 0.05f}, {392, 0.4f, 0.03f}, {587, 0.2f, 0.02f}}, 0.2f);
    WaveAdd(&wave, note, 0, 1);
    WaveAdd(&wave, note, 0.13f, 0.9f);
    return Finish(std::move(wave), 0.4f);
}

Sound MakeCoin() {
    Wave wave = WaveCreate(0.7f);
    const auto coin = [](f32 pitch) {
        return WaveStrike({{3900 * pitch, 1, 0.09f}, {6150 * pitch, 0.7f, 0.07f}, {8300 * pitch, 0.4f, 0.04f}}, 0.5f);
    };
    // Three strikes at slightly different pitches, close enough to be heard as one handful; the
    // last ends at 0.62 of 0.7 seconds.
    WaveAdd(&wave, coin(1), 0, 1);
    WaveAdd(&wave, coin(1.13f), 0.07f, 0.8f);
    WaveAdd(&wave, coin(0.94f), 0.12f, 0.5f);
    return Finish(std::move(wave), 0.35f);
}

Sound MakeCloth() {
    // The root moves the top of the swell from the middle to a quarter, and the second factor
    // pulls it further forward.
    const auto loudness = [](f32 part) { return Swell(std::sqrt(part)) * (1 - part); };
    return Finish(MakeNoise(0.25f, 1.2f, 5, loudness, [](f32 part) { return 900 - 300 * part; }), 0.4f);
}

Sound MakeWood() {
    return Finish(WaveStrike({{310, 1, 0.035f}, {820, 0.7f, 0.025f}, {1490, 0.5f, 0.015f}, {2600, 0.2f, 0.008f}}, 0.2f),
                  0.5f);
}

Sound MakeMetal() {
    return Finish(
        WaveStrike({{870, 0.8f, 0.12f}, {2310, 1, 0.1f}, {3870, 0.7f, 0.08f}, {5530, 0.5f, 0.05f}, {6940, 0.4f, 0.03f}},
                   0.6f),
        0.4f);
}

Sound MakeSplash() {
    Wave wave = MakeNoise(
        0.7f, 1, 7, [](f32 part) { return std::exp(-6 * part); }, [](f32 part) { return 2600 - 1500 * part; });
    CRandom random(11);
    for (u32 i = 0; i < 9; ++i) {  // drops, each with a tone that rises
        Wave drop = WaveCreate(0.05f);
        const f32 pitch = 500 + 900 * random.Float();
        for (std::size_t k = 0; k < drop.size(); ++k) {
            const f32 t = static_cast<f32>(k) / WAVE_RATE;
            // The phase grows with the square of time, so the tone heard is pitch * (1 + 12 * t):
            // a drop that starts at 800 ends near 1280 after 0.05 seconds.
            drop[k] = std::sin(2 * MATH_PI * pitch * (1 + 6 * t) * t) * std::exp(-t * 70);
        }
        WaveAdd(&wave, drop, 0.05f + 0.5f * random.Float(), 0.25f);
    }
    // The noise starts at full loudness, so without the short fade it would begin with a click.
    WaveFade(&wave, 0.003f, 0.1f);
    return Finish(std::move(wave), 0.45f);
}

Sound MakeSwish() {
    // Squaring the swell narrows it, while the pitch climbs from 500 to 2700 in the middle and
    // falls back.
    return Finish(MakeNoise(
                      0.3f, 0.5f, 13, [](f32 part) { return Swell(part) * Swell(part); },
                      [](f32 part) { return 500 + 2200 * Swell(part); }),
                  0.4f);
}

// Also the drum in MakeMusic, the blow of BodySounds.cpp and the base of MakeFall, so a change
// here is heard in all of them.
Sound MakeThud() {
    Wave wave = WaveStrike({{62, 1, 0.07f}, {118, 0.6f, 0.04f}, {230, 0.2f, 0.02f}}, 0.35f);
    WaveAdd(&wave,
            MakeNoise(
                0.1f, 1.5f, 17, [](f32 part) { return std::exp(-7 * part); }, [](f32) { return 300.0f; }),
            0, 0.5f);
    return Finish(std::move(wave), 0.6f);
}

Sound MakeHorn() {
    Wave wave = WaveCreate(1.6f);
    WaveAdd(&wave, WaveBlow(146.83f, 0.4f, 0.72f), 0, 1);
    // A fifth above the first note, and it sets in 0.02 seconds before that one ends, so no gap is
    // heard.
    WaveAdd(&wave, WaveBlow(220, 1.2f, 0.72f), 0.38f, 1);
    return Finish(std::move(wave), 0.4f);
}

Sound MakeRustle() {
    const auto loudness = [](f32 part) { return Swell(part) * (0.5f + 0.5f * std::sin(part * 31)); };
    return Finish(MakeNoise(0.16f, 1.1f, 31, loudness, [](f32 part) { return 2100 + 900 * part; }), 0.12f);
}

Sound MakeJingle() {
    Wave wave = WaveCreate(0.22f);
    CRandom random(37);
    for (u32 ring = 0; ring < 7; ++ring) {
        const f32 pitch = 3100 + 3600 * random.Float();
        WaveAdd(&wave, WaveStrike({{pitch, 1, 0.02f}, {pitch * 1.52f, 0.5f, 0.014f}}, 0.1f), 0.12f * random.Float(),
                0.4f + 0.6f * random.Float());
    }
    return Finish(std::move(wave), 0.1f);
}

Sound MakeFall() {
    Wave wave = MakeThud().left;
    // Finish has already set the peaks to 0.6 and 0.12, so the gain of 2 lifts the rustle to 0.24
    // beside the thud.
    WaveAdd(&wave, MakeRustle().left, 0.02f, 2);
    return Finish(std::move(wave), 0.8f);
}

// Voices that are too far away to be understood: a buzz through two changing formants.
Sound MakeMurmur() {
    Wave wave = WaveCreate(2.5f);
    for (u32 person = 0; person < 5; ++person) {
        CRandom random(23 + person);
        CWaveFilter throat(0.3f), mouth(0.2f);
        Wave voice = WaveCreate(2.3f);
        f32 phase = 0, first = 500, second = 1400, loudness = 0, nextFirst = 500, nextSecond = 1400, nextLoudness = 0;
        // Five voices from 95 to 207, each with its own seed so that their syllables differ.
        const f32 pitch = 95 + 28 * static_cast<f32>(person);
        for (std::size_t i = 0; i < voice.size(); ++i) {
            // New targets seven times a second, the first at sample 0. About a quarter of the
            // syllables are silent, as pauses in speech.
            if (i % (WAVE_RATE / 7) == 0) {  // a syllable
                nextFirst = 300 + 500 * random.Float();
                nextSecond = 900 + 1200 * random.Float();
                nextLoudness = random.Float() < 0.25f ? 0 : 0.4f + 0.6f * random.Float();
            }
            // Each sample closes 0.12% of the gap to the target, so the formants and the loudness
            // slide instead of jumping, which would click.
            constexpr f32 GLIDE = 0.0012f;
            first += (nextFirst - first) * GLIDE;
            second += (nextSecond - second) * GLIDE;
            loudness += (nextLoudness - loudness) * GLIDE;
            phase += pitch * (1 + 0.1f * loudness) / WAVE_RATE;
            phase -= std::floor(phase);
            // A pulse that falls from 1 to 0 in the first 15% of each period and then rests.
            const f32 buzz = phase < 0.15f ? 1 - phase / 0.15f : 0;
            voice[i] = (throat.Band(buzz, first) + 0.5f * mouth.Band(buzz, second)) * loudness;
        }
        // The voices start 0.04 seconds apart; the last ends at 2.46, within the 2.5 of the whole.
        WaveAdd(&wave, voice, 0.04f * static_cast<f32>(person), 1);
    }
    WaveFade(&wave, 0.2f, 0.5f);
    return Finish(std::move(wave), 0.25f);
}

Sound MakeWind() {
    constexpr f32 SECONDS = 15;
    // Two and five full waves fit into the length, so the gusts end as they began. The loudness
    // stays between 0.1 and 1, and the pitch below, which moves in step with it, between 30 and
    // 490.
    const auto gust = [](f32 part) {
        return 0.55f + 0.25f * std::sin(2 * MATH_PI * 2 * part) + 0.2f * std::sin(2 * MATH_PI * 5 * part + 1);
    };
    Wave wave = MakeNoise(SECONDS, 0.6f, 29, gust, [](f32 part) {
        return 260 + 140 * std::sin(2 * MATH_PI * 2 * part) + 90 * std::sin(2 * MATH_PI * 5 * part + 1);
    });
    WaveFade(&wave, 1.5f, 1.5f);
    return Finish(std::move(wave), 0.3f);
}

// Sounds.txt, BodySounds.cpp and MakeMusic ask for these names, so renaming one means changing it
// there too. Music is wrapped because MakeMusic needs the number of a piece, while a maker takes
// no argument.
constexpr struct {
    std::string_view name;
    SoundMaker make;
} s_makers[] = {{"tick", MakeTick},     {"page", MakePage},     {"chime", MakeChime},
                {"refuse", MakeRefuse}, {"coin", MakeCoin},     {"cloth", MakeCloth},
                {"wood", MakeWood},     {"metal", MakeMetal},   {"splash", MakeSplash},
                {"swish", MakeSwish},   {"thud", MakeThud},     {"horn", MakeHorn},
                {"rustle", MakeRustle}, {"jingle", MakeJingle}, {"fall", MakeFall},
                {"murmur", MakeMurmur}, {"wind", MakeWind},     {"music", [] { return MakeMusic(MUSIC_LOGIN); }}};

}  // namespace

// Gives null for an unknown name. PackSounds turns that into an error for the line; callers with
// fixed names call the result directly.
SoundMaker SoundFind(std::string_view name) {
    const auto* found = std::ranges::find(s_makers, name, [](const auto& maker) { return maker.name; });
    return found != std::end(s_makers) ? found->make : nullptr;
}
