#pragma once
#include "Graphics/Ddi/DdiShaderInternal.h"

// Writes the vertex programs of materials that bring none. They light the vertices and make the texture coordinates
// that the pass asks for.

enum EShaderFog : u32 {
    SHADER_FOG_DISTANCE = 0,
    SHADER_FOG_HEIGHT = 1,  // by distance and height
    SHADER_FOG_NONE = 2,
};

// What a program does beside the pass's own coordinates.
constexpr u32 ShaderKeyMake(u32 directionalLights, u32 pointLights, EShaderFog fog, u32 generatorFlags) {
    return directionalLights | pointLights << 3 | fog << 6 | generatorFlags << 8;
}
constexpr u32 ShaderKeyGetDirectionalLights(u32 key) {
    return key & 7;
}
constexpr u32 ShaderKeyGetPointLights(u32 key) {
    return key >> 3 & 7;
}
constexpr EShaderFog ShaderKeyGetFog(u32 key) {
    return static_cast<EShaderFog>(key >> 6 & 3);
}
// A simpler one, for a device that refuses the program: a light less, at last no fog. False when there is none.
bool ShaderKeyReduce(u32* key);

// A vs_1_1 program. Without tokens: it doesn't fit into the registers.
ShaderProgram ShaderGenVertexShader(u32 key, u32 fvf, std::span<const u32> texCoords, u32 maxBones);
