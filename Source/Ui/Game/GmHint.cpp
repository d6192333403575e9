/*
 * Shows one hint as an item of a frame queue: a text, a picture or both, faded in, kept for its
 * time and faded out. The frame is made transparent, and the queue's activate message calls Show.
 * A duration comes with the message or is worked out from the length of the decoded text, so
 * activation and decoding can come in either order, and the later one starts the display. The
 * close timer or a dequeue message leads to Hide, which ends in the destruction of the frame.
 */
#include "Ui/Game/GmHint.h"

#include <algorithm>

#include "Frame/Controls/CtlImg.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/UiMsg.h"
#include "Net/NetCli.h"
#include "Text/ConstFont.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Ui/Core/UiCtlInstance.h"
#include "Ui/Core/UiFrameQueue.h"
#include "Ui/Core/UiMapPicture.h"

namespace {

constexpr f32 FADE_SECONDS = 1;
constexpr u32 TIMER_CLOSE = 0;
constexpr f32 GAP = 4;

// Of what a hint has for the three ways to play, the most special one that is there.
template <class T>
T Choose(T normal, T handheld, T gamepad) {
    // Zero or null means that there is no such version. An active gamepad goes before the
    // handheld: {5, 6, 7} gives 7 with a gamepad, otherwise 6 on a Steam Deck and 5 elsewhere,
    // while {5, 0, 0} gives 5 everywhere.
    if (gamepad && FrameIsGamepadActive()) return gamepad;
    return handheld && GcPlatformIsSteamDeck() ? handheld : normal;
}

class CGmHint : public CUiCtlInstance {
public:
    void Show() const {
        // Activated before the text was decoded: nothing is shown yet, and OnFrameNotify calls
        // Show again once it has a duration.
        if (m_seconds == 0) return;
        FrameFade(m_frameId, 0, 1, FADE_SECONDS);
        // The fade doesn't eat into the reading time: a hint of 4 seconds closes after 5.
        FrameRestartTimer(m_frameId, TIMER_CLOSE, m_seconds + FADE_SECONDS);
        FrameBroadcastMsg(UI_MSG_HINT_SHOWN, m_hint);
        FrameActivate(m_frameId);
    }

    void Hide() const {
        // Otherwise the timer could still fire during the fade and hide the hint a second time.
        FrameKillTimer(m_frameId, TIMER_CLOSE);
        FrameFade(m_frameId, 1, 0, FADE_SECONDS, FRAME_FADE_DESTROY);
    }

private:
    enum EChild : i32 { CHILD_TEXT, CHILD_PICTURE, CHILD_SKILL };

    void OnFrameCreate(FrameParam createParam) override {
        ASSERT(createParam);
        const auto& hint = *createParam.As<const UiMsgHint>();
        m_hint = hint.hint;
        // Stays 0 if the message gives no time, which leaves the choice to OnFrameNotify.
        m_seconds = static_cast<f32>(hint.ms) / 1000;
        FrameSetTextStyle(m_frameId, TEXT_STYLE_HEADER_1);
        FrameSetOpacity(m_frameId, 0);
        CreateIcon(Choose(hint.pictures[0], hint.pictures[1], hint.pictures[2]));
        if (const char16_t* const text = Choose(hint.text, hint.textHandheld, hint.textGamepad))
            FrameSetMouseFlags(FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_TEXT, CtlTextMlProc, text), 0,
                               FRAME_ALL_FLAGS);
    }

    void CreateIcon(u32 fileId) {
        constexpr f32 PICTURE_SIDE = 96;
        if (fileId) {
            const CtlImgImage image{UiMapPictureMaterial(fileId), {1, 1}, {}, {PICTURE_SIDE, PICTURE_SIDE}};
            m_iconId = FrameCreate(m_frameId, CTL_IMG_STYLE_FIT, CHILD_PICTURE, CtlImgProc, &image);
            m_iconSide = PICTURE_SIDE;
            // The handle is closed here because this function opened it for the image; the control
            // has to be made first, while the handle is still open.
            HandleClose(image.material);
        }
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // A duration that came with the message, or from an earlier decoding, stands and isn't
        // worked out again.
        if (notify.childCode != CHILD_TEXT || notify.notifyId != CTL_TEXT_ML_NOTIFY_DECODED || m_seconds != 0) return;
        TArray<char16_t> text;
        CtlTextMlGetText(notify.frameId, &text);
        // A count of 40 characters gives 1 + 0.075 * 40 = 4 seconds.
        m_seconds = 1 + 0.075f * static_cast<f32>(text.Count());
        // If the queue hasn't activated the hint yet, its message will call Show later and find
        // the duration set.
        if (UiFrameQueueItemIsActive(m_frameId)) Show();
    }

    void OnFrameTimer(const FrameMsgTimer&) override {
        Hide();
        FrameNotify(m_frameId, UI_QUEUE_ITEM_NOTIFY_SET_ASIDE);
    }

    // The picture keeps to the nearer edge of the screen.
    void OnFrameRectChanged(const FrameMsgRect& rect) override {
        const bool isLeft = UiPlacementIsInLeftHalf(m_frameId, rect);
        // Stores the new side and compares it with the old one, so moving about within one half of
        // the screen causes no new layout.
        if (std::exchange(m_isLeft, isLeft) != isLeft) FrameInvalidateLayout(m_frameId);
    }

    f32 GetIconWidth() const { return m_iconId ? m_iconSide + GAP : 0; }

    void OnFrameLayout(const FrameMsgLayout& layout) override {
        const auto [width, height] = layout.size;
        if (m_iconId)
            FrameSetRect(m_iconId, {m_isLeft ? 0 : width - m_iconSide, height - m_iconSide}, {m_iconSide, m_iconSide});
        // The text gets what the icon leaves: at a width of 400 with the icon on the right, the
        // icon starts at 304 and the text has 400 - (96 + 4) = 300.
        Rect4f margins{0, 0, width, height};
        FrameMarginsInset(GetIconWidth(), m_isLeft ? FRAME_MARGIN_LEFT : FRAME_MARGIN_RIGHT, &margins);
        if (const FrameId id = FrameGetChild(m_frameId, CHILD_TEXT))
            FrameMarginsLayout(id, FRAME_MARGIN_TOP | FRAME_MARGIN_FILL_H, &margins);
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        const FrameId id = FrameGetChild(m_frameId, CHILD_TEXT);
        // At least 1, as a maximum narrower than the icon would otherwise give the text a zero or
        // negative width.
        const Size2f text =
            id ? FrameMeasure(id, {std::max(measure.maxSize.width - GetIconWidth(), 1.0f), 0}) : Size2f{};
        *measure.size = {GetIconWidth() + text.width, std::max(m_iconSide, text.height)};
    }

    u32 m_hint = GM_HINT_NONE;
    f32 m_seconds = 0;  // 0 until the text is known
    FrameId m_iconId = 0;
    f32 m_iconSide = 0;
    bool m_isLeft = true;
};

}  // namespace

u32 GmHintProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CLASS_CREATE:
            *static_cast<const FrameMsgClassCreate*>(msg)->baseProc = UiCtlTipProc;
            return 0;
        case UI_QUEUE_ITEM_MSG_ACTIVATE:
            UiCtlInstancePtr<CGmHint>(hdr)->Show();
            return 0;
        case UI_QUEUE_ITEM_MSG_DEQUEUE:
            *static_cast<u32*>(out) = false;
            UiCtlInstancePtr<CGmHint>(hdr)->Hide();
            return 0;
    }
    return UiCtlInstanceProc<CGmHint>(hdr, msg, out);
}
