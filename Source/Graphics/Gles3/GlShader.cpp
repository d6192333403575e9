/*
 * Turns Direct3D states and generated shader texts into OpenGL samplers, fixed states and
 * programs. MakePass translates the states of a pass once, and ApplyPass sends what differs from
 * the cached m_states and m_boundSamplers, which therefore have to match the context. MakeProgram
 * compiles the fragment shader, then a vertex shader that fits it, and links both; if a step
 * fails, MakeFallback steps in. SendConst writes to the program that ApplyProgram has put in use.
 */
#include <algorithm>

#include "Base/Log.h"
#include "Graphics/Ddi/ShaderGenInternal.h"
#include "Graphics/Gles3/GlContextInternal.h"

// States of passes, samplers and linked programs. Everything is worked out when a pass or a program is made; a draw
// only compares. Equal texts share a shader, equal pairs a program: they live as long as the device.

namespace {

// Indexed by the Direct3D value, with the fallback of Translate at 0: D3DBLEND_SRCALPHA is 5 and
// gives GL_SRC_ALPHA.
constexpr u16 BLENDS[] = {GL_ONE,
                          GL_ZERO,
                          GL_ONE,
                          GL_SRC_COLOR,
                          GL_ONE_MINUS_SRC_COLOR,
                          GL_SRC_ALPHA,
                          GL_ONE_MINUS_SRC_ALPHA,
                          GL_DST_ALPHA,
                          GL_ONE_MINUS_DST_ALPHA,
                          GL_DST_COLOR,
                          GL_ONE_MINUS_DST_COLOR,
                          GL_SRC_ALPHA_SATURATE};
// Direct3D's 4 and 5 stop at the ends of the range, as GL_INCR and GL_DECR do; its 7 and 8 wrap
// round.
constexpr u16 STENCIL_OPS[] = {GL_KEEP, GL_KEEP,   GL_ZERO,      GL_REPLACE,  GL_INCR,
                               GL_DECR, GL_INVERT, GL_INCR_WRAP, GL_DECR_WRAP};
constexpr u16 COMPARISONS[] = {GL_ALWAYS,  GL_NEVER,    GL_LESS,   GL_EQUAL, GL_LEQUAL,
                               GL_GREATER, GL_NOTEQUAL, GL_GEQUAL, GL_ALWAYS};
constexpr u16 ADDRESSES[] = {GL_REPEAT, GL_REPEAT, GL_MIRRORED_REPEAT, GL_CLAMP_TO_EDGE};

// A value that the device doesn't have is taken for the first one of the table.
template <u32 N>
u16 Translate(const u16 (&table)[N], u32 value, const char* what) {
    if (value && value < N) return table[value];
    LogMsg(LOG_DEBUG, "unsupported DX %s 0x%x", what, value);
    return table[0];
}

// Instead of a shader that the driver refuses.
constexpr const char* MAGENTA =
    "#version 300 es\nprecision highp float;\nout vec4 fragColor;\n\nvoid main() {\n    fragColor = vec4(1.0, 0.0, "
    "1.0, 1.0);\n}\n";

}  // namespace

// ---- Passes ----

CGlPass::CGlPass(CGlContext& context, ShaderPass pass) : CDdiPass(std::move(pass)) {
    const auto get = [&](u32 state) {
        return ShaderGetState(m_pass.renderStates, state, ShaderRenderStateDefault(state));
    };
    const u32 cullMode = get(RS_CULL_MODE);
    m_states.source = Translate(BLENDS, get(RS_SRC_BLEND), "blend mode");
    m_states.dest = Translate(BLENDS, get(RS_DEST_BLEND), "blend mode");
    // Once the source plus zero times the destination is the same as no blending, so it stays off
    // then.
    m_states.blends = get(RS_ALPHA_BLEND) && (m_states.source != GL_ONE || m_states.dest != GL_ZERO);
    // 0 stands for no culling. Mode 2 culls clockwise triangles, which OpenGL takes for back faces
    // by default; mode 3 culls the others.
    m_states.culledFace = cullMode == 1 ? 0 : cullMode == 2 ? GL_BACK : GL_FRONT;
    m_states.stencilFunc = Translate(COMPARISONS, get(RS_STENCIL_FUNC), "comparison function");
    m_states.stencilOp = Translate(STENCIL_OPS, get(RS_STENCIL_PASS), "stencil operation");
    for (u32 i = 0; i < m_pass.units.size(); ++i)
        m_samplers[i] = context.GetSampler(m_pass.units[i].sampler);
}

