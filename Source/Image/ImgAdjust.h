#pragma once
#include "Base/Coord.h"

// Changes the colours of an image by a matrix, in the image's own format and in place.
//
//   ImgAdjMatrix matrix;
//   ImgAdjMatrixIdentity(&matrix);
//   ImgAdjMatrixBrightness(0, 1.2f, &matrix);
//   ImgAdjApply(levels, format, dims, levelCount, matrix);

// Each row makes one channel: three weights of the old channels and an offset in units of 1/255. The channels
// are blue, green and red, in this order everywhere; alpha stays as it is.
struct ImgAdjMatrix {
    f32 m[3][4];
};

void ImgAdjMatrixIdentity(ImgAdjMatrix* matrix);
void ImgAdjMatrixMultiply(const ImgAdjMatrix& op, ImgAdjMatrix* matrix);  // op takes effect after the matrix

// These add their effect to what the matrix already does.
void ImgAdjMatrixBrightness(f32 brightness, f32 contrast, ImgAdjMatrix* matrix);  // -1 to 1, 0 for no change; 1
void ImgAdjMatrixBrightnessRgb(f32 brightness0, f32 brightness1, f32 brightness2, f32 contrast, ImgAdjMatrix* matrix);
void ImgAdjMatrixScaleRgb(f32 scale0, f32 scale1, f32 scale2, ImgAdjMatrix* matrix);
void ImgAdjMatrixHsv(f32 hue, f32 saturation, f32 value, ImgAdjMatrix* matrix);  // a turn in radians; 1; 1

// Formats without colour stay as they are. Not for paletted ones.
void ImgAdjApply(u8* const* bits, u32 format, const Coord2u& dims, u32 levels, const ImgAdjMatrix& matrix);
