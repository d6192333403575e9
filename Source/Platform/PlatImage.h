#pragma once
#include <span>
#include <vector>

#include "Base/Coord.h"

// Pictures from PNG and JPEG files, for windows that draw their own. False when it is none.
[[nodiscard]] bool PlatImageDecode(std::span<const u8> file, Coord2u* dims, std::vector<GrColor>* pixels);
