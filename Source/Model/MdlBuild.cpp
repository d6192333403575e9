/*
 * Turns a model's geometry and skeleton into the one renderer model that draws it. ModelBuild
 * leads: Link matches materials to the skeleton's tracks and texture transforms, then geosets,
 * effects and materials are made, and BuildRendererModel joins them. If the two files don't fit or
 * have nothing to show, a column takes their place. Geosets and link results lie in the geometry
 * and are made once for it; effects, material sets and the renderer model belong to the instance.
 * One order of parts, laid down in m_submodelMtls, holds throughout: meshes, clouds, cloths,
 * lightnings, streaks.
 */
#include <algorithm>

#include "Graphics/GrTransform.h"
#include "Model/MdlAnim.h"
#include "Model/MdlEffect.h"
#include "Model/MdlImpostor.h"
#include "Model/MdlLink.h"
#include "Model/MdlPose.h"
#include "Model/MdlSeq.h"
#include "Model/MdlTex.h"

namespace {

// Of the column that stands where a model is missing.
constexpr f32 PLACEHOLDER_RADIUS = 36, PLACEHOLDER_HEIGHT = 72;
constexpr u32 PLACEHOLDER_SIDES = 4;

// These fill the top four bits of a renderer model's tag; the file id of the skeleton is or-ed in
// below them.
constexpr u32 TAG_MODEL = 0xF0000000, TAG_COMPOSITE = 0xE0000000;

// The answer 0 also stands for an empty list, so whoever uses it as an index must check first that
// there are animations.
u32 FindUvAnim(const CModelSkeleton& skeleton, u32 id) {  // the first when there is none
    const std::vector<MdlUvAnim>& anims = skeleton.m_uvAnims;
    const auto found = std::find_if(anims.begin(), anims.end(), [&](const MdlUvAnim& anim) { return anim.id == id; });
    return !id || found == anims.end() ? 0 : static_cast<u32>(found - anims.begin());
}

// Texture transforms come in this order: the skeleton's animations, the identity and the projection if reserved.
u32 IdentitySlot(const CModelSkeleton& skeleton) {
    return static_cast<u32>(skeleton.m_uvAnims.size());
}
// With three animations the identity has slot 3 and the projection slot 4; if no identity is
// reserved, the projection moves down to slot 3.
u32 ProjectionSlot(const CModelGeometry& geometry, const CModelSkeleton& skeleton) {
    const bool hasIdentity = geometry.m_geometryFlags & MODEL_GEOMETRY_FLAG_RESERVE_TEX_IDENTITY_TRANSFORM;
    return IdentitySlot(skeleton) + hasIdentity;
}

// The constant's flags choose one of four track lists. The result is a place in that list, counted
// from 1, so it means something only together with the same flags; 0 says that no track has this
// id.
u32 FindConstTrack(const MdlSkeletonData& data, const MdlMtlConst& constant) {
    const bool isScalar = constant.flags & MODEL_CONST_SCALAR, isBytes = constant.flags & MODEL_CONST_BYTES;
    if (isScalar)
        return isBytes ? MdlFindTrack(data.constByteTracks, constant.trackId)
                       : MdlFindTrack(data.constFloatTracks, constant.trackId);
    return isBytes ? MdlFindTrack(data.colorTracks, constant.trackId)
                   : MdlFindTrack(data.constVectorTracks, constant.trackId);
}

// Gives texture layers their transform slots. It must not run again on a linked geometry: the flag
// set below would make a projected layer look like an animated one, and it would get the
// skeleton's first animation.
bool LinkLayers(CModelGeometry* geometry, CModelSkeleton* skeleton) {
    MdlMtlShaders& shaders = geometry->m_layeredMtls.shaders;
    for (u32 i = 0; i < shaders.texFlags.size(); ++i) {
        shaders.texTransform[i] = static_cast<i32>(FindUvAnim(*skeleton, shaders.texTransformHash[i]));
        if (shaders.texArray[i] >= 0) continue;
        // A layer that asks for no transform gets the projection slot, and the flag is switched on
        // so that the slot counts.
        if (!(shaders.texFlags[i] & GR_TEXFLAG_TRANSFORM)) {
            shaders.texTransform[i] = static_cast<i32>(ProjectionSlot(*geometry, *skeleton));
            shaders.texFlags[i] |= GR_TEXFLAG_TRANSFORM;
        } else if (skeleton->m_uvAnims.empty()) {
            return false;
        } else {
            // The index is valid here: the list isn't empty, and FindUvAnim answers 0 when it
            // finds nothing. The mark goes into the skeleton itself, which is why it isn't const.
            skeleton->m_uvAnims[shaders.texTransform[i]].flags |= MODEL_UV_ANIM_GENERATED;
        }
    }
    return true;
}

// An id chooses an animation of the skeleton. Without one, bit 0 of the flags chooses the
// projection, otherwise the identity. The projection needs its slot reserved, or the geometry
// counts as not fitting.
bool LinkUvAnims(CModelGeometry* geometry, const CModelSkeleton& skeleton) {
    const u32 flags = geometry->m_geometryFlags;
    for (MdlMtlUvAnim& anim : geometry->m_binaryMtls.uvAnims) {
        const bool isProjection = !anim.uvAnimId && anim.flags & 1;
        if (isProjection && !(flags & MODEL_GEOMETRY_FLAG_RESERVE_TEX_PROJECTION_TRANSFORM)) return false;
        anim.texTransform = static_cast<i32>(anim.uvAnimId  ? FindUvAnim(skeleton, anim.uvAnimId)
                                             : isProjection ? ProjectionSlot(*geometry, skeleton)
                                                            : IdentitySlot(skeleton));
    }
    return true;
}

// Once for a geometry: what its materials and parts take of the skeleton. False when the two don't fit.
bool Link(CModelGeometry* geometry, CModelSkeleton* skeleton) {
    // The part list below is appended to, so a second run would double it and shift no longer
    // matching parts against their materials.
    if (geometry->m_isLinked) return true;
    const MdlSkeletonData& data = *skeleton->m_data;
    for (MdlLayeredMtl& mtl : geometry->m_layeredMtls.mtls)
        mtl.colorTrack = MdlFindTrack(data.colorTracks, mtl.colorTrackId);
    for (MdlBinaryMtl& mtl : geometry->m_binaryMtls.mtls)
        mtl.colorTrack = MdlFindTrack(data.colorTracks, mtl.colorTrackId);
    for (MdlMtlConst& constant : geometry->m_binaryMtls.consts)
        constant.track = FindConstTrack(data, constant);
    if (!LinkLayers(geometry, skeleton) || !LinkUvAnims(geometry, *skeleton)) return false;

    // The index in this list is the submodel's number. With two meshes, one cloud and one cloth,
    // the cloth is number 3. BuildRendererModel and ModelBindMaterials count on this order; change
    // all three together.
    std::vector<u32>& mtls = geometry->m_submodelMtls;
    for (const MdlMesh& mesh : geometry->m_meshes)
        mtls.push_back(mesh.materialIndex);
    for (const MdlFileCloud& cloud : geometry->m_sClouds)
        mtls.push_back(cloud.materialIndex);
    for (const MdlCloth& cloth : geometry->m_cloths)
        mtls.push_back(cloth.header.materialIndex);
    for (const MdlFileLightningSystem& system : geometry->m_lightningSystems)
        mtls.push_back(system.materialIndex);
    for (const MdlFileStreakSystem& system : geometry->m_streakSystems)
        mtls.push_back(system.materialIndex);
    // The pose writes all of the skeleton's transforms; the root slot comes behind them.
    geometry->m_transformCount = std::max(geometry->m_transformCount, ModelCountTransforms(skeleton));
    // Set only at the end, so that a geometry that failed above is not taken for a linked one.
    geometry->m_isLinked = true;
    return true;
}

// Nobody finds parts of a model that isn't shown, as when only its skeleton is damaged.
void BuildPlaceholder(CModel* model) {
    // A rebuild may find both flags still set from an earlier success, so they are cleared here.
    model->m_flags &= ~(MODEL_FLAG_LOADED | MODEL_FLAG_IMPOSTOR);
    ImpostorDestroy(std::exchange(model->m_impostor, 0));
    // The geometry may serve other instances, so it is not emptied but exchanged for one without
    // parts. The model takes its reference to the new one before it gives up the old.
    if (model->m_geom->GetPartCount()) {
        CModelGeometry* const empty = new CModelGeometry(u"");
        ModelDataAddRef(empty);
        ModelDataRelease(std::exchange(model->m_geom, empty));
    }
    // Up is -z, so the range from -72 to 0 makes the column stand on the model's origin.
    const HGrMaterial material = GrBuildSolidMaterial(0xFFFFFFFF);
    model->m_grModel =
        GrBuildCylinderModel({}, PLACEHOLDER_RADIUS, {-PLACEHOLDER_HEIGHT, 0}, PLACEHOLDER_SIDES, material);
    HandleClose(material);
}

// Gathers what must be worked out each frame. Colour tracks and binary materials bring
// MODEL_FLAG_ALWAYS_ANIMATED with them, even when nothing else in the model moves.
u32 GetStartFlags(const CModelGeometry& geometry, const CModelSkeleton& skeleton) {
    u32 flags = MODEL_FLAG_LOADED;
    const bool isAnimated = skeleton.m_skeletonFlags & MODEL_SKELETON_FLAG_ANIMATED ||
                            geometry.m_geometryFlags & MODEL_GEOMETRY_FLAG_EFFECTS || !geometry.m_lights.empty() ||
                            !skeleton.m_uvAnims.empty() || !geometry.m_streaks.empty();
    if (isAnimated) flags |= MODEL_FLAG_ALWAYS_ANIMATED;
    if (!skeleton.m_data->colorTracks.empty()) flags |= MODEL_FLAG_COLORS_ANIMATED | MODEL_FLAG_ALWAYS_ANIMATED;
    if (!geometry.m_binaryMtls.mtls.empty()) flags |= MODEL_FLAG_PARAMS_ANIMATED | MODEL_FLAG_ALWAYS_ANIMATED;
    return flags;
}

// Both sets are fetched at build time, so a change of opacity later only has to bind the other
// one. The reserved texture transforms start right behind the skeleton's animations.
void BuildMaterials(CModel* model) {
    CModelGeometry* geometry = model->m_geom;
    const u32 firstReserved = IdentitySlot(*model->m_skel);
    ModelGeometryLoadTextures(geometry, model->m_flags & MODEL_CREATE_MTL_100, model->m_blitTexs, model->m_flags);
    ModelGeometryGetMaterialSet(geometry, MODEL_MTLS_PLAIN, model->m_blitTexs, firstReserved, &model->m_iOpaqueMtls,
                                &model->m_flags);
    u32 flags = model->m_flags;  // the other set's say nothing about the instance
    ModelGeometryGetMaterialSet(geometry, MODEL_MTLS_TRANSLUCENT, model->m_blitTexs, firstReserved,
                                &model->m_iTranslucentMtls, &flags);
}

HGrModel BuildRendererModel(const CModel* model) {
    const CModelGeometry& geometry = *model->m_geom;
    // The geometry holds three levels of detail in a row, and only the first is taken: of two
    // meshes' six geosets, numbers 0 and 1.
    std::vector<HGrGeoset> components(geometry.m_geosets.begin(),
                                      geometry.m_geosets.begin() + static_cast<i32>(geometry.m_meshes.size()));
    for (const MdlCloudRef& cloud : model->m_clouds)
        components.push_back(cloud.cloud);
    components.insert(components.end(), model->m_iCloths.begin(), model->m_iCloths.end());
    components.insert(components.end(), model->m_iLightnings.begin(), model->m_iLightnings.end());
    components.insert(components.end(), model->m_streaks.begin(), model->m_streaks.end());
    std::vector<HGrMaterial> grCompMtls;
    // The opaque set is used whatever the opacity is; ModelBuild binds the translucent one
    // afterwards if needed.
    for (u32 mtlIndex : geometry.m_submodelMtls) {
        const std::vector<HGrMaterial>& mtls = model->m_iOpaqueMtls->mtls;
        ASSERT(mtls[mtlIndex]);
        grCompMtls.push_back(mtls[mtlIndex]);
    }
    // Holds only if ModelBuildEffects has made one handle for each cloud, cloth, lightning and
    // streak of the geometry, so it has to run before.
    ASSERT(grCompMtls.size() == components.size());
    const std::vector<GrColor> colors(components.size(), ModelGetBaseColor(model));
    return GrModelCreate(static_cast<u32>(components.size()), components.data(), grCompMtls.data(), colors.data());
}

// Fills the slots that IdentitySlot and ProjectionSlot number, as far as the geometry reserves
// them. Push and pop leave the texture stack as it was.
void SetReservedTransforms(const CModel* model) {
    constexpr EGrTransform stack = GR_TRANSFORM_TEXTURE;
    GrTransformPush(stack);
    GrTransformLoadIdentity(stack);
    if (model->m_geom->m_geometryFlags & MODEL_GEOMETRY_FLAG_RESERVE_TEX_IDENTITY_TRANSFORM)
        GrModelSetTextureTransform(model->m_grModel, IdentitySlot(*model->m_skel));
    if (model->m_geom->m_geometryFlags & MODEL_GEOMETRY_FLAG_RESERVE_TEX_PROJECTION_TRANSFORM) {
        // Halving and then shifting by a half takes -1 to 0 and 1 to 1; as the y factor is
        // negative, y runs the other way, from 1 at -1 to 0 at 1.
        GrTransformTranslate(stack, {0.5f, 0.5f, 0});
        GrTransformScale3(stack, {0.5f, -0.5f, 1});
        GrModelSetTextureTransform(model->m_grModel, ProjectionSlot(*model->m_geom, *model->m_skel));
    }
    GrTransformPop(stack);
}

}  // namespace

