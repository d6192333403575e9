/*
 * Paints key caps, gamepad buttons, message signs, cursors and marks, largely by placing numbered
 * motifs and text on shapes. Sheets walk their cells with a running index: the remainder gives the
 * column, the quotient the row. Cursor shapes go through one helper for shadow, outline and
 * relief, and the soft marks are functions of strength over points from -1 to 1. ArtAddIcons binds
 * the drawings to file numbers, with AddCursors and AddMarks handling their own groups.
 * ArtDrawSheet isn't bound to a number; it fills the canvas it is given with buttons.
 */
#include "Pack/Art/Art.h"

namespace {

constexpr Ink TILE = Mix(INK_PANEL, INK_WOOD, 0.3f);

// A single motif, with nothing behind it.
ArtDraw Icon(u32 motif, const Ink& ink = INK_TEXT) {
    return [=](CCanvas& canvas) {
        // Centred, at 0.8 of the shorter side, so a motif also fits a picture that isn't square:
        // 64 by 32 gives a size of 25.6.
        MotifDraw(canvas, motif, {canvas.Width() / 2, canvas.Height() / 2},
                  std::min(canvas.Width(), canvas.Height()) * 0.8f, ink);
    };
}

// ---- Keys and buttons of the gamepad ----

void KeyCap(CCanvas& canvas, f32 x, f32 y, f32 size, const std::u16string& label) {
    // Confines the cap and its shadow to their own cell, so that they don't touch the neighbours
    // on the sheet.
    canvas.Clip(x, y, x + size, y + size);
    const auto cap = [=](Coord2f p) { return Box(p, x + 1.5f, y + 1.5f, x + size - 1.5f, y + size - 2.5f, 4); };
    canvas.Shadow(cap, 1.5f, 0.6f);
    canvas.Raise(cap, Mix(INK_PANEL, INK_ROCK, 0.3f), 3, 0.6f);
    canvas.Raise([&](Coord2f p) { return Ring(cap(p), 1.1f); }, INK_EDGE, 1, 0.5f);
    // Labels of three characters, F10 to F12, get smaller letters: about 10 instead of 14 in a
    // cell of 24.
    canvas.Text(label.c_str(), {x + size / 2, y + size / 2}, label.size() > 2 ? size * 0.42f : size * 0.58f, INK_TEXT);
}

void KeyLabels(CCanvas& canvas) {  // 1 to 9, 0, F1 to F12
    for (u32 i = 0; i < 22; ++i) {
        // The remainder puts 0 after 9. From 10 on the label is replaced: 10 gives F1, 18 gives
        // F9, 19 gives F10 and 21 gives F12. Keep the braces, which list characters; two
        // characters in parentheses would be taken as a count and a character.
        std::u16string label{static_cast<char16_t>(u'0' + (i + 1) % 10)};
        if (i >= 10)
            label = i < 19 ? std::u16string{u'F', static_cast<char16_t>(u'1' + i - 10)}
                           : std::u16string{u'F', u'1', static_cast<char16_t>(u'0' + i - 19)};
        KeyCap(canvas, static_cast<f32>(i % 5 * 24), static_cast<f32>(i / 5 * 24), 24, label);
    }
}

void PadButtons(CCanvas& canvas) {  // in the order of their numbers; the last is for one that nobody knows
    static constexpr const char16_t* LABELS[] = {u"A",  u"B",  u"X",  u"Y",  u"",  u"",
                                                 u"LB", u"RB", u"LT", u"RT", u"L", u"R"};
    const Ink faces[] = {INK_LEAVES, INK_ROOF, INK_WATER, INK_DRY_GRASS};
    for (u32 i = 0; i < 32; ++i) {
        // Numbers 16 to 30 stay blank. 31 lands in column 3 of row 7, with its centre at (224,
        // 480).
        if (i >= 16 && i < 31) continue;
        const f32 x = static_cast<f32>(i % 4 * 64) + 32, y = static_cast<f32>(i / 4 * 64) + 32;
        const bool isWide = i >= 6 && i < 10;
        canvas.Clip(x - 32, y - 32, x + 32, y + 32);
        const auto knob = [=](Coord2f p) {
            return isWide ? Box(p, x - 27, y - 17, x + 27, y + 17, 12) : Circle(p, x, y, 25);
        };
        canvas.Shadow(knob, 3, 0.6f);
        canvas.Raise(knob, i < 4 ? Mix(INK_PANEL, faces[i], 0.75f) : Mix(INK_PANEL, INK_ROCK, 0.3f), 8, 0.5f);
        canvas.Raise([&](Coord2f p) { return Ring(knob(p), 2.5f); }, INK_EDGE, 2, 0.7f);
        // The order of these tests matters: i < 12 guards the index into LABELS, and the empty
        // labels 4 and 5 fall through to motifs. 12 to 15 take theirs from the array, so 12 gets
        // motif 3, and only 31 is left for the question mark.
        if (i < 12 && *LABELS[i])
            canvas.Text(LABELS[i], {x, y}, isWide ? 26 : 34, INK_TEXT);
        else if (i == 4 || i == 5)
            MotifDraw(canvas, i == 4 ? 0 : 1, {x, y}, 30, INK_TEXT);
        else if (i < 16)
            MotifDraw(canvas, std::array{3u, 1u, 2u, 0u}[i - 12], {x, y}, 34, INK_TEXT);
        else
            canvas.Text(u"?", {x, y}, 34, INK_TEXT);
    }
}

void InputMethods(CCanvas& canvas) {  // what is typed now: the language, or the kind of letters
    for (u32 i = 0; i < 24; ++i) {
        const f32 x = static_cast<f32>(i % 7 * 17), y = static_cast<f32>(i / 7 * 17);
        // Five letters repeat over the 24 cells, so cell 23 shows S. The 0 ends the string.
        const char16_t label[] = {static_cast<char16_t>(u"AKTSJ"[i % 5]), 0};
        canvas.Fill([=](Coord2f p) { return Box(p, x + 1, y + 1, x + 16, y + 16, 2); }, TILE);
        canvas.Text(label, {x + 8.5f, y + 8.5f}, 13, INK_TEXT);
    }
}

void Digits(CCanvas& canvas) {
    for (u32 i = 0; i < 10; ++i) {
        const char16_t digit[] = {static_cast<char16_t>(u'0' + i), 0};
        const Coord2f middle{static_cast<f32>(i % 6 * 20) + 10, static_cast<f32>(i / 6 * 20) + 10};
        // The dark copy, 1 pixel to the right and down, has to come first so that the digit lies
        // on top of it.
        canvas.Text(digit, {middle.x + 1, middle.y + 1}, 18, {0, 0, 0, 0.8f});
        canvas.Text(digit, middle, 18, INK_TEXT);
    }
    // This is cell 11, column 5 of row 1; the digits end with cell 9.
    MotifDraw(canvas, 16, {110, 30}, 14, INK_SKY);  // marks the weapons of a set
}

void MessageIcons(CCanvas& canvas) {  // something went wrong, is to be decided, is to be known
    static constexpr const char16_t* SIGNS[] = {u"!", u"?", u"i"};
    const Ink inks[] = {INK_ROOF, INK_EDGE, INK_WATER};
    for (u32 i = 0; i < 3; ++i) {
        const f32 x = static_cast<f32>(i) * 64 + 32;
        const auto seal = [=](Coord2f p) {
            // Subtracting 4 swells the triangle and softens its corners. Its sign is placed at y
            // 36, not 32, closer to the wide part.
            return i == 0 ? Polygon(p, {{x, 10}, {x + 24, 52}, {x - 24, 52}}) - 4 : Circle(p, x, 32, 26);
        };
        canvas.Shadow(seal, 4, 0.6f);
        canvas.Raise(seal, Mix(INK_PANEL, inks[i], 0.75f), 9, 0.5f);
        canvas.Raise([&](Coord2f p) { return Ring(seal(p), 2.6f); }, INK_EDGE, 2, 0.8f);
        canvas.Text(SIGNS[i], {x, i == 0 ? 36.0f : 32.0f}, i == 0 ? 38 : 44, INK_TEXT,
                    PACK_FONTS "LinLibertine_RB.otf");
    }
}

void Connection(CCanvas& canvas) {  // good, slow, bad: as many bars as are left of it
    const Ink inks[] = {Mix(INK_GRASS, INK_SUN, 0.3f), Mix(INK_FIRE, INK_SUN, 0.4f), Mix(INK_ROOF, INK_FIRE, 0.5f)};
    for (u32 quality = 0; quality < 3; ++quality)
        for (u32 i = 0; i < 3; ++i) {
            // Bars of a cell start at x 1, 6 and 11 and reach up to y 10, 6 and 2. Those with i +
            // quality < 3 are coloured: three, two, then one. Each dark backing begins where the
            // bar before it ends, so it doesn't cover that bar.
            const f32 x = static_cast<f32>(quality * 16 + i * 5) + 1, top = 10 - static_cast<f32>(i) * 4;
            canvas.Fill([=](Coord2f p) { return Box(p, x - 1, top - 1, x + 5, 16); }, INK_PANEL.Alpha(PANEL_ALPHA));
            canvas.Fill([=](Coord2f p) { return Box(p, x, top, x + 4, 15); },
                        i + quality < 3 ? inks[quality] : Mix(INK_PANEL, INK_ROCK, 0.35f));
        }
}

void TargetButtons(CCanvas& canvas) {  // the foe before, the nearest one, the next
    // The value both places the button, at x 32, 96 or 160, and mirrors its arrow. The middle one
    // is exactly 0, so it can serve as the condition that picks the rings.
    for (const f32 way : {-1.0f, 0.0f, 1.0f}) {
        const f32 x = 96 + way * 64;
        const auto disc = [=](Coord2f p) { return Circle(p, x, 32, 22); };
        const auto sign = [=](Coord2f p) {
            if (way) return Polygon(p, {{x + way * 12, 32}, {x - way * 7, 21}, {x - way * 7, 43}});
            return std::min(Ring(Circle(p, x, 32, 13), 3), Circle(p, x, 32, 4));
        };
        canvas.Raise(disc, Mix(INK_PANEL, INK_WOOD, 0.6f), 5, 0.5f);
        canvas.Raise([&](Coord2f p) { return Ring(disc(p), 2); }, INK_EDGE, 1.5f, 0.8f);
        canvas.Fill(sign, INK_TEXT);
    }
}

void CreationSteps(CCanvas& canvas) {  // in cells of 32: done, and below it a step itself
    MotifDraw(canvas, 4, {48, 16}, 16, Mix(INK_LEAVES, INK_TEXT, 0.5f));
    const auto seal = [](Coord2f p) { return Circle(p, 16, 48, 11); };
    canvas.Shadow(seal, 3, 0.5f);
    canvas.Raise(seal, Mix(INK_PANEL, INK_WOOD, 0.6f), 5, 0.5f);
    canvas.Raise([&](Coord2f p) { return Ring(seal(p), 1.6f); }, INK_EDGE, 1.5f, 0.8f);
}

void Swatches(CCanvas& canvas) {  // cells of 32: a frame, the same lit, and what takes a colour
    // Returns a function that holds its own copy of x. Offsets 0 and 64 are the first and third
    // cells; the second stays empty.
    const auto ring = [](f32 x) { return [x](Coord2f p) { return Ring(Box(p, x + 1, 1, x + 31, 31, 5), 3.5f); }; };
    canvas.Raise(ring(0), INK_WOOD, 2, 0.8f);
    canvas.Raise(ring(64), INK_EDGE, 2, 0.9f);
    canvas.Raise([](Coord2f p) { return Box(p, 99, 3, 125, 29, 4); }, {0.9f, 0.9f, 0.9f}, 4, 0.25f);
}

void Mouse(CCanvas& canvas) {  // its right button and its wheel
    const auto body = [](Coord2f p) { return Box(p, 8, 20, 56, 108, 23); };
    canvas.Shadow(body, 4, 0.5f);
    canvas.Raise(body, Mix(INK_PANEL, INK_ROCK, 0.7f), 9, 0.5f);
    // Here std::max keeps what two shapes have in common: the body shrunk by 3 and a box at its
    // upper right. The lit button thus follows the curve of the body.
    canvas.Fill([&](Coord2f p) { return std::max(body(p) + 3, Box(p, 34, 0, 70, 58)); }, INK_EDGE.Alpha(0.8f));
    canvas.Fill([](Coord2f p) { return Box(p, 8, 58, 56, 60); }, INK_PANEL);
    canvas.Fill([](Coord2f p) { return Box(p, 31, 22, 33, 58); }, INK_PANEL);
    canvas.Raise([](Coord2f p) { return Box(p, 27, 32, 37, 52, 5); }, INK_EDGE, 3, 0.7f);
}

// ---- Cursors ----

template <class S>
void Cursor(CCanvas& canvas, const S& shape, const Ink& ink) {
    canvas.Shadow(shape, 1.8f, 0.6f);
    // The shape grown by 1 is painted dark first; the relief then covers all but a thin rim, which
    // sets the cursor off from a bright ground.
    canvas.Fill([&](Coord2f p) { return shape(p) - 1; }, Mix(INK_PANEL, {0, 0, 0}, 0.5f));
    canvas.Raise(shape, ink, 2.5f, 0.5f);
}

f32 ArrowShape(Coord2f p) {
    return std::min(Polygon(p, {{1.5f, 1.5f}, {1.5f, 20}, {5.6f, 16.3f}, {15, 15}}),
                    Stroke(p, {7, 14}, {11, 22}, 3.4f));
}

f32 HandShape(Coord2f p) {  // points at (8, 0)
    f32 hand = Box(p, 6, 12, 19, 24, 4);
    hand = std::min(hand, Stroke(p, {8.2f, 2.8f}, {8.2f, 15}, 3.6f));
    hand = std::min(hand, Stroke(p, {12, 11}, {12, 15}, 3.6f));
    hand = std::min(hand, Stroke(p, {15.2f, 12}, {15.2f, 16}, 3.4f));
    return std::min(hand, Stroke(p, {3.5f, 13.5f}, {7.5f, 19}, 3.4f));
}

f32 TwoWayShape(Coord2f p, f32 x, f32 y) {  // around the middle, along a direction of length 1
    // Turns the point about (16, 16), so that q.x runs along the direction and q.y across it. Any
    // length but 1 would scale the cursor. For direction (0, 1) the point (16, 28) becomes (12,
    // 0), the tip.
    const Coord2f q{(p.x - 16) * x + (p.y - 16) * y, (p.y - 16) * x - (p.x - 16) * y};
    // Folding q.x lets one arrowhead appear at both ends. The shaft starts at -1, so the fold lies
    // inside it and leaves no seam.
    const Coord2f half{std::fabs(q.x), q.y};
    return std::min(Polygon(half, {{12, 0}, {6, -5.5f}, {6, 5.5f}}), Box(half, -1, -1.6f, 7, 1.6f));
}

ArtDraw CursorSign(u32 motif, const Ink& ink = INK_TEXT) {  // beside the arrow that it is laid over
    return [=](CCanvas& canvas) { MotifDraw(canvas, motif, {22, 22}, 18, ink); };
}

ArtDraw ArrowCursor(i32 motif, const Ink& ink = INK_TEXT) {  // with a sign
    return [=](CCanvas& canvas) {
        Cursor(canvas, ArrowShape, ink);
        // A negative motif means no sign, which is why the parameter is signed. The sign's drawing
        // is made and run at once on the same canvas.
        if (motif >= 0) CursorSign(static_cast<u32>(motif), ink)(canvas);
    };
}

ArtDraw SizeCursor(f32 x, f32 y) {
    return [=](CCanvas& canvas) {
        Cursor(
            canvas, [=](Coord2f p) { return TwoWayShape(p, x, y); }, INK_TEXT);
    };
}

ArtDraw Magnifier(bool isLarger) {
    return [=](CCanvas& canvas) {
        Cursor(
            canvas,
            [](Coord2f p) {
                return std::min(Ring(Circle(p, 11, 11, 9.5f), 2.6f), Stroke(p, {18, 18}, {27, 27}, 4));
            },
            INK_EDGE);
        MotifDraw(canvas, isLarger ? 6 : 7, {11, 11}, 10, INK_TEXT);
    };
}

void AddCursors() {
    // The root of one half, which gives the diagonals the length 1 that TwoWayShape needs. As y
    // grows downward, (HALF, -HALF) runs from the lower left to the upper right.
    constexpr f32 HALF = 0.70710678f;
    ArtAdd({8957}, ArrowCursor(-1));
    ArtAdd({134682}, [](CCanvas& canvas) { Cursor(canvas, HandShape, INK_TEXT); });
    ArtAdd({134688}, SizeCursor(1, 0));
    ArtAdd({134690}, SizeCursor(0, 1));
    ArtAdd({134692}, SizeCursor(HALF, -HALF));
    ArtAdd({134694}, SizeCursor(HALF, HALF));
    ArtAdd({134684, 89821}, [](CCanvas& canvas) {  // takes hold of things
        Cursor(
            canvas,
            [](Coord2f p) {
                // Stretching y before the lookup squeezes the hand: its bottom edge, at 24 in
                // HandShape, lands at (24 - 1) / 1.15 = 20.
                return HandShape({p.x, p.y * 1.15f + 1});
            },
            INK_TEXT);
    });
    ArtAdd({9075}, ArrowCursor(17));                                 // acts on what is there
    ArtAdd({9077}, ArrowCursor(16, Mix(INK_ROOF, INK_SUN, 0.45f)));  // attacks it
    ArtAdd({9085}, ArrowCursor(-1));                                 // uses something, whose sign is laid over it
    ArtAdd({9079}, CursorSign(12, {0.85f, 0.25f, 0.2f}));            // a dye, which turns the red into its colour
    ArtAdd({152353}, CursorSign(19));
    ArtAdd({36880}, ArrowCursor(32));
    ArtAdd({111825}, ArrowCursor(23));
    ArtAdd({265534}, ArrowCursor(34));
    ArtAdd({265536}, ArrowCursor(33, Mix(INK_GRASS, INK_TEXT, 0.55f)));  // in the colours of the flags
    ArtAdd({265538}, ArrowCursor(33, INK_FIRE));
    ArtAdd({265540}, ArrowCursor(33, INK_SKY));
    ArtAdd({265542}, ArrowCursor(33));
    ArtAdd({52793}, Magnifier(true));
    ArtAdd({52795}, Magnifier(false));
    ArtAdd({89820}, [](CCanvas& canvas) {  // over another cursor: not here
        Cursor(
            canvas,
            [](Coord2f p) {
                return std::min(Ring(Circle(p, 22, 22, 8.5f), 2.8f), Stroke(p, {17, 17}, {27, 27}, 2.6f));
            },
            Mix(INK_ROOF, INK_SUN, 0.3f));
    });
    ArtAdd({105896}, [](CCanvas& canvas) {  // that of the gamepad
        const auto ring = [](Coord2f p) { return Ring(Circle(p, 32, 32, 27), 4); };
        canvas.Shadow(ring, 3, 0.6f);
        canvas.Raise(ring, INK_TEXT, 2.5f, 0.6f);
        canvas.Fill([](Coord2f p) { return Circle(p, 32, 32, 3); }, INK_TEXT);
    });
}

// ---- Marks on the ground and in the air ----

// Four rows for bars over creatures: the frame, the frame of a target, what is filled and what is empty.
void HealthBar(CCanvas& canvas) {
    constexpr f32 ROW = 32;
    // A row takes 32 pixels with 2 left free at each side, so row 2 fills y 66 to 94. The inner
    // function copies row and inset, which are gone once bar returns.
    const auto bar = [](f32 row, f32 inset) {
        return [=](Coord2f p) {
            return Box(p, 2 + inset, ROW * row + 2 + inset, 254 - inset, ROW * (row + 1) - 2 - inset);
        };
    };
    for (const f32 row : {0.0f, 1.0f}) {
        const auto edge = bar(row, 0);
        canvas.Fill([&](Coord2f p) { return Ring(edge(p), 4); }, row > 0 ? INK_SUN : Ink{0, 0, 0}.Alpha(0.8f));
    }
    canvas.Fill(bar(2, 0), {1, 1, 1});
    // Shades the lower part of the white bar, y 82 to 94, and so has to come after it.
    canvas.Fill([&](Coord2f p) { return Box(p, 2, ROW * 2 + 18, 254, ROW * 3 - 2); }, Ink{0, 0, 0}.Alpha(0.25f));
    canvas.Fill(bar(3, 0), Ink{0, 0, 0}.Alpha(0.6f));
}

template <class F>
ArtDraw Light(const F& strength, const Ink& ink = {1, 1, 1}) {  // strength of a point, from -1 to 1 each way
    // Copies strength and ink, so the drawing doesn't depend on the arguments it was made from.
    return [=](CCanvas& canvas) {
        canvas.Each([&](u32 x, u32 y, Coord2f p) {
            // Maps the picture to -1 to 1 each way: with width 128, x 96 becomes 0.5. Circles turn
            // into ellipses on a picture that isn't square.
            canvas.Blend(x, y, ink, strength(Coord2f{p.x / canvas.Width() * 2 - 1, p.y / canvas.Height() * 2 - 1}));
        });
    };
}

f32 Soft(f32 distance) {  // 1 in the middle, 0 at distance 1
    // The curve is flat at both ends: distance 0.25 gives 0.84 and 0.5 gives 0.5. The clamp turns
    // anything below 0 into full strength and anything beyond 1 into none, so callers can shift
    // and scale distances freely.
    const f32 part = std::clamp(1 - distance, 0.0f, 1.0f);
    return part * part * (3 - 2 * part);
}

f32 Foot(Coord2f p) {
    // Two soft spots, a larger one around y -0.25 and a smaller one around 0.6; higher factors
    // make a spot narrower. With std::max their overlap doesn't add up.
    return std::max(Soft(Length({p.x * 2.6f, (p.y + 0.25f) * 1.9f})), Soft(Length({p.x * 3.2f, (p.y - 0.6f) * 3.2f})));
}

// Who may play, and why: the reasons at the left, the age in the last third.
void Rating(CCanvas& canvas) {
    constexpr u32 REASONS[] = {16, 17, 33};
    const auto sign = [](Coord2f p) { return Box(p, 174, 6, 252, 122, 8); };
    canvas.Fill(sign, Mix(INK_SUN, INK_EDGE, 0.3f));
    canvas.Raise([&](Coord2f p) { return Ring(sign(p), 4); }, INK_PANEL, 2, 0.4f);
    canvas.RaiseText(u"12", {212, 64}, 46, INK_PANEL, PACK_FONTS "LinBiolinum_RB.otf");
    // Centres lie at 29, 83 and 137, left of the sign that starts at 174.
    for (f32 x = 29; const u32 motif : REASONS) {
        MotifDraw(canvas, motif, {x, 64}, 44, INK_TEXT);
        x += 54;
    }
}

void AddMarks() {
    ArtAdd({9087}, [](CCanvas& canvas) {  // how much light it takes away
        // Black everywhere, then white over it: full up to length 0.375, where 1.6 * 0.375 - 0.6
        // is 0, and gone at length 1.
        Light([](Coord2f) { return 1; }, {0, 0, 0})(canvas);
        Light([](Coord2f p) { return Soft(Length(p) * 1.6f - 0.6f); })(canvas);
    });
    ArtAdd({9089}, Light([](Coord2f p) { return Soft(std::fabs(Length(p) - 0.8f) * 7); }));
    ArtAdd({9091}, Light([](Coord2f p) {
               // The angle times 8 makes sixteen equal sectors, in turn at full strength and at a
               // tenth. The ring peaks at radius 0.8 and fades out within 1 / 7 on each side.
               return Soft(std::fabs(Length(p) - 0.8f) * 7) * (std::sin(std::atan2(p.y, p.x) * 8) > 0 ? 1 : 0.1f);
           }));
    // Four feet in two kinds of ground. What is grey leaves the ground as it is.
    ArtAdd({87548, 191423}, [](CCanvas& canvas) {
        Light([](Coord2f) { return 1; }, {0.5f, 0.5f, 0.5f})(canvas);
        Light(
            [](Coord2f p) {
                // Cuts the picture into four columns and two rows, then maps each cell back to -1
                // to 1. The point (-0.25, 0.5) falls into column 1 of row 1 and becomes (0, 0),
                // the middle of that cell.
                const f32 column = std::floor((p.x + 1) * 2), row = std::floor(p.y + 1);
                const Coord2f foot = {(p.x + 1) * 4 - column * 2 - 1, (p.y + 1) * 2 - row * 2 - 1};
                const f32 worn = 0.85f + 0.15f * std::sin(column * 2 + foot.y * 5);
                // Prints in the lower row are half as dark, and worn varies between 0.7 and 1
                // along the foot. Scaling foot.x by 0.6 widens the print.
                return (row > 0 ? 0.3f : 0.6f) * worn * Foot({foot.x * 0.6f, foot.y});
            },
            {0, 0, 0})(canvas);
    });
    ArtAdd({49225}, Light([](Coord2f p) { return Soft(std::fabs(Length(p) - 0.75f) * 5); }));
    // A disc with a narrow soft rim: full up to about 0.77 and gone from 0.85 on.
    const ArtDraw dot = Light([](Coord2f p) { return std::clamp((0.85f - Length(p)) * 12, 0.0f, 1.0f); });
    ArtAdd({66630}, dot);
    ArtAdd({50468, 191421},
           Light([](Coord2f p) { return Soft(std::fabs(Length(p) - 0.7f) * 6) + 0.3f * Soft(Length(p)); }, INK_SUN));
    ArtAdd({9192, 85014},
           Light([](Coord2f p) { return Soft(std::fabs(p.y)) * (0.6f + 0.4f * Noise(p.x * 5, p.y * 14, 3)); }));
    ArtAdd({164397}, Light(
                         [](Coord2f p) {  // goes on beyond its edges
                             // The last arguments, 8 and 16, equal the spans that the coordinates
                             // cross, -4 to 4 and -8 to 8. Change a factor and its span together,
                             // or the edges may no longer meet.
                             const f32 noise =
                                 Noise(p.x * 4, p.y * 4, 9, 8) * 0.6f + Noise(p.x * 8, p.y * 8, 10, 16) * 0.4f;
                             return noise * noise * 1.5f;
                         },
                         INK_SUN));
}

}  // namespace

