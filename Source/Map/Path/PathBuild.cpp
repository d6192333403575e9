/*
 * Turns segments into path maps, one for each map index, and appends them to a byte array. For
 * each map the segments are cut where they meet and drawn, which fills both the linked trapezoids
 * and the search graph; then what the start points cannot reach is dropped, portals are tied to
 * the trapezoids beside them, and the rest is numbered and written. These steps must run in this
 * order, and one that fails ends the build. Maps are built in ascending order, because the portal
 * ends found in one map clip the matching portals of later ones.
 */
#include "Map/Path/PathBuild.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>

#include "Base/BlockPool.h"
#include "Base/Log.h"
#include "Map/MapFile.h"
#include "Map/MsChunk.h"
#include "Map/Path/PathInternal.h"

// One segment after the other is drawn into a plane of trapezoids, which it cuts; the graph that finds a point's
// trapezoid grows with it. Points at the same height count as if the right one were higher.

namespace {

constexpr f64 EPS = PATH_EPS;
constexpr f64 INFINITE = std::numeric_limits<f64>::infinity();

bool IsLevelWith(f64 a, f64 b) {
    return std::abs(a - b) <= EPS;
}

// Points and segments are compared up to what rounding makes of a crossing. With more, a segment that closely passes
// the end of another one would be taken for one on its other side.
constexpr f64 ROUNDING = 1e-9;
bool IsAsHighAs(f64 a, f64 b) {
    return std::abs(a - b) <= ROUNDING;
}

// The ends return their own x without any arithmetic, so corners there match exactly. It also lets
// a level segment be asked at its own height, where the division would fail.
f64 GetX(const PathSegment& segment, f64 y) {
    if (y == segment.start.y) return segment.start.x;
    if (y == segment.end.y) return segment.end.x;
    ASSERT(segment.vector.y);
    return segment.start.x + (y - segment.start.y) / segment.vector.y * segment.vector.x;
}

struct Node;
// An area between two side segments and two heights; a null side is open to infinity. The top and
// bottom are points and not mere heights, because points at one height are still ordered by x. The
// four x values tell where the sides meet those heights and must change together with top and
// bottom. The sink is the graph's leaf for this trapezoid, and the two point at each other.
struct Trapezoid {
    Trapezoid *above[2] = {}, *below[2] = {};  // the second only with the first
    const PathSegment *left = nullptr, *right = nullptr;
    PathVector top, bottom;
    f64 leftTop = 0, rightTop = 0, leftBottom = 0, rightBottom = 0;
    Node* sink = nullptr;
    u16 portalLeft = PATH_PORTAL_NONE, portalRight = PATH_PORTAL_NONE;
    bool isPortalLeft = true, isPortalRight = true;  // unless that part of the segment has been cut away
    u32 index = 0;
    TLink link;

