#pragma once
#include "Frame/FrApi.h"

// A list whose items are child frames of any class, found by child code and stacked from the top down. The
// selecting list also has one selected item, which it tells so with a message.

u32 CtlFrameListProc(const FrameHdr* hdr, const void* msg, void* out);
u32 CtlFrameListSelectProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 CTL_FRAME_LIST_STYLE_HIDDEN_ITEMS = 0x2000;      // hidden items keep their place
constexpr u32 CTL_FRAME_LIST_STYLE_FIT_WIDTH = 0x4000;         // as wide as the widest item, not as it may be
constexpr u32 CTL_FRAME_LIST_STYLE_SELECT_NEIGHBOUR = 0x8000;  // when the selected item goes
constexpr u32 CTL_FRAME_LIST_STYLE_AUTO_SELECT = 0x10000;      // the first item of an empty list

constexpr u32 CTL_FRAME_LIST_NOTIFY_ITEM = 7;      // param: FrameMsgNotify of the item
constexpr u32 CTL_FRAME_LIST_NOTIFY_DESELECT = 8;  // param: code
constexpr u32 CTL_FRAME_LIST_NOTIFY_SELECT = 9;    // param: code

inline const FrameMsgNotify* CtlFrameListGetItemNotify(const FrameMsgNotify& notify) {  // null: the list's own
    return notify.notifyId == CTL_FRAME_LIST_NOTIFY_ITEM ? notify.param.As<const FrameMsgNotify>() : nullptr;
}

// What the items of a selecting list get, and what they raise.
constexpr u32 CTL_FRAME_LIST_ITEM_MSG_DESELECTED = FRAME_MSG_EX;
constexpr u32 CTL_FRAME_LIST_ITEM_MSG_SELECTED = FRAME_MSG_EX + 1;
constexpr u32 CTL_FRAME_LIST_ITEM_NOTIFY_UNSELECTABLE = 7;
constexpr u32 CTL_FRAME_LIST_ITEM_NOTIFY_SELECT = 8;

enum ECtlFrameListRelation : u32 {
    CTL_FRAME_LIST_NEXT,      // to move: behind the other item
    CTL_FRAME_LIST_PREVIOUS,  // before it
    CTL_FRAME_LIST_FIRST,
    CTL_FRAME_LIST_LAST,
};

using CtlFrameListSortFunc = bool (*)(FrameId itemA, FrameId itemB);  // A must come behind B
// In place of the list's own stacking; the items in their order, without the hidden ones.
using CtlFrameListArrangeFunc = void (*)(std::span<const FrameId> items, const FrameMsgLayout& layout);
using CtlFrameListMeasureFunc = void (*)(std::span<const FrameId> items, const FrameMsgMeasure& measure);

enum ECtlFrameListMsg : u32 {
    CTL_FRAME_LIST_MSG_CLEAR = FRAME_MSG_EX,
    CTL_FRAME_LIST_MSG_ADD_ITEM,
    CTL_FRAME_LIST_MSG_DELETE_ITEM,
    CTL_FRAME_LIST_MSG_GET_RELATED_ITEM,
    CTL_FRAME_LIST_MSG_GET_RELATED_SHOWN_ITEM,
    CTL_FRAME_LIST_MSG_GET_ITEM_FRAME_ID,
    CTL_FRAME_LIST_MSG_GET_ITEM_RECT,
    CTL_FRAME_LIST_MSG_IS_EMPTY,
    CTL_FRAME_LIST_MSG_IS_ITEM_SHOWN,
    CTL_FRAME_LIST_MSG_MOVE_ITEM,
    CTL_FRAME_LIST_MSG_SORT_ITEMS,
    CTL_FRAME_LIST_MSG_RESORT_ITEM,
    CTL_FRAME_LIST_MSG_SET_ARRANGE_FUNC,
    CTL_FRAME_LIST_MSG_SET_MEASURE_FUNC,
    CTL_FRAME_LIST_MSG_SET_SORT_FUNC,
    CTL_FRAME_LIST_MSG_SHOW_ITEM,
    CTL_FRAME_LIST_MSG_CLEAR_SELECTION,
    CTL_FRAME_LIST_MSG_GET_SELECTION,
    CTL_FRAME_LIST_MSG_SELECT,
};

// An item is named by its child code. Where nothing else is said it must exist.
void CtlFrameListClear(FrameId frameId);
FrameId CtlFrameListAddItem(FrameId frameId, u32 styles, u32 code, FrameMsgProc proc, FrameParam createParam = {});
void CtlFrameListDeleteItem(FrameId frameId, u32 code);
// Both answers become 0 when there is none; either pointer may be null. The code counts for next and previous only.
void CtlFrameListGetRelatedItem(FrameId frameId, u32 relation, u32 code, FrameId* itemFrameId, u32* itemCode);
void CtlFrameListGetRelatedShownItem(FrameId frameId, u32 relation, u32 code, FrameId* itemFrameId, u32* itemCode);
FrameId CtlFrameListGetItemFrameId(FrameId frameId, u32 code);              // 0 = none
void CtlFrameListGetItemRect(FrameId frameId, u32 code, Rect4f* itemRect);  // on the screen
TArray<FrameId> CtlFrameListGetItems(FrameId frameId);                      // in their order
bool CtlFrameListIsEmpty(FrameId frameId);
bool CtlFrameListIsItemShown(FrameId frameId, u32 code);
void CtlFrameListMoveItem(FrameId frameId, u32 code, u32 relation, u32 siblingCode = 0);
void CtlFrameListSortItems(FrameId frameId);
void CtlFrameListResortItem(FrameId frameId, u32 code);  // puts one item back in order
void CtlFrameListSetArrangeFunc(FrameId frameId, CtlFrameListArrangeFunc func);
void CtlFrameListSetMeasureFunc(FrameId frameId, CtlFrameListMeasureFunc func);
void CtlFrameListSetSortFunc(FrameId frameId, CtlFrameListSortFunc func);  // sorts at once
void CtlFrameListShowItem(FrameId frameId, u32 code, bool show);

// Selecting lists only.
void CtlFrameListClearSelection(FrameId frameId);
bool CtlFrameListGetSelection(FrameId frameId, u32* selectedCode);  // false = none
void CtlFrameListSelect(FrameId frameId, u32 code);                 // the item is shown
