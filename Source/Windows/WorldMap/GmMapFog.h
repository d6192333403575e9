#pragma once
#include "Base/File.h"
#include "Windows/WorldMap/GmMapModels.h"

// The coloured pictures of a world, which are transparent where the character hasn't been: the chunks from near by,
// the satellite's tiles from far away.

constexpr u32 MAP_CELL = 32;  // map units on a side of what is explored at once

struct MapExploration {
    static MapExploration OfCharacter();

    bool IsExplored(Coord2i cell) const;  // nothing is, outside of the grid
    // 0 to 1: the share of the four cells around the cell's upper left corner.
    f32 GetCorner(Coord2i cell) const;
    u64 GetBlockAlpha(Coord2i cell) const;  // the sixteen nibbles of a DXT3 block that covers the cell

    Coord2u dims;
    std::span<const u32> bits;
};
bool MapIsExplored(Coord2f point);  // all is, as long as the character has no grid

// Holds the chunks that are in view or were a moment ago. Making one takes long, so that is done for one in a frame;
// only the first view waits for all of its own.
class CMapChunkCache {
public:
    explicit CMapChunkCache(u32 world);

    void SetVisibleArea(const MapArea& area);
    void Process(f32 seconds);
    void Explore(const MapArea& area);
    void Render(f32 opacity) const;
    u32 CountBuilt() const;

private:
    static constexpr f32 FADE_SECONDS = 0.25f;

    struct MapChunk {
        Coord2i place;
        f32 lastTouched = 0;
        f32 fade = FADE_SECONDS;     // left of fading in
        TUiHandle<HFile> file = {};  // until it is built
        MapModel model = {};
    };
    enum EMaterial { MATERIAL_REFUSED, MATERIAL_UNTRIED, MATERIAL_VALID };

    void TouchVisible();
    void Touch(Coord2i place);
    void BuildChunk(MapChunk& chunk);

    u32 m_world;
    MapTexture m_mask;
    std::vector<MapChunk> m_chunks;  // the oldest first
    Rect4i m_visible;                // in chunks
    f32 m_time = 0;
    bool m_loadsImmediately = true;
    EMaterial m_materialFlags = MATERIAL_UNTRIED;
};

class CMapSatellite {
public:
    CMapSatellite(u32 world, const Rect4f& fullMap);

    void Explore(const MapArea& area);
    void Render(f32 opacity) const;

private:
    void UpdateFog(const Rect4i& texels);
    void UpdateTileFog(u32 tile, const Rect4i& texels);

    Coord2u m_grid;
    i32 m_tileSize;  // texels
    std::vector<MapTexture> m_tiles;
    MapModel m_model;
};
