/*
 * Creates the renderer's objects for the effects in a model's geometry and drives them frame by
 * frame. ModelBuildEffects appends handles in the order of the file records, and the later
 * functions rely on that, pairing handle and record by index. In a frame ModelPlaceEffects comes
 * first: it places the cloud emitters and leaves the velocities of the streaks in m_streakEnds,
 * which ModelUpdateEffects then uses while it advances the simulations. ModelCloseEffects releases
 * the handles and empties the lists. The wind is one value shared by all models.
 */
#include "Model/MdlEffect.h"

#include <algorithm>

#include "Base/Log.h"
#include "Graphics/GrCloth.h"
#include "Graphics/GrCloud.h"
#include "Graphics/GrLightning.h"
#include "Graphics/GrStreak.h"
#include "Graphics/GrTransform.h"
#include "Model/MdlAnim.h"
#include "Model/MdlPose.h"

namespace {

// 500 ticks are 0.005 seconds, so a cloud takes at most about 200 steps a second.
constexpr i32 MIN_CLOUD_TICKS = 500;  // particles move no more often
constexpr f32 GRAVITY = 980;          // of cloth

Coord3f s_wind;

GrRange ToRange(const f32 (&values)[2]) {
    return {values[0], values[1]};
}

f32 ToSeconds(i32 ticks) {
    return static_cast<f32>(ticks) * MODEL_SECONDS_PER_TICK;
}

std::vector<f32> ToSeconds(const std::vector<i32>& times) {
    std::vector<f32> seconds;
    for (i32 time : times)
        seconds.push_back(ToSeconds(time));
    return seconds;
}

// The slot behind all transforms is never set, so it stays the identity.
u32 TransformSlot(const CModelGeometry& geometry, i32 transform) {
    // With 12 transforms, -1 gives slot 12 and 3 gives slot 3.
    return transform < 0 ? geometry.m_transformCount : static_cast<u32>(transform);
}

GrMatrix GetTransform(const CModel* model, i32 transform) {
    if (transform < 0) return GR_MATRIX_IDENTITY;
    // Asks for one matrix more than the index and takes the last: for transform 2 these are three
    // matrices.
    return GrModelWriteTransforms(model->m_grModel, static_cast<u32>(transform) + 1).back();
}

// The colours of a material that follow the age of a particle or bolt; null: none.
const TMdlTrack<GrColor>* GetRamp(const CModel* model, u32 materialIndex) {
    const MdlMtlColor color = ModelGetMtlColor(*model->m_geom, materialIndex);
    const auto& tracks = model->m_skel->m_data->colorTracks;
    // Tracks count from 1 and 0 means none, hence the subtraction. An empty track counts as none
    // too, so callers never pass on a ramp without keys.
    if (!(color.flags2 & MODEL_MTL2_RAMP) || !color.track || tracks[color.track - 1].times.empty()) return nullptr;
    return &tracks[color.track - 1];
}

// ---- Building ----

u32 ConvertEmitterKind(u32 kind) {
    // Indexed by the kind in the file, 0 to 4. Any greater kind becomes a sphere.
    static constexpr u8 s_shapes[] = {GR_CLOUD_SHAPE_RING, GR_CLOUD_SHAPE_LINE, GR_CLOUD_SHAPE_MODEL,
                                      GR_CLOUD_SHAPE_SPHERE, GR_CLOUD_SHAPE_RECT};
    return kind < arrsize(s_shapes) ? s_shapes[kind] : u32{GR_CLOUD_SHAPE_SPHERE};
}

// The track is found by its id, not by its place in the list. If it is missing or empty, the cloud
// simply stays without a scale ramp and a throttled message is logged.
void SetScaleRamp(const CModel* model, HGrCloud cloud, u32 trackId) {
    if (!trackId) return;
    const auto& tracks = model->m_skel->m_data->floatTracks;
    const auto track = std::find_if(tracks.begin(), tracks.end(), [&](const auto& t) { return t.id == trackId; });
    if (track == tracks.end() || track->times.empty()) {
        LogMsgThrottled(LOG_ERROR, __FILE__, __LINE__, "%S: missing cloud scale anim",
                        FileGetDisplayName(model->m_skel->m_name.c_str()).c_str());
        return;
    }
    const std::vector<f32> times = ToSeconds(track->times);
    GrCloudSetScaleRamp(cloud, static_cast<u32>(times.size()), times.data(), track->values.data());
}

void BuildClouds(CModel* model) {
    const CModelGeometry& geometry = *model->m_geom;
    // Each cloud owns the next keyCount keys of the shared arrays. With counts 2, 0 and 3 the
    // clouds start at 0, 2 and 2, so the sum must advance for every cloud, even for one without
    // keys.
    u32 firstKey = 0;
    for (const MdlFileCloud& record : geometry.m_sClouds) {
        const HGrCloud cloud =
            GrCloudCreate(TransformSlot(geometry, record.transform), record.scale, record.force, record.acceleration,
                          record.drag, ToRange(record.particleLifetime), 0, {}, record.cloudFlags);
        model->m_clouds.push_back({true, cloud});
        SetScaleRamp(model, cloud, record.scaleTrackId);
        if (record.keyCount)
            GrCloudSetObstacles(cloud, record.keyCount, geometry.m_cloudPlanes.data() + firstKey,
                                geometry.m_cloudTypes.data() + firstKey, geometry.m_cloudDrags.data() + firstKey);
        firstKey += record.keyCount;
        if (record.flipbookCellX)
            GrCloudSetFlipbook(cloud, record.flipbookCellX, record.flipbookCellY, record.flipbookStart,
                               record.flipbookCount, record.flipbookFps);
        if (const TMdlTrack<GrColor>* ramp = GetRamp(model, record.materialIndex)) {
            const std::vector<f32> times = ToSeconds(ramp->times);
            GrCloudSetColorRamp(cloud, static_cast<u32>(times.size()), times.data(), ramp->values.data());
        }
    }
    // Needs all clouds to exist, since an emitter names its cloud by index. No handle comes back:
    // later calls address an emitter by its ordinal within the cloud, so the order of adding
    // matters.
    for (u32 i = 0; i < geometry.m_emitters.size(); ++i) {
        const MdlFileEmitter& e = geometry.m_emitters[i];
        GrCloudAddEmitter(model->m_clouds[geometry.m_emitterClouds[i]].cloud, ConvertEmitterKind(e.kind), e.period,
                          ToRange(e.shapeSize), e.velocity, ToRange(e.inheritVelocity), ToRange(e.radialSpeed),
                          ToRange(e.randomSpeed), ToRange(e.particleMass));
    }
}

HGrCloth BuildCloth(const MdlCloth& cloth) {
    const MdlFileCloth& header = cloth.header;
    // The renderer has its own bit for this, so the flag is translated, while MODEL_CLOTH_FLAG_1
    // is handed on with the same value.
    const bool lockAll = header.clothFlags & MODEL_CLOTH_LOCK_ALL;
    const HGrCloth handle = GrClothCreate(
        header.texCoordSets, header.vertexCount, cloth.vertices.data(), static_cast<u32>(cloth.indices.size()),
        cloth.indices.data(), header.lockCount, cloth.lockWords.data(), static_cast<u32>(cloth.groupSizes.size()),
        cloth.groupSizes.data(), static_cast<u32>(cloth.transforms.size()), cloth.transforms.data(),
        (header.clothFlags & MODEL_CLOTH_FLAG_1) | (lockAll ? GR_CLOTH_LOCK_ALL : 0u));
    // The renderer's list number also indexes the arrays of the cloth, so its two values must
    // match the order of the edge lists there.
    const auto setEdges = [&](EGrClothEdges list) {
        GrClothSetEdges(handle, list, static_cast<u32>(cloth.edgeLengths[list].size()), cloth.edges[list].data(),
                        cloth.edgeLengths[list].data());
    };
    setEdges(GR_CLOTH_EDGES_FULL);
    // The flag is a negative one: a cloth has a reduced level unless it is set. Without that level
    // the second edge list is not handed over either.
    if (!(header.clothFlags & MODEL_CLOTH_NO_REDUCED_LEVEL)) {
        GrClothSetReducedLevel(handle, header.firstSoftVertex, static_cast<u32>(cloth.reducedIndices.size()),
                               cloth.reducedIndices.data(), cloth.barycentric.data(),
                               cloth.barycentricVertIndex.data());
        setEdges(GR_CLOTH_EDGES_REDUCED);
    }
    for (const MdlFileClothConstraint& constraint : cloth.constraints)
        GrClothAddConstraint(handle, constraint.kind, constraint.transform, constraint.point, constraint.shape);
    // Soft locks are used only when every vertex has a lock word; otherwise they are ignored.
    if (!cloth.softLocks.empty() && lockAll)
        GrClothSetSoftLocks(handle, static_cast<u32>(cloth.softLocks.size()), cloth.softLocks.data());
    return handle;
}

void BuildLightnings(CModel* model) {
    const CModelGeometry& geometry = *model->m_geom;
    // Both run on across all systems, because each system owns the next sources and targets. If
    // the first system has 2 sources, the second starts at source 2.
    u32 source = 0, target = 0;
    for (const MdlFileLightningSystem& record : geometry.m_lightningSystems) {
        // Drawn with the identity slot behind all transforms, so the end points can be given
        // without conversion, unlike those of streaks.
        const HGrLightning lightning =
            GrLightningCreate(geometry.m_transformCount, ToRange(record.lifetime), record.restrikeRate,
                              record.segmentCount, record.scrollRate, record.textureLength, record.halfWidth,
                              record.jitter, record.flags & MODEL_LIGHTNING_BOLT_PHASE ? GR_LIGHTNING_BOLT_PHASE : 0u);
        model->m_iLightnings.push_back(lightning);
        for (u32 i = 0; i < record.sourceCount; ++i) {
            const MdlFileLightningSource& s = geometry.m_lightningSources[source++];
            // The point here, like that of the targets below, is only a start value:
            // UpdateLightnings sets both anew in each update.
            GrLightningAddSource(lightning, s.shape, s.period, ToRange(s.range), {-100, 0, 0}, s.targetMask);
        }
        for (u32 i = 0; i < record.targetCount; ++i) {
            const MdlFileLightningTarget& t = geometry.m_lightningTargets[target++];
            GrLightningAddTarget(lightning, t.shape, ToRange(t.range), {100, 0, 0});
        }
        if (const TMdlTrack<GrColor>* ramp = GetRamp(model, record.materialIndex)) {
            const std::vector<f32> times = ToSeconds(ramp->times);
            GrLightningSetColorRamp(lightning, static_cast<u32>(times.size()), times.data(), ramp->values.data());
        }
    }
}

// Systems come first, since every streak looks up its system by index in m_streaks.
void BuildStreaks(CModel* model) {
    const CModelGeometry& geometry = *model->m_geom;
    for (const MdlFileStreakSystem& record : geometry.m_streakSystems)
        model->m_streaks.push_back(GrStreakCreate(TransformSlot(geometry, record.transform)));
    for (const MdlFileStreak& record : geometry.m_streaks) {
        const u32 emitter = GrStreakAddEmitter(model->m_streaks[record.system], record.lifeTime, record.period,
                                               record.textureScale, record.flags & MODEL_STREAK_RENDERER_MASK);
        // Keeps the emitter number that the renderer gave out, at the same index as the streak
        // record. Both velocities stay zero until ModelPlaceEffects sets them.
        model->m_streakEnds.push_back(
            {emitter, MdlFindTrack(model->m_skel->m_data->colorTracks, record.colorTrackId), {}, {}});
    }
}

void BuildLights(CModel* model) {
    for (const MdlFileLight& record : model->m_geom->m_lights) {
        // Every type but the directional one becomes an omni light.
        const HGrLight light =
            GrLightCreate(record.type == MODEL_LIGHT_DIRECTIONAL ? GR_LIGHT_DIRECTIONAL : GR_LIGHT_OMNI,
                          {record.red, record.green, record.blue}, record.intensity);
        // An end of 0 means that the light has no range, and a directional light never gets one.
        if (record.rangeEnd && record.type != MODEL_LIGHT_DIRECTIONAL)
            GrLightSetRange(light, record.rangeStart, record.rangeEnd);
        model->m_lights.push_back(light);
    }
}

// Clearing the list keeps a second call from closing the same handles again.
template <class T>
void CloseAll(std::vector<T>* handles) {
    for (T handle : *handles)
        HandleClose(handle);
    handles->clear();
}

// ---- Each frame ----

Coord3f GetPoint(const CModel* model, u32 index) {
    // A point whose x is not finite has not been placed. Such a point, and an index beyond the
    // list, falls back to the position of the model.
    const bool isPlaced =
        index < model->m_actionPoints.size() && std::isfinite(model->m_actionPoints[index].position.x);
    return isPlaced ? model->m_actionPoints[index].position : model->m_position;
}

bool IsPointEnabled(const CModel* model, u32 index) {
    // A point that does not exist counts as enabled, so its effect still runs, at the position
    // that GetPoint falls back to.
    return index >= model->m_actionPoints.size() || model->m_actionPoints[index].enabled;
}

void UpdateClouds(CModel* model, i32 ticks) {
    const CModelGeometry& geometry = *model->m_geom;
    if (model->m_clouds.empty()) return;
    // Short steps are saved up: updates of 200 ticks each give 200, 400 and 600, and only the
    // third moves the particles, by all 600 ticks at once.
    model->m_cloudTicks += ticks;
    if (model->m_cloudTicks < MIN_CLOUD_TICKS) {
        // Nothing was simulated, so whether particles live is not known yet. The model stays
        // marked as busy until a real step decides.
        model->m_flags |= MODEL_FLAG_PARTICLES;
        return;
    }
    bool isAlive = false, enabled[256];
    for (u32 i = 0; i < model->m_clouds.size(); ++i) {
        // Emitters of all clouds share one list, so it is searched for those of this cloud, and
        // each writes to the place of its ordinal. The array is reused for the next cloud, which
        // overwrites the places it needs.
        for (u32 emitter = 0; emitter < geometry.m_emitters.size(); ++emitter)
            if (geometry.m_emitterClouds[emitter] == i)
                enabled[geometry.m_emitterOrdinals[emitter]] =
                    model->m_clouds[i].enabled && IsPointEnabled(model, geometry.m_emitters[emitter].sortKey & 0xFF);
        // The |= has to stay: a short-circuiting || would skip the update of every cloud after the
        // first living one.
        isAlive |= GrCloudUpdate(model->m_clouds[i].cloud, ToSeconds(model->m_cloudTicks), &s_wind,
                                 std::span<const bool>(enabled, geometry.m_sClouds[i].emitterCount));
    }
    model->m_cloudTicks = 0;
    // Cleared only when no cloud has living particles.
    model->m_flags = (model->m_flags & ~MODEL_FLAG_PARTICLES) | (isAlive ? MODEL_FLAG_PARTICLES : 0u);
}

void UpdateCloths(CModel* model, i32 ticks, bool mayChangeDetail) {
    if (model->m_iCloths.empty()) return;
    // Bit 0 of m_flags2 asks for full detail; while it is clear the cloths run on their reduced
    // level.
    const bool isCoarse = !(model->m_flags2 & 1);
    const bool wasCoarse = model->m_flags2 & MODEL_FLAG2_CLOTH_LOW_DETAIL;
    // The switch waits until the caller allows it. All cloths of the model then change together,
    // as there is one flag for the whole model.
    const bool changes = mayChangeDetail && isCoarse != wasCoarse;
    for (u32 i = 0; i < model->m_iCloths.size(); ++i) {
        const MdlFileCloth& header = model->m_geom->m_cloths[i].header;
        if (changes) GrClothSetLowDetail(model->m_iCloths[i], isCoarse);
        // A heavier cloth yields less to the wind: with mass 2 the wind counts half, and the part
        // along z is 1960.
        const Coord3f force = s_wind * (1 / header.mass) + Coord3f{0, 0, GRAVITY * header.mass};
        // Cloths are numbered behind the meshes and clouds in the renderer's model: with 5 meshes
        // and 2 clouds, cloth 1 has number 8.
        GrClothSimulate(model->m_iCloths[i], ToSeconds(ticks), header.rigidness, model->m_grModel,
                        static_cast<u32>(model->m_geom->m_meshes.size() + model->m_clouds.size()) + i, force,
                        header.mass);
    }
    // Flipping is enough, because the wanted state is known to differ from the flag here. It waits
    // for the end of the loop so that every cloth has been switched.
    if (changes) model->m_flags2 ^= MODEL_FLAG2_CLOTH_LOW_DETAIL;
}

void UpdateLightnings(const CModel* model, i32 ticks) {
    const CModelGeometry& geometry = *model->m_geom;
    const auto getParam = [&](u32 param) {
        const Coord4f& point = model->m_params[param];
        return Coord3f{point.x, point.y, point.z};
    };
    const Coord3f from = getParam(MODEL_PARAM_FROM), to = getParam(MODEL_PARAM_TO);
    // Counted on across the systems exactly as in BuildLightnings, so both loops must step through
    // every source and target, disabled ones included.
    u32 source = 0, target = 0;
    for (u32 i = 0; i < model->m_iLightnings.size(); ++i) {
        const HGrLightning lightning = model->m_iLightnings[i];
        const u32 flags = geometry.m_lightningSystems[i].flags;
        const bool runsBetweenPoints = flags & MODEL_LIGHTNING_BETWEEN_POINTS;
        u32 sourceMask = 0, targetMask = 0;
        for (u32 j = 0; j < geometry.m_lightningSystems[i].sourceCount; ++j) {
            const MdlFileLightningSource& s = geometry.m_lightningSources[source++];
            // Bit j stands for source j of this system: with three sources and the second one
            // disabled the mask is 5. A disabled source still gets its position below.
            if (IsPointEnabled(model, s.actionPoint)) sourceMask |= 1u << j;
            GrLightningSetSource(lightning, j, s.shape, s.period, ToRange(s.range),
                                 runsBetweenPoints ? from : GetPoint(model, s.actionPoint), s.targetMask);
        }
        for (u32 j = 0; j < geometry.m_lightningSystems[i].targetCount; ++j) {
            const MdlFileLightningTarget& t = geometry.m_lightningTargets[target++];
            if (IsPointEnabled(model, t.actionPoint)) targetMask |= 1u << j;
            // Between points, all sources sit at the one parameter and all targets at the other,
            // whatever their action points are.
            Coord3f point = runsBetweenPoints ? to : GetPoint(model, t.actionPoint);
            // Takes only the height from the parameter; x and y stay those of the target.
            if (flags & MODEL_LIGHTNING_TARGET_HEIGHT) point.z = to.z;
            GrLightningSetTarget(lightning, j, t.shape, ToRange(t.range), point);
        }
        // Comes after the loops, so that the step already uses the ends and masks of this frame.
        GrLightningUpdate(lightning, ToSeconds(ticks), sourceMask, targetMask);
    }
}

void UpdateStreaks(const CModel* model, i32 ticks) {
    const CModelGeometry& geometry = *model->m_geom;
    const auto& colorTracks = model->m_skel->m_data->colorTracks;
    for (u32 i = 0; i < geometry.m_streaks.size(); ++i) {
        const MdlFileStreak& record = geometry.m_streaks[i];
        const MdlStreakEnds& ends = model->m_streakEnds[i];
        const HGrStreak streak = model->m_streaks[record.system];
        // Streaks live in the space of their system's transform. Points are brought there in full,
        // velocities are only rotated, since a shift must not change a direction.
        const GrMatrix toLocal =
            GrMatrixInverse(GetTransform(model, geometry.m_streakSystems[record.system].transform));
        GrStreakUpdateEmitter(streak, ends.emitter, ToSeconds(ticks),
                              GrMatrixTransformPoint(toLocal, GetPoint(model, record.startPoint)),
                              GrMatrixRotateVector(toLocal, ends.startVelocity),
                              GrMatrixTransformPoint(toLocal, GetPoint(model, record.endPoint)),
                              GrMatrixRotateVector(toLocal, ends.endVelocity));
        // Track numbers count from 1; with 0 the emitter's colour is left alone.
        if (!ends.colorTrack) continue;
        const TMdlTrack<GrColor>& track = colorTracks[ends.colorTrack - 1];
        // The flag of the streak decides which clock the colour follows. An opacity of 255 then
        // becomes the factor 1.
        const i32 time = MdlGetTrackTime(model, track.times, record.flags & MODEL_STREAK_FOLLOW_SEQUENCE);
        GrStreakSetEmitterColor(streak, ends.emitter,
                                MdlEvaluateColor(track, time, static_cast<f32>(model->m_opacity) / 255));
    }
    // A system may have several emitters, so its bounds are updated once, after all of them have
    // moved.
    for (HGrStreak streak : model->m_streaks)
        GrStreakUpdateBounds(streak);
}

// Touches only lights that have an animation; the others keep what BuildLights gave them. Time is
// that of the main sequence.
void UpdateLights(const CModel* model) {
    const i32 time = model->m_main.time;
    for (const MdlLightAnim& anim : model->m_geom->m_lightAnims) {
        const MdlFileLight& record = model->m_geom->m_lights[anim.lightId - 1];
        // A property without keys keeps the value of the file record, so a light that animates
        // only its intensity keeps its colour.
        const auto value = [&](const std::vector<i32>& times, const auto& values, auto still) {
            return times.empty() ? still : MdlEvaluate(times, values, time);
        };
        const HGrLight light = model->m_lights[anim.lightId - 1];
        GrLightSetColor(light, value(anim.colorTimes, anim.colors, GrRgb{record.red, record.green, record.blue}),
                        value(anim.intensityTimes, anim.intensities, f32{record.intensity}));
        const f32 rangeEnd = value(anim.rangeEndTimes, anim.rangeEnds, f32{record.rangeEnd});
        // The same rule as in BuildLights. When the animated end reaches 0, the range set last
        // stays in force.
        if (rangeEnd && record.type != MODEL_LIGHT_DIRECTIONAL)
            GrLightSetRange(light, value(anim.rangeStartTimes, anim.rangeStarts, f32{record.rangeStart}), rangeEnd);
    }
}

}  // namespace

