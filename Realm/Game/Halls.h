#pragma once
#include "Realm/Game/Zone.h"
#include "Realm/Guild.h"

// The halls of guilds, to which one travels by the guild's key. All lie in the same place, and each guild meets there
// by itself. The first victory in a rated battle wins one; allies and guests may visit it.

// Whose hall he may visit by this key, or without one: his own guild's before others. Null: nobody's.
Guild* HallFindHost(CRealm& realm, const Account& account, const GameKey& key);
void GuildFight(CRealm& realm, const Party& party, bool hasWon);  // what a rated battle changes for its leader's guild
