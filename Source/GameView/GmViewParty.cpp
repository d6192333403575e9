/*
 * Keeps the party's windows and dialogs in step with the party messages, and turns slot numbers
 * from the player into targets, commander windows and hero skills. A table pairs each message with
 * a handler, and GmViewGetPartyReactions hands that table out. Handlers mostly look the state up
 * afresh in the party, mission and hero commander modules and keep nothing themselves; what must
 * outlast a window goes into the preferences. Requests to toggle a commander are broadcast as
 * messages and come back through the same table. Observers take another path: besides the main
 * window they can have several spawned ones, and one preference remembers whether these are
 * wanted.
 */
#include <optional>

#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Chat/ChatFilter.h"
#include "Game/Chat/CommCli.h"
#include "Game/Friend/Friend.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliMatch.h"
#include "Game/Party/PartyCli.h"
#include "Game/Party/PartyEnter.h"
#include "GameView/GmViewInternal.h"
#include "Settings/Pref.h"
#include "Ui/Core/UiCtl.h"
#include "Ui/Core/UiError.h"
#include "View/AvApi.h"
#include "Windows/Core/GmHeroCommander.h"
#include "Windows/Core/GmViewWindows.h"

// The party: its window, its members as targets, and the commanders of heroes and pets.

namespace {

constexpr u32 OWN_PARTY = 0;

// ---- The party window ----

void CreatePartyWindow(FrameId view) {
    // The old window goes before the test below, so a call made when there is no party any more
    // simply leaves the window closed.
    GmViewDestroyChild(view, CONTROL_PARTY_MAIN);
    // An observer has no party of his own, so for him the number of parties in the mission
    // decides.
    if (MissionCliIsObserver() ? !MissionCliGetPartyCount() : !PartyCliHasParty()) return;
    const FrameId id = GmViewCreateWindow(view, CONTROL_PARTY_MAIN);
    if (!id) return;
    FrameSetGamepadFlags(id, FRAME_GAMEPAD_SCOPE, 0);
    // The mission dialog can already be open when the window is rebuilt, and the new window has to
    // be told so.
    if (DialogGetFrame(view, DLG_SELECT_MISSION)) FrameSendMsg(id, PARTY_WINDOW_MSG_SELECTING, true);
    DialogApplyPrefPosition(id, true, false, GM_WINDOW_PREF_PARTY);
}

// Spawned windows share one child code, so they are found by walking the view's children; asking
// for the code alone could not tell them apart.
template <class Call>
void ForEachObservedParty(FrameId view, Call call) {
    UiForEachChild(view, [&](FrameId id) {
        if (FrameGetChildCode(id) == CONTROL_PARTY_SPAWNED) call(id);
    });
}

// A window that reports its closing may still be among the children, so the caller can leave it
// out by its id. With two spawned windows, one of them closing, the count is 1. The default 0
// leaves out none.
u32 CountObservedParties(FrameId view, FrameId leftOut = 0) {
    u32 count = 0;
    ForEachObservedParty(view, [&](FrameId id) { count += id != leftOut; });
    return count;
}

// Opens another window for the party named by notify.param, at the place in the sending window
// that the notification's rectangle describes. There are never more spawned windows than parties:
// in a mission with two, a third request is dropped.
void SpawnObservedParty(FrameId view, const FrameMsgNotify& notify) {
    if (CountObservedParties(view) >= MissionCliGetPartyCount()) return;
    const FrameId id = GmViewCreateWindow(view, CONTROL_PARTY_SPAWNED);
    if (!id) return;
    FrameSendMsg(id, PARTY_WINDOW_MSG_SET_PARTY, notify.param);
    const FrameSize16 defSize = FrameGetDefSize(notify.frameId);
    FrameSetDefSize(id, defSize);
    // The rectangle is in the sender's coordinates and must be mapped into the view's. Its upper
    // middle becomes the centre of the new window: left 10, right 30 and top 5 give the point (20,
    // 5), and if that maps to (220, 105), a window of 100 by 40 gets its corner at (170, 85).
    const Rect4f& rect = *notify.data.As<const Rect4f>();
    const Coord2f center = FrameMapPoint(notify.frameId, {(rect.left + rect.right) / 2, rect.top}, view);
    const Size2f size = FrameMeasure(id, {static_cast<f32>(defSize.width), 0});
    FrameSetRect(id, {center.x - size.width / 2, center.y - size.height / 2}, size);
}

// The main window is only hidden here, so that it can be shown again. The preference is cleared
// once the main window is hidden and no spawned window is left besides the one now closing; until
// then the observer still counts as wanting to see the parties.
void CloseObservedParty(FrameId view, const FrameMsgNotify& notify) {
    if (notify.childCode == CONTROL_PARTY_MAIN) GmViewSetShow(view, CONTROL_PARTY_MAIN, false, SHOW_TYPE_GAME);
    if (GmViewIsHidden(CONTROL_PARTY_MAIN, SHOW_TYPE_GAME) && !CountObservedParties(view, notify.frameId))
        PrefSetFlag(PREF_FLAG_OBSERVER_PARTIES, false);
}

// Passes over players who have no agent at the moment, and the one whose agent is under control,
// so nobody lands in his own list.
void RememberMember(u32 player) {
    const u32 agentId = CharCliPlayerGetAgent(player);
    if (agentId && agentId != CharCliAgentGetControlled()) GmViewRememberPlayer(player, FRIEND_CATEGORY_PARTY);
}

// Gives 0 for a null commander, for a hero who isn't found and for a hero without an agent.
// Callers therefore pass the result of a lookup straight in and test only the agent.
u32 GetHeroAgent(const GmHeroCommander* commander) {
    const CharHeroData* const hero = commander ? CharCliHeroFind(commander->heroId) : nullptr;
    return hero ? hero->agentId : 0;
}

// Each commander slot has its own dialog, numbered from DLG_AGENT_COMMANDER upwards. A window the
// player asked for is opened with DialogShow, one that is merely restored with DialogShowBeside.
// Without an agent there is nothing to command, and no window opens.
void ShowCommander(FrameId view, const GmHeroCommander& commander, bool isAsked) {
    const u32 agentId = GetHeroAgent(&commander), dialog = DLG_AGENT_COMMANDER + commander.slotIndex;
    if (!agentId) return;
    if (const FrameId id = isAsked ? DialogShow(view, dialog, true) : DialogShowBeside(view, dialog))
        FrameSendMsg(id, HERO_COMMANDER_MSG_SET_AGENT, agentId);
}

void OnPartyChanged(const GmViewMsg& msg) {
    // The message carries the party's id; the list of its players ends at the first null.
    for (u32 i = 0; const PartyPlayer* const member = PartyCliGetPlayer(msg.As<u32>(), i); ++i)
        RememberMember(member->playerNumber);
    CreatePartyWindow(msg.view);
    // The commanders are synchronised before the loop below goes through them, so that windows are
    // restored for the heroes of the party as it is now.
    GmHeroCommanderSync();
    // GmHeroCommanderEnum moves the index on by itself, which is why the loop has no step of its
    // own.
    for (u32 index = 0;
         const GmHeroCommander* const commander = GmHeroCommanderEnum(&index);)  // left open by the player
        if (PrefGetWindowVisible(DialogGetWindowPref(DLG_AGENT_COMMANDER + commander->slotIndex)))
            ShowCommander(msg.view, *commander, false);
}

void OnPlayerHere(const GmViewMsg& msg) {
    const auto& here = msg.As<UiMsgPartyPlayer>();
    // Serves both for players who join and for those already present. Members of other parties are
    // not remembered.
    if (here.party == OWN_PARTY) RememberMember(here.player->playerNumber);
}

// All parties of an observed game are known.
void OnDataReady(const GmViewMsg& msg) {
    CreatePartyWindow(msg.view);
    if (!MissionCliIsObserver()) return;
    // Brings back what the observer last chose; GmViewTogglePartyWindow and CloseObservedParty
    // write this preference.
    GmViewSetShow(msg.view, CONTROL_PARTY_MAIN, PrefGetFlag(PREF_FLAG_OBSERVER_PARTIES), SHOW_TYPE_GAME);
    DialogShow(msg.view, DLG_MAP_WINDOW, true);
}

// ---- Battles and missions ----

void ShowBattleGuide(FrameId view, bool show) {  // which closes also for whoever has just led the party
    DialogShow(view, DLG_PARTY_BATTLE, show && PartyCliIsLeader());
}

void OnEnteringChanged(const GmViewMsg& msg) {
    const bool isEntering = msg.As<u32>();
    // Where no party can be formed, the window disappears while the party is entering and returns
    // when entering ends.
    if (GmViewIsOutpost() && MissionCliGetMapFlags() & MISSION_NO_PARTY_FORMING)
        GmViewSetShow(msg.view, CONTROL_PARTY_MAIN, !isEntering, SHOW_TYPE_GAME);
    // When entering has ended without a mission, the guide comes back for a party that is still
    // active, unless the text of a refusal is on the screen.
    if (!isEntering && PartyCliIsActive() && !FrameGetChild(msg.view, CONTROL_ENTER_REFUSED))
        ShowBattleGuide(msg.view, true);
}

void OnEnterAnswer(const GmViewMsg& msg) {
    const auto& answer = msg.As<UiMsgPartyEnterAnswer>();
    constexpr u32 CODE_WITH_LONG_TEXT = 81;
    // The refusal is shown to the leader alone; other members get no text from here.
    if (PartyCliIsLeader() && answer.kind == PARTY_ANSWER_REFUSED)
        UiErrorShowText(msg.view, CONTROL_ENTER_REFUSED, answer.text, answer.code == CODE_WITH_LONG_TEXT, false);
}

void OnLeaderChanged(const GmViewMsg& msg) {  // he chooses for them
    if (!PartyCliIsLeader()) DialogShow(msg.view, DLG_SELECT_MISSION, false);
}

// ---- Heroes ----

FrameId GetCommanderFrame(FrameId view, u32 heroId) {
    // Gives 0 both for a hero without a commander and for a commander whose window isn't open.
    // OnCommanderToggle takes either as closed, and OnCommanderOpen then does nothing if there is
    // no commander.
    const GmHeroCommander* const commander = GmHeroCommanderFind(heroId);
    return commander ? DialogGetFrame(view, DLG_AGENT_COMMANDER + commander->slotIndex) : 0;
}

void OnCommanderClose(const GmViewMsg& msg) {
    if (const FrameId id = GetCommanderFrame(msg.view, msg.param.Value())) FrameClose(id);
}

void OnCommanderOpen(const GmViewMsg& msg) {
    if (const GmHeroCommander* const commander = GmHeroCommanderFind(msg.param.Value()))
        ShowCommander(msg.view, *commander, true);
}

void OnCommanderToggle(const GmViewMsg& msg) {
    if (GetCommanderFrame(msg.view, msg.param.Value()))
        OnCommanderClose(msg);
    else
        OnCommanderOpen(msg);
}

void OnHeroAdded(const GmViewMsg& msg) {
    const PartyHero& hero = *msg.As<UiMsgPartyHero>().hero;
    // Heroes whom other members bring along get no commander here.
    if (hero.ownerNumber == MissionCliGetPlayerId()) GmHeroCommanderGetByHero(hero.heroId);
}

// The message names an agent that may be gone already: it is the hero who has a commander and no place in the party.
// One who is still here is only on his way into another party with her.
void OnHeroRemoved(const GmViewMsg& msg) {
    if (msg.As<UiMsgPartyHeroRemoved>().ownerNumber != MissionCliGetPlayerId()) return;
    for (u32 index = 0; const GmHeroCommander* const commander = GmHeroCommanderEnum(&index);) {
        const u32 heroId = commander->heroId;
        // Either reason is enough to keep the commander: a place in the party, or an agent that
        // still exists.
        if (GmHeroCommanderIsInParty(heroId) || GetHeroAgent(commander)) continue;
        // The window must be closed before the commander is removed: OnCommanderClose finds the
        // window through the commander's slot, and once the commander was gone the window would
        // stay open.
        FrameBroadcastMsg(UI_MSG_HERO_COMMANDER_CLOSE, heroId);
        GmHeroCommanderRemove(heroId);
    }
}

// ---- Pets ----

void GmViewOpenPetCommander(const GmViewMsg& msg) {
    CharPet pet;
    if (!CharCliPetGetInfo(msg.param.Value(), &pet)) return;
    // The owner decides the dialog: the player's pet has one of its own, and a hero's pet uses the
    // one of that hero's commander slot. For a pet of anybody else, neither test succeeds and
    // nothing opens.
    if (pet.ownerAgent == CharCliAgentGetControlled())
        DialogShow(msg.view, DLG_PET_COMMANDER_PLAYER, true, pet.agentId);
    const CharHero* const hero = CharCliHeroFindByAgent(pet.ownerAgent);
    if (const GmHeroCommander* const commander = hero ? GmHeroCommanderFind(hero->hero) : nullptr)
        DialogShow(msg.view, DLG_PET_COMMANDER_HERO + commander->slotIndex, true, pet.agentId);
}

void GmViewClosePetCommanders(const GmViewMsg& msg) {
    // Goes from the player's pet dialog to that of the last hero slot as one unbroken range of
    // numbers, so these dialog ids have to stay next to each other.
    for (u32 dialog = DLG_PET_COMMANDER_PLAYER; dialog < DLG_PET_COMMANDER_HERO + GM_HERO_COMMANDERS; ++dialog) {
        u32 agentId = 0;
        if (GmViewSend(msg.view, DialogGetCode(dialog), PET_COMMANDER_MSG_GET_PET, {}, &agentId) &&
            agentId == msg.param.Value())
            FrameClose(DialogGetFrame(msg.view, dialog));
    }
}

// Asks by broadcast whether the pet is already shown. If nobody answers, isOpen stays 0 and the
// commander is opened.
void OnPetCommanderToggle(const GmViewMsg& msg) {
    u32 isOpen = 0;
    FrameBroadcastMsg(UI_MSG_PET_COMMANDER_QUERY, msg.param, &isOpen);
    if (isOpen)
        GmViewClosePetCommanders(msg);
    else
        GmViewOpenPetCommander(msg);
}

constexpr GmViewReaction s_reactions[] = {
    {UI_MSG_PARTY_CHANGED, OnPartyChanged},
    {UI_MSG_PARTY_PLAYER_ADDED, OnPlayerHere},
    {UI_MSG_PARTY_PLAYER_PRESENT, OnPlayerHere},
    {UI_MSG_PARTY_DATA_READY, OnDataReady},
    {UI_MSG_PARTY_ENTERING_CHANGED, OnEnteringChanged},
    {UI_MSG_PARTY_ENTER_ANSWER, OnEnterAnswer},
    {UI_MSG_PARTY_LEADER_CHANGED, OnLeaderChanged},
    {UI_MSG_PARTY_REFUSED,
     [](const GmViewMsg& msg) { CommCliPostCodedText(COMM_ERROR, msg.As<UiMsgPartyRefused>().text); }},
    {UI_MSG_PARTY_ACTIVE_CHANGED,
     [](const GmViewMsg& msg) {
         // Only the end is handled here; the guide is opened by OnEnteringChanged or by
         // UI_MSG_BATTLE_GUIDE_SHOW.
         if (!msg.As<u32>()) ShowBattleGuide(msg.view, false);
     }},
    {UI_MSG_BATTLE_GUIDE_SHOW, [](const GmViewMsg& msg) { ShowBattleGuide(msg.view, msg.As<u32>()); }},
    {UI_MSG_PARTY_LOCK_CHANGED,
     [](const GmViewMsg& msg) {
         // Locking the party closes the search; unlocking doesn't open it again.
         if (msg.As<u32>()) DialogShow(msg.view, DLG_PARTY_SEARCH, false);
     }},

    {UI_MSG_PARTY_HERO_ADDED, OnHeroAdded},
    {UI_MSG_PARTY_HERO_REMOVED, OnHeroRemoved},
    {UI_MSG_HERO_COMMANDER_CLOSE, OnCommanderClose},
    {UI_MSG_HERO_COMMANDER_OPEN, OnCommanderOpen},
    {UI_MSG_HERO_COMMANDER_TOGGLE, OnCommanderToggle},
    {UI_MSG_PET_COMMANDER_CLOSE, GmViewClosePetCommanders},
    {UI_MSG_PET_COMMANDER_OPEN, GmViewOpenPetCommander},
    {UI_MSG_PET_COMMANDER_TOGGLE, OnPetCommanderToggle},
};

}  // namespace

