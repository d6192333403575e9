#include "Pack/Valley.h"

#include <algorithm>
#include <cmath>

#include "Pack/Art/Canvas.h"

namespace {

struct PathPoint {
    Coord2f at;
    f32 height;
};
constexpr PathPoint s_path[] = {
    {VALLEY_LANDING, 12}, {{6900, 4900}, 45},  {VALLEY_HOUSES, 90}, {{5750, 6100}, 100},
    {VALLEY_BRIDGE, 70},  {{4950, 7500}, 130}, {{4700, 8200}, 230}, {VALLEY_RUIN, 330},
};
struct LevelPlace {  // made flat by those who have built there
    Coord2f at;
    f32 radius, height;
};
constexpr LevelPlace s_places[] = {{{6330, 5480}, 560, 88}, {VALLEY_RUIN, 260, 330}};
constexpr f32 PATH_WIDTH = 250;
constexpr Coord2f LAKE{8500, 3700};
constexpr f32 LAKE_RADIUS = 1700, LAKE_DEPTH = 260;
constexpr f32 RIM_HEIGHT = 2000;

// The nearest point of the path: how far it is, and how high.
void FindPath(Coord2f at, f32* distance, f32* height) {
    *distance = 1e9f;
    for (u32 i = 0; i + 1 < arrsize(s_path); ++i) {
        const PathPoint &from = s_path[i], &to = s_path[i + 1];
        const Coord2f line{to.at.x - from.at.x, to.at.y - from.at.y}, way{at.x - from.at.x, at.y - from.at.y};
        const f32 part =
            std::clamp((way.x * line.x + way.y * line.y) / (line.x * line.x + line.y * line.y), 0.0f, 1.0f);
        const f32 away = Length({way.x - line.x * part, way.y - line.y * part});
        if (away >= *distance) continue;
        *distance = away;
        *height = std::lerp(from.height, to.height, part);
    }
}

}  // namespace

f32 ValleyHeight(Coord2f at) {
    f32 height = 110, size = 2600, amplitude = 500;
    for (u32 octave = 0; octave < 5; ++octave, size /= 2.1f, amplitude /= 2)
        height += (Noise(at.x / size, at.y / size, 40 + octave) - 0.5f) * amplitude;
    const f32 fromMiddle = Length({at.x - VALLEY_SIZE / 2, at.y - VALLEY_SIZE / 2});
    height += Ease(3600, 7600, fromMiddle) * RIM_HEIGHT * (0.55f + 0.9f * Noise(at.x / 1900, at.y / 1900, 50));
    const f32 fromLake =
        Length({at.x - LAKE.x, (at.y - LAKE.y) * 1.25f}) * (0.85f + 0.3f * Noise(at.x / 900, at.y / 900, 51));
    const f32 lake = Ease(LAKE_RADIUS, LAKE_RADIUS * 0.55f, fromLake);
    height = std::lerp(height, -LAKE_DEPTH, lake);
    for (const LevelPlace& place : s_places)
        height = std::lerp(place.height, height,
                           Ease(place.radius, place.radius * 1.9f, Length({at.x - place.at.x, at.y - place.at.y})));
    f32 distance, pathHeight;
    FindPath(at, &distance, &pathHeight);
    return std::lerp(pathHeight, height, Ease(PATH_WIDTH / 2, PATH_WIDTH * 2.2f, distance));
}

f32 ValleyPathDistance(Coord2f at) {
    f32 distance, height;
    FindPath(at, &distance, &height);
    return distance;
}
