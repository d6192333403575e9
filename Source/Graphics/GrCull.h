#pragma once
#include <span>

#include "Graphics/GrTypes.h"

// Which cells of a grid in the x-y plane the current view can see, from above. No cell that might be seen is left
// out.

struct GrCellSpan {  // columns; {0, 0}: none
    i32 first = 0, end = 0;
    bool operator==(const GrCellSpan&) const = default;
};
struct GrCellRect {
    i32 x0 = 0, y0 = 0, x1 = 0, y1 = 0;
    bool operator==(const GrCellRect&) const = default;
};

// One span for each row from `firstRow` on. Either answer may be left out, but not both.
void GrCullGrid(const Coord2f& gridStep, i32 firstRow, std::span<GrCellSpan> rows, GrCellRect* overallBounds);
