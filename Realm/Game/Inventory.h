#pragma once
#include <memory>
#include <optional>

#include "Realm/Game/World.h"

// Items, and where a character keeps them. Nothing here speaks to a client: Realm/Game/Items.h does that.

constexpr u32 ITEM_LYING_COINS_MAX = 0xFFFF;

// What an upgrade of a PvP item does.
struct PvpUpgrade {
    u32 damage, armor;
};
constexpr u32 PVP_UPGRADES = 7;
constexpr PvpUpgrade PVP_UPGRADE_EFFECTS[PVP_UPGRADES] = {{}, {3, 0}, {1, 2}, {0, 5}, {1, 1}, {0, 2}, {0, 3}};

// No two that exist have the same id, and an id isn't used again soon.
struct Item {
    Item(const ItemKind& itemKind, u32 itemQuantity);
    ~Item();
    Item(const Item&) = delete;
    Item& operator=(const Item&) = delete;

    bool Joins(const Item& other) const { return &kind == &other.kind && kind.flags & ITEM_FLAG_STACKABLE; }
    bool IsFor(const std::u16string& character) const { return owner.empty() || owner == character; }
    Weapon GetWeapon() const;  // with its upgrades
    u32 GetArmor() const;
    u32 GetFile() const;  // its model, or its composite

    const u32 id;
    const ItemKind& kind;
    u32 quantity;
    u32 color;                        // up to four dyes
    u32 profession = 0;               // for whom a piece of armour is cut
    u32 upgrades[3] = {};             // of a PvP item: rows of the table of Text/ConstItem, 0 none
    std::unique_ptr<Item> component;  // an upgrade that has been put on another item
    u32 pages;                        // that are in a book; bit n: page n + 1
    std::u16string owner;             // the character whom it has been fitted to; empty: it is for anybody
    bool isSharp = false;             // a blade that has seen a whetstone
    u32 unlockCost = 0;               // of a sample, in reward points; 0: it is unlocked, or can't be
};
using ItemPtr = std::unique_ptr<Item>;
bool ItemIdsRunShort();  // whoever comes now has to wait: what is left is for those who are there
ItemPtr MakeItem(const Stack& stack, u32 profession);  // of him who gets it

constexpr u32 BAG_SLOT_PACK = 4;          // takes only what can be worn
constexpr u32 BAG_WORN = ITEM_BAG_SLOTS;  // in place of a bag slot; the cell is the equipment slot
struct Place {
    u32 bag, cell;
    bool operator==(const Place&) const = default;
    bool IsWorn() const { return bag == BAG_WORN; }
    bool IsCarried() const { return bag < ITEM_CARRIED_BAGS; }
    bool IsStored() const { return !IsWorn() && !IsCarried(); }
    bool IsFor(const ItemKind& kind) const;  // it may lie or be worn there
};

struct Bag {
    u32 id = 0;    // 0: there is none
    ItemPtr item;  // that it is; none for the storage
    std::vector<ItemPtr> cells;
};

struct Inventory {
    Inventory();

    ItemPtr& At(const Place& place) { return bags[place.bag].cells[place.cell]; }
    const Item* GetWorn(u32 slot) const { return bags[BAG_WORN].cells[slot].get(); }
    std::vector<Place> GetPlaces() const;  // all that there are, the carried ones first
    std::optional<Place> Find(u32 itemId) const;
    std::optional<Place> FindFree(const ItemKind& kind) const;  // in the carried bags, as are the next two
    u32 Count(const ItemKind& kind) const;
    bool HasRoom(const Stack& stack) const;
    u32 FindBag(u32 bagId) const;  // its slot, or BAG_SLOT_NONE
    void AddGold(i32 amount);      // or take it; what the purse can't hold goes to the storage
    void OpenBag(u32 slot, ItemPtr item, u32 cells);

    u32 gold = 0, storageGold = 0;
    Bag bags[ITEM_BAG_SLOTS + 1];
    u32 sets[ITEM_PLAYER_EQUIP_SETS][2] = {};  // item ids for the two hands
    u32 activeSet = 0;
    std::vector<u8> absent;  // as SheetWriteItem has them: what comes back with the next load, if the world knows it

private:
    u32 m_lastBagId = 0;
};