// The cells are small buttons.
void ArtDrawSheet(CCanvas& canvas, Coord2u cell) {
    // Both sides of a cell must be above 0, since the loops step by them. Only whole cells are
    // drawn: 70 by 32 with cells of 32 gives two buttons and 6 blank columns. Testing a sum avoids
    // the unsigned wrap that a difference would have for a cell larger than the canvas. Motifs are
    // numbered row by row from 0.
    u32 motif = 0;
    for (u32 y = 0; y + cell.y <= canvas.Dims().y; y += cell.y) {
        for (u32 x = 0; x + cell.x <= canvas.Dims().x; x += cell.x) {
            const f32 left = static_cast<f32>(x), top = static_cast<f32>(y);
            const f32 width = static_cast<f32>(cell.x), height = static_cast<f32>(cell.y);
            const auto tile = [=](Coord2f p) {
                return Box(p, left + 1, top + 1, left + width - 1, top + height - 1, 3);
            };
            canvas.Clip(left, top, left + width, top + height);
            canvas.Raise(tile, TILE, 2, 0.4f);
            canvas.Raise([&](Coord2f p) { return Ring(tile(p), 1.2f); }, INK_EDGE, 1, 0.7f);
            MotifDraw(canvas, motif++, {left + width / 2, top + height / 2}, std::min(width, height) * 0.62f, INK_TEXT);
        }
    }
}

