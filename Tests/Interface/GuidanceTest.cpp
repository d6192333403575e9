#include "Event/OsInput.h"
#include "Frame/FrGamepad.h"
#include "Frame/FrMouse.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/Char/CharWire.h"
#include "Game/Cinematic/CinematicCli.h"
#include "Game/Cinematic/CinematicWire.h"
#include "Game/UiMsg.h"
#include "GameView/GmHint.h"
#include "GameView/GmView.h"
#include "Interface/InGame.h"
#include "Windows/Core/GmCam.h"
#include "Windows/Core/GmCinematicEffects.h"
#include "Windows/Core/GmCoreAction.h"
#include "Windows/Core/GmInputGuide.h"

namespace {

using GuidanceDeathTest = InGameDeathTest;

FrameId GetInView(i32 code, i32 childCode) {
    return FrameGetChild(FrameGetChild(GetGameView(), code), childCode);
}
bool IsOpaque(FrameId id) {
    return id && FrameIsShown(id) && FrameGetOpacity(id) == 1;
}

enum ECinematicChild : i32 { SKIP, BAR, FADE = 3, LABEL, VOTES, SUBTITLE };
FrameId GetDress(ECinematicChild code) {
    return GetInView(CONTROL_CINEMATIC, code);
}

}  // namespace

TEST_F(GuidanceDeathTest, HintsTakeTurnsAndComeOnlyOnce) {
    const auto give = [](u32 code, u32 ms, u32 hint) {
        const UiMsgHint record{code, TextEncodeId(2243), nullptr, nullptr, {}, ms, hint};
        FrameBroadcastMsg(UI_MSG_HINT, &record);
    };
    Play({Do([=] {
              give(1, 600'000, GM_HINT_SKILL_FIRST);
              give(1, 600'000, GM_HINT_NONE);
              give(2, 1, GM_HINT_NONE);
              CharMsgHint noFile{
                  .itemCode = 3, .pictures = {~0u, 0x80000001, 0x80000001}, .ms = 1, .hint = GM_HINT_NONE};
              StrCopy(noFile.text, TextEncodeId(2243), arrsize(noFile.text));
              ClientReceive(noFile);
          }),
          Until("the first is seen", [] { return IsOpaque(GetInView(CONTROL_HINT, 1)); }), Shot("Hint", CONTROL_HINT),
          Do([] {
              EXPECT_FALSE(FrameIsShown(GetInView(CONTROL_HINT, 2)));
              FrameBroadcastMsg(UI_MSG_HINT_HIDE, 1);
              EXPECT_TRUE(FrameIsShown(GetInView(CONTROL_HINT, 2)));
          }),
          Until("all have gone", [] {
              return !GetInView(CONTROL_HINT, 1) && !GetInView(CONTROL_HINT, 2) && !GetInView(CONTROL_HINT, 3);
          })});
}

TEST_F(GuidanceDeathTest, ACinematicDressesTheScreenAndLeavesNothingBehind) {
    Play({Do([] {
              const UiMsgCinematicVotes early{1, 2};  // before its start
              FrameBroadcastMsg(UI_MSG_CINEMATIC_VOTES, &early);
              constexpr u32 NOT_BLACK = 1;
              FrameBroadcastMsg(UI_MSG_CINEMATIC_START, &NOT_BLACK);
              EXPECT_FALSE(FrameIsShown(GetDress(VOTES)));
              FrameBroadcastMsg(UI_MSG_CINEMATIC_VOTES, &early);
              const UiMsgCinematicSubtitle subtitle{TextEncodeId(2243), 600'000};
              FrameBroadcastMsg(UI_MSG_CINEMATIC_SUBTITLE, &subtitle);
          }),
          Shot("Cinematic", CONTROL_CINEMATIC), Do([] {
              Size2f bar;
              FrameGetGeometry(GetDress(BAR), nullptr, &bar);
              EXPECT_NEAR(bar.height, 107.24f, 1);
              EXPECT_TRUE(FrameIsShown(GetDress(VOTES)));
              PressKey(KEY_ESCAPE);
              EXPECT_FALSE(FrameIsEnabled(GetDress(SKIP)));
              FrameBroadcastMsg(UI_MSG_CINEMATIC_END);
          }),
          Do(
              [] {
                  ClientReceive(CinematicMsgStart{.scriptId = 1, .flag = 0});
                  EXPECT_TRUE(IsOpaque(GetDress(FADE)));
                  EXPECT_TRUE(GetDress(LABEL));
              },
              0),
          Until("it has ended", [] {
              return !FrameGetRelative(FrameGetChild(GetGameView(), CONTROL_CINEMATIC), FRAME_REL_CHILD_FIRST) &&
                     !GmCamGetMode(GM_CAM_MODE_CINEMATIC);
          })});
}

TEST_F(GuidanceDeathTest, TheGuideListsTheButtonsOfTheModifierThatIsHeld) {
    static FrameId s_guideId;
    const auto countRows = [] {
        i32 rows = 0;
        while (FrameGetChild(s_guideId, rows))
            ++rows;
        return rows;
    };
    Play({Do([=] {
              s_guideId = FrameCreate(GetGameView(), 0, 1000, GmInputGuideProc);
              FrameMove(s_guideId, {800, 200});
              EXPECT_EQ(countRows(), 0);
              FrameSetGamepadMode(true, 0);
              EXPECT_EQ(countRows(), 3);
              FrameSendMsg(s_guideId, INPUT_GUIDE_MSG_SET_LAYOUT, INPUT_GUIDE_LAYOUT_GAME);
              EXPECT_EQ(countRows(), 2);
              GamepadOnButtonDownEvent({0, OS_PAD_RIGHT_SHOULDER});
              EXPECT_EQ(countRows(), 5);
          }),
          Shot("InputGuide", 1000)});
}

TEST_F(GuidanceDeathTest, TheMenuOfActionsCallsATargetOut) {
    const auto click = [](Coord2f point) {
        return Do([=] {
            EventMouse mouse;
            mouse.point = FrameScreenFraction(point);
            MouseOnMoveEvent(mouse);
            mouse.button = 0;
            mouse.buttonState = 1;
            MouseOnDownEvent(mouse);
            mouse.buttonState = 0;
            MouseOnUpEvent(mouse);
        });
    };
    Play({Do([] {
              const FrameId id = FrameCreate(GetGameView(), 0, 1000, GmCoreActionProc);
              FrameMove(id, {200, 500});
              FrameSendMsg(id, CORE_ACTION_MSG_SET_AGENT, CharCliAgentGetControlled());
          }),
          click({210, 510}), Shot("Actions", 1000), click({240, 482}), Do([] {
              const auto callout = TakeSent<CharAskCallout>();
              EXPECT_TRUE(callout && callout->kind == CHAR_CALLOUT_ALIVE);
          })});
}
