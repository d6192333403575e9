#include "Map/Path/PathInternal.h"

// A best-first search over trapezoids, each of which is entered at one point.

namespace {

using IPath::PathNode;

constexpr f32 NEAR_SHARE = 0.9f, GOAL_SHARE = 0.1f;  // of an entry point, when no straight line to the goal helps

Coord2f At(const PathPoint& point) {
    return {point.x, point.y};
}

class CPathSearch {
public:
    CPathSearch(CPath& path, const PathPoint& goal, f32 maxLength)
        : m_path(path), m_goal(goal), m_maxLength(maxLength), m_number(++path.searchNumber) {
        m_path.openQueue.Clear();
    }

    // The node of the goal's trapezoid, or null when the search runs out.
    PathNode* Run(const PathPoint& start) {
        Push(nullptr, {start.x, start.y}, start.map, *start.trapezoid, 0);
        while (PathNode* node = m_path.openQueue.Root()) {
            node->priority.Unlink();
            const PathTrapezoid& trapezoid = *node->entry.trapezoid;
            if (&trapezoid == m_goal.trapezoid) return node;
            if (!m_beside && PathPointInTrapezoid(At(m_goal), trapezoid)) m_beside = node;
            EnterAbove(*node, trapezoid.upperLeft);
            EnterAbove(*node, trapezoid.upperRight);
            EnterBelow(*node, trapezoid.lowerLeft);
            EnterBelow(*node, trapezoid.lowerRight);
            EnterPortal(*node, trapezoid.portalLeft, true);
            EnterPortal(*node, trapezoid.portalRight, false);
        }
        return nullptr;
    }
    // Once the search has run out: the first node that holds the goal, which lies on another surface. May be null.
    PathNode* GetBeside() const { return m_beside; }

private:
    bool IsReached(const PathNode& node) const { return node.search == m_number; }
    bool IsOpen(const PathTrapezoid& trapezoid) const {
        const PathNode& node = m_path.searchNodes[trapezoid.index];
        return !IsReached(node) || node.priority.IsLinked();
    }

    void EnterAbove(PathNode& node, const PathTrapezoid* above) {
        if (above && IsOpen(*above))
            EnterSide(node, PathUpperSide(*node.entry.trapezoid), PathLowerSide(*above), *above);
    }
    void EnterBelow(PathNode& node, const PathTrapezoid* below) {
        if (below && IsOpen(*below))
            EnterSide(node, PathLowerSide(*node.entry.trapezoid), PathUpperSide(*below), *below);
    }
    void EnterSide(PathNode& node, const PathSide& from, const PathSide& to, const PathTrapezoid& trapezoid) {
        const f32 left = std::max(from.left, to.left), right = std::min(from.right, to.right);
        const auto clamp = [&](f32 x) { return std::min(std::max(x, left), right); };
        const PathPoint& entry = node.entry;
        const f32 t = entry.y == m_goal.y ? -1 : (to.y - entry.y) * MathRecip(m_goal.y - entry.y);
        const f32 x = t >= 0 ? clamp(entry.x + t * (m_goal.x - entry.x))
                             : GOAL_SHARE * clamp(m_goal.x) + NEAR_SHARE * clamp(entry.x);
        Relax(node, {x, to.y}, entry.map, trapezoid);
    }

