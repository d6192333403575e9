#include <cmath>

#include "Graphics/GrTransform.h"
#include "Graphics/Recorder.h"
#include "Model/MdlPose.h"
#include "Model/ModelFiles.h"
#include "Sound/SoundStage.h"

namespace {

constexpr f32 NEAR = 0.01f;

void ExpectNear(const Coord3f& a, const Coord3f& b, f32 tolerance = NEAR) {
    EXPECT_NEAR(a.x, b.x, tolerance);
    EXPECT_NEAR(a.y, b.y, tolerance);
    EXPECT_NEAR(a.z, b.z, tolerance);
}

class Animation : public testing::Test {
protected:
    HModel Make(const StoredModel& model, u32 flags = MODEL_CREATE_SHOW_AT_ONCE) {
        return ModelCreate(m_files.Write(m_nextId++, model).c_str(), {}, flags);
    }
    static ModelList Animate(HModel model, f32 seconds, u32 flags = 0) {
        ModelList list;
        ModelAnimate(model, seconds, &list, flags);
        return list;
    }
    static Coord3f Tip(HModel model) {
        TArray<Coord3f> positions;
        ModelGetActionPoints(model, POST_TIP, &positions, nullptr);
        return positions.IsEmpty() ? Coord3f() : positions[0];
    }
    // Where a transform of the drawn model takes a point.
    static Coord3f Drawn(const CModel* model, u32 transform, const Coord3f& point) {
        GrModelLoadTransform(model->m_grModel, transform);
        return GrMatrixTransformPoint(*GrTransformGetCurrent(GR_TRANSFORM_WORLD), point);
    }
    // The colours of what is drawn of a model.
    std::vector<GrColor> GetColors(const CModel* model) {
        m_device.Clear();
        GrDeviceRender({}, {&model->m_grModel, 1}, GR_RENDER_KEEP_ORDER);
        GrDeviceFlush({});
        std::vector<GrColor> colors;
        for (const auto& draw : m_device.All<DdiCmdDrawGeoset>())
            colors.push_back(draw.color);
        return colors;
    }

    CRecorder m_device;  // that draws nothing
    CModelFiles m_files;
    u32 m_nextId = 10;
};

}  // namespace

TEST(ModelTrack, KeepsItsEndsAndMixesBetweenKeys) {
    const std::vector<i32> times = {0, 100, 200};
    const std::vector<f32> values = {1, 5, 3};
    const struct {
        i32 time;
        f32 value;
    } cases[] = {{-5, 1}, {0, 1}, {25, 2}, {100, 5}, {150, 4}, {200, 3}, {250, 3}};
    for (const auto& [time, value] : cases)
        EXPECT_EQ(MdlEvaluate(times, values, time), value) << time;
    EXPECT_EQ(MdlEvaluate({}, std::span<const f32>(), 5), 0);
    EXPECT_EQ(MdlEvaluate(std::span(times).first(1), std::span(values).first(1), 50), 1);

    const TMdlTrack<GrColor> colors = {1, {0, 100}, {0x00000000, 0xFF804020}};
    EXPECT_EQ(MdlEvaluateColor(colors, 50, 1), 0x7F402010);
    EXPECT_EQ(MdlEvaluateColor(colors, 200, 0.5f), 0x7F804020);
    for (const auto& [time, steps] : {std::pair(-1, 0u), {0, 1u}, {99, 1u}, {100, 2u}, {500, 3u}})
        EXPECT_EQ(MdlCountSteps(times, time), steps);
}

TEST(ModelTrack, RotationsTakeTheShorterWay) {
    const f32 half = std::sqrt(0.5f);
    const Coord4f turned = {0, 0, half, half}, none = {0, 0, 0, 1}, sameAsNone = {0, 0, 0, -1};
    for (const Coord4f& to : {turned, Coord4f{0, 0, -half, -half}}) {
        const Coord4f mixed = MdlBlendRotations(none, to, 0.5f);
        EXPECT_NEAR(std::fabs(mixed.w), std::cos(MATH_PI / 8), 1e-3);
        EXPECT_NEAR(mixed.z / mixed.w, std::tan(MATH_PI / 8), 1e-3);
    }
    EXPECT_NEAR(MdlBlendRotations(none, sameAsNone, 0.5f).w, 1, 1e-3);
    const GrMatrix matrix = MdlRotationMatrix(turned, {1, 2, 3});
    ExpectNear(GrMatrixTransformPoint(matrix, {1, 0, 0}), {1, 1, 3});
}

