#include "Game/Trade/TradeCli.h"

#include <string>
#include <vector>

#include "Base/PropState.h"

namespace {

struct Offer {
    u32 gold = 0;
    std::vector<TradeItem> items;
};

enum ETradeCommand : u32 {  // as they wait for their result
    TRADE_NO_COMMAND = 0,
    TRADE_CANCEL = 1,
    TRADE_ACCEPT = 2,
    TRADE_ADD_ITEM = 3,
    TRADE_UNACCEPT = 4,
    TRADE_REMOVE_ITEM = 5,
    TRADE_REVOKE_OFFER = 6,
    TRADE_SUBMIT_OFFER = 7,
};

struct TradeState {
    bool isActive = false;
    bool isSubmitted = false;
    bool isAccepted = false;
    u32 pending = TRADE_NO_COMMAND;
    TradeItem operand = {};  // of the pending command; the count may be gold
    Offer own, partners;
    std::u16string partnerName;
};
const TPropState<PROP_TRADE, TradeState> s_trade;

}  // namespace

TradeOffer TradeCliGetPlayerOffer() {
    return {s_trade->own.gold, s_trade->own.items};
}
TradeOffer TradeCliGetPartnerOffer() {
    return {s_trade->partners.gold, s_trade->partners.items};
}
bool TradeCliIsBusy() {
    return s_trade->pending;
}

void TradeCliSetPartnerName(const char16_t* name) {
    s_trade->partnerName = name ? name : u"";
}
const char16_t* TradeCliGetPartnerName() {
    return s_trade->partnerName.empty() ? nullptr : s_trade->partnerName.c_str();
}
