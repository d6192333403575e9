/*
 * Builds the graphics materials of a model in their variants: plain, translucent, with an effect,
 * or with source textures. For a layered material ModelGetLayers collects the textures and
 * operations, and the builders try one recipe after another; a null handle means that a recipe
 * doesn't fit or the device refuses it, and the next one gets its turn. Binary materials take
 * name, textures and transforms to a material file instead. Plain coloured textures and the
 * built-in materials are made at first use and shared until ModelMaterialsShutdown.
 */
#include <algorithm>

#include "Base/Log.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrMaterialData.h"
#include "Graphics/GrProgramText.h"
#include "Image/GrImage.h"
#include "Model/MdlTexInternal.h"

namespace {

// An argument that is lit.
constexpr u32 LIT = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_LIT_COLOR;
// What only layers know, not stages.
constexpr u32 ARGUMENTS = GR_TEXFLAG_ADD_ARG | GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_COLOR |
                          GR_TEXFLAG_MODEL_ALPHA | GR_TEXFLAG_LIT_COLOR | GR_TEXFLAG_LIT_ALPHA;

// ---- What the program brings along ----

enum EColor : u32 {
    COLOR_NONE,
    COLOR_MISSING,  // in place of a texture that the file doesn't name
    COLOR_WHITE,
    COLOR_RED,
    COLOR_GREEN,
    COLOR_TRANSLUCENT_RED,
    COLOR_TRANSLUCENT_GREEN,
    COLOR_TRANSLUCENT_BLUE,
    COLORS,
};
// In the order of EColor, with alpha in the top byte: 0x60FF0000 is red at 96 of 255. The
// assertion checks the number of values, not their order.
constexpr GrColor COLOR_VALUES[] = {0x00000000, 0xFF300000, 0xFFFFFFFF, 0xFFFF0000,
                                    0xFF00FF00, 0x60FF0000, 0x6000FF00, 0x600000FF};
static_assert(arrsize(COLOR_VALUES) == COLORS);

// The row number is the EModelMaterial, so a new material needs its row at the same place; the
// assertion notices only a wrong count.
constexpr struct {
    EColor color;
    u32 texOp;
    u32 texFlags;
    u32 materialFlags;
} MATERIALS[] = {
    {COLOR_RED, GR_TEXOP_LOAD, 0, GR_MATERIAL_DISABLE_CULLING},
    {COLOR_GREEN, GR_TEXOP_LOAD, 0, GR_MATERIAL_DISABLE_CULLING},
    {COLOR_WHITE, GR_TEXOP_LOAD, 0, GR_MATERIAL_DISABLE_CULLING},
    {COLOR_WHITE, GR_TEXOP_LOAD, GR_TEXFLAG_WIREFRAME, GR_MATERIAL_DISABLE_CULLING},
    {COLOR_WHITE, GR_TEXOP_LOAD, GR_TEXFLAG_WIREFRAME | LIT | GR_TEXFLAG_LIT_ALPHA, GR_MATERIAL_DISABLE_CULLING},
    {COLOR_TRANSLUCENT_RED, GR_TEXOP_BLEND, 0, GR_MATERIAL_DISABLE_CULLING},
    {COLOR_TRANSLUCENT_GREEN, GR_TEXOP_BLEND, 0, GR_MATERIAL_DISABLE_CULLING},
    {COLOR_TRANSLUCENT_BLUE, GR_TEXOP_BLEND, 0, GR_MATERIAL_DISABLE_CULLING},
    {COLOR_WHITE, GR_TEXOP_BLEND, GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_COLOR | GR_TEXFLAG_MODEL_ALPHA, 0},
};
static_assert(arrsize(MATERIALS) == MODEL_MATERIALS);

HGrTexture s_colors[COLORS];
HGrMaterial s_materials[MODEL_MATERIALS];

HGrTexture GetColor(EColor color) {
    // The handle stays in s_colors. A caller that gives the texture away has to duplicate it, as
    // ModelLoadSourceTexture does.
    if (!s_colors[color]) s_colors[color] = GrBuildColorTexture(COLOR_VALUES[color]);
    return s_colors[color];
}

HGrMaterial GetErrorMaterial() {
    // Duplicated because the caller closes what a builder returns, while the original in
    // s_materials must live on.
    return HandleDuplicate(ModelGetMaterial(MODEL_MATERIAL_ERROR));
}

// ---- Layers ----

u32 ModelSortOrderFor(u32 sortOrder, u32 firstOp) {
    const bool tests = firstOp == GR_TEXOP_LOAD_ALPHA_TEST || firstOp == GR_TEXOP_LOAD_ALPHA_TEST2;
    const bool blends = firstOp == GR_TEXOP_BLEND || firstOp == GR_TEXOP_BLEND_INVERSE;
    // Something solid that begins to fade moves to TRANSLUCENT. What was translucent already, or
    // tests or blends alpha in its first layer, moves to PARTICLES.
    return sortOrder == GR_SORT_TRANSLUCENT || tests || blends ? GR_SORT_PARTICLES : GR_SORT_TRANSLUCENT;
}

HGrMaterial ModelMaterialCreate(MdlLayers layers, u32 flags, u32 sortOrder) {
    for (u32 i = 0; i < layers.count && ModelGetLightingMode(); ++i) {
        if ((layers.texFlags[i] & LIT) != LIT) continue;
        // LIT contains MODULATE_ARG, so that bit is known to be set and the XOR replaces it by its
        // doubling form. This goes together with the flag added to the material below. The layers
        // are a copy, so the caller's remain as they were.
        layers.texFlags[i] ^= GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODULATE_2X_ARG;
        flags |= GR_MATERIAL_HALF_DYNAMIC_COLOR;
    }
    return GrMaterialCreate(layers.count, layers.textures, layers.texOps, layers.texFlags, layers.texArrays,
                            layers.transforms, flags, sortOrder);
}

// Passes of stages, each of which shows a layer.
class CStages {
public:
    // Keeps a reference, so the layers must outlive this object.
    explicit CStages(const MdlLayers& layers) : m_from(layers) {}
    void AddPass(u32 bufferOp) {
        // A pass has to be opened before its stages, since AddStage counts for the latest one. The
        // arrays hold three passes, and no recipe here opens more.
        m_bufferOps[m_passCount] = bufferOp;
        m_stageCounts[m_passCount++] = 0;
    }
    void AddStage(u32 layer, u32 argFlags, u32 colorOp, u32 alphaOp, u32 texFlags) {
        m_argFlags[m_stages.count] = argFlags;
        m_alphaOps[m_stages.count] = alphaOp;
        // The layer's transform counts only if the flags given for this stage ask for it; -1
        // stands for none.
        m_stages.Add(m_from.textures[layer], colorOp, texFlags, m_from.texArrays[layer],
                     texFlags & GR_TEXFLAG_TRANSFORM ? m_from.transforms[layer] : -1);
        ++m_stageCounts[m_passCount - 1];
    }
    // Null when the device can't draw it.
    HGrMaterial Build(u32 flags, u32 sortOrder) const {
        const HGrMaterial material = GrMaterialCreateStages(
            m_passCount, m_bufferOps, m_stageCounts, m_stages.count, m_argFlags, m_stages.textures, m_stages.texOps,
            m_alphaOps, m_stages.texFlags, m_stages.texArrays, m_stages.transforms, flags, sortOrder);
        // A material that the device rejects is closed here, and the null handle sends the caller
        // on to its next recipe.
        if (GrDeviceValidateMaterial({}, material)) return material;
        HandleClose(material);
        return {};
    }

private:
    const MdlLayers& m_from;
    MdlLayers m_stages;
    u32 m_passCount = 0;
    u32 m_bufferOps[3], m_stageCounts[3];
    u32 m_argFlags[MDLEXP_MAX_MTL_SHADERS], m_alphaOps[MDLEXP_MAX_MTL_SHADERS];
};

// ---- Shining materials ----
// The second layer is the surface itself. Where its alpha is above a half, the first layer shines on it.

u32 GetLitOp() {
    return ModelGetLightingMode() ? GR_TEXOP_MODULATE_2X : GR_TEXOP_MODULATE;
}

bool IsOpaque(u32 sortOrder, bool isTranslucent) {
    return sortOrder == GR_SORT_PROGRAM && !isTranslucent;
}

HGrMaterial CreateProgramMaterial(const MdlLayers& layers, u32 flags, bool isOpaque) {
    // Here r0 is the surface and r1 what shines on it. The shine is weighted by twice the
    // surface's alpha less one: an alpha of 0.75 gives 0.5, and 0.5 or less gives none. The light
    // multiplies only the surface, before the shine is added.
    std::string text =
        "ps_2_0\n"
        "texld r0, t0, s0\n"
        "texld r1, t1, s1\n"
        "mad_sat r2, r0.w, 2, -1\n"
        "mul r3, r0, color\n";
    if (ModelGetLightingMode()) text += "add r3, r3, r3\n";
    text += "mad r3, r1, r2, r3\n";
    // Multiplied and then doubled, so a third texture of 0.5 leaves the colour as it is.
    if (layers.count == 3)
        text +=
            "texld r4, t2, s2\n"
            "mul r3, r3, r4\n"
            "add r3, r3, r3\n";
    // The lower half of the alpha is the coverage: 0.25 gives 0.5, and from 0.5 up the surface is
    // full, which leaves the upper half free for the shine. The model's opacity then scales it.
    text += isOpaque ? "mov r3.w, 1\n"
                     : "mul_sat r2, r0.w, 2\n"
                       "mul r3.w, r2, grModelColor.w\n";
    text += "mov oC0, r3\n";

    constexpr GrStateValue smooth[] = {{5, 2}, {6, 2}, {7, 2}};
    constexpr GrStateValue blending[] = {{15, 1}, {19, 5}, {20, 6}, {24, 1}, {25, 7}, {27, 1}};  // by the alpha, if any
    constexpr u32 coordinates[3] = {};
    // The first two are exchanged: sampler 0 reads layer 1, the surface, and sampler 1 reads layer
    // 0. The program text relies on this.
    const GrSamplerData samplers[] = {{1, smooth}, {0, smooth}, {2, smooth}};
    const CGrProgramText program(text);
    const GrPassData pass = {.pixel = program.GetData(),
                             .renderStates = std::span(blending).first(isOpaque ? 0 : arrsize(blending)),
                             .samplers = std::span(samplers).first(layers.count),
                             .texCoords = std::span(coordinates).first(layers.count),
                             .generatorFlags = SHADERGEN_DIFFUSE,
                             .passFlags = GR_PASS_CULL_CCW};
    // The caller's sort order isn't used here; it has only gone into isOpaque.
    const u32 sortOrder = isOpaque ? u32{GR_SORT_TERRAIN} : u32{GR_SORT_TRANSLUCENT};
    const std::vector<u8> data =
        GrMaterialBuildData({.textureCount = layers.count, .sortOrder = sortOrder, .lit = true, .passes = {&pass, 1}});
    return GrMaterialCreateFromData(data, std::span(layers.textures).first(layers.count), {}, flags);
}

// Without programs nothing shines.
HGrMaterial ModelStageRecipeMaterial(const MdlLayers& layers, u32 flags, u32 sortOrder, bool isColored,
                                     bool isTranslucent) {
    // The surface is layer 1, so there must be at least two. Layer 0, the shine, isn't drawn by
    // this recipe.
    if (layers.count < 2) return {};
    CStages stages(layers);
    // The first pass draws the surface and leaves the depth that the later passes compare with.
    stages.AddPass(IsOpaque(sortOrder, isTranslucent) ? GR_TEXOP_LOAD : GR_TEXOP_BLEND);
    if (layers.count == 2)
        stages.AddStage(1, GR_STAGE_TEXTURE | GR_STAGE_SECOND_ALPHA_FACTOR | GR_STAGE_SECOND_COLOR_DIFFUSE,
                        GR_TEXOP_MODULATE_2X, GR_TEXOP_MODULATE_2X, layers.texFlags[1]);
    else
        stages.AddStage(1, GR_STAGE_TEXTURE | GR_STAGE_SECOND_COLOR_DIFFUSE | GR_STAGE_SECOND_ALPHA_DIFFUSE, GetLitOp(),
                        GR_TEXOP_MODULATE_2X, layers.texFlags[1]);
    constexpr u32 COLORED = GR_STAGE_SECOND_COLOR_FACTOR | GR_STAGE_SECOND_ALPHA_FACTOR, BLEND_ALPHA = 21;
    // Layers from the fifth on are left out. Layers 2 and 3 take a pass each, which with the first
    // one fills the three that CStages can hold.
    for (u32 i = 2; i < std::min(layers.count, 4u); ++i) {
        const u32 op = layers.texOps[i];
        stages.AddPass(op == GR_TEXOP_ADD ? u32{GR_TEXOP_ADD_ALPHA} : op);
        // GR_TEXFLAG_DEPTH_EQUAL confines the layer to the pixels that the first pass has drawn.
        stages.AddStage(i, GR_STAGE_TEXTURE | (isColored ? COLORED : 0), isColored ? GR_TEXOP_MODULATE : GR_TEXOP_LOAD,
                        op == GR_TEXOP_BLEND ? BLEND_ALPHA : u32{GR_TEXOP_FIRST_EFFECT},
                        layers.texFlags[i] | GR_TEXFLAG_DEPTH_EQUAL);
        // Brings in the surface's alpha once more, doubled as in the first pass, so that the added
        // layer is as transparent as what it lies on.
        stages.AddStage(1, GR_STAGE_ALPHA_TEXTURE, GR_TEXOP_FIRST_EFFECT, GR_TEXOP_MODULATE_2X,
                        layers.texFlags[1] | GR_TEXFLAG_DEPTH_EQUAL);
    }
    return stages.Build(flags, sortOrder);
}

HGrMaterial ModelProgramMaterial(const MdlLayers& layers, u32 flags, u32 sortOrder, bool isColored,
                                 bool isTranslucent) {
    const bool hasPrograms = GrDeviceGetMetric({}, GR_METRIC_CAPS) & GR_CAPS_PIXEL_SHADER_1_1;
    // A third layer is possible in the program only if it multiplies and doubles, in lighting
    // mode, as the text above does it.
    const bool isTriple = layers.count == 3 && layers.texOps[2] == GR_TEXOP_MODULATE_2X && ModelGetLightingMode();
    // With three layers the material is never treated as opaque. Other numbers of layers, and
    // devices without programs, get the stages, which may return null.
    if (hasPrograms && (layers.count == 2 || isTriple))
        return CreateProgramMaterial(layers, flags, !isTriple && IsOpaque(sortOrder, isTranslucent));
    return ModelStageRecipeMaterial(layers, flags, sortOrder, isColored, isTranslucent);
}

// ---- Fading materials ----

HGrMaterial ModelStageMaterial(const MdlLayers& layers, u32 flags, u32 sortOrder) {
    const u32 firstOp = layers.texOps[0];
    const bool isFirstOp =
        firstOp <= GR_TEXOP_LOAD_ALPHA_TEST2 || firstOp == GR_TEXOP_BLEND || firstOp == GR_TEXOP_BLEND_INVERSE;
    // Draws everything in a single pass, so the first layer must load or blend and the rest may
    // only multiply. Anything else returns null for the recipes after this one.
    if (layers.count > 4 || !isFirstOp) return {};
    bool isLit = false;
    for (u32 i = 0; i < layers.count; ++i) {
        // One lit layer is enough to light the whole material, in the first stage.
        isLit |= (layers.texFlags[i] & LIT) == LIT;
        if (i && layers.texOps[i] != GR_TEXOP_MODULATE && layers.texOps[i] != GR_TEXOP_MODULATE_2X) return {};
    }
    constexpr u32 DROPPED = ARGUMENTS | GR_TEXFLAG_ALPHA_TEST_HIGH;
    CStages stages(layers);
    stages.AddPass(GR_TEXOP_BLEND);
    u32 argFlags = GR_STAGE_COLOR_TEXTURE | GR_STAGE_SECOND_ALPHA_FACTOR;
    // A first operation of 0 ignores the texture's alpha, so the alpha of the diffuse colour takes
    // its place. Either is multiplied by the factor, which makes the material fade.
    argFlags |= firstOp ? u32{GR_STAGE_ALPHA_TEXTURE} : u32{GR_STAGE_ALPHA_DIFFUSE};
    if (isLit) argFlags |= GR_STAGE_SECOND_COLOR_DIFFUSE;
    stages.AddStage(0, argFlags, isLit ? GetLitOp() : u32{GR_TEXOP_LOAD}, GR_TEXOP_MODULATE,
                    layers.texFlags[0] & ~DROPPED);
    constexpr u32 LIGHT_ALONE = GR_TEXFLAG_TEXTURE_IDENTITY | LIT;
    // A layer that carries nothing but light is skipped, since the first stage has applied the
    // light already; to keep it would light the surface twice.
    for (u32 i = 1; i < layers.count; ++i)
        if ((layers.texFlags[i] & LIGHT_ALONE) != LIGHT_ALONE)
            stages.AddStage(i, GR_STAGE_COLOR_TEXTURE, layers.texOps[i], GR_TEXOP_FIRST_EFFECT,
                            layers.texFlags[i] & ~DROPPED);
    return stages.Build(flags, ModelSortOrderFor(sortOrder, firstOp));
}

// A second texture that lies over the first by its alpha, lit.
HGrMaterial CreateOverlaidMaterial(const MdlLayers& layers, u32 flags, u32 sortOrder) {
    constexpr u32 OVERLAY = 5, BLEND_CURRENT = 19;
    if (layers.count != 2 || layers.texOps[0] || layers.texOps[1] != OVERLAY || (layers.texFlags[1] & LIT) != LIT)
        return {};
    CStages stages(layers);
    stages.AddPass(GR_TEXOP_BLEND);
    // The upper texture goes first although it lies on top: its alpha has to be the current one
    // when the next stage mixes the lower texture in by it.
    stages.AddStage(1, GR_STAGE_TEXTURE | GR_STAGE_SECOND_COLOR_DIFFUSE | GR_STAGE_SECOND_ALPHA_DIFFUSE, GetLitOp(),
                    GR_TEXOP_LOAD, layers.texFlags[1] & ~ARGUMENTS);
    // The alpha that leaves this stage is the factor alone, so the upper texture's alpha decides
    // the mixture but not how transparent the result is.
    stages.AddStage(0, GR_STAGE_COLOR_TEXTURE | GR_STAGE_ALPHA_FACTOR, BLEND_CURRENT, GR_TEXOP_LOAD,
                    layers.texFlags[0] & ~ARGUMENTS);
    return stages.Build(flags, ModelSortOrderFor(sortOrder, GR_TEXOP_LOAD));
}

// The same where the second one hides the first, as clothes do. Both are mixed before the light falls on them. A body
// leaves its depth first, so that it isn't seen from inside.
HGrMaterial CreateClothedMaterial(const MdlLayers& layers, u32 flags, u32 sortOrder) {
    constexpr u32 KEEP_COLOR = 16;
    const auto isLit = [&](u32 layer) { return (layers.texFlags[layer] & LIT) == LIT; };
    if (layers.count != 2 || layers.texOps[0] || layers.texOps[1] != GR_TEXOP_BLEND || !isLit(0) || !isLit(1)) return {};
    const u32 below = layers.texFlags[0] & ~ARGUMENTS, above = layers.texFlags[1] & ~ARGUMENTS;
    CStages stages(layers);
    // Writes no colour, only depth. The second pass is drawn at equal depth, so just the nearest
    // surface blends with the background.
    stages.AddPass(KEEP_COLOR);
    stages.AddStage(0, GR_STAGE_TEXTURE, GR_TEXOP_LOAD, GR_TEXOP_LOAD, below);
    stages.AddPass(GR_TEXOP_BLEND);
    stages.AddStage(0, GR_STAGE_TEXTURE, GR_TEXOP_LOAD, GR_TEXOP_LOAD, below | GR_TEXFLAG_DEPTH_EQUAL);
    stages.AddStage(1, GR_STAGE_TEXTURE, GR_TEXOP_BLEND, GR_TEXOP_LOAD, above | GR_TEXFLAG_DEPTH_EQUAL);
    // Light is applied to the finished mixture, and the factor replaces the alpha, which until now
    // belonged to the textures.
    stages.AddStage(1, GR_STAGE_COLOR_DIFFUSE | GR_STAGE_ALPHA_FACTOR, GetLitOp(), GR_TEXOP_LOAD,
                    above | GR_TEXFLAG_DEPTH_EQUAL);
    return stages.Build(flags, ModelSortOrderFor(sortOrder, GR_TEXOP_LOAD));
}

// Light alone fades by itself.
HGrMaterial ModelSimpleTranslucentMaterial(MdlLayers layers, u32 flags, u32 sortOrder) {
    for (u32 i = 0; i < layers.count; ++i) {
        // One layer that isn't purely additive, or has an argument already, rules the recipe out.
        // The changes made so far are lost with the copy.
        if (layers.texOps[i] != GR_TEXOP_ADD || layers.texFlags[i] & GR_TEXFLAG_OP_ARG_MASK) return {};
        layers.texOps[i] = GR_TEXOP_ADD_ALPHA;
        layers.texFlags[i] |= GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA;
    }
    return GrMaterialCreate(layers.count, layers.textures, layers.texOps, layers.texFlags, layers.texArrays,
                            layers.transforms, flags,
                            sortOrder == GR_SORT_TRANSLUCENT ? GR_SORT_PARTICLES : GR_SORT_TRANSLUCENT);
}

// ---- Material files ----

HGrTexture ResolveTexture(const CModelGeometry& geometry, u32 texIndex, u32 blit, const HGrTexture* blitTexs) {
    // The low 7 bits choose the path and the low 5 the slot; the other bits are ignored. A blit
    // texture goes before the base texture, and an empty slot falls back to the latter. If the
    // path is out of range the slot isn't looked at, and the result is COLOR_MISSING.
    const u32 texPathIndex = texIndex & 0x7F, slot = blit & 0x1F;
    HGrTexture texture;
    if (texPathIndex < geometry.m_texPaths.size()) {
        if (slot < MODEL_NUM_TEX_BLITIDS) texture = blitTexs[slot];
        if (!texture) texture = geometry.m_baseTexs[texPathIndex];
    }
    return texture ? texture : GetColor(COLOR_MISSING);
}

HGrTexture GetSourceTexture(const CModelGeometry& geometry, u32 texIndex) {
    const u32 texPathIndex = texIndex & 0x7F;
    return texPathIndex < geometry.m_srcTexs.size() ? geometry.m_srcTexs[texPathIndex] : GetColor(COLOR_MISSING);
}

HGrMaterial ModelCreateFileMaterial(const CModelGeometry& geometry, const MdlBinaryMtl& mtl, const std::u16string& name,
                                    const std::vector<HGrTexture>& textures, u32 firstUvAnim, u32 flags) {
    std::vector<i32> transforms;
    // The animations of all binary materials lie in one array, where this one's begin at
    // firstUvAnim.
    for (u32 i = 0; i < mtl.uvAnimCount; ++i)
        transforms.push_back(geometry.m_binaryMtls.uvAnims[firstUvAnim + i].texTransform);
    if (!ModelGetLightingMode()) flags |= GR_MATERIAL_HALF_LIT_COLOR;
    return GrMaterialCreateFromFile(name.c_str(), textures, transforms, flags);
}

std::u16string GetMaterialName(const CModelGeometry& geometry, const MdlBinaryMtl& mtl) {
    return mtl.amatIndex < geometry.m_amatPaths.size() ? geometry.m_amatPaths[mtl.amatIndex] : std::u16string();
}

}  // namespace

