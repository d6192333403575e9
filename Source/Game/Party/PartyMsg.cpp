/*
 * Applies the server's messages about parties to g_party and tells the interface what has changed.
 * The first message that adds something to an unknown party creates it, while removals leave
 * unknown ones alone. As a rule the state is changed before the broadcast, so that listeners who
 * query it find the new one. PartyShow repeats the main facts for a view that opens later, and
 * PartyTellLock reports when the party becomes busy or free.
 */
#include <algorithm>
#include <utility>

#include "Base/Str.h"
#include "Frame/FrApi.h"
#include "Game/Char/CharHooks.h"
#include "Game/Mission/MsCli.h"
#include "Game/Party/PartyInternal.h"
#include "Game/Party/PartyWire.h"
#include "Game/UiMsg.h"
#include "Net/Msg/MsgChannel.h"

// What the game server says about the members of parties.

namespace {

// If the own party is 12, then 12 is told as 0 and 15 stays 15.
u32 GetToldId(u32 party) {  // as messages name it
    return party == g_party->partyId ? 0 : party;
}
// Unlike PartyFind, it takes the number just as the server gave it, without putting the own party
// in place of 0, and its result may be changed.
Party* FindKnown(u32 party) {
    const auto found = g_party->parties.find(party);
    return found == g_party->parties.end() ? nullptr : &found->second;
}

// The records are locals of the handlers, and some point into vectors, so a listener must not keep
// them beyond the broadcast.
template <class Record>
void TellMembers(TUiMsg<const Record&> uiMsg, const Record* record) {
    g_charHooks.charRefreshAllParty();
    FrameBroadcastMsg(uiMsg, record);
}

void RemoveInvitation(u32 party, u32 kind) {
    // The lowest bit alone picks the list, but the interface gets the whole kind. Nothing is told
    // when the party wasn't in that list, so callers may try both.
    std::vector<u32>& invites = kind & 1 ? g_party->invitesOut : g_party->invitesIn;
    const UiMsgPartyInviteRemoved msg{party, kind};
    if (std::erase(invites, party)) FrameBroadcastMsg(UI_MSG_PARTY_INVITE_REMOVED, &msg);
}

void OnOwn(const PartyMsgOwn& message) {
    PartyState& state = *g_party;
    // Each exchange stores the new value and compares it with the old one. All of them come before
    // the first broadcast, so no listener sees a mix of old and new.
    const bool isNew = std::exchange(state.partyId, message.party) != message.party;
    const bool isLeaderNew = std::exchange(state.isLeader, message.isLeader != 0) != (message.isLeader != 0);
    const bool isActiveNew = std::exchange(state.isActive, message.isActive != 0) != (message.isActive != 0);
    // Reading the flag also clears it, so one answer uses it up. Say the player changed the mode
    // from 0 to 1: an answer of 0 differs from the stored 1, and an answer of 1 is announced
    // because of the flag.
    const bool wasModeAsked = std::exchange(state.isModeAsked, false);
    const bool isModeNew = std::exchange(state.mode, message.mode) != message.mode || wasModeAsked;
    const bool isEnteringNew = std::exchange(state.entering, message.entering) != message.entering;
    // Either is an answer. What the leader of another party has asked for has none.
    if (isActiveNew || isEnteringNew || isLeaderNew || isNew) state.isRequestPending = false;

    // The game view isn't there yet while the first one arrives; it is told when it opens.
    const u32 own = 0;
    if (isNew) {
        // Walks a copy, because RemoveInvitation erases from the list itself and would invalidate
        // the loop's iterators.
        for (const u32 party : std::vector(state.invitesIn))  // the old party keeps its invitations
            RemoveInvitation(party, 0);
        for (const u32 party : std::vector(state.invitesOut))
            RemoveInvitation(party, 1);
        g_charHooks.charRefreshAllParty();
    }
    if (isNew && MissionCliIsViewOpen()) FrameBroadcastMsg(UI_MSG_PARTY_CHANGED, &own);
    if (isLeaderNew) FrameBroadcastMsg(UI_MSG_PARTY_LEADER_CHANGED);
    // Both the active and the entering state are stored by now, so one call covers them.
    PartyTellLock();
    if (isActiveNew) {
        // The state holds a bool but the message carries a u32, hence the copy.
        const u32 isActive = state.isActive;
        FrameBroadcastMsg(UI_MSG_PARTY_ACTIVE_CHANGED, &isActive);
    }
    if (isModeNew) FrameBroadcastMsg(UI_MSG_PARTY_MODE_CHANGED, &state.mode);
    if (isEnteringNew) FrameBroadcastMsg(UI_MSG_PARTY_ENTERING_CHANGED, &state.entering);
}

// ---- Players ----

// Players don't hear what their opponents call out. Who watches has no party, and hears it all.
void TellCall(u32 party, u32 playerNumber, u32 target) {
    std::vector<u32>& callers = g_party->callers;
    // Erasing first keeps each player in the list at most once and moves a repeated call to the
    // end, where PartyCliGetLatestCaller begins. This happens for all parties, even when nothing
    // is told below.
    std::erase(callers, playerNumber);
    if (target) callers.push_back(playerNumber);
    if (GetToldId(party) && !MissionCliIsObserver()) return;
    // Player 7 calling agent 50 is told as 7, 50, 0, and the end of his call as 0, 0, 7.
    const UiMsgPartyCalledTarget msg{target ? playerNumber : 0, target, target ? 0 : playerNumber};
    FrameBroadcastMsg(UI_MSG_PARTY_CALLED_TARGET, &msg);
}

void OnPlayer(const PartyMsgPlayer& message) {
    const PartyPlayer player = {message.playerNumber, message.calledTarget, message.flags};
    std::vector<PartyPlayer>& players = g_party->parties[message.party].players;
    auto place = std::ranges::find(players, message.playerNumber, &PartyPlayer::playerNumber);
    const bool isNew = place == players.end();
    // A new player goes in with his real flags but no target. The comparison below then finds no
    // change of flags, which the added message covers, but does find a target he is already
    // calling.
    if (isNew) place = players.insert(place, {player.playerNumber, 0, player.flags});
    const PartyPlayer before = std::exchange(*place, player);

    const UiMsgPartyPlayer msg{GetToldId(message.party), &*place};
    // Leaves just the bits that differ, so each message goes out only when its own flag has
    // flipped.
    const u32 changed = before.flags ^ player.flags;
    const bool isPresent = player.flags & PARTY_PLAYER_PRESENT;
    if (isNew) TellMembers(UI_MSG_PARTY_PLAYER_ADDED, &msg);
    if (changed & PARTY_PLAYER_PRESENT)
        FrameBroadcastMsg(isPresent ? UI_MSG_PARTY_PLAYER_PRESENT : UI_MSG_PARTY_PLAYER_ABSENT, &msg);
    if (changed & PARTY_PLAYER_READY) FrameBroadcastMsg(UI_MSG_PARTY_PLAYER_READY, &msg);
    if (before.calledTarget != player.calledTarget) TellCall(message.party, player.playerNumber, player.calledTarget);
}
void OnPlayerGone(const PartyMsgPlayerGone& message) {
    Party* const party = FindKnown(message.party);
    if (!party) return;
    std::vector<PartyPlayer>& players = party->players;
    const auto place = std::ranges::find(players, message.playerNumber, &PartyPlayer::playerNumber);
    if (place == players.end()) return;
    // Must be read before the erase, which makes the iterator invalid.
    const bool isCalling = place->calledTarget;
    players.erase(place);
    const UiMsgPartyId msg{GetToldId(message.party), message.playerNumber};
    if (isCalling) TellCall(message.party, message.playerNumber, 0);
    TellMembers(UI_MSG_PARTY_PLAYER_REMOVED, &msg);
}

// ---- Henchmen and heroes ----

void OnHenchman(const PartyMsgHenchman& message) {
    // An agent already listed is ignored: his first entry stays as it is and nothing is told.
    if (PartyCliFindHenchman(message.party, message.agentId)) return;
    PartyHenchman henchman = {message.agentId, {}, {message.words[0], message.words[1]}};
    StrCopy(henchman.name, message.name, arrsize(henchman.name));
    std::vector<PartyHenchman>& henchmen = g_party->parties[message.party].henchmen;
    henchmen.push_back(henchman);
    const UiMsgPartyHenchman msg{GetToldId(message.party), &henchmen.back()};
    TellMembers(UI_MSG_PARTY_HENCHMAN_ADDED, &msg);
}
void OnHenchmanGone(const PartyMsgHenchmanGone& message) {
    Party* const party = FindKnown(message.party);
    if (!party) return;
    std::vector<PartyHenchman>& henchmen = party->henchmen;
    const UiMsgPartyId msg{GetToldId(message.party), message.agentId};
    // Agent 0 means all henchmen. The message for that carries only the party, so it gets a
    // pointer to that one field.
    if (!message.agentId) {
        henchmen.clear();
        TellMembers(UI_MSG_PARTY_HENCHMEN_CLEARED, &msg.party);
    } else if (std::erase_if(henchmen, [&](const PartyHenchman& h) { return h.agentId == message.agentId; })) {
        TellMembers(UI_MSG_PARTY_HENCHMAN_REMOVED, &msg);
    }
}

void OnHero(const PartyMsgHero& message) {
    std::vector<PartyHero>& heroes = g_party->parties[message.party].heroes;
    if (std::ranges::find(heroes, message.agentId, &PartyHero::agentId) != heroes.end()) return;
    heroes.push_back({message.agentId, message.ownerNumber, message.heroId, message.level});
    const UiMsgPartyHero msg{GetToldId(message.party), &heroes.back()};
    TellMembers(UI_MSG_PARTY_HERO_ADDED, &msg);
}
void OnHeroGone(const PartyMsgHeroGone& message) {
    Party* const party = FindKnown(message.party);
    if (!party) return;
    std::vector<PartyHero>& heroes = party->heroes;
    const auto place = std::ranges::find(heroes, message.agentId, &PartyHero::agentId);
    if (place == heroes.end()) return;
    // Filled before the erase, since the owner is known only from the entry.
    const UiMsgPartyHeroRemoved msg{GetToldId(message.party), message.agentId, place->ownerNumber};
    heroes.erase(place);
    TellMembers(UI_MSG_PARTY_HERO_REMOVED, &msg);
}

// ---- Others ----

void OnTeamAgent(const PartyMsgTeamAgent& message) {
    std::vector<u32>& agents = g_party->parties[message.party].teamAgents;
    // The agent is taken out in either case and put back if he belongs, so he can't be listed
    // twice. Repeating a member moves him to the end without a second added message.
    const bool wasMember = std::erase(agents, message.agentId);
    const u32 party = GetToldId(message.party);
    if (message.isMember) {
        agents.push_back(message.agentId);
        const UiMsgPartyTeamAgent msg{party, &agents.back()};
        if (!wasMember) FrameBroadcastMsg(UI_MSG_PARTY_TEAM_AGENT_ADDED, &msg);
    } else if (wasMember) {
        const UiMsgPartyId msg{party, message.agentId};
        FrameBroadcastMsg(UI_MSG_PARTY_TEAM_AGENT_REMOVED, &msg);
    }
}
void OnPairedAgent(const PartyMsgPairedAgent& message) {
    std::vector<PartyAgent>& agents = g_party->parties[message.party].pairedAgents;
    // The old entry is dropped first, so a repeated agent gets the new value instead of a second
    // entry.
    std::erase_if(agents, [&](const PartyAgent& agent) { return agent.agentId == message.agentId; });
    if (message.isMember) agents.push_back({message.agentId, message.value});
    g_charHooks.charRefreshAllParty();
}
void OnExtraSize(const PartyMsgExtraSize& message) {
    g_party->parties[message.party].extraSize = message.count;
    const UiMsgPartyId msg{GetToldId(message.party), message.count};
    FrameBroadcastMsg(UI_MSG_PARTY_EXTRA_SIZE_CHANGED, &msg);
}

// ---- Invitations ----

void OnInvitation(const PartyMsgInvitation& message) {
    std::vector<u32>& invites = message.isOutgoing ? g_party->invitesOut : g_party->invitesIn;
    // The players of the other party must have arrived before the invitation, or it is dropped; so
    // is one already listed.
    if (!PartyCliGetPlayerCount(message.party) || std::ranges::find(invites, message.party) != invites.end()) return;
    invites.push_back(message.party);
    const u32 party = message.party;
    FrameBroadcastMsg(message.isOutgoing ? UI_MSG_PARTY_INVITE_OUT_ADDED : UI_MSG_PARTY_INVITE_IN_ADDED, &party);
}
void OnInvitationGone(const PartyMsgInvitationGone& message) {
    RemoveInvitation(message.party, message.kind);
}
void OnGone(const PartyMsgGone& message) {
    // The invitations go before the party does, so a listener can still look it up when he hears
    // of their removal.
    RemoveInvitation(message.party, 0);
    RemoveInvitation(message.party, 1);
    g_party->parties.erase(message.party);
}

void OnLock(const PartyMsgLock& message) {
    // The message brings the total, not a difference.
    g_party->serverLocks = message.count;
    PartyTellLock();
}
void OnDataReady(const PartyMsgDataReady&) {
    g_party->isDataReady = true;
    if (MissionCliIsViewOpen()) FrameBroadcastMsg(UI_MSG_PARTY_DATA_READY);
}

// The handlers are reached through this table alone, so a new one has to be added here.
const CMsgModule s_messages(MSG_CHANNEL_GAME, {},
                            {MsgReceive<OnOwn>(), MsgReceive<OnPlayer>(), MsgReceive<OnPlayerGone>(),
                             MsgReceive<OnHenchman>(), MsgReceive<OnHenchmanGone>(), MsgReceive<OnHero>(),
                             MsgReceive<OnHeroGone>(), MsgReceive<OnTeamAgent>(), MsgReceive<OnPairedAgent>(),
                             MsgReceive<OnExtraSize>(), MsgReceive<OnInvitation>(), MsgReceive<OnInvitationGone>(),
                             MsgReceive<OnGone>(), MsgReceive<OnLock>(), MsgReceive<OnDataReady>()});

}  // namespace

