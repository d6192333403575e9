#pragma once
#include "Base/Types.h"

// The composites of clothes, by which the servers and the client name them. There are suits of armour for each
// profession; an item shows one of their pieces.

enum EConstArmor : u32 { ARMOR_FEET, ARMOR_CHEST, ARMOR_HANDS, ARMOR_HEAD, ARMOR_LEGS, ARMOR_PIECES };
enum EConstSuit : u32 { SUIT_CLOTH, SUIT_LEATHER, SUIT_IRON, SUIT_FEAST };
constexpr u32 ARMOR_SUITS = SUIT_FEAST + 1;
constexpr u32 COMPOSITE_ARMOR = 100;
constexpr u32 ConstCompositeArmor(u32 profession, u32 suit, EConstArmor piece) {  // professions from 1 on
    return COMPOSITE_ARMOR + ((profession - 1) * ARMOR_SUITS + suit) * ARMOR_PIECES + piece;
}
