#pragma once
#include "Model/MdlInst.h"

// What models are drawn with. For each combination of effects and of the instance's own textures a geometry has one
// set of materials, which its instances share.

struct MdlConstRange {  // of MdlMtls::animatedConsts
    u32 first, end;
};

enum EModelMaterialSet : u32 {  // or the effect key, which is CModel::m_effectIds as a number
    MODEL_MTLS_PLAIN = 0,
    MODEL_MTLS_TRANSLUCENT = 1,
    MODEL_MTLS_IMPOSTOR = 2,
    MODEL_MTLS_COMPLEXITY = 0xFFFFFFFE,
    MODEL_MTLS_SOURCE = 0xFFFFFFFF,
};

struct MdlEffectValue {  // of a constant, as an effect sets it
    u32 material;
    u32 constant;  // GrMatConstGetIndex
    Coord4f value;
};

struct MdlMtls {
    CModelGeometry* geometry = nullptr;
    u32 kind = 0;  // EModelMaterialSet
    HGrTexture blitTexs[MODEL_NUM_TEX_BLITIDS];
    u32 setFlags = 0;
    u32 resultFlags = 0;            // what the set adds to CModel::m_flags
    std::vector<HGrMaterial> mtls;  // one for each material of the geometry
    std::vector<MdlConstRange> constRanges;
    std::vector<u32> animatedConsts;  // indices of MdlBinaryMtls::consts
    std::vector<MdlEffectValue> effectValues;
    u32 refCount = 0;
    i32 releaseStamp = 0;
    TLink unusedLink;
};

// Fills the instance's empty slots and loads what the materials need.
void ModelGeometryLoadTextures(CModelGeometry* geometry, bool modifiable, HGrTexture* blitTexs, u32 flags);
// Replaces the set in the slot, which may be null. `texTransformBase`: the first slot after the texture animations.
void ModelGeometryGetMaterialSet(CModelGeometry* geometry, u32 kind, const HGrTexture* blitTexs, u32 texTransformBase,
                                 MdlMtls** set, u32* flags);
void ModelGeometryReleaseMaterialSet(CModelGeometry* geometry, MdlMtls* set);
// An instance lets go of a texture of its own; it holds no set any more.
void ModelGeometryCloseBlitTexture(CModelGeometry* geometry, HGrTexture* texture);
void ModelGeometryFreeMaterials(CModelGeometry* geometry);  // all sets and textures; nobody may hold one

void ModelApplyEffects(CModel* model);  // those of m_effectIds, to a model that is loaded
bool ModelMaterialsReady(const CModel* model);
bool ModelGeometryIsReady(const CModelGeometry& geometry);  // everything that its instances are drawn with
void ModelMaterialSetsAge(i32 ticks);                       // frees what nobody used for a while
void ModelMaterialSetsFlush();
void ModelTexShutdown();

// The debug display is built again when the model is.
void ModelDebugModelRebuild(CModel* model);
