#include "Pack/Art/Art.h"
#include "Pack/Shore.h"
#include "Pack/Valley.h"
#include "Text/ConstWorldMap.h"

// The pictures of the world map and of the compass: the valley from above, in a country of mountains, woods and lakes
// that falls to the sea in the south-east. Salters' Shore lies further along the same coast. Places are in map units,
// with y downwards.

namespace {

constexpr f32 MAP_UNIT = 96;
constexpr u32 SATELLITE_UNITS = 8;  // on a side of one of its texels

Coord2f ToValley(Coord2f place, u32 world = WORLD_OF_THE_VALLEY) {
    constexpr Coord2f TO_SHORE{170000, 110000};
    const Rect4i& rect = ConstMissionGetData(0).missionRect;
    if (world == WORLD_OF_THE_SHORE) return ToValley(place) + TO_SHORE;
    return {(place.x - static_cast<f32>(rect.left)) * MAP_UNIT, (static_cast<f32>(rect.bottom) - place.y) * MAP_UNIT};
}

f32 GetDistance(Coord2f at) {  // from the middle of the valley
    return Length({at.x - VALLEY_SIZE / 2, at.y - VALLEY_SIZE / 2});
}

f32 GetRemoteness(Coord2f at) {  // 0 on the valley's own map, 1 in the country
    return Ease(0.5f * VALLEY_SIZE, 0.85f * VALLEY_SIZE, GetDistance(at));
}

f32 GetCountryHeight(Coord2f at) {
    const f32 toSea = (at.x - at.y) / 70000;
    const f32 land = 3600 * (NoiseLayers(at.x / 24000 + 20, at.y / 24000 + 20, 300, 6) - 0.33f) -
                     1500 * Ease(0.2f, 1, toSea) + 1250 * Ease(27000, 5000, GetDistance(at));
    const f32 ridges = 1 - std::fabs(2 * NoiseLayers(at.x / 7000 + 20, at.y / 7000 + 20, 310, 4) - 1);
    return land + 2300 * Ease(450, 1700, land) * ridges * ridges * ridges;
}

f32 GetHeight(Coord2f at) {
    const f32 remote = GetRemoteness(at);
    return std::lerp(remote < 1 ? ValleyHeight(at) : 0, remote > 0 ? GetCountryHeight(at) : 0, remote);
}

struct Spot {
    Coord2f at;  // as the valley counts
    f32 height;
    Coord2f slope;  // rise to the east and to the south
    f32 texel;      // its side
};

f32 GetLight(const Spot& spot) {  // -1 to 1
    const f32 light = spot.slope.x * 0.6f + spot.slope.y * 0.8f;
    return light / (1 + std::fabs(light));
}

// ---- In colours ----

Ink PaintWater(const Spot& spot) {
    const Ink shallow = Mix(INK_WATER, INK_SKY, 0.55f), deep = Mix(INK_WATER, INK_SKY, 0.12f);
    return Mix(shallow, deep, Ease(0, -280, spot.height));
}

Ink PaintLand(const Spot& spot) {
    const auto [x, y] = spot.at + Coord2f{200000, 200000};
    const f32 remote = GetRemoteness(spot.at), patches = Noise(x / 900, y / 900, 320);
    Ink ink = Mix(INK_GRASS, INK_DRY_GRASS, 0.15f + 0.4f * Ease(0.35f, 0.9f, patches));

    const f32 woods = std::lerp(Ease(480, 720, spot.height + 400 * patches),
                                Ease(0.48f, 0.54f, NoiseLayers(x / 6000, y / 6000, 321, 4)), remote);
    const f32 crowns = Noise(x / (1.7f * spot.texel), y / (1.7f * spot.texel), 326);
    const Ink leaves = CCanvas::Light(INK_LEAVES, 0.4f * crowns - 0.33f);
    ink = Mix(ink, leaves, woods * Ease(2000, 1500, spot.height));

    const f32 rock = std::max(Ease(0.8f, 1.25f, Length(spot.slope)), Ease(1700, 2400, spot.height));
    ink = Mix(ink, Mix(INK_ROCK, INK_EARTH, 0.3f), 0.85f * rock);
    ink = Mix(ink, Mix(INK_HORIZON, INK_SKY, 0.15f), Ease(3000, 3400, spot.height + 300 * patches));
    ink = Mix(ink, Mix(INK_HORIZON, INK_DRY_GRASS, 0.4f), Ease(35, 10, spot.height));
    if (remote == 0) ink = Mix(ink, Mix(INK_EARTH, INK_HORIZON, 0.6f), Ease(130, 50, ValleyPathDistance(spot.at)));
    const f32 light = GetLight(spot);
    return CCanvas::Light(ink, light * (light > 0 ? 0.55f : 0.9f));
}

Ink PaintColors(const Spot& spot) {
    const f32 shore = std::max(Length(spot.slope) * spot.texel, 1.0f);  // so high is one texel of it
    const f32 dry = Ease(-shore / 2, shore / 2, spot.height);
    return dry > 0 ? Mix(PaintWater(spot), PaintLand(spot), dry) : PaintWater(spot);
}

// ---- In brown ink ----

Ink PaintParchment(const Spot& spot) {
    const auto [x, y] = spot.at + Coord2f{200000, 200000};
    Ink ink = Mix(INK_HORIZON, INK_EDGE, 0.2f + 0.4f * NoiseLayers(x / 9000, y / 9000, 330, 5));
    // In texels from the coast, which is drawn softly: the map is shown larger than this.
    const f32 inland = spot.height / std::max(Length(spot.slope) * spot.texel, 1.0f), dry = Ease(-0.75f, 0.75f, inland);
    ink = Mix(ink, INK_WATER, 0.22f * (1 - dry));
    ink = Mix(ink, INK_WOOD, 0.75f * dry * std::max(-GetLight(spot), 0.0f));
    return Mix(ink, INK_WOOD, 0.6f * Ease(1.5f, 0, std::fabs(inland)));
}

// ---- Pictures ----

void DrawCountry(CCanvas& canvas, u32 world, Coord2f corner, f32 unitsPerTexel, Ink (*paint)(const Spot&)) {
    const auto atOf = [&](Coord2f texel) { return ToValley(corner + texel * unitsPerTexel, world); };
    const u32 pitch = canvas.Dims().x + 2;  // with a texel more on each side
    std::vector<f32> heights(pitch * pitch);
    for (u32 i = 0; i < heights.size(); ++i)
        heights[i] = GetHeight(atOf({static_cast<f32>(i % pitch) - 0.5f, static_cast<f32>(i / pitch) - 0.5f}));
    const f32 texel = unitsPerTexel * MAP_UNIT;
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        const f32* const here = &heights[(y + 1) * pitch + x + 1];
        const Coord2f rise{here[1] - *(here - 1), here[pitch] - *(here - pitch)};
        canvas.Blend(x, y, paint({atOf(p), *here, rise * (0.5f / texel), texel}), 1);
    });
}

