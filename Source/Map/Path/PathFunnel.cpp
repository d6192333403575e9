/*
 * Walks the nodes that the search has linked up, from the start's trapezoid to the target's, and
 * narrows the funnel at each gate between two trapezoids. Build drives it: FindGate gives the
 * gate's ends, Pass narrows the funnel or finds it closed, and Turn then stores a corner and sends
 * the walk back to the trapezoid behind it. Portals passed since the last corner wait in the
 * path's crossings until Emit places their points. The caller's array gets corners, crossings and
 * at last the target.
 */
#include <bit>
#include <cmath>
#include <limits>

#include "Base/Log.h"
#include "Map/Path/PathInternal.h"

// Pulls a route tight: seen from its last corner, the sides that it goes through make a funnel, and where that closes
// stands the next corner. Left and right are the traveller's.

namespace {

using IPath::PathNode;

constexpr f32 INFINITE = std::numeric_limits<f32>::infinity();

// The sign is 0 for directions that are nearly the same, and for none.
f32 PathCross(Coord2f a, Coord2f b) {
    // Small products are judged by the sine of the angle: (10, 0) and (10, 0.05) give 0.5, but a
    // sine of 0.005, so 0. A direction of zero length has returned before its length would be
    // divided by.
    constexpr f32 TOLERANCE = 0.01f;
    const f32 cross = MathCross(a, b);
    if (std::abs(cross) >= 1) return cross;
    if (std::abs(cross) < TOLERANCE) return 0;
    const f32 sine = MathCross(a * (1 / MathLength(a)), b * (1 / MathLength(b)));
    return std::abs(sine) < TOLERANCE ? 0 : cross;
}

Coord2f At(const PathPoint& point) {
    return {point.x, point.y};
}

struct Gate {  // between two trapezoids
    Coord2f left, right;
};

class CFunnel {
public:
    CFunnel(CPath& path, const PathPoint& start, const PathPoint& target, std::span<PathPoint> points)
        : m_path(path), m_start(start), m_target(target), m_points(points), m_map(start.map), m_apex(start) {
        m_left.point = m_right.point = start;
        m_path.crossings.Truncate(0);
    }

    u32 Build() {
        constexpr u32 MAX_STEPS = 3000;
        m_cursor = NodeOf(m_start);
        const PathNode* const last = NodeOf(m_target);
        for (u32 step = 1; step < MAX_STEPS; ++step) {
            // Finish may still find a corner; then the walk goes on from there and comes here
            // again.
            if (!m_cursor->parent || m_cursor == last) {
                if (Finish()) return m_count;
                continue;
            }
            const PathTrapezoid& next = *m_cursor->parent->entry.trapezoid;
            Gate gate;
            if (!FindGate(*m_cursor->entry.trapezoid, next, &gate)) {
                if (!PathIsSilent()) LogMsg(LOG_PERF, "Next pathing trapezoid not found");
                return m_count;
            }
            Pass(gate, next);
        }
        if (!PathIsSilent()) {
            const auto bits = [](f32 value) { return std::bit_cast<u32>(value); };
            LogMsg(LOG_PERF, "PathFind: map=%d (0x%x,0x%x,%d) (0x%08x,0x%08x,%d)", PathGetMapNumber(), bits(m_start.x),
                   bits(m_start.y), m_start.map, bits(m_target.x), bits(m_target.y), m_target.map);
        }
        return m_count;
    }

private:
    struct Side {
        PathPoint point;
        u32 crossings = 0;  // that lie before it
        Coord2f direction;  // seen from the apex
    };

    const PathNode* NodeOf(const PathPoint& point) const {
        const PathNode& node = m_path.searchNodes[point.trapezoid->index];
        ASSERT(node.search == m_path.searchNumber);
        return &node;
    }

    // Also enters the portal when the gate is one, changing m_map and the crossings; Pass counts
    // on that having happened.
    bool FindGate(const PathTrapezoid& from, const PathTrapezoid& to, Gate* gate) {
        if (&to == from.upperLeft || &to == from.upperRight) {
            *gate = {{std::max(from.xUpperLeft, to.xLowerLeft), from.yUpper},
                     {std::min(from.xUpperRight, to.xLowerRight), from.yUpper}};
            return true;
        }
        // Downwards, the traveller's left is the larger x.
        if (&to == from.lowerLeft || &to == from.lowerRight) {
            *gate = {{std::min(from.xLowerRight, to.xUpperRight), from.yLower},
                     {std::max(from.xLowerLeft, to.xUpperLeft), from.yLower}};
            return true;
        }
        if (const PathPortal* portal = FindPortal(from.portalRight, to)) {
            const Coord2f top =
                to.yUpper <= from.yUpper ? Coord2f{to.xUpperLeft, to.yUpper} : Coord2f{from.xUpperRight, from.yUpper};
            const Coord2f bottom =
                to.yLower < from.yLower ? Coord2f{from.xLowerRight, from.yLower} : Coord2f{to.xLowerLeft, to.yLower};
            Cross(*portal, to, top, bottom);
            *gate = {top, bottom};
            return true;
        }
        if (const PathPortal* portal = FindPortal(from.portalLeft, to)) {
            const Coord2f top =
                to.yUpper <= from.yUpper ? Coord2f{to.xUpperRight, to.yUpper} : Coord2f{from.xUpperLeft, from.yUpper};
            const Coord2f bottom =
                to.yLower < from.yLower ? Coord2f{from.xLowerLeft, from.yLower} : Coord2f{to.xLowerRight, to.yLower};
            Cross(*portal, to, top, bottom);
            *gate = {bottom, top};
            return true;
        }
        return false;
    }
    const PathPortal* FindPortal(u16 index, const PathTrapezoid& to) const {
        if (index == PATH_PORTAL_NONE) return nullptr;
        // Portal numbers count within one path map, so m_map must be that of the trapezoid being
        // left.
        const PathPortal& portal = m_path.staticData.map[m_map].portals[index];
        if (!portal.pair) return nullptr;
        const auto& trapezoids = portal.pair->trapezoids;
        return std::find(trapezoids.begin(), trapezoids.end(), &to) != trapezoids.end() ? &portal : nullptr;
    }
    void Cross(const PathPortal& portal, const PathTrapezoid& to, Coord2f top, Coord2f bottom) {
        m_map = portal.targetMap;
        m_path.crossings.Add({top, bottom - top, m_map, &to});
    }

