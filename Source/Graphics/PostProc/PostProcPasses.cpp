/*
 * Owns the surfaces of the effects and draws the steps of a frame into them, mostly as full screen
 * passes. PostProcTargetsInit notes which surfaces are wanted, and PostProcTargetsPrepare makes,
 * tests or remakes them before a frame. A step then goes through Draw, which fetches a cached
 * model for its program and surfaces, binds the target, sets the constants and flushes. All of
 * this shares `s_targets`, whose record of the bound target has to match the device. PostProcEnd
 * must close the frame, because the next PostProcTargetsPrepare expects the back buffer to be
 * bound.
 */
#include <cmath>
#include <vector>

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

// The model's material holds the textures of its surfaces, so the same program with another source
// or bloom needs another model.
struct Pass {  // draws one program with its surfaces
    EPostPass pass;
    u32 source, bloom;
    HGrModel model;
};

struct Targets {
    bool hasFailed = false;  // until the next start
    Coord2u dims;
    // The device's count when the surfaces last passed their test; another count calls for a new
    // test.
    u32 endSceneCount = 0;
    u32 wanted = 0;                      // a bit for each surface
    HGrTexture surfaces[POST_SURFACES];  // others are null
    std::vector<Pass> passes;            // that were needed so far
    HGrTexture active, activeDepth;      // null: the back buffer and its depth
    bool hasScene = false;               // of the last frame
};
Targets s_targets;

// Halves and quarters are rounded down but are never empty: for 1366 x 768 a quarter is 341 x 192,
// and a width of 1 stays 1. The back buffer has the full size.
Coord2u GetDims(u32 surface) {
    const u32 shift = surface == POST_SURFACE_HALF_0 || surface == POST_SURFACE_HALF_1         ? 1
                      : surface == POST_SURFACE_QUARTER_0 || surface == POST_SURFACE_QUARTER_1 ? 2
                                                                                               : 0;
    return {std::max(1u, s_targets.dims.x >> shift), std::max(1u, s_targets.dims.y >> shift)};
}

void Release() {
    for (const Pass& pass : s_targets.passes)
        HandleClose(pass.model);
    s_targets.passes.clear();
    for (HGrTexture& surface : s_targets.surfaces) {
        HandleCloseSafe(surface);
        surface = {};
    }
    // Dimensions of zero match no screen, so the next PostProcTargetsPrepare that gets that far
    // makes everything anew.
    s_targets.dims = {};
    s_targets.wanted = 0;
    s_targets.hasScene = false;
}

// ---- Passes ----

HGrGeoset MakeQuad() {
    constexpr Coord3f corners[] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}};
    constexpr u16 indices[] = {0, 1, 2, 2, 1, 3};
    return GrGeosetCreate(arrsize(corners), GR_FVF_POSITION, corners, arrsize(indices), indices);
}

// 40 x 40 vertices make 39 x 39 cells of two triangles each, 9126 indices in all. The highest
// index is 1599, well within 16 bits.
HGrGeoset MakeGrid() {
    constexpr u32 SIDE = 40;
    std::vector<Coord3f> vertices;
    std::vector<u16> indices;
    for (u32 row = 0; row < SIDE; ++row)
        for (u32 column = 0; column < SIDE; ++column) {
            vertices.push_back({static_cast<f32>(column) / (SIDE - 1), static_cast<f32>(row) / (SIDE - 1), 0});
            // Vertices of the last row and column begin no cell. The first cell has the indices 0,
            // 1, 40 and 40, 1, 41, which turn the same way as those of the quad.
            if (row + 1 == SIDE || column + 1 == SIDE) continue;
            const u32 corner = row * SIDE + column;
            for (const u32 index : {corner, corner + 1, corner + SIDE, corner + SIDE, corner + 1, corner + SIDE + 1})
                indices.push_back(static_cast<u16>(index));
        }
    return GrGeosetCreate(static_cast<u32>(vertices.size()), GR_FVF_POSITION, vertices.data(),
                          static_cast<u32>(indices.size()), indices.data());
}

