/*
 * Collects lines of news in a list and shows them when a frame queue gives it a turn. Add appends
 * a line and asks for a turn, or starts the display afresh if the frame is already active. Show
 * fades it in and starts the reading timer; when that runs out, the frame fades and lets the queue
 * go on, and a second timer reports when it can be hidden. The lines outlive a turn, until they
 * are cleared.
 */
#include "Windows/Hud/GmBlurb.h"

#include <algorithm>
#include <utility>

#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Game/Char/CharCliQuest.h"
#include "Game/Char/CharUiMsg.h"
#include "Game/UiMsg.h"
#include "Text/ConstFont.h"
#include "Ui/Controls/UiCtlList.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiApi.h"
#include "Windows/Hud/GmTransient.h"

namespace {

constexpr u32 FILE_SOUND_ARRIVAL = 144773;
// Counted from the start of the fade in: the lines stand at full opacity for 20 seconds, then take
// one more to fade.
constexpr f32 SHOWN_SECONDS = 21;
constexpr f32 FADE_SECONDS = 1;

// Bits that can be combined: a blurb with 0x3 empties the list and then becomes its header.
constexpr u32 BLURB_HEADER = 0x1, BLURB_CLEAR_FIRST = 0x2;

constexpr i32 LINE_TEXT = 0, LINE_BULLET = 1;

class CGmBlurbLine : public CUiCtl {
    void OnFrameCreate(FrameParam createParam) override {
        // This points to the caller's blurb, so it is read during creation and not kept.
        const UiMsgBlurb& blurb = *createParam.As<const UiMsgBlurb>();
        const FrameId textId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, LINE_TEXT, CtlTextMlProc, blurb.text);
        for (const FrameId id : {m_frameId, textId})
            FrameSetMouseFlags(id, 0, FRAME_ALL_FLAGS);
        // A header returns before a bullet is made, so code that looks for LINE_BULLET must cope
        // with its absence.
        if (blurb.flags & BLURB_HEADER) return FrameSetTextStyle(textId, TEXT_STYLE_HEADER_2);
        const FrameId bulletId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, LINE_BULLET, UiCtlBulletProc);
        FrameSendMsg(bulletId, UI_CTL_BULLET_MSG_SET, true);
    }

    void Arrange(CUiRoom& room) override {
        room.FitWidth();
        room.Inset(2);
        room.TopLeft(LINE_BULLET);
        if (IsShown(LINE_BULLET)) room.Inset(4, FRAME_MARGIN_LEFT);
        room.Rest(LINE_TEXT);
    }
};

class CGmBlurb : public CUiCtl {
    enum ETimer : u32 { TIMER_READ, TIMER_FADED };

