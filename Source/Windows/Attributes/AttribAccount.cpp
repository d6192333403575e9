/*
 * Fills one page from the account data that CharCli holds: an optional account name, a fixed
 * explanation, a heading and one number. The children are made once; Update then reads the data
 * afresh, at creation and on each of the three account messages, so it takes no values from the
 * messages themselves. Arrange stacks the children from the top.
 */
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Game/Char/CharCli.h"
#include "Game/UiMsg.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlStat.h"
#include "Ui/Core/UiTip.h"
#include "Windows/Attributes/AttribFrameInternal.h"

// What all characters of the account share: its name, and its points in tournaments.

namespace {

enum EAccountText : u32 {
    TEXT_ABOUT_ACCOUNT = 59946,
    TEXT_ACCOUNT_NAME = 59947,
    TEXT_POINTS = 68598,
    TEXT_POINTS_TIP = 68599,
    TEXT_VALUES = 68600,
};
// Index into the account's values of the one number shown here.
constexpr u32 ACCOUNT_VALUE_POINTS = 5;

class CAccountPage : public CUiCtl {
    enum EChild : i32 { CHILD_NAME = 1, CHILD_ABOUT, CHILD_HEADING, CHILD_POINTS };

    void OnFrameCreate(FrameParam) override {
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_NAME, CtlTextMlProc);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_ABOUT, CtlTextMlProc, TextEncodeId(TEXT_ABOUT_ACCOUNT));
        AddText(CHILD_HEADING, TEXT_VALUES, {.textStyle = TEXT_STYLE_HEADER_2, .styles = CTLTEXT_STYLE_CENTER});
        const FrameId pointsId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_POINTS, UiCtlStatProc);
        FrameSendMsg(pointsId, UI_CTL_STAT_MSG_SET_NAME, TextEncodeId(TEXT_POINTS));
        UiTipSetText(pointsId, TextEncodeId(TEXT_POINTS_TIP));
        FrameSetTipPlacement(pointsId, FRAME_TIP_TOP | FRAME_TIP_RIGHT, FRAME_TIP_BOTTOM | FRAME_TIP_LEFT, {});
        // Must come last, because Update looks up the name and points children by their codes.
        Update();
    }
    void Arrange(CUiRoom& room) override {
        const f32 line = FrameGetTextHeight(m_frameId);
        for (const i32 text : {CHILD_NAME, CHILD_ABOUT}) {
            room.Top(text);
            // A hidden name must not leave an empty line above the explanation.
            if (IsShown(text)) room.Gap(line);
        }
        room.TopNarrow(CHILD_HEADING);
        room.TopNarrow(CHILD_POINTS);
    }
    // Works before there is any account data: a null account hides the name and shows 0 points,
    // and a null or empty name is hidden too.
    void Update() const {
        const CharAccountName* account = CharCliGetAccountNameData();
        const bool hasName = account && account->name && *account->name;
        const FrameId nameId = Child(CHILD_NAME);
        FrameShow(nameId, hasName);
        if (hasName) CtlTextMlSetCodedText(nameId, TextEncodeIdArgs(TEXT_ACCOUNT_NAME, {{TEXT_STR1, account->name}}));
        Send(CHILD_POINTS, UI_CTL_STAT_MSG_SET_NUMBER, account ? account->values[ACCOUNT_VALUE_POINTS] : 0);
        // Showing or hiding the name moves all that stands below it.
        Rearrange();
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_ACCOUNT_DATA_SET, &CAccountPage::Update>(),
                                             UiOn<UI_MSG_ACCOUNT_NAME_CHANGED, &CAccountPage::Update>(),
                                             UiOn<UI_MSG_ACCOUNT_VALUES_CHANGED, &CAccountPage::Update>()};
};

}  // namespace

u32 AttribAccountProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAccountPage>(hdr, msg, out);
}
