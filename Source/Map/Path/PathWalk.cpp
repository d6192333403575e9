#include <bit>
#include <cmath>
#include <limits>
#include <optional>

#include "Base/Log.h"
#include "Map/MapInternal.h"
#include "Map/Path/PathInternal.h"

// Moves a point along a direction, from trapezoid to trapezoid, until it meets a wall; or farther, along the walls.
// The sides of a trapezoid are numbered and directed clockwise from the upper left corner, so that the ground lies on
// the right of each.

namespace {

enum EEdge : u32 { EDGE_UPPER = 0, EDGE_RIGHT = 1, EDGE_LOWER = 2, EDGE_LEFT = 3, EDGES = 4, EDGE_NONE = 4 };

constexpr f32 INFINITE = std::numeric_limits<f32>::infinity();
constexpr f32 TOLERANCE = 0.01f;

constexpr EEdge Opposite(EEdge edge) {
    return edge == EDGE_NONE ? EDGE_NONE : static_cast<EEdge>((edge + 2) % EDGES);
}

struct Line {
    Coord2f start, end;
    Coord2f Vector() const { return end - start; }
};

Line GetEdge(const PathTrapezoid& t, EEdge edge) {
    const Coord2f upperLeft = {t.xUpperLeft, t.yUpper}, upperRight = {t.xUpperRight, t.yUpper};
    const Coord2f lowerLeft = {t.xLowerLeft, t.yLower}, lowerRight = {t.xLowerRight, t.yLower};
    switch (edge) {
        case EDGE_UPPER:
            return {upperLeft, upperRight};
        case EDGE_RIGHT:
            return {upperRight, lowerRight};
        case EDGE_LOWER:
            return {lowerRight, lowerLeft};
        default:
            return {lowerLeft, upperLeft};
    }
}

bool IsNear(Coord2f a, Coord2f b) {
    return std::abs(a.x - b.x) <= TOLERANCE && std::abs(a.y - b.y) <= TOLERANCE;
}

struct Barrier {  // a piece of a wall
    Line line;
    EEdge edge = EDGE_NONE;
    u32 map = 0;
    const PathTrapezoid* trapezoid = nullptr;
};

// What one may enter through an upper or lower side: up to two neighbours, from the left.
struct Neighbours {
    PathSide side;
    u32 count = 0;
    struct {
        const PathTrapezoid* trapezoid;
        f32 left, right;  // of the common part
    } at[2];
};

class CWalker {
public:
    CWalker(const CPath& path, const PathPoint& start, Coord2f direction, f32 length, std::span<PathPoint> points)
        : m_path(path),
          m_start(start),
          m_direction(direction),
          m_points(points),
          m_remaining(length),
          m_map(start.map),
          m_at{start.x, start.y},
          m_trapezoid(start.trapezoid) {}

    u32 Count() const { return m_count; }

    bool WalkStraight() {
        m_entry = EDGE_NONE;
        for (u32 changes = 0; changes <= MAX_ROUNDS; ++changes) {
            f32 distance;
            const EEdge exit = FindExit(&distance);
            if (exit == EDGE_NONE) return false;
            MoveTo(exit, distance);
            if (m_remaining == 0) {
                if (IsOnMap()) Emit();
                return true;
            }
            m_entry = exit;
            const bool isThrough = exit == EDGE_UPPER || exit == EDGE_LOWER ? CrossLevel(exit) : CrossSlanted(exit);
            if (!isThrough) {
                Emit();
                return true;
            }
        }
        return FailAtLimit(MAX_ROUNDS);
    }

    bool WalkAlongWalls() {
        if (!WalkStraight()) return false;
        const PathTrapezoid* previous = nullptr;
        for (u32 round = 0; m_remaining != 0 && m_trapezoid != previous; ++round) {
            if (round == MAX_ROUNDS) return FailAtLimit(MAX_ROUNDS);
            previous = m_trapezoid;
            if (!Slide()) return false;
            if (m_remaining != 0 && !WalkStraight()) return false;
        }
        if (m_slipped && MathDot(m_at - m_slipped->at, m_direction) <= 1) HoldAt(*m_slipped);
        return true;
    }

private:
    static constexpr u32 MAX_ROUNDS = 500;

    // ---- Straight on ----

