/*
 * Paints a card in layers from back to front: the sky, a sun or moon, four ranges of land, a
 * figure with its light, and grain at the end. The row of a table, found by its motif, chooses
 * colours, land, clothes and what is held; a motif without a row goes to ArtDrawCard. Figure and
 * held things are distance functions in units of body height, with the feet at the origin.
 * ArtDrawSceneCard scales points into those units and distances back to pixels, as the canvas
 * softens edges by pixels.
 */
#include "Pack/Art/Art.h"

// The cards of character creation: somebody stands on a hill, before the sky.

namespace {

enum EHat : u32 { HAT_NONE, HAT_HOOD, HAT_POINTED, HAT_BROAD, HAT_FEATHER, HAT_HELMET, HAT_HAIR };
enum EDress : u32 { DRESS_COAT, DRESS_ROBE, DRESS_CLOAK };
enum ELand : u32 { LAND_HILLS, LAND_PEAKS, LAND_SEA, LAND_DUNES, LAND_WOODS };

using Shape = f32 (*)(Coord2f);  // of what is held; x to the right, y down; feet at 0, 0 and the head's top at -1

struct Scene {
    u32 motif;  // that the card is known by
    Ink high, low;
    // A fraction of the width in which the scene is laid out: 0.27 of 200 is a radius of 54.
    // Scenes without a thing take one and a half times as much, and 0 leaves out both disc and
    // halo.
    f32 disc;  // size of the sun or moon; below 0: crescent
    ELand land;
    EHat hat;
    EDress dress;
    Shape thing;         // null: nobody stands there
    // Only an x above 0 lights the thing, which is why the orb, held over the middle, has 0.001.
    f32 lightX, lightY;  // of the thing, if it shines; 0: it doesn't
};

// The last part is a shield: two circles of radius 0.25 with their middles 0.2 apart overlap from
// x = -0.35 to -0.05, in an upright pointed oval.
f32 Spear(Coord2f p) {
    return std::min({Stroke(p, {0.25f, 0}, {0.22f, -1.18f}, 0.022f),
                     Polygon(p, {{0.22f, -1.36f}, {0.255f, -1.2f}, {0.22f, -1.14f}, {0.185f, -1.2f}}),
                     std::max(Circle(p, -0.3f, -0.5f, 0.25f), Circle(p, -0.1f, -0.5f, 0.25f))});
}
f32 Bow(Coord2f p) {
    return std::min(std::max(Ring(Circle(p, 0.02f, -0.6f, 0.4f), 0.03f), 0.26f - p.x),
                    Stroke(p, {0.27f, -0.9f}, {0.27f, -0.3f}, 0.008f));
}
f32 Staff(Coord2f p) {
    return std::min(Stroke(p, {0.26f, 0}, {0.24f, -1.06f}, 0.028f), Ring(Circle(p, 0.24f, -1.15f, 0.09f), 0.028f));
}
// Only the half of the ring above y = -1.05 stays. Its right end covers x from 0.225 to 0.255, so
// it sits on the shaft, which ends at 0.24.
f32 Crook(Coord2f p) {
    return std::min(Stroke(p, {0.27f, 0}, {0.24f, -1.05f}, 0.028f),
                    std::max(Ring(Circle(p, 0.16f, -1.05f, 0.095f), 0.03f), p.y + 1.05f));
}
f32 Lute(Coord2f p) {
    const Coord2f body{p.x - 0.17f, p.y + 0.5f};
    // Turns the point by about 30 degrees, so that q.x runs along the neck, up to the right, and
    // body, neck and head can be laid out on one axis.
    const Coord2f q{body.x * 0.86f - body.y * 0.5f, body.y * 0.86f + body.x * 0.5f};
    return std::min({Length({q.x, q.y * 1.3f}) - 0.13f, Stroke(q, {0, 0}, {0.46f, 0}, 0.034f),
                     Stroke(q, {0.46f, 0}, {0.52f, 0.05f}, 0.045f)});
}
f32 Lantern(Coord2f p) {
    return std::min({Stroke(p, {0.24f, 0}, {0.2f, -1.2f}, 0.024f), Stroke(p, {0.2f, -1.2f}, {0.36f, -1.2f}, 0.02f),
                     Ring(Box(p, 0.3f, -1.13f, 0.42f, -0.96f, 0.02f), 0.018f),
                     Stroke(p, {0.36f, -1.2f}, {0.36f, -1.12f}, 0.014f)});
}
f32 Blade(Coord2f p) {
    return std::min({Stroke(p, {0.27f, -0.66f}, {0.62f, -1.02f}, 0.022f),
                     Stroke(p, {0.24f, -0.72f}, {0.33f, -0.63f}, 0.02f),
                     Stroke(p, {-0.1f, -0.74f}, {-0.26f, -0.56f}, 0.05f)});
}
f32 Orb(Coord2f p) {
    return std::min({Stroke(p, {0.08f, -0.76f}, {0.22f, -0.98f}, 0.05f),
                     Stroke(p, {-0.08f, -0.76f}, {-0.22f, -0.98f}, 0.05f), Circle(p, 0, -1.24f, 0.075f)});
}
f32 Banner(Coord2f p) {
    const f32 wave = 0.02f * std::sin(p.x * 14);
    return std::min(Stroke(p, {0.25f, 0}, {0.22f, -1.42f}, 0.024f),
                    Polygon({p.x, p.y + wave},
                            {{0.22f, -1.4f}, {0.68f, -1.32f}, {0.56f, -1.21f}, {0.68f, -1.08f}, {0.22f, -1.04f}}));
}
f32 Pack(Coord2f p) {
    return std::min(Stroke(p, {0.3f, 0}, {0.22f, -0.94f}, 0.028f), Box(p, -0.25f, -0.82f, -0.08f, -0.5f, 0.06f));
}
f32 Nothing(Coord2f) {
    // Nine body heights away, so that near the body the minimum in Figure is the body's own
    // distance.
    return 9;
}

constexpr Ink NIGHT_BLUE = Mix(INK_NIGHT, INK_WATER, 0.45f);
constexpr Ink DUSK = Mix(INK_SHADE, INK_NIGHT, 0.35f);
// The first row with the wanted motif counts. The last two numbers repeat a place within the held
// shape by hand: 0.24, -1.15 is the middle of the ring in Staff. Whoever moves that shape must
// move the light too.
constexpr Scene s_scenes[] = {
    {15, Mix(INK_ROOF, INK_NIGHT, 0.45f), Mix(INK_FIRE, INK_HORIZON, 0.35f), 0.27f, LAND_PEAKS, HAT_HELMET, DRESS_COAT,
     Spear, 0, 0},
    {31, Mix(INK_LEAVES, INK_NIGHT, 0.35f), Mix(INK_DRY_GRASS, INK_HORIZON, 0.5f), 0.25f, LAND_WOODS, HAT_HOOD,
     DRESS_COAT, Bow, 0, 0},
    {25, Mix(INK_SKY, INK_SHADE, 0.5f), INK_HORIZON, 0.3f, LAND_HILLS, HAT_HAIR, DRESS_ROBE, Staff, 0.24f, -1.15f},
    {27, NIGHT_BLUE, Mix(INK_SHADE, INK_WATER, 0.4f), -0.24f, LAND_HILLS, HAT_POINTED, DRESS_ROBE, Crook, 0, 0},
    {21, Mix(INK_WOOD, INK_NIGHT, 0.3f), Mix(INK_SUN, INK_EDGE, 0.45f), 0.27f, LAND_HILLS, HAT_FEATHER, DRESS_COAT,
     Lute, 0, 0},
    {13, Mix(INK_NIGHT, INK_SHADE, 0.2f), Mix(INK_SHADE, INK_ROOF, 0.35f), 0, LAND_HILLS, HAT_HOOD, DRESS_CLOAK,
     Lantern, 0.36f, -1.04f},
    {16, Mix(INK_ROCK, INK_NIGHT, 0.4f), Mix(INK_HORIZON, INK_ROOF, 0.25f), 0.25f, LAND_SEA, HAT_FEATHER, DRESS_CLOAK,
     Blade, 0, 0},
    {26, Mix(INK_WATER, INK_NIGHT, 0.55f), Mix(INK_WATER, INK_SKY, 0.55f), 0.3f, LAND_PEAKS, HAT_HOOD, DRESS_ROBE, Orb,
     0.001f, -1.24f},
    {33, Mix(INK_SHADE, INK_ROOF, 0.3f), Mix(INK_SUN, INK_FIRE, 0.2f), 0.26f, LAND_DUNES, HAT_NONE, DRESS_CLOAK, Banner,
     0, 0},
    {32, Mix(INK_EARTH, INK_SHADE, 0.35f), Mix(INK_HORIZON, INK_DRY_GRASS, 0.3f), 0.27f, LAND_DUNES, HAT_BROAD,
     DRESS_ROBE, Pack, 0, 0},
    // In company
    {20, DUSK, Mix(INK_SUN, INK_FIRE, 0.3f), 0.22f, LAND_PEAKS, HAT_HOOD, DRESS_CLOAK, Staff, 0, 0},
    // A man, a woman
    {28, DUSK, Mix(INK_HORIZON, INK_FIRE, 0.3f), 0.28f, LAND_HILLS, HAT_NONE, DRESS_COAT, Nothing, 0, 0},
    {10, DUSK, Mix(INK_HORIZON, INK_FIRE, 0.3f), 0.28f, LAND_HILLS, HAT_HAIR, DRESS_ROBE, Nothing, 0, 0},
    // Campaigns
    {30, Mix(INK_SKY, INK_SHADE, 0.4f), INK_HORIZON, 0.16f, LAND_PEAKS, HAT_NONE, DRESS_COAT, nullptr, 0, 0},
    {29, Mix(INK_SHADE, INK_ROOF, 0.25f), Mix(INK_SUN, INK_FIRE, 0.3f), 0.2f, LAND_SEA, HAT_NONE, DRESS_COAT, nullptr,
     0, 0},
    {34, Mix(INK_ROOF, INK_NIGHT, 0.3f), Mix(INK_FIRE, INK_SUN, 0.4f), 0.24f, LAND_DUNES, HAT_NONE, DRESS_COAT, nullptr,
     0, 0},
};

// Both shapes, grown together where they meet.
f32 Join(f32 a, f32 b, f32 width = 0.045f) {
    // 1 where both edges are equally near, 0 once the distances differ by `width` or more, which
    // leaves the plain minimum. For a = b = 0 and a width of 0.045 the result is about -0.011, so
    // the corner between two parts is filled.
    const f32 near = std::max(width - std::fabs(a - b), 0.0f) / width;
    return std::min(a, b) - near * near * width / 4;
}

f32 Figure(const Scene& scene, Coord2f p) {
    f32 shape = std::min(Circle(p, 0, -0.905f, 0.072f), Stroke(p, {0, -0.86f}, {0, -0.8f}, 0.07f));
    const auto add = [&](f32 part) { shape = Join(shape, part); };
    if (scene.dress == DRESS_ROBE)
        add(Polygon(
                p,
                {{-0.1f, -0.81f}, {0.1f, -0.81f}, {0.09f, -0.56f}, {0.2f, -0.01f}, {-0.2f, -0.01f}, {-0.09f, -0.56f}}) -
            0.012f);
    else {
        add(Polygon(p, {{-0.09f, -0.8f},
                        {0.09f, -0.8f},
                        {0.08f, -0.55f},
                        {0.12f, -0.36f},
                        {-0.12f, -0.36f},
                        {-0.08f, -0.55f}}) -
            0.022f);
        add(Stroke(p, {-0.06f, -0.4f}, {-0.1f, -0.03f}, 0.075f));
        add(Stroke(p, {0.06f, -0.4f}, {0.09f, -0.03f}, 0.075f));
        add(Stroke(p, {-0.1f, -0.015f}, {-0.15f, -0.012f}, 0.045f));
        add(Stroke(p, {0.09f, -0.015f}, {0.14f, -0.012f}, 0.045f));
    }
    if (scene.dress == DRESS_CLOAK)
        add(Polygon(p, {{-0.1f, -0.83f}, {0.08f, -0.82f}, {0.02f, -0.3f}, {-0.16f, -0.1f}, {-0.34f, -0.14f}}) - 0.01f);
    add(Stroke(p, {0.1f, -0.775f}, {0.165f, -0.6f}, 0.052f));  // arms
    // The forearm ends at 0.25, -0.67, close to where shafts such as that of Spear pass, so that
    // the hand seems to hold them.
    add(Stroke(p, {0.165f, -0.6f}, {0.25f, -0.67f}, 0.038f));
    add(Stroke(p, {-0.1f, -0.775f}, {-0.17f, -0.48f}, 0.05f));
    switch (scene.hat) {
        case HAT_NONE:
            break;
        case HAT_HOOD:
            add(Polygon(p, {{0, -1.03f}, {0.1f, -0.9f}, {0.1f, -0.78f}, {-0.11f, -0.78f}, {-0.1f, -0.92f}}) - 0.008f);
            break;
        case HAT_POINTED:
            add(Polygon(p, {{-0.09f, -1.22f}, {0.075f, -0.95f}, {-0.09f, -0.95f}}) - 0.006f);
            // The brim: scaling y by 4 flattens a circle to an oval that reaches 0.19 to each side
            // but only 0.0475 up and down.
            add(Length({p.x, (p.y + 0.945f) * 4}) - 0.19f);
            break;
        case HAT_BROAD:
            add(Length({p.x, (p.y + 0.95f) * 5}) - 0.2f);
            add(Box(p, -0.075f, -1.04f, 0.075f, -0.94f, 0.04f));
            break;
        case HAT_FEATHER:
            add(Length({p.x, (p.y + 0.955f) * 4}) - 0.13f);
            add(Box(p, -0.07f, -1.02f, 0.07f, -0.94f, 0.03f));
            add(std::max(Circle(p, -0.17f, -0.95f, 0.17f), Circle(p, -0.03f, -1.19f, 0.2f)) + 0.012f);
            break;
        case HAT_HELMET:
            add(Box(p, -0.078f, -1, 0.078f, -0.87f, 0.05f));
            add(Stroke(p, {-0.02f, -1.06f}, {-0.14f, -0.9f}, 0.04f));
            break;
        case HAT_HAIR:
            add(Polygon(p, {{-0.05f, -0.95f}, {0.05f, -0.94f}, {0.078f, -0.74f}, {-0.1f, -0.68f}, {-0.085f, -0.86f}}) -
                0.012f);
            break;
    }
    // A plain minimum instead of Join, so that thin things keep their outline and don't melt into
    // the hand.
    return scene.thing ? std::min(shape, scene.thing(p)) : shape;
}

// Where a range begins, from 0 at the top to 1.
f32 LandTop(ELand land, u32 range, f32 x) {
    const f32 depth = static_cast<f32>(range), at = x * (2.2f + 0.6f * depth) + 11 * depth;
    const f32 soft = NoiseLayers(at, 0.5f, 970 + range, 2) - 0.5f,
              rough = NoiseLayers(at * 1.4f, 0.5f, 980 + range, 6) - 0.5f;
    switch (land) {
        case LAND_PEAKS:
            return 0.55f + 0.09f * depth - (range < 2 ? 0.44f : 0.16f) * rough;
        case LAND_SEA:
            // The second range is the sea, with a level top at 0.615. It is painted over the
            // first, whose shore sinks at most 0.0032 below that line, so low land vanishes behind
            // the water.
            return range < 2 ? 0.615f - (range ? 0 : 0.16f) * std::max(rough, -0.02f)
                             : 0.74f + 0.05f * depth - 0.2f * soft;
        case LAND_DUNES:
            return 0.56f + 0.09f * depth - 0.26f * soft + 0.04f * std::fabs(std::sin(at * 1.7f));
        case LAND_WOODS:
            // A row of teeth for trees, 26 across the farthest range and 21 across the next. Each
            // rises from 0 to 1 and falls back. x must not be negative, or fmod passes a negative
            // base to pow, which gives NaN.
            return 0.5f + 0.1f * depth - 0.2f * soft -
                   0.07f * std::pow(1 - std::fabs(std::fmod(x * (26 - 5 * depth), 1.0f) * 2 - 1), 0.8f);
        default:
            return 0.56f + 0.09f * depth - 0.24f * soft - 0.05f * rough;
    }
}

}  // namespace

