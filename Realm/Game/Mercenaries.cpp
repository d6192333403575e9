#include "Realm/Game/Mercenaries.h"

#include <algorithm>

#include "Base/Str.h"
#include "Game/Account/AccountWire.h"
#include "Game/Char/CharAskWire.h"
#include "Realm/Game/Companions.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Services.h"
#include "Realm/Game/Talk.h"
#include "Realm/Realm.h"

namespace {

constexpr u32 FEATURE_MERCENARIES = 118;  // places that the account has bought,
constexpr u32 COUNT_MERCENARIES = 119;    // as the client counts them
constexpr u32 FIRST_NUMBER = 10'000;      // behind those of all people
constexpr u32 TEXT_JOINS = 62060;         // + chatter
constexpr std::u16string_view RECRUITER = u"Recruiter";

const CNote s_service(u"Mercenary");  // of a character: its place from 1 on, and how it talks
const CNote s_known(u"Mercenaries");  // of a character: by place, whom it has met there
const TState<std::list<Person>> s_mercenaries;

u32 CountPlaces(const Player& player) {
    return std::min(player.account->holdings.Count(FEATURE_MERCENARIES), MERCENARIES);
}

Person Describe(const Player& player, const std::u16string& name, const Sheet& sheet) {
    const CRealm& realm = player.zone->realm;
    const auto account = std::ranges::find(realm.accounts.GetAll(), player.account, &std::unique_ptr<Account>::get);
    const u32 accountNumber = static_cast<u32>(account - realm.accounts.GetAll().begin());
    const u32 place = s_service.Get(sheet.notes) - 1;
    Person mercenary;
    mercenary.section = realm.world.blank;
    mercenary.number = FIRST_NUMBER + accountNumber * MERCENARIES + place;
    mercenary.hero = HERO_MERCENARY + place;
    mercenary.greeting = TEXT_JOINS + s_service.Get(sheet.notes, 0, 1);
    mercenary.plainName = name;
    mercenary.appearance = sheet.appearance;
    mercenary.level = sheet.GetLevel();
    mercenary.build = sheet.build;
    // Worth nothing, because he brings another one whenever he is hired again.
    mercenary.held = realm.world.FindPvpItem(*realm.world.GetBeginner(sheet.build.primary).held);
    for (u32 slot = ITEM_EQUIP_CHEST; slot < ITEM_EQUIP_COSTUME_1; ++slot)
        if (const Item* const piece = sheet.inventory.GetWorn(slot))
            mercenary.worn.push_back({piece->GetFile(), piece->color});
    return mercenary;
}

// What he has given to those who serve no more, and what he has taught them.
void TakeBack(Player& player) {
    std::vector<u32> known = s_known.GetAll(player.sheet.notes);
    const bool isKept = !known.empty();  // older realms didn't
    known.resize(MERCENARIES);
    for (u32 place = 0; place < MERCENARIES; ++place) {
        const u32 hero = HERO_MERCENARY + place;
        const auto serving = std::ranges::find(s_mercenaries[player], hero, &Person::hero);
        const u32 who = serving == s_mercenaries[player].end() ? 0 : StrHash(serving->plainName.c_str());
        if (std::exchange(known[place], who) == who || !isKept) continue;
        for (ItemPtr& item : player.sheet.heroHands[hero])
            if (item && !(item->kind.flags & ITEM_FLAG_PVP)) ItemsGive(player, std::move(item));
        player.sheet.heroHands.erase(hero);
        player.sheet.heroBuilds.erase(hero);
    }
    s_known.Set(player.sheet.notes, known);
}

void Register(Player& player, u32 place, u32 chatter) {
    std::list<Person>& mercenaries = s_mercenaries[player];
    const auto isInTheWay = [&](const Person& other) {
        return other.hero == HERO_MERCENARY + place || other.plainName == player.character;
    };
    if (place >= CountPlaces(player) || chatter >= MERCENARY_CHATTERS || std::ranges::any_of(mercenaries, isInTheWay))
        return Refuse(player, TEXT_NOT_NOW);
    s_service.Set(player.sheet.notes, {place + 1, chatter});
    mercenaries.push_back(Describe(player, player.character, player.sheet));
}

void Release(Player& player, u32 hero) {
    std::list<Person>& mercenaries = s_mercenaries[player];
    const auto mercenary = std::ranges::find(mercenaries, hero, &Person::hero);
    if (mercenary == mercenaries.end()) return Refuse(player, TEXT_NOT_NOW);
    for (const Companion& companion : std::vector(player.companions))
        if (companion.person == &*mercenary) CompanionDismiss(player, companion.agentId);
    if (mercenary->plainName == player.character) {
        s_service.Set(player.sheet.notes, {});
    } else {
        CRealm& realm = player.zone->realm;
        Character& character = *player.account->Find(mercenary->plainName.c_str());
        std::optional<Sheet> sheet = SheetLoad(realm.world, *player.account, character);
        s_service.Set(sheet->notes, {});
        if (SheetKeep(*sheet, player.account, &character)) realm.accounts.SetChanged();
    }
    mercenaries.erase(mercenary);
    TakeBack(player);
}

void OnMercenary(Player& player, const CharAskMercenary& wish) {
    if (wish.hero < HERO_MERCENARY || wish.hero >= HERO_MERCENARY + MERCENARIES) return Refuse(player, TEXT_BAD_TARGET);
    const Person* const partner = TalkGetPartner(player);
    if (!partner || partner->role != RECRUITER)
        Refuse(player, TEXT_TOO_FAR);
    else if (wish.chatter)
        Register(player, wish.hero - HERO_MERCENARY, wish.chatter - 1);
    else
        Release(player, wish.hero);
    // The client has shown already what it expects.
    player.session->Say(CharMsgHeroData{.hero = wish.hero});
    CompanionsTellRoster(player);
}

const CService s_recruiter({RECRUITER, [](Player& player, const Person&) {
                                player.session->Say(CharMsgWindow{.window = CHAR_WINDOW_MERCENARIES});
                            }});

const CGameModule s_module({GameReceive<OnMercenary>()}, {.arrive = [](Player& player) {
                               player.session->Say(
                                   AccountMsgCount{.entry = COUNT_MERCENARIES, .total = CountPlaces(player)});
                           }});

}  // namespace

void MercenariesArrive(Player& player) {
    s_mercenaries[player].clear();
    for (const Character& character : player.account->characters) {
        if (character.name == player.character) continue;
        const std::optional<Sheet> sheet = SheetLoad(player.zone->realm.world, *player.account, character);
        if (sheet && s_service.Get(sheet->notes))
            s_mercenaries[player].push_back(Describe(player, character.name, *sheet));
    }
    if (s_service.Get(player.sheet.notes))
        s_mercenaries[player].push_back(Describe(player, player.character, player.sheet));
    TakeBack(player);
}

void MercenariesRename(Sheet& sheet, const std::u16string& oldName, const std::u16string& name) {
    std::vector<u32> known = s_known.GetAll(sheet.notes);
    std::ranges::replace(known, StrHash(oldName.c_str()), StrHash(name.c_str()));
    s_known.Set(sheet.notes, known);
}

const std::list<Person>& MercenariesOf(const Player& player) {
    std::list<Person>& mercenaries = s_mercenaries[player];
    const auto own = std::ranges::find(mercenaries, player.character, &Person::plainName);
    if (own != mercenaries.end()) *own = Describe(player, player.character, player.sheet);  // as he is by now
    return mercenaries;
}
