#include <optional>

#include "Base/Time.h"
#include "Frame/Controls/CtlEdit.h"
#include "Frame/Controls/CtlView.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Game/Char/CharCli.h"
#include "Game/GmText.h"
#include "Game/Party/PartyCli.h"
#include "Game/Party/PartyEnter.h"
#include "Text/ConstMission.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDivider.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlEdit.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "View/AvApi.h"
#include "Windows/Hud/GmStartMenuBase.h"
#include "Windows/Party/PtInternal.h"

namespace {

bool CanLead() {
    return PartyCliIsLeader() && !PartyCliIsBusy();
}

// ---- The members, and the line that invites more ----

enum EMembersNotify : u32 {
    MEMBERS_NOTIFY_SELECTION = FRAME_NOTIFY_EX,  // param PartySelection
    MEMBERS_NOTIFY_SIZE,
};

class CPtFormationMembers : public CUiCtl {
    enum EChild : i32 { CHILD_ROSTER, CHILD_INVITE, CHILD_NAME };

    void OnFrameCreate(FrameParam) override {
        constexpr u32 NAME_STYLES = CTL_EDIT_STYLE_ALPHA | CTL_EDIT_STYLE_NUMERIC | CTL_EDIT_STYLE_MULTIWORD |
                                    CTL_EDIT_STYLE_LOWERCASE | CTL_EDIT_STYLE_UPPERCASE | CTL_EDIT_STYLE_ENABLE_IME;
        PtCreateView(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_ROSTER, UI_STYLE_IN_LAYOUT, PtRosterProc, PT_OWN_PARTY);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_INVITE, PtActionBtnProc, PARTY_BUTTON_INVITE);
        CtlEditSetMaxChars(FrameCreate(m_frameId, NAME_STYLES | FRAME_STYLE_PARENT_SIZE, CHILD_NAME, UiCtlEditProc),
                           CHAR_NAME_CHARS);
        UpdateInvite();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_NAME) return OnNameNotify(notify);
        if (notify.childCode == CHILD_INVITE) {
            if (notify.notifyId != PT_BUTTON_NOTIFY_PRESSED) return;
            Invite();
            if (FrameHasFocus(Child(CHILD_NAME))) FrameSetFocus(0);
        } else if (notify.notifyId == ROSTER_NOTIFY_SELECTION) {
            FrameNotify(m_frameId, MEMBERS_NOTIFY_SELECTION, notify.param);
        } else if (notify.notifyId == CTL_VIEW_NOTIFY_CONTENT && Ask(CHILD_ROSTER, ROSTER_MSG_TAKE_LAYOUT_CHANGED)) {
            FrameNotify(m_frameId, MEMBERS_NOTIFY_SIZE);
        }
    }
    void Arrange(CUiRoom& room) override {
        room.BottomLeft(CHILD_INVITE);
        room.Place(CHILD_NAME, FRAME_MARGIN_FILL_H | FRAME_MARGIN_BOTTOM);
        room.EndRow(FRAME_MARGIN_BOTTOM);
        room.Inset(2, FRAME_MARGIN_BOTTOM);
        room.Rest(CHILD_ROSTER);
    }

    void OnNameNotify(const FrameMsgNotify& notify) {
        switch (notify.notifyId) {
            case CTL_EDIT_NOTIFY_BLUR:
                if (!FrameIsHovered(Child(CHILD_INVITE))) CtlEditSetText(notify.frameId, u"");  // else it is needed now
                [[fallthrough]];
            case CTL_EDIT_NOTIFY_CHANGED:
                return UpdateInvite();
            case CTL_EDIT_NOTIFY_ENTER:
                Send(CHILD_INVITE, PT_BUTTON_MSG_PRESS);
                [[fallthrough]];
            case CTL_EDIT_NOTIFY_ESCAPE:
            case CTL_EDIT_NOTIFY_TAB:
                return FrameSetFocus(0);
        }
    }

    static bool MayInvite() {
        const MissionRow& row = ConstMissionGetData(MissionCliGetMapId());
        return CanLead() &&
               (MissionCliGetMapCategory() == MISSION_CATEGORY_GUILD_HALL ||
                (PtGetPartySize(PT_OWN_PARTY) < row.maxParty && PartyCliGetPlayerCount(PT_OWN_PARTY) < row.maxPlayers));
    }
    void OnMembership(const u32& party) const {
        if (party == PT_OWN_PARTY) UpdateInvite();
    }
    void UpdateInvite() const {
        if (!Child(CHILD_INVITE) || !Child(CHILD_NAME)) return;
        u32 playerId = 0;
        const u32 target = AvGetTarget();
        const bool hasGuest = target && PtCanInviteAgent(target, &playerId);
        const bool mayInvite = MayInvite(), couldInvite = IsShown(CHILD_INVITE);
        Show(CHILD_INVITE, mayInvite);
        Show(CHILD_NAME, mayInvite);
        Enable(CHILD_INVITE, mayInvite && (hasGuest || CtlEditGetTextLength(Child(CHILD_NAME))));
        CtlEditSetHintText(Child(CHILD_NAME), !hasGuest  ? nullptr
                                              : playerId ? PtGetPlayerName(playerId)
                                                         : PtGetAgentName(target));
        if (mayInvite != couldInvite) FrameNotify(m_frameId, MEMBERS_NOTIFY_SIZE);
    }
    void Invite() {
        constexpr u32 PAUSE_MS = 1000;
        if (m_lastInviteMs && TimeGetMs() - *m_lastInviteMs < PAUSE_MS) return;
        m_lastInviteMs = TimeGetMs();
        char16_t name[CHAR_NAME_CHARS];
        CtlEditGetText(Child(CHILD_NAME), arrsize(name), name);
        if (name[0])
            PartyCliInviteByName(name);
        else if (AvGetTarget())
            PtInviteAgent(AvGetTarget());
        CtlEditSetText(Child(CHILD_NAME), u"");
        UpdateInvite();
    }

    std::optional<u32> m_lastInviteMs;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_TARGET_CHANGED, &CPtFormationMembers::UpdateInvite>(),
                                             UiOn<UI_MSG_PARTY_LEADER_CHANGED, &CPtFormationMembers::UpdateInvite>(),
                                             UiOn<UI_MSG_PARTY_LOCK_CHANGED, &CPtFormationMembers::UpdateInvite>(),
                                             UiOn<UI_MSG_PARTY_INVITE_OUT_ADDED, &CPtFormationMembers::UpdateInvite>(),
                                             UiOn<UI_MSG_PARTY_INVITE_REMOVED, &CPtFormationMembers::UpdateInvite>(),
                                             PtOnMembership<&CPtFormationMembers::OnMembership>()};
};

