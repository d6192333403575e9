/*
 * Takes pictures of models for their impostors, each in a cell of one shared texture sheet.
 * ImpostorMakePicture gets a cell, draws a short-lived model into it and makes the material that
 * shows it; ImpostorFreeTarget undoes this, and s_targetCount follows both. ImpostorUpdate draws
 * the pictures again after a device reset and, when the sheet is full, gives cells to those that
 * more impostors draw. ImpostorInitSheets has to come first.
 */
#include <algorithm>

#include "Graphics/GrDevice.h"
#include "Graphics/GrMaterialData.h"
#include "Graphics/GrProgramText.h"
#include "Graphics/GrTransform.h"
#include "Model/MdlImpostorInternal.h"
#include "Model/MdlInst.h"

namespace {

constexpr i32 CHECK_TICKS = 50000;
constexpr u32 IMPOSTOR_EFFECT = 2;  // makes solid what a model covers

bool s_isEnabled;
bool s_isDirty;  // a cell was taken since the last look at the sheet
HGrTextureSheet s_sheet;
HGrMaterial s_dummyMtl;
i32 s_lastUpdate;
u32 s_lastResetCount;
u32 s_targetCount;  // pictures

// The material of a picture takes the model's coverage from the cell's alpha, so it can't work
// without one.
bool CanRender() {
    return GrDeviceGetMetric({}, GR_METRIC_CAPS) & GR_CAPS_RENDER_TARGET_ALPHA;
}

// The cell holds the model over nothing: its colours have to be divided by how much of them there is.
HGrMaterial CreatePictureMaterial(HGrTexture cell) {
    // The model was drawn over black with alpha 0, so a texel half covered by a colour of 0.6
    // holds 0.3 and alpha 0.5; 0.3 / 0.5 gives 0.6 back. The floor of 0.01 avoids a division by
    // zero where nothing was drawn.
    static const CGrProgramText s_program(R"(
        ps_2_0
        texld r0, t0, s0
        max r1, r0.w, 0.01
        rcp r1.x, r1.x
        mul r2, r0, r1.x
        mul r2.w, r0.w, grModelColor.w
        mov oC0, r2)");
    constexpr GrStateValue smooth[] = {{1, 3}, {2, 3}, {5, 2}, {6, 2}, {7, 0}};  // clamped, without levels
    constexpr GrStateValue blending[] = {{15, 1}, {19, 5}, {20, 6}, {24, 8}, {25, 7}, {27, 1}};  // by the alpha, if any
    constexpr u32 TEXGEN_MATRIX_2D = 0x8000, coordinates[] = {TEXGEN_MATRIX_2D}, transforms[] = {0};
    const GrSamplerData samplers[] = {{0, smooth}};
    const GrPassData pass = {.pixel = s_program.GetData(),
                             .renderStates = blending,
                             .samplers = samplers,
                             .texCoords = coordinates,
                             .texTransforms = transforms,
                             .passFlags = GR_PASS_TEXCOORD_MATRICES};
    static const std::vector<u8> s_data = GrMaterialBuildData(
        {.textureCount = 1, .sortOrder = GR_SORT_TRANSLUCENT, .technique = "medium", .passes = {&pass, 1}});
    constexpr i32 slots[] = {0};
    return GrMaterialCreateFromData(s_data, {&cell, 1}, slots, GR_MATERIAL_NO_DEPTH_WRITE);
}

// ---- Pictures ----

void ImpostorDrawIntoCell(HModel model, const ImpostorTargetSet& set, const ImpostorTarget& target) {
    // Static, so that `render` can use it without a capture; it still holds the models of the last
    // picture.
    static ModelList s_modelArray;
    s_modelArray.Truncate(0);
    ModelAnimate(model, 0, &s_modelArray, 0);
    ASSERT(s_modelArray.Count() > 0);
    GrModelsSetFrustum(s_modelArray.Span());
    GrDeviceSetRenderTarget({}, target.renderTarget, true);
    GrDevicePushHaze({});
    GrDeviceSetHaze({}, 0, 0, 0);
    GrDeviceSetHazeRange({}, 0, 0);
    // The viewport comes before the clear, which Direct3D confines to it: the neighbours on the
    // sheet have to keep their pictures.
    GrDeviceSetViewport({}, target.cell);
    GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0);
    const auto render = [] {
        GrDeviceRender({}, s_modelArray.Span(), 0);
        GrDeviceFlush({});
    };
    // Binary materials bring what they cover along, layered ones are drawn again for it.
    const bool hasPrograms = GrDeviceGetMetric({}, GR_METRIC_CAPS) & GR_CAPS_PIXEL_SHADER_1_1;
    if (!set.key.geometry->m_layeredMtls.mtls.empty() || !hasPrograms) render();
    if (hasPrograms) {
        ModelAddEffect(model, IMPOSTOR_EFFECT);
        render();
    }
    GrDeviceSetRenderTarget({}, {}, true);
    GrDevicePopHaze({});
}

