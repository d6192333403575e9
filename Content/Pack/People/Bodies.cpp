/*
 * Makes the bare bodies, faces and hair of both sexes, with a job for each piece. A job takes a
 * shape from the figure or from a look in the tables, lays sheets round it, stores the model and
 * then bakes pictures from the same part. Skin is an opaque picture; underwear, eyes, brows and
 * beard lie in a second one with alpha, and faces have a third that says where the hair's colour
 * goes. The paint functions work from a point's place on the body, so their heights must agree
 * with the shapes.
 */
#include "Pack/Art/Canvas.h"
#include "Pack/People/People.h"

// Bare bodies, faces and hair.

namespace {

constexpr Coord2u SKIN_DIMS = {128, 128}, COLOR_DIMS = {128, 256};

// Averages noise seen from the front and from the side, so that surfaces facing either way get
// grain and not streaks.
f32 Grain(const Coord3f& p, f32 waves, u32 seed) {  // -0.5 to 0.5
    return (Noise((p.x + 20) * waves, (p.z + 20) * waves, seed) +
            Noise((p.y + 20) * waves, (p.z + 20) * waves, seed + 1)) /
               2 -
           0.5f;
}

// Skin is warm where it lies in shade and where blood is near.
Ink PaintSkin(const PartPoint& point, f32 blush) {
    constexpr Ink DEEP = MakeInk(0x7E4634), RED = MakeInk(0xC06A58);
    const f32 shade = std::clamp((1 - point.shade) * 1.15f, 0.0f, 0.85f);
    Ink ink = Mix(INK_SKIN, RED, std::clamp(blush, 0.0f, 1.0f));
    ink = Mix(ink, DEEP, shade);
    return CCanvas::Light(ink, 0.09f * point.normal.z + 0.16f * Grain(point.position, 0.9f, 300));
}

Ink PaintFaceSkin(const PartPoint& point, bool isMale) {
    const Coord3f& p = point.position;
    const f32 x = std::fabs(p.x);
    // A soft oval on both sides of the face at once, since x has no sign. The test of y keeps it
    // off the back of the head, where the same x and z occur again.
    const auto spot = [&](f32 atX, f32 atZ, f32 width, f32 height) {
        const f32 dx = (x - atX) / width, dz = (p.z - atZ) / height;
        return p.y > 0.8f ? std::exp(-(dx * dx + dz * dz)) : 0;
    };
    const f32 blush = 0.38f * spot(1.9f, 66.1f, 0.9f, 0.75f) + 0.3f * spot(0, 66.3f, 0.5f, 0.5f);
    PartPoint open = point;  // features are small: they throw less shade than folds do
    // A shade of 0.5 becomes 0.69 here. The point is copied because the one passed in is const.
    open.shade = 1 - 0.62f * (1 - point.shade);
    Ink ink = PaintSkin(open, blush);
    // The lips are 0.42 high to each side of the line at the middle and grow thinner outwards.
    // Past x = 2.1 the divisor turns negative and the first factor would be 1 everywhere; the
    // second is 0 from 1.12 on and keeps the colour to the mouth.
    const f32 lips = Smooth(1, 0.55f, std::fabs(p.z - 64.8f) / (0.42f - 0.2f * x)) * Smooth(1.12f, 0.85f, x) *
                     static_cast<f32>(p.y > 2);
    ink = Mix(ink, MakeInk(isMale ? 0xAE6A58 : 0xB2504C), lips * (isMale ? 0.55f : 0.8f));
    ink = Mix(ink, MakeInk(0x5E3028), 0.75f * spot(0, 64.8f, 0.8f, 0.07f));  // where they meet
    ink = Mix(ink, MakeInk(0x6E3E30), 0.5f * spot(0.36f, 65.85f, 0.16f, 0.1f));
    return Mix(ink, MakeInk(0x8A5242), (isMale ? 0.35f : 0.45f) * spot(1.35f, 67.95f, 0.75f, 0.28f));  // lids
}

// The shape goes into the model, the other fields into the picture. The eyes field is the colour
// of the iris.
struct FaceLook {
    FaceShape shape;
    u32 eyes;
    f32 browWeight, browTilt;
    f32 beard;  // 0 none, 0.5 stubble, 1 full
};
// The first index is the sex as CFigure takes it, the second the face. PEOPLE_FACES must not go
// beyond the four given for each.
constexpr FaceLook s_faces[2][4] = {{{{0, 0, 0, 0}, 0x5C7C8C, 1, 0.1f, 0},
                                     {{0.2f, 0.2f, 0.1f, 0}, 0x5E4630, 1.2f, 0.2f, 0.45f},
                                     {{-0.15f, -0.1f, 0.2f, 0.15f}, 0x6A7C48, 0.9f, 0, 0.0f},
                                     {{0.15f, 0.1f, -0.1f, 0.1f}, 0x4C6478, 1.15f, 0.15f, 1}},
                                    {{{0, 0, 0, 0}, 0x587E70, 0.75f, 0.15f, 0},
                                     {{-0.12f, -0.05f, -0.1f, 0.1f}, 0x5C84A0, 0.65f, 0.25f, 0},
                                     {{0.1f, 0.05f, 0.05f, 0.15f}, 0x6A4A2C, 0.85f, 0.1f, 0},
                                     {{-0.05f, 0.1f, 0.1f, 0}, 0x76704A, 0.7f, 0.3f, 0}}};

// One call yields both pictures of a face: PICTURE_COLOR takes the ink and PICTURE_DYE takes hair
// as its alpha, so the two agree at every point.
struct FacePixel {
    Ink ink;
    f32 hair;  // how much of it takes the hair's colour
};

// Eyes, brows and beard lie over the skin.
FacePixel PaintFaceColor(const PartPoint& point, const FaceLook& look, bool isMale) {
    const Coord3f& p = point.position;
    const f32 x = std::fabs(p.x);
    if (p.y < 0) return {INK_HAIR.Alpha(0), 0};
    const f32 strand = Noise(x * 9, p.z * 3.5f, 320);

    const f32 dx = x - 1.32f;
    // Two arcs bound the eye. In its middle, where dx is 0, they lie at 67.95 and 67.38, and they
    // nearly meet at the corners, where dx is about 0.64. The small last term raises the outer
    // corner.
    const f32 lidTop = 67.62f + 0.33f * (1 - dx * dx / 0.42f) + 0.06f * dx,
              lidBottom = 67.58f - 0.2f * (1 - dx * dx / 0.42f);
    // The smaller distance to the two lids is positive only between them, which gives the opening
    // a soft edge.
    const f32 eye = p.y > 1.6f ? Smooth(-0.03f, 0.05f, std::min(lidTop - p.z, p.z - lidBottom)) *
                                     static_cast<f32>(std::fabs(dx) < 0.64f)
                               : 0;
    if (eye > 0.02f) {
        // From here the eye is built up from the back: white that darkens to the corners, iris to
        // about 0.3, pupil to about 0.13, glint, and the lid's shadow over all.
        const f32 radius = std::sqrt(dx * dx + (p.z - 67.63f) * (p.z - 67.63f));
        Ink ink = Mix(MakeInk(0xE9E2D8), MakeInk(0xB89A8C), Smooth(0.3f, 0.62f, std::fabs(dx)));
        // The iris gets lighter downwards, as z falls below 67.6.
        ink = Mix(ink, CCanvas::Light(MakeInk(look.eyes), 0.5f * (67.6f - p.z)), Smooth(0.33f, 0.28f, radius));
        ink = Mix(ink, MakeInk(0x17110E), Smooth(0.16f, 0.11f, radius));
        const f32 glint = std::hypot(dx - 0.09f, p.z - 67.74f);
        ink = Mix(ink, INK_HORIZON, 0.9f * Smooth(0.08f, 0.03f, glint));
        ink = Mix(ink, MakeInk(0x2A1A14), 0.75f * Smooth(0.13f, 0, lidTop - p.z));  // the lid's shadow
        return {ink.Alpha(eye), 0};
    }
    // The lash follows the upper lid and reaches a little past the eye's corners. The eye has
    // already returned where it covers, so what shows is the part above the lid's edge.
    const f32 lash =
        p.y > 1.6f && std::fabs(dx) < 0.74f ? Smooth(isMale ? 0.07f : 0.11f, 0, std::fabs(p.z - lidTop - 0.02f)) : 0;
    if (lash > 0.05f) return {MakeInk(0x2C1C16).Alpha(lash * (isMale ? 0.7f : 0.95f)), 0};

    // An arch with its top near x = 1.3, tilted by the look. With a tilt of 0.2 it lies at 68.78
    // there.
    const f32 browZ = 68.72f + look.browTilt * (x - 1) - 0.22f * (x - 1.3f) * (x - 1.3f);
    const f32 browWidth = 0.24f * look.browWeight * Smooth(2.45f, 1.6f, x);
    // The width runs out to 0 at x = 2.45; the 0.02 added keeps the divisor above 0.
    const f32 brow = x > 0.42f && x < 2.4f && p.y > 1.2f
                         ? Smooth(1.2f, 0.5f, std::fabs(p.z - browZ) / (browWidth + 0.02f)) * (0.65f + 0.35f * strand)
                         : 0;
    f32 beard = 0;
    if (look.beard > 0) {
        // The upper edge climbs faster past x = 2: it is 65.9 at the middle and 68.15 at x = 3.
        const f32 edge = 65.9f + 0.35f * x + (x > 2 ? 1.2f * (x - 2) : 0);  // up to the ears
        beard = Smooth(edge + 0.3f, edge - 0.5f, p.z) * Smooth(61.6f, 62.6f, p.z);
        beard *= 1 - Smooth(1.1f, 0.8f, std::hypot(x / 0.95f, (p.z - 64.8f) / 0.42f));  // the mouth
        // Stubble lets the skin through and varies with the strands: 0.45 with a strand of 0.5
        // gives 0.36 at most. A full beard covers almost wholly.
        beard = look.beard < 1 ? 0.8f * std::min(beard * look.beard * (0.75f + 0.5f * strand), 1.0f) : 0.97f * beard;
    }
    const f32 cover = std::max(brow, beard);
    // Hair is 1 even where neither brow nor beard covers the point; the ink's alpha is 0 there.
    return {CCanvas::Light(INK_HAIR, 0.22f * (strand - 0.65f) - 0.15f).Alpha(cover), 1};
}

// ---- Hair ----

struct HairLook {
    f32 volume;
    f32 length;  // height down to which it falls
    f32 fringe;  // height down to which it lies on the brow
    f32 parting;
    bool isTied;
};
constexpr HairLook s_hair[2][4] = {{{0.38f, 64.4f, 71.0f, 0.3f, false},
                                    {0.75f, 63.0f, 69.9f, 1, false},
                                    {0.7f, 57.5f, 70.7f, 0.5f, false},
                                    {0.45f, 64.4f, 71.1f, 0.6f, true}},
                                   {{0.75f, 62.0f, 69.8f, 1, false},
                                    {0.7f, 53.0f, 70.6f, 0.6f, false},
                                    {0.5f, 64.4f, 70.8f, 0, true},
                                    {0.85f, 58.5f, 69.7f, 0.4f, false}}};

// The look is copied into the shape, which can therefore outlive it. The fringe isn't part of the
// shape: PaintHair cuts it out with alpha.
Shape MakeHairShape(const HairLook& look) {
    return [=](const Coord3f& point) {
        const Coord3f p = {std::fabs(point.x), point.y, point.z};
        const f32 v = look.volume;
        f32 d = Blob(p, {0, -0.7f, 68.3f}, {3.1f + v, 3.85f + v, 3.95f + v});
        d = Join(d, Blob(p, {1.3f, 1.5f, 70.6f}, {1.7f, 1.25f + 0.6f * v, 1.0f + v}), 0.9f);  // over the brow
        if (look.length < 64) {
            // Long hair falls in two pieces, the second bending further back behind the shoulders.
            // A length of 53 goes to 56 and then on to 53, while 62 needs only the first piece.
            const f32 fall = std::max(look.length, 56.0f);
            d = Join(d, Limb(p, {1.6f, -1.5f, 67}, {1.8f, -2.6f, fall}, 2.0f + v, 1.5f), 1);
            if (look.length < 56) d = Join(d, Limb(p, {1.8f, -2.6f, fall}, {1.9f, -4.3f, look.length}, 1.6f, 1.2f), 1);
        } else {
            d = Join(d, Blob(p, {0, -1.6f, 66.2f}, {2.5f + v / 2, 2.1f + v / 2, 2.2f}), 0.8f);
        }
        if (look.isTied) d = Join(d, Blob(p, {0, -5.3f, 69.2f}, {1.75f, 1.6f, 1.8f}), 0.35f);  // a knot
        const f32 around = std::atan2(p.x, p.y);
        // A ripple of 0.07 round the head gives the surface its locks; the term with z makes them
        // slant.
        return d + 0.07f * std::sin(around * 17 + 0.6f * p.z);  // locks
    };
}

PartSheet MakeHairSheet(const HairLook& look) {
    const f32 bottom = std::min(look.length, 64.5f);
    return {.columns = 16,
            .rows = 18,
            .isLimb = false,
            .place = {0, 0, 128, 128},
            .material = PART_CLOTH,
            .row =
                [=](f32 along) {
                    // The first 45 of 100 parts of the sheet fan out from one point inside the
                    // head and cover the crown, with lift falling from 1.5 to 0. The rest goes
                    // down from there in level rows, so the two meet at the same height and lift.
                    constexpr f32 CROWN = 0.45f;
                    const Coord3f middle = {0, -0.8f, 68};
                    if (along < CROWN)
                        return PartRow{.origin = middle, .lift = Blend(1.5f, 0, along / CROWN), .reach = 9};
                    const f32 part = (along - CROWN) / (1 - CROWN), height = Blend(middle.z, bottom, part);
                    // Below 61 the middle of the rows moves back, to follow hair that the shape
                    // lets fall behind the neck.
                    return PartRow{
                        .origin = {0, height < 61 ? Blend(-0.8f, -2.4f, Smooth(61, 57, height)) : -0.8f, height},
                        .reach = 9};
                },
            .bones =
                [](const Coord3f& p, f32) {
                    // Hair below 58 goes with the chest and above 62 with the head, with the neck
                    // between, so long hair doesn't swing through the back when the head turns.
                    return PartFollow(p.z, {{58, BONE_CHEST, BONE_NECK, 2}, {62, BONE_NECK, BONE_HEAD, 1.6f}});
                }};
}

Ink PaintHair(const PartPoint& point, const HairLook& look) {
    const Coord3f& p = point.position;
    const f32 x = std::fabs(p.x), around = std::atan2(x, p.y + 0.8f);
    const f32 strand = Noise(around * 26, p.z * 0.55f, 340) * 0.6f + Noise(around * 60, p.z * 0.8f, 341) * 0.4f;
    // The face stays free, in a bow from the fringe to the ears.
    const f32 hairline =
        look.fringe - Blend(0.55f * look.parting * x, 0, Smooth(1.5f, 2.5f, x)) + 0.5f * (strand - 0.5f);
    const f32 side = look.length < 64 ? 1.5f : 0.55f;  // how far hair comes forward beside the face
    const bool isFace = p.z < hairline && p.y > side + 0.25f * (strand - 0.5f);
    const bool isEar = look.length > 64 && x > 2 && std::hypot((p.y + 0.3f) / 1.1f, (p.z - 66.7f) / 1.5f) < 1;
    // Strands end at different heights, up to 1.4 above the length, which frays the hem.
    const f32 hem = look.length + 1.4f * strand;
    // Alpha is 0 or 1 and nothing between, so face, ears and hem are cut out sharply.
    const f32 alpha = isFace || isEar || p.z < hem ? 0.0f : 1.0f;
    // A band of gloss round the head near z = 70.2, which waves a little so that it doesn't look
    // like a ring.
    const f32 gloss = std::exp(-std::pow((p.z - 70.2f + 0.3f * std::cos(around * 9)) / 0.8f, 2.0f));
    Ink ink = CCanvas::Light(INK_HAIR, (strand - 0.62f) * 0.9f + 0.22f * gloss);
    ink = Mix(ink, Mix(INK_HAIR, {0, 0, 0}, 0.75f), std::clamp((1 - point.shade) * 0.9f, 0.0f, 0.7f));
    return ink.Alpha(alpha);
}

// ---- Bodies ----

Ink PaintUnderwear(const PartPoint& point, bool isMale) {
    const Coord3f& p = point.position;
    const f32 x = std::fabs(p.x);
    // The legs of the male's end level at 33.8. The female's rise outwards from 35.4, to 36.75 at
    // x = 4.
    const f32 leg = 35.4f + (isMale ? -1.6f : 0.9f * std::max(x - 1, 0.0f) * 0.5f);
    const bool isLow = p.z < 41.4f && p.z > leg && x < 7.5f;
    // The upper edge is highest at x = 2 on each side, 55.3, and falls to 54.4 at x = 5.
    const bool isHigh = !isMale && p.z > 50.2f && p.z < 55.3f - 0.1f * (x - 2) * (x - 2) && x < 6;
    const f32 weave = Noise(x * 5, p.z * 5, 350) - 0.5f;
    const Ink linen = Mix(INK_HORIZON, INK_WOOD, 0.22f + 0.3f * (1 - point.shade));
    const bool isHem = std::min(std::fabs(p.z - 41.2f), std::fabs(p.z - 50.4f)) < 0.25f;
    return CCanvas::Light(linen, 0.2f * weave - (isHem ? 0.25f : 0.0f)).Alpha(isLow || isHigh ? 1.0f : 0.0f);
}

// Stores the model of one part of the body and its two pictures. The shape refers to the figure,
// which has to last until the call returns.
void StoreBodyPart(const CFigure& figure, u32 sex, EBodyPart bodyPart) {
    const Shape body = [&figure](const Coord3f& p) { return figure.Body(p); };
    // Indexed by EBodyPart, so the order here must stay that of the enum.
    static constexpr u32 COMPONENTS[] = {3, 6, 4, 5};
    CPart part(COMPONENTS[bodyPart], body);
    const f32 wrist = GetWristLength(figure);
    switch (bodyPart) {
        case BODY_TRUNK:
            // Neighbouring parts overlap so that no gap opens where they meet: the trunk goes down
            // to 40.5 while the hips start at 43, the arm ends 0.3 past the wrist while the hand
            // starts 0.5 before it, and the leg ends at 4.5 while the foot starts at 6.
            part.Add(MakeTrunkSheet(figure, {PART_BODY, {0, 0, 128, 76}, 18, 18}, 61, 40.5f));
            part.Add(MakeArmSheet(figure, {PART_BODY, {0, 76, 128, 128}, 16, 18}, 0, wrist + 0.3f));
            break;
        case BODY_HANDS:
            part.Add(
                MakeArmSheet(figure, {PART_BODY, {0, 0, 128, 128}, 12, 12}, wrist - 0.5f, GetFingertipLength(figure)));
            break;
        case BODY_LEGS:
            part.Add(MakeHipSheet(figure, {PART_BODY, {0, 0, 128, 48}, 12, 9}, 43));
            part.Add(MakeLegSheet(figure, {PART_BODY, {0, 48, 128, 128}, 12, 16}, 38, 4.5f));
            break;
        case BODY_FEET:
        default:
            part.Add(MakeFootSheet(figure, {PART_BODY, {0, 0, 128, 128}, 14, 12}, 6));
            break;
    }
    PackStore(GetBodyModel(sex, bodyPart), part.MakeModel(sex).Write());
    PartStore(
        GetBodyTexture(sex, bodyPart, PICTURE_SKIN),
        part.Bake(SKIN_DIMS,
                  [&](const PartPoint& point) {
                      const Coord3f& p = point.position;
                      // Knees get warmth on their front only, because of the test of y.
                      const f32 knee = std::exp(-std::pow((p.z - 20.6f) / 1.6f, 2.0f)) * static_cast<f32>(p.y > 0.8f);
                      // The power of 4 makes a patch with an even middle and a quick edge: about
                      // 0.94 at a distance of 1 and under 0.01 at 3.
                      const f32 elbow = std::exp(-std::pow(MathLength(p - figure.joints[BONE_FOREARM]) / 2, 4.0f));
                      const bool isEnd = bodyPart == BODY_HANDS || bodyPart == BODY_FEET;
                      return PaintSkin(point, 0.22f * knee + 0.14f * elbow + (isEnd ? 0.16f : 0.0f));
                  }),
        SKIN_DIMS, false);
    // Uses the same sheets as the skin but twice as many rows of pixels. The last argument of
    // PartStore is true for the pictures here whose ink carries alpha.
    PartStore(GetBodyTexture(sex, bodyPart, PICTURE_COLOR),
              part.Bake(COLOR_DIMS, [&](const PartPoint& point) { return PaintUnderwear(point, figure.isMale); }),
              COLOR_DIMS, true);
}

}  // namespace

