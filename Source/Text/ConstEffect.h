#pragma once
#include "Text/ConstEffectWire.h"

// The models of effects, auras and markers, and the ribbons of light behind weapons. File id 0: nothing shows.

enum EConstEffectFile : u32 {
    FILE_ARROW = 8502,
    FILE_EFFECTS = 405700,  // + effect, for the first ones
    FILE_AURAS = 405740,    // + aura
    FILE_NPC_MARKERS = 405760,
    FILE_EFFECT_TEXTURES = 409200,
};

struct EffectRow {
    u32 modelFileId = 0;
    u32 altModelFileId = 0;  // see MissionCliUsesAltAssets
};
const EffectRow& ConstEffectGetData(u32 effect);

struct AuraRow {
    u32 modelFileId = 0;
};
const AuraRow& ConstAuraGetData(u32 aura);

struct NpcBangRow {
    u32 modelFileIds[3] = {};  // for most classes, and for those of CHAR_CLASS_MARKER_1 and CHAR_CLASS_MARKER_2
};
const NpcBangRow& ConstNpcBangGet(u32 index);

constexpr u32 STREAK_CLASSES = 22;  // 0: none
struct StreakClass {
    u32 segments;  // over its whole time
    f32 fadeSeconds;
    u32 textureFileId;  // 0: a plain colour
    i8 hue, saturation, value;
    u8 alpha;
};
const StreakClass& ConstStreakGetClass(u32 index);
