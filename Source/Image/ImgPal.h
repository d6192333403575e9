#pragma once
#include "Base/Coord.h"

// Finds palette entries for true colours. A palette has 256 colours.

constexpr u32 IMG_PAL_COLORS = 256;
constexpr u32 IMG_PAL_INVERSE_TRANSPARENT = 0x10000;

// The lookup has one palette index for each RGB 565 colour and, at IMG_PAL_INVERSE_TRANSPARENT, the index
// of the most transparent entry. Colours map to entries with an alpha of 128 or more. Free any lookup with
// ImgPalInverseFree.
u8* ImgPalInverseCreate(const GrColor* palette);
void ImgPalInverseFree(u8* inverse);

bool ImgPalHasAlpha(const GrColor* palette);  // any entry that isn't fully opaque
