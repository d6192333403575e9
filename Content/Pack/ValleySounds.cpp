#include <algorithm>
#include <cmath>

#include "Base/Math.h"
#include "Base/Riff.h"
#include "Pack/Pack.h"
#include "Pack/PackMap.h"
#include "Pack/Sound/Sounds.h"
#include "Text/ConstFile.h"

// What one hears in the valley: birds everywhere, waves at the lake, the fire among the houses and wind at the ruin.
// Each sound has a script that plays it again and again.

namespace {

// The end runs over into the beginning.
Sound Close(Wave wave, f32 overlapSeconds, f32 peak) {
    const std::size_t overlap = static_cast<std::size_t>(overlapSeconds * WAVE_RATE), size = wave.size() - overlap;
    for (std::size_t i = 0; i < overlap; ++i) {
        const f32 part = static_cast<f32>(i) / static_cast<f32>(overlap) * MATH_PI / 2;
        wave[i] = wave[i] * std::sin(part) + wave[size + i] * std::cos(part);
    }
    wave.resize(size);
    WaveScale(&wave, peak);
    return {std::move(wave), {}};
}

// Short whistles, each bird with phrases of its own.
Sound MakeBirds() {
    constexpr f32 SECONDS = 24;
    Wave wave = WaveCreate(SECONDS);
    CRandom random(61);
    for (f32 at = 0.2f; at < SECONDS - 2.5f; at += 0.5f + 1.6f * random.Float()) {
        const f32 pitch = 2300 + 1900 * random.Float(), bend = 0.75f + 0.6f * random.Float();
        const f32 length = 0.05f + 0.08f * random.Float(), distance = 0.25f + 0.75f * random.Float();
        const u32 notes = 2 + static_cast<u32>(5 * random.Float());
        for (u32 note = 0; note < notes; ++note) {
            Wave whistle = WaveCreate(length);
            f32 phase = 0;
            for (std::size_t i = 0; i < whistle.size(); ++i) {
                const f32 part = static_cast<f32>(i) / static_cast<f32>(whistle.size());
                phase += 2 * MATH_PI * pitch * std::lerp(1.0f, bend, part * part) / WAVE_RATE;
                whistle[i] = std::sin(phase) * std::sin(MATH_PI * part);
            }
            WaveAdd(&wave, whistle, at + static_cast<f32>(note) * length * 1.5f, distance);
        }
    }
    return Close(std::move(wave), 0.5f, 0.16f);
}

// Small waves that roll onto sand, one after the other.
Sound MakeWaves() {
    constexpr f32 SECONDS = 16, OVERLAP = 2;
    Wave wave = WaveCreate(SECONDS + OVERLAP);
    CWaveNoise noise(62);
    CWaveFilter body(0.9f), foam(1.4f);
    for (std::size_t i = 0; i < wave.size(); ++i) {
        const f32 at = static_cast<f32>(i) / WAVE_RATE;
        const auto swell = [at](f32 period, f32 shift) {
            const f32 part = at / period + shift;
            return std::pow(0.5f + 0.5f * std::sin(2 * MATH_PI * part), 3.0f);
        };
        const f32 force = 0.2f + 0.55f * swell(4, 0) + 0.35f * swell(SECONDS / 5, 0.3f), in = noise();
        wave[i] = body.Band(in, 240 + 260 * force) * force + 0.25f * foam.Band(in, 1800) * force * force;
    }
    return Close(std::move(wave), OVERLAP, 0.3f);
}

Sound MakeFire() {
    constexpr f32 SECONDS = 10, OVERLAP = 1;
    Wave wave = WaveCreate(SECONDS + OVERLAP);
    CWaveNoise noise(63);
    CWaveFilter roar(0.8f), snap(0.5f);
    CRandom random(64);
    f32 crack = 0, pitch = 1500;
    for (f32& sample : wave) {
        if (random.Float() < 9.0f / WAVE_RATE) {
            crack = 0.3f + 0.7f * random.Float();
            pitch = 900 + 2600 * random.Float();
        }
        crack *= 0.9985f;
        const f32 in = noise();
        sample = 0.35f * roar.Band(in, 150) + snap.Band(in, pitch) * crack;
    }
    return Close(std::move(wave), OVERLAP, 0.3f);
}

// Plays a file as long as somebody listens.
PackData MakeLoopScript(const char16_t* fileName) {
    enum EOp : u8 { OP_PUSH = 2, OP_STOP = 10, OP_PLAY = 13, OP_DURATION = 19, OP_WAIT = 27 };
    constexpr u8 CODE[] = {OP_PUSH, 0, 0, 0, 0, OP_DURATION, OP_PUSH, 0, 0, 0, 0, OP_PLAY, OP_WAIT, OP_STOP};
    const HRiff riff = RiffCreate(RIFF_TYPE_SOUND);
    CByteWriter(RiffChunkLockWrite(riff, 1)).WriteArray(std::span(fileName, std::u16string_view(fileName).size() + 1));
    RiffChunkUnlockWrite(riff, 1);
    RiffChunkLockWrite(riff, 2).Append(CODE);
    RiffChunkUnlockWrite(riff, 2);
    TArray<u8> file;
    RiffSerialize(riff, &file);
    HandleClose(riff);
    return {file.begin(), file.end()};
}

std::u16string StoreLoop(u32 index, u32 soundFileId) {
    constexpr u32 FILE_LOOPS = FILE_SOUNDS + 50;
    PackStore(FILE_LOOPS + index, MakeLoopScript(ConstFileName(soundFileId)));
    return std::u16string(ConstFileName(FILE_LOOPS + index));
}
std::u16string StoreLoop(u32 index, const Sound& sound) {
    PackStore(FILE_SOUNDS + index, SoundEncode(sound));
    return StoreLoop(index, FILE_SOUNDS + index);
}

}  // namespace

StoredChunk PackValleySounds() {
    constexpr u32 FILE_WIND = 96693;
    const std::u16string birds = StoreLoop(SOUND_LOOP_BIRDS, MakeBirds()),
                         waves = StoreLoop(SOUND_LOOP_WAVES, MakeWaves()),
                         fire = StoreLoop(SOUND_LOOP_FIRE, MakeFire()), wind = StoreLoop(SOUND_LOOP_WIND, FILE_WIND);
    const StoredEmitter emitters[] = {
        {waves.c_str(), nullptr, {8500, 3700}, 1300, 1500, 2300},
        {fire.c_str(), nullptr, VALLEY_FIRE, 60, 100, 420},
        {wind.c_str(), nullptr, VALLEY_RUIN, 700, 900, 2200},
    };
    return StoreMapSounds(birds.c_str(), nullptr, emitters);
}
