/*
 * Sorts the two triangles of each grid cell by depth and slope, spreads from each start point over
 * the passable ones, and turns the edges between reached and unreached triangles into closed
 * loops, which are thinned out and stored as segments. The steps of CFlood hand on their results
 * in the triangles' flags, so their order counts: marks open blocked cells, BlockBorder shuts the
 * border again, and only then may Flood run, with Trace after it. Row 0 is the uppermost, while
 * world y grows upwards.
 */
#include <algorithm>
#include <cmath>
#include <deque>
#include <map>

#include "Base/GridWalk.h"
#include "Base/Math.h"
#include "Base/Time.h"
#include "Map/Path/PathBuild.h"

// The ground that one can walk on is flooded from the start points, triangle by triangle; its shore becomes the
// outline of path map 0.

namespace {

enum ETriangle : u32 {
    TRIANGLE_BLOCKED = 0x1,
    TRIANGLE_STEEP = 0x2,  // passable where the slope changes little
    TRIANGLE_REACHED = 0x4,
    TRIANGLE_FIXED = 0x10,  // a portal or a start point lies here
    TRIANGLE_NEAR_FIXED = 0x20,
};
struct Triangle {
    f32 slope = MATH_PI / 2;
    u32 flags = TRIANGLE_BLOCKED;
};

struct SlopeRules {
    f32 steep, blocked, step;
};
// 30, 35 and 15 degrees in radians.
constexpr SlopeRules OLD_RULES = {0.5235988f, 0.6108653f, 0.2617994f};
// 40, 45 and 10 degrees: from a slope of 38 one can enter a steep triangle of 42, from 20 one
// can't.
constexpr SlopeRules RULES = {0.69813174f, 0.7853982f, 0.17453294f};

struct Point {
    Coord2f at;
    u32 flags;  // of the triangle that it came from
};

// The six directions of the grid's edges, in columns and rows.
constexpr Coord2i STEPS[6] = {{1, 0}, {-1, 0}, {0, -1}, {0, 1}, {1, -1}, {-1, 1}};
// Indexed by the kind of the edge just walked. For 0, eastwards, the order is south-west, south,
// east, north-east, north. As the ground lies on the right, the first edge found bounds the same
// patch, so patches that touch only at a vertex get loops of their own.
constexpr u8 NEXT_KINDS[6][5] = {{5, 3, 0, 4, 2}, {4, 2, 1, 5, 3}, {0, 4, 2, 1, 5},
                                 {1, 5, 3, 0, 4}, {3, 0, 4, 2, 1}, {2, 1, 5, 3, 0}};  // from the right to the left

class CFlood {
public:
    // A border one cell wide goes round the ground, so that a triangle inside it has all its
    // neighbours in the array.
    CFlood(const PathGround& ground)
        : m_rules(ground.params.Version() < 2 ? OLD_RULES : RULES), m_size{ground.size.x + 2, ground.size.y + 2} {
        const Rect4f& rect = ground.params.rect;
        m_rect = {rect.left - XY_DIST, rect.top + XY_DIST - static_cast<f32>(m_size.y) * XY_DIST,
                  rect.left - XY_DIST + static_cast<f32>(m_size.x) * XY_DIST, rect.top + XY_DIST};
        m_triangles.resize(std::size_t{m_size.x} * m_size.y * 2);
        // There is one cell less than heights in each direction, so the last column and row repeat
        // those before: with 4 heights in a row, x runs from 1 to 4 and reads at 0, 1, 2 and 2.
        for (u32 y = 1; y < m_size.y - 1; ++y)
            for (u32 x = 1; x < m_size.x - 1; ++x)
                Classify(ground, x, y, std::min(x, ground.size.x - 1) - 1, std::min(y, ground.size.y - 1) - 1);
    }

    void MarkLine(Coord2f from, Coord2f to) {
        CGridLineWalker walker;
        walker.Init(m_rect, m_size);
        if (walker.StartSegment(from, to)) do {
                Mark({walker.Column(), walker.Row()});
            } while (walker.Step());
    }
    void MarkStart(Coord2f point) {
        const Coord2f at = ToGrid(point);
        Mark({static_cast<u32>(at.x), static_cast<u32>(at.y)});
    }
    // Must follow all marks, since these clear the blocked flag and a portal's line may run into
    // the border. From an open border triangle Flood would step out of the array: the one with
    // index 0 has its left neighbour at -1.
    void BlockBorder() {
        for (u32 y = 0; y < m_size.y; ++y)
            for (u32 x = 0; x < m_size.x; ++x)
                if (!x || !y || x == m_size.x - 1 || y == m_size.y - 1) At(x, y, 0) = At(x, y, 1) = {};
    }

