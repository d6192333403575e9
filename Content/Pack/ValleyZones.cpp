/*
 * Describes which plants grow on the two maps and how densely. PlantLand builds two lists of
 * growths, woods and meadows, and lays a zone of each over the whole rectangle it is given, so
 * both maps get the same plants. The plants of the woods all carry ZN_PLACE_ON_RICH and those of
 * the meadows don't, which tells the two zones apart although they cover the same land.
 */
#include "Map/Zones/ZnInternal.h"
#include "Pack/Map/StoredZones.h"
#include "Pack/PackMap.h"
#include "Pack/Props/Prop.h"
#include "Pack/Shore.h"

// Meadows with flowers, stones and bushes, and woods on the slopes around them. The trees of the meadows are props,
// which cast shadows.

static StoredChunk PlantLand(const Rect4f& rect) {
    const auto plant = [](EProp prop, f32 share, u32 flags = 0) {
        return StoredPlant{
            .file = PackFileName(FILE_PROPS + prop), .share = share, .flags = flags, .picture = {128, 128}};
    };
    constexpr u32 FLAT = ZN_PLACE_ON_FLAT, WOODS = ZN_PLACE_ON_RICH;
    // Shares count within one growth: pines at 3 and birches at 1 make three pines to a birch.
    const std::vector<StoredGrowth> woods = {
        {.size = 32,
         .spacing = 70,
         .density = 0.95f,
         .variation = 0.25f,
         .pattern = 1,
         .plants = {plant(PROP_PINE, 3, WOODS), plant(PROP_BIRCH, 1, WOODS | FLAT)}},
        {.size = 60,
         .spacing = 130,
         .density = 1.6f,
         .variation = 0.35f,
         .plants = {plant(PROP_OAK, 1, WOODS | FLAT), plant(PROP_PINE, 2, WOODS)}},
    };
    const std::vector<StoredGrowth> meadows = {
        {.size = 18,
         .spacing = 30,
         .density = 0.035f,
         .variation = 0.3f,
         .pattern = 1,
         .plants = {plant(PROP_BUSH, 1, FLAT)}},
        {.size = 14,
         .spacing = 18,
         .density = 0.03f,
         .variation = 0.5f,
         .plants = {plant(PROP_STONE, 1, ZN_PLACE_TILTED)}},
        {.size = 8,
         .density = 0.7f,
         .pattern = 3,
         .plants = {plant(PROP_DAISIES, 3, ZN_PLACE_LEANING), plant(PROP_POPPIES, 2, ZN_PLACE_LEANING)}},
        {.size = 8,
         .density = 3,
         .pattern = 1,
         .plants = {plant(PROP_GRASS, 5, ZN_PLACE_TILTED), plant(PROP_TALL_GRASS, 1, ZN_PLACE_TILTED)}},
        {.size = 8, .density = 1, .plants = {plant(PROP_GRASS, 1, ZN_PLACE_TILTED)}},
    };
    const auto [left, bottom, right, top] = rect;
    // The corners go round the rectangle in order; with two of them swapped the outline would
    // cross itself.
    const std::vector<Coord2f> everywhere = {{left, bottom}, {left, top}, {right, top}, {right, bottom}};
    // def counts from 1: 1 is woods and 2 is meadows, so the order of the first list matters.
    return StoreMapZones({woods, meadows}, {{.def = 1, .seed = 11, .corners = everywhere},
                                            {.def = 2, .seed = 23, .corners = everywhere}});
}

StoredChunk PackValleyZones() {
    PackCover();
    return PlantLand(VALLEY_RECT);
}
StoredChunk PackShoreZones() {
    return PlantLand(SHORE_RECT);
}
