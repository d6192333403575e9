#pragma once
#include "Map/MapTypes.h"
#include "Model/MdlApi.h"

// Overlays: pictures that the game lays onto the ground or onto a surface of a prop, such as the marks under
// characters. Each is an object behind a handle and leaves the map with its last handle.

using HMapOverlay = THandle<struct HMapOverlayTag>;
constexpr u32 MAP_KEY_OVERLAY = HANDLE_KEY("ovrl");

enum EMapOverlayLayer : u32 {
    MAP_OVERLAY_PULSE_ALPHA = 0x1,
    MAP_OVERLAY_OTHER_COLOR = 0x2,  // takes the overlay's colour and opacity
    MAP_OVERLAY_PULSE_SCALE = 0x4,
    MAP_OVERLAY_OTHER_ALPHA = 0x8,  // darkens what lies under it
    MAP_OVERLAY_ROTATE = 0x10,
};
enum EMapOverlayParam : u32 {
    MAP_OVERLAY_ALPHA_DEPTH = 0,  // above 0, at most 1
    MAP_OVERLAY_ALPHA_PHASE = 1,  // seconds
    MAP_OVERLAY_ALPHA_RATE = 2,   // a second
    MAP_OVERLAY_SCALE_DEPTH = 3,
    MAP_OVERLAY_SCALE_PHASE = 4,
    MAP_OVERLAY_SCALE_RATE = 5,
    MAP_OVERLAY_SPIN = 6,  // radians a second
    MAP_OVERLAY_PARAMS = 7,
};
struct MapOverlayParam {
    u32 layer;
    u32 param;
    f32 value;
};

// Sizes are half widths around the position; the rectangle lies around the position, too, turned into the direction.
// One layer for each texture. `layerFlags` (EMapOverlayLayer) is as long as the textures, or empty for none.
HMapOverlay MapOverlayCreateRect(const Rect4f& rect, std::span<const HGrTexture> textures,
                                 std::span<const u32> layerFlags);
HMapOverlay MapOverlayCreateRadius(f32 radius, std::span<const HGrTexture> textures, std::span<const u32> layerFlags);
void MapOverlaySetPosition(HMapOverlay overlay, const MapPoint& point, Coord2f direction);
void MapOverlaySetRect(HMapOverlay overlay, const Rect4f& rect);
void MapOverlaySetRadius(HMapOverlay overlay, f32 radius);
void MapOverlaySetScale(HMapOverlay overlay, f32 scale);  // at most 1
void MapOverlaySetColor(HMapOverlay overlay, GrColor color);
void MapOverlaySetAlpha(HMapOverlay overlay, u8 alpha);
void MapOverlaySetParams(HMapOverlay overlay, std::span<const MapOverlayParam> params);
void MapOverlaySetLayerTexture(HMapOverlay overlay, u32 layer, HGrTexture texture);
HGrTexture MapOverlayGetTexture(HMapOverlay overlay, u32 layer);  // a new handle
void MapOverlayHide(HMapOverlay overlay);
void MapOverlayShow(HMapOverlay overlay);

// ---- For the map ----
struct CMapOverlays;
CMapOverlays* MapOverlayListCreate();
void MapOverlayListDestroy(CMapOverlays* overlays);    // every overlay must be gone
void MapOverlayInvalidateAll(CMapOverlays& overlays);  // the displayed ground may have changed
void MapOverlayUpdateAll(CMapOverlays& overlays, f32 seconds, CMap& map, ModelList* models);  // appends what is shown
