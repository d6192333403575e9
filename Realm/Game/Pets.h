#pragma once
#include "Realm/Game/Zone.h"

u32 PetGetAgent(const Player& player);             // 0: he has none
bool PetObeys(const Player& player, u32 agentId);  // his own one, or that of a hero
