/*
 * Checks the compressor by round trips, with and without an old version of the data as a second
 * source, and its code tables on their own. Noise and Prose make repeatable input from a seed,
 * Compress packs it, and ExpectRoundTrip unpacks and compares it. Unpacking needs the same old
 * data as packing did. Fixed streams pin the stored form, and damaged ones check that errors are
 * noticed and no buffer is overrun.
 */
#include "Base/Compress.h"

#include <gtest/gtest.h>

#include <numeric>
#include <random>
#include <string>
#include <vector>

#include "Base/Compress/CmpHuff.h"

using Bytes = std::vector<u8>;

static Bytes Noise(u32 bytes, u32 seed) {
    std::mt19937 random(seed);
    Bytes data(bytes);
    for (u8& byte : data)
        byte = static_cast<u8>(random());
    return data;
}

// Words of a small vocabulary, so that there are matches of all lengths and distances.
static Bytes Prose(u32 bytes, u32 seed) {
    std::mt19937 random(seed);
    // The lower of two random numbers favours the front of the alphabet and of this list, so some
    // words recur much more often than others.
    std::vector<std::string> words(500);
    for (std::string& word : words)
        for (u32 i = 2 + random() % 12; i; --i)
            word += static_cast<char>('a' + std::min(random() % 26, random() % 26));
    std::string text;
    while (text.size() < bytes)
        text += words[std::min(random() % 500, random() % 500)] + (random() % 10 ? " " : ".\n");
    return Bytes(text.begin(), text.begin() + bytes);
}

static Bytes Compress(const Bytes& source, const Bytes& old = {}) {
    // The output buffer is just as large as the source, so the packed form may never be larger
    // than what went in.
    Bytes packed(source.size());
    packed.resize(CmpCompress(packed, source, old));
    return packed;
}

static void ExpectRoundTrip(const Bytes& source, const Bytes& old, const char* name) {
    const Bytes packed = Compress(source, old);
    // The filler makes bytes that were never written show up in the comparison.
    Bytes back(source.size(), 0xCC);
    EXPECT_TRUE(CmpDecompress(back, packed, old)) << name;
    EXPECT_EQ(back, source) << name;
}

