#include "Game/Char/CharCliMove.h"

#include "Game/Char/CharCliAction.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/CharRun.h"

static void ExpectAt(f32 x, f32 y) {
    EXPECT_NEAR(AgentGetPoint(7).x, x, 0.1f);
    EXPECT_NEAR(AgentGetPoint(7).y, y, 0.1f);
}

static u32 EndAtTheWall(const AgentPoint& start, Coord2f, u32, AgentPoint* corners) {
    corners[0] = {start.x, 1100, 0};
    return 1;
}

TEST(CharMove, KeysMoveTheCharacterAtOnce) {
    CCharRun run;
    run.Enter();  // at (1000, 1000), with 280 units a second
    CharCliSetCameraDir({1, 0});
    CharCliMoveDirection({0, 1}, 500, 0, -1, false);
    const auto move = run.TakeSent<CharAskMove>();
    EXPECT_EQ(move.kind, AGENT_MOVE_LEFT);
    AgentAdvance(1000);
    ExpectAt(1000, 1280);
    EXPECT_EQ(AgentGetDirection(7), (Coord2f{1, 0}));
    CharCliStopMoving();
    const auto stop = run.TakeSent<CharAskStop>();
    EXPECT_NEAR(stop.point[1], 1280, 0.1f);
    AgentAdvance(1000);
    ExpectAt(1000, 1280);
    CharCliStopMoving();  // it stands where the server was told
    EXPECT_EQ(run.TakeSentIds(), MsgIds{});

    run.Receive(CharMsgStatus{.agentId = 7, .status = CHAR_STATUS_DEAD});
    CharCliMoveDirection({0, 1}, 500, 1, 0, false);
    CharCliMoveToPoint({1, 1, 0, 0});
    EXPECT_EQ(run.TakeSentIds(), MsgIds{});
}

TEST(CharMove, ASidestepEndsAtTheWallThatItMeetsHeadOn) {
    CCharRun run;
    run.Enter();
    g_agentWays.alongDirection = [](const AgentPoint& start, Coord2f way, u32, AgentPoint* corners) -> u32 {
        corners[0] = {start.x, 1100, 0};  // the wall, and on along it
        corners[1] = {start.x + (way.x < 0 ? -300.f : 300.f), 1100, 0};
        return 2;
    };
    const auto step = [&](Coord2f direction, i32 forward, i32 strafe) {
        CharCliMoveDirection(direction, 500, forward, strafe, false);
        AgentAdvance(5000);
        return run.TakeSent<CharAskMove>().distance;
    };
    EXPECT_EQ(step({0.1f, 0.995f}, 0, 1), 100);
    ExpectAt(1000, 1100);
    EXPECT_EQ(step({0.1f, 0.995f}, 0, 1), 0);  // and stays there
    ExpectAt(1000, 1100);
    EXPECT_EQ(step({0.6f, 0.8f}, 0, 1), 300);
    ExpectAt(1300, 1100);
    CharCliMoveDirection({-0.1f, 0.995f}, 500, 1, 0, false);  // who runs slips past what is in the way
    EXPECT_EQ(run.TakeSent<CharAskMoveTo>().point[0], 1000);
    AgentAdvance(5000);
    ExpectAt(1000, 1100);
    g_agentWays = {};
}

TEST(CharMove, WhomAWallTurnsAsideSaysWhereHeStops) {
    CCharRun run;
    run.Enter();
    g_agentWays.alongDirection = EndAtTheWall;
    CharCliMoveDirection({0, 1}, 500, 1, 0, false);
    run.Receive(AgentMsgGoal{.agentId = 7, .point = {900, 1030}});  // the server doesn't get him so far
    for (u32 i = 0; i < 5; ++i)
        AgentAdvance(1000);
    ExpectAt(1000, 1100);
    run.TakeSentIds();
    CharCliStopMoving();
    EXPECT_NEAR(run.TakeSent<CharAskStop>().point[1], 1100, 0.1f);
    g_agentWays = {};
}

TEST(CharMove, WhomAWallHasTurnedAsideSaysWhereHeGetsUntilHeStops) {  // the server may have gone round the other side
    CCharRun run;
    run.Enter();
    g_agentWays.alongDirection = EndAtTheWall;
    CharCliMoveDirection({0, 1}, 500, 1, 0, false);
    EXPECT_EQ(run.TakeSent<CharAskMoveTo>().point[1], 1100);
    g_agentWays = {};
    CharCliMoveDirection({1, 0}, 500, 1, 0, false);
    EXPECT_EQ(run.TakeSent<CharAskMoveTo>().point[0], 1500);
    AgentAdvance(100);
    CharCliStopMoving();
    run.TakeSentIds();
    CharCliMoveDirection({1, 0}, 500, 1, 0, false);
    EXPECT_EQ(run.TakeSent<CharAskMove>().distance, 500);
}

