/*
 * Checks the realm's rules by playing: walking, chat, parties, items, trade, quests, fights and
 * builds, and then what a realm keeps over a restart. Simulated players send wire records with
 * Ask, and a test looks at what they hear and at the realm's own state. RealmRules tests share a
 * fixture with one realm that saves nothing, while RealmKeeps tests open several realms in turn on
 * one file, each in its own block, because a file can be held by one realm only. The last test
 * sends random records of the game channel and checks that connections and limits hold.
 */
#include <cmath>
#include <random>

#include "Base/Math.h"
#include "Base/Str.h"
#include "Game/Account/AccountWire.h"
#include "Game/Agent/AgentWire.h"
#include "Game/Char/CharConst.h"
#include "Game/Chat/ChatConstWire.h"
#include "Game/Chat/ChatWire.h"
#include "Game/Item/ItemWire.h"
#include "Game/Mission/MsCli.h"
#include "Game/Party/PartyWire.h"
#include "Game/RealmPlay.h"
#include "Net/GameWire.h"
#include "Platform/PlatFile.h"
#include "Realm/Game/Achievements.h"
#include "Realm/Game/Builds.h"
#include "Realm/Game/Companions.h"
#include "Realm/Game/Effects.h"
#include "Realm/Game/Explore.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Gadgets.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Looks.h"
#include "Realm/Game/Party.h"
#include "Realm/Game/Quests.h"
#include "Realm/Game/Services.h"
#include "Realm/Game/Travel.h"
#include "Realm/Game/Unlocks.h"

// The rules of the game, as the realm keeps them.

namespace {

constexpr char16_t ANNA[] = u"Anna Of The Tarn", BJARNE[] = u"Bjarne Stonehand";
constexpr u32 LANDING = 0, HOLLOW = 1, QUAY = 2, RING_FIELD = 5;
enum : u32 {
    SKILL_STEADY_BLOW = 1,
    SKILL_OF_THE_DIGGER = 3,
    SKILL_STAND_TOGETHER = 6,
    SKILL_TAUNT = 8,
    SKILL_MEND = 9,
    SKILL_WAKE_A_FRIEND = 21,
    SKILL_THAT_DOES_NOTHING = 411,
};

class RealmRules : public testing::Test {
protected:
    RealmRules() { LoadSampleWorld(m_realm); }
    void Give(CTestPlayer& player, const char16_t* key, u32 quantity) {
        ItemsGive(*player, MakeItem({m_realm.world.FindItem(key), quantity}, 1));
    }
    CRealm m_realm;
};

// Forgets first, so the answer can only belong to this wish. It proves that the reason was told,
// not that nothing was changed; where that matters, a test has to look at the state as well.
template <class Record>
bool IsRefused(CTestPlayer& player, const Record& wish, ERealmText why) {
    player.Forget();
    player.Ask(wish);
    ChatMsgText line{.commType = COMM_ERROR, .codedText = {}};
    CText(why).CopyTo(line.codedText);
    return player.HasHeard(line);
}

// Goods are those of the person she is talking with, so TalkTo must come first. Without such a
// thing the id is 0.
u32 FindSample(CTestPlayer& player, std::u16string_view key) {
    for (const ItemPtr& sample : player->goods)
        if (sample->kind.key == key) return sample->id;
    return 0;
}

// The kind lies in the top eight bits and the number below: to finish quest 2 is 4 << 24 | 2 =
// 67108866.
CharAskChoice Choice(u32 kind, u32 number) {
    return {.choice = kind << 24 | number};
}
constexpr u32 ACCEPT = 3, FINISH = 4, LEARN = 10;

TEST(RealmGround, LeadsRoundAWallAndAlongIt) {
    std::vector<u8> cells(CGround::CELLS * CGround::CELLS, 1);
    // Column 20 is closed in rows 0 to 39. With cells of 24 that leaves the way round beyond y =
    // 960 as the only one.
    for (u32 row = 0; row < 40; ++row)
        cells[row * CGround::CELLS + 20] = 0;  // x from 480 to 504, y up to 960
    CGround ground;
    EXPECT_FALSE(ground.Load({1, 2, 3}));
    ASSERT_TRUE(ground.Load(cells));
    const std::vector<Coord2f> way = ground.FindWay({300, 300}, {700, 300});
    // The upper limit shows that the way is made of corners and not of one point for each cell,
    // and the first corner must lie at the wall's end.
    ASSERT_GE(way.size(), 2u);
    EXPECT_LE(way.size(), 4u);
    EXPECT_GT(way.front().y, 900);
    EXPECT_EQ(way.back(), (Coord2f{700, 300}));
    // Without the wall 600 steps would end at (780, 660). Sliding stops x before 480 and keeps all
    // of y: 300 + 0.6 * 600 = 660.
    const Coord2f end = ground.Slide({300, 300}, {0.8f, 0.6f}, 600).back();
    EXPECT_LT(end.x, 480);
    EXPECT_NEAR(end.y, 660, 5);
    // A goal outside the land gives no way at all, unlike one that merely can't be reached, which
    // is tried below.
    EXPECT_TRUE(ground.FindWay({300, 300}, {-5, 300}).empty());

    std::ranges::fill(cells, u8{1});
    // Eleven walls, 20 rows apart, each with one open cell. Odd ones are shifted by a cell and
    // open at the left edge, even ones at the right, so the way crosses the whole land between any
    // two. The search must not give up on so long a way.
    for (u32 wall = 1; wall < 12; ++wall)  // there and back between them, through the whole land
        for (u32 cell = 0; cell < CGround::CELLS - 1; ++cell)
            cells[wall * 20 * CGround::CELLS + cell + wall % 2] = 0;
    ASSERT_TRUE(ground.Load(cells));
    EXPECT_EQ(ground.FindWay({6000, 100}, {6000, 12000}).back(), (Coord2f{6000, 12000}));

    std::ranges::fill(cells, u8{0});
    const auto open = [&](u32 x, u32 y) { cells[y * CGround::CELLS + x] = 1; };
    for (u32 i = 0; i < 5; ++i) {  // a shore that is reached from its corner only, and an island
        open(11 + i, 11);
        open(20 + i, 11);
    }
    ASSERT_TRUE(ground.Load(cells));
    // The start lies in closed cell (10, 10), which touches the open cell (11, 11) only at its
    // corner. Whoever stands in such a place must still get out.
    const Coord2f water = Coord2f{10.2f, 10.2f} * CGround::CELL_SIZE,
                  shore = Coord2f{15.5f, 11.5f} * CGround::CELL_SIZE;
    ASSERT_FALSE(ground.FindWay(water, shore).empty());
    EXPECT_EQ(ground.FindWay(water, shore).back(), shore);
    // The island is cut off from the shore, so the way ends at the shore's last cell, 15, the
    // nearest that can be reached.
    EXPECT_EQ(ground.FindWay(water, Coord2f{23.5f, 11.5f} * CGround::CELL_SIZE).back(), shore)
        << "nearer isn't possible";

    cells[11 * CGround::CELLS + 20] = 3;  // a deck
    ASSERT_TRUE(ground.Load(cells));
    // The point is in cell 19, which is closed, a tenth of a cell away from the deck. It takes the
    // deck's plane, and a cell of 3 means plane 2.
    EXPECT_EQ(ground.GetPlane(Coord2f{19.9f, 11.5f} * CGround::CELL_SIZE), 2u) << "who leans on its rail";
}

TEST_F(RealmRules, AClientHearsWhereTheRealmDoesntGetHim) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    const Coord2f start = anna->agent->point, goal = start + Coord2f{600, 0};
    std::vector<u8> cells(CGround::CELLS * CGround::CELLS, 1);
    const auto getColumn = [](Coord2f point) { return static_cast<u32>(point.x / CGround::CELL_SIZE); };
    // The wall stands three columns ahead and runs through all rows, so there is no way round it.
    // The goal is 600 / 24 = 25 cells away.
    for (u32 row = 0; row < CGround::CELLS; ++row)
        cells[row * CGround::CELLS + getColumn(start) + 3] = 0;
    EXPECT_TRUE(m_realm.grounds[0].Load(cells));
    anna.Ask(CharAskMoveTo{.point = {goal.x, goal.y}});
    // The realm answers with the end of its own way, not with the point that was asked for.
    // Otherwise her client would go on to a place where the realm never sees her.
    const Coord2f end = WalkGetEnd(*anna->agent);
    EXPECT_LT(end.x, goal.x);
    EXPECT_TRUE(anna.HasHeard(AgentMsgGoal{.agentId = anna->agent->id, .point = {end.x, end.y}}));
}

TEST_F(RealmRules, PlayersSeeAndHearEachOther) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    // An optional, so that Cleo's connection can be ended in the middle of the test by reset.
    std::optional<CTestPlayer> cleo(std::in_place, m_realm, u"Cleo Reed", LANDING);
    const Agent& agent = *(*cleo)->agent;
    const u32 agentId = agent.id;
    const Coord2f goal = agent.point + Coord2f{280, 0};
    cleo->Ask(CharAskMoveTo{.point = {goal.x, goal.y}});
    EXPECT_TRUE(anna.HasHeard(AgentMsgGoal{.agentId = agentId, .point = {goal.x, goal.y}}));
    EXPECT_TRUE(cleo->HasHeard(AgentMsgTurn{.agentId = agentId, .angle = 0, .kind = AGENT_MOVE_FORWARD}));
    anna.Pass(0.5f);
    // She has gone half of the 280 after half a second. With another 0.6 she must have arrived,
    // and the others are told that she stands.
    EXPECT_NEAR(GetDistance(agent.point, goal), 140, 15);
    anna.Pass(0.6f);
    EXPECT_TRUE(anna.HasHeard(AgentMsgStop{.agentId = agentId}));

    // The realm has her at the goal already and doesn't believe a stop 3000 further on. It puts
    // her back, and her client is told so.
    cleo->Ask(CharAskStop{.point = {goal.x + 3000, goal.y}});  // nobody is that fast
    EXPECT_TRUE(cleo->HasHeard(AgentMsgPlace{.agentId = agentId, .point = {goal.x, goal.y}}));

    // The first character chooses the channel: ! for all, # for the party, and a quotation mark
    // for a whisper, with the name before the comma. Anna isn't in Cleo's party and must not hear
    // the second, and her name is found in small letters, too.
    cleo->Ask(ChatCmdSend{.text = u"!hello", .targetAgent = 0});
    cleo->Ask(ChatCmdSend{.text = u"#secret", .targetAgent = 0});
    cleo->Ask(ChatCmdSend{.text = u"\"anna of the tarn,psst", .targetAgent = 0});
    EXPECT_TRUE(anna.HasHeard(ChatMsgPlayer{.commType = COMM_ALL, .text = u"hello", .playerNumber = (*cleo)->number}));
    EXPECT_FALSE(
        anna.HasHeard(ChatMsgPlayer{.commType = COMM_PARTY, .text = u"secret", .playerNumber = (*cleo)->number}));
    EXPECT_TRUE(
        anna.HasHeard(ChatMsgName{.commType = COMM_WHISPER, .text = u"psst", .sender = u"Cleo Reed", .second = {}}));
    cleo.reset();
    EXPECT_TRUE(anna.HasHeard(AgentMsgDestroy{.agentId = agentId}));
}

TEST_F(RealmRules, WhoSaysTooMuchAtOnceIsHeardLater) {
    CTestPlayer anna(m_realm, ANNA, LANDING), cleo(m_realm, u"Cleo Reed", LANDING);
    TArray<u8> lines;
    // 151 lines arrive in one batch, the last of them marked with z. One step takes only a part of
    // them, and the rest must wait without the connection being cut.
    for (const char16_t number : std::u16string(150, u'a') + u"z") {
        const ChatCmdSend line{.text = {u'!', number}, .targetAgent = 0};
        MsgEncode(&lines, ChatCmdSend::FIELDS, &line, sizeof line);
    }
    EXPECT_TRUE(cleo.AskBytes(lines.Span()));
    const ChatMsgPlayer last{.commType = COMM_ALL, .text = u"z", .playerNumber = cleo->number};
    EXPECT_FALSE(anna.HasHeard(last));
    // AskBytes begins a new step even without bytes, and that is when the waiting lines are taken
    // up.
    EXPECT_TRUE(cleo.AskBytes({}));  // a step later
    EXPECT_TRUE(anna.HasHeard(last));
}

TEST_F(RealmRules, WhoFollowsSomebodyStaysWithHim) {
    CTestPlayer anna(m_realm, ANNA, LANDING), cleo(m_realm, u"Cleo Reed", LANDING);
    anna.Ask(CharAskFollow{.agentId = cleo->agent->id});
    // Cleo is moved twice to show that following goes on after Anna has caught up once.
    for (const f32 distance : {700, 900}) {
        WalkPlace(*cleo->agent, cleo->agent->point - Coord2f{distance, 0});
        anna.Pass(5);
        EXPECT_LE(GetDistance(anna->agent->point, cleo->agent->point), TALK_REACH);
    }
    // A step of her own ends the following, or else she would be led back into reach within the
    // two seconds.
    anna.Ask(CharAskMove{.direction = {0, 1}, .distance = 300, .kind = AGENT_MOVE_FORWARD});
    anna.Pass(2);
    EXPECT_GT(GetDistance(anna->agent->point, cleo->agent->point), TALK_REACH);
}

TEST_F(RealmRules, WhoIsHeldUpOnTheWayToASkillCanUseItAgain) {
    CTestPlayer anna(m_realm, ANNA, HOLLOW);
    Agent& agent = *anna->agent;
    // From 900 away the skill can't reach the boar, so the realm notes an errand and walks her
    // there first.
    WalkPlace(agent, anna.Find(u"Boar").point + Coord2f{900, 0});
    const CharAskSkillUse blow{.agentId = agent.id, .hotKey = 0, .target = anna.Find(u"Boar").id};
    anna.Ask(blow);
    ASSERT_TRUE(agent.errand.target);
    // This drops the errand. The next wish for the same skill and target must set a new one and
    // not be taken for one that is already under way.
    anna.Ask(ChatCmdSend{.text = u"/stuck", .targetAgent = 0});
    EXPECT_FALSE(agent.errand.target);
    anna.Ask(blow);
    EXPECT_TRUE(agent.errand.target);
}

TEST_F(RealmRules, JourneysMakeNobodyForgetWhatHeHasExplored) {
    CTestPlayer anna(m_realm, ANNA, QUAY);
    const std::vector<u32> before = anna->sheet.notes[u"Explored"];
    anna.Ask(
        MissionCmdTravelToMap{.mapId = RING_FIELD, .territory = -3, .district = 0, .language = 255, .fromGame = 1});
    anna.FollowTravel();
    const std::vector<u32>& after = anna->sheet.notes[u"Explored"];
    // Each word is a set of bits, and this finds those that were set before and no longer are: 6
    // before and 4 after would leave 2. New bits are welcome.
    for (std::size_t word = 0; word < before.size(); ++word)
        EXPECT_EQ(before[word] & ~after[word], 0u);
}

