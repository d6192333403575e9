#include "Base/Math.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrTransform.h"
#include "Graphics/Picture.h"
#include "Map/MapApi.h"
#include "Model/MdlApi.h"
#include "Pack/Valley.h"
#include "World.h"

// The valley's map as the client finds it in the archive.
class ValleyMap : public World {
protected:
    static constexpr Coord2u DIMS = {480, 270};

    ValleyMap() : m_device(DIMS, "Content") {
        MapOpenOrCreate(ConstFileName(FILE_MAP));
        // A map that can't be loaded becomes an empty one.
        EXPECT_EQ(MapGetRect(), (Rect4f{0, 0, VALLEY_SIZE, VALLEY_SIZE}));
    }
    ~ValleyMap() override {
        MapDestroy();
        ModelShutdown();
    }

    // As the game view does it, until the land is there in all its detail.
    void Draw(const Coord3f& eye, const Coord3f& target) {
        constexpr Coord3f UP = {0, 0, -1};
        constexpr f32 SECONDS = 0.05f;
        constexpr u32 FRAMES = 40;
        GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
        GrTransformPerspective(GR_TRANSFORM_PROJECTION, 0.9f, 48000, f32(DIMS.x) / DIMS.y, GR_PERSPECTIVE_HEIGHT);
        GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
        GrTransformLookAt(GR_TRANSFORM_VIEW, eye, target, UP);
        ModelList models;
        for (u32 frame = 0; frame < FRAMES; ++frame) {
            if (frame) GrDeviceEndFrame({});
            Coord3f direction;
            MapUpdate(SECONDS, eye, target, UP, &direction);
            ModelUpdate(SECONDS);
            ModelSetView(eye, direction);
            MapRenderReflection(SECONDS, {});
            bool isCleared;
            GrColor color = 0xFF000000;
            models.Truncate(0);
            MapRender(SECONDS, &models, nullptr, &isCleared, &color);
            GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, color);
            GrDeviceRender({}, models.Span(), 0);
        }
    }

    const CPictureDevice m_device;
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

TEST_F(ValleyMap, LooksInvitingFromTheLake) {
    Coord3f eye, direction;
    MapGetMissionCamera(&eye, &direction);
    Draw(eye, eye + MathNormalize(direction) * 1000);
    EXPECT_TRUE(m_device.LooksLike("Valley"));
}
