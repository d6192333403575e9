/*
 * Describes small worlds and turns them into the bytes that PathLoad reads. Load calls Store,
 * which writes a header and a row of chunks; StoreSurface adds the chunks of one surface. There
 * the surface is cut into bands and trapezoids, which are linked to their neighbours, put into a
 * search tree and joined to portals. Writer and chunks append to the same array, so the order of
 * the statements is the order of the bytes.
 */
#pragma once
#include <set>

#include "Map/MsChunk.h"
#include "Map/Path/PathInternal.h"

// Small worlds to walk in, stored the way maps hold them. A surface is a rectangle with holes, whose upper and lower
// sides lie at heights of their own; `cuts` are further heights at which trapezoids end, such as the ends of a portal.

struct PathHole {
    f32 yLower, yUpper;
    f32 xLowerLeft, xLowerRight, xUpperLeft, xUpperRight;
    static PathHole Box(f32 left, f32 bottom, f32 right, f32 top) { return {bottom, top, left, right, left, right}; }
    f32 Left(f32 y) const { return At(xLowerLeft, xUpperLeft, y); }
    f32 Right(f32 y) const { return At(xLowerRight, xUpperRight, y); }
    // Runs straight from the lower to the upper value, so the two heights must differ.
    f32 At(f32 lower, f32 upper, f32 y) const { return lower + (upper - lower) * (y - yLower) / (yUpper - yLower); }
    // The edges themselves don't belong to the hole, so a place on its side is still ground.
    bool Holds(Coord2f point) const {
        return yLower < point.y && point.y < yUpper && Left(point.y) < point.x && point.x < Right(point.y);
    }
};

struct PathSurface {
    Rect4f rect;
    std::vector<PathHole> holes;
    std::vector<f32> cuts;
    u16 prop = 0;
    bool Holds(Coord2f point) const {
        return rect.left < point.x && point.x < rect.right && rect.bottom < point.y && point.y < rect.top &&
               std::none_of(holes.begin(), holes.end(), [&](const PathHole& hole) { return hole.Holds(point); });
    }
};

// From the right sides at x of one surface to the left sides there of another one.
struct PathDoor {
    u16 from, to;
    f32 x, yLower, yUpper;
    u8 flags = 0;
};

struct PathWorld {
    std::vector<PathSurface> surfaces;
    std::vector<PathDoor> doors;
    Rect4f obstacleRect;
    std::vector<Circle2f> obstacles;
    bool isStale = false;

    void Store(TArray<u8>* out) const;
    // The caller owns the path and has to free it with PathDestroy. The stored bytes are gone once
    // this returns.
    CPath* Load() const {
        TArray<u8> data;
        Store(&data);
        CMsProgress progress;
        return PathLoad({{1, 2, 3, 4}}, data.Span(), progress);
    }

private:
    void StoreSurface(u32 index, CByteWriter& writer, TArray<u8>* out) const;
};

// The destructor closes the chunk, so its scope decides what is inside: a chunk opened while
// another lives is nested in it.
class CPathChunk {  // one sub-chunk, closed at its end
public:
    CPathChunk(u32 tag, TArray<u8>* out) : m_out(out) { MsChunkWrite(MAP_STAGE_BLOAT, tag, 0, &m_length, out); }
    ~CPathChunk() { MsChunkEnd(MAP_STAGE_BLOAT, m_length, m_out); }

private:
    TArray<u8>* m_out;
    u32 m_length = 0;
};