    void EnterPortal(PathNode& node, u16 index, bool isLeft) {
        if (index == PATH_PORTAL_NONE) return;
        const PathPortal& portal = m_path.staticData.map[node.entry.map].portals[index];
        if (portal.flags & PATH_PORTAL_NO_SEARCH || m_path.isMapDisabled[portal.targetMap] || !portal.pair) return;
        const PathTrapezoid& from = *node.entry.trapezoid;
        for (const PathTrapezoid* to : portal.pair->trapezoids) {
            if (!IsOpen(*to)) continue;
            const Coord2f top = to->yUpper > from.yUpper
                                    ? Coord2f{isLeft ? from.xUpperLeft : from.xUpperRight, from.yUpper}
                                    : Coord2f{isLeft ? to->xUpperRight : to->xUpperLeft, to->yUpper};
            const Coord2f bottom = to->yLower < from.yLower
                                       ? Coord2f{isLeft ? from.xLowerLeft : from.xLowerRight, from.yLower}
                                       : Coord2f{isLeft ? to->xLowerRight : to->xLowerLeft, to->yLower};
            if (bottom.y > top.y) continue;
            const Coord2f at = GetSlantedEntry(node.entry, top, bottom - top);
            Relax(node, at, portal.pair->map, *to);
        }
    }
    Coord2f GetSlantedEntry(const PathPoint& entry, Coord2f top, Coord2f down) const {
        const Coord2f from = At(entry), goal = At(m_goal);
        f32 alongWay, t;
        if (MathIntersectLines2d(from, goal - from, top, down, &alongWay, &t) && t >= 0)
            return top + down * std::min(t, 1.0f);
        const f32 scale = MathRecip(MathDot(down, down));
        const auto project = [&](Coord2f point) { return std::clamp(MathDot(point - top, down) * scale, 0.0f, 1.0f); };
        return top + down * (NEAR_SHARE * project(from) + GOAL_SHARE * project(goal));
    }

    f32 EstimateRest(const PathTrapezoid& trapezoid) const {
        const auto getDistanceSq = [&](const PathSide& side) {
            const Coord2f way = Coord2f{std::clamp(m_goal.x, side.left, side.right), side.y} - At(m_goal);
            return MathDot(way, way);
        };
        const PathSide lower = PathLowerSide(trapezoid), upper = PathUpperSide(trapezoid);
        const f32 rest = MathSqrt(std::min(getDistanceSq(lower), getDistanceSq(upper)));
        return lower.y <= m_goal.y && m_goal.y <= upper.y ? rest - 0.01f : rest;
    }

    void Relax(PathNode& parent, Coord2f entry, u32 map, const PathTrapezoid& trapezoid) {
        const Coord2f way = entry - At(parent.entry);
        const f32 g = parent.g + MathSqrt(MathDot(way, way));
        if (m_maxLength > g) Push(&parent, entry, map, trapezoid, g);
    }

    void Push(PathNode* parent, Coord2f entry, u32 map, const PathTrapezoid& trapezoid, f32 g) {
        PathNode& node = m_path.searchNodes[trapezoid.index];
        if (!IsReached(node)) {
            node.search = m_number;
            node.rest = EstimateRest(trapezoid);
        } else if (-(g + node.rest) < node.priority.GetPriority()) {
            return;
        }
        node.priority.Unlink();
        node.priority.SetPriority(-(g + node.rest));
        node.g = g;
        node.entry = {entry.x, entry.y, map, &trapezoid};
        node.parent = parent;
        m_path.openQueue.Push(&node);
    }

    CPath& m_path;
    const PathPoint m_goal;
    const f32 m_maxLength;
    const u64 m_number;
    PathNode* m_beside = nullptr;
};

// The links lead back to the start; afterwards they lead to the goal.
void ReverseLinks(PathNode* last) {
    PathNode* next = nullptr;
    while (last) {
        PathNode* const previous = std::exchange(last->parent, next);
        next = last;
        last = previous;
    }
}

}  // namespace

u32 PathFindGoal(CPath& path, const MapPoint& start, const MapPoint& goal, f32 maxLength, std::span<PathPoint> points) {
    ASSERT(!points.empty());
    const PathPoint from = {start.x, start.y, start.plane, PathFindBufferTrapezoid(path, start)};
    if (!from.trapezoid) return 0;
    PathPoint to;
    if (PathLocate(path, goal, &to) == from.trapezoid) {
        points[0] = to;
        return 1;
    }
    {
        CPathSearch search(path, to, maxLength);
        if (PathNode* found = search.Run(from)) {
            ReverseLinks(found);
            return PathFunnel(path, from, to, points);
        }
        if (PathNode* const beside = search.GetBeside()) {
            const PathPoint end = {to.x, to.y, beside->entry.map, beside->entry.trapezoid};
            ReverseLinks(beside);
            return PathFunnel(path, from, end, points);
        }
    }
    const Coord2f way = {goal.x - start.x, goal.y - start.y};
    const f32 lengthSq = MathDot(way, way);
    if (lengthSq == 0) return 0;
    return PathFindDirection(path, start, way * MathRecipSqrt(lengthSq), maxLength, PATH_WALK_STRAIGHT, points);
}
