#pragma once
#include "Realm/Game/Zone.h"

void ContestsTell(Player& player);  // which tournaments there are, and how they stand