void ArtDrawSceneCard(CCanvas& canvas, u32 motif) {
    const Scene* const found = std::ranges::find(s_scenes, motif, &Scene::motif);
    if (found == std::end(s_scenes)) return ArtDrawCard(canvas, motif);
    const Scene& scene = *found;
    // Narrow cards with somebody are cut at the right and below; wide ones show two people.
    const bool isWide = canvas.Width() == canvas.Height(), isCut = scene.thing && !isWide;
    // The scene is laid out in the part that stays visible, while Each still paints the whole
    // canvas. A cut canvas 200 wide counts as 180, and the feet at 0.57 of that land at 102.6.
    const f32 width = canvas.Width() * (isCut ? 0.9f : 1), height = canvas.Height() * (isCut ? 0.88f : 1);
    const Coord2f disc{width * (scene.thing ? 0.5f : 0.66f), height * (scene.thing ? 0.36f : 0.3f)};
    const f32 size = std::fabs(scene.disc) * width * (scene.thing ? 1 : 1.5f);
    const auto moon = [&](Coord2f p) {
        // A point 10 pixels beside the middle counts as 20, so the disc is half as wide as high
        // here and round once the card is stretched.
        if (!scene.thing) p.x = disc.x + (p.x - disc.x) * 2;  // the card is shown as wide as high
        const f32 full = Circle(p, disc.x, disc.y, size);
        return scene.disc < 0 ? Without(full, Circle(p, disc.x + size * 0.42f, disc.y - size * 0.2f, size * 0.86f))
                              : full;
    };
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        Ink ink = Mix(scene.high, scene.low, Ease(0, 0.62f, p.y / height));
        const f32 cloud = NoiseLayers(p.x / 70 + static_cast<f32>(motif), p.y / 16, 990, 5);
        ink = Mix(ink, Mix(scene.low, INK_SUN, 0.4f), 0.5f * Ease(0.5f, 0.8f, cloud));
        // The test also prevents a division by 0. At the disc's edge the halo has strength 0.5,
        // and 0.6 of a radius further out about 0.18.
        if (size > 0)
            ink = Mix(ink, Mix(scene.low, INK_SUN, 0.6f), 0.5f * std::exp(-std::max(moon(p), 0.0f) / (size * 0.6f)));
        canvas.Blend(x, y, ink, 1);
    });
    if (size > 0) canvas.Fill(moon, Mix(INK_SUN, scene.low, 0.18f));

    constexpr u32 RANGES = 4;
    const Ink dark = Mix(INK_NIGHT, scene.high, 0.25f);
    for (u32 range = 0; range < RANGES; ++range) {
        const Ink ink = Mix(scene.low, dark, 0.2f + 0.8f * static_cast<f32>(range) / (RANGES - 1));
        canvas.Each([&](u32 x, u32 y, Coord2f p) {
            f32 top = LandTop(scene.land, range, p.x / width) * height;
            const bool isHill = range == RANGES - 1;  // somebody stands on it
            // The last range ignores LandTop and is a gentle dome with its top near 0.86 of the
            // height. The feet stand at 0.868, a little inside of it, so no gap shows below them.
            if (isHill)
                top = height * (0.86f + 0.1f * std::pow(p.x / width - 0.5f, 2.0f)) - 3 * Noise(p.x / 4, 0.5f, 995);
            const f32 valley = p.y / height - 0.6f - 0.09f * static_cast<f32>(range);
            const bool isSea = scene.land == LAND_SEA && range == 1;
            const f32 shine = isSea ? 0.5f * std::exp(-std::pow((p.x - disc.x) / (0.2f * width), 2.0f)) *
                                          Noise(p.x / 9, p.y / 1.5f, 996)
                                    : 0;
            const Ink mist = Mix(ink, scene.low, isHill ? 0 : 0.5f * Ease(0, 0.16f, valley));
            canvas.Blend(x, y, Mix(mist, INK_SUN, shine), p.y - top + 0.5f);
        });
    }
    if (scene.thing) {
        const f32 tall = height * 0.5f;
        const Coord2f foot{width * (isWide ? 0.28f : 0.57f), height * 0.868f};  // the name stands on the left
        const auto figure = [&](Coord2f p) {
            // Folds the right half onto the left, so that a mirrored second figure appears at 0.72
            // of the width, facing the first.
            if (isWide) p.x = std::min(p.x, width - p.x);
            return Figure(scene, {(p.x - foot.x) / tall, (p.y - foot.y) / tall}) * tall;
        };
        // The rectangle must leave room for the highest thing and the glow. Banner rises about
        // 1.42 body heights above the feet, which is up to 0.16 of the height.
        canvas.Clip(0, height * 0.1f, canvas.Width(), foot.y + 4);
        canvas.Glow(figure, Mix(INK_SUN, scene.low, 0.3f).Alpha(0.45f), 5);
        canvas.Fill(figure, Mix(INK_NIGHT, INK_PANEL, 0.5f));
        canvas.Unclip();
        if (scene.lightX > 0) {
            const Coord2f light{foot.x + scene.lightX * tall, foot.y + scene.lightY * tall};
            canvas.Each([&](u32 x, u32 y, Coord2f p) {
                const f32 away = Length({p.x - light.x, p.y - light.y}) / tall;
                // A narrow and a wide glow add up to 1.35 in the middle, which Blend cuts to 1. A
                // tenth of a body height away, 0.26 + 0.27 remain.
                canvas.Blend(x, y, Mix(INK_FIRE, INK_SUN, std::exp(-away * 16)),
                             0.95f * std::exp(-away * 13) + 0.4f * std::exp(-away * 4));
            });
        }
    }
    canvas.Grain(0.035f, 997);
}
