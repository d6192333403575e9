/*
 * Compares the fast conversions between pixel formats with a slow reference, then checks copies of
 * rectangles across several levels. The first test gives both sides the same random bytes and
 * demands identical results, directly or by way of ARGB 8888. The rectangle tests use TestImage,
 * whose pixels are numbered, so it can be told whether a pixel was copied from the source, left
 * alone or averaged from the level above. The last test covers calls that must stop the program.
 */
#include "Image/ImgBlt.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>
#include <vector>

#include "Image/ImgBltInternal.h"
#include "Image/ImgFormat.h"
#include "Image/ImgPal.h"
#include "Image/ImgReference.h"

namespace {

constexpr u32 BLT_FLAGS = 6;  // sets of flags with a meaning

// Random bytes, of which one half in four of 8 bytes is opaque, transparent or flat, as blocks often are.
std::vector<u8> MakeBits(std::mt19937& random, std::size_t bytes, u32 format) {
    std::vector<u8> bits(bytes);
    for (u8& byte : bits)
        byte = static_cast<u8>(random());
    static constexpr u64 HALVES[] = {
        0, ~u64{0}, 0xFF, 0x2492'4924'9249'00FF, 0xFFFF'FFFF'0001'0000, 0xFFFF'FFFF'F800'0800};
    for (std::size_t i = 0; i + 8 <= bytes && format != GR_FORMAT_R32F; i += 8)
        if (random() % 4 == 0) std::memcpy(&bits[i], &HALVES[random() % std::size(HALVES)], 8);
    // R32F gets numbers from 0 to 2.999, because random bits would include NaNs and infinities.
    for (std::size_t i = 0; i + 4 <= bytes && format == GR_FORMAT_R32F; i += 4) {
        const f32 value = static_cast<f32>(random() % 3000) / 1000.0f;
        std::memcpy(&bits[i], &value, 4);
    }
    return bits;
}

u32 RowBytes(u32 format, u32 width) {
    u32 pitch;
    ImgBltCalcPitches(format, width, 1, &pitch);
    return pitch;
}

std::string Describe(u32 dest, u32 source, u32 flags) {
    std::string text;
    for (const u32 format : {source, dest}) {
        for (const char16_t* c = ImgFmtGetName(format); *c; ++c)
            text += static_cast<char>(*c);
        // The arrow follows the source alone. Where both formats are equal, the search for '>'
        // keeps a second one from being added at the end.
        text += format == source && text.find('>') == std::string::npos ? " > " : "";
    }
    return text + ", flags " + std::to_string(flags);
}

}  // namespace

TEST(ImgBlt, ConvertsEveryPairOfFormatsAsTheSlowReferenceDoes) {
    std::mt19937 random(1);
    GrColor palette[256];
    for (GrColor& color : palette)
        color = static_cast<GrColor>(random());
    u8* const lookup = ImgPalInverseCreate(palette);

    u32 direct = 0;
    for (u32 source = 0; source < GR_FORMATS; ++source) {
        for (u32 dest = 0; dest < GR_FORMATS; ++dest) {
            for (u32 flags = 0; flags < BLT_FLAGS; ++flags) {
                const bool isDirect = ImgBltFind(dest, source, flags);
                direct += isDirect;
                // Without a direct conversion there must be one to ARGB 8888 and one from there.
                // The flags apply to the second step alone, as that one writes the real
                // destination. Pairs that lack either step are passed over.
                if (!isDirect &&
                    !(ImgBltFind(GR_FORMAT_ARGB8888, source, 0) && ImgBltFind(dest, GR_FORMAT_ARGB8888, flags)))
                    continue;
                for (const Coord2u dims : {Coord2u{37, 10}, {2, 2}, {1, 5}}) {
                    // Rows have room to spare, which must stay as it was.
                    const u32 destPitch = RowBytes(dest, dims.x) + 12, sourcePitch = RowBytes(source, dims.x) + 8;
                    std::vector<u8> sourceBits = MakeBits(random, sourcePitch * dims.y, source);
                    std::vector<u8> destBits = MakeBits(random, destPitch * dims.y, dest);
                    // Starts as a copy of the destination, so the comparison also covers the gaps
                    // between rows and what the flags preserve.
                    std::vector<u8> expected = destBits;

                    const RefImage from = {sourceBits.data(), source, sourcePitch, palette, nullptr};
                    const RefImage to = {expected.data(), dest, destPitch, palette, lookup};
                    if (isDirect) {
                        RefConvert(to, from, dims, flags);
                    } else {
                        std::vector<u8> between(dims.x * dims.y * 4);
                        const RefImage hub = {between.data(), GR_FORMAT_ARGB8888, dims.x * 4, nullptr, nullptr};
                        RefConvert(hub, from, dims, 0);
                        RefConvert(to, hub, dims, flags);
                    }

                    u8* const destLevels[] = {destBits.data()};
                    const u8* const sourceLevels[] = {sourceBits.data()};
                    const u32 passes = ImgBlt(destLevels, palette, dest, &destPitch, sourceLevels, palette, source,
                                              &sourcePitch, dims, 1, flags);
                    EXPECT_EQ(passes, isDirect ? 1u : 2u);
                    const auto differs = std::mismatch(destBits.begin(), destBits.end(), expected.begin()).first;
                    ASSERT_EQ(differs, destBits.end())
                        << Describe(dest, source, flags) << ": byte " << differs - destBits.begin() << " of " << dims.x
                        << " x " << dims.y;
                }
            }
        }
    }
    // Counts direct conversions once per set of flags. Whoever adds or removes one has to change
    // the number.
    EXPECT_EQ(direct, 176u);
    ImgPalInverseFree(lookup);
}

namespace {

// An ARGB 8888 image with all its levels, each pixel a number of its own.
struct TestImage {
    Coord2u dims;
    std::vector<std::vector<GrColor>> levels;
    std::vector<u8*> bits;
    TestImage(const Coord2u& dims, GrColor first) : dims(dims) {
        Coord2u levelDims = dims;
        for (u32 level = 0; level < ImgCalcLevels(dims); ++level, levelDims = ImgHalveDims(levelDims)) {
            levels.emplace_back(levelDims.x * levelDims.y);
            // The numbers must fit into the low byte, which is all that Shrunk reads. The four
            // levels of 8 x 8 have 85 pixels, so from 32 on the last is (32 + 84) * 2 = 232.
            for (GrColor& color : levels.back())
                color = first++ * 2 | 0xFF000000;
        }
        for (auto& level : levels)
            bits.push_back(reinterpret_cast<u8*>(level.data()));
    }
    GrColor At(u32 level, u32 x, u32 y) const { return levels[level][y * std::max(dims.x >> level, 1u) + x]; }
};

// The mean of the four pixels above one.
GrColor Shrunk(const TestImage& image, u32 level, u32 x, u32 y) {
    // The 2 makes the division by four round to the nearest value.
    u32 sum = 2;
    for (const u32 i : {0, 1, 2, 3})
        sum += image.At(level - 1, 2 * x + i % 2, 2 * y + i / 2) & 0xFF;
    return 0xFF000000 | (sum >> 2);
}

}  // namespace

TEST(ImgBltRect, TakesSmallerLevelsFromTheSourceAsLongAsBothAreCutAlike) {
    TestImage dest({8, 8}, 0), source({4, 4}, 32);
    // Serves for At alone: the levels are copied, while the pointers in bits still lead to the
    // pixels of dest.
    const TestImage old = dest;
    EXPECT_EQ(ImgBltRect(dest.bits.data(), nullptr, GR_FORMAT_ARGB8888, {2, 2}, dest.dims, nullptr, source.bits.data(),
                         nullptr, GR_FORMAT_ARGB8888, {0, 0, 4, 4}, source.dims, nullptr, 3, 0),
              1u);
    // The differences are unsigned: left of the rectangle x - 2 wraps round to a huge number, so
    // one comparison checks both edges.
    for (u32 y = 0; y < 8; ++y)
        for (u32 x = 0; x < 8; ++x)
            EXPECT_EQ(dest.At(0, x, y), x - 2 < 4 && y - 2 < 4 ? source.At(0, x - 2, y - 2) : old.At(0, x, y));
    for (u32 y = 0; y < 4; ++y)
        for (u32 x = 0; x < 4; ++x)
            EXPECT_EQ(dest.At(1, x, y), x - 1 < 2 && y - 1 < 2 ? source.At(1, x - 1, y - 1) : old.At(1, x, y));
    // At level 2 the rectangle would begin at half a pixel, so these four are averaged from the
    // mixed level 1. Level 3 lies outside the three levels asked for and stays.
    for (const u32 i : {0, 1, 2, 3})
        EXPECT_EQ(dest.At(2, i % 2, i / 2), Shrunk(dest, 2, i % 2, i / 2));
    EXPECT_EQ(dest.At(3, 0, 0), old.At(3, 0, 0));
}

TEST(ImgBltRect, RebuildsTheBorderWhereOldAndNewPixelsMix) {
    // Both rectangles begin at an odd pixel; the one in the destination is cut at its right edge.
    TestImage dest({8, 8}, 0), source({8, 8}, 32);
    // The rectangle is given by its edges, so it is 7 x 5. From x = 3 on, five columns fit into
    // the destination.
    ImgBltRect(dest.bits.data(), nullptr, GR_FORMAT_ARGB8888, {3, 1}, dest.dims, nullptr, source.bits.data(), nullptr,
               GR_FORMAT_ARGB8888, {1, 1, 8, 6}, source.dims, nullptr, 4, 0);
    EXPECT_EQ(dest.At(0, 3, 1), source.At(0, 1, 1));
    EXPECT_EQ(dest.At(0, 7, 5), source.At(0, 5, 5));
    // The rectangles lie two pixels apart across and none down, so level 1 can still be copied
    // where all four pixels above are new: from column 2 and row 1 on. Column 1 and row 0 mix old
    // and new.
    for (u32 y = 0; y < 3; ++y)
        for (u32 x = 1; x < 4; ++x)
            EXPECT_EQ(dest.At(1, x, y), x >= 2 && y >= 1 ? source.At(1, x - 1, y) : Shrunk(dest, 1, x, y))
                << x << ' ' << y;
    // One pixel apart at level 1 is half a pixel here, so from this level on everything is
    // averaged.
    for (const u32 i : {0, 1, 2, 3})
        EXPECT_EQ(dest.At(2, i % 2, i / 2), Shrunk(dest, 2, i % 2, i / 2));
    EXPECT_EQ(dest.At(3, 0, 0), Shrunk(dest, 3, 0, 0));
}

TEST(ImgBltRectDeathTest, StopsAtCallsThatMakeNoSense) {
    TestImage image({8, 8}, 0);
    const auto blt = [&](u32 destFormat, const ImgRect& rect, u32 flags) {
        ImgBltRect(image.bits.data(), nullptr, destFormat, {0, 0}, image.dims, nullptr, image.bits.data(), nullptr,
                   GR_FORMAT_ARGB8888, rect, image.dims, nullptr, 1, flags);
    };
    // Each call runs in a child process, and its output must contain the given word of the failed
    // check. Renaming what such a check mentions breaks the match.
    EXPECT_DEATH(blt(GR_FORMAT_RGB565, {0, 0, 4, 4}, GR_BLT_PRESERVE_DEST_ALPHA), "IsPossible");
    EXPECT_DEATH(blt(GR_FORMAT_ARGB8888, {0, 0, 4, 4}, GR_BLT_PRESERVE_DEST_ALPHA | GR_BLT_PRESERVE_DEST_RGB),
                 "IsPossible");
    EXPECT_DEATH(blt(GR_FORMAT_DXT1, {0, 0, 4, 3}, 0), "BlockMask");
    EXPECT_DEATH(blt(GR_FORMAT_ARGB8888, {4, 4, 4, 4}, 0), "level");
    EXPECT_DEATH(blt(GR_FORMAT_ARGB8888, {0, 0, 9, 4}, 0), "sourceDims");
}
