/*
 * Paints the inventory's pictures, each function filling a whole canvas for the file numbers that
 * ArtAddInventory gives it. Figures are functions of a point that return a signed distance,
 * negative inside, which the canvas then fills, raises or shades; the smaller of two distances
 * joins two figures. ForEachCell lays out the pictures made of item cells and hands each drawing
 * function the cell's shape and middle. Other sheets work out their own grids, whose steps are
 * fixed in the code.
 */
#include "Pack/Art/Art.h"
#include "Pack/Items/Thing.h"
#include "Text/ConstItemWire.h"
#include "Text/ConstLookWire.h"

// The flat pictures of the inventory: cells, buttons and what lies behind the doll.

namespace {

// Derived from CELL, so a change of the cell's colour carries the etched figures with it.
constexpr Ink CELL = Mix(INK_PANEL, INK_ROCK, 0.16f), ETCHED = Mix(CELL, INK_EDGE, 0.24f);

// ---- Outlines of armour, in pixels around their middle ----

f32 GetArmorShape(u32 piece, Coord2f p) {
    // Mirrors the right half to the left. Outlines drawn with it begin at x = -1, so that the
    // halves overlap and leave no seam in the middle.
    const Coord2f half{std::fabs(p.x), p.y};
    switch (piece) {
        case ARMOR_FEET:
            // Taking 1.5 from the distance widens the outline by that much and rounds its corners.
            return Polygon(p, {{-13, -19}, {4, -19}, {2, 3}, {8, 8}, {16, 11}, {17, 17}, {-11, 17}, {-10, 3}}) - 1.5f;
        case ARMOR_CHEST:
            return Without(
                Polygon(half, {{-1, -19}, {11, -18}, {19, -3}, {14, 0}, {10, -6}, {9, 5}, {12, 20}, {-1, 20}}) - 1,
                Circle(p, 0, -21, 5.5f));
        case ARMOR_HANDS: {
            f32 hand = std::min(Polygon(p, {{-8, -4}, {8, -4}, {6, 9}, {9, 20}, {-9, 20}, {-6, 9}}) - 1,
                                Stroke(p, {-6, 5}, {-14, -4}, 5.5f));
            // Four fingers, from -1.5 to 1.5. The square shortens the outer ones: their tips end
            // at y = -16.4, the inner ones at -19.6.
            for (f32 finger = -1.5f; finger < 2; ++finger)
                hand =
                    std::min(hand, Stroke(p, {finger * 4.3f, -3}, {finger * 5.2f, -20 + 1.6f * finger * finger}, 4.4f));
            return hand;
        }
        case ARMOR_HEAD:
            return Without(std::min(Circle(p, 0, -3, 15), Box(p, -15, -3, 15, 17, 3)),
                           std::min(Box(half, 1.5f, -2, 10, 4, 2), Box(p, -5, 3, 5, 20)));
    }
    // Any piece without a case above gets the legs.
    return Polygon(half, {{-1, -20}, {11, -20}, {13, -4}, {12, 21}, {4, 21}, {1, -4}, {-1, -6}}) - 1;
}

// ---- Cells of 52 x 64 ----

// Calls draw(cell, its shape, its middle). The pictures of an item image have their upper rows cut off.
template <class F>
void ForEachCell(CCanvas& canvas, u32 count, f32 cutOff, const F& draw) {
    // The canvas must be at least 52 wide, or there would be no columns to divide by. Width left
    // over stays empty.
    const u32 columns = canvas.Dims().x / 52;
    for (u32 cell = 0; cell < count; ++cell) {
        const f32 x = static_cast<f32>(cell % columns * 52), y = static_cast<f32>(cell / columns * 64);
        canvas.Clip(x, y, x + 52, y + 64);
        // The middle moves down by half the cut, to stay in the middle of the visible shape: with
        // 6.4 cut off, that reaches from 7.4 to 63 and has its middle at 35.2.
        draw(
            cell, [=](Coord2f p) { return Box(p, x + 1, y + 1 + cutOff, x + 51, y + 63, 4); },
            Coord2f{x + 26, y + 32 + cutOff / 2});
    }
}
constexpr f32 CUT_OFF = 6.4f;

void DrawItemBackgrounds(CCanvas& canvas) {  // plain, unused, taken, disabled
    ForEachCell(canvas, 4, CUT_OFF, [&](u32 cell, const auto& shape, Coord2f) {
        canvas.Raise(shape, cell < 2 ? CELL : Mix(CELL, cell == 2 ? INK_WATER : INK_ROOF, 0.45f), 5, -0.3f);
        canvas.Fill([&](Coord2f p) { return Ring(shape(p), 2.5f); }, {0.8f, 0.8f, 0.8f, 0.16f});  // shows the rarity
    });
}

void DrawItemFrames(CCanvas& canvas) {  // plain, highlighted, dragged, disabled
    ForEachCell(canvas, 4, CUT_OFF, [&](u32 cell, const auto& shape, Coord2f) {
        // Adding 2 to the distance shrinks the shape, which leaves the glow some room before the
        // clipped edge. The plain and the dragged cell get nothing.
        if (cell == 1) canvas.Glow([&](Coord2f p) { return shape(p) + 2; }, INK_SUN, 5);
        if (cell == 3) canvas.Fill(shape, Mix(INK_ROOF, INK_NIGHT, 0.5f).Alpha(0.4f));
    });
}

void DrawSlots(CCanvas& canvas) {
    // Places in the picture, counted by rows. Cells 0 to 5 are the armour in PIECES.
    enum ECell : u32 {
        WEAPON = 6,
        SHIELD,
        MASK = 9,
        BAG_FIRST,
        BAG_LAST = 12,
        OPEN,
        COSTUME,
        WORN = 16,
        NO_CAPE,
        CAPE
    };
    constexpr u32 PIECES[] = {ARMOR_HEAD, ARMOR_CHEST, ARMOR_HANDS, ARMOR_LEGS, ARMOR_LEGS, ARMOR_FEET};
    ForEachCell(canvas, CAPE + 1, 0, [&](u32 cell, const auto& shape, Coord2f middle) {
        const bool isLit = cell == OPEN || cell == WORN;
        canvas.Raise(shape, cell == OPEN ? Mix(CELL, INK_EDGE, 0.4f) : CELL.Alpha(0.92f), 5, -0.3f);
        canvas.Fill([&](Coord2f p) { return Ring(shape(p), 1.6f); },
                    (cell == OPEN ? INK_TEXT : INK_EDGE).Alpha(isLit ? 0.9f : 0.35f));
        const auto etch = [&](const auto& figure, const Ink& ink = ETCHED) {
            // Figures are drawn around 0, 0. Scaling the point up makes them smaller: 40 pixels
            // become about 35.
            canvas.Raise([&](Coord2f p) { return figure((p - middle) * 1.15f); }, ink, 2, 0.15f);
        };
        // The order of the tests matters: COSTUME is sorted out first, as PIECES has only six
        // entries. Cell 8 falls through to the last test and gets the motif of the bags, while 13,
        // 15 and 16 stay without a figure.
        if (cell < WEAPON || cell == COSTUME)
            etch([&](Coord2f p) { return GetArmorShape(cell == COSTUME ? u32{ARMOR_CHEST} : PIECES[cell], p); });
        else if (cell == MASK)
            etch([](Coord2f p) {
                // Stretching y turns the circle into an ellipse 38 wide and about 22 high; the
                // mirrored circle cuts both eyes.
                return Without(Length({p.x, p.y * 1.7f}) - 19, Circle({std::fabs(p.x), p.y}, 8, -1, 4));
            });
        else if (cell >= NO_CAPE)
            etch(
                [](Coord2f p) {
                    return Polygon({std::fabs(p.x), p.y}, {{-1, -17}, {8, -20}, {16, 18}, {-1, 22}});
                },
                cell == CAPE ? INK_ROOF : ETCHED);
        else if (cell <= BAG_LAST)
            MotifDraw(canvas, cell == WEAPON ? 16 : cell == SHIELD ? 15 : 22, middle, 36, ETCHED);
    });
}

// ---- Around the doll ----

ArtDraw Alcove(const Ink& light) {
    // Copies the light into the function it returns, which may be called after the argument is
    // gone.
    return [=](CCanvas& canvas) {
        // The box is as wide as the circle, 152, and starts at the height of its middle, so the
        // sides run on smoothly from the arch.
        const auto arch = [](Coord2f p) { return std::min(Circle(p, 128, 84, 76), Box(p, 52, 84, 204, 254, 3)); };
        canvas.Each([&](u32 x, u32 y, Coord2f p) {
            const f32 glow = 1 - Ease(0, 150, Length({(p.x - 128) * 1.5f, p.y - 110}));
            // Counting y fourfold flattens the pool of light: it ends 66 pixels to the side but
            // only 16.5 up or down.
            const f32 floor = 1 - Ease(30, 66, Length({p.x - 128, (p.y - 216) * 4}));
            const f32 mist = NoiseLayers(p.x / 40, p.y / 40, 711, 3);
            // Half a pixel less the distance is the cover, which softens the edge of the arch over
            // one pixel.
            canvas.Blend(
                x, y, Mix(Mix(INK_NIGHT, light, 0.1f + 0.55f * glow * (0.6f + 0.6f * mist)), INK_EDGE, 0.35f * floor),
                0.5f - arch(p));
        });
        canvas.Raise([&](Coord2f p) { return Ring(arch(p) - 1, 2.2f); }, INK_EDGE.Alpha(0.7f), 1.5f);
    };
}

void DrawMist(CCanvas& canvas, f32 least, f32 alpha) {
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const f32 value = std::lerp(least, 0.7f, Noise(p.x / 8, p.y / 8, 712, 4));
        canvas.Blend(x, y, {value, value, value, alpha}, 1);
    });
}

