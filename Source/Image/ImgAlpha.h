#pragma once
#include "Base/Coord.h"

// Masks that textures carry in their alpha.

// The alpha of the texel at a texture coordinate from 0 to 1, in one level of a DXT5 image.
u32 ImgSampleAlpha(const void* bits, u32 format, const Coord2u& dims, const Coord2f& uv);

// An alpha can hold two masks, one below 128 and one from there on. Either of them takes the whole range then;
// what belongs to the other counts as its nearest end. All levels in place; ARGB 8888 and DXT5 lose the least.
void ImgUnpack(u8* const* bits, u32 format, const Coord2u& dims, u32 levels, bool lowHalf);
