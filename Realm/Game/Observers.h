#pragma once
#include "Realm/Game/Zone.h"

// Players who watch the party of others out in the valley. They have no agent, so that most of what they ask for is
// refused.

constexpr u32 PARTY_OF_RIVALS = 1000;  // of those who aren't there as a party; behind all others

void ObserverEnter(Player& player);  // he has loaded the map
void ObserverLeave(Player& player);
