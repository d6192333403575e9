/*
 * Lets players watch games that others play, and shows the parties in their colours to those who
 * fight or watch. OnList describes the games; OnJoin admits a second player object for the same
 * account, marked as an observer and tied to the zone of the chosen game. Once ObserverEnter has
 * shown him that zone, Step moves his view between the players or sends him home when the game is
 * over. The agent he watches is kept in talk.partner, and s_views says how long the view stays and
 * whether it may change by itself.
 */
#include "Realm/Game/Observers.h"

#include <algorithm>

#include "Base/ExeTime.h"
#include "Game/Agent/AgentWire.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharWire.h"
#include "Game/Mission/MissionWire.h"
#include "Game/Party/PartyWire.h"
#include "Realm/Game/Achievements.h"
#include "Realm/Game/Battles.h"
#include "Realm/Game/Cup.h"
#include "Realm/Game/Explore.h"
#include "Realm/Game/Facts.h"
#include "Realm/Game/Party.h"
#include "Realm/Game/Scores.h"
#include "Realm/Realm.h"

namespace {

// Stored in talk.partner by OnWatchMarker. Step then leaves the view alone, until the observer
// picks an agent and Watch overwrites the value.
constexpr u32 WATCHES_PLACE = ~0u;  // in place of an agent

struct View {
    bool isAutomatic = true;  // goes to those who fight
    f64 stayUntil = 0;        // with the one who is watched
};
const TState<View> s_views;  // of observers

// Games are known by the number of a player in them: that is enough for as long as a list is read.
std::vector<const Player*> GetGames(const CRealm& realm) {
    std::vector<const Player*> games;
    for (const auto& player : realm.players.GetAll())
        if (player->agent && !player->zone->map.isOutpost &&
            std::ranges::none_of(games, [&](const Player* other) { return other->zone == player->zone; }))
            games.push_back(player.get());
    return games;
}

// Though he may be on his way: clients introduce both teams to whoever comes first.
const Player& GetLeader(const CRealm& realm, const Party& party) {
    // The party is compared as well as the account, because one account can have two players for a
    // while, as after OnJoin.
    const auto isHe = [&](const auto& player) {
        return player->party.get() == &party && player->account == party.members.front();
    };
    const auto leader = std::ranges::find_if(realm.players.GetAll(), isHe);
    // Without him the first one present stands in, so a party passed here needs a player in the
    // zone or its leader in the realm.
    return leader == realm.players.GetAll().end() ? *party.players.front() : **leader;
}

// The leader of a party that will meet this one; null: it has come, or there is none.
const Player* FindComingRival(const CRealm& realm, const Party& party) {
    const auto comes = [&](const auto& other) {
        return BattleMeets(party, *other->party) && other->party->players.empty();
    };
    const auto rival = std::ranges::find_if(realm.players.GetAll(), comes);
    return rival == realm.players.GetAll().end() ? nullptr : rival->get();
}

CText GetName(const Player& leader) {
    return CText(TEXT_PARTY_OF, {{TEXT_CODED1, CText(TEXT_LITERAL, {{TEXT_STR1, leader.character.c_str()}}).Get()}});
}

// Under which heading it stands.
enum EKind : u32 { KIND_EXPEDITION = 1, KIND_GUILDS = 2, KIND_TEAMS = 3, KIND_CUP = 8, KIND_CUP_FINAL = 9 };
// The cases build on each other: past the first line the team slots are full, past the second
// there is a match. A called match goes under the cup before tabards are looked at, so two guilds
// that meet there don't end up under KIND_GUILDS.
EKind GetKind(const MissionMsgObserveGame& game, const CZone& zone, const Match* match) {
    if (game.teamCount < arrsize(game.teams)) return KIND_EXPEDITION;
    if (!match) return KIND_TEAMS;
    if (match->called) return CupIsFinal(zone.realm) ? KIND_CUP_FINAL : KIND_CUP;
    return game.teams[0].hasTabard && game.teams[1].hasTabard && !match->isWithinGuild ? KIND_GUILDS : KIND_TEAMS;
}

MissionMsgObserveGame Describe(const Player& first) {
    constexpr u32 SECONDS = 60;
    const CZone& zone = *first.zone;
    // The minutes are rounded down but are at least 1: 45 seconds give 1, and 150 give 2.
    MissionMsgObserveGame game{.gameKey = first.number,
                               .mapId = zone.map.id,
                               .minutes = std::max(static_cast<u32>(zone.now) / SECONDS, 1u),
                               .kind = 0,
                               .event = 0,
                               .teamCount = 0,
                               .teams = {}};
    // Teams beyond the slots of the message are dropped.
    const auto add = [&](const Player& leader, u32 side) {
        if (game.teamCount == arrsize(game.teams)) return;
        auto& team = game.teams[game.teamCount++];
        team.colorId = ScoreGetColor(ScoreGetSide(side));
        GetName(leader).CopyTo(team.codedName);
        if (const Guild* const guild = zone.realm.accounts.guilds.Find(*leader.account)) {
            team.hasTabard = true;
            std::ranges::copy(guild->tabard, team.tabard);
        }
    };
    for (const auto& party : zone.parties)
        add(GetLeader(zone.realm, *party), party->team);
    // Parties in the zone come first, then one that is still on its way. Rivals that are no party
    // fill in only when a single team stands there, so they land in slot 1.
    if (const Player* const rival = FindComingRival(zone.realm, *first.party)) add(*rival, rival->party->team);
    if (const u32 rivals = BattleGetRivals(zone); rivals && game.teamCount == 1) {
        game.teams[game.teamCount++].colorId = ScoreGetColor(SIDE_RED);
        CText(rivals).CopyTo(game.teams[1].codedName);
    }
    // Last, because the kind depends on the number of teams and on their tabards.
    game.kind = GetKind(game, zone, first.party->match.get());
    return game;
}

void OnList(Player& player, const MissionCmdObserveList&) {
    player.session->Say(MissionMsgObserveTable{.step = MISSION_TABLE_BEGIN});
    for (const Player* const other : GetGames(player.zone->realm))
        player.session->Say(Describe(*other));
    player.session->Say(MissionMsgObserveTable{.step = MISSION_TABLE_END});
}

void OnJoin(Player& player, const MissionCmdObserveJoin& wish) {
    constexpr u32 TEXT_ONLY_ALONE = 62411;
    CRealm& realm = player.zone->realm;
    const std::vector<const Player*> games = GetGames(realm);
    // The key is the number of the player who stood for the game in the list. It matches only
    // while he still does; otherwise the wish is refused as for a game that is over.
    const auto game = std::ranges::find(games, wish.gameKey, &Player::number);
    player.session->Say(MissionMsgObserveAnswer{});
    if (!player.zone->map.isOutpost) return Refuse(player, TEXT_ONLY_IN_OUTPOSTS);
    if (game == games.end()) return Refuse(player, TEXT_GAME_OVER);
    if (PartyGetMembers(*player.party).size() > 1) return Refuse(player, TEXT_ONLY_ALONE);
    // A second wish while he is leaving ends here, so he is admitted once.
    if (std::exchange(player.isLeaving, true)) return;
    const std::shared_ptr<CZone> zone = (*game)->zone;
    Player& next = realm.players.Admit(*player.account, player.character, zone->map.id);
    // Admit is given a map id, which several games may share; this line puts him into the very one
    // he chose.
    next.zone = zone;
    next.isObserver = true;
    next.home = player.mapId;
    next.homeHall = player.hall;
    next.town = player.town;
    next.party->mode = player.party->mode;  // in which he comes home
    player.session->Say(MissionMsgTravel{.mapId = zone->map.id, .host = 0, .port = realm.port, .key = next.key});
}

// ---- The parties on a map, in their colours: for those who fight each other, and who watches ----

const TState<KnownFacts> s_teams;  // of players: they have to know them before their windows open

void ListTeam(CFacts& facts, u32 party, u32 team, const CText& name, const Guild* guild) {
    MissionMsgParty record{.party = party,
                           .teamToken = team,
                           .codedName = {},
                           .colorId = ScoreGetColor(ScoreGetSide(team)),
                           .rank = 0,
                           .rating = 0,
                           .region = TERRITORIES,
                           .tabard = {},
                           .flags = 0};
    name.CopyTo(record.codedName);
    if (guild) {
        std::ranges::copy(guild->tabard, record.tabard);
        record.rank = facts.zone.realm.accounts.guilds.GetRank(*guild);
        record.rating = guild->rating;
        record.flags = MISSION_PARTY_GUILD | MISSION_PARTY_TABARD;
    }
    facts.SayPassing(record, record);
}

void TellTeams(const Player& player, bool onlyOwn = false) {
    const CZone& zone = *player.zone;
    // Observers hear of the teams on maps without starts too; players don't.
    if (zone.parties.empty() || (zone.starts.empty() && !player.isObserver)) return;
    CFacts facts(player, s_teams[player]);
    const auto list = [&](const Player& leader, u32 party, u32 team) {
        ListTeam(facts, party, team, GetName(leader), zone.realm.accounts.guilds.Find(*leader.account));
    };
    for (const auto& party : zone.parties)
        if (!onlyOwn || party == player.party) list(GetLeader(zone.realm, *party), party->number, party->team);
    if (onlyOwn) return facts.Finish();
    // One rival at most is listed, and under PARTY_OF_RIVALS, because party numbers are counted
    // per zone and this one hasn't got its number here yet.
    if (const Player* const rival = FindComingRival(zone.realm, *zone.parties.front()))
        list(*rival, PARTY_OF_RIVALS, rival->party->team);
    else if (const u32 rivals = BattleGetRivals(zone))
        ListTeam(facts, PARTY_OF_RIVALS, TEAM_FOES, rivals, nullptr);
    facts.Finish();
}

// Clients show the teams that they know when their view opens, in the middle of the screen. Who comes back into a fight
// hears of the others after that.
void IntroduceTeams(Player& player) {
    // With the record cleared, the teams count as unknown and are told again. When this call names
    // only his own, Hold brings the others, as it calls TellTeams without that limit.
    s_teams[player].clear();
    TellTeams(player, !player.isObserver && BattleHasBegun(*player.zone));
}

// ---- While he watches ----

// The fallen watch their party until they are on their feet again.
const TState<u32> s_watched;

void WatchFriend(Player& player, const Agent& agent) {
    // A companion stands for its leader, so the fallen may watch both players and companions of
    // their own party.
    const Player* const friendly = agent.player ? agent.player : agent.leader;
    if (player.agent && !player.agent->IsAlive() && friendly && friendly->party == player.party)
        s_watched[player] = agent.id;
}

void Hold(CFacts& facts) {
    TellTeams(facts.player);
    const Agent* const own = facts.player.agent;
    if (!own) return;
    u32& watched = s_watched[facts.player];
    // The choice is dropped when he stands again or the watched agent has left the zone. The
    // second message below points the view back to his own agent.
    if (own->IsAlive() || !facts.zone.agents.contains(watched)) watched = 0;
    if (watched) facts.Say(CharMsgWatch{.agentId = watched}, CharMsgWatch{.agentId = own->id});
}

void Watch(Player& player, const Agent* agent) {
    if (!agent || !agent->IsCharacter()) return;
    if (!player.isObserver) return WatchFriend(player, *agent);
    constexpr f64 STAY_SECONDS = 5;
    player.talk.partner = agent->id;
    // Holds off FollowAction for a while: an agent chosen at 100 stays until 105, unless it leaves
    // the zone.
    s_views[player].stayUntil = player.zone->now + STAY_SECONDS;
    player.session->Say(CharMsgWatch{.agentId = agent->id});
}

void OnWatchAgent(CGameSession& session, const CharAskWatchAgent& wish) {
    Player& player = session.GetPlayer();
    if (player.zone) Watch(player, player.zone->Find(wish.agentId));
}

void OnWatchPlayer(CGameSession& session, const CharAskWatchPlayer& wish) {
    Player& player = session.GetPlayer();
    if (!player.zone) return;
    for (const Player* const other : player.zone->GetPlayers())
        if (other->number == wish.player) Watch(player, other->agent);
}

void OnCameraFlag(CGameSession& session, const CharAskCameraFlag& wish) {
    s_views[session.GetPlayer()].isAutomatic = wish.isAutomatic;
}

// From somebody who has gone to anybody, and from somebody idle to a player who fights.
void FollowAction(Player& player, const std::vector<Player*>& players) {
    const View& view = s_views[player];
    const f64 now = player.zone->now;
    const auto fights = [now](const Agent& agent) { return agent.IsAlive() && now < agent.calmAt; };
    const Agent* const watched = player.zone->Find(player.talk.partner);
    // Somebody who has gone is replaced even when the automatic view is off or the stay isn't
    // over.
    if (!watched) return Watch(player, players.front()->agent);
    if (!view.isAutomatic || now < view.stayUntil || fights(*watched)) return;
    const auto fighter = std::ranges::find_if(players, [&](const Player* other) { return fights(*other->agent); });
    if (fighter != players.end()) Watch(player, (*fighter)->agent);
}

// The game is over when the last of its players has gone, and not for a moment.
bool GoesOn(const CZone& zone) {
    constexpr u32 PATIENCE_MS = 60'000;
    // Observers don't count, so they can't keep a game going by themselves. A player without a
    // connection counts for 60 seconds from goneSince; at 60'000 ms he no longer does.
    return std::ranges::any_of(zone.realm.players.GetAll(), [&](const auto& player) {
        return player->zone.get() == &zone && !player->isObserver &&
               (player->session || ExeTimeGetMs() - player->goneSince < PATIENCE_MS);
    });
}

void GoHome(CRealm& realm, Player& player) {
    // Step comes here again while the observer is still in the zone; the flag lets the first call
    // through, so he is admitted home once.
    if (std::exchange(player.isLeaving, true)) return;
    const Player& next = realm.players.AdmitHome(player);
    player.session->Say(MissionMsgTravel{.mapId = next.mapId, .host = 0, .port = realm.port, .key = next.key});
}

void OnWatchMarker(CGameSession& session, const CharAskWatchMarker& wish) {
    Player& player = session.GetPlayer();
    if (!player.isObserver || !BattleHasFlag(*player.zone, wish.marker)) return;
    player.talk.partner = WATCHES_PLACE;
    session.Say(CharMsgWatch{.marker = wish.marker});
}

void Step(CRealm& realm, u32) {
    // Collected first, because GoHome admits players to the realm, and the list that is read here
    // may change under the loop.
    std::vector<Player*> observers;
    for (const auto& player : realm.players.GetAll())
        if (player->isObserver && IsThere(*player)) observers.push_back(player.get());
    for (Player* const player : observers) {
        const std::vector<Player*> players = player->zone->GetPlayers();
        if (!GoesOn(*player->zone))
            GoHome(realm, *player);
        else if (!players.empty() && player->talk.partner != WATCHES_PLACE)
            FollowAction(*player, players);
    }
}

const CGameModule s_module({GameReceiveFromAll<OnList>(), GameReceiveFromAll<OnJoin>(), MsgReceive<OnWatchAgent>(),
                            MsgReceive<OnWatchPlayer>(), MsgReceive<OnWatchMarker>(), MsgReceive<OnCameraFlag>()},
                           {.step = Step, .arrive = IntroduceTeams, .hold = Hold});

}  // namespace

void ObserverEnter(Player& player) {
    CZone& zone = *player.zone;
    CGameSession& session = *player.session;
    if (std::ranges::count(zone.observers, &player)) return;
    zone.observers.push_back(&player);
    // Zone time is in seconds, the message in milliseconds: 12.5 becomes 12500.
    session.Say(AgentMsgTime{.ms = static_cast<u32>(zone.now * 1000)});
    for (const auto& [id, agent] : zone.agents)
        zone.Show(session, agent);
    ExploreShowWatched(player);
    IntroduceTeams(player);
    AchievementsTell(player);

    // The client's view opens on a place; there is somebody to watch as soon as the realm takes its next step.
    constexpr u32 MARKER = 1;
    // A party listed in the zone has a player in it, since Vanish takes out the ones left empty.
    // On a map without parties the view opens at the start.
    const Coord2f point =
        zone.parties.empty() ? zone.map.start.point : zone.parties.front()->players.front()->agent->point;
    session.Say(CharMsgMarker{.marker = MARKER, .point = {point.x, point.y}, .plane = zone.ground.GetPlane(point)});
    session.Say(CharMsgWatch{.marker = MARKER});
}

void ObserverLeave(Player& player) {
    std::erase(player.zone->observers, &player);
}
