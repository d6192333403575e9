#pragma once
#include "Realm/Game/Zone.h"

// Parties of players. Each player brings his own heroes and henchmen, and takes them along when he leaves. Everybody
// in a zone knows all its parties.

constexpr u32 RESULT_ONLY_LEADER = 53;  // of PartyMsgRefused

void PartyEnter(Player& player);              // he has just come to stand in his map
void PartyExit(Player& player);               // and is about to go
void PartyTellAll(const Player& player);      // who is in which party of his map
void PartyTellOwn(const Party& party);        // its members how it stands with it
void PartyUpdateListing(const Party& party);  // on the board, if it is there

bool PartyIsLeader(const Player& player);
u32 PartyGetChosenMode(const Player& player);      // which goes with him alone: others than the leader choose none
Agent* PartyFindOwn(Player& player, u32 agentId);  // his character or one of his heroes; else null
void PartyCallTarget(Player& player, const Agent& target);
void PartyTell(const Player& player, const CText& text);  // a line of his to his party

// For Realm/Game/Companions.cpp
bool PartyHasRoom(const Party& party, std::size_t more);
void PartyList(const Player& player, const Companion& companion, bool isMember);