HGrModel MakePass(EPostPass pass, u32 source, u32 bloom) {
    const PostPassProgram program = PostProcGetProgram(pass);
    constexpr GrStateValue blending[] = {{27, 1}, {19, 5}, {20, 6}};             // by the source's alpha
    constexpr GrStateValue smooth[] = {{1, 3}, {2, 3}, {5, 2}, {6, 2}, {7, 0}};  // clamped, linear, no mip levels
    constexpr GrStateValue sharp[] = {{1, 3}, {2, 3}, {5, 1}, {6, 1}, {7, 0}};   // single texels
    // Such a pass draws the scene onto a target of its size. The waves move the coordinates off
    // the texel centres, so they need the filter, as does the bloom, which comes from a smaller
    // surface.
    const bool isPixelForPixel = program.readsBloom && !program.isGrid;          // then there is nothing to filter
    const GrSamplerData samplers[] = {{0, program.readsDepth || isPixelForPixel ? sharp : smooth}, {1, smooth}};
    // Direct3D 9 wants shaders of version 3.0 in pairs, so the vertex program takes its version
    // from the pixel program.
    const bool isVersion3 = program.pixel.find("ps_3_0") != std::string::npos;
    const CGrProgramText pixel(program.pixel), vertex((isVersion3 ? "vs_3_0" : "vs_2_0") + std::string(program.vertex));
    const u32 textureCount = program.readsBloom ? 2 : 1;
    const GrPassData passData = {.pixel = pixel.GetData(),
                                 .vertex = vertex.GetData(),
                                 .renderStates = std::span(blending).first(program.blends ? arrsize(blending) : 0),
                                 .samplers = std::span(samplers).first(textureCount),
                                 .passFlags = GR_PASS_NO_DEPTH_TEST | GR_PASS_NO_DEPTH_WRITE};
    const std::vector<u8> data = GrMaterialBuildData({.textureCount = textureCount, .passes = {&passData, 1}});
    // Without bloom the second index is 0, whose surface is null; `textureCount` cuts it off
    // below.
    const HGrTexture textures[] = {s_targets.surfaces[source], s_targets.surfaces[bloom]};
    const HGrMaterial material =
        GrMaterialCreateFromData(data, std::span(textures).first(textureCount), {}, GR_MATERIAL_FULL_SCREEN_PASS);
    const HGrGeoset geoset = program.isGrid ? MakeGrid() : MakeQuad();
    const HGrModel model = GrModelCreate(1, &geoset, &material);
    GrModelSetFrustum(model);
    HandleClose(geoset);
    HandleClose(material);
    return model;
}

// Models are made at first use and kept until Release. They survive a change of screen size,
// because PostProcTargetsPrepare resets existing surfaces under the same handles.
HGrModel GetPass(EPostPass pass, u32 source, u32 bloom) {
    for (const Pass& made : s_targets.passes)
        if (made.pass == pass && made.source == source && made.bloom == bloom) return made.model;
    return s_targets.passes.emplace_back(pass, source, bloom, MakePass(pass, source, bloom)).model;
}

void SetConstant(const char* name, const Coord4f& value) {
    GrDeviceSetMaterialConstant({}, GrMatConstGetIndex(name), value);
}

Coord4f Invert(const Coord2u& dims) {
    return {1 / static_cast<f32>(dims.x), 1 / static_cast<f32>(dims.y), 0, 0};
}

void Bind(HGrTexture texture, bool useDepth, HGrTexture depth) {
    if (texture == s_targets.active && depth == s_targets.activeDepth) return;
    // What is still queued belongs to the old target and has to be drawn before the change.
    GrDeviceFlush({});
    GrDeviceSetRenderTarget({}, texture, useDepth, depth);
    s_targets.active = texture;
    s_targets.activeDepth = depth;
}

// Whether pixels have their centres where vertices say that their corners are.
bool AreCentersCorners() {
    return GrDeviceGetMetric({}, GR_METRIC_CAPS) & GR_CAPS_DX9;
}

