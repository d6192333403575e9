/*
 * Changes what a player and his heroes hold, and sends the messages that keep the clients in step.
 * The functions alter the Inventory in the player's sheet and then speak through small helpers
 * that build a record, a detail or a place from it. An item has to be described before a message
 * names its id. ItemsSettle compares weapon sets and shown equipment with what was told last and
 * sends the differences. ItemsTake runs it when a whole item leaves; ItemsPut, ItemsSwap and
 * ItemsPutAway leave it to their caller.
 */
#include "Realm/Game/Items.h"

#include "Base/Str.h"
#include "Game/Char/CharWire.h"
#include "Game/Item/ItemWire.h"
#include "Text/ConstChar.h"
#include "Text/ConstColor.h"
#include "Text/ConstLookWire.h"

namespace {

constexpr u32 TEXT_FITTED = 62025, TEXT_SHARP = 62026, TEXT_WAITS = 62027;

ItemMsgRecord MakeRecord(const Item& item) {
    const ItemKind& kind = item.kind;
    // Only with such a thing in the hand the client attacks a foe, and doesn't just follow it.
    const u32 weapon = kind.slot ? 0 : u32{ITEM_FLAG_CUSTOMIZABLE_KIND};
    // Of the component's flags just those in ITEM_FLAG_UPGRADES pass to the item that carries it;
    // its other traits stay its own.
    return {.itemId = item.id,
            .fileId = item.GetFile(),
            .type = kind.type,
            .dye = ITEM_DYE_MATERIAL_ANY,
            .color = item.color,
            .value = kind.value,
            .flags = kind.flags | weapon | (item.component ? item.component->kind.flags & ITEM_FLAG_UPGRADES : 0) |
                     ITEM_FLAG_NEW_COLOR | (kind.fileId ? ITEM_FLAG_NO_DYE : ITEM_FLAG_COMPOSITE),
            .definition = kind.number,
            .quantity = item.quantity};
}

ItemMsgDetail MakeDetail(const Item& item) {
    const ItemKind& kind = item.kind;
    ItemMsgDetail detail{};
    detail.itemId = item.id;
    const u32 profession = kind.type == ITEM_TYPE_UPGRADE ? kind.profession : item.profession;
    detail.profession = profession ? profession : CHAR_PROFESSIONS;
    detail.pvpItemIndex = ItemGetPvpIndex(item);
    StrCopy(detail.customizedFor, item.owner.c_str(), arrsize(detail.customizedFor));
    // The code sits above the value in one word, so a value must stay below 1 <<
    // ITEM_MODIFIER_CODE_SHIFT; a larger one would change the code.
    const auto add = [&detail](EItemModifier code, u32 value) {
        detail.modifiers[detail.modifierCount++] = code << ITEM_MODIFIER_CODE_SHIFT | value;
    };
    // The colour goes into both low bytes: colour 5 gives 5 << 8 | 5, which is 0x0505.
    if (kind.type == ITEM_TYPE_DYE) add(ITEM_MODIFIER_DYE, kind.color << 8 | kind.color);
    if (kind.type == ITEM_TYPE_TOOL) add(ITEM_MODIFIER_TOOL, kind.tool);
    if (item.unlockCost) add(ITEM_MODIFIER_UNLOCK_COST, item.unlockCost);
    // ITEM_TYPES, ITEM_ELEMENTS and ITEM_FORMULAS stand for none, so a kind without such a trait
    // sends no modifier for it.
    if (kind.fits != ITEM_TYPES) add(ITEM_MODIFIER_KIND, kind.fits);
    if (kind.element != ITEM_ELEMENTS) add(ITEM_MODIFIER_ELEMENT, kind.element);
    if (kind.formula != ITEM_FORMULAS) {
        add(ITEM_MODIFIER_FORMULA, kind.formula);
        add(ITEM_MODIFIER_FORMULA_SCALE, 1);
    }
    if (kind.book) {
        add(ITEM_MODIFIER_BOOK, kind.book->row);
        add(ITEM_MODIFIER_BOOK_PAGES, item.pages);
    }
    ItemGetName(kind).CopyTo(detail.name);
    if (kind.description) {
        CText text(kind.description, {{TEXT_NUM1, item.GetWeapon().least},
                                      {TEXT_NUM2, item.GetWeapon().most},
                                      {TEXT_NUM3, item.GetArmor()},
                                      {TEXT_NUM4, kind.cells}});
        if (item.component) text.Add(TEXT_UPGRADED, {{TEXT_CODED1, ItemGetName(item.component->kind).Get()}});
        if (item.isSharp) text.Add(TEXT_SHARP);
        if (!item.owner.empty()) text.Add(TEXT_FITTED, {{TEXT_STR1, item.owner.c_str()}});
        text.CopyTo(detail.description);
    }
    return detail;
}

void TellSet(Player& player, u32 set) {
    const u32(&hands)[2] = player.sheet.inventory.sets[set];
    player.session->Say(
        ItemMsgWeaponSet{.inventoryId = INVENTORY_OWN, .set = set, .mainItemId = hands[0], .offItemId = hands[1]});
}

// An item is in use while it belongs to a weapon set.
void TellUse(Player& player, u32 itemId) {
    // All sets are searched, because an item can belong to several: taken out of one, it stays in
    // use while another has it.
    const bool isInUse = std::ranges::any_of(
        player.sheet.inventory.sets, [=](const u32(&hands)[2]) { return std::ranges::count(hands, itemId) != 0; });
    if (itemId) player.session->Say(ItemMsgInUse{.itemId = itemId, .isInUse = isInUse});
}

// The item that lies there has come from elsewhere.
void TellPlace(Player& player, const Place& place) {
    // The cell must be filled, since the id is read from it without a check.
    Inventory& inventory = player.sheet.inventory;
    const u32 itemId = inventory.At(place)->id;
    if (!place.IsWorn())
        return player.session->Say(
            ItemMsgPlaced{.itemId = itemId, .bagId = inventory.bags[place.bag].id, .cell = place.cell});
    player.session->Say(
        ItemMsgEquipped{.inventoryId = INVENTORY_OWN, .equipSlot = place.cell, .itemId = itemId, .isActive = 1});
}

}  // namespace

