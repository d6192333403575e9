#pragma once
#include "Base/Coord.h"

// Converts images between pixel formats, blends them and copies parts of them. A pair of formats that has
// no converter of its own goes through ARGB 8888. Any thread may convert its own images.
//
// Level tables are those of ImgMem.h, level 0 first. A palette has 256 colours; it is read when its format
// is paletted and may be null otherwise. Pitches are bytes from row to row (for block formats, from one
// row of blocks to the next), one for each level; null stands for tightly packed rows.

enum EGrBltFlag : u32 {
    GR_BLT_BLEND = 1,                // over the destination, by the source's alpha
    GR_BLT_PRESERVE_DEST_ALPHA = 2,  // not together with the next one
    GR_BLT_PRESERVE_DEST_RGB = 4,
};

constexpr u32 MAX_LEVEL_COUNT = 34;  // more than any image has

// x1 and y1 lie just outside.
struct ImgRect {
    u32 x0 = 0, y0 = 0, x1 = 0, y1 = 0;
    bool operator==(const ImgRect&) const = default;
};

// Converts whole levels of two images of equal size. Answers the number of passes: 1, or 2 when the way led
// through ARGB 8888.
u32 ImgBlt(u8* const* destBits, const GrColor* destPalette, u32 destFormat, const u32* destPitches,
           const u8* const* sourceBits, const GrColor* sourcePalette, u32 sourceFormat, const u32* sourcePitches,
           const Coord2u& dims, u32 levels, u32 bltFlags);

// Converts a part of the source to `destPos` and keeps all levels of the destination true to each other. All
// sides are powers of two; the rectangles lie on block borders. What doesn't fit on the right and below is cut.
u32 ImgBltRect(u8* const* destBits, const GrColor* destPalette, u32 destFormat, const Coord2u& destPos,
               const Coord2u& destDims, const u32* destPitches, const u8* const* sourceBits,
               const GrColor* sourcePalette, u32 sourceFormat, const ImgRect& sourceRect, const Coord2u& sourceDims,
               const u32* sourcePitches, u32 levels, u32 bltFlags);

bool ImgBltIsDirect(u32 destFormat, u32 sourceFormat);  // one pass is enough
// Whether there is any way. ARGB 8888 takes every format under all flags that go together, other formats only what
// they can keep.
bool ImgBltIsPossible(u32 destFormat, u32 sourceFormat, u32 bltFlags);

void ImgBltCalcPitches(u32 format, u32 width, u32 levels, u32* pitches);  // of tightly packed rows
