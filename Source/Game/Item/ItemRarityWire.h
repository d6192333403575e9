#pragma once
#include "Base/Types.h"

// How the game server says what an item is worth.

// An item's name comes inside one of these strings, which give it its colour: common, enhanced, uncommon, rare, unique.
constexpr u32 ITEM_TEXT_RARITY_FIRST = 60390;
constexpr u32 ITEM_RARITIES = 5;

constexpr u32 ITEM_FLAG_UNCOMMON = 0x400000, ITEM_FLAG_RARE = 0x20000, ITEM_FLAG_UNIQUE = 0x10;