// Searches from the last row down. With three rows it compares 2 and then 1; if neither fits,
// --index reaches 0, which ends the loop and is the answer for none. An item without a profession
// takes the first row met that has its name.
u32 ItemGetPvpIndex(const Item& item) {
    if (!(item.kind.flags & ITEM_FLAG_PVP)) return 0;
    u32 index = ITEM_PVP_ITEM_COUNT;
    while (--index) {
        const ItemPvpRow& row = ConstItemPvpGetItem(index);
        if (row.name == item.kind.name && (!item.profession || row.profession == item.profession)) break;
    }
    return index;
}

CText ItemGetName(const ItemKind& kind, u32 quantity) {
    CText name(kind.rarity, {{TEXT_CODED1, CText(kind.name).Get()}});
    if (quantity > 1) return CText(TEXT_COUNTED, {{TEXT_NUM1, quantity}, {TEXT_CODED1, name.Get()}});
    return name;
}

// Hero 3 gets 1 + 3 = 4. Hero numbers must start above 0, or one would share the player's own id.
u32 ItemGetHeroInventory(const Person& hero) {
    return INVENTORY_OWN + hero.hero;
}

// The masks split the bits between the two sorts of map: 0x55 keeps bits 0, 2, 4 and 6, 0xAA keeps
// 1, 3, 5 and 7. A visibility of 0x03 leaves 0x01 on a game map and 0x02 in an outpost.
u32 ItemGetVisibility(const Player& player) {
    constexpr u32 IN_GAME_MAPS = 0x55, IN_OUTPOSTS = 0xAA;
    return player.sheet.visibility & (player.zone->map.isOutpost ? IN_OUTPOSTS : IN_GAME_MAPS);
}

