#pragma once
#include <algorithm>

#include "Base/Coord.h"
#include "Image/ImgBlt.h"
#include "Image/ImgVectorInternal.h"

// How colours are laid over each other. An alpha of 8 bits becomes a weight from 0 to 15. The two shares of a
// channel are rounded so that a colour laid over itself stays the same.

constexpr u32 IMG_FULL_WEIGHT = 15;

ALWAYS_INLINE constexpr u32 ImgAlphaToWeight(u32 alpha) {
    return ImgDiv255(15 * alpha + 128);
}

// value * weight / 15, rounded so that the shares of two weights that make 15 make up the value.
ALWAYS_INLINE constexpr u32 ImgBlendShare(u32 weight, u32 value) {
    return (value * weight + 8 - weight / 8 * 2) * 4370 >> 16;  // 4370 / 65536 divides by 15 up to 4680
}

template <class F>
ALWAYS_INLINE constexpr GrColor ImgCombineColors(GrColor a, GrColor b, F combine) {  // alpha 0
    return combine(a >> 16 & 0xFF, b >> 16 & 0xFF) << 16 | combine(a >> 8 & 0xFF, b >> 8 & 0xFF) << 8 |
           combine(a & 0xFF, b & 0xFF);
}

// The colour of the source over that of the destination, with alpha 0.
ALWAYS_INLINE constexpr GrColor ImgBlendColor(GrColor source, GrColor dest, u32 weight) {
    return ImgCombineColors(source, dest, [=](u32 s, u32 d) IMG_INLINE_LAMBDA {
        return ImgBlendShare(weight, s) + ImgBlendShare(IMG_FULL_WEIGHT - weight, d);
    });
}

ALWAYS_INLINE constexpr GrColor ImgBlendPixel(GrColor source, GrColor dest) {
    return ImgBlendColor(source, dest, ImgAlphaToWeight(source >> 24)) | std::max(source >> 24, dest >> 24) << 24;
}

// What a source pixel makes of the destination's under a set of EGrBltFlag.
template <u32 flags>
ALWAYS_INLINE constexpr GrColor ImgMixPixel(GrColor source, GrColor dest) {
    GrColor mixed = source;
    if constexpr (flags & GR_BLT_BLEND) mixed = ImgBlendPixel(source, dest);
    if constexpr (flags & GR_BLT_PRESERVE_DEST_ALPHA) mixed = (mixed & 0xFFFFFF) | (dest & 0xFF000000);
    if constexpr (flags & GR_BLT_PRESERVE_DEST_RGB) mixed = (mixed & 0xFF000000) | (dest & 0xFFFFFF);
    return mixed;
}

// Of a colour: 255 for white, and the value itself for a grey.
ALWAYS_INLINE constexpr u32 ImgGetLuminance(GrColor color) {
    return (14443 * (color >> 16 & 0xFF) + 46649 * (color >> 8 & 0xFF) + 4701 * (color & 0xFF)) >> 16;
}
