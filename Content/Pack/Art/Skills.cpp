/*
 * Paints the icon of each skill from shapes in code, so one drawing serves both icon sizes. A
 * skill is looked up by number in two tables: s_scenes names a function that paints a whole scene,
 * s_signs describes a main motif with a small one beside it. Scene wraps either in an ArtDraw that
 * sets up a CScene, lets it be painted and darkens the corners. Shapes are distance functions,
 * negative inside, in a square from -1 to 1 with y downwards; CScene turns them into pixels.
 * Layers are laid from back to front, so the sky has to come first.
 */
#include "Pack/Art/Art.h"
#include "Text/ConstHudFile.h"
#include "Text/ConstSkill.h"

// The icons of the skills: each a small scene in the light of its profession. Wardens glow like a forge, menders like
// water and leaves, and what anybody can learn has the colours of the open country.

namespace {

constexpr Ink STEEL = Mix(INK_ROCK, {1, 1, 1}, 0.62f);
// The skill bar mixes its own GOLD from the same values; change both to keep frames and icons
// alike.
constexpr Ink GOLD = Mix(INK_EDGE, {1, 0.8f, 0.2f}, 0.55f);
constexpr Ink BLOOD = Mix(INK_ROOF, {1, 0, 0}, 0.35f);
constexpr Ink SPRING = Mix(INK_GRASS, {0.5f, 1, 0.3f}, 0.45f);
constexpr Ink DUSK = Mix(INK_SHADE, {0.55f, 0.1f, 0.6f}, 0.5f);
constexpr Ink TARN = Mix(INK_WATER, {0, 0.8f, 0.8f}, 0.3f);
constexpr Ink AZURE = Mix(INK_SHADE, {0, 0.4f, 1}, 0.4f);
constexpr Ink DARK = Mix(INK_NIGHT, INK_PANEL, 0.5f);
constexpr Ink TIMBER = Mix(INK_WOOD, INK_FIRE, 0.3f);

constexpr Ink ICE = Mix(INK_SKY, {0.6f, 0.9f, 1}, 0.6f);
constexpr Ink ROSE = Mix(INK_ROOF, {1, 0.35f, 0.6f}, 0.45f);

// The values are the numbers that MotifShape knows, so they cannot be renumbered here.
enum EMotif : u32 {
    MOTIF_ARROW = 0,
    MOTIF_ARROW_DOWN = 3,
    MOTIF_CROSSED = 5,
    MOTIF_CROSS = 6,
    MOTIF_BALL = 8,
    MOTIF_RING = 9,
    MOTIF_STAR = 10,
    MOTIF_LEAF = 11,
    MOTIF_DROP = 12,
    MOTIF_FLAME = 13,
    MOTIF_COIN = 14,
    MOTIF_SHIELD = 15,
    MOTIF_BLADE = 16,
    MOTIF_HAND = 17,
    MOTIF_BOW = 18,
    MOTIF_SCROLL = 21,
    MOTIF_BAG = 22,
    MOTIF_HEART = 25,
    MOTIF_EYE = 26,
    MOTIF_MOON = 27,
    MOTIF_SUN = 28,
    MOTIF_WAVES = 29,
    MOTIF_BOOT = 32,
    MOTIF_FLAG = 33,
    MOTIF_GEM = 34,
    // This becomes 35, a number the skill bar also passes to MotifDraw for a mark of its own. A
    // note therefore has to go through SignShape and not through CScene::Motif.
    MOTIF_NOTE,  // of a song: only here
};

// Turns the point backwards, so the shape appears turned clockwise by the angle, in radians. With
// 1.57, the point (1, 0) becomes (0, -1): what was the top of the shape shows at the right.
Coord2f Turn(Coord2f p, f32 angle) {
    return {p.x * std::cos(angle) + p.y * std::sin(angle), p.y * std::cos(angle) - p.x * std::sin(angle)};
}
// Angle 0 points right and -1.57 up; spread is the reach to either side and must not be 0. The
// width shrinks with the square of the way to the end: a width of 0.1 is 0.075 halfway and 0 at
// the tip.
f32 Arc(Coord2f p, Coord2f middle, f32 radius, f32 angle, f32 spread, f32 width) {  // pointed at both ends
    const Coord2f q = Turn(p - middle, angle);
    const f32 part = std::atan2(q.y, q.x) / spread;
    return std::fabs(Length(q) - radius) - width / 2 * (1 - part * part);
}
// The shoulders go down to twice the size below y, which for the figures here is beyond the lower
// edge, so no bottom shows.
f32 Figure(Coord2f p, f32 x, f32 y, f32 size) {  // head and shoulders
    const Coord2f q = (p - Coord2f{x, y}) * (1 / size);
    return std::min(Circle(q, 0, -0.45f, 0.33f), Box(q, -0.6f, -0.02f, 0.6f, 2, 0.42f)) * size;
}

// Paints in a square from -1 to 1, whatever the size of the picture.
class CScene {
public:
    // Only the width sets the scale, so pictures should be square: 64 pixels give 32 to the unit,
    // 128 give 64. The canvas is held by reference and must outlive the scene.
    explicit CScene(CCanvas& canvas) : m_canvas(canvas), m_scale(canvas.Width() / 2) {}

