/*
 * Runs the life of a frame queue's item: fade in, stay, fade out, destroy. Showing needs two
 * things that can come in either order, the item's turn in the queue and a duration known once its
 * text is decoded, and whichever comes second starts it. The one-line notice here derives its
 * duration from the decoded text.
 */
#include "Windows/Hud/GmTransient.h"

#include <algorithm>

#include "Frame/Controls/CtlText.h"
#include "Graphics/GrFont.h"
#include "Text/ConstFont.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Windows/Core/GmApi.h"

namespace {

constexpr f32 FADE_SECONDS = 1;

class CGmNotifyText : public CGmTransient {
public:
    void OnFrameCreate(FrameParam codedText) override {
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        m_textId =
            FrameCreate(m_frameId, FRAME_STYLE_FILL | UI_STYLE_IN_LAYOUT | CTLTEXT_STYLE_CENTER | CTLTEXT_STYLE_VCENTER,
                        0, CtlTextProc);
        FrameSetTextStyle(m_textId, TEXT_STYLE_HEADER_2);
        CtlTextSetFlags(m_textId, GR_TEXT_OUTLINE);
        CtlTextSetColor(m_textId, &UI_COLOR_TEXT);
        CtlTextSetCodedText(m_textId, codedText.As<const char16_t>());
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        constexpr f32 LEAST_SECONDS = 3;
        if (notify.notifyId != CTL_TEXT_NOTIFY_DECODED) return;
        TArray<char16_t> text;
        CtlTextGetText(m_textId, &text);
        // The estimate is used as seconds, with 3 as the floor for short or empty text.
        SetDuration(std::max(LEAST_SECONDS, GmTextWidthEstimate(text.IsEmpty() ? u"" : text.Data())));
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        *measure.size = FrameMeasure(m_textId, measure.maxSize);
    }

private:
    FrameId m_textId = 0;
};

}  // namespace

// A duration of 0 means not yet known, so a repeated decoding can't restart an item that is
// already timed.
void CGmTransient::SetDuration(f32 seconds) {
    if (m_duration) return;
    m_duration = seconds;
    if (UiFrameQueueItemIsActive(m_frameId)) Show();
}

void CGmTransient::OnActivate() {
    if (m_duration) return Show();
    FrameSetOpacity(m_frameId, 0);  // until its text is decoded
}

u32 CGmTransient::OnDequeue() {
    FadeAway();
    return false;  // the queue doesn't hide it
}

void CGmTransient::OnFrameTimer(const FrameMsgTimer&) {
    FadeAway();
    FrameNotify(m_frameId, UI_QUEUE_ITEM_NOTIFY_SET_ASIDE);
}

// The timer includes the fade in: a duration of 3 starts the fade out after 4 seconds, and the
// frame is gone after 5.
void CGmTransient::Show() {
    FrameFade(m_frameId, 0, 1, FADE_SECONDS);
    FrameRestartTimer(m_frameId, 0, FADE_SECONDS + m_duration);
    OnShow();
}

// The timer is killed first because the queue can dequeue the item before its time is up, and a
// later tick would begin the fade out again.
void CGmTransient::FadeAway() {
    FrameKillTimer(m_frameId, 0);
    FrameFade(m_frameId, 1, 0, FADE_SECONDS, FRAME_FADE_DESTROY);
}

bool GmTransientIsDismissal(const FrameMsgMouse& press) {
    return !press.button && (press.flags & EVENT_MOUSE_DOUBLE_CLICK || press.modifiers & FRAME_MODIFIER_ALT);
}

u32 GmNotifyTextProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmNotifyText>(hdr, msg, out);
}
