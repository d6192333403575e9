#pragma once
#include "Base/Types.h"

// What the programs of sound scripts are made of. A script is a chunk file of the type RIFF_TYPE_SOUND: chunk 1 has the
// names of the files that it plays, each with a 0 behind it, chunk 2 the program. An instruction takes its values from
// a stack.

constexpr u32 SND_SCRIPT_CHUNK_NAMES = 1;
constexpr u32 SND_SCRIPT_CHUNK_CODE = 2;

enum ESndOp : u8 {
    SND_OP_GET = 0,  // a register
    SND_OP_SET = 1,
    SND_OP_PUSH = 2,
    SND_OP_DROP = 3,
    SND_OP_ADD = 4,
    SND_OP_SUBTRACT = 5,
    SND_OP_LESS = 6,
    SND_OP_JUMP_IF_ZERO = 7,
    SND_OP_JUMP_IF_NOT = 8,
    SND_OP_JUMP = 9,
    SND_OP_STOP = 10,
    SND_OP_WAIT = 11,
    SND_OP_RANDOM = 12,
    SND_OP_PLAY = 13,
    SND_OP_PAN = 14,
    SND_OP_VOLUME = 15,
    SND_OP_PITCH = 16,
    SND_OP_3D_MODE = 17,
    SND_OP_DROP_TOO = 18,
    SND_OP_DURATION = 19,
    SND_OP_VOLUME_KEY = 20,
    SND_OP_PAN_KEY = 21,
    SND_OP_PITCH_KEY = 22,
    SND_OP_MILLIBELS = 23,
    SND_OP_CATEGORY = 24,
    SND_OP_GET_MUSIC_STATE = 25,
    SND_OP_PLAY_MUSIC = 26,
    SND_OP_WAIT_FOR_CHILDREN = 27,
    SND_OP_EQUAL = 28,
    SND_OP_ENVIRONMENT = 29,
    SND_OP_IS_MUSIC_PLAYING = 30,
    SND_OP_STOP_MUSIC = 31,
    SND_OP_SET_MUSIC_STATE = 32,
    SND_OP_HAS_PRIORITY = 33,
    SND_OP_GET_TRACK = 34,
    SND_OP_GET_TRACK_BIT = 35,
    SND_OP_FILTER = 36,
    SND_OP_CALL = 37,
    SND_OP_FADE_MUSIC = 38,
    SND_OP_RANDOM_OTHER = 39,
    SND_OP_NOT_EQUAL = 40,
    SND_OP_FADE_TYPE = 41,
    SND_OP_FADE_DIRECT = 42,
    SND_OP_RANGE = 43,
    SND_OP_SET_LOCAL = 44,
    SND_OP_GET_LOCAL = 45,
    SND_OP_SET_GLOBAL = 46,
    SND_OP_GET_GLOBAL = 47,
    SND_OPS = 48,
};

u32 SndCategoryGetKey(const char16_t* name);  // of up to seven small letters, for SND_OP_CATEGORY
