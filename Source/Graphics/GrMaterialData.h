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

struct GrPassData {
    GrProgramData pixel = {};
    GrProgramData vertex = {};  // without tokens the program is generated from the coordinates below
    std::span<const GrStateValue> renderStates = {};
    std::span<const GrSamplerData> samplers = {};  // one for each texture unit, at most 7
    std::span<const u32> texCoords = {};           // descriptors of the vertex program generator, at most 7
    std::span<const u32> texTransforms = {};       // for each: index of the material's transform, 0xFFFFFFFF none
    u32 generatorFlags = 0;
    u32 passFlags = 0;  // EGrPassFlag
};

struct GrMaterialData {
    u32 textureCount = 0;
    u32 sortOrder = 0;  // EGrSort
    bool lit = false;
    const char* technique = "high";  // or "medium", "low": the least quality setting that uses it
    std::span<const GrPassData> passes = {};
};

std::vector<u8> GrMaterialBuildData(const GrMaterialData& data);