TEST_F(RealmRules, TwoWhoTalkToTheSameDoNotStandInEachOther) {
    CTestPlayer anna(m_realm, ANNA, QUAY), cleo(m_realm, u"Cleo Reed", QUAY);
    const Agent& recruiter = anna.Find(u"Recruiter");
    // Both start from the same point, one second apart, and go to the same person, so without some
    // care they would end on the same spot. Both must still be near enough to talk.
    for (CTestPlayer* const player : {&anna, &cleo}) {
        WalkPlace(*(*player)->agent, recruiter.point + Coord2f{600, 0});
        player->Ask(CharAskInteract{.agentId = recruiter.id});
        anna.Pass(1);
    }
    anna.Pass(4);
    EXPECT_EQ(anna->talk.partner, recruiter.id);
    EXPECT_EQ(cleo->talk.partner, recruiter.id);
    EXPECT_GT(GetDistance(anna->agent->point, cleo->agent->point), 35);
}

TEST_F(RealmRules, ACapeIsHiddenFromEverybody) {
    CTestPlayer anna(m_realm, ANNA, LANDING), cleo(m_realm, u"Cleo Reed", LANDING);
    const CharMsgEvent hidden{.agentId = anna->agent->id, .event = CHAR_EVENT_CAPE, .value = 0};
    EXPECT_FALSE(cleo.HasHeard(hidden));
    anna.Ask(CharAskVisibility{.setBits = 0x01, .clearBits = CHAR_VISIBLE_CAPE});  // it is shown in the land only
    // Dora arrives after the change. It has to be part of what newcomers are told and not only an
    // event for those who were there.
    CTestPlayer dora(m_realm, u"Dora Reed", LANDING);
    for (CTestPlayer* const player : {&anna, &cleo, &dora})
        EXPECT_TRUE(player->HasHeard(hidden));
}

TEST_F(RealmRules, AClientFindsItsWayOutOfCorners) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    Agent& agent = *anna->agent;
    std::vector<u8> cells(CGround::CELLS * CGround::CELLS, 1);
    // Takes signed numbers because of the loops below, hence the cast for the index.
    const auto close = [&cells](i32 x, i32 y) { cells[static_cast<std::size_t>(y * CGround::CELLS + x)] = 0; };
    for (i32 i = 0; i < 5; ++i) {  // a corner that opens to the south-west
        close(104, 100 + i);
        close(100 + i, 104);
    }
    EXPECT_TRUE(m_realm.grounds[0].Load(cells));
    const Coord2f inside = Coord2f{102.5f, 102.5f} * CGround::CELL_SIZE, outside = inside + Coord2f{700, 700};
    WalkPlace(agent, inside);
    // She pushes into the corner along the diagonal, where neither wall lets her slide out.
    CharAskMove move{.direction = {0.7071f, 0.7071f}, .distance = 100, .kind = AGENT_MOVE_FORWARD};
    const CharAskStop stop{.point = {outside.x, outside.y}};
    anna.Ask(move);
    anna.Pass(1);
    EXPECT_LT(GetDistance(agent.point, inside), 100);
    // The client claims to be about 990 away. After one second of pushing that isn't believed, and
    // she stays where the realm has her.
    anna.Ask(stop);  // too soon
    EXPECT_LT(GetDistance(agent.point, inside), 100);
    // After pushing for longer, the realm takes the client's word for the place. This keeps a
    // player from being held for good where the realm finds no way and the client does.
    anna.Ask(move);
    anna.Pass(3.5f);
    anna.Ask(stop);
    EXPECT_EQ(agent.point, outside);

    WalkPlace(agent, inside);  // a longer way leads out with a small detour
    // 600 along the diagonal is 424 on each axis. For a goal that far the realm looks for a way
    // round the corner at once, so she needn't push first.
    move.distance = 600;
    anna.Ask(move);
    EXPECT_LT(GetDistance(WalkGetEnd(agent), inside + Coord2f{424, 424}), 50);
}

TEST_F(RealmRules, TheOthersHearOfTheLastStepAtAWall) {
    CTestPlayer anna(m_realm, ANNA, LANDING), cleo(m_realm, u"Cleo Reed", LANDING);
    const Coord2f point = anna->agent->point + Coord2f{30, 0};
    // The client has gone 30 further than the realm knew. That is near enough to be taken, and the
    // others must see her walk it, or they would have her standing a little off.
    anna.Ask(CharAskStop{.point = {point.x, point.y}});  // the realm had her standing already
    EXPECT_TRUE(cleo.HasHeard(AgentMsgGoal{.agentId = anna->agent->id, .point = {point.x, point.y}}));
}

// Only her client finds room in it.
TEST_F(RealmRules, WhoeverStopsInTheTipOfACornerStaysThere) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    const Agent& agent = *anna->agent;
    std::vector<u8> cells(CGround::CELLS * CGround::CELLS, 1);
    // Six closed columns, 200 to 205, through all rows: there is no way round, and a point in them
    // is never open ground.
    for (u32 row = 0; row < CGround::CELLS; ++row)
        std::fill_n(&cells[row * CGround::CELLS + 200], 6, u8{0});
    EXPECT_TRUE(m_realm.grounds[0].Load(cells));
    const Coord2f wall = Coord2f{200, 200.5f} * CGround::CELL_SIZE, start = wall - Coord2f{200, 0};
    WalkPlace(*anna->agent, start);
    // True when she isn't put back. The half second is less than the walk needs, so the stop comes
    // while the realm still has her on the way. The place is read after the stop, since a
    // correction would name the point where she is then.
    const auto stopsAt = [&](Coord2f point) {  // and isn't put back; the realm has not got so far yet
        anna.Ask(CharAskMoveTo{.point = {point.x, point.y}});
        anna.Pass(0.5f);
        anna.Forget();
        anna.Ask(CharAskStop{.point = {point.x, point.y}});
        return !anna.HasHeard(AgentMsgPlace{.agentId = agent.id, .point = {agent.point.x, agent.point.y}});
    };
    // Several rounds there and back, so that a small error left over from each stop would add up
    // and show.
    for (u32 i = 0; i < 3; ++i) {
        // 40 into the wall is less than two cells and is accepted, though the realm itself keeps
        // her within one cell of the edge. 100 is more than four cells, and then she is put back.
        EXPECT_TRUE(stopsAt(wall + Coord2f{40, 0}));
        EXPECT_LT(GetDistance(agent.point, wall), CGround::CELL_SIZE);
        EXPECT_TRUE(stopsAt(start));
        EXPECT_EQ(agent.point, start);
    }
    EXPECT_FALSE(stopsAt(wall + Coord2f{100, 0})) << "no corner is as deep";
    EXPECT_LT(agent.point.x, wall.x);
}

TEST_F(RealmRules, CompanionsStandBesideWhatIsInTheirPlace) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    anna.Ask(CharAskHeroAdd{.hero = 1});
    const Agent& hero = *anna->zone->Find(anna->companions.at(0).agentId);
    std::vector<u8> cells(CGround::CELLS * CGround::CELLS, 1);
    // She stands in cell (200, 202) and looks along x, so his place is about four cells behind her
    // and four to the side. Just these cells are closed.
    for (const u32 row : {206, 207})  // where he would stand
        cells[row * CGround::CELLS + 196] = cells[row * CGround::CELLS + 197] = 0;
    EXPECT_TRUE(m_realm.grounds[0].Load(cells));
    WalkPlace(*anna->agent, Coord2f{200.4f, 202.4f} * CGround::CELL_SIZE);
    anna->agent->angle = 0;
    anna.Pass(15);
    // He must have come to her and stand on open ground, not wait somewhere because his own place
    // can't be reached.
    EXPECT_LT(GetDistance(hero.point, anna->agent->point), 250);
    EXPECT_TRUE(m_realm.grounds[0].IsOpen(hero.point));
}

TEST_F(RealmRules, CompanionsStayOnTheirLeadersSideOfABank) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    anna.Ask(CharAskHeroAdd{.hero = 1});
    const Agent& hero = *anna->zone->Find(anna->companions.at(0).agentId);
    std::vector<u8> cells(CGround::CELLS * CGround::CELLS, 1);
    // The bank runs two columns behind her, from row 150 to 249, between her and the place behind
    // her where a companion would go. He has to stay on the side beyond column 198 instead of
    // walking round its end.
    for (u32 row = 150; row < 250; ++row)
        cells[row * CGround::CELLS + 198] = 0;
    EXPECT_TRUE(m_realm.grounds[0].Load(cells));
    WalkPlace(*anna->agent, Coord2f{200.5f, 200.5f} * CGround::CELL_SIZE);
    anna->agent->angle = 0;
    anna.Pass(15);
    EXPECT_LT(GetDistance(hero.point, anna->agent->point), 250);
    EXPECT_GT(hero.point.x, 199 * CGround::CELL_SIZE);
}

TEST_F(RealmRules, PlayersSeeWhereWhoeverHasStoppedLooks) {
    CTestPlayer anna(m_realm, ANNA, LANDING), cleo(m_realm, u"Cleo Reed", LANDING);
    const Agent& agent = *cleo->agent;
    const Coord2f goal = agent.point + Coord2f{280, 0};
    const CharAskMoveTo walk{.point = {goal.x, goal.y}};
    const auto turn = [&](f32 angle) { return AgentMsgTurn{.agentId = agent.id, .angle = angle}; };
    cleo.Ask(walk);
    anna.Pass(0.5f);
    // A stop on the way leaves her looking along it, and the others are told that angle.
    cleo.Ask(CharAskStop{.point = {agent.point.x, agent.point.y}});
    EXPECT_TRUE(anna.HasHeard(turn(0)));
    cleo.Ask(walk);
    // In the realm she is still walking, so the turn has to wait. Told at once it would turn her
    // in the middle of her way; it is sent when she has arrived.
    cleo.Ask(CharAskFace{.direction = {0, 1}});  // in her client she is there already
    EXPECT_FALSE(anna.HasHeard(turn(MATH_PI / 2)));
    anna.Pass(1);
    EXPECT_TRUE(anna.HasHeard(turn(MATH_PI / 2)));
}

TEST_F(RealmRules, WhoeverArrivesLooksWhereHeHasGone) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    Agent& agent = *anna->agent;
    const Coord2f start = agent.point;
    // Directions all round, except for those next to the opposite of 0, where an angle may come
    // out as pi or as minus pi and couldn't be compared like this.
    for (f32 angle = -3; angle < 3; angle += 0.1f) {
        SCOPED_TRACE(angle);
        WalkPlace(agent, start);
        // The goal is one second's walk away, so after 1.1 seconds she has arrived and the angle
        // is the one she keeps.
        WalkTo(agent, start + Coord2f{std::cos(angle), std::sin(angle)} * agent.speed);
        anna.Pass(1.1f);
        EXPECT_NEAR(agent.angle, angle, 0.01f);
    }
}

TEST_F(RealmRules, WhoeverIsAtHomeElsewhereReadsTheNameOfThePlace) {
    for (const char16_t* const name : {ANNA, u"Edda Larkspur"}) {
        CTestPlayer player(m_realm, name, LANDING);
        EXPECT_TRUE(player.HasHeard(MissionMsgFacts{.territory = REALM_TERRITORY,
                                                    .districtLanguage = 0,
                                                    .district = 1,
                                                    .locationWord = MISSION_LOCATION_UNKNOWN,
                                                    .returnMap = MISSIONS,
                                                    .hallGuild = 0,
                                                    .flags = 0}));
    }
}

TEST_F(RealmRules, APartyTravelsTogetherAndHasItsMapToItself) {
    CTestPlayer anna(m_realm, ANNA, LANDING), cleo(m_realm, u"Cleo Reed", LANDING), dora(m_realm, u"Dora Ash", HOLLOW);
    EXPECT_TRUE(IsRefused(cleo, PartyCmdAcceptInvitation{.party = anna->party->number}, TEXT_NOT_INVITED));
    anna.Ask(PartyCmdInvitePlayer{.playerNumber = cleo->number});
    cleo.Ask(PartyCmdAcceptInvitation{.party = anna->party->number});
    ASSERT_EQ(anna->party, cleo->party);
    EXPECT_TRUE(IsRefused(cleo, PartyCmdKickPlayer{.playerNumber = anna->number}, TEXT_ONLY_LEADER));
    EXPECT_TRUE(IsRefused(cleo, CharAskHeroAdd{.hero = 0}, TEXT_BAD_TARGET)) << "so many people are no heroes";
    cleo.Ask(CharAskHeroAdd{.hero = 1});
    anna.Ask(PartyCmdInviteAgent{.agentId = anna.Find(u"Elin").id});
    // Anna, Cleo, Cleo's hero and Elin are four, and that is all this party can hold.
    EXPECT_TRUE(IsRefused(anna, CharAskHeroAdd{.hero = 2}, TEXT_PARTY_FULL));

    anna.Ask(PartyCmdEnter{.isFirst = 1});
    // The guest arrives first here, and still Anna must lead afterwards and each helper belong to
    // whoever brought him.
    cleo.FollowTravel();
    anna.FollowTravel();
    EXPECT_EQ(anna->zone->map.id, HOLLOW);
    EXPECT_EQ(anna->party, cleo->party);
    EXPECT_TRUE(PartyIsLeader(*anna));
    EXPECT_EQ(anna.Find(u"Elin").leader, &*anna);
    EXPECT_EQ(anna.Find(u"Sunniva").leader, &*cleo);
    // Dora was in this land before them. A party gets a zone of its own there and doesn't come
    // into hers.
    EXPECT_NE(anna->zone, dora->zone);

    const Agent* const members[] = {anna->agent, cleo->agent, &anna.Find(u"Elin"), &anna.Find(u"Sunniva")};
    // Compares each pair once. All four arrive at the same start and have to be spread out.
    for (std::size_t i = 0; i < arrsize(members); ++i)
        for (std::size_t k = 0; k < i; ++k)
            EXPECT_GT(GetDistance(members[i]->point, members[k]->point), 50) << i << " stands on " << k;
}

