/*
 * Sends parties on missions and rewards them when they are done. A leader's choice becomes a
 * journey stored in the party, and Pass carries it out once its time has come. In the mission's
 * zone Arrive starts the clock, MissionComplete settles the medal and the time of return, and Pass
 * then rewards latecomers until it takes the parties back. Hold turns the same state, the party's
 * journey and the zone's Mission, into what each player is shown. Fall and the rewards change the
 * heart of a player's agent, and with it his vitals.
 */
#include "Realm/Game/Missions.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "Game/Mission/MissionWire.h"
#include "Game/Party/PartyWire.h"
#include "Net/NetConst.h"
#include "Realm/Game/Achievements.h"
#include "Realm/Game/Builds.h"
#include "Realm/Game/Bundles.h"
#include "Realm/Game/Facts.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Members.h"
#include "Realm/Game/Minds.h"
#include "Realm/Game/Party.h"
#include "Realm/Game/Travel.h"
#include "Realm/Realm.h"
#include "Text/ConstChar.h"

namespace {

constexpr u32 TEXT_SETTING_OUT = 62170, TEXT_TIME = 62201, TEXT_DONE = 62202, TEXT_RETURN = 62203,
              TEXT_LEADS_TO = 62354;
constexpr u32 SETTING_OUT_SECONDS = 5;
constexpr f32 STAY_SECONDS = 60, CELEBRATION_SECONDS = 9;

struct Mission {
    std::optional<f64> begun;  // when the first of the party arrived
    f64 returnAt = 0;          // 0: it isn't done yet
    u32 medal = 0;
    // Accounts and not players, so that whoever leaves and comes back isn't rewarded twice.
    std::set<const Account*> rewarded = {};
};
const TState<Mission> s_missions;  // of zones

const World& GetWorld(const Player& player) {
    return player.zone->realm.world;
}

const CSection* Find(const World& world, u32 mapId) {
    for (const CSection* const mission : world.GetSections(u"Missions"))
        if (mission->Number(u"Map") == mapId) return mission;
    return nullptr;
}

// ---- At the quay ----

void OnList(Player& player, const PartyCmdMissionList&) {
    // The foes of all missions go into one list, numbered from 0 again for each mission: two
    // missions with 2 and 3 foes give 0, 1, 0, 1, 2. This number is what OnEnterAt takes as
    // foeValue.
    PartyMsgMissionList list{};
    for (const CSection* const mission : GetWorld(player).GetSections(u"Missions")) {
        list.mapIds[list.mapCount++] = mission->Number(u"Map");
        for (u32 i = 0; const Person* const foe = mission->Somebody(u"Foes", i); ++i) {
            list.foes[list.foeCount++] = i;
            list.names[list.nameCount++] = foe->name;
            list.descriptions[list.descriptionCount++] = foe->name + 1;
        }
    }
    player.session->Say(list);
}

void OnEnterAt(Player& player, const PartyCmdEnterAt& wish) {
    constexpr u32 REFUSED = 8;
    const CSection* const mission = Find(GetWorld(player), wish.mapId);
    const bool isOffered =  // some have no foes to choose from
        mission && (!mission->Somebody(u"Foes") || mission->Somebody(u"Foes", wish.foeValue));
    if (!isOffered || !PartyIsLeader(player) || !player.zone->map.isOutpost)
        return player.session->Say(
            PartyMsgEnterAnswer{.result = NET_ERR_NO_DISTRICT, .kind = REFUSED, .codedText = {}});
    // Kept in the party, because it is needed only later, when MissionCallFoes asks for it in the
    // mission's zone. For a mission without foes any number may stand here, as nobody is found for
    // it there.
    player.party->foes = wish.foeValue;
    MissionEnter(*player.party, *GetWorld(player).FindMap(wish.mapId));
}

void OnCancelEnter(Player& player, const PartyCmdCancelEnter&) {
    if (!PartyIsLeader(player)) return player.session->Say(PartyMsgRefused{.result = RESULT_ONLY_LEADER});
    if (!MissionIsSettingOut(*player.party)) return player.session->Say(PartyMsgEntry{});  // they have just gone
    // A journey without a map counts as none; the notice and the match go with it.
    MissionSetOut(*player.party, nullptr);
}

// ---- On the mission ----

void SetHeart(Agent& agent, i32 change) {
    // The vitals are scaled by new heart over old, so their unscaled size needn't be kept. From
    // 100 a change of -15 takes 480 health at most to 408, and a later +10 makes it 456, which is
    // 95 percent of 480. At a limit the ratio is 1 and nothing changes.
    constexpr i32 LEAST = 40, MOST = 110;
    const u32 before = std::exchange(agent.heart, std::clamp(static_cast<i32>(agent.heart) + change, LEAST, MOST));
    for (u32 vital = 0; vital < VITALS; ++vital) {
        agent.vitals[vital].most *= static_cast<f32>(agent.heart) / static_cast<f32>(before);
        FightTellVital(agent, vital);
    }
}

void Arrive(Player& player) {
    const CZone& zone = *player.zone;
    Mission& mission = s_missions[zone];
    // Set once, so later arrivals don't restart the clock. Without medals there is no clock, and
    // MissionComplete reads begun only for missions that have them.
    if (!mission.begun && MissionFind(zone) && *MissionFind(zone)->Text(u"Medals")) mission.begun = zone.now;
}

const MapInfo* FindOnward(const CZone& zone) {  // null: the party can only go back
    const CSection* const mission = MissionFind(zone);
    return mission ? zone.realm.world.FindMap(mission->Number(u"Onward")) : nullptr;
}

// Whoever belongs there when it is done, or comes while the others are still there.
void Reward(CZone& zone) {
    constexpr i32 GAIN = 10;
    Mission& run = s_missions[zone];
    const CSection& mission = *MissionFind(zone);
    const u32 experience = mission.Number(u"Experience"), gold = mission.Number(u"Gold");
    CharMsgComplete complete{.kind = CHAR_COMPLETE_MISSION_MEDAL,
                             .rewardCount = 4,
                             .rewards = {CHAR_REWARD_SIMPLE, experience, gold},
                             .medal = run.medal};
    CText(TEXT_DONE).CopyTo(complete.notes);
    // Mode, medal and amounts are taken as they are now, but the zone is asked for through the
    // player when the reward is given: his heart rises only if he is alive and the mission of the
    // zone he is in then is done.
    const auto reward = [=, &map = zone.map, mode = zone.mode](Player& player) {
        for (const u32 mapId : {map.id, map.nextMap})  // there one sets out for it
            AchievementAdd(player, mapId, mode ? ACHIEVED_HARD : ACHIEVED_NORMAL, complete.medal);
        ItemsAddGold(player, static_cast<i32>(gold));
        BuildGainExperience(player, experience);
        if (s_missions[*player.zone].returnAt && player.agent->IsAlive()) SetHeart(*player.agent, GAIN);
        player.session->Say(complete);
    };
    // The insertion succeeds once for each account, which is what lets Pass call this again and
    // again.
    for (Player* const player : MembersFindAll(zone))
        if (run.rewarded.insert(player->account).second) MemberGain(*player, reward);
}

void Pass(CZone& zone, f32) {
    // Goes through a copy, because travelling can change the zone's list of parties. The copied
    // pointers also keep each party alive until its turn is over.
    for (const std::shared_ptr<Party>& party : std::vector(zone.parties)) {
        if (!MissionIsSettingOut(*party) || zone.now < party->journey.at) continue;
        // Emptied before the party travels, so it no longer counts as setting out and can't be
        // sent a second time.
        const Journey journey = std::exchange(party->journey, {});
        if (journey.match) journey.match->isFought = true;
        TravelTo(*party->players.front(), *journey.map, journey.map->start)->match = journey.match;
    }
    Mission& mission = s_missions[zone];
    if (!mission.returnAt) return;
    // Repeated at each pass while they stay, for those who came after it was done.
    Reward(zone);
    for (const auto& party : zone.parties)
        if (zone.now >= mission.returnAt) TravelBack(PartyGetMembers(*party));
}

void Fall(Agent& fallen, Agent&) {
    constexpr i32 COST = -15;
    // Only a player's own agent loses heart, and only where there is a mission; companions keep
    // theirs.
    if (fallen.player && MissionFind(*fallen.zone)) SetHeart(fallen, COST);
}

void OnMoveOn(Player& player, const PartyCmdAcceptRedirect&) {
    const MapInfo* const onward = FindOnward(*player.zone);
    // Possible from the moment the mission is done, while Hold makes the offer only after the
    // celebration.
    if (!onward || !s_missions[*player.zone].returnAt || !PartyIsLeader(player)) return Refuse(player, TEXT_NOT_NOW);
    TravelTo(player, *onward, onward->start);
}

// What is about to happen to his party, with the seconds until then.
void ListNotice(CFacts& facts, const CText& text, f64 at, bool hasCancelButton) {
    // The notice holds the fixed moment, so it is the same at each call, and only the news holds
    // the time left. For 130.4 at 125.2 they say 130 and 5. A moment already past gives 0, since a
    // negative number would become a huge one in an unsigned field.
    PartyMsgEntry notice{
        .codedText = {}, .word = 0, .seconds = static_cast<u32>(at), .hasCancelButton = hasCancelButton};
    text.CopyTo(notice.codedText);
    PartyMsgEntry news = notice;
    news.seconds = static_cast<u32>(std::lround(std::max(at - facts.zone.now, 0.0)));
    facts.Say(notice, PartyMsgEntry{}, news);
}

void Hold(CFacts& facts) {
    constexpr u32 FULL_HEART = 100;
    const Mission& mission = s_missions[facts.zone];
    const Journey& journey = facts.player.party->journey;
    // A journey comes first: a party about to set out sees that countdown and not the one for its
    // return. Only the leader gets the button, as only he may cancel.
    if (journey.map)
        ListNotice(facts, journey.notice, journey.at, PartyIsLeader(facts.player));
    else if (mission.returnAt && !facts.player.isObserver)
        ListNotice(facts, TEXT_RETURN, mission.returnAt, false);
    if (mission.begun && !mission.returnAt) {
        MissionMsgClock clock{.ms = 0, .tooltipStyle = 1, .word = 0, .codedText = {}, .hasNoClock = 0};
        CText(TEXT_TIME).CopyTo(clock.codedText);
        // As in ListNotice, the running time goes only into the news, and the clock itself stays
        // the same from step to step.
        MissionMsgClock news = clock;
        news.ms = static_cast<u32>((facts.zone.now - *mission.begun) * 1000);
        facts.Say(clock, MissionMsgClockGone{}, news);
    }
    // Done at 100, they return at 160, and the way onward is offered from 109.
    const bool haveCelebrated =
        mission.returnAt && facts.zone.now >= mission.returnAt - STAY_SECONDS + CELEBRATION_SECONDS;
    if (const MapInfo* const onward = haveCelebrated ? FindOnward(facts.zone) : nullptr) {
        facts.Say(PartyMsgRedirect{.isOffered = 1}, PartyMsgRedirect{.isOffered = 0});
        if (!facts.player.isObserver)
            facts.SayLine({TEXT_LEADS_TO, {{TEXT_CODED1, CText(ConstMissionGetData(onward->id).name).Get()}}});
    }
    for (const auto& [id, agent] : facts.zone.agents) {
        const Item* const bundle = agent.bundle.get();
        // One message serves both the bundle and the heart, so either is reason enough to send it.
        // An agent with full heart and empty hands is left out, and the second message puts the
        // counter back to just that.
        if (bundle || agent.heart != FULL_HEART)
            facts.SayOf(CharMsgCounter{.agentId = id, .counter = bundle ? bundle->quantity : 0, .percent = agent.heart},
                        {.agentId = id, .percent = FULL_HEART});
    }
}

const CGameModule s_module({GameReceive<OnList>(), GameReceive<OnEnterAt>(), GameReceive<OnCancelEnter>(),
                            GameReceive<OnMoveOn>()},
                           {.pass = Pass, .arrive = Arrive, .fall = Fall, .hold = Hold});

}  // namespace

