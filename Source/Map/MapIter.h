#pragma once
#include <algorithm>
#include <memory>
#include <span>

#include "Base/Assert.h"
#include "Map/MapTypes.h"

// Values for each vertex or tile of a map, in blocks of 32 x 32, one for each chunk, so that building a chunk touches
// memory that lies together. The last column and row of vertices, which belong to no chunk, share blocks of their own.

template <class T>
class TMapGrid {
public:
    void Create(Coord2u dims) {  // in tiles, multiples of 32; the grid holds one column and one row more
        ASSERT(dims.x % SIDE == 0 && dims.y % SIDE == 0);
        m_dims = dims;
        const u32 columns = dims.x / SIDE, rows = dims.y / SIDE;
        const u32 rightBlocks = (rows + SIDE - 1) / SIDE, bottomBlocks = (columns + SIDE) / SIDE;
        m_values = std::make_unique<T[]>(std::size_t(columns * rows + rightBlocks + bottomBlocks) * SIDE * SIDE);
        m_blocks = std::make_unique<T*[]>(std::size_t(columns + 1) * (rows + 1));
        T* right = m_values.get() + std::size_t(columns) * rows * SIDE * SIDE;
        T* bottom = right + std::size_t(rightBlocks) * SIDE * SIDE;
        for (u32 y = 0; y < rows; ++y) {
            for (u32 x = 0; x < columns; ++x)
                m_blocks[y * (columns + 1) + x] = m_values.get() + std::size_t(y * columns + x) * SIDE * SIDE;
            m_blocks[y * (columns + 1) + columns] = right + y / SIDE * SIDE * SIDE + y % SIDE;
        }
        for (u32 x = 0; x <= columns; ++x)
            m_blocks[rows * (columns + 1) + x] = bottom + x / SIDE * SIDE * SIDE + x % SIDE * SIDE;
    }

    Coord2u Dims() const { return m_dims; }
    T& At(u32 x, u32 y) { return Block(x / SIDE, y / SIDE)[y % SIDE * SIDE + x % SIDE]; }
    const T& At(u32 x, u32 y) const { return const_cast<TMapGrid*>(this)->At(x, y); }
    T* Block(u32 chunkX, u32 chunkY) {  // rows of 32
        ASSERT(chunkX <= m_dims.x / SIDE && chunkY <= m_dims.y / SIDE);
        return m_blocks[chunkY * (m_dims.x / SIDE + 1) + chunkX];
    }
    const T* Block(u32 chunkX, u32 chunkY) const { return const_cast<TMapGrid*>(this)->Block(chunkX, chunkY); }
    std::span<T> FullBlocks() { return {m_values.get(), std::size_t(m_dims.x) * m_dims.y}; }  // chunk after chunk
    std::span<const T> FullBlocks() const { return {m_values.get(), std::size_t(m_dims.x) * m_dims.y}; }

private:
    static constexpr u32 SIDE = MAP_CHUNK_TILES;
    Coord2u m_dims;
    std::unique_ptr<T[]> m_values;
    std::unique_ptr<T*[]> m_blocks;
};

// Walks a rectangle of a grid row by row, in runs that lie together.
//
//   for (TMapIter iter(grid, rect); !iter.IsAtEnd(); iter.NextRun())
//       for (f32 height : iter.Run()) ...
template <class T>
class TMapIter {
public:
    TMapIter(const TMapGrid<T>& grid, const MapCellRect& rect) : m_grid(&grid), m_rect(rect) {
        ASSERT(rect.x0 <= rect.x1 && rect.y0 <= rect.y1);
        ASSERT(rect.x1 <= grid.Dims().x + 1 && rect.y1 <= grid.Dims().y + 1);
        Seek(rect.x0, rect.IsEmpty() ? rect.y1 : rect.y0);
    }

    void Seek(u32 x, u32 y) {
        m_at = {x, y};
        if (IsAtEnd()) {
            m_run = {};
            return;
        }
        m_run = {&m_grid->At(x, y), std::min(MAP_CHUNK_TILES - x % MAP_CHUNK_TILES, m_rect.x1 - x)};
    }
    bool IsAtEnd() const { return m_at.y >= m_rect.y1; }
    Coord2u At() const { return m_at; }  // of the run's first value
    std::span<const T> Run() const { return m_run; }
    void NextRun() {
        const u32 x = m_at.x + static_cast<u32>(m_run.size());
        if (x < m_rect.x1)
            Seek(x, m_at.y);
        else
            Seek(m_rect.x0, m_at.y + 1);
    }
    const MapCellRect& Rect() const { return m_rect; }
    const TMapGrid<T>& Grid() const { return *m_grid; }

private:
    const TMapGrid<T>* m_grid;
    MapCellRect m_rect;
    Coord2u m_at;
    std::span<const T> m_run;
};