TEST_F(RealmRules, NobodyStraysIntoAnEmptyVillage) {
    constexpr Coord2f HOUSES{6350, 5450};
    CTestPlayer anna(m_realm, ANNA, HOLLOW);
    // The village's edge is 1300 from its houses, and this is 10 outside. The places that
    // WalkFindRoom gives for twelve facings must all lie beyond the edge, or an arrival would send
    // the player straight on to the landing.
    const Coord2f edge = HOUSES + Coord2f{1310, 0};
    WalkPlace(*anna->agent, edge);
    for (f32 facing = 0; facing < 6;
         facing += 0.5f)  // nor is anybody put there who comes back and finds his place taken
        EXPECT_GT(GetDistance(WalkFindRoom(*anna->zone, {edge, facing}), HOUSES), 1300) << facing;
    // Well inside the edge, so here the next step of the zone does begin the journey.
    WalkPlace(*anna->agent, HOUSES + Coord2f{1000, 0});  // round the end of the brook
    anna.Pass(0.1f);
    anna.FollowTravel();
    EXPECT_EQ(anna->zone->map.id, LANDING);
}

TEST_F(RealmRules, WhoeverAsksToJoinAPartyIsItsGuest) {
    CTestPlayer anna(m_realm, ANNA, LANDING), cleo(m_realm, u"Cleo Reed", LANDING);
    anna.Ask(PartyCmdSearchPost{.type = 1, .description = u"Hounds!", .targetId = 0});
    const u32 party = anna->party->number;
    // With a party as its target this is a request to join and not a post of her own. It only
    // asks: both parties stay apart until Anna answers.
    cleo.Ask(PartyCmdSearchPost{.type = 1, .description = {}, .targetId = party});
    EXPECT_NE(anna->party, cleo->party);
    // Since the request is already there, Anna's answer joins them at once. Cleo comes to Anna's
    // party and not the other way round, so Anna goes on leading.
    anna.Ask(PartyCmdSearchRequest{.searchId = cleo->party->number});
    EXPECT_EQ(cleo->party, anna->party);
    EXPECT_TRUE(PartyIsLeader(*anna));
}

TEST_F(RealmRules, EachRequestOnTheBoardIsToldOnce) {
    CTestPlayer anna(m_realm, ANNA, LANDING), cleo(m_realm, u"Cleo Reed", LANDING), dag(m_realm, u"Dag Reed", LANDING);
    for (CTestPlayer* const player : {&anna, &cleo})
        player->Ask(PartyCmdSearchPost{.type = 1, .description = {}, .targetId = 0});
    ChatMsgText line{.commType = COMM_SYSTEM, .codedText = {}};
    // The chat line is only for those whose client doesn't show the request on the board. While
    // Anna has a post there, it must be missing.
    CText(TEXT_INVITES, {{TEXT_CODED1, LooksGetName(*anna->agent).Get()}}).CopyTo(line.codedText);
    const PartyMsgSearchRequest annas{.searchId = anna->party->number, .request = PARTY_SEARCH_REQUEST_FROM};
    const PartyCmdInvitePlayer invitation{.playerNumber = cleo->number};
    anna.Ask(invitation);
    EXPECT_TRUE(cleo.HasHeard(annas));
    EXPECT_FALSE(cleo.HasHeard(line)) << "his client says so";
    cleo.Forget();
    // Dag has no post. His invitation to the same player must not make the realm tell Anna's
    // request a second time.
    dag.Ask(invitation);
    EXPECT_FALSE(cleo.HasHeard(annas));

    anna.Ask(PartyCmdSearchRemove{});  // with it clients forget her request, though it stands
    EXPECT_TRUE(cleo.HasHeard(annas));
    cleo.Forget();
    anna.Ask(PartyCmdCancelInvitation{.party = cleo->party->number});
    EXPECT_TRUE(cleo.HasHeard(PartyMsgSearchRequest{.searchId = annas.searchId, .request = PARTY_SEARCH_REQUEST_NONE}));
    // Anna's post is gone by now, so this time the request and the chat line both have to come.
    anna.Ask(invitation);
    EXPECT_TRUE(cleo.HasHeard(annas));
    EXPECT_TRUE(cleo.HasHeard(line));
}

TEST_F(RealmRules, PartiesHearWhoComesAndGoes) {
    CTestPlayer anna(m_realm, ANNA, LANDING), cleo(m_realm, u"Cleo Reed", LANDING);
    const auto hears = [](CTestPlayer& player, CTestPlayer& other, ERealmText text) {
        ChatMsgText line{.commType = COMM_SYSTEM, .codedText = {}};
        CText(text, {{TEXT_CODED1, LooksGetName(*other->agent).Get()}}).CopyTo(line.codedText);
        return player.HasHeard(line);
    };
    // Names are found whatever the size of their letters, but a misspelt one is refused and not
    // matched to the nearest.
    const auto invite = [&] { anna.Ask(PartyCmdInviteName{.name = u"cleo reed"}); };
    EXPECT_TRUE(IsRefused(anna, PartyCmdInviteName{.name = u"Cleo Red"}, TEXT_NOBODY_HERE));
    invite();
    cleo.Ask(PartyCmdDeclineInvitation{.party = anna->party->number});
    EXPECT_TRUE(hears(anna, cleo, TEXT_DECLINES));
    invite();
    cleo.Ask(PartyCmdAcceptInvitation{.party = anna->party->number});
    // One event gives two different lines, each naming the other one, and it is the same for the
    // removal below.
    EXPECT_TRUE(hears(anna, cleo, TEXT_JOINED_YOU));
    EXPECT_TRUE(hears(cleo, anna, TEXT_YOU_JOINED));
    anna.Ask(PartyCmdKickPlayer{.playerNumber = cleo->number});
    EXPECT_TRUE(hears(anna, cleo, TEXT_LEFT_YOU));
    EXPECT_TRUE(hears(cleo, anna, TEXT_REMOVED_YOU));
}

TEST_F(RealmRules, WhoeverIsIgnoredIsNotHeard) {
    CTestPlayer anna(m_realm, ANNA, LANDING), cleo(m_realm, u"Cleo Reed", LANDING);
    anna->account->friends.push_back({cleo->account->key, CATEGORY_IGNORED, u"Cleo", u"Cleo Reed"});
    cleo.Ask(ChatCmdSend{.text = u"!hello", .targetAgent = 0});
    cleo.Ask(ChatCmdSend{.text = u"\"anna of the tarn,psst", .targetAgent = 0});
    EXPECT_FALSE(anna.HasHeard(ChatMsgPlayer{.commType = COMM_ALL, .text = u"hello", .playerNumber = cleo->number}));
    EXPECT_FALSE(
        anna.HasHeard(ChatMsgName{.commType = COMM_WHISPER, .text = u"psst", .sender = u"Cleo Reed", .second = {}}));
    // Cleo is told that Anna is busy, as with any other player who has no time, so the answer
    // doesn't reveal that she is ignored. It works in one direction only: she still hears Anna.
    EXPECT_TRUE(IsRefused(cleo, PartyCmdInvitePlayer{.playerNumber = anna->number}, TEXT_BUSY));
    EXPECT_TRUE(IsRefused(cleo, CharAskTrade{.agentId = anna->agent->id}, TEXT_BUSY));
    anna.Ask(ChatCmdSend{.text = u"!hello", .targetAgent = 0});
    EXPECT_TRUE(cleo.HasHeard(ChatMsgPlayer{.commType = COMM_ALL, .text = u"hello", .playerNumber = anna->number}));
}

TEST_F(RealmRules, WhoeverOnlyLooksAtAnotherCallingFindsHisBuildAgain) {
    constexpr u32 MENDER = 3, FORESTER = 2, SLOW_SALVE = 10;
    CTestPlayer anna(m_realm, ANNA, LANDING);
    const u32 agentId = anna->agent->id;
    const auto choose = [&](u32 profession) {
        anna.Ask(CharAskProfession{.agentId = agentId, .profession = profession});
        // An assertion in a lambda leaves only the lambda, so the test goes on after a failure
        // here.
        ASSERT_EQ(anna->sheet.build.secondary, profession);
    };
    choose(MENDER);
    // Written straight into the bar, which saves learning the skill. It must be gone with another
    // calling and come back from what was kept for this one.
    anna->sheet.build.bar[0] = SLOW_SALVE;
    choose(FORESTER);
    EXPECT_FALSE(anna->sheet.build.bar[0]);
    choose(MENDER);
    EXPECT_EQ(anna->sheet.build.bar[0], SLOW_SALVE);
}

TEST_F(RealmRules, WhispersReachOnlyWhoeverSaysThatHeIsThere) {
    constexpr u32 OFFLINE = 0, ONLINE = 1, DO_NOT_DISTURB = 2, AWAY = 3;
    CTestPlayer anna(m_realm, ANNA, LANDING), cleo(m_realm, u"Cleo Reed", LANDING);
    const ChatMsgName whisper{.commType = COMM_WHISPER, .text = u"psst", .sender = u"Cleo Reed", .second = {}};
    // An answer of 0 stands for a whisper that gets through. Otherwise the sender is told why, and
    // the other one hears nothing.
    for (const auto& [status, answer] :
         {std::pair(ONLINE, 0u), {AWAY, 0u}, {OFFLINE, u32{TEXT_NOT_ONLINE}}, {DO_NOT_DISTURB, u32{TEXT_BUSY}}}) {
        anna->account->onlineStatus = status;
        anna.Forget();
        cleo.Forget();
        cleo.Ask(ChatCmdSend{.text = u"\"anna of the tarn,psst", .targetAgent = 0});
        EXPECT_EQ(anna.HasHeard(whisper), !answer) << status;
        ChatMsgText told{.commType = COMM_SYSTEM, .codedText = {}};
        // For those who are reached the record keeps its empty text, and such a line must not have
        // come either.
        if (answer) CText(answer).CopyTo(told.codedText);
        EXPECT_EQ(cleo.HasHeard(told), answer != 0) << status;
    }
}

TEST_F(RealmRules, AnAccountPlaysOnceAtATimeAndIsToldSo) {
    // Both characters belong to one account. The second game ends the first and takes its agent
    // out of the zone, so that one player is left there.
    CTestPlayer anna(m_realm, ANNA, LANDING), bjarne(m_realm, BJARNE, LANDING);
    EXPECT_TRUE(anna.HasHeard(GameEnd{.reason = RESULT_IN_USE}));
    EXPECT_EQ(bjarne->zone->GetPlayers().size(), 1u);
}

TEST_F(RealmRules, ItemsMoveWithoutBeingLostOrDoubled) {
    CTestPlayer anna(m_realm, ANNA, HOLLOW);
    Inventory& inventory = anna.GetInventory();
    const u32 iron = anna.GetItemId(u"Iron"), pouch = inventory.bags[1].id;
    // Five of 20 go into the pouch and 15 are left, which is why a split of 16 is refused next.
    anna.Ask(ItemCmdSplit{.itemId = iron, .quantity = 5, .bagId = pouch, .cell = 2});
    EXPECT_EQ(inventory.At({1, 2})->quantity, 5u);
    EXPECT_TRUE(
        IsRefused(anna, ItemCmdSplit{.itemId = iron, .quantity = 16, .bagId = pouch, .cell = 3}, TEXT_NOT_YOURS));
    EXPECT_TRUE(IsRefused(anna, ItemCmdMove{.itemId = iron, .bagId = pouch, .cell = 5}, TEXT_DOES_NOT_FIT));
    // The storage can't be reached from this land. On the landing, where the next test begins, it
    // can.
    EXPECT_TRUE(IsRefused(anna, ItemCmdMove{.itemId = iron, .bagId = inventory.bags[BAG_SLOT_STORAGE].id, .cell = 0},
                          TEXT_DOES_NOT_FIT));
    // Two piles of the same kind are put together, 15 and 5. The pile that was moved is gone with
    // its id, so from here on the iron has to be looked up again.
    anna.Ask(ItemCmdMove{.itemId = iron, .bagId = pouch, .cell = 2});
    EXPECT_EQ(inventory.At({1, 2})->quantity, 20u);
    EXPECT_TRUE(anna.HasHeard(ItemMsgGone{.itemId = iron}));

    anna.Ask(CharAskDrop{.itemId = anna.GetItemId(u"Iron"), .quantity = 8});
    EXPECT_EQ(anna.Count(u"Iron"), 12u);
    m_realm.Step();  // takes nothing away that has just been dropped
    // Agents are sorted by id, and what was dropped last has the highest.
    const u32 lying = anna->zone->agents.rbegin()->first;
    anna.Ask(CharAskPickUp{.agentId = lying});
    EXPECT_EQ(anna.Count(u"Iron"), 20u);
    EXPECT_TRUE(IsRefused(anna, CharAskPickUp{.agentId = lying}, TEXT_BAD_TARGET));
    EXPECT_TRUE(IsRefused(anna, CharAskDropGold{.amount = inventory.gold + 1}, TEXT_NO_GOLD));
    // There is room for 10 of the 30 in the purse, and the other 20 go to the storage instead of
    // being lost.
    inventory.gold = ITEM_GOLD_MAX - 10;
    ItemsAddGold(*anna, 30);
    EXPECT_EQ(inventory.storageGold, 20u);
}

TEST_F(RealmRules, BoundThingsStayOutOfTheStorage) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    Inventory& inventory = anna.GetInventory();
    anna.Ask(CharAskUnequip{.slot = 0, .bagId = inventory.bags[BAG_SLOT_STORAGE].id, .cell = 5});
    // Refers to the place and not to the item, so the later check sees whether the cell has been
    // emptied.
    const ItemPtr& stored = inventory.At({BAG_SLOT_STORAGE, 5});
    ASSERT_TRUE(stored);
    // Puts a bound item where the other was worn. Equipping the stored one would normally swap the
    // two, but a bound one may not go into the storage and has to be found in a bag instead.
    const ItemPtr& bound = inventory.At({BAG_WORN, 0}) = MakeItem({m_realm.world.FindPvpItem(stored->kind)}, 0);
    const u32 boundId = bound->id;
    anna.Ask(CharAskEquip{.itemId = stored->id});
    EXPECT_FALSE(stored);
    EXPECT_TRUE(inventory.Find(boundId)->IsCarried());
}