void DrawEyes(CCanvas& canvas) {  // seen always, in the field, in outposts, never; each also pressed
    for (u32 cell = 0; cell < 8; ++cell) {
        // Five cells to a row; each odd cell is the pressed one and sits a pixel lower. Cell 7
        // lands at 60, 37 with the fourth ink and is crossed out.
        const f32 x = static_cast<f32>(cell % 5 * 24) + 12, y = static_cast<f32>(cell / 5 * 24 + cell % 2) + 12;
        const Ink inks[] = {INK_TEXT, Mix(INK_GRASS, INK_SUN, 0.3f), INK_SKY, INK_ROCK};
        MotifDraw(canvas, 26, {x, y}, 14, inks[cell / 2]);
        if (cell / 2 == 3)
            canvas.Fill([=](Coord2f p) { return Stroke(p, {x - 5, y + 5}, {x + 5, y - 5}, 2); }, INK_FIRE);
    }
}

void DrawWeaponSlot(CCanvas& canvas) {  // and beside it the light of the active one
    // Repeats every 64 pixels, so one disc serves both halves; the clipping below decides which
    // half is painted.
    const auto disc = [](Coord2f p) { return Circle({std::fmod(p.x, 64.0f), p.y}, 32, 32, 29); };
    const auto rim = [&](Coord2f p) { return Ring(disc(p), 3); };
    canvas.Clip(0, 0, 64, 64);
    canvas.Shadow(disc, 2, 0.6f);
    canvas.Raise(disc, CELL.Alpha(PANEL_ALPHA), 8, -0.3f);
    canvas.Raise(rim, Mix(INK_EDGE, INK_PANEL, 0.3f), 2);
    canvas.Clip(64, 0, 128, 64);
    canvas.Raise(disc, Mix(INK_PANEL, INK_WATER, 0.7f), 16, -0.4f);
    canvas.Raise(rim, Mix(INK_EDGE, INK_SUN, 0.4f), 2);
}

