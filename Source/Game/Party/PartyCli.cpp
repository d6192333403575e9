/*
 * Answers questions about the parties held in g_party and changes nothing there. The queries on
 * member lists go through GetEntry, GetCount or FindEntry, which take the wanted list as a pointer
 * to member and look the party up with PartyFind. So number 0 means the own party in all of them,
 * and an unknown party gives null, 0 or false. The pointers handed out lead straight into the
 * vectors that the message handlers change.
 */
#include "Game/Party/PartyCli.h"

#include <algorithm>
#include <ranges>

#include "Game/Char/CharCli.h"
#include "Game/Party/PartyInternal.h"

const TPropState<PROP_PARTY, PartyState> g_party;

namespace {

// Null past the end lets a caller count up until it comes: with three players, indexes 0 to 2 give
// entries and 3 gives null.
template <class Entry>
const Entry* GetEntry(u32 party, std::vector<Entry> Party::*list, u32 index) {
    const Party* const found = PartyFind(party);
    return found && index < (found->*list).size() ? &(found->*list)[index] : nullptr;
}
template <class Entry>
u32 GetCount(u32 party, std::vector<Entry> Party::*list) {
    const Party* const found = PartyFind(party);
    return found ? static_cast<u32>((found->*list).size()) : 0;
}
// Gives the first entry whose field equals the value. The index is optional and written only on
// success, so the caller's variable keeps its old content otherwise.
template <class Entry>
const Entry* FindEntry(u32 party, std::vector<Entry> Party::*list, u32 Entry::*field, u32 value, u32* index) {
    const Party* const found = PartyFind(party);
    if (!found) return nullptr;
    const auto entry = std::ranges::find(found->*list, value, field);
    if (entry == (found->*list).end()) return nullptr;
    if (index) *index = static_cast<u32>(entry - (found->*list).begin());
    return &*entry;
}

}  // namespace

const Party* PartyFind(u32 party) {
    // Uses find and not the subscript operator, so asking about an unknown party doesn't create an
    // empty one.
    const auto found = g_party->parties.find(party ? party : g_party->partyId);
    return found == g_party->parties.end() ? nullptr : &found->second;
}

// ---- The own party ----

u32 PartyCliGetPartyId() {
    return g_party->partyId;
}
bool PartyCliHasParty() {
    return g_party->partyId;
}
bool PartyCliIsLeader() {
    return g_party->isLeader;
}
bool PartyCliIsActive() {
    return g_party->isActive;
}
bool PartyCliIsEntering() {
    return g_party->entering;
}
u32 PartyCliGetMode() {
    return g_party->mode;
}
bool PartyCliIsBusy() {
    return g_party->serverLocks || g_party->isActive || g_party->entering;
}
const PartyPlayer* PartyCliGetLatestCaller(u32 party) {
    // The list mixes the players of all parties, so it is walked from its end and whoever isn't in
    // this party is skipped. With callers 4, 9, 7 and a party of 4 and 9, the answer is 9.
    for (const u32 caller : std::views::reverse(g_party->callers))
        if (const auto* player = FindEntry(party, &Party::players, &PartyPlayer::playerNumber, caller, nullptr))
            return player;
    return nullptr;
}
u32 PartyCliGetInvitation(bool incoming, u32 index) {
    const std::vector<u32>& invites = incoming ? g_party->invitesIn : g_party->invitesOut;
    return index < invites.size() ? invites[index] : 0;
}
bool PartyCliIsPlayerInvited(u32 playerNumber) {
    // Invitations name parties, not players, so every known player of an invited party counts as
    // invited.
    return std::ranges::any_of(g_party->invitesOut, [&](u32 party) { return PartyCliFindPlayer(party, playerNumber); });
}

// ---- Any party ----

u32 PartyCliGetPlayerCount(u32 party) {
    return GetCount(party, &Party::players);
}
u32 PartyCliGetHenchmanCount(u32 party) {
    return GetCount(party, &Party::henchmen);
}
u32 PartyCliGetHeroCount(u32 party) {
    return GetCount(party, &Party::heroes);
}
u32 PartyCliGetTeamAgentCount(u32 party) {
    return GetCount(party, &Party::teamAgents);
}
u32 PartyCliGetExtraSize(u32 party) {
    const Party* const found = PartyFind(party);
    return found ? found->extraSize : 0;
}
const PartyPlayer* PartyCliGetPlayer(u32 party, u32 index) {
    return GetEntry(party, &Party::players, index);
}
const PartyHenchman* PartyCliGetHenchman(u32 party, u32 index) {
    return GetEntry(party, &Party::henchmen, index);
}
const PartyHero* PartyCliGetHero(u32 party, u32 index) {
    return GetEntry(party, &Party::heroes, index);
}
const u32* PartyCliGetTeamAgent(u32 party, u32 index) {
    return GetEntry(party, &Party::teamAgents, index);
}
bool PartyCliFindPlayer(u32 party, u32 playerNumber, u32* index) {
    return FindEntry(party, &Party::players, &PartyPlayer::playerNumber, playerNumber, index);
}
bool PartyCliFindHenchman(u32 party, u32 agentId, u32* index) {
    return FindEntry(party, &Party::henchmen, &PartyHenchman::agentId, agentId, index);
}
bool PartyCliFindHero(u32 party, u32 agentId, u32* index) {
    return FindEntry(party, &Party::heroes, &PartyHero::agentId, agentId, index);
}
bool PartyCliFindPairedAgent(u32 party, u32 agentId, u32* value) {
    const PartyAgent* const agent = FindEntry(party, &Party::pairedAgents, &PartyAgent::agentId, agentId, nullptr);
    if (agent && value) *value = agent->value;
    return agent;
}
bool PartyCliIsPlayerReady(u32 party, u32 playerNumber) {
    const PartyPlayer* const player =
        FindEntry(party, &Party::players, &PartyPlayer::playerNumber, playerNumber, nullptr);
    return player && player->flags & PARTY_PLAYER_READY;
}

bool PartyCliGetSlot(u32 slot, u32* state, u32* id) {
    const Party* const own = PartyFind(0);
    if (!own) return false;
    // Offers one member for the next slot. The slot is captured by reference, so the countdown
    // runs on through all the loops: asked for slot 2, the first two offers return false and the
    // third returns true. The outputs are written at each offer, so they mean something only when
    // the function returns true.
    const auto take = [&](u32 slotState, u32 slotId) {
        *state = slotState;
        *id = slotId;
        return !slot--;
    };
    for (const PartyPlayer& player : own->players) {
        const u32 agentId = CharCliPlayerGetAgent(player.playerNumber);
        // The choice makes exactly one offer for each player, so one without an agent still takes
        // up one slot.
        if (agentId ? take(PARTY_SLOT_AGENT, agentId) : take(PARTY_SLOT_PLAYER, player.playerNumber)) return true;
        for (const PartyHero& hero : own->heroes) {
            // The owner must be tested first, because an offer counts the slot down even when it
            // returns false.
            if (hero.ownerNumber == player.playerNumber && take(PARTY_SLOT_AGENT, hero.agentId)) return true;
        }
    }
    for (const PartyHenchman& henchman : own->henchmen) {
        if (take(PARTY_SLOT_AGENT, henchman.agentId)) return true;
    }
    return std::ranges::any_of(own->teamAgents, [&](u32 agentId) { return take(PARTY_SLOT_AGENT, agentId); });
}
