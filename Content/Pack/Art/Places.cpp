/*
 * Paints two whole scenes, a flooded mine gallery and a training yard, from shapes given in
 * numbers for a picture 256 wide. Scaled turns such a shape into one for the real canvas, and the
 * loops over single pixels divide by the same scale, so both agree at any width. Each scene is
 * built from back to front: background by noise, then large forms, then details, and grain over
 * all of it at the end. Moving a step changes what covers what.
 */
#include "Pack/Art/Art.h"

// Pictures of places that lie behind the hills, where the valley isn't to be seen.

namespace {

constexpr f32 SIZE = 256;  // of the picture in which the numbers below are meant

// Draws in those numbers, whatever the canvas measures.
template <class S>
auto Scaled(const CCanvas& canvas, const S& shape) {
    // A point goes into the shape's numbers, and the distance it returns comes back out in pixels.
    // On a canvas 512 wide the scale is 2: pixel {256, 100} is asked as {128, 50}, and a distance
    // of 3 there becomes 6. Without the last factor, edges would be blurred or hard depending on
    // the width. Scale and shape are held by value, as the result outlives the arguments.
    return [scale = canvas.Width() / SIZE, shape](Coord2f p) { return shape({p.x / scale, p.y / scale}) * scale; };
}

void Beam(CCanvas& canvas, Coord2f from, Coord2f to, f32 width) {
    const auto beam = Scaled(canvas, [=](Coord2f p) { return Stroke(p, from, to, width); });
    canvas.Shadow(beam, 7, 0.6f);
    canvas.Raise(beam, INK_WOOD, 5, 0.8f);
}

// Grown from the ground, leaning to one side, with a bright and a dark face.
void Crystal(CCanvas& canvas, Coord2f foot, f32 height, f32 lean) {
    // With foot {30, 222}, height 78 and lean -12 the tip is at {18, 144}, half the width is about
    // 13, and the shoulder lies 9 to the left of the foot and 56 above it. Unlike the tip,
    // `shoulder` is relative to the foot.
    const f32 half = height * 0.17f;
    const Coord2f tip{foot.x + lean, foot.y - height}, shoulder{lean * 0.75f, -height * 0.72f};
    const Ink salt = Mix(INK_SKY, {1, 1, 1}, 0.6f);
    canvas.Fill(Scaled(canvas,
                       [=](Coord2f p) {
                           return Polygon(p, {tip,
                                              {foot.x + shoulder.x + half, foot.y + shoulder.y},
                                              {foot.x + half, foot.y},
                                              {foot.x - half, foot.y},
                                              {foot.x + shoulder.x - half, foot.y + shoulder.y}});
                       }),
                salt, Mix(salt, INK_SHADE, 0.5f));
    // The dark face shares tip and right side with the whole crystal and begins a fifth of the
    // half width right of its middle, so it has to be painted second.
    canvas.Fill(Scaled(canvas,
                       [=](Coord2f p) {
                           return Polygon(p, {tip,
                                              {foot.x + shoulder.x + half, foot.y + shoulder.y},
                                              {foot.x + half, foot.y},
                                              {foot.x + half * 0.2f, foot.y},
                                              {foot.x + shoulder.x + half * 0.2f, foot.y + shoulder.y}});
                       }),
                Mix(INK_SHADE, INK_WATER, 0.3f));
}

}  // namespace

// A gallery between timbers, a lamp, and water that hides where it leads.
void ArtDrawMine(CCanvas& canvas) {
    const f32 scale = canvas.Width() / SIZE;
    const Coord2f lamp{128, 92};
    canvas.Each([&](u32 x, u32 y, Coord2f at) {
        const Coord2f p{at.x / scale, at.y / scale};
        const f32 rough = NoiseLayers(p.x / 34, p.y / 26, 210, 4);
        // Light is 1.25 at the lamp and falls to about 0.46 at 105 units from it.
        const f32 light = 1.25f * std::exp(-Length({p.x - lamp.x, p.y - lamp.y}) / 105);
        const Ink rock = Mix(Mix(INK_NIGHT, INK_ROCK, 0.25f + 0.75f * rough), INK_FIRE, 0.16f * light);
        canvas.Blend(x, y, Mix(INK_NIGHT, rock, std::clamp(0.25f + light * (0.45f + rough), 0.0f, 1.0f)), 1);
    });
    // The bottom at 300 lies below a square picture, so its rounded corners don't show.
    const auto gallery = Scaled(canvas, [](Coord2f p) { return Box(p, 62, 62, 194, 300, 30); });
    canvas.Fill(gallery, Mix(INK_NIGHT, INK_EARTH, 0.35f), INK_NIGHT);
    canvas.Glow(Scaled(canvas, [=](Coord2f p) { return Circle(p, lamp.x, lamp.y, 4); }), INK_FIRE.Alpha(0.75f),
                78 * scale);
    canvas.Each([&](u32 x, u32 y, Coord2f at) {  // the lamp lies in the water as a broken stripe
        const Coord2f p{at.x / scale, at.y / scale};
        // Above the water line the gallery stays as painted; from 196 to 200 the water fades in.
        if (p.y < 196) return;
        // Dividing y by much less than x draws the noise out sideways, which gives flat waves that
        // break up the stripe of light.
        const f32 wave = Noise(p.x / 26, p.y / 3.5f, 220);
        const f32 shine = std::exp(-std::fabs(p.x - lamp.x) / 20) * Ease(0.35f, 0.8f, wave);
        canvas.Blend(x, y, Mix(Mix(INK_WATER, INK_NIGHT, 0.35f + 0.4f * wave), INK_FIRE, 0.85f * shine),
                     Ease(196, 200, p.y));
    });
    // The posts end at 206, below the water line, and are painted after the water so that it
    // doesn't cover them.
    for (const f32 x : {56.0f, 200.0f})
        Beam(canvas, {x, 52}, {x, 206}, 19);
    Beam(canvas, {34, 50}, {222, 50}, 22);
    Beam(canvas, {128, 60}, {128, 76}, 3);
    canvas.Raise(Scaled(canvas, [=](Coord2f p) { return Box(p, 116, 75, 140, 110, 3); }), INK_WOOD, 2, 0.6f);
    canvas.Fill(Scaled(canvas, [=](Coord2f p) { return Box(p, 120, 81, 136, 105, 2); }), Mix(INK_SUN, {1, 1, 1}, 0.4f));
    Crystal(canvas, {30, 222}, 78, -12);
    Crystal(canvas, {52, 230}, 50, 12);
    Crystal(canvas, {12, 230}, 52, -10);
    Crystal(canvas, {226, 226}, 92, 12);
    Crystal(canvas, {206, 232}, 54, -12);
    Crystal(canvas, {246, 234}, 56, 8);
    canvas.Grain(0.03f, 13);
}

