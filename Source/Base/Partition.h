#pragma once
#include <memory>
#include <span>

#include "Base/Array.h"
#include "Base/BlockPool.h"
#include "Base/Coord.h"
#include "Base/List.h"

// A grid of square cells over a map, in which things that cover ground are found by place: lights, props, the
// views of agents. An item embeds a record, usually as a base class; for each cell that it covers, a tag links the
// two. Moving an item touches only the cells that it entered or left. No locks: one thread uses a partition.
//
//   struct CLamp : PartitionItem { ... };
//   PartitionCreate(lamps, mapRect, 32);
//   PartitionUpdateCircle(lamps, lamp, {x, y}, radius);
//   ++lamps.queryStamp;
//   for (PartitionCell* cell : PartitionQueryCells(lamps, PartitionGetCellRect(lamps, rect)))
//       for (PartitionTag* tag = cell->tags.Head(); tag; tag = cell->tags.Next(tag))
//           if (std::exchange(tag->item->stampA, lamps.queryStamp) != lamps.queryStamp) ...  // once each

constexpr f32 XY_DIST = 96;  // side of a tile of the map

struct PartitionCellRect {  // x1 and y1 lie just outside; rows count from the top edge of the map
    u32 x0 = 0, y0 = 0, x1 = 0, y1 = 0;
    bool IsEmpty() const { return x0 >= x1 || y0 >= y1; }
    bool operator==(const PartitionCellRect&) const = default;
};

struct PartitionItem;
struct PartitionTag {
    PartitionItem* item;
    u32 x, y;
    TLink itemLink = {};
    TLink cellLink = {};
};

struct PartitionItem {
    TList<PartitionTag> tags{&PartitionTag::itemLink};
    PartitionCellRect cells;  // those of its tags; empty while it is in no partition
    u32 stampA = 0;           // for the owner: the query that found the item last
    u32 stampB = 0;
};

struct PartitionCell {
    TList<PartitionTag> tags{&PartitionTag::cellLink};
    Rect4f rect;
    u32 visibility = 0;  // after PartitionQueryVisible: 1 in grid A, 2 in grid B
};

struct CPartition {
    bool created = false;
    Coord2u dims;  // in cells, each below 256
    f32 inverseSide = 0;
    Rect4f rect;
    std::unique_ptr<PartitionCell[]> cells;  // row after row
    CBlockPool tagPool;
    TArray<PartitionCell*> results;

    // Set by the owner.
    u32 queryStamp = 0;     // raised for each gathering
    u32 visibleRadius = 0;  // in cells, for PartitionQueryVisible,
    u32 visibilityMip = 0;  // which reads one bit of this level for each cell
};

// A cell is a power of two tiles wide, from 2 to 32. Items leave a partition that is made anew.
void PartitionCreate(CPartition& partition, const Rect4f& rect, u32 chunkTilesXy);
void PartitionClear(CPartition& partition);

void PartitionUpdate(CPartition& partition, PartitionItem* item, const Rect4f& rect);  // enters, moves or leaves
void PartitionUpdateCircle(CPartition& partition, PartitionItem* item, const Coord2f& center, f32 radius);
void PartitionRemove(CPartition& partition, PartitionItem* item);  // before the item dies
void PartitionRemoveAll(CPartition& partition);

PartitionCellRect PartitionGetCellRect(const CPartition& partition, const Rect4f& rect);
// Of the map: columns from the left, rows from the top. Beside the map it is the nearest one.
Coord2u PartitionFindTile(const Rect4f& map, const Coord2f& at);

// Cells that hold items. The answer is good until the next query.
std::span<PartitionCell* const> PartitionQueryCells(CPartition& partition, PartitionCellRect cells);
// Those around the viewer that one of the map's two visibility grids marks. At mip m a grid has a bit for 2^(m + 1)
// tiles, over 25 x 25 units of 32 tiles with the viewer in the middle one, in rows of whole words.
std::span<PartitionCell* const> PartitionQueryVisible(CPartition& partition, const Coord2f& viewer, const u32* gridA,
                                                      const u32* gridB);
