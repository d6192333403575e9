#pragma once
#include <vector>

#include "Base/Coord.h"

// Where one can walk, as Pack has found it in the map: a coarse copy of what clients know exactly. Until a grid is
// loaded, the whole map is open.

class CGround {
public:
    static constexpr i32 CELLS = 512;  // along each side
    static constexpr f32 CELL_SIZE = 24;

    // A byte for each cell, in rows from the south: 0 where nobody can stand, else 1 + the plane. False: no grid.
    bool Load(std::vector<u8> cells);

    static bool Contains(Coord2f point);
    bool IsOpen(Coord2f point) const { return Contains(point) && At(CellOf(point)); }
    bool IsNearlyOpen(Coord2f point) const;  // a client may well stand there
    u32 GetPlane(Coord2f point) const;

    // Both answer the corners of a way without its start; none when there is nowhere to go.
    std::vector<Coord2f> FindWay(Coord2f from, Coord2f to) const;                     // as near as one gets
    std::vector<Coord2f> Slide(Coord2f from, Coord2f direction, f32 distance) const;  // along walls

private:
    static Coord2i CellOf(Coord2f point);
    u8 At(Coord2i cell) const;
    u32 RegionAt(Coord2i cell) const;
    void FillRegion(Coord2i first, u32 region);
    bool IsClear(Coord2f from, Coord2f to) const;
    Coord2i FindNearest(Coord2i start, Coord2i goal) const;
    std::vector<Coord2f> Search(Coord2i start, Coord2i goal) const;

    std::vector<u8> m_cells = std::vector<u8>(CELLS * CELLS, 1);
    // All open cells between which one can walk have the same number.
    std::vector<u32> m_regions = std::vector<u32>(CELLS * CELLS, 1);
};

f32 GetDistance(Coord2f a, Coord2f b);
