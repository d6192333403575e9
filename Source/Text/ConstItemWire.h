#pragma once
#include "Base/Types.h"

// The models of items, by which the servers and the client name them; each file holds the item's picture, too. Armour
// has composites in their place (Text/ConstLookWire.h).

enum EItemFile : u32 {
    FILE_ITEMS = 405200,
    FILE_ITEM_SWORD = FILE_ITEMS,
    FILE_ITEM_AXE,
    FILE_ITEM_HAMMER,
    FILE_ITEM_BOW,
    FILE_ITEM_STAFF,
    FILE_ITEM_SHIELD,
    FILE_ITEM_BACKPACK,
    FILE_ITEM_POUCH,
    FILE_ITEM_BAG,
    FILE_ITEM_PACK,  // for equipment
    FILE_ITEM_DYE,   // takes the item's colour
    FILE_ITEM_IRON,  // the materials, in the order of their elements
    FILE_ITEM_WOOD,
    FILE_ITEM_LINEN,
    FILE_ITEM_LEATHER,
    FILE_ITEM_FEATHER,
    FILE_ITEM_AMBER,
    FILE_ITEM_SALVAGE_KIT,
    FILE_ITEM_HILT,
    FILE_ITEM_RUNE,
    FILE_ITEM_TOME,
    FILE_ITEM_BOOK,
    FILE_ITEM_BUNDLE,  // of firewood
    FILE_ITEM_LETTER,
    FILE_ITEM_TUSK,
    FILE_ITEM_COINS,
    FILE_ITEM_PAGE,  // torn out of a book
    FILE_ITEM_SCROLL,
    FILE_ITEM_CIPHER,
    FILE_ITEM_CABINET,
    FILE_ITEM_SALT_CRYSTAL,
    FILE_ITEM_PEARL,
    FILE_ITEM_WHETSTONE,
    FILE_ITEM_CASK,
    FILE_ITEM_DAGGER,  // one of two
    FILE_ITEM_LAMP_STAFF,
    FILE_ITEM_DRAUGHT,
    FILE_ITEM_SCYTHE,
    FILE_ITEMS_TERM,
};
