#include "Model/MdlAnim.h"

#include <algorithm>
#include <cstring>

#include "Base/Math.h"
#include "Graphics/GrDevice.h"
#include "Model/MdlEffect.h"
#include "Model/MdlImpostor.h"
#include "Model/MdlLink.h"
#include "Model/MdlPose.h"
#include "Model/MdlSeq.h"
#include "Model/MdlTex.h"
#include "Model/MdlView.h"

namespace {

constexpr i32 EXPIRE_TICKS = 1000000;
constexpr i32 FADE_IN_TICKS = 40000;
constexpr u32 DETAIL_FINE = 1, DETAIL_MIDDLE = 2, DETAIL_COARSE = 4;
// Class flags of a skeleton, as a child of another model.
constexpr u32 CLASS_EFFECT_MASK = 0xF2;  // not drawn where effects are hidden
constexpr u32 CLASS_AT_PARENT_POSITION = 0x40, CLASS_AT_PARENT_BASIS = 0x80;

i32 s_clock = 0;
i32 s_sinceExpire = 0;
i32 s_forceHighDetail = 0;
i32 s_suspendImpostors = 0;
ModelList s_unseen;  // what belongs to models whose materials aren't ready

// ---- Detail ----

u32 ChooseDetail(const CModel* model) {
    if (s_forceHighDetail || model->m_flags & MODEL_FLAG_HIGH_DETAIL) return DETAIL_FINE;
    const Coord3f way = model->m_position - ModelGetView().position;
    const MdlExtents& extents = model->m_skel->m_extents[0];
    const f32 size = std::max(2 * extents.radius, extents.top - extents.bottom);
    const f32 metric = MathDot(way, way) * (72 / size);  // as if it had the size of a person
    return metric < 250000 ? DETAIL_FINE : metric < 1562500 ? DETAIL_MIDDLE : DETAIL_COARSE;
}

void SetDetail(CModel* model, u32 detail) {
    if (model->m_flags2 & detail) return;
    const std::vector<MdlMesh>& meshes = model->m_geom->m_meshes;
    for (u32 i = 0; i < meshes.size(); ++i)
        if (meshes[i].isHiddenFar) ModelHideSubmodel(model, i, MODEL_HIDDEN_FAR, detail == DETAIL_COARSE);
    GrModelSetGeosets(model->m_grModel,
                      std::span(model->m_geom->m_geosets).subspan(detail / 2 * meshes.size(), meshes.size()));
    model->m_flags2 = (model->m_flags2 & ~MODEL_FLAG2_DETAIL_MASK) | detail;
    model->m_flags |= MODEL_FLAG_DIRTY;
}

// Hides submodels while `hide` holds, or shows them again.
void Hide(CModel* model, bool hide, u32 hiddenFlag, std::size_t first, std::size_t count) {
    if (hide == static_cast<bool>(model->m_flags2 & hiddenFlag)) return;
    for (std::size_t i = first; i < first + count; ++i)
        ModelHideSubmodel(model, static_cast<u32>(i), MODEL_HIDDEN_BY_CALLER, hide);
    model->m_flags2 ^= hiddenFlag;
}

void UpdateDetail(CModel* model, u32 flags) {
    if (!(model->m_flags & MODEL_FLAG_LOADED)) return;
    if (!(flags & MODEL_ANIMATE_KEEP_DETAIL))
        SetDetail(model, ChooseDetail(model));
    else if (flags & MODEL_ANIMATE_SMALL)
        SetDetail(model, std::max(model->m_flags2 & MODEL_FLAG2_DETAIL_MASK, DETAIL_MIDDLE));
    if (model->m_flags & MODEL_FLAG_STOP_EMITTING) flags |= MODEL_ANIMATE_HIDE_MESHES;
    const std::size_t meshCount = model->m_geom->m_meshes.size();
    Hide(model, flags & MODEL_ANIMATE_HIDE_EFFECTS, MODEL_FLAG2_CLOUDS_HIDDEN, meshCount, model->m_clouds.size());
    Hide(model, flags & MODEL_ANIMATE_HIDE_MESHES, MODEL_FLAG2_MESHES_HIDDEN, 0, meshCount);
}

// ---- What is drawn ----

void AppendSelf(const CModel* model, ModelList* grModels, u32 flags) {
    if (flags & MODEL_ANIMATE_HIDE_SELF) return;
    if (model->m_opacity) grModels->Add(model->m_grModel);
    if (model->m_grEffectModel) grModels->Add(model->m_grEffectModel);
}

bool IsChildShown(const MdlActionPoint& point, const CModel* child) {
    if (child->m_flags & MODEL_FLAG_PLACE_ONLY) return false;
    return point.enabled || child->m_flags & MODEL_FLAG_ALWAYS_SHOWN ||
           child->m_skel->m_skeletonFlags & MODEL_SKELETON_FLAG_COMPOSITED;
}

u32 GetChildFlags(const CModel* child, u32 flags) {
    flags &= ~MODEL_ANIMATE_HIDE_SELF;
    const bool isEffect = child->m_skel->m_classFlags & CLASS_EFFECT_MASK;
    return flags & MODEL_ANIMATE_HIDE_EFFECTS && isEffect ? flags | MODEL_ANIMATE_HIDE_SELF : flags;
}

// The model and its children as they stand.
void Append(const CModel* model, ModelList* grModels, u32 flags) {
    AppendSelf(model, grModels, flags);
    if (!(model->m_flags & MODEL_FLAG_LOADED) || !model->m_childCount) return;
    for (const MdlActionPoint& point : model->m_actionPoints)
        for (const CModel* child : point.children)
            if (IsChildShown(point, child)) Append(child, grModels, GetChildFlags(child, flags));
}

// For a model that isn't posed: it follows its placement, and mostly stands still.
void SetRootTransform(CModel* model, const GrMatrix& world) {
    if (!std::memcmp(&model->m_root, &world, sizeof world)) return;
    model->m_root = world;
    GrModelWriteTransforms(model->m_grModel, 1)[0] = world;
    if (model->m_grEffectModel) GrModelWriteTransforms(model->m_grEffectModel, 1)[0] = world;
}

// ---- The impostor ----

void EndCrossFade(CModel* model) {
    if (model->m_opacity != model->m_targetOpacity) ModelSetCurrentOpacity(model, model->m_targetOpacity);
}

// True when the picture alone is shown.
bool ShowImpostor(CModel* model, ModelList* grModels, u32 flags) {
    const MdlView& view = ModelGetView();
    const Coord3f way = model->m_position - view.position;
    bool handled = false;
    const bool hasPicture =
        ImpostorSelect(model->m_impostor, view.position, model->m_impostorDistanceSq, s_clock, flags, &handled);
    if (!hasPicture || !ImpostorGetFade(model->m_impostor)) {
        if (handled) EndCrossFade(model);
        return false;
    }
    if (!(model->m_flags2 & MODEL_FLAG2_WAS_READY) && !ModelMaterialsReady(model)) return false;
    if (!grModels) return true;

    const HGrModel impostor = ImpostorGetModel(model->m_impostor);
    ASSERT(impostor);
    grModels->Add(impostor);
    ImpostorSetFacing(model->m_impostor, view.facingRows, MathNormalize(Coord2f{way.x, way.y}), model->m_scale);
    if (flags & MODEL_ANIMATE_NO_FADE) return true;
    u32 opacity = 0;
    if (ImpostorFade(model->m_impostor, static_cast<f32>(model->m_targetOpacity), &opacity)) return true;
    ModelSetCurrentOpacity(model, opacity);
    return false;
}

// ---- One step of a model and its children ----

// It appears once its materials are there: at once if they always were, else it fades in.
void UpdateOpacity(CModel* model) {
    if (!(model->m_flags2 & MODEL_FLAG2_WAS_READY)) {
        if (ModelMaterialsReady(model)) {
            model->m_fadeStart = s_clock;
            model->m_flags2 |= MODEL_FLAG2_WAS_READY;
        } else {
            model->m_flags2 |= MODEL_FLAG2_FADING_IN;
            model->m_flags |= MODEL_FLAG_DIRTY;  // ask again
        }
    }
    const u32 target = model->m_targetOpacity;
    if (model->m_fadeStart && model->m_flags2 & MODEL_FLAG2_FADING_IN) {
        const i32 elapsed = s_clock - model->m_fadeStart;
        if (elapsed < FADE_IN_TICKS) {
            ModelSetCurrentOpacity(model, static_cast<u32>(i64{target} * elapsed / FADE_IN_TICKS));
        } else {
            model->m_flags2 &= ~MODEL_FLAG2_FADING_IN;
            ModelSetCurrentOpacity(model, target);
        }
    } else if (!model->m_impostor || ImpostorGetFade(model->m_impostor) == -1) {
        EndCrossFade(model);
    }
}

void Pose(CModel* model, f32 weight, const GrMatrix& world) {
    ModelPose(model, weight, world);
    model->m_flags |= MODEL_FLAG_POSED;
    model->m_flags2 &= ~MODEL_FLAG2_UNSEEN;
}

u32 Animate(CModel* model, i32 ticks, const GrMatrix& world, ModelList* grModels, u32 flags);

GrMatrix GetChildPlacement(const CModel* parent, const CModel* child) {
    if (child->m_skel->m_classFlags & CLASS_AT_PARENT_POSITION) {
        GrMatrix matrix = GR_MATRIX_IDENTITY;
        matrix.m[0][3] = parent->m_position.x;
        matrix.m[1][3] = parent->m_position.y;
        matrix.m[2][3] = parent->m_position.z;
        return matrix;
    }
    if (child->m_skel->m_classFlags & CLASS_AT_PARENT_BASIS) return ModelGetBasis(parent);
    return MdlScale(child->m_parentPlacement, child->m_scale);
}

// True when the child is finished and may go.
bool AnimateChild(CModel* parent, CModel* child, i32 ticks, ModelList* grModels, u32 flags, u32* result) {
    const u32 oldCount = grModels->Count();
    child->m_position = parent->m_position;
    UpdateDetail(child, flags);
    const u32 childResult = Animate(child, ticks, GetChildPlacement(parent, child), grModels, flags);
    if (child->m_flags & MODEL_FLAG_TRANSIENT && !(childResult & MODEL_FLAG_DIRTY) && grModels->Count() == oldCount)
        return true;
    *result |= childResult;
    return false;
}

void AnimateChildren(CModel* model, i32 ticks, ModelList* grModels, u32 flags) {
    if (!model->m_childCount) return;
    u32 result = 0;
    for (MdlActionPoint& point : model->m_actionPoints)
        for (u32 i = 0; i < point.children.size();) {
            CModel* child = point.children[i];
            if (IsChildShown(point, child) &&
                AnimateChild(model, child, ticks, grModels, GetChildFlags(child, flags), &result))
                ModelUnlinkChild(model, &point, child);  // the last one takes its place
            else
                ++i;
        }
    if (result & MODEL_FLAG_BUSY_MASK) model->m_flags |= MODEL_FLAG_DIRTY;
}

// What hangs from it for a moment is over in time, also when nobody sees it.
void PassUnseen(CModel* model, i32 ticks) {
    if (!model->m_childCount) return;
    for (MdlActionPoint& point : model->m_actionPoints)
        for (u32 i = 0; i < point.children.size();) {
            CModel* child = point.children[i];
            child->m_position = model->m_position;
            if (child->m_flags & MODEL_FLAG_TRANSIENT &&
                !(Animate(child, ticks, child->m_parentPlacement, nullptr, 0) & MODEL_FLAG_DIRTY))
                ModelUnlinkChild(model, &point, child);
            else
                ++i;
        }
}

u32 Animate(CModel* model, i32 ticks, const GrMatrix& world, ModelList* grModels, u32 flags) {
    if (model->m_flags & MODEL_FLAG_SOUNDS) ModelUpdateSounds(model);
    if (!(model->m_flags & MODEL_FLAG_LOADED) || !(model->m_flags & (MODEL_FLAG_DIRTY | MODEL_FLAG_ALWAYS_ANIMATED))) {
        if (grModels) {
            SetRootTransform(model, world);
            Append(model, grModels, flags);
        }
        return model->m_flags;
    }
    if (grModels || model->m_flags & MODEL_FLAG_TRANSIENT) model->m_flags &= ~MODEL_FLAG_DIRTY;
    const f32 weight = ModelAdvance(model, ticks);
    if (model->m_flags & MODEL_FLAG_TRANSIENT && !(model->m_flags & MODEL_FLAG_DIRTY)) {
        if (!grModels || !ModelGetLife(model, true)) return model->m_flags;  // nobody waits for particles out of sight
        model->m_flags |= MODEL_FLAG_DIRTY;
    }
    if (!grModels) {
        PassUnseen(model, ticks);
        return model->m_flags;
    }

    UpdateOpacity(model);
    if (model->m_flags2 & MODEL_FLAG2_WAS_READY)
        AppendSelf(model, grModels, flags);
    else
        grModels = &s_unseen;  // who isn't there yet holds nothing in his hands
    Pose(model, weight, world);
    ModelAnimateLooks(model);
    ModelUpdateEffects(model, ticks, !(flags & MODEL_ANIMATE_KEEP_DETAIL));
    AnimateChildren(model, ticks, grModels, flags);
    return model->m_flags;
}

}  // namespace