void DrawBuildings(CCanvas& canvas, Coord2f corner) {
    const auto draw = [&](Coord2f at, f32 round, const Ink& ink) {
        const Coord2f origin = ToValley(corner);
        const f32 x = std::round((at.x - origin.x) / MAP_UNIT), y = std::round((origin.y - at.y) / MAP_UNIT);
        const auto roof = [=](Coord2f p) { return Box(p, x - 1.5f, y - 1.5f, x + 1.5f, y + 1.5f, round); };
        canvas.Clip(x - 4, y - 4, x + 4, y + 4);
        canvas.Shadow(roof, 1, 0.5f);
        canvas.Raise(roof, ink, 1.5f, 0.4f);
    };
    for (const Coord2f offset : {Coord2f{-330, -40}, {60, -370}, {320, 260}, {-60, 470}})
        draw(VALLEY_HOUSES + offset, 0.3f, INK_ROOF);
    draw(VALLEY_RUIN, 1.5f, Mix(INK_ROCK, INK_HORIZON, 0.4f));
    canvas.Unclip();
}

void AddPicture(u32 fileId, u32 world, EWorldMapLayer layer, Coord2u cell) {
    const WorldRow& row = ConstWorldGetData(world);
    const u32 side = row.chunks.x * CONST_WORLD_CHUNK_SIZE / ConstWorldMapGetGrid(world, layer).x;
    const u32 texels[WORLD_MAP_LAYERS] = {side, row.parchmentTile, side / SATELLITE_UNITS};
    const Coord2f corner{static_cast<f32>(cell.x * side), static_cast<f32>(cell.y * side)};
    ArtAddFile(fileId, {texels[layer], texels[layer]}, [=](CCanvas& canvas) {
        DrawCountry(canvas, world, corner, static_cast<f32>(side) / canvas.Width(),
                    layer == WORLD_MAP_PARCHMENT ? PaintParchment : PaintColors);
        if (layer == WORLD_MAP_CHUNKS && world == WORLD_OF_THE_VALLEY) DrawBuildings(canvas, corner);
    });
}

}  // namespace

