/*
 * Checks when a character summary reports a change and which fields count for it, and that the
 * encoded form reads back as the same summary but fails when cut short.
 */
#include "Pregame/Character/UiChSummary.h"

#include <gtest/gtest.h>

TEST(UiChSummary, TellsWhetherTheCharacterHasChanged) {
    CharSummary now;
    now.appearance = 7;
    now.level = 5;
    now.isPvp = 1;
    now.mapId = 3;
    now.itemCount = 1;
    now.items[0] = {10, 2, 0};
    CUiChSummary summary;
    EXPECT_TRUE(summary.Set(now, true));
    EXPECT_EQ(summary.Get().chapter, 0u);  // a PvP character belongs to none
    now.displayFlag = 1;
    EXPECT_FALSE(summary.Set(now, true));
    now.mapId = 4;
    // Asked with false, the new map neither counts nor is kept: the next call gets the same data
    // and still finds a change.
    EXPECT_FALSE(summary.Set(now, false));
    EXPECT_TRUE(summary.Set(now, true));
    now.items[0].color = 3;
    EXPECT_TRUE(summary.Set(now, false));

    TArray<u8> bytes;
    summary.Encode(&bytes);
    CUiChSummary read;
    EXPECT_TRUE(read.Decode(bytes.Span()));
    EXPECT_FALSE(read.Set(summary.Get(), true));
    EXPECT_FALSE(read.Decode(bytes.Span().first(bytes.Count() - 1)));
    EXPECT_EQ(read.Get().mapId, 0u);
    u32 compositeId, color;
    EXPECT_TRUE(read.GetItem(0, &compositeId, &color, nullptr));
    EXPECT_EQ(color, 3u);
    EXPECT_FALSE(read.GetItem(1, &compositeId, &color, nullptr));
    EXPECT_EQ(color, 0u);
}
