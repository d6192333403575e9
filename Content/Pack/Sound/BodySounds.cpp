/*
 * Synthesizes the noises of bodies and ties them to the sound keys of models. PackBodySounds
 * stores a script under the file id that a model names and queues a job that encodes the wave to
 * an id FILE_PLAIN higher, where the script finds it. SoundAddToBody later writes just names and
 * keys into a model. Both sides add ground or voice to the same bases, so they must keep counting
 * alike.
 */
#include "Pack/Sound/BodySounds.h"

#include <cmath>

#include "Pack/Pack.h"
#include "Pack/Shapes.h"
#include "Pack/Sound/Script.h"
#include "Pack/Sound/Sounds.h"
#include "Text/ConstEffectWire.h"
#include "Text/ConstSound.h"

// Steps, blows, cries and greetings, and the keys under which bodies keep them. What they play are scripts, which
// choose the kind of sound.

namespace {

// The order counts: the value is added to FILE_SOUND_STEPS when storing and when looking up, and
// it also goes into the noise seed.
enum EGround : u32 { GROUND_EARTH, GROUND_WOOD, GROUND_STONE, GROUND_WATER, GROUNDS };
constexpr u32 STEP_VARIANTS = 3;
constexpr u32 FILE_PLAIN = 100;  // behind a script lies what it plays
constexpr f32 STEP_PEAK = 0.9f, BLOW_PEAK = 0.8f;
// SoundPickOne divides these by 12 in whole numbers, so 780 becomes 65 and 1300 becomes 108.
constexpr u32 STEP_RANGE = 780, BLOW_RANGE = 1300;  // the listener stands some way behind the player

// Rises over the first 4% of the sound, since 0.04 * 25 = 1, then dies away. The last factor
// brings it down to zero at the end, where the exponential alone would stop with a click.
f32 Decay(f32 part) {
    return std::min(part * 25, 1.0f) * std::exp(-6 * part) * (1 - part);
}

Wave Knock(f32 frequency, f32 decay) {
    return WaveStrike(
        {{frequency, 1, decay}, {frequency * 2.3f, 0.5f, decay * 0.6f}, {frequency * 4.1f, 0.2f, decay * 0.3f}},
        decay * 6);
}

// The first scaling gives the noise a known peak, so that gain means the same for every ground;
// the second is needed because the sum has a new peak.
Wave Join(Wave first, const Wave& second, f32 gain, f32 peak) {
    WaveScale(&first, 1);
    WaveAdd(&first, second, 0, gain);
    WaveScale(&first, peak);
    return first;
}

Wave MakeStep(u32 ground, u32 variant) {
    // Gives each step its own noise: stone with variant 2 gets 1322. Ten or more variants would
    // run into the seeds of the next ground.
    const u32 seed = 1300 + 10 * ground + variant;
    // 0.92, 1 and 1.08 for the three variants. It shifts just the knock; the noise differs by its
    // seed.
    const f32 pitch = 0.92f + 0.08f * static_cast<f32>(variant);
    switch (ground) {
        case GROUND_WOOD:
            return Join(MakeNoise(0.2f, 1.4f, seed, Decay, [](f32) { return 700.0f; }), Knock(170 * pitch, 0.03f), 1.6f,
                        STEP_PEAK);
        case GROUND_STONE:
            return Join(MakeNoise(0.1f, 1, seed, Decay, [](f32) { return 2400.0f; }), Knock(240 * pitch, 0.012f), 0.9f,
                        STEP_PEAK);
        case GROUND_WATER:
            return Join(MakeNoise(0.4f, 0.9f, seed, Decay, [](f32 part) { return 1100 + 1500 * part; }),
                        Knock(420 * pitch, 0.02f), 0.2f, STEP_PEAK);
    }
    // Earth is what remains after the switch: noise that sinks from 1500 towards 600 over a low
    // knock.
    return Join(MakeNoise(0.2f, 1.5f, seed, Decay, [](f32 part) { return 1500 - 900 * part; }),
                Knock(75 * pitch, 0.025f), 1.1f, STEP_PEAK);
}

// A buzz whose pitch falls, through a throat and a mouth.
Wave MakeCry(u32 voice) {
    // Rows follow the order of EVoice. A voice without a row would still compile, with zeros for
    // its length and pitch.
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
        // Adding up the phase keeps the buzz unbroken while its pitch moves from 1.15 to 0.75 of
        // the table's value, for a man from about 155 down to 101.
        phase = std::fmod(phase + cry.pitch * (1.15f - 0.4f * part * part) / WAVE_RATE, 1.0f);
        const f32 buzz = 1 - 2 * phase + cry.breath * noise();
        // The root moves the top of the arch to a quarter of the cry, so it starts quickly and
        // fades slowly, with silence at both ends.
        wave[i] =
            (throat.Band(buzz, cry.throat) + 0.5f * mouth.Band(buzz, cry.mouth)) * std::sin(std::sqrt(part) * MATH_PI);
    }
    WaveScale(&wave, 0.3f);
    return wave;
}

// The script is stored at once, the wave by a job. The job holds copies of the id and the maker,
// so it does not depend on this call's arguments. A range of 0 leaves the range out of the script.
void Store(u32 fileId, const char16_t* category, std::function<Wave()> make, u32 range = 0) {
    PackStore(fileId, SoundPickOne(category, {fileId + FILE_PLAIN}, range));
    PackAddJob([=] { PackStore(fileId + FILE_PLAIN, SoundEncode({make(), {}})); });
}

