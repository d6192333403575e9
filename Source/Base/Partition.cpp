/*
 * Files items under the grid cells that their rectangles cover, and gathers the occupied cells of
 * an area or around a viewer. Create lays out the cells; an update then turns a world rectangle
 * into a cell rectangle, compares it with the one stored in the item, and adds or deletes tags for
 * the difference. An item's cell rectangle and its tags must therefore change together. Both
 * queries fill the same results array in the partition, so each one overwrites the answer of the
 * last.
 */
#include "Base/Partition.h"

#include <algorithm>

#include "Base/Math.h"

namespace {

constexpr u32 MAP_VIS_TILES_PER_BIT_XY_LOG2 = 1;
constexpr u32 MAP_VIS_TILES_PER_BIT_XY = 1 << MAP_VIS_TILES_PER_BIT_XY_LOG2;
constexpr u32 MAP_VIS_MIP_LEVELS = 5;
constexpr u32 MAP_VIS_UNIT_TILES_LOG2 = 5;
constexpr u32 MAP_VIS_UNITS = 25;
// 25 units of 16 bits make 400 bits a side; each further mip level halves that.
constexpr u32 MAP_VIS_BITS = MAP_VIS_UNITS << (MAP_VIS_UNIT_TILES_LOG2 - MAP_VIS_TILES_PER_BIT_XY_LOG2);  // at mip 0

PartitionCellRect Intersect(const PartitionCellRect& a, const PartitionCellRect& b) {
    return {std::max(a.x0, b.x0), std::max(a.y0, b.y0), std::min(a.x1, b.x1), std::min(a.y1, b.y1)};
}

// Tags the cells of item->cells outside `except`, so the caller must store the new rectangle
// first. An empty or inverted `except` spares no cell.
void Link(CPartition& partition, PartitionItem* item, const PartitionCellRect& except) {
    for (u32 y = item->cells.y0; y < item->cells.y1; ++y) {
        for (u32 x = item->cells.x0; x < item->cells.x1; ++x) {
            if (x >= except.x0 && x < except.x1 && y >= except.y0 && y < except.y1) continue;
            PartitionTag* tag = partition.tagPool.New<PartitionTag>(item, x, y);
            item->tags.Link(tag);
            partition.cells[y * partition.dims.x + x].tags.Link(tag);
        }
    }
}

// Goes by the tags rather than by item->cells. The next tag is fetched first because the current
// one may be deleted. Neither list is touched here: the deletion itself has to take the tag out of
// both, or the loop in PartitionRemoveAll would not end.
void Unlink(CPartition& partition, PartitionItem* item, const PartitionCellRect& except) {
    for (PartitionTag* tag = item->tags.Head(); tag;) {
        PartitionTag* next = item->tags.Next(tag);
        if (!(tag->x >= except.x0 && tag->x < except.x1 && tag->y >= except.y0 && tag->y < except.y1))
            partition.tagPool.Delete(tag);
        tag = next;
    }
}

}  // namespace

void PartitionCreate(CPartition& partition, const Rect4f& rect, u32 chunkTilesXy) {
    ASSERT(std::has_single_bit(chunkTilesXy));
    ASSERT(chunkTilesXy >= MAP_VIS_TILES_PER_BIT_XY);
    ASSERT(chunkTilesXy < (1 << (MAP_VIS_TILES_PER_BIT_XY_LOG2 + MAP_VIS_MIP_LEVELS)));
    // Old items must leave while dims and cells still describe the old grid.
    PartitionRemoveAll(partition);
    const f32 side = XY_DIST * static_cast<f32>(chunkTilesXy);
    // Rounding may leave a strip of the map without cells: a width of 3.4 cells gives 3 columns.
    const Coord2u m_dims = {MathRoundToUnsigned(rect.Width() / side), MathRoundToUnsigned(rect.Height() / side)};
    ASSERT(m_dims.x < 256);
    ASSERT(m_dims.y < 256);
    partition.created = true;
    partition.dims = m_dims;
    partition.inverseSide = 1 / side;
    partition.rect = rect;
    partition.cells = std::make_unique<PartitionCell[]>(m_dims.x * m_dims.y);
    for (u32 y = 0; y < m_dims.y; ++y) {
        const f32 top = rect.top - side * static_cast<f32>(y);
        for (u32 x = 0; x < m_dims.x; ++x) {
            const f32 left = rect.left + side * static_cast<f32>(x);
            partition.cells[y * m_dims.x + x].rect = {left, top - side, left + side, top};
        }
    }
}