    // Sides that meet within EPS leave no edge to pass through, so LinkPiece makes no link there.
    bool IsClosedAtTop() const { return IsLevelWith(leftTop, rightTop); }
    bool IsClosedAtBottom() const { return IsLevelWith(leftBottom, rightBottom); }
    u16 LeftPortal() const { return left && isPortalLeft ? left->portal : PATH_PORTAL_NONE; }
    u16 RightPortal() const { return right && isPortalRight ? right->portal : PATH_PORTAL_NONE; }
    // Has no height, joins at most one neighbour on each side and carries no portal, so its
    // neighbours can be linked directly without losing a way.
    bool IsCollapsed() const {
        return bottom.y == top.y && !above[1] && !below[1] && LeftPortal() == PATH_PORTAL_NONE &&
               RightPortal() == PATH_PORTAL_NONE;
    }
};

// Starts as the leaf of a trapezoid and becomes a Y or X node in place when that trapezoid is
// divided, so whatever points to it stays right. After Merge several X nodes can share one leaf:
// the graph is not a tree, and walks mark the nodes they have handled.
struct Node {
    EPathQueryNode type = SINK_NODE;
    bool isReached = false, isDecided = false, isUseless = false, isSeen = false;
    u32 id = PATH_NODE_NONE;
    Node* first = nullptr;   // above, or where x is smaller
    Node* second = nullptr;  // below, or where x is greater
    PathVector point;
    PathSegment segment;
    Trapezoid* trapezoid = nullptr;
};

// Keeps the links packed: a lone second moves to the first place, and a duplicate is dropped.
// (null, B) gives {B, null}, and (A, A) gives {A, null}.
void SetLinks(Trapezoid* (&links)[2], Trapezoid* first, Trapezoid* second) {
    links[0] = first ? first : second;
    links[1] = first && second != first ? second : nullptr;
}
// A null replacement removes the link. Both values are read before SetLinks writes to the same
// array.
void ReplaceLink(Trapezoid* (&links)[2], const Trapezoid* old, Trapezoid* replacement) {
    Trapezoid* first = links[0] == old ? replacement : links[0];
    Trapezoid* second = links[1] == old ? replacement : links[1];
    SetLinks(links, first, second);
}

// ---- Which neighbour a segment leads to ----

bool CrossesLine(const PathSegment& s, f64 y, f64 left, f64 right) {
    const f64 x = GetX(s, y);
    return x <= right + ROUNDING && x >= left - ROUNDING;
}
// Segments run from the higher end, start, to the lower one, end. The bottom point must lie
// strictly between them in the order of points, and the crossing between the corners. For s from
// (0, 10) to (0, 0) and a bottom at height 4 with corners at -3 and 5, x is 0 and the answer is
// true. Level segments cross no edge.
bool CrossesBottom(const PathSegment& s, const Trapezoid& t) {
    const PathVector& at = t.bottom;
    if (IsAsHighAs(s.end.y, s.start.y)) return false;
    if (IsAsHighAs(s.start.y, at.y) ? at.x >= s.start.x : at.y > s.start.y) return false;
    if (IsAsHighAs(s.end.y, at.y) ? at.x <= s.end.x : at.y < s.end.y) return false;
    return CrossesLine(s, at.y, t.leftBottom, t.rightBottom);
}
bool CrossesTop(const PathSegment& s, const Trapezoid& t) {
    const PathVector& at = t.top;
    if (IsAsHighAs(s.end.y, s.start.y)) return false;
    if (IsAsHighAs(s.end.y, at.y) ? at.x <= s.end.x : s.start.y < at.y) return false;
    if (IsAsHighAs(s.start.y, at.y) ? at.x >= s.end.x : at.y < s.end.y) return false;
    return CrossesLine(s, at.y, t.leftTop, t.rightTop);
}
bool ContainsStart(const PathSegment& s, const Trapezoid& t) {
    if (!(s.start.y < t.top.y)) return false;
    if (IsAsHighAs(s.start.y, t.bottom.y) ? t.bottom.x > s.start.x : t.bottom.y > s.start.y) return false;
    // Negative to the left of a wall that runs downwards, positive to its right. A start on the
    // wall itself gives 0 and counts as inside.
    const auto side = [&](const PathSegment& wall) {
        return (s.start.y - wall.start.y) * wall.vector.x - (s.start.x - wall.start.x) * wall.vector.y;
    };
    return !(t.left && side(*t.left) < 0) && !(t.right && side(*t.right) > 0);
}
// Each test is tried on both links before the next test gets its turn, so a weaker match on the
// first link cannot beat a stronger one on the second. With a single link the order of the tests
// does not change the answer. Null means that the segment leads into neither neighbour.
Trapezoid* Choose(const PathSegment& s, Trapezoid* const (&links)[2], bool isUpwards) {
    using Test = bool (*)(const PathSegment&, const Trapezoid&);
    constexpr Test SINGLE[] = {CrossesTop, CrossesBottom, ContainsStart};
    constexpr Test UP[] = {CrossesBottom, CrossesTop, ContainsStart};
    for (const Test test : isUpwards&& links[1] ? UP : SINGLE)
        for (Trapezoid* each : links)
            if (each && test(s, *each)) return each;
    return nullptr;
}

// ---- One path map ----

class CBuilder {
public:
    CBuilder(u32 mapIndex, std::map<u32, std::pair<PathVector, PathVector>>& extents)
        : m_index(mapIndex), m_extents(extents) {
        // One trapezoid covers the whole plane at first. Its node stays the root while segments
        // are drawn, since dividing a trapezoid reuses its node.
        m_root = NewTrapezoid(nullptr, nullptr, {INFINITE, INFINITE}, {-INFINITE, -INFINITE})->sink;
    }

    // Segments must run downwards, or to the left when level, because Thread takes start for the
    // upper end. A segment that is fully covered by earlier ones yields no cuts and is passed
    // over.
    bool Decompose(std::span<const PathSegment> segments) {
        std::vector<CPathBsp::Cut> cuts;
        for (std::size_t i = 0; i < segments.size(); ++i) {
            const PathSegment& segment = segments[i];
            m_bsp.Insert(segment, &cuts);
            PathVector previous;
            for (std::size_t cut = 0; cut < cuts.size(); ++cut) {
                const PathVector point = segment.start + segment.vector * cuts[cut].t;
                AddVertex(point);
                // With cuts at 0, 0.4 and 1 and the first marked as covered, only the part from
                // 0.4 to 1 is drawn. Trapezoids keep pointers to their sides, so the parts are
                // stored in a deque, which does not move its elements when it grows at the end.
                if (cut && !cuts[cut - 1].isCovered && point != previous &&
                    !Thread(m_segments.emplace_back(
                        PathSegment{previous, point, point - previous, segment.map, segment.portal})))
                    return false;
                previous = point;
            }
        }
        return true;
    }

