#pragma once
#include "Frame/FrApi.h"

// The windows of the player's items, as the game view opens them.

// ---- The inventory: equipment, gold, the row of bags and one open bag ----
// The create parameter is nothing, or points to a u32 that isn't 0 where the window is a part of another one.
u32 InvProc(const FrameHdr* hdr, const void* msg, void* out);

enum EInvMsg : u32 {
    INV_MSG_OPEN_PACK = FRAME_MSG_EX,  // the last bag, in place of another open one
    INV_MSG_REOPEN_BAG,                // the one that the player had open last
    INV_MSG_OPEN_BAG,                  // value: bag slot
    INV_MSG_TOGGLE_BAG,                // value: bag slot
};
enum EInvNotify : u32 {
    INV_NOTIFY_BAG_OPENED = FRAME_NOTIFY_EX,  // param: bag slot
    INV_NOTIFY_BAG_CHOSEN,                    // by the player: one of those that the window of all bags has, too
    INV_NOTIFY_QUERY_BLOCKED,                 // param u32*: not 0 keeps those bags shut
    INV_NOTIFY_EQUIP_SETS,                    // the player has pressed these buttons
    INV_NOTIFY_PVP_ITEMS,
};

u32 InvEquipSetProc(const FrameHdr* hdr, const void* msg, void* out);   // which weapon sets the bar shows
u32 InvAggregateProc(const FrameHdr* hdr, const void* msg, void* out);  // all bags but the last
u32 InvAuxProc(const FrameHdr* hdr, const void* msg, void* out);        // what the server has put aside for the player

// ---- The storage ----
u32 InvAccountProc(const FrameHdr* hdr, const void* msg, void* out);  // an InvAccountCreate, or nothing
struct InvAccountCreate {
    u32 word = 0;
    u32 hasMaterials = 0;
    u32 hasExtraPane = 0;
};

u32 InvUpgradeProc(const FrameHdr* hdr, const void* msg, void* out);  // a UiMsgUpgradeRequest
u32 InvSalvageProc(const FrameHdr* hdr, const void* msg, void* out);  // a UiMsgSalvageOpen

// ---- What tools make of an item ----
constexpr u32 INV_TOOL_IDENTIFY = 1, INV_TOOL_SALVAGE = 2, INV_TOOL_SALVAGE_MATERIALS = 3;
constexpr u32 INV_TOOL_SALVAGE_UPGRADES = 6;  // never breaks the item
constexpr u32 INV_TOOL_USE_ALONE = 7;
constexpr u32 INV_FLAGS_VALUABLE = 0x420000;  // of items that aren't broken up without a question
bool InvGivesMaterials(u32 itemId);

u32 InvGetBagPref(u32 bagSlot);  // the flag that shows it beside a vendor; PREF_FLAGS for none
