/*
 * Sets up a world, a drawing device and a sun, and keeps the people a test adds until it ends. A
 * test adds people, points the camera, lets PutTogether finish their textures and then calls Draw,
 * after which the device holds the picture to compare. Models and players stand in two lists,
 * filled side by side, and are closed by the destructor.
 */
#pragma once
#include "Base/Math.h"
#include "Content/World.h"
#include "Graphics/GrLight.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrPerf.h"
#include "Graphics/Picture.h"
#include "View/CpsApi.h"

// People of the sample world under its sun, on a device that draws in memory.
class People : public SampleWorld {
protected:
    static constexpr Coord2u DIMS = {640, 320};

    People() : m_device(DIMS, "View"), m_sun(GrLightCreate(GR_LIGHT_DIRECTIONAL, {255, 226, 176}, 0.85f)) {
        GrLightSetColor2(m_sun, {110, 134, 168}, 0.62f);
        GrLightSetDirection(m_sun, {-0.6f, -0.8f, 0.75f}, false);
        CpsStartup();
    }
    // Models and players go before the systems they belong to are shut down. The device outlives
    // this body, being a member.
    ~People() override {
        for (const HModel model : m_models)
            HandleClose(model);
        for (const HCompositePlayer player : m_players)
            HandleClose(player);
        CpsShutdown();
        HandleClose(m_sun);
        ModelShutdown();
    }

    HCompositePlayer Add(u32 appearance, const Coord3f& position, const Coord3f& forward = {0, 1, 0}) {
        HModel model;
        m_players.push_back(CpsCreatePlayer(0, CPS_RESOLUTION_FULL, appearance, position, &model, nullptr));
        // Creation takes a place but no facing, so the model is turned afterwards.
        ModelSetPositionForward(model, position, forward);
        m_models.push_back(model);
        return m_players.back();
    }

    // The device and the models each keep a view, and both must agree. The target must differ from
    // the eye, or there is no direction to normalize.
    void LookFrom(const Coord3f& eye, const Coord3f& target, f32 fieldOfView) {
        PictureLookFrom(eye, target, fieldOfView);
        ModelSetView(eye, MathNormalize(target - eye));
    }

    // Pictures come from files, and are painted some at a time.
    void PutTogether() {
        // Forty rounds with 2 ms of sleep give the files at least 80 ms to arrive.
        for (u32 i = 0; i < 40; ++i) {
            CpsUpdate();
            GrDeviceEndFrame({});
            usleep(2000);
        }
    }

    // Has to return void, as ASSERT_TRUE demands. The counter covers the current frame, so it is
    // read before any GrDeviceEndFrame.
    void Draw(f32 seconds) {
        ModelSuspendMaterialWait(true);
        ModelUpdate(seconds);
        ModelList models;
        for (const HModel model : m_models)
            ModelAnimate(model, seconds, &models, 0);
        GrModelsSetFrustum(models.Span());
        GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0xFF8FA8B4);
        GrDeviceRender({}, models.Span(), 0);
        ASSERT_TRUE(GrDeviceFlush({}));
        // Every device has room for their bones: none is bent by the processor.
        EXPECT_EQ(GrPerfGetCounter(GR_COUNTER_VERTICES_SOFTWARE_TRANSFORM, GR_PERIOD_CURRENT_FRAME), 0u);
        ModelSuspendMaterialWait(false);
    }

    const CPictureDevice m_device;
    const HGrLight m_sun;
    std::vector<HCompositePlayer> m_players;
    std::vector<HModel> m_models;
};
