#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Graphics/Ddi/DdiTextureInternal.h"
#include "Graphics/GrMaterialData.h"

// How a material draws, in the terms of the device. The renderer knows a material shader by its texture stages or by
// programs from a file; here both become the same thing, a list of passes, each worked out once.

class CDdiContext;

// ---- States, numbered and valued as Direct3D 9 does ----
using DdiStates = std::vector<GrStateValue>;  // in rising order; whatever isn't there has its default

enum ERenderState : u32 {
    RS_FILL_MODE = 8,  // 3 solid
    RS_ALPHA_TEST = 15,
    RS_SRC_BLEND = 19,
    RS_DEST_BLEND = 20,
    RS_CULL_MODE = 22,  // 1 none, 2 clockwise, 3 counter-clockwise
    RS_ALPHA_REF = 24,
    RS_ALPHA_FUNC = 25,
    RS_ALPHA_BLEND = 27,
    RS_STENCIL_PASS = 55,
    RS_STENCIL_FUNC = 56,
};
enum ESamplerState : u32 {
    SS_ADDRESS_U = 1,  // 1 wrap, 2 mirror, 3 clamp
    SS_ADDRESS_V = 2,
    SS_ADDRESS_W = 3,
    SS_MAG_FILTER = 5,  // 1 point, 2 linear, 3 anisotropic
    SS_MIN_FILTER = 6,
    SS_MIP_FILTER = 7,    // 0 none, 1 point, 2 linear
    SS_MIP_LOD_BIAS = 8,  // bits of a float
    SS_MAX_ANISOTROPY = 10,
};
enum EStageState : u32 {
    TSS_COLOR_OP = 1,
    TSS_COLOR_ARG1 = 2,
    TSS_COLOR_ARG2 = 3,
    TSS_ALPHA_OP = 4,
    TSS_ALPHA_ARG1 = 5,
    TSS_ALPHA_ARG2 = 6,
    TSS_TRANSFORM_FLAGS = 24,  // 0x100: coordinates are divided by the last one
};
enum EStageOp : u32 {
    STAGE_OP_DISABLE = 1,
    STAGE_OP_SELECT_ARG1 = 2,
    STAGE_OP_SELECT_ARG2 = 3,
    STAGE_OP_MODULATE = 4,
    STAGE_OP_MODULATE_2X = 5,
    STAGE_OP_ADD = 7,
    STAGE_OP_ADD_SMOOTH = 11,
    STAGE_OP_BLEND_TEXTURE_ALPHA = 13,
    STAGE_OP_BLEND_TEXTURE_ALPHA_PM = 15,
    STAGE_OP_BLEND_CURRENT_ALPHA = 16,
    STAGE_OP_MODULATE_ALPHA_ADD_COLOR = 18,
    STAGE_OP_BUMP = 22,
};
enum EStageSource : u32 {
    STAGE_ARG_DIFFUSE = 0,
    STAGE_ARG_CURRENT = 1,
    STAGE_ARG_TEXTURE = 2,
    STAGE_ARG_FACTOR = 3,
    STAGE_ARG_COMPLEMENT = 0x10,
};

constexpr u32 NODEF = 0xFFFFFFFF;  // a state without a default, which no block may hold
u32 ShaderRenderStateDefault(u32 state);
u32 ShaderSamplerStateDefault(u32 state);
u32 ShaderStageStateDefault(u32 stage, u32 state);
u32 ShaderGetState(const DdiStates& states, u32 state, u32 missing);

// ---- Constants of programs ----
// The built-in ones have names beginning with "gr"; all others are material constants.
enum EShaderConst : u32 {
    SHADER_CONST_PROJECTION = 0,  // matrices as the rows that are multiplied with a column vector
    SHADER_CONST_VIEW = 1,
    SHADER_CONST_VIEW_PROJ = 2,
    SHADER_CONST_WORLD = 3,
    SHADER_CONST_WORLD_VIEW = 4,
    SHADER_CONST_WORLD_VIEW_PROJ = 5,
    SHADER_CONST_LIGHT_AMBIENT = 6,
    SHADER_CONST_LIGHT_DIR_DIFFUSE = 7,  // 8 each
    SHADER_CONST_LIGHT_DIR_DIR = 15,
    SHADER_CONST_LIGHT_PT_DIFFUSE = 23,  // w: the range
    SHADER_CONST_LIGHT_PT_POS = 31,      // w: range / 32
    SHADER_CONST_TEX_TRANS = 39,
    SHADER_CONST_CAMERA_POSITION = 47,
    SHADER_CONST_MODEL_COLOR = 48,
    SHADER_CONST_TIME = 49,
    SHADER_CONST_HAZE_COLOR = 50,
    SHADER_CONST_HAZE_HEIGHT = 51,
    SHADER_CONST_HAZE_PARAMS = 52,
    SHADER_CONST_BONES = 53,  // three rows for each transform group
    // What Direct3D 9 has as states.
    SHADER_CONST_TEXTURE_FACTOR = 54,
    SHADER_CONST_FOG_COLOR = 55,
    SHADER_CONST_BUMP_MATRICES = 56,  // {00, 01, 10, 11} for each stage
    SHADER_CONST_BUILTINS = 57,       // from here on: the index of a material constant is added
};
u32 ShaderConstFind(const char* name);         // SHADER_CONST_BUILTINS when it is none
const char* ShaderConstGetName(u32 constant);  // of a built-in one

