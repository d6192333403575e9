#pragma once
#include "Base/Coord.h"

// Fills the smaller mip levels of an image, each from the level above it by a box filter. One down-sampler
// for each pixel format puts itself into a table at program start; afterwards the table is only read, so
// that any thread may shrink its own images.

// The routines halve the source in both directions, only in width (a source of one row) or only in height
// (a source of one column). `destDims` counts pixels; a pitch of 0 stands for tightly packed rows.
class ImgMipper {
public:
    explicit ImgMipper(u32 format);  // for a static object that lives as long as the program
    virtual void ShrinkXY(void* dest, u32 destPitch, const Coord2u& destDims, const void* source,
                          u32 sourcePitch) const = 0;
    virtual void ShrinkX(void* dest, u32 destPitch, const Coord2u& destDims, const void* source,
                         u32 sourcePitch) const = 0;
    virtual void ShrinkY(void* dest, u32 destPitch, const Coord2u& destDims, const void* source,
                         u32 sourcePitch) const = 0;

protected:
    ~ImgMipper() = default;
};

// Writes the levels from `levelsProvided` up to `levelsRequested`. `dims` are those of level 0, `pitches`
// one for each level or null. Paletted formats can't be shrunk; no side may be odd unless it is 1.
void ImgMipGenerate(u8* const* levels, u32 format, const Coord2u& dims, const u32* pitches, u32 levelsProvided,
                    u32 levelsRequested);
