#include "Event/ProgramRun.h"
#include "Net/NetShop.h"

#include "Net/AuthWire.h"
#include "Net/FileRealm.h"
#include "Net/MessageTest.h"
#include "Net/NetCharacter.h"
#include "Net/NetGame.h"
#include "Net/NetLogin.h"
#include "Net/RealmTest.h"

namespace {

constexpr u32 CAMPAIGN = 2, SLOT = 3, EXPANSION = 21, RENAME = 36;
constexpr char CATALOG[] = R"(
Currency = 2  ; with a comma
[2]
Prices = 20.00, 20.00, 18.00, 15.00
Access = 0x12
[21]
Prices = 15.00, 15.00, 12.99, 11.00
Rights = 0x20000
Needs = 0x7
[3]
Prices = 4.99, 4.99, 4.49, 2.99
Feature = 1
Most = 9
[36]
Prices = 1.00, 1.00, 1.00, 1.00
Feature = 89
Most = 9
)";
constexpr const char16_t* ANNA = u"anna@example.org";

void LogIn(CTestClient& client) {
    client.Do([] { NetGameClientPortalLogin(ANNA, u"secret7", nullptr); });
    EXPECT_EQ(client.Wait<NetLogin>(NET_EVENT_LOGIN).result, u32{NET_SUCCESS});
}

NetShopCheckoutReply Buy(CTestClient& client, std::vector<u32> products, std::vector<u32> quantities) {
    client.Do(
        [&] { NetGameClientShopCheckout(static_cast<u32>(products.size()), products.data(), quantities.data()); });
    return client.Wait<NetShopCheckoutReply>(NET_EVENT_SHOP_CHECKOUT);
}

u32 CountSlots(CTestClient& client) {
    return client.Ask<u32>([] { return NetGameClientAccountGetFeature(FEATURE_SLOTS); });
}

u32 Rename(CTestClient& client, const char16_t* oldName, const char16_t* newName) {
    client.Do([=] { NetGameClientCharacterPaidRename(oldName, newName); });
    return client.Wait<NetCharacterRenamed>(NET_EVENT_CHARACTER_PAID_RENAME).result;
}

void BuyAndStartAgain() {
    const CTestFolder folder;
    const std::u16string path = folder.In("Accounts.txt");
    CTestRealm realm;
    realm.accounts.Load(u"", path.c_str());
    realm.accounts.Add(ANNA).characters = {{u"Anna Reed", {}}};
    EXPECT_TRUE(realm.catalog.Load(CATALOG));
    realm.Start();
    CTestClient client;
    LogIn(client);

    client.Do([] {  // a visit that was given up before the store had answered leaves the next one alone
        NetGameClientShopInit();
        NetGameClientShopEnd();
        NetGameClientShopInit();
    });
    EXPECT_EQ(client.Wait<NetShopStarted>(NET_EVENT_SHOP_STARTED).error, u32{NET_SUCCESS});

    client.Do([] {
        NetGameClientShopCatalog();
        for (u32 number = 0; number < 100; ++number)  // answers to another question don't count
            ReceiveMessage(AuthShopStarted{.transaction = number, .error = 1, .portalCode = 1}, MSG_CHANNEL_AUTH);
    });
    const auto catalog = client.Wait<NetShopCatalogReply>(NET_EVENT_SHOP_CATALOG);
    EXPECT_EQ(catalog.itemCount, 4u);
    EXPECT_EQ(catalog.productIds[2], SLOT);
    EXPECT_EQ(catalog.prices[catalog.currency][2], 4.49f);
    EXPECT_EQ(Buy(client, {SLOT, CAMPAIGN}, {1, 1}).portalCode, u32{ORDER_TOO_MANY});
    EXPECT_EQ(Rename(client, u"Anna Reed", u"Anna Oak"), u32{NET_ERR_NO_RENAMES});

    const NetShopCheckoutReply receipt = Buy(client, {SLOT, EXPANSION, RENAME}, {2, 1, 1});
    EXPECT_EQ(receipt.error, u32{NET_SUCCESS});
    EXPECT_EQ(receipt.order, 1);
    EXPECT_EQ(receipt.amounts[4], 22.97f);
    EXPECT_EQ(CountSlots(client), 8u);

    CAccounts kept;  // the receipt comes when the file is written
    kept.Load(path.c_str(), u"");
    const Holdings expected{0x3F, 0x20000, {{FEATURE_SLOTS, 8}, {FEATURE_RENAMES, 1}}};
    EXPECT_TRUE(kept.Find(ANNA) && kept.Find(ANNA)->holdings == expected && kept.Find(ANNA)->orders == 1);

    EXPECT_EQ(Rename(client, u"Anna Reed", u"x"), u32{NET_ERR_NAME_REFUSED});  // which uses nothing up
    client.Do([] { NetGameClientCharacterPlay(u"Anna Reed"); });
    EXPECT_EQ(client.Wait<NetCharacterPlayed>(NET_EVENT_CHARACTER_PLAYED).result, u32{NET_SUCCESS});
    EXPECT_EQ(Rename(client, u"Anna Reed", u"Anna Oak"), u32{NET_SUCCESS});
    client.Do([] { NetGameClientGameRequest({.kind = NET_GAME_RETURN_POINT}); });  // she is still chosen
    EXPECT_NE(client.Wait<NetGameGranted>(NET_EVENT_GAME_GRANTED).result, u32{NET_ERR_CHARACTER_UNKNOWN});
    EXPECT_EQ(Rename(client, u"Anna Oak", u"Anna Elm"), u32{NET_ERR_NO_RENAMES});
    EXPECT_EQ(Buy(client, {SLOT}, {1}).order, 2);
}

