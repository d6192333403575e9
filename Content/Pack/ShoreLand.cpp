#include <algorithm>

#include "Base/Math.h"
#include "Pack/Art/Canvas.h"
#include "Pack/Grounds.h"
#include "Pack/Map/StoredProps.h"
#include "Pack/PackMap.h"
#include "Pack/Props/Prop.h"
#include "Pack/Shore.h"

// Salters' Shore: a plain beside the lake, with a signpost beside each of its places.

namespace {

constexpr f32 WATERLINE = 700, BEACH = 300, PLAIN = 40, LAKE_BED = -120;

// Walkers don't come to the end of the map.
std::vector<Coord2i> GetBounds(Coord2f origin) {
    constexpr f32 EDGE = 300;
    std::vector<Coord2i> corners;
    for (const Coord2f turn : {Coord2f{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}})
        corners.push_back({MathRoundToInt(std::lerp(EDGE, SHORE_SIZE - EDGE, turn.x) - origin.x),
                           MathRoundToInt(std::lerp(EDGE, SHORE_SIZE - EDGE, turn.y) - origin.y)});
    return corners;
}

}  // namespace

f32 ShoreHeight(Coord2f at) {
    return std::lerp(LAKE_BED, PLAIN, Ease(WATERLINE - 2 * BEACH, WATERLINE + BEACH, at.y));
}

StoredChunk PackShoreTerrain() {
    constexpr u32 TILES = static_cast<u32>(SHORE_SIZE / XY_DIST);
    StoredTerrain land({TILES, TILES});
    const auto pointOf = [](u32 x, u32 y) {
        return Coord2f{static_cast<f32>(x) * XY_DIST, SHORE_SIZE - static_cast<f32>(y) * XY_DIST};
    };
    land.SetHeights([&](u32 x, u32 y) { return -ShoreHeight(pointOf(x, y)); });
    for (u32 i = 0; i < TILES * TILES; ++i) {
        const f32 height = ShoreHeight(pointOf(i % TILES, i / TILES));
        land.tiles[i] = height < -14 ? GROUND_LAKE_BED : height < 30 ? GROUND_SAND : GROUND_DRY_GRASS;
    }
    GroundsAddTo(land);
    GroundsSimplify(land);
    return land.Write();
}

StoredChunk PackShoreProps() {
    std::vector<StoredProp> props = {{.model = PackFileName(FILE_PROPS + PROP_LANDING),
                                      .position = {SHORE_STAGE.x, SHORE_STAGE.y - 150, 0},
                                      .angles = {0, 0, 128}}};
    props[0].outline = GetBounds({SHORE_STAGE.x, SHORE_STAGE.y - 150});  // any prop can carry them
    for (const Coord2f place : {SHORE_QUAY, SHORE_HALL, SHORE_YARD, SHORE_MINE, SHORE_PIT, SHORE_CAMP, SHORE_RING})
        props.push_back({.model = PackFileName(FILE_PROPS + PROP_SIGNPOST),
                         .position = {place.x - 130, place.y, -ShoreHeight(place)}});
    return StoreMapProps(props);
}
