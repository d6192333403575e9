/*
 * Makes the pieces of armour from two functions each: a shape, which tells how far a point is from
 * the surface, and a painter, which gives the colour and the share of dye at a point. PackArmor
 * adds a job for each sex, suit and piece; the job calls a Make function, lays the sheets over the
 * shape with CPart, and stores the model, its pictures and two textures. Shape and painter are
 * tied together by heights alone, from s_cuts, GetBelt and numbers that stand in both, so a seam
 * has to be moved in both. Unlike in stored models, z grows upwards here.
 */
#include "Pack/Art/Canvas.h"
#include "Pack/People/People.h"

// Four suits of armour: a traveller's tunic, a hunter's jerkin, a guard's plates over cloth, and a coat for feasts.
// Each has the same pieces; their shapes are that of the body, put on.

namespace {

constexpr Coord2u DIMS = {128, 256};

struct Cloth {
    // An alpha of 0 lets the skin show.
    Ink ink;
    f32 dye;  // how much of it takes the colour of a dye
};

// ---- Materials ----

f32 Weave(const Coord3f& p, f32 waves, u32 seed) {
    // Mixes a pattern over x and z with one over y and z, so that neither the front nor the sides
    // are streaked. Half is taken off at the end so that the result can darken as well as lighten.
    return Noise((p.x + 20) * waves, (p.z + 20) * waves, seed) * 0.5f +
           Noise((p.y + 20) * waves, (p.z + 20) * waves * 0.5f, seed + 1) * 0.5f - 0.5f;
}
// Darker in folds, lighter where it faces the sky.
Ink Shaded(const Ink& ink, const PartPoint& point, f32 relief) {
    // A point.shade of 1 is open and gets no darkening, 0.5 gives 0.6, and the darkest folds stop
    // at 0.85 so that some of the material's colour is left.
    const f32 shade = std::clamp((1 - point.shade) * 1.2f, 0.0f, 0.85f);
    const Ink lit = CCanvas::Light(ink, relief + 0.1f * point.normal.z);
    return Mix(lit, Mix(Mix(ink, {0, 0, 0}, 0.72f), INK_SHADE, 0.08f), shade);
}
Cloth Wool(const PartPoint& point, f32 light = 0) {
    const Coord3f& p = point.position;
    // The angle around the body, with x mirrored so that left and right have the same folds.
    // Height counts for little, which makes the folds run downwards.
    const f32 folds = Noise(std::atan2(std::fabs(p.x), p.y) * 6 + 9, p.z * 0.16f + 4, 400) - 0.5f;
    return {Shaded(INK_CLOTH, point, 0.42f * folds + 0.28f * Weave(p, 2.4f, 402) + light), 1};
}
// A dye turns the colour that is there, so what takes one has that of the wool: else the same dye looks different on
// it.
Cloth Leather(const PartPoint& point, f32 light = 0, bool isDyed = false) {
    const Ink ink = isDyed ? Mix(INK_CLOTH, {0, 0, 0}, 0.25f) : Mix(INK_WOOD, INK_EARTH, 0.45f);
    return {Shaded(ink, point, 0.5f * Weave(point.position, 0.7f, 410) + 0.2f * Weave(point.position, 4, 412) + light),
            isDyed ? 1.0f : 0.0f};
}
Cloth Metal(const PartPoint& point, f32 light = 0) {
    // Polished once: it has the sky above and the ground below.
    const f32 up = point.normal.z;
    Ink ink = Mix(INK_ROCK, INK_SHADE, 0.35f);
    // The sky shows on faces that are turned partly up, most at about 0.45 to 0.5, and fades out
    // again towards those that lie flat. The next line does the ground for faces that are turned
    // down.
    ink = Mix(ink, INK_HORIZON, 0.55f * Smooth(0.05f, 0.45f, up) * Smooth(0.95f, 0.5f, up));
    ink = Mix(ink, MakeInk(0x2E2C2E), 0.5f * Smooth(0.05f, -0.35f, up));
    return {Shaded(ink, point, 0.25f * Weave(point.position, 1.6f, 420) + light), 0};
}
Cloth Gold(const PartPoint& point, f32 light = 0) {
    return {Shaded(Mix(INK_EDGE, INK_SUN, 0.25f), point, 0.3f * Weave(point.position, 3, 430) + light), 0};
}
Cloth Linen(const PartPoint& point) {  // cooler than any skin
    return {Shaded(Mix(INK_HORIZON, INK_SHADE, 0.35f), point, 0.4f * Weave(point.position, 1.2f, 440)), 0};
}
Cloth Trousers(const PartPoint& point) {
    const Ink ink = Mix(INK_CLOTH, {0, 0, 0}, 0.4f);
    return {Shaded(ink, point, 0.4f * Weave(point.position, 1.1f, 450)), 1};
}
// For materials such as linen that take no dye by themselves but should in some pieces.
Cloth Dyed(Cloth cloth) {
    cloth.dye = 1;
    return cloth;
}
Cloth Bare(Cloth beside) {  // the skin, up to an edge of that
    // The colour stays that of the material, so that blending between a bare and a covered pixel
    // brings no foreign colour into the edge.
    beside.ink.alpha = 0;
    return beside;
}
// A band of another material between two places; its edges are sewn down.
f32 Edge(f32 place, f32 from, f32 to) {
    // 1 on either of the two places, 0 from 0.14 away. Callers that want a single seam give a
    // second place that is far off, such as 0 or 50, and those that measure in parts of a length
    // scale it by 10 first, as the width of the seam is fixed.
    return Smooth(0.14f, 0.02f, std::min(std::fabs(place - from), std::fabs(place - to)));
}

// ---- Shapes ----

f32 Skirt(const Coord3f& p, f32 waist, f32 hem, f32 width, f32 depth) {  // a bell from the waist down
    // 0 at the waist and 1 at the hem. The root below widens the bell quickly at first: halfway
    // down, a width of 7.3 has already reached 5.2 + 0.71 * 2.1, about 6.7.
    const f32 part = std::clamp((waist - p.z) / (waist - hem), 0.0f, 1.0f);
    const f32 wide = Blend(5.2f, width, std::sqrt(part)), deep = Blend(4.0f, depth, std::sqrt(part));
    const f32 folds = 0.22f * part * std::sin(std::atan2(p.x, p.y) * 9);
    // How far outside of the ellipse the point is, scaled by the shorter half axis so that it
    // isn't overestimated. The folds grow with `part`, so there are none at the waist.
    const f32 d = (std::hypot(p.x / wide, p.y / deep) - 1) * std::min(wide, deep) + folds;
    // Cuts the bell off at the waist and 2 below the hem. The trunk's sheet ends at the hem
    // itself, so the lower cut stays out of its way.
    return std::max({d, p.z - waist, hem - 2 - p.z});
}

struct SuitCut {  // heights
    f32 hem;
    f32 skirtWidth, skirtDepth;
    f32 boots;
    // The height at which the boots end.
    f32 sleeve;  // part of the arm
};
// In the order of the SUIT_ constants, which are the index: cloth, leather, iron, feast.
constexpr SuitCut s_cuts[ARMOR_SUITS] = {
    {29.5f, 7.3f, 6.6f, 15.5f, 1}, {28, 7.1f, 6.2f, 19, 1}, {31.5f, 6.9f, 5.7f, 19, 1}, {17, 8.8f, 8.4f, 9, 0.94f}};

// Shared by the shape, the painter and the border of the coat, so that the belt's colour sits on
// its relief.
f32 GetBelt(u32 suit) {
    return suit == SUIT_FEAST ? 44.6f : 42.6f;
}

// Below 0 is inside. The layers are put on one after another: std::min leaves a sharp edge between
// two of them, Join rounds it by the width given last.
f32 GetChestShape(const CFigure& figure, u32 suit, const Coord3f& point) {
    // Mirrored, so one shoulder and one cuff are enough for both sides.
    const Coord3f p = {std::fabs(point.x), point.y, point.z};
    const SuitCut& cut = s_cuts[suit];
    const f32 body = figure.Body(p);
    f32 d = body - 0.38f;
    const bool isTrunk = p.x < 7.5f;
    if (isTrunk) d = Join(d, Skirt(p, figure.isMale ? 43 : 43.8f, cut.hem, cut.skirtWidth, cut.skirtDepth), 1.4f);
    // A ring 1.5 high that stands 0.75 off the body, twice as far as the cloth with its 0.38.
    // PaintChest colours 0.8 to each side of its middle, a little more, so that the rims are
    // covered too.
    if (isTrunk) d = std::min(d, std::max(body - 0.75f, std::fabs(p.z - GetBelt(suit)) - 0.75f));
    // The jerkin ends at 33.5, where PaintJerkin changes to the shirt as well.
    if (suit == SUIT_LEATHER && isTrunk) d = Join(d, std::max(body - 0.7f, 33.5f - p.z), 0.3f);
    if (suit == SUIT_IRON) {
        const Coord3f shoulder = figure.joints[BONE_ARM];
        if (isTrunk) d = Join(d, std::max(body - 0.85f, 45.2f - p.z), 0.5f);
        d = Join(d, Blob(p, shoulder + Coord3f{0.9f, 0, 0.1f}, {figure.isMale ? 3.5f : 2.8f, 3.3f, 3.4f}), 0.25f);
        d = Join(d, Blob(p, shoulder + Coord3f{2.4f, 0, -2.3f}, {figure.isMale ? 2.9f : 2.3f, 2.9f, 2.7f}), 0.2f);
    }
    if (suit == SUIT_FEAST) {  // wide cuffs
        const Coord3f &elbow = figure.joints[BONE_FOREARM], wrist = figure.joints[BONE_HAND];
        d = Join(d, Limb(p, Blend(elbow, wrist, 0.2f), Blend(elbow, wrist, 0.97f), 1.7f, 2.5f), 0.8f);
    }
    return d;
}

// ---- Chests, which show most of a suit ----

Cloth PaintSleeve(const PartPoint& point, u32 suit, const CFigure& figure) {
    const f32 end = point.along, toShoulder = MathLength(point.position - figure.joints[BONE_ARM]);
    // `end` runs from 0 to 1 along the sleeve. Times 10 it fits the width of a seam: 8.8 is a line
    // at 0.88, just before the leather cuff that starts at 0.9, and 20 is out of reach.
    if (suit == SUIT_CLOTH) return end > 0.9f ? Leather(point) : Wool(point, -0.5f * Edge(end * 10, 8.8f, 20));
    if (suit == SUIT_LEATHER)  // a shirt, and bracers
        return end > 0.6f ? Leather(point, 0.1f - 0.6f * Edge(end * 10, 6, 9.9f)) : Wool(point);
    if (suit == SUIT_FEAST) return end > 0.93f ? Gold(point) : Wool(point, -0.4f * Edge(end * 10, 9.2f, 20));
    // What is left is iron: plates up to 5.4 from the shoulder joint, then a sleeve of wool and a
    // bracer of leather.
    if (toShoulder < 5.4f) return Metal(point, -0.7f * Edge(toShoulder, 3.9f, 5.2f) + 0.2f * Edge(toShoulder, 4.1f, 9));
    return end > 0.58f ? Leather(point, -0.5f * Edge(end * 10, 5.9f, 7.6f)) : Wool(point);
}

Cloth PaintBelt(const PartPoint& point, u32 suit) {
    const f32 x = std::fabs(point.position.x), belt = GetBelt(suit);
    const f32 seam = -0.5f * Edge(point.position.z, belt - 0.7f, belt + 0.7f);
    if (x < 0.95f && point.position.y > 0) return Gold(point, 0.2f - Edge(x, 0.45f, 0.95f));  // the buckle
    return suit == SUIT_FEAST ? Gold(point, seam) : Leather(point, seam);
}

Cloth PaintTunic(const PartPoint& point, f32 hem) {  // open at the neck
    const Coord3f& p = point.position;
    // Half the width of the neck opening, a V with its tip at 55.2: at 58 it is 2.8 * 0.42, about
    // 1.2. Further down it is negative, so no x is smaller and the front is closed.
    const f32 x = std::fabs(p.x), opening = (p.z - 55.2f) * 0.42f;
    if (p.z > 60 || (p.y > 0 && x < opening)) return Bare(Wool(point));
    if (p.z < hem + 1.1f) return Leather(point);
    const f32 lace = p.y > 0 && p.z > 54.8f ? Edge(x, opening + 0.12f, 50) : 0;
    return Wool(point, -0.45f * Edge(p.z, hem + 1.1f, hem + 1.7f) - 0.6f * lace - 0.3f * Edge(x, 5.6f, 50));
}

Cloth PaintJerkin(const PartPoint& point) {  // laced in front, over a shirt
    const Coord3f& p = point.position;
    const f32 x = std::fabs(p.x), opening = (p.z - 56) * 0.3f;
    if (p.z > 60 || (p.y > 0 && x < opening)) return Bare(Wool(point));
    if (p.z < 33.5f) return Wool(point, -0.6f * Edge(p.z, 33.5f, 0));
    const bool isLaced = p.y > 0 && x < 1.1f;
    // The lace crosses at each multiple of 1.8 in height. fmod runs from 0 to 1.8, and a seam at
    // both ends makes one line across the jump.
    const f32 lace = isLaced ? Edge(std::fmod(p.z, 1.8f), 0, 1.8f) : 0;
    return Leather(point, -0.9f * lace - 0.5f * Edge(x, 1.1f, 5) * static_cast<f32>(p.y > 0) -
                              0.5f * Edge(p.z, 33.5f, 0) - 0.4f * Edge(x, 5.2f, 50));
}

Cloth PaintPlates(const PartPoint& point, f32 hem) {  // a breast plate, and a kilt of leather strips over cloth
    const Coord3f& p = point.position;
    const f32 x = std::fabs(p.x);
    if (p.z > 60) return Leather(point);
    if (p.z > 44.6f) {
        const f32 ridge = p.y > 0 ? 0.35f * Smooth(0.5f, 0, x) - 0.25f * Smooth(0.3f, 0, std::fabs(x - 0.6f)) : 0;
        const f32 bands = p.z < 49.5f ? Edge(std::fmod(p.z, 1.7f), 0, 1.7f) : 0;
        return Metal(point, ridge - 0.6f * bands - 0.6f * Edge(p.z, 58.9f, 49.5f));
    }
    // Counts the strips from 0 in front, with `x` mirrored; at the back it reaches 5.2 * pi, about
    // 16.
    const f32 strip = std::atan2(x, p.y) * 5.2f;
    // Gives the strips rounded ends. With the hem at 31.5, a strip hangs down to 33.3 in its
    // middle, while at the gaps between two of them the leather ends at 35.7.
    if (p.z > hem + 3 + 1.2f * std::cos(strip * 2 * MATH_PI))
        return Leather(point, -0.9f * Edge(std::fmod(strip, 1.0f), 0, 1));
    return Wool(point, -0.4f * Edge(p.z, hem + 0.9f, 0));
}

Cloth PaintCoat(const PartPoint& point, f32 hem) {  // with a border of gold along its front and its hem
    const Coord3f& p = point.position;
    const f32 x = std::fabs(p.x);
    if (p.z > 59.6f) return p.z > 60 ? Bare(Gold(point)) : Gold(point);
    // How far the point is from the front edge of the coat; below 0 it is in the opening, where
    // the linen shows. The opening widens from 0.35 at the belt to about 0.9 at the hem, 27.6
    // lower. The back gets 9, which is beyond the border.
    const f32 border = p.y > 0 ? x - 0.35f - 0.02f * std::max(GetBelt(SUIT_FEAST) - p.z, 0.0f) : 9;
    if (p.z < hem + 1.4f || (border > 0 && border < 0.75f))
        return Gold(point, 0.5f * (Noise(x * 3, p.z * 3, 460) - 0.5f) - 0.4f * Edge(border, 0, 0.75f));
    return border < 0 ? Linen(point) : Wool(point);
}

Cloth PaintChest(const PartPoint& point, u32 suit, const CFigure& figure) {
    // Must match the order of the sheets in MakeChest.
    constexpr u32 SLEEVES = 1;  // the second sheet
    if (point.sheet == SLEEVES) return PaintSleeve(point, suit, figure);
    if (std::fabs(point.position.z - GetBelt(suit)) < 0.8f) return PaintBelt(point, suit);
    const f32 hem = s_cuts[suit].hem;
    switch (suit) {
        case SUIT_CLOTH:
            return PaintTunic(point, hem);
        case SUIT_LEATHER:
            return PaintJerkin(point);
        case SUIT_IRON:
            return PaintPlates(point, hem);
        default:
            return PaintCoat(point, hem);
    }
}

// ---- Pieces ----

struct Piece {
    u32 component;
    // Shape and painter hold a reference to the figure that the Make function was given, except in
    // the pieces that don't ask it, so the figure has to outlive the piece.
    Shape shape;
    std::vector<PartSheet> sheets;
    std::function<Cloth(const PartPoint&)> paint;
};

Piece MakeChest(const CFigure& figure, u32 suit) {
    const SuitCut& cut = s_cuts[suit];
    // The trunk takes the upper 84 of 128 rows of the picture and the sleeves the rest.
    return {3,
            [&figure, suit](const Coord3f& p) { return GetChestShape(figure, suit, p); },
            {MakeTrunkSheet(figure, {PART_OPEN, {0, 0, 128, 84}, 18, 24}, 61.3f, cut.hem),
             MakeArmSheet(figure, {PART_OPEN, {0, 84, 128, 128}, 16, 18}, 0, GetWristLength(figure) * cut.sleeve)},
            [&figure, suit](const PartPoint& point) { return PaintChest(point, suit, figure); }};
}

Piece MakeLegs(const CFigure& figure, u32 suit) {
    return {5,
            [&figure, suit](const Coord3f& p) {
                const f32 body = figure.Body(p);
                // Iron has a guard around the knee, from 18.8 to 23.2. The painter colours a tenth
                // more on both sides.
                return suit == SUIT_IRON ? std::min(body - 0.25f, std::max(body - 0.6f, std::fabs(p.z - 21) - 2.2f))
                                         : body - 0.28f;
            },
            {MakeHipSheet(figure, {PART_CLOTH, {0, 0, 128, 40}, 12, 9}, 43.5f),
             MakeLegSheet(figure, {PART_CLOTH, {0, 40, 128, 128}, 12, 16}, 38, 4.2f)},
            [suit](const PartPoint& point) {
                const Coord3f& p = point.position;
                if (suit == SUIT_IRON && std::fabs(p.z - 21) < 2.3f)
                    return Metal(point, -0.6f * Edge(p.z, 18.9f, 23.1f));
                if (suit == SUIT_LEATHER) return Leather(point, -0.4f * Edge(p.z, 21, 50));
                return suit == SUIT_FEAST ? Dyed(Linen(point)) : Trousers(point);
            }};
}

Piece MakeFeet(const CFigure& figure, u32 suit) {
    const f32 top = s_cuts[suit].boots;
    return {
        6,
        [&figure, suit, top](const Coord3f& p) {
            const f32 body = figure.Body(p);
            // The cuff's middle is 1 below the top of the boot: for a top of 15.5 it goes from
            // 13.7 to 15.3. The painter starts it at top - 1.9, just below.
            const f32 cuff = std::max(body - 0.85f, std::fabs(p.z - top + 1) - 0.8f);
            const f32 sole = std::max(body - 0.55f, p.z - 0.7f);
            return std::min({body - (suit == SUIT_IRON ? 0.6f : 0.42f), cuff, sole});
        },
        {MakeFootSheet(figure, {PART_CLOTH, {0, 0, 128, 128}, 14, 16}, top)},
        [suit, top](const PartPoint& point) {
            const Coord3f& p = point.position;
            if (p.z < 0.75f) return Leather(point, -0.7f);
            const bool isCuff = p.z > top - 1.9f;
            // Plates cover the front and the sides between sole and cuff; the heel falls through
            // to the leather below.
            if (suit == SUIT_IRON && !isCuff && p.z > 2.6f && p.y > -1.6f)
                return Metal(point, -0.6f * Edge(std::fmod(p.z, 3.4f), 0, 3.4f));
            if (suit == SUIT_FEAST) return isCuff ? Gold(point) : Wool(point);
            const f32 lace = p.y > 0 ? Edge(std::fmod(p.z, 1.5f), 0, 1.5f) * Smooth(1.1f, 0.5f, std::fabs(p.x - 4)) : 0;
            return Leather(point, (isCuff ? 0.3f : 0.0f) - 0.5f * lace - 0.5f * Edge(p.z, top - 1.9f, 0.8f), !isCuff);
        }};
}

Piece MakeHands(const CFigure& figure, u32 suit) {
    // Gloves begin 4.5 before the wrist and widen there to go over the sleeve. Those of the feast
    // suit begin 0.8 before it and stay narrow, to fit inside the wide cuff.
    const f32 wrist = GetWristLength(figure), cuff = suit == SUIT_FEAST ? 0.8f : 4.5f;
    return {4,
            [&figure, suit, wrist](const Coord3f& p) {
                const f32 body = figure.Body(p);
                const f32 length = MathLength(p - figure.joints[BONE_ARM]);
                const f32 flare = suit == SUIT_FEAST ? 0.0f : 0.55f * Smooth(wrist, wrist - 4.5f, length);
                return body - 0.16f - flare;
            },
            {MakeArmSheet(figure, {PART_CLOTH, {0, 0, 128, 128}, 12, 14}, wrist - cuff, GetFingertipLength(figure))},
            [&figure, suit, wrist](const PartPoint& point) {
                const f32 length = MathLength(point.position - figure.joints[BONE_ARM]);
                // Dark lines between the fingers, 0.8 apart, from 4 beyond the wrist. The 9 keeps
                // the number positive for y above -9, since fmod keeps the sign.
                const f32 fingers = length > wrist + 4 ? Edge(std::fmod(point.position.y + 9, 0.8f), 0, 0.8f) : 0;
                if (suit == SUIT_FEAST) return Dyed(Linen(point));
                if (suit == SUIT_IRON && length < wrist + 3.4f)
                    return Metal(point, -0.5f * Edge(std::fmod(length, 1.9f), 0, 1.9f));
                return Leather(point, -0.5f * fingers - 0.5f * Edge(length, wrist - 3.9f, wrist), true);
            }};
}

// A helmet in place of the hair, or a band around it.
Piece MakeHead(const CFigure& figure, u32 suit) {
    const SheetLook look = {PART_CLOTH, {0, 0, 128, 128}, 16, 14};
    if (suit == SUIT_LEATHER || suit == SUIT_IRON) {
        const bool isIron = suit == SUIT_IRON;
        PartSheet sheet = MakeHeadSheet(figure, look);
        // Up to 0.6 the rows share one middle and sink from almost straight up, 1.52 of 1.57, to
        // level. After that they stay level and the middle moves down the neck: at 0.8 it is at
        // 65.3.
        sheet.row = [](f32 along) {
            constexpr f32 DOME = 0.6f;
            const Coord3f middle = {0, -0.5f, 68.2f};
            if (along < DOME) return PartRow{.origin = middle, .lift = Blend(1.52f, 0, along / DOME), .reach = 9};
            return PartRow{.origin = {0, -0.5f, Blend(middle.z, 62.4f, (along - DOME) / (1 - DOME))}, .reach = 9};
        };
        return {2,
                [isIron](const Coord3f& point) {
                    const Coord3f p = {std::fabs(point.x), point.y, point.z};
                    // A shape of its own that doesn't ask for the figure's body, so it is the same
                    // for both sexes.
                    f32 d = Blob(p, {0, -0.5f, 68.5f}, {3.85f, 4.65f, 4.5f});
                    d = Join(d, Limb(p, {0, -0.6f, 67.5f}, {0, -1.2f, 62.5f}, 3.75f, 3.9f), 1);
                    if (isIron) d = Join(d, Limb(p, {0, 2.5f, 72.4f}, {0, -4.2f, 71}, 0.35f, 0.45f), 0.5f);  // a crest
                    return std::min(d, std::max(d - 0.35f, std::fabs(p.z - 69.9f) - 0.5f));
                },
                {sheet},
                [isIron](const PartPoint& point) {
                    const Coord3f& p = point.position;
                    const f32 x = std::fabs(p.x);
                    // The upper edge of the face opening: 69.35 in the middle and 69.11 at x = 2.
                    // The opening narrows downwards, from 2.7 on each side at 69.4 to 2 at 62.4.
                    // Elsewhere 0 stands for none, as the whole helmet is higher than that.
                    const f32 opening = x < 2.7f - 0.1f * (69.4f - p.z) && p.y > 0 ? 69.35f - 0.06f * x * x : 0;
                    Cloth cloth = std::fabs(p.z - 69.9f) < 0.55f || x < 0.3f
                                      ? Gold(point, -0.4f * Edge(p.z, 69.4f, 70.4f))
                                      : Metal(point, -0.5f * Edge(x, 2.7f, 50) * static_cast<f32>(p.y > 0));
                    if (!isIron) cloth = Leather(point, -0.6f * Edge(p.z, 69.4f, 70.4f) - 0.5f * Edge(x, 0, 50));
                    // Comes last, after leather may have replaced the metal, so that both kinds of
                    // helmet are open in front.
                    if (p.z < opening) cloth.ink.alpha = 0;
                    return cloth;
                }};
    }
    PartSheet sheet = MakeHeadSheet(figure, look);
    const f32 width = suit == SUIT_FEAST ? 0.42f : 0.75f;
    sheet.row = [width](f32 along) {
        // Goes from 1.15 widths above the middle of the band to as far below, a little beyond its
        // rims at one width.
        return PartRow{.origin = {0, -0.5f, 70.4f + width * 1.15f * (1 - 2 * along)}, .reach = 9};
    };
    return {
        1,
        [width](const Coord3f& p) {
            // Tilts the band: 5 units to the front it sits 0.35 higher than in the middle.
            const f32 tilt = p.z - 70.4f - 0.07f * p.y;
            return std::max(Blob(p, {0, -0.55f, 68.4f}, {4.15f, 4.95f, 4.9f}) + 0.25f * tilt, std::fabs(tilt) - width);
        },
        {sheet},
        [suit](const PartPoint& point) {
            const Coord3f& p = point.position;
            const f32 gem = p.y > 0 ? Smooth(0.62f, 0.5f, std::hypot(p.x, p.z - 70.7f)) : 0;
            if (suit == SUIT_CLOTH)
                return gem > 0.5f ? Metal(point, 0.3f) : Leather(point, -0.6f * Edge(point.along, 0.15f, 0.85f), true);
            Cloth gold = Gold(point, 0.25f);
            // The stone takes the dye while the gold doesn't, and it gets lighter towards its
            // upper rim.
            return gem > 0.5f ? Cloth{CCanvas::Light(INK_CLOTH, 0.9f * (p.z - 70.6f)), 1} : gold;
        }};
}

// The pictures for the interface: what the piece looks like, and where it takes a dye.
void DrawPictures(StoredModel* model, const CPart& part, const Piece& piece) {
    // Drawn at twice this size and then halved, which smooths the outlines.
    constexpr u32 SIDE = 64;
    const bool isPair = piece.component == 4;  // hands are too far apart: one glove stands for both
    const auto encode = [](const std::vector<Ink>& large) {
        return PartEncode(PartHalve(large, {2 * SIDE, 2 * SIDE}), {SIDE, SIDE}, true);
    };
    model->picture =
        encode(part.Draw(2 * SIDE, !isPair, true, [&](const PartPoint& point) { return piece.paint(point).ink; }));
    // The share of dye travels in red, while alpha still tells where the piece is bare. They are
    // multiplied after drawing, so skin takes no dye, whatever share its material has.
    std::vector<Ink> dyes = part.Draw(2 * SIDE, !isPair, false, [&](const PartPoint& point) {
        const Cloth cloth = piece.paint(point);
        return Ink{cloth.dye, 0, 0, cloth.ink.alpha};
    });
    for (Ink& pixel : dyes)
        pixel.alpha *= pixel.red;
    model->pictureDyes = encode(dyes);
}

}  // namespace

