#pragma once
#include "Realm/Game/Zone.h"

// What a character has achieved on each map. Each is a medal from 1 to 3; a land is cleared or not.

enum EAchievement : u32 { ACHIEVED_HARD = 0, ACHIEVED_NORMAL = 2, ACHIEVED_CLEARED = 4 };  // first bit
void AchievementAdd(Player& player, u32 mapId, EAchievement achievement, u32 medal = 1);
bool AchievementHas(const Player& player, u32 mapId);  // any of them
void AchievementsTell(Player& player);                 // which his world map shows, and the places that he knows
