#include "Pack/Pack.h"
#include "Pack/People/People.h"

// How people move. A motion tells for each moment how somebody stands: where hips and feet are, and how trunk and arms
// are turned. The legs follow from that.

namespace {

// ---- Turns ----

using Turn = Coord4f;  // a quaternion
constexpr Turn NO_TURN = {0, 0, 0, 1};

Turn MakeTurn(const Coord3f& axis, f32 degrees) {
    const f32 half = degrees * MATH_PI / 360;
    const Coord3f a = MathNormalize(axis) * std::sin(half);
    return {a.x, a.y, a.z, std::cos(half)};
}
Turn operator*(const Turn& a, const Turn& b) {  // b first
    return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y, a.w * b.y - a.x * b.z + a.y * b.w + a.z * b.x,
            a.w * b.z + a.x * b.y - a.y * b.x + a.z * b.w, a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}
Turn Back(const Turn& turn) {
    return {-turn.x, -turn.y, -turn.z, turn.w};
}
Coord3f Apply(const Turn& turn, const Coord3f& v) {
    const Coord3f axis = {turn.x, turn.y, turn.z}, t = MathCross(axis, v) * 2;
    return v + t * turn.w + MathCross(axis, t);
}
Turn TurnTo(const Coord3f& from, const Coord3f& to) {
    const Coord3f a = MathNormalize(from), b = MathNormalize(to), axis = MathCross(a, b);
    const f32 w = 1 + MathDot(a, b), length = std::sqrt(MathDot(axis, axis) + w * w);
    return {axis.x / length, axis.y / length, axis.z / length, w / length};
}
Turn Mirror(const Turn& turn) {
    return {turn.x, -turn.y, -turn.z, turn.w};
}

constexpr Coord3f X = {1, 0, 0}, Y = {0, 1, 0}, Z = {0, 0, 1};

// ---- Stances; angles in degrees ----

struct ArmStance {
    f32 forward = 0, out = 9, elbow = 14, hand = 0;
};
struct FootStance {
    Coord3f offset = {};  // from where it stands at rest
    f32 toesDown = 0;
};
struct Stance {
    Coord3f hips = {0, 0, -0.5f};
    f32 bow = 0, lean = 0, twist = 0;  // of the trunk
    f32 hipTwist = 0;
    f32 nod = 0, look = 0;  // of the head
    ArmStance arms[2];      // right, left
    FootStance feet[2];
    f32 grip = 22;  // of the fingers
    f32 lying = 0;  // 1: on the back
};

f32 Wave(f32 t, f32 phase = 0) {
    return std::sin((t + phase) * 2 * MATH_PI);
}
// Rises at `from`, stays, and is gone at `to`; `edge` is how long that takes.
f32 Hold(f32 t, f32 from, f32 to, f32 edge) {
    return Smooth(from, from + edge, t) * Smooth(to, to - edge, t);
}

Stance Stand(f32 t) {
    Stance s;
    s.hips = {0.35f * Wave(t), 0, -0.55f + 0.12f * Wave(2 * t)};
    s.lean = 0.9f * Wave(t, 0.5f);
    s.bow = 1.2f + 0.9f * Wave(2 * t, 0.1f);
    s.look = 5 * Wave(t, 0.3f);
    s.nod = -1 + 1.2f * Wave(2 * t, 0.3f);
    s.arms[0] = {3 + 1.2f * Wave(2 * t), 8, 17};
    s.arms[1] = {1 + 1.2f * Wave(2 * t, 0.1f), 9, 14};
    s.feet[0].offset = {0.7f, 1.1f, 0};
    s.feet[1].offset = {-0.5f, -0.8f, 0};
    return s;
}

// On the ground a foot goes back as fast as the body goes forward.
struct Gait {
    f32 speed, seconds, ground;  // part of the time that a foot is down
    f32 lift, bounce, bow;
    f32 armSwing, elbow;
};
Stance Walk(f32 t, const Gait& gait, const Coord2f& direction) {
    Stance s;
    const f32 step = gait.speed * gait.seconds * gait.ground / 2;
    for (u32 side = 0; side < 2; ++side) {
        const f32 phase = std::fmod(t + 0.5f * static_cast<f32>(side), 1.0f);
        FootStance& foot = s.feet[side];
        f32 way, up = 0;
        if (phase < gait.ground) {
            const f32 part = phase / gait.ground;
            way = 1 - 2 * part;
            foot.toesDown = -14 * Smooth(0.16f, 0, part) + 38 * Smooth(0.68f, 1, part);
            up = 2.6f * Smooth(0.68f, 1, part);
        } else {
            const f32 part = (phase - gait.ground) / (1 - gait.ground);
            way = -1 + 2 * Smooth(0, 1, part);
            up = gait.lift * std::sin(part * MATH_PI) + 2.6f * Smooth(0.3f, 0, part);
            foot.toesDown = 38 * Smooth(0.5f, 0, part) - 14 * Smooth(0.6f, 1, part);
        }
        const f32 inwards = direction.y != 0 ? 1.5f : 0;  // feet go nearly in one line
        foot.offset = {direction.x * way * step + (side ? inwards : -inwards), direction.y * way * step, up};
        const f32 swing = -way * gait.armSwing * direction.y;
        s.arms[side] = {swing + 4, 8, gait.elbow + 0.35f * swing, 0};
    }
    s.hips = {0.5f * Wave(t, 0.1f), 0, -1.1f - gait.bounce + gait.bounce * Wave(2 * t, -0.02f)};
    s.bow = gait.bow;
    s.hipTwist = 6 * Wave(t, 0.25f) * direction.y;
    s.twist = -11 * Wave(t, 0.25f) * direction.y;
    s.lean = 1.6f * Wave(t, 0.1f);
    s.nod = -0.6f * gait.bow;
    return s;
}

Stance Ready(f32 t) {
    Stance s;
    s.hips = {0, -0.5f, -2.6f + 0.35f * Wave(t)};
    s.bow = 9 + Wave(t, 0.1f);
    s.twist = 16;
    s.hipTwist = 12;
    s.look = -20;
    s.nod = -7;
    s.arms[0] = {32 + 2 * Wave(t), 22, 62};
    s.arms[1] = {42 + 2 * Wave(t, 0.2f), 16, 68};
    s.feet[0].offset = {1.6f, -4.5f, 0};
    s.feet[1].offset = {-1.4f, 4.5f, 0};
    s.grip = 60;
    return s;
}
Stance Attack(f32 t) {
    Stance s = Ready(0);
    const f32 back = Hold(t, 0, 0.48f, 0.22f), strike = Hold(t, 0.34f, 1, 0.16f);
    s.twist += 26 * back - 44 * strike;
    s.bow += 11 * strike;
    s.hips.y += 2.5f * strike - back;
    s.arms[0].forward += 78 * back + 26 * strike;
    s.arms[0].out += 26 * back - 24 * strike;
    s.arms[0].elbow += 42 * back - 46 * strike;
    s.arms[1].forward -= 24 * strike;
    return s;
}
Stance Cast(f32 t) {
    Stance s = Stand(0);
    const f32 gather = Hold(t, 0, 0.62f, 0.3f), release = Hold(t, 0.55f, 1, 0.16f);
    s.bow = 7 * gather - 3 * release;
    s.nod = -6 * release;
    s.hips.z -= 1.4f * gather;
    for (ArmStance& arm : s.arms) {
        arm.forward += 48 * gather + 84 * release;
        arm.out += 15 * gather + 20 * release;
        arm.elbow += 74 * gather + 6 * release;
        arm.hand = -30 * release;
    }
    s.grip = 8;
    return s;
}
Stance Struck(f32 t) {
    Stance s = Stand(0);
    const f32 hit = Hold(t, 0, 1, 0.24f);
    s.bow -= 14 * hit;
    s.twist += 16 * hit;
    s.nod += 14 * hit;
    s.hips.y -= 1.8f * hit;
    s.hips.z -= 1.5f * hit;
    s.arms[0].forward += 26 * hit;
    s.arms[0].elbow += 40 * hit;
    s.arms[1].out += 24 * hit;
    return s;
}
Stance Lie(f32 lying) {
    Stance s = Stand(0);
    s.lying = lying;
    s.nod = 10 * lying;
    s.arms[0] = {-6 + 8 * (1 - lying), 34 * lying + 8, 22};
    s.arms[1] = {4, 46 * lying + 9, 30};
    return s;
}
Stance Fall(f32 t) {
    Stance s = Lie(Smooth(0.12f, 0.9f, t) * Smooth(0.05f, 0.9f, t));
    const f32 flail = Hold(t, 0.05f, 0.8f, 0.25f);
    s.arms[0].forward += 40 * flail;
    s.arms[1].forward += 52 * flail;
    return s;
}
Stance PickUp(f32 t) {
    Stance s = Stand(0);
    const f32 down = Hold(t, 0, 1, 0.42f);
    s.hips.z -= 14 * down;
    s.hips.y -= 5 * down;
    s.bow = 46 * down;
    s.nod = -10 * down;
    s.feet[0].offset.y += -3.5f * down;
    s.feet[0].toesDown = 24 * down;
    s.feet[0].offset.z = 2 * down;
    s.feet[1].offset.y += 5 * down;
    s.arms[0].forward += 48 * down;
    s.arms[0].elbow -= 8 * down;
    s.arms[1].forward += 30 * down;
    s.arms[1].elbow += 46 * down;
    return s;
}
Stance Greet(f32 t) {
    Stance s = Stand(0);
    const f32 up = Hold(t, 0, 1, 0.22f), wave = up * Wave(t * 3.5f);
    s.arms[0].forward += 62 * up;
    s.arms[0].out += 62 * up;
    s.arms[0].elbow += 66 * up + 20 * wave;
    s.lean = -2 * up;
    s.look = -8 * up;
    s.grip = 22 - 16 * up;
    return s;
}
Stance Stretch(f32 t) {  // looks at what the hands hold up, and lets them sink
    Stance s = Stand(0);
    const f32 up = Hold(t, 0, 1, 0.3f);
    for (ArmStance& arm : s.arms) {
        arm.forward += 34 * up;
        arm.out += 14 * up;
        arm.elbow += 62 * up;
    }
    s.look = 16 * up * Wave(t);
    s.nod = 14 * up;
    s.twist = 9 * up * Wave(t);
    return s;
}

// ---- From stances to bones ----

struct Pose {
    Coord3f hips;
    Turn turns[BONES];
};

Turn MakeArmTurn(const CFigure& figure, const ArmStance& arm) {
    const f32 out = arm.out * MATH_PI / 180, forward = arm.forward * MATH_PI / 180;
    const Coord3f way = {std::sin(out), std::sin(forward) * std::cos(out), -std::cos(forward) * std::cos(out)};
    return TurnTo(figure.joints[BONE_FOREARM] - figure.joints[BONE_ARM], way);
}

Pose MakePose(const CFigure& figure, const Stance& s) {
    Pose pose;
    std::ranges::fill(pose.turns, NO_TURN);
    const Turn lying = MakeTurn(X, 84 * s.lying);
    pose.turns[BONE_HIPS] = lying * MakeTurn(Z, s.hipTwist);
    const Turn spine = MakeTurn(Z, s.twist / 2) * MakeTurn(Y, s.lean / 2) * MakeTurn(X, -s.bow / 2);
    pose.turns[BONE_SPINE] = pose.turns[BONE_CHEST] = spine;
    const Turn head = MakeTurn(Z, s.look / 2) * MakeTurn(X, -s.nod / 2);
    pose.turns[BONE_NECK] = pose.turns[BONE_HEAD] = head;

    const Coord3f& rest = figure.joints[BONE_HIPS];
    const Coord3f hips = rest + Blend(s.hips, {0, -6, 4.4f - rest.z}, s.lying);
    pose.hips = hips - rest;
    for (u32 side = 0; side < 2; ++side) {
        const auto set = [&](u8 bone, const Turn& turn) {
            pose.turns[side ? BoneMirror(bone) : bone] = side ? Mirror(turn) : turn;
        };
        const ArmStance& arm = s.arms[side];
        const Coord3f along = MathNormalize(figure.joints[BONE_HAND] - figure.joints[BONE_FOREARM]);
        const Coord3f hinge = MathCross(along, Y), flat = MathCross(along, hinge);
        set(BONE_COLLAR, MakeTurn(Y, -std::max(arm.out - 40, 0.0f) * 0.3f));
        set(BONE_ARM, MakeArmTurn(figure, arm));
        set(BONE_FOREARM, MakeTurn(hinge, arm.elbow));
        set(BONE_HAND, MakeTurn(hinge, arm.hand));
        set(BONE_FINGERS, MakeTurn(flat, -s.grip));

        // The leg reaches from the hip to the foot, its knee in front. All of it is thought of as the right one.
        const f32 mirror = side ? -1.0f : 1.0f;
        const auto toRight = [&](Coord3f v) { return Coord3f{v.x * mirror, v.y, v.z}; };
        const Turn hipTurn = side ? Mirror(pose.turns[BONE_HIPS]) : pose.turns[BONE_HIPS];
        const Coord3f hip = toRight(hips) + Apply(hipTurn, figure.joints[BONE_THIGH] - rest);
        const Coord3f standing = figure.joints[BONE_FOOT] + toRight(s.feet[side].offset);
        const Coord3f stretched = toRight(hips) + Apply(hipTurn, figure.joints[BONE_FOOT] - rest);
        const Coord3f foot = Blend(standing, stretched, s.lying);
        const f32 thigh = ShapeLength(figure.joints[BONE_SHIN] - figure.joints[BONE_THIGH]);
        const f32 shin = ShapeLength(figure.joints[BONE_FOOT] - figure.joints[BONE_SHIN]);
        const Coord3f way = foot - hip;
        const f32 length = std::clamp(ShapeLength(way), std::fabs(thigh - shin) + 0.5f, (thigh + shin) * 0.9985f);
        const Coord3f down = MathNormalize(way), front = Apply(hipTurn, {0.06f, 1, 0});
        const Coord3f ahead = MathNormalize(front - down * MathDot(front, down));
        const f32 part = (thigh * thigh - shin * shin + length * length) / (2 * length);
        const Coord3f knee = hip + down * part + ahead * std::sqrt(std::max(thigh * thigh - part * part, 0.0f));
        const Turn thighTurn = TurnTo(figure.joints[BONE_SHIN] - figure.joints[BONE_THIGH], knee - hip);
        const Turn shinTurn = TurnTo(figure.joints[BONE_FOOT] - figure.joints[BONE_SHIN], hip + down * length - knee);
        const Turn footTurn = (s.lying > 0 ? hipTurn : NO_TURN) * MakeTurn(X, -s.feet[side].toesDown);
        set(BONE_THIGH, Back(hipTurn) * thighTurn);
        set(BONE_SHIN, Back(thighTurn) * shinTurn);
        set(BONE_FOOT, Back(shinTurn) * footTurn);
        set(BONE_TOES, MakeTurn(X, std::clamp(s.feet[side].toesDown, 0.0f, 34.0f)));
    }
    return pose;
}

// ---- Sequences ----

constexpr u32 FIRST_SEQUENCE = 1;  // plays where one is missing
constexpr u32 GetSequenceId(u32 key) {
    constexpr u32 CLASS_U = 19;
    return key * 23 + CLASS_U - 0x20000000;
}

struct Motion {
    u32 id;
    f32 seconds;
    std::function<Stance(f32)> stance;  // from 0 to 1
    std::vector<std::pair<f32, u8>> events = {};
    bool isKept = false;  // the last moment stays
};

std::vector<Motion> MakeMotions() {
    constexpr u8 RIGHT_STEP = 2, LEFT_STEP = 6;
    const std::vector<std::pair<f32, u8>> steps = {{0, RIGHT_STEP}, {0.5f, LEFT_STEP}};
    const auto gait = [](const Gait& gait, const Coord2f& direction) {
        return [=](f32 t) { return Walk(t, gait, direction); };
    };
    constexpr Gait WALK = {90, 0.84f, 0.56f, 3.4f, 0.5f, 3, 26, 16}, RUN = {280, 0.58f, 0.27f, 9, 1.3f, 13, 46, 78};
    constexpr Gait SLOW = {70, 0.86f, 0.6f, 3, 0.4f, 2, 14, 24};
    std::vector<Motion> motions = {
        {FIRST_SEQUENCE, 4, Stand},
        {GetSequenceId(0x33E46F23), 4, Stand},
        {GetSequenceId(0x365BE353), WALK.seconds, gait(WALK, {0, 1}), steps},
        {GetSequenceId(0x365BEA51), RUN.seconds, gait(RUN, {0, 1}), steps},
        {GetSequenceId(0x372C6088), SLOW.seconds, gait(SLOW, {0, -1}), steps},
        {GetSequenceId(0x337428C9), SLOW.seconds, gait(SLOW, {-1, 0}), steps},
        {GetSequenceId(0x3712C1C2), SLOW.seconds, gait(SLOW, {1, 0}), steps},
        {GetSequenceId(0x3712868A), 2.4f, Ready},
        {GetSequenceId(0x337C96C1), 0.9f, Attack},
        {GetSequenceId(0x30321B82), 1.6f, Cast},
        {GetSequenceId(0x338019B5), 0.5f, Struck},
        {GetSequenceId(0x3001EFF5), 0.9f, Fall, {}, true},
        {GetSequenceId(0x33D7112B), 1.5f, [](f32 t) { return Lie(1 - Smooth(0, 1, t)); }},
        {GetSequenceId(0x30213BC4), 1.5f, [](f32 t) { return Fall(Smooth(0.1f, 1, t)); }, {}, true},
        {GetSequenceId(0x35B1C59C), 1.3f, PickUp},
        {GetSequenceId(0x36FF1A97), 2.6f, Greet},
        {GetSequenceId(0x304FEF10), 3.2f, Stretch}};
    std::ranges::sort(motions, {}, &Motion::id);
    return motions;
}

// Heights grow downwards in models, and turns go the other way round.
Coord3f ToModel(const Coord3f& p) {
    return {p.x, p.y, -p.z};
}
Turn ToModel(const Turn& turn) {
    return {turn.x, turn.y, -turn.z, turn.w};
}

void AddActionPoints(const CFigure& figure, StoredModel* model) {
    const Coord3f palm = (figure.joints[BONE_FINGERS] - figure.joints[BONE_HAND]) * 0.8f;
    const std::pair<u32, std::pair<u8, Coord3f>> points[] = {
        {36543, {BONE_ROOT, {}}},
        {0x002AE38F, {BONE_CHEST, {0, -4.5f, 3}}},
        {0x00009A20, {BONE_HEAD, {0, 0, 4}}},  // also where portraits look
        {0x5F19EA9B, {BONE_HAND, palm}},
        {0x0932B878, {BoneMirror(BONE_HAND), {-palm.x, palm.y, palm.z}}},
        {0x5F19F6F2, {BONE_FOOT, {0, 1.5f, -3.4f}}},
        {0x0932A411, {BoneMirror(BONE_FOOT), {0, 1.5f, -3.4f}}}};
    for (const auto& [id, place] : points)
        model->actionPoints.push_back({id, ToModel(place.second), place.first, 0});
    std::ranges::stable_sort(model->actionPoints, {},
                             [](const MdlFileActionPoint& point) { return u32{point.transform}; });
}

StoredModel MakeSkeleton(u32 sex) {
    static constexpr i8 PARENTS[BONE_LEFT_COLLAR] = {-1,         BONE_ROOT,    BONE_HIPS,  BONE_SPINE,
                                                     BONE_CHEST, BONE_NECK,    BONE_CHEST, BONE_COLLAR,
                                                     BONE_ARM,   BONE_FOREARM, BONE_HAND};
    const CFigure figure(sex);
    StoredModel model;
    model.modelSignature = PEOPLE_SIGNATURE + sex;
    model.isComposited = true;
    model.extents = {{0, 11, 72, 0}};
    for (u8 bone = 0; bone < BONES; ++bone) {
        const bool isLeft = BoneMirror(bone) < bone;
        const u8 right = isLeft ? BoneMirror(bone) : bone;
        u8 parent = right >= BONE_THIGH ? (right == BONE_THIGH ? u8{BONE_HIPS} : static_cast<u8>(right - 1))
                                        : static_cast<u8>(PARENTS[right]);
        if (isLeft) parent = BoneMirror(parent);
        model.bones.push_back({.parent = bone ? parent : -1, .pivot = ToModel(figure.joints[bone])});
    }
    AddActionPoints(figure, &model);

    u32 time = 0;
    for (const Motion& motion : MakeMotions()) {
        constexpr f32 KEYS_PER_SECOND = 16;
        const u32 keys = static_cast<u32>(std::lround(motion.seconds * KEYS_PER_SECOND));
        const u32 ticks = static_cast<u32>(std::lround(motion.seconds * MODEL_TICKS_PER_SECOND));
        MdlFileSequence sequence = {};
        sequence.id = motion.id;
        sequence.start = time;
        sequence.end = time + ticks;
        sequence.loopStart = motion.isKept ? -1 : 0;
        sequence.firstEvent = static_cast<u8>(model.events.size());
        for (const auto& [part, value] : motion.events)
            model.events.push_back({time + static_cast<u32>(part * static_cast<f32>(ticks)), value});
        sequence.endEvent = static_cast<u8>(model.events.size());
        model.sequences.push_back(sequence);
        for (u32 key = 0; key <= keys; ++key) {
            const u32 at = time + ticks * key / keys;
            const Pose pose = MakePose(figure, motion.stance(static_cast<f32>(key) / static_cast<f32>(keys)));
            model.bones[BONE_HIPS].positions.push_back({at, ToModel(pose.hips)});
            for (u32 bone = BONE_HIPS; bone < BONES; ++bone)
                model.bones[bone].rotations.push_back({at, ToModel(pose.turns[bone])});
        }
        time += ticks + MODEL_TICKS_PER_SECOND;
    }
    return model;
}

}  // namespace

void PackSkeletons() {
    for (u32 sex = 0; sex < 2; ++sex)
        PackAddJob([=] { PackStore(GetSkeletonModel(sex), MakeSkeleton(sex).Write()); });
}