HGrMaterial ModelGetMaterial(EModelMaterial material) {
    // A reference into the table, so that the material built below is kept for the next call. The
    // caller gets a shared handle, not one of its own.
    HGrMaterial& built = s_materials[material];
    if (built) return built;
    const auto& row = MATERIALS[material];
    const HGrTexture texture = GetColor(row.color);
    built =
        GrMaterialCreate(1, &texture, &row.texOp, &row.texFlags, nullptr, nullptr, row.materialFlags, GR_SORT_PLAIN);
    return built;
}

void ModelMaterialsShutdown() {
    // The slot is emptied as its handle is closed, so a later ModelGetMaterial builds anew instead
    // of returning a closed one.
    for (HGrMaterial& material : s_materials)
        HandleCloseSafe(std::exchange(material, {}));
    for (HGrTexture& texture : s_colors)
        HandleCloseSafe(std::exchange(texture, {}));
}

// ---- Layered materials ----

MdlLayers ModelGetLayers(const CModelGeometry& geometry, u32 mtlIndex, u32 firstShader, const HGrTexture* blitTexs) {
    const MdlMtlShaders& shaders = geometry.m_layeredMtls.shaders;
    // One place stays free for the layer that ModelBuildEffect2Material adds without a check.
    const u32 count = std::min(geometry.m_layeredMtls.mtls[mtlIndex].shaderCount, MDLEXP_MAX_MTL_SHADERS - 1);
    MdlLayers layers;
    // There is at least one layer in the result, so the builders can read texOps[0] without
    // asking.
    if (!count) layers.Add(GetColor(COLOR_MISSING), GR_TEXOP_LOAD, 0, 0, 0);
    for (u32 i = firstShader; i < firstShader + count; ++i)
        layers.Add(ResolveTexture(geometry, shaders.texIndex[i], shaders.blit[i], blitTexs), shaders.texOp[i],
                   shaders.texFlags[i], shaders.texArray[i], shaders.texTransform[i]);
    return layers;
}

