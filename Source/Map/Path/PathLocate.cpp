/*
 * Answers where a point lies in two tries. FindTrapezoid goes down the graph of a path map to a
 * sink; if that ends nowhere, PathFindBufferTrapezoid searches the branches within REACH for the
 * nearest trapezoid, and PathLocate moves the point onto it. Both tries share the stack in the
 * path, which each empties first, so one must be over before the other starts. The functions that
 * only answer yes or no are built on PathLocate.
 */
#include <limits>

#include "Base/Log.h"
#include "Map/Path/PathInternal.h"

// Finds the trapezoid of a point. The graph of query nodes comes from a file and may run in circles, so the number of
// steps has an end.

namespace {

constexpr u32 MAX_STEPS = 50000;
constexpr f32 REACH = 50;  // how far outside a point may lie
constexpr f32 INFINITE = std::numeric_limits<f32>::infinity();

// Positive on the left of the segment.
f32 CrossWithSegment(const PathQueryNode& node, const MapPoint& point) {
    return (point.y - node.y) * node.dx - (point.x - node.x) * node.dy;
}

const PathTrapezoid* FindTrapezoid(const CPath& path, const MapPoint& point) {
    if (point.plane >= path.staticData.map.size()) return nullptr;
    const PathMap& map = path.staticData.map[point.plane];
    TArray<u32>& stack = path.queryStack;
    stack.Truncate(0);
    u32 next = map.root;
    for (u32 step = 1; step < MAX_STEPS; ++step) {
        if (next == PATH_NODE_NONE) {
            if (stack.IsEmpty()) return nullptr;
            next = stack.Pop();
            continue;
        }
        const PathQueryNode& node = map.nodes[next];
        if (node.type == SINK_NODE) return &map.trapezoids[node.first];
        f32 side = 0;  // where it is 0, both ways may lead to the trapezoid
        if (node.type == X_NODE)
            side = -CrossWithSegment(node, point);
        else if (point.y != node.y)
            side = point.y - node.y;
        else
            side = point.x - node.x;
        // Only a point in line with the segment, or on the vertex itself, gets here with 0; of
        // points level with the vertex, those further right count as above. The other branch waits
        // on the stack until this one runs into none.
        if (side == 0) stack.Add(node.type == X_NODE ? node.first : node.second);
        const bool isFirst = side > 0 || (side == 0 && node.type == Y_NODE);
        next = isFirst ? node.first : node.second;
    }
    LogMsg(LOG_PERF, "Path: FindTrapezoid loop count exceeded");
    return nullptr;
}

f32 DistanceSqToSegment(Coord2f point, Coord2f a, Coord2f b) {
    const Coord2f d = b - a;
    const f32 lengthSq = MathDot(d, d);
    // A trapezoid may taper to a point, and that side of length 0 counts as its one corner.
    const f32 t = lengthSq == 0 ? 0 : std::clamp(MathDot(point - a, d) * MathRecip(lengthSq), 0.0f, 1.0f);
    const Coord2f away = a + d * t - point;
    return MathDot(away, away);
}

struct Nearest {
    Coord2f target, point;
    f32 distanceSq = INFINITE;
    void Offer(Coord2f candidate) {
        const Coord2f away = candidate - target;
        const f32 candidateSq = MathDot(away, away);
        if (!(candidateSq < distanceSq)) return;
        distanceSq = candidateSq;
        point = candidate;
    }
};

// Upper and lower sides are offered whole, slanted ones 0.01 further in. For the square from 0 to
// 10, a target at (-5, 15) gets the corner (0, 10), as (0.01, 10) is a little farther; one at (-5,
// 5) gets (0.01, 5).
Coord2f NearestPointOf(const PathTrapezoid& trapezoid, Coord2f target) {
    Nearest nearest{target, target};
    PathSide upper = PathUpperSide(trapezoid), lower = PathLowerSide(trapezoid);
    for (PathSide* side : {&upper, &lower})
        nearest.Offer({std::clamp(target.x, side->left, side->right), side->y});
    for (PathSide* side : {&upper, &lower}) {  // so that the corners belong to the sides above and below
        constexpr f32 INSET = 0.01f;
        // A side shorter than twice the inset would be turned round by it.
        if (side->right - side->left < 2 * INSET) continue;
        side->left += INSET;
        side->right -= INSET;
    }
    const auto offerSlanted = [&](Coord2f a, Coord2f b) {
        f32 t;
        MathDistSqPointSegment2d(target, a, b, &t);
        const Coord2f point = a + (b - a) * t;
        // Rounding could put y a hair outside the trapezoid.
        nearest.Offer({point.x, std::clamp(point.y, lower.y, upper.y)});
    };
    offerSlanted({upper.right, upper.y}, {lower.right, lower.y});
    offerSlanted({upper.left, upper.y}, {lower.left, lower.y});
    return nearest.point;
}

}  // namespace

