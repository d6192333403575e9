#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharCliQuest.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/UiMsg.h"
#include "Interface/Talking.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"

using NpcDeathTest = InGameDeathTest;

namespace {

void Say(const char16_t* text, std::initializer_list<UiMsgNpcChoice> choices) {
    const UiMsgNpcInteract talk{1, GetRealmAgent(u"Guide").id, TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, text}})};
    FrameBroadcastMsg(UI_MSG_NPC_INTERACT, &talk);
    for (const UiMsgNpcChoice& choice : choices)
        FrameBroadcastMsg(UI_MSG_NPC_CHOICE, &choice);
}

std::vector<u32> TakeChoices() {
    std::vector<u32> choices;
    while (const auto sent = TakeSent<CharAskChoice>())
        choices.push_back(sent->choice);
    return choices;
}

}  // namespace

TEST_F(NpcDeathTest, TheGuideGivesAQuest) {
    Play({TalkTo(u"Guide"), Until("he offers two quests and the way", [] { return GetAnswers().size() == 3; }),
          Shot("NpcGreeting"), Do([] { ClickOn(GetAnswers()[0]); }),
          Until("he explains", [] { return GetAnswers().size() == 2; }), Shot("NpcQuest"),
          Do([] { ClickOn(GetAnswers()[0]); }), Until("the talk ends", [] { return !GetTalk(); }), Do([] {
              u32 index = 0;
              EXPECT_EQ(CharCliQuestEnum(&index), 1);
          })},
         {.dims = {1024, 768}});
}

// What comes after an answer may offer a journey at the same place.
TEST_F(NpcDeathTest, ADoubleClickIsOneAnswer) {
    constexpr u32 TALK = 11;
    const auto say = [](u32 choice) { Say(u"Well?", {{TALK, TextEncodeId(TEXT_OK), choice, 0}}); };
    Play({Do([&] { say(1); }), Settle(), Do([&] {
              ClickOn(GetAnswers()[0]);
              say(2);
          }),
          Settle(), Do([] {
              ClickAgainOn(GetAnswers()[0]);
              ClickOn(GetAnswers()[0]);  // the third of a triple click
              EXPECT_EQ(TakeChoices(), std::vector<u32>{1});
          }),
          Do([] {}, 60), Do([] {
              ClickOn(GetAnswers()[0]);
              EXPECT_EQ(TakeChoices(), std::vector<u32>{2});
          })});
}

TEST_F(NpcDeathTest, TakesOneAnswer) {
    constexpr u32 TALK = 11, BUTTON = 12, SKILL = 27, URL = 28, CLOSE = 128;
    using Choices = std::vector<u32>;
    Play({Do([] {
              const char16_t* const label = TextEncodeId(TEXT_OK);
              Say(u"Well?<a=7>Seven</a>", {{TALK, label, 1, 0}, {SKILL, label, 2, 1}, {999, label, CLOSE, 0}});
          }),
          Until("the link is an answer", [] { return GetAnswers().size() == 4; }), Settle(), Do([] {
              FrameBroadcastMsg(UI_MSG_URL_OPENED, "a link from elsewhere");
              ClickOn(GetAnswers()[0]);
              ClickOn(GetAnswers()[1]);
              EXPECT_EQ(TakeChoices(), Choices{7});
              ClickOn(GetAnswers()[3]);
              EXPECT_FALSE(GetTalk());
              EXPECT_EQ(TakeChoices(), Choices{});
              Say(u"Well?", {{BUTTON, TextEncodeId(TEXT_OK), 3, 0}});
          }),
          Do([] {
              EXPECT_TRUE(GetAnswers().empty());
              ClickOn(FrameGetChild(GetTalk(), GM_NPC_CHILD_BUTTON));
              ClickOn(FrameGetChild(GetTalk(), GM_NPC_CHILD_BUTTON));
              EXPECT_EQ(TakeChoices(), Choices{3});
              Say(u"Well?", {{URL, TextEncodeId(TEXT_OK), 4, 9999}});
          }),
          Do([] {
              ClickOn(GetAnswers()[0]);
              EXPECT_EQ(TakeChoices(), Choices{4}) << "an address that nobody knows";
          })});
}
