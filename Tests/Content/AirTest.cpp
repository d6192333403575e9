/*
 * Draws the sky and the lake of the sample world into a small picture and compares it with a kept
 * one. The fixture opens the map, sets the projection and holds the textures of sky and water; the
 * tests then set the view and draw. Two of them go through DrawSky, with the environment of the
 * map or one made on the spot, while the lake test calls the map's own update and render
 * functions. The up vector is {0, 0, -1}, so a negative z lies above zero.
 */
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Graphics/Picture.h"
#include "Map/Environment/EnvInternal.h"
#include "Map/MapApi.h"
#include "Map/MapInternal.h"
#include "Map/Props/PrInternal.h"
#include "Map/Zones/ZnInternal.h"
#include "Map/Terrain/TrnApi.h"
#include "Model/MdlApi.h"
#include "Pack/Map/StoredEnvironment.h"
#include "World.h"

namespace {

// The sky over the valley.
class AirTest : public SampleWorld {
protected:
    static constexpr Coord2u DIMS = {480, 270};

    AirTest() {
        MapOpenOrCreate(ConstFileName(FILE_MAP));
        GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
        GrTransformPerspective(GR_TRANSFORM_PROJECTION, 1, 48000, f32(DIMS.x) / DIMS.y, GR_PERSPECTIVE_HEIGHT);
        LoadTextures();
    }
    // Members are destroyed after this body, so textures, map and models go while m_device still
    // exists.
    ~AirTest() override {
        for (const HGrTexture texture : m_textures)
            HandleClose(texture);
        MapDestroy();
        ModelShutdown();
    }

    // Those of sky and water, so that the first frame has them.
    void LoadTextures() {
        constexpr u32 FIRST = FILE_MAP_TEXTURES + 20, COUNT = 6;
        for (u32 i = 0; i < COUNT; ++i)
            m_textures.push_back(GrTextureCreateFromFile(ConstFileName(FIRST + i), 0));
        constexpr u32 OPS[COUNT] = {0, 13, 13, 13, 13, 13};  // a layer that replaces all would hide those below
        // Serves to wait for the textures: frames are ended until the material that uses them is
        // ready. It can then be closed, as m_textures keeps the handles.
        const HGrMaterial all =
            GrMaterialCreate(COUNT, m_textures.data(), OPS, nullptr, nullptr, nullptr, 0, GR_SORT_PLAIN);
        while (!GrMaterialIsReady(all))
            GrDeviceEndFrame({});
        HandleClose(all);
    }

    void DrawSky(CEnvironment& environment, const Coord3f& at, const Coord3f& direction) {
        GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
        // The camera stays at x = y = 0 and takes just the height of the place, while EnvUpdate
        // and EnvRender get the full position. The target is that point moved along the direction.
        GrTransformLookAt(GR_TRANSFORM_VIEW, {0, 0, at.z}, direction + Coord3f{0, 0, at.z}, {0, 0, -1});
        EnvUpdate(environment, nullptr, 0, at, direction);
        ModelList models;
        EnvRender(environment, at, &models);
        GrModelsSetFrustum(models.Span());
        // Where the sky draws nothing, the haze color shows.
        GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, EnvGetHazeColor(environment));
        GrDeviceRender({}, models.Span(), 0);
        ASSERT_TRUE(GrDeviceFlush({}));
    }

    const CPictureDevice m_device{DIMS, "Content"};
    std::vector<HGrTexture> m_textures;
};

}  // namespace

TEST_F(AirTest, TheSunStandsBetweenTheClouds) {
    DrawSky(*MapGet()->environment, {6000, 6000, -150}, {-1, 0.35f, -0.45f});
    EXPECT_TRUE(m_device.LooksLike("Sky"));
}

// A red evening in the west, seen from half way.
TEST_F(AirTest, TwoSkiesMix) {
    StoredEnvironment stored;
    stored.base = MapGet()->environment->base.settings;
    stored.base.skyLayers[2] = stored.base.clouds.texture;  // on the second dome
    // A reference into the list of regions, which adding another region could make invalid.
    StoredRegion& evening = stored.regions.emplace_back();
    evening.groups = ENV_GROUP_SKY | ENV_GROUP_HAZE | ENV_GROUP_CLOUDS;
    evening.settings = stored.base;
    evening.settings.blend.haze.color = {230, 130, 90};
    evening.settings.blend.sky.hazeFalloff = 0.9f;
    evening.settings.skyLayers[1] = evening.settings.skyLayers[2] = nullptr;
    evening.settings.clouds.opacity = 0;
    evening.center = {3000, 6000};
    evening.outer = 2000;
    const StoredChunk chunk = stored.Write();
    // This environment belongs to the test and not to the map, hence the EnvDestroy at the end.
    CEnvironment* environment = EnvLoad(chunk.data, chunk.names, MapGetRect(), nullptr, nullptr);
    ASSERT_TRUE(environment);
    // The place is 4414 - 3000 = 1414 from the center of the evening. Squared, that is 1,999,396,
    // about half of the square of the outer radius 2000.
    DrawSky(*environment, {4414, 6000, -150}, {-1, 0.35f, -0.3f});
    EXPECT_TRUE(m_device.LooksLike("SkyOfTwo"));
    EnvDestroy(environment);
}

TEST_F(AirTest, TheLakeMirrorsTheHills) {
    const Coord3f eye = {7480, 4330, -75}, target = {5300, 3900, -260}, up = {0, 0, -1};
    GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
    GrTransformLookAt(GR_TRANSFORM_VIEW, eye, target, up);
    CProps& props = *MapGet()->props;
    ModelList models;
    // The first frame moves the time on by 2 seconds and the other two draw the same moment again.
    // The picture of the last one is compared.
    for (const f32 seconds : {2.0f, 0.0f, 0.0f}) {
        Coord3f direction;
        MapUpdate(seconds, eye, target, up, &direction);
        props.visible.clear();  // rocks and trees appear when their textures have come, now or later
        props.visibleInWater.clear();
        for (auto& trees : MapGet()->zones->visible)
            trees.clear();
        TrnFlush(*MapGet()->terrain);
        MapRenderReflection(0, {});
        // The list outlives the frame and would otherwise still hold the models of the one before.
        models.Truncate(0);
        MapRender(0, &models, nullptr, nullptr, nullptr);
        GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0);
        GrDeviceRender({}, models.Span(), 0);
        ASSERT_TRUE(GrDeviceFlush({}));
    }
    EXPECT_TRUE(m_device.LooksLike("Lake"));
}
