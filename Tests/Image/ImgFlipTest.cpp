/*
 * Checks that turning an image over, from left to right, top to bottom or both, moves each pixel
 * to its mirrored place and alters no colour. Levels are decoded to 32-bit colours before and
 * after the call, so that one comparison serves plain and block formats alike. A second case
 * covers a level whose height is no whole block.
 */
#include "Image/ImgFlip.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "Base/Mem.h"
#include "Image/ImgBlt.h"
#include "Image/ImgFormat.h"
#include "Image/ImgMem.h"

namespace {

std::vector<u32> Decode(const u8* bits, u32 format, const Coord2u& dims) {
    std::vector<u32> pixels(dims.x * dims.y);
    u8* const to = reinterpret_cast<u8*>(pixels.data());
    // No format decoded here is paletted, so 256 zero colours will do.
    const std::vector<GrColor> palette(256);
    ImgBlt(&to, nullptr, GR_FORMAT_ARGB8888, nullptr, &bits, palette.data(), format, nullptr, dims, 1, 0);
    return pixels;
}

}  // namespace

TEST(ImgFlip, TurnsEveryLevelRoundWithoutLoss) {
    std::mt19937 random(1);
    for (const u32 format : {GR_FORMAT_L8, GR_FORMAT_RGB565, GR_FORMAT_RGB888, GR_FORMAT_ARGB8888, GR_FORMAT_DXT1,
                             GR_FORMAT_DXT3, GR_FORMAT_DXT5, GR_FORMAT_DXTA, GR_FORMAT_DXTL}) {
        for (const Coord2u dims : {Coord2u{16, 16}, {32, 8}, {4, 16}}) {
            for (const auto& [mirror, flip] : {std::pair{true, false}, {false, true}, {true, true}}) {
                u8** const levels = ImgMemAlloc(format, dims, 0, nullptr);
                std::vector<std::vector<u32>> before;
                Coord2u levelDims = dims;
                // The table of levels ends with a null pointer. The dimensions are halved in step
                // with the index, as each level is decoded with its own size.
                for (u32 level = 0; levels[level]; ++level, levelDims = ImgHalveDims(levelDims)) {
                    for (u64 i = 0; i < ImgCalcLevelSize(format, dims, level); ++i)
                        levels[level][i] = static_cast<u8>(random());
                    before.push_back(Decode(levels[level], format, levelDims));
                }
                ImgFlip(levels, format, dims, static_cast<u32>(before.size()), mirror, flip);

                levelDims = dims;
                for (u32 level = 0; levels[level]; ++level, levelDims = ImgHalveDims(levelDims)) {
                    // A level of 8 x 2 or so in blocks is encoded again.
                    const u32 longest = std::max(levelDims.x, levelDims.y),
                              shortest = std::min(levelDims.x, levelDims.y);
                    // So 32 x 8 is compared down to 16 x 4 and stops at 8 x 2, while 16 x 16 runs
                    // to its end.
                    if (longest > 4 && shortest < 4 && ImgFmtGetBlockDims(format).x > 1) break;
                    const std::vector<u32> after = Decode(levels[level], format, levelDims);
                    for (u32 y = 0; y < levelDims.y; ++y)
                        for (u32 x = 0; x < levelDims.x; ++x)
                            ASSERT_EQ(after[y * levelDims.x + x],
                                      before[level][(flip ? levelDims.y - 1 - y : y) * levelDims.x +
                                                    (mirror ? levelDims.x - 1 - x : x)])
                                << "format " << format << ", level " << level << " of " << dims.x << " x " << dims.y;
                }
                MemFree(levels);
            }
        }
    }
}

// Index byte 00 gives the top row the first end, white, and 55 gives the next row the second,
// black. The two rows below are padding of index 0, white as well, which turning the four rows as
// a whole would bring into the image.
TEST(ImgFlip, EncodesLevelsAgainThatAreNoWholeBlocks) {
    // 8 x 2 pixels, white above black.
    u32 blocks[2][2] = {{0x0000'FFFF, 0x0000'5500}, {0x0000'FFFF, 0x0000'5500}};
    u8* const bits = reinterpret_cast<u8*>(blocks);
    ImgFlip(&bits, GR_FORMAT_DXT1, {8, 2}, 1, false, true);
    const std::vector<u32> pixels = Decode(bits, GR_FORMAT_DXT1, {8, 2});
    EXPECT_EQ(pixels[0], 0xFF000000);
    EXPECT_EQ(pixels[15], 0xFFFFFFFF);
}
