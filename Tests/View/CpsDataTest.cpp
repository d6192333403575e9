/*
 * Builds a small composite data file byte by byte, has CpsDataParse read it, and checks what the
 * lookups then answer. The parsed tables are shared state that the lookups read without being
 * handed it, so a parse comes before the questions. The second test cuts the same bytes short to
 * see where a parse must fail.
 */
#include "View/CpsData.h"

#include <gtest/gtest.h>

#include "Base/ByteReader.h"
#include "Text/ConstChar.h"
#include "View/CpsApi.h"

namespace {

// One race whose lists are empty, but for the faces of two professions.
TArray<u8> MakeData() {
    TArray<u8> data;
    CByteWriter writer(data);
    writer.Write(u8{2});
    for (u32 race = 0; race < 2; ++race)
        for (u32 profession = 0; profession < CHAR_PROFESSIONS; ++profession)
            for (u32 type = 0; type < CPS_TYPES; ++type) {
                // Race 0 has faces for professions 0 and 1, race 1 for profession 7, so a lookup
                // for 7 has to go on to the second race.
                const bool hasFaces = type == CPS_TYPE_FACE && (race ? profession == 7 : profession < 2);
                writer.Write(static_cast<u16>(hasFaces ? 2 : 0));
                if (hasFaces) writer.Write(u16{2});
                if (hasFaces) writer.Write(static_cast<u16>(race ? 2 : 1));
            }
    writer.Write(u32{0});
    // Bits 0 and 10 of 0x401 announce two files, so 501 lands in file[0] and 510 in file[10]. The
    // 1 at bit 18 is the profession that CpsMatchComposite accepts.
    writer.Write(CPS_TYPE_FACE << 22 | 1u << 18 | 0x401u);
    writer.Write(u32{501});
    writer.Write(u32{510});
    writer.Write(CPS_TYPE_ITEM << 22 | 0x20000u);
    return data;
}

}  // namespace

TEST(CpsData, ListsAndRecords) {
    TArray<u8> data = MakeData();
    ASSERT_TRUE(CpsDataParse(data.Span()));
    EXPECT_EQ(CpsGetTypeList(CPS_TYPE_FACE, 0, 1).size(), 2u);
    EXPECT_EQ(CpsGetTypeList(CPS_TYPE_FACE, 0, 1)[1], 1);
    EXPECT_EQ(CpsGetTypeList(CPS_TYPE_FACE, 0, 7).size(), 2u);  // at home in race 1
    EXPECT_EQ(CpsGetTypeList(CPS_TYPE_FACE, 0, 9).size(), 0u);
    EXPECT_EQ(CpsGetTypeList(CPS_TYPE_FACE, 2, 1).size(), 0u);  // there is no such race

    EXPECT_EQ(CpsDataGetItem(1).file[0], 501u);
    EXPECT_EQ(CpsDataGetItem(1).file[10], 510u);
    EXPECT_TRUE(CpsMatchComposite(1, 1, CPS_TYPE_FACE));
    EXPECT_FALSE(CpsMatchComposite(1, 2, CPS_TYPE_FACE));
    // Id 0 has a record yet counts as none, and 3 is one past the last.
    for (const u32 id : {0u, 3u, 0xFFFFFFFFu}) {
        EXPECT_EQ(CpsGetCompositeType(id), CPS_TYPES);
        EXPECT_FALSE(CpsIsItemComposite(id));
    }
    EXPECT_TRUE(CpsIsItemComposite(2));
    TArray<u32> files;
    CpsGetManifestAll(&files);  // without those under development
    EXPECT_EQ(std::vector<u32>(files.begin(), files.end()), (std::vector<u32>{501, 510}));
    data.Append(reinterpret_cast<const u8*>("abc"), 3);  // too few for another record
    EXPECT_TRUE(CpsDataParse(data.Span()));
    EXPECT_EQ(CpsDataGetItems().size(), 3u);
}

TEST(CpsData, DamagedFilesAreRefused) {
    const TArray<u8> data = MakeData();
    EXPECT_FALSE(CpsDataParse({}));
    // Three heads and two files make five words. Shorter cuts than this end inside the lists.
    constexpr u32 RECORDS = 5 * sizeof(u32);
    for (u32 size = 1; size < data.Count() - RECORDS; size += 7)
        EXPECT_FALSE(CpsDataParse(data.Span().first(size))) << size;
    EXPECT_FALSE(CpsDataParse(data.Span().first(data.Count() - 8)));  // a record without its last file
    const u8 noRaces[] = {0};
    EXPECT_TRUE(CpsDataParse(noRaces));
    EXPECT_EQ(CpsDataGetItems().size(), 0u);
}
