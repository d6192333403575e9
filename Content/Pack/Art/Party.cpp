/*
 * Draws sheets of small buttons, frames, arrows and marks, each sheet cut into equal cells that
 * are numbered row by row. A drawing function walks through the cell numbers; for each it makes a
 * Cell, which works out its place from the canvas width and paints face, edge and motif there. The
 * order of looks and motifs in the loops thus decides which cell shows what. ArtAddParty ties the
 * functions to file ids; the sheets have no state in common.
 */
#include "Pack/Art/Art.h"
#include "Text/ConstHudFile.h"

// The buttons of the party's windows and of the commanders.

namespace {

// The values are the motif numbers that MotifDraw takes, so they can't be renumbered here alone.
enum EMotif : u32 {
    ARROW_LEFT = 0,
    ARROW_RIGHT = 1,
    TICK = 4,
    PLUS = 6,
    MINUS = 7,
    STAR = 10,
    LEAF = 11,
    FLAME = 13,
    SHIELD = 15,
    BLADE = 16,
    SCROLL = 21,
    BAG = 22,
    BOOT = 32,
    FLAG = 33,
    // Other callers take motif numbers modulo MOTIFS, so this value can't be one of them.
    NO_MOTIF = MOTIFS,
};

constexpr Ink GREEN = Mix(INK_GRASS, INK_SUN, 0.25f), RED = Mix(INK_FIRE, INK_ROOF, 0.35f);

enum class Look { UP, LIT, PUSHED, DISABLED };

// In a canvas of 128 x 128 with cells of 64 x 64 there are 2 columns; index 3 gets left 64, top 64
// and middle {96, 96}. The canvas must be at least as wide as one cell, or the division by
// `columns` fails. `size` is the cell's height, so in a wide cell the outline is a square at its
// left.
struct Cell {  // of a sheet, row by row
    Cell(CCanvas& sheet, Coord2u dims, u32 index) : canvas(sheet), size(static_cast<f32>(dims.y)) {
        const u32 columns = canvas.Dims().x / dims.x;
        left = static_cast<f32>(index % columns * dims.x);
        top = static_cast<f32>(index / columns * dims.y);
        middle = {left + static_cast<f32>(dims.x) / 2, top + size / 2};
    }

    // Copies the cell, so that the shape still works when a temporary Cell is gone; the copy
    // refers to the same canvas. With a size of 32 the square goes from 1 to 31, leaving a pixel
    // free towards the neighbouring cells.
    auto Outline() const {
        return [*this](Coord2f p) { return Box(p, left + 1, top + 1, left + size - 1, top + size - 1, size / 6); };
    }
    void Edge(Look look) const {
        const Ink ink = look == Look::LIT        ? INK_SUN
                        : look == Look::DISABLED ? Mix(INK_ROCK, INK_PANEL, 0.5f)
                                                 : INK_EDGE;
        canvas.Raise([&](Coord2f p) { return Ring(Outline()(p), 1.4f); }, ink, 1.1f, 0.8f);
    }
    void Motif(u32 motif, const Ink& ink) const {
        if (motif != NO_MOTIF) MotifDraw(canvas, motif, middle, size * 0.68f, ink);
    }
    // A lit one glows in the ink of its motif.
    void Button(Look look, u32 motif = NO_MOTIF, const Ink& ink = INK_EDGE) const {
        // A pushed or disabled face takes 20% wood instead of 55% and so is darker. The negative
        // height for a pushed one turns its relief inwards.
        const Ink face =
            look == Look::LIT ? Mix(INK_PANEL, ink, 0.6f) : Mix(INK_PANEL, INK_WOOD, look == Look::UP ? 0.55f : 0.2f);
        canvas.Raise(Outline(), face, size / 6, look == Look::PUSHED ? -0.3f : 0.3f);
        Edge(look);
        Motif(motif, look == Look::LIT ? INK_TEXT : look == Look::DISABLED ? Mix(INK_ROCK, INK_PANEL, 0.4f) : ink);
    }