// The constants of a pass are read when it is flushed. `size` is the part of the source that is drawn.
void Draw(EPostPass pass, u32 source, u32 target, u32 bloom = 0, const Coord2f& size = {1, 1}) {
    const HGrModel model = GetPass(pass, source, bloom);
    const HGrTexture texture = s_targets.surfaces[target];
    Bind(texture, !texture, {});
    const Coord4f texel = Invert(GetDims(source)), pixel = Invert(GetDims(target));
    SetConstant("ScreenDimsInv", texel);
    if (bloom) SetConstant("BloomDimsInv", Invert(GetDims(bloom)));
    // Half a target pixel, measured in the source, or else half a source texel. From a surface 960
    // wide to one of 480 that is 1/960 in the first case and 1/1920 in the second.
    SetConstant("PixelCenter", AreCentersCorners() ? Coord4f{pixel.x * size.x / 2, pixel.y * size.y / 2, 0, 0}
                                                   : Coord4f{texel.x / 2, texel.y / 2, 0, 0});
    GrDeviceRender({}, {&model, 1}, GR_RENDER_KEEP_ORDER);
    // Has to happen before the next pass sets the same constants to other values.
    GrDeviceFlush({});
}

// First along rows, then along columns, each time in steps of one texel of the surface being read.
// `source` and `dest` may be the same, but `between` must be another one.
void Blur(u32 source, u32 between, u32 dest) {
    SetConstant("BlurStep", {Invert(GetDims(source)).x, 0, 0, 0});
    Draw(POST_PASS_BLUR, source, between);
    SetConstant("BlurStep", {0, Invert(GetDims(between)).y, 0, 0});
    Draw(POST_PASS_BLUR, between, dest);
}

// ---- The pyramid: the scene gets smaller and smaller in the lower left corner of two surfaces, and grows again ----

// From one part of a surface to another, both in pixels.
void DrawPart(EPostPass pass, u32 source, const Coord2u& from, u32 target, const Coord2u& to) {
    const auto divide = [](const Coord2u& part, const Coord2u& all) {
        return Coord2f{std::min(1.0f, static_cast<f32>(part.x) / static_cast<f32>(all.x)),
                       std::min(1.0f, static_cast<f32>(part.y) / static_cast<f32>(all.y))};
    };
    const Coord2f size = divide(from, GetDims(source)), targetSize = divide(to, GetDims(target));
    const Coord4f texel = Invert(GetDims(source));
    // With a half surface of 960 x 540, the level of 480 x 270 has size 0.5 and covers 0 to 0.5
    // across and 0.5 to 1 down.
    const Rect4f part = {0, 1 - size.y, size.x, 1};  // left, top, right, bottom
    // Whole texels, as they are read; the back end of the other devices takes half a one off.
    const f32 inset = pass == POST_PASS_UP ? 0.5f : 1, shift = AreCentersCorners() ? 0 : 0.5f;
    SetConstant("ScreenViewport", {part.left, part.bottom, part.right, part.top});
    // Keeps the filter from reading beyond the part, where remains of other levels lie. Half a
    // texel from the edge is the centre of the outermost texel; a whole one is the place between
    // the outermost two.
    SetConstant("SampleMin", {part.left + texel.x * (shift + inset), part.bottom + texel.y * (shift + inset), 0, 0});
    SetConstant("SampleMax", {part.right + texel.x * (shift - inset), part.top + texel.y * (shift - inset), 0, 0});
    const HGrTexture texture = s_targets.surfaces[target];
    // The same binding as in Draw, done early: Draw then leaves the target alone, and the viewport
    // set here stays in force for it.
    Bind(texture, !texture, {});
    GrDeviceSetViewport({}, {0, 0, targetSize.x, targetSize.y});
    // The ratio makes a target pixel count as one of the part. From 960 to 480 wide, both in
    // surfaces of 960, it is 1 / 0.5 = 2, so PixelCenter becomes 1/960, half a pixel of the
    // smaller part.
    Draw(pass, source, target, 0, {size.x / targetSize.x, size.y / targetSize.y});
    GrDeviceSetViewport({}, {0, 0, 1, 1});
}

