/*
 * Drives the camera and the walking controls through their public calls and checks, frame by
 * frame, where the eye ends up, where the character goes and which requests are sent. One fixture
 * puts the character on open ground with a known view; its Run method advances walking, world and
 * camera by fixed time steps, and its getters turn the resulting eye and target into distance,
 * turn and pitch. Messages fed into m_run stand for the server, and what the controls ask of it is
 * taken back out there. Camera and walking keep their state outside the fixture, so it is set up
 * and torn down around each test.
 */
#include "Base/Math.h"
#include "Game/Char/CharCliMove.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/UiMsg.h"
#include "GameView/GmProximity.h"
#include "Graphics/GrTransform.h"
#include "Text/ConstKey.h"
#include "View/AvChar.h"
#include "View/AvManager.h"
#include "View/AvScene.h"
#include "Windows/Core/GmCam.h"
#include "Windows/Core/GmCoreAction.h"
#include "Windows/Core/GmWalk.h"

namespace {

constexpr u32 ANNA = CCharRun::AGENT, OTHER = 20;
// SPEED is in map units per second and FRAME in seconds, so a walk covers 5.6 units a frame.
constexpr f32 DEGREE = MATH_PI / 180, FRAME = 0.02f, SPEED = 280;
// In radians, and the zero of the turns measured below: at the start the camera looks this way.
constexpr f32 START_YAW = -1.5f;

Coord2f Flat(const Coord3f& v) {
    return {v.x, v.y};
}
// The difference is wrapped to half a circle on either side, so a long turn comes back with the
// other sign: 185 degrees to the left reads as -175. Negative results are to the right.
f32 DegreesFrom(f32 yaw, Coord2f direction) {  // to the left
    return MathWrapAngle(std::atan2(direction.y, direction.x) - yaw) / DEGREE;
}

// Anna on the meadow, led and watched as the game view does it, with a clock of the test's own.
class Steered : public Views {
protected:
    static constexpr Coord2f HOME = MEADOW + Coord2f{0, -700};  // with nothing in the way

    Steered() {
        // The class has to be known before AddOther can add an agent of it.
        CharMsgClass boar{.classId = CHAR_CLASS_NPC + 1, .look = CHAR_CLASS_LOOK};
        boar.modelFileId = FILE_BOAR;
        SetText(boar.name, 26000);
        m_run.Receive(boar);
        AddAnna();
        m_run.Receive(AgentMsgPlace{.agentId = ANNA, .point = {HOME.x, HOME.y}});
        GmWalkEnable(CCharRun::PLAYER);
        GmCamResetModes();
        // The camera needs its agent before SetDefaults and the first Run, which then has
        // something to follow and a second to settle. Forget comes last, so that tests which count
        // requests see only their own.
        GmCamSetAgent(ANNA);
        SetDefaults();
        Run(1);
        m_run.Forget();
    }
    ~Steered() override {
        // Runs before the base class is destroyed, while m_run can still take the messages that
        // withdrawing the offers sends.
        ProximityClear();
        GmWalkShutdown();
        GmCamResetModes();
    }

    // What a player chooses outlives a reset, and so the test before.
    static void SetDefaults() {
        GmCamSetFov(75);
        GmCamSetSensitivity(1);
        GmCamSetInvertY(false);
        // Twenty steps out is more than the range holds, so this ends at the far limit wherever
        // the zoom stood before. One step is 93.75 units, and the 500 / 93.75 = 5.33 steps that
        // follow lead to a known distance.
        GmCamZoom(-20);
        GmCamZoom(500 / 93.75f);  // from 900 to 400
        // The same trick for the pitch: run into the limit first, then come back by a known
        // amount. A unit of mouse movement turns by 0.08 degrees at sensitivity 1, so 41.2 degrees
        // take 515 units.
        GmCamInput(GM_CAM_INPUT_ROTATE, {0, -5000});
        GmCamInput(GM_CAM_INPUT_ROTATE, {0, (54 - 12.8f) / 0.08f});  // from 54 to 12.8 degrees
    }

