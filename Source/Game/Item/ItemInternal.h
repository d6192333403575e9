#pragma once
#include <array>
#include <string>
#include <unordered_map>
#include <vector>

#include "Base/PropState.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Item/ItemWire.h"

// What the parts of the item module share.

constexpr u32 ItemModifierCode(u32 modifier) {
    return modifier >> ITEM_MODIFIER_CODE_SHIFT & 0x3FF;
}
constexpr u32 ItemModifierValue(u32 modifier) {
    return modifier & 0x3FFFF;
}
constexpr u32 ItemModifierValue1(u32 modifier) {
    return modifier >> 8 & 0x3FF;
}
constexpr u32 ItemModifierValue2(u32 modifier) {
    return modifier & 0xFF;
}

struct Item {
    u32 id = 0;
    ItemData data = {};
    u32 quantity = 1;
    bool isInUse = false;
    char16_t customizedFor[20] = {};

    // Where it is: in a bag, equipped, or neither.
    u32 inventoryId = 0;
    u32 bagSlot = BAG_SLOT_NONE;
    u32 cell = 0;
    u32 equipSlot = ITEM_EQUIP_SLOTS;

    bool hasDetail = false;
    u32 profession = 0;
    u32 pvpItemIndex = 0;
    std::vector<u32> modifiers;
    std::u16string name, description;  // coded texts

    bool IsDetailHigh() const { return hasDetail; }
    u32 GetType() const { return data.type; }
    const u32* FindModifier(u32 code) const {
        for (const u32& modifier : modifiers) {
            if (ItemModifierCode(modifier) == code) return &modifier;
        }
        return nullptr;
    }
};

struct ItemBag {
    u32 id = 0;  // 0: the slot has none
    u32 itemId = 0;
    std::vector<u32> cells;  // item ids
};

struct ItemInventory {
    u32 id = 0;
    ItemBag bags[ITEM_BAG_SLOTS];
    u32 equipped[ITEM_EQUIP_SLOTS] = {};
    bool isActive[ITEM_EQUIP_SLOTS] = {};
    ItemWeaponSet sets[ITEM_PLAYER_EQUIP_SETS];
    u32 activeSet = 0;
    u32 gold = 0;
    u32 storageGold = 0;
    bool hasPvpInfo = false;
    ItemPvpInfo pvpInfo;
};

struct ItemState {
    std::unordered_map<u32, Item> items;
    std::unordered_map<u32, ItemInventory> inventories;
    u32 playerInventoryId = 0;
    std::unordered_map<u32, u32> agentItems;  // agent id to item id
    struct Expected {
        u32 sourceAgent;
        u32 ownerAgent;
    };
    std::unordered_map<u32, Expected> expectedAgents;                  // that the server has announced
    std::unordered_map<u32, std::array<std::u16string, 4>> bookPages;  // by book * ITEM_BOOK_PAGES + page
};
extern const TPropState<PROP_ITEM, ItemState> g_item;

Item* ItemFind(u32 itemId);               // null: unknown
const Item& ItemGet(u32 itemId);          // must exist
const Item& ItemGetDetailed(u32 itemId);  // with its detail
ItemInventory* ItemFindInventory(u32 inventoryId);
ItemInventory* ItemFindPlayerInventory();

void ItemReset();  // the game has ended
