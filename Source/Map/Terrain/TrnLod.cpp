/*
 * Turns a set of split boxes into the points and triangle indices of one chunk, with the help of
 * three tables: the squares of the boxes, the curve order of their children and the vertex
 * numbers. Build has to come first: it lists the leaves and sets their corners, and each new point
 * pulls in the points its triangles depend on. AddBorder can then add points along a side.
 * MakeIndices walks the leaves and halves triangles wherever their middle is set.
 */
#include "Map/Terrain/TrnLod.h"

#include <algorithm>
#include <bit>

constexpr i32 SIDE = MAP_CHUNK_TILES;

// ---- Tables ----

const std::array<TrnBox, TRN_BOXES> g_trnBoxes = [] {
    std::array<TrnBox, TRN_BOXES> boxes{};
    boxes[0] = {0, 0, SIDE};
    // A parent comes before its children, so one pass is enough. Box 7 has parent (7 - 1) / 4 = 1
    // and is child 6 % 4 = 2, the bottom left of {0, 0, 16}: {0, 8, 8}.
    for (u32 i = 1; i < TRN_BOXES; ++i) {
        const TrnBox& parent = boxes[(i - 1) / 4];
        const u32 child = (i - 1) % 4, size = parent.size / 2u;
        boxes[i] = {static_cast<u8>(parent.x + child % 2 * size), static_cast<u8>(parent.y + child / 2 * size),
                    static_cast<u8>(size)};
    }
    return boxes;
}();

// Corners are numbered like children, from 0. The curve enters a box at one corner and leaves it at another one of the
// same side.
static void OrderChildren(std::array<std::array<u16, 4>, TRN_SPLIT_BOXES>& order, u32 box, u32 from, u32 to) {
    if (box >= TRN_SPLIT_BOXES) return;
    // `from` and `to` differ in one bit, and `across` is the other one. From 2 to 3, `across` is 2
    // and the corners are 2, 0, 1, 3: up, right, down. The first and last child are turned, so
    // that each child is left right beside the place where the next one is entered.
    const u32 across = from ^ to ^ 3;
    const u32 corners[] = {from, from ^ across, to ^ across, to};
    for (u32 i = 0; i < 4; ++i)
        order[box][i] = static_cast<u16>(4 * box + 1 + corners[i]);
    OrderChildren(order, order[box][0], from, from ^ across);
    OrderChildren(order, order[box][1], from, to);
    OrderChildren(order, order[box][2], from, to);
    OrderChildren(order, order[box][3], to ^ across, to);
}

const std::array<std::array<u16, 4>, TRN_SPLIT_BOXES> g_trnBoxOrder = [] {
    constexpr u32 TOP_LEFT = 0, TOP_RIGHT = 1, BOTTOM_LEFT = 2, BOTTOM_RIGHT = 3;
    std::array<std::array<u16, 4>, TRN_SPLIT_BOXES> order{};
    // The top is laid by hand, because OrderChildren makes an open curve. Here the last child is
    // left at its top left, just below where the first is entered.
    order[0] = {1 + TOP_LEFT, 1 + TOP_RIGHT, 1 + BOTTOM_RIGHT, 1 + BOTTOM_LEFT};
    OrderChildren(order, 1 + TOP_LEFT, BOTTOM_LEFT, BOTTOM_RIGHT);
    OrderChildren(order, 1 + TOP_RIGHT, BOTTOM_LEFT, BOTTOM_RIGHT);
    OrderChildren(order, 1 + BOTTOM_RIGHT, TOP_RIGHT, TOP_LEFT);
    OrderChildren(order, 1 + BOTTOM_LEFT, TOP_RIGHT, TOP_LEFT);
    return order;
}();

const std::array<u16, TRN_VERTICES> g_trnVertexNumbers = [] {
    constexpr u16 NONE = 0xFFFF;
    std::array<u16, TRN_VERTICES> numbers;
    numbers.fill(NONE);
    u16 next = 0;
    const auto take = [&](TrnPoint point) {
        u16& number = numbers[point.y * (SIDE + 1) + point.x];
        // Triangles on both sides of a longest side share its middle; the first to come numbers
        // it.
        if (number == NONE) number = next++;
    };
    for (const TrnPoint corner : {TrnPoint{0, SIDE}, TrnPoint{0, 0}, TrnPoint{SIDE, 0}, TrnPoint{SIDE, SIDE}})
        take(corner);
    std::vector<TrnTriangle> triangles = {{{0, 0}, {SIDE, 0}, {0, SIDE}}, {{SIDE, SIDE}, {0, SIDE}, {SIDE, 0}}};
    // The list grows while it is read, so large triangles come before small ones. After the
    // corners 0 to 3, (16, 16) gets 4, (0, 16) gets 5 and (16, 0) gets 6.
    for (std::size_t i = 0; i < triangles.size(); ++i) {
        // A copy, since push_back may move the list.
        const TrnTriangle triangle = triangles[i];
        if (triangle.IsSmallest()) continue;
        take(triangle.Middle());
        TrnTriangle first, second;
        triangle.Halve(&first, &second);
        triangles.push_back(first);
        triangles.push_back(second);
    }
    return numbers;
}();

// ---- The mesh ----

