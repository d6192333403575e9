/*
 * Shares sets of materials between the instances of a geometry and keeps the textures they are
 * built from. An instance has its texture slots filled first, then asks for a set by kind, flags
 * and textures; an equal one in the geometry's list is taken, otherwise one is built. Sets count
 * their users. One without any stays in that list, where it can be found again, but also joins a
 * global idle list that ageing empties from the head. Functions on instances change effects,
 * textures or the display mode, swap the set and then bind the materials.
 */
#include "Model/MdlTex.h"

#include <algorithm>

#include "Graphics/GrMaterial.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Model/MdlTexInternal.h"

namespace {

constexpr i32 IDLE_TICKS = 10 * MODEL_TICKS_PER_SECOND;  // how long a set waits for somebody who wants it again

i32 s_lightingMode;
// Counts nested suspensions. While it isn't zero, GetSetFlags leaves out the waiting flag and
// ModelMaterialsReady answers true at once.
i32 s_waitSuspended;
i32 s_clock;  // ticks; as old as the oldest idle set may be
TList<MdlMtls> s_idle(&MdlMtls::unusedLink);

// ---- Sets ----

void FreeSet(MdlMtls* set) {
    // Closes the materials but not blitTexs, which are only handle values to compare. The set must
    // leave m_lMtls before it is deleted, or a later search would read freed memory. The loops
    // over s_idle also count on its link leaving that list with it, as they fetch the head again
    // each time.
    ASSERT(!set->refCount);
    for (const HGrMaterial material : set->mtls)
        HandleClose(material);
    std::erase(set->geometry->m_lMtls, set);
    delete set;
}

u32 GetSetFlags(u32 instanceFlags) {
    u32 flags = 0;
    if (!(instanceFlags & MODEL_CREATE_SHOW_AT_ONCE) && !s_waitSuspended) flags |= GR_MATERIAL_WAIT_UNTIL_READY;
    if (instanceFlags & MODEL_CREATE_MTL_1000) flags |= GR_MATERIAL_NO_DIRECTIONAL_LIGHT;
    if (instanceFlags & MODEL_CREATE_MTL_100) flags |= GR_MATERIAL_NO_HAZE;
    if (instanceFlags & MODEL_CREATE_MTL_800) flags |= GR_MATERIAL_WRAP_LIGHTING;
    return flags;
}

void BuildLayered(CModelGeometry* geometry, u32 texTransformBase, MdlMtls* set) {
    u32 firstShader = 0;
    // firstShader runs on through the shader table that the materials share: with shader counts of
    // 2, 1 and 3 they begin at 0, 2 and 3.
    for (u32 i = 0; i < geometry->m_layeredMtls.mtls.size(); ++i) {
        const MdlLayeredMtl& mtl = geometry->m_layeredMtls.mtls[i];
        const MdlLayers layers = ModelGetLayers(*geometry, i, firstShader, set->blitTexs);
        HGrMaterial material;
        if (set->kind == MODEL_MTLS_IMPOSTOR)
            material = ModelBuildEffect2Material(mtl, layers, set->setFlags);
        else if (set->kind == MODEL_MTLS_TRANSLUCENT)
            material = ModelBuildTranslucentMaterial(mtl, layers, set->setFlags);
        else if (set->kind == MODEL_MTLS_SOURCE)
            material = ModelBuildSourceMaterial(*geometry, mtl, layers, firstShader);
        else
            material = ModelBuildLayeredMaterial(*geometry, mtl, layers, set->kind, texTransformBase, set->setFlags,
                                                 &set->resultFlags);
        set->mtls.push_back(material);
        firstShader += mtl.shaderCount;
    }
}

// What an effect leaves to the model of a material's constants, or all of them without one.
void AddAnimatedConsts(const MdlBinaryMtl& mtl, u32 constCount, const std::optional<MdlBinaryEffect>& effect,
                       MdlMtls* set) {
    if (set->kind == MODEL_MTLS_IMPOSTOR) return;
    if (effect) {
        for (const u32 index : effect->animatedConsts)
            if (index < constCount - mtl.firstConst) set->animatedConsts.push_back(mtl.firstConst + index);
    } else if (set->kind != MODEL_MTLS_TRANSLUCENT) {
        for (u32 index = mtl.firstConst; index < mtl.endConst; ++index)
            set->animatedConsts.push_back(index);
    }
}

void BuildBinary(CModelGeometry* geometry, MdlMtls* set) {
    const MdlBinaryMtls& mtls = geometry->m_binaryMtls;
    u32 firstTexture = 0, firstUvAnim = 0;
    for (const MdlBinaryMtl& mtl : mtls.mtls) {
        std::optional<MdlBinaryEffect> effect;
        // Noted before AddAnimatedConsts appends, so that the range pushed below covers just this
        // material's entries; it is empty if none were added.
        const u32 firstConst = static_cast<u32>(set->animatedConsts.size());
        if (set->kind == MODEL_MTLS_SOURCE)
            set->mtls.push_back(ModelBuildSourceFileMaterial(*geometry, mtl, firstTexture, firstUvAnim));
        else
            set->mtls.push_back(ModelBuildBinaryMaterial(*geometry, mtl, firstTexture, set->blitTexs, firstUvAnim,
                                                         set->setFlags, set->kind, &effect));
        AddAnimatedConsts(mtl, static_cast<u32>(mtls.consts.size()), effect, set);
        set->constRanges.push_back({firstConst, static_cast<u32>(set->animatedConsts.size())});
        if (effect) {
            // The material index counts the whole set, layered materials included, because
            // ModelApplyEffectConstants compares it with m_submodelMtls. After three layered
            // materials the first binary one is 3.
            for (const MdlBinaryEffect::Value& value : effect->values)
                set->effectValues.push_back({static_cast<u32>(set->mtls.size()) - 1, value.constant, value.value});
        }
        firstTexture += mtl.textureCount;
        firstUvAnim += mtl.uvAnimCount;
    }
}

MdlMtls* BuildSet(CModelGeometry* geometry, u32 texTransformBase, const MdlMtls& key) {
    MdlMtls* const set = new MdlMtls(key);
    set->geometry = geometry;
    // Layered materials come first in mtls and get empty ranges. These must be in place before
    // BuildBinary appends its own, so that mtls and constRanges share their indices.
    set->constRanges.resize(geometry->m_layeredMtls.mtls.size());
    if (set->kind == MODEL_MTLS_COMPLEXITY) {
        // Each entry needs a handle of its own, because FreeSet closes every one of them.
        for (u32 i = geometry->GetMtlCount(); i; --i)
            set->mtls.push_back(HandleDuplicate(ModelGetMaterial(MODEL_MATERIAL_FLAT)));
        set->constRanges.resize(set->mtls.size());
        return set;
    }
    if (set->kind == MODEL_MTLS_SOURCE && geometry->m_srcTexs.empty())
        for (const std::u16string& path : geometry->m_texPaths)
            geometry->m_srcTexs.push_back(ModelLoadSourceTexture(geometry->m_name, path));
    BuildLayered(geometry, texTransformBase, set);
    BuildBinary(geometry, set);
    if (set->kind == MODEL_MTLS_TRANSLUCENT) {
        set->resultFlags |= MODEL_FLAG_COLORS_DIRTY;
    } else if (set->kind != MODEL_MTLS_SOURCE && !geometry->m_binaryMtls.mtls.empty()) {
        const auto effect =
            MdlGetEffectTable(geometry->m_geometryFlags & MODEL_GEOMETRY_FLAG_LOOSE_FILE).FindLayered(set->kind);
        if (effect && effect->flags & MODEL_EFFECT_COLORED) set->resultFlags |= MODEL_FLAG_OPAQUE_ONLY;
    }
    return set;
}

bool IsSameKey(const MdlMtls& a, const MdlMtls& b) {
    return a.kind == b.kind && a.setFlags == b.setFlags && std::ranges::equal(a.blitTexs, b.blitTexs);
}

// ---- Textures ----

HGrTexture ModelLoadTexture(const CModelGeometry& geometry, u32 texPathIndex, bool isCube, u32 flags) {
    if (texPathIndex >= geometry.m_texPaths.size()) return {};
    const std::u16string path = MdlResolvePath(geometry.m_name, geometry.m_texPaths[texPathIndex]);
    return isCube ? GrTextureCubeCreateFromFile(path.c_str(), flags) : GrTextureCreateFromFile(path.c_str(), flags);
}

// `flags` are those of textures that all instances share.
void LoadLayerTexture(CModelGeometry* geometry, u32 texIndex, u32 blit, u32 flags, bool modifiable,
                      HGrTexture* blitTexs, bool hasOwnTextures) {
    // texIndex holds the path in its low seven bits and the cube flag in bit 7, so 0x83 is path 3
    // as a cube. blit holds the slot in its low five bits and 0x20 for a second texture, so 0x22
    // is slot 2 with one.
    const u32 texPathIndex = texIndex & 0x7F, slot = blit & 0x1F;
    const bool isCube = texIndex & 0x80, hasSecondTexture = blit & 0x20;
    if (texPathIndex >= geometry->m_texPaths.size()) return;
    // A slot number out of range means an ordinary texture, shared by all instances. The first
    // layer that loads it decides its flags.
    if (slot >= MODEL_NUM_TEX_BLITIDS) {
        HGrTexture& texture = geometry->m_baseTexs[texPathIndex];
        if (!texture) texture = ModelLoadTexture(*geometry, texPathIndex, isCube, flags);
        return;
    }
    if (blitTexs[slot]) return;
    HGrTexture &base = geometry->m_blitBaseTexs[slot], &second = geometry->m_blitSrcTexs[slot];
    // An instance that brings its own textures doesn't cause the default to be loaded, yet gets a
    // duplicate below if another instance has loaded it already. The second texture is the next
    // path, loaded along with the first.
    if (!base && !hasOwnTextures) {
        if (!isCube) flags |= GR_TEXTURE_ENABLE_MODIFICATION;
        if (modifiable) flags |= GR_TEXTURE_AVOID_DXT1;
        base = ModelLoadTexture(*geometry, texPathIndex, isCube, flags);
        if (hasSecondTexture && !second) second = ModelLoadTexture(*geometry, texPathIndex + 1, isCube, 0);
    }
    if (base) blitTexs[slot] = GrTextureDuplicate(base);
}

// ---- Instances ----

u32 GetEffectKey(const CModel* model) {
    // The ids stand in falling order, so the same effects give the same key in whatever order they
    // were added. On a little-endian machine ids 7 and 3 are the bytes 7, 3, 0, 0, which make
    // 0x0307. Ids other than zero don't repeat, so MODEL_MTLS_SOURCE and MODEL_MTLS_COMPLEXITY,
    // which need 255 several times, can't come out.
    u32 key;
    static_assert(sizeof key == sizeof model->m_effectIds);
    std::memcpy(&key, model->m_effectIds, sizeof key);
    return key;
}

void GetSet(CModel* model, u32 kind, MdlMtls** set, u32* flags) {
    ModelGeometryGetMaterialSet(model->m_geom, kind, model->m_blitTexs,
                                static_cast<u32>(model->m_skel->m_uvAnims.size()), set, flags);
}

void ModelApplyEffectConstants(const CModel* model) {
    const std::vector<u32>& submodelMtls = model->m_geom->m_submodelMtls;
    for (const MdlEffectValue& value : model->m_iOpaqueMtls->effectValues)
        for (u32 i = 0; i < submodelMtls.size(); ++i)
            if (submodelMtls[i] == value.material)
                GrModelSetSubmodelParam(model->m_grModel, i, value.constant, value.value);
}

void SetMeshColor(const CModel* model, GrColor color) {  // and that of cloths
    // Submodels are numbered meshes first, then m_sClouds, then cloths: with 4 meshes and 2
    // entries in m_sClouds the cloths begin at 6. Those of m_sClouds keep their colour.
    const u32 meshCount = static_cast<u32>(model->m_geom->m_meshes.size());
    const u32 firstCloth = meshCount + static_cast<u32>(model->m_geom->m_sClouds.size());
    for (u32 i = 0; i < meshCount; ++i)
        GrModelSetSubmodelColor(model->m_grModel, i, color);
    for (u32 i = 0; i < model->m_geom->m_cloths.size(); ++i)
        GrModelSetSubmodelColor(model->m_grModel, firstCloth + i, color);
}

void ModelApplyParamColor(const CModel* model) {
    const Coord4f& color = model->m_params[MODEL_PARAM_EFFECT_COLOR];
    // Clamping first keeps the result within a byte. The fraction is cut off, so 0.5 becomes 127.
    const auto toByte = [](f32 value) { return static_cast<u32>(std::clamp(value, 0.0f, 1.0f) * 255); };
    SetMeshColor(model, GrColorMake(toByte(color.x), toByte(color.y), toByte(color.z)));
}

// From white over green and yellow to red, the more parts a model has.
GrColor GetComplexityColor(const CModelGeometry& geometry) {
    const u32 parts = static_cast<u32>(geometry.m_meshes.size() + geometry.m_sClouds.size() + geometry.m_cloths.size() +
                                       geometry.m_lightningSystems.size() + geometry.m_streaks.size());
    // Steps of 51 take a channel through its whole range in five parts: 3 parts give (102, 255,
    // 102), 8 give (153, 255, 0), and 15 or more (255, 0, 0).
    const u32 n = std::min(parts, 15u);
    if (n <= 5) return GrColorMake(255 - 51 * n, 255, 255 - 51 * n);
    return n <= 10 ? GrColorMake(51 * (n - 5), 255, 0) : GrColorMake(255, 255 - 51 * (n - 10), 0);
}

// The first slot whose id isn't greater; the ids fall.
u32 FindEffectSlot(const CModel* model, u32 id) {
    // Empty slots are zeros at the end. The answer is the array's size if all ids are greater, so
    // callers must check it before they read.
    u32 slot = 0;
    while (slot < arrsize(model->m_effectIds) && model->m_effectIds[slot] > id)
        ++slot;
    return slot;
}

}  // namespace

