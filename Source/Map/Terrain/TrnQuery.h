#pragma once
#include <algorithm>
#include <cmath>

#include "Map/Terrain/TrnInternal.h"

// What the queries share.

// The grid points of a chunk in the world, seen from `centre`.
class TrnChunkPoints {
public:
    TrnChunkPoints(const CTerrain& terrain, const CTrnChunk& chunk, Coord2f centre = {})
        : m_origin(chunk.origin - centre),
          m_heights(terrain.map.heights),
          m_x0(chunk.coord.x * MAP_CHUNK_TILES),
          m_y0(chunk.coord.y * MAP_CHUNK_TILES) {}
    Coord3f Get(TrnPoint point) const {
        return {m_origin.x + XY_DIST * static_cast<f32>(point.x), m_origin.y - XY_DIST * static_cast<f32>(point.y),
                m_heights.At(m_x0 + static_cast<u32>(point.x), m_y0 + static_cast<u32>(point.y))};
    }

private:
    const Coord2f m_origin;
    const TMapGrid<f32>& m_heights;
    const u32 m_x0, m_y0;
};

// Steps along `start` + t `along` through cells of size 1, from t = `from` to `to`. `visit` gets a cell and the part of
// the line in it, and answers true to end the walk; then the walk does, too.
template <class F>
bool TrnWalkCells(Coord2f start, Coord2f along, f32 from, f32 to, Coord2u cellCount, F visit) {
    struct Axis {
        Axis(f32 start, f32 along, f32 from, u32 count) : end(static_cast<i32>(count)) {
            cell = std::clamp(static_cast<i32>(std::floor(start + along * from)), 0, end - 1);
            step = along > 0 ? 1 : -1;
            perCell = along != 0 ? std::abs(1 / along) : INFINITY;
            next = along != 0 ? (static_cast<f32>(cell + (step > 0)) - start) / along : INFINITY;
        }
        void Step() {
            cell += step;
            next += perCell;
        }
        i32 cell, step, end;
        f32 next, perCell;  // t at the border of the next cell
    } x(start.x, along.x, from, cellCount.x), y(start.y, along.y, from, cellCount.y);
    while (true) {
        const f32 end = std::min({x.next, y.next, to});
        if (visit(Coord2u{static_cast<u32>(x.cell), static_cast<u32>(y.cell)}, from, std::max(from, end))) return true;
        if (end >= to) return false;
        from = std::max(from, end);
        Axis& axis = x.next <= y.next ? x : y;
        axis.Step();
        if (axis.cell < 0 || axis.cell >= axis.end) return false;
    }
}

// Cuts the line to where it lies between 0 and `size`; false when it doesn't.
inline bool TrnClipLine(f32 start, f32 along, f32 size, f32* from, f32* to) {
    if (along == 0) return start >= 0 && start <= size;
    const f32 a = -start / along, b = (size - start) / along;
    *from = std::max(*from, std::min(a, b));
    *to = std::min(*to, std::max(a, b));
    return *from <= *to;
}
