/*
 * Writes a vertex shader as a list of tokens, from a key of lights, haze and flags, the vertex
 * format and a descriptor for each texture coordinate. Build declares the inputs and then lets
 * Position, Lighting, TexCoords and Fog add their instructions to m_body. They share vectors
 * through Get, which works one out at its first use. Constants are numbered from 0 up and literals
 * from register 52 down; Build gives back an empty program when the two would meet.
 */
#include "Graphics/Ddi/ShaderGenInternal.h"

#include <algorithm>
#include <bit>

#include "Base/Log.h"

namespace {

constexpr u32 SHADER_MAX_VS_CONST = 53;  // registers before the bones, whose number is fixed

enum EOpcode : u32 {
    OP_MOV = 1,
    OP_ADD = 2,
    OP_MAD = 4,
    OP_MUL = 5,
    OP_RCP = 6,
    OP_RSQ = 7,
    OP_DP3 = 8,
    OP_DP4 = 9,
    OP_MIN = 10,
    OP_MAX = 11,
    OP_SLT = 12,
    OP_M4X4 = 20,
    OP_M4X3 = 21,
    OP_M3X3 = 23,
    OP_DCL = 31,
    OP_DEF = 81,
};
enum EMask : u32 { X = 1, Y = 2, XY = 3, Z = 4, XYZ = 7, W = 8, ZW = 12, XYZW = 15 };

constexpr u32 PARAMETER = 0x80000000;
constexpr u32 RELATIVE = 0x2000;  // counted from a0.x
constexpr u32 NEGATE = 0x1000000;
// Two bits for each component, x lowest: 0xE4 is 11 10 01 00 and leaves all in place, while 0x27
// is 00 10 01 11, so that x reads w and w reads x.
constexpr u32 SWIZZLE_XYZW = 0xE40000, SWIZZLE_WYZX = 0x270000;

struct Source {
    u32 token;
    // Flips the bit instead of setting it, so that a minus before something already negated
    // cancels out.
    Source operator-() const { return {token ^ NEGATE}; }
};
struct Register {
    u32 token;  // type and number
    operator Source() const { return {token | SWIZZLE_XYZW}; }
    Source operator-() const { return -Source(*this); }
    // 0x55 is 01 four times, so the product repeats the component in all four places: [3] gives
    // 0xFF0000, w everywhere.
    Source operator[](u32 component) const { return {token | component * 0x550000}; }
    Register operator+(u32 number) const { return {token + number}; }  // the one so many further
};
constexpr Register MakeRegister(u32 type, u32 number) {
    return {PARAMETER | type << 28 | number};
}
constexpr Register Temp(u32 number) {
    return MakeRegister(0, number);
}
constexpr Register Input(u32 number) {
    return MakeRegister(1, number);
}
constexpr Register Const(u32 number) {
    return MakeRegister(2, number);
}
constexpr Register Color(u32 number) {
    return MakeRegister(5, number);
}
constexpr Register TexCoord(u32 number) {
    return MakeRegister(6, number);
}
constexpr Register A0 = MakeRegister(3, 0), O_POS = MakeRegister(4, 0), O_FOG = MakeRegister(4, 1);

constexpr Register V_POSITION = Input(0), V_GROUP = Input(1), V_NORMAL = Input(2), V_TANGENT = Input(3),
                   V_BITANGENT = Input(4), V_COLOR = Input(5), V_TEXCOORD = Input(7);

// What several steps need is worked out once and stays in its register.
enum EValue : u32 {
    POSITION_WORLD,
    POSITION_VIEW,
    NORMAL_OBJECT,
    TANGENT_OBJECT,
    BITANGENT_OBJECT,
    NORMAL_WORLD,
    NORMAL_VIEW,
    NORMAL_TANGENT,
    EYE_WORLD,
    EYE_VIEW,
    EYE_TANGENT,
    HALF_WORLD,
    HALF_VIEW,
    HALF_TANGENT,
    LIGHT_WORLD,
    LIGHT_OBJECT,
    LIGHT_TANGENT,
    EYE_DOT_NORMAL,
    VALUES,
};

// Good for one program, as Build moves the constants out. Instructions are written at once and not
// changed later, so what a later step needs from an earlier one has to be known in advance, as
// with `keeps` in Position.
class CShaderGenVertex {
public:
    // The low 8 bits of the key hold the numbers of lights and the haze mode; the flags begin
    // above them.
    CShaderGenVertex(u32 key, u32 fvf, std::span<const u32> texCoords, u32 maxBones)
        : m_key(key), m_flags(key >> 8), m_fvf(fvf), m_texCoords(texCoords), m_maxBones(maxBones) {}
    ShaderProgram Build();

private:
    bool Has(u32 fvf) const { return m_fvf & fvf; }
    bool IsSkinned() const { return Has(GR_FVF_GROUP); }
    bool HasNormal() const { return Has(GR_FVF_NORMAL | GR_FVF_TANGENT_FRAME); }

