/*
 * Draws the surfaces of books, scrolls and the cabinet in code, and hands each drawing function to
 * ArtAdd under its file id in ArtAddBooks. Shapes are functions that give a distance in pixels,
 * below 0 inside; std::min joins two of them and std::max keeps what they share. A drawing is
 * layered from back to front, so the order of its calls decides what covers what. The valleys and
 * the tusk are first drawn in colour on a canvas of their own, which Engrave then carries over in
 * brown. Noise has fixed seeds, so a picture comes out the same each time.
 */
#include "Pack/Art/Art.h"
#include "Pack/Items/Thing.h"
#include "Text/ConstFile.h"
#include "Text/ConstItemWire.h"

// What books are made of: paper, ink, and the little there is to click. Pages show the upper 450 lines of their art.

namespace {

constexpr f32 PAGE_WIDTH = 256, PAGE_HEIGHT = 450;
constexpr Ink PAPER = Mix(INK_HORIZON, INK_EARTH, 0.1f);
constexpr Ink SEPIA = Mix(INK_WOOD, INK_NIGHT, 0.35f);
constexpr Ink WAX = Mix(INK_ROOF, {0.7f, 0.1f, 0.1f}, 0.35f);

// With fibres and spots, and darker where fingers have been: that far from the edges.
void Paper(CCanvas& canvas, const Rect4f& rect, f32 worn, u32 seed, f32 shift = 0) {
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const f32 ragged = 1.6f * NoiseLayers(p.x / 7, p.y / 7, seed + 1, 3);
        // The distance to the nearest of the four sides, less up to 1.6 pixels of noise, which
        // frays the outline. As y grows downwards, the rectangle's bottom is the smaller y: a page
        // has bottom 0 and top 450.
        const f32 inside = std::min({p.x - rect.left, rect.right - p.x, p.y - rect.bottom, rect.top - p.y}) - ragged;
        // The shift moves the blotches alone, so that sheets with the same seed can continue each
        // other. The fibres are noise stretched along y, 9 against 1.4.
        const f32 spots = NoiseLayers((p.x + shift) / 46, p.y / 46, seed, 4),
                  fibres = Noise(p.x / 1.4f, p.y / 9, seed + 2);
        Ink ink = Mix(PAPER, INK_EARTH, 0.3f * std::max(spots - 0.42f, 0.0f) + 0.035f * fibres);
        // Wear grows with the square of the nearness to an edge. With 26 for worn, half of the
        // wood colour is mixed in at the edge, an eighth at 13 pixels and none from 26 on.
        ink = Mix(ink, INK_WOOD, 0.5f * std::pow(std::clamp(1 - inside / worn, 0.0f, 1.0f), 2.0f));
        // Adding a half turns the distance into coverage: none at half a pixel outside, a half on
        // the outline itself.
        canvas.Blend(x, y, ink, inside + 0.5f);
    });
}

// ---- The turning book ----

// `spine` is the side at which it is bound. There it bends down, and at the other one lie the pages below it.
void Page(CCanvas& canvas, bool isLeft) {
    constexpr f32 EDGES = 4, BEND = 44;
    // At the spine the sheet reaches 40 pixels past the page, more than the 26 of wear, so that no
    // frayed or dark edge shows where the two pages meet.
    Paper(canvas, {isLeft ? 0 : -40.0f, 0, isLeft ? PAGE_WIDTH + 40 : PAGE_WIDTH, PAGE_HEIGHT}, 26, isLeft ? 500 : 510);
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const f32 fromSpine = isLeft ? PAGE_WIDTH - p.x : p.x, fromEdge = PAGE_WIDTH - fromSpine;
        const f32 bend = std::clamp(1 - fromSpine / BEND, 0.0f, 1.0f);
        // The paper ends here. Without this the shading below would also colour the lines under
        // the page.
        if (p.y > PAGE_HEIGHT) return;
        // The cube keeps the darkness close to the binding: 0.67 at the spine, but about 0.13 at
        // 22 pixels from it.
        canvas.Blend(x, y, SEPIA, 0.55f * bend * bend * bend + 0.12f * bend);
        // The light on the arch of the paper, strongest 66 pixels from the spine.
        canvas.Blend(x, y, INK_SUN, 0.22f * std::exp(-std::pow((fromSpine - BEND * 1.5f) / 22, 2.0f)));
        // The pages below appear as two dark lines, 1 to 2 and 3 to 4 pixels from the outer edge.
        if (fromEdge < EDGES && static_cast<u32>(fromEdge) % 2) canvas.Blend(x, y, SEPIA, 0.35f);
    });
}

