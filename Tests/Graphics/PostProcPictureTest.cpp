#include <gtest/gtest.h>

#include "Graphics/GrFont.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/Picture.h"
#include "Graphics/PostProc.h"

namespace {

struct PostProcPicture : testing::Test {
    PostProcPicture() {
        PostProcInit(0x7F);
        Add({20, 0, 70, 80}, 0xFF66803D);
        Add({50, 20, 110, 60}, 0xFF8C4632);
        Add({120, 70, 145, 95}, 0xFFFFFFFF);
        Add({0, 50, 160, 51}, 0xFF83858A);
        Add({80, 0, 81, 120}, 0xFF83858A);
    }
    ~PostProcPicture() override {
        for (const HGrModel model : m_models)
            HandleClose(model);
        PostProcShutdown();
    }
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
        PostProcUpdate(seconds);
        PostProcRender(&scene, overlay, true, 0xFF2F5F6B);
    }
    CPictureDevice m_device{{160, 120}};
    std::vector<HGrModel> m_models;
};

}  // namespace

TEST_F(PostProcPicture, GlowsWhereItIsBright) {
    PostProcSetBloomBase(1, false);
    Render(0.1f);
    EXPECT_TRUE(m_device.LooksLike("PostBloom"));
    const std::vector<GrColor> pixels = m_device.Read();  // the same on both sides of the white square
    EXPECT_NEAR(pixels[37 * 160 + 115] >> 16 & 255, pixels[37 * 160 + 149] >> 16 & 255, 12);
    EXPECT_NEAR(pixels[20 * 160 + 132] >> 16 & 255, pixels[54 * 160 + 132] >> 16 & 255, 12);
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
    PostProcSetTintBase(0, 0xFFFFFFFF, 0.95f);
    PostProcBlendIn(0);
    PostProcSetDistortionTarget(0.1f, 2, 1);
    for (u32 i = 0; i < 40; ++i)
        PostProcUpdate(0.1f);
    Render(0.1f);
    EXPECT_TRUE(m_device.LooksLike("PostWaves"));
}

TEST_F(PostProcPicture, LeavesATrail) {
    PostProcBlendIn(0);
    PostProcSetMotionBlurTarget(0.5f, 1.05f);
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
    const HGrMaterial material = GrMaterialCreate(1, &texture, &op, nullptr, nullptr, nullptr, 0, GR_SORT_PLAIN);
    TArray<HGrModel> overlay;
    overlay.Add(GrBuildQuadModel({5, 85, 45, 115}, 10, GR_TEXTURE_MODE_PICTURE, material));
    overlay.Add(GrBuildQuadModel({40, 10, 155, 45}, 90, GR_TEXTURE_MODE_PICTURE, material));
    HandleClose(material);
    GrModelsSetFrustum(overlay.Span());
    Render(0.1f, &overlay);
    EXPECT_TRUE(m_device.LooksLike("PostOverlay"));
    for (const HGrModel model : overlay)
        HandleClose(model);
}
