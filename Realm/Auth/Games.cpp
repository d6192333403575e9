#include "Realm/Auth/AuthSession.h"
#include "Realm/Realm.h"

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

static void OnRequest(CAuthSession& session, Account& account, const AuthGameRequest& request) {
    CPlayers& players = session.GetRealm().players;
    const Character* const character = session.GetCharacter();
    const std::u16string name = character ? character->name : std::u16string();
    if (request.kind != NET_GAME_CHARACTER_CREATION && request.kind != NET_GAME_BY_KEY && !character)
        return session.Refuse(request.transaction, NET_ERR_CHARACTER_UNKNOWN);
    switch (request.kind) {
        case NET_GAME_BY_KEY: {  // the account's own game, which goes on
            Player* const player = request.key == account.key ? players.Find(account) : nullptr;
            if (!player) return session.Refuse(request.transaction, NET_ERR_GAME_ENDED);
            player->key = MakeKey();
            return Grant(session, *player, request.transaction);
        }
        case NET_GAME_BY_MAP:
            // Without a world, as tests have it, everybody gets in and sees nothing.
            if (const World& world = session.GetRealm().world; !world.maps.empty() && !world.FindMap(request.mapId))
                return session.Refuse(request.transaction, NET_ERR_NO_DISTRICT);
            return Grant(session, players.Admit(account, name, request.mapId), request.transaction);
        case NET_GAME_RETURN_POINT:
            return Grant(session, players.Admit(account, name, MAP_START), request.transaction);
        case NET_GAME_CHARACTER_CREATION:
            return Grant(session, players.Admit(account, {}, MAP_START), request.transaction);
        default:
            session.Refuse(request.transaction, NET_ERR_NOT_NOW);
    }
}

static void OnLeave(CAuthSession& session, Account& account, const AuthGameLeave&) {
    session.GetRealm().players.Remove(account);
}

static void OnQuery(CAuthSession& session, Account& account, const AuthDistrictQuery& request) {
    AuthDistrictCounts answer{};
    answer.transaction = request.transaction;
    answer.count = arrsize(answer.counts);
    answer.counts[0] = session.GetRealm().world.FindMap(request.mapId) && request.territory == account.GetTerritory();
    session.Say(answer);
}

static const CAuthModule s_module({AuthReceive<OnRequest>(), AuthReceive<OnLeave>(), AuthReceive<OnQuery>(),
                                   // It was answered at once: there is nothing left to cancel but the game itself.
                                   AuthReceive<[](CAuthSession& session, Account& account, const AuthGameCancel&) {
                                       OnLeave(session, account, {});
                                   }>()},
                                  {MsgSend<AuthGameGranted>(), MsgSend<AuthDistrictCounts>()});
