#include <algorithm>
#include <array>
#include <bit>

#include "Map/Terrain/TrnTexFile.h"
#include "Map/Zones/ZnInternal.h"
#include "Pack/Art/Canvas.h"
#include "Pack/Map/StoredTerrain.h"
#include "Pack/PackMap.h"
#include "Pack/Valley.h"
#include "Text/ConstFile.h"

// The land of the valley: its heights, what grows and lies on it, and the shadows on it.

namespace {

enum EGround : u8 {  // a higher one lies over the others
    GROUND_LAKE_BED,
    GROUND_CLIFF,
    GROUND_ROCK,
    GROUND_GRAVEL,
    GROUND_SAND,
    GROUND_PATH,
    GROUND_FOREST,
    GROUND_DRY_GRASS,
    GROUND_GRASS,
    GROUND_PAVING,
    GROUNDS,
};

// ---- Textures ----

struct Look {
    Ink light, dark;
    f32 softness;  // of its edges
    f32 stretch;   // cliffs have layers
    f32 stones;    // how much of it
    u8 surface;    // what steps sound like
};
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
    const f32 edge = (nearX * Noise(fold(at.y) * steps, 0, seed) + nearY * Noise(fold(at.x) * steps, 0, seed)) /
                     std::max(nearX + nearY, 0.001f);
    return std::lerp(inside, edge, std::max(nearX, nearY));
}

// Round stones in a shaken grid: 0 between them, 1 on top of one.
f32 Stones(Coord2f at, f32 steps, u32 seed) {
    f32 nearest = 1;
    const f32 column = std::floor(at.x * steps), row = std::floor(at.y * steps);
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
    return chosen * (0.4f * cover(at - Coord2f{0.014f, 0}) * (1 - here) - 0.45f * here);
}

// What a piece covers of its tile: the lower half, the upper right corner, the left half or the lower right corner.
f32 GetCover(u32 piece, Coord2f at) {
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
                shade = 0.35f * shade + 0.7f * (1 - Ease(0.02f, 0.07f, std::min(joint(row), joint(column))));
            }
            const Ink ink = Mix(look.light, look.dark, std::clamp(shade, 0.0f, 1.0f));
            const f32 inside = 16 * at.x * (1 - at.x) * at.y * (1 - at.y);
            const f32 cover = GetCover(piece, at) + std::sqrt(inside) * (0.35f * grain(7, 3) + 0.45f * grain(30, 5));
            const auto byte = [](f32 value) { return static_cast<u32>(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f); };
            *pixel++ = GrColorMake(byte(ink.red), byte(ink.green), byte(ink.blue),
                                   byte(Ease(0.5f - look.softness, 0.5f + look.softness, cover)));
        }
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

// ---- What lies where ----

// Grass grows on the ledges of high cliffs, which are too far away to show plants.
bool IsLedge(Coord2f at, f32 height) {
    const f32 layer = height / 420 + 1.1f * Noise(at.x / 500, at.y / 500, 83);
    return height > 160 && layer - std::floor(layer) < 0.3f + 0.25f * Noise(at.x / 160, at.y / 160, 84);
}

EGround ChooseGround(Coord2f at) {
    const f32 height = ValleyHeight(at);
    const f32 slope = ValleySlope(at);
    const auto distance = [at](Coord2f to) { return Length({at.x - to.x, at.y - to.y}); };
    const f32 patches = Noise(at.x / 800, at.y / 800, 81), spots = Noise(at.x / 260, at.y / 260, 82);
    if (slope > 0.7f && IsLedge(at, height)) return patches > 0.5f ? GROUND_DRY_GRASS : GROUND_GRASS;
    if (slope > 1.65f) return GROUND_CLIFF;  // also where it stands in the lake
    if (height < -14) return GROUND_LAKE_BED;
    if (slope > 1.15f + 0.5f * spots && height > 100) return GROUND_CLIFF;  // banks are green
    if (slope > 0.7f + 0.6f * patches && height > 100) return GROUND_ROCK;
    if (distance(VALLEY_RUIN) < 220 + 70 * spots) return GROUND_PAVING;
    if (ValleyPathDistance(at) < 90) return GROUND_PATH;
    if (height < 14 + 14 * spots) return GROUND_SAND;
    if (distance(VALLEY_HOUSES) < 230 + 160 * spots) return GROUND_GRAVEL;
    if (ValleyIsWooded(at)) return GROUND_FOREST;
    return patches + 0.4f * spots > 0.75f ? GROUND_DRY_GRASS : GROUND_GRASS;
}

// A tile has room for three pieces of textures; see what its corners would need.
u32 CountPieces(const std::array<u8, 4>& corners) {
    u32 count = 0;
    const u8 lowest = std::ranges::min(corners);
    for (u32 ground = 0; ground < GROUNDS; ++ground) {
        u32 mask = 0;
        for (u32 i = 0; i < 4; ++i)
            mask |= (corners[i] == ground) << i;
        if (mask) count += ground == lowest || TRN_SLOT_PIECES[mask][1] == TRN_PIECE_NONE ? 1 : 2;
    }
    return count;
}

