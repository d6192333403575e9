#include "Pack/Art/Art.h"

namespace {

// Its edges are 4 pixels wide, and its tail is the middle of the lowest 10.
void DrawBubble(CCanvas& canvas) {
    const auto bubble = [](Coord2f p) {
        return std::min(Box(p, 0, 0, 64, 57, 4), Polygon(p, {{28, 54}, {36, 54}, {32, 64}}));
    };
    canvas.Fill(bubble, INK_PANEL.Alpha(0.8f));
    canvas.Fill([&](Coord2f p) { return Ring(bubble(p), 1); }, INK_EDGE);
}

// Four in a row. They overlap by half on the screen, so each keeps to the middle of its cell.
void DrawDigits(CCanvas& canvas, const Ink& ink) {
    constexpr f32 CELL = 64, HEIGHT = 56, OUTLINE = 3;
    constexpr std::u16string_view GLYPHS = u"0123456789\u2013+";
    for (u32 i = 0; i < GLYPHS.size(); ++i) {
        const Coord2f corner = {static_cast<f32>(i % 4) * CELL, static_cast<f32>(i / 4) * CELL};
        const Coord2f middle = corner + Coord2f{CELL / 2, CELL / 2};
        const char16_t text[] = {GLYPHS[i], 0};
        canvas.Clip(corner.x, corner.y, corner.x + CELL, corner.y + CELL);
        for (f32 turn = 0; turn < 6.2f; turn += 0.785f)
            canvas.Text(text, middle + Coord2f{std::cos(turn), std::sin(turn)} * OUTLINE, HEIGHT, INK_PANEL);
        canvas.Text(text, middle, HEIGHT, ink);
    }
}

}  // namespace

void ArtAddAgentTexts() {
    ArtAdd({144538}, DrawBubble);
    constexpr struct {
        u32 fileId;
        Ink ink;
    } DIGITS[] = {{265565, MakeInk(0x7FDCFF)},  // what is gained
                  {265566, MakeInk(0xD9A0FF)},  // energy
                  {265567, MakeInk(0xFF6450)},  // lost to a foe
                  {265568, MakeInk(0xFFDC50)},  // lost to a friend
                  {265569, INK_TEXT}};
    for (const auto& digits : DIGITS)
        ArtAddFile(digits.fileId, {256, 256}, [ink = digits.ink](CCanvas& canvas) { DrawDigits(canvas, ink); });
}
