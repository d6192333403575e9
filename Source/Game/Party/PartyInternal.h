#pragma once
#include <map>
#include <set>
#include <string>
#include <vector>

#include "Base/PropState.h"
#include "Game/Party/PartyCli.h"
#include "Game/Party/PartyEnter.h"
#include "Game/Party/PartySearch.h"

// What the parts of the party module share.

struct Party {
    std::vector<PartyPlayer> players;  // the leader first
    std::vector<PartyHenchman> henchmen;
    std::vector<PartyHero> heroes;
    std::vector<u32> teamAgents;
    std::vector<PartyAgent> pairedAgents;
    u32 extraSize = 0;
};

struct PartyState {  // all of one map
    std::map<u32, Party> parties;
    u32 partyId = 0;  // the own one
    bool isLeader = false;
    bool isActive = false;
    u32 mode = 0;
    bool isModeAsked = false;  // the server hasn't confirmed it yet
    u32 entering = 0;
    bool hasRedirect = false;
    bool isRequestPending = false;
    bool isDataReady = false;
    u32 serverLocks = 0;
    bool wasBusy = false;                    // when the interface was told last
    std::vector<u32> invitesIn, invitesOut;  // parties
    std::vector<u32> callers;                // player numbers of all parties, the last one called last

    std::u16string entryText;  // coded; empty: no notice
    u32 entryWord = 0;
    u32 entryEndMs = 0;
    u32 entryHasCancel = 0;
    std::vector<PartyBattle> battles;
    PartyMissionList missionList;
    std::vector<PartySearchEntry> searchEntries;
    u32 ownSearchId = 0;
    std::set<u32> searchRequestsTo, searchRequestsFrom;
};
extern const TPropState<PROP_PARTY, PartyState> g_party;

const Party* PartyFind(u32 party);  // 0: the own one; null: unknown

void PartyReset();  // the game has ended
void PartyShow();   // tells the game view, which has just opened
void PartyShowEntry();
void PartyTellLock();  // after every change of what PartyCliIsBusy looks at
