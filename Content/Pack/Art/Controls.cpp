/*
 * Paints the skins of windows, panels, buttons, lists, sliders, tabs and bars from distance
 * shapes, which are negative inside and positive outside. Plain functions draw one picture; those
 * that return an ArtDraw take colours and states and hand back a closure that draws later.
 * ArtAddControls binds the drawings to file numbers, often using one maker several times with
 * other arguments. The closures copy their arguments, since the temporaries passed at registration
 * don't last. Layers cover what is below them, so a shape's shadow is painted before the shape.
 */
#include "Pack/Art/Art.h"

// The skins of windows and controls: dark boards with edges of worn brass. Most are drawn as borders in thirds: the
// corners keep their size, and what lies between them is stretched.

namespace {

constexpr Ink BOARD = INK_PANEL.Alpha(PANEL_ALPHA);
constexpr Ink WINDOW = INK_PANEL.Alpha(0.97f);  // hides the texts of the windows behind it
constexpr Ink SUNK = Mix(INK_PANEL, {0, 0, 0}, 0.45f).Alpha(0.9f);
constexpr Ink WOOD = Mix(INK_PANEL, INK_WOOD, 0.55f);
constexpr Ink GRAY = Mix(INK_PANEL, INK_ROCK, 0.25f);
constexpr Ink FAINT_EDGE = INK_EDGE.Alpha(0.45f);

// ---- Windows ----

struct Rect {
    // The brace order is left, top, right, bottom, round; a caller that gives four numbers gets
    // corners of radius 4. Being callable with a point, a Rect can be handed to the canvas as a
    // shape.
    f32 left, top, right, bottom;
    f32 operator()(Coord2f p) const { return Box(p, left, top, right, bottom, round); }
    f32 round = 4;
    // Moves all four edges inward and shrinks the corner radius with them, but not below 0, so
    // nested outlines stay parallel. For In(2.2f), {2, 7, 126, 124} with radius 4 becomes {4.2,
    // 9.2, 123.8, 121.8} with radius 1.8. A negative value grows the box.
    Rect In(f32 by) const { return {left + by, top + by, right - by, bottom - by, std::max(round - by, 0.0f)}; }
};

// The moulding of all windows. What lies beyond the picture isn't closed: the title's strip goes on below.
void Moulding(CCanvas& canvas, const Rect& outer, const Rect& inner) {
    // Wood first, then brass around the outside, a dark line within it, and a lip around the
    // opening. The dark line's In(2.2f) repeats the width of the brass ring, so the two numbers
    // must change together.
    canvas.Raise([&](Coord2f p) { return Without(outer(p), inner(p)); }, WOOD.Alpha(0.96f), 5, 0.25f);
    canvas.Raise([&](Coord2f p) { return Ring(outer(p), 2.2f); }, INK_EDGE, 1.5f, 0.8f);
    canvas.Fill([&](Coord2f p) { return Ring(outer.In(2.2f)(p), 1); }, {0, 0, 0, 0.45f});
    // The outline used is the opening grown by 1.2, which lies on the wood and not over the
    // window's content.
    canvas.Raise([&](Coord2f p) { return Ring(inner.In(-1.2f)(p), 1.2f); }, Mix(INK_EDGE, INK_PANEL, 0.3f), 1, 0.6f);
}

void Rivet(CCanvas& canvas, f32 x, f32 y) {
    const auto rivet = [=](Coord2f p) { return Circle(p, x, y, 2.1f); };
    canvas.Shadow(rivet, 1.5f, 0.6f);
    canvas.Raise(rivet, INK_EDGE, 2.1f, 0.9f);
}

// GRIP_NONE must stay 0: WindowBody uses the value as a condition to choose between a grip and a
// second rivet.
enum EGrip { GRIP_NONE, GRIP_WIDTH, GRIP_HEIGHT, GRIP_BOTH };

// On the moulding: what lies in the window reaches into its corner.
void Grip(CCanvas& canvas, EGrip grip) {
    // Three ridges are set back from this corner by 3, 7 and 11. On a canvas of 128 by 128 the
    // corner is (124, 121): upright ridges stand at x 122, 118 and 114, level ones lie at y 119,
    // 115 and 111, and slanted ones cut across the corner.
    const f32 x = canvas.Width() - 4, y = canvas.Height() - 7;
    for (f32 i = 0; i < 3; ++i) {
        const f32 by = 4 * i + 3;
        const auto ridge = [=](Coord2f p) {
            if (grip == GRIP_WIDTH) return Stroke(p, {x - by + 1, y - 7}, {x - by + 1, y}, 1.8f);
            if (grip == GRIP_HEIGHT) return Stroke(p, {x - 7, y - by + 1}, {x, y - by + 1}, 1.8f);
            return Stroke(p, {x - by, y}, {x, y - by}, 1.8f);
        };
        canvas.Shadow(ridge, 1, 0.7f);
        canvas.Raise(ridge, INK_EDGE, 1, 0.8f);
    }
}

// Below a title's strip. `isTinted`: a colour shows through it.
ArtDraw WindowBody(EGrip grip, bool isTinted = false) {
    return [=](CCanvas& canvas) {
        // Both boxes start at -40, above the picture, so no top edge or rounded top corner is seen
        // and the sides run straight up to meet the strip.
        const Rect outer{2, -40, 126, 124}, inner{10, -40, 118, 114, 2};
        canvas.Shadow(outer, 3, 0.7f);
        if (!isTinted) canvas.Fill(inner, WINDOW);
        Moulding(canvas, outer, inner);
        Rivet(canvas, 6.2f, 119);
        if (grip)
            Grip(canvas, grip);
        else
            Rivet(canvas, 121.8f, 119);
    };
}

void Window(CCanvas& canvas) {
    // The same frame with a top of its own: the wood is 8 wide at the top and the sides and 10 at
    // the bottom. The rivets sit near its middle, at x 6.2 and at the mirrored 128 - 6.2 = 121.8.
    const Rect outer{2, 7, 126, 124}, inner{10, 15, 118, 114, 2};
    canvas.Shadow(outer, 3, 0.7f);
    canvas.Fill(inner, WINDOW);
    Moulding(canvas, outer, inner);
    for (const f32 x : {6.2f, 121.8f}) {
        Rivet(canvas, x, 11.2f);
        Rivet(canvas, x, 119);
    }
}

void TitleStrip(CCanvas& canvas) {
    const Rect outer{2, 7, 126, 60};
    canvas.Shadow(outer, 3, 0.7f);
    canvas.Fill(outer, Mix(WOOD, INK_EDGE, 0.18f), Mix(INK_PANEL, WOOD, 0.5f));
    canvas.Raise([&](Coord2f p) { return Ring(outer(p), 2.2f); }, INK_EDGE, 1.5f, 0.8f);
    canvas.Fill([&](Coord2f p) { return Ring(outer.In(2.2f)(p), 1); }, {0, 0, 0, 0.45f});
    // The ends 4.2 and 123.8 are those of outer.In(2.2f), so the line has the same inset as the
    // dark ring above.
    canvas.Raise([](Coord2f p) { return Box(p, 4.2f, 29.6f, 123.8f, 31.2f); }, INK_EDGE, 0.8f, 0.5f);
}

// ---- Panels ----

// A plain box for tips, lists and pages.
ArtDraw Panel(const Ink& fill, const Ink& edge, f32 margin = 1.5f, f32 round = 3, f32 shadow = 1.5f) {
    return [=](CCanvas& canvas) {
        // With a shadow the bottom edge rises by half a pixel: on 32 by 32 with margin 1.5 the box
        // ends at y 30, without one at 30.5. A shadow of 0 or a fill of alpha 0 skips that layer,
        // while the edge is drawn in either case.
        const Rect box{margin, margin, canvas.Width() - margin, canvas.Height() - margin - (shadow > 0 ? 0.5f : 0),
                       round};
        if (shadow > 0) canvas.Shadow(box, shadow, 0.6f);
        if (fill.alpha > 0) canvas.Fill(box, fill);
        canvas.Raise([&](Coord2f p) { return Ring(box(p), 1.4f); }, edge, 1, 0.7f);
    };
}

// Pressed into the board.
ArtDraw Hollow(const Ink& fill, const Ink& edge) {
    return [=](CCanvas& canvas) {
        const Rect box{1, 1, canvas.Width() - 1, canvas.Height() - 1, 2.5f};
        // Negative heights turn the relief inward, on the face and on the edge alike, so the box
        // looks sunk where a Panel's edge stands out.
        canvas.Raise(box, fill, 3, -0.25f);
        canvas.Raise([&](Coord2f p) { return Ring(box(p), 1.1f); }, edge, 1, -0.6f);
    };
}

// ---- Buttons ----

enum EPress { UP, DOWN, DISABLED };

// The margin stays free on each side, and the bottom keeps 1 more. At 2.5 on a canvas of 32 by 32
// the box runs from 2.5 to 29.5 across, but only to 28.5 down.
ArtDraw Button(const Ink& face, EPress press, f32 margin = 2.5f) {
    return [=](CCanvas& canvas) {
        const Rect box{margin, margin, canvas.Width() - margin, canvas.Height() - margin - 1, 4};
        canvas.Shadow(box, press == UP ? 1.8f : 1, 0.6f);
        // A disabled button ends here with a flat face and a dulled edge, so in the code below
        // whatever isn't UP is DOWN.
        if (press == DISABLED) {
            canvas.Fill(box, GRAY.Alpha(0.75f));
            canvas.Raise([&](Coord2f p) { return Ring(box(p), 1.4f); }, Mix(INK_EDGE, GRAY, 0.65f), 1, 0.5f);
            return;
        }
        const Ink light = Mix(face, INK_EDGE, 0.28f), dark = Mix(face, INK_PANEL, 0.45f);
        // Pressing reverses the shades: a raised face goes from light to dark, a pressed one from
        // dark to almost the plain face. The inner ring follows, its relief turning from 0.5 to
        // -0.7.
        canvas.Fill(box, press == UP ? light : dark, press == UP ? dark : Mix(face, INK_PANEL, 0.15f));
        canvas.Raise([&](Coord2f p) { return Ring(box(p), 1.8f); }, INK_EDGE, 1.3f, 0.8f);
        canvas.Raise([&](Coord2f p) { return Ring(box.In(1.8f)(p), 1.4f); }, (press == UP ? light : dark).Alpha(0.6f),
                     1.4f, press == UP ? 0.5f : -0.7f);
    };
}

// The way must have length 1, because the tip and the base are both scaled by it; side is the way
// turned by a quarter. With middle (112, 15.5), size 5 and way (0, 1) the tip is at (112, 18.5)
// and the base runs from (107, 13) to (117, 13).
void Arrow(CCanvas& canvas, Coord2f middle, f32 size, Coord2f way, const Ink& ink) {
    const Coord2f side{-way.y * size, way.x * size};
    const auto arrow = [=](Coord2f p) {
        return Polygon(p, {{middle.x + way.x * size * 0.6f, middle.y + way.y * size * 0.6f},
                           {middle.x - way.x * size * 0.5f + side.x, middle.y - way.y * size * 0.5f + side.y},
                           {middle.x - way.x * size * 0.5f - side.x, middle.y - way.y * size * 0.5f - side.y}});
    };
    canvas.Shadow(arrow, 1, 0.7f);
    canvas.Raise(arrow, ink, 1.5f, 0.5f);
}

// Two strokes share a corner, and std::min joins them into one shape, so shadow and relief have no
// seam there. With size 6 at (10.3, 10.5) the corner is (9.4, 14.1) and the ends are (6.1, 10.5)
// and (15.4, 5.7).
void Tick(CCanvas& canvas, Coord2f at, f32 size, const Ink& ink) {
    const auto tick = [=](Coord2f p) {
        return std::min(Stroke(p, {at.x - size * 0.7f, at.y}, {at.x - size * 0.15f, at.y + size * 0.6f}, size * 0.36f),
                        Stroke(p, {at.x - size * 0.15f, at.y + size * 0.6f}, {at.x + size * 0.85f, at.y - size * 0.8f},
                               size * 0.36f));
    };
    canvas.Shadow(tick, 1.2f, 0.8f);
    canvas.Raise(tick, ink, 1.5f, 0.5f);
}

void CheckBoxes(CCanvas& canvas) {  // off, off and pressed, on, on and pressed, on and disabled, off and disabled
    for (u32 cell = 0; cell < 6; ++cell) {
        const f32 x = static_cast<f32>(cell) * 21;
        // The state follows from the cell's number alone. Cell 4 is on and disabled but not
        // pressed; it starts at x 84, and its box spans 87 to 102.
        const bool isOn = cell >= 2 && cell <= 4, isDisabled = cell >= 4, isPressed = cell == 1 || cell == 3;
        const Rect box{x + 3, 3, x + 18, 18, 3};
        canvas.Raise(box, isPressed ? Mix(SUNK, INK_WOOD, 0.5f) : SUNK, 3, -0.3f);
        canvas.Raise([&](Coord2f p) { return Ring(box(p), 1.6f); }, isDisabled ? Mix(INK_EDGE, GRAY, 0.65f) : INK_EDGE,
                     1.2f, 0.7f);
        if (isOn) Tick(canvas, {x + 10.3f, 10.5f}, 6, isDisabled ? INK_ROCK : INK_TEXT);
    }
}

// The small buttons of windows. What they show is cut into a brass knob.
enum ESign { SIGN_CLOSE, SIGN_MAXIMIZE, SIGN_RESTORE, SIGN_MINIMIZE, SIGN_PINNED };

// Gives the distance from a point to the sign centred on (x, y), where size is about half the
// sign's width. Knob paints it as a shape like the others.
f32 SignShape(Coord2f p, ESign sign, f32 x, f32 y, f32 size) {
    const f32 s = size;
    switch (sign) {
        case SIGN_CLOSE:
            return std::min(Stroke(p, {x - s, y - s}, {x + s, y + s}, 1.8f),
                            Stroke(p, {x - s, y + s}, {x + s, y - s}, 1.8f));
        case SIGN_MAXIMIZE:
            return Ring(Box(p, x - s - 0.8f, y - s, x + s + 0.8f, y + s), 1.5f);
        case SIGN_RESTORE:
            // The front square lies at the lower left. Its whole area is cut out of the back
            // square's ring, so the lines behind don't show through it.
            return std::min(Ring(Box(p, x - s - 0.8f, y - s * 0.3f, x + s * 0.4f, y + s + 0.4f), 1.3f),
                            Without(Ring(Box(p, x - s * 0.4f, y - s - 0.4f, x + s + 0.8f, y + s * 0.4f), 1.3f),
                                    Box(p, x - s - 0.8f, y - s * 0.3f, x + s * 0.4f, y + s + 0.4f)));
        case SIGN_MINIMIZE:
            return Box(p, x - s - 0.5f, y + s - 1.4f, x + s + 0.5f, y + s + 0.4f);
        case SIGN_PINNED:
            return Circle(p, x, y, s * 0.9f);
    }
    // An unlisted sign has a positive distance everywhere, so each point counts as outside it.
    return 1;
}

void Knob(CCanvas& canvas, f32 x, f32 y, f32 radius, ESign sign, EPress press, bool isHovered) {
    const auto knob = [=](Coord2f p) { return Box(p, x - radius, y - radius, x + radius, y + radius, radius * 0.45f); };
    canvas.Shadow(knob, 1, 0.6f);
    const Ink bright = isHovered ? Mix(INK_EDGE, INK_SUN, 0.45f) : INK_EDGE, dark = Mix(INK_PANEL, {0, 0, 0}, 0.3f);
    const bool isPinned = sign == SIGN_PINNED;
    canvas.Raise(knob, bright, radius * 0.5f, press == DOWN ? -0.5f : 0.6f);
    // Adding 1.2 to the distance shrinks the knob, so a brass rim stays around the dark field.
    // That is why the pinned sign is painted bright while the others are dark on brass.
    if (isPinned) canvas.Fill([=](Coord2f p) { return knob(p) + 1.2f; }, dark);
    canvas.Fill([=](Coord2f p) { return SignShape(p, sign, x, y, radius * 0.42f); }, isPinned ? bright : dark);
}

void WindowButtons(CCanvas& canvas) {  // close, hovered, pressed, pin, hovered, pinned, hovered
    // The order of these entries is the layout of the picture: each takes 16 columns, with centres
    // from 8 to 104. The pin that isn't set borrows the hollow square of SIGN_MAXIMIZE; the set
    // one is a filled dot.
    static constexpr struct {
        ESign sign;
        bool isHovered, isPressed;
    } CELLS[] = {{SIGN_CLOSE, false, false},    {SIGN_CLOSE, true, false},    {SIGN_CLOSE, false, true},
                 {SIGN_MAXIMIZE, false, false}, {SIGN_MAXIMIZE, true, false}, {SIGN_PINNED, false, false},
                 {SIGN_PINNED, true, false}};
    f32 x = 8;
    for (const auto& cell : CELLS) {
        Knob(canvas, x, 7.5f, 6, cell.sign, cell.isPressed ? DOWN : UP, cell.isHovered);
        x += 16;
    }
}

void TitleButtons(CCanvas& canvas) {  // of the game's window: close, restore, minimise, each up and pressed
    // Cells are 21 wide, so the six centres run from 10.5 to 115.5.
    f32 x = 10.5f;
    for (const ESign sign : {SIGN_CLOSE, SIGN_RESTORE, SIGN_MINIMIZE}) {
        for (const EPress press : {UP, DOWN}) {
            Knob(canvas, x, 10, 8, sign, press, false);
            x += 21;
        }
    }
}

// ---- Lists ----

ArtDraw DropList(const Ink& fill, const Ink& edge, bool isOpen) {
    return [=](CCanvas& canvas) {
        const Rect box{2, 2.5f, 126, 28.5f, 4};
        canvas.Shadow(box, 1.5f, 0.6f);
        // An open list is sunk and its arrow points up; a closed one is slightly raised and points
        // down.
        canvas.Raise(box, fill, 3, isOpen ? -0.3f : 0.12f);
        canvas.Raise([&](Coord2f p) { return Ring(box(p), 1.6f); }, edge, 1.2f, 0.7f);
        canvas.Fill([](Coord2f p) { return Box(p, 98, 7, 99.2f, 24); }, edge.Alpha(0.5f));
        Arrow(canvas, {112, 15.5f}, 5, {0, isOpen ? -1.0f : 1.0f}, edge);
    };
}

void ExpandButtons(CCanvas& canvas) {  // closed, hovered, open, hovered
    for (u32 cell = 0; cell < 4; ++cell) {
        // The column tells whether it is hovered, the row whether it is open: cell 3 lies at (24,
        // 24), bright and pointing down.
        const Coord2f middle{cell % 2 ? 24.0f : 8.0f, cell / 2 ? 24.0f : 8.0f};
        Arrow(canvas, middle, 4.5f, cell / 2 ? Coord2f{0, 1} : Coord2f{1, 0}, cell % 2 ? INK_TEXT : INK_EDGE);
    }
}

void Bullets(CCanvas& canvas) {  // on, off
    // The hollow diamond below is this one moved right by 13, so a change of shape has to be made
    // in both.
    const auto on = [](Coord2f p) { return Polygon(p, {{6.5f, 2}, {11, 6.5f}, {6.5f, 11}, {2, 6.5f}}); };
    canvas.Shadow(on, 1, 0.7f);
    canvas.Raise(on, INK_TEXT, 3, 0.6f);
    const auto off = [](Coord2f p) { return Polygon(p, {{19.5f, 2}, {24, 6.5f}, {19.5f, 11}, {15, 6.5f}}); };
    canvas.Raise([&](Coord2f p) { return Ring(off(p), 1.4f); }, INK_EDGE, 1, 0.6f);
}

// Around what is chosen: its edge, and a breath of light inside.
ArtDraw Highlight(f32 edge, f32 fill) {
    return [=](CCanvas& canvas) {
        const Rect box{1, 1, 15, 15, 2.5f};
        canvas.Fill(box, INK_SUN.Alpha(fill));
        canvas.Fill([&](Coord2f p) { return Ring(box(p), 1.2f); }, INK_TEXT.Alpha(edge));
    };
}

// Drawn as a light over others: twice the picture times what is there, so that half grey changes nothing.
void HoverLight(CCanvas& canvas) {
    // A constant distance of -1 puts every point inside, so the whole picture starts at the grey
    // that changes nothing.
    canvas.Fill([](Coord2f) { return -1; }, {0.5f, 0.5f, 0.5f});
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        // Negated, the distance grows inward from the edge. At 2 pixels inside the light has half
        // its strength, 0.14, and from 4 on the full 0.28; outside the box it is clamped to 0 and
        // the grey stays.
        const f32 inside = -Box(p, 1, 1, canvas.Width() - 1, canvas.Height() - 1, 5);
        canvas.Blend(x, y, Mix({1, 1, 1}, INK_SUN, 0.7f), 0.28f * std::clamp(inside / 4, 0.0f, 1.0f));
    });
}