HGrMaterial ModelBuildLayeredMaterial(const CModelGeometry& geometry, const MdlLayeredMtl& mtl, MdlLayers layers,
                                      u32 effectKey, u32 texTransformBase, u32 setFlags, u32* resultFlags) {
    bool isColored = false;
    // What is translucent or starts by adding keeps its own look; the effect is passed over
    // without an error.
    if (effectKey && mtl.sortOrder != GR_SORT_TRANSLUCENT && layers.texOps[0] != GR_TEXOP_ADD) {
        const auto effect =
            MdlGetEffectTable(geometry.m_geometryFlags & MODEL_GEOMETRY_FLAG_LOOSE_FILE).FindLayered(effectKey);
        if (!effect) {
            LogMsg(LOG_PERF, "no effect found for 0x%x", effectKey);
            return GetErrorMaterial();
        }
        isColored = effect->flags & MODEL_EFFECT_COLORED;
        // Tells the model to leave its submodel colours alone: AnimateColors returns early with
        // this flag.
        if (isColored) *resultFlags |= MODEL_FLAG_OPAQUE_ONLY;
        i32 transform = 0;
        if (effect->flags & MODEL_EFFECT_PROJECTED) {
            *resultFlags |= MODEL_FLAG_EFFECT_PROJECTION;
            transform = static_cast<i32>(ModelGetProjectionSlot(geometry, texTransformBase));
        }
        // Effect layers go on top of the material's own, and those that no longer fit are dropped.
        // All of them share the one transform, which is 0 unless the effect is projected.
        for (const MdlLayeredEffect::Layer& layer : effect->layers)
            if (layers.count < MDLEXP_MAX_MTL_SHADERS)
                layers.Add(layer.texture, layer.texOp, layer.texFlags, layer.texArray, transform);
    }
    const u32 flags = mtl.flags | setFlags;
    HGrMaterial material;
    // Null when the layers don't suit it; then the same layers are drawn without the shine.
    if (mtl.pixelShaderId) material = ModelProgramMaterial(layers, flags, mtl.sortOrder, isColored, false);
    return material ? material : ModelMaterialCreate(layers, flags, mtl.sortOrder);
}

