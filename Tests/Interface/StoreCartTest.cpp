#include "Pregame/Store/StoreCart.h"

#include <gtest/gtest.h>

#include <map>

namespace {

std::map<u32, u32> s_features;
constexpr u64 ALL = 0x3F, EXPANSION = 0x20000;

struct Case {
    u32 entryId;
    u64 access, rights;
    std::map<u32, u32> features;
    std::map<u32, u32> cart;  // quantities by entry
    u32 addable;
    EShopRefusal refusal = addable ? SHOP_CAN_ADD : SHOP_REFUSAL_HELD;
};

std::vector<ShopCartEntry> MakeLines(const std::map<u32, u32>& cart) {
    std::vector<ShopCartEntry> lines;
    for (const auto& [entryId, quantity] : cart)
        lines.push_back({&ConstStoreGetEntry(entryId), quantity});
    return lines;
}

u32 GetFeature(u32 feature) {
    return s_features[feature];
}

}  // namespace

TEST(StoreRules, TellWhatAnAccountMayAdd) {
    const Case CASES[] = {
        {20, ALL, 0, {}, {}, 0},  // has no rule
        {84, 0, 0, {}, {}, 0},
        // Campaigns
        {31, 0, 0, {}, {}, 1},
        {31, 1, 0, {}, {}, 0},
        {7, 0, 0, {}, {{65, 1}}, 0},
        {63, 1, 0, {}, {}, 1},
        {63, 3, 0, {}, {}, 0},
        {67, 0, 0, {}, {{14, 1}}, 0},
        {64, 0, 0, {}, {{17, 1}}, 0},
        {17, 0, 0, {}, {}, 0, SHOP_REFUSAL_NEEDS_CAMPAIGN},
        {17, 0, 0, {}, {{14, 1}}, 1},
        {17, 0, 0, {}, {{66, 1}}, 0},
        {17, ALL, EXPANSION, {}, {}, 0},
        {37, 2, 0, {}, {}, 0, SHOP_REFUSAL_NEEDS_FIRST},
        {37, 1, 0x80, {}, {}, 0},
        {56, 1, u64{2} << 32, {}, {}, 0},
        // Slots that came with a game don't count
        {19, ALL, 0, {{1, 6}}, {}, 24},
        {19, ALL, EXPANSION, {{1, 6}}, {}, 26},
        {19, 1, 0, {{1, 20}}, {{19, 6}}, 0},
        {19, 0, 0, {}, {}, 0, SHOP_REFUSAL_NEEDS_CAMPAIGN},
        {61, 1, 0, {{90, 0xFFFFFFFF}}, {{61, 1}}, 0},
        // Skills
        {49, ALL, 0, {{17, 1}}, {}, 0},
        {50, 1, 0, {}, {}, 0, SHOP_REFUSAL_NEEDS_ITS_CAMPAIGN},
        {50, 1, 0, {}, {{54, 1}}, 1},
        {51, 0, 0, {}, {{8, 1}}, 1},
        {53, 0, u64{1} << 32, {}, {}, 1},
        {54, 0, 0, {{15, 1}, {30, 1}, {18, 1}, {32, 1}}, {}, 0},
        {57, 1, 0, {}, {{17, 1}}, 0},
        // Mercenaries: eight in all
        {87, 1, 0, {{118, 1}}, {{88, 1}}, 4},
        {88, 1, 0, {{118, 2}}, {}, 2},
        {88, 1, 0, {{118, 3}}, {}, 1},
        {88, 1, 0, {{119, 2}}, {}, 0},
        {89, 1, 0, {}, {{87, 1}}, 0},
        {87, 1, 0, {{120, 1}}, {}, 0},
        // Costumes
        {71, 1, 0, {}, {{73, 1}}, 0},
        {73, 1, 0, {{102, 1}}, {}, 0},
        {70, 1, 0, {{98, 1}}, {}, 1},
        {70, 1, 0, {{98, 1}}, {{69, 1}}, 0},
        {83, 1, 0, {{112, 1}}, {{82, 1}}, 0},
        {96, 1, 0, {{132, 1}}, {}, 0},
        {99, 1, 0, {{101, 1}, {110, 1}, {129, 1}}, {}, 1},
        {99, 1, 0, {{101, 1}, {110, 1}, {131, 1}}, {}, 0},
    };
    for (const Case& test : CASES) {
        SCOPED_TRACE(testing::Message() << "case " << &test - CASES << ", entry " << test.entryId);
        s_features = test.features;
        const ShopAccount account{test.access, test.rights, GetFeature};
        EXPECT_EQ(ShopGetAddable(account, MakeLines(test.cart), test.entryId, true), test.addable);
        EXPECT_EQ(ShopGetRefusal(account, MakeLines(test.cart), test.entryId), test.refusal);
    }
}