TEST_F(RealmRules, PagesGoIntoTheirBookOnceAndOutAgain) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    const auto getPages = [&](std::u16string_view key) {
        return anna.GetInventory().At(*anna.GetInventory().Find(anna.GetItemId(key)))->pages;
    };
    const u32 book = anna.GetItemId(u"Book"), page = anna.GetItemId(u"TornPage"), iron = anna.GetItemId(u"Iron");
    anna.Forget();
    anna.Ask(ItemCmdUse{.itemId = book});
    EXPECT_TRUE(anna.HasHeard(ItemMsgBookOpen{.bookItemId = book, .soundFileId = 332791}));
    const auto add = [](u32 bookId, u32 pageId, u32 number) {
        return ItemCmdBookAddPage{.bookItemId = bookId, .pageItemId = pageId, .page = number};
    };
    // Page 0 is in the book already, and the others aren't places where this page belongs, up to
    // 255, which is far more than the bits of a word.
    for (const u32 number : {0u, 3u, 5u, 17u, 255u})
        EXPECT_TRUE(IsRefused(anna, add(book, page, number), TEXT_DOES_NOT_FIT)) << number;
    EXPECT_TRUE(IsRefused(anna, add(book, iron, 1), TEXT_DOES_NOT_FIT));
    EXPECT_TRUE(IsRefused(anna, add(iron, page, 1), TEXT_CANNOT_USE));
    anna.Ask(add(book, page, 1));
    // Pages are bits: 0x15 stands for pages 0, 2 and 4, and page 1 adds 2, which makes 0x17.
    EXPECT_EQ(getPages(u"Book"), 0x17u);
    EXPECT_EQ(anna.Count(u"TornPage"), 0u);
    Give(anna, u"TornPage", 1);
    EXPECT_TRUE(IsRefused(anna, add(book, anna.GetItemId(u"TornPage"), 1), TEXT_DOES_NOT_FIT));

    const auto take = [&](u32 number, u32 bagId, u32 cell) {
        return ItemCmdBookRemovePage{.bookItemId = book, .page = number, .bagId = bagId, .cell = cell};
    };
    const u32 pouch = anna.GetInventory().bags[1].id;
    EXPECT_TRUE(IsRefused(anna, take(0, 0, ITEM_CELL_ANY), TEXT_CANNOT_USE));  // bound in
    // When there is no such cell, the page has to stay in the book. The next wish takes it out and
    // would fail if it had been lost here.
    EXPECT_TRUE(IsRefused(anna, take(1, pouch, 99), TEXT_BAGS_FULL));
    anna.Ask(take(1, pouch, 3));
    EXPECT_EQ(anna.GetInventory().At({1, 3})->kind.key, u"TornPage");
    EXPECT_TRUE(IsRefused(anna, take(1, pouch, 4), TEXT_CANNOT_USE));

    Give(anna, u"Cipher", 1);
    Give(anna, u"CodedStrip", 2);
    const u32 cipher = anna.GetItemId(u"Cipher"), strips = anna.GetItemId(u"CodedStrip");
    // There are two strips in the pile and one goes in, so the refusal that follows isn't for want
    // of a strip.
    anna.Ask(add(cipher, strips, 2));
    EXPECT_TRUE(IsRefused(anna, add(cipher, strips, 0), TEXT_DOES_NOT_FIT));  // it holds one at a time
    EXPECT_TRUE(IsRefused(anna, ItemCmdBook{.bookItemId = cipher}, TEXT_CANNOT_USE));

    Give(anna, u"Cabinet", 1);
    ChatMsgText complete{.commType = COMM_SYSTEM, .codedText = {}};
    CText(m_realm.world.FindBook(u"Cabinet")->complete).CopyTo(complete.codedText);
    for (u32 number = 0; const char16_t* const thing : {u"Feather", u"Linen", u"Amber", u"Rune", u"Hilt"}) {
        // Looked at before each of the five is added, so the line may not come early; after the
        // last it must.
        EXPECT_FALSE(anna.HasHeard(complete)) << number;
        Give(anna, thing, 1);
        anna.Ask(add(anna.GetItemId(u"Cabinet"), anna.GetItemId(thing), number++));
    }
    EXPECT_TRUE(anna.HasHeard(complete));

    anna.Ask(ItemCmdBook{.bookItemId = book});
    EXPECT_FALSE(anna->isLeaving) << "she can think again";
    anna.Pass(6);
    anna.FollowTravel();
    EXPECT_EQ(anna->zone->map.id, HOLLOW);
    // The page that was taken out is still missing after the journey, and the cipher has its strip
    // at bit 2, which is 4. Neither is changed by going to another zone.
    EXPECT_EQ(getPages(u"Book"), 0x15u);
    EXPECT_EQ(getPages(u"Cipher"), 4u);
}

TEST_F(RealmRules, WeaponSetsRememberTheirItems) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    const Inventory& inventory = anna.GetInventory();
    Give(anna, u"Bow", 1);
    const u32 sword = anna.GetItemId(u"Sword"), shield = anna.GetItemId(u"Shield"), bow = anna.GetItemId(u"Bow");
    anna.Ask(CharAskEquip{.itemId = shield});
    // The second set is still empty, so both hands must be, too, though the first set goes on
    // remembering sword and shield.
    anna.Ask(CharAskWeaponSet{.set = 1});
    EXPECT_FALSE(inventory.GetWorn(0) || inventory.GetWorn(1));
    anna.Ask(CharAskEquip{.itemId = shield});
    // The bow drives the shield out of this set only. Back in the first one, the shield must be
    // there again.
    anna.Ask(CharAskEquip{.itemId = bow});  // takes both hands
    EXPECT_FALSE(inventory.GetWorn(1));
    EXPECT_TRUE(anna.HasHeard(CharMsgEquip{.agentId = anna->agent->id, .slot = 0, .itemId = bow}));
    anna.Ask(CharAskWeaponSet{.set = 0});
    EXPECT_EQ(inventory.GetWorn(0)->id, sword);
    EXPECT_EQ(inventory.GetWorn(1)->id, shield);
    // Destroyed while another set is in her hands: the id has to be taken out of all sets, or the
    // second would point to nothing.
    anna.Ask(ItemCmdDestroy{.itemId = bow});
    EXPECT_EQ(inventory.sets[1][0], 0u);
    EXPECT_TRUE(IsRefused(anna, CharAskEquip{.itemId = anna.GetItemId(u"Iron")}, TEXT_CANNOT_WEAR));
}

TEST_F(RealmRules, FullBagsTakeTheBowWhereTheShieldLay) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    Give(anna, u"Bow", 1);
    const u32 sword = anna.GetItemId(u"Sword"), shield = anna.GetItemId(u"Shield"), bow = anna.GetItemId(u"Bow");
    const Inventory& inventory = anna.GetInventory();
    anna.Ask(CharAskEquip{.itemId = bow});
    // Fills the bags until there is no place left for the bow she holds. The only one that can
    // come free is the place of what she takes up next.
    while (inventory.FindFree(inventory.GetWorn(0)->kind))
        Give(anna, u"Bow", 1);
    // The shield and the bow change places: the shield leaves its cell, and the bow, which needs
    // both hands, goes there.
    anna.Ask(CharAskEquip{.itemId = shield});
    EXPECT_FALSE(inventory.GetWorn(0));
    ASSERT_EQ(inventory.GetWorn(1)->id, shield);
    anna.Ask(CharAskEquip{.itemId = sword});
    // Taking up the sword has freed one cell, and this fills it again. To take the bow now would
    // free one cell for two things, the sword and the shield, so it must be refused and leave both
    // where they are.
    Give(anna, u"Bow", 1);
    EXPECT_TRUE(IsRefused(anna, CharAskEquip{.itemId = bow}, TEXT_BAGS_FULL));  // it would take both hands
    EXPECT_EQ(inventory.GetWorn(0)->id, sword);
    EXPECT_EQ(inventory.GetWorn(1)->id, shield);
}

TEST_F(RealmRules, UpgradesGoOnWhatTheyFitAndComeOffAgain) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    for (const char16_t* const key : {u"Hilt", u"Hilt", u"Rune"})
        Give(anna, key, 1);
    const u32 sword = anna.GetItemId(u"Sword"), hilt = anna.GetItemId(u"Hilt"), kit = anna.GetItemId(u"SalvageKit");
    const ItemCmdUpgradeStart start{.inventoryId = INVENTORY_OWN, .targetItemId = sword};
    const auto step = [](u32 itemId) {
        return ItemCmdUpgradeStep{.inventoryId = INVENTORY_OWN, .componentItemId = itemId};
    };
    EXPECT_TRUE(IsRefused(anna, step(hilt), TEXT_NOT_YOURS));  // on nothing
    anna.Ask(start);
    EXPECT_TRUE(IsRefused(anna, step(anna.GetItemId(u"Rune")), TEXT_DOES_NOT_FIT));
    anna.Ask(step(hilt));
    // The hilt adds 2 to the sword's least damage of 9. The change has to be seen in the fight and
    // not only on the item.
    EXPECT_EQ(FightGetWeapon(*anna->agent).least, 9u + 2);

    const u32 second = anna.GetItemId(u"Hilt");
    anna.Ask(start);
    // The sword has a hilt already, so the realm names the one that would be lost and waits for
    // her consent. Until then the second is still counted in her bags.
    EXPECT_TRUE(anna.HasHeard(ItemMsgUpgradeStep{.word = 0, .replacedItem = hilt}));
    anna.Ask(step(second));
    EXPECT_TRUE(anna.HasHeard(ItemMsgUpgradeConfirm{.isOpen = 1}));
    EXPECT_EQ(anna.Count(u"Hilt"), 1u);
    anna.Ask(ItemCmdUpgradeAccept{});
    // The new one is in the sword and the old one is gone. Neither comes back into the bags.
    EXPECT_EQ(anna.Count(u"Hilt"), 0u);

    const ItemCmdUseTool useKit{.inventoryId = INVENTORY_OWN, .toolItemId = kit, .targetItemId = sword};
    EXPECT_TRUE(IsRefused(anna, useKit, TEXT_CANNOT_USE));  // while she wears it
    anna.Ask(CharAskUnequip{.slot = ITEM_EQUIP_PRIMARY_HAND});
    anna.Ask(useKit);
    EXPECT_TRUE(anna.HasHeard(
        ItemMsgSalvage{.namedItem = sword, .components = {second}, .salvagedItem = sword, .toolItem = kit}));
    // Only one part was offered, so its number is 0, and 1 must be refused.
    EXPECT_TRUE(IsRefused(anna, ItemCmdSalvage{.choice = 1}, TEXT_CANNOT_USE));
    anna.Ask(useKit);
    anna.Ask(ItemCmdSalvage{.choice = 0});
    // It comes off as the same item with the id that it had, not as a new one of its kind.
    EXPECT_EQ(anna.GetItemId(u"Hilt"), second);
    EXPECT_EQ(anna.Count(u"SalvageKit"), 9u);
    EXPECT_TRUE(IsRefused(anna, ItemCmdSalvage{.choice = 0}, TEXT_NOT_YOURS));
}

TEST_F(RealmRules, WhatAHeroHoldsCanBeMadeBetter) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    CompanionHire(*anna, *m_realm.world.FindHero(1));
    for (const char16_t* const key : {u"Hilt", u"Whetstone"})
        Give(anna, key, 1);
    const u32 sword = anna.GetItemId(u"Sword"), kit = anna.GetItemId(u"SalvageKit");
    const Agent& hero = *anna->zone->Find(anna->companions.front().agentId);
    anna.Ask(CharAskUnequip{.slot = ITEM_EQUIP_PRIMARY_HAND});
    anna.Ask(CharAskHeroEquip{.agentId = hero.id, .itemId = sword});
    const u32 least = FightGetWeapon(hero).least;
    // The inventory after her own belongs to her first companion. The part still comes from her
    // own bags.
    anna.Ask(ItemCmdUpgradeStart{.inventoryId = INVENTORY_OWN + 1, .targetItemId = sword});
    anna.Ask(ItemCmdUpgradeStep{.inventoryId = INVENTORY_OWN, .componentItemId = anna.GetItemId(u"Hilt")});
    EXPECT_EQ(FightGetWeapon(hero).least, least + 2);
    anna.Ask(ItemCmdUseOn{.sourceItemId = anna.GetItemId(u"Whetstone"), .targetItemId = sword});
    EXPECT_TRUE(ItemGetHeld(hero)->isSharp);
    // As with what she wears herself: the kit doesn't work on what somebody is holding.
    EXPECT_TRUE(IsRefused(anna, ItemCmdUseTool{.inventoryId = INVENTORY_OWN, .toolItemId = kit, .targetItemId = sword},
                          TEXT_CANNOT_USE));
}

TEST_F(RealmRules, ALampTakesOilFromTheBags) {
    CTestPlayer anna(m_realm, ANNA, QUAY);
    constexpr u32 TEXT_LAMP = 62222, TEXT_NO_OIL = 62223;
    // Finds the lamp by the text of its name, since gadgets have no key to ask for. She is put
    // beside it first, because it has to be in reach.
    const auto click = [&] {
        for (const auto& [id, agent] : anna->zone->agents) {
            if (!agent.gadget || agent.gadget->name != TEXT_LAMP) continue;
            WalkPlace(*anna->agent, agent.point + Coord2f{50, 0});
            return anna.Ask(CharAskUse{.agentId = id});
        }
    };
    anna.Forget();
    click();
    ChatMsgText line{.commType = COMM_ERROR, .codedText = {}};
    CText(TEXT_NO_OIL).CopyTo(line.codedText);
    EXPECT_TRUE(anna.HasHeard(line));
    Give(anna, u"LampOil", 2);
    click();
    // One of two is used, not the pile.
    EXPECT_EQ(anna.Count(u"LampOil"), 1u);
}

TEST_F(RealmRules, AChestStaysOpenForWhoeverComesBack) {
    CTestPlayer anna(m_realm, ANNA, HOLLOW);
    const auto isChest = [](const auto& entry) { return entry.second.gadget && entry.second.item; };
    const Agent& chest = std::ranges::find_if(anna->zone->agents, isChest)->second;
    WalkPlace(*anna->agent, chest.point + Coord2f{50, 0});
    GadgetMsgEvent opens{.agentId = chest.id, .event = GADGET_EVENT_OPEN, .value = GADGET_PLAY_OPENING};
    anna.Ask(CharAskUse{.agentId = chest.id});
    EXPECT_TRUE(anna.HasHeard(opens));
    anna->key = MakeKey();
    anna.Return(anna->key);  // her connection has broken
    // As a value the event carries the opening that is played. For whoever comes later it is 0:
    // the chest is shown open without opening again before her eyes.
    opens.value = 0;         // it has happened already
    EXPECT_TRUE(anna.HasHeard(opens));
}