void PackArmor() {
    for (u32 sex = 0; sex < 2; ++sex)
        for (u32 suit = 0; suit < ARMOR_SUITS; ++suit)
            for (u32 i = 0; i < ARMOR_PIECES; ++i)
                PackAddJob([=] {
                    // In the order of the piece numbers that GetArmorModel and GetArmorTexture
                    // take. The assertion below checks the count and not the order.
                    static constexpr Piece (*MAKERS[])(const CFigure&, u32) = {MakeFeet, MakeChest, MakeHands, MakeHead,
                                                                               MakeLegs};
                    static_assert(arrsize(MAKERS) == ARMOR_PIECES);
                    // Declared before the piece, whose functions refer to it, and so destroyed
                    // after it.
                    const CFigure figure(sex);
                    const Piece piece = MAKERS[i](figure, suit);
                    CPart part(piece.component, piece.shape);
                    for (const PartSheet& sheet : piece.sheets)
                        part.Add(sheet);
                    StoredModel model = part.MakeModel(sex);
                    // Leather and plate. Cloth sounds like leather: its own flag would make its wearer lean with
                    // slopes.
                    constexpr u32 SOUNDS_LIKE[ARMOR_SUITS] = {0x800, 0x800, 0x4000, 0x800};
                    model.geometryClassFlags |= SOUNDS_LIKE[suit];
                    DrawPictures(&model, part, piece);
                    PackStoreWithPicture(GetArmorModel(sex, suit, i), model);
                    PartStore(GetArmorTexture(sex, suit, i, PICTURE_COLOR),
                              part.Bake(DIMS, [&](const PartPoint& point) { return piece.paint(point).ink; }), DIMS,
                              true);
                    // White all over, with the share of dye in alpha: 1 takes the full colour, 0
                    // none.
                    PartStore(GetArmorTexture(sex, suit, i, PICTURE_DYE),
                              part.Bake(DIMS,
                                        [&](const PartPoint& point) {
                                            return Ink{1, 1, 1, piece.paint(point).dye};
                                        }),
                              DIMS, true);
                });
}