    // Clouds of one colour, lit from a point by another.
    void Sky(const Ink& shade, const Ink& light, Coord2f source, f32 rays = 0) {
        // Covers each pixel completely, so whatever was painted before is lost.
        m_canvas.Each([&](u32 x, u32 y, Coord2f pixel) {
            const Coord2f p = ToUnit(pixel), away = p - source;
            // The noise is read in units, so the clouds are the same at both icon sizes. The red
            // of the shade picks the pattern; skies of one shade share their clouds.
            const f32 cloud = NoiseLayers(p.x * 2.2f + 9, p.y * 2.2f + 9, static_cast<u32>(shade.red * 99), 3);
            // Eleven beams a turn. With rays at 0.3 the light reaches 1.95 units along a beam and
            // 1.05 between two; rays must stay below 1, or the divisor below reaches zero.
            const f32 beam = 1 + rays * std::sin(std::atan2(away.y, away.x) * 11);
            const f32 near = std::clamp(1 - Length(away) / (1.5f * beam), 0.0f, 1.0f);
            const Ink base = Mix(DARK, shade, std::clamp(0.1f + near + (cloud - 0.5f) * 0.7f, 0.0f, 1.0f));
            m_canvas.Blend(x, y, Mix(base, light, near * near * (0.6f + cloud * 0.6f)), 1);
        });
    }
    // For bodies: a shadow, a dark outline and the raised shape, in this order because each covers
    // part of the one before. The sizes follow m_scale, so the outline is 1 pixel wide at 64 and 2
    // at 128.
    template <class S>
    void Solid(const S& shape, const Ink& ink) {
        const auto scaled = Scale(shape);
        m_canvas.Shadow(scaled, m_scale / 10, 0.7f);
        m_canvas.Fill([&](Coord2f p) { return scaled(p) - m_scale / 32; }, DARK.Alpha(0.75f));
        m_canvas.Raise(scaled, ink, m_scale / 8, 0.6f);
    }
    // Without shadow or outline, for details that lie on a solid.
    template <class S>
    void Flat(const S& shape, const Ink& ink) {
        m_canvas.Fill(Scale(shape), ink);
    }
    // The glow keeps the ink, while the shape itself goes halfway to white, so it looks like a
    // source of light.
    template <class S>
    void Light(const S& shape, const Ink& ink) {
        m_canvas.Glow(Scale(shape), ink.Alpha(0.7f), m_scale / 5);
        Flat(shape, Mix(ink, {1, 1, 1}, 0.5f));
    }
    void Motif(u32 motif, Coord2f at, f32 size, const Ink& ink) {
        // Dividing the point by size enlarges the distance as well, so it is multiplied back.
        // Without that, a motif of size 0.5 would get an outline half as thick.
        Solid([=](Coord2f p) { return MotifShape(motif, (p - at) * (1 / size)) * size; }, ink);
    }
    void Spark(Coord2f at, f32 size, const Ink& ink = INK_SUN) {
        Light(
            [=](Coord2f p) {
                // One quarter is drawn and mirrored to the others. The corner at -0.1 reaches over
                // both axes, so no seam shows in the middle.
                const Coord2f q{std::fabs(p.x - at.x), std::fabs(p.y - at.y)};
                return Polygon(q, {{-0.1f, -0.1f}, {size, 0}, {size / 6, size / 6}, {0, size}});
            },
            ink);
    }
    void Sweep(Coord2f middle, f32 radius, f32 angle, f32 spread, f32 width, const Ink& ink) {
        Light([=](Coord2f p) { return Arc(p, middle, radius, angle, spread, width); }, ink);
    }
    void Waves(Coord2f source, f32 angle, const Ink& ink) {  // of a sound
        for (const f32 radius : {0.45f, 0.72f, 0.99f})
            Sweep(source, radius, angle, 0.65f, 0.1f, ink);
    }
    void Ground(f32 y, const Ink& ink) {
        // Negative below the wavy line, so the ground fills everything down to the lower edge.
        Solid([=](Coord2f p) { return y + 0.06f * std::sin(p.x * 4) - p.y; }, ink);
    }