    void Run(f32 seconds) {
        // Rounded, not cut off, because 0.3f / 0.02f may fall just short of 15. The time must not
        // be negative, as the loop ends only on zero.
        for (i32 frames = MathRoundToInt(seconds / FRAME); frames; --frames) {
            // The camera comes last, so that it follows the place the character has reached in
            // this same frame.
            GmWalkUpdate(FRAME);
            Pass(FRAME);
            m_hasView = GmCamUpdate(FRAME, &m_eye, &m_target, &m_fov);
        }
    }
    void AddOther(Coord2f place, const char* team, u32 agentId = OTHER) {
        // Add counts places from MEADOW; the shift makes them count from HOME, where Anna stands.
        Add(agentId, CHAR_CLASS_NPC + 1, HOME - MEADOW + place, team);
    }
    // Down for one frame and up for one, so each tap takes 0.04 seconds of the test's clock.
    void Tap(u32 key) {
        GmWalkKeyDown(key);
        Run(FRAME);
        GmWalkKeyUp(key);
        Run(FRAME);
    }
    // Gives the straight line from start to end, not the length of the path, so it can serve for
    // both direction and speed.
    Coord2f Walk(f32 seconds) {
        const Coord2f from = AgentGetPointXY(ANNA);
        Run(seconds);
        return AgentGetPointXY(ANNA) - from;
    }

    f32 GetDistance() const { return MathLength(m_target - m_eye); }
    f32 GetTurn() const { return DegreesFrom(START_YAW, Flat(m_target - m_eye)); }
    // Heights are negative in this world: z grows downwards. A target below the eye therefore has
    // the larger z, and looking down gives a positive pitch.
    f32 GetPitch() const { return std::asin((m_target.z - m_eye.z) / GetDistance()) / DEGREE; }
    // Swings the camera 200 * 0.08 = 16 degrees to the right and tells whether the body has come
    // along. The camera stays turned afterwards.
    bool TurnsTheBody() {
        GmCamInput(GM_CAM_INPUT_ROTATE, {200, 0});
        Run(1);
        return std::fabs(DegreesFrom(START_YAW, AgentGetDirection(ANNA)) - GetTurn()) < 1;
    }

    f32 m_fov = 0;
    bool m_hasView = false;
};

// The fixtures add nothing; they only sort the tests into three suites by name.
class Camera : public Steered {};
class Walking : public Steered {};
class Actions : public Steered {};

}  // namespace

TEST_F(Camera, StandsBehindTheCharacterAndTurnsAsTheSettingsSay) {
    EXPECT_NEAR(GetDistance(), 400, 1);
    EXPECT_NEAR(GetTurn(), 0, 0.1f);
    EXPECT_NEAR(m_target.z, AvGetPosition(ANNA).z - 0.92f * AvGetHeight(ANNA), 1);
    const f32 pitch = GetPitch();

    // 500 units to the right make 40 degrees, and 250 upwards raise the pitch by 20.
    GmCamInput(GM_CAM_INPUT_ROTATE, {500, -250});
    Run(1);
    EXPECT_NEAR(GetTurn(), -40, 0.5f);
    EXPECT_NEAR(GetPitch(), pitch + 20, 0.5f);
    EXPECT_NEAR(DegreesFrom(START_YAW, CharCliGetCameraDir()), -40, 0.1f);

    GmCamSetSensitivity(0.5f);
    GmCamSetInvertY(true);
    GmCamSetFov(90);
    // Detached, the view still turns but the direction handed to the character stays at -40. Half
    // the sensitivity makes 20 degrees of the 500 units, hence -60, and the inverted axis takes 10
    // off the pitch instead of adding them.
    GmCamSetDetached(true);
    GmCamInput(GM_CAM_INPUT_ROTATE, {500, -250});
    Run(1);
    EXPECT_NEAR(GetTurn(), -60, 0.5f);
    EXPECT_NEAR(GetPitch(), pitch + 10, 0.5f);
    EXPECT_NEAR(m_fov, 90 * DEGREE, 0.001f);
    EXPECT_NEAR(DegreesFrom(START_YAW, CharCliGetCameraDir()), -40, 0.1f);

    // Reverse swings only the picture by half a circle, from -60 to 120; the look vector asked for
    // here keeps the direction from before.
    GmCamSetReverse(true);
    Run(FRAME);
    EXPECT_NEAR(GetTurn(), 120, 0.5f);
    EXPECT_NEAR(DegreesFrom(START_YAW, Flat(GmCamGetLookVector(false))), -60, 0.5f);
}

TEST_F(Camera, ZoomsIntoTheEyesAndNeedsThreeStepsToLeaveThem) {
    GmCamZoom(-20);
    Run(1);
    EXPECT_NEAR(GetDistance(), 900, 1);
    GmCamZoom(20);
    Run(2);
    EXPECT_LT(GetDistance(), 3);
    EXPECT_TRUE(TurnsTheBody());

    GmCamZoom(-2);
    // The long pause lets the first two steps lapse. If they still counted, the next two would
    // make four and the eye would be out already.
    Run(5);
    GmCamZoom(-2);
    Run(1);
    EXPECT_LT(GetDistance(), 3);
    // The third step in close succession leaves the eyes for the nearest distance outside, 25, and
    // the fourth adds a whole step of 93.75.
    GmCamZoom(-1);
    Run(1);
    GmCamZoom(-1);
    Run(1);
    EXPECT_NEAR(GetDistance(), 25 + 93.75f, 1);
    EXPECT_FALSE(TurnsTheBody());
}

