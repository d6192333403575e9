/*
 * Checks which screen effects are offered, blended and drawn, with a recorder in place of the back
 * end. The fixture gives the device its metrics through the callbacks and then starts
 * post-processing; tests that change a metric call PostProcInit again. Bases and targets are set
 * first and show in the state only after PostProcUpdate. The drawing tests clear the recorder,
 * call PostProcRender and read the render targets, clears and draws it left there.
 */
#include "Graphics/PostProc.h"

#include <gtest/gtest.h>

#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/PostProc/PostProcInternal.h"
#include "Graphics/Recorder.h"
#include "Graphics/TextureInternal.h"

namespace {

constexpr u32 CAPS = 0x07B3C1F1;  // of the OpenGL ES device

// The recorder is built before the constructor's body runs and destroyed after the destructor's,
// so the device is there for the metrics as well as for the shutdown.
struct PostProc : testing::Test {
    PostProc() {
        SetMetric(GR_METRIC_CAPS, CAPS);
        SetMetric(GR_METRIC_VIDEO_MEMORY, 64 << 20);
        SetMetric(GR_METRIC_SHADER_QUALITY, 3);
        SetMetric(GR_METRIC_WIDTH, 640);
        SetMetric(GR_METRIC_HEIGHT, 480);
        PostProcInit(0x7F);
        PostProcUpdate(0);
    }
    ~PostProc() override {
        // The shutdown alone keeps what was set and blended in; the reset keeps it out of the next
        // test.
        PostProcShutdown();
        PostProcReset();
    }
    void SetMetric(u32 metric, u32 value) {
        // The recorder has the callbacks from the record that created the device, and its Clear()
        // leaves them in place.
        m_recorder.m_callbacks->DdiSetDeviceMetric(m_recorder.m_deviceId, GR_MODE_WINDOWED, metric, value, false);
    }
    CRecorder m_recorder;
};

}  // namespace

TEST_F(PostProc, ShowsBasesUntilTargetsAreBlendedIn) {
    // A reference, so each update shows in it without asking again.
    const PostProcState& state = PostProcGetState();
    EXPECT_EQ(state.enabled, u32{POSTPROC_BLOOM | POSTPROC_OVERLAY | POSTPROC_MOTION_BLUR | POSTPROC_TINT});
    EXPECT_EQ(state.active, 0u);
    PostProcSetBloomBase(0.2f, false);
    PostProcSetBloomTarget(1);
    PostProcUpdate(0.1f);  // nobody blends it in: forgotten
    EXPECT_EQ(state.bloom, 0.2f);
    EXPECT_EQ(state.active, u32{POSTPROC_BLOOM});

    PostProcBlendIn(0.5f);
    PostProcSetBloomTarget(1);
    PostProcSetTintTarget(1, 0xFF000000, 1);
    PostProcSetMotionBlurTarget(0.9f, 1.05f);
    f32 bloom = 0.2f;
    // Ten steps of 0.02 make 0.2 of the 0.5 given to PostProcBlendIn: the bloom is still on its
    // way from 0.2 to 1 and must rise with each step.
    for (u32 i = 0; i < 10; ++i) {
        PostProcUpdate(0.02f);
        EXPECT_GT(state.bloom, bloom);
        bloom = state.bloom;
    }
    EXPECT_LT(state.tint.x, 1);
    EXPECT_GT(state.tint.x, 0.1f);
    EXPECT_LT(state.tintColor.x, 1);
    EXPECT_EQ(state.active, u32{POSTPROC_BLOOM | POSTPROC_MOTION_BLUR | POSTPROC_TINT});
    // 100 steps of 0.1 are far more than the blend takes, so the targets are reached.
    for (u32 i = 0; i < 100; ++i)
        PostProcUpdate(0.1f);
    EXPECT_NEAR(state.bloom, 1, 0.001f);
    EXPECT_NEAR(state.motionBlur.y, 1.05f, 0.001f);

    // With 0 a single update leads back to the base. The tint has no base set and returns to its
    // neutral values, 0 and 1 with white.
    PostProcBlendOut(0);
    PostProcUpdate(0.02f);
    EXPECT_EQ(state.bloom, 0.2f);
    EXPECT_EQ(state.tint, (Coord2f{0, 1}));
    EXPECT_EQ(state.tintColor, (Coord3f{1, 1, 1}));
    PostProcSetTintBase(0, 0xFFFFFFFF, 0.97f);  // a little grey counts, too
    PostProcUpdate(0.02f);
    EXPECT_TRUE(state.active & POSTPROC_TINT);
}

