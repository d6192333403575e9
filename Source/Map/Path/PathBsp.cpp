/*
 * Keeps the segments inserted so far in a binary tree that splits the plane along their lines, and
 * tells the caller where a new segment must be cut. Insert walks down from the root, notes
 * crossings as a parameter that is 0 at the segment's start and 1 at its end, and gathers in
 * m_covered the stretches that earlier segments on the same line already fill. What remains is
 * returned as cuts and hung into the empty places the walk reached, so the answer depends on the
 * order of insertion.
 */
#include <algorithm>
#include <cmath>

#include "Map/Path/PathBuild.h"

// Keeps m_covered sorted and its ranges apart. Ranges that only touch are joined too, so a full
// cover ends up as one entry. With {0.1, 0.3} and {0.5, 0.7} present, adding 0.2 to 0.6 leaves
// {0.1, 0.7}.
void CPathBsp::AddRange(f64 lo, f64 hi) {
    auto range = std::find_if(m_covered.begin(), m_covered.end(), [lo](const Range& each) { return each.hi >= lo; });
    if (range == m_covered.end() || range->lo > hi) {
        m_covered.insert(range, {lo, hi});
        return;
    }
    auto last = range;
    for (; last != m_covered.end() && last->lo <= hi; ++last) {
        range->lo = std::min(range->lo, lo);
        range->hi = std::max({range->hi, last->hi, hi});
    }
    m_covered.erase(range + 1, last);
}

void CPathBsp::Insert(const PathSegment& segment, std::vector<Cut>* cuts) {
    const PathVector start = segment.start, vector = segment.vector;
    cuts->assign({{0, true}, {1, true}});
    if (!m_root) {
        m_root = &m_nodes.emplace_back(Node{start, segment.end, vector});
        return;
    }
    m_covered.clear();
    m_emptySlots.clear();
    m_stack.assign({m_root});
    // Empty slots are remembered by address inside their node and filled after the walk, so nodes
    // must never move.
    const auto visit = [this](Node*& child) {
        if (child)
            m_stack.push_back(child);
        else
            m_emptySlots.push_back(&child);
    };
    while (!m_stack.empty()) {
        Node& node = *m_stack.back();
        m_stack.pop_back();
        const PathVector away = start - node.start;
        const f64 d = PathCross(vector, node.vector);
        if (d != 0) {
            // Solves start + vector * t == node.start + node.vector * u. Only a u from 0 to 1 lies
            // on the older segment itself.
            const f64 t = PathCross(node.vector, away) / d, u = PathCross(vector, away) / d;
            const bool isAtEnd = u == 0 || u == 1;
            if (t > 0 && t < 1) {
                if (isAtEnd || (u > 0 && u < 1)) cuts->push_back({t, !isAtEnd});
                visit(node.children[0]);
                visit(node.children[1]);
                continue;
            }
            if (isAtEnd && t == 0) (*cuts)[0].isVertex = false;
            if (isAtEnd && t == 1) (*cuts)[1].isVertex = false;
        } else if ((node.end.y - start.y) * vector.x == vector.y * (node.end.x - start.x)) {  // on the same line
            if (start == node.start || start == node.end) (*cuts)[0].isVertex = false;
            if (segment.end == node.start || segment.end == node.end) (*cuts)[1].isVertex = false;
            // Dividing by the larger component avoids a division by zero. For (0, 0) to (10, 0)
            // against a node from (4, 0) to (20, 0), a is 0.4 and b is 2: the cut at 1 is dropped
            // below, and 0 to 0.4 remains.
            const bool isSteep = std::abs(vector.x) <= std::abs(vector.y);
            const f64 a = isSteep ? (node.start.y - start.y) / vector.y : (node.start.x - start.x) / vector.x;
            const f64 b = isSteep ? (node.end.y - start.y) / vector.y : (node.end.x - start.x) / vector.x;
            const f64 lo = std::min(a, b), hi = std::max(a, b);
            if (lo > 0 && lo < 1) cuts->push_back({lo, false});
            if (hi > 0 && hi < 1) cuts->push_back({hi, false});
            if (hi > 0 && lo < 1) AddRange(lo, hi);
        }
        const f64 startSide = PathCross(away, node.vector), endSide = PathCross(segment.end - node.start, node.vector);
        // A side of 0 counts for both children, so a segment that touches the line or lies on it
        // goes down both.
        if (!(startSide > 0 && endSide > 0)) visit(node.children[0]);
        if (!(startSide < 0 && endSide < 0)) visit(node.children[1]);
    }

    const auto covering =
        std::find_if(m_covered.begin(), m_covered.end(), [](const Range& each) { return each.hi >= 0; });
    // Without cuts the caller draws nothing, and the tree stays as it was.
    if (covering != m_covered.end() && covering->hi >= 1 && covering->lo <= 0) {
        cuts->clear();
        return;
    }
    std::sort(cuts->begin(), cuts->end(), [](const Cut& a, const Cut& b) { return a.t < b.t; });
    std::size_t kept = 0;
    for (const Cut cut : *cuts) {
        const bool isCovered = std::any_of(m_covered.begin(), m_covered.end(),
                                           [&](const Range& each) { return each.lo < cut.t && cut.t < each.hi; });
        if (isCovered) continue;
        // A segment can hang in several slots, so the same crossing may turn up twice.
        if (kept && (*cuts)[kept - 1].t == cut.t)
            (*cuts)[kept - 1].isVertex &= cut.isVertex;
        else
            (*cuts)[kept++] = cut;
    }
    cuts->resize(kept);
    if (!kept) return;
    // The flag speaks of the part from this cut to the next one.
    for (std::size_t i = 0; i + 1 < kept; ++i)
        (*cuts)[i].isCovered = std::any_of(m_covered.begin(), m_covered.end(), [&](const Range& each) {
            return each.lo <= (*cuts)[i].t && (*cuts)[i + 1].t <= each.hi;
        });
    const PathVector first = start + vector * cuts->front().t, last = start + vector * cuts->back().t;
    for (Node** slot : m_emptySlots)
        *slot = &m_nodes.emplace_back(Node{first, last, last - first});
}
