#include <vector>

#include "Map/MapApi.h"
#include "Model/MdlApi.h"
#include "Pack/Valley.h"
#include "World.h"

// The valley's map as the client finds it in the archive.
class ValleyMap : public World {
protected:
    ValleyMap() {
        MapOpenOrCreate(ConstFileName(FILE_MAP));
        // A map that can't be loaded becomes an empty one.
        EXPECT_EQ(MapGetRect(), (Rect4f{0, 0, VALLEY_SIZE, VALLEY_SIZE}));
    }
    ~ValleyMap() override {
        MapDestroy();
        ModelShutdown();
    }
};

TEST_F(ValleyMap, HasTheLandOfTheValley) {
    for (const Coord2f at : {VALLEY_LANDING, VALLEY_HOUSES, VALLEY_BRIDGE, VALLEY_RUIN, Coord2f{8500, 3700}}) {
        EXPECT_NEAR(MapGetAltitude({at.x, at.y, 0}, 0), -ValleyHeight(at), 12);
        Coord3f hit;
        u32 plane;
        EXPECT_TRUE(MapQueryIntersect({at.x, at.y, -5000}, {0, 0, 1}, &hit, &plane));
        EXPECT_NEAR(hit.z, -ValleyHeight(at), 12);
    }
    ASSERT_EQ(MapGetStartPointCount(1), 2u);
    const MapStartPoint& start = *MapGetStartPoint(1, 0);
    EXPECT_LT(MapGetAltitude({start.x, start.y, 0}, 0), 0);  // above the water

    // The rim hides what lies beyond it.
    f32 fraction = 1;
    const Coord3f eye = {VALLEY_HOUSES.x, VALLEY_HOUSES.y, -ValleyHeight(VALLEY_HOUSES) - 70};
    EXPECT_TRUE(MapQueryLineOfSight(eye, {200, 200, -70}, MAP_SIGHT_TERRAIN, &fraction));
    EXPECT_LT(fraction, 1);
    EXPECT_GT(fraction, 0.1f);
}
