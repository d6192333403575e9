#include "Frame/Controls/CtlEdit.h"
#include "Frame/Controls/CtlPage.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Game/Account/AccountWire.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharCliHero.h"
#include "Game/Char/CharCliService.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Item/ItemCommand.h"
#include "Game/Item/ItemWire.h"
#include "Interface/SkillList.h"
#include "Interface/Talking.h"
#include "Interface/Tour.h"
#include "Realm/Game/Builds.h"
#include "Realm/Game/Capture.h"
#include "Realm/Game/Items.h"
#include "Settings/Pref.h"
#include "Text/ConstSkill.h"
#include "Windows/Skill/GmCtlSkList.h"
#include "Windows/Vendor/VnElementCache.h"
#include "Windows/Vendor/VnFrame.h"
#include "Windows/Vendor/VnIconButton.h"
#include "Windows/Vendor/VnItemPage.h"
#include "Windows/Vendor/VnQuantity.h"
#include "Windows/Vendor/VnTrade.h"
#include "Windows/Vendor/VnUnlock.h"

using VendorDeathTest = InGameDeathTest;

namespace {

using Ids = std::vector<u32>;
using Stock = CVnStockPage;
using Own = CVnOwnItemPage;
constexpr CInGame::Options ROOMY{.dims = {1024, 768}};

FrameId GetVendor() {
    return DialogGetFrame(GetGameView(), DLG_VENDOR);
}
FrameId GetPages() {
    return FrameGetChild(GetVendor(), VN_FRAME_CHILD_PAGES);
}
FrameId Part(i32 code) {  // of the page that is seen
    return FrameGetChild(CtlPageGetPageFrame(GetPages(), CtlPageGetSelectedPage(GetPages())), code);
}
GameStep UntilPages(i32 count) {
    return Until("the pages are there", [=] { return GetVendor() && FrameGetChild(GetPages(), count - 1); });
}
GameStep ChooseTab(i32 page) {
    return Do([=] { ClickOn(FrameGetChild(GetPages(), ~page)); });
}
GameStep Press(i32 code) {
    return Do([=] {
        EXPECT_TRUE(FrameIsEnabled(Part(code))) << code;
        ClickOn(Part(code));
    });
}
GameStep UntilEnabled(i32 code) {
    return Until("the button can be pressed", [=] { return FrameIsEnabled(Part(code)); });
}
GameStep UntilGold(u32 gold) {
    return Until("the gold has changed hands", [=] { return ItemCliGetGold() == gold; });
}

const ItemKind& Kind(std::u16string_view key) {
    for (const ItemKind& kind : GetRealm().world.items)
        if (kind.key == key) return kind;
    std::abort();
}
u32 Count(std::u16string_view key) {
    return GetRealmPlayer().sheet.inventory.Count(Kind(key));
}
u32 Good(std::u16string_view key) {
    for (const ItemPtr& sample : GetRealmPlayer().goods)
        if (sample->kind.key == key) return sample->id;
    return 0;
}
u32 Carried(std::u16string_view key) {
    for (const ItemPtr& item : GetRealmPlayer().sheet.inventory.bags[0].cells)
        if (item && item->kind.key == key) return item->id;
    return 0;
}
u32 PutInPouch(u32 cell, std::u16string_view key, u32 quantity) {
    ItemPtr item = MakeItem({&Kind(key), quantity}, 1);
    const u32 id = item->id;
    ItemDescribe(*GetRealmPlayer().session, *item);
    ItemsPut(GetRealmPlayer(), {1, cell}, std::move(item));
    return id;
}
void SetGold(u32 gold) {
    ItemsAddGold(GetRealmPlayer(), static_cast<i32>(gold - GetRealmPlayer().sheet.inventory.gold));
}

FrameId GetOwnEntry(i32 inventoryCode, u32 itemId) {
    return UiGet(Part(inventoryCode), VN_INVENTORY_MSG_GET_ENTRY, itemId);
}
void PickOwn(i32 inventoryCode, u32 itemId) {  // it may be scrolled out of sight
    FrameNotify(GetOwnEntry(inventoryCode, itemId), CTL_FRAME_LIST_ITEM_NOTIFY_SELECT);
}
u32 GetDetailItem(i32 detailCode) {
    return UiGet(Part(detailCode), VN_ITEM_MSG_GET_ITEM);
}
void TypeQuantity(i32 detailCode, i32 quantityCode, std::u16string_view digits) {
    FrameSetFocus(FrameGetChild(FrameGetChild(Part(detailCode), quantityCode), 0));
    TypeText(digits);
    FrameSetFocus(0);
}

u32 GetQuantity(i32 detailCode) {
    return UiGet(Part(detailCode), VN_ITEM_MSG_GET_QUANTITY);
}

void SetRewardPoints(u32 points) {
    CharMsgStats stats{.statCount = arrsize(stats.stats)};
    for (u32 stat = 0; stat < stats.statCount; ++stat)
        stats.stats[stat] = stat == CHAR_STAT_FACTION_2 ? points : CharCliGetStat(stat);
    ClientReceive(stats);
}
u32 TakeLastChoice() {
    u32 choice = 0;
    while (const auto sent = TakeSent<CharAskChoice>())
        choice = sent->choice;
    return choice;
}

// A service that this person doesn't have, for somebody who has nothing to unlock with.
void Offer(u32 service, u32 value = 0) {
    for (const u32 freeUnlocks : {36, 44})
        ClientReceive(AccountMsgCount{.entry = freeUnlocks, .total = 0});
    SetRewardPoints(0);
    ClientReceive(CharMsgPartner{.agentId = GetRealmAgent(u"Registrar").id});
    ClientReceive(CharMsgService{.service = service, .value = value});
}

}  // namespace

