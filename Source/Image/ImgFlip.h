#pragma once
#include "Base/Coord.h"

// Turns an image round in place: `mirror` swaps left and right, `flip` top and bottom, in all levels. Not for
// DXTN. Nothing is lost, but for levels of block formats whose side is neither a whole number of blocks nor
// fits one block: these are encoded again.
void ImgFlip(u8* const* bits, u32 format, const Coord2u& dims, u32 levels, bool mirror, bool flip);
