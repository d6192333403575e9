/*
 * Checks the math helpers on small cases that can be worked out by hand: rounding, fast
 * approximations, intersections in the plane and in space, smoothing and colours. Most cases sit
 * on a border, such as a touching end, a zero length or a miss by little, because that is where a
 * changed formula would first differ. Results with a plain equality check have to be exact.
 */
#include "Base/Math.h"

#include <gtest/gtest.h>

TEST(Math, RoundsHalvesAwayFromZero) {
    // Adding a half and rounding down would fail two of these rows: 0.49999997 plus 0.5 becomes 1
    // in single precision, and 8388609 plus 0.5 becomes 8388610.
    struct {
        f32 value;
        i32 rounded, floor, ceil;
    } const rows[] = {{0.5f, 1, 0, 1},
                      {-0.5f, -1, -1, 0},
                      {0.49999997f, 0, 0, 1},
                      {2.5f, 3, 2, 3},
                      {-2.4f, -2, -3, -2},
                      {0, 0, 0, 0},
                      {8388609, 8388609, 8388609, 8388609},
                      {-7.0f, -7, -7, -7}};
    for (const auto& row : rows) {
        EXPECT_EQ(MathRoundToInt(row.value), row.rounded) << row.value;
        EXPECT_EQ(MathRound(row.value), row.rounded) << row.value;
        EXPECT_EQ(MathFloorToInt(row.value), row.floor) << row.value;
        EXPECT_EQ(MathCeilToInt(row.value), row.ceil) << row.value;
    }
    // This is the largest float below 2 to the 32nd; it doesn't fit into a signed integer.
    EXPECT_EQ(MathRoundToUnsigned(4294967040.f), 4294967040u);
    EXPECT_EQ(MathRoundToUnsigned(-0.4f), 0u);
    EXPECT_DEATH(MathRoundToUnsigned(-0.6f), "val >= -0.5f");
    EXPECT_DEATH(MathFloorToUnsigned(-0.1f), "val >= 0");
}

TEST(Math, ApproximatesWithinHalfAPercent) {
    // Steps of one percent cover twelve powers of ten. Multiplying by the exact inverse gives the
    // relative error at every size.
    for (f32 x = 1e-6f; x < 1e6f; x *= 1.01f) {
        EXPECT_NEAR(MathRecip(x) * x, 1, 0.005f);
        EXPECT_NEAR(MathRecip(-x) * x, -1, 0.005f);
        EXPECT_NEAR(MathSqrt(x) / std::sqrt(x), 1, 0.005f);
        EXPECT_NEAR(MathRecipSqrt(x) * std::sqrt(x), 1, 0.005f);
    }
    // These pin the approximation itself: the true values 0.5, 1.4142 and 0.1 would fail. A more
    // exact method therefore changes results and shows up here.
    EXPECT_NEAR(MathRecip(2), 0.499f, 0.0005f);
    EXPECT_NEAR(MathSqrt(2), 1.4197f, 0.00005f);
    EXPECT_NEAR(MathRecipSqrt(100), 0.09975f, 0.00001f);
}

