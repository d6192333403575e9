/*
 * Turns the texture stages that the renderer lists for a material into passes for a back end.
 * ShaderBuildStagePasses asks for one pass at a time. Compile makes a texture unit of every stage
 * but the last through AddStage, and learns from the last, the closing one, how the pass blends
 * with the target. When a pass can't be told to the device, it is asked for again with a stage
 * less. In the end Cover may fold the second pass into the first.
 */
#include <algorithm>
#include <bit>

#include "Graphics/Ddi/DdiShaderInternal.h"
#include "Graphics/GrStage.h"

// Passes of a material that is described by texture stages.

namespace {

// How the ops of the renderer (EGrTexOp) are told to the device.
struct StageOp {
    u8 op = STAGE_OP_DISABLE;  // there is none
    bool swaps = false;        // the arguments change places
    bool complements = false;  // the first one
};
// Indexed by the op's number, so a row must keep its place. An empty row makes AddOp fail, yet the
// same op can still close a pass through its row in BUFFER_OPS.
constexpr StageOp STAGE_OPS[GR_TEXOPS] = {
    {STAGE_OP_SELECT_ARG1},
    {},
    {},
    {STAGE_OP_ADD},
    {},
    {STAGE_OP_MODULATE_ALPHA_ADD_COLOR},
    {STAGE_OP_ADD_SMOOTH},
    {STAGE_OP_BLEND_TEXTURE_ALPHA},
    {},
    {},
    {},
    {STAGE_OP_BLEND_TEXTURE_ALPHA_PM},
    {},
    {STAGE_OP_MODULATE},
    {STAGE_OP_MODULATE_2X},
    {STAGE_OP_MODULATE, false, true},
    {STAGE_OP_SELECT_ARG2},
    {},
    {},
    {STAGE_OP_MODULATE_ALPHA_ADD_COLOR, true},
    {},
    {STAGE_OP_BLEND_CURRENT_ALPHA},
    {STAGE_OP_BLEND_CURRENT_ALPHA, true},
    {STAGE_OP_BUMP},
};

enum EBlend : u8 {
    ZERO = 1,
    ONE,
    SRC_COLOR,
    INV_SRC_COLOR,
    SRC_ALPHA,
    INV_SRC_ALPHA,
    DEST_COLOR = 9,
};
// How a pass blends with the target, and what its haze fades to: a glow ends in black, a filter in white.
struct BufferOp {
    u8 source, dest;
    bool testsAlpha;
    std::optional<GrColor> hazeColor = {};
};
// The target gets source * first factor + target * second factor. With DEST_COLOR and SRC_COLOR
// that is twice the product of both, so haze fades to middle grey: 2 * 127 / 255 is about 1 and
// leaves the target as it was. A haze colour of 0 is black and still counts as one; rows without
// it have none.
constexpr BufferOp BUFFER_OPS[GR_TEXOPS] = {
    {ONE, ZERO, false},
    {ONE, ZERO, true},
    {ONE, ZERO, true},
    {ONE, ONE, false, 0},
    {SRC_ALPHA, ONE, true, 0},
    {ONE, SRC_ALPHA, true, 0},
    {ONE, INV_SRC_COLOR, false, 0},
    {SRC_ALPHA, INV_SRC_ALPHA, true},
    {INV_SRC_ALPHA, SRC_ALPHA, true},
    {SRC_COLOR, INV_SRC_COLOR, false, 0},
    {INV_SRC_COLOR, SRC_COLOR, false, 0xFFFFFFFF},
    {ONE, INV_SRC_ALPHA, false, 0},
    {INV_SRC_ALPHA, ONE, true, 0},
    {DEST_COLOR, ZERO, false, 0xFFFFFFFF},
    {DEST_COLOR, SRC_COLOR, false, 0xFF7F7F7F},
    {ZERO, INV_SRC_COLOR, false, 0},
    {ZERO, ONE, false},
    {ONE, ZERO, true},
    {ONE, ZERO, true},
    {SRC_ALPHA, ONE, true, 0},
    {ONE, SRC_ALPHA, true, 0},
    {SRC_ALPHA, INV_SRC_ALPHA, true},
    {INV_SRC_ALPHA, SRC_ALPHA, true},
    {ZERO, ZERO, false},
};

// Takes states in rising order and leaves out what is the default anyway.
void Add(DdiStates* states, u32 state, u32 value, u32 defaultValue) {
    // Readers of the list have to fill in the same default for a missing state, as Cover does with
    // ShaderGetState.
    if (value != defaultValue) states->push_back({state, value});
}

struct StageArgs {
    bool texture, diffuse, factor, complement;  // of the first argument; none of the first three: the stage before
    bool diffuse2, factor2, complement2;
};

// Colour and alpha work alike, with their flags in neighbouring bits.
StageArgs GetArgs(u32 argFlags, u32 channel) {
    // `channel` is 0 for colour and 1 for alpha. With argFlags 0x20 and channel 1, bit(4) looks at
    // bit 5 and finds it set: the first argument of the alpha op is the diffuse colour.
    const auto bit = [&](u32 at) { return (argFlags >> (at + channel) & 1) != 0; };
    return {bit(0), bit(4), bit(2), bit(6), bit(10), bit(8), bit(12)};
}

// False when the device has no such op.
bool AddOp(DdiStates* states, u32 stage, u32 firstState, u32 texOp, const StageArgs& args) {
    const StageOp op = texOp < GR_TEXOPS ? STAGE_OPS[texOp] : StageOp{};
    if (op.op == STAGE_OP_DISABLE) return false;
    u32 first = args.texture   ? STAGE_ARG_TEXTURE
                : args.diffuse ? STAGE_ARG_DIFFUSE
                : args.factor  ? STAGE_ARG_FACTOR
                               : STAGE_ARG_CURRENT;
    // Two complements cancel out: an op that complements its first argument takes it plain when
    // the flags ask for the complement too.
    if (args.complement != op.complements) first |= STAGE_ARG_COMPLEMENT;
    u32 second = args.diffuse2 ? STAGE_ARG_DIFFUSE : args.factor2 ? STAGE_ARG_FACTOR : STAGE_ARG_CURRENT;
    if (args.complement2) second |= STAGE_ARG_COMPLEMENT;
    // Comes after the complements, so that each stays with its own argument.
    if (op.swaps) std::swap(first, second);
    Add(states, firstState, op.op, ShaderStageStateDefault(stage, firstState));
    Add(states, firstState + 1, first, STAGE_ARG_TEXTURE);
    Add(states, firstState + 2, second, STAGE_ARG_CURRENT);
    return true;
}

DdiStates GetSamplerStates(const ShaderSettings& settings, const DdiStage& stage) {
    const auto flag = [&](u32 texFlag) { return (stage.texFlags & texFlag) != 0; };
    const bool perturbs = stage.colorOp == GR_TEXOP_PERTURB || stage.alphaOp == GR_TEXOP_PERTURB;
    const bool isAnisotropic =
        (flag(GR_TEXFLAG_ANISOTROPIC) || settings.isAllAnisotropic) && !perturbs && settings.anisotropy;
    const bool isTrilinear = settings.isTrilinear || flag(GR_TEXFLAG_MIP_LINEAR) || settings.isAllAnisotropic;
    const f32 bias = flag(GR_TEXFLAG_MIP_SHARPEN) ? -0.5f : flag(GR_TEXFLAG_MIP_BLUR) ? 0.5f : 0.0f;
    DdiStates states;
    const auto add = [&](u32 state, u32 value) { Add(&states, state, value, ShaderSamplerStateDefault(state)); };
    if (stage.layer != -1) {
        add(SS_ADDRESS_U, flag(GR_TEXFLAG_CLAMP_U) ? 3 : 1);
        add(SS_ADDRESS_V, flag(GR_TEXFLAG_CLAMP_V) ? 3 : 1);
    }
    add(SS_MAG_FILTER, 2);
    add(SS_MIN_FILTER, isAnisotropic ? 3 : 2);
    add(SS_MIP_FILTER, isTrilinear && !flag(GR_TEXFLAG_MIP_POINT) ? 2 : 1);
    // States are integers, so the float travels as its bits: 0.5 becomes 0x3F000000.
    add(SS_MIP_LOD_BIAS, std::bit_cast<u32>(bias));
    add(SS_MAX_ANISOTROPY, isAnisotropic ? settings.anisotropy : 1);
    return states;
}

// Tells the vertex shader generator where a unit's coordinates come from. A texArray of 0 to 7
// names a set of the vertices, a negative one a vector to be worked out. Set 1 with a transform
// gives 1 | TEXGEN_MATRIX_2D, unless the texture is procedural; a camera normal without one gives
// TEXGEN_NORMAL | TEXGEN_VIEW_SPACE | TEXGEN_3D.
u32 GetTexCoord(const DdiStage& stage) {
    if (stage.layer == -1) return TEXGEN_NONE;
    const bool isProcedural = stage.texFlags & GR_TEXFLAG_PROCEDURAL_3D;
    u32 coord = 0;
    switch (stage.texArray) {
        case GR_TEXARRAY_CAMERA_POSITION:
            coord = TEXGEN_POSITION | TEXGEN_VIEW_SPACE;
            break;
        case GR_TEXARRAY_CAMERA_NORMAL:
            coord = TEXGEN_NORMAL | TEXGEN_VIEW_SPACE;
            break;
        case GR_TEXARRAY_REFLECTION:
            coord = TEXGEN_EYE | TEXGEN_VIEW_SPACE | TEXGEN_REFLECT;
            break;
        default: {
            const i32 texArray = stage.texArray;
            if (texArray < 0 || texArray > 7) ASSERT_SWITCH(texArray);
            coord = static_cast<u32>(texArray);
        }
    }
    if (stage.texFlags & GR_TEXFLAG_PROJECTED) {
        ASSERT(isProcedural && stage.texArray < 0);
        coord |= TEXGEN_PROJECTED;
    }
    if (stage.transform != -1) return coord | (isProcedural ? TEXGEN_MATRIX_3D : TEXGEN_MATRIX_2D);
    return stage.texArray < 0 ? coord | TEXGEN_3D : coord;
}

// Adds one unit, or returns false and adds nothing. The lists units, texCoords and texTransforms
// grow together, so that one index fits all three; that is why a transform of -1 is pushed too.
bool AddStage(const ShaderSettings& settings, const DdiStage& stage, ShaderPass* pass) {
    const u32 index = static_cast<u32>(pass->units.size());
    if (!settings.hasBump && (stage.colorOp == GR_TEXOP_PERTURB || stage.alphaOp == GR_TEXOP_PERTURB)) return false;
    ShaderUnit unit;
    unit.layer = stage.layer;
    unit.sampler = GetSamplerStates(settings, stage);
    if (!AddOp(&unit.stage, index, TSS_COLOR_OP, stage.colorOp, GetArgs(stage.argFlags, 0))) return false;
    // Selecting the second argument is enough, as it is left at its default, STAGE_ARG_CURRENT.
    if (stage.alphaOp == GR_TEXOP_FIRST_EFFECT)  // the alpha of the stage before
        Add(&unit.stage, TSS_ALPHA_OP, STAGE_OP_SELECT_ARG2, ShaderStageStateDefault(index, TSS_ALPHA_OP));
    else if (!AddOp(&unit.stage, index, TSS_ALPHA_OP, stage.alphaOp, GetArgs(stage.argFlags, 1)))
        return false;
    if (stage.texFlags & GR_TEXFLAG_PROJECTED) unit.stage.push_back({TSS_TRANSFORM_FLAGS, 0x100});
    pass->units.push_back(std::move(unit));

    pass->texCoords.push_back(GetTexCoord(stage));
    i32 transform = stage.transform;
    if (transform != -1) {
        pass->flags |= GR_PASS_TEXCOORD_MATRICES;
        if (stage.texFlags & GR_TEXFLAG_PERTURB) {
            pass->flags |= GR_PASS_PERTURB;
            transform |= 0x100;
        }
    }
    pass->texTransforms.push_back(transform);
    constexpr u32 DIFFUSE_ARGS = 0x30;
    if (stage.texFlags & (GR_TEXFLAG_LIT_COLOR | GR_TEXFLAG_LIT_ALPHA) || stage.argFlags & DIFFUSE_ARGS)
        pass->generatorFlags |= SHADERGEN_DIFFUSE;
    return true;
}

// A new state has to go in at its place in the rising order. Op 0 is an opaque pass: blending and
// alpha test are off, and the factors stay at their defaults.
DdiStates GetRenderStates(const DdiStage& closing, u32 shaderFlags, bool testsHighAlpha) {
    DdiStates states;
    const auto add = [&](u32 state, u32 value) { Add(&states, state, value, ShaderRenderStateDefault(state)); };
    const u32 op = closing.colorOp;
    const BufferOp& buffer = BUFFER_OPS[op];
    const bool testsAlpha = op && buffer.testsAlpha;
    // What isn't drawn: pixels of little alpha or, where the alpha counts the other way round, of much.
    constexpr u32 GREATER_EQUAL = 7, LESS_EQUAL = 4;
    const bool isInverse = op == GR_TEXOP_LOAD_ALPHA_TEST2 || op == GR_TEXOP_BLEND_INVERSE;
    // The comparison relies on the order of the op numbers. For GR_TEXOP_LOAD_ALPHA_TEST2 with the
    // plain 0x80, the inverse test below draws alpha up to 255 - 128 = 127; with 0xC0 it is up to
    // 63.
    u32 reference = testsHighAlpha ? 0xC0 : op <= GR_TEXOP_LOAD_ALPHA_TEST2 ? 0x80 : 1;
    // Each alpha is at least 0, so the test lets every pixel through, even when 0xC0 was chosen
    // above.
    if (op == GR_TEXOP_MODULATE_ALPHA_ADD) reference = 0;
    add(RS_FILL_MODE, closing.texFlags & GR_TEXFLAG_WIREFRAME ? 2 : 3);
    add(RS_ALPHA_TEST, testsAlpha);
    if (op) add(RS_SRC_BLEND, buffer.source);
    if (op) add(RS_DEST_BLEND, buffer.dest);
    add(RS_CULL_MODE, shaderFlags & DDI_SHADER_CULL_CCW ? 3 : shaderFlags & DDI_SHADER_CULL_CW ? 2 : 1);
    if (testsAlpha) add(RS_ALPHA_REF, isInverse ? 255 - reference : reference);
    if (testsAlpha) add(RS_ALPHA_FUNC, isInverse ? LESS_EQUAL : GREATER_EQUAL);
    add(RS_ALPHA_BLEND, op != 0);
    constexpr u32 REPLACE = 3;  // takes away the marks of programs that use the stencil buffer
    add(RS_STENCIL_PASS, REPLACE);
    return states;
}

// The last stage is no texture unit but the closing op, hence at least two. The result is empty
// when a stage can't be translated, or when the closing one uses its spare slots or has an unknown
// op; that check also keeps BUFFER_OPS from being read past its end.
std::optional<ShaderPass> Compile(const ShaderSettings& settings, std::span<const DdiStage> stages, u32 shaderFlags,
                                  u32 textureTypeMask, bool isFirst) {
    ASSERT(stages.size() >= 2);
    const DdiStage& closing = stages.back();
    if (closing.unused[0] != -1 || closing.unused[1] != -1 || closing.colorOp >= GR_TEXOPS) return {};
    ShaderPass pass;
    pass.flags = ShaderGetPassFlags(shaderFlags);
    if (!isFirst && shaderFlags & (DDI_SHADER_BLENDS | DDI_SHADER_DEPTH_BIAS)) pass.flags |= GR_PASS_DEPTH_LESSEQUAL;

    bool testsHighAlpha = false;
    for (const DdiStage& stage : stages.first(stages.size() - 1)) {
        if (!AddStage(settings, stage, &pass)) return {};
        // The last stage with an alpha op of its own decides; one that hands on the alpha before
        // it leaves the choice alone.
        if (stage.alphaOp != GR_TEXOP_FIRST_EFFECT) testsHighAlpha = stage.texFlags & GR_TEXFLAG_ALPHA_TEST_HIGH;
        if (stage.layer == -1) continue;
        if (stage.texFlags & GR_TEXFLAG_DEPTH_EQUAL) pass.flags &= ~GR_PASS_DEPTH_LESSEQUAL;
        // The layer is compared with 32 first because a shift by the width of the type is
        // undefined. AddStage has just pushed this stage's unit, so it is the last one.
        if (stage.layer < 32 && textureTypeMask >> stage.layer & 1) pass.flippedUnits |= 1u << (pass.units.size() - 1);
    }
    pass.renderStates = GetRenderStates(closing, shaderFlags, testsHighAlpha);
    pass.hazeColor = BUFFER_OPS[closing.colorOp].hazeColor;
    return pass;
}

// Clothes over skin: what a second pass would lay over the first one becomes a part of it, and the vertices are worked
// out once.
bool Cover(ShaderPass* pass, const ShaderPass& next) {
    constexpr u32 ANY = GR_PASS_DEPTH_LESSEQUAL;
    const auto blends = [](const ShaderPass& which, u32 source, u32 dest, u32 leastAlpha) {
        const auto get = [&](u32 state) {
            return ShaderGetState(which.renderStates, state, ShaderRenderStateDefault(state));
        };
        return get(RS_SRC_BLEND) == source && get(RS_DEST_BLEND) == dest &&
               (!get(RS_ALPHA_TEST) || get(RS_ALPHA_REF) <= leastAlpha);
    };
    // The lower pass must be opaque and the upper one a plain alpha blend. A reference of 1 drops
    // just alpha 0, which blends to nothing anyway; one of 0x80 would cut away pixels that a
    // merged pass would still show, so such passes stay apart.
    if (!blends(*pass, ONE, ZERO, 0) || !blends(next, SRC_ALPHA, INV_SRC_ALPHA, 1)) return false;
    if ((pass->flags ^ next.flags) & ~ANY || pass->flags & GR_PASS_PERTURB || pass->hazeColor || next.hazeColor ||
        pass->units.size() + next.units.size() >= SHADER_MAX_STAGES)
        return false;
    const auto append = [](auto* list, const auto& more) { list->insert(list->end(), more.begin(), more.end()); };
    // Where the units of the upper layer start, so it is taken before they are appended. With a
    // cover of 2, the upper pass's unit 0 becomes unit 2 and its bit in flippedUnits moves up by
    // 2.
    pass->cover = static_cast<u32>(pass->units.size());
    append(&pass->units, next.units);
    append(&pass->texCoords, next.texCoords);
    append(&pass->texTransforms, next.texTransforms);
    pass->flippedUnits |= next.flippedUnits << pass->cover;
    pass->generatorFlags |= next.generatorFlags;
    return true;
}

}  // namespace

