#include "Pack/Art/Art.h"

// Talks and vendors: the icons of answers, the buttons that filter lists, and what crafters ask for.

namespace {

constexpr Ink GOLD = Mix(INK_EDGE, INK_SUN, 0.5f);
constexpr Ink GREEN = Mix(INK_GRASS, INK_SUN, 0.15f);
constexpr Ink RED = Mix(INK_ROOF, INK_FIRE, 0.4f);
constexpr Ink STEEL = Mix(INK_ROCK, INK_SKY, 0.3f);
constexpr Ink WOOD = Mix(INK_PANEL, INK_WOOD, 0.55f);

struct Sign {
    u32 motif;
    Ink ink;
};

// Each sign in `looks` cells, row by row: draw(sign, look, middle).
template <class F>
ArtDraw Sheet(u32 cell, u32 looks, std::vector<Sign> signs, F draw) {
    return [=](CCanvas& canvas) {
        const u32 columns = canvas.Dims().x / cell;
        const f32 size = static_cast<f32>(cell);
        for (u32 index = 0; index < signs.size() * looks; ++index) {
            const f32 x = static_cast<f32>(index % columns) * size, y = static_cast<f32>(index / columns) * size;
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
        const bool isPushed = look & 1, isDull = looks == 4 && !(look & 2);
        const auto plate = [=](Coord2f p) { return Box(p - middle, -14.5f, -14.5f, 14.5f, 14.5f, 5); };
        canvas.Raise(plate, Mix(WOOD, INK_PANEL, isPushed || isDull ? 0.6f : 0), 5, isPushed ? -0.3f : 0.3f);
        canvas.Raise([&](Coord2f p) { return Ring(plate(p), 1.4f); }, Mix(INK_EDGE, INK_PANEL, isDull ? 0.6f : 0),
                     1.1f);
        MotifDraw(canvas, sign.motif, middle, 21, Mix(sign.ink, INK_PANEL, isDull ? (isPushed ? 0.8f : 0.55f) : 0));
    });
}

void DrawCheckedFrame(CCanvas& canvas) {
    const auto plate = [](Coord2f p) { return Box(p, 1, 1, 31, 31, 5); };
    canvas.Glow(plate, INK_SUN.Alpha(0.5f), 6);
    canvas.Fill([&](Coord2f p) { return Ring(plate(p), 2); }, INK_TEXT);
}

}  // namespace

void ArtAddVendor() {
    // clang-format off
    ArtAdd({144536}, Signs(32, 2, {{4, GREEN}, {5, RED}, {22, GOLD}, {20, INK_HORIZON}, {16, STEEL}, {15, STEEL},
                                   {14, GOLD}, {33, INK_CLOTH}, {23, GOLD}, {21, INK_HORIZON}, {10, GOLD},
                                   {30, INK_SKY}, {25, RED}}));
    ArtAdd({144537}, Signs(16, 2, {{8, INK_SKY}, {5, RED}, {10, GOLD}, {0, GREEN}, {21, INK_HORIZON}, {4, GREEN},
                                   {7, RED}, {2, GOLD}, {30, INK_SKY}, {14, GOLD}, {6, GREEN}}));
    ArtAdd({152638}, Buttons(2, {{15, GOLD}, {18, GREEN}, {26, INK_CLOTH}, {13, INK_FIRE}, {12, STEEL}, {11, INK_SKY},
                                 {16, INK_CLOTH}, {9, INK_SKY}, {33, INK_FIRE}, {29, STEEL}, {10, INK_TEXT}}));
    ArtAdd({152635}, Buttons(2, {{10, GOLD}, {16, STEEL}, {16, INK_FIRE}, {23, STEEL}, {18, INK_HAIR}, {19, INK_SKY},
                                 {16, INK_CLOTH}, {19, STEEL}, {3, STEEL}, {21, INK_HORIZON}, {12, INK_SKY},
                                 {19, GOLD}}));
    ArtAdd({409300}, Buttons(4, {{22, INK_SKIN}, {22, INK_DRY_GRASS}, {22, INK_CLOTH}, {22, INK_SKY}, {15, STEEL}}));
    // clang-format on
    ArtAdd({409301}, Signs(16, 1, {{10, INK_SKY}}));
    ArtAdd({152641}, DrawCheckedFrame);
}
