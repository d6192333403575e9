#pragma once
#include "Base/Types.h"

// What somebody is under, as bits of his status. It shows as marks behind his name, and in the colour of his health.

enum ECharCondition : u32 {
    CHAR_CONDITION_BLEEDING = 0x1,
    CHAR_CONDITION_WEAKENED = 0x2,
    CHAR_CONDITION_DEEP_WOUND = 0x20,
    CHAR_CONDITION_POISONED = 0x40,
    CHAR_CONDITION_WARDED = 0x80,
    CHAR_CONDITION_DRAINED = 0x400,
    CHAR_CONDITION_CURSED = 0x800,
    CHAR_CONDITION_ARMED = 0x8000,  // by a spell on his weapon
};
