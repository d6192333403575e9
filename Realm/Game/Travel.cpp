/*
 * Moves players between maps, whether they ask for it, reach an exit or talk to a guide. Most
 * requests come to TravelTo, which decides who may go, and then to TravelSend, which prepares a
 * new party and a player record at the goal and tells each connected client to go there. Where a
 * question is due first, it is sent and the handler stops; the client repeats the request when the
 * answer is yes. TravelFindWay only looks up a route and moves nobody.
 */
#include "Realm/Game/Travel.h"

#include <algorithm>
#include <cmath>

#include "Game/Mission/MissionWire.h"
#include "Game/Party/PartyWire.h"
#include "Realm/Game/Party.h"
#include "Realm/Game/Talk.h"
#include "Realm/Game/Walking.h"
#include "Realm/Realm.h"
#include "Text/ConstMission.h"

namespace {

constexpr u32 TEXT_ALONE = 62204, TEXT_CHOICE_ROAD = 62266, TEXT_OTHER_DISTRICT = 62363;

// The outpost that he is in, or comes back to.
u32 FindHome(const World& world, const Player& player) {
    const MapInfo& map = *world.FindMap(player.mapId);
    if (player.hall && player.town != MISSIONS) return player.town;
    return map.isOutpost && !player.hall ? map.id : map.nextMap;
}

// At least one of the players must have an agent, as the result is used unchecked. Members who
// lost their connection have none.
const Player& GetFirst(const std::vector<Player*>& players) {  // who is there
    return **std::ranges::find_if(players, &Player::agent);
}

void GoTo(Player& player, u32 mapId) {
    const MapInfo* const map = player.zone->realm.world.FindMap(mapId);
    if (!map) return player.session->Say(PartyMsgRefused{.result = NET_ERR_NO_DISTRICT});
    TravelTo(player, *map, map->start);
}

constexpr u32 TEXT_LEAVE_PARTY = 62272;  // who goes alone

// A mission begins where parties set out for it. Whoever wants to go there is told so before he finds himself there.
bool IsToldTheWay(const Player& player, const MapInfo& mission, bool isSure) {
    constexpr u32 TEXT_SETS_OUT = 62295, TEXT_SETS_OUT_HERE = 62296, MS = 12'000;
    const CText name(ConstMissionGetData(mission.id).name), from(ConstMissionGetData(mission.nextMap).name);
    if (player.zone->map.id == mission.nextMap) {
        ShowHint(player, TEXT_SETS_OUT_HERE, CText(TEXT_SETS_OUT_HERE, {{TEXT_CODED1, name.Get()}}), MS);
        return true;
    }
    if (isSure || !PartyIsLeader(player)) return false;
    TravelAsk(player, CText(TEXT_SETS_OUT, {{TEXT_CODED1, name.Get()}, {TEXT_CODED2, from.Get()}}));
    return true;
}

// This realm is one district of its territory.
bool IsInRealm(const MissionCmdTravelToMap& wish) {
    constexpr i32 OWN_TERRITORY = -3;
    return (wish.territory == OWN_TERRITORY || wish.territory == REALM_TERRITORY) && wish.district <= 1;
}

// A mission is not entered from here: the journey goes to its nextMap, the outpost where it
// begins. After a yes the request comes with fromGame 0, which skips the questions. An unknown map
// falls through to GoTo, which refuses it.
void OnToMap(Player& player, const MissionCmdTravelToMap& wish) {
    const MapInfo* const map = player.zone->realm.world.FindMap(wish.mapId);
    const bool isMission = map && ConstMissionGetData(map->id).category == MISSION_CATEGORY_MISSION;
    if (isMission && IsToldTheWay(player, *map, !wish.fromGame)) return;
    if (TravelAsksFirst(player, wish.fromGame)) return;
    if (wish.fromGame && !IsInRealm(wish)) return TravelAsk(player, TEXT_OTHER_DISTRICT);
    GoTo(player, isMission ? map->nextMap : wish.mapId);
}

void OnReturn(Player& player, const MissionCmdTravelReturn& wish) {
    if (TravelAsksFirst(player, wish.fromGame)) return;
    TravelBack(TravelGetCompany(player));
}

// Nobody goes alone to where foes are stronger without having been asked.
void OnEnter(Player& player, const PartyCmdEnter& wish) {
    const bool isAlone = player.party->players.size() == 1 && player.companions.empty();
    // Goes in at once unless it is the first request of somebody alone, without companions, in a
    // party whose mode isn't 0. The repeated request has isFirst unset and so gets through.
    if (!wish.isFirst || !player.party->mode || !isAlone) return TravelEnterMission(player);
    PartyMsgEnterAnswer question{.result = 0, .kind = 0, .codedText = {}};
    CText(TEXT_ALONE).CopyTo(question.codedText);
    player.session->Say(question);
}

// TravelTo is given the first player of the party, not the one at the exit, so if that one leads,
// the whole company goes whoever gets there first. The isLeaving test keeps a player who still
// stands in the exit from starting the journey again.
void Live(Player& player) {
    const MapInfo& map = player.zone->map;
    const MapInfo* const next = player.zone->realm.world.FindMap(map.nextMap);
    if (next && map.IsExit(player.agent->point) && !player.isLeaving)
        TravelTo(*player.party->players.front(), *next, next->entrance);
}

const CGameModule s_module({GameReceive<OnToMap>(), GameReceive<OnReturn>(), GameReceive<OnEnter>()}, {.live = Live});

// ---- Guides, who know the way to the next map, and ferrymen, who lead to another land ----

constexpr CSection::Key LEADS = u"Leads";

enum EWay { TO_THE_NEXT_MAP, ACROSS_THE_LAKE, TO_ANOTHER_PLACE };

// A guide without a Leads entry gets MISSIONS as the goal, for which no map is expected, and so
// counts as one to the next map. A goal in another land makes him a ferryman. One guide thus
// matches exactly one of the three answers below.
template <EWay way>
bool IsGuide(const Player& player, const Person& person) {
    const CZone& zone = *player.zone;
    const MapInfo* const goal = zone.realm.world.FindMap(person.section->Number(LEADS, MISSIONS));
    const EWay his = !goal ? TO_THE_NEXT_MAP : goal->land != zone.map.land ? ACROSS_THE_LAKE : TO_ANOTHER_PLACE;
    return person.role == u"Guide" && way == his;
}
const TState<bool> s_isWarned;  // of talks
// The label is a template argument so that the same choice can be offered again after the warning.
// A leader goes at once. Anyone else is warned the first time in a talk, when the flag is still
// false, and goes when he chooses it again.
template <u32 label>
void Lead(Player& player, const Person& person) {
    if (PartyIsLeader(player) || std::exchange(s_isWarned[player.talk], true))
        return GoTo(player, person.section->Number(LEADS, player.zone->map.nextMap));
    TalkSay(player, TEXT_LEAVE_PARTY);
    TalkOffer(player, label);
}
const CTalkAnswer s_way({TEXT_CHOICE_TRAVEL, Lead<TEXT_CHOICE_TRAVEL>, IsGuide<TO_THE_NEXT_MAP>});
const CTalkAnswer s_ferry({TEXT_CHOICE_FERRY, Lead<TEXT_CHOICE_FERRY>, IsGuide<ACROSS_THE_LAKE>});
const CTalkAnswer s_road({TEXT_CHOICE_ROAD, Lead<TEXT_CHOICE_ROAD>, IsGuide<TO_ANOTHER_PLACE>});

}  // namespace

