#include "Graphics/GrDevice.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrProgramText.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Graphics/PostProc/PostProcInternal.h"
#include "Image/ImgFormat.h"

namespace {

// ---- Programs ----
// Vertices run from 0 to 1 over the screen, from its upper left corner. Coordinates name the corner of a texel, to
// which half a texel is added: the back ends expect that of pictures that have been drawn into.

constexpr char QUAD[] = R"(
    vs_2_0
    mad r0.x, position.x, 2, -1
    mad r0.y, position.y, -2, 1
    mov r0.z, 0
    mov r0.w, 1
    mov oPos, r0
    mad oT0.xy, ScreenDimsInv, 0.5, position
    mad oT1.xy, BloomDimsInv, 0.5, position)";

constexpr char COPY[] = R"(
    ps_2_0
    texld r0, t0, s0
    mov oC0, r0)";

// The mean of 4 x 4 texels, and the more of it the brighter it is.
constexpr char BRIGHT[] = R"(
    ps_2_0
    add r0.xy, t0, ScreenDimsInv
    sub r1.xy, t0, ScreenDimsInv
    mov r2.x, r0.x
    mov r2.y, r1.y
    mov r3.x, r1.x
    mov r3.y, r0.y
    texld r0, r0, s0
    texld r1, r1, s0
    texld r2, r2, s0
    texld r3, r3, s0
    add r0, r0, r1
    add r0, r0, r2
    add r0, r0, r3
    mul r0, r0, 0.25
    mul r1.x, r0.x, 0.2125
    mad r1.x, r0.y, 0.7154, r1.x
    mad r1.x, r0.z, 0.0721, r1.x
    mul r0, r0, r1.x
    mov oC0, r0)";

// Seven texels along `BlurStep`, read as four between them.
constexpr char BLUR[] = R"(
    ps_2_0
    mad r0.xy, BlurStep, -2.24766, t0
    mad r1.xy, BlurStep, -0.444672, t0
    mad r2.xy, BlurStep, 1.33924, t0
    mad r3.xy, BlurStep, 3, t0
    texld r0, r0, s0
    texld r1, r1, s0
    texld r2, r2, s0
    texld r3, r3, s0
    mul r0, r0, 0.147914
    mad r0, r1, 0.487427, r0
    mad r0, r2, 0.328026, r0
    mad r0, r3, 0.0366328, r0
    mov oC0, r0)";

// MotionBlur: offset and scale of the coordinates, opacity.
constexpr char MOTION_BLUR[] = R"(
    ps_2_0
    mad r0.xy, t0, MotionBlur.y, MotionBlur.x
    texld r0, r0, s0
    mov r0.w, MotionBlur.w
    mov oC0, r0)";

constexpr char BLOOM[] = R"(
    ps_2_0
    texld r0, t0, s0
    texld r1, t1, s1
    mad r0, r1, BloomAmount, r0
    mov oC0, r0)";

constexpr char BLOOM_SCREEN[] = R"(
    ps_2_0
    texld r0, t0, s0
    texld r1, t1, s1
    sub r0, 1, r0
    mul r1, r1, BloomAmount
    sub r1, 1, r1
    mul r0, r0, r1
    sub r0, 1, r0
    mov oC0, r0)";

// Saturation first; then dark places are multiplied with the tint's colour and light ones screened with it.
constexpr char TINT[] = R"(
    ps_2_0
    texld r0, t0, s0
    texld r1, t1, s1
    mul r2.x, r0.x, 0.2125
    mad r2.x, r0.y, 0.7154, r2.x
    mad r2.x, r0.z, 0.0721, r2.x
    mov r3, r2.x
    sub r0, r0, r3
    mad r0, r0, PostProcSaturation, r3
    mul r4, r0, PostProcTintColor
    sub r5, 1, r0
    mul r5, r5, PostProcTintColorComp
    sub r5, 1, r5
    sub r5, r5, r4
    mul r2.x, r2.x, r2.x
    mad r4, r5, r2.x, r4
    sub r4, r4, r0
    mad r0, r4, PostProcTintColor.w, r0
    mad r0, r1, BloomAmount, r0
    mov oC0, r0)";

