#include <gtest/gtest.h>

#include "Game/Chat/ChatEdit.h"
#include "Game/Chat/ChatFilter.h"
#include "Game/Chat/ChatLog.h"
#include "Game/Chat/CommCli.h"

namespace {

std::u16string GetPlainName(const char16_t* name) {
    char16_t plain[20];
    CtCopyPlainName(plain, name, arrsize(plain));
    return plain;
}

}  // namespace

TEST(Chat, PlainNamesHaveNoDecoration) {
    EXPECT_EQ(GetPlainName(u"Anna of the Hollow"), u"Anna of the Hollow");
    EXPECT_EQ(GetPlainName(u"  Anna \t Berg  [Tarn]"), u"Anna Berg");
    EXPECT_EQ(GetPlainName(u"Anna(3)"), u"Anna");
    EXPECT_EQ(GetPlainName(u"[Tarn]"), u"");
    EXPECT_EQ(GetPlainName(u"Anna of the endless Hollow"), u"Anna of the endless");
}

TEST(Chat, TheLogKeepsTheLast512LinesButNoErrors) {
    ChatLogReset();
    for (u32 i = 0; i < 513; ++i)
        ChatLogAddLine(i ? u"line" : u"first", COMM_ALL);
    ChatLogAddLine(u"error", COMM_ERROR);
    ChatLogAddLine(u"last", COMM_SYSTEM);
    u32 index = 0, commType = 0, count = 0;
    u64 time = 0;
    std::u16string last;
    while (const char16_t* line = CtChatLogEnum(&index, &commType, &time)) {
        EXPECT_STRNE(reinterpret_cast<const char*>(line), reinterpret_cast<const char*>(u"first"));
        last = line;
        ++count;
    }
    EXPECT_EQ(count, 512u);
    EXPECT_EQ(last, u"last");
    EXPECT_EQ(commType, COMM_TYPES);
    ChatLogReset();
    index = 0;
    EXPECT_FALSE(CtChatLogEnum(&index, &commType, &time));
}

TEST(Chat, TheHistoryGoesBackAndForth) {
    ChatLogReset();
    EXPECT_FALSE(CtEditHistoryOlder());
    CtEditHistoryAdd(u"one");
    CtEditHistoryAdd(u"two");
    EXPECT_EQ(CtEditHistoryOlder(), std::u16string(u"two"));
    EXPECT_EQ(CtEditHistoryOlder(), std::u16string(u"one"));
    EXPECT_FALSE(CtEditHistoryOlder());
    EXPECT_EQ(CtEditHistoryNewer(), std::u16string(u"two"));
    EXPECT_FALSE(CtEditHistoryNewer());
    CtEditHistoryReset();
    EXPECT_EQ(CtEditHistoryOlder(), std::u16string(u"two"));

    TArray<char16_t> text;
    bool hadFocus = true;
    CtEditGetMessageFragment(&text, &hadFocus);
    EXPECT_EQ(text.Count(), 1u);  // its terminator
    EXPECT_FALSE(hadFocus);
    CtEditSetMessageFragment(u"half a", true);
    CtEditGetMessageFragment(&text, &hadFocus);
    EXPECT_EQ(text.Data(), std::u16string(u"half a"));
    EXPECT_TRUE(hadFocus);
    ChatLogReset();
}
