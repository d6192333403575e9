/*
 * Draws the parts of the compass from shapes: ring, rose, glass, markers, flags and their buttons.
 * ArtAddCompass passes each drawing function to ArtAdd or ArtAddFile, together with the number of
 * the picture it makes. Ring, rose and backdrop share the same radii, so that they fit when laid
 * upon each other. Within a function the order of calls matters, since later shapes cover earlier
 * ones.
 */
#include "Base/Math.h"
#include "Pack/Art/Art.h"
#include "Text/ConstWorldMap.h"

// The compass: a ring of brass around the land, what is shown on it, and the buttons of the flags.

namespace {

constexpr f32 MIDDLE = 128, RING_INNER = 101, RING_OUTER = 118;
constexpr const char* FONT_BOLD = PACK_FONTS "LinLibertine_RB.otf";
constexpr Ink WHITE{1, 1, 1}, BLACK{0, 0, 0};
constexpr Ink ENAMEL = Mix(INK_PANEL, INK_WOOD, 0.25f), SIGNAL = Mix(INK_ROOF, INK_FIRE, 0.35f);
// The index is the flag's number and also its column in DrawFlags and DrawButtons. One more flag
// needs a place in s_buttonMiddles before the last one, and a higher COLUMNS.
constexpr Ink s_flagInks[] = {Mix(INK_GRASS, INK_TEXT, 0.55f), INK_FIRE, INK_SKY, INK_TEXT};

f32 GetRadius(Coord2f p) {
    return Circle(p, MIDDLE, MIDDLE, 0);
}

auto Band(f32 inner, f32 outer) {
    return [=](Coord2f p) { return std::max(inner - GetRadius(p), GetRadius(p) - outer); };
}

template <class S>
void Outlined(CCanvas& canvas, const S& shape, const Ink& ink, f32 width) {
    canvas.Fill([&](Coord2f p) { return shape(p) - width; }, INK_PANEL);
    canvas.Raise(shape, ink, 2 * width, 0.45f);
}

// ---- The ring ----

void DrawRing(CCanvas& canvas) {
    canvas.Each([&](u32 x, u32 y, Coord2f p) {  // the land lies deeper
        // Measured from a point shifted right and down, so the darkness is stronger at the upper
        // left, where the raised ring keeps off the light.
        const f32 edge = Ease(72, RING_INNER + 6, Circle(p, MIDDLE + 1, MIDDLE + 2, 0));
        if (GetRadius(p) < RING_OUTER - 2) canvas.Blend(x, y, INK_NIGHT, 0.14f + 0.5f * edge * edge);
    });
    // The shape is the whole disc and not the band, so this shadow falls only outside of the ring
    // and leaves the land alone.
    canvas.Shadow([](Coord2f p) { return GetRadius(p) - RING_OUTER; }, 5, 0.6f);
    canvas.Raise(Band(RING_INNER, RING_OUTER), ENAMEL, 6, 0.15f);
    canvas.Raise(Band(RING_INNER - 1, RING_INNER + 2), INK_EDGE, 1.8f, 0.7f);
    canvas.Raise(Band(RING_OUTER - 2.5f, RING_OUTER + 1.5f), INK_EDGE, 2.2f, 0.8f);
}

void DrawRose(CCanvas& canvas) {
    constexpr f32 RADIUS = (RING_INNER + RING_OUTER) / 2 - 0.25f;
    constexpr u32 TICKS = 32;
    const auto at = [](u32 tick, f32 radius) {
        // Starts in the north and runs clockwise: tick 8 of 32 is 90 degrees, where the sine of 1
        // puts it right of the middle.
        const f32 angle = static_cast<f32>(tick) * 2 * MATH_PI / TICKS;
        return Coord2f{MIDDLE + std::sin(angle) * radius, MIDDLE - std::cos(angle) * radius};
    };
    for (u32 tick = 0; tick < TICKS; ++tick) {
        const Coord2f middle = at(tick, RADIUS);
        canvas.Clip(middle.x - 20, middle.y - 20, middle.x + 20, middle.y + 20);
        if (!tick) {
            const auto plate = [=](Coord2f p) {
                return std::min(Circle(p, middle.x, middle.y, 11.5f),
                                Polygon(p - middle, {{0, -18}, {8, -8}, {-8, -8}}));
            };
            canvas.Shadow(plate, 2, 0.6f);
            canvas.Raise(plate, Mix(INK_EDGE, INK_SUN, 0.3f), 2);
            canvas.Raise([=](Coord2f p) { return Circle(p, middle.x, middle.y, 9.5f); }, INK_ROOF, 2, -0.4f);
            canvas.Text(u"N", middle, 18, INK_TEXT, FONT_BOLD);
        } else if (tick % (TICKS / 4) == 0) {
            constexpr const char16_t* NAMES[] = {u"E", u"S", u"W"};
            canvas.Text(NAMES[tick / (TICKS / 4) - 1], middle, 15, INK_TEXT, FONT_BOLD);
        } else {
            // Ticks 4, 12, 20 and 28, halfway between the letters, are longer: 6.4 pixels from end
            // to end instead of 2.4.
            const f32 half = tick % 4 ? 1.2f : 3.2f;
            const Coord2f from = at(tick, RADIUS - half), to = at(tick, RADIUS + half);
            canvas.Fill([=](Coord2f p) { return Stroke(p, from, to, tick % 4 ? 1.5f : 2.2f); }, INK_EDGE);
        }
    }
}

void DrawShine(CCanvas& canvas) {  // of the glass; what is grey changes nothing
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        // Ease runs backwards when its first bound is the larger one. The first factor is 1 at the
        // bright spot and 0 from 22 pixels on, the second ends the shine near the rim. The result
        // stays between 0.5 and 0.57.
        const f32 light = 0.5f + 0.07f * Ease(22, 0, Circle(p, 22, 19, 0)) * Ease(29, 26, Circle(p, 32, 32, 0));
        canvas.Blend(x, y, {light, light, light}, 1);
    });
}