    void Flood(Coord2f point) {
        const Coord2f at = ToGrid(point);
        const u32 x = static_cast<u32>(at.x), y = static_cast<u32>(at.y);
        std::deque<u32> queue;
        // The cell's diagonal runs from the upper right to the lower left, so fractions of 0.75
        // and 0.5 lie below it, as they add up to more than 1.
        const bool isLower = at.x - std::floor(at.x) + at.y - std::floor(at.y) > 1;
        // A start on a blocked triangle reaches nothing.
        if (!(At(x, y, isLower).flags & TRIANGLE_BLOCKED)) queue.push_back(Index(x, y, isLower));
        for (; !queue.empty(); queue.pop_front()) {
            const u32 index = queue.front();
            Triangle& triangle = m_triangles[index];
            // The flag is set when a triangle's turn comes, so several neighbours may have queued
            // it by then; the repeats end here.
            if (triangle.flags & TRIANGLE_REACHED) continue;
            triangle.flags |= TRIANGLE_REACHED;
            // The third neighbour is in the row above for an upper triangle, below for a lower
            // one. With 6 columns, the upper triangle of cell (2, 1) is 16, and it borders on 15,
            // 17 and, above, 5.
            const u32 across = index & 1 ? index + 2 * m_size.x - 1 : index - 2 * m_size.x + 1;
            for (const u32 next : {index - 1, index + 1, across}) {
                const Triangle& other = m_triangles[next];
                if (other.flags & (TRIANGLE_BLOCKED | TRIANGLE_REACHED)) continue;
                if (other.flags & TRIANGLE_STEEP && std::abs(other.slope - triangle.slope) >= m_rules.step) continue;
                queue.push_back(next);
            }
        }
    }

    void Trace(std::vector<PathSegment>* segments) {
        CollectEdges();
        std::vector<Point> loop;
        for (std::size_t first = 0; first < m_edges.size(); ++first) {
            if (m_edges[first].isTraced) continue;
            loop.assign({{ToWorld(m_edges[first].start), At(m_edges[first])}});
            std::size_t at = first;
            do {
                Edge& edge = m_edges[at];
                edge.isTraced = true;
                const Coord2i end = {edge.start.x + STEPS[edge.kind].x, edge.start.y + STEPS[edge.kind].y};
                loop.push_back({ToWorld(end), At(edge)});
                at = FindNext(end, edge.kind);
            } while (at != first);
            Simplify(loop);
            for (std::size_t i = 1; i < loop.size(); ++i)
                AddSegment(loop[i - 1].at, loop[i].at, segments);
        }
    }

private:
    struct Edge {  // with the reached ground on its right
        Coord2i start;
        u32 kind;
        u32 triangle;
        bool isTraced = false;
    };

    u32 Index(u32 x, u32 y, bool isLower) const { return (y * m_size.x + x) * 2 + isLower; }
    Triangle& At(u32 x, u32 y, bool isLower) { return m_triangles[Index(x, y, isLower)]; }
    u32 At(const Edge& edge) const { return m_triangles[edge.triangle].flags; }
    // The upper limit makes the cast to a cell stop short of the border: with 6 columns it is
    // 4.99, so cell 4 and not 5.
    Coord2f ToGrid(Coord2f point) const {  // inside the border
        const f32 x = (point.x - m_rect.left) / XY_DIST, y = (m_rect.top - point.y) / XY_DIST;
        return {std::min(std::max(x, 1.0f), static_cast<f32>(m_size.x) - 1.01f),
                std::min(std::max(y, 1.0f), static_cast<f32>(m_size.y) - 1.01f)};
    }
    Coord2f ToWorld(Coord2i vertex) const {
        return {m_rect.left + static_cast<f32>(vertex.x) * XY_DIST, m_rect.top - static_cast<f32>(vertex.y) * XY_DIST};
    }

    void Classify(const PathGround& ground, u32 x, u32 y, u32 column, u32 row) {
        constexpr f32 DEEP = 40;
        const auto height = [&](u32 dx, u32 dy) { return ground.heights[(row + dy) * ground.size.x + column + dx]; };
        const f32 heights[2][3] = {{height(0, 0), height(1, 0), height(0, 1)},
                                   {height(1, 0), height(1, 1), height(0, 1)}};
        for (u32 i = 0; i < 2; ++i) {
            const auto& [a, b, c] = heights[i];
            const f32 dx = i ? b - c : b - a, dy = i ? a - b : a - c;
            // The cosine of the angle between the triangle's normal and the vertical. A rise of
            // XY_DIST along x alone gives 0.707, thus 45 degrees.
            const f32 up = XY_DIST * MathRecipSqrt(dx * dx + dy * dy + XY_DIST * XY_DIST);
            Triangle& triangle = At(x, y, i);
            triangle.slope = std::acos(std::min(up, 1.0f));
            const bool isFloor = ground.params.flags & MAP_PARAMS_FLAG_FLOOR && a >= 0;
            const bool isDeep = a > DEEP && b > DEEP && c > DEEP;
            triangle.flags = isFloor                                      ? 0
                             : isDeep || triangle.slope > m_rules.blocked ? u32{TRIANGLE_BLOCKED}
                             : triangle.slope > m_rules.steep             ? u32{TRIANGLE_STEEP}
                                                                          : 0;
        }
    }