// Two mirrored waves that leave a gap around the middle. In units of size each runs from 0.18 to
// 1.02, and both its swing and its thickness shrink outwards: at size 70 it is nearly 3 pixels
// thick at the inner end and a quarter of one at the tip.
void Flourish(CCanvas& canvas, Coord2f middle, f32 size, const Ink& ink) {
    for (const f32 side : {-1.0f, 1.0f}) {
        canvas.Fill(
            [=](Coord2f p) {
                const f32 x = (p.x - middle.x) * side / size;
                const f32 wave = 0.1f * std::sin(x * 7) * (1.1f - x);
                // The larger of the two distances keeps what lies both on the wave and between its
                // ends. Multiplying by size brings the result back to pixels, which Fill needs for
                // an edge of even softness.
                return std::max(std::fabs((p.y - middle.y) / size - wave) - 0.022f * (1.1f - x),
                                std::fabs(x - 0.6f) - 0.42f) *
                       size;
            },
            ink);
    }
}

// The paper comes first, as Page covers the whole sheet. The sign and its ornaments share one
// faint ink and are placed from one middle, so that they move together.
void PageWithoutPicture(CCanvas& canvas) {
    Page(canvas, true);
    const Coord2f middle{132, 226};
    const Ink ink = SEPIA.Alpha(0.3f);
    MotifDraw(canvas, 29, middle, 54, ink);
    canvas.Fill([=](Coord2f p) { return Ring(Circle(p, middle.x, middle.y, 42), 2); }, ink);
    Flourish(canvas, {middle.x, middle.y - 66}, 70, ink);
    Flourish(canvas, {middle.x, middle.y + 66}, 70, ink);
}

// A page that has gone: its outline, torn across.
void MissingPage(CCanvas& canvas) {
    const auto torn = [](Coord2f p) {
        // The tear depends on x alone, as the noise is read along a fixed row. It stays between 57
        // and 76, and what lies above it remains of the sheet.
        const f32 tear = 62 + 5 * std::sin(p.x * 0.21f) + 9 * Noise(p.x / 5, 3, 520);
        return std::max(Box(p, 18, 6, 83, 98, 2), p.y - tear);
    };
    canvas.Shadow(torn, 5, 0.35f);
    canvas.Fill(torn, Mix(PAPER, INK_SUN, 0.3f));
    canvas.Fill([&](Coord2f p) { return Ring(torn(p), 1.2f); }, SEPIA.Alpha(0.6f));
    for (f32 line = 0; line < 6; ++line)
        canvas.Fill(
            [=](Coord2f p) {
                // Lines of writing, 8 pixels apart. The fraction of line * 0.37 varies where they
                // end: 74 for the first, 68.8 for the second, 63.6 for the third. Adding 4 to the
                // torn shape keeps them 4 pixels away from its rim.
                return std::max(Box(p, 27, 18 + line * 8, 74 - 14 * std::fmod(line * 0.37f, 1.0f), 19.6f + line * 8),
                                torn(p) + 4);
            },
            SEPIA.Alpha(0.45f));
    // The whole outline once more, faintly, to show how far the sheet once reached.
    canvas.Fill([](Coord2f p) { return Ring(Box(p, 18, 6, 83, 98, 2), 1); }, SEPIA.Alpha(0.25f));
}