TEST(VnQuantity, StaysAMultipleOfItsStepWithinItsMaximum) {
    const VnQuantity tens{.step = 10, .max = 95, .value = 90};
    for (const auto& [typed, value] : {std::pair{0u, 10u}, {9, 10}, {37, 30}, {97, 90}, {~0u, 90}})
        EXPECT_EQ(tens.Clamp(typed), value) << typed;
    EXPECT_EQ(tens.GetNext(), 95u);
    EXPECT_EQ(tens.GetPrevious(), 80u);
    EXPECT_EQ((VnQuantity{10, 95, 10}.GetPrevious()), 10u);
    EXPECT_EQ((VnQuantity{10, ~0u, ~0u - 5}.GetNext()), ~0u - 5);
    EXPECT_EQ((VnQuantity{.max = 0}.Clamp(1)), 0u);
}

TEST(VnTransactionFailureText, DependsOnTheServiceForNamesOnly) {
    EXPECT_EQ(VnTransactionFailureText(CHAR_TRANSACTION_ACCT_NAME_SET, 2), 58770u);
    EXPECT_EQ(VnTransactionFailureText(CHAR_TRANSACTION_GUILD_REGISTER, 2), 1033u);
    EXPECT_EQ(VnTransactionFailureText(CHAR_TRANSACTION_GUILD_REGISTER, 9), 1087u);
    for (const u32 reason : {0u, 2u, 4u, 20u})
        EXPECT_EQ(VnTransactionFailureText(CHAR_TRANSACTION_BUY, reason), 1084u);
}

TEST_F(VendorDeathTest, TheMerchantSells) {
    static u32 s_price, s_had;
    Play({TalkTo(u"Merchant"), UntilPages(2), Do([] {
              EXPECT_EQ(GetDetailItem(Stock::CHILD_DETAIL), Good(u"Sword"));
              s_price = 2 * Kind(u"Axe").value;
              s_had = Count(u"Axe");
              SetGold(3 * s_price + 1);
          }),
          Until("the gold is counted", [] { return ItemCliGetGold() == 3 * s_price + 1; }), Do([] {
              ClickOn(CtlFrameListGetItemFrameId(Part(Stock::CHILD_LIST), Good(u"Axe")));
              TypeQuantity(Stock::CHILD_DETAIL, 5, u"9");
          }),
          Shot("VendorBuy"), Do([] {
              const FrameId editId = FrameGetChild(FrameGetChild(Part(Stock::CHILD_DETAIL), 5), 0);
              const struct {
                  const char16_t *typed, *shown;
                  u32 quantity;
              } cases[] = {{u"0", u"0", 0}, {u"02", u"02", 2}, {u"9", u"3", 3}, {u"25", u"3", 3}, {u"0", u"0", 0}};
              for (const auto& [typed, shown, quantity] : cases) {
                  FrameSetFocus(0);
                  FrameSetFocus(editId);
                  TypeText(typed);
                  char16_t text[9];
                  CtlEditGetText(editId, arrsize(text), text);
                  EXPECT_EQ(text, std::u16string_view(shown));
                  EXPECT_EQ(GetQuantity(Stock::CHILD_DETAIL), quantity);
                  EXPECT_EQ(FrameIsEnabled(Part(Stock::CHILD_ACCEPT)), quantity > 0);
              }
              CInGame::Get().sent.clear();
              ClickOn(Part(Stock::CHILD_ACCEPT));
              ClickAgainOn(Part(Stock::CHILD_ACCEPT));
              EXPECT_FALSE(TakeSent<CharAskTransact>()) << "he has asked for none";
              FrameSetFocus(0);
              EXPECT_EQ(GetQuantity(Stock::CHILD_DETAIL), 1u) << "as the field shows again";
              TypeQuantity(Stock::CHILD_DETAIL, 5, u"9");
          }),
          Press(Stock::CHILD_ACCEPT), UntilGold(1), Do([] {
              EXPECT_EQ(Count(u"Axe"), s_had + 3);
              EXPECT_FALSE(FrameIsEnabled(Part(Stock::CHILD_ACCEPT)));
              SetGold(s_price);
          }),
          UntilEnabled(Stock::CHILD_ACCEPT), Do([] { GetRealmPlayer().sheet.inventory.gold = 0; }),
          Press(Stock::CHILD_ACCEPT), Until("he refuses", [] { return Part(Stock::CHILD_NOTICE); }),
          Shot("VendorRefusal"), Do([] { FrameDestroy(Part(Stock::CHILD_NOTICE)); }), Press(Stock::CHILD_EXIT),
          Do([] { EXPECT_FALSE(GetVendor()); })},
         ROOMY);
}

