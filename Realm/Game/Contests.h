#pragma once
#include "Realm/Game/Zone.h"

// Who is better than the others: the ladder of the guilds, and tournaments that have been fought out.

constexpr u32 FEAT_LADDER = 0;  // of Source/Text/ConstFeat.cpp

void ContestsTellAll(Player& player);