// Turned up a little, so that it can be taken hold of. The right one; the left one is its mirror image. Beside it the
// edges of the other pages are seen.
void Corner(CCanvas& canvas) {
    constexpr f32 RIGHT = 60, BOTTOM = 64, CURL = 30;
    // Right of and below the corner the sums underneath turn negative and would count as the next
    // page, so the drawing must be held to this area.
    canvas.Clip(0, 0, RIGHT, BOTTOM);
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        // Both distances added up are constant along a diagonal. The fold is where they make 30:
        // from the right edge at y 34 to the lower edge at x 30.
        const f32 corner = (RIGHT - p.x) + (BOTTOM - p.y);  // 0 in the corner
        const f32 beyond = corner - CURL;                   // of the fold
        // Three cases. Beyond the fold the next page is seen, darkest along the fold; the rest of
        // the 30 pixel square is the corner folded back, a mirror image of what is missing;
        // elsewhere a shadow is laid on without covering what is there.
        if (beyond < 0)                                     // the next page, in the shade
            canvas.Blend(x, y, Mix(PAPER, SEPIA, 0.25f + 0.35f * (1 + beyond / CURL)), 1);
        else if (p.x > RIGHT - CURL && p.y > BOTTOM - CURL)
            canvas.Blend(x, y, Mix(Mix(PAPER, INK_SUN, 0.55f), SEPIA, 0.35f * std::pow(beyond / CURL, 2.0f)), 1);
        else  // the shadow of what is turned up
            canvas.Blend(x, y, SEPIA,
                         0.3f * std::exp(-std::max(RIGHT - CURL - p.x, BOTTOM - CURL - p.y) / 5) *
                             std::clamp(1.6f - corner / CURL / 1.6f, 0.0f, 1.0f));
    });
    canvas.Unclip();
}

void FoldOfLeaf(CCanvas& canvas) {  // which is at its left
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        // A fraction of the width, so that light and shadow keep their places on a texture of
        // another size.
        const f32 far = p.x / canvas.Width();
        canvas.Blend(x, y, INK_SUN, 0.5f * std::exp(-std::pow((far - 0.2f) / 0.12f, 2.0f)));
        canvas.Blend(x, y, SEPIA, 0.62f * std::exp(-far / 0.07f) + 0.2f * Ease(0.3f, 0.6f, far) * Ease(1, 0.6f, far));
    });
}
void ShadowOfLeaf(CCanvas& canvas) {  // which is at its right
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const f32 near = p.x / canvas.Width();
        // The cube holds the shadow at the right side: 0.62 at the edge, but less than 0.08 in the
        // middle.
        canvas.Blend(x, y, INK_NIGHT, 0.62f * near * near * near);
    });
}

// ---- Buttons ----

// Leather tabs that stick out of the book: plain, under the pointer, pressed.
template <bool isRight, class F>
void Tabs(CCanvas& canvas, const F& drawSign) {
    for (f32 state = 0; state < 3; ++state) {
        // A pressed tab moves 4 pixels into the book, which lies left of a right tab and right of
        // a left one. Its sign below moves by the same amount.
        const f32 top = state * 36, pushed = state == 2 ? (isRight ? -4.0f : 4.0f) : 0;
        // The three states stand below one another, 36 lines each. The clip keeps a tab's shadow
        // out of its neighbours.
        canvas.Clip(0, top, 64, top + 36);
        const auto tab = [=](Coord2f p) {
            // The box runs past the clip on the side of the book, so that rounded corners appear
            // at the free end alone.
            return isRight ? Box(p, -20, top + 3, 56 + pushed, top + 32, 9)
                           : Box(p, 8 + pushed, top + 3, 84, top + 32, 9);
        };
        canvas.Shadow(tab, 3, 0.5f);
        canvas.Raise(tab, Mix(WAX, state == 1 ? INK_SUN : INK_NIGHT, state ? 0.2f : 0.05f), 3, 0.45f);
        // Adding 3.5 shrinks the shape, which puts this line like a seam that far inside the rim.
        canvas.Fill([&](Coord2f p) { return Ring(tab(p) + 3.5f, 1); }, INK_EDGE.Alpha(0.8f));
        drawSign(Coord2f{(isRight ? 33 : 31) + pushed, top + 17.5f});
    }
    canvas.Unclip();
}
void CloseTabs(CCanvas& canvas) {
    Tabs<true>(canvas, [&](Coord2f at) { MotifDraw(canvas, 5, at, 15, INK_TEXT); });
}
void ContentsTabs(CCanvas& canvas) {
    // A small table of contents: three rows, each with a dot and a bar.
    Tabs<false>(canvas, [&](Coord2f at) {
        for (const f32 line : {-5.5f, 0.0f, 5.5f}) {
            canvas.Fill([=](Coord2f p) { return Circle(p, at.x - 8, at.y + line, 1.5f); }, INK_TEXT);
            canvas.Fill([=](Coord2f p) { return Box(p, at.x - 4, at.y + line - 1, at.x + 9, at.y + line + 1, 1); },
                        INK_TEXT);
        }
    });
}