// Vertices of a grid move in three waves, one round the centre and two along the diagonals, less towards the
// edges. DistortAFT: amplitude, frequency, phase.
constexpr char WAVES[] = R"(
    vs_2_0
    sub r0.xy, position, 0.5
    mul r1.x, r0.x, r0.x
    mad r1.x, r0.y, r0.y, r1.x
    rsq r1.y, r1.x
    mul r1.x, r1.x, r1.y            ; distance from the centre
    mul r0.zw, r0.xxxy, r1.y        ; direction
    add r2.x, r0.x, r0.y
    sub r2.y, r0.y, r0.x
    mul r2.xy, r2, 1.41421          ; along the diagonals
    mad r1.x, r1.x, DistortAFT.y, DistortAFT.z
    mad r2.xy, r2, DistortAFT.y, DistortAFT.z
    sincos r3.xy, r1.x
    sincos r4.xy, r2.x
    sincos r5.xy, r2.y
    mul r6.xy, r0.zw, r3.y
    mul r4.x, r4.y, 1.41421
    mul r5.x, r5.y, 1.41421
    add r6.xy, r6, r4.x
    sub r6.x, r6.x, r5.x
    add r6.y, r6.y, r5.x
    mul r6.xy, r6, DistortAFT.x
    sub r7.xy, 1, position
    min r7.xy, r7, position
    mul r7.xy, r7, 10
    min r7.xy, r7, 1
    mul r7.x, r7.x, r7.y
    mul r7.x, r7.x, 0.333333
    mad r6.xy, r6, r7.x, position
    mad r0.x, r6.x, 2, -1
    mad r0.y, r6.y, -2, 1
    mov r0.z, 0
    mov r0.w, 1
    mov oPos, r0
    mad oT0.xy, ScreenDimsInv, 0.5, position
    mad oT1.xy, BloomDimsInv, 0.5, position)";

// ---- Passes ----

enum EPass : u32 {
    PASS_COPY,
    PASS_BRIGHT,
    PASS_BLUR_0,  // from the first quarter surface to the second
    PASS_BLUR_1,
    PASS_MOTION_BLUR,
    PASS_BLOOM,
    PASS_BLOOM_SCREEN,
    PASS_TINT,
    PASS_WAVES,
    PASSES,
};

constexpr struct {
    const char* pixel;
    u32 source;
    bool readsBloom = false;  // as second texture
    bool blends = false;
    const char* vertex = QUAD;
} PASS_DESCS[PASSES] = {
    {COPY, POST_SURFACE_SCENE},
    {BRIGHT, POST_SURFACE_SCENE},
    {BLUR, POST_SURFACE_QUARTER_0},
    {BLUR, POST_SURFACE_QUARTER_1},
    {MOTION_BLUR, POST_SURFACE_SCENE, false, true},
    {BLOOM, POST_SURFACE_SCENE, true},
    {BLOOM_SCREEN, POST_SURFACE_SCENE, true},
    {TINT, POST_SURFACE_SCENE, true},
    {TINT, POST_SURFACE_SCENE, true, false, WAVES},
};

constexpr u32 SURFACES = 7;

struct Targets {
    bool hasFailed = false;  // until the next start
    Coord2u dims;
    u32 endSceneCount = 0;
    HGrTexture surfaces[SURFACES];  // most are null
    HGrModel passes[PASSES];        // made at first use
    HGrTexture active;              // null: the back buffer
    bool hasScene = false;          // of the last frame
};
Targets s_targets;

constexpr u32 USED_SURFACES[] = {POST_SURFACE_SCENE, POST_SURFACE_QUARTER_0, POST_SURFACE_QUARTER_1};

Coord2u GetDims(u32 surface) {
    const u32 shift = surface == POST_SURFACE_QUARTER_0 || surface == POST_SURFACE_QUARTER_1 ? 2 : 0;
    return {std::max(1u, s_targets.dims.x >> shift), std::max(1u, s_targets.dims.y >> shift)};
}

void Release() {
    for (HGrModel& pass : s_targets.passes) {
        HandleCloseSafe(pass);
        pass = {};
    }
    for (HGrTexture& surface : s_targets.surfaces) {
        HandleCloseSafe(surface);
        surface = {};
    }
    s_targets.dims = {};
    s_targets.hasScene = false;
}

// ---- Geometry ----

HGrGeoset MakeQuad() {
    constexpr Coord3f corners[] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}};
    constexpr u16 indices[] = {0, 1, 2, 2, 1, 3};
    return GrGeosetCreate(arrsize(corners), GR_FVF_POSITION, corners, arrsize(indices), indices);
}

