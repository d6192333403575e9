/*
 * Runs the tree, the bit array and the queue next to a standard container and expects the same
 * contents after thousands of random steps; fixed seeds make failures repeatable. Smaller cases
 * settle order and edge results. A walk through a tree has to come to its end before the tree may
 * change again. List and hash elements carry their own links, so the tests own the CNode objects,
 * which leave their containers when they are destroyed.
 */
#include <gtest/gtest.h>

#include <deque>
#include <map>
#include <random>
#include <set>
#include <vector>

#include "Base/BTree.h"
#include "Base/BitArray.h"
#include "Base/Fifo.h"
#include "Base/Hash.h"

namespace {

struct Item {
    u32 key;
    // ByKey ignores this; it tells equal items apart in the results.
    u32 order;
    bool operator==(const Item&) const = default;
};
i32 ByKey(const Item& a, const Item& b) {
    // The keys are unsigned, so a difference could wrap round; these comparisons yield -1, 0 or 1.
    return a.key < b.key ? -1 : a.key > b.key;
}

std::vector<Item> Items(CBTree<Item>& tree, bool forward = true) {
    std::vector<Item> items;
    CBTree<Item>::CWalk walk(tree, forward);
    while (const Item* item = walk.Next())
        items.push_back(*item);
    return items;
}

struct CNode : THashKeyVal<u32> {
    explicit CNode(u32 id) : THashKeyVal(id) {}
    THashLink m_hashLink;
    TLink m_link;
};

}  // namespace

TEST(BTree, AgreesWithASortedMap) {
    CBTree<Item> tree(ByKey);
    std::multimap<u32, u32> map;
    std::mt19937 random(1);
    for (u32 round = 0; round < 6; ++round) {
        const u32 removals = round % 2 ? 75 : 25;  // grows and shrinks by turns
        for (u32 i = 0; i < 5000; ++i) {
            const u32 key = random() % 1000;
            if (random() % 100 >= removals) {
                tree.Insert({key, i});
                map.emplace(key, i);
            } else {
                // The 0 is never compared. The tree may drop another of several equal items than
                // the map does, which is why the contents are compared by key alone below.
                EXPECT_EQ(tree.Remove({key, 0}), map.contains(key));
                if (const auto last = map.upper_bound(key); map.contains(key)) map.erase(std::prev(last));
            }
        }
        std::vector<Item> want;
        for (const auto& [key, order] : map)
            want.push_back({key, order});
        EXPECT_EQ(Items(tree).size(), want.size());
        EXPECT_TRUE(
            std::equal(want.begin(), want.end(), Items(tree).begin(), [](auto& a, auto& b) { return a.key == b.key; }));
    }
    while (!map.empty()) {
        EXPECT_TRUE(tree.Remove({map.begin()->first, 0}));
        map.erase(map.begin());
    }
    EXPECT_TRUE(tree.IsEmpty());
}

TEST(BTree, KeepsEqualItemsInTheirOrder) {
    CBTree<Item> tree(ByKey);
    for (u32 i = 0; i < 100; ++i)
        tree.Insert({i % 3, i});
    const std::vector<Item> items = Items(tree);
    EXPECT_TRUE(std::is_sorted(items.begin(), items.end(),
                               [](auto& a, auto& b) { return std::pair(a.key, a.order) < std::pair(b.key, b.order); }));
    std::vector<Item> backwards = Items(tree, false);
    std::reverse(backwards.begin(), backwards.end());
    EXPECT_EQ(backwards, items);
}

TEST(BTree, FindsByAnotherRule) {
    CBTree<Item> tree(ByKey);
    for (u32 i = 0; i < 500; ++i)
        tree.Insert({i * 10, i});
    EXPECT_EQ(tree.Find([](const Item& item) { return ByKey({1230, 0}, item); })->order, 123u);
    EXPECT_EQ(tree.Find([](const Item& item) { return ByKey({1231, 0}, item); }), nullptr);
    const Item* fit = nullptr;  // the smallest that is at least as large
    // 1 sends the search on to larger items and -1 to smaller ones. As 0 is never returned, the
    // search runs to its end, and fit keeps the last item that was large enough.
    tree.Find([&](const Item& item) {
        if (item.key < 1231) return 1;
        fit = &item;
        return -1;
    });
    EXPECT_EQ(fit->key, 1240u);
}

