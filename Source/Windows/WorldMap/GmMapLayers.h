#pragma once
#include <memory>

#include "Base/Math.h"
#include "Frame/FrMsg.h"
#include "Windows/WorldMap/GmMapHelpers.h"

// What the map window is made of: a view that says which part of the map it shows, and layers that draw into it.

class CMapWindowView {
public:
    CMapWindowView(FrameId frameId, bool isPopup);

    f32 GetZoom() const;  // frame units to a map unit
    void SetZoom(f32 zoom);
    void SetSize(Size2f size);
    void SetCentre(Coord2f point, bool isImmediate);  // else it glides there
    void PanBy(Coord2f offset) { SetCentre(m_centre.value + offset, true); }
    void Update(f32 seconds) { MathSmoothDamp2(m_centre, seconds); }

    MapArea GetVisible() const { return MapArea::Around(m_centre.value, m_size * (1 / GetZoom())); }
    MapArea AdjustToScreen() const;            // the part of that which isn't cut off
    Coord2f ScreenToMap(Coord2f point) const;  // from -1 to 1 across the frame
    Coord2f GameToMap(Coord2f point) const { return GmMapGameToMapPoint(mapRect, point); }
    Coord2f MapToGame(Coord2f point) const { return GmMapMapToGamePoint(mapRect, point); }
    Coord2f GetFocusPoint();  // what the game view looks at, or did last

    const FrameId frameId;
    const bool isPopup;
    MapArea mapRect;  // of the loaded map
    MapArea bounds;   // of what may be shown

private:
    Coord2f m_focus, m_size;
    TSmoothDamp<Coord2f> m_centre{.smoothTime = 1};
};

// Layers render with the window's camera set.
class CMapLayer {
public:
    explicit CMapLayer(CMapWindowView& view) : m_view(view) {}
    virtual ~CMapLayer() = default;

    virtual void Update(f32 /*seconds*/) {}
    virtual bool OnMouseDown(const FrameMsgMouse&) { return false; }  // true: it is taken
    virtual void OnMouseMove(const FrameMsgMouse&) {}
    virtual void OnUiMsg(u32 /*msgId*/, FrameParam) {}
    virtual void OnZoomChanged() {}
    virtual void RenderBack() {}
    virtual void RenderFront() {}

protected:
    CMapWindowView& m_view;
};

// Those that the map and the party call for now, the lowest first. They subscribe the window to their messages.
std::vector<std::unique_ptr<CMapLayer>> MapCreateLayers(CMapWindowView& view);
