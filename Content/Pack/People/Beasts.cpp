/*
 * Builds the models, motions and pictures of a boar, a hound and a pup, with one job for each.
 * CBeast gives the joints at rest and a shape function, round which the sheets of trunk, legs and
 * tail are laid. The sheets tie their points to bones and PaintHide colours them. Each motion
 * turns a time into a BeastStance, which MakeBeastPose makes into turns of bones. Sheets have to
 * be added to the part before its meshes are made and its picture is baked. The shape, the motions
 * and some sheets refer back to the CBeast, so it must outlive them.
 */
#include "Pack/Art/Canvas.h"
#include "Pack/People/Move.h"
#include "Pack/People/People.h"
#include "Pack/Shapes.h"
#include "Pack/Sound/BodySounds.h"

// The boar and the hound. Both have the bones of people, of which the arms are their front legs.

namespace {

// CBeast knows only boar and hound. The pup is built as a hound and differs in its files, colour
// and idle motion.
enum EBeast : u32 { BOAR, HOUND, PUP };

// Here x runs to the right, y towards the snout and z up from the ground, with the middle of the
// beast at x = 0.
class CBeast {
public:
    explicit CBeast(bool isHound);
    f32 Body(const Coord3f& p) const;

    // Both the shape and the tail's sheet take the tail from these two points, so that the sheet
    // lies where the shape is.
    Coord3f GetTailRoot() const { return isBoar ? Coord3f{0, -17.5f, 25.5f} : Coord3f{0, -15.5f, 29.5f}; }
    Coord3f GetTailTip() const { return isBoar ? Coord3f{0, -20.5f, 17} : Coord3f{0, -28, 33}; }

