#pragma once
#include "Frame/FrApi.h"

// A box that shows one of several texts, and opens a list to choose another one. With FRAME_STYLE_TABSTOP the arrow
// keys do that, too, and letters jump to the entry that begins with them. The create parameter is coded texts one
// after the other, an empty one last, or nothing.

u32 CtlDropListProc(const FrameHdr* hdr, const void* msg, void* out);
u32 CtlDropListItemProc(const FrameHdr* hdr, const void* msg, void* out);  // of the open list: a CtlListProc

constexpr u32 CTL_DROPLIST_STYLE_ITEM_TEXT_FLAG = 0x2000;  // entries stay on one line

constexpr u32 CTL_DROPLIST_INDEX_NULL = 0xFFFFFFFF;
constexpr i32 CTL_LIST = 0;  // child: the open list

enum ECtlDropListNotify : u32 {
    CTL_DROPLIST_NOTIFY_SELECT = FRAME_NOTIFY_EX,  // index, chosen by the player
    CTL_DROPLIST_NOTIFY_CLOSE,
    CTL_DROPLIST_NOTIFY_OPEN,  // by the player
};

enum ECtlDropListMsg : u32 {
    CTL_DROPLIST_MSG_ADD_ITEM = FRAME_MSG_EX,
    CTL_DROPLIST_MSG_ADD_DISABLED_ITEM,
    CTL_DROPLIST_MSG_CLEAR,
    CTL_DROPLIST_MSG_CLOSE_LIST,
    CTL_DROPLIST_MSG_GET_ITEM_COUNT,
    CTL_DROPLIST_MSG_GET_METRICS,  // to itself: out CtlDropListMetrics; a skin answers
    CTL_DROPLIST_MSG_GET_SELECTION,
    CTL_DROPLIST_MSG_GET_ITEM_TEXT,
    CTL_DROPLIST_MSG_GET_ITEM_DATA,
    CTL_DROPLIST_MSG_OPEN_LIST,
    CTL_DROPLIST_MSG_SET_MAX_LIST_HEIGHT,
    CTL_DROPLIST_MSG_SELECT,
    CTL_DROPLIST_MSG_SET_SORT_FUNC,
    CTL_DROPLIST_MSG_SET_ITEM_DATA,
    CTL_DROPLIST_MSG_DRAW_TEXT,  // to itself: FrameMsgText; a skin answers
};

struct CtlDropListMetrics {
    FrameMsgProc listProc = nullptr;  // none: CtlDropListItemProc
    f32 leftOffset = 0;
    f32 widthExtra = 0;
    f32 belowOffset = 0;
    f32 aboveOffset = 0;
};

// A must come behind B; compares the decoded texts.
using CtlDropListSortFunc = bool (*)(const char16_t* textA, u32 dataA, const char16_t* textB, u32 dataB);

void CtlDropListAddItem(FrameId frameId, const char16_t* codedText, u32 data);
void CtlDropListAddDisabledItem(FrameId frameId, const char16_t* codedText, u32 data);
void CtlDropListClear(FrameId frameId);
u32 CtlDropListGetItemCount(FrameId frameId);
void CtlDropListGetItemText(FrameId frameId, u32 index, u32 maxChars, char16_t* text);  // empty until it is decoded
u32 CtlDropListGetItemData(FrameId frameId, u32 index);
void CtlDropListSetItemData(FrameId frameId, u32 index /* none: the last one */, u32 data);
u32 CtlDropListGetSelection(FrameId frameId);
void CtlDropListSelect(FrameId frameId, u32 index /* none: the last one */);
// Sorts at once and whenever a text comes. The selected index stays, whatever stands there then.
void CtlDropListSetSortFunc(FrameId frameId, CtlDropListSortFunc func);
void CtlDropListSetMaxListHeight(FrameId frameId, f32 height);
void CtlDropListOpenList(FrameId frameId);
void CtlDropListCloseList(FrameId frameId);
bool CtlDropListIsOpen(FrameId frameId);
