/*
 * Draws medals in four metals, a strip of view-mode buttons and a bracket, each as layers of
 * shapes on a canvas. DrawMedal paints one medal, and both medal sheets call it with their own
 * centres and size. ArtAddContests binds the drawings to file numbers. Later layers cover earlier
 * ones, so a medal's shadow comes first and its motif last.
 */
#include "Pack/Art/Art.h"

// Medals of the best, and what the window of tournaments shows of pairs.

namespace {

constexpr u32 STAR = 10;  // of the motifs

constexpr Ink METALS[] = {Mix(INK_SUN, INK_FIRE, 0.35f), Mix(INK_ROCK, INK_TEXT, 0.45f), Mix(INK_FIRE, INK_WOOD, 0.5f),
                          Mix(INK_WOOD, INK_EDGE, 0.3f)};

void DrawMedal(CCanvas& canvas, Coord2f middle, f32 radius, u32 rank) {
    // There is no range check: rank must be 0 to 3, an index into METALS.
    const Ink& metal = METALS[rank];
    const auto disc = [=](Coord2f p) { return Circle(p, middle.x, middle.y, radius); };
    canvas.Shadow(disc, radius / 5, 0.5f);
    canvas.Raise(disc, metal, radius / 3);
    canvas.Raise([&](Coord2f p) { return Ring(disc(p), radius / 6); }, Mix(metal, INK_TEXT, 0.3f), radius / 10);
    MotifDraw(canvas, STAR, middle, radius * 1.1f, Mix(metal, INK_PANEL, 0.6f));
}

void SmallMedals(CCanvas& canvas) {
    for (u32 rank = 0; rank < 3; ++rank)
        DrawMedal(canvas, {16 + 32 * static_cast<f32>(rank), 16}, 13, rank);
}

void LargeMedals(CCanvas& canvas) {  // on a ribbon; the last is for everybody else
    for (u32 rank = 0; rank < 4; ++rank) {
        const f32 x = 32 + 64 * static_cast<f32>(rank);
        const Ink ribbon = rank < 3 ? INK_ROOF : INK_LEAVES;
        // Side 1 starts right of the middle and crosses to the left, side -1 mirrors it. Both end
        // at y 50, behind the disc painted after them. The inner function copies side, which is
        // gone once band returns.
        const auto band = [=](f32 side) {
            return [=](Coord2f p) {
                return Polygon(p, {{x + side * 20, 2}, {x + side * 6, 2}, {x - side * 5, 50}, {x + side * 9, 50}});
            };
        };
        canvas.Raise(band(1), Mix(ribbon, INK_PANEL, 0.3f), 3);
        canvas.Raise(band(-1), ribbon, 3);
        DrawMedal(canvas, {x, 64}, 27, rank);
    }
}

void ViewModes(CCanvas& canvas) {  // one list, pairs; each also pressed
    for (u32 cell = 0; cell < 4; ++cell) {
        const f32 left = 24 * static_cast<f32>(cell), down = cell % 2 ? 1 : 0;
        for (u32 line = 0; line < 4; ++line) {
            const bool isPair = cell >= 2;
            // Pairs stand apart: in cell 2 the lines start at 4, 8, 14 and 18, not at 5, 9, 13 and
            // 17. The block beside them spans two lines, 4 to 10.
            const f32 top = down + 5 + 4 * static_cast<f32>(line) + (isPair ? (line < 2 ? -1.0f : 1.0f) : 0);
            canvas.Fill([=](Coord2f p) { return Box(p, left + (isPair ? 9 : 6), top, left + 18, top + 2); }, INK_TEXT);
            if (isPair && line % 2 == 0)
                canvas.Fill([=](Coord2f p) { return Box(p, left + 5, top, left + 7, top + 6); }, INK_EDGE);
        }
    }
}

void Bracket(CCanvas& canvas) {  // its left 16 columns aren't shown
    const auto bracket = [](Coord2f p) {
        return std::min({Box(p, 19, 10, 21, 54), Box(p, 19, 10, 26, 12), Box(p, 19, 52, 26, 54)});
    };
    canvas.Fill(bracket, INK_EDGE);
}

}  // namespace

void ArtAddContests() {
    ArtAdd({193161}, SmallMedals);
    ArtAdd({193163}, LargeMedals);
    ArtAddFile(293024, {128, 32}, ViewModes);
    ArtAdd({294240}, Bracket);
}
