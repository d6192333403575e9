/*
 * Sends render, sampler and stage states to the device, builds programs out of shaders and writes
 * their constants. ResetStates brings the device in line with the members that mirror it, and
 * ApplyProgram relies on these to skip what is already set. MakeProgram notes for each constant
 * where its values live and a place number, which SendConst takes apart to find the device call.
 * ApplyPass sets a pass's states, ApplyProgram its shaders, fog switch and vertex format.
 */
#include <algorithm>

#include "Graphics/Ddi/ShaderGenInternal.h"
#include "Graphics/Dx9/DxContextInternal.h"

// States, shaders and their constants. What the device has as a state and others as a constant (the texture factor,
// the fog's colour, the bump matrices) arrives here as a constant, too.

namespace {

// Steps of 0x10000 leave the low 16 bits for the register: pixel register 5 is 0x10005. SendConst
// splits the number the same way, so no register may reach 0x10000.
enum EPlace : u32 {  // of a constant; the register is added
    PLACE_VERTEX = 0,
    PLACE_PIXEL = 0x10000,
    PLACE_TEXTURE_FACTOR = 0x20000,
    PLACE_FOG_COLOR = 0x30000,
    PLACE_BUMP_MATRICES = 0x40000,
};

// Packs w as the alpha above x, y and z: (1, 0.5, 0, 1) becomes 0xFFFF8000. The clamp keeps each
// channel within its 8 bits, and adding 0.5 rounds to the nearest step.
GrColor ToColor(const Coord4f& value) {
    const auto channel = [](f32 x) { return static_cast<u32>(std::clamp(x, 0.0f, 1.0f) * 255 + 0.5f); };
    return channel(value.w) << 24 | channel(value.x) << 16 | channel(value.y) << 8 | channel(value.z);
}

}  // namespace

// ---- States ----

void CDxContext::ApplySampler(u32 unit, const DdiStates& states) {
    m_samplerStates[unit].Apply(states, ShaderSamplerStateDefault,
                                [&](u32 state, u32 value) { DX_CHECK(m_device->SetSamplerState(unit, state, value)); });
}

void CDxContext::ApplyStage(u32 stage, const DdiStates& states) {
    m_stageStates[stage].Apply(
        states, [&](u32 state) { return ShaderStageStateDefault(stage, state); },
        [&](u32 state, u32 value) { DX_CHECK(m_device->SetStageState(stage, state, value)); });
}

// Of a new device: everything to its default, so that both sides agree.
void CDxContext::ResetStates() {
    constexpr u32 RENDER_STATES = 64, OTHER_STATES = 32;
    m_renderStates.Forget();
    for (u32 state = 0; state < RENDER_STATES; ++state)
        if (const u32 value = ShaderRenderStateDefault(state); value != NODEF) SetRenderState(state, value);
    for (u32 unit = 0; unit < SHADER_MAX_STAGES; ++unit) {
        m_samplerStates[unit].Forget();
        m_stageStates[unit].Forget();
        for (u32 state = 0; state < OTHER_STATES; ++state) {
            if (const u32 value = ShaderSamplerStateDefault(state); value != NODEF)
                DX_CHECK(m_device->SetSamplerState(unit, state, value));
            if (const u32 value = ShaderStageStateDefault(unit, state); value != NODEF)
                DX_CHECK(m_device->SetStageState(unit, state, value));
        }
    }
    m_draw.Forget();
    SetColorWrites(DDI_COLOR_WRITES_ALL);
    SetDepth({});
    // Assigned on the way, so that member and device hold the same. ApplyProgram compares with
    // m_hasFog and would skip a needed call if they differed.
    SetRenderState(PLAT_D3D_RS_FOG, m_hasFog = false);
    SetRenderState(PLAT_D3D_RS_FOG_COLOR, ToColor(m_fogColor));
    SetRenderState(PLAT_D3D_RS_TEXTURE_FACTOR, ToColor(m_textureFactor));
    SetRenderState(PLAT_D3D_RS_MULTISAMPLE, m_isMultisampled = true);
    SetRenderState(PLAT_D3D_RS_AMBIENT, m_ambient);
    for (u32 stage = 0; stage < SHADER_MAX_STAGES; ++stage)
        m_bumpMatrices[stage] = {};
    // The mirrors go out whole, with the values they hold and not with zeros.
    DX_CHECK(m_device->SetVertexConsts(0, m_vertexConsts));
    DX_CHECK(m_device->SetPixelConsts(0, m_pixelConsts));
    m_vertexFormat = 0;
}

