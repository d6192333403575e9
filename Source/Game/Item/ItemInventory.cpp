/*
 * Answers where items lie by reading the shared state g_item, which nothing here changes.
 * Questions about an inventory look it up by id, those about the player's own go through
 * playerInventoryId, and those about one item read the place kept in its record. A place is thus
 * stored twice, in the item and in the cell or slot that names it, and the answers agree only
 * while both are written together. Without a player inventory most queries answer 0 or an empty
 * value, but ItemCliFindItemByKey asserts.
 */
#include "Game/Item/ItemInventory.h"

#include <algorithm>

#include "Game/Item/ItemInternal.h"

namespace {

const ItemInventory& GetInventory(u32 inventoryId) {
    const ItemInventory* const inventory = ItemFindInventory(inventoryId);
    ASSERT(inventory);
    return *inventory;
}

// Answers an empty bag (id 0, no cells) while the player has no inventory, so the bag queries
// below need no null test. It is static because a reference to it leaves the function. The slot is
// checked in either case.
const ItemBag& GetPlayerBag(u32 bagSlot) {
    static const ItemBag s_none;
    ASSERT(bagSlot < ITEM_BAG_SLOTS);
    const ItemInventory* const inventory = ItemFindPlayerInventory();
    return inventory ? inventory->bags[bagSlot] : s_none;
}

}  // namespace

// The pointer stays good when other inventories are added, as an unordered_map doesn't move its
// elements, but not once this inventory is erased.
ItemInventory* ItemFindInventory(u32 inventoryId) {
    const auto found = g_item->inventories.find(inventoryId);
    return found == g_item->inventories.end() ? nullptr : &found->second;
}
ItemInventory* ItemFindPlayerInventory() {
    return ItemFindInventory(g_item->playerInventoryId);
}

// ---- Inventories ----

u32 ItemCliGetPlayerInventoryId() {
    return g_item->playerInventoryId;
}
bool ItemCliIsAvailable() {
    return ItemFindPlayerInventory();
}
u32 ItemCliGetInventoryId(u32 itemId) {
    return ItemGet(itemId).inventoryId;
}

// Goes through the five carried bags, then the equipment; materials, the auxiliary bag and storage
// are left out. Past maxItems the rest is dropped, and the answer is the number written, not the
// number there: cells 7, 0, 9 and an equipped 12 with maxItems 2 give 7, 9 and the answer 2.
u32 ItemCliEnumInventoryItems(u32 inventoryId, u32 maxItems, u32* itemIds) {
    const ItemInventory& inventory = GetInventory(inventoryId);
    u32 count = 0;
    const auto add = [&](u32 itemId) {
        if (itemId && count < maxItems) itemIds[count++] = itemId;
    };
    for (u32 bagSlot = 0; bagSlot < ITEM_CARRIED_BAGS; ++bagSlot)
        std::ranges::for_each(inventory.bags[bagSlot].cells, add);
    std::ranges::for_each(inventory.equipped, add);
    return count;
}

u32 ItemCliGetGold() {
    const ItemInventory* const inventory = ItemFindPlayerInventory();
    return inventory ? inventory->gold : 0;
}
u32 ItemCliGetStorageGold() {
    const ItemInventory* const inventory = ItemFindPlayerInventory();
    return inventory ? inventory->storageGold : 0;
}

// ---- Bags ----

u32 ItemCliGetBagId(u32 bagSlot) {
    return GetPlayerBag(bagSlot).id;
}
u32 ItemCliGetBagItemId(u32 bagSlot) {
    return GetPlayerBag(bagSlot).itemId;
}
u32 ItemCliGetBagSize(u32 bagSlot) {
    return static_cast<u32>(GetPlayerBag(bagSlot).cells.size());
}
// Counts filled cells, not quantities: a stack of 250 counts as 1.
u32 ItemCliGetBagItemCount(u32 bagSlot) {
    return static_cast<u32>(std::ranges::count_if(GetPlayerBag(bagSlot).cells, [](u32 itemId) { return itemId; }));
}
void ItemCliGetBagInfo(u32 bagSlot, TArray<u32>* cells) {
    cells->Assign(GetPlayerBag(bagSlot).cells);
}
// Looks at slots 7 to 20 and skips those without a bag, so with gaps the number says nothing about
// which slots are filled.
u32 ItemCliGetStoragePaneCount() {
    u32 count = 0;
    for (u32 bagSlot = BAG_SLOT_STORAGE; bagSlot < ITEM_BAG_SLOTS; ++bagSlot)
        count += GetPlayerBag(bagSlot).id != 0;
    return count;
}
bool ItemCliIsCarriedBagSlot(u32 bagSlot) {
    return bagSlot < ITEM_CARRIED_BAGS;
}
bool ItemCliIsInBag(u32 itemId) {
    return ItemGet(itemId).bagSlot != BAG_SLOT_NONE;
}
u32 ItemCliGetItemBagSlot(u32 itemId) {
    return ItemGet(itemId).bagSlot;
}
u32 ItemCliGetItemCell(u32 itemId) {
    return ItemGet(itemId).cell;
}
bool ItemCliIsInUse(u32 itemId) {
    return ItemGet(itemId).isInUse;
}