// Geosets lie level by level: number = level * mesh count + mesh. With five meshes, mesh 2 has
// numbers 2, 7 and 12. A geometry that has them already is left alone, so instances share them.
void ModelGeometryBuildGeosets(CModelGeometry* geometry) {
    if (!geometry->m_geosets.empty()) return;
    const std::size_t count = geometry->m_meshes.size();
    geometry->m_geosets.resize(3 * count);
    for (std::size_t i = 0; i < count; ++i) {
        const MdlMesh& mesh = geometry->m_meshes[i];
        HGrGeoset* const geosets = geometry->m_geosets.data() + i;
        geosets[0] = GrGeosetCreateGrouped(mesh.vertexCount, mesh.fvf, mesh.vertices.data(), mesh.indexCounts[0],
                                           mesh.indices[0].data(), static_cast<u32>(mesh.groupSizes.size()),
                                           mesh.groupSizes.data(), static_cast<u32>(mesh.transforms.size()),
                                           mesh.transforms.data());
        // Lower levels use the vertices of level 0 with fewer indices. With counts of 900, 900 and
        // 300, level 1 is a second handle to level 0 and level 2 gets indices of its own. Each
        // entry thus has a handle to close.
        for (u32 level = 1; level < 3; ++level)
            geosets[level * count] =
                mesh.indexCounts[level] == mesh.indexCounts[level - 1]
                    ? HandleDuplicate(geosets[(level - 1) * count])
                    : GrGeosetCreateWithIndices(geosets[0], mesh.indexCounts[level], mesh.indices[level].data(), false);
    }
}

