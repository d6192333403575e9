#pragma once
#include "Text/TextId.h"

// The heroes who can follow a player.

struct HeroRow {
    u32 name = TEXT_UNKNOWN;  // string ids
    u32 description = TEXT_EMPTY;
    u32 cost = 6000;  // reward points, to unlock the hero for PvP
};
HeroRow ConstHeroGetData(u32 hero);  // of mercenaries and of those who aren't written yet: unknown
