#pragma once
#include <span>

#include "Base/Types.h"

// The trade with another player. Both offer, submit their offers, see the other's and accept. A trade begins with
// CharCliRequestTrade, or with another player's request.

struct TradeItem {
    u32 itemId;
    u32 count;
};
struct TradeOffer {
    u32 gold = 0;
    std::span<const TradeItem> items;  // valid until the offer changes
};
TradeOffer TradeCliGetPlayerOffer();
TradeOffer TradeCliGetPartnerOffer();  // complete with UI_MSG_TRADE_PARTNER_SUBMITTED

// One command at a time: false while another one waits for its answer, UI_MSG_TRADE_TRANSACT_DONE or _FAILED, and
// where the trade isn't that far.
bool TradeCliIsBusy();
bool TradeCliCancel();  // true without a trade, too, but then no answer follows
bool TradeCliAddItem(u32 itemId, u32 count);
bool TradeCliRemoveItem(u32 itemId);
bool TradeCliSubmitOffer(u32 gold);
bool TradeCliRevokeOffer();  // takes the submitted offer back
bool TradeCliAccept();
bool TradeCliUnaccept();

struct UiMsgTradeStart {
    u32 prompt;  // the partner asked
    u32 partnerNumber;
};
