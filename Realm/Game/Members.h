#pragma once
#include "Realm/Game/Zone.h"

// Who goes with a party: its players, each with his heroes and henchmen, and what they call out to each other.

Agent* MemberFindOwn(Player& player, u32 agentId);        // his character or one of those with him; else null
Agent* MemberFindHero(Player& player, u32 agentId);       // one of those; null, and a refusal: none
std::vector<Player*> MembersFindAway(const CZone& zone);  // who have lost their connection there
std::vector<Player*> MembersFindAll(const CZone& zone);   // who stand there, and those
const Character& MemberGetCharacter(const Player& player);
// What somebody has won isn't lost with his connection, nor when the others go on without him: he gets it now, or as
// soon as he stands in a map with this character again.
void MemberGain(Player& player, const std::function<void(Player&)>& gain);
void MemberTell(const Player& player, const CText& text);                         // a line of his to his party
void MemberTellSurely(CRealm& realm, const Account& account, const CText& text);  // as soon as he stands in a map
void MembersTellSurely(CRealm& realm, const Party& party, const CText& text);     // all who belong to it
void MemberCallTarget(Player& player, const Agent& target);
u32& MemberGetCalled(const Player& player);  // the agent that he calls his party to attack; 0: none
