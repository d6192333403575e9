/*
 * Turns what the player wants done with items into commands to the game server. The functions
 * check their arguments against the known items and bags, fill in a command and send it; the items
 * themselves are not changed here. A wrong item id is an assertion, while a bag slot without a bag
 * makes some calls do nothing. Callers speak of bag slots, but many commands need the id of the
 * bag, which GetBagId looks up in the player's inventory.
 */
#include "Game/Item/ItemCommand.h"

#include <algorithm>

#include "Game/Item/ItemInternal.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/NetGame.h"

namespace {

// The bag in a slot of the player's; 0, and then there is nothing to do, when it has none.
u32 GetBagId(u32 bagSlot) {
    // The slot is tested before it is used as an index, and the inventory may be missing
    // altogether.
    const ItemInventory* const inventory = ItemFindPlayerInventory();
    return inventory && bagSlot < ITEM_BAG_SLOTS ? inventory->bags[bagSlot].id : 0;
}
// The inventory is compared too, as an item of somebody else can have the same slot and cell.
// Moving and splitting use this to save a command that would change nothing.
bool LiesThere(const Item& item, u32 bagSlot, u32 cell) {
    return item.inventoryId == ItemCliGetPlayerInventoryId() && item.bagSlot == bagSlot && item.cell == cell;
}

// Lists the commands that the functions below send, and a new one has to be entered here as well.
// The empty list at the end is that of the messages to receive.
const CMsgModule s_messages(
    MSG_CHANNEL_GAME,
    {MsgSend<ItemCmdBook>(),          MsgSend<ItemCmdBookAddPage>(),   MsgSend<ItemCmdBookRemovePage>(),
     MsgSend<ItemCmdDestroy>(),       MsgSend<ItemCmdDye>(),           MsgSend<ItemCmdEquipBag>(),
     MsgSend<ItemCmdUseOn>(),         MsgSend<ItemCmdUseTome>(),       MsgSend<ItemCmdRemoveListing>(),
     MsgSend<ItemCmdMove>(),          MsgSend<ItemCmdTakeAll>(),       MsgSend<ItemCmdExchangeBags>(),
     MsgSend<ItemCmdSplit>(),         MsgSend<ItemCmdUseTool>(),       MsgSend<ItemCmdToolCancel>(),
     MsgSend<ItemCmdToolAccept>(),    MsgSend<ItemCmdToolConfirm>(),   MsgSend<ItemCmdSalvage>(),
     MsgSend<ItemCmdSetGold>(),       MsgSend<ItemCmdMoveBag>(),       MsgSend<ItemCmdUse>(),
     MsgSend<ItemCmdUpgradeStep>(),   MsgSend<ItemCmdUpgradeStart>(),  MsgSend<ItemCmdUpgradeDecline>(),
     MsgSend<ItemCmdUpgradeAccept>(), MsgSend<ItemCmdSetEquipColor>(), MsgSend<ItemCmdPvpInfo>(),
     MsgSend<ItemCmdCreatePvp>()},
    {});

}  // namespace

void ItemCliMoveItem(u32 itemId, u32 bagSlot, u32 cell) {
    const Item& item = ItemGet(itemId);
    // An unknown item is an assertion, but a slot without a bag just means that nothing is sent.
    // The cell goes out without a test.
    const u32 bagId = GetBagId(bagSlot);
    if (bagId && !LiesThere(item, bagSlot, cell))
        GcSendMessage(ItemCmdMove{.itemId = itemId, .bagId = bagId, .cell = cell});
}
void ItemCliSplitStack(u32 itemId, u32 quantity, u32 bagSlot, u32 cell) {
    const Item& item = ItemGet(itemId);
    const u32 bagId = GetBagId(bagSlot);
    // From a stack of 5 one can take 1 to 5; for 0 or 6 nothing is sent.
    if (bagId && quantity && quantity <= item.quantity && !LiesThere(item, bagSlot, cell))
        GcSendMessage(ItemCmdSplit{.itemId = itemId, .quantity = quantity, .bagId = bagId, .cell = cell});
}
void ItemCliDestroyItem(u32 itemId) {
    // Called for its assertion only, here and in many functions below: the id must be that of a
    // known item.
    ItemGet(itemId);
    GcSendMessage(ItemCmdDestroy{.itemId = itemId});
}
void ItemCliTakeAll(u32 bagSlot) {
    // Sends nothing for a slot without a bag, since 0 is not the id of one.
    if (const u32 bagId = GetBagId(bagSlot)) GcSendMessage(ItemCmdTakeAll{.bagId = bagId});
}
void ItemCliSetGold(u32 carried, u32 stored) {
    // Both sums go out as given; nothing is compared with what the player has.
    GcSendMessage(ItemCmdSetGold{.carried = carried, .stored = stored});
}

