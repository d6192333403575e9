#include "Game/Agent/AgApi.h"
#include "Game/Agent/AgentWire.h"
#include "Game/GameRun.h"

namespace {

constexpr Rect4f MAP{0, 0, 6144, 6144};
constexpr f32 FOREVER = std::numeric_limits<f32>::infinity();

// Agent 7 stands at (100, 100), looks along x and runs 100 units a second; agent 8 stands at (500, 100).
struct AgentRun : CGameRun {
    AgentRun() {
        AgWorldSetBounds(MAP);
        Receive(Make(7, 100, 100));
        Receive(Make(8, 500, 100));
    }
    static AgentMsgCreate Make(u32 agentId, f32 x, f32 y) {
        AgentMsgCreate msg{};
        msg.id = msg.FIELDS[0];
        msg.agentId = agentId;
        msg.definition = QZ_AGENTDEF_CHAR;
        msg.point[0] = x;
        msg.point[1] = y;
        msg.speed = 100;
        msg.speedFactor = 1;
        return msg;
    }
    void Goal(u32 agentId, f32 x, f32 y) { Receive(AgentMsgGoal{.agentId = agentId, .point = {x, y}}); }
    static void Advance(f32 seconds) {
        for (; seconds > 0.001f; seconds -= 0.05f)
            AgentAdvance(50);
    }
};

void ExpectAt(u32 agentId, f32 x, f32 y) {
    EXPECT_NEAR(AgentGetPoint(agentId).x, x, 0.1f);
    EXPECT_NEAR(AgentGetPoint(agentId).y, y, 0.1f);
}

}  // namespace

TEST(Agent, WalksWhereTheServerSendsIt) {
    AgentRun run;
    run.Goal(7, 100, 400);
    run.Advance(1);
    ExpectAt(7, 100, 200);
    EXPECT_EQ(AgentGetVelocity(7), (Coord2f{0, 100}));
    EXPECT_EQ(AgentGetDirection(7), (Coord2f{0, 1}));
    run.Receive(AgentMsgSpeed{.agentId = 7, .speed = 50});
    run.Advance(1);
    ExpectAt(7, 100, 250);

    run.Goal(7, 100, 370);  // all of this comes late
    run.Receive(AgentMsgStop{.agentId = 7});
    run.Advance(3);
    ExpectAt(7, 100, 370);
    EXPECT_EQ(AgentGetVelocity(7), Coord2f{});

    run.Receive(AgentMsgPlace{.agentId = 7, .point = {900, 900}, .plane = 3});
    EXPECT_EQ(AgentGetPoint(7), (AgentPoint{900, 900, 3}));
}

TEST(Agent, ArrivesFromALongWayWithoutTurningRound) {
    AgentRun run;
    run.Receive(AgentMsgPlace{.agentId = 7, .point = {4934, 5866}});
    run.Goal(7, 4061, 4860);
    const Coord2f direction = AgentGetDirection(7);
    run.Advance(15);
    EXPECT_EQ(AgentGetPointXY(7), (Coord2f{4061, 4860}));
    EXPECT_EQ(AgentGetDirection(7), direction);
}

TEST(Agent, KeepsLookingWhereItLooksUnlessItWalksForward) {
    AgentRun run;
    run.Receive(AgentMsgTurn{.agentId = 7, .angle = 0, .kind = AGENT_MOVE_BACKWARD});
    run.Goal(7, 0, 100);
    run.Advance(0.5f);
    ExpectAt(7, 50, 100);
    EXPECT_EQ(AgentGetDirection(7), (Coord2f{1, 0}));
    run.Goal(7, 0, 100);
    EXPECT_EQ(AgentGetDirection(7), (Coord2f{-1, 0}));
}

TEST(Agent, FollowsAnother) {
    AgentRun run;
    run.Receive(AgentMsgFollow{.agentId = 7, .point = {450, 100}, .goalAgent = 8});
    run.Goal(8, 500, 1100);
    run.Advance(8);
    run.Receive(AgentMsgPlace{.agentId = 8, .point = {500, 900}});
    run.Advance(8);
    ExpectAt(7, 450, 900);
    EXPECT_EQ(AgentGetVelocity(7), Coord2f{});
}

TEST(Agent, WalksRoundCorners) {
    AgentRun run;
    g_agentWays.toGoal = [](const AgentPoint&, const AgentPoint& goal, u32, AgentPoint* corners) -> u32 {
        corners[0] = {200, 100, 0};
        corners[1] = {200, 200, 2};
        corners[2] = goal;
        return 3;
    };
    run.Goal(7, 100, 200);
    g_agentWays = {};
    AgentAdvance(2500);  // in one step, as after a pause
    ExpectAt(7, 150, 200);
    EXPECT_EQ(AgentGetPoint(7).plane, 2u);
}