TEST_F(VendorDeathTest, TheMerchantBuys) {
    constexpr i32 QUESTION = Own::CHILD_EX;
    const auto toggle = [](u32 bag) {
        return Do([=] { ClickOn(FrameGetChild(FrameGetChild(Part(Own::CHILD_INVENTORY), 0), static_cast<i32>(bag))); });
    };
    const auto entry = [](u32 itemId) { return GetOwnEntry(Own::CHILD_INVENTORY, itemId); };
    static u32 s_gold, s_first, s_third;
    Play({TalkTo(u"Merchant"),
          UntilPages(2),
          Settle(),
          ChooseTab(1),
          Do([] {
              s_gold = ItemCliGetGold();
              PickOwn(Own::CHILD_INVENTORY, Carried(u"Iron"));
              EXPECT_EQ(GetQuantity(Own::CHILD_DETAIL), 20u);
              TypeQuantity(Own::CHILD_DETAIL, 6, u"3");
          }),
          Shot("VendorSell"),
          Press(Own::CHILD_ACCEPT),
          Until("three are sold", [] { return ItemCliGetGold() == s_gold + 3 * Kind(u"Iron").value; }),
          Settle(),
          Do([] { ClickAgainOn(Part(Own::CHILD_ACCEPT)); }),
          Until("the second click counts", [] { return ItemCliGetGold() == s_gold + 6 * Kind(u"Iron").value; }),
          Settle(),
          Do([=] {
              CInGame::Get().sent.clear();
              ClickOn(entry(Carried(u"Iron")));
              ClickAgainOn(entry(Carried(u"Linen")));
              EXPECT_EQ(GetDetailItem(Own::CHILD_DETAIL), Carried(u"Linen"));
              EXPECT_FALSE(TakeSent<CharAskTransact>()) << "that was one click on each";
          }),
          Do([] { PickOwn(Own::CHILD_INVENTORY, Carried(u"Linen")); }),
          Press(Own::CHILD_ACCEPT),
          Until("the next one is selected", [] { return GetDetailItem(Own::CHILD_DETAIL) == Carried(u"Feather"); }),
          Settle(),
          Do([] {
              PickOwn(Own::CHILD_INVENTORY, Carried(u"Iron"));
              ClientReceive(ItemMsgGone{.itemId = Carried(u"Iron")});
              CInGame::Get().sent.clear();
              EXPECT_TRUE(FrameIsEnabled(Part(Own::CHILD_ACCEPT)));
              DoubleClickOn(Part(Own::CHILD_ACCEPT));
              DoubleClickOn(GetOwnEntry(Own::CHILD_INVENTORY, GetDetailItem(Own::CHILD_DETAIL)));
              EXPECT_FALSE(TakeSent<CharAskTransact>()) << "they were meant for the iron";
          }),
          toggle(0),
          Do([] {
              EXPECT_FALSE(PrefGetFlag(PREF_FLAG_VENDOR_BAG1));
              EXPECT_FALSE(FrameIsShown(Part(Own::CHILD_DETAIL)));
              EXPECT_FALSE(FrameIsEnabled(Part(Own::CHILD_ACCEPT)));
          }),
          toggle(VN_BAG_EQUIPMENT),
          Do([] {}, 60),  // until she can have seen what is selected now
          Press(Own::CHILD_ACCEPT),
          Do([] {
              ASSERT_TRUE(Part(QUESTION)) << "it is worn";
              s_gold = ItemCliGetGold();
              ClickOn(FrameGetChild(Part(QUESTION), DLG_MSG_CHILD_BTN_6));
          }),
          Until("the weapon is sold", [] { return ItemCliGetGold() > s_gold; }),
          Do([] {
              s_third = PutInPouch(2, u"Feather", 1);
              s_first = PutInPouch(0, u"Linen", 1);
          }),
          Until("both are listed", [=] { return entry(s_third) && entry(s_first); }),
          Do([=] {
              const FrameId pouchId = FrameGetParent(entry(s_first));
              EXPECT_EQ(FrameGetRelative(pouchId, FRAME_REL_CHILD_NEXT, entry(s_first)), entry(s_third));
          })},
         ROOMY);
}