void PageTabs(CCanvas& canvas) {
    constexpr f32 SIZE = 32;
    // The first cell of each group, in rows of eight. A group may run on into the next row: the
    // states of ADD_CIPHER are cells 6, 7 and 8, and cell 8 starts at {0, 32}.
    constexpr u32 ADD_CIPHER = 6, PRESENT = 9, ADD = 12, COLUMNS = 8;
    const auto corner = [](u32 cell) {
        return Coord2f{static_cast<f32>(cell % COLUMNS) * SIZE, static_cast<f32>(cell / COLUMNS) * SIZE};
    };
    for (const u32 first : {ADD_CIPHER, ADD})
        for (u32 state = 0; state < 3; ++state) {
            const Coord2f at = corner(first + state), middle{at.x + 16, at.y + 16};
            canvas.Clip(at.x, at.y, at.x + SIZE, at.y + SIZE);
            const auto seal = [=](Coord2f p) {
                const f32 angle = std::atan2(p.y - middle.y, p.x - middle.x);
                // An uneven rim, as of pressed wax. The angle is multiplied by whole numbers, so
                // that the outline closes where atan2 jumps from pi to -pi.
                return Circle(p, middle.x, middle.y, 10 + 0.5f * std::sin(angle * 5) + 0.3f * std::sin(angle * 3 + 1));
            };
            canvas.Shadow(seal, 2, 0.5f);
            // Plain wax keeps its own colour, under the pointer it is brighter, and pressed it is
            // darker and sunk, as its relief is negative.
            canvas.Raise(seal,
                         Mix(first == ADD ? WAX : INK_WATER, state == 1 ? INK_SUN : INK_NIGHT, 0.25f * (state != 0)), 3,
                         state == 2 ? -0.4f : 0.5f);
            MotifDraw(canvas, 6, middle, 11, INK_TEXT);
        }
    const Coord2f at = corner(PRESENT);
    canvas.Clip(at.x, at.y, at.x + SIZE, at.y + SIZE);
    canvas.Fill(
        [=](Coord2f p) {
            return Polygon(p - at, {{16, 12.5f}, {19.5f, 16}, {16, 19.5f}, {12.5f, 16}});
        },
        SEPIA.Alpha(0.75f));
    canvas.Unclip();
}

void ScrollArrows(CCanvas& canvas) {  // up, down; the same pressed
    for (u32 cell = 0; cell < 4; ++cell) {
        // Tip and base change places around the middle of the cell: 4 and 12 point up, 12 and 4
        // down.
        const f32 x = 16 * static_cast<f32>(cell), tip = cell % 2 ? 12 : 4, base = 16 - tip;
        canvas.Fill(
            [=](Coord2f p) {
                return Polygon(p, {{x + 8, tip}, {x + 13.5f, base}, {x + 2.5f, base}});
            },
            cell < 2 ? SEPIA.Alpha(0.75f) : WAX);
    }
}
void ScrollTrack(CCanvas& canvas) {
    // The distance ignores y, so the line runs through the full height, at the same x 8 on which
    // the arrows and the thumb are centred.
    canvas.Fill([](Coord2f p) { return std::fabs(p.x - 8) - 0.7f; }, SEPIA.Alpha(0.35f));
}
void ScrollThumb(CCanvas& canvas) {
    const auto thumb = [](Coord2f p) { return Box(p, 4, 0.5f, 12, 15.5f, 4); };
    canvas.Raise(thumb, Mix(INK_EARTH, INK_EDGE, 0.4f), 2.5f, 0.5f);
    canvas.Fill([&](Coord2f p) { return Ring(thumb(p), 1); }, SEPIA.Alpha(0.7f));
}