TEST_F(Animation, BonesFollowTheirKeysAndTheirParents) {
    const ModelHolder post(Make(MakePost()));
    ModelSetPosition(post, {1000, 0, 0}, {1, 0, 0}, {0, 0, -1});  // it looks along x
    ModelSetScale(post, 2);
    ModelPlaySequence(post, POST_STILL, MODEL_PLAY_NO_BLEND);
    EXPECT_EQ(Animate(post, 0).Count(), 1);
    ExpectNear(Tip(post), {1000, 0, -200});
    ExpectNear(Drawn(post.ptr, 1, {0, 10, -100}), {1020, 0, -200});

    ModelPlaySequence(post, POST_BEND, MODEL_PLAY_NO_BLEND | MODEL_PLAY_ONCE);
    Animate(post, 5);
    const Coord3f bent = Tip(post);
    EXPECT_NEAR(bent.z, -100, 0.1f);  // at the joint's height
    EXPECT_NEAR(std::fabs(bent.x - 1000), 100, 0.1f);
    ExpectNear(Drawn(post.ptr, 0, {0, 0, -50}), {1000, 0, -100});

    ModelPlaySequence(post, POST_RISE, MODEL_PLAY_NO_BLEND | MODEL_PLAY_ONCE);
    Animate(post, 0.5f);
    ExpectNear(Tip(post), {1000, 0, -230});
}

TEST_F(Animation, ASequenceBlendsIntoTheNext) {
    const ModelHolder post(Make(MakePost()));
    ModelPlaySequence(post, POST_RISE, MODEL_PLAY_NO_BLEND | MODEL_PLAY_AT_END | MODEL_PLAY_FROZEN);
    Animate(post, 0);
    EXPECT_NEAR(Tip(post).z, -130, NEAR);
    ModelPlaySequence(post, POST_STILL, 0);
    const struct { f32 seconds, height; } steps[] = {{0.05f, -122.5f}, {0.05f, -115}, {0.05f, -107.5f}, {0.1f, -100}};
    for (const auto& [seconds, height] : steps) {
        Animate(post, seconds);
        EXPECT_NEAR(Tip(post).z, height, NEAR);
    }
}

TEST_F(Animation, AnOverlayEndsWhateverBeginsWithIt) {
    const ModelHolder post(Make(MakePost()));
    u32 count, rise;
    ModelFindSequence(post, POST_RISE, &count, &rise);
    ModelPlaySequenceOverlay(post, rise, 0, 0.5f, 0.1f, 0.1f, 1);
    ModelPlaySequence(post, POST_BEND, 0);
    Animate(post, 0.1f);
    EXPECT_FALSE(post->m_flags & MODEL_FLAG_OVERLAY);
}

TEST_F(Animation, ASequenceBlendsInAlsoWhileAnOverlayFades) {
    const ModelHolder post(Make(MakePost()));
    ModelPlaySequence(post, POST_RISE, MODEL_PLAY_NO_BLEND | MODEL_PLAY_AT_END | MODEL_PLAY_FROZEN);
    u32 count, still;
    ModelFindSequence(post, POST_STILL, &count, &still);
    ModelPlaySequenceOverlay(post, still, 0, 0.25f, 0.05f, 0.2f, 0.5f);  // as somebody who is hit
    Animate(post, 0.2f);
    const f32 before = Tip(post).z;
    ModelPlaySequence(post, POST_STILL, 0);
    Animate(post, 0.01f);
    EXPECT_NEAR(Tip(post).z, before, 5) << "of the 30 between both";
}