void DrawPattern(CCanvas& canvas) {
    canvas.Each([&](u32 x, u32 y, Coord2f p) { canvas.Blend(x, y, ArtBeyondMap(p), 1); });
}

// ---- What is shown on it ----

// In the upper half, side by side: a dot for fighters and a diamond for the peaceful.
f32 DotsShape(Coord2f p, f32 side, f32 radius) {
    const Coord2f middle{side / 4, side / 4};
    const Coord2f q = p - middle - Coord2f{side / 2, 0};
    // Across a slanted edge the sum of both offsets grows by the square root of 2 per pixel;
    // 0.7071 turns it back into pixels.
    return std::min(Length(p - middle) - radius, (std::fabs(q.x) + std::fabs(q.y) - 1.2f * radius) * 0.7071f);
}

void DrawQuestMarker(CCanvas& canvas) {
    const auto star = [](Coord2f p) {
        // The folding by fabs, max and min brings every point into one eighth of the star, so a
        // single polygon gives all four tips. It reaches back to -9 so that none of its edges
        // crosses the star's middle.
        const f32 x = std::fabs(p.x - 16), y = std::fabs(p.y - 16);
        return Polygon({std::max(x, y), std::min(x, y)}, {{14, 0}, {4, 4}, {-9, 0}, {4, -4}});
    };
    constexpr Ink GOLD = Mix(INK_SUN, INK_FIRE, 0.2f);
    Outlined(canvas, star, GOLD, 1.6f);
    Outlined(
        canvas,
        [](Coord2f p) {
            return Polygon(p, {{60, 16}, {39, 27}, {45, 16}, {39, 5}});
        },
        GOLD, 1.6f);
}