void DrawTrash(CCanvas& canvas) {
    const Ink iron = ThingGetInk(STUFF_IRON);
    canvas.Raise([](Coord2f p) { return Polygon(p, {{7, 11}, {25, 11}, {23, 29}, {9, 29}}) - 1; }, iron, 3);
    // The grooves lean inwards with the sides of the bin: one from 11.5 ends at 12.4.
    for (const f32 x : {11.5f, 16.0f, 20.5f})
        canvas.Fill([=](Coord2f p) { return Stroke(p, {x, 14}, {16 + (x - 16) * 0.8f, 26}, 1.4f); }, INK_PANEL);
    canvas.Raise([](Coord2f p) { return std::min(Box(p, 4, 5.5f, 28, 9, 1.5f), Box(p, 12, 2, 20, 7, 2)); }, INK_EDGE,
                 1.5f);
}

void DrawCoins(CCanvas& canvas) {  // platinum, gold
    for (const EStuff stuff : {STUFF_STEEL, STUFF_GOLD}) {
        const auto coin = [=](Coord2f p) { return Circle(p, stuff == STUFF_GOLD ? 48 : 16, 16, 10.5f); };
        canvas.Shadow(coin, 2, 0.6f);
        canvas.Raise(coin, ThingGetInk(stuff), 2.5f, 0.8f);
        canvas.Raise([&](Coord2f p) { return coin(p) + 3.5f; }, Mix(ThingGetInk(stuff), INK_EARTH, 0.2f), 2, -0.6f);
    }
}

