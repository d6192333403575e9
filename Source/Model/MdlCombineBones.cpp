#include <algorithm>

#include "Model/MdlCombineInternal.h"

// The skeleton of a model that is combined names for each bone its parent. Bones that nothing moves by go, and the
// others get the form in which skeletons are posed: how many levels to go up before each.

namespace {

constexpr u32 NO_EMITTER = 0xFFFFFFFF;
constexpr u32 MDLEXP_MAX_ANIM_ACTIONPOINTS = MODEL_GEO_ANIM_ACTION_POINT_MASK;

struct ActionPoint {
    MdlFileActionPoint point;
    u32 emitter = NO_EMITTER;
};

// Those of the skeleton, and one for each emitter of particles.
std::vector<u32> RewriteActionPoints(ComboSet* set, CModelGeometry* output, CModelSkeleton* skeleton) {
    std::vector<ActionPoint> points;
    if (!(output->m_geometryFlags & MODEL_GEOMETRY_FLAG_COMPOSITED))
        for (const MdlFileActionPoint& point : skeleton->m_actionPoints)
            points.push_back({point});
    u32 emitterCount = 0;
    for (const Combo& combo : set->combos)
        for (const Combo::Cloud& cloud : combo.clouds)
            for (u32 i = 0; i < cloud.part->m_emitters.size(); ++i) {
                if (cloud.part->m_emitterClouds[i] != cloud.index) continue;
                const MdlFileEmitter& emitter = cloud.part->m_emitters[i];
                points.push_back({{0, emitter.offset, emitter.transform, 0}, emitterCount++});
            }
    std::ranges::stable_sort(points, {}, [](const ActionPoint& point) { return u32{point.point.transform}; });

    std::vector<u32> emitterPoints(emitterCount);
    skeleton->m_actionPoints.clear();
    for (const ActionPoint& point : points) {
        if (point.point.transform >= set->bones.size()) continue;
        ComboSet::Bone& bone = set->bones[point.point.transform];
        bone.isKept = true;
        if (bone.actionPointCount < MDLEXP_MAX_ANIM_ACTIONPOINTS - 1) {  // else it shares the last one
            ++bone.actionPointCount;
            skeleton->m_actionPoints.push_back(point.point);
        }
        const u32 index = static_cast<u32>(skeleton->m_actionPoints.size()) - 1;
        if (point.emitter != NO_EMITTER) emitterPoints[point.emitter] = index;
        const u32 visTrack = point.point.visTrack;
        if (point.point.id && visTrack && visTrack <= output->m_visObjectLists.size())
            output->m_visObjectLists[visTrack - 1].push_back({MODEL_VIS_ACTION_POINT, index});
    }
    return emitterPoints;
}

// Marks the parents of what is used, and writes the bones as they are posed.
void RewriteBones(ComboSet* set, CModelSkeleton* skeleton) {
    std::vector<ComboSet::Bone>& bones = set->bones;
    const std::vector<MdlGeoAnim> source = skeleton->m_geoAnims;
    const auto getParent = [&](u32 bone) { return source[bone].flags & MODEL_GEO_ANIM_POP_MASK; };  // counts from 1
    for (u32 i = static_cast<u32>(bones.size()); i--;) {
        bones[i].isKept |= bones[i].isUsed;
        if (const u32 parent = getParent(i); bones[i].isKept && parent && parent <= i) bones[parent - 1].isKept = true;
    }
    std::vector<u32> stack, popFlags;  // the bones above the one at hand, counted from 1
    i32 transformCount = 0;
    for (u32 i = 0; i < bones.size(); ++i) {
        ComboSet::Bone& bone = bones[i];
        if (!bone.isKept) continue;
        const auto parent = std::ranges::find(stack, getParent(i));
        const u32 depth = parent == stack.end() ? 0 : static_cast<u32>(parent - stack.begin()) + 1;
        const u32 popCount = static_cast<u32>(stack.size()) - depth;
        stack.resize(depth);
        stack.push_back(i + 1);
        bone.index = static_cast<i32>(popFlags.size());
        if (bone.isUsed) bone.transform = transformCount++;
        popFlags.push_back((source[i].flags & (MODEL_GEO_ANIM_FACES_CAMERA | MODEL_GEO_ANIM_FACES_CAMERA_UPRIGHT)) |
                           (bone.isUsed ? 0 : u32{MODEL_GEO_ANIM_NO_TRANSFORM}) | popCount |
                           bone.actionPointCount << MODEL_GEO_ANIM_ACTION_POINT_SHIFT);
    }
    skeleton->m_finalPopCount = static_cast<u32>(stack.size());

    // The skeletons whose sequences are borrowed have the same bones.
    std::vector<CModelSkeleton*> all = skeleton->m_lineage;
    all.push_back(skeleton);
    for (CModelSkeleton* const one : all) {
        std::vector<MdlGeoAnim> kept;
        for (u32 i = 0; i < bones.size(); ++i) {
            if (bones[i].index < 0) continue;
            kept.push_back(one->m_geoAnims[i]);
            kept.back().pivot = source[i].pivot;
            kept.back().flags = popFlags[kept.size() - 1];
        }
        one->m_geoAnims = std::move(kept);
        for (MdlDeformer& deformer : one->m_deformers) {  // which count bones from 1
            std::erase_if(deformer.bones,
                          [&](u32 bone) { return !bone || bone > bones.size() || bones[bone - 1].index < 0; });
            for (u32& bone : deformer.bones)
                bone = static_cast<u32>(bones[bone - 1].index) + 1;
        }
    }
}

}  // namespace

std::vector<u32> ComboRewriteSkeleton(ComboSet* set, CModelGeometry* output, CModelSkeleton* skeleton) {
    const std::vector<u32> emitterPoints = RewriteActionPoints(set, output, skeleton);
    RewriteBones(set, skeleton);
    for (MdlFileActionPoint& point : skeleton->m_actionPoints)
        point.transform = static_cast<u32>(set->bones[point.transform].index);
    output->m_transformCount = static_cast<u32>(std::ranges::count_if(set->bones, &ComboSet::Bone::isUsed));
    return emitterPoints;
}