    // Only what one can come to stays.
    bool Prune(std::span<const PathStartPoint> startPoints) {
        // Repeated until nothing goes, since removing a flat trapezoid can take a second link from
        // a neighbour and so make that one collapsible.
        while (CollapseFlat()) {
        }
        std::vector<Trapezoid*> stack;
        const auto reach = [&](Trapezoid* trapezoid) {
            // Locate may return null, as collapsing can leave a node without a child. Marking
            // before pushing puts a trapezoid on the stack only once.
            if (!trapezoid || std::exchange(trapezoid->sink->isReached, true)) return;
            stack.push_back(trapezoid);
        };
        for (const PathStartPoint& start : startPoints) {
            reach(Locate(start.point));
            while (!stack.empty()) {
                const Trapezoid* trapezoid = stack.back();
                stack.pop_back();
                // The flood follows all links, so a trapezoid that stays never refers to one that
                // goes.
                for (Trapezoid* each : trapezoid->above)
                    reach(each);
                for (Trapezoid* each : trapezoid->below)
                    reach(each);
            }
        }
        // Needs the marks of the flood above, and may return null when no start point lies in a
        // trapezoid. The map then counts as failed.
        m_root = WithoutUseless(m_root);
        for (Trapezoid *each = m_trapezoids.Head(), *next; each; each = next) {
            // Fetched first, because unlinking takes the trapezoid out of the list that is being
            // walked.
            next = m_trapezoids.Next(each);
            if (!each->sink->isReached) each->link.Unlink();
        }
        return m_root;
    }

    bool ResolvePortals(std::span<const PathBuildPortal> portals);
    bool Write(std::span<const PathStartPoint> startPoints, TArray<u8>* out);

private:
    // ---- Parts ----

    Trapezoid* NewTrapezoid(const PathSegment* left, const PathSegment* right, PathVector top, PathVector bottom) {
        // The links above and below start empty and are up to the caller.
        Trapezoid* t = m_trapezoidPool.New<Trapezoid>();
        t->left = left;
        t->right = right;
        t->top = top;
        t->bottom = bottom;
        t->leftTop = SideX(left, top, -INFINITE);
        t->leftBottom = SideX(left, bottom, -INFINITE);
        t->rightTop = SideX(right, top, INFINITE);
        t->rightBottom = SideX(right, bottom, INFINITE);
        t->sink = m_nodePool.New<Node>();
        t->sink->trapezoid = t;
        m_trapezoids.Link(t);
        return t;
    }
    // A level side has no single x at its height, so the given point itself serves as the corner.
    static f64 SideX(const PathSegment* side, PathVector at, f64 none) {
        if (!side) return none;
        return IsAsHighAs(side->end.y, side->start.y) ? at.x : GetX(*side, at.y);
    }

    using VertexKey = std::pair<i64, i64>;
    // Points in the same cell of an EPS grid share one vertex. The cast cuts towards zero: with an
    // EPS of 0.5, 1.2 becomes 2 and is stored as 1.0, while 0.3 and -0.3 both become 0.
    static VertexKey GetKey(PathVector point) {
        return {static_cast<i64>(point.x / EPS), static_cast<i64>(point.y / EPS)};
    }
    // A key that is already known keeps its index, so vertices are never renumbered.
    void AddVertex(PathVector point) {
        const VertexKey key = GetKey(point);
        if (!m_vertexIndices.emplace(key, static_cast<u32>(m_vertices.size())).second) return;
        m_vertices.push_back({static_cast<f32>(static_cast<f64>(key.first) * EPS),
                              static_cast<f32>(static_cast<f64>(key.second) * EPS)});
    }
    // Write looks up the points of the graph's nodes here, so a point must pass through AddVertex
    // before a node may use it.
    u32 FindVertex(PathVector point) const {
        const auto found = m_vertexIndices.find(GetKey(point));
        ASSERT(found != m_vertexIndices.end());
        return found->second;
    }

    Trapezoid* Locate(PathVector point) const {
        // Ties are settled the same way as in the drawing: a Y node's own point leads above, and a
        // point on an X node's segment leads to first. For a Y node at (5, 10), (5, 10) goes above
        // and (4, 10) below.
        const Node* node = m_root;
        while (node && node->type != SINK_NODE) {
            bool isFirst;
            if (node->type == Y_NODE)
                isFirst = point.y > node->point.y || (point.y == node->point.y && point.x >= node->point.x);
            else
                isFirst = (point.y - node->segment.start.y) * node->segment.vector.x -
                              (point.x - node->segment.start.x) * node->segment.vector.y <=
                          0;
            node = isFirst ? node->first : node->second;
        }
        return node ? node->trapezoid : nullptr;
    }

    // Into an upper and a lower piece.
    std::pair<Trapezoid*, Trapezoid*> SplitAt(Trapezoid* t, PathVector point) {
        // The upper piece inherits the links above, the lower one those below, and the neighbours
        // are turned to the new pieces. Afterwards t is gone, so a caller must go on with the
        // returned pieces.
        Trapezoid* const upper = NewTrapezoid(t->left, t->right, t->top, point);
        Trapezoid* const lower = NewTrapezoid(t->left, t->right, point, t->bottom);
        for (Trapezoid* piece : {upper, lower}) {
            piece->isPortalLeft = t->isPortalLeft;
            piece->isPortalRight = t->isPortalRight;
        }
        std::copy_n(t->above, 2, upper->above);
        std::copy_n(t->below, 2, lower->below);
        upper->below[0] = lower;
        lower->above[0] = upper;
        for (Trapezoid* each : t->above)
            if (each) ReplaceLink(each->below, t, upper);
        for (Trapezoid* each : t->below)
            if (each) ReplaceLink(each->above, t, lower);
        // The old leaf becomes the Y node, so parents need no change, even when several share it.
        Node& node = *t->sink;
        node.type = Y_NODE;
        node.point = point;
        node.first = upper->sink;
        node.second = lower->sink;
        m_trapezoidPool.Delete(t);
        return {upper, lower};
    }