void CDxContext::ApplyPass(CDdiPass& pass) {
    const std::vector<ShaderUnit>& units = pass.m_pass.units;
    m_renderStates.Apply(pass.m_pass.renderStates, ShaderRenderStateDefault,
                         [&](u32 state, u32 value) { SetRenderState(state, value); });
    for (u32 i = 0; i < units.size(); ++i) {
        ApplyStage(i, units[i].stage);
        ApplySampler(i, units[i].sampler);
    }
    // With 2 units, stage 2 gets its defaults. Stages after it may keep what an earlier pass left,
    // as the device stops at the first disabled one.
    if (units.size() < SHADER_MAX_STAGES) ApplyStage(static_cast<u32>(units.size()), {});  // which ends the pass
}

void CDxContext::SetColorWrites(EDdiColorWrites writes) {
    constexpr u32 MASKS[] = {0xF, 0x8, 0};
    SetRenderState(PLAT_D3D_RS_COLOR_WRITES, MASKS[writes]);
}

void CDxContext::SetDepth(const DdiDepth& depth) {
    constexpr u32 FUNCTIONS[] = {8, 4, 3};  // as ALPHAFUNC
    SetRenderState(PLAT_D3D_RS_DEPTH_FUNC, FUNCTIONS[depth.func]);
    SetRenderState(PLAT_D3D_RS_DEPTH_WRITE, depth.isWritten);
    SetRenderState(PLAT_D3D_RS_DEPTH_TEST, depth.isTested);
    // A bias of 1 becomes -1/65535, one step of a 16-bit depth buffer towards the viewer, passed
    // as the float's bits. Subtracting from 0 keeps a bias of 0 at all zero bits, where a minus
    // sign would give 0x80000000.
    SetRenderState(PLAT_D3D_RS_DEPTH_BIAS, std::bit_cast<u32>(0 - static_cast<f32>(depth.bias) / 65535));
}

// ---- Programs ----

bool CDxProgram::operator==(const CDxProgram& other) const {
    // The values pointer isn't compared, since it follows from the place. Shaders compare by
    // object, which works because GetShader shares them. The constants must also come in the same
    // order.
    return m_vertex == other.m_vertex && m_pixel == other.m_pixel && m_fvf == other.m_fvf &&
           m_hasFog == other.m_hasFog &&
           std::equal(m_consts.begin(), m_consts.end(), other.m_consts.begin(), other.m_consts.end(),
                      [](const DdiProgramConst& a, const DdiProgramConst& b) {
                          return a.id == b.id && a.rows == b.rows && a.place == b.place;
                      });
}

// Equal tokens share a shader.
IPlatD3dDevice::Object CDxContext::GetShader(const ShaderProgram& program) {
    // A failed creation stays in the map as null, so the same tokens aren't tried again.
    const auto [found, isNew] = m_shaderObjects.try_emplace(program.tokens);
    if (!isNew) return found->second;
    const EPlatD3dResult result = program.IsPixelShader()
                                      ? m_device->CreatePixelShader(program.tokens, &found->second)
                                      : m_device->CreateVertexShader(program.tokens, &found->second);
    if (result != PLAT_D3D_OK) found->second = nullptr;
    return found->second;
}

// False when they don't fit into the registers.
bool CDxContext::AddConsts(const ShaderProgram& source, CDxProgram* program) {
    const bool isPixel = source.IsPixelShader();
    for (const ShaderProgram::Const& constant : source.constants) {
        const u32 first = constant.firstRegister, count = constant.registerCount;
        // This also keeps the pointer below inside the mirror array. On false the earlier
        // constants stay in the list, so the callers clear it or drop the program.
        if (first + count > CONST_REGISTERS) return false;
        program->m_consts.push_back({GetConstId(constant.name.c_str(), count), count,
                                     static_cast<i32>((isPixel ? PLACE_PIXEL : PLACE_VERTEX) + first),
                                     (isPixel ? m_pixelConsts : m_vertexConsts) + first});
    }
    return true;
}

