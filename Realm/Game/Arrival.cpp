#include <algorithm>

#include "Base/Log.h"
#include "Base/Time.h"
#include "Game/Agent/AgentWire.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharWire.h"
#include "Game/Mission/CharSummary.h"
#include "Game/Mission/MissionWire.h"
#include "Net/GameWire.h"
#include "Realm/Auth/Friends.h"
#include "Realm/Game/Battles.h"
#include "Realm/Game/Builds.h"
#include "Realm/Game/Bundles.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Guilds.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Looks.h"
#include "Realm/Game/Minds.h"
#include "Realm/Game/Observers.h"
#include "Realm/Game/Party.h"
#include "Realm/Game/Walking.h"
#include "Realm/Realm.h"
#include "Text/ConstLand.h"
#include "Text/ConstMission.h"
#include "Text/ConstSkill.h"

// The way into a map and out of it: first its facts, then, when the client has loaded it, all who are in it.

namespace {

std::shared_ptr<CZone> FindZone(CRealm& realm, const Player& player, const MapInfo& map) {
    for (const auto& other : realm.players.GetAll()) {
        const bool isCompany =
            map.isOutpost || other->party == player.party || BattleMeets(*other->party, *player.party);
        if (other->zone && &other->zone->map == &map && other->zone->hall == player.hall && isCompany)
            return other->zone;
    }
    const auto zone = std::make_shared<CZone>(realm, map, player.hall, player.party->mode);
    MindsPopulate(*zone);
    GameCall(&GameHooks::begin, *zone);
    return zone;
}

void TellFacts(CGameSession& session) {
    Player& player = session.GetPlayer();
    session.Say(MissionMsgPlayer{.playerNumber = player.number,
                                 .flags = player.isObserver ? u32{MISSION_PLAYER_OBSERVER} : 0,
                                 .serverTime = TimeGetSeconds()});
    session.Say(MissionMsgFacts{.territory = REALM_TERRITORY,
                                .districtLanguage = 0,
                                .district = player.zone->map.isOutpost,
                                .locationWord = MISSION_LOCATION_UNKNOWN,
                                .returnMap = player.isObserver ? player.home : MISSIONS,
                                .hallGuild = player.zone->hall,
                                .flags = 0});
    MissionMsgSkillIcons icons{};  // which it may load together with the map
    for (const u32 skill : player.sheet.build.bar)
        if (skill) icons.fileIds[icons.fileCount++] = ConstSkillGetData(skill).icon;
    session.Say(icons);
    ItemsTellAll(player);
    ItemsTellPvpUnlocks(session);
    GuildsTellAll(player);
}

void OnEnter(CGameSession& session) {
    CRealm& realm = session.GetRealm();
    Player& player = session.GetPlayer();
    const MapInfo* const map = realm.world.FindMap(player.mapId);
    if (player.character.empty() || !map) return;
    const auto refuse = [&session](u32 reason) {
        session.Say(GameEnd{.reason = reason});
        session.End();
    };
    if (ItemIdsRunShort()) return refuse(RESULT_FULL);
    const Character* const character = player.account->Find(player.character.c_str());
    std::optional<Sheet> sheet = character ? SheetLoad(realm.world, *player.account, *character) : std::nullopt;
    if (!sheet) return refuse(character ? u32{RESULT_LOCKED} : u32{NET_ERR_CHARACTER_UNKNOWN});
    // While he was away or on his way others may have sent henchmen of his away, whose places are taken now.
    const auto isGone = [&](u32 own) { return !std::ranges::count(player.sheet.companions, own); };
    if (player.spot) std::erase_if(sheet->companions, isGone);
    player.sheet = std::move(*sheet);
    player.hasSheet = true;
    if (realm.players.Keep(player)) realm.accounts.SetChanged();  // from now on its summary says nothing to the realm
    if (!player.zone) player.zone = FindZone(realm, player, *map);
    if (!player.spot) player.spot = map->start;

    LogMsg(LOG_PERF, "%s comes to map %u", player.character.c_str(), map->id);
    TellFacts(session);
    FriendsTellStatus(realm, *player.account);
    session.Say(MissionMsgLoadMap{.fileId = ConstLandGetMapFile(map->land),
                                  .mapId = map->id,
                                  .mapType = map->isOutpost ? MISSION_MAP_OUTPOST : MISSION_MAP_GAME,
                                  .start = {player.spot->point.x, player.spot->point.y},
                                  .startFacing = player.spot->facing,
                                  .connectFlags = 0});
}

Agent MakeAgent(Player& player) {
    Agent agent;
    agent.point = WalkFindRoom(*player.zone, *player.spot);
    agent.angle = player.spot->facing;
    agent.team = player.party->team;
    agent.player = &player;
    agent.build = &player.sheet.build;
    agent.level = player.sheet.GetLevel();
    agent.heart = player.heart;
    FightFillVitals(agent);
    agent.vitals[VITAL_HEALTH].value *= player.health;
    if (player.diedAt) FightLayDown(agent, *player.diedAt);
    return agent;
}

void TellOwn(CGameSession& session, const Agent& agent) {
    Player& player = session.GetPlayer();
    const Sheet& sheet = player.sheet;
    session.Say(CharMsgOwn{.agentId = agent.id, .chapter = sheet.chapter});
    session.Say(LooksOfFacts(sheet));
    BuildTell(session, agent);
    BuildTellProgress(player);

    CharMsgSettings settings{.settingsBytes = static_cast<u32>(sheet.settings.size())};
    std::ranges::copy(sheet.settings, settings.settings);
    session.Say(settings);
}

void OnMapLoaded(CGameSession& session, const MissionCmdMapLoaded& loaded) {
    Player& player = session.GetPlayer();
    if (!player.hasSheet || player.agent || player.isLeaving) return;
    if (!loaded.isLoaded) return session.Leave();
    if (player.isObserver) return ObserverEnter(player);
    CZone& zone = *player.zone;
    session.Say(AgentMsgTime{.ms = static_cast<u32>(zone.now * 1000)});
    for (const auto& [id, other] : zone.agents)
        zone.Show(session, other);
    const Agent& agent = zone.Add(MakeAgent(player));
    LogMsg(LOG_PERF, "%s stands in map %u", player.character.c_str(), zone.map.id);
    TellOwn(session, agent);
    ItemsSettle(player);
    PartyEnter(player);
    GameCall(&GameHooks::arrive, player);
    session.Say(CharMsgControl{.agentId = agent.id});
}

// Who comes back after a broken connection stands where he stood, and is as hurt as he was; the fallen lie there until
// they rise as all do.
void OnLeave(CGameSession& session) {
    Player& player = session.GetPlayer();
    if (player.isObserver) ObserverLeave(player);
    if (Agent* const agent = player.agent) {
        const Vital& health = agent->vitals[VITAL_HEALTH];
        player.spot = {agent->point, agent->angle};
        player.health = health.value / health.most;
        player.diedAt = agent->diedAt;
        player.heart = agent->heart;
        BundleDrop(*agent);
        PartyExit(player);
        player.zone->Remove(*agent);
    }
    if (session.GetRealm().players.Keep(player)) session.GetRealm().accounts.SetChanged();
    player.hasSheet = false;
    player.talk = {};
    player.goods.clear();
    const std::vector<u32> companions = player.sheet.companions;
    player.sheet = {};
    player.sheet.companions = companions;
    player.flag = {};
    player.isLeaving = false;
}

void OnSettings(CGameSession& session, const CharAskSettings& settings) {  // also for who is being created
    session.GetPlayer().sheet.settings.assign(settings.data, settings.data + settings.bytes);
}

const CGameModule s_module({MsgReceive<OnMapLoaded>(), MsgReceive<OnSettings>()}, {.enter = OnEnter, .leave = OnLeave});

}  // namespace
