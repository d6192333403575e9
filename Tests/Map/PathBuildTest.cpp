/*
 * Builds walkable surfaces out of loose wall segments and asks the finished path where one can
 * stand and walk. Walls are described as outlines or flooded from a ground, cut into segments and
 * handed to Build, which makes the bytes of a path file from them and loads it. The answers are
 * compared with a surface whose holes are known or with points chosen by hand. The random numbers
 * have fixed seeds, so a round that fails can be repeated by its number in the message.
 */
#include <gtest/gtest.h>

#include <random>

#include "Map/Path/PathBuild.h"
#include "PathWorld.h"

namespace {

// Puts the upper end first, or the right one if both are equally high, so that the difference
// points down or to the left. {0, 0} to {1000, 0} thus becomes {1000, 0}, {0, 0} with the
// difference {-1000, 0}. The portal 0xFFFF marks a plain wall.
PathSegment Segment(PathVector a, PathVector b, u16 map = 0, u16 portal = 0xFFFF) {
    if (a.y < b.y || (a.y == b.y && a.x < b.x)) std::swap(a, b);
    return {a, b, b - a, map, portal};
}

// Joins the last corner to the first. Since Segment orders the ends itself, it does not matter
// which way round the corners are given.
void AddOutline(std::vector<PathSegment>& segments, std::initializer_list<PathVector> corners, u16 map = 0) {
    for (auto corner = corners.begin(); corner != corners.end(); ++corner)
        segments.push_back(Segment(*corner, corner + 1 == corners.end() ? *corners.begin() : corner[1], map));
}

// Returns null if the maps can't be built or the file can't be loaded; otherwise the caller
// destroys the path. The writer and the chunks append to the same data, so the order of the
// statements is the order in the file.
CPath* Build(const std::vector<PathSegment>& segments, const std::vector<PathBuildPortal>& portals,
             const std::vector<PathStartPoint>& starts) {
    TArray<u8> data;
    CByteWriter writer(data);
    for (const u32 word : {0xEEFE704Cu, 12u, 1u})
        writer.Write(word);
    { const CPathChunk startPoints(7, &data); }
    CMsProgress progress;
    {
        const CPathChunk chunk(8, &data);
        if (!PathBuildMaps(segments, portals, starts, 0, progress, &data)) return nullptr;
    }
    // The unnamed chunk lives until the end of the whole expression, so what is written after the
    // comma still falls within it. A statement of its own would end the chunk before its content.
    CPathChunk(12, &data), writer.Write(u16{0});
    CPathChunk(13, &data), writer.WriteArray(std::span<const u16>(std::vector<u16>(3)));
    CPathChunk(14, &data), writer.WriteArray(std::span<const u8>(std::vector<u8>(5)));
    { const CPathChunk end(255, &data); }
    return PathLoad({}, data.Span(), progress);
}

}  // namespace

TEST(PathBuild, FindsTheGroundBetweenOutlines) {
    std::mt19937 random(3);
    for (u32 round = 0; round < 60; ++round) {
        PathSurface surface{{0, 0, 1000, 1000}, {}, {}};
        std::vector<PathSegment> segments;
        AddOutline(segments, {{0, 0}, {1000, 0}, {1000, 1000}, {0, 1000}});
        const auto any = [&](i32 least, i32 most) {
            return static_cast<f32>(std::uniform_int_distribution<i32>(least, most)(random));
        };
        for (u32 i = 0; i < 16; ++i) {
            const f32 x = 250 * static_cast<f32>(i % 4), y = 250 * static_cast<f32>(i / 4);
            // Each hole stays in its own square of 250: with the slant its sides lie between 5 and
            // 245 from the left edge, and its height between 30 and 220. So no two holes touch,
            // and {3, 3} and {995, 995} are on open ground.
            const f32 slant = any(-30, 30), left = x + any(35, 80), right = x + any(150, 215);
            const PathHole hole = {y + any(30, 100), y + any(140, 220), left, right, left + slant, right + slant};
            surface.holes.push_back(hole);
            AddOutline(segments, {{hole.xLowerLeft, hole.yLower},
                                  {hole.xLowerRight, hole.yLower},
                                  {hole.xUpperRight, hole.yUpper},
                                  {hole.xUpperLeft, hole.yUpper}});
        }
        // The surface must not depend on the order in which segments arrive.
        std::shuffle(segments.begin(), segments.end(), random);
        CPath* const path = Build(segments, {}, {{{3, 3}, 0}});
        ASSERT_TRUE(path) << round;
        u32 wrong = 0;
        for (u32 i = 0; i < 2000; ++i) {
            // Corners have whole coordinates; the fractions keep the points off the horizontal
            // edges, where either answer could be right. The range goes 50 beyond the border to
            // try points outside, too.
            const Coord2f at = {any(-50, 1050) + 0.31f, any(-50, 1050) + 0.37f};
            PathPoint located;
            // Success alone is not enough: the point counts as ground only if it comes back where
            // it was asked for and has not been moved.
            const bool isFound = PathLocate(*path, {at.x, at.y, 0}, &located) && located.x == at.x && located.y == at.y;
            wrong += isFound != surface.Holds(at);
        }
        EXPECT_EQ(wrong, 0u) << round;
        PathPoint points[32];
        const u32 count = PathFindGoal(*path, {3, 3, 0}, {995, 995, 0}, 1e6f, points);
        // The count is tested first, as points[count - 1] would lie before the array if no way was
        // found.
        EXPECT_TRUE(count && points[count - 1].x == 995) << round;
        PathDestroy(path);
    }
}