    void Mark(Coord2u cell) {
        constexpr u32 REACH = 2;
        for (u32 y = cell.y - std::min(cell.y, REACH); y <= std::min(cell.y + REACH, m_size.y - 1); ++y)
            for (u32 x = cell.x - std::min(cell.x, REACH); x <= std::min(cell.x + REACH, m_size.x - 1); ++x)
                for (const bool isLower : {false, true})
                    At(x, y, isLower).flags |= TRIANGLE_NEAR_FIXED;
        // Assigned, not added, so that blocked and steep are gone and the cell can be walked on;
        // the cells around only learn that something fixed is near.
        for (const bool isLower : {false, true})
            At(cell.x, cell.y, isLower).flags = TRIANGLE_FIXED | TRIANGLE_NEAR_FIXED;
    }

    void CollectEdges() {
        m_edges.clear();
        m_edgeIndices.clear();
        const auto isReached = [&](u32 x, u32 y, bool isLower) { return At(x, y, isLower).flags & TRIANGLE_REACHED; };
        for (u32 y = 1; y < m_size.y - 1; ++y)
            for (u32 x = 1; x < m_size.x - 1; ++x) {
                const i32 column = static_cast<i32>(x), row = static_cast<i32>(y);
                const auto add = [&](i32 dx, i32 dy, u32 kind, bool isLower) {
                    const Coord2i start = {column + dx, row + dy};
                    m_edgeIndices[{start.x, start.y, kind}] = m_edges.size();
                    m_edges.push_back({start, kind, Index(x, y, isLower)});
                };
                // The sides run clockwise round their triangle, which puts it on their right.
                if (isReached(x, y, false)) {
                    if (!isReached(x, y, true)) add(1, 0, 5, false);
                    if (!isReached(x - 1, y, true)) add(0, 1, 2, false);
                    if (!isReached(x, y - 1, true)) add(0, 0, 0, false);
                }
                if (isReached(x, y, true)) {
                    if (!isReached(x + 1, y, false)) add(1, 0, 3, true);
                    if (!isReached(x, y, false)) add(0, 1, 4, true);
                    if (!isReached(x, y + 1, false)) add(1, 1, 1, true);
                }
            }
    }
    std::size_t FindNext(Coord2i vertex, u32 kind) const {
        for (const u32 next : NEXT_KINDS[kind]) {
            const auto found = m_edgeIndices.find({vertex.x, vertex.y, next});
            if (found != m_edgeIndices.end()) return found->second;
        }
        ASSERT_FAIL("No adjacent edge");
    }

    bool IsFixedUnder(Coord2f from, Coord2f to) {
        CGridLineWalker walker;
        walker.Init(m_rect, m_size);
        if (walker.StartSegment(from, to)) do {
                for (const bool isLower : {false, true})
                    if (At(walker.Column(), walker.Row(), isLower).flags & TRIANGLE_FIXED) return true;
            } while (walker.Step());
        return false;
    }
    // Whether a line may stand for all points between its ends.
    bool IsShortcut(std::span<const Point> points) {
        // The sum keeps many small cuts in check: three points 120 away each pass the first limit,
        // but add up to 360.
        constexpr f32 MAX_DISTANCE_SQ = 136 * 136, MAX_SUM = 300;
        const Coord2f a = points.front().at, way = points.back().at - a;
        const f32 scale = MathRecip(MathDot(way, way));
        f32 sum = 0;
        bool isNearFixed = false;
        for (const Point& point : points.subspan(1, points.size() - 2)) {
            const Coord2f to = point.at - a;
            // With the ground on the right of the outline, points left out on the left of the line
            // cost some ground, while those on the right would let in ground that wasn't reached.
            if (to.y * way.x - to.x * way.y < 0) return false;
            const Coord2f away = to - way * std::clamp(MathDot(to, way) * scale, 0.0f, 1.0f);
            const f32 distanceSq = MathDot(away, away);
            sum += std::sqrt(distanceSq);
            if (distanceSq > MAX_DISTANCE_SQ || sum > MAX_SUM) return false;
            isNearFixed |= (point.flags & TRIANGLE_NEAR_FIXED) != 0;
        }
        return !isNearFixed || !IsFixedUnder(a, points.back().at);
    }