TEST_F(Animation, SequencesRunAsTheirFlagsSay) {
    const ModelHolder post(Make(MakePost()));
    const auto play = [&](u32 flags, std::initializer_list<f32> steps) {
        ModelPlaySequence(post, POST_BEND, flags | MODEL_PLAY_NO_BLEND);
        for (f32 seconds : steps)
            ModelAnimate(post, seconds, nullptr, 0);
        return post->m_main.time;
    };
    EXPECT_EQ(play(0, {0.25f}), 25000);
    EXPECT_EQ(play(0, {0.75f, 0.5f}), 25000);  // again from the start
    EXPECT_EQ(play(0, {1}), 100000);           // shows its end once
    EXPECT_EQ(play(MODEL_PLAY_ONCE, {0.75f, 0.5f}), 100000);
    EXPECT_EQ(play(MODEL_PLAY_FROZEN, {0.75f}), 0);
    EXPECT_EQ(play(MODEL_PLAY_AT_END | MODEL_PLAY_FROZEN, {0.75f}), 100000);
    EXPECT_EQ(play(0, {0.25f, -0.5f}), 75000);
    ModelPlaySequence(post, POST_BEND, MODEL_PLAY_KEEP_TIME);
    EXPECT_EQ(post->m_main.time, 75000);
    ModelPlaySequence(post, 77, MODEL_PLAY_NO_BLEND);  // missing: the first one
    EXPECT_EQ(post->m_main.sequence->id, POST_STILL);

    u32 count, first;
    ModelFindSequence(post, POST_RISE, &count, &first);
    EXPECT_EQ(count, 1);
    ModelSeqInfo info;
    ModelGetSequenceInfo(post, first, &info);
    EXPECT_EQ(info.id, POST_RISE);
    EXPECT_NEAR(info.duration, 1, 1e-5);
    ModelGetSequenceInfo(post, 7, &info);  // there is none: logged, and the first one's
    EXPECT_EQ(info.id, POST_STILL);
}

TEST_F(Animation, ALoopMixesItsEnds) {
    StoredModel model = MakePost();
    model.sequences[2].end = 299999;  // rises by 30 and starts again
    const ModelHolder post(Make(model));
    ModelPlaySequence(post, POST_RISE, 0);
    post->m_blendTime = 0;
    Animate(post, 0);
    EXPECT_NEAR(Tip(post).z, -115, 0.1f);
    Animate(post, 0.05f);
    EXPECT_NEAR(Tip(post).z, -100 - 1.5f * 0.75f - 30 * 0.25f, 0.1f);
    Animate(post, 0.45f);
    EXPECT_NEAR(Tip(post).z, -115, 0.1f);
}

TEST_F(Animation, DeformersMoveSomeBonesTheirOwnWay) {
    StoredModel model = MakePost();
    model.deformers = {{{.unread = 0, .sequenceId = POST_BEND, .variant = 0, .boneCount = 0}, {2}}};
    const ModelHolder post(Make(model));
    ModelPlaySequence(post, POST_RISE, MODEL_PLAY_NO_BLEND | MODEL_PLAY_AT_END | MODEL_PLAY_FROZEN);
    ModelPlayDeformer(post, POST_BEND, 1, MODEL_PLAY_FROZEN);
    ModelSetDeformerTime(post, POST_BEND, 2);  // its end
    Animate(post, 0.1f);
    EXPECT_NEAR(Tip(post).z, -80, 0.1f);  // raised and bent
    ModelStopDeformer(post, POST_BEND);
    Animate(post, 0.1f);
    EXPECT_NEAR(Tip(post).z, -130, 0.1f);
    ModelPlayDeformer(post, POST_BEND, 1, MODEL_PLAY_ONCE);
    Animate(post, 0.9f);
    EXPECT_EQ(post->m_deformers.size(), 1);
    Animate(post, 0.2f);
    Animate(post, 0.1f);
    EXPECT_TRUE(post->m_deformers.empty());
    ModelPlayDeformer(post, POST_RISE, 1, 0);  // has none
    EXPECT_TRUE(post->m_deformers.empty());
}

TEST_F(Animation, DetailFallsWithTheDistance) {
    StoredModel model = MakePost();
    model.extents = {{0, 10, 72, 0}};
    const ModelHolder post(Make(model));
    const auto detailAt = [&](f32 distance) {
        ModelSetView({distance, 0, 0}, {-1, 0, 0});
        Animate(post, 0);
        return post->m_flags2 & MODEL_FLAG2_DETAIL_MASK;
    };
    for (const auto& [distance, detail] : {std::pair(499.0f, 1u), {500, 2}, {1249, 2}, {1250, 4}})
        EXPECT_EQ(detailAt(distance), detail) << distance;
    ModelForceHighDetail(true);
    EXPECT_EQ(detailAt(5000), 1);
    ModelForceHighDetail(false);
    EXPECT_EQ(detailAt(5000), 4);
    ModelSetView({}, {0, 1, 0});
}