    // Weapons point upwards before they are turned.
    void Sword(Coord2f at, f32 angle) {
        // All parts share this frame, with the tip at -1.05 and the pommel ending at 1.02. The
        // guard comes last because it hides the joint of blade and grip at 0.5.
        const auto local = [=](Coord2f p) { return Turn(p - at, angle); };
        Solid([&](Coord2f p) { return Stroke(local(p), {0, 0.5f}, {0, 0.88f}, 0.13f); }, TIMBER);
        Solid(
            [&](Coord2f p) {
                return Polygon(local(p), {{0, -1.05f}, {0.14f, -0.8f}, {0.14f, 0.5f}, {-0.14f, 0.5f}, {-0.14f, -0.8f}});
            },
            STEEL);
        Flat([&](Coord2f p) { return Stroke(local(p), {0, -0.7f}, {0, 0.45f}, 0.035f); }, INK_SHADE);
        Solid(
            [&](Coord2f p) {
                return std::min(Stroke(local(p), {-0.32f, 0.5f}, {0.32f, 0.5f}, 0.13f),
                                Circle(local(p), 0, 0.92f, 0.1f));
            },
            GOLD);
    }
    // The head receives points already moved and turned, so it is described upright, around the
    // upper end of the haft at y = -0.75. It is painted over the haft.
    template <class S>
    void Hafted(Coord2f at, f32 angle, const S& head) {
        Solid([&](Coord2f p) { return Stroke(Turn(p - at, angle), {0, -0.75f}, {0, 1.1f}, 0.15f); }, TIMBER);
        Solid([&](Coord2f p) { return head(Turn(p - at, angle)); }, STEEL);
    }

    void Finish() {  // darker towards the corners
        // Starts 0.8 from the middle and is strongest in the corners, at about 1.41. It tints what
        // is already there, so it must be the last step.
        m_canvas.Each(
            [&](u32 x, u32 y, Coord2f p) { m_canvas.Blend(x, y, DARK, 0.55f * Ease(0.8f, 1.45f, Length(ToUnit(p)))); });
    }

private:
    // At 64 pixels, pixel 0 becomes -1, 32 becomes 0 and 64 becomes 1.
    Coord2f ToUnit(Coord2f pixel) const { return pixel * (1 / m_scale) - Coord2f{1, 1}; }
    // The result refers to the shape without copying it, so use it up before the shape goes away,
    // as the callers above do. Multiplying by m_scale gives the canvas its distances in pixels.
    template <class S>
    std::function<f32(Coord2f)> Scale(const S& shape) const {
        return [this, &shape](Coord2f p) { return shape(ToUnit(p)) * m_scale; };
    }

