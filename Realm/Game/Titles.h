#pragma once
#include "Realm/Game/Zone.h"

// What a character can boast of. Titles follow from what it has done; it chooses the one that the others see.

u32 TitleGetShownTier(const Sheet& sheet);  // 0: it shows none
