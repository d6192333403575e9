/*
 * Sends test players through battles in the Ring, guild halls and the watching of games, and
 * checks both the state of the realm and the messages they get. A battle takes the same path in
 * most tests: Queue, then Pass beyond WAIT unless another party is matched first, FollowTravel
 * into the zone, and Pass beyond INTRODUCTION before anybody fights. Players in one zone share its
 * time, so one of them passes it for both. Forget comes before a step whose news must be told from
 * older news.
 */
#include "Base/Str.h"
#include "Game/Chat/ChatConstWire.h"
#include "Game/Chat/ChatWire.h"
#include "Game/Gadget/GadgetWire.h"
#include "Game/Guild/GuildWire.h"
#include "Game/Mission/MissionWire.h"
#include "Game/Party/PartyWire.h"
#include "Game/RingPlay.h"
#include "Realm/Game/Battles.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Missions.h"
#include "Realm/Game/Observers.h"
#include "Realm/Game/Pets.h"
#include "Realm/Game/Scores.h"

// Battles in the Ring, from the queue to what is won there.

namespace {

// Every test loads a sample world of its own, so the ratings, points and halls won in one don't
// reach the next.
class RealmBattle : public testing::Test {
protected:
    RealmBattle() { LoadSampleWorld(m_realm); }
    CRealm m_realm;
};

// Else after that.
template <class Record>
bool HasHeardBeforeItsViewOpened(CTestPlayer& player, const Record& news) {
    // Taken once, so that both records are sought in the same bytes and their places can be
    // compared.
    const TArray<u8> heard = player.TakeHeard();
    const auto find = [&](const auto& record) {
        TArray<u8> bytes;
        // A record is recognised by its encoded bytes, so each of its fields has to be right, not
        // just its kind.
        MsgEncode(&bytes, record.FIELDS, &record, sizeof record);
        const auto found = std::ranges::search(heard, bytes);
        // A record that wasn't sent fails the test here. So when the function returns false and
        // the test goes on, the news did come, but after the view had opened.
        EXPECT_FALSE(found.empty());
        return found.begin();
    };
    // The view opens with the message that gives the player control of his own agent.
    return find(news) < find(CharMsgControl{.agentId = player->agent->id});
}

}  // namespace

TEST_F(RealmBattle, WhoeverLeadsNextHasChosenNoBattleYet) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
    Join(tormod, anna);
    anna.Ask(PartyCmdActivate{});
    EXPECT_TRUE(BattleIsAwaited(*tormod->party));
    // The wait was the choice of the leader. Tormod keeps the party but not her choice, and has to
    // open the list of battles himself.
    anna->session->Leave();  // her connection breaks
    EXPECT_FALSE(BattleIsAwaited(*tormod->party));
    tormod.Ask(PartyCmdActivate{});
    EXPECT_TRUE(BattleIsAwaited(*tormod->party));
}

TEST_F(RealmBattle, TheFirstVictoryWinsPointsAndAHall) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD);
    Guild& guild = *m_realm.accounts.guilds.Find(*anna->account);
    // Asked for twice with the same key: in vain now, and with success once the victory has given
    // the guild its hall.
    const MissionCmdTravelByKey toHall{.key = guild.key, .fromGame = 1};
    anna.Ask(toHall);
    EXPECT_FALSE(anna->isLeaving) << "there is none yet";

    anna->party->mode = 1;  // doesn't count there
    Queue(anna);
    // One second short of WAIT, and then one second beyond it, so both sides of the limit are
    // tested.
    anna.Pass(WAIT - 1);
    EXPECT_FALSE(anna->isLeaving);
    anna.Pass(2);
    anna.FollowTravel();
    ASSERT_EQ(anna->zone->map.id, THE_RING);
    // A copy, because the notes change later. It is empty if she has had no points so far, which
    // counts as 0 below.
    const std::vector<u32> before = anna->account->notes[u"RewardPoints"];
    anna.Pass(INTRODUCTION + 1);
    EXPECT_EQ(anna.Find(u"RingBlade").team, TEAM_FOES);
    EXPECT_EQ(anna.Find(u"RingBlade").level, anna->agent->level);
    // The rivals are there and at her level by now, but where they are walking to must still be
    // well away from both flags.
    for (const Coord2f flag : {FLAG, OTHER_FLAG})
        EXPECT_GT(GetDistance(WalkGetEnd(anna.Find(u"RingBlade")), flag), 500) << "others have yet to read what to do";
    // Long enough for all rounds and for the time between the victory and the journey home.
    HoldFlag(anna, 130);
    EXPECT_TRUE(anna->isLeaving) << "the battle lasts too long";
    anna.FollowTravel();
    EXPECT_EQ(anna->zone->map.id, RING_FIELD);
    EXPECT_GT(anna->account->notes[u"RewardPoints"][0], before.empty() ? 0 : before[0]);
    EXPECT_EQ(guild.status, GUILD_STATUS_HALL);

    anna.Ask(toHall);
    anna.FollowTravel();
    EXPECT_EQ(anna->zone->map.id, HALL);
    EXPECT_EQ(anna->zone->hall, guild.index);
    anna.Ask(MissionCmdTravelReturn{.fromGame = 1});
    anna.FollowTravel();
    EXPECT_EQ(anna->zone->map.id, RING_FIELD) << "whence she came";
}

TEST_F(RealmBattle, OnlyAGuildHearsOfItsHall) {
    constexpr u32 TEXT_NO_CAPE = 62252;
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), cleo(m_realm, u"Cleo Reed", RING_FIELD);
    // The guild must be without a hall at first, or this victory wouldn't win it one and there
    // would be no such news.
    m_realm.accounts.guilds.Find(*anna->account)->status = 0;
    Join(cleo, anna);
    Queue(anna);
    anna.Pass(WAIT + 1);
    anna.FollowTravel();
    cleo.FollowTravel();
    while (!anna->zone->isAtPeace)
        HoldFlag(anna, 1);
    ChatMsgText line{.commType = COMM_SYSTEM, .codedText = {}};
    CText(TEXT_NO_CAPE).CopyTo(line.codedText);
    EXPECT_TRUE(anna.HasHeard(line));
    // Cleo has fought beside Anna and won with her, but is a stranger to the guild; so the line
    // must go by guild and not by team.
    EXPECT_FALSE(cleo.HasHeard(line));
}

