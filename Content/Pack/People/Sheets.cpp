/*
 * Describes the sheets that cover a person's head, trunk, hips, arms, legs and feet. Each
 * description carries two functions: one turns the way along the sheet, 0 to 1, into an origin and
 * a tilt for the search of a row's points, the other names the bones that a point found there
 * follows. They hold copies of the figure's joints and of the limits they were given, so a sheet
 * can outlive the arguments it was made from. Where a sheet has to close, its rows stop moving and
 * fan out from one origin instead.
 */
#include "Pack/People/Sheets.h"

namespace {

f32 Degrees(f32 degrees) {
    return degrees * MATH_PI / 180;
}

// Smooth is given its limits in reverse, so `arm` is 1 within 1.2 of the joint and 0 from 4.2 on.
// At a distance of 2.7 it is 0.5.
std::vector<u8> FollowTrunk(const CFigure& figure, const Coord3f& p) {
    // Around the shoulders the skin follows the arm a little.
    const f32 arm = Smooth(4.2f, 1.2f, MathLength(p - figure.joints[BONE_ARM]));
    // Naming a bone again adds to its weight: the arm gets a half up to a distance of about 2.5,
    // then a quarter up to about 3.3.
    if (arm > 0.6f) return {BONE_CHEST, BONE_ARM};
    if (arm > 0.2f) return {BONE_CHEST, BONE_CHEST, BONE_CHEST, BONE_ARM};
    return PartFollow(p.z, {{41.5f, BONE_HIPS, BONE_SPINE, 2.6f},
                            {47, BONE_SPINE, BONE_CHEST, 2.6f},
                            {60.2f, BONE_CHEST, BONE_NECK, 1.4f}});
}

std::vector<u8> FollowSkirt(const Coord3f& p) {
    // The trunk sheet comes here below 39. Hips alone down to 37 match what FollowTrunk gives just
    // above, so the skin has no step there.
    if (p.z > 37) return {BONE_HIPS};
    if (p.z > 33) return {BONE_HIPS, BONE_HIPS, BONE_HIPS, p.x > 1.5f ? BONE_THIGH : BONE_HIPS};
    // Near the middle both thighs pull alike, a quarter each, so the cloth between the legs leans
    // to neither side. Farther out, at x = 3 and z = 30, the right thigh has a half.
    if (p.x < 1.5f) return {BONE_HIPS, BONE_HIPS, BONE_THIGH, BONE_LEFT_THIGH};
    return {BONE_HIPS, BONE_THIGH};
}

}  // namespace

// From the crown over the face down to the neck.
PartSheet MakeHeadSheet(const CFigure&, const SheetLook& look) {
    return {.columns = look.columns,
            .rows = look.rows,
            .isLimb = false,
            .place = look.place,
            .material = look.material,
            .row =
                [](f32 along) {
                    // Most rows go to the face: between these marks the tilt sinks from 48 to -52
                    // degrees, so at 0.49, halfway, it is -2, almost level.
                    constexpr f32 FACE = 0.18f, NECK = 0.8f;
                    PartRow row = {.origin = {0, -0.2f, 66.4f}, .reach = 9};
                    if (along < FACE) {
                        // Starts at 89 degrees, not 90, because straight up all columns of the row
                        // would look in the same direction.
                        row.lift = Degrees(Blend(89, 48, along / FACE));
                    } else if (along < NECK) {
                        row.lift = Degrees(Blend(48, -52, (along - FACE) / (NECK - FACE)));
                    } else {
                        const f32 part = (along - NECK) / (1 - NECK);
                        // The root levels the directions sooner than the origin sinks. At 0.85 the
                        // part is 0.25: the tilt is already halfway, at -26, while the origin has
                        // gone only a quarter of the way down.
                        row.lift = Degrees(Blend(-52, 0, std::sqrt(part)));
                        row.origin = Blend(row.origin, {0, -1, 58}, part);
                    }
                    return row;
                },
            .bones =
                [](const Coord3f& p, f32) {
                    // The border between neck and head slopes. At a height of 61, a point 4 in
                    // front counts as 63 and goes mostly with the head, while one 4 behind counts
                    // as 59 and is shared by chest and neck.
                    return PartFollow(p.z + 0.5f * p.y,
                                      {{59, BONE_CHEST, BONE_NECK, 1.2f}, {62.6f, BONE_NECK, BONE_HEAD, 1.3f}});
                },
            .front = 1.35f};
}

