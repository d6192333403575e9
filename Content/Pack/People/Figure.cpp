/*
 * Describes a human body as a distance field, below 0 inside: the constructor places the joints,
 * and the other methods melt limbs and blobs together around them. Body takes in Arm and Leg,
 * while Head stands apart with a neck of its own that overlaps Body's. Body and Head fold x to its
 * absolute value, so shapes are given for the positive side alone, and Arm and Leg expect a point
 * already folded. Height is z, and the front is positive y.
 */
#include "Pack/People/Figure.h"

CFigure::CFigure(u32 sex) : isMale(!sex) {
    const f32 shoulder = Pick(7.3f, 6.0f), hip = Pick(3.5f, 3.6f);
    joints[BONE_HIPS] = {0, 0, 38.5f};
    joints[BONE_SPINE] = {0, -0.4f, 43.5f};
    joints[BONE_CHEST] = {0, -0.7f, 49.5f};
    joints[BONE_NECK] = {0, -0.9f, 59.5f};
    joints[BONE_HEAD] = {0, -0.4f, 63.4f};
    joints[BONE_COLLAR] = {1.2f, -0.4f, 58.2f};
    joints[BONE_ARM] = {shoulder, -0.6f, 57.2f};
    // The arm hangs outwards at about 38 degrees from upright, and each joint builds on the one
    // before, so their order matters. With the shoulder at 7.3 and an arm of 12.6 the elbow comes
    // to about x 15.1, z 47.3.
    const Coord3f down = MathNormalize(Coord3f{0.62f, 0.02f, -0.78f});
    const f32 armLength = Pick(12.6f, 11.8f), forearmLength = Pick(10.6f, 9.9f);
    joints[BONE_FOREARM] = joints[BONE_ARM] + down * armLength;
    joints[BONE_HAND] = joints[BONE_FOREARM] + MathNormalize(down + Coord3f{0, 0.1f, 0}) * forearmLength;
    joints[BONE_FINGERS] = joints[BONE_HAND] + MathNormalize(down + Coord3f{0, 0.1f, 0}) * Pick(3.9f, 3.5f);
    fingertips = joints[BONE_FINGERS] + MathNormalize(down + Coord3f{-0.1f, 0.12f, 0}) * Pick(3.6f, 3.4f);
    joints[BONE_THIGH] = {hip, 0, 37.5f};
    joints[BONE_SHIN] = {hip + 0.3f, 0.5f, 20.2f};
    joints[BONE_FOOT] = {hip + 0.4f, -0.9f, 3.6f};
    joints[BONE_TOES] = {hip + 0.9f, 3.8f, 1.2f};
    // Only one joint of each pair is set above. The test other > bone copies it once and passes
    // over a bone that is its own mirror, so the joints set by hand must be the lower numbered of
    // their pairs.
    for (u8 bone = 0; bone < BONES; ++bone)
        if (const u8 other = BoneMirror(bone); other > bone)
            joints[other] = {-joints[bone].x, joints[bone].y, joints[bone].z};
}

f32 CFigure::Arm(const Coord3f& p) const {
    const Coord3f &shoulder = joints[BONE_ARM], &elbow = joints[BONE_FOREARM], &wrist = joints[BONE_HAND];
    const f32 size = Pick(1, 0.76f);
    f32 d = Limb(p, shoulder, elbow, 1.95f * size, 1.45f * size);
    d = Join(d,
             Limb(p, Blend(shoulder, elbow, 0.35f) + Coord3f{0, 0.45f, 0}, Blend(shoulder, elbow, 0.75f), 1.65f * size,
                  1.2f * size),
             1.2f);
    d = Join(d, Limb(p, Blend(elbow, wrist, 0.02f), Blend(elbow, wrist, 0.35f), 1.4f * size, 1.55f * size), 1);
    d = Join(d, Limb(p, Blend(elbow, wrist, 0.3f), wrist, 1.45f * size, 0.92f * size), 1);
    // The hand: flat, its thumb in front.
    const Coord3f& knuckles = joints[BONE_FINGERS];
    const Coord3f along = MathNormalize(knuckles - wrist), across = {0, 1, 0};
    const Coord3f flat = MathNormalize(MathCross(along, across));
    const Coord3f h = p - Blend(wrist, knuckles, 0.55f);
    // The hand has axes of its own, since it follows the slanted arm. Stretching the flat one by
    // 1.9 thins the blob by as much: a radius of 1.55 becomes about 0.82.
    const Coord3f local = {MathDot(h, flat) * 1.9f, MathDot(h, across), MathDot(h, along)};
    const f32 hand = Pick(1, 0.88f);
    f32 palm = Blob(local, {}, {1.55f * hand, 1.6f * hand, 2.7f * hand});
    const Coord3f f = p - Blend(knuckles, fingertips, 0.42f);
    const Coord3f fingers = {MathDot(f, flat) * 1.9f, MathDot(f, across), MathDot(f, along)};
    palm = Join(palm, Blob(fingers, {}, {1.1f * hand, 1.35f * hand, 2.5f * hand}), 0.8f);
    const Coord3f thumb = Blend(wrist, knuckles, 0.35f) + Coord3f{0, 1.1f * hand, 0};
    palm = Join(
        palm, Limb(p, thumb, thumb + along * (2.9f * hand) + Coord3f{-0.3f, 1.2f * hand, 0}, 0.6f * hand, 0.42f * hand),
        0.7f);
    return Join(d, palm, 0.9f);
}

