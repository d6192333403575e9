/*
 * Draws button faces, a panel and icon overlays, mostly as several states or parts in one image.
 * LOOKS sets the order of the states, Plate paints the body common to the buttons, and MotifDraw
 * adds the symbols. The drawing functions that hold several cells clip to a cell before painting
 * it, so that shadows stay inside. ArtAddMenu registers each function under its file number.
 */
#include "Pack/Art/Art.h"

// The start menu, the chat's button, and the frames of icons.

namespace {

constexpr Ink WOOD = Mix(INK_PANEL, INK_WOOD, 0.55f);

struct ButtonLook {
    bool isHot, isPushed;
    // Pushed takes precedence over hot, so the two pushed looks share one face and differ only in
    // edge and symbol.
    Ink Face() const { return Mix(WOOD, isPushed ? INK_PANEL : INK_EDGE, isPushed ? 0.4f : isHot ? 0.3f : 0.12f); }
    Ink Edge() const { return isHot ? Mix(INK_EDGE, INK_SUN, 0.6f) : INK_EDGE; }
};
// The order is the order of the cells in the images: plain, hot, pushed, both.
constexpr ButtonLook LOOKS[] = {{false, false}, {true, false}, {false, true}, {true, true}};

template <class S>
void Plate(CCanvas& canvas, const S& shape, const ButtonLook& look) {
    canvas.Shadow(shape, 1.5f, 0.7f);
    // A negative relief when pushed turns the light around, so the plate looks sunk.
    canvas.Raise(shape, look.Face(), 5, look.isPushed ? -0.3f : 0.3f);
    canvas.Raise([&](Coord2f p) { return Ring(shape(p), 1.4f); }, look.Edge(), 1.1f, 0.8f);
}

void StartButton(CCanvas& canvas) {
    f32 top = 0;
    for (const ButtonLook& look : LOOKS) {
        const f32 y = top + 13.5f;
        canvas.Clip(0, top, canvas.Width(), top + 27);
        // Drawn before the plate, which then covers its base: the tail starts at x = 80, the plate
        // ends at 84.
        const auto tail = [=](Coord2f p) { return Polygon(p, {{80, y - 3}, {104, y}, {80, y + 3}}); };
        canvas.Shadow(tail, 1.5f, 0.7f);
        canvas.Raise(tail, look.Edge(), 2, 0.8f);
        Plate(
            canvas, [=](Coord2f p) { return Box(p, 0.5f, y - 10.5f, 84, y + 10.5f, 6); }, look);
        MotifDraw(canvas, 30, {13, y - 0.5f}, 14, look.isHot ? INK_TEXT : INK_EDGE);
        top += 27;
    }
}

// Icon n in look k fills cell 4n + k, so a new entry in the middle of ICONS moves all later ones.
// Example: icon 5 pushed is cell 22, column 2 of row 2, at (48, 48). The 18 icons take 72 cells,
// thus eight rows.
void StartIcons(CCanvas& canvas) {  // four looks of each
    constexpr struct {
        u32 motif;
        Ink ink;
    } ICONS[] = {
        {16, INK_TEXT},  {22, INK_SKIN},  {22, INK_DRY_GRASS}, {13, INK_FIRE}, {10, INK_TEXT}, {21, INK_HORIZON},
        {30, INK_GRASS}, {33, INK_CLOTH}, {25, INK_CLOTH},     {1, INK_FIRE},  {10, INK_EDGE}, {35, INK_ROCK},
        {32, INK_HAIR},  {15, INK_SKY},   {26, INK_SKY},       {5, INK_CLOTH}, {9, INK_TEXT},  {20, INK_HORIZON},
    };
    constexpr u32 CELL = 24, COLUMNS = 10;
    u32 cell = 0;
    for (const auto& icon : ICONS) {
        for (const ButtonLook& look : LOOKS) {
            const f32 x = static_cast<f32>(cell % COLUMNS * CELL), y = static_cast<f32>(cell / COLUMNS * CELL);
            canvas.Clip(x, y, x + CELL, y + CELL);
            // The plate ends at 21 of 24 pixels, which leaves room for its shadow.
            Plate(
                canvas, [=](Coord2f p) { return Box(p, x + 0.5f, y + 0.5f, x + 21, y + 21, 4); }, look);
            // Comes last in the cell because MotifDraw ends with Unclip; the next round clips
            // again.
            MotifDraw(canvas, icon.motif, {x + 10.7f, y + 10.7f}, 15,
                      Mix(icon.ink, INK_SUN, look.isHot ? 0.5f : 0.25f));
            ++cell;
        }
    }
}

void StartPanel(CCanvas& canvas) {  // its lower edge reaches behind the button
    const auto panel = [](Coord2f p) { return Box(p, 0.5f, 4, 123, 112.5f, 5); };
    canvas.Shadow(panel, 3, 0.7f);
    canvas.Fill(panel, INK_PANEL);
    canvas.Raise([&](Coord2f p) { return Ring(panel(p), 1.8f); }, INK_EDGE, 1.3f, 0.8f);
}

void ChatButton(CCanvas& canvas) {  // to open the chat, and to close it
    for (const bool isOpen : {false, true}) {
        const f32 y = isOpen ? 32 : 0;
        canvas.Clip(0, y, 40, y + 32);
        const auto bubble = [=](Coord2f p) {
            return std::min(Box(p, 3, y + 3, 37, y + 24, 7), Polygon(p, {{9, y + 22}, {19, y + 22}, {7, y + 30}}));
        };
        // The open state uses the hot and pushed look.
        Plate(canvas, bubble, {isOpen, isOpen});
        for (const f32 x : {12.0f, 20.0f, 28.0f})
            canvas.Raise([=](Coord2f p) { return Circle(p, x, y + 13.5f, 2.2f); }, INK_TEXT, 2, 0.4f);
    }
}

void IconOverlays(CCanvas& canvas) {  // frame, empty, elite, and two marks
    constexpr f32 CELL = 56;
    // Clips to a cell and returns its square as a shape, so it must be called before anything is
    // drawn there.
    const auto enter = [&](u32 cell) {
        const f32 x = static_cast<f32>(cell % 4) * CELL, y = static_cast<f32>(cell / 4) * CELL;
        canvas.Clip(x, y, x + CELL, y + CELL);
        return [=](Coord2f p) { return Box(p, x, y, x + CELL, y + CELL); };
    };
    const auto frame = [&](const auto& square, const Ink& ink, f32 width) {
        // The dark ring is 1.5 wider than the coloured one above it and shows as a thin outline.
        canvas.Fill([&](Coord2f p) { return Ring(square(p), width + 1.5f); }, {0, 0, 0, 0.7f});
        canvas.Raise([&](Coord2f p) { return Ring(square(p), width); }, ink, 1.5f, 0.8f);
    };
    frame(enter(0), INK_EDGE, 2.5f);
    const auto empty = enter(1);
    canvas.Fill(empty, Mix(INK_PANEL, {0, 0, 0}, 0.3f));
    frame(empty, Mix(INK_EDGE, INK_PANEL, 0.5f), 2.5f);
    frame(enter(2), Mix(INK_SUN, INK_FIRE, 0.3f), 4);
    // The marks belong to cells 3 and 4. They need no enter, since MotifDraw clips around itself.
    MotifDraw(canvas, 24, {3 * CELL + 41, 41}, 20, INK_TEXT);
    MotifDraw(canvas, 4, {15, CELL + 41}, 20, Mix(INK_GRASS, INK_SUN, 0.3f));
}

}  // namespace

void ArtAddMenu() {
    ArtAdd({143780}, StartButton);
    ArtAdd({143781}, StartIcons);
    ArtAdd({143778}, StartPanel);
    ArtAdd({143014}, ChatButton);
    ArtAdd({104946}, IconOverlays);
}
