#pragma once
#include <string_view>

#include "Pack/Sound/Wave.h"

// The sounds by their names in Content/Sounds/Sounds.txt.

struct Sound {
    Wave left;
    Wave right;  // empty: one channel, as everything has that comes from a place
};

enum ESoundLoop : u32 {  // what one hears outdoors: files from FILE_SOUNDS on
    SOUND_LOOP_BIRDS,
    SOUND_LOOP_WAVES,
    SOUND_LOOP_FIRE,
    SOUND_LOOP_WIND,
    SOUND_LOOP_LEAVES,
    SOUND_LOOP_DRIPS,
};
enum EMusicPiece : u32 {
    MUSIC_LOGIN,
    MUSIC_REEDS,
    MUSIC_MIST,
    MUSIC_SALT,
    MUSIC_TEETH,
    MUSIC_PIECES,
};

// Noise whose loudness and pitch follow the part of the sound that has passed.
Wave MakeNoise(f32 seconds, f32 width, u32 seed, f32 (*loudness)(f32 part), f32 (*pitch)(f32 part));

using SoundMaker = Sound (*)();
SoundMaker SoundFind(std::string_view name);  // null when there is no such sound
Sound MakeMusic(EMusicPiece piece);
std::vector<u8> SoundEncode(const Sound& sound);  // the file

// Scripts: one of these files, each time a little higher or lower, as a sound of this kind. Range 0 is the usual one.
std::vector<u8> SoundPickOne(const char16_t* category, std::initializer_list<u32> fileIds, u32 range = 0);