    CCanvas& m_canvas;
    f32 m_scale;
};

// ---- The warden ----

void SteadyBlow(CScene& s) {
    s.Sky(BLOOD, INK_FIRE, {0.35f, -0.4f}, 0.15f);
    s.Sword({-0.02f, 0.02f}, 0.785f);
    // This lies on the blade, a little short of the tip at about (0.72, -0.72).
    s.Spark({0.55f, -0.58f}, 0.36f);
}

void WideCut(CScene& s) {
    s.Sky(INK_FIRE, GOLD, {0, -0.3f});
    s.Sweep({-0.1f, 0.45f}, 1.05f, -1.35f, 0.95f, 0.3f, INK_SUN);
    s.Sweep({-0.1f, 0.45f}, 0.72f, -1.3f, 0.8f, 0.1f, INK_FIRE);
    s.Sword({-0.15f, 0.15f}, -0.6f);
}

void FellingStroke(CScene& s) {
    s.Sky(BLOOD, GOLD, {-0.2f, -0.2f}, 0.3f);
    s.Hafted({0.1f, 0.05f}, -0.45f, [](Coord2f p) {
        // Two circles are cut from the top and bottom of a third. At x = 0 this leaves a neck from
        // -0.57 to -0.27 that widens towards the edge on the left.
        const f32 blade =
            Without(Circle(p, -0.1f, -0.42f, 0.62f), std::min(Circle(p, 0, -1.12f, 0.55f), Circle(p, 0, 0.28f, 0.55f)));
        // Cuts the head off straight, just behind the haft.
        return std::max(blade, p.x - 0.22f);
    });
}

void GroundShaker(CScene& s) {
    s.Sky(INK_EARTH, INK_FIRE, {-0.25f, 0.4f}, 0.3f);
    s.Ground(0.5f, INK_WOOD);
    s.Light(
        [](Coord2f p) {
            return std::min({Stroke(p, {-0.3f, 0.5f}, {-0.6f, 0.72f}, 0.05f),
                             Stroke(p, {-0.6f, 0.72f}, {-0.5f, 1}, 0.04f), Stroke(p, {-0.2f, 0.5f}, {0, 0.8f}, 0.05f)});
        },
        INK_FIRE);
    // Turned by -2 the hammer points down to the left, and a corner of its head lands near (-0.36,
    // 0.61), where the cracks begin.
    s.Hafted({0.15f, -0.15f}, -2, [](Coord2f p) { return Box(p, -0.48f, -0.78f, 0.48f, -0.24f, 0.07f); });
}

void RaisedShield(CScene& s) {
    s.Sky(AZURE, INK_SKY, {-0.3f, -0.4f});
    s.Motif(MOTIF_SHIELD, {0, 0}, 0.92f, STEEL);
    // The smaller shield leaves a steel rim of the larger one showing.
    s.Motif(MOTIF_SHIELD, {0, -0.02f}, 0.72f, BLOOD);
    s.Motif(MOTIF_STAR, {0, -0.1f}, 0.38f, GOLD);
    s.Spark({-0.56f, -0.62f}, 0.3f);
}

void StandTogether(CScene& s) {
    s.Sky(INK_FIRE, INK_SUN, {0, -0.2f}, 0.25f);
    s.Motif(MOTIF_FLAG, {0.3f, -0.2f}, 0.72f, BLOOD);
    // Both companions are one shape and so share one outline; the leader is painted later and
    // stands in front.
    s.Solid([](Coord2f p) { return std::min(Figure(p, -0.6f, 0.42f, 0.5f), Figure(p, 0.55f, 0.42f, 0.5f)); },
            INK_SHADE);
    s.Solid([](Coord2f p) { return Figure(p, -0.05f, 0.48f, 0.62f); }, STEEL);
}

void DeepBreath(CScene& s) {
    s.Sky(INK_ROOF, INK_SUN, {0, 0});
    // The two arcs are about half a turn apart, one on each side of the heart.
    s.Sweep({0, 0}, 0.78f, 3.4f, 1, 0.11f, INK_SKY);
    s.Sweep({0, 0}, 0.78f, 0.2f, 1, 0.11f, INK_SKY);
    s.Motif(MOTIF_HEART, {0, 0}, 0.72f, Mix(BLOOD, {1, 0.1f, 0.1f}, 0.5f));
}

void Taunt(CScene& s) {
    s.Sky(DUSK, BLOOD, {0.2f, -0.2f});
    s.Solid(
        [](Coord2f p) {
            // A circle less another gives the curved horn; the outer max keeps what is below y =
            // -0.2 and right of x = -0.9.
            return std::max(Without(Circle(p, -0.35f, -0.1f, 0.75f), Circle(p, -0.75f, -0.45f, 0.9f)),
                            std::max(-0.2f - p.y, -0.9f - p.x));
        },
        INK_HORIZON);
    // Covers the straight cut at the mouth, which runs from about x = 0.12 to 0.39.
    s.Solid([](Coord2f p) { return Stroke(p, {0.02f, -0.2f}, {0.5f, -0.17f}, 0.15f); }, GOLD);
    s.Waves({0.25f, 0.05f}, -1.7f, INK_FIRE);
}

void FirmFooting(CScene& s) {
    s.Sky(INK_ROCK, INK_HORIZON, {0, -0.3f}, 0.12f);
    s.Ground(0.45f, INK_EARTH);
    s.Motif(MOTIF_BOOT, {-0.08f, -0.02f}, 0.82f, STEEL);
    s.Solid([](Coord2f p) { return Box(p, -0.52f, -0.6f, 0.08f, -0.42f, 0.04f); }, GOLD);
}

// ---- The mender ----

void Mend(CScene& s) {
    s.Sky(TARN, INK_SUN, {0, 0}, 0.25f);
    s.Motif(MOTIF_CROSS, {0, 0}, 0.85f, Mix(INK_TEXT, {1, 1, 1}, 0.5f));
    s.Spark({0.48f, -0.5f}, 0.24f);
    s.Spark({-0.5f, 0.48f}, 0.16f);
}

void SlowSalve(CScene& s) {
    s.Sky(INK_LEAVES, SPRING, {0, -0.3f});
    s.Motif(MOTIF_DROP, {0, -0.36f}, 0.45f, Mix(SPRING, INK_SUN, 0.4f));
    // The max keeps the part of the circle below y = 0.18, a bowl. Its opening is 0.67 to either
    // side there, which the rim below just covers.
    s.Solid([](Coord2f p) { return std::max(Circle(p, 0, 0.05f, 0.68f), 0.18f - p.y); }, INK_CLOTH);
    s.Solid([](Coord2f p) { return Stroke(p, {-0.68f, 0.18f}, {0.68f, 0.18f}, 0.15f); }, INK_HORIZON);
}

void GatherTheFallen(CScene& s) {
    s.Sky(AZURE, INK_SUN, {0, -0.6f}, 0.35f);
    for (const f32 side : {-1.0f, 1.0f})
        for (const f32 rise : {0.0f, 0.22f, 0.44f})
            s.Solid(
                [=](Coord2f p) {
                    // Three feathers on each side: the lowest ends at 0.8 across and 0.05 down,
                    // the highest at 0.67 and -0.57. The figure is painted afterwards and hides
                    // their roots.
                    return Stroke(p, {side * 0.2f, 0.3f}, {side * (0.8f - rise * 0.3f), 0.05f - rise * 1.4f}, 0.18f);
                },
                INK_HORIZON);
    s.Solid([](Coord2f p) { return Figure(p, 0, 0.12f, 0.55f); }, GOLD);
}

void LendAHand(CScene& s) {
    s.Sky(TARN, INK_SKY, {0, 0});
    s.Motif(MOTIF_HAND, {0.03f, 0}, 0.98f, INK_SKIN);
    s.Motif(MOTIF_HEART, {0.05f, 0.34f}, 0.36f, BLOOD);
}

void Hearth(CScene& s) {
    s.Sky(INK_ROOF, GOLD, {0, 0.1f}, 0.2f);
    s.Motif(MOTIF_FLAME, {0, -0.14f}, 0.72f, Mix(INK_FIRE, {1, 0.4f, 0}, 0.5f));
    s.Light([](Coord2f p) { return MotifShape(MOTIF_DROP, (p - Coord2f{0.02f, 0.14f}) * 3) / 3; }, GOLD);
    for (const f32 side : {-1.0f, 1.0f})
        s.Solid([=](Coord2f p) { return Stroke(p, {side * -0.55f, 0.42f}, {side * 0.55f, 0.68f}, 0.2f); }, INK_WOOD);
}

void Bramble(CScene& s) {
    s.Sky(DUSK, INK_GRASS, {0, 0});
    s.Solid(
        [](Coord2f p) {
            f32 wreath = Ring(Circle(p, 0, 0, 0.58f), 0.16f);
            for (u32 thorn = 0; thorn < 10; ++thorn) {
                // Thorns are a tenth of a turn apart (0.628) and point outwards to 0.9 and inwards
                // to 0.18 by turns.
                const f32 tip = thorn % 2 ? 0.18f : 0.9f;
                wreath = std::min(wreath, Polygon(Turn(p, 0.628f * static_cast<f32>(thorn)),
                                                  {{0.5f, -0.1f}, {tip, 0.1f}, {0.5f, 0.12f}}));
            }
            return wreath;
        },
        Mix(INK_GRASS, SPRING, 0.4f));
    s.Solid([](Coord2f p) { return std::min(Circle(p, -0.42f, -0.38f, 0.14f), Circle(p, 0.4f, -0.3f, 0.11f)); }, BLOOD);
}

void NettleTouch(CScene& s) {
    s.Sky(INK_LEAVES, GOLD, {0.2f, -0.2f});
    const auto local = [](Coord2f p) { return Turn(p, 0.6f) * 1.1f; };
    s.Solid(
        [&](Coord2f p) {
            // The sine moves the edge between 0.06 outwards and 0.03 inwards, which gives the leaf
            // its teeth.
            return MotifShape(MOTIF_LEAF, local(p)) + 0.09f * std::fabs(std::sin(local(p).y * 11)) - 0.06f;
        },
        SPRING);
    s.Spark({0.58f, -0.55f}, 0.26f, INK_FIRE);
    s.Spark({-0.6f, -0.35f}, 0.18f, INK_FIRE);
}

void WaitAndSee(CScene& s) {
    s.Sky(AZURE, TARN, {0, 0});
    s.Solid(
        [](Coord2f p) {
            // Taking y without its sign mirrors the lower bulb to the top. Both reach 0.01 past
            // the middle, so they stay joined at the neck.
            return Polygon({p.x, std::fabs(p.y)}, {{-0.4f, 0.6f}, {0.4f, 0.6f}, {0.05f, -0.01f}, {-0.05f, -0.01f}}) -
                   0.03f;
        },
        Mix(INK_SKY, {1, 1, 1}, 0.4f));
    s.Flat(
        [](Coord2f p) {
            // What is left above runs to a point at the neck, and the heap below rests on the
            // floor of the lower bulb.
            return std::min(Polygon(p, {{-0.2f, -0.3f}, {0.2f, -0.3f}, {0, 0.05f}}),
                            Polygon(p, {{-0.36f, 0.6f}, {0.36f, 0.6f}, {0, 0.28f}}));
        },
        GOLD);
    s.Solid([](Coord2f p) { return Box({p.x, std::fabs(p.y)}, -0.55f, 0.58f, 0.55f, 0.75f, 0.06f); }, TIMBER);
}

// ---- Anybody ----

void CatchYourBreath(CScene& s) {
    s.Sky(INK_SKY, INK_SUN, {-0.1f, -0.2f}, 0.15f);
    s.Motif(MOTIF_SUN, {-0.1f, -0.15f}, 0.75f, GOLD);
    s.Ground(0.4f, INK_GRASS);
}

void Run(CScene& s) {
    s.Sky(TARN, INK_HORIZON, {0.3f, -0.1f});
    // The streaks start as points at the left and widen towards the boot, which is painted over
    // their ends.
    for (const f32 y : {-0.4f, -0.05f, 0.3f})
        s.Light([=](Coord2f p) { return Polygon(p, {{-0.95f, y}, {-0.2f, y - 0.05f}, {-0.2f, y + 0.05f}}); }, INK_SKY);
    s.Solid(
        [](Coord2f p) {
            return MotifShape(MOTIF_BOOT, Turn(p - Coord2f{0.15f, -0.05f}, 0.35f) * 1.3f) / 1.3f;
        },
        TIMBER);
}

void ThrowAStone(CScene& s) {
    s.Sky(INK_DRY_GRASS, INK_HORIZON, {0.25f, -0.25f});
    s.Sweep({0.5f, 1}, 1.3f, -2.45f, 0.5f, 0.2f, INK_SUN);
    s.Solid(
        [](Coord2f p) {
            return Polygon(p, {{-0.1f, -0.45f},
                               {0.25f, -0.6f},
                               {0.58f, -0.35f},
                               {0.5f, 0.05f},
                               {0.15f, 0.15f},
                               {-0.15f, -0.1f}}) -
                   0.06f;
        },
        INK_ROCK);
}

void PlayDead(CScene& s) {
    s.Sky(DUSK, INK_SHADE, {0, -0.1f});
    s.Solid([](Coord2f p) { return std::min(Circle(p, 0, -0.14f, 0.56f), Box(p, -0.32f, 0.1f, 0.32f, 0.66f, 0.1f)); },
            INK_HORIZON);
    s.Flat(
        [](Coord2f p) {
            // One eye is a round hole, the other an arc that sags like a closed lid, at about the
            // same height. Mirroring x makes two gaps between the teeth out of one box.
            return std::min({Circle(p, -0.23f, -0.08f, 0.16f), Arc(p, {0.23f, -0.25f}, 0.19f, 1.57f, 1.2f, 0.09f),
                             Polygon(p, {{0, 0.1f}, {0.08f, 0.28f}, {-0.08f, 0.28f}}),
                             Box({std::fabs(p.x), p.y}, 0.08f, 0.44f, 0.13f, 0.66f)});
        },
        DARK);
}

void WakeAFriend(CScene& s) {
    s.Sky(INK_SHADE, INK_SUN, {0, -0.1f}, 0.3f);
    // Clapper and ring are painted before the bell so that it covers the ends that touch it.
    s.Solid([](Coord2f p) { return std::min(Circle(p, 0, 0.52f, 0.14f), Ring(Circle(p, 0, -0.62f, 0.16f), 0.08f)); },
            INK_EDGE);
    s.Solid(
        [](Coord2f p) {
            return std::min({Box(p, -0.36f, -0.55f, 0.36f, 0.35f, 0.33f),
                             Polygon(p, {{-0.35f, -0.1f}, {0.35f, -0.1f}, {0.55f, 0.4f}, {-0.55f, 0.4f}}),
                             Stroke(p, {-0.54f, 0.38f}, {0.54f, 0.38f}, 0.13f)});
        },
        GOLD);
}

void LookClosely(CScene& s) {
    s.Sky(INK_EARTH, GOLD, {0, 0}, 0.2f);
    // What two circles have in common is an almond: 0.43 high to either side of the middle, with
    // corners at about x = 0.8.
    s.Solid([](Coord2f p) { return std::max(Circle(p, 0, 0.52f, 0.95f), Circle(p, 0, -0.52f, 0.95f)); }, INK_TEXT);
    s.Solid([](Coord2f p) { return Circle(p, 0, 0, 0.34f); }, TARN);
    s.Flat([](Coord2f p) { return Circle(p, 0, 0, 0.16f); }, DARK);
    s.Spark({-0.12f, -0.13f}, 0.14f);
}

void Whistle(CScene& s) {
    s.Sky(INK_WATER, INK_SKY, {0, -0.1f});
    s.Waves({-0.2f, 0}, -0.1f, INK_SKY);
    s.Solid(
        [](Coord2f p) {
            return std::min({Circle(p, -0.45f, 0.38f, 0.25f), Box(p, -0.32f, -0.65f, -0.2f, 0.38f),
                             Stroke(p, {-0.24f, -0.58f}, {0.08f, -0.3f}, 0.17f)});
        },
        GOLD);
}

void ShareBread(CScene& s) {
    s.Sky(INK_GRASS, INK_SUN, {0, -0.2f}, 0.15f);
    s.Solid([](Coord2f p) { return Box(Turn(p, -0.45f), -0.8f, -0.36f, 0.8f, 0.36f, 0.35f); },
            Mix(INK_FIRE, INK_EARTH, 0.35f));
    // The cuts use the same turn as the loaf, so they stay on its crust; change both angles
    // together.
    for (const f32 x : {-0.38f, 0.0f, 0.38f})
        s.Flat(
            [=](Coord2f p) {
                return Stroke(Turn(p, -0.45f), {x - 0.07f, -0.22f}, {x + 0.07f, 0.1f}, 0.11f);
            },
            INK_HORIZON);
}

void CallOfTheTame(CScene& s) {
    s.Sky(INK_LEAVES, INK_HORIZON, {0, 0});
    s.Solid(
        [](Coord2f p) {
            // Mirroring x makes four toes out of two strokes.
            const Coord2f half{std::fabs(p.x), p.y};
            return std::min({Polygon(p, {{0, 0.1f}, {0.24f, 0.42f}, {-0.24f, 0.42f}}) - 0.18f,
                             Stroke(half, {0.2f, -0.35f}, {0.22f, -0.5f}, 0.28f),
                             Stroke(half, {0.53f, 0}, {0.58f, -0.12f}, 0.26f)});
        },
        TIMBER);
}

// ---- Others: one thing, with a smaller one or a spark beside it ----

struct Sign {
    // The key by which ArtAddSkills finds the row.
    u32 skill;
    Ink shade, light, ink;
    u32 motif;
    Ink smallInk = INK_SUN;
    u32 small = MOTIF_STAR;
    // Turns the main motif only. Rows that leave it out keep the motif upright.
    f32 angle = 0;
};
constexpr Ink LEAVES = INK_LEAVES, STAGE = Mix(DUSK, INK_ROOF, 0.5f), LAMP = Mix(DARK, INK_FIRE, 0.25f);
// Rows may stand in any order, as they are found by number; of two with the same number the first
// counts. In the row of 42, an angle of 1.57 lays the blade flat with its tip to the right.
constexpr Sign s_signs[] = {
    // The forester
    {25, LEAVES, SPRING, TIMBER, MOTIF_BOW, STEEL, MOTIF_ARROW},
    {26, LEAVES, INK_HORIZON, TIMBER, MOTIF_BOOT, STEEL, MOTIF_ARROW_DOWN},
    {27, INK_GRASS, INK_SKY, STEEL, MOTIF_ARROW, STEEL, MOTIF_ARROW, 0.5f},
    {28, LEAVES, GOLD, GOLD, MOTIF_BOW, INK_SUN, MOTIF_STAR},
    {29, INK_EARTH, SPRING, TIMBER, MOTIF_RING, STEEL, MOTIF_BOOT},
    {30, LEAVES, GOLD, GOLD, MOTIF_BAG, DARK, MOTIF_BALL},
    {31, INK_GRASS, SPRING, SPRING, MOTIF_LEAF, BLOOD, MOTIF_BALL, 0.6f},
    {32, INK_DRY_GRASS, INK_HORIZON, TIMBER, MOTIF_BOOT, SPRING, MOTIF_ARROW, -0.5f},
    // The hedge witch
    {33, TARN, INK_SKY, ICE, MOTIF_WAVES, STEEL, MOTIF_ARROW, -0.3f},
    {34, AZURE, INK_SKY, ICE, MOTIF_COIN, STEEL, MOTIF_WAVES},
    {35, BLOOD, INK_FIRE, GOLD, MOTIF_STAR, INK_FIRE, MOTIF_FLAME, 0.3f},
    {36, BLOOD, GOLD, INK_FIRE, MOTIF_FLAME, SPRING, MOTIF_LEAF},
    {37, INK_ROOF, INK_FIRE, INK_FIRE, MOTIF_FLAME, GOLD, MOTIF_HAND},
    {38, AZURE, ICE, ICE, MOTIF_BOOT, STEEL, MOTIF_GEM},
    {39, AZURE, INK_SKY, ICE, MOTIF_GEM, BLOOD, MOTIF_CROSSED},
    {40, DUSK, SPRING, INK_SHADE, MOTIF_BAG, SPRING, MOTIF_DROP},
    // The minstrel
    {41, STAGE, ROSE, STEEL, MOTIF_BLADE, GOLD, MOTIF_NOTE},
    {42, STAGE, INK_SUN, STEEL, MOTIF_BLADE, ROSE, MOTIF_COIN, 1.57f},
    {43, STAGE, BLOOD, INK_HORIZON, MOTIF_SCROLL, BLOOD, MOTIF_CROSSED},
    {44, DUSK, BLOOD, BLOOD, MOTIF_NOTE, STEEL, MOTIF_CROSSED},
    {45, STAGE, GOLD, GOLD, MOTIF_NOTE, TIMBER, MOTIF_BOOT},
    {46, STAGE, SPRING, GOLD, MOTIF_NOTE, SPRING, MOTIF_LEAF},
    {47, BLOOD, GOLD, GOLD, MOTIF_NOTE, BLOOD, MOTIF_FLAG},
    {48, STAGE, ROSE, GOLD, MOTIF_NOTE, INK_SUN, MOTIF_STAR},
    // The lamplighter
    {49, LAMP, GOLD, GOLD, MOTIF_SUN, INK_SUN, MOTIF_ARROW},
    {50, INK_FIRE, INK_SUN, INK_TEXT, MOTIF_EYE, SPRING, MOTIF_BALL},
    {51, LAMP, GOLD, GOLD, MOTIF_RING, INK_SUN, MOTIF_SUN},
    {52, LAMP, INK_SHADE, INK_ROCK, MOTIF_FLAME, ICE, MOTIF_WAVES},
    {53, DARK, DUSK, DUSK, MOTIF_MOON, DARK, MOTIF_HAND},
    {54, LAMP, INK_SKY, ICE, MOTIF_SHIELD, INK_FIRE, MOTIF_FLAME},
    {55, LAMP, INK_SKY, STEEL, MOTIF_COIN, INK_SUN, MOTIF_STAR},
    {56, LAMP, GOLD, INK_FIRE, MOTIF_FLAME, STEEL, MOTIF_BLADE},
    // Anybody
    {57, INK_EARTH, INK_HORIZON, STEEL, MOTIF_BLADE, BLOOD, MOTIF_DROP},
    {58, INK_EARTH, INK_HORIZON, STEEL, MOTIF_BLADE, STEEL, MOTIF_BLADE, -1.57f},
    {59, BLOOD, INK_HORIZON, STEEL, MOTIF_CROSSED, BLOOD, MOTIF_HEART},
    {60, INK_DRY_GRASS, INK_SUN, INK_SKIN, MOTIF_HAND, INK_SKY, MOTIF_ARROW},
};

// Adds the note to the shared motifs: two heads, two stems and a beam, joined by min into one
// outline.
f32 SignShape(u32 motif, Coord2f p) {
    if (motif != MOTIF_NOTE) return MotifShape(motif, p);
    return std::min({Circle(p, -0.4f, 0.5f, 0.3f), Circle(p, 0.45f, 0.35f, 0.3f), Box(p, -0.24f, -0.65f, -0.1f, 0.5f),
                     Box(p, 0.6f, -0.8f, 0.74f, 0.35f), Stroke(p, {-0.15f, -0.6f}, {0.66f, -0.75f}, 0.24f)});
}

void PaintSign(CScene& s, const Sign& sign) {
    constexpr f32 SIZE = 0.82f, SMALL = 0.36f;
    constexpr Coord2f BESIDE{-0.52f, -0.52f};  // other corners have the key and the links to other skills
    s.Sky(sign.shade, sign.light, {-0.1f, -0.2f}, 0.2f);
    // The point is turned and enlarged, and the distance reduced again, so the outline keeps its
    // normal width.
    s.Solid([&](Coord2f p) { return SignShape(sign.motif, Turn(p, sign.angle) * (1 / SIZE)) * SIZE; }, sign.ink);
    // Painted last, so it lies over the main motif where they meet.
    s.Solid([&](Coord2f p) { return SignShape(sign.small, (p - BESIDE) * (1 / SMALL)) * SMALL; }, sign.smallInk);
}

struct SkillScene {
    u32 skill;
    void (*paint)(CScene&);
};
// A scene may serve several skills, as CallOfTheTame does for three. The numbers need not be
// sorted.
constexpr SkillScene s_scenes[] = {
    {1, SteadyBlow},       {2, WideCut},          {3, FellingStroke},  {4, GroundShaker}, {5, RaisedShield},
    {6, StandTogether},    {7, DeepBreath},       {8, Taunt},          {9, Mend},         {10, SlowSalve},
    {11, GatherTheFallen}, {12, LendAHand},       {13, Hearth},        {14, Bramble},     {15, NettleTouch},
    {16, WaitAndSee},      {17, CatchYourBreath}, {18, Run},           {19, ThrowAStone}, {20, PlayDead},
    {21, WakeAFriend},     {22, LookClosely},     {23, Whistle},       {24, ShareBread},  {345, FirmFooting},
    {411, CallOfTheTame},  {3068, CallOfTheTame}, {61, CallOfTheTame},
};

// Each canvas gets a CScene of its own, since the scale depends on its size; this is what lets one
// ArtDraw serve 64 and 128 pixels. Finish is called here, so painters must not call it themselves.
ArtDraw Scene(std::function<void(CScene&)> paint) {
    return [=](CCanvas& canvas) {
        CScene scene(canvas);
        paint(scene);
        scene.Finish();
    };
}

ArtDraw Emblem(u32 motif, const Ink& shade, const Ink& ink) {  // with room for a number below it
    return Scene([=](CScene& s) {
        // The light comes from right behind the motif, which is moved up and to the left by the
        // same offset.
        s.Sky(shade, Mix(shade, INK_SUN, 0.4f), {-0.12f, -0.35f});
        s.Motif(motif, {-0.12f, -0.35f}, 0.5f, ink);
    });
}

}  // namespace

