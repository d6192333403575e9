#include "Base/GridWalk.h"

#include <gtest/gtest.h>

#include <vector>

#include "Base/Math.h"

namespace {

constexpr Rect4f GRID = {-10, 0, 30, 40};  // cells of 10 x 10

std::vector<Coord2u> Walk(Coord2f from, Coord2f to, const Rect4f* clip = nullptr) {
    CGridLineWalker walker;
    walker.Init(GRID, {4, 4});
    std::vector<Coord2u> cells;
    if (!(clip ? walker.StartRay(from, to - from, *clip) : walker.StartSegment(from, to))) return cells;
    do {
        cells.push_back({walker.Column(), walker.Row()});
        const Rect4f rect = walker.GetCellRect();
        EXPECT_FLOAT_EQ(rect.left, -10 + 10.0f * static_cast<f32>(walker.Column()));
        EXPECT_FLOAT_EQ(rect.top, 40 - 10.0f * static_cast<f32>(walker.Row()));
    } while (walker.Step());
    return cells;
}

}  // namespace

TEST(GridWalk, VisitsTheCellsOfALine) {
    using Cells = std::vector<Coord2u>;
    EXPECT_EQ(Walk({-5, 35}, {12, 35}), (Cells{{0, 0}, {1, 0}, {2, 0}}));
    EXPECT_EQ(Walk({5, 5}, {5, 5}), (Cells{{1, 3}}));                                     // a point
    EXPECT_EQ(Walk({-5, 5}, {15, 25}), (Cells{{0, 3}, {0, 2}, {1, 2}, {1, 1}, {2, 1}}));  // up before right at a corner
    EXPECT_EQ(Walk({-20, 15}, {-5, 15}), (Cells{{0, 2}}));                                // from outside
    EXPECT_EQ(Walk({-20, 15}, {-11, 15}), Cells{});
    EXPECT_EQ(Walk({25, 15}, {100, 15}), (Cells{{3, 2}}));
    const Rect4f clip = {0, 10, 12, 20};
    EXPECT_EQ(Walk({5, 15}, {6, 15}, &clip), (Cells{{1, 2}, {2, 2}}));
    EXPECT_EQ(Walk({25, 15}, {26, 15}, &clip), Cells{});
}

TEST(MathPolygon, KnowsWhatIsInside) {
    const Coord2f star[] = {{0, 0}, {100, 0}, {100, 100}, {50, 20}, {0, 100}};
    EXPECT_TRUE(MathPointInPolygon2d({10, 10}, star));
    EXPECT_FALSE(MathPointInPolygon2d({50, 60}, star));
    EXPECT_FALSE(MathPointInPolygon2d({-1, 10}, star));
    EXPECT_FALSE(MathPointInPolygon2d({10, 10}, {}));
    f32 radiusSq;
    EXPECT_EQ(MathPolygonCenter2d(std::span(star, 2), &radiusSq), (Coord2f{50, 0}));
    EXPECT_EQ(radiusSq, 2500);
}
