#pragma once
#include "Base/Types.h"

// The small pictures of the bars and monitors in the game view.

enum EConstHudFile : u32 {
    FILE_CHART_DIGITS = 111770,  // the characters ( to >, 7 pixels high
    FILE_STATUS_COMBO = 408600,
    FILE_STATUS_DOTS,
    FILE_STATUS_READY,
    FILE_TARGET_CLEAR,
    FILE_EFFECT_OBJECTIVES,
    FILE_EFFECT_COUNTER,
    FILE_EFFECT_BOOST,
    FILE_EFFECT_PENALTY,
    FILE_PARTY_COMMANDER = 408720,
    FILE_PARTY_BATTLES,
    FILE_OBSERVE_ICONS = 408730,
};