bool PathPointInTrapezoid(Coord2f point, const PathTrapezoid& trapezoid) {
    if (!(trapezoid.yLower < point.y && point.y < trapezoid.yUpper)) return false;
    const Coord2f upperLeft = {trapezoid.xUpperLeft, trapezoid.yUpper};
    const Coord2f lowerLeft = {trapezoid.xLowerLeft, trapezoid.yLower};
    // Looking down a slanted side, a positive product lies towards larger x, so the left side
    // refuses negative ones and the right side positive ones.
    if (MathCross(lowerLeft - upperLeft, point - upperLeft) < 0) return false;
    const Coord2f upperRight = {trapezoid.xUpperRight, trapezoid.yUpper};
    const Coord2f lowerRight = {trapezoid.xLowerRight, trapezoid.yLower};
    return !(MathCross(lowerRight - upperRight, point - upperRight) > 0);
}

f32 PathTrapezoidDistanceSq(Coord2f point, const PathTrapezoid& trapezoid) {
    if (PathPointInTrapezoid(point, trapezoid)) return 0;
    const Coord2f corners[] = {{trapezoid.xUpperLeft, trapezoid.yUpper},
                               {trapezoid.xUpperRight, trapezoid.yUpper},
                               {trapezoid.xLowerRight, trapezoid.yLower},
                               {trapezoid.xLowerLeft, trapezoid.yLower}};
    f32 best = INFINITE;
    for (u32 i = 0; i < 4; ++i)
        best = std::min(best, DistanceSqToSegment(point, corners[i], corners[(i + 1) % 4]));
    return best;
}

const PathTrapezoid* PathFindBufferTrapezoid(const CPath& path, const MapPoint& point) {
    if (point.plane >= path.staticData.map.size()) return nullptr;
    const PathMap& map = path.staticData.map[point.plane];
    TArray<u32>& stack = path.queryStack;
    stack.Truncate(0);
    // The number marks nodes as seen without clearing the list for each question. When it wraps
    // round to 0, old marks could match again, so they are wiped and counting starts at 1.
    if (!++path.queryNumber) {
        std::fill(path.visitedNodes.begin(), path.visitedNodes.end(), 0);
        path.queryNumber = 1;
    }
    const PathTrapezoid* best = nullptr;
    // A trapezoid must be closer than 50 to count; at just 50 it is passed over.
    f32 bestSq = REACH * REACH;
    u32 next = map.root;
    for (u32 step = 1; step < MAX_STEPS; ++step) {
        // A node seen before is a dead end like none, which also ends circles in the graph.
        if (next == PATH_NODE_NONE || std::exchange(path.visitedNodes[next], path.queryNumber) == path.queryNumber) {
            if (stack.IsEmpty()) return best;
            next = stack.Pop();
            continue;
        }
        const PathQueryNode& node = map.nodes[next];
        if (node.type == SINK_NODE) {
            const PathTrapezoid& trapezoid = map.trapezoids[node.first];
            const f32 distanceSq = PathTrapezoidDistanceSq({point.x, point.y}, trapezoid);
            if (distanceSq == 0) return &trapezoid;
            if (distanceSq < bestSq) {
                bestSq = distanceSq;
                best = &trapezoid;
            }
            next = PATH_NODE_NONE;
            continue;
        }
        // The side where a node's number grows is asked first.
        const bool isX = node.type == X_NODE;
        const u32 positive = isX ? node.second : node.first, negative = isX ? node.first : node.second;
        // Divided by the segment's length, the product is a true distance that can be held against
        // REACH.
        const f32 distance = isX ? CrossWithSegment(node, point) * MathRecipSqrt(node.dx * node.dx + node.dy * node.dy)
                                 : point.y - node.y;
        // Within 50 of the dividing line the other side may hold the nearest trapezoid: at -30 the
        // positive side is asked now and the negative one later, at -60 only the negative one.
        if (distance >= -REACH && distance <= REACH) stack.Add(negative);
        next = distance >= -REACH ? positive : negative;
    }
    LogMsg(LOG_PERF, "Path: FindBufferTrapezoid loop count exceeded");
    return nullptr;
}

const PathTrapezoid* PathLocate(const CPath& path, const MapPoint& point, PathPoint* out) {
    *out = {point.x, point.y, point.plane, FindTrapezoid(path, point)};
    if (out->trapezoid) return out->trapezoid;
    out->trapezoid = PathFindBufferTrapezoid(path, point);
    if (!out->trapezoid) return nullptr;
    const Coord2f nearest = NearestPointOf(*out->trapezoid, {point.x, point.y});
    out->x = nearest.x;
    out->y = nearest.y;
    return out->trapezoid;
}

// Also true for a point outside that is less than REACH away from a trapezoid.
bool PathIsPointLocatable(const CPath& path, const MapPoint& point) {
    PathPoint located;
    return PathLocate(path, point, &located);
}

// A point that PathLocate had to move lies off the surface, so its coordinates must come back
// unchanged.
bool PathIsPointFree(const CPath& path, const Rect4f& mapRect, const MapPoint& point) {
    PathPoint located;
    return PathLocate(path, point, &located) && located.x == point.x && located.y == point.y &&
           !PathObstacleGridHolds(path.staticData.obstacles, mapRect, {point.x, point.y});
}
