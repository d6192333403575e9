#include "Game/Agent/AgentWire.h"
#include "Game/Char/CharWire.h"
#include "Game/Mission/MsCli.h"
#include "GameView/GmViewInternal.h"
#include "Interface/Hands.h"
#include "Interface/InGame.h"
#include "Interface/LateFile.h"
#include "Text/ConstMapIcons.h"
#include "Text/ConstWorldMap.h"
#include "Text/TextApi.h"
#include "View/AvFootprint.h"
#include "Windows/Core/GmContext.h"
#include "Windows/WorldMap/GmMapLocationImages.h"
#include "Windows/WorldMap/GmMapView.h"
#include "Windows/WorldMap/GmMapWindow.h"
#include "Windows/WorldMap/GmMapWorld.h"

namespace {

constexpr u32 LANDING = 0, HOLLOW = 1;

// ---- Without a game ----

TEST(WorldMap, AViewStaysInsideItsBoundsOrInTheirMiddle) {
    const MapArea bounds{{100, 0}, {500, 80}};
    EXPECT_EQ(bounds.ClampCentre({0, 0}, {200, 100}), (Coord2f{200, 40}));
    EXPECT_EQ(bounds.ClampCentre({900, 70}, {200, 20}), (Coord2f{400, 70}));
}

TEST(WorldMap, FogThinsOutAroundWhatIsExplored) {
    const u32 rows[] = {0b0111, 0b0111, 0b0111 | 1 << 10, 0};
    const MapExploration exploration{{32, 4}, rows};
    EXPECT_EQ(exploration.GetBlockAlpha({1, 1}), ~u64{});
    EXPECT_EQ(exploration.GetBlockAlpha({10, 2}), 0x3333333333333333u);
    EXPECT_EQ(exploration.GetBlockAlpha({3, 1}), 0x1357135713571357u);  // falls to the right
    EXPECT_EQ(exploration.GetBlockAlpha({6, 1}), 0u);
    for (const Coord2i outside : {Coord2i{-1, 0}, {32, 0}, {0, -1}, {0, 4}})
        EXPECT_FALSE(exploration.IsExplored(outside));
}

TEST(WorldMap, TheFrontierRunsMidwayWithEachStripOnItsOwnSide) {
    CMapFrontierField field;
    EXPECT_TRUE(field.SetControlPoint(1, 0, {0, 0}));
    EXPECT_TRUE(field.BuildStrips(0).indices.empty());
    EXPECT_TRUE(field.SetControlPoint(2, 1, {100, 0}));  // the line lies exactly on the raster
    EXPECT_FALSE(field.SetControlPoint(2, 1, {100, 0}));
    for (const u32 kind : {0u, 1u}) {
        const auto [vertices, indices] = field.BuildStrips(kind);
        ASSERT_FALSE(indices.empty());
        for (u32 i = 0; i < vertices.size(); ++i) {
            EXPECT_NEAR(vertices[i].position.x, i % 2 ? 50 : kind ? 82 : 18, 0.5f);
            EXPECT_LE(std::fabs(vertices[i].position.y), 125);  // further out it can't be seen
        }
    }
    EXPECT_TRUE(field.SetControlPoint(2, MAP_FACTION_NONE, {}));
    EXPECT_TRUE(field.BuildStrips(0).indices.empty());
}

TEST(WorldMap, AFrontierClosesAroundAnEnclosedPlace) {
    CMapFrontierField field;
    u32 mission = 0;
    field.SetControlPoint(mission, 0, {});
    for (const Coord2f position : {Coord2f{210, 0}, {-210, 0}, {0, 210}, {0, -210}})
        field.SetControlPoint(++mission, 1, position);
    const std::vector<CMapFrontierField::Chain> chains = field.BuildChains(0);
    ASSERT_EQ(chains.size(), 1u);
    EXPECT_GT(chains[0].size(), 8u);
    EXPECT_EQ(chains[0].front().position, chains[0].back().position);
}

TEST(WorldMap, APlaceShowsItsKindAndWhatWasDoneThere) {
    const struct {
        MapLocation place;
        bool isCompact;
        const char* hovered;  // list.image, with * when it pulses
    } cases[] = {
        {{.world = 1, .type = 13}, false, "13.1 "},
        {{.mission = 7, .world = 2, .type = 13}, true, "1.7 "},
        {{.mission = 7, .world = 0, .type = 5}, true, "1.2 2.2* "},
        {{.world = 0, .type = 10}, true, ""},
        {{.world = 0, .type = 5}, false, "7.1 8.0* "},
        {{.world = 1, .type = 5, .isHardMode = true, .isComplete = true, .hasPrimary = true}, false, "53.0 52.0 55.1 "},
        {{.world = 2, .type = 6, .isHeld = true}, false, "16.1 shield emblem 17.0* "},
        {{.world = 2, .type = 13}, false, "23.1 "},
        {{.world = 4, .type = 5, .completion = 2}, false, "30.1 31.0 32.0 "},
        {{.world = 5, .type = 5, .isHardMode = true, .completion = 3}, false, "52.0 53.0 54.0 55.1 "},
        {{.world = 4, .type = 18, .isHardMode = true}, false, "57.0 "},
        {{.world = 5, .type = 18}, false, "missing "},
        {{.world = 4, .type = 2, .isHardMode = true}, false, "49.1 "},
        {{.world = 4, .flags = MISSION_PORT}, true, "4.1 "},
        {{.mission = 383, .flags = MISSION_STANDS_FOR_SUCCESSOR}, true, "27.0 28.1 "},
        {{.world = 6, .type = 13}, false, "missing "},
    };
    for (const auto& [place, isCompact, hovered] : cases) {
        std::string images;
        for (const ImageToken& token : MapLocationChooseImages(place, isCompact, true)) {
            const std::string names[] = {"shield", "emblem", "missing",
                                         std::to_string(token.imageListIndex) + "." + std::to_string(token.imageIndex)};
            images += names[token.imageTokenType] + (token.pulses ? "* " : " ");
            if (token.imageTokenType != IMAGE_TOKEN_TYPE_IMAGE_LIST) continue;
            EXPECT_LT(token.imageIndex, ConstMapIconGetLists()[token.imageListIndex].GetImageCount());
        }
        EXPECT_EQ(images, hovered);
    }
}

// ---- In the game ----

using WorldMapDeathTest = InGameDeathTest;

FrameId WorldMap() {
    return FrameGetChild(GetGameView(), CONTROL_WORLD_MAP);
}
FrameId Place(u32 mission) {
    return FrameGetChild(WorldMap(), WORLD_MAP_CHILD_FIRST_PLACE + static_cast<i32>(mission));
}
FrameId Info() {
    return FrameGetChild(WorldMap(), WORLD_MAP_CHILD_INFO);
}
FrameId Window() {
    return DialogGetFrame(GetGameView(), DLG_MAP_WINDOW);
}
MapArea Visible(FrameId id) {
    static_assert(u32{MAP_WINDOW_MSG_GET_VISIBLE} == WORLD_MAP_MSG_GET_VISIBLE);
    MapArea area;
    FrameSendMsg(id, WORLD_MAP_MSG_GET_VISIBLE, {}, &area);
    return area;
}
Coord2f PlayerPoint() {
    return GmMapGetAgentPoint(GmMapGetCurrentMapRect(), CharCliAgentGetControlled());
}
bool IsCentredOnPlayer(FrameId id) {
    return MapDistanceSq(Visible(id).Centre(), PlayerPoint()) < 1;
}
void TurnWheel(FrameId id, f32 notches) {
    EventMouse event = MakeMouseEvent(GetMiddle(id), 0, false);
    event.wheel = 120 * notches;
    PointAt(GetMiddle(id));
    MouseOnWheelEvent(event);
}
GameStep UntilCovered() {
    return Until("the map covers the game", [] { return g_gmView.Has(GM_VIEW_FLAG_WORLD_MAP); });
}

TEST_F(WorldMapDeathTest, ThePlayerLooksAroundAndTravelsToTheLanding) {
    static MapArea s_before;
    Play({Do([] { PressKey('M'); }), UntilCovered(), Do([] {
              EXPECT_TRUE(IsCentredOnPlayer(WorldMap()));
              EXPECT_LT(
                  MapDistanceSq(GetMiddle(FrameGetChild(WorldMap(), WORLD_MAP_CHILD_ARROW)), GetMiddle(WorldMap())), 4);
              s_before = Visible(WorldMap());
              DragMouse({100, 100}, {80, 130});
          }),
          Do([] {
              EXPECT_LT(MapDistanceSq(Visible(WorldMap()).min, s_before.min + Coord2f{20, 30}), 2);
              ClickOn(Place(HOLLOW));
              EXPECT_FALSE(Info());  // nobody travels into the open country
              ClickOn(Place(LANDING));
              ASSERT_TRUE(Info());
          }),
          Shot("WorldMap"), Do([] { ClickOn(FrameGetChild(Info(), 2)); }),
          Until("she is there", [] { return MissionCliGetMapId() == LANDING && CInGame::IsInGame(); }),
          Do([] { EXPECT_FALSE(WorldMap()); })},
         {.mapId = HOLLOW});
}

TEST_F(WorldMapDeathTest, OnlyUnlockedPlacesAreShown) {
    Play({Do([] {
              ClientReceive(CharMsgMapBits{.unlockedCount = 1, .unlocked = {1 << HOLLOW}});
              EXPECT_EQ(MapGetMissionDisplayFlags(HOLLOW), MAP_DISPLAY_MARKER);
              EXPECT_TRUE(MapGetPortList(1).empty());
              PressKey('M');
          }),
          Do([] {
              EXPECT_TRUE(Place(HOLLOW));
              EXPECT_FALSE(Place(LANDING));
              PressKey(KEY_ESCAPE);
          }),
          Until("it closes", [] { return !WorldMap(); })});
}

TEST_F(WorldMapDeathTest, ALargeWorldZoomsByClickAndByWheel) {
    static const MapArea s_world = MapArea::Of(ConstWorldGetData(WORLD_OF_THE_VALLEY).rect);
    static constexpr Coord2f CLICKED{300, 400};  // where no place is
    Play({Do([] { PressKey('M'); }), UntilCovered(), Do([] { DragMouse(CLICKED, CLICKED); }),
          Until("all is seen", [] { return Visible(WorldMap()).Size().y > s_world.Size().y - 0.01f; }), Do([] {}, 20),
          Do([] { DragMouse(CLICKED, CLICKED); }),
          Until("a region is seen", [] { return Visible(WorldMap()).Size().y < FrameGetScreenSize().height + 0.01f; }),
          Do([] {
              const Size2f screen = FrameGetScreenSize();
              const Coord2f clicked =
                  s_world.Centre() +
                  MapFlip(CLICKED - Coord2f{screen.width, screen.height} * 0.5f) * (s_world.Size().y / screen.height);
              EXPECT_LT(MapDistanceSq(Visible(WorldMap()).Centre(), clicked), 4);
              TurnWheel(WorldMap(), -1);
          }),
          Until("all is seen again", [] { return Visible(WorldMap()).Size().y > s_world.Size().y - 0.01f; }),
          Do([] { TurnWheel(WorldMap(), 1); }, 20), Until("a region is seen again", [] {
              return Visible(WorldMap()).Size().y < FrameGetScreenSize().height + 0.01f;
          })});
}

TEST_F(WorldMapDeathTest, AClickOnTheLandDismissesTheTravelDialog) {
    static constexpr u32 PORT = 8;
    static constexpr Coord2f LAND{300, 200};  // beside the dialog, too
    static const auto s_isWhole = [] { return Visible(WorldMap()).Size().y > 2 * FrameGetScreenSize().height; };
    Play({Do([] { PressKey('M'); }), UntilCovered(), Do([] { DragMouse(LAND, LAND); }), Until("all is seen", s_isWhole),
          Do([] {}, 20), Do([] {
              ClickOn(Place(PORT));
              EXPECT_TRUE(Info());
              DragMouse(LAND, LAND);
          }),
          Until("a region is seen", [] { return !s_isWhole(); }), Do([] { EXPECT_FALSE(Info()); })});
}

TEST_F(WorldMapDeathTest, ChunksLoadAtOnceThenOneAFrameAndExpire) {
    Play({Do([] {
        CMapChunkCache cache(1);
        cache.SetVisibleArea({{-400, -400}, {-300, -300}});
        EXPECT_EQ(cache.CountBuilt(), 1u);
        cache.SetVisibleArea({{600, 600}, {700, 700}});
        EXPECT_EQ(cache.CountBuilt(), 1u);
        for (u32 built = 1; built < 5;) {
            cache.Process(0);
            const u32 before = std::exchange(built, cache.CountBuilt());
            EXPECT_LE(built, before + 1);
        }
        cache.Process(9);
        EXPECT_EQ(cache.CountBuilt(), 5u);
        cache.Process(1);
        EXPECT_EQ(cache.CountBuilt(), 4u);
    })});
}

TEST_F(WorldMapDeathTest, AChunkThatComesLateIsShown) {
    static std::optional<CLateFile> s_picture;
    static std::optional<CMapChunkCache> s_cache;
    Play({Do([] {
              s_picture.emplace(ExtractArchiveFileId(ConstWorldMapGetChunkFile(1, {})));
              s_cache.emplace(1);
              s_cache->SetVisibleArea({{-400, -400}, {-300, -300}});
              EXPECT_EQ(s_cache->CountBuilt(), 0u);
              s_picture->Come();
          }),
          Until("the chunk",
                [] {
                    s_cache->Process(0);
                    return s_cache->CountBuilt() == 1;
                }),
          Do([] { s_cache.reset(); })},
         {.canLoseFiles = true});
}

TEST_F(WorldMapDeathTest, TheWindowZoomsPansAndFollowsOneWhoExplores) {
    static constexpr Coord2f FAR_NORTH{1840, 880};
    Play({Do([] { PressKey('N'); }), Do([] {
              EXPECT_TRUE(IsCentredOnPlayer(Window()));
              TurnWheel(Window(), 1);
              EXPECT_FLOAT_EQ(GmContextGet().mapZoom, 1.5f);
              TurnWheel(Window(), 9);
              EXPECT_FLOAT_EQ(GmContextGet().mapZoom, 3.5f);
              DragMouse(GetMiddle(Window()), GetMiddle(Window()) + Coord2f{35, 0});
          }),
          Do([] {
              EXPECT_NEAR(Visible(Window()).Centre().x, PlayerPoint().x - 10, 0.5f);
              EXPECT_TRUE(MapIsExplored(PlayerPoint()));
              GetRealmPlayer().sheet.explored.assign(GetRealmPlayer().sheet.explored.size(), 0);
          }),
          Until("she knows only what she sees", [] { return !MapIsExplored(FAR_NORTH); }), Do([] {
              Agent& agent = *GetRealmPlayer().agent;
              agent.point = {4900, 9900};
              RealmSay(AgentMsgPlace{.agentId = agent.id, .point = {agent.point.x, agent.point.y}});
          }),
          Until("the north is explored", [] { return MapIsExplored(FAR_NORTH); }),
          Until("it follows", [] { return PlayerPoint().y < 926 && IsCentredOnPlayer(Window()); }),
          Do([] { EXPECT_GE(AvFootprintGetTrail().size(), 2u); })},
         {.mapId = HOLLOW});
}

TEST_F(WorldMapDeathTest, MarkersHaveTipsWhereTheGroundIsKnown) {
    static const auto s_place = [](u32 marker, f32 offset) {
        const Coord2f point = GmMapMapToGamePoint(GmMapGetCurrentMapRect(), PlayerPoint() + Coord2f{offset, 0});
        CharMsgMarker msg{.marker = marker, .point = {point.x, point.y}, .colorId = marker % 8, .iconFileId = 23867};
        StrCopy(msg.tip, TextEncodeId(TEXT_OK), arrsize(msg.tip));
        ClientReceive(msg);
    };
    static const auto s_hasTip = [](f32 offset) {
        const Coord2f player = FrameMapPoint(Window(), FrameNormalizedToLocal(Window(), {}), FRAME_ROOT);
        PointAt(player + Coord2f{0, 70});
        PointAt(player + Coord2f{offset, 0});
        return FrameHasTip(Window());
    };
    Play({Do([] { PressKey('N'); }), Do([] {
              for (u32 marker = 1; marker <= 17; ++marker)  // more than a page
                  s_place(marker, marker < 17 ? -60 : 60);
          }),
          Do([] {}, 10), Shot("MapMarkers"), Do([] {
              EXPECT_TRUE(s_hasTip(60 + 11));
              EXPECT_FALSE(s_hasTip(60 + 15));
              s_place(17, 100);
              EXPECT_FALSE(s_hasTip(60));
              EXPECT_TRUE(s_hasTip(100));
              ClientReceive(CharMsgMarkerGone{.marker = 17});
              EXPECT_FALSE(s_hasTip(100));
              ClientReceive(CharMsgExplored{.width = 128, .height = 64, .wordCount = 256});
              EXPECT_FALSE(s_hasTip(-60));
          })});
}

}  // namespace
