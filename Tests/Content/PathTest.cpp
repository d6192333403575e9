#include <gtest/gtest.h>

#include <algorithm>

#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "LandMap.h"
#include "Map/MapInternal.h"
#include "Map/Path/PathApi.h"

using ValleyPaths = ValleyMap;

TEST_F(ValleyPaths, LeadFromTheLandingToTheHouses) {
    CPath& path = *MapGet()->path;
    const MapPoint start = {VALLEY_LANDING.x, VALLEY_LANDING.y, 0}, goal = {VALLEY_HOUSES.x, VALLEY_HOUSES.y, 0};
    EXPECT_TRUE(PathIsPointLocatable(path, start));
    PathPoint points[32];
    const u32 count = PathFindGoal(path, start, goal, 1e5f, points);
    ASSERT_TRUE(count);
    const Coord2f away = Coord2f{points[count - 1].x, points[count - 1].y} - VALLEY_HOUSES;
    EXPECT_LT(MathDot(away, away), 300 * 300);
}

TEST_F(ValleyPaths, AreAnsweredByTheMap) {
    const MapPoint start = {VALLEY_LANDING.x, VALLEY_LANDING.y, 0}, goal = {VALLEY_HOUSES.x, VALLEY_HOUSES.y, 0};
    const Coord2f way = VALLEY_HOUSES - VALLEY_LANDING;
    const f32 straight = MathLength(way);
    const f32 distance = MapPathDistance(start, goal, 1e5f, false);
    EXPECT_GE(distance, straight - 300);
    EXPECT_LT(distance, 2 * straight);
    EXPECT_EQ(distance, MapPathDistance(goal, start, 1e5f, false));
    EXPECT_EQ(MapPathDistance(start, goal, 10, true), 11);

    PathPoint points[8];
    ASSERT_TRUE(MapFindPathAlongDirection(start, way * (50 / straight), PATH_WALK_SLIDE, points));
    const Coord2f step = Coord2f{points[0].x, points[0].y} - VALLEY_LANDING;
    EXPECT_LT(MathLength(step), 51);

    MapTogglePathOverlay();  // of the ground where nobody can walk
    Draw({VALLEY_LANDING.x, VALLEY_LANDING.y, -900}, {VALLEY_HOUSES.x, VALLEY_HOUSES.y, 0});
    MapTogglePathOverlay();
}

TEST_F(ValleyPaths, CrossTheBrookOnTheBridgeAlone) {
    CPath& path = *MapGet()->path;
    const Coord2f beyond = VALLEY_BRIDGE + VALLEY_BRIDGE_WAY * 2 + Coord2f{900, 0};
    PathPoint points[32];
    const u32 count = PathFindGoal(path, {6500, 6150, 0}, {beyond.x, beyond.y, 0}, 1e5f, points);
    ASSERT_TRUE(count);
    EXPECT_NEAR(points[count - 1].x, beyond.x, 1);
    EXPECT_NEAR(points[count - 1].y, beyond.y, 1);
    EXPECT_TRUE(std::any_of(points, points + count, [](const PathPoint& point) { return point.map != 0; }));
}

TEST_F(ValleyPaths, LieOnTheBoardsAboveTheWater) {
    const CPath& path = *MapGet()->path;
    const struct {
        Coord2f at;
        u32 plane;
        f32 height;
    } decks[] = {{VALLEY_LANDING + Coord2f{370, -272}, 1, 18}, {VALLEY_BRIDGE, 2, VALLEY_BRIDGE_HEIGHT + 32}};
    for (const auto& [at, plane, height] : decks) {
        Draw({at.x, at.y - 300, -400}, {at.x, at.y, 0});  // props that were never seen have no model to stand on
        EXPECT_LT(ValleyHeight(at), 0);
        EXPECT_FALSE(PathIsPointFree(path, MapGetRect(), {at.x, at.y, 0}));
        EXPECT_TRUE(PathIsPointFree(path, MapGetRect(), {at.x, at.y, plane}));
        EXPECT_NEAR(MapGetAltitude({at.x, at.y, plane}, 0), -height, 2);

        // A shadow or a ring lies on them, too.
        const HGrTexture texture = GrBuildColorTexture(0xFFFFFFFF);
        const HMapOverlay ring = MapOverlayCreateRadius(20, {&texture, 1}, {});
        MapOverlaySetPosition(ring, {at.x, at.y, plane}, {0, 1});
        ModelList models;
        MapOverlayUpdateAll(*MapGet()->overlays, 0, *MapGet(), &models);
        Coord3f minimum, maximum;
        GrModelsGetBounds(models.Span(), &minimum, &maximum);
        EXPECT_EQ(models.Count(), 1u);
        EXPECT_NEAR(maximum.z, -height, 5);
        HandleClose(ring);
        HandleClose(texture);
    }
}

