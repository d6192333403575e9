/*
 * Hangs models from the action points of others and moves them along. ModelLinkChild puts a child
 * into a point's list and takes a reference, which ModelUnlinkChild gives back. With the bones of
 * a pose, ModelPlaceActionPoints moves the points and hands their children the placement.
 * ModelFireSpawns and ModelSpawnAtBuild create models that a skeleton's data lists and link them
 * the same way. The queries at the end read the points that the pose left.
 */
#include "Model/MdlLink.h"

#include <algorithm>

#include "Base/Log.h"
#include "Base/Path.h"
#include "Graphics/GrCloud.h"
#include "Graphics/GrTransform.h"
#include "Model/MdlAnim.h"
#include "Model/MdlEffect.h"
#include "Model/MdlPose.h"
#include "Model/MdlSeq.h"
#include "Model/MdlView.h"

namespace {

// Cleared when the child is unlinked. MODEL_FLAG_ALWAYS_SHOWN and MODEL_FLAG_HIGH_DETAIL aren't
// among them and outlast the link.
constexpr u32 LINKED_FLAGS = MODEL_FLAG_LINKED | MODEL_FLAG_TRANSIENT | MODEL_FLAG_PLACE_ONLY |
                             MODEL_FLAG_PARENT_SEQUENCE | MODEL_FLAG_PARENT_OPACITY;
constexpr u32 MAX_SPAWN_DEPTH = 4;  // of models that bring others along, which might bring them again
constexpr u32 FOCUS_POINT = 0x64B0B3FA;
constexpr u32 FOCUS_KIND = 2;

// Counts Spawn calls that are nested because creating one model spawns another: depths 0 to 3 go
// through, the fifth call returns.
u32 s_spawnDepth = 0;

// The model's points have the order of the skeleton's, so the index carries over. The ids are read
// from the skeleton, since those in the model are filled in by placing. Null for an unknown id.
MdlActionPoint* FindPoint(CModel* model, u32 id) {
    const std::vector<MdlFileActionPoint>& points = model->m_skel->m_actionPoints;
    const auto found =
        std::find_if(points.begin(), points.end(), [&](const MdlFileActionPoint& point) { return point.id == id; });
    return found == points.end() ? nullptr : &model->m_actionPoints[found - points.begin()];
}

void Spawn(CModel* model, const CModelSkeleton* set, u32 index, u32 linkFlags) {
    const MdlFileSpawn& spawn = set->m_data->spawns[index];
    if (spawn.flag || s_spawnDepth >= MAX_SPAWN_DEPTH) return;
    std::u16string name = MdlResolvePath(model->m_skel->m_name, set->m_data->spawnFiles[spawn.fileIndex]);
    // A name that carries an archive file id is left as it is; so is one that can't be made a full
    // path.
    if (!ExtractArchiveFileId(name.c_str())) {
        char16_t full[PATH_CHARS];
        if (PathFromString(full, name.c_str(), PATH_CHARS)) name = full;
    }
    ++s_spawnDepth;
    const HModel child = ModelCreateBasic(name.c_str(), {});
    --s_spawnDepth;
    CModel* ptr = ModelFromHandle(child);
    // The child itself names the point of the parent; with 0 it isn't linked. A linked child lives
    // on by the parent's reference when the handle is closed below.
    if (const u32 point = ptr->m_skel->m_linkPointId) ModelLinkChild(model, point, ptr, linkFlags);
    HandleClose(child);
}

}  // namespace

// ---- Linking ----

void ModelAttachSurfaceEmitters(CModel* parent, CModel* child, bool attach) {
    const std::size_t meshCount = parent->m_geom->m_meshes.size();
    if (attach && !meshCount) return;
    // The meshes are the first submodels of the renderer model: 3 meshes give 0, 1, 2. At least
    // one element is there even when detaching from a parent whose geometry has no meshes.
    std::vector<u32> submodels(std::max<std::size_t>(meshCount, 1));
    for (u32 i = 0; i < submodels.size(); ++i)
        submodels[i] = i;
    const CModelGeometry& geometry = *child->m_geom;
    for (u32 i = 0; i < geometry.m_emitters.size(); ++i)
        if (geometry.m_emitters[i].kind == GR_CLOUD_SHAPE_MODEL)
            GrCloudSetEmitterModel(child->m_clouds[geometry.m_emitterClouds[i]].cloud, geometry.m_emitterOrdinals[i],
                                   attach ? parent->m_grModel : HGrModel(), static_cast<u32>(submodels.size()),
                                   submodels.data());
}

