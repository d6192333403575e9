#include "Pregame/Character/UiChDelete.h"

#include "Base/Str.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/CtlInstance.h"
#include "Net/NetConst.h"
#include "Pregame/Character/ChDialog.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"

namespace {

class CUiChDelete : public CtlInstance<CUiChDelete> {
    enum EChild : i32 {
        CHILD_QUESTION = CHAR_DELETE_CHILD_QUESTION,
        CHILD_NAME = 1,
        CHILD_DELETE = 2,
        CHILD_CANCEL = 3
    };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_QUESTION = 469, TEXT_DELETE = 448;
        const struct { const char16_t* createParam; } msg{createParam.As<const char16_t>()};
        ASSERT(msg.createParam);
        StrCopy(m_name, msg.createParam, arrsize(m_name));
        FrameSetTextStyle(m_frameId, TEXT_STYLE_HEADER_2);
        FrameCreate(m_frameId, CH_DIALOG_STYLES, CHILD_QUESTION, CtlTextProc,
                    TextEncodeIdArgs(TEXT_QUESTION, {{TEXT_STR1, m_name}}));
        ChDialogAddNameEdit(m_frameId, CHILD_NAME);
        constexpr u32 BUTTON = CH_DIALOG_STYLES | CTL_BTN_STYLE_NO_BOX;
        FrameCreate(m_frameId, BUTTON | CTL_BTN_STYLE_KEYS_ALT | FRAME_STYLE_DISABLED, CHILD_DELETE, UiCtlBtnProc,
                    TextEncodeId(TEXT_DELETE));
        FrameCreate(m_frameId, BUTTON | CTL_BTN_STYLE_KEY_9, CHILD_CANCEL, UiCtlBtnProc, TextEncodeId(TEXT_CANCEL));
    }

    void OnBuildLayout(Ui::CLayout& layout) override {
        constexpr f32 TEXT_WIDTH = 300, BUTTON_WIDTH = 120;
        const f32 gap = FrameGetTextHeight(m_frameId) / 2;
        layout.BeginColumn(Ui::HPLACE_FILL, Ui::VPLACE_TOP, false)->SetDims({2 * BUTTON_WIDTH, 0}, Ui::DIMS_MIN);
        layout.AddFrame(CHILD_QUESTION, Ui::HPLACE_FILL, Ui::VPLACE_TOP, true)->SetDims({TEXT_WIDTH, 0}, Ui::DIMS_MAX);
        layout.AddCustom(gap, Ui::HPLACE_LEFT, Ui::VPLACE_TOP);
        layout.AddFrame(CHILD_NAME, Ui::HPLACE_FILL, Ui::VPLACE_TOP, true)->SetDims({TEXT_WIDTH, 0}, Ui::DIMS_MAX);
        layout.AddCustom(gap, Ui::HPLACE_LEFT, Ui::VPLACE_TOP);
        ChDialogAddButtons(layout, CHILD_DELETE, CHILD_CANCEL, BUTTON_WIDTH, gap);
        layout.End();
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != FRAME_NOTIFY_EX) return;  // of the field: changed; of the buttons: clicked
        const FrameId frameId = m_frameId;
        switch (notify.childCode) {
            case CHILD_NAME:
                FrameEnable(FrameGetChild(frameId, CHILD_DELETE), ChDialogIsNameTyped(notify.frameId, m_name));
                return;
            case CHILD_DELETE:
                FrameNotify(frameId, CHAR_DELETE_NOTIFY_CONFIRM, m_name);
                break;
            case CHILD_CANCEL:
                FrameNotify(frameId, CHAR_DELETE_NOTIFY_CANCEL);
                break;
            default:
                return;
        }
        if (FrameIsValid(frameId)) FrameDestroy(frameId);
    }

    char16_t m_name[NET_NAME_CHARS];
};

}  // namespace

u32 UiChDeleteProc(const FrameHdr* hdr, const void* msg, void* out) {
    if (hdr->msgId == FRAME_MSG_CLASS_CREATE) {
        *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = CtlDefDlgProc;
        return 0;
    }
    return CUiChDelete::FrameProc(hdr, msg, out);
}
