/*
 * Merges the geometries of several parts into one, so that what shares a material and a visibility
 * track is drawn together. CPartReader sorts each part's meshes, cloths and clouds into the combos
 * of a ComboSet, with CMaterialReader turning the part's material into a form that can be compared
 * across parts. The Write functions then turn the finished combos into output arrays. ModelCombine
 * fixes the order: materials are numbered first, bones are marked before the skeleton is
 * rewritten, and whatever refers to bones is written after that. Combos point into the parts,
 * which must therefore outlive the whole run.
 */
#include "Model/MdlCombine.h"

#include <algorithm>

#include "Base/File.h"
#include "Base/Log.h"
#include "Model/MdlCombineInternal.h"

namespace {

constexpr u32 MAX_VERTICES = 0x10000;  // that the indices of one mesh can name
constexpr u32 MAX_GROUPS = 256;
// A texture index has seven bits, and the value 0x7F itself stands for no texture, so real indices
// end at 126.
constexpr u32 MAX_TEXTURES = 0x7F;

bool IsBlitSlot(u32 blit) {
    return (blit & 0x1F) < MODEL_NUM_TEX_BLITIDS;
}

// Whether a part was made for this skeleton, as far as it says, and names only bones that there are.
bool FitsSkeleton(const CModelGeometry& part, const CModelSkeleton& skeleton) {
    // Both signatures must match, since bones and visibility tracks are named by bare numbers that
    // mean nothing in another skeleton.
    if (part.m_modelSignature != skeleton.m_modelSignature ||
        part.m_visibilitySignature != skeleton.m_visibilitySignature)
        return false;
    // Later steps index the set's bones, of which there are as many, with these transforms and
    // don't check them again. Clouds are compared as signed numbers because theirs may be
    // negative.
    const std::size_t count = skeleton.m_geoAnims.size();
    const auto isBone = [count](u32 transform) { return transform < count; };
    return std::ranges::all_of(part.m_meshes,
                               [&](const MdlMesh& mesh) { return std::ranges::all_of(mesh.transforms, isBone); }) &&
           std::ranges::all_of(part.m_cloths,
                               [&](const MdlCloth& cloth) {
                                   return std::ranges::all_of(cloth.transforms, isBone) &&
                                          std::ranges::all_of(cloth.constraints,
                                                              [&](const auto& c) { return isBone(c.transform); });
                               }) &&
           std::ranges::all_of(part.m_sClouds, [&](const auto& c) { return c.transform < static_cast<i32>(count); }) &&
           std::ranges::all_of(part.m_emitters, [&](const auto& emitter) { return isBone(emitter.transform); });
}

// ---- Materials ----

class CMaterialReader {
public:
    CMaterialReader(ComboSet* set, const CModelGeometry& part, const HGrTexture* blitTexs, bool isComposited)
        : m_set(set), m_part(part), m_blitTexs(blitTexs), m_isComposited(isComposited) {}

    // False when nothing is drawn with it: the instance lacks a texture for it, or there are too many.
    bool Read(u32 materialIndex, Combo* combo) const;

private:
    u32 FindPath(std::vector<std::u16string>* paths, const std::u16string& path) const;
    bool AddLayer(Combo::Layer layer, Combo* combo) const;

