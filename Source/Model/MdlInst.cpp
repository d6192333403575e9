/*
 * Creates, rebuilds and destroys the model instances behind handles. ModelCreate loads the data,
 * and ModelCreateFromData wraps a new CModel in a handle and builds what is drawn; the instance
 * holds references to its geometry and skeleton until its destructor. A model combined of several
 * files starts with a cloned skeleton and an empty geometry, which ModelSetGeometryFiles fills: it
 * drops what was drawn, combines the parts, builds again and carries children and deformers over.
 */
#include "Model/MdlInst.h"

#include <algorithm>

#include "Base/Log.h"
#include "Model/MdlCombine.h"
#include "Model/MdlEffect.h"
#include "Model/MdlImpostor.h"
#include "Model/MdlLink.h"
#include "Model/MdlSeq.h"
#include "Model/MdlTex.h"

namespace {

u32 s_instanceCount = 0;

// One for each point of the skeleton, at the same index: points are looked up in the skeleton's
// list and then used here.
std::vector<MdlActionPoint> MakeActionPoints(const CModelSkeleton& skeleton) {
    std::vector<MdlActionPoint> points(skeleton.m_actionPoints.size());
    for (MdlActionPoint& point : points)
        point.position = {INFINITY, INFINITY, INFINITY};
    return points;
}

// Needs the geometry that the sets were made with, so it has to run before that is reset or
// released.
void ReleaseMaterials(CModel* model) {
    for (MdlMtls** set : {&model->m_iOpaqueMtls, &model->m_iTranslucentMtls}) {
        if (*set) ModelGeometryReleaseMaterialSet(model->m_geom, *set);
        *set = nullptr;
    }
}

}  // namespace

CModel* ModelFromHandle(HModel model) {
    CModel* iModel = HandleGet<CModel>(model, MODEL_KEY);
    ASSERT(iModel);
    return iModel;
}

// ---- Life ----

HModel ModelCreateFromData(CModelSkeleton* skeleton, CModelGeometry* geometry, const Coord3f& position, u32 flags,
                           std::span<const HGrTexture> textures) {
    CModel* model = new CModel(skeleton, geometry, flags, position);
    const HModel handle = HandleCreate<HModel>(model, "HModel", MODEL_KEY);
    // The index is the slot: null entries leave theirs empty, and textures beyond
    // MODEL_NUM_TEX_BLITIDS are ignored. Duplicates leave the caller its own handles.
    for (std::size_t i = 0; i < std::min<std::size_t>(textures.size(), MODEL_NUM_TEX_BLITIDS); ++i)
        if (textures[i]) model->m_blitTexs[i] = HandleDuplicate(textures[i]);
    ModelBuild(model);
    return handle;
}

CModel::CModel(CModelSkeleton* skeleton, CModelGeometry* geometry, u32 flags, const Coord3f& position)
    : m_geom(geometry), m_skel(skeleton), m_position(position), m_flags(flags | MODEL_FLAG_DIRTY | MODEL_FLAG_BASIS) {
    ++s_instanceCount;
    ModelDataAddRef(geometry);
    ModelDataAddRef(skeleton);
    m_actionPoints = MakeActionPoints(*skeleton);
    if (skeleton->IsValid()) {
        // The time runs on the timeline of the animation set, so it begins at the sequence's start
        // and not at 0. `first` points into the skeleton's data, which the reference above keeps.
        const MdlSequence& first = skeleton->m_data->sequences[0];
        m_main = {0, first.start, &first};
    }
    // Without an impostor the distance stays infinite; with one it is kept squared, so a size of
    // 40 gives 1600.
    if (flags & MODEL_CREATE_NO_IMPOSTOR || !(skeleton->m_skeletonFlags & MODEL_SKELETON_FLAG_IMPOSTOR)) return;
    m_impostor = ImpostorCreate(geometry, skeleton, position, m_forward, m_up, flags & MODEL_CREATE_MTL_1000);
    m_impostorDistanceSq = skeleton->m_impostorSize * skeleton->m_impostorSize;
    m_flags |= MODEL_FLAG_IMPOSTOR;
}