// ---- Textures and sets of a geometry ----

void ModelGeometryLoadTextures(CModelGeometry* geometry, bool modifiable, HGrTexture* blitTexs, u32 flags) {
    // Has to come first, since LoadLayerTexture indexes m_baseTexs by path.
    geometry->m_baseTexs.resize(geometry->m_texPaths.size());
    const bool hasOwnTextures = flags & MODEL_CREATE_OWN_TEXTURES;
    const MdlMtlShaders& shaders = geometry->m_layeredMtls.shaders;
    u32 shader = 0;
    for (const MdlLayeredMtl& mtl : geometry->m_layeredMtls.mtls) {
        const u32 textureFlags = mtl.flags2 & MODEL_MTL2_KEEP_TEXTURES ? u32{GR_TEXTURE_KEEP_RESIDENT} : 0;
        for (const u32 end = shader + mtl.shaderCount; shader < end; ++shader)
            LoadLayerTexture(geometry, shaders.texIndex[shader], shaders.blit[shader], textureFlags, modifiable,
                             blitTexs, hasOwnTextures);
    }
    for (const MdlMtlTexture& texture : geometry->m_binaryMtls.textures)
        LoadLayerTexture(geometry, texture.texIndex, texture.blit, 0, modifiable, blitTexs, hasOwnTextures);
}