// ---- Scroll bars and sliders ----

ArtDraw ScrollTrack(bool isHorizontal) {  // stretched along the bar
    return [=](CCanvas& canvas) {
        // From -20 to 36 the box runs past both ends of a picture of 16 pixels, so no end edge
        // falls into what is stretched.
        canvas.Raise([=](Coord2f p) { return isHorizontal ? Box(p, -20, 3, 36, 13) : Box(p, 3, -20, 13, 36); }, SUNK, 3,
                     -0.35f);
    };
}

ArtDraw ScrollThumb(bool isHorizontal) {
    return [=](CCanvas& canvas) {
        const Rect thumb = isHorizontal ? Rect{0.5f, 2.5f, 15.5f, 13.5f, 3} : Rect{2.5f, 0.5f, 13.5f, 15.5f, 3};
        canvas.Raise(thumb, Mix(INK_EDGE, INK_WOOD, 0.35f), 3, 0.7f);
    };
}

ArtDraw ScrollArrows(bool isHorizontal) {  // second, first, the same pressed
    return [=](CCanvas& canvas) {
        for (u32 cell = 0; cell < 4; ++cell) {
            // Even cells point left or up, odd ones right or down. For cell 1 x is 24, and a
            // horizontal arrow has its tip at 27 and its base at 22.
            const f32 x = static_cast<f32>(cell) * 16 + 8, way = cell % 2 ? 1 : -1;
            const bool isPressed = cell >= 2;
            const auto knob = [=](Coord2f p) { return Box(p, x - 6, 2, x + 6, 14, 3); };
            canvas.Raise(knob, isPressed ? Mix(INK_EDGE, INK_PANEL, 0.35f) : Mix(INK_EDGE, INK_WOOD, 0.35f), 2.5f,
                         isPressed ? -0.5f : 0.6f);
            canvas.Fill(
                [=](Coord2f p) {
                    return isHorizontal
                               ? Polygon(p, {{x + 3 * way, 8}, {x - 2 * way, 4.6f}, {x - 2 * way, 11.4f}})
                               : Polygon(p, {{x, 8 + 3 * way}, {x - 3.4f, 8 - 2 * way}, {x + 3.4f, 8 - 2 * way}});
                },
                Mix(INK_PANEL, {0, 0, 0}, 0.3f));
        }
    };
}

