#include <gtest/gtest.h>

#include <algorithm>

#include "Map/Terrain/TrnApi.h"
#include "Map/Zones/ZnAtlas.h"
#include "Map/Zones/ZnInternal.h"
#include "Pack/Map/StoredZones.h"

namespace {

constexpr Rect4f RECT = {-3072, 0, 3072, 6144};

// Clockwise, with a notch.
const std::vector<Coord2f> s_corners = {{-900, 400}, {-900, 2600}, {300, 2500}, {500, 1500}, {1700, 2900}, {1900, 300}};

StoredChunk MakeChunk() {
    const std::vector<StoredGrowth> def = {
        {.size = 60,
         .spacing = 150,
         .density = 2,
         .variation = 0.5f,
         .plants = {{.file = u"Oak.mdl", .share = 3, .flags = 1}, {.file = u"Elm.mdl", .flags = 1}}},
        {.size = 12, .density = 2, .plants = {{.file = u"Stone.mdl", .flags = 1}}},
        {.size = 5, .density = 2, .pattern = 4, .plants = {{.file = u"Grass.mdl", .flags = 1}}},
    };
    return StoreMapZones({def}, {{.def = 1, .seed = 7, .altitude = 12, .corners = s_corners}});
}

// Against a walk around the outline.
bool IsInside(Coord2f at) {
    return MathPointInPolygon2d(at, s_corners);
}
f32 GetEdgeDistance(Coord2f at) {
    f32 nearest = 1e9f;
    for (std::size_t i = 0; i < s_corners.size(); ++i)
        nearest = std::min(nearest, MathDistSqPointSegment2d(at, s_corners[i], s_corners[(i + 1) % s_corners.size()]));
    return std::sqrt(nearest);
}

}  // namespace

TEST(ZnAtlas, HalvesBlocks) {
    const auto layOut = [](std::initializer_list<Coord2u> pictures) {
        return ZnLayOutAtlas({pictures.begin(), pictures.size()});
    };
    const ZnAtlasLayout two = layOut({{64, 64}, {64, 64}});
    EXPECT_EQ(two.dims, (Coord2u{128, 64}));
    EXPECT_EQ(two.corners, (std::vector<Coord2u>{{64, 0}, {0, 0}}));
    EXPECT_EQ(layOut({{8, 8}}).dims, (Coord2u{16, 8}));
    EXPECT_EQ(layOut({{600, 600}}).dims, (Coord2u{16, 8}));
    EXPECT_TRUE(ZnLayOutAtlas(std::vector<Coord2u>(40, {512, 512})).isFull);

    const std::vector<Coord2u> dims = {{64, 32}, {16, 16}, {128, 128}, {8, 8}, {32, 32}, {128, 64}, {16, 8}, {8, 8}};
    const ZnAtlasLayout many = ZnLayOutAtlas(dims);
    std::vector<u32> owners(many.dims.x * many.dims.y);
    for (u32 i = 0; i < dims.size(); ++i)
        for (u32 y = 0; y < dims[i].y; ++y)
            for (u32 x = 0; x < dims[i].x; ++x) {
                const Coord2u at = {many.corners[i].x + x, many.corners[i].y + y};
                ASSERT_TRUE(at.x < many.dims.x && at.y < many.dims.y);
                ASSERT_EQ(std::exchange(owners[at.y * many.dims.x + at.x], i + 1), 0u);
            }
}

TEST(Zone, KnowsItsInside) {
    Zone zone;
    zone.bsp = ZnBuildBsp(s_corners);
    std::vector<u8> coverage;
    ZnBuildCoverage(RECT, s_corners, &zone, &coverage);
    EXPECT_EQ(zone.coverageRect, (ZnCellRect{-5, 1, 11, 16}));  // 15 squares make 16
    constexpr f32 RADIUS = 30;
    for (f32 y = 0; y < 3000; y += 37)
        for (f32 x = -1500; x < 2200; x += 41) {
            const Coord2f at{x, y};
            const f32 edge = GetEdgeDistance(at);
            const u32 code = ZnGetCoverage(zone, coverage, 0, MathFloorToInt(x / XY_DIST), MathFloorToInt(y / XY_DIST));
            if (edge > 1) {
                EXPECT_NE(code, IsInside(at) ? ZN_OUTSIDE : ZN_INSIDE) << x << ' ' << y;
            }
            // Beyond a corner that points inwards the lines of the edges count, too: fewer circles fit.
            if (ZnIsCircleInside(zone, at, RADIUS)) {
                EXPECT_TRUE(IsInside(at) && edge > RADIUS - 1) << x << ' ' << y;
            }
        }
    EXPECT_TRUE(ZnIsCircleInside(zone, {-300, 1500}, RADIUS));
}

