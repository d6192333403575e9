#pragma once
#include "Base/Types.h"
#include "Base/Vector.h"

// The hot loops of the image library run over 16 pixels at a time, a number that the compiler knows and turns into
// vector instructions.

#define IMG_INLINE_LAMBDA __attribute__((always_inline))

// x / 255 for x < 65535
ALWAYS_INLINE constexpr u32 ImgDiv255(u32 x) {
    return (x + 1 + (x >> 8)) >> 8;
}
