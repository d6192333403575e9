/*
 * Compares the DXT block encoder and decoder with a slow reference over many kinds of blocks, then
 * checks the blocks made for a single colour or alpha. In the first test both encoders must
 * produce the same bytes before both decoders turn them back into pixels. The others look at the
 * stored words or at the decoded colours.
 */
#include "Image/ImgDxt.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <random>

#include "Image/ImgFormat.h"
#include "Image/ImgReference.h"

TEST(ImgDxt, EncodesEveryKindOfBlockAsTheSlowReferenceDoes) {
    std::mt19937 random(1);
    for (u32 round = 0; round < 3000; ++round) {
        // Noise, soft noise, two colours, greys, few alphas, one colour.
        const u32 base = static_cast<u32>(random()), other = static_cast<u32>(random());
        GrColor pixels[16];
        for (GrColor& pixel : pixels) {
            const u32 noise = static_cast<u32>(random());
            // Each round uses one of the six kinds for its whole block, which makes 500 rounds of
            // each. The few alphas are 0, 85, 170 and 255; in greys alpha equals the grey.
            const GrColor kinds[] = {noise,
                                     (base & 0xF0F0F0F0) | (noise & 0x0F0F0F0F),
                                     noise & 1 ? base : other,
                                     (noise & 0xFF) * 0x01010101,
                                     (base & 0xFFFFFF) | (noise & 3) * 0x55000000,
                                     base};
            pixel = kinds[round % std::size(kinds)];
        }
        for (const u32 format : {GR_FORMAT_DXT1, GR_FORMAT_DXT2, GR_FORMAT_DXT3, GR_FORMAT_DXT4, GR_FORMAT_DXT5,
                                 GR_FORMAT_DXTA, GR_FORMAT_DXTL}) {
            const ImgDxtCodec codec = ImgDxtGetCodec(format);
            GrColor ours[16], theirs[16];
            std::copy_n(pixels, 16, ours);
            std::copy_n(pixels, 16, theirs);
            // Cleared to 16 bytes, because the comparison covers all of them even where a format
            // fills just 8.
            u32 block[4] = {};
            u8 expected[16] = {};
            const u32 words = ImgDxtCompressBlock(block, ours, codec.alphaEnc, codec.colorMode);
            ASSERT_EQ(words * 4, RefCompressBlock(expected, theirs, codec.alphaEnc, codec.colorMode));
            ASSERT_EQ(std::memcmp(block, expected, sizeof expected), 0) << "format " << format << ", round " << round;

            ImgDxtDecompressBlock(ours, block, codec.alphaEnc, codec.colorMode);
            RefDecompressBlock(theirs, expected, codec.alphaEnc, codec.colorMode);
            ASSERT_TRUE(std::equal(ours, ours + 16, theirs)) << "format " << format << ", round " << round;
        }
    }
}

TEST(ImgDxt, ShowsSolidColoursAsNearAsTheyCanBeStored) {
    // The order of the ends selects the mode. With three colours 0x7BEF comes first, below 0x8410,
    // and index 2 is their mean: red (123 + 132) / 2 = 127.5 for 128. Swapped, the same ends give
    // four colours.
    const struct {
        GrColor color;
        bool threeColors;
        u32 ends, indices;
    } cases[] = {
        {0xFF808080, true, 0x8410'7BEF, 0xAAAAAAAA},
        {0xFF808080, false, 0x7BEF'8410, 0xFFFFFFFF},
        {0xFFFFFFFF, true, 0xFFFF'FFFF, 0xAAAAAAAA},
        {0xFFE0E0E0, false, 0xDEFB'E71C, 0x55555555},
    };
    for (const auto& c : cases) {
        u32 half[2];
        ImgDxtSolidColorBlock(half, c.color, c.threeColors);
        EXPECT_EQ(half[0], c.ends) << std::hex << c.color;
        EXPECT_EQ(half[1], c.indices) << std::hex << c.color;
    }
    for (const bool threeColors : {false, true}) {
        // Runs through all colours of 4 bits a channel, times 17 to span 0 to 255, and looks at
        // another pixel of the block each time.
        for (u32 i = 0; i < 4096; ++i) {
            const GrColor color = 0xFF000000 | (i & 15) * 17 << 16 | (i >> 4 & 15) * 17 << 8 | (i >> 8) * 17;
            u32 half[2];
            GrColor pixels[16];
            ImgDxtSolidColorBlock(half, color, threeColors);
            ImgDxtDecompressBlock(pixels, half, IMG_DXT_ALPHA_ONE_BIT, IMG_DXT_COLOR_PLAIN);
            for (const u32 shift : {0, 8, 16, 24})
                ASSERT_NEAR(pixels[i % 16] >> shift & 0xFF, color >> shift & 0xFF, 4) << std::hex << color;
        }
    }
    u32 half[2];
    GrColor pixels[16] = {};
    ImgDxtSolidAlphaBlock(half, 77);
    ImgDxtDecodeAlphaInterp(pixels, half);
    // The pixels began as 0, so this also shows that the colour bits stay untouched.
    EXPECT_EQ(pixels[9], 77u << 24);
}