// All over the map, swung round as fast as a hand can, looking up and down, near and far.
TEST_F(Camera, HidesTheCharacterOutOfWhoseEyesItLooks) {
    AddOther({0, -80}, "wild");
    m_run.Receive(CharMsgVital{.agentId = ANNA, .stat = AV_CHAR_STAT_HEALTH, .maximum = 100, .fraction = 1});
    // Runs two seconds of frames, long enough for fading to end, and collects what would be drawn
    // in each, since the alpha is checked after that. The list is emptied every frame and its
    // contents are not looked at.
    const auto show = [&] {
        ModelList models;
        u32 first, count;
        for (u32 frames = 100; frames; --frames) {
            Run(FRAME);
            AvSetCamera(m_eye, m_target);
            models.SetCount(0);
            AvCollectRender(FRAME, &models, &first, &count);
        }
    };
    for (const bool isClose : {false, true}) {
        if (isClose) GmCamZoom(20);
        show();
        EXPECT_EQ(ManagerFindChar(ANNA)->GetShownAlpha(), isClose ? 0u : 255u);
        EXPECT_EQ(ManagerFindChar(OTHER)->GetShownAlpha(), 255u);
        // Drops what came before, so that only messages about the damage are counted.
        m_run.TakeUiMsgs();
        m_run.Receive(CharMsgChange{.agentId = ANNA, .source = OTHER, .stat = AV_CHAR_STAT_HEALTH, .amount = -0.1f});
        show();
        const MsgIds told = m_run.TakeUiMsgs();
        // The count is compared with a bool: exactly one when true, none when false. Seen from
        // outside, the damage shows as a number over the character; from within, as a flash of the
        // screen.
        EXPECT_EQ(std::ranges::count(told, UI_MSG_SCREEN_FLASH), isClose);
        EXPECT_EQ(std::ranges::count(told, UI_MSG_AGENT_FLOAT_NUMBER), !isClose);
    }
}

TEST_F(Camera, NeverGoesIntoTheGround) {
    const Rect4f map = MapGetRect();
    f32 least = 1000;
    // A grid of seven by seven places, from one eighth to seven eighths of the map each way, which
    // keeps clear of the edges.
    for (u32 place = 0; place < 49; ++place) {
        m_run.Receive(AgentMsgPlace{.agentId = ANNA,
                                    .point = {map.left + map.Width() * (f32(place % 7) + 1) / 8,
                                              map.bottom + map.Height() * (f32(place / 7) + 1) / 8}});
        GmCamZoom(-20);
        // From the far limit of 900 inwards by zero to eight steps, so the distances run down to
        // 150.
        GmCamZoom(f32(place % 9));
        for (u32 frame = 0; frame < 100; ++frame) {
            // Every 25th frame jerks the view round by 160 degrees, the others by 4.8. The first
            // half lowers the pitch by 2.4 degrees a frame, 120 in all, which presses the eye down
            // against its limit; the second half raises it slowly again.
            GmCamInput(GM_CAM_INPUT_ROTATE, {frame % 25 ? 60.0f : 2000, frame < 50 ? 30.0f : -10});
            GmCamSetReverse(frame % 10 == 9);
            Run(FRAME);
            // With z growing downwards, ground minus eye is the height of the eye above the
            // ground.
            least = std::min(least, MapGetAltitude({m_eye.x, m_eye.y}, 0) - m_eye.z);
        }
    }
    EXPECT_GT(least, 30);
}

TEST_F(Camera, StaysOutOfTheHeadOfWhoLeansOnAWall) {
    constexpr Coord2f BEHIND_THE_TOWER{4205, 8820};
    m_run.Receive(AgentMsgPlace{.agentId = ANNA, .point = {BEHIND_THE_TOWER.x, BEHIND_THE_TOWER.y}});
    GmCamSetReverse(true);  // looking back, the eye is where the tower stands
    Run(3);
    EXPECT_NEAR(GetDistance(), 65, 5);
    GmCamSetReverse(false);
    // 1825 units are 146 degrees to the right.
    GmCamInput(GM_CAM_INPUT_ROTATE, {1825, 0});  // away from it
    Run(3);
    EXPECT_NEAR(GetDistance(), 65, 5);
}