TEST(Math, CutsLinesAndCircles) {
    f32 t1 = 7, t2 = 7;
    // Each line is a point and a direction. Parallel lines never meet, and the two results keep
    // their 7.
    EXPECT_FALSE(MathIntersectLines2d({0, 0}, {1, 1}, {5, 0}, {2, 2}, &t1, &t2));
    EXPECT_EQ(t1, 7);
    // The lines meet at (3, 0): one and a half times the first direction, a quarter of the second.
    EXPECT_TRUE(MathIntersectLines2d({0, 0}, {2, 0}, {3, -1}, {0, 4}, &t1, &t2));
    EXPECT_EQ(t1, 1.5f);
    EXPECT_EQ(t2, 0.25f);
    // The same crossing lies at 1.5, beyond the end of the first segment at 1.
    EXPECT_FALSE(MathSegmentsIntersect2d({0, 0}, {2, 0}, {3, -1}, {0, 4}));
    EXPECT_TRUE(MathSegmentsIntersect2d({0, 0}, {2, 0}, {1, 1}, {0, -4}));
    // Here they meet exactly at the end of the first segment, which counts as a hit.
    EXPECT_TRUE(MathSegmentsIntersect2d({0, 0}, {2, 0}, {2, -1}, {0, 4}));

    const Circle2f circle{5, 0, 1};
    // The circle reaches from x = 4 to x = 6, so steps of 2 enter it at 2 and leave it at 3.
    EXPECT_TRUE(MathIntersectLineCircle2d(circle, {0, 0}, {2, 0}, &t1, &t2));
    EXPECT_EQ(t1, 2);
    EXPECT_EQ(t2, 3);
    // The segment stops at x = 2, before the circle begins.
    EXPECT_FALSE(MathIntersectSegmentCircle2d(circle, {0, 0}, {2, 0}, &t1, &t2));
    EXPECT_TRUE(MathIntersectSegmentCircle2d(circle, {4.5f, 0}, {0.5f, 0}, &t1, &t2));  // inside
    EXPECT_FALSE(MathIntersectLineCircle2d(circle, {0, 2}, {2, 0}, &t1, &t2));
    // A direction without length gives no line, even from the centre of the circle.
    EXPECT_FALSE(MathIntersectLineCircle2d(circle, {5, 0}, {0, 0}, &t1, &t2));
}

TEST(Math, FindsTheNearestPoints) {
    const Coord3f a{0, 0, 0}, b{0.1f, 0.7f, 0.3f};
    // Both points lie beyond an end, so the result is clamped to that end and must equal it
    // exactly.
    EXPECT_EQ(MathClosestPointOnSegment({1, 9, 1}, a, b), b);
    EXPECT_EQ(MathClosestPointOnSegment({-1, -9, 1}, a, b), a);
    f32 t;
    EXPECT_EQ(MathDistSqPointSegment2d({1, 3}, {0, 0}, {4, 0}, &t), 9);
    EXPECT_EQ(t, 0.25f);
    EXPECT_EQ(MathDistSqPointSegment2d({3, 4}, {0, 0}, {0, 0}), 25);  // a segment without length
    EXPECT_EQ(MathNormalize(Coord3f{}), Coord3f{});
    // The fourth number is the offset that makes points of the plane give zero: 1 * 5 - 5.
    EXPECT_EQ(MathPlaneFromPoints({0, 0, 5}, {1, 0, 5}, {0, 1, 5}), (Coord4f{0, 0, 1, -5}));
}

TEST(Math, SweepsASphereOntoATriangle) {
    const Coord3f a{0, 0, 0}, b{0, 10, 0}, c{10, 0, 0};  // seen from above
    struct {
        Coord3f centre, direction;
        f32 maxDistance;
        bool hits;
        f32 distance;
    } const rows[] = {
        {{2, 2, 5}, {0, 0, -1}, 100, true, 4},
        {{2, 2, 5}, {0, 0, -1}, 3.9f, false, 0},
        {{2, 2, 5}, {0, 0, 1}, 100, false, 0},
        {{2, 2, -5}, {0, 0, 1}, 100, false, 0},            // from behind
        {{-0.6f, 5, 5}, {0, 0, -1}, 100, true, 5 - 0.8f},  // on its edge
        {{-2, 5, 5}, {0, 0, -1}, 100, false, 0},
        {{2, 2, 1}, {1, 0, 0}, 100, false, 0},  // slides along it
    };
    for (const auto& row : rows) {
        f32 distance = 0;
        EXPECT_EQ(MathSweepSphereTriangle(row.centre, 1, row.direction, row.maxDistance, a, c, b, &distance), row.hits);
        EXPECT_NEAR(distance, row.distance, 0.03f);
    }
}

