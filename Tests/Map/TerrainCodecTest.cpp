/*
 * Checks the terrain codecs against streams and blocks worked out by hand. Shadow rows go through
 * the run encoder and back; heights are only decoded, from bit streams that CBits and BeginChunk
 * assemble. The block tests cover packing light into alpha blocks, laying tile layers over one
 * another and halving four colour blocks into one. Apart from correct results, the decoders must
 * refuse streams that are too short, too long or use impossible code tables.
 */
#include <gtest/gtest.h>

#include <array>

#include "Map/Terrain/TrnBlock.h"
#include "Map/Terrain/TrnCodec.h"

// ---- Shadows ----

TEST(TerrainShadow, RowsArePackedAsRuns) {
    // Runs alternate between zeros and ones, beginning with zeros. A byte of 255 stands for 254
    // pixels and lets the run go on, while any smaller byte ends it. So 509 ones are 255, 255, 1,
    // that is 254 + 254 + 1, and a run of exactly 254 is the single byte 254.
    constexpr u32 WIDTH = 1024, STRIDE = WIDTH / 8;
    struct {
        u32 first, ones;  // zeros, then ones, then zeros
        std::vector<u8> runs;
    } cases[] = {
        {1024, 0, {255, 255, 255, 255, 8}},
        {0, 1024, {0, 255, 255, 255, 255, 8}},
        {254, 770, {254, 255, 255, 255, 8}},
        {508, 509, {255, 254, 255, 255, 1, 7}},
    };
    for (const auto& c : cases) {
        std::array<u8, STRIDE> row{}, back{};
        for (u32 x = c.first; x < c.first + c.ones; ++x)
            row[x / 8] |= static_cast<u8>(0x80 >> x % 8);
        EXPECT_EQ(TrnCodecShadowEncode(row, WIDTH, STRIDE, 1), c.runs);
        EXPECT_TRUE(TrnCodecShadowDecode(c.runs, back.data(), WIDTH, STRIDE, 1));
        EXPECT_EQ(back, row);
    }
}

TEST(TerrainShadow, RowsThatDontFitAreRefused) {
    // Two rows of one byte are decoded; the third byte is a guard that shows whether anything was
    // written past them.
    std::array<u8, 3> rows = {0, 0, 0x55};
    // The second row is too long, too short or absent, and the empty list lacks even the first.
    for (const std::vector<u8>& runs : {std::vector<u8>{8, 9}, {8, 7}, {8}, {}})
        EXPECT_FALSE(TrnCodecShadowDecode(runs, rows.data(), 8, 1, 2));
    EXPECT_EQ(rows[2], 0x55);
}

// ---- Heights ----

namespace {

// Collects a bit stream that fills each byte from its highest bit down, the order in which the
// height decoder takes it.
class CBits {
public:
    CBits& Put(u32 value, u32 count) {
        while (count--) {
            if (m_used % 8 == 0) m_bytes.push_back(0);
            // The loop condition has already lowered count, so the highest of the remaining bits
            // goes first. Put(5, 4) appends 0101.
            m_bytes.back() = static_cast<u8>(m_bytes.back() | (value >> count & 1) << (7 - m_used++ % 8));
        }
        return *this;
    }
    std::vector<u8> m_bytes;

private:
    u32 m_used = 0;
};

// Means from 100 on, escaped values from 600 on, 4 bits each.
CBits BeginChunk(const std::vector<u32>& counts) {
    CBits bits;
    bits.Put(100, 16).Put(3, 4).Put(600, 16).Put(3, 4).Put(9, 8);
    for (u32 length = 0; length < CTrnHuffDecoder::MAX_LENGTH; ++length)
        bits.Put(length < counts.size() ? counts[length] : 0, 10);
    return bits;
}

bool Decode(const CBits& bits, TArray<f32>* heights, u32* bytes = nullptr) {
    CByteReader reader(bits.m_bytes);
    const bool isOk = TrnCodecHeightDecode({32, 32}, reader, heights);
    if (bytes) *bytes = reader.Position();
    return isOk;
}

}  // namespace

TEST(TerrainHeights, AreMadeOfMeansAndDifferences) {
    // Codes: 0 no difference, 10 escape, and one of eleven bits: 1.
    CBits bits = BeginChunk({1, 1, 0, 0, 0, 0, 0, 0, 0, 0, 1});
    // The symbols in the order of their codes: 512 is a difference of 0, 513 of +1, and 1023 is
    // the escape, after which a value follows in 4 plain bits.
    bits.Put(512, 10).Put(1023, 10).Put(513, 10);
    constexpr u32 LONG_CODE = 0b11000000000;
    for (u32 block = 0; block < 64; ++block) {
        // The mean is 100 + 5 = 105. Fifteen differences complete the 4 by 4 block, and 64 blocks
        // make up 32 by 32 heights.
        bits.Put(5, 4);
        for (u32 i = 1; i < 16; ++i)
            if (!block && i == 1)
                bits.Put(0b10, 2).Put(7, 4);  // 607 across
            else if (!block && i == 4)
                bits.Put(LONG_CODE, 11);  // 1 down
            else
                bits.Put(0, 1);
    }
    TArray<f32> heights;
    u32 bytes;
    ASSERT_TRUE(Decode(bits, &heights, &bytes));
    EXPECT_EQ(bytes, bits.m_bytes.size());
    // The first difference, 600 + 7, is subtracted in the left half and added in the right. The
    // fourth does the same with 1 for the upper and lower halves.
    const f32 left = 105 - 607, right = 105 + 607;
    const f32 expected[4][4] = {{left - 1, left - 1, right - 1, right - 1},
                                {left - 1, left - 1, right - 1, right - 1},
                                {left + 1, left + 1, right + 1, right + 1},
                                {left + 1, left + 1, right + 1, right + 1}};
    for (u32 y = 0; y < 4; ++y)
        for (u32 x = 0; x < 4; ++x)
            EXPECT_EQ(heights[y * 32 + x], expected[y][x]) << x << ' ' << y;
    EXPECT_EQ(heights[4], 105);
    EXPECT_EQ(heights[32 * 32 - 1], 105);

    // Two bytes hold at least nine used bits, so codes are lost and not just the padding of the
    // last byte.
    bits.m_bytes.resize(bits.m_bytes.size() - 2);
    EXPECT_FALSE(Decode(bits, &heights));
}