TEST(CharMove, NobodyAsksForAPlaceThatHeCannotReach) {  // the server might know a way there, and his company with it
    CCharRun run;
    run.Enter();
    g_agentWays.toGoal = [](const AgentPoint& start, const AgentPoint&, u32, AgentPoint* corners) -> u32 {
        corners[0] = {start.x, 1100, 0};  // the wall of a house
        return 1;
    };
    CharCliMoveToPoint({1000, 1800, 0, 0});
    EXPECT_EQ(run.TakeSent<CharAskMoveTo>().point[1], 1100);
    AgentAdvance(5000);
    ExpectAt(1000, 1100);
    g_agentWays = {};
}

TEST(CharMove, TheCameraFollowsOnlyWalksToAGoal) {
    CCharRun run;
    run.Enter();
    const AgentMsgGoal answer{.agentId = 7, .point = {1000, 1500}};
    CharCliMoveDirection({0, 1}, 500, 1, 0, false);
    run.Receive(answer);
    EXPECT_FALSE(CharCliMoveGoalIsRecent());
    CharCliMoveToPoint({9000, 1, 0, 0});  // outside the map
    EXPECT_EQ(run.TakeSentIds(), MsgIds{CharAskMove::FIELDS[0]});
    CharCliMoveToPoint({1000, 1500, 0, 0});
    run.Receive(answer);
    EXPECT_TRUE(CharCliMoveGoalIsRecent());
    AgentAdvance(2500);
    EXPECT_FALSE(CharCliMoveGoalIsRecent());
    CharCliMoveDirection({0, 1}, 500, 1, 0, false);
    CharCliActionInteract(20, 0);
    run.Receive(AgentMsgFollow{.agentId = 7, .point = {1000, 1500}, .goalAgent = 20});
    EXPECT_TRUE(CharCliMoveGoalIsRecent());
}

TEST(CharMove, AnOrderOutlastsTheKeyThatWasHeldBefore) {
    const AgentMsgFollow toFoe{.agentId = 7, .point = {1000, 2000}, .goalAgent = 20};
    for (const bool isLetGoFirst : {true, false}) {
        SCOPED_TRACE(isLetGoFirst);
        CCharRun run;
        run.Enter();
        CharCliMoveDirection({1, 0}, 500, 1, 0, false);
        CharCliActionAttack(20, 0);
        if (isLetGoFirst) CharCliStopMoving();
        run.Receive(toFoe);
        AgentAdvance(1000);
        CharCliStopMoving();
        AgentAdvance(1000);
        ExpectAt(1000, 1560);

        CharCliMoveDirection({1, 0}, 500, 1, 0, false);  // he thinks better of it
        run.Receive(toFoe);                              // which the server couldn't know yet
        AgentAdvance(1000);
        ExpectAt(1280, 1560);
    }
}

// And not round the corner where the keys would have led him on.
TEST(CharMove, WhoeverUsesAThingOnSomebodyIsLedThere) {
    for (const bool isLetGoFirst : {true, false}) {
        SCOPED_TRACE(isLetGoFirst);
        CCharRun run;
        run.Enter();
        g_agentWays.alongDirection = [](const AgentPoint& start, Coord2f, u32, AgentPoint* corners) -> u32 {
            corners[0] = {start.x, 1600, 0};  // the wall, and on along it
            corners[1] = {start.x + 300, 1600, 0};
            return 2;
        };
        CharCliMoveDirection({0.1f, 0.995f}, 1000, 1, 0, false);
        AgentAdvance(1000);
        if (isLetGoFirst) CharCliStopMoving();
        CharCliUseOnAgent(20, 0);
        run.Receive(AgentMsgFollow{.agentId = 7, .point = {1000, 2000}, .goalAgent = 20});
        AgentAdvance(500);
        if (!isLetGoFirst) CharCliStopMoving();
        for (u32 i = 0; i < 50; ++i)
            AgentAdvance(100);
        ExpectAt(1000, 2000);
        g_agentWays = {};
    }
}

TEST(CharMove, WhoeverFallsOrCastsRunsNoFarther) {
    CCharRun run;
    run.Enter();
    const auto halt = [&] {  // it sees the character a little behind
        run.Receive(AgentMsgGoal{.agentId = 7, .point = {AgentGetPoint(7).x - 20, 1000}});
        run.Receive(AgentMsgStop{.agentId = 7});
    };
    CharCliMoveDirection({1, 0}, 2000, 1, 0, false);
    AgentAdvance(500);
    EXPECT_EQ(CharCliUseSkill(7, 1, 0, 0), CHAR_USE_SKILL_SENT);
    halt();
    AgentAdvance(500);
    ExpectAt(1140, 1000);
    EXPECT_EQ(AgentGetDirection(7), (Coord2f{1, 0}));
    CharCliMoveDirection({1, 0}, 2000, 1, 0, false);
    AgentAdvance(500);
    halt();
    run.Receive(CharMsgStatus{.agentId = 7, .status = CHAR_STATUS_DEAD});
    AgentAdvance(2000);
    ExpectAt(1280, 1000);
}

