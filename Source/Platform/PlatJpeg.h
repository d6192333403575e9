#pragma once
#include <vector>

#include "Base/Types.h"

// JPEG files, written by the system's library.

// Pixels are 0x..RRGGBB words, row by row. Quality goes up to 100. Answers the whole file, nothing when it can't
// be made.
std::vector<u8> PlatJpegEncode(const u32* pixels, u32 width, u32 height, u32 quality);
