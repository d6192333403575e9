/*
 * Reads and rewrites masks that are kept in alpha. ImgSampleAlpha works out a single texel from
 * its DXT5 block without decoding the rest. ImgUnpack stretches one half of the alpha range, level
 * by level; in DXT5 just the alpha half of a block is decoded and encoded again, so its colour
 * stays untouched.
 */
#include "Image/ImgAlpha.h"

#include "Base/Math.h"
#include "Image/ImgBltInternal.h"
#include "Image/ImgDxtInternal.h"
#include "Image/ImgPixelInternal.h"

u32 ImgSampleAlpha(const void* bits, u32 format, const Coord2u& dims, const Coord2f& uv) {
    ASSERT(bits);
    ASSERT(format == GR_FORMAT_DXT5);
    ASSERT(dims.x && dims.y);
    ASSERT(uv.x >= 0 && uv.x <= 1 && uv.y >= 0 && uv.y <= 1);
    // Scaling by dims - 1 lets a coordinate of 1 hit the last texel. In 8 by 8 texels (1, 0.5)
    // gives x 7 and y 3, which is pixel 15 of block 1.
    const u32 x = MathFloorToUnsigned(uv.x * static_cast<f32>(dims.x - 1));
    const u32 y = MathFloorToUnsigned(uv.y * static_cast<f32>(dims.y - 1));
    const std::size_t blocksPerRow = (dims.x + DXT_BLOCK_CX - 1) / DXT_BLOCK_CX;
    const std::size_t block = y / DXT_BLOCK_CY * blocksPerRow + x / DXT_BLOCK_CX;
    const u32 pixel = y % DXT_BLOCK_CY * DXT_BLOCK_CX + x % DXT_BLOCK_CX;

    const u64 half = ImgDxtLoadHalf(static_cast<const u8*>(bits) + block * ImgDxtGetBlockBytes(format));
    const u32 a0 = half & 0xFF, a1 = half >> 8 & 0xFF, index = half >> (16 + 3 * pixel) & 7;
    if (index == 0) return a0;
    if (index == 1) return a1;
    // With the endpoints 200 and 60, index 3 gives (2 * 60 + 5 * 200 + 3) / 7 = 160. In the other
    // order 6 and 7 are fixed values and four steps remain.
    if (a0 > a1) return ((index - 1) * a1 + (8 - index) * a0 + 3) / 7;
    if (index == 6) return 0;
    if (index == 7) return 255;
    return ((index - 1) * a1 + (6 - index) * a0 + 3) / 5;  // rounds up from above 2/5, unlike the decoder
}

namespace {

ALWAYS_INLINE GrColor UnpackPixel(GrColor color, bool lowHalf) {
    const u32 alpha = color >> 24;
    // An alpha of 100 gives 200 for the low mask and 0 for the high one; 200 gives 255 and 144.
    const u32 mask = lowHalf ? std::min(2 * alpha, 255u) : 2 * (std::max(alpha, 128u) - 128);
    return (color & 0xFFFFFF) | mask << 24;
}

MULTIVERSION void UnpackPixels(u8* bits, const Coord2u& dims, bool lowHalf) {
    ImgChangePixels<ImgPixel<GR_FORMAT_ARGB8888>>(
        bits, dims, [=](GrColor color) IMG_INLINE_LAMBDA { return UnpackPixel(color, lowHalf); });
}

void UnpackBlocks(u8* bits, const Coord2u& dims, bool lowHalf) {
    const std::size_t count = ImgCalcLevelSize(GR_FORMAT_DXT5, dims, 0) / ImgDxtGetBlockBytes(GR_FORMAT_DXT5);
    for (std::size_t block = 0; block < count; ++block, bits += ImgDxtGetBlockBytes(GR_FORMAT_DXT5)) {
        const u64 half = ImgDxtLoadHalf(bits);
        // The second endpoint doesn't matter here, as no index names it.
        if (!(half & 0xFF) && !(half >> 16)) continue;  // all transparent in the plainest form: it stays so
        GrColor pixels[16] = {};
        ImgDxtDecodeAlphaInterp(pixels, bits);
        for (GrColor& pixel : pixels)
            pixel = UnpackPixel(pixel, lowHalf);
        u32 words[2];
        ImgDxtEncodeAlphaInterp(words, pixels);
        std::memcpy(bits, words, sizeof words);
    }
}

}  // namespace

void ImgUnpack(u8* const* bits, u32 format, const Coord2u& dims, u32 levels, bool lowHalf) {
    if (format != GR_FORMAT_ARGB8888 && format != GR_FORMAT_DXT5)
        return ImgChangeLevels(bits, format, dims, levels,
                               [=](u8* pixels, const Coord2u& count) { UnpackPixels(pixels, count, lowHalf); });
    const auto unpack = format == GR_FORMAT_DXT5 ? UnpackBlocks : UnpackPixels;
    Coord2u levelDims = dims;
    for (u32 level = 0; level < levels; ++level) {
        unpack(bits[level], levelDims, lowHalf);
        levelDims = ImgHalveDims(levelDims);
    }
}
