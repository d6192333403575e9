#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/UiMsg.h"
#include "GameView/GmView.h"
#include "Interface/Hands.h"
#include "Interface/InGame.h"
#include "Text/TextId.h"
#include "Windows/Hud/GmAnim.h"
#include "Windows/Hud/GmCharAction.h"
#include "Windows/Hud/GmPerf.h"
#include "Windows/Hud/GmQuestComplete.h"

// The small frames that the game view makes.

namespace {

using ViewFramesDeathTest = InGameDeathTest;

FrameId Child(i32 code) {
    return FrameGetChild(GetGameView(), code);
}
std::u16string GetText(i32 code, i32 textCode) {
    TArray<char16_t> text;
    CtlTextMlGetText(FrameGetChild(Child(code), textCode), &text);
    return text.Count() ? text.begin() : u"";
}

void Complete(u32 msgId, const char16_t* notes, std::vector<CharReward> rewards, u32 result = 0) {
    const UiMsgComplete complete{notes, static_cast<u32>(rewards.size()), rewards.data(), result, 0};
    FrameBroadcastMsg(msgId, &complete);
}

std::vector<u32> s_chosen;
u32 ListProc(const FrameHdr* hdr, const void* msg, void* out) {
    const auto* const notify = static_cast<const FrameMsgNotify*>(msg);
    if (hdr->msgId == FRAME_MSG_NOTIFY && notify->notifyId == CHAR_ACTION_NOTIFY_CHOSEN)
        s_chosen.push_back(notify->param.Value());
    return FrameDefProc(hdr, msg, out);
}

}  // namespace

TEST_F(ViewFramesDeathTest, ACompletionShowsItsRewardsAndTheNextOneTakesItsPlace) {
    Play({Do(
              [] {
                  Complete(UI_MSG_QUEST_COMPLETE, TextEncodeId(1235), {{CHAR_REWARD_SIMPLE, {250, 40, 0}}});
                  EXPECT_EQ(GetText(CONTROL_QUEST_COMPLETE, QUEST_COMPLETE_REWARDS),
                            u"You gain 250 experience and 40 gold.");
              },
              10),
          Do([] {
              const auto getHeight = [](FrameId id) { return FrameMapPoint(id, {}, FRAME_ROOT).y; };
              const FrameId notesId = FrameGetChild(Child(CONTROL_QUEST_COMPLETE), QUEST_COMPLETE_NOTES);
              const f32 top = 2 * GetMiddle(notesId).y - getHeight(notesId);
              for (const i32 speech : {CONTROL_NPC_DIALOGUE1, CONTROL_NPC_DIALOGUE2})
                  EXPECT_GT(getHeight(Child(speech)), top);
              Complete(UI_MSG_QUEST_COMPLETE_OBJECTIVES, nullptr, {{0, {1, 2, 3}}, {77, {4, 5, 6}}});
              EXPECT_FALSE(FrameGetChild(Child(CONTROL_QUEST_COMPLETE), QUEST_COMPLETE_NOTES));
              EXPECT_EQ(std::ranges::count(GetText(CONTROL_QUEST_COMPLETE, QUEST_COMPLETE_REWARDS), ','), 4);
              Complete(UI_MSG_QUEST_COMPLETE_MISSION_MEDAL, nullptr, {}, 9);  // there is no such medal
          }),
          Until("it goes", [] { return !Child(CONTROL_QUEST_COMPLETE); })},
         {.dims = {1024, 768}});
}