ArtDraw SliderTrack(const Ink& edge) {
    return [=](CCanvas& canvas) {
        const Rect track{1.5f, 4.5f, 30.5f, 11.5f, 3.4f};
        canvas.Raise(track, SUNK, 3, -0.4f);
        canvas.Raise([&](Coord2f p) { return Ring(track(p), 1.1f); }, edge, 1, -0.6f);
    };
}

ArtDraw SliderThumb(const Ink& ink) {
    return [=](CCanvas& canvas) {
        const auto thumb = [](Coord2f p) {
            // Subtracting 1 from the distance moves the outline 1 pixel outward and so softens the
            // corners of the polygon.
            return Polygon(p, {{16, 4}, {23, 10}, {23, 22}, {16, 28}, {9, 22}, {9, 10}}) - 1;
        };
        canvas.Shadow(thumb, 2.5f, 0.7f);
        canvas.Raise(thumb, ink, 4, 0.7f);
        canvas.Raise([](Coord2f p) { return Box(p, 15, 10, 17, 22, 1); }, Mix(ink, INK_PANEL, 0.6f), 1, -0.6f);
    };
}

void HeightRibbon(CCanvas& canvas) {  // from a character's head to the knob on the scale
    const auto ribbon = [](Coord2f p) {
        return Polygon(p, {{5, 16}, {14, 13.5f}, {106, 14.5f}, {106, 17.5f}, {14, 18.5f}});
    };
    const auto knob = [](Coord2f p) { return Polygon(p, {{112, 7}, {122, 16}, {112, 25}, {98, 16}}); };
    // The ribbon ends at x 106, where the diamond already reaches about 5 up and down, so the two
    // overlap. Joined by std::min they cast one shadow and get one relief without a seam.
    const auto both = [&](Coord2f p) { return std::min(ribbon(p), knob(p)); };
    canvas.Shadow(both, 2.5f, 0.7f);
    canvas.Raise(both, Mix(INK_EDGE, INK_TEXT, 0.4f), 3, 0.7f);
}

