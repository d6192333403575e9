/*
 * Shows the realm's catalog to a client and carries out its orders. Each handler answers from the
 * catalog and the account alone, so no order of messages is required. A checkout goes through
 * Sell, which lets the catalog change the holdings, saves the realm, and takes the change back if
 * saving fails.
 */
#include "Realm/Auth/AuthSession.h"
#include "Realm/Realm.h"

// The shop. It keeps nothing of a visit, so a client that has connected again just goes on.

static f32 ToAmount(u64 cents) {
    // Divides as a double and rounds to a float once: 1999 cents become the float nearest to
    // 19.99.
    return static_cast<f32>(static_cast<double>(cents) / 100);
}

static void OnStart(CAuthSession& session, Account&, const AuthShopStart& request) {
    session.Refuse(request.transaction, session.GetRealm().catalog.IsOpen() ? NET_SUCCESS : NET_ERR_SHOP_CLOSED);
}

static void OnEnd(CAuthSession& session, Account&, const AuthShopEnd& request) {
    session.Accept(request.transaction);
}

static void OnCatalog(CAuthSession& session, Account&, const AuthShopCatalog& request) {
    const CCatalog& catalog = session.GetRealm().catalog;
    if (!catalog.IsOpen()) return session.Refuse(request.transaction, NET_ERR_SHOP_CLOSED);
    AuthShopOffer offer{};
    offer.transaction = request.transaction;
    offer.currency = catalog.GetCurrency();
    for (const Product& product : catalog.GetProducts()) {
        // Product and prices share a place: the price at place n in each currency belongs to the
        // id at place n. The catalog doesn't load with more than NET_SHOP_ITEMS products.
        offer.productIds[offer.count++] = product.id;
        for (u32 currency = 0; currency < NET_SHOP_CURRENCIES; ++currency) {
            AuthShopOffer::Prices& prices = offer.currencies[currency];
            prices.prices[prices.count++] = ToAmount(product.cents[currency]);
        }
    }
    session.Say(offer);
}

// Nothing is sold that the realm would have forgotten after its next start.
static EOrderFault Sell(CRealm& realm, Account& account, const AuthShopCheckout& request, u64* cents) {
    // Ids and quantities come as two arrays that are read in pairs, so their counts must agree.
    if (request.count != request.quantityCount) return ORDER_MALFORMED;
    std::vector<OrderLine> order;
    for (u32 i = 0; i < request.count; ++i)
        order.push_back({request.productIds[i], request.quantities[i]});
    const Holdings before = account.holdings;
    // A fault can be returned at once because the catalog leaves the holdings alone then;
    // ORDER_POSSIBLE is 0 and falls through.
    if (const EOrderFault fault = realm.catalog.Sell(order, &account.holdings, cents)) return fault;
    // Counted before saving, so that the saved realm includes this order.
    ++account.orders;
    realm.accounts.SetChanged();
    if (realm.Save()) return ORDER_POSSIBLE;
    // Holdings and count go back together, or the account would keep goods that its buyer was told
    // he didn't get.
    account.holdings = before;
    --account.orders;
    return ORDER_NOT_KEPT;
}

static void OnCheckout(CAuthSession& session, Account& account, const AuthShopCheckout& request) {
    CRealm& realm = session.GetRealm();
    if (!realm.catalog.IsOpen()) return session.Refuse(request.transaction, NET_ERR_SHOP_CLOSED);
    AuthShopReceipt receipt{};
    receipt.transaction = request.transaction;
    receipt.currency = realm.catalog.GetCurrency();
    u64 cents = 0;
    receipt.portalCode = Sell(realm, account, request, &cents);
    session.Rest();  // everybody has waited for the disk
    // Any code but ORDER_POSSIBLE is a refusal; the receipt then carries it next to the general
    // error.
    if (receipt.portalCode) {
        receipt.error = NET_ERR_PORTAL;
    } else {
        constexpr u32 GOODS = 0, TOTAL = 4;
        // The order's number is the account's own count, so its first purchase is number 1.
        receipt.order = static_cast<i32>(account.orders);
        // Nothing is added to the price of the goods, so the total is the same sum.
        receipt.amounts[GOODS] = receipt.amounts[TOTAL] = ToAmount(cents);
        session.SayAccount();  // first, so that the client has it when it hears of the purchase
    }
    session.Say(receipt);
}

static void OnPromotionBits(CAuthSession& session, Account&, const AuthPromotionBits& request) {
    // Answered even while the shop is closed; a catalog that failed to load has no bits set.
    const u32 bits = session.GetRealm().catalog.GetPromotions();
    session.Say(AuthPromotions{.transaction = request.transaction, .result = NET_SUCCESS, .bits = bits});
}

static const CAuthModule s_module({AuthReceive<OnStart>(), AuthReceive<OnCatalog>(), AuthReceive<OnCheckout>(),
                                   AuthReceive<OnEnd>(), AuthReceive<OnPromotionBits>()},
                                  {MsgSend<AuthShopOffer>(), MsgSend<AuthShopReceipt>(), MsgSend<AuthPromotions>()});