// The span points to a constant table that lasts as long as the program, so it may be kept.
std::span<const GmViewReaction> GmViewGetPartyReactions() {
    return s_reactions;
}

// Takes the name in its chat form and reduces it to the plain one before it is added. A player
// without a chat name, or one whose plain name comes out empty, is not added.
void GmViewRememberPlayer(u32 player, u32 friendCategory) {
    const char16_t* const chatName = CharCliPlayerGetChatName(player);
    if (!chatName) return;
    char16_t name[CHAR_NAME_CHARS];
    CtCopyPlainName(name, chatName, arrsize(name));
    if (name[0]) FriendAdd(name, name, friendCategory);
}

// ---- The party window ----

void GmViewShowObservedParties(FrameId view) {
    // The spawned windows follow the mask of the main window: whatever hides that one, for
    // whichever reason, hides them too.
    ForEachObservedParty(view, [](FrameId id) { FrameShow(id, !g_gmView.hideMasks[CONTROL_PARTY_MAIN]); });
}

// For an observer this switches all party windows together and remembers the choice. For a player
// it opens a missing window; an existing one is destroyed on a game map, but only activated
// elsewhere.
void GmViewTogglePartyWindow(FrameId view) {
    const FrameId id = FrameGetChild(view, CONTROL_PARTY_MAIN);
    if (MissionCliIsObserver()) {
        // Hidden now means shown next, so this is the state to be reached. It is set on the main
        // window first, because GmViewShowObservedParties reads that window's mask.
        const bool show = GmViewIsHidden(CONTROL_PARTY_MAIN, SHOW_TYPE_GAME);
        GmViewSetShow(view, CONTROL_PARTY_MAIN, show, SHOW_TYPE_GAME);
        GmViewShowObservedParties(view);
        PrefSetFlag(PREF_FLAG_OBSERVER_PARTIES, show);
        if (show && !id) CreatePartyWindow(view);
    } else if (!id) {
        CreatePartyWindow(view);
    } else if (GmViewIsGameMap()) {
        FrameDestroy(id);
    } else {
        FrameActivate(id);
    }
}

