#pragma once
#include "Pack/Map/StoredTerrain.h"

// What covers the lands: a texture, and the sound of steps on it.

enum EGround : u8 {  // a higher one lies over the others
    GROUND_LAKE_BED,
    GROUND_CLIFF,
    GROUND_ROCK,
    GROUND_GRAVEL,
    GROUND_SAND,
    GROUND_PATH,
    GROUND_FOREST,
    GROUND_DRY_GRASS,
    GROUND_GRASS,
    GROUND_PAVING,
    GROUNDS,
};

void GroundsPack();                         // their textures
void GroundsAddTo(StoredTerrain& land);     // so that its tiles can name them
// With its heights: the lake's bed doesn't reach up a bank, and a tile has room for three pieces of textures.
void GroundsSettle(StoredTerrain& land);
