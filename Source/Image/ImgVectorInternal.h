#pragma once
#include "Base/Types.h"

// The hot loops of the image library run over 16 pixels at a time, a number that the compiler knows and turns
// into vector instructions. IMG_MULTIVERSION builds a function for wider vectors too; the best version for the
// processor is chosen at program start. What such a function calls is IMG_INLINE, or it would stay narrow.

#define IMG_INLINE [[gnu::always_inline]] inline
#define IMG_INLINE_LAMBDA __attribute__((always_inline))

// The choice is made before the thread sanitizer has started, which it doesn't survive; clang names the
// processors otherwise.
#if defined(__clang__) || defined(__SANITIZE_THREAD__)
#define IMG_MULTIVERSION
#else
#define IMG_MULTIVERSION [[gnu::target_clones("default", "arch=x86-64-v3", "arch=x86-64-v4")]]
#endif

// x / 255 for x < 65535
IMG_INLINE constexpr u32 ImgDiv255(u32 x) {
    return (x + 1 + (x >> 8)) >> 8;
}
