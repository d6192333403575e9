/*
 * Checks the chunked terrain mesh as the viewer moves and settings change. TrnUpdateView spreads
 * its work over many calls, so the tests either call Finish to let it all complete or look at the
 * state right after one call. ExpectNoCracks then collects the triangles of all chunks and proves
 * that they cover the land without gaps. Other tests look at the numbering of points and tiles in
 * one chunk and at queries for the displayed ground. The texture quality outlives a terrain, so
 * tests that change it set it back to 2.
 */
#include <gtest/gtest.h>

#include <map>

#include "Graphics/Picture.h"
#include "Map/TerrainLand.h"

namespace {

// Repeats the update from the same viewpoint until no task, no wanted rescan and nothing to
// install is left. All three count, since finishing one may bring about another.
void Finish(CTerrain& terrain) {
    while (!terrain.tasks.IsEmpty() || terrain.update.isRescanWanted || !terrain.update.install.empty())
        TrnUpdateView(terrain, terrain.update.viewer, {}, true);
}

// Each side of a triangle is that of one other, too, unless it lies on the edge of the land.
void ExpectNoCracks(const CTerrain& terrain) {
    using Point = std::pair<i32, i32>;
    std::map<std::pair<Point, Point>, u32> sides;
    i32 doubledArea = 0;
    for (const auto& chunk : terrain.chunks) {
        // Chunk coordinates become those of the whole land, so that points on a common border
        // compare equal.
        const i32 x0 = static_cast<i32>(chunk->coord.x * 32), y0 = static_cast<i32>(chunk->coord.y * 32);
        for (const u16 leaf : chunk->mesh.Leaves())
            chunk->mesh.ForTriangles(
                leaf, [](const TrnTriangle&) { return true; },
                [&](const TrnTriangle& t) {
                    const Point corners[] = {
                        {x0 + t.apex.x, y0 + t.apex.y}, {x0 + t.h0.x, y0 + t.h0.y}, {x0 + t.h1.x, y0 + t.h1.y}};
                    for (u32 i = 0; i < 3; ++i)
                        ++sides[std::minmax(corners[i], corners[(i + 1) % 3])];
                    // Adds twice the signed area, which stays a whole number. A triangle wound the
                    // other way would be subtracted, so the total reveals overturned ones as well
                    // as holes.
                    doubledArea +=
                        (t.h0.x - t.apex.x) * (t.h1.y - t.apex.y) - (t.h1.x - t.apex.x) * (t.h0.y - t.apex.y);
                });
    }
    EXPECT_EQ(doubledArea, static_cast<i32>(2 * terrain.dims.x * terrain.dims.y));
    u32 cracks = 0;
    for (const auto& [side, count] : sides) {
        const auto [a, b] = side;
        const auto isOnEdge = [](i32 p, i32 q, u32 size) { return p == q && (p == 0 || p == static_cast<i32>(size)); };
        const bool isBorder =
            isOnEdge(a.first, b.first, terrain.dims.x) || isOnEdge(a.second, b.second, terrain.dims.y);
        // A side inside the land belongs to two triangles. If one chunk splits a side that its
        // neighbour leaves whole, the long side and both halves are counted once each, making
        // three cracks.
        cracks += count != (isBorder ? 1 : 2);
    }
    EXPECT_EQ(cracks, 0u);
}

}  // namespace

TEST(TerrainLod, PointsAreNumberedFromTheCornersIn) {
    const TrnPoint first[] = {{0, 32}, {0, 0}, {32, 0}, {32, 32}, {16, 16}, {0, 16}, {16, 0}, {32, 16}, {16, 32},
                              {8, 24}, {8, 8}, {24, 8}, {24, 24}, {0, 24},  {8, 16}, {0, 8},  {8, 0}};
    // A chunk of 32 tiles has 33 points along each side, hence the row length.
    for (u32 i = 0; i < arrsize(first); ++i)
        EXPECT_EQ(g_trnVertexNumbers[first[i].y * 33 + first[i].x], i);

    TrnChunkMesh mesh;
    mesh.Build({});
    TArray<u16> indices;
    mesh.MakeIndices(&indices);
    // Without any split there are two triangles, which share the diagonal from point 0 to point 2.
    EXPECT_TRUE(std::ranges::equal(indices, std::array<u16, 6>{1, 2, 0, 3, 0, 2}));

    TrnBoxSet all;
    all.SplitAll();
    mesh.Build(all);
    mesh.MakeIndices(&indices);
    // 32 * 32 tiles with two triangles of three indices each.
    EXPECT_EQ(indices.Count(), 6144u);
    ASSERT_EQ(mesh.Leaves().size(), 1024u);
    // Along a closed curve from tile to tile.
    const TrnPoint start[] = {{0, 15}, {1, 15}, {1, 14}, {0, 14}, {0, 13}};
    for (u32 i = 0; i < 1024; ++i) {
        // The modulo compares the last leaf with the first, so the curve has to close.
        const TrnBox &box = g_trnBoxes[mesh.Leaves()[i]], &next = g_trnBoxes[mesh.Leaves()[(i + 1) % 1024]];
        if (i < arrsize(start)) {
            EXPECT_EQ((TrnPoint{box.x, box.y}), start[i]);
        }
        EXPECT_EQ(std::abs(box.x - next.x) + std::abs(box.y - next.y), 1);
    }
}

