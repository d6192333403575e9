/*
 * Describes each item message twice: FIELDS lists its number and then the type of each value that
 * travels, and the members hold those values, numbers always as u32. Members have to follow the
 * order of FIELDS, and a list fills two of them, its count and then its array. Inventory, bag and
 * item ids tie the messages together: the server introduces and changes things by id, and the
 * client's commands name the same ids. Upgrades and tools go back and forth in steps, some of
 * which carry nothing but their number.
 */
#pragma once
#include "Game/Item/ItemConstWire.h"
#include "Net/Msg/MsgField.h"
#include "Text/ConstItem.h"

// What client and game server tell each other about items. Item ids, inventory ids and bag ids are the server's; bag
// slots and cells count from 0. Texts of items are coded texts.

// A modifier is a number: its code in the bits 20 to 29 and an 18-bit value below, or two of them, in the bits 8 to 17
// and 0 to 7.
enum EItemModifier : u32 {
    // Attribute 20 with value 9 gives 0x001 << 20 | 20 << 8 | 9, which is 0x101409. The lower part
    // has 8 bits, so a value above 255 would spill into the attribute.
    ITEM_MODIFIER_REQUIREMENT = 0x001,  // attribute, value
    ITEM_MODIFIER_ATTRIBUTE = 0x279,    // the same, and goes before the other
    ITEM_MODIFIER_DYE = 586,            // components, colour
    ITEM_MODIFIER_SOUND = 587,
    ITEM_MODIFIER_ELEMENT = 592,
    ITEM_MODIFIER_FORMULA = 593,
    ITEM_MODIFIER_FORMULA_SCALE = 594,
    ITEM_MODIFIER_STYLE = 598,
    ITEM_MODIFIER_KIND = 603,  // of an upgrade: the item type that it fits
    ITEM_MODIFIER_TOOL = 604,
    ITEM_MODIFIER_UNLOCK_COST = 614,
    ITEM_MODIFIER_BOOK = 647,
    // The value has 18 bits, so one such modifier can tell of the pages 1 to 18. With pages 1 and
    // 3 the value is 1 | 4 = 5, and the modifier 0x28800005.
    ITEM_MODIFIER_BOOK_PAGES = 648,  // bit n: page n + 1
};
// After the shift, a mask of 0x3FF keeps the bits 30 and 31 out of the code. For 0x24A00105 this
// leaves 0x24A, which is 586, ITEM_MODIFIER_DYE.
constexpr u32 ITEM_MODIFIER_CODE_SHIFT = 20;

// ==== From the server ====

// An item, or its new data and quantity. Whatever names an item comes after this.
struct ItemMsgRecord {
    // An item that is already known comes this way too, so the receiver has to look up itemId
    // first and update what it finds rather than add a second item.
    static constexpr MsgField FIELDS[] = {224,      MSG_NEEDED | MSG_U32,
                                          MSG_FILE, MsgBelow(ITEM_TYPES, MSG_U8),
                                          MSG_U8,   MSG_U16,
                                          MSG_U32,  MSG_U32,
                                          MSG_U32,  MSG_U16};
    u32 id = FIELDS[0];
    u32 itemId;
    u32 fileId;  // of the model, or a composite
    u32 type;
    u32 dye;
    u32 color;
    u32 value;
    u32 flags;
    u32 definition;
    // Travels in 16 bits, so 65535 is the most; ItemCmdSplit has the same limit.
    u32 quantity;
};

struct ItemMsgDetail {
    static constexpr MsgField FIELDS[] = {225,
                                          MSG_U32,
                                          MsgBelow(CHAR_PROFESSIONS + 1, MSG_U8),
                                          MsgText(20),
                                          MsgBelow(ITEM_PVP_ITEM_COUNT, MSG_U16),
                                          MsgList(24),
                                          MsgCoded(64),
                                          MsgCoded(256)};
    u32 id = FIELDS[0];
    u32 itemId;
    // The bound in FIELDS is CHAR_PROFESSIONS + 1, so that the value for any fits. ItemMsgTome has
    // the tighter bound, as a tome names one profession.
    u32 profession;  // CHAR_PROFESSIONS: any
    char16_t customizedFor[20];
    u32 pvpItemIndex;
    // Only the first modifierCount entries of the array count. The array's size and the number in
    // MsgList must stay equal, here 24.
    u32 modifierCount;
    u32 modifiers[24];
    char16_t name[64];
    char16_t description[256];
};

struct ItemMsgGone {
    static constexpr MsgField FIELDS[] = {226, MSG_U32};
    u32 id = FIELDS[0];
    u32 itemId;
};

