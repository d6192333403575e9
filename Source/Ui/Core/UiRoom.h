#pragma once
#include <initializer_list>
#include <vector>

#include "Frame/FrApi.h"

// The room that is left for the children of a frame. One description places them, and when the frame is measured adds
// up what they need. A child that is missing or hidden takes none.
//
//   room.Top(CHILD_HEADING);
//   room.Gap(8);
//   room.Left(CHILD_LABEL);
//   room.RestOfRow(CHILD_NAME);
//   room.EndRow(FRAME_MARGIN_TOP);
//   for (const i32 button : {CHILD_CANCEL, CHILD_OK})
//       room.BottomRight(button, {.minWidth = 100});
//   room.EndRow(FRAME_MARGIN_BOTTOM);
//   room.Rest(CHILD_LIST);
//
// Each answers where it has put the child.

// Of a child whose size decides on the layout and the size of its parent.
constexpr u32 UI_STYLE_IN_LAYOUT = FRAME_STYLE_PARENT_LAYOUT | FRAME_STYLE_PARENT_SIZE;

struct UiSize {  // 0: as the child likes
    f32 width = 0, height = 0;
    f32 minWidth = 0, minHeight = 0;
};

constexpr u32 UI_EDGES_H = FRAME_MARGIN_LEFT | FRAME_MARGIN_RIGHT, UI_EDGES_V = FRAME_MARGIN_TOP | FRAME_MARGIN_BOTTOM;

class CUiRoom {
public:
    CUiRoom(FrameId frameId, Size2f size, bool isMeasuring)
        : m_frameId(frameId), m_size(size), m_rect{0, 0, size.width, size.height}, m_isMeasuring(isMeasuring) {}

    // Without this the frame is as wide as it may be; with it, only as wide as what it holds.
    void FitWidth(f32 least = 0, f32 most = 0);

    // ---- Lines, which take off their height ----
    Rect4f Top(i32 child, const UiSize& size = {}) { return Place(child, FRAME_MARGIN_TOP | LINE, size); }
    Rect4f Bottom(i32 child, const UiSize& size = {}) { return Place(child, FRAME_MARGIN_BOTTOM | LINE, size); }
    Rect4f TopNarrow(i32 child, const UiSize& size = {}) {  // only as wide as it likes
        return Place(child, FRAME_MARGIN_TOP | FRAME_MARGIN_LEFT | FRAME_MARGIN_STACK_V, size);
    }
    Rect4f TopMiddle(i32 child, const UiSize& size = {}) {
        return Place(child, FRAME_MARGIN_TOP | FRAME_MARGIN_CENTER | FRAME_MARGIN_STACK_V, size);
    }
    Rect4f BottomMiddle(i32 child, const UiSize& size = {}) {
        return Place(child, FRAME_MARGIN_BOTTOM | FRAME_MARGIN_CENTER | FRAME_MARGIN_STACK_V, size);
    }
    Rect4f Rest(i32 child, const UiSize& size = {}) {
        return Place(child, FRAME_MARGIN_FILL_H | FRAME_MARGIN_FILL_V, size);
    }
    void Middle(std::initializer_list<i32> children);  // one below the other, in the middle of the height
    void Gap(f32 amount) { Inset(amount, FRAME_MARGIN_TOP); }
    void Inset(f32 amount, u32 edges = FRAME_MARGIN_EDGE_FLAGS);

    // ---- Side by side; EndRow takes off the height of the highest ----
    Rect4f Left(i32 child, const UiSize& size = {}) {  // in the middle of the row, without EndRow of the whole height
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
    // It stands at that edge; with FRAME_MARGIN_CENTER its children go to the middle. The whole width is free again.
    void EndRow(u32 placeFlags);

    // ---- What these don't say ----
    Rect4f Place(i32 child, u32 placeFlags /* EFrameMarginFlag */, const UiSize& size = {});
    void Widen();                         // to the frame's whole width
    void Include(const CUiRoom& column);  // a copy whose children stand beside the others
    bool IsMeasuring() const { return m_isMeasuring; }
    const Rect4f& GetRect() const { return m_rect; }

    Size2f GetUsed() const { return m_used; }
    bool FitsWidth() const { return m_fitsWidth; }

private:
    static constexpr u32 LINE = FRAME_MARGIN_FILL_H | FRAME_MARGIN_STACK_V;

    struct RowChild {
        FrameId frameId;
        Rect4f rect;
        bool isInMiddle;  // of the row's height
    };

    void Use(Size2f size);  // besides what is taken

    FrameId m_frameId;
    Size2f m_size;
    Rect4f m_rect;
    Size2f m_taken, m_used;
    std::vector<RowChild> m_row;  // that isn't ended
    bool m_isMeasuring;
    bool m_fitsWidth = false;
};
