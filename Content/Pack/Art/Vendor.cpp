/*
 * Paints sheets of small icons and buttons, many cells to one canvas. Sheet does the layout: it
 * walks the cells, clips the canvas to each and calls a drawing function with the sign, its look
 * and the middle of the cell. Signs, Buttons, StepButtons and EmblemCells each supply such a
 * function, and ArtAddVendor registers the results with their lists of signs. A sign's place in
 * its list decides its cells, so the order of the lists is part of the result.
 */
#include "Pack/Art/Art.h"

// Talks and vendors: the icons of answers, the buttons that filter lists, and what crafters ask for.

namespace {

constexpr Ink GOLD = Mix(INK_EDGE, INK_SUN, 0.5f);
constexpr Ink GREEN = Mix(INK_GRASS, INK_SUN, 0.15f);
constexpr Ink RED = Mix(INK_ROOF, INK_FIRE, 0.4f);
constexpr Ink STEEL = Mix(INK_ROCK, INK_SKY, 0.3f);
constexpr Ink WOOD = Mix(INK_PANEL, INK_WOOD, 0.55f);

// What `motif` means is up to the drawing function: Signs and Buttons hand it to MotifDraw, while
// the step buttons and emblem cells use it to tell their own cases apart.
struct Sign {
    u32 motif;
    Ink ink;
};

// Each sign in `looks` cells, row by row: draw(sign, look, middle).
template <class F>
ArtDraw Sheet(u32 cell, u32 looks, std::vector<Sign> signs, F draw) {
    // The closure owns copies of `signs` and `draw`. It calls `draw` as const, so a mutable lambda
    // would not compile.
    return [=](CCanvas& canvas) {
        // The canvas must be at least one cell wide, since the loop divides by this number.
        const u32 columns = canvas.Dims().x / cell;
        const f32 size = static_cast<f32>(cell);
        // The looks of one sign follow each other. With 2 looks and 4 columns, index 5 is the
        // second look of the third sign, in column 1 of row 1.
        for (u32 index = 0; index < signs.size() * looks; ++index) {
            const f32 x = static_cast<f32>(index % columns) * size, y = static_cast<f32>(index / columns) * size;
            // Keeps a wide motif or relief from spilling into the neighboring cells.
            canvas.Clip(x, y, x + size, y + size);
            draw(canvas, signs[index / looks], index % looks, Coord2f{x + size / 2, y + size / 2});
        }
    };
}

ArtDraw Signs(u32 cell, u32 looks, std::vector<Sign> signs) {  // the second look is lit
    return Sheet(cell, looks, std::move(signs), [=](CCanvas& canvas, const Sign& sign, u32 look, Coord2f middle) {
        MotifDraw(canvas, sign.motif, middle, static_cast<f32>(cell) * 0.88f,
                  Mix(sign.ink, INK_SUN, look ? 0.5f : 0.1f));
    });
}

ArtDraw Buttons(u32 looks, std::vector<Sign> signs) {  // look bit 0: pushed; bit 1: checked
    return Sheet(32, looks, std::move(signs), [=](CCanvas& canvas, const Sign& sign, u32 look, Coord2f middle) {
        // With 2 looks there is no checked state, so nothing is dull. With 4, looks 0 and 1 are
        // unchecked and dull, 2 is checked, and 3 is checked and pushed.
        const bool isPushed = look & 1, isDull = looks == 4 && !(look & 2);
        const auto plate = [=](Coord2f p) { return Box(p - middle, -14.5f, -14.5f, 14.5f, 14.5f, 5); };
        canvas.Raise(plate, Mix(WOOD, INK_PANEL, isPushed || isDull ? 0.6f : 0), 5, isPushed ? -0.3f : 0.3f);
        canvas.Raise([&](Coord2f p) { return Ring(plate(p), 1.4f); }, Mix(INK_EDGE, INK_PANEL, isDull ? 0.6f : 0),
                     1.1f);
        // An unchecked motif fades toward the panel, further while pushed; a checked one keeps its
        // full ink.
        MotifDraw(canvas, sign.motif, middle, 21, Mix(sign.ink, INK_PANEL, isDull ? (isPushed ? 0.8f : 0.55f) : 0));
    });
}

void DrawCheckedFrame(CCanvas& canvas) {
    const auto plate = [](Coord2f p) { return Box(p, 1, 1, 31, 31, 5); };
    // The glow goes first, so that the ring stays crisp on top of it.
    canvas.Glow(plate, INK_SUN.Alpha(0.5f), 6);
    canvas.Fill([&](Coord2f p) { return Ring(plate(p), 2); }, INK_TEXT);
}

// Steps to the left and to the right, and a glass; each also pushed.
ArtDraw StepButtons() {
    // These stand in for motif numbers and never reach MotifDraw. Both left steps must come first,
    // because `isLeft` compares with LEFT.
    enum : u32 { FAR_LEFT, LEFT, RIGHT, FAR_RIGHT, ZOOM };
    return Sheet(
        21, 2, {{FAR_LEFT, GOLD}, {LEFT, GOLD}, {RIGHT, GOLD}, {FAR_RIGHT, GOLD}, {ZOOM, GOLD}},
        [](CCanvas& canvas, const Sign& sign, u32 isPushed, Coord2f middle) {
            const auto plate = [=](Coord2f p) { return Box(p - middle, -9.5f, -9.5f, 9.5f, 9.5f, 4); };
            canvas.Raise(plate, Mix(WOOD, INK_PANEL, isPushed ? 0.6f : 0), 3, isPushed ? -0.3f : 0.3f);
            canvas.Raise([&](Coord2f p) { return Ring(plate(p), 1.3f); }, INK_EDGE, 1);
            const bool isLeft = sign.motif <= LEFT, isFar = sign.motif == FAR_LEFT || sign.motif == FAR_RIGHT;
            const auto point = [](Coord2f p) {  // to the right
                // The smaller of two distances joins their shapes: here two strokes that meet at
                // the tip, 2 pixels right of the middle.
                return std::min(Stroke(p, {-2, -4}, {2, 0}, 2), Stroke(p, {-2, 4}, {2, 0}, 2));
            };
            const auto shape = [&](Coord2f at) {
                const Coord2f p = at - middle;
                if (sign.motif == ZOOM)
                    return std::min(Ring(Circle(p, -1, -1, 4.8f), 1.6f), Stroke(p, {2.4f, 2.4f}, {5, 5}, 2.4f));
                // Only an arrow to the right is drawn; flipping x mirrors it for the left.
                const f32 x = isLeft ? -p.x : p.x;
                // A far step is two arrows moved 2.4 pixels either way, with their tips at -0.4
                // and 4.4.
                return isFar ? std::min(point({x + 2.4f, p.y}), point({x - 2.4f, p.y})) : point({x, p.y});
            };
            canvas.Fill(shape, Mix(sign.ink, INK_PANEL, isPushed ? 0.3f : 0));
        });
}

// What lies around, over and behind an emblem that can be chosen.
ArtDraw EmblemCells() {
    // These choose the branch below and are not motifs. The highlight is filled at a quarter of
    // its opacity, so what lies under it stays visible.
    enum : u32 { BORDER, HIGHLIGHT, BACKGROUND };
    return Sheet(64, 1, {{BORDER, INK_EDGE}, {HIGHLIGHT, INK_SUN}, {BACKGROUND, INK_PANEL}},
                 [](CCanvas& canvas, const Sign& sign, u32, Coord2f middle) {
                     const auto cell = [=](Coord2f p) { return Box(p - middle, -31, -31, 31, 31, 5); };
                     if (sign.motif == BORDER)
                         canvas.Raise([&](Coord2f p) { return Ring(cell(p), 2); }, sign.ink, 1.5f);
                     else if (sign.motif == HIGHLIGHT)
                         canvas.Fill(cell, sign.ink.Alpha(0.25f));
                     else
                         canvas.Raise(cell, Mix(sign.ink, INK_NIGHT, 0.3f), 4, -0.4f);
                 });
}

}  // namespace