TEST(TerrainLod, NeighboursFitWhereverTheViewerGoes) {
    const CPictureDevice device({64, 64});
    const Land land = LoadLand(MakeHills({192, 160}));
    ASSERT_TRUE(land);
    TrnPrefsSetTexQuality(0);
    TrnPrefsApply(*land);
    u32 fewest = 0xFFFFFFFF, most = 0;
    for (const Coord2f at :
         {Coord2f{0, 0}, {1600, 300}, {3300, 300}, {-8000, 2000}, {-7500, -9000}, {14000, 0}, {100, 50}}) {
        TrnUpdateView(*land, {at.x, at.y, -900}, {}, true);
        Finish(*land);
        ExpectNoCracks(*land);
        u32 triangles = 0;
        for (const auto& chunk : land->chunks)
            chunk->mesh.MakeIndices(&chunk->indices), triangles += chunk->indices.Count() / 3;
        fewest = std::min(fewest, triangles);
        most = std::max(most, triangles);
    }
    // Guards against a mesh that has no cracks merely because its detail never changes.
    EXPECT_LT(fewest, most / 4);
    TrnPrefsSetTexQuality(2);
}

// Whatever is interrupted by whatever.
TEST(TerrainLod, WorkGoesOnInSmallSteps) {
    const CPictureDevice device({64, 64});
    const Land land = LoadLand(MakeHills({320, 320}));
    TrnSetRange(*land, 9000);
    // A fixed seed makes each run take the same course, so a failure can be repeated.
    CRandom random(7);
    Coord3f viewer = {0, 0, -900};
    for (u32 frame = 0; frame < 1500; ++frame) {
        const auto chance = [&](u32 one) { return random.NextInt() % one == 0; };
        viewer = viewer + Coord3f{random.Float() * 300 - 150, random.Float() * 300 - 120, 0};
        // A jump may end beyond the land, which reaches 15360 units, and leaves the work for the
        // old place unfinished.
        if (chance(100)) viewer = {random.Float() * 40000 - 20000, random.Float() * 40000 - 20000, -900};
        // In about one of five frames the last argument is false, which asks for missing models at
        // once instead of in small steps.
        TrnUpdateView(*land, viewer, {}, !chance(5));
        if (chance(150)) {
            TrnPrefsSetTexQuality(random.NextInt() % 5);
            TrnPrefsApply(*land);
        }
        if (chance(150)) TrnTexSetSunElevation(*land, random.Float());
        if (chance(40)) TrnSetLodScale(land.get(), random.Float() * 4);
        f32 altitude;
        if (chance(40)) TrnQueryAltitudeLod(*land, {viewer.x + 3000, viewer.y, 100}, &altitude);
    }
    TrnPrefsSetTexQuality(2);
    TrnPrefsApply(*land);
    TrnSetLodScale(land.get(), 1);
    // From x = 20000 the farthest corner is about 38600 units away, so this range takes in the
    // whole land and each chunk must exist for the checks below.
    TrnSetRange(*land, 40000);
    for (const f32 x : {20000.0f, 0.0f}) {
        TrnUpdateView(*land, {x, 0, -900}, {}, true);
        Finish(*land);
    }
    ExpectNoCracks(*land);
    for (const auto& chunk : land->chunks)
        EXPECT_TRUE(chunk->model && !chunk->newGeoset && !chunk->newMaterial);
}

