#include <algorithm>
#include <cmath>

#include "Base/Str.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharCliMove.h"
#include "Game/UiMsg.h"
#include "Settings/Pref.h"
#include "Text/ConstFont.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlHideUi.h"
#include "Ui/Controls/UiCtlPage.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Core/GmCam.h"
#include "Windows/Observe/ObInternal.h"
#include "Windows/Observe/ObRandomPool.h"
#include "Windows/Observe/Observe.h"

namespace {

constexpr u32 TEXT_CLOSE = 40, TEXT_OBSERVE_GAME = 827;

// ---- Goes on to another game after a while ----

constexpr u32 AUTO_MSG_RESTART = FRAME_MSG_EX;  // counts down anew, if the player wants it
constexpr u32 AUTO_MSG_STOP = AUTO_MSG_RESTART + 1;
constexpr u32 AUTO_NOTIFY_NEXT = FRAME_NOTIFY_EX;  // the time is up

class CObAutoPanel : public CUiCtl {
    enum EChild : i32 { CHILD_CHECK, CHILD_TIME };
    static constexpr f32 SECONDS = 15;

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_CHOOSE = 50512;
        FrameCreate(m_frameId, CTL_BTN_STYLE_TOGGLE | UI_STYLE_IN_LAYOUT, CHILD_CHECK, UiCtlBtnProc,
                    TextEncodeId(TEXT_CHOOSE));
        if (!PrefGetFlag(PREF_FLAG_OBSERVER_NEXT_MATCH)) return;
        CtlBtnSetChecked(Child(CHILD_CHECK), true);
        Start();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_BTN_NOTIFY_CHECKED && notify.notifyId != CTL_BTN_NOTIFY_UNCHECKED) return;
        const bool isChecked = notify.notifyId == CTL_BTN_NOTIFY_CHECKED;
        PrefSetFlag(PREF_FLAG_OBSERVER_NEXT_MATCH, isChecked);
        isChecked ? Start() : Stop();
    }
    void OnFrameUpdate(const FrameMsgUpdate& update) override {
        const f32 before = std::ceil(m_secondsLeft);
        m_secondsLeft = std::max(m_secondsLeft - update.elapsed, 0.0f);
        if (std::ceil(m_secondsLeft) != before) ShowTime();
        if (m_secondsLeft) return;
        Unsubscribe({FRAME_MSG_UPDATE});
        FrameNotify(m_frameId, AUTO_NOTIFY_NEXT);
    }
    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_CHECK);
        room.Top(CHILD_TIME);
    }

    void Stop() const {
        CtlBtnSetChecked(Child(CHILD_CHECK), false);
        Unsubscribe({FRAME_MSG_UPDATE});
        UiDestroyChild(m_frameId, CHILD_TIME);
    }
    void Restart() {
        if (CtlBtnIsChecked(Child(CHILD_CHECK))) Start();
    }
    void Start() {
        m_secondsLeft = SECONDS;
        if (!Child(CHILD_TIME)) {
            FrameCreate(m_frameId, CTLTEXT_STYLE_CENTER | UI_STYLE_IN_LAYOUT, CHILD_TIME, CtlTextProc);
            FrameSetTextStyle(Child(CHILD_TIME), TEXT_STYLE_HEADER_1);
        }
        ShowTime();
        Subscribe({FRAME_MSG_UPDATE});
    }
    void ShowTime() const {
        constexpr u32 TEXT_NEXT_GAME = 50511, TEXT_MINUTES_SECONDS = 1130;
        const u32 seconds = static_cast<u32>(std::ceil(m_secondsLeft));
        char16_t digits[2][8];
        StrPrintf(digits[0], u"%02i", seconds / 60);
        StrPrintf(digits[1], u"%02i", seconds % 60);
        const char16_t* text = TextConcatIdArgs(TextEncodeId(TEXT_NEXT_GAME), TEXT_LITERAL, {{TEXT_STR1, u" "}});
        text = TextConcatIdArgs(text, TEXT_MINUTES_SECONDS, {{TEXT_STR1, digits[0]}, {TEXT_STR2, digits[1]}});
        CtlTextSetCodedText(Child(CHILD_TIME), text);
    }

    f32 m_secondsLeft = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<AUTO_MSG_RESTART, &CObAutoPanel::Restart>(),
                                             UiOn<AUTO_MSG_STOP, &CObAutoPanel::Stop>()};
};