std::vector<Player*> TravelGetCompany(Player& player) {
    return PartyIsLeader(player) ? PartyGetMembers(*player.party) : std::vector{&player};
}

// Alone, without leading, a player gets only to outposts; then his company is just himself. A null
// result means that he was refused and has been told.
std::shared_ptr<Party> TravelTo(Player& player, const MapInfo& map, const Spot& spot) {
    if (PartyIsLeader(player) || map.isOutpost) return TravelSend(TravelGetCompany(player), map, spot);
    player.session->Say(PartyMsgRefused{.result = RESULT_ONLY_LEADER});
    return nullptr;
}

void TravelEnterMission(Player& player) {
    GoTo(player, player.zone->map.nextMap);
}

std::shared_ptr<Party> TravelSend(const std::vector<Player*>& players, const MapInfo& map, const Spot& spot, u32 hall) {
    const Player& first = GetFirst(players);
    CRealm& realm = first.zone->realm;
    // The travellers become a new party, which takes over foes from the old one.
    const auto party = std::make_shared<Party>(Party{.mode = PartyGetChosenMode(first), .foes = first.party->foes});
    for (Player* const player : players) {
        // Whoever is on his way already is left out, so he isn't admitted twice.
        if (player->isLeaving) continue;
        const u32 town = hall ? FindHome(realm.world, *player) : MISSIONS;
        // Copied before the player is admitted or redirected, and put into the new record
        // afterwards.
        const std::vector<u32> companions = player->sheet.companions;
        // Connected players are admitted to the new map. Those without a session are redirected,
        // so they join the same party when they return.
        Player& next = player->session ? realm.players.Admit(*player->account, player->character, map.id)
                                       : realm.players.Redirect(*player, map.id);
        next.spot = spot;
        next.hall = hall;
        next.town = town;
        next.sheet.companions = companions;
        next.party = party;
        party->members.push_back(player->account);
        if (!player->session) continue;  // he'll hear it when he comes back
        player->isLeaving = true;
        // The client needs the key of the new record to be matched with it when it connects.
        player->session->Say(MissionMsgTravel{.mapId = map.id, .host = 0, .port = realm.port, .key = next.key});
    }
    if (!party->members.empty()) PartyTellAbsent(first);  // who can't come along
    return party;
}

