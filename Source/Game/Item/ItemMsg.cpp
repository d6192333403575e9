/*
 * Applies the game server's item messages to g_item and then tells the windows by broadcast; the
 * items that lie in the world go through g_itemHooks instead. s_messages ties the handlers to the
 * game channel, s_owner the callbacks for item agents. A message about something unknown is mostly
 * dropped, so an item's record must come before its detail and place, an inventory before its
 * bags, and a bag before its contents. TakeOut and Remove clear the item's side and the
 * inventory's side of a place together, and handlers that put an item somewhere must write both.
 */
#include <algorithm>
#include <cstring>
#include <utility>

#include "Base/Log.h"
#include "Base/Str.h"
#include "Frame/FrApi.h"
#include "Game/Agent/AgApi.h"
#include "Game/Item/ItemInternal.h"
#include "Game/UiMsg.h"
#include "Net/Msg/MsgChannel.h"

// What the game server says about items and where they lie.

namespace {

// Item ids stand in messages of windows, so an unknown one would do harm there.
Item* FindNamed(u32 itemId) {
    Item* const item = ItemFind(itemId);
    // No exception is made for 0, so handlers to which 0 means none, such as OnEquipped and
    // OnBookOpen, test for it before they call.
    if (!item) LogMsg(LOG_ERROR, "The game server speaks of the unknown item %u", itemId);
    return item;
}
// Searches the bags of all inventories, as messages name a bag by its id alone. Id 0 has to be
// turned away first, because empty slots carry it and the search would find one of them. The
// outputs are written only when a bag is found.
ItemBag* FindBag(u32 bagId, ItemInventory** inventory, u32* bagSlot) {
    if (!bagId) return nullptr;
    for (auto& [inventoryId, candidate] : g_item->inventories) {
        const auto bag = std::ranges::find(candidate.bags, bagId, &ItemBag::id);
        if (bag == std::end(candidate.bags)) continue;
        *inventory = &candidate;
        *bagSlot = static_cast<u32>(bag - candidate.bags);
        return bag;
    }
    LogMsg(LOG_ERROR, "The game server speaks of the unknown bag %u", bagId);
    return nullptr;
}

void Tell(TUiMsg<const u32&> msgId, u32 itemId) {
    FrameBroadcastMsg(msgId, &itemId);
}
void TellChanged(const Item& item) {
    const u32 itemId = item.id;
    // The test for 0 matters: an item that lies nowhere has inventoryId 0, which would equal
    // playerInventoryId while the player has no inventory.
    if (item.inventoryId && item.inventoryId == g_item->playerInventoryId) Tell(UI_MSG_ITEM_RECORD_CHANGED, itemId);
    Tell(UI_MSG_ITEM_CHANGED, itemId);
}

// ---- Places ----

// Takes the item out of its cell or slot and tells of it. Its record stays.
void TakeOut(Item* item) {
    // The item's own fields are reset before anything is broadcast, so listeners find it in no
    // place. The cell number is left alone, as it is still needed below. An item that is already
    // nowhere has inventoryId 0 and ends at the null test without a message.
    ItemInventory* const inventory = ItemFindInventory(std::exchange(item->inventoryId, 0));
    const u32 bagSlot = std::exchange(item->bagSlot, BAG_SLOT_NONE);
    const u32 equipSlot = std::exchange(item->equipSlot, ITEM_EQUIP_SLOTS);
    if (!inventory) return;
    const u32 inventoryId = inventory->id, itemId = item->id;
    if (bagSlot != BAG_SLOT_NONE) {
        inventory->bags[bagSlot].cells[item->cell] = 0;
        const UiMsgItemPlace msg{inventoryId, itemId, bagSlot, item->cell};
        FrameBroadcastMsg(UI_MSG_ITEM_REMOVED, &msg);
    } else {
        // An item with an inventory but no bag slot must be equipped; whoever sets inventoryId has
        // to set one of the two, or this index runs past the array.
        inventory->equipped[equipSlot] = 0;
        const UiMsgItemEquip msg{inventoryId, itemId, equipSlot, 0};
        FrameBroadcastMsg(UI_MSG_ITEM_UNEQUIPPED, &msg);
    }
}
// Tells when an item enters or leaves what the player has, once it is in its new place.
class CRecordNews {
public:
    // Notes on entry whether the item is the player's, for the destructor to compare. Create it
    // before TakeOut, which clears the inventoryId that it reads.
    explicit CRecordNews(const Item* item) : m_itemId(item->id), m_wasOwn(IsOwn(item)) {}
    // Runs on each way out of the handler, early returns included. A move from one of the player's
    // bags to another leaves ownership as it was and tells nothing. The item is looked up again by
    // id, so a record erased meanwhile is passed over.
    ~CRecordNews() {
        const Item* const item = ItemFind(m_itemId);
        if (!item || IsOwn(item) == m_wasOwn) return;
        Tell(m_wasOwn ? UI_MSG_ITEM_RECORD_REMOVED : UI_MSG_ITEM_RECORD_ADDED, m_itemId);
    }
    // A copy would tell the same news twice.
    CRecordNews(const CRecordNews&) = delete;
    CRecordNews& operator=(const CRecordNews&) = delete;

private:
    static bool IsOwn(const Item* item) { return item->inventoryId && item->inventoryId == g_item->playerInventoryId; }
    u32 m_itemId;
    bool m_wasOwn;
};

// Unknown ids, and the 0 of an empty cell, are passed over without a log entry, so callers can
// hand in whatever a cell or slot holds.
void Remove(u32 itemId) {  // from its place, when it has one
    Item* const item = ItemFind(itemId);
    if (!item) return;
    const CRecordNews news(item);
    TakeOut(item);
}

// Moves an item into a cell. It leaves its old place before the target is checked, so with an
// unknown bag or cell it ends up nowhere, and the news object still reports that the player has
// lost it.
void OnPlaced(const ItemMsgPlaced& message) {
    Item* const item = FindNamed(message.itemId);
    if (!item) return;
    const CRecordNews news(item);
    TakeOut(item);
    ItemInventory* inventory;
    u32 bagSlot;
    const ItemBag* const bag = FindBag(message.bagId, &inventory, &bagSlot);
    if (!bag) return;
    if (message.cell >= bag->cells.size()) {
        LogMsg(LOG_ERROR, "Bag %u has no cell %u for item %u", message.bagId, message.cell, message.itemId);
        return;
    }
    // Whatever lies in the target cell is put out and stays nowhere until the server places it. If
    // the item was already in this cell, TakeOut has emptied it and nothing happens here. Moving 7
    // onto 9 tells of 7 removed, 9 removed, 7 added.
    Remove(bag->cells[message.cell]);
    item->inventoryId = inventory->id;
    item->bagSlot = bagSlot;
    item->cell = message.cell;
    inventory->bags[bagSlot].cells[message.cell] = item->id;
    const UiMsgItemPlace msg{inventory->id, message.itemId, bagSlot, message.cell};
    FrameBroadcastMsg(UI_MSG_ITEM_ADDED, &msg);
}

// An itemId of 0 just empties the slot. When the slot already holds the item, it isn't taken out,
// so no UI_MSG_ITEM_UNEQUIPPED goes before the message that brings the new isActive.
void OnEquipped(const ItemMsgEquipped& message) {
    ItemInventory* const inventory = ItemFindInventory(message.inventoryId);
    if (!inventory) return;
    const u32 formerId = inventory->equipped[message.equipSlot];
    if (formerId != message.itemId) Remove(formerId);
    Item* const item = message.itemId ? FindNamed(message.itemId) : nullptr;
    if (!item) return;
    const CRecordNews news(item);
    // Also clears the bag slot of an item that comes from a bag; with one left over, the next
    // TakeOut would empty a cell instead of the equipment slot.
    if (formerId != message.itemId) TakeOut(item);
    item->inventoryId = inventory->id;
    item->equipSlot = message.equipSlot;
    inventory->equipped[message.equipSlot] = item->id;
    inventory->isActive[message.equipSlot] = message.isActive;
    const UiMsgItemEquip msg{message.inventoryId, message.itemId, message.equipSlot, message.isActive};
    FrameBroadcastMsg(UI_MSG_ITEM_EQUIPPED, &msg);
}

// ---- Items ----

void OnRecord(const ItemMsgRecord& message) {
    const ItemData data = {message.fileId,
                           static_cast<u8>(message.type),
                           static_cast<u8>(message.dye),
                           static_cast<u16>(message.color),
                           message.value,
                           message.flags,
                           message.definition};
    // A known item keeps its place, detail and isInUse; only the quantity and the data are
    // replaced.
    const auto [place, isNew] = g_item->items.try_emplace(message.itemId);
    Item& item = place->second;
    item.id = message.itemId;
    item.quantity = message.quantity;
    const bool isOtherData = std::memcmp(&item.data, &data, sizeof data);
    item.data = data;
    // A new record is stored without a message; the item is announced when it gets a place.
    if (isNew) return;
    // A change of quantity alone doesn't rebuild anything in the world. The hook must not add or
    // remove entries of agentItems, as the loop is walking them.
    if (isOtherData) {
        g_itemHooks.onItemChanged(message.itemId);
        for (const auto& [agentId, itemId] : g_item->agentItems) {
            if (itemId == message.itemId) g_itemHooks.rebuildItem(agentId);
        }
    }
    TellChanged(item);
}

// Needs the record of OnRecord and replaces any earlier detail as a whole. hasDetail stays set
// from here on; OnBookOpen depends on it.
void OnDetail(const ItemMsgDetail& message) {
    Item* const item = FindNamed(message.itemId);
    if (!item) return;
    item->hasDetail = true;
    item->profession = message.profession;
    item->pvpItemIndex = message.pvpItemIndex;
    item->modifiers.assign(message.modifiers, message.modifiers + message.modifierCount);
    item->name = message.name;
    item->description = message.description;
    StrCopy(item->customizedFor, message.customizedFor, arrsize(item->customizedFor));
    TellChanged(*item);
}

void OnGone(const ItemMsgGone& message) {
    if (!FindNamed(message.itemId)) return;
    Remove(message.itemId);  // listeners still read the record
    // Weapon sets name items without being their place, so Remove doesn't touch them. Ids left
    // here would outlive the record, and ItemGet requires one that exists. The erase comes last
    // because the broadcasts of Remove need the record.
    for (auto& [inventoryId, inventory] : g_item->inventories) {
        for (ItemWeaponSet& set : inventory.sets) {
            if (set.mainItem == message.itemId) set.mainItem = 0;
            if (set.offItem == message.itemId) set.offItem = 0;
        }
    }
    g_item->items.erase(message.itemId);
}

void OnInUse(const ItemMsgInUse& message) {
    Item* const item = FindNamed(message.itemId);
    if (!item) return;
    item->isInUse = message.isInUse;
    TellChanged(*item);
}

// ---- Inventories and bags ----

void OnInventory(const ItemMsgInventory& message) {
    const auto [place, isNew] = g_item->inventories.try_emplace(message.inventoryId);
    ItemInventory& inventory = place->second;
    inventory.id = message.inventoryId;
    if (message.isPlayer) g_item->playerInventoryId = message.inventoryId;
    // The old values are kept for comparison, so that only what differs is told: gold going from
    // 100 to 150 with the rest unchanged sends one message. For a new inventory there is nothing
    // to compare, and it returns before any.
    const u32 gold = std::exchange(inventory.gold, message.gold);
    const u32 storageGold = std::exchange(inventory.storageGold, message.storageGold);
    const u32 activeSet = std::exchange(inventory.activeSet, message.activeSet);
    if (isNew) return;
    const UiMsgInventoryGold carried{message.inventoryId, message.gold};
    const UiMsgInventoryGold stored{message.inventoryId, message.storageGold};
    // The field `word` carries the inventory id, here and in OnWeaponSet.
    const UiMsgWeaponSet set{message.inventoryId, message.activeSet};
    if (gold != message.gold) FrameBroadcastMsg(UI_MSG_ITEM_GOLD_CHANGED, &carried);
    if (storageGold != message.storageGold) FrameBroadcastMsg(UI_MSG_STORAGE_GOLD_CHANGED, &stored);
    if (activeSet != message.activeSet) FrameBroadcastMsg(UI_MSG_WEAPON_SET_CHANGED, &set);
}

void RemoveBag(ItemInventory* inventory, u32 bagSlot) {
    if (!inventory->bags[bagSlot].id) return;
    // Walks a copy, since Remove writes zeros into the cells meanwhile. The items have to go
    // before the bag is reset: TakeOut writes to their cells, which would no longer exist.
    for (const u32 itemId : std::vector(inventory->bags[bagSlot].cells))
        Remove(itemId);
    inventory->bags[bagSlot] = {};
    const UiMsgBag msg{inventory->id, bagSlot, 0};
    FrameBroadcastMsg(UI_MSG_BAG_REMOVED, &msg);
}

// The same bag id in the slot means a new size, another id a new bag, which first drives out the
// old one with its items.
void OnBag(const ItemMsgBag& message) {
    ItemInventory* const inventory = ItemFindInventory(message.inventoryId);
    if (!inventory) return;
    ItemBag& bag = inventory->bags[message.bagSlot];
    const bool isNew = bag.id != message.bagId;
    if (isNew) RemoveBag(inventory, message.bagSlot);
    // Items in cells that are about to vanish are removed while the cells still exist: from 10
    // cells to 8, those in cells 8 and 9 go. After RemoveBag there are no cells and the loop does
    // nothing. Cells that are added start as 0.
    for (u32 cell = message.cellCount; cell < bag.cells.size(); ++cell)
        Remove(bag.cells[cell]);
    bag.id = message.bagId;
    bag.itemId = message.bagItemId;
    bag.cells.resize(message.cellCount);
    const UiMsgBag msg{message.inventoryId, message.bagSlot, isNew ? message.bagItemId : message.cellCount};
    FrameBroadcastMsg(isNew ? UI_MSG_BAG_ADDED : UI_MSG_BAG_RESIZED, &msg);
}
void OnBagGone(const ItemMsgBagGone& message) {
    ItemInventory* inventory;
    u32 bagSlot;
    if (FindBag(message.bagId, &inventory, &bagSlot)) RemoveBag(inventory, bagSlot);
}

void OnBagsExchanged(const ItemMsgBagsExchanged& message) {
    ItemInventory* const inventory = ItemFindInventory(message.inventoryId);
    if (!inventory) return;
    // The bags move whole, so items keep their cells and only the bagSlot in their records has to
    // follow. One of the slots may be empty. Windows get a single message for both slots and none
    // for the items.
    std::swap(inventory->bags[message.bagSlotA], inventory->bags[message.bagSlotB]);
    for (const u32 bagSlot : {message.bagSlotA, message.bagSlotB}) {
        for (const u32 itemId : inventory->bags[bagSlot].cells) {
            if (Item* const item = ItemFind(itemId)) item->bagSlot = bagSlot;
        }
    }
    const UiMsgBag msg{message.inventoryId, message.bagSlotA, message.bagSlotB};
    FrameBroadcastMsg(UI_MSG_BAGS_EXCHANGED, &msg);
}

void OnBagContents(const ItemMsgBagContents& message) {
    ItemInventory* inventory;
    u32 bagSlot;
    ItemBag* const bag = FindBag(message.bagId, &inventory, &bagSlot);
    if (!bag) return;
    const auto setPlace = [&](u32 itemId, u32 inventoryId, u32 slot, u32 cell) {
        Item* const item = ItemFind(itemId);
        if (!item) return;
        item->inventoryId = inventoryId;
        item->bagSlot = slot;
        item->cell = cell;
    };
    // First all items of the bag lose their place, without messages. Otherwise a mere reordering
    // would look like arrivals from elsewhere: from 5, 6 to 6, 5, cell 0 would get 6, and then
    // taking 5 out of its old cell 0 would wipe the 6 again.
    for (const u32 itemId : bag->cells)
        setPlace(itemId, 0, BAG_SLOT_NONE, 0);
    for (u32 cell = 0; cell < bag->cells.size(); ++cell) {
        // Cells beyond the message's count are emptied. An id listed twice ends in the later cell,
        // as TakeOut clears the earlier one.
        const u32 itemId = cell < message.cellCount ? message.itemIds[cell] : 0;
        // Whatever comes from elsewhere leaves its old place first.
        if (Item* const item = ItemFind(itemId); item && item->inventoryId) TakeOut(item);
        bag->cells[cell] = ItemFind(itemId) ? itemId : 0;
        setPlace(itemId, inventory->id, bagSlot, cell);
    }
    const UiMsgBag msg{inventory->id, bagSlot, 0};
    FrameBroadcastMsg(UI_MSG_BAG_CONTENTS_CHANGED, &msg);
}

// The order matters. Items leave while playerInventoryId still names this inventory, or
// CRecordNews wouldn't see them as the player's and UI_MSG_ITEM_RECORD_REMOVED would not be sent.
// The inventory is erased last because TakeOut looks it up.
void OnInventoryGone(const ItemMsgInventoryGone& message) {
    ItemInventory* const inventory = ItemFindInventory(message.inventoryId);
    if (!inventory) return;
    for (u32 bagSlot = 0; bagSlot < ITEM_BAG_SLOTS; ++bagSlot)
        RemoveBag(inventory, bagSlot);
    for (const u32 itemId : std::to_array(inventory->equipped))
        Remove(itemId);
    if (g_item->playerInventoryId == message.inventoryId) g_item->playerInventoryId = 0;
    g_item->inventories.erase(message.inventoryId);
}

void OnWeaponSet(const ItemMsgWeaponSet& message) {
    ItemInventory* const inventory = ItemFindInventory(message.inventoryId);
    if (!inventory) return;
    // 0 stays 0 without a log entry; an unknown id is logged and becomes 0, so that windows don't
    // get it from ItemCliGetSetItems.
    const auto known = [](u32 itemId) { return itemId && FindNamed(itemId) ? itemId : 0; };
    inventory->sets[message.set] = {known(message.mainItemId), known(message.offItemId)};
    const UiMsgWeaponSet msg{message.inventoryId, message.set};
    FrameBroadcastMsg(UI_MSG_WEAPON_SET_ITEMS_CHANGED, &msg);
}
void OnWeaponSetRefused(const ItemMsgWeaponSetRefused&) {
    FrameBroadcastMsg(UI_MSG_WEAPON_SET_REFUSED);
}

void OnPvpInfo(const ItemMsgPvpInfo& message) {
    // An entry is 7 words, so 14 words make 2 entries; words that don't fill an entry are dropped.
    constexpr u32 WORDS = sizeof(ItemPvpInfo::Entry) / sizeof(u32);
    ItemInventory* const inventory = ItemFindInventory(message.inventoryId);
    if (!inventory) return;
    ItemPvpInfo info;
    info.count = message.wordCount / WORDS;
    std::memcpy(info.entries, message.words, info.count * sizeof info.entries[0]);
    // Checked in a local copy, so a refused message leaves the earlier info in force. All three
    // unlock ids must be in range, even those beyond unlockCount. No entries at all is valid and
    // still sets hasPvpInfo.
    const bool isValid = std::ranges::all_of(std::span(info.entries, info.count), [](const auto& entry) {
        return entry.equipSlot < ITEM_EQUIP_SLOTS && entry.pvpItemIndex < ITEM_PVP_ITEM_COUNT &&
               entry.unlockCount <= arrsize(entry.unlockIds) &&
               std::ranges::all_of(entry.unlockIds, [](u32 unlock) { return unlock < ITEM_PVP_UNLOCK_COUNT; });
    });
    if (!isValid) return;
    inventory->pvpInfo = info;
    inventory->hasPvpInfo = true;
    const u32 inventoryId = message.inventoryId;
    FrameBroadcastMsg(UI_MSG_ITEM_PVP_INFO, &inventoryId);
}

// ---- On the ground ----

void OnAgentExpected(const ItemMsgAgentExpected& message) {
    // Kept until OnAgentCreated takes it out or the agents are reset; a second announcement for
    // the same agent replaces the first.
    g_item->expectedAgents[message.agentId] = {message.sourceAgent, message.ownerAgent};
}
void OnPickedUp(const ItemMsgPickedUp& message) {
    if (ItemCliGetAgentItemId(message.agentId)) g_itemHooks.itemPickedUp(message.agentId, message.characterAgent);
}

void* OnAgentCreated(u32 agentId, u32 itemId) {
    // Taken out before the item is checked, so that an announcement doesn't linger for a later
    // agent with the same id when the item is unknown.
    const auto expected = g_item->expectedAgents.extract(agentId);
    Item* const item = FindNamed(itemId);
    if (!item) return nullptr;
    // Entered before the hooks run, so that they can already find the agent's item. The source is
    // passed on before createItem and the owner after it; without an announcement neither is.
    g_item->agentItems[agentId] = itemId;
    if (!expected.empty() && expected.mapped().sourceAgent)
        g_itemHooks.itemExpectFrom(agentId, expected.mapped().sourceAgent);
    g_itemHooks.createItem(agentId, itemId);
    if (!expected.empty()) g_itemHooks.setItemOwner(agentId, expected.mapped().ownerAgent);
    return item;
}
void OnAgentDestroyed(u32 agentId, void*) {
    // An agent whose item was unknown at its creation has no entry, and so destroyItem isn't
    // called for it.
    if (g_item->agentItems.erase(agentId)) g_itemHooks.destroyItem(agentId);
}
// Forgets the agents without calling destroyItem for them.
void OnAgentsReset() {
    g_item->agentItems.clear();
    g_item->expectedAgents.clear();
}
const CAgentOwner s_owner(QZ_AGENTDEF_ITEM,
                          {OnAgentCreated, OnAgentDestroyed, [](u32, EAgentChange) {}, OnAgentsReset});

// ---- Dialogues ----

void OnBookOpen(const ItemMsgBookOpen& message) {
    const UiMsgBookOpen msg{message.bookItemId, message.soundFileId};
    // Book id 0 means close, and then only the sound is passed on. A book without its detail isn't
    // opened.
    if (!message.bookItemId)
        FrameBroadcastMsg(UI_MSG_BOOK_CLOSE, &msg.soundFileId);
    else if (const Item* const book = FindNamed(message.bookItemId); book && book->IsDetailHigh())
        FrameBroadcastMsg(UI_MSG_BOOK_OPEN, &msg);
}
void OnBookPage(const ItemMsgBookPage& message) {
    // The pages of all books share one map: page p of book b has the key b * ITEM_BOOK_PAGES + p,
    // so p must stay below ITEM_BOOK_PAGES or it would land in the next book.
    g_item->bookPages[message.book * ITEM_BOOK_PAGES + message.page] = {message.title, message.titleMissing,
                                                                        message.body, message.cipherNote};
}

void OnSalvage(const ItemMsgSalvage& message) {
    if (!message.salvagedItem) {
        FrameBroadcastMsg(UI_MSG_SALVAGE_CLOSE);
        return;
    }
    UiMsgSalvageOpen msg;
    // The window's record is the message without its id and is copied in one piece. The assertion
    // compares only sizes; the order of the fields has to match as well.
    static_assert(sizeof msg + sizeof message.id == sizeof message);
    std::memcpy(&msg, &message.namedItem, sizeof msg);
    if (FindNamed(message.salvagedItem)) FrameBroadcastMsg(UI_MSG_SALVAGE_OPEN, &msg);
}
void OnToolPrompt(const ItemMsgToolPrompt& message) {
    // Any value other than 1 counts as the second prompt.
    FrameBroadcastMsg(message.prompt == 1 ? UI_MSG_TOOL_PROMPT_1 : UI_MSG_TOOL_PROMPT_2);
}
void OnTome(const ItemMsgTome& message) {
    const UiMsgTomeOpen msg{message.itemId, message.profession, message.isElite};
    if (FindNamed(message.itemId)) FrameBroadcastMsg(UI_MSG_TOME_OPEN, &msg);
}
void OnUpgradeStep(const ItemMsgUpgradeStep& message) {
    const UiMsgUpgradeStep msg{message.word, message.replacedItem};
    FrameBroadcastMsg(UI_MSG_UPGRADE_STEP, &msg);
}
void OnUpgradeConfirm(const ItemMsgUpgradeConfirm& message) {
    FrameBroadcastMsg(message.isOpen ? UI_MSG_UPGRADE_CONFIRM_OPEN : UI_MSG_UPGRADE_CONFIRM_CLOSE);
}

// A handler is reached only through this list, so a new one has to be entered here.
const CMsgModule s_messages(MSG_CHANNEL_GAME, {},
                            {MsgReceive<OnRecord>(),
                             MsgReceive<OnDetail>(),
                             MsgReceive<OnGone>(),
                             MsgReceive<OnInventory>(),
                             MsgReceive<OnBag>(),
                             MsgReceive<OnBagGone>(),
                             MsgReceive<OnPlaced>(),
                             MsgReceive<OnEquipped>(),
                             MsgReceive<OnWeaponSet>(),
                             MsgReceive<OnAgentExpected>(),
                             MsgReceive<OnPickedUp>(),
                             MsgReceive<OnBagsExchanged>(),
                             MsgReceive<OnInventoryGone>(),
                             MsgReceive<OnBagContents>(),
                             MsgReceive<OnWeaponSetRefused>(),
                             MsgReceive<OnInUse>(),
                             MsgReceive<OnBookOpen>(),
                             MsgReceive<OnBookPage>(),
                             MsgReceive<OnSalvage>(),
                             MsgReceive<OnToolPrompt>(),
                             MsgReceive<OnTome>(),
                             MsgReceive<OnUpgradeStep>(),
                             MsgReceive<OnUpgradeConfirm>(),
                             MsgReceive<OnPvpInfo>()});

}  // namespace

// Drops items, inventories, agents and book pages at once, with no broadcast and no hook. Pointers
// from ItemFind or ItemFindInventory are invalid afterwards.
void ItemReset() {
    *g_item = {};
}
