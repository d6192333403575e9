#pragma once
#include "Base/Types.h"

// The forward Fourier transform of 2^log2Size complex values, in place; at most 2^14. With real and imaginary parts
// swapped it is the backward one. Neither scales. The first call of all fills a table.

namespace Smix {

constexpr i32 FFT_MAX_LOG2 = 14;

void transformFourier(f32* real, f32* imaginary, i32 log2Size);

}  // namespace Smix
