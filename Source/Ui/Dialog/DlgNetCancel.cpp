/*
 * Makes a message dialog that starts hidden, with a waiting text and a cancel button, and sets a
 * timer that reveals it. If the dialog is destroyed before the timer fires, the player never sees
 * it.
 */
#include "Ui/Dialog/DlgNetCancel.h"

#include "Settings/Param.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiCtl.h"

namespace {

constexpr u32 TEXT_WAITING = 342;
constexpr u32 TIMER_SHOW = 0;
constexpr f32 PATIENCE_SECONDS = 3;

class CNetCancel : public CUiCtl {
    void OnFrameCreate(FrameParam) override {
        DlgMsgSetText(m_frameId, TextEncodeId(TEXT_WAITING));
        DlgMsgSetBtnText(m_frameId, DLG_MSG_CHILD_BTN_2, TextEncodeId(TEXT_CANCEL));
        // The flag shortens the delay from 3 seconds to 0, but showing still goes through
        // OnFrameTimer.
        FrameSetTimer(m_frameId, TIMER_SHOW, ParamGetFlag(PARAM_NO_WAIT_PROMPT_DELAY) ? 0 : PATIENCE_SECONDS);
        FrameSubclass(m_frameId, UiCtlDlgProc);
    }
    void OnFrameTimer(const FrameMsgTimer& timer) override {
        if (timer.code != TIMER_SHOW) return;
        // Shown first and focused second; until then the hidden dialog doesn't ask for the focus.
        FrameShow(m_frameId, true);
        FrameSetFocus(m_frameId);
    }

public:
    static constexpr FrameMsgProc BASE = UiCtlDlgMsgProc;
    static constexpr u32 STYLES = FRAME_STYLE_HIDDEN | DLG_MSG_STYLE_BTN_2 | DLG_MSG_STYLE_KEEP_OPEN;
};

}  // namespace

u32 DlgNetCancelProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CNetCancel>(hdr, msg, out);
}
