#include <algorithm>
#include <cmath>

#include "Frame/Controls/CtlEdit.h"
#include "Frame/Controls/CtlImageList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Game/Mission/MsCliTourn.h"
#include "Game/Party/PartyEnter.h"
#include "Text/ConstFont.h"
#include "Text/ConstHudFile.h"
#include "Text/ConstMission.h"
#include "Text/ConstTournament.h"
#include "Ui/Controls/GmCtlEditReleaseFocus.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Windows/Core/GmContext.h"
#include "Windows/Party/PtInternal.h"
#include "Windows/Party/PtSearchInternal.h"
#include "Windows/Party/PtWindows.h"

// The battles among which the leader of a waiting party chooses.

namespace {

enum EBattleType : u32 {
    BATTLE_RATED = 0,
    BATTLE_UNRATED = 1,
    BATTLE_CHALLENGE_TAKE = 2,
    BATTLE_CHALLENGE_MAKE = 3,  // needs a name
    BATTLE_GUEST = 4,
    BATTLE_SCRIMMAGE = 5,
    BATTLE_TOURNAMENT_REGISTER = 6,
    BATTLE_TOURNAMENT_PLAY = 7,
    BATTLE_TOURNAMENT_NONE = 10,
};
constexpr u32 TEXT_JOIN_BATTLE = 59871, TEXT_CHALLENGE = 63140, TEXT_REGISTER = 59783, TEXT_PLAY_ROUND = 59784;
constexpr u32 ICON_INDICES = 4;

struct BattleKind {
    u32 type;
    u32 sortCode;
    u32 icon;
    u32 joinText;
    u32 hallTitle, outpostTitle;  // the description is the next string
};
constexpr BattleKind KINDS[] = {
    {BATTLE_RATED, 2, 1, TEXT_JOIN_BATTLE, 59785, 59787},
    {BATTLE_UNRATED, 3, 0, TEXT_JOIN_BATTLE, 59892, 59892},
    {BATTLE_CHALLENGE_TAKE, 5, 0, TEXT_JOIN_BATTLE, 59807, 59811},
    {BATTLE_CHALLENGE_MAKE, 4, 0, TEXT_CHALLENGE, 59805, 59809},
    {BATTLE_GUEST, 7, 0, TEXT_JOIN_BATTLE, 59791, 59874},
    {BATTLE_SCRIMMAGE, 6, 0, TEXT_CHALLENGE, 59789, 59872},
    {BATTLE_TOURNAMENT_REGISTER, 0, 2, TEXT_REGISTER, 59795, 59801},
    {BATTLE_TOURNAMENT_PLAY, 1, 3, TEXT_PLAY_ROUND, 59797, 59803},
    {BATTLE_TOURNAMENT_NONE, 0, 2, TEXT_REGISTER, 63135, 63137},
};

const BattleKind* FindKind(const PartyBattle* battle) {  // null: such battles aren't listed
    const BattleKind* const kind = battle ? std::ranges::find(KINDS, battle->type, &BattleKind::type) : std::end(KINDS);
    return kind == std::end(KINDS) ? nullptr : kind;
}

bool IsGuildHall() {
    return MissionCliGetMapCategory() == MISSION_CATEGORY_GUILD_HALL;
}

const char16_t* GetTournamentName(u32 tournamentId) {
    const MissionTournament* const tournament = MissionCliGetTournament(tournamentId);
    return TextEncodeId(tournament ? tournament->name : TEXT_UNKNOWN);
}

bool ComesBehind(FrameId itemA, FrameId itemB) {
    const auto getSortCode = [](FrameId itemId) {
        const BattleKind* const kind = FindKind(PartyCliBattleGet(static_cast<u32>(FrameGetChildCode(itemId))));
        return kind ? kind->sortCode : 0;
    };
    return getSortCode(itemA) >= getSortCode(itemB);
}

// The create parameter is a PartyBattle of a known kind.
class CBattleEntry : public CUiRow, public TPtImages<CBattleEntry> {
    enum EChild : i32 { CHILD_ICON, CHILD_DESCRIPTION = 2, CHILD_TITLE };

public:
    static constexpr PtSheet SHEET{FILE_PARTY_BATTLES, {128, 128}, {64, 64}, ICON_INDICES};

private:
    void OnFrameCreate(FrameParam createParam) override {
        const PartyBattle& battle = *createParam.As<const PartyBattle>();
        const BattleKind& kind = *FindKind(&battle);
        const u32 titleId = IsGuildHall() ? kind.hallTitle : kind.outpostTitle;
        const bool isTournament = battle.type >= BATTLE_TOURNAMENT_REGISTER;
        const auto getName = [&](const char16_t* ofTournament) {
            return isTournament ? TextParam(TEXT_CODED1, ofTournament) : TextParam(TEXT_STR1, battle.name);
        };
        const char16_t* const ticket = TextEncodeId(ConstTournamentGetTicketName(battle.ticketType));

        const CtlImageListImage icon{sm_buttonImageList, kind.icon};
        FrameCreate(m_frameId, 0, CHILD_ICON, CtlImageListProc, &icon);
        UiCreatePassive(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_DESCRIPTION, CtlTextMlProc,
                        TextEncodeIdArgs(titleId + 1, {getName(ticket),
                                                       {TEXT_NUM1, isTournament ? battle.numbers[0] : battle.number},
                                                       {TEXT_NUM2, battle.numbers[1]}}));
        UiCreatePassive(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_TITLE, CtlTextMlProc,
                        TextEncodeIdArgs(titleId, {getName(GetTournamentName(battle.tournamentId))}));
        FrameSetTextStyle(Child(CHILD_TITLE), TEXT_STYLE_HEADER_2);
    }
    void Arrange(CUiRoom& room) override {
        const f32 gap = std::ceil(FrameGetTextHeight(m_frameId) / 2);
        room.Inset(gap);
        room.TopLeft(CHILD_ICON);
        room.Inset(gap, FRAME_MARGIN_LEFT);
        room.Top(CHILD_TITLE);
        room.Gap(gap);
        room.Top(CHILD_DESCRIPTION);
    }
};

class CBattleGuideFrame : public CUiCtl {
    enum EChild : i32 { BTN_JOIN, BTN_CANCEL, BTN_TOURNAMENT, CHILD_CONFIRM, CHILD_NAME, CHILD_LIST, CHILD_LABEL };
    static constexpr u32 GUILD_NAME_CHARS = 32, PLAYER_NAME_CHARS = 20;