TEST(TerrainLod, IsThereAtOnceAfterAJump) {
    const CPictureDevice device({64, 64});
    const Land land = LoadLand(MakeHills({384, 384}));
    TrnPrefsSetTexQuality(0);
    TrnPrefsApply(*land);
    TrnSetRange(*land, 9000);
    TrnSetLodScale(land.get(), 10);  // as fine as it gets
    // The places are 30000 units apart with a range of 9000, so the two views have no ground in
    // common and nothing near the second can be ready beforehand.
    for (const f32 x : {-15000.0f, 15000.0f}) {
        TrnUpdateView(*land, {x, 0, -900}, {}, false);
        u32 missing = 0;
        for (const auto& chunk : land->chunks)
            missing += chunk && !chunk->model;
        EXPECT_EQ(missing, 0u);
    }
    TrnSetLodScale(land.get(), 1);
    TrnPrefsSetTexQuality(2);
}

TEST(TerrainLod, DetailGoesWithTheQuality) {
    const CPictureDevice device({64, 64});
    const Land land = LoadLand(MakeHills({320, 320}));
    Coord3f viewer = {0, 0, -900};
    for (const f32 step : {0.0f, 12.0f}) {  // just beyond a border
        viewer.x += step;
        TrnUpdateView(*land, viewer, {}, true);
    }
    // Finish hasn't run yet, so work begun at the earlier quality may still be pending and must
    // not bring detailed models back.
    TrnPrefsSetTexQuality(1);
    TrnPrefsApply(*land);
    Finish(*land);
    for (const auto& chunk : land->chunks)
        EXPECT_FALSE(chunk && chunk->Has(CHUNK_FLAG_MODEL_DETAILED));
    TrnPrefsSetTexQuality(2);
}

TEST(TerrainLod, TheDisplayedGroundIsAskedFor) {
    const CPictureDevice device({64, 64});
    const Land land = LoadLand(MakeHills());
    TrnUpdateView(*land, {0, 0, -900}, {}, true);
    f32 displayed, exact;
    for (const Coord2f at : {Coord2f{10, 20}, {-3100, 900}, {5000, -5000}}) {
        ASSERT_TRUE(TrnQueryAltitudeLod(*land, {at.x, at.y, 0}, &displayed));
        ASSERT_TRUE(TrnQueryAltitude(*land, {at.x, at.y, 0}, &exact, nullptr));
        EXPECT_NEAR(displayed, exact, 30);  // far ones are coarse
    }
    TArray<Coord3f> profile;
    // The profile follows the displayed mesh from one end to the other: x never falls, and each
    // point lies on the ground that TrnQueryAltitudeLod reports.
    ASSERT_TRUE(TrnQueryLineVertices(*land, {-500, 100}, {700, -900}, &profile));
    ASSERT_GT(profile.Count(), 20u);
    EXPECT_NEAR(profile[0].x, -500, 0.2f);
    EXPECT_NEAR(profile.Top()->x, 700, 0.2f);
    for (u32 i = 0; i < profile.Count(); ++i) {
        const Coord3f& point = profile[i];
        ASSERT_TRUE(TrnQueryAltitudeLod(*land, {point.x, point.y, 0}, &displayed));
        EXPECT_NEAR(point.z, displayed, 0.5f);
        if (i) {
            EXPECT_GE(point.x, profile[i - 1].x);
        }
    }

    HGrGeoset geoset;
    // The result tells whether the geoset was replaced, and the signature remembers what it was
    // made for. So repeating the circle gives false, while the quad replaces it.
    u32 signature = 0;
    EXPECT_TRUE(TrnQueryGeosetCircle(*land, {100, 100, 60}, &geoset, &signature));
    EXPECT_TRUE(geoset);
    EXPECT_FALSE(TrnQueryGeosetCircle(*land, {100, 100, 60}, &geoset, &signature));
    const Coord2f quad[4] = {{0, 0}, {200, 0}, {200, 200}, {0, 200}};
    EXPECT_TRUE(TrnQueryGeosetQuad(*land, quad, &geoset, &signature));
    // This circle lies far outside the land: that counts as a change too, and leaves the geoset
    // empty.
    EXPECT_TRUE(TrnQueryGeosetCircle(*land, {90000, 0, 60}, &geoset, &signature));
    EXPECT_FALSE(geoset);
}
