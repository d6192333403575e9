#pragma once
#include <span>

#include "Frame/FrApi.h"

// Pieces of art that recur in the interface, and small frame classes that only draw themselves. The functions add to
// a layer, so they are called where FrameAddArt may be (Frame/FrApi.h).

// The border around an item; nothing when it is neither. False then.
bool UiArtDrawHighlight(FrameId frameId, const Rect4f& rect, u32 layer, bool isSelected, bool isHighlighted,
                        HGrModel* model = nullptr);
void UiArtDrawFocus(FrameId frameId, const FrameMsgDraw& draw);          // the same around a control that has the keys
void UiArtAddBanner(FrameId frameId, Size2f size, u32 layer);            // along the bottom, 64 units high
void UiArtDrawLoadingBackdrop(FrameId frameId, Size2f size, u32 layer);  // along the top, 128 units high

struct UiArtTexCoords {  // of one texture layer
    Coord2f origin;
    Size2f size;
};
HGrGeoset UiArtCreateQuad(Size2f size, std::span<const UiArtTexCoords> layers);

// The buttons of a window without a frame: they close it, or with one of these styles do something else.
constexpr u32 UI_TITLE_BUTTON_STYLE_MINIMIZE = 0x1000000;
constexpr u32 UI_TITLE_BUTTON_STYLE_RESTORE = 0x2000000;
u32 UiTitleButtonProc(const FrameHdr* hdr, const void* msg, void* out);

u32 UiArtToggleButtonProc(const FrameHdr* hdr, const void* msg, void* out);  // small, shows whether it is checked
u32 UiArtPanelProc(const FrameHdr* hdr, const void* msg, void* out);         // a framed panel
u32 UiArtCornerMarkerProc(const FrameHdr* hdr, const void* msg, void* out);  // an icon left of its frame
