#pragma once
#include <span>

#include "Graphics/GrTypes.h"

// Materials say how a surface looks: layers of textures, or programs written for the graphics card, with the
// flags and the sort order by which it is drawn. A material doesn't change once it is made.
//
//   const u32 op = GR_TEXOP_BLEND, flags = GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_MODEL_ALPHA;
//   HGrMaterial fading = GrMaterialCreate(1, &texture, &op, &flags, nullptr, nullptr, GR_MATERIAL_FLAT, 0);

// ---- Material constants: named values that programs read ----
u32 GrMatConstRegister(const char* name, u32 registerCount);  // its index; counts from 0
u32 GrMatConstGetIndex(const char* name);                     // of one register
const char* GrMatConstGetName(u32 constant);                  // empty when it was never registered

// ---- Layers ----
// One element for each layer, the lowest first. textures[i] may be null for a layer that brings none. Without
// textureFlags they are 0, without textureArrays the coordinate set is 0, without textureTransforms the slot is 0
// (it counts only with GR_TEXFLAG_TRANSFORM).
HGrMaterial GrMaterialCreate(u32 layerCount, const HGrTexture* textures, const u32* textureOps, const u32* textureFlags,
                             const i32* textureArrays, const i32* textureTransforms, u32 materialFlags, u32 sortOrder);

// Where a stage gets its two arguments from; without a second one it takes what the stages before it made.
enum EGrStageArg : u32 {
    GR_STAGE_COLOR_TEXTURE = 0x1,
    GR_STAGE_ALPHA_TEXTURE = 0x2,
    GR_STAGE_TEXTURE = 0x3,
    GR_STAGE_COLOR_FACTOR = 0x4,  // the model's colour
    GR_STAGE_ALPHA_FACTOR = 0x8,
    GR_STAGE_COLOR_DIFFUSE = 0x10,  // lit, or the colour stored in the vertices
    GR_STAGE_ALPHA_DIFFUSE = 0x20,
    GR_STAGE_SECOND_COLOR_FACTOR = 0x100,
    GR_STAGE_SECOND_ALPHA_FACTOR = 0x200,
    GR_STAGE_SECOND_COLOR_DIFFUSE = 0x400,
    GR_STAGE_SECOND_ALPHA_DIFFUSE = 0x800,
};

// Passes and stages as the back ends take them: one buffer op and stage count for each pass, then one element of
// each list for every stage.
HGrMaterial GrMaterialCreateStages(u32 passCount, const u32* bufferOps, const u32* stageCounts, u32 stageCount,
                                   const u32* argFlags, const HGrTexture* textures, const u32* colorOps,
                                   const u32* alphaOps, const u32* textureFlags, const i32* textureArrays,
                                   const i32* textureTransforms, u32 materialFlags, u32 sortOrder);

// ---- Material files ----
HGrMaterial GrMaterialCreateFromData(std::span<const u8> data, std::span<const HGrTexture> textures,
                                     std::span<const i32> textureTransforms, u32 materialFlags);
HGrMaterial GrMaterialCreateFromFile(const char16_t* name, std::span<const HGrTexture> textures,
                                     std::span<const i32> textureTransforms, u32 materialFlags);
bool GrMaterialIsReady(HGrMaterial material);  // its file and its textures are there and usable

// ---- Programs ----
enum EGrProgram : u32 {
    GR_PROGRAM_PIXEL = 0,
    GR_PROGRAM_VERTEX = 1,
};
HGrMaterialProgram GrMaterialProgramCreate(EGrProgram kind, std::span<const u32> tokens,
                                           std::span<const char* const> constantNames);  // in the order of registers
// Drawable only on devices with GR_CAPS_PROGRAM_MATERIALS; ask GrDeviceValidateMaterial.
HGrMaterial GrMaterialCreateFromPrograms(std::span<const HGrMaterialProgram> pixelPrograms,
                                         const HGrMaterialProgram* vertexPrograms, const u32* textureCounts,
                                         const HGrTexture* textures, const u32* textureFlags, const i32* textureArrays,
                                         const i32* textureTransforms, const u32* frameBlends, u32 materialFlags,
                                         u32 sortOrder);

// ---- Plain colours ----
HGrMaterial GrBuildSolidMaterial(GrColor color);  // replaces what lies under it, blends when not opaque
HGrMaterial GrBuildColorMaterial(GrColor color, u32 materialFlags, u32 textureFlags);  // fades with the model
