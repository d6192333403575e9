#pragma once
#include <algorithm>
#include <cmath>
#include <span>

#include "Pack/Art/Canvas.h"

// What gives a land its shape beside hills: ways, and places that are level.

struct WayPoint {
    Coord2f at;
    f32 height;
};
struct LevelPlace {  // made flat by those who have built there
    Coord2f at;
    f32 radius, height;
};

struct NearestOfWay {
    f32 distance = INFINITY, height = 0;
};
inline NearestOfWay FindNearestOfWay(std::span<const WayPoint> way, Coord2f at) {
    NearestOfWay nearest;
    for (u32 i = 0; i + 1 < way.size(); ++i) {
        const WayPoint &from = way[i], &to = way[i + 1];
        const Coord2f line{to.at.x - from.at.x, to.at.y - from.at.y}, off{at.x - from.at.x, at.y - from.at.y};
        const f32 part =
            std::clamp((off.x * line.x + off.y * line.y) / (line.x * line.x + line.y * line.y), 0.0f, 1.0f);
        const f32 away = Length({off.x - line.x * part, off.y - line.y * part});
        if (away < nearest.distance) nearest = {away, std::lerp(from.height, to.height, part)};
    }
    return nearest;
}

inline f32 LevelPlaces(std::span<const LevelPlace> places, Coord2f at, f32 height) {
    for (const LevelPlace& place : places)
        height = std::lerp(place.height, height,
                           Ease(place.radius, place.radius * 1.9f, Length({at.x - place.at.x, at.y - place.at.y})));
    return height;
}

// A lake is shallow as far as one can walk into it, which ends a step behind a depth of 40: nobody goes under.
inline f32 AddShallows(f32 height) {
    constexpr f32 WALKED = 80, SHELF = 200, SHELF_DEPTH = 55;
    const f32 depth = -height;
    if (depth < WALKED) return std::max(height, height / 2);
    if (depth < SHELF) return -std::lerp(WALKED / 2, SHELF_DEPTH, (depth - WALKED) / (SHELF - WALKED));
    return -SHELF_DEPTH - 1.2f * (depth - SHELF);
}