// Both outputs are set before the first return, so they can be read for an item that is no bag or
// isn't in use as one. The bags of all inventories are searched, not just the player's.
void ItemCliGetContainerBag(u32 itemId, u32* bagSlot, u32* holdsItems) {
    const Item& item = ItemGet(itemId);
    *bagSlot = BAG_SLOT_NONE;
    *holdsItems = 0;
    if (item.GetType() != ITEM_TYPE_BAG) return;
    for (const auto& [inventoryId, inventory] : g_item->inventories) {
        const auto bag = std::ranges::find(inventory.bags, itemId, &ItemBag::itemId);
        if (bag == std::end(inventory.bags)) continue;
        *bagSlot = static_cast<u32>(bag - inventory.bags);
        *holdsItems = std::ranges::any_of(bag->cells, [](u32 id) { return id != 0; });
    }
}
bool ItemCliIsOpenBag(u32 itemId) {
    u32 bagSlot, holdsItems;
    ItemCliGetContainerBag(itemId, &bagSlot, &holdsItems);
    return bagSlot != BAG_SLOT_NONE;
}

// ---- Equipment ----

u32 ItemCliGetEquippedItem(u32 inventoryId, u32 equipSlot, u32* isActive) {
    ASSERT(equipSlot < ITEM_EQUIP_SLOTS);
    const ItemInventory* const inventory = ItemFindInventory(inventoryId);  // a hero may be named before his own
    const u32 itemId = inventory ? inventory->equipped[equipSlot] : 0;
    // The test of itemId comes first: it keeps a null inventory from being read, and it hides the
    // old isActive that TakeOut leaves behind in an emptied slot.
    if (isActive) *isActive = itemId && inventory->isActive[equipSlot];
    return itemId;
}
u32 ItemCliGetEquipSlot(u32 itemId) {
    return ItemGet(itemId).equipSlot;
}

// The type alone decides. ITEM_EQUIP_SLOTS means that it fits none and lies one past the last
// slot, so test for it before using the answer as an index.
u32 ItemCliGetTypeEquipSlot(u32 itemType) {
    switch (itemType) {
        case 2:
        case 5:
        case 15:
        case 22:
        case 26:
        case 27:
        case 28:
        case 32:
        case 35:
        case 36:
            return ITEM_EQUIP_PRIMARY_HAND;
        case 12:
        case 24:
        case 39:
            return ITEM_EQUIP_SECONDARY_HAND;
        case 7:
            return ITEM_EQUIP_CHEST;
        case 19:
            return ITEM_EQUIP_LEGS;
        case 16:
            return ITEM_EQUIP_HELM;
        case 4:
            return ITEM_EQUIP_BOOTS;
        case 13:
            return ITEM_EQUIP_GLOVES;
        case ITEM_TYPE_COSTUME_BODY:
            return ITEM_EQUIP_COSTUME_1;
        case ITEM_TYPE_COSTUME_HEAD:
            return ITEM_EQUIP_COSTUME_2;
        default:
            return ITEM_EQUIP_SLOTS;
    }
}
bool ItemCliIsEquippable(u32 itemId) {
    const Item& item = ItemGet(itemId);
    return ItemCliGetTypeEquipSlot(item.GetType()) != ITEM_EQUIP_SLOTS && item.bagSlot != BAG_SLOT_AUXILIARY;
}
u32 ItemCliGetEquipMask(u32 itemId) {
    const u32 equipSlot = ItemCliGetTypeEquipSlot(ItemGet(itemId).GetType());
    // A type of the helm slot, 4, gives 1 << 4 = 0x10. Without the test, a type that fits nowhere
    // would set bit 9, which belongs to no slot.
    return equipSlot == ITEM_EQUIP_SLOTS ? 0 : 1u << equipSlot;
}

u32 ItemCliGetActiveSet() {
    const ItemInventory* const inventory = ItemFindPlayerInventory();
    return inventory ? inventory->activeSet : 0;
}
ItemWeaponSet ItemCliGetSetItems(u32 set) {
    ASSERT(set < ITEM_PLAYER_EQUIP_SETS);
    const ItemInventory* const inventory = ItemFindPlayerInventory();
    return inventory ? inventory->sets[set] : ItemWeaponSet();
}

// ---- What a PvP character is equipped with ----

bool ItemCliHasPvpInfo(u32 inventoryId) {
    const ItemInventory* const inventory = ItemFindInventory(inventoryId);
    return inventory && inventory->hasPvpInfo;
}
u32 ItemCliGetPvpInfo(u32 inventoryId, ItemPvpInfo* info) {
    *info = ItemCliHasPvpInfo(inventoryId) ? ItemFindInventory(inventoryId)->pvpInfo : ItemPvpInfo();
    return info->count;
}

// Start with 0, then pass in each answer to get the next. With items 11, 12, 13 in the cells and
// the key on 11 and 13, the answers are 11, 13, 0. A previous item that is equipped or in storage
// is never met in the carried bags, so the answer is 0.
u32 ItemCliFindItemByKey(u32 key, u32 previousItemId) {
    const ItemInventory* const inventory = ItemFindPlayerInventory();
    ASSERT(inventory);
    ASSERT(!previousItemId || ItemGet(previousItemId).inventoryId == inventory->id);
    bool isBehind = !previousItemId;
    for (u32 bagSlot = 0; bagSlot < ITEM_CARRIED_BAGS; ++bagSlot) {
        for (const u32 itemId : inventory->bags[bagSlot].cells) {
            u32 itemKey;
            if (isBehind && itemId && ItemCliGetItemKey(itemId, &itemKey) && itemKey == key) return itemId;
            // Set after the comparison, so that the previous item itself isn't answered again.
            isBehind |= itemId && itemId == previousItemId;
        }
    }
    return 0;
}
