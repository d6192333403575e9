/*
 * Loads a path map from raw bytes and, if that succeeds, runs goal searches, directed walks, point
 * tests and obstacle queries from five fixed points before destroying it.
 */
#include "Map/Path/PathApi.h"

// Path maps as they are loaded: whatever is accepted can be asked for places, routes, walks and obstacles.

extern "C" int LLVMFuzzerTestOneInput(const u8* data, std::size_t bytes) {
    constexpr Rect4f RECT = {0, 0, 1000, 1000};
    CMsProgress progress;
    CPath* const path = PathLoad({}, {data, bytes}, progress);
    if (!path) return 0;
    constexpr MapPoint POINTS[] = {{100, 100, 0}, {900, 150, 0}, {300, 760, 0}, {500, 750, 1}, {500, 500, 0}};
    PathPoint points[32];
    for (const MapPoint& from : POINTS) {
        // The targets are the same five points, so searches from a point to itself are among the
        // 25.
        for (const MapPoint& to : POINTS)
            PathFindGoal(*path, from, to, 10000, points);
        // The two slanted directions have length 1 as well: 0.36 + 0.64 = 1.
        for (const Coord2f direction : {Coord2f{1, 0}, Coord2f{-0.6f, 0.8f}, Coord2f{0.8f, -0.6f}})
            for (const u32 mode : {PATH_WALK_SLIDE, PATH_WALK_STRAIGHT})
                PathFindDirection(*path, from, direction, 900, mode, points);
        PathIsPointFree(*path, RECT, from);
        Coord2f center;
        f32 radius;
        PathQueryObstacle(*path, RECT, {from.x, from.y}, {1, 1}, 10, RECT, &center, &radius);
    }
    PathDestroy(path);
    return 0;
}
