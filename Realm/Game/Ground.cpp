/*
 * Finds ways over a grid of open and closed cells. Load takes the grid and numbers its connected
 * regions, so that FindNearest can tell at once which cells can be reached. FindWay tries the
 * straight line first; if that is blocked, it has Search go from cell to cell to the nearest
 * reachable one, then drops the corners it can do without. Slide needs no search and feels its way
 * along walls in short strides.
 */
#include "Realm/Game/Ground.h"

#include <algorithm>
#include <cmath>
#include <queue>
#include <span>
#include <utility>

namespace {

constexpr f32 STRIDE = CGround::CELL_SIZE / 4;
constexpr Coord2i NEIGHBOURS[] = {{1, 0}, {-1, 0}, {0, 1}, {0, -1}, {1, 1}, {1, -1}, {-1, 1}, {-1, -1}};
constexpr std::size_t SIDES = 4;  // of them come first

i32 IndexOf(Coord2i cell) {
    return cell.y * CGround::CELLS + cell.x;
}
Coord2i CellAt(i32 index) {
    return {index % CGround::CELLS, index / CGround::CELLS};
}
Coord2f MiddleOf(Coord2i cell) {
    return Coord2f{static_cast<f32>(cell.x) + 0.5f, static_cast<f32>(cell.y) + 0.5f} * CGround::CELL_SIZE;
}

}  // namespace

f32 GetDistance(Coord2f a, Coord2f b) {
    return std::hypot(a.x - b.x, a.y - b.y);
}

bool CGround::Load(std::vector<u8> cells) {
    // On a wrong size the old grid stays, with its regions. Otherwise regions count from 1, as 0
    // means none.
    if (cells.size() != m_cells.size()) return false;
    m_cells = std::move(cells);
    std::ranges::fill(m_regions, 0);
    u32 regions = 0;
    for (i32 index = 0; index < CELLS * CELLS; ++index)
        if (At(CellAt(index)) && !RegionAt(CellAt(index))) FillRegion(CellAt(index), ++regions);
    return true;
}

void CGround::FillRegion(Coord2i first, u32 region) {
    // A list of its own instead of recursion, which could go as deep as the 262144 cells. Going
    // only over the sides loses nothing, as Search takes a diagonal between open cells only where
    // both cells beside it are open.
    std::vector<Coord2i> left = {first};
    while (!left.empty()) {
        const Coord2i cell = left.back();
        left.pop_back();
        if (!At(cell) || RegionAt(cell)) continue;
        m_regions[static_cast<u32>(IndexOf(cell))] = region;
        for (const Coord2i by : std::span(NEIGHBOURS).first(SIDES))
            left.push_back({cell.x + by.x, cell.y + by.y});
    }
}

// Has to come before CellOf, which cuts off the fraction: x = -5 would become column 0, and 12288
// column 512, one too many.
bool CGround::Contains(Coord2f point) {
    return point.x >= 0 && point.x < CELLS * CELL_SIZE && point.y >= 0 && point.y < CELLS * CELL_SIZE;
}

Coord2i CGround::CellOf(Coord2f point) {
    return {static_cast<i32>(point.x / CELL_SIZE), static_cast<i32>(point.y / CELL_SIZE)};
}

u8 CGround::At(Coord2i cell) const {
    const bool isInside = cell.x >= 0 && cell.x < CELLS && cell.y >= 0 && cell.y < CELLS;
    return isInside ? m_cells[static_cast<u32>(IndexOf(cell))] : 0;
}

u32 CGround::RegionAt(Coord2i cell) const {
    return At(cell) ? m_regions[static_cast<u32>(IndexOf(cell))] : 0;
}

bool CGround::IsNearlyOpen(Coord2f point) const {
    if (!Contains(point)) return false;
    const Coord2i cell = CellOf(point);
    return At(cell) || std::ranges::any_of(NEIGHBOURS, [&](Coord2i by) { return At({cell.x + by.x, cell.y + by.y}); });
}

u32 CGround::GetPlane(Coord2f point) const {
    if (!Contains(point)) return 0;
    const Coord2i cell = CellOf(point);
    u8 found = At(cell);
    for (const Coord2i by : NEIGHBOURS)  // at the edge of a deck, too
        if (!found) found = At({cell.x + by.x, cell.y + by.y});
    return found ? found - 1u : 0;
}

// Whoever stands in a closed cell may leave it.
bool CGround::IsClear(Coord2f from, Coord2f to) const {
    const f32 length = GetDistance(from, to);
    // Looks at a point every 6 units. Closed cells other than the first stop it, and the end must
    // be open in any case.
    for (f32 gone = STRIDE; gone < length; gone += STRIDE) {
        const Coord2f point = from + (to - from) * (gone / length);
        if (!IsOpen(point) && CellOf(point) != CellOf(from)) return false;
    }
    return IsOpen(to);
}

// The goal, or what is nearest to it of all that one can get to.
Coord2i CGround::FindNearest(Coord2i start, Coord2i goal) const {
    std::vector<u32> regions = {RegionAt(start)};
    if (!At(start))  // it can be left to all sides
        for (const Coord2i by : NEIGHBOURS)
            regions.push_back(RegionAt({start.x + by.x, start.y + by.y}));
    const auto isReached = [&](Coord2i cell) { return At(cell) && std::ranges::count(regions, RegionAt(cell)); };
    if (isReached(goal)) return goal;
    Coord2i off{start.x - goal.x, start.y - goal.y};  // the nearest yet
    const auto getSquare = [](Coord2i by) { return by.x * by.x + by.y * by.y; };
    // Squares around the goal, each wider by a cell, until no closer cell can be in them: with 13
    // as the best square so far, ring 3 is still searched (9 < 13), ring 4 is not (16). If none is
    // found, off still leads to the start.
    for (i32 ring = 1; ring * ring < getSquare(off); ++ring)
        for (i32 side = -ring; side <= ring; ++side)
            for (const Coord2i by : {Coord2i{side, ring}, {side, -ring}, {ring, side}, {-ring, side}})
                if (getSquare(by) < getSquare(off) && isReached({goal.x + by.x, goal.y + by.y})) off = by;
    return {goal.x + off.x, goal.y + off.y};
}

