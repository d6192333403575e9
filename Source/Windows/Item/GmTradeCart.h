#pragma once
#include "Frame/FrApi.h"

// What a player offers in a trade: seven slots below a line that names their items. The player drags items in from his
// bags, and out again.

u32 GmTradeCartProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 GM_TRADE_CART_STYLE_DISABLED = 0x1000;
constexpr u32 GM_TRADE_CART_SLOTS = 7;

enum EGmTradeCartMsg : u32 {
    GM_TRADE_CART_MSG_ADD = FRAME_MSG_EX,  // GmItemCount; count 0 asks for it. Answers whether it went into a slot
    GM_TRADE_CART_MSG_CONFIRM,             // the server has taken what the player added last
    GM_TRADE_CART_MSG_REMOVE_ALL,
    GM_TRADE_CART_MSG_REMOVE,        // value: an item that the server has refused; without a notification
    GM_TRADE_CART_MSG_SET_DISABLED,  // value: the player can't change it
    GM_TRADE_CART_MSG_SET_LOCKED,    // value: nothing leaves it
};
enum EGmTradeCartNotify : u32 {                    // param GmItemCount
    GM_TRADE_CART_NOTIFY_ADDED = FRAME_NOTIFY_EX,  // by the player
    GM_TRADE_CART_NOTIFY_REMOVED,
};

enum EGmTradeCartChild : i32 {
    GM_TRADE_CART_CHILD_SUMMARY = 0,
    GM_TRADE_CART_CHILD_SPLIT = 2,
    GM_TRADE_CART_CHILD_SLOTS = 3,  // + slot: item images
};
