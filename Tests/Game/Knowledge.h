#pragma once
#include <set>
#include <string>

#include "Base/Types.h"

// What a client knows of its game, a line for each fact, so that two clients can be compared.

using Knowledge = std::multiset<std::string>;

// Of everybody and everything on its map, and of the parties there. Agents have the numbers that they have for all.
Knowledge KnowWorld();
// Of its own player, which nobody else is told. Others have names, since numbers change with every connection, and what
// lasts for moments only, such as a recharge, is left out.
Knowledge KnowOwn();
// What his party has asked of others, and they of it. It lasts as long as somebody of the party is there.
Knowledge KnowRequests();
u32 KnowQuantity(u32 itemId);  // 0: it is unknown
std::string KnowWhatIsOpen();  // requests that have never been answered; empty: none
