/*
 * Shows the rows for henchmen, team agents and invitations in a party list and passes clicks on
 * them to the parent. Each row keeps one id, taken from the PtMember it is created with. A click
 * does not select the row at once: it sends ROW_NOTIFY_SELECT upward, and the look changes when
 * ROW_MSG_SELECT brings a selection that names the row's type and id. The agent rows share the
 * CPtAgentRow methods near the end, while invitation rows read leader, size and tip from the party
 * data.
 */
#include <algorithm>
#include <optional>

#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Party/PartyCli.h"
#include "Ui/Controls/UiCtlRow.h"
#include "Ui/Core/UiTip.h"
#include "View/AvApi.h"
#include "View/AvUiMsg.h"
#include "Windows/Core/GmWorld.h"
#include "Windows/Hud/GmAgentStatus.h"
#include "Windows/Party/PtInternal.h"

// The rows of henchmen, team agents and invitations.

namespace {

class CPtAgentName : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = GmAgentStatusProc;

private:
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        // Both lines adjust the size that measure already holds instead of working out a new one.
        // Rounding up keeps the height from falling short by part of a pixel.
        if (FrameGetPixelSize() > 1) measure.size->width += 4;
        measure.size->height = FramePixelCeil(measure.size->height);
    }
};

class CPtHenchman : public CPtAgentRow {
    void OnFrameCreate(FrameParam createParam) override {
        m_agentId = createParam.As<const PtMember>()->id;
        CreateName(m_agentId);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override { PassClick(notify, MEMBER_TYPE_HENCHMAN, m_agentId); }
    void Arrange(CUiRoom& room) override { room.Rest(CHILD_NAME); }

    void OnSelect(const PartySelection& selection) const { ShowSelection(selection, MEMBER_TYPE_HENCHMAN, m_agentId); }

    u32 m_agentId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ROW_MSG_SELECT, &CPtHenchman::OnSelect>()};
};

// Row of an agent that may turn out to be a pet, in which case a numbered button opens its
// commander. The button follows what the UI_MSG_PET_COMMANDER messages report, not the state that
// a click leaves it in.
class CPtTeamAgent : public CPtAgentRow {
    static constexpr i32 CHILD_COMMANDER = 1;

    void OnFrameCreate(FrameParam createParam) override {
        m_agentId = createParam.As<const PtMember>()->id;
        CreateName(m_agentId);
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_COMMANDER, PtAgentCommanderBtnProc);
        UpdateCommander();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_COMMANDER || notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        // The click has already toggled the button, so its state is what the player wants. The
        // reset stands before the broadcast because UI_MSG_PET_COMMANDER_OPENED checks the button
        // again through OnOpened; a later reset could wipe that out.
        const bool isWanted = CtlBtnIsChecked(notify.frameId);
        CtlBtnSetChecked(notify.frameId, false);  // until it has opened: the pets of others have none
        FrameBroadcastMsg(isWanted ? UI_MSG_PET_COMMANDER_OPEN : UI_MSG_PET_COMMANDER_CLOSE, m_agentId);
    }
    void Arrange(CUiRoom& room) override {
        room.TopLeft(CHILD_COMMANDER);
        room.Rest(CHILD_NAME);
    }

    void OnPet(const UiMsgAgentValue& pet) {
        if (pet.agentId != m_agentId) return;
        UpdateCommander();
        // Stays last, because the parent may destroy the row on this notification and no member
        // may be touched after that.
        FrameNotify(m_frameId, ROW_NOTIFY_REGROUP, m_agentId);  // may be the end of this row
    }
    void OnHero(const CharHero&) { UpdateCommander(); }  // pets are numbered behind heroes
    // For another agent it returns no value rather than 0, because 0 is a real answer here: this
    // row's agent is no pet.
    std::optional<u32> GetPetNumber(u32 agentId) const {
        return agentId == m_agentId ? std::optional(GetNumber()) : std::nullopt;
    }
    u32 GetNumber() const {  // 0: it is no pet
        // The loop has no step of its own: CharCliPetEnum moves index on, and a 0 from it ends the
        // search. Adding the hero count puts pets behind the heroes, so with 2 heroes a pet found
        // with index at 1 gets number 3.
        for (u32 index = 0; const u32 agentId = CharCliPetEnum(&index);)
            if (agentId == m_agentId) return index + CharCliHeroGetCount();
        return 0;
    }
    void OnOpened(u32 agentId) const { Check(agentId, true); }
    void OnClosed(u32 agentId) const { Check(agentId, false); }
    void Check(u32 agentId, bool isOpen) const {
        if (agentId == m_agentId) Send(CHILD_COMMANDER, CTL_BTN_MSG_SET_CHECKED, isOpen);
    }
    void UpdateCommander() const {
        const u32 number = GetNumber();
        Show(CHILD_COMMANDER, number);
        // Stays 0 if nobody answers the query, which leaves the button unchecked.
        u32 isOpen = 0;
        FrameBroadcastMsg(UI_MSG_PET_COMMANDER_QUERY, m_agentId, &isOpen);
        CtlBtnSetText(Child(CHILD_COMMANDER), HudNumberText(number));
        CtlBtnSetChecked(Child(CHILD_COMMANDER), isOpen);
    }

    u32 m_agentId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_PET_ADDED, &CPtTeamAgent::OnPet>(),
                                             UiOn<UI_MSG_HERO_ADDED, &CPtTeamAgent::OnHero>(),
                                             UiOn<UI_MSG_HERO_REMOVED, &CPtTeamAgent::OnHero>(),
                                             UiOn<UI_MSG_PET_QUERY_NUMBER, &CPtTeamAgent::GetPetNumber>(),
                                             UiOn<UI_MSG_PET_COMMANDER_OPENED, &CPtTeamAgent::OnOpened>(),
                                             UiOn<UI_MSG_PET_COMMANDER_CLOSED, &CPtTeamAgent::OnClosed>()};
};