// ---- The window ----

ObRandomPool s_pool;  // remembers from window to window what was offered

class CObGameSelect : public CUiCtl {
    enum EChild : i32 { CHILD_HEADER, CHILD_LIST, CHILD_EMPTY, CHILD_CLOSE, CHILD_OBSERVE, CHILD_AUTO };
    static constexpr f32 REFRESH_SECONDS = 15;

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_CHOOSE = 831, TEXT_NO_GAMES = 832;
        AddText(CHILD_HEADER, TEXT_CHOOSE);
        FrameCreate(m_frameId, FRAME_STYLE_HIDDEN | UI_STYLE_IN_LAYOUT, CHILD_LIST, ObGameListProc);
        FrameSubclass(AddView(CHILD_EMPTY, CtlTextProc, TextEncodeId(TEXT_NO_GAMES)), UiCtlPanelProc);
        AddButton(CHILD_CLOSE, TEXT_CLOSE);
        AddButton(CHILD_OBSERVE, TEXT_OBSERVE_GAME);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_AUTO, UiCtlProc<CObAutoPanel>);
        EnableObserve();
        Refresh();
    }
    void OnFrameTimer(const FrameMsgTimer&) override { Refresh(); }
    void Refresh() const {
        MissionCliObserveRequestList();
        FrameRestartTimer(m_frameId, 0, REFRESH_SECONDS);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const auto is = [&](EChild child, u32 notifyId) {
            return notify.childCode == child && notify.notifyId == notifyId;
        };
        if (is(CHILD_CLOSE, CTL_BTN_NOTIFY_CLICK)) return FrameClose(m_frameId);
        if (is(CHILD_OBSERVE, CTL_BTN_NOTIFY_CLICK)) Observe(m_gameKey);
        if (is(CHILD_LIST, OB_LIST_NOTIFY_COLLAPSE)) s_pool.Exclude(Collect(OB_GAMES_COLLAPSED));
        if (is(CHILD_LIST, OB_LIST_NOTIFY_ACTIVATE)) CtlBtnClick(Child(CHILD_OBSERVE));
        if (is(CHILD_LIST, OB_LIST_NOTIFY_SELECT)) Select(notify.param.Value());
        if (!is(CHILD_AUTO, AUTO_NOTIFY_NEXT)) return;
        const u32 gameKey = s_pool.Pick();
        if (!gameKey || !MissionCliObserveFind(gameKey)) return (void)Send(CHILD_AUTO, AUTO_MSG_RESTART);
        Observe(gameKey);  // the list keeps what the player has chosen there
    }
    void Arrange(CUiRoom& room) override {
        const f32 line = FrameGetTextHeight(m_frameId);
        room.Top(CHILD_HEADER);
        room.Gap(line);
        room.Top(CHILD_AUTO);
        room.Gap(line);
        for (const i32 button : {CHILD_CLOSE, CHILD_OBSERVE})
            room.BottomRight(button, {.minWidth = 120});
        room.EndRow(FRAME_MARGIN_BOTTOM);
        room.Rest(IsShown(CHILD_LIST) ? CHILD_LIST : CHILD_EMPTY);
    }

    // ---- The games ----

    std::vector<u32> Collect(u32 games) const {
        std::vector<u32> keys;
        Send(CHILD_LIST, OB_LIST_MSG_COLLECT, games, &keys);
        return keys;
    }
    void Rebuild() {
        const u32 chosen = m_gameKey;
        const std::vector<u32> old = Collect(OB_GAMES_ALL);
        for (const u32 gameKey : old)
            if (!MissionCliObserveFind(gameKey)) Send(CHILD_LIST, OB_LIST_MSG_REMOVE, gameKey);
        for (u32 i = 0; const MissionObserve* const game = MissionCliObserveGetByIndex(i); ++i)
            if (!std::ranges::count(old, game->gameKey)) Send(CHILD_LIST, OB_LIST_MSG_ADD, game);
        s_pool.Exclude(Collect(OB_GAMES_COLLAPSED));
        s_pool.Merge(Collect(OB_GAMES_EXPANDED));
        if (!m_gameKey) Send(CHILD_LIST, OB_LIST_MSG_SELECT_FIRST);
        if (chosen && m_gameKey != chosen) FrameInvalidatePresses(Child(CHILD_OBSERVE));  // which is over
        const bool hasGames = MissionCliObserveGetCount();
        FrameShow(Child(CHILD_LIST), hasGames);
        FrameShow(Child(CHILD_EMPTY), !hasGames);
        Rearrange();
    }
    void Select(u32 gameKey) {
        m_gameKey = gameKey;
        EnableObserve();
    }
    void EnableObserve() const { Enable(CHILD_OBSERVE, m_gameKey && !m_isAsking); }
    void Observe(u32 gameKey) {
        if (m_isAsking || !MissionCliObserveFind(gameKey)) return;  // a new table is on its way
        m_isAsking = true;
        EnableObserve();
        MissionCliObserveJoin(gameKey);
    }
    void OnAnswered() {  // the way there begins, or the game has ended
        m_isAsking = false;
        EnableObserve();
        Send(CHILD_AUTO, AUTO_MSG_RESTART);
    }

    void OnReopened() const { Send(CHILD_AUTO, AUTO_MSG_STOP); }

    u32 m_gameKey = 0;  // that is chosen, 0 none
    bool m_isAsking = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<OB_SELECT_MSG_REOPENED, &CObGameSelect::OnReopened>(),
                                             UiOn<UI_MSG_OBSERVE_ANSWERED, &CObGameSelect::OnAnswered>(),
                                             UiOn<UI_MSG_OBSERVE_TABLE_CHANGED, &CObGameSelect::Rebuild>()};
};