void ModelGeometryGetMaterialSet(CModelGeometry* geometry, u32 kind, const HGrTexture* blitTexs, u32 texTransformBase,
                                 MdlMtls** set, u32* flags) {
    ASSERT(blitTexs);
    MdlMtls key;
    key.kind = kind;
    std::copy_n(blitTexs, MODEL_NUM_TEX_BLITIDS, key.blitTexs);
    key.setFlags = GetSetFlags(*flags);
    std::vector<MdlMtls*>& sets = geometry->m_lMtls;
    const auto found =
        std::find_if(sets.begin(), sets.end(), [&](const MdlMtls* other) { return IsSameKey(*other, key); });
    MdlMtls* wanted = found != sets.end() ? *found : nullptr;
    if (!wanted) sets.push_back(wanted = BuildSet(geometry, texTransformBase, key));
    // Takes the set off the idle list if it waited there. Counting the new user before the old set
    // is released matters when both are the same: the count goes from 1 to 2 and back, and the set
    // never becomes idle.
    wanted->unusedLink.Unlink();
    ++wanted->refCount;
    if (*set) {
        *flags &= ~(*set)->resultFlags;
        ModelGeometryReleaseMaterialSet(geometry, *set);
    }
    *set = wanted;
    *flags |= wanted->resultFlags;
}

