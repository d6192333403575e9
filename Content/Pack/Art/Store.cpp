/*
 * Draws the store's art with code instead of loading pictures. Small factories such as Tab and
 * Banner return closures that keep their own copies of the parameters and paint when they are
 * handed a canvas, while plain functions such as Badge paint directly. Shapes are functions that
 * give the signed distance from a point to an outline, negative inside, and the canvas fills,
 * raises or shadows them in the order of the calls, so later steps cover earlier ones. ArtAddStore
 * ties each drawing to the ids or file numbers that it serves.
 */
#include "Pack/Art/Art.h"
#include "Text/ConstStore.h"

// The store: its bars, panels and tabs, and a picture for each kind of goods.

namespace {

// The numbers go to MotifDraw as they are, so a value here has to stay in step with the motif that
// it selects there.
enum EMotif : u32 {
    MOTIF_ARROW = 0,
    MOTIF_PLUS = 6,
    MOTIF_STAR = 10,
    MOTIF_FLAME = 13,
    MOTIF_COIN = 14,
    MOTIF_SHIELD = 15,
    MOTIF_BLADE = 16,
    MOTIF_BOOK = 20,
    MOTIF_SCROLL = 21,
    MOTIF_BAG = 22,
    MOTIF_KEY = 23,
    MOTIF_EYE = 26,
    MOTIF_MOON = 27,
    MOTIF_SUN = 28,
    MOTIF_WAVES = 29,
    MOTIF_PEAKS = 30,
    MOTIF_FLAG = 33,
    MOTIF_GEM = 34,
};
constexpr Ink GOLD = Mix(INK_EDGE, INK_SUN, 0.45f);
constexpr Ink DARK = Mix(INK_NIGHT, INK_PANEL, 0.5f);

// ---- Pages ----

// Each row in the ink that `getInk` answers for its place, 0 at the top to 1.
ArtDraw Rows(Ink (*getInk)(f32)) {
    // The closure keeps only a function pointer, so a lambda passed as `getInk` must not capture
    // anything, or it will not convert.
    return [=](CCanvas& canvas) {
        canvas.Each([&](u32 x, u32 y, Coord2f p) { canvas.Blend(x, y, getInk(p.y / canvas.Height()), 1); });
    };
}

// The frame that it belongs to lies 13, 26, 11 and 16 pixels inside.
ArtDraw Panel(f32 alpha) {
    return [=](CCanvas& canvas) {
        const auto board = [](Coord2f p) { return Box(p, 8, 18, 122, 117, 6); };
        canvas.Shadow(board, 5, 0.7f);
        canvas.Fill(board, INK_PANEL.Alpha(alpha));
        canvas.Raise([&](Coord2f p) { return Ring(board(p), 2); }, INK_EDGE, 1.5f, 0.8f);
        // Adding 4 to the distance moves the outline 4 pixels inward, which gives a thin second
        // line within the frame.
        canvas.Fill([&](Coord2f p) { return Ring(board(p) + 4, 1); }, INK_EDGE.Alpha(0.25f));
    };
}

// Plain, hovered, selected, and the light that pulses on it.
ArtDraw Tab(u32 motif) {
    return [=](CCanvas& canvas) {
        const Ink grounds[] = {Mix(INK_PANEL, INK_WOOD, 0.45f), INK_WOOD, Mix(INK_ROOF, INK_FIRE, 0.25f)};
        for (u32 cell = 0; cell < 4; ++cell) {
            // Four cells of 64 pixels, two to a row: cell 2 has its middle at 32, 96.
            const Coord2f middle{cell % 2 ? 96.0f : 32.0f, cell / 2 ? 96.0f : 32.0f};
            const auto disc = [=](Coord2f p) { return Circle(p, middle.x, middle.y, 25); };
            // The last cell has no ground of its own: it gets the glow alone, and returning here
            // keeps `grounds` from being read past its end.
            if (cell == std::size(grounds)) return canvas.Glow(disc, INK_SUN, 7);
            canvas.Raise(disc, grounds[cell], 8, 0.3f);
            canvas.Raise([&](Coord2f p) { return Ring(disc(p), 3); }, cell ? GOLD : INK_EDGE, 2, 0.7f);
            MotifDraw(canvas, motif, middle, 32, cell ? INK_SUN : GOLD);
        }
    };
}

void TabStrip(CCanvas& canvas) {
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        canvas.Blend(x, y, Mix(INK_WOOD, INK_PANEL, 0.35f), 0.7f * Ease(0, 0.8f, p.x / canvas.Width()));
    });
}