void ModelLinkChild(CModel* parent, u32 actionPointId, CModel* child, u32 flags) {
    // The checks come before the first change, so a refused link leaves both models as they were.
    if (child->m_flags & MODEL_FLAG_LINKED) {
        LogMsg(LOG_ERROR, "ModelLink(): Trying to link model that is already linked");
        return;
    }
    MdlActionPoint* point = FindPoint(parent, actionPointId);
    if (!point) return;
    if (flags & MODEL_LINK_TRANSIENT && !(child->m_flags & MODEL_FLAG_LOADED)) {
        LogMsg(LOG_ERROR, "Model %S: invalid model file cannot be linked",
               FileGetDisplayName(child->m_skel->m_name.c_str()).c_str());
        return;
    }
    point->children.push_back(child);
    ++parent->m_childCount;
    child->AddRef();
    child->m_flags |= MODEL_FLAG_LINKED;
    u32 playFlags = MODEL_PLAY_NO_BLEND;
    if (flags & MODEL_LINK_TRANSIENT) {
        child->m_flags |= MODEL_FLAG_TRANSIENT;
        playFlags |= MODEL_PLAY_ONCE;
    }
    if (flags & MODEL_LINK_ALWAYS_SHOWN) child->m_flags |= MODEL_FLAG_ALWAYS_SHOWN;
    if (!(flags & MODEL_LINK_OWN_OPACITY)) {
        child->m_flags |= MODEL_FLAG_PARENT_OPACITY;
        ModelSetTargetOpacity(child, parent->m_targetOpacity);
    }
    if (!(flags & MODEL_LINK_OWN_SEQUENCE)) {
        child->m_flags |= MODEL_FLAG_PARENT_SEQUENCE;
        // The child plays its own sequence with the id of the parent's; a transient child plays it
        // once.
        if (child->m_skel->IsValid() && parent->m_main.sequence)
            ModelStartSequence(child, ModelFindSequenceById(child, parent->m_main.sequence->id), playFlags);
    }
    if (flags & MODEL_LINK_PLACE_ONLY) child->m_flags |= MODEL_FLAG_PLACE_ONLY;
    child->m_flags |= parent->m_flags & MODEL_FLAG_HIGH_DETAIL;
    ModelAttachSurfaceEmitters(parent, child, true);
    // Asks for a new pose of the parent, which places the child.
    parent->m_flags |= MODEL_FLAG_DIRTY;
}

void ModelUnlinkChild(CModel* parent, MdlActionPoint* point, CModel* child) {
    const auto place = std::find(point->children.begin(), point->children.end(), child);
    if (place == point->children.end()) return;
    ModelAttachSurfaceEmitters(parent, child, false);
    *place = point->children.back();
    // The last child has taken the gap, so the order changes: taking A from A, B, C leaves C, B.
    point->children.pop_back();
    --parent->m_childCount;
    child->m_flags = (child->m_flags & ~LINKED_FLAGS) | MODEL_FLAG_DIRTY;
    // Comes last, because it may destroy the child.
    child->Release();
}

void ModelUnlinkAll(CModel* parent) {
    // Unlinking shrinks the list, so the inner loop takes the last child until none is left.
    for (auto point = parent->m_actionPoints.rbegin(); point != parent->m_actionPoints.rend(); ++point)
        while (!point->children.empty())
            ModelUnlinkChild(parent, &*point, point->children.back());
}

void ModelLink(HModel parent, u32 actionPointId, HModel child, u32 flags) {
    ModelLinkChild(ModelFromHandle(parent), actionPointId, ModelFromHandle(child), flags);
}

void ModelUnlink(HModel parent, u32 actionPointId, HModel child) {
    CModel* model = ModelFromHandle(parent);
    CModel* link = ModelFromHandle(child);
    if (MdlActionPoint* point = FindPoint(model, actionPointId)) ModelUnlinkChild(model, point, link);
}

// ---- Models that sequences spawn ----