// ---- For one who watches ----

class CObCameraPanel : public CUiCtl {
    enum EChild : i32 { CHILD_AUTOMATIC, CHILD_HIDE_UI };
    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_FOLLOW = 828;
        FrameCreate(m_frameId, CTL_BTN_STYLE_TOGGLE | UI_STYLE_IN_LAYOUT, CHILD_AUTOMATIC, UiCtlBtnProc,
                    TextEncodeId(TEXT_FOLLOW));
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_HIDE_UI, UiCtlHideUiProc);
        CtlBtnSetChecked(Child(CHILD_AUTOMATIC),
                         GmCamGetMode(GM_CAM_MODE_OBSERVE_AUTO) && PrefGetFlag(PREF_FLAG_OBSERVER_CAMERA));
        CtlBtnSetChecked(Child(CHILD_HIDE_UI), PrefGetFlag(PREF_FLAG_OBSERVER_HIDE_UI));
    }
    void AddPanel() const {  // which lies behind the children
        FrameSubclass(m_frameId, UiCtlPanelProc, UI_PANEL_DARK);
        FrameSubclass(m_frameId, UiCtlFadeOnHoverProc);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_BTN_NOTIFY_CHECKED && notify.notifyId != CTL_BTN_NOTIFY_UNCHECKED) return;
        const bool isChecked = notify.notifyId == CTL_BTN_NOTIFY_CHECKED;
        if (notify.childCode == CHILD_HIDE_UI) return PrefSetFlag(PREF_FLAG_OBSERVER_HIDE_UI, isChecked);
        CharCliSendCameraFlag(isChecked);
        GmCamSetMode(GM_CAM_MODE_OBSERVE_AUTO, isChecked);
        PrefSetFlag(PREF_FLAG_OBSERVER_CAMERA, isChecked);
    }
    void Arrange(CUiRoom& room) override {
        room.FitWidth(130);
        room.Top(CHILD_AUTOMATIC);
        room.Top(CHILD_HIDE_UI);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_POST_CREATE, &CObCameraPanel::AddPanel>()};
};

}  // namespace

u32 ObGameSelectProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CObGameSelect>(hdr, msg, out);
}

u32 ObCameraPanelProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CObCameraPanel>(hdr, msg, out);
}
