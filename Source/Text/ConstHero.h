#pragma once
#include "Text/TextId.h"

// The heroes who can follow a player.

struct HeroRow {  // string ids
    u32 name = TEXT_UNKNOWN;
    u32 description = TEXT_EMPTY;
};
HeroRow ConstHeroGetData(u32 hero);  // of mercenaries and of those who aren't written yet: unknown
