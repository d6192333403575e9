/*
 * Brings players into the halls of guilds and out again, and lets guilds win one. OnByKey finds
 * the host and sends those of the company who may enter, Arrive notes the town they came from, and
 * Pass sends back whoever has lost the right to stay. MayVisit decides in all these places, so
 * entering and staying follow one rule. As halls share a map, the host's index travels along and
 * becomes the hall of the zone. GuildFight changes the rating after a battle and with it, perhaps,
 * the guild's status.
 */
#include "Realm/Game/Halls.h"

#include "Game/Mission/MissionWire.h"
#include "Game/Party/PartyWire.h"
#include "Net/NetConst.h"
#include "Realm/Game/Guilds.h"
#include "Realm/Game/Members.h"
#include "Realm/Game/Party.h"
#include "Realm/Game/Travel.h"
#include "Realm/Realm.h"
#include "Text/ConstMission.h"

namespace {

constexpr u32 TEXT_NO_CAPE = 62252, TEXT_RATING = 62345, TEXT_NEW_HALL = 62355, TEXT_STAY_BEHIND = 62380,
              TEXT_VISIT_OVER = 62381;

// Guests count as members here, those merely invited don't. All others need a guild under the same
// alliance leader as the host.
bool MayVisit(CGuilds& guilds, Guild& host, const Account& account) {
    const Membership* const member = host.Find(account);
    if (member && member->rank != GUILD_RANK_INVITED) return true;
    Guild* const own = guilds.Find(account);
    return own && &guilds.GetAllianceLeader(*own) == &guilds.GetAllianceLeader(host);
}

std::u16string ListNames(const std::vector<Player*>& players) {
    std::u16string names;
    for (const Player* const player : players)
        names += (names.empty() ? u"" : u", ") + player->character;
    return names;
}

void OnByKey(Player& player, const MissionCmdTravelByKey& wish) {
    CRealm& realm = player.zone->realm;
    Guild* const host = HallFindHost(realm, *player.account, wish.key);
    if (!host) return player.session->Say(PartyMsgRefused{.result = NET_ERR_GAME_ENDED});
    if (TravelAsksFirst(player, wish.fromGame)) return;
    std::vector<Player*> visitors, others;
    // Each of the company is judged by himself, so a group may be split.
    for (Player* const member : TravelGetCompany(player))
        (MayVisit(realm.accounts.guilds, *host, *member->account) ? visitors : others).push_back(member);
    // The question ends this call, so nobody has left yet when it is asked.
    if (wish.fromGame && !others.empty())
        return TravelAsk(player, {TEXT_STAY_BEHIND, {{TEXT_STR1, ListNames(others).c_str()}}});
    // HallFindHost returns only guilds whose hall is on a map of this world, so the map is there.
    const MapInfo& hall = *realm.world.FindMap(GuildGetHall(realm.world, *host));
    TravelSend(visitors, hall, hall.start, host->index);
}

// From which he came, though he logs in anew there.
const CNote s_town(u"Town");  // of characters

void Arrive(Player& player) {
    if (!player.hall) return;
    // After a new login the town is unknown and is taken from the character's notes, provided that
    // the world still has that map.
    if (player.town == MISSIONS && player.zone->realm.world.FindMap(s_town.Get(player.sheet.notes, MISSIONS)))
        player.town = s_town.Get(player.sheet.notes);
    if (player.town != MISSIONS) s_town.Set(player.sheet.notes, {player.town});
}

// Who has left the guild, or whose visit is over, goes.
void Pass(CZone& zone, f32) {
    if (!zone.hall) return;
    CGuilds& guilds = zone.realm.accounts.guilds;
    for (Player* const player : zone.GetPlayers()) {
        // Who is already on his way out is passed over, or each pass would tell him and send him
        // again.
        if (player->isLeaving || MayVisit(guilds, guilds.all[zone.hall], *player->account)) continue;
        MemberTellSurely(zone.realm, *player->account, TEXT_VISIT_OVER);
        TravelBack({player});
    }
}

const CGameModule s_module({GameReceive<OnByKey>()}, {.pass = Pass, .arrive = Arrive});

}  // namespace

Guild* HallFindHost(CRealm& realm, const Account& account, const GameKey& key) {
    CGuilds& guilds = realm.accounts.guilds;
    Guild *const own = guilds.Find(account), *found = nullptr;
    for (auto& [index, guild] : guilds.all) {
        const bool isOpen = (key.IsNone() || guild.key == key) && GuildGetHall(realm.world, guild) != MISSIONS &&
                            MayVisit(guilds, guild, account);
        // The search goes on after a find: the first open hall is kept until the player's own
        // guild turns up, and nothing replaces that one.
        if (isOpen && (!found || &guild == own)) found = &guild;
    }
    return found;
}

// Both outcomes count for the guild of the party's first member, so the party mustn't be empty.
void GuildFight(CRealm& realm, const Party& party, bool hasWon) {
    constexpr u32 GAIN = 15, LOSS = 10;
    const Account& leader = *party.members.front();  // who may have lost his connection
    Guild* const guild = realm.accounts.guilds.Find(leader);
    if (!guild) return;
    // The loss is at most what there is: 7 points fall to 0 and don't wrap.
    guild->rating = hasWon ? guild->rating + GAIN : guild->rating - std::min(guild->rating, LOSS);
    MembersTellSurely(realm, party, {TEXT_RATING, {{TEXT_STR1, guild->name.c_str()}, {TEXT_NUM1, guild->rating}}});
    // Unlike the rating, these lines go only to those of the party who are in this guild.
    const auto tellGuild = [&](u32 text) {
        for (const Account* const member : party.members)
            if (realm.accounts.guilds.Find(*member) == guild) MemberTellSurely(realm, *member, text);
    };
    // Without a cape a victory raises the rating but wins no hall. The guild has to buy one and
    // win again.
    if (hasWon && guild->status < GUILD_STATUS_TABARD) {
        tellGuild(TEXT_NO_CAPE);
    } else if (hasWon && guild->status < GUILD_STATUS_HALL) {
        guild->status = GUILD_STATUS_HALL;
        guild->Record(GUILD_EVENT_HALL, guild->Find(leader)->name);
        tellGuild(TEXT_NEW_HALL);
    }
    realm.accounts.SetChanged();
    GuildsTellChanges(realm);
}