TEST_F(RealmRules, DealsAreCheckedAndPaid) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    // A reference, so the sums below are always compared with what she has at that moment.
    const u32& gold = anna.GetInventory().gold;
    // The client names the price that it has shown, and the realm compares it with its own. The
    // thing is named by the id of the merchant's sample.
    const auto buy = [&](ECharTransaction service, const char16_t* key, u32 price) {
        return CharAskTransact{
            .service = service, .goldGiven = price, .receiveCount = 1, .receive = {FindSample(anna, key)}};
    };
    anna.TalkTo(u"Merchant");
    EXPECT_TRUE(IsRefused(anna, buy(CHAR_TRANSACTION_BUY, u"Bow", 1), TEXT_WRONG_PRICE));
    anna.Ask(buy(CHAR_TRANSACTION_BUY, u"Bow", 140));
    anna.Ask(CharAskTransact{
        .service = CHAR_TRANSACTION_SELL, .giveCount = 1, .give = {anna.GetItemId(u"Axe")}, .goldReceived = 45});
    EXPECT_EQ(gold, 1250u - 140 + 45);
    EXPECT_EQ(anna.Count(u"Bow"), 1u);
    EXPECT_EQ(anna.Count(u"Axe"), 0u);

    anna.TalkTo(u"Crafter");
    // The crafter doesn't sell, and the merchant who does has been left behind, so this is a
    // matter of distance and not of the goods.
    EXPECT_TRUE(IsRefused(anna, buy(CHAR_TRANSACTION_BUY, u"Bow", 140), TEXT_TOO_FAR));
    EXPECT_TRUE(IsRefused(anna, buy(CHAR_TRANSACTION_CRAFT, u"Bow", 0), TEXT_NOT_OFFERED));
    EXPECT_TRUE(IsRefused(anna, buy(CHAR_TRANSACTION_CRAFT, u"IronHead", 200), TEXT_NO_MATERIALS));
    anna.Ask(buy(CHAR_TRANSACTION_CRAFT, u"ClothHead", 100));
    EXPECT_EQ(anna.Count(u"ClothHead"), 1u);
    EXPECT_EQ(anna.Count(u"Linen"), 2u);

    anna.TalkTo(u"Trader");
    // Traders' prices are asked for before the deal. The purchase has to name the same price, and
    // it brings ten pieces for it.
    anna.Ask(
        CharAskQuote{.service = CHAR_TRANSACTION_TRADE_BUY, .receiveCount = 1, .receive = {FindSample(anna, u"Wood")}});
    EXPECT_TRUE(anna.HasHeard(CharMsgQuote{.itemId = FindSample(anna, u"Wood"), .price = 60}));
    anna.Ask(buy(CHAR_TRANSACTION_TRADE_BUY, u"Wood", 60));
    EXPECT_EQ(anna.Count(u"Wood"), 10u);
    EXPECT_TRUE(IsRefused(anna, buy(CHAR_TRANSACTION_TRADE_BUY, u"Amber", 1200), TEXT_NO_GOLD));

    anna.TalkTo(u"Trainer");
    // There is no skill with such a number, and the two after it exist but aren't taught here.
    EXPECT_TRUE(IsRefused(anna, Choice(LEARN, SKILL_MEND + 4000), TEXT_CANNOT_LEARN));
    for (const u32 skill : {SKILL_OF_THE_DIGGER, SKILL_THAT_DOES_NOTHING})
        EXPECT_TRUE(IsRefused(anna, Choice(LEARN, skill), TEXT_CANNOT_LEARN));
    anna.Ask(Choice(LEARN, SKILL_TAUNT));
    EXPECT_TRUE(anna->sheet.skills.contains(SKILL_TAUNT));
    // After the merchant she had 1155, and from that go 100 for the hood, 60 for the wood and 50
    // for the lesson, which leaves 945. None of the refused deals may have cost anything.
    EXPECT_EQ(gold, 1250u - 140 + 45 - 100 - 60 - 50);
    WalkPlace(*anna->agent, anna->zone->map.start.point);
    // The distance is noticed when the zone steps, and only then is the talk over.
    anna.Pass(0.1f);
    EXPECT_TRUE(IsRefused(anna, Choice(LEARN, SKILL_STAND_TOGETHER), TEXT_TOO_FAR));
}

TEST_F(RealmRules, ANewLookTakesAVoucherAndIsKept) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    Holdings& holdings = anna->account->holdings;
    holdings.features = {{FEATURE_MAKEOVERS, 1}, {FEATURE_FULL_MAKEOVERS, 1}};
    const u32 old = anna->sheet.appearance;
    // Each of these is a pattern for one part of the packed look. With an exclusive or they turn
    // that part into another value, and a second one turns it back.
    const u32 profession = CharCliAppearanceSet(CHAR_APPEARANCE_PROFESSION, -1);
    const u32 hair = CharCliAppearanceSet(CHAR_APPEARANCE_HAIR_STYLE, 1);
    const u32 sex = CharCliAppearanceSet(CHAR_APPEARANCE_SEX, 1);
    EXPECT_TRUE(IsRefused(anna, CharAskAppearance{.appearance = old ^ hair}, TEXT_TOO_FAR));
    anna.TalkTo(u"Stylist");
    anna.Ask(CharAskAppearance{.appearance = old ^ profession});  // changes nothing, and costs nothing
    anna.Ask(CharAskAppearance{.appearance = old ^ hair});
    EXPECT_EQ(anna->sheet.appearance, old ^ hair);
    // Compared with the look she has now this changes the sex and takes the new hair back. The
    // simple voucher is spent by then, so the full one has to pay for it.
    anna.Ask(CharAskAppearance{.appearance = old ^ sex});
    EXPECT_EQ(anna->sheet.appearance, old ^ sex);
    EXPECT_EQ(holdings.Count(FEATURE_MAKEOVERS) + holdings.Count(FEATURE_FULL_MAKEOVERS), 0u);
    EXPECT_TRUE(IsRefused(anna, CharAskAppearance{.appearance = old}, TEXT_NO_MATERIALS));

    Character& character = *anna->account->Find(ANNA);
    // Goes through the stored form and back, since the look has to be there when the character is
    // loaded again.
    EXPECT_TRUE(SheetKeep(anna->sheet, anna->account, &character));
    EXPECT_EQ(SheetLoad(m_realm.world, *anna->account, character)->appearance, old ^ sex);
}

TEST_F(RealmRules, OnlyOtherPlayersAreReported) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    const auto report = [](const char16_t* name) {
        CharAskVote vote{.reason = 2};
        StrCopy(vote.name, name, arrsize(vote.name));
        return vote;
    };
    for (const char16_t* const name : {ANNA, BJARNE, u"Nobody"})  // Bjarne is her own, too
        EXPECT_TRUE(IsRefused(anna, report(name), TEXT_NO_SUCH_PLAYER));
    EXPECT_FALSE(IsRefused(anna, report(u"Corin Reedcutter"), TEXT_NO_SUCH_PLAYER));
}

TEST_F(RealmRules, EachQuestIsRewardedOnce) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    const u32 experience = anna->sheet.experience;
    anna.TalkTo(u"Collector");
    EXPECT_TRUE(IsRefused(anna, Choice(ACCEPT, 1), TEXT_NOT_NOW));  // the guide's
    anna.Ask(Choice(ACCEPT, 2));
    EXPECT_TRUE(IsRefused(anna, Choice(FINISH, 2), TEXT_NOT_NOW));
    Give(anna, u"Tusk", 3);
    anna.Ask(Choice(FINISH, 2));
    EXPECT_EQ(anna.Count(u"Tusk"), 1u);
    EXPECT_EQ(anna.Count(u"HuntingBow"), 1u);
    EXPECT_TRUE(IsRefused(anna, Choice(FINISH, 2), TEXT_NOT_NOW));
    EXPECT_TRUE(IsRefused(anna, Choice(ACCEPT, 2), TEXT_NOT_NOW));

    anna.TalkTo(u"Guide");
    anna.Ask(Choice(ACCEPT, 1));
    anna.Ask(Choice(ACCEPT, 3));
    EXPECT_EQ(anna.Count(u"Letter"), 1u);
    // The first visit finds her with the letter and must not add another. It is taken away after
    // that, so the second visit has to replace it. Both times she has one at the end.
    for (u32 i = 0; i < 2; ++i) {  // she gets another when it is lost, and only then
        anna.TalkTo(u"Guide");
        EXPECT_EQ(anna.Count(u"Letter"), 1u);
        if (!i) ItemsConsume(*anna, {m_realm.world.FindItem(u"Letter")});
    }
    anna.TalkTo(u"Registrar");
    EXPECT_EQ(anna.Count(u"Letter"), 0u);
    anna.Forget();
    anna.TalkTo(u"Registrar");  // a double click doesn't put his business in place of his thanks
    EXPECT_FALSE(anna.HasHeard(CharMsgPartner{.agentId = anna.Find(u"Registrar").id}));
    anna.Ask(PartyCmdEnter{.isFirst = 1});
    anna.FollowTravel();
    // Finishes what quest 3 still needs in the field. Each hound also brings 150 experience, which
    // is the last part of the sum below.
    for (u32 i = 0; i < 2; ++i)
        FightHurt(anna.Find(u"Hound"), *anna->agent, 1000, 0);
    anna.Ask(MissionCmdTravelReturn{.fromGame = 1});
    anna.FollowTravel();
    anna.TalkTo(u"Guide");
    // The active quest is the one taken last. When it is done, the realm goes back to the one that
    // is still open and tells her client, and with none left the number is 0.
    EXPECT_EQ(anna->sheet.activeQuest, 3u);
    anna.Ask(Choice(FINISH, 3));
    EXPECT_EQ(anna->sheet.activeQuest, 1u);
    EXPECT_TRUE(anna.HasHeard(CharMsgQuestActive{.quest = 1}));
    anna.Ask(Choice(FINISH, 1));
    EXPECT_EQ(anna->sheet.activeQuest, 0u);
    // 500, 1000 and 2000 for the three quests and 300 for the hounds, 3800 in all. A reward paid
    // twice by one of the refused wishes would show here or in the gold.
    EXPECT_EQ(anna->sheet.experience, experience + 500 + 1000 + 2000 + 2 * 150);
    EXPECT_EQ(anna.GetInventory().gold, 1250u + 50 + 100 + 250);
}

TEST_F(RealmRules, AQuestMayWaitForAnotherAndEndElsewhere) {
    constexpr u32 TEXT_TELL_AGAIN = 62350;
    CTestPlayer anna(m_realm, ANNA, QUAY);
    anna.TalkTo(u"Provisioner");
    EXPECT_TRUE(IsRefused(anna, Choice(ACCEPT, 6), TEXT_NOT_NOW));
    // Marks the quest that comes before as rewarded, without playing it. Only then may number 6 be
    // accepted.
    anna->sheet.quests[5].isRewarded = true;
    anna.Ask(Choice(ACCEPT, 6));
    anna->sheet.quests[6].progress = 1;
    // It is ready to be finished, but this is the one who gave it, and its end is with somebody
    // else on another map.
    EXPECT_TRUE(IsRefused(anna, Choice(FINISH, 6), TEXT_NOT_NOW));
    anna.Ask(
        MissionCmdTravelToMap{.mapId = RING_FIELD, .territory = -3, .district = 0, .language = 255, .fromGame = 1});
    anna.FollowTravel();
    anna.TalkTo(u"RingHerald");
    anna.Ask(Choice(FINISH, 6));
    EXPECT_TRUE(anna->sheet.quests[6].isRewarded);
    EXPECT_TRUE(anna.HasHeard(MissionMsgCredits{.chapter = 2}));
    anna.Forget();
    anna.TalkTo(u"RingHerald");
    // The quest is over, so the herald no longer offers its end. An ordinary answer, of kind 32,
    // shows the same once more.
    anna.Ask(CharAskChoice{.choice = 32 << 24 | TEXT_TELL_AGAIN});
    EXPECT_TRUE(anna.HasHeard(MissionMsgCredits{.chapter = 2}));
}

TEST_F(RealmRules, WhoeverHasClearedTheMineHearsOtherThanks) {
    constexpr u32 MINE = 3, TEXT_SOUP_TONIGHT = 60656;
    CTestPlayer anna(m_realm, ANNA, 0);
    const Quest& salt = *m_realm.world.FindQuest(4);
    anna->sheet.quests[salt.after].isRewarded = true;
    anna->sheet.quests[salt.number].progress = 1;
    // This is what makes the difference: the same quest with the same progress ends in another
    // text when the mine has been cleared.
    AchievementAdd(*anna, MINE, ACHIEVED_NORMAL);
    anna.TalkTo(u"Ferryman");
    anna.Forget();
    anna.Ask(Choice(FINISH, salt.number));
    CharMsgTalk thanks;
    CText(TEXT_SOUP_TONIGHT).CopyTo(thanks.text);
    EXPECT_TRUE(anna.HasHeard(thanks));
    // Without an entry the quest counts as never taken. Having cleared its mission already must
    // not hide it.
    anna->sheet.quests.erase(salt.number);
    EXPECT_EQ(QuestGetStage(*anna, salt), QuestStage::OFFERED) << "his friends may have it, too";
}

TEST_F(RealmRules, TheMarkOfAQuestStandsWhereTheWayThereBegins) {
    const World& world = m_realm.world;
    // A person stands where the route of his spawn begins. Where no exit leads on, the mark
    // belongs to whoever takes people across.
    const auto getPlace = [&](const char16_t* key, u32 mapId) {
        const Person* const person = world.FindPerson(key);
        return std::ranges::find(world.FindMap(mapId)->spawns, person, &Spawn::person)->route.front();
    };
    EXPECT_EQ(TravelFindWay(world, LANDING, HOLLOW), world.FindMap(LANDING)->exit);
    EXPECT_EQ(TravelFindWay(world, QUAY, RING_FIELD), getPlace(u"QuayGuide", QUAY));
    // The journey has more than one leg, and the mark shows the first.
    EXPECT_EQ(TravelFindWay(world, RING_FIELD, LANDING), getPlace(u"RingGuide", RING_FIELD)) << "and on by boat";
}

TEST_F(RealmRules, PlacesAreHiddenUntilSomebodyHasBeenThere) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    EXPECT_TRUE(ExploreKnows(*anna, RING_FIELD)) << "she has been around";
    // Replaces what the sample character has seen by the landing alone.
    anna->sheet.notes[u"Visited"] = {LANDING};
    EXPECT_FALSE(ExploreKnows(*anna, QUAY));
    const AccountMsgUnlocked news{.kind = ACCOUNT_UNLOCK_MAP, .unlock = QUAY};
    for (const bool isNew : {true, false}) {
        for (const u32 map : {QUAY, LANDING}) {
            // Goes past the question whether she knows the map, since this is about what an
            // arrival does to that knowledge. Only the first arrival at the quay is news; the
            // landing was on the list from the beginning.
            TravelTo(*anna, *m_realm.world.FindMap(map), m_realm.world.FindMap(map)->start);
            anna.FollowTravel();
            EXPECT_EQ(anna.HasHeard(news), isNew && map == QUAY);
        }
    }
    EXPECT_TRUE(ExploreKnows(*anna, QUAY));
    EXPECT_FALSE(ExploreKnows(*anna, RING_FIELD));
}

