#pragma once
#include "Realm/Game/Zone.h"

// What a character knows of the world map: all that it has come near to.

bool ExploreKnows(const Player& player, u32 mapId);  // he has been there, and so may see it on his world map
u32 ExploreCount(const Sheet& sheet);                // how many cells of the maps
void ExploreShowWatched(Player& player);             // what he knows, and the land on which he watches others