    ComboSet* const m_set;
    const CModelGeometry& m_part;
    const HGrTexture* const m_blitTexs;
    const bool m_isComposited;
};

// Resolves the path against the part's name and searches without regard to case, so parts that
// name the same file share one entry. An unknown path is appended.
u32 CMaterialReader::FindPath(std::vector<std::u16string>* paths, const std::u16string& path) const {
    const std::u16string resolved = MdlResolvePath(m_part.m_name, path);
    const auto found =
        std::ranges::find_if(*paths, [&](const auto& other) { return !StrCmpI(other.c_str(), resolved.c_str()); });
    // Taken before the push, which can invalidate `found`. For a new path this is the old size,
    // which is just where the path lands.
    const u32 index = static_cast<u32>(found - paths->begin());
    if (found == paths->end()) paths->push_back(resolved);
    return index;
}

// Fills in the layer's texture in the output and appends the layer to the combo. False means that
// the whole material is given up, not just this layer.
bool CMaterialReader::AddLayer(Combo::Layer layer, Combo* combo) const {
    layer.blit &= 0x1F;
    const bool isBlit = IsBlitSlot(layer.blit);
    // Testing isBlit first keeps the slot number within the range of the texture array. Without
    // compositing, a missing texture doesn't matter here.
    if (isBlit && m_isComposited && !m_blitTexs[layer.blit]) return false;
    const u32 path = layer.texIndex & 0x7F;
    if (path >= m_part.m_texPaths.size()) {
        layer.texPathIndex = MAX_TEXTURES;  // it stays without a texture
    } else if (isBlit && m_set->blitPaths[layer.blit] >= 0) {
        // The first path met for a slot stands for it in all later parts, whatever path they name
        // themselves.
        layer.texPathIndex = static_cast<u32>(m_set->blitPaths[layer.blit]);
    } else {
        layer.texPathIndex = FindPath(&m_set->texPaths, m_part.m_texPaths[path]);
        if (layer.texPathIndex >= MAX_TEXTURES) return false;
        if (isBlit) m_set->blitPaths[layer.blit] = static_cast<i32>(layer.texPathIndex);
    }
    combo->layers.push_back(layer);
    return true;
}

// Material numbers run through the layered materials first and go on with the binary ones: with 2
// layered materials, number 3 is binary material 1.
bool CMaterialReader::Read(u32 materialIndex, Combo* combo) const {
    const MdlLayeredMtls& layered = m_part.m_layeredMtls;
    if (materialIndex < layered.mtls.size()) {
        combo->layeredMtl = layered.mtls[materialIndex];
        combo->layeredMtl.colorTrack = 0;
        // The layers of all materials lie in one row without start positions, so those of the
        // earlier materials are added up. With shader counts 2, 1 and 3, material 2 reads the
        // entries 3 to 5.
        u32 first = 0;
        for (u32 i = 0; i < materialIndex; ++i)
            first += layered.mtls[i].shaderCount;
        const MdlMtlShaders& shaders = layered.shaders;
        for (u32 i = first; i < first + combo->layeredMtl.shaderCount; ++i)
            if (!AddLayer({0, shaders.texIndex[i], shaders.blit[i], shaders.texFlags[i], shaders.texTransformHash[i],
                           shaders.texOp[i], shaders.texArray[i]},
                          combo))
                return false;
        return true;
    }
    const MdlBinaryMtls& binary = m_part.m_binaryMtls;
    const u32 index = materialIndex - static_cast<u32>(layered.mtls.size());
    if (index >= binary.mtls.size()) return false;
    combo->isBinary = true;
    combo->binaryMtl = binary.mtls[index];
    combo->binaryMtl.colorTrack = 0;
    if (combo->binaryMtl.amatIndex >= m_part.m_amatPaths.size()) return false;
    combo->amatIndex = FindPath(&m_set->amatPaths, m_part.m_amatPaths[combo->binaryMtl.amatIndex]);
    // Textures and UV animations are found by summing as well, while the constants below carry
    // their own range, whose end is exclusive.
    u32 firstTexture = 0, firstUvAnim = 0;
    for (u32 i = 0; i < index; ++i) {
        firstTexture += binary.mtls[i].textureCount;
        firstUvAnim += binary.mtls[i].uvAnimCount;
    }
    for (u32 i = firstTexture; i < firstTexture + combo->binaryMtl.textureCount; ++i) {
        const MdlMtlTexture& texture = binary.textures[i];
        // Binary textures have no transform, operation or array; the zeros keep those members
        // equal when layers are compared.
        if (!AddLayer({0, texture.texIndex, texture.blit, texture.texFlags, 0, 0, 0}, combo)) return false;
    }
    combo->consts.assign(binary.consts.begin() + combo->binaryMtl.firstConst,
                         binary.consts.begin() + combo->binaryMtl.endConst);
    combo->uvAnims.assign(binary.uvAnims.begin() + firstUvAnim,
                          binary.uvAnims.begin() + firstUvAnim + combo->binaryMtl.uvAnimCount);
    return true;
}

// The combos of layered materials stand first, like the materials.
void WriteMaterials(ComboSet* set, CModelGeometry* output) {
    // This moves combos about, so it has to come before they are numbered below; clouds and cloths
    // take their material from that number. Being stable, it keeps the order in which the parts
    // brought the combos.
    std::ranges::stable_partition(set->combos, [](const Combo& combo) { return !combo.isBinary; });
    // Counts the slots that got a texture path while the parts were read.
    for (const i32 path : set->blitPaths)
        output->m_layeredMtls.texCoordByteFlag += path >= 0;
    MdlMtlShaders& shaders = output->m_layeredMtls.shaders;
    MdlBinaryMtls& binary = output->m_binaryMtls;
    for (u32 i = 0; i < set->combos.size(); ++i) {
        Combo& combo = set->combos[i];
        combo.materialIndex = i;
        // Replaces the low seven bits, which named a path of the part, and keeps the rest: path 5
        // with texIndex 0x83 gives 0x85.
        const auto getTexIndex = [](const Combo::Layer& layer) {
            return layer.texPathIndex | (layer.texIndex & ~0x7Fu);
        };
        if (!combo.isBinary) {
            output->m_layeredMtls.mtls.push_back(combo.layeredMtl);
            // Each layer adds one entry to every one of these lists. They must stay equally long
            // and in the order of the materials, because a reader finds a material's layers by
            // adding up shader counts.
            for (const Combo::Layer& layer : combo.layers) {
                shaders.blit.push_back(layer.blit);
                shaders.texFlags.push_back(layer.texFlags);
                shaders.texArray.push_back(layer.texArray);
                shaders.texTransformHash.push_back(layer.texTransformHash);
                shaders.texTransform.push_back(0);
                shaders.texOp.push_back(layer.texOp);
                shaders.texIndex.push_back(getTexIndex(layer));
            }
            continue;
        }
        MdlBinaryMtl& mtl = binary.mtls.emplace_back(combo.binaryMtl);
        mtl.amatIndex = combo.amatIndex;
        // The old range referred to the part's constants. If 4 are already written and this combo
        // has 3, the range becomes 4 to 7.
        mtl.firstConst = static_cast<u32>(binary.consts.size());
        mtl.endConst = mtl.firstConst + static_cast<u32>(combo.consts.size());
        for (const Combo::Layer& layer : combo.layers)
            binary.textures.push_back({layer.texFlags, getTexIndex(layer), layer.blit});
        for (const MdlMtlConst& constant : combo.consts)
            binary.consts.push_back({constant.flags, constant.trackId, 0, constant.constant});
        for (const MdlMtlUvAnim& anim : combo.uvAnims)
            binary.uvAnims.push_back({anim.flags, 0, anim.uvAnimId});
    }
    output->m_texPaths = std::move(set->texPaths);
    output->m_amatPaths = std::move(set->amatPaths);
}

// An animation stays if a layered material names its id as a transform hash or a binary one lists
// it. The output's materials must already be written, or all animations would go.
void DropUvAnims(const CModelGeometry& output, CModelSkeleton* skeleton) {
    std::erase_if(skeleton->m_uvAnims, [&](const MdlUvAnim& anim) {
        return !std::ranges::count(output.m_layeredMtls.shaders.texTransformHash, anim.id) &&
               !std::ranges::count(output.m_binaryMtls.uvAnims, anim.id, &MdlMtlUvAnim::uvAnimId);
    });
}

// ---- Parts ----

class CPartReader {
public:
    CPartReader(ComboSet* set, const CModelGeometry& part, const HGrTexture* blitTexs, bool isComposited);
    void Read();

private:
    Combo* FindCombo(u32 materialIndex, u32 visTrack, const MdlMesh* mesh);