TEST(CharMove, ACloseCameraTurnsTheBody) {
    CCharRun run;
    run.Enter();
    AgentAdvance(200);
    CharCliSetCameraDir({0, 1});
    EXPECT_EQ(AgentGetDirection(7), (Coord2f{1, 0}));  // the camera only circles round it
    CharCliSetCameraClose(true);
    EXPECT_EQ(AgentGetDirection(7), (Coord2f{0, 1}));
    EXPECT_EQ(run.TakeSentIds(), MsgIds{CharAskFace::FIELDS[0]});
    CharCliSetCameraDir({-1, 0});
    CharCliSetCameraDir({0, -1});
    EXPECT_EQ(AgentGetDirection(7), (Coord2f{0, -1}));
    EXPECT_EQ(run.TakeSentIds(), MsgIds{});  // the others hear of it a moment later
    AgentAdvance(100);
    EXPECT_EQ(run.TakeSent<CharAskFace>().direction[1], -1);
}

TEST(CharMove, TheOthersLearnWhereATurnEnds) {
    CCharRun run;
    run.Enter();
    AgentAdvance(200);
    CharCliSetTurnRate(1);
    CharCliSetCameraDir({0, 1});
    CharCliSetCameraDir({-1, 0});
    CharCliSetTurnRate(0);
    run.Forget();
    AgentAdvance(100);
    EXPECT_EQ(run.TakeSent<CharAskFace>().direction[0], -1);

    // On its way it looks elsewhere, and the camera turns it back.
    CharCliSetCameraClose(true);
    CharCliMoveToPoint({1280, 1000, 0, 0});
    AgentAdvance(500);
    EXPECT_EQ(AgentGetDirection(7), (Coord2f{1, 0}));
    run.Forget();
    AgentAdvance(1000);
    EXPECT_EQ(run.TakeSent<CharAskFace>().direction[0], -1);
    AgentAdvance(1000);
    EXPECT_EQ(run.TakeSentIds(), MsgIds{});

    // The server turns it, and may have heard since where else it looked.
    CharCliSetCameraClose(false);
    run.Receive(AgentMsgTurn{.agentId = 7, .angle = 0});
    AgentAdvance(100);
    EXPECT_EQ(run.TakeSent<CharAskFace>().direction[0], 1);
}

TEST(CharMove, ObserversSeeTheBusiestTeamFirst) {
    CCharRun run;
    run.Receive(run.Player());
    CharMsgPlayer other = run.Player();
    other.player = 6;
    run.Receive(other);
    run.Receive(run.Agent(7, CHAR_CLASS_PLAYER + 5, "blue"));
    run.Receive(run.Agent(8, CHAR_CLASS_PLAYER + 6, "redd"));
    g_mission->facts.playerFlags = MISSION_PLAYER_OBSERVER;
    run.TakeUiMsgs();
    MsgIds teams;
    run.m_onUiMsg = [&](u32, const void* msg, void*) {
        const auto* const order = static_cast<const UiMsgObserverTeams*>(msg);
        teams.assign(order->tokens, order->tokens + order->count);
    };
    for (const u32 watched : {8, 7}) {
        run.Receive(CharMsgWatch{.agentId = watched});
        AgentAdvance(1000);
        AgentAdvance(1000);
        EXPECT_EQ(run.TakeUiMsgs(), MsgIds{UI_MSG_OBSERVER_TEAMS});
        EXPECT_EQ(teams, (MsgIds{AgentGetTeamToken(watched), AgentGetTeamToken(15 - watched)}));
    }
}

TEST(CharAction, EachActionTakesThePlaceOfTheLast) {
    CCharRun run;
    CharCliActionFollow(20);  // nobody is there to do it
    EXPECT_EQ(run.TakeSentIds(), MsgIds{});
    run.Enter();
    CharCliActionAttack(20, 1);
    EXPECT_EQ(run.TakeUiMsgs(), MsgIds{UI_MSG_ACTION_CLEARED});
    EXPECT_EQ(run.TakeSent<CharAskAttack>().callout, 1u);
    g_mission->facts.map = MISSION_MAP_OUTPOST;
    CharCliActionAttack(20, 1);
    CharCliDropItem(40);
    EXPECT_EQ(run.TakeSentIds(), MsgIds{});
    const Coord2i knots[] = {{-1, 2}, {300, -300}};
    CharCliSendCompassStroke(3, knots);
    const auto stroke = run.TakeSent<CharAskStroke>();
    EXPECT_EQ(stroke.knotCount, 2u);
    EXPECT_EQ(stroke.knotData[0], 0x0002FFFFu);
    run.m_onUiMsg = [&](u32, const void* msg, void*) {
        const auto* const drawn = static_cast<const UiMsgCompassStroke*>(msg);
        EXPECT_EQ(drawn->count, 2u);
        EXPECT_EQ(drawn->knots[1], knots[1]);
    };
    CharMsgStroke received{.sender = 6, .stroke = 3, .knotCount = 2};
    std::copy(std::begin(stroke.knotData), std::end(stroke.knotData), received.knots);
    run.Receive(received);
    EXPECT_EQ(run.TakeUiMsgs(), MsgIds{UI_MSG_COMPASS_STROKE});
}
