/*
 * Paints the material pictures of the props from noise and stores them encoded. PackPropTextures
 * ties each picture's material to a size and a drawing function and queues one job per picture; a
 * job makes its own canvas, has it drawn and stores it. The drawing functions share no state that
 * changes, so the jobs do not depend on their order. Most of them compute a pixel from its
 * position alone with fixed seeds, but the twigs are painted leaf over leaf, where order counts.
 */
#include "Pack/Props/Prop.h"

// The pictures of the materials. All but the last few repeat themselves.

namespace {

constexpr u32 SIDE = 256;

// The counts say how far the noise runs over the whole picture. 64 across and 4 along move it on
// by one every 4 pixels sideways but only every 64 downwards, which stretches it into streaks
// along y, such as the grain of wood.
f32 Tile(Coord2f p, f32 across, f32 along, u32 seed) {  // both powers of two
    const i32 period = static_cast<i32>(std::max(across, along));
    return Noise(p.x * across / SIDE, p.y * along / SIDE, seed, period);
}

void DrawWood(CCanvas& canvas) {  // eight boards
    constexpr f32 BOARD = SIDE / 8.0f;
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        // A board is 32 pixels wide. For p.x = 40, `board` is 1 and `edge` is min(8, 24) = 8, so
        // `gap` is 0; only the outer 1.8 pixels of a board darken.
        const f32 board = std::floor(p.x / BOARD), edge = std::min(p.x - board * BOARD, (board + 1) * BOARD - p.x);
        const f32 grain = Tile(p, 64, 4, 300) * 0.6f + Tile(p, 128, 8, 301) * 0.4f - 0.5f;
        const f32 tone = Noise(board * 3.7f, 0.5f, 302) - 0.5f;
        const f32 gap = std::clamp(1 - edge / 1.8f, 0.0f, 1.0f);
        const Ink ink = Mix(Mix(INK_WOOD, INK_DRY_GRASS, 0.22f), INK_ROCK, 0.12f + 0.2f * Tile(p, 4, 4, 303));
        canvas.Blend(x, y, CCanvas::Light(ink, 0.1f + 0.45f * grain + 0.28f * tone - 0.6f * gap), 1);
    });
}

void DrawMasonry(CCanvas& canvas) {  // hewn stones in rows
    constexpr f32 ROW = SIDE / 8.0f, STONE = SIDE / 4.0f;
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const Coord2f bent{p.x + 5 * (Tile(p, 8, 8, 310) - 0.5f), p.y + 5 * (Tile(p, 8, 8, 311) - 0.5f)};
        // Odd rows move by half a stone. The bend can push a pixel to row -1, and % keeps a
        // negative sign, so 8 is added first: -1 becomes 7, which is odd as well.
        const f32 row = std::floor(bent.y / ROW), shift = static_cast<f32>(static_cast<i32>(row + 8) % 2) * STONE / 2;
        const f32 column = std::floor((bent.x + shift) / STONE);
        const Coord2f at{bent.x + shift - (column + 0.5f) * STONE, bent.y - (row + 0.5f) * ROW};
        const f32 edge = -Box(at, -STONE / 2 + 1.5f, -ROW / 2 + 1.5f, STONE / 2 - 1.5f, ROW / 2 - 1.5f, 7);
        // 0 to 31, wrapped so that a stone cut by the border has one tone on both sides: in a
        // shifted row, x = 250 falls in column 4 and x = 5 in column 0, and both count as 0.
        const f32 number =
            static_cast<f32>(static_cast<i32>(column + 4) % 4) + 4 * static_cast<f32>(static_cast<i32>(row + 8) % 8);
        const f32 tone = Noise(number * 2.3f, 7.5f, 312) - 0.5f, grain = Tile(p, 64, 64, 313) - 0.5f;
        const f32 joint = std::clamp(1 - edge / 3, 0.0f, 1.0f);
        const f32 bevel = std::clamp(1 - edge / 7, 0.0f, 1.0f) * std::clamp(-(at.x + 2 * at.y) / 30, -1.0f, 1.0f);
        const Ink stone = Mix(INK_ROCK, INK_HORIZON, 0.35f + 0.25f * tone);
        canvas.Blend(x, y, CCanvas::Light(stone, 0.3f * tone + 0.3f * grain + 0.15f * bevel - 0.32f * joint), 1);
    });
}

void DrawPlaster(CCanvas& canvas) {
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const f32 stain = Tile(p, 4, 4, 320) * 0.6f + Tile(p, 16, 16, 321) * 0.4f;
        const f32 grain = Tile(p, 64, 64, 322) - 0.5f;
        const Ink wall =
            Mix(Mix(INK_HORIZON, INK_SUN, 0.5f), INK_EARTH, std::clamp(0.8f * stain - 0.3f, 0.0f, 1.0f) * 0.45f);
        canvas.Blend(x, y, CCanvas::Light(wall, 0.14f * grain - 0.05f), 1);
    });
}