    ComboSet* const m_set;
    const CModelGeometry& m_part;
    const CMaterialReader m_materials;
    std::vector<u32> m_meshTracks, m_cloudTracks, m_clothTracks;  // what shows and hides them, from 1
};

// Turns the part's lists, which name objects by track, round into a track for each object.
// Submodel 3 in list 2 gives m_meshTracks[3] = 3, while 0 is left for objects that no track names.
// If several lists name one object, the last wins.
CPartReader::CPartReader(ComboSet* set, const CModelGeometry& part, const HGrTexture* blitTexs, bool isComposited)
    : m_set(set),
      m_part(part),
      m_materials(set, part, blitTexs, isComposited),
      m_meshTracks(part.m_meshes.size()),
      m_cloudTracks(part.m_sClouds.size()),
      m_clothTracks(part.m_cloths.size()) {
    for (u32 track = 0; track < part.m_visObjectLists.size(); ++track)
        for (const MdlFileVisObject& object : part.m_visObjectLists[track]) {
            std::vector<u32>* const tracks = object.type == MODEL_VIS_SUBMODEL ? &m_meshTracks
                                             : object.type == MODEL_VIS_CLOUD  ? &m_cloudTracks
                                             : object.type == MODEL_VIS_CLOTH  ? &m_clothTracks
                                                                               : nullptr;
            if (tracks && object.index < tracks->size())
                (*tracks)[object.index] = track + 1;
            else if (object.type != MODEL_VIS_ACTION_POINT)
                LogMsg(LOG_ERROR, "unsupported visobject");
        }
}

// Null when what has this material can't be drawn.
Combo* CPartReader::FindCombo(u32 materialIndex, u32 visTrack, const MdlMesh* mesh) {
    Combo combo;
    combo.visTrack = visTrack;
    if (!m_materials.Read(materialIndex, &combo)) return nullptr;
    // Clouds and cloths take the first combo with their material. A mesh also needs one that has
    // no mesh yet, or has the same vertex format and room: 40000 and 30000 vertices exceed 65536,
    // so the second mesh opens another combo with the same material.
    for (Combo& other : m_set->combos)
        if (other.HasSameMaterial(combo) &&
            (!mesh || !other.fvf || (other.fvf == mesh->fvf && other.vertexCount + mesh->vertexCount <= MAX_VERTICES)))
            return &other;
    // The pointer holds only until the next combo is added, so callers use it at once.
    return &m_set->combos.emplace_back(std::move(combo));
}

void CPartReader::Read() {
    for (u32 i = 0; i < m_part.m_sClouds.size(); ++i)
        if (Combo* combo = FindCombo(m_part.m_sClouds[i].materialIndex, m_cloudTracks[i], nullptr))
            combo->clouds.push_back({&m_part, i});
    for (u32 i = 0; i < m_part.m_cloths.size(); ++i)
        if (Combo* combo = FindCombo(m_part.m_cloths[i].header.materialIndex, m_clothTracks[i], nullptr))
            combo->cloths.push_back(&m_part.m_cloths[i]);
    for (u32 i = 0; i < m_part.m_meshes.size(); ++i) {
        const MdlMesh& mesh = m_part.m_meshes[i];
        constexpr u32 NEEDED = GR_FVF_POSITION | GR_FVF_GROUP | GR_FVF_NORMAL;
        // Diffuse is in the mask but not in the value compared with, so a mesh fails if it has
        // diffuse colours as well as if it lacks one of the needed elements.
        if ((mesh.fvf & (NEEDED | GR_FVF_DIFFUSE)) != NEEDED) {
            LogMsg(LOG_ERROR, "Model: '%S' has vertices that can't be combined",
                   FileGetDisplayName(m_part.m_name.c_str()).c_str());
            continue;
        }
        if (Combo* combo = FindCombo(mesh.materialIndex, m_meshTracks[i], &mesh)) {
            // Never 0 here, as the needed bits are set; that is why FindCombo can take 0 to mean a
            // combo without meshes.
            combo->fvf = mesh.fvf;
            combo->vertexCount += mesh.vertexCount;
            combo->meshes.push_back(&mesh);
        }
    }
}

// ---- What else is drawn ----

void MarkEffectBones(ComboSet* set) {
    // Only bones marked as used get a transform number when the skeleton is rewritten, so what
    // cloths and clouds follow must be marked before that.
    for (const Combo& combo : set->combos) {
        for (const MdlCloth* cloth : combo.cloths) {
            for (const u32 transform : cloth->transforms)
                set->bones[transform].isUsed = true;
            for (const MdlFileClothConstraint& constraint : cloth->constraints)
                set->bones[constraint.transform].isUsed = true;
        }
        // A transform of 0 or less is neither marked here nor renumbered in WriteClouds; the two
        // tests must agree.
        for (const Combo::Cloud& cloud : combo.clouds)
            if (const i32 transform = cloud.part->m_sClouds[cloud.index].transform; transform > 0)
                set->bones[transform].isUsed = true;
    }
}

void WriteClouds(const ComboSet& set, const std::vector<u32>& emitterPoints, CModelGeometry* output) {
    std::vector<MdlFileEmitter> emitters;
    std::vector<u8> emitterClouds;
    for (const Combo& combo : set.combos)
        for (const Combo::Cloud& source : combo.clouds) {
            const CModelGeometry& part = *source.part;
            MdlFileCloud cloud = part.m_sClouds[source.index];
            for (u32 i = 0; i < part.m_emitters.size(); ++i) {
                if (part.m_emitterClouds[i] != source.index) continue;
                emitters.push_back(part.m_emitters[i]);
                // The emitters are visited in the same order as when their action points were made
                // (combos, clouds, then the part's emitters), so the count so far picks the right
                // point. A change to one loop needs the same change in the other.
                emitters.back().sortKey = emitterPoints[emitters.size() - 1];
                // The cloud is appended only further down, so the present size is the number it
                // will get.
                emitterClouds.push_back(static_cast<u8>(output->m_sClouds.size()));
            }
            // The keys of a part's clouds lie one after another: with key counts 4 and 2, those of
            // cloud 2 begin at 6.
            u32 firstKey = 0;
            for (u32 i = 0; i < source.index; ++i)
                firstKey += part.m_sClouds[i].keyCount;
            const auto appendKeys = [&](auto* to, const auto& from) {
                to->insert(to->end(), from.begin() + firstKey, from.begin() + firstKey + cloud.keyCount);
            };
            appendKeys(&output->m_cloudPlanes, part.m_cloudPlanes);
            appendKeys(&output->m_cloudDrags, part.m_cloudDrags);
            appendKeys(&output->m_cloudTypes, part.m_cloudTypes);
            if (cloud.transform > 0) cloud.transform = set.bones[cloud.transform].transform;
            cloud.materialIndex = combo.materialIndex;
            output->m_sClouds.push_back(cloud);
        }
    MdlSortEmitters(output, emitters, emitterClouds);
}

void WriteCloths(const ComboSet& set, CModelGeometry* output) {
    for (const Combo& combo : set.combos)
        for (const MdlCloth* source : combo.cloths) {
            // The cloth is copied, and only the copy gets the new numbers; the part stays as it
            // was.
            MdlCloth& cloth = output->m_cloths.emplace_back(*source);
            cloth.header.materialIndex = combo.materialIndex;
            for (u32& transform : cloth.transforms)
                transform = static_cast<u32>(set.bones[transform].transform);
            for (MdlFileClothConstraint& constraint : cloth.constraints)
                constraint.transform = static_cast<u32>(set.bones[constraint.transform].transform);
        }
}

// What the skeleton's tracks show and hide, besides the action points.
void WriteVisObjects(const ComboSet& set, CModelGeometry* output) {
    // These count as the output arrays are filled: one submodel for each combo with meshes, then
    // every cloth and every cloud in combo order. They must advance for combos without a track
    // too, or the objects after those would get wrong numbers; hence the track is tested last.
    u32 meshCount = 0, cloudCount = 0, clothCount = 0;
    for (const Combo& combo : set.combos) {
        std::vector<MdlFileVisObject> objects;
        if (!combo.meshes.empty()) objects.push_back({MODEL_VIS_SUBMODEL, meshCount++});
        for (u32 i = 0; i < combo.cloths.size(); ++i)
            objects.push_back({MODEL_VIS_CLOTH, clothCount++});
        for (u32 i = 0; i < combo.clouds.size(); ++i)
            objects.push_back({MODEL_VIS_CLOUD, cloudCount++});
        if (!combo.visTrack || combo.visTrack > output->m_visObjectLists.size()) continue;
        // Tracks count from 1. The list may already hold action points from the rewriting of the
        // skeleton, so objects are added at its end.
        std::vector<MdlFileVisObject>& list = output->m_visObjectLists[combo.visTrack - 1];
        list.insert(list.end(), objects.begin(), objects.end());
    }
}

}  // namespace

