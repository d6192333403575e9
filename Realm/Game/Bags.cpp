#include "Game/Char/CharAskWire.h"
#include "Game/Item/ItemWire.h"
#include "Realm/Game/Books.h"
#include "Realm/Game/Builds.h"
#include "Realm/Game/Effects.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Looks.h"
#include "Realm/Game/Members.h"

// What players do with their own things: move, wear, split, destroy, dye and use them, and arm their heroes.

namespace {

constexpr char16_t TEACHES[] = u"Teaches";  // a tome

// The cell that a message means for an item; none, and a refusal, when it can't go there.
std::optional<Place> FindCell(Player& player, const Item& item, u32 bagId, u32 cell) {
    Inventory& inventory = player.sheet.inventory;
    const u32 slot = inventory.FindBag(bagId);
    const bool isReached = slot != BAG_SLOT_NONE && (slot < ITEM_CARRIED_BAGS || player.zone->map.isOutpost);
    if (isReached) {
        const std::vector<ItemPtr>& cells = inventory.bags[slot].cells;
        if (slot == BAG_SLOT_MATERIALS)
            cell = item.kind.element;
        else if (cell == ITEM_CELL_ANY)
            cell = static_cast<u32>(std::ranges::find(cells, ItemPtr()) - cells.begin());
        if (cell < cells.size() && Place{slot, cell}.IsFor(item.kind)) return Place{slot, cell};
    }
    Refuse(player, TEXT_DOES_NOT_FIT);
    return {};
}

// Some or all of an item: onto its like as much as there is room, else it changes places with what is there.
void Move(Player& player, const Place& from, u32 quantity, u32 bagId, u32 cell) {
    Inventory& inventory = player.sheet.inventory;
    const Item& item = *inventory.At(from);
    if (!quantity || quantity > item.quantity) return Refuse(player, TEXT_NOT_YOURS);
    const std::optional<Place> to = FindCell(player, item, bagId, cell);
    if (!to || *to == from) return;
    const Item* const there = inventory.At(*to).get();
    if (there && there->Joins(item)) {
        const u32 moved = std::min(quantity, ITEM_STACK_SIZE_MAX - there->quantity);
        if (!moved) return Refuse(player, TEXT_DOES_NOT_FIT);
        ItemsPut(player, *to, MakeItem({&item.kind, moved}, 0));
        return ItemsDestroy(player, from, moved);
    }
    const bool isPart = quantity < item.quantity;
    if (there && (isPart || from.IsWorn() || !from.IsFor(there->kind))) return Refuse(player, TEXT_DOES_NOT_FIT);
    if (isPart) return ItemsPut(player, *to, ItemsTake(player, from, quantity));
    ItemsSwap(player, from, *to);
    ItemsSettle(player);
}

// ---- The bags themselves ----

Bag* FindBag(Player& player, u32 itemId) {  // null: it is none of those that he carries
    const std::span bags(player.sheet.inventory.bags, ITEM_CARRIED_BAGS);
    const auto bag = std::ranges::find_if(bags, [=](const Bag& own) { return own.item && own.item->id == itemId; });
    return bag == bags.end() ? nullptr : &*bag;
}

bool CanLeave(const Player& player, const Bag& bag) {  // or a refusal says why not
    const bool isEmpty = std::ranges::none_of(bag.cells, [](const ItemPtr& item) { return !!item; });
    const bool isFirst = &bag == player.sheet.inventory.bags;
    if (isFirst || !isEmpty) Refuse(player, isFirst ? TEXT_DOES_NOT_FIT : TEXT_BAG_NOT_EMPTY);
    return !isFirst && isEmpty;
}

ItemPtr TakeOff(const Player& player, Bag& bag) {
    player.session->Say(ItemMsgBagGone{.bagId = bag.id});
    return std::exchange(bag, {}).item;
}

// ---- Things ----

void OnMove(Player& player, const ItemCmdMove& wish) {
    if (const std::optional<Place> from = ItemsReach(player, wish.itemId))
        Move(player, *from, player.sheet.inventory.At(*from)->quantity, wish.bagId, wish.cell);
}

void OnSplit(Player& player, const ItemCmdSplit& wish) {
    if (const std::optional<Place> from = ItemsReach(player, wish.itemId))
        Move(player, *from, wish.quantity, wish.bagId, wish.cell);
}

// Also one of his bags, once it is empty, or what a hero holds.
void OnDestroy(Player& player, const ItemCmdDestroy& wish) {
    if (Bag* const bag = FindBag(player, wish.itemId)) {
        if (CanLeave(player, *bag)) ItemsDestroy(player, *TakeOff(player, *bag));
    } else if (const ItemPtr held = ItemsTakeFromHero(player, wish.itemId)) {
        ItemsDestroy(player, *held);
    } else if (const std::optional<Place> place = ItemsReach(player, wish.itemId)) {
        ItemsDestroy(player, *place, player.sheet.inventory.At(*place)->quantity);
    }
}

void OnSetGold(Player& player, const ItemCmdSetGold& wish) {
    Inventory& inventory = player.sheet.inventory;
    if (!player.zone->map.isOutpost) return Refuse(player, TEXT_ONLY_IN_OUTPOSTS);
    if (wish.carried > ITEM_GOLD_MAX || wish.stored > ITEM_STORAGE_GOLD_MAX) return Refuse(player, TEXT_TOO_MUCH_GOLD);
    if (wish.carried + wish.stored != inventory.gold + inventory.storageGold) return Refuse(player, TEXT_NO_GOLD);
    inventory.gold = wish.carried;
    inventory.storageGold = wish.stored;
    ItemsTellInventory(player);
}

// Out of the bag of things that found no room.
void OnTakeAll(Player& player, const ItemCmdTakeAll& wish) {
    Inventory& inventory = player.sheet.inventory;
    if (inventory.FindBag(wish.bagId) != BAG_SLOT_AUXILIARY || !player.zone->map.isOutpost)
        return Refuse(player, TEXT_NOT_YOURS);
    for (u32 cell = 0; cell < inventory.bags[BAG_SLOT_AUXILIARY].cells.size(); ++cell) {
        const ItemPtr& item = inventory.At({BAG_SLOT_AUXILIARY, cell});
        if (!item) continue;
        if (!inventory.HasRoom({&item->kind, item->quantity})) return Refuse(player, TEXT_BAGS_FULL);
        ItemsGive(player, ItemsTake(player, {BAG_SLOT_AUXILIARY, cell}, item->quantity));
    }
}

// ---- Equipment ----

void OnEquip(Player& player, const CharAskEquip& wish) {
    Inventory& inventory = player.sheet.inventory;
    const Item* const item = ItemsReachAny(player, wish.itemId);
    if (!item) return;
    const u32 slot = item->kind.slot;
    if (slot == ITEM_EQUIP_SLOTS || (item->profession && item->profession != player.sheet.build.primary) ||
        !item->IsFor(player.character))
        return Refuse(player, TEXT_CANNOT_WEAR);
    std::optional<Place> from = inventory.Find(item->id);
    if (!from) {  // a hero gives it to him
        from = inventory.FindFree(item->kind);
        if (!from) return Refuse(player, TEXT_BAGS_FULL);
        ItemPtr held = ItemsTakeFromHero(player, item->id);
        if (!held) return Refuse(player, TEXT_NOT_YOURS);
        ItemsPut(player, *from, std::move(held));
    }
    if (from->IsWorn()) return;
    const Item* const worn = inventory.GetWorn(slot);
    const bool needsRoom = worn && !from->IsFor(worn->kind);
    if (needsRoom && !ItemsPutAway(player, slot)) return;
    ItemsSwap(player, *from, {BAG_WORN, slot});  // makes room for what the other hand puts away
    if (!ItemsFreeHand(player, item->kind)) {    // all stays as it was
        ItemsSwap(player, *from, {BAG_WORN, slot});
        if (needsRoom) ItemsSwap(player, *inventory.Find(worn->id), {BAG_WORN, slot});
    }
    ItemsSettle(player);
}

void OnUnequip(Player& player, const CharAskUnequip& wish) {
    if (wish.slot >= ITEM_EQUIP_SLOTS || !player.sheet.inventory.GetWorn(wish.slot))
        return Refuse(player, TEXT_NOT_YOURS);
    if (wish.bagId) return Move(player, {BAG_WORN, wish.slot}, 1, wish.bagId, wish.cell);
    if (ItemsPutAway(player, wish.slot)) ItemsSettle(player);
}

// The items of the other sets lie in the bags.
void OnWeaponSet(Player& player, const CharAskWeaponSet& wish) {
    Inventory& inventory = player.sheet.inventory;
    if (wish.set >= ITEM_PLAYER_EQUIP_SETS || !player.agent->IsAlive())
        return player.session->Say(ItemMsgWeaponSetRefused{});
    const u32(&wanted)[2] = inventory.sets[wish.set];
    std::ptrdiff_t room = std::ranges::count_if(
        inventory.GetPlaces(), [&](const Place& place) { return place.IsCarried() && !inventory.At(place); });
    for (u32 hand = 0; hand < 2; ++hand)
        room -= !wanted[hand] && inventory.GetWorn(hand);
    if (room < 0) {
        Refuse(player, TEXT_BAGS_FULL);
        return player.session->Say(ItemMsgWeaponSetRefused{});
    }
    for (u32 hand = 0; hand < 2; ++hand) {
        const std::optional<Place> from = inventory.Find(wanted[hand]);
        if (!from) ItemsPutAway(player, hand);
        if (from && !from->IsWorn()) ItemsSwap(player, *from, {BAG_WORN, hand});
    }
    inventory.activeSet = wish.set;
    ItemsTellInventory(player);
    ItemsSettle(player);
}

void OnVisibility(CGameSession& session, const CharAskVisibility& wish) {
    Player& player = session.GetPlayer();
    u32& visibility = player.sheet.visibility;
    visibility = ((visibility & ~wish.clearBits) | wish.setBits) & CHAR_STATS_VIS;
    if (!player.agent) return;  // he is being created
    player.session->Say(LooksOfFacts(player.sheet));
    ItemsSettle(player);
    const u32 isCapeShown = (ItemGetVisibility(player) & CHAR_VISIBLE_CAPE) != 0;
    player.zone->SayEvent(*player.agent, {.event = CHAR_EVENT_CAPE, .value = isCapeShown});
}

// ---- Heroes wear what they came in, and hold what they are given ----

void OnHeroEquip(Player& player, const CharAskHeroEquip& wish) {
    const Agent* const hero = MemberFindHero(player, wish.agentId);
    const Item* const item = hero ? ItemsReachAny(player, wish.itemId) : nullptr;
    if (!item) return;
    const u32 hand = item->kind.slot;
    if (hand > ITEM_EQUIP_SECONDARY_HAND)
        return Refuse(player, hand < ITEM_EQUIP_SLOTS ? TEXT_OWN_ARMOR : TEXT_CANNOT_WEAR);
    if (!item->IsFor(hero->person->plainName)) return Refuse(player, TEXT_CANNOT_WEAR);
    if (ItemGetWorn(*hero, hand) == item) return;
    const std::optional<Place> from = player.sheet.inventory.Find(item->id);
    ItemPtr given = from ? ItemsTake(player, *from, 1) : ItemsTakeFromHero(player, item->id);
    if (!given) return Refuse(player, TEXT_NOT_YOURS);
    if (ItemPtr former = ItemsArmHero(player, *hero, hand, std::move(given))) ItemsGive(player, std::move(former));
}

void OnHeroUnequip(Player& player, const CharAskHeroUnequip& wish) {
    const Agent* const hero = MemberFindHero(player, wish.agentId);
    if (!hero) return;
    const Item* const held = wish.slot <= ITEM_EQUIP_SECONDARY_HAND ? ItemGetWorn(*hero, wish.slot) : nullptr;
    if (!held) return Refuse(player, TEXT_NOT_YOURS);
    const std::optional<Place> to = FindCell(player, *held, wish.bagId, wish.cell);
    if (!to) return;
    if (player.sheet.inventory.At(*to)) return Refuse(player, TEXT_DOES_NOT_FIT);
    ItemsPut(player, *to, ItemsArmHero(player, *hero, wish.slot, {}));
}

// ---- Bags ----

void OnEquipBag(Player& player, const ItemCmdEquipBag& wish) {
    Inventory& inventory = player.sheet.inventory;
    const std::optional<Place> from = ItemsReach(player, wish.bagItemId);
    if (!from) return;
    const std::span bags(inventory.bags, ITEM_CARRIED_BAGS);
    const u32 slot = wish.bagSlotPlus1 ? wish.bagSlotPlus1 - 1
                                       : static_cast<u32>(std::ranges::find(bags, 0u, &Bag::id) - bags.begin());
    const u32 cells = inventory.At(*from)->kind.cells;
    if (!cells || slot >= bags.size() || bags[slot].id) return Refuse(player, TEXT_DOES_NOT_FIT);
    inventory.OpenBag(slot, ItemsTake(player, *from, 1), cells);
    ItemsTellBag(player, slot);
}

void OnMoveBag(Player& player, const ItemCmdMoveBag& wish) {
    Inventory& inventory = player.sheet.inventory;
    Bag* const bag = FindBag(player, wish.bagItemId);
    if (!bag) return Refuse(player, TEXT_NOT_YOURS);
    if (bag->id == wish.bagId) return Refuse(player, TEXT_DOES_NOT_FIT);
    if (!CanLeave(player, *bag)) return;
    const std::optional<Place> to =
        FindCell(player, *bag->item, wish.bagId, wish.cellPlus1 ? wish.cellPlus1 - 1 : ITEM_CELL_ANY);
    if (!to) return;
    if (inventory.At(*to)) return Refuse(player, TEXT_DOES_NOT_FIT);
    ItemsPut(player, *to, TakeOff(player, *bag));
}

void OnExchangeBags(Player& player, const ItemCmdExchangeBags& wish) {
    const auto isMovable = [](u32 slot) { return slot && slot < ITEM_CARRIED_BAGS; };  // the backpack stays first
    if (!isMovable(wish.fromBagSlot) || !isMovable(wish.toBagSlot) || wish.fromBagSlot == wish.toBagSlot)
        return Refuse(player, TEXT_DOES_NOT_FIT);
    Bag(&bags)[ITEM_BAG_SLOTS + 1] = player.sheet.inventory.bags;
    for (const auto& [from, to] : {std::pair{wish.fromBagSlot, wish.toBagSlot}, {wish.toBagSlot, wish.fromBagSlot}})
        for (const ItemPtr& item : bags[from].cells)
            if (item && !Place{to, 0}.IsFor(item->kind)) return Refuse(player, TEXT_DOES_NOT_FIT);
    std::swap(bags[wish.fromBagSlot], bags[wish.toBagSlot]);
    player.session->Say(
        ItemMsgBagsExchanged{.inventoryId = INVENTORY_OWN, .bagSlotA = wish.fromBagSlot, .bagSlotB = wish.toBagSlot});
}

// ---- Using things ----

void OnDye(Player& player, const ItemCmdDye& wish) {
    constexpr u32 DYE_BITS = 4;
    Inventory& inventory = player.sheet.inventory;
    Item* const dyed = ItemsReachAny(player, wish.itemId);
    if (!dyed) return;
    Item& item = *dyed;
    const std::span dyes(wish.dyeItemIds, wish.dyeCount);
    if (item.kind.fileId || item.kind.flags & ITEM_FLAG_NO_DYE || dyes.empty()) return Refuse(player, TEXT_CANNOT_USE);
    u32 color = 0;
    for (const u32 dyeId : dyes) {
        const std::optional<Place> dye = ItemsReach(player, dyeId);
        if (!dye) return;
        const Item& bottle = *inventory.At(*dye);
        if (bottle.kind.type != ITEM_TYPE_DYE || std::ranges::count(dyes, dyeId) > bottle.quantity)
            return Refuse(player, TEXT_CANNOT_USE);
        color = color << DYE_BITS | bottle.color;
    }
    for (const u32 dyeId : dyes)
        ItemsDestroy(player, *inventory.Find(dyeId), 1);
    item.color = color;
    ItemsRenew(player, item);
}

void OnUse(Player& player, const ItemCmdUse& wish) {
    const std::optional<Place> place = ItemsReach(player, wish.itemId);
    if (!place) return;
    const Item& item = *player.sheet.inventory.At(*place);
    if (item.kind.book) return BookOpen(player, item);
    if (const u32 skill = item.kind.section->Number(u"Gives")) {  // a draught
        Agent& agent = *player.agent;
        if (!agent.IsAlive()) return Refuse(player, TEXT_NOT_NOW);
        ItemsDestroy(player, *place, 1);
        return EffectAdd(agent, agent, skill, SkillGetAmount(agent, skill, 0, DEED_LASTS));
    }
    const u32 profession = item.kind.section->Number(TEACHES);
    if (!profession) return Refuse(player, TEXT_CANNOT_USE);
    player.session->Say(ItemMsgTome{.itemId = wish.itemId, .profession = profession, .isElite = 0});
}

void OnUseTome(Player& player, const ItemCmdUseTome& wish) {
    const std::optional<Place> place = ItemsReach(player, wish.itemId);
    if (!place) return;
    const u32 profession = player.sheet.inventory.At(*place)->kind.section->Number(TEACHES);
    if (!BuildCanLearn(player, wish.skillId) || !BuildIsUnlocked(player, wish.skillId))
        return Refuse(player, TEXT_CANNOT_LEARN);
    const SkillRow& row = ConstSkillGetData(wish.skillId);
    if (row.profession != profession || row.flags & SKILLFLAG_ELITE) return Refuse(player, TEXT_CANNOT_LEARN);
    ItemsDestroy(player, *place, 1);
    BuildLearn(player, wish.skillId);
    BuildOfferPlace(player, wish.skillId);
}

const CGameModule s_module({GameReceive<OnMove>(), GameReceive<OnSplit>(), GameReceive<OnDestroy>(),
                            GameReceive<OnSetGold>(), GameReceive<OnEquip>(), GameReceive<OnUnequip>(),
                            GameReceive<OnWeaponSet>(), MsgReceive<OnVisibility>(), GameReceive<OnEquipBag>(),
                            GameReceive<OnMoveBag>(), GameReceive<OnExchangeBags>(), GameReceive<OnDye>(),
                            GameReceive<OnHeroEquip>(), GameReceive<OnHeroUnequip>(), GameReceive<OnUse>(),
                            GameReceive<OnUseTome>(), GameReceive<OnTakeAll>()});

}  // namespace