    // ---- Drawing a segment ----

    struct Piece {
        Trapezoid *whole, *left, *right;
    };

    bool Thread(const PathSegment& s) {  // false when it leads nowhere, after which this path map is of no use
        // The start itself may be a corner of several trapezoids, so the search begins a tenth of
        // the way along. That may already be too far down, hence the walk back up to the trapezoid
        // that holds the start.
        Trapezoid* top = Locate(s.start + s.vector * 0.1);
        while (Trapezoid* next = Choose(s, top->above, true)) {
            const bool isBelowStart =
                IsAsHighAs(next->bottom.y, s.start.y) ? s.start.x > next->bottom.x : next->bottom.y <= s.start.y;
            if (!isBelowStart) break;
            top = next;
        }
        // With a trapezoid from 0 to 10 and a start at 8, the piece from 8 to 10 is split off and
        // stays untouched by the segment.
        if (top->top != s.start) SplitAt(top, s.start);
        // Searched only after the split at the start, which may have deleted the very trapezoid
        // that the end lies in too.
        Trapezoid* bottom = Locate(s.end - s.vector * 0.1);
        while (Trapezoid* next = Choose(s, bottom->below, false)) {
            if (IsAsHighAs(next->top.y, s.end.y) ? s.end.x >= next->top.x : next->top.y < s.end.y) break;
            bottom = next;
        }
        // The upper piece is the one that the segment passes through.
        if (bottom->bottom != s.end) bottom = SplitAt(bottom, s.end).first;

        m_thread.clear();
        // Collects the trapezoids from the end up to the start and makes a left and a right piece
        // for each. The whole ones stay alive until linking is done, since LinkPiece still reads
        // their links.
        for (Trapezoid* t = bottom;;) {
            m_thread.push_back(
                {t, NewTrapezoid(t->left, &s, t->top, t->bottom), NewTrapezoid(&s, t->right, t->top, t->bottom)});
            if (IsAsHighAs(t->top.y, s.start.y) && t->top.x >= s.start.x) break;
            if (!t->above[0]) return false;
            // Of two neighbours above, the first is taken if the segment enters through its
            // bottom, otherwise the second.
            t = t->above[1] && !CrossesBottom(s, *t->above[0]) ? t->above[1] : t->above[0];
        }
        // All pieces are linked before any are merged, because Merge takes over the links of the
        // piece that it deletes.
        for (std::size_t i = 0; i < m_thread.size(); ++i) {
            LinkPiece(m_thread[i], i + 1 < m_thread.size() ? &m_thread[i + 1] : nullptr, &Trapezoid::above,
                      &Trapezoid::below, m_thread[i].left->IsClosedAtTop(), m_thread[i].right->IsClosedAtTop());
            LinkPiece(m_thread[i], i ? &m_thread[i - 1] : nullptr, &Trapezoid::below, &Trapezoid::above,
                      m_thread[i].left->IsClosedAtBottom(), m_thread[i].right->IsClosedAtBottom());
        }
        Trapezoid *left = nullptr, *right = nullptr;
        for (const Piece& piece : m_thread) {
            // A run of pieces between the same two segments shrinks to one. If a segment passes
            // three trapezoids and the left pieces share both sides, three X nodes end up sharing
            // a single leaf.
            left = Merge(left, piece.left);
            right = Merge(right, piece.right);
            Node& node = *piece.whole->sink;
            node.type = X_NODE;
            node.segment = s;
            node.first = left->sink;
            node.second = right->sink;
            m_trapezoidPool.Delete(piece.whole);
        }
        return true;
    }

    // The links of both pieces across one edge, and those that lead back. `next` lies there in the thread.
    using Links = Trapezoid* (Trapezoid::*)[2];
    // Works in both directions: ahead and back are above and below, or the other way round. With a
    // next piece the segment goes on through this edge, otherwise it ends here.
    static void LinkPiece(const Piece& piece, const Piece* next, Links ahead, Links back, bool isLeftClosed,
                          bool isRightClosed) {
        Trapezoid &left = *piece.left, &right = *piece.right;
        Trapezoid* const first = (piece.whole->*ahead)[0];
        Trapezoid* const second = (piece.whole->*ahead)[1];
        if (next) {
            // The segment goes on into the left neighbour, so a second one lies wholly to the
            // right of it and is linked to the right piece alone. The other branch mirrors this.
            if (first == next->whole) {
                SetLinks(left.*ahead, next->left, nullptr);
                SetLinks(right.*ahead, next->right, second);
                if (second) (second->*back)[0] = &right;
            } else {
                ASSERT(second == next->whole);
                SetLinks(left.*ahead, first, next->left);
                SetLinks(right.*ahead, next->right, nullptr);
                if (first) (first->*back)[0] = &left;
            }
            return;
        }
        // Where there are two, the segment's end lies between them.
        if (!isLeftClosed) SetLinks(left.*ahead, first, nullptr);
        if (!isRightClosed) SetLinks(right.*ahead, second ? second : first, nullptr);
        if (second) {
            ReplaceLink(first->*back, piece.whole, isLeftClosed ? nullptr : &left);
            ReplaceLink(second->*back, piece.whole, isRightClosed ? nullptr : &right);
        } else if (first) {
            Trapezoid*(&links)[2] = first->*back;
            ASSERT(links[0]);
            // A neighbour with one link back gets both open pieces. One with two keeps the link
            // that is not ours, and only the piece on our side takes the old place: the left piece
            // if the whole was first, the right one if it was second.
            Trapezoid* const openLeft = isLeftClosed ? nullptr : &left;
            Trapezoid* const openRight = isRightClosed ? nullptr : &right;
            if (!links[1])
                SetLinks(links, openLeft, openRight);
            else if (links[0] == piece.whole)
                SetLinks(links, openLeft, links[1]);
            else
                SetLinks(links, links[0], openRight);
        }
    }

