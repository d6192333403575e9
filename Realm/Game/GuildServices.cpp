/*
 * Answers what players ask of the two townspeople who deal with guilds: founding one, buying a
 * cape, adding a service or giving favour to a faction. A request enters through OnWish, which
 * checks that the player is being served, picks the Do for the type of wish and answers with a
 * refusal or with done. Each Do tests its conditions first, takes the payment next and changes the
 * guild last, so a refusal leaves gold, favour and guild as they were. The offers at the end use
 * the same constants that Do checks wishes against.
 */
#include "Base/Str.h"
#include "Game/Char/CharAskWire.h"
#include "Net/GmName.h"
#include "Realm/Game/Builds.h"
#include "Realm/Game/Guilds.h"
#include "Realm/Game/Holders.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Services.h"
#include "Realm/Game/Talk.h"
#include "Realm/Realm.h"
#include "Text/ConstGuild.h"
#include "Text/ConstMission.h"

// What the registrar and the envoy of a faction do for guilds.

namespace {

constexpr u32 PRICE_FOUNDING = 100, PRICE_CAPE = 500;
// Bit n stands for service n, as in Guild::services. The mask both limits what Do accepts and
// tells the client what to list.
constexpr u32 PACTS = 1 << PACT_MERCHANTS | 1 << PACT_MATERIALS;
constexpr u32 DONATION = 5000;
constexpr u32 TEXT_NEW_HOLDER = 62353;

enum EReason : u32 {  // why a deal didn't come about, as the client has texts for it
    REASON_NONE = 0,
    REASON_NOT_NOW = 1,
    REASON_BAD_NAME = 2,
    REASON_GOLD = 3,
    REASON_PRICE = 9,
    REASON_TAG_TAKEN = 12,
    REASON_NAME_TAKEN = 14,
    REASON_OWNED = 15,
    REASON_NOT_OFFERED = 18,
};

struct Asker {
    Player& player;
    CGuilds& guilds;
    Guild* guild;  // his own; null: he has none
};

// The client names the price it has shown, and a different one is refused rather than corrected.
// Gold is taken after both tests, so with 99 gold and a price of 100 nothing is lost.
EReason Pay(Player& player, u32 offered, u32 price) {
    if (offered != price) return REASON_PRICE;
    if (player.sheet.inventory.gold < price) return REASON_GOLD;
    ItemsAddGold(player, -static_cast<i32>(price));
    return REASON_NONE;
}

// One mode that finds no broken rule is enough; with no modes at all the name is refused. The
// check writes to a copy, so the wish keeps the name as it was sent.
template <std::size_t N>
bool IsValid(const char16_t (&name)[N], std::span<const u32> nameModes, decltype(NameCheckGuild)* check) {
    return std::ranges::any_of(nameModes, [&](u32 nameMode) {
        char16_t copy[N];
        u32 failedRules, further;
        check(copy, name, N, nameMode, &failedRules, &further);
        return !failedRules;
    });
}

EReason Do(const Asker& asker, const CharAskGuildRegister& wish) {
    if (asker.guild) return REASON_OWNED;
    if (!IsValid(wish.name, NameGetModes(TERRITORY_AMERICA), NameCheckGuild) ||
        !IsValid(wish.tag, NameGetTagModes(TERRITORY_AMERICA), NameCheckTag))
        return REASON_BAD_NAME;
    if (asker.guilds.Find(wish.name)) return REASON_NAME_TAKEN;
    // Guilds without members are passed over, which frees their tags. Case doesn't count: "abc" is
    // taken if "ABC" is.
    for (const auto& [index, guild] : asker.guilds.all)
        if (!guild.members.empty() && !StrCmpI(guild.tag.c_str(), wish.tag)) return REASON_TAG_TAKEN;
    // REASON_NONE is 0, so this branch is entered only by a refusal.
    if (const EReason reason = Pay(asker.player, wish.price, PRICE_FOUNDING)) return reason;
    asker.guilds.Found(*asker.player.account, asker.player.character, wish.name, wish.tag);
    return REASON_NONE;
}

EReason Do(const Asker& asker, const CharAskGuildTabard& wish) {
    enum : u32 { BACKGROUND, PATTERN_COLOR, EMBLEM_COLOR, PATTERN, VARIANT, EMBLEM, FLAGS };
    constexpr u32 COLORS = 256;
    const u32(&tabard)[7] = wish.tabard;
    // The guild was found by this same account, which is why his membership is used without a test
    // for null.
    if (!asker.guild || asker.guild->Find(*asker.player.account)->rank != GUILD_RANK_LEADER) return REASON_NOT_NOW;
    Guild& guild = *asker.guild;
    // Counts are limits that the numbers must stay below, so colours go from 0 to 255. The flags
    // can't be chosen: they must be those the guild has already.
    if (std::max({tabard[BACKGROUND], tabard[PATTERN_COLOR], tabard[EMBLEM_COLOR]}) >= COLORS ||
        tabard[PATTERN] >= ConstGuildGetPatternCount() || tabard[VARIANT] >= ConstGuildGetPatternVariantCount() ||
        tabard[EMBLEM] >= ConstGuildGetValidEmblemCount() || tabard[FLAGS] != guild.tabard[FLAGS])
        return REASON_NOT_OFFERED;
    // The same cape isn't sold twice. Before the first purchase the test is skipped, so even a
    // design equal to the stored one can be bought then.
    if (guild.status >= GUILD_STATUS_TABARD && std::ranges::equal(tabard, guild.tabard)) return REASON_OWNED;
    if (const EReason reason = Pay(asker.player, wish.price, PRICE_CAPE)) return reason;
    std::ranges::copy(tabard, guild.tabard);
    // The maximum keeps a guild that has gone further, to a hall for instance, from falling back
    // when it buys another cape.
    guild.status = std::max(guild.status, GUILD_STATUS_TABARD);
    return REASON_NONE;
}

EReason Do(const Asker& asker, const CharAskGuildService& wish) {
    // The range is tested before the shift, as shifting by the width of the type or more is
    // undefined.
    if (!asker.guild || wish.service >= GUILD_SERVICES || !(PACTS >> wish.service & 1)) return REASON_NOT_OFFERED;
    u32& services = asker.guild->services;
    if (services >> wish.service & 1) return REASON_OWNED;
    if (const EReason reason = Pay(asker.player, wish.price, ConstGuildGetServicePrice(wish.service))) return reason;
    services |= 1u << wish.service;
    return REASON_NONE;
}

// Empty if the town isn't one that changes hands, or if nobody holds it. The name is copied into
// the result before the local list goes away.
std::u16string GetHolder(CGuilds& guilds, u32 mapId) {
    const std::vector<GuildMsgHolder> holders = HoldersFind(guilds).holders;
    const auto holder = std::ranges::find(holders, mapId, &GuildMsgHolder::mapId);
    return holder == holders.end() ? u"" : holder->name;
}

EReason Do(const Asker& asker, const CharAskGuildFaction& wish) {
    if (!asker.guild || wish.faction != asker.guild->faction || wish.points != DONATION) return REASON_NOT_OFFERED;
    if (asker.player.sheet.favour < DONATION) return REASON_NOT_NOW;
    BuildSpendFavour(asker.player, DONATION);
    const CZone& town = *asker.player.zone;
    // Taken before the points are added, to be compared with the holder afterwards.
    const std::u16string before = GetHolder(asker.guilds, town.map.id);
    u32& points = asker.guild->factionPoints;
    // ~points is what is left up to the largest u32, so the sum can't wrap: at 4,294,967,000
    // points only 295 are added.
    points += std::min(DONATION, ~points);
    const std::u16string holder = GetHolder(asker.guilds, town.map.id);
    for (const Player* const player : town.GetPlayers())
        if (holder != before)
            TellPlayer(*player, {TEXT_NEW_HOLDER,
                                 {{TEXT_CODED1, CText(ConstMissionGetData(town.map.id).name).Get()},
                                  {TEXT_STR2, holder.c_str()}}});
    return REASON_NONE;
}

// The service is part of the type, so the test whether he is served, the refusal and the
// confirmation can't name different ones.
template <class Wish, ECharTransaction service>
void OnWish(Player& player, const Wish& wish) {
    CRealm& realm = player.zone->realm;
    CGuilds& guilds = realm.accounts.guilds;
    const EReason reason =
        ServiceServes(player, service) ? Do({player, guilds, guilds.Find(*player.account)}, wish) : REASON_NOT_NOW;
    if (reason) return player.session->Say(CharMsgRefused{.service = service, .reason = reason});
    realm.accounts.SetChanged();
    // Sent before the confirmation, so the client has the new state of the guild by the time it
    // hears that the deal is done.
    GuildsTellChanges(realm);
    if (service == CHAR_TRANSACTION_GUILD_TABARD) GuildsShowCape(player);
    player.session->Say(CharMsgDone{.service = service});
}

const CGameModule s_module({GameReceive<OnWish<CharAskGuildRegister, CHAR_TRANSACTION_GUILD_REGISTER>>(),
                            GameReceive<OnWish<CharAskGuildTabard, CHAR_TRANSACTION_GUILD_TABARD>>(),
                            GameReceive<OnWish<CharAskGuildService, CHAR_TRANSACTION_GUILD_ADD_SERVICE>>(),
                            GameReceive<OnWish<CharAskGuildFaction, CHAR_TRANSACTION_GUILD_ADJUST_FACTION>>()});

// For pacts, the first word is the mask of those on offer and the second the mask of those the
// guild already has.
void Offer(const Player& player, ECharTransaction service, u32 price, u32 word = 0, u32 word2 = 0) {
    player.session->Say(CharMsgService{.service = service, .value = price, .words = {word, word2}, .factor = 1});
}

const CService s_envoy({u"Envoy",
                        [](Player& player, const Person&) { Offer(player, CHAR_TRANSACTION_GUILD_ADJUST_FACTION, 0); },
                        {CHAR_TRANSACTION_GUILD_ADJUST_FACTION}});

const CService s_registrar({u"Registrar",
                            [](Player& player, const Person&) {
                                const Guild* const guild = player.zone->realm.accounts.guilds.Find(*player.account);
                                if (!guild) return Offer(player, CHAR_TRANSACTION_GUILD_REGISTER, PRICE_FOUNDING);
                                Offer(player, CHAR_TRANSACTION_GUILD_TABARD, PRICE_CAPE);
                                // The price is 0 here because each pact has its own, which Do
                                // takes from ConstGuildGetServicePrice.
                                Offer(player, CHAR_TRANSACTION_GUILD_ADD_SERVICE, 0, PACTS, guild->services);
                            },
                            {CHAR_TRANSACTION_GUILD_REGISTER, CHAR_TRANSACTION_GUILD_TABARD,
                             CHAR_TRANSACTION_GUILD_ADD_SERVICE}});

}  // namespace