// "Hm-hm!", with closed lips.
Wave MakeGreeting(u32 voice) {
    // Has entries for VOICE_MAN and VOICE_WOMAN alone, so no other voice may be passed in.
    constexpr f32 PITCH[] = {118, 210};
    Wave wave = WaveCreate(0.75f);
    CWaveFilter nose(0.35f);
    f32 phase = 0;
    for (std::size_t i = 0; i < wave.size(); ++i) {
        const f32 part = static_cast<f32>(i) / static_cast<f32>(wave.size());
        const bool isSecond = part > 0.42f;
        // The second syllable starts about 1.17 times higher and sinks back to the base pitch: for
        // a man from about 139 to 118.
        phase = std::fmod(phase + PITCH[voice] * (isSecond ? 1.3f - 0.3f * part : 1) / WAVE_RATE, 1.0f);
        // Runs from 0 to 1 within each syllable, so the loudness reaches zero between them and
        // hides the jump in pitch.
        const f32 syllable = isSecond ? (part - 0.42f) / 0.58f : part / 0.42f;
        wave[i] = nose.Band(1 - 2 * phase, 260 + 140 * syllable) * std::sin(MATH_PI * std::sqrt(syllable));
    }
    WaveScale(&wave, 0.5f);
    return wave;
}

// The script waits with what flies, and plays when it is about to arrive.
void StoreSwing() {
    CSoundScript script;
    // The wait is given no argument because it takes the flight time that the instruction before
    // leaves on the stack.
    script.Do(SND_OP_GET_LOCAL, SOUND_VALUE_FLIGHT_MS).Do(SND_OP_WAIT);
    script.Do(SND_OP_CATEGORY, SoundCategory(u"combat")).Do(SND_OP_PLAY, script.Name(FILE_SOUND_SWISH + FILE_PLAIN));
    PackStore(FILE_SOUND_FLIGHT, script.Write());
}

// Folds the tiles into the grounds that have steps of their own; a tile not listed here sounds
// like earth.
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
    for (u32 ground = 0; ground < GROUNDS; ++ground) {
        // The waves of a ground lie side by side: for stone, ground 2, they are FILE_SOUND_STEPS +
        // 106 to + 108.
        const u32 first = FILE_SOUND_STEPS + FILE_PLAIN + ground * STEP_VARIANTS;
        PackStore(FILE_SOUND_STEPS + ground, SoundPickOne(u"steps", {first, first + 1, first + 2}, STEP_RANGE));
        for (u32 i = 0; i < STEP_VARIANTS; ++i)
            PackAddJob([=] { PackStore(first + i, SoundEncode({MakeStep(ground, i), {}})); });
    }
    for (u32 voice = 0; voice < VOICES; ++voice)
        Store(FILE_SOUND_CRIES + voice, u"combat", [voice] { return MakeCry(voice); });
    for (const u32 voice : {VOICE_MAN, VOICE_WOMAN})
        Store(FILE_SOUND_GREETINGS + voice, u"speech", [voice] { return MakeGreeting(voice); });
    Store(
        FILE_SOUND_CUT, u"combat",
        [] {
            return Join(MakeNoise(0.25f, 0.8f, 1360, Decay, [](f32 part) { return 3400 - 2600 * part; }),
                        Knock(110, 0.035f), 0.9f, BLOW_PEAK);
        },
        BLOW_RANGE);
    // Reuses effects from Sounds.cpp at another peak. The result of SoundFind is called unchecked,
    // so the name must be in its table.
    const auto storeBlow = [](u32 fileId, const char* name, f32 peak, u32 range) {
        Store(
            fileId, u"combat",
            [=] {
                Wave wave = SoundFind(name)().left;
                WaveScale(&wave, peak);
                return wave;
            },
            range);
    };
    storeBlow(FILE_SOUND_BLOW, "thud", BLOW_PEAK, BLOW_RANGE);
    storeBlow(FILE_SOUND_CLASH, "metal", BLOW_PEAK, BLOW_RANGE);
    storeBlow(FILE_SOUND_KNOCK, "wood", BLOW_PEAK, BLOW_RANGE);
    storeBlow(FILE_SOUND_SWISH, "swish", 0.5f, 0);
    StoreSwing();
}

// Lists a path once however many keys share it: when the search fails, index equals the old size,
// which is where the new path lands. Keys are appended unsorted, so the caller has to bring them
// in order.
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
            SoundAddKeyed(model, key, FILE_SOUND_STEPS + u32{GetGround(tile)});
    for (const u32 event : {SOUND_EVENT_SMALL_PAIN, SOUND_EVENT_PAIN, SOUND_EVENT_GREAT_PAIN})
        SoundAddKeyed(model, ConstSoundGetEventKey(event), FILE_SOUND_CRIES + u32{voice});
    SoundAddKeyed(model, ConstSoundGetEventKey(SOUND_EVENT_SWING), FILE_SOUND_SWISH);
    // Works because the two human voices come first in EVoice; beasts get no greeting, and none is
    // stored for them.
    if (voice > VOICE_WOMAN) return;
    model->soundPaths.push_back(PackFileName(FILE_SOUND_GREETINGS + u32{voice}));
    // Both gestures share the path just added, hence the last index.
    for (const u32 greeting : {EMOTE_WAVE, EMOTE_BOW})
        model->sounds.push_back({greeting, 0, {0, static_cast<u32>(model->soundPaths.size() - 1), 0, 0, 0, 0}});
}
