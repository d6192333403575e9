#pragma once
#include "Realm/Game/Zone.h"

u32 PetGetAgent(const Player& player);  // 0: he has none
