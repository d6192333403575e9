#pragma once
#include "Base/Types.h"

// How the cape of a guild looks. Messages carry it as seven numbers.
struct GuildTabard {
    u32 background;
    u32 patternColors;
    u32 emblemColors;
    u32 pattern;  // 0 to 8
    u32 variant;  // 0 to 31
    u32 emblem;   // 0 to 171
    u32 flags;
    bool operator==(const GuildTabard&) const = default;
};
static_assert(sizeof(GuildTabard) == 28);
