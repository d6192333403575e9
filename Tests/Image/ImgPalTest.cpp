/*
 * Checks the table that leads from a colour to a palette entry, and the query for alpha in a
 * palette. Lookup builds the table from 256 entries, reads it as a caller would and frees it when
 * it goes out of scope.
 */
#include "Image/ImgPal.h"

#include <gtest/gtest.h>

#include <memory>
#include <vector>

namespace {

using Palette = std::vector<GrColor>;

// The table is indexed by the colour cut down to 5, 6 and 5 bits, with one further slot for
// transparent pixels. The deleter hands the bytes back to ImgPalInverseFree.
struct Lookup {
    explicit Lookup(const Palette& palette) : bytes(ImgPalInverseCreate(palette.data()), &ImgPalInverseFree) {}
    u32 operator()(u32 red, u32 green, u32 blue) const {
        return bytes.get()[red >> 3 << 11 | green >> 2 << 5 | blue >> 3];
    }
    u32 Transparent() const { return bytes.get()[IMG_PAL_INVERSE_TRANSPARENT]; }
    std::unique_ptr<u8, void (*)(u8*)> bytes;
};

}  // namespace

TEST(ImgPal, FindsTheNearestEntryOfTheColoursSurroundings) {
    Palette palette(256, 0);
    palette[40] = GrColorMake(0, 31, 66);
    palette[41] = GrColorMake(0, 0, 90);
    palette[42] = GrColorMake(0, 0, 90);
    palette[43] = GrColorMake(0, 0, 66, 127);
    const Lookup lookup(palette);
    // Entry 43 has exactly this colour, but its alpha of 127 keeps it from being chosen.
    EXPECT_EQ(lookup(0, 0, 66), 40u);     // 41 is nearer, but lies outside the surroundings
    EXPECT_EQ(lookup(0, 0, 90), 41u);     // the first of two that are alike
    EXPECT_EQ(lookup(248, 0, 255), 42u);  // nothing near: the last of those nearest to the surroundings
    EXPECT_EQ(lookup.Transparent(), 0u);
    palette.assign(256, GrColorMake(0, 0, 100));
    palette[7] = GrColorMake(0, 0, 40);
    // Blue 66 is 26 away from 40 and 34 away from 100.
    EXPECT_EQ(Lookup(palette)(0, 0, 66), 7u);
    EXPECT_EQ(Lookup(palette).Transparent(), 0u);
}

TEST(ImgPal, EveryOpaqueEntryFindsItself) {
    Palette palette;
    for (u32 i = 0; i < 256; ++i) {
        // Steps of 36 and 85 keep the entries apart even after the low bits are cut off.
        const u32 red = i & 7, green = i >> 3 & 7, blue = i >> 6;
        palette.push_back(GrColorMake(red * 36, green * 36, blue * 85));
    }
    const Lookup lookup(palette);
    for (u32 i = 0; i < 256; ++i)
        EXPECT_EQ(lookup(palette[i] >> 16 & 0xFF, palette[i] >> 8 & 0xFF, palette[i] & 0xFF), i);
}

TEST(ImgPal, APaletteWithoutOpaqueColoursStillAnswers) {
    Palette palette(256, 0x7FFFFFFF);
    palette[200] = 0x10000000;
    const Lookup lookup(palette);
    // Entry 200 has the lowest alpha, 16 against 127.
    EXPECT_EQ(lookup.Transparent(), 200u);
    EXPECT_EQ(lookup(0, 0, 0), 200u);
}

TEST(ImgPal, KnowsWhetherAnyEntryLetsThrough) {
    Palette palette(256, 0xFF123456);
    EXPECT_FALSE(ImgPalHasAlpha(palette.data()));
    palette[255] = 0xFE000000;
    EXPECT_TRUE(ImgPalHasAlpha(palette.data()));
}