    // The side where the way leaves the trapezoid, and how far that is.
    EEdge FindExit(f32* distance) const {
        constexpr f32 SLACK = 0.001f;
        const EEdge edges[] = {m_direction.y > 0 ? EDGE_UPPER : EDGE_LOWER, EDGE_LEFT, EDGE_RIGHT};
        EEdge candidates[3], nearest = EDGE_NONE;
        u32 count = 0;
        f32 best = -INFINITE, leastMiss = INFINITE, nearestDistance = 0;
        for (const EEdge edge : edges) {
            if (edge == Opposite(m_entry)) continue;
            const Line line = GetEdge(*m_trapezoid, edge);
            f32 u, t;
            if (!MathIntersectLines2d(m_at, m_direction, line.start, line.Vector(), &u, &t)) continue;
            const f32 miss = t < -SLACK ? -t : t > 1 + SLACK ? t - 1 : 0;
            if (miss < leastMiss) {
                leastMiss = miss;
                nearest = edge;
                nearestDistance = u;
            }
            if (miss > 0 || u < best - TOLERANCE) continue;
            if (u > best + TOLERANCE) {
                count = 0;
                best = u;
            }
            candidates[count++] = edge;
        }
        *distance = count ? best : nearestDistance;
        return count > 1 ? PickAtCorner(std::span(candidates, count)) : count ? candidates[0] : nearest;
    }

    // The side that runs most in the way's direction.
    EEdge PickAtCorner(std::span<const EEdge> candidates) const {
        const PathSide upper = PathUpperSide(*m_trapezoid), lower = PathLowerSide(*m_trapezoid);
        const PathSide& side = std::abs(m_at.y - lower.y) > std::abs(m_at.y - upper.y) ? upper : lower;
        const bool isLeft = std::abs(m_at.x - side.right) > std::abs(m_at.x - side.left);
        const Coord2f corner = {isLeft ? side.left : side.right, side.y};
        EEdge best = candidates[0];
        f32 bestScore = -INFINITE;
        for (const EEdge edge : candidates) {
            if (upper.y == lower.y && (edge == EDGE_LEFT || edge == EDGE_RIGHT)) continue;
            const Line line = GetEdge(*m_trapezoid, edge);
            const Coord2f vector = line.Vector();
            const f32 along = MathDot(m_direction, vector) * MathRecipSqrt(MathDot(vector, vector));
            const f32 score = IsNear(line.start, corner) ? along : -along;
            if (score <= bestScore) continue;
            bestScore = score;
            best = edge;
        }
        return best;
    }

    void MoveTo(EEdge exit, f32 distance) {
        const Coord2f hit = m_at + m_direction * distance;
        const PathSide upper = PathUpperSide(*m_trapezoid), lower = PathLowerSide(*m_trapezoid);
        Coord2f point = hit;
        bool isOnWay = true;
        if (exit == EDGE_UPPER || exit == EDGE_LOWER) {
            const PathSide& side = exit == EDGE_UPPER ? upper : lower;
            point = {std::clamp(hit.x, side.left, side.right), side.y};
            isOnWay = point.x == hit.x;
        } else if (hit.y > upper.y || hit.y < lower.y) {
            const PathSide& side = hit.y > upper.y ? upper : lower;
            point = {exit == EDGE_LEFT ? side.left : side.right, side.y};
            isOnWay = false;
        }
        const f32 length = isOnWay ? std::max(distance, 0.0f) : MathLength(point - m_at);
        if (length > m_remaining) {
            m_at = m_at + m_direction * m_remaining;
            m_remaining = 0;
        } else {
            m_at = point;
            m_remaining -= length;
        }
    }

    Neighbours GetNeighbours(const PathTrapezoid& t, EEdge edge) const {
        const bool isUpper = edge == EDGE_UPPER;
        Neighbours neighbours{isUpper ? PathUpperSide(t) : PathLowerSide(t), 0, {}};
        const PathTrapezoid* const both[] = {isUpper ? t.upperLeft : t.lowerLeft,
                                             isUpper ? t.upperRight : t.lowerRight};
        for (const PathTrapezoid* other : both) {
            if (!other) continue;
            const PathSide side = isUpper ? PathLowerSide(*other) : PathUpperSide(*other);
            if (std::abs(side.y - neighbours.side.y) >= TOLERANCE) LogPlace("");
            neighbours.at[neighbours.count++] = {other, std::max(neighbours.side.left, side.left),
                                                 std::min(neighbours.side.right, side.right)};
        }
        return neighbours;
    }

