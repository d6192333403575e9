#include "Realm/Game/Services.h"

#include "Base/Math.h"
#include "Game/Account/AccountWire.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharConst.h"
#include "Realm/Game/Builds.h"
#include "Realm/Game/GuildServices.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Looks.h"
#include "Realm/Game/Talk.h"
#include "Realm/Realm.h"

namespace {

constexpr u32 MARKUP = 2;  // who sells asks so much more than he would pay
constexpr u32 TRADER_MATERIALS = 11, TRADER_BATCH = 10;

bool Serves(const Player& player, u32 service) {
    const Person* const partner = TalkGetPartner(player);
    switch (partner ? partner->role : Role::NONE) {
        case Role::MERCHANT:
            return service == CHAR_TRANSACTION_BUY || service == CHAR_TRANSACTION_SELL;
        case Role::TRADER:
            return service == CHAR_TRANSACTION_TRADE_BUY || service == CHAR_TRANSACTION_TRADE_SELL;
        case Role::CRAFTER:
            return service == CHAR_TRANSACTION_CRAFT;
        case Role::COLLECTOR:
            return service == CHAR_TRANSACTION_COLLECT;
        case Role::TRAINER:
            return service == CHAR_TRANSACTION_LEARN_SKILL;
        default:
            return false;
    }
}

// What the vendor's window says; the line in the chat that goes with it may say more.
u32 GetReason(u32 fault) {
    constexpr u32 REASON_OTHER = 1;
    constexpr std::pair<u32, u32> REASONS[] = {
        {TEXT_NO_GOLD, 3},       {TEXT_BAGS_FULL, 5},   {TEXT_NO_MATERIALS, 6}, {TEXT_NO_SKILL_POINTS, 7},
        {TEXT_TOO_MUCH_GOLD, 8}, {TEXT_WRONG_PRICE, 9}, {TEXT_NOT_OFFERED, 18}};
    for (const auto& [text, reason] : REASONS)
        if (text == fault) return reason;
    return REASON_OTHER;
}

void Answer(const Player& player, u32 service, u32 fault) {
    if (!fault) return player.session->Say(CharMsgDone{.service = service});
    Refuse(player, fault);
    player.session->Say(CharMsgRefused{.service = service, .reason = GetReason(fault)});
}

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
    return MathRoundToUnsigned(static_cast<f32>(value) * GuildServiceGetFactor(player) * MARKUP);
}

// For a batch; 0: he doesn't deal in it.
u32 GetTraderPrice(const Player& player, u32 service, u32 itemId) {
    if (service == CHAR_TRANSACTION_TRADE_BUY) {
        const ItemKind* const kind = FindGood(player, itemId);
        return kind ? GetAskingPrice(player, kind->value * TRADER_BATCH) : 0;
    }
    const std::optional<Place> place = player.sheet.inventory.Find(itemId);
    const ItemKind* const kind = place ? &player.sheet.inventory.bags[place->bag].cells[place->cell]->kind : nullptr;
    return kind && kind->flags & ITEM_FLAG_TRADER_MATERIAL ? kind->value * TRADER_BATCH : 0;
}

void ListGoods(Player& player, const Person& person) {
    CharMsgList list;
    if (person.wanted.kind) list.values[list.valueCount++] = ShowSample(player, person.wanted).id;
    for (const Stack& stack : person.goods) {
        const u32 itemId = list.values[list.valueCount++] = ShowSample(player, stack).id;
        if (person.role == Role::TRADER)
            list.prices[list.priceCount++] = GetTraderPrice(player, CHAR_TRANSACTION_TRADE_BUY, itemId);
    }
    player.session->Say(list);
}

void ListSkills(Player& player) {
    CharMsgList list;
    for (u32 skill = 0; skill < SKILLS && list.valueCount < arrsize(list.values); ++skill)
        if (BuildCanLearn(player, skill)) list.values[list.valueCount++] = skill;
    player.session->Say(list);
}

// ---- Deals. Each answers the text of its fault, or 0 ----

// One item changes hands; what else a client lists as its payment, the realm finds by itself.
struct Deal {
    u32 service;
    u32 goldGiven, goldReceived;
    u32 given, givenQuantity;  // 0: the whole stack
    u32 received, receivedQuantity;
};