PartSheet MakeTrunkSheet(const CFigure& figure, const SheetLook& look, f32 top, f32 bottom) {
    return {
        .columns = look.columns,
        .rows = look.rows,
        .isLimb = false,
        .place = look.place,
        .material = look.material,
        .row =
            [=](f32 along) {
                // Down the neck and over the shoulders, then straight down.
                constexpr f32 SHOULDERS = 0.26f, HEIGHT = 54.5f;
                const f32 shoulder = figure.joints[BONE_ARM].x;
                // A top above 60 only says that the sheet begins at the neck; its exact value is
                // not used. Lower tops give level rows all the way.
                if (top > 60 && along < SHOULDERS) {
                    const f32 lift = Degrees(Blend(71, 0, along / SHOULDERS));
                    return PartRow{.origin = {0, -0.9f, HEIGHT}, .lift = lift, .reach = shoulder + 1.2f};
                }
                // Starts again from HEIGHT at the end of the fan, so the rows go on without a gap.
                // With a bottom of 36, 0.63 along gives 45.25.
                const f32 height =
                    top > 60 ? Blend(HEIGHT, bottom, (along - SHOULDERS) / (1 - SHOULDERS)) : Blend(top, bottom, along);
                // Ties the reach to the shoulder joint, so the search ends a little outside of it
                // and does not run on along the arm. From 37 down there is room for a wide skirt.
                const f32 reach = height > 37 ? shoulder + Blend(1.6f, 0.6f, Smooth(50, 55, height)) : 14;
                return PartRow{.origin = {0, Blend(-0.3f, -0.9f, Smooth(48, HEIGHT, height)), height}, .reach = reach};
            },
        .bones = [=](const Coord3f& p, f32) { return p.z < 39 ? FollowSkirt(p) : FollowTrunk(figure, p); }};
}

// Closed between the legs.
PartSheet MakeHipSheet(const CFigure&, const SheetLook& look, f32 top) {
    return {.columns = look.columns,
            .rows = look.rows,
            .isLimb = false,
            .place = look.place,
            .material = look.material,
            .row =
                [=](f32 along) {
                    // Level rows go down to CENTER, then the rest fan downwards from there to
                    // close the sheet. At 0.8 the tilt is -42.5 degrees and the reach 6.
                    constexpr f32 SIDES = 0.6f, CENTER = 37.4f;
                    if (along < SIDES) return PartRow{.origin = {0, 0, Blend(top, CENTER, along / SIDES)}, .reach = 8};
                    const f32 part = (along - SIDES) / (1 - SIDES);
                    return PartRow{.origin = {0, 0, CENTER}, .lift = Degrees(-85 * part), .reach = Blend(8, 4, part)};
                },
            .bones =
                [](const Coord3f& p, f32) {
                    // Points near the middle stay with the hips however the thighs move. The
                    // others are shared around 36.5, and at 39 they are nearly all hips too, so
                    // the two cases meet.
                    if (p.z < 39 && p.x > 1.2f) return PartFollow(p.z, {{36.5f, BONE_THIGH, BONE_HIPS, 2.6f}});
                    return PartFollow(p.z, {{41.5f, BONE_HIPS, BONE_SPINE, 2.6f}});
                }};
}

// Measured along the bones by way of the elbow, as MakeArmSheet measures `from` and `to`.
f32 GetWristLength(const CFigure& figure) {
    return MathLength(figure.joints[BONE_FOREARM] - figure.joints[BONE_ARM]) +
           MathLength(figure.joints[BONE_HAND] - figure.joints[BONE_FOREARM]);
}

f32 GetFingertipLength(const CFigure& figure) {
    return GetWristLength(figure) + MathLength(figure.fingertips - figure.joints[BONE_HAND]);
}

// `from` and `to` are lengths from the shoulder joint. A `from` of 0 or less rounds the shoulder
// off; a `to` of at least GetFingertipLength closes the hand.
PartSheet MakeArmSheet(const CFigure& figure, const SheetLook& look, f32 from, f32 to) {
    const Coord3f shoulder = figure.joints[BONE_ARM], elbow = figure.joints[BONE_FOREARM];
    const Coord3f wrist = figure.joints[BONE_HAND], knuckles = figure.joints[BONE_FINGERS], tips = figure.fingertips;
    const f32 elbowLength = MathLength(elbow - shoulder), wristLength = GetWristLength(figure);
    const f32 knuckleLength = wristLength + MathLength(knuckles - wrist), end = GetFingertipLength(figure);
    return {.columns = look.columns,
            .rows = look.rows,
            .isLimb = true,
            .place = look.place,
            .material = look.material,
            .row =
                [=](f32 along) {
                    constexpr f32 CAP = 0.16f;  // part of the sheet that rounds an end off
                    // Points back to the shoulder, so a positive lift looks towards the body and a
                    // negative one towards the fingers.
                    const Coord3f up = MathNormalize(shoulder - wrist);
                    f32 length = Blend(from, to, along), lift = 0;
                    // The cap's rows share one origin and differ only in tilt: at 0.08 it is 37.5
                    // degrees. The rows after it spread over the whole length again.
                    if (from <= 0 && along < CAP) {
                        lift = Degrees(Blend(75, 0, along / CAP));
                        length = from;
                    } else if (from <= 0) {
                        length = Blend(from, to, (along - CAP) / (1 - CAP));
                    }
                    if (to >= end) {
                        // Overwrites the length and lift from above. The origin halts 1.5 short of
                        // the tips, and the last rows fan out from there: at 0.92 the tilt is -40
                        // degrees. Blend does not clamp, so without the minimum the origin would
                        // run past the end.
                        length = std::min(Blend(from, end - 1.5f, along / (1 - CAP)), end - 1.5f);
                        lift = -Degrees(Blend(0, 80, std::max(along - 1 + CAP, 0.0f) / CAP));
                    }
                    // Finds the place on the bent chain of joints; each stretch is divided by its
                    // own length, so no two neighbouring joints may coincide.
                    const Coord3f place =
                        length < elbowLength ? Blend(shoulder, elbow, length / elbowLength)
                        : length < wristLength
                            ? Blend(elbow, wrist, (length - elbowLength) / (wristLength - elbowLength))
                        : length < knuckleLength
                            ? Blend(wrist, knuckles, (length - wristLength) / (knuckleLength - wristLength))
                            : Blend(knuckles, tips, (length - knuckleLength) / (end - knuckleLength));
                    return PartRow{.origin = place,
                                   .up = up,
                                   .lift = lift,
                                   .reach = length < 3             ? 4.4f
                                            : length > wristLength ? 4.5f
                                                                   : 5};
                },
            .bones =
                [=](const Coord3f& p, f32) {
                    // Behind the shoulder this is negative, and from -2.6 on a point belongs to
                    // the chest alone.
                    const f32 length = MathDot(p - shoulder, MathNormalize(wrist - shoulder));
                    return PartFollow(length, {{0, BONE_CHEST, BONE_ARM, 2.6f},
                                               {elbowLength, BONE_ARM, BONE_FOREARM, 1.9f},
                                               {wristLength, BONE_FOREARM, BONE_HAND, 1.1f},
                                               {knuckleLength, BONE_HAND, BONE_FINGERS, 0.9f}});
                }};
}

