#pragma once
#include "Realm/Game/Zone.h"

// The heroes and henchmen of a player. In an outpost a henchman stays where he stands, for other parties, too.

void CompanionHire(Player& player, const Person& person);  // or refuses
bool CompanionDismiss(Player& player, u32 agentId);        // false: none of his heroes and henchmen
void CompanionsArrive(Player& player);                     // those of his sheet, as far as there is room
void CompanionsTellRoster(Player& player);                 // all heroes that there are, and who of them is his
void CompanionsDepart(Player& player);                     // with him: they stay in his sheet
void CompanionsStay(Player& player);                       // all but heroes and pets, with somebody else of his party
void CompanionsDropTwins(Player& player);                  // henchmen whom his party has already
// Somebody who goes with him on this map without being a member of his party, such as a pet. Answers the agent.
u32 CompanionCall(Player& player, const Person& person);
void CompanionSendHome(Player& player, u32 agentId);
