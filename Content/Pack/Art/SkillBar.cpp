/*
 * Paints the frames, glows, sheens and small marks around skill icons, and registers each picture
 * under its number or file. Shapes are functions from a point to a distance, negative inside,
 * which the canvas fills, raises or lets glow. Several pictures are sheets of equal cells counted
 * in rows from the top left, so the place of an entry in a list decides its cell. ArtAddSkillBar
 * hands over plain painters, or closures that keep copies of their arguments.
 */
#include <numbers>

#include "Pack/Art/Art.h"
#include "Text/ConstHudFile.h"

// What lies around and over the icons of skills, and the small marks of the bars.

namespace {

constexpr Ink BLACK{0, 0, 0}, WHITE{1, 1, 1};
constexpr Ink UNCHANGED{0.5f, 0.5f, 0.5f};  // in pictures that brighten what lies below them
constexpr Ink GOLD = Mix(INK_EDGE, {1, 0.8f, 0.2f}, 0.55f);
constexpr Ink WARNING = Mix(INK_ROOF, {1, 0, 0}, 0.4f);
constexpr Ink ENERGY = Mix(INK_SKY, {0, 0.5f, 1}, 0.3f);
constexpr Ink BLESSING = Mix(INK_GRASS, {0.7f, 1, 0.2f}, 0.5f);
constexpr Ink CALL = Mix(INK_ROOF, {1, 0.2f, 0.8f}, 0.55f);
constexpr f32 TURN = 2 * std::numbers::pi_v<f32>;

// Cells run along the rows: with 4 columns of 56 pixels, cell 5 is in column 1 of row 1 and starts
// at (56, 56).
Coord2f CellOrigin(u32 cell, u32 columns, Coord2f size) {
    return {static_cast<f32>(cell % columns) * size.x, static_cast<f32>(cell / columns) * size.y};
}

// Shades every pixel of every cell: shade(cell, point in it).
template <class F>
void ShadeCells(CCanvas& canvas, u32 side, const F& shade) {
    // The canvas must be a whole number of cells wide, or a cut-off cell at the right shares its
    // number with the first of the next row. With side 64 and width 256, pixel (70, 130) is in
    // cell 2 * 4 + 1 = 9, at (6.5, 2.5).
    canvas.Each([&](u32 x, u32 y, Coord2f) {
        const Coord2f p{static_cast<f32>(x % side) + 0.5f, static_cast<f32>(y % side) + 0.5f};
        canvas.Blend(x, y, shade(y / side * (canvas.Dims().x / side) + x / side, p), 1);
    });
}

struct Mark {
    u32 motif;
    Ink ink;
};
ArtDraw Marks(u32 columns, Coord2f cell, Coord2f middle, f32 size, std::vector<Mark> marks, bool onDisc = false) {
    return [=](CCanvas& canvas) {
        for (u32 i = 0; i < marks.size(); ++i) {
            const Coord2f at = CellOrigin(i, columns, cell) + middle;
            // The disc goes first, or it would cover its motif. A size of 12 gives it a radius of
            // 7.44.
            if (onDisc)
                canvas.Fill([=](Coord2f p) { return Circle(p, at.x, at.y, size * 0.62f); }, INK_PANEL.Alpha(0.8f));
            MotifDraw(canvas, marks[i].motif, at, size, marks[i].ink);
        }
    };
}

void IconFrames(CCanvas& canvas) {  // in pairs, the second for elite skills
    const Ink inks[] = {Mix(INK_PANEL, INK_EDGE, 0.6f), INK_GRASS, INK_FIRE, BLESSING, CALL, INK_DRY_GRASS};
    // The sheet needs 224 by 168 pixels. Each pair shares one entry of inks, though the elite
    // frame of the pair takes GOLD instead.
    for (u32 cell = 0; cell < 12; ++cell) {
        const Coord2f at = CellOrigin(cell, 4, {56, 56});
        const bool isElite = cell % 2;
        const auto inner = [=](Coord2f p) { return Box(p - at, 1, 1, 55, 55, 4); };
        // The fill below covers whatever is outside the frame, so without the clip it would run
        // over the neighbouring cells.
        canvas.Clip(at.x, at.y, at.x + 56, at.y + 56);
        canvas.Glow([&](Coord2f p) { return inner(p) + 2; }, BLACK.Alpha(0.6f), 5);
        // Negated, the distance selects the outside of the rounded box. The -1 lets the fill reach
        // one pixel under the frame, so no gap shows.
        canvas.Fill([&](Coord2f p) { return -inner(p) - 1; }, Mix(INK_PANEL, BLACK, 0.5f));
        canvas.Raise([&](Coord2f p) { return Ring(inner(p), isElite ? 3.5f : 2); }, isElite ? GOLD : inks[cell / 2],
                     1.5f, 0.7f);
        if (!isElite) continue;
        canvas.Raise(
            [=](Coord2f p) {
                // Distances from the middle of the cell fold four corners into one, so a single
                // triangle is enough: (4, 52) and (52, 4) both become (24, 24), which is inside
                // it.
                const Coord2f corner{std::fabs(p.x - at.x - 28), std::fabs(p.y - at.y - 28)};
                return Polygon(corner, {{26, 16}, {26, 26}, {16, 26}});
            },
            GOLD, 2, 0.7f);
    }
}

ArtDraw Halo(const Ink& ink, f32 reach) {
    return [=](CCanvas& canvas) {
        const auto edge = [](Coord2f p) { return Box(p, 2, 2, 54, 54, 4); };
        canvas.Glow(edge, ink, reach);
        canvas.Fill([&](Coord2f p) { return Ring(edge(p), 1.5f); }, Mix(ink, WHITE, 0.4f));
    };
}

ArtDraw Sheen(f32 middle, f32 rim) {
    return [=](CCanvas& canvas) {
        ShadeCells(canvas, 64, [=](u32, Coord2f p) {
            // The weight is middle from 9 pixels inside the edge inwards, and middle + rim at the
            // edge itself: 0.16 grows to 0.56 for the icon under the pointer.
            return Mix(UNCHANGED, Mix(WHITE, INK_SUN, 0.5f), middle + rim * Ease(-9, 0, Box(p, 2, 2, 62, 62, 4)));
        });
    };
}

void Pending(CCanvas& canvas) {  // two lights that chase each other round the icon
    ShadeCells(canvas, 64, [](u32 cell, Coord2f p) {
        // Clockwise from the top, the angle runs through two units a turn, hence two lights. Each
        // cell moves them 1/16 unit, so 16 cells make half a turn, and the loop has no jump
        // because the lights are alike. In cell 8 one head is exactly at the right.
        const f32 turns = std::atan2(p.x - 32, 32 - p.y) / TURN * 2 - static_cast<f32>(cell) / 16;
        // Taking off the floor also brings the negative angles of the left half into 0 to 1. The
        // light is brightest just before the wrap.
        const f32 tail = turns - std::floor(turns);
        return Mix(UNCHANGED, WHITE, 0.1f + 0.9f * tail * tail * Ease(8, 26, Length(p - Coord2f{32, 32})));
    });
}

void Adrenaline(CCanvas& canvas) {  // what the icon is multiplied by: dark above the tips of the flames
    constexpr Ink UNCHARGED{0.3f, 0.28f, 0.28f};
    ShadeCells(canvas, 64, [=](u32 cell, Coord2f p) {
        const f32 phase = TURN * static_cast<f32>(cell) / 16;
        // Tips stay between 4.5 and 13.5 pixels from the top. Both waves shift by whole turns over
        // 16 cells, so the animation closes; other factors of phase must be whole numbers too.
        const f32 tip = 9 + 2.5f * std::sin(p.x * 0.37f + phase) + 2 * std::sin(p.x * 0.71f - 2 * phase);
        return Mix(UNCHARGED, Mix(Mix(INK_FIRE, WHITE, 0.3f), Mix(INK_SUN, WHITE, 0.4f), Ease(tip, tip + 24, p.y)),
                   Ease(tip - 1, tip + 2, p.y));
    });
}

void CaptureFlash(CCanvas& canvas) {  // a star, and a halo
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const Coord2f away = p - Coord2f{25, 29};
        // The cosine of three times the angle, without its sign, peaks six times a turn, and the
        // sixth power makes the peaks narrow. Rays are 24 pixels long, and 10.8 in the gaps.
        const f32 rays = 0.45f + 0.55f * std::pow(std::fabs(std::cos(std::atan2(away.y, away.x) * 3)), 6.0f);
        canvas.Blend(x, y, INK_SUN, 0.45f * Ease(24 * rays, 0, Length(away)));
    });
    // With its glow the halo starts about x = 54, clear of the star, which ends at 49.
    canvas.Glow([](Coord2f p) { return Circle(p, 90, 88, 24); }, GOLD.Alpha(0.6f), 12);
}