const CSection* MissionFind(const CZone& zone) {
    return Find(zone.realm.world, zone.map.id);
}

bool MissionIsSettingOut(const Party& party) {
    return party.journey.map;
}

void MissionEnter(Party& party, const MapInfo& map) {
    const CText name(ConstMissionGetData(map.id).name);
    MissionSetOut(party, &map, {TEXT_SETTING_OUT, {{TEXT_CODED1, name.Get()}}}, SETTING_OUT_SECONDS);
}

void MissionSetOut(Party& party, const MapInfo* map, CText notice, u32 seconds, std::shared_ptr<Match> match) {
    // The moment is on the clock of the zone where the party's first player is, so the party must
    // have a player and he must be in a zone. Whatever journey was planned before is replaced.
    // With 0 seconds it starts at the next pass.
    party.journey = {map, party.players.front()->zone->now + seconds, std::move(notice), std::move(match)};
}

std::shared_ptr<Match> MissionGetMatch(const Party& party) {
    return party.journey.match;
}

void MissionCallFoes(const Player& player) {
    const Person* const foes = MissionFind(*player.zone)->Somebody(u"Foes", player.party->foes);
    if (!foes) return;
    // Called without a level, so they come with their own and are strengthened in hard mode.
    for (const Agent* const foe : MindsCall(*player.zone, foes->key)) {
        constexpr f32 STEP = 96;
        constexpr u32 RED = 0xFFFF4020;
        // The ping counts in steps of 96: a foe at x 960 is marked at 10.
        player.zone->Say(CharMsgPing{
            .x = static_cast<i32>(foe->point.x / STEP), .y = static_cast<i32>(foe->point.y / STEP), .color = RED});
    }
}

void MissionComplete(CZone& zone) {
    Mission& run = s_missions[zone];
    const CSection& mission = *MissionFind(zone);
    run.medal = CHAR_MISSION_MEDALS - 1;
    // Starts from the best medal and takes one off for each limit reached. With limits of 600 and
    // 900 seconds, 700 seconds cost one. The medal is unsigned, so a mission may list at most
    // CHAR_MISSION_MEDALS - 1 limits.
    for (u32 i = 0; *mission.Text(u"Medals", i); ++i)
        run.medal -= zone.now - *run.begun >= mission.Real(u"Medals", 0, i);
    // Must come before the reward, which raises the heart only when returnAt is set.
    run.returnAt = zone.now + STAY_SECONDS;
    Reward(zone);
}