// Where the eye gives way to a wall, the keys lead on as he looks.
TEST_F(Camera, AWallBesideTheEyeTurnsNoWalk) {
    constexpr Coord2f AT_WALLS[] = {{6270, 5782}, {6180, 5450}, {6560, 5640}};
    for (const Coord2f at : AT_WALLS) {
        m_run.Receive(AgentMsgPlace{.agentId = ANNA, .point = {at.x, at.y}});
        for (u32 turn = 0; turn < 24; ++turn) {
            // 15 degrees to the right each time, so 24 turns close the circle and the next place
            // starts from the original direction again.
            GmCamInput(GM_CAM_INPUT_ROTATE, {15 / 0.08f, 0});
            Run(1.5f);
            const f32 wanted = static_cast<f32>(turn + 1) * -15;
            // The measured angle is wrapped while the wanted one runs on to -360, so whole circles
            // have to be taken out. After 14 turns -210 is wanted and 150 measured; the difference
            // of 360 counts as 0.
            const f32 off = std::remainder(DegreesFrom(START_YAW, Flat(GmCamGetLookVector(false))) - wanted, 360.0f);
            EXPECT_NEAR(off, 0, 2) << at.x << " " << wanted;
        }
    }
}

TEST_F(Camera, ShakesForItsTimeWhateverThePeriod) {
    const Coord3f rest = m_eye;
    // The second period is close to zero, to show that a tiny divisor neither spoils the position
    // nor keeps the shaking from ending.
    for (const f32 period : {0.1f, 1e-30f}) {
        GmCamShake(100, period, 0.5f);
        Run(0.3f);
        EXPECT_GT(MathLength(m_eye - rest), 1);
        // The eye has moved but its distance to the target has not, so both are shaken together.
        EXPECT_NEAR(GetDistance(), 400, 1);
        Run(0.3f);
        EXPECT_LT(MathLength(m_eye - rest), 1);
    }
}

TEST_F(Camera, FollowsAFocusAndTheEffectsOfSkills) {
    AddOther({300, 0}, "wild");
    GmCamSetFocusAgent(OTHER);
    GmCamActionBegin({.skill = 2504, .levelKey = 0, .effectId = 9, .sourceAgent = 0, .seconds = 0, .startMs = 0});
    Run(3);
    EXPECT_NEAR(DegreesFrom(0, Flat(m_target - m_eye)), 0, 1);

    GmCamSetFocusAgent(OTHER);  // the next controller knows of the effect, too
    Run(1);
    EXPECT_NEAR(m_target.z, AvGetPosition(ANNA).z - 180, 1);
    // No effect 8 was begun; it is the end of 9 that brings the target back over the character.
    GmCamActionEnd(8);
    GmCamActionEnd(9);
    Run(1);
    EXPECT_NEAR(MathLength(Flat(m_target - AvGetPosition(ANNA))), 0, 1);
}

TEST_F(Camera, ComesBackFromEveryOtherModeAsItWas) {
    AddOther({300, 0}, "wild");
    const Coord3f eye = m_eye, target = m_target;
    const f32 pitch = GetPitch();
    const struct {
        u32 mode;
        f32 distance;
    } CASES[] = {{GM_CAM_MODE_ORBIT, 700},  {GM_CAM_MODE_OBSERVE, 700}, {GM_CAM_MODE_OBSERVE_AUTO, 500},
                 {GM_CAM_MODE_VERSUS, 600}, {GM_CAM_MODE_FREE, 400},    {GM_CAM_MODE_OUTPOST, 400}};
    for (const auto& [mode, distance] : CASES) {
        SCOPED_TRACE(mode);
        GmCamSetMode(mode, true);
        // Long enough for the modes that glide or circle to reach their distance.
        Run(16);
        EXPECT_NEAR(GetDistance(), distance, 20);
        GmCamSetMode(mode, false);
        Run(5);
        EXPECT_NEAR(MathLength(m_target - target), 0, 1);
        EXPECT_NEAR(GetDistance(), 400, 1);
        EXPECT_NEAR(GetPitch(), pitch, 1);
        EXPECT_NEAR(DegreesFrom(START_YAW, Flat(target - eye)), GetTurn(), 1);
    }
}

TEST_F(Camera, IsFlownByTheKeyThatWasPressedLast) {
    GmCamSetMode(GM_CAM_MODE_FREE, true);
    Run(1);
    const Coord3f from = m_target, look = MathNormalize(m_target - m_eye);
    // W is pressed while S is still down and takes over; letting go of S then must not stop the
    // flight. X is no flying key and is refused.
    EXPECT_TRUE(GmCamFreeKeyDown('S'));
    EXPECT_TRUE(GmCamFreeKeyDown('W'));
    EXPECT_TRUE(GmCamFreeKeyUp('S'));
    EXPECT_FALSE(GmCamFreeKeyDown('X'));
    Run(0.3f);
    GmCamFreeKeyUp('W');
    Run(1);
    // Speed starts at 50 and grows by 1750 a second: 15 + 78.75 = 93.75 units in 0.3 seconds. The
    // second after the release may add no more than the tolerance.
    EXPECT_NEAR(MathDot(m_target - from, look), 50 * 0.3f + 1750 * 0.3f * 0.3f / 2, 10);
}