const Item* ItemGetWorn(const Agent& agent, u32 slot) {
    if (agent.player) return agent.player->sheet.inventory.GetWorn(slot);
    if (slot > ITEM_EQUIP_SECONDARY_HAND) return nullptr;
    if (agent.GetMaster()) return agent.leader->sheet.heroHands.at(agent.person->hero)[slot].get();
    return slot == ITEM_EQUIP_PRIMARY_HAND ? agent.item.get() : nullptr;
}

// A bundle takes both hands: the secondary one shows empty, whatever is worn there. Agents that
// aren't players get a mask of all ones, so nothing of theirs is hidden.
const Item* ItemGetShown(const Agent& agent, u32 slot) {
    if (agent.bundle && slot <= ITEM_EQUIP_SECONDARY_HAND)
        return slot == ITEM_EQUIP_PRIMARY_HAND ? agent.bundle.get() : nullptr;
    const u32 visible = agent.player ? ItemGetVisibility(*agent.player) : ~0u;
    const bool isHidden = (slot == ITEM_EQUIP_HELM && !(visible & CHAR_VISIBLE_HELM)) ||
                          (slot == ITEM_EQUIP_COSTUME_1 && !(visible & CHAR_VISIBLE_COSTUME)) ||
                          (slot == ITEM_EQUIP_COSTUME_2 && !(visible & CHAR_VISIBLE_COSTUME_HEAD));
    return isHidden ? nullptr : ItemGetWorn(agent, slot);
}

const Item* ItemGetHeld(const Agent& agent) {
    return ItemGetShown(agent, ITEM_EQUIP_PRIMARY_HAND);
}

void ItemDescribe(CGameSession& session, const Item& item) {
    if (item.component) ItemDescribe(session, *item.component);
    session.Say(MakeRecord(item));
    session.Say(MakeDetail(item));
}

// The order matters, since later messages name what earlier ones brought: a bag's item comes
// before the bag, the bags before what lies in them, and the items before the weapon sets that
// list their ids.
void ItemsTellAll(Player& player) {
    Inventory& inventory = player.sheet.inventory;
    ItemsTellInventory(player);
    for (u32 slot = 0; slot < ITEM_BAG_SLOTS; ++slot) {
        if (inventory.bags[slot].item) ItemDescribe(*player.session, *inventory.bags[slot].item);
        if (inventory.bags[slot].id) ItemsTellBag(player, slot);
    }
    for (const Place& place : inventory.GetPlaces()) {
        if (!inventory.At(place)) continue;
        ItemDescribe(*player.session, *inventory.At(place));
        TellPlace(player, place);
    }
    for (u32 set = 0; set < ITEM_PLAYER_EQUIP_SETS; ++set) {
        TellSet(player, set);
        for (const u32 itemId : inventory.sets[set])
            TellUse(player, itemId);
    }
}

std::optional<Place> ItemsReach(Player& player, u32 itemId) {
    const std::optional<Place> place = player.sheet.inventory.Find(itemId);
    if (place && (!place->IsStored() || player.zone->map.isOutpost)) return place;
    Refuse(player, TEXT_NOT_YOURS);
    return {};
}

Item* ItemsReachAny(Player& player, u32 itemId) {
    // Heroes are searched first because ItemsReach refuses aloud when it finds nothing, and it
    // doesn't look into their hands.
    for (const auto& [hero, hands] : player.sheet.heroHands)
        for (const ItemPtr& item : hands)
            if (item && item->id == itemId) return item.get();
    const std::optional<Place> place = ItemsReach(player, itemId);
    return place ? player.sheet.inventory.At(*place).get() : nullptr;
}

