/*
 * Checks the glyph store: the run-length coded pictures, the lookup of glyphs by code, the
 * histogram of levels and the pen that sets glyphs side by side. Encode and Decode wrap the coder,
 * so the picture tests go from levels to a stream and back to pixels. Broken streams go through
 * Measure, which keeps only the byte count, where 0 means refused. The random tests use fixed
 * seeds, so a failure repeats.
 */
#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "Graphics/Font/FntGlyphInternal.h"

namespace {

using Bytes = std::vector<u8>;

Bytes Encode(u32 top, const Coord2u& dims, const Bytes& levels) {
    TArray<u8> stream;
    FntRleEncode(&stream, {top, dims}, levels);
    return {stream.begin(), stream.end()};
}

// Bytes of the record; the pixels have the room behind them that drawing needs.
u32 Decode(const Bytes& stream, FntPicture* picture, Bytes* pixels) {
    TArray<u8> decoded;
    const u32 bytes = FntRleDecode(stream, picture, &decoded);
    pixels->assign(decoded.begin(), decoded.end());
    // The decoder's output ends with the last pixel, so the room is added here. A comparison of
    // pixels must leave these FNT_SLACK bytes out again.
    pixels->resize(pixels->size() + FNT_SLACK);
    return bytes;
}
u32 Measure(const Bytes& stream) {
    FntPicture picture;
    Bytes pixels;
    return Decode(stream, &picture, &pixels);
}

// Runs are 1 to 40 long and the last is cut at the picture's end. They pass 15 and 31, where a
// stored run takes another half-byte, and they may go on over the end of a row.
Bytes RandomLevels(std::mt19937& random, const Coord2u& dims, bool twoLevel) {
    Bytes levels(dims.x * dims.y);
    for (u32 i = 0; i < levels.size();) {
        const u8 level = static_cast<u8>(twoLevel ? random() % 2 * 15 : random() % 16);
        for (u32 run = 1 + random() % 40; run && i < levels.size(); --run)
            levels[i++] = level;
    }
    return levels;
}

}  // namespace

TEST(Glyph, IsStoredInHalfBytes) {
    EXPECT_EQ(Encode(0, {1, 1}, {0}), (Bytes{0, 0, 0}));
    EXPECT_EQ(Encode(0, {1, 1}, {15}), (Bytes{0x00, 0xF0, 0x00}));
    // Runs of 15, 16 and 31 after a header of 1 x n.
    EXPECT_EQ(Encode(2, {15, 1}, Bytes(15, 15)), (Bytes{0xE2, 0x01, 0xEF}));
    // Low halves come first, and a run is stored less one: 15 ends in E, 16 in F and 0, 31 in F, F
    // and 0. An odd number of halves is filled up with a zero.
    EXPECT_EQ(Encode(2, {16, 1}, Bytes(16, 15)), (Bytes{0xF2, 0x01, 0xFF, 0x00}));
    EXPECT_EQ(Encode(2, {31, 1}, Bytes(31, 15)), (Bytes{0xE2, 0x03, 0xFF, 0x0F}));
    // Levels between are one pixel each.
    EXPECT_EQ(Encode(0, {3, 1}, {7, 7, 0}), (Bytes{0x20, 0x10, 0x77, 0x00}));
    FntPicture picture;
    Bytes pixels;
    EXPECT_EQ(Decode({0x20, 0x10, 0x77, 0x00}, &picture, &pixels), 4u);
    // Decoded pixels are looked up in FNT_LEVELS, which isn't linear: level 7 gives 189, not 7 *
    // 17 = 119.
    EXPECT_EQ(pixels[0], 189);
    EXPECT_EQ(pixels[2], 0);
}

TEST(Glyph, ReadsBackWhatWasWritten) {
    std::mt19937 generator(1);
    const auto random = [&] { return static_cast<u32>(generator()); };
    for (u32 round = 0; round < 200; ++round) {
        // Each tenth round may be up to 300 wide and each seventh may have a large top, so that
        // numbers needing more half-bytes occur too. Braces fix the order of the two calls, which
        // keeps the sequence the same with each compiler.
        const Coord2u dims = {1 + random() % (round % 10 ? 40 : 300), 1 + random() % 40};
        const u32 top = random() % (round % 7 ? 20 : FNT_MAX_NUMBER);
        const Bytes levels = RandomLevels(generator, dims, round % 3 == 0);
        const Bytes stream = Encode(top, dims, levels);
        FntGlyph glyph;
        Bytes pixels;
        ASSERT_EQ(Decode(stream, &glyph.picture, &pixels), stream.size());
        ASSERT_EQ(glyph.picture.top, top);
        ASSERT_EQ(glyph.picture.dims, dims);
        Bytes expected;
        for (const u8 level : levels)
            expected.push_back(FNT_LEVELS[level]);
        ASSERT_EQ(Bytes(pixels.begin(), pixels.end() - FNT_SLACK), expected);

        // Any part of it, drawn, is that part of the whole.
        const i32 left = static_cast<i32>(random() % (dims.x + 2)), right = left + static_cast<i32>(random() % 50);
        const i32 first = static_cast<i32>(random() % (top + dims.y + 2)),
                  last = first + static_cast<i32>(random() % 50);
        constexpr u32 PITCH = 50;
        // The ground of 130 lies between dark and bright pixels, which shows that drawing keeps
        // the larger value: 0 leaves 130, 189 replaces it. As the whole buffer is compared, a
        // write beside the part or a change in the slack fails too.
        Bytes drawn(PITCH * 50 + FNT_SLACK, 130), wanted = drawn;
        glyph.Draw(drawn.data(), pixels.data(), PITCH, {left, first, right, last});
        for (i32 y = first; y < last; ++y)
            for (i32 x = left; x < right; ++x) {
                // Rows count from the line's top, so those above the picture give a negative row
                // and stay as they were.
                const i32 row = y - static_cast<i32>(top);
                if (row < 0 || row >= static_cast<i32>(dims.y) || x >= static_cast<i32>(dims.x)) continue;
                u8& pixel = wanted[(y - first) * PITCH + x - left];
                pixel = std::max(pixel, expected[row * dims.x + x]);
            }
        ASSERT_EQ(drawn, wanted);
    }
}

