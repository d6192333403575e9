/*
 * Loads small worlds, which PathWorld stores as bytes, and checks what comes out: trapezoids with
 * their neighbours, paired portals, prop layers, obstacle cells and blocked tiles. Damaged copies
 * of such bytes must be refused. A test describes surfaces, doors and obstacles, gets a CPath from
 * them and hands it to PathPtr, which destroys it at the end of its scope.
 */
#include <gtest/gtest.h>

#include <limits>

#include "PathWorld.h"

namespace {

struct PathDelete {
    void operator()(CPath* path) const { PathDestroy(path); }
};
using PathPtr = std::unique_ptr<CPath, PathDelete>;

constexpr Rect4f ROOM = {0, 0, 1000, 1000};

// The box and the two cuts split the room at 300, 450, 550 and 700 into five bands with 1, 2, 2, 2
// and 1 trapezoids, eight together. The cuts give the box sides of just the height of the doors,
// since a door takes in whole trapezoids.
PathWorld TwoSurfaces() {
    PathWorld world;
    world.surfaces = {{ROOM, {PathHole::Box(400, 300, 600, 700)}, {450, 550}},
                      {{400, 450, 600, 550}, {}, {}, 7},
                      {{0, 0, 10, 10}, {}, {}, 7},
                      {{0, 0, 10, 10}, {}, {}, 9},
                      {{0, 0, 10, 10}, {}, {}, 7}};
    world.doors = {{0, 1, 400, 450, 550}, {1, 0, 600, 450, 550}};
    return world;
}

}  // namespace

TEST(PathData, HoldsTheSurfacesAndTheWaysBetweenThem) {
    PathWorld world = TwoSurfaces();
    // The mark is stored with the data and must not keep it from loading.
    world.isStale = true;
    const PathPtr path(world.Load());
    ASSERT_TRUE(path);
    EXPECT_FALSE(PathIsDataCurrent(*path));
    const PathStaticData& data = path->staticData;
    ASSERT_EQ(data.map.size(), 5u);
    EXPECT_EQ(data.trapezoidCount, 8u + 4);
    // Trapezoids are numbered across the surfaces, so this one follows the room's 0 to 7.
    EXPECT_EQ(data.map[1].trapezoids[0].index, 8u);

    // Trapezoid 0 is the band below the box; 1 and 2 stand left and right of the box, from 300 to
    // 450.
    const PathTrapezoid &below = data.map[0].trapezoids[0], &left = data.map[0].trapezoids[1];
    EXPECT_EQ(below.upperLeft, &left);
    EXPECT_EQ(below.upperRight, &data.map[0].trapezoids[2]);
    EXPECT_EQ(below.lowerLeft, nullptr);
    EXPECT_EQ(left.lowerLeft, &below);

    const PathPortal &enter = data.map[0].portals[0], &leave = data.map[1].portals[0];
    EXPECT_EQ(enter.pair, &leave);  // though it was read later
    EXPECT_EQ(leave.pair, &enter);
    EXPECT_EQ(leave.targetMap, 0);
    ASSERT_EQ(enter.trapezoids.size(), 1u);
    EXPECT_EQ(enter.trapezoids[0]->yLower, 450);

    // Layers count up while surfaces in a row share a prop and start again after a different one:
    // 7, 7, 9, 7 gives 0, 1, 0, 0. A stored prop of 0 comes back as NONE.
    constexpr u32 NONE = 0xFFFFFFFF, PROPS[][2] = {{NONE, NONE}, {7, 0}, {7, 1}, {9, 0}, {7, 0}};
    for (u32 map = 0; map < 5; ++map) {
        u32 prop, layer;
        PathGetProp(*path, map, &prop, &layer);
        EXPECT_EQ(prop, PROPS[map][0]);
        EXPECT_EQ(layer, PROPS[map][1]);
    }
    EXPECT_EQ(PathFindPropMap(*path, 7, 1), 2u);
    // Maps 1 and 4 both have prop 7 and layer 0; the first one counts. An unknown prop gives 0.
    EXPECT_EQ(PathFindPropMap(*path, 7, 0), 1u);
    EXPECT_EQ(PathFindPropMap(*path, 8, 0), 0u);
}

TEST(PathData, DamagedDataIsRefused) {
    TArray<u8> data;
    TwoSurfaces().Store(&data);
    CMsProgress progress;
    const auto load = [&](std::span<const u8> bytes) { return PathPtr(PathLoad({}, bytes, progress)); };
    EXPECT_TRUE(load(data.Span()));
    data[12] = 99;  // nobody asks for the tag of the start points
    EXPECT_TRUE(load(data.Span()));
    for (u32 size = 0; size < data.Count(); ++size)
        EXPECT_FALSE(load(data.Span().first(size))) << size << " bytes";

    for (const u32 position : {0u, 4u, 17u}) {  // magic, version, tag of the path maps
        ++data[position];
        EXPECT_FALSE(load(data.Span())) << position;
        --data[position];
    }
    std::fill_n(&data[8], 4, 0xFF);  // saved without paths
    EXPECT_FALSE(load(data.Span()));
    data[8] = 0;

    // Every number that refers to something, one after the other: none may lead out of its table.
    u32 refused = 0;
    // Position 22 follows 12 bytes of header and two chunk heads of 5 bytes. The window moves by
    // single bytes and is restored after each load, so one damage is tried at a time. Overwritten
    // coordinates refer to nothing, which is why a third is enough.
    for (u32 position = 22; position + 4 <= data.Count(); ++position) {
        u8 kept[4];
        std::copy_n(&data[position], 4, kept);
        std::fill_n(&data[position], 4, 0x7F);
        refused += !load(data.Span());
        std::copy_n(kept, 4, &data[position]);
    }
    EXPECT_GT(refused, data.Count() / 3);
}