    void Emit(EOpcode op, Register dest, u32 mask, std::initializer_list<Source> sources);
    void EmitMov(Register dest, u32 mask, Source source) { Emit(OP_MOV, dest, mask, {source}); }
    Register ConstReg(u32 id, u32 rows);
    Source FloatConst(f32 value);
    Register TempAlloc();
    // The low 11 bits are the register's number. An empty Register{} would count as number 0 and
    // release a register that may be in use, hence the checks before the calls in Lighting and
    // Fog.
    void TempFree(Register temp) { m_temps &= ~(1u << (temp.token & 0x7FF)); }

    Register Get(EValue value);
    void Calculate(EValue value, Register to);
    Register WorldMatrix() { return IsSkinned() ? ConstReg(SHADER_CONST_BONES, 0) : ConstReg(SHADER_CONST_WORLD, 3); }
    void Normalize(Register vector);
    void WorldToObject(Register to, Source vector);
    void ToTangentSpace(Register to, Source worldVector);
    Source ViewDepth(Register* temp);

    void Declare(u32 usage, u32 index, Register input);
    void Position(bool keeps);
    void Lighting();
    void DirLights(Register first, Register others);
    void PointLights(Register sum);
    void TexCoords();
    bool GetTexCoord(u32 descriptor, Source* source, u32* count);
    void Fog();