bool Combo::HasSameMaterial(const Combo& other) const {
    // The track belongs to the comparison because a combo's meshes become one submodel, which is
    // shown or hidden as a whole.
    if (isBinary != other.isBinary || visTrack != other.visTrack || layers != other.layers) return false;
    // Both kinds are compared without asking which is in use; the other one is zero in both combos
    // and so is equal. The shader count needs no test, as the layers have already been found equal
    // in number.
    const MdlLayeredMtl &a = layeredMtl, &b = other.layeredMtl;
    const MdlBinaryMtl &c = binaryMtl, &d = other.binaryMtl;
    if (a.flags != b.flags || a.flags2 != b.flags2 || a.sortOrder != b.sortOrder || a.colorTrackId != b.colorTrackId ||
        a.pixelShaderId != b.pixelShaderId)
        return false;
    if (c.flags != d.flags || c.flags2 != d.flags2 || c.amatIndex != d.amatIndex || amatIndex != other.amatIndex ||
        c.colorTrackId != d.colorTrackId)
        return false;
    return std::ranges::equal(consts, other.consts,
                              [](const MdlMtlConst& x, const MdlMtlConst& y) {
                                  return x.flags == y.flags && x.trackId == y.trackId && x.constant == y.constant;
                              }) &&
           std::ranges::equal(uvAnims, other.uvAnims, [](const MdlMtlUvAnim& x, const MdlMtlUvAnim& y) {
               return x.flags == y.flags && x.uvAnimId == y.uvAnimId;
           });
}

