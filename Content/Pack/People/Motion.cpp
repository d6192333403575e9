/*
 * Works out how a person stands at each moment of a movement and packs the result as skeletons.
 * Small functions turn a time from 0 to 1 into a stance, a few angles and offsets; MakePose turns
 * that into turns of bones, with the legs solved backwards from where the feet are. MakeMotions
 * ties stances to sequence ids, lengths and events, and PackSkeletons hands them to AddSkeleton,
 * which samples them into keys. Loops have to end as they began, and many other movements start
 * and end in Stand(0) or Ready(0), so that they join without a jump.
 */
#include <optional>

#include "Pack/Pack.h"
#include "Pack/People/Move.h"
#include "Pack/People/People.h"
#include "Pack/Sound/BodySounds.h"

// How people move. A motion tells for each moment how somebody stands: where hips and feet are, and how trunk and arms
// are turned. The legs follow from that.

namespace {

// ---- Stances; angles in degrees ----

struct ArmStance {
    // Forward and out count from an arm that hangs straight down: 90 forward points it ahead, 90
    // out points it sideways, away from the body on both sides. A list such as {3, 8, 17} fills
    // the members in this order, and the rest get these defaults, so assigning one also takes away
    // an aim set before.
    f32 forward = 0, out = 9, elbow = 14, hand = 0;
    std::optional<f32> aim = {};  // in place of `hand`: what it holds points straight ahead, and so far upwards
};
struct FootStance {
    // In the axes of the model, with x to the right for both feet; nothing is mirrored for the
    // left one.
    Coord3f offset = {};  // from where it stands at rest
    f32 toesDown = 0;
};
struct Stance {
    Coord3f hips = {0, 0, -0.5f};
    // Above 0 these go forward, to the right and to the left. hipTwist and look also go to the
    // left, and nod goes down.
    f32 bow = 0, lean = 0, twist = 0;  // of the trunk
    f32 hipTwist = 0;
    f32 nod = 0, look = 0;  // of the head
    ArmStance arms[2];      // right, left
    FootStance feet[2];
    f32 grip = 22;  // of the fingers
    f32 lying = 0;  // 1: on the back
};

// The waves run once or twice while t goes from 0 to 1, so the end meets the beginning; a factor
// of 1.5 would make the loop jump.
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

// For whoever chooses a character or looks at his own: the weight on one leg, the eyes on the viewer, who looks up.
Stance Present(f32 t) {
    Stance s = Stand(t);
    s.hips.x += 0.5f;
    s.lean -= 2.5f;
    s.hipTwist = 6;
    s.twist = -4 + Wave(t, 0.4f);
    s.look = -5 + 2 * Wave(t, 0.3f);
    s.nod += 20;
    s.bow -= 2;
    s.arms[0] = {9 + 1.2f * Wave(2 * t), 13, 30};
    s.arms[1] = {-5 + 1.2f * Wave(2 * t, 0.1f), 15, 22};
    s.feet[0].offset = {0.2f, -0.6f, 0};
    s.feet[1].offset = {-0.7f, 1, 0};
    return s;
}

// On the ground a foot goes back as fast as the body goes forward.
struct Gait {
    // `ground` has to lie between 0 and 1 without reaching either, as Walk divides by it and by
    // what is left. Below 0.5 there are moments with both feet in the air, as in RUN with 0.27.
    f32 speed, seconds, ground;  // part of the time that a foot is down
    f32 lift, bounce, bow;
    f32 armSwing, elbow;
};
// Both feet run through the same cycle, the left one half a cycle later. `way` says where a foot
// is along the direction, 1 in front and -1 behind. Phase 0 is when a foot comes down, so the step
// events in MakeMotions, 0 for the right and 0.5 for the left, depend on it.
Stance Walk(f32 t, const Gait& gait, const Coord2f& direction) {
    Stance s;
    // Half of the way the body makes while a foot is down. For WALK it is 90 * 0.84 * 0.56 / 2 =
    // 21.2: in 0.47 seconds the foot goes from 21.2 ahead to 21.2 behind, which is what the body
    // makes at 90 a second. With any other length the feet would slide.
    const f32 step = gait.speed * gait.seconds * gait.ground / 2;
    for (u32 side = 0; side < 2; ++side) {
        const f32 phase = std::fmod(t + 0.5f * static_cast<f32>(side), 1.0f);
        FootStance& foot = s.feet[side];
        f32 way, up = 0;
        // On the ground the heel lands first, with the toes 14 degrees up; from 0.68 on it rises
        // until they point 38 down. `up` lifts the foot's joint along with that, or the toes would
        // sink in.
        if (phase < gait.ground) {
            const f32 part = phase / gait.ground;
            way = 1 - 2 * part;
            foot.toesDown = -14 * Smooth(0.16f, 0, part) + 38 * Smooth(0.68f, 1, part);
            up = 2.6f * Smooth(0.68f, 1, part);
        } else {
            // In the air the foot starts with what the ground ended with, way -1, 38 degrees and
            // 2.6 up, and ends with what the ground starts with, 1, -14 and 0. Both branches have
            // to change together, or the foot jumps.
            const f32 part = (phase - gait.ground) / (1 - gait.ground);
            way = -1 + 2 * Smooth(0, 1, part);
            up = gait.lift * std::sin(part * MATH_PI) + 2.6f * Smooth(0.3f, 0, part);
            foot.toesDown = 38 * Smooth(0.5f, 0, part) - 14 * Smooth(0.6f, 1, part);
        }
        const f32 inwards = direction.y != 0 ? 1.5f : 0;  // feet go nearly in one line
        foot.offset = {direction.x * way * step + (side ? inwards : -inwards), direction.y * way * step, up};
        // Against the leg of the same side: with the foot in front, WALK swings the arm 26 degrees
        // back, and the elbow opens from 16 to 16 - 9.1 = 6.9. Sideways there is no swing, as
        // direction.y is 0.
        const f32 swing = -way * gait.armSwing * direction.y;
        s.arms[side] = {swing + 4, 8, gait.elbow + 0.35f * swing, 0};
    }
    // Two rises in a cycle, one for each step. The highest point is -1.1, so the hips stay below
    // their height at rest.
    s.hips = {0.5f * Wave(t, 0.1f), 0, -1.1f - gait.bounce + gait.bounce * Wave(2 * t, -0.02f)};
    s.bow = gait.bow;
    // The hip above the front foot goes forward, and the trunk turns back by more: at 0 the hips
    // are 6 degrees to the left, and the chest is 11 - 6 = 5 to the right.
    s.hipTwist = 6 * Wave(t, 0.25f) * direction.y;
    s.twist = -11 * Wave(t, 0.25f) * direction.y;
    s.lean = 1.6f * Wave(t, 0.1f);
    // Takes back part of the bow to keep the face up: the 13 degrees of RUN leave the head 5.2
    // down.
    s.nod = -0.6f * gait.bow;
    return s;
}

// Hips and trunk together are turned 12 + 16 = 28 degrees to the left, and the head goes 20 back,
// so that the eyes are nearly ahead. Attack, Aim and Point build on this stance.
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
// The blow falls in the middle.
Stance Attack(f32 t, f32 force, u32 side) {
    // `back` draws the arm back and is gone at 0.5; `strike` starts at 0.34 and is nearly full at
    // 0.5, where MOTION_HIT comes. Both are 0 at either end, so a blow starts and ends in
    // Ready(0). Force changes the trunk and how far the arm goes back, but not the arm's own part
    // in the strike. `turn` reverses the twist for the left hand, because MakePose mirrors arms
    // but not the trunk.
    Stance s = Ready(0);
    const f32 back = Hold(t, 0, 0.5f, 0.2f) * force, strike = Hold(t, 0.34f, 1, 0.18f), turn = side ? -1 : 1;
    s.twist += turn * (-26 * back + 30 * strike * force);
    s.bow += 13 * strike * force - 5 * back;
    s.hips.y += 3.5f * strike * force - back;
    s.hips.z -= 1.5f * strike * force;
    ArmStance& arm = s.arms[side];
    arm.forward += 85 * back + 22 * strike;
    arm.out += 14 * back - 16 * strike;
    arm.elbow += 25 * back - 50 * strike;
    arm.hand = -62 * strike;
    s.arms[1 - side].forward -= 24 * strike;
    return s;
}
// Each half runs a whole Attack, so the blows fall at 0.25 and 0.75, where the events of `cuts`
// are. The hands change at 0.5 without a jump, as both attacks are in Ready(0) there.
Stance CutTwice(f32 t) {  // one hand after the other
    return t < 0.5f ? Attack(2 * t, 0.8f, 0) : Attack(2 * t - 1, 0.8f, 1);
}
// The left side faces the target: hips and trunk turn 22 + 30 = 52 degrees to the right, and the
// head turns 50 back. `drawn` goes from 0, the bow at ease, to 1, fully drawn.
Stance Aim(f32 drawn, f32 breath) {  // the bow is in the left hand
    Stance s = Ready(breath);
    s.bow = 2;
    s.hipTwist = -22;
    s.twist = -30;
    s.look = 50;
    s.arms[1] = {Blend(55.0f, 88.0f, drawn), Blend(20.0f, 46.0f, drawn), 8, 0, Blend(60.0f, 90.0f, drawn)};
    // The last 0.0f is an aim, not the lack of one: it keeps what the right hand holds level,
    // however the arm is turned.
    s.arms[0] = {Blend(40.0f, 84.0f, drawn), Blend(-14.0f, 22.0f, drawn), Blend(60.0f, 128.0f, drawn), 0, 0.0f};
    return s;
}
Stance Shoot(f32 t) {
    // Drawn by 0.3 and held until 0.7. The right hand starts to fly off at 0.58, so it is on its
    // way when MOTION_HIT comes at 0.6. Both ends are Aim(0, 0), which is also where the ready
    // loop of the bow starts.
    Stance s = Aim(Hold(t, 0, 1, 0.3f), 0);
    s.arms[0].out += 26 * Hold(t, 0.58f, 0.95f, 0.08f);  // the hand flies back
    return s;
}
constexpr u32 RIGHT = 0, LEFT = 1;  // arms

// Replaces one arm of any stance. An aim of 86 leaves the staff 4 degrees short of upright,
// whatever the trunk does. The grip counts for both hands.
Stance HoldStaff(Stance s, u32 side = RIGHT) {  // upright
    s.arms[side] = {6, 14, 78, 0, 86.0f};
    s.grip = 50;
    return s;
}
Stance Point(f32 t) {  // with a staff
    Stance s = HoldStaff(Ready(0));
    const f32 back = Hold(t, 0, 0.5f, 0.22f), thrust = Hold(t, 0.34f, 1, 0.2f);
    s.twist += -16 * back + 18 * thrust;
    s.bow += 6 * thrust;
    s.arms[0].forward += 30 * back + 62 * thrust;
    s.arms[0].elbow += 16 * back - 62 * thrust;
    // From 86 the staff tips back to 106, past upright, and then comes down to 36 as the arm
    // stretches.
    s.arms[0].aim = 86 + 20 * back - 50 * thrust;
    return s;
}
// SEQUENCE_CAST loops with `gather` at 1. SEQUENCE_SPELL starts in that same stance and lets go of
// it by 0.35, when `release` is full and MOTION_HIT comes, so that one runs on into the other.
Stance Cast(f32 gather, f32 release, f32 tremble) {
    Stance s = Stand(0);
    s.bow = 7 * gather - 3 * release;
    s.nod = -6 * release;
    s.hips.z -= 1.4f * gather;
    for (ArmStance& arm : s.arms) {
        arm.forward += 28 * gather + 84 * release + 5 * tremble;
        arm.out += 15 * gather + 20 * release + 4 * tremble;
        arm.elbow += 64 * gather + 6 * release;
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
// 0 is standing, 1 is on the back with the arms spread; Fall and the rise pass through what is
// between. A hand with an aim does not follow the body, so an aim that sinks from 20 to 0 lays the
// weapon level.
Stance Lie(f32 lying) {
    Stance s = Stand(0);
    s.lying = lying;
    s.nod = 10 * lying;
    const f32 aim = 20 * (1 - lying);  // in the end a weapon lies on the ground, too
    s.arms[0] = {-6 + 8 * (1 - lying), 34 * lying + 8, 22, 0, aim};
    s.arms[1] = {4, 46 * lying + 9, 30, 0, aim};
    return s;
}
Stance Fall(f32 t) {
    // The product of two rises is below either of them, so the body hardly moves at first and then
    // drops quickly. From 0.9 on it lies.
    Stance s = Lie(Smooth(0.12f, 0.9f, t) * Smooth(0.05f, 0.9f, t));
    const f32 flail = Hold(t, 0.05f, 0.8f, 0.25f);
    s.arms[0].forward += 40 * flail;
    s.arms[1].forward += 52 * flail;
    return s;
}
Stance PickUp(f32 t) {
    Stance s = Stand(0);
    // Lowest from 0.42 to 0.58, around the event at 0.5. The feet do not follow the hips, so the
    // knees bend by themselves.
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
    // The 3.5 swings do not come out even, which does no harm, as `up` is 0 at both ends.
    const f32 up = Hold(t, 0, 1, 0.22f), wave = up * Wave(t * 3.5f);
    s.arms[0].forward += 98 * up;
    s.arms[0].out += 24 * up + 7 * wave;
    s.arms[0].elbow += 52 * up + 13 * wave;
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

Stance Bow(f32 t) {
    Stance s = Stand(0);
    const f32 down = Hold(t, 0, 1, 0.35f);
    s.bow = 52 * down;
    s.nod = 14 * down;
    s.hips.y -= 3 * down;
    // `out` goes from 8 to -22, across the body, and the elbow to 95, which brings the right
    // forearm in front of the trunk.
    s.arms[0] = {3 + 34 * down, 8 - 30 * down, 17 + 78 * down};
    s.arms[1].forward -= 28 * down;
    return s;
}
Stance Cheer(f32 t) {
    Stance s = Stand(0);
    const f32 up = Hold(t, 0, 1, 0.2f), pump = up * Wave(3 * t);
    // Takes off 1.2, more than a pump can add, so the hips stay below where Stand has them.
    s.hips.z += (pump - 1.2f) * up;
    s.nod = -16 * up;
    for (ArmStance& arm : s.arms)
        arm = {3 + 150 * up + 8 * pump, 8 + 16 * up, 17 + 14 * up - 14 * pump};
    s.grip = 22 + 40 * up;
    return s;
}
Stance Dance(f32 t) {  // a step and a hop to each side
    Stance s;
    s.hips = {3 * Wave(t), 0, -2.4f + 1.3f * Wave(4 * t, 0.25f)};
    s.lean = -9 * Wave(t);
    s.hipTwist = 16 * Wave(t, 0.25f);
    s.twist = -26 * Wave(t, 0.25f);
    s.look = 14 * Wave(t);
    for (u32 side = 0; side < 2; ++side) {
        // A foot is up while the hips are over the other one: the right foot in the second half,
        // when Wave(t) is below 0. The square of `lift` lets the height start and end softly where
        // max cuts the wave off.
        const f32 phase = 0.5f * static_cast<f32>(side), lift = std::max(-Wave(t, phase), 0.0f);
        s.feet[side] = {{side ? -2.0f : 2.0f, 6 * lift, 7 * lift * lift}, 24 * lift};
        s.arms[side] = {70 + 62 * Wave(t, phase), 30, 62 + 20 * Wave(2 * t)};
    }
    return s;
}
Stance Sit(f32 down, f32 breath) {  // on the ground, the arms on the knees
    Stance s = Stand(breath);
    // Sit(0, 0) is Stand(0), and Sit(1, 0) is the start of the loop SEQUENCE_SIT, so sitting down,
    // sitting and standing up join.
    s.hips = Blend(s.hips, Coord3f{0, -9, -33}, down);
    // The extra bow is 26 degrees half way and 0 at both ends: the trunk goes forward to balance
    // the hips, which go back.
    s.bow += 14 * down + 26 * std::sin(down * MATH_PI);
    s.nod -= 10 * down;
    for (u32 side = 0; side < 2; ++side) {
        s.feet[side].offset = Blend(s.feet[side].offset, Coord3f{side ? -2.0f : 2.0f, 14, 0}, down);
        s.arms[side].forward += 52 * down;
        s.arms[side].elbow += 20 * down;
    }
    return s;
}

// ---- From stances to bones ----

Turn MakeArmTurn(const CFigure& figure, const ArmStance& arm) {
    // `way` has length 1, with x outwards, y ahead and z up: 90 forward and 0 out give {0, 1, 0}.
    // The turn starts from the arm's own direction at rest, so equal angles look the same on both
    // figures.
    const f32 out = arm.out * MATH_PI / 180, forward = arm.forward * MATH_PI / 180;
    const Coord3f way = {std::sin(out), std::sin(forward) * std::cos(out), -std::cos(forward) * std::cos(out)};
    return TurnTo(figure.joints[BONE_FOREARM] - figure.joints[BONE_ARM], way);
}

// Turns are relative to the parent bone, so whatever is meant in the axes of the model, an aimed
// hand or a foot on the ground, has to undo the turns above it. Hence the order: hips and spine
// first, then collar, arm and forearm, then the hand.
Pose MakePose(const CFigure& figure, const Stance& s) {
    Pose pose;
    const Turn lying = MakeTurn(X, 84 * s.lying);
    pose.turns[BONE_HIPS] = lying * MakeTurn(Z, s.hipTwist);
    // Half for the spine and half for the chest, which adds up because the one carries the other;
    // neck and head share theirs likewise. Turns about X tip the body backwards, so bow and nod
    // are negated.
    const Turn spine = MakeTurn(Z, s.twist / 2) * MakeTurn(Y, s.lean / 2) * MakeTurn(X, -s.bow / 2);
    pose.turns[BONE_SPINE] = pose.turns[BONE_CHEST] = spine;
    const Turn head = MakeTurn(Z, s.look / 2) * MakeTurn(X, -s.nod / 2);
    pose.turns[BONE_NECK] = pose.turns[BONE_HEAD] = head;

    const Coord3f& rest = figure.joints[BONE_HIPS];
    // Lying brings the hips to 4.4 above the ground whatever their height at rest, since rest.z
    // cancels out.
    const Coord3f hips = rest + Blend(s.hips, {0, -6, 4.4f - rest.z}, s.lying);
    pose.hips = hips - rest;
    for (u32 side = 0; side < 2; ++side) {
        const auto set = [&](u8 bone, const Turn& turn) {
            pose.turns[side ? BoneMirror(bone) : bone] = side ? Mirror(turn) : turn;
        };
        // Beyond 40 degrees out the collar helps to lift the arm: 46 gives 6 * 0.3 = 1.8 degrees.
        const ArmStance& arm = s.arms[side];
        // The hinge is at right angles to the forearm and to the way ahead, so that an elbow above
        // 0 brings the hand forward. About `flat` the fingers close towards the body.
        const Coord3f along = MathNormalize(figure.joints[BONE_HAND] - figure.joints[BONE_FOREARM]);
        const Coord3f hinge = MathCross(along, Y), flat = MathCross(along, hinge);
        set(BONE_COLLAR, MakeTurn(Y, -std::max(arm.out - 40, 0.0f) * 0.3f));
        set(BONE_ARM, MakeArmTurn(figure, arm));
        set(BONE_FOREARM, MakeTurn(hinge, arm.elbow));
        set(BONE_HAND, MakeTurn(hinge, arm.hand));
        if (arm.aim) {
            // All that the bones from the hips to the forearm have turned. Its reverse cancels it,
            // so that in the model the hand is turned by the aim alone; a bone missing from the
            // list would tilt the weapon. The left side's turns are mirrored already, and a turn
            // about X is its own mirror image, so `set` is not needed.
            Turn forearm = pose.turns[BONE_HIPS] * spine * spine;
            for (const u8 bone : {BONE_COLLAR, BONE_ARM, BONE_FOREARM})
                forearm = forearm * pose.turns[side ? BoneMirror(bone) : bone];
            pose.turns[side ? BoneMirror(BONE_HAND) : u8{BONE_HAND}] = Back(forearm) * MakeTurn(X, *arm.aim);
        }
        set(BONE_FINGERS, MakeTurn(flat, -s.grip));

        // The leg reaches from the hip to the foot, its knee in front. All of it is thought of as the right one.
        const f32 mirror = side ? -1.0f : 1.0f;
        const auto toRight = [&](Coord3f v) { return Coord3f{v.x * mirror, v.y, v.z}; };
        // The left leg is solved as a right one in a mirrored world: places and hips go through
        // the mirror here, and `set` mirrors the results back.
        const Turn hipTurn = side ? Mirror(pose.turns[BONE_HIPS]) : pose.turns[BONE_HIPS];
        const Coord3f hip = toRight(hips) + Apply(hipTurn, figure.joints[BONE_THIGH] - rest);
        // A standing foot has its place in the model, not on the hips, so it stays where it is
        // when they sink or sway. A lying one goes along with the hips, as at rest.
        const Coord3f standing = figure.joints[BONE_FOOT] + toRight(s.feet[side].offset);
        const Coord3f stretched = toRight(hips) + Apply(hipTurn, figure.joints[BONE_FOOT] - rest);
        const Coord3f foot = Blend(standing, stretched, s.lying);
        const Reach leg = ReachFor(figure.joints + BONE_THIGH, hip, foot, Apply(hipTurn, {0.06f, 1, 0}));
        // A standing foot points ahead even when the hips twist. Lie has no hip twist, so there is
        // no jump when `lying` leaves 0. Below, each turn is brought onto its parent with Back,
        // and the toes take back up to 34 degrees to stay flat: at 38 they point just 4 down.
        const Turn footTurn = (s.lying > 0 ? hipTurn : NO_TURN) * MakeTurn(X, -s.feet[side].toesDown);
        set(BONE_THIGH, Back(hipTurn) * leg.upper);
        set(BONE_SHIN, Back(leg.upper) * leg.lower);
        set(BONE_FOOT, Back(leg.lower) * footTurn);
        set(BONE_TOES, MakeTurn(X, std::clamp(s.feet[side].toesDown, 0.0f, 34.0f)));
    }
    return pose;
}

std::vector<Motion> MakeMotions(const CFigure& figure) {
    const std::vector<std::pair<f32, u8>> steps = {{0, MOTION_RIGHT_STEP}, {0.5f, MOTION_LEFT_STEP}};
    // The pose functions keep a reference to the figure, so it has to live until AddSkeleton has
    // sampled them.
    const auto show = [&figure](const auto& stance) {
        return [&figure, stance](f32 t) { return MakePose(figure, stance(t)); };
    };
    const auto gait = [&](const Gait& gait, const Coord2f& direction) {
        return show([=](f32 t) { return Walk(t, gait, direction); });
    };
    constexpr Gait WALK = {90, 0.84f, 0.56f, 3.4f, 0.5f, 3, 26, 16}, RUN = {280, 0.58f, 0.27f, 9, 1.3f, 13, 46, 78};
    constexpr Gait SLOW = {70, 0.86f, 0.6f, 3, 0.4f, 2, 14, 24};
    // Speed 0 makes steps of length 0: the feet go up and down in place. The turning itself is not
    // in these poses, and both directions look the same.
    constexpr Gait TURN = {0, 0.6f, 0.6f, 2.4f, 0.2f, 1, 0, 16};
    const auto attack = [&](SequenceId id, f32 seconds, f32 force, u32 side) {
        return Motion{id, seconds, show([=](f32 t) { return Attack(t, force, side); }), {{0.5f, MOTION_HIT}}};
    };
    const auto cuts = [&](ESequenceKey key) {
        return Motion{{key, HELD_PAIR}, 1.1f, show(CutTwice), {{0.25f, MOTION_HIT}, {0.75f, MOTION_SECOND_HIT}}};
    };
    const auto point = [&](ESequenceKey key, EHeld held) {
        return Motion{{key, held}, 1, show(Point), {{0.5f, MOTION_HIT}}};
    };
    const auto lean = [&](SequenceId id, u32 side) {  // on something long
        return Motion{id, 4, show([=](f32 t) { return HoldStaff(Stand(t), side); })};
    };
    // The idle loop has to stay first, as AddSkeleton stores the first motion a second time under
    // FIRST_SEQUENCE.
    return {{SEQUENCE_IDLE, 4, show(Stand)},
            {SEQUENCE_WALK, WALK.seconds, gait(WALK, {0, 1}), steps},
            {SEQUENCE_RUN, RUN.seconds, gait(RUN, {0, 1}), steps},
            {SEQUENCE_BACKWARDS, SLOW.seconds, gait(SLOW, {0, -1}), steps},
            {SEQUENCE_LEFT, SLOW.seconds, gait(SLOW, {-1, 0}), steps},
            {SEQUENCE_RIGHT, SLOW.seconds, gait(SLOW, {1, 0}), steps},
            {SEQUENCE_READY, 2.4f, show(Ready)},
            attack(SEQUENCE_ATTACK, 0.9f, 1, 0),
            attack(SEQUENCE_CRITICAL, 1.1f, 1.3f, 0),
            attack({SEQUENCE_ATTACK, HELD_SWORD}, 0.9f, 1, 0),  // without one it cuts twice, as a pair does
            attack({SEQUENCE_CRITICAL, HELD_SWORD}, 1.1f, 1.3f, 0),
            attack({SEQUENCE_ATTACK, HELD_SWORD_AND_SHIELD}, 0.9f, 1, 0),
            attack({SEQUENCE_CRITICAL, HELD_SWORD_AND_SHIELD}, 1.1f, 1.3f, 0),
            attack({SEQUENCE_ATTACK, HELD_HAMMER}, 1.1f, 1.2f, 1),
            attack({SEQUENCE_CRITICAL, HELD_HAMMER}, 1.3f, 1.4f, 1),
            cuts(SEQUENCE_ATTACK),
            cuts(SEQUENCE_CRITICAL),
            {{SEQUENCE_READY, HELD_HAMMER}, 2.4f, show(Ready)},
            {{SEQUENCE_READY, HELD_BOW}, 2.4f, show([](f32 t) { return Aim(0, t); })},
            {{SEQUENCE_ATTACK, HELD_BOW}, 1.3f, show(Shoot), {{0.1f, MOTION_NOCK}, {0.6f, MOTION_HIT}}},
            {{SEQUENCE_CRITICAL, HELD_BOW}, 1.3f, show(Shoot), {{0.1f, MOTION_NOCK}, {0.6f, MOTION_HIT}}},
            lean({SEQUENCE_IDLE, HELD_STAFF}, RIGHT),
            lean({SEQUENCE_IDLE_VARIANT, HELD_STAFF}, RIGHT),
            lean(FIGURE_WITH_STAFF, RIGHT),
            lean({SEQUENCE_IDLE, HELD_SCYTHE}, LEFT),
            lean({SEQUENCE_IDLE_VARIANT, HELD_SCYTHE}, LEFT),
            lean(FIGURE_WITH_SCYTHE, LEFT),
            point(SEQUENCE_ATTACK, HELD_STAFF),
            point(SEQUENCE_CRITICAL, HELD_STAFF),
            point(SEQUENCE_ATTACK, HELD_WAND),
            point(SEQUENCE_CRITICAL, HELD_WAND),
            {SEQUENCE_CAST, 1.2f, show([](f32 t) { return Cast(1, 0, Wave(t)); })},
            {SEQUENCE_SPELL,
             0.9f,
             show([](f32 t) { return Cast(Smooth(0.35f, 0.05f, t), Hold(t, 0.1f, 1, 0.25f), 0); }),
             {{0.35f, MOTION_HIT}}},
            {SEQUENCE_STRUCK, 0.5f, show(Struck)},
            {SEQUENCE_FALL, 0.9f, show(Fall), {}, true},
            {SEQUENCE_RISE, 1.5f, show([](f32 t) { return Lie(1 - Smooth(0, 1, t)); })},
            {SEQUENCE_DIE, 1.5f, show([](f32 t) { return Fall(Smooth(0.1f, 1, t)); }), {}, true},
            {SEQUENCE_LIE, 1, show([](f32) { return Lie(1); })},
            {SEQUENCE_PICK_UP, 1.3f, show(PickUp), {{0.5f, MOTION_HIT}}},
            {SEQUENCE_TURN_LEFT, TURN.seconds, gait(TURN, {-1, 0})},
            {SEQUENCE_TURN_RIGHT, TURN.seconds, gait(TURN, {1, 0})},
            {SEQUENCE_IDLE_VARIANT, 3.2f, show(Stretch)},
            {SEQUENCE_SIT_DOWN, 1.2f, show([](f32 t) { return Sit(Smooth(0, 1, t), 0); }), {}, true},
            {SEQUENCE_SIT, 4, show([](f32 t) { return Sit(1, t); })},
            {SEQUENCE_STAND_UP, 1, show([](f32 t) { return Sit(Smooth(1, 0, t), 0); })},
            {EMOTE_WAVE, 2.6f, show(Greet)},
            {EMOTE_BOW, 2.4f, show(Bow)},
            {EMOTE_CHEER, 2.2f, show(Cheer)},
            {EMOTE_DANCE, 1.6f, show(Dance)}};
}

}  // namespace

// Adds four jobs: for each sex a skeleton with all motions, and one with nothing but the loop of
// Present. Each job makes its own figure and model and copies its arguments, as the loop variables
// may be gone when it runs.
void PackSkeletons() {
    const auto pack = [](u32 sex, bool isPresented) {
        const CFigure figure(sex);
        StoredModel model;
        // CPart::MakeModel gives parts the same signature, so the two have to change together.
        model.modelSignature = PEOPLE_SIGNATURE + sex;
        model.isComposited = true;
        model.extents = {{0, 11, 72, 0}, {1, 20, 72, 0}};  // the second one for the marks around the feet
        // Four fifths of the way from the hand's joint to that of the fingers. Offsets count from
        // the bone's joint, and for the left hand x is negated.
        const Coord3f palm = (figure.joints[BONE_FINGERS] - figure.joints[BONE_HAND]) * 0.8f;
        const Coord3f shield = {-palm.x - 2.2f, palm.y, palm.z};  // before the hand, even when that is stretched
        const std::vector<ActionPoint> points = {{36543, BONE_ROOT, {}},
                                                 {0x002AE38F, BoneMirror(BONE_HAND), shield},
                                                 {0x00009A20, BONE_HEAD, {0, 0, 4}},  // also where portraits look
                                                 {0x5F19EA9B, BONE_HAND, palm},
                                                 {0x0932B878, BoneMirror(BONE_HAND), {-palm.x, palm.y, palm.z}},
                                                 {0x5F19F6F2, BONE_FOOT, {0, 1.5f, -3.4f}},
                                                 {0x0932A411, BoneMirror(BONE_FOOT), {0, 1.5f, -3.4f}}};
        const auto present = [&figure](f32 t) { return MakePose(figure, Present(t)); };
        AddSkeleton(figure.joints, points,
                    isPresented ? std::vector<Motion>{{SEQUENCE_IDLE, 4, present}} : MakeMotions(figure), &model);
        SoundAddToBody(&model, sex ? VOICE_WOMAN : VOICE_MAN);
        PackStore(isPresented ? GetPresentedSkeletonModel(sex) : GetSkeletonModel(sex), model.Write());
    };
    for (u32 sex = 0; sex < 2; ++sex)
        for (const bool isPresented : {false, true})
            PackAddJob([=] { pack(sex, isPresented); });
}