TEST_F(Camera, LeavesTheViewAloneWithoutAnybodyToFollow) {
    const auto staysPut = [this] {
        const Coord3f eye = m_eye;
        Run(FRAME);
        return !m_hasView && m_eye == eye;
    };
    GmCamSetMode(GM_CAM_MODE_CINEMATIC, true);  // while none is running
    EXPECT_TRUE(staysPut());
    EXPECT_FALSE(GmCamGetMode(GM_CAM_MODE_CINEMATIC));
    GmCamSetMode(GM_CAM_MODE_OBSERVE, true);
    GmCamSetMarker(3);  // which the server has never told of
    EXPECT_TRUE(staysPut());
    // The reset also forgets the agent, so there is still no view and the look vector is filled
    // with -1. The agent has to be set again below.
    GmCamResetModes();
    EXPECT_TRUE(staysPut());
    EXPECT_EQ(GmCamGetLookVector(true), (Coord3f{-1, -1, -1}));

    GmCamSetAgent(ANNA);
    // Mouse movement before the first update is dropped; taken into account it would turn the view
    // by 0.8 degrees.
    GmCamInput(GM_CAM_INPUT_ROTATE, {10, 10});  // before it knows where it looks
    Run(FRAME);
    EXPECT_NEAR(GetTurn(), 0, 0.1f);
    EXPECT_NEAR(MathLength(CharCliGetCameraDir()), 1, 0.001f);
}

TEST_F(Walking, KeysLeadFromWhereTheCameraLooks) {
    const struct {
        u32 keys[2];
        f32 degrees;
    } CASES[] = {{{CONST_KEY_FORWARD}, 0},
                 {{CONST_KEY_STEP_LEFT}, 90},
                 {{CONST_KEY_FORWARD, CONST_KEY_STEP_RIGHT}, -26.6f},
                 {{CONST_KEY_BACKWARD, CONST_KEY_STEP_LEFT}, 135},
                 {{CONST_KEY_STEP_LEFT, CONST_KEY_STEP_RIGHT}, -90}};
    for (const auto& [keys, degrees] : CASES) {
        for (const u32 key : keys)
            EXPECT_EQ(GmWalkKeyDown(key), key != 0);
        EXPECT_NEAR(DegreesFrom(START_YAW, Walk(0.5f)), degrees, 0.5f);
        for (const u32 key : keys)
            GmWalkKeyUp(key);
        EXPECT_EQ(MathLength(Walk(0.5f)), 0);
        EXPECT_NEAR(GetTurn(), 0, 0.5f);
    }
}

TEST_F(Walking, GoesOnWithFewRequests) {
    GmWalkKeyDown(CONST_KEY_RUN);
    EXPECT_NEAR(MathLength(Walk(4)), 4 * SPEED, 10);
    // Straight on, 200 frames need just three requests; while turning, the limit is one for every
    // two frames.
    EXPECT_EQ(m_run.TakeSentIds().size(), 3u);
    GmWalkKeyDown(CONST_KEY_TURN_LEFT);
    Run(2);
    EXPECT_LE(m_run.TakeSentIds().size(), 50u);
    // Turning on the run speeds up in stages: half a second at 0.425 of the full 120 degrees a
    // second, a quarter at 0.565, a quarter at 0.752, then one second in full. That makes 185
    // degrees, which DegreesFrom reports as -175.
    constexpr f32 TURNED = 120 * (0.5f * 0.425f + 0.25f * 0.565f + 0.25f * 0.752f + 1) - 360;
    GmWalkKeyUp(CONST_KEY_TURN_LEFT);
    EXPECT_NEAR(DegreesFrom(START_YAW, Walk(1)), TURNED, 2);
    EXPECT_NEAR(GetTurn(), TURNED, 2);
}

