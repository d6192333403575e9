/*
 * Draws one frame, either straight through the device or by way of intermediate surfaces on which
 * the effects run. PostProcRender picks the way from the effects that are active and enabled, the
 * device's abilities and the targets. On the long way the order is fixed: occlusion, the rest of
 * the scene, motion blur, bloom and tint, FXAA, overlay, where a pass reads the surface that an
 * earlier one left. The direct way replaces bloom by a quad that is built when first needed and
 * kept until PostProcDropGlow.
 */
#include <algorithm>
#include <utility>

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
    // The quad's frustum and transform are set while these stacks hold the temporary view, and the
    // pops give the caller's transforms back.
    for (const EGrTransform stack : stacks) {
        GrTransformPush(stack);
        GrTransformLoadIdentity(stack);
    }
    // The same unit square as the quad, which therefore fills the view exactly.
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
        // 128 is neutral for an op that doubles (128 / 255 * 2 is about 1). Bloom 1 without
        // smoothing gives 0.25 * 255 + 128 = 191, about 1.5 times; from about bloom 2 on, the cap
        // of 255 holds.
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
    // The empty handle makes RenderDirectly build a new model when it next needs one.
    s_glow = {};
}

void PostProcRender(TArray<HGrModel>* scene, const TArray<HGrModel>* overlay, bool clearColor, GrColor color) {
    const PostProcState& state = PostProcGetState();
    const bool hasOverlay = overlay && !overlay->IsEmpty();
    // An overlay with models in it counts as an effect, so it can bring on the long way even when
    // nothing else is active.
    const u32 effects = (state.active | (hasOverlay ? u32{POSTPROC_OVERLAY} : 0)) & state.enabled;
    const u32 clearFlags = clearColor ? GR_CLEAR_COLOR | GR_CLEAR_DEPTH : u32{GR_CLEAR_DEPTH};
    const bool isPossible =
        GrDeviceGetMetric({}, GR_METRIC_SHADER_QUALITY) && GrDeviceGetDebugMode({}) <= GR_DEBUG_NO_CULLING;
    // The targets are prepared last, only for a frame that would use them; a failure there falls
    // back to the direct way.
    if (!effects || !isPossible || !PostProcTargetsPrepare()) {
        RenderDirectly(scene, clearFlags, color);
        return;
    }

    // The trail is laid over the new frame before that becomes the next one's trail.
    const bool drawsBackBuffer = GrDeviceGetMetric({}, GR_METRIC_ANTIALIAS) || effects & POSTPROC_MOTION_BLUR;
    const bool occludes = effects & POSTPROC_SSAO;
    const u32 surface = drawsBackBuffer ? u32{POST_SURFACE_BACK_BUFFER} : POST_SURFACE_SCENE;
    const u32 depth = occludes && !drawsBackBuffer ? POST_SURFACE_DEPTH : POST_SURFACE_BACK_BUFFER_DEPTH;
    // The overlay is hidden by the scene, whose depth goes with its surface; nothing older may hide it.
    if (hasOverlay && !drawsBackBuffer && !occludes)
        PostProcBeginScene(POST_SURFACE_BACK_BUFFER, POST_SURFACE_BACK_BUFFER_DEPTH, GR_CLEAR_DEPTH, 0);
    u32 light = POST_SURFACE_HALF_1, between = POST_SURFACE_HALF_0;
    if (occludes && drawsBackBuffer) {  // whose own depth can't be read
        std::swap(light, between);
        // A pass of the ground for its depth alone, ahead of the real scene; the ground is drawn
        // again below. POST_SURFACE_FULL is only borrowed for colour.
        PostProcBeginScene(POST_SURFACE_FULL, POST_SURFACE_DEPTH, GR_CLEAR_DEPTH, color);
        PostProcRenderModels(POST_SURFACE_FULL, POST_SURFACE_DEPTH, scene->Span(), GR_RENDER_GROUND);
        PostProcOcclude(between, light);
    }
    PostProcBeginScene(surface, depth, clearFlags, color);
    if (occludes) {
        PostProcRenderModels(surface, depth, scene->Span(), GR_RENDER_GROUND);
        if (!drawsBackBuffer) PostProcOcclude(between, light);
        // The occlusion goes on between the ground and the rest, so that it darkens only the
        // ground.
        PostProcTransfer(light, surface);
    }
    PostProcRenderModels(surface, depth, scene->Span(), occludes ? u32{GR_RENDER_REST} : 0);
    if (effects & POSTPROC_MOTION_BLUR) PostProcMotionBlurPass(POST_SURFACE_BACK_BUFFER, state.motionBlur);
    // Bloom, tint and FXAA start from the scene surface. The copy comes after the motion blur so
    // that they see the blurred picture.
    if (drawsBackBuffer) PostProcCopy(POST_SURFACE_BACK_BUFFER, POST_SURFACE_SCENE);

    // The surface that holds the picture so far. Bloom with FXAA goes from the scene to
    // POST_SURFACE_FULL to the back buffer, because FXAA can't read the surface it writes; bloom
    // alone goes directly to the back buffer.
    u32 result = POST_SURFACE_SCENE;
    if (effects & (POSTPROC_BLOOM | POSTPROC_TINT)) {
        result = effects & POSTPROC_FXAA ? POST_SURFACE_FULL : POST_SURFACE_BACK_BUFFER;
        PostProcComposite(state, PostProcBuildBloom(effects & POSTPROC_BLOOM_HD), result, effects & POSTPROC_TINT);
    }
    if (effects & POSTPROC_FXAA)
        PostProcFxaaPass(result, POST_SURFACE_BACK_BUFFER);
    else if (result == POST_SURFACE_SCENE && !drawsBackBuffer)
        PostProcCopy(result, POST_SURFACE_BACK_BUFFER);
    // Drawn last, so that no effect touches it, and with the scene's depth surface still in place.
    if (hasOverlay) {
        PostProcRenderModels(POST_SURFACE_BACK_BUFFER, depth, overlay->Span(), GR_RENDER_OVERLAY);
        GrDeviceFlush({});
    }
    PostProcEnd();
}
