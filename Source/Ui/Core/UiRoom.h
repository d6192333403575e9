#pragma once
#include "Frame/FrApi.h"

// The room that is left for the children of a frame. One description places them, and when the frame is measured adds
// up the height that they need. A child that is missing or hidden takes none.
//
//   room.Top(CHILD_HEADING);
//   room.Gap(8);
//   for (const i32 button : {CHILD_CANCEL, CHILD_OK})
//       room.BottomRight(button, {.minWidth = 100});
//   room.EndRow(FRAME_MARGIN_BOTTOM);
//   room.Rest(CHILD_LIST);
//
// Each answers where it has put the child.

struct UiSize {  // 0: as the child likes
    f32 width = 0, height = 0;
    f32 minWidth = 0, minHeight = 0;
};

constexpr u32 UI_EDGES_H = FRAME_MARGIN_LEFT | FRAME_MARGIN_RIGHT, UI_EDGES_V = FRAME_MARGIN_TOP | FRAME_MARGIN_BOTTOM;

class CUiRoom {
public:
    CUiRoom(FrameId frameId, Size2f size, bool isMeasuring)
        : m_frameId(frameId), m_size(size), m_rect{0, 0, size.width, size.height}, m_isMeasuring(isMeasuring) {}

    // ---- Lines, which take off their height ----
    Rect4f Top(i32 child, const UiSize& size = {}) { return Place(child, FRAME_MARGIN_TOP | LINE, size); }
    Rect4f Bottom(i32 child, const UiSize& size = {}) { return Place(child, FRAME_MARGIN_BOTTOM | LINE, size); }
    Rect4f TopMiddle(i32 child, const UiSize& size = {}) {  // only as wide as it likes
        return Place(child, FRAME_MARGIN_TOP | FRAME_MARGIN_CENTER | FRAME_MARGIN_STACK_V, size);
    }
    Rect4f BottomMiddle(i32 child, const UiSize& size = {}) {
        return Place(child, FRAME_MARGIN_BOTTOM | FRAME_MARGIN_CENTER | FRAME_MARGIN_STACK_V, size);
    }
    Rect4f Rest(i32 child, const UiSize& size = {}) {
        return Place(child, FRAME_MARGIN_FILL_H | FRAME_MARGIN_FILL_V, size);
    }
    void Gap(f32 amount) { Inset(amount, FRAME_MARGIN_TOP); }
    void Inset(f32 amount, u32 edges = FRAME_MARGIN_EDGE_FLAGS);

    // ---- Side by side; EndRow takes off the height of the highest ----
    Rect4f Left(i32 child, const UiSize& size = {}) {  // in the middle of the height
        return Place(child, FRAME_MARGIN_LEFT | FRAME_MARGIN_CENTER | FRAME_MARGIN_STACK_H, size);
    }
    Rect4f Right(i32 child, const UiSize& size = {}) {
        return Place(child, FRAME_MARGIN_RIGHT | FRAME_MARGIN_CENTER | FRAME_MARGIN_STACK_H, size);
    }
    Rect4f RestOfRow(i32 child, const UiSize& size = {}) {
        return Place(child, FRAME_MARGIN_FILL_H | FRAME_MARGIN_CENTER, size);
    }
    Rect4f TopLeft(i32 child, const UiSize& size = {}) {
        return Place(child, FRAME_MARGIN_TOP | FRAME_MARGIN_LEFT | FRAME_MARGIN_STACK_H, size);
    }
    Rect4f TopRight(i32 child, const UiSize& size = {}) {
        return Place(child, FRAME_MARGIN_TOP | FRAME_MARGIN_RIGHT | FRAME_MARGIN_STACK_H, size);
    }
    Rect4f BottomLeft(i32 child, const UiSize& size = {}) {
        return Place(child, FRAME_MARGIN_BOTTOM | FRAME_MARGIN_LEFT | FRAME_MARGIN_STACK_H, size);
    }
    Rect4f BottomRight(i32 child, const UiSize& size = {}) {
        return Place(child, FRAME_MARGIN_BOTTOM | FRAME_MARGIN_RIGHT | FRAME_MARGIN_STACK_H, size);
    }
    void EndRow(u32 edge);  // at which it stands

    // ---- What these don't say ----
    Rect4f Place(i32 child, u32 placeFlags /* EFrameMarginFlag */, const UiSize& size = {});
    void Widen();                         // to the frame's whole width
    void Include(const CUiRoom& column);  // a copy whose children stand beside the others
    bool IsMeasuring() const { return m_isMeasuring; }
    const Rect4f& GetRect() const { return m_rect; }

    f32 GetUsedHeight() const { return m_usedHeight; }

private:
    static constexpr u32 LINE = FRAME_MARGIN_FILL_H | FRAME_MARGIN_STACK_V;

    FrameId m_frameId;
    Size2f m_size;
    Rect4f m_rect;
    f32 m_takenHeight = 0, m_rowHeight = 0, m_usedHeight = 0;
    bool m_isMeasuring;
};
