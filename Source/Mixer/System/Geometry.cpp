/*
 * Works out how much of a sound the walls between two points hold back. The manager keeps a tree
 * over the world boxes of its geometries, and each geometry keeps a second tree over its polygons,
 * in its own coordinates. A line test walks the outer tree, hands the line to each geometry that
 * it may touch, and that one turns the line into its own space and walks the inner tree. One Query
 * goes through all of them and is multiplied down by each polygon hit. Changes only set flags; the
 * trees are rebuilt at the start of the next line test.
 */
#include "Mixer/System/GeometryInternal.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

namespace Smix {

constexpr f32 ENOUGH = 0.05f;  // of a sound: what gets through from there on makes no difference

static f32 at(const Coord3f& point, u32 axis) {
    return axis == 0 ? point.x : axis == 1 ? point.y : point.z;
}

// ---- Boxes ----
Box Box::Of(std::span<const Coord3f> points) {
    // The box starts as the first point, so there must be at least one. An empty start at zero
    // would pull the origin into every box.
    Box box{points[0], points[0]};
    for (const Coord3f& point : points)
        box.Add({point, point});
    return box;
}

void Box::Add(const Box& other) {
    min = {std::min(min.x, other.min.x), std::min(min.y, other.min.y), std::min(min.z, other.min.z)};
    max = {std::max(max.x, other.max.x), std::max(max.y, other.max.y), std::max(max.z, other.max.z)};
}

// The tree keeps indices into the boxes, so what they stand for must keep its order until the next
// Build.
void BoxTree::Build(std::span<const Box> boxes) {
    m_nodes.clear();
    if (boxes.empty()) return;
    std::vector<u32> items(boxes.size());
    std::iota(items.begin(), items.end(), 0);
    Split(boxes, items);
}

// Writes a parent, then its whole first half, then its second half. Neither half of two or more
// items is empty, so items[0] exists at every level.
void BoxTree::Split(std::span<const Box> boxes, std::span<u32> items) {
    const std::size_t index = m_nodes.size();
    Node node{boxes[items[0]], 0, items[0]};
    for (const u32 item : items)
        node.box.Add(boxes[item]);
    const Coord3f size = node.box.max - node.box.min;
    m_nodes.push_back(node);
    // A leaf keeps second at 0. No child can have that index, since the root takes it.
    if (items.size() == 1) return;

    const u32 axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
    const auto middle = items.begin() + static_cast<std::ptrdiff_t>(items.size() / 2);
    // Min plus max is twice the centre, which sorts just as well without halving. The cut goes by
    // count and not by place, so boxes with equal centres still divide evenly: 5 items become 2
    // and 3.
    std::nth_element(items.begin(), middle, items.end(), [&](u32 a, u32 b) {
        return at(boxes[a].min, axis) + at(boxes[a].max, axis) < at(boxes[b].min, axis) + at(boxes[b].max, axis);
    });
    Split(boxes, {items.begin(), middle});
    // The node is reached by its index, as the vector may have moved while the first half was
    // added. With 3 items the first half is node 1, so second becomes 2.
    m_nodes[index].second = static_cast<u32>(m_nodes.size());
    Split(boxes, {middle, items.end()});
}

// A flat box is still hit when the numbers are rounded.
static bool isHit(const Box& box, const Coord3f& from, const Coord3f& to) {
    f32 first = 0, last = 1;
    for (u32 axis = 0; axis < 3; ++axis) {
        const f32 start = at(from, axis), way = at(to, axis) - start;
        const f32 low = at(box.min, axis), high = at(box.max, axis);
        const f32 margin = 1e-5f * (std::abs(low) + std::abs(high) + std::abs(start) + std::abs(way));
        const f32 toLow = low - margin - start, toHigh = high + margin - start;
        // A line that doesn't move along this axis can't be divided by its way; it is between the
        // two sides all along or it misses.
        if (way == 0) {
            if (toLow > 0 || toHigh < 0) return false;
            continue;
        }
        first = std::max(first, std::min(toLow / way, toHigh / way));
        last = std::min(last, std::max(toLow / way, toHigh / way));
    }
    return first <= last;
}

// The visitor gets candidates only: the line meets the box, but perhaps not what is in it. An
// empty tree answers true.
template <class Visitor>
bool BoxTree::Visit(const Coord3f& from, const Coord3f& to, Visitor&& visitor) const {
    // Taking a node off and putting its two children on adds one entry for each level, and halving
    // even 2^32 items takes about 32 levels.
    u32 waiting[64];  // the tree is balanced
    u32 count = 0;
    if (!m_nodes.empty()) waiting[count++] = 0;
    while (count) {
        const u32 index = waiting[--count];
        const Node& node = m_nodes[index];
        if (!isHit(node.box, from, to)) continue;
        if (!node.second) {
            if (!visitor(node.item)) return false;
            continue;
        }
        waiting[count++] = node.second;
        waiting[count++] = index + 1;
    }
    return true;
}

// ---- One geometry ----
void Geometry::addPolygon(f32 directOcclusion, f32 reverbOcclusion, bool isDoubleSided,
                          std::span<const Coord3f> corners) {
    // Sums the triangles that fan out from corner 0, so one corner on a straight edge does no
    // harm. Fewer than three corners leave the sum at zero, and the polygon is dropped.
    Coord3f normal;
    for (std::size_t i = 2; i < corners.size(); ++i) {
        normal += MathCross(corners[i - 1] - corners[0], corners[i] - corners[0]);
    }
    const f32 length = MathLength(normal);
    if (!(length > 0)) return;  // it has no surface
    normal = normal * (1 / length);
    m_polygons.push_back({{corners.begin(), corners.end()},
                          normal,
                          MathDot(normal, corners[0]),
                          std::clamp(directOcclusion, 0.0f, 1.0f),
                          std::clamp(reverbOcclusion, 0.0f, 1.0f),
                          isDoubleSided});
    // Boxes and polygons grow together, because the tree's item number is used as an index into
    // both.
    m_boxes.push_back(Box::Of(corners));
    m_hasNewPolygons = true;
}

void Geometry::place(const Coord3f& position, const Coord3f& x, const Coord3f& y, const Coord3f& z) {
    // The volume that the axes span. It is zero when they lie in one plane; there is no way back
    // to local points then, and the old placement stays.
    const f32 volume = MathDot(x, MathCross(y, z));
    if (volume == 0) return;
    m_position = position;
    m_axes[0] = x, m_axes[1] = y, m_axes[2] = z;
    // Each inverse vector gives 1 with its own axis and 0 with the other two. An x axis of (2, 0,
    // 0) with unit y and z has volume 2 and the inverse (0.5, 0, 0).
    for (u32 i = 0; i < 3; ++i)
        m_inverse[i] = MathCross(m_axes[(i + 1) % 3], m_axes[(i + 2) % 3]) * (1 / volume);
    m_hasMoved = true;
}

void Geometry::setActive(bool isActive) {
    m_isActive = isActive;
    // Counts as a move, since refresh must sort the geometry in or out of the outer tree.
    m_hasMoved = true;
}

Coord3f Geometry::toWorld(const Coord3f& point) const {
    return m_position + m_axes[0] * point.x + m_axes[1] * point.y + m_axes[2] * point.z;
}

Coord3f Geometry::toLocal(const Coord3f& point) const {
    const Coord3f offset = point - m_position;
    return {MathDot(m_inverse[0], offset), MathDot(m_inverse[1], offset), MathDot(m_inverse[2], offset)};
}

// Needs at least one polygon. The box around the eight turned corners may be larger than the
// polygons need, but it doesn't cut them off.
Box Geometry::getWorldBox() const {
    Box local = m_boxes[0];
    for (const Box& box : m_boxes)
        local.Add(box);
    Coord3f corners[8];
    for (u32 i = 0; i < 8; ++i) {
        // The bits of i choose the sides: 5 is binary 101, so max x, min y, max z.
        corners[i] = toWorld(
            {i & 1 ? local.max.x : local.min.x, i & 2 ? local.max.y : local.min.y, i & 4 ? local.max.z : local.min.z});
    }
    return Box::Of(corners);
}

struct Geometry::Query {  // what still gets through
    f32 direct = 1, reverb = 1;
};

// Answers false once too little gets through, which ends the manager's walk as well.
bool Geometry::test(const Coord3f& worldFrom, const Coord3f& worldTo, Query& query) const {
    const Coord3f from = toLocal(worldFrom), to = toLocal(worldTo);
    return m_tree.Visit(from, to, [&](u32 index) {
        const Polygon& polygon = m_polygons[index];
        const f32 start = MathDot(polygon.normal, from) - polygon.distance;
        const f32 end = MathDot(polygon.normal, to) - polygon.distance;
        // A one-sided polygon counts only when the line crosses in the direction of its normal, as
        // from -2 to 3. The signs differ, so start - end below can't be zero: here the hit is at
        // -2 / -5 = 0.4 of the way.
        const bool isFromBehind = start <= 0 && end > 0, isFromFront = start > 0 && end < 0;
        if (!isFromBehind && !(isFromFront && polygon.isDoubleSided)) return true;
        const Coord3f hit = from + (to - from) * (start / (start - end));
        const std::vector<Coord3f>& corners = polygon.corners;
        for (std::size_t i = 0; i < corners.size(); ++i) {
            const Coord3f edge = corners[(i + 1) % corners.size()] - corners[i];
            // The cross product points out of the polygon, so a hit beyond one edge is a miss.
            // This holds for convex polygons; a hit right on an edge counts.
            if (MathDot(hit - corners[i], MathCross(edge, polygon.normal)) > 0) return true;
        }
        // Walls multiply: two that hold back 0.5 each let 0.25 through, so 0.75 is reported.
        query.direct *= 1 - polygon.directOcclusion;
        query.reverb *= 1 - polygon.reverbOcclusion;
        return query.direct >= ENOUGH || query.reverb >= ENOUGH;
    });
}

// ---- All of them ----
Geometry* GeometryManager::create() {
    m_hasChanged = true;
    // The geometry has its own place on the heap, so the pointer stays good while refresh reorders
    // the list.
    return m_geometries.emplace_back(std::make_unique<Geometry>()).get();
}

void GeometryManager::release(Geometry* geometry) {
    m_hasChanged = true;
    std::erase_if(m_geometries, [&](const auto& each) { return each.get() == geometry; });
}

void GeometryManager::refresh() {
    for (const auto& geometry : m_geometries) {
        if (std::exchange(geometry->m_hasNewPolygons, false)) {
            geometry->m_tree.Build(geometry->m_boxes);
            m_hasChanged = true;
        }
        // The exchange is on the right of |=, so the flag is cleared even when a change is already
        // known.
        m_hasChanged |= std::exchange(geometry->m_hasMoved, false);
    }
    if (!std::exchange(m_hasChanged, false)) return;
    // Those that hold nothing back stand behind the others.
    const auto end = std::partition(m_geometries.begin(), m_geometries.end(), [](const auto& geometry) {
        // The outer tree's items are indices into m_geometries, so those in the tree must fill its
        // front without gaps. An empty one also has no box to give.
        return geometry->m_isActive && !geometry->m_polygons.empty();
    });
    std::vector<Box> boxes;
    for (auto geometry = m_geometries.begin(); geometry != end; ++geometry)
        boxes.push_back((*geometry)->getWorldBox());
    m_tree.Build(boxes);
}

void GeometryManager::lineTest(const Coord3f& from, const Coord3f& to, f32* directOcclusion, f32* reverbOcclusion) {
    refresh();
    Geometry::Query query;
    m_tree.Visit(from, to, [&](u32 index) { return m_geometries[index]->test(from, to, query); });
    *directOcclusion = 1 - query.direct;
    *reverbOcclusion = 1 - query.reverb;
}

}  // namespace Smix
