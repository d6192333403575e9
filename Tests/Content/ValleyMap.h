#pragma once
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