void ItemsGive(Player& player, ItemPtr item) {
    Inventory& inventory = player.sheet.inventory;
    for (const Place& place : inventory.GetPlaces()) {
        const ItemPtr& stack = inventory.At(place);
        if (!place.IsCarried() || !stack || !stack->Joins(*item)) continue;
        // A full stack gives 0 and is passed over without a message. If a stack could hold 250,
        // one of 240 offered 30 would take 10, and 20 would go on to the next.
        const u32 moved = std::min(item->quantity, ITEM_STACK_SIZE_MAX - stack->quantity);
        stack->quantity += moved;
        item->quantity -= moved;
        if (moved) player.session->Say(MakeRecord(*stack));
    }
    if (!item->quantity) return;
    if (const std::optional<Place> free = inventory.FindFree(item->kind))
        return ItemsPut(player, *free, std::move(item));
    std::vector<ItemPtr>& waiting = inventory.bags[BAG_SLOT_AUXILIARY].cells;
    // The new cell's index is the old size: with 3 cells the item goes to cell 3 and the bag grows
    // to 4. The client hears of that size before the item comes.
    const u32 cell = static_cast<u32>(waiting.size());
    if (cell == ITEM_CELL_ANY - 1) return TellPlayer(player, TEXT_BAGS_FULL);  // nobody comes that far by playing
    if (cell)
        waiting.emplace_back();
    else
        inventory.OpenBag(BAG_SLOT_AUXILIARY, {}, 1);
    ItemsTellBag(player, BAG_SLOT_AUXILIARY);
    ItemsPut(player, {BAG_SLOT_AUXILIARY, cell}, std::move(item));
    TellPlayer(player, TEXT_WAITS);
}

// A part is a new item with its own id: 3 of 10 leaves 7 in the cell and returns an item of 3 that
// no client has been told of. Asked for 10 or more, it hands over the item itself. The cell must
// not be empty.
ItemPtr ItemsTake(Player& player, const Place& place, u32 quantity) {
    ItemPtr& item = player.sheet.inventory.At(place);
    if (quantity < item->quantity) {
        item->quantity -= quantity;
        player.session->Say(MakeRecord(*item));
        return MakeItem({&item->kind, quantity}, item->profession);
    }
    ItemPtr taken = std::move(item);
    player.session->Say(ItemMsgPlaced{.itemId = taken->id, .bagId = 0, .cell = 0});
    // The cell is empty by now, so the sets and the looks can drop the item. A split skips this,
    // as the known id stays in its cell.
    ItemsSettle(player);
    return taken;
}

void ItemsDestroy(Player& player, const Place& place, u32 quantity) {
    // The id is kept because the cell may be empty after ItemsTake. If another id comes back, it
    // is a split part, which the client doesn't know and needn't forget.
    const u32 itemId = player.sheet.inventory.At(place)->id;
    const ItemPtr taken = ItemsTake(player, place, quantity);
    if (taken->id == itemId) ItemsDestroy(player, *taken);
}

void ItemsDestroy(Player& player, const Item& item) {
    player.session->Say(ItemMsgGone{.itemId = item.id});
    if (item.component) player.session->Say(ItemMsgGone{.itemId = item.component->id});
}

// Eats through the stacks in the order of the places: 5 wanted from stacks of 3 and 4 ends the
// first and leaves 2 in the second. If there is less than wanted, it takes what there is without a
// word, so count first.
void ItemsConsume(Player& player, const Stack& stack) {
    Inventory& inventory = player.sheet.inventory;
    u32 left = stack.quantity;
    for (const Place& place : inventory.GetPlaces()) {
        const ItemPtr& item = inventory.At(place);
        if (!left || !place.IsCarried() || !item || &item->kind != stack.kind) continue;
        const u32 taken = std::min(left, item->quantity);
        left -= taken;
        ItemsDestroy(player, place, taken);
    }
}

