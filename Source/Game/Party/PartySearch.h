#pragma once
#include "Base/Types.h"

// The board where parties look for players, and players for parties.

struct PartySearchEntry {
    u32 searchId;
    u32 type;   // 0 to 4
    u32 flags;  // bit 0: the party's mode
    u32 district;
    u32 language;
    u32 size;
    u32 secondSize;  // 0 none
    char16_t description[32];
    char16_t leaderName[20];
    u32 primaryProfession;
    u32 secondaryProfession;
    u32 level;
    u32 sortKey;
};
const PartySearchEntry* PartyCliSearchEnum(u32* index);  // from 0 on; null at the end
const PartySearchEntry* PartyCliGetSearchEntry(u32 searchId);
u32 PartyCliSearchGetOwnId();                   // 0 none
bool PartyCliSearchHasRequestTo(u32 searchId);  // the own party wants to join that one
bool PartyCliSearchHasRequestFrom(u32 searchId);

void PartyCliSearchPost(u32 type, const char16_t* description, u32 targetId);
void PartyCliSearchRemove();
void PartyCliSearchSetType(u32 type);
void PartyCliSearchRequest(u32 searchId);
void PartyCliSearchDecline(u32 searchId);  // also withdraws an own request

enum ESearchEntryChange : u32 { SEARCH_ENTRY_REDRAW = 2, SEARCH_ENTRY_MOVED = 4 };
struct UiMsgSearchEntry {
    const PartySearchEntry* entry;
    u32 changes;  // of UI_MSG_SEARCH_ENTRY_CHANGED: ESearchEntryChange
};
