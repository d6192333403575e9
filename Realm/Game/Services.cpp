#include "Realm/Game/Services.h"

#include "Game/Account/AccountWire.h"
#include "Game/Char/CharAskWire.h"
#include "Realm/Game/Talk.h"
#include "Realm/Realm.h"

namespace {

std::vector<Service>& GetServices() {
    static std::vector<Service> s_services;
    return s_services;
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

void Settle(Player& player, const Deal& deal) {
    const bool isServed = ServiceServes(player, deal.service);
    const auto settle = isServed ? ServiceFind(TalkGetPartner(player)->role)->settle : nullptr;
    ServiceAnswer(player, deal.service, settle ? settle(player, deal) : u32{TEXT_TOO_FAR});
}

void OnTransact(Player& player, const CharAskTransact& wish) {
    Settle(player, {wish.service, wish.goldGiven, wish.goldReceived, wish.give[0], 0, wish.receive[0], 1});
}

void OnTransactParts(Player& player, const CharAskTransactParts& wish) {
    Settle(player, {wish.service, wish.goldGiven, wish.goldReceived, wish.give[0], wish.giveQuantities[0],
                    wish.receive[0], wish.receiveQuantities[0]});
}

const CGameModule s_module({GameReceive<OnTransact>(), GameReceive<OnTransactParts>()},
                           {.arrive = [](Player& player) { ServiceTellVouchers(player); }});

}  // namespace

CService::CService(const Service& service) {
    GetServices().push_back(service);
}

void ServiceTellVouchers(const Player& player) {
    constexpr std::pair<u32, u32> OTHERS[] = {
        {FEATURE_STORAGE_PANES, 100}, {FEATURE_MAKEOVERS, 101}, {FEATURE_FULL_MAKEOVERS, 102}};
    const Holdings& holdings = player.account->holdings;
    for (const auto& [feature, entry] : OTHERS)
        player.session->Say(AccountMsgCount{.entry = entry, .total = holdings.Count(feature)});
    for (const u32 unlock : {2, 3, 4, 5, 36, 44, 45})
        player.session->Say(AccountMsgCount{.entry = unlock, .total = holdings.Count(unlock)});
}

const Service* ServiceFind(std::u16string_view role) {
    const auto found = std::ranges::find(GetServices(), role, &Service::role);
    return found == GetServices().end() ? nullptr : &*found;
}

bool ServiceServes(const Player& player, u32 service) {
    const Person* const partner = TalkGetPartner(player);
    const Service* const offered = partner ? ServiceFind(partner->role) : nullptr;
    return offered && std::ranges::count(offered->deals, service);
}

f32 ServiceGetFactor(const Player& player) {
    constexpr f32 WITH_PACT = 0.9f;
    const Person* const partner = TalkGetPartner(player);
    const Guild* const guild = player.zone->realm.accounts.guilds.Find(*player.account);
    if (!partner || !guild) return 1;
    const u32 pact = partner->role == u"Merchant" ? PACT_MERCHANTS : partner->role == u"Trader" ? PACT_MATERIALS : 0;
    return guild->services >> pact & 1 ? WITH_PACT : 1;
}

void ServiceOffer(const Player& player, const Person& person, CharMsgService offer) {
    offer.factor = ServiceGetFactor(player);
    CText(person.greeting).CopyTo(offer.text);
    player.session->Say(offer);
}

void ServiceAnswer(const Player& player, u32 service, u32 fault) {
    if (!fault) return player.session->Say(CharMsgDone{.service = service});
    Refuse(player, fault);
    player.session->Say(CharMsgRefused{.service = service, .reason = GetReason(fault)});
}
