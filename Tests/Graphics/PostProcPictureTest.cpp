/*
 * Renders small scenes through the post-processing effects and compares them with kept pictures.
 * The fixture PostProcPicture owns a device and a list of coloured quads; its Render copies that
 * list, advances the effects by a given time and draws. Two derived fixtures add a shader
 * capability, one of them also doubling the resolution. Time comes from the arguments alone, so
 * each run sees the effects in the same state. The glow tests also compare single pixels, which
 * shows a shift that a kept picture might hide.
 */
#include <gtest/gtest.h>

#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Graphics/Picture.h"
#include "Graphics/PostProc.h"

namespace {

struct PostProcPicture : testing::Test {
    // With `caps` that the device has, but doesn't publish.
    explicit PostProcPicture(u32 caps = 0, const Coord2u& dims = {160, 120}) : m_device(dims) {
        // Replaces the device's projection, so the scene is 160 by 120 units at any resolution. At
        // 320 by 240 a unit covers two pixels.
        GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
        GrTransformOrtho(GR_TRANSFORM_PROJECTION, {0, 0, 160, 120}, 100);
        // Adds to the capabilities that are already published. This has to happen before
        // PostProcInit so that the effects find them when they start.
        caps |= GrDeviceGetMetric({}, GR_METRIC_CAPS);
        GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_CAPS, caps);
        PostProcInit(0x7F);
        Add({20, 0, 70, 80}, 0xFF66803D);
        Add({50, 20, 110, 60}, 0xFF8C4632);
        // The bright square of the glow tests. As y points upwards, it covers columns 120 to 144
        // and rows 25 to 49 of the small picture.
        Add({120, 70, 145, 95}, 0xFFFFFFFF);
        Add({0, 50, 160, 51}, 0xFF83858A);
        Add({80, 0, 81, 120}, 0xFF83858A);
    }
    // The body runs before the members go, so models and effects are released while m_device is
    // still alive.
    ~PostProcPicture() override {
        for (const HGrModel model : m_models)
            HandleClose(model);
        PostProcShutdown();
        PostProcReset();
    }
    // Each quad lies one unit nearer than the one before, from 50 down, so later ones cover
    // earlier ones. The fixture closes the model; the material handle is dropped as soon as the
    // model is built.
    void Add(const Rect4f& rect, GrColor color) {
        const HGrMaterial material = GrBuildSolidMaterial(color);
        const HGrModel model =
            GrBuildQuadModel(rect, 50 - static_cast<f32>(m_models.size()), GR_TEXTURE_MODE_PICTURE, material);
        HandleClose(material);
        GrModelSetFrustum(model);
        m_models.push_back(model);
    }
    void Render(f32 seconds, const TArray<HGrModel>* overlay = nullptr) {
        TArray<HGrModel> scene;
        for (const HGrModel model : m_models)
            scene.Add(model);
        // Updating comes first, so the picture shows the effects after these seconds have passed.
        PostProcUpdate(seconds);
        PostProcRender(&scene, overlay, true, 0xFF2F5F6B);
    }
    // Declared before the models and torn down last, after the destructor's body.
    CPictureDevice m_device;
    std::vector<HGrModel> m_models;
};

// Twice the size in each direction with the scene unchanged, so shapes have double the pixels.
struct PostProcHdPicture : PostProcPicture {
    PostProcHdPicture() : PostProcPicture(GR_CAPS_PIXEL_SHADER_3_0, {320, 240}) {}
};
struct PostProcEdgePicture : PostProcPicture {
    PostProcEdgePicture() : PostProcPicture(GR_CAPS_PIXEL_SHADER_3_0) {}
};

}  // namespace

