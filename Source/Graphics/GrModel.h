#pragma once
#include <span>

#include "Graphics/GrTypes.h"

// A model is what can be drawn: submodels of geometry and material, with the transforms by which they stand in
// the world. It keeps everything that GrDeviceRender needs; nothing about it changes by itself.
//
//   HGrModel model = GrModelCreate(1, &geoset, &material);
//   GrModelSetTransform(model, 0);  // the current world matrix
//   GrModelSetFrustum(model);       // the current view
//   GrDeviceRender({}, {&model, 1}, 0);

// One submodel for each pair; without colours all are white.
HGrModel GrModelCreate(u32 count, const HGrGeoset* geometry, const HGrMaterial* materials,
                       const GrColor* colors = nullptr);
// Instances of geosets merged into one submodel. For each of them: the rows of its world transform, and of its
// texture transform (u' = row x . (u, v, 1)).
HGrModel GrModelCreateWithTransforms(u32 count, const HGrGeoset* geosets, HGrMaterial material, const Coord4f* xRows,
                                     const Coord4f* yRows, const Coord4f* zRows, const Coord3f* textureXRows,
                                     const Coord3f* textureYRows, u32 flags);
HGrModel GrModelClone(HGrModel model);

// ---- Parts ----
void GrModelSetMaterial(HGrModel model, u32 submodel, HGrMaterial material);
void GrModelSetMaterialAll(HGrModel model, HGrMaterial material);
void GrModelSetGeoset(HGrModel model, u32 submodel, HGrGeoset geometry);
void GrModelSetGeosets(HGrModel model, std::span<const HGrGeoset> geometry);  // of the first submodels

// ---- Looks; what the colour does is decided by the material ----
void GrModelSetColor(HGrModel model, GrColor color);
void GrModelSetSubmodelColor(HGrModel model, u32 submodel, GrColor color);
void GrModelSetOpacity(HGrModel model, u32 alpha);  // 0 to 255
void GrModelSetFade(HGrModel model, u32 alpha);     // likewise, of what it belongs to: it is drawn with both
void GrModelSetSubmodelParam(HGrModel model, u32 submodel, u32 constant, const Coord4f& value);
void GrModelSetVisible(HGrModel model, bool visible);
void GrModelShowSubmodel(HGrModel model, u32 submodel, bool visible);
void GrModelSetTag(HGrModel model, u32 tag);  // for diagnostics

enum EGrModelMode : u32 {  // what the model belongs to
    GR_MODEL_COMPOSITE = 1,
    GR_MODEL_DECAL = 2,
    GR_MODEL_IMPOSTOR = 3,
    GR_MODEL_SKY = 4,
    GR_MODEL_TERRAIN = 5,
    GR_MODEL_INTERFACE = 6,
    GR_MODEL_WATER = 7,
    GR_MODEL_GROUND_COVER = 8,
};
void GrModelSetMode(HGrModel model, u32 mode);
// Its vertices have texture coordinates that texture transform 0 moves, and nothing else. Such models that are drawn one
// after the other with the same texture become one draw.
void GrModelSetJoinable(HGrModel model);

// ---- Place: copies from the transform stacks into numbered slots of the model ----
void GrModelSetTransform(HGrModel model, u32 index);
void GrModelLoadTransform(HGrModel model, u32 index);  // the other way round
// The first `count` of them, to be written in place. Gone with the next call that gets this model.
std::span<GrMatrix> GrModelWriteTransforms(HGrModel model, u32 count);
void GrModelSetTextureTransform(HGrModel model, u32 index);
void GrModelSetBumpTransform(HGrModel model, u32 index);  // upper left 2 x 2, at most 1 each
void GrModelSetFrustum(HGrModel model);                   // draw it with the current view
void GrModelsSetFrustum(std::span<const HGrModel> models);
void GrModelsSetLightZone(std::span<const HGrModel> models, HGrLightZone zone);  // null: the default one
void GrModelsSetCurrentLightZone(std::span<const HGrModel> models);

// ---- Questions ----
// Against the visible submodels; a hit within `distance` narrows it.
bool GrModelIntersectRay(HGrModel model, const Coord3f& origin, const Coord3f& unitDirection, f32 radius,
                         f32* distance);
void GrModelsGetBounds(std::span<const HGrModel> models, Coord3f* minimum, Coord3f* maximum);  // world space