    const bool isBoar;
    Coord3f joints[BONES];

private:
    f32 BoarBody(const Coord3f& p) const;
    f32 HoundBody(const Coord3f& p) const;
};

// The table lists the right side only; the left gets the same places with x negated. Bones in the
// middle have x = 0, so for them the mirrored place is the same one. MakeLeg and MakeBeastPose
// divide or reach along the joints, so the heights within a leg must keep falling from shoulder or
// hip to toes.
CBeast::CBeast(bool isHound) : isBoar(!isHound) {
    constexpr struct {
        u8 bone;
        Coord3f boar, hound;
    } JOINTS[] = {{BONE_HIPS, {0, -11, 23}, {0, -12, 28}},        {BONE_SPINE, {0, -3, 24}, {0, -4, 28.5f}},
                  {BONE_CHEST, {0, 6, 24}, {0, 5, 28}},           {BONE_NECK, {0, 13, 24}, {0, 11, 30}},
                  {BONE_HEAD, {0, 18, 22.5f}, {0, 14.5f, 32.4f}}, {BONE_COLLAR, {3, 9, 22}, {2, 8, 27}},
                  {BONE_ARM, {5, 9, 17.5f}, {3.5f, 8.5f, 23}},    {BONE_FOREARM, {5, 7.4f, 10.5f}, {3.6f, 6.4f, 14}},
                  {BONE_HAND, {5, 9, 4}, {3.6f, 8, 4.5f}},        {BONE_FINGERS, {5, 9.8f, 1}, {3.6f, 9, 1}},
                  {BONE_THIGH, {4.6f, -11, 20}, {3.4f, -12, 25}}, {BONE_SHIN, {5, -8.6f, 12}, {3.6f, -8.8f, 15.5f}},
                  {BONE_FOOT, {5, -13.6f, 7}, {3.6f, -15, 8.5f}}, {BONE_TOES, {5, -12.4f, 1.2f}, {3.6f, -14, 1.2f}}};
    for (const auto& joint : JOINTS) {
        const Coord3f place = isBoar ? joint.boar : joint.hound;
        joints[joint.bone] = place;
        joints[BoneMirror(joint.bone)] = {-place.x, place.y, place.z};
    }
}

// Expects p.x to be folded to the right side already, as Body does. A part set off the middle,
// such as an ear or a tusk, is therefore written once and appears twice. These numbers stand apart
// from the joints: a joint that is moved in the constructor doesn't take the trunk along.
f32 CBeast::BoarBody(const Coord3f& p) const {
    f32 d = Blob(p, {0, 6, 23.5f}, {8.0f, 10, 10.2f});
    d = Join(d, Blob(p, {0, -4, 22}, {7.4f, 11, 8.4f}), 3);
    d = Join(d, Blob(p, {0, -12, 21.5f}, {6.7f, 7.4f, 7.8f}), 3);
    d = Join(d, Limb(p, {0, 11, 25}, {0, 19, 22.5f}, 7.3f, 5), 3);
    d = Join(d, Limb(p, {0, -2, 31.6f}, {0, 13, 32.8f}, 0.8f, 1.5f), 1.6f);  // bristles
    d = Join(d, Limb(p, {0, 18, 22.5f}, {0, 28.6f, 15.8f}, 4.7f, 2.3f), 2);
    d = Join(d, Limb(p, {0, 19, 19}, {0, 26.5f, 14}, 3.3f, 1.6f), 1);
    d = Join(d, Blob(p, {0, 30, 15.3f}, {2.2f, 1, 2}), 0.6f);
    d = Join(d, Blob(p, {3.6f, 16.6f, 27.2f}, {1.6f, 0.8f, 2.7f}), 0.5f);
    d = Join(d, Limb(p, {2, 26.4f, 14.6f}, {3.4f, 27.4f, 18}, 0.65f, 0.2f), 0.15f);  // tusks
    return Join(d, Limb(p, GetTailRoot(), GetTailTip(), 0.85f, 0.5f), 0.8f);
}

// Follows the same rules as BoarBody, with the hound's own measures.
f32 CBeast::HoundBody(const Coord3f& p) const {
    f32 d = Blob(p, {0, 5.5f, 26.6f}, {5.4f, 8.2f, 7.8f});
    d = Join(d, Blob(p, {0, -4, 27.6f}, {4.5f, 9, 5.4f}), 3);
    d = Join(d, Blob(p, {0, -12, 27}, {4.8f, 5.8f, 5.7f}), 2.5f);
    d = Join(d, Limb(p, {0, 9, 28.5f}, {0, 14.5f, 32.6f}, 4.9f, 3.7f), 2);
    d = Join(d, Blob(p, {0, 16, 33.4f}, {3.6f, 3.8f, 3.4f}), 1);
    d = Join(d, Limb(p, {0, 18.5f, 32.4f}, {0, 23, 31.2f}, 2.3f, 1.7f), 0.8f);
    d = Join(d, Blob(p, {0, 24.4f, 32}, {0.9f, 0.7f, 0.7f}), 0.3f);
    d = Join(d, Limb(p, {3.1f, 15, 35}, {4.2f, 15.6f, 31.4f}, 0.9f, 1.1f), 0.5f);  // ears that hang
    return Join(d, Limb(p, GetTailRoot(), GetTailTip(), 1.3f, 0.45f), 1);
}

// Folding x lets one half of the beast stand for both, so only the joints of the right side are
// read. The legs follow the joints, unlike the trunk, and are joined on last.
f32 CBeast::Body(const Coord3f& point) const {
    const Coord3f p = {std::fabs(point.x), point.y, point.z};
    // Both beasts share the radii of the legs below; the hound's are thinner, as 3.6 becomes 2.52
    // at the shoulder.
    const f32 size = isBoar ? 1 : 0.7f;
    const auto limb = [&](u8 from, u8 to, f32 fromRadius, f32 toRadius) {
        return Limb(p, joints[from], joints[to], fromRadius * size, toRadius * size);
    };
    f32 d = isBoar ? BoarBody(p) : HoundBody(p);
    f32 front = Join(limb(BONE_ARM, BONE_FOREARM, 3.6f, 2.1f), limb(BONE_FOREARM, BONE_HAND, 1.9f, 1.35f), 1);
    front = Join(front, limb(BONE_HAND, BONE_FINGERS, 1.35f, 1.75f), 0.6f);
    f32 hind = Join(limb(BONE_THIGH, BONE_SHIN, 4.9f, 2.7f), limb(BONE_SHIN, BONE_FOOT, 2.3f, 1.45f), 1.5f);
    hind = Join(hind, limb(BONE_FOOT, BONE_TOES, 1.35f, 1.75f), 0.8f);
    d = Join(d, front, 2.5f);
    return Join(d, hind, 2.5f);
}

// ---- Sheets ----

// From the snout to the tail.
PartSheet MakeTrunk(const CBeast& beast) {
    // The rows run from first, near the snout, to last, at the rump. The tail has a sheet of its
    // own.
    const f32 first = beast.isBoar ? 28.5f : 22.5f, last = beast.isBoar ? -17 : -15;
    // Finds the pair of points round y and blends their heights. For the boar at y = 12 the pair
    // is 18 and 6, the part is 0.5 and the height 22.75. The loop has no check for the table's
    // end: it stops because the last point, at -30, lies behind every y that the rows ask for.
    const auto getHeight = [&beast](f32 y) {  // of the middle
        constexpr Coord2f BOAR[] = {{30, 15.4f}, {18, 22}, {6, 23.5f}, {-12, 22}, {-30, 23}};
        constexpr Coord2f HOUND[] = {{24, 31.4f}, {16, 33}, {6, 27.5f}, {-12, 27.5f}, {-30, 28.5f}};
        const Coord2f* place = beast.isBoar ? BOAR : HOUND;
        while (y < place[1].x)
            ++place;
        return Blend(place[0].y, place[1].y, std::clamp((place[0].x - y) / (place[0].x - place[1].x), 0.0f, 1.0f));
    };
    return {
        .columns = 14,
        .rows = 34,
        .isLimb = false,
        .place = {0, 0, 128, 80},
        .material = PART_SKIN,
        .row =
            [=](f32 along) {
                // The first and last tenth of the rows stay at one place and only change their
                // lift, which closes the ends. At along = 0.05 y is still first and lift is -0.75;
                // at 0.5 lift is 0 and y is halfway. Lift reaches 0 just where y begins to move,
                // so there is no jump between them.
                constexpr f32 END = 0.1f, QUARTER = 1.5f;
                const f32 part = std::clamp((along - END) / (1 - 2 * END), 0.0f, 1.0f), y = Blend(first, last, part);
                const f32 lift = along < END       ? -QUARTER * (1 - along / END)
                                 : along > 1 - END ? QUARTER * (along - 1 + END) / END
                                                   : 0;
                return PartRow{
                    .origin = {0, y, getHeight(y)}, .up = {0, -1, 0}, .front = {0, 0, 1}, .lift = lift, .reach = 14};
            },
        .bones =
            [](const Coord3f& p, f32) {
                // Each entry has a border along y, the bone behind it and the bone before it. The
                // first border, -7, lies midway between the boar's joints of hips and spine.
                return PartFollow(p.y, {{-7, BONE_HIPS, BONE_SPINE, 4},
                                        {2, BONE_SPINE, BONE_CHEST, 4},
                                        {12.5f, BONE_CHEST, BONE_NECK, 3},
                                        {16.8f, BONE_NECK, BONE_HEAD, 2.5f}});
            }};
}

// Works for a front leg from BONE_ARM and a hind leg from BONE_THIGH, since the four bones of each
// leg must follow one another in the numbering. The joints are kept as a pointer into the beast,
// not copied.
PartSheet MakeLeg(const CBeast& beast, u8 firstBone, const Rect4i& place) {
    const Coord3f* const joints = beast.joints + firstBone;
    return {.columns = 8,
            .rows = 14,
            .isLimb = true,
            .place = place,
            .material = PART_SKIN,
            .row =
                [=](f32 along) {
                    // Rows are spaced evenly by height, from 1 above the top joint almost to the
                    // ground. For the boar's front leg at along = 0.5 the height is 9.325, which
                    // lies below the elbow at 10.5 and above the hand at 4, so bone is 1 and part
                    // about 0.18.
                    const f32 height = Blend(joints[0].z + 1, 0.15f, along);
                    u32 bone = 0;
                    while (bone < 2 && height < joints[bone + 1].z)
                        ++bone;
                    const f32 part = (joints[bone].z - height) / (joints[bone].z - joints[bone + 1].z);
                    // Clamping holds the middle at the first joint for the rows above it and at
                    // the toes for those below the last joint. Just x and y are taken from it, as
                    // the height is given by the row.
                    const Coord3f middle = Blend(joints[bone], joints[bone + 1], std::clamp(part, 0.0f, 1.0f));
                    return PartRow{.origin = {middle.x, middle.y, height}, .reach = 5.5f};
                },
            .bones =
                [=](const Coord3f& p, f32) {
                    // The top of a front leg goes over into the chest, that of a hind leg into the
                    // hips. The borders lie at the joints themselves, with the lower bone named
                    // first.
                    const u8 trunk = firstBone == BONE_ARM ? BONE_CHEST : BONE_HIPS, bone = firstBone;
                    return PartFollow(p.z, {{joints[0].z, bone, trunk, 3},
                                            {joints[1].z, static_cast<u8>(bone + 1), bone, 2},
                                            {joints[2].z, static_cast<u8>(bone + 2), static_cast<u8>(bone + 1), 1.4f}});
                }};
}

// The ends are copied, so this sheet doesn't need the beast later. The whole tail hangs on the
// hips and has no motion of its own. Its place fills the corner that the two legs leave free
// beneath the trunk in the square of 128 by 128.
PartSheet MakeTail(const CBeast& beast) {
    const Coord3f root = beast.GetTailRoot(), tip = beast.GetTailTip();
    return {.columns = 4,
            .rows = 5,
            .isLimb = false,
            .place = {112, 80, 128, 128},
            .material = PART_SKIN,
            .row =
                [=](f32 along) {
                    return PartRow{.origin = Blend(root, tip, along),
                                   .up = MathNormalize(root - tip),
                                   .front = {0, 0, 1},
                                   .lift = along == 1 ? -1.5f : 0,
                                   .reach = 2};
                },
            .bones = [](const Coord3f&, f32) { return std::vector<u8>{BONE_HIPS}; }};
}

// Layers go on in order, later ones over earlier: hair, snout, hooves, eyes, tusks, and the shade
// last so that it darkens them all. Using x without its sign paints both sides alike.
Ink PaintHide(const CBeast& beast, const PartPoint& point) {
    const Coord3f& p = point.position;
    const f32 x = std::fabs(p.x);
    const f32 hair = Noise(p.y * 0.5f + 40, (p.z + x) * 2.6f + 40, 500) * 0.6f +
                     Noise(p.y * 1.4f + 40, (p.z - x) * 5 + 40, 501) * 0.4f - 0.5f;
    const f32 back = Smooth(beast.isBoar ? 20 : 25, beast.isBoar ? 33 : 33, p.z);
    Ink ink = beast.isBoar ? Mix(INK_EARTH, MakeInk(0x2E241E), 0.5f + 0.35f * back)
                           : Mix(Mix(INK_DRY_GRASS, INK_EARTH, 0.55f), MakeInk(0x3A322C), 0.2f + 0.6f * back);
    // These places must match the shape: the eyes have no relief in BoarBody or HoundBody and
    // exist only as paint.
    const Coord3f eye = beast.isBoar ? Coord3f{3.5f, 21.4f, 22.6f} : Coord3f{2.3f, 18.8f, 34.3f};
    const f32 snout = beast.isBoar ? Smooth(28.6f, 29.6f, p.y) : Smooth(23.9f, 24.3f, p.y);
    ink = CCanvas::Light(ink, 0.75f * hair + 0.12f * point.normal.z);
    ink = Mix(ink, beast.isBoar ? MakeInk(0x8A6A5E) : MakeInk(0x1E1A18), snout);
    if (p.z < 1.9f) ink = MakeInk(0x2A2420);  // hooves and claws
    const f32 toEye = MathLength(Coord3f{x, p.y, p.z} - eye);
    // A dark ring first, full within 0.85 of the eye, then the iris over its middle, full within
    // 0.45. Smooth is given the larger edge first here, so it falls as the distance grows.
    ink = Mix(ink, MakeInk(0x1A1412), Smooth(1.35f, 0.85f, toEye));
    ink = Mix(ink, beast.isBoar ? MakeInk(0x7A4A24) : MakeInk(0xB8862C), Smooth(0.75f, 0.45f, toEye));
    // The bounds take in the outer part of the tusk from BoarBody; if the tusk moves there, they
    // have to move too.
    if (beast.isBoar && x > 2.45f && p.y > 25.6f && p.z > 15) ink = Mix(INK_HORIZON, INK_EARTH, 0.15f);
    return Mix(ink, MakeInk(0x17120F), std::clamp((1 - point.shade) * 1.1f, 0.0f, 0.8f));
}

// ---- Motions ----

struct BeastStance {
    Coord3f body = {0, 0, -0.6f};
    f32 pitch = 0, bend = 0;  // of the trunk; to one side
    f32 neck = 0, nod = 0, look = 0;
    Coord3f feet[4];  // front right and left, hind right and left, away from where they are at rest
    f32 lying = 0;
};

// Sets the trunk first, then bends each leg so that its foot arrives where the stance wants it.
// Spine and chest get no turn here, so the trunk is stiff and the hips' turn holds for the
// shoulders as well; a turn added to them would tear the front legs from their places.
Pose MakeBeastPose(const CBeast& beast, const BeastStance& s) {
    Pose pose;
    const Coord3f& rest = beast.joints[BONE_HIPS];
    const Turn body = MakeTurn(Y, 86 * s.lying) * MakeTurn(X, s.pitch);
    // Lying down trades the stance's own shift for one that brings the hips near the ground: for
    // the boar 7.2 - 23 = -15.8.
    const Coord3f hips = rest + Blend(s.body, {0, 0, (beast.isBoar ? 7.2f : 5) - rest.z}, s.lying);
    pose.hips = hips - rest;
    pose.turns[BONE_HIPS] = body;
    pose.turns[BONE_NECK] = MakeTurn(Z, s.look / 2) * MakeTurn(X, s.neck);
    pose.turns[BONE_HEAD] = MakeTurn(Z, s.look / 2) * MakeTurn(X, s.nod);
    for (u32 i = 0; i < 4; ++i) {
        const bool isLeft = i % 2;
        const u8 bone = i < 2 ? BONE_ARM : BONE_THIGH;
        // A left leg is worked out as if it were a right one, with everything mirrored, because
        // joints holds the right side. The set function mirrors the result back.
        const auto toRight = [&](const Coord3f& v) { return Coord3f{isLeft ? -v.x : v.x, v.y, v.z}; };
        const Turn turn = isLeft ? Mirror(body) : body;
        const Coord3f* const joints = beast.joints + bone;
        const Coord3f from = toRight(hips) + Apply(turn, joints[0] - rest);
        const Coord3f stretched = toRight(hips) + Apply(turn, joints[2] - rest);
        // Standing, the foot keeps its place on the ground while the body moves. Lying, it goes
        // along with the body as it was at rest, so the legs stick out stiffly.
        const Coord3f to = Blend(joints[2] + toRight(s.feet[i]), stretched, s.lying);
        // The last argument is the way the middle joint points: elbows to the back and knees to
        // the front, as in the joints at rest.
        const Reach leg = ReachFor(joints, from, to, Apply(turn, {0, i < 2 ? -1.0f : 1.0f, 0}));
        // Each turn is stored relative to the bone above, hence the Back of the upper one in the
        // calls below. A lift of 3 tilts the foot by -21, and lifts over 5 tilt no further than
        // -35. Drop leaves the feet at 0, so the change to the body's turn begins without a jump.
        const auto set = [&](u8 which, const Turn& value) {
            pose.turns[isLeft ? BoneMirror(which) : which] = isLeft ? Mirror(value) : value;
        };
        set(bone, Back(turn) * leg.upper);
        set(bone + 1, Back(leg.upper) * leg.lower);
        // Feet that are lifted hang down.
        set(bone + 2, Back(leg.lower) * (s.lying > 0 ? turn : MakeTurn(X, -7 * std::min(s.feet[i].z, 5.0f))));
    }
    return pose;
}

// The head goes down for the second half and looks about only while it is up. The waves take whole
// multiples of t, so that the end of the loop meets its start.
BeastStance Graze(f32 t) {
    BeastStance s;
    const f32 down = Hold(t, 0.45f, 0.98f, 0.14f);
    s.body.z = -0.6f + 0.12f * Wave(3 * t);
    s.neck = -14 * down + Wave(3 * t);
    s.nod = -12 * down + 2 * down * Wave(9 * t);
    s.look = 12 * Wave(t) * (1 - down);
    return s;
}

// Makes every gait. Each foot runs through the same cycle, shifted by its phase: for the part
// called ground it stands, for the rest it swings. Phases and t mustn't be negative, or fmod would
// give a negative phase.
BeastStance Go(f32 t, f32 step, f32 ground, f32 lift, const f32 (&phases)[4], const Coord2f& way, f32 rock) {
    BeastStance s;
    for (u32 i = 0; i < 4; ++i) {
        const f32 phase = std::fmod(t + phases[i], 1.0f);
        const bool isDown = phase < ground;
        const f32 part = isDown ? phase / ground : (phase - ground) / (1 - ground);
        // On the ground the foot goes back at an even pace, as the ground does beneath a moving
        // body; in the air it eases forward. With a ground of 0.64 and a step of 7.5, phase 0 puts
        // it 7.5 ahead, 0.32 beneath, and 0.82 is the middle of the swing at full lift.
        const f32 along = isDown ? 1 - 2 * part : -1 + 2 * Smooth(0, 1, part);
        s.feet[i] = {way.x * along * step, way.y * along * step, isDown ? 0 : lift * std::sin(part * MATH_PI)};
    }
    s.body.z = -1.1f + 0.35f * rock * Wave(2 * t);
    s.pitch = rock * Wave(t, 0.1f);
    // The neck turns against most of the trunk's rocking, which keeps the head steadier.
    s.neck = -0.8f * rock * Wave(t, 0.1f) - 2;
    return s;
}

BeastStance Strike(f32 t) {  // the head goes down and up
    BeastStance s;
    // Drawing back and hitting overlap from 0.35 to 0.45, so one flows into the other. The hit
    // starts at 0.35 with an edge of 0.15, which fits the MOTION_HIT that MakeMotions sets at 0.5.
    const f32 back = Hold(t, 0, 0.45f, 0.2f), hit = Hold(t, 0.35f, 1, 0.15f);
    s.body = {0, -2.5f * back + 5 * hit, -0.8f - 1.6f * back};
    s.pitch = -5 * back + 6 * hit;
    s.neck = -24 * back + 16 * hit;
    s.nod = -12 * back + 20 * hit;
    s.look = -14 * hit;
    return s;
}

BeastStance Flinch(f32 t) {
    BeastStance s;
    const f32 hit = Hold(t, 0, 1, 0.25f);
    s.body = {1.2f * hit, -2 * hit, -0.6f - 1.5f * hit};
    s.neck = 12 * hit;
    s.look = 22 * hit;
    return s;
}

// Falling and dying end at lying = 1, which is where lying still stays and rising begins, so these
// motions can follow one another without a jump.
BeastStance Drop(f32 lying) {
    BeastStance s;
    s.lying = lying;
    s.neck = -8 * lying;
    return s;
}

// The functions returned keep a reference to the beast and a copy of their stance.
std::vector<Motion> MakeMotions(const CBeast& beast) {
    const auto show = [&beast](const auto& stance) {
        return [&beast, stance](f32 t) { return MakeBeastPose(beast, stance(t)); };
    };
    const auto walk = [&](Coord2f way) {
        // The hind right foot lands at 0, front left at 0.25, hind left at 0.5 and front right at
        // 0.75. The step sounds at 0 and 0.5 are thus those of the hind feet. Going sideways, a
        // way of 0.6 shortens the step to 4.5.
        return show([way](f32 t) { return Go(t, 7.5f, 0.64f, 3, {0.25f, 0.75f, 0, 0.5f}, way, 1.2f); });
    };
    const auto run = show([](f32 t) { return Go(t, 13, 0.4f, 6, {0.52f, 0.62f, 0, 0.1f}, {0, 1}, 7); });
    return {{SEQUENCE_IDLE, 5, show(Graze)},
            {SEQUENCE_WALK, 0.8f, walk({0, 1}), {{0, MOTION_RIGHT_STEP}, {0.5f, MOTION_LEFT_STEP}}},
            {SEQUENCE_RUN, 0.5f, run, {{0, MOTION_RIGHT_STEP}, {0.5f, MOTION_LEFT_STEP}}},
            {SEQUENCE_BACKWARDS, 0.9f, walk({0, -1})},
            {SEQUENCE_LEFT, 0.9f, walk({-0.6f, 0})},
            {SEQUENCE_RIGHT, 0.9f, walk({0.6f, 0})},
            {SEQUENCE_READY, 1.6f, show([](f32 t) {
                 // Waits in the drawn back part of Strike, swaying between 0.13 and 0.17 of it.
                 BeastStance s = Strike(0.15f + 0.02f * Wave(t));
                 s.body.z -= 0.2f * Wave(t);
                 return s;
             })},
            {SEQUENCE_ATTACK, 0.8f, show(Strike), {{0.5f, MOTION_HIT}}},
            {SEQUENCE_STRUCK, 0.45f, show(Flinch)},
            {SEQUENCE_FALL, 0.7f, show([](f32 t) { return Drop(Smooth(0, 0.9f, t)); }), {}, true},
            {SEQUENCE_LIE, 1, show([](f32) { return Drop(1); })},
            {SEQUENCE_RISE, 1.1f, show([](f32 t) { return Drop(1 - Smooth(0, 1, t)); })},
            {SEQUENCE_DIE, 1.1f, show([](f32 t) { return Drop(Smooth(0.1f, 0.8f, t)); }), {}, true}};
}

// It can't keep still. All else it does as the hound, whose file has it.
std::vector<Motion> MakePupMotions(const CBeast& beast) {
    return {{SEQUENCE_IDLE, 2, [&beast](f32 t) {
                 // The feet aren't set, so they stay in place while the body bobs and the legs
                 // bend to follow.
                 BeastStance s;
                 s.body = {0.8f * Wave(4 * t), 0, -0.8f + 0.3f * Wave(8 * t)};
                 s.neck = 6 + 3 * Wave(2 * t);
                 s.look = 24 * Wave(t);
                 return MakeBeastPose(beast, s);
             }}};
}

}  // namespace