    // Crossing answers false at a wall, which becomes the barrier.
    bool CrossLevel(EEdge edge) {
        const Neighbours neighbours = GetNeighbours(*m_trapezoid, edge);
        const f32 x = m_at.x;
        const PathSide& side = neighbours.side;
        if (!neighbours.count) return StopAt(edge, side.left, side.right);
        const auto &first = neighbours.at[0], &last = neighbours.at[neighbours.count - 1];
        if (x < first.left) return StopAt(edge, side.left, first.left);
        if (x > last.right) return StopAt(edge, last.right, side.right);
        const bool isBetween = x == first.right && x == last.left;
        const bool isFirst = neighbours.count == 1 || (isBetween ? m_direction.x <= 0 : x <= first.right);
        if (!isFirst && x < last.left) return StopAt(edge, first.right, last.left);
        m_trapezoid = isFirst ? first.trapezoid : last.trapezoid;
        return true;
    }
    bool StopAt(EEdge edge, f32 left, f32 right) {
        m_barrier = MakeLevelBarrier(*m_trapezoid, m_map, edge, left, right);
        SetBarrierSide();
        return false;
    }
    static Barrier MakeLevelBarrier(const PathTrapezoid& trapezoid, u32 map, EEdge edge, f32 left, f32 right) {
        const f32 y = edge == EDGE_UPPER ? trapezoid.yUpper : trapezoid.yLower;
        const Coord2f a = {left, y}, b = {right, y};
        return {edge == EDGE_UPPER ? Line{a, b} : Line{b, a}, edge, map, &trapezoid};
    }
    void SetBarrierSide() { m_isTowardsStart = !(MathDot(m_barrier.line.Vector(), m_direction) > 0); }

    const PathPortal* GetOpenPortal(const PathTrapezoid& trapezoid, u32 map, EEdge edge) const {
        const u16 index = edge == EDGE_LEFT ? trapezoid.portalLeft : trapezoid.portalRight;
        if (index == PATH_PORTAL_NONE) return nullptr;
        const PathPortal& portal = m_path.staticData.map[map].portals[index];
        return portal.pair && !m_path.isMapDisabled[portal.targetMap] ? &portal : nullptr;
    }

    bool CrossSlanted(EEdge edge) {
        if (const PathPortal* portal = GetOpenPortal(*m_trapezoid, m_map, edge))
            for (const PathTrapezoid* other : portal->pair->trapezoids) {
                const Line line = GetEdge(*other, Opposite(edge));
                const Coord2f vector = line.Vector();
                const f32 t = MathDot(m_at - line.start, vector) / MathDot(vector, vector);
                if (!(t >= -TOLERANCE && t <= 1 + TOLERANCE)) continue;
                m_map = portal->pair->map;
                m_trapezoid = other;
                Emit();
                return true;
            }
        m_barrier = {GetEdge(*m_trapezoid, edge), edge, m_map, m_trapezoid};
        SetBarrierSide();
        return false;
    }

    // ---- Along a wall ----

    // Walls have steps, and things stand at them. A piece that leads back holds nobody as long as it is short, unless
    // he would only come back.
    struct Corner {
        Coord2f at;
        f32 remaining;
        u32 map, count;
        const PathTrapezoid* trapezoid;
    };
    Corner GetCorner() const { return {m_at, m_remaining, m_map, m_count, m_trapezoid}; }
    void ReturnTo(const Corner& corner) {
        m_at = corner.at;
        m_remaining = corner.remaining;
        m_map = corner.map;
        m_count = corner.count;
        m_trapezoid = corner.trapezoid;
    }
    void HoldAt(const Corner& corner) {
        ReturnTo(corner);
        m_remaining = 0;
        Emit();
    }

    bool Slide() {
        constexpr f32 SLIP = 16, NOTCH = 4;
        const Corner start = GetCorner();
        const Barrier first = m_barrier;
        bool hasTurned = false;        // out of a notch by the side where he came in
        std::optional<Corner> corner;  // from which the wall leads back
        for (u32 step = 0; step < MAX_ROUNDS; ++step) {
            MoveAlongBarrier();
            if (corner && MathLength(m_at - corner->at) >= (hasTurned ? NOTCH : SLIP)) {
                if (hasTurned || MathLength(corner->at - start.at) >= NOTCH) {
                    HoldAt(*corner);
                    return true;
                }
                ReturnTo(start);
                m_barrier = first;
                m_isTowardsStart = !m_isTowardsStart;
                hasTurned = true;
                corner = m_slipped = start;
                continue;
            }
            if (m_remaining == 0) {
                Emit();
                return true;
            }
            const Coord2f previous = m_barrier.line.Vector();
            u32 empty = 0;
            do {  // walls without length lead to the next one
                if (empty++ > MAX_ROUNDS) return FailAtLimit(MAX_ROUNDS);
                if (!FindNextBarrier()) return false;
            } while (m_barrier.line.start == m_barrier.line.end);

            const Coord2f wall = m_barrier.line.Vector();
            const f32 along = MathDot(m_direction, wall);
            const bool isFree = MathCross(wall, m_direction) < 0;
            const bool isEnd = isFree || m_barrier.map != m_map;
            const bool isCorner = MathCross(previous, wall) != 0;
            m_map = m_barrier.map;
            m_trapezoid = m_barrier.trapezoid;
            if (isEnd || isCorner) Emit();
            if (isEnd) return true;
            if ((m_isTowardsStart ? -along : along) >= 0)
                corner = {};
            else if (!corner)
                corner = GetCorner();
            if (corner && !m_slipped) m_slipped = corner;
        }
        return FailAtLimit(MAX_ROUNDS);
    }