void ItemCliEquipBag(u32 bagItemId, i32 bagSlot) {
    ItemGet(bagItemId);
    // The slot is sent plus 1, so that -1 becomes 0 and fits an unsigned field; slot 0 goes as 1.
    GcSendMessage(ItemCmdEquipBag{.bagItemId = bagItemId, .bagSlotPlus1 = static_cast<u32>(bagSlot + 1)});
}
void ItemCliMoveBag(u32 bagItemId, u32 bagSlot, u32 cell) {
    // These assertions are stricter than those for a usual item: it must be a bag, and one in use
    // as such.
    ASSERT(ItemGet(bagItemId).GetType() == ITEM_TYPE_BAG);
    ASSERT(ItemCliIsOpenBag(bagItemId));
    if (const u32 bagId = GetBagId(bagSlot))
        GcSendMessage(ItemCmdMoveBag{.bagItemId = bagItemId, .bagId = bagId, .cellPlus1 = cell + 1});
}
void ItemCliExchangeBags(u32 fromBagSlot, u32 toBagSlot) {
    // Sends the slots themselves and doesn't look up any bag, so an empty slot is no obstacle
    // here.
    GcSendMessage(ItemCmdExchangeBags{.fromBagSlot = fromBagSlot, .toBagSlot = toBagSlot});
}

void ItemCliUseItem(u32 itemId) {
    ItemGet(itemId);
    GcSendMessage(ItemCmdUse{.itemId = itemId});
}
void ItemCliUseOnItem(u32 sourceItemId, u32 targetItemId) {
    // Both items have to be known before anything is sent.
    ItemGet(sourceItemId);
    ItemGet(targetItemId);
    GcSendMessage(ItemCmdUseOn{.sourceItemId = sourceItemId, .targetItemId = targetItemId});
}
void ItemCliUseTome(u32 itemId, u32 skillId) {
    ItemGet(itemId);
    GcSendMessage(ItemCmdUseTome{.itemId = itemId, .skillId = skillId});
}
void ItemCliRemoveListing(u32 itemId) {
    ItemGet(itemId);
    GcSendMessage(ItemCmdRemoveListing{.itemId = itemId});
}

void ItemCliDyeItem(u32 itemId, std::span<const u32> dyeItemIds) {
    ItemGet(itemId);
    // Must come before the copy, which doesn't know where the array of the command ends.
    ASSERT(dyeItemIds.size() <= ITEM_DYES);
    // The array starts as zeros, so places beyond `dyeCount` have a defined value. With two dyes
    // the count is 2 and the rest stays 0.
    ItemCmdDye command = {.itemId = itemId, .dyeCount = static_cast<u32>(dyeItemIds.size()), .dyeItemIds = {}};
    std::ranges::copy(dyeItemIds, command.dyeItemIds);
    GcSendMessage(command);
}
void ItemCliSetEquipColor(u32 equipSlot, u32 color) {
    // Equipment is named by its slot here, not by an item id, so the ranges are all there is to
    // check.
    ASSERT(equipSlot < ITEM_EQUIP_SLOTS);
    ASSERT(color < ITEM_COLORS);
    GcSendMessage(ItemCmdSetEquipColor{.equipSlot = equipSlot, .color = color});
}

// ---- Tools and salvage ----

void ItemCliUseTool(u32 inventoryId, u32 toolItemId, u32 targetItemId) {
    // Tool and target must be known; the inventory id is passed on untested.
    ItemGet(toolItemId);
    ItemGet(targetItemId);
    GcSendMessage(ItemCmdUseTool{.inventoryId = inventoryId, .toolItemId = toolItemId, .targetItemId = targetItemId});
}
void ItemCliToolCancel() {
    // This command and the next two carry no item, so the caller must see to it that they are sent
    // at the right moment.
    GcSendMessage(ItemCmdToolCancel{});
}
void ItemCliToolAccept() {
    GcSendMessage(ItemCmdToolAccept{});
}
void ItemCliToolConfirm() {
    GcSendMessage(ItemCmdToolConfirm{});
}
void ItemCliSalvageComponent(u32 choice) {
    // The choice is passed on without a test of its range.
    GcSendMessage(ItemCmdSalvage{.choice = choice});
}

// ---- Upgrades ----