HGrMaterial ModelBuildTranslucentMaterial(const MdlLayeredMtl& mtl, const MdlLayers& layers, u32 setFlags) {
    const u32 flags = mtl.flags | setFlags;
    HGrMaterial material;
    // From here each attempt runs only if the one before returned null. PARTICLES and the last
    // argument make sure that the program blends instead of being opaque.
    if (mtl.pixelShaderId) material = ModelProgramMaterial(layers, flags, GR_SORT_PARTICLES, false, true);
    if (!material) material = ModelStageMaterial(layers, flags, mtl.sortOrder);
    if (!material) material = CreateOverlaidMaterial(layers, flags, mtl.sortOrder);
    if (!material) material = CreateClothedMaterial(layers, flags, mtl.sortOrder);
    if (!material) material = ModelSimpleTranslucentMaterial(layers, flags, mtl.sortOrder);
    // Tried again as an ordinary material, now with its own sort order and not as translucent. The
    // plain layers at the end are the last resort.
    if (!material && mtl.pixelShaderId) material = ModelProgramMaterial(layers, flags, mtl.sortOrder, false, false);
    return material ? material : ModelMaterialCreate(layers, flags, mtl.sortOrder);
}

HGrMaterial ModelBuildEffect2Material(const MdlLayeredMtl& mtl, MdlLayers layers, u32 setFlags) {
    const u32 flags = mtl.flags | setFlags | GR_MATERIAL_ALPHA_ONLY;
    // An additional alpha-tested layer whose coordinates come from the camera position. Its
    // texture is COLOR_NONE, with an alpha of 0.
    layers.Add(GetColor(COLOR_NONE), GR_TEXOP_LOAD_ALPHA_TEST, 0, GR_TEXARRAY_CAMERA_POSITION, 0);
    HGrMaterial material;
    if (mtl.pixelShaderId) material = ModelProgramMaterial(layers, flags, mtl.sortOrder, false, false);
    if (material) return material;
    // With a plain load the texture has no say in the shape, so a single white layer is enough.
    // Setting the count to 1 removes the added layer, too. Other first operations keep their
    // textures.
    if (layers.texOps[0] == GR_TEXOP_LOAD) {  // solid
        layers.count = 1;
        layers.textures[0] = GetColor(COLOR_WHITE);
    }
    return ModelMaterialCreate(layers, flags, GR_SORT_PLAIN);
}

