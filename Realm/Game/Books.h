#pragma once
#include "Realm/Game/Zone.h"

// Books that players read, and whose pages they put in and take out.

void BookOpen(Player& player, const Item& book);  // at the player's client, which closes it when it is open there