// A*. The middles of the cells from the end of the way back to its start, which is left out. Costs are in cells.
std::vector<Coord2f> CGround::Search(Coord2i start, Coord2i goal) const {
    constexpr f32 DIAGONAL = 1.4142f;
    struct Visit {
        u32 search = 0;  // what an earlier one has left counts as not visited
        f32 cost;
        i32 from;
    };
    // Kept between calls, so that a search needn't clear 262144 visits: a new number makes them
    // all stale. Only one search can run at a time.
    static std::vector<Visit> s_visits(CELLS * CELLS);
    static u32 s_search;
    ++s_search;
    const auto at = [&](i32 index) -> Visit& {
        Visit& visit = s_visits[static_cast<u32>(index)];
        if (visit.search != s_search) visit = {s_search, INFINITY, 0};
        return visit;
    };
    const auto estimate = [goal](i32 index) {  // what it costs where nothing stands between
        const Coord2i cell = CellAt(index);
        // 5 cells across and 2 up cost 3 straight steps and 2 diagonal ones, 3 + 2.83 = 5.83.
        // AHEAD adds a thousandth, by which the way may be longer than the shortest.
        const auto [less, more] = std::minmax({std::abs(cell.x - goal.x), std::abs(cell.y - goal.y)});
        constexpr f32 AHEAD = 1.001f;  // of equally good ways the one that has got farthest
        return (static_cast<f32>(more - less) + static_cast<f32>(less) * DIAGONAL) * AHEAD;
    };
    using Entry = std::pair<f32, i32>;
    std::priority_queue<Entry, std::vector<Entry>, std::greater<>> open;
    at(IndexOf(start)).cost = 0;
    open.push({estimate(IndexOf(start)), IndexOf(start)});
    while (!open.empty() && open.top().second != IndexOf(goal)) {
        const auto [total, index] = open.top();
        open.pop();
        if (total > at(index).cost + estimate(index)) continue;  // there was a shorter way
        const Coord2i cell = CellAt(index);
        for (const Coord2i by : NEIGHBOURS) {
            const Coord2i next{cell.x + by.x, cell.y + by.y};
            // From an open cell no diagonal cuts a corner. The start alone can be closed, as next
            // must be open, and it is left to all sides.
            const bool isRoundCorner = by.x && by.y && !(At({next.x, cell.y}) && At({cell.x, next.y}));
            if (!At(next) || (isRoundCorner && At(cell))) continue;
            const f32 cost = at(index).cost + (by.x && by.y ? DIAGONAL : 1);
            if (at(IndexOf(next)).cost <= cost) continue;
            at(IndexOf(next)) = {s_search, cost, index};
            open.push({cost + estimate(IndexOf(next)), IndexOf(next)});
        }
    }
    std::vector<Coord2f> middles;
    // Needs a goal that can be reached, as FindNearest answers it; otherwise the steps back
    // wouldn't lead to the start.
    for (i32 index = IndexOf(goal); index != IndexOf(start); index = at(index).from)
        middles.push_back(MiddleOf(CellAt(index)));
    return middles;
}

std::vector<Coord2f> CGround::FindWay(Coord2f from, Coord2f to) const {
    if (!Contains(to)) return {};
    if (IsClear(from, to)) return {to};
    std::vector<Coord2f> left = Search(CellOf(from), FindNearest(CellOf(from), CellOf(to)));
    // Next to a wall the client knows better.
    if (GetDistance(left.empty() ? from : left.front(), to) < 1.5f * CELL_SIZE) left.insert(left.begin(), to);
    std::vector<Coord2f> corners;
    for (; !left.empty(); left.pop_back()) {
        // The next step is at the back. It is skipped while the one after it can be reached in a
        // straight line, and each corner kept is where the next line starts.
        while (left.size() > 1 && IsClear(from, left[left.size() - 2]))
            left.pop_back();
        corners.push_back(from = left.back());
    }
    return corners;
}

std::vector<Coord2f> CGround::Slide(Coord2f from, Coord2f direction, f32 distance) const {
    std::vector<Coord2f> corners;
    const Coord2f* last = nullptr;
    // Straight on, else only along x, else only along y. With {0.6, 0.8} and y blocked, a stride
    // of 6 gains 3.6 in x.
    const Coord2f moves[] = {direction, {direction.x, 0}, {0, direction.y}};
    for (; distance > 0; distance -= STRIDE) {
        const f32 stride = std::min(distance, STRIDE);
        const Coord2f* const move = std::ranges::find_if(moves, [&](Coord2f way) {
            return IsOpen(from) ? IsOpen(from + way * stride) : IsNearlyOpen(from + way * stride);
        });
        // A part that is zero would pass as a move without getting anywhere, so it ends the slide.
        if (move == std::end(moves) || *move == Coord2f{}) break;
        from = from + *move * stride;
        if (std::exchange(last, move) != move) corners.emplace_back();
        corners.back() = from;
    }
    return corners;
}