bool ItemCliCanUpgrade(u32 targetItemId, u32 componentItemId) {  // the server decides the rest
    // The type has to be tested first, because the kind of modifier means something only for an
    // upgrade. The target must be something that can be equipped.
    if (ItemGet(componentItemId).GetType() != ITEM_TYPE_UPGRADE || !ItemCliIsEquippable(targetItemId)) return false;
    const u32 type = ItemGet(targetItemId).GetType();
    // An upgrade without the kind modifier yields ITEM_TYPES here, and the rule gets both the type
    // of the target and its equipment slot to decide by.
    return ItemUpgradeFits(ItemCliGetModifierKind(componentItemId), type, ItemCliGetTypeEquipSlot(type));
}
void ItemCliUpgradeStart(u32 inventoryId, u32 targetItemId) {
    // Starting names the target, while each step below names one component, so the two ids must
    // not be confused.
    ItemGet(targetItemId);
    GcSendMessage(ItemCmdUpgradeStart{.inventoryId = inventoryId, .targetItemId = targetItemId});
}
void ItemCliUpgradeStep(u32 inventoryId, u32 componentItemId) {
    ItemGet(componentItemId);
    GcSendMessage(ItemCmdUpgradeStep{.inventoryId = inventoryId, .componentItemId = componentItemId});
}
void ItemCliUpgradeAccept() {
    GcSendMessage(ItemCmdUpgradeAccept{});
}
void ItemCliUpgradeDecline() {
    GcSendMessage(ItemCmdUpgradeDecline{});
}

// ---- Books ----

void ItemCliBookAction(u32 bookItemId) {
    ItemGet(bookItemId);
    GcSendMessage(ItemCmdBook{.bookItemId = bookItemId});
}
void ItemCliBookAddPage(u32 bookItemId, u32 pageItemId, u32 page) {
    ItemGet(bookItemId);
    ItemGet(pageItemId);
    GcSendMessage(ItemCmdBookAddPage{.bookItemId = bookItemId, .pageItemId = pageItemId, .page = page});
}
// Asks for a page to be taken out of a book, either into a certain cell or wherever there is room.
void ItemCliBookRemovePage(u32 bookItemId, u32 page, i32 bagSlot, u32 cell) {
    ItemGet(bookItemId);
    ASSERT(page < ITEM_BOOK_PAGES);
    const ItemInventory* const inventory = ItemFindPlayerInventory();
    ASSERT(inventory);
    // A negative slot and BAG_SLOT_NONE both mean that the place doesn't matter. Negative values
    // are sorted out here, so the cast below gets none of them.
    const bool isAnywhere = bagSlot < 0 || bagSlot == BAG_SLOT_NONE;
    const u32 bagId = isAnywhere ? 0 : GetBagId(static_cast<u32>(bagSlot));
    // Bag id 0 is sent only for "anywhere". If the caller named a slot that has no bag, sending
    // its 0 would turn the wish for a certain place into that for any, so nothing is sent.
    if (isAnywhere || bagId)
        GcSendMessage(ItemCmdBookRemovePage{.bookItemId = bookItemId, .page = page, .bagId = bagId, .cell = cell});
}

// ---- PvP items ----

void ItemCliRequestPvpInfo(u32 inventoryId) {
    // The mark is taken away before the request goes out, so that information from earlier doesn't
    // pass for the answer. An unknown inventory is no obstacle to the request.
    if (ItemInventory* const inventory = ItemFindInventory(inventoryId)) inventory->hasPvpInfo = false;
    GcSendMessage(ItemCmdPvpInfo{.inventoryId = inventoryId});
}
void ItemCliCreatePvpItem(u32 inventoryId, u32 pvpItemIndex, std::span<const u32> unlockIds, u32 dye, u32 equipSlot,
                          u32 mode) {
    ASSERT(pvpItemIndex < ITEM_PVP_ITEM_COUNT);
    // ITEM_EQUIP_SLOTS itself is allowed, one more than the real slots, unlike in
    // ItemCliSetEquipColor.
    ASSERT(equipSlot <= ITEM_EQUIP_SLOTS);
    ItemCmdCreatePvp command = {.inventoryId = inventoryId,
                                .pvpItemIndex = pvpItemIndex,
                                .unlockCount = static_cast<u32>(unlockIds.size()),
                                .unlockIds = {},
                                .dye = dye,
                                .equipSlot = equipSlot,
                                .mode = mode};
    // The limit is read from the array of the command, so it follows any change of its size. It
    // has to be tested before the copy, which would write past the end.
    ASSERT(unlockIds.size() <= arrsize(command.unlockIds));
    std::ranges::copy(unlockIds, command.unlockIds);
    GcSendMessage(command);
}