    // A piece between the same segments as the one below it continues that one.
    Trapezoid* Merge(Trapezoid* lower, Trapezoid* upper) {
        // Grows the lower piece up to the top of the upper one and keeps its leaf. The bottom
        // stays as it is, so pieces must come in from below, as Thread passes them.
        if (!lower || lower->left != upper->left || lower->right != upper->right) return upper;
        std::copy_n(upper->above, 2, lower->above);
        lower->top = upper->top;
        lower->leftTop = upper->leftTop;
        lower->rightTop = upper->rightTop;
        for (Trapezoid* each : lower->above)
            if (each) ReplaceLink(each->below, upper, lower);
        for (Piece& piece : m_thread) {  // which have yet to be drawn
            if (piece.left == upper) piece.left = lower;
            if (piece.right == upper) piece.right = lower;
        }
        m_nodePool.Delete(upper->sink);
        m_trapezoidPool.Delete(upper);
        return lower;
    }

    // ---- Pruning ----

    static Node* SkipCollapsed(Node* child, Links way) {
        // Follows the links one way past a run of flat trapezoids to the first that stays, or to
        // null where the run ends at nothing.
        if (!child || child->type != SINK_NODE || !child->trapezoid->IsCollapsed()) return child;
        Trapezoid* t = child->trapezoid;
        while (t && t->IsCollapsed())
            t = (t->*way)[0];
        return t ? t->sink : nullptr;
    }
    bool CollapseFlat() {
        // One round over the graph. Flat trapezoids are only noted during the walk and deleted
        // after it, because other nodes may still lead to them and SkipCollapsed needs their
        // links.
        std::vector<Node*> stack = {m_root}, seen;
        std::vector<Trapezoid*> removed;
        const auto visit = [&](Node* child) {
            if (!child || std::exchange(child->isSeen, true)) return;
            seen.push_back(child);
            if (child->type != SINK_NODE)
                stack.push_back(child);
            else if (child != m_root && child->trapezoid->IsCollapsed())
                removed.push_back(child->trapezoid);
        };
        while (!stack.empty()) {
            Node& node = *stack.back();
            stack.pop_back();
            if (node.type == SINK_NODE) continue;
            visit(node.first);
            visit(node.second);
            if (node.type == Y_NODE) {
                // The flat trapezoid above a point is replaced by what lies beneath it, the one
                // below a point by what lies over it.
                node.first = SkipCollapsed(node.first, &Trapezoid::below);
                node.second = SkipCollapsed(node.second, &Trapezoid::above);
            } else {
                for (Node** child : {&node.first, &node.second})
                    if (*child && (*child)->type == SINK_NODE && (*child)->trapezoid->IsCollapsed()) *child = nullptr;
            }
        }
        // Cleared for the next round, and before the deletion below, as the list also holds the
        // leaves about to go.
        for (Node* node : seen)
            node->isSeen = false;
        // Neighbours are joined past each trapezoid before it is deleted, so a run of several flat
        // ones never leaves a link to a deleted one.
        for (Trapezoid* t : removed) {
            Trapezoid *const above = t->above[0], *const below = t->below[0];
            if (above) ReplaceLink(above->below, t, below);
            if (below) ReplaceLink(below->above, t, above);
            m_nodePool.Delete(t->sink);
            m_trapezoidPool.Delete(t);
        }
        return !removed.empty();
    }

    Node* WithoutUseless(Node* node) {
        // Returns null for a leaf that was not reached and for an inner node with no child left; a
        // node with one child stays. The decision is kept in the node, so a shared part of the
        // graph is worked through once.
        if (!node) return nullptr;
        if (!std::exchange(node->isDecided, true)) {
            if (node->type == SINK_NODE) {
                node->isUseless = !node->isReached;
            } else {
                node->first = WithoutUseless(node->first);
                node->second = WithoutUseless(node->second);
                node->isUseless = !node->first && !node->second;
            }
        }
        return node->isUseless ? nullptr : node;
    }

    // ---- Portals ----

    struct Portal {
        u16 targetMap, number;
        u8 flags;
        std::vector<Trapezoid*> left, right;  // of the segment
        u32 first = 0, count = 0;             // in m_references
    };
    void ClipPortals(std::span<const PathBuildPortal> portals);
    void ListSide(Portal& portal, std::vector<Trapezoid*>& side, bool isLeft);