void PartitionClear(CPartition& partition) {
    // The tags go back to the pool before the cells that list them and the pool's memory are given
    // up.
    PartitionRemoveAll(partition);
    partition.created = false;
    partition.dims = {};
    partition.cells.reset();
    partition.tagPool.Release();
    partition.results.Clear();
}

PartitionCellRect PartitionGetCellRect(const CPartition& partition, const Rect4f& rect) {
    const Rect4f& world = partition.rect;
    const f32 left = std::max(rect.left, world.left), right = std::min(rect.right, world.right);
    const f32 bottom = std::max(rect.bottom, world.bottom), top = std::min(rect.top, world.top);
    // Put as a negation so that a NaN edge also ends here, as an empty rectangle.
    if (!(left < right && bottom < top)) return {};
    const f32 scale = partition.inverseSide;
    // Low edges round down and high edges up, so a cell that is only touched in part counts. With
    // cells 3072 wide, 3000 to 3100 from the left edge gives x0 = 0 and x1 = 2. The cut to dims
    // below deals with the strip that has no cells.
    const PartitionCellRect cells = {
        MathFloorToUnsigned((left - world.left) * scale), MathFloorToUnsigned((world.top - top) * scale),
        MathCeilToUnsigned((right - world.left) * scale), MathCeilToUnsigned((world.top - bottom) * scale)};
    return Intersect(cells, {0, 0, partition.dims.x, partition.dims.y});
}

void PartitionUpdate(CPartition& partition, PartitionItem* item, const Rect4f& rect) {
    const bool m_created = partition.created;
    ASSERT(m_created);
    PartitionCellRect cells = PartitionGetCellRect(partition, rect);
    // Outside the grid the result may be empty yet not zero, such as x0 = x1 = 3. Bringing it to
    // one form lets the comparison below see that an absent item stays absent.
    if (cells.IsEmpty()) cells = {};
    if (cells == item->cells) return;
    // Moving from columns 0-2 to 1-3 keeps 1 and 2, deletes the tag in 0 and adds one in 3.
    // Without overlap this rectangle is inverted, contains no cell, and all tags are replaced.
    const PartitionCellRect kept = Intersect(item->cells, cells);
    Unlink(partition, item, kept);
    item->cells = cells;
    Link(partition, item, kept);
    // Another partition counts its own queryStamp; a leftover stamp could equal it and make the
    // item look already found.
    if (cells.IsEmpty()) item->stampA = item->stampB = 0;
}

// Files the item under the square around the circle, so it may be found in corner cells that the
// circle doesn't reach.
void PartitionUpdateCircle(CPartition& partition, PartitionItem* item, const Coord2f& center, f32 radius) {
    PartitionUpdate(partition, item, {center.x - radius, center.y - radius, center.x + radius, center.y + radius});
}

void PartitionRemove(CPartition& partition, PartitionItem* item) {
    const bool m_created = partition.created;
    ASSERT(m_created);
    Unlink(partition, item, {});
    item->cells = {};
    item->stampA = item->stampB = 0;
}

void PartitionRemoveAll(CPartition& partition) {
    // Removing an item also takes its tags out of other cells, so the head is read afresh each
    // time instead of following a next pointer.
    for (u32 i = 0; i < partition.dims.x * partition.dims.y; ++i)
        while (PartitionTag* tag = partition.cells[i].tags.Head())
            PartitionRemove(partition, tag->item);
}

