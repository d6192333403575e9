#pragma once
#include <memory>
#include <set>
#include <string>

#include "Windows/Compass/CompassInternal.h"

// The land under the compass. Its texture is a window onto the picture of the map that wraps around at its edges: when
// the player moves on, only the strip that comes into sight is copied, block by block and still compressed.

class CompassMapWindow {
public:
    using Block = u64;  // of DXT1
    static constexpr i32 BLOCK_TEXELS = 4;
    static constexpr i32 SIZE = 128;  // texels: the compass's range to both sides and a step, as a power of two

    explicit CompassMapWindow(const Rect4f& mapRect);

    Coord2f ToTexels(Coord2f world) const;  // from the north-west corner of the map
    bool Follow(Coord2f centre);            // true: it has changed
    Block GetBlock(Coord2i texel) const { return m_blocks[GetIndex(texel)]; }
    TUiHandle<HGrTexture> CreateTexture() const;

private:
    struct Image {
        std::unique_ptr<u8*, void (*)(u8**)> bits{nullptr, nullptr};
        Coord2u dims;
        Block At(Coord2i texel) const;  // it repeats itself
    };
    struct Chunk {
        Coord2u key{~0u, ~0u};
        Image image;
        u32 loadStamp = 0;
    };

    static u32 GetIndex(Coord2i texel);
    Image LoadDxt1(const char16_t* fileName, bool isConversionNoted);
    void LoadOwnImage();
    void LookAgain();  // for files that were missing
    const Image& GetChunk(Coord2u key);
    Block FindBlock(Coord2i texel);

    Rect4f m_mapRect;
    Rect4i m_validRect;  // the texels of the map
    Rect4i m_filledRect;
    Rect4i m_placement;  // on the world map
    u32 m_world;
    u32 m_updateCount = 0;
    std::set<std::u16string> m_missing;  // files that may still be on their way
    u32 m_ownImage;                      // file id; 0: the map's part of the world map is shown
    Image m_missionImage;
    Image m_pattern;  // where there is no picture
    Chunk m_chunks[4];
    Block m_blocks[SIZE * SIZE / (BLOCK_TEXELS * BLOCK_TEXELS)] = {};
};

class CompassMap {
public:
    CompassMap();
    void AddModels(FrameId frameId) const { UiAddModel(frameId, m_model, FRAME_BOX_LAYER); }
    void Update(const CompassView& view);

private:
    CompassMapWindow m_window;
    UiModelHandle m_model;
};

// The ring over the land, whose rose turns with the camera.
class CompassModel {
public:
    CompassModel();
    void AddModels(FrameId frameId) const { UiAddModel(frameId, m_model, FRAME_IMAGE_LAYER); }
    void Update(const CompassView& view);

private:
    UiModelHandle m_model;
};

Rect4i CompassGetPlacement();  // of the current map on the world map
