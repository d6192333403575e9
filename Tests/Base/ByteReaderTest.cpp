/*
 * Writes values of mixed sizes and reads them back, then checks that a reader past its end yields
 * zeros and stays at fault.
 */
#include "Base/ByteReader.h"

#include <gtest/gtest.h>

TEST(ByteReader, ReadsWhatTheWriterWrote) {
    TArray<u8> bytes;
    CByteWriter writer(bytes);
    writer.Write(u32{0});
    writer.Write(u16{0x1234});
    writer.Write(1.5f);
    const u32 list[] = {7, 8, 9};
    writer.WriteArray(std::span<const u32>(list));
    // Fills the first four bytes with the total length: 4 + 2 + 4 + 12 = 22.
    writer.Overwrite(0, writer.Position());

    CByteReader reader(bytes.Span());
    EXPECT_EQ(reader.Read<u32>(), 22u);
    // The low byte of 0x1234 comes first; Skip passes over the other.
    EXPECT_EQ(reader.Read<u8>(), 0x34);
    EXPECT_TRUE(reader.Skip(1));
    EXPECT_EQ(reader.Read<f32>(), 1.5f);
    TArray<u32> read;
    EXPECT_TRUE(reader.ReadArray(&read, 3));
    EXPECT_TRUE(std::equal(read.begin(), read.end(), list));
    EXPECT_TRUE(reader.IsAtEnd() && reader.IsOk());
}

TEST(ByteReader, YieldsZerosAfterAFault) {
    const u8 bytes[] = {1, 2, 3, 4, 5};
    CByteReader reader(bytes);
    EXPECT_EQ(reader.Part(1).Read<u16>(), 0);
    EXPECT_TRUE(reader.IsOk());  // a part's fault is its own
    EXPECT_EQ(reader.Read<u64>(), 0u);
    EXPECT_FALSE(reader.IsOk());
    EXPECT_EQ(reader.Read<u8>(), 0);
    EXPECT_FALSE(reader.Seek(0));
    EXPECT_FALSE(reader.Part(0).IsOk());

    CByteReader counts(bytes);
    TArray<u32> list;
    list.Add(1);
    // 2^62 elements of four bytes would wrap to a size of zero in 64 bits, so the count must be
    // refused without that product.
    EXPECT_FALSE(counts.ReadArray(&list, std::size_t{1} << 62));
    EXPECT_TRUE(list.IsEmpty());
    EXPECT_EQ(counts.Left(), 0u);
}
