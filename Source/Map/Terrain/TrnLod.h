#pragma once
#include <array>
#include <vector>

#include "Base/Array.h"
#include "Map/MapTypes.h"

// How fine a chunk is drawn. It is cut into square boxes, each a quarter of the one around it, large where the ground
// is flat or far away. A box is two triangles that meet on the diagonal from its top right to its bottom left corner.
// Where a smaller box beside it has a corner on its side, the triangles are halved until they have that corner, too: so
// the ground has no cracks.

// ---- Boxes ----
// Box 0 is the chunk; the children of box b are 4b + 1 to 4b + 4: top left, top right, bottom left, bottom right. The
// last 1024 are single tiles.
constexpr u32 TRN_SPLIT_BOXES = 341;
constexpr u32 TRN_BOXES = 1365;
constexpr u32 TRN_VERTICES = (MAP_CHUNK_TILES + 1) * (MAP_CHUNK_TILES + 1);

struct TrnBox {
    u8 x, y, size;  // in tiles
};
extern const std::array<TrnBox, TRN_BOXES> g_trnBoxes;
// Its children in the order of a closed curve through all tiles, so that triangles drawn together lie together.
extern const std::array<std::array<u16, 4>, TRN_SPLIT_BOXES> g_trnBoxOrder;

struct TrnBoxSet {
    u64 bits[(TRN_SPLIT_BOXES + 63) / 64] = {};
    bool operator==(const TrnBoxSet&) const = default;
    bool IsSplit(u32 box) const { return box < TRN_SPLIT_BOXES && (bits[box / 64] >> box % 64 & 1); }
    void Split(u32 box) {
        ASSERT(box < TRN_SPLIT_BOXES);
        bits[box / 64] |= u64{1} << box % 64;
    }
    void SplitAll();
};

// ---- Triangles ----
// The numbers of a chunk's points, row x 33 + column, as its vertices are stored: the corners first, then always the
// middles, so that a coarse mesh needs only the first of them.
extern const std::array<u16, TRN_VERTICES> g_trnVertexNumbers;

struct TrnPoint {
    i32 x = 0, y = 0;  // in tiles, from the chunk's upper left corner
    bool operator==(const TrnPoint&) const = default;
};

// The right angle lies at the apex. A triangle is halved from there to the middle of the longest side, `h0` to `h1`.
struct TrnTriangle {
    TrnPoint apex, h0, h1;
    u32 depth = 0;

    TrnPoint Middle() const { return {(h0.x + h1.x) / 2, (h0.y + h1.y) / 2}; }
    bool IsSmallest() const { return (h0.x + h1.x) % 2 || (h0.y + h1.y) % 2; }  // half a tile
    void Halve(TrnTriangle* first, TrnTriangle* second) const {                 // they keep the order of turning
        const TrnPoint middle = Middle();
        *first = {middle, h1, apex, depth + 1};
        *second = {middle, apex, h0, depth + 1};
        if (depth % 2) std::swap(*first, *second);
    }
};

class TrnChunkMesh {
public:
    void Build(const TrnBoxSet& boxes);  // without regard for its neighbours
    // Sets a point, and those without which it can't be. Answers whether it was missing.
    bool AddPoint(TrnPoint point);
    bool HasPoint(TrnPoint point) const { return m_rows[point.y] >> point.x & 1; }
    u64 GetBorder(u32 direction) const;  // the points of that side, the first in the lowest bit
    bool AddBorder(u32 direction, u64 points);
    void MakeIndices(TArray<u16>* out) const;

    const TrnBoxSet& Boxes() const { return m_boxes; }
    std::span<const u16> Leaves() const { return m_leaves.Span(); }

    // Calls `visit` for each triangle of a box that isn't split, as long as `enter` lets it in.
    template <class Enter, class Visit>
    void ForTriangles(u32 box, Enter enter, Visit visit) const {
        const TrnBox& b = g_trnBoxes[box];
        const i32 x0 = b.x, y0 = b.y, x1 = x0 + b.size, y1 = y0 + b.size;
        ForTrianglesIn({{x0, y0}, {x1, y0}, {x0, y1}}, enter, visit);
        ForTrianglesIn({{x1, y1}, {x0, y1}, {x1, y0}}, enter, visit);
    }

private:
    template <class Enter, class Visit>
    void ForTrianglesIn(const TrnTriangle& triangle, Enter& enter, Visit& visit) const {
        if (!enter(triangle)) return;
        if (triangle.IsSmallest() || !HasPoint(triangle.Middle())) {
            visit(triangle);
            return;
        }
        TrnTriangle first, second;
        triangle.Halve(&first, &second);
        ForTrianglesIn(first, enter, visit);
        ForTrianglesIn(second, enter, visit);
    }
    void AddLeaves(u32 box);
    void NeedParents(u32 box, TrnPoint point);

    TrnBoxSet m_boxes;
    TArray<u16> m_leaves;  // the boxes that aren't split, in the order of the curve
    u64 m_rows[MAP_CHUNK_TILES + 1] = {};
};