void Rule(CCanvas& canvas) {
    // The bar is one pixel high and starts left of the canvas, so its left end is never seen as an
    // edge.
    canvas.Fill([](Coord2f p) { return Box(p, -2, 7, 18, 8); }, INK_EDGE.Alpha(0.55f));
}

void HoverLight(CCanvas& canvas) {  // doubles what lies below it, so a middle gray changes nothing
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        // The sun ink comes in over the first 4 pixels inside the box and reaches at most 0.3,
        // while the edge and all outside it stay middle gray.
        canvas.Blend(x, y, Mix({0.5f, 0.5f, 0.5f}, INK_SUN, 0.3f * Ease(0, -4, Box(p, 1, 1, 31, 31, 3))), 1);
    });
}

// `ink` is a reference, but capturing by value copies the ink itself, so the closure may outlive a
// temporary passed in.
ArtDraw PromoButton(const Ink& ink) {
    return [=](CCanvas& canvas) {
        const auto body = [](Coord2f p) { return Box(p, 4, 5.5f, 20, 21.5f, 1); };
        canvas.Raise(body, ink, 1, 0.3f);
    };
}

void Badge(CCanvas& canvas) {
    const auto seal = [](Coord2f p) {
        // The cosine runs through 16 waves in one turn, so the rim has 16 teeth and its radius
        // swings between 49 and 55. The gold ring at 42 stays clear of the notches.
        return Circle(p, 64, 64, 52 + 3 * std::cos(16 * std::atan2(p.y - 64, p.x - 64)));
    };
    canvas.Shadow(seal, 4, 0.7f);
    canvas.Raise(seal, INK_ROOF, 8);
    canvas.Fill([](Coord2f p) { return Ring(Circle(p, 64, 64, 42), 2); }, GOLD);
}

// Ranges of mountains under a low sun or moon. It is dark at the right, where the texts stand, and at both ends.
ArtDraw Banner(const Ink& high, const Ink& low, bool isSnowing) {
    return [=](CCanvas& canvas) {
        constexpr u32 RANGES = 4;
        constexpr Coord2f DISC{330, 78};
        canvas.Each([&](u32 x, u32 y, Coord2f p) {
            // The glow is 1 on the whole disc and falls to about 0.37 at 150 pixels from its rim.
            // Without the max it would go on rising above 1 inside.
            const f32 disc = Circle(p, DISC.x, DISC.y, 34), glow = std::exp(-std::max(disc, 0.0f) / 150);
            // Height and glow can add up to 1.15, hence the limit of 1.
            Ink ink = Mix(high, low, std::min(Ease(-40, 220, p.y) * 0.6f + 0.55f * glow, 1.0f));
            ink = Mix(ink, Mix(INK_SUN, low, 0.2f), std::clamp(0.5f - disc, 0.0f, 1.0f));
            // From the farthest range to the nearest, each painted over the one before. With a
            // noise of 0.5 the ridges lie at 125, 157, 189 and 221, so nearer ranges stand lower;
            // their rock also gets darker and their slopes flatter.
            for (u32 range = 0; range < RANGES; ++range) {
                const f32 depth = static_cast<f32>(range);
                const f32 rough = NoiseLayers(p.x / (150 - 18 * depth) + 7 * depth, 0.5f, 710 + range, 6);
                // Positive below the ridge line. Clamped to 0 to 1 further down, it serves as
                // coverage and gives the ridge a soft edge one pixel wide.
                const f32 below = p.y - (50 + 44 * depth + (150 - 24 * depth) * rough);
                const Ink rock = Mix(low, Mix(high, DARK, 0.6f), 0.35f + 0.21f * depth);
                // The glow tints the rock more the farther it lies below the ridge, up to 60
                // pixels. Snow whitens the ridge itself and is gone 14 pixels down.
                const Ink lit =
                    Mix(rock, low, 0.35f * glow * Ease(0, 60, below) + (isSnowing ? 0.3f * Ease(14, 0, below) : 0));
                ink = Mix(ink, lit, std::clamp(below, 0.0f, 1.0f));
            }
            // Only the peaks of the noise above 0.93 become flakes. This comes after the ranges,
            // so that snow also falls in front of them.
            if (isSnowing) ink = Mix(ink, INK_HORIZON, 0.7f * Ease(0.93f, 1, Noise(p.x / 3, p.y / 3, 715)));
            // The strongest of the three shades counts, not their sum, so the result never passes
            // 1. The right end is fully dark at 1024, so the drawing counts on a canvas of that
            // width.
            const f32 shade = std::max({0.55f * Ease(480, 760, p.x), Ease(90, 0, p.x), Ease(934, 1024, p.x)});
            canvas.Blend(x, y, Mix(ink, DARK, shade), 1);
        });
    };
}

