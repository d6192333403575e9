#pragma once
#include "Base/Coord.h"

// An image in memory is one heap block, freed with MemFree: a table of pointers to its levels (level 0, the
// largest, first; a null pointer ends it), then the palette of a paletted image (256 colours), then the
// levels, smallest first, so that the largest can be cut off at the end. Rows are tightly packed. A cube
// image begins with a table of six faces, each a table of levels.
//
//   u8** levels = ImgMemAlloc(GR_FORMAT_DXT1, {256, 64}, 0, nullptr);
//   std::memcpy(levels[0], pixels, ImgCalcLevelSize(GR_FORMAT_DXT1, {256, 64}, 0));
//
// A level count of 0, or one above the full mip chain, stands for the full chain.

// The pixels are not initialised. `palette` may be null; it receives null for a format without palette.
u8** ImgMemAlloc(u32 format, const Coord2u& dims, u32 levels, GrColor** palette);
u8*** ImgMemAllocCube(u32 format, const Coord2u& dims, u32 levels);  // not paletted

// Adds levels above the largest, for the caller to fill, or drops the largest ones. `dims` are those of the
// new level 0. Answers the image, which may have moved; the other levels keep their pixels.
u8** ImgMemSetLevels(u8** block, u32 format, const Coord2u& dims, u32 levels);

// Whether the block is laid out as ImgMemAlloc would do it. The block may be null.
bool ImgMemIsValid(const u8* const* block, u32 format, const Coord2u& dims, u32 levels, bool palette);
bool ImgMemIsValidCube(const u8* const* const* block, u32 format, const Coord2u& dims, u32 levels);
