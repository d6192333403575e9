/*
 * Turns a closed outline into a binary tree whose nodes each hold a piece of an edge, and answers
 * point, segment and circle questions by walking it from node 0. A missing front child means
 * inside and a missing back child outside, so the outline has to run with its interior in front of
 * its edges. ZnBuildBsp comes first, since ZnBuildCoverage samples the finished tree into two-bit
 * cells at the end of a byte array. ZnGetCoverage then reads those cells without the tree.
 */
#include <algorithm>

#include "Base/Math.h"
#include "Base/Time.h"
#include "Map/Zones/ZnInternal.h"

// The shape of a zone: a tree of its edges, which tells inside from outside, and a coarse picture of it.

namespace {

// The cross product grows with the length of the direction as well as with the distance, so only
// its sign counts as it stands; ZnIsCircleInside allows for the length.
f32 Side(const ZnBspNode& node, Coord2f p) {  // above 0 in front
    return MathCross(p - node.origin, node.direction);
}

struct Edge {
    Coord2f start, direction;
    Coord2f At(f32 t) const { return start + direction * t; }
};

// Where an edge crosses the line of a node between its ends.
bool CrossesLine(const ZnBspNode& node, const Edge& edge, f32 margin, f32* t) {
    f32 alongNode;
    return MathIntersectLines2d(edge.start, edge.direction, node.origin, node.direction, t, &alongNode) &&
           *t > margin && *t < 1 - margin;
}

// Sends an edge down from node 0 and hangs it where a child is missing, cut in two at each line
// that it crosses.
void Insert(std::vector<ZnBspNode>& bsp, const Edge& whole) {
    constexpr f32 MARGIN = 0.0001f;
    struct Piece {
        u32 node;
        Edge edge;
    };
    std::vector<Piece> left{{0, whole}};
    while (!left.empty()) {
        const auto [index, edge] = left.back();
        left.pop_back();
        const auto descend = [&](bool isFront, const Edge& piece) {
            // The link is written before push_back, which may move the nodes and leave this
            // reference dangling.
            i32& child = isFront ? bsp[index].front : bsp[index].back;
            if (child >= 0) {
                left.push_back({static_cast<u32>(child), piece});
                return;
            }
            child = static_cast<i32>(bsp.size());
            bsp.push_back({piece.start, piece.direction});
        };
        f32 t;
        if (!CrossesLine(bsp[index], edge, MARGIN, &t)) {
            // The middle decides, as an end may lie on the line itself: neighbouring edges share a
            // vertex.
            descend(Side(bsp[index], edge.At(0.5f)) > 0, edge);
            continue;
        }
        const bool startsInFront = Side(bsp[index], edge.start) >= 0;
        // Both pieces keep the direction of the whole and share out its length: with t = 0.25 they
        // get a quarter and three quarters.
        descend(startsInFront, {edge.start, edge.direction * t});
        descend(!startsInFront, {edge.At(t), edge.direction * (1 - t)});
    }
}

// Needs at least one node. A point exactly on a line counts as behind it.
bool IsPointInside(const Zone& zone, Coord2f at) {
    for (i32 index = 0;;) {
        const ZnBspNode& node = zone.bsp[static_cast<u32>(index)];
        const bool isFront = Side(node, at) > 0;
        index = isFront ? node.front : node.back;
        if (index < 0) return isFront;
    }
}

enum ESegment : u32 { SEGMENT_INSIDE = 1, SEGMENT_OUTSIDE = 2 };  // some of it

// Cuts the segment along the tree and collects where its pieces end up; both bits together mean
// that it crosses the outline.
u32 TestSegment(const Zone& zone, const Edge& whole) {
    struct Piece {
        i32 node;
        Edge edge;
    };
    // Static to keep its memory between calls, so two threads must not be in here at once.
    static std::vector<Piece> s_left;
    s_left.assign(1, {0, whole});
    u32 found = 0;
    while (!s_left.empty()) {
        const auto [index, edge] = s_left.back();
        s_left.pop_back();
        const ZnBspNode& node = zone.bsp[static_cast<u32>(index)];
        const auto descend = [&](const Edge& piece) {
            const bool isFront = Side(node, piece.At(0.5f)) > 0;
            const i32 child = isFront ? node.front : node.back;
            if (child >= 0)
                s_left.push_back({child, piece});
            else
                found |= isFront ? SEGMENT_INSIDE : SEGMENT_OUTSIDE;
        };
        f32 t;
        if (CrossesLine(node, edge, 0, &t)) {
            descend({edge.start, edge.direction * t});
            descend({edge.At(t), edge.direction * (1 - t)});
        } else {
            descend(edge);
        }
    }
    return found;
}

u32 ComputeCoverage(const Zone& zone, Coord2f corner) {
    constexpr f32 SIDE = ZN_COVERAGE_DIST;
    const Edge edges[] = {{corner, {SIDE, 0}},
                          {corner + Coord2f{0, SIDE}, {SIDE, 0}},
                          {corner + Coord2f{0, SIDE}, {0, -SIDE}},
                          {corner + Coord2f{SIDE, SIDE}, {0, -SIDE}}};
    u32 found = 0;
    for (const Edge& edge : edges) {
        const u32 own = TestSegment(zone, edge);
        // One mixed side settles the cell, and the other sides need no walk.
        if (own == (SEGMENT_INSIDE | SEGMENT_OUTSIDE)) return ZN_BORDER;
        found |= own;
    }
    if (found == SEGMENT_INSIDE) return ZN_INSIDE;
    return IsPointInside(zone, corner) ? ZN_BORDER : ZN_OUTSIDE;
}

}  // namespace

