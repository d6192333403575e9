#include <array>
#include <cmath>
#include <iterator>
#include <span>
#include <sstream>
#include <string>
#include <string_view>

#include "Pack/Sound/Sounds.h"

// The pieces, for a harp and for what sings over it. Notes are numbers of half tones from the lowest one of the piece.

namespace {

constexpr i32 REST = -100;

struct Bar {
    std::array<i32, 4> chord;  // broken by the harp; the first is also the bass
    const char* melody;        // as long as they fit into the bar: notes, "." for the same one, "-" for none
};

// A slow piece in D minor with a bright sixth.
constexpr Bar s_login[] = {
    {{0, 7, 12, 15}, "-"},
    {{0, 7, 12, 17}, "-"},
    {{0, 7, 12, 15}, "24 - 22 19"},
    {{-2, 5, 10, 14}, "22 - - 17"},
    {{3, 10, 15, 19}, "19 22 24 -"},
    {{5, 9, 12, 17}, "21 - 17 -"},
    {{0, 7, 12, 15}, "24 - 26 27"},
    {{-2, 5, 10, 14}, "26 22 - -"},
    {{-4, 3, 8, 12}, "24 - 20 24"},
    {{-2, 5, 10, 14}, "22 - 26 -"},
    {{3, 10, 15, 19}, "27 26 22 19"},
    {{5, 9, 12, 17}, "21 - - -"},
    {{0, 7, 12, 15}, "24 - 22 19"},
    {{-2, 5, 10, 14}, "17 - 14 -"},
    {{3, 7, 10, 15}, "15 19 22 -"},
    {{0, 7, 12, 17}, "19 - - -"},
    {{0, 7, 12, 15}, "-"},
    {{0, 7, 12, 12}, "-"},
};

// Reeds in the wind: a flute that takes its time, in G.
constexpr Bar s_reeds[] = {
    {{0, 7, 12, 16}, "-"},
    {{0, 7, 12, 16}, "16 . . 19 . 16"},
    {{-3, 4, 9, 12}, "14 . 12 . . -"},
    {{-7, 0, 5, 9}, "9 . 12 . 14 ."},
    {{-5, 2, 7, 11}, "14 . . . - -"},
    {{0, 7, 12, 16}, "16 . . 19 . 21"},
    {{-3, 4, 9, 12}, "19 . 16 . . -"},
    {{-7, 0, 5, 9}, "21 . . 19 16 ."},
    {{0, 7, 12, 16}, "19 . 16 . 14 ."},
    {{-10, -3, 2, 5}, "12 . 14 . 9 ."},
    {{-5, 2, 7, 11}, "14 . . . . -"},
    {{0, 7, 12, 16}, "16 . . 19 . 16"},
    {{-7, 0, 5, 9}, "12 . 9 . . -"},
    {{-5, 2, 7, 11}, "11 . 14 . 11 ."},
    {{0, 7, 12, 16}, "12 . . . . ."},
};

// Mist on the tarn: the harp alone, in D.
constexpr Bar s_mist[] = {
    {{0, 7, 12, 15}, "-"},          {{-7, 0, 5, 9}, "- - 21 -"},    {{0, 7, 12, 15}, "19 - 17 15"},
    {{-2, 5, 10, 14}, "14 - - 10"}, {{3, 10, 15, 19}, "15 - 19 -"}, {{-7, 0, 5, 9}, "21 - - 17"},
    {{-5, 2, 7, 10}, "19 - 14 -"},  {{0, 7, 12, 15}, "12 - - -"},   {{3, 10, 15, 19}, "22 - 19 15"},
    {{-2, 5, 10, 14}, "17 - 14 -"}, {{-7, 0, 5, 9}, "17 - 21 -"},   {{0, 7, 12, 15}, "19 - - -"},
};

// Salt and sail: what they whistle on the shore.
constexpr Bar s_salt[] = {
    {{0, 7, 12, 16}, "12 . 16 19 . 16"}, {{0, 7, 12, 16}, "12 . 14 16 . ."},   {{-2, 5, 10, 14}, "14 . 10 14 . 17"},
    {{-2, 5, 10, 14}, "14 . . . - -"},   {{-7, 0, 5, 9}, "9 . 12 17 . 14"},    {{0, 7, 12, 16}, "16 . 12 . 14 16"},
    {{-5, 2, 7, 10}, "14 . 10 7 . 10"},  {{-5, 2, 7, 10}, "10 . . 7 . -"},     {{-7, 0, 5, 9}, "17 . 16 14 . 12"},
    {{0, 7, 12, 16}, "16 . 14 12 . 7"},  {{-2, 5, 10, 14}, "10 . 14 12 . 10"}, {{0, 7, 12, 16}, "12 . . . . -"},
};

// Teeth and iron: horns over drums, again and again until the fight is over.
constexpr Bar s_teeth[] = {
    {{0, 7, 12, 15}, "12 . . 15 . 14 12 ."}, {{0, 7, 12, 15}, "7 . . . . . - -"},
    {{-4, 3, 8, 12}, "12 . . 15 . 17 19 ."}, {{-2, 5, 10, 14}, "17 . . 14 . . - -"},
    {{0, 7, 12, 15}, "19 . . 22 . 21 19 ."}, {{1, 8, 13, 17}, "20 . . 17 . . 13 ."},
    {{-4, 3, 8, 12}, "15 . 12 . 8 . 12 ."},  {{-5, 2, 7, 11}, "11 . . . 14 . . ."},
};

struct Piece {
    std::span<const Bar> bars;
    u32 rounds;
    f32 quaver;               // seconds
    f32 lowest;               // Hz
    std::string_view figure;  // which of its notes the harp takes in each quaver of a bar
    f32 brightness;           // of what is blown; 0: the harp has the melody, too
    std::string_view drum;    // in each quaver: hard, soft or not at all
    f32 level;                // root mean square
    f32 tail = 3;             // seconds that the last notes take to fade away
};
constexpr Piece s_pieces[MUSIC_PIECES] = {
    {s_login, 1, 60 / 138.0f, 146.832f, "01232121", 0, "", 0.118f},
    {s_reeds, 1, 0.42f, 195.998f, "012321", 0.22f, "", 0.06f},
    {s_mist, 1, 0.42f, 146.832f, "0121 312", 0, "", 0.06f},
    {s_salt, 2, 0.25f, 220, "0 2131", 0.3f, "", 0.06f},
    {s_teeth, 4, 0.2f, 164.814f, "00102010", 0.66f, "X xxX xx", 0.095f, 0.3f},  // the fight may go on
};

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

struct Note {
    i32 pitch;
    f32 at, seconds;
};
std::vector<Note> ReadMelody(const char* text, f32 barSeconds) {
    std::istringstream stream(text);
    const std::vector<std::string> words{std::istream_iterator<std::string>(stream), {}};
    const f32 step = barSeconds / static_cast<f32>(words.size());
    std::vector<Note> notes;
    for (u32 i = 0; i < words.size(); ++i)
        if (words[i] != ".")
            notes.push_back({words[i] == "-" ? REST : std::stoi(words[i]), step * static_cast<f32>(i), step});
        else if (!notes.empty())
            notes.back().seconds += step;
    return notes;
}

}  // namespace

