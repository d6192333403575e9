#include "Frame/Controls/CtlDropList.h"
#include "Frame/Controls/CtlScroll.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharWire.h"
#include "Game/Mission/MissionWire.h"
#include "Game/Mission/MsCliMatch.h"
#include "GameView/GmViewInternal.h"
#include "Interface/Hands.h"
#include "Interface/InGame.h"
#include "Ui/Core/UiPlacementContainer.h"
#include "Windows/Score/Score.h"

namespace {

using ScoreDeathTest = InGameDeathTest;

FrameId In(i32 child) {
    return FrameGetChild(DialogGetFrame(GetGameView(), DLG_SCORE_CHART), child);
}
enum EChart : i32 { HISTORY, TYPE, SCROLL };

// Of three kinds the first climbs, the second waves, and the last is 0.
CharMsgScoreHistory MakeScores(u32 team, u32 slices, bool isNext = false) {
    CharMsgScoreHistory history{.team = team, .isNext = isNext};
    for (u32 i = 0; i < slices; ++i) {
        const u32 wave = i / 6 % 2 ? 40 : 90;
        for (const u32 score : {std::min(i * team, 255u), wave * team, 0u})
            history.scores[history.scoreCount++] = score;
    }
    return history;
}

TEST_F(ScoreDeathTest, TheChartFollowsTheNewestScoresUntilThePlayerLooksBack) {
    Play({Do([] {
              DialogShow(GetGameView(), DLG_SCORE_CHART, true);
              for (const u32 team : {1, 2})
                  ClientReceive(MakeScores(team, 120, true));
          }),
          Do([] {
              EXPECT_EQ(CtlScrollGetRange(In(SCROLL)).max, 0u);  // all of it fits
              CtlDropListSelect(In(TYPE), 1);
              FrameNotify(In(TYPE), CTL_DROPLIST_NOTIFY_SELECT, 1);
          }),
          Shot("ScoreChart"), Do([] {
              for (const u32 team : {1, 2})
                  for (u32 i = 0; i < 2; ++i)
                      ClientReceive(MakeScores(team, 100, true));
          }),
          Do([] {
              const u32 end = CtlScrollGetRange(In(SCROLL)).max;
              EXPECT_GT(end, 100u);
              EXPECT_EQ(CtlScrollGetPos(In(SCROLL)), end);
              FrameNotify(In(SCROLL), CTL_SCROLL_NOTIFY_PAGE_BACK);
              EXPECT_EQ(CtlScrollGetPos(In(SCROLL)), end - 128);
          }),
          Shot("ScoreChartScrolled"), Do([] {
              const u32 position = CtlScrollGetPos(In(SCROLL));
              ClientReceive(MakeScores(1, 60, true));
              EXPECT_EQ(CtlScrollGetPos(In(SCROLL)), position);
              FrameNotify(In(SCROLL), CTL_SCROLL_NOTIFY_POSITION, 0);

              // The kind that was looked at last is there again.
              DialogShow(GetGameView(), DLG_SCORE_CHART, false);
              DialogShow(GetGameView(), DLG_SCORE_CHART, true);
              EXPECT_EQ(CtlDropListGetSelection(In(TYPE)), 1u);
              const ScoreTeamShow team{0, false}, unknown{9, false};
              for (const ScoreTeamShow* const show : {&team, &unknown})
                  FrameSendMsg(DialogGetFrame(GetGameView(), DLG_SCORE_CHART), SCORE_CHART_MSG_SHOW_TEAM, show);
          }),
          Shot("ScoreChartOneTeam"), Do([] {
              ClientReceive(CharMsgScoreHistory{.team = 1});
              ClientReceive(CharMsgScoreHistory{.team = 2});
          }),
          Do([] { EXPECT_EQ(CtlScrollGetRange(In(SCROLL)).max, 0u); })},
         {.dims = {1024, 768}});
}

FrameId GetBox(i32 box) {
    const FrameId status = UiPlacementContainerGetItem(FrameGetChild(GetGameView(), CONTROL_MISSION_STATUS), 0);
    return FrameGetChild(FrameGetChild(status, 0), box);
}

template <std::size_t N>
void SetText(char16_t (&field)[N], const char16_t* text) {
    StrCopy(field, TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, text}}), N);
}
MissionMsgScoreBox MakeBox(u32 boxId, const char16_t* label, const char16_t* value, u32 icon) {
    MissionMsgScoreBox box{};
    box.boxId = boxId;
    box.flags = MISSION_SCORE_LARGE;
    SetText(box.codedLabel, label);
    if (*value) SetText(box.codedValue, value);
    box.labelColor = box.valueColor = 0xFFF0F0F0;
    box.icon = icon;
    box.teamColorId = boxId;
    return box;
}