TEST_F(PostProcHdPicture, GlowsOverSeveralSizes) {
    PostProcSetBloomBase(1, false);
    Render(0.1f);
    EXPECT_TRUE(m_device.LooksLike("PostBloomHd"));
    const std::vector<GrColor> pixels = m_device.Read();  // the same on all sides of the white square
    // The red channel; rows are counted from the top.
    const auto red = [&](u32 x, u32 y) { return pixels[y * 320 + x] >> 16 & 255; };
    for (u32 away = 0; away < 6; ++away) {
        // The square covers columns 240 to 289 and rows 50 to 99 here. 239 and 290 are the first
        // pixels outside, so both sides are compared at equal distances.
        EXPECT_NEAR(red(239 - away, 75), red(290 + away, 75), 6) << away;
        EXPECT_NEAR(red(265, 49 - away), red(265, 100 + away), 6) << away;
    }
}

TEST_F(PostProcEdgePicture, Smooth) {
    const HGrMaterial material = GrBuildSolidMaterial(0xFFFFFFFF);
    // Two long, thin triangles with slightly slanted sides, where steps are easiest to see. The
    // first one's lower side rises by 15 over a width of 150. At depth 1 they lie in front of the
    // quads.
    const Coord3f corners[] = {{5, 95, 1}, {5, 115, 1}, {155, 110, 1}, {5, 5, 1}, {20, 80, 1}, {18, 5, 1}};
    // No index list: each three corners in a row form a triangle.
    const HGrGeoset geoset = GrGeosetCreate(arrsize(corners), GR_FVF_POSITION, corners, 0, nullptr);
    const HGrModel model = GrModelCreate(1, &geoset, &material);
    GrModelSetFrustum(model);
    // Handed to the fixture, which closes it with the quads.
    m_models.push_back(model);
    Render(0.1f);
    EXPECT_TRUE(m_device.LooksLike("PostFxaa"));
    HandleClose(geoset);
    HandleClose(material);
}

TEST(PostProcLightPicture, ReachesCornersLess) {
    // Not a fixture test: it needs depth in perspective and a single effect, so it also has to
    // clean up by itself. The size matches the aspect of 4 / 3 below.
    const CPictureDevice device({200, 150});
    GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_CAPS,
                          GrDeviceGetMetric({}, GR_METRIC_CAPS) | GR_CAPS_PIXEL_SHADER_3_0 | GR_CAPS_DEPTH_TEXTURES);
    PostProcInit(POSTPROC_SSAO);
    PostProcUpdate(0.1f);
    GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
    GrTransformPerspective(GR_TRANSFORM_PROJECTION, 1, 20000, 4.0f / 3, GR_PERSPECTIVE_WIDTH);
    // Goes onto the identity that the device's constructor has loaded. The eye is at height 190,
    // as negative z is up.
    GrTransformLookAt(GR_TRANSFORM_VIEW, {-120, -260, -190}, {0, 0, -20}, {0, 0, -1});
    const struct {
        Coord3f minimum, maximum;
        GrColor color;
        u32 sort;
    } boxes[] = {
        {{-900, -900, 0}, {900, 900, 10}, 0xFFB0B0A0, GR_SORT_TERRAIN},
        {{-60, -20, -70}, {20, 40, 0}, 0xFFC08060, GR_SORT_TERRAIN},
        {{20, -60, -30}, {70, 40, 0}, 0xFF80A0C0, GR_SORT_TERRAIN},
        {{-120, -60, -30}, {-90, -30, 0}, 0xFFFFFFFF, GR_SORT_PLAIN},  // drawn after the shade
    };
    TArray<HGrModel> scene;
    for (const auto& box : boxes) {
        const HGrTexture texture = GrBuildColorTexture(box.color);
        const u32 op = GR_TEXOP_LOAD;
        const HGrMaterial material = GrMaterialCreate(1, &texture, &op, nullptr, nullptr, nullptr, 0, box.sort);
        const HGrGeoset geoset = GrBuildBoxGeoset(box.minimum, box.maximum);
        scene.Add(GrModelCreate(1, &geoset, &material));
        // The model has been created by now, so the local handles can go in each round.
        HandleClose(geoset);
        HandleClose(material);
        HandleClose(texture);
    }
    GrModelsSetFrustum(scene.Span());
    PostProcRender(&scene, nullptr, true, 0xFF607080);
    EXPECT_TRUE(device.LooksLike("PostSsao"));
    for (const HGrModel model : scene)
        HandleClose(model);
    // Must run before device goes at the end of the test.
    PostProcShutdown();
}

