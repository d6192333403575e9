/*
 * Keeps the passes by which a material shader is drawn, and answers small questions about states
 * and constants. Passes are made when an id is first asked for: the material's own programs are
 * tried first, its texture stages when those yield nothing, and the context turns each result into
 * a pass of the device. The tables of defaults serve that building too, since NODEF in them marks
 * the states that a chunk may not set.
 */
#include "Graphics/Ddi/DdiShaderInternal.h"

#include <algorithm>
#include <array>

#include "Base/Str.h"
#include "Graphics/Ddi/DdiContextInternal.h"

namespace {

// As many as the widest bit set in a chunk has bits (two words), so a state number taken from one
// can index these tables without a further check.
constexpr u32 STATES = 64;
using Defaults = std::array<u32, STATES>;

constexpr Defaults MakeDefaults(std::initializer_list<GrStateValue> values) {
    Defaults defaults;
    defaults.fill(NODEF);
    // The tables are constant expressions, so a state number of 64 or more in a list fails to
    // compile.
    for (const GrStateValue& state : values)
        defaults[state.state] = state.value;
    return defaults;
}

constexpr Defaults RENDER_STATES = MakeDefaults({{RS_FILL_MODE, 3},
                                                 {RS_ALPHA_TEST, 0},
                                                 {RS_SRC_BLEND, 2},
                                                 {RS_DEST_BLEND, 1},
                                                 {RS_CULL_MODE, 3},
                                                 {RS_ALPHA_REF, 0},
                                                 {RS_ALPHA_FUNC, 8},
                                                 {RS_ALPHA_BLEND, 0},
                                                 {RS_STENCIL_PASS, 1},
                                                 {RS_STENCIL_FUNC, 8}});
constexpr Defaults SAMPLER_STATES = MakeDefaults({{SS_ADDRESS_U, 1},
                                                  {SS_ADDRESS_V, 1},
                                                  {SS_ADDRESS_W, 1},
                                                  {SS_MAG_FILTER, 1},
                                                  {SS_MIN_FILTER, 1},
                                                  {SS_MIP_FILTER, 0},
                                                  {SS_MIP_LOD_BIAS, 0},
                                                  {SS_MAX_ANISOTROPY, 1}});

constexpr Defaults StageStates(u32 colorOp, u32 alphaOp) {
    return MakeDefaults({{TSS_COLOR_OP, colorOp},
                         {TSS_COLOR_ARG1, STAGE_ARG_TEXTURE},
                         {TSS_COLOR_ARG2, STAGE_ARG_CURRENT},
                         {TSS_ALPHA_OP, alphaOp},
                         {TSS_ALPHA_ARG1, STAGE_ARG_TEXTURE},
                         {TSS_ALPHA_ARG2, STAGE_ARG_CURRENT},
                         {TSS_TRANSFORM_FLAGS, 0}});
}
// With nothing set, stage 0 multiplies texture and current colour and takes the texture's alpha,
// while the disabled stage 1 ends the chain.
constexpr Defaults FIRST_STAGE = StageStates(STAGE_OP_MODULATE, STAGE_OP_SELECT_ARG1);
constexpr Defaults OTHER_STAGE = StageStates(STAGE_OP_DISABLE, STAGE_OP_DISABLE);

// The place in this list is the value in EShaderConst: "grLightDirDir0" stands at 15, which is
// SHADER_CONST_LIGHT_DIR_DIR. The assertion below notices a wrong count but not a wrong order.
constexpr const char* CONST_NAMES[] = {
    "grProjection",       "grView",
    "grViewProj",         "grWorld",
    "grWorldView",        "grWorldViewProj",
    "grLightAmbient",     "grLightDirDiffuse0",
    "grLightDirDiffuse1", "grLightDirDiffuse2",
    "grLightDirDiffuse3", "grLightDirDiffuse4",
    "grLightDirDiffuse5", "grLightDirDiffuse6",
    "grLightDirDiffuse7", "grLightDirDir0",
    "grLightDirDir1",     "grLightDirDir2",
    "grLightDirDir3",     "grLightDirDir4",
    "grLightDirDir5",     "grLightDirDir6",
    "grLightDirDir7",     "grLightPtDiffuse0",
    "grLightPtDiffuse1",  "grLightPtDiffuse2",
    "grLightPtDiffuse3",  "grLightPtDiffuse4",
    "grLightPtDiffuse5",  "grLightPtDiffuse6",
    "grLightPtDiffuse7",  "grLightPtPos0",
    "grLightPtPos1",      "grLightPtPos2",
    "grLightPtPos3",      "grLightPtPos4",
    "grLightPtPos5",      "grLightPtPos6",
    "grLightPtPos7",      "grTexTrans0",
    "grTexTrans1",        "grTexTrans2",
    "grTexTrans3",        "grTexTrans4",
    "grTexTrans5",        "grTexTrans6",
    "grTexTrans7",        "grCameraPosition",
    "grModelColor",       "grTime",
    "grHazeColor",        "grHazeHeight",
    "grHazeParams",       "grBones",
    "grTextureFactor",    "grFogColor",
    "grBumpMatrices",
};
static_assert(arrsize(CONST_NAMES) == SHADER_CONST_BUILTINS);

}  // namespace