TEST_F(RealmBattle, BothTeamsAreKnownWhenTheWindowsOpenUntilTheFightBegins) {  // which introduce them
    CTestPlayer anna(m_realm, ANNA, RING_FIELD);
    Queue(anna);
    anna.Pass(WAIT + 1);
    anna.FollowTravel();
    MissionMsgParty rivals{.party = PARTY_OF_RIVALS,
                           .teamToken = TEAM_FOES,
                           .codedName = {},
                           .colorId = ScoreGetColor(SIDE_RED),
                           .rank = 0,
                           .rating = 0,
                           .region = TERRITORIES,
                           .tabard = {},
                           .flags = 0};
    // The name is taken from the zone, so the test holds whatever team the realm has sent.
    CText(BattleGetRivals(*anna->zone)).CopyTo(rivals.codedName);
    const auto areIntroduced = [&] { return HasHeardBeforeItsViewOpened(anna, rivals); };
    EXPECT_TRUE(areIntroduced());
    const auto comeBack = [&] {
        anna.CutOff();
        anna.ComeBack();
    };
    // A new connection opens the view once more, so the introduction has to be sent again and
    // again ahead of it.
    comeBack();
    EXPECT_TRUE(areIntroduced()) << "nobody fights yet";
    anna.Pass(INTRODUCTION + 1);
    comeBack();
    // The rivals are still made known to her, else the search itself would fail; but with the
    // fight begun, this comes after the view.
    EXPECT_FALSE(areIntroduced());
}

TEST_F(RealmBattle, NobodyFightsAnyMoreWhenItIsDecided) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD);
    Queue(anna);
    anna.Pass(WAIT + 1);
    anna.FollowTravel();
    anna.Pass(INTRODUCTION + 1);
    Agent& rival = anna.Find(u"RingBlade");
    // Raised first, as the rival may have fallen while the flag was held. Then he has three
    // seconds to turn on somebody 80 units away.
    const auto stepBeside = [&] {
        FightRaise(rival, 1);
        WalkPlace(rival, anna->agent->point + Coord2f{80, 0});
        anna.Pass(3);
    };
    // The same step is taken before and after the decision. That he attacks now proves that the
    // distance and the time are enough, so his keeping still later means something.
    stepBeside();
    EXPECT_EQ(rival.foe, anna->agent->id);
    while (!anna->zone->isAtPeace)
        HoldFlag(anna, 1);
    stepBeside();
    EXPECT_FALSE(rival.foe);
    // Peace holds for the players as well: the request is heard but gives her no foe.
    anna.Ask(CharAskAttack{.agentId = rival.id});
    EXPECT_FALSE(anna->agent->foe);
}

TEST_F(RealmBattle, WhoeverComesBackBetweenTwoRoundsSeesHowItStands) {
    constexpr u32 TEXT_ROUNDS_WON = 62243, TEXT_BLUE_WINS_ROUND = 62246;
    CTestPlayer anna(m_realm, ANNA, RING_FIELD);
    Queue(anna);
    anna.Pass(WAIT + 1);
    anna.FollowTravel();
    anna.Pass(INTRODUCTION + 1);
    MissionMsgLabel isOver{.codedTitle = {}, .codedSubtitle = {}, .isHeader = 0, .seconds = 4, .color = 0};
    CText(TEXT_BLUE_WINS_ROUND).CopyTo(isOver.codedTitle);
    // Goes on second by second and stops at the news itself, so that she returns in the short time
    // between the rounds.
    while (!anna.HasHeard(isOver))
        HoldFlag(anna, 1);
    anna->key = MakeKey();
    anna.Return(anna->key);  // her connection has broken
    CharMsgScoreSummary summary{};
    // One round to nought: the round just won must already be counted in what she is shown on her
    // return.
    CText(TEXT_ROUNDS_WON, {{TEXT_NUM1, 1u}, {TEXT_NUM2, 0u}, {TEXT_NUM3, 40u}}).CopyTo(summary.left);
    EXPECT_TRUE(anna.HasHeard(summary));
}

TEST_F(RealmBattle, TwoPartiesThatWaitMeetEachOther) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
    Queue(anna);
    anna.Pass(1);
    EXPECT_FALSE(anna->isLeaving);
    Queue(tormod);
    // He goes in first and alone, so Anna's party has to be introduced to him before she has
    // arrived. The match itself has needed no WAIT.
    tormod.FollowTravel();
    MissionMsgParty annas{.party = PARTY_OF_RIVALS,
                          .teamToken = TEAM_PLAYERS,
                          .codedName = {},
                          .colorId = ScoreGetColor(SIDE_BLUE),
                          .rank = 1,
                          .rating = 1040,
                          .region = TERRITORIES,
                          .tabard = {},
                          .flags = MISSION_PARTY_GUILD | MISSION_PARTY_TABARD};
    // A party goes by the name of its leader, as a literal within the coded text. Having a guild
    // adds rank, rating and tabard.
    CText(TEXT_PARTY_OF, {{TEXT_CODED1, CText(TEXT_LITERAL, {{TEXT_STR1, ANNA}}).Get()}}).CopyTo(annas.codedName);
    std::ranges::copy(m_realm.accounts.guilds.Find(*anna->account)->tabard, annas.tabard);
    EXPECT_TRUE(tormod.HasHeard(annas)) << "who comes first sees both teams";

    CTestPlayer corin(m_realm, u"Corin Reedcutter", QUAY);
    corin.Ask(MissionCmdObserveList{});
    constexpr u32 GUILD_BATTLES = 2;
    MissionMsgObserveGame game{.gameKey = tormod->number,
                               .mapId = THE_RING,
                               .minutes = 1,
                               .kind = GUILD_BATTLES,
                               .event = 0,
                               .teamCount = 2,
                               .teams = {}};
    // The teams stand in the record in this order, Tormod's first, and it has to be the same here
    // for the record to match.
    for (u32 i = 0; const Player* const leader : {&*tormod, &*anna}) {
        auto& team = game.teams[i++];
        team.colorId = ScoreGetColor(leader == &*anna ? SIDE_BLUE : SIDE_RED);
        CText(TEXT_PARTY_OF, {{TEXT_CODED1, CText(TEXT_LITERAL, {{TEXT_STR1, leader->character.c_str()}}).Get()}})
            .CopyTo(team.codedName);
        // Find gives null for an account without a guild, and such a team keeps its tabard empty.
        if (const Guild* const guild = m_realm.accounts.guilds.Find(*leader->account)) {
            team.hasTabard = true;
            std::ranges::copy(guild->tabard, team.tabard);
        }
    }
    EXPECT_TRUE(corin.HasHeard(game)) << "and so does whoever looks for a game to watch";

    anna.FollowTravel();
    ASSERT_EQ(anna->zone, tormod->zone);
    EXPECT_NE(anna->agent->team, tormod->agent->team);
    anna.Pass(INTRODUCTION + 1);
    // Agents of the realm have a spawn, players have none; so this loop shows that no rivals were
    // sent to fill up a team.
    for (const auto& [id, agent] : anna->zone->agents)
        EXPECT_FALSE(agent.spawn) << "nobody else is needed";

    WalkPlace(*anna->agent, FLAG);
    WalkPlace(*tormod->agent, OTHER_FLAG);
    // Forgotten after both have been placed, so only a flag that changes its colour from here on
    // can pass. Red can't come from Anna, who waited first and so is blue.
    tormod.Forget();
    anna.Pass(3);
    EXPECT_TRUE(
        tormod.HasHeard(GadgetMsgEvent{.agentId = 2, .event = GADGET_EVENT_DYE, .value = ScoreGetColor(SIDE_RED)}));
}

