/*
 * Lists the members of a party, or those who invite it, as rows in frame lists, and keeps a single
 * selection among them. The base class handles grouped team agents, the selection and layout
 * changes; one derived roster shows minions and spirits, the other players, henchmen, invitations,
 * pets and allies. Both set their party before filling any list. Creation and later messages go
 * through the same functions for adding and removing, which ignore duplicates and unknown rows. A
 * selection made in a row comes up as a notification, is settled here, and goes back to the
 * affected rows and on to the parent.
 */
#include "Windows/Party/PtRoster.h"

#include "Frame/Controls/CtlTextMl.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliHero.h"
#include "Game/GmText.h"
#include "Game/Party/PartyCli.h"
#include "Ui/Controls/UiCtlGroupHeader.h"
#include "Windows/Party/PtInternal.h"

namespace {

enum EClassFlag : u32 { CLASS_MINION = 0x100, CLASS_IMPORTANT = 0x400, CLASS_SPIRIT = 0x4000 };

struct Group {  // of team agents, under a header that shows while there are any
    i32 list, header;
    u32 textId;
};

// Team agents in two groups, and the selection.
class CRosterBase : public CUiCtl {
protected:
    // Keeps a view of the groups and no copy, so they must outlive the roster; the derived classes
    // pass static arrays.
    explicit CRosterBase(std::span<const Group> groups) : m_groups(groups) {}

    virtual const Group* GetGroup(u32 agentId, u32 classFlags) const = 0;  // null: it isn't listed
    virtual void SendToRow(const PartySelection&) const {}

    void CreateList(i32 list) const { FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, list, CtlFrameListProc); }
    // Call this from OnFrameCreate, after the party is set: it enumerates that party's agents and
    // relies on the virtual GetGroup. Headers start open but hidden, and appear with the first row
    // of their group.
    void CreateGroups() {
        for (const Group& group : m_groups) {
            CreateList(group.list);
            const UiCtlGroupHeaderCreate create{TextEncodeId(group.textId)};
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | UI_GROUP_HEADER_STYLE_NO_MOUSE | FRAME_STYLE_HIDDEN,
                        group.header, UiCtlGroupHeaderProc, &create);
            Send(group.header, UI_GROUP_HEADER_MSG_OPEN, true);
        }
        for (u32 i = 0; const u32* const agentId = PartyCliGetTeamAgent(m_partyId, i); ++i)
            AddTeamAgent(*agentId);
    }
    void PlaceGroups(CUiRoom& room) const {
        for (const Group& group : m_groups) {
            room.Top(group.header);
            PlaceList(room, group.list);
        }
    }
    // Lists that weren't made for this roster, or that are empty, take no room.
    void PlaceList(CUiRoom& room, i32 list) const {
        if (Child(list) && !CtlFrameListIsEmpty(Child(list))) room.Top(list);
    }

    FrameId FindRow(i32 list, u32 code) const {
        return Child(list) ? CtlFrameListGetItemFrameId(Child(list), code) : 0;
    }
    // Returns false for a code of 0, for a list that this roster doesn't have, and for a row that
    // is already there. Callers count rows and show headers on true alone.
    bool AddRow(i32 list, u32 code, FrameMsgProc proc, u32 styles) {
        if (!code || !Child(list) || FindRow(list, code)) return false;
        const PtMember member{m_partyId, code};
        // A new row takes over the enabled state of the roster, because OnFrameEnable only reaches
        // rows that exist at the time.
        FrameEnable(CtlFrameListAddItem(Child(list), styles, code, proc, &member), FrameIsEnabled(m_frameId));
        OnRowsChanged();
        return true;
    }
    bool RemoveRow(i32 list, u32 code) {
        if (!FindRow(list, code)) return false;
        CtlFrameListDeleteItem(Child(list), code);
        OnRowsChanged();
        return true;
    }
    void OnRowsChanged() {
        m_layoutChanged = true;
        Rearrange();
    }
    u32 GetRowStyles() const { return FrameTestStyles(m_frameId, ROW_STYLES) & ~FRAME_STYLE_FILL; }

    // An invalid selection is a request to deselect, and is dropped unless it names what is
    // selected now. So a removed hero who wasn't selected leaves the selection alone. Otherwise
    // the old row is told first, then the new one, and the parent hears of the result, which may
    // be empty.
    void Select(const PartySelection& selection) {
        if (!selection.valid && !m_selection.Names(selection.memberType, selection.id)) return;
        if (m_selection.valid) SendToRow({m_selection.memberType, false, m_selection.id});
        m_selection = selection.valid ? selection : PartySelection{};
        if (selection.valid) SendToRow(selection);
        FrameNotify(m_frameId, ROSTER_NOTIFY_SELECTION, &m_selection);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // A header opens or closes the list of its group, which changes the height of the roster.
        for (const Group& group : m_groups) {
            if (notify.childCode != group.header) continue;
            if (notify.notifyId != UI_GROUP_HEADER_NOTIFY_OPEN) return;
            Show(group.list, notify.param.Value());
            return OnRowsChanged();
        }
        if (!FrameHasClass(notify.frameId, CtlFrameListProc)) return;
        // Rows report through their list, so their own notification has to be unpacked first.
        const FrameMsgNotify* const row = CtlFrameListGetItemNotify(notify);
        if (row && row->notifyId == ROW_NOTIFY_SELECT) Select(*row->param.As<const PartySelection>());
        // Here the value is the agent, and the child code is the list in which it stands now.
        if (row && row->notifyId == ROW_NOTIFY_REGROUP) Regroup(row->param.Value(), notify.childCode);
    }
    // The lists themselves are not disabled; they just stop taking the mouse, and each of their
    // rows is switched on its own. Other children are switched directly.
    void OnFrameEnable(bool isEnabled) override {
        const auto takeMouse = [=](FrameId id) {
            FrameSetMouseFlags(id, isEnabled ? FRAME_MOUSE_DEFAULT : 0, FRAME_ALL_FLAGS);
        };
        takeMouse(m_frameId);
        UiForEachChild(m_frameId, [&](FrameId id) {
            if (!FrameHasClass(id, CtlFrameListProc)) return FrameEnable(id, isEnabled);
            takeMouse(id);
            for (const FrameId rowId : CtlFrameListGetItems(id))
                FrameEnable(rowId, isEnabled);
        });
    }

    u32 m_partyId = PT_OWN_PARTY;
    PartySelection m_selection;

