#pragma once
#include <optional>

#include "Windows/WorldMap/GmMapFog.h"
#include "Windows/WorldMap/GmMapFrontier.h"

// Draws a world: parchment, and over it in colours what is explored; frontiers, clouds, the player's trail, darkness
// beyond the bounds, and the marker of a quest. It is no frame: its owner ticks it, and renders it as a part of its
// own.

constexpr u32 MAP_VIEW_FLAG_CLOUDS = 0x1;

class CMapView {
public:
    static constexpr u32 NO_KEY = ~0u;

    CMapView(u32 world, u32 flags);

    void Tick(f32 seconds);
    void SetVisibleArea(const MapArea& area) { m_chunks.SetVisibleArea(area); }  // whose chunks are needed
    void SetViewRect(const MapArea& area);                                       // what Render shows
    void SetBounds(const MapArea& bounds);
    void SetCurrentMapRect(const MapArea& mapRect) { m_mapRect = mapRect; }
    void SetPlayerPosition(Coord2f point);
    void SetShowFootprints(bool show) { m_showsFootprints = show; }
    void SetTransparency(f32 opacity);
    void SetZoomBlend(f32 amount);  // 0 shows the satellite's tiles, 1 the chunks
    void SetMarkerScale(f32 scale) { m_markerScale = scale; }

    // The star is where the quest leads; from near by an arrow at the way out of the map stands in for it. Either may
    // be MAP_NOWHERE.
    void SetMarkers(u32 key, Coord2f arrow, Coord2f star);
    void ClearMarkers() { SetMarkers(NO_KEY, MAP_NOWHERE, MAP_NOWHERE); }

    void ExploreRect(const MapArea& area);
    void RefreshFrontier() { m_frontier.UpdateControlPoints(); }

    // What both owners do with the game's messages: one of them is a frame, the other a layer of one. The answer is a
    // quest whose marker is to be set.
    static void Subscribe(FrameId frameId);
    const UiMsgQuest* OnUiMsg(u32 msgId, FrameParam param);

    void Render();
    void RenderMarker();  // later, over what the owner has added

private:
    struct Marker {
        Coord2f position = MAP_NOWHERE;
        f32 angle = 0;
        MapModel model;
    };

    void BuildGround(u32 world, bool hasClouds);
    void UpdateVignette();
    void UpdateFootprints();
    void RenderLand();

    Rect4f m_fullMap;
    MapArea m_worldRect, m_bounds, m_cover;  // the vignette is black from the cover to the bounds
    MapArea m_viewRect, m_mapRect;
    CMapChunkCache m_chunks;
    CMapSatellite m_satellite;
    CMapFrontier m_frontier;
    MapModel m_parchment, m_grain, m_clouds, m_cloudShadows, m_vignette;
    f32 m_vignetteInset;

    bool m_showsFootprints = false;
    CUiMesh m_footprints;
    std::optional<std::size_t> m_footprintCount;  // that the mesh shows

    Coord2f m_player;
    u32 m_markerKey = NO_KEY;
    Marker m_arrow, m_star;
    f32 m_markerScale = 1;

    f32 m_time = 0;
    f32 m_transparency = 0;  // 1 is opaque
    f32 m_zoomBlend = 1;
};