std::vector<ZnBspNode> ZnBuildBsp(std::span<const Coord2f> vertices) {
    // With three edges or more, at least two take part in the shuffle, so the modulo below never
    // divides by zero.
    ASSERT(vertices.size() > 2);
    std::vector<Edge> edges;
    for (std::size_t i = 0; i < vertices.size(); ++i)
        edges.push_back({vertices[i], vertices[(i + 1) % vertices.size()] - vertices[i]});
    CRandom random(0);  // all but the closing edge change places, or the tree would be a list
    const u32 shuffled = static_cast<u32>(edges.size()) - 1;
    for (u32 i = 0; i < shuffled; ++i)
        std::swap(edges[i], edges[random.NextInt() % shuffled]);
    std::vector<ZnBspNode> bsp{{edges[0].start, edges[0].direction}};
    for (std::size_t i = 1; i < edges.size(); ++i)
        Insert(bsp, edges[i]);
    return bsp;
}

// Follows the whole circle into each half that it touches, and fails at the first part that may
// lie outside.
bool ZnIsCircleInside(const Zone& zone, Coord2f at, f32 radius) {
    static std::vector<i32> s_left;
    s_left.assign(1, 0);
    while (!s_left.empty()) {
        const ZnBspNode& node = zone.bsp[static_cast<u32>(s_left.back())];
        s_left.pop_back();
        const f32 side = Side(node, at);
        // Compares squares to save a root: with side 4, a direction of length 2 and radius 3, 16 <
        // 9 * 4, so the circle at distance 2 cuts the line.
        if (side * side < radius * radius * MathDot(node.direction, node.direction)) {
            // A cut line with a leaf on either side counts as touching the border.
            if (node.front < 0 || node.back < 0) return false;
            s_left.push_back(node.front);
            s_left.push_back(node.back);
        } else if (side > 0) {
            if (node.front >= 0) s_left.push_back(node.front);
        } else {
            if (node.back < 0) return false;
            s_left.push_back(node.back);
        }
    }
    return true;
}

void ZnBuildCoverage(const Rect4f& mapRect, std::span<const Coord2f> vertices, Zone* zone, std::vector<u8>* coverage) {
    Rect4f box = {vertices[0].x, vertices[0].y, vertices[0].x, vertices[0].y};
    for (const Coord2f& vertex : vertices)
        box = {std::min(box.left, vertex.x), std::min(box.bottom, vertex.y), std::max(box.right, vertex.x),
               std::max(box.top, vertex.y)};
    box = {std::max(box.left, mapRect.left), std::max(box.bottom, mapRect.bottom), std::min(box.right, mapRect.right),
           std::min(box.top, mapRect.top)};
    zone->coverageOffset = static_cast<u32>(coverage->size());
    // Emptied first, so that a zone beside the map still has a valid rectangle, for which
    // ZnGetCoverage answers outside.
    ZnCellRect& cells = zone->coverageRect = {};
    if (box.left >= box.right || box.bottom >= box.top) return;  // beside the map
    cells = {MathFloorToInt(box.left / ZN_COVERAGE_DIST), MathFloorToInt(box.bottom / ZN_COVERAGE_DIST),
             MathCeilToInt(box.right / ZN_COVERAGE_DIST), MathCeilToInt(box.top / ZN_COVERAGE_DIST)};
    // The width is rounded up to a multiple of four, 5 to 8 for example, so that each row starts
    // on a new byte.
    cells.x1 = cells.x0 + ((cells.x1 - cells.x0 + 3) & ~3);
    for (i32 y = cells.y0; y < cells.y1; ++y)
        for (i32 x = cells.x0; x < cells.x1; ++x) {
            const u32 place = static_cast<u32>(x - cells.x0) % 4;
            if (!place) coverage->push_back(0);
            const Coord2f corner = Coord2f{static_cast<f32>(x), static_cast<f32>(y)} * ZN_COVERAGE_DIST;
            // The first cell of a byte takes its highest two bits.
            coverage->back() |= static_cast<u8>(ComputeCoverage(*zone, corner) << (6 - 2 * place));
        }
}

u32 ZnGetCoverage(const Zone& zone, std::span<const u8> coverage, u32 level, i32 x, i32 y) {
    // Level 1 has the size of the stored cells and each further level doubles it: cell 2 at level
    // 3 starts at 8 and spans 4. Level 0 is half as large, so cells 4 and 5 both read stored cell
    // 2.
    const auto first = [level](i32 cell) { return level ? cell * (1 << (level - 1)) : cell >> 1; };
    const i32 count = level ? 1 << (level - 1) : 1;
    const ZnCellRect wanted = {first(x), first(y), first(x) + count, first(y) + count}, &all = zone.coverageRect;
    const ZnCellRect cells = {std::max(wanted.x0, all.x0), std::max(wanted.y0, all.y0), std::min(wanted.x1, all.x1),
                              std::min(wanted.y1, all.y1)};
    if (cells.IsEmpty()) return ZN_OUTSIDE;
    const u32 rowBytes = static_cast<u32>(all.x1 - all.x0) / 4;
    bool hasInside = false;
    for (i32 row = cells.y0; row < cells.y1; ++row)
        for (i32 column = cells.x0; column < cells.x1; ++column) {
            const u32 place = static_cast<u32>(column - all.x0);
            const u32 byte = coverage[zone.coverageOffset + static_cast<u32>(row - all.y0) * rowBytes + place / 4];
            const u32 code = byte >> (6 - place % 4 * 2) & 3;
            if (code == ZN_BORDER) return ZN_BORDER;
            hasInside |= code == ZN_INSIDE;
        }
    // What lies beyond the stored rectangle is outside, so a wanted square that was clipped can at
    // best be border.
    return !hasInside ? ZN_OUTSIDE : cells == wanted ? ZN_INSIDE : ZN_BORDER;
}
