#pragma once
#include "Game/Item/ItemInventory.h"

// Commands for items that choose by themselves which request it takes, and what the windows of items ask each other.

constexpr u32 EQUIP_MASK_ALL = (1u << ITEM_EQUIP_SLOTS) - 1;  // bit n: equipment slot n
bool GmItemEquipMaskHasArmor(u32 equipMask);
bool GmItemEquipMaskHasHand(u32 equipMask);

// The controlled character and the heroes have inventories; 0 for none.
u32 GmItemGetInventoryAgent(u32 inventoryId);
u32 GmItemGetAgentInventory(u32 agentId);

// Bags are named by their slots; `cell` may be ITEM_CELL_ANY.
void GmItemEquip(u32 sourceItemId, u32 targetAgentId);
void GmItemMoveToBag(u32 sourceItemId, u32 quantity, u32 targetBag, u32 cell);  // a bag that holds items stays
void GmItemUnequipToBag(u32 sourceAgentId, u32 equipSlot, u32 targetBag, u32 cell);

struct GmItemBagState {
    u32 bagSlot = BAG_SLOT_NONE;  // in which the item serves as a bag
    u32 holdsItems = 0;
};
GmItemBagState GmItemGetBagState(u32 itemId);

u32 GmGoldGetMaxDeposit();
u32 GmGoldGetMaxWithdraw();

// ---- Requests to the game view ----
struct UiMsgItemEquipRequest {  // UI_MSG_ITEM_EQUIP
    u32 sourceItemId;
    u32 targetAgentId;
};
struct UiMsgItemMove {
    u32 itemId;
    u32 bagSlot;
    u32 cell;
    u32 asksQuantity;
};
struct UiMsgItemUse {  // UI_MSG_TOOL_PENDING
    u32 targetItemId;
    u32 toolItemId;
};
struct UiMsgDyeOpen {
    u32 dyeItemId;
    u32 targetItemId;
};
struct UiMsgUpgradeRequest {
    u32 replacedItemId;  // 0 until the server has named it
    u32 kind;
    u32 targetItemId;
    u32 componentItemId;
};
void GmItemRequestEquip(u32 itemId, u32 agentId);                       // nothing without an agent
void GmItemRequestMove(u32 itemId, u32 bagSlot, u32 cell, bool split);  // only stacks are split