// Materials, textures and links still use the geometry, so the references to the shared data go
// last. The children are unlinked before the renderer model closes, because their emitters may sit
// on its meshes.
CModel::~CModel() {
    ReleaseMaterials(this);
    for (HGrTexture& texture : m_blitTexs)
        ModelGeometryCloseBlitTexture(m_geom, &texture);
    ModelCloseSounds(this);
    ModelUnlinkAll(this);
    ModelCloseEffects(this);
    HandleCloseSafe(m_grModel);
    HandleCloseSafe(m_grEffectModel);
    ImpostorDestroy(m_impostor);
    ModelDataRelease(m_geom);
    ModelDataRelease(m_skel);
    if (!--s_instanceCount) ModelDataNoInstances();
}

HModel ModelCreate(const char16_t* fileName, const Coord3f& position, u32 flags, std::span<const HGrTexture> textures) {
    ASSERT(fileName);
    CModelGeometry* geometry;
    CModelSkeleton* skeleton;
    ModelLoad(fileName, &geometry, &skeleton);
    return ModelCreateFromData(skeleton, geometry, position, flags, textures);
}

HModel ModelCreateBasic(const char16_t* fileName, const Coord3f& position) {
    return ModelCreate(fileName, position, 0);
}

// ---- Models that are combined of several files ----

HModel ModelCreateFromSkeleton(const char16_t* skeletonFileName, const Coord3f& position, u32 flags,
                               std::span<const HGrTexture> textures) {
    const char16_t* const skelFileName = skeletonFileName;
    ASSERT(skelFileName);
    CModelSkeleton* skeleton;
    ModelLoad(skelFileName, nullptr, &skeleton);
    if (skeleton->IsValid() && !(skeleton->m_skeletonFlags & MODEL_SKELETON_FLAG_COMPOSITED)) {
        LogMsg(LOG_ERROR, "Model %S: the bones aren't made for parts of other files",
               FileGetDisplayName(skelFileName).c_str());
        // Raised and dropped again, so that data without another user is let go. Its replacement
        // is made from the name alone.
        ModelDataAddRef(skeleton);
        ModelDataRelease(skeleton);  // nobody uses it
        skeleton = new CModelSkeleton(skelFileName);
    }
    // ModelSetGeometryFiles changes both in place, so each model gets its own. The sets of
    // impostor pictures are keyed by geometry and skeleton, so there would be nobody to share one
    // with.
    return ModelCreateFromData(ModelSkeletonClone(skeleton), new CModelGeometry(u""), position,
                               flags | MODEL_CREATE_NO_IMPOSTOR, textures);
}

// Leaves the geometry empty when a file is missing.
static void Combine(CModel* model, std::span<const char16_t* const> fileNames, u32* results) {
    std::vector<CModelGeometry*> parts;
    for (const char16_t* name : fileNames) {
        ModelLoad(name, &parts.emplace_back(), nullptr);
        ModelDataAddRef(parts.back());
    }
    const std::vector<CModelSkeleton*>& lineage = model->m_skel->m_lineage;
    // One part without content, or one invalid skeleton in the lineage, and nothing is combined;
    // `results` then isn't written here.
    if (model->m_skel->IsValid() &&
        std::all_of(parts.begin(), parts.end(), [](const CModelGeometry* part) { return part->GetPartCount(); }) &&
        std::all_of(lineage.begin(), lineage.end(), [](const CModelSkeleton* sub) { return sub->IsValid(); }))
        ModelCombine(model->m_geom, parts, model->m_skel, model->m_blitTexs, results);
    model->m_geom->m_missingFile = 0;
    for (CModelGeometry* part : parts) {
        // With several files missing the last one is remembered: 0, 12, 30 leaves 30.
        if (part->m_missingFile) model->m_geom->m_missingFile = part->m_missingFile;
        ModelDataRelease(part);
    }
}

