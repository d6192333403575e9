/*
 * Checks the ATEX texture format, mostly by comparing written files word for word. Write packs one
 * level of blocks and returns the file as words; Read probes such a file and unpacks it again. A
 * file starts with five words: magic number, format, dimensions, size of the level, and a word
 * that says which passes were used, 0 for none. Control bits and stored block words follow. Later
 * tests cover terrain tiles, damaged headers and the addition of smaller levels.
 */
#include <gtest/gtest.h>

#include <vector>

#include "Image/ImgBlt.h"
#include "Image/ImgFile.h"
#include "Image/ImgMem.h"

namespace {

using Words = std::vector<u32>;

Words Write(u32 format, const Coord2u& dims, const Words& blocks) {
    const u8* level = reinterpret_cast<const u8*>(blocks.data());
    TArray<u8> file;
    EXPECT_TRUE(ImgAtexWrite(file, &level, nullptr, {format, dims, 1}));
    Words words(file.Count() / 4);
    std::memcpy(words.data(), file.Data(), file.Count());
    return words;
}

std::span<const u8> Bytes(const Words& words) {
    return {reinterpret_cast<const u8*>(words.data()), words.size() * 4};
}

// An empty result means that the probe refused the file. The blocks start as 0xCC bytes, so a word
// that the reader leaves out can't pass for a zero.
Words Read(const Words& file) {
    const std::optional<ImgFileInfo> info = ImgAtexProbe(Bytes(file));
    if (!info) return {};
    Words blocks(ImgCalcLevelSize(info->format, info->dims, 0) / 4, 0xCCCCCCCC);
    u8* level = reinterpret_cast<u8*>(blocks.data());
    EXPECT_TRUE(ImgAtexRead(Bytes(file), *info, &level, nullptr));
    return blocks;
}

constexpr u32 MAGIC = 0x58455441;
constexpr u32 DXT1 = 0x31545844, DXT3 = 0x33545844, DXT5 = 0x35545844;

// Blocks that no pass can shorten.
Words Noise(u32 words) {
    Words noise;
    // A linear congruential sequence from a fixed start, so each run tests the same words.
    for (u32 state = 1; noise.size() < words; state = state * 1664525 + 1013904223)
        noise.push_back(state ^ state >> 15);
    return noise;
}

}  // namespace