TEST(Agent, OwnMovesWaitForNoServer) {
    AgentRun run;
    const AgentPoint goal{100, 300, 0};
    AgentSetOwnMove(7, &goal, AGENT_MOVE_FORWARD, {});
    run.Advance(0.5f);
    ExpectAt(7, 100, 150);
    run.Goal(7, 100, 290);  // the answer, which makes no difference
    run.Advance(0.3f);
    ExpectAt(7, 100, 180);
    AgentSetOwnMove(7, nullptr, AGENT_MOVE_NONE, {0, -1});
    ExpectAt(7, 100, 180);
    EXPECT_EQ(AgentGetDirection(7), (Coord2f{0, -1}));
    run.Goal(7, 100, 182);  // the answer to the stop
    run.Receive(AgentMsgStop{.agentId = 7});
    run.Advance(2);
    ExpectAt(7, 100, 180);

    AgentSetOwnMove(7, &goal, AGENT_MOVE_FORWARD, {});
    run.Goal(7, 400, 180);  // the server has something else in mind: it wins in the end
    run.Advance(10);
    ExpectAt(7, 400, 180);
}

TEST(Agent, WhomTheServerStopsNeedNotTurnRound) {
    AgentRun run;
    const AgentPoint goal{100, 900, 0};
    for (const bool isYielded : {true, false}) {  // else the next second belongs to the player
        SCOPED_TRACE(isYielded);
        AgentSetOwnMove(7, &goal, AGENT_MOVE_FORWARD, {});
        run.Advance(0.5f);
        const f32 y = AgentGetPoint(7).y;
        if (isYielded) AgentYieldOwnMove(7);
        run.Goal(7, 100, y - 40);
        run.Receive(AgentMsgStop{.agentId = 7});
        run.Advance(0.3f);
        ExpectAt(7, 100, isYielded ? y : y + 30);
        EXPECT_EQ(AgentGetDirection(7), (Coord2f{0, 1}));
    }
    AgentBreakOwnMove(7);  // who falls stays where the server saw it
    run.Advance(2);
    ExpectAt(7, 100, 160);
    EXPECT_EQ(AgentGetVelocity(7), Coord2f{});
}

TEST(Agent, AStopHoldsUnlessThePlayerHasSetOutSince) {
    enum EYield { NEVER, BEFORE, LATER };
    for (const EYield yield : {NEVER, BEFORE, LATER}) {
        for (const bool isTaken : {true, false}) {
            SCOPED_TRACE(testing::Message() << yield << isTaken);
            AgentRun run;
            const AgentPoint goal{100, 900, 0};
            AgentSetOwnMove(7, &goal, AGENT_MOVE_FORWARD, {});
            if (yield == BEFORE) AgentYieldOwnMove(7);
            run.Goal(7, 100, 100);
            run.Receive(AgentMsgStop{.agentId = 7});
            if (isTaken) run.Receive(AgentMsgTurn{.agentId = 7, .kind = AGENT_MOVE_FORWARD});
            if (yield == LATER) AgentYieldOwnMove(7);
            run.Advance(10);
            ExpectAt(7, 100, isTaken ? 900.0f : 100.0f);
        }
    }
}

TEST(Agent, ServersCannotBreakTheWorld) {
    AgentRun run;
    struct Case {
        const char* name;
        AgentMsgCreate agent;
    };
    Case cases[] = {{"the id 0", run.Make(0, 1, 1)},
                    {"an id that is too high", run.Make(65535, 1, 1)},
                    {"an id that is taken", run.Make(7, 1, 1)},
                    {"a place far away", run.Make(9, 1e9f, 1)},
                    {"no place", run.Make(9, FOREVER, 1)},
                    {"an unknown kind", run.Make(9, 1, 1)}};
    cases[5].agent.definition = 200;
    for (const Case& test : cases) {
        SCOPED_TRACE(test.name);
        run.Receive(test.agent);
        EXPECT_FALSE(AgentIsValid(9));
        EXPECT_FALSE(AgentIsValid(test.agent.agentId) && test.agent.agentId != 7);
        ExpectAt(7, 100, 100);
    }
    run.Goal(7, FOREVER, FOREVER);
    run.Receive(AgentMsgPlace{.agentId = 7, .point = {-1e9f, 0}});
    run.Receive(AgentMsgSpeed{.agentId = 7, .speed = -FOREVER});
    run.Goal(7, 100, 200);
    run.Receive(AgentMsgSpeed{.agentId = 7, .speed = FOREVER});
    run.Receive(AgentMsgFollow{.agentId = 7, .point = {100, 200}, .goalAgent = 7});
    run.Receive(AgentMsgTurn{.agentId = 7, .angle = FOREVER, .kind = 77});
    run.Receive(AgentMsgDestroy{.agentId = 12345});
    run.Advance(1);
    ExpectAt(7, 100, 200);

    run.Receive(AgentMsgTime{.ms = 100000});
    run.Receive(AgentMsgTime{.ms = 5});
    EXPECT_EQ(AgentGetTime(), 100000u);
}

TEST(Agent, AllGoWithTheMap) {
    AgentRun run;
    run.Receive(AgentMsgDestroy{.agentId = 7});
    EXPECT_FALSE(AgentIsValid(7));
    EXPECT_TRUE(AgentIsValid(8));
    ExpectAt(8, 500, 100);
    AgentResetAll(true);
    EXPECT_FALSE(AgentIsValid(8));
    run.Receive(run.Make(9, 1, 1));  // without a map there is no place for it
    EXPECT_FALSE(AgentIsValid(9));
    AgWorldSetBounds(MAP);
    run.Receive(run.Make(9, 1, 1));
    EXPECT_TRUE(AgentIsValid(9));
    AgentShutdown(true);
}