// Equal state lists get the same sampler object. The order counts, too: the same states in another
// order make a second one.
u32 CGlContext::GetSampler(const DdiStates& states) {
    const auto same = [&](const Sampler& sampler) {
        return std::equal(
            states.begin(), states.end(), sampler.states.begin(), sampler.states.end(),
            [](const GrStateValue& a, const GrStateValue& b) { return a.state == b.state && a.value == b.value; });
    };
    if (const auto found = std::find_if(m_samplers.begin(), m_samplers.end(), same); found != m_samplers.end())
        return found->name;
    const auto get = [&](u32 state) { return ShaderGetState(states, state, ShaderSamplerStateDefault(state)); };
    u32 name;
    glGenSamplers(1, &name);
    const auto set = [&](u32 parameter, u32 value) { glSamplerParameteri(name, parameter, static_cast<GLint>(value)); };
    set(GL_TEXTURE_WRAP_S, Translate(ADDRESSES, get(SS_ADDRESS_U), "texture address mode"));
    set(GL_TEXTURE_WRAP_T, Translate(ADDRESSES, get(SS_ADDRESS_V), "texture address mode"));
    set(GL_TEXTURE_WRAP_R, Translate(ADDRESSES, get(SS_ADDRESS_W), "texture address mode"));
    // The row is the minification filter, the column the mip filter. Linear is 2 for both and
    // gives GL_LINEAR_MIPMAP_LINEAR. Anisotropic, 3, counts as linear in the row, while a mip
    // filter above 2 means no mipmaps.
    constexpr u32 MINIFY[2][3] = {{GL_NEAREST, GL_NEAREST_MIPMAP_NEAREST, GL_NEAREST_MIPMAP_LINEAR},
                                  {GL_LINEAR, GL_LINEAR_MIPMAP_NEAREST, GL_LINEAR_MIPMAP_LINEAR}};
    const u32 mip = get(SS_MIP_FILTER);
    set(GL_TEXTURE_MAG_FILTER, get(SS_MAG_FILTER) > 1 ? GL_LINEAR : GL_NEAREST);
    set(GL_TEXTURE_MIN_FILTER, MINIFY[get(SS_MIN_FILTER) > 1][mip < 3 ? mip : 0]);
    constexpr u32 ANISOTROPY = 0x84FE;  // GL_TEXTURE_MAX_ANISOTROPY_EXT
    // Without the extension the driver doesn't know the parameter. With a limit of 8, a wish for
    // 16 becomes 8, and 0 becomes 1.
    if (m_maxAnisotropy > 1)
        glSamplerParameterf(name, ANISOTROPY,
                            std::clamp(static_cast<f32>(get(SS_MAX_ANISOTROPY)), 1.0f, m_maxAnisotropy));
    m_samplers.push_back({states, name});
    return name;
}

std::unique_ptr<CDdiPass> CGlContext::MakePass(ShaderPass pass) {
    return std::make_unique<CGlPass>(*this, std::move(pass));
}

void CGlContext::ApplyPass(CDdiPass& pass) {
    const CGlPass& glPass = static_cast<const CGlPass&>(pass);
    for (u32 i = 0; i < glPass.m_pass.units.size(); ++i)
        if (glPass.m_samplers[i] != m_boundSamplers[i]) glBindSampler(i, m_boundSamplers[i] = glPass.m_samplers[i]);
    const CGlPass::States& states = glPass.m_states;
    if (states == m_states) return;
    const auto enable = [](u32 capability, bool on) { on ? glEnable(capability) : glDisable(capability); };
    if (states.blends != m_states.blends) enable(GL_BLEND, states.blends);
    if (states.source != m_states.source || states.dest != m_states.dest) glBlendFunc(states.source, states.dest);
    if (states.culledFace != m_states.culledFace) {
        enable(GL_CULL_FACE, states.culledFace);
        if (states.culledFace) glCullFace(states.culledFace);
    }
    // As long as nothing is marked, taking marks away needs no test.
    m_hasStencilMarks |=
        states.stencilFunc != GL_ALWAYS || (states.stencilOp != GL_KEEP && states.stencilOp != GL_REPLACE);
    // Once there may be marks, the test stays on, and function and operation are sent whenever
    // some state has changed. The reference is 0, so GL_REPLACE takes a mark away and GL_EQUAL
    // passes only where there is none.
    if (m_hasStencilMarks) {
        glEnable(GL_STENCIL_TEST);
        glStencilFunc(states.stencilFunc, 0, 0xFFFFFFFF);
        glStencilOp(GL_KEEP, GL_KEEP, states.stencilOp);
    }
    m_states = states;
}