struct ItemMsgInventory {
    static constexpr MsgField FIELDS[] = {
        227, MSG_NEEDED | MSG_U32, MSG_U8, MSG_U32, MSG_U32, MsgBelow(ITEM_PLAYER_EQUIP_SETS, MSG_U8)};
    u32 id = FIELDS[0];
    u32 inventoryId;
    u32 isPlayer;
    u32 gold;
    u32 storageGold;
    // Has the same bound as the set in ItemMsgWeaponSet, so both number the sets alike.
    u32 activeSet;
};

// A bagId that the client knows already means a change to that bag, not a second bag.
struct ItemMsgBag {  // new, or with another size
    static constexpr MsgField FIELDS[] = {228,     MSG_U32, MsgBelow(ITEM_BAG_SLOTS, MSG_U8), MSG_NEEDED | MSG_U32,
                                          MSG_U32, MSG_U8};
    u32 id = FIELDS[0];
    u32 inventoryId;
    u32 bagSlot;
    u32 bagId;
    u32 bagItemId;  // the item that is the bag, 0 none
    // At most 255 cells, numbered 0 to 254. This leaves 255 free to mean the first free cell in
    // commands.
    u32 cellCount;
};

struct ItemMsgBagGone {
    static constexpr MsgField FIELDS[] = {229, MSG_U32};
    u32 id = FIELDS[0];
    u32 bagId;
};

// Tells the new place alone. The cell that the item leaves has to come from what the client
// remembers of it.
struct ItemMsgPlaced {
    static constexpr MsgField FIELDS[] = {230, MSG_U32, MSG_U32, MSG_U8};
    u32 id = FIELDS[0];
    u32 itemId;
    u32 bagId;  // 0: taken out
    u32 cell;
};

struct ItemMsgEquipped {
    static constexpr MsgField FIELDS[] = {231, MSG_U32, MsgBelow(ITEM_EQUIP_SLOTS, MSG_U8), MSG_U32, MSG_U8};
    u32 id = FIELDS[0];
    u32 inventoryId;
    u32 equipSlot;
    u32 itemId;  // 0: the slot becomes empty
    u32 isActive;
};