TEST_F(ScoreDeathTest, BoxesAndSummaryShowHowTheTeamsStand) {
    enum EBox : i32 { ICON = 1, TIME, VALUE };
    Play({Do([] {
              ClientReceive(MakeBox(1, u"Blue", u"12", 0));
              ClientReceive(MakeBox(2, u"Red", u"7", 12));
              MissionMsgScoreBox clock = MakeBox(0, u"Time left", u"", 18);
              clock.flags = MISSION_SCORE_TIMER | MISSION_SCORE_FRAMED;
              clock.isTimerRunning = 1;
              clock.timerMs = 0;
              clock.limitMs = 125000;
              ClientReceive(clock);
              CharMsgScoreSummary summary{.leftColor = 1, .rightColor = 2};
              SetText(summary.left, u"12");
              SetText(summary.right, u"7");
              ClientReceive(summary);
          }),
          Do([] {
              ASSERT_TRUE(GetBox(1) && GetBox(2) && GetBox(0));
              EXPECT_TRUE(FrameGetChild(GetBox(1), ICON));
              EXPECT_FALSE(FrameGetChild(GetBox(2), ICON));  // that one has no picture
              TArray<char16_t> time;
              CtlTextGetText(FrameGetChild(GetBox(0), TIME), &time);
              EXPECT_EQ(std::u16string(time.begin(), time.end()).substr(0, 3), u"02:");
              DialogShow(GetGameView(), DLG_MAP_WINDOW, true);  // as for whoever watches
              ClientReceive(MakeBox(1, u"Blue", u"13", 0));
              CharMsgScoreSummary summary{.leftColor = 1, .rightColor = 2};
              SetText(summary.left, u"13");
              SetText(summary.right, u"7");
              ClientReceive(summary);
          }),
          Do([] {}, 30), Do([] {
              const FrameId mapId = DialogGetFrame(GetGameView(), DLG_MAP_WINDOW);
              Size2f map, box;
              FrameGetGeometry(mapId, nullptr, &map);
              FrameGetGeometry(GetBox(1), nullptr, &box);
              const Coord2f apart = GetMiddle(mapId) - GetMiddle(GetBox(1));
              EXPECT_GE(2 * std::abs(apart.y), map.height + box.height);
              DialogShow(GetGameView(), DLG_MAP_WINDOW, false);
          }),
          Shot("Scores", CONTROL_SCORE_SUMMARY), Do([] {
              ClientReceive(MissionMsgScoreBoxGone{.boxId = 1});
              EXPECT_FALSE(GetBox(1));
              CharMsgScoreSummary summary{};
              SetText(summary.left, u"The battle begins soon");
              ClientReceive(summary);
              const FrameId summaryId = FrameGetChild(GetGameView(), CONTROL_SCORE_SUMMARY);
              EXPECT_TRUE(FrameGetChild(summaryId, 4));
              EXPECT_FALSE(FrameGetChild(summaryId, 0));
          }),
          Shot("ScoreLine", CONTROL_SCORE_SUMMARY)},
         {.dims = {1024, 768}});
}

}  // namespace