void DrawShingles(CCanvas& canvas) {  // each row hangs over the next
    constexpr f32 ROW = SIDE / 12.0f * 1.5f, WIDTH = SIDE / 8.0f;
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        // These values stay where neither row has a shingle: in the slit between two shingles of
        // the pixel's own row, from about 13 pixels down, since the one above ends at 32 * 1.42 =
        // 45 pixels.
        f32 light = -0.5f, tone = 0;
        for (i32 above = 1; above >= 0; --above) {
            const f32 row = std::floor(p.y / ROW) - static_cast<f32>(above),
                      shift = static_cast<f32>(static_cast<i32>(row + 8) % 2) * WIDTH / 2;
            const f32 column = std::floor((p.x + shift) / WIDTH);
            const f32 aside = std::fabs(p.x + shift - (column + 0.5f) * WIDTH) / (WIDTH / 2);
            const f32 down = p.y - row * ROW, end = ROW * (1.42f - 0.3f * aside * aside);
            if (down > end || aside > 0.96f) continue;
            const f32 number = static_cast<f32>(static_cast<i32>(column + 8) % 8) +
                               8 * static_cast<f32>(static_cast<i32>(row + 8) % 8);
            tone = Noise(number * 1.9f, 3.5f, 330) - 0.5f;
            light = 0.5f * tone + 0.35f * std::clamp(1 - (end - down) / 3, 0.0f, 1.0f) -
                    0.25f * std::clamp(1 - down / ROW, 0.0f, 1.0f);
        }
        const f32 grain = Tile(p, 64, 64, 331) - 0.5f, moss = std::clamp(Tile(p, 4, 4, 332) * 2 - 1.2f, 0.0f, 0.4f);
        canvas.Blend(
            x, y,
            CCanvas::Light(Mix(Mix(INK_ROOF, INK_WOOD, 0.25f + 0.3f * tone), INK_LEAVES, moss), light + 0.2f * grain),
            1);
    });
}

void DrawBark(CCanvas& canvas) {
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        // Near 0 along the lines where the summed noise passes 0.68. These become the dark cracks;
        // light rises with the distance from them and is capped from 1/6 on.
        const f32 crack = std::fabs(Tile(p, 16, 4, 340) + 0.35f * Tile(p, 32, 8, 341) - 0.68f);
        const f32 light = 0.35f * (Tile(p, 64, 32, 342) - 0.5f) + std::clamp(crack * 3, 0.0f, 0.5f) - 0.25f;
        canvas.Blend(x, y, CCanvas::Light(Mix(INK_WOOD, INK_ROCK, 0.35f), light), 1);
    });
}

// Four twigs: of an oak, a birch, a bush, and a pine.
void DrawTwigRow(CCanvas& canvas, u32 shade) {
    constexpr f32 CELL = 256;
    // `lit` is 0 for the darkest row, then 1/3, 2/3 and 1; with it the share of the dark colour in
    // a leaf falls from 45 percent to none.
    const f32 top = static_cast<f32>(shade) * CELL, lit = static_cast<f32>(shade) / (PROP_TWIG_SHADES - 1);
    CRandom random(350 + shade);
    const auto within = [&](f32 from, f32 to) { return std::lerp(from, to, random.Float()); };
    const Ink inks[] = {Mix(INK_LEAVES, INK_GRASS, 0.45f), Mix(INK_GRASS, INK_DRY_GRASS, 0.3f),
                        Mix(INK_LEAVES, INK_GRASS, 0.2f), Mix(INK_GRASS, INK_WATER, 0.3f)};
    for (u32 cell = 0; cell < 4; ++cell) {
        const f32 left = static_cast<f32>(cell) * CELL;
        const bool isPine = cell == 3;
        constexpr u32 TWIGS = 13;
        const u32 leaves = isPine ? 1900 : 680;
        for (u32 i = 0; i < leaves; ++i) {
            // Leaves are dealt to the 13 twigs in turn. Angle and length depend on the twig's
            // number alone, so that all leaves of a twig line up; its length is between 88 and
            // 120.
            const f32 number = static_cast<f32>(i % TWIGS);
            const f32 twig = number / TWIGS * 2 * MATH_PI + 0.3f * std::sin(number * 2.3f);
            const f32 out = std::sqrt(random.Float()) * (104 + 16 * std::sin(number * 4.1f)),
                      aside = within(-16, 16) * (isPine ? 0.5f : 1);
            const Coord2f middle{left + CELL / 2 + std::cos(twig) * out - std::sin(twig) * aside,
                                 top + CELL / 2 + std::sin(twig) * out + std::cos(twig) * aside};
            const f32 size = isPine ? within(6, 10) : cell == 1 ? within(5, 8) : within(6, 10.5f);
            const f32 lean = twig + (aside > 0 ? 0.8f : -0.8f) + within(-0.3f, 0.3f), narrow = isPine ? 6.0f : 1.9f;
            // Later leaves cover earlier ones, so light grows with `i` to make those on top the
            // brighter ones on average.
            const f32 light = 0.28f * static_cast<f32>(i) / static_cast<f32>(leaves) + within(-0.26f, -0.06f);
            // A leaf reaches at most 10.5 from its middle, so 12 is enough; a larger `size` needs
            // a wider clip, or its tips are cut off.
            canvas.Clip(middle.x - 12, middle.y - 12, middle.x + 12, middle.y + 12);
            canvas.Fill(
                [&](Coord2f p) {
                    const Coord2f way{p.x - middle.x, p.y - middle.y};
                    const f32 along = way.x * std::cos(lean) + way.y * std::sin(lean);
                    return Length({along, (way.y * std::cos(lean) - way.x * std::sin(lean)) * narrow}) - size;
                },
                Mix(Mix(INK_NIGHT, INK_WATER, 0.3f),
                    CCanvas::Light(Mix(inks[cell], INK_DRY_GRASS, within(0, 0.2f) * lit), light), 0.55f + 0.45f * lit));
        }
    }
    canvas.Unclip();
}