// ---- Programs ----

CGlProgram::~CGlProgram() {
    // Needs the context to be current, which is why DropDevice clears m_programs before it lets
    // the context go.
    glDeleteProgram(m_name);
}

u32 CGlContext::CompileShader(u32 kind, const std::string& text) {
    if (text.empty()) return 0;
    // If the text doesn't compile, the 0 stays, and later requests get it back without another
    // attempt. The kind isn't part of the key, so no text may serve as both vertex and fragment
    // shader.
    const auto [found, isNew] = m_shaderNames.try_emplace(text, 0);
    if (!isNew) return found->second;
    const u32 name = glCreateShader(kind);
    const char* const source = text.c_str();
    glShaderSource(name, 1, &source, nullptr);
    glCompileShader(name);
    GLint isCompiled = 0;
    glGetShaderiv(name, GL_COMPILE_STATUS, &isCompiled);
    char messages[512] = "";
    glGetShaderInfoLog(name, sizeof messages, nullptr, messages);
    if (*messages) LogMsg(LOG_ERROR, "Shader: %s\n%s", messages, source);
    if (isCompiled) return found->second = name;
    glDeleteShader(name);
    return 0;
}

CGlProgram* CGlContext::LinkProgram(u32 vertex, u32 fragment) {
    // The key holds both names: vertex 3 and fragment 7 give 0x300000007. If linking fails, the
    // entry stays empty, and the next request links again.
    std::unique_ptr<CGlProgram>& program = m_programs[u64{vertex} << 32 | fragment];
    if (program) return program.get();
    auto linked = std::make_unique<CGlProgram>();
    linked->m_name = glCreateProgram();
    glAttachShader(linked->m_name, vertex);
    glAttachShader(linked->m_name, fragment);
    glLinkProgram(linked->m_name);
    GLint isLinked = 0, count = 0;
    glGetProgramiv(linked->m_name, GL_LINK_STATUS, &isLinked);
    if (!isLinked) {
        char messages[512] = "";
        glGetProgramInfoLog(linked->m_name, sizeof messages, nullptr, messages);
        LogMsg(LOG_ERROR, "Shader program: %s", messages);
        return nullptr;
    }
    // glUniform1i below writes to the program in use. This one stays in use afterwards, until
    // ApplyProgram or another link changes it.
    glUseProgram(linked->m_name);
    u32 rows = 0;
    glGetProgramiv(linked->m_name, GL_ACTIVE_UNIFORMS, &count);
    for (GLint i = 0; i < count; ++i) {
        char name[80];
        GLint size;
        GLenum type;
        glGetActiveUniform(linked->m_name, static_cast<GLuint>(i), sizeof name, nullptr, &size, &type, name);
        const GLint place = glGetUniformLocation(linked->m_name, name);
        // What isn't a vec4 is taken for a sampler: s_tex3 gets unit 3, and other names get the
        // unit of the kept depth.
        if (type != GL_FLOAT_VEC4) {
            const bool isUnit = !StrCmp(name, "s_tex", 5);
            glUniform1i(place, isUnit ? StrToInt(name + 5) : static_cast<GLint>(GL_UNIT_KEPT_DEPTH));
            continue;
        }
        // An array is reported as name[0], with its number of elements as the size; GetConstId
        // gets the bare name.
        if (const char* bracket = StrChr(name, '[')) name[bracket - name] = 0;
        linked->m_consts.push_back({GetConstId(name, static_cast<u32>(size)), static_cast<u32>(size), place, nullptr});
        rows += static_cast<u32>(size);
    }
    // m_sent gets its full size before pointers into it are handed out, because growing could move
    // it. Constants of 4 and 2 rows start at rows 0 and 4 of 6.
    linked->m_sent.resize(rows);  // all 0, as the uniforms are
    Coord4f* sent = linked->m_sent.data();
    for (DdiProgramConst& constant : linked->m_consts) {
        constant.sent = sent;
        sent += constant.rows;
    }
    program = std::move(linked);
    return program.get();
}

