#pragma once
#include <map>
#include <vector>

#include "Game/Char/CharCliMap.h"
#include "Windows/Compass/CompassInternal.h"

// The icons of the map's markers, where the land is explored. Those that are far away stand on the rim.

class CompassMarker {
public:
    CompassMarker();

    void Add(const MapMarker& marker);  // also again, when it has changed; the frame must be drawn anew
    void RefreshVisibility();
    void SetHover(u32 markerId) { m_hoverMarkerId = markerId; }  // it is opaque; 0 none

    void AddModels(FrameId frameId) const;
    void Update(const CompassView& view);

    // The id of the nearest one that is shown, or 0 when none is close.
    u32 Hit(Coord2f point, Coord2f* markerPoint = nullptr) const;  // in the frame
    u32 Near(Coord2f world) const;

private:
    struct Entry {
        bool isVisible;
        u32 slot;  // of its icon
        Coord2f point{INFINITY, INFINITY};
    };
    struct Page {  // of icons
        TUiHandle<HGrTexture> texture;
        CUiMesh mesh;
    };

    template <class GetOffset>
    u32 FindNearest(const GetOffset& getOffset) const;

    std::map<u32, Entry> m_entries;  // by marker id; one keeps its slot for good
    std::vector<Page> m_pages;
    u32 m_hoverMarkerId = 0;
    f32 m_side = 1;
};

f32 CompassMarkerGetAlpha(f32 distance);  // from the middle, as an offset