void ModelCombine(CModelGeometry* output, std::span<CModelGeometry* const> parts, CModelSkeleton* skeleton,
                  const HGrTexture* blitTexs, u32* results) {
    ASSERT(output->m_meshes.empty());
    output->m_modelSignature = skeleton->m_modelSignature;
    output->m_visibilitySignature = skeleton->m_visibilitySignature;
    output->m_visObjectLists.resize(skeleton->m_data->visTracks.size());
    // Read before the loop, which adds the parts' flags to the output's, so that all parts are
    // read under the same rule.
    const bool isComposited = output->m_geometryFlags & MODEL_GEOMETRY_FLAG_COMPOSITED;
    ComboSet set;
    for (std::size_t i = 0; i < parts.size(); ++i) {
        const CModelGeometry& part = *parts[i];
        results[i] = 0;
        // A part that doesn't fit adds neither flags nor anything to draw, and the others are
        // still combined.
        if (!FitsSkeleton(part, *skeleton)) continue;
        results[i] = part.m_classFlags;
        output->m_classFlags |= part.m_classFlags;
        output->m_geometryFlags |= part.m_geometryFlags;
        CPartReader(&set, part, blitTexs, isComposited).Read();
    }
    WriteMaterials(&set, output);
    // Sized while the skeleton still has all its bones, since parts name them by their old
    // numbers. The rewriting below takes bones out of the skeleton, but this table keeps the old
    // numbering and maps it to the new.
    set.bones.resize(skeleton->m_geoAnims.size());
    MarkEffectBones(&set);
    ComboJoinVertices(&set);
    // Everything that uses bones must be marked by now. From here on the bones have their new
    // transform numbers, which the meshes, clouds and cloths below depend on.
    const std::vector<u32> emitterPoints = ComboRewriteSkeleton(&set, output, skeleton);
    WriteVisObjects(set, output);
    DropUvAnims(*output, skeleton);
    for (Combo& combo : set.combos) {
        // A combo with nothing but clouds or cloths makes no submodel, just as WriteVisObjects
        // doesn't count one for it.
        if (combo.meshes.empty()) continue;
        MdlMesh& mesh = output->m_meshes.emplace_back();
        ComboWriteMesh(set, &combo, &mesh);
        // This is only reported; the mesh stays in the output.
        if (mesh.groupSizes.size() > MAX_GROUPS)
            LogMsg(LOG_ERROR, "Too many groups for '%S'", FileGetDisplayName(skeleton->m_name.c_str()).c_str());
    }
    WriteClouds(set, emitterPoints, output);
    WriteCloths(set, output);
}