void HeightScale(CCanvas& canvas) {  // stretched between its ends
    const auto scale = [](Coord2f p) {
        // The bar from 2 to 30 reaches into both end pieces, 1 to 4 and 28 to 31. The ring below
        // therefore follows one joined outline instead of crossing it.
        const f32 ends = std::min(Box(p, 7, 1, 25, 4, 1), Box(p, 7, 28, 25, 31, 1));
        return std::min(ends, Box(p, 13, 2, 19, 30, 1));
    };
    canvas.Raise(scale, SUNK, 2, -0.4f);
    canvas.Raise([&](Coord2f p) { return Ring(scale(p), 1.1f); }, INK_EDGE, 1, 0.6f);
}

// ---- Tabs and pages ----

ArtDraw Tab(bool isSelected) {
    return [=](CCanvas& canvas) {
        // A selected tab starts 2.5 higher than the others. On a picture of 32 rows the bottom at
        // 60 isn't seen, which leaves the tab open towards its page.
        const Rect tab{1.5f, isSelected ? 2.0f : 4.5f, 30.5f, 60, 6};
        const Ink face = isSelected ? Mix(WOOD, INK_EDGE, 0.12f) : Mix(INK_PANEL, WOOD, 0.35f);
        canvas.Fill(tab, Mix(face, INK_EDGE, isSelected ? 0.2f : 0.05f),
                    isSelected ? Mix(INK_PANEL, WOOD, 0.3f) : Mix(INK_PANEL, {0, 0, 0}, 0.2f));
        canvas.Raise([&](Coord2f p) { return Ring(tab(p), 1.6f); },
                     isSelected ? INK_EDGE : Mix(INK_EDGE, INK_PANEL, 0.45f), 1.2f, 0.8f);
    };
}

