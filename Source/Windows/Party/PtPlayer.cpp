/*
 * Builds the row of one party member, with the rows of his heroes below it and, for the local
 * player in an outpost, a ready menu and a list for adding heroes. The row reads its state from
 * the party client when it is made and then follows messages. Hero rows are children whose codes
 * derive from agent ids, while a vector of those ids gives their order and slot numbers. Clicks
 * and selections of heroes travel up through the player's row to the roster, which sends the
 * resulting selection back down by the same path.
 */
#include <algorithm>
#include <vector>

#include "Frame/Controls/CtlDropList.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Party/PartyCli.h"
#include "Ui/Controls/UiCtlDropList.h"
#include "Ui/Controls/UiCtlDropMenu.h"
#include "View/AvApi.h"
#include "Windows/Core/GmContext.h"
#include "Windows/Hud/GmAgentStatus.h"
#include "Windows/Party/PtInternal.h"

// The row of a player, with those of his heroes below it.

namespace {

constexpr f32 HERO_INDENT = 20;

// The list from which the player adds a hero.
class CPtHeroAdd : public CUiCtl {
    static constexpr i32 CHILD_LIST = 0;

    void OnFrameCreate(FrameParam) override {
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | CTL_DROPLIST_STYLE_ITEM_TEXT_FLAG, CHILD_LIST, UiCtlDropListProc);
        CtlDropListSetMaxListHeight(Child(CHILD_LIST), 150);
        Fill();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_DROPLIST_NOTIFY_SELECT) return;
        // The prompt carries 0 as its data, so choosing it adds nobody.
        if (const u32 heroId = CtlDropListGetItemData(notify.frameId, notify.param.Value())) CharCliHeroAdd(heroId);
        CtlDropListSelect(notify.frameId, 0);  // also when the server refuses him
    }
    void Arrange(CUiRoom& room) override {
        room.Inset(HERO_INDENT, FRAME_MARGIN_LEFT);
        room.Rest(CHILD_LIST);
    }

    // Rebuilds the whole list for each hero message, since heroes may have come, gone or become
    // blocked. The prompt must stay at index 0, as the selection is always put back there.
    void Fill() const {
        constexpr u32 TEXT_PROMPT = 50539;
        const FrameId listId = Child(CHILD_LIST);
        CtlDropListClear(listId);
        CtlDropListAddItem(listId, TextEncodeId(TEXT_PROMPT), 0);
        CtlDropListSelect(listId, 0);
        for (const u32 heroId : PtGetAvailableHeroes()) {
            // Unavailable heroes are still listed, but through the function that adds them
            // disabled. Those who already have an agent are left out altogether.
            const auto add = CharCliHeroIsUnavailable(heroId) ? CtlDropListAddDisabledItem : CtlDropListAddItem;
            if (!CharCliHeroFind(heroId)->agentId) add(listId, PtDescribeHero(heroId), heroId);
        }
        ShowIfRoom();
    }
    // Both limits must leave a place: the size of the party on this map, and the number of heroes.
    // With a hero limit of 3, the list shows at 2 heroes and goes away at 3, provided
    // GM_HERO_COMMANDERS is not lower. Changes of membership call this alone, because they don't
    // change the items.
    void ShowIfRoom() const {
        Show(CHILD_LIST, PtGetPartySize(PT_OWN_PARTY) < PtGetMapMaxPartySize() &&
                             CharCliHeroGetCount() < std::min(GM_HERO_COMMANDERS, CharCliHeroGetLimit()));
    }

public:
    static constexpr UiHandler HANDLERS[] = {
        UiOn<UI_MSG_HERO_ADDED, &CPtHeroAdd::Fill>(),   UiOn<UI_MSG_HERO_AVAILABLE, &CPtHeroAdd::Fill>(),
        UiOn<UI_MSG_HERO_REMOVED, &CPtHeroAdd::Fill>(), UiOn<UI_MSG_HERO_BLOCKED, &CPtHeroAdd::Fill>(),
        UiOn<UI_MSG_HERO_LIMIT, &CPtHeroAdd::Fill>(),   PtOnMembership<&CPtHeroAdd::ShowIfRoom>()};
};

constexpr u32 HERO_MSG_SET_SLOT = FRAME_MSG_EX + 2;  // value, from 0 on

// The create parameter is a PartyHero.
class CPtHero : public CPtAgentRow {
    static constexpr i32 CHILD_COMMANDER = 1;

