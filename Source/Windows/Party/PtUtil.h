#pragma once
#include "Frame/FrApi.h"

// What all windows of the party ask about its members and about the map. Texts are coded and temporary.

constexpr u32 PT_OWN_PARTY = 0;

enum EPtMemberType : u32 {
    MEMBER_TYPE_HENCHMAN = 2,    // the id is an agent's
    MEMBER_TYPE_HERO = 3,        // of PtPackHeroAgentId
    MEMBER_TYPE_INVITE_IN = 4,   // of the party that invites
    MEMBER_TYPE_INVITE_OUT = 5,  // or is invited
    MEMBER_TYPE_PLAYER = 9,
};

struct PartySelection {
    bool Names(u32 type, u32 memberId) const { return memberType == type && id == memberId; }

    u32 memberType = 0;
    u32 valid = 0;  // 0: that member is no longer selected, or nobody is
    u32 id = 0;
};

struct PtHeroAgent {
    u32 playerId;
    u32 heroAgentId;
};
u32 PtPackHeroAgentId(u32 playerId, u32 heroAgentId);  // 16 bits of each
PtHeroAgent PtUnpackHeroAgentId(u32 packed);

// ---- The map ----
bool PtMapAllowsParty();
bool PtMapAllowsHeroes();
bool PtMapHasEnterButton();
bool PtIsQueueOutpost();  // where parties wait for battles
bool PtIsTerritory2();    // its districts speak several languages
u32 PtGetMapMaxPartySize();

// ---- Members ----
bool PtCanInviteAgent(u32 agentId, u32* playerId = nullptr);
void PtInviteAgent(u32 agentId);  // a player's or a henchman
bool PtCanActOnSelection(const PartySelection& selection);
bool PtRemoveSelection(const PartySelection& selection);  // false: nothing was sent
TArray<u32> PtGetAvailableHeroes();                       // by their first profession
u32 PtGetPartySize(u32 partyId);
u32 PtGetPartySizeNoHenchmen(u32 partyId);

// ---- Texts; none is null ----
const char16_t* PtGetPlayerName(u32 playerId);
const char16_t* PtGetAgentName(u32 agentId);
const char16_t* PtGetLeaderName(u32 partyId);
const char16_t* PtGetPartyTitle(u32 partyIndex);  // of a party of the game map; may be empty

constexpr u32 PT_TEXT_MEMBER = 1222;  // professions and level, then the name
const char16_t* PtDescribeAgent(u32 agentId);
const char16_t* PtDescribeHero(u32 heroId);

// ---- The kinds of entries in the party search ----
constexpr u32 PT_SEARCH_TYPES = 5;  // also: none
u32 PtSearchTypeFromIndex(u32 index);
i32 PtSearchIndexFromType(u32 type);  // -1: there is no such type
u32 PtSearchTypeTextId(u32 type);
