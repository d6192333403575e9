#include <cmath>

#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharWire.h"
#include "Interface/Talking.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Quests.h"
#include "Text/ConstMission.h"
#include "Ui/Controls/UiCtlGroupHeader.h"
#include "Windows/Hud/GmQuestComplete.h"
#include "Windows/Quest/QuestInternal.h"
#include "Windows/Quest/QuestLog.h"
#include "Windows/Quest/QuestTaskTracker.h"

namespace {

TEST(Quest, TasksAreSplitAtTheirTokens) {
    const std::pair<const char16_t*, std::vector<QuestTask>> cases[] = {
        {u"", {}},
        {u"{s}First{sc}Second{s}Third", {{u"First", false}, {u"Second", true}, {u"Third", false}}},
        {u"Plain", {{u"Plain", false}}},
        {u"Before{sc}Done{s}", {{u"Before", false}, {u"Done", true}}},
        {u"{sc}A{x}B{", {{u"A", true}, {u"{x}B", false}, {u"{", false}}},
    };
    for (const auto& [text, steps] : cases)
        EXPECT_EQ(QuestSplitSteps(text), steps);
}

using QuestDeathTest = InGameDeathTest;
using Texts = std::vector<std::string>;

FrameId GetLog(i32 childCode) {
    return FrameGetChild(DialogGetFrame(GetGameView(), DLG_QUEST), childCode);
}

FrameId GetTracker() {
    return FrameGetChild(FrameGetChild(GetGameView(), CONTROL_TASK_TRACKER), QUEST_TRACKER_CONTENT);
}

void FindAll(FrameId frameId, FrameMsgProc proc, std::vector<FrameId>* found) {  // those that are shown, in order
    if (!FrameIsShown(frameId)) return;
    if (FrameHasClass(frameId, proc)) found->push_back(frameId);
    for (FrameId id = 0; (id = FrameGetRelative(frameId, id ? FRAME_REL_CHILD_NEXT : FRAME_REL_CHILD_FIRST, id));)
        FindAll(id, proc, found);
}

FrameId FindNth(FrameId frameId, FrameMsgProc proc, u32 index) {
    std::vector<FrameId> found;
    FindAll(frameId, proc, &found);
    return found.at(index);
}

Texts ReadLines(FrameId frameId) {  // of all marked-up texts in it, without the markup
    std::vector<FrameId> found;
    FindAll(frameId, CtlTextMlProc, &found);
    Texts lines;
    for (const FrameId id : found) {
        TArray<char16_t> text;
        CtlTextMlGetText(id, &text);
        bool isInTag = false, isNewLine = true;
        for (const char16_t unit : text) {
            if (unit == '<' || unit == '>') {
                isInTag = unit == '<';
                isNewLine = true;
            } else if (!isInTag && unit && unit < 0x80) {
                if (std::exchange(isNewLine, false)) lines.emplace_back();
                lines.back() += static_cast<char>(unit);
            }
        }
    }
    return lines;
}

template <std::size_t N>
void SetText(char16_t (&field)[N], const char16_t* text) {
    StrCopy(field, TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, text}}), N);
}

void AddQuest(u32 quest, const char16_t* name, const char16_t* category, u32 flags, const char16_t* tasks = u"Go") {
    CharMsgQuest entry{.quest = quest, .flags = flags, .marker = {INFINITY, INFINITY}};
    SetText(entry.name, name);
    SetText(entry.category, category);
    ClientReceive(entry);
    CharMsgQuestDetails details{.quest = quest, .mapId = MISSIONS};
    SetText(details.tasks, tasks);
    SetText(details.description, u"About it");
    ClientReceive(details);
}

void SetObjective(u32 objective, const char16_t* text, u32 flags = 0) {
    CharMsgObjective message{.objective = objective, .flags = flags | OBJECTIVE_BULLET};
    SetText(message.text, text);
    ClientReceive(message);
}

GameStep ToggleLog() {
    return Do([] { PressKey('L'); });
}

GameStep UntilLines(const char* what, FrameId (*getFrame)(), Texts lines) {
    return Until(what, [=] { return ReadLines(getFrame()) == lines; });
}
FrameId GetList() {
    return GetLog(QUEST_LOG_LIST);
}
FrameId GetDetail() {
    return GetLog(QUEST_LOG_DETAIL);
}