// Houses that stand in each other, some of them wall in wall.
TEST(PathBuild, KeepsOverlappingOutlinesClosed) {
    std::mt19937 random(1);
    for (u32 round = 0; round < 600; ++round) {
        const auto any = [&](f32 least, f32 most) { return std::uniform_real_distribution<f32>(least, most)(random); };
        PathSurface surface{{0, 0, 400, 400}, {}, {}};
        std::vector<PathSegment> segments;
        AddOutline(segments, {{0, 0}, {400, 0}, {400, 400}, {0, 400}});
        for (u32 i = 0; i < 6; ++i) {
            f32 x = any(100, 240), y = any(100, 240), width = any(40, 100), height = any(40, 100), slant = any(-40, 40);
            // Every second round puts all measures on multiples of 20, so that walls and corners
            // often coincide exactly; the other rounds have crossings at arbitrary places.
            if (round % 2)
                for (f32* each : {&x, &y, &width, &height, &slant})
                    *each = std::round(*each / 20) * 20;
            const PathHole hole = {y, y + height, x, x + width, x + slant, x + width + slant};
            surface.holes.push_back(hole);
            AddOutline(segments, {{hole.xLowerLeft, hole.yLower},
                                  {hole.xLowerRight, hole.yLower},
                                  {hole.xUpperRight, hole.yUpper},
                                  {hole.xUpperLeft, hole.yUpper}});
        }
        std::shuffle(segments.begin(), segments.end(), random);
        CPath* const path = Build(segments, {}, {{{3, 3}, 0}});
        ASSERT_TRUE(path) << round;
        u32 open = 0;
        for (u32 i = 0; i < 400; ++i) {
            // These ranges just enclose the houses: x from 100 - 40 to 240 + 100 + 40, y from 100
            // to 240 + 100.
            const Coord2f at = {any(60, 380), any(100, 340)};
            PathPoint located;
            bool isInside = true;
            // A point is tested only if its neighbours 0.1 away on all four sides are in houses,
            // too. Rounding at a wall thus doesn't count as an opening.
            for (const f32 away : {-0.1f, 0.1f})
                isInside &= !surface.Holds({at.x + away, at.y}) && !surface.Holds({at.x, at.y + away});
            open += isInside && PathLocate(*path, {at.x, at.y, 0}, &located) && located.x == at.x && located.y == at.y;
        }
        EXPECT_EQ(open, 0u) << round;
        PathDestroy(path);
    }
}

TEST(PathBuild, GroundEndsAtCliffsAndDeepWater) {
    // 32 by 32 cells over 3072 units are 96 units each. Heights grow downwards: the plateau at
    // -1000 is above the ground at -100, the lake bed at 60 below it. Rows count from the upper
    // edge, which is why the lake is looked up at 3072 minus 14 rows.
    PathGround ground{{{0, 0, 3072, 3072}, 0x02000000, {}}, {32, 32}, std::vector<f32>(32 * 32, -100)};
    for (u32 y = 0; y < 32; ++y)
        for (u32 x = 0; x < 32; ++x) {
            if (x > 20) ground.heights[y * 32 + x] = -1000;                            // a plateau
            if (x > 5 && x < 12 && y > 10 && y < 18) ground.heights[y * 32 + x] = 60;  // a lake
        }
    std::vector<PathSegment> segments;
    constexpr Coord2f START[] = {{300, 300}};
    PathFlood(ground, START, {}, &segments);
    CPath* const path = Build(segments, {}, {{{300, 300}, 0}});
    ASSERT_TRUE(path);
    const auto isGround = [&](f32 x, f32 y) { return PathIsPointLocatable(*path, {x, y, 0}); };
    EXPECT_TRUE(isGround(300, 2900));
    EXPECT_TRUE(isGround(1700, 1700));
    EXPECT_FALSE(isGround(2500, 1500));                 // up there
    EXPECT_FALSE(isGround(8.5f * 96, 3072 - 14 * 96));  // in the lake
    EXPECT_FALSE(isGround(-200, 1000));
    PathDestroy(path);
}

