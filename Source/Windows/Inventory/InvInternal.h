#pragma once
#include "Windows/Inventory/Inv.h"
#include "Windows/Item/GmCtlItemImage.h"
#include "Windows/Item/GmItemFrame.h"
#include "Windows/Item/GmItemHelpers.h"

// What the windows of the inventory are made of.

constexpr u32 INV_BAG_PACK = 4;  // the slot of the last bag, which takes equipment only

// ---- A slot: an item image that can be dragged from and dropped on ----
u32 InvSlotProc(const FrameHdr* hdr, const void* msg, void* out);

enum EInvSlotFlag : u32 {
    INV_SLOT_TAKES_EMPTY_BAG = 0x1,
    INV_SLOT_TAKES_FULL_BAG = 0x2,
    INV_SLOT_TAKES_ITEMS = 0x4,
    INV_SLOT_DISABLED = 0x8,
    INV_SLOT_MARKER = 0x20,
    INV_SLOT_BADGE = 0x40,
    INV_SLOT_WEAPON = 0x80,
    INV_SLOT_FIXED = 0x100,    // nothing is taken out, or equipped here
    INV_SLOT_NO_SWAP = 0x200,  // with an item that is equipped
    INV_SLOT_HIGHLIGHT = 0x400,
    INV_SLOT_COUNT = 0x800,
};
enum EInvBackground : u32 {
    INV_BACKGROUND_HELM = 0,
    INV_BACKGROUND_CHEST = 1,
    INV_BACKGROUND_GLOVES = 2,
    INV_BACKGROUND_LEGS = 3,
    INV_BACKGROUND_BOOTS = 5,
    INV_BACKGROUND_WEAPON = 6,
    INV_BACKGROUND_SHIELD = 7,
    INV_BACKGROUND_COSTUME_HEAD = 9,
    INV_BACKGROUND_BACKPACK = 10,
    INV_BACKGROUND_BAG = 11,
    INV_BACKGROUND_POUCH = 12,
    INV_BACKGROUND_OPEN = 13,  // this and EQUIPPED stay behind an item
    INV_BACKGROUND_COSTUME = 14,
    INV_BACKGROUND_NONE = 15,
    INV_BACKGROUND_EQUIPPED = 16,
    INV_BACKGROUND_NO_CAPE = 17,
    INV_BACKGROUND_CAPE = 18,
};
void InvAddBackground(FrameId frameId, const Rect4f& rect, u32 background);

struct InvSlotUse {
    u32 dragType;
    HGrTexture overlay;  // on the cursor, or null; the caller keeps its handle
};
enum EInvSlotMsg : u32 {
    INV_SLOT_MSG_USE = GM_CTL_ITEM_MSG_EX,  // InvSlotUse: its item is used on what the player clicks next
    INV_SLOT_MSG_SET_BACKGROUND,            // these take a value
    INV_SLOT_MSG_SET_EQUIP_MASK,
    INV_SLOT_MSG_SET_FLAGS,
    INV_SLOT_MSG_SET_KEY,
    INV_SLOT_MSG_SET_ITEM,
    INV_SLOT_MSG_SET_LOCKED,  // it is offered in a trade
};
struct InvDrop {
    u32 itemId;
    bool isSplit;
};
enum EInvSlotNotify : u32 {
    INV_SLOT_NOTIFY_BOOK_PAGE = FRAME_NOTIFY_EX,  // param GmItemBookPage
    INV_SLOT_NOTIFY_CLICK,                        // both with param Coord2f, in the parent
    INV_SLOT_NOTIFY_DOUBLE_CLICK,
    INV_SLOT_NOTIFY_REST,   // of a drag; param: the slot's item
    INV_SLOT_NOTIFY_DROP,   // param InvDrop
    INV_SLOT_NOTIFY_EQUIP,  // param: the item that was dropped
    INV_SLOT_NOTIFY_DRAG_END,
};
void InvSlotSet(FrameId slotId, u32 itemId, u32 flags);

// ---- The cells of a bag; the create parameter is its slot ----
u32 InvBagProc(const FrameHdr* hdr, const void* msg, void* out);
u32 InvElementBagProc(const FrameHdr* hdr, const void* msg, void* out);  // of the materials

constexpr u32 INV_BAG_STYLE_NO_TITLE = 0x1000;
constexpr u32 INV_BAG_STYLE_FIT_WIDTH = 0x2000;
constexpr u32 INV_BAG_STYLE_CONTINUOUS = 0x4000;  // goes on in the last row of the bags before it
constexpr i32 INV_BAG_CHILD_CELLS = 2;            // + cell

constexpr u32 INV_BAG_MSG_TAKE = FRAME_MSG_EX;  // InvDrop, into any cell
enum EInvBagNotify : u32 {
    INV_BAG_NOTIFY_DRAG_END = FRAME_NOTIFY_EX,
    INV_BAG_NOTIFY_RESIZED,
};
void InvBagAddBorder(FrameId frameId, const FrameMsgDraw& draw);
bool InvIsOwnBag(u32 inventoryId, u32 bagSlot, u32 shownSlot);  // what a message speaks of

// ---- The row of the carried bags, and the trash ----
u32 InvBagsProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 INV_BAGS_MSG_SET_OPEN = FRAME_MSG_EX;  // value: bag slot
constexpr i32 INV_BAGS_CHILD_TRASH = 5;              // the codes before it are bag slots
enum EInvBagsNotify : u32 {                          // param: bag slot
    INV_BAGS_NOTIFY_CLICK = FRAME_NOTIFY_EX,
    INV_BAGS_NOTIFY_REST,
};

// ---- A doll among its equipment ----
u32 InvEquipmentProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 INV_EQUIPMENT_MSG_SET_AGENT = FRAME_MSG_EX;  // value
constexpr i32 INV_EQUIPMENT_CHILD_SLOTS = 3;               // + equipment slot
enum EInvEquipmentNotify : u32 {
    INV_EQUIPMENT_NOTIFY_SETS = FRAME_NOTIFY_EX,
    INV_EQUIPMENT_NOTIFY_PVP_ITEMS,
};

// Where a piece of equipment is seen; the create parameter counts the kinds of ECharVisibility.
u32 InvVisibilityStatusProc(const FrameHdr* hdr, const void* msg, void* out);

// The children of the inventory; the codes before them are those of the open bag.
enum EInvChild : i32 { INV_CHILD_BAGS = 6, INV_CHILD_EQUIPMENT, INV_CHILD_DIVIDER, INV_CHILD_ROSTER };