TEST(Zones, GrowTheSamePlantsEachTime) {
    const StoredChunk chunk = MakeChunk();
    TArray<u8> bloated, again;
    ASSERT_TRUE(ZnBloat(RECT, 0, chunk.data, &bloated));
    ASSERT_TRUE(ZnBloat(RECT, 0, chunk.data, &again));
    EXPECT_TRUE(std::ranges::equal(bloated, again));
    CZones* zones = ZnImport(RECT, 0, bloated.Span(), chunk.names);
    ASSERT_TRUE(zones);
    EXPECT_EQ(zones->zones[0].altitude, 12);
    CTerrain* terrain = TrnCreate(RECT, 0);
    ZnSetTerrain(*zones, terrain);

    std::vector<ZnPlacement> first, second;
    ZnGetPlacements(*zones, 1, 0, &first);
    ZnGetPlacements(*zones, 1, 0, &second);
    ASSERT_GT(first.size(), 60u);
    ASSERT_EQ(first.size(), second.size());
    std::vector<Coord2f> oaks;
    u32 neighbours = 0;
    for (std::size_t i = 0; i < first.size(); ++i) {
        const ZnPlacement& plant = first[i];
        EXPECT_EQ(plant.position, second[i].position);
        EXPECT_EQ(plant.scale, second[i].scale);
        const Coord2f at{plant.position.x, plant.position.y};
        EXPECT_TRUE(IsInside(at));
        if (std::u16string(plant.modelName) != u"Stone.mdl") {
            oaks.push_back(at);
            continue;
        }
        // They come first, and keep stones of their own cell away. Plants may stand a fifth beyond their cell.
        const auto getCell = [](const Coord2f& p, f32 side) {
            const Coord2f cell{std::floor(p.x / 768), std::floor(p.y / 768)}, within = p - cell * 768;
            return std::min(within.x, within.y) > side / 5 ? cell : Coord2f{-1, p.x};
        };
        for (const Coord2f& oak : oaks)
            if (at.x > 0 && getCell(oak, 768) == getCell(at, 192)) {
                EXPECT_GE(MathDot(oak - at, oak - at), 162.0f * 162);
                ++neighbours;
            }
    }
    EXPECT_GT(neighbours, 20u);
    ZnDestroy(zones);
    TrnFree(terrain);
}

TEST(Zones, ShowPlantsWholeFromTheFirstFrameOn) {
    const StoredChunk chunk = MakeChunk();
    TArray<u8> bloated;
    ASSERT_TRUE(ZnBloat(RECT, 0, chunk.data, &bloated));
    CZones* zones = ZnImport(RECT, 0, bloated.Span(), chunk.names);
    CTerrain* terrain = TrnCreate(RECT, 0);
    ZnSetTerrain(*zones, terrain);
    for (const f32 y : {1500.0f, 6000.0f, 1500.0f}) {  // one arrives, and jumps to and fro
        ZnUpdate(*zones, {0, y, -100}, {0, y + 100, 0});
        u32 count = 0;
        for (u32 level = 1; level < ZONE_LEVEL_COUNT; ++level) {
            const ZnCellRect window = zones->levels[level].window;
            for (i32 row = window.y0; row < window.y1; ++row)
                for (i32 column = window.x0; column < window.x1; ++column)
                    for (const ZnProp& plant : ZnGetCellProps(*zones, level, column, row)) {
                        EXPECT_EQ(plant.fade.GetOpacity(), ZnGetDistanceOpacity(*zones, plant));
                        ++count;
                    }
        }
        EXPECT_GT(count, 10u);
    }
    ZnDestroy(zones);
    TrnFree(terrain);
}

TEST(Zones, RefuseDamagedData) {
    const StoredChunk chunk = MakeChunk();
    TArray<u8> bloated;
    ASSERT_TRUE(ZnBloat(RECT, 0, chunk.data, &bloated));
    for (std::size_t size = 0; size < chunk.data.size(); ++size) {
        TArray<u8> out;
        EXPECT_FALSE(ZnBloat(RECT, 0, std::span(chunk.data).first(size), &out)) << size;
    }
    for (u32 size = 0; size < bloated.Count(); ++size)
        EXPECT_FALSE(ZnImport(RECT, 0, bloated.Span().first(size), chunk.names)) << size;
    for (u32 i = 0; i < bloated.Count(); ++i) {
        bloated[i] ^= 0x81;
        if (CZones* zones = ZnImport(RECT, 0, bloated.Span(), chunk.names)) ZnDestroy(zones);
        bloated[i] ^= 0x81;
    }
}
