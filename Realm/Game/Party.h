#pragma once
#include "Realm/Game/Zone.h"

// Parties of players. Each player brings his own heroes and henchmen, and takes them along when he leaves. Everybody
// in a zone knows all its parties.

constexpr u32 RESULT_ONLY_LEADER = 53;  // of PartyMsgRefused

void PartyEnter(Player& player);  // he has just come to stand in his map
void PartyExit(Player& player);   // and is about to go

void PartyTellAbsent(const Player& leaver);  // those who aren't there to see that he goes on without them
bool PartyIsLeader(const Player& player);
u32 PartyGetChosenMode(const Player& player);  // which goes with him alone: others than the leader choose none