HGrMaterial ModelBuildSourceMaterial(const CModelGeometry& geometry, const MdlLayeredMtl& mtl, MdlLayers layers,
                                     u32 firstShader) {
    for (u32 i = 0; i < layers.count; ++i) {
        layers.textures[i] = GetSourceTexture(geometry, geometry.m_layeredMtls.shaders.texIndex[firstShader + i]);
        // Without blending between levels, the tints from TintLevels stay distinct on the screen.
        layers.texFlags[i] |= GR_TEXFLAG_MIP_POINT;
    }
    return ModelMaterialCreate(layers, mtl.flags, mtl.sortOrder);
}

// ---- Binary materials ----

HGrMaterial ModelBuildBinaryMaterial(const CModelGeometry& geometry, const MdlBinaryMtl& mtl, u32 firstTexture,
                                     const HGrTexture* blitTexs, u32 firstUvAnim, u32 setFlags, u32 effectKey,
                                     std::optional<MdlBinaryEffect>* effect) {
    const auto getTexture = [&](u32 index) {
        if (index >= geometry.m_binaryMtls.textures.size()) return GetColor(COLOR_MISSING);
        const MdlMtlTexture& texture = geometry.m_binaryMtls.textures[index];
        return ResolveTexture(geometry, texture.texIndex, texture.blit, blitTexs);
    };
    std::u16string name = GetMaterialName(geometry, mtl);
    std::vector<HGrTexture> textures;
    const CMdlEffectTable& table = MdlGetEffectTable(geometry.m_geometryFlags & MODEL_GEOMETRY_FLAG_LOOSE_FILE);
    // As long as the table isn't loaded, the material is built as if there were no effect, and
    // *effect is left untouched.
    if (effectKey && table.IsLoaded()) {
        if (!table.HasKey(effectKey)) {
            LogMsg(LOG_ERROR, "no effect found for 0x%x", effectKey);
            return GetErrorMaterial();
        }
        *effect = table.FindBinary(effectKey, geometry.m_name, name);
        // The key exists but has nothing for this model and material; that gives the error
        // material without a message.
        if (!*effect) return GetErrorMaterial();
        // From here the effect's file replaces the material's own, and its name is used as it
        // stands, without MdlResolvePath. A texture that the effect doesn't bring along is taken
        // from the material, counted from firstTexture.
        name = (*effect)->material;
        for (const MdlBinaryEffect::Texture& texture : (*effect)->textures)
            textures.push_back(texture.texture ? texture.texture : getTexture(firstTexture + texture.index));
    } else {
        name = MdlResolvePath(geometry.m_name, name);
        for (u32 i = 0; i < mtl.textureCount; ++i)
            textures.push_back(getTexture(firstTexture + i));
    }
    return ModelCreateFileMaterial(geometry, mtl, name, textures, firstUvAnim, mtl.flags | setFlags);
}

