#pragma once
#include "Game/Item/ItemConstWire.h"
#include "Game/ViewHook.h"
#include "Text/ConstItem.h"

// Items that the player can see: in his bags, in hands, on the ground, offered for sale. What lies where is in
// Game/Item/ItemInventory.h, what can be done with them in Game/Item/ItemCommand.h.
//
// Unless said otherwise an item id must be valid. Texts are coded ones and may be temporary.

struct ItemData {
    u32 fileId;  // model and icon
    u8 type;     // EItemType
    u8 dye;
    u16 color;
    u32 value;  // what merchants count with
    u32 flags;  // EItemFlag
    u32 definition;
};

bool ItemCliValidate(u32 itemId);  // takes any id
const ItemData* ItemCliGetData(u32 itemId);
u32 ItemCliGetQuantity(u32 itemId);
u32 ItemCliGetAgentItemId(u32 agentId);  // which item lies there; 0: none

// ---- Texts ----
constexpr u32 ITEM_NAME_COUNTED = 0x400;
struct ItemNameQuery {
    u32 itemId;
    u32 flags;
    u32 count;
};
const char16_t* ItemCliGetName(const ItemNameQuery& query);
const char16_t* ItemCliGetDescription(u32 itemId, u32 flags, u32 reserved = 0);  // null: none
const char16_t* ItemCliGetDetailText(u32 itemId, u32 flags = 0);                 // null: none
// A count above 1 stands before the name; without a description its pointer becomes null. `context` is the owner's text
// context, 255 for unknown.
void ItemCliGetInfoText(u32 itemId, u32 flags, u32 count, u32 context, const char16_t** name,
                        const char16_t** description);
const char16_t* ItemCliGetElementName(u32 element);
const char16_t* ItemCliFormatGold(u32 amount, u32 flag);

// ---- Facts that come with the item's detail, which must be there ----
u32 ItemCliGetProfession(u32 itemId);  // 11 any
u32 ItemCliGetSoundModifier(u32 itemId);
u32 ItemCliGetStyleModifier(u32 itemId);
u32 ItemCliGetElement(u32 itemId);
u32 ItemCliGetUnlockCost(u32 itemId);    // 0: nothing to unlock
u32 ItemCliGetModifierKind(u32 itemId);  // of an upgrade: the item type that it fits; ITEM_TYPES
u32 ItemCliGetDyeColor(u32 itemId, u32* components);
u32 ItemCliGetFormula(u32 itemId);
u32 ItemCliGetFormulaScale(u32 itemId);
u32 ItemCliGetTool(u32 itemId);
u32 ItemCliGetPvpItemIndex(u32 itemId);  // 0 none
// What the item is, whatever its owner and state. False, and 0, when it has none of this kind.
bool ItemCliGetItemKey(u32 itemId, u32* key);
bool ItemCliGetTrophyLootDef(u32 itemId, u32* definition);

bool ItemCliIsCustomized(u32 itemId);  // for one character, without need of the detail
bool ItemCliIsCustomizable(u32 itemId);

// ---- Books ----
u32 ItemCliGetBook(u32 itemId);
u32 ItemCliGetBookPageMask(u32 itemId);  // bit 0: page 1 is there
struct ItemBookPage {
    const char16_t* title = nullptr;
    const char16_t* titleMissing = nullptr;
    const char16_t* body = nullptr;
    const char16_t* cipherNote = nullptr;
};
ItemBookPage ItemCliGetBookPageTexts(u32 itemId, u32 page);  // from 0 on

// ---- PvP items: rows of a table, which a character can have made into items ----
void ItemCliPvpItemText(u32 pvpItemIndex, u32 flags, const char16_t** name, const char16_t** description);
bool ItemCliPvpItemRequirement(u32 pvpItemIndex, u32* attribute, u32* value);

// ---- Views ----
// What is seen of items in the world. The agent view sets these functions at its start (View/AvHooks.cpp).
struct ItemHooks {
    TViewHook<void(u32 agent, u32 itemId)> createItem;
    TViewHook<void(u32 agent)> rebuildItem;
    TViewHook<void(u32 agent)> destroyItem;
    TViewHook<void(u32 agent, u32 source)> itemExpectFrom;
    TViewHook<void(u32 agent, u32 owner)> setItemOwner;
    TViewHook<void(u32 agent, u32 character)> itemPickedUp;
    TViewHook<void(u32 itemId)> onItemChanged;  // CpsOnItemChanged
};
extern ItemHooks g_itemHooks;

// ---- Records of the messages ----
struct UiMsgItem {
    u32 itemId;
};
struct UiMsgBookOpen {
    u32 itemId;
    u32 soundFileId;
};
struct UiMsgSalvageOpen {
    u32 namedItem;
    u32 components[3];
    u32 salvagedItem;
    u32 toolItem;
};
struct UiMsgTomeOpen {
    u32 itemId;
    u32 profession;
    u32 isElite;
};
struct UiMsgUpgradeStep {
    u32 word;
    u32 replacedItem;
};