TEST(BTreeDeathTest, StopsWhenItChangesDuringAWalk) {
    CBTree<Item> tree(ByKey);
    tree.Insert({1, 1});
    CBTree<Item>::CWalk walk(tree);
    // The death happens in a child process, so here the tree still has one item and the walk is
    // still open. Running it to its end lets the insertion below succeed.
    EXPECT_DEATH(tree.Insert({2, 2}), "!m_iterators");
    while (walk.Next())
        continue;
    tree.Insert({2, 2});
}

TEST(BitArray, AgreesWithASet) {
    CBitArray bits;
    std::set<u32> set;
    std::mt19937 random(1);
    for (u32 i = 0; i < 2000; ++i) {
        const u32 bit = random() % 300;
        if (random() % 3) {
            bits.SetBit(bit);
            set.insert(bit);
        } else {
            bits.ClearBit(bit);
            set.erase(bit);
        }
        // Words above the highest set bit are dropped: with bit 299 as the highest, 299 / 32 + 1 =
        // 10 words remain.
        EXPECT_EQ(bits.Words().size(), set.empty() ? 0 : *set.rbegin() / 32 + 1);
    }
    for (u32 bit = bits.First(); bit != BIT_NONE; bit = bits.Next(bit)) {
        ASSERT_FALSE(set.empty());
        EXPECT_EQ(bit, *set.begin());
        set.erase(set.begin());
    }
    EXPECT_TRUE(set.empty());
}

TEST(BitArray, SetsFieldsAndBytes) {
    CBitArray bits;
    // Bits 30 to 33 span two words, two bits in each.
    bits.SetBits(30, 4, 0xF);
    EXPECT_EQ(bits.Words()[0], 0xC0000000u);
    EXPECT_EQ(bits.Words()[1], 3u);
    EXPECT_EQ(bits.FindNextClear(0, 0xFFFFFFFF), 0u);
    bits.SetBits(1, 32, 0xFFFFFFFF);
    // Bits 1 to 33 are set now. Bit 0 is clear, but the mask leaves it out, so 34 is the first.
    EXPECT_EQ(bits.FindNextClear(0, 0xFFFFFFFE), 34u);
    bits.SetBits(2, 32, 0);
    EXPECT_EQ(bits.Words().size(), 1u);

    const u8 bytes[] = {0xFF, 0xFF, 0xFF, 0xFF, 1, 0, 0, 0, 0};
    bits.SetBytes(bytes);
    // The ninth byte would need a third word, but it is zero, so two words remain.
    EXPECT_EQ(bits.Bytes(), 8u);
    bits.SetBytes(std::span(bytes, 4));
    EXPECT_EQ(bits.FindNextClear(0, 0xFFFFFFFF), BIT_NONE);
    CBitArray other;
    other.SetBit(100);
    bits.Or(other);
    EXPECT_TRUE(bits.IsSet(100) && bits.IsSet(31) && !bits.IsSet(99) && !bits.IsSet(5000));
}

TEST(BlockPool, HandsOutSeparateBlocks) {
    for (const u32 size : {4u, 12u, 300u, 1000u}) {
        CBlockPool pool;
        std::vector<u8*> blocks;
        for (u32 i = 0; i < 2000; ++i) {
            blocks.push_back(static_cast<u8*>(pool.Alloc(size)));
            // Filling a block to its full size can spoil the first or last byte of one it
            // overlaps, which the final loop compares.
            std::memset(blocks.back(), static_cast<u8>(i), size);
            if (i % 3 == 0) {
                pool.Free(blocks.front(), size);
                blocks.front() = blocks.back();
                blocks.pop_back();
            }
        }
        std::set<u8*> distinct(blocks.begin(), blocks.end());
        EXPECT_EQ(distinct.size(), blocks.size());
        for (const u8* block : blocks)
            EXPECT_EQ(block[0], block[size - 1]);
    }
}

