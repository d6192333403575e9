#include "Realm/Game/Halls.h"

#include "Game/Mission/MissionWire.h"
#include "Game/Party/PartyWire.h"
#include "Net/NetConst.h"
#include "Realm/Game/Guilds.h"
#include "Realm/Game/Travel.h"
#include "Realm/Realm.h"
#include "Text/ConstMission.h"

namespace {

constexpr u32 TEXT_NO_CAPE = 62252;

bool MayVisit(CGuilds& guilds, Guild& host, const Account& account) {
    const Membership* const member = host.Find(account);
    if (member && member->rank != GUILD_RANK_INVITED) return true;
    Guild* const own = guilds.Find(account);
    return own && &guilds.GetAllianceLeader(*own) == &guilds.GetAllianceLeader(host);
}

void OnByKey(Player& player, const MissionCmdTravelByKey& wish) {
    CRealm& realm = player.zone->realm;
    CGuilds& guilds = realm.accounts.guilds;
    Guild* const host = guilds.Find(wish.key);
    const MapInfo* const hall = host ? realm.world.FindMap(HallGetMap(realm.world, *host)) : nullptr;
    if (!hall || !MayVisit(guilds, *host, *player.account))
        return player.session->Say(PartyMsgRefused{.result = NET_ERR_GAME_ENDED});
    TravelTo(player, *hall, hall->start, host->index);
}

const CGameModule s_module({GameReceive<OnByKey>()});

}  // namespace

u32 HallGetMap(const World& world, const Guild& guild) {
    if (guild.status >= GUILD_STATUS_HALL)
        for (const MapInfo& map : world.maps)
            if (ConstMissionGetData(map.id).category == MISSION_CATEGORY_GUILD_HALL) return map.id;
    return MISSIONS;
}

void GuildFight(Player& leader, bool hasWon) {
    constexpr u32 GAIN = 15, LOSS = 10;
    CRealm& realm = leader.zone->realm;
    Guild* const guild = realm.accounts.guilds.Find(*leader.account);
    if (!guild) return;
    guild->rating = hasWon ? guild->rating + GAIN : guild->rating - std::min(guild->rating, LOSS);
    if (hasWon && guild->status < GUILD_STATUS_TABARD) {
        TellPlayer(leader, TEXT_NO_CAPE);
    } else if (hasWon && guild->status < GUILD_STATUS_HALL) {
        guild->status = GUILD_STATUS_HALL;
        guild->Record(GUILD_EVENT_HALL, leader.character);
    }
    realm.accounts.SetChanged();
    GuildsTellChanges(realm);
}