private:
    u32 GetParty() const { return m_partyId; }
    PartySelection GetSelection() const { return m_selection; }
    // Reading clears the flag, so a change is reported to one asker once.
    u32 TakeLayoutChanged() { return std::exchange(m_layoutChanged, false); }
    void OnTeamAgentAdded(const UiMsgPartyTeamAgent& added) {
        if (added.party == m_partyId) AddTeamAgent(*added.agentId);
    }
    void OnTeamAgentRemoved(const UiMsgPartyId& removed) {
        if (removed.party == m_partyId) RemoveTeamAgent(removed.id);
    }

    // An agent without an NPC class counts as having no flags. A compact roster therefore leaves
    // it out, as it does any agent that isn't marked important, before the derived class is asked.
    const Group* FindGroup(u32 agentId) const {
        const CharClass* const npcClass = CharCliAgentGetNpcClass(agentId);
        const u32 flags = npcClass ? npcClass->flags : 0;
        if (FrameTestStyles(m_frameId, ROSTER_STYLE_COMPACT) && !(flags & CLASS_IMPORTANT)) return nullptr;
        return GetGroup(agentId, flags);
    }
    void AddTeamAgent(u32 agentId) {
        const Group* const group = FindGroup(agentId);
        if (group && AddRow(group->list, agentId, PtTeamAgentProc, GetRowStyles())) Show(group->header, true);
    }
    // Tries every group and doesn't ask FindGroup, since the agent's class may have changed after
    // it was listed. A header goes away with the last row of its group.
    void RemoveTeamAgent(u32 agentId) {
        for (const Group& group : m_groups)
            if (RemoveRow(group.list, agentId)) Show(group.header, !CtlFrameListIsEmpty(Child(group.list)));
    }
    // Does nothing if the agent still belongs to its list. Otherwise it moves, or just disappears
    // if no group wants it any more.
    void Regroup(u32 agentId, i32 list) {
        if (const Group* const group = FindGroup(agentId); group && group->list == list) return;
        RemoveTeamAgent(agentId);
        AddTeamAgent(agentId);
    }

    const std::span<const Group> m_groups;
    bool m_layoutChanged = false;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ROSTER_MSG_GET_PARTY, &CRosterBase::GetParty>(),
                                             UiOn<ROSTER_MSG_GET_SELECTION, &CRosterBase::GetSelection>(),
                                             UiOn<ROSTER_MSG_TAKE_LAYOUT_CHANGED, &CRosterBase::TakeLayoutChanged>(),
                                             UiOn<UI_MSG_PARTY_TEAM_AGENT_ADDED, &CRosterBase::OnTeamAgentAdded>(),
                                             UiOn<UI_MSG_PARTY_TEAM_AGENT_REMOVED, &CRosterBase::OnTeamAgentRemoved>()};
};