HGrMaterial ModelBuildSourceFileMaterial(const CModelGeometry& geometry, const MdlBinaryMtl& mtl, u32 firstTexture,
                                         u32 firstUvAnim) {
    std::vector<HGrTexture> textures;
    // The same file and transforms as without an effect, but blit textures and additional flags
    // play no part.
    for (u32 i = 0; i < mtl.textureCount; ++i)
        textures.push_back(GetSourceTexture(geometry, geometry.m_binaryMtls.textures[firstTexture + i].texIndex));
    return ModelCreateFileMaterial(geometry, mtl, MdlResolvePath(geometry.m_name, GetMaterialName(geometry, mtl)),
                                   textures, firstUvAnim, mtl.flags);
}

HGrTexture ModelCreateWhiteTexture(u32 textureFlags) {
    constexpr u32 LEVELS = 3, WHITE = 0xFFFFFFFF,
                  ALL_BETWEEN = 0xAAAAAAAA;  // the colours of a block, and their mixture
    u8** bits = GrImageAlloc(GR_FORMAT_DXT1, {4, 4}, LEVELS);
    for (u32 level = 0; level < LEVELS; ++level) {
        // Both end colours of the block are white and each of the 16 two-bit indices is 2, the
        // mixture, which is white as well. The levels of 4, 2 and 1 texels take one block of 8
        // bytes each.
        std::memcpy(bits[level], &WHITE, sizeof WHITE);
        std::memcpy(bits[level] + sizeof WHITE, &ALL_BETWEEN, sizeof ALL_BETWEEN);
    }
    // The texture takes over the image memory, so nothing is freed here.
    return GrTextureCreate({bits, GR_FORMAT_DXT1, {4, 4}, LEVELS, textureFlags | GR_TEXTURE_TRANSFER_OWNERSHIP});
}