    void OnFrameCreate(FrameParam createParam) override {
        // Copied, so that the row doesn't depend on the caller's record after creation.
        m_hero = *createParam.As<const PartyHero>();
        CreateName(m_hero.agentId, HudIsOutpost() ? AGENT_STATUS_STYLE_TRACK_RANGE : 0);  // there he isn't seen
        // The commander button is for the local player's own heroes; the rows of others end here
        // with just a name.
        if (m_hero.ownerNumber != MissionCliGetPlayerId()) return;
        u32 isOpen = 0;
        // Whoever knows the commander windows answers through the pointer. Without an answer it
        // stays 0 and the button starts unchecked.
        FrameBroadcastMsg(UI_MSG_HERO_COMMANDER_QUERY, m_hero.agentId, &isOpen);
        CtlBtnSetChecked(FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_COMMANDER, PtAgentCommanderBtnProc), isOpen);
    }
    // The button's state is read after the click, so checked means that the window is to open.
    // These requests carry the hero id, whereas the query and the messages about shown and closed
    // windows carry the agent id.
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_COMMANDER && notify.notifyId == CTL_BTN_NOTIFY_CLICK)
            FrameBroadcastMsg(
                CtlBtnIsChecked(notify.frameId) ? UI_MSG_HERO_COMMANDER_OPEN : UI_MSG_HERO_COMMANDER_CLOSE,
                m_hero.heroId);
        PassClick(notify, MEMBER_TYPE_HERO, GetPackedId());
    }
    void Arrange(CUiRoom& room) override {
        // Without a button the width is 0, and the indent sets the name apart from the player's
        // own.
        if (!room.Left(CHILD_COMMANDER).Width()) room.Inset(HERO_INDENT, FRAME_MARGIN_LEFT);
        room.Inset(2, FRAME_MARGIN_LEFT);
        room.Rest(CHILD_NAME);
    }
    // The owner is packed in with the agent because the roster has rows for players only: it
    // unpacks the owner to find the row, and that row unpacks the agent to find the hero.
    u32 GetPackedId() const { return PtPackHeroAgentId(m_hero.ownerNumber, m_hero.agentId); }

    void OnSelect(const PartySelection& selection) const { ShowSelection(selection, MEMBER_TYPE_HERO, GetPackedId()); }
    void SetSlot(u32 slot) const {
        // Slots count from 0 and the labels from 1, so slot 0 reads 1.
        if (const FrameId id = Child(CHILD_COMMANDER)) CtlBtnSetText(id, HudNumberText(slot + 1));
    }
    void OnOpened(u32 agentId) const { Check(agentId, true); }
    void OnClosed(u32 agentId) const { Check(agentId, false); }
    void Check(u32 agentId, bool isOpen) const {
        if (agentId == m_hero.agentId) Send(CHILD_COMMANDER, CTL_BTN_MSG_SET_CHECKED, isOpen);
    }

    PartyHero m_hero{};

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ROW_MSG_SELECT, &CPtHero::OnSelect>(),
                                             UiOn<HERO_MSG_SET_SLOT, &CPtHero::SetSlot>(),
                                             UiOn<UI_MSG_HERO_COMMANDER_SHOWN, &CPtHero::OnOpened>(),
                                             UiOn<UI_MSG_HERO_COMMANDER_CLOSED, &CPtHero::OnClosed>()};
};

class PtPlayer : public CPtAgentRow {
    enum EChild : i32 { CHILD_READY = 1, CHILD_ASSIST, CHILD_HERO_ADD, CHILD_HERO /* + his agent */ };