TEST_F(RealmBattle, APetWearsTheColourOfItsTeam) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
    for (CTestPlayer* const player : {&anna, &tormod}) {
        (*player)->sheet.notes[u"Pet"] = {m_realm.world.FindPerson(u"TameHound")->number};
        Queue(*player);
    }
    for (CTestPlayer* const player : {&anna, &tormod})
        player->FollowTravel();
    // All four pairs are tried: each player must learn the colour of his own pet as well as that
    // of the other's, whoever came in first.
    for (CTestPlayer* const viewer : {&anna, &tormod})
        for (CTestPlayer* const owner : {&anna, &tormod}) {
            const u32 color = ScoreGetColor(owner == &anna ? SIDE_BLUE : SIDE_RED);
            EXPECT_TRUE(viewer->HasHeard(
                CharMsgEvent{.agentId = PetGetAgent(**owner), .event = CHAR_EVENT_TEAM_COLOR, .value = color}));
        }
}

TEST_F(RealmBattle, TheFallenRiseOnTheirOwnSideAndPayTheirFoes) {
    constexpr f32 RISE = 10;
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
    Queue(anna);
    Queue(tormod);
    anna.FollowTravel();
    tormod.FollowTravel();
    anna.Pass(INTRODUCTION + 1);
    for (const auto& [fallen, slayer] : {std::pair(&anna, &tormod), std::pair(&tormod, &anna)}) {
        // Place and facing are noted before he is taken to the flag and turned by 1; otherwise
        // rising where he fell would pass for rising on his own side.
        const Coord2f start = (*fallen)->agent->point;
        const f32 facing = (*fallen)->agent->angle;
        const u32 loses = (*fallen)->sheet.experience, wins = (*slayer)->sheet.experience;
        WalkPlace(*(*fallen)->agent, FLAG);
        (*fallen)->agent->angle = facing + 1;
        // Far more than anybody's health, so one blow is enough. It names the slayer, who is to be
        // paid for it: the fallen must lose nothing, the slayer must gain.
        FightHurt(*(*fallen)->agent, *(*slayer)->agent, 10'000, 0);
        EXPECT_EQ((*fallen)->sheet.experience, loses);
        EXPECT_GT((*slayer)->sheet.experience, wins);
        anna.Pass(RISE + 1);
        EXPECT_TRUE((*fallen)->agent->IsAlive());
        EXPECT_LT(GetDistance((*fallen)->agent->point, start), 300);
        EXPECT_NEAR((*fallen)->agent->angle, facing, 0.01f);
    }
    const Coord2f start = tormod->agent->point;
    WalkPlace(*tormod->agent, FLAG);
    FightHurt(*tormod->agent, *anna->agent, 10'000, 0);
    // Half the time to rise, then a lost connection, then the other half and one second. He lies
    // where he fell on his return and is up after 11 s in all, so the time runs on from his fall
    // and isn't started anew.
    anna.Pass(RISE / 2);
    tormod.CutOff();
    tormod.ComeBack();
    EXPECT_FALSE(tormod->agent->IsAlive()) << "he is no sooner on his feet for it";
    EXPECT_LT(GetDistance(tormod->agent->point, FLAG), 300);
    anna.Pass(RISE / 2 + 1);
    EXPECT_TRUE(tormod->agent->IsAlive());
    EXPECT_LT(GetDistance(tormod->agent->point, start), 300);
}

TEST_F(RealmBattle, AlsoThoseWhoFallTogetherRiseOnTheirOwnSides) {
    constexpr f32 RISE = 10;
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
    Queue(anna);
    Queue(tormod);
    anna.FollowTravel();
    tormod.FollowTravel();
    anna.Pass(INTRODUCTION + 1);
    // Both places are noted before either of them moves, since the first fall must not change what
    // the second is measured by.
    const std::pair<CTestPlayer*, Coord2f> starts[] = {{&anna, anna->agent->point}, {&tormod, tormod->agent->point}};
    for (const auto& [player, start] : starts) {
        WalkPlace(*(*player)->agent, FLAG);
        // Both blows come before any time passes, so the two rise in the same step. Anna serves as
        // the slayer of both, even of herself; only the fall matters here.
        FightHurt(*(*player)->agent, *anna->agent, 10'000, 0);
    }
    anna.Pass(RISE + 1);
    for (const auto& [player, start] : starts) {
        EXPECT_TRUE((*player)->agent->IsAlive());
        EXPECT_LT(GetDistance((*player)->agent->point, start), 300);
    }
}

TEST_F(RealmBattle, TheRealmsTeamComesAlsoWhenNobodyIsThere) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), cleo(m_realm, u"Cleo Reed", RING_FIELD);
    Join(cleo, anna);
    anna.Ask(CharAskHeroAdd{.hero = 1});
    Queue(anna);
    anna.Pass(WAIT + 1);
    anna.FollowTravel();
    CZone& zone = *anna->zone;
    anna.CutOff();  // while Cleo is still on her way
    // With Anna cut off and Cleo not yet arrived there is no player in the zone, so its time is
    // passed directly.
    MindsStep(zone, INTRODUCTION + 1);
    anna.ComeBack();
    const auto isFoe = [](const auto& entry) { return entry.second.team == TEAM_FOES && entry.second.IsAlive(); };
    // One for each of Anna, Cleo and the hero. The size must follow the party that was matched,
    // not whoever happens to be in the zone.
    EXPECT_EQ(std::ranges::count_if(zone.agents, isFoe), 3);
}

TEST_F(RealmBattle, WhoeverComesBackInTheNextRoundBeginsItOnHisOwnSide) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
    Queue(anna);
    Queue(tormod);
    anna.FollowTravel();
    tormod.FollowTravel();
    anna.Pass(INTRODUCTION + 1);
    const Coord2f start = tormod->agent->point;
    WalkPlace(*tormod->agent, FLAG);
    tormod.CutOff();
    // Long enough for the next round to begin without him. Within the same round he would come
    // back to the flag where he was cut off.
    anna.Pass(60);
    tormod.ComeBack();
    EXPECT_LT(GetDistance(tormod->agent->point, start), 300);
}