class CPtMinionRoster : public CRosterBase {
    static constexpr Group GROUPS[] = {{1, 4, 88052}, {2, 5, 94075}};  // minions, spirits

public:
    CPtMinionRoster() : CRosterBase(GROUPS) {}

private:
    void OnFrameCreate(FrameParam createParam) override {
        m_partyId = createParam.Value();
        CreateGroups();
    }
    void Arrange(CUiRoom& room) override { PlaceGroups(room); }
    const Group* GetGroup(u32, u32 classFlags) const override {
        // Spirits are tested first, so an agent with both flags is listed among them.
        return classFlags & CLASS_SPIRIT ? &GROUPS[1] : classFlags & CLASS_MINION ? &GROUPS[0] : nullptr;
    }
};

class PtRoster : public CRosterBase {
    // These codes share one range with the lists and headers of GROUPS, which take 3, 4, 7 and 8;
    // a new child needs a code outside both.
    enum EChild : i32 { LIST_PLAYERS, LIST_HENCHMEN, LIST_INVITES_IN, LIST_INVITES_OUT = 5, CHILD_NAME = 9 };
    static constexpr Group GROUPS[] = {{3, 8, 51862}, {4, 7, 56559}};  // pets, allies

public:
    PtRoster() : CRosterBase(GROUPS) {}

private:
    void OnFrameCreate(FrameParam createParam) override {
        m_partyId = createParam.Value();
        // With this style the roster holds nothing but incoming invitations. Without it, it holds
        // the members and, in an outpost, the invitations sent out. Messages about lists that
        // weren't made are ignored, as AddRow and FindRow find no list.
        const bool isIncoming = FrameTestStyles(m_frameId, ROSTER_STYLE_INCOMING_INVITES_ONLY);
        if (FrameTestStyles(m_frameId, ROSTER_STYLE_PARTY_NAME)) {
            const FrameId nameId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | CTL_TEXT_ML_STYLE_SINGLE_LINE,
                                               CHILD_NAME, CtlTextMlProc, GameShowText(PtGetPartyTitle(m_partyId)));
            if (FrameTestStyles(m_frameId, ROSTER_STYLE_DIM)) FrameSetOpacity(nameId, 0.7f);
        }
        if (HudIsOutpost()) ListInvitations(isIncoming);
        if (!isIncoming) ListMembers();
    }
    void ListInvitations(bool isIncoming) {
        CreateList(isIncoming ? LIST_INVITES_IN : LIST_INVITES_OUT);
        // Adding the first incoming invitation also selects it.
        for (u32 i = 0; const u32 party = PartyCliGetInvitation(isIncoming, i); ++i)
            Add(isIncoming ? MEMBER_TYPE_INVITE_IN : MEMBER_TYPE_INVITE_OUT, party);
    }
    void ListMembers() {
        CreateList(LIST_PLAYERS);
        CreateList(LIST_HENCHMEN);
        for (u32 i = 0; const PartyPlayer* const player = PartyCliGetPlayer(m_partyId, i); ++i)
            Add(MEMBER_TYPE_PLAYER, player->playerNumber);
        for (u32 i = 0; const PartyHenchman* const henchman = PartyCliGetHenchman(m_partyId, i); ++i)
            Add(MEMBER_TYPE_HENCHMAN, henchman->agentId);
        CreateGroups();
    }

    void Arrange(CUiRoom& room) override {
        if (Child(CHILD_NAME)) {
            room.Inset(4, UI_EDGES_H);
            room.Top(CHILD_NAME);
            room.Gap(2);
            // Ends the inset of the name, so that the lists get the full width again.
            room.Widen();
        }
        for (const i32 list : {LIST_PLAYERS, LIST_HENCHMEN, LIST_INVITES_IN})
            PlaceList(room, list);
        PlaceGroups(room);
        // Invitations sent out come last, below the pets and allies.
        PlaceList(room, LIST_INVITES_OUT);
    }

    // Pets are recognized by a query and not by a flag, and that comes first. Minions and spirits
    // are left out here; the other roster lists them.
    const Group* GetGroup(u32 agentId, u32 classFlags) const override {
        if (CharPet pet; CharCliPetGetInfo(agentId, &pet)) return &GROUPS[0];
        return classFlags & (CLASS_MINION | CLASS_SPIRIT) ? nullptr : &GROUPS[1];
    }
    // Heroes fall through to the players, because they have no rows of their own in this roster.
    static i32 GetList(u32 memberType) {
        return memberType == MEMBER_TYPE_HENCHMAN     ? LIST_HENCHMEN
               : memberType == MEMBER_TYPE_INVITE_IN  ? LIST_INVITES_IN
               : memberType == MEMBER_TYPE_INVITE_OUT ? LIST_INVITES_OUT
                                                      : LIST_PLAYERS;
    }
    // For a hero this is his owner's number, under which the player's row is listed.
    static u32 GetRowCode(const PartySelection& selection) {
        return selection.memberType == MEMBER_TYPE_HERO ? PtUnpackHeroAgentId(selection.id).playerId : selection.id;
    }
    void SendToRow(const PartySelection& selection) const override {
        if (const FrameId rowId = FindRow(GetList(selection.memberType), GetRowCode(selection)))
            FrameSendMsg(rowId, ROW_MSG_SELECT, &selection);
    }

    // ---- Who comes and goes; there are no rows for what this roster doesn't list ----

    void OnPlayerAdded(const UiMsgPartyPlayer& added) {
        if (added.party == m_partyId) Add(MEMBER_TYPE_PLAYER, added.player->playerNumber);
    }
    void OnPlayerRemoved(const UiMsgPartyId& removed) {
        if (removed.party == m_partyId) Remove(MEMBER_TYPE_PLAYER, removed.id);
    }
    void OnHenchmanAdded(const UiMsgPartyHenchman& added) {
        if (added.party == m_partyId) Add(MEMBER_TYPE_HENCHMAN, added.henchman->agentId);
    }
    void OnHenchmanRemoved(const UiMsgPartyId& removed) {
        if (removed.party == m_partyId) Remove(MEMBER_TYPE_HENCHMAN, removed.id);
    }
    // Removes the first row until there is none, one at a time, so that the selection and the
    // count stay right.
    void OnHenchmenCleared(const u32& party) {
        if (party != m_partyId || !Child(LIST_HENCHMEN)) return;
        while (const u32 agentId = GetRelatedCode(LIST_HENCHMEN, CTL_FRAME_LIST_FIRST, 0))
            Remove(MEMBER_TYPE_HENCHMAN, agentId);
    }
    void OnHeroAdded(const UiMsgPartyHero& added) { OnHeroes(added.party); }
    void OnHeroRemoved(const UiMsgPartyHeroRemoved& removed) { OnHeroes(removed.party); }
    // A player's row grows or shrinks with its heroes, so the roster needs a new layout although
    // its own rows are the same.
    void OnHeroes(u32 party) {  // the rows of their players see to them
        if (party == m_partyId) OnRowsChanged();
    }
    void OnInvitedBy(const u32& party) { Add(MEMBER_TYPE_INVITE_IN, party); }
    void OnInvited(const u32& party) { Add(MEMBER_TYPE_INVITE_OUT, party); }
    void OnInviteRemoved(const UiMsgPartyInviteRemoved& removed) {
        // The lowest bit of the kind tells the direction: set for an invitation sent out, clear
        // for one received.
        Remove(removed.kind & 1 ? MEMBER_TYPE_INVITE_OUT : MEMBER_TYPE_INVITE_IN, removed.party);
    }

    u32 GetRelatedCode(i32 list, u32 relation, u32 code) const {
        // Stays 0 when there is no such row, and callers take 0 as none.
        u32 related = 0;
        CtlFrameListGetRelatedItem(Child(list), relation, code, nullptr, &related);
        return related;
    }
    void Add(u32 memberType, u32 id) {
        const i32 list = GetList(memberType);
        const bool isAdded =
            list == LIST_PLAYERS ? AddRow(list, id, PtPlayerProc, GetRowStyles())
            : list == LIST_HENCHMEN
                ? AddRow(list, id, PtHenchmanProc, GetRowStyles())
                : AddRow(list, id, PtPartyEntryProc, FrameTestStyles(m_frameId, ROSTER_STYLE_INCOMING_INVITES_ONLY));
        if (!isAdded) return;
        // The parent is told only when the count leaves 0 or returns to it, not for each row.
        if (++m_totalCount == 1) FrameNotify(m_frameId, ROSTER_NOTIFY_OCCUPIED, true);
        if (list == LIST_INVITES_IN && !m_selection.valid) Select({memberType, true, id});
    }
    void Remove(u32 memberType, u32 id) {
        const i32 list = GetList(memberType);
        if (!FindRow(list, id)) return;
        // Must come before RemoveRow, since Deselect looks for neighbours of the row that is
        // going. Removing a player also ends the selection of one of his heroes, as GetRowCode
        // leads to the same row.
        if (m_selection.valid && GetList(m_selection.memberType) == list && GetRowCode(m_selection) == id) Deselect();
        RemoveRow(list, id);
        if (--m_totalCount == 0) FrameNotify(m_frameId, ROSTER_NOTIFY_OCCUPIED, false);
    }
    // Of those who invite, one is always selected.
    void Deselect() {
        if (m_selection.memberType == MEMBER_TYPE_INVITE_IN) {
            // Of inviters A, B and C, removing a selected B selects C, and removing a selected C
            // selects B. If there is no neighbour, the selection becomes empty below.
            for (const u32 relation : {CTL_FRAME_LIST_NEXT, CTL_FRAME_LIST_PREVIOUS})
                if (const u32 party = GetRelatedCode(LIST_INVITES_IN, relation, m_selection.id))
                    return Select({MEMBER_TYPE_INVITE_IN, true, party});
        }
        Select({m_selection.memberType, false, m_selection.id});
    }

    u32 m_totalCount = 0;  // of rows, without team agents

