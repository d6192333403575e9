#pragma once
#include "Realm/Game/Zone.h"

// Items on the ground, and the chest.

void LootStep(Agent& agent);