TEST(PathBuild, JoinsSurfacesByTheirPortals) {
    std::vector<PathSegment> segments;
    // The ground is the wedge between the two outlines: it starts as a point at {0, 700} and is
    // 100 high at x 400, where the door closes it. The start point {350, 730} lies in it, as the
    // slanted side is at 787.5 there.
    AddOutline(segments, {{0, 0}, {400, 0}, {400, 700}, {0, 700}});
    segments.push_back(Segment({400, 700}, {400, 800}, 0, 0));
    AddOutline(segments, {{0, 700}, {400, 800}, {400, 1000}, {0, 1000}});
    segments.push_back(Segment({400, 700}, {600, 700}, 1));
    segments.push_back(Segment({400, 800}, {600, 800}, 1));
    segments.push_back(Segment({600, 700}, {600, 800}, 1));
    segments.push_back(Segment({400, 680}, {400, 800}, 1, 0));  // longer than the ground's side
    // Portals are listed for both directions, and the 5 they share makes them a pair. The portal
    // number of a segment counts within its own map, so both doors are number 0.
    CPath* const path = Build(segments, {{0, 1, 5, 0}, {1, 0, 5, 0}}, {{{350, 730}, 0}, {{500, 750}, 1}});
    ASSERT_TRUE(path);
    ASSERT_EQ(path->staticData.map.size(), 2u);
    ASSERT_EQ(path->staticData.map[0].portals.size(), 1u);
    EXPECT_TRUE(path->staticData.map[0].portals[0].pair);
    PathPoint points[8];
    const u32 count = PathFindGoal(*path, {390, 740, 0}, {500, 750, 1}, 1e6f, points);
    ASSERT_EQ(count, 2u);
    // The first point is the crossing at the door and already belongs to the other map; the second
    // is the goal.
    EXPECT_EQ(points[0].map, 1u);
    EXPECT_NEAR(points[0].x, 400, 0.1f);
    PathDestroy(path);
}

TEST(PathBuild, PortalsReachNoFurtherThanOnTheOtherSide) {
    std::vector<PathSegment> segments;
    const auto addWall = [&](std::initializer_list<f64> ends, u16 map) {  // every other part is a door
        for (const f64* end = ends.begin(); end + 1 != ends.end(); ++end) {
            const auto part = static_cast<u16>(end - ends.begin());
            // Odd parts are doors, numbered from 0: of the ends 0, 300, 400, 700, 800, 1000, the
            // part from 300 to 400 is door 0 and that from 700 to 800 is door 1.
            segments.push_back(Segment({400, end[0]}, {400, end[1]}, map, part % 2 ? part / 2 : u16{0xFFFF}));
        }
    };
    addWall({0, 300, 400, 700, 800, 1000}, 0);
    for (const auto& [from, to] :
         {std::pair(PathVector{0, 0}, PathVector{400, 0}), {{0, 0}, {0, 1000}}, {{0, 1000}, {400, 1000}}})
        segments.push_back(Segment(from, to));
    addWall({200, 250, 450, 650, 850, 900}, 1);
    for (const auto& [from, to] :
         {std::pair(PathVector{400, 200}, PathVector{600, 200}), {{600, 200}, {600, 900}}, {{400, 900}, {600, 900}}})
        segments.push_back(Segment(from, to, 1));
    CPath* const path =
        Build(segments, {{0, 1, 5, 0}, {0, 1, 6, 0}, {1, 0, 5, 0}, {1, 0, 6, 0}}, {{{200, 500}, 0}, {{500, 500}, 1}});
    ASSERT_TRUE(path);
    for (u32 door = 0; door < 2; ++door) {
        const PathPortal& portal = path->staticData.map[1].portals[door];
        ASSERT_EQ(portal.trapezoids.size(), 1u);
        // The doors of this side go from 250 to 450 and from 650 to 850. What remains is the
        // stretch they have in common with the other side, 300 to 400 and 700 to 800.
        EXPECT_NEAR(portal.trapezoids[0]->yLower, door ? 700 : 300, 0.1f);
        EXPECT_NEAR(portal.trapezoids[0]->yUpper, door ? 800 : 400, 0.1f);
    }
    PathDestroy(path);
}
