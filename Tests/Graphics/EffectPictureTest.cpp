#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <thread>

#include "Graphics/GrCloud.h"
#include "Graphics/GrLightning.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrStreak.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Graphics/Picture.h"
#include "Image/GrImage.h"

// Effects as they look after a while, seen from the side.

namespace {

constexpr Coord2u SIZE = {240, 180};
constexpr f32 STEP = 1 / 60.0f;

// White with an alpha that falls towards the edges; `across` only from top to bottom.
HGrTexture MakeGlow(bool across) {
    constexpr u32 DIM = 32;
    u8** bits = GrImageAlloc(GR_FORMAT_ARGB8888, {DIM, DIM}, 0);
    GrColor* pixels = reinterpret_cast<GrColor*>(bits[0]);
    for (u32 i = 0; i < DIM * DIM; ++i) {
        const f32 x = (i % DIM + 0.5f) / DIM * 2 - 1, y = (i / DIM + 0.5f) / DIM * 2 - 1;
        const f32 distance = across ? std::fabs(y) : std::hypot(x, y);
        pixels[i] = GrColorMake(255, 255, 255, static_cast<u32>(255 * std::max(0.0f, 1 - distance)));
    }
    GrImageBuildMips(bits, nullptr, GR_FORMAT_ARGB8888, DIM, DIM, 1, 0, 0);
    return GrTextureCreate({bits, GR_FORMAT_ARGB8888, {DIM, DIM}, 0, GR_TEXTURE_TRANSFER_OWNERSHIP});
}

void Draw(HGrGeoset effect, u32 op, bool across, u32 materialFlags = 0) {
    const HGrTexture texture = MakeGlow(across);
    const u32 flags = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_LIT_COLOR | GR_TEXFLAG_LIT_ALPHA | GR_TEXFLAG_CLAMP_V;
    const HGrMaterial material = GrMaterialCreate(1, &texture, &op, &flags, nullptr, nullptr,
                                                  materialFlags | GR_MATERIAL_DISABLE_CULLING, GR_SORT_PARTICLES);
    const HGrModel model = GrModelCreate(1, &effect, &material);
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrModelSetTransform(model, 0);
    GrModelSetFrustum(model);
    GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0xFF182030);
    GrDeviceRender({}, {&model, 1}, 0);
    EXPECT_TRUE(GrDeviceFlush({}));
    HandleClose(model);
    HandleClose(material);
    HandleClose(texture);
}

// Chance begins anew with each thread, so that every run looks alike.
void WithNewChance(const std::function<void()>& act) {
    std::thread(act).join();
}

// A second or so of an effect's life.
template <class F>
void Play(F step) {
    WithNewChance([&] {
        for (u32 i = 0; i < 90; ++i)
            step(i * STEP);
    });
}

class EffectPicture : public testing::Test {
protected:
    EffectPicture() : m_device(SIZE) {
        GrTransformSetOccluders({});
        PictureLookFrom({0, -300, -120}, {0, 0, -60}, 0.8f, 2000);
    }
    const CPictureDevice m_device;
};

}  // namespace

TEST_F(EffectPicture, ParticleCloud) {
    // A torch that is carried to the right. Its flames turn from yellow to red and go out as they grow.
    const HGrCloud cloud = GrCloudCreate(0, 20, {}, {0, 0, -150}, 0.8f, {0.8f, 1.4f}, 0, {}, GR_CLOUD_QUAD_GEOMETRY);
    const f32 times[] = {0, 0.4f, 1.4f}, scales[] = {10, 20, 40};
    const GrColor colors[] = {0xC0FFC040, 0x80FF5010, 0x00802010};
    GrCloudSetScaleRamp(cloud, 3, times, scales);
    GrCloudSetColorRamp(cloud, 3, times, colors);
    GrCloudAddEmitter(cloud, GR_CLOUD_SHAPE_SPHERE, 0.008f, {0, 8}, {}, {0, 0.2f}, {0, 0}, {0, 30}, {1, 1});
    Play([&](f32 time) {
        GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
        GrTransformTranslate(GR_TRANSFORM_WORLD, {-60 + 60 * time, 0, 0});
        GrCloudSetEmitterTransform(cloud, 0);
        const bool enabled = true;
        GrCloudUpdate(cloud, STEP, nullptr, {&enabled, 1});
    });
    Draw(cloud, GR_TEXOP_ADD_ALPHA, false);
    EXPECT_TRUE(m_device.LooksLike("Cloud"));
    HandleClose(cloud);
}

TEST_F(EffectPicture, Lightning) {
    const HGrLightning lightning = GrLightningCreate(0, {0.2f, 0.4f}, 15, 24, 0, 50, 4, 0.25f, 0);
    const f32 times[] = {0, 0.4f};
    const GrColor colors[] = {0xFFFFFFFF, 0x204060FF};
    GrLightningSetColorRamp(lightning, 2, times, colors);
    WithNewChance([&] { GrLightningAddSource(lightning, GR_LIGHTNING_SHAPE_SPHERE, 0.05f, {0, 10}, {0, 0, -150}, 3); });
    GrLightningAddTarget(lightning, GR_LIGHTNING_SHAPE_RING, {0, 15}, {-110, 0, 0});
    GrLightningAddTarget(lightning, GR_LIGHTNING_SHAPE_RING, {0, 15}, {90, 0, 0});
    Play([&](f32) { GrLightningUpdate(lightning, STEP, 1, 3); });
    Draw(lightning, GR_TEXOP_ADD_ALPHA, true);
    EXPECT_TRUE(m_device.LooksLike("Lightning"));
    HandleClose(lightning);
}

TEST_F(EffectPicture, Streak) {
    // A blade that swings round.
    const HGrStreak streak = GrStreakCreate(0);
    GrStreakAddEmitter(streak, 0.5f, 0.02f, 1, 0);
    GrStreakSetEmitterColor(streak, 0, 0xE0A0D0FF);
    Play([&](f32 time) {
        const f32 angle = 6 * time;
        const Coord3f blade = {std::cos(angle), 0.3f * std::sin(angle), std::sin(angle)}, center = {0, 0, -60};
        GrStreakUpdateEmitter(streak, 0, STEP, center + blade * 40, {}, center + blade * 100, {});
        GrStreakUpdateBounds(streak);
    });
    Draw(streak, GR_TEXOP_BLEND, true);
    EXPECT_TRUE(m_device.LooksLike("Streak"));
    HandleClose(streak);
}
