/*
 * Compares the checksum, Base64 and bit packing code with known results and with a second way to
 * the same result. A checksum over a block must equal one carried on byte by byte, text must
 * decode to the bytes it came from, and fields must be read in the widths and order in which they
 * were written.
 */
#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "Base/Base64.h"
#include "Base/BitIo.h"
#include "Base/Crc.h"

TEST(Crc, IsTheStandardOneAndCanBeContinued) {
    const u8 digits[] = {'1', '2', '3', '4', '5', '6', '7', '8', '9'};
    EXPECT_EQ(CrcCompute(0, digits), 0xCBF43926u);
    EXPECT_EQ(CrcCompute(7, {}), 7u);

    std::mt19937 random(1);
    std::vector<u8> data(1500);
    for (u8& b : data)
        b = static_cast<u8>(random());
    // Before each pass this holds the checksum of the first size bytes, made one byte at a time;
    // the last pass only compares.
    u32 bytewise = 0;
    for (std::size_t size = 0; size <= data.size(); ++size) {  // long blocks take another way than single bytes
        ASSERT_EQ(CrcCompute(0, std::span(data).first(size)), bytewise) << size;
        if (size < data.size()) bytewise = CrcCompute(bytewise, std::span(data).subspan(size, 1));
    }
    EXPECT_EQ(CrcCompute(CrcCompute(0, std::span(data).first(333)), std::span(data).subspan(333)), bytewise);
}

TEST(Base64, EncodesAndDecodes) {
    struct {
        std::vector<u8> bytes;
        std::string text;
    } const rows[] = {
        {{0x14, 0xFB, 0x9C}, "FPuc"}, {{0xFF}, "/w=="}, {{0xFF, 0}, "/wA="}, {{}, ""}, {{1, 2, 3, 4}, "AQIDBA=="}};
    const auto decode = [](const std::string& text) {
        u8 bytes[32];
        const u32 count = Base64Decode(text, sizeof bytes, bytes);
        return std::vector<u8>(bytes, bytes + count);
    };
    for (const auto& row : rows) {
        char text[32];
        // The count includes the closing zero, so even empty input returns 1.
        EXPECT_EQ(Base64Encode(row.bytes, sizeof text, text), row.text.size() + 1);
        EXPECT_EQ(text, row.text);
        EXPECT_EQ(decode(row.text), row.bytes);
    }
    // '-' is read as 63, the same as '/'.
    EXPECT_EQ(decode("-w=="), std::vector<u8>{0xFF});
    EXPECT_EQ(decode("AQI"), std::vector<u8>{});
    // AQID gives three bytes, and the group of characters outside the alphabet adds one.
    EXPECT_EQ(decode("AQID\xFF\xFF\xFF\xFF").size(), 4u);
}

TEST(BitIo, PacksFieldsFromTheLowestBit) {
    TArray<u8> bytes;
    CBitWriter writer(bytes);
    writer.Write(3, 5);
    writer.Write(7, 0x41);
    writer.Write(6, 9);
    writer.Write(32, 0xDEADBEEF);
    writer.Write(0, 0);
    writer.Write(1, 1);
    writer.Flush();
    writer.Flush();
    EXPECT_EQ(bytes.Count(), 7u);
    // 5 fills bits 0 to 2 and the low five bits of 0x41 go above it: 00001101 is 0x0D.
    EXPECT_EQ(bytes[0], 0x0D);
    EXPECT_EQ(bytes[1], 0x26);

    CBitReader reader(bytes.Span());
    EXPECT_EQ(reader.Read(3), 5u);
    EXPECT_EQ(reader.Read(7), 0x41u);
    EXPECT_EQ(reader.Read(6), 9u);
    EXPECT_EQ(reader.Read(32), 0xDEADBEEF);
    // 49 bits were written and 48 read; zeros fill the seventh byte, so this gives 1 and leaves
    // four bits.
    EXPECT_EQ(reader.Read(4), 1u);
    EXPECT_FALSE(reader.IsPastEnd() || reader.IsAtEnd());
    EXPECT_EQ(reader.Read(8), 0u);
    EXPECT_TRUE(reader.IsPastEnd() && reader.IsAtEnd());
    EXPECT_EQ(reader.Read(32), 0u);
}
