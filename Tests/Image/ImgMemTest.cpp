/*
 * Checks how an image and its levels share one block of memory: the pointer table comes first,
 * then the palette if there is one, then the levels from the smallest to the largest. The layout
 * is compared with exact addresses, and the validity check has to reject images that differ from
 * what it is told. Levels filled with a value of their own show whether their contents survive a
 * change of the chain.
 */
#include "Image/ImgMem.h"

#include <gtest/gtest.h>

#include <cstring>

#include "Base/Mem.h"
#include "Image/ImgFormat.h"

namespace {

void FillLevels(u8** levels, u32 format, const Coord2u& dims) {
    for (u32 level = 0; levels[level]; ++level)
        std::memset(levels[level], static_cast<int>(level + 1), ImgCalcLevelSize(format, dims, level));
}

}  // namespace

TEST(ImgMem, LaysLevelsOutSmallestFirstBehindTheirTable) {
    GrColor* palette = nullptr;
    // Asking for 99 levels gives the full chain of 3, as the null pointer at index 3 shows.
    u8** image = ImgMemAlloc(GR_FORMAT_P8, {4, 4}, 99, &palette);
    const u8* start = reinterpret_cast<u8*>(image);
    EXPECT_EQ(reinterpret_cast<u8*>(palette), start + 12 * sizeof(u8*));
    EXPECT_EQ(image[2], reinterpret_cast<u8*>(palette + 256));
    // The 1 x 1 level has a single byte but takes up 4.
    EXPECT_EQ(image[1], image[2] + 4);
    EXPECT_EQ(image[0], image[1] + 4);
    EXPECT_EQ(image[3], nullptr);
    std::memset(palette, 0xFF, 256 * sizeof(GrColor));
    EXPECT_TRUE(ImgMemIsValid(image, GR_FORMAT_P8, {4, 4}, 3, true));
    EXPECT_FALSE(ImgMemIsValid(image, GR_FORMAT_P8, {4, 4}, 3, false));
    EXPECT_FALSE(ImgMemIsValid(image, GR_FORMAT_P8, {4, 4}, 2, true));
    MemFree(image);

    image = ImgMemAlloc(GR_FORMAT_RGB888, {5, 3}, 0, &palette);
    EXPECT_EQ(palette, nullptr);
    // Again padding: 3 bytes of the smallest level become 4.
    EXPECT_EQ(image[1], image[2] + 4);
    EXPECT_EQ(image[0], image[1] + 8);
    MemFree(image);
}

TEST(ImgMem, RefusesBlocksOfAnotherLayout) {
    u8** image = ImgMemAlloc(GR_FORMAT_ARGB8888, {64, 64}, 3, nullptr);
    EXPECT_TRUE(ImgMemIsValid(image, GR_FORMAT_ARGB8888, {64, 64}, 3, false));
    EXPECT_FALSE(ImgMemIsValid(image, GR_FORMAT_ARGB8888, {128, 64}, 3, false));
    EXPECT_FALSE(ImgMemIsValid(image, GR_FORMAT_ARGB8888, {32, 32}, 3, false));
    EXPECT_FALSE(ImgMemIsValid(nullptr, GR_FORMAT_ARGB8888, {64, 64}, 3, false));
    // Both pointers still lead into the block, only in the wrong order. MemFree takes the table
    // itself, so they needn't be swapped back.
    std::swap(image[0], image[1]);
    EXPECT_FALSE(ImgMemIsValid(image, GR_FORMAT_ARGB8888, {64, 64}, 3, false));
    MemFree(image);
}

TEST(ImgMem, KeepsTheOtherLevelsWhenTheirNumberChanges) {
    const struct {
        Coord2u from, to;
        u32 fromLevels, toLevels;
    } cases[] = {
        {{256, 256}, {128, 128}, 9, 8},   // the texture layer drops the largest level
        {{8, 8}, {4, 4}, 4, 3},           // where it lies
        {{16, 16}, {64, 64}, 5, 7},       // two new levels above
        {{16, 16}, {8192, 8192}, 2, 11},  // more than the table has room for
    };
    for (const auto& c : cases) {
        // A level keeps its contents but changes its index by this much. From 5 to 7 levels the
        // shift is 2, so new level 2 holds old level 0, filled with 2 - 2 + 1 = 1.
        const i32 shift = static_cast<i32>(c.toLevels) - static_cast<i32>(c.fromLevels);
        u8** image = ImgMemAlloc(GR_FORMAT_DXT1, c.from, c.fromLevels, nullptr);
        FillLevels(image, GR_FORMAT_DXT1, c.from);
        image = ImgMemSetLevels(image, GR_FORMAT_DXT1, c.to, c.toLevels);
        ASSERT_TRUE(ImgMemIsValid(image, GR_FORMAT_DXT1, c.to, c.toLevels, false));
        // With a positive shift the levels below it are new and have no contents to compare.
        for (i32 level = std::max(shift, 0); level < static_cast<i32>(c.toLevels); ++level) {
            EXPECT_EQ(image[level][0], level - shift + 1);
            EXPECT_EQ(image[level][ImgCalcLevelSize(GR_FORMAT_DXT1, c.to, level) - 1], level - shift + 1);
        }
        MemFree(image);
    }
}

TEST(ImgMem, GivesACubeSixFacesOfEqualLayout) {
    u8*** cube = ImgMemAllocCube(GR_FORMAT_RGB888, {5, 3}, 0);
    for (u32 face = 0; face < 6; ++face)
        FillLevels(cube[face], GR_FORMAT_RGB888, {5, 3});
    EXPECT_TRUE(ImgMemIsValidCube(cube, GR_FORMAT_RGB888, {5, 3}, 3));
    EXPECT_FALSE(ImgMemIsValidCube(cube, GR_FORMAT_RGB888, {5, 3}, 2));
    // Two faces that share a level are no valid cube, though the pointer itself leads to a real
    // level.
    cube[5][0] = cube[4][0];
    EXPECT_FALSE(ImgMemIsValidCube(cube, GR_FORMAT_RGB888, {5, 3}, 3));
    MemFree(cube);
}