TEST_F(RealmBattle, WhoeverIsCutOffWhenItIsWonGetsHisShareAsLongAsTheOthersAreThere) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), cleo(m_realm, u"Cleo Reed", RING_FIELD);
    Join(cleo, anna);
    Queue(anna);
    anna.Pass(WAIT + 1);
    anna.FollowTravel();
    cleo.FollowTravel();
    // Read from the account, which stays within reach while she has no connection.
    const std::vector<u32> before = cleo.GetAccount()->notes[u"RewardPoints"];
    anna.Pass(INTRODUCTION + 1);
    cleo.CutOff();
    while (!anna->zone->isAtPeace)
        HoldFlag(anna, 1);
    // The victory alone gives her nothing yet: her share waits until she is back while Anna is
    // still in the zone.
    EXPECT_EQ(cleo.GetAccount()->notes[u"RewardPoints"], before);
    cleo.ComeBack();
    anna.Pass(1);
    const std::vector<u32> after = cleo.GetAccount()->notes[u"RewardPoints"];
    EXPECT_GT(after, before);
    // Coming back a second time must not pay again, so the share has to be struck off once it is
    // given.
    cleo.CutOff();
    cleo.ComeBack();
    anna.Pass(1);
    EXPECT_EQ(cleo.GetAccount()->notes[u"RewardPoints"], after) << "once";
}

TEST_F(RealmBattle, WhoeverIsCutOffWhenItIsLostHearsSoWhereverHePlaysNext) {
    constexpr u32 TEXT_YOU_LOST = 62348;
    ChatMsgText line{.commType = COMM_SYSTEM, .codedText = {}};
    CText(TEXT_YOU_LOST).CopyTo(line.codedText);
    for (const bool returns : {true, false}) {
        CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
        Queue(anna);
        Queue(tormod);
        anna.FollowTravel();
        tormod.FollowTravel();
        anna.Pass(INTRODUCTION + 1);
        tormod.CutOff();
        while (!anna->isLeaving)
            HoldFlag(anna, 1);
        anna.FollowTravel();
        // In the second run he is admitted to another map while he is cut off. The news has to be
        // kept for him and not for the zone he lost in.
        if (!returns) m_realm.players.Admit(*tormod.GetAccount(), TORMOD, QUAY);
        tormod.ComeBack();
        // The line must have come, or the search fails by itself; and it must have come after the
        // view opened, as earlier lines wouldn't show in his chat.
        EXPECT_FALSE(HasHeardBeforeItsViewOpened(tormod, line)) << "which has his chat: " << returns;
    }
}

TEST_F(RealmBattle, WhoeverComesWithoutAMatchWinsNothing) {
    constexpr u32 TEXT_YOU_WON = 62347;
    // She enters the map directly, without Queue, so no match stands behind this battle. She can
    // win and is told so, but her points must stay the same.
    CTestPlayer anna(m_realm, ANNA, THE_RING);  // which her client has asked for
    const std::vector<u32> points = anna.GetAccount()->notes[u"RewardPoints"];
    while (!anna->isLeaving)
        HoldFlag(anna, 1);
    ChatMsgText line{.commType = COMM_SYSTEM, .codedText = {}};
    CText(TEXT_YOU_WON).CopyTo(line.codedText);
    EXPECT_TRUE(anna.HasHeard(line));
    EXPECT_EQ(anna.GetAccount()->notes[u"RewardPoints"], points);
}

TEST_F(RealmBattle, WhoeverIsLeftAloneHasWonAtOnce) {
    constexpr u32 TEXT_BATTLE_WON = 62249, TEXT_OTHERS_LEFT = 62284;
    // Once each side deserts, as the title of the victory depends on the side that is left.
    for (const bool firstOneLeaves : {true, false}) {
        CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
        Queue(anna);
        Queue(tormod);
        tormod.FollowTravel();
        anna.FollowTravel();
        anna.Pass(INTRODUCTION + 1);
        CTestPlayer &deserter = firstOneLeaves ? anna : tormod, &other = firstOneLeaves ? tormod : anna;
        deserter.Ask(
            MissionCmdTravelToMap{.mapId = RING_FIELD, .territory = 0, .district = 0, .language = 0, .fromGame = 0});
        deserter.FollowTravel();
        other.Forget();
        // A moment is enough: the victory must not wait for the round to end or for somebody to
        // hold a flag.
        other.Pass(0.1f);
        MissionMsgLabel victory{.codedTitle = {}, .codedSubtitle = {}, .isHeader = 0, .seconds = 4, .color = 0};
        // The titles for the sides follow each other by number, so the side of the winner is added
        // to the first.
        CText(TEXT_BATTLE_WON + ScoreGetSide(other->agent->team)).CopyTo(victory.codedTitle);
        CText(TEXT_OTHERS_LEFT).CopyTo(victory.codedSubtitle);
        EXPECT_TRUE(other.HasHeard(victory)) << firstOneLeaves;
        EXPECT_FALSE(BattleGetRivals(*other->zone)) << "nobody has come in their place";
        // The realm sends no team for the deserters, and once the time for an introduction has
        // passed he is sent home.
        other.Pass(INTRODUCTION + 1);
        EXPECT_TRUE(other->isLeaving) << "there is nobody left to fight";
    }
}

