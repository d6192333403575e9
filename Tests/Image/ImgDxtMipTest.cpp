/*
 * Checks the generation of smaller DXT levels against a plain model of it. The model decodes the
 * texels above each pixel with ReadTexel, averages them with MixTexels and encodes the block with
 * the reference encoder. The result must equal that of ImgMipGenerate byte for byte, so both sides
 * have to round alike at every step.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

#include "Image/ImgDxt.h"
#include "Image/ImgFormat.h"
#include "Image/ImgMip.h"
#include "Image/ImgReference.h"

namespace {

struct Texel {
    u32 c[4];  // blue, green, red, alpha
};

Texel ReadTexel(const u8* level, u32 format, u32 width, u32 x, u32 y) {
    const ImgDxtCodec codec = ImgDxtGetCodec(format);
    const u32 block = y / 4 * ((width + 3) / 4) + x / 4;
    const bool alphaOnly = codec.colorMode == IMG_DXT_COLOR_ALPHA_ONLY;
    GrColor pixels[16];
    // Premultiplied colours are decoded as they are stored and divided by alpha below, unless it
    // is 0. Random blocks can hold colours above their alpha: 100 at alpha 50 gives 510, which is
    // cut to 255.
    RefDecompressBlock(pixels, level + block * ImgDxtGetBlockBytes(format), codec.alphaEnc,
                       alphaOnly ? IMG_DXT_COLOR_ALPHA_ONLY : IMG_DXT_COLOR_PLAIN);
    const GrColor color = pixels[y % 4 * 4 + x % 4];
    Texel texel = {{color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF, color >> 24}};
    for (u32 i = 0; i < 3 && codec.colorMode == IMG_DXT_COLOR_PREMULTIPLIED && texel.c[3]; ++i)
        texel.c[i] = std::min(texel.c[i] * 255 / texel.c[3], 255u);
    return texel;
}

GrColor MixTexels(const std::vector<Texel>& texels, u32 format) {
    const u32 n = static_cast<u32>(texels.size());
    u32 alphaSum = 0, weighted[3] = {}, plain[3] = {};
    bool equal = true;
    for (const Texel& texel : texels) {
        alphaSum += texel.c[3];
        equal &= texel.c[3] == texels[0].c[3];
        for (u32 i = 0; i < 3; ++i) {
            plain[i] += texel.c[i];
            weighted[i] += texel.c[i] * texel.c[3];
        }
    }
    const bool unweighted = format == GR_FORMAT_DXTA || format == GR_FORMAT_DXTL;
    // DXTA and DXTL round to the nearest value, the others down. DXT1 knows just 0 and 255 and
    // becomes opaque once half of the texels are: two of four.
    u32 alpha = unweighted ? (alphaSum + n / 2) / n : alphaSum / n;
    if (format == GR_FORMAT_DXT1) alpha = alphaSum / 255 * 2 >= n ? 255 : 0;
    GrColor color = alpha << 24;
    // Weights keep transparent texels from bleeding in: 100 at alpha 255 beside 0 at alpha 0 gives
    // 100, not 50. Equal alphas take the plain mean, which also avoids a division by zero where
    // all of them are 0.
    for (u32 i = 0; i < 3; ++i)
        color |= (unweighted || equal ? (plain[i] + n / 2) / n : weighted[i] / alphaSum) << 8 * i;
    return color;
}

}  // namespace

TEST(ImgDxtMip, MixesDecodedTexelsAndEncodesThemAgain) {
    std::mt19937 random(1);
    for (const u32 format : {GR_FORMAT_DXT1, GR_FORMAT_DXT2, GR_FORMAT_DXT3, GR_FORMAT_DXT4, GR_FORMAT_DXT5,
                             GR_FORMAT_DXTA, GR_FORMAT_DXTL}) {
        for (Coord2u dims : {Coord2u{32, 16}, {4, 8}, {1, 8}, {8, 1}}) {
            std::vector<u8> large(ImgCalcLevelSize(format, dims, 0));
            for (u8& byte : large)
                byte = static_cast<u8>(random());
            while (dims.x > 1 || dims.y > 1) {
                const Coord2u half = ImgHalveDims(dims);
                std::vector<u8> small(ImgCalcLevelSize(format, half, 0)), expected(small.size());
                u8* const levels[] = {large.data(), small.data()};
                ImgMipGenerate(levels, format, dims, nullptr, 1, 2);

                ImgDxtCodec codec = ImgDxtGetCodec(format);
                if (format == GR_FORMAT_DXTL) codec.colorMode = IMG_DXT_COLOR_PLAIN;
                u8* block = expected.data();
                for (u32 y = 0; y < half.y; y += 4) {
                    for (u32 x = 0; x < half.x; x += 4, block += ImgDxtGetBlockBytes(format)) {
                        GrColor pixels[16];
                        for (u32 i = 0; i < 16; ++i) {
                            const Coord2u at = {x + i % 4, y + i / 4};
                            // Pixels outside a small level repeat the one before them, so rows
                            // below it repeat its last pixel. Pixel 0 of a block is always inside.
                            if (at.x >= half.x || at.y >= half.y) {
                                pixels[i] = pixels[i - 1];
                                continue;
                            }
                            std::vector<Texel> texels;
                            // A side that is already 1 isn't halved, so 1 x 8 mixes two texels for
                            // a pixel, not four.
                            for (u32 dy = 0; dy < dims.y / half.y; ++dy)
                                for (u32 dx = 0; dx < dims.x / half.x; ++dx)
                                    texels.push_back(ReadTexel(large.data(), format, dims.x,
                                                               at.x * dims.x / half.x + dx,
                                                               at.y * dims.y / half.y + dy));
                            pixels[i] = MixTexels(texels, format);
                        }
                        RefCompressBlock(block, pixels, codec.alphaEnc, codec.colorMode);
                    }
                }
                ASSERT_EQ(small, expected) << "format " << format << ", " << half.x << " x " << half.y;
                // The encoded level is the next source, so each later level is made from decoded
                // blocks again.
                large = small;
                dims = half;
            }
        }
    }
}
