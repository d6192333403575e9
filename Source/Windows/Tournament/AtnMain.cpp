/*
 * Runs the tournament window, which shows either a page with the list of tournaments or the
 * parties of one of them. The page reports its buttons to the window through notifications, and
 * AtnMainSetTournament makes every switch between the two views. While parties are shown, a timer
 * requests them again and again, and incoming messages refresh whichever view is up. Refreshing
 * the parties can close the window, which dictates the order of several steps.
 */
#include "Windows/Tournament/AtnMain.h"

#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharCli.h"
#include "Settings/Pref.h"
#include "Windows/Core/GmContext.h"
#include "Windows/Core/GmViewWindows.h"
#include "Windows/Party/PtSearchInternal.h"
#include "Windows/Tournament/AtnInternal.h"

namespace {

// ---- The page with the list ----

enum EPageNotify : u32 {
    PAGE_NOTIFY_CLOSE = FRAME_NOTIFY_EX,
    PAGE_NOTIFY_OPEN,  // param: tournament id
};

// Wraps the list and two buttons, remembers the selected tournament and leaves it to the window to
// act on it.
class CAtnTournamentPage : public CUiCtl {
    enum EChild : i32 { BTN_CLOSE, BTN_OPEN, CHILD_LABEL, CHILD_LIST };

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_CLOSE = 40, TEXT_LABEL = 59773, TEXT_OPEN = 59774;
        AddButton(BTN_OPEN, TEXT_OPEN);
        AddButton(BTN_CLOSE, TEXT_CLOSE);
        // Matches m_selected, which is 0 until the list reports a selection.
        Enable(BTN_OPEN, false);
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_LABEL, CtlTextProc, TextEncodeId(TEXT_LABEL));
        FrameCreate(m_frameId, 0, CHILD_LIST, AtnTournamentListProc);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == BTN_CLOSE && notify.notifyId == CTL_BTN_NOTIFY_CLICK) {
            FrameNotify(m_frameId, PAGE_NOTIFY_CLOSE);
        } else if (notify.childCode == BTN_OPEN && notify.notifyId == CTL_BTN_NOTIFY_CLICK) {
            FrameNotify(m_frameId, PAGE_NOTIFY_OPEN, m_selected);
        } else if (notify.childCode == CHILD_LIST && notify.notifyId == SEARCH_LIST_NOTIFY_ACTIVATE) {
            // Activating a row clicks the button, so both ways of opening run through the same
            // notification.
            if (m_selected) CtlBtnClick(Child(BTN_OPEN));
        } else if (notify.childCode == CHILD_LIST && notify.notifyId == SEARCH_LIST_NOTIFY_SELECT) {
            // A selection of 0 means none and disables the button again.
            m_selected = notify.param.Value();
            Enable(BTN_OPEN, m_selected);
        }
    }
    void Arrange(CUiRoom& room) override {
        const f32 line = FrameGetTextHeight(m_frameId);
        room.Top(CHILD_LABEL);
        room.Gap(line);
        // Close is placed first and so ends up outermost on the right, with Open beside it.
        for (const i32 button : {BTN_CLOSE, BTN_OPEN})
            room.BottomRight(button, {.minWidth = 120});
        room.EndRow(FRAME_MARGIN_BOTTOM);
        room.Inset(line, FRAME_MARGIN_BOTTOM);
        // Takes what the calls above have left, so it has to come last.
        room.Rest(CHILD_LIST);
    }

    // The page accepts the list's own message ids and passes them on, so the window need not know
    // the list inside.
    void Refill() const { Send(CHILD_LIST, ATN_LIST_MSG_REFILL); }
    void MarkJoined() const { Send(CHILD_LIST, ATN_LIST_MSG_MARK_JOINED); }

    u32 m_selected = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ATN_LIST_MSG_REFILL, &CAtnTournamentPage::Refill>(),
                                             UiOn<ATN_LIST_MSG_MARK_JOINED, &CAtnTournamentPage::MarkJoined>()};
};
constexpr FrameMsgProc AtnTournamentPageProc = UiCtlProc<CAtnTournamentPage>;

