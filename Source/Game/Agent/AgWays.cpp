/*
 * Gives the agents the ways of the loaded map, by turning the corners that the path search finds
 * into AgentPoints.
 */
#include <algorithm>

#include "Game/Agent/AgApi.h"
#include "Map/MapApi.h"
#include "Map/Path/PathApi.h"

namespace {

// `corners` needs room for all the points; a point's `map` becomes the plane.
u32 TakeCorners(std::span<const PathPoint> points, AgentPoint* corners) {
    for (const PathPoint& point : points)
        *corners++ = {point.x, point.y, point.map};
    return static_cast<u32>(points.size());
}

u32 FindWay(const AgentPoint& start, const AgentPoint& goal, u32 maxCorners, AgentPoint* corners) {
    constexpr f32 RANGE = 1e5f;  // longer than any way
    PathPoint points[AGENT_MAX_CORNERS];
    // With 0 corners AgentFindWay goes straight to the goal.
    if (!MapIsCreated()) return 0;
    // Limited by both the caller's room and the local array, whichever is smaller.
    const u32 count = MapFindPath({start.x, start.y, start.plane}, {goal.x, goal.y, goal.plane}, RANGE,
                                  std::span(points).first(std::min(maxCorners, AGENT_MAX_CORNERS)));
    return TakeCorners(std::span(points, count), corners);
}

u32 FindWayAlong(const AgentPoint& start, Coord2f way, u32 maxCorners, AgentPoint* corners) {
    PathPoint points[AGENT_MAX_CORNERS];
    if (!MapIsCreated()) return 0;
    const u32 count = MapFindPathAlongDirection({start.x, start.y, start.plane}, way, PATH_WALK_SLIDE,
                                                std::span(points).first(std::min(maxCorners, AGENT_MAX_CORNERS)));
    return TakeCorners(std::span(points, count), corners);
}

}  // namespace

void AgentUseMapWays() {
    // Needn't be set again for another map, as both functions ask at each call whether there is
    // one.
    g_agentWays = {FindWay, FindWayAlong};
}
