#pragma once
#include "Realm/Game/Zone.h"

// Items on the ground, and the chest.

void LootStep(Agent& agent);
void LootKeep(CRealm& realm);  // what players have dropped, with their accounts