void GmViewOnPartyWindowNotify(FrameId view, const FrameMsgNotify& notify) {
    switch (notify.notifyId) {
        case PARTY_WINDOW_NOTIFY_CLOSE:
            if (MissionCliIsObserver()) CloseObservedParty(view, notify);
            break;
        case PARTY_WINDOW_NOTIFY_SPAWN:
            if (MissionCliIsObserver()) SpawnObservedParty(view, notify);
            break;
        case PARTY_WINDOW_NOTIFY_SELECT_MISSION:
            // Missions are chosen for one's own party, so a spawned window must not send this.
            ASSERT(notify.childCode != CONTROL_PARTY_SPAWNED);
            DialogShow(view, DLG_SELECT_MISSION, true, notify.param);
            break;
        case PARTY_WINDOW_NOTIFY_MENU:
            DialogShow(view, DLG_PARTY_CONTEXT_MENU, true, notify.param);
            break;
    }
}

// ---- Members as targets ----

void GmViewSelectPartySlot(u32 slot) {
    // PartyCliGetSlot fills in the state and the id together. The state tells what kind of id it
    // is and so which message must carry it; for a slot that doesn't exist nothing is sent.
    u32 state;
    UiMsgGameSelect select{UiMsgGameSelect::FLAG_NO_INTERACT, 0};
    if (PartyCliGetSlot(slot, &state, &select.id))
        FrameBroadcastMsg(state == PARTY_SLOT_AGENT ? UI_MSG_GAME_SELECT : UI_MSG_GAME_SELECT_PLAYER, &select);
}

