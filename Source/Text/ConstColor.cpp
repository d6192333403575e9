#include "Text/ConstColor.h"

#include <algorithm>

#include "Base/Assert.h"

const ConstColorInfo& ConstColorGetTeamInfo(u32 colorId) {
    static constexpr ConstColorInfo TEAMS[COLOR_IDS - 1] = {
        // made from red
        {0, 1, 4.0f, 1, 1},        // blue
        {0, 1, 0, 1, 1},           // red
        {0.1f, 1, 0.8f, 1, 1.1f},  // yellow
        {0, 1, 3.1f, 0.9f, 1},     // teal
        {0, 1, 4.9f, 0.9f, 1},     // purple
        {0, 1, 2.0f, 0.9f, 1},     // green
        {0, 1, 0, 0.1f, 1},        // grey
    };
    ASSERT(colorId);
    return TEAMS[std::min(colorId, COLOR_IDS - 1) - 1];
}