    void OnFrameCreate(FrameParam createParam) override {
        m_party = createParam.As<const PtMember>()->party;
        m_playerId = createParam.As<const PtMember>()->id;
        // The ready menu belongs to the local player in an outpost, and not while observing.
        if (IsOwnInOutpost() && !MissionCliIsObserver()) {
            const UiCtlDropMenuCreate menu{PtReadyMenuDrawProc, READY_ICON_CURRENT};
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_READY, UiCtlDropMenuProc, &menu);
        }
        FrameCreate(m_frameId, FRAME_STYLE_POPUP | FRAME_STYLE_HIDDEN, CHILD_ASSIST, PtAssistButtonProc);
        CreateName(0);
        // This must come first even for an absent player: only the call with true tells the name
        // which player it shows. The call with false below then disables it.
        SetPresent(true);
        if (u32 index; PartyCliFindPlayer(m_party, m_playerId, &index)) {
            const PartyPlayer& member = *PartyCliGetPlayer(m_party, index);
            const PartyPlayer* const latest = PartyCliGetLatestCaller(m_party);
            if (!(member.flags & PARTY_PLAYER_PRESENT)) SetPresent(false);
            SetCall(member.calledTarget, latest && latest->playerNumber == m_playerId);
        }
        // The enumeration covers the heroes of the whole party and ends at null. AddHero picks out
        // those of this player.
        for (u32 i = 0; const PartyHero* const hero = PartyCliGetHero(m_party, i); ++i)
            AddHero(*hero);
        UpdateHeroAdd();
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        switch (notify.childCode) {
            case CHILD_NAME:
                return PassClick(notify, MEMBER_TYPE_PLAYER, m_playerId);
            case CHILD_READY:
                return OnReadyMenu(notify);
            case CHILD_ASSIST:
                // The called agent may be gone by the time of the click, so it is checked before
                // it becomes the target.
                if (notify.notifyId == CTL_BTN_NOTIFY_CLICK && AvValidate(m_calledTarget))
                    AvSetManualTarget(m_calledTarget);
                return;
        }
        // What remains comes from hero rows, and their selections are passed on unchanged for the
        // roster to judge.
        if (notify.notifyId == ROW_NOTIFY_SELECT) FrameNotify(m_frameId, ROW_NOTIFY_SELECT, notify.param);
    }
    // The assist button stands on the side that faces the middle of the screen: a row at x = 0.3
    // has it on the right, one at 0.8 on the left. Nothing is laid out again unless the side
    // changes.
    void OnFrameRectChanged(const FrameMsgRect&) override {
        const bool isRight = UiGetScreenPlace(m_frameId).x <= 0.5f;
        if (bool(Ask(CHILD_ASSIST, ASSIST_MSG_IS_RIGHT)) == isRight) return;
        Send(CHILD_ASSIST, ASSIST_MSG_SET_RIGHT, isRight);
        FrameInvalidateLayout(m_frameId);
    }
    void Arrange(CUiRoom& room) override {
        room.TopLeft(CHILD_READY);
        const Rect4f bar = room.Top(CHILD_NAME);
        // The assist button lies outside the row and takes no room in it, so it is placed by hand
        // and only in a real layout. For a bar that ends at 200 and a button 24 wide, x is 200 or
        // -24.
        if (!room.IsMeasuring()) {
            const Size2f size = FrameMeasure(Child(CHILD_ASSIST), {});
            const f32 x = Ask(CHILD_ASSIST, ASSIST_MSG_IS_RIGHT) ? bar.right : -size.width;
            FrameSetRect(Child(CHILD_ASSIST), {x, (bar.bottom + bar.top - size.height) / 2}, size);
        }
        room.Widen();  // the heroes' buttons stand below the menu, so that their names have room
        for (const u32 agentId : m_heroAgentId)
            room.Top(GetHeroCode(agentId));
        room.Top(CHILD_HERO_ADD);
    }

    bool IsOwnInOutpost() const { return HudIsOutpost() && m_playerId == MissionCliGetPlayerId(); }

    void OnSelect(const PartySelection& selection) const {
        // A hero's row hears of the selection only through this one, which then updates its own
        // look too.
        if (selection.memberType == MEMBER_TYPE_HERO)
            Send(GetHeroCode(PtUnpackHeroAgentId(selection.id).heroAgentId), ROW_MSG_SELECT, &selection);
        ShowSelection(selection, MEMBER_TYPE_PLAYER, m_playerId);
    }
    void OnPresent(const UiMsgPartyPlayer& who) const {
        if (who.player->playerNumber == m_playerId) SetPresent(true);
    }
    void OnAbsent(const UiMsgPartyPlayer& who) const {
        if (who.player->playerNumber == m_playerId) SetPresent(false);
    }
    // Absence hides the assist button, but a return doesn't show it again by itself; that is left
    // to SetCall.
    void SetPresent(bool isPresent) const {
        if (isPresent)
            Send(CHILD_NAME, AGENT_STATUS_MSG_SET_PLAYER, m_playerId);
        else
            Show(CHILD_ASSIST, false);
        Send(CHILD_NAME, AGENT_STATUS_MSG_SET_ENABLED, isPresent);
    }
    void OnReadyMenu(const FrameMsgNotify& notify) const {
        const auto offer = [&](EPtReadyIcon icon, u32 textId) {
            // The icon doubles as the value of the item, which comes back when the player chooses.
            UiCtlDropMenuAdd(notify.frameId, {icon, nullptr, PtReadyMenuDrawProc, icon, TextEncodeId(textId)});
        };
        if (notify.notifyId == UI_DROP_MENU_NOTIFY_FILL) {
            offer(READY_ICON_READY, PT_TEXT_READY);
            offer(READY_ICON_NOT_READY, PT_TEXT_NOT_READY);
        } else if (notify.notifyId == UI_DROP_MENU_NOTIFY_CHOOSE) {
            const bool isReady = notify.param.Value() == READY_ICON_READY;
            // Choosing the current state again sends nothing.
            if (isReady != PartyCliIsPlayerReady(m_party, m_playerId)) PartyCliSetPlayerReady(isReady);
        }
    }

    // ---- His call ----

    void SetCall(u32 target, bool isLatest) {
        m_calledTarget = target;
        Show(CHILD_ASSIST, target);
        Send(CHILD_ASSIST, ASSIST_MSG_SET_LATEST, isLatest);
    }
    void OnCall(const UiMsgPartyCalledTarget& call) {
        // The order matters when a player replaces his own call: the old one is cleared first,
        // then the new one is set. Rows that aren't the caller's only find out whether theirs is
        // now the latest.
        if (call.formerCaller == m_playerId) SetCall(0, false);
        if (call.caller == m_playerId) return SetCall(call.targetAgent, true);
        const PartyPlayer* const latest = PartyCliGetLatestCaller(m_party);
        Send(CHILD_ASSIST, ASSIST_MSG_SET_LATEST, latest && latest->playerNumber == m_playerId);
    }

    // ---- His heroes ----

    static i32 GetHeroCode(u32 agentId) { return CHILD_HERO + static_cast<u16>(agentId); }

    void OnHeroAdded(const UiMsgPartyHero& added) {
        if (added.party == m_party) AddHero(*added.hero);
    }
    void OnHeroRemoved(const UiMsgPartyHeroRemoved& removed) {
        if (removed.party == m_party) RemoveHero(removed.agentId);
    }
    void AddHero(const PartyHero& hero) {
        const i32 code = GetHeroCode(hero.agentId);
        // Skips heroes of other players, those beyond the number of commanders, and those who
        // already have a row, so a repeated message does no harm.
        if (hero.ownerNumber != m_playerId || m_heroAgentId.size() == GM_HERO_COMMANDERS || Child(code)) return;
        m_heroAgentId.push_back(hero.agentId);
        FrameCreate(m_frameId, FrameTestStyles(m_frameId, ROW_STYLES) | UI_STYLE_IN_LAYOUT, code, UiCtlProc<CPtHero>,
                    &hero);
        NumberHeroes();
    }
    void RemoveHero(u32 agentId) {
        // An agent that isn't in the vector has no row here, and nothing more is to be done.
        if (!std::erase(m_heroAgentId, agentId)) return;
        // Sent before the row is destroyed, so that the roster can still reach it to take the
        // selection away.
        const PartySelection gone{MEMBER_TYPE_HERO, false, PtPackHeroAgentId(m_playerId, agentId)};
        FrameNotify(m_frameId, ROW_NOTIFY_SELECT, &gone);  // the roster knows whether he was selected
        UiDestroyChild(m_frameId, GetHeroCode(agentId));
        NumberHeroes();
    }
    // Slots follow the order in the vector and close up after a removal: of agents 7, 9 and 12,
    // removing 9 moves 12 from slot 2 to slot 1, and its button then reads 2.
    void NumberHeroes() const {
        for (u32 slot = 0; slot < m_heroAgentId.size(); ++slot)
            Send(GetHeroCode(m_heroAgentId[slot]), HERO_MSG_SET_SLOT, slot);
        Rearrange();
    }
    // Runs at creation and whenever the available heroes or the party's lock change. The list
    // exists only while there is a hero to offer; a busy party merely hides it, so it is still
    // there afterwards.
    void UpdateHeroAdd() const {
        if (!IsOwnInOutpost() || !PtMapAllowsHeroes()) return;
        if (u32 index = 0; !CharCliAvailableHeroEnum(&index))
            UiDestroyChild(m_frameId, CHILD_HERO_ADD);
        else if (!Child(CHILD_HERO_ADD))
            FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_HERO_ADD, UiCtlProc<CPtHeroAdd>);
        Show(CHILD_HERO_ADD, !PartyCliIsBusy());
        Rearrange();
    }

    u32 m_party = 0;
    u32 m_playerId = 0;
    std::vector<u32> m_heroAgentId;  // by slot
    u32 m_calledTarget = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ROW_MSG_SELECT, &PtPlayer::OnSelect>(),
                                             UiOn<UI_MSG_HERO_AVAILABLE, &PtPlayer::UpdateHeroAdd>(),
                                             UiOn<UI_MSG_PARTY_LOCK_CHANGED, &PtPlayer::UpdateHeroAdd>(),
                                             UiOn<UI_MSG_PARTY_HERO_ADDED, &PtPlayer::OnHeroAdded>(),
                                             UiOn<UI_MSG_PARTY_HERO_REMOVED, &PtPlayer::OnHeroRemoved>(),
                                             UiOn<UI_MSG_PARTY_CALLED_TARGET, &PtPlayer::OnCall>(),
                                             UiOn<UI_MSG_PARTY_PLAYER_PRESENT, &PtPlayer::OnPresent>(),
                                             UiOn<UI_MSG_PARTY_PLAYER_ABSENT, &PtPlayer::OnAbsent>()};
};

}  // namespace

u32 PtPlayerProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<PtPlayer>(hdr, msg, out);
}
