/*
 * Checks small tables and helpers: a cache of ids, a table of tokens, a chain of conversions, the
 * allocator for small blocks and the flags of ideographs. The cache is compared with a std::set
 * that is given the same random ids, the rest with expected results written out by hand.
 */
#include <gtest/gtest.h>

#include <random>
#include <set>
#include <string>

#include "Base/ConvertChain.h"
#include "Base/IdCache.h"
#include "Base/Space.h"
#include "Base/Str.h"
#include "Base/TokenTable.h"

TEST(IdCache, AgreesWithASet) {
    CIdCache cache;
    EXPECT_FALSE(cache.Contains(1));
    std::set<u32> set;
    // The fixed seed gives the same ids in each run, so a failure can be repeated.
    std::mt19937 random(1);
    for (u32 i = 0; i < 3000; ++i) {
        // Ids up to 5000, and multiples of 4096, whose low twelve bits are all 0 and would collide
        // in a table that looked at those alone.
        const u32 ids[] = {static_cast<u32>(random() % 5000 + 1), static_cast<u32>(random() % 5000 + 1) * 4096};
        // Adds none, one or both of them, so empty spans occur too. Ids that come up again must
        // not be counted twice.
        cache.Add(std::span(ids, i % 3));
        set.insert(ids, ids + i % 3);
    }
    EXPECT_EQ(cache.Count(), set.size());
    for (u32 id = 1; id < 5001; ++id) {
        EXPECT_EQ(cache.Contains(id), set.contains(id));
        EXPECT_EQ(cache.Contains(id * 4096), set.contains(id * 4096));
    }
    cache.Clear();
    EXPECT_TRUE(cache.IsEmpty());
    EXPECT_FALSE(cache.Contains(*set.begin()));
}

TEST(TokenTable, FindsTokensAndTheirValues) {
    constexpr CTokenTable::Token TOKENS[] = {{u"ab", 1}, {u"abc", 2}, {u"xyz", -7}};
    const CTokenTable table(TOKENS);
    i32 value;
    const char16_t* text = u"abcd";
    EXPECT_TRUE(table.ParseToken(&text, &value));
    EXPECT_EQ(value, 1);  // the first that fits
    EXPECT_EQ(text, std::u16string(u"cd"));
    // No token begins with c, so the text stays where it is and the value becomes -1.
    EXPECT_FALSE(table.ParseToken(&text, &value));
    EXPECT_EQ(value, -1);
    EXPECT_EQ(text, std::u16string(u"cd"));
    // Find wants the whole text to match, but ignores case.
    EXPECT_TRUE(table.Find(u"ABC", &value));
    EXPECT_EQ(value, 2);
    for (const char16_t* missing : {u"abcd", u"a", u""})
        EXPECT_FALSE(table.Find(missing, &value));
    EXPECT_EQ(table.GetText(-7), std::u16string(u"xyz"));
    EXPECT_EQ(table.GetText(3), nullptr);
}

TEST(ConvertChain, StopsWhereAStepFails) {
    // Adds one byte each time, the length of its input: 42 becomes 42 1, and then 42 1 1 2 would
    // be wrong, as only the last output is kept: 42 1 2.
    constexpr ConvertProc GROW = [](std::span<const u8> data, void*, TArray<u8>* out) {
        out->Append(data);
        out->Add(static_cast<u8>(data.size()));
        return true;
    };
    // Writes before it fails, so that a 99 left in the result would be noticed.
    constexpr ConvertProc FAIL = [](std::span<const u8>, void*, TArray<u8>* out) {
        out->Add(99);
        return false;
    };
    const ConvertProc steps[] = {GROW, GROW, FAIL, GROW, nullptr, GROW};
    // stops is the step that failed or is null, or else end. From 1, the first step makes two
    // bytes and step 2 fails, so the answer is 2 and the two bytes remain. From 3, the null at 4
    // stops the chain. With no steps at all the input is copied.
    struct {
        u32 first, end, stops, bytes;
    } const rows[] = {{0, 2, 2, 3}, {1, 6, 2, 2}, {2, 6, 2, 1}, {3, 6, 4, 2}, {5, 6, 6, 2}, {6, 6, 6, 1}};
    for (const auto& row : rows) {
        const u8 data[] = {42};
        TArray<u8> out;
        EXPECT_EQ(ConvertChain(data, row.first, row.end, steps, nullptr, &out), row.stops);
        EXPECT_EQ(out.Count(), row.bytes);
        EXPECT_EQ(out[0], 42);
    }
}

TEST(Space, UsesSmallBlocksAgain) {
    void* block = SpaceAlloc(1000, false);
    SpaceFree(block);
    // The freed block of 1000 has room for 500 and has to be handed out again.
    EXPECT_EQ(SpaceAlloc(500, true), block);
    void* second = SpaceAlloc(500, false);
    EXPECT_NE(second, block);
    SpaceFree(second);
    SpaceFree(block);
    void* large = SpaceAlloc(30000, true);  // the largest free block grows
    // The last byte lies in the part that was added, and that has to be zeroed as well.
    EXPECT_EQ(static_cast<u8*>(large)[29999], 0);
    SpaceFree(large);
    SpaceFree(SpaceAlloc(100000, false));
    // An address that SpaceAlloc never gave out has to end the process. EXPECT_DEATH tries this in
    // a child process, so the test itself goes on.
    EXPECT_DEATH(SpaceFree(&block), "space");
}

TEST(Str, KnowsWhoWritesAnIdeograph) {
    EXPECT_EQ(CharGetCjkFlags(u'中'),
              CJK_FLAG_JAPANESE | CJK_FLAG_KOREAN | CJK_FLAG_TRADITIONAL | CJK_FLAG_SIMPLIFIED | CJK_FLAG_NAME);
    EXPECT_EQ(CharGetCjkFlags(u'东'), CJK_FLAG_SIMPLIFIED | CJK_FLAG_NAME);
    EXPECT_EQ(CharGetCjkFlags(u'込'), CJK_FLAG_JAPANESE | CJK_FLAG_NAME);
    EXPECT_EQ(CharGetCjkFlags(u'a'), 0);
}
