/*
 * Draws a 3D scene that glides from one model and colour to another. Choose sets targets and may
 * start a track, Update moves the current values towards them, and Render draws what Update has
 * reached, so a choice doesn't show until Update runs. The tables below tie ranges of store
 * entries to a look and a track.
 */
#include "Pregame/Store/StoreBackdrop.h"

#include <algorithm>

#include "Frame/FrApi.h"
#include "Frame/FrContent.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTransform.h"
#include "Pregame/Store/StoreRules.h"
#include "Sound/SndMain.h"
#include "Text/ConstFile.h"

namespace IUi::Store {

namespace {

// BackdropLook::model is an index into this table, so its order must fit the looks; the
// constructor reads MODELS entries of it.
constexpr u32 MODEL_FILES[] = {193159, 193156, 296983, 272066, 200569};
// Even at weight 1 a model is drawn at 102 of 255, so the colour behind it shows through.
constexpr f32 WEIGHT_SECONDS = 0.25f, FULL_OPACITY = 0.4f * 255;
constexpr Coord3f EYE{-60, 0, 0}, UP{0, 0, -1};
constexpr f32 FIELD_OF_VIEW = 1.3089970f, FAR_PLANE = 1000;

struct Theme {
    BackdropLook look;
    u32 track;
};
constexpr Theme s_first{{0, {4, 16, 97}}, 0xA916DEDA}, s_second{{1, {95, 66, 22}}, 0x41BDBC26};
constexpr Theme s_third{{3, {113, 63, 106}}, 0x6838B489}, s_expansion{{2, {60, 25, 39}}, 0xF1145736};
constexpr struct {
    u32 first, count;
    const Theme& theme;
} s_groups[] = {
    {STORE_FIRST_PLAIN_VARIANTS, STORE_REGION_VARIANTS + 1, s_first},
    {STORE_FIRST_VARIANTS, STORE_REGION_VARIANTS, s_first},
    {STORE_FIRST_DELUXE_VARIANTS, STORE_REGION_VARIANTS, s_first},
    {STORE_SKILLS_WITH_CORE, 1, s_first},
    {STORE_SECOND_VARIANTS, STORE_REGION_VARIANTS + 1, s_second},
    {STORE_SKILLS_WITH_CORE + 1, 1, s_second},
    {STORE_THIRD, 2, s_third},
    {STORE_SKILLS_WITH_CORE + 2, 1, s_third},
    {STORE_EXPANSION_PREVIEW, 2, s_expansion},
};

void PlayMusic(const Theme& theme) {
    constexpr i32 MUSIC_STATE_CHOSEN_TRACK = 4;
    SndSetMusicState(MUSIC_STATE_CHOSEN_TRACK, static_cast<i32>(theme.track));
}

// The clamp comes before the cast, as a negative float has no defined value as a u32. Fractions
// are cut: 127.5 gives 127.
u32 ToByte(f32 value) {
    return static_cast<u32>(std::clamp(value, 0.0f, 255.0f));
}

// Over all that is there, which shows through.
void DrawVeil(GrColor color, f32 opacity) {
    const HGrMaterial material = GrBuildColorMaterial(
        color, GR_MATERIAL_FLAT | GR_MATERIAL_NO_HAZE | GR_MATERIAL_NO_DEPTH_TEST | GR_MATERIAL_DISABLE_CULLING, 0);
    const HGrModel model = GrBuildQuadModel({-1, -1, 1, 1}, 0, GR_TEXTURE_MODE_PICTURE, material);
    HandleClose(material);
    GrModelSetOpacity(model, ToByte(opacity * 255));
    // The quad gets its frustum from an identity view and a flat projection from -1 to 1. The pops
    // then bring back the camera set by Render, which the models drawn after the veil need.
    GrTransformPush(GR_TRANSFORM_PROJECTION);
    GrTransformPush(GR_TRANSFORM_VIEW);
    GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
    GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
    GrTransformOrtho(GR_TRANSFORM_PROJECTION, {-1, -1, 1, 1}, 1);
    GrModelSetFrustum(model);
    GrTransformPop(GR_TRANSFORM_PROJECTION);
    GrTransformPop(GR_TRANSFORM_VIEW);
    GrDeviceRender({}, {&model, 1}, 0);
    GrDeviceFlush({});
    HandleClose(model);
}

}  // namespace

CBackdrop::CBackdrop() {
    for (u32 i = 0; i < MODELS; ++i) {
        m_models[i] = ModelCreate(ConstFileName(MODEL_FILES[i]), {}, MODEL_CREATE_NO_IMPOSTOR | MODEL_CREATE_MTL_100);
        m_modelWeights[i].smoothTime = WEIGHT_SECONDS;
    }
}

CBackdrop::~CBackdrop() {
    for (const HModel model : m_models)
        HandleClose(model);
    PlayMusic(s_expansion);
}

void CBackdrop::Choose(const BackdropLook& pageLook, u32 entryId) {
    const BackdropLook* look = &pageLook;
    // A match replaces the page's look and starts the theme's track; without one the music stays
    // as it is.
    for (const auto& group : s_groups) {
        if (!StoreIsAmong(entryId, group.first, group.count)) continue;
        look = &group.theme.look;
        PlayMusic(group.theme);
    }
    m_color.target = look->color;
    for (u32 i = 0; i < MODELS; ++i)
        m_modelWeights[i].target = i == look->model;
}

void CBackdrop::Update(f32 seconds) {
    MathSmoothDamp3(m_color, seconds);
    for (TSmoothDamp<f32>& weight : m_modelWeights)
        MathSmoothDamp(weight, seconds);
}

void CBackdrop::Render(FrameId frameId, const FrameMsgRender3d& render) {
    FrameSetProjection(frameId, FIELD_OF_VIEW, FAR_PLANE, 0);
    GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
    GrTransformLookAt(GR_TRANSFORM_VIEW, EYE, {}, UP);
    ModelSetView(EYE, MathNormalize(Coord3f{} - EYE));
    GrDeviceSetRenderTarget({}, {}, true);
    GrDeviceSetViewport({}, render.viewport);
    const GrColor color = GrColorMake(ToByte(m_color.value.z), ToByte(m_color.value.y), ToByte(m_color.value.x));
    const f32 shown = FrameGetShownOpacity(frameId);
    // While the frame fades, the colour already on the target is kept and DrawVeil lays the new
    // one over it in proportion; only the depth is cleared.
    GrDeviceClear({}, shown < 1 ? GR_CLEAR_DEPTH : GR_CLEAR_COLOR | GR_CLEAR_DEPTH, color);
    if (shown < 1) DrawVeil(color, shown);
    for (u32 i = 0; i < MODELS; ++i) {
        // A model is animated even when it is invisible, so its motion has gone on when it fades
        // in again. At weight 0.5 in a frame shown by half, the opacity is 25.
        ModelAnimate(m_models[i], render.elapsed, &m_renderList, 0);
        if (const u32 opacity = ToByte(m_modelWeights[i].value * FULL_OPACITY * shown);
            opacity && m_renderList.Count()) {
            for (const HGrModel model : m_renderList)
                GrModelSetOpacity(model, opacity);
            GrModelsSetFrustum(m_renderList.Span());
            GrDeviceRender({}, m_renderList.Span(), 0);
            GrDeviceFlush({});
        }
        // The models share this list, so it must be empty before the next one fills it.
        m_renderList.Truncate(0);
    }
}

}  // namespace IUi::Store
