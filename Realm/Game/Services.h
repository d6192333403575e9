#pragma once
#include "Realm/Game/Zone.h"

// Dealing with one's partner: merchant, trader, crafter, collector, trainer, storage and stylist.

bool ServiceIsOffered(const Person& person);
void ServiceOpen(Player& player, const Person& person);
void ServiceTeach(Player& player, u32 skill);  // or refuses
