#pragma once
#include "Base/Coord.h"

// What conversions of pixels and blocks have to answer, written for the eye and not for speed: one pixel and one
// channel after the other, with true divisions.

struct RefImage {
    u8* bits;
    u32 format;
    u32 pitch;
    const GrColor* palette;
    const u8* lookup;  // of the palette, when the image is written
};

// For a pair of formats that is converted in one pass.
void RefConvert(const RefImage& dest, const RefImage& source, const Coord2u& dims, u32 bltFlags);

u32 RefCompressBlock(u8* out, GrColor* pixels, u32 alphaEnc, u32 colorMode);  // answers the bytes written
void RefDecompressBlock(GrColor* pixels, const u8* block, u32 alphaEnc, u32 colorMode);