// ---- The window ----

u32 GetEnterText() {
    constexpr u32 TEXT_CHOOSE = 1214, TEXT_CHALLENGE = 36701, TEXT_MISSION = 31437, TEXT_BATTLE = 31436,
                  TEXT_TEAM_BATTLE = 61768, TEXT_GUILD_BATTLE = 61767;
    constexpr u32 CATEGORY_CHALLENGE = 9;
    const u32 category = MissionCliGetMapCategory(), flags = MissionCliGetMapFlags();
    if (flags & MISSION_FROM_LIST) return TEXT_CHOOSE;
    if (PtIsQueueOutpost()) return category == MISSION_CATEGORY_GUILD_HALL ? TEXT_GUILD_BATTLE : TEXT_TEAM_BATTLE;
    return category == CATEGORY_CHALLENGE ? TEXT_CHALLENGE : flags & MISSION_TEAMS ? TEXT_BATTLE : TEXT_MISSION;
}

void ShowBattleGuide(u32 show) {
    FrameBroadcastMsg(UI_MSG_BATTLE_GUIDE_SHOW, &show);
}

class CPtFormationWindow : public CUiCtl {
    enum EChild : i32 {
        CHILD_ENTER,
        CHILD_REMOVE,
        CHILD_LEAVE,
        CHILD_SEARCH = 4,
        CHILD_DIVIDER = 6,
        CHILD_MODE,
        CHILD_MEMBERS,
        CHILD_JOIN,
        CHILD_ASK_SERVER,
        CHILD_ASK_SMALL_PARTY,
    };