    static std::u16string& GetStoredName() {
        return IsGuildHall() ? GmContextGet().battleHallName : GmContextGet().battleName;
    }

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_TOURNAMENT = 63141, TEXT_GUILD_NAME = 59813, TEXT_LEADER_NAME = 59814,
                      TEXT_GUILD_BATTLES = 61770, TEXT_TEAM_BATTLES = 61771;
        constexpr u32 NAME_STYLES = CTL_EDIT_STYLE_ENABLE_IME | CTL_EDIT_STYLE_LOWERCASE | CTL_EDIT_STYLE_UPPERCASE;
        AddButton(BTN_JOIN, TEXT_JOIN_BATTLE);
        AddButton(BTN_CANCEL, TEXT_CANCEL);
        AddButton(BTN_TOURNAMENT, TEXT_TOURNAMENT);
        const FrameId nameId =
            FrameCreate(m_frameId, NAME_STYLES | FRAME_STYLE_PARENT_LAYOUT, CHILD_NAME, GmCtlEditReleaseFocusProc);
        CtlEditSetMaxChars(nameId, IsGuildHall() ? GUILD_NAME_CHARS : PLAYER_NAME_CHARS);
        CtlEditSetText(nameId, GetStoredName().c_str());
        FrameCreate(m_frameId, FRAME_STYLE_PARENT_LAYOUT, CHILD_LABEL, CtlTextProc,
                    TextEncodeId(IsGuildHall() ? TEXT_GUILD_NAME : TEXT_LEADER_NAME));
        const FrameId listId = PtCreateView(m_frameId, 0, CHILD_LIST, UI_STYLE_IN_LAYOUT, CtlFrameListSelectProc);
        FrameSubclass(listId, UiCtlPanelProc);
        CtlFrameListSetSortFunc(listId, ComesBehind);
        Fill();
        for (const FrameId id : CtlFrameListGetItems(listId)) {
            const u32 battleId = static_cast<u32>(FrameGetChildCode(id));
            if (!m_battleId && PartyCliBattleGet(battleId)->type == GmContextGet().battleKind)
                CtlFrameListSelect(listId, battleId);
        }
        FrameSetTitle(m_frameId, TextEncodeId(IsGuildHall() ? TEXT_GUILD_BATTLES : TEXT_TEAM_BATTLES));
    }
    void OnFrameClose(u32& refuse) override {  // the answer to this closes it
        refuse = true;
        PartyCliRequestDeactivate();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        switch (notify.childCode) {
            case CHILD_LIST:
                return OnListNotify(notify);
            case CHILD_NAME:
                if (notify.notifyId == CTL_EDIT_NOTIFY_CHANGED) OnNameChanged();
                if (notify.notifyId == CTL_EDIT_NOTIFY_ENTER) PressJoin();
                return;
            case CHILD_CONFIRM:
                if (notify.notifyId == DLG_MSG_NOTIFY_BTN_6 && FindConfirmed()) Join(FindConfirmed(), u"");
                return;
        }
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        const PartyBattle* const battle = PartyCliBattleGet(m_battleId);
        if (notify.childCode == BTN_JOIN && battle) {
            OnJoin(*battle);
        } else if (notify.childCode == BTN_TOURNAMENT && battle) {
            FrameBroadcastMsg(UI_MSG_TOURNAMENT_SHOW, &battle->tournamentId);
        } else if (notify.childCode == BTN_CANCEL) {
            PartyCliRequestDeactivate();
            FrameDestroy(m_frameId);
        }
    }
    void Arrange(CUiRoom& room) override {
        for (const i32 button : {BTN_CANCEL, BTN_JOIN, BTN_TOURNAMENT})
            room.BottomRight(button, {.minWidth = 100});
        room.EndRow(FRAME_MARGIN_BOTTOM);
        room.Inset(3, FRAME_MARGIN_BOTTOM);
        if (IsShown(CHILD_NAME)) {
            const f32 height = FrameMeasure(Child(CHILD_NAME), {}).height;
            const f32 lift = (height - FrameGetTextHeight(m_frameId)) / 2;
            room.Inset(5, FRAME_MARGIN_LEFT);
            room.BottomLeft(CHILD_LABEL, {.height = height - lift});
            room.Inset(5, FRAME_MARGIN_LEFT);
            room.Place(CHILD_NAME, FRAME_MARGIN_FILL_H | FRAME_MARGIN_BOTTOM);
            room.EndRow(FRAME_MARGIN_BOTTOM);
            room.Inset(3, FRAME_MARGIN_BOTTOM);
        }
        room.Rest(CHILD_LIST);
    }