// Registers the sheets. A sign put into the middle of a list moves all later ones on by as many
// cells as there are looks, so the lists must keep their order.
void ArtAddVendor() {
    // clang-format off
    ArtAdd({144536}, Signs(32, 2, {{4, GREEN}, {5, RED}, {22, GOLD}, {20, INK_HORIZON}, {16, STEEL}, {15, STEEL},
                                   {14, GOLD}, {33, INK_CLOTH}, {23, GOLD}, {21, INK_HORIZON}, {10, GOLD},
                                   {30, INK_SKY}, {25, RED}}));
    ArtAdd({144537}, Signs(16, 2, {{8, INK_SKY}, {5, RED}, {10, GOLD}, {0, GREEN}, {21, INK_HORIZON}, {4, GREEN},
                                   {7, RED}, {2, GOLD}, {30, INK_SKY}, {14, GOLD}, {6, GREEN}}));
    ArtAdd({152638}, Buttons(2, {{15, GOLD}, {18, GREEN}, {26, INK_CLOTH}, {13, INK_FIRE}, {12, STEEL}, {11, INK_SKY},
                                 {16, INK_CLOTH}, {9, INK_SKY}, {33, INK_FIRE}, {29, STEEL}, {10, INK_TEXT}}));
    // Motifs 16 and 19 come three times each and differ only in their ink.
    ArtAdd({152635}, Buttons(2, {{10, GOLD}, {16, STEEL}, {16, INK_FIRE}, {23, STEEL}, {18, INK_HAIR}, {19, INK_SKY},
                                 {16, INK_CLOTH}, {19, STEEL}, {3, STEEL}, {21, INK_HORIZON}, {12, INK_SKY},
                                 {19, GOLD}}));
    // Five signs in four looks fill 20 cells; the first four share a motif and are told apart by
    // ink.
    ArtAdd({409300}, Buttons(4, {{22, INK_SKIN}, {22, INK_DRY_GRASS}, {22, INK_CLOTH}, {22, INK_SKY}, {15, STEEL}}));
    ArtAdd({409302}, Signs(64, 1, {{22, GOLD}, {15, STEEL}, {20, INK_CLOTH}, {10, INK_SKY}, {16, STEEL}, {24, GOLD},
                                   {12, RED}, {18, INK_HAIR}, {35, INK_ROCK}, {26, INK_SKY}, {25, RED}, {32, INK_HAIR},
                                   {33, INK_CLOTH}, {31, GREEN}}));
    // clang-format on
    ArtAdd({409303}, StepButtons());
    ArtAdd({409304}, EmblemCells());
    // A single sign with one look, so only the first cell is painted, whatever the size of the
    // canvas.
    ArtAdd({409301}, Signs(16, 1, {{10, INK_SKY}}));
    ArtAdd({152641}, DrawCheckedFrame);
}