u32 BuildPyramid() {
    const Coord2u& dims = s_targets.dims;
    const auto level = [&](u32 i) { return Coord2u{std::max(1u, dims.x >> i), std::max(1u, dims.y >> i)}; };
    const f32 diagonal = std::hypot(static_cast<f32>(dims.x), static_cast<f32>(dims.y));
    // The number of levels grows with the screen, so the glow keeps about the same share of it.
    // For 1920 x 1080 the diagonal is 2203, which gives 48.2 / 3 = 16.1 and so 4 levels, the
    // smallest of 120 x 67; twice the size gives 5. Tiny screens still get one.
    const u32 levels = static_cast<u32>(std::max(1.0f, MathRound(std::log2(diagonal * 0.021875f / 3))));
    u32 source = POST_SURFACE_HALF_0, other = POST_SURFACE_HALF_1;
    DrawPart(POST_PASS_FIRST_DOWN, POST_SURFACE_SCENE, dims, source, level(1));
    // The swap keeps `source` on the level drawn last, as a surface can't be read while it is
    // drawn to.
    for (u32 i = 1; i < levels; ++i, std::swap(source, other))
        DrawPart(POST_PASS_DOWN, source, level(i), other, level(i + 1));
    // Each step replaces what the larger part held and adds nothing to it. Both loops swap equally
    // often, so the result ends in POST_SURFACE_HALF_0 and fills it.
    for (u32 i = levels; i > 1; --i, std::swap(source, other))
        DrawPart(POST_PASS_UP, source, level(i), other, level(i - 1));
    return source;
}

// ---- Projections ----

// By cofactors. The numbers of a wide view are too small for a limit; only a flat one has no inverse.
GrMatrix44 Inverse(const GrMatrix44& matrix) {
    // The determinant of what remains without that row and column, with its sign: the comparisons
    // add 1 to an index from the left-out one onwards.
    const auto minor = [&](u32 row, u32 column) {
        f64 m[3][3];
        for (u32 i = 0; i < 3; ++i)
            for (u32 j = 0; j < 3; ++j)
                m[i][j] = matrix.m[i + (i >= row)][j + (j >= column)];
        const f64 value = m[0][0] * (m[1][1] * m[2][2] - m[1][2] * m[2][1]) -
                          m[0][1] * (m[1][0] * m[2][2] - m[1][2] * m[2][0]) +
                          m[0][2] * (m[1][0] * m[2][1] - m[1][1] * m[2][0]);
        return (row + column) % 2 ? -value : value;
    };
    f64 determinant = 0;
    for (u32 i = 0; i < 4; ++i)
        determinant += matrix.m[0][i] * minor(0, i);
    // Stays all zero if the determinant is 0.
    GrMatrix44 inverse = {};
    for (u32 i = 0; i < 4 && determinant != 0; ++i)
        for (u32 j = 0; j < 4; ++j)
            inverse.m[i][j] = static_cast<f32>(minor(j, i) / determinant);
    return inverse;
}

// ---- Surfaces ----

// A target that can't be used shows itself when it is bound.
bool TestTargets() {
    bool works = true;
    for (const u32 surface :
         {u32{POST_SURFACE_SCENE}, u32{POST_SURFACE_FULL}, u32{POST_SURFACE_QUARTER_0}, u32{POST_SURFACE_QUARTER_1}}) {
        if (!s_targets.surfaces[surface] || !works) continue;
        // Empties the queue first, so that the second flush answers for this surface.
        GrDeviceFlush({});
        GrDeviceSetRenderTarget({}, s_targets.surfaces[surface], false);
        works = GrDeviceFlush({});
    }
    // Goes past Bind, which is right only because `active` is null whenever this runs;
    // PostProcTargetsPrepare asserts it.
    GrDeviceSetRenderTarget({}, {}, true);
    return works;
}

}  // namespace

void PostProcTargetsInit(u32 surfaceMask) {
    s_targets.hasFailed = false;
    // Makes the dimensions differ from the screen's, so that the call below can't return early
    // with surfaces missing.
    if (surfaceMask & ~s_targets.wanted) s_targets.dims = {};  // some have to be made yet
    s_targets.wanted |= surfaceMask;
    PostProcTargetsPrepare();
}

void PostProcTargetsShutdown() {
    Release();
}