TEST_F(RealmBattle, AGuildEarnsNothingByBeatingItself) {
    for (const bool isAway : {false, true}) {  // their leader, and a stranger plays for them
        CTestPlayer anna(m_realm, ANNA, RING_FIELD), corin(m_realm, u"Corin Reedcutter", RING_FIELD),
            cleo(m_realm, u"Cleo Reed", RING_FIELD);
        const Guild& guild = *m_realm.accounts.guilds.Find(*anna->account);
        // The test means something only if both leaders are of the same guild, hence ASSERT.
        ASSERT_EQ(m_realm.accounts.guilds.Find(*corin->account), &guild);
        const u32 rating = guild.rating;
        Join(cleo, corin);
        // With Corin cut off, Cleo queues for the party. She is a stranger, but it must still
        // count as the party of his guild, or a guild could gain rating from itself.
        if (isAway) corin.CutOff();
        Queue(anna);
        Queue(isAway ? cleo : corin);
        cleo.FollowTravel();
        anna.FollowTravel();
        anna.Pass(INTRODUCTION + 1);
        HoldFlag(anna, 150);
        anna.FollowTravel();
        EXPECT_EQ(anna->zone->map.id, RING_FIELD);
        EXPECT_EQ(guild.rating, rating) << isAway;
        EXPECT_LT(guild.status, GUILD_STATUS_HALL);
    }
}

TEST_F(RealmBattle, WhoIsChallengedByNameChoosesWhetherToFight) {
    constexpr u32 CHALLENGE = 4, CHALLENGES = 0x10000;
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
    // No character has this name, so the challenge must not set her party on its way. It uses up
    // no number either: the next one is the first.
    PartyCmdJoinBattle challenge{.battleId = CHALLENGE, .text = u"Nobody"};
    anna.Ask(PartyCmdActivate{});
    anna.Ask(challenge);
    EXPECT_FALSE(MissionIsSettingOut(*anna->party));

    // Written in small letters on purpose: the name must be found whatever its case.
    StrCopy(challenge.text, u"tormod longoar", arrsize(challenge.text));
    anna.Ask(PartyCmdActivate{});
    anna.Ask(challenge);
    EXPECT_TRUE(MissionIsSettingOut(*anna->party));
    // Challenges are numbered from CHALLENGES on, and each new one takes the next number, even if
    // the last was withdrawn. That is why the answer is counted up below: 0x10000, 0x10001,
    // 0x10002.
    PartyCmdJoinBattle answer{.battleId = CHALLENGES, .text = {}};
    anna.Ask(PartyCmdCancelEnter{});
    tormod.Ask(PartyCmdActivate{});
    tormod.Ask(answer);
    EXPECT_FALSE(tormod->isLeaving) << "she has thought again";

    anna.Ask(PartyCmdActivate{});
    anna.Ask(challenge);
    ++answer.battleId;
    tormod->key = MakeKey();
    // The list was sent to a connection that is gone; the open challenge must be told again to the
    // new one.
    tormod.Return(tormod->key);  // his connection has broken
    PartyMsgBattle hers{.battleId = answer.battleId,
                        .type = 2,
                        .name = {},
                        .number = 0,
                        .tournamentId = 0,
                        .numbers = {},
                        .ticketType = 0};
    StrCopy(hers.name, ANNA, arrsize(hers.name));
    EXPECT_TRUE(tormod.HasHeard(hers));
    anna.Ask(PartyCmdCancelEnter{});
    tormod.Pass(1);
    EXPECT_TRUE(tormod.HasHeard(PartyMsgBattleGone{.battleId = answer.battleId}));

    anna.Ask(PartyCmdActivate{});
    anna.Ask(challenge);
    // He has to open the list of battles before he can answer, just as Anna does before she
    // challenges.
    tormod.Ask(PartyCmdActivate{});
    ++answer.battleId;
    tormod.Ask(answer);
    tormod.FollowTravel();
    anna.FollowTravel();
    EXPECT_EQ(anna->zone, tormod->zone);
    EXPECT_EQ(anna->zone->map.id, THE_RING);
}

TEST_F(RealmBattle, NobodyIsChallengedByWhomHeIgnores) {
    constexpr u32 IGNORED = 2;
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
    const auto challenge = [&] {
        anna.Ask(PartyCmdActivate{});
        anna.Ask(PartyCmdJoinBattle{.battleId = 4, .text = u"Tormod Longoar"});
        return MissionIsSettingOut(*anna->party);
    };
    // It works at first, so the refusal at the end can only come from his ignoring her.
    ASSERT_TRUE(challenge());
    tormod.Forget();
    // Ignoring her must also take back the challenge he already has, not just keep out the next.
    tormod.GetAccount()->friends.push_back({anna.GetAccount()->key, IGNORED, u"Anna", ANNA});
    EXPECT_TRUE(tormod.HasHeard(PartyMsgBattleGone{.battleId = 0x10000}));
    anna.Ask(PartyCmdCancelEnter{});
    EXPECT_FALSE(challenge());
}

TEST_F(RealmBattle, TwoWhoChallengeEachOtherMeet) {
    constexpr u32 CHALLENGE = 4;
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
    for (CTestPlayer* const player : {&anna, &tormod})
        player->Ask(PartyCmdActivate{});
    anna.Ask(PartyCmdJoinBattle{.battleId = CHALLENGE, .text = u"Tormod Longoar"});
    PartyCmdJoinBattle back{.battleId = CHALLENGE, .text = {}};
    StrCopy(back.text, anna->character.c_str(), arrsize(back.text));
    // He names her instead of answering by number. Her open challenge to him makes this an
    // agreement, so neither has to accept anything.
    tormod.Ask(back);
    tormod.FollowTravel();
    anna.FollowTravel();
    EXPECT_EQ(anna->zone, tormod->zone);
}