f32 CFigure::Leg(const Coord3f& p) const {
    const Coord3f &hip = joints[BONE_THIGH], &knee = joints[BONE_SHIN], &ankle = joints[BONE_FOOT];
    const Coord3f& toes = joints[BONE_TOES];
    const f32 size = Pick(1, 0.94f), shin = Pick(1, 0.86f);
    f32 d = Limb(p, hip + Coord3f{0.1f, -0.1f, 0}, knee, 3.35f * size, 1.95f * size);
    d = Join(d,
             Limb(p, Blend(hip, knee, 0.2f) + Coord3f{0.3f, 0.7f, 0}, Blend(hip, knee, 0.75f) + Coord3f{0, 0.6f, 0},
                  2.6f * size, 1.7f * size),
             1.5f);
    d = Join(d, Blob(p, knee + Coord3f{0, 0.35f, 0.1f}, {1.75f * shin, 1.8f * shin, 2.1f}), 1);
    d = Join(d, Limb(p, knee + Coord3f{0, -0.2f, -1}, ankle, 1.7f * shin, 1.12f * shin), 1);
    d = Join(d, Blob(p, Blend(knee, ankle, 0.3f) + Coord3f{0.1f, -0.9f, 0}, {1.85f * shin, 1.75f * shin, 4.6f}), 1.2f);
    // The foot stands on the ground.
    const f32 foot = Pick(1, 0.88f);
    // Only x and y come from the joints; the heights are fixed near the ground. The round sole
    // dips below it, to 1.1 - 1.5 = -0.4 at the ball of the foot, and the cut at the end makes it
    // flat.
    f32 sole = Limb(p, {ankle.x, ankle.y - 0.9f, 1.3f}, {toes.x, toes.y - 0.4f, 1.1f}, 1.35f * foot, 1.5f * foot);
    sole = Join(
        sole, Limb(p, {toes.x, toes.y, 0.85f}, {toes.x + 0.1f, toes.y + 2.1f, 0.7f}, 1.45f * foot, 0.95f * foot), 0.8f);
    d = Join(d, sole, 1.6f);
    // Keeps only what lies both in the leg and above z 0.05: at z 0 the result is at least 0.05,
    // which is outside.
    return std::max(d, 0.05f - p.z);
}