HGrGeoset MakeGrid() {
    constexpr u32 SIDE = 40;
    std::vector<Coord3f> vertices;
    std::vector<u16> indices;
    for (u32 row = 0; row < SIDE; ++row)
        for (u32 column = 0; column < SIDE; ++column) {
            vertices.push_back({static_cast<f32>(column) / (SIDE - 1), static_cast<f32>(row) / (SIDE - 1), 0});
            if (row + 1 == SIDE || column + 1 == SIDE) continue;
            const u32 corner = row * SIDE + column;
            for (const u32 index : {corner, corner + 1, corner + SIDE, corner + SIDE, corner + 1, corner + SIDE + 1})
                indices.push_back(static_cast<u16>(index));
        }
    return GrGeosetCreate(static_cast<u32>(vertices.size()), GR_FVF_POSITION, vertices.data(),
                          static_cast<u32>(indices.size()), indices.data());
}

HGrModel MakePass(u32 pass) {
    const auto& desc = PASS_DESCS[pass];
    constexpr GrStateValue blending[] = {{27, 1}, {19, 5}, {20, 6}};             // by the source's alpha
    constexpr GrStateValue smooth[] = {{1, 3}, {2, 3}, {5, 2}, {6, 2}, {7, 0}};  // clamped, linear, no mip levels
    const GrSamplerData samplers[] = {{0, smooth}, {1, smooth}};
    const CGrProgramText pixel(desc.pixel), vertex(desc.vertex);
    const u32 textureCount = desc.readsBloom ? 2 : 1;
    const GrPassData passData = {.pixel = pixel.GetData(),
                                 .vertex = vertex.GetData(),
                                 .renderStates = std::span(blending).first(desc.blends ? arrsize(blending) : 0),
                                 .samplers = std::span(samplers).first(textureCount),
                                 .passFlags = GR_PASS_NO_DEPTH_TEST | GR_PASS_NO_DEPTH_WRITE};
    const std::vector<u8> data = GrMaterialBuildData({.textureCount = textureCount, .passes = {&passData, 1}});
    const HGrTexture textures[] = {s_targets.surfaces[desc.source], s_targets.surfaces[POST_SURFACE_QUARTER_0]};
    const HGrMaterial material =
        GrMaterialCreateFromData(data, std::span(textures).first(textureCount), {}, GR_MATERIAL_FULL_SCREEN_PASS);
    const HGrGeoset geoset = desc.vertex == WAVES ? MakeGrid() : MakeQuad();
    const HGrModel model = GrModelCreate(1, &geoset, &material);
    GrModelSetFrustum(model);
    HandleClose(geoset);
    HandleClose(material);
    return model;
}

// ---- Drawing ----

void SetConstant(const char* name, const Coord4f& value) {
    GrDeviceSetMaterialConstant({}, GrMatConstGetIndex(name), value);
}

Coord4f InverseDims(u32 surface) {
    const Coord2u dims = GetDims(surface);
    return {1 / static_cast<f32>(dims.x), 1 / static_cast<f32>(dims.y), 0, 0};
}

void Bind(u32 surface, bool useDepth) {
    const HGrTexture texture = s_targets.surfaces[surface];
    if (texture == s_targets.active) return;
    GrDeviceFlush({});
    GrDeviceSetRenderTarget({}, texture, useDepth);
    s_targets.active = texture;
}

// The constants of a pass are read when it is flushed.
void Draw(u32 pass, u32 target) {
    HGrModel& model = s_targets.passes[pass];
    if (!model) model = MakePass(pass);
    Bind(target, target == POST_SURFACE_BACK_BUFFER);
    SetConstant("ScreenDimsInv", InverseDims(PASS_DESCS[pass].source));
    SetConstant("BloomDimsInv", InverseDims(POST_SURFACE_QUARTER_0));
    GrDeviceRender({}, {&model, 1}, GR_RENDER_KEEP_ORDER);
    GrDeviceFlush({});
}

// A target that can't be used shows itself when it is bound.
bool TestTargets() {
    bool works = true;
    for (const u32 surface : USED_SURFACES) {
        GrDeviceFlush({});
        GrDeviceSetRenderTarget({}, s_targets.surfaces[surface], false);
        works = works && GrDeviceFlush({});
    }
    GrDeviceSetRenderTarget({}, {}, true);
    return works;
}

}  // namespace

// ---- Surfaces ----

void PostProcTargetsInit() {
    s_targets.hasFailed = false;
    PostProcTargetsPrepare();
}

void PostProcTargetsShutdown() {
    Release();
}

