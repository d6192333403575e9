/*
 * Draws a small lit scene with a see-through pane and asks the device whether the result looks
 * like the picture named Scene. The device, view and lights are set up first; then a scene object
 * collects models built from freshly made geosets and materials, which go to the device in one
 * call. Handles are taken over by the helper that receives them, so the nested calls leave the
 * test just the two lights to close.
 */
#include <gtest/gtest.h>

#include "Graphics/GrGeoset.h"
#include "Graphics/GrLight.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Graphics/Picture.h"
#include "Image/GrImage.h"

// A small scene with all that the world is drawn with: textures with mip levels, a sun, a lamp, and glass.

namespace {

constexpr Coord2u SIZE = {320, 240};

HGrTexture MakeCheckers(GrColor a, GrColor b) {
    u8** bits = GrImageAlloc(GR_FORMAT_ARGB8888, {64, 64}, 0);
    GrColor* pixels = reinterpret_cast<GrColor*>(bits[0]);
    // As i / 8 equals x / 8 + 8 * y, its parity is that of the column of squares, and i / 64 / 8
    // adds the row of squares. Pixel 0 gives 0 and so b, pixel 8 gives 1 and so a, and pixel 512,
    // eight rows down, gives 64 + 1 and so a.
    for (u32 i = 0; i < 64 * 64; ++i)
        pixels[i] = (i / 8 + i / 64 / 8) % 2 ? a : b;
    GrImageBuildMips(bits, nullptr, GR_FORMAT_ARGB8888, 64, 64, 1, 0, 0);
    // The flag hands the bits to the texture, so they are not freed here.
    return GrTextureCreate({bits, GR_FORMAT_ARGB8888, {64, 64}, 0, GR_TEXTURE_TRANSFER_OWNERSHIP});
}

// Takes over the texture handle: it is closed as soon as the material is made, so the caller must
// not use it afterwards.
HGrMaterial MakeMaterial(HGrTexture texture, u32 op, u32 textureFlags, u32 materialFlags = 0) {
    const HGrMaterial material =
        GrMaterialCreate(1, &texture, &op, &textureFlags, nullptr, nullptr, materialFlags, GR_SORT_PLAIN);
    HandleClose(texture);
    return material;
}

class CScene {
public:
    void Add(HGrGeoset geoset, HGrMaterial material, GrColor color, const Coord3f& position, f32 turn) {
        const HGrModel model = GrModelCreate(1, &geoset, &material, &color);
        HandleClose(geoset);
        HandleClose(material);
        // Starting from identity keeps the place of the model added before out of this one. The
        // transform has to be complete before GrModelSetTransform is called.
        GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
        GrTransformTranslate(GR_TRANSFORM_WORLD, position);
        GrTransformRotate(GR_TRANSFORM_WORLD, turn, {0, 0, 1});
        GrModelSetTransform(model, 0);
        GrModelSetFrustum(model);
        m_models.push_back(model);
    }
    ~CScene() {
        for (HGrModel model : m_models)
            HandleClose(model);
    }
    std::vector<HGrModel> m_models;
};

}  // namespace

TEST(ScenePicture, ShowsLitAndTexturedModels) {
    const CPictureDevice device(SIZE);
    GrTransformSetOccluders({});
    PictureLookFrom({-12, -3, -6}, {0, 0, 0}, 0.8f, 500);

    const HGrLight sun = GrLightCreate(GR_LIGHT_DIRECTIONAL, {255, 240, 220}, 0.9f);
    GrLightSetColor2(sun, {60, 70, 90}, 1);
    GrLightSetDirection(sun, {1, 2, 3}, false);  // from above, behind the viewer's left shoulder
    const HGrLight lamp = GrLightCreate(GR_LIGHT_OMNI, {255, 40, 40}, 2);
    // About 3.9 from the cylinder's place and 7.4 from the cube's, so both lie within the 8 given
    // as range.
    GrLightSetPosition(lamp, {-3, -4, -2}, false);
    GrLightSetRange(lamp, 0, 8);
    {
        constexpr u32 LIT = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_LIT_COLOR | GR_TEXFLAG_MIP_LINEAR;
        CScene scene;
        // Down is positive z. The floor reaches from 1 to 1.5, the cube from -1 to 1 and the pane
        // from -0.5 to 1, so cube and pane stand on the floor.
        scene.Add(GrBuildBoxGeoset({-8, -8, 0}, {8, 8, 0.5f}),
                  MakeMaterial(MakeCheckers(0xFF80A080, 0xFF607060), 0, LIT), 0xFFFFFFFF, {0, 0, 1}, 0);
        scene.Add(GrBuildBoxGeoset({-1, -1, -1}, {1, 1, 1}), MakeMaterial(MakeCheckers(0xFFFFFFFF, 0xFF2040C0), 0, LIT),
                  0xFFFFFFFF, {0, 2.5f, 0}, 0.5f);
        scene.Add(GrBuildCylinderGeoset({}, 1, {1, -2}, 24), MakeMaterial(GrBuildColorTexture(0xFFE0E0E0), 0, LIT),
                  0xFFFFFFFF, {0, -2.5f, 0}, 0);
        // A pane of green glass in front of both.
        scene.Add(GrBuildBoxGeoset({0, -3, -1.5f}, {0.01f, 3, 0}),
                  MakeMaterial(GrBuildColorTexture(0xFFFFFFFF), GR_TEXOP_BLEND,
                               GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_COLOR | GR_TEXFLAG_MODEL_ALPHA),
                  0x6000FF00, {-4, 0, 1}, 0);
        GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0xFF304060);
        GrDeviceRender({}, scene.m_models, 0);
        ASSERT_TRUE(GrDeviceFlush({}));
    }

    EXPECT_TRUE(device.LooksLike("Scene"));
    HandleClose(lamp);
    HandleClose(sun);
}