void ModelGeometryReleaseMaterialSet(CModelGeometry* geometry, MdlMtls* mtl) {
    ASSERT(mtl->refCount);
    ASSERT(mtl->geometry == geometry);
    if (--mtl->refCount) return;
    // The set stays in m_lMtls, where the next request with the same key finds it and saves
    // building it again.
    mtl->releaseStamp = s_clock;
    s_idle.Link(mtl);
}

void ModelGeometryCloseBlitTexture(CModelGeometry* geometry, HGrTexture* texture) {
    if (!*texture) return;
    // Another texture may get the same handle, and mustn't find the sets that were made for this one.
    const std::vector<MdlMtls*> sets = geometry->m_lMtls;
    // FreeSet erases from m_lMtls, hence the loop over a copy. Sets still in use are passed over,
    // so the caller must release its own first, as ModelSetTexture does.
    for (MdlMtls* set : sets)
        if (!set->refCount && std::ranges::count(set->blitTexs, *texture)) FreeSet(set);
    HandleClose(std::exchange(*texture, {}));
}

void ModelGeometryFreeMaterials(CModelGeometry* geometry) {
    // FreeSet asserts that nobody holds the set and takes it out of the list, which ends the loop.
    while (!geometry->m_lMtls.empty())
        FreeSet(geometry->m_lMtls.back());
    for (std::vector<HGrTexture>* textures : {&geometry->m_baseTexs, &geometry->m_srcTexs}) {
        for (const HGrTexture texture : *textures)
            HandleCloseSafe(texture);
        // Once empty, they are filled again by the next ModelGeometryLoadTextures and the next
        // source set.
        textures->clear();
    }
    for (u32 slot = 0; slot < MODEL_NUM_TEX_BLITIDS; ++slot) {
        HandleCloseSafe(std::exchange(geometry->m_blitBaseTexs[slot], {}));
        HandleCloseSafe(std::exchange(geometry->m_blitSrcTexs[slot], {}));
    }
}