TEST_F(PostProc, ShowsAfterAPauseWhatItShowedBefore) {
    PostProcBlendIn(0);
    PostProcSetTintTarget(0, 0xFF000000, 0.4f);  // the grey of the dead
    PostProcUpdate(0.1f);
    // No reset in between, so the target outlasts the shutdown and shows again without being set
    // anew.
    PostProcShutdown();
    PostProcInit(0x7F);
    PostProcUpdate(0.1f);
    EXPECT_EQ(PostProcGetState().active, u32{POSTPROC_TINT});
    EXPECT_NEAR(PostProcGetState().tint.y, 0.4f, 0.001f);
}

TEST_F(PostProc, NeedsADeviceThatCanDrawIntoTextures) {
    // Each case departs from the fixture's device in one point, which is enough to leave no effect
    // enabled. The initialization still counts as done.
    const struct {
        u32 caps, videoMemory;
    } cases[] = {
        {CAPS | GR_CAPS_PROGRAM_MATERIALS, 64 << 20},
        {CAPS & ~GR_CAPS_RENDER_TARGETS, 64 << 20},
        {CAPS & ~GR_CAPS_ANY_TEXTURE_SIZE, 64 << 20},
        {CAPS, 16 << 20},
    };
    for (const auto& c : cases) {
        SetMetric(GR_METRIC_CAPS, c.caps);
        SetMetric(GR_METRIC_VIDEO_MEMORY, c.videoMemory);
        PostProcInit(0x7F);
        EXPECT_EQ(PostProcGetState().enabled, 0u);
        EXPECT_TRUE(PostProcIsInitialized());
    }
}

TEST_F(PostProc, OffersWhatTheDeviceHasShadersFor) {
    // Depth textures alone add nothing to these four. The full surface exists as soon as more is
    // enabled, the depth surface only when all seven bits are.
    constexpr u32 SIMPLE = POSTPROC_BLOOM | POSTPROC_OVERLAY | POSTPROC_MOTION_BLUR | POSTPROC_TINT;
    const struct {
        u32 caps, enabled;
    } cases[] = {
        {CAPS, SIMPLE},
        {CAPS | GR_CAPS_DEPTH_TEXTURES, SIMPLE},
        {CAPS | GR_CAPS_PIXEL_SHADER_3_0, SIMPLE | POSTPROC_BLOOM_HD | POSTPROC_FXAA},
        {CAPS | GR_CAPS_PIXEL_SHADER_3_0 | GR_CAPS_DEPTH_TEXTURES, 0x7F},
    };
    for (const auto& c : cases) {
        SetMetric(GR_METRIC_CAPS, c.caps);
        PostProcInit(0x7F);
        EXPECT_EQ(PostProcGetState().enabled, c.enabled);
        EXPECT_EQ(static_cast<bool>(PostProcGetRenderTarget(POST_SURFACE_FULL)), c.enabled != SIMPLE);
        EXPECT_EQ(static_cast<bool>(PostProcGetRenderTarget(POST_SURFACE_DEPTH)), c.enabled == 0x7F);
        PostProcShutdown();
    }
}