// ---- Bars ----

// The image's columns left of the tip lie over the filled part, the others over the empty one.
void FillStrip(CCanvas& canvas, const Ink& ink, f32 tip, f32 glow) {
    const f32 height = canvas.Height();
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const f32 v = p.y / height;
        // With v from 0 at the top to 1 at the bottom, this peaks at 1 where v is 0.32, is 0.52 at
        // the top and about 0 at the bottom. Values above 0.5 give Light a positive amount, lower
        // ones a negative amount.
        const f32 round = 1 - std::fabs(v - 0.32f) * 1.5f;  // a rod with the light above its middle
        const Ink full = CCanvas::Light(ink, round > 0.5f ? (round - 0.5f) * 0.9f : (round - 0.5f) * 0.8f);
        const Ink empty = Mix(INK_PANEL, {0, 0, 0}, 0.5f - 0.3f * v);
        // Blends across one pixel at the tip instead of jumping: for tip 5, x 4.5 is full, 5 is
        // half and 5.5 is empty.
        const f32 isFull = std::clamp(tip - p.x + 0.5f, 0.0f, 1.0f);
        canvas.Blend(x, y, Mix(empty, full, isFull), 1);
        // The glow is the reach of the light in pixels and must not be 0, as it divides. With tip
        // 183 and glow 22, x 172 gets strength 0.5, but x 194 on the empty side only 0.5 * 0.35 =
        // 0.175. A glow of 0.01 leaves practically no light.
        const f32 distance = std::fabs(p.x - tip) / glow;
        canvas.Blend(x, y, INK_SUN.Alpha(0.75f), std::max(0.0f, 1 - distance) * (p.x <= tip + 0.5f ? 1 : 0.35f));
    });
}

