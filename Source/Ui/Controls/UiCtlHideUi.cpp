/*
 * Hides the interface when no input comes for a while, and shows it again at the next. While the
 * button is checked, each listed input event restarts a 1 second timer; when that runs out, frame
 * updates count down 10 seconds in the caption and then hide the interface, about 11 seconds after
 * the last input. The event handlers carry no object, so they reach the control through
 * s_instance, which must be set as long as they are registered.
 */
#include "Ui/Controls/UiCtlHideUi.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Base/Str.h"
#include "Event/Event.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Core/UiCtl.h"

namespace {

constexpr u32 TIMER_COUNTDOWN_DELAY = 1;
constexpr f32 DELAY_SECONDS = 1;
constexpr f32 COUNTDOWN_SECONDS = 10;

enum EText : u32 { TEXT_CAPTION = 50513, TEXT_COUNTDOWN = 1130 };

constexpr u32 s_inputs[] = {EVENT_MOUSE_MOVE, EVENT_MOUSE_DOWN, EVENT_KEY_DOWN, EVENT_PAD_BUTTON_DOWN, EVENT_PAD_AXIS};

class CHideUi;
CHideUi* s_instance;

class CHideUi : public CUiCtl {
public:
    ~CHideUi() override {
        // Gives back the interface and the cursor if the control goes while they are hidden. The
        // handlers must be gone before s_instance is cleared, since they call through it.
        ShowUi(true);
        Listen(false);
        ASSERT(s_instance == this);
        s_instance = nullptr;
    }

    void OnInput() {
        StopCounting();
        ShowUi(true);
        FrameRestartTimer(m_frameId, TIMER_COUNTDOWN_DELAY, DELAY_SECONDS);
    }

private:
    void OnFrameCreate(FrameParam) override {
        // The old control has to go first: its destructor asserts that s_instance is still itself
        // and then clears it.
        if (s_instance) FrameDestroy(s_instance->m_frameId);
        s_instance = this;
        ShowCaption();
    }
    void OnFrameNotifySelf(const FrameMsgNotify& notify, u32&) override {
        if (notify.notifyId == CTL_BTN_NOTIFY_CHECKED) SetActive(true);
        if (notify.notifyId == CTL_BTN_NOTIFY_UNCHECKED) SetActive(false);
    }
    void OnFrameTimer(const FrameMsgTimer& timer) override {
        // Unchecking doesn't stop the timer, so one that was already running may still arrive
        // here.
        if (timer.code != TIMER_COUNTDOWN_DELAY || !m_isActive) return;
        m_secondsLeft = COUNTDOWN_SECONDS;
        ShowCaption();
        Subscribe({FRAME_MSG_UPDATE});
    }
    void OnFrameUpdate(const FrameMsgUpdate& update) override {
        // The caption is rebuilt only when the rounded-up second changes: from 9.1 to 8.9 it goes
        // from 10 to 9, from 8.9 to 8.8 it stays.
        const f32 before = std::ceil(m_secondsLeft);
        m_secondsLeft = std::max(m_secondsLeft - update.elapsed, 0.0f);
        if (!m_secondsLeft) {
            StopCounting();
            ShowUi(false);
        } else if (std::ceil(m_secondsLeft) != before) {
            ShowCaption();
        }
    }

    void SetActive(bool isActive) {
        m_isActive = isActive;
        Listen(isActive);
        if (isActive)
            FrameRestartTimer(m_frameId, TIMER_COUNTDOWN_DELAY, DELAY_SECONDS);
        else
            StopCounting();
    }
    void StopCounting() {
        Unsubscribe({FRAME_MSG_UPDATE});
        m_secondsLeft = 0;
        ShowCaption();
    }
    void ShowCaption() {
        const char16_t* text = TextEncodeId(TEXT_CAPTION);
        // Rounded up, so 9.3 shows as 00 and 10, and 0 leaves the countdown out.
        if (const u32 seconds = static_cast<u32>(std::ceil(m_secondsLeft))) {
            char16_t digits[2][8];
            StrPrintf(digits[0], u"%02i", seconds / 60);
            StrPrintf(digits[1], u"%02i", seconds % 60);
            text = TextConcatIdArgs(text, TEXT_LITERAL, {{TEXT_STR1, u" "}});
            text = TextConcatIdArgs(text, TEXT_COUNTDOWN, {{TEXT_STR1, digits[0]}, {TEXT_STR2, digits[1]}});
        }
        CtlBtnSetText(m_frameId, text);
    }
    void ShowUi(bool show) {
        // OnInput comes here with each mouse move, so just a real change may reach the calls
        // below.
        if (std::exchange(m_isUiShown, show) == show) return;
        FrameShowCachedFrames(show);
        FrameShowCursor(show);
    }
    void Listen(bool listen) {
        if (std::exchange(m_isListening, listen) == listen) return;
        const EventHandler onInput = [](const EventInfo&, const void*) { s_instance->OnInput(); };
        for (const u32 input : s_inputs)
            listen ? EventRegisterHandler(input, onInput, 1) : EventUnregisterHandler(input, onInput);
    }

    f32 m_secondsLeft = 0;
    bool m_isActive = false;
    bool m_isListening = false;
    bool m_isUiShown = true;

public:
    static constexpr FrameMsgProc BASE = UiCtlBtnProc;
    static constexpr u32 STYLES = CTL_BTN_STYLE_TOGGLE;
    static constexpr UiHandler HANDLERS[] = {UiOn<CTL_BTN_MSG_SET_CHECKED, &CHideUi::SetActive>()};
};

}  // namespace

u32 UiCtlHideUiProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CHideUi>(hdr, msg, out);
}
