#include "Realm/Auth/AuthSession.h"

// There is none: it is closed.

template <class Request>
static void OnRequest(CAuthSession& session, Account&, const Request& request) {
    session.Refuse(request.transaction, NET_ERR_SHOP_CLOSED);
}

static void OnPromotionBits(CAuthSession& session, Account&, const AuthPromotionBits& request) {
    session.Say(AuthPromotions{.transaction = request.transaction, .result = NET_SUCCESS, .bits = 0});
}

static const CAuthModule s_module({AuthReceive<OnRequest<AuthShopStart>>(), AuthReceive<OnRequest<AuthShopCatalog>>(),
                                   AuthReceive<OnRequest<AuthShopCheckout>>(), AuthReceive<OnRequest<AuthShopEnd>>(),
                                   AuthReceive<OnPromotionBits>()},
                                  {MsgSend<AuthPromotions>()});
