#pragma once
#include <map>
#include <span>
#include <string_view>
#include <vector>

#include "Net/NetConst.h"

// What the realm's shop sells, in the form of Content/World/Shop.txt, and what accounts have of it. No money is
// involved: an order that is possible is given.

enum EHeldFeature : u32 {
    FEATURE_SLOTS = 1,
    FEATURE_CORE_SKILLS = 28,
    FEATURE_RENAMES = 89,
    FEATURE_STORAGE_PANES = 90
};  // those that the realm knows

struct Holdings {
    static constexpr u32 MAX_FEATURES = 64;  // that the client can be told

    u32 access = 0;  // bits of campaigns
    u32 rights = 0;
    std::map<u32, u32> features;  // how many of each

    u32 Count(u32 feature) const { return features.contains(feature) ? features.at(feature) : 0; }
    bool operator==(const Holdings&) const = default;
};

struct Product {
    u32 id = 0;
    u32 cents[NET_SHOP_CURRENCIES] = {};
    u32 access = 0, rights = 0, feature = 0;  // that it gives
    u32 most = 1;                             // of the feature, that an account may have
    u32 needs = 0;                            // any of these bits of access
};

struct OrderLine {
    u32 productId, quantity;
};

enum EOrderFault : u32 {  // as the portal's code of a refusal, for which the client has a text
    ORDER_POSSIBLE = 0,
    ORDER_MALFORMED = 1002,
    ORDER_NOT_SOLD = 1003,
    ORDER_TOO_MANY = 1004,
    ORDER_NEEDS_CAMPAIGN = 1005,
    ORDER_NOT_KEPT = 1006,
};

class CCatalog {
public:
    // Takes all of the text, in UTF-8, or nothing: then the shop is closed, and the log says where the fault is.
    bool Load(std::string_view text);

    bool IsOpen() const { return !m_products.empty(); }
    std::span<const Product> GetProducts() const { return m_products; }
    u32 GetCurrency() const { return m_currency; }
    u32 GetPromotions() const { return m_promotions; }

    // All lines or none: after a fault both stay as they were.
    EOrderFault Sell(std::span<const OrderLine> order, Holdings* holdings, u64* totalCents) const;

private:
    bool Read(std::string_view line);
    bool ReadSetting(std::string_view key, std::string_view value);
    const Product* Find(u32 productId) const;

    std::vector<Product> m_products;
    u32 m_currency = 1;
    u32 m_promotions = 0;
};