void ModelMaterialSetsAge(i32 ticks) {
    // On overflow the clock starts again at zero. Idle sets carry stamps from before, which would
    // make their age negative, so all are freed. Sets in use aren't affected, as they get their
    // stamp on release.
    if (__builtin_add_overflow(s_clock, ticks, &s_clock)) {
        s_clock = 0;
        ModelMaterialSetsFlush();
    }
    while (s_idle.Head() && s_clock - s_idle.Head()->releaseStamp >= IDLE_TICKS)
        FreeSet(s_idle.Head());
}

void ModelMaterialSetsFlush() {
    while (s_idle.Head())
        FreeSet(s_idle.Head());
}

void ModelTexShutdown() {
    // Sets go first, while the shared material that complexity sets duplicate is still there.
    ModelMaterialSetsFlush();
    MdlGetEffectTable(false).Release();
    MdlGetEffectTable(true).Release();
    ModelMaterialsShutdown();
}

// ---- Instances ----

bool ModelMaterialsReady(const CModel* model) {
    if (s_waitSuspended) return true;
    return std::ranges::all_of(model->m_geom->m_meshes, [&](const MdlMesh& mesh) {
        return GrMaterialIsReady(model->m_iOpaqueMtls->mtls[mesh.materialIndex]);
    });
}