// ---- Opacity ----

static void ForFollowers(const CModel* model, u32 opacity, void (*set)(CModel*, u32)) {
    for (const MdlActionPoint& point : model->m_actionPoints)
        for (CModel* child : point.children)
            if (child->m_flags & MODEL_FLAG_PARENT_OPACITY) set(child, opacity);
}

void ModelSetTargetOpacity(CModel* model, u32 opacity) {
    opacity &= 0xFF;
    if (!(model->m_flags & MODEL_FLAG_LOADED) || opacity == model->m_targetOpacity) return;
    model->m_targetOpacity = opacity;
    model->m_flags |= MODEL_FLAG_DIRTY | MODEL_FLAG_COLORS_DIRTY;
    ForFollowers(model, opacity, ModelSetTargetOpacity);
}

void ModelSetCurrentOpacity(CModel* model, u32 opacity) {
    if (!(model->m_flags & MODEL_FLAG_LOADED)) return;
    const bool changesSet = (opacity == 255) != (model->m_opacity == 255);
    model->m_opacity = opacity;
    if (changesSet) ModelBindMaterials(model);
    model->m_flags |= MODEL_FLAG_DIRTY | MODEL_FLAG_COLORS_DIRTY;
    ForFollowers(model, opacity, ModelSetCurrentOpacity);
}

