#pragma once
#include "Base/Math.h"
#include "Graphics/GrLight.h"
#include "Graphics/Picture.h"
#include "Image/GrImage.h"
#include "Model/MdlTex.h"
#include "Model/ModelFiles.h"

// Models under a sun, on a device that draws in memory.
class CModelScene {
public:
    static constexpr Coord2u DIMS = {320, 160};

    CModelScene() : m_device(DIMS, "Model"), m_sun(GrLightCreate(GR_LIGHT_DIRECTIONAL, {255, 240, 220}, 0.9f)) {
        GrLightSetColor2(m_sun, {60, 70, 90}, 1);
        GrLightSetDirection(m_sun, {1, 2, 3}, false);  // from above, behind the viewer's left shoulder
    }
    ~CModelScene() {
        for (const HModel model : m_models)
            HandleClose(model);
        HandleClose(m_sun);
    }

    // A picture of 64 x 64 pixels in the archive.
    template <class F>
    static std::u16string WriteTexture(u32 fileId, F getColor) {
        u8** bits = GrImageAlloc(GR_FORMAT_ARGB8888, {64, 64}, 1);
        GrColor* const pixels = reinterpret_cast<GrColor*>(bits[0]);
        for (u32 i = 0; i < 64 * 64; ++i)
            pixels[i] = getColor(i % 64, i / 64);
        TArray<u8> file;
        EXPECT_TRUE(GrImageWrite(file, u"dds", bits, nullptr, GR_FORMAT_ARGB8888, {64, 64}, 1));
        GrImageFree(bits);
        return CModelFiles::Write(fileId, file.Span());
    }

    HModel Add(const std::u16string& name, const Coord3f& position, std::span<const HGrTexture> textures = {}) {
        const HModel model = ModelCreate(name.c_str(), position, 0, textures);
        EXPECT_TRUE(ModelIsLoaded(model));
        return m_models.emplace_back(model);
    }

    void LookFrom(const Coord3f& eye, const Coord3f& target, f32 fieldOfView = 0.6f) {
        PictureLookFrom(eye, target, fieldOfView);
        ModelSetView(eye, MathNormalize(target - eye));
    }

    void Draw(f32 seconds = 1) {
        while (!std::ranges::all_of(m_models, [](HModel m) { return ModelMaterialsReady(ModelFromHandle(m)); }))
            GrDeviceEndFrame({});
        ModelUpdate(seconds);
        for (u32 pass = 0; pass < 2; ++pass) {  // those that have just become ready fade in
            m_list.Truncate(0);
            for (const HModel model : m_models)
                ModelAnimate(model, seconds, &m_list, 0);
            if (!pass) ModelUpdate(5);
        }
        GrModelsSetFrustum(m_list.Span());
        GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0xFF304060);
        GrDeviceRender({}, m_list.Span(), 0);
        ASSERT_TRUE(GrDeviceFlush({}));
    }

    CModelFiles m_files;
    const CPictureDevice m_device;
    const HGrLight m_sun;
    std::vector<HModel> m_models;
    ModelList m_list;
};
