#pragma once
#include "Base/Coord.h"

// Resamples an ARGB 8888 image with a cubic filter of 4 x 4 source pixels that wraps around at the edges.
// Both images have tightly packed rows and may not overlap. Sharpness 0 makes a halved image the mean of
// each 2 x 2 square, 0.5 is the Catmull-Rom spline, and more is sharper.
void ImgScale(u32* dest, const Coord2u& destDims, const u32* source, const Coord2u& sourceDims, f32 sharpness);

// Makes the mip levels of an image from `levelsProvided` up to `levelsWanted` by scaling, one with each step. The
// last of the given levels is the source; the work is done in ARGB 8888 and loses nothing from level to level.
//
//   CImgMipScaler scaler(bits, nullptr, format, dims, 1, 9, 0);
//   while (scaler.Step()) {}
class CImgMipScaler {
public:
    CImgMipScaler(u8* const* bits, const GrColor* palette, u32 format, const Coord2u& dims, u32 levelsProvided,
                  u32 levelsWanted, f32 sharpness);
    ~CImgMipScaler();
    CImgMipScaler(const CImgMipScaler&) = delete;
    CImgMipScaler& operator=(const CImgMipScaler&) = delete;

    bool Step();  // false when there was nothing left to make

private:
    u8* const* m_bits;
    const GrColor* m_palette;
    u32 m_format;
    Coord2u m_dims;  // of the last finished level
    u32 m_level;     // the next one
    u32 m_levels;
    f32 m_sharpness;
    u8** m_work;
};