void ModelFireSpawns(CModel* model, const MdlSequence* sequence, i32 from, i32 to) {
    const CModelSkeleton* set = ModelGetAnimationSet(model->m_skel, sequence);
    // The times have to ascend, as the loop ends at the first one that reaches `to`. `from` counts
    // and `to` doesn't: of 100, 200, 300 a step from 100 to 300 fires the first two, and a step
    // that begins at 300 fires the third.
    const std::vector<i32>& times = set->m_data->spawnTimes;
    for (u32 i = 0; i < times.size() && times[i] < to; ++i)
        if (times[i] >= from) Spawn(model, set, i, MODEL_LINK_TRANSIENT);
}

void ModelSpawnAtBuild(CModel* model) {
    const std::vector<i32>& times = model->m_skel->m_data->spawnTimes;
    // Looks at the last entry alone. The flag keeps a second build from spawning again, and
    // without MODEL_LINK_TRANSIENT the child isn't removed when its sequence ends.
    if (times.empty() || times.back() != MODEL_SPAWN_AT_BUILD || model->m_flags2 & MODEL_FLAG2_HAS_SPAWNED) return;
    model->m_flags2 |= MODEL_FLAG2_HAS_SPAWNED;
    Spawn(model, model->m_skel, static_cast<u32>(times.size()) - 1, 0);
}

// ---- Placing ----

void ModelPlaceActionPoints(CModel* model, std::span<const GrMatrix> bones) {
    // bones[i] is the matrix for point i, not that of the skeleton's bone i.
    for (u32 i = 0; i < bones.size(); ++i) {
        const MdlFileActionPoint& record = model->m_skel->m_actionPoints[i];
        MdlActionPoint& point = model->m_actionPoints[i];
        const Coord3f offset = record.offset;
        point.position = GrMatrixTransformPoint(bones[i], offset);
        point.direction = GrMatrixRotateVector(bones[i], {0, 1, 0});
        point.id = record.id;
        for (CModel* child : point.children) {
            if (child->m_flags & MODEL_FLAG_PLACE_ONLY) {
                ModelPlace(child, point.position, point.direction, GrMatrixRotateVector(bones[i], {0, 0, -1}));
                continue;
            }
            // The child takes the bone's rotation but the point's position: with an unrotated bone
            // at (10, 0, 0) and an offset of (0, 0, -5) it hangs at (10, 0, -5).
            child->m_parentPlacement = bones[i];
            child->m_parentPlacement.m[0][3] = point.position.x;
            child->m_parentPlacement.m[1][3] = point.position.y;
            child->m_parentPlacement.m[2][3] = point.position.z;
        }
    }
    ModelPlaceEffects(model, bones);
}

// ---- Questions ----

u32 ModelGetLinkPoint(HModel model) {
    return ModelFromHandle(model)->m_skel->m_linkPointId;
}

void ModelGetActionPoints(HModel model, u32 id, TArray<Coord3f>* positions, TArray<Coord3f>* directions) {
    CModel* ptr = ModelFromHandle(model);
    if (!(ptr->m_flags & MODEL_FLAG_LOADED)) return;
    ModelPoseUnseen(ptr);
    // Before the first pose the points are infinite, so the model's own position and direction
    // stand in.
    const bool isPosed = ptr->m_flags & MODEL_FLAG_POSED;
    for (u32 i = 0; i < ptr->m_actionPoints.size(); ++i) {
        // Several points may have the id; each adds an entry behind what the arrays already hold.
        if (ptr->m_skel->m_actionPoints[i].id != id) continue;
        positions->Add(isPosed ? ptr->m_actionPoints[i].position : ptr->m_position);
        if (directions) directions->Add(isPosed ? ptr->m_actionPoints[i].direction : ptr->m_forward);
    }
}

void ModelGetActionPointIds(HModel model, TArray<u32>* ids) {
    const CModel* ptr = ModelFromHandle(model);
    if (!(ptr->m_flags & MODEL_FLAG_LOADED)) return;
    for (const MdlFileActionPoint& point : ptr->m_skel->m_actionPoints)
        ids->Add(point.id);
}

bool ModelGetFocusPoint(HModel model, u32 kind, Coord3f* position, f32* radius) {
    ASSERT(radius);
    if (kind != FOCUS_KIND) return false;
    TArray<Coord3f> positions;
    ModelGetActionPoints(model, FOCUS_POINT, &positions, nullptr);
    // No point or several give no focus; `position` and `radius` then stay as they were.
    if (positions.Count() != 1) return false;
    *position = positions[0];
    *radius = ModelFromHandle(model)->m_skel->m_extents[2].radius;
    return true;
}