TEST(Math, FindsTheHighestPointOfATriangleInADisc) {  // up is -z
    // The disc has radius 5 around the origin, and with up at -z the highest point is the smallest
    // z. On the slope z equals x, so the rim at x = -5 gives -5. The third triangle begins at x =
    // -3, and its edge there gives -99.
    struct {
        Coord3f a, b, c;
        std::optional<f32> top;  // within 5 of the middle
    } const rows[] = {
        {{-99, -99, 7}, {99, -99, 7}, {0, 99, 7}, 7},
        {{-99, -99, -99}, {99, -99, 99}, {0, 99, 0}, -5},  // a slope: on the rim
        {{-3, -99, -99}, {-3, 99, -99}, {99, 0, 3}, -99},  // it ends before the rim
        {{-1, 0, -3}, {1, 0, 3}, {0, 1, 0}, -3},           // all of it
        {{3, -99, -10}, {3, 99, -10}, {3, 0, 99}, -10},    // a wall
        {{6, -99, -10}, {6, 99, -10}, {99, 0, -10}, {}},
    };
    for (const auto& row : rows)
        for (const auto& [b, c] : {std::pair(row.b, row.c), std::pair(row.c, row.b)}) {  // from either side
            f32 z;
            ASSERT_EQ(MathTriangleInDisc(5, row.a, b, c, &z), row.top.has_value());
            if (row.top) {
                EXPECT_NEAR(z, *row.top, 1e-3f);
            }
        }
}

TEST(Math, SmoothsTowardsAGoal) {
    // The way through pi is only about 0.08 long. The result may lie on either side of it, so its
    // size is compared without the sign.
    EXPECT_NEAR(std::fabs(MathSmoothAngle(-3.1f, 3.1f, 5, 0.1f)), MATH_PI, 0.001f);  // through pi, not through 0
    EXPECT_NEAR(MathWrapAngle(100), 100 - 32 * MATH_PI, 1e-4f);
    // A step of 100 would pass the goal, so it stops at 3.
    EXPECT_EQ(MathSmoothLinear(1, 3, 100, 1), 3);

    TSmoothDamp<Coord2f> damp{0.5f, {0, 10}, {10, 0}, {}};
    f32 last = 0;
    for (u32 i = 0; i < 100; ++i) {
        MathSmoothDamp2(damp, 0.05f);
        EXPECT_GE(damp.value.x, last);  // it never swings past the target
        EXPECT_LE(damp.value.x, 10.001f);
        // Both parts cover the same distance in opposite directions, so their sum stays 10 as long
        // as they follow the same curve.
        EXPECT_NEAR(damp.value.x + damp.value.y, 10, 0.001f);
        last = damp.value.x;
    }
    EXPECT_NEAR(last, 10, 0.001f);
    // The curve runs from the second point at 0 to the third at 1; the first is not on that
    // stretch.
    EXPECT_EQ(MathSpline3(0, {1, 0, 0}, {2, 5, 0}, {3, 0, 9}), (Coord3f{2, 5, 0}));
    EXPECT_EQ(MathSpline3(1, {1, 0, 0}, {2, 5, 0}, {3, 0, 9}), (Coord3f{3, 0, 9}));
}

TEST(Math, ConvertsColours) {
    // White has no saturation and so no real hue, yet it must come back unchanged.
    for (const Coord3f& rgb :
         {Coord3f{1, 0, 0}, {0.2f, 0.8f, 0.4f}, {0.1f, 0.1f, 0.9f}, {0.9f, 0.1f, 0.8f}, {1, 1, 1}}) {
        Coord3f hsl, back;
        ColorRgbToHsl(rgb.x, rgb.y, rgb.z, &hsl.x, &hsl.y, &hsl.z);
        ColorHslToRgb(hsl.x, hsl.y, hsl.z, &back.x, &back.y, &back.z);
        EXPECT_NEAR(back.x, rgb.x, 1e-4f);
        EXPECT_NEAR(back.y, rgb.y, 1e-4f);
        EXPECT_NEAR(back.z, rgb.z, 1e-4f);
    }
    const u8 colors[][3] = {{0, 10, 255}, {1, 20, 255}};
    u8 mean[3];
    ColorAverage(2, colors, mean);
    // The mean of 0 and 1 is a half and rounds up. For the last channel the sum of 510 must not be
    // cut to a byte.
    EXPECT_EQ(mean[0], 1);
    EXPECT_EQ(mean[1], 15);
    EXPECT_EQ(mean[2], 255);
}
