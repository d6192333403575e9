#pragma once
#include "Realm/Game/Zone.h"

// What a player has, and what his client and the others hear of it.

constexpr u32 INVENTORY_OWN = 1;

u32 ItemGetPvpIndex(const Item& item);  // its row of the table of Text/ConstItem; 0: it is another kind of item
CText ItemGetName(const ItemKind& kind, u32 quantity = 1);
u32 ItemGetHeroInventory(const Person& hero);                // his master's client knows it by this
u32 ItemGetVisibility(const Player& player);                 // ECharVisibility, where he is
const Item* ItemGetWorn(const Agent& agent, u32 slot);       // or held; null: nothing. Of beasts and people: a weapon
const Item* ItemGetShown(const Agent& agent, u32 slot);      // of that, what everybody sees, or the bundle in its hands
const Item* ItemGetHeld(const Agent& agent);                 // what it fights with
void ItemDescribe(CGameSession& session, const Item& item);  // before anything else names it
void ItemsTellAll(Player& player);
void ItemsTellPvpUnlocks(CGameSession& session);  // what PvP items can be made of
u32 ItemGetPvpUpgradeText(u32 upgrade);           // its name; the next string describes it

// Where his item lies, if he can get at it: the storage is in outposts only. Else he gets a refusal.
std::optional<Place> ItemsReach(Player& player, u32 itemId);
Item* ItemsReachAny(Player& player, u32 itemId);  // also what his heroes hold; null: he has been refused

// These have been checked by the caller.
void ItemsGive(Player& player, ItemPtr item);  // onto stacks, into a free cell, or else it waits in the next outpost
ItemPtr ItemsTake(Player& player, const Place& place, u32 quantity);  // the item itself, or a part of it
void ItemsDestroy(Player& player, const Place& place, u32 quantity);
void ItemsDestroy(Player& player, const Item& item);              // that lies nowhere any more
void ItemsConsume(Player& player, const Stack& stack);            // from the carried bags
void ItemsPut(Player& player, const Place& place, ItemPtr item);  // into an empty cell, or onto its like
void ItemsSwap(Player& player, const Place& a, const Place& b);
bool ItemsPutAway(Player& player, u32 slot);                   // what he wears there, into a bag; false: they are full
bool ItemsFreeHand(Player& player, const ItemKind& equipped);  // of what can't be held beside it
bool ItemsCanHoldGold(const Player& player, u32 more);
void ItemsAddGold(Player& player, i32 amount);
// What he held in this hand; null: nothing. What he then can't hold beside the new thing goes to his master.
ItemPtr ItemsArmHero(Player& player, const Agent& hero, u32 hand, ItemPtr item);
ItemPtr ItemsTakeFromHero(Player& player, u32 itemId);  // null: none of those who are with him holds it
void ItemsShowHands(const Agent& agent);                // of somebody who isn't a player

// After changes that were made by hand.
void ItemsTellInventory(Player& player);
void ItemsTellBag(Player& player, u32 slot);
void ItemsRenew(Player& player, const Item& item);  // for whoever sees it
void ItemsSettle(Player& player);                   // weapon sets, and what the others see him wear