TEST(PathObstacles, StandInTheirCells) {
    constexpr Rect4f RECT = {-1024, 0, 2048, 2048};
    PathObstacleGrid grid;
    // The gap to the border decides for circles outside: 2148 - 0.5 - 2048 = 99.5 still gets in,
    // while -1024 - (-1200 + 76) = 100 doesn't.
    constexpr Circle2f OBSTACLES[] = {{-500, 500, 0},                         // one walks through it
                                      {0, 1024, 50},                          // in four cells
                                      {2000, 100, 10},                        // in the last one
                                      {2148, 100, 0.5f},                      // outside, and reaches in by its margin
                                      {2150, 500, 50},   {-1200, 1000, 76}};  // touches the border
    PathObstacleGridBuild(RECT, OBSTACLES, &grid);
    EXPECT_EQ(grid.size, (Coord2u{3, 2}));
    // Cells are 1024 wide and run in rows from the top, so y = 100 falls into the second row and x
    // = 2000 into its third column, which is index 5.
    constexpr u32 COUNTS[] = {1, 1, 0, 1, 1, 3};
    for (u32 i = 0; i < 6; ++i)
        EXPECT_EQ(grid.cells[i].count, COUNTS[i]) << i;

    TArray<u8> stored;
    PathObstacleGridWrite(grid, &stored);
    CByteReader reader(stored.Span());
    PathObstacleGrid read;
    ASSERT_TRUE(PathObstacleGridRead(reader, &read));
    // This point and the next lie in diagonally opposite cells, and both must find the circle at
    // (0, 1024).
    EXPECT_TRUE(PathObstacleGridHolds(read, RECT, {20, 1000}));
    EXPECT_TRUE(PathObstacleGridHolds(read, RECT, {-20, 1040}));
    EXPECT_FALSE(PathObstacleGridHolds(read, RECT, {0, 974}));  // on the circle
    EXPECT_FALSE(PathObstacleGridHolds(read, RECT, {-500, 500}));
    EXPECT_FALSE(PathObstacleGridHolds(read, RECT, {2048, 500}));  // on the border

    // These share one cell, so the 45 circles beyond 255 are dropped.
    const std::vector<Circle2f> crowd(300, Circle2f{500, 500, 10});
    PathObstacleGridBuild(RECT, crowd, &grid);
    EXPECT_EQ(grid.obstacles.Count(), 255u);  // a cell can't store more
}

TEST(PathObstacles, AreMetByWhatMoves) {
    PathWorld world;
    world.surfaces = {{{0, 0, 4096, 4096}, {}, {}}};
    world.obstacleRect = {0, 0, 4096, 4096};
    world.obstacles = {{500, 500, 50}, {900, 500, 50}, {3500, 520, 50}};
    const PathPtr path(world.Load());
    ASSERT_TRUE(path);
    constexpr f32 NONE = std::numeric_limits<f32>::infinity();
    // The mover's radius of 10 adds to the obstacle's 50: from x = 100 to 500 that leaves 400 - 60
    // = 340. The far one stands 20 aside, so contact comes sqrt(60 * 60 - 20 * 20) = 56.6 before
    // its center.
    const struct {
        Coord2f origin, direction;
        f32 t, x;
    } CASES[] = {
        {{100, 500}, {1, 0}, 340, 500},         // the nearer one
        {{100, 500}, {2, 0}, 170, 500},         // in directions
        {{1000, 500}, {1, 0}, 2443.37f, 3500},  // some cells away
        {{445, 500}, {1, 0}, 0, 500},           // they touch already
        {{445, 500}, {-1, 0}, NONE, NONE},      // one may leave
        {{100, 700}, {1, 0}, NONE, NONE},       // past all
        {{100, 500}, {0, 0}, NONE, NONE},
    };
    for (const auto& each : CASES) {
        Coord2f center;
        f32 radius;
        const f32 t = PathQueryObstacle(*path, world.obstacleRect, each.origin, each.direction, 10, {0, 0, 4096, 4096},
                                        &center, &radius);
        // Two infinities have no difference to compare with a tolerance.
        if (each.t == NONE)
            EXPECT_EQ(t, NONE);
        else
            EXPECT_NEAR(t, each.t, 0.1f);
        EXPECT_EQ(center.x, each.x);
        EXPECT_EQ(radius, each.t == NONE ? 0 : 50);
    }
}

TEST(PathData, CoversTiles) {
    PathWorld world;
    // Eleven tiles of 96 make 1056. The ground fills columns and rows 1 to 9, the hole 3 to 6, and
    // row 0 is the top one.
    world.surfaces = {{{96, 96, 960, 960}, {PathHole::Box(288, 288, 672, 672)}, {}}};
    const PathPtr path(world.Load());
    ASSERT_TRUE(path);
    std::vector<u8> tiles(11 * 11, 1);
    PathRasterizeTileMap(*path, {0, 1056}, {11, 11}, tiles);
    const auto isBlocked = [&](u32 column, u32 row) { return tiles[row * 11 + column]; };
    EXPECT_TRUE(isBlocked(5, 0));  // above
    EXPECT_FALSE(isBlocked(5, 1));
    EXPECT_TRUE(isBlocked(5, 5));  // in the hole
    EXPECT_FALSE(isBlocked(1, 5));
    EXPECT_TRUE(isBlocked(0, 5));
    EXPECT_TRUE(isBlocked(5, 10));  // below
}
