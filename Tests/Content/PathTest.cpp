#include <gtest/gtest.h>

#include <cmath>

#include "Map/MapInternal.h"
#include "Map/Path/PathApi.h"
#include "ValleyMap.h"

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
    const f32 straight = std::sqrt(MathDot(way, way));
    const f32 distance = MapPathDistance(start, goal, 1e5f, false);
    EXPECT_GE(distance, straight - 300);
    EXPECT_LT(distance, 2 * straight);
    EXPECT_EQ(distance, MapPathDistance(goal, start, 1e5f, false));
    EXPECT_EQ(MapPathDistance(start, goal, 10, true), 11);

    PathPoint points[8];
    ASSERT_TRUE(MapFindPathAlongDirection(start, way * (50 / straight), PATH_WALK_SLIDE, points));
    const Coord2f step = Coord2f{points[0].x, points[0].y} - VALLEY_LANDING;
    EXPECT_LT(std::sqrt(MathDot(step, step)), 51);

    MapTogglePathOverlay();  // of the ground where nobody can walk
    Draw({VALLEY_LANDING.x, VALLEY_LANDING.y, -900}, {VALLEY_HOUSES.x, VALLEY_HOUSES.y, 0});
    MapTogglePathOverlay();
}
