#include "Interface/Hands.h"
#include "Interface/UiRun.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlDropMenu.h"
#include "Ui/Controls/UiCtlEdit.h"
#include "Ui/Controls/UiCtlGroupHeader.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Controls/UiCtlProgress.h"
#include "Ui/Controls/UiCtlStat.h"

namespace {

class ControlsDeathTest : public UiRunDeathTest {};

FrameId s_windowId;

FrameId Add(i32 code, const Rect4f& rect, u32 styles, FrameMsgProc proc, FrameParam createParam = {}) {
    const FrameId id = FrameCreate(s_windowId, styles, code, proc, createParam);
    FrameSetRect(id, {rect.left, rect.bottom}, {rect.Width(), rect.Height()});
    return id;
}
FrameId AddBar(i32 row, f32 left, f32 height, FrameMsgProc proc, u32 value, u32 styles = 0) {
    const f32 bottom = 400 - static_cast<f32>(row) * 34;
    const FrameId id = Add(row, {left, bottom, left + 220, bottom + height}, styles, proc);
    CtlProgressSetValue(id, value);
    return id;
}

void MakeWindow(Size2f size) {
    s_windowId = FrameCreate(s_stageId, FRAME_STYLE_POPUP, 0, nullptr);
    FrameSubclass(s_windowId, UiCtlDlgProc, UI_DLG_CLOSE | UI_DLG_TITLE);
    FrameSetTitle(s_windowId, TextEncodeId(1345));
    FrameSetRect(s_windowId, {100, 100}, size);
}

void MakeBars() {
    MakeWindow({600, 500});
    for (i32 skin = 0; skin < 4; ++skin)
        FrameSendMsg(
            AddBar(skin, 10, 18, UiCtlProgressActionProc, 20 + 20 * static_cast<u32>(skin), CTL_PROGRESS_STYLE_PERCENT),
            UI_PROGRESS_ACTION_MSG_SET_SKIN, skin);
    const GrColor green = 0xFF30A040;
    const FrameId fillId = AddBar(4, 10, 18, UiCtlProgressFillProc, 60);
    FrameSendMsg(fillId, UI_PROGRESS_FILL_MSG_SET_COLOR, &green);
    FrameSendMsg(fillId, UI_PROGRESS_FILL_MSG_SET_ARROWS, 3);
    FrameSendMsg(AddBar(5, 10, 3, UiCtlProgressThinProc, 40), UI_PROGRESS_THIN_MSG_SET_COLOR, &green);
    for (i32 skin = 0; skin < 9; ++skin) {
        const u32 styles = skin == 3 ? UI_PROGRESS_STAT_STYLE_DIM : 0;
        const FrameId id = AddBar(skin, 300, 18, UiCtlProgressStatProc, 70, CTL_PROGRESS_STYLE_FRACTION | styles);
        FrameSendMsg(id, UI_PROGRESS_STAT_MSG_SET_SKIN, skin);
        if (skin == 1) FrameSendMsg(id, UI_PROGRESS_STAT_MSG_SET_ARROWS, -4);
        if (skin == 2) FrameSendMsg(id, UI_PROGRESS_STAT_MSG_SET_CAP, 50);
        if (skin == 3) FrameSendMsg(id, UI_PROGRESS_STAT_MSG_SET_ARROWS, 4);
        if (skin == 5) FrameSendMsg(id, UI_PROGRESS_STAT_MSG_SET_TEAM, 1);
    }
}

constexpr i32 MENU = 1;
u32 s_chosen;

u32 FillMenuProc(const FrameHdr* hdr, const void* msg, void* out) {
    const auto* notify = static_cast<const FrameMsgNotify*>(msg);
    if (hdr->msgId == FRAME_MSG_NOTIFY && notify->childCode == MENU) {
        if (notify->notifyId == UI_DROP_MENU_NOTIFY_FILL) {
            UiCtlDropMenuAdd(notify->frameId, {7, nullptr, nullptr, {}, TextEncodeId(23)});
            FrameSendMsg(notify->frameId, UI_DROP_MENU_MSG_ADD_SEPARATOR);
            UiCtlDropMenuAdd(notify->frameId, {8, nullptr, nullptr, {}, TextEncodeId(24)});
        }
        if (notify->notifyId == UI_DROP_MENU_NOTIFY_CHOOSE) s_chosen = notify->param.Value();
    }
    return FrameDefProc(hdr, msg, out);
}

void MakeOthers() {
    MakeWindow({600, 500});
    FrameSubclass(s_windowId, FillMenuProc);
    const UiCtlDropMenuCreate menu{UiCtlMenuBtnProc, {}};
    Add(MENU, {10, 400, 34, 424}, 0, UiCtlDropMenuProc, &menu);
    Add(2, {300, 400, 420, 430}, CTL_BTN_STYLE_NO_BOX, UiCtlBtnProc, TextEncodeId(23));
    Add(3, {430, 400, 550, 430}, CTL_BTN_STYLE_NO_BOX | FRAME_STYLE_DISABLED, UiCtlBtnProc, TextEncodeId(24));
    const UiCtlEditLabelCreate edit{0, TextEncodeId(1377)};
    Add(4, {300, 360, 550, 384}, 0, UiCtlEditLabelProc, &edit);
    const UiCtlGroupHeaderCreate header{TextEncodeId(38702)};
    Add(5, {300, 330, 500, 350}, 0, UiCtlGroupHeaderProc, &header);
    const FrameId statId = Add(6, {300, 290, 500, 314}, 0, UiCtlStatProc);
    FrameSendMsg(statId, UI_CTL_STAT_MSG_SET_NAME, TextEncodeId(1388));
    FrameSendMsg(statId, UI_CTL_STAT_MSG_SET_NUMBER, -7);
    FrameSubclass(Add(7, {300, 180, 550, 270}, 0, nullptr), UiCtlPanelProc, UI_PANEL_DARK);
}

}  // namespace

TEST_F(ControlsDeathTest, ShowHowFullABarIs) {
    Play({MakeBars, [] {}, [] { EXPECT_TRUE(PictureLooksLike("Interface", "Bars", DIMS)); }});
}

TEST_F(ControlsDeathTest, OpenAMenuAndTellWhatWasChosen) {
    static const auto getMenu = [] { return FrameGetChild(s_windowId, MENU); };
    static const auto getList = [] { return FrameGetChild(getMenu(), 1); };
    static const auto pressButton = [] { ClickOn(FrameGetChild(getMenu(), 0)); };
    Play({MakeOthers, pressButton, [] { EXPECT_TRUE(PictureLooksLike("Interface", "Controls", DIMS)); },
          [] {
              EXPECT_TRUE(getList());
              pressButton();  // closes it, and doesn't open it again
              EXPECT_FALSE(getList());
          },
          pressButton,
          [] {
              ASSERT_TRUE(getList());
              ClickOn(FrameGetRelative(getList(), FRAME_REL_CHILD_LAST));
              EXPECT_EQ(s_chosen, 8u);
              EXPECT_FALSE(getList());
          }});
}
