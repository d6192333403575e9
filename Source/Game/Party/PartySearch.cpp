#include "Game/Party/PartySearch.h"

#include "Game/Party/PartyInternal.h"

const PartySearchEntry* PartyCliSearchEnum(u32* index) {
    return *index < g_party->searchEntries.size() ? &g_party->searchEntries[(*index)++] : nullptr;
}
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