// ---- Others ----

void CipherPage(CCanvas& canvas) {
    // The seed is that of CipherStrip, and the shift of 128 makes the blotches at x 0 those that
    // the strip has at x 128. At the left the sheet runs on past the canvas, so no worn edge shows
    // there.
    Paper(canvas, {-40, 0, PAGE_WIDTH - 3, PAGE_HEIGHT}, 20, 530, 128);
    constexpr char16_t LETTERS[] = u"QXVKZRNWJTHFOLMDGB";
    // 18 is the number of letters without the closing zero, and has to change with them. Their
    // middles lie 12.6 pixels apart, from 20 to 234.2.
    for (u32 i = 0; i < 18; ++i) {
        const char16_t letter[] = {LETTERS[i], 0};
        canvas.Text(letter, {20 + 12.6f * static_cast<f32>(i), 443}, 8, SEPIA.Alpha(0.35f));
    }
}
void CipherStrip(CCanvas& canvas) {
    Paper(canvas, {-40, 0, canvas.Width() + 40, PAGE_HEIGHT}, 20, 530);
    canvas.Each([&](u32 x, u32 y, Coord2f p) {  // the shadow of the case
        if (p.y < PAGE_HEIGHT) canvas.Blend(x, y, SEPIA, 0.6f * std::exp(-p.x / 30));
    });
}
void CipherSlot(CCanvas& canvas) {
    const auto slot = [](Coord2f p) { return Box(p, 2, 2, 62, 62, 5); };
    canvas.Raise(slot, Mix(PAPER, INK_EARTH, 0.3f), 5, -0.6f);
    canvas.Fill([&](Coord2f p) { return Ring(slot(p), 1.5f); }, SEPIA.Alpha(0.7f));
}

void Scroll(CCanvas& canvas) {  // 400 x 500 of it is seen
    constexpr f32 LEFT = 18, RIGHT = 382, TOP = 40, BOTTOM = 460;
    const auto sheet = [](Coord2f p) { return Box(p, LEFT, TOP, RIGHT, BOTTOM); };
    canvas.Shadow(sheet, 8, 0.5f);
    canvas.Clip(0, TOP, 400, BOTTOM);
    // The paper is 30 lines longer than the clip at both ends, as much as the wear is wide. So its
    // dark upper and lower edges fall outside, and only the long sides look worn.
    Paper(canvas, {LEFT, TOP - 30, RIGHT, BOTTOM + 30}, 30, 540);
    canvas.Each([&](u32 x, u32 y, Coord2f p) {  // in the shade of the rolls
        // The shade starts 18 pixels from each roll's middle, just past its rim at 17, and fades
        // inwards. Nearer to the roll the value grows beyond 0.6, but the roll drawn later covers
        // that.
        canvas.Blend(x, y, SEPIA, sheet(p) > 0 ? 0 : 0.6f * std::exp(-std::min(p.y - TOP - 18, BOTTOM - 18 - p.y) / 9));
    });
    canvas.Unclip();
    for (const f32 y : {TOP, BOTTOM}) {
        const auto rod = [=](Coord2f p) { return Box(p, 4, y - 6, 396, y + 6, 5); };
        canvas.Shadow(rod, 6, 0.6f);
        canvas.Raise(rod, INK_WOOD, 6, 0.7f);
        // It must follow the rod, of which it leaves 11 pixels to be seen at either end.
        const auto roll = [=](Coord2f p) { return Box(p, LEFT - 3, y - 17, RIGHT + 3, y + 17, 3); };
        canvas.Shadow(roll, 7, 0.5f);
        canvas.Each([&](u32 px, u32 py, Coord2f p) {
            const f32 round = (p.y - y) / 17;
            const Ink ink = Mix(PAPER, INK_EARTH, 0.3f * NoiseLayers(p.x / 40, p.y / 40, 541, 3));
            // Shading that makes the flat strip look round: brightest a quarter of the radius
            // above the middle, at 0.25, then down to about -0.21 at the upper rim and -0.85 at
            // the lower one.
            canvas.Blend(px, py, CCanvas::Light(ink, 0.25f - 0.75f * std::pow(std::fabs(round + 0.25f), 1.7f)),
                         0.5f - roll(p));
        });
    }
}

