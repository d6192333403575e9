#include "Frame/Controls/CtlLayout.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Game/Char/CharCli.h"
#include "Game/UiMsg.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Controls/UiCtlStat.h"
#include "Ui/Core/UiMargins.h"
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
constexpr u32 ACCOUNT_VALUE_POINTS = 5;

class CAccountPage : public CUiCtl {
    enum EChild : i32 { CHILD_NAME = 1, CHILD_ABOUT, CHILD_HEADING, CHILD_POINTS };

public:
    void OnFrameCreate(FrameParam) override {
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_NAME, CtlTextMlProc);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_ABOUT, CtlTextMlProc, TextEncodeId(TEXT_ABOUT_ACCOUNT));
        FrameSetTextStyle(FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | CTLTEXT_STYLE_CENTER, CHILD_HEADING, CtlTextProc,
                                      TextEncodeId(TEXT_VALUES)),
                          TEXT_STYLE_HEADER_2);
        const FrameId pointsId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_POINTS, UiCtlStatProc);
        FrameSendMsg(pointsId, UI_CTL_STAT_MSG_SET_NAME, TextEncodeId(TEXT_POINTS));
        UiTipSetText(pointsId, TextEncodeId(TEXT_POINTS_TIP));
        FrameSetTipPlacement(pointsId, FRAME_TIP_TOP | FRAME_TIP_RIGHT, FRAME_TIP_BOTTOM | FRAME_TIP_LEFT, {});
        DescribeLayout();
        Update();
        for (const u32 msgId : UPDATES)
            FrameSubscribeMsg(m_frameId, msgId);
    }
    bool OnMessage(u32 msgId, FrameParam, void*) override {
        if (std::ranges::count(UPDATES, msgId)) Update();
        return false;
    }
    void OnFrameLayout(const FrameMsgLayout& layout) override { m_layout.Arrange(UiMarginsOf(layout.size)); }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = {measure.maxSize.width, m_layout.Measure(measure.maxSize).height};
    }

private:
    static constexpr u32 UPDATES[] = {UI_MSG_ACCOUNT_DATA_SET, UI_MSG_ACCOUNT_NAME_CHANGED,
                                      UI_MSG_ACCOUNT_VALUES_CHANGED};

    void DescribeLayout() {
        using namespace Ui;
        constexpr f32 MIN_VALUES_WIDTH = 120;
        m_layout.SetFrame(m_frameId);
        m_layout.BeginColumn(HPLACE_FILL, VPLACE_TOP, true);
        for (const i32 code : {CHILD_NAME, CHILD_ABOUT})
            m_layout.AddFrame(code, HPLACE_FILL, VPLACE_TOP, true)->SetBorder({0, FrameGetTextHeight(m_frameId), 0, 0});
        m_layout.BeginColumn(HPLACE_LEFT, VPLACE_TOP, true)->SetDims({MIN_VALUES_WIDTH, 0}, DIMS_MIN);
        m_layout.AddFrame(CHILD_HEADING, HPLACE_LEFT, VPLACE_TOP, true);
        m_layout.AddFrame(CHILD_POINTS, HPLACE_LEFT, VPLACE_TOP, true);
        m_layout.End();
        m_layout.End();
    }
    void Update() const {
        const CharAccountName* account = CharCliGetAccountNameData();
        const bool hasName = account && account->name && *account->name;
        const FrameId nameId = FrameGetChild(m_frameId, CHILD_NAME);
        FrameShow(nameId, hasName);
        if (hasName) CtlTextMlSetCodedText(nameId, TextEncodeIdArgs(TEXT_ACCOUNT_NAME, {{TEXT_STR1, account->name}}));
        FrameSendMsg(FrameGetChild(m_frameId, CHILD_POINTS), UI_CTL_STAT_MSG_SET_NUMBER,
                     account ? account->values[ACCOUNT_VALUE_POINTS] : 0);
        FrameInvalidateSize(m_frameId);
        FrameInvalidateLayout(m_frameId);
    }

    Ui::CLayout m_layout;
};

}  // namespace

u32 AttribAccountProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAccountPage>(hdr, msg, out);
}