TEST_F(VendorDeathTest, TheTraderDealsAtQuotedPrices) {
    enum : i32 { BUY = 1, ASK_PRICE = 14, NOTICE = 15, LIST = 18, ASK_OFFER = 2, SELL = 3, INVENTORY = 6 };
    static u32 s_gold;
    Play({TalkTo(u"Trader"),
          UntilPages(2),
          UntilEnabled(ASK_PRICE),
          Shot("VendorTrader"),
          Do([] {
              CharCliTransact(CHAR_TRANSACTION_BUY, 0, {}, {}, 0, {}, {});
              CInGame::Get().sent.clear();
              ClickOn(Part(ASK_PRICE));
              EXPECT_FALSE(TakeSent<CharAskQuote>()) << "a deal waits";
              ClientReceive(CharMsgDone{.service = CHAR_TRANSACTION_BUY});
          }),
          Press(ASK_PRICE),
          UntilEnabled(BUY),
          Shot("VendorQuote"),
          Do([] {
              s_gold = ItemCliGetGold();
              ClickOn(CtlFrameListGetItemFrameId(Part(LIST), Good(u"Wood")));
              EXPECT_TRUE(TakeSent<CharAskTransactCancel>());
              EXPECT_FALSE(FrameIsEnabled(Part(BUY)));
          }),
          Press(ASK_PRICE),
          UntilEnabled(BUY),
          Press(BUY),
          UntilEnabled(ASK_PRICE),
          Do([] {
              EXPECT_EQ(Count(u"Wood"), 10u);
              EXPECT_EQ(ItemCliGetGold(), s_gold - 20 * Kind(u"Wood").value);

              constexpr u32 SOLD_OUT = 10;
              ClickOn(Part(ASK_PRICE));
              ClientReceive(CharMsgQuote{.itemId = Good(u"Iron"), .price = 1});
              EXPECT_FALSE(FrameIsEnabled(Part(BUY))) << "it didn't ask for that";
              ClientReceive(CharMsgRefused{.service = CHAR_TRANSACTION_TRADE_BUY, .reason = SOLD_OUT});
              EXPECT_FALSE(CtlFrameListGetItemFrameId(Part(LIST), Good(u"Wood")));
              FrameDestroy(Part(NOTICE));
          }),
          ChooseTab(1),
          Do([] {
              EXPECT_FALSE(FrameIsShown(GetOwnEntry(INVENTORY, Carried(u"Axe"))));
              PickOwn(INVENTORY, Carried(u"Feather"));
              EXPECT_FALSE(FrameIsEnabled(Part(ASK_OFFER))) << "less than a batch";
              PickOwn(INVENTORY, Carried(u"Linen"));
              s_gold = ItemCliGetGold();
          }),
          Press(ASK_OFFER),
          UntilEnabled(SELL),
          Shot("VendorOffer"),
          Press(SELL),
          Until("he pays", [] { return ItemCliGetGold() == s_gold + 10 * Kind(u"Linen").value; }),
          Do([] {
              EXPECT_EQ(Count(u"Linen"), 2u);
              EXPECT_FALSE(FrameIsEnabled(Part(ASK_OFFER)));
              PickOwn(INVENTORY, Carried(u"Iron"));
          }),
          Press(ASK_OFFER),
          UntilEnabled(SELL),
          Do([] {
              CInGame::Get().sent.clear();
              FrameClose(GetVendor());
              EXPECT_TRUE(TakeSent<CharAskTransactCancel>());
          })},
         ROOMY);
}

TEST_F(VendorDeathTest, TheCrafterTakesTheSmallestStacksFirst) {
    static Ids s_stacks;
    Play({TalkTo(u"Crafter"), UntilPages(1), Do([] {
              s_stacks = {PutInPouch(0, u"Linen", 1), PutInPouch(1, u"Linen", 1), Carried(u"Linen"),
                          Carried(u"Feather")};
              PutInPouch(2, u"Linen", 30);
              PutInPouch(3, u"Feather", 30);
          }),
          Until("it counts them", [] { return ElementCacheTotal(ItemCliGetElement(Carried(u"Linen"))) == 44; }), Do([] {
              TypeQuantity(Stock::CHILD_DETAIL, 6, u"9");
              EXPECT_EQ(GetQuantity(Stock::CHILD_DETAIL), 4u);
          }),
          Shot("VendorCraft"), Do([] {
              CtlFrameListSelect(Part(Stock::CHILD_LIST), Good(u"LeatherChest"));
              EXPECT_FALSE(FrameIsEnabled(Part(Stock::CHILD_ACCEPT))) << "she has no leather";
              CtlFrameListSelect(Part(Stock::CHILD_LIST), Good(u"ClothHead"));
          }),
          Press(Stock::CHILD_ACCEPT), Until("it is made", [] { return Count(u"ClothHead") == 1; }), Do([] {
              const auto order = TakeSent<CharAskTransactParts>();
              ASSERT_TRUE(order);
              EXPECT_EQ(Ids(order->give, order->give + order->giveCount), s_stacks);
          }),
          Until("the rest is counted", [] { return ElementCacheTotal(ItemCliGetElement(Carried(u"Linen"))) == 34; }),
          TalkTo(u"Merchant"), UntilPages(2), TalkTo(u"Crafter"),
          Until("the window is another", [] { return GetVendor() && !FrameGetChild(GetPages(), 1); })},
         ROOMY);
}