TEST_F(PostProc, DrawsFromSurfaceToSurface) {
    SetMetric(GR_METRIC_CAPS, CAPS | GR_CAPS_PIXEL_SHADER_3_0 | GR_CAPS_DEPTH_TEXTURES);
    TArray<HGrModel> overlay;
    const HGrMaterial material = GrBuildSolidMaterial(0xFF00FF00);
    overlay.Add(GrBuildQuadModel({-1, -1, 1, 1}, 0.5f, GR_TEXTURE_MODE_PICTURE, material));
    HandleClose(material);
    GrModelsSetFrustum(overlay.Span());
    const struct {
        u32 requested, samples;
        bool hasBloom, hasOverlay;
        const char* targets;  // one digit for each surface, two with a depth to read later
    } cases[] = {
        {POSTPROC_FXAA, 0, false, false, "6 0"},
        {POSTPROC_BLOOM | POSTPROC_FXAA, 0, true, false, "6 4 5 4 5 4 7 0"},
        {POSTPROC_BLOOM | POSTPROC_BLOOM_HD, 0, true, false, "6 2 3 2 3 2 0"},
        {POSTPROC_SSAO, 0, false, false, "68 7 2 3 6 68 0"},
        {POSTPROC_SSAO | POSTPROC_OVERLAY, 0, false, true, "68 7 2 3 6 68 0 08 0"},
        {POSTPROC_SSAO | POSTPROC_OVERLAY, 1, false, true, "78 7 3 2 0"},  // the back buffer can't be read
    };
    for (const auto& c : cases) {
        SetMetric(GR_METRIC_ANTIALIAS, c.samples);
        PostProcInit(c.requested);
        // Set in each case, even to 0, because what was set before outlasts PostProcShutdown.
        PostProcSetBloomBase(c.hasBloom ? 1 : 0, false);
        PostProcUpdate(0.1f);
        m_recorder.Clear();
        TArray<HGrModel> scene;
        PostProcRender(&scene, c.hasOverlay ? &overlay : nullptr, true, 0);
        std::string targets;
        // Turns a texture id back into the digit of its surface, while the surfaces of this case
        // still exist. In "68 7 2 3 6 68 0" the first target is surface 6 with 8 as its depth, and
        // the last is the back buffer, which has no texture id.
        const auto add = [&](u32 texture) {
            for (u32 surface = 0; surface < POST_SURFACES; ++surface)
                if (const HGrTexture handle = PostProcGetRenderTarget(surface))
                    if (GrTextureFromHandle(handle)->GetId() == texture) targets += std::to_string(surface);
        };
        for (const DdiCmdSetRenderTarget& command : m_recorder.All<DdiCmdSetRenderTarget>()) {
            if (!targets.empty()) targets += ' ';
            if (command.texture == DDI_INVALID_ID) targets += '0';
            add(command.texture);
            add(command.depthTexture);
        }
        EXPECT_EQ(targets, c.targets);
        PostProcShutdown();
    }
    HandleClose(overlay[0]);
}

TEST_F(PostProc, DrawsAFrameWithoutEffectsDirectly) {
    const HGrMaterial material = GrBuildSolidMaterial(0xFF00FF00);
    const HGrModel model = GrBuildQuadModel({-1, -1, 1, 1}, 0.5f, GR_TEXTURE_MODE_PICTURE, material);
    GrModelSetFrustum(model);
    TArray<HGrModel> scene;
    scene.Add(model);
    m_recorder.Clear();
    PostProcRender(&scene, nullptr, true, 0xFF123456);
    // Read without a flush: the records have to be through when PostProcRender returns.
    const std::vector<DdiCmdClear> clears = m_recorder.All<DdiCmdClear>();
    ASSERT_EQ(clears.size(), 1u);
    EXPECT_EQ(clears[0].color, 0xFF123456u);
    EXPECT_EQ(m_recorder.All<DdiCmdDrawGeoset>().size(), 1u);
    EXPECT_TRUE(m_recorder.All<DdiCmdSetRenderTarget>().empty());

    // Where effects can't be drawn, a glow is laid over the frame.
    PostProcInit(0);
    // Nothing is enabled now, but the bloom base still counts: the glow is appended to the
    // caller's array as a second model, hence both counts of 2.
    PostProcSetBloomBase(1, false);
    PostProcUpdate(0.1f);
    m_recorder.Clear();
    PostProcRender(&scene, nullptr, false, 0);
    EXPECT_EQ(m_recorder.All<DdiCmdDrawGeoset>().size(), 2u);
    EXPECT_EQ(scene.Count(), 2u);
    HandleClose(model);
    HandleClose(material);
}