void ModelSetOpacity(HModel model, u32 opacity) {
    ModelSetTargetOpacity(ModelFromHandle(model), opacity);
}

GrColor ModelGetBaseColor(const CModel* model) {
    const Coord4f& color = model->m_params[MODEL_PARAM_BASE_COLOR];
    const auto byte = [](f32 value) { return static_cast<u32>(std::clamp(value, 0.0f, 1.0f) * 255); };
    return GrColorMake(byte(color.x), byte(color.y), byte(color.z), model->m_opacity);
}

// ---- Each frame ----

i32 ModelGetClock() {
    return s_clock;
}

void ModelUpdate(f32 seconds) {
    ImpostorUpdate(s_clock);
    const i32 ticks = MdlSecondsToTicks(seconds);
    s_clock = static_cast<i32>(static_cast<u32>(s_clock) + static_cast<u32>(ticks));  // wraps after six hours
    ModelPreloadUpdate();
    s_sinceExpire += ticks;
    if (s_sinceExpire >= EXPIRE_TICKS) {
        s_sinceExpire = 0;
        ModelDataExpire();
    }
    ModelMaterialSetsAge(ticks);
}

u32 ModelAnimate(HModel model, f32 seconds, ModelList* grModels, u32 flags) {
    CModel* ptr = ModelFromHandle(model);
    const i32 ticks = MdlSecondsToTicks(seconds);
    if (ptr->m_flags & MODEL_FLAG_IMPOSTOR && ModelImpostorsEnabled()) {
        if (s_suspendImpostors || !GrDeviceGetMetric({}, GR_METRIC_SHADER_QUALITY)) {  // their pictures need programs
            EndCrossFade(ptr);
        } else if (ShowImpostor(ptr, grModels, flags)) {
            ptr->m_flags2 |= MODEL_FLAG2_UNSEEN;
            PassUnseen(ptr, ticks);
            return 1;
        }
    }
    UpdateDetail(ptr, flags);
    if (!(ptr->m_flags & MODEL_FLAG_BUSY_MASK)) {
        if (grModels) Append(ptr, grModels, flags);
        return 0;
    }
    if (!grModels) ptr->m_flags2 |= MODEL_FLAG2_UNSEEN;
    s_unseen.Truncate(0);
    return Animate(ptr, ticks, ModelGetPlacement(ptr), grModels, flags);
}

void ModelPoseUnseen(CModel* model) {
    if (model->m_flags2 & MODEL_FLAG2_UNSEEN) Pose(model, 0, ModelGetPlacement(model));
}

void ModelForceHighDetail(bool on) {
    s_forceHighDetail += on ? 1 : -1;
}

i32 ModelSuspendImpostors(bool on) {
    const i32 change = on ? 1 : -1;
    s_suspendImpostors += change;
    return change;
}
