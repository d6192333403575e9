/*
 * Holds a character's items in bags of cells and works out what an item looks like and does in a
 * fight. An item takes a number when it is made and gives it back when it is destroyed. Find,
 * FindFree and HasRoom walk the places in the one order that GetPlaces gives, and the last two
 * leave it to Place::IsFor what may lie where.
 */
#include "Realm/Game/Inventory.h"

#include <bitset>

#include "Base/Assert.h"
#include "Text/ConstLookWire.h"

namespace {

constexpr u32 ITEM_IDS = 65536;  // clients take no larger ones for what is held
// Shared by all items of all characters, so a number is unique in the whole program.
std::bitset<ITEM_IDS> s_usedIds;

EConstArmor GetPiece(u32 slot) {
    constexpr EConstArmor PIECES[] = {ARMOR_CHEST, ARMOR_LEGS,  ARMOR_HEAD, ARMOR_FEET,
                                      ARMOR_HANDS, ARMOR_CHEST, ARMOR_HEAD};  // the last two are costumes
    // Only the seven slots from the chest on have an entry; any other would read beyond the table.
    return PIECES[slot - ITEM_EQUIP_CHEST];
}

// Goes on from the last number given, so a freed one isn't used again at once. 0 is never given:
// after 65535 comes 65535 % 65535 + 1 = 1. The assertion makes sure that one is free, without
// which the loop wouldn't end.
u32 TakeId() {
    static u32 s_last;
    ASSERT(s_usedIds.count() < ITEM_IDS - 1);
    do
        s_last = s_last % (ITEM_IDS - 1) + 1;
    while (s_usedIds[s_last]);
    s_usedIds.set(s_last);
    return s_last;
}

}  // namespace

// True from 32768 numbers on, long before the assertion in TakeId would fail.
bool ItemIdsRunShort() {
    return s_usedIds.count() >= ITEM_IDS / 2;
}

Item::Item(const ItemKind& itemKind, u32 itemQuantity)
    : id(TakeId()), kind(itemKind), quantity(itemQuantity), color(itemKind.color), pages(itemKind.pages) {}

Item::~Item() {
    s_usedIds.reset(id);
}

u32 Item::GetFile() const {
    // Of a costume all carry the same: clients look up what it is cut like for its wearer.
    const bool isCostume = kind.type == ITEM_TYPE_COSTUME_BODY || kind.type == ITEM_TYPE_COSTUME_HEAD;
    return kind.fileId ? kind.fileId : ConstCompositeArmor(isCostume ? 1 : profession, kind.suit, GetPiece(kind.slot));
}

// The fitted part is a fifth of the kind's own damage, so it is added before component and
// upgrades. Fractions are dropped: 15 to 22 becomes 18 to 26, and sharp 18 to 28.
Weapon Item::GetWeapon() const {
    constexpr u32 PARTS_OF_FITTED = 5, SHARP = 2;
    Weapon weapon = kind.weapon;
    if (!owner.empty()) {
        weapon.least += weapon.least / PARTS_OF_FITTED;
        weapon.most += weapon.most / PARTS_OF_FITTED;
    }
    if (isSharp) weapon.most += SHARP;
    if (component) {
        weapon.least += component->kind.weapon.least;
        weapon.most += component->kind.weapon.most;
    }
    for (const u32 upgrade : upgrades) {
        weapon.least += PVP_UPGRADE_EFFECTS[upgrade].damage;
        weapon.most += PVP_UPGRADE_EFFECTS[upgrade].damage;
    }
    return weapon;
}

u32 Item::GetArmor() const {
    u32 armor = kind.armor + (component ? component->kind.armor : 0);
    for (const u32 upgrade : upgrades)
        armor += PVP_UPGRADE_EFFECTS[upgrade].armor;
    return armor;
}

ItemPtr MakeItem(const Stack& stack, u32 profession) {
    ItemPtr item = std::make_unique<Item>(*stack.kind, stack.quantity);
    // GetFile needs the profession only for kinds without a file of their own.
    if (!stack.kind->fileId) item->profession = profession;
    return item;
}