void ImpostorRenderTarget(const ImpostorTargetSet& set, const ImpostorTarget& target) {
    // Without MODEL_CREATE_NO_IMPOSTOR the constructor could ask for an impostor of this very
    // model.
    const HModel model = ModelCreateFromData(set.key.skeleton, set.key.geometry, set.position,
                                             MODEL_CREATE_NO_IMPOSTOR | MODEL_CREATE_NO_SOUNDS |
                                                 MODEL_CREATE_HIGH_DETAIL | MODEL_CREATE_SHOW_AT_ONCE | set.key.flags);
    ModelSetPosition(model, set.position, set.direction, {0, 0, -1});
    constexpr u32 SEQUENCE_STILL = 0x8985FC36;
    ModelPlaySequence(model, SEQUENCE_STILL, MODEL_PLAY_NO_BLEND);
    GrTransformPush(GR_TRANSFORM_PROJECTION);
    GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
    GrTransformFrustum(GR_TRANSFORM_PROJECTION, set.window, set.depth);
    GrTransformPush(GR_TRANSFORM_VIEW);
    GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
    // Up is -z, so the subtraction raises the aim: for a model at z = 10 it is z = -66.
    GrTransformLookAt(GR_TRANSFORM_VIEW, target.eye, set.position - Coord3f{0, 0, IMPOSTOR_AIM_HEIGHT}, {0, 0, -1});
    ImpostorDrawIntoCell(model, set, target);
    GrTransformPop(GR_TRANSFORM_VIEW);
    GrTransformPop(GR_TRANSFORM_PROJECTION);
    HandleClose(model);
}

bool ImpostorAllocateCell(const ImpostorTargetSet& set, ImpostorTarget* target) {
    Rect4i rect;
    target->renderTarget = GrTextureSheetAlloc(s_sheet, set.cellDims, &rect);
    if (!target->renderTarget) return false;
    // In a sheet of 1024 by 896, x 256 becomes 0.25 and y 448 becomes 0.5.
    const auto toFraction = [](i32 pixel, u32 side) { return static_cast<f32>(pixel) / static_cast<f32>(side); };
    constexpr Coord2u SIDES = IMPOSTOR_SHEET;
    target->cell = {toFraction(rect.left, SIDES.x), toFraction(rect.top, SIDES.y), toFraction(rect.right, SIDES.x),
                    toFraction(rect.bottom, SIDES.y)};
    ++s_targetCount;
    s_isDirty = true;
    return true;
}

template <class F>
void ForEachPicture(F visit) {
    for (auto& [key, set] : g_impostorSets)
        for (ImpostorTarget& target : set.targets)
            if (target.renderTarget) visit(set, target);
}

