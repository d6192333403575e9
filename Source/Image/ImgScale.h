#pragma once
#include "Base/Coord.h"

// Resamples an ARGB 8888 image with a cubic filter of 4 x 4 source pixels that wraps around at the edges.
// Both images have tightly packed rows and may not overlap. Sharpness 0 makes a halved image the mean of
// each 2 x 2 square, 0.5 is the Catmull-Rom spline, and more is sharper.
void ImgScale(u32* dest, const Coord2u& destDims, const u32* source, const Coord2u& sourceDims, f32 sharpness);
