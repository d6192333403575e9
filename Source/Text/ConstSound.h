#pragma once
#include "Base/Types.h"

// The keys under which models keep their sounds, what blows sound like, and the pieces of music.

// ---- Steps ----
enum ESoundTile : u32 {  // a quarter of the map's surface codes; the others are kinds of earth
    SOUND_TILE_STONE = 3,
    SOUND_TILE_WOOD = 7,
    SOUND_TILE_SHALLOW_WATER = 8,
    SOUND_TILE_DEEP_WATER = 9,
    SOUND_TILE_METAL = 10,
    SOUND_TILES = 12,
};
constexpr u32 SOUND_STEPS = 10;  // one for each profession, from 1 on
constexpr u32 SOUND_STEP_DEFAULT = 2;
constexpr u32 SOUND_FOOTSTEP_KEYS = SOUND_TILES * SOUND_STEPS * 2;
constexpr u32 ConstSoundGetFootstepKey(u32 tileType, u32 step, u32 foot) {  // there is none above SOUND_FOOTSTEP_KEYS
    return 1 + ((tileType - 1) * SOUND_STEPS + (step - 1)) * 2 + foot;
}

// ---- What else happens to a model ----
enum ESoundEvent : u32 {
    SOUND_EVENT_IMPACT = 0,  // of a projectile
    SOUND_EVENT_SMALL_PAIN = 2,
    SOUND_EVENT_PAIN = 3,
    SOUND_EVENT_GREAT_PAIN = 4,
    SOUND_EVENT_SWING = 5,
    SOUND_EVENTS = 8,
};
constexpr u32 ConstSoundGetEventKey(u32 event) {
    return 300 + event;
}

// ---- Blows ----
enum ESoundClass : u32 {  // what strikes
    SOUND_CLASS_BODY = 0,
    SOUND_CLASS_BOW = 1,
    SOUND_CLASS_AXE = 2,
    SOUND_CLASS_HAMMER = 3,
    SOUND_CLASS_DAGGERS = 4,
    SOUND_CLASS_SCYTHE = 5,
    SOUND_CLASS_SPEAR = 6,
    SOUND_CLASS_SWORD = 7,
    SOUND_CLASS_FIRST_SPELL = 8,
    SOUND_CLASSES = 15,
};
enum ESoundMaterial : u32 {  // what is struck
    SOUND_MATERIAL_BONE = 0x1,
    SOUND_MATERIAL_LEATHER = 0x2,
    SOUND_MATERIAL_SHELL = 0x4,
    SOUND_MATERIAL_FLESH = 0x8,
    SOUND_MATERIAL_STONE = 0x10,
    SOUND_MATERIAL_MAIL = 0x20,
    SOUND_MATERIAL_CLOTH = 0x40,
    SOUND_MATERIAL_SPIRIT = 0x80,
    SOUND_MATERIAL_WOOD = 0x100,
    SOUND_MATERIAL_PLATE = 0x200,
};
constexpr u32 SOUND_MATERIALS = 10;
constexpr u32 SOUND_KEY_ANY_HIT = 924021974;
constexpr u32 ConstSoundGetHitKey(u32 materialIndex, u32 attempt) {  // of a body's own blows; attempts 0 and 1
    return 400 + 2 * materialIndex + attempt;
}
u32 ConstSoundGetHitFile(u32 soundClass, u32 material);  // 0: none of its own

enum EConstSoundFile : u32 {
    FILE_SOUND_FLIGHT = 301114,  // of a missile
    FILE_SOUND_STEPS = 406100,   // on earth, on wood, on stone, in water
    FILE_SOUND_CUT = 406120,
    FILE_SOUND_BLOW = 406121,
    FILE_SOUND_CLASH = 406122,
    FILE_SOUND_KNOCK = 406123,
    FILE_SOUND_SWISH = 406124,
    FILE_SOUND_CRIES = 406130,      // of a man, a woman, a boar and a hound
    FILE_SOUND_GREETINGS = 406140,  // of a man and a woman
};

// What scripts of sounds are told.
enum ESoundValue : u32 {
    SOUND_VALUE_FLIGHT_MS = 0xF604410C,
    SOUND_VALUE_CRITICAL = 0xD2064289,
    SOUND_VALUE_KILL = 0xD204D98E,
    SOUND_VALUE_WEAPON = 0x590BA63D,
    SOUND_VALUE_OUTCOME = 0x590BC47E,
    SOUND_VALUE_MATERIAL = 0x590BC668,
};

constexpr u32 SOUND_CALL_PIECE_END = 0x4F262824;  // a script of the music asks whether the fight goes on

// ---- Music ----
constexpr u32 MUSIC_TRACKS = 23;
struct MusicRow {
    i32 state, track;  // for SndSetMusicState
};
MusicRow ConstMusicGet(u32 trackId);
