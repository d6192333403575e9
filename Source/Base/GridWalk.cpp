/*
 * Follows a line through a grid whose y axis points up while its rows count down. After Init,
 * StartRay or StartSegment sets position, direction and remaining length, and Locate moves the
 * position onto the grid and builds the first cell's four edges. Step then finds the edge where
 * the line leaves, moves there and shifts the edges by one cell. Call it only after a start that
 * returned true.
 */
#include "Base/GridWalk.h"

#include <algorithm>
#include <limits>

#include "Base/Math.h"

void CGridLineWalker::Init(const Rect4f& grid, Coord2u size) {
    m_isClipped = false;
    m_grid = grid;
    m_size = size;
    m_cellWidth = grid.Width() / static_cast<f32>(size.x);
    m_cellHeight = grid.Height() / static_cast<f32>(size.y);
}

bool CGridLineWalker::StartRay(Coord2f start, Coord2f direction, const Rect4f& clip) {
    m_isClipped = true;
    m_position = start;
    m_direction = direction;
    // A ray has no end of its own, and subtracting from infinity leaves infinity. The direction
    // may have any length, as distances are multiples of it.
    m_remaining = std::numeric_limits<f32>::infinity();
    const Rect4f inside = {std::max(clip.left, m_grid.left), std::max(clip.bottom, m_grid.bottom),
                           std::min(clip.right, m_grid.right), std::min(clip.top, m_grid.top)};
    if (!MathRectIsValid(inside)) return false;
    // Rounding down here and up for the end includes cells partly covered: with cells 10 wide, a
    // clip from 12 to 35 gives columns 1 up to, but not including, 4.
    m_clipStart = {MathFloorToUnsigned((inside.left - m_grid.left) / m_cellWidth),
                   MathFloorToUnsigned((m_grid.top - inside.top) / m_cellHeight)};
    m_clipEnd = {MathCeilToUnsigned((inside.right - m_grid.left) / m_cellWidth),
                 MathCeilToUnsigned((m_grid.top - inside.bottom) / m_cellHeight)};
    return Locate();
}

bool CGridLineWalker::StartSegment(Coord2f start, Coord2f end) {
    const Coord2f delta = end - start;
    m_position = start;
    m_remaining = MathLength(delta);
    // A unit direction makes m_remaining a true length. Equal points give a zero direction: one
    // cell if they lie inside the grid, after which Step returns false.
    m_direction = m_remaining > 0 ? delta * (1 / m_remaining) : Coord2f{};
    return Locate();
}

bool CGridLineWalker::Locate() {
    const Rect4f& grid = m_grid;
    const bool isInside = m_position.x >= grid.left && m_position.x < grid.right && m_position.y >= grid.bottom &&
                          m_position.y < grid.top;
    if (!isInside) {
        if (m_direction == Coord2f{}) return false;
        const Edge border[] = {{{grid.left, grid.top}, {grid.Width(), 0}},
                               {{grid.right, grid.bottom}, {-grid.Width(), 0}},
                               {{grid.right, grid.top}, {0, -grid.Height()}},
                               {{grid.left, grid.bottom}, {0, grid.Height()}}};
        // Starting from the remaining length ignores borders beyond the segment's end; the loop
        // then keeps the nearest hit.
        f32 best = m_remaining;
        bool isHit = false;
        for (const Edge& edge : border) {
            f32 t, u;
            if (!MathIntersectLines2d(m_position, m_direction, edge.start, edge.delta, &t, &u)) continue;
            if (!(u >= 0 && u <= 1 && t >= 0 && t <= best)) continue;
            best = t;
            isHit = true;
        }
        if (!isHit) return false;
        m_remaining -= best;
        m_position = m_position + m_direction * best;
    }
    // Rounding can leave the entry point slightly outside, where the conversion to unsigned cells
    // would go wrong.
    m_position = {std::clamp(m_position.x, grid.left, grid.right), std::clamp(m_position.y, grid.bottom, grid.top)};
    // A point on the right border belongs to the last column: with 4 columns of width 10, x = 40
    // gives 4, cut to 3.
    m_cell = {std::min(MathFloorToUnsigned((m_position.x - grid.left) / m_cellWidth), m_size.x - 1),
              std::min(MathFloorToUnsigned((grid.top - m_position.y) / m_cellHeight), m_size.y - 1)};
    if (m_isClipped &&
        (m_cell.x < m_clipStart.x || m_cell.x >= m_clipEnd.x || m_cell.y < m_clipStart.y || m_cell.y >= m_clipEnd.y))
        return false;

    const f32 left = grid.left + m_cellWidth * static_cast<f32>(m_cell.x), right = left + m_cellWidth;
    const f32 top = grid.top - m_cellHeight * static_cast<f32>(m_cell.y), bottom = top - m_cellHeight;
    // The edges run clockwise, each starting at a different corner; GetCellRect reads its sides
    // from these starts.
    m_top = {{left, top}, {m_cellWidth, 0}};
    m_bottom = {{right, bottom}, {-m_cellWidth, 0}};
    m_left = {{left, bottom}, {0, m_cellHeight}};
    m_right = {{right, top}, {0, -m_cellHeight}};
    return true;
}

// Moves to the crossing and shortens the rest only on success, so Step can try another edge after
// a failure.
bool CGridLineWalker::Cross(const Edge& edge) {
    f32 t, u;
    if (!MathIntersectLines2d(m_position, m_direction, edge.start, edge.delta, &t, &u)) return false;
    if (!(u >= 0 && u <= 1 && t >= 0 && t <= m_remaining)) return false;
    m_position = m_position + m_direction * t;
    m_remaining -= t;
    return true;
}

bool CGridLineWalker::Step() {
    Coord2f move;
    // The sign tests skip the edge just entered through, which would otherwise be hit again at
    // distance 0.
    if (m_direction.y > 0 && Cross(m_top)) {
        --m_cell.y;
        move.y = m_cellHeight;
    } else if (m_direction.y < 0 && Cross(m_bottom)) {
        ++m_cell.y;
        move.y = -m_cellHeight;
    } else if (m_direction.x > 0 && Cross(m_right)) {
        ++m_cell.x;
        move.x = m_cellWidth;
    } else if (m_direction.x < 0 && Cross(m_left)) {
        --m_cell.x;
        move.x = -m_cellWidth;
    } else {
        return false;
    }
    for (Edge* edge : {&m_top, &m_bottom, &m_left, &m_right})
        edge->start = edge->start + move;
    // Going up from row 0 or left from column 0 wraps to the largest u32, so the upper bound
    // catches both sides.
    if (!m_isClipped) return m_cell.x < m_size.x && m_cell.y < m_size.y;
    return m_cell.x >= m_clipStart.x && m_cell.x < m_clipEnd.x && m_cell.y >= m_clipStart.y && m_cell.y < m_clipEnd.y;
}

Rect4f CGridLineWalker::GetCellRect() const {
    return {m_left.start.x, m_bottom.start.y, m_right.start.x, m_top.start.y};
}