// The first player who is present decides: his home is the goal for all, even if others would have
// another.
void TravelBack(const std::vector<Player*>& players) {
    const Player& first = GetFirst(players);
    const World& world = first.zone->realm.world;
    if (const MapInfo* const home = world.FindMap(FindHome(world, first))) TravelSend(players, *home, home->start);
}

void TravelAsk(const Player& player, const CText& whetherSure) {
    MissionMsgQuestion question{.word = 0, .codedText = {}};
    whetherSure.CopyTo(question.codedText);
    player.session->Say(question);
}

// True means that the question has been sent and the caller must stop. With fromGame 0 the answer
// is false, so a confirmed request gets through.
bool TravelAsksFirst(const Player& player, u32 fromGame) {
    const bool goesAlone = fromGame && !PartyIsLeader(player);
    if (goesAlone) TravelAsk(player, TEXT_LEAVE_PARTY);
    return goesAlone;
}

// A breadth-first search, so the way found crosses the fewest maps. The result is a point on the
// starting map, not at the goal; if both maps are the same, it is a default coordinate. The
// starting map must be known to the world.
std::optional<Coord2f> TravelFindWay(const World& world, u32 from, u32 to) {
    struct Reached {
        u32 mapId;
        Coord2f start;  // of the way there
    };
    std::vector<Reached> reached{{from, {}}};
    // The list is both the queue and the record of what was visited. It grows during the loop, so
    // it is walked by index; iterators could become invalid.
    for (std::size_t i = 0; i < reached.size(); ++i) {
        const MapInfo& map = *world.FindMap(reached[i].mapId);
        const auto open = [&](u32 next, Coord2f door) {
            // From the first map the door itself is noted, and later maps inherit it: if door D
            // leads from A to B and B leads on to C, then C has D as its start too.
            if (world.FindMap(next) && !std::ranges::count(reached, next, &Reached::mapId))
                reached.push_back({next, i ? reached[i].start : door});
        };
        if (map.exit) open(map.nextMap, *map.exit);
        // Guides count as doors, with the same default as in Lead: without a Leads entry they lead
        // to nextMap. Their route must have at least one point.
        for (const Spawn& spawn : map.spawns)
            if (spawn.person->role == u"Guide")
                open(spawn.person->section->Number(LEADS, map.nextMap), spawn.route.front());
    }
    const auto goal = std::ranges::find(reached, to, &Reached::mapId);
    if (goal == reached.end()) return std::nullopt;
    return goal->start;
}