    void MoveAlongBarrier() {
        const Coord2f end = m_isTowardsStart ? m_barrier.line.start : m_barrier.line.end;
        const bool isLevel = m_barrier.edge == EDGE_UPPER || m_barrier.edge == EDGE_LOWER;
        const Coord2f way = {end.x - m_at.x, isLevel ? 0 : end.y - m_at.y};
        const f32 length = MathLength(way);
        if (length < m_remaining) {
            m_at = m_at + way;
            if (!isLevel) m_at = end;
            m_remaining -= length;
        } else {
            if (length > 0) m_at = m_at + way * (m_remaining / length);
            m_remaining = 0;
        }
    }

    // The side that comes next when one has followed a wall to its end.
    EEdge GetFirstEdge() const {
        const PathTrapezoid& t = *m_barrier.trapezoid;
        const bool hasUpper = t.upperLeft || t.upperRight || t.xUpperLeft != t.xUpperRight;
        const bool hasLower = t.lowerLeft || t.lowerRight || t.xLowerLeft != t.xLowerRight;
        switch (m_barrier.edge) {
            case EDGE_UPPER:
                return m_isTowardsStart ? EDGE_LEFT : EDGE_RIGHT;
            case EDGE_LOWER:
                return m_isTowardsStart ? EDGE_RIGHT : EDGE_LEFT;
            case EDGE_RIGHT:
                return (m_isTowardsStart ? hasUpper : hasLower) ? (m_isTowardsStart ? EDGE_UPPER : EDGE_LOWER)
                                                                : EDGE_LEFT;
            default:
                return (m_isTowardsStart ? hasLower : hasUpper) ? (m_isTowardsStart ? EDGE_LOWER : EDGE_UPPER)
                                                                : EDGE_RIGHT;
        }
    }
    // And the side of the next trapezoid, when one has come through this one.
    EEdge GetNextEdge(EEdge examined) const {
        return static_cast<EEdge>((examined + (m_isTowardsStart ? 1 : 3)) % EDGES);
    }

    bool FindNextBarrier() {
        constexpr u32 MAX_MORE = 20;
        const PathTrapezoid* trapezoid = m_barrier.trapezoid;
        u32 map = m_barrier.map;
        EEdge edge = GetFirstEdge();
        for (u32 i = 0; i <= MAX_MORE; ++i) {
            if (edge == EDGE_UPPER || edge == EDGE_LOWER) {
                if (FindLevelBarrier(trapezoid, map, edge)) return true;
                edge = GetNextEdge(edge);
                continue;
            }
            const Line line = GetEdge(*trapezoid, edge);
            if (!IsNear(m_at, line.start) && !IsNear(m_at, line.end)) {
                edge = GetNextEdge(edge);
                continue;
            }
            const PathPortal* portal = GetOpenPortal(*trapezoid, map, edge);
            const PathTrapezoid* next = portal ? FindBehindPortal(*portal, edge) : nullptr;
            if (!next) {
                m_barrier = {line, edge, map, trapezoid};
                return true;
            }
            trapezoid = next;
            map = portal->pair->map;
        }
        return FailAtLimit(MAX_MORE);
    }