void DrawMaterials(CCanvas& canvas) {
    // Relies on the file numbers from iron to amber being consecutive; each takes 16 pixels, with
    // a margin of one.
    for (u32 fileId = FILE_ITEM_IRON; fileId <= FILE_ITEM_AMBER; ++fileId) {
        const f32 x = static_cast<f32>(fileId - FILE_ITEM_IRON) * 16;
        ThingDrawItem(canvas, fileId, {x + 1, 1, x + 15, 15});
    }
}

void DrawStorageTabs(CCanvas& canvas) {
    // In the order of the cells, eight to a row: the second row begins with 5.
    constexpr u32 NUMBERS[] = {1, 2, 3, 4, 9, 10, 11, 12, 5, 6, 7, 8, 13};
    for (u32 cell = 0; cell < std::size(NUMBERS); ++cell) {
        const std::string number = std::to_string(NUMBERS[cell]);
        canvas.Text(std::u16string(number.begin(), number.end()).c_str(),
                    {static_cast<f32>(cell % 8 * 32) + 11.5f, static_cast<f32>(cell / 8 * 32) + 14}, 17, INK_TEXT);
    }
    // The third row holds pictures in place of numbers.
    MotifDraw(canvas, 10, {11.5f, 78}, 16, INK_TEXT);
    ThingDrawItem(canvas, FILE_ITEM_IRON, {34, 68, 54, 88});
}

}  // namespace

void ArtAddInventory() {
    ArtAdd({108152}, DrawItemBackgrounds);
    ArtAdd({108154}, DrawItemFrames);
    ArtAdd({157726, 157728}, DrawSlots);
    ArtAdd({134757}, Alcove(Mix(INK_WATER, INK_SKY, 0.4f)));
    ArtAdd({229440}, Alcove(INK_GRASS));
    ArtAdd({122669}, [](CCanvas& canvas) { DrawMist(canvas, 0.45f, 1); });
    ArtAdd({122670}, [](CCanvas& canvas) { DrawMist(canvas, 0, 0.2f); });
    ArtAddFile(265581, {128, 64}, DrawEyes);
    ArtAdd({265577}, [](CCanvas& canvas) {
        // The same button twice, first raised and then pressed in.
        for (const f32 x : {12.0f, 36.0f})
            canvas.Raise([=](Coord2f p) { return Circle(p, x, 12, 10); }, CELL, 3, x > 24 ? -0.5f : 0.5f);
    });
    ArtAdd({144758}, DrawWeaponSlot);
    ArtAdd({122676}, DrawTrash);
    ArtAdd({122674}, DrawCoins);
    ArtAdd({143027}, DrawMaterials);
    ArtAdd({277149}, DrawStorageTabs);
}