bool PostProcTargetsPrepare() {
    ASSERT(!s_targets.active);
    if (s_targets.hasFailed) return false;
    const Coord2u dims = {GrDeviceGetMetric({}, GR_METRIC_WIDTH), GrDeviceGetMetric({}, GR_METRIC_HEIGHT)};
    if (!dims.x || !dims.y) return false;
    const u32 endSceneCount = GrDeviceGetEndSceneCount({});
    if (dims == s_targets.dims) {
        if (endSceneCount == s_targets.endSceneCount) return true;
        if (TestTargets()) {
            s_targets.endSceneCount = endSceneCount;
            return true;
        }
    }
    s_targets.dims = dims;
    s_targets.hasScene = false;
    for (const u32 number : USED_SURFACES) {
        HGrTexture& surface = s_targets.surfaces[number];
        if (surface)
            GrTextureResetRenderTarget(surface, GetDims(number), GR_FORMAT_XRGB8888);
        else
            surface = GrTextureCreateRenderTargetFormat(GetDims(number), GR_FORMAT_XRGB8888, true);
    }
    if (!TestTargets()) {
        Release();
        s_targets.hasFailed = true;
        return false;
    }
    GrDeviceEndScene({});
    s_targets.endSceneCount = GrDeviceGetEndSceneCount({});
    return true;
}

HGrTexture PostProcGetRenderTarget(u32 surface) {
    return surface < SURFACES ? s_targets.surfaces[surface] : HGrTexture{};
}

// ---- Steps of a frame ----

void PostProcBeginScene(u32 surface, u32 clearFlags, GrColor color) {
    Bind(surface, true);
    GrDeviceClear({}, clearFlags, color);
}

void PostProcRenderModels(u32 surface, std::span<const HGrModel> models, u32 renderFlags) {
    Bind(surface, true);
    GrDeviceRender({}, models, renderFlags);
}

void PostProcCopyBackBuffer() {
    Bind(POST_SURFACE_BACK_BUFFER, true);
    GrDeviceFlush({});
    GrDeviceCopyBackBuffer({}, s_targets.surfaces[POST_SURFACE_SCENE]);
}

void PostProcCopy() {
    Draw(PASS_COPY, POST_SURFACE_BACK_BUFFER);
}

void PostProcMotionBlur(const Coord2f& blur) {
    if (!s_targets.hasScene) return;
    const f32 offset = (blur.y - 1) / 2;
    SetConstant("MotionBlur", {offset, 1 - 2 * offset, 0, blur.x});
    Draw(PASS_MOTION_BLUR, POST_SURFACE_BACK_BUFFER);
}

void PostProcBuildBloom() {
    Draw(PASS_BRIGHT, POST_SURFACE_QUARTER_0);
    const Coord4f texel = InverseDims(POST_SURFACE_QUARTER_0);
    for (u32 i = 0; i < 2; ++i) {
        SetConstant("BlurStep", {texel.x, 0, 0, 0});
        Draw(PASS_BLUR_0, POST_SURFACE_QUARTER_1);
        SetConstant("BlurStep", {0, texel.y, 0, 0});
        Draw(PASS_BLUR_1, POST_SURFACE_QUARTER_0);
    }
}

void PostProcComposite(const PostProcState& state, bool isTinted) {
    const auto constant = [](f32 value) {  // of a scale from 0 to 1, whose ends are never quite reached
        const f32 inside = 0.98f * value + 0.008f;
        return Coord4f{inside, inside, inside, inside};
    };
    const Coord4f bloom = constant(state.bloom);
    SetConstant("BloomAmount", {2 * bloom.x, 2 * bloom.x, 2 * bloom.x, 2 * bloom.x});
    if (!state.hasDistortion && !isTinted) {
        Draw(state.bloomAddSmooth ? PASS_BLOOM_SCREEN : PASS_BLOOM, POST_SURFACE_BACK_BUFFER);
        return;
    }
    const Coord3f& color = state.tintColor;
    // Colours grow stronger than they are only under a tint.
    SetConstant("PostProcSaturation", constant(state.tint.x > 0 ? state.tint.y : std::min(state.tint.y, 1.0f)));
    SetConstant("PostProcTintColor", {color.x, color.y, color.z, state.tint.x});
    SetConstant("PostProcTintColorComp", {1 - color.x, 1 - color.y, 1 - color.z, state.tint.x});
    if (state.hasDistortion)
        SetConstant("DistortAFT", {state.distortion.x, state.distortion.y * MATH_PI, state.distortion.z, 0});
    Draw(state.hasDistortion ? PASS_WAVES : PASS_TINT, POST_SURFACE_BACK_BUFFER);
}

void PostProcEnd() {
    Bind(POST_SURFACE_BACK_BUFFER, true);
    s_targets.hasScene = true;
}

void PostProcForgetScene() {
    s_targets.hasScene = false;
}