// Else a quantity that is typed anew would be cut down by the one before it.
TEST(StoreRules, ALineIsNotInItsOwnWay) {
    for (const u64 access : {u64{0}, ALL}) {
        const ShopAccount account{access, 0, [](u32) { return 0u; }};
        for (u32 entryId = 0; entryId < STORE_ENTRIES; ++entryId)
            EXPECT_EQ(ShopGetAddable(account, MakeLines({{entryId, 1}}), entryId, false),
                      ShopGetAddable(account, {}, entryId, true))
                << entryId;
    }
}

// Without a login the account has nothing.
TEST(StoreCart, LosesWhatNeededTheRemovedLine) {
    CShopCart cart;
    for (const u32 entryId : {54, 50, 9, 58, 60})
        cart.Add(entryId);
    cart.SetQuantity(54, 5);
    EXPECT_EQ(cart.GetQuantity(54), 1u);
    cart.SetQuantity(58, 999);
    EXPECT_EQ(cart.GetQuantity(58), 250u);
    EXPECT_EQ(cart.CanAdd(19), SHOP_REFUSAL_CART_FULL);

    cart.Remove(54);  // a full cart is no reason to lose more
    EXPECT_FALSE(cart.HasLine(50));
    EXPECT_EQ(cart.GetLines().size(), 3u);
    EXPECT_TRUE(cart.IsComplete());
    cart.SetQuantity(60, 0);
    EXPECT_FALSE(cart.IsComplete());
    cart.Remove(9);
    EXPECT_TRUE(cart.IsEmpty());
}

TEST(StoreCart, HalvesTheSecondCampaignAndKeepsItAcrossRegions) {
    NetShopCatalogReply catalog{};
    catalog.currency = 1;
    for (const auto& [entryId, price] : {std::pair{9u, 20.0f}, {14u, 30.0f}, {19u, 4.99f}}) {
        catalog.productIds[catalog.itemCount] = StoreGetProductId(entryId);
        catalog.prices[1][catalog.itemCount++] = price;
    }
    CShopCart cart;
    cart.SetPrices(catalog);
    cart.SetFlags(STORE_FLAG_CAMPAIGN_PAIR | STORE_FLAG_ROOM);
    EXPECT_EQ(cart.GetOfferPrice(19).listPrice, 9.99f);
    cart.Add(9);
    EXPECT_EQ(cart.GetTotal(), 20);
    cart.Add(14);
    EXPECT_EQ(cart.GetTotal(), 40);
    cart.UpdateRegion();
    EXPECT_TRUE(cart.HasLine(7) && cart.IsOnSale(7, true) && !cart.IsOnSale(14, true));
    EXPECT_TRUE(StoreIsAvailable(ConstStoreGetEntry(7)));
    EXPECT_FALSE(StoreIsAvailable(ConstStoreGetEntry(9)) || StoreIsAvailable(ConstStoreGetEntry(17)));
    cart.Remove(14);
    EXPECT_EQ(cart.GetTotal(), 20);
}
