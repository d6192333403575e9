/*
 * Checks which cells of a ground grid GrCullGrid marks for a camera, as a span of columns per row
 * and as one bounding rectangle. Random points within random views must fall into marked cells,
 * while the spans together must stay well below the rectangles. Each check first sets the global
 * projection and view through Look, which GrCullGrid and the unprojection then share.
 */
#include "Graphics/GrCull.h"

#include <gtest/gtest.h>

#include <random>

#include "Base/Math.h"
#include "Graphics/GrTransform.h"

namespace {

constexpr f32 STEP = 192;
constexpr i32 FIRST_ROW = -40;

void Look(const Coord3f& eye, const Coord3f& target) {
    GrTransformSetOccluders({});
    GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
    GrTransformPerspective(GR_TRANSFORM_PROJECTION, 1, 3000, 16.0f / 9, GR_PERSPECTIVE_HEIGHT);
    GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
    const Coord3f forward = MathNormalize(target - eye);
    // When looking straight up or down, the usual up vector would be parallel to the view and
    // define no camera axes, so y takes its place.
    const Coord3f up = std::fabs(forward.z) > 0.99f ? Coord3f{0, 1, 0} : Coord3f{0, 0, -1};
    GrTransformLookAt(GR_TRANSFORM_VIEW, eye, target, up);
}

}  // namespace

TEST(CullGrid, NeverLeavesOutWhatCanBeSeen) {
    std::mt19937 random(7);
    // Gives -range to range: a remainder of 15000 becomes 0.5 of the range. The seed is fixed, so
    // a failure can be repeated.
    const auto number = [&](f32 range) { return range * (static_cast<f32>(random() % 20001) / 10000 - 1); };
    f64 marked = 0, box = 0;
    for (u32 view = 0; view < 400; ++view) {
        const Coord3f eye = {number(3000), number(3000), -number(500)};
        // Also straight down, level, and along the axes.
        const Coord3f directions[] = {
            {0, 0, 1}, {1, 0, 0}, {number(1), number(1), 0}, {0, -1, number(1)}, {number(1), number(1), number(1)}};
        Look(eye, eye + directions[view % arrsize(directions)] * 100);
        GrCellSpan rows[80];
        GrCellRect bounds;
        GrCullGrid({STEP, STEP}, FIRST_ROW, rows, &bounds);
        for (const GrCellSpan& row : rows)
            marked += row.end - row.first;
        box += (bounds.x1 - bounds.x0) * (bounds.y1 - bounds.y0);
        for (u32 i = 0; i < 300; ++i) {
            const Coord3f edge = GrTransformUnproject(number(1), number(1), true);
            // Any fraction of the way from the eye to the unprojected point is still within the
            // view.
            const Coord3f seen = eye + (edge - eye) * static_cast<f32>(random() % 1001 / 1000.0);
            // Rounds down, not toward zero: y = -100 is in cell -1, which is row 39.
            const i32 x = MathFloorToInt(seen.x / STEP), y = MathFloorToInt(seen.y / STEP);
            EXPECT_TRUE(x >= bounds.x0 && x < bounds.x1 && y >= bounds.y0 && y < bounds.y1) << view;
            const i32 row = y - FIRST_ROW;
            // The rows cover the cells -40 to 39. The bounds aren't cut to them, so a point
            // further out is checked against the bounds alone.
            if (row < 0 || row >= 80) continue;
            EXPECT_TRUE(x >= rows[row].first && x < rows[row].end) << view << ": " << x << " in row " << y;
        }
        if (HasFailure()) return;
    }
    EXPECT_LT(marked, box * 0.85);  // and leaves out much of what can't
}

TEST(CullGrid, RowsBesideTheViewAreEmpty) {
    // Straight down, the view covers an upright rectangle, so each row within the bounds must have
    // their full width.
    Look({0, 0, -1000}, {0, 0, 0});
    GrCellSpan rows[80];
    GrCullGrid({STEP, STEP}, FIRST_ROW, rows, nullptr);
    GrCellRect bounds;
    GrCullGrid({STEP, STEP}, 0, {}, &bounds);
    for (i32 i = 0; i < 80; ++i) {
        const bool inside = i + FIRST_ROW >= bounds.y0 && i + FIRST_ROW < bounds.y1;
        EXPECT_EQ(rows[i], (inside ? GrCellSpan{bounds.x0, bounds.x1} : GrCellSpan{})) << i;
    }
    EXPECT_DEATH(GrCullGrid({0, STEP}, 0, {}, &bounds), "gridStep.x > 0");
}