bool PostProcTargetsPrepare() {
    ASSERT(!s_targets.active);
    if (s_targets.hasFailed) return false;
    const Coord2u dims = {GrDeviceGetMetric({}, GR_METRIC_WIDTH), GrDeviceGetMetric({}, GR_METRIC_HEIGHT)};
    // Not a failure to remember: a later frame with a real size tries again.
    if (!dims.x || !dims.y) return false;
    const u32 endSceneCount = GrDeviceGetEndSceneCount({});
    if (dims == s_targets.dims) {
        if (endSceneCount == s_targets.endSceneCount) return true;
        // If the test fails here, the surfaces are made again below at the same size, and only a
        // second failure is final.
        if (TestTargets()) {
            s_targets.endSceneCount = endSceneCount;
            return true;
        }
    }
    s_targets.dims = dims;
    // The new surfaces hold no picture yet, so motion blur has to wait for a finished frame.
    s_targets.hasScene = false;
    // Starts after the back buffer and its depth, whose entries stay null; Bind takes null to mean
    // them.
    for (u32 number = POST_SURFACE_HALF_0; number < POST_SURFACES; ++number) {
        if (!(s_targets.wanted >> number & 1)) continue;
        HGrTexture& surface = s_targets.surfaces[number];
        const u32 format = number == POST_SURFACE_DEPTH ? GR_FORMAT_INTZ : GR_FORMAT_XRGB8888;
        if (surface)
            GrTextureResetRenderTarget(surface, GetDims(number), format);
        else
            surface = GrTextureCreateRenderTargetFormat(GetDims(number), format, true);
    }
    if (!TestTargets()) {
        // Also forgets which surfaces are wanted, so only another PostProcTargetsInit brings the
        // effects back.
        Release();
        s_targets.hasFailed = true;
        return false;
    }
    GrDeviceEndScene({});
    // Counted after the scene has ended, or that end would itself call for a test at the next
    // frame.
    s_targets.endSceneCount = GrDeviceGetEndSceneCount({});
    return true;
}

HGrTexture PostProcGetRenderTarget(u32 surface) {
    return surface < POST_SURFACES ? s_targets.surfaces[surface] : HGrTexture{};
}

// ---- Steps of a frame ----

void PostProcBeginScene(u32 surface, u32 depth, u32 clearFlags, GrColor color) {
    // POST_SURFACE_BACK_BUFFER and POST_SURFACE_BACK_BUFFER_DEPTH give null entries, and so the
    // device's own buffers.
    Bind(s_targets.surfaces[surface], true, s_targets.surfaces[depth]);
    GrDeviceClear({}, clearFlags, color);
}

void PostProcRenderModels(u32 surface, u32 depth, std::span<const HGrModel> models, u32 renderFlags) {
    Bind(s_targets.surfaces[surface], true, s_targets.surfaces[depth]);
    GrDeviceRender({}, models, renderFlags);
}

void PostProcCopy(u32 source, u32 dest) {
    ASSERT(source != POST_SURFACE_BACK_BUFFER_DEPTH);
    if (source != POST_SURFACE_BACK_BUFFER) {
        Draw(POST_PASS_COPY, source, dest);
        return;
    }
    ASSERT(GetDims(source) == GetDims(dest));
    Bind({}, true, {});
    // Bind returns without a flush if the back buffer is bound already, and queued models would
    // then be missing from the copy.
    GrDeviceFlush({});
    GrDeviceCopyBackBuffer({}, s_targets.surfaces[dest]);
}

void PostProcTransfer(u32 source, u32 dest) {
    // At an amount of 1 the source's red is the share of the target that remains: 0.25 lays black
    // over it with an alpha of 0.75.
    SetConstant("TransferAmount", {1, 1, 1, 1});
    Draw(POST_PASS_TRANSFER, source, dest);
}

// Has to run while POST_SURFACE_SCENE still holds the last frame, before the new scene replaces
// it.
void PostProcMotionBlurPass(u32 dest, const Coord2f& blur) {
    if (!s_targets.hasScene) return;
    // A scale of 1.1 gives the offset 0.05 and the factor 0.9, so coordinates run from 0.05 to
    // 0.95 and the old picture is enlarged about its centre. A scale of 1 leaves it as it is.
    const f32 offset = (blur.y - 1) / 2;
    SetConstant("MotionBlur", {offset, 1 - 2 * offset, 0, blur.x});
    Draw(POST_PASS_MOTION_BLUR, POST_SURFACE_SCENE, dest);
}

