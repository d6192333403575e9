#include <utility>

#include "Graphics/Gles3/GlslTextInternal.h"

// Fragment shaders of passes that are described by texture stages.

namespace {

class CGlTssGen {
public:
    CGlTssGen(const ShaderPass& pass, GlslFragmentWriter* out) : m_pass(pass), m_out(*out) {}
    void Write();

private:
    std::string Argument(u32 argument, u32 stage, const char* channel);
    std::string Operation(u32 stage, u32 firstState, const char* channel);
    void WriteStage(u32 stage);

    const ShaderPass& m_pass;
    GlslFragmentWriter& m_out;
    std::string m_current;  // the result so far
    std::string m_bump;     // moves the coordinates of the next texture
};

std::string CGlTssGen::Argument(u32 argument, u32 stage, const char* channel) {
    std::string text;
    switch (argument & ~STAGE_ARG_COMPLEMENT) {
        case STAGE_ARG_TEXTURE:
            text = m_pass.units[stage].layer == -1 ? "vec4(1.0)" : GlslFormat("t$1", {std::to_string(stage)});
            break;
        case STAGE_ARG_FACTOR:
            text = m_out.UseConst(SHADER_CONST_TEXTURE_FACTOR, 1);
            break;
        case STAGE_ARG_CURRENT:
            if (!m_current.empty()) {
                text = m_current;
                break;
            }
            [[fallthrough]];
        default:
            text = m_pass.generatorFlags & SHADERGEN_DIFFUSE ? m_out.UseColor(0) : "vec4(1.0)";
    }
    text += channel;
    return argument & STAGE_ARG_COMPLEMENT ? "(1.0 - " + text + ")" : text;
}

std::string CGlTssGen::Operation(u32 stage, u32 firstState, const char* channel) {
    const DdiStates& states = m_pass.units[stage].stage;
    const bool isLater = stage && stage != m_pass.cover;
    const auto get = [&](u32 state) { return ShaderGetState(states, state, ShaderStageStateDefault(isLater, state)); };
    const u32 op = get(firstState);
    const u32 first = get(firstState + 1), second = get(firstState + 2);
    const auto a = [&] { return Argument(first, stage, channel); };
    const auto b = [&] { return Argument(second, stage, channel); };
    const auto alphaOf = [&](u32 argument) { return Argument(argument, stage, ".a"); };
    switch (op) {
        case STAGE_OP_SELECT_ARG1:
            return a();
        case STAGE_OP_SELECT_ARG2:
            return b();
        case STAGE_OP_MODULATE:
            return GlslFormat("$1 * $2", {a(), b()});
        case STAGE_OP_MODULATE_2X:
            return GlslFormat("min(2.0 * $1 * $2, 1.0)", {a(), b()});
        case STAGE_OP_ADD:
            return GlslFormat("min($1 + $2, 1.0)", {a(), b()});
        case STAGE_OP_ADD_SMOOTH:
            return GlslFormat("$1 + $2 * (1.0 - $1)", {a(), b()});
        case STAGE_OP_BLEND_TEXTURE_ALPHA:
            return GlslFormat("mix($2, $1, $3)", {a(), b(), alphaOf(STAGE_ARG_TEXTURE)});
        case STAGE_OP_BLEND_TEXTURE_ALPHA_PM:
            return GlslFormat("min($1 + $2 * (1.0 - $3), 1.0)", {a(), b(), alphaOf(STAGE_ARG_TEXTURE)});
        case STAGE_OP_BLEND_CURRENT_ALPHA:
            return GlslFormat("mix($2, $1, $3)", {a(), b(), alphaOf(STAGE_ARG_CURRENT)});
        case STAGE_OP_MODULATE_ALPHA_ADD_COLOR:
            return GlslFormat("min($1 + $3 * $2, 1.0)", {a(), b(), alphaOf(first)});
        default:
            ASSERT_SWITCH(op);
    }
}

void CGlTssGen::WriteStage(u32 stage) {
    const ShaderUnit& unit = m_pass.units[stage];
    const std::string number = std::to_string(stage);
    if (unit.layer != -1) {
        u32 same = 0;  // the first unit with these coordinates
        while (m_pass.texCoords[same] != m_pass.texCoords[stage] ||
               m_pass.texTransforms[same] != m_pass.texTransforms[stage])
            ++same;
        std::string coord = m_out.UseTexCoord(same);
        const bool isProjected = m_pass.texCoords[stage] & TEXGEN_PROJECTED;
        coord = GlslFormat(isProjected ? "$1.xy / $1.w" : "$1.xy", {coord});
        if (!m_bump.empty()) coord += " + " + m_bump;
        m_out.Add("vec4 t$1 = $2;", {number, m_out.Sample(stage, coord, "texture", m_out.GetBias(stage))});
    }
    m_bump.clear();
    if (ShaderGetState(unit.stage, TSS_COLOR_OP, 0) == STAGE_OP_BUMP) {
        m_bump = GlslFormat("mat2($1[$2]) * t$2.rg",
                            {m_out.UseConst(SHADER_CONST_BUMP_MATRICES, SHADER_MAX_STAGES), number});
        return;
    }
    const std::string color = Operation(stage, TSS_COLOR_OP, ".rgb"), alpha = Operation(stage, TSS_ALPHA_OP, ".a");
    m_out.Add("vec4 s$1 = vec4($2, $3);", {number, color, alpha});
    m_current = "s" + number;
}

void CGlTssGen::Write() {
    std::string covered;
    for (u32 stage = 0; stage < m_pass.units.size(); ++stage) {
        if (stage && stage == m_pass.cover) covered = std::exchange(m_current, "");
        WriteStage(stage);
    }
    const std::string result = Argument(STAGE_ARG_CURRENT, 0, "");
    m_out.Add(covered.empty() ? "fragColor = $1;" : "fragColor = mix($2, $1, $1.a);", {result, covered});
}

}  // namespace

void GlShaderGenTss(const ShaderPass& pass, GlslFragmentWriter* out) {
    CGlTssGen(pass, out).Write();
}