void CabinetWood(CCanvas& canvas) {  // its upper half is seen
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        // Noise drawn out along x, 90 against 5, gives the grain; the second noise bends its lines
        // by up to two units, so that they don't run straight.
        const f32 grain = NoiseLayers(p.x / 90, p.y / 5 + 2 * Noise(p.x / 60, p.y / 60, 551), 550, 4);
        canvas.Blend(x, y, CCanvas::Light(Mix(INK_WOOD, INK_EARTH, 0.3f), (grain - 0.55f) * 0.7f), 1);
    });
    const auto rim = [](Coord2f p) { return Ring(Box(p, 6, 6, 250, 250, 4), 3); };
    canvas.Raise(rim, INK_EDGE, 1.5f, 0.7f);
}
void CabinetSlot(CCanvas& canvas) {
    const auto slot = [](Coord2f p) { return Box(p, 2, 2, 62, 62, 4); };
    canvas.Raise(slot, Mix(INK_LEAVES, INK_NIGHT, 0.3f), 6, -0.7f);
    canvas.Grain(0.03f, 552);
    canvas.Fill([&](Coord2f p) { return Ring(slot(p), 1.5f); }, INK_EDGE.Alpha(0.9f));
}

// ---- Pictures of pages: 240 x 330, in brown ink ----

constexpr Coord2u PICTURE{240, 330};

Ink ToSepia(const Ink& ink, f32 brightness) {
    // The weights add up to 1, so white at brightness 1 stays 1. Hue is lost here, and only this
    // value picks the place between dark ink and light paper.
    const f32 light = (0.3f * ink.red + 0.55f * ink.green + 0.15f * ink.blue) * brightness;
    return Mix(Mix(SEPIA, INK_NIGHT, 0.2f), Mix(PAPER, INK_SUN, 0.4f), Ease(0.05f, 0.85f, light));
}

// It fades into the paper around it.
void Engrave(CCanvas& canvas, const CCanvas& source, f32 brightness, u32 seed) {
    // Limits the walk to 240 x 330, since the source is read at the same x and y and has to be at
    // least that large.
    canvas.Clip(0, 0, PICTURE.x, PICTURE.y);
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        // The distance inside a rounded frame, less up to 14 pixels of noise. Divided by 12 below,
        // it fades the picture in: with noise at 0.5, nothing at 6 pixels inside the frame and all
        // of it from 19 on.
        const f32 edge =
            -Box(p, 8, 8, PICTURE.x - 8, PICTURE.y - 8, 50) - 14 * NoiseLayers(p.x / 13, p.y / 13, seed, 3);
        // Fine slanting strokes, about 3 pixels of x + y apart. They change the brightness before
        // the conversion, so they look like part of the engraving.
        const f32 lines = 0.05f * std::sin((p.x + p.y) * 2.1f);
        canvas.Blend(x, y, ToSepia(source.At(x, y), brightness + lines), edge / 12);
    });
    canvas.Unclip();
}

void ValleyPicture(CCanvas& canvas, u32 view, f32 brightness) {
    CCanvas valley(PICTURE);
    ArtDrawValley(valley, view);
    Engrave(canvas, valley, brightness, 560 + view);
}

