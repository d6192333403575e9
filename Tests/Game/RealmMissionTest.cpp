/*
 * Sends parties of simulated players into missions and open land and checks what a member still
 * has after falling, losing the connection, leaving or arriving late. The fixture gives each test
 * a fresh realm with the sample world. A test speaks to it in wire records through Ask, lets a
 * zone's time run with Pass, and takes a player to where the realm has sent him with FollowTravel.
 * So most journeys have the same order: join, the leader asks, seconds pass, each member follows.
 * The session is a new one after that, so agents and zones have to be looked up again through the
 * player.
 */
#include <cmath>
#include <deque>

#include "Game/Chat/ChatConstWire.h"
#include "Game/Chat/ChatWire.h"
#include "Game/Party/PartyWire.h"
#include "Game/RealmPlay.h"
#include "Realm/Game/Achievements.h"
#include "Realm/Game/Builds.h"
#include "Realm/Game/Companions.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Looks.h"
#include "Realm/Game/Minds.h"
#include "Realm/Game/Missions.h"
#include "Text/ConstMission.h"

// How a party sets out for a mission, and what stays of it.

namespace {

constexpr char16_t ANNA[] = u"Anna Of The Tarn";
constexpr u32 HOLLOW = 1, QUAY = 2, SALT_MINE = 3, DRILL_YARD = 4;

class RealmMission : public testing::Test {
protected:
    RealmMission() { LoadSampleWorld(m_realm); }
    CRealm m_realm;
};

// The order matters: the invitation must stand before the guest accepts it, and he names it by the
// number of the leader's party. Nothing is checked here, so a test that depends on the party has
// to look at it itself.
void Join(CTestPlayer& leader, CTestPlayer& guest) {
    leader.Ask(PartyCmdInvitePlayer{.playerNumber = guest->number});
    guest.Ask(PartyCmdAcceptInvitation{.party = leader->party->number});
}
// The range is found once, before the first blow, so whoever is called by a fall isn't struck. The
// blows come from the player's agent, which makes the victory his, and 10'000 is meant to be more
// than any foe here can bear.
void KillFoes(CTestPlayer& player) {
    for (Agent* const foe : FightFindNear(*player->agent, 20'000, true))
        FightHurt(*foe, *player->agent, 10'000, 0);
}

}  // namespace

TEST_F(RealmMission, ThePartySetsOutTogetherUnlessItsLeaderThinksAgain) {
    constexpr u32 HOUNDS = 1;
    constexpr PartyCmdEnterAt WISH{.mapId = SALT_MINE, .foeValue = HOUNDS, .isFirst = 0};
    CTestPlayer anna(m_realm, ANNA, QUAY), cleo(m_realm, u"Cleo Reed", QUAY);
    Join(anna, cleo);
    cleo.Ask(PartyCmdMode{.mode = 1});
    EXPECT_EQ(anna->party->mode, 0u) << "only the leader may change it";
    anna.Ask(PartyCmdMode{.mode = 1});
    EXPECT_EQ(cleo->party->mode, 1u);

    cleo.Ask(WISH);
    anna.Ask(PartyCmdEnterAt{.mapId = HOLLOW, .foeValue = 0, .isFirst = 0});
    anna.Ask(PartyCmdEnterAt{.mapId = SALT_MINE, .foeValue = 99, .isFirst = 0});
    EXPECT_FALSE(MissionIsSettingOut(*anna->party))
        << "only the leader, to where something is to be done, to foes there are";
    // A second wish takes the place of the first without a cancel between them: the party is still
    // setting out after each of the two.
    for (const u32 mapId : {DRILL_YARD, SALT_MINE}) {
        anna.Ask(PartyCmdEnterAt{.mapId = mapId, .foeValue = HOUNDS, .isFirst = 0});
        EXPECT_TRUE(MissionIsSettingOut(*anna->party)) << mapId;
    }
    // Ten seconds are enough for a departure, as the same Pass further down shows, so still being
    // here means that the cancel has worked and not that the time was too short.
    anna.Ask(PartyCmdCancelEnter{});
    anna.Pass(10);
    EXPECT_FALSE(anna->isLeaving);

    // Dora's party is at first herself alone, and she leads it, so her wish counts. By joining
    // Anna she changes to a party that isn't setting out, and her old wish must not come with her.
    CTestPlayer dora(m_realm, u"Dora Reed", QUAY);
    dora.Ask(WISH);
    Join(anna, dora);
    EXPECT_FALSE(MissionIsSettingOut(*dora->party)) << "it was her old party that did";

    anna.Ask(WISH);
    anna.Pass(10);
    // Cleo arrives before her leader on purpose. The zone is made for the party, with the mode
    // that the party had chosen, so Anna has to find the same one afterwards.
    cleo.FollowTravel();
    anna.FollowTravel();
    EXPECT_EQ(cleo->zone->map.id, SALT_MINE);
    EXPECT_EQ(anna->zone, cleo->zone);
    EXPECT_EQ(cleo->zone->mode, 1u);

    // She strikes herself down. One fall takes her heart to 85, which is the factor 0.85 on her
    // full health in the test of lost heart below.
    FightHurt(*cleo->agent, *cleo->agent, 1000, 0);
    anna.Forget();
    // The session presents this key in its greeting. With a fresh one, FollowTravel comes back to
    // the same player as a new connection and not as a journey.
    m_realm.players.Find(*cleo->account)->key = MakeKey();  // her connection breaks
    cleo.FollowTravel();
    EXPECT_EQ(cleo->agent->heart, 85u) << "it doesn't heal her";
    EXPECT_LT(cleo->agent->vitals[VITAL_HEALTH].value, 0.3f * cleo->agent->vitals[VITAL_HEALTH].most);
    EXPECT_EQ(anna->party, cleo->party);
    // HasHeard compares encoded bytes, so the expected line must be built whole, with her coded
    // name put into the text.
    ChatMsgText greeting{.commType = COMM_SYSTEM, .codedText = {}};
    CText(TEXT_IS_BACK, {{TEXT_CODED1, LooksGetName(*cleo->agent).Get()}}).CopyTo(greeting.codedText);
    EXPECT_TRUE(anna.HasHeard(greeting));
    // In this mode people of a zone stand above the level that the world's description gives them.
    EXPECT_GT(cleo.Find(u"Scavenger").level, m_realm.world.FindPerson(u"Scavenger")->level);
}

// Cleo is cut off before the leader chooses, and Anna never follows, so Cleo's return is the first
// arrival. The choice has to be taken from the party and not from whoever opens the zone.
TEST_F(RealmMission, ThePartyMeetsThoseWhomItsLeaderHasChosenWhoeverComesFirst) {
    constexpr u32 HOUNDS = 1;
    CTestPlayer anna(m_realm, ANNA, QUAY), cleo(m_realm, u"Cleo Reed", QUAY);
    Join(anna, cleo);
    cleo.CutOff();
    anna.Ask(PartyCmdEnterAt{.mapId = SALT_MINE, .foeValue = HOUNDS, .isFirst = 0});
    anna.Pass(6);
    cleo.ComeBack();
    ASSERT_EQ(cleo->mapId, SALT_MINE);
    // Agents without a person, such as players, are passed over before the key is read.
    const auto count = [&](const char16_t* key) {
        return std::ranges::count_if(cleo->zone->agents, [&](const auto& entry) {
            return entry.second.person && entry.second.person->key == key;
        });
    };
    EXPECT_EQ(count(u"Delver"), 0);
    EXPECT_GT(count(u"Scavenger"), 0);
}

TEST_F(RealmMission, WhatIsWonBelongsToThoseWhoFightAndHelpersToThoseWhoStay) {
    constexpr u32 FELLING_STROKE = 3;
    CTestPlayer anna(m_realm, ANNA, QUAY), cleo(m_realm, u"Cleo Reed", QUAY);
    Join(anna, cleo);
    anna.Ask(PartyCmdEnterAt{.mapId = SALT_MINE, .foeValue = 0, .isFirst = 0});
    anna.Pass(10);
    anna.FollowTravel();
    cleo.FollowTravel();
    ASSERT_EQ(anna->zone, cleo->zone);

    MindsCall(*anna->zone, u"Digger");
    anna->agent->calmAt = anna->zone->now + 10;
    FightHurt(anna.Find(u"Digger"), *anna->agent, 10'000, 0);
    // Both ask for the same skill after the same fall, but only Anna has struck a blow. The right
    // to capture goes by taking part, not by belonging to the party.
    for (CTestPlayer* const player : {&anna, &cleo})
        player->Ask(CharAskCapture{.skill = FELLING_STROKE});
    EXPECT_TRUE(anna->sheet.skills.contains(FELLING_STROKE));
    EXPECT_FALSE(cleo->sheet.skills.contains(FELLING_STROKE)) << "she has only watched";

    // The helper is kept by his id and looked up again after the break, because what counts is
    // that the same agent is still in the zone, now with Anna as his leader.
    const u32 miner = CompanionCall(*cleo, *m_realm.world.FindPerson(u"Miner"));
    m_realm.players.Find(*cleo->account)->key = MakeKey();  // her connection breaks
    cleo.FollowTravel();
    ASSERT_TRUE(anna->zone->Find(miner));
    EXPECT_EQ(anna->zone->Find(miner)->leader, &*anna);
    // One more second of the zone, so that the helper also acts under his new leader after the one
    // who called him has been replaced.
    anna.Pass(1);
}

TEST_F(RealmMission, ThePartyKeepsItsOrder) {
    const std::vector<std::u16string> names{ANNA, u"Cleo Reed", u"Dora Reed"};
    // Numbers are places in names: {2, 1, 0} lets Dora arrive first and the leader last. The party
    // must read Anna, Cleo, Dora in all three cases.
    for (const std::vector<u32>& arrivals : {std::vector<u32>{2, 1, 0}, {1, 0, 2}, {0, 2, 1}}) {
        // A deque builds the players in place and doesn't move the earlier ones when it grows.
        std::deque<CTestPlayer> players;
        for (const std::u16string& name : names)
            players.emplace_back(m_realm, name.c_str(), QUAY);
        Join(players[0], players[1]);
        Join(players[0], players[2]);
        players[0].Ask(PartyCmdEnterAt{.mapId = SALT_MINE, .foeValue = 0, .isFirst = 0});
        players[0].Pass(10);
        for (const u32 next : arrivals)
            players[next].FollowTravel();
        std::vector<std::u16string> order;
        for (const Player* const member : players[0]->party->players)
            order.push_back(member->character);
        EXPECT_EQ(order, names) << "the first one was " << arrivals[0];
    }
}

TEST_F(RealmMission, WhoWantsToTravelThereIsToldWhereItBegins) {
    CTestPlayer anna(m_realm, ANNA, 0);
    // With fromGame at 1 the realm only asks her whether she means it, and with 0 the same wish
    // counts as her consent. She is taken to the quay, where the mission begins, not into the
    // mine.
    const auto ask = [&](u32 fromGame) {
        anna.Ask(MissionCmdTravelToMap{
            .mapId = SALT_MINE, .territory = -3, .district = 0, .language = 255, .fromGame = fromGame});
    };
    for (u32 i = 0; i < 2; ++i) {
        ask(1);
        EXPECT_FALSE(anna->isLeaving) << "who says no is asked the next time, too";
    }
    ask(0);  // she has said yes
    EXPECT_TRUE(anna->isLeaving);
    anna.FollowTravel();
    EXPECT_EQ(anna->zone->map.id, QUAY);
    ask(1);
    EXPECT_FALSE(anna->isLeaving) << "she is there";
}

TEST_F(RealmMission, ThereIsOneDistrict) {
    CTestPlayer anna(m_realm, ANNA, 0);
    MissionCmdTravelToMap wish{
        .mapId = QUAY, .territory = TERRITORY_EUROPE, .district = 0, .language = 0, .fromGame = 1};
    anna.Ask(wish);
    wish.territory = TERRITORY_AMERICA;
    wish.district = 2;
    anna.Ask(wish);
    EXPECT_FALSE(anna->isLeaving) << "she is asked whether she wants to go to that one";
    wish.fromGame = 0;
    anna.Ask(wish);
    EXPECT_TRUE(anna->isLeaving);
}

TEST_F(RealmMission, NobodyStraysOutOfAMissionByAFewSteps) {
    constexpr f32 FEW_STEPS = 450;
    for (const u32 mapId : {HOLLOW, SALT_MINE, DRILL_YARD}) {
        CTestPlayer anna(m_realm, ANNA, mapId);
        const Spot& start = anna->zone->map.start;
        // The point lies behind the start: for a facing of 0 it is 450 less in x. A land's way out
        // must not reach so far towards the place of arrival.
        WalkPlace(*anna->agent, start.point - Coord2f{std::cos(start.facing), std::sin(start.facing)} * FEW_STEPS);
        anna.Pass(1);
        EXPECT_FALSE(anna->isLeaving) << mapId;
    }
}

TEST_F(RealmMission, ALandCanBeClearedInHardMode) {
    CTestPlayer anna(m_realm, ANNA, QUAY);
    anna.Ask(PartyCmdMode{.mode = 1});
    anna.Ask(MissionCmdTravelToMap{.mapId = HOLLOW, .territory = -3, .district = 0, .language = 255, .fromGame = 1});
    anna.FollowTravel();
    // What came with the arrival is dropped, so the message below can only come from clearing the
    // land.
    anna.Forget();
    KillFoes(anna);
    EXPECT_TRUE(anna.HasHeard(CharMsgObjectiveValues{.count = 0, .value = 9}));
    anna.Pass(100);
    EXPECT_TRUE(FightFindNear(*anna->agent, 20'000, true).empty()) << "they have come back";
}

TEST_F(RealmMission, WhoeverIsCutOffWhenALandIsClearedHasClearedIt) {
    CTestPlayer anna(m_realm, ANNA, QUAY), cleo(m_realm, u"Cleo Reed", QUAY);
    Join(anna, cleo);
    anna.Ask(PartyCmdMode{.mode = 1});
    anna.Ask(MissionCmdTravelToMap{.mapId = HOLLOW, .territory = -3, .district = 0, .language = 255, .fromGame = 1});
    anna.FollowTravel();
    cleo.FollowTravel();
    // The last foe falls while Cleo is away. The land counts as hers only after she is back and
    // the zone has taken another step, hence the second Pass.
    cleo.CutOff();
    KillFoes(anna);
    anna.Pass(1);
    EXPECT_TRUE(AchievementHas(*anna, HOLLOW));
    cleo.ComeBack();
    anna.Pass(1);
    EXPECT_TRUE(AchievementHas(*cleo, HOLLOW));
}

TEST_F(RealmMission, WhoHasLostHeartGetsNoneBackWithANewLevel) {
    CTestPlayer anna(m_realm, ANNA, SALT_MINE);
    Agent& agent = *anna->agent;
    const f32 before = agent.vitals[VITAL_HEALTH].most;
    FightHurt(agent, agent, 1000, 0);
    anna.Pass(15);
    ASSERT_TRUE(agent.IsAlive());
    EXPECT_FLOAT_EQ(agent.vitals[VITAL_HEALTH].most, 0.85f * before);
    const u32 level = agent.level;
    BuildGainExperience(*anna, 20'000);
    ASSERT_GT(agent.level, level);
    // The loss applies to the raised health as a whole: with two levels gained it is 0.85 *
    // (before + 40), so 34 points are added and not 40.
    EXPECT_FLOAT_EQ(agent.vitals[VITAL_HEALTH].most, 0.85f * (before + 20 * static_cast<f32>(agent.level - level)));
}

TEST_F(RealmMission, TheBeatenDontComeBackWithWhoeverReturns) {
    CTestPlayer anna(m_realm, ANNA, SALT_MINE);
    EXPECT_FALSE(FightFindNear(*anna->agent, 20'000, true).empty());
    KillFoes(anna);
    // She goes away from where they fell and waits long, because in open land that is what brings
    // foes back. Here neither the time nor the new connection may do it.
    WalkPlace(*anna->agent, {200, 200});
    anna.Pass(400);
    anna.CutOff();
    anna.ComeBack();
    EXPECT_TRUE(FightFindNear(*anna->agent, 20'000, true).empty());
}

TEST_F(RealmMission, WhoeverIsCutOffWhenItIsDoneGetsHisShareAsLongAsTheOthersAreThere) {
    CTestPlayer anna(m_realm, ANNA, QUAY), cleo(m_realm, u"Cleo Reed", QUAY);
    Join(anna, cleo);
    anna.Ask(PartyCmdEnterAt{.mapId = SALT_MINE, .foeValue = 0, .isFirst = 0});
    anna.Pass(6);
    anna.FollowTravel();
    cleo.FollowTravel();
    const u32 gold = cleo.GetInventory().gold;
    cleo.CutOff();
    // The mission ends while Cleo is away. Her share waits until she is back and the zone has
    // stepped.
    MissionComplete(*anna->zone);
    cleo.ComeBack();
    anna.Pass(1);
    EXPECT_TRUE(AchievementHas(*cleo, SALT_MINE));
    const u32 paid = cleo.GetInventory().gold;
    EXPECT_GT(paid, gold);
    // A second return shows that the share is marked as paid: the gold must stay at the sum that
    // she had after the first.
    cleo.CutOff();
    cleo.ComeBack();
    anna.Pass(1);
    EXPECT_EQ(cleo.GetInventory().gold, paid) << "once";

    cleo.CutOff();
    anna.Pass(10);  // it is offered to go on
    cleo.ComeBack();
    cleo.Pass(1);
    constexpr u32 TEXT_LEADS_TO = 62354, RING_FIELD = 5;
    // Anna has heard this when the way on was offered, Cleo only after her return. The line must
    // be the same for both.
    ChatMsgText line{.commType = COMM_SYSTEM, .codedText = {}};
    CText(TEXT_LEADS_TO, {{TEXT_CODED1, CText(ConstMissionGetData(RING_FIELD).name).Get()}}).CopyTo(line.codedText);
    EXPECT_TRUE(anna.HasHeard(line) && cleo.HasHeard(line));
}

TEST_F(RealmMission, WhoeverIsCutOffWhenSomebodyFallsHasBeatenHim) {
    constexpr u32 DIGGERS_QUEST = 5, FELLING_STROKE = 3;
    CTestPlayer anna(m_realm, ANNA, QUAY), cleo(m_realm, u"Cleo Reed", QUAY);
    Join(anna, cleo);
    anna.Ask(PartyCmdEnterAt{.mapId = SALT_MINE, .foeValue = 0, .isFirst = 0});
    anna.Pass(6);
    anna.FollowTravel();
    cleo.FollowTravel();
    // An empty entry is a quest that has been taken and has no progress yet. It is written
    // straight into the sheet, which saves the talk with its giver.
    cleo->sheet.quests[DIGGERS_QUEST] = {};
    cleo.CutOff();
    MindsCall(*anna->zone, u"Digger");
    FightHurt(anna.Find(u"Digger"), *anna->agent, 10'000, 0);
    cleo.ComeBack();
    cleo.Pass(1);
    EXPECT_EQ(cleo->sheet.quests[DIGGERS_QUEST].progress, 1u);
    cleo.Ask(CharAskCapture{.skill = FELLING_STROKE});
    EXPECT_TRUE(cleo->sheet.skills.contains(FELLING_STROKE));
}

TEST_F(RealmMission, WhatSomebodyHasWonWaitsForHimThoughTheOthersGoOn) {
    constexpr u32 DIGGERS_QUEST = 5, FELLING_STROKE = 3;
    constexpr char16_t CLEO[] = u"Cleo Reed";
    for (const bool comesBack : {true, false}) {  // else he begins another game
        SCOPED_TRACE(comesBack);
        // Each round needs a realm of its own, because the first leaves Cleo with the skill, the
        // gold and the achievement that the second wants to see arrive.
        CRealm realm;
        LoadSampleWorld(realm);
        CTestPlayer anna(realm, ANNA, QUAY), cleo(realm, CLEO, QUAY);
        Join(anna, cleo);
        anna.Ask(PartyCmdEnterAt{.mapId = SALT_MINE, .foeValue = 0, .isFirst = 0});
        anna.Pass(6);
        anna.FollowTravel();
        cleo.FollowTravel();
        cleo->sheet.quests[DIGGERS_QUEST] = {};
        const u32 gold = cleo.GetInventory().gold;
        cleo.CutOff();
        MindsCall(*anna->zone, u"Digger");
        FightHurt(anna.Find(u"Digger"), *anna->agent, 10'000, 0);
        anna.Pass(1);
        // Nobody is left in the mine now, so what Cleo has won can't be kept by that zone alone
        // until she returns.
        anna.Ask(MissionCmdTravelReturn{.fromGame = 1});
        anna.FollowTravel();

        // Admit to another map replaces the game that was waiting for her and gives the key to the
        // new one. In the other round she is still awaited and follows her party to the quay, and
        // this key isn't used.
        const GameKey elsewhere = comesBack ? GameKey{} : realm.players.Admit(*cleo.GetAccount(), CLEO, HOLLOW).key;
        comesBack ? cleo.ComeBack() : cleo.Return(elsewhere);
        EXPECT_EQ(cleo->mapId, comesBack ? QUAY : HOLLOW);
        cleo.Pass(1);
        EXPECT_EQ(cleo->sheet.quests[DIGGERS_QUEST].progress, 1u);
        EXPECT_TRUE(AchievementHas(*cleo, SALT_MINE));
        const u32 paid = cleo.GetInventory().gold;
        EXPECT_GT(paid, gold);
        CharMsgSkillCapture offer{.bossCount = 1, .bosses = {0}};  // nobody here has his name
        const CSection& digger = *realm.world.FindPerson(u"Digger")->section;
        // Numbers are read until the first 0. Only skills that her build can use are offered, and
        // they must be in the same order, since the whole record is compared.
        for (u32 i = 0; const u32 skill = digger.Number(u"Captures", 0, i); ++i)
            if (BuildCanUse(cleo->sheet.build, skill)) offer.skills[offer.skillCount++] = skill;
        EXPECT_TRUE(cleo.HasHeard(offer));
        cleo.Ask(CharAskCapture{.skill = FELLING_STROKE});
        EXPECT_TRUE(cleo->sheet.skills.contains(FELLING_STROKE));
        cleo.CutOff();
        cleo.ComeBack();
        cleo.Pass(1);
        EXPECT_EQ(cleo.GetInventory().gold, paid) << "once";
    }
}

TEST_F(RealmMission, BoarsCountForWhoeverIsCutOffFromTheHunt) {
    CTestPlayer anna(m_realm, ANNA, QUAY), cleo(m_realm, u"Cleo Reed", QUAY);
    Join(anna, cleo);
    anna.Ask(MissionCmdTravelToMap{.mapId = HOLLOW, .territory = -3, .district = 0, .language = 255, .fromGame = 1});
    anna.FollowTravel();
    cleo.FollowTravel();
    cleo.CutOff();
    FightHurt(anna.Find(u"Boar"), *anna->agent, 10'000, 0);
    cleo.ComeBack();
    cleo.Pass(1);
    EXPECT_EQ(cleo->sheet.boars, 1u);
}

TEST_F(RealmMission, WhoeverHasLeftForAnotherMapWinsNothingAnyMore) {
    constexpr u32 DIGGERS_QUEST = 5;
    CTestPlayer anna(m_realm, ANNA, QUAY), cleo(m_realm, u"Cleo Reed", QUAY);
    Join(anna, cleo);
    anna.Ask(PartyCmdEnterAt{.mapId = SALT_MINE, .foeValue = 0, .isFirst = 0});
    anna.Pass(6);
    anna.FollowTravel();
    cleo.FollowTravel();
    cleo->sheet.quests[DIGGERS_QUEST] = {};
    // With fromGame at 0 she has agreed to leave. The cut comes after that, so unlike in the tests
    // above she no longer belongs to those who are awaited here, and the fall gives her no
    // progress.
    cleo.Ask(MissionCmdTravelReturn{.fromGame = 0});
    cleo.CutOff();  // on her way
    MindsCall(*anna->zone, u"Digger");
    FightHurt(anna.Find(u"Digger"), *anna->agent, 10'000, 0);
    cleo.FollowTravel();
    cleo.Pass(1);
    EXPECT_EQ(cleo->mapId, QUAY);
    EXPECT_EQ(cleo->sheet.quests[DIGGERS_QUEST].progress, 0u);
}

TEST_F(RealmMission, WhoeverArrivesWhenAllIsDoneHearsOfNoFurtherTask) {
    constexpr u32 TASKS = 4, TEXT_TITLES = 62181;
    CTestPlayer anna(m_realm, ANNA, SALT_MINE);
    anna.Forget();
    // MindsCall has to bring a living Digger in each round, since Find aborts when there is none.
    // Four falls finish the four tasks.
    for (u32 task = 0; task < TASKS; ++task) {
        MindsCall(*anna->zone, u"Digger");
        FightHurt(anna.Find(u"Digger"), *anna->agent, 10'000, 0);
    }
    anna.Pass(3);
    const auto hasRead = [&](u32 task) {
        MissionMsgLabel title{.codedTitle = {}, .codedSubtitle = {}, .isHeader = 0, .seconds = 4, .color = 0};
        // Titles lie three texts apart: task 3, the last, has 62181 + 9 = 62190. Task 4 would have
        // 62193, which must not be heard.
        CText(TEXT_TITLES + 3 * task).CopyTo(title.codedTitle);
        return anna.HasHeard(title);
    };
    EXPECT_TRUE(hasRead(TASKS - 1));
    EXPECT_FALSE(hasRead(TASKS));
}

TEST_F(RealmMission, TheBestMedalStays) {
    CTestPlayer anna(m_realm, ANNA, QUAY);
    // The better medal comes first, so the second round would spoil it if the last one won. It
    // must not add second entries either: the notes are 3 << 8 | 8 = 776 for the mine and 1 << 8 |
    // 16 = 272 for the hollow.
    for (const u32 medal : {2, 1}) {
        AchievementAdd(*anna, SALT_MINE, ACHIEVED_NORMAL, medal);
        AchievementAdd(*anna, HOLLOW, ACHIEVED_CLEARED);
    }
    EXPECT_EQ(anna->sheet.notes[u"Achieved"], (std::vector<u32>{SALT_MINE << 8 | 2 << 2, HOLLOW << 8 | 1 << 4}));
}
