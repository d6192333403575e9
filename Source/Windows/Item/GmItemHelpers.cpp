/*
 * Turns a wish about an item, such as wearing it or putting it into a bag, into the client command
 * that fits its state and owner. The controlled character and the heroes take different commands,
 * so the functions compare agent ids, and a worn item is traced from its inventory back to the
 * agent that wears it. Equipping and moving send commands directly, while the two request
 * functions broadcast a message and leave the work to its receivers.
 */
#include "Windows/Item/GmItemHelpers.h"

#include <algorithm>

#include "Frame/FrApi.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliAction.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemCommand.h"
#include "Game/UiMsg.h"
#include "Ui/Core/UiApi.h"

constexpr u32 EQUIP_MASK_HANDS = 1u << ITEM_EQUIP_PRIMARY_HAND | 1u << ITEM_EQUIP_SECONDARY_HAND;
constexpr u32 SOUND_EQUIP = 91608, SOUND_UNEQUIP = 91625;

bool GmItemEquipMaskHasArmor(u32 equipMask) {
    ASSERT(equipMask == (equipMask & EQUIP_MASK_ALL));
    // The inverted mask also covers the bits above the last equipment slot, so the assertion is
    // what keeps a stray bit from counting as armor.
    return equipMask & ~EQUIP_MASK_HANDS;
}
bool GmItemEquipMaskHasHand(u32 equipMask) {
    ASSERT(equipMask == (equipMask & EQUIP_MASK_ALL));
    return equipMask & EQUIP_MASK_HANDS;
}

u32 GmItemGetInventoryAgent(u32 inventoryId) {
    ASSERT(inventoryId);
    if (inventoryId == ItemCliGetPlayerInventoryId()) return CharCliAgentGetControlled();
    u32 index = 0;
    while (const CharHero* hero = CharCliHeroEnum(&index))
        if (hero->inventoryId == inventoryId) return hero->agentId;
    return 0;
}

u32 GmItemGetAgentInventory(u32 agentId) {
    ASSERT(agentId);
    if (agentId == CharCliAgentGetControlled()) return ItemCliGetPlayerInventoryId();
    const CharHero* hero = CharCliHeroFindByAgent(agentId);
    return hero ? hero->inventoryId : 0;
}

// The server may have taken a hero away since a window asked for him: then there is nothing to do.

void GmItemEquip(u32 sourceItemId, u32 targetAgentId) {
    ASSERT(sourceItemId);
    ASSERT(targetAgentId);
    UiPlaySound(SOUND_EQUIP);
    if (targetAgentId == CharCliAgentGetControlled())
        CharCliEquipItem(sourceItemId);
    else if (CharCliHeroFindByAgent(targetAgentId))
        CharCliHeroEquipItem(targetAgentId, sourceItemId);
}

void GmItemUnequipToBag(u32 sourceAgentId, u32 equipSlot, u32 targetBag, u32 cell) {
    ASSERT(sourceAgentId);
    const u32 bagId = ItemCliGetBagId(targetBag);
    if (!bagId) return;
    UiPlaySound(SOUND_UNEQUIP);
    if (sourceAgentId == CharCliAgentGetControlled())
        CharCliUnequipItem(equipSlot, bagId, cell);
    else if (CharCliHeroFindByAgent(sourceAgentId))
        CharCliHeroUnequipItem(sourceAgentId, equipSlot, bagId, cell);
}

void GmItemMoveToBag(u32 sourceItemId, u32 quantity, u32 targetBag, u32 cell) {
    ASSERT(ItemCliValidate(sourceItemId));
    ASSERT(quantity);
    ASSERT(targetBag < ITEM_BAG_SLOTS);
    const GmItemBagState bag = GmItemGetBagState(sourceItemId);
    if (bag.holdsItems) return;
    // ITEM_EQUIP_SLOTS as the answer means that the item is not worn. This case comes first, so a
    // worn item is unequipped whole and its quantity plays no part.
    if (const u32 equipSlot = ItemCliGetEquipSlot(sourceItemId); equipSlot != ITEM_EQUIP_SLOTS) {
        if (const u32 ownerId = GmItemGetInventoryAgent(ItemCliGetInventoryId(sourceItemId)))
            GmItemUnequipToBag(ownerId, equipSlot, targetBag, cell);
    } else if (bag.bagSlot != BAG_SLOT_NONE) {
        ItemCliMoveBag(sourceItemId, targetBag, cell);
    } else if (quantity >= ItemCliGetQuantity(sourceItemId)) {
        // A stack of 20 moves whole for a quantity of 20 or more; for 5 it is split below.
        ItemCliMoveItem(sourceItemId, targetBag, cell);
    } else {
        ItemCliSplitStack(sourceItemId, quantity, targetBag, cell);
    }
}

GmItemBagState GmItemGetBagState(u32 itemId) {
    GmItemBagState state;
    if (ItemCliValidate(itemId)) ItemCliGetContainerBag(itemId, &state.bagSlot, &state.holdsItems);
    return state;
}

u32 GmGoldGetMaxDeposit() {
    // The inner minimum keeps the unsigned subtraction from wrapping. With a limit of 1000 and 900
    // stored, a character with 300 can deposit 100; with 1200 stored the room is 1000 - 1000 = 0.
    return std::min(ItemCliGetGold(), ITEM_STORAGE_GOLD_MAX - std::min(ItemCliGetStorageGold(), ITEM_STORAGE_GOLD_MAX));
}
u32 GmGoldGetMaxWithdraw() {
    return std::min(ItemCliGetStorageGold(), ITEM_GOLD_MAX - std::min(ItemCliGetGold(), ITEM_GOLD_MAX));
}

void GmItemRequestEquip(u32 itemId, u32 agentId) {
    const UiMsgItemEquipRequest request{itemId, agentId};
    if (agentId) FrameBroadcastMsg(UI_MSG_ITEM_EQUIP, &request);
}
void GmItemRequestMove(u32 itemId, u32 bagSlot, u32 cell, bool split) {
    const UiMsgItemMove request{itemId, bagSlot, cell, split && ItemCliGetQuantity(itemId) > 1};
    FrameBroadcastMsg(UI_MSG_ITEM_MOVE, &request);
}
