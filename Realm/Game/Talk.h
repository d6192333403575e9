#pragma once
#include "Realm/Game/Zone.h"

// Talking to people. A player has one partner at a time, until he walks away.

const Person* TalkGetPartner(const Player& player);  // null: none
void TalkStep(Player& player);
