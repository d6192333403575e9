#include "Base/Math.h"
#include "Game/Account/AccountWire.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharConst.h"
#include "Realm/Game/Builds.h"
#include "Realm/Game/Capture.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Services.h"
#include "Realm/Game/Talk.h"
#include "Realm/Realm.h"

// Merchants, traders, crafters, collectors, trainers and stylists.

namespace {

constexpr u32 MARKUP = 2;  // who sells asks so much more than he would pay
constexpr std::u16string_view TRADER = u"Trader", STYLIST = u"Stylist";

// ---- Goods ----

// Samples stay with the player, because his client's windows may go on showing them.
const Item& ShowSample(Player& player, const Stack& stack) {
    std::vector<ItemPtr>& goods = player.goods;
    const auto isSame = [&](const ItemPtr& item) {
        return &item->kind == stack.kind && item->quantity == stack.quantity;
    };
    if (const auto known = std::ranges::find_if(goods, isSame); known != goods.end()) return **known;
    ItemDescribe(*player.session, *goods.emplace_back(MakeItem(stack, player.sheet.build.primary)));
    return *goods.back();
}

const ItemKind* FindGood(const Player& player, u32 itemId) {
    for (const ItemPtr& sample : player.goods)
        if (sample->id == itemId && std::ranges::count(TalkGetPartner(player)->goods, &sample->kind, &Stack::kind))
            return &sample->kind;
    return nullptr;
}

// What he asks of this player. The merchant's page rounds in the same way.
u32 GetAskingPrice(const Player& player, u32 value) {
    return MathRoundToUnsigned(static_cast<f32>(value) * ServiceGetFactor(player) * MARKUP);
}

// What a trader deals in, and how much of it at once: his client must know, too.
enum ETrade : u32 { TRADE_DYES = 10, TRADE_MATERIALS = 11, TRADE_RUNES = 257, TRADE_RARE_MATERIALS = 258 };
u32 GetTrade(const Person& trader) {
    return trader.section->Number(u"Deals", TRADE_MATERIALS);
}
u32 GetBatch(const Person& trader) {
    return GetTrade(trader) == TRADE_MATERIALS ? 10 : 1;
}

bool IsWanted(const Person& trader, const ItemKind& kind) {
    switch (GetTrade(trader)) {
        case TRADE_DYES:
            return kind.type == ITEM_TYPE_DYE;
        case TRADE_RUNES:
            return kind.type == ITEM_TYPE_UPGRADE && !kind.fits;
        case TRADE_RARE_MATERIALS:
            return kind.type == ITEM_TYPE_MATERIAL && !(kind.flags & ITEM_FLAG_TRADER_MATERIAL);
    }
    return kind.flags & ITEM_FLAG_TRADER_MATERIAL;
}

// For a batch; 0: he doesn't deal in it.
u32 GetTraderPrice(const Player& player, u32 service, u32 itemId) {
    const Person& trader = *TalkGetPartner(player);
    if (service == CHAR_TRANSACTION_TRADE_BUY) {
        const ItemKind* const kind = FindGood(player, itemId);
        return kind ? GetAskingPrice(player, kind->value * GetBatch(trader)) : 0;
    }
    const std::optional<Place> place = player.sheet.inventory.Find(itemId);
    const ItemKind* const kind = place ? &player.sheet.inventory.bags[place->bag].cells[place->cell]->kind : nullptr;
    return kind && IsWanted(trader, *kind) ? kind->value * GetBatch(trader) : 0;
}

void ListGoods(Player& player, const Person& person) {
    CharMsgList list;
    if (person.wanted.kind) list.values[list.valueCount++] = ShowSample(player, person.wanted).id;
    for (const Stack& stack : person.goods) {
        const u32 itemId = list.values[list.valueCount++] = ShowSample(player, stack).id;
        if (person.role == TRADER)
            list.prices[list.priceCount++] = GetTraderPrice(player, CHAR_TRANSACTION_TRADE_BUY, itemId);
    }
    player.session->Say(list);
}

bool IsTaught(const Player& player, u32 skill) {
    return BuildCanLearn(player, skill) && !CaptureHas(player.zone->realm.world, skill);
}

void ListSkills(Player& player) {
    CharMsgList list;
    for (u32 skill = 0; skill < SKILLS && list.valueCount < arrsize(list.values); ++skill)
        if (IsTaught(player, skill)) list.values[list.valueCount++] = skill;
    player.session->Say(list);
}

// ---- Deals. Each answers the text of its fault, or 0 ----

u32 Sell(Player& player, const Deal& deal) {
    const std::optional<Place> place = player.sheet.inventory.Find(deal.given);
    if (!place) return TEXT_NOT_YOURS;
    const Item& item = *player.sheet.inventory.At(*place);
    const bool isTrader = deal.service == CHAR_TRANSACTION_TRADE_SELL;
    const u32 quantity = isTrader             ? GetBatch(*TalkGetPartner(player))
                         : deal.givenQuantity ? deal.givenQuantity
                                              : item.quantity;
    const u32 price = isTrader ? GetTraderPrice(player, deal.service, item.id) : quantity * item.kind.value;
    if (quantity > item.quantity) return TEXT_NOT_YOURS;
    if (!price || item.kind.flags & ITEM_FLAG_BOUND) return TEXT_NOT_WANTED;
    if (deal.goldReceived != price) return TEXT_WRONG_PRICE;
    if (!ItemsCanHoldGold(player, price)) return TEXT_TOO_MUCH_GOLD;
    ItemsDestroy(player, *place, quantity);
    ItemsAddGold(player, static_cast<i32>(price));
    return 0;
}

struct Cost {
    u32 gold = 0;
    std::vector<Stack> things = {};
};

Cost GetCost(const Player& player, u32 service, const Stack& bought) {
    if (service == CHAR_TRANSACTION_COLLECT) {
        const Stack& wanted = TalkGetPartner(player)->wanted;
        return {0, {{wanted.kind, wanted.quantity * bought.quantity}}};
    }
    if (service == CHAR_TRANSACTION_TRADE_BUY) return {GetAskingPrice(player, bought.kind->value * bought.quantity)};
    if (service == CHAR_TRANSACTION_BUY) return {GetAskingPrice(player, bought.kind->value) * bought.quantity};
    const ItemFormulaRow& formula = ConstItemGetFormula(bought.kind->formula);
    Cost cost{formula.gold * bought.quantity};
    for (const ItemFormulaPart& part : formula.parts)
        cost.things.push_back({player.zone->realm.world.FindMaterial(part.element), part.amount * bought.quantity});
    return cost;
}

u32 Buy(Player& player, const Deal& deal) {
    const Inventory& inventory = player.sheet.inventory;
    const Stack bought{FindGood(player, deal.received), deal.service == CHAR_TRANSACTION_TRADE_BUY
                                                            ? GetBatch(*TalkGetPartner(player))
                                                            : deal.receivedQuantity};
    if (!bought.kind || !bought.quantity || bought.quantity > ITEM_STACK_SIZE_MAX) return TEXT_NOT_OFFERED;
    const Cost cost = GetCost(player, deal.service, bought);
    if (deal.goldGiven != cost.gold) return TEXT_WRONG_PRICE;
    if (cost.gold > inventory.gold) return TEXT_NO_GOLD;
    for (const Stack& thing : cost.things)
        if (!thing.kind || inventory.Count(*thing.kind) < thing.quantity) return TEXT_NO_MATERIALS;
    if (!inventory.HasRoom(bought)) return TEXT_BAGS_FULL;
    for (const Stack& thing : cost.things)
        ItemsConsume(player, thing);
    ItemsAddGold(player, -static_cast<i32>(cost.gold));
    const u32 perItem = bought.kind->flags & ITEM_FLAG_STACKABLE ? bought.quantity : 1;
    for (u32 given = 0; given < bought.quantity; given += perItem)
        ItemsGive(player, MakeItem({bought.kind, perItem}, player.sheet.build.primary));
    return 0;
}

u32 Teach(Player& player, u32 skill) {
    Sheet& sheet = player.sheet;
    const u32 price = SkillPriceTable(sheet.skillsBought);
    if (!IsTaught(player, skill)) return TEXT_CANNOT_LEARN;
    if (sheet.skillsBought >= sheet.GetLevel()) return TEXT_NO_SKILL_POINTS;
    if (price > sheet.inventory.gold) return TEXT_NO_GOLD;
    ++sheet.skillsBought;
    ItemsAddGold(player, -static_cast<i32>(price));
    BuildLearn(player, skill);
    return 0;
}

// ---- What players ask for ----

// Prices here never change, so every quote stands.
void OnQuote(Player& player, const CharAskQuote& wish) {
    const bool isPurchase = wish.service == CHAR_TRANSACTION_TRADE_BUY;
    if (!ServiceServes(player, wish.service) || TalkGetPartner(player)->role != TRADER)
        return ServiceAnswer(player, wish.service, TEXT_TOO_FAR);
    if (!wish.isList) {
        const u32 itemId = isPurchase ? wish.receive[0] : wish.give[0];
        const u32 price = GetTraderPrice(player, wish.service, itemId);
        if (!price) return ServiceAnswer(player, wish.service, isPurchase ? TEXT_NOT_OFFERED : TEXT_NOT_WANTED);
        return player.session->Say(CharMsgQuote{.itemId = itemId, .price = price});
    }
    CharMsgList list;
    for (const u32 itemId : std::span(wish.give, wish.giveCount)) {
        list.values[list.valueCount++] = itemId;
        list.prices[list.priceCount++] = GetTraderPrice(player, wish.service, itemId);
    }
    player.session->Say(list);
    player.session->Say(CharMsgOffer{.service = wish.service});
}

// ---- The stylist, who takes vouchers ----

void OnAppearance(Player& player, const CharAskAppearance& wish) {
    const Person* const partner = TalkGetPartner(player);
    if (!partner || partner->role != STYLIST) return Refuse(player, TEXT_TOO_FAR);
    constexpr ECharAppearance KEPT[] = {CHAR_APPEARANCE_PROFESSION, CHAR_APPEARANCE_RACE};
    u32 changed = player.sheet.appearance ^ wish.appearance;
    for (const u32 slot : KEPT)
        changed &= ~CharCliAppearanceSet(slot, -1);
    if (!changed) return;
    Holdings& holdings = player.account->holdings;
    const bool needsFull =
        changed & CharCliAppearanceSet(CHAR_APPEARANCE_SEX, -1) || !holdings.Count(FEATURE_MAKEOVERS);
    const EVoucher voucher = needsFull ? FEATURE_FULL_MAKEOVERS : FEATURE_MAKEOVERS;
    if (!holdings.Count(voucher)) return Refuse(player, TEXT_NO_MATERIALS);
    --holdings.features[voucher];
    player.zone->realm.accounts.SetChanged();
    ServiceTellVouchers(player);
    player.sheet.appearance ^= changed;
}

const CGameModule s_module({GameReceive<OnQuote>(), GameReceive<OnAppearance>()});

// ---- Who offers what ----

const CService s_merchant({u"Merchant",
                           [](Player& player, const Person& person) {
                               ListGoods(player, person);
                               ServiceOffer(player, person, {.service = CHAR_TRANSACTION_BUY});
                               ServiceOffer(player, person, {.service = CHAR_TRANSACTION_SELL});
                           },
                           {CHAR_TRANSACTION_BUY, CHAR_TRANSACTION_SELL},
                           [](Player& player, const Deal& deal) {
                               return deal.service == CHAR_TRANSACTION_SELL ? Sell(player, deal) : Buy(player, deal);
                           }});

const CService s_trader(
    {TRADER,
     [](Player& player, const Person& person) {
         for (const u32 service : {CHAR_TRANSACTION_TRADE_BUY, CHAR_TRANSACTION_TRADE_SELL})
             ServiceOffer(player, person, {.service = service, .words = {GetTrade(person), GetBatch(person)}});
         ListGoods(player, person);
         player.session->Say(CharMsgOffer{.service = CHAR_TRANSACTION_TRADE_BUY});
     },
     {CHAR_TRANSACTION_TRADE_BUY, CHAR_TRANSACTION_TRADE_SELL},
     [](Player& player, const Deal& deal) {
         return deal.service == CHAR_TRANSACTION_TRADE_SELL ? Sell(player, deal) : Buy(player, deal);
     }});

template <ECharTransaction service>
void OpenWorkshop(Player& player, const Person& person) {
    ListGoods(player, person);
    ServiceOffer(player, person, {.service = service});
}
const CService s_crafter({u"Crafter", OpenWorkshop<CHAR_TRANSACTION_CRAFT>, {CHAR_TRANSACTION_CRAFT}, Buy});
const CService s_collector({u"Collector", OpenWorkshop<CHAR_TRANSACTION_COLLECT>, {CHAR_TRANSACTION_COLLECT}, Buy});

const CService s_trainer({.role = u"Trainer",
                          .open =
                              [](Player& player, const Person& person) {
                                  ListSkills(player);
                                  ServiceOffer(player, person, {.service = CHAR_TRANSACTION_LEARN_SKILL});
                              },
                          .deals = {CHAR_TRANSACTION_LEARN_SKILL},
                          .choose = [](Player& player, u32 service,
                                       u32 skill) { ServiceAnswer(player, service, Teach(player, skill)); }});

const CService s_storage({u"Storage", [](Player& player, const Person&) {
                              player.session->Say(CharMsgWindow{.window = CHAR_WINDOW_STORAGE, .words = {1, 0}});
                          }});

const CService s_stylist({STYLIST, [](Player& player, const Person&) {
                              ServiceTellVouchers(player);
                              player.session->Say(CharMsgWindow{.window = CHAR_WINDOW_STYLIST});
                          }});

}  // namespace