u32 Sell(Player& player, const Deal& deal) {
    const std::optional<Place> place = player.sheet.inventory.Find(deal.given);
    if (!place) return TEXT_NOT_YOURS;
    const Item& item = *player.sheet.inventory.At(*place);
    const bool isTrader = deal.service == CHAR_TRANSACTION_TRADE_SELL;
    const u32 quantity = isTrader ? TRADER_BATCH : deal.givenQuantity ? deal.givenQuantity : item.quantity;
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
    const Stack bought{FindGood(player, deal.received),
                       deal.service == CHAR_TRANSACTION_TRADE_BUY ? TRADER_BATCH : deal.receivedQuantity};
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

u32 Settle(Player& player, const Deal& deal) {
    if (!Serves(player, deal.service)) return TEXT_TOO_FAR;
    const bool isSale = deal.service == CHAR_TRANSACTION_SELL || deal.service == CHAR_TRANSACTION_TRADE_SELL;
    return isSale ? Sell(player, deal) : Buy(player, deal);
}

u32 Teach(Player& player, u32 skill) {
    Sheet& sheet = player.sheet;
    const u32 price = SkillPriceTable(sheet.skillsBought);
    if (!Serves(player, CHAR_TRANSACTION_LEARN_SKILL)) return TEXT_TOO_FAR;
    if (!BuildCanLearn(player, skill)) return TEXT_CANNOT_LEARN;
    if (sheet.skillsBought >= sheet.GetLevel()) return TEXT_NO_SKILL_POINTS;
    if (price > sheet.inventory.gold) return TEXT_NO_GOLD;
    ++sheet.skillsBought;
    ItemsAddGold(player, -static_cast<i32>(price));
    BuildLearn(player, skill);
    return 0;
}

// ---- What players ask for ----

void OnTransact(Player& player, const CharAskTransact& wish) {
    Answer(player, wish.service,
           Settle(player, {wish.service, wish.goldGiven, wish.goldReceived, wish.give[0], 0, wish.receive[0], 1}));
}

void OnTransactParts(Player& player, const CharAskTransactParts& wish) {
    Answer(player, wish.service,
           Settle(player, {wish.service, wish.goldGiven, wish.goldReceived, wish.give[0], wish.giveQuantities[0],
                           wish.receive[0], wish.receiveQuantities[0]}));
}

// Prices here never change, so every quote stands.
void OnQuote(Player& player, const CharAskQuote& wish) {
    const bool isPurchase = wish.service == CHAR_TRANSACTION_TRADE_BUY;
    if (!Serves(player, wish.service) || TalkGetPartner(player)->role != Role::TRADER)
        return Answer(player, wish.service, TEXT_TOO_FAR);
    if (!wish.isList) {
        const u32 itemId = isPurchase ? wish.receive[0] : wish.give[0];
        const u32 price = GetTraderPrice(player, wish.service, itemId);
        if (!price) return Answer(player, wish.service, isPurchase ? TEXT_NOT_OFFERED : TEXT_NOT_WANTED);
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

void TellVouchers(const Player& player) {
    constexpr std::pair<EVoucher, u32> ENTRIES[] = {{FEATURE_MAKEOVERS, 101}, {FEATURE_FULL_MAKEOVERS, 102}};
    for (const auto& [feature, entry] : ENTRIES)
        player.session->Say(AccountMsgCount{.entry = entry, .total = player.account->holdings.Count(feature)});
}

void OnAppearance(Player& player, const CharAskAppearance& wish) {
    const Person* const partner = TalkGetPartner(player);
    if (!partner || partner->role != Role::STYLIST) return Refuse(player, TEXT_TOO_FAR);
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
    TellVouchers(player);
    player.sheet.appearance ^= changed;
    player.zone->Say(LooksOfPlayer(player));
}

const CGameModule s_module({GameReceive<OnTransact>(), GameReceive<OnTransactParts>(), GameReceive<OnQuote>(),
                            GameReceive<OnAppearance>()});

}  // namespace

bool ServiceIsOffered(const Person& person) {
    return person.role >= Role::MERCHANT && person.role <= Role::STYLIST;
}

void ServiceOpen(Player& player, const Person& person) {
    CGameSession& session = *player.session;
    session.Say(CharMsgPartner{.agentId = player.partner});
    const auto offer = [&](ECharTransaction service) {
        CharMsgService offered{
            .service = service, .words = {TRADER_MATERIALS, TRADER_BATCH}, .factor = GuildServiceGetFactor(player)};
        CText(person.greeting).CopyTo(offered.text);
        session.Say(offered);
    };
    switch (person.role) {
        case Role::MERCHANT:
            ListGoods(player, person);
            offer(CHAR_TRANSACTION_BUY);
            return offer(CHAR_TRANSACTION_SELL);
        case Role::TRADER:
            offer(CHAR_TRANSACTION_TRADE_BUY);
            offer(CHAR_TRANSACTION_TRADE_SELL);
            ListGoods(player, person);
            return session.Say(CharMsgOffer{.service = CHAR_TRANSACTION_TRADE_BUY});
        case Role::CRAFTER:
        case Role::COLLECTOR:
            ListGoods(player, person);
            return offer(person.role == Role::CRAFTER ? CHAR_TRANSACTION_CRAFT : CHAR_TRANSACTION_COLLECT);
        case Role::TRAINER:
            ListSkills(player);
            return offer(CHAR_TRANSACTION_LEARN_SKILL);
        case Role::STORAGE:
            return session.Say(CharMsgWindow{.window = CHAR_WINDOW_STORAGE, .words = {1, 0}});
        case Role::REGISTRAR:
        case Role::ENVOY:
            return GuildServiceOpen(player, person);
        default:
            TellVouchers(player);
            return session.Say(CharMsgWindow{.window = CHAR_WINDOW_STYLIST});
    }
}

void ServiceTeach(Player& player, u32 skill) {
    Answer(player, CHAR_TRANSACTION_LEARN_SKILL, Teach(player, skill));
}