    void OnFrameCreate(FrameParam) override {
        if (PtMapHasEnterButton())
            FrameSetClassFlags(AddButton(CHILD_ENTER, GetEnterText()), UiCtlBtnProc,
                               UI_BTN_SMALL | UI_BTN_WIDTH_100 | UI_BTN_SLIDES, 0);
        if (GmStartMenuIsItemVisible(START_MENU_PARTY_SEARCH)) CreateAction(CHILD_SEARCH, PARTY_BUTTON_SEARCH);
        if (PtMapAllowsParty()) {
            // The lists come last: what they say as they fill is for the others.
            CreateAction(CHILD_REMOVE, PARTY_BUTTON_REMOVE);
            CreateAction(CHILD_LEAVE, PARTY_BUTTON_LEAVE);
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | UI_DIVIDER_STYLE_HEAVY | FRAME_STYLE_HIDDEN, CHILD_DIVIDER,
                        UiCtlDividerProc);
            CreatePanel(CHILD_MEMBERS, UiCtlProc<CPtFormationMembers>);
            CreatePanel(CHILD_JOIN, PtJoinProc);
            ShowJoinPanel(PartyCliGetInvitation(true, 0));
        }
        Update();
    }
    void CreateAction(EChild child, EPtButtonType type) const {
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, child, PtActionBtnProc, type);
    }
    void CreatePanel(EChild child, FrameMsgProc proc) const {
        FrameSubclass(FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, child, proc), UiCtlPanelProc);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const auto is = [&](EChild child, u32 notifyId) {
            return notify.childCode == child && notify.notifyId == notifyId;
        };
        if (is(CHILD_ENTER, CTL_BTN_NOTIFY_CLICK)) OnEnterPressed();
        if (is(CHILD_ASK_SERVER, DLG_MSG_NOTIFY_BTN_6)) RequestEntry(false);
        if (is(CHILD_ASK_SMALL_PARTY, DLG_MSG_NOTIFY_BTN_6)) RequestEntry(true);
        if (is(CHILD_JOIN, ROSTER_NOTIFY_OCCUPIED)) ShowJoinPanel(notify.param.Value());
        if (is(CHILD_MEMBERS, MEMBERS_NOTIFY_SELECTION)) Send(CHILD_REMOVE, PT_BUTTON_MSG_SET_SELECTION, notify.param);
        if (is(CHILD_MEMBERS, MEMBERS_NOTIFY_SIZE) || is(CHILD_REMOVE, PT_BUTTON_NOTIFY_STATE) ||
            is(CHILD_LEAVE, PT_BUTTON_NOTIFY_STATE)) {
            Rearrange();
            FrameNotify(m_frameId, FORMATION_NOTIFY_SIZE);
        }
    }
    void Arrange(CUiRoom& room) override {
        const f32 gap = FrameGetTextHeight(m_frameId) / 2;
        if (IsShown(CHILD_MODE)) {
            room.Gap(gap);
            room.Top(CHILD_MODE);
        }
        if (IsShown(CHILD_JOIN)) {
            for (const i32 child : {CHILD_JOIN, CHILD_DIVIDER}) {
                room.Inset(gap, FRAME_MARGIN_BOTTOM);
                room.Bottom(child);
            }
        }
        for (const i32 button : {CHILD_SEARCH, CHILD_ENTER, CHILD_LEAVE, CHILD_REMOVE}) {
            room.BottomMiddle(button, {.minWidth = 120});
            // Its place stays free: none of the others comes to where the pointer rests.
            if (Child(button) && !IsShown(button) && !PartyCliIsBusy())
                room.Inset(FrameMeasure(Child(button), {}).height, FRAME_MARGIN_BOTTOM);
        }
        room.Rest(CHILD_MEMBERS);
    }

    u32 GetPlacement() const {
        return !PtMapAllowsParty()   ? PT_PLACEMENT_BUTTONS_ONLY
               : IsShown(CHILD_JOIN) ? PT_PLACEMENT_INVITED
                                     : PT_PLACEMENT_FORMATION;
    }
    f32 GetListHeight() const { return Child(CHILD_MEMBERS) ? FrameMeasure(Child(CHILD_MEMBERS), {}).height : 0; }

    void Update() const {
        Show(CHILD_ENTER, CanLead());
        Enable(CHILD_ENTER, !m_isSelecting && !m_isPending);
        Show(CHILD_SEARCH, !PartyCliIsBusy());
        const bool hasMode = PtMapAllowsParty() && CharCliGetModeOption();
        if (hasMode && !Child(CHILD_MODE)) FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_MODE, PtModeBarProc);
        if (!hasMode) UiDestroyChild(m_frameId, CHILD_MODE);
        Enable(CHILD_MODE, CanLead());
        Send(CHILD_MODE, MODE_BAR_MSG_REFRESH);
        Rearrange();
        FrameNotify(m_frameId, FORMATION_NOTIFY_SIZE);
    }
    void ShowJoinPanel(bool isShown) const {
        Show(CHILD_JOIN, isShown);
        Show(CHILD_DIVIDER, isShown);
        FrameNotify(m_frameId, FORMATION_NOTIFY_JOIN_PANEL);
    }

    // ---- Into a mission or a battle ----

    void OnEnterPressed() {
        constexpr u32 TEXT_SMALL_PARTY = 1223;
        const MissionRow& row = ConstMissionGetData(MissionCliGetMapId());
        const u32 size = PtGetPartySize(PT_OWN_PARTY);
        if (!(row.flags & MISSION_ASK_SMALL_PARTY) || row.flags & MISSION_NO_PARTY_FORMING || size >= row.fullParty)
            return RequestEntry(true);
        UiAsk(m_frameId, CHILD_ASK_SMALL_PARTY, DLG_MSG_STYLE_IMAGE_0,
              TextEncodeIdArgs(TEXT_SMALL_PARTY,
                               {{TEXT_CODED1, TextEncodeId(row.name)}, {TEXT_NUM1, row.maxParty}, {TEXT_NUM2, size}}));
    }
    void RequestEntry(bool isFirst) {
        const bool asksForList =
            !PtIsQueueOutpost() && !PartyCliIsEntering() && MissionCliGetMapFlags() & MISSION_FROM_LIST;
        (asksForList ? m_isSelecting : m_isPending) = true;
        if (asksForList)
            PartyCliRequestMissionList();
        else if (PtIsQueueOutpost())
            (PartyCliIsActive() ? PartyCliRequestDeactivate : PartyCliRequestActivate)();
        else if (PartyCliIsEntering())
            PartyCliCancelEnter();
        else
            PartyCliEnterMission(isFirst);
        Update();
    }
    void SetSelecting(bool isSelecting) {
        m_isSelecting = isSelecting;
        Update();
    }
    void OnMissionList(const UiMsgMissionList& missions) {
        m_isSelecting = true;
        m_isPending = false;
        FrameNotify(m_frameId, FORMATION_NOTIFY_MISSION_LIST, missions.list);
        Update();
    }
    void OnMissionChosen(const u32 (&choice)[2]) {
        const auto& [mission, foes] = choice;
        m_isSelecting = false;
        m_isPending = mission < MISSIONS;
        if (m_isPending) PartyCliEnterMissionAt(mission, foes, false);
        Update();
    }
    void OnEnterAnswer(const UiMsgPartyEnterAnswer& answer) {
        if (PartyCliIsLeader() && answer.kind != PARTY_ANSWER_REFUSED)
            DlgMsgInvalidatePresses(
                UiAsk(m_frameId, CHILD_ASK_SERVER, DLG_MSG_STYLE_IMAGE_0, GameShowText(answer.text)));
        m_isSelecting = false;  // no list will come
        EndWaiting();
    }
    void OnRefused() {
        m_pendingBattle = 0;
        m_isSelecting = false;
        EndWaiting();
    }
    void EndWaiting() {
        m_isPending = false;
        Update();
    }
    void JoinBattle(const u32& battleKey) {
        if (m_isPending) return;
        if (PartyCliIsActive()) {
            m_isPending = true;
            PartyCliJoinBattleByKey(battleKey);
            ShowBattleGuide(false);
        } else if (Child(CHILD_ENTER)) {
            m_pendingBattle = battleKey;
            Send(CHILD_ENTER, CTL_BTN_MSG_CLICK);
        }
        Update();
    }
    void OnActiveChanged(const u32& isActive) {
        const u32 battleKey = std::exchange(m_pendingBattle, 0);
        m_isPending = battleKey != 0;
        if (battleKey)
            PartyCliJoinBattleByKey(battleKey);
        else if (isActive)
            ShowBattleGuide(true);
        Update();
    }

    u32 m_pendingBattle = 0;     // to be joined when the party has become active
    bool m_isSelecting = false;  // the list of missions is open, or has been asked for
    bool m_isPending = false;    // the server's answer

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FORMATION_MSG_GET_PLACEMENT, &CPtFormationWindow::GetPlacement>(),
                                             UiOn<FORMATION_MSG_GET_LIST_HEIGHT, &CPtFormationWindow::GetListHeight>(),
                                             UiOn<FORMATION_MSG_MISSION_CHOSEN, &CPtFormationWindow::OnMissionChosen>(),
                                             UiOn<FORMATION_MSG_SELECTING, &CPtFormationWindow::SetSelecting>(),
                                             UiOn<UI_MSG_MISSION_LIST, &CPtFormationWindow::OnMissionList>(),
                                             UiOn<UI_MSG_PARTY_ACTIVE_CHANGED, &CPtFormationWindow::OnActiveChanged>(),
                                             UiOn<UI_MSG_PARTY_REFUSED, &CPtFormationWindow::OnRefused>(),
                                             UiOn<UI_MSG_PARTY_LOCK_CHANGED, &CPtFormationWindow::EndWaiting>(),
                                             UiOn<UI_MSG_PARTY_ENTER_ANSWER, &CPtFormationWindow::OnEnterAnswer>(),
                                             UiOn<UI_MSG_BATTLE_JOIN, &CPtFormationWindow::JoinBattle>(),
                                             UiOn<UI_MSG_MODE_OPTION, &CPtFormationWindow::Update>(),
                                             UiOn<UI_MSG_PARTY_MODE_CHANGED, &CPtFormationWindow::Update>(),
                                             UiOn<UI_MSG_PARTY_LEADER_CHANGED, &CPtFormationWindow::Update>()};
};

}  // namespace

u32 PtFormationProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPtFormationWindow>(hdr, msg, out);
}