ArtDraw StatFill(const Ink& ink) {
    return [=](CCanvas& canvas) { FillStrip(canvas, ink, 5, 1.6f); };
}
ArtDraw ActionFill(const Ink& ink) {
    return [=](CCanvas& canvas) {
        FillStrip(canvas, ink, 183, 22);
        canvas.Grain(0.05f, 5);
    };
}

ArtDraw BarEdge(const Ink& ink, f32 width = 1.8f) {  // around a bar, with nothing inside
    return [=](CCanvas& canvas) {
        const Rect box{0.5f, 0.5f, canvas.Width() - 0.5f, canvas.Height() - 0.5f, 3};
        canvas.Raise([&](Coord2f p) { return Ring(box(p), width); }, ink, 1.2f, 0.8f);
    };
}

// With caps that stand out at the ends.
ArtDraw WideBarEdge(bool hasLeft, bool hasRight) {
    return [=](CCanvas& canvas) {
        // A side without a cap is put far outside, at -20 or 52, so on 32 columns the bar runs out
        // of the picture there.
        const Rect bar{hasLeft ? 5.5f : -20.0f, 0.5f, hasRight ? 26.5f : 52.0f, 31.5f, 3};
        canvas.Raise([&](Coord2f p) { return Ring(bar(p), 1.8f); }, INK_EDGE, 1.2f, 0.8f);
        for (const f32 x : {4.5f, 27.5f}) {
            // The cap at 4.5 belongs to the left side, the one at 27.5 to the right. They span 1
            // to 8 and 24 to 31, and being painted after the ring they hide its ends at 5.5 and
            // 26.5.
            if (x < 16 ? !hasLeft : !hasRight) continue;
            const auto cap = [=](Coord2f p) { return Box(p, x - 3.5f, 2, x + 3.5f, 30, 3); };
            canvas.Raise(cap, INK_EDGE, 3, 0.8f);
        }
    };
}

ArtDraw BarGlow(const Ink& ink) {  // added to what is there
    return [=](CCanvas& canvas) {
        canvas.Glow([&](Coord2f p) { return Box(p, 9, 9, canvas.Width() - 9, canvas.Height() - 9, 5); }, ink, 8);
    };
}

void RateArrows(CCanvas& canvas) {  // down, up
    Arrow(canvas, {5, 8}, 4, {-1, 0}, Mix(INK_ROOF, INK_SUN, 0.25f));
    Arrow(canvas, {15, 8}, 4, {1, 0}, Mix(INK_GRASS, INK_SUN, 0.3f));
}

// ---- Lines and bands ----

ArtDraw Divider(const Ink& ink) {  // only its first row is used
    return [=](CCanvas& canvas) {
        canvas.Each([&](u32 x, u32 y, Coord2f p) {
            // This is 1 at the centre and 0 at both ends. Times 3 and capped at 1, the ink is full
            // over the middle two thirds and fades over the outer sixths: with width 96, from x 16
            // down to 0.
            const f32 middle = 1 - std::fabs(p.x / canvas.Width() - 0.5f) * 2;
            canvas.Blend(x, y, ink, std::min(middle * 3, 1.0f));
        });
    };
}

void HeavyDivider(CCanvas& canvas) {
    canvas.Raise([](Coord2f p) { return Box(p, 2, 6.5f, 30, 9.5f, 1.5f); }, INK_EDGE, 1.5f, 0.8f);
    // The diamonds reach from 0.2 to 5.4 and from 26.6 to 31.8, so they cover the line's ends at 2
    // and 30.
    for (const f32 x : {2.8f, 29.2f})
        canvas.Raise(
            [=](Coord2f p) {
                return Polygon(p, {{x, 4}, {x + 2.6f, 8}, {x, 12}, {x - 2.6f, 8}});
            },
            INK_EDGE, 2, 0.8f);
}

// Behind a headline: dark in the middle, gone at the ends.
ArtDraw Band(f32 fill) {
    return [=](CCanvas& canvas) {
        canvas.Each([&](u32 x, u32 y, Coord2f p) {
            const f32 side = std::clamp((1 - std::fabs(p.x / canvas.Width() - 0.5f) * 2) * 3, 0.0f, 1.0f);
            // The distance to the nearer of the top and bottom edges. The board begins 1 pixel in
            // and is full at 2; the line is full from 1.4 to 2.6 and gone at 0.4 and 3.6. The fill
            // weakens only the board, not the lines.
            const f32 edge = std::min(p.y, canvas.Height() - p.y);
            canvas.Blend(x, y, BOARD, fill * side * std::clamp(edge - 1, 0.0f, 1.0f));
            canvas.Blend(x, y, INK_EDGE, side * std::clamp(1.6f - std::fabs(edge - 2), 0.0f, 1.0f));
        });
    };
}