// ---- Passes ----
u32 ShaderGetPassFlags(u32 shaderFlags);  // EGrPassFlag: those that hold for every pass

struct ShaderProgram {  // from a file: a Direct3D 9 token stream, version first
    struct Const {
        std::string name;  // an identifier
        u32 firstRegister;
        u32 registerCount;
    };
    std::vector<u32> tokens;
    std::vector<Const> constants;
    bool IsPixelShader() const { return tokens[0] >= 0xFFFF0000; }
};

struct ShaderUnit {
    i32 layer = -1;  // of the material, whose texture it samples; -1 for none
    DdiStates sampler;
    DdiStates stage;  // EStageState; with a program only TSS_TRANSFORM_FLAGS
};

struct ShaderPass {
    u32 flags = 0;           // EGrPassFlag
    u32 generatorFlags = 0;  // EShaderGen
    DdiStates renderStates;
    std::vector<ShaderUnit> units;     // at most SHADER_MAX_STAGES
    std::vector<u32> texCoords;        // ETexGen; at most SHADER_MAX_STAGES
    std::vector<i32> texTransforms;    // for each: slot of the model's texture transform, -1 none, 0x100 a bump matrix
    std::optional<GrColor> hazeColor;  // in place of the device's
    u32 flippedUnits = 0;              // bit n: unit n reads a render target
    u32 cover = 0;  // from this unit on another picture, which covers the first one by its alpha; 0: there is none
    std::shared_ptr<const ShaderProgram> pixel, vertex;  // null: generated
};

struct ShaderSettings {
    i32 quality = 3;                                  // GR_METRIC_SHADER_QUALITY
    bool isTrilinear = false;                         // GR_METRIC_TRILINEAR
    bool isAllAnisotropic = false;                    // GR_METRIC_ANISOTROPIC
    u32 anisotropy = 0;                               // samples; 0 when the device has no such filter
    u32 maxStages = SHADER_MAX_STAGES;                // of a pass, with the closing one
    bool hasBump = true;                              // stages can move the coordinates of the next one
    bool hasCovers = false;                           // ShaderPass::cover
    u32 pixelShader = 0xFFFF, vertexShader = 0xFFFF;  // the newest versions that the device runs: 0x0200 for 2.0
};

// Empty when the renderer has none that the device could draw.
std::vector<ShaderPass> ShaderBuildStagePasses(const GrDdiCallbacks& renderer, const ShaderSettings& settings,
                                               u32 shader);
std::vector<ShaderPass> ShaderBuildProgramPasses(const GrDdiCallbacks& renderer, const ShaderSettings& settings,
                                                 u32 shader);

// A chunk "DX9S" of a material file. False when it isn't sound.
struct ShaderChunk {
    std::span<const u8> data;
    u32 shaderFlags = 0;                   // EDdiShaderFlag
    u32 textureTypeMask = 0;               // bit n: the texture of layer n is a render target
    std::span<const i32> transforms = {};  // slots of the model's texture transforms
};
bool ShaderReadChunk(const ShaderChunk& chunk, const ShaderSettings& settings, std::vector<ShaderPass>* passes);

// ---- Programs in use ----
struct DdiProgramConst {
    u32 id;         // EShaderConst
    u32 rows;       // of four floats
    i32 place;      // where the device has it
    Coord4f* sent;  // what it holds there
};

// The shaders that draw a pass with one kind of vertices and lights. A back end derives its own.
class CDdiProgram {
public:
    virtual ~CDdiProgram() = default;
    std::vector<DdiProgramConst> m_consts;
};

struct DdiProgramKey {
    u32 fvf;
    u32 shading;  // as ShaderGenVertexShader takes it
    bool operator==(const DdiProgramKey&) const = default;
};

class CDdiPass {
public:
    explicit CDdiPass(ShaderPass pass) : m_pass(std::move(pass)) {}
    virtual ~CDdiPass() = default;

    const ShaderPass m_pass;
    struct Variant {
        DdiProgramKey key;
        CDdiProgram* program;
    };
    std::vector<Variant> m_variants;  // few: asked for every draw
};

class CDdiShaders {
public:
    using Passes = std::vector<std::unique_ptr<CDdiPass>>;

    explicit CDdiShaders(CDdiContext& context) : m_context(context) {}
    const Passes& Get(u32 id);  // made when it isn't there; without passes it can't be drawn
    void Destroy(u32 id);
    void DestroyAll() { m_shaders.clear(); }

private:
    struct Shader {
        bool isMade = false;
        Passes passes;
    };
    CDdiContext& m_context;
    std::vector<Shader> m_shaders;  // by id
};