// ---- Goods ----

constexpr f32 NARROW = 185, WHOLE = 256;

// A medallion in rays of light, on a card of this width.
void DrawGoods(CCanvas& canvas, f32 width, u32 motif, const Ink& ink) {
    // Sizes follow the width: a narrow card has a medallion with a radius of about 54, a whole one
    // about 74.
    const Coord2f middle{width / 2, WHOLE * 0.46f};
    const f32 radius = width * 0.29f;
    const auto card = [=](Coord2f p) { return Box(p, 2, 2, width - 2, WHOLE - 2, 9); };
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const Coord2f from{p.x - middle.x, p.y - middle.y};
        // Twelve rays in a turn, with soft sides because the sine is eased between -0.3 and 0.3.
        const f32 ray = Ease(-0.3f, 0.3f, std::sin(12 * std::atan2(from.y, from.x)));
        const f32 light = std::exp(-Length(from) / (radius * 1.3f));
        Ink sky = Mix(Mix(DARK, ink, 0.3f + 0.9f * light), INK_SUN, light * (0.25f + 0.3f * ray));
        for (u32 range = 0; range < 2; ++range) {
            const f32 depth = static_cast<f32>(range);
            // The motif's number is the second noise coordinate, so goods with different motifs
            // get different hills without a seed of their own.
            const f32 top =
                178 + 26 * depth + 44 * NoiseLayers(p.x / 60 + 9 * depth, static_cast<f32>(motif), 700 + range, 4);
            sky = Mix(sky, Mix(ink, DARK, 0.6f + 0.28f * depth), std::clamp(p.y - top, 0.0f, 1.0f));
        }
        // Coverage comes from the card's distance, so the rounded corners and the part of the
        // canvas beside a narrow card are left unpainted here.
        canvas.Blend(x, y, sky, 0.5f - card(p));
    });
    const auto disc = [=](Coord2f p) { return Circle(p, middle.x, middle.y, radius); };
    canvas.Shadow(disc, 9, 0.7f);
    // The negative strength reverses the relief, so the disc looks sunk within the raised gold rim
    // that follows.
    canvas.Raise(disc, Mix(ink, DARK, 0.5f), 22, -0.3f);
    canvas.Raise([&](Coord2f p) { return Ring(disc(p), 6); }, GOLD, 3, 0.8f);
    MotifDraw(canvas, motif, middle, radius * 1.25f, GOLD);
    canvas.Raise([&](Coord2f p) { return Ring(card(p), 4); }, INK_EDGE, 2, 0.8f);
    canvas.Fill([&](Coord2f p) { return Ring(card(p) + 8, 1); }, GOLD.Alpha(0.4f));
    canvas.Grain(0.02f, 702);
}

// One row for each kind: `kind` is added to FILE_STORE_PICTURES, so a kind listed twice would
// claim the same file. The assertion below compares only the number of rows.
constexpr struct {
    EStoreKind kind;
    f32 width;
    EMotif motif;
    Ink ink;
} s_goods[] = {
    {STORE_KIND_FIRST, NARROW, MOTIF_SUN, INK_GRASS},     {STORE_KIND_SECOND, NARROW, MOTIF_WAVES, INK_WATER},
    {STORE_KIND_THIRD, NARROW, MOTIF_PEAKS, INK_ROOF},    {STORE_KIND_EXPANSION, NARROW, MOTIF_MOON, INK_SKY},
    {STORE_KIND_BUNDLE, NARROW, MOTIF_STAR, INK_EARTH},   {STORE_KIND_SKILLS, NARROW, MOTIF_BOOK, INK_SHADE},
    {STORE_KIND_SLOT, WHOLE, MOTIF_SHIELD, INK_WATER},    {STORE_KIND_RENAME, WHOLE, MOTIF_SCROLL, INK_DRY_GRASS},
    {STORE_KIND_MAKEOVER, WHOLE, MOTIF_EYE, INK_CLOTH},   {STORE_KIND_STORAGE, WHOLE, MOTIF_BAG, INK_LEAVES},
    {STORE_KIND_MERCENARY, WHOLE, MOTIF_BLADE, INK_ROOF}, {STORE_KIND_COSTUME, WHOLE, MOTIF_GEM, INK_FIRE},
    {STORE_KIND_UNLOCK, WHOLE, MOTIF_KEY, INK_ROCK},
};
static_assert(std::size(s_goods) == STORE_KINDS);

