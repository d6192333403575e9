#pragma once
#include <span>
#include <vector>

#include "Graphics/GrTypes.h"

// Puts together the material files that the program brings along for its own effects, for
// GrMaterialCreateFromData. Programs are Direct3D 9 token streams, version token first, end token last; states
// and their values are numbered as there.
//
//   constexpr GrStateValue linear[] = {{5, 2}, {6, 2}};  // magnify and shrink smoothly
//   const GrSamplerData samplers[] = {{0, linear}};
//   const GrPassData pass = {.pixel = {BLUR_TOKENS, BLUR_CONSTS}, .vertex = {QUAD_TOKENS, QUAD_CONSTS},
//                            .samplers = samplers};
//   static const std::vector<u8> s_blur = GrMaterialBuildData({.textureCount = 1, .passes = {&pass, 1}});

struct GrProgramConst {
    const char* name;  // a built-in one ("grWorldViewProj") or that of a material constant
    u16 firstRegister = 0;
    u16 registerCount = 1;
};
struct GrProgramData {
    std::span<const u32> tokens = {};
    std::span<const GrProgramConst> constants = {};
};

struct GrStateValue {
    u32 state;
    u32 value;
};
struct GrSamplerData {
    i32 layer;  // of the material, whose texture it reads
    std::span<const GrStateValue> states;
};

enum EGrPassFlag : u32 {
    GR_PASS_CULL_CCW = 0x1,  // neither: both sides are drawn
    GR_PASS_CULL_CW = 0x2,
    GR_PASS_NO_COLOR = 0x4,
    GR_PASS_ALPHA_ONLY = 0x8,
    GR_PASS_DEPTH_LESSEQUAL = 0x10,  // also as a later pass
    GR_PASS_NO_DEPTH_TEST = 0x20,
    GR_PASS_NO_DEPTH_WRITE = 0x40,
    GR_PASS_HAZE_BLACK = 0x80,  // in place of the haze colour
    GR_PASS_HAZE_GREY = 0x100,
    GR_PASS_HAZE_WHITE = 0x200,
    GR_PASS_PERTURB = 0x400,
    GR_PASS_TEXCOORD_MATRICES = 0x800,
};

// ---- Vertex programs that are generated ----
enum EShaderGen : u32 {             // generator flags of a pass
    SHADERGEN_DIFFUSE = 0x1,        // the first colour is the lit one, or the one stored in the vertices
    SHADERGEN_DUAL_LIGHTING = 0x2,  // all lights but the first go to the second colour
    SHADERGEN_EYE_FACTOR = 0x4,     // a surface that faces the eye is lit most
    SHADERGEN_WRAP_LIGHTING = 0x8,  // light reaches round the edges
    SHADERGEN_HALF_COLOR = 0x10,
};

// Where a texture coordinate comes from, one word for each.
enum ETexGen : u32 {
    TEXGEN_SOURCE_MASK = 0xF,  // up to 7 a coordinate set of the vertices
    TEXGEN_EYE = 8,            // vectors
    TEXGEN_HALF_ANGLE = 9,
    TEXGEN_LIGHT = 10,
    TEXGEN_NORMAL = 11,
    TEXGEN_POSITION = 12,
    TEXGEN_DEPTH = 13,
    TEXGEN_TANGENT_SPACE = 0x10,  // of a vector; without one of these: object space
    TEXGEN_VIEW_SPACE = 0x20,
    TEXGEN_WORLD_SPACE = 0x30,
    TEXGEN_PROJECTED = 0x100,  // four components
    TEXGEN_3D = 0x200,
    TEXGEN_SPHERE = 0x400,
    TEXGEN_REFLECT = 0x2000,
    TEXGEN_MATRIX_2D = 0x8000,
    TEXGEN_MATRIX_3D = 0x10000,
    TEXGEN_TO_COLOR = 0x20000,  // goes to a colour instead
    TEXGEN_SWAP_XW = 0x40000,
    TEXGEN_NONE = 0xFFFFFFFF,
};

struct GrPassData {
    GrProgramData pixel = {};
    GrProgramData vertex = {};  // without tokens the program is generated from the coordinates below
    std::span<const GrStateValue> renderStates = {};
    std::span<const GrSamplerData> samplers = {};  // one for each texture unit, at most 7
    std::span<const u32> texCoords = {};           // ETexGen, at most 7
    std::span<const u32> texTransforms = {};       // for each: index of the material's transform, 0xFFFFFFFF none
    u32 generatorFlags = 0;                        // EShaderGen
    u32 passFlags = 0;                             // EGrPassFlag
};

struct GrMaterialData {
    u32 textureCount = 0;
    u32 sortOrder = 0;  // EGrSort
    bool lit = false;
    const char* technique = "high";  // or "medium", "low": the least quality setting that uses it
    std::span<const GrPassData> passes = {};
};

std::vector<u8> GrMaterialBuildData(const GrMaterialData& data);