    const u32 m_key, m_flags, m_fvf;
    const std::span<const u32> m_texCoords;
    const u32 m_maxBones;
    std::vector<u32> m_body;
    std::vector<ShaderProgram::Const> m_constants;
    i32 m_constRegister[SHADER_CONST_BUILTINS];  // -1: not used yet
    u32 m_constCount = 0;
    std::vector<f32> m_literals;  // four to a register, from the last one down
    u32 m_temps = 0;              // bit n: register n is taken
    // Token 0 means not worked out yet; a real register has the PARAMETER bit and is never 0.
    Register m_value[VALUES] = {};
    Register m_clipPosition = {};  // kept for the depth coordinate
};

void CShaderGenVertex::Emit(EOpcode op, Register dest, u32 mask, std::initializer_list<Source> sources) {
    m_body.push_back(op);
    m_body.push_back(dest.token | mask << 16);
    for (const Source& source : sources)
        m_body.push_back(source.token);
}

Register CShaderGenVertex::ConstReg(u32 id, u32 rows) {
    i32& number = m_constRegister[id];
    // The bones have a fixed place behind the other constants and don't count in m_constCount.
    // `rows` is ignored for them, and the register returned is an offset from a0.x.
    if (id == SHADER_CONST_BONES) {
        if (number < 0) m_constants.push_back({ShaderConstGetName(id), SHADER_MAX_VS_CONST, 3 * m_maxBones});
        number = SHADER_MAX_VS_CONST;
        return {Const(SHADER_MAX_VS_CONST).token | RELATIVE};
    }
    // The first use fixes the number and reserves the rows, so all calls for one id have to ask
    // for the same number of rows.
    if (number < 0) {
        number = static_cast<i32>(m_constCount);
        m_constCount += rows;
        m_constants.push_back({ShaderConstGetName(id), static_cast<u32>(number), rows});
    }
    return Const(number);
}

// Equal literals share a place. The sixth different one has index 5 and lands in register 53 - 1 -
// 1 = 51, component 1. The index is taken before push_back, which may make `found` invalid.
Source CShaderGenVertex::FloatConst(f32 value) {
    const auto found = std::find(m_literals.begin(), m_literals.end(), value);
    const u32 index = static_cast<u32>(found - m_literals.begin());
    if (found == m_literals.end()) m_literals.push_back(value);
    return Const(SHADER_MAX_VS_CONST - 1 - index / 4)[index % 4];
}

Register CShaderGenVertex::TempAlloc() {
    ASSERT(m_temps != 0xFFFFFFFF);
    const u32 number = std::countr_one(m_temps);
    m_temps |= 1u << number;
    return Temp(number);
}

// ---- Values ----

Register CShaderGenVertex::Get(EValue value) {
    // The register is never given back, so later steps may read it but must not write to it.
    // Calculate can call Get for other values, but no value may depend on itself: it would come
    // back unfinished.
    if (!m_value[value].token) {
        const Register to = TempAlloc();
        m_value[value] = to;
        Calculate(value, to);
    }
    return m_value[value];
}

void CShaderGenVertex::Normalize(Register vector) {
    // Uses w for the length and so destroys what was there. For (3, 0, 4), w becomes 25, then 1 /
    // 5 = 0.2, and the vector ends as (0.6, 0, 0.8).
    Emit(OP_DP3, vector, W, {vector, vector});
    Emit(OP_RSQ, vector, W, {vector[3]});
    Emit(OP_MUL, vector, XYZ, {vector, vector[3]});
}

// The rows of a matrix that only turns are the columns of the one that turns back.
void CShaderGenVertex::WorldToObject(Register to, Source vector) {
    const auto component = [&](u32 i) { return Source{(vector.token & ~0xFF0000u) | i * 0x550000}; };
    const Register matrix = WorldMatrix();
    // Adds up the matrix rows, each times one component of the vector. `to` must not be the
    // vector's own register, since this first line overwrites it.
    Emit(OP_MUL, to, XYZW, {component(0), matrix});
    Emit(OP_MAD, to, XYZW, {component(1), matrix + 1, to});
    Emit(OP_MAD, to, XYZW, {component(2), matrix + 2, to});
}

void CShaderGenVertex::ToTangentSpace(Register to, Source worldVector) {
    const Register object = TempAlloc();
    WorldToObject(object, worldVector);
    Emit(OP_DP3, to, X, {Get(TANGENT_OBJECT), object});
    Emit(OP_DP3, to, Y, {Get(BITANGENT_OBJECT), object});
    Emit(OP_DP3, to, Z, {Get(NORMAL_OBJECT), object});
    TempFree(object);
    Normalize(to);
}

void CShaderGenVertex::Calculate(EValue value, Register to) {
    // A lambda, because ConstReg reserves a register when called, and values that don't need the
    // light shouldn't cost one.
    const auto light = [&] { return ConstReg(SHADER_CONST_LIGHT_DIR_DIR, 1); };
    switch (value) {
        case POSITION_WORLD:
            Emit(OP_M4X3, to, XYZ, {V_POSITION, WorldMatrix()});
            EmitMov(to, W, FloatConst(1));
            break;
        case POSITION_VIEW:
            // Skinned vertices go through world space, as each has its own bone matrix; the others
            // take the combined matrix and save a step.
            if (IsSkinned())
                Emit(OP_M4X3, to, XYZ, {Get(POSITION_WORLD), ConstReg(SHADER_CONST_VIEW, 3)});
            else
                Emit(OP_M4X3, to, XYZ, {V_POSITION, ConstReg(SHADER_CONST_WORLD_VIEW, 3)});
            EmitMov(to, W, FloatConst(1));
            break;
        case NORMAL_OBJECT:
        case TANGENT_OBJECT:
        case BITANGENT_OBJECT: {  // not there, or packed into bytes
            const Register input = value == NORMAL_OBJECT    ? V_NORMAL
                                   : value == TANGENT_OBJECT ? V_TANGENT
                                                             : V_BITANGENT;
            // The bytes arrive as 0 to 1: 0 becomes -1, 0.5 becomes 0 and 1 stays 1.
            if (Has(GR_FVF_TANGENT_FRAME)) {
                Emit(OP_MAD, to, XYZ, {input, FloatConst(2), FloatConst(-1)});
                break;
            }
            // Vertices without these vectors get a fixed frame: normal -Z, tangent +X, bitangent
            // -Y.
            const u32 axis = value == NORMAL_OBJECT ? Z : value == TANGENT_OBJECT ? X : Y;
            EmitMov(to, XYZ & ~axis, FloatConst(0));
            EmitMov(to, axis, FloatConst(value == TANGENT_OBJECT ? 1.0f : -1.0f));
            break;
        }
        case NORMAL_WORLD:
            Emit(OP_M3X3, to, XYZ, {Get(NORMAL_OBJECT), WorldMatrix()});
            Normalize(to);
            break;
        case NORMAL_VIEW:
            if (IsSkinned())
                Emit(OP_M3X3, to, XYZ, {Get(NORMAL_WORLD), ConstReg(SHADER_CONST_VIEW, 3)});
            else
                Emit(OP_M3X3, to, XYZ, {Get(NORMAL_OBJECT), ConstReg(SHADER_CONST_WORLD_VIEW, 3)});
            Normalize(to);
            break;
        case NORMAL_TANGENT:
            EmitMov(to, XY, FloatConst(0));
            EmitMov(to, ZW, FloatConst(1));
            break;
        case EYE_WORLD:
            Emit(OP_ADD, to, XYZ, {ConstReg(SHADER_CONST_CAMERA_POSITION, 1), -Get(POSITION_WORLD)});
            Normalize(to);
            break;
        case EYE_VIEW: {
            // The camera is the origin of view space, so the way to it is the negated position.
            // The length goes through the w of `to`, because the position is shared and must stay
            // whole.
            const Register position = Get(POSITION_VIEW);
            Emit(OP_DP3, to, W, {position, position});
            Emit(OP_RSQ, to, W, {to[3]});
            Emit(OP_MUL, to, XYZ, {-position, to[3]});
            break;
        }
        case EYE_TANGENT:
            // Negated, so in tangent space the vector points from the camera to the vertex,
            // opposite to EYE_WORLD and EYE_VIEW.
            ToTangentSpace(to, -Get(EYE_WORLD));
            break;
        case HALF_WORLD:
            Emit(OP_ADD, to, XYZ, {Get(EYE_WORLD), -light()});
            Normalize(to);
            break;
        case HALF_VIEW: {
            const Register half = Get(HALF_WORLD), view = ConstReg(SHADER_CONST_VIEW, 3);
            for (u32 i = 0; i < 3; ++i)
                Emit(OP_DP3, to, X << i, {half, view + i});
            break;
        }
        case HALF_TANGENT:
            ToTangentSpace(to, Get(HALF_WORLD));
            break;
        case LIGHT_WORLD:
            EmitMov(to, XYZW, -light());
            break;
        case LIGHT_OBJECT:
            WorldToObject(to, Get(LIGHT_WORLD));
            break;
        case LIGHT_TANGENT:
            ToTangentSpace(to, Get(LIGHT_WORLD));
            break;
        case EYE_DOT_NORMAL:
            Emit(OP_DP3, to, X, {Get(EYE_WORLD), Get(NORMAL_WORLD)});
            break;
        case VALUES:
            break;
    }
}

// `temp` has to be freed when it is one.
Source CShaderGenVertex::ViewDepth(Register* temp) {
    // Looks into m_value instead of calling Get, because the depth alone takes one DP4 with the
    // third matrix row and not a whole position. The last case is right just for vertices without
    // bones: for skinned ones Position has already filled in POSITION_WORLD, so it has to run
    // first.
    if (m_value[POSITION_VIEW].token) return m_value[POSITION_VIEW][2];
    *temp = TempAlloc();
    if (m_value[POSITION_WORLD].token)
        Emit(OP_DP4, *temp, Z, {m_value[POSITION_WORLD], ConstReg(SHADER_CONST_VIEW, 3) + 2});
    else
        Emit(OP_DP4, *temp, Z, {V_POSITION, ConstReg(SHADER_CONST_WORLD_VIEW, 3) + 2});
    return (*temp)[2];
}

// ---- Steps ----

void CShaderGenVertex::Declare(u32 usage, u32 index, Register input) {
    m_body.insert(m_body.end(), {OP_DCL, PARAMETER | usage | index << 16, input.token | XYZW << 16});
}

void CShaderGenVertex::Position(bool keeps) {
    // The output register can't be read back, so the depth coordinate needs a temporary, which
    // stays taken to the end.
    const Register to = keeps ? TempAlloc() : O_POS;
    if (IsSkinned())
        Emit(OP_M4X4, to, XYZW, {Get(POSITION_WORLD), ConstReg(SHADER_CONST_VIEW_PROJ, 4)});
    else
        Emit(OP_M4X4, to, XYZW, {V_POSITION, ConstReg(SHADER_CONST_WORLD_VIEW_PROJ, 4)});
    if (!keeps) return;
    EmitMov(O_POS, XYZW, to);
    m_clipPosition = to;
}

void CShaderGenVertex::Lighting() {
    const bool diffuse = m_flags & SHADERGEN_DIFFUSE, dual = m_flags & SHADERGEN_DUAL_LIGHTING;
    if (!diffuse && !dual) return;
    if (Has(GR_FVF_DIFFUSE) || !HasNormal()) {
        const Source color = Has(GR_FVF_DIFFUSE) ? V_COLOR : FloatConst(1);
        if (diffuse) EmitMov(Color(0), XYZW, color);
        if (dual) EmitMov(Color(1), XYZW, color);
        return;
    }
    if (m_flags & SHADERGEN_EYE_FACTOR) Get(EYE_DOT_NORMAL);
    const Register ambient = ConstReg(SHADER_CONST_LIGHT_AMBIENT, 1);
    // Without the second colour, `others` is the same register as `first` and a single sum takes
    // every light. With both, the first directional light has a sum to itself that starts at 0,
    // and ambient goes to the rest. Without the diffuse colour, `first` is empty and DirLights
    // leaves that light out.
    const Register first = diffuse ? TempAlloc() : Register{}, others = dual ? TempAlloc() : first;
    if (diffuse) EmitMov(first, XYZW, dual ? FloatConst(0) : ambient);
    if (dual) EmitMov(others, XYZW, ambient);
    DirLights(first, others);
    PointLights(others);

    const auto write = [&](u32 color, u32 mask, Register sum) {
        if (m_flags & SHADERGEN_HALF_COLOR)
            Emit(OP_MUL, Color(color), mask, {sum, FloatConst(0.5f)});
        else
            EmitMov(Color(color), mask, sum);
    };
    if (diffuse && dual && ShaderKeyGetDirectionalLights(m_key) + ShaderKeyGetPointLights(m_key) != 1) {
        // Lights that take light away darken the first colour.
        const Register dark = TempAlloc();
        // A channel of -0.25 in `others` lowers the first colour by 0.25; one of 0.4 becomes 0 and
        // changes nothing.
        Emit(OP_MIN, dark, XYZW, {others, FloatConst(0)});
        Emit(OP_ADD, first, XYZW, {first, dark});
        TempFree(dark);
    }
    if (diffuse) write(0, dual ? XYZW : XYZ, first);
    if (dual) write(1, XYZ, others);
    // `dual` serves as the index: the last colour written gets an alpha of 1.
    EmitMov(Color(dual), W, FloatConst(1));
    if (diffuse) TempFree(first);
    if (dual) TempFree(others);
}

void CShaderGenVertex::DirLights(Register first, Register others) {
    const u32 count = ShaderKeyGetDirectionalLights(m_key);
    if (!count) return;
    const Register normal = Get(NORMAL_WORLD), amount = TempAlloc();
    for (u32 i = first.token ? 0 : 1; i < count; ++i) {
        Emit(OP_DP3, amount, X, {normal, -ConstReg(SHADER_CONST_LIGHT_DIR_DIR + i, 1)});
        if (m_flags & SHADERGEN_WRAP_LIGHTING) {
            // Lets light reach round the edge: a cosine of 1 stays 1, 0 gives 0.5 * 0.5 = 0.25,
            // and -1 gives 0.
            const Source half = FloatConst(0.5f);
            Emit(OP_MAD, amount, X, {amount[0], half, half});
            Emit(OP_MUL, amount, X, {amount[0], amount[0]});
        }
        // The factor takes the place of the clamp at 0, so signs matter: -0.5 for the light and
        // -0.8 for the eye give 0.4, and a surface seen from behind is lit by lights behind it.
        // Opposite signs take light away.
        if (m_flags & SHADERGEN_EYE_FACTOR)
            Emit(OP_MUL, amount, X, {amount[0], Get(EYE_DOT_NORMAL)[0]});
        else
            Emit(OP_MAX, amount, X, {amount[0], FloatConst(0)});
        const Register sum = i ? others : first;
        Emit(OP_MAD, sum, XYZW, {amount[0], ConstReg(SHADER_CONST_LIGHT_DIR_DIFFUSE + i, 1), sum});
    }
    TempFree(amount);
}

void CShaderGenVertex::PointLights(Register sum) {
    const u32 count = ShaderKeyGetPointLights(m_key);
    if (!count) return;
    const Register position = Get(POSITION_WORLD), normal = Get(NORMAL_WORLD);
    const Register isNear = TempAlloc(), amount = TempAlloc(), toLight = TempAlloc();
    for (u32 i = 0; i < count; ++i) {
        const Register light = ConstReg(SHADER_CONST_LIGHT_PT_POS + i, 1);
        const Register color = ConstReg(SHADER_CONST_LIGHT_PT_DIFFUSE + i, 1);
        Emit(OP_ADD, toLight, XYZ, {light, -position});
        Emit(OP_DP3, toLight, W, {toLight, toLight});
        Emit(OP_RSQ, toLight, W, {toLight[3]});
        Emit(OP_MUL, toLight, XYZ, {toLight, toLight[3]});
        Emit(OP_DP3, amount, X, {normal, toLight});
        if (m_flags & SHADERGEN_EYE_FACTOR)
            Emit(OP_MUL, amount, X, {amount[0], Get(EYE_DOT_NORMAL)[0]});
        else
            Emit(OP_MAX, amount, X, {amount[0], FloatConst(0)});
        // At this point toLight's w is 1 / distance. With a cosine of 0.5, a distance of 4 and 2
        // in light's w, the amount is 0.5 * 0.25 * 2 = 0.25. The reciprocal then turns w into the
        // distance itself, which the range test needs, so the order counts.
        Emit(OP_MUL, amount, X, {amount[0], toLight[3]});  // fades with the distance
        Emit(OP_RCP, toLight, W, {toLight[3]});
        Emit(OP_MUL, amount, X, {amount[0], light[3]});
        // Gives 1 while the distance is below the range in color's w, else 0: with a range of 10,
        // a light at 12 adds nothing.
        Emit(OP_SLT, isNear, X, {toLight[3], color[3]});
        Emit(OP_MUL, amount, X, {amount[0], isNear[0]});
        Emit(OP_MAD, sum, XYZW, {amount[0], color, sum});
    }
    for (const Register temp : {isNear, amount, toLight})
        TempFree(temp);
}

// False when the vertices don't have it. `count` comes with 2, or 3 when the pass wants them.
bool CShaderGenVertex::GetTexCoord(u32 descriptor, Source* source, u32* count) {
    const u32 coordIndex = descriptor & TEXGEN_SOURCE_MASK, space = descriptor >> 4 & 0xF;
    if (coordIndex < 8) {
        *source = V_TEXCOORD + coordIndex;
        return m_fvf >> (8 + coordIndex) & 1;
    }
    if (coordIndex > TEXGEN_DEPTH) ASSERT_SWITCH(coordIndex);
    // By space: object, tangent, view, world.
    constexpr struct {
        EValue value[4];
        bool isDirection;  // always three components
    } VECTORS[] = {
        {{VALUES, EYE_TANGENT, EYE_VIEW, EYE_WORLD}, false},
        {{VALUES, HALF_TANGENT, HALF_VIEW, HALF_WORLD}, true},
        {{LIGHT_OBJECT, LIGHT_TANGENT, VALUES, LIGHT_WORLD}, true},
        {{NORMAL_OBJECT, NORMAL_TANGENT, NORMAL_VIEW, NORMAL_WORLD}, false},
        {{VALUES, VALUES, POSITION_VIEW, POSITION_WORLD}, false},
    };
    // The rows have to follow the order of the TEXGEN numbers from TEXGEN_EYE on. VALUES in a row
    // marks a space that isn't offered: it is logged and gives zeros, but the program is still
    // built. TEXGEN_DEPTH has no row; TexCoords deals with it before calling here.
    const auto& vector = VECTORS[coordIndex - TEXGEN_EYE];
    const EValue value = space < 4 ? vector.value[space] : VALUES;
    if (coordIndex == TEXGEN_POSITION && space < 2) {
        *source = V_POSITION;
    } else if (value != VALUES) {
        *source = Get(value);
        if (vector.isDirection || (coordIndex == TEXGEN_EYE && space == 1)) *count = 3;
    } else {
        LogMsg(LOG_ERROR, "Unhandled vector / space combination %u, %u.", coordIndex, space);
        *source = FloatConst(0);
    }
    return true;
}

void CShaderGenVertex::TexCoords() {
    // Counted apart, so that coordinates sent to a colour leave no gap: if the second of three
    // goes there, the outputs are TexCoord 0, Color 0 and TexCoord 1.
    u32 coords = 0, colors = 0;
    for (u32 i = 0; i < m_texCoords.size(); ++i) {
        const u32 descriptor = m_texCoords[i];
        const bool toColor = descriptor != TEXGEN_NONE && descriptor & TEXGEN_TO_COLOR;
        const Register out = toColor ? Color(colors++) : TexCoord(coords++);
        const Register temp = TempAlloc(), temp2 = TempAlloc();
        u32 count = descriptor & TEXGEN_3D ? 3 : 2;
        Source source = {};
        bool exists = descriptor != TEXGEN_NONE;
        if (exists && (descriptor & TEXGEN_SOURCE_MASK) == TEXGEN_DEPTH) {
            // Depth after the division by w. Build has made Position keep m_clipPosition if a
            // descriptor asks for this.
            Emit(OP_RCP, temp, Y, {m_clipPosition[3]});
            Emit(OP_MUL, temp, X, {m_clipPosition[2], temp[1]});
            source = temp;
        } else if (exists) {
            exists = GetTexCoord(descriptor, &source, &count);
        }
        if (!exists) {
            EmitMov(out, toColor ? XYZW : XY, FloatConst(0));
            TempFree(temp);
            TempFree(temp2);
            continue;
        }
        if (descriptor & TEXGEN_REFLECT) {  // v - 2 (v . n) n, of the vector that comes from the eye
            constexpr EValue NORMALS[] = {NORMAL_OBJECT, NORMAL_TANGENT, NORMAL_VIEW, NORMAL_WORLD};
            const Register normal = Get(NORMALS[descriptor >> 4 & 3]);
            // `source` points to the eye, so v is -source. For a source and normal of (0, 0, 1), v
            // . n is -1, doubled -2, and 2 n + v gives (0, 0, 1): straight back.
            Emit(OP_DP3, temp, XYZW, {-source, normal});
            Emit(OP_ADD, temp, XYZW, {temp, temp});
            Emit(OP_MAD, temp, XYZ, {-temp, normal, -source});
            source = temp;
        }
        if (descriptor & TEXGEN_SPHERE) {
            const Source half = FloatConst(0.5f);
            // Brings -1 to 1 into 0 to 1 with y turned over: (1, 1) becomes (1, 0). It goes to
            // temp2 because a reflected source is still in temp.
            Emit(OP_MAD, temp2, X, {source, half, half});
            Emit(OP_MAD, temp2, Y, {-source, half, half});
            source = temp2;
            count = 2;
        }
        if (descriptor & (TEXGEN_MATRIX_2D | TEXGEN_MATRIX_3D)) {
            const Register matrix = ConstReg(SHADER_CONST_TEX_TRANS + i, 3);
            const bool is2d = descriptor & TEXGEN_MATRIX_2D;
            // The copy lets the rows be written to temp even when the source is there. In 2D the
            // vector is (u, v, 1, 1), so a shift counts from the third column as well as the
            // fourth: a row of (1, 0, 0.25, 0) gives u + 0.25.
            EmitMov(temp2, is2d ? XY : XYZ, source);
            EmitMov(temp2, is2d ? ZW : W, FloatConst(1));
            if (is2d) count = 2;
            Emit(OP_DP4, temp, X, {temp2, matrix});
            Emit(OP_DP4, temp, Y, {temp2, matrix + 1});
            if (count == 3 || descriptor & TEXGEN_PROJECTED) Emit(OP_DP4, temp, ZW, {temp2, matrix + 2});
            source = temp;
        }
        if (toColor) {
            // Colours carry 0 to 1, so a vector of -1 to 1 is squeezed into that range. The swap
            // replaces the swizzle alone and keeps a minus sign.
            const Source half = FloatConst(0.5f);
            if (descriptor & TEXGEN_SWAP_XW) source.token = (source.token & ~0xFF0000u) | SWIZZLE_WYZX;
            Emit(OP_MAD, out, XYZW, {source, half, half});
        } else {
            EmitMov(out, descriptor & TEXGEN_PROJECTED ? XYZW : count == 3 ? XYZ : XY, source);
        }
        TempFree(temp);
        TempFree(temp2);
    }
}

void CShaderGenVertex::Fog() {
    const EShaderFog hazeMode = ShaderKeyGetFog(m_key);
    if (hazeMode == SHADER_FOG_NONE) return;
    if (hazeMode > SHADER_FOG_NONE) ASSERT_SWITCH(hazeMode);
    Register temp = {};
    const Register params = ConstReg(SHADER_CONST_HAZE_PARAMS, 1);
    if (hazeMode == SHADER_FOG_DISTANCE) {
        // The haze value is params.w - depth * params.z, so it falls with the distance: with 0.01
        // and 1.5, a depth of 100 gives 0.5.
        const Source depth = ViewDepth(&temp);
        Emit(OP_MAD, O_FOG, XYZW, {-depth, params[2], params[3]});
    } else {  // the thicker of the two, as far as the distance allows
        // Fetched before ViewDepth, which can then build on the world position.
        const Register position = Get(POSITION_WORLD), height = ConstReg(SHADER_CONST_HAZE_HEIGHT, 1);
        const Source depth = ViewDepth(&temp);
        const Register fog = TempAlloc();
        // Less is thicker: x is the haze by distance, y by height, and z a floor that falls from 1
        // at the camera. With 0.6, 0.2 and 0.5 the minimum is 0.2, but the floor lifts it to 0.5,
        // so height can't hide what is near.
        Emit(OP_MAD, fog, X, {-depth, params[2], params[3]});
        Emit(OP_MAD, fog, Y, {-position[2], height[2], height[3]});
        EmitMov(fog, W, FloatConst(1));
        Emit(OP_MAD, fog, Z, {-depth, height[1], fog[3]});
        Emit(OP_MIN, fog, X, {fog[0], fog[1]});
        Emit(OP_MAX, O_FOG, XYZW, {fog[0], fog[2]});
        TempFree(fog);
    }
    if (temp.token) TempFree(temp);
}

ShaderProgram CShaderGenVertex::Build() {
    std::fill(std::begin(m_constRegister), std::end(m_constRegister), -1);
    Declare(0, 0, V_POSITION);
    if (IsSkinned()) Declare(2, 0, V_GROUP);
    if (HasNormal()) Declare(3, 0, V_NORMAL);
    if (Has(GR_FVF_TANGENT | GR_FVF_TANGENT_FRAME)) Declare(6, 0, V_TANGENT);
    if (Has(GR_FVF_BITANGENT | GR_FVF_TANGENT_FRAME)) Declare(7, 0, V_BITANGENT);
    if (Has(GR_FVF_DIFFUSE)) Declare(10, 0, V_COLOR);
    // Counts the bits, so the sets must be the lowest ones without gaps; GetTexCoord looks for set
    // n in input 7 + n.
    for (u32 i = 0; i < static_cast<u32>(std::popcount(m_fvf & GR_FVF_TEXCOORD_MASK)); ++i)
        Declare(5, i, V_TEXCOORD + i);

    if (IsSkinned()) {  // the number comes as a byte scaled to 1; a bone has 3 registers
        const Register bone = TempAlloc();
        // 768 is 3 * 256, a little above 3 * 255, so that the address is right once its fraction
        // is dropped: bone 10 gives 10 / 255 * 768 = 30.1, hence 30. It has to be loaded before a
        // step uses WorldMatrix.
        Emit(OP_MUL, bone, X, {V_GROUP[2], FloatConst(768)});
        EmitMov(A0, X, bone[0]);
        TempFree(bone);
    }
    // Vectors that need no unpacking are read from the input itself, and Get finds them as if
    // worked out. Packed frames stay empty here, so that Calculate unpacks them.
    if (Has(GR_FVF_NORMAL)) m_value[NORMAL_OBJECT] = V_NORMAL;
    if (Has(GR_FVF_TANGENT)) m_value[TANGENT_OBJECT] = V_TANGENT;
    if (Has(GR_FVF_BITANGENT)) m_value[BITANGENT_OBJECT] = V_BITANGENT;

    Position(std::any_of(m_texCoords.begin(), m_texCoords.end(), [](u32 descriptor) {
        return descriptor != TEXGEN_NONE && (descriptor & TEXGEN_SOURCE_MASK) == TEXGEN_DEPTH;
    }));
    Lighting();
    TexCoords();
    // Comes last, when ViewDepth can use positions that the steps before have left.
    Fog();

    // Filled up with zeros to whole registers, as a definition takes four numbers: 5 literals
    // become 8.
    m_literals.resize((m_literals.size() + 3) & ~3u);
    const u32 literalRegisters = static_cast<u32>(m_literals.size() / 4);
    // With 50 constant registers and 4 of literals, 54 are more than 53 and the result is empty.
    // ShaderKeyReduce can then give a key with less to work out.
    if (m_constCount + literalRegisters > SHADER_MAX_VS_CONST) return {};
    ShaderProgram program;
    program.constants = std::move(m_constants);
    program.tokens.push_back(0xFFFE0101);
    for (u32 i = 0; i < literalRegisters; ++i) {
        const f32* values = &m_literals[i * 4];
        program.tokens.insert(program.tokens.end(), {OP_DEF, Const(SHADER_MAX_VS_CONST - 1 - i).token | XYZW << 16});
        for (u32 j = 0; j < 4; ++j)
            program.tokens.push_back(std::bit_cast<u32>(values[j]));
    }
    program.tokens.insert(program.tokens.end(), m_body.begin(), m_body.end());
    program.tokens.push_back(0x0000FFFF);
    return program;
}

}  // namespace

// Takes one thing out of the key: a point light if there is one, else a directional light, else
// the haze. A key with two point lights, one directional light and haze can be reduced four times
// before the answer is false. The counts lie side by side in the key, so one is lowered only when
// it isn't 0; otherwise the subtraction would borrow from its neighbours.
bool ShaderKeyReduce(u32* key) {
    constexpr u32 POINT_LIGHT = 8, DIRECTIONAL_LIGHT = 1;
    if (ShaderKeyGetPointLights(*key))
        *key -= POINT_LIGHT;
    else if (ShaderKeyGetDirectionalLights(*key))
        *key -= DIRECTIONAL_LIGHT;
    else if (ShaderKeyGetFog(*key) != SHADER_FOG_NONE)
        *key = (*key & ~0xC0u) | SHADER_FOG_NONE << 6;
    else
        return false;
    return true;
}

ShaderProgram ShaderGenVertexShader(u32 key, u32 fvf, std::span<const u32> texCoords, u32 maxBones) {
    return CShaderGenVertex(key, fvf, texCoords, maxBones).Build();
}
