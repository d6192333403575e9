/*
 * Sets the animated looks of a model: submodel colours, material constants and the visibility of
 * its parts. ModelAnimateLooks evaluates the tracks at the time of the main sequence or of a
 * free-running clock and passes the results to the graphics model. Submodels are numbered by kind,
 * meshes first, then clouds, cloths and lightning, and the index arithmetic here depends on that
 * order. Flags on the model let colours and constants be skipped when nothing can have changed,
 * while m_visibility remembers the last state of each track so that only changes are passed on.
 */
#include <algorithm>

#include "Model/MdlAnim.h"
#include "Model/MdlPose.h"
#include "Model/MdlTex.h"

namespace {

// Each track has a bit in a 32-bit mask, and the five bits by which a track names another reach no
// further than 31.
constexpr u32 MAX_VIS_TRACKS = 32;

u32 FirstCloth(const CModel* model) {
    // With 3 meshes and 2 clouds the first cloth is submodel 5.
    return static_cast<u32>(model->m_geom->m_meshes.size() + model->m_geom->m_sClouds.size());
}

// ---- Colours ----

void AnimateColors(CModel* model) {
    if (!(model->m_flags & (MODEL_FLAG_COLORS_DIRTY | MODEL_FLAG_COLORS_ANIMATED))) return;
    const bool isDirty = model->m_flags & MODEL_FLAG_COLORS_DIRTY;
    // Cleared even if the model is opaque only and returns below, so whoever ends that state has
    // to set the flag again to get the colours.
    model->m_flags &= ~MODEL_FLAG_COLORS_DIRTY;
    if (model->m_flags & MODEL_FLAG_OPAQUE_ONLY) return;
    const CModelGeometry& geometry = *model->m_geom;
    const auto& tracks = ModelGetAnimationSet(model->m_skel, model->m_main.sequence)->m_data->colorTracks;
    const f32 opacity = static_cast<f32>(model->m_opacity) / 255;
    const GrColor baseColor = ModelGetBaseColor(model);
    const u32 firstCloth = FirstCloth(model), firstLightning = firstCloth + static_cast<u32>(geometry.m_cloths.size());
    const u32 count = firstLightning + static_cast<u32>(geometry.m_lightningSystems.size());  // streaks have none
    for (u32 i = 0; i < count; ++i) {
        const u32 mtlIndex = geometry.m_submodelMtls[i];
        const MdlMtlColor mtl = ModelGetMtlColor(geometry, mtlIndex);
        // Clouds and lightning. With 3 meshes, 2 clouds, 1 cloth and 1 lightning system these are
        // 3, 4 and 6, but not 5.
        const bool isEffect = (i >= geometry.m_meshes.size() && i < firstCloth) || i >= firstLightning;
        const bool usesProgram =
            mtlIndex < geometry.m_layeredMtls.mtls.size() && geometry.m_layeredMtls.mtls[mtlIndex].pixelShaderId;
        if (!mtl.track || usesProgram || (isEffect && mtl.flags2 & MODEL_MTL2_RAMP)) {
            // The base colour doesn't depend on the time, so it is set only after a change.
            if (isDirty) GrModelSetSubmodelColor(model->m_grModel, i, baseColor);
            continue;
        }
        GrColor color = GrColorMake(255, 255, 255, static_cast<u32>(255 * opacity));
        // Track numbers count from 1, as 0 means none. A number beyond the tracks of this
        // animation set leaves white with the model's opacity.
        if (mtl.track <= tracks.size()) {
            const TMdlTrack<GrColor>& track = tracks[mtl.track - 1];
            const i32 time = MdlGetTrackTime(model, track.times, mtl.flags2 & MODEL_MTL2_FOLLOW_SEQUENCE);
            color = MdlEvaluateColor(track, time, opacity);
        }
        GrModelSetSubmodelColor(model->m_grModel, i, color);
    }
}

// ---- Material constants ----

template <class V>
auto EvaluateConst(const CModel* model, const std::vector<TMdlTrack<V>>& tracks, const MdlMtlConst& constant) {
    // The number counts from 1; GetConstValue has already dealt with 0.
    const TMdlTrack<V>& track = tracks[constant.track - 1];
    const i32 time = MdlGetTrackTime(model, track.times, constant.flags & MODEL_CONST_FOLLOW_SEQUENCE);
    if constexpr (std::is_same_v<V, GrColor>) {
        const GrColor color = MdlEvaluateColor(track, time, 1);
        const auto channel = [&](u32 shift) { return static_cast<f32>(color >> shift & 0xFF) / 255; };
        // The colour has alpha in its top byte and blue in its lowest: 0x80FF0000 becomes {1, 0,
        // 0, 0.502}.
        return Coord4f{channel(16), channel(8), channel(0), channel(24)};
    } else {
        return MdlEvaluate(track.times, track.values, time);
    }
}

Coord4f GetConstValue(const CModel* model, const MdlMtlConst& constant) {
    const MdlSkeletonData& data = *model->m_skel->m_data;
    if (!constant.track) return {};
    // Two flags choose among four lists of tracks: scalar or vector, bytes or floats. A scalar
    // fills all four components.
    if (!(constant.flags & MODEL_CONST_SCALAR))
        return constant.flags & MODEL_CONST_BYTES ? EvaluateConst(model, data.colorTracks, constant)
                                                  : EvaluateConst(model, data.constVectorTracks, constant);
    const f32 value = constant.flags & MODEL_CONST_BYTES ? EvaluateConst(model, data.constByteTracks, constant)
                                                         : EvaluateConst(model, data.constFloatTracks, constant);
    return {value, value, value, value};
}

void AnimateParams(const CModel* model) {
    if (!(model->m_flags & MODEL_FLAG_PARAMS_ANIMATED)) return;
    const CModelGeometry& geometry = *model->m_geom;
    // Static to keep its memory from call to call. Each constant is evaluated once and has the
    // same index here as in consts, however many submodels use it.
    static std::vector<Coord4f> s_values;
    s_values.clear();
    for (const MdlMtlConst& constant : geometry.m_binaryMtls.consts)
        s_values.push_back(GetConstValue(model, constant));
    if (s_values.empty()) return;
    const MdlMtls& mtls = *ModelGetShownMtls(model);
    for (u32 i = 0; i < geometry.m_submodelMtls.size(); ++i) {
        // The range, without its end, selects entries of animatedConsts, which in turn are indices
        // into consts.
        const MdlConstRange range = mtls.constRanges[geometry.m_submodelMtls[i]];
        for (u32 index = range.first; index < range.end; ++index) {
            const u32 constant = mtls.animatedConsts[index];
            GrModelSetSubmodelParam(model->m_grModel, i, geometry.m_binaryMtls.consts[constant].constant,
                                    s_values[constant]);
        }
    }
}

// ---- Visibility ----

void Show(CModel* model, const MdlFileVisObject& object, bool isVisible) {
    switch (object.type) {
        case MODEL_VIS_SUBMODEL:
        case MODEL_VIS_SUBMODEL_2:
            return ModelHideSubmodel(model, object.index, MODEL_HIDDEN_BY_TRACK, !isVisible);
        case MODEL_VIS_LIGHT:
            return (isVisible ? GrLightEnable : GrLightDisable)(model->m_lights[object.index]);
        case MODEL_VIS_CLOUD:
            model->m_clouds[object.index].enabled = isVisible;
            return;
        case MODEL_VIS_ACTION_POINT:
            if (object.index < model->m_actionPoints.size()) model->m_actionPoints[object.index].enabled = isVisible;
            return;
        case MODEL_VIS_CLOTH:
            // The object counts cloths from 0, the graphics model counts submodels.
            return ModelHideSubmodel(model, FirstCloth(model) + object.index, MODEL_HIDDEN_BY_TRACK, !isVisible);
        default:
            ASSERT_SWITCH(object.type);
    }
}

void AnimateVisibility(CModel* model) {
    const auto& lists = model->m_geom->m_visObjectLists;
    const auto& tracks = ModelGetAnimationSet(model->m_skel, model->m_main.sequence)->m_data->visTracks;
    const u32 count = static_cast<u32>(std::min({tracks.size(), lists.size(), std::size_t{MAX_VIS_TRACKS}}));
    for (u32 i = 0; i < count; ++i) {
        bool isOn = true;
        // Follows the chain of tracks until one is off. If 0 names 2 and 2 names itself, track 0
        // is on only while both are. The limit on steps ends a ring, and a number beyond count
        // ends the chain.
        for (u32 each = i, steps = 0; isOn && each < count && steps < count; ++steps) {
            const MdlVisTrack& track = tracks[each];
            // Each step flips the state: a track that starts at 1 is on after 0 steps, off after 1
            // and on after 2. A track without times is off.
            isOn = !track.times.empty() && (MdlCountSteps(track.times, model->m_main.time) & 1) != track.initialState;
            each = track.flags & 0x1F;  // another track that must be on, too, or the same
        }
        // The bit must match what Show did last, or a change would be missed.
        if (isOn == (model->m_visibility >> i & 1)) continue;
        model->m_visibility ^= 1u << i;
        for (const MdlFileVisObject& object : lists[i])
            Show(model, object, isOn);
    }
}

}  // namespace