PartSheet MakeLegSheet(const CFigure& figure, const SheetLook& look, f32 top, f32 bottom) {
    const Coord3f hip = figure.joints[BONE_THIGH], knee = figure.joints[BONE_SHIN], ankle = figure.joints[BONE_FOOT];
    return {.columns = look.columns,
            .rows = look.rows,
            .isLimb = true,
            .place = look.place,
            .material = look.material,
            .row =
                [=](f32 along) {
                    const f32 height = Blend(top, bottom, along);
                    // Follows the slant of thigh and shin so that the origin stays inside the leg.
                    // Above the hip or below the ankle it goes on along the same line, as Blend
                    // does not clamp.
                    const Coord3f place = height > knee.z ? Blend(knee, hip, (height - knee.z) / (hip.z - knee.z))
                                                          : Blend(ankle, knee, (height - ankle.z) / (knee.z - ankle.z));
                    return PartRow{.origin = {place.x, place.y, height}, .reach = 5.5f};
                },
            .bones =
                [=](const Coord3f& p, f32) {
                    // Joints go from the ground upwards, so the lower bone comes first in each.
                    return PartFollow(p.z, {{3.6f, BONE_FOOT, BONE_SHIN, 1.2f},
                                            {knee.z, BONE_SHIN, BONE_THIGH, 2.2f},
                                            {37, BONE_THIGH, BONE_HIPS, 2.4f}});
                }};
}

// Down the ankle, then from the heel to the toes.
PartSheet MakeFootSheet(const CFigure& figure, const SheetLook& look, f32 top) {
    const Coord3f ankle = figure.joints[BONE_FOOT], toes = figure.joints[BONE_TOES];
    return {.columns = look.columns,
            .rows = look.rows,
            .isLimb = true,
            .place = look.place,
            .material = look.material,
            .row =
                [=](f32 along) {
                    // The shaft's rows sink to 3.2 and tilt to -25 degrees near its end, where the
                    // rows of the foot take over with the same tilt.
                    constexpr f32 SHAFT = 0.55f;
                    const Coord3f middle = {ankle.x + 0.1f, ankle.y + 0.9f, 1.6f};
                    if (along < SHAFT) {
                        const f32 part = along / SHAFT;
                        const f32 height = Blend(top, 3.2f, part);
                        return PartRow{
                            .origin = {ankle.x - 0.3f * (1 - part), Blend(ankle.y, middle.y, part * part), height},
                            .lift = Degrees(-25 * Smooth(0.7f, 1, part)),
                            .reach = 9};
                    }
                    // The tilt returns to level at 0.6 of this part, then turns down to close the
                    // sole: 0.91 along is part 0.8, which gives -44 degrees.
                    const f32 part = (along - SHAFT) / (1 - SHAFT);
                    return PartRow{
                        .origin = {middle.x + 0.1f, middle.y, Blend(3.2f, 1.3f, std::min(part * 1.6f, 1.0f))},
                        .lift = Degrees(part < 0.6f ? Blend(-25, 0, part / 0.6f) : -88 * (part - 0.6f) / 0.4f),
                        .reach = 9};
                },
            .bones =
                [=](const Coord3f& p, f32) {
                    // The front of the foot bends at the toes, so it is judged by how far forward
                    // a point lies. By height alone, its upper side would be shared with the shin.
                    if (p.z > 4 || p.y < 1.5f) return PartFollow(p.z, {{4.2f, BONE_FOOT, BONE_SHIN, 1.4f}});
                    return PartFollow(p.y, {{toes.y, BONE_FOOT, BONE_TOES, 1.2f}});
                }};
}
