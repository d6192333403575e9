/*
 * Makes the sounds of two maps from sine waves and filtered noise, and writes the scripts that
 * play them. PackPlaceSounds stores the five loops, a script for each place and the pieces of
 * music; PackValleySounds and PackShoreSounds refer to these by file number and add a music script
 * of their own. Loops and pieces are made in jobs, while the scripts are stored at once, since
 * they need no more than the numbers. The loop makers render a wave and end in Close, which hides
 * the seam and sets the level.
 */
#include <algorithm>
#include <cmath>

#include "Base/Math.h"
#include "Pack/Pack.h"
#include "Pack/PackMap.h"
#include "Pack/Shapes.h"
#include "Pack/Shore.h"
#include "Pack/Sound/Script.h"
#include "Pack/Sound/Sounds.h"
#include "Text/ConstFile.h"
#include "Text/ConstSound.h"

// What one hears in the valley and on the shore: leaves in the wind and birds, waves at the water, fires, wind at the
// ruin, drops in the mine. Each place has a script, which also says what it echoes like. Another one plays the music.

namespace {

constexpr f32 LEVEL = 0.042f;  // root mean square of what is heard all the time

// The end runs over into the beginning.
Sound Close(Wave wave, f32 overlapSeconds, f32 level) {
    // The first size samples stay and the rest is mixed into their beginning: MakeWaves hands over
    // 18 seconds with an overlap of 2 and gets a loop of 16. The wave must be at least twice as
    // long as the overlap, or samples would be overwritten before they are read.
    const std::size_t overlap = static_cast<std::size_t>(overlapSeconds * WAVE_RATE), size = wave.size() - overlap;
    for (std::size_t i = 0; i < overlap; ++i) {
        // Sine and cosine keep the power even, as their squares add up to 1: halfway both are
        // 0.71. At i = 0 only wave[size] is heard, the very sample that followed the last one of
        // the loop, so the seam has no jump.
        const f32 part = static_cast<f32>(i) / static_cast<f32>(overlap) * MATH_PI / 2;
        wave[i] = wave[i] * std::sin(part) + wave[size + i] * std::cos(part);
    }
    wave.resize(size);
    WaveLevel(&wave, level);
    return {std::move(wave), {}};
}

// Short whistles, each bird with phrases of its own.
Sound MakeBirds() {
    constexpr f32 SECONDS = 24;
    Wave wave = WaveCreate(SECONDS);
    CRandom random(61);
    // The last phrase starts before 21.5 seconds and has at most six notes of 0.13 seconds, so it
    // is over by about 22.6, before the last half second that Close mixes into the beginning.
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
    return Close(std::move(wave), 0.5f, LEVEL);
}

// Small waves that roll onto sand, one after the other.
Sound MakeWaves() {
    constexpr f32 SECONDS = 16, OVERLAP = 2;
    Wave wave = WaveCreate(SECONDS + OVERLAP);
    CWaveNoise noise(62);
    CWaveFilter body(0.9f), foam(1.4f);
    for (std::size_t i = 0; i < wave.size(); ++i) {
        const f32 at = static_cast<f32>(i) / WAVE_RATE;
        // Between 0 and 1; the cube makes the crests short and the lulls long, as 0.5 becomes
        // 0.125. Both periods, 4 and 3.2 seconds, fit into 16 a whole number of times, so the
        // swell in the overlap is the one at the beginning and Close mixes like with like.
        const auto swell = [at](f32 period, f32 shift) {
            const f32 part = at / period + shift;
            return std::pow(0.5f + 0.5f * std::sin(2 * MATH_PI * part), 3.0f);
        };
        const f32 force = 0.2f + 0.55f * swell(4, 0) + 0.35f * swell(SECONDS / 5, 0.3f), in = noise();
        wave[i] = body.Band(in, 240 + 260 * force) * force + 0.25f * foam.Band(in, 1800) * force * force;
    }
    return Close(std::move(wave), OVERLAP, LEVEL);
}

Sound MakeFire() {
    constexpr f32 SECONDS = 10, OVERLAP = 1;
    Wave wave = WaveCreate(SECONDS + OVERLAP);
    CWaveNoise noise(63);
    CWaveFilter roar(0.8f), snap(0.5f);
    CRandom random(64);
    f32 crack = 0, pitch = 1500;
    for (f32& sample : wave) {
        // One chance per sample makes nine cracks a second on average. A new crack replaces what
        // is left of the one before.
        if (random.Float() < 9.0f / WAVE_RATE) {
            crack = 0.3f + 0.7f * random.Float();
            pitch = 900 + 2600 * random.Float();
        }
        // Halves the crack about every 460 samples.
        crack *= 0.9985f;
        const f32 in = noise();
        sample = 0.35f * roar.Band(in, 150) + snap.Band(in, pitch) * crack;
    }
    return Close(std::move(wave), OVERLAP, LEVEL);
}

// Gusts that come and go in a crown.
Sound MakeLeaves() {
    constexpr f32 SECONDS = 11, OVERLAP = 2;
    Wave wave = WaveCreate(SECONDS + OVERLAP);
    CWaveNoise noise(65);
    CWaveFilter air(1.1f), leaves(1.3f);
    for (std::size_t i = 0; i < wave.size(); ++i) {
        // One turn takes the 11 seconds that remain without the overlap, and the second sine makes
        // three in that time, so the gusts at the end pass into those at the beginning.
        const f32 turn = 2 * MATH_PI * static_cast<f32>(i) / (SECONDS * WAVE_RATE), in = noise();
        const f32 gust = 0.6f + 0.25f * std::sin(turn) + 0.15f * std::sin(3 * turn + 2);
        wave[i] = air.Band(in, 180 + 120 * gust) + 0.45f * leaves.Band(in, 2600) * gust * gust;
    }
    return Close(std::move(wave), OVERLAP, LEVEL);
}

// Drops that fall into puddles, near and far, over the breath of the deep.
Sound MakeDrips() {
    constexpr f32 SECONDS = 12, OVERLAP = 1;
    Wave wave = WaveCreate(SECONDS + OVERLAP);
    CWaveNoise noise(66);
    CWaveFilter deep(0.7f);
    for (f32& sample : wave)
        sample = 0.5f * deep.Band(noise(), 120);
    CRandom random(67);
    // A drop may start shortly before 12 seconds; its last echo starts 0.34 later and lasts 0.2,
    // so it still fits into the 13 that are rendered, and Close carries the tail over into the
    // beginning.
    for (f32 at = 0.2f; at < SECONDS; at += 0.25f + 1.1f * random.Float()) {
        const f32 pitch = 700 + 1300 * random.Float(), distance = 0.3f + 0.7f * random.Float();
        for (u32 echo = 0; echo < 3; ++echo)
            WaveAdd(&wave, WaveStrike({{pitch, 1, 0.03f}, {pitch * 1.9f, 0.3f, 0.02f}}, 0.2f),
                    at + 0.17f * static_cast<f32>(echo), distance * std::pow(0.4f, static_cast<f32>(echo)));
    }
    return Close(std::move(wave), OVERLAP, LEVEL);
}

// ---- Scripts ----

constexpr u32 GetLoop(ESoundLoop loop) {
    return FILE_SOUNDS + u32{loop};
}

enum EEcho : u32 { ECHO_VALLEY, ECHO_HOUSE, ECHO_RUIN, ECHO_MINE };  // of Content/Settings/SoundEnvironments.txt

constexpr u32 FILE_WIND = 96693;
// Place scripts take 50 to 54 behind FILE_SOUNDS, the music scripts of the maps 60 and 61, and the
// pieces start at 70, so there is room for ten places before the numbers collide.
constexpr u32 FILE_PLACES = FILE_SOUNDS + 50;  // scripts
constexpr u32 FILE_PIECES = FILE_SOUNDS + 70;  // + EMusicPiece

struct Place {
    EEcho echo;
    u32 fileId;
};
constexpr Place s_places[] = {{ECHO_VALLEY, GetLoop(SOUND_LOOP_BIRDS)},
                              {ECHO_VALLEY, GetLoop(SOUND_LOOP_WAVES)},
                              {ECHO_HOUSE, GetLoop(SOUND_LOOP_FIRE)},
                              {ECHO_RUIN, FILE_WIND},
                              {ECHO_MINE, GetLoop(SOUND_LOOP_DRIPS)}};
// In the order of s_places: PackPlaceSounds stores a script under its index there, and GetPlace
// finds it by this number.
enum EPlace : u32 { PLACE_MEADOW, PLACE_WATER, PLACE_FIRE, PLACE_RUIN, PLACE_MINE };

// Leaves rustle wherever one is.
PackData MakePlace(const Place& place) {
    CSoundScript script;
    script.Do(SND_OP_ENVIRONMENT, place.echo);
    for (const u32 fileId : {GetLoop(SOUND_LOOP_LEAVES), place.fileId}) {
        constexpr u32 AGAIN_AND_AGAIN = 0;
        script.Do(SND_OP_CATEGORY, SoundCategory(u"ambient")).Do(SND_OP_DURATION, AGAIN_AND_AGAIN);
        script.Do(SND_OP_PLAY, script.Name(fileId));
    }
    return script.Do(SND_OP_WAIT_FOR_CHILDREN).Write();
}

// Calm pieces, never the same one twice if there are more, with a minute of silence between them; another one while the
// party fights.
PackData MakeMusicScript(std::initializer_list<EMusicPiece> calm) {
    // Times are counted in looks of half a second: 120 make the minute of rest, 40 the 20 seconds
    // after a fight.
    constexpr i32 LOOK_MS = 500, REST = 60'000 / LOOK_MS, REST_AFTER_FIGHT = 20'000 / LOOK_MS, FADE_MS = 3000;
    constexpr i32 IN_FIGHT = 2;  // MUSIC_STATE_BATTLE
    constexpr u8 PIECE = 0, LOOKS = 1;
    CSoundScript script;
    // Named first, so that the calm pieces get the numbers from 0 to calm.size() - 1, among which
    // the script draws. The list must not be empty, or that upper end would wrap around.
    for (const EMusicPiece piece : calm)
        script.Name(FILE_PIECES + u32{piece});
    const u32 fight = script.Later(), isOver = script.Later(), rest = script.Later();
    // SND_OP_JUMP_IF_NOT jumps when the value is not zero, so this goes to the fight as soon as
    // the state equals IN_FIGHT.
    const auto lookForFight = [&] {
        script.Do(SND_OP_GET_MUSIC_STATE).Do(SND_OP_EQUAL, IN_FIGHT).Jump(SND_OP_JUMP_IF_NOT, fight);
    };

    const u32 next = script.Here();
    // The three zeros and the number on top of them are what SND_OP_PLAY_MUSIC takes. Set leaves
    // its value on the stack, which is why the counts below need a drop after it.
    script.Push(0).Push(0).Push(0).Get(PIECE).Do(SND_OP_RANDOM_OTHER, 0, calm.size() - 1).Set(PIECE);
    script.Do(SND_OP_PLAY_MUSIC);
    const u32 isPlaying = script.Here();
    script.Do(SND_OP_WAIT, LOOK_MS);
    lookForFight();
    script.Do(SND_OP_IS_MUSIC_PLAYING).Jump(SND_OP_JUMP_IF_NOT, isPlaying);
    script.Push(REST).Set(LOOKS).Do(SND_OP_DROP);
    script.Place(rest);
    script.Do(SND_OP_WAIT, LOOK_MS);
    lookForFight();
    script.Get(LOOKS).Do(SND_OP_SUBTRACT, 1).Set(LOOKS).Jump(SND_OP_JUMP_IF_NOT, rest).Jump(SND_OP_JUMP, next);

    script.Place(fight);
    script.Do(SND_OP_PLAY_MUSIC, script.Name(FILE_PIECES + u32{MUSIC_TEETH}), 0, 0, 0);
    const u32 isFighting = script.Here();
    script.Do(SND_OP_WAIT, LOOK_MS);
    script.Do(SND_OP_GET_MUSIC_STATE).Do(SND_OP_EQUAL, IN_FIGHT).Jump(SND_OP_JUMP_IF_ZERO, isOver);
    // A piece that ends while the fight goes on is reported, and the look after that starts it
    // again; if the call ended the fight, the script runs on into isOver.
    script.Do(SND_OP_IS_MUSIC_PLAYING).Jump(SND_OP_JUMP_IF_NOT, isFighting);
    script.Do(SND_OP_CALL, SOUND_CALL_PIECE_END);  // it may end the fight
    lookForFight();
    script.Place(isOver);
    script.Do(SND_OP_FADE_MUSIC, FADE_MS).Push(REST_AFTER_FIGHT).Set(LOOKS).Do(SND_OP_DROP).Jump(SND_OP_JUMP, rest);
    return script.Write();
}

std::u16string GetPlace(EPlace place) {
    return PackFileName(FILE_PLACES + u32{place});
}

StoredChunk StoreSounds(u32 musicFileId, std::initializer_list<EMusicPiece> calm,
                        std::span<const StoredEmitter> emitters) {
    PackStore(musicFileId, MakeMusicScript(calm));
    const std::u16string meadow = GetPlace(PLACE_MEADOW), music = PackFileName(musicFileId);
    return StoreMapSounds(meadow.c_str(), music.c_str(), emitters);
}

}  // namespace