TEST_F(RealmBattle, WhoeverHasLostHisConnectionComesBackToIt) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD),
        cleo(m_realm, u"Cleo Reed", RING_FIELD);
    Join(cleo, tormod);
    Queue(anna);
    // Cut off before Tormod queues: the battle is matched and begins without her, yet her place in
    // the party and on its side must be kept.
    cleo.CutOff();
    Queue(tormod);
    anna.FollowTravel();
    tormod.FollowTravel();
    anna.Pass(INTRODUCTION + 1);  // it doesn't wait for her
    cleo.ComeBack();
    EXPECT_EQ(cleo->zone, anna->zone);
    EXPECT_EQ(cleo->party, tormod->party);
    EXPECT_EQ(cleo->agent->team, tormod->agent->team);

    cleo.CutOff();
    tormod.Ask(MissionCmdTravelReturn{.fromGame = 1});
    tormod.FollowTravel();
    anna.Pass(0.1f);
    // Cleo is cut off and doesn't count as present, so the battle ends when Tormod goes.
    EXPECT_TRUE(anna->zone->isAtPeace) << "nobody is left on the other side";
    cleo.ComeBack();
    // The battle is over for her side, so what she comes back to is her party.
    EXPECT_EQ(cleo->party, tormod->party);
}

TEST_F(RealmBattle, WhoThinksAgainStays) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD);
    anna.Ask(PartyCmdJoinBattle{.battleId = RATED, .text = {}});
    EXPECT_FALSE(MissionIsSettingOut(*anna->party)) << "he hasn't been shown any battles";
    Queue(anna);
    EXPECT_TRUE(MissionIsSettingOut(*anna->party));
    anna.Ask(PartyCmdCancelEnter{});
    // Withdrawing must also stop the wait that has begun, not just the display of it; so the whole
    // WAIT is let pass.
    anna.Pass(WAIT + 1);
    EXPECT_FALSE(anna->isLeaving);
}

TEST_F(RealmBattle, WhoeverIsOnHisWayElsewhereMeetsNobody) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
    const MissionCmdTravelToMap away{.mapId = QUAY, .territory = 0, .district = 0, .language = 0, .fromGame = 0};
    Queue(anna);
    // Her travel has to take her out of the queue. Otherwise Tormod would be matched with somebody
    // who won't come.
    anna.Ask(away);
    ASSERT_TRUE(anna->isLeaving);
    Queue(tormod);
    EXPECT_TRUE(MissionIsSettingOut(*tormod->party)) << "he waits for somebody else";
    // Queueing again while she is still leaving must not bring her back in either.
    Queue(anna);
    EXPECT_FALSE(tormod->isLeaving);
}

TEST_F(RealmBattle, AlliesAndGuestsVisitAHall) {
    CTestPlayer tormod(m_realm, TORMOD, QUAY), anna(m_realm, ANNA, QUAY), cleo(m_realm, u"Cleo Reed", QUAY);
    const MissionCmdTravelByKey toHall{.key = m_realm.accounts.guilds.Find(*tormod->account)->key, .fromGame = 1};
    anna.Ask(toHall);
    EXPECT_TRUE(anna->isLeaving);

    const auto invite = [&](CTestPlayer& host) {
        // Gold in plenty, so an invitation can't fail for want of it.
        host->sheet.inventory.gold = 1000;
        GuildCmdInvite wish{.name = {}, .kind = GUILD_INVITATION_GUEST, .transactionId = 1};
        StrCopy(wish.name, u"Cleo Reed", arrsize(wish.name));
        host.Ask(wish);
    };
    // The same request three times: refused to a stranger, granted to a guest, and refused again
    // when the invitation is withdrawn.
    cleo.Ask(toHall);
    EXPECT_FALSE(cleo->isLeaving);
    invite(tormod);
    cleo.Ask(toHall);
    EXPECT_TRUE(cleo->isLeaving);
    cleo.FollowTravel();
    EXPECT_EQ(cleo->zone->map.id, HALL);
    GuildCmdRemoveGuest goodbye{.name = {}, .transactionId = 2};
    StrCopy(goodbye.name, u"Cleo Reed", arrsize(goodbye.name));
    tormod.Ask(goodbye);
    // Cleared by hand, so the last check sees only what the new request does.
    cleo->isLeaving = false;
    cleo.Ask(toHall);
    EXPECT_FALSE(cleo->isLeaving);
}

TEST_F(RealmBattle, WhoWasInAHallComesBackToItAsLongAsItIsOpenToHim) {
    Guild& guild = *m_realm.accounts.guilds.Find(*m_realm.accounts.FindByCharacter(TORMOD));
    const struct {
        const char16_t* character;
        GameKey key;  // none: he asks for the map
        u32 mapId;
    } CASES[] = {
        {TORMOD, guild.key, HALL}, {TORMOD, {{1, 2, 3, 4}}, 0},  // of a guild that is no more
        {ANNA, {}, HALL},                                        // an ally
        {u"Cleo Reed", {}, 0},     {u"Cleo Reed", guild.key, 0},
    };
    for (const auto& [name, key, mapId] : CASES) {
        CTestPlayer player(m_realm, name, QUAY);
        CTestLogin login(m_realm, *player.GetAccount());
        AuthCharacterPlay play{};
        StrCopy(play.name, name, arrsize(play.name));
        login.Ask(play);
        AuthGameRequest request{};
        request.kind = key.IsNone() ? NET_GAME_BY_MAP : NET_GAME_BY_KEY;
        request.key = key;
        request.mapId = HALL;
        login.Ask(request);
        player.FollowTravel();
        EXPECT_EQ(player->zone->map.id, mapId);
        // Outside a hall the index is 0, so it must be cleared and not left over from the request.
        EXPECT_EQ(player->zone->hall, mapId == HALL ? guild.index : 0);
    }
    CTestPlayer tormod(m_realm, TORMOD, QUAY);
    tormod.Ask(MissionCmdTravelByKey{.key = guild.key, .fromGame = 1});
    tormod.FollowTravel();
    tormod.Pass(1);
    EXPECT_FALSE(tormod->isLeaving);
    // Taken off the list directly, without any request. The right to stay is therefore looked up
    // again as time passes and not only at the door.
    std::erase_if(guild.members, [&](const Membership& member) { return member.account == tormod->account; });
    tormod.Pass(1);
    EXPECT_TRUE(tormod->isLeaving);
    tormod.FollowTravel();
    tormod.Pass(1);
    constexpr u32 TEXT_VISIT_OVER = 62381;
    ChatMsgText line{.commType = COMM_SYSTEM, .codedText = {}};
    CText(TEXT_VISIT_OVER).CopyTo(line.codedText);
    EXPECT_TRUE(tormod.HasHeard(line));
}