void DrawWhirl(CCanvas& canvas) {
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const Coord2f q = p * (2 / canvas.Width()) - Coord2f{1, 1};
        // The cosine of three times the angle peaks in size six times per turn, which makes six
        // rays, and the power narrows them. Light ends 0.52 from the middle along a ray and 0.22
        // between them.
        const f32 rays = std::pow(std::fabs(std::cos(3 * std::atan2(q.y, q.x))), 6.0f);
        const f32 light = Ease(0.22f + 0.3f * rays, 0.02f, Length(q)) * (0.45f + 0.55f * rays);
        canvas.Blend(x, y, WHITE, light + 0.5f * Ease(0.04f, 0, std::fabs(Length(q) - 0.27f)));
    });
}

// ---- Flags ----

void DrawFlag(CCanvas& canvas, Coord2f foot, u32 flag, const Ink& ink) {  // 15 high
    const auto pole = [=](Coord2f p) { return Stroke(p - foot, {0, 0}, {0, -15}, 1.6f); };
    const auto cloth = [=](Coord2f p) {
        return Polygon(p - foot, {{1, -16}, {14, -16}, {11, -10.5f}, {14, -5}, {1, -5}});
    };
    canvas.Fill([=](Coord2f p) { return std::min(pole(p), cloth(p)) - 1.1f; }, INK_PANEL);
    canvas.Fill(cloth, ink);
    canvas.Fill(pole, Mix(ink, INK_TEXT, 0.5f));
    // There is room for one digit, so this works for flags 1 to 9; flag 0 gets an empty cloth.
    const char16_t number[] = {static_cast<char16_t>(u'0' + flag), 0};
    if (flag) canvas.Text(number, foot + Coord2f{6.5f, -10}, 13, INK_PANEL, PACK_FONTS "LinBiolinum_RB.otf");
}

void DrawFlags(CCanvas& canvas) {  // the second row stands on a marker
    for (u32 flag = 0; flag < arrsize(s_flagInks); ++flag) {
        const f32 x = 32 * static_cast<f32>(flag) + 16;
        canvas.Glow([=](Coord2f p) { return Circle(p, x, 48, 11); }, s_flagInks[flag], 3);
        for (const f32 y : {18.0f, 50.0f})
            DrawFlag(canvas, {x, y}, flag, s_flagInks[flag]);
    }
}

// Where the buttons stand in their cells, so that they make an arc; the last one clears.
constexpr Coord2f s_buttonMiddles[] = {{33, 35.5f}, {32, 44}, {32, 42.5f}, {31, 31}, {45.5f, 23}};

void DrawButtons(CCanvas& canvas) {
    struct Look {
        f32 light;  // of the pointer
        Ink face;
        bool isAvailable = true;
    };
    constexpr Ink PLACED = Mix(INK_LEAVES, INK_PANEL, 0.2f);
    // One look for each row of the sheet, while the flag picks the column. Four columns and six
    // rows make images 0 to 23; 24 to 26 are the clearing button, which has no looks for PLACED or
    // SIGNAL.
    constexpr Look flagLooks[] = {{0, ENAMEL},    {0.2f, ENAMEL}, {0, PLACED},
                                  {0.2f, PLACED}, {0.1f, SIGNAL}, {0, INK_PANEL, false}};
    constexpr Look clearLooks[] = {flagLooks[0], flagLooks[1], flagLooks[5]};
    constexpr u32 COLUMNS = 4, FIRST_CLEAR = COLUMNS * arrsize(flagLooks);

    for (u32 image = 0; image < FIRST_CLEAR + arrsize(clearLooks); ++image) {
        const u32 column = image % COLUMNS, row = image / COLUMNS;
        const bool isClear = image >= FIRST_CLEAR;
        const Look& look = isClear ? clearLooks[column] : flagLooks[row];
        const Coord2f corner{64 * static_cast<f32>(column), 64 * static_cast<f32>(row)};
        const Coord2f middle = corner + s_buttonMiddles[isClear ? COLUMNS : column];
        const auto disc = [=](f32 radius) { return [=](Coord2f p) { return Length(p - middle) - radius; }; };
        const auto dim = [&](const Ink& ink) { return look.isAvailable ? ink : Mix(INK_ROCK, INK_PANEL, 0.6f); };
        canvas.Clip(corner.x, corner.y, corner.x + 64, corner.y + 64);
        canvas.Shadow(disc(14.5f), 2, 0.6f);
        canvas.Raise(disc(14.5f), CCanvas::Light(dim(INK_EDGE), 2 * look.light), 2);
        canvas.Raise(disc(12.3f), CCanvas::Light(look.face, look.light), 2, -0.3f);
        if (isClear)
            MotifDraw(canvas, 5, middle, 15, dim(INK_FIRE));
        else
            DrawFlag(canvas, middle + Coord2f{-6, 9}, column, dim(s_flagInks[column]));
    }
}