inline void PathWorld::StoreSurface(u32 index, CByteWriter& writer, TArray<u8>* out) const {
    const PathSurface& surface = surfaces[index];
    // The set sorts the heights and drops equal ones, so no band is empty. Cuts and holes must
    // stay within the rectangle, or bands would arise outside it.
    std::set<f32> heights(surface.cuts.begin(), surface.cuts.end());
    heights.insert({surface.rect.bottom, surface.rect.top});
    for (const PathHole& hole : surface.holes)
        heights.insert({hole.yLower, hole.yUpper});

    // Neighbours 0 and 1 are above, 2 and 3 below, from the left; -1 means none. Portal 0 belongs
    // to the left side, portal 1 to the right one, and 0xFFFF means none.
    struct Trapezoid {
        i32 neighbours[4] = {-1, -1, -1, -1};
        u16 portals[2] = {0xFFFF, 0xFFFF};
        f32 yUpper, yLower, xUpperLeft, xUpperRight, xLowerLeft, xLowerRight;
    };
    struct XNode {
        u32 start, end, right, left;
    };
    struct YNode {
        u32 vertex, above, below;
    };
    std::vector<Trapezoid> trapezoids;
    std::vector<Coord2f> vertices;
    std::vector<XNode> xNodes;
    std::vector<YNode> yNodes;
    const auto addVertex = [&](f32 x, f32 y) {
        vertices.push_back({x, y});
        return static_cast<u32>(vertices.size() - 1);
    };

    // Bands from below; each side in a band is asked for from the left.
    std::vector<u32> bandRoots;
    std::size_t lastBand = 0;
    for (auto lower = heights.begin(), upper = std::next(lower); upper != heights.end(); ++lower, ++upper) {
        // No hole begins or ends within a band, so its middle tells whether a hole crosses all of
        // it.
        const f32 middle = (*lower + *upper) / 2;
        std::vector<const PathHole*> holes;
        for (const PathHole& hole : surface.holes)
            if (hole.yLower < middle && middle < hole.yUpper) holes.push_back(&hole);
        std::sort(holes.begin(), holes.end(),
                  [&](const PathHole* a, const PathHole* b) { return a->Left(middle) < b->Left(middle); });
        const std::size_t band = trapezoids.size();
        // n holes leave n + 1 gaps, the outer ones bounded by the rectangle. The holes must not
        // overlap.
        for (std::size_t i = 0; i <= holes.size(); ++i) {
            const auto left = [&](f32 y) { return i ? holes[i - 1]->Right(y) : surface.rect.left; };
            const auto right = [&](f32 y) { return i < holes.size() ? holes[i]->Left(y) : surface.rect.right; };
            const Trapezoid trapezoid = {{-1, -1, -1, -1}, {0xFFFF, 0xFFFF}, *upper,       *lower,
                                         left(*upper),     right(*upper),    left(*lower), right(*lower)};
            // A gap that is closed at both heights, as beside a hole at the rectangle's side, is
            // left out; one that narrows to a point at one height stays.
            if (trapezoid.xUpperRight > trapezoid.xUpperLeft || trapezoid.xLowerRight > trapezoid.xLowerLeft)
                trapezoids.push_back(trapezoid);
        }
        u32 next = PATH_NODE_NONE;  // right of the band's last trapezoid
        // Runs from the right, because a node needs the number of the one to its right.
        for (std::size_t i = trapezoids.size(); i-- > band;) {
            const Trapezoid& t = trapezoids[i];
            // The high bits tell the kinds of nodes apart: 0x80000000 for a trapezoid, 0x40000000
            // for a height, none for a side.
            const u32 sink = 0x80000000 + static_cast<u32>(i);
            xNodes.push_back({addVertex(t.xLowerRight, *lower), addVertex(t.xUpperRight, *upper), next, sink});
            const u32 isLeftOfRight = static_cast<u32>(xNodes.size() - 1);
            xNodes.push_back(
                {addVertex(t.xLowerLeft, *lower), addVertex(t.xUpperLeft, *upper), isLeftOfRight, PATH_NODE_NONE});
            // A point in a hole is left of this trapezoid and right of the one before.
            next = static_cast<u32>(xNodes.size() - 1);
        }
        bandRoots.push_back(next);
        // Trapezoids are neighbours if they share a stretch of the line between the bands;
        // touching at a corner isn't enough. There is room for two on a side, so no trapezoid may
        // border on three in the next band.
        for (std::size_t below = lastBand; below < band; ++below)
            for (std::size_t above = band; above < trapezoids.size(); ++above) {
                Trapezoid &b = trapezoids[below], &a = trapezoids[above];
                if (std::max(b.xUpperLeft, a.xLowerLeft) >= std::min(b.xUpperRight, a.xLowerRight)) continue;
                b.neighbours[b.neighbours[0] == -1 ? 0 : 1] = static_cast<i32>(above);
                a.neighbours[a.neighbours[2] == -1 ? 2 : 3] = static_cast<i32>(below);
            }
        lastBand = band;
    }
    // The heights are halved until one band is left. Node 0 is the root.
    const auto split = [&](const auto& self, u32 first, u32 end) -> u32 {
        if (end - first == 1) return bandRoots[first];
        const u32 middle = (first + end) / 2, node = static_cast<u32>(yNodes.size());
        // The place is taken before the two halves add theirs, and it is kept as a number because
        // the vector may move while it grows.
        yNodes.push_back({addVertex(surface.rect.left - 1, *std::next(heights.begin(), middle)), 0, 0});
        const u32 above = self(self, middle, end), below = self(self, first, middle);
        yNodes[node].above = above;
        yNodes[node].below = below;
        return 0x40000000 + node;
    };
    yNodes.push_back({addVertex(0, surface.rect.bottom), PATH_NODE_NONE, PATH_NODE_NONE});
    // Below the bottom there is nothing, so the root sends just what is above it into the tree.
    yNodes[0].above = split(split, 0, static_cast<u32>(bandRoots.size()));

    struct Portal {
        u16 count, first, targetMap, number;
        u8 flags;
    };
    std::vector<Portal> portals;
    std::vector<u32> references;
    for (std::size_t door = 0; door < doors.size(); ++door)
        for (const bool isEntry : {false, true}) {
            const PathDoor& d = doors[door];
            if (index != (isEntry ? d.to : d.from)) continue;
            Portal portal = {0, static_cast<u16>(references.size()), isEntry ? d.from : d.to, static_cast<u16>(door),
                             d.flags};
            // Trapezoids were added from the lowest band up, so counting down lists those of a
            // portal from the top.
            for (u32 i = static_cast<u32>(trapezoids.size()); i--;) {  // from above
                Trapezoid& t = trapezoids[i];
                const f32 x = isEntry ? t.xLowerLeft : t.xLowerRight;
                if (x != d.x || t.yLower < d.yLower || t.yUpper > d.yUpper) continue;
                t.portals[isEntry ? 0 : 1] = static_cast<u16>(portals.size());
                references.push_back(i);
                ++portal.count;
            }
            portals.push_back(portal);
        }

    {
        const CPathChunk chunk(0, out);
        // The number of trapezoids appears twice because the second stands for the sinks, one for
        // each trapezoid.
        for (const std::size_t count : {std::size_t{1}, vertices.size(), trapezoids.size(), xNodes.size(),
                                        yNodes.size(), trapezoids.size(), portals.size(), references.size()})
            writer.Write(static_cast<u32>(count));
    }
    // The unnamed chunk lives until the end of the statement, so the comma puts the corner inside
    // it.
    CPathChunk(11, out), writer.Write(Coord2f{surface.rect.left, surface.rect.bottom});
    const auto store = [&]<class T>(u32 tag, const std::vector<T>& values) {
        const CPathChunk chunk(tag, out);
        writer.WriteArray(std::span(values));
    };
    store(1, vertices);
    store(2, trapezoids);
    store(3, std::vector<u8>{Y_NODE});
    store(4, xNodes);
    store(5, yNodes);
    // Sink i stands for trapezoid i, so the numbers in the tree serve for both.
    std::vector<u32> sinks(trapezoids.size());
    for (u32 i = 0; i < sinks.size(); ++i)
        sinks[i] = i;
    store(6, sinks);
    store(10, references);
    const CPathChunk chunk(9, out);
    // Written field by field, since the 9 bytes of a portal take up 10 in memory.
    for (const Portal& portal : portals) {
        for (const u16 value : {portal.count, portal.first, portal.targetMap, portal.number})
            writer.Write(value);
        writer.Write(portal.flags);
    }
}