    void OnFrameCreate(FrameParam) override {
        m_listId = FrameCreate(m_frameId, FRAME_STYLE_FILL | FRAME_STYLE_PARENT_SIZE | CTL_FRAME_LIST_STYLE_FIT_WIDTH,
                               0, CtlFrameListProc);
        FrameSetMouseFlags(m_listId, 0, FRAME_ALL_FLAGS);
        FrameSubclass(m_frameId, UiCtlPanelProc, UI_PANEL_DARK);
        FrameSetOpacity(m_frameId, 0);
        CharBlurb kept;
        // Kept lines go through AddLine and not Add, so they send no request for a turn. If there
        // are none, the frame reports itself closed.
        for (u32 index = 0; CharCliEnumBlurbs(&index, &kept);)
            AddLine({kept.text, kept.flags});
        if (!m_lines) FrameNotify(m_frameId, UI_QUEUE_ITEM_NOTIFY_CLOSED);
    }

    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        constexpr f32 MAX_WIDTH = 500;
        *measure.size = FrameMeasure(m_listId, {std::min(measure.maxSize.width, MAX_WIDTH), 0});
    }

    // The two timers follow each other: TIMER_READ starts the fade and sets the item aside at
    // once, and TIMER_FADED, started by FadeOut, has it hidden when the fade is over.
    void OnFrameTimer(const FrameMsgTimer& timer) override {
        if (timer.code == TIMER_READ) FadeOut();
        FrameNotify(m_frameId, timer.code == TIMER_READ ? UI_QUEUE_ITEM_NOTIFY_SET_ASIDE : UI_QUEUE_ITEM_NOTIFY_HIDE);
    }

    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (GmTransientIsDismissal(mouse)) Dismiss();
    }
    // The frame must outlive its closing to receive later blurbs, so it refuses and is only
    // dismissed.
    void OnFrameClose(u32& refuse) override {
        refuse = true;
        Dismiss();
    }

    u32 Dequeue() {  // it leaves in its own way
        FadeOut();
        return false;
    }
    void Add(const UiMsgBlurb& blurb) {
        AddLine(blurb);
        // An active item needs no new turn: Show fades it in again and gives all lines the full
        // reading time.
        if (UiFrameQueueItemIsActive(m_frameId)) return Show();
        // Set before the request, so that the flag is ready whenever the queue answers with Show.
        m_playsSound = true;
        FrameNotify(m_frameId, UI_QUEUE_ITEM_NOTIFY_ENQUEUE);
    }
    void Clear() {
        m_isStale = true;
        FadeOut();
        FrameNotify(m_frameId, UI_QUEUE_ITEM_NOTIFY_SET_ASIDE);
    }

    void AddLine(const UiMsgBlurb& blurb) {
        // The exchange stands first so that it runs for each line. After the flag test it would be
        // skipped for a line with BLURB_CLEAR_FIRST, and the stale mark would then wipe that line
        // when the next one came.
        if (std::exchange(m_isStale, false) || blurb.flags & BLURB_CLEAR_FIRST) {
            CtlFrameListClear(m_listId);
            m_lines = 0;
        }
        m_playsSound |= !m_lines;
        // The count before the increase is the item code, so the first line is item 0. Its bullet
        // is hidden while m_lines is 1 and appears with the second line.
        CtlFrameListAddItem(m_listId, 0, m_lines++, UiCtlProc<CGmBlurbLine>, &blurb);
        // One line alone is no list.
        if (const FrameId bulletId = FrameGetChild(CtlFrameListGetItemFrameId(m_listId, 0), LINE_BULLET))
            FrameShow(bulletId, m_lines > 1);
    }

    // Both are stopped before each change of state; a TIMER_FADED left over from an earlier fade
    // would otherwise hide lines just shown again.
    void StopTimers() const {
        FrameKillTimer(m_frameId, TIMER_READ);
        FrameKillTimer(m_frameId, TIMER_FADED);
    }

    void Show() {
        StopTimers();
        FrameFade(m_frameId, 0, 1, FADE_SECONDS);
        FrameSetTimer(m_frameId, TIMER_READ, SHOWN_SECONDS);
        if (std::exchange(m_playsSound, false)) UiPlaySound(FILE_SOUND_ARRIVAL);
        FrameActivate(m_frameId);
    }

    void FadeOut() const {
        StopTimers();
        FrameFade(m_frameId, 1, 0, FADE_SECONDS);
        FrameSetTimer(m_frameId, TIMER_FADED, FADE_SECONDS);
    }

    // Hides without a fade. The lines stay in the list, and a later blurb shows them again
    // together with its own unless it clears first.
    void Dismiss() const {
        StopTimers();
        UiSetOpacity(m_frameId, 0);
        FrameNotify(m_frameId, UI_QUEUE_ITEM_NOTIFY_CLOSED);
    }

    FrameId m_listId = 0;
    u32 m_lines = 0;
    bool m_isStale = false;  // its lines were cleared, and stay only to fade
    bool m_playsSound = false;

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<UI_QUEUE_ITEM_MSG_ACTIVATE, &CGmBlurb::Show>(), UiOn<UI_QUEUE_ITEM_MSG_DEQUEUE, &CGmBlurb::Dequeue>(),
        UiOn<UI_MSG_BLURB_ADDED, &CGmBlurb::Add>(), UiOn<UI_MSG_BLURBS_CLEARED, &CGmBlurb::Clear>()};
};

}  // namespace

u32 GmBlurbProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGmBlurb>(hdr, msg, out);
}
