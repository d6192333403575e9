/*
 * Holds the shop conversation with the account server as pending requests. Each NetGameClientShop
 * call hands NetRequest a message, an event and an empty reply. The answer comes in later through
 * one of the static handlers, which takes the request back by transaction and kind, fills that
 * reply in place and passes it to NetFinish with an error code. An answer whose request is no
 * longer pending is dropped.
 */
#include "Net/NetShop.h"

#include <algorithm>
#include <cmath>

#include "Net/AuthWire.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/NetInternal.h"
#include "Net/NetLogin.h"

static void OnStarted(const AuthShopStarted& message) {
    NetTransaction request = NetTake(message.transaction, NET_REQUEST_SHOP_START);
    if (!request.number) return;
    request.Get<NetShopStarted>().portalCode = message.portalCode;
    NetFinish(request, message.error);
}

// False for an offer beyond the limits that the store relies on.
static bool Fill(NetShopCatalogReply& reply, const AuthShopOffer& offer) {
    if (offer.currency >= NET_SHOP_CURRENCIES || offer.discount >= NET_SHOP_DISCOUNTS) return false;
    // The reply is written while the rest is still being checked, so a false answer can leave it
    // half filled and the caller has to clear it.
    reply.currency = offer.currency;
    reply.discount = offer.discount;
    reply.itemCount = offer.count;
    std::copy_n(offer.productIds, offer.count, reply.productIds);
    for (u32 currency = 0; currency < NET_SHOP_CURRENCIES; ++currency) {
        const AuthShopOffer::Prices& prices = offer.currencies[currency];
        // itemCount is the one length for the products and for each row of prices. With 3
        // products, a currency that has 2 prices rejects the whole offer.
        if (prices.count != offer.count) return false;
        for (u32 i = 0; i < prices.count; ++i) {
            if (!std::isfinite(prices.prices[i])) return false;
            reply.prices[currency][i] = prices.prices[i];
        }
    }
    return true;
}

static void OnOffer(const AuthShopOffer& message) {
    NetTransaction request = NetTake(message.transaction, NET_REQUEST_SHOP_CATALOG);
    if (!request.number) return;
    // Fill runs only without a server error; otherwise the reply stays empty and the server's code
    // is passed on.
    if (!message.error && !Fill(request.Get<NetShopCatalogReply>(), message)) {
        request.Get<NetShopCatalogReply>() = {};
        NetFinish(request, NET_ERR_PORTAL);
    } else {
        NetFinish(request, message.error);
    }
}

static void OnReceipt(const AuthShopReceipt& message) {
    NetTransaction request = NetTake(message.transaction, NET_REQUEST_SHOP_CHECKOUT);
    if (!request.number) return;
    // A receipt in an unknown currency leaves the reply empty and ends in NET_ERR_PORTAL, whatever
    // error the message itself carries.
    const bool isPossible = message.currency < NET_SHOP_CURRENCIES;
    if (isPossible) {
        NetShopCheckoutReply& reply = request.Get<NetShopCheckoutReply>();
        // Filled in even when message.error is set, so the portal's code travels along with the
        // error.
        reply.portalCode = message.portalCode;
        reply.currency = message.currency;
        reply.order = message.order;
        std::ranges::copy(message.amounts, reply.amounts);
    }
    NetFinish(request, isPossible ? message.error : u32{NET_ERR_PORTAL});
}

static void OnPromotions(const AuthPromotions& message) {
    NetTransaction request = NetTake(message.transaction, NET_REQUEST_SHOP_PROMOTION_BITS);
    if (!request.number) return;
    request.Get<NetShopPromotionBits>().bits = message.bits;
    NetFinish(request, message.result);
}

static const CMsgModule s_messages(MSG_CHANNEL_AUTH,
                                   {MsgSend<AuthShopStart>(), MsgSend<AuthShopCatalog>(), MsgSend<AuthShopCheckout>(),
                                    MsgSend<AuthShopEnd>(), MsgSend<AuthPromotionBits>()},
                                   {MsgReceive<OnStarted>(), MsgReceive<OnOffer>(), MsgReceive<OnReceipt>(),
                                    MsgReceive<OnPromotions>()});

void NetGameClientShopInit() {
    // The last argument is the reply that OnStarted fills in later, so its type has to be the one
    // the handler asks Get for. The same holds for the other requests that have a handler.
    NetRequest(NET_REQUEST_SHOP_START, AuthShopStart{}, NET_EVENT_SHOP_STARTED, NetShopStarted{});
}

void NetGameClientShopCatalog() {
    NetRequest(NET_REQUEST_SHOP_CATALOG, AuthShopCatalog{}, NET_EVENT_SHOP_CATALOG, NetShopCatalogReply{});
}

void NetGameClientShopCheckout(u32 count, const u32* productIds, const u32* quantities) {
    AuthShopCheckout message{};
    ASSERT(count <= NET_SHOP_CHECKOUT_LINES);
    // Line i of the order is productIds[i] with quantities[i], so both arrays share one count and
    // the caller must supply that many entries in each.
    message.count = message.quantityCount = count;
    std::copy_n(productIds, count, message.productIds);
    std::copy_n(quantities, count, message.quantities);
    NetRequest(NET_REQUEST_SHOP_CHECKOUT, message, NET_EVENT_SHOP_CHECKOUT, NetShopCheckoutReply{});
}

void NetGameClientShopEnd() {
    // Without an event: the next visit would take it for its own.
    NetTakeKind(NET_REQUEST_SHOP_START);
    // A checkout under way isn't withdrawn, so OnReceipt can still match its receipt after the
    // shop has ended.
    NetTakeKind(NET_REQUEST_SHOP_CATALOG);
    NetRequest(NET_REQUEST_SHOP_END, AuthShopEnd{}, NET_EVENT_SHOP_ENDED, u32{0});
}

void NetGameClientShopPromotionBits() {
    NetRequest(NET_REQUEST_SHOP_PROMOTION_BITS, AuthPromotionBits{}, NET_EVENT_SHOP_PROMOTION_BITS,
               NetShopPromotionBits{});
}
