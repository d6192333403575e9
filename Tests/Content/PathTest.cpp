#include <gtest/gtest.h>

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
