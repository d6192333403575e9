#pragma once
#include "Frame/FrApi.h"

// An item as every window shows it: its icon in a cell, with marks, the count of its stack and its tooltip. The create
// parameter points to a GmCtlItemImageCreate, or is nothing. The picture is as high as the frame and fills one of
// 39 x 48 units.

u32 GmCtlItemImageProc(const FrameHdr* hdr, const void* msg, void* out);

enum EGmCtlItemType : u32 {  // what the id names
    GM_CTL_ITEM_TYPE_ITEM,
    GM_CTL_ITEM_TYPE_PVP_ITEM,
    GM_CTL_ITEM_TYPE_PVP_UNLOCK,
    GM_CTL_ITEM_TYPES,  // also: none
};

enum EGmCtlItemFlag : u32 {
    GM_CTL_ITEM_NO_BACKGROUND = 0x1,
    GM_CTL_ITEM_NO_BACKGROUND_2 = 0x2,  // the same
    GM_CTL_ITEM_DISABLED = 0x4,
    GM_CTL_ITEM_DRAGGED = 0x8,  // the picture at the pointer: pale, without a tooltip
    GM_CTL_ITEM_COUNT = 0x20,
    GM_CTL_ITEM_MARKER = 0x40,
    GM_CTL_ITEM_BADGE = 0x80,  // in place of the marker
    GM_CTL_ITEM_TIP_LEFT = 0x100,
    GM_CTL_ITEM_PLACEHOLDER = 0x200,  // in place of the icon
    GM_CTL_ITEM_NO_TIP = 0x400,
    GM_CTL_ITEM_HIGHLIGHT = 0x800,
    GM_CTL_ITEM_TAKEN = 0x1000,  // it is being dragged or traded
};

struct GmCtlItemImageCreate {
    u32 flags = 0;
    u32 data = 0;  // the colour of a PvP item
    u32 id = 0;
    u32 type = GM_CTL_ITEM_TYPE_ITEM;
};
struct GmCtlItem {
    u32 data = 0;
    u32 id = 0;  // 0: an empty cell
    u32 type = GM_CTL_ITEM_TYPE_ITEM;
};

constexpr u32 GM_CTL_ITEM_OWN_COUNT = 0xFFFFFFFF;

enum EGmCtlItemMsg : u32 {
    GM_CTL_ITEM_MSG_GET_ITEM = FRAME_MSG_EX,  // out u32
    GM_CTL_ITEM_MSG_GET_STACK_COUNT,          // out u32
    GM_CTL_ITEM_MSG_SET_STACK_COUNT,          // value, in place of the item's quantity; or GM_CTL_ITEM_OWN_COUNT
    GM_CTL_ITEM_MSG_SET_FLAGS,                // value
    GM_CTL_ITEM_MSG_SET_HOTKEY,               // value: the key whose label is shown, 0 none
    GM_CTL_ITEM_MSG_SET_ITEM,                 // GmCtlItem
    GM_CTL_ITEM_MSG_SET_SIZE,                 // Size2f that it wants
    GM_CTL_ITEM_MSG_EX,
};
void GmCtlItemSetItem(FrameId frameId, u32 itemId);
u32 GmCtlItemGetItem(FrameId frameId);
u32 GmCtlItemGetStackCount(FrameId frameId);

bool GmCtlItemIsIconReady(u32 id, u32 type);  // its file is in the archive

// Sheets of key labels have five in a row: 1 to 9, 0, F1 to F12.
constexpr u32 GM_KEY_LABEL_NONE = 24;
u32 GmCtlItemGetKeyLabel(u32 key);
void GmCtlItemAddKeyLabel(FrameId frameId, const Rect4f& rect, u32 fileId, u32 key, u32 layer);

// Only a part of an icon's width holds the picture.
constexpr f32 GM_ITEM_ICON_WIDTH = 0.8125f;
void GmCtlItemAddIcon(FrameId frameId, const Rect4f& rect, HGrTexture icon,  // which it closes
                      u32 opacity, u32 layer);