    const u32 m_index;
    CBlockPool m_trapezoidPool, m_nodePool;
    // The order of this list gives the trapezoids their indices in Write.
    TList<Trapezoid> m_trapezoids{&Trapezoid::link};
    Node* m_root = nullptr;
    CPathBsp m_bsp;
    std::deque<PathSegment> m_segments;  // as they were cut
    std::vector<Piece> m_thread;         // the trapezoids that the segment goes through, from below
    std::map<VertexKey, u32> m_vertexIndices;
    std::vector<Coord2f> m_vertices;
    std::vector<Portal> m_portals;
    std::vector<Trapezoid*> m_references;
    std::map<u32, std::pair<PathVector, PathVector>>& m_extents;  // top and bottom of portals, by map and number
};

// The number has 16 bits and fits below the map index: map 2 and number 5 give 131077.
u32 ExtentKey(u32 map, u32 number) {
    return map << 16 | number;
}

// An earlier path map may cover only a part of a portal.
void CBuilder::ClipPortals(std::span<const PathBuildPortal> portals) {
    // Copied to a vector first, since splitting deletes trapezoids and makes new ones while the
    // loop runs. New pieces are appended and come up later in the same loop.
    std::vector<Trapezoid*> trapezoids;
    for (Trapezoid* t = m_trapezoids.Head(); t; t = m_trapezoids.Next(t))
        trapezoids.push_back(t);
    for (std::size_t i = 0; i < trapezoids.size(); ++i) {
        Trapezoid* t = trapezoids[i];
        for (bool Trapezoid::*isPortal : {&Trapezoid::isPortalLeft, &Trapezoid::isPortalRight}) {
            const u16 index = isPortal == &Trapezoid::isPortalLeft ? t->LeftPortal() : t->RightPortal();
            if (index == PATH_PORTAL_NONE) continue;
            // Both maps must use the same number for a portal that joins them. Without an entry,
            // as when the target map has yet to be built, the portal keeps its full length.
            const auto found = m_extents.find(ExtentKey(portals[index].targetMap, portals[index].number));
            if (found == m_extents.end()) continue;
            const auto& [top, bottom] = found->second;
            // If the portal runs from 0 to 100 here and from 20 to 60 in the earlier map, the
            // trapezoid is cut at 60 and at 20. The middle piece keeps the portal, while the
            // pieces from 60 to 100 and from 0 to 20 lose it.
            const f64 lo = std::max(t->bottom.y, bottom.y), hi = std::min(t->top.y, top.y);
            if (hi < lo) {
                t->*isPortal = false;
                continue;
            }
            const auto split = [&](PathVector point, bool isUpperCut) {
                // The split makes a Y node at this point, and Write must find a vertex for it.
                AddVertex(point);
                const bool wasReached = t->sink->isReached;
                const auto [upper, lower] = SplitAt(t, point);
                upper->sink->isReached = lower->sink->isReached = wasReached;
                trapezoids.push_back(isUpperCut ? upper : lower);  // its other side may lead somewhere, too
                trapezoids.back()->*isPortal = false;
                t = isUpperCut ? lower : upper;
            };
            if (hi != t->top.y) split(top, true);
            if (lo != t->bottom.y) split(bottom, false);
        }
    }
}

void CBuilder::ListSide(Portal& portal, std::vector<Trapezoid*>& side, bool isLeft) {
    // Sorted from top to bottom, so that neighbours along the portal follow each other and the
    // first and last mark its ends.
    std::sort(side.begin(), side.end(), [](const Trapezoid* a, const Trapezoid* b) {
        return a->top.y != b->top.y ? a->top.y > b->top.y : a->top.x > b->top.x;
    });
    // Only the topmost unbroken run is kept. Trapezoids from 100 to 60, 60 to 30 and 20 to 0 give
    // 2 when the gap of 10 exceeds EPS. The side must not be empty.
    std::size_t count = 1;  // without a gap
    while (count < side.size() && IsLevelWith(side[count]->top.y, side[count - 1]->bottom.y))
        ++count;
    side.resize(count);
    // A portal's trapezoids form one block in m_references, which is why first and count suffice
    // to find them.
    portal.first = static_cast<u32>(m_references.size());
    portal.count = static_cast<u32>(count);
    m_references.insert(m_references.end(), side.begin(), side.end());
    if (portal.targetMap == m_index) return;
    const Trapezoid &top = *side.front(), &bottom = *side.back();
    // Later maps clip their portals to these ends. The portal is the right side of trapezoids to
    // its left, and the left side of those to its right, hence the choice of corner.
    m_extents.insert_or_assign(ExtentKey(m_index, portal.number),
                               std::pair{PathVector{isLeft ? top.rightTop : top.leftTop, top.top.y},
                                         PathVector{isLeft ? bottom.rightBottom : bottom.leftBottom, bottom.bottom.y}});
}

bool CBuilder::ResolvePortals(std::span<const PathBuildPortal> portals) {
    // Comes before the lists are filled, since it deletes trapezoids that they would point to. The
    // first map has no earlier one to be clipped against.
    if (m_index) ClipPortals(portals);
    for (const PathBuildPortal& portal : portals)
        m_portals.push_back({portal.targetMap, portal.number, portal.flags, {}, {}});
    for (Trapezoid* t = m_trapezoids.Head(); t; t = m_trapezoids.Next(t)) {
        // A portal on a trapezoid's left side has that trapezoid on its right, so the lists are
        // filled crosswise.
        t->portalLeft = t->LeftPortal();
        t->portalRight = t->RightPortal();
        if (t->portalLeft != PATH_PORTAL_NONE) m_portals[t->portalLeft].right.push_back(t);
        if (t->portalRight != PATH_PORTAL_NONE) m_portals[t->portalRight].left.push_back(t);
    }
    for (std::size_t i = 0; i < m_portals.size(); ++i) {
        if (!m_portals[i].left.empty() && !m_portals[i].right.empty()) {
            // A portal to another map may be reached from one side only, otherwise the whole map
            // fails.
            if (m_portals[i].targetMap != m_index) {
                const Trapezoid& t = *m_portals[i].right.back();
                LogMsg(LOG_ERROR, "Failure: Dual-sided portal singleton at (%f, %f)", t.leftTop, t.top.y);
                return false;
            }
            // Both sides lie in this map: each becomes a portal.
            constexpr u8 ONE_WAY = 3;
            // The right side moves to a new portal at the end, so existing indices stay valid. The
            // loop comes to it later and does not divide it again, since its left list is empty.
            Portal other = m_portals[i];
            other.left.clear();
            m_portals[i].right.clear();
            // Low bits of 1 set PATH_PORTAL_NO_SEARCH on the new portal of the right-hand
            // trapezoids, and 2 on the one that keeps the left-hand ones. With 0 or 3 both keep
            // their flags.
            if ((other.flags & ONE_WAY) == 1) other.flags = PATH_PORTAL_NO_SEARCH;
            if ((other.flags & ONE_WAY) == 2) m_portals[i].flags = PATH_PORTAL_NO_SEARCH;
            for (Trapezoid* t : other.right)
                t->portalLeft = static_cast<u16>(m_portals.size());
            m_portals.push_back(std::move(other));
        }
        // Taken only now, because the push above may move the portals in memory.
        Portal& portal = m_portals[i];
        if (!portal.left.empty()) ListSide(portal, portal.left, true);
        if (!portal.right.empty()) ListSide(portal, portal.right, false);
    }
    return true;
}

// ---- The stored form ----

bool CBuilder::Write(std::span<const PathStartPoint> startPoints, TArray<u8>* out) {
    // Needs a root, which Prune has made sure of. Nodes are numbered separately for each type,
    // counting up from that type's first id, and an id already given stops the walk from entering
    // a shared node twice.
    std::vector<Node*> nodes[3], stack = {m_root};
    while (!stack.empty()) {
        Node* node = stack.back();
        stack.pop_back();
        if (!node || node->id != PATH_NODE_NONE) continue;
        node->id = PATH_FIRST_NODES[node->type] + static_cast<u32>(nodes[node->type].size());
        nodes[node->type].push_back(node);
        stack.push_back(node->first);
        stack.push_back(node->second);
    }
    // All trapezoids get their index before any is written, since links may point to later ones.
    u32 trapezoids = 0;
    for (Trapezoid* t = m_trapezoids.Head(); t; t = m_trapezoids.Next(t))
        t->index = trapezoids++;

    CByteWriter writer(*out);
    const auto count = [](const auto& list) { return static_cast<u32>(list.size()); };
    const auto idOf = [](const Node* node) { return node ? node->id : PATH_NODE_NONE; };
    {
        // The braces end each chunk object before the next one is made; only the last lives until
        // the function returns.
        const CMsChunk chunk(PATH_MAP_CHUNK_COUNTS, out);
        writer.Write(PathFileCounts{.startPoints = count(startPoints),
                                    .vertices = count(m_vertices),
                                    .trapezoids = trapezoids,
                                    .xNodes = count(nodes[X_NODE]),
                                    .yNodes = count(nodes[Y_NODE]),
                                    .sinkNodes = count(nodes[SINK_NODE]),
                                    .portals = count(m_portals),
                                    .trapezoidRefs = count(m_references)});
    }
    {
        const CMsChunk chunk(PATH_MAP_CHUNK_START_POINTS, out);
        for (const PathStartPoint& start : startPoints)
            writer.Write(Coord2f{static_cast<f32>(start.point.x), static_cast<f32>(start.point.y)});
    }
    {
        const CMsChunk chunk(PATH_MAP_CHUNK_VERTICES, out);
        writer.WriteArray(std::span<const Coord2f>(m_vertices));
    }
    bool isOk = true;
    {
        const CMsChunk chunk(PATH_MAP_CHUNK_TRAPEZOIDS, out);
        const auto indexOf = [](const Trapezoid* t) { return t ? static_cast<i32>(t->index) : -1; };
        const auto number = [&isOk](f64 value) {
            // An infinite value means that a start point can reach an area with no wall around it.
            // Writing goes on to the end, but the map is reported as failed.
            isOk &= std::isfinite(value);
            return static_cast<f32>(value);
        };
        // Within rounding, a top can lie slightly below its bottom and a right corner left of the
        // left one. Taking the greater value keeps the stored edges in order.
        for (Trapezoid* t = m_trapezoids.Head(); t; t = m_trapezoids.Next(t))
            writer.Write(PathFileTrapezoid{.upperLeft = indexOf(t->above[0]),
                                           .upperRight = indexOf(t->above[1]),
                                           .lowerLeft = indexOf(t->below[0]),
                                           .lowerRight = indexOf(t->below[1]),
                                           .portalLeft = t->portalLeft,
                                           .portalRight = t->portalRight,
                                           .yUpper = number(std::max(t->top.y, t->bottom.y)),
                                           .yLower = number(t->bottom.y),
                                           .xUpperLeft = number(t->leftTop),
                                           .xUpperRight = number(std::max(t->leftTop, t->rightTop)),
                                           .xLowerLeft = number(t->leftBottom),
                                           .xLowerRight = number(std::max(t->leftBottom, t->rightBottom))});
    }
    if (!isOk) LogMsg(LOG_ERROR, "Failure: Infinite trapezoid bounds");
    {
        const CMsChunk chunk(PATH_MAP_CHUNK_ROOT, out);
        // The type alone is enough: the root is numbered first and so is the first entry of its
        // type's array.
        writer.Write(static_cast<u8>(m_root->type));
    }
    {
        const CMsChunk chunk(PATH_MAP_CHUNK_X_NODES, out);
        // Seen along a segment that runs downwards, the side where x is smaller lies to the right,
        // so first is stored as right.
        for (const Node* node : nodes[X_NODE])
            writer.Write(PathFileXNode{.start = FindVertex(node->segment.start),
                                       .end = FindVertex(node->segment.end),
                                       .right = idOf(node->first),
                                       .left = idOf(node->second)});
    }
    {
        const CMsChunk chunk(PATH_MAP_CHUNK_Y_NODES, out);
        for (const Node* node : nodes[Y_NODE])
            writer.Write(PathFileYNode{
                .vertex = FindVertex(node->point), .above = idOf(node->first), .below = idOf(node->second)});
    }
    {
        const CMsChunk chunk(PATH_MAP_CHUNK_SINK_NODES, out);
        for (const Node* node : nodes[SINK_NODE])
            writer.Write(node->trapezoid->index);
    }
    {
        const CMsChunk chunk(PATH_MAP_CHUNK_TRAPEZOID_REFS, out);
        for (const Trapezoid* t : m_references)
            writer.Write(t->index);
    }
    const CMsChunk chunk(PATH_MAP_CHUNK_PORTALS, out);
    for (const Portal& portal : m_portals)
        writer.Write(PathFilePortal{.count = static_cast<u16>(portal.count),
                                    .first = static_cast<u16>(portal.first),
                                    .targetMap = portal.targetMap,
                                    .number = portal.number,
                                    .flags = portal.flags});
    return isOk;
}

// The leading ones that belong to a path map.
template <class T>
std::span<const T> Take(std::span<const T>& all, u32 map) {
    // Takes one unbroken run from the front, so the input must be sorted by map. For maps 0, 0 and
    // 1, asking for 0 returns two entries and leaves one.
    const auto end = std::find_if(all.begin(), all.end(), [map](const T& each) { return each.map != map; });
    const std::span<const T> taken(all.begin(), end);
    all = all.subspan(taken.size());
    return taken;
}

}  // namespace

