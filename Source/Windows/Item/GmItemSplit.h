#pragma once
#include "Frame/FrApi.h"

// Asks how many of a stack. A modal dialog, to which its maker adds UiCtlDlgProc. It closes by itself with the answer,
// and when the item leaves its cell. The create parameter points to a GmItemSplitCreate.

u32 GmItemSplitProc(const FrameHdr* hdr, const void* msg, void* out);

struct GmItemSplitCreate {
    u32 itemId;  // of more than one
    const char16_t* codedOk;
    const char16_t* codedPrompt;
};

struct GmItemSplitSlot {  // kept for the maker: where the items are to go
    u32 bagSlot = 0;
    u32 cell = 0;
};
enum EGmItemSplitMsg : u32 {
    GM_ITEM_SPLIT_MSG_GET_SLOT = FRAME_MSG_EX,  // out GmItemSplitSlot
    GM_ITEM_SPLIT_MSG_SET_SLOT,                 // GmItemSplitSlot
};

constexpr u32 GM_ITEM_SPLIT_NOTIFY_OK = FRAME_NOTIFY_EX;  // param GmItemCount
struct GmItemCount {
    u32 itemId;
    u32 count;
};

// The dialog with the look of the game's windows, in place of another child of that code.
FrameId GmItemSplitOpen(FrameId parentId, i32 childCode, u32 itemId, u32 okText, u32 promptText);

// The arrows beside a number; answers +1, -1 or 0 for a notification of theirs.
FrameId GmItemSpinnerCreate(FrameId parentId, i32 childCode, const char16_t* name);
i32 GmItemSpinnerGetStep(const FrameMsgNotify& notify);