TEST(Glyph, IsRefusedWhenItIsBroken) {
    std::mt19937 random(2);
    const Bytes sound = Encode(3, {20, 20}, RandomLevels(random, {20, 20}, false));
    // Each shorter beginning, the empty one included, must give 0 and not a partial picture.
    for (u32 size = 0; size < sound.size(); ++size)
        EXPECT_EQ(Measure(Bytes(sound.begin(), sound.begin() + size)), 0u);
    EXPECT_EQ(Measure({0x00, 0x50, 0x00}), 0u);  // an unknown type
    EXPECT_EQ(Measure({0x00, 0x00, 0x01}), 0u);  // a run of two in a picture of one
    EXPECT_EQ(Measure(Bytes(100, 0xFF)), 0u);
}

TEST(Glyph, IsFoundByItsCode) {
    FntHash hash;
    hash.Init();
    EXPECT_FALSE(hash.Find(1));
    // 1, 2049 and 4097 are 2048 apart, so they have the same low eleven bits. A lookup by those
    // bits alone would mix them up.
    for (const char16_t code : {1, 2049, 7})
        hash.Add(code, {.offset = code, .picture = {}, .ink = {}});
    for (const char16_t code : {1, 2049, 7}) {
        ASSERT_TRUE(hash.Find(code));
        EXPECT_EQ(hash.Find(code)->offset, code);
    }
    hash.Add(1, {.offset = 99, .picture = {}, .ink = {}});
    EXPECT_EQ(hash.Find(1)->offset, 99u);
    EXPECT_FALSE(hash.Find(0));
    EXPECT_FALSE(hash.Find(4097));
    u32 count = 0;
    char16_t code;
    for (FntGlyph* glyph = nullptr; (glyph = hash.Next(glyph, &code));)
        ++count;
    // Adding 1 again hides the older entry from Find but doesn't remove it, so Next walks over
    // three codes and one repeat.
    EXPECT_EQ(count, 4u);
}

TEST(Glyph, TellsHowOftenItsLevelsOccur) {
    const Bytes levels = {20, 20, 50, 50, 50, 90, 90, 90};
    FntHist hist;
    FntHistBuild(&hist, levels);
    EXPECT_EQ(FntHistPeak(hist, 0, 255), 50);  // the lower of two
    EXPECT_EQ(FntHistPercentile(hist, 1, 254, 0), 20);
    // Half of the eight samples is four. Two are at 20 and five are reached at 50, so the answer
    // is 50.
    EXPECT_EQ(FntHistPercentile(hist, 1, 254, 50), 50);
    EXPECT_EQ(FntHistPercentile(hist, 1, 254, 100), 254);
    // No sample lies in this range, so the lower bound comes back.
    EXPECT_EQ(FntHistPercentile(hist, 250, 255, 50), 250);
}

TEST(Glyph, MovesUnderTheInkBeforeIt) {
    // Like "T" and "o": the second has nothing where the first is wide.
    const FntInk wideTop{{0, 4, 4, 4}, {10, 2, 2, 2}, true};
    const FntInk low{{0, 0, 0, 0}, {0, 6, 6, 6}, true};
    const FntInk box{{}, {6, 6, 6, 6}, false};
    FntPen pen;
    EXPECT_EQ(pen.Approach(wideTop, 1), 1u);
    EXPECT_EQ(pen.Place(wideTop, 0), 11u);
    // Place moves the pen on, so the copy is taken here to try a second follower behind the same
    // glyph.
    FntPen beside = pen;
    // Side by side it would start at 12, as the box does below. It moves in by three, a third of
    // the 10 between 1 and 11, rounded down.
    EXPECT_EQ(pen.Approach(low, 1), 9u);  // a third of its width, and no more
    EXPECT_EQ(pen.Place(low, 0), 15u);
    EXPECT_EQ(beside.Approach(box, 1), 12u);
    EXPECT_EQ(beside.Place(box, 0), 18u);
    // A blank adds no ink, so the end stays at 18. The next glyph counts it: 18 + 5 + 1 = 24.
    EXPECT_EQ(beside.AdvanceBlank(5), 18u);
    EXPECT_EQ(beside.Approach(low, 1), 24u);
}
