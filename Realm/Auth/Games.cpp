#include "Realm/Auth/AuthSession.h"
#include "Realm/Auth/Friends.h"
#include "Realm/Game/Guilds.h"
#include "Realm/Game/Halls.h"
#include "Realm/Realm.h"
#include "Text/ConstMission.h"

// Ways into the game.

constexpr u32 MAP_START = 0;

static void Grant(CAuthSession& session, const Player& player, u32 transaction) {
    AuthGameGranted granted{};
    granted.transaction = transaction;
    granted.port = session.GetRealm().port;
    granted.key = player.key;
    granted.mapId = player.mapId;
    granted.territory = player.account->GetTerritory();
    session.Say(granted);
}

// Where his party awaits him after a restart of the realm he comes back to it.
static Player& Admit(CRealm& realm, Account& account, const std::u16string& character, u32 mapId, u32 hall = 0) {
    Player* player = realm.players.Find(account);
    const bool isAwaited = player && !player->session && !player->zone && player->character == character &&
                           player->mapId == mapId && player->hall == hall;
    if (!isAwaited) player = &realm.players.Admit(account, character, mapId);
    player->key = MakeKey();
    player->hall = hall;
    return *player;
}

// Who was in his own guild's hall comes back by its key, a visitor by the map alone. One that isn't open to him any
// more is no reason not to play.
static Player& AdmitToHall(CRealm& realm, Account& account, const std::u16string& character, const GameKey& key) {
    const Guild* const host = HallFindHost(realm, account, key);
    return host ? Admit(realm, account, character, GuildGetHall(realm.world, *host), host->index)
                : Admit(realm, account, character, MAP_START);
}

static void OnRequest(CAuthSession& session, Account& account, const AuthGameRequest& request) {
    CRealm& realm = session.GetRealm();
    CPlayers& players = realm.players;
    const Character* const character = session.GetCharacter();
    const std::u16string name = character ? character->name : std::u16string();
    Player* const own = players.Find(account);                                     // who goes on with his game
    const bool isOnHisWay = own && !own->key.IsNone() && request.key == own->key;  // and the line has failed
    const bool isOwnGame = request.kind == NET_GAME_BY_KEY && (request.key == account.key || isOnHisWay);
    if (request.kind != NET_GAME_CHARACTER_CREATION && !isOwnGame && !character)
        return session.Refuse(request.transaction, NET_ERR_CHARACTER_UNKNOWN);
    switch (request.kind) {
        case NET_GAME_BY_KEY: {
            if (!isOwnGame) return Grant(session, AdmitToHall(realm, account, name, request.key), request.transaction);
            if (!own) return session.Refuse(request.transaction, NET_ERR_GAME_ENDED);
            own->key = MakeKey();
            return Grant(session, *own, request.transaction);
        }
        case NET_GAME_BY_MAP: {
            const MapInfo* const map = realm.world.FindMap(request.mapId);
            // Without a world, as tests have it, everybody gets in and sees nothing.
            if (!map && !realm.world.maps.empty()) return session.Refuse(request.transaction, NET_ERR_NO_DISTRICT);
            if (own && own->isObserver && own->character == name && own->home == request.mapId)
                return Grant(session, players.AdmitHome(*own), request.transaction);
            if (map && ConstMissionGetData(map->id).category == MISSION_CATEGORY_GUILD_HALL)
                return Grant(session, AdmitToHall(realm, account, name, {}), request.transaction);
            return Grant(session, Admit(realm, account, name, request.mapId), request.transaction);
        }
        case NET_GAME_RETURN_POINT:
            return Grant(session, Admit(realm, account, name, MAP_START), request.transaction);
        case NET_GAME_CHARACTER_CREATION:
            return Grant(session, players.Admit(account, {}, MAP_START), request.transaction);
        default:
            session.Refuse(request.transaction, NET_ERR_NOT_NOW);
    }
}

static void OnLeave(CAuthSession& session, Account& account, const AuthGameLeave&) {
    session.GetRealm().players.Remove(account);
    FriendsTellStatus(session.GetRealm(), account);
}

static void OnQuery(CAuthSession& session, Account&, const AuthDistrictQuery& request) {
    AuthDistrictCounts answer{};
    answer.transaction = request.transaction;
    answer.count = arrsize(answer.counts);
    answer.counts[0] = session.GetRealm().world.FindMap(request.mapId) && request.territory == REALM_TERRITORY;
    session.Say(answer);
}

static const CAuthModule s_module({AuthReceive<OnRequest>(), AuthReceive<OnLeave>(), AuthReceive<OnQuery>(),
                                   // It was answered at once: there is nothing left to cancel but the game itself.
                                   AuthReceive<[](CAuthSession& session, Account& account, const AuthGameCancel&) {
                                       OnLeave(session, account, {});
                                   }>()},
                                  {MsgSend<AuthGameGranted>(), MsgSend<AuthDistrictCounts>()});
