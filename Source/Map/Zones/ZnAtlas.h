#pragma once
#include <span>
#include <vector>

#include "Base/Coord.h"

// Finds room for pictures in the smallest common one, by halving blocks. Sides are powers of two; whatever isn't as
// wide as high, or twice as wide, counts as 8 x 8. Too many share a corner of the largest picture.
struct ZnAtlasLayout {
    Coord2u dims;
    std::vector<Coord2u> corners;  // of each picture
    bool isFull = false;
};
ZnAtlasLayout ZnLayOutAtlas(std::span<const Coord2u> pictures);