Sound MakeMusic(EMusicPiece number) {
    const Piece& piece = s_pieces[number];
    const f32 barSeconds = piece.quaver * static_cast<f32>(piece.figure.size());
    const u32 bars = static_cast<u32>(piece.bars.size()) * piece.rounds;
    const f32 seconds = barSeconds * static_cast<f32>(bars) + piece.tail;
    Sound music{WaveCreate(seconds), WaveCreate(seconds)};
    const auto add = [&](const Wave& tone, f32 at, f32 gain, f32 side) {  // side: 0 left to 1 right
        WaveAdd(&music.left, tone, at, gain * std::sqrt(1 - side));
        WaveAdd(&music.right, tone, at, gain * std::sqrt(side));
    };
    const auto getFrequency = [&](i32 note) { return piece.lowest * std::exp2(static_cast<f32>(note) / 12); };
    u32 seed = 1;
    const auto pluck = [&](i32 note, f32 at, f32 length, f32 softness, f32 gain, f32 side) {
        add(WavePluck(getFrequency(note), length, softness, seed++), at, gain, side);
    };
    const Wave drum = SoundFind("thud")().left;
    for (u32 bar = 0; bar < bars; ++bar) {
        const f32 start = barSeconds * static_cast<f32>(bar);
        const Bar& notes = piece.bars[bar % piece.bars.size()];
        pluck(notes.chord[0] - 12, start, 3.5f, 0.85f, 0.9f, 0.5f);
        for (u32 i = 0; i < piece.figure.size(); ++i) {
            const f32 at = start + piece.quaver * static_cast<f32>(i);
            const f32 late = 0.012f * static_cast<f32>(seed % 3);  // by hand
            if (piece.figure[i] != ' ')
                pluck(notes.chord[static_cast<u32>(piece.figure[i] - '0')], at + late, 2, 0.6f, i ? 0.35f : 0.45f,
                      0.35f);
            if (i < piece.drum.size() && piece.drum[i] != ' ') add(drum, at, piece.drum[i] == 'X' ? 1.1f : 0.5f, 0.45f);
        }
        for (const Note& note : ReadMelody(notes.melody, barSeconds)) {
            if (note.pitch == REST) continue;
            if (piece.brightness)
                add(WaveBlow(getFrequency(note.pitch), note.seconds + 0.1f, piece.brightness), start + note.at,
                    0.16f / piece.brightness, 0.62f);
            else
                pluck(note.pitch, start + note.at, 2.6f, 0.45f, 0.6f, 0.62f);
        }
    }
    Wave both = music.left;
    WaveAdd(&both, music.right, 0, 1);
    WaveAdd(&music.left, Echo(both, 0), 0, 0.16f);
    WaveAdd(&music.right, Echo(both, 23), 0, 0.16f);
    for (Wave* side : {&music.left, &music.right}) {
        WaveFade(side, 0.01f, piece.tail * 0.8f);
        WaveScale(side, 1);
        WaveSoften(side, 2.5f);
        WaveLevel(side, piece.level);
    }
    return music;
}
