#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "Base/ByteReader.h"
#include "Base/Hash.h"
#include "Base/Math.h"
#include "Base/PriQ.h"
#include "Map/Path/PathApi.h"

// A path map cuts a surface into trapezoids whose upper and lower sides run along x; y grows upwards. Path map 0 is the
// ground, each other one a surface of a prop. Portals join sides of trapezoids with those of another path map. A graph
// of query nodes tells which trapezoid holds a point. All this never changes once it is loaded.

constexpr u16 PATH_PORTAL_NONE = 0xFFFF;

struct PathTrapezoid {  // fills a cache line
    u32 index;          // among those of all path maps
    u16 portalLeft, portalRight;
    const PathTrapezoid *upperLeft, *upperRight, *lowerLeft, *lowerRight;  // may be null
    f32 xUpperLeft, xUpperRight, yUpper;
    f32 xLowerLeft, xLowerRight, yLower;
};
static_assert(sizeof(PathTrapezoid) == 64);

enum EPathQueryNode : u32 {
    X_NODE = 0,     // asks on which side of a segment the point lies
    Y_NODE = 1,     // asks whether it lies above a vertex
    SINK_NODE = 2,  // knows the trapezoid
};
constexpr u32 PATH_NODE_NONE = 0xFFFFFFFF;

struct PathQueryNode {
    EPathQueryNode type;
    u32 first;   // nodes of the path map, or none: right of the segment, above the vertex; a sink's trapezoid
    u32 second;  // left of the segment, below the vertex
    f32 x, y;    // the vertex, or the start of the segment
    f32 dx, dy;  // of the segment
};

enum EPathPortalFlag : u8 { PATH_PORTAL_NO_SEARCH = 4 };  // one can walk through, but no route leads there

struct PathPortal {
    u16 map, targetMap;
    u8 flags;
    const PathPortal* pair;                            // the same portal, seen from the target map; may be null
    std::span<const PathTrapezoid* const> trapezoids;  // along it, in this map
};

struct PathMap {
    i32 propIndex = 0, propLayer = 0;     // whose surface it is; -1 for the ground
    std::unique_ptr<std::byte[]> memory;  // holds all of these:
    std::span<PathTrapezoid> trapezoids;
    std::span<PathPortal> portals;
    std::span<const PathTrapezoid*> trapezoidRefs;  // of the portals
    std::span<PathQueryNode> nodes;                 // X nodes, then Y nodes, then sinks
    std::span<Coord2f> startPoints;
    u32 root = PATH_NODE_NONE;
};

struct PathPropMapEntry : THashKeyVal<u32> {  // PathPropKey
    THashLink hashLink;
    u32 map = 0;
};
constexpr u32 PathPropKey(u32 propIndex, u32 propLayer) {
    return propIndex << 16 | propLayer;
}

// Circles that stand around, by cells of the map; one that reaches into several cells stands in each. Row 0 is the
// uppermost.
constexpr f32 PATH_OBSTACLE_CELL_DIST = 1024;
struct PathObstacleGrid {
    struct Cell {
        u32 count, first;
    };
    Coord2u size;
    TArray<Cell> cells;
    TArray<Circle2f> obstacles;

    std::span<const Circle2f> At(u32 column, u32 row) const {
        const Cell& cell = cells[row * size.x + column];
        return obstacles.Span().subspan(cell.first, cell.count);
    }
};

struct PathStaticData {
    MapGuid guid;
    std::vector<PathMap> map;
    PathObstacleGrid obstacles;
    std::vector<std::unique_ptr<PathPropMapEntry>> propMapEntries;
    THash<PathPropMapEntry, THashKeyVal<u32>> propMaps{&PathPropMapEntry::hashLink};
    TArray<Coord2f> startPoints;
    u32 trapezoidCount = 0;  // of all path maps
    bool isStale = false;    // the map has changed since its checksum was taken
};

namespace IPath {

using SearchPriority = TPriority<f32, std::greater<f32>>;

struct PathNode {             // what searches know of a trapezoid; fills a cache line
    SearchPriority priority;  // in the queue until the search goes on from here
    u64 search = 0;           // the number of the last one that has reached it
    f32 g = 0;                // the way from the start to the entry
    f32 rest = 0;             // at least that far from here to the goal
    PathPoint entry;
    PathNode* parent = nullptr;  // once the goal is found: the next node of the route
};
static_assert(sizeof(PathNode) == 64);

struct Crossing {  // a portal that the route goes through
    Coord2f start, delta;
    u32 map;  // entered
    const PathTrapezoid* trapezoid;
};

}  // namespace IPath

struct CPath {
    PathStaticData staticData;
    std::vector<bool> isMapDisabled;
    HGrModel debugModel;

    // What questions need while they are answered. It is kept, so that they allocate nothing.
    mutable TArray<u32> queryStack;
    mutable TArray<u32> visitedNodes;  // by query node: the number of the question that saw it last
    mutable u32 queryNumber = 0;
    std::vector<IPath::PathNode> searchNodes;  // for each trapezoid
    u64 searchNumber = 0;
    TPriQ<IPath::PathNode, IPath::SearchPriority> openQueue{&IPath::PathNode::priority};
    TArray<IPath::Crossing> crossings;
};

void PathObstacleGridBuild(const Rect4f& mapRect, std::span<const Circle2f> obstacles, PathObstacleGrid* grid);
void PathObstacleGridWrite(const PathObstacleGrid& grid, TArray<u8>* out);
bool PathObstacleGridRead(CByteReader& reader, PathObstacleGrid* grid);
bool PathObstacleGridHolds(const PathObstacleGrid& grid, const Rect4f& mapRect, Coord2f point);

struct PathSide {  // an upper or lower one
    f32 left, right, y;
};
constexpr PathSide PathUpperSide(const PathTrapezoid& trapezoid) {
    return {trapezoid.xUpperLeft, trapezoid.xUpperRight, trapezoid.yUpper};
}
constexpr PathSide PathLowerSide(const PathTrapezoid& trapezoid) {
    return {trapezoid.xLowerLeft, trapezoid.xLowerRight, trapezoid.yLower};
}

// ---- Places ----
// Points on a slanted side are inside, those on the upper and lower side aren't.
bool PathPointInTrapezoid(Coord2f point, const PathTrapezoid& trapezoid);
f32 PathTrapezoidDistanceSq(Coord2f point, const PathTrapezoid& trapezoid);
const PathTrapezoid* PathFindBufferTrapezoid(const CPath& path, const MapPoint& point);  // or the nearest one around

// ---- Routes ----
// From the start's trapezoid along the nodes that the search has linked up to the target's.
u32 PathFunnel(CPath& path, const PathPoint& start, const PathPoint& target, std::span<PathPoint> points);

// Clears the tiles that the ground covers; the origin is the upper left corner.
void PathRasterizeTileMap(const CPath& path, Coord2f origin, Coord2u tileDims, std::span<u8> tileMap);

// ---- Messages ----
u32 PathGetMapNumber();  // of the loaded map
bool PathIsSilent();     // a run that is played back has told it before