// Gives the cells of pictures that few draw to those that many want.
void ImpostorRebalance(i32 now) {
    // Sorts the sides of the sets by use, with or without a picture. With n pictures on the sheet,
    // the first n places are those that deserve one; cells are taken from behind them.
    struct Entry {
        u32 priority;
        ImpostorTargetSet* set;
        u32 angle;
        ImpostorTarget* Target() const { return &set->targets[angle]; }
    };
    std::vector<Entry> entries;
    for (auto& [key, set] : g_impostorSets)
        for (u32 angle = 0; angle < MODEL_IMPOSTOR_ANGLES; ++angle) {
            const ImpostorTarget& target = set.targets[angle];
            // A count from an earlier frame is worth nothing: 12 uses stamped before `now` give 0.
            entries.push_back({target.stamp == now ? target.useCount : 0, &set, angle});
        }
    std::stable_sort(entries.begin(), entries.end(),
                     [](const Entry& a, const Entry& b) { return a.priority > b.priority; });
    const std::size_t kept = s_targetCount;  // as many as there are now
    std::size_t last = entries.size();
    // Pictures behind the first `kept` that nobody drew in this frame go at once; the loop stops
    // at the first entry that was drawn.
    for (; last > kept && !entries[last - 1].priority; --last)
        if (entries[last - 1].Target()->renderTarget) ImpostorFreeTarget(entries[last - 1].Target());
    for (std::size_t wanted = 0; wanted < kept && wanted < last; ++wanted) {
        if (entries[wanted].Target()->renderTarget) continue;
        // Takes from the least used end. With uses 9, 7, 4, 2 and three pictures, of which 4 lacks
        // its own, 2 is freed and 4 is drawn. Sets can differ in cell size, so if the new picture
        // doesn't fit, the next one is freed as well.
        for (;; --last) {
            if (last <= kept) return;
            ImpostorTarget* const given = entries[last - 1].Target();
            if (!given->renderTarget) continue;
            ImpostorFreeTarget(given);
            if (ImpostorMakePicture(entries[wanted].set, entries[wanted].angle)) break;
        }
    }
}

}  // namespace

bool ImpostorHasRoom(const Coord2u& cellDims) {
    return GrTextureSheetCanFit(s_sheet, cellDims);
}

// The target must have no picture yet, as its handles are overwritten without being closed.
bool ImpostorMakePicture(ImpostorTargetSet* set, u32 angle) {
    ImpostorTarget* const target = &set->targets[angle];
    if (!ImpostorAllocateCell(*set, target)) return false;
    ImpostorRenderTarget(*set, *target);
    target->mtl = CreatePictureMaterial(target->renderTarget);
    return true;
}

// The target must hold a picture. The quads are told first, while the material's handle is still
// open; a null renderTarget then marks the target as empty.
void ImpostorFreeTarget(ImpostorTarget* target) {
    ImpostorForgetPicture(target->mtl);
    HandleClose(std::exchange(target->mtl, {}));
    HandleClose(std::exchange(target->renderTarget, {}));
    target->useCount = 0;
    --s_targetCount;
}

// Callers get the handle itself, not a duplicate, and must not close it: ImpostorReleaseGraphics
// does.
HGrMaterial ImpostorGetPlaceholder() {
    if (!s_dummyMtl) s_dummyMtl = GrBuildColorMaterial(0xFFFFFFFF, 0, 0);
    return s_dummyMtl;
}

void ImpostorUpdate(i32 now) {
    if (!s_isEnabled) return;
    if (const u32 resetCount = GrDeviceGetResetCount({}); resetCount != s_lastResetCount) {
        s_lastResetCount = resetCount;
        if (!CanRender()) return ImpostorReleaseGraphics();
        // A reset loses what was drawn, but the cells and materials stay, so drawing again is
        // enough.
        ForEachPicture([](ImpostorTargetSet& set, ImpostorTarget& target) { ImpostorRenderTarget(set, target); });
    }
    if (now - s_lastUpdate <= CHECK_TICKS) return;
    s_lastUpdate = now;
    if (!std::exchange(s_isDirty, false)) return;
    if (!ImpostorHasRoom({32, 32})) ImpostorRebalance(now);
    // ImpostorRebalance takes cells itself and so sets the flag; its own work must not cause
    // another look.
    s_isDirty = false;
}

bool ModelImpostorsEnabled() {
    return s_isEnabled;
}

void ImpostorInitSheets() {
    ASSERT(!s_sheet);
    if (!CanRender()) return;
    s_isEnabled = s_isDirty = true;
    s_lastResetCount = GrDeviceGetResetCount({});
    s_sheet = GrTextureSheetCreate(IMPOSTOR_SHEET);
    const HGrTexture texture = GrTextureSheetGetTexture(s_sheet);
    GrDevicePrepareTextures({}, {&texture, 1});
    HandleClose(texture);
}

void ImpostorReleaseGraphics() {
    // The pictures go before the sheet that their cells belong to. Freeing them leaves the sets in
    // the map, so the walk isn't disturbed.
    ForEachPicture([](ImpostorTargetSet&, ImpostorTarget& target) { ImpostorFreeTarget(&target); });
    ImpostorForgetQuads();
    HandleCloseSafe(std::exchange(s_sheet, {}));
    s_isEnabled = false;
    HandleCloseSafe(std::exchange(s_dummyMtl, {}));
}