void GmViewCyclePartyTarget(bool next) {
    // A dead player is watching somebody, so the cycle goes on from the one he watches and not
    // from his target.
    const bool isDead = AvGetCharFlags(CharCliAgentGetControlled()) & CHAR_STATUS_DEAD;
    const u32 current = isDead ? AvGetViewAgent() : AvGetTarget();
    std::vector<u32> slots;  // whoever isn't there can't be a target
    std::optional<std::size_t> from;
    for (u32 slot = 0, state, id; PartyCliGetSlot(slot, &state, &id); ++slot) {
        if (state != PARTY_SLOT_AGENT) continue;
        // Taken before the slot is added, so it is the position the slot is about to get in the
        // list, not the slot's number in the party.
        if (id == current) from = slots.size();
        slots.push_back(slot);
    }
    // Wraps around at both ends. With four members and none of them targeted, next gives (3 + 1) %
    // 4 = 0, the first, and previous gives (0 + 3) % 4 = 3, the last. An empty list is skipped,
    // which also keeps the remainder from dividing by zero.
    if (const std::size_t count = slots.size())
        GmViewSelectPartySlot(
            slots[next ? (from.value_or(count - 1) + 1) % count : (from.value_or(0) + count - 1) % count]);
}

// ---- Heroes and pets ----