TEST_F(RealmBattle, OnlyThoseWhoMayVisitAHallGoThere) {
    CTestPlayer anna(m_realm, ANNA, QUAY), tormod(m_realm, TORMOD, QUAY), cleo(m_realm, u"Cleo Reed", QUAY);
    Join(tormod, anna);
    Join(cleo, anna);
    Guild& guild = *m_realm.accounts.guilds.Find(*tormod->account);
    const auto travel = [&](CTestPlayer& player, u32 fromGame) {
        player.Forget();
        player.Ask(MissionCmdTravelByKey{.key = guild.key, .fromGame = fromGame});
    };
    // With fromGame 1 the realm first asks a question when somebody would be left behind, and
    // nobody moves. With 0 the journey begins at once.
    travel(tormod, 1);
    EXPECT_TRUE(tormod.HasHeard(MakeQuestion(62272))) << "his party stays behind";
    travel(anna, 1);
    EXPECT_TRUE(anna.HasHeard(MakeQuestion({62380, {{TEXT_STR1, u"Cleo Reed"}}})));
    EXPECT_FALSE(anna->isLeaving || tormod->isLeaving || cleo->isLeaving);
    // She takes along those of her party who may enter: Tormod, whose guild it is. Cleo stays
    // behind, though the three travelled as one party.
    travel(anna, 0);
    EXPECT_FALSE(cleo->isLeaving);
    anna.FollowTravel();
    tormod.FollowTravel();
    EXPECT_EQ(anna->zone->hall, guild.index);
    EXPECT_EQ(anna->party, tormod->party);

    tormod.Ask(MissionCmdTravelReturn{.fromGame = 1});
    EXPECT_TRUE(tormod.HasHeard(MakeQuestion(62272)));
    EXPECT_FALSE(tormod->isLeaving);
    // Only the alliance is dissolved. Anna had her right through it and must go; Tormod is a
    // member and stays.
    std::erase_if(m_realm.accounts.guilds.GetAllianceLeader(guild).allies, [](const Ally&) { return true; });
    anna.Pass(1);
    EXPECT_TRUE(anna->isLeaving) << "her guild has left the alliance";
    EXPECT_FALSE(tormod->isLeaving) << "it is his";
}

TEST_F(RealmBattle, WhoWatchesFromAHallComesBackToItAndThenToHisTown) {
    constexpr u32 LANDING = 0, HOLLOW = 1;
    CTestPlayer tormod(m_realm, TORMOD, LANDING), cleo(m_realm, u"Cleo Reed", HOLLOW);
    const Guild& guild = *m_realm.accounts.guilds.Find(*tormod->account);
    tormod.Ask(MissionCmdTravelByKey{.key = guild.key, .fromGame = 1});
    tormod.FollowTravel();
    // ASSERT_TRUE inside a lambda only leaves the lambda, not the test.
    const auto watch = [&] {
        tormod.Ask(MissionCmdObserveJoin{.gameKey = cleo->number});
        tormod.FollowTravel();
        ASSERT_TRUE(tormod->isObserver);
    };
    const auto logIn = [&] {
        CTestLogin login(m_realm, *tormod.GetAccount());
        AuthCharacterPlay play{};
        StrCopy(play.name, TORMOD, arrsize(play.name));
        login.Ask(play);
        AuthGameRequest request{};
        request.kind = NET_GAME_BY_MAP;
        // He asks just for the map, without a key, so the realm has to remember whose hall he came
        // from.
        request.mapId = HALL;
        login.Ask(request);
        tormod.FollowTravel();
        EXPECT_EQ(tormod->zone->hall, guild.index);
    };
    watch();
    logIn();  // he has seen enough
    watch();
    m_realm.players.Remove(*cleo.GetAccount());  // the game is over
    GameCall(&GameHooks::step, m_realm, 1u);
    tormod.FollowTravel();
    EXPECT_EQ(tormod->zone->hall, guild.index);
    // Gone from the realm entirely, so what he comes back to must be kept with his account and not
    // with the player.
    m_realm.players.Remove(*tormod.GetAccount());  // he has had enough for today
    logIn();
    tormod.Ask(MissionCmdTravelReturn{.fromGame = 1});
    tormod.FollowTravel();
    // Not HOLLOW, where Cleo was: watching must not replace the town he set out from.
    EXPECT_EQ(tormod->zone->map.id, LANDING);
}

TEST_F(RealmBattle, WhoWatchesLeavesNobodyAndComesHomeAsHeLeft) {
    constexpr u32 HOLLOW = 1, TEXT_ONLY_ALONE = 62411;
    CTestPlayer anna(m_realm, ANNA, QUAY), dora(m_realm, u"Dora Reed", QUAY), cleo(m_realm, u"Cleo Reed", HOLLOW);
    ChatMsgText refusal{.commType = COMM_ERROR, .codedText = {}};
    CText(TEXT_ONLY_ALONE).CopyTo(refusal.codedText);
    const MissionCmdObserveJoin watch{.gameKey = cleo->number};
    Join(dora, anna);
    anna.Ask(PartyCmdMode{.mode = 1});
    // A companion who is cut off still belongs to the party, so Anna isn't alone in either case
    // and is refused both times.
    for (const bool isThere : {true, false}) {
        if (!isThere) dora.CutOff();
        anna.Forget();
        anna.Ask(watch);
        EXPECT_TRUE(anna.HasHeard(refusal)) << isThere;
        EXPECT_FALSE(anna->isLeaving) << isThere;
    }
    anna.Ask(PartyCmdLeave{});
    anna.Ask(watch);
    anna.FollowTravel();
    ASSERT_TRUE(anna->isObserver);
    m_realm.players.Remove(*cleo.GetAccount());
    GameCall(&GameHooks::step, m_realm, 1u);
    anna.FollowTravel();
    EXPECT_EQ(anna->mapId, QUAY);
    // She has left her party and watched a game since she chose the mode; it has to outlast both.
    EXPECT_EQ(anna->party->mode, 1u);
}

