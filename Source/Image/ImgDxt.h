#pragma once
#include "Base/Assert.h"
#include "Base/Coord.h"
#include "Image/ImgFormat.h"

// Encodes and decodes one block of 4 x 4 pixels of the DXT formats. The 16 pixels are ARGB 8888 words, row by
// row. A block is an alpha half, a colour half, or the two in this order, each of 8 bytes. When the first
// colour of a colour half isn't greater than the second, index 3 stands for the colour between the two.

constexpr u32 DXT_BLOCK_CX = 4;
constexpr u32 DXT_BLOCK_CY = 4;

enum EImgDxtAlpha : u32 {
    IMG_DXT_ALPHA_NONE,      // every pixel is opaque; for encoding only
    IMG_DXT_ALPHA_ONE_BIT,   // in the colour half: index 3 of three colours is transparent
    IMG_DXT_ALPHA_EXPLICIT,  // 4 bits for each pixel
    IMG_DXT_ALPHA_INTERP,    // two alphas and the steps between them
};

enum EImgDxtColor : u32 {
    IMG_DXT_COLOR_PLAIN,
    IMG_DXT_COLOR_PREMULTIPLIED,  // stored multiplied by alpha
    IMG_DXT_COLOR_LUMINANCE,      // stored at full brightness, which the alpha half scales
    IMG_DXT_COLOR_ALPHA_ONLY,     // no colour half
};

struct ImgDxtCodec {
    EImgDxtAlpha alphaEnc;
    EImgDxtColor colorMode;
};

// What the blocks of a format are made of.
constexpr ImgDxtCodec ImgDxtGetCodec(u32 format) {
    switch (format) {
        case GR_FORMAT_DXT1:
            return {IMG_DXT_ALPHA_ONE_BIT, IMG_DXT_COLOR_PLAIN};
        case GR_FORMAT_DXT2:
            return {IMG_DXT_ALPHA_EXPLICIT, IMG_DXT_COLOR_PREMULTIPLIED};
        case GR_FORMAT_DXT3:
            return {IMG_DXT_ALPHA_EXPLICIT, IMG_DXT_COLOR_PLAIN};
        case GR_FORMAT_DXT4:
            return {IMG_DXT_ALPHA_INTERP, IMG_DXT_COLOR_PREMULTIPLIED};
        case GR_FORMAT_DXT5:
        case GR_FORMAT_DXTN:
            return {IMG_DXT_ALPHA_INTERP, IMG_DXT_COLOR_PLAIN};
        case GR_FORMAT_DXTA:
            return {IMG_DXT_ALPHA_INTERP, IMG_DXT_COLOR_ALPHA_ONLY};
        case GR_FORMAT_DXTL:
            return {IMG_DXT_ALPHA_INTERP, IMG_DXT_COLOR_LUMINANCE};
        default:
            ASSERT_SWITCH(format);
    }
}

constexpr u32 ImgDxtGetBlockBytes(u32 format) {
    return format == GR_FORMAT_DXT1 || format == GR_FORMAT_DXTA ? 8 : 16;
}

// Answers the number of words written, 2 or 4. The pixels are changed.
u32 ImgDxtCompressBlock(u32* out, GrColor* pixels, u32 alphaEnc, u32 colorMode);
void ImgDxtDecompressBlock(GrColor* pixels, const void* block, u32 alphaEnc, u32 colorMode);

// The alpha half alone. Decoding leaves the pixels' colours as they are.
void ImgDxtEncodeAlphaExplicit(u32* out, const GrColor* pixels);
void ImgDxtEncodeAlphaInterp(u32* out, const GrColor* pixels);
void ImgDxtDecodeAlphaExplicit(GrColor* pixels, const void* block);
void ImgDxtDecodeAlphaInterp(GrColor* pixels, const void* block);

// Halves that show one value in all 16 pixels, as near as it can be stored.
void ImgDxtSolidColorBlock(u32* out, GrColor color, bool threeColors);  // whether three-colour blocks may be used
void ImgDxtSolidAlphaBlock(u32* out, u32 alpha);