// Both items travel together, so a change of one has to repeat the id of the other.
struct ItemMsgWeaponSet {
    static constexpr MsgField FIELDS[] = {232, MSG_U32, MsgBelow(ITEM_PLAYER_EQUIP_SETS, MSG_U8), MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 inventoryId;
    u32 set;
    u32 mainItemId;
    u32 offItemId;
};

// Carries no item id. The receiver has to keep these facts under agentId until that agent comes.
struct ItemMsgAgentExpected {  // before the agent of an item comes
    static constexpr MsgField FIELDS[] = {233, MSG_AGENT, MSG_AGENT_OR_0, MSG_AGENT_OR_0};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 sourceAgent;  // who drops it, 0 nobody
    u32 ownerAgent;   // whom it is for, 0 anybody
};

// The order matters: once the agent is gone, agentId leads to nothing, and the client couldn't
// tell what was picked up.
struct ItemMsgPickedUp {  // before the agent goes
    static constexpr MsgField FIELDS[] = {234, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 agentId;
    u32 characterAgent;
};

// Names slots and not bag ids, so it has to be applied in order of arrival: after one exchange the
// same slots hold other bags.
struct ItemMsgBagsExchanged {
    static constexpr MsgField FIELDS[] = {235, MSG_U32, MsgBelow(ITEM_BAG_SLOTS, MSG_U8),
                                          MsgBelow(ITEM_BAG_SLOTS, MSG_U8)};
    u32 id = FIELDS[0];
    u32 inventoryId;
    u32 bagSlotA;
    u32 bagSlotB;
};

struct ItemMsgInventoryGone {
    static constexpr MsgField FIELDS[] = {236, MSG_U32};
    u32 id = FIELDS[0];
    u32 inventoryId;
};

struct ItemMsgBagContents {  // all of it anew, such as after sorting
    static constexpr MsgField FIELDS[] = {237, MSG_U32, MsgList(255)};
    u32 id = FIELDS[0];
    u32 bagId;
    u32 cellCount;
    // The index is the cell: with a cellCount of 20, the entries 0 to 19 are for the cells 0 to
    // 19.
    u32 itemIds[255];
};

struct ItemMsgWeaponSetRefused {
    static constexpr MsgField FIELDS[] = {238};
    u32 id = FIELDS[0];
};

struct ItemMsgInUse {  // such as offered in a trade: it can't be moved
    static constexpr MsgField FIELDS[] = {239, MSG_U32, MSG_U8};
    u32 id = FIELDS[0];
    u32 itemId;
    u32 isInUse;
};

struct ItemMsgBookOpen {
    static constexpr MsgField FIELDS[] = {240, MSG_U32, MSG_FILE};
    u32 id = FIELDS[0];
    u32 bookItemId;  // 0: closes the book
    u32 soundFileId;
};

struct ItemMsgBookPage {
    static constexpr MsgField FIELDS[] = {241,
                                          MsgBelow(ITEM_BOOKS, MSG_U8),
                                          MsgBelow(ITEM_BOOK_PAGES, MSG_U8),
                                          MsgCoded(64),
                                          MsgCoded(64),
                                          MsgCoded(1024),
                                          MsgCoded(64)};
    u32 id = FIELDS[0];
    u32 book;
    u32 page;  // from 0 on
    char16_t title[64];
    char16_t titleMissing[64];
    char16_t body[1024];
    char16_t cipherNote[64];
};

struct ItemMsgSalvage {
    static constexpr MsgField FIELDS[] = {242, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 namedItem;
    // No count goes with this array: three separate MSG_U32 entries fill it, so its size and
    // FIELDS must change together.
    u32 components[3];
    u32 salvagedItem;  // 0: the offer ends
    u32 toolItem;
};

struct ItemMsgToolPrompt {
    static constexpr MsgField FIELDS[] = {243, MSG_U8};
    u32 id = FIELDS[0];
    u32 prompt;  // 1 or 2
};

struct ItemMsgTome {
    static constexpr MsgField FIELDS[] = {244, MSG_U32, MsgBelow(CHAR_PROFESSIONS, MSG_U8), MSG_U8};
    u32 id = FIELDS[0];
    u32 itemId;
    u32 profession;
    u32 isElite;
};

// The answer names only the component; the target was given before, in ItemCmdUpgradeStart.
struct ItemMsgUpgradeStep {  // asks for the upgrade (ItemCmdUpgradeStep)
    static constexpr MsgField FIELDS[] = {245, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 word;
    u32 replacedItem;  // 0 none
};

struct ItemMsgUpgradeConfirm {  // when another upgrade would be lost
    static constexpr MsgField FIELDS[] = {246, MSG_U8};
    u32 id = FIELDS[0];
    u32 isOpen;
};

struct ItemMsgPvpInfo {
    static constexpr MsgField FIELDS[] = {247, MSG_U32, MsgList(49)};
    u32 id = FIELDS[0];
    u32 inventoryId;
    // A multiple of 7, and at most 49, so there is room for 7 entries. Entry n begins at words[7 *
    // n], the third one at words[14].
    u32 wordCount;  // 7 for each entry
    u32 words[49];  // ItemPvpInfo::Entry
};

// ==== To the server ====

struct ItemCmdBook {
    static constexpr MsgField FIELDS[] = {101, MSG_U32};
    // Only the number has a default. In a local command declared without braces the other members
    // are indeterminate until set, so fill them all before sending.
    u32 id = FIELDS[0];
    u32 bookItemId;
};
struct ItemCmdBookAddPage {
    static constexpr MsgField FIELDS[] = {102, MSG_U32, MSG_U32, MSG_U8};
    u32 id = FIELDS[0];
    u32 bookItemId;
    u32 pageItemId;
    u32 page;
};
struct ItemCmdBookRemovePage {
    static constexpr MsgField FIELDS[] = {103, MSG_U32, MSG_U8, MSG_U32, MSG_U8};
    u32 id = FIELDS[0];
    u32 bookItemId;
    u32 page;
    u32 bagId;  // 0 any
    u32 cell;   // here and below: 255 is the first free one
};
struct ItemCmdDestroy {
    static constexpr MsgField FIELDS[] = {105, MSG_U32};
    u32 id = FIELDS[0];
    u32 itemId;
};
struct ItemCmdDye {
    static constexpr MsgField FIELDS[] = {106, MSG_U32, MsgList(4)};
    u32 id = FIELDS[0];
    u32 itemId;
    // With two dyes this is 2, and the last two entries of dyeItemIds are no part of the list.
    u32 dyeCount;
    u32 dyeItemIds[4];
};
struct ItemCmdEquipBag {
    static constexpr MsgField FIELDS[] = {107, MSG_U32, MSG_U8};
    u32 id = FIELDS[0];
    u32 bagItemId;
    // Slots count from 0, so slot 0 goes as 1 and slot 3 as 4. A plain slot sent here would mean
    // the one before it, and a plain 0 the first free one.
    u32 bagSlotPlus1;  // 0: the first free one
};
struct ItemCmdUseOn {
    static constexpr MsgField FIELDS[] = {108, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 sourceItemId;
    u32 targetItemId;
};
struct ItemCmdUseTome {
    static constexpr MsgField FIELDS[] = {109, MSG_U32, MSG_SKILL};
    u32 id = FIELDS[0];
    u32 itemId;
    u32 skillId;
};
struct ItemCmdRemoveListing {
    static constexpr MsgField FIELDS[] = {112, MSG_U32};
    u32 id = FIELDS[0];
    u32 itemId;
};
struct ItemCmdMove {
    static constexpr MsgField FIELDS[] = {114, MSG_U32, MSG_U32, MSG_U8};
    u32 id = FIELDS[0];
    u32 itemId;
    u32 bagId;
    u32 cell;
};
struct ItemCmdTakeAll {
    static constexpr MsgField FIELDS[] = {115, MSG_U32};
    u32 id = FIELDS[0];
    u32 bagId;
};
// Gives no inventory id, though ItemMsgBagsExchanged, which reports an exchange, does.
struct ItemCmdExchangeBags {
    static constexpr MsgField FIELDS[] = {116, MSG_U8, MSG_U8};
    u32 id = FIELDS[0];
    u32 fromBagSlot;
    u32 toBagSlot;
};
struct ItemCmdSplit {
    static constexpr MsgField FIELDS[] = {117, MSG_U32, MSG_U16, MSG_U32, MSG_U8};
    u32 id = FIELDS[0];
    u32 itemId;
    u32 quantity;
    u32 bagId;
    u32 cell;
};
struct ItemCmdUseTool {
    static constexpr MsgField FIELDS[] = {119, MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 inventoryId;  // of the target
    u32 toolItemId;
    u32 targetItemId;
};
// This command and the two after it are a number alone, so they have a meaning only while the
// server remembers which use of a tool is pending.
struct ItemCmdToolCancel {
    static constexpr MsgField FIELDS[] = {120};
    u32 id = FIELDS[0];
};
struct ItemCmdToolAccept {
    static constexpr MsgField FIELDS[] = {121};
    u32 id = FIELDS[0];
};
struct ItemCmdToolConfirm {
    static constexpr MsgField FIELDS[] = {122};
    u32 id = FIELDS[0];
};
struct ItemCmdSalvage {
    static constexpr MsgField FIELDS[] = {123, MSG_U8};
    u32 id = FIELDS[0];
    u32 choice;
};
// Sends both resulting sums, not the amount that moves. With 100 carried and 50 stored, storing 30
// goes as carried 70 and stored 80.
struct ItemCmdSetGold {
    static constexpr MsgField FIELDS[] = {124, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 carried;
    u32 stored;
};
struct ItemCmdMoveBag {
    static constexpr MsgField FIELDS[] = {125, MSG_U32, MSG_U32, MSG_U16};
    u32 id = FIELDS[0];
    u32 bagItemId;
    u32 bagId;
    // Cell 0 goes as 1 and cell 12 as 13, unlike the plain cell of ItemCmdMove.
    u32 cellPlus1;
};
struct ItemCmdUse {
    static constexpr MsgField FIELDS[] = {126, MSG_U32};
    u32 id = FIELDS[0];
    u32 itemId;
};
struct ItemCmdUpgradeStep {
    static constexpr MsgField FIELDS[] = {127, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 inventoryId;
    u32 componentItemId;
};
// Goes before ItemCmdUpgradeStep, which names a component but no target and so depends on the one
// given here.
struct ItemCmdUpgradeStart {
    static constexpr MsgField FIELDS[] = {128, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 inventoryId;
    u32 targetItemId;
};
// Like ItemCmdUpgradeAccept it names no item, so the server has to know which upgrade is waiting
// for the answer.
struct ItemCmdUpgradeDecline {
    static constexpr MsgField FIELDS[] = {129};
    u32 id = FIELDS[0];
};
struct ItemCmdUpgradeAccept {
    static constexpr MsgField FIELDS[] = {130};
    u32 id = FIELDS[0];
};
struct ItemCmdSetEquipColor {
    static constexpr MsgField FIELDS[] = {132, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 equipSlot;
    u32 color;
};
struct ItemCmdPvpInfo {
    static constexpr MsgField FIELDS[] = {133, MSG_U32};
    u32 id = FIELDS[0];
    u32 inventoryId;
};
// The seven members after the number answer to six entries of FIELDS, as the list fills both
// unlockCount and unlockIds.
struct ItemCmdCreatePvp {
    static constexpr MsgField FIELDS[] = {134, MSG_U32, MSG_U16, MsgList(3), MSG_U8, MSG_U8, MSG_U8};
    u32 id = FIELDS[0];
    u32 inventoryId;
    u32 pvpItemIndex;
    u32 unlockCount;
    u32 unlockIds[3];
    u32 dye;
    u32 equipSlot;
    u32 mode;
};