TEST_F(PostProcPicture, GlowsWhereItIsBright) {
    PostProcSetBloomBase(1, false);
    Render(0.1f);
    EXPECT_TRUE(m_device.LooksLike("PostBloom"));
    const std::vector<GrColor> pixels = m_device.Read();  // the same on both sides of the white square
    // Columns 115 and 149 are each the fifth pixel outside the square, and row 37 is its middle.
    // Rows 20 and 54 do the same above and below.
    EXPECT_NEAR(pixels[37 * 160 + 115] >> 16 & 255, pixels[37 * 160 + 149] >> 16 & 255, 12);
    EXPECT_NEAR(pixels[20 * 160 + 132] >> 16 & 255, pixels[54 * 160 + 132] >> 16 & 255, 12);
    // The same scene once more, so the two pictures differ by this setting.
    PostProcSetBloomBase(1, true);
    Render(0.1f);
    EXPECT_TRUE(m_device.LooksLike("PostBloomSmooth"));
}

TEST_F(PostProcPicture, LosesItsColors) {
    PostProcSetTintBase(0.5f, 0xFFFFB060, 0.2f);
    Render(0.1f);
    EXPECT_TRUE(m_device.LooksLike("PostTint"));
}

TEST_F(PostProcPicture, MovesInWaves) {
    // Resets the tint to a neutral white before the waves start, so that colour changes don't mix
    // with them.
    PostProcSetTintBase(0, 0xFFFFFFFF, 0.95f);
    PostProcBlendIn(0);
    PostProcSetDistortionTarget(0.1f, 2, 1);
    // Forty steps and the one in Render make 4.1 seconds, a fixed point in the movement of the
    // waves.
    for (u32 i = 0; i < 40; ++i)
        PostProcUpdate(0.1f);
    Render(0.1f);
    EXPECT_TRUE(m_device.LooksLike("PostWaves"));
}

TEST_F(PostProcPicture, LeavesATrail) {
    PostProcBlendIn(0);
    PostProcSetMotionBlurTarget(0.5f, 1.05f);
    // The trail needs an earlier frame. The strip along the upper edge joins in the second one, so
    // there the picture depends on how both frames are mixed.
    Render(0.1f);
    Add({0, 100, 160, 120}, 0xFFFFEAB8);
    Render(0.1f);
    EXPECT_TRUE(m_device.LooksLike("PostTrail"));
}

TEST_F(PostProcPicture, ShowsTheSceneThroughItsOverlay) {
    // Only materials of what the effects draw into, such as refracting water, belong to the overlay. One stands in
    // front of the scene, one behind it.
    const HGrTexture texture = PostProcGetRenderTarget(POST_SURFACE_SCENE);
    const u32 op = GR_TEXOP_LOAD;
    // The texture belongs to the effects and isn't closed here, unlike the handles that this test
    // creates.
    const HGrMaterial material = GrMaterialCreate(1, &texture, &op, nullptr, nullptr, nullptr, 0, GR_SORT_PLAIN);
    TArray<HGrModel> overlay;
    // The quads of the scene lie at depths 46 to 50, so 10 is in front of them and 90 behind.
    overlay.Add(GrBuildQuadModel({5, 85, 45, 115}, 10, GR_TEXTURE_MODE_PICTURE, material));
    overlay.Add(GrBuildQuadModel({40, 10, 155, 45}, 90, GR_TEXTURE_MODE_PICTURE, material));
    HandleClose(material);
    GrModelsSetFrustum(overlay.Span());
    Render(0.1f, &overlay);
    EXPECT_TRUE(m_device.LooksLike("PostOverlay"));
    // The fixture closes its own models and knows nothing of these.
    for (const HGrModel model : overlay)
        HandleClose(model);
}