bool PathBuildMaps(std::span<const PathSegment> segments, std::span<const PathBuildPortal> portals,
                   std::span<const PathStartPoint> startPoints, u32 neededMaps, CMsProgress& progress,
                   TArray<u8>* out) {
    CByteWriter writer(*out);
    // The number of maps is known only at the end, so a placeholder is written here and
    // overwritten later.
    const u32 countPosition = writer.Position();
    writer.Write(u32{0});
    // The only data that passes from one map's builder to the next.
    std::map<u32, std::pair<PathVector, PathVector>> extents;
    u32 count = 0;
    bool isOk = true;
    for (; isOk && !segments.empty(); ++count) {
        const auto mapSegments = Take(segments, count);
        const auto mapPortals = Take(portals, count);
        const auto mapStarts = Take(startPoints, count);
        progress.Push(count ? 0.0f : 1.0f);
        CBuilder builder(count, extents);
        // A gap in the map indices leaves mapSegments empty and fails here. Each step relies on
        // the one before, and the first failure skips the rest.
        isOk = !mapSegments.empty() && builder.Decompose(mapSegments) && builder.Prune(mapStarts) &&
               builder.ResolvePortals(mapPortals) && builder.Write(mapStarts, out);
        progress.Pop();
        if (!isOk) {
            LogMsg(LOG_ERROR, "Failed to build path map for map index %d", count);
            // Leaves without counting the failed map, so the stored count covers only finished
            // ones, though bytes of the failed map may already be in the output.
            break;
        }
    }
    writer.Overwrite(countPosition, count);
    if (count < neededMaps) {
        LogMsg(LOG_ERROR,
               "This map has %u pathable props but only %u pathing maps were built. This can happen when there are "
               "props that have nothing but degenerate pathing segments. Check for props that have been placed in ways "
               "that would invalidate their pathing.  For example a horizontal walkable plane that has been rotated "
               "making it vertical would cause this error.Check RazOrar.log for the locations of the degenerate "
               "pathing data.",
               neededMaps, count);
        return false;
    }
    return isOk;
}
