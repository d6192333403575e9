/*
 * Times one animation step for a crowd, once with our own model code and once with Cal3D. Both
 * crowds take their bones from Parent and their key angles from Angle, and person i has the same
 * sequence and the same start time in both, so the work is alike. Each class builds its data and
 * starts its people in the constructor; Animate then calls Frame in the timed loop. Our crowd also
 * needs a graphics device, so it makes one on the null interface, whose commands go to Ignore.
 */
#include <benchmark/benchmark.h>
#include <cal3d/cal3d.h>
#include <cal3d/corekeyframe.h>
#include <cal3d/coretrack.h>

#include <cmath>
#include <memory>

#include "Graphics/GrDevice.h"
#include "Model/MdlDecompInternal.h"
#include "Model/MdlInst.h"
#include "Model/MdlParseInternal.h"
#include "Pack/StoredModel.h"

// A frame of 300 people that walk, each at a time of its own: 32 bones with ten keys a second, and ten sequences of
// two seconds. Ours does all that comes before drawing; Cal3D only moves the skeletons.

namespace {

constexpr u32 PEOPLE = 300, BONES = 32, SEQUENCES = 10, KEYS = 20;
constexpr f32 FRAME = 0.016f;
constexpr u32 KEY_TICKS = MODEL_TICKS_PER_SECOND / 10;

// Bones 8 to 31 form eight limbs that hang on bone 3: 8 and 11 have parent 3, 9 has 8, and 10 has
// 9. The root gets -1. A parent's number is always lower than the bone's own, and CCalPeople
// relies on that when it looks up the parent while it is still adding bones.
i32 Parent(u32 bone) {  // a spine of eight, and limbs of three
    return bone < 8 ? static_cast<i32>(bone) - 1 : (bone - 8) % 3 ? static_cast<i32>(bone) - 1 : 3;
}
// Keys count on through the sequences: key 45 is key 5 of the sequence with index 2. Twenty steps
// of 0.314 make one full turn of the sine, and bone and sequence shift its phase.
f32 Angle(u32 bone, u32 key) {
    return 0.4f * std::sin(static_cast<f32>(key % KEYS) * 0.314f + static_cast<f32>(bone + key / KEYS));
}

u32 Ignore(u32, u32, const GrCommand*) {
    return DDI_RESULT_OK;
}

class COurPeople {
public:
    COurPeople() : m_before(DdiSetEntry(GR_INTERFACE_NULL, Ignore)), m_device(GrDeviceCreate(GR_INTERFACE_NULL)) {
        StoredModel person;
        person.materials = {{.layers = {{.texFlags = 0x10}}}};
        StoredMesh mesh;
        mesh.positions = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
        mesh.normals.assign(3, {0, 0, -1});
        mesh.texCoords = {{{}, {}, {}}};
        mesh.indices = {0, 1, 2};
        mesh.isReduced = false;
        person.meshes = {mesh};
        for (u32 i = 0; i < BONES; ++i) {
            StoredBone bone = {.parent = Parent(i), .pivot = {0, 0, static_cast<f32>(i)}};
            for (u32 key = 0; key < SEQUENCES * KEYS; ++key) {
                const f32 half = Angle(i, key) / 2;
                // A quaternion that turns about x, hence the half angle: its sine is x and its
                // cosine is w.
                bone.rotations.push_back({key * KEY_TICKS, {std::sin(half), 0, 0, std::cos(half)}});
                if (!i) bone.positions.push_back({key * KEY_TICKS, {0, 0, Angle(i, key)}});
            }
            person.bones.push_back(bone);
        }
        for (u32 i = 0; i < SEQUENCES; ++i) {
            MdlFileSequence sequence = {};
            sequence.id = i + 1;
            // The sequences lie one after another on a single time line. For i = 2 the keys are 40
            // to 59, and the next sequence begins at key 60, so the end is the last key and not
            // the next start.
            sequence.start = i * KEYS * KEY_TICKS;
            sequence.end = sequence.start + (KEYS - 1) * KEY_TICKS;
            person.sequences.push_back(sequence);
        }
        const std::vector<u8> stored = person.Write();
        const HRiff source = RiffOpen(RIFF_OPEN_IN_PLACE, stored), expanded = RiffCreate(RIFF_TYPE_MODEL);
        const HRiff collision = RiffCreate(RIFF_TYPE_MODEL);
        MdlDecompChunks(1, source, expanded, collision);
        CModelSkeleton* skeleton = new CModelSkeleton(u"");
        CModelGeometry* geometry = new CModelGeometry(u"Person");
        ModelSkeletonLoad(expanded, skeleton);
        ModelGeometryLoad(expanded, geometry);
        for (HRiff riff : {collision, expanded, source})
            HandleClose(riff);
        for (u32 i = 0; i < PEOPLE; ++i) {
            m_people.push_back(ModelCreateFromData(skeleton, geometry, {static_cast<f32>(i % 20) * 40, 0, 0},
                                                   MODEL_CREATE_SHOW_AT_ONCE));
            // Ids start at 1: person 23 plays sequence 4 and begins 1.15 seconds into it.
            ModelPlaySequence(m_people[i], i % SEQUENCES + 1, MODEL_PLAY_NO_BLEND);
            ModelAnimate(m_people[i], static_cast<f32>(i) * 0.05f, nullptr, 0);
        }
    }
    // The reverse of the constructor: the old entry comes back only after the device, which was
    // made with Ignore in place, is closed.
    ~COurPeople() {
        for (HModel model : m_people)
            HandleClose(model);
        ModelShutdown();
        HandleClose(m_device);
        DdiSetEntry(GR_INTERFACE_NULL, m_before);
    }
    void Frame() {
        m_drawn.Truncate(0);
        for (HModel model : m_people)
            ModelAnimate(model, FRAME, &m_drawn, 0);
    }

private:
    // Must stay declared before m_device: members are initialised in this order, and the entry has
    // to be set before the device is made.
    const DdiExecute m_before;
    const HGrDevice m_device;
    std::vector<HModel> m_people;
    ModelList m_drawn;
};

class CCalPeople {
public:
    CCalPeople() : m_core("Person") {
        CalCoreSkeleton* skeleton = new CalCoreSkeleton;
        for (u32 i = 0; i < BONES; ++i) {
            CalCoreBone* bone = new CalCoreBone("Bone" + std::to_string(i));
            bone->setParentId(Parent(i));
            bone->setTranslation({0, 0, 1});
            bone->setCoreSkeleton(skeleton);
            skeleton->addCoreBone(bone);
            // The root has no parent to tell. For the others the parent is already in the
            // skeleton.
            if (Parent(i) >= 0) skeleton->getCoreBone(Parent(i))->addChildId(static_cast<int>(i));
        }
        m_core.setCoreSkeleton(skeleton);
        for (u32 sequence = 0; sequence < SEQUENCES; ++sequence) {
            CalCoreAnimation* animation = new CalCoreAnimation;
            animation->setDuration((KEYS - 1) * 0.1f);
            for (u32 i = 0; i < BONES; ++i) {
                CalCoreTrack* track = new CalCoreTrack;
                track->create();
                track->setCoreBoneId(static_cast<int>(i));
                for (u32 key = 0; key < KEYS; ++key) {
                    CalCoreKeyframe* frame = new CalCoreKeyframe;
                    // The same angle as our key with this number, though the times start again at
                    // 0 in each animation.
                    const f32 half = Angle(i, sequence * KEYS + key) / 2;
                    frame->setTime(static_cast<f32>(key) * 0.1f);
                    frame->setTranslation({0, 0, 1});
                    frame->setRotation({std::sin(half), 0, 0, std::cos(half)});
                    track->addCoreKeyframe(frame);
                }
                animation->addCoreTrack(track);
            }
            m_core.addCoreAnimation(animation);
        }
        for (u32 i = 0; i < PEOPLE; ++i) {
            m_people.push_back(std::make_unique<CalModel>(&m_core));
            // Cal3D numbers animations from 0 in the order they were added, so there is no + 1 as
            // in our crowd. With a delay of 0 the cycle has its full weight at once.
            m_people[i]->getMixer()->blendCycle(static_cast<int>(i % SEQUENCES), 1, 0);
            m_people[i]->getMixer()->updateAnimation(static_cast<f32>(i) * 0.05f);
        }
    }
    void Frame() {
        for (const auto& model : m_people) {
            model->getMixer()->updateAnimation(FRAME);
            model->getMixer()->updateSkeleton();
        }
    }

private:
    // The models point to it. Members are destroyed in reverse order, so it outlives them as long
    // as it is declared first.
    CalCoreModel m_core;
    std::vector<std::unique_ptr<CalModel>> m_people;
};

template <class People>
void Animate(benchmark::State& state) {
    People people;
    for (auto _ : state)
        people.Frame();
}

BENCHMARK(Animate<COurPeople>)->Name("AnimatePeople/ours")->Unit(benchmark::kMicrosecond);
BENCHMARK(Animate<CCalPeople>)->Name("AnimatePeople/cal3d")->Unit(benchmark::kMicrosecond);

}  // namespace
