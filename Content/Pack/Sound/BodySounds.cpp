#include "Pack/Sound/BodySounds.h"

#include <cmath>

#include "Pack/Pack.h"
#include "Pack/Shapes.h"
#include "Pack/Sound/Sounds.h"
#include "Text/ConstSound.h"

// Steps, blows and cries, and the keys under which bodies keep them.

namespace {

enum EGround : u32 { GROUND_EARTH, GROUND_WOOD, GROUND_STONE, GROUND_WATER, GROUNDS };
constexpr u32 STEP_VARIANTS = 3;

f32 Decay(f32 part) {
    return std::min(part * 25, 1.0f) * std::exp(-6 * part) * (1 - part);
}

Wave Knock(f32 frequency, f32 decay) {
    return WaveStrike(
        {{frequency, 1, decay}, {frequency * 2.3f, 0.5f, decay * 0.6f}, {frequency * 4.1f, 0.2f, decay * 0.3f}},
        decay * 6);
}

Wave Join(Wave first, const Wave& second, f32 gain, f32 peak) {
    WaveScale(&first, 1);
    WaveAdd(&first, second, 0, gain);
    WaveScale(&first, peak);
    return first;
}

Wave MakeStep(u32 ground, u32 variant) {
    const u32 seed = 1300 + 10 * ground + variant;
    const f32 pitch = 0.92f + 0.08f * static_cast<f32>(variant);
    switch (ground) {
        case GROUND_WOOD:
            return Join(MakeNoise(0.2f, 1.4f, seed, Decay, [](f32) { return 700.0f; }), Knock(170 * pitch, 0.03f), 1.6f,
                        0.24f);
        case GROUND_STONE:
            return Join(MakeNoise(0.1f, 1, seed, Decay, [](f32) { return 2400.0f; }), Knock(240 * pitch, 0.012f), 0.9f,
                        0.18f);
        case GROUND_WATER:
            return Join(MakeNoise(0.4f, 0.9f, seed, Decay, [](f32 part) { return 1100 + 1500 * part; }),
                        Knock(420 * pitch, 0.02f), 0.2f, 0.24f);
    }
    return Join(MakeNoise(0.2f, 1.5f, seed, Decay, [](f32 part) { return 1500 - 900 * part; }),
                Knock(75 * pitch, 0.025f), 1.1f, 0.16f);
}

// A buzz whose pitch falls, through a throat and a mouth.
Wave MakeCry(u32 voice) {
    constexpr struct {
        f32 seconds, pitch, throat, mouth, breath;
    } CRIES[VOICES] = {{0.24f, 135, 620, 1100, 0.15f},
                       {0.22f, 270, 800, 1400, 0.12f},
                       {0.4f, 560, 1100, 2300, 0.5f},
                       {0.2f, 760, 1000, 1900, 0.05f}};
    const auto& cry = CRIES[voice];
    Wave wave = WaveCreate(cry.seconds);
    CWaveNoise noise(1350 + voice);
    CWaveFilter throat(0.25f), mouth(0.3f);
    f32 phase = 0;
    for (std::size_t i = 0; i < wave.size(); ++i) {
        const f32 part = static_cast<f32>(i) / static_cast<f32>(wave.size());
        phase = std::fmod(phase + cry.pitch * (1.15f - 0.4f * part * part) / WAVE_RATE, 1.0f);
        const f32 buzz = 1 - 2 * phase + cry.breath * noise();
        wave[i] =
            (throat.Band(buzz, cry.throat) + 0.5f * mouth.Band(buzz, cry.mouth)) * std::sin(std::sqrt(part) * MATH_PI);
    }
    WaveScale(&wave, 0.3f);
    return wave;
}

void Store(u32 fileId, std::function<Wave()> make) {
    PackAddJob([=] { PackStore(fileId, SoundEncode({make(), {}})); });
}

EGround GetGround(u32 tile) {
    switch (tile) {
        case SOUND_TILE_WOOD:
            return GROUND_WOOD;
        case SOUND_TILE_STONE:
        case SOUND_TILE_METAL:
            return GROUND_STONE;
        case SOUND_TILE_SHALLOW_WATER:
        case SOUND_TILE_DEEP_WATER:
            return GROUND_WATER;
    }
    return GROUND_EARTH;
}

}  // namespace

void PackBodySounds() {
    for (u32 i = 0; i < GROUNDS * STEP_VARIANTS; ++i)
        Store(FILE_SOUND_STEPS + i, [i] { return MakeStep(i / STEP_VARIANTS, i % STEP_VARIANTS); });
    for (u32 voice = 0; voice < VOICES; ++voice)
        Store(FILE_SOUND_CRIES + voice, [voice] { return MakeCry(voice); });
    Store(FILE_SOUND_CUT, [] {
        return Join(MakeNoise(0.25f, 0.8f, 1360, Decay, [](f32 part) { return 3400 - 2600 * part; }),
                    Knock(110, 0.035f), 0.9f, 0.5f);
    });
    Store(FILE_SOUND_BLOW, [] { return SoundFind("thud")().left; });
    Store(FILE_SOUND_CLASH, [] { return SoundFind("metal")().left; });
    Store(FILE_SOUND_KNOCK, [] { return SoundFind("wood")().left; });
    Store(FILE_SOUND_SWISH, [] { return SoundFind("swish")().left; });
}

void SoundAddKeyed(StoredModel* model, u32 key, u32 fileId) {
    std::vector<std::u16string>& paths = model->soundPaths;
    const u32 index = static_cast<u32>(std::ranges::find(paths, PackFileName(fileId)) - paths.begin());
    if (index == paths.size()) paths.push_back(PackFileName(fileId));
    model->keyedSounds.push_back({index, 0, key});
}

void SoundAddToBody(StoredModel* model, EVoice voice) {
    for (u32 tile = 1; tile <= SOUND_TILES; ++tile)
        for (u32 key = ConstSoundGetFootstepKey(tile, 1, 0); key <= ConstSoundGetFootstepKey(tile, SOUND_STEPS, 1);
             ++key)
            for (u32 variant = 0; variant < STEP_VARIANTS; ++variant)
                SoundAddKeyed(model, key, FILE_SOUND_STEPS + GetGround(tile) * STEP_VARIANTS + variant);
    for (const u32 event : {SOUND_EVENT_SMALL_PAIN, SOUND_EVENT_PAIN, SOUND_EVENT_GREAT_PAIN})
        SoundAddKeyed(model, ConstSoundGetEventKey(event), FILE_SOUND_CRIES + u32{voice});
    SoundAddKeyed(model, ConstSoundGetEventKey(SOUND_EVENT_SWING), FILE_SOUND_SWISH);
}
