/*
 * Paints one texture for each ground and fits a land's ground numbers to what its tiles can hold.
 * DrawGround builds a plain image from noise, pebbles and the inks in s_looks, with the cover in
 * alpha, and then compresses it; GroundsPack runs it as one job per ground. GroundsAddTo names the
 * same files in a land, so both count from FILE_MAP_TEXTURES by ground number. GroundsSettle
 * changes only the land's tiles.
 */
#include "Pack/Grounds.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "Map/Terrain/TrnTexFile.h"
#include "Map/Zones/ZnInternal.h"
#include "Pack/Art/Canvas.h"
#include "Pack/Pack.h"
#include "Pack/Shapes.h"
#include "Text/ConstFile.h"

namespace {

struct Look {
    Ink light, dark;
    // Alpha rises while the cover goes from 0.5 - softness to 0.5 + softness: for 0.3, from 0.2 to
    // 0.8.
    f32 softness;  // of its edges
    f32 stretch;   // cliffs have layers
    f32 stones;    // how much of it
    u8 surface;    // what steps sound like
};
// Indexed by EGround, so the rows keep the order of that enum.
const Look s_looks[GROUNDS] = {
    {Mix(INK_EARTH, INK_WATER, 0.4f), Mix(INK_WATER, INK_PANEL, 0.3f), 0.3f, 1, 0.2f, 24},
    {Mix(INK_ROCK, INK_EARTH, 0.3f), Mix(INK_ROCK, INK_PANEL, 0.5f), 0.15f, 0.3f, 0, 12},
    {Mix(INK_ROCK, INK_DRY_GRASS, 0.2f), Mix(INK_ROCK, INK_PANEL, 0.35f), 0.15f, 1, 0, 12},
    {Mix(INK_ROCK, INK_HORIZON, 0.25f), Mix(INK_ROCK, INK_EARTH, 0.5f), 0.2f, 1, 1, 20},
    {Mix(INK_HORIZON, INK_DRY_GRASS, 0.6f), Mix(INK_DRY_GRASS, INK_EARTH, 0.5f), 0.35f, 1, 0, 24},
    {Mix(INK_EARTH, INK_HORIZON, 0.36f), Mix(INK_EARTH, INK_DRY_GRASS, 0.12f), 0.25f, 1, 0.25f, 20},
    {Mix(INK_GRASS, INK_EARTH, 0.3f), Mix(INK_LEAVES, INK_PANEL, 0.25f), 0.3f, 1, 0, 16},
    {Mix(INK_DRY_GRASS, INK_GRASS, 0.3f), Mix(INK_DRY_GRASS, INK_LEAVES, 0.75f), 0.14f, 1, 0, 4},
    {Mix(INK_GRASS, INK_DRY_GRASS, 0.2f), Mix(INK_LEAVES, INK_PANEL, 0.1f), 0.2f, 1, 0, 4},
    {Mix(INK_ROCK, INK_HORIZON, 0.35f), Mix(INK_ROCK, INK_PANEL, 0.4f), 0.08f, 1, 0, 12},
};

// Noise over a square whose edges look alike, also upside down: so any piece fits beside any other.
f32 EdgedNoise(Coord2f at, f32 steps, f32 stretch, u32 seed) {
    const auto fold = [](f32 t) { return std::min(t, 1 - t); };
    constexpr f32 RIM = 0.06f;
    const f32 nearX = 1 - std::min(fold(at.x) / RIM, 1.0f), nearY = 1 - std::min(fold(at.y) / RIM, 1.0f);
    const f32 inside = Noise(at.x * steps * stretch, at.y * steps, seed);
    // Folding leaves only the distance to the nearer corner, so 0.1 and 0.9 along an edge read the
    // same noise. Inside, both weights are 0, and the floor of 0.001 prevents a division by zero.
    const f32 edge = (nearX * Noise(fold(at.y) * steps, 0, seed) + nearY * Noise(fold(at.x) * steps, 0, seed)) /
                     std::max(nearX + nearY, 0.001f);
    return std::lerp(inside, edge, std::max(nearX, nearY));
}

// Round stones in a shaken grid: 0 between them, 1 on top of one.
f32 Stones(Coord2f at, f32 steps, u32 seed) {
    f32 nearest = 1;
    const f32 column = std::floor(at.x * steps), row = std::floor(at.y * steps);
    // A stone can reach beyond its own cell, so the neighbours are searched too.
    for (f32 y = row - 1; y <= row + 1; ++y)
        for (f32 x = column - 1; x <= column + 1; ++x) {
            if (x < 0 || y < 0 || x >= steps || y >= steps) continue;
            const Coord2f middle = {x + 0.25f + 0.5f * Noise(x * 7.3f, y * 3.1f, seed),
                                    y + 0.25f + 0.5f * Noise(x * 2.7f, y * 9.1f, seed + 1)};
            const f32 size = 0.35f + 0.3f * Noise(x * 5.5f, y * 6.1f, seed + 2);
            nearest = std::min(nearest, Length({at.x * steps - middle.x, at.y * steps - middle.y}) / size);
        }
    return 1 - nearest;
}

// Pebbles are light, and have a shadow beside them. `share`: of the places that have one, roughly.
f32 GetPebbleShade(Coord2f at, f32 share, u32 seed) {
    constexpr f32 STEPS = 12;
    const auto cover = [=](Coord2f p) {
        return Ease(0.75f - 0.6f * share, 0.9f - 0.6f * share, Stones(p, STEPS, seed));
    };
    const f32 here = cover(at), chosen = Ease(0.85f - share, 1 - share, Noise(at.x * 7, at.y * 7, seed + 6));
    // Shade counts towards dark: a stone takes away up to 0.45, and one lying 0.014 to the left
    // adds up to 0.4 where this point is bare.
    return chosen * (0.4f * cover(at - Coord2f{0.014f, 0}) * (1 - here) - 0.45f * here);
}

// What a piece covers of its tile: the lower half, the upper right corner, the left half or the lower right corner.
f32 GetCover(u32 piece, Coord2f at) {
    // Each passes 0.5 at the middle of the sides its outline crosses: the upper right corner is 1
    // - y along the right side and x along the upper one. So the outlines of neighbouring pieces
    // can meet.
    const f32 covers[] = {at.y, at.x * (1 - at.y), 1 - at.x, at.x * at.y};
    return covers[piece];
}

PackData DrawGround(EGround ground) {
    const Look& look = s_looks[ground];
    const auto [width, height] = TRN_HTILE_TEXELS;
    u8** const plain = GrImageAlloc(GR_FORMAT_ARGB8888, TRN_HTILE_TEXELS);
    GrColor* pixel = reinterpret_cast<GrColor*>(plain[0]);
    const u32 seed = 700 + ground * 50;
    for (u32 y = 0; y < height; ++y)
        for (u32 x = 0; x < width; ++x) {
            // Four pieces lie in two rows of two. The image may not be taller than wide, as
            // GetCover knows only pieces 0 to 3.
            const u32 half = width / 2, piece = x / half + y / half * 2, own = seed + piece * 10;
            const Coord2f at = {(static_cast<f32>(x % half) + 0.5f) / static_cast<f32>(half),
                                (static_cast<f32>(y % half) + 0.5f) / static_cast<f32>(half)};
            const auto grain = [&](f32 steps, u32 octave) {
                return EdgedNoise(at, steps, look.stretch, own + octave) - 0.5f;
            };
            const f32 coarse = 0.3f * grain(5, 0) + 0.45f * grain(15, 1),
                      fine = 0.7f * grain(36, 2) + 0.6f * grain(80, 4);
            f32 shade = 0.55f + coarse + fine;
            if (ground == GROUND_ROCK || ground == GROUND_CLIFF)  // smoother, with cracks
                shade +=
                    0.5f * (1 - Ease(0, 0.035f, std::fabs(grain(3, 7) + 0.15f * grain(12, 8)))) - 0.6f * fine - 0.1f;
            if (look.stones > 0) shade += GetPebbleShade(at, look.stones, own);
            if (ground == GROUND_PAVING) {  // slabs with dark joints
                const f32 slabs = 3, row = at.y * slabs, column = at.x * slabs;
                const auto joint = [](f32 t) { return std::min(t - std::floor(t), std::ceil(t) - t); };
                // With a shade of 0.55 before this, a slab comes out at 0.19 and a joint at 0.89.
                shade = 0.35f * shade + 0.7f * (1 - Ease(0.02f, 0.07f, std::min(joint(row), joint(column))));
            }
            const Ink ink = Mix(look.light, look.dark, std::clamp(shade, 0.0f, 1.0f));
            // 1 in the middle of the piece and 0 on its edges, so the noise makes the outline
            // ragged without moving the points where it crosses the sides.
            const f32 inside = 16 * at.x * (1 - at.x) * at.y * (1 - at.y);
            const f32 cover = GetCover(piece, at) + std::sqrt(inside) * (0.35f * grain(7, 3) + 0.45f * grain(30, 5));
            const auto byte = [](f32 value) { return static_cast<u32>(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f); };
            *pixel++ = GrColorMake(byte(ink.red), byte(ink.green), byte(ink.blue),
                                   byte(Ease(0.5f - look.softness, 0.5f + look.softness, cover)));
        }
    // The levels must exist before the compression below, which copies them all; only after that
    // can the plain image go.
    GrImageBuildMips(plain, nullptr, GR_FORMAT_ARGB8888, width, height, 1, 0, 0);
    const u32 levels = GrImageCalcLevelCount(TRN_HTILE_TEXELS);
    const TrnImage packed(GrImageAlloc(GR_FORMAT_DXT3, TRN_HTILE_TEXELS));
    GrImageBlt(packed.get(), nullptr, GR_FORMAT_DXT3, plain, nullptr, GR_FORMAT_ARGB8888, TRN_HTILE_TEXELS, levels, 0);
    GrImageFree(plain);
    TArray<u8> file;
    if (!GrImageWrite(file, u"attx", packed.get(), nullptr, GR_FORMAT_DXT3, TRN_HTILE_TEXELS, levels))
        PackError("Ground texture", "it can't be written");
    return {file.begin(), file.end()};
}

// That the corners of a tile would need.
u32 CountPieces(const std::array<u8, 4>& corners) {
    u32 count = 0;
    const u8 lowest = std::ranges::min(corners);
    for (u32 ground = 0; ground < GROUNDS; ++ground) {
        u32 mask = 0;
        for (u32 i = 0; i < 4; ++i)
            mask |= (corners[i] == ground) << i;
        // The lowest ground counts once, whatever its corners. Another counts twice if the table
        // has a second piece for its mask, so four different grounds make at least four.
        if (mask) count += ground == lowest || TRN_SLOT_PIECES[mask][1] == TRN_PIECE_NONE ? 1 : 2;
    }
    return count;
}

}  // namespace

