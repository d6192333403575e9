#pragma once
#include <span>

#include "Base/Types.h"

// What the player does with his items. Each sends a request; the answer is a change of the inventory, or a text that
// says why not. Item ids must be valid. To equip, unequip and drop items is up to the character module.

void ItemCliMoveItem(u32 itemId, u32 bagSlot, u32 cell);  // ITEM_CELL_ANY: into the first free cell
void ItemCliSplitStack(u32 itemId, u32 quantity, u32 bagSlot, u32 cell);
void ItemCliDestroyItem(u32 itemId);
void ItemCliTakeAll(u32 bagSlot);
void ItemCliSetGold(u32 carried, u32 stored);

void ItemCliEquipBag(u32 bagItemId, i32 bagSlot);           // -1: into the first free slot
void ItemCliMoveBag(u32 bagItemId, u32 bagSlot, u32 cell);  // an open one goes back into a bag
void ItemCliExchangeBags(u32 fromBagSlot, u32 toBagSlot);

void ItemCliUseItem(u32 itemId);
void ItemCliUseOnItem(u32 sourceItemId, u32 targetItemId);
void ItemCliUseTome(u32 itemId, u32 skillId);
void ItemCliRemoveListing(u32 itemId);  // before the use of a listed item

constexpr u32 ITEM_DYES = 4;  // at once
void ItemCliDyeItem(u32 itemId, std::span<const u32> dyeItemIds);
void ItemCliSetEquipColor(u32 equipSlot, u32 color);  // of a character that is being created

// ---- Tools and salvage ----
void ItemCliUseTool(u32 inventoryId, u32 toolItemId, u32 targetItemId);
void ItemCliToolCancel();
void ItemCliToolAccept();
void ItemCliToolConfirm();                 // salvages the materials
void ItemCliSalvageComponent(u32 choice);  // 0 to 2

// ---- Upgrades ----
bool ItemCliCanUpgrade(u32 targetItemId, u32 componentItemId);
void ItemCliUpgradeStart(u32 inventoryId, u32 targetItemId);
void ItemCliUpgradeStep(u32 inventoryId, u32 componentItemId);  // in answer to UI_MSG_UPGRADE_STEP
void ItemCliUpgradeAccept();
void ItemCliUpgradeDecline();

// ---- Books; pages count from 0 ----
void ItemCliBookAction(u32 bookItemId);
void ItemCliBookAddPage(u32 bookItemId, u32 pageItemId, u32 page);
void ItemCliBookRemovePage(u32 bookItemId, u32 page, i32 bagSlot, u32 cell);

constexpr u32 ITEM_PVP_KEEP = 255;  // leaves the item in the inventory, with ITEM_EQUIP_SLOTS
constexpr u32 ITEM_PVP_EQUIP = 0;
void ItemCliCreatePvpItem(u32 inventoryId, u32 pvpItemIndex, std::span<const u32> unlockIds, u32 dye, u32 equipSlot,
                          u32 mode);