    void Fill() {
        const FrameId listId = Child(CHILD_LIST);
        CtlFrameListClear(listId);
        for (u32 index = 0; const PartyBattle* const battle = PartyCliBattleEnum(&index);)
            if (FindKind(battle))
                CtlFrameListAddItem(listId, UI_STYLE_IN_LAYOUT, battle->battleId, UiCtlProc<CBattleEntry>, battle);
        if (m_battleId && CtlFrameListGetItemFrameId(listId, m_battleId))
            CtlFrameListSelect(listId, m_battleId);
        else
            m_battleId = 0;
        Update();
    }
    void OnBattlesChanged() {
        Fill();
        if (!FindConfirmed()) UiDestroyChild(m_frameId, CHILD_CONFIRM);
    }
    void OnListNotify(const FrameMsgNotify& notify) {
        if (UiRowIsActivated(notify)) {
            PressJoin();
        } else if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_SELECT) {
            const bool isOther = m_battleId != notify.param.Value();  // not the same one in a new list
            m_battleId = notify.param.Value();
            GmContextGet().battleKind = PartyCliBattleGet(m_battleId)->type;
            Update();
            if (isOther && IsShown(CHILD_NAME)) FrameSetFocus(Child(CHILD_NAME));
        }
    }
    void OnNameChanged() const {
        char16_t name[GUILD_NAME_CHARS];
        CtlEditGetText(Child(CHILD_NAME), arrsize(name), name);
        GetStoredName() = name;
        Update();
    }

    static bool CanJoin(const PartyBattle& battle) {
        constexpr u32 PERIOD_NOT_STARTED = 1;
        if (battle.type == BATTLE_CHALLENGE_MAKE) return !GetStoredName().empty();
        if (battle.type != BATTLE_TOURNAMENT_PLAY) return battle.type != BATTLE_TOURNAMENT_NONE;
        const MissionTournament* const tournament = MissionCliGetTournament(battle.tournamentId);
        return tournament && tournament->period != PERIOD_NOT_STARTED;
    }
    void Update() const {
        constexpr u32 TEXT_CHOOSE = 59780;
        const PartyBattle* const battle = PartyCliBattleGet(m_battleId);
        const BattleKind* const kind = FindKind(battle);
        CtlBtnSetText(Child(BTN_JOIN), TextEncodeId(kind ? kind->joinText : TEXT_CHOOSE));
        Enable(BTN_JOIN, kind && CanJoin(*battle));
        Show(BTN_TOURNAMENT, kind && kind->type >= BATTLE_TOURNAMENT_REGISTER);
        for (const i32 child : {CHILD_LABEL, CHILD_NAME})
            Show(child, kind && kind->type == BATTLE_CHALLENGE_MAKE);
    }

    void PressJoin() const {
        if (FrameIsEnabled(Child(BTN_JOIN))) CtlBtnClick(Child(BTN_JOIN));
    }
    void OnJoin(const PartyBattle& battle) {
        constexpr u32 TEXT_CONFIRM_GUILD = 63142, TEXT_CONFIRM_TEAM = 63143;
        if (battle.type != BATTLE_TOURNAMENT_PLAY)
            return Join(battle.battleId, battle.type == BATTLE_CHALLENGE_MAKE ? GetStoredName().c_str() : u"");
        m_askedTournament = battle.tournamentId;
        UiAsk(m_frameId, CHILD_CONFIRM, DLG_MSG_STYLE_IMAGE_0,
              TextEncodeIdArgs(IsGuildHall() ? TEXT_CONFIRM_GUILD : TEXT_CONFIRM_TEAM,
                               {{TEXT_CODED1, GetTournamentName(battle.tournamentId)}}));
    }
    u32 FindConfirmed() const {  // the battle that the question is about; 0: it is gone
        for (u32 index = 0; const PartyBattle* const battle = PartyCliBattleEnum(&index);)
            if (battle->tournamentId == m_askedTournament) return battle->battleId;
        return 0;
    }
    void Join(u32 battleId, const char16_t* text) const {
        PartyCliJoinBattle(battleId, text);
        FrameDestroy(m_frameId);
    }

    u32 m_battleId = 0;  // the selected one
    u32 m_askedTournament = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_BATTLES_CHANGED, &CBattleGuideFrame::OnBattlesChanged>()};
};

}  // namespace

u32 PtBattleGuideProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CBattleGuideFrame>(hdr, msg, out);
}