    CCanvas& canvas;
    f32 size, left, top;
    Coord2f middle;
};

void Modes(CCanvas& canvas) {  // normal and hard
    u32 index = 0;
    for (const bool isHard : {false, true})
        for (const Look look : {Look::UP, Look::LIT, Look::DISABLED})
            Cell(canvas, {22, 22}, index++).Button(look, isHard ? FLAME : LEAF, isHard ? RED : GREEN);
}

// Fills cells 6 to 8, 19 and 20 and leaves the others of the sheet empty.
void Icons(CCanvas& canvas) {
    u32 index = 6;
    for (const Look look : {Look::UP, Look::PUSHED, Look::DISABLED})
        Cell(canvas, {22, 22}, index++).Button(look, PLUS);
    Cell(canvas, {22, 22}, 19).Motif(TICK, GREEN);
    Cell(canvas, {22, 22}, 20).Motif(MINUS, INK_EDGE);
}

void CommanderPlates(CCanvas& canvas) {
    Cell(canvas, {20, 20}, 0).Button(Look::UP);
    Cell(canvas, {20, 20}, 1).Button(Look::LIT);
}

void AiModes(CCanvas& canvas) {
    u32 index = 0;
    for (const auto& [motif, ink] : {std::pair{BLADE, RED}, {SHIELD, INK_SKY}, {BOOT, GREEN}})
        for (const Look look : {Look::UP, Look::LIT})
            Cell(canvas, {32, 32}, index++).Button(look, motif, ink);
}

void Targets(CCanvas& canvas) {  // lock, release, disabled, drop
    u32 index = 0;
    for (const Look look : {Look::UP, Look::LIT, Look::DISABLED}) {
        const Cell cell(canvas, {32, 32}, index++);
        cell.Button(look, NO_MOTIF, RED);
        // Ring and cross are joined by min; the cross is cut out within 3.5 of the middle, which
        // leaves four separate arms.
        const auto sights = [&](Coord2f point) {
            const Coord2f p = point - cell.middle;
            const f32 cross = std::min(Box(p, -11, -1, 11, 1), Box(p, -1, -11, 1, 11));
            return std::min(Ring(Circle(p, 0, 0, 8.5f), 2), Without(cross, Circle(p, 0, 0, 3.5f)));
        };
        canvas.Raise(sights, look == Look::UP ? RED : look == Look::LIT ? INK_TEXT : Mix(INK_ROCK, INK_PANEL, 0.4f), 1);
    }
    // The loop has left `index` at 3, the cell after the three looks.
    Cell(canvas, {32, 32}, index).Button(Look::UP, BAG);
}

// The frames get an edge without a face, so the inside stays clear. Edge treats PUSHED like UP,
// hence frames 0 and 2 look the same, as do 1 and 3.
void ObservedTeams(CCanvas& canvas) {  // four frames around a team's colour, and the button of a further window
    u32 index = 0;
    for (const Look look : {Look::UP, Look::LIT, Look::PUSHED, Look::LIT})
        Cell(canvas, {32, 32}, index++).Edge(look);
    for (const Look look : {Look::UP, Look::PUSHED})
        Cell(canvas, {32, 32}, index++).Button(look, PLUS);
}

void DrawArrow(const Cell& cell, f32 direction, const Ink& ink) {
    const auto arrow = [&](Coord2f point) {
        // A direction of -1 mirrors the arrow: a point 15 to the left of the middle becomes x =
        // 15, where the tip is.
        const Coord2f p{(point.x - cell.middle.x) * direction, point.y - cell.middle.y};
        return Polygon(p, {{15, 0}, {4, 7}, {-14, 7}, {-14, -7}, {4, -7}});
    };
    cell.canvas.Raise(arrow, ink, 2);
}

void Calls(CCanvas& canvas) {  // they point at the row from its left and from its right; then for the latest call
    // Odd cells point left and even ones right; the first two are in wood, the other two in the
    // ink of roofs.
    for (u32 i = 0; i < 4; ++i)
        DrawArrow(Cell(canvas, {32, 16}, i), i % 2 ? -1 : 1, i < 2 ? INK_WOOD : INK_ROOF);
}

void Requests(CCanvas& canvas) {  // from that party, to it, both
    for (u32 i = 0; i < 3; ++i) {
        // Each arrow is moved 7 aside and is 13 in size, so that in the third cell both fit side
        // by side into 32.
        const Cell cell(canvas, {32, 16}, i);
        if (i != 1) MotifDraw(canvas, ARROW_LEFT, cell.middle - Coord2f{7, 0}, 13, GREEN);
        if (i != 0) MotifDraw(canvas, ARROW_RIGHT, cell.middle + Coord2f{7, 0}, 13, INK_TEXT);
    }
}

void Battles(CCanvas& canvas) {
    u32 index = 0;
    for (const u32 motif : {BLADE, STAR, SCROLL, FLAG})
        Cell(canvas, {64, 64}, index++).Button(Look::UP, motif);
}

void Scores(CCanvas& canvas) {  // red, which teams change into their colours
    constexpr u32 SHOWN[] = {FLAG, STAR, SHIELD, BLADE, FLAME, LEAF, SCROLL, BAG, BOOT};
    // Nine motifs for 18 cells: cell 9 begins again with the flag.
    for (u32 i = 0; i < 18; ++i) {
        const Cell cell(canvas, {52, 52}, i);
        const u32 motif = SHOWN[i % arrsize(SHOWN)];
        // The larger dark motif goes first, so that it shows as a rim around the red one.
        MotifDraw(canvas, motif, cell.middle, 46, INK_PANEL);
        MotifDraw(canvas, motif, cell.middle, 40, Ink{0.85f, 0.12f, 0.1f});
    }
}

}  // namespace

void ArtAddParty() {
    ArtAdd({293027}, Modes);
    ArtAdd({301079}, Icons);
    ArtAdd({265563, 283999}, AiModes);
    ArtAdd({265564}, Targets);
    ArtAdd({158269}, ObservedTeams);
    ArtAdd({93156}, Calls);
    ArtAdd({265576}, Requests);
    ArtAdd({332780}, Scores);
    // These two state their sizes, while the sheets above take theirs from the picture list. 64 x
    // 32 holds three columns of 20, of which two are used.
    ArtAddFile(FILE_PARTY_COMMANDER, {64, 32}, CommanderPlates);
    ArtAddFile(FILE_PARTY_BATTLES, {128, 128}, Battles);
}
