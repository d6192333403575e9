#pragma once
#include <span>

#include "Base/Array.h"
#include "Base/Coord.h"
#include "Image/ImgBlt.h"
#include "Image/ImgFormat.h"

// What the program does with images: read, write, convert, scale. An image is a block as of ImgMem.h: its
// "bits" are the table of its levels. Formats are EGrFormat. All functions may run on any thread, each on
// its own images.
//
//   u8** bits;
//   u32 format;
//   Coord2u dims;
//   if (GrImageReadFile(path, &bits, nullptr, &format, &dims)) {
//       ...
//       GrImageFree(bits);
//   }

// A level count of 0 stands for the full mip chain, here and below. The pixels are not initialised.
u8** GrImageAlloc(u32 format, const Coord2u& dims, u32 levels = 0, GrColor** palette = nullptr);
void GrImageFree(u8** bits);   // null is fine
void GrImageFree(u8*** cube);  // of GrImageReadCube
u32 GrImageCalcLevelCount(const Coord2u& dims);

// Read ATEX, DDS, BMP, DCX, PCX, PSD and TGA files. The image has room for the full mip chain, of which the
// first `levels` are filled. A paletted file read without a palette becomes ARGB 8888 or RGB 888. Answers may
// be null; without `bits` only the file's header is read, and `format` is the file's own.
bool GrImageRead(std::span<const u8> data, u8*** bits, GrColor** palette, u32* format, Coord2u* dims,
                 u32* levels = nullptr);
// The name is a path or an archive file's encoded name.
bool GrImageReadFile(const char16_t* name, u8*** bits, GrColor** palette, u32* format, Coord2u* dims,
                     u32* levels = nullptr);
// Only cube maps in DDS form. `bits` is a table of six faces, each a table of levels.
bool GrImageReadCube(std::span<const u8> data, u8**** bits, u32* format, Coord2u* dims, u32* levels = nullptr);

// The extension chooses the kind of file: atex, attx, bmp, dcx, dds, jpg, pcx, psd, raw, rle (a packed bmp) or
// tga. False for another one, or when such a file can't hold the format or so many levels. A JPEG takes one
// level of XRGB 8888. `name` may be the extension alone.
bool GrImageWrite(TArray<u8>& output, const char16_t* name, const u8* const* bits, const GrColor* palette, u32 format,
                  const Coord2u& dims, u32 levels);
bool GrImageWriteFile(const char16_t* path, const u8* const* bits, const GrColor* palette, u32 format,
                      const Coord2u& dims, u32 levels);

// Converts whole levels of two images of equal size.
void GrImageBlt(u8* const* destBits, const GrColor* destPalette, u32 destFormat, const u8* const* sourceBits,
                const GrColor* sourcePalette, u32 sourceFormat, const Coord2u& dims, u32 levels, u32 bltFlags);
// Converts a part of the source into the destination at `destPos`. A level count of 0 stands for all that the
// two images have in common. See ImgBltRect.
void GrImageBltRect(u8* const* destBits, const GrColor* destPalette, u32 destFormat, const Coord2u& destPos,
                    const Coord2u& destDims, const u8* const* sourceBits, const GrColor* sourcePalette,
                    u32 sourceFormat, const ImgRect& sourceRect, const Coord2u& sourceDims, u32 levels, u32 bltFlags);

struct GrImageScaleParams {
    u8* const* destBits = nullptr;
    const GrColor* destPalette = nullptr;
    u32 destFormat = GR_FORMATS;
    Coord2u destDims;
    const u8* const* sourceBits = nullptr;
    const GrColor* sourcePalette = nullptr;
    u32 sourceFormat = GR_FORMATS;
    Coord2u sourceDims;
    f32 sharpness = 1;  // see ImgScale
};
void GrImageScale(const GrImageScaleParams& params);  // level 0 into level 0

// Makes the levels from `levelsProvided` up to `levelsWanted` by scaling, each from the one above it.
void GrImageBuildMips(u8* const* bits, const GrColor* palette, u32 format, u32 width, u32 height, u32 levelsProvided,
                      u32 levelsWanted, f32 sharpness);

void GrImageFlip(u8* const* bits, u32 format, const Coord2u& dims, u32 levels,
                 u32 flags);  // 1: left to right, 2: top to bottom