    // Greedy: from each anchor it jumps to the farthest point found that a straight line may
    // reach. A miss doesn't end the search, as a later point may fit again; seven in a row do.
    void Simplify(std::vector<Point>& loop) {
        constexpr u32 MAX_MISSES = 7;
        std::vector<Point> result = {loop[0]};
        for (std::size_t anchor = 0; anchor + 1 < loop.size();) {
            std::size_t best = anchor + 1;
            u32 misses = 0;
            for (std::size_t next = anchor + 2; next < loop.size() && misses < MAX_MISSES; ++next) {
                const bool isGood = IsShortcut(std::span(loop).subspan(anchor, next - anchor + 1));
                misses = isGood ? 0 : misses + 1;
                if (isGood) best = next;
            }
            anchor = best;
            const Point& point = loop[best];
            if (point.at == result.back().at) continue;
            const std::size_t count = result.size();
            if (count > 1 &&
                MathCross(result[count - 1].at - result[count - 2].at, point.at - result[count - 2].at) == 0)
                result.back() = point;
            else
                result.push_back(point);
        }
        if (result.size() >= 4) SmoothCorners(result);
        const auto isSame = [](const Point& a, const Point& b) { return a.at == b.at; };
        result.erase(std::unique(result.begin(), result.end(), isSame), result.end());
        // A closed triangle has 4 points, its start twice; with fewer no area is left, and the
        // loop gives no segments.
        if (result.size() < 4) result.clear();
        loop.swap(result);
    }
    static void SmoothCorners(std::vector<Point>& loop) {
        constexpr f32 SHORT_SQ = 136 * 136;
        for (std::size_t i = 1; i + 1 < loop.size(); ++i) {
            Coord2f& at = loop[i].at;
            const Coord2f u = loop[i - 1].at - at, v = loop[i + 2 < loop.size() ? i + 1 : 0].at - at;
            const f32 d = MathDot(u, v), uSq = MathDot(u, u), vSq = MathDot(v, v);
            // Only corners under 90 degrees go on. A side of length 0 gives d = 0 and stops here
            // too, before the division.
            if (!(d > 0)) continue;
            const f32 sharpness = d * d / (uSq * vSq);
            // As a squared cosine, 0.75 stands for 30 degrees and 0.5 for 45. The lower limit is
            // just below 0.5, so that the grid's own corners of 45 degrees count when a side is
            // short.
            if (!(sharpness > 0.75f || (sharpness > 0.49999997f && (uSq <= SHORT_SQ || vSq <= SHORT_SQ)))) continue;
            // The corner moves along its longer side to the foot of the shorter one's far end.
            // With the neighbours at (100, 50) and (200, 0) as seen from it, sharpness is 0.8 and
            // it goes to (100, 0).
            const Coord2f moved = at + (uSq <= vSq ? v * (d / vSq) : u * (d / uSq));
            at = {MathRound(moved.x), MathRound(moved.y)};
        }
    }

    static void AddSegment(Coord2f a, Coord2f b, std::vector<PathSegment>* segments) {
        segments->push_back(PathSegmentMake({a.x, a.y}, {b.x, b.y}, 0, PATH_SEGMENT_NO_PORTAL));
    }

    const SlopeRules m_rules;
    const Coord2u m_size;  // in cells, each with an upper and a lower triangle
    Rect4f m_rect;
    std::vector<Triangle> m_triangles;
    std::vector<Edge> m_edges;
    std::map<std::tuple<i32, i32, u32>, std::size_t> m_edgeIndices;
};

}  // namespace

// The first end is the upper one, or the right one if both are level, so b - a never points
// upwards. FindTrapezoid breaks its ties the same way.
PathSegment PathSegmentMake(PathVector a, PathVector b, u16 map, u16 portal) {
    if (a.y < b.y || (a.y == b.y && a.x < b.x)) std::swap(a, b);
    return {a, b, b - a, map, portal};
}

void PathFlood(const PathGround& ground, std::span<const Coord2f> startPoints, std::span<const Coord2f> portalPoints,
               std::vector<PathSegment>* segments) {
    // A cell needs two heights each way; with one, the column in the constructor would go below 0.
    if (ground.size.x < 2 || ground.size.y < 2) return;
    CFlood flood(ground);
    for (std::size_t i = 1; i < portalPoints.size(); i += 2)
        flood.MarkLine(portalPoints[i - 1], portalPoints[i]);
    for (const Coord2f& start : startPoints)
        flood.MarkStart(start);
    flood.BlockBorder();
    for (const Coord2f& start : startPoints) {
        flood.Flood(start);
        flood.Trace(segments);
    }
    CRandom random;  // a random order keeps the graph flat
    // Shuffles everything in the vector, also what it held before the call. With no segments the
    // loop doesn't run, so nothing is divided by 0.
    const u32 count = static_cast<u32>(segments->size());
    for (u32 i = count; i--;)
        std::swap((*segments)[i], (*segments)[random.NextInt() % count]);
}
