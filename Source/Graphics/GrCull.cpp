#include "Graphics/GrCull.h"

#include <algorithm>

#include "Base/Math.h"
#include "Graphics/GrTransform.h"

namespace {

constexpr u32 MAX_LINE_COUNT = 5;
constexpr f32 TOLERANCE = 1e-4f;  // of directions, so that rounding doesn't tilt what stands upright

// The inside of the view's outline lies where x a + y b + c <= 0 for every line.
struct Line {
    f32 x, y, c;
    bool operator==(const Line&) const = default;
};

struct Outline {
    Line line[MAX_LINE_COUNT];
    u32 lineCount = 0;
};

// An edge of the view pyramid: the two faces that meet there, its ends, and the other corners of the faces.
struct Edge {
    u8 a, b, p, q, a1, a2, b1, b2;
};
constexpr Edge EDGES[] = {
    {0, 1, 0, 1, 4, 4, 2, 2}, {1, 2, 0, 2, 1, 1, 3, 3}, {2, 3, 0, 3, 2, 2, 4, 4}, {3, 0, 0, 4, 3, 3, 1, 1},
    {0, 4, 1, 4, 0, 0, 3, 2}, {1, 4, 2, 1, 0, 0, 4, 4}, {2, 4, 3, 2, 0, 0, 1, 4}, {3, 4, 4, 3, 0, 0, 2, 1},
};

f32 SquaredLength(const Coord3f& from, const Coord3f& to) {
    return MathDot(to - from, to - from);
}

// Of a vertical face only the longest edge counts.
bool IsLongest(const Coord3f& p, const Coord3f& q, const Coord3f& r1, const Coord3f& r2) {
    const f32 length = SquaredLength(p, q);
    return length >= SquaredLength(p, r1) && length >= SquaredLength(q, r1) && length >= SquaredLength(p, r2) &&
           length >= SquaredLength(q, r2);
}

void GrCullAddEdgeLine(const Edge& edge, const Coord4f planes[5], const Coord3f points[5], Outline* outline) {
    const Coord4f &a = planes[edge.a], &b = planes[edge.b];
    const Coord3f &p = points[edge.p], &q = points[edge.q];
    const Coord2f along = {q.x - p.x, q.y - p.y};
    if (MathDot(along, along) <= TOLERANCE * TOLERANCE * SquaredLength(p, q)) return;  // upright: a point from above
    const auto side = [](f32 z) { return std::fabs(z) <= TOLERANCE ? 0 : z > 0 ? 1 : -1; };
    if (side(a.z) && side(a.z) == side(b.z)) return;  // not on the outline
    if (!side(a.z) && !IsLongest(p, q, points[edge.a1], points[edge.a2])) return;
    if (!side(b.z) && !IsLongest(p, q, points[edge.b1], points[edge.b2])) return;

    const Coord2f normal = MathNormalize(Coord2f{-along.y, along.x});
    Line line = {normal.x, normal.y, -(normal.x * p.x + normal.y * p.y)};
    if (!line.x) return;
    const Coord2f outwards = {a.x + b.x, a.y + b.y};
    if ((MathCross(outwards, along) > 0) != (MathCross(normal, along) > 0)) line = {-line.x, -line.y, -line.c};
    if (std::find(outline->line, outline->line + outline->lineCount, line) != outline->line + outline->lineCount)
        return;
    // More than the outline has sides: rounding made two lines of one.
    if (outline->lineCount < MAX_LINE_COUNT) outline->line[outline->lineCount++] = line;
}

}  // namespace

void GrCullGrid(const Coord2f& gridStep, i32 firstRow, std::span<GrCellSpan> rows, GrCellRect* overallBounds) {
    ASSERT(gridStep.x > 0);
    ASSERT(gridStep.y > 0);
    ASSERT(!rows.empty() || overallBounds);
    Coord4f planes[5];
    Coord3f points[5];
    GrFrustumGetVolume(GrFrustumGetCurrent(), planes, points);
    Coord2f low = {points[0].x, points[0].y}, high = low;
    for (const Coord3f& point : points) {
        low = {std::min(low.x, point.x), std::min(low.y, point.y)};
        high = {std::max(high.x, point.x), std::max(high.y, point.y)};
    }
    const Coord2f cells = {1 / gridStep.x, 1 / gridStep.y};
    const GrCellRect bounds = {MathFloorToInt(low.x * cells.x), MathFloorToInt(low.y * cells.y),
                               MathCeilToInt(high.x * cells.x), MathCeilToInt(high.y * cells.y)};
    if (overallBounds) *overallBounds = bounds;
    if (rows.empty()) return;

    Outline outline;
    for (const Edge& edge : EDGES)
        GrCullAddEdgeLine(edge, planes, points, &outline);
    for (std::size_t row = 0; row < rows.size(); ++row) {
        const i32 cellY = firstRow + static_cast<i32>(row);
        rows[row] = {};
        if (cellY < bounds.y0 || cellY >= bounds.y1) continue;
        const f32 bottom = static_cast<f32>(cellY) * gridStep.y;
        f32 x0 = low.x, x1 = high.x;
        for (u32 i = 0; i < outline.lineCount; ++i) {
            // The side of the row where the line leaves the most room.
            const Line& line = outline.line[i];
            const f32 y = line.y > 0 ? bottom : bottom + gridStep.y;
            const f32 x = (-y * line.y - line.c) / line.x;
            if (line.x < 0)
                x0 = std::max(x0, x);
            else
                x1 = std::min(x1, x);
        }
        if (x1 < x0) std::swap(x0, x1);  // in a corner of the outline the rounding may exceed the width
        rows[row] = {MathFloorToInt(x0 * cells.x), MathCeilToInt(x1 * cells.x)};
    }
}