TEST(Fifo, AgreesWithADeque) {
    TFifo<u32> fifo;
    std::deque<u32> deque;
    std::mt19937 random(1);
    for (u32 i = 0; i < 5000; ++i) {
        // Even thousands push in 60 of 100 steps and odd ones in 30, so the queue grows and
        // shrinks by turns. An empty one is never popped.
        if (random() % 100 < (i / 1000 % 2 ? 30u : 60u) || deque.empty()) {
            fifo.Push(i);
            deque.push_back(i);
        } else {
            EXPECT_EQ(fifo.Pop(), deque.front());
            deque.pop_front();
        }
        EXPECT_EQ(fifo.Count(), deque.size());
    }
}

TEST(List, LinksMovesAndSplices) {
    CNode nodes[] = {CNode(0), CNode(1), CNode(2), CNode(3), CNode(4)};
    TList<CNode> list(&CNode::m_link), other(&CNode::m_link);
    const auto text = [](TList<CNode>& l) {
        std::string out;
        for (CNode* node = l.Head(); node; node = l.Next(node))
            out += static_cast<char>('0' + node->m_value);
        return out;
    };
    for (CNode& node : nodes)
        list.Link(&node);
    // With no neighbour given, LIST_LINK_AFTER means the head: 01234 becomes 30124. Putting 0
    // before 4 then gives 31204, as a linked node is moved and not added twice.
    list.Link(&nodes[3], LIST_LINK_AFTER);
    list.Link(&nodes[0], LIST_LINK_BEFORE, &nodes[4]);
    EXPECT_EQ(text(list), "31204");
    // Both ends are left out, so only 1, 2 and 0 move over. The next call finds nothing between 3
    // and 4, and null for both ends takes the whole list.
    other.Splice(list, &nodes[3], &nodes[4]);
    EXPECT_EQ(text(list) + "|" + text(other), "34|120");
    other.Splice(list, &nodes[3], &nodes[4], LIST_LINK_AFTER);
    other.Splice(list, nullptr, nullptr, LIST_LINK_AFTER, &nodes[1]);
    EXPECT_EQ(text(list) + "|" + text(other), "|13420");
    {
        CNode gone(9);
        other.Link(&gone);
        other.Link(&gone);
        EXPECT_EQ(text(other), "134209");
    }
    EXPECT_EQ(text(other), "13420");
    EXPECT_EQ(other.Prev(&nodes[1]), nullptr);
    other.UnlinkAll();
    EXPECT_FALSE(nodes[2].m_link.IsLinked());
}

TEST(Hash, FindsKeepsOrderAndGrows) {
    THash<CNode, THashKeyVal<u32>> table(&CNode::m_hashLink);
    // A deque doesn't move its other elements when it grows or shrinks at its end, so links and
    // pointers to them stay valid.
    std::deque<CNode> nodes;
    for (u32 i = 0; i < 5; ++i) {  // all in one slot
        EXPECT_EQ(table.GetSlotCount(), 8u);
        table.Add(&nodes.emplace_back(i * 4096));
    }
    EXPECT_EQ(table.GetSlotCount(), 16u);
    for (u32 i = 0; i < 20000; ++i)
        table.Add(&nodes.emplace_back(i * 2 + 1));
    EXPECT_EQ(table.GetSlotCount(), 1024u);
    EXPECT_EQ(table.Find({8192}), &nodes[2]);
    EXPECT_EQ(table.Find({39999}), &nodes.back());
    EXPECT_EQ(table.Find({40000}), nullptr);

    // The order is that of adding, not of slots, and Reposition moves an element to the end.
    EXPECT_EQ(table.Head(), &nodes[0]);
    table.Reposition(&nodes[0]);
    EXPECT_EQ(table.Head(), &nodes[1]);
    EXPECT_EQ(table.Tail(), &nodes[0]);
    nodes.pop_back();  // an element leaves with its end
    EXPECT_EQ(table.Find({39999}), nullptr);
    table.SetSlotCount(65536);
    EXPECT_EQ(table.Find({8192}), &nodes[2]);
    EXPECT_EQ(HashBytes(nullptr, 0), 0x325D1EAEu);
}