TEST_F(Animation, VisibilityTracksShowAndHideParts) {
    StoredModel model = MakePost();
    model.visTracks = {{.times = {100, 200}, .objects = {{MODEL_VIS_SUBMODEL, 1}, {MODEL_VIS_ACTION_POINT, 0}}},
                       {.flags = 0, .initialState = true, .times = {5000}, .objects = {{MODEL_VIS_SUBMODEL, 0}}}};
    const ModelHolder post(Make(model));
    const auto isVisible = [&](u32 submodel) {  // the lower half is 0, the upper one 1
        f32 distance = 1000;
        return GrModelIntersectRay(post->m_grModel, {-500, 0, submodel ? -75.0f : -25.0f}, {1, 0, 0}, 0, &distance);
    };
    ModelPlaySequence(post, POST_BEND, MODEL_PLAY_NO_BLEND);
    const struct {
        i32 time;
        bool first, second;
    } cases[] = {{50, false, false}, {100, true, true}, {199, true, true}, {200, false, false}};
    for (const auto& [time, first, second] : cases) {
        post->m_main.time = time;
        Animate(post, 0);
        EXPECT_EQ(isVisible(1), first) << time;
        EXPECT_EQ(post->m_actionPoints[0].enabled, first);
        EXPECT_EQ(isVisible(0), second) << time;  // only while the first track is on, too
    }
}

TEST_F(Animation, APartIsDrawnWhenNothingHidesIt) {
    StoredModel model = MakePost();
    model.visTracks = {{.times = {100}, .objects = {{MODEL_VIS_SUBMODEL, 1}}}};
    const ModelHolder post(Make(model));
    post->m_geom->m_meshes[1].isHiddenFar = true;
    ModelPlaySequence(post, POST_BEND, MODEL_PLAY_NO_BLEND);
    const auto countParts = [&](i32 time, u32 flags, f32 distance) {
        ModelSetView({distance, 0, 0}, {-1, 0, 0});
        post->m_main.time = time;
        Animate(post, 0, flags);
        return GetColors(post.ptr).size();
    };
    EXPECT_EQ(countParts(100, 0, 0), 2u);
    EXPECT_EQ(countParts(50, MODEL_ANIMATE_HIDE_MESHES, 0), 0u);
    EXPECT_EQ(countParts(100, MODEL_ANIMATE_HIDE_MESHES, 0), 0u);  // its track alone can't show it
    EXPECT_EQ(countParts(50, 0, 0), 1u);
    EXPECT_EQ(countParts(100, 0, 50000), 1u);
    EXPECT_EQ(countParts(50, 0, 50000), 1u);
    EXPECT_EQ(countParts(50, 0, 0), 1u);  // nor the way back
    EXPECT_EQ(countParts(100, 0, 0), 2u);
    ModelSetView({}, {0, 1, 0});
}

TEST_F(Animation, OpacityReachesColoursAndFollowers) {
    const ModelHolder post(Make(MakePost())), child(Make(MakePost())), other(Make(MakePost()));
    ModelLink(post, POST_TIP, child, 0);
    ModelLink(post, POST_TIP, other, MODEL_LINK_OWN_OPACITY);
    Animate(post, 0);
    ModelSetOpacity(post, 128);
    EXPECT_EQ(Animate(post, 0).Count(), 3);
    for (const auto& [model, color] : {std::pair(&post, 0x8066667Fu), {&child, 0x8066667F}, {&other, 0xFF66667F}})
        EXPECT_EQ(GetColors(model->ptr), std::vector<GrColor>(2, color));
    ModelSetOpacity(post, 0);
    EXPECT_EQ(Animate(post, 0).Count(), 1);
}

