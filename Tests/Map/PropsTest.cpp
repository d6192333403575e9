/*
 * Sends three placed props through the stored form, the bloating step and the import, then
 * compares what export, plane lookup, collision and visibility give back. The same chunk is then
 * cut short, robbed of names and altered bit by bit, and the loaders must refuse it or deliver
 * props with a plausible scale. The last test needs no loading: it feeds a hand-made outline
 * straight to the collision builder, twice, to see how numbers shift from one instance to the
 * next.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "Map/MapVis.h"
#include "Map/Props/PrInternal.h"
#include "Pack/Map/StoredProps.h"

namespace {

constexpr Rect4f RECT = {0, 0, 6144, 6144};

// Loose files without collision data: one walks through these models.
const StoredProp s_stored[] = {
    {.model = u"House.mdl", .position = {100, 200, -30}, .angles = {0, 0, 64}, .planeKey = 7},
    {.model = u"Tree.mdl",
     .position = {3000, 3000, 0},
     .flags = PROP_ALWAYS_VISIBLE,
     .outline = {{-10, 5}, {10, 5}, {0, -9}}},
    {.model = u"House.mdl",
     .position = {5000, 200, 0},
     .angles = {0, 64, 0},
     .flags = PROP_PLANE_IS_ORDINARY,
     .planeKey = 9,
     .texture = u"Red.tga"},
};

// Chains both loading steps and gives null when the first one fails. The caller keeps the bloated
// bytes, which the damage test alters afterwards, and must pass the result to PrDestroy.
CProps* Load(const StoredChunk& chunk, TArray<u8>* bloated) {
    CMsProgress progress;
    return PrDataBloat(chunk.data, chunk.names, progress, bloated)
               ? PrDataImport(RECT, bloated->Span(), chunk.names, true)
               : nullptr;
}

void ExpectNear(const Coord3f& a, const Coord3f& b) {
    const Coord3f way = a - b;
    EXPECT_LT(MathLength(way), 1e-5f) << a.x << ' ' << a.y << ' ' << a.z;
}

}  // namespace

TEST(Props, StandWhereTheyWerePlaced) {
    const StoredChunk chunk = StoreMapProps(s_stored);
    TArray<u8> bloated;
    CProps* props = Load(chunk, &bloated);
    ASSERT_TRUE(props);
    std::vector<PrExportRecord> records;
    PrExport(*props, &records);
    ASSERT_EQ(records.size(), 3u);
    EXPECT_EQ(std::u16string(records[2].modelName), u"House.mdl");
    EXPECT_EQ(records[0].position, (Coord3f{100, 200, -30}));
    EXPECT_NEAR(records[0].scale, 1, 0.005f);
    // An angle of 64 is a quarter turn, 256 being the whole: it takes forward from {0, 1, 0}, as
    // seen on the unrotated tree, to {1, 0, 0}. Up is negative z.
    ExpectNear(records[0].forward, {1, 0, 0});
    ExpectNear(records[0].up, {0, 0, -1});
    ExpectNear(records[1].forward, {0, 1, 0});
    ExpectNear(records[2].up, {-1, 0, 0});

    EXPECT_EQ(PrFindByPlane(*props, 7), 0u);
    EXPECT_EQ(PrFindByPlane(*props, 9), 2u);
    EXPECT_EQ(PrFindByPlane(*props, 8), PROP_NONE);
    // No flags were stored for this prop; its plane key alone brings PROP_HAS_PLANE. Prop 2 keeps
    // just its own flag, yet is found by key 9 all the same.
    EXPECT_EQ(records[0].flags, PROP_HAS_PLANE);
    EXPECT_EQ(records[2].flags, PROP_PLANE_IS_ORDINARY);
    EXPECT_EQ(records[1].planeKey, PROP_NONE);

    std::vector<PrCollisionPoint> points;
    std::vector<Coord2f> portals;
    PrGetCollision(*props, &points, &portals);
    ASSERT_EQ(points.size(), 3u);
    // Only the tree has an outline. Its last point, {0, -9}, is moved by the position to 3000 and
    // 3000 - 9 = 2991.
    EXPECT_EQ(points[2].x, 3000);
    EXPECT_EQ(points[2].y, 2991);
    EXPECT_EQ(points[2].flags, PROP_POINT_LAST);

    // What needs no partition is seen from anywhere, and everything once.
    MapVisFillAll();
    PrUpdateVisible(*props, {100, 200, 0}, {200, 200, 0}, 2000);
    // The tree is about 4000 units away but flagged as always visible. Prop 2 has no such flag and
    // stays out, being 4900 units away where 2000 was passed.
    ASSERT_EQ(props->visible.size(), 2u);
    EXPECT_EQ(props->visible[0]->index, 0u);
    EXPECT_EQ(props->visible[1]->index, 1u);
    PrDestroy(props);
}

TEST(Props, RefuseDamagedData) {
    const StoredChunk chunk = StoreMapProps(s_stored);
    TArray<u8> bloated;
    PrDestroy(Load(chunk, &bloated));
    CMsProgress progress;
    for (std::size_t size = 0; size < chunk.data.size(); ++size) {
        TArray<u8> out;
        EXPECT_FALSE(PrDataBloat(std::span(chunk.data).first(size), chunk.names, progress, &out)) << size;
    }
    for (u32 size = 0; size < bloated.Count(); ++size)
        EXPECT_FALSE(PrDataImport(RECT, bloated.Span().first(size), chunk.names, false)) << size;
    EXPECT_FALSE(PrDataImport(RECT, bloated.Span(), {chunk.names[0]}, false));  // too few names
    // Whatever a byte says, nothing is read beyond what is there, and every prop has a size that can be.
    for (u32 i = 0; i < bloated.Count(); ++i)
        for (const u8 change : {0x80, 0x40, 0x01, 0xFF}) {
            // Applying the same XOR again below restores the byte, so the data differs from the
            // good form in one byte at a time. The import may refuse or accept it; only accepted
            // props are checked.
            bloated[i] ^= change;
            if (CProps* props = PrDataImport(RECT, bloated.Span(), chunk.names, true)) {
                EXPECT_TRUE(std::ranges::all_of(props->props, [](const Prop& prop) {
                    return prop.scale > 0 && prop.scale < 10'000;
                })) << i;
                PrDestroy(props);
            }
            bloated[i] ^= change;
        }
}

TEST(PropCollision, PutsOutlinesOnTheMap) {
    PrModelCollision model;
    const auto add = [&](f32 x, f32 y, u8 polygon, u8 flags = 0, u8 portal = 0, u8 linked = 0) {
        model.points.Add({polygon, flags, portal, linked, {x, y, 5}});
    };
    add(0, 0, 1);
    add(50, 1, 1);  // nearly on the line to the next one
    add(100, 0, 1);
    add(100, 100, 1, 0, 1, 2);
    add(0, 100, 1, MODEL_FLAG_COLLISION_END);
    add(0, 300, 0, 0, 2);
    add(10, 300, 0, MODEL_FLAG_COLLISION_END);
    PrCollision collision;
    PrCollisionAddModel(&collision, model, 4, {1000, 2000, -10}, {1, 0, 0}, 2);
    PrCollisionAddModel(&collision, model, 5, {1000, 2000, -10}, {1, 0, 0}, 2);

    // Each instance keeps four of the five points of its polygon, as the nearly straight one is
    // dropped. The points of polygon 0 add none here.
    ASSERT_EQ(collision.polygonPoints.size(), 8u);
    const PrCollisionPoint& corner = collision.polygonPoints[1];  // looks east: x leads south
    // Model point {100, 0, 5} at scale 2: x = 1000 + 2 * 0, y = 2000 - 2 * 100, z = -10 + 2 * 5.
    EXPECT_EQ(corner.x, 1000);
    EXPECT_EQ(corner.y, 1800);
    EXPECT_EQ(corner.z, 0);
    const PrCollisionPoint& portal = collision.polygonPoints[6];
    EXPECT_EQ(portal.polygon, 2u);
    // Numbers local to the model are shifted past those of the first instance: portal 1 + 2
    // portals = 3, linked polygon 2 + 1 polygon = 3.
    EXPECT_EQ(portal.portal, 3u);
    EXPECT_EQ(portal.linkedPolygon, 3u);
    EXPECT_EQ(portal.flags, PROP_POINT_PORTAL);
    EXPECT_EQ(collision.polygonPoints[7].flags, PROP_POINT_LAST);
    // Polygon numbers start at 1, so entry 0 is a filler and a number can index this list
    // directly.
    EXPECT_EQ(collision.polygonOwners, (std::vector<u16>{0, 4, 5}));
    const std::vector<Coord2f> portals = PrCollisionGetPortals(collision);
    ASSERT_EQ(portals.size(), 4u);
    // Model point {10, 300} arrives at 1000 + 2 * 300 and 2000 - 2 * 10.
    EXPECT_EQ(portals[1], (Coord2f{1600, 1980}));
}