void ItemsPut(Player& player, const Place& place, ItemPtr item) {
    ItemPtr& there = player.sheet.inventory.At(place);
    // The caller must have made sure that what lies here is of the same kind and has room for the
    // sum. The item that came ends with its pointer.
    if (there) {
        there->quantity += item->quantity;
        return player.session->Say(MakeRecord(*there));
    }
    there = std::move(item);
    ItemDescribe(*player.session, *there);
    TellPlace(player, place);
}

// One cell may be empty, which makes this a plain move. Nothing is described again, so the client
// must know both items already.
void ItemsSwap(Player& player, const Place& a, const Place& b) {
    Inventory& inventory = player.sheet.inventory;
    std::swap(inventory.At(a), inventory.At(b));
    for (const Place& place : {b, a})
        if (inventory.At(place)) TellPlace(player, place);
}

bool ItemsPutAway(Player& player, u32 slot) {
    Inventory& inventory = player.sheet.inventory;
    if (!inventory.GetWorn(slot)) return true;
    const std::optional<Place> free = inventory.FindFree(inventory.GetWorn(slot)->kind);
    if (free)
        ItemsSwap(player, {BAG_WORN, slot}, *free);
    else
        Refuse(player, TEXT_BAGS_FULL);
    return free.has_value();
}

// A two-handed thing clashes with whatever is in the secondary hand, and a secondary thing with a
// two-handed weapon. A shield put on beside a two-handed bow sends the bow to the bags; if they
// are full, he is refused and this is false.
bool ItemsFreeHand(Player& player, const ItemKind& equipped) {
    const Item* const weapon = player.sheet.inventory.GetWorn(ITEM_EQUIP_PRIMARY_HAND);
    if (equipped.flags & ITEM_FLAG_TWO_HANDED) return ItemsPutAway(player, ITEM_EQUIP_SECONDARY_HAND);
    if (equipped.slot != ITEM_EQUIP_SECONDARY_HAND || !weapon || !(weapon->kind.flags & ITEM_FLAG_TWO_HANDED))
        return true;
    return ItemsPutAway(player, ITEM_EQUIP_PRIMARY_HAND);
}

// A subtraction, because gold + more could overflow; it needs gold to be no more than the maximum.
// Were that 100, a purse with 90 would take 10 but not 11.
bool ItemsCanHoldGold(const Player& player, u32 more) {
    return more <= ITEM_GOLD_MAX - player.sheet.inventory.gold;
}

void ItemsAddGold(Player& player, i32 amount) {
    player.sheet.inventory.AddGold(amount);
    ItemsTellInventory(player);
}

ItemPtr ItemsArmHero(Player& player, const Agent& hero, u32 hand, ItemPtr item) {
    const u32 itemId = item ? item->id : 0, otherHand = 1 - hand;
    if (item) ItemDescribe(*player.session, *item);
    player.session->Say(ItemMsgEquipped{
        .inventoryId = ItemGetHeroInventory(*hero.person), .equipSlot = hand, .itemId = itemId, .isActive = 1});
    // If either thing is two-handed, the other hand is emptied by a call without an item. That
    // call can't recurse again, as this condition needs an item.
    const Item* const beside = ItemGetWorn(hero, otherHand);
    if (item && beside && (item->kind.flags | beside->kind.flags) & ITEM_FLAG_TWO_HANDED)
        ItemsGive(player, ItemsArmHero(player, hero, otherHand, {}));
    // The hand must change before it is shown, as ItemsShowHands reads it from the sheet. The
    // former item now belongs to the caller.
    ItemPtr former = std::exchange(player.sheet.heroHands.at(hero.person->hero)[hand], std::move(item));
    ItemsShowHands(hero);
    return former;
}

ItemPtr ItemsTakeFromHero(Player& player, u32 itemId) {
    for (const Companion& companion : player.companions) {
        const Agent& hero = *player.zone->Find(companion.agentId);
        // For a companion without a master ItemGetWorn would answer with a weapon that isn't in
        // the player's sheet, so it is passed over.
        for (const u32 hand : {ITEM_EQUIP_PRIMARY_HAND, ITEM_EQUIP_SECONDARY_HAND})
            if (const Item* const held = hero.GetMaster() ? ItemGetWorn(hero, hand) : nullptr;
                held && held->id == itemId)
                return ItemsArmHero(player, hero, hand, {});
    }
    return {};
}

