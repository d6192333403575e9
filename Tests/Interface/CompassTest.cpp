#include "Windows/Compass/Compass.h"

#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharWire.h"
#include "Game/Mission/MsCli.h"
#include "GameView/GmView.h"
#include "Interface/Hands.h"
#include "Interface/InGame.h"
#include "Interface/LateFile.h"
#include "Map/MapApi.h"
#include "Realm/Game/Companions.h"
#include "Text/ConstMission.h"
#include "Text/ConstWorldMap.h"
#include "Windows/Compass/CompassFlag.h"
#include "Windows/Compass/CompassMap.h"
#include "Windows/Compass/CompassMarker.h"
#include "Windows/Compass/CompassStrokes.h"
#include "Windows/Compass/CompassTarget.h"
#include "Windows/Core/GmCam.h"

namespace {

void ExpectNear(Coord2f point, Coord2f expected, f32 tolerance = 0.01f) {
    EXPECT_LE(UiLength(point - expected), tolerance) << point.x << ", " << point.y;
}

TEST(Compass, TheLookDirectionPointsUp) {
    CompassView view{.rect = {0, 10, 100, 110}, .centre = {1000, 2000}};
    ExpectNear(view.WorldToFrame({1000, 6500}, COMPASS_RADIUS), {50, 100.625f});
    view.rotation = {1, 0};  // east is up, so south is to the right
    ExpectNear(view.WorldToFrame({3250, 2000}, COMPASS_RADIUS), {50, 80.3125f});
    ExpectNear(view.WorldToFrame({1000, -7000}, COMPASS_INNER_RADIUS), {87.5f, 60});
    view.rotation = {0.6f, -0.8f};
    ExpectNear(view.FrameToWorld(view.WorldToFrame({-500, 3100}, COMPASS_RADIUS)), {-500, 3100});
    EXPECT_TRUE(view.Contains({50, 20}));
    EXPECT_FALSE(view.Contains({50, 19}));
}

TEST(Compass, MarkersFadeTowardsTheMiddle) {
    for (const auto& [distance, alpha] : {std::pair{0.0f, 0}, {0.05f, 77}, {0.2f, 158}, {0.37f, 175}, {0.8f, 191}})
        EXPECT_EQ(static_cast<i32>(CompassMarkerGetAlpha(distance)), alpha) << distance;
}

// ---- Drawings ----

class CompassStrokes : public testing::Test {
protected:
    using Knots = std::vector<Coord2i>;
    using Sent = std::vector<std::pair<u32, Knots>>;

    CompassStrokes() { s_sent.clear(); }
    static Sent TakeSent() { return std::exchange(s_sent, {}); }
    std::vector<u32> GetAlphas(u32 now) {
        std::vector<u32> alphas;
        strokes.ForEachLine({.rect = {0, 0, 100, 100}, .centre = {}}, now, [&](auto knots) {
            for (const auto& knot : knots)
                alphas.push_back(knot.color >> 24);
        });
        return alphas;
    }

