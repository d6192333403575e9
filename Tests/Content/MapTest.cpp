/*
 * Opens the packed valley through the map's public calls and checks its heights, start points,
 * sight and looks against the functions and positions it was built from. Heights are negated
 * throughout, since up is negative z. The last test goes beneath those calls and recomputes lines
 * of sight from the raw solids.
 */
#include "LandMap.h"
#include "Map/MapInternal.h"
#include "Map/Sight/StInternal.h"
#include "Pack/Props/Prop.h"

TEST_F(ValleyMap, HasTheLandOfTheValley) {
    for (const Coord2f at : {VALLEY_LANDING, VALLEY_HOUSES, VALLEY_RUIN, VALLEY_LAKE}) {
        EXPECT_NEAR(MapGetAltitude({at.x, at.y, 0}, 0), -ValleyHeight(at), 12);
        Coord3f hit;
        u32 plane;
        // Straight down from 5000 above zero height; it must meet the same ground as the altitude
        // query.
        EXPECT_TRUE(MapQueryIntersect({at.x, at.y, -5000}, {0, 0, 1}, &hit, &plane));
        EXPECT_NEAR(hit.z, -ValleyHeight(at), 12);
    }
    ASSERT_EQ(MapGetStartPointCount(1), 2u);
    const MapStartPoint& start = *MapGetStartPoint(1, 0);
    EXPECT_LT(MapGetAltitude({start.x, start.y, 0}, 0), 0);  // above the water

    // The rim hides what lies beyond it.
    f32 fraction = 1;
    const Coord3f eye = {VALLEY_HOUSES.x, VALLEY_HOUSES.y, -ValleyHeight(VALLEY_HOUSES) - 70};
    // True means that something is in the way; the fraction then tells how far along the line it
    // stands.
    EXPECT_TRUE(MapQueryLineOfSight(eye, {200, 200, -70}, MAP_SIGHT_TERRAIN, &fraction));
    EXPECT_LT(fraction, 1);
    EXPECT_GT(fraction, 0.1f);
}

TEST_F(ValleyMap, LooksInvitingFromTheLake) {
    Coord3f eye, direction;
    MapGetMissionCamera(&eye, &direction);
    Draw(eye, eye + MathNormalize(direction) * 1000);
    EXPECT_TRUE(m_device.LooksLike("Valley"));
}

TEST_F(ValleyMap, HasAVillage) {
    const Coord3f eye = {7000, 4850, -ValleyHeight({7000, 4850}) - 260};
    const Coord3f house = {VALLEY_HOUSES.x + 60, VALLEY_HOUSES.y - 370, -ValleyHeight(VALLEY_HOUSES) - 60};
    Draw(eye, {VALLEY_HOUSES.x, VALLEY_HOUSES.y, house.z});
    EXPECT_TRUE(m_device.LooksLike("Village"));

    const Coord3f way = house - eye;
    const f32 length = MathLength(way);
    f32 distance = 25000;
    u32 index;
    // `distance` goes in as the limit and comes back as the distance of the hit, so it has to be
    // set again before the second search.
    ASSERT_TRUE(MapPropFindAt(eye, way * (1 / length), &distance, &index));
    EXPECT_EQ(std::u16string(MapPropGetModelName(index)), PackFileName(FILE_PROPS + PROP_HOUSE));
    EXPECT_LT(distance, length);
    EXPECT_GT(distance, length - 200);
    // The same ray, ended 200 before the target, must find nothing: the hit lies in the last 200
    // units.
    distance = length - 200;
    EXPECT_FALSE(MapPropFindAt(eye, way * (1 / length), &distance, &index));

    // The camera that follows somebody behind the house would come into the roof, above the walls.
    const f32 ground = -ValleyHeight({house.x, house.y});
    f32 fraction;
    EXPECT_TRUE(
        MapQueryLineOfSight({house.x, house.y - 200, ground - 70}, {house.x, house.y, ground - 180}, 4, &fraction));
    EXPECT_GT(fraction, 0.3f);
}

// What the tree of solids finds is what a search of all of them finds.
TEST_F(ValleyMap, IsSeenAsFarAsSolidsAllow) {
    CSight& sight = *MapGet()->sight;
    ASSERT_GT(sight.placements.Count(), 100u);
    // Takes a point into the space of the solids: each row is a dot product with the point plus a
    // shift in w.
    const auto toModel = [](const StPlacement& placement, const Coord3f& p) {
        const auto row = [&](const Coord4f& r) { return r.x * p.x + r.y * p.y + r.z * p.z + r.w; };
        return Coord3f{row(placement.rows[0]), row(placement.rows[1]), row(placement.rows[2])};
    };
    CRandom random(5);
    const auto pick = [&](f32 around, f32 reach) { return around + (2 * random.Float() - 1) * reach; };
    u32 blocked = 0;
    for (u32 i = 0; i < 400; ++i) {
        const f32 reach = i % 2 ? 700 : 4000;
        Coord3f ends[2];
        for (Coord3f& end : ends) {
            end = {pick(VALLEY_HOUSES.x, reach), pick(VALLEY_HOUSES.y, reach), 0};
            end.z = -ValleyHeight({end.x, end.y}) - 40;
        }
        // Two lines in three are thin; every third has a radius of 8.
        const f32 radius = i % 3 ? 0 : 8;
        f32 expected = 1, fraction;
        for (const StPlacement& placement : sight.placements) {
            // Offsets count bytes, so they are divided by 4 to index u32 words. A model starts
            // with the number of its solids, followed by their offsets.
            const u32* const model = sight.models.Data() + placement.model / 4;
            for (const u32 offset : std::span(model + 1, *model)) {
                const u32* const solid = sight.models.Data() + offset / 4;
                // Word 1 of a solid is the number of its planes, which begin at word 2 with four
                // floats each.
                const std::span planes(reinterpret_cast<const Coord4f*>(solid + 2), solid[1]);
                expected = std::min(
                    expected, StHitSolid(toModel(placement, ends[0]), toModel(placement, ends[1]), planes, radius));
            }
        }
        EXPECT_EQ(MapQueryLineOfSight(ends[0], ends[1], 0, &fraction, radius), expected < 1) << i;
        EXPECT_EQ(fraction, expected) << i;
        blocked += expected < 1;
    }
    // Both outcomes have to be frequent, or the comparison would prove little.
    EXPECT_GT(blocked, 50u);
    EXPECT_LT(blocked, 350u);
}
