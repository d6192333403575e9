/*
 * Handles what a player does to his things with a tool or an upgrade: breaking them up, taking an
 * upgrade off, sharpening a blade, putting an upgrade on. Salvaging and upgrading take several
 * messages, so the first one notes item ids on the player and a later one looks the items up again
 * by these ids, as the bags may have changed in between. The ids are cleared when they are used,
 * so that one answer counts once. The module at the end registers the handlers.
 */
#include "Game/Item/ItemWire.h"
#include "Realm/Game/Items.h"

// What players make of their things: they salvage them with a kit, and put upgrades on them.

namespace {

// ---- Salvage ----

// Nothing breaks until the client confirms it, which asks the player about what is valuable.
void OnUseTool(Player& player, const ItemCmdUseTool& wish) {
    const std::optional<Place> tool = ItemsReach(player, wish.toolItemId);
    const Item* const target = tool ? ItemsReachAny(player, wish.targetItemId) : nullptr;
    if (!target) return;
    const std::optional<Place> place = player.sheet.inventory.Find(target->id);
    // Something can be within reach without being carried, and only carried things may be
    // salvaged. TakeSalvage tests this again, because the thing can be moved before the answer
    // comes.
    if (!place || !place->IsCarried()) return Refuse(player, TEXT_CANNOT_USE);
    // Ids are kept instead of places, as a place could hold something else by the time the client
    // confirms.
    player.toolId = wish.toolItemId;
    player.salvagedId = wish.targetItemId;
    const ItemPtr& component = target->component;
    player.session->Say(ItemMsgSalvage{.namedItem = wish.targetItemId,
                                       .components = {component ? component->id : 0},
                                       .salvagedItem = wish.targetItemId,
                                       .toolItem = wish.toolItemId});
}

void OnToolCancel(Player& player, const ItemCmdToolCancel&) {
    player.toolId = player.salvagedId = 0;
}

// The places hold for the moment at which TakeSalvage looked them up; the ids serve to find out
// afterwards whether the kit and the thing still exist.
struct Salvage {
    u32 toolId, salvagedId;
    Place tool, place;
};
std::optional<Salvage> TakeSalvage(Player& player) {  // none: he has been told why
    // Cleared before any check, so a refused attempt also ends the salvage and the player has to
    // use the kit again.
    const u32 toolId = std::exchange(player.toolId, 0), salvagedId = std::exchange(player.salvagedId, 0);
    const std::optional<Place> tool = ItemsReach(player, toolId);
    const std::optional<Place> place = tool ? ItemsReach(player, salvagedId) : std::nullopt;
    if (!place) return {};
    // OnUseTool takes any item within reach as the tool; that it really is one is tested here.
    if (player.sheet.inventory.At(*tool)->kind.type == ITEM_TYPE_TOOL && place->IsCarried())
        return Salvage{toolId, salvagedId, *tool, *place};
    Refuse(player, TEXT_CANNOT_USE);
    return {};
}

// Half of what a thing is worth comes back as its material.
void BreakUp(Player& player) {
    const std::optional<Salvage> salvage = TakeSalvage(player);
    if (!salvage) return;
    Inventory& inventory = player.sheet.inventory;
    const ItemKind& kind = inventory.At(salvage->place)->kind;
    if (!kind.salvage) return Refuse(player, TEXT_CANNOT_USE);
    // A thing worth 100 whose material is worth 10 gives 100 / (2 * 10) = 5 pieces. One worth 15
    // would give 0 and is raised to 1, and the upper bound keeps the result within a single stack.
    // The material's own value must not be 0, as it is divided by.
    const Stack gained{kind.salvage, std::clamp(kind.value / (2 * kind.salvage->value), 1u, ITEM_STACK_SIZE_MAX)};
    // What is gained has been worked out by now, since the thing may be gone after these two
    // calls. Each takes one off the quantity, so a kit or a stack with more left keeps its place.
    ItemsDestroy(player, salvage->tool, 1);
    ItemsDestroy(player, salvage->place, 1);
    // TakeSalvage cleared the ids; noting them again lets another confirmation go on without a new
    // OnUseTool. If either item is used up, nothing is noted.
    if (inventory.Find(salvage->toolId) && inventory.Find(salvage->salvagedId)) {  // of a stack the next one may follow
        player.toolId = salvage->toolId;
        player.salvagedId = salvage->salvagedId;
    }
    ItemsGive(player, MakeItem(gained, 0));
    TellPlayer(player, CText(TEXT_RECEIVED, {{TEXT_CODED1, ItemGetName(*gained.kind, gained.quantity).Get()}}));
}

void OnToolConfirm(Player& player, const ItemCmdToolConfirm&) {
    BreakUp(player);
}
// Takes the same way as a plain confirmation.
void OnToolAccept(Player& player, const ItemCmdToolAccept&) {  // though nobody knows yet what it is
    BreakUp(player);
}

// The upgrade comes off whole. What it was on may break, as the client has said.
void OnSalvage(Player& player, const ItemCmdSalvage& wish) {
    // A roll of 0.7 keeps the item, one of 0.3 breaks it.
    constexpr f32 CHANCE_TO_BREAK = 0.5f;
    const std::optional<Salvage> salvage = TakeSalvage(player);
    if (!salvage) return;
    Inventory& inventory = player.sheet.inventory;
    Item& item = *inventory.At(salvage->place);
    if (wish.choice || !item.component) return Refuse(player, TEXT_CANNOT_USE);
    // The free place is found before anything changes, so full bags cost neither the kit's use nor
    // the upgrade.
    const std::optional<Place> free = inventory.FindFree(item.component->kind);
    if (!free) return Refuse(player, TEXT_BAGS_FULL);
    // Moving the component out also takes it off the item, so what is renewed or destroyed below
    // no longer holds it.
    ItemsPut(player, *free, std::move(item.component));
    ItemsDestroy(player, salvage->tool, 1);
    if (player.zone->Roll() >= CHANCE_TO_BREAK) return ItemsRenew(player, item);
    // Told before the item is destroyed, because the name is read from it.
    TellPlayer(player, CText(TEXT_BROKEN, {{TEXT_CODED1, ItemGetName(item.kind).Get()}}));
    ItemsDestroy(player, salvage->place, 1);
}

// ---- Whetstones ----

void OnUseOn(Player& player, const ItemCmdUseOn& wish) {
    constexpr u32 TOOL_WHETSTONE = 4, BLADES[] = {2, 27, 32, 35}, TEXT_SHARP_ALREADY = 62029;  // axe to scythe
    const std::optional<Place> stone = ItemsReach(player, wish.sourceItemId);
    Item* const blade = stone ? ItemsReachAny(player, wish.targetItemId) : nullptr;
    if (!blade) return;
    if (player.sheet.inventory.At(*stone)->kind.tool != TOOL_WHETSTONE || !std::ranges::count(BLADES, blade->kind.type))
        return Refuse(player, TEXT_CANNOT_USE);
    // Tests and sets in one step. A blade that was sharp already stays so, and the return comes
    // before the stone is used up.
    if (std::exchange(blade->isSharp, true)) return Refuse(player, TEXT_SHARP_ALREADY);
    ItemsDestroy(player, *stone, 1);
    ItemsRenew(player, *blade);
}

// ---- Upgrades ----

void Upgrade(Player& player) {
    // Both ids are used up here, so a second acceptance finds nothing to do. The fit isn't tested
    // again: this relies on OnUpgradeStep, which notes a component only after its checks, and on
    // OnUpgradeStart, which clears it when another item is chosen.
    Item* const item = ItemsReachAny(player, std::exchange(player.upgradedId, 0));
    const std::optional<Place> from = item ? ItemsReach(player, std::exchange(player.componentId, 0)) : std::nullopt;
    if (!from) return;
    // The old upgrade is lost when the new one is put in its place, so its id has to be told
    // before that.
    if (item->component) player.session->Say(ItemMsgGone{.itemId = item->component->id});
    item->component = ItemsTake(player, *from, 1);
    ItemsRenew(player, *item);
}

// The client doesn't say yet what is to be put on it.
void OnUpgradeStart(Player& player, const ItemCmdUpgradeStart& wish) {
    const Item* const item = ItemsReachAny(player, wish.targetItemId);
    if (!item) return;
    player.upgradedId = wish.targetItemId;
    player.componentId = 0;
    player.session->Say(ItemMsgUpgradeStep{.word = 0, .replacedItem = item->component ? item->component->id : 0});
}

void OnUpgradeStep(Player& player, const ItemCmdUpgradeStep& wish) {
    const Item* const item = ItemsReachAny(player, player.upgradedId);
    const std::optional<Place> from = item ? ItemsReach(player, wish.componentItemId) : std::nullopt;
    if (!from) return;
    const ItemKind& upgrade = player.sheet.inventory.At(*from)->kind;
    // An upgrade whose profession is 0 goes on items of any profession. After a refusal upgradedId
    // stays as it is, so another upgrade can be tried on the same item.
    if (!ItemUpgradeFits(upgrade.fits, item->kind.type, item->kind.slot) || item->kind.flags & ITEM_FLAG_PVP ||
        (upgrade.profession && upgrade.profession != item->profession))
        return Refuse(player, TEXT_DOES_NOT_FIT);
    player.componentId = wish.componentItemId;
    // The upgrade waits here with both ids noted, until OnUpgradeAccept carries it out or
    // OnUpgradeDecline clears them.
    if (item->component) return player.session->Say(ItemMsgUpgradeConfirm{.isOpen = 1});  // it would be lost
    Upgrade(player);
}

void OnUpgradeAccept(Player& player, const ItemCmdUpgradeAccept&) {
    Upgrade(player);
}

void OnUpgradeDecline(Player& player, const ItemCmdUpgradeDecline&) {
    player.upgradedId = player.componentId = 0;
}

const CGameModule s_module({GameReceive<OnUseTool>(), GameReceive<OnToolCancel>(), GameReceive<OnToolConfirm>(),
                            GameReceive<OnSalvage>(), GameReceive<OnUpgradeStart>(), GameReceive<OnUpgradeStep>(),
                            GameReceive<OnUpgradeAccept>(), GameReceive<OnUpgradeDecline>(), GameReceive<OnUseOn>(),
                            GameReceive<OnToolAccept>()});

}  // namespace