// ---- Invitations ----

struct MembersTip : UiTipDynamic {
    // Lies behind the UiTipDynamic base that carries the creator. CMembersTip::Create casts down
    // to reach it, so that creator may be paired only with this struct.
    u32 party;
};

class CMembersTip : public ITipContent {
public:
    explicit CMembersTip(u32 party) : m_party(party) {}
    static ITipContent* Create(const UiTipDynamic* param) {
        return new CMembersTip(static_cast<const MembersTip*>(param)->party);
    }

    // Builds a line for each member: a player, the heroes whose ownerNumber is that player's
    // number, then the next player, and the henchmen at the end. One player with 2 heroes and 1
    // henchman gives four lines. A party without members gives the empty text.
    const char16_t* GetText() override {
        constexpr u32 TEXT_HERO_OF_PLAYER = 50540;
        const char16_t* text = nullptr;
        const auto add = [&](u32 textId, const char16_t* professions, const char16_t* name) {
            text = text ? TextConcatId(text, TEXT_LINE_BREAK) : TextEncodeId(TEXT_EMPTY);
            text = TextConcatIdArgs(text, textId, {{TEXT_CODED1, professions}, {TEXT_CODED2, name}});
        };
        const auto addAgent = [&](u32 textId, u32 agentId) {
            add(textId, GmAgentProfessionLevelText(agentId, true), PtGetAgentName(agentId));
        };
        for (u32 i = 0; const PartyPlayer* const player = PartyCliGetPlayer(m_party, i); ++i) {
            const u32 playerId = player->playerNumber;
            add(PT_TEXT_MEMBER, GmPlayerProfessionLevelText(playerId, true), PtGetPlayerName(playerId));
            for (u32 k = 0; const PartyHero* const hero = PartyCliGetHero(m_party, k); ++k)
                if (hero->ownerNumber == playerId) addAgent(TEXT_HERO_OF_PLAYER, hero->agentId);
        }
        for (u32 i = 0; const PartyHenchman* const henchman = PartyCliGetHenchman(m_party, i); ++i)
            addAgent(PT_TEXT_MEMBER, henchman->agentId);
        return text ? text : TextEncodeId(TEXT_EMPTY);
    }
    bool OnMessage(u32 msgId, FrameParam msg) override {
        // The id is tested first, since only the membership messages may be read as the u32 of a
        // party.
        return std::ranges::count(PT_MEMBERSHIP_MSGS, msgId) && UiMsgAs<u32>(msg) == m_party;
    }
    void GetMessageIds(TArray<u32>* msgIds) override {
        for (const u32 msgId : PT_MEMBERSHIP_MSGS)
            msgIds->Add(msgId);
    }

private:
    const u32 m_party;
};