TEST_F(Walking, TurnsOnTheSpotAndStepsAsideWhileTheMouseLooks) {
    GmWalkKeyDown(CONST_KEY_TURN_RIGHT);
    EXPECT_EQ(MathLength(Walk(0.5f)), 0);
    GmWalkKeyUp(CONST_KEY_TURN_RIGHT);
    Run(1);
    // Half a second gives the full 60 degrees: on the spot there is no slow beginning as there is
    // on the run.
    EXPECT_NEAR(DegreesFrom(START_YAW, AvGetFacing(ANNA)), -60, 1);
    EXPECT_NEAR(GetTurn(), -60, 1);

    // With the right button down the turn key becomes a side step, so he goes 90 degrees left of
    // the view: -60 + 90 = 30. With the left button added, he walks straight where the view
    // points.
    GmWalkSetButtons(FRAME_MOUSE_RIGHT, true);
    GmWalkKeyDown(CONST_KEY_TURN_LEFT);
    EXPECT_NEAR(DegreesFrom(START_YAW, Walk(0.5f)), 30, 1);
    GmWalkKeyUp(CONST_KEY_TURN_LEFT);
    GmWalkMouseBegin();
    EXPECT_NEAR(DegreesFrom(START_YAW, Walk(0.5f)), -60, 1);
}

TEST_F(Walking, DoubleTapsRunOnAndTurnAround) {
    GmWalkSetDoubleTap(true);
    Tap(CONST_KEY_FORWARD);
    // The presses are 0.24 seconds apart here, too slow for a double tap. The third follows the
    // second after 0.14 and counts as one with it, so he runs on with no key held.
    Run(0.2f);
    Tap(CONST_KEY_FORWARD);
    EXPECT_EQ(MathLength(Walk(0.1f)), 0);
    Tap(CONST_KEY_FORWARD);
    EXPECT_NEAR(MathLength(Walk(1)), SPEED, 1);

    // Two quick taps backward end the run and turn him on the spot. The turn may come out as 180
    // or -180, hence the absolute value.
    Tap(CONST_KEY_BACKWARD);
    Tap(CONST_KEY_BACKWARD);
    EXPECT_LT(MathLength(Walk(2)), 3);
    EXPECT_NEAR(std::fabs(GetTurn()), 180, 1);
    EXPECT_FALSE(GmCamGetMode(GM_CAM_MODE_ALIGN));
}

TEST_F(Walking, AHeldKeyDoesNotTakeOverFromAWalkToSomething) {
    GmWalkKeyDown(CONST_KEY_FORWARD);
    Run(0.2f);
    const Coord2f goal = HOME + Coord2f{200, 0};
    GmWalkWalkToPoint({goal.x, goal.y});
    // The key is still down, and yet the walk to the point has to go on.
    Run(0.2f);
    GmWalkKeyUp(CONST_KEY_FORWARD);  // nor does it end that
    Run(2);
    EXPECT_NEAR(MathLength(AgentGetPointXY(ANNA) - goal), 0, 1);
    GmWalkKeyDown(CONST_KEY_FORWARD);
    EXPECT_NEAR(MathLength(Walk(1)), SPEED, 10);
}

TEST_F(Walking, WhoHasBeenPutBackCanGoToTheSamePlaceAgain) {
    const Coord2f goal = HOME + Coord2f{200, 0};
    // The same goal is asked for twice. The second request must go out although it equals the
    // first, or he would stay where the server has put him back.
    for (u32 time = 0; time < 2; ++time) {
        m_run.Receive(AgentMsgPlace{.agentId = ANNA, .point = {HOME.x, HOME.y}});
        GmWalkWalkToPoint({goal.x, goal.y});
        Run(2);
        EXPECT_NEAR(MathLength(AgentGetPointXY(ANNA) - goal), 0, 1);
    }
}

TEST_F(Walking, AClickLeadsToItsPointAndAHeldButtonOn) {
    // Clicks are turned into rays through the picture's current view, so it has to match the
    // camera before each one.
    PictureLookFrom(m_eye, m_target, m_fov);
    GmWalkClickToMove({0.1f, -0.1f});
    Run(0.1f);
    GmWalkMouseUp();
    // The goal is read from the request itself, as the exact point under the click is not known
    // beforehand.
    const auto ask = m_run.TakeSent<CharAskMoveTo>();
    Run(3);
    EXPECT_NEAR(MathLength(AgentGetPointXY(ANNA) - Coord2f{ask.point[0], ask.point[1]}), 0, 1);
    EXPECT_LT(DegreesFrom(START_YAW, AgentGetPointXY(ANNA) - HOME), -10);

    PictureLookFrom(m_eye, m_target, m_fov);
    GmWalkClickToMove({0, -0.1f});
    // The button stays down and the view moves along, so the point under it keeps moving ahead of
    // him.
    for (u32 i = 0; i < 30; ++i) {
        PictureLookFrom(m_eye, m_target, m_fov);
        Run(0.1f);
    }
    EXPECT_NEAR(MathLength(AgentGetVelocity(ANNA)), SPEED, 1);
    GmWalkMouseUp();
    EXPECT_EQ(MathLength(Walk(0.5f)), 0);
    EXPECT_FALSE(GmCamGetMode(GM_CAM_MODE_BEHIND));
}