TEST_F(Animation, LinkedModelsHangFromTheirPoint) {
    const ModelHolder post(Make(MakePost())), child(Make(MakePost())), placed(Make(MakePost()));
    ModelLink(post, 99, child, 0);  // there is no such point
    EXPECT_FALSE(child->m_flags & MODEL_FLAG_LINKED);
    ModelLink(post, POST_TIP, child, MODEL_LINK_OWN_SEQUENCE);
    ModelLink(post, POST_TIP, child, 0);  // once is enough
    ModelLink(post, POST_TIP, placed, MODEL_LINK_PLACE_ONLY | MODEL_LINK_OWN_SEQUENCE);
    ModelPlaySequence(child, POST_STILL, MODEL_PLAY_NO_BLEND);
    ModelPlaySequence(post, POST_BEND, MODEL_PLAY_NO_BLEND | MODEL_PLAY_AT_END | MODEL_PLAY_FROZEN);
    EXPECT_EQ(Animate(post, 0).Count(), 2);  // who places a model draws it, too
    const Coord3f joint = {0, 0, -50}, way = Tip(post) - joint;
    ExpectNear(Tip(child), joint + way * 3, 0.1f);  // 50 and the child's 100 in the same direction
    ExpectNear(placed->m_position, Tip(post), 0.1f);

    ModelUnlink(post, POST_TIP, child);
    EXPECT_FALSE(child->m_flags & (MODEL_FLAG_LINKED | MODEL_FLAG_PARENT_OPACITY));
    EXPECT_EQ(Animate(post, 0).Count(), 1);
}

TEST_F(Animation, TransientModelsGoWhenTheyHavePlayed) {
    const ModelHolder post(Make(MakePost()));
    ModelPlaySequence(post, POST_BEND, MODEL_PLAY_NO_BLEND);
    {
        const ModelHolder effect(Make(MakePost()));
        ModelLink(post, POST_TIP, effect, MODEL_LINK_TRANSIENT);
    }
    EXPECT_EQ(post->m_childCount, 1);  // the link keeps it alive
    EXPECT_EQ(Animate(post, 0.5f).Count(), 2);
    Animate(post, 0.6f);
    Animate(post, 0.1f);
    EXPECT_EQ(post->m_childCount, 0);
}

TEST_F(Animation, GoesOnOutOfSight) {
    const ModelHolder post(Make(MakePost()));
    ModelPlaySequence(post, POST_BEND, MODEL_PLAY_NO_BLEND);
    Animate(post, 0.1f);
    const Coord3f seen = Tip(post);
    {
        const ModelHolder effect(Make(MakePost()));
        ModelLink(post, POST_TIP, effect, MODEL_LINK_TRANSIENT);
    }
    ModelSetPositionOnly(post, {500, 0, 0});
    ModelAnimate(post, 0.4f, nullptr, 0);
    EXPECT_EQ(post->m_childCount, 1);
    const Coord3f tip = Tip(post), bent = tip - Coord3f{500, 0, 0} - seen;
    EXPECT_TRUE(MathLength(bent) > 10 && MathLength(bent) < 100) << MathLength(bent);
    Animate(post, 0);
    ExpectNear(Tip(post), tip, 0.1f);

    for (const f32 seconds : {0.6f, 0.1f})
        ModelAnimate(post, seconds, nullptr, 0);
    EXPECT_EQ(post->m_childCount, 0) << "what has played doesn't wait to be seen";
}

TEST_F(Animation, SequencesSpawnModels) {
    StoredModel effect = MakePost(), post = MakePost();
    effect.linkPointId = POST_TIP;
    post.spawnFiles = {m_files.Write(9, effect)};
    post.spawns = {{50000, 0}};
    const ModelHolder model(Make(post));
    ModelPlaySequence(model, POST_BEND, MODEL_PLAY_NO_BLEND);
    Animate(model, 0.49f);
    EXPECT_EQ(model->m_childCount, 0);
    Animate(model, 0.02f);
    EXPECT_EQ(model->m_childCount, 1);
    const ModelHolder exact(Make(post));
    ModelPlaySequence(exact, POST_BEND, MODEL_PLAY_NO_BLEND);
    Animate(exact, 1);  // to its very end
    EXPECT_EQ(exact->m_childCount, 1);

    StoredModel endless = MakePost();  // brings itself along
    endless.linkPointId = POST_TIP;
    endless.spawnFiles = {m_files.Name(m_nextId)};
    endless.spawns = {{MODEL_SPAWN_AT_BUILD, 0}};
    const ModelHolder nested(Make(endless));
    EXPECT_EQ(nested->m_childCount, 1);
}