u32 ShaderRenderStateDefault(u32 state) {
    return RENDER_STATES[state];
}
u32 ShaderSamplerStateDefault(u32 state) {
    return SAMPLER_STATES[state];
}
u32 ShaderStageStateDefault(u32 stage, u32 state) {
    return (stage ? OTHER_STAGE : FIRST_STAGE)[state];
}

u32 ShaderGetState(const DdiStates& states, u32 state, u32 missing) {
    // The caller names the fallback because it need not be the device's default: the anisotropic
    // filtering of chunks counts an absent filter as linear.
    const auto found =
        std::find_if(states.begin(), states.end(), [&](const auto& entry) { return entry.state == state; });
    return found == states.end() ? missing : found->value;
}

u32 ShaderConstFind(const char* name) {
    u32 id = 0;
    // The bound is tested first, so an unknown name ends at 57 without a read behind the list.
    while (id < SHADER_CONST_BUILTINS && StrCmp(CONST_NAMES[id], name))
        ++id;
    return id;
}

const char* ShaderConstGetName(u32 constant) {
    ASSERT(constant < SHADER_CONST_BUILTINS);
    return CONST_NAMES[constant];
}

u32 ShaderGetPassFlags(u32 shaderFlags) {
    // Translates bit by bit because the two sets of flags are numbered apart; chunk passes add the
    // result to their own flags.
    u32 flags = 0;
    if (shaderFlags & DDI_SHADER_ALPHA_ONLY) flags |= GR_PASS_ALPHA_ONLY;
    if (shaderFlags & DDI_SHADER_NO_DEPTH_TEST) flags |= GR_PASS_NO_DEPTH_TEST;
    if (shaderFlags & DDI_SHADER_NO_DEPTH_WRITE) flags |= GR_PASS_NO_DEPTH_WRITE;
    return flags;
}

// ---- Material shaders ----

const CDdiShaders::Passes& CDdiShaders::Get(u32 id) {
    // Growing may move the entries, so a list returned earlier must not be held across a call with
    // a higher id. The passes themselves stay where they are, as the list holds pointers to them.
    if (m_shaders.size() <= id) m_shaders.resize(id + 1);
    Shader& shader = m_shaders[id];
    if (shader.isMade) return shader.passes;
    std::vector<ShaderPass> passes;
    if (m_context.m_renderer.DdiShaderIsBinary(id))
        passes = ShaderBuildProgramPasses(m_context.m_renderer, m_context.m_settings, id);
    // Also reached when the chunk was refused, when no technique suits the device or when the
    // quality setting is 0.
    if (passes.empty()) passes = ShaderBuildStagePasses(m_context.m_renderer, m_context.m_settings, id);
    for (ShaderPass& pass : passes)
        shader.passes.push_back(m_context.MakePass(std::move(pass)));
    // Set even when there are no passes, so a shader that can't be drawn isn't built again for
    // every draw.
    shader.isMade = true;
    m_context.m_renderer.DdiIdSetPresent(m_context.m_deviceId, DDI_ID_SHADER, id);
    return shader.passes;
}

void CDdiShaders::Destroy(u32 id) {
    // Frees the passes and clears isMade, so the next Get builds them anew. The slot stays, since
    // the others are found by their index; an id never asked for has none and is ignored.
    if (id < m_shaders.size()) m_shaders[id] = {};
}