void Bell(CCanvas& canvas, Coord2f at, f32 size, const Ink& ink) {
    const auto bell = [=](Coord2f p) {
        const f32 x = std::fabs(p.x - at.x) / size, y = (p.y - at.y) / size;
        // Half the width at this height, in units of size. The cube lets it flare towards the
        // mouth: about 0.28 at the top, 0.61 at the lower rim.
        const f32 width = 0.34f + 0.1f * y + 0.3f * std::pow(std::clamp(y + 0.35f, 0.0f, 1.0f), 3.0f);
        // The term with x squared rounds the shoulders, as it cuts more off the top the further
        // out a point lies.
        return std::max({x - width, -0.62f - y + x * x * 1.2f, y - 0.55f}) * size;
    };
    canvas.Shadow(bell, 5, 0.5f);
    canvas.Raise(bell, ink, size * 0.25f, 0.6f);
    canvas.Raise([=](Coord2f p) { return Circle(p, at.x, at.y + size * 0.62f, size * 0.12f); }, ink, 4);
    canvas.Fill([=](Coord2f p) { return Ring(Circle(p, at.x, at.y - size * 0.72f, size * 0.13f), 3); }, ink);
}

void BellPicture(CCanvas& canvas) {
    ValleyPicture(canvas, 3, 0.95f);
    constexpr Coord2f AT{120, 236};
    for (const f32 radius : {52.0f, 68.0f, 86.0f})
        canvas.Fill(
            [=](Coord2f p) {
                // Stretching y by 2.6 turns circles into flat ellipses: the one of radius 52 is 20
                // pixels high above its middle. They lie around the mouth of the bell, about 26
                // below its middle.
                const Coord2f q{p.x - AT.x, (p.y - AT.y - 26) * 2.6f};
                return (std::fabs(Length(q) - radius) - 1.2f) / 1.8f;
            },
            Mix(PAPER, INK_SUN, 0.5f).Alpha(0.55f));
    Bell(canvas, AT, 46, Mix(SEPIA, INK_EDGE, 0.35f));
}

void TuskPicture(CCanvas& canvas) {
    CCanvas things(PICTURE);
    // A distance of -9 everywhere fills the whole canvas. Engrave reads each pixel, and the ground
    // around the tusk has to be light to become light paper.
    things.Fill([](Coord2f) { return -9.0f; }, Mix(PAPER, INK_SUN, 0.3f));
    ThingDrawItem(things, FILE_ITEM_TUSK, {46, 60, 194, 250});
    Engrave(canvas, things, 1, 570);
    Flourish(canvas, {120, 286}, 78, SEPIA.Alpha(0.7f));
}

void LanternPicture(CCanvas& canvas) {
    ValleyPicture(canvas, 3, 0.45f);
    constexpr Coord2f AT{128, 196};
    canvas.Clip(0, 0, PICTURE.x, PICTURE.y);
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const f32 glow = std::exp(-Circle(p, AT.x, AT.y, 0) / 26);
        const bool isWater = p.y > AT.y + 20;
        // The reflection on the water, below y 216. Its width swings between 2 and 8 pixels with
        // y, which makes it ripple, and it fades downwards over 60.
        const f32 streak =
            isWater ? std::exp(-std::fabs(p.x - AT.x) / (5 + 3 * std::sin(p.y * 0.9f))) * std::exp(-(p.y - AT.y) / 60)
                    : 0;
        canvas.Blend(x, y, Mix(PAPER, INK_SUN, 0.7f), std::min(glow + 0.8f * streak, 1.0f));
    });
    canvas.Unclip();
    // The boat and what is in it come after the glow, so that they stand dark against it.
    const Ink dark = Mix(SEPIA, INK_NIGHT, 0.4f);
    canvas.Fill(  // the boat
        [](Coord2f p) {
            return Polygon(p, {{84, 212}, {172, 212}, {160, 227}, {98, 227}});
        },
        dark);
    canvas.Fill(
        [](Coord2f p) {
            return std::min(Stroke(p, {140, 212}, {140, 184}, 3), Stroke(p, {141, 184}, {128, 184}, 2));
        },
        dark);
    // An outline alone, so that the light shows through the lantern.
    canvas.Fill([](Coord2f p) { return Ring(Box(p, 123, 186, 133, 200, 2), 1.5f); }, dark);
    canvas.Fill([](Coord2f p) { return std::min(Box(p, 100, 190, 113, 214, 6), Circle(p, 107, 184, 6)); }, dark);
}

