/*
 * Steps four moving models through two seconds, 60 steps of 1/30 s, and compares a picture of the
 * last step with the stored one. The models are animated together into one list that is emptied at
 * each step, so only the final state is drawn.
 */
#include "Base/Math.h"
#include "Graphics/GrLight.h"
#include "Graphics/GrModel.h"
#include "Graphics/Picture.h"
#include "Model/MdlApi.h"
#include "Text/ConstEffect.h"
#include "World.h"

// What shows on characters and is carried by them.
TEST_F(SampleWorld, HasWhatFliesWavesAndStrikes) {
    const CPictureDevice device({480, 200}, "Content");
    const HGrLight sun = GrLightCreate(GR_LIGHT_DIRECTIONAL, {255, 240, 220}, 0.9f);
    GrLightSetColor2(sun, {60, 70, 90}, 1);
    GrLightSetDirection(sun, {1, 2, 3}, false);
    PropContextSet(nullptr);  // time goes on by itself
    ModelSetWind({0, 900, 0});
    const Coord3f eye{-250, 0, -90}, target{0, 0, -50};
    PictureLookFrom(eye, target, 0.6f);
    ModelSetView(eye, MathNormalize(target - eye));

    constexpr u32 FLAG = 254695;
    std::vector<HModel> models;
    const auto add = [&](u32 fileId, const Coord3f& position) {
        char16_t name[FILE_ID_MAX_PATH];
        FileIdToPath(fileId, name);
        // The lambda returns the handle by value, although emplace_back gives a reference. So
        // `arrow` and `bolt` stay valid when the vector grows.
        return models.emplace_back(ModelCreate(name, position, 0));
    };
    add(FLAG, {0, -90, 0});
    const HModel arrow = add(FILE_ARROW, {0, 0, -30}), bolt = add(FILE_EFFECTS + u32{EFFECT_LIGHTNING}, {0, 0, -60});
    add(FILE_AURAS + u32{AURA_BURNING}, {-40, -105, -40});
    ModelSetParam(bolt, 1, {0, 0, -90, 0});
    ModelSetParam(bolt, 2, {0, 120, -60, 0});
    ModelList list;
    for (u32 step = 0; step < 60; ++step) {
        constexpr f32 STEP = 1 / 30.0f;
        // Moves the arrow along y from -60 to 87.5 at the last step, 75 units a second, so that
        // anything depending on its motion sees a steady flight.
        ModelSetPositionForward(arrow, {0, -60 + 2.5f * static_cast<f32>(step), -30}, {0, 1, 0});
        GrDeviceEndFrame({});
        ModelUpdate(STEP);
        list.Truncate(0);
        for (const HModel model : models)
            ModelAnimate(model, STEP, &list, 0);
    }
    GrModelsSetFrustum(list.Span());
    GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0xFF304060);
    GrDeviceRender({}, list.Span(), 0);
    ASSERT_TRUE(GrDeviceFlush({}));
    EXPECT_TRUE(device.LooksLike("Effects"));
    for (const HModel model : models)
        HandleClose(model);
    HandleClose(sun);
    ModelShutdown();
}