class CPtPartyEntry : public CUiRow {
    // CHILD_COUNT is a child of its own, the text with the size of the party, and not the number
    // of children.
    enum EChild : i32 { CHILD_NAME, CHILD_COUNT };

    void OnFrameCreate(FrameParam createParam) override {
        m_party = createParam.As<const PtMember>()->id;
        FrameCreate(m_frameId, PARTY_ENTRY_STYLE_CHARACTER, CHILD_NAME, GmPartyEntryProc, {}, u"NameProf");
        FrameSetMouseFlags(Child(CHILD_NAME), 0, FRAME_ALL_FLAGS);
        FrameCreate(m_frameId, CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_RIGHT, CHILD_COUNT, CtlTextProc, {},
                    u"TxtCount");
        // These calls need both children to exist. The current target is looked up here because it
        // may already belong to this party, and no change message would come for it.
        OnSelect();
        Update();
        OnTarget(AvGetTarget());
    }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (!UiIsClick(mouse)) return;
        // Player 0 is taken as the leader. If there is none, nothing is targeted in the game, but
        // the row still asks to be selected.
        if (const PartyPlayer* const leader = PartyCliGetPlayer(m_party, 0)) {
            const u32 how =
                UiIsDoubleClick(mouse) ? UiMsgGameSelect::FLAG_DBL_CLICK : UiMsgGameSelect::FLAG_NO_INTERACT;
            const UiMsgGameSelect select{UiMsgGameSelect::FLAG_DUE_TO_CLICK | how, leader->playerNumber};
            FrameBroadcastMsg(UI_MSG_GAME_SELECT_PLAYER, &select);
        }
        AskToSelect();
    }
    void OnFrameRectChanged(const FrameMsgRect&) override {
        UiPlaceTipBeside(m_frameId, UiGetScreenSide(m_frameId).isLeft);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {measure.maxSize.width, 24}; }
    void Arrange(CUiRoom&) override {}  // the form does

    u32 GetType() const {
        return FrameTestStyles(m_frameId, ROSTER_STYLE_INCOMING_INVITES_ONLY) ? MEMBER_TYPE_INVITE_IN
                                                                              : MEMBER_TYPE_INVITE_OUT;
    }
    void AskToSelect() const {
        const PartySelection selection{GetType(), true, m_party};
        FrameNotify(m_frameId, ROW_NOTIFY_SELECT, &selection);
    }
    void ShowSelection(const PartySelection& selection) {
        if (selection.Names(GetType(), m_party)) SetSelected(selection.valid);
    }
    void OnMembership(const u32& party) const {
        if (party == m_party) Update();
    }
    void OnTargetChanged(const UiMsgTargetChanged& change) const { OnTarget(change.target); }
    void OnTarget(u32 agentId) const {
        // No target and a target that is no player both end up as playerId 0 and leave the
        // selection alone.
        const u32 playerId = agentId ? AvGetPlayerId(agentId) : 0;
        if (playerId && PartyCliFindPlayer(m_party, playerId)) AskToSelect();
    }
    void OnSelect() override {
        const GrColor color = IsSelected() ? UI_COLOR_SELECTED : UI_COLOR_TEXT;
        Send(CHILD_NAME, PARTY_ENTRY_MSG_SET_COLOR, color);
        CtlTextSetColor(Child(CHILD_COUNT), &color);
    }
    void Update() const {
        constexpr u32 TEXT_COUNT = 1221;
        if (const PartyPlayer* const leader = PartyCliGetPlayer(m_party, 0))
            Send(CHILD_NAME, PARTY_ENTRY_MSG_SET_PLAYER, leader->playerNumber);
        const u32 size = PtGetPartySize(m_party);
        const MembersTip tip{{CMembersTip::Create}, m_party};
        // A party of one has no tip and no count, and uses the form without it. From 2 up an
        // existing tip is kept, because CMembersTip listens to the membership messages itself;
        // growing from 2 to 3 changes only the number.
        if (size < 2)
            FrameClearTip(m_frameId);
        else if (!FrameHasTip(m_frameId))
            FrameSetTip(m_frameId, 0, UiTipDynamicProc, &tip, sizeof tip);
        Show(CHILD_COUNT, size >= 2);
        CtlTextSetCodedText(Child(CHILD_COUNT), TextEncodeIdArgs(TEXT_COUNT, {{TEXT_NUM1, size}}));
        FrameSetForm(m_frameId, size >= 2 ? u"PartyEntry" : u"PartyEntry-NoCount");
    }

    u32 m_party = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ROW_MSG_SELECT, &CPtPartyEntry::ShowSelection>(),
                                             UiOn<UI_MSG_TARGET_CHANGED, &CPtPartyEntry::OnTargetChanged>(),
                                             PtOnMembership<&CPtPartyEntry::OnMembership>()};
};

}  // namespace

