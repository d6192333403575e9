#pragma once
#include <string>

#include "Graphics/Ddi/DdiShaderInternal.h"

// Writes the texts of shaders. The halves of a program meet in these names:
//   v_output0, v_output1   colours
//   v_texcoord0 and on     texture coordinates
//   v_fog                  1 near, 0 where only haze is left
// Uniforms have the names of shader constants; unit n is s_tex<n>. Attributes stand at fixed places.

enum EGlslAttribute : u32 {
    GLSL_ATTRIBUTE_POSITION,
    GLSL_ATTRIBUTE_GROUP,
    GLSL_ATTRIBUTE_NORMAL,  // or packed in bytes, as the next two
    GLSL_ATTRIBUTE_TANGENT,
    GLSL_ATTRIBUTE_BITANGENT,
    GLSL_ATTRIBUTE_COLOR,
    GLSL_ATTRIBUTE_TEXCOORD,  // 8
    GLSL_ATTRIBUTES = GLSL_ATTRIBUTE_TEXCOORD + 8,
};

// Inputs of a fragment shader, as bits.
enum EGlslInput : u32 {
    GLSL_INPUT_COLOR = 0x1,     // 2
    GLSL_INPUT_TEXCOORD = 0x4,  // 8
    GLSL_INPUT_FOG = 0x400,
};

struct GlslFragment {
    std::string text;  // empty: the program can't be translated
    u32 inputs = 0;
};

struct GlslFragmentOptions {
    bool hasFog = false;
    bool testsKeptDepth = false;  // against a texture, s_fragmentDepth, as the target has no such depth itself
};
GlslFragment GlslWriteFragment(const ShaderPass& pass, GlslFragmentOptions options);

// Empty when the program can't be translated. What the fragment shader reads and the program doesn't write becomes
// white or 0, without haze.
std::string GlslTranslateVertexShader(const ShaderProgram& program, bool hasPackedFrame, u32 wantedInputs);
