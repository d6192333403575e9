/*
 * Keeps the client's copy of the party search board in g_party and passes the player's wishes
 * about it to the server. The handlers for server messages change that state first and then
 * broadcast a UI message, so a listener that looks something up already finds the new state. The
 * query functions read the same state. The commands at the end only send: they change nothing
 * here, and their effect shows when the server answers with messages for the handlers.
 */
#include "Game/Party/PartySearch.h"

#include <algorithm>

#include "Base/Str.h"
#include "Frame/FrApi.h"
#include "Game/Party/PartyInternal.h"
#include "Game/Party/PartyWire.h"
#include "Game/UiMsg.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/NetGame.h"

namespace {

void OnEntry(const PartyMsgSearchEntry& message) {
    PartySearchEntry entry = {message.searchId,
                              message.type,
                              message.flags,
                              message.district,
                              message.language,
                              message.size,
                              message.secondSize,
                              {},
                              {},
                              message.primaryProfession,
                              message.secondaryProfession,
                              message.level,
                              message.sortKey};
    // The texts are arrays and can't be set in the initializer above, so they start empty and are
    // copied here, each limited by the size of its target: 32 and 20 units.
    StrCopy(entry.description, message.description, arrsize(entry.description));
    StrCopy(entry.leaderName, message.leaderName, arrsize(entry.leaderName));
    std::vector<PartySearchEntry>& entries = g_party->searchEntries;
    // Looking for the id first keeps each searchId in the list at most once: a known one is
    // overwritten in place, a new one goes to the end.
    const auto place = std::ranges::find(entries, message.searchId, &PartySearchEntry::searchId);
    if (place == entries.end()) {
        entries.push_back(entry);
        // The message points into the vector itself. A later push_back or erase can invalidate the
        // pointer, so a listener that needs the entry longer should keep its searchId.
        const UiMsgSearchEntry msg{&entries.back(), 0};
        FrameBroadcastMsg(UI_MSG_SEARCH_ENTRY_ADDED, &msg);
        return;
    }
    // Must be worked out before the old entry is overwritten. A sortKey going from 5 to 7 gives 2
    // | 4 = 6, redraw and moved; a new description alone gives 2.
    const bool isMoved = place->sortKey != entry.sortKey || place->type != entry.type;
    *place = entry;
    const UiMsgSearchEntry msg{&*place, SEARCH_ENTRY_REDRAW | (isMoved ? SEARCH_ENTRY_MOVED : 0u)};
    FrameBroadcastMsg(UI_MSG_SEARCH_ENTRY_CHANGED, &msg);
}
void OnGone(const PartyMsgSearchGone& message) {
    const u32 searchId = message.searchId;
    // Requests are dropped even if the entry itself isn't in the list; erasing an absent id does
    // nothing. Only the removal of a listed entry is broadcast.
    g_party->searchRequestsTo.erase(searchId);
    g_party->searchRequestsFrom.erase(searchId);
    if (std::erase_if(g_party->searchEntries, [&](const PartySearchEntry& e) { return e.searchId == searchId; }))
        FrameBroadcastMsg(UI_MSG_SEARCH_ENTRY_REMOVED, &searchId);
}
void OnOwn(const PartyMsgSearchOwn& message) {
    g_party->ownSearchId = message.searchId;
    // Requests in both directions are kept relative to the own entry, so they start anew with each
    // message about it, also when the id is 0 or the same as before.
    g_party->searchRequestsTo.clear();
    g_party->searchRequestsFrom.clear();
    FrameBroadcastMsg(UI_MSG_SEARCH_OWN_SET, &g_party->ownSearchId);
}
void OnRequest(const PartyMsgSearchRequest& message) {
    const u32 searchId = message.searchId;
    switch (message.request) {
        case PARTY_SEARCH_REQUEST_FROM:
            g_party->searchRequestsFrom.insert(searchId);
            FrameBroadcastMsg(UI_MSG_SEARCH_REQUEST_IN, &searchId);
            break;
        case PARTY_SEARCH_REQUEST_TO:
            g_party->searchRequestsTo.insert(searchId);
            FrameBroadcastMsg(UI_MSG_SEARCH_REQUEST_OUT, &searchId);
            break;
        // PARTY_SEARCH_REQUEST_NONE and any unknown value end up here and clear both directions,
        // as the message doesn't say which one was meant.
        default:
            g_party->searchRequestsTo.erase(searchId);
            g_party->searchRequestsFrom.erase(searchId);
            FrameBroadcastMsg(UI_MSG_SEARCH_REQUEST_CLEARED, &searchId);
    }
}

const CMsgModule s_messages(MSG_CHANNEL_GAME,
                            {MsgSend<PartyCmdSearchPost>(), MsgSend<PartyCmdSearchRemove>(),
                             MsgSend<PartyCmdSearchRequest>(), MsgSend<PartyCmdSearchDecline>(),
                             MsgSend<PartyCmdSearchType>()},
                            {MsgReceive<OnEntry>(), MsgReceive<OnGone>(), MsgReceive<OnOwn>(),
                             MsgReceive<OnRequest>()});

}  // namespace

// Returns the entry at *index and moves the index on by one; at the end the index stays as it is.
// With two entries, calls from 0 on give the first, the second, then null. If an entry is erased
// between two calls, the later ones shift down and one can be skipped.
const PartySearchEntry* PartyCliSearchEnum(u32* index) {
    return *index < g_party->searchEntries.size() ? &g_party->searchEntries[(*index)++] : nullptr;
}
// The result points into the list and is good only until the list changes. Null if the id isn't on
// the board.
const PartySearchEntry* PartyCliGetSearchEntry(u32 searchId) {
    for (const PartySearchEntry& entry : g_party->searchEntries) {
        if (entry.searchId == searchId) return &entry;
    }
    return nullptr;
}
u32 PartyCliSearchGetOwnId() {
    return g_party->ownSearchId;
}
bool PartyCliSearchHasRequestTo(u32 searchId) {
    return g_party->searchRequestsTo.contains(searchId);
}
bool PartyCliSearchHasRequestFrom(u32 searchId) {
    return g_party->searchRequestsFrom.contains(searchId);
}

void PartyCliSearchPost(u32 type, const char16_t* description, u32 targetId) {
    PartyCmdSearchPost command = {.type = type, .description = {}, .targetId = targetId};
    // The command has a fixed array for the text, so the copy is limited to its 32 units.
    StrCopy(command.description, description, arrsize(command.description));
    GcSendMessage(command);
}
void PartyCliSearchRemove() {
    GcSendMessage(PartyCmdSearchRemove{});
}
void PartyCliSearchSetType(u32 type) {
    GcSendMessage(PartyCmdSearchType{.type = type});
}
void PartyCliSearchRequest(u32 searchId) {
    GcSendMessage(PartyCmdSearchRequest{.searchId = searchId});
}
void PartyCliSearchDecline(u32 searchId) {
    GcSendMessage(PartyCmdSearchDecline{.searchId = searchId});
}
