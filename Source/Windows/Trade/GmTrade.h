#pragma once
#include "Frame/FrMsg.h"

// The trade with another player: first his request, if he asked, then both offers. One command is under way at a time,
// and the window's controls wait for its answer. Its messages are in Windows/Core/GmViewWindows.h; the create parameter
// is a const UiMsgTradeStart*.

u32 GmTradeProc(const FrameHdr* hdr, const void* msg, void* out);

enum EGmTradeChild : i32 {
    TRADE_CHILD_MODIFY,
    TRADE_CHILD_CANCEL,
    TRADE_CHILD_ACCEPT,
    TRADE_CHILD_PARTNER_OFFER,
    TRADE_CHILD_PARTNER_MODIFYING,
    TRADE_CHILD_WARN_MODIFIED,
    TRADE_CHILD_PLAYER_OFFER,
    TRADE_CHILD_PARTNER_CART,
    TRADE_CHILD_PLAYER_CART,
    TRADE_CHILD_PARTNER_GOLD,
    TRADE_CHILD_PLAYER_GOLD,
    TRADE_CHILD_WARNING,
    TRADE_CHILD_PROMPT,
    TRADE_CHILD_DECLINE,
    TRADE_CHILD_VIEW,
};
