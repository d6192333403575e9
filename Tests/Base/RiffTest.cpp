#include "Base/Riff.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

constexpr u8 EMPTY[] = {'f', 'f', 'q', 'h', 2};

class Riff : public testing::Test {
protected:
    ~Riff() override { HandleCloseSafe(m_riff); }

    static std::vector<u8> Image(std::initializer_list<std::pair<u32, std::string>> chunks) {
        TArray<u8> image;
        image.Assign(EMPTY, sizeof EMPTY);
        CByteWriter writer(image);
        for (const auto& [id, text] : chunks) {
            writer.Write(id);
            writer.Write(static_cast<u32>(text.size()));
            writer.WriteArray(std::span(text.data(), text.size()));
        }
        return {image.begin(), image.end()};
    }
    std::string Read(u32 id) const {
        const std::span<const u8> data = RiffChunkLock(m_riff, id);
        if (!data.empty()) RiffChunkUnlock(m_riff, id);
        return {data.begin(), data.end()};
    }
    void Write(u32 id, const std::string& text) const {
        RiffChunkLockWrite(m_riff, id).Assign(reinterpret_cast<const u8*>(text.data()), static_cast<u32>(text.size()));
        RiffChunkUnlockWrite(m_riff, id);
    }
    std::vector<u8> Serialize() const {
        TArray<u8> out;
        RiffSerialize(m_riff, &out);
        return {out.begin(), out.end()};
    }

    HRiff m_riff;
};

}  // namespace

TEST_F(Riff, KnowsItsOwnFiles) {
    EXPECT_EQ(RiffGetType(EMPTY), RIFF_TYPE_MODEL);
    EXPECT_EQ(RiffGetType(std::span(EMPTY, 4)), RIFF_TYPE_INVALID);
    const u8 wrongType[] = {'f', 'f', 'q', 'h', 9};
    EXPECT_EQ(RiffGetType(wrongType), RIFF_TYPE_INVALID);
    const u8 wrongSignature[] = {'f', 'f', 'q', 'i', 2};
    EXPECT_EQ(RiffGetType(wrongSignature), RIFF_TYPE_INVALID);
    m_riff = RiffOpen(0, EMPTY);
    EXPECT_EQ(Serialize(), std::vector<u8>(std::begin(EMPTY), std::end(EMPTY)));
}

TEST_F(Riff, ReadsWhatIsWhole) {
    std::vector<u8> image = Image({{5, "five"}, {7, ""}, {2, "two"}, {5, "again"}, {9, "nine"}});
    image.pop_back();  // cuts the last chunk
    m_riff = RiffOpen(0, image);
    std::fill(image.begin(), image.end(), 0xAA);  // it has a copy
    EXPECT_EQ(Read(5), "again");
    EXPECT_EQ(Read(2), "two");
    EXPECT_EQ(Read(7), "");
    EXPECT_EQ(Read(9), "");
    EXPECT_EQ(Serialize(), Image({{5, "again"}, {2, "two"}}));
}

TEST_F(Riff, WritesChunksInTheOrderOfTheirCreation) {
    m_riff = RiffCreate(RIFF_TYPE_MODEL);
    Write(5, "a");
    Write(2, "bb");
    Write(3, "gone");
    Write(9, "ccc");
    Write(2, "replaced");
    Write(3, "");
    EXPECT_EQ(Serialize(), Image({{5, "a"}, {2, "replaced"}, {9, "ccc"}}));
}

TEST_F(Riff, GuardsChunksInUse) {
    const std::vector<u8> image = Image({{1, "old"}});
    m_riff = RiffOpen(RIFF_OPEN_IN_PLACE | RIFF_CREATE_APPEND, image);
    EXPECT_EQ(RiffChunkLock(m_riff, 1).data(), image.data() + 13);
    Write(2, "new");
    EXPECT_EQ(Serialize(), Image({{1, "old"}, {2, "new"}}));
    EXPECT_DEATH(RiffChunkLockWrite(m_riff, 1), "RIFF_CREATE_APPEND");
    EXPECT_DEATH(RiffChunkUnlock(m_riff, 2), "readLock");
    EXPECT_DEATH(RiffOpen(0, std::span(EMPTY, 4)), "IsOk");
}

TEST_F(Riff, ParsesStrings) {
    const u8 bytes[] = {'a', 'b', 0, 'x', 0, 'y', 0, 0, 0, 'z', 0, 0};
    CByteReader reader(bytes);
    std::u16string wide;
    EXPECT_STREQ(RiffParseStrA(reader), "ab");
    EXPECT_TRUE(RiffParseStrW(reader, &wide));
    EXPECT_EQ(wide, u"xy");
    EXPECT_FALSE(RiffParseStrW(reader, &wide));  // half a terminator
    EXPECT_EQ(reader.Position(), 9u);
    EXPECT_TRUE(reader.IsOk());
    EXPECT_STREQ(RiffParseStrA(reader), "z");
    EXPECT_STREQ(RiffParseStrA(reader), "");
    EXPECT_EQ(RiffParseStrA(reader), nullptr);
}
