/*
 * Checks reading one texel's alpha out of a DXT5 image, and unpacking, in place, one of two masks
 * that share an alpha channel. PutBlock builds the alpha half of a block by hand and leaves the
 * colour half as it was. The unpacked blocks are read again through ImgSampleAlpha, so the second
 * test relies on the first.
 */
#include "Image/ImgAlpha.h"

#include <gtest/gtest.h>

#include <cstring>

#include "Image/ImgFormat.h"

namespace {

// A DXT5 block whose pixel `pixel` has the given index and all others index 0.
void PutBlock(u8* block, u32 a0, u32 a1, u32 pixel, u32 index) {
    const u64 half = a0 | a1 << 8 | u64{index} << (16 + 3 * pixel);
    std::memcpy(block, &half, sizeof half);
}

}  // namespace

TEST(ImgAlpha, SamplesTheTexelAtACoordinate) {
    // With a0 <= a1 four values lie between the ends, so index 2 of 100 and 200 is (4 * 100 + 200)
    // / 5 = 120, and indices 6 and 7 are 0 and 255. With the ends swapped it is (6 * 200 + 100) /
    // 7, rounded to 186.
    const struct {
        Coord2u dims;
        Coord2f uv;
        u32 block, pixel, a0, a1, index, alpha;
    } cases[] = {
        {{64, 64}, {1, 1}, 255, 15, 100, 200, 2, 120},  {{64, 64}, {1, 1}, 255, 15, 200, 100, 2, 186},
        {{4, 4}, {0.5f, 0.5f}, 0, 5, 100, 200, 7, 255}, {{2, 8}, {0, 1}, 1, 12, 9, 200, 6, 0},
        {{2, 8}, {0, 1}, 1, 12, 9, 200, 1, 200},
    };
    for (const auto& c : cases) {
        u8 bits[256 * 16] = {};
        PutBlock(bits + c.block * 16, c.a0, c.a1, c.pixel, c.index);
        EXPECT_EQ(ImgSampleAlpha(bits, GR_FORMAT_DXT5, c.dims, c.uv), c.alpha) << c.alpha;
    }
}

TEST(ImgAlpha, UnpacksEitherMask) {
    // Doubled and clamped: 200 gives 255 in the low mask and (200 - 128) * 2 = 144 in the high
    // one.
    const u32 alphas[] = {0, 64, 127, 128, 200, 255}, low[] = {0, 128, 254, 255, 255, 255},
              high[] = {0, 0, 0, 0, 144, 254};
    for (const bool lowHalf : {false, true}) {
        GrColor pixels[24];
        for (u32 i = 0; i < 24; ++i)
            pixels[i] = alphas[i % 6] << 24 | 0x123456;
        u8* const levels[] = {reinterpret_cast<u8*>(pixels)};
        ImgUnpack(levels, GR_FORMAT_ARGB8888, {6, 4}, 1, lowHalf);
        const u32* const masks = lowHalf ? low : high;
        for (u32 i = 0; i < 24; ++i)
            EXPECT_EQ(pixels[i], masks[i % 6] << 24 | 0x123456);
    }

    // Also where a foreign encoder has put the smallest alpha first, and it is 0.
    u8 blocks[3][16];
    std::memset(blocks, 0x5A, sizeof blocks);
    PutBlock(blocks[0], 200, 64, 3, 1);
    PutBlock(blocks[1], 0, 200, 3, 1);
    PutBlock(blocks[2], 0, 77, 0, 0);
    u8* const levels[] = {blocks[0]};
    ImgUnpack(levels, GR_FORMAT_DXT5, {9, 4}, 1, false);
    EXPECT_EQ(ImgSampleAlpha(blocks[0], GR_FORMAT_DXT5, {4, 4}, {0, 0}), 144u);
    EXPECT_EQ(ImgSampleAlpha(blocks[0], GR_FORMAT_DXT5, {4, 4}, {1, 0}), 0u);
    EXPECT_EQ(ImgSampleAlpha(blocks[1], GR_FORMAT_DXT5, {4, 4}, {0, 0}), 0u);
    EXPECT_EQ(ImgSampleAlpha(blocks[1], GR_FORMAT_DXT5, {4, 4}, {1, 0}), 144u);
    // No pixel uses the second end, so its 77 must stay.
    EXPECT_EQ(blocks[2][1], 77);
    EXPECT_EQ(blocks[0][8], 0x5A);
}