void BuyWithoutAFile() {
    CTestRealm realm;
    realm.accounts.Load(u"", u"/dev/null/Accounts.txt");
    EXPECT_TRUE(realm.catalog.Load(CATALOG));
    realm.Start();
    CTestClient client;
    LogIn(client);
    EXPECT_EQ(Buy(client, {SLOT}, {1}).portalCode, u32{ORDER_NOT_KEPT});
    LogIn(client);
    EXPECT_EQ(CountSlots(client), 6u);
}

}  // namespace

TEST(ShopDeathTest, WhatIsBoughtIsKeptAndCanBeUsed) {
    EXPECT_RUN(BuyAndStartAgain());
}

TEST(ShopDeathTest, SellsNothingThatCannotBeKept) {
    EXPECT_RUN(BuyWithoutAFile());
}

TEST(Shop, GivesAllOfAnOrderOrNothing) {
    CCatalog catalog;
    ASSERT_TRUE(catalog.Load(CATALOG));
    const struct {
        std::vector<OrderLine> order;
        EOrderFault fault;
    } CASES[] = {
        {{}, ORDER_MALFORMED},
        {{{SLOT, 1}, {RENAME, 0}}, ORDER_MALFORMED},
        {{{SLOT, 1}, {77, 1}}, ORDER_NOT_SOLD},
        {{{SLOT, 5}, {SLOT, 5}}, ORDER_TOO_MANY},
        {{{SLOT, 1}, {SLOT, 0xFFFFFFFF}}, ORDER_TOO_MANY},
        {{{CAMPAIGN, 2}}, ORDER_TOO_MANY},
        {{{CAMPAIGN, 1}, {CAMPAIGN, 1}}, ORDER_TOO_MANY},
        {{{SLOT, 1}, {EXPANSION, 1}}, ORDER_NEEDS_CAMPAIGN},
        {{{EXPANSION, 1}, {CAMPAIGN, 1}, {SLOT, 9}}, ORDER_POSSIBLE},
    };
    for (const auto& test : CASES) {
        SCOPED_TRACE(&test - CASES);
        Holdings holdings;
        u64 cents = 0;
        EXPECT_EQ(catalog.Sell(test.order, &holdings, &cents), test.fault);
        EXPECT_TRUE(holdings == (test.fault ? Holdings{} : Holdings{0x12, 0x20000, {{FEATURE_SLOTS, 9}}}));
        EXPECT_EQ(cents, test.fault ? 0u : 1299u + 1800 + 9 * 449);
    }
}

TEST(Shop, StaysClosedWithADamagedCatalog) {
    const std::string prices = "Prices = 1.00, 1.00, 1.00, 1.00\n", good = "[1]\nFeature = 1\n" + prices;
    std::string tooMany;
    for (u32 id = 0; id <= NET_SHOP_ITEMS; ++id)
        tooMany += "[" + std::to_string(id) + "]\nFeature = 1\n" + prices;
    for (const std::string& text :
         {"Currency = 4\n" + good, "Promotions = 0x10\n" + good, prices + good, good + good, tooMany, good + "[2",
          good + "[]", good + "Most = -1", good + "Most = 4294967296", good + "Colour = 1",
          good + "Prices = 1.00, 1.00, 1.00", good + "Prices = 1.5, 1.00, 1.00, 1.00",
          good + "Prices = 1.00, 1.00, 1.00, 1.00, 1.00", good + "[2]\nFeature = 2", good + "[2]\n" + prices}) {
        CCatalog catalog;
        EXPECT_TRUE(catalog.Load(good) && catalog.IsOpen());
        EXPECT_FALSE(catalog.Load(text) || catalog.IsOpen()) << text;
    }
}
