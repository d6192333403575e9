#pragma once
#include "Base/Types.h"

// Colours of the game as changes of a picture's own colours, for GrTextureAdjustColor.

struct ConstColorInfo {
    f32 brightness, contrast;
    f32 hue;  // radians
    f32 saturation, value;
};

constexpr u32 COLOR_IDS = 8;                               // of teams; also in place of one: none
const ConstColorInfo& ConstColorGetTeamInfo(u32 colorId);  // from 1 on; those above 7 look like 7
