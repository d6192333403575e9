/*
 * Holds the small symbols used across the art, as distance functions chosen by number. Shape works
 * in a square from -1 to 1 with y pointing down and is negative inside. MotifShape hands out that
 * raw distance for callers that paint it themselves, while MotifDraw scales it to pixels and
 * paints it with shadow and relief. Shapes are joined with min, intersected with max and cut with
 * Without.
 */
#include "Pack/Art/Art.h"

namespace {

f32 Arrow(Coord2f p) {
    return std::min(Polygon(p, {{0.8f, 0}, {0.1f, -0.6f}, {0.1f, 0.6f}}), Box(p, -0.8f, -0.22f, 0.2f, 0.22f));
}

// Distance to a star whose tips lie at 0.9 and whose valleys lie at inner * 0.9. The point is
// folded into half of one ray, so a single edge stands for all of them. The number of points must
// not be 0.
f32 Star(Coord2f p, u32 points, f32 inner) {
    // Measured from straight up, so one tip always points upwards.
    const f32 angle = std::atan2(p.x, -p.y), step = 6.2831853f / static_cast<f32>(points);
    // The angle to the nearest tip. With 5 points the step is 72 degrees, and 80 degrees becomes
    // 80 - 72 = 8.
    const f32 a = std::fabs(angle - step * std::floor(angle / step + 0.5f));
    const Coord2f q{std::sin(a) * Length(p), std::cos(a) * Length(p)};
    const Coord2f valley{std::sin(step / 2) * inner * 0.9f, std::cos(step / 2) * inner * 0.9f};
    const Coord2f side{valley.x, valley.y - 0.9f};
    // The signed distance from the line through tip and valley, negative towards the centre: about
    // -0.32 there for 5 points and inner 0.42. Past a tip it is less than the true distance, as
    // the line runs on.
    return (q.x * -side.y + (q.y - 0.9f) * side.x) / Length(side);
}

// Distances in a square from -1 to 1.
f32 Shape(u32 motif, Coord2f p) {
    // The numbers are used directly by callers, so a motif must keep its number.
    const f32 x = p.x, y = p.y;
    switch (motif) {
        case 0:
            return Arrow(p);
        case 1:
            // Arrow points right, and the other directions turn the point instead of the shape.
            // Here x = -0.8 lands on the tip at 0.8; in the next case y = -0.8 does, so that arrow
            // points up.
            return Arrow({-x, y});
        case 2:
            return Arrow({-y, x});
        case 3:
            return Arrow({y, x});
        case 4:
            return std::min(Stroke(p, {-0.6f, 0}, {-0.15f, 0.5f}, 0.32f),
                            Stroke(p, {-0.15f, 0.5f}, {0.7f, -0.6f}, 0.32f));
        case 5:
            return std::min(Stroke(p, {-0.55f, -0.55f}, {0.55f, 0.55f}, 0.34f),
                            Stroke(p, {-0.55f, 0.55f}, {0.55f, -0.55f}, 0.34f));
        case 6:
            return std::min(Box(p, -0.75f, -0.2f, 0.75f, 0.2f, 0.1f), Box(p, -0.2f, -0.75f, 0.2f, 0.75f, 0.1f));
        case 7:
            return Box(p, -0.75f, -0.2f, 0.75f, 0.2f, 0.1f);
        case 8:
            return Circle(p, 0, 0, 0.5f);
        case 9:
            return Ring(Circle(p, 0, 0, 0.8f), 0.25f);
        case 10:
            return Star(p, 5, 0.42f);
        case 11:  // leaf
            // Two shifted circles overlap in a pointed blade; the negated stroke cuts the vein out
            // of it.
            return std::max(std::max(Circle(p, -0.55f, 0.05f, 1), Circle(p, 0.55f, -0.05f, 1)),
                            -Stroke(p, {-0.05f, -0.5f}, {0.05f, 1}, 0.08f));
        case 12:
            return std::min(Circle(p, 0, 0.25f, 0.55f), Polygon(p, {{0, -0.9f}, {0.47f, 0}, {-0.47f, 0}}));
        case 13:  // flame
            return Without(std::min(Circle(p, 0, 0.3f, 0.58f),
                                    Polygon(p, {{0.15f, -0.95f}, {0.56f, 0.15f}, {-0.56f, 0.15f}, {-0.25f, -0.35f}})),
                           Circle(p, 0.05f, 0.5f, 0.25f));
        case 14:
            return Without(Circle(p, 0, 0, 0.8f), Ring(Circle(p, 0, 0, 0.58f), 0.1f));
        case 15:  // shield
            // The box gives the top and sides. It runs on to 1.2 so that the two arcs, which meet
            // near y = 0.79, form the lower tip.
            return std::max(Box(p, -0.65f, -0.8f, 0.65f, 1.2f, 0.1f),
                            std::max(Circle(p, -0.5f, -0.3f, 1.2f), Circle(p, 0.5f, -0.3f, 1.2f)));
        case 16:  // blade
            return std::min(
                std::min(Polygon(p, {{0.85f, -0.85f}, {0.75f, -0.5f}, {-0.2f, 0.4f}, {-0.4f, 0.2f}, {0.5f, -0.75f}}),
                         Stroke(p, {-0.6f, 0}, {0, 0.6f}, 0.2f)),
                Stroke(p, {-0.3f, 0.3f}, {-0.75f, 0.75f}, 0.22f));
        case 17: {  // hand
            f32 hand = Box(p, -0.45f, -0.05f, 0.5f, 0.8f, 0.25f);
            // The feet stand 0.24 apart and the tips 0.26, so the fingers spread slightly. The
            // outer two end at -0.5, the inner two at -0.7.
            for (f32 finger = 0; finger < 4; ++finger)
                hand =
                    std::min(hand, Stroke(p, {-0.33f + finger * 0.24f, 0.2f},
                                          {-0.36f + finger * 0.26f, finger == 0 || finger == 3 ? -0.5f : -0.7f}, 0.2f));
            return std::min(hand, Stroke(p, {-0.3f, 0.5f}, {-0.75f, 0.05f}, 0.22f));
        }
        case 18:  // bow
            // The box removes the circle left of x = -0.2, where the string then runs.
            return std::min(Ring(Without(Circle(p, -0.35f, 0, 0.9f), Box(p, -2, -2, -0.2f, 2)), 0.17f),
                            Stroke(p, {-0.2f, -0.85f}, {-0.2f, 0.85f}, 0.06f));
        case 19:
            return std::min(Stroke(p, {-0.6f, 0.8f}, {0.4f, -0.4f}, 0.18f),
                            Ring(Circle(p, 0.5f, -0.52f, 0.35f), 0.15f));
        case 20:  // book
            return Without(
                std::min(Box(p, -0.8f, -0.55f, -0.03f, 0.6f, 0.08f), Box(p, 0.03f, -0.55f, 0.8f, 0.6f, 0.08f)),
                std::min(Box(p, -0.65f, -0.2f, -0.2f, -0.12f), Box(p, 0.2f, -0.2f, 0.65f, -0.12f)));
        case 21:  // scroll
            return std::min(
                std::min(Box(p, -0.5f, -0.6f, 0.5f, 0.6f), Stroke(p, {-0.65f, -0.65f}, {0.65f, -0.65f}, 0.3f)),
                Stroke(p, {-0.65f, 0.65f}, {0.65f, 0.65f}, 0.3f));
        case 22:  // purse, tied with a cord
            return std::min(std::min(Box(p, -0.72f, -0.05f, 0.72f, 0.82f, 0.38f),
                                     Polygon(p, {{-0.2f, -0.36f}, {0.2f, -0.36f}, {0.62f, 0.15f}, {-0.62f, 0.15f}})),
                            Polygon(p, {{-0.42f, -0.8f}, {0.42f, -0.8f}, {0.22f, -0.48f}, {-0.22f, -0.48f}}));
        case 23:  // key
            return std::min(std::min(Ring(Circle(p, -0.45f, 0, 0.4f), 0.18f), Box(p, -0.1f, -0.1f, 0.85f, 0.1f)),
                            std::min(Box(p, 0.65f, 0, 0.85f, 0.35f), Box(p, 0.35f, 0, 0.5f, 0.3f)));
        case 24:  // lock
            // The maximum with y keeps only the upper half of the ring as the shackle. The body
            // starts at -0.1, so the two overlap without a gap.
            return std::min(Without(Box(p, -0.6f, -0.1f, 0.6f, 0.8f, 0.1f), Circle(p, 0, 0.3f, 0.14f)),
                            std::max(Ring(Circle(p, 0, -0.15f, 0.48f), 0.17f), y));
        case 25:  // heart
            return std::min(std::min(Circle(p, -0.35f, -0.25f, 0.42f), Circle(p, 0.35f, -0.25f, 0.42f)),
                            Polygon(p, {{-0.7f, -0.02f}, {0, -0.3f}, {0.7f, -0.02f}, {0, 0.8f}}));
        case 26:  // eye
            // Two circles shifted up and down by 0.55 overlap in a lens 0.45 high on either side
            // of the middle.
            return std::min(Ring(std::max(Circle(p, 0, 0.55f, 1), Circle(p, 0, -0.55f, 1)), 0.13f),
                            Circle(p, 0, 0, 0.24f));
        case 27:
            return Without(Circle(p, 0, 0, 0.8f), Circle(p, 0.35f, -0.2f, 0.65f));
        case 28:
            // The rays are a star without its inner 0.52. Its valleys lie at 0.5 * 0.9 = 0.45,
            // inside that hole, so the rays stand apart from each other and from the disc of 0.42.
            return std::min(Circle(p, 0, 0, 0.42f), std::max(Star(p, 8, 0.5f), 0.52f - Length(p)));  // sun
        case 29: {                                                                                   // waves
            // Larger than any distance in the square, so the first row replaces it.
            f32 waves = 9;
            // Rows at -0.45, 0 and 0.45. The limit of 0.6 lies well between the last row and the
            // next step, so rounding can't add or lose one.
            for (f32 row = -0.45f; row < 0.6f; row += 0.45f)
                waves = std::min(
                    waves, std::max(std::fabs(y - row - 0.13f * std::sin(x * 6)) * 0.8f - 0.09f, std::fabs(x) - 0.8f));
            return waves;
        }
        case 30:
            return std::min(Polygon(p, {{-0.3f, -0.6f}, {0.35f, 0.6f}, {-0.9f, 0.6f}}),
                            Polygon(p, {{0.4f, -0.15f}, {0.9f, 0.6f}, {0, 0.6f}}));
        case 31:  // tree
            return std::min(std::min(Polygon(p, {{0, -0.9f}, {0.45f, -0.1f}, {-0.45f, -0.1f}}),
                                     Polygon(p, {{0, -0.5f}, {0.62f, 0.5f}, {-0.62f, 0.5f}})),
                            Box(p, -0.1f, 0.4f, 0.1f, 0.85f));
        case 32:  // boot
            return std::min(Box(p, -0.45f, -0.8f, 0.1f, 0.5f, 0.1f), Box(p, -0.45f, 0.25f, 0.75f, 0.7f, 0.2f));
        case 33:  // flag
            return std::min(Box(p, -0.6f, -0.85f, -0.45f, 0.85f),
                            Polygon(p, {{-0.45f, -0.8f}, {0.7f, -0.45f}, {-0.45f, -0.05f}}));
        case 34:
            return Without(Polygon(p, {{-0.4f, -0.6f}, {0.4f, -0.6f}, {0.8f, -0.1f}, {0, 0.8f}, {-0.8f, -0.1f}}),
                           Box(p, -0.8f, -0.14f, 0.8f, -0.06f));
        // Also drawn for numbers without a case of their own.
        default:  // hammer
            return std::min(Stroke(p, {-0.6f, 0.7f}, {0.2f, -0.2f}, 0.2f),
                            Polygon(p, {{-0.15f, -0.6f}, {0.15f, -0.85f}, {0.8f, -0.15f}, {0.5f, 0.1f}}));
    }
}

}  // namespace

