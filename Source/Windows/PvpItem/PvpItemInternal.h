#pragma once
#include "Game/Item/ItemConstWire.h"
#include "Ui/Controls/UiCtlRow.h"

// What the window and its lists share.

// ---- Pages: two for weapons, one for the other hand, then armour ----
constexpr u32 PVP_PAGES = 8;
constexpr u32 PVP_PAGE_HELM = 3;  // the first one of armour
constexpr u32 PVP_PAGE_OTHER_HAND = 2;

struct PvpPageDef {
    u32 caption;
    u32 itemTypes[5];
    u32 equipSlot;
};
const PvpPageDef& PvpPageGet(u32 page);
bool PvpPageAcceptsItemType(u32 page, u32 itemType);
bool PvpUnlockIsLocked(u32 unlockIndex);

// ---- A list of PvP items, or of the upgrades of one kind. One row is code 0: what is worn there, or no upgrade ----
u32 PvpItemListProc(const FrameHdr* hdr, const void* msg, void* out);

struct PvpItemListCreate {
    u32 kinds;  // EItemFlag: of the upgrades
    u32 hasUpgrades;
};
struct PvpItemFilter {
    u32 agentId = 0;
    u32 page = PVP_PAGES;
    u32 itemType = ITEM_TYPES;
    u32 profession = 0;
    u32 equipSlot = ITEM_EQUIP_SLOTS;
    bool operator==(const PvpItemFilter&) const = default;
};
constexpr u32 PVP_LIST_NONE = 0xFFFFFFFF;

enum EPvpItemListMsg : u32 {
    PVP_LIST_MSG_GET_SELECTION = FRAME_MSG_EX,  // out u32, or PVP_LIST_NONE
    PVP_LIST_MSG_HAS_ENTRIES,                   // out u32
    PVP_LIST_MSG_SELECT,                        // value, without a notification
    PVP_LIST_MSG_SET_FILTER,                    // PvpItemFilter
};
constexpr u32 PVP_LIST_NOTIFY_SELECT = FRAME_NOTIFY_EX;  // param: the code

// ---- A row of it, a CUiRow ----
u32 PvpItemEntryProc(const FrameHdr* hdr, const void* msg, void* out);

struct PvpItemEntryCreate {
    u32 agentId;
    u32 code;
    u32 itemId;  // that is worn; only of code 0
    u32 equipSlot;
    u32 isUpgrade;
};
enum EPvpItemEntryMsg : u32 {
    PVP_ENTRY_MSG_REFRESH = UI_ROW_MSG_EX,
    PVP_ENTRY_MSG_GET_RANK,  // out u32: its place in the list
};
constexpr u32 PVP_ENTRY_NOTIFY_TEXT = UI_ROW_NOTIFY_EX;  // one of its texts has come