void GroundsPack() {
    for (u32 ground = 0; ground < GROUNDS; ++ground)
        PackAddJob([ground] { PackStore(FILE_MAP_TEXTURES + ground, DrawGround(static_cast<EGround>(ground))); });
}

void GroundsAddTo(StoredTerrain& land) {
    constexpr u32 BARE = 1 << GROUND_LAKE_BED | 1 << GROUND_CLIFF | 1 << GROUND_ROCK | 1 << GROUND_SAND |
                         1 << GROUND_PATH | 1 << GROUND_GRAVEL | 1 << GROUND_PAVING;
    // Cleared so that entry n belongs to ground n; the textures are only added to.
    land.types.clear();
    land.ids.clear();
    for (u32 ground = 0; ground < GROUNDS; ++ground) {
        land.textures.push_back(PackFileName(FILE_MAP_TEXTURES + ground));
        land.types.push_back(static_cast<u8>(ground));
        u32 id = s_looks[ground].surface;
        // Surface and flags share one byte, so a surface number must leave the bits of the flags
        // free.
        if (BARE >> ground & 1) id |= ZN_TILE_BARE;
        if (ground == GROUND_FOREST) id |= ZN_TILE_RICH;
        land.ids.push_back(static_cast<u8>(id));
    }
}

void GroundsSettle(StoredTerrain& land) {
    const auto isDry = [&](u32 x, u32 y) { return land.heights[y * land.dims.x + x] < 0; };
    // The outermost points are passed over, as they lack neighbours. Adding 1 on the left of the
    // comparison keeps a size of 0 from wrapping round.
    for (u32 y = 1; y + 1 < land.dims.y; ++y)
        for (u32 x = 1; x + 1 < land.dims.x; ++x) {
            u8& ground = land.tiles[y * land.dims.x + x];
            if (ground != GROUND_LAKE_BED) continue;
            for (u32 i = 0; i < 9; ++i)
                if (isDry(x + i % 3 - 1, y + i / 3 - 1)) ground = GROUND_SAND;
        }

    // Comes after the step above, whose sand can bring a further ground into a tile.
    for (u32 pass = 0; pass < 8; ++pass)  // one change may need another beside it
        for (u32 y = 0; y + 1 < land.dims.y; ++y)
            for (u32 x = 0; x + 1 < land.dims.x; ++x) {
                u8* const at = &land.tiles[y * land.dims.x + x];
                if (CountPieces({at[0], at[1], at[land.dims.x], at[land.dims.x + 1]}) <= 3) continue;
                // Three corners now share a ground, so at most two grounds and three pieces
                // remain: lake bed, sand, grass and forest become three of lake bed and one of
                // forest. The two changed corners also belong to the tiles above and to the left,
                // which this pass has already visited.
                at[1] = at[0];
                at[land.dims.x] = at[0];
            }
}