static void AddLayer(u32 world, EWorldMapLayer layer) {
    const Coord2u grid = ConstWorldMapGetGrid(world, layer);
    for (u32 i = 0; i < grid.x * grid.y; ++i) {
        const Coord2u cell{i % grid.x, i / grid.x};
        if (const u32 fileId = ConstWorldMapGetFileId(world, layer, cell)) AddPicture(fileId, world, layer, cell);
    }
}

// The shore by itself, as the compass shows it to those who are there: a texel is a map unit, and the edges are lost in
// the mist.
static void DrawShore(CCanvas& canvas) {
    constexpr Coord2f FAR_AWAY{170000, 110000};  // as the colours count, the valley's own ways end
    constexpr f32 SIDE = SHORE_SIZE / MAP_UNIT, MIST = 11;
    canvas.Each([&](u32 x, u32 y, Coord2f p) {
        if (std::max(p.x, p.y) * MAP_UNIT > SHORE_SIZE) return canvas.Blend(x, y, INK_WATER, 1);
        const Coord2f at{p.x * MAP_UNIT, SHORE_SIZE - p.y * MAP_UNIT};
        const auto heightAt = [&](f32 east, f32 south) {
            return ShoreHeight({at.x + east * MAP_UNIT / 2, at.y - south * MAP_UNIT / 2});
        };
        const Coord2f rise{heightAt(1, 0) - heightAt(-1, 0), heightAt(0, 1) - heightAt(0, -1)};
        const Ink land = PaintColors({at + FAR_AWAY, heightAt(0, 0), rise * (1 / MAP_UNIT), MAP_UNIT});
        const f32 sand = Ease(0.75f * SHORE_RING_RADIUS, 0.65f * SHORE_RING_RADIUS, Length(at - SHORE_RING));
        const f32 toEdge = -Box(p, 0, 0, SIDE, SIDE, SIDE / 2.7f) * (0.4f + Noise(p.x / 6, p.y / 6, 345));
        const Ink clear = Mix(land, Mix(INK_HORIZON, INK_DRY_GRASS, 0.4f), sand);
        canvas.Blend(x, y, Mix(ArtBeyondMap(p), clear, Ease(0, MIST, toEdge)), 1);
    });
}

void ArtAddWorldMap() {
    // Maps take only pictures that are stored in blocks, as large ones are: the land lies in a corner.
    constexpr u32 SIDE = 512, THE_QUAY = 2;
    ArtAddFile(ConstMissionGetData(THE_QUAY).minimap, {SIDE, SIDE}, DrawShore);
    for (const u32 world : {WORLD_OF_THE_VALLEY, WORLD_OF_THE_SHORE})
        for (const EWorldMapLayer layer : {WORLD_MAP_CHUNKS, WORLD_MAP_PARCHMENT, WORLD_MAP_SATELLITE})
            AddLayer(world, layer);
}
