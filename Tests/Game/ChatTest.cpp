#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "Base/CodedText.h"
#include "Base/File.h"
#include "Base/Io.h"
#include "Base/Str.h"
#include "Event/ProgramRun.h"
#include "Game/Chat/ChatEdit.h"
#include "Game/Chat/ChatFilter.h"
#include "Game/Chat/ChatLog.h"
#include "Game/Chat/ChatWire.h"
#include "Game/Chat/CommCli.h"
#include "Game/GameRun.h"
#include "Game/Guild/GuildWire.h"
#include "Game/Mission/MsCli.h"
#include "Game/Preferences.h"
#include "Platform/PlatBase.h"
#include "Setup/InInstall.h"
#include "Text/ConstFile.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"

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

TEST(Chat, WhatPlayersTypeIsNeverACodedText) {
    CGameRun run;
    std::u16string text;
    run.m_onUiMsg = [&](u32 msgId, const void* msg, void*) {
        if (msgId == UI_MSG_CHAT_PLAYER) text = static_cast<const UiMsgChatPlayer*>(msg)->text;
    };
    ChatMsgPlayer line = {.commType = COMM_ALL, .text = {}, .playerNumber = 3};
    const char16_t* const typed = TextEncodeId(TEXT_OK);
    StrCopy(line.text, typed, arrsize(line.text));
    run.Receive(line);
    CodedString string;
    std::u16string_view rest = text;
    ASSERT_TRUE(TextReadCoded(&rest, &string));
    EXPECT_EQ(string.stringId, TEXT_LITERAL);
    EXPECT_EQ(string.texts[0], typed);
    run.TakeUiMsgs();

    run.Receive(ChatMsgText{.commType = COMM_SYSTEM, .codedText = u"not coded"});
    run.Receive(ChatMsgText{.commType = COMM_TYPES, .codedText = {}});
    EXPECT_EQ(run.TakeUiMsgs(), MsgIds());
}

TEST(Chat, NamesForCompletionBeginWithTheLastWhisper) {
    CGameRun run;
    StartPreferences();
    ChatLogReset();
    MissionCliSetPlayerName(u"Anna");
    for (const char16_t* const text : {u"\"Bert,hello", u"\"Nobody,hello"}) {
        CommCliSendChat(text, 0);
        EXPECT_EQ(run.TakeSent<ChatCmdSend>().text, std::u16string(text));
    }
    run.Receive(ChatMsgName{.commType = COMM_WHISPER, .text = u"hello", .sender = u"Anna", .second = u"Bert"});
    run.Receive(ChatMsgName{.commType = COMM_WHISPER, .text = u"hi", .sender = u"Cora", .second = {}});
    EXPECT_EQ(run.TakeUiMsgs(),
              (MsgIds{UI_MSG_CHAT_NAMES_CHANGED, UI_MSG_CHAT_NAME, UI_MSG_CHAT_NAMES_CHANGED, UI_MSG_CHAT_NAME}));
    EXPECT_EQ(CtEditGetLastWhisperName(), std::u16string(u"Cora"));
    GuildMsgMember member = {};
    member.memberId = 1;
    member.rank = 3;
    StrCopy(member.characterName, u"bert", arrsize(member.characterName));
    run.Receive(member);
    member.memberId = 2;
    StrCopy(member.characterName, u"Dora", arrsize(member.characterName));
    run.Receive(member);
    member.memberId = 3;
    StrCopy(member.characterName, u"Anna", arrsize(member.characterName));
    run.Receive(member);
    ChatEditRefresh();
    TArray<char16_t> names;
    CtEditGetRecentNames(&names);
    EXPECT_EQ(std::u16string(names.begin(), names.end()), std::u16string(u"Cora\0Bert\0Dora\0", 15));
    ChatLogReset();
}

static void FilterWithListFrom(const std::string& folder) {
    FileSetDefaultArchive(
        FileOpenArchive(PlatPathFromNative(folder + "/Qz.dat").c_str(), FILE_OPEN_READ | FILE_OPEN_WRITE));
    const std::u16string_view list = u"\uFEFF[ChatFilter]\nmud = Censor\nOwl = Censor, Word\nTroll = Suppress\n";
    const HFile file = FileOpenId(FILE_MESSAGE_OF_THE_DAY, FILE_OPEN_WRITE);
    FileWrite(file, {reinterpret_cast<const u8*>(list.data()), list.size() * sizeof list[0]});
    HandleClose(file);

    const auto filter = [](std::u16string text, u32 level = 1) {
        CtFilterApply(text.data(), level);
        return std::u16string(text.c_str());
    };
    EXPECT_EQ(filter(u"MUD in the muddy owl's bowl"), u"*** in the ***dy ***'s bowl");
    EXPECT_EQ(filter(u"a bowl, an OWL"), u"a bowl, an ***");
    EXPECT_EQ(filter(u"trolls!"), u"");
    EXPECT_EQ(filter(u"trolls!", 0), u"trolls!");
}

TEST(ChatDeathTest, TheMessageOfTheDayNamesWordsToFilter) {
    std::string folder = testing::TempDir() + "ChatXXXXXX";
    ASSERT_TRUE(mkdtemp(folder.data()));
    EXPECT_RUN(FilterWithListFrom(folder));
    std::filesystem::remove_all(folder);
}

static void DumpInto(const std::string& folder) {
    for (const char* variable : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_DOCUMENTS_DIR"})
        unsetenv(variable);
    setenv("HOME", folder.c_str(), 1);
    const char* texts[IN_STRS];
    std::ranges::fill(texts, "Ostrevale");
    InInstallInit(texts);
    StartPreferences();
    for (const u32 commType : {COMM_ALL, COMM_SYSTEM})
        ChatLogAddLine(TextEncodeId(TEXT_OK), commType);
    CtChatDump();
    IoShutdown();  // writes what waits
    std::vector<std::filesystem::path> files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
        if (entry.is_regular_file() && entry.path().extension() == ".txt") files.push_back(entry.path());
    }
    ASSERT_EQ(files.size(), 1u);
    std::ifstream file(files[0], std::ios::binary);
    const std::string text{std::istreambuf_iterator<char>(file), {}};
    EXPECT_EQ(std::ranges::count(text, '\n'), 2);
}

TEST(ChatDeathTest, IsWrittenToAFile) {
    std::string folder = testing::TempDir() + "ChatXXXXXX";
    ASSERT_TRUE(mkdtemp(folder.data()));
    EXPECT_RUN(DumpInto(folder));
    std::filesystem::remove_all(folder);
}