f32 CFigure::Body(const Coord3f& point) const {
    // A blob off the middle, like the one at x 2.4 below, thereby appears on both sides, and one
    // Arm and one Leg serve for two.
    const Coord3f p = {std::fabs(point.x), point.y, point.z};
    f32 d = Blob(p, {0, -0.5f, 52}, {Pick(6.3f, 5.0f), Pick(4.1f, 3.4f), Pick(8.6f, 7.8f)});
    d = Join(d, Blob(p, {0, 0, 44.5f}, {Pick(5.0f, 4.1f), Pick(3.5f, 3.1f), 7}), 3);
    d = Join(d, Blob(p, {0, -0.2f, 39}, {Pick(5.6f, 6.0f), Pick(3.9f, 4.1f), 4.6f}), 3);
    d = Join(d, Blob(p, {2.4f, -1.9f, 37.6f}, {2.9f, 2.7f, Pick(3.0f, 3.3f)}), 1.6f);
    if (isMale)
        d = Join(d, Blob(p, {2.9f, 2.1f, 54.2f}, {3.2f, 1.7f, 2.5f}), 1.6f);
    else
        d = Join(d, Blob(p, {2.25f, 2.1f, 52.6f}, {2.2f, 2.2f, 2.3f}), 1.3f);
    // Shoulders and neck.
    const Coord3f& shoulder = joints[BONE_ARM];
    d = Join(d, Limb(p, {0, -1, 58}, shoulder + Coord3f{-1, 0, 0.3f}, Pick(2.2f, 1.7f), Pick(1.9f, 1.5f)), 2.2f);
    d = Join(d, Limb(p, {0, -1.2f, 61.2f}, {Pick(5.0f, 3.9f), -0.9f, 58.4f}, Pick(1.6f, 1.2f), Pick(1.5f, 1.1f)), 2);
    d = Join(d, Limb(p, {0, -1, 58}, {0, -0.3f, 65}, Pick(2.15f, 1.65f), Pick(2.0f, 1.55f)), 1.2f);
    d = Join(d, Blob(p, shoulder + Coord3f{0.3f, 0, -0.5f}, {Pick(2.6f, 1.9f), Pick(2.5f, 1.9f), Pick(3.0f, 2.3f)}),
             1.8f);
    d = Join(d, Arm(p), 1.4f);
    return Join(d, Leg(p), 1.6f);
}

f32 CFigure::Head(const Coord3f& point, const FaceShape& face) const {
    const Coord3f p = {std::fabs(point.x), point.y, point.z};
    const f32 size = Pick(1, 0.95f);
    f32 d = Blob(p, {0, -0.5f, 68.1f}, {3.05f * size, 3.8f * size, 3.85f * size});
    // The numbers in face are added to sizes or places, so zeros give the plain head. The jaw
    // widens this blob and the next, which have to change together.
    d = Join(d, Blob(p, {0, 1.0f, 65.4f}, {(Pick(2.3f, 2.2f) + face.jaw) * size, 2.45f * size, 3.0f}), 1.4f);
    d = Join(d, Blob(p, {Pick(1.35f, 1.1f), 0.4f, 64.2f}, {Pick(1.1f, 0.75f) + face.jaw, Pick(1.9f, 1.7f), 1.2f}),
             1.1f);
    d = Join(d, Blob(p, {0, 2.75f + face.chin, 62.9f}, {Pick(1.05f, 0.75f), 0.85f, 0.85f}), 1);
    d = Join(d, Blob(p, {1.5f, 2.1f, 66.25f}, {0.95f, 0.85f + face.cheeks, 0.8f}), 1.1f);
    d = Join(d, Limb(p, {0, 3.05f, 68.75f}, {1.75f, 2.5f, 68.65f}, Pick(0.5f, 0.36f), Pick(0.42f, 0.3f)), 0.5f);
    // The sockets come before the eyes, or Carve would act on the eyes as well.
    d = Carve(d, Blob(p, {1.32f, 3.75f, 67.65f}, {1.0f, Pick(0.72f, 0.62f), 0.62f}), 0.5f);
    d = Join(d, Blob(p, {1.3f, 2.42f, 67.6f}, {0.72f, 0.62f, 0.5f}), 0.12f);  // eyes
    // Only the tip follows face.nose; the bridge and the nostrils, which come next, stay where
    // they are.
    d = Join(
        d, Limb(p, {0, 3.1f, 68.3f}, {0, Pick(3.95f, 3.7f) + face.nose, 66.3f}, Pick(0.26f, 0.2f), Pick(0.42f, 0.31f)),
        0.35f);
    d = Join(d, Blob(p, {Pick(0.36f, 0.28f), Pick(3.5f, 3.35f), 66.08f}, {Pick(0.36f, 0.28f), 0.4f, 0.28f}), 0.25f);
    d = Join(d, Blob(p, {0, Pick(3.15f, 3.2f), 65.02f}, {0.95f, 0.42f, Pick(0.22f, 0.27f)}), 0.25f);  // lips
    d = Join(d, Blob(p, {0, Pick(3.08f, 3.15f), 64.55f}, {0.75f, 0.45f, Pick(0.25f, 0.31f)}), 0.25f);
    d = Join(d, Blob(p, {3.02f * size, -0.45f, 67}, {0.3f, 0.8f, 1.15f}), 0.3f);
    // This neck ends at the same point as the one in Body and is a trace thicker at its lower end,
    // so the two overlap.
    return Join(d, Limb(p, {0, -1, 57}, {0, -0.3f, 65}, Pick(2.2f, 1.7f), Pick(2.0f, 1.55f)), 0.9f);
}