void ArtAddSkills() {
    for (u32 skill = 0; skill < SKILLS; ++skill) {
        const SkillRow& row = ConstSkillGetData(skill);
        // A row without an icon file needs no picture and is no error.
        if (!row.icon) continue;
        // In both searches a skill that is not found gives the end of the table, which must not be
        // read.
        const SkillScene* const scene = std::ranges::find(s_scenes, skill, &SkillScene::skill);
        const Sign* const sign = std::ranges::find(s_signs, skill, &Sign::skill);
        if (scene == std::end(s_scenes) && sign == std::end(s_signs)) {
            PackError("Content/Pack/Art/Skills.cpp", "Skill " + std::to_string(skill) + " has no icon");
            // Going on after the report lets one run name all the skills that lack a picture.
            continue;
        }
        // A sign takes precedence if a skill is in both tables. Without one, the check above has
        // made sure that scene points to a row. The closure keeps a pointer into s_signs, which
        // stays valid because the table is static.
        const ArtDraw draw =
            sign == std::end(s_signs) ? Scene(scene->paint) : Scene([sign](CScene& s) { PaintSign(s, *sign); });
        ArtAddFile(row.icon, {64, 64}, draw);
        ArtAddFile(row.iconHd, {128, 128}, draw);
    }
    ArtAddFile(FILE_EFFECT_COUNTER, {64, 64}, Emblem(MOTIF_STAR, AZURE, GOLD));
    ArtAddFile(FILE_EFFECT_BOOST, {64, 64}, Emblem(MOTIF_SUN, INK_GRASS, GOLD));
    ArtAddFile(FILE_EFFECT_PENALTY, {64, 64}, Emblem(MOTIF_MOON, BLOOD, STEEL));
}