ArtDraw FlashBorder(const Ink& ink) {
    return [=](CCanvas& canvas) { canvas.Glow([](Coord2f p) { return Box(p, 1, 1, 15, 15, 2); }, ink, 5); };
}

// The tray of the skill bar: its heavy rim is at the edge of the screen, below or on the left.
ArtDraw Tray(const Ink& wood, bool isStanding) {
    return [=](CCanvas& canvas) {
        // The two boxes differ in where they leave the wider margins, so a change to one
        // orientation usually needs its counterpart in the other.
        const auto tray = [=](Coord2f p) { return isStanding ? Box(p, 4, 9, 62, 55, 5) : Box(p, 9, 2, 55, 60, 5); };
        canvas.Shadow(tray, 3, 0.6f);
        canvas.Raise(tray, Mix(INK_PANEL, wood, 0.35f).Alpha(0.95f), 4, 0.5f);
        canvas.Raise([&](Coord2f p) { return Ring(tray(p), 1.6f); }, INK_EDGE, 1.2f, 0.8f);
    };
}

void StatIcons(CCanvas& canvas) {
    // Eleven marks fill the first row of eight and three cells of the second. Inserting one moves
    // those after it to other cells.
    Marks(8, {16, 16}, {8, 8}, 13,
          {{1, ENERGY},
           {12, ENERGY},
           {9, INK_TEXT},
           {9, BLESSING},
           {13, INK_FIRE},
           {27, INK_ROCK},
           {8, INK_ROCK},
           {25, WARNING},
           {8, INK_ROCK},
           {8, INK_ROCK},
           {34, CALL}})(canvas);
    // The hands are placed by pixel: (40, 8) is the middle of cell 2, whose ring becomes the clock
    // face. They must move along if that mark does.
    canvas.Fill(
        [](Coord2f p) {
            return std::min(Stroke(p, {40, 8}, {40, 5}, 1.4f), Stroke(p, {40, 8}, {42.5f, 9}, 1.4f));
        },
        INK_TEXT);  // a clock
    canvas.Raise(
        [](Coord2f p) {
            // This sits on the top of the ring in cell 3, whose middle is x = 56.
            return Polygon(p, {{56, 0}, {61, 3.5f}, {56, 7}});
        },
        BLESSING, 1);  // and an arrow that goes round
}

