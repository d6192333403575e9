#include <algorithm>

#include "Graphics/GrDevice.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Graphics/PostProc/PostProcInternal.h"

namespace {

HGrModel s_glow;  // covers the screen and makes it lighter

HGrModel MakeGlow() {
    const HGrTexture white = GrBuildColorTexture(0xFFFFFFFF);
    const u32 op = GR_TEXOP_MODULATE_2X;
    const u32 flags = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_COLOR | GR_TEXFLAG_MODEL_ALPHA;
    const HGrMaterial material =
        GrMaterialCreate(1, &white, &op, &flags, nullptr, nullptr, GR_MATERIAL_FULL_SCREEN_PASS, GR_SORT_PARTICLES);
    HandleClose(white);
    const HGrModel model = GrBuildQuadModel({0, 0, 1, 1}, 0, GR_TEXTURE_MODE_PICTURE, material);
    HandleClose(material);
    constexpr EGrTransform stacks[] = {GR_TRANSFORM_WORLD, GR_TRANSFORM_VIEW, GR_TRANSFORM_PROJECTION};
    for (const EGrTransform stack : stacks) {
        GrTransformPush(stack);
        GrTransformLoadIdentity(stack);
    }
    GrTransformOrtho(GR_TRANSFORM_PROJECTION, {0, 0, 1, 1}, 1);
    GrModelSetFrustum(model);
    GrModelSetTransform(model, 0);
    for (const EGrTransform stack : stacks)
        GrTransformPop(stack);
    return model;
}

void RenderDirectly(TArray<HGrModel>* scene, u32 clearFlags, GrColor color) {
    PostProcForgetScene();
    const PostProcState& state = PostProcGetState();
    if (state.bloom > 0 && GrDeviceGetDebugMode({}) <= GR_DEBUG_NO_CULLING) {
        if (!s_glow) s_glow = MakeGlow();
        const f32 strength = state.bloom * (state.bloomAddSmooth ? 0.125f : 0.25f);
        const u32 grey = static_cast<u32>(std::min(255.0f, strength * 255 + 128));
        GrModelSetColor(s_glow, GrColorMake(grey, grey, grey, grey));
        scene->Add(s_glow);
    }
    GrDeviceClear({}, clearFlags, color);
    GrDeviceRender({}, scene->Span(), 0);
    GrDeviceFlush({});
}

}  // namespace

void PostProcDropGlow() {
    HandleCloseSafe(s_glow);
    s_glow = {};
}

void PostProcRender(TArray<HGrModel>* scene, const TArray<HGrModel>* overlay, bool clearColor, GrColor color) {
    const PostProcState& state = PostProcGetState();
    const bool hasOverlay = overlay && !overlay->IsEmpty();
    const u32 effects = (state.active | (hasOverlay ? u32{POSTPROC_OVERLAY} : 0)) & state.enabled;
    const u32 clearFlags = clearColor ? GR_CLEAR_COLOR | GR_CLEAR_DEPTH : u32{GR_CLEAR_DEPTH};
    const bool isPossible =
        GrDeviceGetMetric({}, GR_METRIC_SHADER_QUALITY) && GrDeviceGetDebugMode({}) <= GR_DEBUG_NO_CULLING;
    if (!effects || !isPossible || !PostProcTargetsPrepare()) {
        RenderDirectly(scene, clearFlags, color);
        return;
    }

    // The trail is laid over the new frame before that becomes the next one's trail.
    const bool drawsBackBuffer = GrDeviceGetMetric({}, GR_METRIC_ANTIALIAS) || effects & POSTPROC_MOTION_BLUR;
    const u32 surface = drawsBackBuffer ? u32{POST_SURFACE_BACK_BUFFER} : POST_SURFACE_SCENE;
    // The overlay is hidden by the scene, whose depth goes with its surface; nothing older may hide it.
    if (hasOverlay && !drawsBackBuffer) PostProcBeginScene(POST_SURFACE_BACK_BUFFER, GR_CLEAR_DEPTH, 0);
    PostProcBeginScene(surface, clearFlags, color);
    PostProcRenderModels(surface, scene->Span(), 0);
    if (effects & POSTPROC_MOTION_BLUR) PostProcMotionBlur(state.motionBlur);
    if (drawsBackBuffer) PostProcCopyBackBuffer();

    if (effects & (POSTPROC_BLOOM | POSTPROC_TINT)) {
        PostProcBuildBloom();
        PostProcComposite(state, effects & POSTPROC_TINT);
    } else if (!drawsBackBuffer) {
        PostProcCopy();
    }
    if (hasOverlay) {
        PostProcRenderModels(POST_SURFACE_BACK_BUFFER, overlay->Span(), GR_RENDER_OVERLAY);
        GrDeviceFlush({});
    }
    PostProcEnd();
}
