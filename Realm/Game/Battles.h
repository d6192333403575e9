#pragma once
#include "Realm/Game/Zone.h"

// Parties meet on a battlefield, whose rules stand in Content/World/Battles.txt. When no other party waits, people of
// the realm step in.

bool BattleIsAwaited(const Party& party);                  // its leader chooses one, and it waits for that
bool BattleMeets(const Party& party, const Party& other);  // or will
u32 BattleGetRivals(const CZone& zone);                    // string id of the realm's team that fights there; 0: none
bool BattleHasBegun(const CZone& zone);                    // also when it is over
bool BattleHasFlag(const CZone& zone, u32 marker);
