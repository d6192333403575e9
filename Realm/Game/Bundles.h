#pragma once
#include "Realm/Game/Zone.h"

// Things that are too large for a bag: somebody carries them in both hands, and can't strike meanwhile. They lie where
// they were put down until the next one takes them. A hero takes what lies at his flag. How much is left in one is its
// quantity, which everybody sees beside its carrier.

void BundleLay(CZone& zone, ItemPtr bundle, Coord2f point);
void BundleTake(Agent& carrier, Agent& lying);
void BundleDrop(Agent& carrier);  // if there is one
// One measure of what he, or a friend beside him, carries of this kind. False: nobody has it. An empty one is gone.
bool BundleUse(Agent& agent, std::u16string_view kind);
