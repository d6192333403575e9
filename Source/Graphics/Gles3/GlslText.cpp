#include "Graphics/Gles3/GlslTextInternal.h"

#include <bit>
#include <charconv>
#include <cmath>

std::string GlslFormat(const char* format, std::initializer_list<std::string> arguments) {
    std::string text;
    for (; *format; ++format) {
        if (*format == '$')
            text += arguments.begin()[*++format - '1'];
        else
            text += *format;
    }
    return text;
}

std::string GlslFloat(f32 value) {
    if (!std::isfinite(value)) return "uintBitsToFloat(" + std::to_string(std::bit_cast<u32>(value)) + "u)";
    char text[32];
    const std::string number(text, std::to_chars(text, text + sizeof text, value).ptr);
    return number.find_first_of(".e") == std::string::npos ? number + ".0" : number;
}

void GlslWriter::Declare(const std::string& line) {
    if (m_declarations.find(line + "\n") == std::string::npos) m_declarations += line + "\n";
}

void GlslWriter::DeclareLocal(const std::string& line) {
    if (m_locals.find(" " + line + "\n") == std::string::npos) m_locals += "    " + line + "\n";
}

void GlslWriter::Add(const char* format, std::initializer_list<std::string> arguments) {
    m_body.append(static_cast<std::size_t>(m_indent) * 4, ' ');
    m_body += GlslFormat(format, arguments) + "\n";
}

std::string GlslWriter::UseConst(const std::string& name, u32 rows) {
    Declare(rows == 1 ? "uniform vec4 " + name + ";"
                      : GlslFormat("uniform vec4 $1[$2];", {name, std::to_string(rows)}));
    return name;
}

std::string GlslWriter::Finish() const {
    return "#version 300 es\nprecision highp float;\nprecision highp int;\n" + m_declarations + "\nvoid main() {\n" +
           m_locals + m_body + "}\n";
}

// ---- Fragment shaders ----

std::string GlslFragmentWriter::UseColor(u32 index) {
    m_inputs |= GLSL_INPUT_COLOR << index;
    const std::string name = "v_output" + std::to_string(index);
    Declare("in vec4 " + name + ";");
    return name;
}

std::string GlslFragmentWriter::UseTexCoord(u32 index) {
    m_inputs |= GLSL_INPUT_TEXCOORD << index;
    const std::string name = "v_texcoord" + std::to_string(index);
    Declare("in vec4 " + name + ";");
    return name;
}

std::string GlslFragmentWriter::GetBias(u32 unit) const {
    if (unit >= m_pass.units.size()) return {};
    const f32 bias = std::bit_cast<f32>(ShaderGetState(m_pass.units[unit].sampler, SS_MIP_LOD_BIAS, 0));
    return bias ? ", " + GlslFloat(bias) : "";
}

std::string GlslFragmentWriter::Sample(u32 unit, const std::string& coord, const char* function,
                                       const std::string& argument) {
    const std::string number = std::to_string(unit), sampler = "s_tex" + number;
    // Programs may read what is no colour, such as a depth.
    Declare((m_pass.pixel ? "uniform highp sampler2D " : "uniform sampler2D ") + sampler + ";");
    if (!(m_pass.flippedUnits >> unit & 1)) return GlslFormat("$1($2, $3$4)", {function, sampler, coord, argument});
    // The rows of what was drawn into a texture start at the bottom. Programs aim at the corners of its texels, as
    // their own device samples there.
    const std::string uv = "uv" + number;
    DeclareLocal("vec2 " + uv + ";");
    Add("$1 = $2;", {uv, coord});
    if (m_pass.pixel) Add("$1 -= 0.5 / vec2(textureSize($2, 0));", {uv, sampler});
    Add("$1.y = 1.0 - $1.y;", {uv});
    return GlslFormat("$1($2, $3$4)", {function, sampler, uv, argument});
}

GlslFragment GlslFragmentWriter::Finish() {
    Declare("out vec4 fragColor;");
    const DdiStates& states = m_pass.renderStates;
    const u32 function = ShaderGetState(states, RS_ALPHA_FUNC, 8),
              reference = ShaderGetState(states, RS_ALPHA_REF, 0) & 0xFF;
    constexpr const char* COMPARISONS[] = {"<", "==", "<=", ">", "!=", ">="};  // functions 2 to 7; 8 is always
    const bool letsAllPass = function == 7 && !reference;
    if (ShaderGetState(states, RS_ALPHA_TEST, 0) && function >= 2 && function <= 7 && !letsAllPass)
        Add("if (!(round(fragColor.a * 255.0) $1 $2)) discard;",
            {COMPARISONS[function - 2], GlslFloat(static_cast<f32>(reference))});
    if (m_options.testsKeptDepth) {
        Declare("uniform highp sampler2DShadow s_fragmentDepth;");
        Add("vec2 depthPlace = gl_FragCoord.xy / vec2(textureSize(s_fragmentDepth, 0));", {});
        Add("if (texture(s_fragmentDepth, vec3(depthPlace, gl_FragCoord.z)) == 0.0) discard;", {});
    }
    if (m_options.hasFog) {
        m_inputs |= GLSL_INPUT_FOG;
        Declare("in float v_fog;");
        Add("fragColor.rgb = mix($1.rgb, fragColor.rgb, clamp(v_fog, 0.0, 1.0));",
            {UseConst(SHADER_CONST_FOG_COLOR, 1)});
    }
    return {GlslWriter::Finish(), m_inputs};
}

GlslFragment GlslWriteFragment(const ShaderPass& pass, GlslFragmentOptions options) {
    GlslFragmentWriter out(pass, options);
    if (pass.pixel && !GlslTranslatePixelShader(pass, &out)) return {};
    if (!pass.pixel) GlShaderGenTss(pass, &out);
    return out.Finish();
}
