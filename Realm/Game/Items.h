#pragma once
#include "Realm/Game/Zone.h"

// What a player has, and what his client and the others hear of it.

constexpr u32 INVENTORY_OWN = 1;

u32 ItemGetFile(const Item& item);  // its model, or its composite
CText ItemGetName(const ItemKind& kind);
const Item* ItemGetShown(const Player& player, u32 slot);    // what the others see him wear there; null: nothing
void ItemDescribe(CGameSession& session, const Item& item);  // before anything else names it
void ItemsTellAll(Player& player);