void GmViewToggleHeroCommander(u32 slot) {
    if (const GmHeroCommander* const commander = GmHeroCommanderGetBySlot(slot))
        FrameBroadcastMsg(UI_MSG_HERO_COMMANDER_TOGGLE, commander->heroId);
}

void GmViewTogglePetCommander(u32 ownerAgent) {
    // Stops at the first pet of this owner; if he has none, nothing is sent.
    for (u32 index = 0; const u32 agentId = CharCliPetEnum(&index);)
        if (CharPet pet; CharCliPetGetInfo(agentId, &pet) && pet.ownerAgent == ownerAgent)
            return FrameBroadcastMsg(UI_MSG_PET_COMMANDER_TOGGLE, agentId);
}

void GmViewToggleHeroPetCommander(u32 slot) {
    if (const u32 agentId = GetHeroAgent(GmHeroCommanderGetBySlot(slot))) GmViewTogglePetCommander(agentId);
}

void GmViewUseHeroSkill(u32 slot, u32 hotKey) {
    const u32 agentId = GetHeroAgent(GmHeroCommanderGetBySlot(slot));
    if (!agentId) return;
    u32 skill, copy;
    CharCliSkillBarGetSkill(agentId, hotKey, &skill, &copy);
    // No skill lies on this key.
    if (!skill) return;
    // While actions are suppressed, the key toggles the hero's skill instead of using it.
    // Otherwise the skill is used on a game map only, at the player's own target, or at 0 if it
    // takes none.
    if (g_gmView.Has(GM_VIEW_FLAG_SUPPRESS_ACTIONS))
        CharCliHeroToggleSkill(agentId, hotKey);
    else if (GmViewIsGameMap())
        CharCliHeroUseSkill(agentId, hotKey,
                            ConstSkillGetData(skill).targetType == SKILL_TARGET_NONE ? 0 : AvGetTarget());
}