    // False when one goes on in a neighbour, which becomes the trapezoid.
    bool FindLevelBarrier(const PathTrapezoid*& trapezoid, u32 map, EEdge edge) {
        const Neighbours neighbours = GetNeighbours(*trapezoid, edge);
        const PathSide& side = neighbours.side;
        const f32 x = m_at.x;
        const auto stop = [&](f32 left, f32 right) {
            m_barrier = MakeLevelBarrier(*trapezoid, map, edge, left, right);
            return true;
        };
        if (!neighbours.count) return stop(side.left, side.right);
        // At the very end of a piece it counts where one goes.
        const bool isLeftward = (edge == EDGE_UPPER) == m_isTowardsStart;
        const auto &first = neighbours.at[0], &last = neighbours.at[neighbours.count - 1];
        if (first.left > x || (first.left == x && isLeftward && side.left < first.left))
            return stop(side.left, first.left);
        if (last.right < x || (last.right == x && !isLeftward && last.right < side.right))
            return stop(last.right, side.right);
        const auto isBefore = [&](f32 end) { return x < end || (x == end && isLeftward); };
        if (neighbours.count == 2 && !isBefore(first.right)) {
            if (isBefore(last.left)) return stop(first.right, last.left);
            trapezoid = last.trapezoid;
        } else {
            trapezoid = first.trapezoid;
        }
        return false;
    }

    const PathTrapezoid* FindBehindPortal(const PathPortal& portal, EEdge edge) const {
        const bool takesEqual = m_isTowardsStart == (edge == EDGE_LEFT);
        const PathTrapezoid* equal = nullptr;
        for (const PathTrapezoid* other : portal.pair->trapezoids) {
            if (other->yLower < m_at.y || (takesEqual && other->yLower == m_at.y)) return other;
            if (other->yLower == m_at.y) equal = other;
        }
        return equal;
    }

    // ---- Results ----

    bool IsOnMap() const {
        constexpr f32 MARGIN = 1024;
        const CMap* map = MapGet();
        if (!map) return true;
        const Rect4f& rect = map->params.rect;
        return rect.left - MARGIN <= m_at.x && m_at.x < rect.right + MARGIN && rect.bottom - MARGIN <= m_at.y &&
               m_at.y < rect.top + MARGIN;
    }

    void Emit() {
        if (m_count == m_points.size()) return;
        if (m_count) {
            const PathPoint& last = m_points[m_count - 1];
            if (last.x == m_at.x && last.y == m_at.y) {
                if (last.map == m_map) return;
                --m_count;
            }
        }
        m_points[m_count++] = {m_at.x, m_at.y, m_map, m_trapezoid};
    }

    void LogPlace(const char* reason) const {
        if (PathIsSilent()) return;
        const auto bits = [](f32 value) { return std::bit_cast<u32>(value); };
        LogMsgThrottled(LOG_PERF, __FILE__, __LINE__, "PathDir: map=%d (0x%x,0x%x,%d) (0x%08x,0x%08x)%s",
                        PathGetMapNumber(), bits(m_start.x), bits(m_start.y), m_start.map, bits(m_direction.x),
                        bits(m_direction.y), reason);
    }
    bool FailAtLimit(u32 limit) const {
        static bool s_isTold = false;
        if (!s_isTold && !PathIsSilent()) {
            s_isTold = true;
            char reason[32];
            StrPrintf(reason, "  value < %d", limit);
            LogPlace(reason);
        }
        return false;
    }

    const CPath& m_path;
    const PathPoint m_start;
    const Coord2f m_direction;
    const std::span<PathPoint> m_points;
    u32 m_count = 0;
    f32 m_remaining;
    u32 m_map;
    Coord2f m_at;
    const PathTrapezoid* m_trapezoid;
    EEdge m_entry = EDGE_NONE;  // the side of the last trapezoid that led here
    Barrier m_barrier;
    bool m_isTowardsStart = false;    // one follows the barrier against its direction
    std::optional<Corner> m_slipped;  // past the first such piece
};

// Nobody walks exactly along an axis.
Coord2f BendDirection(Coord2f direction) {
    constexpr f32 LEAST = 0.001f, MOST = 0.9999989867210388f;
    if (std::abs(direction.y) < LEAST) return {direction.x > 0 ? MOST : -MOST, LEAST};
    if (std::abs(direction.x) < LEAST) return {LEAST, direction.y > 0 ? MOST : -MOST};
    return direction;
}

}  // namespace

u32 PathFindDirection(CPath& path, const MapPoint& start, Coord2f direction, f32 length, u32 mode,
                      std::span<PathPoint> points) {
    ASSERT(!points.empty());
    PathPoint from;
    if (!PathLocate(path, start, &from)) return 0;
    CWalker walker(path, from, BendDirection(direction), length, points);
    const bool isOk = mode == PATH_WALK_STRAIGHT ? walker.WalkStraight() : walker.WalkAlongWalls();
    return isOk ? walker.Count() : 0;
}