// ---- Source textures ----

// The smaller levels turn red, green and then blue, so that one sees which of them is drawn.
static void TintLevels(u8** bits, u32 format, Coord2u dims, u32 levels) {
    constexpr u32 TINTS[] = {0xF000F800, 0x07D007E0, 0x001E001F};  // both colours of a block, the brighter one first
    // DXT3 and DXT5 blocks begin with 8 bytes of alpha, which are skipped; a DXT1 block has its
    // colours at the start.
    const u32 blockBytes = format == GR_FORMAT_DXT1 ? 8 : 16, colorOffset = blockBytes - 8;
    for (u32 level = 1; level < levels; ++level) {
        dims = {dims.x / 2, dims.y / 2};
        // Stops at levels with fewer than 16 texels: of a 64x64 texture, 32, 16, 8 and 4 are
        // tinted, but not 2 and 1.
        if (dims.x * dims.y < 16) return;
        u8* block = bits[level] + colorOffset;
        for (u32 left = ((dims.x + 3) / 4) * ((dims.y + 3) / 4); left; --left, block += blockBytes) {
            // Level 1 is red, 2 green, and 3 and all smaller ones blue.
            u32 colors, tint = TINTS[std::min(level, 3u) - 1];
            std::memcpy(&colors, block, sizeof colors);
            // In DXT1 the order of the two colours selects the mode: the first one greater means
            // four colours, otherwise three and a transparent one. The tint is turned round to
            // keep the block's mode, or transparent texels would become solid. The indices aren't
            // touched.
            const bool hasFourColors = format != GR_FORMAT_DXT1 || (colors & 0xFFFF) > colors >> 16;
            if (!hasFourColors) tint = tint << 16 | tint >> 16;
            std::memcpy(block, &tint, sizeof tint);
        }
    }
}