// Unlike MotifDraw it doesn't wrap the number, so one beyond the last motif gives the hammer.
f32 MotifShape(u32 motif, Coord2f p) {
    return Shape(motif, p);
}

// Paints a motif of the given width in pixels around its middle. The size must be above 0, as
// points are divided by half of it. Any clip set by the caller is gone afterwards, so callers must
// clip again before drawing on.
void MotifDraw(CCanvas& canvas, u32 motif, Coord2f middle, f32 size, const Ink& ink) {
    // For size 20 this is 10 + 2.5 + 3 = 15.5 pixels to each side.
    const f32 scale = size / 2, room = scale + size / 8 + 3;  // for the shadow
    canvas.Clip(middle.x - room, middle.y - room, middle.x + room, middle.y + room);
    const auto shape = [=](Coord2f p) {
        // Multiplying by the scale turns the distance back into pixels, which Shadow and Raise are
        // given their widths in.
        return Shape(motif % MOTIFS, {(p.x - middle.x) / scale, (p.y - middle.y) / scale}) * scale;
    };
    canvas.Shadow(shape, std::max(size / 16, 1.0f), 0.7f);
    // The lower bounds keep small symbols readable: below size 10.8 the bevel stays at 1.2, and
    // below 16 the shadow stays at 1.
    canvas.Raise(shape, ink, std::max(size / 9, 1.2f), 0.55f);
    canvas.Unclip();
}
