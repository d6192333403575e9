#pragma once
#include "Base/Types.h"

// What can be shown on and around characters, by the numbers with which servers name it.

enum EConstEffect : u32 {
    EFFECT_ARROW = 1,  // these three fly
    EFFECT_BOLT = 2,
    EFFECT_FIRE_BALL = 3,
    EFFECT_FLAMES = 4,
    EFFECT_FROST = 5,
    EFFECT_HEALING = 6,
    EFFECT_WARD = 7,
    EFFECT_CURSE = 8,
    EFFECT_CASTING = 9,
    EFFECT_SHOCK = 10,
    EFFECT_LIGHTNING = 11,      // from its owner to his target
    EFFECT_RING_OF_LIGHT = 12,  // these three lie on the ground
    EFFECT_RING_OF_FIRE = 13,
    EFFECT_SNARE = 14,
    EFFECT_THROWN_SPEAR = 143,  // the weapon itself flies
    EFFECT_ATTACK_SKILL = 620,
    EFFECT_QUICK_RITUAL = 1587,
    EFFECT_LONG_RITUAL = 1588,
    EFFECTS = 2077,  // also: none
};

enum EConstAura : u32 { AURA_WARD = 1, AURA_BURNING = 2, AURA_CURSE = 3, AURAS = 44 };

enum EConstNpcMarker : u32 { NPC_MARKER_QUEST = 0, NPC_MARKER_QUEST_DONE = 1, NPC_MARKER_TALK = 2, NPC_MARKERS = 8 };

enum EConstEmote : u32 {  // ids of sequences, which no weapon has
    EMOTE_DANCE = 0x31939CBB,
    EMOTE_DANCE_SPECIAL = 0x43394F1D,  // with a partner or with props
    EMOTE_WAVE = 0x3730E016,
    EMOTE_CHEER = 0x3730E02D,
    EMOTE_BOW = 0x3730E044,
};
enum EConstEmoteFlag : u32 {
    EMOTE_FLAG_PROPS = 0x1,
    EMOTE_FLAG_PARTNER = 0x2,
    EMOTE_FLAG_DANCE_PROPS = 0x4,
    EMOTE_FLAG_CONTINUE = 0x8,  // what plays already goes on
    EMOTE_FLAG_LOOPED = 0x10,
};