bool ModelGeometryIsReady(const CModelGeometry& geometry) {
    // Covers idle sets too, and is true for a geometry without sets. Unlike ModelMaterialsReady it
    // takes no notice of a suspended wait.
    return std::ranges::all_of(geometry.m_lMtls,
                               [](const MdlMtls* set) { return std::ranges::all_of(set->mtls, GrMaterialIsReady); });
}

void ModelAddEffect(HModel handle, u32 id) {
    CModel* model = ModelFromHandle(handle);
    ASSERT(id <= 255);
    if (!(model->m_flags & MODEL_FLAG_LOADED)) return;
    u8* const ids = model->m_effectIds;
    const u32 slot = FindEffectSlot(model, id), last = arrsize(model->m_effectIds) - 1;
    // Id 0 ends here too, as it equals an empty slot. In a full array the lowest id gives way to a
    // higher one: 6 added to 9, 7, 5, 3 leaves 9, 7, 6, 5, while 2 is refused.
    if (slot > last || ids[slot] == id) return;
    std::copy_backward(ids + slot, ids + last, ids + last + 1);
    ids[slot] = static_cast<u8>(id);
    ModelApplyEffects(model);
}

void ModelApplyEffects(CModel* model) {
    // Has to be read before GetSet, which takes the old set's result flags out of m_flags.
    const bool wasColored = model->m_flags & MODEL_FLAG_OPAQUE_ONLY;
    GetSet(model, GetEffectKey(model), &model->m_iOpaqueMtls, &model->m_flags);
    ModelApplyEffectConstants(model);
    if (model->m_flags & MODEL_FLAG_OPAQUE_ONLY)
        ModelApplyParamColor(model);
    else if (wasColored)  // its own colours come back, and with them its opacity
        model->m_flags |= MODEL_FLAG_DIRTY | MODEL_FLAG_COLORS_DIRTY;
    if (model->m_flags & MODEL_FLAG_EFFECT_PROJECTION &&
        !(model->m_geom->m_geometryFlags & MODEL_GEOMETRY_FLAG_RESERVE_TEX_PROJECTION_TRANSFORM)) {
        // From the middle of the view, with v downwards.
        GrTransformLoadIdentity(GR_TRANSFORM_TEXTURE);
        GrTransformTranslate(GR_TRANSFORM_TEXTURE, {0.5f, 0.5f, 0});
        GrTransformScale3(GR_TRANSFORM_TEXTURE, {0.5f, -0.5f, 1});
        GrModelSetTextureTransform(
            model->m_grModel,
            ModelGetProjectionSlot(*model->m_geom, static_cast<u32>(model->m_skel->m_uvAnims.size())));
    }
    ModelBindMaterials(model);
}

void ModelRemoveEffect(HModel handle, u32 id) {
    CModel* model = ModelFromHandle(handle);
    ASSERT(id <= 255);
    if (!(model->m_flags & MODEL_FLAG_LOADED)) return;
    u8* const ids = model->m_effectIds;
    const u32 slot = FindEffectSlot(model, id), count = arrsize(model->m_effectIds);
    if (!id || slot == count || ids[slot] != id) return;
    // Closes the gap and keeps the zeros at the end: 9, 6, 4, 0 without 6 becomes 9, 4, 0, 0. Id 0
    // was turned away above because it would match an empty slot.
    std::copy(ids + slot + 1, ids + count, ids + slot);
    ids[count - 1] = 0;
    ModelApplyEffects(model);
}