// A straw man behind whom a fence keeps the sheep out.
void ArtDrawDrillYard(CCanvas& canvas) {
    const f32 scale = canvas.Width() / SIZE;
    canvas.Each([&](u32 x, u32 y, Coord2f at) {
        const Coord2f p{at.x / scale, at.y / scale};
        // Noise at a fixed second coordinate depends on x alone and so gives a skyline. With 0.5
        // from both it lies at 108 - 13 - 2.5 = 92.5.
        const f32 hills = 108 - 26 * Noise(p.x / 70, 0.5f, 230) - 5 * Noise(p.x / 9, 0.5f, 231);
        const f32 rough = NoiseLayers(p.x / 16, p.y / 6, 232, 3);
        const Ink sky = Mix(INK_SKY, INK_HORIZON, Ease(0, 100, p.y) * 0.9f);
        const Ink hill = Mix(Mix(INK_LEAVES, INK_GRASS, rough), INK_HORIZON, 0.25f);
        const Ink sand = Mix(Mix(INK_EARTH, INK_HORIZON, 0.45f), INK_EARTH, 0.5f * rough);
        canvas.Blend(x, y, Mix(Mix(sky, hill, Ease(hills - 1, hills + 1, p.y)), sand, Ease(158, 172, p.y + 12 * rough)),
                     1);
    });
    // The rails run past both sides of the picture so that their ends don't show.
    for (const f32 y : {128.0f, 150.0f})
        Beam(canvas, {-10, y}, {266, y - 3}, 7);
    for (f32 x = 18; x < 256; x += 44)
        Beam(canvas, {x, 114}, {x, 172}, 10);
    const Ink straw = Mix(INK_DRY_GRASS, INK_SUN, 0.45f);
    canvas.Fill(Scaled(canvas,
                       [](Coord2f p) {
                           // Dividing x by 3.2 stretches the circle to a flat shadow, 48 to each
                           // side and 15 up and down.
                           return Length({(p.x - 146) / 3.2f, p.y - 234}) - 15;
                       }),
                Ink{0, 0, 0, 0.28f});
    Beam(canvas, {128, 70}, {128, 236}, 12);
    Beam(canvas, {52, 104}, {204, 104}, 11);
    const auto body = Scaled(canvas, [](Coord2f p) {
        // The noise moves the edge of the joined shapes: at 0 it lies 3 further out, at 1 it lies
        // 4 further in.
        const f32 tuft = 7 * Noise(p.x / 4, p.y / 22, 240);
        return std::min({Box(p, 92, 84, 164, 196, 20), Box(p, 62, 92, 194, 118, 10), Circle(p, 128, 58, 26)}) + tuft -
               3;
    });
    canvas.Shadow(body, 8 * scale, 0.5f);
    canvas.Raise(body, straw, 16 * scale, 0.55f);
    canvas.Each([&](u32 x, u32 y, Coord2f at) {  // its stalks
        const f32 stalk = Noise(at.x / scale / 2.2f, at.y / scale / 30, 241);
        // `body` already takes canvas points, so it gets `at` undivided. It is negative inside,
        // which keeps the stalks within the straw and fades them over the last pixel.
        canvas.Blend(x, y, INK_WOOD, 0.45f * Ease(0.5f, 0.95f, stalk) * std::clamp(-body(at), 0.0f, 1.0f));
    });
    for (const f32 y : {86.0f, 176.0f})  // ropes
        canvas.Raise(Scaled(canvas, [=](Coord2f p) { return Box(p, 97, y, 159, y + 7, 3); }), INK_WOOD, 3, 0.7f);
    // From the largest to the smallest, as each disc covers the middle of the one before.
    for (const auto& [radius, ink] : {std::pair(30.0f, INK_ROOF), {20.0f, INK_HORIZON}, {10.0f, INK_ROOF}})
        canvas.Fill(Scaled(canvas, [=](Coord2f p) { return Circle(p, 128, 134, radius); }), ink);
    canvas.Grain(0.03f, 14);
}
