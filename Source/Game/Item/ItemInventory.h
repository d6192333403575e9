#pragma once
#include "Base/Array.h"
#include "Game/Item/ItemConstWire.h"

// Where items lie: an inventory has bags, equipment and gold. The player has one, and each of his heroes.
//
// Cells and bag slots count from 0; functions without an inventory id speak of the player's.

// ---- Inventories ----
u32 ItemCliGetPlayerInventoryId();      // 0 none
bool ItemCliIsAvailable();              // it is there
u32 ItemCliGetInventoryId(u32 itemId);  // that holds the item, 0 none
// The carried items, then the equipped ones. Answers their number.
u32 ItemCliEnumInventoryItems(u32 inventoryId, u32 maxItems, u32* itemIds);
u32 ItemCliGetGold();  // carried
u32 ItemCliGetStorageGold();

// ---- Bags ----
u32 ItemCliGetBagId(u32 bagSlot);      // 0 none
u32 ItemCliGetBagItemId(u32 bagSlot);  // the item that is the bag, 0 none
u32 ItemCliGetBagSize(u32 bagSlot);
u32 ItemCliGetBagItemCount(u32 bagSlot);
void ItemCliGetBagInfo(u32 bagSlot, TArray<u32>* cells);  // item ids, 0 in an empty cell
u32 ItemCliGetStoragePaneCount();
bool ItemCliIsCarriedBagSlot(u32 bagSlot);
bool ItemCliIsInBag(u32 itemId);
u32 ItemCliGetItemBagSlot(u32 itemId);  // BAG_SLOT_NONE when it isn't in a bag
u32 ItemCliGetItemCell(u32 itemId);
bool ItemCliIsInUse(u32 itemId);
bool ItemCliIsOpenBag(u32 itemId);  // it serves as one of the bags
// For a bag: the slot that it serves in, and whether something lies in it.
void ItemCliGetContainerBag(u32 itemId, u32* bagSlot, u32* holdsItems);

// ---- Equipment ----
u32 ItemCliGetEquippedItem(u32 inventoryId, u32 equipSlot, u32* isActive);  // 0 none; active: it is shown
u32 ItemCliGetEquipSlot(u32 itemId);                                        // that the item is equipped in
u32 ItemCliGetTypeEquipSlot(u32 itemType);
bool ItemCliIsEquippable(u32 itemId);
u32 ItemCliGetEquipMask(u32 itemId);  // bit n: the item fits slot n
u32 ItemCliGetActiveSet();
struct ItemWeaponSet {
    u32 mainItem = 0;
    u32 offItem = 0;
};
ItemWeaponSet ItemCliGetSetItems(u32 set);

// ---- What a PvP character is equipped with ----
constexpr u32 ITEM_PVP_INFO_ENTRIES = 7;
struct ItemPvpInfo {
    struct Entry {
        u32 equipSlot;
        u32 pvpItemIndex;  // 0 none
        u32 unlockCount;
        u32 unlockIds[3];
        u32 dye;
    };
    u32 count = 0;
    Entry entries[ITEM_PVP_INFO_ENTRIES] = {};
};
static_assert(sizeof(ItemPvpInfo) == 200);
void ItemCliRequestPvpInfo(u32 inventoryId);  // UI_MSG_ITEM_PVP_INFO follows
bool ItemCliHasPvpInfo(u32 inventoryId);
u32 ItemCliGetPvpInfo(u32 inventoryId, ItemPvpInfo* info);  // the number of entries

// The next item of that key (ItemCliGetItemKey) in the carried bags; 0: there is none.
u32 ItemCliFindItemByKey(u32 key, u32 previousItemId);

// ---- Records of the messages ----
struct UiMsgInventoryGold {  // carried or stored
    u32 inventoryId;
    u32 gold;
};
struct UiMsgBag {
    u32 inventoryId;
    u32 bagSlot;
    u32 value;  // added: the bag's item id; resized: its size; exchanged: the other slot
};
struct UiMsgItemPlace {
    u32 inventoryId;
    u32 itemId;
    u32 bagSlot;
    u32 cell;
};
struct UiMsgItemEquip {
    u32 inventoryId;
    u32 itemId;
    u32 equipSlot;
    u32 isActive;
};
struct UiMsgWeaponSet {
    u32 word;
    u32 set;
};