void SimplifyTiles(StoredTerrain& land) {
    for (u32 pass = 0; pass < 8; ++pass)  // one change may need another beside it
        for (u32 y = 0; y + 1 < land.dims.y; ++y)
            for (u32 x = 0; x + 1 < land.dims.x; ++x) {
                u8* const at = &land.tiles[y * land.dims.x + x];
                if (CountPieces({at[0], at[1], at[land.dims.x], at[land.dims.x + 1]}) <= 3) continue;
                at[1] = at[0];
                at[land.dims.x] = at[0];
            }
}

// ---- Shadows ----

class CShadow {
public:
    CShadow() : m_heights(SIDE * SIDE) {
        for (u32 y = 0; y < SIDE; ++y)
            for (u32 x = 0; x < SIDE; ++x)
                m_heights[y * SIDE + x] =
                    ValleyHeight({static_cast<f32>(x) * STEP - EDGE, static_cast<f32>(y) * STEP - EDGE});
        m_highest = std::ranges::max(m_heights);
    }

    bool IsShadowed(Coord2f at) const {                      // the sun of maps is in the west; far hills don't count
        constexpr f32 RISE = VALLEY_SUN_RISE, GRAZING = 12;  // where the rays graze a slope it would be striped
        const f32 start = GetHeight(at);
        for (f32 way = 30; way < 1500 && start + RISE * way < m_highest; way += 45)
            if (GetHeight({at.x - way, at.y}) > start + GRAZING + RISE * way) return true;
        return ValleyIsShadedByProps(at, start);
    }

private:
    static constexpr f32 STEP = 48, EDGE = 3000;  // so much of the country around the valley counts, too
    static constexpr u32 SIDE = static_cast<u32>((VALLEY_SIZE + 2 * EDGE) / STEP) + 1;

    f32 GetHeight(Coord2f at) const {
        constexpr f32 LAST = SIDE - 1.001f;
        const f32 x = std::clamp((at.x + EDGE) / STEP, 0.0f, LAST), y = std::clamp((at.y + EDGE) / STEP, 0.0f, LAST);
        const f32 column = std::floor(x), row = std::floor(y);
        const f32* const h = &m_heights[static_cast<u32>(row) * SIDE + static_cast<u32>(column)];
        return std::lerp(std::lerp(h[0], h[1], x - column), std::lerp(h[SIDE], h[SIDE + 1], x - column), y - row);
    }

    std::vector<f32> m_heights;
    f32 m_highest;
};

}  // namespace

StoredChunk PackValleyTerrain() {
    constexpr u32 TILES = static_cast<u32>(VALLEY_SIZE / XY_DIST);
    StoredTerrain land({TILES, TILES});
    const auto placeOf = [](f32 column, f32 row) { return Coord2f{column * XY_DIST, VALLEY_SIZE - row * XY_DIST}; };
    const auto pointOf = [&](u32 x, u32 y) { return placeOf(static_cast<f32>(x), static_cast<f32>(y)); };
    land.SetHeights([&](u32 x, u32 y) { return -ValleyHeight(pointOf(x, y)); });
    for (u32 i = 0; i < TILES * TILES; ++i)
        land.tiles[i] = ChooseGround(pointOf(i % TILES, i / TILES));
    SimplifyTiles(land);
    const CShadow shadow;
    land.isShadowed = [&](i32 x, i32 y) {
        return shadow.IsShadowed(placeOf((static_cast<f32>(x) + 0.5f) / 8, (static_cast<f32>(y) + 0.5f) / 8));
    };
    land.shadowColor = 1 << 5 | 1;  // a trace of the sky
    land.types.clear();
    land.ids.clear();
    for (u32 ground = 0; ground < GROUNDS; ++ground) {
        const u32 file = FILE_MAP_TEXTURES + ground;
        PackStore(file, DrawGround(static_cast<EGround>(ground)));
        char16_t name[FILE_ID_MAX_PATH];
        FileIdToPath(file, name);
        land.textures.push_back(name);
        land.types.push_back(static_cast<u8>(ground));
        constexpr u32 BARE = 1 << GROUND_LAKE_BED | 1 << GROUND_CLIFF | 1 << GROUND_ROCK | 1 << GROUND_SAND |
                             1 << GROUND_PATH | 1 << GROUND_GRAVEL | 1 << GROUND_PAVING;
        u32 id = s_looks[ground].surface;
        if (BARE >> ground & 1) id |= ZN_TILE_BARE;
        if (ground == GROUND_FOREST) id |= ZN_TILE_RICH;
        land.ids.push_back(static_cast<u8>(id));
    }
    return land.Write();
}