// Already an opacity of 254 chooses the translucent set, unless the model is marked as opaque
// only.
const MdlMtls* ModelGetShownMtls(const CModel* model) {
    const bool isOpaque = model->m_opacity == 255 || model->m_flags & MODEL_FLAG_OPAQUE_ONLY;
    return isOpaque ? model->m_iOpaqueMtls : model->m_iTranslucentMtls;
}

// Puts the set that fits the current opacity on meshes and cloths. Clouds, lightnings and streaks
// keep the materials they were built with.
void ModelBindMaterials(CModel* model) {
    const std::vector<HGrMaterial>& mtls = ModelGetShownMtls(model)->mtls;
    const u32 meshCount = static_cast<u32>(model->m_geom->m_meshes.size());
    // With four meshes, two clouds and one cloth this is 6: the loop runs from 0 to 6 and leaves
    // out 4 and 5. Lightnings and streaks come behind its end.
    const u32 firstCloth = meshCount + static_cast<u32>(model->m_clouds.size());
    for (u32 i = 0; i < firstCloth + model->m_iCloths.size(); ++i) {
        if (i >= meshCount && i < firstCloth) continue;
        const u32 mtlIndex = model->m_geom->m_submodelMtls[i];
        ASSERT(mtls[mtlIndex]);
        GrModelSetMaterial(model->m_grModel, i, mtls[mtlIndex]);
    }
}

