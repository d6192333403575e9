#pragma once
#include "Base/Coord.h"

// The pixel formats of images and textures, and what can be said about each. Pixels are little-endian
// words; their names list the channels from the top bit down.

enum EGrFormat : u32 {
    GR_FORMAT_ARGB8888,  // the hub: every format converts from and to it, unless ImgBlt.h says otherwise
    GR_FORMAT_XRGB8888,
    GR_FORMAT_ARGB4444,
    GR_FORMAT_ARGB1555,
    GR_FORMAT_RGB888,
    GR_FORMAT_RGB565,
    GR_FORMAT_RGB555,
    GR_FORMAT_R32F,
    GR_FORMAT_AL88,
    GR_FORMAT_AL44,
    GR_FORMAT_AL8,  // one byte is both alpha and luminance
    GR_FORMAT_L8,
    GR_FORMAT_A8,
    GR_FORMAT_P8,
    GR_FORMAT_VU88,
    GR_FORMAT_DXT1,
    GR_FORMAT_DXT2,  // as DXT3, colours multiplied by alpha
    GR_FORMAT_DXT3,
    GR_FORMAT_DXT4,  // as DXT5, colours multiplied by alpha
    GR_FORMAT_DXT5,
    GR_FORMAT_DXTA,  // the alpha half of DXT5 alone
    GR_FORMAT_DXTL,  // as DXT5, alpha scales the colour
    GR_FORMAT_DXTN,  // as DXT5, alpha holds red
    GR_FORMAT_INTZ,
    GR_FORMAT_ABGR8888,
    GR_FORMAT_BGR888,
    GR_FORMAT_UV88,
    GR_FORMATS  // also stands for "no format"
};

enum EImgFormatFlag : u32 {
    IMG_FMT_COMPRESSED = 0x001,  // blocks of 4 x 4 pixels
    IMG_FMT_PACKED_COLOR = 0x002,
    IMG_FMT_PACKED_LUMINANCE = 0x004,
    IMG_FMT_PALETTED = 0x008,
    IMG_FMT_COLOR = 0x010,
    IMG_FMT_ALPHA = 0x020,
    IMG_FMT_ONE_BIT_ALPHA = 0x040,
    IMG_FMT_GRADED_ALPHA = 0x080,
    IMG_FMT_LUMINANCE = 0x100,  // one channel: luminance, depth or a number
    IMG_FMT_NORMAL_MAP = 0x200,
    IMG_FMT_BUMP = 0x400,
    IMG_FMT_REVERSED_ORDER = 0x800,  // red and blue stand in each other's place
};

struct ImgChannelMasks {
    u32 blue = 0, green = 0, red = 0, alpha = 0;
    bool operator==(const ImgChannelMasks&) const = default;
};

u32 ImgFmtClassify(u32 format);         // EImgFormatFlag
u32 ImgFmtGetBitsPerPixel(u32 format);  // 4 or 8 for block formats
u32 ImgFmtGetAlphaBits(u32 format);
Coord2u ImgFmtGetBlockDims(u32 format);  // {4, 4} for block formats, else {1, 1}
u32 ImgFmtGetBlockBytes(u32 format);     // of one such block, that is of a pixel for other formats
const char16_t* ImgFmtGetName(u32 format);

// Luminance stands in the red mask. Formats that aren't packed have no masks. Reversed formats have the
// masks of their twins, so that a search never finds them.
ImgChannelMasks ImgFmtGetMasks(u32 format);
u32 ImgFmtFindByMasks(const ImgChannelMasks& masks, bool luminance);  // GR_FORMATS: none

u32 ImgFmtConvertPixel(u32 destFormat, u32 sourceFormat, u32 value);  // both packed

u32 ImgCalcLevels(const Coord2u& dims);  // of a full mip chain

// Bytes of one level; `dims` are those of level 0. Sizes that no memory holds are answered as such and
// never wrap round to small ones.
u64 ImgCalcLevelSize(u32 bitsPerPixel, const Coord2u& blockDims, const Coord2u& dims, u32 level);
u64 ImgCalcLevelSize(u32 format, const Coord2u& dims, u32 level);

// Size of level 1 when `dims` are those of level 0, and so on down to 1 x 1.
constexpr Coord2u ImgHalveDims(const Coord2u& dims) {
    return {dims.x > 1 ? dims.x / 2 : 1, dims.y > 1 ? dims.y / 2 : 1};
}

// Channels change their width by these two rules everywhere: widening n bits to m repeats the top bits,
// narrowing n bits to m rounds. Narrowing undoes widening. T is a number or a vector of numbers.
template <class T>
constexpr T EQ_UP(u32 m, u32 n, T a) {
    return a << (m - n) | a >> (2 * n - m);
}
template <class T>
constexpr T EQ_DN(u32 m, u32 n, T a) {
    return (a - (a >> m) + (1u << (n - m - 1))) >> (n - m);
}
