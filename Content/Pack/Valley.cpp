/*
 * Shapes the height of the land at a point by laying one form over another: hills of noise, a rim
 * around them, the lake, levelled ground, the path and at last the brook. The order counts, since
 * a later form covers the earlier ones: the path keeps its own height across the levelled places,
 * and the brook cuts through the path under the bridge. Slope and woods are read from the same
 * height, and the path's distance from the same way points, so they follow a change made here.
 */
#include "Pack/Valley.h"

#include "Pack/LandShape.h"

namespace {

constexpr WayPoint s_path[] = {
    {VALLEY_LANDING, 12},
    {{6900, 4900}, 45},
    {VALLEY_HOUSES, 90},
    {{5750, 6100}, 100},
    {VALLEY_BRIDGE - VALLEY_BRIDGE_WAY, VALLEY_BRIDGE_HEIGHT},
    {VALLEY_BRIDGE + VALLEY_BRIDGE_WAY, VALLEY_BRIDGE_HEIGHT},
    {{4950, 7500}, 130},
    {{4700, 8200}, 230},
    {VALLEY_RUIN, 330},
};
// From the western lake under the bridge to the eastern one, which makes the village an island.
constexpr WayPoint s_brook[] = {{{4850, 6520}, -70}, {VALLEY_BRIDGE, -60}, {{5600, 6950}, -60}, {{5950, 6900}, -60},
                                {{6300, 6600}, -60}, {{6750, 6420}, -60},  {{7150, 6200}, -60}, {{7550, 5800}, -60}};
constexpr f32 BROOK_BED = 60, BROOK_BANK = 240;  // from its middle
constexpr LevelPlace s_places[] = {{{6330, 5480}, 560, 88}, {VALLEY_RUIN, 260, 330}};
constexpr f32 PATH_WIDTH = 250;
constexpr f32 LAKE_RADIUS = 1700, LAKE_DEPTH = 260;
constexpr f32 RIM_HEIGHT = 2000;

}  // namespace

f32 ValleyHeight(Coord2f at) {
    f32 height = 110, size = 2600, amplitude = 500;
    // The five amplitudes, 500 down to 31.25, sum to about 969, so the hills stay within 485 of
    // 110.
    for (u32 octave = 0; octave < 5; ++octave, size /= 2.1f, amplitude /= 2)
        height += (Noise(at.x / size, at.y / size, 40 + octave) - 0.5f) * amplitude;
    const f32 fromMiddle = Length({at.x - VALLEY_SIZE / 2, at.y - VALLEY_SIZE / 2});
    height += Ease(3600, 7600, fromMiddle) * RIM_HEIGHT * (0.55f + 0.9f * Noise(at.x / 1900, at.y / 1900, 50));
    const f32 fromLake = Length({at.x - VALLEY_LAKE.x, (at.y - VALLEY_LAKE.y) * 1.25f}) *
                         (0.85f + 0.3f * Noise(at.x / 900, at.y / 900, 51));
    const f32 lake = Ease(LAKE_RADIUS, LAKE_RADIUS * 0.55f, fromLake);
    height = AddShallows(std::lerp(height, -LAKE_DEPTH, lake));
    height = LevelPlaces(s_places, at, height);
    const NearestOfWay path = FindNearestOfWay(s_path, at), brook = FindNearestOfWay(s_brook, at);
    height = std::lerp(path.height, height, Ease(PATH_WIDTH / 2, PATH_WIDTH * 2.2f, path.distance));
    const f32 bank = BROOK_BANK * (1 + 0.7f * Ease(200, 700, path.distance));  // steeper where the bridge spans it
    // The minimum lets the brook cut into the land but not raise it: no dam stands where it runs
    // into deeper water.
    return std::min(height, std::lerp(brook.height, height, Ease(BROOK_BED, bank, brook.distance)));
}

f32 ValleySlope(Coord2f at) {
    constexpr f32 STEP = 48;
    return Length({ValleyHeight({at.x + STEP, at.y}) - ValleyHeight({at.x - STEP, at.y}),
                   ValleyHeight({at.x, at.y + STEP}) - ValleyHeight({at.x, at.y - STEP})}) /
           (2 * STEP);
}

f32 ValleyPathDistance(Coord2f at) {
    return FindNearestOfWay(s_path, at).distance;
}

bool ValleyIsWooded(Coord2f at) {
    // Noise adds up to 500: away from the path, ground above 640 is wooded throughout and ground
    // below 140 nowhere.
    return ValleyHeight(at) + 500 * Noise(at.x / 800, at.y / 800, 81) > 640 && ValleyPathDistance(at) > 700;
}