void Cover(CCanvas& canvas) {
    const auto board = [](Coord2f p) { return Box(p, 22, 18, 218, 304, 6); };
    canvas.Clip(0, 0, PICTURE.x, PICTURE.y);
    canvas.Shadow(board, 8, 0.5f);
    canvas.Raise(board, Mix(WAX, INK_NIGHT, 0.2f), 5, 0.5f);
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        // The mottling is held inside the board, as it would otherwise darken the shadow and the
        // surroundings too.
        if (board(p) < 0) canvas.Blend(x, y, INK_NIGHT, 0.3f * NoiseLayers(p.x / 6, p.y / 6, 580, 4));
    });
    const Ink gold = Mix(INK_EDGE, INK_SUN, 0.35f);
    for (const f32 inset : {12.0f, 18.0f})
        canvas.Raise([=](Coord2f p) { return Ring(Box(p, 22 + inset, 18 + inset, 218 - inset, 304 - inset, 3), 2); },
                     gold, 1, 0.6f);
    canvas.Raise([](Coord2f p) { return Ring(Circle(p, 120, 150, 56), 3); }, gold, 1.5f, 0.6f);
    MotifDraw(canvas, 29, {120, 170}, 66, gold);
    MotifDraw(canvas, 27, {120, 128}, 30, gold);
    Flourish(canvas, {120, 76}, 66, gold);
    Flourish(canvas, {120, 232}, 66, gold);
    canvas.Unclip();
}

void CipherPicture(CCanvas& canvas, u32 motif) {
    const auto strip = [](Coord2f p) { return Box(p, 8, 6, 56, 58, 3); };
    canvas.Shadow(strip, 3, 0.4f);
    canvas.Fill(strip, Mix(PAPER, INK_SUN, 0.3f));
    canvas.Fill([&](Coord2f p) { return Ring(strip(p), 1); }, SEPIA.Alpha(0.7f));
    MotifDraw(canvas, motif, {32, 32}, 34, SEPIA);
}

}  // namespace

void ArtAddBooks() {
    ArtAdd({329742}, [](CCanvas& canvas) { Page(canvas, true); });
    ArtAdd({329744}, PageWithoutPicture);
    ArtAdd({329746}, [](CCanvas& canvas) { Page(canvas, false); });
    ArtAdd({329765}, MissingPage);
    ArtAdd({332766}, FoldOfLeaf);
    ArtAdd({332768}, ShadowOfLeaf);
    ArtAdd({332770}, Corner);
    ArtAdd({329767}, CloseTabs);
    ArtAdd({332772}, ContentsTabs);
    ArtAdd({329741}, PageTabs);
    ArtAdd({329770}, ScrollArrows);
    ArtAdd({329771}, ScrollTrack);
    ArtAdd({329772}, ScrollThumb);
    ArtAdd({332762}, CipherPage);
    ArtAdd({329763}, CipherStrip);
    ArtAdd({335309}, CipherSlot);
    ArtAdd({329768}, Scroll);
    ArtAdd({332773}, CabinetWood);
    ArtAdd({332775}, CabinetSlot);

    constexpr u32 PICTURES = FILE_BOOK_PICTURES;
    ArtAdd({PICTURES}, Cover);
    ArtAdd({PICTURES + 1}, [](CCanvas& canvas) { ValleyPicture(canvas, 0, 1); });
    ArtAdd({PICTURES + 2}, BellPicture);
    ArtAdd({PICTURES + 3}, TuskPicture);
    ArtAdd({PICTURES + 4}, LanternPicture);
    ArtAdd({PICTURES + 5}, [](CCanvas& canvas) { ValleyPicture(canvas, 1, 1); });
    // Their motifs, in the order of the files: 30 goes to PICTURES + 10, 27 to + 11 and 22 to +
    // 12. Each lambda holds its own copy, as the array is gone once this function returns.
    constexpr u32 CIPHERS[] = {30, 27, 22};
    for (u32 i = 0; i < std::size(CIPHERS); ++i)
        ArtAdd({PICTURES + 10 + i}, [motif = CIPHERS[i]](CCanvas& canvas) { CipherPicture(canvas, motif); });
}