    void Pass(const Gate& gate, const PathTrapezoid& next) {
        const Coord2f left = gate.left - At(m_apex), right = gate.right - At(m_apex);
        // The product is negative when its second direction lies to the right of the first, so an
        // open funnel has a negative opening. With the apex at (0, 0) and sides to (-10, 10) and
        // (10, 10), a gate from (25, 20) to (30, 20) narrows only the left, and the opening
        // becomes 25 * 10 - 20 * 10 = 50: closed, with the corner at the right end (10, 10).
        const bool isLeftTighter = PathCross(left, m_left.direction) >= 0;
        const bool isRightTighter = PathCross(right, m_right.direction) <= 0;
        const f32 opening =
            PathCross(isLeftTighter ? left : m_left.direction, isRightTighter ? right : m_right.direction);
        // With the left end on the apex, as after a turn, nothing can close yet.
        if (m_left.direction == Coord2f{} || opening <= 0) {
            // Counted after FindGate, so a portal at this very gate lies before the corner.
            const u32 crossings = m_path.crossings.Count();
            if (isLeftTighter) m_left = {{gate.left.x, gate.left.y, m_map, &next}, crossings, left};
            if (isRightTighter) m_right = {{gate.right.x, gate.right.y, m_map, &next}, crossings, right};
            m_cursor = m_cursor->parent;
        } else if (!isLeftTighter || gate.left == At(m_left.point)) {
            Turn(m_left);
        } else if (!isRightTighter || gate.right == At(m_right.point)) {
            Turn(m_right);
        } else {
            // Both ends have passed each other: the nearer corner comes first on the way.
            const f32 leftSq = MathDot(m_left.direction, m_left.direction);
            const f32 rightSq = MathDot(m_right.direction, m_right.direction);
            Turn(rightSq <= leftSq ? m_right : m_left);
        }
    }

    // The route has a corner at that end, and goes on from the trapezoid behind it.
    void Turn(const Side& side) {
        // A copy, since side refers to m_left or m_right, which are both overwritten below.
        const Side corner = side;
        // Portals behind the corner are taken back; the walk will meet them again.
        m_path.crossings.Truncate(corner.crossings);
        // Must come before m_apex changes, as Emit draws the way from the old apex.
        Emit(corner.point);
        m_apex = corner.point;
        m_map = corner.point.map;
        m_cursor = NodeOf(corner.point);
        m_left = m_right = {corner.point, 0, {}};
    }

    bool Finish() {
        const Coord2f direction = At(m_target) - At(m_apex);
        if (PathCross(direction, m_left.direction) < 0) {
            Turn(m_left);
            return false;
        }
        if (PathCross(direction, m_right.direction) > 0) {
            Turn(m_right);
            return false;
        }
        Emit(m_target);
        return true;
    }

    // With a point wherever the way there enters another path map.
    void Emit(const PathPoint& point) {
        for (const IPath::Crossing& crossing : m_path.crossings) {
            f32 alongWay, t = 0;
            MathIntersectLines2d(At(m_apex), At(point) - At(m_apex), crossing.start, crossing.delta, &alongWay, &t);
            // Here t is the place along the portal, 0 at its top and 1 at its bottom; an overshoot
            // of up to 0.01 is left as it is.
            if (t < -0.01f) t = 0;
            if (t > 1.01f) t = 1;
            const Coord2f at = crossing.start + crossing.delta * t;
            Add({at.x, at.y, crossing.map, crossing.trapezoid});
        }
        m_path.crossings.Truncate(0);
        Add(point);
    }
    void Add(const PathPoint& point) {
        if (At(point) == At(m_last) && point.map == m_last.map) return;
        m_last = point;
        // With the array full, the rest of the route is dropped and the points already there stay.
        if (m_count == m_points.size()) return;
        // Same place, other map: the later map wins, so a corner on a portal gives one point and
        // not two.
        if (m_count && At(m_points[m_count - 1]) == At(point)) --m_count;
        m_points[m_count++] = point;
    }

    CPath& m_path;
    const PathPoint m_start, m_target;
    const std::span<PathPoint> m_points;
    u32 m_count = 0;
    u32 m_map;
    PathPoint m_apex;
    PathPoint m_last = {INFINITE, INFINITE, 0xFFFFFFFF};
    Side m_left, m_right;
    const PathNode* m_cursor = nullptr;
};

}  // namespace

// If a gate isn't found or the steps run out, the count covers just the points stored up to then.
u32 PathFunnel(CPath& path, const PathPoint& start, const PathPoint& target, std::span<PathPoint> points) {
    return CFunnel(path, start, target, points).Build();
}