void Objectives(CCanvas& canvas) {  // open, and done
    // x is both the offset of the cell and the choice: 0 paints the open one, 56 the one that is
    // done.
    for (const f32 x : {0.0f, 56.0f}) {
        canvas.Raise([=](Coord2f p) { return Box(p, x + 1, 1, x + 55, 55, 4); },
                     Mix(INK_PANEL, x ? INK_GRASS : INK_ROOF, 0.6f), 4);
        MotifDraw(canvas, 33, {x + 28, 24}, 34, x ? GOLD : INK_TEXT);
    }
}

}  // namespace

void ArtAddSkillBar() {
    ArtAdd({265556}, IconFrames);
    ArtAdd({265557}, Halo(GOLD, 7));        // selected
    ArtAdd({265562}, Halo(BLESSING, 9));    // takes what is dragged
    ArtAdd({158162}, [](CCanvas& canvas) {  // what it needs is missing
        // A distance of -1 at each point puts the whole picture inside the shape.
        canvas.Fill([](Coord2f) { return -1; }, Mix(WARNING, BLACK, 0.6f).Alpha(0.55f));
    });
    ArtAdd({257172}, [](CCanvas& canvas) {  // its picture is on its way
        canvas.Fill([](Coord2f) { return -1; }, INK_PANEL);
        MotifDraw(canvas, 3, {28, 28}, 28, INK_EDGE);
    });
    ArtAdd({144753}, Sheen(0.16f, 0.4f));   // under the pointer
    ArtAdd({143776}, Sheen(0.06f, 0.12f));  // ready
    ArtAdd({143774}, Pending);
    ArtAdd({143772}, Adrenaline);
    const std::vector<Mark> links = {{7, INK_FIRE}, {6, INK_FIRE}, {5, INK_FIRE}, {2, BLESSING}, {3, CALL}, {16, GOLD}};
    // The third and fourth links change places here, while the status pictures below index links
    // directly. Reordering links affects both.
    const std::vector<Mark> byCell = {links[0], links[1], links[3], links[2], links[4], links[5]};
    // The same marks are set near the top right of their cells here, and near the bottom left in
    // the next sheet.
    ArtAdd({164476}, Marks(4, {32, 32}, {22, 10}, 12, byCell, true));
    ArtAdd({164477}, Marks(4, {32, 32}, {10, 22}, 12, byCell, true));
    std::vector<Mark> weapons;
    // The place in the list is the cell, so a repeated motif still needs its own entry. The last
    // three fall into the second row.
    for (const u32 motif : {18, 16, 35, 35, 16, 16, 0, 18, 27})
        weapons.push_back({motif, INK_TEXT});
    ArtAdd({158160}, Marks(6, {21, 64}, {11, 12}, 15, weapons, true));
    ArtAddFile(85012, {128, 128}, CaptureFlash);
    ArtAddFile(9131, {128, 32}, StatIcons);

    ArtAdd({155927}, FlashBorder(INK_SUN));
    ArtAdd({155929, 155931}, FlashBorder(WARNING));
    ArtAdd({143021}, Tray(INK_WOOD, false));
    ArtAdd({143022}, Tray(INK_WOOD, true));
    ArtAdd({143023}, Tray(INK_WATER, false));
    ArtAdd({143024}, Tray(INK_WATER, true));
    ArtAdd({382148}, [](CCanvas& canvas) {  // behind the button of a gamepad
        // The circle reaches x = -6, so the left edge of the picture cuts it.
        canvas.Fill([](Coord2f p) { return Circle(p, 12, 52, 18); }, INK_PANEL.Alpha(PANEL_ALPHA));
    });

    // Three marks leave the fourth cell of this sheet as it was.
    ArtAddFile(FILE_STATUS_COMBO, {32, 32}, Marks(2, {16, 16}, {8, 8}, 12, {links[0], links[1], links[2]}));
    ArtAddFile(FILE_STATUS_DOTS, {32, 32},
               Marks(2, {16, 16}, {8, 8}, 12, {links[3], {3, INK_FIRE}, links[4], links[5]}));
    ArtAddFile(FILE_STATUS_READY, {128, 32},
               Marks(4, {32, 32}, {16, 16}, 22, {{9, INK_ROCK}, {4, BLESSING}, {5, WARNING}}));
    ArtAddFile(FILE_TARGET_CLEAR, {64, 16},
               Marks(4, {16, 16}, {8, 8}, 12, {{5, INK_EDGE}, {5, INK_TEXT}, {5, INK_FIRE}}));
    ArtAddFile(FILE_EFFECT_OBJECTIVES, {128, 64}, Objectives);
}
