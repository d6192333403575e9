#pragma once
#include "Base/List.h"
#include "Frame/FrApi.h"

// Where a frame wants to be and where it is. Rectangles are in screen units; the layout pass works them out
// once a drawn frame for the frames whose place may have changed.

struct Frame;

struct FrameRectPart {
    Rect4f m_outerRect;
    Rect4f m_clientRect;  // less the insets; the origin of everything the frame draws and is told
    Rect4f m_bounds;      // what the frame shows of its children
    FramePosition m_position;
    FrameSize16 m_defSize;
    FrameSize16 m_maxSize;
    i32 m_scrollX = 0, m_scrollY = 0;  // added to the children's positions
    TLink m_layoutLink;
};

constexpr f32 FRAME_UNLIMITED = 100000;

struct FrameScreen {
    Coord2u pixels;
    Size2f size{1024, 768};  // in frame units
    f32 pixelSize = 1;
};
const FrameScreen& FrameGetScreen();
void FrameSetScreen(Coord2u pixels, f32 scale);  // the callers lay everything out again

void FrameRectApplyStyles(Frame* frame);  // also when it goes: its parent measures or lays out again
void FrameQueueLayout(Frame* frame, bool markDirty = false);
void FrameRelayoutAll();
void FrameLayoutPass();

Rect4f FrameRectFromPosition(const Frame* frame);      // in the parent's client rectangle
const Rect4f& FrameGetParentArea(const Frame* frame);  // what the parent shows
// What the frame may draw into, in screen units and whole pixels: what its parent shows, for the layers
// 0 to 3 and 9, and what it shows itself, for the layers 4 to 8.
Rect4f FrameGetFrameViewport(const Frame* frame);
Rect4f FrameGetClientViewport(const Frame* frame);
// Set the projection and the view for models of those two groups. The origin is the client rectangle's corner.
void FrameApplyTransform(const Frame* frame);
void FrameApplyClientTransform(const Frame* frame);
Size2f FrameRectMeasure(Frame* frame, Size2f limit);  // {0, 0} when a handler destroyed it
Rect4f FrameRectGetInsets(Frame* frame);
FrameSize16 FrameRectGetDefSize(const Frame* frame);
void FrameRectSetAnchored(Frame* frame, Coord2f position, Size2f size, u32 anchors);
void FrameRectMove(Frame* frame, Coord2f position);
void FrameRectInvalidateSize(Frame* frame);

// A screen point in the frame's messages: from its client corner, or normalised by its style.
Coord2f FrameRectToLocal(const Frame* frame, Coord2f screenPoint);
Coord2f FrameRectToScreen(const Frame* frame, Coord2f point);  // back

// Ask the frame which of its elements lies there; 0 when it is none or the frame is gone.
u32 FrameRectHitTest(Frame* frame, Coord2f screenPoint);
u32 FrameRectFindNearest(Frame* frame, Coord2f screenPoint, f32 maxSquare, f32* square);

constexpr bool FrameRectContains(const Rect4f& rect, Coord2f point) {
    return point.x >= rect.left && point.x < rect.right && point.y >= rect.bottom && point.y < rect.top;
}