TEST_F(Animation, ParticlesComeFromTheirPoint) {
    StoredModel model = MakePost();
    StoredCloud cloud = {};
    cloud.cloud.scale = 1;
    cloud.cloud.particleLifetime[0] = cloud.cloud.particleLifetime[1] = 10;
    MdlFileEmitter emitter = {};
    emitter.period = 0.05f;
    emitter.particleMass[0] = emitter.particleMass[1] = 1;
    cloud.emitters = {emitter};
    model.clouds = {cloud};
    const ModelHolder post(Make(model));
    ModelPlaySequence(post, POST_RISE, MODEL_PLAY_NO_BLEND | MODEL_PLAY_AT_END | MODEL_PLAY_FROZEN);
    ModelSetPositionOnly(post, {500, 0, 0});
    for (u32 i = 0; i < 10; ++i)
        Animate(post, 0.05f);
    EXPECT_GT(ModelGetParticleLife(post, false), 9);
    Coord3f minimum, maximum;  // of the post and its particles
    GrModelsGetBounds({&post->m_grModel, 1}, &minimum, &maximum);
    ExpectNear(minimum, {490, -10, -131}, 1.5f);
    ExpectNear(maximum, {510, 10, -30}, 1.5f);
    EXPECT_GT(ModelGetParticleLife(post, true), 9);
    EXPECT_TRUE(post->m_flags & MODEL_FLAG_STOP_EMITTING);
}

TEST_F(Animation, PlacementsAreUnitVectors) {
    const ModelHolder post(Make(MakePost()));
    const Coord3f forward = {0.6f, 0, -0.8f}, up = {-0.8f, 0, -0.6f};  // looks up along x
    ModelSetPosition(post, {}, forward, up);
    Animate(post, 0);
    ExpectNear(Drawn(post.ptr, 0, {0, 1, 0}), forward);
    ExpectNear(Drawn(post.ptr, 0, {0, 0, -1}), up);
    ModelSetPosition(post, {}, {0, 1.006f, 0}, up);  // too long: logged, and both are the default ones
    EXPECT_EQ(post->m_forward, (Coord3f{0, 1, 0}));
    EXPECT_EQ(post->m_up, (Coord3f{0, 0, -1}));
}

TEST(ModelSound, SequencesStartSoundsThatFollowTheModel) {
    const CRecorder device;
    CSoundStage stage(SND_DEVICE_MUTE);
    StoredModel model = MakePost();
    stage.Write("Tone", MakeLoop());
    model.soundPaths = {u"Tone"};  // beside the model
    model.sounds = {{POST_BEND, 0, {.time = 0, .pathIndex = 0, .range = 100, .x = 0, .y = 0, .z = -50}},
                    {POST_BEND, 0, {.time = 50000, .pathIndex = 0, .range = 100, .x = 0, .y = 0, .z = 0}}};
    const std::u16string name = stage.Write("Post", ExpandModel(model));
    {
        const ModelHolder post(ModelCreateBasic(name.c_str(), {}));
        const ModelHolder mute(ModelCreate(name.c_str(), {}, MODEL_CREATE_NO_SOUNDS));
        const auto play = [&](f32 seconds) {
            for (const ModelHolder* played : {&post, &mute})
                ModelAnimate(*played, seconds, nullptr, 0);
            return post->m_sounds.size();
        };
        for (const ModelHolder* played : {&post, &mute})
            ModelPlaySequence(*played, POST_BEND, MODEL_PLAY_NO_BLEND);
        EXPECT_EQ(play(0.25f), 1);
        EXPECT_EQ(play(0.25f), 1);  // just before the second one
        EXPECT_EQ(play(0.25f), 2);
        EXPECT_EQ(play(0.5f), 3);  // once around
        EXPECT_TRUE(mute->m_sounds.empty());
        EXPECT_TRUE(stage.WaitFor([&] {  // until they have ended
            stage.Advance(500);
            ModelList list;
            ModelAnimate(post, 0, &list, 0);
            return post->m_sounds.empty();
        }));
    }
}