// ---- The window ----

class CAtnMain : public CUiCtl {
    enum EChild : i32 { CHILD_PARTIES, CHILD_LIST };
    static constexpr u32 TIMER = 0;
    static constexpr f32 REQUEST_SECONDS = 5;

    // Which child is visible is the only record of the current view, so code that depends on it
    // must run after Show.
    bool ShowsParties() const { return IsShown(CHILD_PARTIES); }

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 TEXT_TITLE = 63120;
        // Both children must exist before AtnMainSetTournament, which shows one and hides the
        // other.
        FrameCreate(m_frameId, 0, CHILD_LIST, AtnTournamentPageProc);
        FrameCreate(m_frameId, 0, CHILD_PARTIES, AtnViewPartiesProc);
        // The parameter is optional: without an agent, or if the agent has no name, the general
        // title is used.
        const auto* const agentId = createParam.As<const u32>();
        const char16_t* const name = agentId ? CharCliAgentGetName(*agentId) : nullptr;
        FrameSetTitle(m_frameId, name ? name : TextEncodeId(TEXT_TITLE));
        FrameBroadcastMsg(UI_MSG_TOURNAMENT_WINDOW, true);
        AtnMainSetTournament(0, 0);
    }
    void OnFrameDestroy() override { FrameBroadcastMsg(UI_MSG_TOURNAMENT_WINDOW, false); }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // The page's notifications start at the same value as those of the parties, so
        // PAGE_NOTIFY_CLOSE equals ATN_PARTIES_NOTIFY_BACK. The child has to be told apart first,
        // and the return keeps a page notification out of the switch below.
        if (notify.childCode == CHILD_LIST) {
            if (notify.notifyId == PAGE_NOTIFY_CLOSE) FrameClose(m_frameId);
            if (notify.notifyId == PAGE_NOTIFY_OPEN) AtnMainSetTournament(notify.param.Value(), 0);
            return;
        }
        switch (notify.notifyId) {
            case ATN_PARTIES_NOTIFY_BACK:
                return AtnMainSetTournament(0, 0);
            case ATN_PARTIES_NOTIFY_CLOSE:
                return FrameClose(m_frameId);
            case ATN_PARTIES_NOTIFY_INSTANCE:
                // Choosing an instance goes the whole way again with the same tournament, which
                // also requests the parties of that instance.
                return AtnMainSetTournament(m_tournId, notify.param.Value());
            case ATN_PARTIES_NOTIFY_VIEW_MODE:
                Send(CHILD_PARTIES, ATN_PARTIES_MSG_SET_VIEW_MODE, notify.param);
                return RefreshParties();
        }
    }
    void OnFrameTimer(const FrameMsgTimer&) override { AtnMainRequestParties(); }
    void Arrange(CUiRoom& room) override { room.Rest(ShowsParties() ? CHILD_PARTIES : CHILD_LIST); }

    void RestartTimer() const { FrameRestartTimer(m_frameId, TIMER, REQUEST_SECONDS); }
    void AtnMainRequestParties() const {
        // Nothing is requested while the list is up, but the timer is restarted all the same, so
        // the cycle never stops.
        if (ShowsParties()) MissionCliRequestTournamentParties(m_tournId, m_instanceId);
        RestartTimer();
    }
    // When their tournament is gone, the parties may close the window: nothing may follow these two.
    void RefreshParties() const {
        // Done before the message, since the window may be gone after it. It also puts the next
        // request a full 5 seconds after this refresh.
        RestartTimer();
        if (ShowsParties()) Send(CHILD_PARTIES, ATN_PARTIES_MSG_REFRESH);
    }
    void AtnMainRefresh() const {
        if (ShowsParties()) return Send(CHILD_PARTIES, ATN_PARTIES_MSG_TOURNAMENT_DATA);
        Send(CHILD_LIST, ATN_LIST_MSG_REFILL);
        // Follows the refill, so that the marks are set on the new rows.
        Send(CHILD_LIST, ATN_LIST_MSG_MARK_JOINED);
    }

    u32 IsOpen() const { return true; }
    void ShowTournament(const u32& tournamentId) {
        AtnMainSetTournament(tournamentId, 0);
        // Sent only if the tournament was found; otherwise the list is already showing and there
        // is no way back to hide.
        if (ShowsParties()) Send(CHILD_PARTIES, ATN_PARTIES_MSG_SHOW_BACK, false);
    }
    void OnBattles() const {
        if (!ShowsParties()) Send(CHILD_LIST, ATN_LIST_MSG_MARK_JOINED);
    }
    void OnTournaments() const {
        // The refresh may destroy this object, so the id is copied to a local that can still be
        // tested afterwards.
        const FrameId frameId = m_frameId;
        AtnMainRefresh();
        if (FrameIsValid(frameId)) RefreshParties();
    }
    void OnParties(const UiMsgTournamentParties& parties) const {
        // News about another tournament or instance is ignored: with instance 2 shown, a message
        // for instance 1 changes nothing.
        if (parties.tournamentId == m_tournId && parties.instance == m_instanceId) RefreshParties();
    }

    void AtnMainSetTournament(u32 tournamentId, u32 instance) {  // 0: back to the list
        // An id that isn't known leads to the list, just as 0 does. The two id members then keep
        // their old values, which is why requests and refreshes check ShowsParties first.
        const MissionTournament* const tournament = MissionCliGetTournament(tournamentId);
        if (tournament) {
            // Set before AtnMainSelectInstance, which looks up the last and the joined instance by
            // this member.
            m_tournId = tournamentId;
            Send(CHILD_PARTIES, ATN_PARTIES_MSG_SET_TOURNAMENT, tournamentId);
            AtnMainSelectInstance(*tournament, instance);
        }
        // The views are switched before the request, which is sent only if the parties are
        // visible.
        Show(CHILD_PARTIES, tournament);
        Show(CHILD_LIST, !tournament);
        AtnMainRequestParties();
        AtnMainRefresh();
        RefreshParties();
    }
    void AtnMainSelectInstance(const MissionTournament& tournament, u32 instance) {  // 0: the one that was shown last
        u32& last = GmContextGet().tournamentInstances[m_tournId];
        if (!instance) instance = last;
        // Instances count from 1. With 3 instances, a request for 0 and a remembered 5, the 5 is
        // out of range, so the joined instance is taken, or 1 if that is 0.
        if (!instance || instance > tournament.instanceCount)
            instance = std::max(MissionCliGetJoinedTournamentInstance(m_tournId), 1u);
        // Writes through the reference, so the choice is remembered for this tournament outside
        // the window.
        m_instanceId = last = instance;
        Send(CHILD_PARTIES, ATN_PARTIES_MSG_SET_INSTANCE, instance);
        Send(CHILD_PARTIES, ATN_PARTIES_MSG_SET_VIEW_MODE, PrefGetValue(PREF_VALUE_AUTO_TOURN_PARTY_SORT));
    }

    u32 m_tournId = 0;
    u32 m_instanceId = 0;  // of it, that is shown

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<AUTO_TOURN_MSG_SHOW, &CAtnMain::ShowTournament>(),
                                             UiOn<UI_MSG_TOURNAMENT_QUERY, &CAtnMain::IsOpen>(),
                                             UiOn<UI_MSG_BATTLES_CHANGED, &CAtnMain::OnBattles>(),
                                             UiOn<UI_MSG_TOURNAMENTS_READY, &CAtnMain::OnTournaments>(),
                                             UiOn<UI_MSG_TOURNAMENT_PARTIES_CHANGED, &CAtnMain::OnParties>()};
};

}  // namespace

u32 AtnMainProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAtnMain>(hdr, msg, out);
}