TEST_F(ViewFramesDeathTest, ATrialCountsDownAndAFlashFades) {
    Play({Do([] {
              const UiMsgPromotion trial{0, 2, false, 0};
              FrameBroadcastMsg(UI_MSG_PROMOTION_REPEAT, &trial);
              EXPECT_TRUE(GetText(CONTROL_ANNOUNCE_POPUP, 0).starts_with(u"Your trial ends in 2 s."));
              constexpr UiMsgScreenFlash FLASH{0xFFFF0000, 1};
              FrameBroadcastMsg(UI_MSG_SCREEN_FLASH, &FLASH);
              EXPECT_TRUE(Child(CONTROL_OVERLAY));
          }),
          Until("its end", [] { return GetText(CONTROL_ANNOUNCE_POPUP, 0).starts_with(u"Your trial ends in 0"); }),
          Shot("Trial"), Do([] { EXPECT_FALSE(Child(CONTROL_OVERLAY)); })});
}

TEST_F(ViewFramesDeathTest, TheMonitorAndTheBundleButtonShowWhileTheyHaveSomething) {
    Play({Do(
              [] {
                  for (const u32 agentId : {5001u, 5002u, 5001u}) {
                      const UiMsgAnimMonitor row{agentId, TextEncodeId(TEXT_YES), TextEncodeId(TEXT_NO),
                                                 TextEncodeId(TEXT_OK)};
                      FrameBroadcastMsg(UI_MSG_ANIM_MONITOR, &row);
                  }
                  const UiMsgAgentValue own{CharCliAgentGetControlled(), 0}, other{5001, 0};
                  const FrameId drop = FrameGetChild(Child(CONTROL_BUNDLE), 0);
                  FrameBroadcastMsg(UI_MSG_BUNDLE_HELD, &other);
                  EXPECT_FALSE(FrameIsEnabled(drop));
                  FrameBroadcastMsg(UI_MSG_BUNDLE_HELD, &own);
                  FrameBroadcastMsg(UI_MSG_BUNDLE_DROPPED, &other.agentId);
                  EXPECT_TRUE(FrameIsEnabled(drop));
                  FrameCreate(GetGameView(), 0, CONTROL_PERF, GmPerfProc, {}, u"Perf");
                  FrameSetForm(GetGameView(), u"GmView");
              },
              10),
          Shot("Monitor"), Do([] {
              for (const u32 agentId : {5001u, 5003u, 5002u}) {
                  EXPECT_TRUE(FrameIsShown(Child(CONTROL_ANIM_MONITOR)));
                  FrameBroadcastMsg(UI_MSG_ANIM_MONITOR_REMOVE, agentId);
              }
              EXPECT_FALSE(FrameIsShown(Child(CONTROL_ANIM_MONITOR)));
          })});
}

TEST_F(ViewFramesDeathTest, AnActionIsChosenByAClickOrByDraggingToIt) {
    static FrameId s_button;
    static constexpr auto item = [](u32 action) {
        return CtlFrameListGetItemFrameId(FrameGetChild(s_button, 0), action);
    };
    static constexpr auto press = [] {
        PointAt(GetMiddle(s_button));
        MouseOnDownEvent(MakeMouseEvent(GetMiddle(s_button), 0, true));
    };
    Play({Do([] {
              const FrameId list = FrameCreate(FRAME_ROOT, FRAME_STYLE_FILL | FRAME_STYLE_POPUP, 9, ListProc);
              const GmCharActionCreate none{0, u"Ida"}, two{0x21, u"Ida"};
              EXPECT_FALSE(FrameIsEnabled(FrameCreate(list, 0, 0, GmCharActionProc, &none)));
              s_button = FrameCreate(list, 0, 1, GmCharActionProc, &two);
              FrameSetRect(s_button, {400, 400}, {24, 24});
          }),
          Do([] { ClickOn(s_button); }), Shot("Action"), Do([] {
              EXPECT_FALSE(item(1));
              ClickOn(item(5));
              EXPECT_FALSE(FrameGetChild(s_button, 0));
          }),
          Do(press), Do([] {
              const Coord2f point = GetMiddle(item(0));
              PointAt(point, true);
              MouseOnUpEvent(MakeMouseEvent(point, 0, false));
              EXPECT_EQ(s_chosen, (std::vector<u32>{5, 0}));
          })});
}