public:
    // This table hides the one of the base class, so the last entry has to bring those handlers
    // back in; without it the roster would miss team agents and the questions about party,
    // selection and layout.
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_PARTY_PLAYER_ADDED, &PtRoster::OnPlayerAdded>(),
                                             UiOn<UI_MSG_PARTY_PLAYER_REMOVED, &PtRoster::OnPlayerRemoved>(),
                                             UiOn<UI_MSG_PARTY_HENCHMAN_ADDED, &PtRoster::OnHenchmanAdded>(),
                                             UiOn<UI_MSG_PARTY_HENCHMAN_REMOVED, &PtRoster::OnHenchmanRemoved>(),
                                             UiOn<UI_MSG_PARTY_HENCHMEN_CLEARED, &PtRoster::OnHenchmenCleared>(),
                                             UiOn<UI_MSG_PARTY_HERO_ADDED, &PtRoster::OnHeroAdded>(),
                                             UiOn<UI_MSG_PARTY_HERO_REMOVED, &PtRoster::OnHeroRemoved>(),
                                             UiOn<UI_MSG_PARTY_INVITE_IN_ADDED, &PtRoster::OnInvitedBy>(),
                                             UiOn<UI_MSG_PARTY_INVITE_OUT_ADDED, &PtRoster::OnInvited>(),
                                             UiOn<UI_MSG_PARTY_INVITE_REMOVED, &PtRoster::OnInviteRemoved>(),
                                             UiOnAll(CRosterBase::HANDLERS)};
};

}  // namespace

u32 PtRosterProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<PtRoster>(hdr, msg, out);
}

u32 PtMinionRosterProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPtMinionRoster>(hdr, msg, out);
}