    static inline Sent s_sent;
    CCompassStrokes strokes{
        [](u32 id, std::span<const Coord2i> knots) { s_sent.emplace_back(id, Knots(knots.begin(), knots.end())); }};
};

TEST_F(CompassStrokes, AClickTravelsAsOnePointAndBecomesAPing) {
    strokes.Begin({960, -190}, 1000);
    EXPECT_TRUE(strokes.End({960, -190}));
    strokes.Begin({}, 1010);  // too early: the click isn't sent yet
    EXPECT_FALSE(strokes.End({}));
    strokes.Advance(249);
    EXPECT_EQ(TakeSent(), Sent{});
    strokes.Advance(1);
    EXPECT_EQ(TakeSent(), (Sent{{7, {{10, -2}}}}));
    EXPECT_TRUE(strokes.Receive(2, 7, Knots{{10, -2}}, 1300));
    EXPECT_TRUE(GetAlphas(1400).empty());
}

TEST_F(CompassStrokes, ALineIsSampledAndSentInPartsThatFit) {
    strokes.Begin({}, 0);
    for (u32 i = 1; i <= 40; ++i)  // every second move is a sample
        strokes.Move({48.0f * static_cast<f32>(i), 0}, 15 * i);
    EXPECT_FALSE(strokes.End({96 * 30, 0}));
    strokes.Advance(600);
    const Sent sent = TakeSent();
    ASSERT_EQ(sent.size(), 2u);
    EXPECT_EQ(sent[0].second.size(), 16u);
    EXPECT_EQ(sent[0].second[0], (Coord2i{0, 0}));
    EXPECT_EQ(sent[1], (Sent::value_type{7, {{16, 0}, {17, 0}, {18, 0}, {19, 0}, {20, 0}, {30, 0}}}));
}

TEST_F(CompassStrokes, AReceivedLineAppearsPointByPointAndFadesOldestFirst) {
    constexpr u32 NOW = 0xFFFFFFE0;  // the clock wraps meanwhile
    EXPECT_FALSE(strokes.Receive(2, 0, Knots{{0, 0}, {1, 0}, {2, 0}}, NOW));
    EXPECT_EQ(GetAlphas(NOW + 35), (std::vector<u32>{255, 101, 0}));
    strokes.Advance(2500);
    EXPECT_FALSE(strokes.Receive(2, 0, Knots{{3, 0}}, NOW + 2500));  // no ping: the line goes on
    EXPECT_EQ(GetAlphas(NOW + 2600), (std::vector<u32>{191, 191, 191, 255}));
    strokes.Advance(2600);
    EXPECT_TRUE(GetAlphas(NOW + 5100).empty());  // one point is no line
    strokes.Advance(2600);
    EXPECT_TRUE(strokes.Receive(2, 0, Knots{{3, 0}}, NOW + 7700));
}

// ---- In the game ----

using CompassDeathTest = InGameDeathTest;

FrameId GetCompass() {
    return FrameGetChild(GetGameView(), CONTROL_COMPASS);
}

u32 GetArmed() {
    u32 flag = 0;
    FrameSendMsg(GetCompass(), COMPASS_MSG_GET_ARMED, {}, &flag);
    return flag;
}

Coord2f GetScreenPoint(Coord2f part) {  // in widths of the compass, from its lower left corner
    Size2f size;
    FrameGetGeometry(GetCompass(), nullptr, &size);
    return FrameMapPoint(GetCompass(), part * size.width, FRAME_ROOT);
}

void Click(Coord2f part) {
    DragMouse(GetScreenPoint(part), GetScreenPoint(part));
}

Coord2f GetPlayerPoint() {
    return AgentGetPointXY(CharCliAgentGetControlled());
}

constexpr Coord2f MIDDLE{0.5f, 0.6f};
constexpr Coord2f BUTTON_PARTY{0.34f, 0.11f}, BUTTON_HERO_1{0.46f, 0.08f}, BUTTON_HERO_2{0.58f, 0.08f};
constexpr Coord2f BUTTON_CLEAR{0.82f, 0.22f};

TEST_F(CompassDeathTest, AClickPingsWhatLiesThereAndTheCornersLetItThrough) {
    static std::optional<CharAskStroke> s_stroke;
    Play({Do([] {
              u32 element;
              EXPECT_NE(FrameHitTest(GetScreenPoint({0.05f, 0.15f}), FRAME_MOUSE_LEFT, &element), GetCompass());
              Click(MIDDLE + Coord2f{0, COMPASS_RADIUS / 2});
          }),
          Until("it is sent", [] { return (s_stroke = TakeSent<CharAskStroke>()).has_value(); }), Do([] {
              const Coord3f look = GmCamGetLookVector(false);
              const u32 knot = s_stroke->knotData[0];
              EXPECT_EQ(s_stroke->knotCount, 1u);
              ExpectNear(CompassCanvasUnpackPoint({static_cast<i16>(knot), static_cast<i16>(knot >> 16)}),
                         GetPlayerPoint() + MathNormalize(Coord2f{look.x, look.y}) * (COMPASS_RANGE / 2), 150);
              ClientReceive(CharMsgQuest{.quest = 9, .marker = {4300, 8700}});
              EXPECT_TRUE(FrameGetChild(GetCompass(), COMPASS_CHILD_QUEST_EFFECT));
          }),
          Until("the highlight is over", [] { return !FrameGetChild(GetCompass(), COMPASS_CHILD_QUEST_EFFECT); })});
}

TEST_F(CompassDeathTest, FlagsAreArmedPlacedAndCleared) {
    const auto pressKey = [](u32 flag) { FrameSendMsg(GetCompass(), COMPASS_MSG_SELECT_FLAG, flag); };
    Play({Do([] { CompanionHire(GetRealmPlayer(), *GetRealm().world.FindHero(3)); }),
          Until("the hero", [] { return CompassIsFlagAvailable(1); }),
          Do([] {}),

          Do([] { Click(BUTTON_HERO_2); }),
          Do([] { EXPECT_EQ(GetArmed(), COMPASS_FLAG_NONE); }),
          Do([] { Click(BUTTON_HERO_1); }),
          Do([] {
              EXPECT_EQ(GetArmed(), 1u);
              Click(BUTTON_PARTY);
          }),
          Do([] {
              EXPECT_EQ(GetArmed(), COMPASS_FLAG_PARTY);
              Click(MIDDLE + Coord2f{0.1f, 0.1f});
              EXPECT_EQ(GetArmed(), COMPASS_FLAG_NONE);
          }),
          Until("the party's flag", [] { return CompassIsFlagPlaced(COMPASS_FLAG_PARTY); }),
          Do([] {
              Click(BUTTON_PARTY);
              Click(BUTTON_PARTY);
          }),
          Until("a double click takes it away", [] { return !CompassIsFlagPlaced(COMPASS_FLAG_PARTY); }),
          Do([] {
              EXPECT_EQ(GetArmed(), COMPASS_FLAG_NONE);
              Click(BUTTON_PARTY);
          }),
          Do([] { Click(MIDDLE); }),
          Until("it is back", [] { return CompassIsFlagPlaced(COMPASS_FLAG_PARTY); }),

          Do([] { Click(BUTTON_PARTY); }, 4),
          Do([] {
              EventMouse press = MakeMouseEvent(GetScreenPoint(BUTTON_PARTY), 0, true);
              press.flags = EVENT_MOUSE_DOUBLE_CLICK;
              MouseOnDownEvent(press);
              MouseOnUpEvent(MakeMouseEvent(GetScreenPoint(BUTTON_PARTY), 0, false));
          }),
          Until("a slower one, too", [] { return !CompassIsFlagPlaced(COMPASS_FLAG_PARTY); }),

          Do([=] { pressKey(1); }),
          Until("the key arms", [] { return GetArmed() == 1; }),
          Do([] {}),
          Do([] {
              const Size2f screen = FrameGetScreenSize();
              DragMouse({screen.width / 2, screen.height / 3}, {screen.width / 2, screen.height / 3});
          }),
          Until("the flag in the world", [] { return CompassIsFlagPlaced(1); }),
          Do([] {
              const MarkerPoint flag = CompassGetFlagPoint(1);
              ExpectNear({flag.x, flag.y}, GetPlayerPoint(), 1500);
              PointAt(GetScreenPoint(BUTTON_HERO_1));
          }),
          Do(
              [] {
                  EXPECT_TRUE(FrameHasTip(GetCompass()));
                  ClientReceive(CharMsgQuest{.quest = 9, .marker = {4300, 6700}});
                  ClientReceive(CharMsgPing{.x = 55, .y = 40, .color = 0xFFFF0000});
                  ClientReceive(CharMsgMarker{.marker = 1, .point = {9000, 9000}, .flags = 3, .iconFileId = 191406});
                  ClientReceive(
                      CharMsgStroke{.sender = 2, .knotCount = 4, .knots = {0x280050, 0x300058, 0x380054, 0x3C0060}});
              },
              8),
          Do([=] {
              pressKey(1);
              pressKey(1);
          }),
          Until("two presses take it away", [] { return !CompassIsFlagPlaced(1); }),
          Do([] {
              EXPECT_EQ(GetArmed(), COMPASS_FLAG_NONE);
              Click(BUTTON_CLEAR);
          }),
          Until("all are gone", [] { return !CompassIsAnyFlagPlaced(); })},
         {.mapId = 1});
}

TEST_F(CompassDeathTest, AFlagIsNotPlacedThroughTheWorldMap) {
    Play({Do([] { CompanionHire(GetRealmPlayer(), *GetRealm().world.FindHero(3)); }),
          Until("the hero", [] { return CompassIsFlagAvailable(1); }), Do([] {}),
          Do([] { FrameSendMsg(GetCompass(), COMPASS_MSG_SELECT_FLAG, 1); }),
          Until("the key arms", [] { return GetArmed() == 1; }), Do([] {}), Do([] { PressKey('M'); }, 20), Do([] {
              DragMouse({300, 400}, {300, 400});
              EXPECT_FALSE(TakeSent<CharAskHeroFlag>());
              EXPECT_EQ(GetArmed(), COMPASS_FLAG_NONE);
          })},
         {.mapId = 1});
}

TEST_F(CompassDeathTest, TheMapWindowHoldsTheSameHoweverItGotThere) {
    Play({Do([] {
        CompassMapWindow walked(MapGetRect()), fresh(MapGetRect());
        EXPECT_TRUE(walked.Follow({1500, 11000}));
        EXPECT_FALSE(walked.Follow({1510, 11000}));
        const u64 pattern = walked.GetBlock({-32, -32});
        EXPECT_NE(walked.GetBlock({0, 0}), pattern);
        for (const Coord2f centre : {Coord2f{4000, 9000}, {1e30f, 0}, {9000, 7000}, {6144, 6144}})
            walked.Follow(centre);
        fresh.Follow({6144, 6144});
        for (i32 block = 0; block < 32 * 32; ++block) {
            const Coord2i texel{block % 32 * 4, block / 32 * 4};
            ASSERT_EQ(walked.GetBlock(texel), fresh.GetBlock(texel));
        }
    })});
}

// On a slow line the picture of the land comes after the player.
std::vector<GameStep> SeeLateLand() {
    static std::optional<CLateFile> s_picture;
    static std::optional<CompassMapWindow> s_early;
    static std::vector<u64> s_before;
    constexpr Coord2f CENTRE{6144, 6144};
    const auto getBlocks = [](const CompassMapWindow& window) {
        std::vector<u64> blocks;
        for (i32 block = 0; block < 32 * 32; ++block)
            blocks.push_back(window.GetBlock({block % 32 * 4, block / 32 * 4}));
        return blocks;
    };
    return {
        Do([=] {
            s_early.emplace(MapGetRect());
            const Rect4i placement = CompassGetPlacement();
            const Coord2f texel = s_early->ToTexels(CENTRE);
            const Coord2u chunk{(static_cast<u32>(placement.left) + static_cast<u32>(texel.x)) / CONST_WORLD_CHUNK_SIZE,
                                (static_cast<u32>(placement.top) + static_cast<u32>(texel.y)) / CONST_WORLD_CHUNK_SIZE};
            const u32 ownPicture = ConstMissionGetData(MissionCliGetMapId()).minimap;
            s_picture.emplace(ownPicture
                                  ? ownPicture
                                  : ExtractArchiveFileId(ConstWorldMapGetChunkFile(MissionCliGetMapWorld(), chunk)));
            s_early.emplace(MapGetRect());
            EXPECT_TRUE(s_early->Follow(CENTRE));
            EXPECT_FALSE(s_early->Follow(CENTRE));
            s_before = getBlocks(*s_early);
        }),
        Do([] { s_picture->Come(); }), Until("the land", [=] { return s_early->Follow(CENTRE); }), Do([=] {
            CompassMapWindow late(MapGetRect());
            late.Follow(CENTRE);
            EXPECT_EQ(getBlocks(*s_early), getBlocks(late));
            EXPECT_NE(getBlocks(*s_early), s_before);
            s_early.reset();
        })};
}
TEST_F(CompassDeathTest, ALatePictureOfTheWorldIsShown) {
    Play(SeeLateLand(), {.canLoseFiles = true});
}
TEST_F(CompassDeathTest, ALatePictureOfTheMapIsShown) {
    Play(SeeLateLand(), {.mapId = 2, .canLoseFiles = true});
}

TEST_F(CompassDeathTest, MarkersAreFoundWhereTheLandIsExplored) {
    Play({Do([] {
        ClientReceive(CharMsgExplored{.width = 128, .height = 64, .wordCount = 256});  // none of what the realm told
        constexpr u32 ALWAYS = MAP_MARKER_SHOWN | MAP_MARKER_UNEXPLORED;
        const auto add = [](u32 id, f32 x, u32 flags) {
            ClientReceive(CharMsgMarker{.marker = id, .point = {x, 100}, .flags = flags, .iconFileId = 191406});
        };
        for (u32 id = 1; id <= 17; ++id)  // more than a page of icons
            add(id, 100 * static_cast<f32>(id), ALWAYS);
        add(20, 5000, MAP_MARKER_UNEXPLORED);
        add(21, 7000, MAP_MARKER_SHOWN);
        add(22, -1e6f, MAP_MARKER_SHOWN);  // beyond the grid
        for (const u32 noFile : {1u, 0x80000001u, ~0u})
            ClientReceive(CharMsgMarker{.marker = 23, .point = {0, 9000}, .flags = ALWAYS, .iconFileId = noFile});

        CompassMarker markers;
        markers.Update({.rect = {0, 0, 100, 100}, .centre = {1700, 100}});
        EXPECT_EQ(markers.Hit({54, 50}), 17u);
        EXPECT_EQ(markers.Hit({55, 50}), 0u);
        EXPECT_EQ(markers.Near({1210, 400}), 12u);
        EXPECT_EQ(markers.Near({5000, 100}), 0u);
        EXPECT_EQ(markers.Near({7000, 100}), 0u);

        // Its cell is (58, 31).
        ClientReceive(
            CharMsgExplored{.width = 128, .height = 64, .firstWord = 125, .wordCount = 1, .words = {1 << 26}});
        markers.RefreshVisibility();
        EXPECT_EQ(markers.Near({7000, 100}), 21u);
        ClientReceive(CharMsgMarkerGone{.marker = 21});
        EXPECT_EQ(markers.Near({7000, 100}), 0u);
    })});
}

}  // namespace
