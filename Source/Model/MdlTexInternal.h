#pragma once
#include "Model/MdlAmet.h"
#include "Model/MdlTex.h"

// The builders of single materials, for the sets that MdlTex keeps. Each answers a new handle.

// ---- What the program brings along ----
enum EModelMaterial : u32 {
    MODEL_MATERIAL_RED,
    MODEL_MATERIAL_GREEN,
    MODEL_MATERIAL_WHITE,
    MODEL_MATERIAL_WHITE_LINES,
    MODEL_MATERIAL_ERROR,  // where an effect can't be applied
    MODEL_MATERIAL_TRANSLUCENT_RED,
    MODEL_MATERIAL_TRANSLUCENT_GREEN,
    MODEL_MATERIAL_TRANSLUCENT_BLUE,
    MODEL_MATERIAL_FLAT,  // in the colour of the submodel
    MODEL_MATERIALS,
};
HGrMaterial ModelGetMaterial(EModelMaterial material);  // adds no reference; kept until ModelTexShutdown
void ModelMaterialsShutdown();

// ---- Layered materials ----
struct MdlLayers {
    u32 count = 0;
    HGrTexture textures[MDLEXP_MAX_MTL_SHADERS];
    u32 texOps[MDLEXP_MAX_MTL_SHADERS], texFlags[MDLEXP_MAX_MTL_SHADERS];
    i32 texArrays[MDLEXP_MAX_MTL_SHADERS], transforms[MDLEXP_MAX_MTL_SHADERS];

    void Add(HGrTexture texture, u32 texOp, u32 flags, i32 texArray, i32 transform) {
        textures[count] = texture;
        texOps[count] = texOp;
        texFlags[count] = flags;
        texArrays[count] = texArray;
        transforms[count++] = transform;
    }
};

// The texture transform by which a texture lies over the model as it is seen, behind those of the texture animations.
inline u32 ModelGetProjectionSlot(const CModelGeometry& geometry, u32 texTransformBase) {
    return texTransformBase + ((geometry.m_geometryFlags & MODEL_GEOMETRY_FLAG_RESERVE_TEX_IDENTITY_TRANSFORM) ? 1 : 0);
}

// The layers of a material, the first of which is `firstShader`, with the instance's own textures.
MdlLayers ModelGetLayers(const CModelGeometry& geometry, u32 mtlIndex, u32 firstShader, const HGrTexture* blitTexs);
HGrMaterial ModelBuildLayeredMaterial(const CModelGeometry& geometry, const MdlLayeredMtl& mtl, MdlLayers layers,
                                      u32 effectKey, u32 texTransformBase, u32 setFlags, u32* resultFlags);
HGrMaterial ModelBuildTranslucentMaterial(const MdlLayeredMtl& mtl, const MdlLayers& layers, u32 setFlags);
HGrMaterial ModelBuildEffect2Material(const MdlLayeredMtl& mtl, MdlLayers layers, u32 setFlags);
HGrMaterial ModelBuildSourceMaterial(const CModelGeometry& geometry, const MdlLayeredMtl& mtl, MdlLayers layers,
                                     u32 firstShader);

// ---- Binary materials ----
// `effect` gets what the effect of this key does to the material, if it can be applied.
HGrMaterial ModelBuildBinaryMaterial(const CModelGeometry& geometry, const MdlBinaryMtl& mtl, u32 firstTexture,
                                     const HGrTexture* blitTexs, u32 firstUvAnim, u32 setFlags, u32 effectKey,
                                     std::optional<MdlBinaryEffect>* effect);
HGrMaterial ModelBuildSourceFileMaterial(const CModelGeometry& geometry, const MdlBinaryMtl& mtl, u32 firstTexture,
                                         u32 firstUvAnim);

HGrTexture ModelLoadSourceTexture(const std::u16string& modelFile, const std::u16string& path);
