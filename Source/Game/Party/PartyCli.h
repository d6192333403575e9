#pragma once
#include <span>

#include "Base/Types.h"
#include "Game/Party/PartyWire.h"

// Parties: who belongs to them, and how they are formed. A player alone is a party of one. Party 0 means the own
// party, whose real number PartyCliGetPartyId tells; messages name it 0, too.
//
// Entries are valid until the next change of their party.

struct PartyPlayer {
    u32 playerNumber;
    u32 calledTarget;  // agent id, 0 none
    u32 flags;         // EPartyPlayerFlag
};
struct PartyHenchman {
    u32 agentId;
    char16_t name[20];
    u32 words[2];
};
struct PartyHero {
    u32 agentId;
    u32 ownerNumber;
    u32 heroId;
    u32 level;
};
struct PartyAgent {
    u32 agentId;
    u32 value;
};

// ---- The own party ----
u32 PartyCliGetPartyId();  // 0 none
bool PartyCliHasParty();
bool PartyCliIsLeader();    // the player leads it
bool PartyCliIsActive();    // it waits for a battle
bool PartyCliIsEntering();  // a mission
u32 PartyCliGetMode();
bool PartyCliIsBusy();                                      // nobody may join or leave
const PartyPlayer* PartyCliGetLatestCaller(u32 party = 0);  // who called a target last; null: nobody
u32 PartyCliGetInvitation(bool incoming, u32 index);        // the other party; 0 after the last
bool PartyCliIsPlayerInvited(u32 playerNumber);

// ---- Any party ----
u32 PartyCliGetPlayerCount(u32 party);  // 0 for an unknown party
u32 PartyCliGetHenchmanCount(u32 party);
u32 PartyCliGetHeroCount(u32 party);
u32 PartyCliGetTeamAgentCount(u32 party);
u32 PartyCliGetExtraSize(u32 party);                         // further members, whom the client doesn't know
const PartyPlayer* PartyCliGetPlayer(u32 party, u32 index);  // null after the last; the first leads
const PartyHenchman* PartyCliGetHenchman(u32 party, u32 index);
const PartyHero* PartyCliGetHero(u32 party, u32 index);
const u32* PartyCliGetTeamAgent(u32 party, u32 index);  // an agent id
bool PartyCliFindPlayer(u32 party, u32 playerNumber, u32* index = nullptr);
bool PartyCliFindHenchman(u32 party, u32 agentId, u32* index = nullptr);
bool PartyCliFindHero(u32 party, u32 agentId, u32* index = nullptr);
bool PartyCliFindPairedAgent(u32 party, u32 agentId, u32* value = nullptr);
bool PartyCliIsPlayerReady(u32 party, u32 playerNumber);

// The members of the own party as its window lists them, from 0 on: each player with his heroes, then henchmen, then
// all others. False after the last.
enum EPartySlot : u32 {
    PARTY_SLOT_AGENT = 0,
    PARTY_SLOT_PLAYER = 1,  // who has no agent: his number
};
bool PartyCliGetSlot(u32 slot, u32* state, u32* id);

// ---- Forming it: the first eight are the leader's ----
void PartyCliInviteAgent(u32 agentId);
void PartyCliInvitePlayer(u32 playerNumber);
void PartyCliInviteByName(const char16_t* name);
void PartyCliCancelInvitation(u32 party);
void PartyCliAcceptInvitation(u32 party);
void PartyCliDeclineInvitation(u32 party);
void PartyCliKickAgent(u32 agentId);
void PartyCliKickPlayer(u32 playerNumber);
void PartyCliLeave();
void PartyCliSetMode(u32 mode);
void PartyCliSetPlayerReady(u32 isReady);

// ---- Records of the messages ----
struct UiMsgPartyId {
    u32 party;
    u32 id;  // agent, player number or count
};
struct UiMsgPartyPlayer {
    u32 party;
    const PartyPlayer* player;
};
struct UiMsgPartyHenchman {
    u32 party;
    const PartyHenchman* henchman;
};
struct UiMsgPartyHero {
    u32 party;
    const PartyHero* hero;
};
struct UiMsgPartyHeroRemoved {
    u32 party;
    u32 agentId;
    u32 ownerNumber;
};
struct UiMsgPartyTeamAgent {
    u32 party;
    const u32* agentId;
};
struct UiMsgPartyCalledTarget {
    u32 caller;  // player numbers, 0 none
    u32 targetAgent;
    u32 formerCaller;
};
struct UiMsgPartyInviteRemoved {
    u32 party;
    u32 kind;  // 0 and 2 incoming, 1 and 3 outgoing
};
struct UiMsgPartyRefused {
    u32 code;
    const char16_t* text;  // coded
};