std::span<PartitionCell* const> PartitionQueryCells(CPartition& partition, PartitionCellRect cells) {
    const bool m_created = partition.created;
    ASSERT(m_created);
    partition.results.Truncate(0);
    cells = Intersect(cells, {0, 0, partition.dims.x, partition.dims.y});
    for (u32 y = cells.y0; y < cells.y1; ++y) {
        for (u32 x = cells.x0; x < cells.x1; ++x) {
            PartitionCell* cell = &partition.cells[y * partition.dims.x + x];
            if (!cell->tags.IsEmpty()) partition.results.Add(cell);
        }
    }
    return partition.results.Span();
}

Coord2u PartitionFindTile(const Rect4f& map, const Coord2f& at) {
    const auto tile = [](f32 distance, f32 size) {
        // Stopping one unit short of the far edge keeps that edge in the last tile: 3072 becomes
        // 3071, and 3071 / 96 rounds down to 31. The inner max keeps the upper bound of the clamp
        // from falling below the lower one on a tiny map.
        return MathFloorToUnsigned(std::clamp(distance, 0.0f, std::max(size - 1, 0.0f)) / XY_DIST);
    };
    return {tile(at.x - map.left, map.Width()), tile(map.top - at.y, map.Height())};
}

std::span<PartitionCell* const> PartitionQueryVisible(CPartition& partition, const Coord2f& viewer, const u32* gridA,
                                                      const u32* gridB) {
    const bool m_created = partition.created;
    ASSERT(m_created);
    partition.results.Truncate(0);
    const Coord2u tile = PartitionFindTile(partition.rect, viewer);
    const u32 mip = partition.visibilityMip, radius = partition.visibleRadius;
    const u32 wordsPerRow = ((MAP_VIS_BITS >> mip) + 31) / 32;
    // The partition's cells must be 2^(mip + 1) tiles wide for this shift to turn tiles into its
    // columns and rows. The mip may be 4 at most, or unitLog2 below would wrap.
    const u32 cellLog2 = mip + MAP_VIS_TILES_PER_BIT_XY_LOG2;
    // A bit of the grid stands for the cell that lies as far from the middle unit as the bit does.
    const u32 unitLog2 = MAP_VIS_UNIT_TILES_LOG2 - cellLog2;
    const auto window = [&](u32 viewerTile, u32 cellCount, u32* first, u32* end) {
        const u32 cell = viewerTile >> cellLog2;
        *first = cell > radius ? cell - radius : 0;
        *end = std::min(cell + radius, cellCount);
        const i32 unit = static_cast<i32>(viewerTile >> MAP_VIS_UNIT_TILES_LOG2);
        // At mip 2 a cell has 8 tiles and a unit 4 bits. A viewer at tile 100 is in cell 12 and
        // unit 3, so the offset is (12 - 3) * 4 = 36, and cell 12 reads bit 48, the first of unit
        // 12.
        return (static_cast<i32>(MAP_VIS_UNITS / 2) - unit) * (1 << unitLog2);  // from cell to bit
    };
    PartitionCellRect cells;
    const i32 toBitX = window(tile.x, partition.dims.x, &cells.x0, &cells.x1);
    const i32 toBitY = window(tile.y, partition.dims.y, &cells.y0, &cells.y1);
    const i32 bits = static_cast<i32>(MAP_VIS_BITS >> mip);
    for (u32 y = cells.y0; y < cells.y1; ++y) {
        const i32 bitY = static_cast<i32>(y) + toBitY;
        // The window may reach past the grid, where the word index would be wrong.
        if (bitY < 0 || bitY >= bits) continue;
        for (u32 x = cells.x0; x < cells.x1; ++x) {
            const i32 bitX = static_cast<i32>(x) + toBitX;
            if (bitX < 0 || bitX >= bits) continue;
            const u32 word = static_cast<u32>(bitY) * wordsPerRow + static_cast<u32>(bitX) / 32;
            const u32 visible = (gridA[word] >> bitX % 32 & 1) | (gridB[word] >> bitX % 32 & 1) << 1;
            PartitionCell* cell = &partition.cells[y * partition.dims.x + x];
            if (!visible || cell->tags.IsEmpty()) continue;
            // Cells that are not returned keep the value of an earlier query.
            cell->visibility = visible;
            partition.results.Add(cell);
        }
    }
    return partition.results.Span();
}
