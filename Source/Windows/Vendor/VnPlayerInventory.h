#pragma once
#include "Frame/FrMsg.h"

// What the player wears and carries, as a list with a group for each bag, from which he picks an item. Buttons above
// it show and hide the groups. The create parameter points to a VnPlayerInventoryCreate.
u32 VnPlayerInventoryProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 VN_BAG_SELECT_STYLE_EQUIPMENT = 0x1000;  // is shown at first

struct VnPlayerInventoryCreate {
    u32 bagSelectStyles = 0;
    bool (*hides)(u32 itemId, u32 user) = nullptr;
    u32 user = 0;
    FrameMsgProc entryProc = nullptr;  // of a CVnItem
};

enum EVnPlayerInventoryMsg : u32 {              // value: item id; out u32
    VN_INVENTORY_MSG_GET_ENTRY = FRAME_MSG_EX,  // its frame, 0 none
    VN_INVENTORY_MSG_IS_SHOWN,
};
enum EVnPlayerInventoryNotify : u32 {  // param: item id
    VN_INVENTORY_NOTIFY_DOUBLE_CLICK = FRAME_NOTIFY_EX,
    VN_INVENTORY_NOTIFY_ADDED,
    VN_INVENTORY_NOTIFY_SELECT,    // 0: none
    VN_INVENTORY_NOTIFY_MOVED_ON,  // after it: the list has selected this one, not the player
};