void ArtAddIcons() {
    AddCursors();
    AddMarks();

    // With labels
    ArtAdd({143031, 143032}, KeyLabels);
    ArtAdd({382156}, PadButtons);
    ArtAdd({8959}, InputMethods);
    ArtAdd({107278}, Digits);
    ArtAdd({144535}, MessageIcons);
    ArtAdd({382154}, TargetButtons);
    ArtAdd({175120}, Mouse);
    ArtAdd({175123}, Swatches);
    ArtAdd({144533}, CreationSteps);

    // What lies near the character
    ArtAdd({382152}, Icon(17));
    ArtAdd({382150}, [](CCanvas& canvas) {  // behind a row; fades out to the right
        canvas.Each([&](u32 x, u32 y, Coord2f p) {
            // Taking the distance from 0.5 gives an edge that is soft over one pixel. The box ends
            // at 280, past the end of the fade at 256, so its right side doesn't show.
            const f32 cover = std::clamp(0.5f - Box(p, 0, 3, 280, 61, 10), 0.0f, 1.0f);
            canvas.Blend(x, y, INK_PANEL.Alpha(PANEL_ALPHA), cover * (1 - Ease(140, 256, p.x)));
        });
    });

    // Small marks
    ArtAdd({192402}, [](CCanvas& canvas) {  // before links and in lists
        const auto diamond = [](Coord2f p) { return Polygon(p, {{8, 5.5f}, {11.5f, 10}, {8, 14.5f}, {4.5f, 10}}); };
        canvas.Raise(diamond, INK_EDGE, 2, 0.8f);
    });
    ArtAdd({282827}, [](CCanvas& canvas) {  // around the cells of a table
        canvas.Fill([](Coord2f p) { return Ring(Box(p, 0, 0, 64, 64, 0), 3); }, INK_EDGE.Alpha(0.6f));
    });
    ArtAdd({106033}, Rating);
    ArtAdd({157942}, [](CCanvas& canvas) {  // right and wrong
        MotifDraw(canvas, 4, {48, 16}, 20, Mix(INK_GRASS, INK_SUN, 0.3f));
        MotifDraw(canvas, 5, {48, 48}, 20, Mix(INK_ROOF, INK_SUN, 0.3f));
    });
    ArtAdd({8976}, Icon(9));
    ArtAdd({277147}, Connection);
    ArtAdd({9125}, Icon(10));
    ArtAdd({23867, 158487}, [](CCanvas& canvas) {
        Cursor(
            canvas,
            [](Coord2f p) {
                return Polygon(p, {{16, 3}, {26, 28}, {16, 22}, {6, 28}});
            },
            INK_TEXT);
    });
    ArtAdd({191406}, Icon(15, INK_ROOF));
    ArtAdd({191408}, Icon(15, INK_WATER));
    ArtAdd({191412}, Icon(15, INK_LEAVES));
    ArtAdd({369945}, Icon(15, INK_EDGE));
    ArtAdd({107270}, [](CCanvas& canvas) {  // the folds of a cape, which lies on its side
        canvas.Each([&](u32 x, u32 y, Coord2f p) {
            // Greys from 0.72 to 1 in waves along y; the noise shifts the waves from place to
            // place, so the folds aren't straight.
            const f32 light = 0.86f + 0.14f * std::sin(p.y * 0.4f + 2 * Noise(p.x / 30, p.y / 20, 720));
            canvas.Blend(x, y, {light, light, light}, 1);
        });
    });
    ArtAdd({327191}, Icon(4, INK_GRASS));
    ArtAdd({197730, 337391, 379423}, Icon(10, INK_EDGE));
    ArtAdd({54560}, Icon(22, INK_EARTH));
    ArtAdd({54561}, [](CCanvas& canvas) { canvas.Fill([](Coord2f) { return -1; }, {0, 0, 0}); });
    ArtAdd({164483}, Icon(21, INK_HORIZON));
    ArtAdd({95099}, HealthBar);
    ArtAdd({104587}, [](CCanvas& canvas) {  // over the target; it takes the colour of its agent
        const auto arrow = [](Coord2f p) { return Polygon(p, {{8, 12}, {32, 22}, {56, 12}, {32, 54}}); };
        canvas.Shadow(arrow, 3, 0.6f);
        canvas.Raise(arrow, {1, 1, 1}, 4);
    });
    ArtAdd({122685, 265559}, [](CCanvas& canvas) {  // no skill
        canvas.Fill([](Coord2f) { return -1; }, Mix(INK_PANEL, {0, 0, 0}, 0.3f));
        MotifDraw(canvas, 9, {32, 32}, 36, Mix(INK_PANEL, INK_EDGE, 0.3f));
    });
}