void ItemsShowHands(const Agent& agent) {
    for (const u32 hand : {ITEM_EQUIP_PRIMARY_HAND, ITEM_EQUIP_SECONDARY_HAND}) {
        const Item* const held = ItemGetShown(agent, hand);
        for (const Player* const other : agent.zone->GetAudience()) {
            if (held) ItemDescribe(*other->session, *held);
            other->session->Say(CharMsgEquip{.agentId = agent.id, .slot = hand, .itemId = held ? held->id : 0});
        }
    }
}

void ItemsRenew(Player& player, const Item& item) {
    const std::optional<Place> place = player.sheet.inventory.Find(item.id);  // none: a hero holds it
    // The owner hears of it in any case, the others if it is worn or in a hero's hand.
    for (const Player* const other : player.zone->GetAudience())
        if (other == &player || !place || place->IsWorn()) ItemDescribe(*other->session, item);
}

void ItemsSettle(Player& player) {
    Inventory& inventory = player.sheet.inventory;
    for (u32 set = 0; set < ITEM_PLAYER_EQUIP_SETS; ++set) {
        bool isChanged = false;
        for (u32 hand = 0; hand < 2; ++hand) {
            u32& itemId = inventory.sets[set][hand];
            const Item* const held = inventory.GetWorn(hand);
            const std::optional<Place> place = inventory.Find(itemId);
            // The active set copies what is in the hands. Another set keeps an item while it is
            // worn or in the carried bags, and falls back to 0 once it is stored or gone.
            const u32 settled = set == inventory.activeSet    ? (held ? held->id : 0)
                                : place && !place->IsStored() ? itemId
                                                              : 0;
            if (itemId == settled) continue;
            // std::exchange writes the new id before TellUse searches the sets, so the old item is
            // told as free unless a set still has it. Told before the change, it would count as in
            // use.
            TellUse(player, std::exchange(itemId, settled));
            TellUse(player, settled);
            isChanged = true;
        }
        if (isChanged) TellSet(player, set);
    }
    for (u32 slot = 0; slot < ITEM_EQUIP_SLOTS; ++slot) {
        const Item* const item = ItemGetShown(*player.agent, slot);
        const u32 itemId = item ? item->id : 0;
        // player.shown keeps the ids told last. The new one is stored and compared in one step, so
        // a second call without changes sends nothing.
        if (std::exchange(player.shown[slot], itemId) == itemId) continue;
        for (const Player* const other : player.zone->GetAudience()) {
            if (item && other != &player) ItemDescribe(*other->session, *item);
            other->session->Say(CharMsgEquip{.agentId = player.agent->id, .slot = slot, .itemId = itemId});
        }
    }
}

void ItemsTellInventory(Player& player) {
    const Inventory& inventory = player.sheet.inventory;
    player.session->Say(ItemMsgInventory{.inventoryId = INVENTORY_OWN,
                                         .isPlayer = 1,
                                         .gold = inventory.gold,
                                         .storageGold = inventory.storageGold,
                                         .activeSet = inventory.activeSet});
}

// The bag's own item must have been described, as its id is in the message. This has to be sent
// again when the number of cells changes.
void ItemsTellBag(Player& player, u32 slot) {
    const Bag& bag = player.sheet.inventory.bags[slot];
    player.session->Say(ItemMsgBag{.inventoryId = INVENTORY_OWN,
                                   .bagSlot = slot,
                                   .bagId = bag.id,
                                   .bagItemId = bag.item ? bag.item->id : 0,
                                   .cellCount = static_cast<u32>(bag.cells.size())});
}
