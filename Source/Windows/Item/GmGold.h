#pragma once
#include "Frame/FrApi.h"

// Sums of money as platinum, which is a thousand, and gold: shown, edited and asked for.

// ---- Shown ----
u32 GmGoldProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 GM_GOLD_STYLE_LEFT = 0x1000;
constexpr u32 GM_GOLD_STYLE_ALWAYS_PLATINUM = 0x2000;
constexpr u32 GM_GOLD_STYLE_NO_DRAG = 0x4000;
constexpr u32 GM_GOLD_STYLE_CARRIED = 0x8000;  // these two follow the player's gold, and their coins can be dragged
constexpr u32 GM_GOLD_STYLE_STORED = 0x10000;
constexpr u32 GM_GOLD_STYLE_PRICE = 0x20000;               // red while the player carries less
constexpr u32 GM_GOLD_STYLE_PRICE_WITH_STORAGE = 0x40000;  // or has less, with what he has stored
constexpr u32 GM_GOLD_STYLE_GOLD_ONLY = 0x80000;

constexpr u32 GM_GOLD_MSG_SET_AMOUNT = FRAME_MSG_EX;      // value
constexpr u32 GM_GOLD_NOTIFY_DRAG_END = FRAME_NOTIFY_EX;  // param FrameMsgDrag

// ---- Edited ----
u32 GmGoldEditProc(const FrameHdr* hdr, const void* msg, void* out);

// What the maximum follows.
constexpr u32 GM_GOLD_EDIT_STYLE_DEPOSIT = 0x1000;
constexpr u32 GM_GOLD_EDIT_STYLE_WITHDRAW = 0x2000;
constexpr u32 GM_GOLD_EDIT_STYLE_CARRIED = 0x4000;

enum EGmGoldEditMsg : u32 {                  // none of them is answered by a notification
    GM_GOLD_EDIT_MSG_FOLLOW = FRAME_MSG_EX,  // value: whether the maximum follows the player's gold
    GM_GOLD_EDIT_MSG_GET_VALUE,              // out u32
    GM_GOLD_EDIT_MSG_GET_MAX,                // out u32
    GM_GOLD_EDIT_MSG_SET_VALUE,
    GM_GOLD_EDIT_MSG_SET_VALUE_TO_MAX,
    GM_GOLD_EDIT_MSG_SET_MAX,
    GM_GOLD_EDIT_MSG_SET_MIN,
};
enum EGmGoldEditNotify : u32 {
    GM_GOLD_EDIT_NOTIFY_VALUE = FRAME_NOTIFY_EX,  // param: the value
    GM_GOLD_EDIT_NOTIFY_MAX,                      // param: the maximum
    GM_GOLD_EDIT_NOTIFY_MAX_BELOW_MIN,
};

// ---- Asked for: a modal dialog with the styles of the editor, carried gold without one ----
u32 GmGoldSplitProc(const FrameHdr* hdr, const void* msg, void* out);

struct GmGoldSplitCreate {
    const char16_t* codedPrompt;
    const char16_t* codedOk;
};
constexpr u32 GM_GOLD_SPLIT_NOTIFY_OK = FRAME_NOTIFY_EX;  // param: the amount

// With the look of the game's windows, in place of another child of that code.
FrameId GmGoldSplitOpen(FrameId parentId, i32 childCode, u32 styles, u32 promptText, u32 okText);
