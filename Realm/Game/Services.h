#pragma once
#include "Realm/Game/Zone.h"

// Dealing with one's partner: merchant, trader, crafter, collector, trainer, storage and stylist.

enum EVoucher : u32 {             // account features that the stylist takes
    FEATURE_MAKEOVERS = 91,       // for a new look without a change of sex
    FEATURE_FULL_MAKEOVERS = 92,  // for any
};

bool ServiceIsOffered(const Person& person);
void ServiceOpen(Player& player, const Person& person);
void ServiceTeach(Player& player, u32 skill);  // or refuses