TEST_F(VendorDeathTest, TheCollectorWantsHisTrophies) {
    enum : i32 { MISSING = 1, EXCHANGE = 6 };
    static u32 s_axes, s_single, s_many;
    Play({TalkTo(u"Collector"), Until("she has a quest and goods", [] { return GetAnswers().size() == 2; }), Settle(),
          Do([] { ClickOn(GetAnswers()[1]); }), UntilPages(1), Shot("VendorCollector"), Do([] {
              EXPECT_TRUE(FrameIsShown(Part(MISSING)));
              EXPECT_FALSE(FrameIsEnabled(Part(EXCHANGE)));
              s_axes = Count(u"Axe");
              s_single = Carried(u"Tusk");
              s_many = PutInPouch(0, u"Tusk", 7);
          }),
          UntilEnabled(EXCHANGE), Press(EXCHANGE), Until("she gives", [] { return Count(u"Axe") > s_axes; }), Do([] {
              const auto deal = TakeSent<CharAskTransactParts>();
              ASSERT_TRUE(deal);
              EXPECT_EQ(Ids(deal->give, deal->give + deal->giveCount), (Ids{s_single, s_many}));
              EXPECT_EQ(Ids(deal->giveQuantities, deal->giveQuantities + deal->giveCount), (Ids{1, 2}));
          })},
         ROOMY);
}

TEST_F(VendorDeathTest, TheTrainerTeachesASkill) {
    enum : i32 { LEARN, LIST = 3 };
    static u32 s_skill, s_gold;
    Play({TalkTo(u"Trainer"), UntilPages(1), Do([] {
              s_gold = ItemCliGetGold();
              while (!BuildCanLearn(GetRealmPlayer(), s_skill) || CaptureHas(GetRealm().world, s_skill))
                  ++s_skill;
              FrameSendMsg(Part(LIST), GM_CTL_SKILL_LIST_MSG_SELECT, s_skill);
          }),
          Shot("VendorTrainer"), Do([] {
              CharCliTransact(CHAR_TRANSACTION_BUY, 0, {}, {}, 0, {}, {});
              ClickOn(Part(LEARN));  // doesn't go out while that one waits
              EXPECT_TRUE(FrameIsEnabled(Part(LEARN)));
              ClientReceive(CharMsgDone{.service = CHAR_TRANSACTION_BUY});
          }),
          UntilEnabled(LEARN), DoubleClick([] { return FindSkillEntry(Part(LIST), s_skill); }),
          Until("she knows it", [] { return CharCliIsSkillLearned(s_skill); }), Do([] {
              EXPECT_EQ(ItemCliGetGold(), s_gold - 50);
              EXPECT_EQ(GmCtlSkListGetSelection(Part(LIST)).skillId, s_skill);  // still: one more click buys nothing
              EXPECT_TRUE(GmCtlSkListGetSelection(Part(LIST)).flags & GM_SK_ENTRY_KNOWN);
              EXPECT_FALSE(FrameIsEnabled(Part(LEARN)));
              while (s_skill < SKILLS && !BuildCanLearn(GetRealmPlayer(), s_skill))
                  ++s_skill;
              FrameSendMsg(Part(LIST), GM_CTL_SKILL_LIST_MSG_SELECT, s_skill);
          }),
          UntilEnabled(LEARN), Do([] { SetGold(59); }),
          Until("the next one costs more", [] { return ItemCliGetGold() == 59 && !FrameIsEnabled(Part(LEARN)); })},
         ROOMY);
}

TEST_F(VendorDeathTest, AnEliteSkillCostsMoreToUnlock) {
    enum : i32 { UNLOCK = 1, LIST = 4, FILTER_THIRD = 10 };
    constexpr u32 SERVICE = CHAR_TRANSACTION_UNLOCK_SKILL, PLAIN = 1, UNLOCKED = 2;
    static u32 s_elite;
    const auto canUnlock = [](u32 skill) {
        FrameSendMsg(Part(LIST), GM_CTL_SKILL_LIST_MSG_SELECT, skill);
        return FrameIsEnabled(Part(UNLOCK));
    };
    Play({Do([] { Offer(SERVICE); }), Press(FILTER_THIRD), Do([=] {
              EXPECT_EQ(TakeLastChoice(), VnChoice(SERVICE, 3 << 16));
              while (!(ConstSkillGetData(s_elite).flags & SKILLFLAG_ELITE))
                  ++s_elite;
              ClientReceive(
                  CharMsgList{.valueCount = 1, .values = {UNLOCKED}, .priceCount = 3, .prices = {PLAIN, 0, s_elite}});
              ClientReceive(CharMsgOffer{.service = SERVICE});
              SetRewardPoints(2999);
              EXPECT_TRUE(canUnlock(PLAIN));
              EXPECT_FALSE(canUnlock(UNLOCKED));
              EXPECT_FALSE(canUnlock(s_elite));
          }),
          Shot("VendorUnlockSkill"), Do([=] {
              SetRewardPoints(3000);
              ClickOn(Part(UNLOCK));
              EXPECT_EQ(TakeLastChoice(), VnChoice(SERVICE, s_elite));
              ClientReceive(AccountMsgUnlocked{.kind = ACCOUNT_UNLOCK_SKILL, .unlock = s_elite});
              ClientReceive(CharMsgDone{.service = SERVICE});
              EXPECT_FALSE(canUnlock(s_elite));
              EXPECT_TRUE(canUnlock(PLAIN));
          })},
         ROOMY);
}