TEST_F(QuestDeathTest, AQuestIsFollowedAndAbandoned) {
    Play({Do([] {
              for (const u32 number : {1, 3})
                  QuestAccept(GetRealmPlayer(), *GetRealm().world.FindQuest(number));
          }),
          UntilLines("the last one", GetTracker, {"The Hounds of the Ruin", "Defeat the hounds at the ruin: 0 of 2."}),
          ToggleLog(), UntilLines("both", GetList, {"The Hounds of the Ruin", "The Late Post"}), Do([] {
              EXPECT_FALSE(TakeSent<CharAskQuestActive>());  // it is active already
              ClickOn(FindNth(GetList(), CtlTextMlProc, 1));
          }),
          UntilLines("the other one", GetTracker, {"The Late Post", "Take the letter to Clerk Fenn."}),
          Until("the realm knows", [] { return GetRealmPlayer().sheet.activeQuest == 1; }),
          Do([] { EXPECT_EQ(ReadLines(GetDetail()).at(0), "Take the letter to Clerk Fenn."); }), Shot("QuestLog"),
          Do([] { ClickOn(GetLog(QUEST_LOG_ABANDON)); }), Do([] {}),
          Do([] { CtlBtnClick(FrameGetChild(GetLog(QUEST_LOG_CONFIRM), DLG_MSG_CHILD_BTN_5)); }),
          UntilLines("it is gone", GetList, {"The Hounds of the Ruin"}),
          UntilLines("the other one is followed", GetTracker,
                     {"The Hounds of the Ruin", "Defeat the hounds at the ruin: 0 of 2."}),
          Do([] {
              EXPECT_EQ(ReadLines(GetDetail()).at(0), "Defeat the hounds at the ruin: 0 of 2.");
              ClickOn(GetLog(QUEST_LOG_ABANDON));
          }),
          Do([] {
              ASSERT_TRUE(GetLog(QUEST_LOG_CONFIRM));
              ClientReceive(CharMsgQuestGone{.quest = 3});
              EXPECT_FALSE(GetLog(QUEST_LOG_CONFIRM));
          }),
          Do([] {
              EXPECT_EQ(ReadLines(GetTracker()), Texts{});
              EXPECT_FALSE(FrameIsShown(GetLog(QUEST_LOG_ABANDON)));
          })});
}

TEST_F(QuestDeathTest, OnlyAClickChoosesTheQuestThatIsFollowed) {
    static const auto getShown = [] { return UiGet<QuestTag>(GetDetail(), QUEST_PAGE_MSG_GET_TAG).challengeCode; };
    Play({Do([] { QuestAccept(GetRealmPlayer(), *GetRealm().world.FindQuest(2)); }),
          Until("the tusk that she has counts", [] { return GetRealmPlayer().sheet.quests[2].progress == 1; }),
          Do([] { QuestAccept(GetRealmPlayer(), *GetRealm().world.FindQuest(3)); }),
          Until("the last one is active",
                [] {
                    u32 active;
                    return CharCliQuestGetActive(&active, nullptr, nullptr) && active == 3;
                }),
          ToggleLog(), Until("the active one is read", [] { return getShown() == 3; }), Do([] {
              ItemsGive(GetRealmPlayer(), MakeItem({GetRealm().world.FindItem(u"Tusk"), 1}, 0));
          }),
          Until("the other one has got on, and is read", [] { return getShown() == 2; }), Do([] {}, 15), Do([] {
              EXPECT_FALSE(TakeSent<CharAskQuestActive>());
              EXPECT_EQ(GetRealmPlayer().sheet.activeQuest, 3u);
              ClickOn(FindNth(GetList(), CtlTextMlProc, 0));  // it is selected already, but not by her
          }),
          Until("the other one is followed", [] { return GetRealmPlayer().sheet.activeQuest == 2; })});
}