i32 MdlGetTrackTime(const CModel* model, std::span<const i32> times, bool followsSequence) {
    if (followsSequence) return model->m_main.time;
    // Taken in 64 bits, as the difference may not fit in 32. With times from 0 to 1000 a clock of
    // 2300 gives 300; a track without length gives 0.
    const i64 length = times.empty() ? 0 : i64{times.back()} - times.front();
    return length > 0 ? static_cast<i32>(static_cast<u32>(ModelGetClock()) % length) : 0;
}

MdlMtlColor ModelGetMtlColor(const CModelGeometry& geometry, u32 materialIndex) {
    // Material indices run through the layered ones first: with 4 of those, index 6 is binary
    // material 2.
    const std::size_t layeredCount = geometry.m_layeredMtls.mtls.size();
    if (materialIndex < layeredCount) {
        const MdlLayeredMtl& mtl = geometry.m_layeredMtls.mtls[materialIndex];
        return {mtl.flags2, mtl.colorTrack};
    }
    const MdlBinaryMtl& mtl = geometry.m_binaryMtls.mtls[materialIndex - layeredCount];
    return {mtl.flags2, mtl.colorTrack};
}

void ModelHideSubmodel(CModel* model, u32 index, EModelHidden reason, bool isHidden) {
    u8& reasons = model->m_hidden[index];
    // Each reason has its own bit, and the submodel shows only when none is left. A track that
    // turns on can't reveal what something else hides.
    reasons = isHidden ? reasons | reason : reasons & ~reason;
    GrModelShowSubmodel(model->m_grModel, index, !reasons);
    if (model->m_grEffectModel && model->m_flags & MODEL_FLAG_POSE_EFFECT_MODEL)
        GrModelShowSubmodel(model->m_grEffectModel, index, !reasons);
}

void ModelAnimateLooks(CModel* model) {
    AnimateColors(model);
    AnimateParams(model);
    AnimateVisibility(model);
}