// Expects that the instance has no renderer model; whoever builds anew must have released the old
// one.
void ModelBuild(CModel* model) {
    const HGrModel m_grModel = model->m_grModel;
    ASSERT(!m_grModel);
    model->m_root = {};
    CModelGeometry* geometry = model->m_geom;
    CModelSkeleton* skeleton = model->m_skel;
    // The order of the tests matters: Link reads the skeleton's data, so the skeleton must have
    // proved valid before.
    if (!geometry->GetPartCount() || !skeleton->IsValid() || !Link(geometry, skeleton)) return BuildPlaceholder(model);

    model->m_flags |= GetStartFlags(*geometry, *skeleton);
    model->m_transformCount = ModelCountTransforms(skeleton);
    // From here each step needs those before it: the renderer model is joined from the geosets,
    // the effects' handles and the opaque materials.
    ModelGeometryBuildGeosets(geometry);
    ModelBuildEffects(model);
    BuildMaterials(model);
    model->m_grModel = BuildRendererModel(model);
    if (model->m_opacity != 255) ModelBindMaterials(model);
    model->m_visibility = 0xFFFFFFFF;
    // One entry per submodel, and 0 means that no reason hides it. Reasons given before a rebuild
    // are forgotten.
    model->m_hidden.assign(geometry->m_submodelMtls.size(), 0);
    model->m_flags2 &= ~(MODEL_FLAG2_DETAIL_MASK | MODEL_FLAG2_CLOTH_LOW_DETAIL | MODEL_FLAG2_CLOUDS_HIDDEN |
                         MODEL_FLAG2_MESHES_HIDDEN);
    model->m_flags2 |= 1;
    if (model->m_flags & MODEL_CREATE_SHOW_AT_ONCE) model->m_flags2 |= MODEL_FLAG2_WAS_READY;
    // A geometry without a name is one combined of several files, so the tag names the skeleton's
    // file in either case.
    GrModelSetTag(model->m_grModel, ExtractArchiveFileId(skeleton->m_name.c_str()) |
                                        (geometry->m_name.empty() ? TAG_COMPOSITE : TAG_MODEL));
    SetReservedTransforms(model);

    ModelStartAmbientSounds(model);
    ModelDebugModelRebuild(model);
    // Children can be linked before the model is built, or stay linked through a rebuild, so their
    // surface emitters are attached here.
    for (const MdlActionPoint& point : model->m_actionPoints)
        for (CModel* child : point.children)
            ModelAttachSurfaceEmitters(model, child, true);
    ModelSpawnAtBuild(model);
}
