/*
 * Searches ways and walks in a given direction through small worlds and measures what comes back.
 * The fixture loads a PathWorld, runs a search into its one point buffer and follows the resulting
 * points in small steps to see that they stay on the ground. Lengths are compared with worked
 * numbers or with a plain search over a grid. A new search overwrites the points of the last one,
 * so a span has to be used up before the next call.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <queue>
#include <random>

#include "PathWorld.h"

namespace {

Coord2f At(const PathPoint& point) {
    return {point.x, point.y};
}

class CPathWalkTest : public testing::Test {
protected:
    // A failed assertion in here leaves just this function, and the test itself would go on.
    void Open(const PathWorld& world) {
        m_world = &world;
        m_path.reset(world.Load());
        ASSERT_TRUE(m_path);
    }
    // The result is a view into m_points, as long as the number of points written; it is empty if
    // there is no way. The start isn't among the points.
    std::span<const PathPoint> Find(const MapPoint& start, const MapPoint& goal, f32 maxLength = 1e6f) {
        return std::span(m_points, PathFindGoal(*m_path, start, goal, maxLength, m_points));
    }
    std::span<const PathPoint> Walk(const MapPoint& start, Coord2f direction, f32 length, u32 mode) {
        return std::span(m_points, PathFindDirection(*m_path, start, direction, length, mode, m_points));
    }
    // The way's length; every step of it must lie on the surface that the way is on.
    f32 Measure(const MapPoint& start, std::span<const PathPoint> points) const {
        f32 sum = 0;
        PathPoint last = {start.x, start.y, start.plane, nullptr};
        for (const PathPoint& point : points) {
            const f32 length = MathLength(At(point) - At(last));
            for (f32 done = 0; done < length; done += 5) {
                const Coord2f at = At(last) + (At(point) - At(last)) * (done / length);
                const MapPoint place = {at.x, at.y, last.map};
                PathPoint located;
                if (!PathLocate(*m_path, place, &located) || MathLength(At(located) - at) > 0.5f) {
                    ADD_FAILURE() << "leaves the ground at " << at.x << ", " << at.y << " on " << last.map;
                    return sum;
                }
            }
            EXPECT_TRUE(point.trapezoid);
            sum += length;
            last = point;
        }
        return sum;
    }

    struct Delete {
        void operator()(CPath* path) const { PathDestroy(path); }
    };
    const PathWorld* m_world = nullptr;
    std::unique_ptr<CPath, Delete> m_path;
    PathPoint m_points[64];
};

// The shortest way over a fine grid, each step of which leads to one of 16 neighbours.
f32 FindOnGrid(const PathSurface& surface, Coord2f start, Coord2f goal) {
    constexpr f32 STEP = 10;
    constexpr i32 STEPS[][2] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}, {1, 1},  {1, -1}, {-1, 1},  {-1, -1},
                                {2, 1}, {1, 2}, {-2, 1}, {-1, 2}, {2, -1}, {1, -2}, {-2, -1}, {-1, -2}};
    const i32 columns = static_cast<i32>(surface.rect.Width() / STEP),
              rows = static_cast<i32>(surface.rect.Height() / STEP);
    const auto cell = [&](Coord2f at) {
        return static_cast<i32>(at.y / STEP) * columns + static_cast<i32>(at.x / STEP);
    };
    std::vector<f32> distances(static_cast<std::size_t>(columns * rows), 1e9f);
    // The queue yields its largest entry first, so distances go in negated to get the nearest
    // cell.
    std::priority_queue<std::pair<f32, i32>> open;
    distances[static_cast<std::size_t>(cell(start))] = 0;
    open.push({0, cell(start)});
    while (!open.empty()) {
        const auto [negative, at] = open.top();
        open.pop();
        if (at == cell(goal)) return -negative;
        // A cell is pushed again when a shorter way to it turns up; the older entry is outdated by
        // then.
        if (-negative > distances[static_cast<std::size_t>(at)]) continue;
        for (const auto& [dx, dy] : STEPS) {
            const i32 x = at % columns + dx, y = at / columns + dy;
            if (x < 0 || y < 0 || x >= columns || y >= rows) continue;
            const auto center = [&](f32 cx, f32 cy) { return Coord2f{(cx + 0.5f) * STEP, (cy + 0.5f) * STEP}; };
            const f32 fx = static_cast<f32>(x), fy = static_cast<f32>(y);
            const f32 halfX = static_cast<f32>(dx) / 2, halfY = static_cast<f32>(dy) / 2;
            // The middle of the step is tested as well, or a step of two cells could jump over the
            // corner of a block.
            if (!surface.Holds(center(fx, fy)) || !surface.Holds(center(fx - halfX, fy - halfY))) continue;
            const f32 distance = STEP * std::sqrt(static_cast<f32>(dx * dx + dy * dy)) - negative;
            f32& best = distances[static_cast<std::size_t>(y * columns + x)];
            if (distance >= best) continue;
            best = distance;
            open.push({-distance, y * columns + x});
        }
    }
    return 0;
}

// Two banks and a bridge between them.
PathWorld River() {
    PathWorld world;
    world.surfaces = {{{0, 0, 1000, 1000}, {PathHole::Box(400, 0, 600, 1000)}, {700, 750, 800}},
                      {{400, 700, 600, 800}, {}, {730}, 3}};
    world.doors = {{0, 1, 400, 700, 800}, {1, 0, 600, 700, 800}};
    return world;
}

}  // namespace

TEST_F(CPathWalkTest, RoutesAreAboutAsShortAsCanBe) {
    // A fixed seed repeats the same worlds in each run.
    std::mt19937 random(5);
    f32 total = 0, totalOnGrid = 0, worst = 0;
    for (u32 round = 0; round < 20; ++round) {
        // Slanted blocks in a raster, each with heights of its own.
        PathWorld world;
        world.surfaces = {{{0, 0, 1000, 1000}, {}, {}}};
        const auto any = [&](f32 least, f32 most) { return std::uniform_real_distribution<f32>(least, most)(random); };
        for (u32 i = 0; i < 16; ++i) {
            const f32 x = 250 * static_cast<f32>(i % 4), y = 250 * static_cast<f32>(i / 4);
            // At its widest a block reaches from x + 5 to x + 245 and from y + 30 to y + 220
            // within its field of 250. Neighbours thus stay at least 10 apart, and no free place
            // is walled in.
            const f32 slant = any(-30, 30), left = x + any(35, 80), right = x + any(150, 215);
            world.surfaces[0].holes.push_back(
                {y + any(30, 100), y + any(140, 220), left, right, left + slant, right + slant});
        }
        Open(world);
        for (u32 pair = 0; pair < 10; ++pair) {
            const MapPoint start = {any(1, 999), any(1, 999), 0}, goal = {any(1, 999), any(1, 999), 0};
            // Places inside a block are passed over, so fewer than ten pairs may count.
            if (!world.surfaces[0].Holds({start.x, start.y}) || !world.surfaces[0].Holds({goal.x, goal.y})) continue;
            const std::span<const PathPoint> points = Find(start, goal);
            ASSERT_FALSE(points.empty());
            EXPECT_EQ(At(points.back()), (Coord2f{goal.x, goal.y}));
            const f32 length = Measure(start, points);
            const f32 onGrid = FindOnGrid(world.surfaces[0], {start.x, start.y}, {goal.x, goal.y});
            total += length;
            totalOnGrid += onGrid;
            // The grid measures between cell centers, so two places in one cell are 0 apart for it
            // though up to 14 in truth. The added 30 keeps such short ways from spoiling the
            // ratio.
            worst = std::max(worst, length / (onGrid + 30));
        }
    }
    EXPECT_LT(total, 1.02f * totalOnGrid);
    EXPECT_LT(worst, 1.1f);
}

TEST_F(CPathWalkTest, RoutesCrossBridges) {
    PathWorld world = River();
    Open(world);
    const MapPoint start = {100, 100, 0}, goal = {900, 100, 0};
    const std::span<const PathPoint> points = Find(start, goal);
    ASSERT_EQ(points.size(), 3u);  // up to the bridge, over it, and down again
    EXPECT_EQ(At(points[0]), (Coord2f{400, 700}));
    EXPECT_EQ(points[0].map, 1u);
    EXPECT_EQ(At(points[1]), (Coord2f{600, 700}));
    EXPECT_EQ(points[1].map, 0u);
    // Each bank takes sqrt(300 * 300 + 600 * 600) = 670.8 and the bridge 200, together 1541.6.
    // That is also why a limit of 800 is too short further down.
    EXPECT_NEAR(Measure(start, points), 2 * std::sqrt(300.0f * 300 + 600 * 600) + 200, 0.1f);
    EXPECT_EQ(Find(start, {500, 750, 1}).back().map, 1u);
    EXPECT_EQ(PathFindGoal(*m_path, start, goal, 1e6f, std::span(m_points, 1)), 1u);
    EXPECT_EQ(At(m_points[0]), (Coord2f{400, 700}));

    // What can't be reached is walked towards, as far as the bank.
    const auto expectBank = [&](std::span<const PathPoint> way) {
        ASSERT_EQ(way.size(), 1u);
        EXPECT_NEAR(way[0].x, 400, 0.01f);
        EXPECT_NEAR(way[0].y, 100, 1);
    };
    PathDisableMap(*m_path, 1);
    expectBank(Find(start, goal));
    PathEnableMap(*m_path, 1);
    EXPECT_EQ(Find(start, goal).size(), 3u);
    expectBank(Find(start, goal, 800));  // too far
    // This closes the way onto the bridge; the door at its far end stays open.
    world.doors[0].flags = PATH_PORTAL_NO_SEARCH;
    Open(world);
    expectBank(Find(start, goal));
}

TEST_F(CPathWalkTest, PlacesOutsideMoveToTheGround) {
    PathWorld world = River();
    world.obstacleRect = {0, 0, 1024, 1024};
    world.obstacles = {{100, 100, 20}};
    Open(world);
    // A place 30 inside the river is moved to the bank, one 60 outside the room is not. If nothing
    // is found, the located point still holds the place asked for.
    const struct {
        MapPoint from;
        Coord2f to;
        bool isFound;
    } CASES[] = {
        {{200, 750, 0}, {200, 750}, true},   // on a line between trapezoids
        {{430, 500, 0}, {400, 500}, true},   // in the river
        {{500, 500, 0}, {500, 500}, false},  // too deep
        {{-20, -20, 0}, {0, 0}, true},      {{-60, 500, 0}, {-60, 500}, false},
        {{500, 750, 1}, {500, 750}, true},  {{500, 750, 2}, {500, 750}, false},  // no such surface
    };
    for (const auto& each : CASES) {
        PathPoint located;
        EXPECT_EQ(PathLocate(*m_path, each.from, &located) != nullptr, each.isFound) << each.from.x;
        EXPECT_EQ(PathIsPointLocatable(*m_path, each.from), each.isFound);
        EXPECT_NEAR(located.x, each.to.x, 0.02f);
        EXPECT_NEAR(located.y, each.to.y, 0.02f);
        const bool hasMoved = located.x != each.from.x || located.y != each.from.y;
        // A place that first has to be moved doesn't count as free, even though it can be located.
        EXPECT_EQ(PathIsPointFree(*m_path, world.obstacleRect, each.from), each.isFound && !hasMoved);
    }
    EXPECT_FALSE(PathIsPointFree(*m_path, world.obstacleRect, {110, 100, 0}));
    EXPECT_EQ(Find({100, 200, 0}, {150, 250, 0}).size(), 1u);  // within a trapezoid
    EXPECT_TRUE(Find({500, 500, 0}, {150, 250, 0}).empty());
}

TEST_F(CPathWalkTest, WalksStopAtWallsOrFollowThem) {
    PathWorld world;
    world.surfaces = {{{0, 0, 1000, 1000}, {PathHole::Box(400, 300, 600, 700)}, {500}}};
    Open(world);
    constexpr f32 DIAGONAL = 0.70710678f;
    // Sliding uses up the length that is left at a wall: 141.42 to the block, 250 along it from
    // 450 to 700, and the last 100 in the first direction again make 491.42. In the corner of the
    // room the walk ends with most of its length unused.
    const struct {
        Coord2f start, direction;
        f32 length;
        u32 mode;
        std::vector<Coord2f> points;
    } CASES[] = {
        {{100, 100}, {1, 0}, 500, PATH_WALK_STRAIGHT, {{600, 100.5f}}},
        {{500, 100}, {0, 1}, 500, PATH_WALK_STRAIGHT, {{500.2f, 300}}},
        {{300, 350}, {DIAGONAL, DIAGONAL}, 500, PATH_WALK_STRAIGHT, {{400, 450}}},
        // Up along the block's left side, and past its corner.
        {{300, 350}, {DIAGONAL, DIAGONAL}, 491.42f, PATH_WALK_SLIDE, {{400, 450}, {400, 700}, {470.7f, 770.7f}}},
        // Right along its lower side.
        {{450, 200},
         {DIAGONAL, DIAGONAL},
         141.42f + 50 + 100,
         PATH_WALK_SLIDE,
         {{550, 300}, {600, 300}, {670.7f, 370.7f}}},
        // Into a corner of the room, which holds.
        {{900, 950}, {DIAGONAL, DIAGONAL}, 1000, PATH_WALK_SLIDE, {{950, 1000}, {1000, 1000}}},
    };
    for (const auto& each : CASES) {
        const MapPoint start = {each.start.x, each.start.y, 0};
        const std::span<const PathPoint> points = Walk(start, each.direction, each.length, each.mode);
        // The points are put into the trace so that a failed case shows the whole walk.
        std::string text;
        for (const PathPoint& point : points)
            text += "(" + std::to_string(point.x) + ", " + std::to_string(point.y) + ") ";
        SCOPED_TRACE(text);
        ASSERT_EQ(points.size(), each.points.size()) << each.start.x;
        for (std::size_t i = 0; i < points.size(); ++i)
            EXPECT_LT(MathLength(At(points[i]) - each.points[i]), 0.5f) << i;
        Measure(start, points);
    }
}

TEST_F(CPathWalkTest, WalksGoOverBridges) {
    const PathWorld world = River();
    Open(world);
    const MapPoint start = {300, 760, 0};
    const std::span<const PathPoint> points = Walk(start, {1, 0}, 500, PATH_WALK_STRAIGHT);
    ASSERT_EQ(points.size(), 3u);
    // The first point is where the bridge begins, the second where it ends, the third the end of
    // the walk on the far bank.
    constexpr u32 MAPS[] = {1, 0, 0};
    for (u32 i = 0; i < 3; ++i)
        EXPECT_EQ(points[i].map, MAPS[i]);
    EXPECT_NEAR(points[2].x, 800, 0.1f);
    // Along the railing and back to the bank.
    const std::span<const PathPoint> railing = Walk({450, 760, 1}, {0.8f, 0.6f}, 400, PATH_WALK_SLIDE);
    ASSERT_GE(railing.size(), 2u);
    EXPECT_EQ(railing.back().map, 0u);
    EXPECT_NEAR(Measure({450, 760, 1}, railing), 400, 1);
    PathDisableMap(*m_path, 1);
    EXPECT_NEAR(Walk(start, {1, 0}, 500, PATH_WALK_STRAIGHT).back().x, 400, 0.1f);
}

TEST_F(CPathWalkTest, EveryWalkStaysOnTheGround) {
    std::mt19937 random(7);
    PathWorld world = River();
    // Both blocks are close to triangles: this one narrows from 240 to 10 towards the top, the
    // next widens from 10 to 290. Neither touches the river.
    world.surfaces[0].holes.push_back({110, 310, 60, 300, 180, 190});
    world.surfaces[0].holes.push_back({420, 590, 690, 700, 650, 940});
    Open(world);
    u32 failed = 0;
    for (u32 i = 0; i < 2000; ++i) {
        const auto any = [&](f32 most) { return std::uniform_real_distribution<f32>(0, most)(random); };
        const MapPoint start = {any(1000), any(1000), 0};
        // Starts in a block or in the river are skipped, so a walk without points counts as
        // failed.
        if (!world.surfaces[0].Holds({start.x, start.y})) continue;
        const f32 angle = any(2 * MATH_PI);
        const std::span<const PathPoint> points =
            Walk(start, {std::cos(angle), std::sin(angle)}, 700, i % 2 ? PATH_WALK_SLIDE : PATH_WALK_STRAIGHT);
        failed += points.empty();
        EXPECT_LT(Measure(start, points), 701);
        // Stops at the first bad walk and names its start and angle, which is enough to repeat it.
        if (HasFailure()) {
            ADD_FAILURE() << i << ": from " << start.x << ", " << start.y << " towards " << angle;
            break;
        }
    }
    EXPECT_EQ(failed, 0u);
}
