#include "GameView/GmView.h"
#include "Interface/Hands.h"
#include "Interface/InGame.h"
#include "Windows/Hud/GmStartMenu.h"

namespace {

class StartMenuDeathTest : public InGameDeathTest {};

FrameId GetButton() {
    return FrameGetChild(GetGameView(), CONTROL_START_MENU);
}
FrameId GetPopup() {
    return FrameGetChild(GetButton(), 0);
}
FrameId GetRow(u32 item) {
    return FrameGetChild(GetPopup(), static_cast<i32>(item));
}
FrameId GetIcon() {
    return FrameGetChild(GetGameView(), CONTROL_START_ICON + static_cast<i32>(START_MENU_OPTIONS));
}
FrameId GetOfRoot(i32 code) {
    return FrameGetChild(FrameGetChild(FRAME_ROOT, 0), code);
}
void Open() {
    ClickOn(GetButton());
}

}  // namespace

TEST_F(StartMenuDeathTest, LeadsToTheOptionsAndOutOfTheGame) {
    constexpr i32 BUTTON_CHARACTERS = 2;
    Play({Do(Open), Do([] { PointAt(GetMiddle(GetRow(START_MENU_OPTIONS))); }), Shot("StartMenu"), Do([] {
              EXPECT_TRUE(GetRow(START_MENU_PARTY_SEARCH) && !GetRow(START_MENU_PARTY));  // in an outpost
              ClickOn(GetRow(START_MENU_SCORES));
              ASSERT_TRUE(GetPopup());  // there are none
              ClickOn(GetRow(START_MENU_OPTIONS));
              EXPECT_TRUE(GetOfRoot(UI_ROOT_OPTIONS) && !GetPopup());
              FrameDestroy(GetOfRoot(UI_ROOT_OPTIONS));
              Open();
              Open();
              EXPECT_FALSE(GetPopup());
              MouseOnDownEvent(MakeMouseEvent(GetMiddle(GetButton()), 0, true));
          }),
          Do([] {  // all with one press
              const Coord2f row = GetMiddle(GetRow(START_MENU_LOG_OUT));
              PointAt(row, true);
              MouseOnUpEvent(MakeMouseEvent(row, 0, false));
          }),
          Do([] {}, 45), Do([] { ClickOn(FrameGetChild(GetOfRoot(UI_ROOT_GAME_MENU), BUTTON_CHARACTERS)); }),
          Until("the characters", [] { return UiGetState() == UI_STATE_PREGAME_CHAR_SELECT; })});
}

TEST_F(StartMenuDeathTest, ItemsBecomeIconsOnTheScreenAndGoBack) {
    static const auto getPref = [] { return PrefGetWindow(GmStartMenuGetPrefWindow(START_MENU_OPTIONS)); };
    Play({Do([] {
              PrefSetFlag(PREF_FLAG_START_MENU_DRAGGING, true);
              FrameDestroy(FrameGetChild(GetGameView(), CONTROL_PARTY_MAIN));  // it lies where the icon goes
              EXPECT_FALSE(GetIcon());
              Open();
          }),
          Do([] {
              DragMouse(GetMiddle(GetRow(START_MENU_OPTIONS)), {990, 384});
          }),
          Do([] {
              ASSERT_TRUE(GetIcon() && !GetPopup());
              EXPECT_EQ(getPref().flags, PREF_WINDOW_VISIBLE | PREF_WINDOW_RIGHT);
              EXPECT_NEAR(GetMiddle(GetIcon()).x, 990, 1);
              DragMouse(GetMiddle(GetIcon()), {30, 384});
          }),
          Do([] {
              EXPECT_EQ(getPref().flags, PREF_WINDOW_VISIBLE | PREF_WINDOW_LEFT);
              EXPECT_FALSE(GetOfRoot(UI_ROOT_OPTIONS));  // a drag is no click
              FrameMove(DialogShow(GetGameView(), DLG_QUEST, true), {300, 100});
          }),
          Do([] {
              DragMouse(GetMiddle(GetIcon()), GetMiddle(DialogGetFrame(GetGameView(), DLG_QUEST)));
              EXPECT_NEAR(GetMiddle(GetIcon()).x, 30, 1) << "the window hides it";
              ClickOn(GetIcon());
              EXPECT_TRUE(GetOfRoot(UI_ROOT_OPTIONS));
              FrameDestroy(GetOfRoot(UI_ROOT_OPTIONS));
              DragMouse(GetMiddle(GetIcon()), GetMiddle(GetButton()));
              EXPECT_FALSE(GetIcon() || GmStartMenuHasIcon(START_MENU_OPTIONS));
          })});
}