inline void PathWorld::Store(TArray<u8>* out) const {
    CByteWriter writer(*out);
    // DamagedDataIsRefused changes bytes at fixed positions, so these three words and the empty
    // chunk after them must stay in front.
    for (const u32 word : {0xEEFE704Cu, 12u, 1u})
        writer.Write(word);
    { const CPathChunk startPoints(7, out); }
    {
        // The chunks of the surfaces are nested in this one, which closes after the last of them.
        const CPathChunk chunk(8, out);
        writer.Write(static_cast<u32>(surfaces.size()));
        for (u32 i = 0; i < surfaces.size(); ++i)
            StoreSurface(i, writer, out);
    }
    {
        const CPathChunk chunk(12, out);
        writer.Write(static_cast<u16>(surfaces.size()));
        for (const PathSurface& surface : surfaces)
            writer.Write(surface.prop);
    }
    {
        const CPathChunk chunk(13, out);
        PathObstacleGrid grid;
        PathObstacleGridBuild(obstacleRect, obstacles, &grid);
        PathObstacleGridWrite(grid, out);
    }
    {
        const CPathChunk chunk(14, out);
        writer.Write(u32{0});
        // Load still succeeds with this set; PathIsDataCurrent then answers false.
        writer.Write(static_cast<u8>(isStale));
    }
    const CPathChunk end(255, out);
}