// Takes effect at the next update of each model, for clouds and cloths alike.
void ModelSetWind(const Coord3f& wind) {
    s_wind = wind;
}

// Appends to the lists, so they must be empty beforehand. A second call without ModelCloseEffects
// would shift the handles against their records.
void ModelBuildEffects(CModel* model) {
    BuildClouds(model);
    for (const MdlCloth& cloth : model->m_geom->m_cloths)
        model->m_iCloths.push_back(BuildCloth(cloth));
    BuildLightnings(model);
    BuildStreaks(model);
    BuildLights(model);
}

void ModelCloseEffects(CModel* model) {
    for (const MdlCloudRef& cloud : model->m_clouds)
        HandleClose(cloud.cloud);
    model->m_clouds.clear();
    CloseAll(&model->m_iCloths);
    CloseAll(&model->m_iLightnings);
    CloseAll(&model->m_streaks);
    CloseAll(&model->m_lights);
    // The emitter numbers in it belong to the streaks just closed, so it has to go with them
    // before a rebuild.
    model->m_streakEnds.clear();
}

void ModelPlaceEffects(CModel* model, std::span<const GrMatrix> bones) {
    const CModelGeometry& geometry = *model->m_geom;
    for (u32 i = 0; i < geometry.m_emitters.size(); ++i) {
        // Only the low byte is the action point: a key of 0x203 means point 3.
        const u32 point = geometry.m_emitters[i].sortKey & 0xFF;
        // Ends the loop for all later emitters as well, which fits a list ordered by point. The
        // loop over streaks below goes on to the next one instead.
        if (point >= bones.size()) break;
        // As seen from the transform that the cloud is drawn with.
        const u32 cloud = geometry.m_emitterClouds[i];
        const GrMatrix toCloud = GrMatrixInverse(GetTransform(model, geometry.m_sClouds[cloud].transform));
        // The renderer takes the emitter's placement from the current world transform, so the
        // matrix is built on the stack. Push and pop give the caller its own transform back.
        GrTransformPush(GR_TRANSFORM_WORLD);
        GrTransformLoad(GR_TRANSFORM_WORLD, GrMatrixMultiply(toCloud, bones[point]));
        // Applied after the bone's matrix has been loaded, so the offset is measured in the space
        // of the bone.
        GrTransformTranslate(GR_TRANSFORM_WORLD, model->m_skel->m_actionPoints[point].offset);
        GrCloudSetEmitterTransform(model->m_clouds[cloud].cloud, geometry.m_emitterOrdinals[i]);
        GrTransformPop(GR_TRANSFORM_WORLD);
    }
    for (u32 i = 0; i < geometry.m_streaks.size(); ++i) {
        const MdlFileStreak& record = geometry.m_streaks[i];
        if (record.startPoint >= bones.size()) continue;
        const GrMatrix& bone = bones[record.startPoint];
        // Both velocities turn with the bone of the start point, even if the end point hangs on
        // another one. UpdateStreaks later brings them into the space of the system.
        model->m_streakEnds[i].startVelocity = GrMatrixRotateVector(bone, record.startVelocity);
        model->m_streakEnds[i].endVelocity = GrMatrixRotateVector(bone, record.endVelocity);
    }
}