TEST(ImgAtex, TransparentBlocksAreRunsOfBits) {
    // 19 blocks: a run of 18, then a single one. Behind it a block that is stored.
    Words blocks;
    for (u32 i = 0; i < 19; ++i)
        blocks.insert(blocks.end(), {0x00050005, 0xFFFFFFFF});
    blocks.insert(blocks.end(), {0x12345678, 0x9ABCDEF0});
    const Words file = Write(GR_FORMAT_DXT1, {80, 4}, blocks);
    // The size, 20, counts its own word and those behind it. The bits are read from the top: 01 is
    // a run of 18 and 1 a run of one, and the bit after each says whether its blocks are
    // transparent or stored.
    EXPECT_EQ(file, (Words{MAGIC, DXT1, 4 << 16 | 80, 20, 1, 0b01'1'1'1'1'0u << 25, 0x12345678, 0x9ABCDEF0}));
    Words expected;
    // What a block shows is kept, not its bytes: the first end is below the second, which selects
    // three colours, and index 3 is transparent.
    for (u32 i = 0; i < 19; ++i)
        expected.insert(expected.end(), {0xFFFFFFFE, 0xFFFFFFFF});
    expected.insert(expected.end(), {0x12345678, 0x9ABCDEF0});
    EXPECT_EQ(Read(file), expected);
}

TEST(ImgAtex, AlphaOfOneValueIsNamedOnce) {
    const Words blocks = {0x9249C801, 0x24924924, 1, 2,   // 200, as the second value
                          0x00000000, 0x00000000, 3, 4,   // 0
                          0x1234C864, 0x56789ABC, 5, 6,   // different values
                          0x0000C8C8, 0x00000000, 7, 8};  // 200
    const Words file = Write(GR_FORMAT_DXT5, {16, 4}, blocks);
    // First comes the common alpha, 200, in 8 bits. After each run's 1, 11 means that value, 10
    // means alpha 0, and 0 a stored alpha. Behind the stored alpha follow the colours, the first
    // words of all blocks before the second words.
    EXPECT_EQ(file, (Words{MAGIC, DXT5, 4 << 16 | 16, 52, 4, 0b11001000'1'11'1'10'1'0'1'11u << 13, 0x1234C864,
                           0x56789ABC, 1, 3, 5, 7, 2, 4, 6, 8}));
    EXPECT_EQ(Read(file), (Words{0x0000C8C8, 0, 1, 2, 0, 0, 3, 4, 0x1234C864, 0x56789ABC, 5, 6, 0x0000C8C8, 0, 7, 8}));

    // The same with 4 bits a pixel. The third block alternates between two values.
    const Words explicitBlocks = {0x77777777, 0x77777777, 1, 2, 0,          0,          3, 4,
                                  0xF0F0F0F0, 0xF0F0F0F0, 5, 6, 0x77777777, 0x77777777, 7, 8};
    const Words explicitFile = Write(GR_FORMAT_DXT3, {16, 4}, explicitBlocks);
    EXPECT_EQ(explicitFile[5], 0b0111'1'11'1'10'1'0'1'11u << 17);
    // A 4-bit alpha has just one encoding, so here the blocks return bit for bit.
    EXPECT_EQ(Read(explicitFile), explicitBlocks);
}

TEST(ImgAtex, TheCommonColourIsNamedOnce) {
    // Two white blocks that were stored differently, a black one, and one of several colours.
    const Words file = Write(GR_FORMAT_DXT1, {16, 4}, {0x0000FFFF, 0, 0xFFFF0000, 0x55555555, 1, 0, 2, 3});
    // White takes 24 bits; then 001111 is a run of two and 1 the common colour. The code of the
    // next run, of two stored blocks, is split: its first 0 ends one word and 01111 begins the
    // next.
    EXPECT_EQ(file, (Words{MAGIC, DXT1, 4 << 16 | 16, 32, 8, 0xFFFFFF00 | 0b001111'1'0, 0b01111'0u << 26, 1, 2, 0, 3}));
    // White returns as two equal ends with index 2, their mean.
    EXPECT_EQ(Read(file), (Words{0xFFFFFFFF, 0xAAAAAAAA, 0xFFFFFFFF, 0xAAAAAAAA, 1, 0, 2, 3}));
}

TEST(ImgAtex, WhatDoesNotPayIsStored) {
    for (const u32 format :
         {GR_FORMAT_DXT1, GR_FORMAT_DXT3, GR_FORMAT_DXT5, GR_FORMAT_DXTA, GR_FORMAT_DXTL, GR_FORMAT_DXTN}) {
        const Words blocks = Noise(static_cast<u32>(ImgCalcLevelSize(format, {32, 12}, 0) / 4));
        const Words file = Write(format, {32, 12}, blocks);
        EXPECT_EQ(file.size(), 5 + blocks.size()) << format;
        EXPECT_EQ(file[4], 0u) << format;
        EXPECT_EQ(Read(file), blocks) << format;
    }
}

TEST(ImgAtex, TerrainLeavesOutTheEdgesOfItsTiles) {
    const Words blocks = Noise(64 * 64 * 4);
    const u8* level = reinterpret_cast<const u8*>(blocks.data());
    const ImgFileInfo info = {GR_FORMAT_DXT3, {256, 256}, 1};
    TArray<u8> file;
    ASSERT_TRUE(ImgAttxWrite(file, &level, nullptr, info));
    // A tile is 32 blocks wide and loses two at either side, which leaves 2 * 28 = 56 across and
    // down, behind 20 bytes of header.
    EXPECT_EQ(file.Count(), 20 + 56 * 56 * 16u);
    ASSERT_EQ(ImgAtexProbe(file.Span()), info);

    u8** image = ImgMemAlloc(GR_FORMAT_DXT3, info.dims, 1, nullptr);
    u8** pixels = ImgMemAlloc(GR_FORMAT_ARGB8888, info.dims, 1, nullptr);
    u8** before = ImgMemAlloc(GR_FORMAT_ARGB8888, info.dims, 1, nullptr);
    ImgAtexRead(file.Span(), info, image, nullptr);
    ImgBlt(pixels, nullptr, GR_FORMAT_ARGB8888, nullptr, image, nullptr, GR_FORMAT_DXT3, nullptr, info.dims, 1, 0);
    ImgBlt(before, nullptr, GR_FORMAT_ARGB8888, nullptr, &level, nullptr, GR_FORMAT_DXT3, nullptr, info.dims, 1, 0);
    // The outer eight pixels of a tile mirror the eight next to them.
    const auto source = [](u32 i) {
        // Within a tile 0 maps to 15 and 7 to 8; at the far side 120 maps to 119 and 127 to 112.
        return i % 128 < 8 ? i / 128 * 128 + 15 - i % 128 : i % 128 < 120 ? i : i / 128 * 128 + 239 - i % 128;
    };
    for (u32 y = 0; y < 256; ++y) {
        for (u32 x = 0; x < 256; ++x) {
            ASSERT_EQ(reinterpret_cast<u32*>(pixels[0])[y * 256 + x],
                      reinterpret_cast<u32*>(before[0])[source(y) * 256 + source(x)])
                << x << "," << y;
        }
    }
    MemFree(image);
    MemFree(pixels);
    MemFree(before);
}

TEST(ImgAtex, RefusesDamagedFilesAndReadsShortLevelsAsZeros) {
    const Words file = Write(GR_FORMAT_DXT1, {8, 8}, {1, 2, 3, 4, 5, 6, 7, 8});
    ASSERT_TRUE(ImgAtexProbe(Bytes(file)));
    const auto probeWith = [&](u32 word, u32 value) {
        Words damaged = file;
        damaged[word] = value;
        return ImgAtexProbe(Bytes(damaged)).has_value();
    };
    EXPECT_FALSE(probeWith(0, MAGIC + 1));
    EXPECT_FALSE(probeWith(1, 0x36545844));
    EXPECT_FALSE(probeWith(2, 0));
    EXPECT_FALSE(probeWith(2, 0xFFFFFFFF));  // four gigabytes out of one block
    // 8 bytes would hold just the size and the word behind it; 41 is one more than the file has
    // left.
    EXPECT_FALSE(probeWith(3, 8));
    EXPECT_FALSE(probeWith(3, 41));
    EXPECT_FALSE(probeWith(4, 32));
    for (std::size_t bytes = 0; bytes < file.size() * 4; ++bytes)
        EXPECT_FALSE(ImgAtexProbe(Bytes(file).first(bytes)));

    Words shortLevel(file.begin(), file.begin() + 6);
    // 12 bytes leave room for one word of blocks. The reader has to clear the other seven.
    shortLevel[3] = 12;
    EXPECT_EQ(Read(shortLevel), (Words{1, 0, 0, 0, 0, 0, 0, 0}));
}

TEST(ImgAtex, BloatFillsInTheMissingLevels) {
    Words pixels;
    for (u32 i = 0; i < 64 * 64; ++i)
        pixels.push_back(GrColorMake(i % 64 * 4, i / 64 * 4, 128));
    const u8* source = reinterpret_cast<const u8*>(pixels.data());
    const Coord2u dims = {64, 64};
    u8** image = ImgMemAlloc(GR_FORMAT_DXT1, dims, 1, nullptr);
    ImgBlt(image, nullptr, GR_FORMAT_DXT1, nullptr, &source, nullptr, GR_FORMAT_ARGB8888, nullptr, dims, 1, 0);
    TArray<u8> file, whole, stepped;
    ASSERT_TRUE(ImgAtexWrite(file, image, nullptr, {GR_FORMAT_DXT1, dims, 1}));
    MemFree(image);

    ASSERT_TRUE(ImgAtexBloat(file.Span(), whole));
    const std::optional<ImgFileInfo> info = ImgAtexProbe(whole.Span());
    ASSERT_EQ(info, (ImgFileInfo{GR_FORMAT_DXT1, dims, 7}));
    u8** bloated = ImgMemAlloc(GR_FORMAT_DXT1, dims, 0, nullptr);
    ImgAtexRead(whole.Span(), *info, bloated, nullptr);
    u32 last;
    u8* lastBits = reinterpret_cast<u8*>(&last);
    ImgBlt(&lastBits, nullptr, GR_FORMAT_ARGB8888, nullptr, bloated + 6, nullptr, GR_FORMAT_DXT1, nullptr, {1, 1}, 1,
           0);
    // Red and green average 126 and blue is 128, so the 1 x 1 level must be near the middle in all
    // three.
    for (u32 shift = 0; shift < 24; shift += 8)
        EXPECT_NEAR(static_cast<f32>(last >> shift & 0xFF), 127, 8);
    MemFree(bloated);

    AtexBloatParam* job = nullptr;
    u32 calls = 0;
    do {
        // The output stays empty until the last step, which also sets the job to null. Until then
        // each call must get the same job again.
        EXPECT_TRUE(stepped.IsEmpty());
        ASSERT_TRUE(ImgAtexBloat(file.Span(), stepped, &job));
        ++calls;
    } while (job);
    EXPECT_GT(calls, 6u);
    ASSERT_EQ(stepped.Count(), whole.Count());
    EXPECT_EQ(std::memcmp(stepped.Data(), whole.Data(), whole.Count()), 0);

    EXPECT_FALSE(ImgAtexBloat(file.Span().first(100), stepped, &job));
    EXPECT_EQ(job, nullptr);
}
