/*
 * Loads the stored map data of the valley directly, without opening it as the current map, and
 * compares the bare terrain with stored pictures. The fixture holds the loaded map for one test;
 * Draw brings the terrain to full detail before it renders, and the tests only choose the view.
 */
#include "Graphics/GrModel.h"
#include "Graphics/Picture.h"
#include "Map/MapData.h"
#include "Map/MapInternal.h"
#include "Map/MapVis.h"
#include "Map/Terrain/TrnInternal.h"
#include "Pack/Valley.h"
#include "World.h"

namespace {

// The valley's land as the client loads it, without anything that stands on it.
class LandTest : public SampleWorld {
protected:
    static constexpr Coord2u DIMS = {480, 270};

    LandTest() {
        // Stream 1 is the map as it is kept. The data stays locked until MapDataLoad has returned,
        // and only then is the file closed.
        const HFile file = FileOpenArchiveId({}, FILE_MAP, 1, FILE_OPEN_READ);
        const std::span<const u8> data = FileLock(file);
        CMsProgress progress;
        m_map = MapDataLoad(ConstFileName(FILE_MAP), data, progress);
        FileUnlock(file, data.data());
        HandleClose(file);
        // Under a sun that stands 35 degrees high.
        TrnTexSetLightColors(0xFFE2B0, 0.8f, 0x6E86A8, 0.45f, {0.82f, 0, 0.57f});
    }
    ~LandTest() override { MapDataDestroy(m_map); }

    void Draw(const Coord3f& eye, const Coord3f& target) {
        PictureLookFrom(eye, target, 0.9f, 30000);
        CTerrain& terrain = *m_map->terrain;
        // The budget and four updates must be enough to finish the pending work; the assertion on
        // `tasks` below makes sure that no half-built land is compared.
        TrnSetBudget(terrain, 2);
        for (u32 frame = 0; frame < 4; ++frame)
            TrnUpdateView(terrain, eye, target, true);
        ASSERT_TRUE(terrain.tasks.IsEmpty());
        MapVisFillAll();
        ModelList models;
        TrnGetModels(terrain, 0, &models);
        EXPECT_EQ(models.Count(), 16u);
        GrModelsSetFrustum(models.Span());
        GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0xFF7FB0D8);
        GrDeviceRender({}, models.Span(), 0);
        ASSERT_TRUE(GrDeviceFlush({}));
    }
    // Heights are positive upwards in the valley but negative z in the world.
    static f32 GetZ(Coord2f at) { return -ValleyHeight(at); }

    const CPictureDevice m_device{DIMS, "Content"};
    CMap* m_map;
};

}  // namespace

TEST_F(LandTest, LooksLikeTheValleyFromAbove) {
    Draw({9500, -1500, -7500}, {6200, 5200, 0});
    EXPECT_TRUE(m_device.LooksLike("LandFromAbove"));
}

TEST_F(LandTest, LooksLikeTheValleyFromTheGround) {
    const Coord2f eye = {VALLEY_LANDING.x + 250, VALLEY_LANDING.y - 250};
    Draw({eye.x, eye.y, GetZ(VALLEY_LANDING) - 130}, {VALLEY_HOUSES.x, VALLEY_HOUSES.y, GetZ(VALLEY_HOUSES) - 100});
    EXPECT_TRUE(m_device.LooksLike("LandFromTheGround"));
}