void TrnBoxSet::SplitAll() {
    std::fill(std::begin(bits), std::end(bits), ~u64{0});
    // 341 boxes fill five words and 21 bits of the sixth. The spare bits stay 0, or == would tell
    // this set from one filled by Split.
    bits[TRN_SPLIT_BOXES / 64] = (u64{1} << TRN_SPLIT_BOXES % 64) - 1;
}

void TrnChunkMesh::AddLeaves(u32 box) {
    if (!m_boxes.IsSplit(box)) {
        m_leaves.Add(static_cast<u16>(box));
        return;
    }
    for (const u16 child : g_trnBoxOrder[box])
        AddLeaves(child);
}

void TrnChunkMesh::Build(const TrnBoxSet& boxes) {
    m_boxes = boxes;
    m_leaves.Truncate(0);
    AddLeaves(0);
    std::fill(std::begin(m_rows), std::end(m_rows), 0);
    for (const u16 leaf : m_leaves) {
        const TrnBox& box = g_trnBoxes[leaf];
        const i32 x = box.x, y = box.y, size = box.size;
        for (const TrnPoint corner : {TrnPoint{x, y}, {x + size, y}, {x, y + size}, {x + size, y + size}})
            AddPoint(corner);
    }
}

bool TrnChunkMesh::AddPoint(TrnPoint point) {
    u64& row = m_rows[point.y];
    const u64 bit = u64{1} << point.x;
    // The bit is set before NeedParents runs, so the recursion ends at points it has met before.
    if (row & bit) return false;
    row |= bit;
    // It lies inside one box, on a side of two, or in a corner of up to four.
    u32 last = TRN_BOXES;
    for (i32 y = std::max(point.y - 1, 0); y <= std::min(point.y, SIDE - 1); ++y)
        for (i32 x = std::max(point.x - 1, 0); x <= std::min(point.x, SIDE - 1); ++x) {
            u32 box = 0;
            while (m_boxes.IsSplit(box)) {
                const TrnBox& b = g_trnBoxes[box];
                const i32 half = b.size / 2;
                box = 4 * box + 1 + (x >= b.x + half) + 2 * (y >= b.y + half);
            }
            // This skips only direct repeats. A box that comes up again later finds its points
            // already set.
            if (box != last) NeedParents(box, point);
            last = box;
        }
    return true;
}

// The point halves two triangles on either side of their longest side; it needs their apexes.
void TrnChunkMesh::NeedParents(u32 box, TrnPoint point) {
    const TrnBox& b = g_trnBoxes[box];
    const i32 size = b.size, x = point.x - b.x, y = point.y - b.y;
    // The largest power of two that divides x, y and size: 8 for the point (8, 8) in a box of 32.
    const i32 step = 1 << std::countr_zero(static_cast<u32>(x | y | size));
    if (step == size) return;  // a corner
    const auto need = [&](i32 apexX, i32 apexY) {
        // An apex outside belongs to the box beside this one, which AddPoint visits by itself.
        if (apexX >= 0 && apexY >= 0 && apexX <= size && apexY <= size) AddPoint({b.x + apexX, b.y + apexY});
    };
    const bool isOddX = x & step, isOddY = y & step;
    if (isOddX && isOddY) {  // the middle of a square, whose diagonal runs through the middle of the one around it
        // The diagonals alternate like a chessboard. (8, 8) in a box of 32 lies in square (0, 0),
        // whose diagonal falls from (0, 0) to (16, 16), so it needs (16, 0) and (0, 16).
        const bool isRising = 2 * step == size || ((x / step / 2 ^ y / step / 2) & 1);
        need(isRising ? x - step : x + step, y - step);
        need(isRising ? x + step : x - step, y + step);
    } else if (isOddX) {
        need(x, y - step);
        need(x, y + step);
    } else {
        need(x - step, y);
        need(x + step, y);
    }
}

// Directions 0 to 3 are left, right, top and bottom. Bit i is the point i tiles along the side, so
// the mask fits AddBorder for the side that faces it.
u64 TrnChunkMesh::GetBorder(u32 direction) const {
    if (direction >= 2) return m_rows[direction == 2 ? 0 : SIDE];
    u64 points = 0;
    for (i32 y = 0; y <= SIDE; ++y)
        points |= (m_rows[y] >> (direction ? SIDE : 0) & 1) << y;
    return points;
}

// This can set points on other sides, too: (0, 8) in an unsplit chunk needs (8, 8), which needs
// (16, 0). Masks taken from those sides before may be out of date then.
bool TrnChunkMesh::AddBorder(u32 direction, u64 points) {
    bool isNew = false;
    for (; points; points &= points - 1) {
        const i32 along = std::countr_zero(points), side = direction % 2 ? SIDE : 0;
        isNew |= AddPoint(direction >= 2 ? TrnPoint{along, side} : TrnPoint{side, along});
    }
    return isNew;
}

void TrnChunkMesh::MakeIndices(TArray<u16>* out) const {
    out->Truncate(0);
    const auto add = [&](const TrnTriangle& triangle) {
        for (const TrnPoint& point : {triangle.apex, triangle.h0, triangle.h1})
            out->Add(g_trnVertexNumbers[point.y * (SIDE + 1) + point.x]);
    };
    for (const u16 leaf : m_leaves)
        ForTriangles(
            leaf, [](const TrnTriangle&) { return true; }, add);
}
