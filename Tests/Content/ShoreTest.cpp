#include "Graphics/GrPerf.h"
#include "LandMap.h"
#include "Map/MapInternal.h"
#include "Map/MapVis.h"
#include "Map/Occluders.h"
#include "Map/Props/PrInternal.h"
#include "Pack/Shore.h"

namespace {

class ShoreMap : public LandMap {
protected:
    ShoreMap() : LandMap(LAND_SHORE) {}
    static Coord3f Above(Coord2f at, f32 height) { return {at.x, at.y, -ShoreHeight(at) - height}; }
};

}  // namespace

TEST_F(ShoreMap, HasCrystalsInItsMine) {
    const Coord3f eye = Above({1750, 4270}, 100), behind = Above({1590, 4080}, 50);
    Draw(eye, eye + (behind - eye) * 0.3f);
    EXPECT_TRUE(m_device.LooksLike("Crystals"));
    const auto getFoot = [this] { return m_device.Read()[185 * DIMS.x + 270]; };
    const GrColor foot = getFoot();
    Draw(eye, behind);  // where somebody stands whom they would hide
    EXPECT_NE(getFoot(), foot);
}

TEST_F(ShoreMap, WallsHideOnlyWhatNobodySees) {
    struct View {
        Coord2f from, to;
        f32 spared;  // of the triangles
    };
    constexpr View VIEWS[] = {{{1150, 5400}, {1700, 4500}, 0.1f},  // out of the pit
                              {{2700, 4300}, {1700, 4500}, 0.1f},  // from beside the mine
                              {{1900, 3300}, {1880, 3900}, 0},
                              {{1800, 4300}, {2300, 3900}, 0}};
    std::vector<COccluders::Plane>& walls = MapGet()->occluders->planes;
    const std::vector<COccluders::Plane> all = walls;
    ASSERT_FALSE(all.empty());
    for (const View& view : VIEWS) {
        const Coord3f eye = Above(view.from, 200), target = Above(view.to, 60);
        Draw(eye, target);
        std::vector<GrColor> pictures[2];
        f32 triangles[2];
        for (const bool hasWalls : {false, true}) {
            walls = hasWalls ? all : std::vector<COccluders::Plane>();
            DrawFrame(eye, target, 0);
            const u32 before = GrPerfGetCounter(GR_COUNTER_TRIANGLES, GR_PERIOD_START);
            DrawFrame(eye, target, 0);
            triangles[hasWalls] = static_cast<f32>(GrPerfGetCounter(GR_COUNTER_TRIANGLES, GR_PERIOD_START) - before);
            pictures[hasWalls] = m_device.Read();
        }
        EXPECT_TRUE(pictures[0] == pictures[1]) << view.from.x;
        EXPECT_LE(triangles[1], triangles[0] * (1 - view.spared)) << view.from.x;
    }
}

TEST_F(ShoreMap, HasNothingInTheAir) {
    constexpr f32 ON_A_SLOPE = 20;
    for (const Prop& prop : MapGet()->props->props) {
        if (prop.position.z == 0) continue;  // afloat
        const Coord2f at{prop.position.x, prop.position.y};
        EXPECT_LT(MapQueryTerrainAltitude(at, 0) - prop.position.z, ON_A_SLOPE) << at.x << " " << at.y;
    }
}

TEST_F(ShoreMap, KnowsHowHighTheWallsOfItsMineAre) {
    constexpr Coord2f WALL{1460, 3950};
    constexpr f32 TREES = 450;
    const Coord3f eye = Above(SHORE_MINE, 200);
    DrawFrame(eye, Above(WALL, 0), 0);
    const Coord2f corner = MapVisGetBlock(0, 0).corner;
    constexpr f32 SIDE = 2 * XY_DIST;
    const auto getTop = [&](Coord2f at) {
        return MapVisGetBlock(static_cast<u32>((at.x - corner.x) / SIDE), static_cast<u32>((corner.y - at.y) / SIDE))
            .top;
    };
    EXPECT_LT(getTop(WALL), Above(WALL, TREES + 50).z);
    EXPECT_GT(getTop(SHORE_QUAY), Above(SHORE_QUAY, TREES + 50).z);
}