std::vector<ShaderPass> ShaderBuildStagePasses(const GrDdiCallbacks& renderer, const ShaderSettings& settings,
                                               u32 shader) {
    std::vector<ShaderPass> passes;
    u32 stageCounts[DDI_MAX_PASSES] = {};
    for (bool isLast = false; !isLast && passes.size() < DDI_MAX_PASSES;) {
        // A reference into stageCounts, because the renderer is given the whole array and sees
        // with each try how many stages this pass and those before it take.
        u32& count = stageCounts[passes.size()];
        std::optional<ShaderPass> pass;
        for (count = settings.maxStages; !pass;) {
            DdiStage stages[SHADER_MAX_STAGES];
            u32 shaderFlags, textureTypeMask;
            if (!renderer.DdiShaderGetPassStages(shader, static_cast<u32>(passes.size()), stageCounts, stages,
                                                 &shaderFlags, &textureTypeMask, &isLast))
                return {};
            pass = Compile(settings, {stages, count}, shaderFlags, textureTypeMask, passes.empty());
            if (!pass) --count;  // with a stage less it may do without the op
        }
        passes.push_back(std::move(*pass));
    }
    if (settings.hasCovers && passes.size() > 1 && Cover(&passes[0], passes[1])) passes.erase(passes.begin() + 1);
    return passes;
}