void DrawTwigs(CCanvas& canvas) {
    for (u32 shade = 0; shade < PROP_TWIG_SHADES; ++shade)
        DrawTwigRow(canvas, shade);
}

void DrawCloth(CCanvas& canvas) {  // striped
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        // Eight stripes of 32 pixels. The number has to be even, or two stripes of one colour
        // would meet where the picture repeats.
        const bool isRed = static_cast<u32>(p.x / 32) % 2;
        const f32 grain = Tile(p, 128, 128, 360) - 0.5f, stain = Tile(p, 4, 4, 361) - 0.5f;
        canvas.Blend(x, y, CCanvas::Light(isRed ? INK_CLOTH : INK_HORIZON, 0.14f * grain + 0.2f * stain), 1);
    });
}

void DrawBanner(CCanvas& canvas) {  // hangs in folds
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const f32 weave = Tile(p, 128, 128, 365) - 0.5f, fold = Tile(p, 8, 1, 366) - 0.5f;
        canvas.Blend(x, y, CCanvas::Light(INK_CLOTH, 0.1f * weave + 0.35f * fold), 1);
    });
}

void DrawIron(CCanvas& canvas) {
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const f32 grain = Tile(p, 64, 64, 370) - 0.5f, dent = Tile(p, 16, 16, 371) - 0.5f;
        canvas.Blend(x, y, CCanvas::Light(Mix(INK_NIGHT, INK_ROCK, 0.45f), 0.3f * grain + 0.3f * dent), 1);
    });
}

void DrawGlow(CCanvas& canvas) {
    canvas.Each(
        [&](u32 x, u32 y, Coord2f p) { canvas.Blend(x, y, Mix(INK_SUN, INK_FIRE, 0.55f * Tile(p, 8, 8, 380)), 1); });
}

void DrawShade(CCanvas& canvas) {  // from what sees no sky to what sees all of it
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const f32 light = p.x / canvas.Width();
        const f32 value = std::lerp(0.48f, 1.0f, light);
        canvas.Blend(x, y, Mix(Mix(INK_NIGHT, INK_SUN, value), {1, 1, 1}, value), 1);
    });
}

}  // namespace

void PackPropTextures() {
    struct Picture {
        EPropMaterial material;
        Coord2u dims;
        void (*draw)(CCanvas&);
    };
    static constexpr Coord2u SQUARE = {SIDE, SIDE};
    // Static, because each job keeps a reference to its row, which has to outlive this function if
    // the job runs later. PROP_ROCK has no row here.
    static constexpr Picture s_pictures[] = {
        {PROP_WOOD, SQUARE, DrawWood},       {PROP_MASONRY, SQUARE, DrawMasonry},
        {PROP_PLASTER, SQUARE, DrawPlaster}, {PROP_SHINGLES, SQUARE, DrawShingles},
        {PROP_BARK, SQUARE, DrawBark},       {PROP_LEAVES, {4 * SIDE, PROP_TWIG_SHADES * SIDE}, DrawTwigs},
        {PROP_CLOTH, SQUARE, DrawCloth},     {PROP_IRON, SQUARE, DrawIron},
        {PROP_GLOW, {32, 32}, DrawGlow},     {PROP_SHADE, {64, 8}, DrawShade},
        {PROP_BANNER, SQUARE, DrawBanner},
    };
    for (const Picture& picture : s_pictures)
        PackAddJob([&picture] {
            CCanvas canvas(picture.dims);
            picture.draw(canvas);
            // The enum value is the offset of the file: PROP_MASONRY is 2 and lands on
            // FILE_MODEL_TEXTURES + 2. A material inserted before others moves their files.
            PackStore(u32{FILE_MODEL_TEXTURES} + picture.material, canvas.Encode());
        });
}