void SkillsPreview(CCanvas& canvas) {
    constexpr struct {
        EMotif motif;
        Ink ink;
    } SKILLS[] = {
        {MOTIF_BLADE, INK_ROOF}, {MOTIF_SUN, INK_WATER}, {MOTIF_SHIELD, INK_LEAVES}, {MOTIF_FLAME, INK_EARTH}};
    for (u32 i = 0; i < std::size(SKILLS); ++i) {
        // Two tiles to a row, each reaching 28 pixels from its middle: they span 5 to 61 and 67 to
        // 123, which leaves even margins on a canvas of 128.
        const f32 x = i % 2 ? 95 : 33, y = i / 2 ? 95 : 33;
        const auto tile = [=](Coord2f p) { return Box(p, x - 28, y - 28, x + 28, y + 28, 4); };
        canvas.Raise(tile, SKILLS[i].ink, 8, 0.3f);
        canvas.Raise([&](Coord2f p) { return Ring(tile(p), 2); }, INK_EDGE, 1.5f);
        MotifDraw(canvas, SKILLS[i].motif, {x, y}, 38, INK_TEXT);
    }
}

}  // namespace

// Registers every drawing above. ArtAdd is given no size here, so drawings with fixed coordinates
// must suit the canvas that their id brings; ArtAddFile states its size. Ids listed together share
// one drawing.
void ArtAddStore() {
    ArtAdd({200552}, Panel(0.8f));
    ArtAdd({200554}, Panel(1));
    ArtAdd({200541}, Tab(MOTIF_FLAG));
    ArtAdd({200542}, Tab(MOTIF_ARROW));
    ArtAdd({200543}, Tab(MOTIF_BAG));
    ArtAdd({200544}, Tab(MOTIF_COIN));
    ArtAdd({200547}, Tab(MOTIF_PLUS));
    ArtAdd({200548}, TabStrip);
    ArtAdd({200556}, Rows([](f32 y) { return DARK.Alpha(0.35f + 0.5f * y * y); }));  // over the backdrop
    ArtAdd({200559}, Rule);
    ArtAdd({200563}, Rows([](f32 y) { return Mix(DARK, INK_WOOD, 0.3f * y).Alpha(0.95f); }));  // the top bar
    ArtAdd({296963}, HoverLight);
    ArtAdd({296965}, Rows([](f32) { return DARK; }));  // beside the banner
    ArtAdd({296979}, Rows([](f32 y) {                  // its upper three quarters are shown
               // The lower border starts at 0.71 because the shown part ends at 0.75, which leaves
               // a band as thick as the 0.04 at the top.
               return y < 0.04f || y > 0.71f ? INK_EDGE : Mix(INK_WOOD, INK_PANEL, 0.35f + 0.7f * y);
           }));
    ArtAdd({327189}, Rows([](f32 y) { return Mix(Mix(DARK, INK_SHADE, 0.25f), DARK, y); }));
    ArtAdd({327193}, [](CCanvas& canvas) { DrawGoods(canvas, WHOLE, MOTIF_MOON, INK_SKY); });
    ArtAdd({341296}, PromoButton(INK_ROOF));
    ArtAdd({341298}, PromoButton(INK_WOOD));
    ArtAdd({341300, 353690}, Banner(Mix(INK_NIGHT, INK_WATER, 0.4f), Mix(INK_SKY, INK_HORIZON, 0.2f), true));
    ArtAdd({337049, 347722, 352364, 354847, 357498, 361133, 365004, 368340, 369093, 369559, 369561, 369563, 369565,
            369567, 369569, 371688, 373561, 375812},
           Banner(Mix(INK_NIGHT, INK_ROOF, 0.4f), Mix(INK_FIRE, INK_SUN, 0.4f), false));
    ArtAdd({366331}, Badge);

    // The closures keep a reference to their row, which stays valid because `s_goods` has static
    // storage. A local table would need a copy instead.
    for (const auto& goods : s_goods)
        ArtAddFile(FILE_STORE_PICTURES + goods.kind, {256, 256},
                   [&goods](CCanvas& canvas) { DrawGoods(canvas, goods.width, goods.motif, goods.ink); });
    ArtAddFile(FILE_STORE_SKILLS_PREVIEW, {128, 128}, SkillsPreview);
}