// Expects the action points and streak velocities of the current pose, so it comes after
// ModelPlaceEffects.
void ModelUpdateEffects(CModel* model, i32 ticks, bool mayChangeDetail) {
    UpdateClouds(model, ticks);
    UpdateCloths(model, ticks, mayChangeDetail);
    UpdateLightnings(model, ticks);
    UpdateStreaks(model, ticks);
    UpdateLights(model);
}

// The longest life among the model's own clouds and, by recursion, those of all linked models: own
// clouds with 1.5 and 0.5 and a child with 2 give 2. Without any cloud it is 0. Stopping also
// reaches every child and marks each model on the way.
f32 ModelGetLife(CModel* model, bool stopEmitting) {
    if (stopEmitting) model->m_flags |= MODEL_FLAG_STOP_EMITTING;
    f32 life = 0;
    for (const MdlCloudRef& cloud : model->m_clouds)
        life = std::max(life, stopEmitting ? GrCloudStop(cloud.cloud) : GrCloudGetLife(cloud.cloud));
    for (const MdlActionPoint& point : model->m_actionPoints)
        for (CModel* child : point.children)
            life = std::max(life, ModelGetLife(child, stopEmitting));
    return life;
}

f32 ModelGetParticleLife(HModel model, bool stopEmitting) {
    return ModelGetLife(ModelFromHandle(model), stopEmitting);
}
