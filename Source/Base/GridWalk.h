#pragma once
#include "Base/Coord.h"

// Steps a line across a grid of equal cells, one cell at a time. Columns count from the left edge, rows from the top
// edge down. A line through a corner goes up or down first.
//
//   CGridLineWalker walker;
//   walker.Init(rect, {columns, rows});
//   if (walker.StartSegment(from, to)) do {
//       Look(walker.Column(), walker.Row());
//   } while (walker.Step());

class CGridLineWalker {
public:
    void Init(const Rect4f& grid, Coord2u size);
    // False when the line misses the grid.
    bool StartRay(Coord2f start, Coord2f direction, const Rect4f& clip);  // ends where the cells of `clip` do
    bool StartSegment(Coord2f start, Coord2f end);
    bool Step();  // false at the end of the line or the grid

    u32 Column() const { return m_cell.x; }
    u32 Row() const { return m_cell.y; }
    Rect4f GetCellRect() const;

private:
    struct Edge {
        Coord2f start, delta;
    };
    bool Locate();
    bool Cross(const Edge& edge);

    Rect4f m_grid;
    Coord2u m_size;
    f32 m_cellWidth = 0, m_cellHeight = 0;
    bool m_isClipped = false;
    Coord2u m_clipStart, m_clipEnd;  // cells; the end lies outside
    f32 m_remaining = 0;
    Coord2f m_position, m_direction;
    Coord2u m_cell;
    Edge m_top, m_bottom, m_left, m_right;  // of the cell
};