TEST_F(RealmRules, ANewCharacterIsToldOnceHowToFight) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    // Each call goes into the land and back again, so the next one begins on the landing, too. The
    // answer is taken before the way back.
    const auto isTold = [&] {
        constexpr u32 LESSON = 62293, GAMEPAD_LESSON = 62326;
        CharMsgHint hint{.itemCode = LESSON, .ms = 20'000, .hint = 18};
        CText(LESSON).CopyTo(hint.text);
        CText(GAMEPAD_LESSON).CopyTo(hint.textGamepad);
        anna.Forget();
        anna.Ask(PartyCmdEnter{.isFirst = 1});
        anna.FollowTravel();
        anna.Pass(1);
        const bool hasHeard = anna.HasHeard(hint);
        anna.Ask(MissionCmdTravelReturn{.fromGame = 1});
        anna.FollowTravel();
        return hasHeard;
    };
    EXPECT_FALSE(isTold());  // she knows it
    // Without experience she counts as new. The third journey shows that the hint is marked as
    // given even though her experience hasn't been touched.
    anna->sheet.experience = 0;
    EXPECT_TRUE(isTold());
    EXPECT_FALSE(isTold());
}

TEST_F(RealmRules, ANewLevelAndARestFillTheBars) {
    CTestPlayer bjarne(m_realm, BJARNE, HOLLOW);
    Agent& agent = *bjarne->agent;
    // Full health is told as a fraction of 1. The rest is forgotten after each look, so an old
    // message can't stand for the next case.
    const auto isFull = [&] {
        const bool hasHeard = bjarne.HasHeard(
            CharMsgEvent{.agentId = agent.id, .event = CHAR_EVENT_STAT_FRACTION, .value = VITAL_HEALTH, .number = 1});
        bjarne.Forget();
        return hasHeard;
    };
    bjarne.Forget();
    FightHurt(agent, bjarne.Find(u"Boar"), 50, 0);
    EXPECT_FALSE(isFull());
    BuildGainExperience(*bjarne, 20'000);
    EXPECT_TRUE(isFull());
    FightHurt(agent, bjarne.Find(u"Boar"), 20, 0);
    // Twenty seconds without a blow are enough to heal a loss of 20.
    bjarne.Pass(20);
    EXPECT_TRUE(isFull());
    const f32 before = agent.vitals[VITAL_HEALTH].most;
    FightHurt(agent, bjarne.Find(u"Boar"), 10'000, 0);
    // He lies on the ground now. The level raises what he could have, but it must not put health
    // into him, or he would be up without having risen.
    BuildGainExperience(*bjarne, 20'000);
    EXPECT_GT(agent.vitals[VITAL_HEALTH].most, before);
    EXPECT_EQ(agent.vitals[VITAL_HEALTH].value, 0);
}

TEST_F(RealmRules, SkillsCostRechargeAndWearOff) {
    CTestPlayer bjarne(m_realm, BJARNE, HOLLOW);
    Agent& agent = *bjarne->agent;
    Vital &health = agent.vitals[VITAL_HEALTH], &energy = agent.vitals[VITAL_ENERGY];
    const CharAskSkillUse mend{.agentId = agent.id, .hotKey = 0}, run{.agentId = agent.id, .hotKey = 5};
    FightHurt(agent, bjarne.Find(u"Boar"), 100, 0);
    bjarne.Ask(mend);
    // The cost is taken at the beginning, while the healing comes only when the skill is done:
    // nothing after 0.5 seconds, all of it after 1.1.
    EXPECT_EQ(energy.value, energy.most - 5);
    bjarne.Pass(0.5f);
    EXPECT_EQ(health.value, health.most - 100);
    bjarne.Pass(0.6f);
    EXPECT_EQ(health.value,
              health.most - 100 + SkillGetAmount(agent, SKILL_MEND, SkillGetLevel(agent, SKILL_MEND), DEED_HEAL));
    EXPECT_TRUE(IsRefused(bjarne, mend, TEXT_RECHARGING));
    // This skill isn't for himself, and a bad target is found before anything is paid.
    EXPECT_TRUE(
        IsRefused(bjarne, CharAskSkillUse{.agentId = agent.id, .hotKey = 2, .target = agent.id}, TEXT_BAD_TARGET));

    bjarne.Pass(2);
    bjarne.Ask(mend);
    // Moving breaks off a skill that takes time. His client has to be told, or the slot would go
    // on showing it.
    bjarne.Ask(CharAskMove{.direction = {1, 0}, .distance = 10, .kind = AGENT_MOVE_FORWARD});
    EXPECT_TRUE(
        bjarne.HasHeard(CharMsgSkillSlot{.agentId = agent.id, .event = CHAR_SLOT_CANCELED, .skill = SKILL_MEND}));
    bjarne.Ask(run);
    EXPECT_EQ(agent.speed, RUN_SPEED * 1.25f);
    // The faster pace lasts eight seconds and must end exactly where it began, not be multiplied
    // away step by step.
    bjarne.Pass(8.1f);
    EXPECT_EQ(agent.speed, RUN_SPEED);
    // One less than the 5 that the skill costs.
    energy.value = 4;
    EXPECT_TRUE(IsRefused(bjarne, mend, TEXT_NO_ENERGY));
}

TEST_F(RealmRules, ABrokenConnectionMakesNoSkillReadyAgain) {
    CTestPlayer anna(m_realm, ANNA, HOLLOW), cleo(m_realm, u"Cleo Reed", HOLLOW);
    anna->sheet.build.bar[0] = SKILL_WAKE_A_FRIEND;
    CompanionHire(*anna, *m_realm.world.FindHero(1));
    // Puts the hero beside her, strikes him down and gives back the wish that would wake him. He
    // is looked up by his id each time, because after a new connection the old reference may no
    // longer be his.
    const auto wake = [&] {
        Agent& hero = *anna->zone->Find(anna->companions.at(0).agentId);
        WalkPlace(hero, anna->agent->point + Coord2f{60, 0});
        FightHurt(hero, *anna->agent, 10'000, 0);
        return CharAskSkillUse{.agentId = anna->agent->id, .hotKey = 0, .target = hero.id};
    };
    anna.Ask(wake());
    anna.Pass(4);
    EXPECT_TRUE(anna->zone->Find(anna->companions[0].agentId)->IsAlive());
    m_realm.players.Find(*anna->account)->key = MakeKey();
    // The recharge belongs to the player in the zone and not to his connection, so coming back
    // must not clear it.
    anna.FollowTravel();
    EXPECT_TRUE(IsRefused(anna, wake(), TEXT_RECHARGING));
}

TEST_F(RealmRules, ResultsAreToldOnceAndOnlyThoseThatThereAre) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    EXPECT_TRUE(IsRefused(anna, MissionCmdFeatList{.type = 1, .cycle = 0}, TEXT_NOT_IN_THIS_REALM));
    EXPECT_TRUE(IsRefused(anna, MissionCmdFeatList{.type = 0, .cycle = 3}, TEXT_NOT_IN_THIS_REALM));

    // The client sends the version it has. An older one brings the table from its beginning, the
    // current one only the end, and an unknown tournament or instance brings nothing, not even an
    // end.
    const auto hears = [&](const MissionCmdTournamentParties& wish, u32 step) {
        anna.Forget();
        anna.Ask(wish);
        return anna.HasHeard(MissionMsgTournamentParties{
            .tournamentId = wish.tournamentId, .instance = wish.instance, .version = 1, .step = step});
    };
    EXPECT_TRUE(hears({.tournamentId = 1, .instance = 1, .version = 0}, MISSION_TABLE_BEGIN));
    EXPECT_FALSE(hears({.tournamentId = 1, .instance = 1, .version = 1}, MISSION_TABLE_BEGIN));
    EXPECT_TRUE(hears({.tournamentId = 1, .instance = 1, .version = 1}, MISSION_TABLE_END));
    EXPECT_FALSE(hears({.tournamentId = 1, .instance = 2, .version = 0}, MISSION_TABLE_END));
    EXPECT_FALSE(hears({.tournamentId = 77, .instance = 1, .version = 0}, MISSION_TABLE_END));
}

TEST_F(RealmRules, TitlesAreEarnedBeforeTheyAreShown) {
    CTestPlayer anna(m_realm, ANNA, HOLLOW);
    constexpr u32 BOARS = 1, FIRST_TIER = 4;
    // One short of the first tier. The hound that falls next must not count as a boar, and the
    // title is still refused.
    anna->sheet.boars = 4;
    FightHurt(anna.Find(u"Hound"), *anna->agent, 1000, 0);
    // Besides the title that isn't earned yet, the first number past the last title and the
    // highest number there is.
    for (const u32 title : {BOARS, PLAYER_TITLES, ~0u})
        EXPECT_TRUE(IsRefused(anna, CharAskTitle{.title = title}, TEXT_NOT_NOW));
    FightHurt(anna.Find(u"Boar"), *anna->agent, 1000, 0);
    anna.Ask(CharAskTitle{.title = BOARS});
    EXPECT_EQ(LooksOfPlayer(*anna).titleTier, FIRST_TIER);
    EXPECT_TRUE(anna.HasHeard(LooksOfPlayer(*anna)));
    anna.Forget();
    anna->sheet.boars = 25;
    // Nobody asks for anything here. The zone notices by itself in its next step that the title
    // shown has reached another tier, and tells it.
    anna.Pass(0.1f);
    EXPECT_EQ(LooksOfPlayer(*anna).titleTier, FIRST_TIER + 1);
    EXPECT_TRUE(anna.HasHeard(LooksOfPlayer(*anna)));
    anna.Ask(CharAskNoTitle{});
    EXPECT_EQ(LooksOfPlayer(*anna).titleTier, 0u);
}

TEST_F(RealmRules, HoundsKillWhoDoesNotFightAndHeRisesAtTheStart) {
    CTestPlayer bjarne(m_realm, BJARNE, HOLLOW);
    Agent& agent = *bjarne->agent;
    WalkPlace(agent, bjarne.Find(u"Hound").point + Coord2f{300, 0});
    // Ends after a minute at the latest, so a hound that doesn't bite makes the assertion below
    // fail instead of running on for ever.
    for (u32 second = 0; second < 60 && agent.IsAlive(); ++second)
        bjarne.Pass(1);
    ASSERT_FALSE(agent.IsAlive());
    EXPECT_TRUE(IsRefused(bjarne, CharAskAttack{.agentId = bjarne.Find(u"Hound").id}, TEXT_NOT_NOW));
    bjarne.Pass(11);
    // Eleven seconds are enough for somebody who is alone. With a friend on his feet it takes
    // longer, as a test further down shows.
    EXPECT_TRUE(agent.IsAlive());
    EXPECT_EQ(agent.point, bjarne->zone->map.start.point);
    EXPECT_EQ(bjarne.Find(u"Hound").foe, 0u);
}

TEST_F(RealmRules, HoundsComeBackWhenNobodyIsThereAnyMore) {
    CTestPlayer anna(m_realm, ANNA, HOLLOW);
    Agent& agent = *anna->agent;
    const Coord2f den = anna.Find(u"Hound").point;
    const auto countHounds = [&] {
        return std::ranges::count_if(anna->zone->agents, [](const auto& entry) {
            return entry.second.person && entry.second.person->key == u"Hound" && entry.second.IsAlive();
        });
    };
    WalkPlace(agent, den);
    // Find aborts when no living hound is left, so the count has to be asked before each blow.
    while (countHounds())
        FightHurt(anna.Find(u"Hound"), agent, 1000, 0);
    // However long she stays at the den, nothing comes back while she is there. It then takes one
    // second at the start for both to return, so what they waited for was her leaving.
    anna.Pass(400);
    EXPECT_EQ(countHounds(), 0);
    WalkPlace(agent, anna->zone->map.start.point);
    anna.Pass(1);
    EXPECT_EQ(countHounds(), 2);
}

TEST_F(RealmRules, WhoHasAFriendOnHisFeetLiesLonger) {
    CTestPlayer anna(m_realm, ANNA, LANDING), cleo(m_realm, u"Cleo Reed", LANDING);
    anna.Ask(PartyCmdInvitePlayer{.playerNumber = cleo->number});
    cleo.Ask(PartyCmdAcceptInvitation{.party = anna->party->number});
    anna.Ask(PartyCmdEnter{.isFirst = 1});
    cleo.FollowTravel();
    anna.FollowTravel();
    Agent& agent = *cleo->agent;
    WalkPlace(agent, anna.Find(u"Hound").point + Coord2f{300, 0});
    for (u32 second = 0; second < 60 && agent.IsAlive(); ++second)
        anna.Pass(1);
    // Fifteen seconds would have been enough for somebody alone, and Cleo still lies there because
    // Anna stands. After thirty in all she is up.
    anna.Pass(15);
    EXPECT_FALSE(agent.IsAlive());
    anna.Pass(15);
    EXPECT_TRUE(agent.IsAlive());
}

TEST_F(RealmRules, BuildsChangeInOutpostsAndWithinTheirPoints) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    const u32 agentId = anna->agent->id;
    const Build& build = anna->sheet.build;
    // Twelve in both would cost more than there is. The realm raises them evenly as far as the
    // points go and doesn't refuse the wish.
    anna.Ask(
        CharAskAttribs{.agentId = agentId, .attribCount = 2, .attribs = {1, 2}, .valueCount = 2, .values = {12, 12}});
    EXPECT_EQ(build.attribs[1], 7) << "as far as 60 points go";
    EXPECT_EQ(build.attribs[2], 7);
    // An attribute that isn't named goes back to 0: the second one had 7 and is raised to 1
    // further down. With 48 points spent 12 are left, too few for the step from 9 to 10.
    anna.Ask(CharAskAttribs{.agentId = agentId, .attribCount = 1, .attribs = {1}, .valueCount = 1, .values = {9}});
    EXPECT_EQ(build.attribs[1], 9);  // 48 of her 60 points
    EXPECT_TRUE(IsRefused(anna, CharAskAttribRaise{.agentId = agentId, .sequence = 1, .attrib = 1}, TEXT_NO_POINTS));
    EXPECT_TRUE(IsRefused(anna, CharAskAttribRaise{.agentId = agentId, .sequence = 2, .attrib = 4}, TEXT_NO_POINTS));
    EXPECT_TRUE(
        IsRefused(anna, CharAskSkillSet{.agentId = agentId, .hotKey = 0, .skill = SKILL_TAUNT}, TEXT_SKILL_UNKNOWN));
    // The skill was on the first slot. Setting it on another one moves it, so it is never on the
    // bar twice.
    anna.Ask(CharAskSkillSet{.agentId = agentId, .hotKey = 7, .skill = SKILL_STEADY_BLOW});
    EXPECT_EQ(build.bar[0], 0u);
    EXPECT_EQ(build.bar[7], SKILL_STEADY_BLOW);
    anna.Ask(PartyCmdEnter{.isFirst = 1});
    anna.FollowTravel();
    EXPECT_TRUE(
        IsRefused(anna, CharAskSkillSwap{.agentId = anna->agent->id, .from = 0, .to = 7}, TEXT_ONLY_IN_OUTPOSTS));
    // Raising is possible here, because points can come in the middle of a fight. Lowering and
    // changing skills have to wait for an outpost.
    anna.Ask(CharAskAttribRaise{.agentId = anna->agent->id, .sequence = 3, .attrib = 2});  // but a new level's points
    EXPECT_EQ(anna->sheet.build.attribs[2], 1);
    EXPECT_TRUE(IsRefused(anna, CharAskAttribLower{.agentId = anna->agent->id, .sequence = 4, .attrib = 2},
                          TEXT_ONLY_IN_OUTPOSTS));
}

TEST_F(RealmRules, ATomeTeachesASkillThatGoesOnTheBar) {
    CTestPlayer anna(m_realm, ANNA, LANDING);
    Give(anna, u"Tome", 1);
    const CharAskSkillPlace place{.slot = 6};
    EXPECT_TRUE(IsRefused(anna, place, TEXT_NOT_NOW));
    const ItemCmdUseTome learn{.itemId = anna.GetItemId(u"Tome"), .skillId = SKILL_TAUNT};
    EXPECT_TRUE(IsRefused(anna, learn, TEXT_CANNOT_LEARN)) << "her account hasn't unlocked it";
    UnlocksAddSkill(*anna, SKILL_TAUNT);
    Give(anna, u"WardenRune", 1);
    // A rune for the same skill isn't a tome. It has to be refused although the account knows the
    // skill by now.
    const ItemCmdUseTome fromRune{.itemId = anna.GetItemId(u"WardenRune"), .skillId = SKILL_TAUNT};
    EXPECT_TRUE(IsRefused(anna, fromRune, TEXT_CANNOT_LEARN));
    anna.Ask(learn);
    EXPECT_TRUE(anna.HasHeard(CharMsgSkillPlace{.skill = SKILL_TAUNT, .agentId = anna->agent->id}));
    anna.Ask(place);
    EXPECT_EQ(anna->sheet.build.bar[6], SKILL_TAUNT);
    // The place was used up by the first time. Without a newly learned skill there is nothing to
    // put on the bar.
    EXPECT_TRUE(IsRefused(anna, place, TEXT_NOT_NOW));
}

TEST_F(RealmRules, WhoeverComesWaitsWhenThereAreTooManyThings) {
    std::vector<ItemPtr> things;
    // Uses up the ids of items with things that belong to nobody, until the realm would have too
    // few for the belongings of one more player.
    while (!ItemIdsRunShort())
        things.push_back(MakeItem({m_realm.world.FindItem(u"Shield")}, 0));
    CTestPlayer late(m_realm, ANNA, LANDING);
    EXPECT_TRUE(late.HasHeard(GameEnd{.reason = RESULT_FULL}));
    // The ids come back when the things are destroyed, and then the same player gets in.
    things.clear();
    std::optional<CTestPlayer> anna(std::in_place, m_realm, ANNA, LANDING);
    // The realm goes on keeping the player after his session has ended, so this reference can be
    // read after the reset. His items must be gone from him by then, as they would otherwise exist
    // twice.
    const Player& player = **anna;
    EXPECT_TRUE(player.sheet.inventory.GetWorn(ITEM_EQUIP_PRIMARY_HAND));
    anna.reset();
    EXPECT_FALSE(player.sheet.inventory.GetWorn(ITEM_EQUIP_PRIMARY_HAND));  // what he had is with his account alone
}

TEST(RealmKeeps, WhatACharacterHasOverARestart) {
    const std::string path = testing::TempDir() + "RealmKeeps" + std::to_string(getpid());
    {
        CRealm realm;
        LoadSampleWorld(realm, path);
        CTestPlayer anna(realm, ANNA, LANDING);
        const u32 storage = anna.GetInventory().bags[BAG_SLOT_STORAGE].id;
        anna.Ask(ItemCmdMove{.itemId = anna.GetItemId(u"Book"), .bagId = storage, .cell = 3});
        anna.Ask(ItemCmdSetGold{.carried = 250, .stored = 1000});
        // Put into the sword directly, as this is about keeping a part within an item and not
        // about how it gets there.
        anna.GetInventory().At({BAG_WORN, 0})->component = MakeItem({realm.world.FindItem(u"Hilt")}, 0);
        anna.Ask(CharAskWeaponSet{.set = 2});
        anna.Ask(CharAskHeroAdd{.hero = 2});
        const u32 heroId = anna.Find(u"Torvald").id;
        EXPECT_TRUE(
            IsRefused(anna, CharAskHeroEquip{.agentId = heroId, .itemId = anna.GetItemId(u"Tusk")}, TEXT_CANNOT_WEAR));
        for (const char16_t* const key : {u"Axe", u"Shield"})
            anna.Ask(CharAskHeroEquip{.agentId = heroId, .itemId = anna.GetItemId(key)});
        anna.Ask(CharAskSettings{.bytes = 2, .data = {200, 1}});
        anna.TalkTo(u"Guide");
        anna.Ask(Choice(ACCEPT, 1));
    }
    {
        CRealm realm;
        LoadSampleWorld(realm, path);
        {
            CTestPlayer anna(realm, ANNA, LANDING);
            EXPECT_EQ(anna.GetInventory().gold, 250u);
            EXPECT_EQ(anna.GetInventory().activeSet, 2u);
            // The first set isn't the active one, and its number has to mean the sword of this
            // realm after loading.
            const u32 sword = anna.GetInventory().sets[0][0];
            EXPECT_EQ(sword, anna.GetItemId(u"Sword"));
            const ItemPtr& hilt = anna.GetInventory().At(anna.GetInventory().Find(sword).value())->component;
            EXPECT_TRUE(hilt && hilt->kind.key == u"Hilt");
            EXPECT_EQ(anna.Find(u"Torvald").leader, &*anna);
            EXPECT_EQ(ItemGetHeld(anna.Find(u"Torvald"))->kind.key, u"Axe");
            EXPECT_TRUE(ItemGetShown(anna.Find(u"Torvald"), ITEM_EQUIP_SECONDARY_HAND));
            EXPECT_EQ(anna.Count(u"Axe"), 0u);
            EXPECT_EQ(anna.Count(u"Hammer"), 1u);  // his own
            EXPECT_EQ(anna->sheet.settings, (std::vector<u8>{200, 1}));
            EXPECT_EQ(QuestGetStage(*anna, *realm.world.FindQuest(1)), QuestStage::OPEN);
        }
        // Bjarne belongs to the same account, so he sees the storage that Anna has filled. The
        // block before has ended her game, since an account plays once at a time.
        realm.accounts.FindByCharacter(BJARNE)->holdings.features[FEATURE_STORAGE_PANES] = 1;
        CTestPlayer bjarne(realm, BJARNE, LANDING);
        EXPECT_TRUE(bjarne.GetInventory().bags[BAG_SLOT_STORAGE + 1].id);
        EXPECT_EQ(bjarne->sheet.GetLevel(), 5u);
        EXPECT_EQ(bjarne.GetInventory().storageGold, 1000u);
        EXPECT_EQ(bjarne.GetInventory().At({BAG_SLOT_STORAGE, 3})->kind.key, u"Book");
        // He stays in the game until the realm ends with this block. The next realm has to know
        // his party and his place without his logging in.
        bjarne->party->foes = 2;
        bjarne.Ask(CharAskHeroAdd{.hero = 2});
    }
    {  // while he played
        CRealm realm;
        LoadSampleWorld(realm, path);
        const Player* const bjarne = realm.players.Find(*realm.accounts.FindByCharacter(BJARNE));
        ASSERT_TRUE(bjarne);
        EXPECT_EQ(bjarne->character, BJARNE);
        EXPECT_EQ(bjarne->mapId, LANDING);
        EXPECT_EQ(bjarne->party->foes, 2u) << "whom he wanted to meet";
        EXPECT_EQ(bjarne->sheet.companions.size(), 1u) << "who keeps his place in the party";
    }
    RemoveAccounts(path);
}

TEST(RealmKeeps, WhatItCantRead) {
    const std::string path = testing::TempDir() + "RealmUnread" + std::to_string(getpid());
    const std::vector<u8> unread = {1, 2, 3};
    {
        CRealm realm;
        LoadSampleWorld(realm, path);
        // Bytes that aren't a sheet, for one character alone. He is locked, and the others of the
        // account can still play.
        realm.accounts.FindByCharacter(BJARNE)->Find(BJARNE)->sheet = unread;
        realm.accounts.SetChanged();
    }
    {
        CRealm realm;
        LoadSampleWorld(realm, path);
        Account& account = *realm.accounts.FindByCharacter(BJARNE);
        Character& character = *account.Find(BJARNE);
        EXPECT_EQ(character.status, u32{RESULT_LOCKED});
        EXPECT_EQ(account.Find(ANNA)->status, 0u);
        CTestPlayer bjarne(realm, BJARNE, LANDING);
        EXPECT_TRUE(bjarne.HasHeard(GameEnd{.reason = RESULT_LOCKED}));
        // Trying to play must not replace what couldn't be read: another realm may be able to.
        EXPECT_EQ(character.sheet, unread);
        // The storage belongs to all characters of the account. While it can't be read, all of
        // them are locked, Anna included.
        account.storage = unread;
        realm.accounts.SetChanged();
    }
    {
        CRealm realm;
        LoadSampleWorld(realm, path);
        Account& account = *realm.accounts.FindByCharacter(BJARNE);
        EXPECT_EQ(account.Find(ANNA)->status, u32{RESULT_LOCKED});
        EXPECT_EQ(account.storage, unread);
        // Emptied means that there is nothing, which is different from something unreadable, so
        // the lock is lifted.
        account.storage.clear();
        account.Find(BJARNE)->sheet.clear();
        realm.accounts.SetChanged();
    }
    CRealm realm;
    LoadSampleWorld(realm, path);
    EXPECT_EQ(realm.accounts.FindByCharacter(BJARNE)->Find(BJARNE)->status, 0u);
    RemoveAccounts(path);
}

TEST(RealmKeeps, PartiesWithoutThoseWhoHaveGoneOn) {
    constexpr u32 RATED = 1;
    const std::string path = testing::TempDir() + "RealmParted" + std::to_string(getpid());
    for (const bool isMatch : {false, true}) {
        {
            CRealm realm;
            LoadSampleWorld(realm, path);
            CTestPlayer anna(realm, ANNA, RING_FIELD), cleo(realm, u"Cleo Reed", RING_FIELD);
            anna.Ask(PartyCmdInvitePlayer{.playerNumber = cleo->number});
            cleo.Ask(PartyCmdAcceptInvitation{.party = anna->party->number});
            // The second round does the same from within a match, where the party belongs to more
            // than its map.
            if (isMatch) {
                anna.Ask(PartyCmdActivate{});
                anna.Ask(PartyCmdJoinBattle{.battleId = RATED, .text = {}});
                anna.Pass(21);
                for (CTestPlayer* const player : {&anna, &cleo})
                    player->FollowTravel();
                ASSERT_TRUE(anna->party->match);
            }
            ASSERT_EQ(anna->party, cleo->party);
            cleo->session->Leave();                                                   // his connection breaks
            // Cleo is still awaited with the party, while Anna has given up her place by entering
            // a game elsewhere. After the restart they must not be put together again.
            anna.Return(realm.players.Admit(*anna.GetAccount(), ANNA, LANDING).key);  // she begins another game
        }
        CRealm realm;
        LoadSampleWorld(realm, path);
        const auto find = [&](const char16_t* name) {
            return realm.players.Find(*realm.accounts.FindByCharacter(name));
        };
        ASSERT_TRUE(find(ANNA) && find(u"Cleo Reed"));
        EXPECT_NE(find(ANNA)->party, find(u"Cleo Reed")->party) << isMatch;
    }
    RemoveAccounts(path);
}

// Goes the way of a client: the account server is told the character and then the map. The login
// ends here, but the player who comes of it belongs to the realm, so the reference outlives it.
static const Player& LogIn(CRealm& realm, const char16_t* name, u32 mapId) {
    Account& account = *realm.accounts.FindByCharacter(name);
    AuthCharacterPlay play{};
    StrCopy(play.name, name, arrsize(play.name));
    AuthGameRequest request{};
    request.kind = NET_GAME_BY_MAP;
    request.mapId = mapId;
    CTestLogin login(realm, account);
    login.Ask(play);
    login.Ask(request);
    return *realm.players.Find(account);
}

TEST(RealmKeeps, APartyWhereTheMissionIsEnteredThatHasEndedWithIt) {
    constexpr const char16_t* CLEO = u"Cleo Reed";
    const std::string path = testing::TempDir() + "RealmEnded" + std::to_string(getpid());
    // Logs in with a ticket and compares the whole answer, including the mark that a game is
    // waiting. False only means that this very answer hasn't come.
    const auto hasGame = [](CRealm& realm, Account& account) {
        AuthLogin wish{.transaction = 1, .account = {}, .ticket = realm.accounts.GiveTicket(account)};
        StrCopy(wish.account, account.email.c_str(), arrsize(wish.account));
        AuthLoginDone answer{};
        answer.transaction = wish.transaction;
        answer.loginKey = account.key;
        answer.hasGame = true;
        CTestLogin login(realm, account);
        login.Ask(wish);
        return login.HasHeard(answer);
    };
    {
        CRealm realm;
        LoadSampleWorld(realm, path);
        CTestPlayer anna(realm, ANNA, QUAY), cleo(realm, CLEO, QUAY);
        anna.Ask(PartyCmdInvitePlayer{.playerNumber = cleo->number});
        cleo.Ask(PartyCmdAcceptInvitation{.party = anna->party->number});
        EXPECT_FALSE(realm.players.AreOnMission());
        anna.Ask(PartyCmdEnter{.isFirst = 1});
        for (CTestPlayer* const player : {&anna, &cleo}) {
            player->FollowTravel();
            // Both are cut off in the mission and not sent home, so at the end of this realm they
            // are still awaited there.
            player->CutOff();
        }
        EXPECT_TRUE(realm.players.AreOnMission());
        EXPECT_TRUE(hasGame(realm, *anna.GetAccount()));
    }
    {
        CRealm realm;
        LoadSampleWorld(realm, path);
        EXPECT_FALSE(realm.players.AreOnMission());
        // The mission has gone with the old realm, so nobody may be offered to go back to it. The
        // party itself is kept, and both find each other where the mission is entered.
        for (const char16_t* const name : {ANNA, CLEO})
            EXPECT_FALSE(hasGame(realm, *realm.accounts.FindByCharacter(name)));
        const Player &anna = LogIn(realm, ANNA, QUAY), &cleo = LogIn(realm, CLEO, QUAY);
        EXPECT_EQ(anna.mapId, QUAY);
        EXPECT_EQ(anna.party, cleo.party);
    }
    RemoveAccounts(path);
}

TEST(RealmKeeps, APartyInAHall) {
    constexpr u32 HALL = 7;
    constexpr const char16_t* TORMOD = u"Tormod Longoar";
    const std::string path = testing::TempDir() + "RealmHall" + std::to_string(getpid());
    {
        CRealm realm;
        LoadSampleWorld(realm, path);
        CTestPlayer tormod(realm, TORMOD, QUAY), anna(realm, ANNA, QUAY);
        tormod.Ask(PartyCmdInvitePlayer{.playerNumber = anna->number});
        anna.Ask(PartyCmdAcceptInvitation{.party = tormod->party->number});
        // A hall is reached by the guild's key, since its map alone doesn't say whose it is.
        tormod.Ask(MissionCmdTravelByKey{.key = realm.accounts.guilds.Find(*tormod->account)->key, .fromGame = 1});
        for (CTestPlayer* const player : {&tormod, &anna}) {
            player->FollowTravel();
            player->CutOff();
        }
    }
    {
        CRealm realm;
        LoadSampleWorld(realm, path);
        const Player &tormod = LogIn(realm, TORMOD, HALL), &anna = LogIn(realm, ANNA, HALL);
        EXPECT_EQ(tormod.mapId, HALL);
        // After the restart the map must again be the hall of that guild, and the guest has to
        // come into the same party there.
        EXPECT_TRUE(tormod.hall);
        EXPECT_EQ(tormod.party, anna.party);
    }
    RemoveAccounts(path);
}

TEST(RealmKeeps, OneAccountOfWhoeverHasChangedHisAddress) {
    const std::string path = testing::TempDir() + "RealmMoved" + std::to_string(getpid());
    {
        CRealm realm;
        LoadSampleWorld(realm, path);
        CPasswordHash password({}, {});
        password.Do();
        EXPECT_TRUE(
            realm.accounts.ChangeEmail(*realm.accounts.Find(u"halvard@example.org"), u"moss@example.org", password));
        // Saved before the block ends, so that the next realm reads the new address. The account
        // must not turn up under the old one as well.
        EXPECT_TRUE(realm.Save());
    }
    CRealm realm;
    LoadSampleWorld(realm, path);
    EXPECT_FALSE(realm.accounts.Find(u"halvard@example.org"));
    EXPECT_EQ(realm.accounts.FindByCharacter(u"Halvard Moss")->email, u"moss@example.org");
    RemoveAccounts(path);
}

TEST(RealmKeeps, WhatCouldNotBeWrittenAtFirst) {
    const std::string folder = testing::TempDir() + "RealmUnwritten" + std::to_string(getpid());
    // The folder doesn't exist yet, so writing fails until it is created further down.
    const std::string path = folder + "/Accounts.txt";
    CRealm realm;
    LoadSampleWorld(realm, path);
    CTestPlayer anna(realm, ANNA, LANDING);
    ChatMsgText warning{.commType = COMM_SYSTEM, .codedText = {}};
    CText(TEXT_NOT_SAVED).CopyTo(warning.codedText);
    realm.accounts.Add(u"new@example.com");
    realm.accounts.SetChanged();
    EXPECT_FALSE(realm.Save());
    CGameSession::Step(realm, 0);
    EXPECT_TRUE(anna.HasHeard(warning));
    u32 now = realm.GetStepMs();
    // Moves the clock on and tells whether the realm has tried to save: a try takes the mark of a
    // change away, even when the writing fails.
    const auto triesAfter = [&](u32 ms) { return realm.Step(now += ms), !realm.accounts.IsChanged(); };
    EXPECT_TRUE(triesAfter(10'000));
    EXPECT_FALSE(realm.Save());
    // The failure has set the mark again, but after 50 ms it is too soon for another try. The
    // realm waits ten seconds and doesn't try in each step.
    EXPECT_FALSE(triesAfter(50));
    EXPECT_TRUE(triesAfter(10'000));
    std::filesystem::create_directory(folder);
    const auto isKept = [&](const char16_t* email) {
        // Reads the file with accounts of its own, so the answer comes from the disk and not from
        // what this realm remembers.
        CAccounts kept;
        return kept.Load(PlatPathFromNative(path).c_str(), u"") && kept.Find(email);
    };
    EXPECT_TRUE(realm.Save());
    EXPECT_TRUE(isKept(u"new@example.com"));

    // On Linux each write to this device fails as if the disk were full. The file that is already
    // there must not suffer from it, and the attempt after it must find its way free again.
    std::filesystem::create_symlink("/dev/full", path + ".new");  // where the next one is written first
    realm.accounts.Add(u"newer@example.com");
    realm.accounts.SetChanged();
    EXPECT_FALSE(realm.Save());
    EXPECT_TRUE(isKept(u"new@example.com"));
    EXPECT_TRUE(realm.Save());
    EXPECT_TRUE(isKept(u"newer@example.com"));
    std::filesystem::remove_all(folder);
}

// Whoever deletes the file begins anew, and may have another realm by now.
TEST(RealmKeeps, NothingOnceItsFileIsDeleted) {
    const std::string path = testing::TempDir() + "RealmDeleted" + std::to_string(getpid());
    CRealm realm;
    LoadSampleWorld(realm, path);
    // A file that has never been there doesn't count as deleted, or a new realm could never write
    // its first one.
    EXPECT_FALSE(realm.accounts.AreDeleted());  // there was none yet
    realm.accounts.SetChanged();
    EXPECT_TRUE(realm.Save());
    EXPECT_FALSE(realm.accounts.AreDeleted());
    RemoveAccounts(path);
    EXPECT_TRUE(realm.accounts.AreDeleted());
    realm.accounts.SetChanged();
    // There is a change to be written, and still the file must not come back.
    EXPECT_FALSE(realm.Save());
    EXPECT_FALSE(std::filesystem::exists(path));
}

TEST(RealmKeeps, AFileThatIsDamagedOrKeptByAnotherRealm) {
    const std::string path = testing::TempDir() + "RealmDamaged" + std::to_string(getpid());
    const std::u16string file = PlatPathFromNative(path);
    // The realm in here is gone when the call returns, so it doesn't hold the file any longer than
    // that.
    const auto loads = [&] { return CRealm().LoadWorld(GetSampleWorld().c_str(), file.c_str()); };
    {
        CRealm realm;
        LoadSampleWorld(realm, path);
        realm.accounts.SetChanged();
        EXPECT_TRUE(realm.Save());
        // The other realm is still open and holds the file. As soon as the block ends, the same
        // call works.
        EXPECT_FALSE(loads());
    }
    EXPECT_TRUE(loads());

    const std::u16string copy = file + u".copy";
    const std::vector<u8> bytes = PlatFileRead(file.c_str());
    const std::u16string whole(reinterpret_cast<const char16_t*>(bytes.data()), bytes.size() / sizeof(char16_t));
    const std::size_t begin = whole.find(u'['), end = whole.rfind(u';'), middle = whole.size() / 2;
    // The form without counts: the first character and the sections, without what stands before
    // them and after the last semicolon.
    const std::u16string old = whole[0] + whole.substr(begin, end - begin);
    const std::u16string counts = u"[File ends]\r\nAccounts=2\r\n";
    // The file says at its beginning and at its end how many accounts it has. With both it is
    // whole, and with neither it is taken for an older form, but one without the other shows that
    // a part is missing.
    const struct {
        std::u16string text;
        bool isWhole;
    } CASES[] = {
        {whole.substr(1), false},
        {whole.substr(0, middle), false},
        {whole.substr(0, end), false},
        {whole[0] + whole.substr(begin), false},
        {old.substr(0, middle) + u'\0' + old.substr(middle), false},
        {u"", false},
        {old, true},  // of older realms
        {old + u"[File begins]\r\nAccounts=2\r\n" + counts, true},
        {old + counts, false},
    };
    const auto write = [&](const std::u16string& to, std::u16string_view text) {
        const std::span content(reinterpret_cast<const u8*>(text.data()), text.size() * sizeof(char16_t));
        EXPECT_TRUE(PlatFileReplace(to.c_str(), content, false));
        return std::vector(content.begin(), content.end());
    };
    for (const auto& [text, isWhole] : CASES) {
        // Without a copy there is nothing to fall back on, so the text itself decides.
        PlatFileDelete(copy.c_str());
        const std::vector<u8> written = write(file, text);
        EXPECT_EQ(loads(), isWhole) << text.size();
        // A file that was refused must be left as it was, byte for byte, for whoever wants to mend
        // it.
        EXPECT_TRUE(isWhole || PlatFileRead(file.c_str()) == written);
    }

    // A sector that can't be read any more, anywhere: nobody is lost, and what was there is kept.
    constexpr std::size_t SECTOR = 512 / sizeof(char16_t);
    // This time there is a good copy beside it, and loading has to succeed wherever the damage is.
    write(copy, whole);
    // Goes on by half a sector, so that damage also lies across borders, or by a 64th of a large
    // file. With 64'000 characters that is 1000 at a time and 64 rounds.
    for (std::size_t at = 0; at < whole.size(); at += std::max(SECTOR / 2, whole.size() / 64)) {
        std::u16string text = whole;
        std::fill_n(text.begin() + at, std::min(SECTOR, whole.size() - at), u'\xFFFF');
        const std::vector<u8> written = write(file, text);
        CRealm realm;
        LoadSampleWorld(realm, path);
        // The damaged text is put aside before anything is written in its place. The realm then
        // counts as changed, and saving gives back exactly the bytes of the beginning.
        EXPECT_TRUE(PlatFileRead((file + u".damaged").c_str()) == written) << at;
        EXPECT_TRUE(realm.accounts.IsChanged() && realm.Save());
        EXPECT_TRUE(PlatFileRead(file.c_str()) == bytes) << at;
    }
    RemoveAccounts(path);
}

// ---- Nonsense ----

// A message of this kind, filled with numbers that mean something and with some that don't.
std::vector<u8> MakeRecord(std::span<const MsgField> fields, std::mt19937& random, CTestPlayer& player) {
    const auto pick = [&](const auto& values) { return std::data(values)[random() % std::size(values)]; };
    std::vector<u32> known = {0, 1, 2, 3, 4, 7, 8, 11, 12, 13, 21, 38, 255, 3434, ~0u, player->agent->id};
    // Choices need their kind in the upper bits to mean anything, so they are made here with small
    // numbers below. A plain number would hardly get past the first check.
    for (u32 choice = 1; choice <= LEARN; ++choice)
        known.push_back(Choice(choice, random() % 4).choice);
    // Agents have ids up to the last one in the zone, so this often names somebody who is there.
    known.push_back(static_cast<u32>(random() % (player->zone->agents.rbegin()->first + 1)));
    for (const Place& place : player.GetInventory().GetPlaces())
        if (player.GetInventory().At(place) && random() % 3 == 0) known.push_back(player.GetInventory().At(place)->id);
    // Besides useful directions and distances, numbers that no place can have. Infinite ones have
    // to be caught before they get into a position.
    constexpr f32 REALS[] = {0, 1, -1, 0.6f, 0.8f, 5000, 7000, 1e30f, INFINITY, -INFINITY};

    std::vector<u32> words = {static_cast<u32>(fields[0])};
    for (const MsgField& field : fields.subspan(1)) {
        // A message of this field alone tells how many words it takes. One is subtracted for the
        // message's own number, which the realm's records begin with.
        const MsgField alone[] = {0, field};
        const std::size_t first = words.size();
        words.resize(first + MsgGetRecordBytes(alone) / 4 - 1);
        for (u32& word : std::span(words).subspan(first)) {
            const bool isReal = MsgFieldType(field) == MSG_TYPE_SCALAR || MsgFieldType(field) == MSG_TYPE_SPACE;
            word = isReal ? std::bit_cast<u32>(pick(REALS)) : pick(known);
        }
        // Only the first word may hold characters, and the zeros after it end the text.
        if (MsgFieldType(field) == MSG_TYPE_TEXT) std::ranges::fill(std::span(words).subspan(first + 1), 0);
        // The first word is the count of what follows. It is kept at 0 to 2, since a random number
        // would go beyond the room in the record.
        if (MsgFieldType(field) == MSG_TYPE_LIST || MsgFieldType(field) == MSG_TYPE_BLOCK) words[first] = random() % 3;
    }
    const u8* const bytes = reinterpret_cast<const u8*>(words.data());
    return {bytes, bytes + 4 * words.size()};
}

TEST_F(RealmRules, KnowsAllThatAClientSendsAndSurvivesAnyOfIt) {
    // A fixed seed gives the same messages each time, so a failure can be repeated.
    std::mt19937 random(7);
    for (const u32 mapId : {LANDING, HOLLOW}) {
        CTestPlayer players[] = {{m_realm, ANNA, mapId}, {m_realm, u"Cleo Reed", mapId}};
        for (u32 round = 0; round < 150; ++round) {
            for (const MsgDefinition& definition : MsgChannelGet(MSG_CHANNEL_GAME).GetSends()) {
                CTestPlayer& player = players[random() % 2];
                // Numbers without a definition have no fields and so nothing that could be
                // encoded.
                if (definition.fields.empty()) continue;
                const std::vector<u8> record = MakeRecord(definition.fields, random, player);
                TArray<u8> wire;
                MsgEncode(&wire, definition.fields, record.data(), static_cast<u32>(record.size()));
                // Nonsense may be refused, but it must not end the connection, since its form is
                // right. The two checks after it would show at which message a place or a sum has
                // got out of its range.
                ASSERT_TRUE(player.AskBytes(wire.Span())) << "message " << definition.fields[0];
                ASSERT_TRUE(CGround::Contains(player->agent->point));
                ASSERT_LE(player.GetInventory().gold, ITEM_GOLD_MAX);
            }
            for (CTestPlayer& player : players) {
                // Lets what was asked for take effect, such as walks and skills under way, before
                // the next round adds to it. What has been heard is thrown away, or it would grow
                // with each round.
                player.Pass(0.5f);
                player.Forget();
            }
        }
    }
}

}  // namespace
