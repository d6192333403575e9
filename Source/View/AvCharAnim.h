#pragma once
#include "View/AvSeq.h"

// Which sequence of a model shows what a character does. Characters ask for one of the animations; models name their
// sequences by keys, one for each class of what is held. What a model lacks is taken from a similar class or from a
// similar key.

constexpr u32 CHAR_ANIMATIONS = 63;  // also: none
enum ECharAnimation : u32 {
    CHAR_ANIMATION_IDLE_POSE_2 = 0,
    CHAR_ANIMATION_IDLE_POSE_1 = 1,
    CHAR_ANIMATION_IDLE = 2,
    CHAR_ANIMATION_IDLE_COMBAT = 3,
    CHAR_ANIMATION_VARIANT_POSE_2 = 4,  // of the idles, once
    CHAR_ANIMATION_VARIANT_POSE_1 = 5,
    CHAR_ANIMATION_VARIANT = 6,
    CHAR_ANIMATION_VARIANT_COMBAT = 7,
    CHAR_ANIMATION_ENTER_POSE_2 = 8,
    CHAR_ANIMATION_LEAVE_POSE_2 = 9,
    CHAR_ANIMATION_ENTER_POSE_1 = 10,
    CHAR_ANIMATION_LEAVE_POSE_1 = 11,
    CHAR_ANIMATION_EMOTE = 12,
    CHAR_ANIMATION_EMOTE_LOOPED = 13,
    CHAR_ANIMATION_ENTER_POSE = 14,
    CHAR_ANIMATION_TRANSFORM = 15,
    CHAR_ANIMATION_LEAVE_POSE = 16,
    CHAR_ANIMATION_WALK = 17,  // the first of the movements
    CHAR_ANIMATION_SWIM = 29,
    CHAR_ANIMATION_RUN_FAST = 30,
    CHAR_ANIMATION_TURN_LEFT = 31,
    CHAR_ANIMATION_TURN_RIGHT = 32,
    CHAR_ANIMATION_PICK_UP = 33,
    CHAR_ANIMATION_RISE = 34,
    CHAR_ANIMATION_WAIT_TO_ATTACK = 35,
    CHAR_ANIMATION_CAST_ON_SELF = 36,  // and on others, with the next one
    CHAR_ANIMATION_CAST_GLOBAL = 38,
    CHAR_ANIMATION_CAST_SPECIAL = 39,
    CHAR_ANIMATION_FLINCH = 40,
    CHAR_ANIMATION_ATTACK = 41,
    CHAR_ANIMATION_ATTACK_CRITICAL = 42,
    CHAR_ANIMATION_ATTACK_OTHER = 43,
    CHAR_ANIMATION_ATTACK_BACK = 44,
    CHAR_ANIMATION_ATTACK_SKILL = 45,
    CHAR_ANIMATION_SPELL_GLOBAL = 46,
    CHAR_ANIMATION_SPELL_SPECIAL = 47,
    CHAR_ANIMATION_SPELL_LONG = 48,  // on oneself; on others, the next one
    CHAR_ANIMATION_SPELL = 50,
    CHAR_ANIMATION_SPELL_SHORT = 52,
    CHAR_ANIMATION_HIT = 53,
    CHAR_ANIMATION_HIT_POSE_2 = 54,
    CHAR_ANIMATION_STAGGER = 55,
    CHAR_ANIMATION_FALL = 56,
    CHAR_ANIMATION_LIE = 57,
    CHAR_ANIMATION_GET_UP = 58,
    CHAR_ANIMATION_SCRIPTED = 59,
    CHAR_ANIMATION_SCRIPTED_LOOPED = 60,
    CHAR_ANIMATION_DEAD = 61,
    CHAR_ANIMATION_DIE = 62,
};

struct CharAnimation {
    u32 key, secondKey;  // AV_SEQ_NONE: none
    u16 priority;        // a lower one doesn't replace a higher one
    u16 flags;           // ECharAnimFlag, until the next animation
    u16 lastingFlags;
    bool ownClassFirst;
    bool keepsSwing;  // AV_ANIM_SWING
    u8 playFlags;     // EModelPlay
};
enum ECharAnimFlag : u32 {
    AV_ANIM_CASTS = 0x1,
    AV_ANIM_EMOTES = 0x2,
    AV_ANIM_LOOPS = 0x4,
    AV_ANIM_MOVES = 0x8,
    AV_ANIM_DOWN = 0x10,
    AV_ANIM_SWING = 0x20,     // the next attack swings the other way
    AV_ANIM_BLOCKED = 0x400,  // no other action begins
};
const CharAnimation& AvCharAnimGet(u32 animation);

constexpr u32 SEQ_FALLBACKS = 2;
u32 AvSeqGetFallback(u32 key, u32 attempt);  // 0: the key itself; AV_SEQ_NONE
constexpr u32 AV_MODEL_CLASSES = 12;         // by what a character holds; 0: nothing
u32 AvSeqMakeId(u32 key, u32 modelClass);
void AvSeqRegisterFallbacks();  // for what follows a character's sequences; once, at the start of the program

struct AvSequence {
    u32 id = AV_SEQ_NONE;
    u32 index = 0;
};

// The sequences of one model file, shared by all who look like it.
class CAvCharAnimSet {
public:
    explicit CAvCharAnimSet(HModel model);
    bool Lookup(u32 animation, u32 modelClass, AvSequence* sequence);  // false, and the first one, without any
    bool LookupSkill(u32 key, u32 modelClass, AvSequence* sequence) const;
    u32 PickRandom() const;  // an id for idle moments, or AV_SEQ_NONE
    bool IsOfLoadedModel() const { return m_isOfLoadedModel; }

private:
    struct Data {
        u32 id;
        u32 first;  // index
        u32 count;  // of variants
    };
    const Data* FindId(u32 id) const;
    const Data* Find(u32 animation, u32 modelClass) const;

    static constexpr u16 UNKNOWN = 0, MISSING = 0xFFFF;
    bool m_isOfLoadedModel;
    TArray<Data> m_dataArray;  // by id
    TArray<u32> m_randomIdles;
    u16 m_cache[CHAR_ANIMATIONS][AV_MODEL_CLASSES] = {};  // places in the array; the first one is looked up each time
};
CAvCharAnimSet* AvCharAnimGetSet(HModel model);  // stays until the shutdown
void AvCharAnimShutdown();
