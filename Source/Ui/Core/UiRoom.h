#pragma once
#include <algorithm>

#include "Frame/FrApi.h"

// The room that is left for the children of a frame. One description places them, and when the frame is measured adds
// up what they need. A child that is missing or hidden takes none.
//
//   room.Top(CHILD_HEADING);
//   room.Gap(8);
//   room.TopRow([](CUiRoom& row) {  // as high as its highest child
//       row.Right(CHILD_CANCEL, {.minWidth = 100});
//       row.Rest(CHILD_NAME);
//   });
//   room.Rest(CHILD_LIST);

struct UiSize {  // 0: as the child likes
    f32 width = 0, height = 0;
    f32 minWidth = 0, minHeight = 0;
};

class CUiRoom {
public:
    CUiRoom(FrameId frameId, const Rect4f& rect, bool isMeasuring, bool isRow = false)
        : m_frameId(frameId), m_rect(rect), m_isMeasuring(isMeasuring), m_isRow(isRow) {}

    void Top(i32 child, const UiSize& size = {}) { Place(child, FRAME_MARGIN_TOP | ACROSS, size); }
    void Bottom(i32 child, const UiSize& size = {}) { Place(child, FRAME_MARGIN_BOTTOM | ACROSS, size); }
    void Middle(i32 child, const UiSize& size = {}) {  // the next line, only as wide as it likes
        Place(child, FRAME_MARGIN_TOP | FRAME_MARGIN_CENTER | FRAME_MARGIN_STACK_V, size);
    }
    void Left(i32 child, const UiSize& size = {}) { Place(child, FRAME_MARGIN_LEFT | BESIDE, size); }
    void Right(i32 child, const UiSize& size = {}) { Place(child, FRAME_MARGIN_RIGHT | BESIDE, size); }
    void Rest(i32 child, const UiSize& size = {}) {
        Place(child, FRAME_MARGIN_FILL_H | (m_isRow ? FRAME_MARGIN_CENTER : FRAME_MARGIN_FILL_V), size);
    }
    void Gap(f32 amount) { Inset(amount, m_isRow ? FRAME_MARGIN_LEFT : FRAME_MARGIN_TOP); }
    void Inset(f32 amount, u32 edges = FRAME_MARGIN_EDGE_FLAGS);

    template <class F>
    void TopRow(const F& describe) {
        PlaceRow(FRAME_MARGIN_TOP, describe);
    }
    template <class F>
    void BottomRow(const F& describe) {
        PlaceRow(FRAME_MARGIN_BOTTOM, describe);
    }

    void FitWidth() { m_fitsWidth = true; }  // the frame is as wide as its contents; else as it may be

    Size2f GetUsed() const { return m_used; }  // of a measure
    bool FitsWidth() const { return m_fitsWidth; }

private:
    static constexpr u32 ACROSS = FRAME_MARGIN_FILL_H | FRAME_MARGIN_STACK_V;
    static constexpr u32 BESIDE = FRAME_MARGIN_CENTER | FRAME_MARGIN_STACK_H;

    void Place(i32 child, u32 placeFlags, const UiSize& size);
    void Take(Size2f size, u32 placeFlags);
    template <class F>
    void PlaceRow(u32 edge, const F& describe) {
        CUiRoom needed(m_frameId, m_rect, true, true);
        describe(needed);
        if (!m_isMeasuring) {
            Rect4f line = m_rect;
            const u32 otherEdge = edge ^ FRAME_MARGIN_TOP ^ FRAME_MARGIN_BOTTOM;
            FrameMarginsInset(std::max(m_rect.Height() - needed.m_used.height, 0.0f), otherEdge, &line);
            CUiRoom row(m_frameId, line, false, true);
            describe(row);
        }
        Take(needed.m_used, edge | FRAME_MARGIN_STACK_V);
    }

    FrameId m_frameId;
    Rect4f m_rect;
    Size2f m_taken{}, m_used{};
    bool m_isMeasuring, m_isRow, m_fitsWidth = false;
};