TEST_F(ValleyPaths, StayOutOfHousesAndAwayFromTheEdge) {
    const Coord2f house = VALLEY_HOUSES + Coord2f{60, -370};
    EXPECT_FALSE(PathIsPointFree(*MapGet()->path, MapGetRect(), {house.x, house.y, 0}));
    EXPECT_FALSE(PathIsPointFree(*MapGet()->path, MapGetRect(), {600, 6400, 0}));
}

TEST_F(ValleyPaths, LeadOnAlongWallsWithStepsThatNobodySees) {
    const struct {
        Coord2f start, direction;
    } walks[] = {{{6888, 5715}, {0.788f, 0.616f}},  // into a notch where two pieces of a fence meet
                 {{6110, 5130}, {-0.71f, -0.71f}},  // each slides along a house
                 {{6760, 5900}, {0.97f, -0.22f}}};
    for (const auto& [start, direction] : walks) {
        PathPoint points[32];
        const u32 count =
            PathFindDirection(*MapGet()->path, {start.x, start.y, 0}, direction, 400, PATH_WALK_SLIDE, points);
        ASSERT_TRUE(count);
        EXPECT_GT(MathLength(Coord2f{points[count - 1].x, points[count - 1].y} - start), 150) << start.x;
    }
}

TEST_F(ValleyPaths, HoldNobodyBetweenHousesAndFences) {
    constexpr f32 VILLAGE = 650, STEP = 40, LENGTH = 500;
    constexpr u32 TURNS = 8;
    CPath& path = *MapGet()->path;
    u32 walks = 0;
    for (f32 y = -VILLAGE; y < VILLAGE; y += STEP)
        for (f32 x = -VILLAGE; x < VILLAGE; x += STEP) {
            const MapPoint start{VALLEY_HOUSES.x + x, VALLEY_HOUSES.y + y, 0};
            if (!PathIsPointFree(path, MapGetRect(), start)) continue;
            for (u32 turn = 0; turn < TURNS; ++turn) {
                const f32 angle = static_cast<f32>(turn) / TURNS * 2 * MATH_PI;
                PathPoint points[32];
                const u32 count =
                    PathFindDirection(path, start, {std::cos(angle), std::sin(angle)}, LENGTH, PATH_WALK_SLIDE, points);
                Coord2f last{start.x, start.y};
                f32 length = 0;
                for (u32 i = 0; i < count; ++i) {
                    const Coord2f next{points[i].x, points[i].y};
                    length += MathLength(next - last);
                    last = next;
                }
                ++walks;
                EXPECT_TRUE(length > LENGTH - 10 || MathLength(last - VALLEY_HOUSES) > VILLAGE)
                    << "from " << start.x << ", " << start.y << " he is held at " << last.x << ", " << last.y;
            }
        }
    EXPECT_GT(walks, 5000u);
}

TEST_F(ValleyPaths, LeadOntoTheBridgeFromBesideIt) {
    const Coord2f way = MathNormalize(VALLEY_BRIDGE_WAY), right{way.y, -way.x};
    for (const f32 side : {1.0f, -1.0f})
        for (const f32 aside : {-110.0f, -60.0f, 0.0f, 60.0f, 110.0f}) {
            const Coord2f start = VALLEY_BRIDGE - way * (480 * side) + right * aside;
            PathPoint points[32];
            const u32 count =
                PathFindDirection(*MapGet()->path, {start.x, start.y, 0}, way * side, 900, PATH_WALK_SLIDE, points);
            ASSERT_TRUE(count);
            const Coord2f end{points[count - 1].x, points[count - 1].y};
            EXPECT_GT(MathDot(end - VALLEY_BRIDGE, way) * side, 300) << aside;
        }
}
