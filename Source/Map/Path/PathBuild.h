#pragma once
#include <deque>
#include <vector>

#include "Map/MapTypes.h"
#include "Map/MsProgress.h"

// Builds path maps from the lines around what one can walk on. It counts in f64; the result has f32.

constexpr f64 PATH_EPS = 0.01;

struct PathVector {
    f64 x = 0, y = 0;
    bool operator==(const PathVector&) const = default;
};
constexpr PathVector operator+(PathVector a, PathVector b) {
    return {a.x + b.x, a.y + b.y};
}
constexpr PathVector operator-(PathVector a, PathVector b) {
    return {a.x - b.x, a.y - b.y};
}
constexpr PathVector operator*(PathVector a, f64 scale) {
    return {a.x * scale, a.y * scale};
}
constexpr f64 PathCross(PathVector a, PathVector b) {
    return a.x * b.y - a.y * b.x;
}

// Leads downwards, or to the left when it is level. Segments, portals and start points come by path map.
constexpr u16 PATH_SEGMENT_NO_PORTAL = 0xFFFF;
struct PathSegment {
    PathVector start, end, vector;
    u16 map = 0;
    u16 portal = PATH_SEGMENT_NO_PORTAL;  // among those of its path map
};
PathSegment PathSegmentMake(PathVector a, PathVector b, u16 map, u16 portal);  // a and b in any order

struct PathGround {
    MapParams params;
    Coord2u size;              // in heights, 96 units apart
    std::vector<f32> heights;  // row by row, from the upper left corner
};
// Appends the outline of the ground that one can reach from the start points, and shuffles all segments. Portal points
// come in pairs.
void PathFlood(const PathGround& ground, std::span<const Coord2f> startPoints, std::span<const Coord2f> portalPoints,
               std::vector<PathSegment>* segments);

struct PathBuildPortal {
    u16 map, targetMap;
    u16 number;  // the same on both sides
    u8 flags;
};
struct PathStartPoint {
    PathVector point;
    u16 map;
};

// Tells where each new segment of a path map has to be cut: where it crosses earlier ones or meets their ends.
class CPathBsp {
public:
    struct Cut {
        f64 t;                   // of the segment's vector
        bool isVertex;           // that no earlier segment has
        bool isCovered = false;  // from here to the next cut, by earlier segments
    };
    // In ascending order; none for a segment that lies on earlier ones.
    void Insert(const PathSegment& segment, std::vector<Cut>* cuts);

private:
    struct Node {
        PathVector start, end, vector;
        Node* children[2] = {};  // where cross products are negative, and positive
    };
    struct Range {
        f64 lo, hi;
    };
    void AddRange(f64 lo, f64 hi);

    std::deque<Node> m_nodes;
    Node* m_root = nullptr;
    std::vector<Range> m_covered;  // by earlier segments; in ascending order, and apart
    std::vector<Node*> m_stack;
    std::vector<Node**> m_emptySlots;
};

// Appends the stored form of all path maps. False, with a message, when one can't be built.
bool PathBuildMaps(std::span<const PathSegment> segments, std::span<const PathBuildPortal> portals,
                   std::span<const PathStartPoint> startPoints, u32 neededMaps, CMsProgress& progress, TArray<u8>* out);