void ModelSetTexture(HModel handle, u32 blitTexId, HGrTexture texture) {
    CModel* model = ModelFromHandle(handle);
    ASSERT(blitTexId < MODEL_NUM_TEX_BLITIDS);
    // Both sets are given up first, because ModelGeometryCloseBlitTexture frees only sets that
    // nobody holds.
    for (MdlMtls** set : {&model->m_iOpaqueMtls, &model->m_iTranslucentMtls})
        if (*set) ModelGeometryReleaseMaterialSet(model->m_geom, std::exchange(*set, nullptr));
    const HGrTexture own = texture ? HandleDuplicate(texture) : texture;  // it may be the old one
    ModelGeometryCloseBlitTexture(model->m_geom, &model->m_blitTexs[blitTexId]);
    model->m_blitTexs[blitTexId] = own;
    // After a null texture the slot is empty and gets a duplicate of the geometry's base texture,
    // if there is one to be had.
    ModelGeometryLoadTextures(model->m_geom, model->m_flags & MODEL_CREATE_MTL_100, model->m_blitTexs, model->m_flags);
    GetSet(model, GetEffectKey(model), &model->m_iOpaqueMtls, &model->m_flags);
    // A flags word of its own keeps the translucent set's result flags out of the model's.
    u32 flags = 0;
    GetSet(model, MODEL_MTLS_TRANSLUCENT, &model->m_iTranslucentMtls, &flags);
    ModelBindMaterials(model);
}

bool ModelSetMaterialMode(HModel handle, u32 mode) {
    CModel* model = ModelFromHandle(handle);
    switch (mode) {
        case MODEL_MATERIAL_NORMAL:
            GetSet(model, GetEffectKey(model), &model->m_iOpaqueMtls, &model->m_flags);
            break;
        case MODEL_MATERIAL_SOURCE:
            GetSet(model, MODEL_MTLS_SOURCE, &model->m_iOpaqueMtls, &model->m_flags);
            break;
        case MODEL_MATERIAL_COMPLEXITY:
            model->m_flags &= ~MODEL_FLAG_OPAQUE_ONLY;
            GetSet(model, MODEL_MTLS_COMPLEXITY, &model->m_iOpaqueMtls, &model->m_flags);
            SetMeshColor(model, GetComplexityColor(*model->m_geom));
            // The complexity set has no result flags, so this one is set by hand. It must follow
            // GetSet, which would take it away again together with the flags of a coloured set.
            model->m_flags |= MODEL_FLAG_OPAQUE_ONLY;
            break;
        default:
            return false;
    }
    model->m_mtlMode = mode;
    ModelBindMaterials(model);
    return true;
}

void ModelSetParam(HModel handle, u32 param, const Coord4f& value) {
    CModel* model = ModelFromHandle(handle);
    ASSERT(param < arrsize(model->m_params));
    model->m_params[param] = value;
    // A model that isn't loaded just keeps the value in m_params, where ModelApplyParamColor finds
    // the effect colour later.
    if (!(model->m_flags & MODEL_FLAG_LOADED)) return;
    if (param == MODEL_PARAM_EFFECT_COLOR && model->m_flags & MODEL_FLAG_OPAQUE_ONLY) ModelApplyParamColor(model);
    if (param == MODEL_PARAM_BASE_COLOR) model->m_flags |= MODEL_FLAG_COLORS_DIRTY;
}

void ModelSetLightingMode(i32 mode) {
    // The mode isn't part of a set's key, so idle sets from before the change would otherwise be
    // handed out again.
    if (mode != s_lightingMode) ModelMaterialSetsFlush();
    s_lightingMode = mode;
}

i32 ModelGetLightingMode() {
    return s_lightingMode;
}

void ModelSuspendMaterialWait(bool on) {
    // Calls must come in pairs. They may nest, and waiting resumes when the last suspension is
    // undone.
    s_waitSuspended += on ? 1 : -1;
}