bool CDxContext::AddVertexShader(const ShaderProgram& source, CDxProgram* program) {
    // Removes what a rejected source had added. For the same reason the vertex shader must come
    // before the pixel shader's constants in MakeProgram, or they would be lost.
    program->m_consts.clear();
    program->m_vertex = GetShader(source);
    return program->m_vertex && AddConsts(source, program);
}

CDdiProgram* CDxContext::MakeProgram(CDdiPass& pass, const DdiProgramKey& key) {
    const ShaderPass& description = pass.m_pass;
    auto program = std::make_unique<CDxProgram>();
    program->m_fvf = key.fvf;
    program->m_hasFog = ShaderKeyGetFog(key.shading) != SHADER_FOG_NONE;
    if (!FindVertexProgram(description, key,
                           [&](const ShaderProgram& source) { return AddVertexShader(source, program.get()); }))
        return nullptr;
    // A pixel shader that the device can't create isn't an error: the program goes on without one,
    // and the stage states do the work. Constants that don't fit do fail it.
    if (description.pixel) {
        program->m_pixel = GetShader(*description.pixel);
        if (program->m_pixel && !AddConsts(*description.pixel, program.get())) return nullptr;
    }
    std::vector<DdiProgramConst>& consts = program->m_consts;
    if (!program->m_pixel) consts.push_back({SHADER_CONST_TEXTURE_FACTOR, 1, PLACE_TEXTURE_FACTOR, &m_textureFactor});
    if (program->m_hasFog) consts.push_back({SHADER_CONST_FOG_COLOR, 1, PLACE_FOG_COLOR, &m_fogColor});
    if (description.flags & GR_PASS_PERTURB)
        consts.push_back({SHADER_CONST_BUMP_MATRICES, static_cast<u32>(description.texTransforms.size()),
                          PLACE_BUMP_MATRICES, m_bumpMatrices});
    // An equal program is returned in place of the new one, which is freed. Returned pointers stay
    // valid as m_programs grows, because it holds the programs by unique_ptr.
    for (const std::unique_ptr<CDxProgram>& known : m_programs)
        if (*known == *program) return known.get();
    m_programs.push_back(std::move(program));
    return m_programs.back().get();
}

void CDxContext::ApplyProgram(CDdiProgram& program) {
    const CDxProgram& next = static_cast<const CDxProgram&>(program);
    // Shaders and fog are sent only on a change. A null pixel shader hands over to the stage
    // states.
    if (next.m_vertex != m_vertexShader) DX_CHECK(m_device->SetVertexShader(m_vertexShader = next.m_vertex));
    if (next.m_pixel != m_pixelShader) DX_CHECK(m_device->SetPixelShader(m_pixelShader = next.m_pixel));
    if (next.m_hasFog != m_hasFog) SetRenderState(PLAT_D3D_RS_FOG, m_hasFog = next.m_hasFog);
    SetVertexFormat(next.m_fvf);
}

void CDxContext::SendConst(const DdiProgramConst& constant, const Coord4f* values, u32 rows) {
    const u32 place = static_cast<u32>(constant.place), first = place & 0xFFFF;
    switch (place - first) {
        case PLACE_VERTEX:
            DX_CHECK(m_device->SetVertexConsts(first, {values, rows}));
            break;
        case PLACE_PIXEL:
            DX_CHECK(m_device->SetPixelConsts(first, {values, rows}));
            break;
        case PLACE_TEXTURE_FACTOR:
            SetRenderState(PLAT_D3D_RS_TEXTURE_FACTOR, ToColor(*values));
            break;
        case PLACE_FOG_COLOR:
            SetRenderState(PLAT_D3D_RS_FOG_COLOR, ToColor(*values));
            break;
        default:
            // Each row is one stage's matrix, beginning with stage 0. Its four numbers go to four
            // consecutive states, as float bits.
            for (u32 stage = 0; stage < rows; ++stage) {
                const f32 matrix[] = {values[stage].x, values[stage].y, values[stage].z, values[stage].w};
                for (u32 i = 0; i < 4; ++i)
                    DX_CHECK(
                        m_device->SetStageState(stage, PLAT_D3D_TSS_BUMP_MATRIX + i, std::bit_cast<u32>(matrix[i])));
            }
    }
}
