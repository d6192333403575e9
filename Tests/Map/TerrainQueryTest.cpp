#include <gtest/gtest.h>

#include <cmath>

#include "Base/Time.h"
#include "Map/TerrainLand.h"

namespace {

constexpr f32 STORED = 5;  // as far as a stored height may be off, and a surface of flat triangles from a round one

}  // namespace

TEST(TerrainQuery, AltitudeFollowsTheHills) {
    const Land land = LoadLand(MakeHills());
    ASSERT_TRUE(land);
    CRandom random(1);
    for (u32 i = 0; i < 500; ++i) {
        const f32 x = (random.Float() - 0.5f) * 12000, y = (random.Float() - 0.5f) * 12000;
        f32 altitude;
        Coord3f normal, pointNormal;
        ASSERT_TRUE(TrnQueryAltitude(*land, {x, y, 0}, &altitude, &normal));
        EXPECT_NEAR(altitude, GetHillZ(x, y), STORED) << x << ' ' << y;
        const Coord3f up = MathNormalize(Coord3f{(GetHillZ(x + 50, y) - GetHillZ(x - 50, y)) / 100,
                                                 (GetHillZ(x, y + 50) - GetHillZ(x, y - 50)) / 100, -1});
        TrnQueryNormalAtPoint(*land, {x, y}, &pointNormal);
        Coord3f wideNormal;
        TrnQueryNormal(*land, {x, y, 150}, &wideNormal);
        for (const Coord3f& n : {normal, pointNormal, wideNormal})
            EXPECT_GT(MathDot(n, up), 0.99f);
    }
    f32 altitude = 1;
    EXPECT_FALSE(TrnQueryAltitude(*land, {7000, 0, 50}, &altitude, nullptr));
    EXPECT_FALSE(TrnQueryAltitude(*land, {NAN, 0, 50}, &altitude, nullptr));
    EXPECT_EQ(altitude, 0);
}

TEST(TerrainQuery, AltitudeIsThatOfTheHighestPointInTheDisc) {
    StoredTerrain stored({64, 64});
    stored.SetHeights([](u32 x, u32 y) { return x == 20 && y == 30 ? -96.0f : 0.0f; });  // a pyramid
    const Land land = LoadLand(stored);
    const Coord2f peak = {-3072 + 20 * 96, 3072 - 30 * 96};
    struct {
        f32 away, radius, altitude;
    } cases[] = {{0, 1, -96}, {48, 1, -49}, {48, 47, -95}, {48, 60, -96}, {300, 20, 0}, {300, 250, -46}};
    for (const auto& c : cases) {
        f32 altitude;
        EXPECT_TRUE(TrnQueryAltitude(*land, {peak.x + c.away, peak.y, c.radius}, &altitude, nullptr));
        EXPECT_NEAR(altitude, c.altitude, 2) << c.away << ' ' << c.radius;
    }
}

TEST(TerrainQuery, RaysHitTheGroundFromAbove) {
    const Land land = LoadLand(MakeHills());
    CRandom random(2);
    u32 hits = 0;
    for (u32 i = 0; i < 500; ++i) {
        const auto point = [&](f32 z) {
            return Coord3f{(random.Float() - 0.5f) * 12000, (random.Float() - 0.5f) * 12000, z};
        };
        const Coord3f from = point(-900), along = MathNormalize(point(0) - from);
        f32 distance = 100000;
        ASSERT_TRUE(TrnQueryIntersect(*land, from, along, &distance));
        const Coord3f hit = from + along * distance;
        f32 altitude;
        TrnQueryAltitude(*land, {hit.x, hit.y, 0}, &altitude, nullptr);
        EXPECT_NEAR(hit.z, altitude, 2);
        // Nothing is in the way before the hit.
        for (f32 t = 0; t < distance - 50; t += 40) {
            const Coord3f at = from + along * t;
            ASSERT_LT(at.z, GetHillZ(at.x, at.y) + STORED);
        }
        // From below the ground is open.
        f32 fraction;
        hits += TrnQuerySegment(*land, {hit.x, hit.y, 0}, {hit.x, hit.y, -2000}, &fraction);
    }
    EXPECT_EQ(hits, 0u);
    f32 distance = 100;
    EXPECT_FALSE(TrnQueryIntersect(*land, {0, 0, -900}, {0, 0, 1}, &distance));
    EXPECT_EQ(distance, 100);
    distance = 1e9f;  // further than anyone looks
    EXPECT_FALSE(TrnQueryIntersect(*land, {0, 0, -41000}, {0, 0, 1}, &distance));
    EXPECT_FALSE(TrnQueryIntersect(*land, {0, 0, NAN}, {0, 0, 1}, &distance));
}

TEST(TerrainQuery, TheFloorStopsWhatFallsBelowZero) {
    StoredTerrain stored({64, 64});
    stored.SetHeights([](u32 x, u32) { return x < 32 ? 50.0f : -50.0f; });
    const Land land = LoadLand(stored, MAP_PARAMS_FLAG_FLOOR);
    f32 altitude;
    Coord3f normal;
    EXPECT_TRUE(TrnQueryAltitude(*land, {-1000, 0, 0}, &altitude, &normal));
    EXPECT_EQ(altitude, 0);
    EXPECT_EQ(normal, (Coord3f{0, 0, -1}));
    EXPECT_TRUE(TrnQueryAltitude(*land, {1000, 0, 0}, &altitude, &normal));
    EXPECT_NEAR(altitude, -50, 1);
    for (const auto& [x, expected] : {std::pair(-1000.0f, 100.0f), {1000.0f, 50.0f}}) {
        f32 distance = 1000;
        EXPECT_TRUE(TrnQueryIntersect(*land, {x, 0, -100}, {0, 0, 1}, &distance));
        EXPECT_NEAR(distance, expected, 1);
    }
}

TEST(TerrainQuery, VerticesLieEvery96Units) {
    const Land land(TrnCreate({0, 0, 97 * 96, 3073}, 0));
    EXPECT_EQ(TrnGetDims(*land), (Coord2u{128, 32}));
    const f32 top = 3073;
    Coord2u vertex;
    EXPECT_TRUE(TrnQueryVertex(*land, {-47, top}, &vertex));
    EXPECT_EQ(vertex, (Coord2u{0, 0}));
    EXPECT_FALSE(TrnQueryVertex(*land, {-49, top}, &vertex));
    EXPECT_TRUE(TrnQueryVertex(*land, {300, top - 100}, &vertex));
    EXPECT_EQ(vertex, (Coord2u{3, 1}));

    const Land square(TrnCreate({0, 0, 6144, 6144}, 0));
    MapCellRect rect;
    Coord2u centre, size;
    EXPECT_TRUE(TrnQueryVertexRect(*square, {910, 5100, 1110, 5300}, 1, &rect, &centre, &size));
    EXPECT_EQ(centre, (Coord2u{11, 10}));  // (1056, 5184)
    EXPECT_EQ(rect, (MapCellRect{10, 9, 13, 12}));
    EXPECT_EQ(size, (Coord2u{3, 3}));
    EXPECT_TRUE(TrnQueryVertexRect(*square, {910, 5100, 1110, 5300}, 8, &rect, nullptr, nullptr));
    EXPECT_EQ(rect, (MapCellRect{8, 8, 16, 16}));
    EXPECT_FALSE(TrnQueryVertexRect(*square, {-500, 0, -300, 100}, 1, &rect, nullptr, nullptr));
}
