#pragma once
#include "Base/Types.h"

// Numbers about items on which the client and the game server agree.

enum EItemType : u32 {
    ITEM_TYPE_BAG = 3,
    ITEM_TYPE_BUNDLE = 6,
    ITEM_TYPE_UPGRADE = 8,
    ITEM_TYPE_DYE = 10,
    ITEM_TYPE_MATERIAL = 11,
    ITEM_TYPE_TOOL = 29,
    ITEM_TYPE_COSTUME_BODY = 44,
    ITEM_TYPE_COSTUME_HEAD = 45,
    ITEM_TYPES = 46,  // also: any or none
};

enum EItemFlag : u32 {
    ITEM_FLAG_CRAFT_ONE = 0x2,      // at a time
    ITEM_FLAG_COMPOSITE = 0x4,      // fileId is a composite
    ITEM_FLAG_NO_LABEL = 0x8,       // on the ground; 0x2000, too
    ITEM_FLAG_CONFIRM_SALE = 0x10,  // 0x20000, too
    ITEM_FLAG_TRADER_MATERIAL = 0x20,
    ITEM_FLAG_LOOT_DEFINITION = 0x40,  // what `definition` is
    ITEM_FLAG_NO_CUSTOMIZE = 0x80,
    ITEM_FLAG_BOUND = 0x100,  // neither traded, dropped nor sold to traders
    ITEM_FLAG_NO_DYE = 0x200,
    ITEM_FLAG_STACKABLE = 0x80000,
    ITEM_FLAG_TWO_HANDED = 0x200000,
    ITEM_FLAG_SALVAGE_ASKS = 0x800000,
    ITEM_FLAG_USABLE = 0x1000000,
    ITEM_FLAG_CUSTOMIZABLE_KIND = 0x2000000,
    ITEM_FLAG_PVP = 0x10000000,
    ITEM_FLAG_NEW_COLOR = 0x20000000,  // how the colour is packed
    ITEM_FLAG_TRADE_WARNS = 0x40000000,
    ITEM_FLAG_UPGRADES = 0x4110000,  // mask: the three kinds of upgrade; on other items, what can be salvaged of it
};

constexpr u32 ITEM_STACK_SIZE_MAX = 250;
constexpr u32 ITEM_TOOLS = 10;  // also: none

constexpr u32 ITEM_CARRIED_BAGS = 5;   // the first slots
constexpr u32 BAG_SLOT_MATERIALS = 5;  // the cell is the element
constexpr u32 BAG_SLOT_AUXILIARY = 6;
constexpr u32 BAG_SLOT_STORAGE = 7;  // the first of the storage panes
constexpr u32 ITEM_BAG_SLOTS = 21;
constexpr u32 BAG_SLOT_NONE = 21;
constexpr u32 ITEM_CELL_ANY = 255;  // the first free one

enum EItemEquipSlot : u32 {
    ITEM_EQUIP_PRIMARY_HAND,
    ITEM_EQUIP_SECONDARY_HAND,
    ITEM_EQUIP_CHEST,
    ITEM_EQUIP_LEGS,
    ITEM_EQUIP_HELM,
    ITEM_EQUIP_BOOTS,
    ITEM_EQUIP_GLOVES,
    ITEM_EQUIP_COSTUME_1,
    ITEM_EQUIP_COSTUME_2,
    ITEM_EQUIP_SLOTS,  // also: none
};

// What an upgrade fits is a type of items, or all armour. The slot is where the thing is worn.
constexpr u32 ITEM_UPGRADE_ANY_ARMOR = 0;
constexpr bool ItemUpgradeFits(u32 fits, u32 type, u32 equipSlot) {
    return fits == ITEM_UPGRADE_ANY_ARMOR ? equipSlot >= ITEM_EQUIP_CHEST && equipSlot <= ITEM_EQUIP_GLOVES
                                          : fits == type;
}

constexpr u32 ITEM_PLAYER_EQUIP_SETS = 4;
constexpr u32 ITEM_GOLD_MAX = 100000;
constexpr u32 ITEM_STORAGE_GOLD_MAX = 1000000;