TEST_F(QuestDeathTest, AFinishedQuestIsCelebratedAndTheNextOneFollowed) {
    static const auto getWords = [](i32 childCode) {
        return FrameGetChild(FrameGetChild(GetGameView(), CONTROL_QUEST_COMPLETE), childCode);
    };
    Play({Do([] {
              for (const u32 number : {3, 1})
                  QuestAccept(GetRealmPlayer(), *GetRealm().world.FindQuest(number));
              GetRealmPlayer().sheet.quests[1].progress = 1;
          }),
          TalkTo(u"Guide"), Until("he asks for news", [] { return !GetAnswers().empty(); }), Settle(),
          Do([] { ClickOn(GetAnswers()[0]); }),
          Until("the reward is named", [] { return getWords(QUEST_COMPLETE_REWARDS) != 0; }), Do([] {
              EXPECT_EQ(ReadLines(getWords(QUEST_COMPLETE_NOTES)), Texts{"Quest finished: The Late Post"});
              EXPECT_EQ(ReadLines(getWords(QUEST_COMPLETE_REWARDS)), Texts{"You gain 500 experience and 50 gold."});
          }),
          Do([] {}, 15), Shot("QuestFinished"),
          UntilLines("the other quest", GetTracker,
                     {"The Hounds of the Ruin", "Defeat the hounds at the ruin: 0 of 2."})},
         {.dims = {1024, 768}});
}

TEST_F(QuestDeathTest, TheLogSortsAndRemembersItsGroups) {
    const auto expectButton = [](bool isShown, bool isEnabled) {
        EXPECT_EQ(FrameIsShown(GetLog(QUEST_LOG_ABANDON)), isShown);
        EXPECT_EQ(FrameIsEnabled(GetLog(QUEST_LOG_ABANDON)), isEnabled);
        EXPECT_EQ(FrameHasTip(GetLog(QUEST_LOG_ABANDON)), isShown && !isEnabled);
    };
    Play({Do([] {
              AddQuest(10, u"Bees", u"West", 0);
              AddQuest(11, u"Wasps", u"West", QUEST_GUIDE);
              AddQuest(12, u"Ants", u"West", 0);
              AddQuest(13, u"Moles", u"East", 0);
          }),
          ToggleLog(), UntilLines("the order", GetList, {"Moles", "Wasps", "Ants", "Bees"}), Do([=] {
              expectButton(false, false);
              AddQuest(14, u"Crown", u"West", QUEST_GROUP_2 | QUEST_KEPT, u"{sc}One{s}Two");
              expectButton(true, false);
              EXPECT_EQ(ReadLines(GetDetail()), (Texts{"One", "Two", "About it"}));
          }),
          Do([=] {
              AddQuest(13, u"Voles", u"East", QUEST_AREA);  // it moves, and leaves its group empty
              expectButton(false, false);
              SetObjective(1, u"Hold on");
              EXPECT_EQ(ReadLines(GetDetail()), (Texts{"Go", "About it"}));
          }),
          UntilLines("the new order", GetList, {"Mission Objectives", "Voles", "Crown", "Wasps", "Ants", "Bees"}),
          Do([] {}), Do([] { ClickOn(FindNth(GetList(), UiCtlGroupHeaderProc, 2)); }), ToggleLog(), ToggleLog(),
          UntilLines("it stays shut", GetList, {"Mission Objectives", "Voles", "Crown"}),
          Do([] {  // the active quest has no marker, so the mission is shown
              SetObjective(2, u"Get out");
              SetObjective(1, u"Hold fast", OBJECTIVE_COMPLETED);
              EXPECT_EQ(ReadLines(GetDetail()), (Texts{"Hold fast", "Get out"}));
              EXPECT_FALSE(CharCliQuestGetActive(nullptr, nullptr, nullptr));
          })});
}

TEST_F(QuestDeathTest, TheTrackerShowsThreeOpenGoalsAndObjectivesFirst) {
    Play({Do([] {
              AddQuest(10, u"Bees", u"West", 0, u"{s}A{sc}B{s}C{s}D{s}E");
              ClientReceive(CharMsgQuestActive{.quest = 10});
          }),
          UntilLines("the quest", GetTracker, {"Bees", "A", "C", "D"}), Do([] {
              SetObjective(1, u"Hold on");
              SetObjective(2, u"Get out");
          }),
          UntilLines("the mission", GetTracker, {"Tarn Landing", "Hold on", "Get out"}), Do([] {
              SetObjective(1, u"Hold on", OBJECTIVE_COMPLETED);
              SetObjective(2, u"Get out", OBJECTIVE_COMPLETED);
          }),
          UntilLines("nothing", GetTracker, {}), Do([] {
              EXPECT_FALSE(FrameIsShown(FrameGetChild(GetTracker(), QUEST_TRACKER_ICON)));
              PrefSetWindowVisible(35, false);
              EXPECT_FALSE(FrameIsShown(GetTracker()));
          })});
}

}  // namespace