void ToggleButtons(CCanvas& canvas) {  // normal, chosen, disabled
    for (u32 cell = 0; cell < 3; ++cell) {
        const f32 x = cell % 2 ? 32.0f : 0.0f, y = cell / 2 ? 16.0f : 0.0f;
        const auto bubble = [=](Coord2f p) {  // of speech: it also stands for talking to somebody
            // Moves the point into its cell, so one bubble serves all three: cell 1 starts at (32,
            // 0), cell 2 at (0, 16).
            const Coord2f q{p.x - x, p.y - y};
            return std::min(Box(q, 3, 0.5f, 29, 12, 5), Polygon(q, {{9, 10}, {16, 10}, {7, 15.8f}}));
        };
        canvas.Raise(bubble, cell == 1 ? Mix(INK_EDGE, INK_SUN, 0.35f) : cell ? GRAY : INK_EDGE, 2.5f, 0.6f);
        for (const f32 dot : {10.5f, 16.0f, 21.5f})
            canvas.Fill([=](Coord2f p) { return Circle(p, x + dot, y + 6.2f, 1.6f); }, INK_PANEL);
    }
}

// A small window that points to what it is about.
void Callout(CCanvas& canvas) {
    const Rect box{1.5f, 4, 30.5f, 30, 3};
    // The pointer's base at y 5 lies inside the box, whose top is at 4. So std::min gives one
    // outline, and the ring draws no line between the two.
    const auto shape = [&](Coord2f p) { return std::min(box(p), Polygon(p, {{5, 5}, {8.5f, 0.8f}, {10, 5}})); };
    canvas.Shadow(shape, 1.5f, 0.6f);
    canvas.Fill(shape, BOARD.Alpha(0.95f));
    canvas.Raise([&](Coord2f p) { return Ring(shape(p), 1.4f); }, INK_EDGE, 1, 0.7f);
}

}  // namespace