TEST_F(VendorDeathTest, ATraderOfRunesSortsThemByProfession) {
    enum : i32 { FILTER_ANY = 13, LIST = 18 };
    static u32 s_own, s_common;
    Play({Do([] {
              s_own = Carried(u"LeatherHead");
              s_common = Carried(u"Iron");
              ClientReceive(CharMsgService{.service = CHAR_TRANSACTION_TRADE_BUY, .words = {VN_TRADER_RUNES, 0}});
              ClientReceive(
                  CharMsgList{.valueCount = 2, .values = {s_common, s_own}, .priceCount = 2, .prices = {0, 5}});
              ClientReceive(CharMsgOffer{.service = CHAR_TRANSACTION_TRADE_BUY});
              EXPECT_EQ(VnListGetSelection(Part(LIST)), s_own);
              EXPECT_FALSE(CtlFrameListIsItemShown(Part(LIST), s_common));
          }),
          Shot("VendorRunes"), Press(FILTER_ANY), Do([] {
              EXPECT_TRUE(CtlFrameListIsItemShown(Part(LIST), s_common));
              EXPECT_FALSE(CtlFrameListIsItemShown(Part(LIST), s_own));
              EXPECT_TRUE(VnTraderBuys(VN_TRADER_DYES, Carried(u"RedDye")));
              EXPECT_FALSE(VnTraderBuys(VN_TRADER_RARE_MATERIALS, s_common));
              EXPECT_FALSE(VnTraderBuys(VN_TRADER_RUNES, s_common));
          })},
         ROOMY);
}

TEST_F(VendorDeathTest, SurvivesOffersThatMakeNoSense) {
    Play({Do([] {
              for (u32 service = 0; service < CHAR_TRANSACTIONS; ++service) {
                  for (u32 times = 0; times < 2; ++times) {
                      const CharMsgList list{.valueCount = 4, .values = {3000, 0, 1, 1}, .priceCount = 4};
                      ClientReceive(list);
                      ClientReceive(CharMsgService{.service = service, .factor = 1e8f});
                      ClientReceive(list);
                      ClientReceive(CharMsgOffer{.service = service});
                      ClientReceive(CharMsgRefused{.service = service, .reason = 10});
                      ClientReceive(CharMsgDone{.service = service});
                  }
              }
              ASSERT_TRUE(GetVendor());
              FrameSetSize(GetVendor(), {60, 60});
          }),
          Do([] { FrameClose(GetVendor()); })});
}

TEST_F(VendorDeathTest, CustomisingCanBeTriedAgain) {
    Play({Do([] {
              for (const ItemPtr& item : GetRealmPlayer().sheet.inventory.bags[0].cells) {
                  if (!item || item->id != Carried(u"Axe")) continue;
                  item->owner = u"Anna";  // it is grey
                  ItemDescribe(*GetRealmPlayer().session, *item);
              }
              Offer(CHAR_TRANSACTION_CUSTOMIZE, ItemCliGetGold() + 1);
          }),
          Shot("VendorCustomize"), Do([] {
              EXPECT_TRUE(GetDetailItem(Own::CHILD_DETAIL));
              EXPECT_FALSE(FrameIsEnabled(Part(Own::CHILD_ACCEPT)));
              SetGold(ItemCliGetGold() + 1);
          }),
          UntilEnabled(Own::CHILD_ACCEPT), Press(Own::CHILD_ACCEPT),
          Until("the realm refuses", [] { return Part(Own::CHILD_NOTICE); }), Do([] {
              const auto order = TakeSent<CharAskTransact>();
              ASSERT_TRUE(order);
              EXPECT_EQ(order->goldGiven, ItemCliGetGold());
              EXPECT_EQ(order->give[0], GetDetailItem(Own::CHILD_DETAIL));
              EXPECT_TRUE(FrameIsEnabled(Part(Own::CHILD_ACCEPT)));
          })},
         ROOMY);
}

