#include "Base/Partition.h"

#include <gtest/gtest.h>

#include <random>

namespace {

constexpr f32 SIDE = XY_DIST * 32;
constexpr Rect4f WORLD = {-SIDE * 4, -SIDE * 3, SIDE * 4, SIDE * 3};

std::vector<PartitionItem*> Find(CPartition& partition, const Rect4f& rect) {
    std::vector<PartitionItem*> found;
    ++partition.queryStamp;
    for (PartitionCell* cell : PartitionQueryCells(partition, PartitionGetCellRect(partition, rect)))
        for (PartitionTag* tag = cell->tags.Head(); tag; tag = cell->tags.Next(tag))
            if (std::exchange(tag->item->stampA, partition.queryStamp) != partition.queryStamp)
                found.push_back(tag->item);
    return found;
}

}  // namespace

TEST(Partition, FindsItemsWhereTheyAre) {
    CPartition partition;
    PartitionCreate(partition, WORLD, 32);
    EXPECT_EQ(partition.dims, (Coord2u{8, 6}));
    EXPECT_EQ(PartitionGetCellRect(partition, {-SIDE * 9, SIDE * 2.5f, -SIDE * 3, SIDE * 9}),
              (PartitionCellRect{0, 0, 1, 1}));
    EXPECT_EQ(PartitionGetCellRect(partition, WORLD), (PartitionCellRect{0, 0, 8, 6}));

    std::mt19937 random(5);
    const auto number = [&](f32 range) { return range * (static_cast<f32>(random() % 20001) / 10000 - 1); };
    PartitionItem items[20];
    Rect4f rects[20];
    for (u32 step = 0; step < 2000; ++step) {
        const u32 i = random() % 20;
        const Coord2f center = {number(SIDE * 5), number(SIDE * 4)};
        const f32 radius = number(SIDE) + SIDE;
        PartitionUpdateCircle(partition, &items[i], center, radius);
        rects[i] = {center.x - radius, center.y - radius, center.x + radius, center.y + radius};
        u32 tags = 0;
        for (PartitionTag* tag = items[i].tags.Head(); tag; tag = items[i].tags.Next(tag))
            ++tags;
        const PartitionCellRect cells = PartitionGetCellRect(partition, rects[i]);
        ASSERT_EQ(tags, cells.IsEmpty() ? 0 : (cells.x1 - cells.x0) * (cells.y1 - cells.y0));
    }
    const Rect4f place = {100, 100, 200, 200};
    const std::vector<PartitionItem*> found = Find(partition, place);
    for (u32 i = 0; i < 20; ++i) {
        const bool overlaps = rects[i].left < place.right && rects[i].right > place.left &&
                              rects[i].bottom < place.top && rects[i].top > place.bottom;
        EXPECT_TRUE(std::count(found.begin(), found.end(), &items[i]) == 1 || !overlaps);
    }
    PartitionRemoveAll(partition);
    EXPECT_TRUE(Find(partition, WORLD).empty());
    PartitionClear(partition);
}

TEST(Partition, LooksWhereTheGridsAllow) {
    CPartition partition;
    PartitionCreate(partition, WORLD, 16);
    partition.visibilityMip = 3;
    partition.visibleRadius = 4;
    PartitionItem here, beside, far;
    const f32 side = XY_DIST * 16;
    PartitionUpdateCircle(partition, &here, {side / 2, side / 2}, 1);
    PartitionUpdateCircle(partition, &beside, {side * 1.5f, side / 2}, 1);
    PartitionUpdateCircle(partition, &far, {side * 7.5f, side / 2}, 1);
    // 50 x 50 bits in rows of two words; the viewer's unit of 2 x 2 bits begins at 24.
    std::vector<u32> gridA(100), gridB(100, 0xFFFFFFFF);
    const u32 row = 24 + 1;  // the viewer stands in the lower half of its unit
    gridA[row * 2] = 1u << 24;
    const auto look = [&] { return PartitionQueryVisible(partition, {10, 10}, gridA.data(), gridB.data()); };
    ASSERT_EQ(look().size(), 2u);
    EXPECT_EQ(look()[0]->visibility, 3u);
    EXPECT_EQ(look()[1]->visibility, 2u);
    std::fill(gridB.begin(), gridB.end(), 0);
    EXPECT_EQ(look().size(), 1u);
    EXPECT_EQ(look()[0]->tags.Head()->item, &here);
    PartitionClear(partition);
}
