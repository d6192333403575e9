/*
 * Draws sheets of small buttons and icons, one cell for each state, and adds them under their file
 * ids. EachCell walks the cells row by row, clips the canvas to one and passes its corner to a
 * lambda, which works out picture and state from the cell's number. The order of the cells is
 * therefore fixed by whoever picks them from the sheet. Button gives the button shapes a common
 * look.
 */
#include "Pack/Art/Art.h"

// The buttons with which a build is edited: those above skill lists, and those beside attributes.

namespace {

constexpr Ink BUTTON = Mix(INK_WOOD, INK_PANEL, 0.35f);
constexpr Ink DISABLED = Mix(INK_PANEL, INK_ROCK, 0.25f);

// draw(cell, its upper left corner)
template <class F>
void EachCell(CCanvas& canvas, Coord2u size, u32 count, const F& draw) {
    // The canvas must be at least one cell wide, or this is 0 and the divisions below fail. With
    // cells of 24 on a width of 128 there are 5 columns, and cell 7 lies at {48, 24}.
    const u32 columns = canvas.Dims().x / size.x;
    for (u32 cell = 0; cell < count; ++cell) {
        const Coord2f at{static_cast<f32>(cell % columns * size.x), static_cast<f32>(cell / columns * size.y)};
        // Keeps relief and icons out of the neighbouring cells. The last clip is still set on
        // return.
        canvas.Clip(at.x, at.y, at.x + static_cast<f32>(size.x), at.y + static_cast<f32>(size.y));
        draw(cell, at);
    }
}

template <class S>
void Button(CCanvas& canvas, const S& shape, const Ink& ink, bool isPressed) {
    // A negative height sinks the shape, which is how a pressed button differs.
    canvas.Raise(shape, ink, 2.5f, isPressed ? -0.5f : 0.35f);
    canvas.Fill([&](Coord2f p) { return Ring(shape(p), 1); }, Mix(ink, INK_EDGE, 0.7f));
}

void MenuButtons(CCanvas& canvas) {  // disabled, up, down
    EachCell(canvas, {24, 24}, 3, [&](u32 cell, Coord2f at) {
        Button(
            canvas, [=](Coord2f p) { return Box(p - at, 1, 1, 23, 23, 3); }, cell ? BUTTON : DISABLED, cell == 2);
    });
}

void Tiles(CCanvas& canvas, Coord2f corner, u32 columns, u32 rows, const Ink& ink) {
    // Divides a square of 15 pixels, of which each tile leaves 1.5 free as a gap: 3 columns and 3
    // rows give tiles of 3.5 pixels.
    const Coord2f step{15 / static_cast<f32>(columns), 15 / static_cast<f32>(rows)};
    for (u32 tile = 0; tile < columns * rows; ++tile) {
        const Coord2f at{corner.x + step.x * static_cast<f32>(tile % columns),
                         corner.y + step.y * static_cast<f32>(tile / columns)};
        canvas.Fill([=](Coord2f p) { return Box(p - at, 0, 0, step.x - 1.5f, step.y - 1.5f); }, ink);
    }
}

void MenuIcons(CCanvas& canvas) {  // in pairs, the second pressed; cells 6 and 11 are disabled ones
    constexpr u32 VIEWS[][2] = {{1, 3}, {3, 3}, {2, 2}};
    // One motif for each cell from 6 to 35, so 30 in all; the number of cells below has to match.
    constexpr u32 MOTIFS_FROM_6[] = {9,  9,  9,  8,  8,  10, 10, 10, 14, 14, 6,  6,  28, 28, 20,
                                     20, 12, 12, 15, 15, 9,  9,  16, 16, 17, 17, 24, 24, 26, 26};
    EachCell(canvas, {24, 24}, 36, [&](u32 cell, Coord2f at) {
        const Ink ink = cell == 6 || cell == 11 ? INK_ROCK : INK_TEXT;
        // The single cell 6 shifts the pairs after it by one, and the single cell 11 shifts them
        // back. So 8 and 10 are pressed, but from 12 on it is the odd ones, such as 13.
        const bool isPressed = cell > 6 && cell < 11 ? cell % 2 == 0 : cell % 2;
        const f32 down = isPressed ? 1 : 0;
        if (cell < 6) return Tiles(canvas, at + Coord2f{5, 5 + down}, VIEWS[cell / 2][0], VIEWS[cell / 2][1], ink);
        MotifDraw(canvas, MOTIFS_FROM_6[cell - 6], at + Coord2f{12, 12 + down}, 16, ink);
    });
}

void AttribButtons(CCanvas& canvas) {  // pointing down, then up: plain, hovered, pressed, disabled
    EachCell(canvas, {32, 32}, 8, [&](u32 cell, Coord2f at) {
        const bool raises = cell >= 4;
        const u32 state = cell % 4;
        const auto shape = [=](Coord2f p) {
            // The polygon points up; for the first four cells y is mirrored within the 32 pixels.
            // Taking 1 off the distance makes it a pixel larger all around and rounds its corners.
            const Coord2f q{p.x - at.x, raises ? p.y - at.y : 32 - (p.y - at.y)};
            return Polygon(q, {{16, 5}, {28, 12}, {28, 25}, {4, 25}, {4, 12}}) - 1;
        };
        const Ink ink = Mix(raises ? INK_LEAVES : INK_ROOF, state == 1 ? INK_SUN : INK_PANEL, 0.2f);
        Button(canvas, shape, state == 3 ? DISABLED : ink, state == 2);
    });
}

void ViewToggle(CCanvas& canvas) {  // pointing up, then down: plain, hovered
    EachCell(canvas, {64, 16}, 4, [&](u32 cell, Coord2f at) {
        Button(
            canvas, [=](Coord2f p) { return Box(p - at, 4, 0, 60, 15, 5); }, BUTTON, false);
        // Up has its tip at 3 and its base at 12, down the reverse. Hovering changes the colour of
        // the arrow alone.
        const f32 tip = cell < 2 ? 3 : 12, base = 15 - tip;
        canvas.Fill(
            [=](Coord2f p) {
                return Polygon(p - at, {{32, tip}, {40, base}, {24, base}});
            },
            cell % 2 ? INK_TEXT : INK_EDGE);
    });
}

void TemplateMenuIcons(CCanvas& canvas) {  // the menu, load, save, manage, code; each also pressed
    constexpr u32 PAIRS[] = {20, 2, 3, 22, 21};
    EachCell(canvas, {24, 24}, 10, [&](u32 cell, Coord2f at) {
        // Two cells share a motif, and the pressed one sits a pixel lower.
        MotifDraw(canvas, PAIRS[cell / 2], at + Coord2f{12, cell % 2 ? 13.0f : 12.0f}, 15, INK_TEXT);
    });
}

void TemplateListIcons(CCanvas& canvas) {  // a folder, the one above, a template
    constexpr u32 CELLS[] = {22, 2, 21};
    EachCell(canvas, {16, 16}, 3, [&](u32 cell, Coord2f at) {
        MotifDraw(canvas, CELLS[cell], at + Coord2f{8, 8}, 14, cell < 2 ? INK_EDGE : INK_TEXT);
    });
}

}  // namespace

void ArtAddBuilds() {
    ArtAdd({293022}, MenuButtons);
    ArtAdd({277156}, MenuIcons);
    ArtAdd({109042}, AttribButtons);
    ArtAdd({277152}, ViewToggle);
    ArtAdd({265579}, TemplateMenuIcons);
    ArtAdd({283991}, TemplateListIcons);
}