TEST_F(VendorDeathTest, AnUpgradeIsUnlockedWithPointsOrForFree) {
    enum : i32 { SUMMARY, UNLOCK, DETAIL = 4, LIST, FILTER_SWORDS = 10 };
    constexpr u32 SERVICE = CHAR_TRANSACTION_UNLOCK_ITEM, FREE_UPGRADES = 36, SWORD = 27;
    static u32 s_locked, s_unlocked;
    const auto describe = [](u32 cost) {
        const ItemPtr item = MakeItem({&Kind(u"Hilt"), 1}, 1);
        ItemDescribe(*GetRealmPlayer().session, *item);
        ItemMsgDetail detail{};
        detail.itemId = item->id;
        detail.modifiers[detail.modifierCount++] = ITEM_MODIFIER_KIND << ITEM_MODIFIER_CODE_SHIFT | SWORD;
        detail.modifiers[detail.modifierCount++] = ITEM_MODIFIER_UNLOCK_COST << ITEM_MODIFIER_CODE_SHIFT | cost;
        ItemGetName(item->kind).CopyTo(detail.name);
        RealmSay(detail);
        return item->id;
    };
    const auto pick = [](u32 itemId) {
        ClickOn(FrameGetChild(FrameGetChild(CtlFrameListGetItemFrameId(Part(LIST), 0), 1), static_cast<i32>(itemId)));
    };
    Play({Do([] { Offer(SERVICE); }), Press(FILTER_SWORDS), Do([=] {
              EXPECT_EQ(TakeLastChoice(), VnChoice(SERVICE, SWORD));
              s_locked = describe(1000);
              s_unlocked = describe(0);
              RealmSay(CharMsgList{.valueCount = 4, .values = {s_locked, 99999, Carried(u"Iron"), s_unlocked}});
              RealmSay(CharMsgOffer{.service = SERVICE});
          }),
          Until("they are listed", [] { return !CtlFrameListIsEmpty(Part(LIST)); }), Settle(), Do([=] {
              pick(s_locked);
              for (const u32 points : {1000, 999}) {
                  SetRewardPoints(points);
                  EXPECT_EQ(FrameIsEnabled(Part(UNLOCK)), points == 1000);
              }
              ClientReceive(AccountMsgCount{.entry = FREE_UPGRADES, .total = 2});
          }),
          Shot("VendorUnlockItem"), Do([] {
              EXPECT_TRUE(FrameIsShown(Part(SUMMARY)));
              ClickOn(Part(UNLOCK));
              const auto order = TakeSent<CharAskTransactParts>();
              ASSERT_TRUE(order);
              EXPECT_EQ(order->receive[0], s_locked);
              EXPECT_FALSE(FrameIsEnabled(Part(UNLOCK)));
              ClientReceive(CharMsgDone{.service = SERVICE});
              EXPECT_TRUE(FrameIsEnabled(Part(UNLOCK)));
              ClientReceive(CharMsgUnlockItem{.itemId = s_locked, .entry = s_unlocked});
              EXPECT_EQ(GetDetailItem(DETAIL), s_unlocked);
              EXPECT_FALSE(FrameIsEnabled(Part(UNLOCK)));
          })},
         ROOMY);
}

TEST_F(VendorDeathTest, AHeroIsUnlockedOnce) {
    enum : i32 { LIST = 3, UNLOCK };
    constexpr u32 SERVICE = CHAR_TRANSACTION_UNLOCK_HERO, HERO = 2;
    Play({Do([] {
              Offer(SERVICE);
              const u32 looks = CharCliHeroFind(HERO)->appearance;
              ClientReceive(CharMsgHeroData{.hero = HERO, .level = 6, .primary = 1, .appearance = looks});  // locked
              ClientReceive(CharMsgList{.valueCount = 3, .values = {HERO, 3, HERO}});
              ClientReceive(CharMsgOffer{.service = SERVICE});
              EXPECT_EQ(CtlFrameListGetItems(Part(LIST)).Count(), 2u);
              EXPECT_FALSE(FrameIsEnabled(Part(UNLOCK)));
              SetRewardPoints(6000);
          }),
          Shot("VendorUnlockHero"), Do([] {
              ClickOn(Part(UNLOCK));
              EXPECT_EQ(TakeLastChoice(), VnChoice(SERVICE, HERO));
              ClientReceive(CharMsgRefused{.service = CHAR_TRANSACTION_UNLOCK_ITEM});
              EXPECT_FALSE(FrameIsEnabled(Part(UNLOCK))) << "that was for another page";
              ClientReceive(CharMsgDone{.service = SERVICE});
              EXPECT_FALSE(FrameIsEnabled(Part(UNLOCK)));
          })},
         ROOMY);
}

TEST_F(VendorDeathTest, TheAccountsNameMustBeTyped) {
    enum : i32 { LIST = 1, CONFIRM = 3, DIALOG = 4, DIALOG_CONFIRM = 2 };
    Play({Do([] { Offer(CHAR_TRANSACTION_ACCT_NAME_SET); }), Do([] { CtlFrameListSelect(Part(LIST), 1); }),
          Press(CONFIRM), Do([] { TypeText(u"Bjarne Stonehan"); }), Shot("VendorAccountName"), Do([] {
              const FrameId confirmId = FrameGetChild(Part(DIALOG), DIALOG_CONFIRM);
              EXPECT_FALSE(FrameIsEnabled(confirmId));
              TypeText(u"d");
              ClickOn(confirmId);
              const auto wish = TakeSent<CharAskServiceName>();
              ASSERT_TRUE(wish);
              EXPECT_EQ(std::u16string(wish->name), u"Bjarne Stonehand");
              EXPECT_FALSE(FrameIsEnabled(Part(CONFIRM)));
              ClientReceive(CharMsgDone{.service = CHAR_TRANSACTION_ACCT_NAME_SET});
              EXPECT_FALSE(GetVendor());
          })},
         ROOMY);
}