u32 PostProcBuildBloom(bool isHd) {
    if (isHd) return BuildPyramid();
    Draw(POST_PASS_BRIGHT, POST_SURFACE_SCENE, POST_SURFACE_QUARTER_0);
    // The second round widens the blur; the result is back in the first quarter surface each time.
    for (u32 i = 0; i < 2; ++i)
        Blur(POST_SURFACE_QUARTER_0, POST_SURFACE_QUARTER_1, POST_SURFACE_QUARTER_0);
    return POST_SURFACE_QUARTER_0;
}

void PostProcComposite(const PostProcState& state, u32 bloom, u32 dest, bool isTinted) {
    const auto constant = [](f32 value) {  // of a scale from 0 to 1, whose ends are never quite reached
        // 0 becomes 0.008, 0.5 becomes 0.498 and 1 becomes 0.988.
        const f32 inside = 0.98f * value + 0.008f;
        return Coord4f{inside, inside, inside, inside};
    };
    // Doubled, so that a bloom of 0.5 adds the blurred picture at about its own strength, 0.996.
    const f32 amount = 2 * constant(state.bloom).x;
    SetConstant("BloomAmount", {amount, amount, amount, amount});
    // The waves use the pixel program of the tint, so they need its constants even without a tint.
    // That program adds the bloom plainly, and `bloomAddSmooth` counts only in this branch.
    if (!state.hasDistortion && !isTinted) {
        Draw(state.bloomAddSmooth ? POST_PASS_BLOOM_SCREEN : POST_PASS_BLOOM, POST_SURFACE_SCENE, dest, bloom);
        return;
    }
    const Coord3f& color = state.tintColor;
    // Colours grow stronger than they are only under a tint.
    SetConstant("PostProcSaturation", constant(state.tint.x > 0 ? state.tint.y : std::min(state.tint.y, 1.0f)));
    SetConstant("PostProcTintColor", {color.x, color.y, color.z, state.tint.x});
    SetConstant("PostProcTintColorComp", {1 - color.x, 1 - color.y, 1 - color.z, state.tint.x});
    if (state.hasDistortion)
        SetConstant("DistortAFT", {state.distortion.x, state.distortion.y * MATH_PI, state.distortion.z, 0});
    Draw(state.hasDistortion ? POST_PASS_WAVES : POST_PASS_TINT, POST_SURFACE_SCENE, dest, bloom);
}

void PostProcFxaaPass(u32 source, u32 dest) {
    Draw(POST_PASS_FXAA, source, dest);
}

void PostProcOcclude(u32 between, u32 dest) {
    GrMatrix44 view, projection;
    GrTransformGetViewProjection(&view, &projection);
    // Leads from a place on the screen and its depth back into view space. The program multiplies
    // x, y and depth with the first three rows and adds the fourth, so the rows are handed over as
    // they stand.
    const GrMatrix44 inverse = Inverse(projection);
    constexpr const char* NAMES[] = {"ProjInv0", "ProjInv1", "ProjInv2", "ProjInv3"};
    for (u32 i = 0; i < arrsize(NAMES); ++i)
        SetConstant(NAMES[i], {inverse.m[i][0], inverse.m[i][1], inverse.m[i][2], inverse.m[i][3]});
    const auto& m = projection.m;
    SetConstant("ProjScale", {m[0][0], m[1][1], m[1][2], m[2][2]});
    // The weight of a place falls with the square of its distance: at 20 it is 1 - 400 / 1600 =
    // 0.75, and from 40 on it is 0.
    constexpr f32 RADIUS = 40, HORIZON = 15 * MATH_PI / 180, POWER = 0.9f;
    SetConstant("SsaoParams", {RADIUS, HORIZON, POWER, 0});
    // Overwrites the full surface, so nothing still needed may lie there.
    Draw(POST_PASS_SSAO, POST_SURFACE_DEPTH, POST_SURFACE_FULL);
    Blur(POST_SURFACE_FULL, between, dest);
}

void PostProcEnd() {
    // Flushes what is queued for another target, and leaves `active` null as
    // PostProcTargetsPrepare demands.
    Bind({}, true, {});
    s_targets.hasScene = true;
}

void PostProcForgetScene() {
    s_targets.hasScene = false;
}