// In the right place, but all of one colour that nobody overlooks.
CGlProgram* CGlContext::MakeFallback(u32 fvf) {
    // The magenta shader reads no inputs, so the vertex shader is asked for none. If even these
    // two fail, the result is null.
    const ShaderProgram vertex = ShaderGenVertexShader(ShaderKeyMake(0, 0, SHADER_FOG_NONE, 0), fvf, {}, m_maxBones);
    const u32 vertexShader =
        CompileShader(GL_VERTEX_SHADER, GlslTranslateVertexShader(vertex, fvf & GR_FVF_TANGENT_FRAME, 0));
    const u32 fragmentShader = CompileShader(GL_FRAGMENT_SHADER, MAGENTA);
    return vertexShader && fragmentShader ? LinkProgram(vertexShader, fragmentShader) : nullptr;
}

CDdiProgram* CGlContext::MakeProgram(CDdiPass& pass, const DdiProgramKey& key) {
    const ShaderPass& description = pass.m_pass;
    const bool testsKeptDepth =
        key.shading & GL_SHADING_TESTS_KEPT_DEPTH && !(description.flags & GR_PASS_NO_DEPTH_TEST);
    // The fragment shader comes first, because its inputs decide what the vertex shader is
    // translated to hand over.
    const GlslFragment fragment =
        GlslWriteFragment(description, {ShaderKeyGetFog(key.shading) != SHADER_FOG_NONE, testsKeptDepth});
    const u32 fragmentShader = CompileShader(GL_FRAGMENT_SHADER, fragment.text);
    if (!fragmentShader) return MakeFallback(key.fvf);

    const bool hasPackedFrame = key.fvf & GR_FVF_TANGENT_FRAME;
    u32 vertexShader = 0;
    const bool isFound = FindVertexProgram(description, key, [&](const ShaderProgram& program) {
        vertexShader =
            CompileShader(GL_VERTEX_SHADER, GlslTranslateVertexShader(program, hasPackedFrame, fragment.inputs));
        return vertexShader != 0;
    });
    CGlProgram* program = isFound ? LinkProgram(vertexShader, fragmentShader) : nullptr;
    return program ? program : MakeFallback(key.fvf);
}

void CGlContext::ApplyProgram(CDdiProgram& program) {
    glUseProgram(static_cast<CGlProgram&>(program).m_name);
}

// The program of this constant must be in use, and the rows must lie one after the other, 4 floats
// each.
void CGlContext::SendConst(const DdiProgramConst& constant, const Coord4f* values, u32 rows) {
    glUniform4fv(constant.place, static_cast<GLsizei>(rows), &values->x);
}

// ---- States of draws ----

void CGlContext::SetColorWrites(EDdiColorWrites writes) {
    // Any value besides all and none writes alpha alone.
    const bool color = writes == DDI_COLOR_WRITES_ALL;
    glColorMask(color, color, color, writes != DDI_COLOR_WRITES_NONE);
}

// OpenGL writes no depth while the test is off: to write without comparing, isTested has to be on
// with function 0, GL_ALWAYS. The function must be from 0 to 2. A bias of 2 becomes -2 units,
// which pulls the surface nearer; 0 turns the offset off.
void CGlContext::SetDepth(const DdiDepth& depth) {
    constexpr u32 FUNCTIONS[] = {GL_ALWAYS, GL_LEQUAL, GL_EQUAL};
    glDepthFunc(FUNCTIONS[depth.func]);
    glDepthMask(depth.isWritten);
    depth.isTested ? glEnable(GL_DEPTH_TEST) : glDisable(GL_DEPTH_TEST);
    depth.bias ? glEnable(GL_POLYGON_OFFSET_FILL) : glDisable(GL_POLYGON_OFFSET_FILL);
    glPolygonOffset(1, -static_cast<f32>(depth.bias));
}
