/*
 * Counts calls of malloc and checks that drawing, once warmed up, makes none. One test draws a
 * thousand models through a device whose driver entry just returns OK; the other runs a cloud, a
 * lightning and a streak and fills their geometry into buffers made beforehand. Both set the
 * shared counter to zero partway through their loop, so the first frames may allocate, and read it
 * right after the last frame, before a handle is closed.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "Graphics/EffectInternal.h"
#include "Graphics/GrCloud.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrLight.h"
#include "Graphics/GrLightning.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrStreak.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"

// The sanitizers bring an allocator of their own.
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)

static u32 s_allocations;

extern "C" void* __libc_malloc(std::size_t bytes);
// Takes the place of the C library's malloc for the whole program, so a std::vector that grows is
// counted too where operator new rests on malloc. The memory still comes from the library, so its
// own free can take it back.
extern "C" void* malloc(std::size_t bytes) {
    ++s_allocations;
    return __libc_malloc(bytes);
}

TEST(Frame, OfAThousandModelsAllocatesNothing) {
    // The former entry is kept and put back at the end, so that later tests in this process find
    // it again.
    const DdiExecute before =
        DdiSetEntry(GR_INTERFACE_NULL, [](u32, u32, const GrCommand*) { return u32{DDI_RESULT_OK}; });
    const HGrDevice device = GrDeviceCreate(GR_INTERFACE_NULL);
    const HGrLight sun = GrLightCreate(GR_LIGHT_DIRECTIONAL, {255, 255, 255}, 1);
    const HGrTexture texture = GrBuildColorTexture(0xFFFFFFFF);
    const u32 ops[] = {GR_TEXOP_LOAD, GR_TEXOP_BLEND}, flags = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_LIT_COLOR;
    const HGrMaterial materials[] = {GrMaterialCreate(1, &texture, &ops[0], &flags, nullptr, nullptr, 0, 0),
                                     GrMaterialCreate(1, &texture, &ops[1], &flags, nullptr, nullptr, 0, 15)};
    const HGrGeoset box = GrBuildBoxGeoset({-1, -1, -1}, {1, 1, 1});
    GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
    GrTransformPerspective(GR_TRANSFORM_PROJECTION, 1, 10000, 1, GR_PERSPECTIVE_WIDTH);
    std::vector<HGrModel> models;
    for (u32 i = 0; i < 1000; ++i) {
        // Even models load and odd ones blend, so each frame holds both kinds of material.
        models.push_back(GrModelCreate(1, &box, &materials[i % 2]));
        GrModelSetSubmodelParam(models[i], 0, 1, {});
    }
    for (u32 frame = 0; frame < 10; ++frame) {
        // Frames 0 to 3 may allocate while buffers grow to their size; frames 4 to 9 are counted.
        if (frame == 4) s_allocations = 0;
        GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
        GrTransformTranslate(GR_TRANSFORM_VIEW, {0, 0, 1000.0f + frame});
        for (u32 i = 0; i < models.size(); ++i) {
            GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
            GrTransformTranslate(GR_TRANSFORM_WORLD, {0, 0, static_cast<f32>(i)});
            GrModelSetTransform(models[i], 0);
        }
        GrModelsSetFrustum(models);
        GrDeviceClear({}, GR_CLEAR_COLOR, 0);
        GrDeviceRender({}, models, 0);
        GrDeviceEndFrame({});
    }
    EXPECT_EQ(s_allocations, 0u);

    for (HGrModel model : models)
        HandleClose(model);
    HandleClose(box);
    HandleClose(materials[0]);
    HandleClose(materials[1]);
    HandleClose(texture);
    HandleClose(sun);
    HandleClose(device);
    DdiSetEntry(GR_INTERFACE_NULL, before);
}

TEST(Frame, OfThousandsOfParticlesAllocatesNothing) {
    const HGrCloud cloud = GrCloudCreate(0, 1, {}, {0, 0, 9}, 0.1f, {1, 2}, 0, {}, GR_CLOUD_QUAD_GEOMETRY);
    GrCloudAddEmitter(cloud, GR_CLOUD_SHAPE_SPHERE, 0.0003f, {0, 10}, {}, {0, 1}, {0, 1}, {0, 10}, {1, 2});
    const HGrLightning lightning = GrLightningCreate(0, {0.1f, 0.5f}, 20, 30, 1, 100, 1, 0.2f, 0);
    GrLightningAddSource(lightning, GR_LIGHTNING_SHAPE_SPHERE, 0.05f, {0, 1}, {}, 1);
    GrLightningAddTarget(lightning, GR_LIGHTNING_SHAPE_SPHERE, {0, 1}, {100, 0, 0});
    const HGrStreak streak = GrStreakCreate(0);
    GrStreakAddEmitter(streak, 0.5f, 0.01f, 1, 0);

    // Made before the loop so that they don't count. 0x10000 vertices are as many as a u16 index
    // can tell apart.
    std::vector<EffectVertex> vertices(0x10000);
    std::vector<u16> indices(0x20000);
    for (u32 frame = 0; frame < 600; ++frame) {
        // The effects get 300 frames of 1/60 s, five seconds, to grow; the five seconds after that
        // are counted.
        if (frame == 300) s_allocations = 0;
        const bool enabled = true;
        const f32 x = static_cast<f32>(frame);
        GrCloudUpdate(cloud, 1 / 60.0f, nullptr, {&enabled, 1});
        GrLightningUpdate(lightning, 1 / 60.0f, 1, 1);
        GrStreakUpdateEmitter(streak, 0, 1 / 60.0f, {x, 0, 0}, {}, {x, 1, 0}, {});
        for (HGrGeoset effect : {HGrGeoset(cloud), HGrGeoset(lightning), HGrGeoset(streak)}) {
            CGrDynBase* ptr = static_cast<CGrDynBase*>(GrGeometryFromHandle(effect));
            bool worldSpace;
            ptr->Fill(ptr->GetVertexCount(), vertices.data(), ptr->GetFvf(), ptr->GetIndexCount(), indices.data(),
                      GR_MATRIX_IDENTITY, GR_MATRIX_IDENTITY, &worldSpace, GR_MATERIAL_SORT_SUM);
        }
    }
    EXPECT_EQ(s_allocations, 0u);
    HandleClose(cloud);
    HandleClose(lightning);
    HandleClose(streak);
}

#endif