// Each call pairs one or more file numbers with a drawing; numbers in one list share it. States of
// the same button, such as UP, DOWN and DISABLED, are given the same face and margin, so a change
// to one has to be made to its siblings.
void ArtAddControls() {
    // Windows
    ArtAdd({134710}, Window);
    ArtAdd({134712}, WindowBody(GRIP_NONE));
    ArtAdd({293020}, WindowBody(GRIP_WIDTH));
    ArtAdd({293021}, WindowBody(GRIP_HEIGHT));
    ArtAdd({134711}, WindowBody(GRIP_BOTH));
    ArtAdd({158484}, WindowBody(GRIP_BOTH, true));
    ArtAdd({134731}, TitleStrip);
    ArtAdd({134733}, WindowButtons);
    ArtAdd({143762}, TitleButtons);
    ArtAdd({143005}, Panel(BOARD.Alpha(0.94f), INK_EDGE));
    ArtAdd({284000}, Panel(BOARD.Alpha(0.7f), INK_EDGE));
    ArtAdd({151817}, Panel(BOARD.Alpha(0.94f), INK_EDGE, 2, 6, 2));
    ArtAdd({151819}, Panel(Mix(INK_PANEL, INK_ROOF, 0.35f).Alpha(0.95f), Mix(INK_ROOF, INK_SUN, 0.3f), 2, 6, 2));
    ArtAdd({344369}, Panel(Mix(INK_PANEL, INK_WATER, 0.45f).Alpha(0.95f), Mix(INK_SKY, INK_EDGE, 0.4f), 2, 6, 2));
    ArtAdd({151818, 151820}, [](CCanvas& canvas) {
        Knob(canvas, 8, 7.5f, 6, SIGN_CLOSE, UP, false);
        Knob(canvas, 24, 7.5f, 6, SIGN_CLOSE, UP, true);
    });

    // Panels
    ArtAdd({134698}, Hollow(SUNK.Alpha(0.6f), FAINT_EDGE));
    ArtAdd({134696}, Panel(Mix(INK_PANEL, WOOD, 0.6f).Alpha(0.8f), FAINT_EDGE, 1, 3, 0));
    ArtAdd({134697}, Panel(BOARD.Alpha(0.96f), INK_EDGE, 1, 3, 0));
    ArtAdd({191395}, Hollow(Mix(INK_PANEL, INK_WATER, 0.3f).Alpha(0.7f), FAINT_EDGE));
    ArtAdd({144524}, BarEdge(INK_EDGE, 1.4f));
    ArtAdd({156340}, BarGlow(Mix(INK_EDGE, INK_PANEL, 0.5f)));
    ArtAdd({134720}, Panel(Mix(INK_PANEL, WOOD, 0.25f).Alpha(0.8f), INK_EDGE, 1.5f, 3, 0));
    ArtAdd({134721}, Tab(true));
    ArtAdd({134722}, Tab(false));
    ArtAdd({142998}, Callout);
    ArtAdd({164437}, Window);

    // Buttons
    ArtAdd({134705}, Button(WOOD, UP));
    ArtAdd({134704}, Button(WOOD, DOWN));
    ArtAdd({134703}, Button(WOOD, DISABLED));
    ArtAdd({134702}, Button(Mix(WOOD, INK_EDGE, 0.35f), UP));
    ArtAdd({195338}, Button(Mix(WOOD, INK_EDGE, 0.35f), DOWN));
    ArtAdd({382135}, Button(Mix(INK_PANEL, INK_ROOF, 0.7f), UP));
    ArtAdd({382137}, Button(Mix(INK_PANEL, INK_ROOF, 0.7f), DOWN));
    ArtAdd({134709}, Button(WOOD, UP, 1));
    ArtAdd({134708}, Button(WOOD, DOWN, 1));
    ArtAdd({134707}, Button(WOOD, DISABLED, 1));
    ArtAdd({134700, 152636, 152639}, HoverLight);
    ArtAdd({134699}, CheckBoxes);
    ArtAdd({193142}, ExpandButtons);
    ArtAdd({151338}, ToggleButtons);

    // Lists and fields
    ArtAdd({134713}, DropList(WOOD, INK_EDGE, false));
    ArtAdd({134715}, DropList(Mix(INK_PANEL, WOOD, 0.4f), INK_EDGE, true));
    ArtAdd({300838}, DropList(GRAY.Alpha(0.75f), Mix(INK_EDGE, GRAY, 0.65f), false));
    ArtAdd({134714}, Panel(BOARD.Alpha(0.97f), INK_EDGE, 1, 2, 1));
    ArtAdd({134716}, Hollow(SUNK, FAINT_EDGE));
    ArtAdd({134717}, Hollow(SUNK, Mix(INK_EDGE, INK_TEXT, 0.5f)));
    ArtAdd({108147}, Bullets);
    ArtAdd({122679}, Highlight(0.45f, 0.08f));
    ArtAdd({122681}, Highlight(0.7f, 0.16f));
    ArtAdd({122683}, Highlight(1, 0.24f));

    // Scroll bars and sliders
    ArtAdd({134725}, ScrollTrack(false));
    ArtAdd({134726}, ScrollTrack(true));
    ArtAdd({134727}, ScrollThumb(false));
    ArtAdd({134728}, ScrollThumb(true));
    ArtAdd({134723}, ScrollArrows(false));
    ArtAdd({134724}, ScrollArrows(true));
    ArtAdd({134729}, SliderTrack(INK_EDGE));
    ArtAdd({205451}, SliderTrack(Mix(INK_EDGE, GRAY, 0.65f)));
    ArtAdd({134730}, SliderThumb(INK_EDGE));
    ArtAdd({205452}, SliderThumb(GRAY));
    ArtAdd({408502}, HeightRibbon);
    ArtAdd({408503}, HeightScale);

    // Bars
    const Ink stats[] = {
        Mix(INK_ROOF, {1, 0.55f, 0.55f}, 0.6f),    // health that bleeds
        Mix(INK_SHADE, {0.7f, 0.1f, 0.6f}, 0.5f),  // that is drained
        INK_ROCK,                                  // of somebody who is away
        Mix(INK_WATER, {0.15f, 0.5f, 1}, 0.55f),   // energy
        Mix(INK_GRASS, INK_DRY_GRASS, 0.3f),       // experience
        Mix(INK_ROOF, {1, 0, 0}, 0.35f),           // health
        INK_EDGE,                                  // attributes and titles
    };
    // The seven inks get consecutive numbers, 205426 to 205432, so their order in the array
    // decides which bar they colour. An eighth entry would run into 205433, which is added
    // separately below.
    u32 fileId = 205426;
    for (const Ink& ink : stats)
        ArtAdd({fileId++}, StatFill(ink));
    ArtAdd({205433}, [](CCanvas& canvas) {  // lies over the others, and shades what can't be reached now
        // This distance is negative right of x 5, so it fills everything from there on, starting
        // at the tip that StatFill uses.
        canvas.Fill([](Coord2f p) { return 5 - p.x; }, Mix(INK_PANEL, INK_ROCK, 0.2f).Alpha(0.4f));
    });
    ArtAdd({205434}, StatFill(INK_LEAVES));  // poisoned
    ArtAdd({205436}, StatFill(INK_SHADE));
    ArtAdd({205435}, StatFill(Mix(INK_ROOF, {1, 0, 0}, 0.25f)));
    ArtAdd({205419}, ActionFill(INK_ROOF));
    ArtAdd({205420}, ActionFill(INK_WATER));
    ArtAdd({205421}, ActionFill(INK_GRASS));
    ArtAdd({205422}, ActionFill(Mix(INK_EDGE, INK_WOOD, 0.55f)));
    ArtAdd({198581}, [](CCanvas& canvas) { FillStrip(canvas, {0.8f, 0.8f, 0.8f}, 6, 0.01f); });
    ArtAdd({198582},
           [](CCanvas& canvas) { canvas.Glow([](Coord2f p) { return Box(p, 5, -9, 6.5f, 25); }, INK_TEXT, 2.5f); });
    ArtAdd({198583}, BarEdge({0.8f, 0.8f, 0.8f}));
    ArtAdd({205438}, BarEdge(INK_EDGE));
    ArtAdd({205439}, BarEdge(INK_TEXT));
    ArtAdd({205440}, BarEdge(INK_ROOF));
    ArtAdd({205441}, BarEdge(Mix(INK_ROOF, INK_TEXT, 0.5f)));
    ArtAdd({205424}, BarEdge(INK_EDGE, 2.4f));
    ArtAdd({205425}, BarGlow(INK_SUN));
    ArtAdd({205423}, BarGlow(Mix(INK_ROOF, INK_SUN, 0.4f)));
    ArtAdd({205437}, WideBarEdge(true, true));
    ArtAdd({382133}, WideBarEdge(true, false));
    ArtAdd({382134}, WideBarEdge(false, true));
    ArtAdd({31522}, RateArrows);

    // Lines and bands
    ArtAdd({143760, 329728}, Divider(FAINT_EDGE));
    ArtAdd({294789}, HeavyDivider);
    ArtAdd({164426}, Band(1));
    ArtAdd({164469}, Band(0.8f));
    ArtAdd({134732}, TitleStrip);
}