void DrawBackdrop(CCanvas& canvas) {  // holds the buttons, just outside of the ring
    constexpr f32 RING_Y = MIDDLE - 25.6f;
    const auto strap = [](Coord2f p) {
        // x comes first, so an angle of 0 points straight down and grows to the right. The strap
        // spans -0.35 to 0.45, scaled by the radius to give pixels, and begins 2 pixels inside the
        // ring's outer edge, so that no gap shows.
        const f32 radius = Circle(p, MIDDLE, RING_Y, 0), angle = std::atan2(p.x - MIDDLE, p.y - RING_Y);
        return std::max({RING_OUTER - 2 - radius, radius - 137, (std::fabs(angle - 0.05f) - 0.4f) * radius});
    };
    canvas.Raise(strap, Mix(INK_EDGE, INK_PANEL, 0.55f), 2);
}

}  // namespace

Ink ArtBeyondMap(Coord2f texel) {
    // The periods fit the scales: 8 * 4 and 2 * 16 are both 32, so the pattern repeats every 32
    // texels without a seam.
    const f32 mist = 0.6f * Noise(texel.x / 8, texel.y / 8, 340, 4) + 0.4f * Noise(texel.x / 2, texel.y / 2, 341, 16);
    return Mix(Mix(INK_LEAVES, INK_ROCK, 0.3f), INK_NIGHT, 0.35f + 0.2f * mist);
}

void ArtAddCompass() {
    ArtAdd({143016}, DrawRing);
    ArtAdd({143015}, DrawRose);
    ArtAdd({143017}, DrawShine);
    ArtAdd({9153}, DrawPattern);
    ArtAdd({50465}, [](CCanvas& canvas) {
        // The larger dark shapes come first, so that 1.8 pixels of them stay around the white dot
        // as a rim.
        canvas.Fill([](Coord2f p) { return DotsShape(p, 32, 6.4f); }, BLACK.Alpha(0.85f));
        canvas.Fill([](Coord2f p) { return DotsShape(p, 32, 4.6f); }, WHITE);
    });
    ArtAddFile(FILE_TARGET_RING, {32, 32}, [](CCanvas& canvas) {
        canvas.Fill([](Coord2f p) { return Ring(DotsShape(p, 32, 6.6f), 1.7f); }, WHITE);
    });
    ArtAdd({111829}, DrawQuestMarker);
    ArtAdd({111831}, DrawWhirl);
    ArtAdd({256680}, DrawBackdrop);
    ArtAdd({256681}, DrawButtons);
    ArtAdd({256682}, DrawFlags);
    constexpr u32 FILE_BATTLE_FLAG = 409501;  // of Battles.txt, in the colour from which those of the teams are made
    ArtAddFile(FILE_BATTLE_FLAG, {32, 32}, [](CCanvas& canvas) { DrawFlag(canvas, {10, 25}, 0, INK_CLOTH); });
}