TEST(Compress, GivesBackWhatItTook) {
    for (u32 bytes = 0; bytes < 40; ++bytes) {
        ExpectRoundTrip(Bytes(bytes, 'x'), {}, "a short run");
        ExpectRoundTrip(Prose(bytes, bytes), Prose(bytes, bytes), "a short text and the same as its old source");
    }
    const Bytes prose = Prose(700'000, 1);
    ExpectRoundTrip(prose, {}, "many blocks");
    ExpectRoundTrip(Bytes(1'000'000), {}, "one byte a million times");
    ExpectRoundTrip(Noise(100'000, 2), {}, "noise");
    // Only the first period bytes stay random; each later one repeats the byte period places
    // before it, so period 1 gives a single repeated value.
    for (u32 period = 1; period < 40; ++period) {
        Bytes pattern = Noise(5000, period);
        for (u32 i = period; i < pattern.size(); ++i)
            pattern[i] = pattern[i - period];
        ExpectRoundTrip(pattern, {}, "a pattern");
    }

    std::mt19937 random(3);
    for (u32 round = 0; round < 20; ++round) {  // edited versions, with parts moved about
        Bytes edited = Prose(30'000, round);
        const Bytes old = edited;
        for (u32 edit = 0; edit < round; ++edit) {
            // The piece ends below 20,000 + 9,000, and an edit never erases more than it inserted.
            // The text thus keeps its 30,000 bytes or more, and these iterators stay inside.
            const u32 from = random() % 20'000, length = random() % 9'000;
            // This has to be a copy, since a vector must not insert a range of itself.
            const Bytes piece(edited.begin() + from, edited.begin() + from + length);
            edited.insert(edited.begin() + random() % edited.size(), piece.begin(), piece.end());
            edited[random() % edited.size()] ^= 1;
            edited.erase(edited.begin() + from, edited.begin() + from + std::min<u32>(length, random() % 9000));
        }
        ExpectRoundTrip(edited, old, "an edited version");
    }
}

TEST(Compress, StoresWhatDoesNotShrinkAndMakesANewVersionSmall) {
    EXPECT_EQ(Compress(Noise(5000, 1)), Noise(5000, 1));
    EXPECT_EQ(Compress(Bytes(7, 0)).size(), 7u);
    EXPECT_LT(Compress(Bytes(1'000'000)).size(), 600u);

    const Bytes old = Noise(100'000, 4);
    Bytes edited = old;
    edited.insert(edited.begin() + 50'000, 100, 7);
    EXPECT_LT(Compress(edited, old).size(), 1500u);
    // An old source of more than twice the size isn't used: this is then noise again.
    const Bytes half(old.begin(), old.begin() + 49'999);
    // 100,000 old bytes are more than 2 * 49,999 = 99,998, although they contain the whole source.
    EXPECT_EQ(Compress(half, old).size(), half.size());
}

// The stored form is fixed: these streams were put together by another program from its description.
TEST(Compress, ReadsStreamsOfOldArchives) {
    const u8 window[] = {0x06, 0x06, 0x01, 0x02, 0x08, 0x21, 0x84, 0x90, 0x21, 0x84, 0x10, 0x42,
                         0x84, 0x10, 0x42, 0x08, 0x1A, 0x6C, 0xD0, 0x20, 0x21, 0x84, 0x10, 0x42,
                         0x89, 0x10, 0x42, 0x08, 0x40, 0x90, 0x01, 0x00, 0x00, 0x00, 0x00, 0x08};
    Bytes expected(41, 'a');
    expected.push_back('b');
    Bytes output(expected.size());
    EXPECT_TRUE(CmpDecompress(output, window));
    EXPECT_EQ(output, expected);

    const u8 delta[] = {0xE0, 0x12, 0x50, 0x12, 0x10, 0x42, 0x08, 0x6D, 0x84, 0x90, 0x06, 0x15, 0x10,
                        0x42, 0x08, 0x21, 0x42, 0x08, 0x21, 0x84, 0x0E, 0x20, 0x84, 0x10, 0x21, 0x84,
                        0x90, 0x06, 0x84, 0x10, 0x42, 0x08, 0x48, 0x80, 0x02, 0x00, 0x0D, 0x2A, 0x00,
                        0x92, 0x83, 0x44, 0x68, 0x03, 0x28, 0xB0, 0x14, 0x52, 0x00, 0x00, 0x64, 0xBF};
    Bytes old(200);
    std::iota(old.begin(), old.end(), u8{0});
    expected.clear();
    // The expected 131 bytes are pieces of the old data, given as first and end. Each old byte
    // equals its index, so the single 'X' can be taken from place 88.
    for (const auto& [first, end] :
         {std::pair{0, 40}, {'X', 'X' + 1}, {78, 116}, {110, 113}, {'X', 'X' + 1}, {93, 138}, {134, 137}})
        expected.insert(expected.end(), old.begin() + first, old.begin() + end);
    output.resize(expected.size());
    EXPECT_TRUE(CmpDecompress(output, delta, old));
    EXPECT_EQ(output, expected);
    // The piece from 93 to 138 needs old byte 137, which the first 137 bytes don't include.
    EXPECT_FALSE(CmpDecompress(output, delta, std::span(old).first(137)));
    EXPECT_FALSE(CmpDecompress(output, delta));
}

// A stream cut short counts as caught if the call returns false or the output differs from the
// source. After a flipped bit the result is ignored, as the data may still decode; there only the
// memory accesses matter.
TEST(Compress, FindsCorruptDataAndStaysInItsBuffers) {
    const Bytes source = Prose(20'000, 5);
    const Bytes old = Prose(20'000, 6);
    for (const Bytes& oldSource : {Bytes{}, old}) {
        const Bytes packed = Compress(source, oldSource);
        Bytes back(source.size());
        for (u32 mode = 2; mode < 16; ++mode) {
            Bytes wrong = packed;
            // Only the high four bits of this byte change; each value from 2 to 15 must be
            // refused.
            wrong[3] = static_cast<u8>(mode << 4 | (wrong[3] & 15));
            EXPECT_FALSE(CmpDecompress(back, wrong, oldSource)) << mode;
        }
        // The sanitizers see whatever goes astray here.
        for (u32 bytes = 0; bytes < packed.size(); bytes += 52)
            EXPECT_FALSE(CmpDecompress(back, std::span(packed).first(bytes), oldSource) && back == source) << bytes;
        std::mt19937 random(7);
        for (u32 round = 0; round < 500; ++round) {
            Bytes wrong = packed;
            const u32 range = round % 2 ? 200 : static_cast<u32>(wrong.size());
            wrong[random() % range] ^= static_cast<u8>(1 << random() % 8);
            (void)CmpDecompress(back, wrong, oldSource);
        }
    }
}

// Frequencies that grow like these make one code a bit longer than the next: up to 40 bits, if nothing
// kept them to 31.
TEST(Compress, KeepsCodesToTheirLongestLength) {
    // Symbol 0 has frequency zero and is never written. The other 42 add up to 701,408,732, which
    // still fits in 32 bits.
    std::vector<u32> frequencies = {0, 1, 1};
    while (frequencies.size() < 43)
        frequencies.push_back(frequencies.end()[-1] + frequencies.end()[-2]);
    for (u32 used : {0u, 1u, 2u, 3u, 20u, 42u}) {
        u8 buffer[4000];
        CCmpBitWriter writer(buffer);
        // The constructor writes the code table, so the decoder has to read that before any
        // symbol.
        const CHuffEncoder encoder({frequencies.data(), used + 1}, writer);
        for (u32 symbol = 1; symbol <= used; ++symbol)
            encoder.WriteSymbol(writer, symbol);
        writer.Flush();

        CCmpBitReader reader(std::span(buffer, writer.Bytes()));
        CHuffDecoder decoder;
        ASSERT_TRUE(decoder.ReadTable(reader, 300)) << used;
        for (u32 symbol = 1; symbol <= used; ++symbol)
            EXPECT_EQ(decoder.Decode(reader), symbol) << used;
        // Bits the decoder may have looked at in advance must not count as used.
        EXPECT_EQ(reader.BytesUsed(), writer.Bytes());
    }
}

TEST(Compress, RefusesCodeTablesThatNoCompressorWrites) {
    struct Entry {
        u32 code, bits;
    };
    constexpr Entry ONE_OF_1_BIT = {0b0000011011, 10}, EIGHT_SILENT = {0b01000, 5}, ONE_OF_8_BITS = {0b111, 3};
    struct Case {
        u32 symbols;
        std::vector<Entry> entries;
        bool isValid;
    };
    // Two codes of one bit fill the code space, 1/2 + 1/2 = 1, so a third is too much even at
    // eight bits. The entry for eight symbols fits a table of 8 but not one of 7, and 301 exceeds
    // the limit of 300 given to ReadTable.
    const Case cases[] = {
        {2, {ONE_OF_1_BIT, ONE_OF_1_BIT}, true},
        {3, {ONE_OF_1_BIT, ONE_OF_1_BIT, ONE_OF_1_BIT}, false},  // more codes than there are
        {3, {ONE_OF_1_BIT, ONE_OF_1_BIT, ONE_OF_8_BITS}, false},
        {8, {EIGHT_SILENT}, true},
        {7, {EIGHT_SILENT}, false},  // goes on below symbol 0
        {301, {}, false},
    };
    for (const Case& test : cases) {
        u8 buffer[64];
        CCmpBitWriter writer(buffer);
        writer.Write(test.symbols, 16);
        for (const Entry& entry : test.entries)
            writer.Write(entry.code, entry.bits);
        writer.Flush();
        CCmpBitReader reader(std::span(buffer, writer.Bytes()));
        EXPECT_EQ(CHuffDecoder().ReadTable(reader, 300), test.isValid) << test.symbols;
    }
}
