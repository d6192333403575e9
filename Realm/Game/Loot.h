#pragma once
#include "Realm/Game/Zone.h"

// Items on the ground, and the chest.

void LootPlaceChest(CZone& zone);
void LootLeave(const Agent& foe);  // what it drops when it dies
void LootStep(Agent& agent);