// Translates the roster styles found on the row into styles for the name inside it. A row with
// ROSTER_STYLE_COMPACT and ROSTER_STYLE_DIM gets the four fixed styles plus
// AGENT_STATUS_STYLE_NO_DOTS and AGENT_STATUS_STYLE_DIM.
u32 PtAgentRowStyles(FrameId rowId) {
    const auto pass = [=](u32 rowStyle, u32 nameStyle) { return FrameTestStyles(rowId, rowStyle) ? nameStyle : 0; };
    return AGENT_STATUS_STYLE_ABSENT | AGENT_STATUS_STYLE_TRACK_RANGE | AGENT_STATUS_STYLE_SHOW_HEALTH |
           AGENT_STATUS_STYLE_HIGHLIGHT | pass(ROSTER_STYLE_COMPACT, AGENT_STATUS_STYLE_NO_DOTS) |
           pass(ROSTER_STYLE_TEAM_COLOR, AGENT_STATUS_STYLE_TEAM_COLOR) |
           pass(ROSTER_STYLE_DIM, AGENT_STATUS_STYLE_DIM);
}

void CPtAgentRow::CreateName(u32 agentId, u32 withoutStyles) const {
    // withoutStyles is masked out before UI_STYLE_IN_LAYOUT is added, so a caller cannot take the
    // name out of the layout with it.
    FrameCreate(m_frameId, (PtAgentRowStyles(m_frameId) & ~withoutStyles) | UI_STYLE_IN_LAYOUT, CHILD_NAME,
                PtAgentNameProc, agentId);
}

void CPtAgentRow::ShowSelection(const PartySelection& selection, u32 memberType, u32 id) const {
    if (selection.Names(memberType, id)) Send(CHILD_NAME, AGENT_STATUS_MSG_SET_TARGETED, selection.valid);
}

// The way up that matches ShowSelection on the way down, so both need the same type and id. The
// parameter of the notification becomes the valid field: nonzero selects, 0 gives the selection
// up.
void CPtAgentRow::PassClick(const FrameMsgNotify& notify, u32 memberType, u32 id) const {
    if (notify.childCode != CHILD_NAME || notify.notifyId != AGENT_STATUS_NOTIFY_SELECTED) return;
    const PartySelection selection{memberType, notify.param.Value(), id};
    FrameNotify(m_frameId, ROW_NOTIFY_SELECT, &selection);
}

void CPtAgentRow::OnFrameEnable(bool isEnabled) {
    FrameSetMouseFlags(m_frameId, isEnabled ? FRAME_MOUSE_DEFAULT : 0, FRAME_ALL_FLAGS);
    UiForEachChild(m_frameId, [=](FrameId id) { FrameEnable(id, isEnabled); });
}

u32 PtAgentNameProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPtAgentName>(hdr, msg, out);
}

u32 PtHenchmanProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPtHenchman>(hdr, msg, out);
}

u32 PtTeamAgentProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPtTeamAgent>(hdr, msg, out);
}

u32 PtPartyEntryProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPtPartyEntry>(hdr, msg, out);
}