TEST_F(Walking, AClickLeadsNobodyWhoIsGone) {
    AddOther({100, 0}, "wild");
    m_run.Receive(CharMsgStatus{.agentId = OTHER, .status = CHAR_STATUS_DEAD});
    Run(0.2f);
    m_run.Receive(AgentMsgDestroy{.agentId = ANNA});
    m_run.Forget();
    PictureLookFrom(m_eye, m_target, m_fov);
    GmWalkClickToMove({0.1f, -0.1f});
    GmWalkMouseUp();
    // Going to a dead agent is a walk to a point rather than a follow, so this tries that path
    // without a character, too.
    CoreActionPerformWorld(WORLD_ACTION_GO_TO, OTHER, true);
    EXPECT_TRUE(m_run.TakeSentIds().empty());
}

TEST_F(Walking, AClickOnABridgeLeadsOntoIt) {
    constexpr Coord2f BEFORE_THE_BRIDGE{5445, 6510};
    m_run.Receive(AgentMsgPlace{.agentId = ANNA, .point = {BEFORE_THE_BRIDGE.x, BEFORE_THE_BRIDGE.y}});
    // 200 degrees to the left, to bring the bridge into view.
    GmCamInput(GM_CAM_INPUT_ROTATE, {-2500, 0});
    Run(2);
    m_run.TakeSentIds();
    Draw();  // only what is drawn can be pointed at
    for (const f32 y : {-0.15f, -0.1f, 0.0f, 0.05f}) {
        PictureLookFrom(m_eye, m_target, m_fov);
        const auto board = GmWalkPickGround({0, y});
        // A plane other than zero means the bridge and not the ground below it. The request must
        // carry the same plane and the very same point.
        ASSERT_TRUE(board && board->plane);
        GmWalkClickToMove({0, y});
        GmWalkMouseUp();
        const auto ask = m_run.TakeSent<CharAskMoveTo>();
        EXPECT_EQ(ask.plane, board->plane);
        EXPECT_EQ((Coord2f{ask.point[0], ask.point[1]}), (Coord2f{board->x, board->y}));
    }
}

TEST_F(Walking, AClickOnAHouseOrATreeDoesNotLeadFarBehindIt) {
    constexpr Coord2f AMONG_THE_HOUSES{6300, 5500};
    constexpr f32 REACH = 25000, FAR_BEHIND = 500;
    u32 clicks = 0, led = 0;
    for (u32 view = 0; view < 3; ++view) {
        m_run.Receive(AgentMsgPlace{.agentId = ANNA, .point = {AMONG_THE_HOUSES.x, AMONG_THE_HOUSES.y}});
        // The turns add up, so the three views look 60, 120 and 180 degrees to the right of the
        // start.
        GmCamInput(GM_CAM_INPUT_ROTATE, {750, 0});
        Run(1);
        Draw();  // only what is drawn can be pointed at
        PictureLookFrom(m_eye, m_target, m_fov);
        // Walks over the screen in rows of thirteen points, 0.15 apart, from left to right and
        // then one row on.
        for (Coord2f at{-0.9f, -0.7f}; at.y < 0.8f;
             at = at.x < 0.8f ? at + Coord2f{0.15f, 0} : Coord2f{-0.9f, at.y + 0.15f}) {
            const Coord3f start = GrTransformUnproject(at.x, at.y, false);
            const Coord3f direction = MathNormalize(GrTransformUnproject(at.x, at.y, true) - start);
            f32 distance = REACH;
            u32 prop;
            // The distance to the ground is handed on to the search for props, which leaves in it
            // how far the thing hit is. Points without a prop are skipped, as they say nothing
            // about houses and trees.
            MapQueryTerrainIntersect(start, direction, &distance);
            if (!MapPropFindAt(start, direction, &distance, &prop)) continue;
            // A walk to a point nearby comes between two clicks, and its own request is forgotten,
            // so that what is taken below belongs to the click.
            GmWalkWalkToPoint({AMONG_THE_HOUSES.x + at.x, AMONG_THE_HOUSES.y});
            m_run.Forget();
            GmWalkClickToMove(at);
            GmWalkMouseUp();
            const auto ask = m_run.TakeSent<CharAskMoveTo>();
            ++clicks;
            // Adds one for each click that leads to within 500 units of the spot hit.
            led += MathLength(Coord2f{ask.point[0], ask.point[1]} - Flat(start + direction * distance)) < FAR_BEHIND;
        }
    }
    EXPECT_GT(clicks, 100u);
    EXPECT_GT(led, clicks * 95 / 100);  // of the rest, some cover the character
}