// The children stay where the new skeleton has a point with the same id; the others are free.
static void MoveChildren(CModel* model, const std::vector<u32>& oldIds) {
    // `oldIds` has to match the old points by index. After the swap `old` holds the children and
    // the model has bare points.
    std::vector<MdlActionPoint> old = MakeActionPoints(*model->m_skel);
    old.swap(model->m_actionPoints);
    const std::vector<MdlFileActionPoint>& points = model->m_skel->m_actionPoints;
    for (u32 i = 0; i < old.size(); ++i) {
        const auto found = std::find_if(points.begin(), points.end(), [&](const auto& p) { return p.id == oldIds[i]; });
        if (oldIds[i] && found != points.end()) {
            MdlActionPoint& point = model->m_actionPoints[found - points.begin()];
            // Two old points with the same id find the same new one: once it has children, those
            // of the second are unlinked. An id of 0 matches nothing.
            if (point.children.empty()) {
                point = std::move(old[i]);
                point.enabled = true;
                continue;
            }
        }
        while (!old[i].children.empty())
            ModelUnlinkChild(model, &old[i], old[i].children.back());
    }
}

void ModelSetGeometryFiles(HModel model, std::span<const char16_t* const> fileNames, u32* results) {
    CModel* ptr = ModelFromHandle(model);
    const u32 geomCount = static_cast<u32>(fileNames.size());
    ASSERT(geomCount);
    ASSERT(ptr->m_skel->m_skeletonFlags & MODEL_SKELETON_FLAG_COMPOSITED || !ptr->m_skel->IsValid());
    ReleaseMaterials(ptr);
    HandleCloseSafe(ptr->m_grModel);
    ptr->m_grModel = {};
    ModelCloseEffects(ptr);

    // Copied before the skeleton is refreshed, as MoveChildren needs the ids that the children
    // were linked by.
    std::vector<u32> oldIds;
    for (const MdlFileActionPoint& point : ptr->m_skel->m_actionPoints)
        oldIds.push_back(point.id);
    // Set aside, since their bones belong to the old skeleton. At the end they are added again by
    // sequence, weight and flags, without the old bone and time.
    std::vector<MdlDeformerEntry> deformers;
    deformers.swap(ptr->m_deformers);
    ModelSkeletonRefreshClone(ptr->m_skel);
    ModelGeometryReset(ptr->m_geom);
    if (ptr->m_flags & MODEL_CREATE_OWN_TEXTURES) ptr->m_geom->m_geometryFlags |= MODEL_GEOMETRY_FLAG_COMPOSITED;

    // Gives Combine room for one result per file when the caller wants none.
    std::vector<u32> scratch(geomCount);
    Combine(ptr, fileNames, results ? results : scratch.data());
    MoveChildren(ptr, oldIds);
    if (ptr->m_flags2 & MODEL_FLAG2_FADING_IN) ptr->m_flags &= ~MODEL_CREATE_SHOW_AT_ONCE;
    ModelBuild(ptr);
    if (ptr->m_flags & MODEL_FLAG_LOADED) ModelApplyEffects(ptr);
    ModelSetRenderGroup(model, GR_MODEL_COMPOSITE);
    for (const MdlDeformerEntry& entry : deformers)
        ModelAddDeformer(ptr, entry.slot.sequence, 0, entry.weight, entry.slot.flags);
    ptr->m_flags |= MODEL_FLAG_DIRTY | (ptr->m_opacity != 255 ? MODEL_FLAG_COLORS_DIRTY : 0u);
}

void ModelSetGeometryFileIds(HModel model, std::span<const u32> fileIds, u32* results) {
    // Sized once: `pointers` refers into these arrays, and growing the vector would move them.
    std::vector<std::array<char16_t, FILE_ID_MAX_PATH>> names(fileIds.size());
    std::vector<const char16_t*> pointers;
    for (u32 i = 0; i < fileIds.size(); ++i) {
        FileIdToPath(fileIds[i], names[i].data());
        pointers.push_back(names[i].data());
    }
    ModelSetGeometryFiles(model, pointers, results);
}
