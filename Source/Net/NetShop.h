#pragma once
#include "Base/Types.h"

// The shop of the account server. One request of a kind at a time.

void NetGameClientShopInit();     // NET_EVENT_SHOP_STARTED
void NetGameClientShopCatalog();  // NET_EVENT_SHOP_CATALOG
constexpr u32 NET_SHOP_CHECKOUT_LINES = 100;
void NetGameClientShopCheckout(u32 count, const u32* productIds, const u32* quantities);  // NET_EVENT_SHOP_CHECKOUT
void NetGameClientShopEnd();                                                              // NET_EVENT_SHOP_ENDED
void NetGameClientShopPromotionBits();  // NET_EVENT_SHOP_PROMOTION_BITS