void PartyTellLock() {
    // Tells only when the answer flips: going from two server locks to one is silent, while losing
    // the last one is told if nothing else keeps the party busy.
    const u32 isBusy = PartyCliIsBusy();
    if (std::exchange(g_party->wasBusy, isBusy != 0) != (isBusy != 0))
        FrameBroadcastMsg(UI_MSG_PARTY_LOCK_CHANGED, &isBusy);
}

// Only what differs from a freshly reset state is told, each part with the message its handler
// would use.
void PartyShow() {
    const u32 own = 0, isActive = g_party->isActive;
    if (g_party->partyId) FrameBroadcastMsg(UI_MSG_PARTY_CHANGED, &own);
    if (isActive) FrameBroadcastMsg(UI_MSG_PARTY_ACTIVE_CHANGED, &isActive);
    if (g_party->entering) FrameBroadcastMsg(UI_MSG_PARTY_ENTERING_CHANGED, &g_party->entering);
    if (g_party->isDataReady) FrameBroadcastMsg(UI_MSG_PARTY_DATA_READY);
    if (!g_party->entryText.empty()) PartyShowEntry();
}
// Replacing the whole state drops parties, callers, battles, searches and any pending request at
// once, and tells the interface nothing.
void PartyReset() {
    *g_party = {};
}