bool Place::IsFor(const ItemKind& kind) const {
    if (IsStored() && kind.flags & ITEM_FLAG_BOUND) return false;
    switch (bag) {
        case BAG_WORN:
            return kind.slot == cell;
        case BAG_SLOT_PACK:
            return kind.slot != ITEM_EQUIP_SLOTS;
        case BAG_SLOT_MATERIALS:
            // Each material has its fixed cell, so two kinds never compete for one.
            return kind.element == cell;
        case BAG_SLOT_AUXILIARY:
            return false;
    }
    return true;
}

Inventory::Inventory() {
    bags[BAG_WORN].cells.resize(ITEM_EQUIP_SLOTS);
}

std::vector<Place> Inventory::GetPlaces() const {
    std::vector<Place> places;
    for (u32 bag = 0; bag <= BAG_WORN; ++bag)
        for (u32 cell = 0; cell < bags[bag].cells.size(); ++cell)
            places.push_back({bag, cell});
    return places;
}

// Looks through all bags, stored and worn items included, whereas FindFree keeps to what is
// carried.
std::optional<Place> Inventory::Find(u32 itemId) const {
    for (const Place& place : GetPlaces())
        if (const ItemPtr& item = bags[place.bag].cells[place.cell]; item && item->id == itemId) return place;
    return {};
}

std::optional<Place> Inventory::FindFree(const ItemKind& kind) const {
    for (const Place& place : GetPlaces())
        if (place.IsCarried() && place.IsFor(kind) && !bags[place.bag].cells[place.cell]) return place;
    return {};
}

u32 Inventory::Count(const ItemKind& kind) const {
    u32 count = 0;
    // Kinds are compared by address, so an item counts only if it refers to the very same
    // ItemKind.
    for (const Bag& bag : std::span(bags, ITEM_CARRIED_BAGS))
        for (const ItemPtr& item : bag.cells)
            if (item && &item->kind == &kind) count += item->quantity;
    return count;
}

bool Inventory::HasRoom(const Stack& stack) const {
    const u32 perCell = stack.kind->flags & ITEM_FLAG_STACKABLE ? ITEM_STACK_SIZE_MAX : 1;
    u32 room = 0;
    for (const Place& place : GetPlaces()) {
        if (!place.IsCarried() || !place.IsFor(*stack.kind)) continue;
        const ItemPtr& item = bags[place.bag].cells[place.cell];
        // An empty cell takes a full stack and a started one the rest: if 250 fit, 240 leave room
        // for 10. The room is summed, so the stack may have to be divided.
        room += !item ? perCell : &item->kind == stack.kind ? perCell - item->quantity : 0;
    }
    return room >= stack.quantity;
}

u32 Inventory::FindBag(u32 bagId) const {
    // Number 0 skips the loop, so it can't match a slot whose bag has no number.
    for (u32 slot = 0; bagId && slot < ITEM_BAG_SLOTS; ++slot)
        if (bags[slot].id == bagId) return slot;
    return BAG_SLOT_NONE;
}

// A negative amount works by wrapping: 500 and -100 give 400. Callers must make sure that there is
// enough, as Pay does. What exceeds the limit goes to the storage, and what exceeds that one's
// limit is lost.
void Inventory::AddGold(i32 amount) {
    const u32 all = gold + static_cast<u32>(amount);
    gold = std::min(all, ITEM_GOLD_MAX);
    storageGold = std::min(storageGold + all - gold, ITEM_STORAGE_GOLD_MAX);
}

void Inventory::OpenBag(u32 slot, ItemPtr item, u32 cells) {
    // Whatever the slot held before is destroyed, with the items in its cells. The new number
    // keeps the old one from finding this bag.
    bags[slot] = {++m_lastBagId, std::move(item), std::vector<ItemPtr>(cells)};
}