void PackPlaceSounds() {
    constexpr std::pair<ESoundLoop, Sound (*)()> LOOPS[] = {{SOUND_LOOP_BIRDS, MakeBirds},
                                                            {SOUND_LOOP_WAVES, MakeWaves},
                                                            {SOUND_LOOP_FIRE, MakeFire},
                                                            {SOUND_LOOP_LEAVES, MakeLeaves},
                                                            {SOUND_LOOP_DRIPS, MakeDrips}};
    for (const auto& [loop, make] : LOOPS)
        PackAddJob([=] { PackStore(GetLoop(loop), SoundEncode(make())); });
    for (u32 place = 0; place < std::size(s_places); ++place)
        PackStore(FILE_PLACES + place, MakePlace(s_places[place]));
    for (const EMusicPiece piece : {MUSIC_REEDS, MUSIC_MIST, MUSIC_SALT, MUSIC_TEETH})
        PackAddJob([=] { PackStore(FILE_PIECES + u32{piece}, SoundEncode(MakeMusic(piece))); });
}

StoredChunk PackValleySounds() {
    // The emitters hold bare pointers into these strings, so the strings must live until
    // StoreSounds has returned.
    const std::u16string water = GetPlace(PLACE_WATER), fire = GetPlace(PLACE_FIRE), ruin = GetPlace(PLACE_RUIN);
    const StoredEmitter emitters[] = {
        {water.c_str(), nullptr, {8500, 3700}, 1300, 1500, 2300},
        {fire.c_str(), nullptr, VALLEY_FIRE, 60, 100, 420},
        {ruin.c_str(), nullptr, VALLEY_RUIN, 700, 900, 2200},
    };
    return StoreSounds(FILE_SOUNDS + 60, {MUSIC_REEDS, MUSIC_MIST}, emitters);
}

StoredChunk PackShoreSounds() {
    const std::u16string water = GetPlace(PLACE_WATER), fire = GetPlace(PLACE_FIRE), mine = GetPlace(PLACE_MINE);
    std::vector<StoredEmitter> emitters;
    for (const f32 x : {900.0f, 3050.0f, 5200.0f})
        emitters.push_back({water.c_str(), nullptr, {x, 0}, 900, 1100, 1700});
    for (const Coord2f place : {SHORE_HALL, SHORE_YARD, SHORE_CAMP})
        emitters.push_back({fire.c_str(), nullptr, place + SHORE_FIRE, 60, 100, 420});
    emitters.push_back({mine.c_str(), nullptr, SHORE_MINE + Coord2f{0, 700}, 600, 700, 1000});
    emitters.push_back({mine.c_str(), nullptr, SHORE_PIT, 700, 800, 1100});
    // With a single piece there is no other to draw, so the same one comes back after each rest.
    return StoreSounds(FILE_SOUNDS + 61, {MUSIC_SALT}, emitters);
}