// Each job makes its own beast, part and model and takes only i from outside, so the jobs share
// nothing that they write to.
void PackBeasts() {
    for (const u32 i : {BOAR, HOUND, PUP})
        PackAddJob([=] {
            const CBeast beast(i != BOAR);
            CPart part(PART_ALONE, [&](const Coord3f& p) { return beast.Body(p); });
            part.Add(MakeTrunk(beast));
            part.Add(MakeLeg(beast, BONE_ARM, {0, 80, 56, 128}));
            part.Add(MakeLeg(beast, BONE_THIGH, {56, 80, 112, 128}));
            part.Add(MakeTail(beast));
            StoredModel model;
            model.texturePaths = {PackFileName(GetBeastTexture(i))};
            part.AddMeshes(&model);
            model.extents = {{0, 18, beast.isBoar ? 34.0f : 38.0f, 0}, {1, 26, beast.isBoar ? 34.0f : 38.0f, 0}};
            AddSkeleton(beast.joints,
                        {{36543, BONE_ROOT, {}},
                         {0x00009A20, BONE_HEAD, {0, 4, 0}},
                         {0x5F19F6F2, BONE_FINGERS, {}},
                         {0x0932A411, BoneMirror(BONE_FINGERS), {}}},
                        i == PUP ? MakePupMotions(beast) : MakeMotions(beast), &model);
            SoundAddToBody(&model, i == BOAR ? VOICE_BOAR : VOICE_HOUND);
            if (i == PUP) {
                // The pup's model holds just its idle motion and names the hound's file for the
                // others.
                model.sequenceFiles = {PackFileName(FILE_HOUND)};
                PackStoreBorrower(FILE_PUP, model.Write());
            } else {
                PackStore(i == BOAR ? FILE_BOAR : FILE_HOUND, model.Write());
            }
            constexpr Coord2u DIMS = {256, 256};
            PartStore(GetBeastTexture(i),
                      part.Bake(DIMS,
                                [&](const PartPoint& point) {
                                    // The pup is a paler hound; for the others the weight is 0 and
                                    // the hide stays as painted.
                                    return Mix(PaintHide(beast, point), MakeInk(0xE0B878), i == PUP ? 0.45f : 0);
                                }),
                      DIMS, false);
        });
}
