#include "Pregame/Scene/UiReconnect.h"

#include <cstdlib>

#include "Base/Key.h"
#include "Base/Math.h"
#include "Base/Str.h"
#include "Frame/Controls/CtlImageList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Controls/CtlView.h"
#include "Frame/FrKeyPress.h"
#include "Image/ImgFormat.h"
#include "Text/ConstFile.h"
#include "Text/ConstKey.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiCtl.h"

// ---- The clock ----

bool CountdownTimer::Advance(f32 seconds) {
    const i32 before = GetWholeSeconds();
    m_seconds += seconds;
    return GetWholeSeconds() != before;
}

i32 CountdownTimer::GetWholeSeconds() const {
    return MathFloorToInt(m_seconds);
}

const char16_t* CountdownTimer::GetText() const {
    constexpr u32 TEXT_TIME = 1130;
    const i32 left = std::abs(GetWholeSeconds());
    char16_t minutes[12], seconds[12];
    StrPrintf(minutes, arrsize(minutes), u"%02i", left / 60);
    StrPrintf(seconds, arrsize(seconds), u"%02i", left % 60);
    return TextEncodeIdArgs(TEXT_TIME, {{TEXT_STR1, minutes}, {TEXT_STR2, seconds}});
}

// ---- The question ----

namespace {

class DlgReconnect : public CUiCtl {
    enum EChild : i32 { CHILD_ICON = 0, CHILD_MESSAGE = 1, CHILD_TIMER = 2, CHILD_YES = 3, CHILD_NO = 4 };
    static constexpr u32 TIMER_CALM = 0;
    static constexpr f32 CALM_SECONDS = 1;

    void OnFrameCreate(FrameParam createParam) override {
        const struct { const ReconnectParam* createParam; } msg{createParam.As<const ReconnectParam>()};
        ASSERT(msg.createParam);
        FrameSubclass(m_frameId, UiCtlDlgProc);
        constexpr u32 BUTTON = CTL_BTN_STYLE_NO_BOX | CTL_BTN_STYLE_ASPECT_4_5;
        const FrameId yesId = FrameCreate(m_frameId, BUTTON | CTL_BTN_STYLE_KEYS_ALT, CHILD_YES, UiCtlBtnProc,
                                          TextEncodeId(TEXT_YES), u"BtnYes");
        const FrameId noId = FrameCreate(m_frameId, BUTTON | CTL_BTN_STYLE_KEY_9, CHILD_NO, UiCtlBtnProc,
                                         TextEncodeId(TEXT_NO), u"BtnNo");
        FrameInvalidatePresses(noId);  // it may come where the player clicks in a fight, or has just cancelled a wait
        const FrameId viewId =
            FrameCreate(m_frameId, CTL_VIEW_STYLE_SCROLL_ON_RIGHT, CHILD_MESSAGE, UiCtlViewProc, {}, u"TxtMessage");
        CtlViewSetPage(viewId, 0, CtlTextMlProc, msg.createParam->text);
        const CtlImageListImage icon{s_imageList, 1};
        FrameCreate(m_frameId, 0, CHILD_ICON, CtlImageListProc, &icon, u"ImgIcon");
        if (msg.createParam->withTimer) {
            m_timer.Set(-3);
            FrameEnable(yesId, false);
            FrameCreate(m_frameId, CTLTEXT_STYLE_RIGHT | CTLTEXT_STYLE_VCENTER, CHILD_TIMER, CtlTextProc,
                        m_timer.GetText(), u"TxtTimer");
            Subscribe({FRAME_MSG_UPDATE});
        }
        FrameSetForm(m_frameId, u"DlgReconnect");
        FrameSetTimer(m_frameId, TIMER_CALM, CALM_SECONDS);
    }
    void OnFrameTimer(const FrameMsgTimer&) override { m_isCalm = true; }

    void OnFrameUpdate(const FrameMsgUpdate& msg) override {
        const FrameId timerId = Child(CHILD_TIMER);
        if (!m_timer.Advance(msg.elapsed)) return;
        if (m_timer.GetWholeSeconds() < 0) return CtlTextSetCodedText(timerId, m_timer.GetText());
        FrameDestroy(timerId);
        Enable(CHILD_YES, true);
        Unsubscribe({FRAME_MSG_UPDATE});
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        if (notify.childCode == CHILD_YES) FrameNotify(m_frameId, RECONNECT_NOTIFY_YES);
        if (notify.childCode == CHILD_NO) Refuse();
    }
    // That gives the game up. Whoever still hammers on Escape, to end what was there before, hasn't read the question.
    void Refuse() const {
        const u32 key = FrameGetPressedKey();  // a gamepad presses the command
        if (m_isCalm || (key != KEY_ESCAPE && key != CONST_KEY_CLOSE))
            FrameNotify(m_frameId, RECONNECT_NOTIFY_NO);
        else
            FrameRestartTimer(m_frameId, TIMER_CALM, CALM_SECONDS);
    }

    static inline HFrameImageList s_imageList;
    CountdownTimer m_timer;
    bool m_isCalm = false;

public:
    static constexpr u32 STYLES = FRAME_STYLE_MODAL;
    static void Register() {
        constexpr u32 FILE_MESSAGE_ICONS = 144535;
        s_imageList = FrameImageListCreateFromArt(GR_FORMAT_ARGB8888, GR_TEXOP_BLEND, 0, {64, 64}, {256, 64},
                                                  ConstFileName(FILE_MESSAGE_ICONS), 3);
    }
    static void Unregister() { HandleClose(std::exchange(s_imageList, {})); }
};

}  // namespace

u32 DlgReconnectProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<DlgReconnect>(hdr, msg, out);
}
