/*
 * Turns a message dialog into a countdown that rewrites its text with the seconds left. Nothing
 * runs until DlgTimeoutStart sets the first timer; from then on each tick sets the next one, until
 * zero is reported as button 4 and the dialog destroys itself.
 */
#include "Pregame/Options/DlgTimeout.h"

#include <algorithm>

#include "Base/Math.h"
#include "Base/Str.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiCtl.h"

namespace {

constexpr u32 TEXT_COUNTDOWN = 1416;

class CTimeout : public CUiCtl {
    void OnFrameCreate(FrameParam createParam) override {
        const char16_t* const question = createParam.As<const char16_t>();
        if (question) m_question.Append(question, StrLen(question));
        // Ends the string, also when there was no question.
        m_question.Add(0);
    }
    // The timer's code is the number of seconds that are left.
    void OnFrameTimer(const FrameMsgTimer& timer) override {
        const FrameId frameId = m_frameId;
        // With code 10 and 1.2 seconds elapsed, 9 are left. The minimum keeps a late tick from
        // wrapping below zero.
        const u32 left = timer.code - std::min(MathRoundToUnsigned(timer.elapsed), timer.code);
        DlgMsgSetText(frameId,
                      TextEncodeIdArgs(TEXT_COUNTDOWN, {{TEXT_CODED1, m_question.begin()}, {TEXT_NUM1, left}}));
        if (left) {
            FrameSetTimer(frameId, left, 1);
            return;
        }
        // Whoever is notified may destroy the dialog, so the id is a local copy and is checked
        // before use.
        FrameNotify(frameId, DLG_MSG_NOTIFY_BTN_4);
        if (FrameIsValid(frameId)) FrameDestroy(frameId);
    }

    TArray<char16_t> m_question;

public:
    static constexpr FrameMsgProc BASE = UiCtlDlgMsgProc;
    static constexpr u32 STYLES = DLG_MSG_STYLE_BTN_4 | DLG_MSG_STYLE_BTN_6;
};

}  // namespace

u32 DlgTimeoutProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CTimeout>(hdr, msg, out);
}

void DlgTimeoutStart(FrameId frameId, u32 seconds) {
    FrameSetTimer(frameId, seconds, 0);
}
