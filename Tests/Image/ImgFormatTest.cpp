/*
 * Pins down the arithmetic on pixel formats with tables of known answers: the number and size of
 * levels, the format that belongs to a set of channel masks, and the conversion of one packed
 * pixel. The cases stand alone and share no state.
 */
#include "Image/ImgFormat.h"

#include <gtest/gtest.h>

// The counts equal the binary logarithm of the longer side, rounded to the nearest integer, plus
// one: 5 gives 2.32, so 3 levels, and 6 gives 2.58, so 4.
TEST(ImgFormat, CountsTheLevelsOfAFullChain) {
    const struct {
        Coord2u dims;
        u32 levels;
    } cases[] = {{{1, 1}, 1}, {{512, 1}, 10}, {{256, 64}, 9}, {{6, 2}, 4},
                 {{5, 2}, 3}, {{3, 5}, 3},    {{2, 2}, 2},    {{3, 1}, 3}};
    for (const auto& c : cases)
        EXPECT_EQ(ImgCalcLevels(c.dims), c.levels) << c.dims.x << " x " << c.dims.y;
}

TEST(ImgFormat, MeasuresLevelsInWholeBlocks) {
    // From 4 x 4 down, a level still takes one block of 8 bytes.
    const u64 dxt1[] = {128, 32, 8, 8, 8};
    for (u32 level = 0; level < 5; ++level)
        EXPECT_EQ(ImgCalcLevelSize(GR_FORMAT_DXT1, {16, 16}, level), dxt1[level]);
    EXPECT_EQ(ImgCalcLevelSize(GR_FORMAT_DXT5, {1, 1}, 0), 16u);
    EXPECT_EQ(ImgCalcLevelSize(GR_FORMAT_RGB888, {5, 3}, 0), 45u);
    EXPECT_EQ(ImgCalcLevelSize(GR_FORMAT_ARGB8888, {65535, 65535}, 0), 17179344900u);
    // The true size is 2^64 bytes, which would wrap to 0.
    EXPECT_GT(ImgCalcLevelSize(GR_FORMAT_ARGB8888, {0x80000000, 0x80000000}, 0), u64{1} << 40);
    // Adding 3 to this width in 32 bits would wrap; 2^30 blocks of 8 bytes are expected.
    EXPECT_EQ(ImgCalcLevelSize(GR_FORMAT_DXT1, {0xFFFFFFFF, 1}, 0), u64{1} << 33);
}

TEST(ImgFormat, FindsPackedFormatsByTheirMasks) {
    // Masks come in the order blue, green, red, alpha.
    EXPECT_EQ(ImgFmtFindByMasks({0x1F, 0x7E0, 0xF800, 0}, false), GR_FORMAT_RGB565);
    EXPECT_EQ(ImgFmtFindByMasks({0, 0, 0xFF, 0}, true), GR_FORMAT_L8);
    EXPECT_EQ(ImgFmtFindByMasks({0, 0, 0xFF, 0xFF}, true), GR_FORMAT_AL8);
    EXPECT_EQ(ImgFmtFindByMasks({0, 0, 0xFF, 0xFF00}, true), GR_FORMAT_AL88);
    EXPECT_EQ(ImgFmtFindByMasks({0, 0, 0, 0xFF}, false), GR_FORMAT_A8);
    EXPECT_EQ(ImgFmtFindByMasks({0xFF, 0xFF00, 0xFF0000, 0}, false), GR_FORMAT_XRGB8888);
    // Masks that overlap fit no format, and GR_FORMATS is the answer for that.
    EXPECT_EQ(ImgFmtFindByMasks({0xFF, 0xFF, 0xFF, 0}, false), GR_FORMATS);
}

TEST(ImgFormat, ConvertsSinglePixels) {
    const struct {
        u32 dest, source, value, result;
    } cases[] = {
        {GR_FORMAT_ARGB4444, GR_FORMAT_ARGB8888, 0x80FF8040, 0x8F84},
        {GR_FORMAT_L8, GR_FORMAT_ARGB8888, 0x80FF8040, 0x95},
        {GR_FORMAT_AL88, GR_FORMAT_ARGB8888, 0x80FF8040, 0x8095},
        {GR_FORMAT_A8, GR_FORMAT_ARGB8888, 0x80FF8040, 0x80},
        {GR_FORMAT_ARGB1555, GR_FORMAT_ARGB8888, 0x80FF8040, 0xFE08},
        {GR_FORMAT_ARGB8888, GR_FORMAT_RGB565, 0xFFFF, 0xFFFFFFFF},
        {GR_FORMAT_ARGB8888, GR_FORMAT_AL44, 0xA5, 0xAA555555},
        {GR_FORMAT_RGB565, GR_FORMAT_L8, 0xFF, 0xFFFF},
    };
    for (const auto& c : cases)
        EXPECT_EQ(ImgFmtConvertPixel(c.dest, c.source, c.value), c.result) << c.dest;
}
