/*
 * Applies colour matrices to pixels in many formats and compares the result with what the decoded
 * colours should become. Random images go through an identity and a matrix that makes everything
 * white, single pixels show how matrices are combined, and single DXT1 blocks show how indices
 * follow when their two colours change places. Matrices start from the identity, and each further
 * call adds its change to the one passed in.
 */
#include "Image/ImgAdjust.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

#include "Image/ImgBlt.h"
#include "Image/ImgFormat.h"

namespace {

constexpr u32 FORMATS[] = {
    GR_FORMAT_ARGB8888, GR_FORMAT_XRGB8888, GR_FORMAT_ARGB4444, GR_FORMAT_ARGB1555, GR_FORMAT_RGB888, GR_FORMAT_RGB565,
    GR_FORMAT_RGB555,   GR_FORMAT_AL88,     GR_FORMAT_AL44,     GR_FORMAT_AL8,      GR_FORMAT_L8,     GR_FORMAT_DXT1,
    GR_FORMAT_DXT2,     GR_FORMAT_DXT3,     GR_FORMAT_DXT4,     GR_FORMAT_DXT5,     GR_FORMAT_DXTL};
// Both sides are multiples of four, so block formats have no partly filled blocks.
constexpr Coord2u DIMS = {20, 12};

std::vector<GrColor> Decode(std::vector<u8>& bits, u32 format) {
    std::vector<GrColor> pixels(DIMS.x * DIMS.y);
    u8* const to = reinterpret_cast<u8*>(pixels.data());
    const u8* const from = bits.data();
    ImgBlt(&to, nullptr, GR_FORMAT_ARGB8888, nullptr, &from, nullptr, format, nullptr, DIMS, 1, 0);
    return pixels;
}

// The colour is a copy that serves as an image of one pixel and is changed in place.
GrColor AdjustPixel(GrColor color, const ImgAdjMatrix& matrix) {
    u8* const bits = reinterpret_cast<u8*>(&color);
    ImgAdjApply(&bits, GR_FORMAT_ARGB8888, {1, 1}, 1, matrix);
    return color;
}

ImgAdjMatrix Identity() {
    ImgAdjMatrix matrix;
    ImgAdjMatrixIdentity(&matrix);
    return matrix;
}

}  // namespace

TEST(ImgAdjust, ChangesEveryFormatAsItsColoursWouldChange) {
    // The seed is fixed, so a failure comes back in the next run.
    std::mt19937 random(1);
    for (const u32 format : FORMATS) {
        std::vector<u8> bits(ImgCalcLevelSize(format, DIMS, 0));
        for (u8& byte : bits)
            byte = static_cast<u8>(random());
        // Blocks with an alpha half of their own always get four colours, so they have to begin with them.
        if (format >= GR_FORMAT_DXT2 && format <= GR_FORMAT_DXT5)
            for (std::size_t i = 8; i < bits.size(); i += 16)
                if (std::pair{bits[i + 1], bits[i]} < std::pair{bits[i + 3], bits[i + 2]})
                    std::swap_ranges(&bits[i], &bits[i + 2], &bits[i + 2]);
        // Taken from the encoded bytes, so it already has the precision of the format.
        const std::vector<GrColor> before = Decode(bits, format);
        u8* const levels[] = {bits.data()};

        ImgAdjApply(levels, format, DIMS, 1, Identity());
        if (format != GR_FORMAT_DXTL) {  // encoded again
            EXPECT_EQ(Decode(bits, format), before) << format;
        }

        ImgAdjMatrix white = Identity();
        ImgAdjMatrixBrightness(1, 1, &white);
        ImgAdjApply(levels, format, DIMS, 1, white);
        const std::vector<GrColor> after = Decode(bits, format);
        for (u32 i = 0; i < before.size(); ++i) {
            EXPECT_EQ(after[i] & 0xFFFFFF, 0xFFFFFFu) << format;
            if (format != GR_FORMAT_AL8) {  // its alpha is its colour
                // The matrix works on colour, so alpha must come out bit for bit.
                EXPECT_EQ(after[i] >> 24, before[i] >> 24) << format;
            }
        }
    }
}

TEST(ImgAdjust, ComposesMatrices) {
    ImgAdjMatrix flat = Identity();
    ImgAdjMatrixBrightness(0, 0, &flat);
    // Without contrast each channel falls to the middle, 0x80, and the alpha of 0x12 stays.
    EXPECT_EQ(AdjustPixel(0x12FF8000, flat), 0x12808080u);

    ImgAdjMatrix swung = Identity();
    ImgAdjMatrixBrightnessRgb(0, 0, -1, 1, &swung);  // red goes
    // The factors run blue, green, red: blue 0x20 is halved to 0x10 and green stays at 0x40.
    ImgAdjMatrixScaleRgb(0.5f, 1, 1, &swung);
    EXPECT_EQ(AdjustPixel(0xFF804020, swung), 0xFF004010u);

    ImgAdjMatrix turned = Identity();
    ImgAdjMatrixHsv(2.0943951f, 1, 1, &turned);  // a third of a turn takes each channel to the next
    const GrColor color = AdjustPixel(0xFFF00000, turned);
    // Which neighbour gets the red is left open; one of them must reach nearly the full 0xF0.
    EXPECT_TRUE((color & 0xFF) > 0xE8 || (color >> 8 & 0xFF) > 0xE8) << std::hex << color;
    // Greys have no hue to turn, so they stay as they are but for rounding.
    for (const u32 grey : {0x20u, 0x80u, 0xF0u})
        for (const u32 shift : {0, 8, 16})
            EXPECT_NEAR(AdjustPixel(grey * 0x010101, turned) >> shift & 0xFF, grey, 1);
}

TEST(ImgAdjust, KeepsTheMeaningOfDxtIndices) {
    // The fourth column is added on the scale of 0 to 255, so this turns a channel c into 255 - c.
    ImgAdjMatrix inverse = {{{-1, 0, 0, 255}, {0, -1, 0, 255}, {0, 0, -1, 255}}};
    ImgAdjMatrix flat = {{{0, 0, 0, 128}, {0, 0, 0, 128}, {0, 0, 0, 128}}};
    // The first colour is the low half of colors. If it is the greater one the block has four
    // colours, otherwise three and a transparent one, so the order must survive a change. 0xE4
    // holds the indices 0, 1, 2, 3 from the lowest bits up. With four colours 0 swaps with 1 and 2
    // with 3, giving 0xB1; with three, 2 is the middle and 3 transparent, so these stay and give
    // 0xE1. Equal colours would make index 3 transparent, so the flat case sets the indices to 0.
    const struct {
        const ImgAdjMatrix& matrix;
        u32 colors, indices, newColors, newIndices;
    } cases[] = {
        {inverse, 0x0000'FFFF, 0xE4E4E4E4, 0x0000'FFFF, 0xB1B1B1B1},  // four colours change places
        {inverse, 0xFFFF'0000, 0xE4E4E4E4, 0xFFFF'0000, 0xE1E1E1E1},  // of three only two do
        {flat, 0x0000'FFFF, 0xE4E4E4E4, 0x8410'8410, 0},
    };
    for (const auto& c : cases) {
        u32 block[2] = {c.colors, c.indices};
        u8* const bits = reinterpret_cast<u8*>(block);
        // The image is smaller than a block, yet the indices of all four rows are changed.
        ImgAdjApply(&bits, GR_FORMAT_DXT1, {2, 1}, 1, c.matrix);
        EXPECT_EQ(block[0], c.newColors);
        EXPECT_EQ(block[1], c.newIndices);
    }
}
