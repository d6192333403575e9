#include "Ui/Controls/UiCtlAnimSelection.h"

#include <cmath>

#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Core/UiCtl.h"

namespace {

constexpr u32 FILE_BAND = 164397;
constexpr GrColor COLOR_BAND = 0xFFB08838;  // its two layers add up
constexpr f32 STEP_SECONDS = 0.01666f;

struct Look {
    f32 width;  // of the frame's
    f32 speed;  // turns a second
};
constexpr Look LOOK_NORMAL{10.0f / 77, 0.5f}, LOOK_THIN{4.0f / 77, 0.2f};

// In the unit square; the picture goes round once.
HGrGeoset CreateRing(f32 width, f32 outerV, f32 innerV) {
    constexpr Coord2f CORNERS[] = {{0, 1}, {1, 1}, {1, 0}, {0, 0}, {0, 1}};
    constexpr u32 COUNT = arrsize(CORNERS);
    constexpr u16 INDICES[] = {0, 1, 6, 0, 6, 5, 6, 1, 2, 6, 2, 7, 8, 7, 2, 8, 2, 3, 4, 9, 8, 4, 8, 3};
    struct {
        Coord3f position;
        Coord2f uv;
    } vertices[2 * COUNT];
    const auto inward = [=](f32 edge) { return width + edge * (1 - 2 * width); };
    for (u32 i = 0; i < COUNT; ++i) {
        const f32 u = static_cast<f32>(i) / (COUNT - 1);
        vertices[i] = {{CORNERS[i].x, CORNERS[i].y, 0}, {u, outerV}};
        vertices[COUNT + i] = {{inward(CORNERS[i].x), inward(CORNERS[i].y), 0}, {u, innerV}};
    }
    return GrGeosetCreate(arrsize(vertices), GR_FVF_POSITION | GR_FVF_TEXCOORDS(1), vertices, arrsize(INDICES),
                          INDICES);
}

HGrMaterial CreateMaterial(HGrTexture texture, bool isMoving) {
    constexpr u32 FLAGS = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_COLOR | GR_TEXFLAG_MODEL_ALPHA |
                          GR_TEXFLAG_CLAMP_V | GR_TEXFLAG_WRAP_U;
    constexpr u32 MATERIAL_FLAGS =
        GR_MATERIAL_NO_DEPTH_TEST | GR_MATERIAL_NO_DEPTH_WRITE | GR_MATERIAL_DISABLE_CULLING | GR_MATERIAL_NO_HAZE;
    const u32 op = GR_TEXOP_ADD_ALPHA, flags = isMoving ? FLAGS | GR_TEXFLAG_TRANSFORM : FLAGS;
    return GrMaterialCreate(1, &texture, &op, &flags, nullptr, nullptr, MATERIAL_FLAGS, GR_SORT_PARTICLES);
}

class CUiCtlAnimSelection : public CUiCtl {
public:
    void OnFrameCreate(FrameParam) override {
        const Look look = FrameTestStyles(m_frameId, UI_ANIM_SELECTION_STYLE_THIN) ? LOOK_THIN : LOOK_NORMAL;
        m_speed = look.speed;
        // The lower half of the picture rests, the upper one runs.
        const HGrTexture texture = GrTextureCreateFromFile(ConstFileName(FILE_BAND), GR_TEXTURE_KEEP_RESIDENT);
        const HGrGeoset rings[] = {CreateRing(look.width, 0.5f, 1), CreateRing(look.width, 0, 0.5f)};
        const HGrMaterial materials[] = {CreateMaterial(texture, false), CreateMaterial(texture, true)};
        m_model = GrModelCreate(arrsize(rings), rings, materials);
        GrModelSetColor(m_model, COLOR_BAND);
        for (u32 i = 0; i < arrsize(rings); ++i) {
            HandleClose(rings[i]);
            HandleClose(materials[i]);
        }
        HandleClose(texture);
        Advance(0);
    }

    void OnFrameDestroy() override { HandleClose(m_model); }
    void OnFrameTimer(const FrameMsgTimer& timer) override { Advance(timer.elapsed); }

    void OnFrameDraw(const FrameMsgDraw& draw) override {
        if (!UiIsLayer(draw, FRAME_OVERLAY_LAYER)) return;
        GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
        GrTransformScale3(GR_TRANSFORM_WORLD, {draw.size.width, draw.size.height, 1});
        GrModelSetTransform(m_model, 0);
        GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
        FrameAddModels(m_frameId, {&m_model, 1}, FRAME_OVERLAY_LAYER);
    }

private:
    void Advance(f32 seconds) {
        FrameSetTimer(m_frameId, 0, STEP_SECONDS);
        m_phase = std::fmod(m_phase + m_speed * seconds, 1.0f);
        GrTransformLoadIdentity(GR_TRANSFORM_TEXTURE);
        GrTransformTranslate(GR_TRANSFORM_TEXTURE, {-m_phase, 0, 0});
        GrModelSetTextureTransform(m_model, 0);
        Redraw();
    }

    f32 m_phase = 0;
    f32 m_speed = 0;
    HGrModel m_model;
};

}  // namespace

u32 UiCtlAnimSelectionProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CUiCtlAnimSelection>(hdr, msg, out);
}