TEST_F(RealmBattle, WhoWatchesSomebodyWaitsForHisConnection) {
    constexpr u32 HOLLOW = 1;
    CTestPlayer tormod(m_realm, TORMOD, RING_FIELD), cleo(m_realm, u"Cleo Reed", HOLLOW);
    tormod.Ask(MissionCmdObserveJoin{.gameKey = cleo->number});
    tormod.FollowTravel();
    cleo.CutOff();
    // A step passes while Cleo has no connection, and Tormod must not be sent home for it. After
    // her return he has to be given the agent she has then.
    GameCall(&GameHooks::step, m_realm, 1u);
    cleo.ComeBack();
    GameCall(&GameHooks::step, m_realm, 1u);
    EXPECT_EQ(tormod->talk.partner, cleo->agent->id);
    // Now she is gone for good and there is nothing to wait for.
    m_realm.players.Remove(*cleo.GetAccount());
    GameCall(&GameHooks::step, m_realm, 1u);
    EXPECT_TRUE(tormod->isLeaving);
}

TEST_F(RealmBattle, WhoHasWatchedWithOneCharacterCanPlayAnother) {
    constexpr u32 HOLLOW = 1;
    constexpr char16_t OTHER[] = u"Tormod Shortoar";
    CTestPlayer tormod(m_realm, TORMOD, RING_FIELD), cleo(m_realm, u"Cleo Reed", HOLLOW);
    tormod.Ask(MissionCmdObserveJoin{.gameKey = cleo->number});
    tormod.FollowTravel();
    ASSERT_TRUE(tormod->isObserver);
    // He is cut off while he watches, so the account still has a player with the first character
    // when the second one logs in.
    tormod.CutOff();
    Account& account = *tormod.GetAccount();
    account.characters.push_back({OTHER, account.characters[0].summary});
    CTestLogin login(m_realm, account);
    AuthCharacterPlay play{};
    StrCopy(play.name, OTHER, arrsize(play.name));
    login.Ask(play);
    AuthGameRequest request{};
    request.kind = NET_GAME_BY_MAP;
    request.mapId = RING_FIELD;
    login.Ask(request);
    // The account's player must have been replaced; otherwise he would go on as the first
    // character, who was watching.
    EXPECT_TRUE(m_realm.players.Find(account)->character == OTHER);
}

TEST_F(RealmBattle, WhoWatchesIsLedFromTheIdleToWhoeverFights) {
    constexpr f32 STAY = 5.5f;
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
    CTestPlayer corin(m_realm, u"Corin Reedcutter", QUAY);
    Queue(anna);
    Queue(tormod);
    anna.FollowTravel();
    tormod.FollowTravel();
    corin.Ask(MissionCmdObserveJoin{.gameKey = anna->number});
    corin.FollowTravel();
    GameCall(&GameHooks::step, m_realm, 1u);  // he watches somebody
    const auto watches = [&](CTestPlayer& fighter, CTestPlayer& idler) {
        // The fighter counts as busy for 11 s and the idler as calm since long ago. After STAY the
        // fight still has 5.5 s to run, so it isn't over when the watcher is led.
        fighter->agent->calmAt = anna->zone->now + 2 * STAY;
        idler->agent->calmAt = 0;
        anna.Pass(STAY);
        GameCall(&GameHooks::step, m_realm, 1u);
        return corin->talk.partner == fighter->agent->id;
    };
    EXPECT_TRUE(watches(anna, tormod));
    EXPECT_TRUE(watches(tormod, anna));
    corin.Ask(CharAskCameraFlag{.isAutomatic = false});
    // He was on Tormod at the last check. With the camera no longer automatic he must stay there,
    // though it is Anna who fights now.
    EXPECT_FALSE(watches(anna, tormod));
}

TEST_F(RealmBattle, WhoWatchesCanLookAtAFlagAndTalk) {
    constexpr u32 FIRST_FLAG = 2;
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), corin(m_realm, u"Corin Reedcutter", QUAY);
    Queue(anna);
    anna.Pass(WAIT + 1);
    anna.FollowTravel();
    corin.Ask(MissionCmdObserveJoin{.gameKey = anna->number});
    corin.FollowTravel();
    ASSERT_EQ(corin->zone, anna->zone);
    corin.Forget();
    // A marker that doesn't exist here must give no answer, whereas the flag, asked for next,
    // must.
    corin.Ask(CharAskWatchMarker{.marker = 9});
    EXPECT_FALSE(corin.HasHeard(CharMsgWatch{.marker = 9}));
    corin.Ask(CharAskWatchMarker{.marker = FIRST_FLAG});
    EXPECT_TRUE(corin.HasHeard(CharMsgWatch{.marker = FIRST_FLAG}));

    const ChatMsgName line{.commType = COMM_PARTY, .text = u"Run!", .sender = u"Corin Reedcutter", .second = {}};
    // The first character chooses the channel: "#" is the party, which for a watcher means the
    // other watchers, a quotation mark whispers to the name before the comma, and "@" is the
    // guild.
    corin.Ask(ChatCmdSend{.text = u"#Run!", .targetAgent = 0});
    EXPECT_TRUE(corin.HasHeard(line));
    EXPECT_FALSE(anna.HasHeard(line)) << "only who watches hears that";
    anna.Ask(ChatCmdSend{.text = u"\"Corin Reedcutter,Where?", .targetAgent = 0});
    EXPECT_TRUE(corin.HasHeard(
        ChatMsgName{.commType = COMM_WHISPER, .text = u"Where?", .sender = u"Anna Of The Tarn", .second = {}}));
    m_realm.accounts.guilds.Find(*anna->account)
        ->members.push_back({corin.GetAccount(), corin->character, GUILD_RANK_MEMBER, 0});
    corin.Ask(ChatCmdSend{.text = u"@Well done!", .targetAgent = 0});
    const ChatMsgName praise{
        .commType = COMM_GUILD, .text = u"Well done!", .sender = u"Corin Reedcutter", .second = {}};
    // Guild talk passes between those who watch and those who fight, unlike the party's talk
    // above.
    EXPECT_TRUE(corin.HasHeard(praise) && anna.HasHeard(praise));
    // With Anna gone nobody is left to watch, and the next step must send him home.
    anna.Ask(MissionCmdTravelToMap{.mapId = RING_FIELD, .territory = 0, .district = 0, .language = 0, .fromGame = 0});
    anna.FollowTravel();
    GameCall(&GameHooks::step, m_realm, 1u);
    corin.FollowTravel();
    EXPECT_EQ(corin->zone->map.id, QUAY) << "he comes back to where he was";
}