HGrTexture ModelLoadSourceTexture(const std::u16string& modelFile, const std::u16string& path) {
    const std::u16string name = MdlResolvePath(modelFile, path);
    const HGrTexture white = GetColor(COLOR_WHITE);
    // An empty name isn't an error and gives white without a message. The handle is a duplicate,
    // so the caller may close it like any other result.
    if (name.empty()) return HandleDuplicate(white);
    u8** bits;
    u32 format, levels;
    Coord2u dims;
    if (!GrImageReadFile(name.c_str(), &bits, nullptr, &format, &dims, &levels)) {
        LogMsg(LOG_ERROR, "MdlTex: can't load texture '%S'", name.c_str());
        return HandleDuplicate(white);
    }
    const bool hasGoodDims = MathIsPow2(dims.x) && MathIsPow2(dims.y);
    if (!hasGoodDims) LogMsg(LOG_ERROR, "MdlTex: Invalid texture dimensions for '%S'", name.c_str());
    if (!hasGoodDims || (format != GR_FORMAT_DXT1 && format != GR_FORMAT_DXT3 && format != GR_FORMAT_DXT5)) {
        // On this path no texture takes the bits over, so they have to be freed by hand.
        GrImageFree(bits);
        return HandleDuplicate(white);
    }
    // A 256x64 texture keeps at most 7 levels, the last of them 4x1.
    levels = std::min(levels, MathHighBitPos(std::min(dims.x, dims.y)) + 1);  // until a side is 1
    TintLevels(bits, format, dims, levels);
    return GrTextureCreate({&bits[0], format, dims, levels, GR_TEXTURE_TRANSFER_OWNERSHIP});
}
