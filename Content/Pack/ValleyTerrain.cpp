#include <cmath>

#include "Pack/Art/Canvas.h"
#include "Pack/Grounds.h"
#include "Pack/PackMap.h"
#include "Pack/Valley.h"

// The land of the valley: its heights, what grows and lies on it, and the shadows on it.

namespace {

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
    GroundsSettle(land);
    const CShadow shadow;
    land.isShadowed = [&](i32 x, i32 y) {
        return shadow.IsShadowed(placeOf((static_cast<f32>(x) + 0.5f) / 8, (static_cast<f32>(y) + 0.5f) / 8));
    };
    land.shadowColor = 1 << 5 | 1;  // a trace of the sky
    GroundsAddTo(land);
    return land.Write();
}