void PackBodies() {
    for (u32 sex = 0; sex < 2; ++sex) {
        // The figure made in the call lives until StoreBodyPart returns, so each job has its own.
        for (u32 i = 0; i < BODY_PARTS; ++i)
            PackAddJob([=] { StoreBodyPart(CFigure(sex), sex, static_cast<EBodyPart>(i)); });
        for (u32 i = 0; i < PEOPLE_FACES; ++i)
            PackAddJob([=] {
                const CFigure figure(sex);
                // The look may be a reference, as the table is constant and outlives the jobs.
                const FaceLook& look = s_faces[sex][i];
                CPart part(0, [&](const Coord3f& p) { return figure.Head(p, look.shape); });
                part.Add(MakeHeadSheet(figure, {.material = PART_BODY, .columns = 16, .rows = 30}));
                PackStore(GetFaceModel(sex, i), part.MakeModel(sex).Write());
                PartStore(
                    GetFaceTexture(sex, i, PICTURE_SKIN),
                    part.Bake(SKIN_DIMS, [&](const PartPoint& point) { return PaintFaceSkin(point, figure.isMale); }),
                    SKIN_DIMS, false);
                PartStore(
                    GetFaceTexture(sex, i, PICTURE_COLOR),
                    part.Bake(COLOR_DIMS,
                              [&](const PartPoint& point) { return PaintFaceColor(point, look, figure.isMale).ink; }),
                    COLOR_DIMS, true);
                // White throughout, with the share of hair as alpha.
                PartStore(GetFaceTexture(sex, i, PICTURE_DYE),
                          part.Bake(COLOR_DIMS,
                                    [&](const PartPoint& point) {
                                        return Ink{1, 1, 1, PaintFaceColor(point, look, figure.isMale).hair};
                                    }),
                          COLOR_DIMS, true);
            });
        // Hair needs no figure: its shape and sheet come from the look alone. PEOPLE_HAIR is bound
        // to the four looks of each sex in s_hair, as the faces are to theirs.
        for (u32 i = 0; i < PEOPLE_HAIR; ++i)
            PackAddJob([=] {
                const HairLook& look = s_hair[sex][i];
                CPart part(2, MakeHairShape(look));
                part.Add(MakeHairSheet(look));
                PackStore(GetHairModel(sex, i), part.MakeModel(sex).Write());
                PartStore(GetHairTexture(sex, i),
                          part.Bake(COLOR_DIMS, [&](const PartPoint& point) { return PaintHair(point, look); }),
                          COLOR_DIMS, true);
            });
    }
}