TEST_F(VendorDeathTest, ABagThatIsMovedTakesItsGroupAlong) {
    static u32 s_feather;
    const auto isListed = [] {
        const FrameId entryId = GetOwnEntry(Own::CHILD_INVENTORY, s_feather);
        return entryId && FrameIsShown(FrameGetParent(entryId));
    };
    const auto isOffered = [](i32 bag) {
        return FrameIsEnabled(FrameGetChild(FrameGetChild(Part(Own::CHILD_INVENTORY), 0), bag));
    };
    Play({TalkTo(u"Merchant"), UntilPages(2), Settle(), ChooseTab(1),
          Do([] { s_feather = PutInPouch(0, u"Feather", 5); }), Until("it is listed", isListed), Do([] {
              PickOwn(Own::CHILD_INVENTORY, s_feather);
              TypeQuantity(Own::CHILD_DETAIL, 6, u"3");
              ItemCliExchangeBags(1, 2);
          }),
          Until("the pouch has moved", [] { return ItemCliGetBagId(2) != 0; }), Do([=] {
              EXPECT_EQ(GetDetailItem(Own::CHILD_DETAIL), s_feather);
              EXPECT_EQ(GetQuantity(Own::CHILD_DETAIL), 3u);
              EXPECT_TRUE(isListed());
              EXPECT_FALSE(isOffered(1));
              EXPECT_TRUE(isOffered(2));
              ClickOn(FrameGetChild(FrameGetChild(Part(Own::CHILD_INVENTORY), 0), 2));
              EXPECT_FALSE(isListed());
          })},
         ROOMY);
}

TEST_F(VendorDeathTest, EachClickIntoTheQuantityBeginsANewNumber) {
    static u32 s_gold;
    const auto click = [] { ClickOn(FrameGetChild(FrameGetChild(Part(Own::CHILD_DETAIL), 6), 0)); };
    const auto type = [=](std::u16string_view digits, u32 quantity) {
        return Do([=] {
            click();
            TypeText(digits);
            EXPECT_EQ(GetQuantity(Own::CHILD_DETAIL), quantity);
        });
    };
    const GameStep sell = Do([] {
        s_gold = ItemCliGetGold();
        ClickOn(Part(Own::CHILD_ACCEPT));
    });
    const GameStep untilSold = Until("they are sold", [] { return ItemCliGetGold() > s_gold; });
    Play({TalkTo(u"Merchant"), UntilPages(2), Settle(), ChooseTab(1),
          Do([] { PickOwn(Own::CHILD_INVENTORY, Carried(u"Iron")); }), type(u"3", 3), sell, untilSold, Settle(),
          type(u"5", 5), Do([] { PickOwn(Own::CHILD_INVENTORY, Carried(u"Linen")); }), type(u"2", 2)},
         ROOMY);
}

TEST_F(VendorDeathTest, ALateAnswerLeavesTheQuantityThatIsBeingTyped) {
    static u32 s_gold;
    const auto sellThreeAnd = [](void (*goOn)()) {
        return Do([=] {
            s_gold = ItemCliGetGold();
            PickOwn(Own::CHILD_INVENTORY, Carried(u"Iron"));
            FrameSetFocus(0);
            TypeQuantity(Own::CHILD_DETAIL, 6, u"3");
            ClickOn(Part(Own::CHILD_ACCEPT));
            ClickOn(FrameGetChild(FrameGetChild(Part(Own::CHILD_DETAIL), 6), 0));  // selects what stands there
            goOn();
        });
    };
    const GameStep untilSold = Until("three are sold", [] { return ItemCliGetGold() > s_gold; });
    Play({TalkTo(u"Merchant"), UntilPages(2), Settle(), ChooseTab(1), sellThreeAnd([] {}), untilSold, Settle(), Do([] {
              TypeText(u"5");
              EXPECT_EQ(GetQuantity(Own::CHILD_DETAIL), 5u) << "of 17";
          }),
          sellThreeAnd([] { PressKey(KEY_BACKSPACE); }), untilSold, Settle(), Do([] {
              EXPECT_FALSE(FrameIsEnabled(Part(Own::CHILD_ACCEPT))) << "the field is empty";
              TypeText(u"4");
              EXPECT_EQ(GetQuantity(Own::CHILD_DETAIL), 4u) << "of 14";
              EXPECT_TRUE(FrameIsEnabled(Part(Own::CHILD_ACCEPT)));
          })},
         ROOMY);
}