TEST_F(Walking, TheStickLeadsAsOnTheScreenAndTheCameraDriftsBehind) {
    // Pulled straight back, he walks towards the eye and the view stays as it is; only a stick
    // held sideways makes the camera drift after him.
    GmWalkSetStick({0, -1});
    EXPECT_NEAR(std::fabs(DegreesFrom(START_YAW, Walk(1))), 180, 1);
    EXPECT_NEAR(GetTurn(), 0, 0.5f);
    GmWalkSetStick({0.5f, 0});
    Run(1);
    EXPECT_LT(GetTurn(), -30);
    GmWalkSetStick({});
    Run(FRAME);
    const f32 turn = GetTurn();
    EXPECT_EQ(MathLength(Walk(1)), 0);
    EXPECT_NEAR(GetTurn(), turn, 2);
}

TEST_F(Actions, AreListedWithTheDefaultFirst) {
    using List = std::vector<u32>;
    // These identifiers are consecutive: world actions are numbered from CORE_ACTION_WORLD_FIRST
    // on.
    constexpr u32 GO = CORE_ACTION_WORLD_FIRST + 1, TALK = GO + 1, CALL = CORE_ACTION_CALL_TARGET;
    const auto list = [](u32 agentId) {
        const TArray<u32> actions = CoreActionGetList(agentId);
        return List(actions.begin(), actions.end());
    };
    AddOther({100, 0}, "cnon");
    AddOther({200, 0}, "wild", OTHER + 1);
    // A friendly agent is talked to by default, while a hostile one can only be walked to or
    // called. Oneself can only be called, and an unknown agent gives an empty list.
    EXPECT_EQ(list(OTHER), (List{TALK, GO, CALL}));
    EXPECT_EQ(list(OTHER + 1), (List{GO, CALL}));  // with bare hands
    EXPECT_EQ(list(ANNA), List{CALL});
    EXPECT_EQ(list(99), List{});

    m_run.Forget();
    CoreActionPerformWorld(WORLD_ACTION_GO_TO, OTHER + 1, true);
    EXPECT_EQ(m_run.TakeSent<CharAskFollow>().agentId, OTHER + 1);
    m_run.Receive(CharMsgStatus{.agentId = OTHER + 1, .status = CHAR_STATUS_DEAD});
    Run(0.2f);
    m_run.Forget();
    CoreActionPerformWorld(WORLD_ACTION_GO_TO, OTHER + 1, true);
    // The dead agent lies at 200 and the walk ends 50 short of it.
    EXPECT_EQ(m_run.TakeSent<CharAskMoveTo>().point[0], HOME.x + 150) << "beside him";

    m_run.Receive(CharMsgStatus{.agentId = ANNA, .status = CHAR_STATUS_DEAD});
    Run(0.2f);
    // Once the character is dead, nothing that needs walking is left.
    EXPECT_EQ(list(OTHER), List{CALL});
}

TEST_F(Actions, AreOfferedNearbyAndWithdrawnALittleFartherAway) {
    std::vector<UiMsgProximity> offered;
    // Keeps a running list of the offers, adding and removing as the messages tell.
    m_run.m_onUiMsg = [&](u32 uiMsg, const void* msg, void*) {
        if (uiMsg == UI_MSG_PROXIMITY_ADDED) offered.push_back(*static_cast<const UiMsgProximity*>(msg));
        if (uiMsg == UI_MSG_PROXIMITY_REMOVED) std::erase(offered, *static_cast<const UiMsgProximity*>(msg));
    };
    AddOther({500, 0}, "cnon");
    // The hostile agent stands within reach all the time and must never be counted.
    AddOther({50, 0}, "wild", OTHER + 1);
    const struct {
        f32 distance;
        std::size_t count;
    } STEPS[] = {{150, 0}, {130, 1}, {150, 1}, {160, 0}, {130, 1}};
    for (const auto& [distance, count] : STEPS) {
        m_run.Receive(AgentMsgPlace{.agentId = OTHER, .point = {HOME.x + distance, HOME.y}});
        Run(1);
        ProximityUpdate(0.2f);
        ASSERT_EQ(offered.size(), count) << distance;
    }
    EXPECT_EQ(offered[0], (UiMsgProximity{OTHER, WORLD_ACTION_INTERACT}));
    ProximityClear();
    EXPECT_TRUE(offered.empty());
    // The handler refers to the local list, and the fixture's destructor clears the offers again
    // after that list is gone.
    m_run.m_onUiMsg = {};
}
