/*
 * Checks the averaging that makes each smaller level from the one above it. ShrinkFour reduces 2 x
 * 2 pixels to one, which shows the weighting and rounding of a format in a single value; the later
 * cases run whole chains, use pitches and provoke the assertions. Expected values depend on the
 * format, as colours are weighted by alpha in some and averaged field by field in others.
 */
#include "Image/ImgMip.h"

#include <gtest/gtest.h>

#include <vector>

#include "Image/ImgFormat.h"

namespace {

template <class Pixel>
Pixel ShrinkFour(u32 format, const Pixel (&pixels)[4]) {
    Pixel in[4], out = 0;
    std::copy(pixels, pixels + 4, in);
    u8* levels[] = {reinterpret_cast<u8*>(in), reinterpret_cast<u8*>(&out)};
    // Level 1 is the first to be made and 2 is the number of levels, so only `out` is written.
    ImgMipGenerate(levels, format, {2, 2}, nullptr, 1, 2);
    return out;
}

}  // namespace

// Alpha is 3 * 255 / 4 = 191, or BF, and red is 61 / 3 = 20, since the transparent white has no
// weight.
TEST(ImgMip, ColoursCountAsMuchAsTheyShow) {
    // Three opaque pixels of red 10, 20 and 31, and a transparent one.
    EXPECT_EQ(ShrinkFour<u32>(GR_FORMAT_ARGB8888, {0xFF0A0000, 0xFF140000, 0xFF1F0000, 0x00FFFFFF}), 0xBF140000);
    // Without any alpha there are no weights, and the plain average is rounded: blue is 14 / 4 =
    // 3.5, so 4.
    EXPECT_EQ(ShrinkFour<u32>(GR_FORMAT_ARGB8888, {0x00010203, 0x00010203, 0x00030303, 0x00030405}), 0x00020304u);
    // The top byte weighs here too, though the format doesn't use it as alpha.
    EXPECT_EQ(ShrinkFour<u32>(GR_FORMAT_XRGB8888, {0xFF000010, 0x00000090, 0x00000090, 0x00000090}), 0x3F000010u);
    EXPECT_EQ(ShrinkFour<u16>(GR_FORMAT_ARGB4444, {0xF840, 0xF840, 0x0FFF, 0x0FFF}), 0x7840);
    EXPECT_EQ(ShrinkFour<u16>(GR_FORMAT_AL88, {0xFF08, 0xFF09, 0x00FF, 0x00FF}), 0x7F08);
    EXPECT_EQ(ShrinkFour<u8>(GR_FORMAT_AL44, {0xF8, 0xF8, 0xF9, 0xF9}), 0xF9);
    // One bit of alpha: half of the pixels make the result opaque.
    EXPECT_EQ(ShrinkFour<u16>(GR_FORMAT_ARGB1555, {0x8008, 0x001F, 0x001F, 0x001F}), 0x0008);
    EXPECT_EQ(ShrinkFour<u16>(GR_FORMAT_ARGB1555, {0x8008, 0x800B, 0x001F, 0x001F}), 0x8009);
}

TEST(ImgMip, FieldsAreRoundedOnTheirOwn) {
    EXPECT_EQ(ShrinkFour<u8>(GR_FORMAT_L8, {1, 2, 2, 1}), 2);
    EXPECT_EQ(ShrinkFour<u8>(GR_FORMAT_A8, {255, 255, 255, 254}), 255);
    // Blue and green full in two pixels, red in one.
    EXPECT_EQ(ShrinkFour<u16>(GR_FORMAT_RGB565, {0xFFFF, 0x07FF, 0, 0}), 8 << 11 | 32 << 5 | 16);
    // The unused top bit is set in all four pixels and clear in the result.
    EXPECT_EQ(ShrinkFour<u16>(GR_FORMAT_RGB555, {0xFFFF, 0x83FF, 0x8000, 0x8000}), 8 << 10 | 16 << 5 | 16);
}

TEST(ImgMip, ChainsRunDownToOnePixel) {
    std::vector<u8> pixels(16 * 4 + 8 * 2 + 4 * 1 + 2 * 1 + 1);
    for (u32 i = 0; i < 64; ++i)
        pixels[i] = static_cast<u8>(4 * (i % 16));
    u8* levels[] = {&pixels[0], &pixels[64], &pixels[80], &pixels[84], &pixels[86]};
    ImgMipGenerate(levels, GR_FORMAT_L8, {16, 4}, nullptr, 1, 5);
    // Columns hold 0, 4, 8 and so on, so this is the mean of 8 and 12. From 4 x 1 on, pixels are
    // averaged in pairs along the row.
    EXPECT_EQ(pixels[64 + 1], 10);
    EXPECT_EQ(pixels[80 + 1], 22);
    EXPECT_EQ(pixels[84], 14);
    EXPECT_EQ(pixels[86], 30);

    // A tall image, whose levels are given with pitches of their own.
    const u32 pitches[] = {3, 5, 1};
    u8 column[] = {10, 0, 0, 20, 0, 0, 30, 0, 0, 40};
    u8 half[6] = {}, last = 0;
    u8* tall[] = {column, half, &last};
    ImgMipGenerate(tall, GR_FORMAT_L8, {1, 4}, pitches, 1, 3);
    // Rows lie 3 bytes apart in the source and 5 in the half: 10 and 20 give 15, and 30 and 40
    // give 35 at index 5.
    EXPECT_EQ(half[0], 15);
    EXPECT_EQ(half[5], 35);
    EXPECT_EQ(last, 25);

    // Nothing to make: the levels aren't touched.
    ImgMipGenerate(tall, GR_FORMAT_L8, {1, 4}, pitches, 3, 3);
}

TEST(ImgMipDeathTest, WhatHasNoHalfIsRefused) {
    u8 pixels[64];
    u8* levels[] = {pixels, pixels + 32};
    EXPECT_DEATH(ImgMipGenerate(levels, GR_FORMAT_L8, {6, 3}, nullptr, 1, 2), "prevDims.y == 1");
    EXPECT_DEATH(ImgMipGenerate(levels, GR_FORMAT_L8, {1, 1}, nullptr, 1, 2), "prevDims.y > nextDims.y");
    EXPECT_DEATH(ImgMipGenerate(levels, GR_FORMAT_P8, {2, 2}, nullptr, 1, 2), "IMG_FMT_PALETTED");
    EXPECT_DEATH(ImgMipGenerate(levels, GR_FORMAT_VU88, {2, 2}, nullptr, 1, 2), "shrink");
}