TEST(TerrainHeights, ImpossibleCodesAreRefused) {
    TArray<f32> heights;
    // One bit allows two codes, not three. After one code of one bit, two of two bits are left,
    // not three. After 1000 codes of ten bits, 24 prefixes remain, enough for 48 codes of eleven
    // bits but not 100.
    for (const std::vector<u32>& counts : {std::vector<u32>{3}, {1, 3}, {0, 0, 0, 0, 0, 0, 0, 0, 0, 1000, 100}}) {
        CBits bits = BeginChunk(counts);
        // Plenty of zero bytes follow, so a refusal comes from the table and not from running out
        // of data.
        bits.m_bytes.resize(bits.m_bytes.size() + 4096);
        EXPECT_FALSE(Decode(bits, &heights));
    }
    // None at all is possible: everything is the first symbol.
    CBits bits = BeginChunk({});
    bits.m_bytes.resize(bits.m_bytes.size() + 4096);
    ASSERT_TRUE(Decode(bits, &heights));
    EXPECT_NE(heights[0], 0);
}

// ---- Blocks ----

TEST(TerrainBlock, LightIsKeptAsDarkness) {
    u8 light[16], smaller[16] = {};
    for (u8 i = 0; i < 16; ++i)
        light[i] = static_cast<u8>(100 + i * 7);
    TrnLightBlock block;
    TrnBlockEncodeLight(light, 4, 0x12341234, &block, smaller);
    // Darkness is 255 - light: the darkest texel, 100, gives 155 and the brightest, 205, gives 50.
    EXPECT_EQ(block.alphas[0], 155);
    EXPECT_EQ(block.alphas[1], 50);
    EXPECT_EQ(block.color, (TrnColorBlock{{0x1234, 0x1234}, 0}));
    // Indices take 3 bits each, so texel 0 is in the lowest bits of the first byte and texel 15 in
    // the highest of the last. They select alphas[0] and alphas[1].
    EXPECT_EQ(block.alphaIndices[0] & 7, 0);
    EXPECT_EQ(block.alphaIndices[5] >> 5, 1);
    // Each 2 by 2 group is averaged into one texel. The result uses the same stride of 4, so the
    // group of texels 10, 11, 14 and 15 lands at row 1, column 1, which is index 5.
    EXPECT_EQ(smaller[0], (100 + 107 + 128 + 135) / 4);
    EXPECT_EQ(smaller[5], (170 + 177 + 198 + 205) / 4);
}

TEST(TerrainBlock, LayersLieOverOneAnother) {
    constexpr u64 OPAQUE = ~u64{0};
    const TrnColorBlock red = {{0xF800, 0}, 0}, green = {{0x07E0, 0}, 0}, blue = {{0x001F, 0}, 0};
    const TrnTileBlock low = {0, red}, clear = {0, green}, full = {OPAQUE, blue};
    // The lowest layer shows although its alpha is 0, since nothing lies beneath it. Later
    // arguments lie on top.
    EXPECT_EQ(TrnBlockComposite3(low, clear, clear), red);
    EXPECT_EQ(TrnBlockComposite3(low, full, clear), blue);
    EXPECT_EQ(TrnBlockComposite3(low, clear, full), blue);
    // Half green, half red: the upper rows stay red.
    const TrnColorBlock mixed = TrnBlockComposite3(low, {OPAQUE << 32, green}, clear);
    EXPECT_EQ(mixed.colors[0], 0xF800);
    EXPECT_EQ(mixed.colors[1], 0x07E0);
    // Two bits per texel with the first row lowest: rows 0 and 1 select colour 0, red, and rows 2
    // and 3 colour 1, green.
    EXPECT_EQ(mixed.indices, 0x55550000);
}

TEST(TerrainBlock, ShrinksFourBlocksIntoOne) {
    const TrnColorBlock dark = {{0x0841, 0}, 0}, bright = {{0xFFFF, 0}, 0};
    const TrnColorBlock blocks[] = {dark, bright, bright, dark};
    const TrnColorBlock half = TrnBlockHalve(blocks, 2);
    EXPECT_EQ(half.colors[0], 0xFFFF);
    EXPECT_EQ(half.colors[1], 0x0841);
    // Each source block fills a quarter. Rows 0 and 1 are 0x05, dark on the left and bright on the
    // right; rows 2 and 3 are 0x50, the reverse.
    EXPECT_EQ(half.indices, 0x50500505u);
}
